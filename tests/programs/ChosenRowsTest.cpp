/*
 * Opens each list in a real window, brings it into one awkward state and presses its actions,
 * whose handlers are replaced so that they note the keys of the records they get. Muddle searches,
 * groups and ticks until it has four records: open, current, closed and hidden. Three states
 * follow one another on the same page: two ticks that count, none, and one tick with no current
 * record. A list whose own records don't allow this is opened again over made-up rows, and a count
 * at the end makes sure that enough lists passed with their own.
 */
#include "companion/Schedule.h"
#include "fixtures/SampleTest.h"
#include "home/HomePage.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/grid/GridTable.h"
#include "platform/forms/register/Register.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include "programs/MainScreens.h"
#include "support/Keys.h"

// Asks every register and every list of the home page which records their actions take, when some rows are ticked in sight, in a closed
// group and behind a search, and the current row has just been unticked.

using namespace entity;

namespace {
// A list grouped and searched so that it has rows of each kind. Each stands for its record.
class Muddle {
public:
    // Tries the texts of the list as searches until one hides a record and what remains can be
    // grouped. When none does, nothing is ticked and IsMade() tells so; the row numbers then mean
    // nothing.
    Muddle(Grid& grid, const QString& key) : grid(grid), table(*grid.findChild<GridTable*>()), lines(table.Shown()), key(key)
    {
        for (int column = 0; column < lines.columnCount() && !isMade; ++column)
            for (const QString& text : TextsOf(column)) {
                grid.Search(text);
                isMade = HidesOne() && ClosesAGroup();
                if (isMade) break;
            }
        if (!isMade) return;
        // These two have no line to tick, so the mark goes straight into their records.
        for (const int row : {closed, hidden}) SetTick(row, true);
        table.Tick(lines.LineOf(open));
        table.GoTo(lines.LineOf(current));
        // The current record ends without a tick, yet it was the last one touched. An action that
        // took the last touched row as chosen would be found out here.
        for (int time = 0; time < 2; ++time) table.Tick(lines.LineOf(current));    // on and off again
    }

