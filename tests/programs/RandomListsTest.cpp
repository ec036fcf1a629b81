/*
 * Plays a user and the others around him on one page at a time. Play rolls a step, compares what
 * the page showed before and after it, and stops at the first broken rule. The pages get buttons
 * that note in taken the rows they are handed; opened and deleted records are noted there too, and
 * Act compares them with the rows that looked chosen. isOutdated tells when a refusal is in order.
 * All pages share one database, clock and dice, so what is changed or deleted in one list is still
 * so in the next.
 */
#include "fixtures/Dice.h"
#include "fixtures/SampleBook.h"
#include "home/HomePage.h"
#include "platform/data/Schema.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/grid/GridTable.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/register/Register.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "platform/system/Try.h"
#include "programs/MainScreens.h"
#include "support/Keys.h"
#include "support/TestDatabase.h"
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>

// Random keys and clicks in every list of the sample book, while others change and delete what it shows, and days pass. An action takes the rows
// that the screen shows as chosen, or is refused; a tick stays with its row, and so does the mark of the current one.
//     STEPS=2000 SEED=7 LIST=Claim ./test RandomLists    that many steps in each list with "Claim" in its name
namespace {
// Answers in place of the dialogs.
struct NoWindows : ScreenWindows {
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant& record) override { edit(record); }
    std::function<void(const QVariant& record)> edit;
};

class RandomLists : public testing::Test {
protected:
    // ---- what the screen shows

    // What tells a row from all others, whatever names and amounts are put right in it: the record's key, then the rest.
    QString NameOf(const Row& row) const
    {
        static const QStringList others{"Description", "MaturityDate"};
        if (!row) return {};
        // The key comes first because Keys cuts a name at its first space: "12 12 7" stands for
        // record 12. A key column that ends in InternalNo is named twice, which does no harm.
        QStringList parts{row.Text(key)};
        for (int c = 0; c < row.In().columnCount(); ++c)
            if (const QString& column = row.In().ColumnName(c); column.endsWith("InternalNo") || others.contains(column)) parts << row.Text(column);
        return parts.join(' ');
    }
    QStringList NamesOf(const std::vector<Row>& rows) const
    {
        QStringList names;
        for (const Row& row : rows)
            if (row) names << NameOf(row);
        // Sorted, so that the same rows compare equal whatever their order on the screen. A row
        // that occurs twice stays twice.
        names.sort();
        return names;
    }
    // The records, each once.
    static QStringList Keys(QStringList names)
    {
        // The keys keep the order of the names, as a space sorts before digits and letters: "1 9"
        // comes before "12 3", just as "1" before "12". Act needs this when it compares them with
        // the sorted keys of the database.
        names.replaceInStrings(QRegularExpression(" .*"), "");
        names.removeDuplicates();
        names.removeAll("");
        return names;
    }
    static QStringList Without(QStringList all, const QStringList& some)
    {
        all.removeIf([&](const QString& one) { return some.contains(one); });
        return all;
    }
    QStringList TickedAmong(const std::vector<Row>& rows) const
    {
        // Column 0 holds the ticks, which is why Column() begins at 1.
        std::vector<Row> ticked = rows;
        std::erase_if(ticked, [this](const Row& row) { return !row.Bit(Shown().Columns()[0].column); });
        return NamesOf(ticked);
    }
    Grid& List() const { return *page->findChild<Grid*>(); }    // The home page makes a new one when others bring it new choices.
    const Lines& Shown() const { return List().Shown(); }
    QString Part() const
    {
        const auto* letters = page->findChild<RegisterFilter*>();
        return letters ? letters->Title() : QString();
    }
    QStringList AllTicked() const { return TickedAmong(Shown().Set()->Rows()); }    // also those that a filter leaves out
    // Ticks win over the current row, but only those in sight: one that a filter leaves out does
    // not count. Without any, the current row is the choice, and without that the answer is empty.
    QStringList Chosen() const
    {
        std::vector<Row> rows;
        for (const int row : Shown().Rows()) rows.push_back(Shown().Set()->At(row));
        const QStringList ticked = TickedAmong(rows);
        return ticked.empty() ? NamesOf({List().Current()}) : ticked;
    }

