/*
 * Enters policies in many states and checks that lists, letters, messages, forms and calendars
 * agree on what is owed for each. The helpers reduce a place to an Owed per policy number, or to
 * one Owed for a policy that is asked for. The expected figures come from the stored open premiums
 * and from the fee in the deposit form. Since the places work with the current day, the clock has
 * to be set before they are asked. Two of the tests gather differences in a shared map and report
 * them at the end, grouped by place and state; the others check directly.
 */
#include "communication/SmsDesk.h"
#include "communication/sms/Figures.h"
#include "communication/sms/ListSms.h"
#include "communication/sms/Templates.h"
#include "figures/PolicyStates.h"
#include "home/HomeList.h"
#include "presentations/family/CashFlow.h"
#include "reports/commission/Reports.h"
#include "reports/premiums/Reports.h"
#include "support/Claims.h"
#include "support/Refusal.h"
#include "transactions/deposits/OtherPremiumDeposit.h"

namespace {

// What a place asks a client for on a policy; nothing where it leaves the policy out.
struct Owed {
    // Both stay at zero in a default Owed, which therefore stands for a policy that a place leaves
    // out.
    Money total, fee;
    QDate since, last;    // The first and the last premium that the total counts. A place may not tell the last.
};
using OwedByPolicy = std::map<QString, Owed>;    // by policy number

}

// Adds to the fixture one reader for each place and the comparison between them. Lists are read
// once for all policies, and the places that take a single policy are asked one by one.
class WhatIsOwed : public PolicyStates {
protected:
    WhatIsOwed()
    {
        // Every address gets a mobile number, so that no message is held back for want of one.
        db->Run("update Address set Cellular = '9822000001'");
        // The bars let Told cut the figures out of the finished text by position. A change in the
        // order of these fields has to be made in Told as well.
        db->Run("update SMS set Message = '|{NetPremium}|{LateFee}|{FUP}|{DueDate}|', AddSignature = 0 where SMSInternalNo in (225, 234)");
    }

    // ---- places that list what is owed on a day

