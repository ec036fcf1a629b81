/*
 * Sends SMS from the registers, the home page and the dialogs of the sample book to a gateway run
 * by the test, and checks the texts that arrive, the questions asked before and what stays in the
 * queue. In SmsButtons, Read fetches the rows of a register or home list, ExpectNoHoles looks at
 * the question before sending and ExpectWhole at the texts after it. Tests that rewrite templates
 * or records for a while put them back at their end, because later steps read the same book. The
 * CompanionWindow tests log in to copies of the database with various versions.
 */
#include "communication/SmsDesk.h"
#include "communication/sms/Figures.h"
#include "communication/sms/Templates.h"
#include "companion/ui/TfrmMain.h"
#include "core/People.h"
#include "fixtures/SampleTest.h"
#include "home/HomeList.h"
#include "platform/data/CheckedSql.h"
#include "platform/data/Show.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/grid/GridCells.h"
#include "platform/forms/register/Register.h"
#include "platform/system/Settings.h"
#include "programs/MainScreens.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Claims.h"
#include "support/Keys.h"
#include "support/Refusal.h"
#include "support/Texts.h"
#include "transactions/deposits/PremiumDeposit.h"
#include <QLabel>
#include <QTest>
#include <QTimer>

using testing::ElementsAre, testing::IsEmpty, testing::Not;

// The SMS buttons of the registers and of the home page, on the sample book.
class SmsButtons : public sample::SampleTest {
protected:
    SmsButtons()
    {
        // Several tests count or list the whole queue, so messages left by an earlier one would be
        // taken for theirs.
        db.Run("delete from SMSQueue");
        AddMainScreens(screens);
    }
    std::vector<Row> Read(const Entity& entity)
    {
        // Offers a value for each parameter that these registers may have; those that the
        // statement doesn't mention are dropped below.
        Values all{{"sprmName", "%"}, {"sprmNo", "%"}, {"today", day}};
        // The length of the word tells the beginning of a range from its end: Start and From have
        // more than three letters and go back 30 years, End and To reach one year ahead.
        for (const QString date : {"Start", "From", "End", "To"}) all.push_back({"dtprm" + date + "Date", day.addYears(date.size() > 3 ? -30 : 1)});
        std::erase_if(all, [&](const auto& value) { return !entity.list.sql.contains(':' + value.first); });
        // Kept as a member, so that the set behind the returned rows lives on. The next Read
        // replaces it, so rows of an earlier one shouldn't be used after that.
        set = std::make_unique<RecordSet>(db, entity.list.sql);
        set->Open(all);
        return set->Rows();
    }
    // Reads a list of the home page as far ahead as it goes.
    std::vector<Row> Read(const HomeList& list)
    {
        HomeChosen chosen;
        // Begins with the starting value of each choice, as the page does. The entry under the
        // list's own name is the number of days to look ahead.
        for (const HomeChoice& choice : list.choices) chosen[choice.kept] = choice.start;
        chosen[list.name] = list.name == "Claim" ? 90 : 300;
        list.read(*(set = list.MakeSet(db)), chosen);
        std::vector<Row> rows = set->Rows();
        // Rows without a mobile can't get a message, so the tests wouldn't learn anything from
        // them.
        std::erase_if(rows, [](Row row) { return !row.Has("Mobile"); });
        return rows;
    }
    // The messages hold no field that was left open.
    void ExpectWhole(const QString& where)
    {
        const QStringList all = server.Delivered();
        // The exchange gives the earlier count and stores the new one: with 3 before and 5 now, 5
        // > 3 passes and 5 is kept for the next call. So at least one message must have arrived
        // since then.
        EXPECT_GT(all.size(), std::exchange(delivered, all.size())) << qPrintable(where + answers.said.join('\n'));
        // A brace in a delivered text would be a field that nobody filled in.
        EXPECT_THAT(all.filter("{"), IsEmpty());
    }

    // Asks for a message to all rows at once, whatever their kinds, and sends none.
    void ExpectNoHoles(const QString& where, const std::function<void()>& send)
    {
        answers.said.clear();
        // The question shows the text and tells of fields without a value; answering no ends the
        // sending with Abort, which is expected here.
        answers.yes = false;
        try {
            send();
        } catch (const Abort&) {
        }
        // Set back at once, since the callers go on to send in earnest.
        answers.yes = true;
        EXPECT_EQ(answers.said.size(), 1) << qPrintable(where);
        EXPECT_THAT(answers.said.filter("cannot be filled in"), IsEmpty()) << qPrintable(where);
    }

    SmsServer server;
    Answers answers;
    ScreenWindows screens;
    std::unique_ptr<RecordSet> set;
    qsizetype delivered = 0;
};
BOTH_ENGINES(SmsButtons);

