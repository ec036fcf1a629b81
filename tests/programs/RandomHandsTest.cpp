/*
 * Starts the main window over a fresh book, lists the windows that can be reached from it and lets
 * a seeded generator act in each. Visit drives this with a chain of short timers: each calls Act,
 * which finds the window in front and hands it to the mouse, the keys or the look-only helper,
 * even while an earlier action waits in a dialog. Whims answers the program's questions by chance.
 * When the actions are used up, Escape must lead out of whatever is still open. At the end the
 * ledger is posted once more, which must change nothing.
 */
#include "fixtures/SampleBook.h"
#include "ledger/Ledger.h"
#include "platform/data/Schema.h"
#include "platform/data/ServerResult.h"
#include "platform/forms/dialogs/ProgressWindow.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "platform/system/Try.h"
#include "programs/MainScreens.h"
#include "shell/TfrmMain.h"
#include "support/Cells.h"
#include "support/Keys.h"
#include "support/Relay.h"
#include "support/TestDatabase.h"
#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QDir>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QScreen>
#include <QTabBar>
#include <QThread>
#include <random>

// Random keys and clicks through every window of the sample book. No fault may come of it, and the ledger must stay in step.
// A run takes minutes and is never quite the same, so it is not part of ./test:
//     HANDS=200 SEED=7 ./test RandomHands     200 actions in each window; SCREEN=Loan keeps to some, TONGUE=MAR speaks Marathi
// With PICTURES it leaves a picture of each window as it opens, and of each page behind its tabs; HANDS may then be missing.
// DESK=1024x768 is another screen than 1280x720.
// FAMILIES=1 takes a nearly empty book, FAMILIES=0 one that holds only its agency, as a new user sees it.
namespace {
class RandomHands : public testing::Test {
protected:
    // Plays the user who answers questions. Its dice start from the library's default seed, so
    // SEED varies the actions but not this series of numbers.
    struct Whims : Answers {
        bool Yes(const QString& question) override
        {
            EXPECT_FALSE(onlyLooks && question.contains("Changes were made")) << "Nobody has changed anything";
            return !question.contains("exit") && dice() % 3;
        }
        // While the server is slow, the program's own window waits for it: it lets events through, and others come back to the front after it.
        bool ShowProgress(const QString& text, int percent, bool cancellable) override
        {
            if (!text.startsWith("The server")) return true;
            if (!waiting) waiting = new ProgressWindow(QApplication::activeWindow());
            // Show can end the wait by itself. Otherwise dice() % 50 is 0 in about one call of
            // fifty, and the false gives the wait up.
            return waiting->Show(text, percent, cancellable) && dice() % 50;
        }
        void EndProgress() override
        {
            if (!waiting) return;
            QWidget* below = waiting->parentWidget();
            delete waiting;
            if (below) QApplication::setActiveWindow(below);
        }
        // Belongs to the window that was active when the wait began and is deleted along with it.
        // The pointer then turns null, so the next call makes a new one and EndProgress has
        // nothing to do.
        QPointer<ProgressWindow> waiting;
        std::minstd_rand dice;
        bool onlyLooks = false;
    };

    void SetUp() override
    {
        // One test takes the pictures, so that they all show the same book.
        if (QString(testing::UnitTest::GetInstance()->current_test_info()->name()) != "OnTheBuiltInDatabase") qunsetenv("PICTURES");
        if (!actions && qEnvironmentVariableIsEmpty("PICTURES")) GTEST_SKIP() << "HANDS is not set";
        qputenv("PATH", "/nowhere");    // No mail program or viewer starts.
        QDir::setCurrent(DataFolder());
        WriteRegValue("LastVersionUsed", Database::Version);
    }

    // A number from 0 to count - 1. The count is a divisor and must not be 0, so empty lists have
    // to be ruled out before the call.
    int Below(qsizetype count) { return int(dice() % size_t(count)); }