    // The columns are the number, the total, the fee and the first unpaid premium.
    static OwedByPolicy Listed(const print::Report& report, const QStringList& captions)
    {
        OwedByPolicy owed;
        for (const print::Sheet* sheet : TablesIn(report.body))
            for (const auto& row : sheet->rows) {
                QVariantList values;
                // Columns are found by caption and not by position, so a report may reorder them.
                // A caption that is missing gives an index one past the last column, hence each
                // one passed in must exist in every table of the report.
                for (const QString& caption : captions)
                    values
                        << row.at(size_t(std::ranges::find(sheet->columns, caption, &print::Sheet::Column::caption) - sheet->columns.begin())).value;
                // A policy that appears in several rows keeps the figures of the last one. The
                // last premium stays empty here, and Compare skips an empty date.
                owed[values[0].toString()] = {values[1].value<Money>(), values[2].value<Money>(), values[3].toDate(), {}};
            }
        return owed;
    }
    static constexpr auto everyMode = "Y,H,Q,M,P,S,E";
    // The upper end is the current day, so the clock must stand at the day in question before this
    // is called.
    static Values EveryDue(const char* order)
    {
        return {{"order", order}, {"from", QDate(2000, 1, 1)}, {"to", Today()}, {"statuses", ""}, {"modes", everyMode}, {"fiveYears", false}};
    }
    static OwedByPolicy InDueList()
    {
        return Listed(Make(reports::PremiumDue(), EveryDue("P")), {"Policy No", "Due Amount", "Late Fee", "FUP Date"});
    }
    // The messages that go out from that list, here in the order of due dates.
    static OwedByPolicy InMessagesOfDueList()
    {
        OwedByPolicy owed;
        for (const QVariant& holder : Make(reports::PremiumDue(), EveryDue("D")).recipients()) {
            const NamedValues due(holder.toMap());
            // These recipients give the date of the last premium counted and not of the first, so
            // it goes into the fourth field and the third stays empty.
            owed[due.Text("PolicyNo")] = {due.Amount("NetAmount"), due.Amount("LateFee"), {}, due.Date("DueDate")};
        }
        return owed;
    }
    static OwedByPolicy InOutstandingList()
    {
        return Listed(Make(reports::PremiumOutstanding(), {{"order", "P"}, {"from", QDate(2000, 1, 1)}, {"modes", everyMode}}),
                      {"Policy No", "Due Amount", "Late Fee", "FUP Date"});
    }
    static OwedByPolicy InLetters()
    {
        // The letters are asked for with every status that the tests deal with, ended policies
        // included. Whether those are left out is then up to the report and not to this choice.
        return Listed(Make(reports::PremiumReminder(), {{"from", QDate(2000, 1, 1)},
                                                        {"to", Today()},
                                                        {"statuses", "I,L,R,E,F,M,C,S"},
                                                        {"modes", everyMode},
                                                        {"agencies", "1"},
                                                        {"fiveYears", false}}),
                      {"PolicyNo", "Total Due", "Late Fee", "Unpaid Since"});
    }
    static HomeChosen Chosen()
    {
        HomeChosen chosen;
        // Each choice begins with its own default, as on a page that nobody has touched. Due is
        // set after the loop, or its default would overwrite the 45.
        for (const HomeChoice& choice : PremiumDueList().choices) chosen[choice.kept] = choice.start;
        chosen["Due"] = 45;
        return chosen;
    }
    // The home page leaves out what has been unpaid for long.
    static OwedByPolicy InMessages()
    {
        const HomeList list = PremiumDueList();
        const auto set = list.MakeSet(Db());
        list.read(*set, Chosen());
        Answers answers;
        // The question that shows the message is answered with no. Its text is kept in said all
        // the same, and that is where the figures are read from.
        answers.yes = false;
        FormFiller screens;
        OwedByPolicy owed;
        for (const Row& row : set->Rows()) {
            SmsAction("Due").runAll({{row}}, screens, sms::premiumDueTemplate);
            // The text has to be taken right after each row's action, while it is still the last
            // one said.
            owed[row.Text("PolicyNo")] = Told(answers.said.last());
        }
        return owed;
    }
    static Owed Told(const QString& message)
    {
        // The message begins with a bar, so part 0 is what stands before it and the figures are
        // parts 1 to 4. For '|2,050.00|50.00|01/04/2024|01/07/2024|' the total is part 1 and the
        // last due date part 4. A text that is no date gives an invalid QDate, which Compare
        // passes over.
        const auto date = [&](int part) { return QDate::fromString(message.section('|', part, part), "dd/MM/yyyy"); };
        return {places::Read(message.section('|', 1, 1)), places::Read(message.section('|', 2, 2)), date(3), date(4)};
    }
    static OwedByPolicy InScheduledMessages()
    {
        // The query is the one stored in the database, so the test follows whatever the scheduled
        // job would select. Its window reaches from seven days ago up to today.
        RecordSet list(Db(), Db().Value("select SQLStatement from SQLStatement where SQLStatementID = 1").toString());
        list.Open({{"FromDay", Today().addYears(-7)}, {"UptoDay", Today()}, {"ExecOn", Today()}});
        OwedByPolicy owed;
        for (const Row& row : list.Rows()) {
            NamedValues due(row);
            // A row without premium figures is left out of the result, and the comparison then
            // takes it as asking for nothing.
            if (!sms::AddPremiumFigures(due)) continue;
            owed[due.Text("PolicyNo")] = {due.Amount("NetPremium"), due.Amount("LateFee"), due.Date("FUP"), due.Date("DueDate")};
        }
        return owed;
    }

    // ---- places that are asked for one policy