TEST_P(SmsButtons, EveryRegisterFillsItsShippedTemplate)
{
    for (const char* name : {"Policy", "PremiumDeposit", "InterestPayment", "Quotation"}) {
        const Entity& entity = *screens.Find(name);
        const std::vector<Row> rows = Read(entity);
        ExpectNoHoles(name, [&] { std::ranges::find(entity.list.buttons, "Send Sms...", &entity::Button::caption)->pressAll({rows}, screens); });
        // One row that goes through is enough. Refused ones are passed over, and ExpectWhole fails
        // if none was sent.
        for (const Row& row : rows)
            if (RefusalOf([&] { Press(entity, "Send Sms...", row, screens); }).isEmpty()) break;
        ExpectWhole(name);
    }
}

TEST_P(SmsButtons, EveryListOfTheHomePageFillsItsShippedTemplates)
{
    for (const HomeList& list : CompanionHomeLists()) {
        const std::vector<Row> rows = Read(list);
        ASSERT_THAT(rows, Not(IsEmpty())) << qPrintable(list.name);
        const HomeAction action = SmsAction(list.name);
        // What is offered depends on the row, so the first row is sent once with each template
        // offered for it.
        for (const auto& [name, key] : action.offers(rows[0])) {
            if (list.name != "Wishing" && key != sms::dueSummaryTemplate) ExpectNoHoles(name, [&] { action.runAll({rows}, screens, key); });
            action.runAll({{rows[0]}}, screens, key);
            ExpectWhole(name);
        }
    }
}

// A template may name any column of the list that sends it.
TEST_P(SmsButtons, NoColumnReachesAClientAsACode)
{
    const auto check = [](const QString& list, const std::vector<Row>& rows) {
        // By column, so a column that fails in many rows is reported once, with the last text
        // found.
        std::map<QString, QString> internal;
        for (const Row& row : rows) {
            const NamedValues values(row);
            for (int column = 0; column < row.In().columnCount(); ++column) {
                // Each column becomes a template of its own: Term is filled in through "{Term}",
                // the same way as in a real message.
                const QString name = row.In().ColumnName(column), text = sms::FillTemplate('{' + name + '}', values);
                // toInt() gives 0 for text that is no number, so a ChequeNo is noted only when it
                // is a number other than zero.
                if (IsInternal(text) || (name == "ChequeNo" && text.toInt())) internal[name] = text;    // how it was paid
                if (name == "Term" && text == "0") internal[name] = text;                               // that of an annuity for life
            }
        }
        EXPECT_THAT(internal, IsEmpty()) << qPrintable(list);
    };
    for (const char* name : {"Policy", "PremiumDeposit", "OtherPremiumDeposit", "InterestPayment", "Quotation"})
        check(name, Read(*screens.Find(name)));
    for (const HomeList& list : CompanionHomeLists()) check(list.name, Read(list));
}

// Whatever the dialog of a template offers: each row of the list that sends it has a value, or the user is asked first.
TEST_P(SmsButtons, EveryFieldThatIsOfferedIsFilledOrAskedAbout)
{
    RecordSet templates(db, "select SMSInternalNo, Message from SMS");
    templates.Open();
    EntityModule dialog(db, *screens.Find("SMS"));
    dialog.FormRefresh();
    const Row form = dialog.Set().Current();
    for (const Row& text : templates.Rows()) {
        // The fields offered depend on the group in the form, so it is set to that of the template
        // before asking.
        form["SMSGroupInternalNo"] =
            db.Value("select SMSGroupInternalNo from SMS where SMSInternalNo = :key", {{"key", text.Value("SMSInternalNo")}});
        QString all;
        // Puts each offered field between angle brackets, as in "name=<{FamilyName}>". In the
        // finished text an empty value then shows as "<>" and an unfilled field as "<{".
        for (const auto& [name, field] : *dialog.Offered(form, "Message")) all += name + "=<" + field.toString().trimmed() + '>';
        if (!all.isEmpty())
            db.Run("update SMS set Message = :text where SMSInternalNo = :key", {{"text", all}, {"key", text.Value("SMSInternalNo")}});
    }
    // Nothing is to be sent: the text is read from the question that is then declined.
    answers.yes = false;
    std::map<QString, int> whole;
    QSet<QString> asked;
    for (const HomeList& list : CompanionHomeLists())
        for (const Row& row : Read(list)) {
            const HomeAction action = SmsAction(list.name);
            answers.said.clear();
            try {
                action.runAll({{row}}, screens, action.offers(row).at(0).second);
            } catch (const Abort&) {
            } catch (const DatabaseError& refusal) {    // such as that the client has died
                continue;
            }
            const QString said = answers.said.join('|');
            // Besides empty and unfilled fields, this finds wordings that stand in for a missing
            // value.
            EXPECT_FALSE(said.contains("<>") || said.contains("<{") || said.contains("Prospective Client") || said.contains("n/a"))
                << qPrintable(said);
            // The question about a missing value begins with the field, so its first word is noted
            // with the list, as in "Wishing {FamilyName}". The casts to void give both branches
            // the same type.
            said.contains("cannot be filled in") ? void(asked << list.name + ' ' + said.section(' ', 0, 0)) : void(++whole[list.name]);
        }
    for (const char* list : {"Due", "Wishing", "Claim"}) EXPECT_GT(whole[list], 0) << list;
    // Asks whether the noted fields are a subset of these three: fewer are fine, another one
    // fails.
    EXPECT_TRUE(QSet<QString>({"Wishing {FamilyName}", "Wishing {ActualBirthDate}", "Claim {MaturityAmount}"}).contains(asked))
        << qPrintable(asked.values().join('|'));
    // The record set still holds the texts as they were read before the updates, so they can be
    // written back from it.
    for (const Row& text : templates.Rows())
        db.Run("update SMS set Message = :text where SMSInternalNo = :key", {{"text", text.Value("Message")}, {"key", text.Value("SMSInternalNo")}});
}

