/*
 * Tests what becomes of a policy's dues and values when its terms are converted from a given day.
 * Each test stores a policy, calls Convert, and then reads it through ReadPolicies and
 * BuildPolicyDetail, from which BuildPremiumDue or BuildReturns makes the lists. Premiums and
 * benefits before that day must keep the old terms and later ones take the new, and the lists must
 * agree with the dues that the ledger has posted.
 */
#include "presentations/family/CashFlow.h"
#include "core/Modes.h"
#include "ledger/Book.h"
#include "presentations/family/GlancePages.h"

using namespace family;

struct ConvertedDues : LedgerTest {};
BOTH_ENGINES(ConvertedDues);

// A change of mode, at once or later: what was paid in this financial year, and what is posted.
TEST_P(ConvertedDues, AreThoseOfTheTermsOfTheirDays)
{
    Put(*db, "Client", {{"MemberInternalNo", 1}, {"CommunicateAt", "R"}, {"IsServiceTaxApplicable", false}});
    // The sums are those of the financial year from April 2024. In the second case ten monthly
    // premiums of 1,000 from April to January make 10,000 paid, and the yearly one of 11,500 in
    // February brings the calendar to 21,500. The calendar leaves out a single premium: in the
    // case of mode P it stays at 10,000.
    const struct {
        const char *mode, *unpaid, *newMode, *from;
        int premium, paid, calendar;
        const char* begun = "7.2.2016";
    } cases[] = {{"Y", "7.2.2025", "E", "7.2.2025", 90, 0, 180},
                 {"E", "7.2.2025", "Y", "7.2.2025", 11'500, 10'000, 21'500},
                 {"E", "7.9.2024", "Y", "7.2.2025", 11'500, 5'000, 21'500},
                 {"H", "7.8.2024", "Q", "7.8.2024", 510, 0, 1'530},
                 {"Q", "7.2.2025", "H", "7.2.2025", 1'980, 3'000, 4'980},
                 {"E", "7.2.2025", "P", "7.2.2025", 90'000, 10'000, 10'000},
                 {"Y", "7.2.2025", "Y", "7.2.2025", 1'400, 0, 1'400},
                 {"H", "7.8.2024", "H", "7.2.2025", 400, 0, 1'400},
                 {"H", "7.2.2025", "H", "7.2.2025", 400, 1'000, 1'400},
                 {"Y", "31.12.2024", "Q", "31.12.2024", 260, 0, 520, "31.12.2015"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(QString("%1 to %2 from %3").arg(c.mode, c.newMode, c.from).toStdString());
        const int policy = Policy(c.mode, D(c.begun), 20, 1'000, D(c.unpaid));
        Convert(policy, D(c.from), {{"Mode", c.newMode}, {"Premium", c.premium}});
        const std::vector<PolicyDetail> details = BuildPolicyDetail(ReadPolicies({Selection::Policy, policy}));
        const Premiums premiums = BuildPremiumDue(details);
        QStringList open;
        Money paid, calendar;
        // Dues before the first unpaid day are the paid ones. The rest, as day and amount, has to
        // match the open dues in the ledger.
        for (const PremiumDue& due : premiums.dues)
            if (due.date < D(c.unpaid))
                paid += due.premium;
            else
                open << Shown(due.date) + ' ' + due.premium.ToText();
        for (const CalendarRow& row : premiums.calendar) calendar += row.Total();
        EXPECT_EQ(open, Open(policy));
        EXPECT_EQ(paid, c.paid);
        EXPECT_EQ(calendar, c.calendar);
        EXPECT_EQ(details.at(0).lastPremiumDate, premiums.dues.back().date);

        TDmFamilyGlance glance({Selection::Policy, policy});
        const auto listed = GlancePages()[PremiumPage].MakeSet(*db);
        GlancePages()[PremiumPage].fill(*listed, glance);
        // A due before the conversion is listed with the old mode, one on that day or later with
        // the new one.
        for (const Row& due : listed->Rows())
            EXPECT_EQ(due.Text("StrMode"), GetModeName(due.Date("DueDate") < D(c.from) ? c.mode : c.newMode, false));
    }
}

// The days of the 31st stay cut after a short month, but not those before it.
TEST_P(ConvertedDues, BeginOnTheirOwnDay)
{
    TodayIs(D("5.11.2024"));
    const int policy = Policy("M", D("31.8.2024"), 20, 1'000, D("31.10.2024"));
    Convert(policy, D("31.10.2024"), {{"Mode", "Q"}, {"Premium", 2'900}});
    Deposit(policy, Today(), 2);
    QStringList dues;
    for (const PremiumDue& due : BuildPremiumDue(BuildPolicyDetail(ReadPolicies({Selection::Policy, policy}))).dues)
        dues << Shown(due.date) + ' ' + due.premium.ToText();
    // Skips the two monthly dues of August and September. The first quarterly one keeps the 31st,
    // and the next stands on 30 January, though that month has 31 days.
    EXPECT_EQ(dues.mid(2, 3), QStringList({"31.10.2024 2900", "30.1.2025 2900", "30.4.2025 2900"}));
}

// Conversions to another term or to fewer premiums, dated ahead.
TEST_P(ConvertedDues, LeaveTodaysValuesAsTheyAre)
{
    // Puts four figures into one text, so that a change of any of them shows. One that can't be
    // told is "n/a".
    const auto values = [](int policy) {
        const PolicyDetail detail = BuildPolicyDetail(ReadPolicies({Selection::Policy, policy})).at(0);
        QStringList texts;
        for (const Figure& figure : {detail.riskCover, detail.vestedBonus, detail.surrenderValue, detail.loanAvailable})
            texts << (figure ? figure->ToText() : "n/a");
        return texts.join(' ');
    };
    // Eight yearly premiums, of 2016 to 2023, are paid. A paying term of 8 therefore leaves
    // nothing to pay, one of 9 a single premium.
    for (const Values& change : {Values{{"Term", 15}, {"PremiumPayingTerm", 15}}, {{"PremiumPayingTerm", 9}}, {{"PremiumPayingTerm", 8}}}) {
        const int policy = Policy("Y", D("7.8.2016"), 20, 1'000, D("7.8.2024"));
        const QString before = values(policy);
        Convert(policy, D("7.8.2024"), change);
        EXPECT_EQ(values(policy), before) << qPrintable(change.back().second.toString());
    }
}

// Plan 820 has paid a part of its sum, and plan 814 pays none.
TEST_P(ConvertedDues, LeaveTheBenefitsThatWerePaid)
{
    const int policy = Policy("Y", D("7.8.2014"), 20, 1'000, D("7.8.2024"), {{"PlanInternalNo", 820}, {"PremiumPayiTerm", 15}});
    Convert(policy, D("7.8.2024"), {{"PlanInternalNo", 814}});
    TodayIs(D("7.8.2024"));
    Deposit(policy, Today(), 1);
    const auto policies = ReadPolicies({Selection::Policy, policy});
    const auto details = BuildPolicyDetail(policies);
    QStringList paid;
    // Just the benefit of 2019 may appear, with the amount by the old plan. None is listed for the
    // day of the change or later, and the policy's total has to be the same 20,000.
    for (const Return& row : BuildReturns(policies, details).rows)
        if (row.type == "Survival Benefit") paid << Shown(row.date) + ' ' + row.amount->ToText();
    EXPECT_EQ(paid, QStringList("7.8.2019 20000"));
    EXPECT_EQ(details.at(0).survivalAmount, 20'000);
}
