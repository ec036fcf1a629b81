/*
 * Writes laid out reports in each supported kind of file and checks what stands in them. The
 * fixture lays out one sample report of two pages and gives each test an empty folder; most tests
 * write there and read the file back, spreadsheets through XlsReader and the others as text, bytes
 * or pictures. Several tests lay out small reports of their own to show how blocks on paper turn
 * into sheets, rows and cells. The last ones cover refused names and page ranges, and writes that
 * fail.
 */
#include "platform/print/writers/Write.h"
#include "platform/print/Table.h"
#include "platform/system/Errors.h"
#include "platform/system/Files.h"
#include "support/Print.h"
#include "support/XlsReader.h"
#include <QDir>
#include <QImageReader>
#include <QPainter>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QtEndian>
#include <csignal>
#include <gmock/gmock.h>
#include <sys/resource.h>
using namespace print;
using testing::ElementsAre;

namespace {

struct Due {
    int family;
    QString name, policy;
    QDate date;
    Money amount;
};
// Family 1 has two rows under one name, the second without a date and with a broken amount. The
// third name has signs that HTML and RTF must escape. The amounts add up to 124,360.5.
const std::vector<Due> dues = {{1, "लता संजय भोसले", "0950000001", {2026, 6, 10}, 1'24'350},
                               {1, "लता संजय भोसले", "0950000002", {}, 0.5},
                               {2, "A & {B}", "0950000003", {2026, 6, 12}, 10}};

// A page of each sort of thing: letterhead, title, list, text and drawing; the second page has the second family.
Pages Made()
{
    // The two columns named Due|... stand under one common heading on paper and become "Due Date"
    // and "Due Amount" in a sheet. Each family starts a page, which gives the sample its two
    // pages.
    const Block list = MakeTable<Due>(dues,
                                      {{"Name", &Due::name, {}, Add::No, true},
                                       {"Policy No", &Due::policy},
                                       {"Due|Date", &Due::date},
                                       {"Due|Amount", &Due::amount, "#,0", Add::EachRow}},
                                      {{.key = &Due::family,
                                        .caption = "Family",
                                        .name = [](const Due& d) { return "Family " + QString::number(d.family); },
                                        .start = Begin::NewPage}},
                                      "Grand Total");
    const auto disc = [](QPainter& painter, const QRectF& box, const Look&) {
        painter.setBrush(Qt::red);
        painter.drawEllipse(box);
    };
    auto report = std::make_shared<Report>(Report{"Dues", A4()});
    report->firstHeader = {{.blocks = {{.text = "S. V. Kulkarni"}, {.text = "Nashik", .align = Qt::AlignRight, .place = {100, 0, 0, 0}}}}};
    // The order matters to the tests: the list is at index 2, and a note is later inserted right
    // after it.
    report->body = {
        {.text = "Premiums Due (2026)", .role = Role::Title}, {.drawing = disc, .height = 20}, list, {.text = "Thanking you,\nSincerely"}};
    return LayOut(report);
}

// GoogleTest makes a new fixture for each test, so no test sees the files or the changed pages of
// another.
struct Written : testing::Test {
    Pages pages = Made();
    QTemporaryDir folder;
    QString File(const QString& name) const { return folder.filePath(name); }
    QByteArray Read(const QString& name) const { return FileContent(File(name)); }
    // Hidden files count too, so a temporary file left behind by a failed write would be noticed.
    QStringList Files() const { return QDir(folder.path()).entryList(QDir::Files | QDir::Hidden); }
};

}

