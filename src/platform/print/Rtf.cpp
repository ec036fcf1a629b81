/*
 * Turns the chosen pages into one RTF document. Read takes each page apart into passages, and Add
 * hands each passage to the writer for its kind, which appends to the body. Along the way the
 * fonts and colours in use are gathered and referred to by number, so the head, which lists them,
 * can only be written after the last passage.
 */
#include "platform/print/Reader.h"
#include "platform/print/Write.h"
#include <QBuffer>

namespace print {
namespace {

// Lengths in this format are those of the pages.
class Document {
public:
    explicit Document(const Pages& pages) : pages(pages), paint(pages.report->page.paintRectPoints()) {}

    QByteArray Text(const Chosen& chosen)
    {
        // Must run before the head is built: Add fills fonts and colours as it goes.
        for (size_t i = 0; i < chosen.size(); ++i) {
            if (i) body += "\\pard\\pagebb\\par\n";
            for (const Passage& passage : Read(pages, chosen[i])) Add(passage);
        }
        // paint is in points and RTF counts in twentieths of a point: a left edge of 36 becomes
        // 720.
        const int left = paint.left() * 20, top = paint.top() * 20;
        QByteArray head = "{\\rtf1\\ansi\\deff0{\\fonttbl";
        for (int i = 0; i < fonts.size(); ++i) head += "{\\f" + QByteArray::number(i) + ' ' + fonts[i].toLatin1() + ";}";
        // The lone semicolon is entry 0, so the first of our colours is entry 1, as ColourOf
        // counts.
        head += "}{\\colortbl;";
        for (const QColor& c : colours)
            head += "\\red" + QByteArray::number(c.red()) + "\\green" + QByteArray::number(c.green()) + "\\blue" + QByteArray::number(c.blue()) + ';';
        head += "}{\\info{\\author Trivenska}}\n";
        head += "\\paperw" + QByteArray::number(pages.paper.width()) + "\\paperh" + QByteArray::number(pages.paper.height());
        if (pages.paper.width() > pages.paper.height()) head += "\\landscape";
        for (const char* side : {"\\margl", "\\margr"}) head += side + QByteArray::number(left);
        for (const char* side : {"\\margt", "\\margb"}) head += side + QByteArray::number(top);
        return head + "\\fs2\n" + body + '}';
    }

private:
    void Add(const Passage& passage)
    {
        switch (passage.kind) {
        case Passage::Picture: return AddPicture(*passage.parts[0].like);
        case Passage::Row: return AddRow(passage, pages.sources[size_t(passage.source)].columns);
        case Passage::Text:
            if (passage.parts.size() == 1) return AddText(passage.parts[0], "\\par\n", "", passage.space);
            // Cell edges must increase to the right. If they don't, equal shares replace them:
            // with a left edge of 36, a width of 540 and two parts, they are 6120 and 11520.
            std::vector<int> ends;
            for (const auto& [text, like] : passage.parts) ends.push_back(like->box.right());
            // Centred between the margins and right of them at once: each gets its share.
            if (!std::is_sorted(ends.begin(), ends.end()) || std::adjacent_find(ends.begin(), ends.end()) != ends.end())
                for (size_t i = 0; i < ends.size(); ++i) ends[i] = (paint.left() + paint.width() * int(i + 1) / int(ends.size())) * 20;
            AddRow(passage, ends);
        }
    }
    // Defines all cells first, then fills them. There must be a part for each of `ends`, since
    // both are read by the same index.
    void AddRow(const Passage& row, const std::vector<int>& ends)
    {
        body += "\\trowd\\trgaph45";
        for (size_t i = 0; i < ends.size(); ++i) {
            const Item* like = row.parts[i].like;
            if (like && pages.styles[size_t(like->style)].ground.isValid())
                body += "\\clcbpat" + QByteArray::number(ColourOf(pages.styles[size_t(like->style)].ground));
            // This closes the definition of a cell, so its shading has to stand before it. Edges
            // count from the margin here: 6120 becomes 5400 if the left edge is 36 points.
            body += "\\cellx" + QByteArray::number(ends[i] - paint.left() * 20);
        }
        body += '\n';
        // A part without an item still writes an empty cell, or the later ones would move one
        // column to the left.
        for (const Passage::Part& part : row.parts) part.like ? AddText(part, "\\cell\n", "\\intbl") : void(body += "\\pard\\intbl\\cell\n");
        body += "\\row\n";
    }
    void AddText(const Passage::Part& part, const char* end, const char* kind, int space = 0)
    {
        const Pages::Face& face = pages.styles[size_t(part.like->style)];
        // \pard drops the settings of the paragraph before, so the table mark, the alignment and
        // the space have to follow it.
        body += QByteArray("\\pard") + kind + (part.like->align & Qt::AlignRight ? "\\qr" : part.like->align & Qt::AlignHCenter ? "\\qc" : "\\ql");
        if (space) body += "\\sb" + QByteArray::number(space);
        // Said twice: Indian scripts have a font and a size of their own.
        const QByteArray font = QByteArray::number(FontOf(face.font)), size = QByteArray::number(qRound(face.font.pixelSize() / unitsPerPoint * 2));
        const bool isBold = face.font.weight() > QFont::Medium;
        body += "{\\rtlch\\af" + font + "\\afs" + size + (isBold ? "\\ab" : "") + "\\ltrch\\f" + font + "\\fs" + size + (isBold ? "\\b" : "");
        body += "\\cf" + QByteArray::number(ColourOf(face.ink));
        if (face.font.italic()) body += "\\i";
        if (face.font.strikeOut()) body += "\\strike";
        // Ends the last control word and isn't printed. Without it, a text "5" after \cf1 would
        // read as colour 15.
        body += ' ';
        for (const QChar c : part.text) {
            if (c == '\n')
                body += "\\line ";
            else if (c == '\\' || c == '{' || c == '}')
                (body += '\\') += c.toLatin1();
            else if (c.unicode() < 128)
                body += c.toLatin1();
            else
                body += "\\u" + QByteArray::number(qint16(c.unicode())) + '?';
        }
        (body += '}') += end;
    }
    void AddPicture(const Item& item)
    {
        QByteArray png;
        QBuffer buffer(&png);
        PictureOf(pages, item).save(&buffer, "PNG");
        // The size comes from the item's box, so the number of dots in the picture doesn't change
        // how large it prints.
        body += "\\pard{\\pict\\pngblip\\picwgoal" + QByteArray::number(item.box.width()) + "\\pichgoal" + QByteArray::number(item.box.height()) +
                ' ' + png.toHex() + "}\\par\n";
    }
    int ColourOf(const QColor& colour)
    {
        if (!colours.contains(colour)) colours << colour;
        return int(colours.indexOf(colour)) + 1;    // 0 is the reader's own
    }
    int FontOf(const QFont& font)
    {
        // Only the first family counts. Its place in the list, from 0, is the number that the font
        // table gives it.
        const QString name = font.families().value(0);
        if (!fonts.contains(name)) fonts << name;
        return int(fonts.indexOf(name));
    }

    const Pages& pages;
    const QRect paint;
    QByteArray body;
    QStringList fonts;
    QList<QColor> colours;
};

}

QByteArray Rtf(const Pages& pages, const Chosen& chosen) { return Document(pages).Text(chosen); }

}