// The same people and days, whichever of the two reminds of them.
TEST_P(SmsButtons, SchedulesRemindOfWhatTheHomePageLists)
{
    const QVariantList dead = KeysIn(db, peopleWhoDied);
    int compared = 0;
    // Thirteen dates over ten years, ten months apart, so that different policies and occasions
    // come into reach.
    for (int months = 0; months <= 120; months += 10) {
        const ClockAt then(day.addMonths(months));
        const QDate today = Today();
        // Holds the home list, the key of the stored statement, the days the list looks ahead, and
        // the first and last day for the statement. Both sides have to reach equally far: from 26
        // December, 45 days lead to 9 February.
        for (const auto& [list, statement, window, from, to] : {std::tuple{PremiumDueList(), 1, 45, today.addDays(-180), today.addDays(45)},
                                                                {LoanInterestList(), 5, 45, today.addDays(-180), today.addDays(45)},
                                                                {WishingList(), 2, 30, today, today.addDays(30)},
                                                                {WishingList(), 3, 30, today, today.addDays(30)},
                                                                {ClaimList(), 4, 90, QDate(today.year(), today.month(), 1), today.addDays(90)}}) {
            HomeChosen chosen;
            for (const HomeChoice& choice : list.choices) chosen[choice.kept] = choice.start;
            chosen[list.name] = window;
            set = list.MakeSet(db);
            list.read(*set, chosen);
            // Narrows the home list down to what the schedules write about: nobody who has died,
            // just policies marked for reminders, maturities among the claims, and birthdays or
            // anniversaries of clients in use.
            const auto isReminded = [&](const Row& row) {
                if (dead.contains(row.Value("MemberInternalNo"))) return false;
                if (statement == 1)
                    return db.Int("select count(*) from PolicyProposal where PolicyNo = :no and SendPremiumDueReminderSMS = 1",
                                  {{"no", row.Value("PolicyNo")}}) > 0;
                if (statement == 4) return row.Text("ClaimType") == "Maturity";
                if (statement == 5) return true;
                return row.Text("LetterType") == (statement == 2 ? "B" : "A") &&
                       db.Int("select count(*) from Client join Member on Member.MemberInternalNo = Client.MemberInternalNo where InUse = 1 and "
                              "Client.MemberInternalNo = :key",
                              {{"key", row.Value("MemberInternalNo")}}) > 0;
            };
            // Wishes are compared by person, the others by policy. In a set, two rows of the same
            // policy count once.
            const char* column = statement == 2 || statement == 3 ? "MemberInternalNo" : "PolicyNo";
            QSet<QString> home, scheduled;
            for (const Row& row : set->Rows())
                if (isReminded(row)) home << row.Text(column);
            const QString sql = db.Value("select SQLStatement from SQLStatement where SQLStatementID = :key", {{"key", statement}}).toString();
            // Gives the stored statement the same range of days and people. The 0 in front keeps
            // the list of the widowed from being empty when there are none.
            CheckedRows listed = RunCheckedSql(
                db, sql, {{"FromDay", from}, {"UptoDay", to}, {"ExecOn", today}, {"Widowed", QVariantList{0} + KeysIn(db, widowedPeople)}});
            for (const NamedValues& row : listed.rows)
                for (const QString& column : listed.columns)
                    EXPECT_FALSE(IsInternal(sms::FillTemplate('{' + column + '}', row))) << statement << ' ' << qPrintable(column);
            // A claim counts as scheduled only if AddMaturityAmount returns true for its row.
            for (NamedValues& row : listed.rows)
                if (!dead.contains(row.Value("MemberInternalNo")) && (statement != 4 || sms::AddMaturityAmount(row))) scheduled << row.Text(column);
            // Differences are taken both ways, so a reminder missing on either side is named in
            // the failure.
            const QStringList onlyHome = (home - scheduled).values(), onlyScheduled = (scheduled - home).values();
            EXPECT_TRUE(onlyHome.isEmpty() && onlyScheduled.isEmpty())
                << statement << qPrintable(today.toString(" yyyy-MM-dd home: ") + onlyHome.join(' ') + " scheduled: " + onlyScheduled.join(' '));
            compared += int(home.size());
        }
    }
    // Two empty lists are equal too; this makes sure that enough was really compared.
    EXPECT_GT(compared, 100);
}