TEST_F(Written, ListsBecomeRowsAndColumnsInExcel)
{
    // The ending in capitals must be understood as well.
    Write(pages, File("dues.XLS"));
    const XlsReader all(Read("dues.XLS"));
    ASSERT_EQ(all.sheets.size(), 1u);
    // The sheet takes its name from the title without the year in brackets; the full title comes
    // back as the last row.
    EXPECT_EQ(all.sheets[0].name, "Premiums Due");
    const auto& cells = all.sheets[0].cells;
    ASSERT_EQ(cells.size(), 8u);
    EXPECT_THAT(cells[0], ElementsAre("Family", "Name", "Policy No", "Due Date", "Due Amount"));
    // 46183 is the day number that Excel uses for 10 June 2026. The policy number keeps its
    // leading zero because it is text.
    EXPECT_THAT(cells[1], ElementsAre("Family 1", "लता संजय भोसले", "0950000001", "46183", "124350"));
    EXPECT_THAT(cells[2], ElementsAre("Family 1", "लता संजय भोसले", "0950000002", "", "0.5")) << "repeated values are all there";
    EXPECT_THAT(cells[5], ElementsAre("Grand Total", "", "", "", "124360.5"));
    EXPECT_THAT(cells[7], ElementsAre("Premiums Due (2026)")) << "the columns may not tell which year it is";

    Write(pages, File("second.xls"), "2");
    // Page 2 alone keeps the headings, the row of family 2 and the title. The grand total in
    // cells[5] covers both families and isn't among them.
    EXPECT_THAT(XlsReader(Read("second.xls")).sheets[0].cells, ElementsAre(cells[0], cells[3], cells[6], cells[7]));
}

TEST_F(Written, ExcelHasTheNoteThatTellsWhatATotalLacks)
{
    auto report = std::make_shared<Report>(*pages.report);
    // Index 3 is the place between the list and the closing text.
    report->body.insert(report->body.begin() + 3, {.text = "Plan 75 is left out.", .role = Role::Note});
    Write(LayOut(report), File("note.xls"));
    EXPECT_THAT(XlsReader(Read("note.xls")).sheets[0].cells.back(), ElementsAre("Plan 75 is left out."));
}

TEST_F(Written, WhatTheUserEditedOnThePagesIsTheSameInExcel)
{
    const std::map<QString, QString> edited{{"Premiums Due (2026)", "Instalments"}, {"Amount", "Rupees"}, {"Grand Total", "In All"}};
    Look look;
    // A change is kept under the place of the item together with its original text, so both are
    // taken from the pages as first laid out. The same report is then laid out again with these
    // changes.
    for (const Page& page : pages.pages)
        for (const Item& item : page.items)
            if (const auto other = edited.find(item.text); other != edited.end()) look.texts[{pages.PlaceOf(item), other->first}] = other->second;
    Write(LayOut(pages.report, look), File("edited.xls"));
    const XlsReader read(Read("edited.xls"));
    EXPECT_EQ(read.sheets[0].name, "Instalments");
    // Only "Amount" was edited, yet the joined heading follows: "Due Amount" becomes "Due Rupees".
    EXPECT_THAT(read.sheets[0].cells[0], ElementsAre("Family", "Name", "Policy No", "Due Date", "Due Rupees"));
    EXPECT_EQ(read.sheets[0].cells[5][0], "In All");
}