    static Owed InDeposit(int policy)
    {
        EntityModule deposit(Db(), PremiumDeposit());
        deposit.FormRefresh();
        const Row d = deposit.Set().Current();
        // Entering the policy makes the form fill in the amounts and the date, which are read
        // straight from the same row. Nothing is saved here, so the question can be repeated on
        // any day without changing the policy.
        d["PolicyPropInternalNo"] = policy;
        return {d.Amount("NetAmount"), d.Amount("LateFee"), d.Date("FUP"), {}};
    }
    static Owed InRevivalLetter(int policy)
    {
        const print::Report letter = Make(reports::PolicyRevival(), {{"record", policy}});
        // Each amount is the first text that follows its caption in the letter. The letter's dates
        // are not read, so only the total and the interest are compared, the interest in place of
        // the fee.
        const auto amount = [&](const QString& caption) { return places::Read(After(letter.body, caption).value(0)); };
        return {amount("Total Amount For Revival:"), amount("Interest Payable :"), {}, {}};
    }
    static Owed InCalculator(int policy)
    {
        calculator::Calculator pages(Db());
        pages.Refresh();
        pages.ShowPolicy(policy);
        // The page is looked up by its name, so the order of the calculator's pages does not
        // matter.
        const Row page = pages.Module(pages.IndexOf("tsLateFee")).Set().Current();
        return {page.Amount("TotalDue"), page.Amount("LateFee"), page.Date("FUP"), {}};
    }

    // Total and fee are compared in every case. The dates count only if something is owed and the
    // place has told them, so an empty date is not a difference. All differences of one policy go
    // into a single entry.
    void Compare(const PolicyInState& policy, const QString& place, const Owed& told, const Owed& right)
    {
        QString wrong;
        if (told.total != right.total) wrong += " asks " + told.total.ToText() + ", not " + right.total.ToText();
        if (told.fee != right.fee) wrong += " with a fee of " + told.fee.ToText() + ", not " + right.fee.ToText();
        if (right.total > 0 && told.since.isValid() && told.since != right.since) wrong += " since " + told.since.toString(Qt::ISODate);
        if (right.total > 0 && told.last.isValid() && told.last != right.last) wrong += " up to " + told.last.toString(Qt::ISODate);
        if (!wrong.isEmpty()) Complain(policy, place, wrong);
    }
    void Complain(const PolicyInState& policy, const QString& place, const QString& how)
    {
        // One entry is added for each plan under the same place and state. A fault that runs
        // through all plans is thus reported once, with a count and an example, instead of filling
        // the log.
        faults[place + ", " + policy.state] << QString::number(policy.sale->plan->traits.planNo) + ' ' + how.trimmed();
    }

    std::map<QString, QStringList> faults;
};
BOTH_ENGINES(WhatIsOwed);

