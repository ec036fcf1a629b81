/*
 * Writes the chosen pages as RTF, with texts that can be edited. Read splits each page into
 * passages, and Add makes each a picture, a paragraph or a table row. On the way FontOf and
 * ColourOf collect fonts and colours and give out their numbers. Text therefore builds the body
 * first and then the head, whose tables must list everything the body refers to.
 */
#include "platform/print/Reader.h"
#include "platform/print/writers/Write.h"

namespace print {
namespace {

// Lengths in this format are those of the pages.
class Document {
public:
    // This rectangle is in points, so it is multiplied by 20 wherever page units are needed.
    explicit Document(const Pages& pages) : pages(pages), paint(pages.report->page.paintRectPoints()) {}

    QByteArray Text(const Chosen& chosen)
    {
        for (size_t i = 0; i < chosen.size(); ++i) {
            if (i) body += "\\pard\\pagebb\\par\n";
            for (const Passage& passage : Read(pages, chosen[i])) Add(passage);
        }
        const int left = paint.left() * 20, top = paint.top() * 20;
        QByteArray head = "{\\rtf1\\ansi\\deff0{\\fonttbl";
        for (int i = 0; i < fonts.size(); ++i) head += "{\\f" + QByteArray::number(i) + ' ' + fonts[i].toLatin1() + ";}";
        // The semicolon right after the word is an empty entry 0, so the first collected colour
        // gets number 1, as ColourOf counts.
        head += "}{\\colortbl;";
        for (const QColor& c : colours)
            head += "\\red" + QByteArray::number(c.red()) + "\\green" + QByteArray::number(c.green()) + "\\blue" + QByteArray::number(c.blue()) + ';';
        head += "}{\\info{\\author Trivenska}}\n";
        head += "\\paperw" + QByteArray::number(pages.paper.width()) + "\\paperh" + QByteArray::number(pages.paper.height());
        if (pages.paper.width() > pages.paper.height()) head += "\\landscape";
        for (const char* side : {"\\margl", "\\margr"}) head += side + QByteArray::number(left);
        // Room for a line that breaks all the same: a page then stays one page.
        head += "\\margt" + QByteArray::number(top) + "\\margb" + QByteArray::number(top / 2);
        // The tiny letters, 1 point high, are for paragraphs without a size of their own, such as
        // the one that breaks the page.
        return head + "\\fs2\n" + body + '}';
    }

private:
    void Add(const Passage& passage)
    {
        if (passage.IsPicture()) return AddPicture(*passage.parts[0].like, passage.picture);
        const QByteArray rule = passage.rule.isValid() ? "\\brdrs\\brdrw10\\brdrcf" + QByteArray::number(ColourOf(passage.rule)) : QByteArray();
        // One part outside a table needs no cells and becomes a paragraph; everything else is a
        // row.
        if (passage.parts.size() == 1 && passage.table < 0)
            return AddText(passage.parts[0], "\\par\n", Ground("\\cbpat", passage.parts[0]) + (rule.isEmpty() ? rule : "\\brdrt" + rule),
                           passage.space);
        body += "\\trowd\\trgaph" + QByteArray::number(cellMargin);
        if (passage.height) body += "\\trrh" + QByteArray::number(passage.height);
        for (const Passage::Part& part : passage.parts) {
            if (!rule.isEmpty()) body += "\\clbrdrt" + rule;
            // Cell edges count from the left margin, while part.end counts from the edge of the
            // paper.
            body += Ground("\\clcbpat", part) + "\\cellx" + QByteArray::number(part.end - paint.left() * 20);
        }
        body += '\n';
        // Each \cellx above needs its \cell here. A part without an item still writes an empty
        // one, or the texts after it would slip into the wrong columns.
        for (const Passage::Part& part : passage.parts)
            part.like ? AddText(part, "\\cell\n", "\\intbl", passage.space) : void(body += "\\pard\\intbl\\fs2\\cell\n");
        body += "\\row\n";
    }
    // What is painted behind a text: pale letters can't be read without it.
    QByteArray Ground(const char* word, const Passage::Part& part)
    {
        const QColor ground = part.like ? pages.styles[size_t(part.like->style)].ground : QColor();
        return ground.isValid() ? word + QByteArray::number(ColourOf(ground)) : QByteArray();
    }
    // The kind follows \pard directly because \pard resets the paragraph, its place in a table
    // included. A negative \sl fixes the line height; a positive one, used for several runs, lets
    // lines grow.
    void AddText(const Passage::Part& part, const char* end, const QByteArray& kind, int space)
    {
        const Pages::Face& face = pages.styles[size_t(part.like->style)];
        body += QByteArray("\\pard") + kind + (part.align & Qt::AlignRight ? "\\qr" : part.align & Qt::AlignHCenter ? "\\qc" : "\\ql");
        if (part.indent) body += "\\li" + QByteArray::number(part.indent);
        // Lines as high as on paper, whichever font steps in: a page then stays one page.
        body += "\\sb" + QByteArray::number(space * 3 / 4) + (part.runs.size() > 1 ? "\\sl" : "\\sl-") + QByteArray::number(face.height);
        if (part.runs.empty()) AddRun(part.text, face);
        for (const auto& [text, style] : part.runs) AddRun(text, pages.styles[style]);
        body += end;
    }
    void AddRun(const QString& text, const Pages::Face& face)
    {
        // Said twice: Indian scripts have a font and a size of their own.
        const QByteArray font = QByteArray::number(FontOf(face.font)), size = QByteArray::number(qRound(face.font.pixelSize() / unitsPerPoint * 2));
        const bool isBold = face.font.weight() > QFont::Medium;
        // Other programs have no semibold. Bold is wider, and would break lines that are whole on paper.
        if (isBold) body += "{\\charscalex96";
        // Sizes count half points, hence the doubling above.
        body += "{\\rtlch\\af" + font + "\\afs" + size + (isBold ? "\\ab" : "") + "\\ltrch\\f" + font + "\\fs" + size + (isBold ? "\\b" : "");
        body += "\\cf" + QByteArray::number(ColourOf(InkOnWhite(face)));
        if (face.font.italic()) body += "\\i";
        if (face.font.underline()) body += "\\ul";
        if (face.font.strikeOut()) body += "\\strike";
        // This space ends the last control word and isn't shown. Without it the first letters
        // would be read as part of the word.
        body += ' ';
        for (const QChar c : text) {
            if (c == '\n')
                body += "\\line ";
            else if (c == '\\' || c == '{' || c == '}')
                (body += '\\') += c.toLatin1();
            else if (c.unicode() < 128)
                body += c.toLatin1();
            else
                body += "\\u" + QByteArray::number(qint16(c.unicode())) + '?';
        }
        // Bold opened a second group for the narrower letters, which has to be closed as well.
        body += isBold ? "}}" : "}";
    }
    void AddPicture(const Item& item, QSize size)
    {
        body += "\\pard{\\pict\\pngblip\\picwgoal" + QByteArray::number(size.width()) + "\\pichgoal" + QByteArray::number(size.height()) + ' ' +
                Png(pages, item).toHex() + "}\\par\n";
    }
    int ColourOf(const QColor& colour)
    {
        // The lists just grow, at their end, so numbers already written into the body stay right.
        if (!colours.contains(colour)) colours << colour;
        return int(colours.indexOf(colour)) + 1;    // 0 is the reader's own
    }
    int FontOf(const QFont& font)
    {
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