    // A point of a control that takes clicks, if the window has any.
    std::pair<QWidget*, QPoint> Aim(QWidget& window)
    {
        std::vector<QWidget*> targets;
        // The children include dialogs that have this window as their parent, so the target may
        // lie in another window than the one asked for. The point is therefore in the coordinates
        // of target->window(), and clicks must be sent there.
        for (QWidget* w : window.findChildren<QWidget*>()) {
            const auto* area = qobject_cast<QAbstractScrollArea*>(w->parentWidget());
            const bool takesClicks =
                qobject_cast<QAbstractButton*>(w) || qobject_cast<QLineEdit*>(w) || qobject_cast<QTabBar*>(w) || (area && area->viewport() == w);
            const bool isInTopBar = w->window() == &main && w->mapTo(&main, QPoint()).y() < 44;
            if (takesClicks && !isInTopBar && w->isEnabled() && !w->visibleRegion().isEmpty()) targets.push_back(w);
        }
        if (targets.empty()) return {};
        QWidget* target = targets[size_t(Below(qsizetype(targets.size())))];
        // Only the part in sight counts, as a control may be half scrolled away. Of a tall one the
        // upper 150 pixels are used: if its top is at 200 in the window, y falls between 200 and
        // 349.
        const QRect seen = target->visibleRegion().boundingRect();
        return {target, target->mapTo(target->window(), seen.topLeft() + QPoint(Below(seen.width()), Below(std::min(seen.height(), 150))))};
    }

    void UseMouse(QWidget& window)
    {
        const auto [target, at] = Aim(window);
        if (!target) return;
        const QPointer<QWindow> handle = target->window()->windowHandle();
        switch (Below(20)) {
        case 0: return QTest::mouseClick(handle, Qt::MiddleButton, {}, at);
        case 1: return QTest::mouseClick(handle, Qt::RightButton, {}, at);
        case 2:
        case 3: return QTest::mouseDClick(handle, Qt::LeftButton, {}, at);
        case 4:
            QTest::mouseDClick(handle, Qt::LeftButton, {}, at);
            if (handle) QTest::mouseClick(handle, Qt::LeftButton, {}, at);    // the third click at once
            return;
        case 5:
        case 6: return Wheel(*target, at);
        case 7: return Drag(window, handle, at);
        case 8: return DropFromOutside(*target, at);
        default: return QTest::mouseClick(handle, Qt::LeftButton, Below(8) ? Qt::NoModifier : Below(2) ? Qt::ControlModifier : Qt::ShiftModifier, at);
        }
    }