// Status, and the number of premiums that lie open up to the day, as patterns.
TEST_P(WhatIsOwed, EachPolicyStandsAsItsStateSays)
{
    // Each pattern is the status letter followed by the number of open premiums, so E4 means
    // status E with four of them. A state that InEveryState enters must have an entry here,
    // because at throws for an unknown key.
    const std::map<QString, QString> expected{{"paying", "I0"},
                                              {"overdue by one premium", "I1"},
                                              {"overdue by four premiums", "E4"},
                                              {"left open by the bank", "I1"},
                                              {"left open by the employer", "I1"},
                                              {"overdue since before its second premium", "R4"},
                                              {"overdue, converted to a longer mode", "R3"},
                                              {"overdue, converted to a shorter mode", "R5"},
                                              {"paid ahead", "I0"},
                                              {"waived since its proposer died", "F0"},
                                              {"to be reduced to a third later", "I0"},
                                              {"reduced to a third, and paid since", "I0"},
                                              {"owing a single premium", "I1"},
                                              {"reduced", "R3"},
                                              {"unpaid for six years", "[LR]7"},
                                              {"unpaid for four years", "[LR]5"},
                                              {"claimed", "C1"},
                                              {"surrendered", "S3"},
                                              {"matured", "M0"},
                                              {"matured after it was reduced", "R[0-9]+"}};
    std::map<QString, int> count;
    for (const PolicyInState& policy : InEveryState()) {
        // The database joins status and count into one text, to be matched against the pattern as
        // a whole. Only premiums not fully adjusted and due by the policy's own day are counted.
        QSqlQuery row = db->Run("select PolicyStatus || (select count(*) from PremiumDue as d where d.PolicyPropInternalNo = p.PolicyPropInternalNo "
                                "and PremiumAmount > AdjustAmount and DueDate <= :today) from PolicyProposal as p where PolicyPropInternalNo = :key",
                                {{"key", policy.key}, {"today", policy.today}});
        ASSERT_TRUE(row.next());
        QString standing = expected.at(policy.state);
        const bool onlyLapses = policy.sale->plan->traits.standing.yearsToPaidUp == plans::Standing::Never;
        // Plans that never become paid up stay in force or lapse. E4 turns into [IL]4 and R[0-9]+
        // into [IL][0-9]+, while I0 is kept because nothing is open. [LR]7 is kept too, as its R
        // is followed by a closing bracket.
        if (onlyLapses) standing.replace(QRegularExpression("[ERI](?=[1-9\\[])"), "[IL]");
        EXPECT_TRUE(QRegularExpression('^' + standing + '$').match(row.value(0).toString()).hasMatch())
            << qPrintable(policy.state + ": " + row.value(0).toString()) << ", plan " << policy.sale->plan->traits.planNo;
        ++count[policy.state];
    }
    // A state that hardly any plan can reach would otherwise pass without having been tested. It
    // must have been entered for at least eleven policies.
    for (const auto& [state, standing] : expected) EXPECT_GT(count[state], 10) << qPrintable(state);
    EXPECT_EQ(db->Int("select count(*) from OtherPolicyPremium where OtherPolicyInternalNo = :key and DueDate <= :today",
                      {{"key", EnterAnotherInsurers().key}, {"today", day}}),
              2);
}

