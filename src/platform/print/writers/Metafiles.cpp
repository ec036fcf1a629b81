/*
 * Turns one page into a metafile, the newer EMF or the older WMF. One shared walk hands the page's
 * items in order to a class that writes drawing records and offers Fill, Text, Picture and File.
 * Records pile up in a body while counters follow the objects made. File closes the body and puts
 * a header before it, since the header holds totals known only at the end; so File is called last,
 * and once.
 */
#include "platform/print/metafiles/Records.h"
#include "platform/print/writers/Bytes.h"
#include "platform/print/writers/Write.h"
#include <QFontMetricsF>
#include <QPainterPath>

// Pictures that other programs can take apart again: texts stay texts. Both kinds are lists of drawing commands in the units of the
// pages; the older one has 16-bit numbers and 8-bit letters.
namespace print {
namespace {

int Colour(const QColor& c) { return c.red() | c.green() << 8 | c.blue() << 16; }

// A picture as these files hold it: from the last line up, in 24 bits.
QByteArray Bitmap(const QImage& picture)
{
    // QImage pads each line to a multiple of 4 bytes, as this bitmap format wants: 5 dots take 15
    // bytes and are kept in 16. So the lines can be written in one piece.
    const QImage lines = picture.convertToFormat(QImage::Format_BGR888).mirrored();
    Bytes bitmap;
    bitmap.Longs({40, lines.width(), lines.height()}).Words({1, 24}).Longs({0, int(lines.sizeInBytes()), 0, 0, 0, 0});
    return bitmap.Plus({reinterpret_cast<const char*>(lines.constBits()), lines.sizeInBytes()});
}

// Adding 2 or 6 to the 24 makes the given point the right end or the middle of the text. Both
// formats take the same numbers.
enum Align { Left = 24, Right = 26, Center = 30 };    // on the line of the letters

class EmfCommands {
public:
    explicit EmfCommands(QSize paper) : paper(paper)
    {
        Record(emf::SetGroundMode, Bytes().Longs({1}));                                     // no ground behind texts
        Record(emf::SelectObject, Bytes().Longs({int(emf::stockObjects) + emf::NoPen}));    // no lines around areas
    }
    void Fill(const QRect& box, const QColor& colour)
    {
        Choose(brushes, colour.rgb(), emf::CreateBrush, Bytes().Longs({0, Colour(colour), 0}));
        // QRect::right() is the last unit inside: a box from 100 that is 50 wide has 149, and 150
        // is written as its edge.
        Record(emf::Rectangle, Bytes().Longs({box.left(), box.top(), box.right() + 1, box.bottom() + 1}));
    }
    void Text(const QPoint& at, const QString& text, const Pages::Face& face, Align align)
    {
        Bytes font;
        font.Longs({-face.font.pixelSize(), 0, 0, 0, face.font.weight()});
        // The braces make a byte array of length 1 that holds the italic flag, not two bytes. With
        // the seven after it these are the eight flag bytes before the name.
        font.Plus({1, char(face.font.italic())}).Small({face.font.underline(), face.font.strikeOut(), 1, 0, 0, 0, 0});
        const QString name = face.font.families().value(0).left(31);
        for (int i = 0; i < 32; ++i) font.Words({i < name.size() ? name[i].unicode() : 0});
        Choose(fonts, qHash(face.font), emf::CreateFont, font);
        Record(emf::SetTextColour, Bytes().Longs({Colour(face.ink)}));
        Record(emf::SetTextAlign, Bytes().Longs({align}));
        Bytes letters;
        for (const QChar c : text) letters.Words({c.unicode()});
        // Records consist of 4-byte units: 5 letters take 10 bytes and get 2 more, while the count
        // in the record stays 5.
        if (text.size() % 2) letters.Words({0});
        // Where each letter goes is left to the reader: joined letters have no width of their own.
        constexpr int start = 76;
        Bytes record;
        // These 17 numbers and the 8 bytes that Record puts before them make 76, so start, counted
        // from the beginning of the record, points at the letters. A change to the list changes
        // start too.
        record.Longs({0, 0, -1, -1, 1, scale, scale, at.x(), at.y(), int(text.size()), start, 0, 0, 0, -1, -1, 0});
        Record(emf::Text, record.Plus(letters));
    }
    void Picture(const QRect& box, const QImage& picture)
    {
        const QByteArray bitmap = Bitmap(picture);
        constexpr int start = 80;
        Bytes record;
        record.Longs({0, 0, -1, -1, box.left(), box.top(), 0, 0, picture.width(), picture.height()});
        // Again 18 numbers and 8 bytes make the 80 of start. The first 40 bytes of the bitmap are
        // its header, the rest its dots, and each part has its own offset and length.
        record.Longs({start, 40, start + 40, int(bitmap.size()) - 40, 0, 0xCC0020, box.width(), box.height()});
        Record(emf::StretchBitmap, record.Plus(bitmap));
    }
    QByteArray File()
    {
        Record(emf::EndOfFile, Bytes().Longs({0, 0, 20}));
        const int wide = qRound(paper.width() / unitsPerMm), high = qRound(paper.height() / unitsPerMm);
        Bytes head;
        head.Longs({emf::Header, 88, 0, 0, paper.width() - 1, paper.height() - 1, 0, 0, wide * 100, high * 100, int(emf::signature), 0x10000,
                    int(body.size()) + 88});
        // The header doesn't go through Record, hence the 1 here and the 88 above. Frame and
        // device size use the same rounded millimetres, so the frame covers exactly the units of
        // the paper.
        head.Longs({count + 1}).Words({objects, 0}).Longs({0, 0, 0, paper.width(), paper.height(), wide, high});
        return head + body;
    }

private:
    static constexpr int scale = 0x3FE1C71C;    // 1.7639 hundredths of a mm, as a short real number

