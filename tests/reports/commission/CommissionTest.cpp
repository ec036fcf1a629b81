/*
 * Enters policies, deposits, conversions and bills, prints the commission reports for a period and
 * compares their columns with amounts worked out by hand or with each other. In the tariff used
 * here a premium earns 25 percent in the first year, 7.5 in the second and third and 5 after that,
 * with a bonus of 40 percent of the first year's commission; many expected sums follow from this.
 * Billed is given the commission paid and then the commission due, and the difference is what
 * counts as short. Where a column has a total, it stands behind the rows in the compared text.
 */
#include "platform/print/Pages.h"
#include "reports/ReportBook.h"
#include "reports/commission/Reports.h"
#include <gmock/gmock.h>

using namespace reports;
using testing::ElementsAre;

// Adds to ReportBook the recovery of commission, which some cases set against what Billed has
// paid.
class CommissionReports : public ReportBook {
protected:
    // The amount is entered as a positive figure and reduces what bills have paid for the premium
    // of that due date. The key comes from GetNextId, so a case can call this repeatedly.
    void TakenBack(int bill, int policy, const char* due, double amount)
    {
        Put(*db, "CommissionRecovery",
            {{"CommissionRecoveryInternalNo", db->GetNextId("CommissionRecovery")},
             {"CommissionInternalNo", bill},
             {"PolicyPropInternalNo", policy},
             {"DueDate", D(due)},
             {"Amount", amount}});
    }
};
BOTH_ENGINES(CommissionReports);

