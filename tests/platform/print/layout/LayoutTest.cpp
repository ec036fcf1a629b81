/*
 * Lays out small reports and checks where their texts, fills and pictures end up. Most tests build
 * rows, turn them into a table block with MakeTable, pass the blocks through LayOut and read the
 * items of the resulting pages: by text and order through TextsOf, or by box, role, line and
 * column where the place matters. The table tests at the start look at totals, groups and number
 * formats before paper comes into play. Towards the end a first layout supplies the places of
 * items, a Look is filled with changes for them, and the same report is laid out again with it.
 */
#include "platform/print/Chart.h"
#include "platform/print/Table.h"
#include "platform/print/writers/Write.h"
#include "support/Print.h"
#include "support/Readable.h"
#include <QGlyphRun>
#include <QTextLayout>
#include <gmock/gmock.h>
using namespace print;
using testing::ElementsAre;

namespace {

// Rows are grouped by the numbers in family and holder; the name is just shown, so two people may
// share one. Every member has a default, which lets a test leave out the ones it doesn't need.
struct Due {
    int family = 0, holder = 0;
    QString name{}, policy{};
    QDate date{};
    Money premium{}, fee{};    // the fee belongs to the policy and stands in each of its rows
};

// The part of a caption before the bar is a common heading over neighbouring columns. Tests use
// the positions: 1 is the policy number, filled in every row, 3 the premium, added for each row,
// and 4 the fee, added once for each policy and left blank where it is zero.
const std::vector<Column<Due>> columns = {{"Name", &Due::name, {}, Add::No, true},
                                          {"Policy No", &Due::policy},
                                          {"Due Date", &Due::date},
                                          {"G.S.T.|Premium", &Due::premium, "#,0", Add::EachRow},
                                          {"G.S.T.|Late Fee", &Due::fee, "#,0;-#,0;", Add::OncePerKey}};

// The outer group has a headline and a total that depends on there being several groups inside;
// the inner one has no headline and stays together on a page. The order matters, from the widest
// group to the narrowest.
std::vector<Group<Due>> Families()
{
    return {{.key = &Due::family,
             .name = [](const Due& due) { return "Family " + QString::number(due.family); },
             .total = "Family Total",
             .foot = Foot::SeveralGroups},
            {.key = &Due::holder, .total = "Holder Total", .keep = true}};
}

// Families of three holders with one to three dues each; neighbours may bear the same name.
std::vector<Due> Dues(int count)
{
    // Holder n gets n % 3 + 1 rows and three holders make a family, so a full family has 1 + 2 + 3
    // = 6 rows. The count is exact and may cut the last holder short: Dues(5) gives one, two and
    // two rows. Holders 0, 4, 8 and so on bear the Marathi name.
    std::vector<Due> dues;
    for (int holder = 0; int(dues.size()) < count; ++holder)
        for (int i = 0; i <= holder % 3 && int(dues.size()) < count; ++i)
            dues.push_back({holder / 3, holder, holder % 4 ? "Holder " + QString::number(holder) : "लता संजय भोसले",
                            QString::number(950'000'000 + holder), QDate(2026, 1, 1).addDays(i), 1'000, 10 + i});
    return dues;
}

Pages LayOut(Blocks body, Report frame = {"Dues", A4()})
{
    // Replaces any body the frame brought along; headers, footers and scheme of the frame stay.
    frame.body = std::move(body);
    return print::LayOut(std::make_shared<Report>(std::move(frame)));
}

// The texts of a page, line by line from left to right.
QStringList TextsOf(const Page& page)
{
    // The map sorts by top and then by left edge, whatever order the items have on the page. Texts
    // count as one line if their tops are equal, and of two texts at the same place the later one
    // remains.
    std::map<std::pair<int, int>, QString> placed;
    for (const Item& item : page.items)
        if (item.kind == Item::Text) placed[{item.box.top(), item.box.left()}] = item.text;
    QStringList texts;
    for (const auto& [place, text] : placed) texts << text;
    return texts;
}
QList<QStringList> TextsOf(const Pages& pages)
{
    QList<QStringList> texts;
    for (const Page& page : pages.pages) texts << TextsOf(page);
    return texts;
}

}

TEST(Table, AddsUpWhatBelongsToAPolicyOnce)
{
    // Two policies of one holder; the first has two rows, the last of which holds what counts.
    const std::vector<Due> dues = {
        {1, 1, "A", "11", {}, 100, 5}, {1, 1, "A", "11", {}, 100, 7}, {1, 1, "A", "12", {}, 0.5, 1}, {1, 2, "A", "13", {}, 100, 2}};
    const Block table = MakeTable<Due>(dues, columns, Families(), "Grand Total", &Due::policy);
    const Sheet& sheet = *table.table;
    ASSERT_EQ(sheet.groups.size(), 3u);
    // The groups come in the order family, first holder, second holder. Premiums add up row by
    // row: 100 + 100 + 0.5 + 100 = 300.5. Of policy 11 only the later fee counts, so the fees are
    // 7 + 1 + 2 = 10 for the family and 7 + 1 = 8 for the first holder.
    EXPECT_EQ(sheet.groups[0].totals[3].value<Money>(), Money(300.5));
    EXPECT_EQ(sheet.groups[0].totals[4].value<Money>(), Money(10));
    // A column that isn't added up has a null total, not a zero.
    EXPECT_TRUE(sheet.groups[0].totals[1].isNull());
    EXPECT_EQ(sheet.groups[1].totals[4].value<Money>(), Money(8));
    EXPECT_FALSE(sheet.groups[2].hasFoot) << "a single row needs no total";
    EXPECT_EQ(sheet.totals[4].value<Money>(), Money(10));
}

TEST(Table, GroupsBreakOnTheirKeyWhateverTheName)
{
    // The second and third row have the same holder but different families. A new family begins a
    // new holder as well, so the name, hidden where it repeats within a group, is printed three
    // times.
    const std::vector<Due> dues = {{1, 1, "A", "11"}, {1, 2, "A", "12"}, {2, 2, "A", "13"}};
    const Pages pages = LayOut({MakeTable<Due>(dues, columns, Families())});
    const QStringList texts = TextsOf(pages.pages[0]);
    EXPECT_EQ(texts.count("A"), 3) << "two people of one name are two";
    EXPECT_EQ(texts.count("Family 1"), 1);
    EXPECT_EQ(texts.count("Family 2"), 1);
}

TEST(Table, ARepeatedValueStandsAgainBelowAHeadline)
{
    // Both columns are printed once; the months within the families have headlines, the holders have none.
    std::vector<Column<Due>> names{columns[0], columns[1]};
    names[1].hideRepeats = true;
    std::vector<Group<Due>> months{{.key = &Due::family, .name = [](const Due&) { return QString("Family"); }},
                                   {.key = &Due::date, .name = [](const Due& due) { return due.date.toString("MMMM"); }}};
    const std::vector<Due> dues = {{1, 1, "A", "11", {2026, 5, 1}}, {1, 1, "A", "11", {2026, 5, 1}}, {1, 1, "A", "11", {2026, 6, 1}}};
    // Groups and rows are taken by reference and the table is made anew at every call, so the
    // change to the months below takes effect. With headlines for May and June the name and number
    // stand once below each; without them the one headline of the family leaves a single name.
    const auto count = [&](const char* text) { return TextsOf(LayOut({MakeTable<Due>(dues, names, months)}).pages[0]).count(text); };
    EXPECT_EQ(count("A"), 2);
    EXPECT_EQ(count("11"), 2);
    months[1].name = {};
    EXPECT_EQ(count("A"), 1);
}

TEST(Table, NumbersReadAsTheyAreMeant)
{
    // Digits are grouped in the Indian way, the last three and then by twos. The third part of a
    // format is for zero and is empty here, and 0.3 counts as zero because no decimals are shown.
    // A number without a format, such as a year, gets no commas.
    const struct {
        QVariant value;
        const char *format, *shown;
    } cases[] = {{QVariant::fromValue(Money(1'24'350.5)), "#,0.00", "1,24,350.50"},
                 {QVariant::fromValue(Money(0)), "#,0", "0"},
                 {QVariant::fromValue(Money(0)), "#,0;-#,0;", ""},
                 {QVariant::fromValue(Money(0.3)), "#,0;-#,0;", ""},
                 {QVariant::fromValue(Money(-5)), "#,0;-#,0;", "-5"},
                 {123456, "#,0", "1,23,456"},
                 {2026, "", "2026"},
                 {QDate(2026, 6, 9), "", "09/06/2026"},
                 {QVariant(), "#,0", ""}};
    for (const auto& c : cases) EXPECT_EQ(ShownText(c.value, c.format), c.shown);
}

TEST(Layout, LongTables)
{
    const std::vector<Due> dues = Dues(1'000);
    const Pages pages = LayOut({MakeTable<Due>(dues, columns, Families(), "Grand Total", &Due::policy)});
    ASSERT_GT(pages.pages.size(), 20u);
    int rows = 0;
    std::map<int, std::set<size_t>> pagesOf;    // of holders
    for (size_t i = 0; i < pages.pages.size(); ++i) {
        const Page& page = pages.pages[i];
        const QStringList texts = TextsOf(page);
        EXPECT_EQ(texts.count("Policy No"), 1) << "page " << i;
        bool isFirst = true;
        // An entry begins at 0, so the first item of a column passes. After that an item must
        // start at or below the bottom of the one before it in its column.
        std::map<int, int> bottoms;    // of what stands in each column
        for (const Item& item : page.items) {
            ASSERT_TRUE(QRect({}, pages.paper).contains(item.box));
            if (item.kind != Item::Text || item.role != Role::Data) continue;
            EXPECT_GE(item.box.top(), bottoms[item.column]) << "nothing covers anything";
            bottoms[item.column] = item.box.bottom();
            // Only the first data item of a page is looked at. Names that repeat are hidden within
            // a page, so finding the name here shows that the new page prints it again.
            if (std::exchange(isFirst, false)) {
                EXPECT_EQ(item.text, dues[size_t(item.line)].name) << "a repeated name stands again on a new page";
                EXPECT_TRUE(texts.contains("Family " + QString::number(dues[size_t(item.line)].family))) << "so does the group's, page " << i;
            }
            // The policy number stands in every row, unlike the name, so counting it counts rows.
            // Item.line is the row's position in dues.
            if (item.column != 1) continue;
            EXPECT_EQ(item.line, rows++) << "each row once, in its order";
            pagesOf[dues[size_t(item.line)].holder].insert(i);
        }
        EXPECT_FALSE(texts.last().startsWith("Family ") && !texts.last().endsWith("Total")) << "a headline needs a row below it";
    }
    EXPECT_EQ(rows, 1'000);
    // The holder group is marked as keep, so the rows of one holder, three at most, may not be
    // split between two pages.
    for (const auto& [holder, on] : pagesOf) EXPECT_EQ(on.size(), 1u) << "holder " << holder;
    EXPECT_TRUE(TextsOf(pages.pages.back()).contains("Grand Total"));
}

TEST(Layout, ATableNeverEndsWithALineOrTwoOnAPageOfTheirOwn)
{
    Report headed{"Dues", A4()};
    headed.header = {{.text = "Letterhead", .height = 20}};
    for (const bool keep : {false, true})    // Kept together it is soon higher than a page.
        for (int count = 30; count < 80; ++count) {
            // Fifty lengths in a row move the end of the table across the bottom of a page, so
            // each possible remainder turns up, including the one or two rows that would be left
            // alone.
            const Block title{.text = "Dues", .role = Role::Title}, list = MakeTable<Due>(Dues(count), columns, {}, "Total");
            const Pages pages = LayOut({{.text = "first"}, {.blocks = {title, list}, .keep = keep}}, headed);
            const auto isRow = [](const Item& item) { return item.role == Role::Data && item.column == 1; };
            // At least three rows are expected on each page. The one exception is the first page
            // of the kept block, which may have none, since title and table can move on together
            // and leave just the text "first".
            for (const Page& page : pages.pages)
                EXPECT_GE(std::ranges::count_if(page.items, isRow), &page == &pages.pages[0] && keep ? 0 : 3) << count << ' ' << keep;
        }
}

TEST(Layout, GroupsThatBeginTogetherTurnThePageOnce)
{
    std::vector<Group<Due>> groups = Families();
    // A family asks for a new page and a holder for a new run. Where both begin at the same row,
    // as at the third, the page turns once and the numbering still starts again at 1.
    groups[0].start = Begin::NewPage;
    groups[1].start = Begin::NewRun;
    const std::vector<Due> dues = {{1, 1, "A", "11"}, {1, 2, "B", "12"}, {2, 3, "C", "13"}, {2, 4, "D", "14"}};
    const Pages pages = LayOut({MakeTable<Due>(dues, columns, groups)});
    ASSERT_EQ(pages.pages.size(), 4u) << "one for each holder, and none with a family's name alone";
    for (size_t i = 0; i < 4; ++i) {
        EXPECT_THAT(TextsOf(pages.pages[i]), testing::IsSupersetOf({i < 2 ? "Family 1" : "Family 2", qPrintable(dues[i].policy)}));
        EXPECT_EQ(pages.pages[i].number, 1);
    }
}

TEST(Layout, FurtherPagesNameWhomTheyAreAbout)
{
    Blocks sheets;
    // The header of a block stands on its further pages, not on the one where its title is.
    // Seventy rows need two pages, so each name goes on once.
    for (const QString name : {"Anil", "Bela"})
        sheets.push_back({.blocks = {{.text = "Sheet of " + name, .role = Role::Title}, MakeTable<Due>(Dues(70), columns), {.text = "Remark"}},
                          .header = {{.text = name + " goes on", .rule = true}},
                          .start = Begin::NewRun});
    // A new page inside the block still belongs to Bela and has her header; the last block lies
    // outside and has none.
    sheets[1].blocks.push_back({.text = "alone", .start = Begin::NewPage});
    sheets.push_back({.text = "nobody", .start = Begin::NewPage});
    QStringList heads;
    for (const QStringList& texts : TextsOf(LayOut(sheets))) heads << texts.first();
    EXPECT_THAT(heads, ElementsAre("Sheet of Anil", "Anil goes on", "Sheet of Bela", "Bela goes on", "Bela goes on", "nobody"));
}

TEST(Layout, AmountsOfOneReckoningStandBelowEachOther)
{
    const auto section = [](const char* heading, std::vector<std::pair<QString, Cell>> fields) {
        return Block{.blocks = {{.text = heading, .role = Role::Strong}, {.fields = std::move(fields)}}};
    };
    // The labels differ much in length between the two sections, yet all values must begin at one
    // left edge and the amounts end at one right edge, as if both were a single list.
    const Pages pages =
        LayOut({section("Policy", {{"No :", "0957"}, {"Sum :", Money(5'00'000)}, {"Premium :", Money(950)}}),
                section("Value", {{"On :", QDate(2026, 12, 26)}, {"Guaranteed Surrender Value :", Money(1'23'45'678)}, {"Loan :", "n/a"}})});
    std::set<int> starts, ends;
    for (const Item& item : pages.pages[0].items)
        if (item.role == Role::Data) {
            starts.insert(item.box.left());
            // InkOf gives the extent of the drawn text instead of its box, which would be equal
            // for amounts that aren't aligned.
            if (item.text.endsWith(".00")) ends.insert(int(pages.InkOf(item).right()));
        }
    EXPECT_EQ(starts.size(), 1u);
    EXPECT_EQ(ends.size(), 1u);
    // Six fields give six data items; a value on two lines would make a seventh.
    EXPECT_EQ(std::ranges::count(pages.pages[0].items, Role::Data, &Item::role), 6) << "a value is broken";
}

TEST(Layout, ACountInTheFirstColumnStandsBesideTheWordsForIt)
{
    std::vector<Column<Due>> counted{columns[1], columns[2], columns[3]};
    counted[0].sum = Add::EachRow;
    // Adds 1 for each row in place of the policy number, so the total of the first column is a
    // count, here 2. The words "Grand Total" usually stand there and have to find room beside it.
    counted[0].adds = [](const Due&) { return 1; };
    const Pages pages = LayOut({MakeTable<Due>({{1, 1, "A", "11"}, {1, 1, "A", "12"}}, counted, {}, "Grand Total")});
    std::vector<Item> totals;
    std::ranges::copy_if(pages.pages[0].items, std::back_inserter(totals), [](const Item& item) { return item.role == Role::Total; });
    // The three are the words, the count and the sum of the premiums.
    ASSERT_EQ(totals.size(), 3u);
    for (const Item& item : totals) EXPECT_EQ(item.box.top(), totals[0].box.top()) << qPrintable(item.text);
}

TEST(Layout, NamesGiveWayAndAmountsStayWhole)
{
    struct Wide {
        QString name;
        Money amount;
    };
    const std::vector<Wide> rows = {{"Venkatanarasimharajuvaripeta Subrahmanyam and Brothers Private Limited", 1'23'45'678.25}, {"રમેશભાઈ પટેલ", 5}};
    for (const int amounts : {2, 9, 24}) {    // with room for all, with names on several lines, with smaller letters
        std::vector<Column<Wide>> wide = {{"Name", &Wide::name}};
        for (int i = 0; i < amounts; ++i) wide.push_back({"Amount", &Wide::amount, "#,0.00"});
        const Pages pages = LayOut({MakeTable<Wide>(rows, wide)});
        QStringList name;
        int whole = 0;
        for (const Item& item : pages.pages[0].items) {
            if (item.kind != Item::Text) continue;
            const QFontMetricsF metrics(pages.styles[size_t(item.style)].font);
            // Measured with the font the layout chose, which may be smaller than usual; one unit
            // is left for rounding.
            EXPECT_LE(metrics.horizontalAdvance(item.text), item.box.width() + 1) << qPrintable(item.text);
            // The long amount must be found unbroken once in each of its columns.
            whole += item.text == "1,23,45,678.25";
            if (item.line == 0 && item.column == 0) name << item.text;
        }
        EXPECT_EQ(whole, amounts);
        // Spaces at line ends are lost, so both sides are compared without any. What counts is
        // that no letter is missing, wherever the name was broken.
        EXPECT_EQ(name.join(amounts == 24 ? "" : " ").remove(' '), QString(rows[0].name).remove(' '));
        EXPECT_EQ(name.size() > 1, amounts > 2);
    }
}

// Where one amount isn't known, its column holds a word. The others and their totals are amounts all the same.
TEST(Layout, AmountsBesideAWordAndPolicyNumbersStayWhole)
{
    struct Value {
        int family;
        QString name, policy;
        Cell amount;
    };
    // Twenty equal rows form one family and the row with the word another. The totals are wider
    // than the single amounts, 20 times 98,76,543.25 being 19,75,30,865.00, and take part in the
    // width of the column.
    std::vector<Value> rows(20, {1, "Venkatanarasimharajuvaripeta Subrahmanyam", "950123456", Money(98'76'543.25)});
    rows.push_back({2, "Anil Rao", "950123457", "n/a"});
    const std::vector<Group<Value>> families{{.key = &Value::family, .total = "Family Total"}};
    for (const int amounts : {7, 9, 12, 20}) {
        std::vector<Column<Value>> wide = {{"Name", &Value::name}, {"Policy No", &Value::policy}};
        for (int i = 0; i < amounts; ++i) wide.push_back({"Amount", &Value::amount, "#,0.00", Add::EachRow});
        const Pages pages = LayOut({MakeTable<Value>(rows, wide, families, "Grand Total")});
        int whole = 0, policies = 0;
        for (const Page& page : pages.pages)
            for (const Item& item : page.items) {
                if (item.kind != Item::Text) continue;
                EXPECT_LE(pages.InkOf(item).width(), item.box.width() + 1) << qPrintable(item.text);
                whole += item.text == "98,76,543.25";
                policies += item.text == "950123456";
            }
        // Totals read differently from the single amounts, so only the rows are counted here.
        EXPECT_EQ(whole, 20 * amounts);
        EXPECT_EQ(policies, 20) << amounts;
    }
}

TEST(Layout, AColumnThatIsNearlyEmptyGivesWayToNames)
{
    struct Holding {
        QString name, fund;
    };
    std::vector<Holding> rows(20, {"Aditya Ashok Jagtap", ""});
    // One filled row of twenty. If the widest text alone decided, this column would take the room
    // that twenty names need; instead its one entry is broken into parts and all names stay on one
    // line.
    rows[3].fund = "Balanced Growth Fund";
    std::vector<Column<Holding>> wide = {{"Name", &Holding::name}, {"Fund", &Holding::fund}};
    for (int i = 0; i < 7; ++i) wide.push_back({"Amount", [](const Holding&) { return Money(1'23'45'678); }, "#,0.00"});
    const Pages pages = LayOut({MakeTable<Holding>(rows, wide)});
    int whole = 0, parts = 0;
    for (const Item& item : pages.pages[0].items) {
        whole += item.text == rows[0].name;
        parts += item.role == Role::Data && item.column == 1;
    }
    EXPECT_EQ(whole, 20);
    EXPECT_GT(parts, 1);
}

TEST(Layout, LongWordsBreakBeforeAllBecomesTooSmallToRead)
{
    const std::vector<QString> names{"Venkatanarasimharajuvaripeta", "Anil"};
    const auto table = [](const std::vector<QString>& rows, size_t columns, const char* caption) {
        // The same column is repeated as often as asked, so long words compete for the width with
        // equal right. The second table has no rows, and its long captions alone make it too wide.
        return MakeTable<QString>(rows, std::vector<Column<QString>>(columns, {caption, [](const QString& name) { return name; }}));
    };
    const Pages pages = LayOut({table(names, 11, "Holder"), table({}, 10, "Whether Accepted As Proposed At Ordinary Rates")});
    for (const Item& item : pages.pages[0].items) {
        if (item.kind != Item::Text) continue;
        // Letters may shrink to 6.5 points and no further; past that point words are broken.
        EXPECT_GE(pages.styles[item.style].font.pixelSize(), 6.5 * unitsPerPoint) << qPrintable(item.text);
        EXPECT_LE(pages.InkOf(item).width(), item.box.width() + 1) << qPrintable(item.text);
        // Captions may be broken in the table without rows, while "Holder" must stay whole above
        // the broken names.
        EXPECT_TRUE(item.role != Role::Heading || item.text == "Holder" || pages.BlockOf(item).table->rows.empty()) << qPrintable(item.text);
    }
}

TEST(Layout, OnlyTheLongestWordsBreakAndOnlyWhereItHelps)
{
    // With nine amounts breaking the long name wins enough room, and with twenty a break in
    // "Ashok" would win next to nothing. So the first case has more than the two words of its row
    // and the second exactly two.
    for (const auto& [name, amounts] : {std::pair("Venkatanarasimharajuvaripeta", 9), {"Ashok", 20}}) {
        std::vector<Column<QString>> wide{{"Name", [](const QString& text) { return text; }}, {"Mode", [](const QString&) { return "Quarterly"; }}};
        for (int i = 0; i < amounts; ++i) wide.push_back({"Amount", [](const QString&) { return Money(1'23'45'678); }, "#,0.00"});
        const Pages pages = LayOut({MakeTable<QString>({name}, wide)});
        QStringList words;
        for (const Item& item : pages.pages[0].items)
            if (item.role == Role::Data && item.column < 2) words << item.text;
        EXPECT_TRUE(words.contains("Quarterly")) << qPrintable(words.join(' '));
        EXPECT_EQ(words.size() > 2, amounts == 9);
    }
}

TEST(Layout, OrdinaryWordsStayWhole)
{
    const QStringList texts{"Rukhsana Nasir", "New Endowment Plan", "Reduced Paidup"};
    for (int amounts = 5; amounts < 15; ++amounts) {
        std::vector<Column<int>> wide;
        for (const QString& text : texts) wide.push_back({"Text", [text](int) { return text; }});
        for (int i = 0; i < amounts; ++i) wide.push_back({"Amount", [](int) { return Money(1'23'45'678); }, "#,0.00"});
        const Pages pages = LayOut({MakeTable<int>({1}, wide)});
        QStringList words;
        for (const Item& item : pages.pages[0].items)
            if (item.role == Role::Data && item.column < texts.size()) words << item.text;
        words.sort();
        // The texts have 2 + 3 + 2 = 7 words. A line break between words leaves that number as it
        // is after joining and splitting, whereas a break inside a word makes it eight.
        EXPECT_EQ(words.join(' ').split(' ').size(), 7) << amounts << ' ' << qPrintable(words.join('|'));
    }
}

// Their font draws the figures, too, and wider than a Latin one.
TEST(Layout, FiguresAmongIndianWordsKeepToTheMargins)
{
    // Figures and signs alternate with Gujarati words over many lines, so a line measured in one
    // font and drawn in another would run past the margin.
    QString interest = "લોનનો વ્યાજદર";
    for (int plan = 801; plan < 860; ++plan) interest += QString(" @ 9.50% (યોજના %1),").arg(plan);
    const auto report = std::make_shared<Report>(Report{.name = "Loans", .page = A4(), .body = {{.text = interest}}});
    ExpectReadable(*report, print::LayOut(report));
}

TEST(Layout, JoinedLettersStaySearchable)
{
    QTextLayout line("Office", PaperFont(10));
    line.beginLayout();
    line.createLine();
    line.endLayout();
    // One glyph for each of the six letters; with "ffi" drawn as a single sign there would be
    // four.
    EXPECT_EQ(line.glyphRuns().at(0).glyphIndexes().size(), 6) << "a PDF would hold one sign for three letters";
}

TEST(Layout, PageNumbersAndCaptions)
{
    Report frame{"Letters", A4()};
    frame.firstHeader = {{.text = "Letterhead"}};
    frame.header = {{.text = "Prefix"}};
    frame.footer = {{.text = "{caption} {page}/{pages}", .role = Role::Footer}};
    // The caption is asked with the number of the page in the whole document, counted from 0, so
    // pages 0 to 4 give A, B, C, A, B. In contrast {page} and {pages} count within a run and start
    // again with each letter.
    frame.caption = [](int page) { return QString("ABC").mid(page % 3, 1); };
    const auto letter = [](int lines) { return Block{.name = "Letter", .text = QString("line\n").repeated(lines), .start = Begin::NewRun}; };
    QStringList heads, feet;
    for (const QStringList& texts : TextsOf(LayOut({letter(100), letter(3), letter(70)}, frame))) {
        heads << texts.first();
        feet << texts.last();
    }
    // The letters take two, one and two pages. The first header stands where a run begins, the
    // other header on its further pages.
    EXPECT_THAT(heads, ElementsAre("Letterhead", "Prefix", "Letterhead", "Letterhead", "Prefix"));
    EXPECT_THAT(feet, ElementsAre("A 1/2", "B 2/2", "C 1/1", "A 1/2", "B 2/2"));
}

TEST(Layout, LettersStayTogetherAndFillAPage)
{
    const auto linesOfPages = [](std::initializer_list<int> lengths) {
        Blocks letters;
        // Sharing lets a letter begin below the last one, and keep moves it to the next page if it
        // doesn't fit as a whole. Two letters of 25 lines fit on a page and a third doesn't.
        for (const int lines : lengths)
            letters.push_back({.text = QString("line\n").repeated(lines), .space = 10, .start = Begin::Sharing, .keep = true});
        std::vector<int> lines;
        for (const Page& page : LayOut(letters).pages) lines.push_back(int(TextsOf(page).count("line")));
        return lines;
    };
    EXPECT_THAT(linesOfPages({25, 25, 25, 25, 25}), ElementsAre(50, 50, 25));
    // Eighty lines fit on no page. That letter starts on a new one, fills it with more than 50
    // lines and puts fewer than 30 on the next; the two short letters after it don't use the rest
    // of that page.
    EXPECT_THAT(linesOfPages({25, 80, 25, 25}), ElementsAre(25, testing::Gt(50), testing::Lt(30), 50)) << "a long one has its pages to itself";
}

TEST(Layout, LabelsRunInRowsAndColumns)
{
    Blocks people;
    // Seven labels of 38 mm make 266 mm and an eighth would pass the 297 mm of A4, so a page holds
    // 7 times 3 = 21 of the 30.
    for (int i = 0; i < 30; ++i) people.push_back({.blocks = {{.text = QString::number(i)}}, .height = 38});
    for (const bool rowByRow : {true, false}) {
        const Pages pages = LayOut({{.blocks = people, .tracks = {0, 60, 120}, .rowByRow = rowByRow}});
        ASSERT_EQ(pages.pages.size(), 2u);
        const QStringList first = TextsOf(pages.pages[0]);    // seven rows of three
        EXPECT_EQ(first.size(), 21);
        // Row by row the top line reads 0, 1, 2. Column by column the first track takes 0 to 6, so
        // the others begin with 7 and 14. Label 20 is at the bottom right in both orders.
        EXPECT_THAT(first.mid(0, 3), ElementsAre("0", rowByRow ? "1" : "7", rowByRow ? "2" : "14"));
        EXPECT_EQ(first.last(), "20");
    }
}

TEST(Layout, EachLabelIsAsWideAsItsOwnColumn)
{
    const Blocks people(6, {.text = "Flat 109, Matoshree Bungalow, Near Post Office, Subhash Nagar"});
    // The tracks lie 100 and 60 apart, so the same address has to be wrapped to a different width
    // in each of them; one width for all would run into the next label or waste room.
    const auto labels =
        std::make_shared<Report>(Report{.name = "Labels", .page = A4(), .body = {{.blocks = people, .tracks = {0, 100, 160}, .rowByRow = true}}});
    ExpectReadable(*labels, print::LayOut(labels));
}

TEST(Layout, ALongAddressKeepsToItsLabel)
{
    Blocks people;
    // The first row has three addresses of thirteen lines, too many for 20 mm at the usual size,
    // while the others have three lines.
    for (int i = 0; i < 12; ++i) people.push_back({.blocks = {{.text = QString("line\n").repeated(i < 3 ? 12 : 2) + "end"}}, .height = 20});
    const Pages pages = LayOut({{.blocks = people, .tracks = {0, 60, 120}, .rowByRow = true}});
    std::set<int> tops, ends;
    // An item that follows an "end" is the first line of the next label. Starting with "end" makes
    // the very first item count, too, so tops gathers where each label begins.
    QString before = "end";
    for (const Item& item : pages.pages.at(0).items) {
        if (item.text == "end") ends.insert(item.box.bottom());
        if (std::exchange(before, item.text) == "end") tops.insert(item.box.top());
    }
    ASSERT_EQ(tops.size(), 4u);
    const int first = *tops.begin(), height = qRound(20 * unitsPerMm);
    // The rows stay exactly 20 mm apart although the first one holds the long addresses.
    EXPECT_THAT(tops, ElementsAre(first, first + height, first + 2 * height, first + 3 * height));
    // The other rows begin below this limit, so an "end" above it belongs to a long address that
    // was fitted into its label.
    EXPECT_LE(*ends.begin(), first + height);
}

TEST(Layout, WhatBelongsTogetherStaysInOneColumn)
{
    Blocks entries;
    // Eighteen lines to an entry. Three fit below each other, and a fourth has to go to the next
    // column as a whole, so a page takes six and twelve entries need two pages.
    for (int i = 0; i < 12; ++i) entries.push_back({.text = QString("line\n").repeated(17) + "end", .space = 3, .keep = true});
    const Pages pages = LayOut({{.blocks = entries, .tracks = {0, 100}}});
    ASSERT_EQ(pages.pages.size(), 2u) << "three of them in each column";
    std::map<int, int> ends;
    // Sorted by left edge, which tells the columns apart; only the last lines add to the count.
    for (const Item& item : pages.pages[0].items) ends[item.box.left()] += item.text == "end";
    EXPECT_THAT(ends, ElementsAre(testing::Pair(testing::_, 3), testing::Pair(testing::_, 3)));
}

TEST(Layout, ColoursBehindWholeLines)
{
    Look look;
    look.roles[Role::Data].ground = Qt::yellow;
    auto report = std::make_shared<Report>(Report{"Dues", A4()});
    report->body = {MakeTable<Due>(Dues(5), columns)};
    const Pages pages = print::LayOut(report, look);
    int yellow = 0;
    for (const Item& item : pages.pages[0].items)
        yellow += item.kind == Item::Fill && pages.styles[item.style].ground == Qt::yellow && item.box.width() > pages.paper.width() * 0.9;
    EXPECT_EQ(yellow, 5);
}

TEST(Layout, LinesTakeThePlaceOfGroundsToSpareInk)
{
    const struct {
        bool titles, data;
        // Titles keep two grounds, of the heading and the total, and data three, one for each row.
        // Without the grounds of the titles two lines take their place, besides the one that is
        // there in all cases.
        int grounds, lines;
    } cases[] = {{true, true, 1 + 3 + 1, 1}, {true, false, 2, 1}, {false, true, 3, 3}, {false, false, 0, 3}};    // One is below a common heading.
    for (const auto& c : cases) {
        Report frame{"Dues", A4()};
        frame.scheme.roles[Role::Heading] = {PaperFont(8), Qt::white, Qt::darkBlue};
        ApplyTitleTransparency(c.titles, frame.scheme);
        ApplyDataTransparency(c.data, frame.scheme);
        const Pages pages = LayOut({MakeTable<Due>(Dues(3), columns, {}, "Total")}, frame);
        int grounds = 0, lines = 0;
        for (const Item& item : pages.pages[0].items) {
            // Both are fills and are told apart by height: up to 30 units it is a drawn line,
            // above that a ground behind text.
            if (item.kind == Item::Fill) ++(item.box.height() > 30 ? grounds : lines);
            if (item.role != Role::Heading) continue;
            // The scheme asks for white letters on dark blue, which could not be read on bare
            // paper, so the ink has to turn black once the ground is gone.
            EXPECT_EQ(pages.styles[item.style].ink, c.titles ? Qt::white : Qt::black) << "never white on white";
        }
        EXPECT_EQ(std::pair(grounds, lines), std::pair(c.grounds, c.lines)) << "case " << &c - cases;
    }
}

TEST(Layout, ACommonHeadingUnderlinesOnlySeveralColumns)
{
    const auto lines = [](const std::vector<Column<Due>>& shown) {
        const Pages pages = LayOut({MakeTable<Due>(Dues(3), shown)});
        return std::ranges::count_if(pages.pages[0].items, [](const Item& item) { return item.kind == Item::Fill && item.box.height() < 30; });
    };
    // Without the last column just the premium is left under G.S.T., and a heading over one column
    // gets no line. That missing line is the whole difference.
    EXPECT_EQ(lines(columns) - lines({columns.begin(), columns.end() - 1}), 1);
}

TEST(Layout, OrnamentsCanBeLeftOut)
{
    const QImage picture(40, 10, QImage::Format_RGB32);
    for (const bool shown : {true, false}) {
        Report frame{"Cover", A4()};
        ApplyShowImages(shown, frame.scheme);
        // Both blocks hold the same picture. The one with the role Ornament disappears and the
        // plain one stays.
        const Pages pages = LayOut({{.role = Role::Ornament, .picture = picture}, {.picture = picture}}, frame);
        EXPECT_EQ(pages.pages[0].items.size(), shown ? 2u : 1u);
    }
}

TEST(Layout, APieInColoursOrHatched)
{
    for (const bool filled : {true, false}) {
        Report frame{"Returns", A4()};
        ApplyChartPatterns(filled, frame.scheme);
        // The loan is below zero and is left out of the whole, so the shares are 3,000 and 1,000
        // of 4,000, which is 0.75 and 0.25.
        const Pages pages = LayOut({Pie({{"Sum Assured", 3'000, Qt::red}, {"Loan", -500, Qt::green}, {"Bonus", 1'000, Qt::blue}}, 60)}, frame);
        const QImage painted = PictureOf(pages, pages.pages[0].items[0]);
        std::map<QRgb, double> dots;
        for (int y = 0; y < painted.height(); ++y)
            for (int x = 0; x < painted.height(); ++x) ++dots[painted.pixel(x, y)];
        const double red = dots[qRgb(255, 0, 0)], blue = dots[qRgb(0, 0, 255)], square = painted.height() * painted.height();
        EXPECT_EQ(dots[qRgb(0, 255, 0)], 0) << "less than nothing has no slice";
        // A circle fills pi / 4 of the square around it, so red covers about 0.59 and blue about
        // 0.20 of the dots. With hatching neither pure colour may appear, and black takes over
        // instead.
        EXPECT_NEAR(red / square, filled ? 0.75 * M_PI / 4 : 0, 0.03);
        EXPECT_NEAR(blue / square, filled ? 0.25 * M_PI / 4 : 0, 0.03);
        EXPECT_EQ(dots[qRgb(0, 0, 0)] / square > 0.04, !filled);
    }
    const Pages pages = LayOut({Pie({{"Claim", 1, Qt::white}}, 60)}, Report{"Policies", A4()});
    const QImage painted = PictureOf(pages, pages.pages[0].items[0]);
    int darkest = 255;
    // Goes down through the middle of the pie and so must cross its edge, the one place where a
    // white slice on white paper has anything dark.
    for (int y = 0; y < painted.height(); ++y) darkest = std::min(darkest, qGray(painted.pixel(painted.height() / 2, y)));
    EXPECT_LT(darkest, 128) << "a white slice has an outline";
}

TEST(Layout, AnEditedSentenceChangesInAllLettersANameInOne)
{
    for (const bool isNumberedAnew : {true, false}) {
        auto report = std::make_shared<Report>(Report{"Letters", A4()});
        for (const char* name : {"Anil", "Bela"}) {
            Block letter{.blocks = {{.text = name}, {.text = "Dear Sir"}, MakeTable<Due>(Dues(1), columns, {}, "Total")}};
            // One block more in the second letter pushes those behind it down by one. "Dear Sir"
            // and the table must still be recognised as the same places as in the first letter.
            if (*name == 'B') letter.blocks.insert(letter.blocks.begin() + 1, {.name = "Note", .text = "Hers alone"});
            letter.start = isNumberedAnew ? Begin::NewRun : Begin::NewPage;
            if (!isNumberedAnew) letter.about = {{"Name", name}};
            report->body.push_back(letter);
        }
        const Pages before = print::LayOut(report);
        Look look;
        for (const Item& item : before.pages[0].items)
            if (const QString wording = before.WordingOf(item); item.kind == Item::Text && !wording.isEmpty())
                look.texts[{before.PlaceOf(item), wording}] = wording.toUpper().remove('.');
        const QList<QStringList> after = TextsOf(print::LayOut(report, look));
        EXPECT_THAT(after[0], testing::Contains("ANIL"));
        // What both letters share changes in the second one as well, though it was edited on the
        // first page. "Bela" differs from the wording that was edited and stays.
        EXPECT_THAT(after[1], testing::IsSupersetOf({"Bela", "DEAR SIR", "GST", "PREMIUM", "TOTAL", "01/01/2026"}));
    }
}

TEST(Layout, AFontChosenForOneNameHoldsForAllEntriesWhateverStyleTheyHave)
{
    Blocks people;
    for (const char* name : {"Anil", "Bela", "Chitra"})
        people.push_back(
            {.blocks = {{.text = name, .role = Role::Data, .style = Style{PaperFont(7, true)}}, {.text = "Nashik", .role = Role::Data}}});
    for (const bool rowByRow : {true, false}) {
        const auto report =
            std::make_shared<Report>(Report{.name = "Book", .page = A4(), .body = {{.blocks = people, .tracks = {0, 60}, .rowByRow = rowByRow}}});
        const Pages before = print::LayOut(report);
        Look look;
        // Lays the report out again at every call with the look as it is at that moment, and
        // returns the texts set in exactly that size.
        const auto inFont = [&](double points) {
            QStringList texts;
            const Pages after = print::LayOut(report, look);
            for (const Item& item : after.pages[0].items)
                if (after.styles[item.style].font.pixelSize() == points * unitsPerPoint) texts << item.text;
            return texts;
        };
        // The place is taken from the first entry alone, yet all three names must follow, and none
        // of the towns.
        look.changed[{before.PlaceOf(before.pages[0].items[0]), Role::Data}] = {PaperFont(12)};
        EXPECT_THAT(inFont(12), testing::UnorderedElementsAre("Anil", "Bela", "Chitra"));
        look.SetDataFont(PaperFont(14));
        // The font for all data replaces the one just given to the names, so all six texts have
        // it. Clearing the single changes must not bring back the names' own 7 points.
        EXPECT_EQ(inFont(14).size(), 6);
        look.changed.clear();
        EXPECT_EQ(inFont(14).size(), 6);
    }
}

TEST(Layout, AddressesStandBelowTheirRowAndAgainOnANewPage)
{
    std::vector<Column<Due>> addressed = columns;
    addressed[0].value = [](const Due&) {
        Cell name("Anil");
        // Text set under a cell takes a line across the table below the row instead of being
        // wrapped in the narrow column of the name.
        name.under = "Flat 19, Krishna Kunj, Near Water Tank, Subhash Nagar, Indore 452001";
        return name;
    };
    const QList<QStringList> pages = TextsOf(LayOut({MakeTable<Due>(Dues(100), addressed)}));
    ASSERT_EQ(pages.size(), 2);
    for (const QStringList& texts : pages) {
        // All hundred rows have the same name, so name and address are printed at the top of each
        // page and hidden in the rows that follow.
        EXPECT_EQ(texts.filter("Indore").size(), 1);
        // After the name come policy number, date, premium and fee, four texts on the same line,
        // and the address is the fifth. It is found as one text, so it wasn't broken.
        EXPECT_EQ(texts.indexOf(addressed[0].value({}).under), texts.indexOf("Anil") + 5) << "in one line, after the figures of its row";
    }
}

TEST(Layout, NothingOfAnEmptyReport)
{
    const Pages pages = LayOut({MakeTable<Due>({}, columns, Families(), "Grand Total"), {.text = "hidden", .hidden = true}});
    // A table without rows and a hidden block still give one page, so callers that read the first
    // page find it.
    ASSERT_EQ(pages.pages.size(), 1u);
    EXPECT_THAT(TextsOf(pages.pages[0]), testing::Not(testing::Contains("hidden")));
}