    static QString KeyOf(const Entity& entity) { return Schema::Get().Find(entity.MainTable()->name)->Keys()[0]->name; }

    // ---- what the user does

    void Type(QLineEdit& box)
    {
        const auto& rows = Shown().Rows();
        // Often the first letters of a value on the screen, so that the filter has something to
        // find; otherwise an empty text, which clears the box.
        const QString text = rows.empty() || dice.Chance(30) ? QString() : Shown().Text(dice.Pick(rows), Column()).left(dice.Roll(1, 6));
        box.setFocus();
        box.selectAll();
        QTest::keyClick(&box, Qt::Key_Delete);
        for (const QChar c : text) QTest::keyClick(&box, c.toLatin1());
        QTest::keyClick(&box, Qt::Key_Return);
        story << box.objectName() + ' ' + text;
    }
    int Column() { return dice.Roll(1, Shown().columnCount() - 1); }
    bool Click(const QString& caption)
    {
        const QList<QPushButton*> buttons = page->findChildren<QPushButton*>();
        const auto found = std::ranges::find_if(buttons, [&](auto* one) { return one->text() == caption || one->toolTip() == caption; });
        if (found == buttons.end()) return false;
        story << caption;
        (*found)->click();
        return true;
    }
    void ChooseRows()
    {
        static constexpr std::array keys{Qt::Key_Down, Qt::Key_Up, Qt::Key_End, Qt::Key_Home, Qt::Key_Left, Qt::Key_Space, Qt::Key_Space};
        if (dice.Chance(50)) {
            const Qt::Key key = dice.Pick(keys);
            QTest::keyClick(List().focusProxy(), key);
            story << QKeySequence(key).toString();
        } else {
            QWidget* rows = List().findChild<GridTable*>()->viewport();
            const int y = dice.Roll(0, rows->height() - 1);
            QTest::mouseClick(rows, Qt::LeftButton, {}, {look::margin, y});
            story << "Click at " + QString::number(y);
        }
    }
    void Arrange()
    {
        GridHeader& header = List().findChild<GridTable*>()->Header();
        const int column = Column(), what = dice.Roll(1, 6);
        if (what == 1) {
            emit header.Sort(column);
            story << "Sort by " + Shown().Columns()[size_t(column)].column;
        } else if (what == 2) {
            emit header.Menu(column, page->mapToGlobal(QPoint(100, 100)));
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            QAction* entry = menu ? dice.Pick(menu->actions()) : nullptr;
            if (entry && entry != menu->actions().last()) entry->trigger();    // The last one opens a dialog.
            if (menu) menu->close();
            story << (entry ? entry->text() : QString()) + ' ' + Shown().Columns()[size_t(column)].column;
        } else if (what == 3) {
            Click("Enable Filter");
        } else if (what == 4) {
            Type(*page->findChild<QLineEdit*>("edtSearch"));
        } else if (auto* letters = page->findChild<RegisterFilter*>(); letters && what == 5) {
            letters->Choose(dice.Chance(60) ? 0 : dice.Roll(1, 12));
            story << letters->Title();
        } else if (const QList<QLineEdit*> filters = header.findChildren<QLineEdit*>(); !filters.empty()) {
            if (QLineEdit* filter = dice.Pick(filters); filter->isVisible()) Type(*filter);
        }
    }

    // ---- what others do