TEST_P(CommissionReports, TheCalendarValuesEachPremiumByItsYear)
{
    Add("1", "Y", "15.5.2020", 4, 1'010, "15.5.2022");
    // A single premium earns 25 percent, here 2,500, and a bonus of 40 percent of that, 1,000,
    // which together make the 3,500 below.
    Add("2", "P", "31.3.2022", 1, 10'000, "", {{"HolderInternalNo", 2}});
    const print::Report year = Print(CommissionCalendar(), "1.4.2021", "31.3.2022", {{"statuses", "I,L,R,F"}});
    EXPECT_EQ(Column(year, "Due Date"), "15/05/2021 31/03/2022") << "a single premium on the last day, too";
    EXPECT_THAT(Printed(year.body[0], "Commission|2nd Year"), ElementsAre("76", "", "76"));
    EXPECT_THAT(Printed(year.body[0], "Commission|Bonus"), ElementsAre("", "1,000", "1,000"));

    // 252.50 and 50.50 go to the even rupee: 252 + 101 + 76 + 76 + 50.
    const print::Report whole = Print(CommissionCalendar(), {{"order", "T"}});
    EXPECT_EQ(Column(whole, "Total Comm."), "555 3,500 4,055");
    // The last maturity is that of the single premium, 20 years after 31.3.2022. So the 1 given to
    // Add is the number of years in which premiums are paid, not the length of the policy.
    EXPECT_TRUE(Says(whole.firstHeader, "(15/05/2020 to 31/03/2042)")) << "from the first commencement to the last maturity";
    const print::Report months = Print(CommissionCalendar(), "1.1.2020", "31.12.2021", {{"order", "S"}});
    EXPECT_EQ(Column(months, "Month Name"), "May 2020 May 2021");
    // May 2020 has the first year's 252 and its bonus of 101, which is 353; May 2021 has the 76 of
    // the second year.
    EXPECT_EQ(Column(months, "Total Commission"), "353 76 429");
    Add("3", "Y", "20.5.2020", 4, 1'010, "20.5.2022");
    EXPECT_EQ(Column(Print(CommissionCalendar(), "1.1.2020", "31.12.2021", {{"order", "S"}}), "Month Name"), "May 2020 May 2021")
        << "of both policies";
}

TEST_P(CommissionReports, ADayThatFebruaryHasCutBelongsToTheNextYearAllTheSame)
{
    // February cuts the monthly due day from the 31st to the 28th, and it stays there. The due of
    // 28/05/2022 is thus three days short of the anniversary, but it must count as second year:
    // 7.5 percent of 1,000 is 75, where the first year would give 250.
    Add("1", "M", "31.5.2021", 4, 1'000, "31.7.2021");
    const print::Report report = Print(CommissionCalendar(), "1.5.2022", "31.5.2022", {{"statuses", "I,L,R,F"}});
    EXPECT_EQ(Column(report, "Due Date"), "28/05/2022");
    EXPECT_THAT(Printed(report.body[0], "Commission|2nd Year"), ElementsAre("75", "75"));
}

TEST_P(CommissionReports, ABillNamesThePremiumOfTheDueWhateverConversionsMadeOfIt)
{
    const int policy = Add("1", "Y", "5.1.2020", 10, 12'000, "5.1.2021");
    for (const char* day : {"5.1.2021", "5.1.2022", "5.1.2023"}) Deposit(policy, D(day), 1, {{"PremiumAmount", 12'000}});
    // The change to quarterly premiums of 1,600 comes a year after the billed due date, so the
    // bill must go on showing 12,000.
    Convert(policy, D("5.1.2024"), {{"SumAssured", 50'000}, {"Mode", "Q"}, {"Premium", 1'600}});
    Billed(Bill("JAN", 2023, 1), policy, "5.1.2023", 300, 600);
    EXPECT_EQ(Column(Print(CommissionBill(), {{"month", "JAN"}, {"year", 2023}, {"no", 1}}), "Premium"), "12,000.00 12,000.00");
}

TEST_P(CommissionReports, ExpectedIsReceivedOutstandingAndShort)
{
    const int policy = Add("1", "Q", "1.1.2021", 10, 2'000, "1.4.2023");
    // The first three dues lie in the third year and earn 7.5 percent of 2,000, or 150 each; that
    // of 1.1.2024 begins the fourth year and earns 100. April is then billed in full and July with
    // 110, so October and January stay outstanding and 40 is short.
    for (const char* day : {"1.4.2023", "1.7.2023", "1.10.2023", "1.1.2024"}) Deposit(policy, D(day), 1);
    Billed(Bill("APR", 2023, 1), policy, "1.4.2023", 150, 150);
    Billed(Bill("JUL", 2023, 2), policy, "1.7.2023", 110, 150);
    const auto total = [](const Entity& report, const char* caption, const Values& chosen = {}) {
        return Total(Print(report, "1.4.2023", "31.3.2024", chosen), caption);
    };
    const Money outstanding = total(CommissionOutstanding(), "Commission Receivable");
    EXPECT_EQ(outstanding, 150 + 100);
    EXPECT_EQ(total(GapCommission(), "Commi. Receivable"), outstanding);
    EXPECT_EQ(total(ShortCommission(), "Net Receivable"), 40);
    EXPECT_EQ(Column(Print(ShortCommission(), "1.4.2023", "31.3.2024"), "Type of Commission").simplified(), "Second/Third Year");
    // The calendar's 550 must be what the other reports make together: 260 received, 250
    // outstanding and 40 short.
    EXPECT_EQ(total(CommissionCalendar(), "Total Commission", {{"order", "S"}}), total(CommissionRegister(), "Total") + outstanding + 40);
}

TEST_P(CommissionReports, ShortIsWhatAllBillsTogetherLackOfAPremium)
{
    const int policy = Add("1", "Q", "1.1.2021", 10, 2'000, "1.1.2024");
    const auto receivable = [] { return Column(Print(ShortCommission(), "1.4.2023", "31.3.2024"), "Net Receivable"); };
    const int first = Bill("JUL", 2023, 1), second = Bill("AUG", 2023, 1);
    Billed(first, policy, "1.7.2023", 146.7, 157.59);
    EXPECT_EQ(receivable(), "10.89 10.89");
    // With the payment taken back nothing is paid on this premium any more, and then it does not
    // count as short.
    TakenBack(second, policy, "1.7.2023", 146.7);
    EXPECT_EQ(receivable(), "") << "it was taken back";
    Billed(Bill("SEP", 2023, 1), policy, "1.7.2023", 146.7, 157.59);
    EXPECT_EQ(receivable(), "10.89 10.89") << "and paid anew";
    // Now 146.70 - 146.70 + 146.70 + 10.89 = 157.59, so nothing is lacking.
    Billed(Bill("OCT", 2023, 1), policy, "1.7.2023", 10.89, 157.59);
    EXPECT_EQ(receivable(), "");
}

TEST_P(CommissionReports, WhatIsTakenBackGoesByTheDaysOfBillsNotByTheirEntry)
{
    const int policy = Add("1", "Q", "1.1.2021", 10, 2'000, "1.1.2024");
    const int august = Bill("AUG", 2023, 1), july = Bill("JUL", 2023, 1);    // The newer one is entered first.
    const auto listed = [] {
        const print::Report report = Print(ShortCommission(), "1.4.2023", "31.3.2024");
        // The two columns are joined by a space, so a report without rows reads as a single space.
        return Column(report, "Bill Date") + ' ' + Column(report, "Net Receivable");
    };
    Billed(july, policy, "1.4.2023", 146.7, 157.59);
    TakenBack(july, policy, "1.4.2023", 146.7);
    EXPECT_EQ(listed(), " ") << "taken back in its own bill";
    Billed(july, policy, "1.7.2023", 146.7, 157.59);
    TakenBack(august, policy, "1.7.2023", 146.7);
    EXPECT_EQ(listed(), " ") << "taken back in the next one";
    // August takes back July's 146.70 and pays 100, so 157.59 - 100 = 57.59 is short.
    Billed(august, policy, "1.7.2023", 100, 157.59);
    EXPECT_EQ(listed(), "AUG/2023 57.59 57.59") << "and paid anew in that";
    // Here both payments count: 157.59 - 100 - 50 = 7.59, and with the 57.59 from above the total
    // is 65.18.
    Billed(july, policy, "1.10.2023", 100, 157.59);
    Billed(august, policy, "1.10.2023", 50, 157.59);
    EXPECT_EQ(listed(), "AUG/2023 AUG/2023 57.59 7.59 65.18") << "the last bill names the month";
}

TEST_P(CommissionReports, ListsByMonthHaveNoTotalsOfClients)
{
    for (const char* number : {"1", "2"}) Deposit(Add(number, "M", "1.1.2021", 10, 1'000, "1.1.2024"), D("5.2.2024"), 2);
    const auto totals = [](const print::Report& report) {
        const print::Sheet& list = ListIn(report.body[0]);
        QStringList texts;
        for (const auto& group : list.groups)
            if (group.hasFoot) texts << list.levels[size_t(group.level)].total.trimmed();
        return texts.join(", ");
    };
    EXPECT_EQ(totals(Print(CommissionOutstanding(), "1.2.2024", "29.2.2024", {{"order", "M"}})), "Month Total");
    EXPECT_EQ(totals(Print(CommissionCalendar(), "1.2.2024", "29.2.2024", {{"order", "D"}})), "Agency Total, {name} Total");
}

TEST_P(CommissionReports, WhatIsOutstandingOnAPremiumStaysWhenTheNextOnesChange)
{
    const int policy = Add("1", "Q", "1.1.2020", 10, 3'000, "1.1.2024");
    Deposit(policy, D("5.1.2024"), 1);
    Convert(policy, D("1.4.2024"), {{"Mode", "Y"}, {"Premium", 11'600}});
    // A report that took the present mode or premium would now come to another amount. The premium
    // of 1.1.2024 must keep its own terms: 5 percent of 3,000 is 150.
    db->Run("update CommissionRate set Percentage = 1 where Mode = 'Y'");
    const print::Report report = Print(CommissionOutstanding(), "1.1.2024", "31.1.2024");
    EXPECT_EQ(Column(report, "Premium"), "3,000.00");
    EXPECT_EQ(Column(report, "Commission Receivable"), "150.00 150.00");
}

TEST_P(CommissionReports, ThePremiumPaidWithAProposalIsOutstandingUntilItIsBilled)
{
    const auto propose = [&](int key, int policy, const char* deposited) {
        Put(*db, "Proposal", {{"ProposalInternalNo", key}, {"PolicyPropInternalNo", policy}, {"Premium", 1'000}, {"DepositDate", D(deposited)}});
    };
    // The last date is that of the next premium due. A year after commencement it tells that the
    // first premium is paid, though no Deposit was entered for it.
    const int policy = Add("1", "Y", "15.4.2024", 10, 1'000, "15.4.2025");
    propose(899, Add("2", "Y", "15.3.2024", 10, 1'000, "15.3.2025"), "1.4.2024");
    propose(900, policy, "2.5.2024");    // A joint policy has a proposal for each life, and one premium. The first one brought it.
    propose(901, policy, "2.6.2024");
    const auto outstanding = [&] { return Column(Print(CommissionOutstanding(), "1.5.2024", "31.5.2024"), "Commission Receivable"); };
    EXPECT_EQ(outstanding(), "250.00 250.00");
    Billed(Bill("MAY", 2024, 20), policy, "15.4.2024", 250, 250);
    EXPECT_EQ(outstanding(), "");

    // A next due date equal to the commencement means that no premium is paid yet, and this
    // outweighs the deposit date in the proposal.
    const int entered = Add("3", "Y", "20.4.2024", 10, 1'000, "20.4.2024");
    propose(902, entered, "2.5.2024");
    EXPECT_EQ(outstanding(), "") << "by the policy its first premium is unpaid";
    Deposit(entered, D("3.5.2024"), 1);
    EXPECT_EQ(outstanding(), "250.00 250.00") << "it was paid once, whoever entered it twice";
    propose(903, Add("4", "P", "25.4.2024", 1, 1'000, ""), "2.5.2024");
    EXPECT_EQ(outstanding(), "250.00 250.00 500.00");
}

TEST_P(CommissionReports, GapsFollowAConversionAndEndAtTheFirstUnpaidPremium)
{
    // Each gap must carry the mode and premium of its own time. Of the first policy, 25 percent of
    // 6,000 give 1,500 for a half-yearly premium, and 7.5 percent of 1,000 give 75 for a monthly
    // one.
    const int converted = Add("1", "H", "1.7.2021", 10, 6'000, "1.7.2022"), behind = Add("2", "Y", "1.4.2020", 10, 1'000, "1.4.2022");
    Convert(converted, D("1.7.2022"), {{"Mode", "M"}, {"Premium", 1'000}});
    Deposit(converted, D("1.8.2022"), 2);
    // This conversion lies beyond the first unpaid premium, that of 1.4.2022, and must leave no
    // trace. With 2020 billed below, the yearly premium of 2021 is this policy's one gap.
    Convert(behind, D("1.4.2024"), {{"Mode", "H"}, {"Premium", 510}});
    Billed(Bill("APR", 2020, 1), behind, "1.4.2020", 250, 250);
    const print::Report report = Print(GapCommission(), "1.1.2020", "31.12.2024", {{"order", "P"}});
    EXPECT_EQ(Column(report, "Due Date"), "01/07/2021 01/04/2021 01/01/2022 01/07/2022 01/08/2022");
    EXPECT_EQ(Column(report, "Mode"), "Hly Yly Hly Mly Mly");
    EXPECT_EQ(Column(report, "Commi. Receivable"), "1,500.0 75.0 1,500.0 75.0 75.0 3,225.0");
}

TEST_P(CommissionReports, GapsAreThoseOfPoliciesThatStillPayOrChangedTheirMode)
{
    Add("paid up", "Y", "1.4.2020", 3, 1'000, "1.4.2023");
    const int other = Add("other nominee", "Y", "1.4.2020", 10, 1'000, "1.4.2023");
    Convert(other, D("1.4.2022"), {{"Nominee", "Chitra"}});
    // Like the first policy it has three paying years, but the change of mode keeps it in the
    // list. The conversion above, which changed only the nominee, does not have that effect.
    const int mode = Add("mode", "Y", "1.4.2020", 3, 1'000, "");
    Convert(mode, D("1.4.2022"), {{"Mode", "H"}, {"Premium", 510}});
    Add("paying", "Y", "1.4.2020", 10, 1'000, "1.4.2021");
    EXPECT_EQ(Column(Print(GapCommission(), "1.4.2020", "31.3.2021", {{"order", "P"}}), "Policy No"), "mode paying");
}

TEST_P(CommissionReports, ABillStaysThatOfItsAgency)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Amber"}, {"AgencyCode", "2"}});
    const int bill = Bill("APR", 2023, 1), moved = Add("2", "Y", "1.4.2020", 10, 1'000, "");
    Billed(bill, Add("1", "Y", "1.4.2020", 10, 1'000, ""), "1.4.2023", 50, 50);
    Billed(bill, moved, "1.4.2023", 50, 50);
    // The policy changes its agency after it was billed. Both rows, numbers 0 and 1, must still
    // stand in one group under the agency of the bill.
    db->Run("update PolicyProposal set AgencyInternalNo = 2 where PolicyPropInternalNo = :moved", {{"moved", moved}});
    const print::Report report = Print(CommissionBill(), {{"month", "APR"}, {"year", 2023}, {"no", 1}});
    EXPECT_EQ(Column(report, "PolicyNo"), "1 2");
    EXPECT_EQ(ListIn(report.body[0]).groups[0].name, "Agency : Kulkarni");
    EXPECT_EQ(ListIn(report.body[0]).groups[0].last, 1);
}

TEST_P(CommissionReports, APlanWithoutRatesIsNamed)
{
    Deposit(Add("1", "Y", "1.6.2020", 10, 1'000, "1.6.2024", {{"PlanInternalNo", 75}}), D("1.6.2024"), 1);
    for (const Entity& report : {CommissionCalendar(), CommissionOutstanding(), GapCommission()})
        EXPECT_TRUE(Says(Print(report).body, "The tariff lacks rates of plan 75.")) << qPrintable(report.name);
    EXPECT_EQ(Column(Print(CommissionOutstanding()), "Commission Receivable"), "n/a n/a") << "So is the total.";
}

TEST_P(CommissionReports, ABillIsSettledByBands)
{
    // This has to come before the first Bill: without a choice the report takes the latest bill,
    // and it is refused here because there is none.
    EXPECT_EQ(Refused([] { Print(CommissionBill()); }), "Bill Year cannot be blank");
    const int policy = Add("1", "M", "31.1.2021", 10, 1'000, "31.5.2024");
    Bill("MAR", 2024, 9);
    const int bill = Bill("APR", 2024, 2, {{"TDS", 20}, {"Surcharge", 1}, {"Other", -50}, {"Pension", 30}, {"CollectionCentre", 4}});
    Billed(bill, policy, "31.12.2021", 250, 250, 100);
    Billed(bill, policy, "31.12.2023", 75, 75);
    // The policy began on 31.1.2021, yet a due on 1.1.2024 already counts as fourth year: the
    // month decides, not the day.
    Billed(bill, policy, "1.1.2024", 50, 50);
    // TakenBack would set a due date. These rows have none and so belong to no policy year, which
    // the report shows as a dash.
    for (const int key : {1, 2})
        Put(*db, "CommissionRecovery",
            {{"CommissionRecoveryInternalNo", key}, {"CommissionInternalNo", bill}, {"PolicyPropInternalNo", policy}, {"Amount", 5}});

    const print::Report report = Print(CommissionBill());
    EXPECT_EQ(Column(report, "Pol. Year"), "1 2-3 4 -");
    EXPECT_THAT(After(ListIn(report.body[0]).groups[0].footer, "Net Amount :"), ElementsAre("368.00")) << "375 + 100 - 50 - 10 - 20 - 1 - 30 + 4";
    // Bands count from 0, so 1 stands for the years 2-3.
    const print::Report renewals = Print(CommissionBill(), {{"band", 1}});
    EXPECT_EQ(Column(renewals, "Due Date"), "31/12/2023");
    EXPECT_TRUE(ListIn(renewals.body[0]).groups[0].footer.empty()) << "a part of the bill has no net amount";
}

TEST_P(CommissionReports, TheSummaryOfABillStandsBelowItsHeading)
{
    const int policy = Add("1", "M", "1.1.2021", 10, 1'000, "1.1.2024"), bill = Bill("APR", 2023, 1);
    for (int lines = 1; lines <= 60; ++lines) {    // At some length the page ends here.
        Billed(bill, policy, "1.4.2023", 50, 50);
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(Print(CommissionBill())));
        const auto pageOf = [&](const QString& text) {
            return std::ranges::find_if(pages.pages,
                                        [&](const print::Page& page) { return std::ranges::count(page.items, text, &print::Item::text); });
        };
        // Were both texts missing, pageOf would return end() twice and the comparison below would
        // hold, so one of them is looked for first.
        ASSERT_NE(pageOf("Commission Summary"), pages.pages.end());
        EXPECT_EQ(pageOf("Commission Summary"), pageOf("Total Commission")) << lines;
    }
}

TEST_P(CommissionReports, TheRegisterTakesABillsNumberForItsDay)
{
    const int policy = Add("1", "Y", "1.2.2023", 10, 1'000, "1.2.2025");
    // The numbers 40 and 30 go beyond the 29 days of this February, yet both bills must be listed
    // in it, the lower number first.
    Bill("FEB", 2024, 40);
    // The figures fit the payments below: 240 + 75 + 96 = 411, and 411 - 5 + 2 - 20 + 7 = 395, the
    // net amount. A cheque of 385 leaves a balance of 10.
    const int bill =
        Bill("FEB", 2024, 30, {{"NetAmount", 395}, {"ChequeAmount", 385}, {"TDS", 5}, {"Other", 2}, {"Pension", 20}, {"CollectionCentre", 7}});
    Bill("MAR", 2024, 1);
    Billed(bill, policy, "1.2.2023", 240, 250, 96);
    Billed(bill, policy, "1.2.2024", 75, 75);
    const print::Report report = Print(CommissionRegister(), "1.2.2024", "29.2.2024");
    EXPECT_EQ(Column(report, "Bill No"), "FEB-2024-30 FEB-2024-40");
    // Bill 40 has no payments and prints an empty cell, not a zero.
    EXPECT_THAT(Printed(report.body[0], "First Year"), ElementsAre("240.00", "", "240.00"));
    EXPECT_EQ(Total(report, "Total"), 240 + 75 + 96);
    EXPECT_EQ(Total(report, "Balance"), 10);
    EXPECT_EQ(Total(report, "Total") - Total(report, "Less T.D.S.") + Total(report, "Add/Less Others") - Total(report, "Less Pension") +
                  Total(report, "Add Comm. On Payment Coll"),
              Total(report, "Net Amount"));
    EXPECT_TRUE(Printed(report.body[0], "Less Mediclaim").isEmpty()) << "No bill has any.";
}
