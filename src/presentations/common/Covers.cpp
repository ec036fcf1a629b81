/*
 * Builds a presentation's first page: a painting for the style, with title, client, agent and
 * longer texts upon it. AddCover takes a row from DesignOf, measures each text by a trial layout
 * in BottomOf and shifts places so that texts, painting and band keep clear of each other. The
 * agent's block is measured first, as it decides how far the painting is lowered or the band
 * raised; title and client follow, and the longer texts get what is left. One that doesn't fit
 * goes into the report's body, and AddCover starts again without it. Places and paintings are
 * measured in millimetres.
 */
#include "presentations/common/Covers.h"
#include "platform/data/RecordSet.h"
#include "platform/data/Show.h"
#include "platform/print/Pages.h"
#include "presentations/common/Art.h"
#include "presentations/common/Theme.h"
#include "reports/common/LetterHead.h"
#include <QBuffer>

namespace presentations {
using namespace print;
using namespace art;

namespace {
constexpr QSizeF paper(210, 297.1);    // A4 in whole points is a little longer.
constexpr double bandTop = 269;
constexpr double skyTop = 40;        // Of the paintings below a letterhead.
constexpr double lastPrint = 293;    // Many printers print no lower.
constexpr QPointF letterHeadCorner(12.7, 12.7);
const QColor white = Qt::white, ink(0x22, 0x22, 0x22), marigold(0xF2, 0xA7, 0x1B), cream(0xFF, 0xF1, 0xCF), khaki(204, 204, 153);

void PaintUmbrella(QPainter& p)
{
    const QColor deep(0x1F, 0x5E, 0x4B);
    Sky(p, {0, 0, 210, 165}, {176, 216, 240}, {0xFD, 0xF8, 0xE8});
    Sun(p, {42, 122}, 15, {0xFF, 0xD3, 0x6B});
    Birds(p, {70, 98}, {0x4A, 0x6E, 0x88});
    Hills(p, {0, 118, 210, 64}, {0xBF, 0xDD, 0xC6}, {0x3C, 0x8D, 0x62});
    Umbrella(p, {142, 88}, 46, {0xD9, 0x6C, 0x12});
    Family(p, {142, 168}, 48, deep.darker(140));
}

void PaintSunrise(QPainter& p)
{
    const QColor night(0x16, 0x26, 0x3A);
    Sky(p, {0, 0, 210, 70}, {0x1E, 0x34, 0x50}, {0x3F, 0x5E, 0x82});
    // The second sky takes up the colour in which the first ends and overlaps it by 0.2 mm (69.8
    // against 70), so that no seam shows between them.
    Sky(p, {0, 69.8, 210, 58}, {0x3F, 0x5E, 0x82}, {0xF6, 0xC0, 0x83});
    Sun(p, {150, 108}, 21.5, {0xFF, 0xDD, 0x92});
    Birds(p, {92, 88}, night);
    Hills(p, {0, 108, 210, 46}, {0x93, 0x8F, 0xA6}, night);
    Family(p, {150, 144}, 44, night);
    p.setPen(Qt::NoPen);
    p.setBrush(QColor(0xEA, 0xF1, 0xF8));
    p.drawEllipse(QPointF(58, 211), 42, 42);
    Tree(p, {58, 244}, 68, {0x3A, 0x4E, 0x66}, {{0x24, 0x50, 0x7A}, {0x5B, 0x8D, 0xB8}, {153, 179, 202}, marigold});
}

void PaintTree(QPainter& p)
{
    const QColor deep(0x0F, 0x42, 0x45);
    // The texts of this cover begin at 92 mm. The hills are laid out from -60 to 140 mm, so
    // without the clip they would run under the texts.
    p.setClipRect(QRectF(0, 0, 80, bandTop), Qt::IntersectClip);
    Sky(p, {0, 0, 80, 240}, {0x9F, 0xCF, 0xCC}, {0xFA, 0xF6, 0xE4});
    Sun(p, {52, 52}, 12, cream);
    Birds(p, {18, 88}, {0x2C, 0x74, 0x76});
    Hills(p, {-60, 205, 200, 64.2}, {0xB4, 0xD6, 0xCC}, {0x1B, 0x5F, 0x62});
    Tree(p, {34, 254}, 128, deep, {{0x1B, 0x5F, 0x62}, {70, 159, 160}, {0x7D, 0xB8, 0x8F}, marigold});
    Family(p, {59, 254.5}, 24, deep.darker(130));
}

void PaintCity(QPainter& p)
{
    // The sky and the houses end at 145 mm. The whole paper gets its ground first, so that the
    // part below them isn't left white.
    p.fillRect(QRectF(QPointF(), paper), QColor(248, 230, 216));
    Sky(p, {0, 0, 210, 145}, {0xFD, 0xF6, 0xEE}, {0xF8, 0xCF, 0xA6});
    Sun(p, {168, 72}, 18, {0xF7, 0xB2, 0x5E});
    Skyline(p, {0, 68, 210, 77}, {0xB5, 0xBB, 0xCB}, {0x24, 0x3F, 0x5E}, {0xFF, 0xD9, 0x8A});
    p.fillRect(QRectF(0, 144.8, 210, 2), QColor(0x24, 0x3F, 0x5E));
}

void PaintOffices(QPainter& p)
{
    // A painting below a letterhead begins at 40 mm, which is skyTop. Background may cut off more
    // of its top, but doesn't move it.
    Sky(p, {0, 40, 210, 150}, {0x17, 0x2E, 0x4A}, {0xE9, 0xB0, 0x78});
    Sun(p, {160, 128}, 17, {0xFF, 0xD9, 0x8A});
    Skyline(p, {0, 115, 210, 75}, {0x5C, 0x6C, 0x88}, {0x14, 0x24, 0x3A}, {0xFF, 0xD9, 0x8A});
    p.fillRect(QRectF(0, 189.8, 210, 1.8), marigold);
}

void PaintMeadow(QPainter& p)
{
    const QColor deep(0x0C, 0x2E, 0x21);
    Sky(p, {0, 40, 210, 95}, {0x17, 0x4A, 0x37}, {0x7F, 0xB5, 0x8C});
    Sun(p, {60, 120}, 14, {0xFB, 0xD9, 0x83});
    Hills(p, {0, 112, 210, 42}, {0x5C, 0x9A, 0x74}, deep);
    Tree(p, {176, 145}, 72, deep, {deep, {0x1D, 0x5B, 0x43}, marigold, {0xCF, 0xE6, 0xB8}});
    Family(p, {128, 145}, 30, deep);
    p.fillRect(QRectF(0, 153.8, 210, 1.8), marigold);
}

void PaintCorner(QPainter& p)
{
    // The strip reaches down to 155.6 mm, but the clip of the next line ends at 154. It has to be
    // painted before that clip is set, or it would be cut to 0.2 mm.
    p.fillRect(QRectF(0, 153.8, 210, 1.8), khaki);
    p.setClipRect(QRectF(0, 40, 210, 114), Qt::IntersectClip);
    Sky(p, {0, 40, 210, 114}, {105, 40, 44}, {0x4A, 0x18, 0x1D});
    Rangoli(p, {182, 118}, 72, {{0xA8, 0x4A, 0x3F}, marigold, khaki, {0xD9, 0x7B, 0x2B}});
}

void PaintFields(QPainter& p)
{
    const QColor deep(0x3B, 0x3F, 0x1A);
    Sky(p, {0, 40, 210, 46}, khaki, Mix(khaki, white, 0.45));
    Sky(p, {0, 205, 210, 70}, white, {0xF3, 0xEF, 0xD2});
    Sun(p, {150, 252}, 14, {0xF5, 0xC8, 0x62});
    Birds(p, {104, 232}, deep);
    Hills(p, {0, 246, 210, 51.5}, {214, 224, 210}, {0x6B, 0x70, 0x33});
    Tree(p, {34, 286}, 62, deep, {deep, {0x6B, 0x70, 0x33}, {0xA3, 0xA8, 0x58}, marigold});
    Family(p, {84, 286}, 30, deep);
}

void PaintFestival(QPainter& p)
{
    const QColor gold(192, 190, 99);
    // Painted before the clip, which ends at 200 mm, while the strip goes on to 201.6. The clip
    // then keeps the rangoli inside the sky.
    p.fillRect(QRectF(0, 199.8, 210, 1.8), gold);
    p.setClipRect(QRectF(0, 40, 210, 160), Qt::IntersectClip);
    Sky(p, {0, 40, 210, 160}, {204, 0, 0}, {0x8A, 0, 0x08});
    Rangoli(p, {105, 188}, 90, {{0xF0, 0x78, 0x1E}, cream, gold, {0xFF, 0xC2, 0x3D}});
}

// The introduction and the highlights have the height of their places; an empty one leaves them out.
struct Design {
    void (*paint)(QPainter&);
    // A height of 0 leaves the height to the text: AddCover finds out by measuring where it ends.
    QRectF title;
    QColor titleInk;
    QRectF client;
    QColor clientInk, nameInk;
    QRectF introduction, highlights{};
    // An invalid colour means that there is no band. That also decides where the agent stands,
    // whether the client's address is shown, and whether the painting or the band gives way to a
    // long letterhead.
    QColor band{}, bandInk = white;
    Qt::Alignment align = Qt::AlignLeft;
};

const Design& DesignOf(const QString& style)
{
    const QColor maroon(105, 40, 44), leaf(0x1D, 0x5B, 0x43);
    // Both columns end at 293 mm (200 + 93), which is lastPrint, and 8 mm lie between them: 16 +
    // 104 = 120 against 128.
    const QRectF client(16, 164, 178, 0), left(16, 200, 104, 93), right(128, 200, 66, 93);
    // On the covers with a band the introduction ends at 265 mm, for example 192 + 73 for "N1", so
    // 4 mm stay free above bandTop. The map is static, and paintings keep references into it.
    static const std::map<QString, Design> designs{
        {"N1", {PaintUmbrella, {16, 42, 178, 0}, {174, 87, 0}, {130, 12, 68, 0}, ink, ink, {16, 192, 178, 73}, {}, {132, 192, 229}, ink}},
        {"N2", {PaintSunrise, {19, 13, 172, 0}, white, {19, 46, 172, 0}, white, {255, 255, 0}, {114, 165, 82, 100}, {}, {90, 111, 130}}},
        {"N3", {PaintTree, {92, 28, 104, 0}, {128, 0, 0}, {92, 108, 104, 0}, ink, ink, {92, 160, 102, 105}, {}, {70, 159, 160}}},
        {"NE", {PaintCity, {16, 20, 125, 0}, {0x24, 0x3F, 0x5E}, {16, 160, 72, 0}, ink, ink, {96, 160, 99, 105}, {}, Qt::black}},
        {"KM", {PaintOffices, {16, 56, 178, 0}, white, {16, 208, 178, 0}, ink, {0x24, 0x50, 0x7A}, {}}},
        {"N4", {PaintMeadow, {16, 52, 125, 0}, white, client, ink, leaf, left, right}},
        {"N5", {PaintCorner, {16, 56, 100, 0}, white, client, ink, maroon, left, right}},
        {"N6", {PaintFields, {16, 50, 178, 0}, ink, {16, 96, 178, 0}, ink, {0x59, 0x59, 0x24}, {16, 132, 104, 92}, {128, 132, 66, 92}}},
        {"N7", {PaintFestival, {16, 54, 178, 0}, white, {16, 212, 178, 0}, ink, {0xA8, 0, 0}, {}, {16, 248, 178, 45}, {}, white, Qt::AlignHCenter}}};
    // An unknown style gets "N4", as it does in ThemeOf, so that cover and colours still match.
    return designs.at(designs.contains(style) ? style : "N4");
}

Block Words(const QString& text, double points, bool bold, const QColor& colour, Qt::Alignment align = Qt::AlignLeft)
{
    return {.text = text, .align = align, .style = Style{PaperFont(points, bold), colour}};
}

// How far down on the cover a block with a place reaches, in mm.
double BottomOf(Block block, const Scheme& scheme)
{
    // The block is measured at the top of an empty page, with its own width and a free height. Its
    // former top is kept and added again at the end.
    const double top = std::exchange(block.place, {0, 0, block.place.width(), 0}).top();
    // A page that is higher than any text.
    const QPageSize endless(QSizeF(300, 10'000), QPageSize::Millimeter, {}, QPageSize::ExactMatch);
    // The scheme must be the report's own, since the fonts of its roles decide how high the text
    // becomes.
    const Pages pages = LayOut(std::make_shared<const Report>(
        Report{.name = {}, .page = {endless, QPageLayout::Portrait, {}}, .body = {{.blocks = {std::move(block)}}}, .scheme = scheme}));
    int bottom = 0;
    // The bottom() of an integer rectangle is its last row, hence the + 1. A block without any
    // items ends where it begins.
    for (const Item& item : pages.pages.front().items) bottom = std::max(bottom, item.box.bottom() + 1);
    return top + bottom / unitsPerMm;
}

// How much lower than usual a painting begins, and its title with it, so that it stays clear of a high letterhead.
double Lowered(const Block& letterhead, const Scheme& scheme)
{
    const double bottom = BottomOf(letterhead, scheme);
    // A letterhead that ends at 45 mm lowers the painting by 45 + 2 - 40 = 7 mm; one that ends at
    // 40 mm or above changes nothing.
    return bottom > skyTop ? bottom + 2 - skyTop : 0;
}

// A text below its heading, in letters as large as its place allows. None if they would be too small to read.
std::optional<Block> Headed(const QString& heading, const QByteArray& text, const QColor& colour, const QRectF& place, const Scheme& scheme)
{
    // Without a text, or in a design without a place for it, the result is a hidden block. That
    // counts as success, unlike the empty result at the end, which makes AddCover move the text.
    Block headed{.place = place, .hidden = text.isEmpty() || place.width() == 0};
    if (headed.hidden) return headed;
    Block prose = Prose(text);
    prose.space = 2;
    // Tries 11, 10, 9 and 8 points and takes the first that fits. The heading keeps its 14 points,
    // and its height counts too.
    for (int size = 11; size >= 8; --size) {
        prose.style = Style{PaperFont(size), ink};
        headed.blocks = {Words(heading, 14, true, colour), prose};
        if (BottomOf(headed, scheme) <= place.bottom()) return headed;
    }
    return {};
}

Block Client(const Design& design, const CoverTexts& texts)
{
    // With nothing below it, the name takes the middle of the room that is left.
    const bool isAlone = !design.band.isValid() && design.introduction.width() == 0 && texts.highlights.isEmpty();
    // A long name would run into what stands below. Without a band his address needs room there, too.
    const bool isLong = texts.client.size() > design.client.width() / (design.band.isValid() ? 2 : 5);
    // A name that stands alone gets the largest letters even if it is long, since there is nothing
    // below to run into.
    const double size = isAlone ? 22 : isLong ? 13 : 17;
    Block client{.blocks = {Words(Tr("Specially Designed For"), isAlone ? 12 : 10, false, design.clientInk, design.align),
                            Words(texts.client, size, true, design.nameInk, design.align)},
                 .place = design.client.translated(0, isAlone ? 16 : 0)};
    // On a cover with a band, Agent puts the date there, and the address is left out.
    if (!design.band.isValid())
        for (const QString& line : {texts.address, Tr("Dated :") + ' ' + FormatDate(texts.date)})
            client.blocks.push_back(Words(line, 9, false, design.clientInk, design.align));
    return client;
}

Block Agent(const Design& design, const CoverTexts& texts)
{
    // The width is that of the page less the corner's margin on both sides: 210 - 2 * 12.7 =
    // 184.6.
    if (!design.band.isValid()) return {.blocks = {reports::LetterHeadBlock(Db())}, .place = {letterHeadCorner, QSizeF(184.6, 0)}};
    // Without a number the first line stays empty, so the date keeps its place in the second.
    const QString number = texts.number.isEmpty() ? QString() : Tr("Presentation No :") + ' ' + texts.number;
    // The two columns share the 178 mm of the outer place: 124 for the name and address, a gap of
    // 2, and 52 for number and date. In the address each line break, with a comma before it or
    // not, becomes a comma and a space, to save height.
    return {
        .blocks = {{.blocks = {Words(reports::LetterHeadFullName(Db()), 13, true, design.bandInk),
                               Words(reports::LetterHeadAddress(Db()).replace(QRegularExpression(",?\\s*\\n"), ", "), 8.5, false, design.bandInk)},
                    .place = {0, 0, 124, 0}},
                   {.blocks = {Words(number + '\n' + Tr("Date :") + ' ' + FormatDate(texts.date), 9, false, design.bandInk, Qt::AlignRight)},
                    .place = {126, 1, 52, 0}}},
        .place = {16, bandTop + 5, 178, 0}};
}

// A high letterhead covers the painting's top, and a high band its foot.
Block Background(const Design& design, double top = 0, double band = bandTop)
{
    // The function runs when the page is drawn, after AddCover has returned. It may hold the
    // design by reference only because DesignOf returns an entry of a static map; the two numbers
    // are copied.
    Block painting = Painting(paper, [&design, top, band](QPainter& painter) {
        painter.save();
        painter.setClipRect(QRectF(0, top, paper.width(), paper.height() - top), Qt::IntersectClip);
        design.paint(painter);
        // Drops the clip above and those that the paintings set themselves. Otherwise the band of
        // "N3" would be only 80 mm wide.
        painter.restore();
        if (design.band.isValid()) painter.fillRect(QRectF(0, band, paper.width(), paper.height() - band), design.band);
    });
    painting.place = {QPointF(), paper};
    return painting;
}
}

void AddCover(Report& report, const QString& style, const CoverTexts& texts)
{
    const Design& design = DesignOf(style);
    const QColor& accent = ThemeOf(style).accent;
    const bool hasBand = design.band.isValid();
    // A title of more than 44 characters gets 22 points instead of 28.
    Block agent = Agent(design, texts), title = Words(texts.title, texts.title.size() > 44 ? 22 : 28, true, design.titleInk, design.align);
    Block client = Client(design, texts);
    // The agent's name and address take the room they need: a band grows upwards.
    const double lowered = hasBand ? 0 : Lowered(agent, report.scheme);
    // If the agent's text would end at 299 mm, it is raised by 299 - 293 = 6. The band then begins
    // at 263 mm instead of 269, and its text at 268.
    const double raised = hasBand ? std::max(0., BottomOf(agent, report.scheme) - lastPrint) : 0;
    agent.place.translate(0, -raised);
    title.place = design.title.translated(0, lowered);

    // Each text begins at its place, or below those above it that reach into it.
    std::vector<QRectF> taken;
    // Only texts that share some of the width push each other down; those side by side don't. It
    // looks at nothing but `taken`, so the texts must be placed from top to bottom.
    const auto topOf = [&taken](const QRectF& place) {
        double top = place.top();
        for (const QRectF& other : taken)
            if (other.left() < place.right() && place.left() < other.right()) top = std::max(top, other.bottom());
        return top;
    };
    // On "N1" the client stands at 12 mm and the title at 42, so the client goes first and the
    // title gives way to it. On the others it is the other way round.
    const bool beginsWithClient = client.place.top() < title.place.top();
    for (Block* text : {beginsWithClient ? &client : &title, beginsWithClient ? &title : &client}) {
        text->place.moveTop(topOf(text->place));
        taken.push_back(text->place);
        // Measured after the move, so that the end belongs to the new place.
        taken.back().setBottom(BottomOf(*text, report.scheme));
    }
    // The bottom stays while the top moves down, so a long title leaves less room here. A raised
    // band takes its share from below.
    const auto headed = [&](const QString& heading, const QByteArray& text, QRectF place) {
        place.setTop(topOf(place));
        place.setBottom(place.bottom() - raised);
        return Headed(heading, text, accent, place, report.scheme);
    };
    // What has no room goes to the next page, and the cover is made without it.
    const auto moveOn = [&](const QString& heading, QByteArray CoverTexts::*text) {
        // Each round clears one text, so the calls come to an end after two moves at most. The
        // cover is set only in the last round, and the caller must return at once after this.
        report.body.insert(report.body.begin(), Section(heading, {Prose(texts.*text)}));
        CoverTexts others = texts;
        (others.*text).clear();
        AddCover(report, style, others);
    };
    const auto highlights = headed(Tr("Highlights"), texts.highlights, design.highlights);
    // The highlights are tried first. If the introduction has to move as well, it is inserted
    // before them and the body keeps the usual order. The heading is passed untranslated, because
    // Section translates it.
    if (!highlights) return moveOn("Highlights", &CoverTexts::highlights);
    // Without highlights the introduction takes over their width: on "N4" it grows from 104 to 170
    // mm. This also holds after the highlights have moved to the body.
    const bool isWide = texts.highlights.isEmpty() && design.introduction.width() > 0;
    const auto introduction =
        headed(texts.introductionName, texts.introduction, design.introduction.adjusted(0, 0, isWide ? design.highlights.width() : 0, 0));
    if (!introduction) return moveOn(texts.introductionName, &CoverTexts::introduction);
    report.cover = {
        {.name = "Cover",
         .blocks = {Background(design, hasBand ? 0 : skyTop + lowered, bandTop - raised), title, client, *introduction, *highlights, agent}}};
}

// Unlike AddCover it has one fixed design and measures only the letterhead. The texts below the
// painting keep their places, and none moves to the body.
void AddFamilyCover(Report& report, const CoverTexts& texts)
{
    constexpr QSizeF landscape(297, 210);
    const QColor earth(0x4A, 0x36, 0x26), clay(0xA8, 0x5F, 0x32);
    const Block letterhead{.blocks = {reports::LetterHeadBlock(Db(), QPageLayout::Landscape)}, .place = {letterHeadCorner, QSizeF(271.6, 0)}};
    const double lowered = Lowered(letterhead, report.scheme);
    // Everything is captured by value, since the painting is drawn after this function has
    // returned. Only the clip follows the letterhead: the scene stays where it is and loses some
    // of its sky.
    Block painting = Painting(landscape, [=](QPainter& p) {
        p.setClipRect(QRectF(0, skyTop + lowered, landscape.width(), landscape.height()), Qt::IntersectClip);
        Sky(p, {0, 40, 297, 112}, {0xF3, 0xB7, 0x72}, {0xFE, 0xF4, 0xDF});
        Sun(p, {206, 112}, 24, {0xFF, 0xE2, 0x9A});
        Birds(p, {132, 84}, earth);
        Hills(p, {0, 112, 297, 54}, {0xDD, 0xC2, 0x9C}, {0x7A, 0x5B, 0x3C});
        Tree(p, {262, 153}, 84, earth, {clay, {0xD9, 0x7B, 0x2B}, marigold, {0x7D, 0x8B, 0x45}});
        Family(p, {206, 153}, 42, earth);
        p.fillRect(QRectF(0, 165.8, 297, 1.8), marigold);
    });
    painting.place = {QPointF(), landscape};
    Block title = Words(texts.title, 30, true, earth);
    title.place = {16, 54 + lowered, 150, 0};
    report.cover = {
        {.name = "Cover",
         .blocks = {painting,
                    title,
                    {.blocks = {Words(texts.client, 20, true, clay), Words(texts.address, 10, false, ink)}, .place = {16, 172, 200, 0}},
                    {.blocks = {Words(Tr("Date :") + ' ' + FormatDate(texts.date), 10, false, ink, Qt::AlignRight)}, .place = {220, 175, 61, 0}},
                    letterhead}}};
}

QByteArray CoverPreview(const QString& style)
{
    // At 0.8 pixels per millimetre the picture has 168 by 238 pixels.
    QImage picture((paper * 0.8).toSize(), QImage::Format_RGB32);
    // A new QImage holds random memory, and some paintings leave parts of the page bare.
    picture.fill(Qt::white);
    QPainter painter(&picture);
    // Calls the painting's drawing function directly, without a layout, so the preview has no
    // texts. Painting and band have their usual heights.
    Background(DesignOf(style)).drawing(painter, picture.rect(), Look());
    painter.end();
    QBuffer file;
    // The buffer needn't be opened before: Qt's image writer opens a closed device itself.
    picture.save(&file, "PNG");
    return file.data();
}

// True for "N1", "N2", "N3" and "NE". An unknown style counts as "N4", which has no band.
bool HasBandCover(const QString& style) { return DesignOf(style).band.isValid(); }

}
