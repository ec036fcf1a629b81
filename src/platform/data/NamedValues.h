#pragma once
#include "platform/data/Money.h"
#include <QDate>
#include <QVariant>
class Row;

// A value as messages, letters and files show it: 10/06/2024, 1500.5.
QString PlainText(const QVariant& value);

// The values of a row whose columns are known only when the program runs. Names are found without regard to case; an unknown one reads
// as null.
class NamedValues {
public:
    NamedValues() = default;
    explicit NamedValues(const Row& row);
    explicit NamedValues(const QVariantMap& map);

    bool Knows(const QString& name) const { return values.contains(name.toLower()); }
    bool KnowsAll(const QStringList& names) const;
    QVariant Value(const QString& name) const { return values.value(name.toLower()); }
    int Int(const QString& name) const { return Value(name).toInt(); }
    Money Amount(const QString& name) const;
    QDate Date(const QString& name) const { return Value(name).toDate(); }
    QString Text(const QString& name) const { return PlainText(Value(name)); }
    void Set(const QString& name, const QVariant& value) { values[name.toLower()] = value; }
    void SetAmount(const QString& name, Money amount) { Set(name, QVariant::fromValue(amount)); }

private:
    QVariantHash values;
};
