/*
 * Checks how fund prices get into InsurancePlanNAV and out again: by the entry of a day, by
 * download from a server, and through the register with its list and chart. The fixture begins
 * with four prices of plan 802 on the first three days of December 2026 and sets the clock to the
 * 26th. After each step Stored() turns the whole table into one line of text, so a price that was
 * lost, moved or changed by mistake shows up next to those that were meant. Questions and messages
 * to the user go through answers.
 */
#include "presentations/funds/FundValues.h"
#include "plans/units/FundPrice.h"
#include "platform/entity/Declined.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/chart/ChartView.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Today.h"
#include "presentations/ui/TfrmNAV.h"
#include "support/HttpServer.h"
#include "support/Keys.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include <QAbstractButton>
#include <QCalendarWidget>
#include <QListWidget>
#include <QTabWidget>

using namespace funds;

class FundValues : public DatabaseTest {
protected:
    FundValues()
    {
        db->Run("delete from InsurancePlanNAV");
        for (const auto& [fund, day, nav] : {std::tuple{1, 1, 11.5}, {2, 1, 21.25}, {1, 2, 11.75}, {1, 3, 12.0}})
            Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", fund}, {"Date", Day(day)}, {"NAV", nav}});
    }
    static QDate Day(int day) { return {2026, 12, day}; }
    // The row is passed by value, yet what is written here reaches the record set: a Row refers to
    // its record and doesn't copy it.
    static void Enter(Row value, int fund, double nav)
    {
        value["PlanInternalNo"] = 802;
        value["FundInternalNo"] = fund;
        value["NAV"] = Money(nav);
    }
    // Day, fund and price of each value.
    QString Stored()
    {
        RecordSet rows(*db, "select * from InsurancePlanNAV order by Date, FundInternalNo");
        rows.Open();
        QStringList texts;
        for (const Row& row : rows.Rows())
            texts << QString("%1/%2=%3").arg(row.Date("Date").day()).arg(row.Int("FundInternalNo")).arg(row.Amount("NAV").ToText());
        return texts.join(' ');
    }
    // What the constructor stores, in the form of Stored(): 1/2=21.25 is fund 2 on the 1st.
    const QString atFirst = "1/1=11.5 1/2=21.25 2/1=11.75 3/1=12";
    ClockAt today{Day(26)};
    Answers answers;
};
BOTH_ENGINES(FundValues);

TEST_P(FundValues, NoPriceOfADayStillToComeIsTaken)
{
    EntityModule entry(*db, DayEntry());
    entry.FormRefresh();
    entry.Set().Current()["Date"] = Day(27);
    EXPECT_EQ(RefusalOf([&] { entry.FormSave(); }), "Please enter a date which is less than or equal to current date");
    // Put goes round the form and its check, so the look-up itself has to leave out the price of
    // the 27th. Its first row must be the 12 of the 3rd and not 99.
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 1}, {"Date", Day(27)}, {"NAV", 99}});
    plans::ForgetTariff();
    EXPECT_EQ(plans::Rows<plans::tariff::InsurancePlanNAV>(802, 1).front().NAV, 12);
    // Drops the cached prices, so that they don't reach the next test.
    plans::ForgetTariff();
}