TEST_F(Written, TheSheetsOfSeveralPeopleBecomeOneListWithTheirNames)
{
    Report report{"Data Sheets", A4()};
    // Each person starts a new run and carries a name in about, which becomes the first column.
    // City stands under a heading of its own and Remark doesn't, so two sheets come out of it.
    for (const QString name : {"Anil", "Bela"})
        report.body.push_back({.blocks = {{.text = "Data sheet of " + name, .role = Role::Title},
                                          {.blocks = {{.text = "Personal Details", .role = Role::Strong}, {.fields = {{"City", "Pune"}}}}},
                                          {.fields = {{"Remark", "none"}}}},
                               .start = Begin::NewRun,
                               .about = {{"Name", name}}});
    // Writes over the same file each time, so a result must be read before the next call, as is
    // done here.
    const auto sheets = [&](const Report& written) {
        Write(LayOut(std::make_shared<Report>(written)), File("sheets.xls"));
        return XlsReader(Read("sheets.xls")).sheets;
    };
    const auto both = sheets(report);
    ASSERT_EQ(both.size(), 2u);
    EXPECT_EQ(both[0].name, "Personal Details");
    EXPECT_THAT(both[0].cells, ElementsAre(ElementsAre("Name", "City"), ElementsAre("Anil", "Pune"), ElementsAre("Bela", "Pune")));
    // Remark has no heading nearer than the title of its person, so its sheet is called after the
    // report.
    EXPECT_EQ(both[1].name, "Data Sheets") << "not that of the first one";

    Report labels{"Labels", A4()};
    labels.body = {{.text = "Anil, Pune"}};
    // Labels alone are no list, and Write says so with an error instead of making an empty sheet.
    EXPECT_THAT([&] { sheets(labels); }, testing::ThrowsMessage<DatabaseError>(testing::StartsWith("This report has no list")));
    // A report can bring a list that isn't on its pages; it gives the headings and three rows.
    labels.list = {MakeTable<Due>(dues, {{"Name", &Due::name}})};
    EXPECT_EQ(sheets(labels).at(0).cells.size(), 4u);
    // Here listed is the index of the row in the list that a block stands for. Page 1 has row 2
    // and page 2 has rows 0 and 1, so choosing page 2 gives the headings and two rows.
    labels.body = {{.text = "C", .listed = 2}, {.text = "A", .start = Begin::NewPage, .listed = 0}, {.text = "B", .listed = 1}};
    Write(LayOut(std::make_shared<Report>(labels)), File("second.xls"), "2");
    EXPECT_EQ(XlsReader(Read("second.xls")).sheets[0].cells.size(), 3u) << "only those on the second page";
}

TEST_F(Written, AListStandsUnderItsOwnNameInExcel)
{
    Report report{"Funds", A4()};
    // Each list stands in one block with its title, and the second sheet must bear the second
    // title, not the name of the report.
    for (const QString fund : {"Balanced Fund", "Bond Fund"})
        report.body.push_back({.blocks = {{.text = fund, .role = Role::Title}, MakeTable<Due>(dues, {{"Name", &Due::name}})}});
    Write(LayOut(std::make_shared<Report>(report)), File("funds.xls"));
    const auto sheets = XlsReader(Read("funds.xls")).sheets;
    ASSERT_EQ(sheets.size(), 2u);
    EXPECT_EQ(sheets[1].name, "Bond Fund");
}

TEST_F(Written, ExcelHasOnlyTheListsThatStandOnTheChosenPages)
{
    Report report{"Funds", A4()};
    // The title has page 1 to itself, since each fund starts a new page: three pages, with lists
    // on pages 2 and 3.
    report.body = {{.text = "Two Funds", .role = Role::Title}};
    for (const QString fund : {"Balanced Fund", "Bond Fund"})
        report.body.push_back(
            {.blocks = {{.text = fund, .role = Role::Title}, MakeTable<Due>(dues, {{"Name", &Due::name}})}, .start = Begin::NewPage});
    const Pages paper = LayOut(std::make_shared<Report>(report));
    ASSERT_EQ(paper.pages.size(), 3u);
    // Page 1 adds nothing and does no harm beside page 3, but chosen alone it is an error, and no
    // file may be left from it.
    Write(paper, File("third.xls"), "1,3");
    const auto sheets = XlsReader(Read("third.xls")).sheets;
    ASSERT_EQ(sheets.size(), 1u);
    EXPECT_EQ(sheets[0].name, "Bond Fund");
    EXPECT_EQ(sheets[0].cells.size(), 1 + dues.size());
    EXPECT_THAT([&] { Write(paper, File("cover.xls"), "1"); }, testing::ThrowsMessage<DatabaseError>(testing::HasSubstr("pages have no list")));
    EXPECT_FALSE(Files().contains("cover.xls"));
}

