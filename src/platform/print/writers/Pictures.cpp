/*
 * Paints pages or single items into images of 150 dots per inch and encodes them. Painted sets up
 * the image and a painter that works in page units; PictureOf chooses what is drawn on it. PNG,
 * JPEG and BMP are left to Qt through Saved. GIF is put together by hand: Palette reduces the page
 * to 256 colours, Packed turns the dots into codes, and Gif wraps both in the file's blocks.
 */
#include "platform/print/writers/Bytes.h"
#include "platform/print/writers/Write.h"
#include <QBuffer>
#include <QPainter>

namespace print {
namespace {

constexpr int dotsPerInch = 150;

QImage Painted(const QSize& size, const std::function<void(QPainter&)>& paint)
{
    // Multiplied before it is divided, so that rounding comes last: a width of 11906 gives 1240
    // dots.
    QImage picture(size * dotsPerInch / 1440, QImage::Format_RGB32);
    picture.setDotsPerMeterX(qRound(dotsPerInch / 0.0254));
    picture.setDotsPerMeterY(picture.dotsPerMeterX());
    // A new QImage has undefined content, and items needn't cover all of it.
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.setRenderHints(QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    painter.scale(dotsPerInch / 1440., dotsPerInch / 1440.);
    paint(painter);
    return picture;
}

QByteArray Saved(const QImage& picture, const char* kind, int quality = -1)
{
    QByteArray file;
    QBuffer buffer(&file);
    picture.save(&buffer, kind, quality);
    return file;
}

// The 256 colours that a page has most of. Paper has few: the rest are the soft edges of its letters.
class Palette {
public:
    // One place for each colour of 5 bits per part, 32768 in all; -1 marks those that Find hasn't
    // answered yet.
    explicit Palette(const QImage& picture) : near(1 << 15, -1)
    {
        std::vector<std::pair<int, int>> uses(near.size());
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x) ++uses[Key(picture.pixel(x, y))].first;
        // The key goes along with its count, because sorting loses the position.
        for (size_t key = 0; key < uses.size(); ++key) uses[key].second = int(key);
        std::partial_sort(uses.begin(), uses.begin() + 256, uses.end(), std::greater());
        // A page with fewer colours is filled up with black, since the file announces exactly 256.
        for (int i = 0; i < 256; ++i) colours.push_back(uses[size_t(i)].first ? Colour(uses[size_t(i)].second) : qRgb(0, 0, 0));
    }
    int Find(QRgb colour)
    {
        // Colours with the same key share the answer worked out for the first of them. At equal
        // distance the earlier colour wins, which is the one used more or as much.
        int& found = near[Key(colour)];
        if (found >= 0) return found;
        int least = INT_MAX;
        for (int i = 0; i < 256; ++i) {
            const QRgb c = colours[size_t(i)];
            const int red = qRed(c) - qRed(colour), green = qGreen(c) - qGreen(colour), blue = qBlue(c) - qBlue(colour);
            const int distance = red * red + green * green + blue * blue;
            if (distance < least) found = i;
            least = std::min(least, distance);
        }
        return found;
    }
    std::vector<QRgb> colours;

private:
    static size_t Key(QRgb c) { return size_t(qRed(c) >> 3 << 10 | qGreen(c) >> 3 << 5 | qBlue(c) >> 3); }
    static QRgb Colour(int key)
    {
        const auto full = [](int five) { return five << 3 | five >> 2; };    // so that white stays white
        return qRgb(full(key >> 10), full(key >> 5 & 31), full(key & 31));
    }
    std::vector<int> near;
};

// The dots as this kind packs them: strings of dots that came before are written as one code. Codes grow from 9 to 12 bits, then all begins
// anew.
QByteArray Packed(const QImage& picture, Palette& palette)
{
    // Codes below 256 are single dots, so strings are numbered from 258.
    constexpr int clear = 256, end = 257;
    QByteArray packed;
    quint32 bits = 0;
    int count = 0, width = 9, next = end + 1;
    const auto put = [&](int code) {
        // The lowest bits go first. The opening 256 in 9 bits gives a byte 0 and leaves one bit, a
        // 1, for the next byte.
        bits |= quint32(code) << count;
        for (count += width; count >= 8; count -= 8, bits >>= 8) packed += char(bits & 255);
    };
    QHash<int, int> strings;
    put(clear);
    int known = -1;
    for (int y = 0; y < picture.height(); ++y) {
        const auto* line = reinterpret_cast<const QRgb*>(picture.constScanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            // A string is its known beginning, itself a code, plus one dot. Codes stay below 4096,
            // so the pair fits an int without clashes.
            const int dot = palette.Find(line[x]), longer = known << 8 | dot;
            if (known < 0) {
                known = dot;
            } else if (const auto found = strings.constFind(longer); found != strings.constEnd()) {
                known = *found;
            } else {
                put(known);
                if (next == 4096) {
                    put(clear);
                    strings.clear();
                    next = end + 1;
                    width = 9;
                } else {
                    // The reader's table lags one string behind, so codes widen when string 512 is
                    // made, not when 511 is.
                    if (next == 1 << width) ++width;
                    strings[longer] = next++;
                }
                known = dot;
            }
        }
    }
    // The last string is still waiting here, as codes are written when a string can't grow
    // further.
    put(known);
    put(end);
    if (count) packed += char(bits & 255);
    return packed;
}

}

QImage PictureOf(const Pages& pages, int page)
{
    return Painted(pages.paper, [&](QPainter& painter) { Paint(painter, pages, page); });
}

QImage PictureOf(const Pages& pages, const Item& item)
{
    if (item.kind == Item::Picture || item.kind == Item::Paper) return pages.PictureOf(item);
    return Painted(item.box.size(), [&](QPainter& painter) { pages.BlockOf(item).drawing(painter, QRectF(QPointF(), item.box.size()), pages.look); });
}

QByteArray Png(const Pages& pages, const Item& item) { return Saved(PictureOf(pages, item), "PNG"); }
QByteArray Jpeg(const Pages& pages, int page) { return Saved(PictureOf(pages, page), "JPG", 92); }
QByteArray Bmp(const Pages& pages, int page) { return Saved(PictureOf(pages, page), "BMP"); }

// Qt reads this kind but doesn't write it.
QByteArray Gif(const Pages& pages, int page)
{
    const QImage picture = PictureOf(pages, page);
    Palette palette(picture);
    Bytes file("GIF89a");
    file.Words({picture.width(), picture.height()}).Small({0xF7, 0, 0});    // 256 colours follow
    for (const QRgb c : palette.colours) file.Small({qRed(c), qGreen(c), qBlue(c)});
    // The 8 tells readers to begin with codes of 9 bits, as Packed does.
    file.Plus(",").Words({0, 0, picture.width(), picture.height()}).Small({0, 8});
    const QByteArray packed = Packed(picture, palette);
    // Each block has its length in one byte, so 600 bytes go out as 255, 255 and 90. A block of
    // length 0 ends them.
    for (qsizetype at = 0; at < packed.size(); at += 255) {
        const QByteArray block = packed.mid(at, 255);
        file.Small({int(block.size())}).Plus(block);
    }
    return file.Small({0}).Plus(";");
}

}