TEST_P(FundValues, ADownloadReplacesItsRangeAndNothingElse)
{
    // The lines differ in their ends and in the form of the date. The third, of the 3rd with the
    // day written first, lies outside the range asked for, and the last names an unknown plan.
    HttpServer server({.body = "802\t1\t2026-12-01 00:00:00\t13.1234\r\n802\t2\tDec 02, 2026\t22\n802\t1\t03/12/2026\t99\n9999\t1\t2026-12-01\t5\n"});
    EntityModule dialog(*db, DownloadDialog(*db));
    dialog.FormRefresh();
    const Row row = dialog.Set().Current();
    // The range suggested begins on the day after the latest stored price, the 3rd, and ends on
    // the day before today, the 26th.
    EXPECT_EQ(row.Date("from"), Day(4));
    EXPECT_EQ(row.Date("to"), Day(25));
    row["host"] = server.Host();
    row["to"] = Day(2);
    EXPECT_EQ(RefusalOf([&] { dialog.FormSave(); }), "From Date must be less than or equal to To Date");
    row["from"] = Day(1);
    dialog.FormSave();
    EXPECT_EQ(server.Requests(), QStringList{"/nav.aspx?StartDate=01/12/2026&EndDate=02/12/2026"});
    // The old prices 1/2 and 2/1 are gone although the server sent nothing in their place, because
    // the whole range is replaced. The 3rd lies outside it and keeps its 12.
    EXPECT_EQ(Stored(), "1/1=13.1234 2/2=22 3/1=12");
    // Only the unknown plan is counted; the line outside the range isn't.
    EXPECT_EQ(answers.said, QStringList{"Data Downloaded Successfully\nValues of unknown plans or funds were left out: 1"});
}

TEST_P(FundValues, AnEmptyCutOrGarbledAnswerChangesNothing)
{
    const QByteArray good = "802\t1\t2026-12-01\t13.5\n";
    HttpServer server;
    const auto download = [&] { return RefusalOf([&] { Download(*db, server.Host(), {Day(1), Day(3)}); }); };
    // Most bodies begin with a good line, which mustn't be stored either: one bad line spoils the
    // whole answer. The price of 2 without a line end may be the beginning of 22.5, so it can't be
    // believed. The last body needs its length of 4 because it begins with a zero byte.
    for (const QByteArray& body : {QByteArray(), QByteArray("\r\n"), QByteArray("<html>Moved</html>\n"), good + "802\t2\t2026-12-01\t2",
                                   good + "802\t2\t2026-13-01\t22\n", good + "802\t2\t2026-12-01\t-4\n", good + "802\t2\t2026-12-01\n", good + good,
                                   QByteArray("802\t1\t2025-12-01\t13.5\n"), good + QByteArray("\0\xff\xfe\n", 4)}) {
        server.Always({.body = body});
        EXPECT_EQ(download(), "No fund values received") << body.constData();
    }
    using Answer = HttpServer::Answer;
    // The lines sent here are well formed, so only the status or the broken connection can show
    // that the answer is no good.
    for (const Answer& answer : {Answer{good + "802\t2\t2026-12-01\t22.5\n", 200, Answer::Cut}, Answer{good, 500}, Answer{good, 200, Answer::Drop}}) {
        server.Always(answer);
        EXPECT_FALSE(download().isEmpty());
    }
    EXPECT_FALSE(RefusalOf([&] { Download(*db, HttpServer::DeadHost(), {Day(1), Day(3)}); }).isEmpty());
    EXPECT_EQ(Stored(), atFirst);
}

