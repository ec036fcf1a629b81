/*
 * Builds the heading of reports and letters as a print block and turns its editable design into
 * stored text and back. ReadHeading takes name, address and design from the default letterhead's
 * record, or name and address from the first agency while the name is blank. LetterHeadBlock
 * parses that design and lays it out through Designed; where the design yields no objects it uses
 * a fixed layout of name, subheading and address. LetterHeadText and ReadLetterHead are inverses,
 * as are FontText and ReadFont, so a change to one format needs the same change in its partner.
 */
#include "reports/common/LetterHead.h"
#include "core/LetterHead.h"
#include "platform/data/RecordSet.h"
#include "platform/print/Look.h"
#include "platform/system/IniText.h"
#include "reports/common/Address.h"
#include <QBuffer>

namespace reports {
namespace {
using print::Block, print::Blocks, print::Role;
constexpr double inch = 25.4;
// Among the texts of a design a bar ends a line, and one that the user typed has a backslash before it.
const QString typedBar = "\\|", bar(QChar(0xE000));

// The record's texts before layout. design is still the INI text, which ReadLetterHead has to
// parse.
struct Heading {
    QString name, subHeading, address, design;
};
// One that nobody filled in yet shows the agency that was registered first.
Heading ReadHeading(Database& db)
{
    RecordSet letterheads(db, "select * from LetterHead where LetterHeadInternalNo = :key");
    letterheads.Open({{"key", GetDefaultLetterHead()}});
    const Row row = letterheads.At(0);
    // The outer trim drops the line break that is left when one address is blank: "" and "Main
    // Road" give "Main Road", not an empty line above it.
    Heading heading{row.Text("Name"), row.Text("SubHeading"), (row.Text("Address1").trimmed() + '\n' + row.Text("Address2").trimmed()).trimmed(),
                    QString::fromUtf8(row.Value("LetterHeadTemplate").toByteArray())};
    // A filled name ends the search even if the address is blank, so a name from the record never
    // gets an agency's address beside it.
    if (!heading.name.isEmpty()) return heading;
    RecordSet agencies(db, "select AgencyName, " + AddressColumns("a", "") +
                               " from Agency as g left join Address as a on a.AddressInternalNo = g.AddressInternalNo "
                               "where AgencyName <> 'Others' order by AgencyInternalNo limit 1");
    agencies.Open();
    const Row agency = agencies.Current();
    if (!agency) return heading;
    heading.name = agency.Text("AgencyName");
    // An address typed into the record wins over that of the agency, though the name comes from
    // the agency.
    if (!heading.address.isEmpty()) return heading;
    QStringList lines = AddressLines(agency, "");
    // The mobile number is added only when the agency has neither of the two phones.
    if (!agency.Has("Phone1") && !agency.Has("Phone2") && agency.Has("Cellular")) lines << "Mob : " + agency.Text("Cellular");
    heading.address = lines.join('\n');
    return heading;
}

bool Is(const LetterHeadObject& object, std::initializer_list<const char*> names)
{
    // Case is ignored because names are spelt both ways: an object "rpImgLogo" has to match
    // "rpimgLogo" here.
    return std::any_of(names.begin(), names.end(), [&](const char* name) { return object.name.compare(name, Qt::CaseInsensitive) == 0; });
}

// "rplblName" keeps its font as lblNameFont.
QString Key(const LetterHeadObject& object, const char* what) { return object.name.mid(object.name.startsWith("rp") ? 2 : 0) + what; }

// Turns the objects into one block with a child for each, except lines. The vector comes by value,
// since places and texts are changed for this paper and the caller's design must stay as it was.
Block Designed(LetterHeadObjects objects, const QString& name, bool wide)
{
    Block letterhead{.name = "Letterhead"};
    // A logo in the middle has an address at its right, which reaches to the margin of any paper.
    const auto isInTheMiddle = [objects](const LetterHeadObject& logo) {
        // This looks at a copy of the objects made before the loop, so it compares places as
        // designed, even after the loop has moved some of them.
        return std::ranges::any_of(objects, [&](const LetterHeadObject& o) {
            return !o.hidden && !o.text.isEmpty() && o.place.left() > logo.place.left() && o.place.width() == 0;
        });
    };
    for (LetterHeadObject& o : objects) {
        // The right side begins at 3.666 inches, about 93 mm. On wide paper a logo beyond that
        // goes to 241.3 mm and a name or subheading to 203.2 mm; objects further left stay.
        const bool isLine = o.name.startsWith("ppLine", Qt::CaseInsensitive), isRight = o.place.left() > 3.666 * inch;
        if (wide && isRight && Is(o, {"rpimgLeftImage", "rpimgLogo"}) && !isInTheMiddle(o)) o.place.moveLeft(9.5 * inch);
        if (wide && isRight && Is(o, {"rplblName", "rplblSubHeading"})) {
            o.place.moveLeft(8 * inch);
            // Having moved right, the box is cut to what remains of the printable width, or it
            // would run past the margin.
            o.place.setWidth(std::min(o.place.width(), print::A4(QPageLayout::Landscape).paintRect().width() - o.place.left()));
        }
        // Wide paper takes the name passed in; upright paper does so only where the design leaves
        // it blank. This must come before the block is made, as an empty text hides it there.
        if (Is(o, {"rplblName"}) && (wide || o.text.trimmed().isEmpty())) o.text = name;
        if (isLine) {
            // Lines are not drawn at their places. One visible line is enough to give the whole
            // letterhead its rule.
            letterhead.rule |= !o.hidden;
            continue;
        }
        letterhead.blocks.push_back({.name = o.name,
                                     .text = o.text,
                                     .role = Role::LetterHeadObjects,
                                     .align = o.align,
                                     .wraps = !Is(o, {"rplblName", "rplblSubHeading"}),    // A name stays in one line.
                                     .style = o.style,
                                     .picture = o.picture,
                                     .place = o.place,
                                     .height = o.picture.isNull() ? 0 : o.place.height(),
                                     .hidden = o.hidden || (o.text.isEmpty() && o.picture.isNull())});
    }
    return letterhead;
}

}

// Writes seven fields parted by bars; ReadFont finds them by position, so their order is fixed.
// The size comes from pixelSize, so the font has to be set in pixels: Qt gives -1 for one set in
// points.
QString FontText(const print::Style& style)
{
    const QFont& font = style.font;
    QStringList looks;
    if (font.weight() > QFont::Medium) looks << "fsBold";
    if (font.italic()) looks << "fsItalic";
    if (font.underline()) looks << "fsUnderline";
    if (font.strikeOut()) looks << "fsStrikeOut";
    // Red is in the lowest byte: pure red gives 255, pure blue 16711680. QColor's own rgb() has
    // them the other way round.
    const int size = qRound(font.pixelSize() / print::unitsPerPoint), colour = style.ink.red() | style.ink.green() << 8 | style.ink.blue() << 16;
    // The height is negative and in pixels at 96 dpi, cut to a whole number: size 10 gives -13.
    // ReadFont ignores it and goes by the size in points.
    return QStringList{
        "1", QString::number(colour), QString::number(-size * 96 / 72), font.families().value(0), "0", QString::number(size), looks.join(',')}
        .join('|');
}

print::Style ReadFont(const QString& text)
{
    // Missing fields read as empty or 0, so an empty text gives a black font of size 10 that is
    // not bold.
    const QStringList fields = text.split('|');
    const int colour = fields.value(1).toInt(), size = fields.value(5).toInt();
    print::Style style{print::PaperFont(size > 0 ? size : 10, fields.value(6).contains("fsBold")),
                       QColor(colour & 255, colour >> 8 & 255, colour >> 16 & 255)};
    // The stored family goes first and the paper font's families stay behind it, to step in where
    // it isn't installed.
    if (!fields.value(3).isEmpty()) style.font.setFamilies(QStringList(fields[3]) + style.font.families());
    style.font.setItalic(fields.value(6).contains("fsItalic"));
    style.font.setUnderline(fields.value(6).contains("fsUnderline"));
    style.font.setStrikeOut(fields.value(6).contains("fsStrikeOut"));
    return style;
}

// Each name serves as the section of its object and as an entry in the comma list, so names have
// to be distinct and without commas. The list also keeps the order of the objects.
QString LetterHeadText(const LetterHeadObjects& letterhead)
{
    IniText ini;
    QStringList names;
    for (const LetterHeadObject& o : letterhead) names << o.name;
    ini.Set("Letterhead", "Objects", names.join(','));
    for (const LetterHeadObject& o : letterhead) {
        ini.Set(o.name, "Place", QString("%1 %2 %3 %4").arg(o.place.x()).arg(o.place.y()).arg(o.place.width()).arg(o.place.height()));
        ini.Set(o.name, "Align", o.align & Qt::AlignRight ? "R" : o.align & Qt::AlignHCenter ? "C" : o.align & Qt::AlignJustify ? "J" : "L");
        // Typed bars are marked before line ends become bars. The other way round, the line ends
        // would be marked too and come back as typed bars.
        ini.Set(o.name, "Text", QString(o.text).replace("|", typedBar).replace('\n', '|'));
        ini.Set(o.name, "Hidden", o.hidden ? "1" : "0");
        ini.Set("Font", Key(o, "Font"), FontText(o.style));
        if (o.style.ground.isValid()) ini.Set("Color", Key(o, "Color"), o.style.ground.name());
        if (o.picture.isNull()) continue;
        QByteArray png;
        QBuffer buffer(&png);
        o.picture.save(&buffer, "PNG");
        ini.Set(o.name, "Picture", QString::fromLatin1(png.toBase64()));
    }
    return ini.ToText();
}

LetterHeadObjects ReadLetterHead(const QString& stored)
{
    const IniText ini(stored);
    LetterHeadObjects letterhead;
    for (const QString& name : ini.Value("Letterhead", "Objects").split(',', Qt::SkipEmptyParts)) {
        LetterHeadObject o{name};
        const QStringList place = ini.Value(name, "Place").split(' ');
        o.place = {place.value(0).toDouble(), place.value(1).toDouble(), place.value(2).toDouble(), place.value(3).toDouble()};
        const QString align = ini.Value(name, "Align");
        o.align = align == "R" ? Qt::AlignRight : align == "C" ? Qt::AlignHCenter : align == "J" ? Qt::AlignJustify : Qt::AlignLeft;
        // Marked bars are set aside as a private character while plain ones become line ends:
        // "a\|b|c" gives "a|b" and "c" on two lines.
        o.text = ini.Value(name, "Text").replace(typedBar, bar).replace('|', '\n').replace(bar, "|");
        o.hidden = ini.Value(name, "Hidden") == "1";
        o.style = ReadFont(ini.Value("Font", Key(o, "Font")));
        // Without a stored colour the QColor is invalid and the ground stays unset, just as
        // LetterHeadText leaves out an invalid one.
        if (const QColor ground(ini.Value("Color", Key(o, "Color"))); ground.isValid()) o.style.ground = ground;
        o.picture.loadFromData(QByteArray::fromBase64(ini.Value(name, "Picture").toLatin1()));
        letterhead.push_back(o);
    }
    return letterhead;
}

// There is no database here to supply a name, so a blank one stays blank and its block hidden.
Block DesignedLetterHead(const LetterHeadObjects& design) { return Designed(design, {}, false); }

Block LetterHeadBlock(Database& db, QPageLayout::Orientation orientation)
{
    const Heading heading = ReadHeading(db);
    if (const LetterHeadObjects own = ReadLetterHead(heading.design); !own.empty())
        return Designed(own, heading.name, orientation == QPageLayout::Landscape);
    // Name and subheading share a box 110 mm wide at the left. The address starts where it ends
    // and, having no width, reaches to the right margin.
    return {
        .name = "Letterhead",
        .blocks = {{.blocks = {{.text = heading.name, .role = Role::LetterHeadName}, {.text = heading.subHeading, .role = Role::LetterHeadObjects}},
                    .place = {0, 0, 110, 12}},
                   {.text = heading.address, .role = Role::LetterHeadObjects, .align = Qt::AlignRight, .place = {110, 1, 0, 0}}},
        .rule = true};
}

QString LetterHeadAddress(Database& db)
{
    // This asks for Address1 alone, whereas ReadHeading joins both addresses. Its result serves
    // only when Address1 is blank.
    const QString first =
        db.Value("select Address1 from LetterHead where LetterHeadInternalNo = :key", {{"key", GetDefaultLetterHead()}}).toString().trimmed();
    return QString(first.isEmpty() ? ReadHeading(db).address : first).remove('\r');
}

QString LetterHeadName(Database& db)
{
    // The name in the design comes first, then the record's, then the agency's that ReadHeading
    // puts in for a blank one.
    const Heading heading = ReadHeading(db);
    for (const LetterHeadObject& o : ReadLetterHead(heading.design))
        if (Is(o, {"rplblName"}) && !o.text.trimmed().isEmpty()) return o.text.trimmed();
    return heading.name;
}

QString LetterHeadFullName(Database& db)
{
    QSqlQuery own = db.Run("select Prefix, Name, Suffix from LetterHead where LetterHeadInternalNo = :key", {{"key", GetDefaultLetterHead()}});
    own.next();
    const QString name = own.value(1).toString().trimmed();
    // simplified() removes the spaces that an empty prefix or suffix would leave at the ends or
    // between the words.
    return QStringList{own.value(0).toString(), name.isEmpty() ? LetterHeadName(db) : name, own.value(2).toString()}.join(' ').simplified();
}

}