    void Record(int kind, const QByteArray& content)
    {
        body.Longs({kind, int(content.size()) + 8}).Plus(content);
        ++count;
    }
    // Makes a brush or a font when it is first needed.
    void Choose(QHash<size_t, int>& made, size_t key, int kind, const QByteArray& content)
    {
        // A new key starts as 0, which can mean "not made yet" because objects counts from 1. The
        // first colour gets 1, and using it again writes just the selection.
        int& number = made[key];
        if (!number) {
            number = objects++;
            Record(kind, Bytes().Longs({number}).Plus(content));
        }
        Record(emf::SelectObject, Bytes().Longs({number}));
    }

    const QSize paper;
    Bytes body;
    int count = 0, objects = 1;
    QHash<size_t, int> brushes, fonts;
};

// Sizes count 16-bit words here, and arguments stand in reverse: height before width, y before x.
// The points of a PolyPolygon are the exception.
class WmfCommands {
public:
    explicit WmfCommands(QSize paper) : paper(paper)
    {
        Record(wmf::SetMapMode, Bytes().Words({8}));    // the units are stretched to where it is shown
        Record(wmf::SetWindowOrigin, Bytes().Words({0, 0}));
        Record(wmf::SetWindowSize, Bytes().Words({paper.height(), paper.width()}));
        Record(wmf::SetGroundMode, Bytes().Words({1}));
        Record(wmf::SetFillRule, Bytes().Words({2}));
        // No other pen is ever chosen, so this one keeps lines away from areas and outlined
        // letters throughout the file.
        Choose(pens, 1, wmf::CreatePen, Bytes().Words({5, 0, 0, 0, 0}));
    }
    void Fill(const QRect& box, const QColor& colour)
    {
        ChooseBrush(colour);
        Record(wmf::Rectangle, Bytes().Words({box.bottom() + 1, box.right() + 1, box.top(), box.left()}));
    }
    void Text(const QPoint& at, const QString& text, const Pages::Face& face, Align align)
    {
        // A single letter above 255 sends the whole text to Outline: é (233) stays text, ₹ (8377)
        // becomes shapes.
        if (std::any_of(text.begin(), text.end(), [](QChar c) { return c.unicode() > 255; })) return Outline(at, text, face, align);
        Bytes font;
        font.Words({-face.font.pixelSize(), 0, 0, 0, face.font.weight()});
        font.Small({face.font.italic(), face.font.underline(), face.font.strikeOut(), 0, 0, 0, 0, 0});
        font.Plus(face.font.families().value(0).toLatin1().leftJustified(32, '\0', true));
        Choose(fonts, qHash(face.font), wmf::CreateFont, font);
        Record(wmf::SetTextColour, Bytes().Longs({Colour(face.ink)}));
        Record(wmf::SetTextAlign, Bytes().Words({align}));
        QByteArray letters = text.toLatin1();
        // Record halves the length of its content, so the number of bytes must be even.
        if (letters.size() % 2) letters += '\0';
        Record(wmf::Text, Bytes().Words({at.y(), at.x(), int(text.size()), 0}).Plus(letters));
    }
    void Picture(const QRect& box, const QImage& picture)
    {
        Bytes record;
        record.Longs({0xCC0020}).Words({0, picture.height(), picture.width(), 0, 0, box.height(), box.width(), box.top(), box.left()});
        Record(wmf::StretchBitmap, record.Plus(Bitmap(picture)));
    }
    QByteArray File()
    {
        Record(wmf::EndOfFile, {});
        Bytes head;
        head.Longs({int(wmf::signature)}).Words({0, 0, 0, paper.width(), paper.height(), 1440, 0, 0});
        int check = 0;
        for (qsizetype i = 0; i < head.size(); i += 2) check ^= qFromLittleEndian<quint16>(head.constData() + i);
        // The check, an XOR of the ten words before it, ends the front part. The 9 words after it
        // are the header proper, which the file size includes.
        head.Words({check, 1, 9, 0x300}).Longs({int(body.size()) / 2 + 9}).Words({objects}).Longs({longest}).Words({0});
        return head + body;
    }

private:
    void Record(int kind, const QByteArray& content)
    {
        // Two words for the size itself and one for the kind: a rectangle with its four numbers
        // has size 7.
        const int size = int(content.size()) / 2 + 3;
        body.Longs({size}).Words({kind}).Plus(content);
        longest = std::max(longest, size);
    }
    void Choose(QHash<size_t, int>& made, size_t key, int kind, const QByteArray& content)
    {
        // Numbers begin at 0 here, so 0 can't stand for a missing object. The create records carry
        // no number: readers give out the lowest free one, which is the order of creation as long
        // as nothing is deleted. Objects made without passing through here would upset the count.
        if (!made.contains(key)) {
            made[key] = objects++;
            Record(kind, content);
        }
        Record(wmf::SelectObject, Bytes().Words({made[key]}));
    }
    void ChooseBrush(const QColor& colour) { Choose(brushes, colour.rgb(), wmf::CreateBrush, Bytes().Words({0}).Longs({Colour(colour)}).Words({0})); }
    // Scripts that these letters don't have are drawn as areas.
    void Outline(const QPoint& at, const QString& text, const Pages::Face& face, Align align)
    {
        QPainterPath path;
        const qreal width = align == Left ? 0 : QFontMetricsF(face.font).horizontalAdvance(text);
        // A centred text 300 wide at x 1000 starts at 850. For left alignment the width is 0 and
        // nothing moves.
        path.addText(QPointF(at) - QPointF(align == Right ? width : width / 2, 0), face.font, text);
        const QList<QPolygonF> shapes = path.toSubpathPolygons();
        Bytes sizes, points;
        // The record wants the sizes of all shapes before the first point, so the two are gathered
        // apart.
        for (const QPolygonF& shape : shapes) {
            sizes.Words({int(shape.size())});
            for (const QPointF& p : shape) points.Words({qRound(p.x()), qRound(p.y())});
        }
        if (shapes.isEmpty()) return;
        ChooseBrush(face.ink);
        Record(wmf::PolyPolygon, Bytes().Words({int(shapes.size())}).Plus(sizes).Plus(points));
    }