    void Wheel(QWidget& target, const QPoint& at)
    {
        // The point comes in window coordinates, but the event goes straight to the control and
        // needs its own. 120 is one notch of an ordinary wheel. One turn in four is made with
        // Control held.
        const QPoint inside = target.mapFrom(target.window(), at), turn(0, Below(2) ? 120 : -120);
        QWheelEvent wheel(inside, target.mapToGlobal(inside), {}, turn, Qt::NoButton, Below(4) ? Qt::NoModifier : Qt::ControlModifier,
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(&target, &wheel);
    }

    // A text that is dragged holds the program until the button is let go.
    void Drag(QWidget& window, const QPointer<QWindow>& handle, const QPoint& from)
    {
        const auto [target, to] = Aim(window);
        QTest::mousePress(handle, Qt::LeftButton, {}, from);
        // The release must be planned before the first move: a move that starts a text drag does
        // not return until the button goes up, and only a timer can still do that. If the window
        // has gone meanwhile, the main window gets the release, so that the button does not stay
        // down.
        QTimer::singleShot(1, &main,
                           [this, handle, to = to] { QTest::mouseRelease(handle ? handle.data() : main.windowHandle(), Qt::LeftButton, {}, to); });
        // The first step of 12 pixels exceeds Qt's default distance of 10 for the start of a drag;
        // the others go half way and to the end.
        for (const QPoint& step : {from + QPoint(12, 0), (from + to) / 2, to})
            if (handle) QTest::mouseMove(handle, step);
    }

    void DropFromOutside(QWidget& target, const QPoint& at)
    {
        QMimeData data;
        Below(2) ? data.setText("Anil\tRao\n1,500") : data.setUrls({QUrl::fromLocalFile("/nowhere/Anil.jpg")});
        const QPoint inside = target.mapFrom(target.window(), at);
        QDragEnterEvent enter(inside, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&target, &enter);
        if (!enter.isAccepted()) return;
        QDropEvent drop(inside, Qt::CopyAction, &data, Qt::LeftButton, {});
        QApplication::sendEvent(&target, &drop);
    }

    void UseKeys(const QPointer<QWindow>& handle)
    {
        static const Qt::Key usual[]{Qt::Key_Return, Qt::Key_Return, Qt::Key_Tab,   Qt::Key_Backtab, Qt::Key_Down, Qt::Key_Down,
                                     Qt::Key_Up,     Qt::Key_Space,  Qt::Key_Right, Qt::Key_Delete,  Qt::Key_F4};
        static const Qt::Key others[]{Qt::Key_Left,  Qt::Key_Right,  Qt::Key_Up,       Qt::Key_Down,   Qt::Key_Home,     Qt::Key_End,
                                      Qt::Key_Enter, Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Insert, Qt::Key_Delete,   Qt::Key_Backspace,
                                      Qt::Key_Space, Qt::Key_Tab,    Qt::Key_Plus,     Qt::Key_Minus,  Qt::Key_Asterisk, Qt::Key_Slash,
                                      Qt::Key_Comma, Qt::Key_Period, Qt::Key_Clear,    Qt::Key_Back,   Qt::Key_Select};
        static const Qt::KeyboardModifiers with[]{
            {}, Qt::KeypadModifier, Qt::ShiftModifier, Qt::ControlModifier, Qt::ControlModifier | Qt::ShiftModifier, Qt::AltModifier};
        static const char ofEditing[]{'a', 'c', 'v', 'v', 'x', 'y', 'z', 'z', 'z'};
        const auto held = [&](Qt::Key key) {
            // What a keyboard sends for a key held down: one true press, nineteen repeats, one
            // release. Return may close the window at any of them, hence the check before each.
            for (int i = 0; i < 20 && handle; ++i) QTest::simulateEvent(handle, true, key, {}, key == Qt::Key_Return ? "\r" : QString(), i > 0);
            if (handle) QTest::simulateEvent(handle, false, key, {}, {}, false);
        };
        switch (Below(12)) {
        case 0:
        case 1:
        case 2: return QTest::keyClick(handle, others[Below(std::size(others))], with[Below(std::size(with))]);
        case 3: return QTest::keyClick(handle, ofEditing[Below(std::size(ofEditing))], Qt::ControlModifier);
        case 4: return QTest::keyClick(handle, Qt::Key(Qt::Key_F1 + Below(12)));
        case 5: return held(usual[Below(std::size(usual))]);
        case 6:
            if (QWidget* focused = QApplication::focusWidget()) {
                const QPoint at = focused->rect().center();
                // A menu may run its own event loop inside sendEvent. The timers of Visit go on
                // there and deal with it.
                QContextMenuEvent menu(QContextMenuEvent::Keyboard, at, focused->mapToGlobal(at));
                QApplication::sendEvent(focused, &menu);
            }
            return;
        default: return QTest::keyClick(handle, usual[Below(std::size(usual))]);
        }
    }

    // What changes nothing, whatever it is done to.
    void Look(QWidget& window)
    {
        static const Qt::Key keys[]{Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Backtab, Qt::Key_Home, Qt::Key_End, Qt::Key_Insert, Qt::Key_F2, Qt::Key_F5};
        if (QApplication::activePopupWidget()) return void(window.close());
        const auto [target, at] = Aim(window);
        if (!target || target->window() != &window) return;    // A list is open, where any click would choose.
        const QPointer<QWindow> handle = target->window()->windowHandle();
        // Rolls 2 to 4 are for line edits: 2 clicks once, 3 adds a double click, 4 yet another
        // click. On other controls these rolls press a key instead, as a left click on a button
        // might change something. Rolls from 5 on always press a key.
        const int what = Below(8);
        if (what == 0) return Wheel(*target, at);
        if (what == 1) return QTest::mouseClick(handle, Qt::RightButton, {}, at);
        if (what > 4 || !qobject_cast<QLineEdit*>(target))
            return QTest::keyClick(window.windowHandle(), keys[Below(std::size(keys))], Below(4) ? Qt::NoModifier : Qt::ControlModifier);
        QTest::mouseClick(handle, Qt::LeftButton, {}, at);
        if (what > 2 && handle) QTest::mouseDClick(handle, Qt::LeftButton, {}, at);
        if (what > 3 && handle) QTest::mouseClick(handle, Qt::LeftButton, {}, at);
    }

    void Act()
    {
        static const QStringList texts{"0",      "1",       "5",          "20", "814", "-3", "100000", "99999999999",
                                       "1/1/20", "29/2/24", "31/12/9999", "a",  "S",   "9",  "'%_",    "x y"};
        QWidget* window = QApplication::activePopupWidget() ? QApplication::activePopupWidget() : TopWindow() ? TopWindow() : &main;
        if (window->inherits("QFileDialog") || window->inherits("QPrintDialog")) return void(window->close());
        if (auto* menu = qobject_cast<QMenu*>(window)) {
            const QList<QAction*> entries = menu->actions();
            // An empty menu must be ruled out before Below is called. One menu in three is closed
            // without a choice, and every one when the hands only look.
            QAction* entry = whims.onlyLooks || entries.isEmpty() || Below(3) == 0 ? nullptr : entries[Below(entries.size())];
            // Closed before the entry is triggered, because the entry may open a dialog, and the
            // menu would still be the active popup above it.
            menu->close();
            return entry && entry->isEnabled() && !entry->menu() ? entry->trigger() : void();
        }
        window->activateWindow();
        if (whims.onlyLooks) return Look(*window);
        const QPointer<QWindow> handle = window->windowHandle();
        if (const int what = Below(10); what < 4) {
            UseMouse(*window);
        } else if (what < 6) {
            for (const QChar c : texts[Below(texts.size())] + '\r')
                if (handle) c == '\r' ? QTest::keyClick(handle, Qt::Key_Return) : QTest::keyClick(handle, c.toLatin1());
        } else {
            UseKeys(handle);
        }
    }

    static void KeepPictures(QWidget& window, const QString& name)
    {
        if (qEnvironmentVariableIsEmpty("PICTURES")) return;
        for (RegisterFilter* letters : window.findChildren<RegisterFilter*>()) letters->ChooseAll();    // Few names begin with A.
        QApplication::sendPostedEvents();
        KeepPicture(window, name);
        // From the last page down to the first, so that the actions that follow begin on the first
        // page. Index 0 gets no picture here, and index 2 of "dialog Loan" becomes "dialog Loan
        // 3".
        for (QTabBar* tabs : window.findChildren<QTabBar*>())
            for (int i = tabs->count() - 1; i >= 0 && tabs->isVisible(); --i) {
                if (!tabs->isTabVisible(i) || tabs->count() == 1) continue;
                tabs->setCurrentIndex(i);
                QApplication::sendPostedEvents();
                if (i) KeepPicture(window, name + ' ' + QString::number(i + 1));
            }
    }

    // Opens a window and acts in it. Each action is started by a timer, since the one before may be waiting in a dialog.
    void Visit(const QString& name, const std::function<void()>& open)
    {
        if (!name.contains(QRegularExpression(qEnvironmentVariable("SCREEN")))) return;
        SCOPED_TRACE(qPrintable(name));
        qInfo().noquote() << "In" << name;
        int done = 0, busyAt = 0;    // An action is under way at this depth of event loops; the next one comes only in a deeper one.
        QPointer<QWidget> leaving;
        int escapes = 0;
        QEventLoop loop;
        const auto run = [&](const std::function<void()>& action) {
            // Say the loop runs at level 1, so busyAt is 1 during an action. A dialog's exec
            // raises the level to 2, and next may act there; processEvents leaves it at 1, and
            // next holds back. The former value returns with the action, also for an action inside
            // another.
            const QScopedValueRollback busy(busyAt, QThread::currentThread()->loopLevel());
            action();
        };
        // Plans its own successor before it acts, since the action may not return for a long time.
        // The timers belong to the loop and end with it, so none can reach these local variables
        // later.
        std::function<void()> next = [&] {
            QWidget* top = QApplication::activePopupWidget() ? QApplication::activePopupWidget() : QApplication::activeModalWidget();
            // The end needs enough actions, no window in the way and no action under way. It
            // returns before another timer is planned, which ends the chain. With HANDS missing,
            // the first round still takes the pictures and raises done from 0 to 1; the loop can
            // quit only after that.
            if (done && done >= actions && !top && !busyAt) return loop.quit();
            QTimer::singleShot(1, &loop, next);
            if (QThread::currentThread()->loopLevel() <= busyAt) return;
            if (!done) KeepPictures(top ? *top : main, QString(name).replace('/', ' '));
            if (done++ < actions) return run([this] { Act(); });
            if (!top) return;
            if (top != leaving) leaving = top, escapes = 0;
            if (++escapes <= mostEscapes) return run([top] { QTest::keyClick(top->windowHandle(), Qt::Key_Escape); });
            ADD_FAILURE() << "There is no way out of " << top->metaObject()->className() << ' ' << qPrintable(top->windowTitle());
            KeepPicture(*top, "no way out");
            auto* dialog = qobject_cast<QDialog*>(top);
            // Called by its full name, QDialog::done passes over any version of the dialog's own,
            // so that a dialog that refuses to close goes all the same and the run can continue.
            dialog ? dialog->QDialog::done(QDialog::Rejected) : void(top->close());
        };
        QTimer::singleShot(0, &loop, [&] {
            // Planned before the window opens, since a modal one keeps open() from returning. The
            // 50 ms give it time to appear.
            QTimer::singleShot(50, &loop, next);
            run(open);
        });
        loop.exec();
        Try([this] { main.AllScreens().Show("Home"); });    // The server may be away.
    }

    static QVariant FirstRecord(const Entity& entity)
    {
        // Null means that there is no record to open, also when the list turns out empty or lacks
        // the key column; VisitAll then leaves that window out.
        if (!entity.HasRecord() || entity.pages.empty() || entity.list.sql.isEmpty()) return {};
        RecordSet list(Db(), entity.list.sql);
        list.Open(RegisterFilter(entity.list).WideOpen());
        const QString key = Schema::Get().Find(entity.MainTable()->name)->Keys()[0]->name;
        return list.Count() && list.At(0).Has(key) ? list.At(0).Value(key) : QVariant();
    }

    // All windows and record keys are gathered before the first visit. Earlier actions may have
    // deleted a record by the time its window's turn comes, and the program must bear that too.
    void VisitAll(const std::function<void()>& halfWay = [] {})
    {
        main.Start();
        main.showNormal();
        main.resize(main.screen()->size());
        Screens& screens = main.AllScreens();
        std::vector<std::pair<QString, std::function<void()>>> windows{{"HomePage", [] {}}};
        const QStringList leaving{"Exit", "ConnectionFile", "Restore", "User"};
        for (const Screens::Place& place : screens.Places())
            if (!place.name.isEmpty() && !leaving.contains(place.name) && !place.name.startsWith("Language") && !place.menu.startsWith("Edit"))
                windows.push_back({place.name, [&] { screens.Show(place.name); }});
        for (const Entity* entity : screens.Entities()) {
            if (entity->report) windows.push_back({"report " + entity->name, [&, entity] { screens.ShowReport(entity->name); }});
            if (entity->HasRecord() && !entity->pages.empty())
                windows.push_back({"dialog " + entity->name, [&, entity] { screens.Open(entity->name); }});
            if (const QVariant key = FirstRecord(*entity); !key.isNull())
                windows.push_back({"record " + entity->name, [&, entity, key] { screens.Open(entity->name, key); }});
        }
        for (size_t i = 0; i < windows.size(); ++i) {
            // With 9 windows this comes before the fifth, index 4, even if SCREEN keeps that one
            // from being visited.
            if (i == windows.size() / 2) halfWay();
            Visit(windows[i].first, windows[i].second);
        }
    }

    // Posts everything again for every policy and other policy. If the windows have left the
    // ledger complete, there is nothing to add or correct, and the cells before and after are
    // equal.
    static void ExpectLedgerInStep(Database& db)
    {
        const auto keys = [&](const char* sql) { return db.Column<ledger::Keys>(sql); };
        const QStringList before = AllCells(db, {"IdGenerator"});
        const ledger::Keys policies = keys("select PolicyPropInternalNo from PolicyProposal");
        ledger::spPostPremiumDue(db, policies);
        ledger::PostLoans(db, policies);
        ledger::PostOtherPremiums(db, keys("select OtherPolicyInternalNo from OtherPolicy"));
        EXPECT_EQ(Difference(before, AllCells(db, {"IdGenerator"})), "");
    }

    void VisitBuiltIn(int withFamilies)
    {
        const QString file = DataFolder() + "/Trivenska.db";
        QFile::remove(file);
        {
            // The book lives only in this block, so that it is done with the file before the
            // visits begin.
            Database book({.file = file});
            // Without an agency the program asks for one before anything else.
            if (withFamilies)
                sample::FillSampleBook(book, withFamilies);
            else
                Put(book, "Agency", {{"AgencyInternalNo", book.GetNextId("Agency")}, {"AgencyName", "Sunil Kulkarni"}});
        }
        VisitAll();
        ExpectLedgerInStep(Db());
    }

    void OnServer(const std::function<void(Relay&)>& visit)
    {
        if (Engines().back() != Engine::Server) GTEST_SKIP() << "there is no server";
        TestDatabase book(Engine::Server);
        sample::FillSampleBook(*book, 30);
        // The test gives up its own connection, and the settings below name the relay's place
        // instead of the server's. The program's questions thus go through the relay, which the
        // tests can stop or slow down.
        book.Close();
        {
            Relay relay(book.Place());
            WriteIniString("office.ini", "General", "ServerName", relay.Place().server);
            WriteIniString("office.ini", "General", "DatabaseName", relay.Place().name);
            WriteIniString("office.ini", "General", "OSAuthentic", "True");
            WriteRegValue("ConnectionFile1", DataFolder() + "/office.ini");
            visit(relay);
        }
        // The relay has gone with its block. The ledger is checked on the server directly, so an
        // outage at the end of the visits does not matter.
        book.Open();
        ExpectLedgerInStep(*book);
    }

    static constexpr int mostEscapes = 30;    // A window may ask whether to save, and be told Yes again and again.
    const int actions = qEnvironmentVariableIntValue("HANDS");
    // This generator turns a seed of 0 into 1, so SEED=0 and SEED=1 would give the same run;
    // adding one keeps them apart. Without SEED it starts from 1.
    std::minstd_rand dice{unsigned(qEnvironmentVariableIntValue("SEED") + 1)};
    Whims whims;
    const int families = qEnvironmentVariableIsSet("FAMILIES") ? qEnvironmentVariableIntValue("FAMILIES") : 30;
    // Must stay declared above main, because members are built in the order of their declaration.
    const bool dressed = (ApplyLook(*qApp), SetLanguage(qEnvironmentVariable("TONGUE")), true);    // Before the window is made.
    TfrmMain main{AddMainScreens};
};

TEST_F(RandomHands, OnTheBuiltInDatabase) { VisitBuiltIn(families); }

TEST_F(RandomHands, OnAnEmptyBook) { VisitBuiltIn(0); }

TEST_F(RandomHands, ThatOnlyLook)
{
    // Set before the visits begin: Act then turns to Look and chooses nothing in menus, and Yes
    // fails when asked about changes.
    whims.onlyLooks = true;
    VisitBuiltIn(families);
}

TEST_F(RandomHands, OnAServerThatStopsHalfWay)
{
    OnServer([this](Relay& relay) {
        // From the middle on, the server comes and goes every two seconds.
        QTimer outages;
        // Each tick stops the server or brings it back, also while a dialog is open, since its
        // event loop runs timers too. The first outage comes two seconds after the middle.
        QObject::connect(&outages, &QTimer::timeout, [&] { relay.down = !relay.down; });
        VisitAll([&] { outages.start(2'000); });
    });
}

// The window that waits for the server may open at any question, and some waits are given up.
TEST_F(RandomHands, OnASlowServer)
{
    // The value is shared by the whole process, so it is put back when the test ends.
    const QScopedValueRollback patience(ServerResult::patience, 0);
    OnServer([this](Relay& relay) {
        relay.rests = 10;
        VisitAll();
    });
}
}