TEST_F(Written, WhatPaperHasBesideAValueIsAColumnOrNothingInExcel)
{
    // The text under a name is a value of its own in a sheet. For family 2 it is empty.
    const auto addressed = [](const Due& due) {
        Cell cell(due.name);
        cell.under = due.family == 1 ? "Nashik" : "";
        return cell;
    };
    // Eight hard blanks are room to write in by hand on paper; they look empty but aren't an empty
    // string.
    const Block list = MakeTable<Due>(dues, {{"Name", addressed}, {"Remark", [](const Due&) { return QString(8, QChar::Nbsp); }}},
                                      {{.key = &Due::family,
                                        .caption = "Agency",
                                        .name = [](const Due&) { return QString("Agency : Kulkarni"); },
                                        .header = [](std::span<const Due>) { return Blocks{{.text = "Pune", .role = Role::Note}}; }}});
    Write(LayOut(std::make_shared<Report>(Report{.name = "Dues", .page = A4(), .body = {list}})), File("dues.xls"));
    const auto cells = XlsReader(Read("dues.xls")).sheets[0].cells;
    // The line under the agency and the line under the name both become a column called Address,
    // each right after what it belongs to.
    EXPECT_THAT(cells[0], ElementsAre("Agency", "Address", "Name", "Address", "Remark"));
    // "Agency : Kulkarni" loses its caption, which is already the heading. The row ends after four
    // values although there are five headings.
    EXPECT_THAT(cells[1], ElementsAre("Kulkarni", "Pune", dues[0].name, "Nashik")) << "and nothing where paper leaves room for a pen";
}

TEST_F(Written, WhatIsReckonedBelowAGroupIsAListOfItsOwnInExcel)
{
    // Called with the dues of one family at a time. It takes the first amount only, so family 1
    // shows 124350 without the 0.5 of its second due.
    const auto settlement = [](std::span<const Due> of) {
        const Block earned{.fields = {{"Earned :", of[0].amount}}}, tax{.fields = {{"Tax", Money(1)}}};
        return Blocks{{.text = "Summary", .role = Role::Strong}, {.blocks = {earned, tax}, .tracks = {0, 60}, .rowByRow = true}};
    };
    const Block list = MakeTable<Due>(
        dues, {{"Amount", &Due::amount}},
        {{.key = &Due::family, .caption = "Family", .name = [](const Due& due) { return QString::number(due.family); }, .footer = settlement}});
    Write(LayOut(std::make_shared<Report>(Report{.name = "Dues", .page = A4(), .body = {list}})), File("dues.xls"));
    const auto sheets = XlsReader(Read("dues.xls")).sheets;
    ASSERT_EQ(sheets.size(), 2u);
    EXPECT_EQ(sheets[1].name, "Summary");
    // Each family's footer becomes one row: the names of its fields are the headings, without the
    // colon of "Earned :", and the caption of the group comes first to tell the rows apart.
    EXPECT_THAT(sheets[1].cells, ElementsAre(ElementsAre("Family", "Earned", "Tax"), ElementsAre("1", "124350", "1"), ElementsAre("2", "10", "1")));
}

TEST_F(Written, WhatIsStruckOutOnPaperIsSoInExcel)
{
    const auto returned = [](const Due& due) {
        Cell cell(due.amount);
        // Only the third due is struck out. It reads back as "x10", while the others come without
        // the x.
        cell.strike = due.family == 2;
        return cell;
    };
    const Block list = MakeTable<Due>(dues, {{"Policy No", &Due::policy}, {"Amount", returned, "#,0"}});
    Write(LayOut(std::make_shared<Report>(Report{.name = "Dues", .page = A4(), .body = {list}})), File("dues.xls"));
    const auto cells = XlsReader(Read("dues.xls")).sheets[0].cells;
    EXPECT_THAT(cells[1], ElementsAre("0950000001", "124350"));
    EXPECT_THAT(cells[3], ElementsAre("0950000003", "x10"));
}