    bool IsMade() const { return isMade; }
    // The hidden record is ticked too but left out: a tick in a closed group counts, one behind a
    // search does not.
    QStringList Ticked() const { return Sorted({KeyOf(open), KeyOf(closed)}); }
    QStringList Current() const { return {KeyOf(current)}; }
    QStringList Open() const { return {KeyOf(open)}; }
    // Follows the constructor's ticks, since Tick turns a mark over: open was on and goes off. The
    // hidden record keeps its tick, so actions must fall back on the current one in spite of it.
    void UntickInList()
    {
        SetTick(closed, false);
        table.Tick(lines.LineOf(open));
        table.GoTo(lines.LineOf(current));
    }
    // Needs UntickInList() before it, or the tick of the open record would go off instead of on.
    // The list is grouped, so its first line is a group's and stands for no record.
    void TickOneAndGoToAGroup()
    {
        table.Tick(lines.LineOf(open));
        table.GoTo(0);
    }
    static QStringList Sorted(QStringList keys)
    {
        keys.sort();
        return keys;
    }

private:
    QString KeyOf(int row) const { return lines.Set()->At(row).Text(key); }
    void SetTick(int row, bool on) { lines.Set()->At(row).Set(lines.Columns()[size_t(table.TickColumn())].column, on); }
    // Searches to try, from the first 40 records of the whole set rather than from those in sight,
    // so an earlier search does not narrow them.
    QStringList TextsOf(int column) const
    {
        QStringList texts;
        for (int row = 0; row < std::min(lines.Set()->Count(), 40); ++row) texts << lines.Text(row, column);
        texts.removeDuplicates();
        texts.removeAll("");
        return texts;
    }
    // Leaves in hidden the first record that the search has put out of sight. Keys are compared,
    // not rows, because a record may have several rows and is hidden only if none of them shows.
    // Three different keys must remain, for open, current and closed.
    bool HidesOne()
    {
        const std::vector<int>& shown = lines.Rows();
        QSet<QString> keys;
        for (const int row : shown) keys << KeyOf(row);
        for (hidden = 0; hidden < lines.Set()->Count(); ++hidden)
            if (!keys.contains(KeyOf(hidden))) return keys.size() >= 3;
        return false;
    }
    // Groups by a column that leaves two records in sight and one in a closed group.
    bool ClosesAGroup()
    {
        for (int column = 0; column < lines.columnCount(); ++column) {
            QHash<QString, QSet<QString>> groups;
            QHash<QString, int> rows;
            for (const int row : lines.Rows()) {
                // Texts that differ only in case count as one group.
                groups[lines.Text(row, column).toCaseFolded()] << KeyOf(row);
                rows[KeyOf(row)] = row;
            }
            for (auto other = groups.begin(); other != groups.end(); ++other)
                for (auto large = groups.begin(); large != groups.end(); ++large) {
                    // A record with rows in both groups would stay in sight when one is closed, so
                    // it can't be the closed one. With 1 and 2 in the large group and 2 and 3 in
                    // the other, only 3 is left.
                    const QSet<QString> away = QSet(*other).subtract(*large);
                    if (large == other || large->size() < 2 || away.isEmpty()) continue;
                    const QStringList inSight(large->begin(), large->end());
                    open = rows[inSight[0]], current = rows[inSight[1]], closed = rows[*away.begin()];
                    Lines::Choice choice = lines.Chosen();
                    choice.groups = {{column}};
                    lines.Choose(choice);
                    // A group closed by an earlier attempt may hold one of these two; then the
                    // next pair of groups is tried.
                    if (lines.LineOf(open) < 0 || lines.LineOf(current) < 0) continue;
                    // A record in a closed group has no line, which LineOf tells with a negative
                    // number. Otherwise the head of its group is the nearest one above it.
                    int head = lines.LineOf(closed);
                    if (head < 0) return true;    // An earlier attempt has closed its group.
                    while (lines.At(head).kind != Lines::Head) --head;
                    lines.Toggle(head);
                    // Looks again after closing, as another row of the same record may still be in
                    // sight or one of the other two may have gone.
                    if (lines.LineOf(closed) < 0 && lines.LineOf(open) >= 0 && lines.LineOf(current) >= 0) return true;
                }
        }
        return false;
    }

    Grid& grid;
    GridTable& table;
    Lines& lines;
    const QString key;
    bool isMade = false;
    // Rows of the record set, not lines of the grid: lines move with grouping and closing, so
    // LineOf is asked anew before each use.
    int open = -1, current = -1, closed = -1, hidden = -1;
};

// A query of made-up rows with the columns of such a list, for one that has too few in the sample book: three that are found together, of which
// one stands in another group, and a fourth. They bear the numbers of members, so that they can be deleted like stored records.
QString MadeUpRows(const RecordSet& list, const QString& key, const QStringList& figures)
{
    // A search for Adam finds the first three and hides Eve. Grouped by the same column, the two
    // Adams stay in sight while the group of Adam Bede is closed.
    const char* const names[] = {"Adam", "Adam", "Adam Bede", "Eve"};
    QStringList rows;
    for (int row = 0; row < 4; ++row) {
        // The offset gives the four rows different keys, 0 to 3 in the order of the numbers, so
        // the book needs at least four members.
        QStringList cells{QString("(select MemberInternalNo from Member order by 1 limit 1 offset %1) as %2").arg(row).arg(key)};
        for (int column = 0; column < list.columnCount(); ++column) {
            const QString& name = list.ColumnName(column);
            const Type type = list.ColumnType(column);
            // The key has its cell already, and the columns in figures are left out of the query.
            if (name == key || figures.contains(name)) continue;
            // Dates and numbers are the same in all four rows, so that the names alone tell them
            // apart.
            const QString value = type == Type::Text ? names[row] : type == Type::Date || type == Type::DateTime ? "2026-12-26" : "1";
            cells << '\'' + value + "' as " + Schema::Sql(name);
        }
        rows << "select " + cells.join(", ");
    }
    return rows.join(" union all ");
}

class ChosenRecords : public sample::SampleTest {
protected:
    ChosenRecords() { AddMainScreens(screens); }