TEST_P(FundValues, ADaysValuesAreOpenedByItsDateAndMoveWithIt)
{
    EntityModule entry(*db, DayEntry());
    entry.FormRefresh();
    RecordSet& values = entry.Set("values");
    OpenDay(entry, Day(1));
    ASSERT_EQ(values.Count(), 2);
    values.At(0)["NAV"] = Money(11.6);
    entry.Set().Current()["Date"] = Day(9);

    // First a line without a price, then one with the plan and fund of a line that is already
    // there. Each has its own refusal, and neither may store anything.
    const Row twice = values.Add();
    twice["PlanInternalNo"] = 802;
    twice["FundInternalNo"] = 2;
    EXPECT_EQ(RefusalOf([&] { entry.FormSave(); }), "Each line needs a plan, a fund and a NAV above 0");
    twice["NAV"] = Money(1);
    EXPECT_EQ(RefusalOf([&] { entry.FormSave(); }), "A fund of a plan can have only one NAV a day");
    values.Remove(twice);

    // Changes the price behind the open form, as a second user would. When the old price is back
    // the save goes through, so the form compares values and not merely whether someone has
    // written.
    const auto otherDesk = [&](double nav) { db->Run("update InsurancePlanNAV set NAV = :nav where FundInternalNo = 2", {{"nav", nav}}); };
    otherDesk(30);
    EXPECT_TRUE(RefusalOf([&] { entry.FormSave(); }).startsWith("Another user"));
    otherDesk(21.25);
    entry.FormSave();
    EXPECT_EQ(Stored(), "2/1=11.75 3/1=12 9/1=11.6 9/2=21.25");

    entry.FormRefresh();
    EXPECT_EQ(entry.Set().Current().Date("Date"), Day(9)) << "the next values may be of the same day";
    ASSERT_EQ(values.Count(), 2) << "it shows what it has, so that no price is replaced unseen";
    EXPECT_FALSE(entry.Changed());
    values.At(1)["NAV"] = Money(22);
    Enter(values.Add(), 3, 31);
    entry.FormSave();
    EXPECT_EQ(Stored(), "2/1=11.75 3/1=12 9/1=11.6 9/2=22 9/3=31");

    entry.FormRefresh();
    OpenDay(entry, Day(2));
    // The day opened is the 2nd, and on its way to the 8th the date passes the 3rd, which has a
    // price of its own. Only the 11.75 of the 2nd may move; the 12 must stay where it is.
    for (const int day : {3, 8}) entry.Set().Current()["Date"] = Day(day);
    entry.FormSave();
    EXPECT_EQ(Stored(), "3/1=12 8/1=11.75 9/1=11.6 9/2=22 9/3=31") << "the 3rd came up by a slip";
}

TEST_P(FundValues, NoPriceOfTheDayJustSavedIsReplacedUnseen)
{
    EntityModule entry(*db, DayEntry());
    RecordSet& values = entry.Set("values");
    entry.FormRefresh();
    entry.Set().Current()["Date"] = Day(9);
    Enter(values.Add(), 1, 13);
    entry.FormSave();

    // The form comes back with the day just saved and its price, so a second line for fund 1 is
    // refused as a double instead of replacing 13 by 14.
    entry.FormRefresh();
    Enter(values.Add(), 1, 14);
    EXPECT_EQ(RefusalOf([&] { entry.FormSave(); }), "A fund of a plan can have only one NAV a day");

    entry.FormRefresh();
    entry.Set().Current()["Date"] = Day(10);
    EXPECT_EQ(values.Count(), 0) << "another day begins without them";
    Enter(values.Add(), 2, 23);
    // Going back to a day that has prices brings those up and drops the line entered for the 10th.
    entry.Set().Current()["Date"] = Day(9);
    entry.FormSave();
    EXPECT_EQ(Stored(), atFirst + " 9/1=13") << "the new line was discarded, and did not get into that of the 9th";
}

TEST_P(FundValues, ADateTypedWrongTakesNoValuesAlong)
{
    const QString before = Stored();
    EntityModule entry(*db, DayEntry());
    entry.FormRefresh();
    entry.Set().Current()["Date"] = Day(1);
    ASSERT_EQ(entry.Set("values").Count(), 2) << "the latest ones may serve as a pattern";
    entry.Set().Current()["Date"] = Day(9);
    entry.FormSave();
    // Here the day was reached by changing the date and not by OpenDay, so its prices must stay on
    // the 1st. Copies on the 9th are allowed and sort behind the others, hence the comparison of
    // the beginning only.
    EXPECT_TRUE(Stored().startsWith(before)) << qPrintable(Stored());
}

