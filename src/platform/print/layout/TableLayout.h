#pragma once
#include "platform/print/Table.h"
#include "platform/print/layout/Composer.h"

namespace print {

// Lays out one table. Columns are as wide as their longest text and share what is left. When there is too little, names wrap first,
// then all letters become smaller; amounts, dates and numbers are never broken.
class TableLayout {
public:
    TableLayout(Composer& to, const Sheet& sheet, int source, Place place, int left, int width);
    void Lay();

private:
    struct Column {
        bool isRight = false, isText = false, wraps = false;
        int width = 0, x = 0;
        int least = 0, ample = 0;    // with names on several lines, with its caption on one
        int whole = 0;               // what is never broken: a number, a date, a total, a word of its caption
        int usual = 0;               // the average of its texts
        int restart = 0;             // up to this level a new group shows its value again
    };
    void FindStyles(double scale);
    void Measure();
    void MeasureTotals();
    void MeasureWords();
    void BreakWords(int letters);
    int Needed(int Column::*width) const;
    void Share();
    void SetSideBySide(int air, const std::function<bool(const Column& before, const Column& column)>& isDue);

    Strip Headings();
    Strip RowOf(int row, int opened);
    bool Repeats(int row, int column, int opened) const;
    void WriteUnder(Strip& strip, int row, int opened);
    std::shared_ptr<const Strip> Open(const Sheet::Group& group, std::shared_ptr<const Strip> above);
    void Close(const Sheet::Group& group);
    void LayTotals(const QString& caption, const QVariantList& totals);

    QString Edited(const QString& wording) const { return to.pages.look.TextOf(wording, place); }
    QString Caption(int column) const { return Edited(CaptionOf(sheet, column)).simplified(); }
    QString Common(int column) const { return Edited(CommonOf(sheet, column)); }
    const QString& Text(int row, int column) const { return texts[size_t(row) * columns.size() + size_t(column)]; }
    QString Total(const QVariantList& totals, int column) const;
    QString CountAfter(const QString& caption, const QVariantList& totals) const;
    StyleNo StyleOf(const Cell& cell);
    void Write(Strip& strip, const Item& like, int column, int top, const QString& line);
    void WriteLines(Strip& strip, const Item& like, int column, int top, const QStringList& lines);
    void DrawRule(Strip& strip, int from, int top, const QColor& ink);
    void SetOff(Strip& strip, StyleNo style, int from, int top);

    Composer& to;
    Ruler& ruler;
    const Sheet& sheet;
    const int source, left, room;
    const int above;    // The air above and below the texts of a cell.
    const Place place;
    std::vector<Column> columns;
    std::vector<QString> texts;
    Style data;
    StyleNo dataStyle = 0, headingStyle = 0, totalStyle = 0, noteStyle = 0;
};

}