TEST_P(SmsButtons, WhatWaitedForTheGatewayGoesAsLongAsItIsOwed)
{
    for (const HomeList& list : {PremiumDueList(), LoanInterestList()}) {
        const std::vector<Row> rows = Read(list);
        // With this answer the messages aren't delivered and stay in the queue without a SentOn.
        server.OnSend({.status = 404});
        SmsAction(list.name).runAll({rows}, screens, SmsAction(list.name).offers(rows[0]).at(0).second);
        server.AnswerWith(SmsServer::Usual);
        // Equals the number in the question only because the queue was empty before; the messages
        // of the first list have gone out when the second one starts.
        const int waiting = db.Int("select count(*) from SMSQueue where SentOn is null");
        EXPECT_GT(waiting, 0);
        answers.said.clear();
        Press(*screens.Find("SMSHistory"), "Send &Pending SMS", {}, screens, {{"dtprmStartDate", day.addDays(-31)}, {"dtprmEndDate", day}});
        EXPECT_THAT(answers.said,
                    ElementsAre(QString("There are %1 SMS pending. Do you want to send them?").arg(waiting), "Message Sent Successfully"));
    }
}

// Each register writes to two clients while the gateway is away. What the first one was told isn't true any more when it is back.
TEST_P(SmsButtons, WhatARegisterToldGoesAsLongAsItIsTrue)
{
    const char *gone = "It was not sent, since its policy or deposit was deleted, or the cheque came back",
               *outdated = "It was not sent, since its amount or date is out of date";
    // Here meanwhile is the assignment made to the record while the gateway is away, undo is the
    // one that reverts it, and why is the remark expected on the message.
    struct Case {
        QString name, table, key, meanwhile, undo;
        const char* why;
    };
    // Turning the sign cuts the record off from its policy, and the same statement joins them
    // again: 17 becomes -17, then 17. So it serves as both change and undo.
    const QString without = "PolicyPropInternalNo = -PolicyPropInternalNo", withoutOther = "OtherPolicyInternalNo = -OtherPolicyInternalNo";
    for (const Case& c :
         {Case{"PremiumDeposit", "PremiumDeposit", "PremiumDepositInternalNo", "BounceDate = '2026-12-26'", "BounceDate = null", gone},
          Case{"PremiumDeposit", "PremiumDeposit", "PremiumDepositInternalNo", "LateFee = LateFee + 1", "LateFee = LateFee - 1", outdated},
          Case{"OtherPremiumDeposit", "OtherPremiumDeposit", "OtherPremiumDepositInternalNo", withoutOther, withoutOther, gone},
          Case{"InterestPayment", "InterestPayment", "InterestPaymentInternalNo", without, without, gone},
          Case{"Policy", "PolicyProposal", "PolicyPropInternalNo", "Premium = Premium + 1", "Premium = Premium - 1", outdated}}) {
        db.Run("delete from SMSQueue");
        const Entity& entity = *screens.Find(c.name);
        server.OnSend({.status = 404});
        QVariantList told;
        for (const Row& row : Read(entity)) {
            if (told.size() == 2) break;
            // A refused row has queued nothing, so it doesn't count as one of the two.
            if (RefusalOf([&] { Press(entity, "Send Sms...", row, screens); }).isEmpty()) told << row.Value(c.key);
        }
        server.AnswerWith(SmsServer::Usual);
        const auto change = [&](const QString& how) {
            // Touches the record of the first message alone; the second one is there to show that
            // a message which still holds goes out.
            db.Run("update " + c.table + " set " + how + " where " + c.key + " = :told", {{"told", told.value(0)}});
        };
        change(c.meanwhile);
        Press(*screens.Find("SMSHistory"), "Send &Pending SMS", {}, screens, {{"dtprmStartDate", day.addDays(-31)}, {"dtprmEndDate", day}});
        // Undone before the check, so that the next case starts from the book as it was.
        change(c.undo);
        // In the order of queueing: the first message must carry its remark, the second must have
        // been sent.
        EXPECT_EQ(RowsOf(db, "select case when SentOn is not null then 'sent' else Remark end from SMSQueue order by SMSID"),
                  QStringList({c.why, "sent"}))
            << qPrintable(c.name + ' ' + c.meanwhile);
    }
}