TEST_P(FundValues, ValuesOfAnotherDayReplaceEnteredOnesOnlyIfTheUserWants)
{
    answers.yes = false;
    EntityModule entry(*db, DayEntry());
    entry.FormRefresh();
    Enter(entry.Set("values").Add(), 1, 13);
    // The 1st has prices that would push out the line just entered. The user says no, so the
    // change of date is given up and the line is kept; the 9th is empty and needs no question.
    EXPECT_THROW(entry.Set().Current()["Date"] = Day(1), Declined);
    entry.Set().Current()["Date"] = Day(9);
    entry.FormSave();
    EXPECT_EQ(Stored(), atFirst + " 9/1=13");

    entry.FormRefresh();
    OpenDay(entry, Day(3));
    entry.Set("values").At(0)["NAV"] = Money(14);
    // The same for a stored price that was changed: it survives the no and then moves from the 3rd
    // to the 10th with its new value of 14.
    EXPECT_THROW(entry.Set().Current()["Date"] = Day(1), Declined);
    entry.Set().Current()["Date"] = Day(10);
    entry.FormSave();
    EXPECT_EQ(Stored(), "1/1=11.5 1/2=21.25 2/1=11.75 9/1=13 10/1=14");
}

TEST_P(FundValues, TheRegisterListsDrawsAndDeletesWholeDays)
{
    ApplyLook(*qApp);
    ScreenWindows screens;
    TfrmNAV window(*db, screens);
    window.resize(1280, 640);
    window.show();
    window.activateWindow();
    QApplication::processEvents();
    const auto listed = [&] { return window.findChild<Grid*>()->Shown().Rows().size(); };
    EXPECT_EQ(listed(), 4u);
    window.findChild<Grid*>()->TickAll(true);
    window.Reload();
    EXPECT_EQ(window.findChild<Grid*>()->Ticked().size(), 4u) << "ticks outlast a change of one of the values";
    window.findChild<Grid*>()->TickAll(false);
    window.findChild<QCalendarWidget*>()->setSelectedDate(Day(1));
    EXPECT_EQ(listed(), 2u);

    // Has to be set up before the tab is changed, because that opens the window to choose from.
    // The first S is pressed with nothing chosen and brings the message checked below; the second
    // follows the choice of all plans.
    InNextWindow([] {
        PressButton(Qt::Key_S);
        for (QAbstractButton* button : TopWindow()->findChildren<QAbstractButton*>())
            if (button->text() == "Select All Plans") button->click();
        PressButton(Qt::Key_S);
    });
    auto* tabs = window.findChild<QTabWidget*>();
    tabs->setCurrentIndex(1);
    QApplication::processEvents();
    EXPECT_EQ(answers.said, QStringList{"Select plan & fund to view the graph"});
    const Chart& chart = window.findChild<ChartView*>()->Shown();
    EXPECT_EQ(chart.title, "NAV between 'Dec 01, 2026'  and 'Dec 31, 2026'\n(Total 2 Series)");
    // Three groups for the three days with prices, and two series for the two funds.
    EXPECT_EQ(chart.groups.size(), 3u);
    window.findChild<QListWidget*>()->item(1)->setCheckState(Qt::Unchecked);
    // The chart is held by reference, so it shows the change without being fetched again. The
    // series is hidden, not removed, and the title counts only those to be seen.
    EXPECT_TRUE(chart.title.endsWith("(Total 1 Series)") && chart.series[1].hidden);

    window.findChild<QCalendarWidget*>()->showPreviousYear();
    EXPECT_EQ(answers.said.last(), "NAV rates are not available from 01/12/2025 To 31/12/2025. Graph can not be generated.");

    tabs->setCurrentIndex(0);
    window.findChild<QCalendarWidget*>()->showNextYear();
    window.activateWindow();
    QApplication::processEvents();
    PressButton(Qt::Key_D);
    EXPECT_EQ(answers.said.last(), "Deleting this record will delete all the records of date 01/12/2026. Do you still want to continue ?");
    // Both funds of the 1st are deleted together, and the chart loses that day too, although its
    // tab isn't the one in front.
    EXPECT_EQ(Stored(), "2/1=11.75 3/1=12");
    EXPECT_EQ(chart.groups.size(), 2u);
}