// The premiums are those that lie open, the fee is the deposit's.
TEST_P(WhatIsOwed, IsTheSameInAllPlaces)
{
    // For these states the expected amount is zero even where premiums are still stored as open: a
    // policy unpaid for six years has seven of them, but they can no longer be paid.
    const QStringList oweNothing{"paying",
                                 "paid ahead",
                                 "waived since its proposer died",
                                 "to be reduced to a third later",
                                 "reduced to a third, and paid since",
                                 "unpaid for six years",
                                 "claimed",
                                 "surrendered",
                                 "matured",
                                 "matured after it was reduced"};
    const QStringList hasEnded{"claimed", "surrendered", "matured", "unpaid for six years"};
    // The lists cover all policies at once but depend on the clock. Grouping by day allows each
    // list to be made once per day instead of once per policy.
    std::map<QDate, std::vector<PolicyInState>> byDay;
    for (const PolicyInState& policy : InEveryState()) byDay[policy.today].push_back(policy);
    for (const auto& [today, policies] : byDay) {
        // The clock must be set before the lists below are filled, since they are read at the
        // point of their declaration.
        const ClockAt then(today);
        const std::pair<QString, OwedByPolicy> lists[]{{"Premium Due", InDueList()},
                                                       {"SMS from Premium Due", InMessagesOfDueList()},
                                                       {"Premium Outstanding", InOutstandingList()},
                                                       {"reminder letter", InLetters()},
                                                       {"SMS", InMessages()},
                                                       {"scheduled SMS", InScheduledMessages()}};
        for (const PolicyInState& policy : policies) {
            // The conditions on the premium belong to the join. In the where clause they would
            // drop a policy without open premiums, while now it still gives one row with its
            // number and status.
            QSqlQuery stored =
                db->Run("select PolicyNo, PolicyStatus, sum(PremiumAmount), min(DueDate), max(DueDate) from PolicyProposal as p "
                        "left join PremiumDue as d on d.PolicyPropInternalNo = p.PolicyPropInternalNo and PremiumAmount > AdjustAmount "
                        "and DueDate <= :today where p.PolicyPropInternalNo = :key group by PolicyNo, PolicyStatus",
                        {{"key", policy.key}, {"today", today}});
            stored.next();
            const Owed deposit = InDeposit(policy.key);
            Owed right;
            // After the first five years some funds are paid out two months later.
            const QDate unpaid = Normal(Type::Date, stored.value(3)).toDate();
            // With a first unpaid premium of 10 January the policy counts as paid out from 11
            // March, since two months later must lie before today.
            const bool isPaidOut = policy.sale->plan->traits.unit.frozenGrowth > 0 && unpaid.isValid() && unpaid.addMonths(2) < today;
            if (!oweNothing.contains(policy.state) && !isPaidOut) {
                // With open premiums of 4'000 and a deposit fee of 150 every place has to ask
                // 4'150. The fee comes from the deposit itself, so comparing the deposit with this
                // does not test it; the check below does.
                right = {Normal(Type::Money, stored.value(2)).value<Money>() + deposit.fee, deposit.fee, unpaid,
                         Normal(Type::Date, stored.value(4)).toDate()};
                const bool isFree =
                    policy.state == "owing a single premium" || policy.state.startsWith("left open by") || policy.sale->plan->traits.unitLinked;
                // Complains in both directions: if a policy that should be free of the fee has
                // one, and if another that is overdue has none.
                if (isFree == (deposit.fee > 0)) Complain(policy, "deposit", "has a fee of " + deposit.fee.ToText());
            }
            // Messages tell what the bank takes on its day, and nothing of what the employer pays.
            Owed inMessages = policy.state == "left open by the employer" ? Owed() : right;
            if (policy.state == "left open by the bank") {
                // The deposit is asked as of the day of the debit, two days after the premium of
                // month 86, so that premium is included. The changed clock has to end with this
                // block, because the calculator below is asked on the policy's own day.
                const ClockAt debit(AfterMonths(86).addDays(2));
                inMessages = InDeposit(policy.key);
                // The deposit form does not tell the last premium, so it is filled in here for the
                // comparison.
                inMessages.last = AfterMonths(86);
            }
            Compare(policy, "deposit", deposit, right);
            Compare(policy, "calculator", InCalculator(policy.key), right);
            for (const auto& [place, owed] : lists) {
                const auto told = owed.find(stored.value(0).toString());
                // If the last premium fell due on 1 January 2023, the home page may leave the
                // policy out from 1 July, when more than 180 days have passed. If it lists the
                // policy nevertheless, the figures must still be right.
                const bool isTooOldForHome = place == "SMS" && right.last.isValid() && right.last.addDays(180) < today;
                const Owed& expected = place == "SMS" || place == "scheduled SMS" ? inMessages : right;
                // A policy missing from a list is compared as if the place asked for nothing. That
                // is a fault if something is owed and right if not.
                if (told != owed.end() || !isTooOldForHome) Compare(policy, place, told == owed.end() ? Owed() : told->second, expected);
                const bool isAskedForEnded = place == "Premium Due" && hasEnded.contains(policy.state);    // with the premiums that lay open by then
                // A row with zero amounts would pass the comparison, so being listed at all is
                // checked separately.
                if (told != owed.end() && right.total == 0 && !isAskedForEnded) Complain(policy, place, "lists it, though nothing is owed");
            }
            if (!QString("LRE").contains(stored.value(1).toString())) continue;    // Nobody revives it.
            Owed revival;
            const QString refusal = RefusalOf([&] { revival = InRevivalLetter(policy.key); });
            // A refusal is accepted only if nothing is owed. If something is, revival is still
            // empty and the comparison reports the letter as asking for nothing. A letter that is
            // given must have the right figures in either case.
            if (refusal.isEmpty() || right.total > 0) Compare(policy, "revival letter", revival, right);
        }
    }
    for (const auto& [where, what] : faults) ADD_FAILURE() << qPrintable(where + ": " + QString::number(what.size()) + " plans, such as " + what[0]);
}