TEST_P(SmsButtons, ALatePremiumIsAskedForAsItsDepositTakesIt)
{
    const std::vector<Row> rows = Read(PremiumDueList());
    // Looks for an unpaid premium more than 60 days old that isn't taken by the bank: on 26
    // December, one due by 26 October.
    const auto late = std::ranges::find_if(rows, [](Row row) {
        return row.Text("CompanyShortName") == "LIC" && !row.Bit("ECS") && row.Text("ShortMode") != "E" && row.Date("FUP").addDays(60) < day;
    });
    ASSERT_TRUE(late != rows.end());
    SmsAction("Due").runAll({{*late}}, screens, sms::premiumDueTemplate);
    EntityModule deposit(db, PremiumDeposit());
    deposit.FormRefresh();
    // Choosing the policy lets the deposit form work out its late fee and net amount, which the
    // message must then agree with.
    deposit.Set().Current()["PolicyPropInternalNo"] = late->Value("PolicyPropInternalNo");
    EXPECT_GT(deposit.Set().Current().Amount("LateFee"), 0);
    // The space after the amount belongs to the search: otherwise Rs.120 would also be found in
    // Rs.1205.
    EXPECT_THAT(server.Delivered().join('\n').toStdString(),
                testing::HasSubstr(("Rs." + deposit.Set().Current().Amount("NetAmount").ToText() + ' ').toStdString()));
}

TEST_P(SmsButtons, PremiumsAreAskedOnceAndThosePaidByEcsGetTheirOwnText)
{
    const std::vector<Row> rows = Read(PremiumDueList());
    // Two columns can mark such a policy, so both are looked at.
    const auto byEcs = [](Row row) { return row.Bit("ECS") || row.Text("ShortMode") == "E"; };
    // The plain one isn't due yet, so that its text asks for the bare premium without a late fee.
    const auto ecs = std::ranges::find_if(rows, byEcs),
               plain = std::ranges::find_if(rows, [&](Row row) { return !byEcs(row) && row.Date("FUP") > day; });
    ASSERT_TRUE(ecs != rows.end() && plain != rows.end());
    for (const Row& row : rows) row["Selected"] = true;    // The message goes to those that it is given, whoever else is ticked.
    const QString text =
        QString("Dear %1, premium of Rs.%2 for policy %3 is due on %4. Please pay in time.")
            .arg(plain->Text("MemberName"), plain->Amount("PremiumAmount").ToText(), plain->Text("PolicyNo"), FormatDate(plain->Date("DueDate")));
    // First declined: the gateway mustn't have been called at all, not even for a part of the
    // messages.
    answers.yes = false;
    SmsAction("Due").runAll({{*ecs, *plain}}, screens, sms::premiumDueTemplate);
    EXPECT_THAT(server.Requests(), IsEmpty());
    answers.yes = true;
    answers.said.clear();
    SmsAction("Due").runAll({{*ecs, *plain}}, screens, sms::premiumDueTemplate);
    // Although the ECS row is given first, the text shown is that of the plain one; the count
    // covers both.
    EXPECT_THAT(answers.said, ElementsAre("Following message is being sent \n" + text + "\n2 Record(s) selected\nDo you want to send?",
                                          "Message Sent Successfully"));
    EXPECT_EQ(server.Delivered().size(), 2);
    EXPECT_EQ(server.Delivered().filter(ecs->Text("PolicyNo") + " will be taken from your bank").size(), 1);
    // A row that was sent loses its tick.
    EXPECT_FALSE(plain->Bit("Selected"));
    SmsAction("Due").runAll({{*ecs}}, screens, sms::dueSummaryTemplate);
    // The earlier message is still among those delivered, so the second one makes two.
    EXPECT_EQ(server.Delivered().filter(ecs->Text("PolicyNo") + " will be taken from your bank").size(), 2) << "nor does a summary ask him to pay";

    // Rewritten, the summary has no room for several premiums: each is told by itself.
    const Values key{{"key", sms::dueSummaryTemplate}};
    const QVariant summary = db.Value("select Message from SMS where SMSInternalNo = :key", key);
    db.Run("update SMS set Message = 'Rs.{NetPremium} for {PolicyNo}' where SMSInternalNo = :key", key);
    std::vector<Row> two;
    for (const Row& row : rows) {
        if (byEcs(row) || two.size() == 2) continue;
        two.push_back(row);
        // Both rows get the same mobile, the case in which a summary would otherwise put the
        // premiums into one message.
        two.back()["Mobile"] = "9800000001";
    }
    SmsAction("Due").runAll({two}, screens, sms::dueSummaryTemplate);
    // The delivered entry has the number with 91 in front, then the text, so this finds those that
    // begin with the amount.
    EXPECT_EQ(server.Delivered().filter("919800000001 Rs.").size(), 2);
    db.Run("update SMS set Message = :text where SMSInternalNo = :key", {{"text", summary}, key[0]});
}

