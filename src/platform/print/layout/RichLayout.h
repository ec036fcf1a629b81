#pragma once
#include "platform/print/layout/Composer.h"
#include <QTextFrame>
class QTextTable;

namespace print {

// A rich text measures in dots.
inline int Dots(qreal dots) { return qRound(dots * unitsPerDot); }

// Makes strips of a rich text: one for each line, and one for each row of a table. They hold ordinary texts, fills and pictures, so that
// painting, searching and the writers need to know no documents.
class RichLayout {
public:
    RichLayout(Pages& pages, Ruler& ruler, Composer::Out out, int source, Role role, Style base);
    void Lay(QTextFrame::iterator from, int left, int width);

private:
    // A word, a blank, a tab, a line break or a picture.
    struct Piece {
        QString text;
        StyleNo style;
        int width, ascent, height;
        int rise = 0;        // Above the line, for raised and lowered text.
        int picture = -1;    // Its source.
    };
    using Line = std::vector<Piece>;

    Piece PieceOf(const QString& text, const QTextCharFormat& format);
    Piece PicturePiece(const QTextImageFormat& format, int widest);
    Line PiecesOf(const QTextBlock& paragraph, int widest);
    void LayParagraph(const QTextBlock& paragraph, int left, int width);
    Strip LayLine(const Line& line, Qt::Alignment align, int left, int width, QChar joint);
    void LayTable(const QTextTable& table, int left, int width);
    Strip LayCell(const QTextTable& table, int row, int column, int left, int width);
    void EmitRow(Strip&& row);
    void Emit(Strip&& strip);

    Pages& pages;
    Ruler& ruler;
    Composer::Out out;
    const int source;
    const Role role;
    const Style base;
    int passage = 0;       // Counts the paragraphs.
    int spaceBelow = 0;    // What the last paragraph wants below it.
    bool turnsPage = false;
};

}