// A calendar of the year to come has the premiums that a deposit would take, and no others.
TEST_P(WhatIsOwed, CalendarsExpectWhatCanStillBePaid)
{
    std::map<QDate, std::vector<PolicyInState>> byDay;
    for (const PolicyInState& policy : InEveryState()) byDay[policy.today].push_back(policy);
    int expected = 0, given = 0;
    for (const auto& [today, policies] : byDay) {
        const ClockAt then(today);
        // The year looked at is the financial year that starts on 1 April of the next calendar
        // year. From any day in 2024 it runs from 1 April 2025 to 31 March 2026.
        const QDate from(today.year() + 1, 4, 1), to = from.addYears(1).addDays(-1);
        const auto numbersIn = [](const Entity& report, Values chosen) {
            // The choices are taken by value, so the common ones can be added without touching the
            // caller's. The numbers end up in a set, because a policy with several premiums in the
            // year has several rows.
            chosen.insert(chosen.end(), {{"agencies", "1"}, {"statuses", "I,L,R,E,F,M,C,S"}, {"modes", everyMode}});
            QStringList numbers;
            for (const print::Block& block : Make(report, chosen).body)
                for (const print::Sheet* list : TablesIn({block})) {
                    const auto column = std::ranges::find(list->columns, "Policy No", &print::Sheet::Column::caption) - list->columns.begin();
                    for (const auto& row : list->rows) numbers << row.at(size_t(column)).value.toString();
                }
            return QSet<QString>(numbers.begin(), numbers.end());
        };
        const QSet<QString> calendar = numbersIn(reports::PremiumCalendar(), {{"year", from.year()}, {"financial", true}}),
                            commission = numbersIn(reports::CommissionCalendar(), {{"from", from}, {"to", to}});
        const auto details = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Family, 1}));
        QSet<int> planned;
        // The family's calendar may reach beyond the year, so only dues within it count. The
        // policy's key is kept here, while the two reports are matched by policy number.
        for (const family::PremiumDue& due : family::BuildPremiumDue(details).dues)
            if (due.date >= from && due.date <= to) planned << due.detail->policy.key;

        QVariantList keys;
        for (const PolicyInState& policy : policies) keys << policy.key;
        // Premiums are read up to the end of the year in question and not just up to today, or
        // none of the coming ones would be found.
        const auto unpaid = plans::ReadUnpaidPolicies(keys, to);
        for (const PolicyInState& policy : policies) {
            const plans::UnpaidPolicy& owed = unpaid[policy.key];
            const auto isInYear = [&](const plans::Flow& due) { return due.Date >= from && due.Date <= to; };
            // A premium in the year is not enough: the policy must also not be over today, since a
            // deposit could then no longer take it.
            const bool isExpected = std::ranges::any_of(owed.Dues, isInYear) && !owed.IsOver(today);
            // Despite its name, given counts the policies that the calendars must leave out.
            ++(isExpected ? expected : given);
            const QString number =
                db->Value("select PolicyNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy.key}}).toString();
            if (calendar.contains(number) != isExpected) Complain(policy, "calendar", isExpected ? "lacks it" : "has it");
            if (planned.contains(policy.key) != isExpected) Complain(policy, "family's calendar", isExpected ? "lacks it" : "has it");
            // The commission calendar is checked in one direction only. It may lack a policy whose
            // premium is expected, but must not have one that is not.
            if (commission.contains(number) && !isExpected) Complain(policy, "commission calendar", "has it");
        }
    }
    // Both groups must be large, or a calendar that is always empty or always full could slip
    // through.
    EXPECT_GT(expected, 100);
    EXPECT_GT(given, 100);
    for (const auto& [where, what] : faults) ADD_FAILURE() << qPrintable(where + ": " + QString::number(what.size()) + " plans, such as " + what[0]);
}