TEST_P(SmsButtons, TheDialogTellsHowManyItsFilterLeaves)
{
    EntityDialog dialog(screens, *screens.Find("ImmediateSMS"));
    dialog.FormRefresh();
    ShowOnTop(dialog);
    const Row form = dialog.Module().Set().Current();
    form["list"] = 2;
    form["EnableFilter"] = true;
    Lines& shown = dialog.findChild<GridCells*>()->Shown();
    // The filters lie in the order of the columns, so the place of the column gives the place of
    // its filter. The first row's own name is used, so at least that row should remain.
    auto choice = shown.Chosen();
    for (size_t i = 0; i < choice.filters.size(); ++i)
        if (shown.Columns()[i].column == "Name") choice.filters[i] = shown.RowAt(0).Text("Name");
    shown.Choose(choice);
    // Makes sure that the filter has left somebody out; otherwise the label could show the
    // unfiltered number and still pass.
    ASSERT_GT(dialog.Module().Set("Recipients").Count(), shown.Count());
    EXPECT_EQ(dialog.findChild<QLabel*>("count")->text(), QString("%1 Person(s) selected").arg(shown.Count()));
}

TEST_P(SmsButtons, ANewGroupOfTextsNeedsNoMoreThanItsName)
{
    EntityDialog dialog(screens, *screens.Find("SMS"));
    dialog.FormRefresh();
    ShowOnTop(dialog);
    EnterText("Diwali");
    EnterText("Festivals");
    // The second entry names a group that isn't there. Answering yes must create it without a
    // further question.
    EXPECT_THAT(answers.said, ElementsAre("Record of SMS Group Festivals does not exist. Do You want to create ?"));
    const Row text = dialog.Module().Set().Current();
    EXPECT_GT(text.Int("SMSGroupInternalNo"), 0);
    EXPECT_EQ(db.Value("select Name from SMSGroup where SMSGroupInternalNo = :key", {{"key", text.Value("SMSGroupInternalNo")}}), "Festivals");
    // Taken out again, so that the group isn't there already when the test runs next.
    db.Run("delete from SMSGroup where Name = 'Festivals'");
}

TEST_P(SmsButtons, BirthdayWishesDoNotGoToAnniversaries)
{
    const std::vector<Row> rows = Read(WishingList());
    const auto isBirthday = [](Row row) { return row.Text("Description") == "Birthday"; };
    const Row wedding = *std::ranges::find_if_not(rows, isBirthday);
    const Row birthday = *std::ranges::find_if(rows, isBirthday);
    const HomeAction wish = SmsAction("Wishing");
    // The template is the one offered for the birthday, so the anniversary is left out and a
    // single message arrives.
    wish.runAll({{birthday, wedding}}, screens, wish.offers(birthday).at(0).second);
    EXPECT_TRUE(answers.said[0].startsWith("You are sending birthday sms"));
    EXPECT_EQ(server.Delivered().size(), 1);

    // With 0 both days are today and the question has no remark; with 5 the second falls on
    // 31/12/2026, and the remark names the range of days.
    for (const int ahead : {0, 5}) {
        // Another row than the first, so that two persons are counted.
        const Row next = *std::ranges::find_if(rows, [&](Row row) { return isBirthday(row) && row != birthday; });
        birthday["Date"] = day;
        next["Date"] = day.addDays(ahead);
        answers.said.clear();
        wish.runAll({{birthday, next}}, screens, wish.offers(birthday).at(0).second);
        const QString early = "\nThe SMS goes out today, though the day is still to come (26/12/2026 - 31/12/2026).";
        EXPECT_TRUE(answers.said[0].endsWith("\n2 Person(s) selected" + (ahead ? early : QString()) + "\nDo you want to send this message?"))
            << qPrintable(answers.said[0]);
    }
}

TEST_P(SmsButtons, AWishThatHasWaitedGoesLateOnlyAfterAQuestion)
{
    const std::vector<Row> rows = Read(WishingList());
    const Row birthday = *std::ranges::find_if(rows, [&](Row row) { return row.Text("Description") == "Birthday" && row.Date("Date") == day; });
    const HomeAction wish = SmsAction("Wishing");
    // In the first round the gateway is back on the same day, in the second on the day after.
    for (const int later : {0, 1}) {
        server.OnSend({.status = 404});
        wish.runAll({{birthday}}, screens, wish.offers(birthday).at(0).second);
        server.AnswerWith(SmsServer::Usual);
        answers.said.clear();
        // Lasts until the end of the round, so the next wish is queued under the original date
        // again.
        const ClockAt then(QDateTime(day.addDays(later), QTime(9, 0)));
        Press(*screens.Find("SMSHistory"), "Send &Pending SMS", {}, screens,
              {{"dtprmStartDate", day.addDays(-25)}, {"dtprmEndDate", day.addDays(5)}});
        const QString question = "1 message(s) could not go out on their day, the first on %1. Do you want to send them now?";
        // Compares two truths: the question must come when the wish is a day late, and must not
        // come when it is on time.
        EXPECT_EQ(answers.said.contains(question.arg(FormatDate(day))), later == 1) << qPrintable(answers.said.join('\n'));
    }
}