    // The actions in the order of the list, each with the records that it took: "Send Sms...: 12 17".
    void Take(const QString& action, const std::vector<Row>& rows, const QString& key)
    {
        QStringList keys;
        for (const Row& row : rows) keys << row.Text(key);
        // A further press under the same caption replaces what was noted before.
        taken[action] = Muddle::Sorted(keys);
    }

    Answers answers;
    ScreenWindows screens;
    QHash<QString, QStringList> taken;
};
INSTANTIATE_TEST_SUITE_P(, ChosenRecords, testing::Values(Engine::BuiltIn));
}

TEST_P(ChosenRecords, OfEveryRegister)
{
    screens.Add(companion::SMSSchedule());
    screens.Add(companion::SMSScheduleHistory());
    int stored = 0;
    for (const Entity* declared : screens.Entities()) {
        if (declared->list.sql.isEmpty()) continue;
        SCOPED_TRACE(qPrintable(declared->name));
        // The handlers below hold this variable by reference, so they follow when it changes to
        // the member's number for made-up rows.
        QString key = Schema::Get().Find(declared->MainTable()->name)->Keys()[0]->name;
        Entity entity = *declared;
        entity.module = {};
        // Called with one record at a time, so it adds to what is noted, where Take() replaces it.
        // Nothing is deleted from the book.
        entity.remove = [&](Database&, const QVariant& record) { taken["Delete"] = Muddle::Sorted(taken["Delete"] << record.toString()); };
        for (Button& button : entity.list.buttons) {
            const QString name = button.caption;
            if (button.pressAll)
                button.pressAll = [=, &key, this](const ChosenRows& chosen, Screens&) { Take(name, chosen.rows, key); };
            else
                button.press = [=, &key, this](Row row, Screens&) { Take(name, {row}, key); };
        }
        std::unique_ptr<Register> page;
        // Replaces the page. A Muddle refers to the grid of its page, so the former one must not
        // be used after this call.
        const auto open = [&] {
            page = std::make_unique<Register>(db, entity, screens);
            page->show();
            page->findChild<RegisterFilter*>()->ChooseAll();
            if (entity.list.sql.contains(":dtprm")) page->Set().Open(RegisterFilter(entity.list).WideOpen());
            return std::make_unique<Muddle>(*page->findChild<Grid*>(), key);
        };
        std::unique_ptr<Muddle> muddle = open();
        if (muddle->IsMade()) {
            ++stored;
        } else {
            // A list with 30 records or more is expected to have a row of each kind by itself.
            EXPECT_LT(page->Set().Count(), 30) << "no rows of each kind were found";
            key = "MemberInternalNo";
            // Takes the columns from the page that is still open, so it must come before open()
            // replaces that page.
            entity.list.sql = MadeUpRows(page->Set(), key, {"Delete"});
            entity.tables = {{"Member"}};
            entity.document.clear();
            entity.number.clear();
            entity.same.clear();
            entity.complete = {};
            entity.rules.clear();
            entity.pages = {Page{"", {Field("A member", "")}}};
            muddle = open();
            ASSERT_TRUE(muddle->IsMade());
        }
        // Expects ofAll from deletion and from actions for many records, and ofOne from those that
        // take a single row. An empty ofOne means that there is no current record.
        const auto expect = [&](const QStringList& ofAll, const QStringList& ofOne) {
            taken.clear();
            answers.said.clear();
            page->Delete();
            EXPECT_EQ(taken["Delete"], ofAll);
            // The question before deletion must give the number when two are taken and say that
            // one of them is out of sight in a closed group.
            EXPECT_EQ(answers.said.value(0).contains("(2)"), ofAll.size() == 2) << qPrintable(answers.said.join('|'));
            EXPECT_EQ(answers.said.value(0).contains("1 of them in closed groups"), ofAll.size() == 2);
            for (const Button& button : entity.list.buttons) {
                if (button.always && ofOne.isEmpty()) continue;    // It means no row in particular.
                screens.pageFavorite(button.caption);
                // Such a button works on ticked records alone. When ofAll is just the current
                // record nothing is ticked, and it must take nothing.
                const bool needsTicks = !button.unticked.isEmpty() && ofAll == muddle->Current();
                EXPECT_EQ(taken.value(button.caption), needsTicks ? QStringList() : button.pressAll ? ofAll : ofOne) << qPrintable(button.caption);
            }
        };
        // With two ticks, actions for many take both while those for one keep to the current row.
        // Without ticks both take the current row. With one tick and the cursor on a group, the
        // former take the ticked record and the latter nothing.
        expect(muddle->Ticked(), muddle->Current());
        muddle->UntickInList();
        expect(muddle->Current(), muddle->Current());
        muddle->TickOneAndGoToAGroup();
        expect(muddle->Open(), {});
    }
    EXPECT_GT(stored, 15) << "the other lists have too few records";
}

