#pragma once
#include <QVariant>
#include <vector>

// A value that counts for nothing, such as a cheque that came back. It is struck out.
struct XlsStruck {
    QVariant value;
};

inline constexpr int longestSheetName = 31;    // Excel cuts off the rest.

// A sheet of typed values: amounts and numbers stay numbers with their Indian grouping, dates stay dates, texts (policy numbers,
// telephone numbers) stay texts.
struct XlsSheet {
    QString name;
    std::vector<QVariantList> rows{};
    int headings = 1;       // of the rows, semibold and always in sight
    bool totals = false;    // the last row is semibold too
    QStringList units{};    // what stands after its amounts, such as "p.a."
    QStringList notes{};    // below the list, each on a line of its own
};

// A value as a column of this format shows it: an amount without paise is a whole number, a year has no grouping, and units or their prices have
// more than two digits behind the point.
QVariant XlsValue(const QVariant& value, const QString& format);

// The bytes of an Excel workbook, .xls as all versions read it. A sheet with more rows than Excel takes goes on in the next one.
QByteArray XlsWorkbook(const std::vector<XlsSheet>& sheets);
