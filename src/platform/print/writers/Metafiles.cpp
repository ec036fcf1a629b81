#include "platform/print/writers/Write.h"
#include <QFontMetricsF>
#include <QPainterPath>
#include <QtEndian>

// Pictures that other programs can take apart again: texts stay texts. Both kinds are lists of drawing commands in the units of the
// pages; the older one has 16-bit numbers and 8-bit letters.
namespace print {
namespace {

class Bytes : public QByteArray {
public:
    template<class T> Bytes& Add(std::initializer_list<int> values)
    {
        for (const int value : values) {
            const T little = qToLittleEndian(T(value));
            append(reinterpret_cast<const char*>(&little), sizeof little);
        }
        return *this;
    }
    Bytes& Longs(std::initializer_list<int> values) { return Add<qint32>(values); }
    Bytes& Words(std::initializer_list<int> values) { return Add<qint16>(values); }
    Bytes& Plus(const QByteArray& more) { return append(more), *this; }
};

int Colour(const QColor& c) { return c.red() | c.green() << 8 | c.blue() << 16; }

// A picture as these files hold it: from the last line up, in 24 bits.
QByteArray Bitmap(const QImage& picture)
{
    const QImage lines = picture.convertToFormat(QImage::Format_BGR888).mirrored();
    Bytes bitmap;
    bitmap.Longs({40, lines.width(), lines.height()}).Words({1, 24}).Longs({0, int(lines.sizeInBytes()), 0, 0, 0, 0});
    return bitmap.Plus({reinterpret_cast<const char*>(lines.constBits()), lines.sizeInBytes()});
}

enum Align { Left = 24, Right = 26, Center = 30 };    // on the line of the letters

class EmfCommands {
public:
    explicit EmfCommands(QSize paper) : paper(paper)
    {
        Record(18, Bytes().Longs({1}));            // no ground behind texts
        Record(37, Bytes().Longs({stock + 8}));    // no lines around areas
    }
    void Fill(const QRect& box, const QColor& colour)
    {
        Choose(brushes, colour.rgb(), 39, Bytes().Longs({0, Colour(colour), 0}));
        Record(43, Bytes().Longs({box.left(), box.top(), box.right() + 1, box.bottom() + 1}));
    }
    void Text(const QPoint& at, const QString& text, const Pages::Face& face, Align align)
    {
        Bytes font;
        font.Longs({-face.font.pixelSize(), 0, 0, 0, face.font.weight()});
        font.Plus({1, char(face.font.italic())}).Add<qint8>({0, face.font.strikeOut(), 1, 0, 0, 0, 0});
        const QString name = face.font.families().value(0).left(31);
        for (int i = 0; i < 32; ++i) font.Words({i < name.size() ? name[i].unicode() : 0});
        Choose(fonts, qHash(face.font), 82, font);
        Record(24, Bytes().Longs({Colour(face.ink)}));
        Record(22, Bytes().Longs({align}));
        Bytes letters;
        for (const QChar c : text) letters.Words({c.unicode()});
        if (text.size() % 2) letters.Words({0});
        // Where each letter goes is left to the reader: joined letters have no width of their own.
        constexpr int start = 76;
        Bytes record;
        record.Longs({0, 0, -1, -1, 1, scale, scale, at.x(), at.y(), int(text.size()), start, 0, 0, 0, -1, -1, 0});
        Record(84, record.Plus(letters));
    }
    void Picture(const QRect& box, const QImage& picture)
    {
        const QByteArray bitmap = Bitmap(picture);
        constexpr int start = 80;
        Bytes record;
        record.Longs({0, 0, -1, -1, box.left(), box.top(), 0, 0, picture.width(), picture.height()});
        record.Longs({start, 40, start + 40, int(bitmap.size()) - 40, 0, 0xCC0020, box.width(), box.height()});
        Record(81, record.Plus(bitmap));
    }
    QByteArray File()
    {
        Record(14, Bytes().Longs({0, 0, 20}));
        const int wide = qRound(paper.width() / unitsPerMm), high = qRound(paper.height() / unitsPerMm);
        Bytes head;
        head.Longs({1, 88, 0, 0, paper.width() - 1, paper.height() - 1, 0, 0, wide * 100, high * 100, 0x464D4520, 0x10000, int(body.size()) + 88});
        head.Longs({count + 1}).Words({objects, 0}).Longs({0, 0, 0, paper.width(), paper.height(), wide, high});
        return head + body;
    }

private:
    static constexpr int stock = int(0x80000000);
    static constexpr int scale = 0x3FE1C71C;    // 1.7639 hundredths of a mm, as a short real number