    void Change(const Row& row)
    {
        const TableInfo& table = *Schema::Get().Find(record->MainTable()->name);
        for (const ColumnInfo& column : table.columns) {
            // Only long texts that need not be unique, because a new value such as "Zzk" may be
            // given to several rows.
            const bool isName = column.type == Type::Text && column.length >= 20 && !column.unique;
            if (!isName || row.In().ColumnIndex(column.name) < 0 || dice.Chance(40)) continue;
            story << "Change " + column.name + " of " + NameOf(row);
            db->Run("update " + table.name + " set " + column.name + " = :text where " + key + " = :key",
                    {{"text", QString("Zz") + char('a' + dice.Roll(0, 25))}, {"key", row.Value(key)}});
            // The update goes past the page, so Tell has to name the table, the column and the
            // row. One changed column is enough.
            return db->Tell({table.name, table.name + '.' + column.name}, {{table.name, {row.Value(key)}}});
        }
    }
    void Meddle()
    {
        // Set at once, though the change may come to nothing: it permits the page to refuse, but
        // does not demand it.
        isOutdated = true;
        if (dice.Chance(20)) {
            clock.reset();
            clock.emplace(day = day.addDays(1));
            story << "A new day";
            return;
        }
        const std::vector<Row> rows = Shown().Set()->Rows();
        if (rows.empty()) return;
        const Row row = dice.Pick(rows);
        if (dice.Chance(50)) return Change(row);
        story << "Others delete " + NameOf(row);
        // Deletes through the entity's own module instead of a plain statement. That may be
        // refused, or the record may be gone already, since the rows are those that the list read
        // last.
        Try([&] {
            const std::unique_ptr<EntityModule> module = MakeModule(*db, *record);
            module->FormShowRecord(row.Value(key));
            module->FormDelete();
        });
    }

    // ---- the rules

    QStringList Stored()
    {
        auto keys = db->Column<QStringList>("select " + key + " from " + record->MainTable()->name);
        keys.sort();
        return keys;
    }

    void Expect(bool isRight, const QString& what)
    {
        // Only the first broken rule is reported, as later ones may follow from it. isWrong also
        // ends the loop in Play.
        if (isRight || isWrong) return;
        isWrong = true;
        ADD_FAILURE() << qPrintable(story.join('\n') + "\nWrong: " + what);
    }
    void Act()
    {
        static const QStringList actions{"Use one", "Use all", "Use all", "&Modify", "&Delete"};
        const QString action = dice.Pick(actions);
        if (dice.Chance(50)) Meddle();
        // Read after the meddling and just before the click, because the rule is about what the
        // screen shows at that moment, up to date or not. The stored keys are read here too, so
        // that a record others have just deleted is not put down to the button.
        const QStringList rows = action == "Use all" || action == "&Delete" ? Chosen() : NamesOf({List().Current()}), stored = Stored();
        // The page's own buttons are judged by keys alone: edit is given a record's key, and a
        // deletion shows in the keys that are missing.
        const QStringList chosen = action.startsWith('&') ? Keys(rows) : rows;
        taken.clear();
        answers.said.clear();
        if (!Click(action)) return;
        story << answers.said;
        if (action == "&Delete") taken = Without(stored, Stored());
        const bool isRefused = isOutdated && answers.said.contains("Another user has changed this list. Please choose again.");
        // A deletion may spare some rows if more than one message was given, but nothing may go
        // that was not chosen. With 3, 5 and 8 chosen, it is right that 3 and 8 are gone; if 9
        // were gone as well, Without would return it and the step would fail.
        const bool keepsSome = action == "&Delete" && answers.said.size() > 1 && Without(taken, chosen).empty();
        Expect(isRefused || keepsSome || taken == chosen, "it took " + taken.join(", ") + " for " + chosen.join(", "));
        if (!chosen.empty()) isOutdated = false;
    }
    void ComeBack()
    {
        if (dice.Chance(70)) Meddle();
        // On its return to the front the page is expected to read its data afresh, so a refusal
        // right after that would be wrong.
        QEvent back(QEvent::WindowActivate);
        QApplication::sendEvent(page, &back);
        isOutdated = false;
    }