TEST_P(ChosenRecords, OfEveryListOfTheHomePage)
{
    for (const char* list : {"Due", "Loan"}) WriteRegValue(list, 45);
    for (const char* list : {"Wishing", "Appointment"}) WriteRegValue(list, 30);
    WriteRegValue("Claim", 90);
    std::vector<HomeList> lists = HomeLists();
    std::ranges::copy(CompanionHomeLists(), std::back_inserter(lists));
    int stored = 0;
    for (HomeList& list : lists) {
        SCOPED_TRACE(qPrintable(list.name));
        list.key = list.key.section(',', 0, 0);    // This column tells all rows of the test from each other.
        // The former function is copied into the new one before it is replaced, so the captions
        // and kinds of the actions stay and just their effect changes.
        list.actions = [this, key = list.key, of = list.actions](const QString& name) {
            std::vector<HomeAction> actions = of(name);
            for (HomeAction& action : actions) {
                const QString caption = action.caption;
                action.offers = {};
                if (action.runAll)
                    action.runAll = [=, this](const ChosenRows& chosen, Screens&, const QVariant&) { Take(caption, chosen.rows, key); };
                else
                    action.run = [=, this](Row row, Screens&, const QVariant&) { Take(caption, {row}, key); };
            }
            return actions;
        };
        const std::vector<HomeAction> actions = list.actions(list.name);
        if (actions.empty()) continue;
        std::unique_ptr<HomePage> page;
        const auto open = [&] {
            page = std::make_unique<HomePage>(db, screens, std::vector{list});
            page->resize(1'600, 900);    // All buttons show their texts.
            page->show();
            return std::make_unique<Muddle>(*page->findChild<Grid*>(), list.key);
        };
        std::unique_ptr<Muddle> muddle = open();
        if (muddle->IsMade()) {
            ++stored;
        } else {
            QStringList figures{"Selected"};
            for (const auto& [figure, type] : list.extra) figures << figure;
            list.sql = MadeUpRows(*page->findChild<Grid*>()->Shown().Set(), list.key, figures);
            // The made-up query has no parameters to fill, so it is opened as it is.
            list.read = [](RecordSet& set, const HomeChosen&) { set.Open(); };
            list.complete = {};
            muddle = open();
            ASSERT_TRUE(muddle->IsMade());
        }
        const auto expect = [&](const QStringList& ofAll, const QStringList& ofOne) {
            taken.clear();
            const auto buttons = page->findChildren<QAbstractButton*>();
            for (const HomeAction& action : actions) {
                // An action without a caption has no text by which its button could be found.
                if (action.caption.isEmpty()) continue;
                (*std::ranges::find(buttons, Tr(action.caption), &QAbstractButton::text))->click();
                EXPECT_EQ(taken.value(action.caption), action.runAll ? ofAll : ofOne) << qPrintable(action.caption);
            }
        };
        expect(muddle->Ticked(), muddle->Current());
        muddle->UntickInList();
        expect(muddle->Current(), muddle->Current());
        muddle->TickOneAndGoToAGroup();
        expect(muddle->Open(), {});
    }
    EXPECT_GE(stored, 3);
}