TEST(CompanionWindow, TakesDatabasesFromVersion2112On)
{
    SmsServer server;
    Answers answers;
    WriteRegValue("ConnectionFile1", "");
    const QString file = DataFolder() + "/Trivenska.db";
    // Versions are compared part by part: as a decimal number 2.99 would be above 2.112, but 99 is
    // less than 112, so it is refused.
    for (const auto& [version, isTaken] : {std::pair{"2.99", false}, {"2.111", false}, {"2.112", true}, {Database::Version, true}}) {
        QFile::remove(file);
        QFile::copy(TestDatabase(Engine::BuiltIn).Place().file, file);
        {
            // The block closes this connection before the window logs in to the same file.
            Database db({.file = file});
            Put(db, "Agency", {{"AgencyName", "Sunil Kulkarni"}});
            db.Run("update Setting set Version = :version", {{"version", version}});
        }
        companion::TfrmMain window(AddCompanionScreens);
        const QString refusal = RefusalOf([&] { window.Login({}, {}); });
        // Compares the first 27 characters of the message; a login that is accepted leaves an
        // empty text.
        EXPECT_EQ(refusal.left(27), isTaken ? "" : "Minium Database Ver 2.112 i") << version;
        // After an accepted login this waits until no timer is left below the database, so that
        // postponed work is done before the window goes.
        EXPECT_TRUE(!isTaken || QTest::qWaitFor([] { return !Db().findChild<QTimer*>(); }));
        // A place in the menu must lead to a tool or a screen, unless it has no name.
        for (const Screens::Place& place : window.AllScreens().Places())
            EXPECT_TRUE(place.name.isEmpty() || window.AllScreens().FindTool(place.name) || window.AllScreens().Find(place.name))
                << qPrintable(place.name);
    }
    // Two of the logins are accepted, yet the warning is given once.
    EXPECT_THAT(answers.said, testing::Contains("Last 12 days left for SMS service to expire").Times(1));

    // Nobody waits for a gateway that takes the call and says nothing.
    sms::SetSetting("ValidityReadDate24x7", "");
    server.Always({.kind = HttpServer::Answer::Hang});
    companion::TfrmMain window(AddCompanionScreens);
    // Started before the login. Had the login waited for the gateway's whole time limit, this half
    // of it would be over by the last check.
    const QDeadlineTimer soon(sms::Gateway::timeLimit / 2);
    window.Login({}, {});
    // The request has to arrive all the same: a login that never asked would be quick as well.
    EXPECT_TRUE(QTest::qWaitFor([&] { return server.Requests().last().contains("CheckValidity"); }));
    EXPECT_FALSE(soon.hasExpired());
}

TEST(CompanionWindow, ABookOfAnEarlierVersionIsToBeUpgradedFirst)
{
    WriteRegValue("ConnectionFile1", "");
    const QString file = DataFolder() + "/Trivenska.db";
    QFile::remove(file);
    QFile::copy(TestDatabase(Engine::BuiltIn).Place().file, file);
    // AnyVersion opens the book whatever version it states. The version set here is above the
    // 2.112 that the companion asks for, so the refusal has to be the one about upgrading.
    for (const QString change : {"alter table Member drop column AssumedBirthDate", "update Setting set Version = 2.132"})
        Database({.file = file}, Database::AnyVersion).Execute(change);
    companion::TfrmMain window(AddCompanionScreens);
    EXPECT_THAT(RefusalOf([&] { window.Login({}, {}); }).toStdString(), testing::HasSubstr("Please start the program Trivenska Upgrade"));
}

