/*
 * Sells one client policies whose mode changes in a conversion, leaves premiums from before it
 * open, and checks who is asked for them: the client himself, his bank or his employer. The same
 * debt is read back by four roads, which have to agree: his letter, the reminder report, the
 * premium list of the home page and a scheduled SMS. The fixture fills the book with one agency,
 * family and client, and its helpers boil the output of each road down to short strings. Told()
 * gathers the queued messages for the last two roads.
 */
#include "communication/SmsDesk.h"
#include "communication/sms/ListSms.h"
#include "communication/sms/Templates.h"
#include "companion/Posting.h"
#include "companion/Schedule.h"
#include "home/HomeList.h"
#include "ledger/Book.h"
#include "ledger/Schedule.h"
#include "platform/print/Pages.h"
#include "reports/Settings.h"
#include "reports/premiums/Reports.h"
#include "support/Answers.h"
#include "support/Cells.h"

// A conversion was entered while premiums before it are open. Who paid those may not pay any more. Today is 26 December 2026.
class WhoPays : public LedgerTest {
protected:
    WhoPays()
    {
        TodayIs({2026, 12, 26});
        Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "S. V. Kulkarni"}});
        Put(*db, "Address", {{"AddressInternalNo", 1}, {"Cellular", "9800000001"}});
        Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Asha"}, {"AddressInternalNo", 1}});
        Put(*db, "Client", {{"MemberInternalNo", 1}, {"OfficeAddressInternalNo", 1}, {"PermanentAddressInternalNo", 1}, {"CommunicateAt", "R"}});
        db->Run("update Member set FamilyInternalNo = 1");
    }
    // The lines of his letter, and whom it says to pay.
    static QString Letter()
    {
        const print::Report report = reports::MemberReminder(1);
        const print::Block& letter = report.body.at(0);
        QStringList lines;
        // The columns are read side by side, so each needs as many cells as there are policy
        // numbers. left(5) keeps day and month, and a line reads like "ECS(M) 20/10 8,150".
        for (int line = 0; line < Printed(letter, "PolicyNo").size(); ++line)
            lines << Printed(letter, "Md")[line] + ' ' + Printed(letter, "Due Date")[line].left(5) + ' ' + Printed(letter, "Due Amount")[line];
        QString text;
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(report));
        for (const print::Item& item : pages.pages.at(0).items) text += item.text + ' ';
        // Two phrases can stand in one letter, when a part is his own and the bank collects the
        // rest. The result then ends in "cheque, bank", in the order of this list.
        for (const auto& [words, who] : {std::pair{"send your Cheque", "cheque"}, {"your bank account", "bank"}, {"your salary", "employer"}})
            if (text.contains(words)) lines << who;
        return lines.join(", ");
    }
    // What the letters of the report ask for, each sum once. Both periods leave out premiums that are owed all the same.
    static QString Owed(const char* order, bool two, const char* mode)
    {
        QStringList sums;
        // The later period starts after the premiums of August to November, so a report that went
        // strictly by its period would lose them.
        for (const QDate month : {D("1.9.2026"), D("1.12.2026")}) {
            const Values chosen{{"agencies", "1"}, {"from", month}, {"to", D("31.12.2026")}, {"order", order}, {"two", two}, {"modes", mode}};
            for (const print::Block& letter : Make(reports::PremiumReminder(), chosen).body)
                for (const QString& sum : Printed(letter, "Due Amount") + Printed(letter, "Total Due"))
                    if (!sum.isEmpty() && !sums.contains(sum)) sums << sum;
        }
        return sums.join(' ');
    }
    QStringList Told(const std::function<void()>& send)
    {
        // Whatever an earlier sending left in the queue would be counted among the new texts.
        db->Run("delete from SMSQueue");
        send();
        QStringList texts;
        // Keeps the core of a message: its opening ends at "premium of " or "): ", its tail starts
        // at ". Please". A full stop alone would not do as a mark, since "Rs.8150" has one too.
        for (QString text : RowsOf(*db, "select Message from SMSQueue order by SMSID"))
            texts << text.section(text.startsWith("Dear") ? "premium of " : "): ", 1).section(". Please", 0, 0).remove(" for policy 1");
        texts.sort();
        return texts;
    }
    QStringList FromHomePage()
    {
        const HomeList list = PremiumDueList();
        HomeChosen chosen;
        for (const HomeChoice& choice : list.choices) chosen[choice.kept] = choice.start;
        const auto dues = list.MakeSet(*db);
        list.read(*dues, chosen);
        return Told([&] { sms::SendPremiumDue({.rows = dues->Rows()}, sms::premiumDueTemplate, screens); });
    }
    QStringList FromSchedule(int firstDay)
    {
        EntityModule module(*db, companion::SMSSchedule());
        module.FormRefresh();
        const Row schedule = module.Set().Current();
        // The two parameter rows are not added by this method, so they have to be there once these
        // columns are set.
        for (const auto& [column, value] :
             Values{{"Title", "Dues"}, {"Type", "P"}, {"SQLStatementID", 1}, {"SMSInternalNo", 225}, {"DeliveryField", "DueDate"}})
            schedule.Set(column, value);
        // Days counted from today: -67 from 26 December is 20 October, -200 is 9 June and -10 is
        // 16 December.
        module.Set("SMSScheduleSQLParam").At(0)["ParamValue"] = firstDay;
        module.Set("SMSScheduleSQLParam").At(1)["ParamValue"] = 0;
        module.FormSave();
        companion::CreateDueRuns(*db);
        // The highest number picks the newest run, as those of earlier calls are still in the
        // table.
        return Told([&] { companion::QueueRun(*db, db->Int("select max(SMSScheduleDetailID) from SMSScheduleDetail")); });
    }

    SmsServer server;
    Answers answers;
    FormFiller screens;
};
BOTH_ENGINES(WhoPays);

