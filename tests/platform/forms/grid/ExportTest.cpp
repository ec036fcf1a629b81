/*
 * Writes a grid to Excel, web page and XML files, or hands it to printing, and checks that the
 * result agrees with what the screen shows. The fixture opens a record set over two plans, shows
 * it in a grid and gives that grid a kept arrangement with groups and hidden columns. Write
 * exports it and returns the bytes of the file, which XlsReader or QXmlStreamReader takes apart.
 * The printing tests set showReport on ScreenWindows, so they get the report's table without a
 * window.
 */
#include "platform/forms/grid/Export.h"
#include "platform/forms/PolicyList.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/grid/Grid.h"
#include "platform/print/Table.h"
#include "platform/system/Settings.h"
#include "support/Print.h"
#include "support/TestDatabase.h"
#include "support/XlsReader.h"
#include <QFile>
#include <QXmlStreamReader>

namespace {
class ExportOf : public testing::Test {
protected:
    ExportOf()
    {
        set.Open();
        grid.Show(&set);
        // As the user has arranged it: grouped, two columns moved and hidden.
        WriteRegValue("Grid/ExportGroups", QStringList{"AgencyName"});
        // A minus in front hides a column. Both values must be written before KeepAs("Export"),
        // which takes up the arrangement kept under that name.
        WriteRegValue("Grid/ExportColumns", QStringList{"Attached", "Name", "PolicyNo", "-FamilyName"});
        grid.KeepAs("Export");
        grid.ShowColumn("BirthDate", false);
    }
    QByteArray Write(const QString& name)
    {
        const QString file = folder.filePath(name);
        Export(grid, "Policies <A>", file);
        QFile written(file);
        return written.open(QIODevice::ReadOnly) ? written.readAll() : QByteArray();
    }

    QTemporaryDir folder;
    TestDatabase db{Engine::BuiltIn};
    // Members are built in this order and destroyed in reverse: the set needs the open database,
    // and the grid goes before the set it shows.
    RecordSet set{*db, "select * from (" + PolicyRows() + ") as p where PlanNo in ('836', '14')"};
    Grid grid{PolicyColumns()};
};
}

TEST_F(ExportOf, ExcelAsShown)
{
    const auto sheet = XlsReader(Write("a.xls")).sheets.at(0);
    using Cells = std::vector<QString>;
    // Dates are numbers in Excel: 43810 is 11/12/2019, as the web page shows it. The row after the
    // two policies has the group's count, 2, and its sums: 1000000 + 100000 = 1100000 and 54300 +
    // 2635 = 56935.
    const std::vector<Cells> rows{{"Name", "Policy No", "DOC", "Plan", "Term", "PPT", "Mode", "SA", "Premium"},
                                  {"Agency Name :  S. V. Kulkarni"},
                                  {"Aarti Dinesh Shah", "957940655", "43810", "836", "25", "16", "Yly", "1000000", "54300"},
                                  {"Abdul Rahim Shaikh", "956301177", "38143", "14", "20", "20", "Hly", "100000", "2635"},
                                  {"", "", "", "2", "", "", "", "1100000", "56935"},
                                  {"Agency Name :  V. S. Kulkarni"}};
    // Compares as many cells as the expected row has, so a group heading is checked by its first
    // cell alone.
    for (size_t i = 0; i < rows.size(); ++i) EXPECT_EQ(Cells(sheet.cells[i].begin(), sheet.cells[i].begin() + long(rows[i].size())), rows[i]);
    EXPECT_EQ(sheet.cells.back(), (Cells{"", "4", "", "", "", "", "", "2300000"}));
}

TEST_F(ExportOf, WebPageAndXml)
{
    const QString page = Write("a.htm");
    EXPECT_EQ(Write("a.html"), page);
    // The title has signs that mean something in HTML and must be escaped.
    EXPECT_TRUE(page.contains("<h1>Policies &lt;A&gt;</h1>"));
    EXPECT_TRUE(page.contains("<tr><td>Aarti Dinesh Shah</td><td>957940655</td><td>11/12/2019</td>"));
    EXPECT_TRUE(page.contains("<td class=\"r\">10,00,000</td>"));

    QXmlStreamReader xml(Write("a.xml"));
    QStringList names;
    while (!xml.atEnd())
        if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == u"Name") names << xml.readElementText();
    EXPECT_FALSE(xml.hasError());
    EXPECT_EQ(names, (QStringList{"Aarti Dinesh Shah", "Abdul Rahim Shaikh", "Ajay Bhaskar Pawar", "Anil Suresh Rao"}));

    // An ending that stands for no known format is refused before a file is made.
    EXPECT_THROW(Write("a.txt"), DatabaseError);
    EXPECT_FALSE(QFile::exists(folder.filePath("a.txt")));
}

TEST_F(ExportOf, AClosedGroupHasItsRowsThere)
{
    const QString page = Write("open.htm");
    const auto cells = XlsReader(Write("open.xls")).sheets.at(0).cells;
    // Closes the first group on the screen. The files written before and after must be equal,
    // since closing hides rows and doesn't remove them from the list.
    grid.findChild<Lines*>()->Toggle(0);
    EXPECT_EQ(Write("closed.htm"), page);
    EXPECT_EQ(XlsReader(Write("closed.xls")).sheets.at(0).cells, cells);
}

