#pragma once
#include <QStringList>

// Sections of "key=value" lines, as files and the database keep them. Names are the same in any case; whatever else stands in
// the text is kept.
class IniText {
public:
    explicit IniText(const QString& text = {});
    bool Has(const QString& section) const;
    QString Value(const QString& section, const QString& key, const QString& start = {}) const;
    void Set(const QString& section, const QString& key, const QString& value);
    QString ToText() const;

private:
    struct Place {
        qsizetype section = -1, key = -1, end = 0;
    };    // line numbers; end: where a new key goes
    Place Find(const QString& section, const QString& key) const;

    QStringList lines;
};