// On the day of payment later premiums may still be in their grace, or the last day of a revival be near.
TEST_P(WhatIsOwed, CostsNoMoreUntilTheDayThatIsNamed)
{
    QVariantList keys;
    for (const PolicyInState& policy : InEveryState()) keys << policy.key;
    int named = 0;
    for (const plans::UnpaidPolicy& policy : plans::ReadUnpaidPolicies(keys, day))
        for (const int earlier : {0, 57, 211}) {
            // Each round changes the day of its own copy, so the policy read from the database
            // stays as it was for the next one.
            plans::UnpaidPolicy then = policy;
            then.AsOnDate = day.addDays(-earlier);
            const plans::Arrears owed = plans::GetArrears(then, then.AsOnDate);
            if (!owed.ValidUpto.isValid()) continue;
            ++named;
            // The price is worked out again for the same number of premiums on the last day named.
            // It may be lower than first quoted but not higher, and the policy must still be
            // payable on that day.
            then.AsOnDate = owed.ValidUpto;
            EXPECT_FALSE(then.IsOver(then.AsOnDate)) << policy.PlanInternalNo;
            EXPECT_LE(plans::GetPrice(then, owed.Count).Total(), owed.Total()) << policy.PlanInternalNo << qPrintable(then.AsOnDate.toString());
        }
    EXPECT_GT(named, 100);
}

// An SMS on a policy names its next premium, but where none falls due any more.
TEST_P(WhatIsOwed, TheNextPremiumIsNamedWhereThereIsOne)
{
    db->Run("update SMS set Message = '|{NextDue}|{Premium}|', AddSignature = 0 where SMSGroupInternalNo = 18");
    // In months after commencement.
    const std::map<QString, int> expected{{"paying", 96},
                                          {"overdue by one premium", 84},
                                          {"overdue by four premiums", 75},
                                          {"left open by the bank", 85},
                                          {"left open by the employer", 85},
                                          {"overdue since before its second premium", 66},
                                          {"overdue, converted to a longer mode", 66},
                                          {"overdue, converted to a shorter mode", 72},
                                          {"paid ahead", 90},
                                          {"to be reduced to a third later", 96},
                                          {"reduced to a third, and paid since", 96},
                                          {"owing a single premium", 84},
                                          {"unpaid for four years", 36},
                                          {"reduced", 60}};
    const Sale& sale = *std::ranges::find(sales, 814, [](const Sale& one) { return one.plan->traits.planNo; });
    std::vector<StateOfPolicy> states = States();
    // This state changes plan 814 itself and adds a death claim. It comes last in the list, so the
    // states before it are entered with the plan unchanged.
    states.push_back({"ended by the death of his wife", "Y", 84, {}, [&](int policy) {
                          const int fathers = 900'002, wife = 900'004, claim = 900'005;
                          db->Run("update InsurancePlan set JointLife = 1 where PlanInternalNo = 814");
                          db->Run("update PolicyProposal set JointHolderInternalNo = :wife where PolicyPropInternalNo = :policy",
                                  {{"wife", wife}, {"policy", policy}});
                          Put(*db, "Member", {{"MemberInternalNo", wife}, {"Name", "Wife"}});
                          PutClaim(*db, claim, fathers, "DT", day.addDays(-50), wife);
                      }});
    FormFiller screens;
    for (const StateOfPolicy& state : states) {
        const PolicyInState policy = Enter(state, sale).value();
        const ClockAt then(policy.today);
        Answers sendsNothing;
        sendsNothing.yes = false;
        const auto told = [&](int part) {
            // The register is read anew for each question, because the payment below changes what
            // the message must say.
            RecordSet policies(*db, Policy().list.sql);
            policies.Open({{"sprmName", "%"}});
            sms::SendFromRegister({{{policies.Find({{"PolicyPropInternalNo", policy.key}})}}, PolicySms, {}}, screens);
            return sendsNothing.said.last().section('|', part, part);
        };
        const auto owed = [&] {
            const Money premium = db->Amount("select PremiumAmount from PremiumDue where PolicyPropInternalNo = :key and "
                                             "PremiumAmount > AdjustAmount order by DueDate limit 1",
                                             {{"key", policy.key}});
            // The amount is formatted and read back like the one in the message, so both have been
            // through the same rounding.
            return places::Read(FormatAmount("0.00", premium));
        };
        if (state.name == "claimed") {
            EXPECT_EQ(RefusalOf([&] { told(1); }), "1 Record(s) left out, since the client has died");
            // The claim would make the register refuse the client's remaining policies too, and
            // each state that follows would fail.
            db->Run("delete from Maturity where MaturityType = 'DT'");    // The other policies are his, too.
            continue;
        }
        const auto due = expected.find(state.name);
        const QDate unpaid = due == expected.end() ? QDate() : AfterMonths(due->second);
        // The cases are tried in this order because policies left open by bank or employer have an
        // unpaid date too, but their text names the way of payment. A premium due today still
        // counts as next due, since only an earlier date is unpaid.
        const QString next = state.name == "left open by the bank" ? "to be taken from your bank account on " + FormatDate(AfterMonths(86).addDays(2))
                             : state.name == "left open by the employer" ? "to be taken from your salary"
                             : !unpaid.isValid()                         ? "no premium is due"
                                                                         : (unpaid < Today() ? "unpaid since " : "next due on ") + FormatDate(unpaid);
        EXPECT_EQ(told(1), next) << qPrintable(state.name);
        if (due == expected.end()) continue;
        EXPECT_EQ(places::Read(told(2)), owed()) << qPrintable(state.name);
        if (!state.name.startsWith("overdue")) continue;
        // Once the oldest premium is paid, owed finds the one after it, and the message has to
        // move on with it.
        Pay(policy.key, 1);
        EXPECT_EQ(places::Read(told(2)), owed()) << qPrintable(state.name) << ", and the one after it";
    }
}