TEST_F(Written, TextsOfAllScriptsAndSigns)
{
    Write(pages, File("dues.htm"));
    const QString html = Read("dues.htm");
    // The name stands in two rows of the list but is printed once here; the sheet in the first
    // test repeats it.
    EXPECT_EQ(html.count("लता संजय भोसले"), 1);
    EXPECT_TRUE(html.contains("A &amp; {B}"));
    EXPECT_TRUE(html.contains(">Due Amount</th>"));
    // The headline of the family is a row inside the table, across all four columns.
    EXPECT_THAT(html.toStdString(), testing::ContainsRegex("colspan=\"4\"[^>]*>Family 1<")) << "a headline doesn't end its table";
    EXPECT_EQ(html.count("<table"), html.count("</table>"));
    EXPECT_EQ(html.count("<div>"), 2) << "the pages";
    EXPECT_TRUE(html.contains("Thanking you,<br>Sincerely"));
    // The disc is put into the HTML itself as a PNG, so the page needs no second file.
    EXPECT_TRUE(html.contains("data:image/png;base64,"));

    Write(pages, File("dues.rtf"));
    const QByteArray rtf = Read("dues.rtf");
    EXPECT_TRUE(rtf.contains("A & \\{B\\}"));
    // RTF gives letters beyond ASCII as decimal code units, 2354 being U+0932; the question mark
    // is for readers that don't know them.
    EXPECT_TRUE(rtf.contains("\\u2354?\\u2340?\\u2366?")) << "लता";
    // Braces open and close groups in RTF, so they must balance once the escaped ones are taken
    // off.
    EXPECT_EQ(rtf.count('{') - rtf.count("\\{"), rtf.count('}') - rtf.count("\\}"));
    // One break, before the second page; a break before the first would give an empty page.
    EXPECT_EQ(rtf.count("\\pagebb"), 1);
    EXPECT_THAT(rtf.toStdString(), testing::ContainsRegex(R"(\\li[0-9]{3,}[^ ]* 0950000001)")) << "the air between columns stays";
}

TEST_F(Written, WhatFillsColumnsOfThePageStandsInTheCellsOfRows)
{
    Block columns{.tracks = {0, 60, 120}};
    // Five entries, each 100 high, for three columns: two fit below each other on A4.
    for (const char* name : {"Anil", "Bela", "Chetan", "Dina", "Esha"})
        columns.blocks.push_back({.blocks = {{.text = name, .role = Role::Total}, {.text = "House\nNashik"}}, .height = 100});
    for (const bool rowByRow : {false, true}) {    // An address book, and labels.
        columns.rowByRow = rowByRow;
        Write(LayOut(std::make_shared<Report>(Report{.name = "Book", .page = A4(), .body = {columns}})), File("book.htm"));
        QString html = Read("book.htm");
        // Turns the table into plain lines: the ends of cells and rows become signs first, since
        // the last step removes whatever tags are left.
        html = html.mid(html.indexOf("<body>"))
                   .replace("</td>", " | ")
                   .replace("</tr>", "\n")
                   .replace("<br>", " ")
                   .remove(QRegularExpression("<[^>]*>"));
        QStringList rows;
        for (const QString& row : html.split('\n'))
            if (!row.trimmed().isEmpty()) rows << row.simplified();
        // Filled by columns, Anil and Bela share the first column, so the first row reads Anil,
        // Chetan, Esha. Filled by rows, it reads Anil, Bela, Chetan.
        EXPECT_EQ(rows,
                  rowByRow
                      ? QStringList({"Anil House Nashik | Bela House Nashik | Chetan House Nashik |", "Dina House Nashik | Esha House Nashik |"})
                      : QStringList({"Anil House Nashik | Chetan House Nashik | Esha House Nashik |", "Bela House Nashik | Dina House Nashik |"}));
    }
}

