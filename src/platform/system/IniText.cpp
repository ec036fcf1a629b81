/*
 * Keeps the text as a list of lines and changes single lines in place, so that comments and
 * unknown lines survive. Has, Value and Set all rely on the positions that Find returns, where -1
 * means not found.
 */
#include "platform/system/IniText.h"

IniText::IniText(const QString& text) : lines(text.split('\n'))
{
    for (QString& line : lines)
        if (line.endsWith('\r')) line.chop(1);
    while (!lines.isEmpty() && lines.last().isEmpty()) lines.removeLast();
}

IniText::Place IniText::Find(const QString& section, const QString& key) const
{
    Place place{.end = lines.size()};
    const QString head = '[' + section + ']';
    for (qsizetype i = 0; i < lines.size(); ++i) {
        const QString line = lines[i].trimmed();
        if (line.startsWith('[')) {
            // The search ends at the next head, so a second section of the same name is not looked
            // at.
            if (place.section >= 0) break;
            if (line.compare(head, Qt::CaseInsensitive) == 0) place.section = i, place.end = i + 1;
        } else if (place.section >= 0 && !line.isEmpty()) {
            // Blank lines don't move the end: a new key goes right below the last filled line of
            // its section, not below the gap before the next head.
            place.end = i + 1;
            if (line.section('=', 0, 0).trimmed().compare(key, Qt::CaseInsensitive) == 0 && line.contains('=')) {
                place.key = i;
                break;
            }
        }
    }
    return place;
}

bool IniText::Has(const QString& section) const { return Find(section, {}).section >= 0; }

QString IniText::Value(const QString& section, const QString& key, const QString& start) const
{
    const Place place = Find(section, key);
    // Only the first "=" divides: "a=b=c" has the value "b=c".
    return place.key < 0 ? start : lines[place.key].section('=', 1).trimmed();
}

void IniText::Set(const QString& section, const QString& key, const QString& value)
{
    const Place place = Find(section, key);
    // A line break in the value would start a line of its own and be read as another key or head.
    const QString line = key + '=' + QString(value).replace('\r', ' ').replace('\n', ' ');
    if (place.key >= 0)
        lines[place.key] = line;
    else if (place.section >= 0)
        lines.insert(place.end, line);
    else
        lines << '[' + section + ']' << line;
}

QString IniText::ToText() const { return lines.isEmpty() ? QString() : lines.join('\n') + '\n'; }