TEST_P(WhatIsOwed, AnotherInsurersPremiumsHaveADepositButNoReminder)
{
    const PolicyInState other = EnterAnotherInsurers();
    const ClockAt then(other.today);
    EXPECT_EQ(InMessages().at("RD-1").total, 2'000);
    EntityModule deposit(*db, OtherPremiumDeposit());
    deposit.FormRefresh();
    deposit.Set().Current()["OtherPolicyInternalNo"] = other.key;
    EXPECT_EQ(deposit.Set().Current().Amount("NetAmount"), 2'000);

    const auto list = PremiumDueList().MakeSet(*db);
    PremiumDueList().read(*list, Chosen());
    FormFiller screens;
    EXPECT_EQ(RefusalOf([&] {
                  MailAction("DueDate").run(list->Find({{"PolicyNo", "RD-1"}}), screens, {});
              }),
              "Premium reminders cover LIC policies only");
}

// Only LIC has its days for that.
TEST_P(WhatIsOwed, AnotherInsurerTakesAPremiumFromTheBankOnTheDayItFallsDue)
{
    // Each template gets its own wording, so the text shows which one was chosen as well as which
    // date it names.
    db->Run("update SMS set Message = case SMSInternalNo when 234 then 'taken on {ECSDate}' else 'owed since {FUP}' end, AddSignature = 0");
    const PolicyInState other = EnterAnotherInsurers();
    db->Run("update OtherPolicy set ECS = 1");
    const QDate due = AfterMonths(81);
    // On the due day itself the message still speaks of the bank, and from the next day on of a
    // debt. The date is the due date in all three cases, without the two days that are added for
    // the bank's day in the tests above.
    for (const auto& [today, told] : {std::pair(due.addDays(-9), "taken on "), {due, "taken on "}, {due.addDays(1), "owed since "}}) {
        const ClockAt then(today);
        const auto list = PremiumDueList().MakeSet(*db);
        PremiumDueList().read(*list, Chosen());
        FormFiller screens;
        // Texts of the previous day must go, because the check below looks at the first one said.
        answers.said.clear();
        answers.yes = false;
        SmsAction("Due").runAll({{list->Find({{"PolicyPropInternalNo", other.key}})}}, screens, sms::premiumDueTemplate);
        EXPECT_TRUE(answers.said.value(0).contains(told + FormatDate(due))) << answers.said.join('|').toStdString();
    }
}
