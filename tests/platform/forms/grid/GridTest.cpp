/*
 * Tests the list grid with keys and mouse: how columns get their widths, and how sorting, filters,
 * groups, ticks, search and the user's column settings behave. The fixture opens 18 policies from
 * a test database in a record set and shows them in one grid. Input goes to the header, the table
 * or the group box, and the outcome is mostly read from the grid's shown lines, which stand
 * between the record set and the table. Columns are looked up by field name, since their places
 * can change. Tests that need special texts or headings build a second grid of their own.
 */
#include "platform/forms/grid/Grid.h"
#include "platform/forms/PolicyList.h"
#include "platform/forms/grid/GridGroups.h"
#include "platform/forms/grid/GridTable.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/Print.h"
#include "support/TestDatabase.h"
#include <QHelpEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QScrollBar>
#include <QToolTip>

using namespace entity;

namespace {
class GridList : public testing::Test {
protected:
    // Delete is added to the record set before it is opened and starts as false in the rows; it
    // holds the ticks. The second argument of Show names the key of the rows. The focus comes
    // last, when the window is visible and active, since the tests send keys at once.
    GridList()
    {
        set.AddColumn("Delete", Type::Bit, false);
        set.Open();
        grid.Show(&set, "PolicyPropInternalNo");
        ShowAt(1416);
        grid.setFocus();
    }
    // Handles the waiting events before it returns, so that column widths read afterwards belong
    // to the new size.
    void ShowAt(int width)
    {
        grid.resize(width, 400);
        grid.show();
        grid.activateWindow();
        QApplication::processEvents();
    }
    GridTable& Table() { return *grid.findChild<GridTable*>(); }
    GridHeader& Header() { return Table().Header(); }
    // Gives the index of the column in the list of fields, which stays the same when the user
    // drags the column elsewhere.
    int At(const QString& column) { return ColumnOf(grid.Shown().Columns(), column); }
    QString Name() const { return grid.Current().Text("Name"); }
    // Rows gives the row numbers in the order shown, after filter and sorting, so the names come
    // as they stand on the screen.
    QStringList Names() const
    {
        QStringList names;
        for (int row : grid.Shown().Rows()) names << grid.Shown().Text(row, ColumnOf(grid.Shown().Columns(), "Name"));
        return names;
    }

    // Mouse
    QPoint Caption(const QString& column)
    {
        // The middle of the column, 12 pixels above the lower edge of the header. Measured from
        // below, the point keeps its distance from that edge when the header grows taller.
        return {Header().sectionViewportPosition(At(column)) + Header().sectionSize(At(column)) / 2, Header().height() - 12};
    }
    void ClickCaption(const QString& column) { QTest::mouseClick(Header().viewport(), Qt::LeftButton, {}, Caption(column)); }
    // The target is a point on the screen and may lie outside the header. It is translated into
    // the header's coordinates because the widget that got the press also gets the move and the
    // release.
    void DragCaption(const QString& column, const QPoint& to)
    {
        QWidget* from = Header().viewport();
        QTest::mousePress(from, Qt::LeftButton, {}, Caption(column));
        // The event says that no button has changed and that the left one is held down, which is
        // what makes the move a drag.
        QMouseEvent move(QEvent::MouseMove, from->mapFromGlobal(to), to, Qt::NoButton, Qt::LeftButton, {});
        QApplication::sendEvent(from, &move);
        QTest::mouseRelease(from, Qt::LeftButton, {}, from->mapFromGlobal(to));
        QApplication::processEvents();
    }
    void ClickCell(int line, const QString& column)
    {
        QTest::mouseClick(Table().viewport(), Qt::LeftButton, {}, Table().visualRect(grid.Shown().index(line, At(column))).center());
    }

    const bool look = (ApplyLook(*qApp), true);
    TestDatabase db{Engine::BuiltIn};
    RecordSet set{*db, PolicyRows()};
    // Declared after the record set that it shows, and therefore gone before it; the set in turn
    // goes before its database.
    Grid grid{TickedPolicyColumns()};
};
}

