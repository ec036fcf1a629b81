/*
 * Builds lines of a data file whose fields have fixed widths and no separators, so a reader finds
 * a field by its position alone. A test changes the members it cares about and keeps the defaults
 * for the rest.
 */
#pragma once
#include <QDate>
#include <QStringList>

// One policy as a line of the insurer's data file, in the layout "Standard columns".
struct DataLine {
    QString policyNo, holder, add1 = "12 M G ROAD", add2{}, add3 = "PUNE", pin = "411001";
    QDate birth{1980, 5, 17}, commencement{2015, 3, 15}, fup{2026, 3, 15};
    int plan = 14, term = 20, modeMonths = 12, sumAssured = 100'000, paise = 512'350, status = 21, age = 35;
    QString nominee{}, agency = "0123A";

    QString Text() const
    {
        // The last argument cuts a longer text, so the field has its exact width either way.
        const auto left = [](const QString& text, int size) { return text.leftJustified(size, ' ', true); };
        // Pads with zeros, 14 in three places giving "014", but does not cut: a number with too
        // many digits would shift all that follows.
        const auto right = [](int number, int size) { return QString::number(number).rightJustified(size, '0'); };
        // A modeMonths of 0 writes the second term as 01 instead of the full term.
        return left(agency, 9) + left(policyNo, 9) + left(holder, 40) + left(add1, 35) + left(add2, 35) + left(add3, 35) + left(pin, 6) +
               right(plan, 3) + right(term, 2) + right(modeMonths ? term : 1, 2) + commencement.toString("ddMMyyyy") + right(modeMonths, 2) +
               right(sumAssured, 9) + right(paise, 10) + right(status, 2) + left(fup.toString("MMyyyy"), 6) + left(birth.toString("ddMMyyyy"), 8) +
               right(age, 2) + " N962 0000012" + left(nominee, 18) + QString(28, ' ') + 'Y';
    }
};

inline QStringList TextOf(const std::vector<DataLine>& lines)
{
    QStringList text;
    for (const DataLine& line : lines) text << line.Text();
    return text;
}