    void Record(int kind, const QByteArray& content)
    {
        body.Longs({kind, int(content.size()) + 8}).Plus(content);
        ++count;
    }
    // Makes a brush or a font when it is first needed.
    void Choose(QHash<size_t, int>& made, size_t key, int kind, const QByteArray& content)
    {
        int& number = made[key];
        if (!number) {
            number = objects++;
            Record(kind, Bytes().Longs({number}).Plus(content));
        }
        Record(37, Bytes().Longs({number}));
    }

    const QSize paper;
    Bytes body;
    int count = 0, objects = 1;
    QHash<size_t, int> brushes, fonts;
};

class WmfCommands {
public:
    explicit WmfCommands(QSize paper) : paper(paper)
    {
        Record(0x103, Bytes().Words({8}));    // the units are stretched to where it is shown
        Record(0x20B, Bytes().Words({0, 0}));
        Record(0x20C, Bytes().Words({paper.height(), paper.width()}));
        Record(0x102, Bytes().Words({1}));
        Record(0x106, Bytes().Words({2}));
        Choose(pens, 1, 0x2FA, Bytes().Words({5, 0, 0, 0, 0}));
    }
    void Fill(const QRect& box, const QColor& colour)
    {
        ChooseBrush(colour);
        Record(0x41B, Bytes().Words({box.bottom() + 1, box.right() + 1, box.top(), box.left()}));
    }
    void Text(const QPoint& at, const QString& text, const Pages::Face& face, Align align)
    {
        if (std::any_of(text.begin(), text.end(), [](QChar c) { return c.unicode() > 255; })) return Outline(at, text, face, align);
        Bytes font;
        font.Words({-face.font.pixelSize(), 0, 0, 0, face.font.weight()});
        font.Add<qint8>({face.font.italic(), 0, face.font.strikeOut(), 0, 0, 0, 0, 0});
        font.Plus(face.font.families().value(0).toLatin1().leftJustified(32, '\0', true));
        Choose(fonts, qHash(face.font), 0x2FB, font);
        Record(0x209, Bytes().Longs({Colour(face.ink)}));
        Record(0x12E, Bytes().Words({align}));
        QByteArray letters = text.toLatin1();
        if (letters.size() % 2) letters += '\0';
        Record(0xA32, Bytes().Words({at.y(), at.x(), int(text.size()), 0}).Plus(letters));
    }
    void Picture(const QRect& box, const QImage& picture)
    {
        Bytes record;
        record.Longs({0xCC0020}).Words({0, picture.height(), picture.width(), 0, 0, box.height(), box.width(), box.top(), box.left()});
        Record(0xF43, record.Plus(Bitmap(picture)));
    }
    QByteArray File()
    {
        Record(0, {});
        Bytes head;
        head.Longs({int(0x9AC6CDD7)}).Words({0, 0, 0, paper.width(), paper.height(), 1440, 0, 0});
        int check = 0;
        for (qsizetype i = 0; i < head.size(); i += 2) check ^= qFromLittleEndian<quint16>(head.constData() + i);
        head.Words({check, 1, 9, 0x300}).Longs({int(body.size()) / 2 + 9}).Words({objects}).Longs({longest}).Words({0});
        return head + body;
    }

private:
    void Record(int kind, const QByteArray& content)
    {
        const int size = int(content.size()) / 2 + 3;
        body.Longs({size}).Words({kind}).Plus(content);
        longest = std::max(longest, size);
    }
    void Choose(QHash<size_t, int>& made, size_t key, int kind, const QByteArray& content)
    {
        if (!made.contains(key)) {
            made[key] = objects++;
            Record(kind, content);
        }
        Record(0x12D, Bytes().Words({made[key]}));
    }
    void ChooseBrush(const QColor& colour) { Choose(brushes, colour.rgb(), 0x2FC, Bytes().Words({0}).Longs({Colour(colour)}).Words({0})); }
    // Scripts that these letters don't have are drawn as areas.
    void Outline(const QPoint& at, const QString& text, const Pages::Face& face, Align align)
    {
        QPainterPath path;
        const qreal width = align == Left ? 0 : QFontMetricsF(face.font).horizontalAdvance(text);
        path.addText(QPointF(at) - QPointF(align == Right ? width : width / 2, 0), face.font, text);
        const QList<QPolygonF> shapes = path.toSubpathPolygons();
        Bytes sizes, points;
        for (const QPolygonF& shape : shapes) {
            sizes.Words({int(shape.size())});
            for (const QPointF& p : shape) points.Words({qRound(p.x()), qRound(p.y())});
        }
        if (shapes.isEmpty()) return;
        ChooseBrush(face.ink);
        Record(0x538, Bytes().Words({int(shapes.size())}).Plus(sizes).Plus(points));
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