TEST_F(GridList, ColumnsFitTheirContent)
{
    KeepPicture(grid, "grid-1416");
    const Lines& lines = grid.Shown();
    // Two widths in which the columns can be made to fit and one that is too narrow. The narrow
    // one stands last because the scroll bar is checked after the loop.
    for (int width : {1500, 1350, 700}) {
        ShowAt(width);
        int all = 0;
        for (int column : grid.Columns().Shown()) {
            all += Header().sectionSize(column);
            const QString name = lines.Columns()[size_t(column)].column;
            if (name == "Name" || name == "FamilyName") continue;    // may be cut
            // Each text needs its own width and 14 pixels more, or it would be cut.
            for (int row : lines.Rows())
                EXPECT_LE(QFontMetrics(look::Font()).horizontalAdvance(lines.Text(row, column)) + 14, Header().sectionSize(column))
                    << qPrintable(name);
        }
        // Compares two truths: at 1500 and 1350 the columns must fill the viewport to the pixel,
        // and at 700 they must not.
        EXPECT_EQ(width > 1000, all == Table().viewport()->width()) << "names take or give what makes it fit";
    }
    EXPECT_GT(Table().horizontalScrollBar()->maximum(), 0);
}

TEST_F(GridList, KeysOfAList)
{
    int opened = 0;
    QObject::connect(&grid, &Grid::Opened, [&] { ++opened; });
    PressKey(Qt::Key_Down);
    EXPECT_EQ(Name(), "Abhijit Ramesh Patil");
    // Typed letters look for a name that begins with them. "ash" finds Ashok, and the w that
    // follows at once makes it "ashw", which leads on to Ashwini.
    TypeText("ash");
    EXPECT_EQ(Name(), "Ashok Krishnan Nair");
    TypeText("w");    // the letters belong together
    EXPECT_EQ(Name(), "Ashwini Kiran Wagh");
    TypeText("ini kiran");    // a blank belongs to the name, and ticks nothing
    EXPECT_EQ(Name(), "Ashwini Kiran Wagh");
    EXPECT_TRUE(grid.Ticked().empty());
    // A pause of more than a second ends the word, so the next letters begin a new one and are not
    // added to "ashwini kiran".
    LetPass(1'100);
    TypeText("nobody at all");
    EXPECT_TRUE(grid.Ticked().empty());
    PressKey(Qt::Key_Return);
    EXPECT_EQ(opened, 1);
    PressKey(Qt::Key_End);
    EXPECT_EQ(Name(), "Anil Suresh Rao");
    // After End no name is being typed any more, so here the blank does tick the row.
    PressKey(Qt::Key_Space);
    ASSERT_EQ(grid.Ticked().size(), 1u);
    EXPECT_EQ(grid.Ticked()[0], grid.Current());
    PressKey(Qt::Key_Home);
    EXPECT_EQ(Name(), "Aarti Dinesh Shah");
}

// The highlight runs across the window, and so does a row for the mouse.
TEST_F(GridList, AClickBesideTheLastColumnChoosesItsRow)
{
    int opened = 0;
    QObject::connect(&grid, &Grid::Opened, [&] { ++opened; });
    // Hides everything from the fourth column on, which leaves free room to the right of the last
    // one.
    for (int column = 3; column < grid.Shown().columnCount(); ++column) Table().hideColumn(column);
    const auto beside = [&](int line) { return QPoint(Table().viewport()->width() - 3, Table().rowViewportPosition(line) + 5); };
    // Makes sure that the point really lies beside the columns, since otherwise the clicks below
    // would prove nothing.
    ASSERT_EQ(Table().columnAt(beside(0).x()), -1);
    // Two different rows, so that a row chosen earlier cannot pass for the result of the second
    // click.
    for (const int line : {3, 1}) {
        QTest::mouseClick(Table().viewport(), Qt::LeftButton, {}, beside(line));
        EXPECT_EQ(Name(), Names()[line]);
    }
    QTest::mouseDClick(Table().viewport(), Qt::LeftButton, {}, beside(1));
    EXPECT_EQ(opened, 1);
}

TEST_F(GridList, ANewOrderShowsItsFirstRowAndAFreshReadingKeepsThePlace)
{
    // Moves away from the first row, so that the return to it after sorting can be seen.
    TypeText("alka");
    ClickCaption("SumAssured");
    EXPECT_EQ(Names()[0], "Abdul Rahim Shaikh");
    EXPECT_EQ(Name(), "Abdul Rahim Shaikh");
    PressKey(Qt::Key_End);
    // A second click on the same caption turns the order round. The list was at its end, so it has
    // to scroll back to the top as well.
    ClickCaption("SumAssured");
    EXPECT_EQ(Name(), "Aarti Dinesh Shah");
    EXPECT_EQ(Table().verticalScrollBar()->value(), 0);
    for (int i = 0; i < 3; ++i) PressKey(Qt::Key_Down);
    const QString chosen = Name();
    // Keeps the line and its height in the window, since reading again must neither choose another
    // row nor shift the view.
    const int line = Table().Current(), y = Table().rowViewportPosition(line);
    EXPECT_TRUE(Table().viewport()->rect().contains(0, y));
    set.Reopen();
    EXPECT_EQ(Name(), chosen);
    EXPECT_EQ(Table().Current(), line);
    EXPECT_EQ(set.Current().Text("Name"), chosen);
    EXPECT_EQ(Table().rowViewportPosition(line), y);
}

TEST_F(GridList, TheChosenRowStaysInSightWhenOthersAboveItGo)
{
    // Yields the numbers 1 to 100, so that record 50, counted from 0, has No 51 and the list is
    // longer than its window.
    RecordSet numbers(*db, "with recursive n(No) as (select 1 union all select No + 1 from n where No < 100) select No from n");
    numbers.Open();
    Grid list(Fields{{"No", "No"}});
    list.Show(&numbers);
    list.resize(200, 400);
    list.show();
    list.GoTo(numbers.At(50));
    auto& table = *list.findChild<GridTable*>();
    const int y = table.rowViewportPosition(table.Current());
    // All the removed records lie above the chosen one. Its line number falls, so the view has to
    // scroll by as much to keep the row at the same height.
    for (int i = 0; i < 3; ++i) numbers.Remove(numbers.At(i));
    QApplication::processEvents();
    EXPECT_EQ(list.Current().Int("No"), 51);
    EXPECT_EQ(table.rowViewportPosition(table.Current()), y);
}

TEST_F(GridList, ReadAnewItKeepsTheChosenRowAndTheTicksAmongEqualKeys)
{
    grid.Show(&set, "PlanNo");    // which several policies share
    TypeText("ana");
    PressKey(Qt::Key_Space);
    // Reads twice, because the second reading starts from what the first one restored; a row or
    // tick that slips to a neighbour with the same plan would show.
    for (int i = 0; i < 2; ++i) set.Reopen();
    EXPECT_EQ(Name(), "Anant Tukaram Shinde");
    ASSERT_EQ(grid.Ticked().size(), 1u);
    EXPECT_EQ(grid.Ticked()[0].Text("Name"), "Anant Tukaram Shinde");
}

TEST_F(GridList, GroupsByDraggingACaption)
{
    grid.ShowGroupBox(true);
    QApplication::processEvents();
    QWidget* box = grid.findChild<GridGroups*>();
    DragCaption("AgencyName", box->mapToGlobal(QPoint(40, 10)));
    // AgencyName is in the box already. A drop at 20 pixels, to the left of it, makes Mode the
    // outer group.
    DragCaption("Mode", box->mapToGlobal(QPoint(20, 10)));    // before it
    ASSERT_EQ(grid.Shown().Chosen().groups, (std::vector<Lines::Order>{{At("Mode")}, {At("AgencyName")}}));
    KeepPicture(grid, "grid-groups");

    // A head is closed and opened by a click or by the keys.
    const int all = grid.Shown().Count();
    ClickCell(0, "Name");
    EXPECT_LT(grid.Shown().Count(), all);
    PressKey(Qt::Key_Right);
    EXPECT_EQ(grid.Shown().Count(), all);

    // Dragged out of the box, the group is gone.
    QTest::mousePress(box, Qt::LeftButton, {}, QPoint(30, 15));
    const QPoint out = Table().viewport()->mapToGlobal(QPoint(300, 200));
    QMouseEvent move(QEvent::MouseMove, box->mapFromGlobal(out), out, Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(box, &move);
    QTest::mouseRelease(box, Qt::LeftButton, {}, box->mapFromGlobal(out));
    EXPECT_EQ(grid.Shown().Chosen().groups, (std::vector<Lines::Order>{{At("AgencyName")}}));
}

TEST_F(GridList, TheTickInTheCaptionTicksWhatTheFilterShows)
{
    grid.ShowFilters(true);
    QApplication::processEvents();
    grid.findChild<QLineEdit*>("filterAgencyName")->setFocus();
    int opened = 0;
    QObject::connect(&grid, &Grid::Opened, [&] { ++opened; });
    EnterText("v. s.");
    EXPECT_EQ(opened, 0) << "Enter leads to the list and opens no row of it";
    KeepPicture(grid, "grid-filter");
    ASSERT_EQ(Names().size(), 9);
    EXPECT_EQ(QApplication::focusWidget(), &Table());
    // Ticks the nine rows that the filter shows and leaves the hidden ones alone.
    ClickCaption("Delete");
    EXPECT_EQ(grid.Ticked().size(), 9u);
    // Putting the filters away also ends the filtering, so all 18 rows are back, nine of them
    // ticked.
    grid.ShowFilters(false);
    EXPECT_EQ(Names().size(), 18);
    EXPECT_EQ(grid.Ticked().size(), 9u);
    // While some rows are not ticked, the caption ticks the rest. When all 18 are, the next click
    // clears them.
    ClickCaption("Delete");
    EXPECT_EQ(grid.Ticked().size(), 18u);
    ClickCaption("Delete");
    EXPECT_EQ(grid.Ticked().size(), 0u);
}

TEST_F(GridList, AFilterGoesWithItsColumn)
{
    grid.ShowFilters(true);
    QApplication::processEvents();
    auto* filter = grid.findChild<QLineEdit*>("filterAgencyName");
    filter->setFocus();
    EnterText("v. s.");
    grid.ShowColumn("AgencyName", false);
    EXPECT_EQ(Names().size(), 18) << "nobody could see why others are missing";
    grid.ShowColumn("AgencyName", true);
    // The field must be empty too, or it would show a filter that no longer acts on the list.
    EXPECT_EQ(filter->text(), QString());
}

TEST_F(GridList, TheUsersColumnsAreKept)
{
    // Names the place where the user's columns are kept. The second grid below uses the same name
    // and finds them there.
    grid.KeepAs("Test");
    // Dropped on the caption of Name, the column takes the place before it.
    DragCaption("Cellular", Header().viewport()->mapToGlobal(Caption("Name")));
    // The last pixel inside the column, where the header lets its width be dragged.
    const QPoint edge(Header().sectionViewportPosition(At("Term")) + Header().sectionSize(At("Term")) - 1, 10);
    QTest::mousePress(Header().viewport(), Qt::LeftButton, {}, edge);
    QMouseEvent move(QEvent::MouseMove, edge + QPoint(30, 0), Header().viewport()->mapToGlobal(edge + QPoint(30, 0)), Qt::NoButton, Qt::LeftButton,
                     {});
    QApplication::sendEvent(Header().viewport(), &move);
    QTest::mouseRelease(Header().viewport(), Qt::LeftButton, {}, edge + QPoint(30, 0));
    // The width is measured and not worked out from the 30 pixels, so the second grid is compared
    // with what the user really saw.
    const int width = Header().sectionSize(At("Term"));
    ClickCaption("DOC");
    Header().Menu(At("BranchNo"), {});
    QApplication::processEvents();
    for (QAction* action : grid.findChild<QMenu*>()->actions())
        if (action->text() == "Hide This Column") action->trigger();

    // A later version has one more column, behind the names.
    Fields columns = TickedPolicyColumns();
    // The new column moves the index of those behind it up by one. What was kept must therefore be
    // found by the name of the column, and the checks below look up their indexes in the new list.
    columns.insert(columns.begin() + ColumnOf(columns, "Name") + 1, {"Key", "PolicyPropInternalNo"});
    Grid later(columns);
    later.Show(&set);
    later.KeepAs("Test");
    later.resize(grid.size());
    later.show();
    QStringList order;
    for (int column : later.Columns().Shown()) order << columns[size_t(column)].column;
    EXPECT_EQ(order.mid(0, 6), (QStringList{"Delete", "Attached", "PolicyNo", "Cellular", "Name", "PolicyPropInternalNo"}));
    EXPECT_FALSE(order.contains("BranchNo"));
    EXPECT_EQ(later.findChild<GridTable*>()->Header().sectionSize(ColumnOf(columns, "Term")), width);
    EXPECT_EQ(later.Shown().Chosen().sorts, (std::vector<Lines::Order>{{ColumnOf(columns, "DOC")}}));
    EXPECT_EQ(later.Current(), later.Shown().RowAt(0)) << "a sorted list opens at its first row";
}

TEST_F(GridList, FindGoesFromHitToHit)
{
    EXPECT_TRUE(grid.Find("s. v.", false, false));    // the agency, in the first row
    EXPECT_EQ(Name(), "Aarti Dinesh Shah");
    EXPECT_EQ(Table().currentIndex().column(), At("AgencyName"));
    EXPECT_FALSE(grid.Find("patil", false, false)) << "no text begins so";
    // The second argument lets the text stand anywhere and not just at the beginning; the third
    // goes on from the present hit to the next.
    EXPECT_TRUE(grid.Find("patil", true, false));
    EXPECT_TRUE(grid.Find("patil", true, true));
    EXPECT_EQ(Name(), "Aditya Ramesh Patil");
    // There is no third hit, and the search does not start again from the top.
    EXPECT_FALSE(grid.Find("patil", true, true));
    EXPECT_EQ(Name(), "Aditya Ramesh Patil") << "without a hit the row stays";
    for (const bool anywhere : {true, false}) {
        EXPECT_TRUE(grid.Find("800000", anywhere, false)) << "an amount as typed";
        EXPECT_EQ(Name(), "Anil Suresh Rao");
    }
}

TEST_F(GridList, KeysAndFindReachEveryRowOfItsGroups)
{
    grid.ShowGroupBox(true);
    QApplication::processEvents();
    DragCaption("AgencyName", grid.findChild<GridGroups*>()->mapToGlobal(QPoint(40, 10)));
    // The last line on the screen belongs to no policy, so End has to lead to the last row above
    // it.
    PressKey(Qt::Key_End);    // the total of the last group stands there
    EXPECT_EQ(Name(), "Anil Suresh Rao");
    PressKey(Qt::Key_Home);
    PressKey(Qt::Key_Left);
    ASSERT_FALSE(grid.Shown().IsOpen(0));
    // The row is hidden in the closed first group. The search has to go through the rows as well
    // as the visible lines, and make the hit the current row.
    EXPECT_TRUE(grid.Find("patil", true, true));
    EXPECT_EQ(Name(), "Abhijit Ramesh Patil") << "in a closed group";
    EXPECT_TRUE(grid.Find("patil", true, true));
    EXPECT_EQ(Name(), "Aditya Ramesh Patil");
}

TEST_F(GridList, ArrowKeysGoOnWhenTheColumnClickedOnIsHidden)
{
    ClickCell(2, "AgencyName");
    grid.ShowColumn("AgencyName", false);
    PressKey(Qt::Key_Down);
    EXPECT_EQ(Name(), Names()[3]);
}

TEST_F(GridList, ColumnsAreChosenInADialog)
{
    // The steps are prepared first, because Customize opens the dialog in which they are carried
    // out.
    InNextWindow([] {
        KeepPicture(*TopWindow(), "customize");
        auto* list = TopWindow()->findChild<QListWidget*>();
        EXPECT_EQ(list->item(1)->text(), "Name");
        list->item(1)->setCheckState(Qt::Unchecked);
        // Takes the eleventh entry out and puts it at the top. Premium thus comes before Policy
        // No, yet behind the two columns with blank captions, which keep their place at the front.
        list->insertItem(0, list->takeItem(10));
        PressKey(Qt::Key_Return);
    });
    grid.Customize();
    QStringList order;
    for (int column : grid.Columns().Shown()) order << grid.Shown().Caption(column);
    EXPECT_EQ(order.mid(0, 5), (QStringList{"", " ", "Premium", "Policy No", "Family Head"}));
    EXPECT_EQ(order.size(), 17);
}

TEST_F(GridList, ALongTextIsNotCutWhileOthersHaveRoomToSpare)
{
    const auto lettersOf = [](const QString& text) { return QFontMetrics(look::Font()).horizontalAdvance(text); };
    const QString question = "Do you have, or did you have, diabetes, high blood pressure, cancer, tuberculosis or epilepsy?",
                  name = "Subramaniam Raghavan Chettiar";
    const struct {
        QString text, other;
        Field beside;
        // In the first case a long question stands beside a shorter remark; in the second a name
        // stands beside an empty column with a wide caption, which gets less than 80 pixels and
        // has to give way.
        int width;
    } cases[] = {{question, "'Nothing of the kind, as far as I know' as AgencyName", {"Remark", "AgencyName"}, 900},
                 {name, "null as DOC", {"Chq Bounce Date", "DOC"}, lettersOf(name) + 80}};    // No row has a date.
    for (const auto& c : cases) {
        // The texts go into the statement between single quotes, so a new case must not contain an
        // apostrophe.
        RecordSet rows(*db, "select 1 as PolicyPropInternalNo, '" + c.text + "' as Name, " + c.other);
        rows.Open();
        Grid list({{"Name", "Name"}, c.beside});
        list.Show(&rows);
        list.resize(c.width, 200);
        list.show();
        QApplication::processEvents();
        EXPECT_GE(list.findChild<GridTable*>()->Header().sectionSize(0), lettersOf(c.text) + 14) << qPrintable(c.text);
    }
}

// "Ne..." four times tells nobody which is which.
TEST_F(GridList, TheMouseIsToldOnlyWhatIsCut)
{
    QWidget* viewport = Table().viewport();
    // Cuts the name, and leaves room at the right edge, where the first point below finds no cell.
    Table().setColumnWidth(At("Name"), 40);
    const auto toldAt = [&](const QPoint& at) {
        // Sends the event that a resting mouse would bring, so the test need not wait for it. The
        // text of the tip is empty when none is showing.
        QHelpEvent rest(QEvent::ToolTip, at, viewport->mapToGlobal(at));
        QApplication::sendEvent(viewport, &rest);
        return QToolTip::text();
    };
    // Asked first, while no tip is up whose text could be mistaken for this answer.
    EXPECT_EQ(toldAt({viewport->width() - 3, 5}), "") << "no cell";
    EXPECT_TRUE(toldAt(Table().visualRect(grid.Shown().index(0, At("Name"))).center()).contains("Aarti Dinesh Shah"));
}

TEST_F(GridList, ColumnsWithoutValuesGiveWayAlike)
{
    RecordSet rows(*db, "select 1 as PolicyPropInternalNo, 'Subramaniam Raghavan Chettiar' as Name, null as DOC, null as FUP, null as BirthDate");
    rows.Open();
    Grid list({{"Name", "Name"}, {"New Plan No", "DOC"}, {"New Term No", "FUP"}, {"New Mode No", "BirthDate"}});
    list.Show(&rows);
    // Leaves 90 pixels too few. Shared alike, that costs the three empty columns about 30 each,
    // while the name keeps its full width.
    list.resize(list.Columns().WholeWidth() - 90, 200);
    list.show();
    QApplication::processEvents();
    const GridHeader& header = list.findChild<GridTable*>()->Header();
    const int name = QFontMetrics(look::Font()).horizontalAdvance("Subramaniam Raghavan Chettiar");
    EXPECT_GE(header.sectionSize(0), name);
    for (const int column : {1, 2, 3}) EXPECT_GT(header.sectionSize(column), header.CaptionWidth(column) / 2);
}

TEST_F(GridList, ColumnsUnderOneHeading)
{
    // An invalid colour, as QColor() gives, means that the row gets no colour of its own.
    const auto red = [](Row row) { return row.Text("BranchNo") == "96F" ? look::red : QColor(); };
    Grid dues({{"Name", "Name"},
               {"Due|Date", "FUP", Colour{red, true}},
               {"Due|Premium", "Premium", Colour{red}, Sum},
               {"Term", "Term"},
               {"Policy|No", "PolicyNo"},
               {"Policy|Plan", "PlanNo"}});
    dues.Show(&set);
    dues.resize(700, 260);
    dues.show();
    QApplication::processEvents();
    KeepPicture(dues, "grid-headings");
    GridHeader& header = dues.findChild<GridTable*>()->Header();
    EXPECT_GT(header.height(), Header().height());

    // The heading stands in the middle over its columns, whatever stands between them.
    const auto inked = [&](int column) {
        const QImage image = header.viewport()->grab().toImage();
        const qreal scale = image.devicePixelRatio();
        for (int x = header.sectionViewportPosition(column); x < header.sectionViewportPosition(column) + header.sectionSize(column); ++x)
            for (int y = 6; y < 20; ++y)
                if (image.pixelColor(int(x * scale), int(y * scale)).lightness() < 128) return true;
        return false;
    };
    // The heading is centred over both columns, so it may lie over either of them. The columns
    // beside it, which have no heading, must be empty at this height.
    EXPECT_TRUE(inked(1) || inked(2));
    EXPECT_FALSE(inked(0) || inked(3));
}

TEST_F(GridList, ALongHeadingWidensItsColumns)
{
    const QString heading = "The club of the divisional manager";
    // The captions A and B need very little room, so it is the heading that must widen the two
    // columns, and their sum is what counts.
    Grid clubs({{heading + "|A", "Term"}, {heading + "|B", "PlanNo"}});
    clubs.Show(&set);
    clubs.resize(700, 260);
    clubs.show();
    QApplication::processEvents();
    const GridHeader& header = clubs.findChild<GridTable*>()->Header();
    EXPECT_GT(header.sectionSize(0) + header.sectionSize(1), header.fontMetrics().horizontalAdvance(heading));
}