TEST_F(Written, ListsBesideEachOtherShareTheirRows)
{
    // Makes a list of three numbers that is 90 wide. With the second one at 97, a gap of 7 stays
    // between them.
    const auto half = [](int first, double left) {
        const std::vector<int> numbers{first, first + 1, first + 2};
        const std::vector<Column<int>> columns{{"Price", [](int n) { return n; }}, {"Pension", [](int n) { return 10 * n; }}};
        return Block{.blocks = {MakeTable<int>(numbers, columns)}, .place = {left, 0, 90, 0}};
    };
    auto report = std::make_shared<Report>(Report{"Pensions", A4()});
    report->body = {{.blocks = {half(101, 0), half(201, 97)}}};
    Write(LayOut(report), File("pensions.htm"));
    QString html = Read("pensions.htm");
    // Everything up to the body goes, so that no text of the head gets into the first row.
    html.remove(QRegularExpression("^.*<body>", QRegularExpression::DotMatchesEverythingOption));
    EXPECT_EQ(html.count("<table"), 1);
    // Two columns of each list and one for the gap make five.
    EXPECT_EQ(html.count("<col "), 5) << "with the gap between them";
    html.replace("</tr>", "|").remove(QRegularExpression("<[^>]*>"));
    const QStringList rows = html.simplified().remove(' ').split('|');
    // The first row is 101, 1010, 201 and 2010 run together, because the blanks were removed. The
    // empty text at the end is what follows the last row.
    EXPECT_THAT(rows, ElementsAre("PricePensionPricePension", "10110102012010", "10210202022020", "10310302032030", ""));
}

TEST_F(Written, PaleLettersKeepTheirGround)
{
    Report report{.name = "Title", .page = A4(), .body = {{.text = "Keyman", .role = Role::Title}}};
    // White letters would vanish on white paper if their dark ground were lost.
    report.scheme.roles[Role::Title] = {PaperFont(12), Qt::white, Qt::darkBlue};
    Write(LayOut(std::make_shared<Report>(report)), File("title.rtf"));
    // cbpat gives the number of the ground's colour in the colour table, and 0 would mean none of
    // its own. The pattern wants it on the same line as the text.
    EXPECT_THAT(Read("title.rtf").toStdString(), testing::ContainsRegex("cbpat[1-9][^\n]*Keyman"));
}

TEST_F(Written, EachLookOfLettersInHtml)
{
    // Pairs each setter of QFont with the text that it must bring into the HTML.
    const struct {
        void (QFont::*set)(bool);
        const char* style;
    } cases[] = {{&QFont::setBold, "font:700 "},
                 {&QFont::setItalic, "font-style:italic"},
                 {&QFont::setUnderline, "text-decoration: underline"},
                 {&QFont::setStrikeOut, "text-decoration: line-through"}};
    for (const auto& c : cases) {
        Report report{.name = "Title", .page = A4(), .body = {{.text = "Keyman", .role = Role::Title}}};
        QFont font = PaperFont(12);
        // Holds the font and the report by reference, so the second call sees the changed font.
        // The first call shows that the style isn't there anyway, without which the second would
        // prove nothing.
        const auto write = [&] {
            report.scheme.roles[Role::Title] = {font, Qt::black};
            Write(LayOut(std::make_shared<Report>(report)), File("title.htm"));
            return QString(Read("title.htm"));
        };
        EXPECT_FALSE(write().contains(c.style)) << c.style;
        (font.*c.set)(true);
        EXPECT_TRUE(write().contains(c.style)) << c.style;
    }
}

TEST_F(Written, PicturesOfEachPage)
{
    // With two pages the names are numbered; one chosen page keeps the name as it was given.
    EXPECT_THAT(Write(pages, File("dues.gif")), ElementsAre(File("dues-1.gif"), File("dues-2.gif")));
    EXPECT_THAT(Write(pages, File("one.jpg"), "2"), ElementsAre(File("one.jpg")));
    // The sizes are compared first, since the loop takes pixels of both pictures at the same
    // places.
    const QImage painted = PictureOf(pages, 0), gif(File("dues-1.gif"));
    ASSERT_EQ(gif.size(), painted.size());
    for (int y = 0; y < gif.height(); ++y)
        for (int x = 0; x < gif.width(); ++x) {
            const QRgb a = gif.pixel(x, y), b = painted.pixel(x, y);
            // A GIF has at most 256 colours, so a dot may differ from the painted one by 60 over
            // red, green and blue together.
            ASSERT_LE(std::abs(qRed(a) - qRed(b)) + std::abs(qGreen(a) - qGreen(b)) + std::abs(qBlue(a) - qBlue(b)), 60) << x << ", " << y;
        }
}