TEST_F(ExportOf, AFileTellsWhichPartOfTheListItIs)
{
    auto& shown = *grid.findChild<Lines*>();
    // Changes a copy of the present choice, so that the groups stay as they are and the search
    // alone is new.
    Lines::Choice choice = shown.Chosen();
    choice.search = "Shah";
    shown.Choose(choice);
    EXPECT_TRUE(Write("part.htm").contains("<p>Search : Shah</p>"));
    EXPECT_EQ(XlsReader(Write("part.xls")).sheets.at(0).cells.back(), (std::vector<QString>{"Search : Shah"}));
}

TEST_F(ExportOf, WhatIsNotKnownReadsAsOnTheScreen)
{
    // The first select gives no rows, just the columns of the table; the second adds one policy
    // whose sum is null. The part of the format after the semicolon is what a null reads as.
    RecordSet claims(*db, "select PolicyNo, SumAssured from PolicyProposal where 1 = 0 union all select '101', null", "PolicyProposal");
    claims.Open();
    Grid list({{"Policy No", "PolicyNo"}, {"Claim Amount", "SumAssured", entity::Format{"#,0.00;n/a"}}});
    list.Show(&claims);
    Export(list, "Claims", folder.filePath("claims.xls"));
    QFile file(folder.filePath("claims.xls"));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(XlsReader(file.readAll()).sheets.at(0).cells.at(1), (std::vector<QString>{"101", "n/a"}));
}

// As the grid of a dialog shows the record that was picked.
TEST_F(ExportOf, AKeyReadsAsTheNameOnTheScreen)
{
    RecordSet holders(*db, "select '957940655' as PolicyNo, 1 as HolderInternalNo", "PolicyProposal");
    holders.Open();
    Grid list({{"Policy No", "PolicyNo"}, {"Life Assured", "HolderInternalNo", entity::Pick{"Family Member"}}});
    // Stands in for the lookup of a dialog: the column with a pick shows a name, the others their
    // own text. Print has to give this name and not the key 1.
    list.findChild<Lines*>()->textOf = [](const Field& column, Row row) { return column.pick ? "Aarti Dinesh Shah" : row.Text(column.column); };
    list.Show(&holders);
    ScreenWindows screens;
    QVariant printed;
    screens.showReport = [&](const Entity& paper, const QVariant&) { printed = paper.report({}).body.back().table->rows.at(0).at(1).value; };
    PrintGrid(list, "Holders", screens);
    EXPECT_EQ(printed, "Aarti Dinesh Shah");
}

TEST_F(ExportOf, PagesAsShown)
{
    ScreenWindows screens;
    // Shares the table, which so outlives the report that is made and dropped inside the lambda.
    std::shared_ptr<const print::Sheet> sheet;
    screens.showReport = [&](const Entity& list, const QVariant&) { sheet = list.report({}).body.back().table; };
    PrintGrid(grid, "Policies", screens);
    ASSERT_TRUE(sheet);
    const auto texts = [&](const QVariantList& totals) {
        QStringList shown;
        // Totals are bare values in the sheet, so each is put in the format of its own column
        // before it is compared.
        for (qsizetype c = 0; c < totals.size(); ++c) shown << print::ShownText(totals[c], sheet->columns[size_t(c)].format);
        return shown.mid(0, 9);
    };
    ASSERT_EQ(sheet->rows.size(), 4);
    EXPECT_EQ(sheet->rows[1][1].value, "956301177");
    ASSERT_EQ(sheet->groups.size(), 2);
    EXPECT_EQ(sheet->groups[0].name, "Agency Name : S. V. Kulkarni");
    EXPECT_EQ(texts(sheet->groups[0].totals), QStringList({"", "", "", "2", "", "", "", "11,00,000", "56,935"}));
    // The premium is summed for a group but not for the whole list, as in the Excel file.
    EXPECT_EQ(texts(sheet->totals), QStringList({"", "4", "", "", "", "", "", "23,00,000", ""}));
}

TEST_F(ExportOf, PagesHaveTheGroupsOfTheScreen)
{
    // Three spellings of one city differ in case only. They must form one group, named after the
    // first of them.
    RecordSet places(*db, "select 'Nashik' as Name, 1 as ECS union all select 'NASHIK', 0 union all select 'nashik', 0 union all select 'Pune', 0",
                     "PolicyProposal");
    places.Open();
    Grid list({{"City", "Name"}, {"ECS", "ECS"}});
    list.Show(&places);
    ScreenWindows screens;
    QStringList groups;
    screens.showReport = [&](const Entity& paper, const QVariant&) {
        for (const auto& group : paper.report({}).body.back().table->groups) groups << group.name;
    };
    auto* lines = list.findChild<Lines*>();
    // Groups by city and then by ECS, and prints each time. groups gathers the names of both
    // prints, two from each; 0 and 1 read as No and Yes.
    for (const int column : {0, 1}) {
        Lines::Choice choice = lines->Chosen();
        choice.groups = {{column}};
        lines->Choose(choice);
        PrintGrid(list, "Places", screens);
    }
    EXPECT_EQ(groups, QStringList({"City : Nashik", "City : Pune", "ECS : No", "ECS : Yes"}));
}
