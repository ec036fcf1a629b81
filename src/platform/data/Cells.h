#pragma once
#include "platform/data/Schema.h"
#include <QSqlQuery>
#include <optional>

// Reads a row's values one after the other, in the order of its columns: `Cells(row) >> key >> name`.
class Cells {
public:
    explicit Cells(const QSqlQuery& row) : row(row) {}
    Cells& operator>>(int& x) { return x = Next().toInt(), *this; }
    Cells& operator>>(bool& x) { return x = Next().toBool(), *this; }
    Cells& operator>>(QString& x) { return x = Normal(Type::Text, Next()).toString(), *this; }
    Cells& operator>>(QDate& x) { return x = Normal(Type::Date, Next()).toDate(), *this; }
    Cells& operator>>(Money& x) { return x = Normal(Type::Money, Next()).value<Money>(), *this; }
    template<class T> Cells& operator>>(std::optional<T>& x)
    {
        if (IsNull()) return x.reset(), ++at, *this;
        return *this >> x.emplace();
    }
    // The next value, or the one so many columns behind it.
    bool IsNull(int further = 0) const { return row.isNull(at + further); }

private:
    QVariant Next() { return row.value(at++); }
    const QSqlQuery& row;
    int at = 0;
};