    void Play(const QString& name, QWidget& shown)
    {
        page = &shown;
        story = {name};
        isWrong = isOutdated = false;
        page->resize(1400, 700);
        ShowOnTop(*page);
        for (int step = 0; step < steps && !isWrong; ++step) {
            const int what = dice.Roll(1, 10);
            // These steps move ticks and the mark on purpose, so nothing is compared after them.
            if (what <= 4) {
                ChooseRows();
                continue;
            }
            // The grid's address and the title of the filter together tell whether the same list
            // is still shown. The old address is only compared, never followed, as that grid may
            // have been deleted.
            const std::pair part(&List(), Part());
            const QStringList ticked = AllTicked();
            const QString current = NameOf(List().Current());
            const bool isArranged = what <= 6;
            isArranged ? Arrange() : what <= 8 ? Act() : ComeBack();
            // A page may bring itself up to date by events that are still waiting.
            QApplication::processEvents();
            for (const QString& row : AllTicked()) Expect(ticked.contains(row), "a tick came to " + row);
            if (part != std::pair(&List(), Part())) {    // Other rows were read.
                Expect(AllTicked().empty(), "another list has begun with ticks");
                continue;
            }
            const QStringList lost = Without(ticked, AllTicked()), rows = NamesOf(Shown().Set()->Rows());
            const bool takesBack = isArranged && qobject_cast<HomePage*>(page);    // Its search begins without ticks.
            for (const QString& row : lost) Expect(takesBack || !rows.contains(row), "the tick has left " + row);
            std::vector<Row> inSight;
            for (int line = 0; line < Shown().Count(); ++line) inSight.push_back(Shown().RowAt(line));
            // The mark may move when the rows were rearranged or when its row is no longer in
            // sight. Otherwise it stays, also when a row above it has been deleted.
            Expect(isArranged || !NamesOf(inSight).contains(current) || NameOf(List().Current()) == current, "the mark has left " + current);
        }
    }

    const int steps = qEnvironmentVariable("STEPS", "30").toInt();
    sample::Dice dice{qEnvironmentVariable("SEED", "1").toUInt()};
    const QRegularExpression wanted{qEnvironmentVariable("LIST")};
    const bool look = (ApplyLook(*qApp), true);
    // Close to the end of the year, so that the passing days lead into the next one: the sixth new
    // day is 1 January 2027. The day is not set back between lists.
    QDate day{2026, 12, 26};
    std::optional<ClockAt> clock{std::in_place, day};
    TestDatabase db{Engine::BuiltIn};
    NoWindows screens;
    Answers answers;
    QWidget* page = nullptr;
    const Entity* record = nullptr;    // of which each row is one
    QString key;
    QStringList taken, story;
    bool isOutdated = false;    // Others have changed something since the list was read.
    bool isWrong = false;
};

TEST_F(RandomLists, ActionsTakeWhatTheScreenShowsAsChosen)
{
    sample::FillSampleBook(*db, 30);
    AddMainScreens(screens);
    // Stands for the dialog: it notes which record was opened, and often others change the current
    // row in that very moment.
    screens.edit = [this](const QVariant& opened) {
        taken << opened.toString();
        if (dice.Chance(70)) Change(List().Current());
    };
    const std::vector<const Entity*> entities = screens.Entities();
    for (const Entity* entity : entities) {
        if (entity->list.sql.isEmpty() || !entity->name.contains(wanted)) continue;
        // The buttons are replaced in a copy, so that the entity itself keeps its own. The copy is
        // declared before the page and outlives it.
        Entity copy = *entity;
        copy.list.buttons = {{.caption = "Use one", .press = [this](Row row, Screens&) { taken = NamesOf({row}); }},
                             {.caption = "Use all", .pressAll = [this](const ChosenRows& chosen, Screens&) { taken = NamesOf(chosen.rows); }}};
        record = entity;
        key = KeyOf(*entity);
        Register page(*db, copy, screens);
        Play(entity->name, page);
    }
    for (HomeList& list : HomeLists()) {
        if (list.key.isEmpty() || !list.name.contains(wanted)) continue;
        // Copied, because the list itself is moved away before the name is used for the last time.
        const QString name = list.name;
        // Where a list names several keys, the first one says which record a row stands for. Some
        // entity must have it as its key, since the search result is used without a check.
        key = list.key.section(',', 0, 0);
        record = *std::ranges::find_if(entities, [this](const Entity* one) { return one->HasRecord() && KeyOf(*one) == key; });
        list.actions = [this](const QString&) {
            return std::vector<HomeAction>{
                {.caption = "Use one", .run = [this](Row row, Screens&, const QVariant&) { taken = NamesOf({row}); }},
                {.caption = "Use all", .runAll = [this](const ChosenRows& chosen, Screens&, const QVariant&) { taken = NamesOf(chosen.rows); }}};
        };
        WriteRegValue(name, 30);    // days ahead
        std::vector<HomeList> alone;
        alone.push_back(std::move(list));
        HomePage page(*db, screens, std::move(alone));
        Play(name, page);
    }
}
}