TEST_F(Written, MetafilesAreWholeChainsOfRecords)
{
    const auto word = [](const QByteArray& b, qsizetype at) { return qFromLittleEndian<quint16>(b.constData() + at); };
    const auto number = [](const QByteArray& b, qsizetype at) { return qsizetype(qFromLittleEndian<quint32>(b.constData() + at)); };
    const QByteArray emf = Emf(pages, 0), wmf = Wmf(pages, 0);
    // Bytes 48 and 52 of an EMF hold the size of the file and the number of its records.
    EXPECT_EQ(number(emf, 48), emf.size());
    qsizetype at = 0, records = 0;
    // Each record has its size 4 bytes after its start. Going from one to the next must end
    // exactly at the end of the file; a wrong size anywhere would miss it.
    for (; at < emf.size(); at += number(emf, at + 4)) ++records;
    EXPECT_EQ(at, emf.size());
    EXPECT_EQ(number(emf, 52), records);
    const QString name = "लता";
    // Three letters of two bytes each: EMF keeps text as UTF-16.
    EXPECT_TRUE(emf.contains(QByteArray(reinterpret_cast<const char*>(name.utf16()), 6)));

    // The size at byte 28 is in words and leaves out the 22 bytes of the placeable header.
    EXPECT_EQ(number(wmf, 28) * 2 + 22, wmf.size());
    // The records begin after both headers, 22 + 18 = 40 bytes. The loop stops at the record of
    // kind 0, which ends the chain and must be the last 6 bytes.
    for (at = 40; at < wmf.size() && word(wmf, at + 4); at += number(wmf, at) * 2) {
    }
    EXPECT_EQ(at + 6, wmf.size());
    EXPECT_TRUE(wmf.contains("0950000001"));
}

TEST_F(Written, RefusedKindsAndPages)
{
    // Only the short endings htm and jpg are known, and a name without an ending is refused too.
    for (const char* name : {"dues.html", "dues.jpeg", "dues"}) EXPECT_THROW(Write(pages, File(name)), DatabaseError) << name;
    // The sample has two pages, so 3 lies beyond it, as 0 lies before it.
    for (const char* range : {"0", "x", "1-x", "3", "1-2-3"}) EXPECT_THROW(Write(pages, File("dues.pdf"), range), DatabaseError) << range;
    EXPECT_THAT(Files(), ElementsAre());
    // Blanks are allowed, and a range that begins on a page but ends too far is cut: 2-7 means
    // page 2 here. The two pages give two files.
    EXPECT_EQ(Write(pages, File("dues.bmp"), " 1, 2-7").size(), 2);
}

TEST_F(Written, AFullDiskLeavesTheOldFile)
{
    // Written before the limit is set, so that there is an old file to keep.
    Write(pages, File("dues.pdf"));
    const QByteArray before = Read("dues.pdf");
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    // A limit on file size stands in for the full disk. Only the soft limit is lowered; the hard
    // one stays, or the old value couldn't be set again without special rights.
    const rlimit small{2'000, old.rlim_max};
    // Going over the limit sends SIGXFSZ, which would end the whole test program. With the signal
    // ignored, the write fails with an error instead.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    for (const char* name : {"dues.pdf", "new.gif", "new.bmp"})
        EXPECT_THAT([&] { Write(pages, File(name)); }, testing::ThrowsMessage<DatabaseError>(testing::EndsWith("File too large"))) << name;
    // The limit holds for the whole process, so it is lifted before anything else, and only then
    // is the signal handled as before.
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(Read("dues.pdf"), before);
    // The old file is unchanged, and neither a part of a new picture nor a temporary file is left.
    EXPECT_THAT(Files(), ElementsAre("dues.pdf"));
    EXPECT_THROW(Write(pages, File("no folder/dues.pdf")), DatabaseError);
}
