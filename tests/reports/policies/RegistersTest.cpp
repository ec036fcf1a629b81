/*
 * Fills a small book with policies, loans, claims and deposits, prints registers, letters and data
 * sheets from it, and compares their columns, totals and sentences with amounts reckoned by hand.
 * The tests lean on the helpers of ReportBook: some enter what happened to a policy, Print makes
 * the paper, and others pick cells or lines out of it. Today is 10 June 2024 unless a test moves
 * it, and several expected states hang on that day. Whoever adds rows to the tariff calls
 * plans::ForgetTariff before the next print. A text compared for a whole column has its total or
 * count at the end.
 */
#include "clients/policies/TdmPolicy.h"
#include "fixtures/Tariff.h"
#include "plans/Tariff.h"
#include "platform/print/Pages.h"
#include "reports/ReportBook.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include <gmock/gmock.h>

using namespace reports;
using testing::ElementsAre;

class PolicyLists : public ReportBook {};
BOTH_ENGINES(PolicyLists);

TEST_P(PolicyLists, TheRegisterMarksTaxAndAddsUpAYear)
{
    Add("1", "Q", "10.1.2020", 10, 1'000, "10.7.2024");
    Add("2", "P", "10.1.2021", 1, 9'000, "", {{"Term", 0}, {"PlanInternalNo", 2}});
    db->Run("delete from PlanServiceTax where PlanInternalNo = 2");
    // Joining the policies with their tax rows would now give policy 1 twice. The two premiums in
    // the column below show that it is listed once.
    db->Run("update PlanServiceTax set FromDuration = 1, ToDuration = 99 where PlanInternalNo = 14");    // Two rows match.
    const print::Report report = Print(PolicyRegister(), {{"order", "P"}, {"statuses", ""}});
    // The rows show single instalments, but the total is that of a year: four quarterly premiums
    // of 1,000 and the one of 9,000 make 13,000.
    EXPECT_EQ(Column(report, "Premium"), "1,000.00 9,000.00 13,000.00");
    EXPECT_THAT(Printed(report.body[0], ""), ElementsAre("*", ""));
    EXPECT_TRUE(Says(report.footer, "G.S.T is 4.5%"));
    EXPECT_THAT(Printed(report.body[0], "FUP Date"), ElementsAre("10/07/2024", ""));
    // The fourth argument of Add is the number of paying years, not the term: policy 1 is paid for
    // 10 years and matures after 20. A term of 0 has no such day and prints as dashes.
    EXPECT_EQ(Column(report, "Maturity Date"), "10/01/2040 ---");

    // The first day alone shuts nothing out, and policy 1 of 2020 stays in the list. With a last
    // day as well the period counts, and it includes that last day, on which policy 2 began.
    for (const auto& [chosen, listed] : {std::pair<Values, const char*>{{{"from", D("1.1.2021")}}, "1 2"},
                                         {{{"from", D("1.1.2021")}, {"to", D("10.1.2021")}}, "2"},
                                         {{{"plans", "14"}}, "1"}})
        EXPECT_EQ(Column(Print(PolicyRegister(), Or(chosen, {{"statuses", ""}})), "Policy No"), listed);
    for (const auto& [order, name] : {std::pair{"A", "Area Wise Policy Register"}, {"P", "Policy Wise Policy Register"}})
        EXPECT_EQ(Print(PolicyRegister(), {{"order", order}}).name, name);

    // A policy without an agency is marked.
    db->Run("update PolicyProposal set AgencyInternalNo = 0 where PolicyNo = '2'");
    // The 0 among the agencies stands for policies that have none. The star is added to the number
    // itself.
    EXPECT_EQ(Column(Print(PolicyRegister(), {{"order", "H"}, {"statuses", ""}, {"agencies", "0,1"}}), "Policy No"), "1 2*");

    db->Run("update PlanServiceTax set Tax = 0");
    EXPECT_FALSE(Says(Print(PolicyRegister()).footer, "G.S.T"));
}

TEST_P(PolicyLists, TwoOfOneNameInAFamilyAreNamedEach)
{
    // Member 1 is called Asha already. A paper that grouped by the name instead of the member
    // would print it once for both.
    Change("Member", 2, {{"Name", "Asha"}, {"PrintName", "Asha"}});
    for (const int holder : {1, 2}) Add(holder == 1 ? "1" : "2", "Y", "10.1.2020", 10, 1'000, "10.1.2025", {{"HolderInternalNo", holder}});
    for (const auto& [list, chosen] : {std::pair<Entity, Values>{PolicyRegister(), {}},
                                       {PremiumCalendar(), {}},
                                       {CommissionCalendar(), {{"order", "F"}}},
                                       {CommissionCalendar(), {{"order", "T"}}}}) {
        // The names are counted on the page as laid out, as whole texts, so each holder needs an
        // item of his own.
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(Print(list, chosen)));
        EXPECT_EQ(std::ranges::count(pages.pages.at(0).items, "Asha", &print::Item::text), 2) << qPrintable(list.name);
    }
}

// The insurer holds the fund of a policy whose premiums stop in the first five years. A death isn't that.
TEST_P(PolicyLists, ADeathInTheFirstYearsLeavesTheDayOfMaturity)
{
    const int policy = Add("1", "Y", "1.6.2022", 20, 30'000, "1.6.2024", {{"PlanInternalNo", 835}});
    Claim(policy, "DT", "1.5.2024");
    // The premiums were paid up to the death on 1 May 2024, so this isn't a policy that was given
    // up after two years. It keeps its full 20 years, and the register and TdmPolicy have to agree
    // on that.
    EXPECT_EQ(Column(Print(PolicyRegister(), {{"statuses", ""}}), "Maturity Date"), "01/06/2042");
    EXPECT_EQ(TdmPolicy(policy).GetMaturityDate(), D("1.6.2042"));
}

// The one that is to be paid next, as the register on the screen has it.
TEST_P(PolicyLists, PapersShowTheSecondPremiumFromItsDay)
{
    const Values second{{"Premium2", 1'400}, {"Premium2DOC", D("10.1.2024")}};
    // What decides is the first unpaid premium, not today. Both of these days lie in the past, and
    // still the one of 2023 calls for 1,000 and the one of 2024 for 1,400.
    for (const auto& [unpaid, premium] : {std::pair("10.1.2023", "1,000.00"), {"10.1.2024", "1,400.00"}}) {
        const int policy = Add("1", "Y", "10.1.2014", 20, 1'000, unpaid, second);
        for (const Entity& list : {PolicyRegister(), PolicyStatus()})
            EXPECT_EQ(Printed(Print(list, {{"statuses", ""}}).body[0], "Premium").value(0), premium) << qPrintable(list.name) << unpaid;
        EXPECT_THAT(After(Print(PolicyDataSheet(), {{"policies", QString::number(policy)}}).body, "Premium :"), ElementsAre(premium));
        // The next round adds the same policy number again, and the checks read the first row of
        // the list.
        db->Run("delete from PolicyProposal");
    }
    // What was paid before it was the first one.
    Deposit(Add("2", "Y", "10.1.2014", 20, 1'000, "10.1.2023", second), D("12.1.2023"), 1);
    EXPECT_EQ(Column(Print(PremiumDepositRegister(), "1.1.2023", "31.12.2023"), "Premium"), "1,000.00");
    // The deposit paid the premium of January 2023, so the next one is that of January 2024, the
    // first of the higher ones.
    EXPECT_EQ(Printed(Print(PolicyRegister(), {{"statuses", ""}}).body[0], "Premium").value(0), "1,400.00");
    // The benefits fall due in 2015, 2020 and 2025. Each row shows the premium of its own time, so
    // only the last has 1,400; the total behind them is cut off.
    Add("3", "Y", "10.1.2010", 20, 1'000, "10.1.2025", Or({{"PlanInternalNo", 75}}, second));
    EXPECT_EQ(Column(Print(SurvivalBenefitRegister(), "1.1.2015", "31.12.2025"), "Premium").section(' ', 0, 2), "1,000.00 1,000.00 1,400.00");
}

TEST_P(PolicyLists, AClubCountsLivesOfLivingPolicies)
{
    // Today this policy has been unpaid for five years to the day, which still counts. Its two
    // benefit claims neither end it nor list it twice.
    const int joint = Add("1", "Y", "10.6.2010", 20, 1'000, "10.6.2019", {{"JointHolderInternalNo", 2}});
    Claim(joint, "SB", "10.6.2015");
    Claim(joint, "SB", "10.6.2018");
    Add("2", "Y", "9.6.2010", 20, 1'000, "9.6.2019");    // Unpaid for a day more than five years.
    const int died = Add("3", "Y", "10.6.2011", 20, 1'000, "10.6.2024");
    Claim(died, "SB", "10.6.2016");
    Claim(died, "DT", "1.1.2024");
    // The five paying years are over, so it is paid up and not lapsed, however long ago the last
    // premium was.
    Add("4", "Y", "10.6.2012", 5, 1'000, "10.6.2017");
    // The policies are all yearly, and yet those that belong here are listed although only the
    // mode "M" is chosen: this order doesn't go by the modes.
    const print::Report report = Print(PolicyRegister(), {{"order", "K"}, {"modes", "M"}});
    EXPECT_EQ(Column(report, "Policy No").simplified(), "1 (1) 1 (1) 4 (2)");
    EXPECT_EQ(Column(report, "Name Of Policy Holder").simplified(), "Asha (1) Bela (2) Asha (1)");
    // The joint policy has a row for each of its two lives, but its sum is added once: 1,00,000
    // for policy 1 and as much for policy 4.
    EXPECT_EQ(Total(report, "Sum Assured"), 200'000);
    EXPECT_TRUE(Says(ListIn(report.body[0]).groups[0].footer, "2 lives, 2 policies"));
}

TEST_P(PolicyLists, StatusKnowsOnlyTheRunningLoanAndNothingOfAPolicyThatWasPaidOut)
{
    const int running = Add("1", "H", "1.2.2014", 20, 1'000, "1.8.2024"), ended = Add("2", "Y", "1.2.2014", 20, 1'000, "1.2.2020"),
              claimed = Add("3", "Y", "1.2.2014", 20, 1'000, "1.2.2020", {{"HolderInternalNo", 2}});
    Lend(running, "1.8.2020", 10'000, "1.2.2021", 475, 475);
    // The later loan takes the place of the one of 2020. The column therefore shows 15,000 and not
    // 25,000.
    Lend(running, "1.8.2023", 15'000, "1.2.2024", 700, 700);
    Lend(ended, "1.8.2019", 5'000, "1.2.2020", 200, 200);
    Claim(ended, "SU", "1.3.2020");
    Claim(claimed, "DT", "1.3.2020");
    const print::Report report = Print(PolicyStatus(), {{"statuses", ""}});
    EXPECT_EQ(Column(report, "Loan Taken"), "15,000.00 0.00 0.00 15,000.00");
    // From February 2014 until August 2024 there are 21 half-yearly premiums of 1,000, and the
    // yearly policies paid six each, from 2014 to 2019.
    EXPECT_EQ(Column(report, "Premium Paid"), "21,000.00 6,000.00 6,000.00 33,000.00");
    EXPECT_THAT(Printed(report.body[0], "FUP Date"), ElementsAre("01/08/2024", "", ""));
    EXPECT_THAT(Printed(report.body[0], "Risk Cover").mid(1, 2), ElementsAre("0.00", "0.00"));
}

// The claim on another policy tells that he died on 1 June 2023, with all premiums paid. Nobody has paid those of the year since.
TEST_P(PolicyLists, APolicyLeftToClaimHasTheCoverOfTheDayOfDeath)
{
    Claim(Add("1", "Y", "1.2.2014", 20, 1'000, "1.2.2024"), "DT", "1.6.2023");
    Add("2", "Y", "1.7.2021", 20, 1'000, "1.7.2023");
    const auto told = [] {
        const print::Report report = Print(PolicyStatus());
        return QStringList{Printed(report.body[0], "Status")[0], Printed(report.body[0], "Risk Cover")[0]};
    };
    TodayIs(D("2.6.2023"));
    const QStringList then = told();
    EXPECT_EQ(then[0], "Inforce");
    TodayIs(D("10.6.2024"));
    // The stored status doesn't follow the calendar by itself, so it is reckoned anew after the
    // day was moved.
    ledger::SetStatus(*db);
    // By now the premium of July 2023 has been unpaid for almost a year. The policy is still shown
    // as in force, since that premium fell due a month after the death.
    EXPECT_EQ(told(), then);
    EXPECT_EQ(Printed(Print(PolicyStatus()).body[0], "Tot.Loan Available")[0], "0.00");
    // Choosing by status has to use the same reckoning as the printed column: the policy is found
    // among those in force and not among the lapsed.
    for (const auto& [ticked, listed] : {std::pair("I", "2"), {"L", ""}})
        EXPECT_EQ(Column(Print(PolicyStatus(), {{"statuses", ticked}}), "Policy No"), listed) << ticked;
}

TEST_P(PolicyLists, WhatLacksRatesIsNotZero)
{
    // The starter tariff has no surrender factors, and plan 9999 has no module.
    Put(*db, "InsurancePlan", {{"PlanInternalNo", 9'999}, {"PlanNo", "9999"}});
    const int policy = Add("1", "Y", "1.2.2014", 20, 1'000, "1.2.2025");
    Add("2", "Y", "1.2.2014", 20, 1'000, "1.2.2025", {{"PlanInternalNo", 9'999}});
    // One policy lacks its whole plan and the other merely the surrender factors. The cells say so
    // one by one, and a sentence below names both plans, so that no missing figure passes for a
    // zero.
    const print::Report report = Print(PolicyStatus());
    EXPECT_EQ(Printed(report.body[0], "Risk Cover")[1], "n/a");
    EXPECT_TRUE(Says(report.body, "The tariff lacks rates of plans 14, 9999."));

    EXPECT_EQ(Printed(report.body[0], "Surr. Value")[0], "n/a");
    // A list can leave out a cell, but a letter about one amount has no use without it and is
    // refused.
    EXPECT_TRUE(Refused([&] { Print(SurrenderValueLetter(), {{"record", policy}}); }).startsWith("The tariff lacks rates of plan 14."));
    // The rates are still missing here as well. The message has to name the birth date first,
    // because loading a tariff wouldn't make the letter possible.
    db->Run("update Member set BirthDate = null");    // No tariff would help.
    EXPECT_TRUE(Refused([&] { Print(SurrenderValueLetter(), {{"record", policy}}); }).startsWith("Birth date of "));
}

TEST_P(PolicyLists, TheSurrenderLetterAsksForItsDate)
{
    const int policy = Add("1", "Y", "1.2.2014", 20, 1'000, "1.2.2025");
    EntityModule module{*db, SurrenderValueLetter()};
    module.FormRefresh();
    Row form = module.Set().Current();
    form["record"] = policy;
    // An empty date is refused with a message; it isn't taken for today.
    form["date"] = QDate();
    EXPECT_EQ(Refused([&] { module.entity.report(form); }), "Please enter the calculation date");
}

TEST_P(PolicyLists, TheSurrenderLetterSaysThatThereIsNoValueYet)
{
    const int policy = Add("1", "Y", "1.2.2023", 20, 1'000, "1.2.2025");
    // Two premiums have been paid, too few for a value. The letter is printed nevertheless,
    // without asking for the surrender factors that the tariff lacks, as there is nothing to
    // reckon with them.
    const print::Report letter = Print(SurrenderValueLetter(), {{"record", policy}});
    EXPECT_TRUE(Says(letter.body, "has not acquired a Surrender Value as on 10/06/2024."));
    EXPECT_THAT(After(letter.body, "Guranteed Surrender Value :"), ElementsAre("0.00"));
    // A fund may have had a value, and have come to its end.
    const int fund = Add("1", "Y", "1.2.2023", 20, 30'000, "1.2.2025", {{"PlanInternalNo", 835}});
    // The wording differs from that of the other plan: it doesn't claim that the fund never
    // acquired a value.
    EXPECT_TRUE(Says(Print(SurrenderValueLetter(), {{"record", fund}}).body, "has no Surrender Value"));
    // That of a policy typed in by hand is reckoned from its premiums, and from the charges for its cover.
    const Values typed{{"BirthDate", D("1.1.1985")}, {"PlanInternalNo", 835}, {"DOC", D("1.6.2015")},   {"Term", 20},
                       {"PremiumPayiTerm", 20},      {"Mode", "Y"},           {"SumAssured", 3'00'000}, {"Premium", 30'000},
                       {"FUP", D("1.6.2025")}};
    // No record is given, so the form's own fields describe the policy. Its value depends on rates
    // for the cover, and without them the letter is refused.
    EXPECT_TRUE(Refused([&] { Print(SurrenderValueLetter(), typed); }).startsWith("The tariff lacks rates of plan 835."));
    sample::LoadZeroDeaths(*db, {835});
    // The tariff was read by the print above. It must be forgotten, or the rows just loaded
    // wouldn't be seen.
    plans::ForgetTariff();
    EXPECT_FALSE(Says(Print(SurrenderValueLetter(), typed).body, "no Surrender Value"));
    const int kept = Add("2", "Y", "1.6.2015", 20, 30'000, "1.6.2025", {{"PlanInternalNo", 835}});
    EXPECT_FALSE(Says(Print(SurrenderValueLetter(), {{"record", kept}, {"date", D("1.12.2025")}}).body, "no Surrender Value"));
}

TEST_P(PolicyLists, MaturitiesAndTheirLetters)
{
    // Of the four policies two belong to July 2024. The third would, but it was surrendered, and
    // the fourth matures on 1 August, a day after the period.
    const Values ten{{"Term", 10}, {"SumAssured", 50'000}};
    const int kept = Add("1", "Q", "1.7.2014", 10, 1'000, "1.4.2024", ten);
    Lend(kept, "1.8.2020", 10'000, "1.1.2021", 475, 475);
    Lend(kept, "1.8.2023", 15'000, "1.1.2024", 700, 700);
    Add("2", "Y", "31.7.2014", 10, 4'000, "31.7.2019", ten);
    Claim(Add("3", "Y", "15.7.2014", 10, 4'000, "15.7.2019", ten), "SU", "1.1.2020");
    Add("4", "Y", "1.8.2014", 10, 4'000, "1.8.2024", ten);
    // Without bonuses the amounts are the bare sums, 50,000 for the policy kept up and 5 / 10 of
    // it for the one paid for half its term.
    db->Run("update Bonus set Rate = 0");

    const print::Report list = Print(MaturityRegister(), "1.7.2024", "31.7.2024");
    EXPECT_EQ(Column(list, "Amount Receivable"), "50,000.00 25,000.00 75,000.00") << "half the premiums were paid on the second";
    EXPECT_EQ(Column(list, "Balance Loan"), "15,000.00 0.00 15,000.00");
    EXPECT_EQ(Column(list, "Interest"), "1,400.00 0.00 1,400.00") << "that of January, and that of July, which falls due with the maturity";
    // The kind "P" asks for last premiums instead of maturities. A quarterly policy that matures
    // on 1 July has its last one on 1 April.
    EXPECT_EQ(Column(Print(MaturityRegister(), "1.4.2024", "1.4.2024", {{"kind", "P"}}), "PolicyNo"), "1 1") << "the last premium, and the count";

    const print::Report letters = Print(MaturityIntimation(), "1.7.2024", "31.7.2024");
    ASSERT_EQ(letters.body.size(), 1u);
    EXPECT_EQ(Column(letters, "Maturity Amount"), "50,000.00 25,000.00 75,000.00");
    // 50,000 less the loan of 15,000 and two instalments of 700 leaves 33,600. The second policy
    // has no loan.
    EXPECT_EQ(Column(letters, "Amount Receivable"), "33,600.00 25,000.00 58,600.00") << "less the loan and its interest";

    // What was repaid on the running loan isn't owed any more; what was repaid on the one before counts no longer.
    int key = 9'000;
    // The first repayment was made before the loan of August 2023 and changes nothing now. The
    // second brings the 15,000 down to 10,000.
    for (const auto& [date, principal] : {std::pair("1.3.2022", 2'000), {"1.2.2024", 5'000}}) {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", ++key}, {"Date", D(date)}, {"Type", "PLD"}});
        Put(*db, "InterestPayment",
            {{"InterestPaymentInternalNo", key}, {"InterestPaymentDetailInternalNo", key}, {"PolicyPropInternalNo", kept}, {"Principal", principal}});
    }
    // The repayments were written straight into the tables, so the loans have to be posted again
    // before a letter can show the new balance.
    ledger::PostLoans(*db, {kept});
    const print::Report repaid = Print(MaturityIntimation(), "1.7.2024", "31.7.2024");
    EXPECT_EQ(Column(repaid, "Bal. Loan").simplified(), "10,000.00 10,000.00");
    // 50,000 less the remaining 10,000; no interest is taken off here.
    EXPECT_EQ(Column(repaid, "Amount Receivable"), "40,000.00 25,000.00 65,000.00");

    // The final bonus goes by the years paid.
    db->Run("update InsurancePlan set FinalAdditionalBonusType = 'FAB' where PlanInternalNo = 14");
    for (const auto& [from, to, rate] : {std::tuple(5, 9, 8), {10, 99, 20}})
        Put(*db, "FinalAdditionalBonus",
            {{"FinalAdditionalBonusInternalNo", from},
             {"FinalAdditionalBonusType", "FAB"},
             {"PremiumPaidFrom", from},
             {"PremiumPaidTo", to},
             {"SumAssuredFrom", 0},
             {"Rate", rate}});
    plans::ForgetTariff();
    // The rates are per thousand of the full sum: 50,000 * 20 / 1,000 = 1,000 for ten years, and
    // 50,000 * 8 / 1,000 = 400 for the five years of the second policy, whose sum isn't reduced
    // for this.
    EXPECT_EQ(Column(Print(MaturityRegister(), "1.7.2024", "31.7.2024"), "Final Add.Bonus"), "1,000.00 400.00 1,400.00");
}

// It begins with a yearly premium. Until then a monthly one is owed, and the policy's own row has the former term. Whoever has stopped never comes to
// it.
TEST_P(PolicyLists, AMaturityFollowsAConversionAhead)
{
    db->Run("update Bonus set Rate = 0");
    // The first policy is paid up to the month before the conversion and will reach it, so the new
    // term of 21 years counts and it matures in 2025. The second stopped in 2014 and keeps its 25
    // years. It paid 121 of 300 monthly premiums, and 50,000 * 121 / 300 is 20,166.67.
    for (const auto& [unpaid, lastDue, matures, amount] :
         {std::tuple("1.7.2024", "1.8.2024", "1.8.2025", "50,000.00"), {"1.9.2014", "1.7.2029", "1.8.2029", "20,166.67"}}) {
        const int policy = Add(unpaid, "M", "1.8.2004", 25, 400, unpaid, {{"Term", 25}, {"SumAssured", 50'000}});
        Convert(policy, D("1.8.2024"), {{"Mode", "Y"}, {"Term", 21}, {"PremiumPayingTerm", 21}, {"Premium", 5'000}});
        EXPECT_EQ(TdmPolicy(policy).GetMaturityDate(), D(matures));
        EXPECT_EQ(Column(Print(MaturityRegister(), matures, matures), "Amount Receivable").section(' ', 0, 0), amount);
        const print::Report letters = Print(MaturityIntimation(), matures, matures);
        ASSERT_EQ(letters.body.size(), 1u);
        EXPECT_EQ(Column(letters, "Maturity Amount"), amount);
        // The last premium follows the same choice: the yearly one on the day of the conversion,
        // or else the last monthly one, a month before the maturity.
        EXPECT_EQ(Column(Print(MaturityRegister(), lastDue, lastDue, {{"kind", "P"}}), "Amount Receivable").section(' ', 0, 0), amount);
    }
}

TEST_P(PolicyLists, TheClaimOfAPaidUpPolicyLeavesItsAmount)
{
    const Values ended{{"SumAssured", 50'000}};
    const int half = Add("1", "Y", "1.6.2004", 20, 4'000, "1.6.2014", ended), whole = Add("2", "Y", "1.6.2004", 20, 4'000, "1.6.2024", ended);
    db->Run("update Bonus set Rate = 0");
    const auto amounts = [&] { return Column(Print(MaturityRegister(), "1.6.2024", "30.6.2024"), "Amount Receivable"); };
    // The letters are counted, not the policies. Both policies have one holder, who gets a single
    // letter.
    const auto letters = [&] { return Print(MaturityIntimation(), "1.6.2024", "30.6.2024").body.size(); };
    EXPECT_EQ(amounts(), "25,000.00 50,000.00 75,000.00");
    EXPECT_EQ(letters(), 1u);
    for (const int policy : {half, whole}) Claim(policy, "MA", "5.6.2024");
    // A register tells what matured, so the claims change nothing in it. The first amount stays 10
    // / 20 of the sum and doesn't become nothing, nor the full sum, because the policy has been
    // closed.
    EXPECT_EQ(amounts(), "25,000.00 50,000.00 75,000.00");
    EXPECT_EQ(letters(), 0u) << "He has the money.";
}

TEST_P(PolicyLists, SurvivalBenefitsEndWithAClaim)
{
    // Plan 75 pays a fifth of the sum after 5, 10 and 15 years.
    const Values moneyBack{{"PlanInternalNo", 75}};
    const int died = Add("1", "Y", "1.3.2010", 20, 6'000, "1.3.2021", moneyBack);
    Claim(died, "SB", "1.3.2015");
    // He died on the very day on which the second benefit fell due. That one is still owed, and
    // the third, of 2025, is not.
    Claim(died, "DT", "1.3.2020");
    Claim(Add("2", "Y", "1.4.2014", 20, 6'000, "1.4.2025", Or(moneyBack, {{"HolderInternalNo", 2}})), "PD", "1.4.2022");
    const print::Report list = Print(SurvivalBenefitRegister(), "1.1.2020", "31.12.2029", {{"order", "D"}});
    // Policy 2 has its benefits in 2019, 2024 and 2029, of which the first lies before the period.
    // The "PD" claim of 2022 doesn't end them, as the death does on policy 1.
    EXPECT_EQ(Column(list, "S.B. Date"), "01/03/2020 01/04/2024 01/04/2029");
    EXPECT_EQ(Column(list, "S.B. No"), "2 2 3");
    EXPECT_EQ(Column(list, "S.B. Amount"), "20,000.00 20,000.00 20,000.00 60,000.00") << "a policy in force counts as paid until then";

    const print::Report letters = Print(SurvivalBenefitIntimation(), "1.1.2020", "31.12.2029", {{"order", "H"}});
    ASSERT_EQ(letters.body.size(), 1u) << "none to him who has died";
    EXPECT_EQ(Line(letters.body[0], "S.B. Amount"), "20,000.00 20,000.00 40,000.00");
    EXPECT_EQ(Line(letters.body[0], "Sum Assured"), "1,00,000 1,00,000 1,00,000") << "one policy";
    // Three benefits are listed for two policies. Sums and premiums are totalled once for each
    // policy, otherwise policy 2 would count double.
    EXPECT_EQ(Total(list, "Sum Assured"), 200'000);
    EXPECT_EQ(Total(list, "Premium"), 12'000);
    EXPECT_EQ(Line(Print(SurvivalBenefitIntimation(), "1.1.2020", "31.12.2029", {{"order", "F"}}).body.at(0), "S.B. Amount"),
              "20,000.00 20,000.00 20,000.00 60,000.00")
        << "but his family hears of what he was owed";

    // What was claimed stays in the register, and no letter asks for its papers again.
    Claim(db->Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = '2'"), "SB", "20.4.2024");
    // The claim of 20 April 2024 answers the benefit of 1 April, so the letter is left with the
    // one of 2029.
    EXPECT_EQ(Line(Print(SurvivalBenefitIntimation(), "1.1.2020", "31.12.2029", {{"order", "H"}}).body.at(0), "S.B. Date"), "01/04/2029");
    EXPECT_EQ(Column(Print(SurvivalBenefitRegister(), "1.1.2020", "31.12.2029", {{"order", "D"}}), "S.B. No"), "2 2 3");
}

// The claims on his other policies may not be entered yet.
TEST_P(PolicyLists, OfOneWhoDiedTheFamilyHearsOnlyWhatFellDueBefore)
{
    Claim(Add("1", "Y", "1.3.2010", 20, 1'000, "1.3.2024"), "DT", "1.4.2023");
    // This policy has no claim of its own. That its holder is dead is known from policy 1 alone,
    // and both letters have to take it from there.
    Add("2", "Y", "1.3.2013", 20, 6'000, "1.3.2025", {{"PlanInternalNo", 75}});
    Add("3", "Y", "1.3.2013", 20, 6'000, "1.3.2025", {{"HolderInternalNo", 2}});
    // Benefits fall due in 2018, 2023 and 2028. The one of March 2023 came a month before the
    // death and is owed; the one of 2028 is not.
    EXPECT_EQ(Line(Print(SurvivalBenefitIntimation(), "1.1.2023", "31.12.2040").body.at(0), "S.B. Date"), "01/03/2023");
    // Policies 2 and 3 both mature in March 2033, but only Bela, the holder of policy 3, will live
    // to see it as far as the book knows.
    EXPECT_EQ(Line(Print(MaturityIntimation(), "1.1.2023", "31.12.2040").body.at(0), "Policy No"), "3");
}

// Plan 90 pays its maturity after a death, too.
TEST_P(PolicyLists, AMaturityIsAnnouncedToTheHeirsButNoDebt)
{
    db->Run("update Family set Name = (select Name from Member where MemberInternalNo = 1)");
    // The death in May 2021 lies within the paid time and ends the premiums, so nothing is missing
    // when the policy matures in September 2024: the full 1,00,000 is due.
    const int policy = Add("1", "Y", "1.9.2014", 10, 1'000, "1.9.2021", {{"PlanInternalNo", 90}, {"Term", 10}});
    Lend(policy, "1.8.2020", 10'000, "1.1.2021", 475, 475);
    Claim(policy, "DT", "1.5.2021");
    db->Run("update Bonus set Rate = 0");
    ledger::SetStatus(*db, {policy});
    const auto print = [&](const Entity& letters, const char* order) { return Print(letters, "1.9.2024", "1.9.2024", {{"order", order}}); };
    const print::Report list = Print(MaturityRegister(), "1.9.2024", "1.9.2024");
    EXPECT_EQ(Printed(list.body[0], "Amount Receivable").value(0), "1,00,000.00");
    // After the death neither premiums nor the loan of 10,000 are held against the amount. An
    // empty cell and a zero are equally good here.
    for (const char* debt : {"F.U.P", "Balance Loan", "Interest"})
        EXPECT_THAT(Printed(list.body[0], debt).value(0).toStdString(), testing::AnyOf("", "0.00")) << debt;
    // The order "H" writes to the holder, who is dead, and so there is no letter. The order "F"
    // writes to the family and does produce one.
    EXPECT_TRUE(print(MaturityIntimation(), "H").body.empty());
    const print::Report letters = print(MaturityIntimation(), "F");
    ASSERT_EQ(letters.body.size(), 1u);
    EXPECT_EQ(Line(letters.body[0], "Amount Receivable"), "1,00,000.00");
    Claim(Add("2", "Y", "1.9.2014", 20, 1'000, "1.9.2024", {{"HolderInternalNo", 2}}), "DT", "1.5.2024");
    EXPECT_TRUE(print(MaturityIntimation(), "F").body.empty()) << "nobody of the family lives";
}

// Plan 178 pays 5.5 % a year after its term.
TEST_P(PolicyLists, AnIncomeGoesOnAfterTheMaturityWasPaid)
{
    Claim(Add("1", "Y", "1.9.2010", 10, 6'000, "1.9.2020", {{"PlanInternalNo", 178}, {"Term", 10}}), "MA", "1.9.2020");
    // The days of 2020 and 2022 are both inside the period, yet there are two instalments and not
    // three: the first comes a year after the maturity. Each is 5.5 % of 1,00,000, and the claim
    // of the maturity doesn't stop them.
    EXPECT_EQ(Column(Print(SurvivalBenefitRegister(), "1.9.2020", "1.9.2022"), "S.B. Amount"), "5,500.00 5,500.00 11,000.00");
    EXPECT_EQ(Line(Print(SurvivalBenefitIntimation(), "1.9.2024", "1.9.2024").body.at(0), "S.B. Amount"), "5,500.00");
}

// Converted to an endowment, which pays nothing on the way.
TEST_P(PolicyLists, ABenefitOfThePlanBeforeIsStillOwed)
{
    const int policy = Add("1", "Y", "1.3.2014", 20, 6'000, "1.3.2025", {{"PlanInternalNo", 75}});
    Convert(policy, D("1.3.2025"), {{"PlanInternalNo", 14}});
    // This pays the premium of 1 March 2025, so the policy has passed its conversion and is an
    // endowment now.
    Deposit(policy, D("1.6.2024"), 1);
    for (const Entity& list : {SurvivalBenefitRegister(), SurvivalBenefitIntimation()}) {
        const auto dates = [&] { return Column(Print(list, "1.1.2014", "31.12.2039", {{"order", "H"}}), "S.B. Date"); };
        // The benefits of the fifth and tenth year belong to the time under plan 75 and stay. The
        // one of 2029 would fall after the conversion and is gone.
        EXPECT_EQ(dates(), "01/03/2019 01/03/2024") << qPrintable(list.name);
    }
}

TEST_P(PolicyLists, ASinglePremiumForTheRestIsTheLastOne)
{
    const int policy = Add("1", "Y", "1.6.2016", 20, 6'000, "1.6.2024");
    Convert(policy, D("1.6.2024"), {{"Mode", "P"}, {"Premium", 60'000}});
    // Without the conversion the last yearly premium would be that of June 2035. The single one of
    // 2024 takes its place, and the first premium of 2016 isn't mistaken for it although the
    // policy began with it.
    for (const auto& [day, isLast] : {std::pair("1.6.2016", false), {"1.6.2024", true}, {"1.6.2035", false}})
        EXPECT_EQ(!print::IsEmpty(Print(MaturityRegister(), day, day, {{"kind", "P"}})), isLast) << day;
}

TEST_P(PolicyLists, AFundThatWasPaidOutHasNoLastPremium)
{
    // Both funds would have their last premium on 1 June 2029. This one stopped after six years
    // and has been paid out; the next stopped after two, inside the first five, and remains open.
    Add("paid out", "Y", "1.6.2010", 20, 30'000, "1.6.2016", {{"PlanInternalNo", 802}});
    Add("locked in", "Y", "1.6.2021", 9, 30'000, "1.6.2023", {{"PlanInternalNo", 802}});    // It may still be revived.
    EXPECT_EQ(Column(Print(MaturityRegister(), "1.6.2029", "1.6.2029", {{"kind", "P"}}), "PolicyNo"), "locked in 1");
    Claim(Add("another", "Y", "1.6.2010", 20, 1'000, "1.6.2024"), "DT", "1.5.2024");
    // The year 2018 lies before the death, and the first fund had stopped by then. A death must
    // not bring back premiums that had ended earlier.
    EXPECT_TRUE(print::IsEmpty(Print(PremiumCalendar(), {{"year", 2018}, {"statuses", "L,R,E,M"}}))) << "nor one up to a later death";
    EXPECT_TRUE(print::IsEmpty(Print(MaturityRegister(), "1.6.2029", "1.6.2029", {{"kind", "P"}}))) << "Nobody revives a dead man's.";
}

// The dues of a policy that began at the end of a month fall on the 28th after its first February.
TEST_P(PolicyLists, ADiscontinuedFundIsPaidOnItsDay)
{
    sample::LoadZeroDeaths(*db, {197, 835});
    plans::ForgetTariff();
    // The fund is paid 45 days after the first unpaid premium: from 15 March that leads to 29
    // April, and from 28 March to 12 May. Counting from the 30th, the day of the month on which
    // the second policy began, would miss it.
    for (const auto& [begun, unpaid, paid] : {std::tuple("15.9.2012", "15.3.2023", "29.4.2023"), {"30.9.2012", "28.3.2023", "12.5.2023"}}) {
        Add(begun, "E", begun, 16, 8'000, unpaid, {{"PlanInternalNo", 835}});
        EXPECT_GT(Total(Print(MaturityRegister(), paid, paid), "Amount Receivable"), 8'00'000) << begun;
    }
    // Whoever has paid for three years keeps his fund to the end.
    Add("kept", "M", "30.9.2008", 20, 8'000, "28.9.2011", {{"PlanInternalNo", 197}});
    // The premiums from September 2008 until August 2011 make three full years, so the fund isn't
    // paid out early but matures after 20 years, in September 2028. The 1 is the count.
    EXPECT_EQ(Column(Print(MaturityRegister(), "1.9.2028", "30.9.2028"), "PolicyNo"), "kept 1");
}

// Bela's death has ended the policy of both, and then it is claimed.
TEST_P(PolicyLists, NobodyIsToldOfANextPremiumOnAPolicyThatHasEnded)
{
    const Values ofBoth{{"PlanInternalNo", 89}, {"JointHolderInternalNo", 2}};
    const int couples = Add("1", "Y", "1.2.2020", 15, 10'000, "1.2.2025", ofBoth), hers = Add("2", "Y", "1.2.2020", 15, 10'000, "1.2.2025");
    Change("PolicyProposal", hers, {{"HolderInternalNo", 2}});
    // Three papers are asked for the same day, and the answers are joined with commas. Two commas
    // with nothing around them mean that none of the three names a next premium.
    const auto told = [&] {
        const Values own{{"policies", QString::number(couples)}, {"statuses", ""}};
        QStringList next{Printed(Print(PolicyStatus(), own).body[0], "FUP Date")[0], Printed(Print(PolicyRegister(), own).body[0], "FUP Date")[0],
                         After(Print(PolicyDataSheet(), {own[0]}).body, "FUP :").join(' ')};
        return next.join(", ");
    };
    EXPECT_EQ(told(), "01/02/2025, 01/02/2025, 01/02/2025");
    // The claim is entered on her own policy. The couple's policy has none yet and still has to be
    // taken as ended, since she is one of its two lives.
    Claim(hers, "DT", "1.6.2024");
    EXPECT_EQ(told(), ", , ");
    EXPECT_EQ(Line(Make(ClientDataSheet(), {{"members", "1"}}).body[0].blocks[4], "FUP"), "");
    // Now the couple's policy has a claim itself, which names her as the one who died. The papers
    // must not change their answer because of it.
    Enter("Maturity", "CLA", D("5.6.2024"), {{"PolicyPropInternalNo", couples}, {"MaturityType", "DT"}, {"DiedInternalNo", 2}, {"Amount", 1}});
    EXPECT_EQ(told(), ", , ");
}

// A fund for husband and wife pays her sum and goes on. His death ends it.
TEST_P(PolicyLists, ACouplesFundStaysListedAfterTheDeathOfTheWife)
{
    sample::LoadZeroDeaths(*db, {180});
    plans::ForgetTariff();
    const int policy = Add("77019", "Y", "1.9.2010", 20, 10'000, "1.9.2023", {{"PlanInternalNo", 197}});
    // Collects the names of those papers on which the policy number appears anywhere, on any page.
    // The number is an unusual one so that no amount or date contains it by chance.
    const auto listed = [&] {
        QStringList names;
        for (const auto& [list, chosen] : {std::pair<Entity, Values>{PremiumDue(), {{"from", D("1.9.2023")}, {"to", D("1.10.2024")}}},
                                           {PremiumCalendar(), {}},
                                           {PolicyRegister(), {{"order", "K"}}},
                                           {ClientDataSheet(), {{"members", "1"}}},
                                           {MaturityIntimation(), {{"from", D("1.9.2030")}, {"to", D("1.9.2030")}}}}) {
            const print::Pages pages = print::LayOut(std::make_shared<print::Report>(Print(list, chosen)));
            const auto names197 = [](const print::Item& item) { return item.text.contains("77019"); };
            if (std::ranges::any_of(pages.pages, [&](const auto& page) { return std::ranges::any_of(page.items, names197); })) names << list.name;
        }
        return names.join(", ");
    };
    const QString before = listed();
    // Four commas mean five names: each of the papers has to list the policy at first, or the
    // comparisons below would prove little.
    EXPECT_EQ(before.count(','), 4) << qPrintable(before);
    // The claim names the joint life as the one who died, and the policy goes on. The claim of the
    // next day names nobody else and so ends it.
    Enter("Maturity", "CLA", D("1.8.2023"), {{"PolicyPropInternalNo", policy}, {"MaturityType", "DT"}, {"DiedInternalNo", 2}, {"Amount", 1}});
    EXPECT_EQ(listed(), before);
    Claim(policy, "DT", "2.8.2023");
    EXPECT_EQ(listed(), "");
}

// They are neither to be paid nor do they earn a commission.
TEST_P(PolicyLists, WaivedPremiumsAreNone)
{
    // The proposer is Bela, and the rider put in below belongs to this policy. Her death becomes
    // known only through a claim on the other policy, which is hers.
    const int childs = Add("1", "Y", "1.9.2016", 20, 6'000, "1.9.2023", {{"ProposerInternalNo", 2}});
    Put(*db, "PolicyProposalRider",
        {{"PolicyPropInternalNo", childs}, {"PolicyProposalRiderInternalNo", 1}, {"RiderInternalNo", 2}, {"HolderInternalNo", 1}});
    // With September 2023 paid, the next premium is that of September 2024, which falls after the
    // death and is the one to be waived.
    Deposit(childs, D("2.9.2023"), 1);
    const int fathers = Add("2", "Y", "1.1.2010", 20, 1'000, "1.1.2025", {{"HolderInternalNo", 2}});
    // The first round is the proof that the premium and its commission are listed while she lives.
    // The claim is entered in the second, and both have to vanish.
    for (const bool isWaived : {false, true}) {
        if (isWaived) Claim(fathers, "DT", "1.6.2024");
        EXPECT_EQ(Column(Print(PremiumCalendar()), "Sep").contains("6,"), !isWaived);
        EXPECT_EQ(print::IsEmpty(Print(CommissionCalendar(), "1.9.2024", "30.9.2024", {{"statuses", "I,F"}})), isWaived);
    }
    // Eight premiums of 6,000, from 2016 to 2023, make 48,000. The waived ones aren't counted as
    // paid.
    EXPECT_EQ(Printed(Print(PolicyStatus(), {{"policies", QString::number(childs)}}).body[0], "Premium Paid").value(0), "48,000.00");
}

TEST_P(PolicyLists, NobodyIsCongratulatedOnNothing)
{
    // Lapsed after one premium, and a term insurance.
    Add("1", "Y", "1.9.2019", 20, 6'000, "1.9.2020", {{"PlanInternalNo", 75}});
    Add("2", "Y", "1.9.2014", 10, 1'000, "1.9.2024", {{"PlanInternalNo", 822}, {"Term", 10}});
    // The registers keep such policies and show the zero, so nothing seems forgotten; the last
    // figure is the total. A letter about an amount of nothing, however, isn't written.
    EXPECT_EQ(Column(Print(SurvivalBenefitRegister(), "1.9.2024", "1.9.2024"), "S.B. Amount"), "0.00 0.00");
    EXPECT_EQ(Column(Print(MaturityRegister(), "1.9.2024", "1.9.2024"), "Amount Receivable"), "0.00 0.00");
    for (const Entity& letters : {SurvivalBenefitIntimation(), MaturityIntimation()})
        EXPECT_TRUE(Print(letters, "1.9.2024", "1.9.2024").body.empty()) << qPrintable(letters.name);
}

// Plan 845 pays from the end of its premiums on, and plan 834 in the last five years, but not with the first of its options.
TEST_P(PolicyLists, OnlyBenefitsOfThePolicysOwnTermsFallDue)
{
    // With 15 paying years from 2010 the first benefit of plan 845 comes in 2025 and the ninth in
    // 2033. With 20 years it comes in 2030, which leaves four, and with 25 years in 2035, after
    // the period.
    const struct {
        const char* what;
        int payingYears;
        Values terms;
        QString numbers;    // of the benefits up to 2033
    } cases[]{{"paid for 15 years", 15, {{"PlanInternalNo", 845}, {"Term", 70}}, "1 2 3 4 5 6 7 8 9"},
              {"paid for 20 years", 20, {{"PlanInternalNo", 845}, {"Term", 70}}, "1 2 3 4"},
              {"paid for 25 years", 25, {{"PlanInternalNo", 845}, {"Term", 70}}, ""},
              {"a child's with benefits", 20, {{"PlanInternalNo", 834}, {"Term", 20}, {"SurvivalBenefitOption", 2}}, "1 2 3 4 5"},
              {"a child's without", 20, {{"PlanInternalNo", 834}, {"Term", 20}, {"SurvivalBenefitOption", 1}}, ""}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const int policy = Add("1", "Y", "1.9.2010", c.payingYears, 6'000, "1.9.2024", c.terms);
        // The policies of earlier cases stay in the book under the same number, so the list is
        // limited to this one by its key.
        const print::Report list = Print(SurvivalBenefitRegister(), "1.1.2011", "31.12.2033", {{"policies", QString::number(policy)}});
        EXPECT_EQ(Column(list, "S.B. No"), c.numbers);
        // An empty column passes, too. Where there are benefits, the first must have an amount.
        EXPECT_FALSE(Column(list, "S.B. Amount").startsWith("0.00"));
    }
}

TEST_P(PolicyLists, APensionThatBeginsIsAnnounced)
{
    Add("1", "Y", "1.9.2014", 10, 10'000, "1.9.2024", {{"PlanInternalNo", 818}, {"Term", 10}, {"Annuity", 7'500}, {"AnnuityMode", "Y"}});
    const print::Report letters = Print(MaturityIntimation(), "1.9.2024", "1.9.2024");
    ASSERT_EQ(letters.body.size(), 1u);
    // There is no sum to be paid at once. The amount is the yearly pension as entered, and both
    // papers have to say so, as it would otherwise be read as the whole maturity.
    EXPECT_EQ(Line(letters.body[0], "Maturity Amount"), "7,500.00");
    for (const print::Report& paper : {letters, Print(MaturityRegister(), "1.9.2024", "1.9.2024")})
        EXPECT_TRUE(Says(paper.body, "The amount of policy 1 is one instalment of the pension")) << qPrintable(paper.name);
}

// Its premiums stopped in 2017, and two years later its fund has bought the pension.
TEST_P(PolicyLists, APensionThatBeganEarlierIsNot)
{
    const Values pension{{"PlanInternalNo", 803}, {"Term", 10}, {"AnnuityMode", "Y"}};
    Add("1", "Y", "1.9.2014", 10, 20'000, "1.9.2017", pension);
    Add("2", "Y", "1.9.2014", 10, 20'000, "1.9.2024", pension);
    const print::Report list = Print(MaturityRegister(), "1.9.2024", "1.9.2024");
    // The first policy would also reach the end of its ten years on this day. Its pension has been
    // running since 2019, so only the second is listed.
    EXPECT_EQ(Column(list, "PolicyNo"), "2 1") << "and the count";
    for (const print::Block& letter : Print(MaturityIntimation(), "1.9.2024", "1.9.2024").body) EXPECT_EQ(Line(letter, "Policy No"), "2");
}

// Its sum stands in the tariff, which a new book doesn't have.
TEST_P(PolicyLists, AMaturityWithoutItsRatesIsAnnouncedWithoutAnAmount)
{
    Add("1", "Y", "1.9.2014", 10, 1'000, "1.9.2024", {{"PlanInternalNo", 165}, {"Term", 10}});
    // Unlike the surrender letter this one isn't refused: the day is worth announcing even without
    // the amount, and a sentence gives the reason for the gap.
    const print::Report letters = Print(MaturityIntimation(), "1.9.2024", "1.9.2024");
    ASSERT_EQ(letters.body.size(), 1u);
    EXPECT_TRUE(Says(letters.body, "The tariff lacks rates of plan 165."));
    const print::Report list = Print(MaturityRegister(), "1.9.2024", "1.9.2024");
    EXPECT_EQ(Printed(list.body[0], "Amount Receivable").value(0), "n/a");
}

TEST_P(PolicyLists, TheDataSheetTellsAPolicysHistory)
{
    // The appointee carries a number in brackets, which the sheet leaves out when it lists the
    // change.
    const int policy = Add("1", "Y", "1.2.2014", 20, 1'000, "1.2.2023", {{"Nominee", "Bela"}, {"Appointee", "Esha(2)"}});
    Add("2", "Y", "1.2.2014", 20, 1'000, "1.2.2023");
    Deposit(policy, D("5.2.2023"), 1, {{"ChequeNo", 4}});
    // The nominee is entered again with the same name and must not appear as a change. The half
    // rupee in the sum shows that amounts keep their decimals.
    Convert(policy, D("1.2.2024"), {{"SumAssured", 50'000.5}, {"Nominee", "Bela"}, {"Appointee", "Sarita(3)"}});
    Lend(policy, "2.9.2023", 10'000, "1.2.2024", 400, 480);
    // This marks the loan's instalments up to February as paid, which makes the one of 1 August
    // 2024 the first that is open.
    db->Run("update LoanInterestDue set InterestPaymentInternalNo = 1 where DueDate < '2024-08-01'");
    Billed(Bill("FEB", 2023, 1), policy, "1.2.2023", 50, 50);
    Claim(policy, "SB", "1.2.2024");
    // A sheet consists of several tables, and a caption may stand in any of them. All the tables
    // of the first sheet are searched and the cells found are joined; blocks without a table are
    // skipped.
    const auto column = [](const print::Report& report, const char* caption) {
        QStringList found;
        for (const print::Block& block : report.body.at(0).blocks)
            if (block.table) found << Printed(block, caption);
        return found.join(' ');
    };
    const print::Report sheets = Print(PolicyDataSheet());
    ASSERT_EQ(sheets.body.size(), 2u);
    EXPECT_EQ(column(sheets, "Mode of Payment"), "Portal");
    EXPECT_EQ(column(sheets, "Bill Month"), "FEB");
    EXPECT_EQ(column(sheets, "Claim Type"), "Survival Benefit");
    EXPECT_EQ(column(sheets, "Changed Value Of") + ' ' + column(sheets, "Previous Value") + ' ' + column(sheets, "New Value"),
              "SumAssured Appointee 1,00,000.00 Esha 50,000.50 Sarita");
    EXPECT_EQ(column(sheets, "1st Unpaid Loan Inst."), "01/08/2024");
    db->Run("update PolicyProposal set PolicyStatus = 'S' where PolicyPropInternalNo = :policy", {{"policy", policy}});
    EXPECT_EQ(column(Print(PolicyDataSheet()), "1st Unpaid Loan Inst."), "") << "the surrender has settled the loan";
    EXPECT_EQ(column(sheets, "1st Installment") + ' ' + column(sheets, "Remaining Installment"), "400.00 480.00") << "as the insurer's paper has it";
    // With no instalments entered, the sheet reckons them. Half a year costs 475, and the loan
    // began on 2 September, so the first instalment covers 152 days: 475 * 152 / 180 is 401 and a
    // fraction.
    db->Run("update Loan set FirstInstallment = 0, RemainingInstallment = 0");
    const print::Report reckoned = Print(PolicyDataSheet());
    EXPECT_EQ(column(reckoned, "1st Installment") + ' ' + column(reckoned, "Remaining Installment"), "401.00 475.00") << "152 days to 1 February";
    EXPECT_FALSE(Says(sheets.body[1], "Loan Taken"));
    EXPECT_EQ(column(Print(PolicyDataSheet(), {{"commission", false}}), "Bill Month"), "");
    // An empty choice of policies means none, while leaving the field alone, as above, prints them
    // all.
    EXPECT_TRUE(Print(PolicyDataSheet(), {{"policies", ""}}).body.empty());
}

TEST_P(PolicyLists, TheAnnexureHasJointLivesAndRiders)
{
    // Bela holds this policy and is the joint life of the next, so both belong to her annexure.
    // Policy 3, in which she has no part, must stay out.
    const int own = Add("2", "Y", "1.2.2014", 20, 1'000, "1.2.2025", {{"HolderInternalNo", 2}, {"AccidentAmount", 70'000}});
    const int joint = Add("1", "Y", "1.2.2016", 20, 1'000, "1.2.2025", {{"JointHolderInternalNo", 2}, {"AccidentAmount", 80'000}});
    Add("3", "Y", "1.2.2016", 20, 1'000, "1.2.2025");
    // The sum of each rider is its number times 1,00,000, so a printed amount tells which rider it
    // was taken from: 11,00,000 can only be rider 11.
    for (const auto& [policy, rider] : {std::pair{own, 1}, {own, 3}, {own, 6}, {joint, 11}, {joint, 12}})
        Put(*db, "PolicyProposalRider",
            {{"PolicyPropInternalNo", policy},
             {"PolicyProposalRiderInternalNo", rider},
             {"RiderInternalNo", rider},
             {"SumAssured", rider * 100'000}});
    const print::Report report = Print(PolicyAnnexure(), {{"record", 2}});
    EXPECT_EQ(Column(report, "Policy No"), "2 1");
    EXPECT_EQ(Column(report, "Term Rider S.A."), "1,00,000 11,00,000");
    EXPECT_EQ(Column(report, "Critical Illness S.A."), "3,00,000 12,00,000");
    // For the first policy the rider of 6,00,000 is shown and not the 70,000 entered on the policy
    // itself. The second has no such rider, so its own 80,000 is used.
    EXPECT_EQ(Column(report, "Amt of Accident Benefit Taken"), "6,00,000 80,000");
    Put(*db, "Member", {{"MemberInternalNo", 5}, {"Name", "Dina"}, {"PrintName", "Dina"}, {"FamilyInternalNo", 1}});
    EXPECT_TRUE(Says(Print(PolicyAnnexure(), {{"record", 5}}).body[1], "Total   0")) << "who has no policy says so";
    EXPECT_EQ(Refused([] { Print(PolicyAnnexure()); }), "Name must be entered");
}