TEST_P(SmsButtons, NobodyIsThankedForAChequeThatCameBackOrWrittenToAfterHisDeath)
{
    const Entity& entity = *screens.Find("PremiumDeposit");
    RecordSet deposits(db, entity.list.sql);
    // Adds the column that holds the ticks of the register, which the SMS button reads and clears.
    deposits.AddColumn("Delete", Type::Bit);
    deposits.Open({{"dtprmStartDate", day.addYears(-1)}, {"dtprmEndDate", day}});
    const QVariantList dead = KeysIn(db, peopleWhoDied);
    std::vector<Row> chosen;    // of three clients
    // Takes the first three that nothing speaks against: with a mobile, a cheque that didn't come
    // back, a living client, and each of another client.
    for (const Row& row : deposits.Rows())
        if (chosen.size() < 3 && row.Has("Mobile") && !row.Has("BounceDate") && !dead.contains(row.Value("MemberInternalNo")) &&
            std::ranges::none_of(chosen, [&](Row other) { return other.Int("MemberInternalNo") == row.Int("MemberInternalNo"); }))
            chosen.push_back(row);
    // These are references to the three rows, so a change made through them shows in chosen as
    // well.
    const auto& [paid, returned, died] = std::tie(chosen.at(0), chosen.at(1), chosen.at(2));
    // Changes the row in memory and not the book, whereas the claim below is written to the
    // database.
    returned["BounceDate"] = day;
    PutClaim(db, 900'001, db.Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", died.Value("PolicyNo")}}), "DT", day,
             died.Value("MemberInternalNo"));
    for (const Row& row : chosen) row["Delete"] = true;

    // Notes the ticks at the moment of the question, because they may be cleared once the message
    // has gone. The rows have to be set before the first question comes.
    struct : Answers {
        bool Yes(const QString& question) override
        {
            for (const Row& row : *chosen) ticks << row.Bit("Delete");
            return Answers::Yes(question);
        }
        const std::vector<Row>* chosen;
        QList<bool> ticks;
    } user;
    user.chosen = &chosen;
    const auto send = [&](const std::vector<Row>& rows) {
        const auto button = std::ranges::find(entity.list.buttons, "Send Sms...", &entity::Button::caption);
        return RefusalOf([&] { button->pressAll({rows}, screens); });
    };
    EXPECT_EQ(send(chosen), "");
    EXPECT_TRUE(user.said.value(0).contains("\n1 Record(s) left out, since the client has died\n1 Record(s) left out, since the cheque came back\n"))
        << qPrintable(user.said.join('\n'));
    EXPECT_EQ(user.ticks, QList<bool>({true, true, true})) << "while he is asked, he sees whom he has chosen";
    EXPECT_EQ(server.Delivered().size(), 1);
    EXPECT_TRUE(server.Delivered().join("").contains(paid.Text("PolicyNo")));
    EXPECT_FALSE(paid.Bit("Delete"));
    // Alone, there is nobody left to write to, so the reason comes as a refusal instead of a line
    // in the question.
    EXPECT_EQ(send({died}), "1 Record(s) left out, since the client has died");
    EXPECT_EQ(send({returned}), "1 Record(s) left out, since the cheque came back");

    const QVariant thanks = db.Value("select Message from SMS where SMSGroupInternalNo = 14");
    // A text that names {BounceDate} is meant for returned cheques, so the row refused just before
    // is now accepted.
    db.Run("update SMS set Message = 'Your cheque came back on {BounceDate}' where SMSGroupInternalNo = 14");
    EXPECT_EQ(send({returned}), "");
    EXPECT_TRUE(server.Delivered().last().contains("Your cheque came back on 26/12/2026"));
    db.Run("update SMS set Message = :text where SMSGroupInternalNo = 14", {{"text", thanks}});
    // Left in the book, the claim would make this client count as dead in later tests.
    db.Run("delete from Maturity where MaturityInternalNo = 900001");
}

TEST_P(SmsButtons, APromotionFallsBackOnAPhoneThatIsAMobile)
{
    const Entity& entity = *screens.Find("Quotation");
    RecordSet rows(db, entity.list.sql);
    rows.Open({{"sprmName", "%"}});
    const Row row = rows.At(0);
    const auto send = [&] { return RefusalOf([&] { Press(entity, "Promotional SMS...", row, screens); }); };
    // Seven digits are no mobile number, so with this in the three columns nothing can be sent.
    for (const char* column : {"Mobile", "Phone1", "Phone2"}) row[column] = "2345678";
    EXPECT_EQ(send(), "SMS cannot be send. Mobile no not found.");
    row["Phone1"] = "0253 2314276";
    // A field may hold several numbers: the first one that is a mobile is taken, after the
    // landline in Phone1 was passed over.
    row["Phone2"] = "9800000002 / 9800000003";
    EXPECT_EQ(send(), "");
    EXPECT_THAT(server.Delivered().filter("919800000002 "), testing::SizeIs(1));
    const Row other = rows.At(1);    // who has a mobile, and a telephone at home with as many digits
    other["Mobile"] = "9800000004";
    other["Phone2"] = "0253 2314276";
    const auto button = std::ranges::find(entity.list.buttons, "Promotional SMS...", &entity::Button::caption);
    EXPECT_EQ(RefusalOf([&] { button->pressAll({{row, other}}, screens); }), "");
    EXPECT_THAT(server.Delivered().filter("919800000004 "), testing::SizeIs(1));
    // With no template in use the button must refuse and say so. This comes last, as the sends
    // above need one.
    db.Run("update SMS set InUse = 0");
    EXPECT_TRUE(send().startsWith("Presentation SMS not defined"));
}