// The bank and the employer collect nothing more once he pays himself. What they have left open is his as well.
TEST_P(WhoPays, EachIsAskedForHisOwnPremiums)
{
    // In the first two cases he pays himself after the conversion, so the whole debt is his: 1,031
    // + 1,024 + 6,095 = 8,150. In the third the bank takes over on 20 November. The August quarter
    // of 3,095 stays his, and the bank takes 2,008 for November and December.
    const struct {
        // before and since are the modes on either side of the conversion, which applies from the
        // date in from; unpaidSince is the first open premium.
        const char *before, *unpaidSince, *since, *from;
        int premium, premiumSince;
        QString letter, byBank, own;
        QStringList listed;    // by a schedule that begins before all of them
    } cases[] = {{"E",
                  "20.8.2026",
                  "H",
                  "20.10.2026",
                  1'000,
                  6'000,
                  "ECS(M) 20/10 8,150, cheque",
                  "",
                  "Rs.8150 is due on 20/10/2026",
                  {"20/8/26-Rs.1031, 20/9/26-Rs.1024, 20/10/26-Rs.6095"}},
                 {"S",
                  "20.8.2026",
                  "Y",
                  "20.10.2026",
                  1'000,
                  12'000,
                  "SSS 20/10 14,245, cheque",
                  "",
                  "Rs.14245 is due on 20/10/2026",
                  {"Rs.14245 is due on 20/10/2026"}},
                 {"Q",
                  "20.8.2026",
                  "E",
                  "20.11.2026",
                  3'000,
                  1'000,
                  "Qly 20/08 3,095, ECS(M) 20/12 2,008, cheque, bank",
                  "Rs.2008 will be taken from your bank account on 28/12/2026",
                  "Rs.3095 is due on 20/08/2026",
                  {"Rs.2008 will be taken from your bank account on 28/12/2026", "Rs.3095 is due on 20/08/2026"}}};
    for (const auto& c : cases) {
        const int policy =
            Policy(c.before, D("20.8.2020"), 20, c.premium, D(c.unpaidSince),
                   {{"PlanInternalNo", 814}, {"AgencyInternalNo", 1}, {"SendPremiumDueReminderSMS", true}, {"ECS", ledger::IsCollected(c.before)}});
        Convert(policy, D(c.from), {{"Mode", c.since}, {"Premium", c.premiumSince}});
        // byBank stands first because Told() sorts, and "Rs.2008" comes before "Rs.3095". An empty
        // text stands for no message and is taken out, since a null QString equals an empty one.
        QStringList all{c.byBank, c.own};
        all.removeAll({});
        EXPECT_EQ(Letter(), c.letter);
        // One choice of order and mode is the measure for the others. It must not be empty, or
        // reports that ask for nothing would agree.
        const QString owed = Owed("H", false, c.since);
        EXPECT_NE(owed, "");
        for (const char* mode : {c.before, c.since})
            for (const char* order : {"F", "H"})
                for (const bool two : {false, true}) EXPECT_EQ(Owed(order, two, mode), owed) << mode << order << two;
        EXPECT_EQ(FromHomePage(), all);
        EXPECT_EQ(FromSchedule(-200), c.listed);
        // The quarter of 20 August lies before the list, so in the third case just the bank's
        // message is left. In the first, 8,150 still comes whole, dated 20 October.
        EXPECT_EQ(FromSchedule(-67), QStringList(c.byBank.isEmpty() ? c.own : c.byBank)) << "The list begins on 20 October.";
        // The next case has the same client, whose letter would otherwise list this policy too.
        db->Run("delete from PremiumDue");
        db->Run("delete from PolicyProposal");
    }
}

TEST_P(WhoPays, ALapsedPolicyIsRemindedOfWhatTheEmployerWouldHavePaid)
{
    const int policy = Policy("Q", D("20.8.2024"), 20, 3'000, D("20.2.2026"),
                              {{"PlanInternalNo", 814}, {"AgencyInternalNo", 1}, {"SendPremiumDueReminderSMS", true}});
    // 3,000 fell due on 20 February and 20 May, then 1,000 a month from 20 August to 20 December:
    // 6,000 + 5,000, and 486 of late fee make 11,486.
    Convert(policy, D("20.8.2026"), {{"Mode", "S"}, {"Premium", 1'000}});
    // The conversion neither moves the first unpaid premium nor revives the policy.
    EXPECT_EQ(Standing(policy), "20.2.2026 L");
    EXPECT_EQ(FromSchedule(-10), QStringList("Rs.11486 is due on 20/12/2026")) << "Two quarters, five months and the late fee.";
}