    const QSize paper;
    Bytes body;
    int longest = 0, objects = 0;
    QHash<size_t, int> pens, brushes, fonts;
};

template<class Commands> QByteArray Written(const Pages& pages, int page)
{
    Commands commands(pages.paper);
    for (const Item& item : pages.pages[size_t(page)].items) {
        const QRect& box = item.box;
        if (item.kind == Item::Text) {
            const Pages::Face& face = pages.styles[size_t(item.style)];
            const Align align = item.align & Qt::AlignRight ? Right : item.align & Qt::AlignHCenter ? Center : Left;
            // A box from 100 that is 200 wide gives 300 for right, 199 for centre and 100 for
            // left.
            const int x = align == Right ? box.right() + 1 : align == Center ? box.center().x() : box.left();
            commands.Text({x, box.top() + face.ascent}, item.text, face, align);
        } else if (item.kind == Item::Fill) {
            if (const QColor& ground = pages.styles[size_t(item.style)].ground; ground.isValid()) commands.Fill(box, ground);
        } else {
            commands.Picture(box, PictureOf(pages, item));
        }
    }
    return commands.File();
}

}

QByteArray Emf(const Pages& pages, int page) { return Written<EmfCommands>(pages, page); }
QByteArray Wmf(const Pages& pages, int page) { return Written<WmfCommands>(pages, page); }

}
