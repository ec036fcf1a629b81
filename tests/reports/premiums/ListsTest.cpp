/*
 * Tests the lists of premiums, deposits, loan interest and commission, and whether reminders and
 * certificates agree with them. A test enters policies with Add, giving number, mode,
 * commencement, years of paying, premium and first unpaid date, and may change them with Convert,
 * Deposit, Lend or Claim. It then prints a report and compares a column or a total. Column joins
 * the cells with blanks and takes in the total where one is printed, so "475 475" is one line and
 * its sum. Many results depend on today's date, which TodayIs sets.
 */
#include "platform/print/Pages.h"
#include "reports/ReportBook.h"
#include "reports/commission/Reports.h"
#include "reports/premiums/Reports.h"

using namespace reports;

class PremiumLists : public ReportBook {};
BOTH_ENGINES(PremiumLists);

TEST_P(PremiumLists, OutstandingBeginsWhenGraceEnds)
{
    Add("1", "M", "1.1.2023", 10, 100, "1.3.2023");
    Add("2", "Q", "31.10.2022", 10, 300, "31.1.2023");
    Add("3", "M", "1.1.2022", 10, 100, "1.12.2022");    // Its first unpaid premium lies before the period.
    // A monthly premium has 15 days of grace and a quarterly one 30. Policy 2, unpaid since 31
    // January, is listed from 2 March on, and policy 1, unpaid since 1 March, from 16 March on.
    for (const auto& [today, listed] : {std::pair("1.3.2023", ""), {"2.3.2023", "2"}, {"15.3.2023", "2"}, {"16.3.2023", "1 2"}}) {
        TodayIs(D(today));
        EXPECT_EQ(Column(Print(PremiumOutstanding(), "1.1.2023", "31.3.2023", {{"order", "P"}}), "Policy No"), listed) << today;
    }
}

TEST_P(PremiumLists, EachGroupOfWhatIsOutstandingCanHaveItsPage)
{
    for (const int holder : {1, 2}) Add(qPrintable(QString::number(holder)), "Y", "1.1.2021", 9, 100, "1.1.2024", {{"HolderInternalNo", holder}});
    // Both holders belong to one family and one area, so F and A have a single group and need one
    // page, while H and P have two. The cover of 2,00,000 is 1,00,000 for each of the two
    // policies.
    for (const auto& [order, pages] : {std::pair("F", 1), {"H", 2}, {"P", 2}, {"A", 1}}) {
        const print::Report report = Print(PremiumOutstanding(), "1.1.2024", "10.6.2024", {{"order", order}, {"newPage", true}});
        EXPECT_EQ(print::LayOut(std::make_shared<print::Report>(report)).pages.size(), size_t(pages)) << order;
        EXPECT_EQ(Total(report, "Sum Assured"), QString(order) == "A" ? 2'00'000 : 0) << "only areas are compared by their cover";
    }
}

TEST_P(PremiumLists, OutstandingEndsWithTheLastPremium)
{
    // Three years of half-yearly premiums from January 2021 end with that of 1 July 2023, so one
    // is pending although the period goes on. The surrendered policy adds nothing, which leaves
    // 1,000 without late fee and tax.
    Add("1", "H", "1.1.2021", 3, 1'000, "1.7.2023", {{"HolderInternalNo", 2}});
    Claim(Add("2", "H", "1.1.2021", 9, 1'000, "1.7.2023"), "SU", "1.9.2023");
    const print::Report report = Print(PremiumOutstanding(), "1.1.2023", "10.6.2024");
    EXPECT_EQ(Column(report, "Prem Pend"), "1");
    EXPECT_EQ(Total(report, "Due Amount") - Total(report, "Late Fee") - Total(report, "G.S.T.|L.Fee"), 1'000);
}

TEST_P(PremiumLists, WhatIsOwedFollowsAChangeOfModeDatedAhead)
{
    const int policy = Add("1", "M", "1.1.2020", 10, 1'000, "1.6.2024", {{"HolderInternalNo", 2}});
    // June and July are still owed at 1,000 each, and August brings the first yearly premium of
    // 11,500: three premiums, 13,500 in all.
    Convert(policy, D("1.8.2024"), {{"Mode", "Y"}, {"Premium", 11'500}});
    const print::Report list = Print(PremiumDue(), "1.6.2024", "31.12.2024");
    EXPECT_EQ(Column(list, "Prem Pend"), "3");
    EXPECT_EQ(Total(list, "Due Amount"), 2 * 1'000 + 11'500);
    // The reminder adds the late fee and its tax to the same 13,500, so the rest must equal those
    // two columns.
    EXPECT_EQ(Total(Print(PremiumReminder(), "1.6.2024", "31.12.2024", {{"order", "H"}}), "Due Amount") - 13'500,
              Total(Print(PremiumReminder(), "1.6.2024", "31.12.2024", {{"order", "H"}}), "Late Fee") +
                  Total(Print(PremiumReminder(), "1.6.2024", "31.12.2024", {{"order", "H"}}), "G.S.T.|L.Fee"));
}

TEST_P(PremiumLists, DepositsOfOneMonthInTwoYearsStayApart)
{
    const int policy = Add("1", "Y", "5.1.2021", 10, 1'000, "5.1.2023");
    // The first deposit comes to 1,000 + 5 + 2 = 1,007, the second to 1,000 + 22.50. The third
    // lies a day after the period. ChequeNo 2 prints as Cheque and 1 as Cash.
    Deposit(policy, D("5.1.2023"), 1, {{"PremiumAmount", 1'000}, {"LateFee", 5}, {"OtherAmount", 2}, {"ChequeNo", 2}});
    Deposit(policy, D("31.1.2024"), 1, {{"PremiumAmount", 1'000}, {"ServiceTax", 22.5}, {"ChequeNo", 1}});
    Deposit(policy, D("1.2.2024"), 1, {{"PremiumAmount", 1'000}});
    const print::Report report = Print(PremiumDepositRegister(), "5.1.2023", "31.1.2024", {{"order", "M"}});
    EXPECT_EQ(Column(report, "Net Amount"), "1,007.00 1,022.50 2,029.50");
    EXPECT_EQ(Column(report, "Mode of Payment"), "Cheque Cash");
    // The groups of level 0 are the months: January 2023 and January 2024 must not fall into one.
    EXPECT_EQ(std::ranges::count(ListIn(report.body[0]).groups, 0, &print::Sheet::Group::level), 2);
}

TEST_P(PremiumLists, ADayIsAddedUpOnceItsMonthHasSeveralDeposits)
{
    const int policy = Add("1", "M", "5.1.2021", 10, 1'000, "5.1.2023");
    for (const char* day : {"5.1.2023", "7.1.2023", "5.2.2023"}) Deposit(policy, D(day), 1, {{"PremiumAmount", 1'000}});
    const print::Report report = Print(PremiumDepositRegister(), "1.1.2023", "28.2.2023", {{"order", "M"}});
    // The groups of level 1 are the days. On 5 January the month has one deposit and the day needs
    // no foot; 7 January brings the second and gets one; February starts afresh.
    std::vector<bool> totals;
    for (const print::Sheet::Group& group : ListIn(report.body[0]).groups)
        if (group.level == 1) totals.push_back(group.hasFoot);
    EXPECT_EQ(totals, (std::vector{false, true, false}));
}

// An import of June 2024 tells that five quarters were paid, and nobody knows the days.
TEST_P(PremiumLists, TheRegisterAndTheCertificateAgreeWhenPremiumsWerePaid)
{
    const int policy = Add("1", "Q", "5.1.2021", 10, 1'000, "5.4.2023");
    // The five quarters fell due from 5 April 2023 to 5 April 2024. PaidWhenDue spreads them over
    // these days instead of 10 June 2024, so four belong to the first year and one to the second,
    // each on a line of its own.
    Deposit(policy, D("10.6.2024"), 5, {{"PremiumAmount", 5'000}, {"PaidWhenDue", true}});
    for (const auto& [year, from, to, paid] : {std::tuple(2023, "1.4.2023", "31.3.2024", 4'000), {2024, "1.4.2024", "31.3.2025", 1'000}}) {
        const print::Report report = Print(PremiumDepositRegister(), from, to);
        EXPECT_EQ(Total(report, "Total Premium"), paid);
        EXPECT_EQ(Printed(report.body[0], "No of Inst.").join(' '), year == 2023 ? "1 1 1 1" : "1");
        EXPECT_EQ(Printed(Make(PremiumCertificate(), {{"year", year}}).body.at(0), "Premium Paid").last(), print::ShownText(paid, "#,0.00"));
    }
}

// On the days on which these premiums fell due.
TEST_P(PremiumLists, TheCertificateCountsWhatAPolicyHadPaidWhenItWasEntered)
{
    // No deposits are entered for these cases: what was paid follows from the dues between the
    // commencement and the first unpaid date, that date excluded. A monthly policy from 28 March
    // to 28 June 2022 has paid once in the first year and twice, in April and May, in the second.
    // Quarters from 31 December 2022 fall on the last days of March, June and September, two in
    // each of the two later years. A dash stands for a year without a certificate.
    const struct {
        const char *mode, *commencement, *firstUnpaid, *certified;    // In the years from April 2021, 2022 and 2023.
    } cases[] = {{"Y", "5.5.2022", "5.5.2023", "- 1,000.00 -"},
                 {"Y", "5.5.2022", "5.5.2022", "- - -"},
                 {"M", "28.3.2022", "28.6.2022", "1,000.00 2,000.00 -"},
                 {"Q", "31.12.2022", "31.12.2023", "- 2,000.00 2,000.00"},
                 {"P", "5.5.2022", "", "- 1,000.00 -"},
                 {"H", "5.5.2015", "5.5.2024", "2,000.00 2,000.00 2,000.00"},
                 {"M", "31.1.2013", "31.5.2022", "12,000.00 1,000.00 -"},    // lapsed
                 {"Y", "5.5.2012", "5.5.2022", "1,000.00 - -"},              // has paid its last premium
                 {"P", "5.5.2019", "", "- - -"}};
    int number = 0;
    for (const auto& c : cases) {
        const int policy = Add(qPrintable(QString::number(++number)), c.mode, c.commencement, 10, 1'000, c.firstUnpaid);
        QStringList certified;
        for (const int year : {2021, 2022, 2023}) {
            const print::Report report = Make(PremiumCertificate(), {{"year", year}, {"policies", QString::number(policy)}});
            certified << (report.body.empty() ? "-" : Line(report.body[0], "Premium Paid"));
        }
        EXPECT_EQ(certified.join(' '), c.certified) << number;
    }

    // What is paid since stands beside it, and the premium that went with a proposal counts on its own day.
    const int policy = Add("9", "H", "5.5.2022", 10, 1'000, "5.11.2022");
    Deposit(policy, D("5.11.2022"), 1, {{"PremiumAmount", 1'000}});
    const auto certified = [&] {
        return Line(Make(PremiumCertificate(), {{"year", 2022}, {"policies", QString::number(policy)}}).body.at(0), "Premium Paid");
    };
    EXPECT_EQ(certified(), "2,000.00");
    Put(*db, "Proposal", {{"ProposalInternalNo", 900}, {"PolicyPropInternalNo", policy}, {"Premium", 1'000}, {"DepositDate", D("30.3.2022")}});
    EXPECT_EQ(certified(), "1,000.00");
}

TEST_P(PremiumLists, EachPolicyOnAReceiptHasItsOwnPremium)
{
    const int first = Add("1", "Y", "5.1.2021", 10, 1'000, "5.1.2024", {{"Premium2", 2'000}, {"Premium2DOC", D("5.1.2023")}}),
              second = Add("2", "Y", "5.1.2021", 10, 500, "5.1.2022");
    // The condition 1 = 0 fetches no rows, so the record set has the columns of the table and
    // takes just the new row.
    RecordSet more(*db, "select * from PremiumDeposit where 1 = 0", "PremiumDeposit");
    // Deposit enters the first policy's row and returns the number of the receipt. The second row
    // takes the same number with a new detail number, so one receipt covers two policies.
    Fill(more, WithRequired("PremiumDeposit", {{"PremiumDepositInternalNo", Deposit(first, D("5.1.2024"), 1, {{"PremiumAmount", 2'000}})},
                                               {"PremiumDepositDetailInternalNo", db->GetNextId("PremiumDeposit")},
                                               {"PolicyPropInternalNo", second},
                                               {"NoOfInstallment", 1},
                                               {"PremiumAmount", 500}}));
    db->ApplyUpdatesInTransaction({&more});
    EXPECT_EQ(Column(Print(PremiumDepositRegister(), "1.1.2024", "31.1.2024", {{"order", "P"}}), "Premium"), "2,000.00 500.00");
}

TEST_P(PremiumLists, TheCalendarProjectsWhatIsNotPosted)
{
    Add("1", "Q", "10.2.2022", 3, 1'000, "10.8.2023");
    Add("2", "P", "10.2.2020", 1, 9'000, "");
    const struct {
        int year;
        bool financial;
        const char* dues;
    } cases[] = {{2021, false, ""},
                 {2022, false, "10/02/2022 10/05/2022 10/08/2022 10/11/2022"},
                 {2023, true, "10/05/2023 10/08/2023 10/11/2023 10/02/2024"},
                 {2024, true, "10/05/2024 10/08/2024 10/11/2024"},
                 {2025, false, ""}};
    // Three years of quarters run from 10 February 2022 to 10 November 2024. The calendar fills in
    // those before the first unpaid one and those to come, but none outside these years. The
    // detailed list and the quick look must add up to the same amount.
    for (const auto& c : cases) {
        const Values year{{"year", c.year}, {"financial", c.financial}};
        const print::Report list = Print(PremiumCalendar(), Or(year, {{"type", "D"}}));
        EXPECT_EQ(Column(list, "Due Date"), c.dues) << c.year;
        EXPECT_EQ(Total(list, "Premium Amount"), Total(Print(PremiumCalendar(), year), "Total")) << c.year;
    }

    EXPECT_EQ(Column(Print(PremiumCalendar(), {{"year", 2022}, {"type", "D"}, {"order", "H"}}), "Due Date"), "10/02/2022")
        << "the first one was paid with the proposal";

    // Posted dues carry their tax of 2.25 %, cut to whole rupees.
    const print::Report quick = Print(PremiumCalendar(), {{"year", 2023}, {"financial", true}});
    EXPECT_EQ(ListIn(quick.body[0]).columns[2].caption, "Apr");
    // The premium of May lies before the first unpaid one and is projected as a plain 1,000. That
    // of February is posted with its tax: 1,022.50, cut to 1,022.
    EXPECT_EQ(Total(quick, "May"), 1'000);
    EXPECT_EQ(Total(quick, "Feb"), 1'022);
    EXPECT_TRUE(Says(quick.firstHeader, "(2023-24)"));
    EXPECT_TRUE(Says(ListIn(quick.body[0]).groups[0].footer, "single premium from different years"));
    EXPECT_EQ(Refused([] { Print(PremiumCalendar(), {{"statuses", ""}}); }), "Atleast one Status should be selected");
}

TEST_P(PremiumLists, CalendarsExpectNothingOnceAPolicyHasEnded)
{
    Claim(Add("1", "Q", "10.2.2022", 10, 1'000, "10.5.2024"), "SU", "1.6.2024");
    const Values surrendered{{"statuses", "S"}};
    EXPECT_EQ(Column(Print(PremiumCalendar(), Or(surrendered, {{"type", "D"}})), "Due Date"), "10/02/2024 10/05/2024");
    EXPECT_EQ(Column(Print(CommissionCalendar(), "1.1.2024", "31.12.2025", surrendered), "Due Date"), "10/02/2024 10/05/2024");

    // Sixty days after the first unpaid premium the insurer pays a fund out, or buys a pension with it. Others can be revived for six years.
    const QString wholeYear = "10/02/2024 10/05/2024 10/08/2024 10/11/2024";
    // Plans 802 and 803 end sixty days after the first unpaid premium: for 10 February 2024 that
    // is already past in June 2024, for 10 May not yet. With plan 14 six years count, so May 2018
    // is too long ago and August 2018 is not. An ended policy loses even the dues of February and
    // May.
    for (const auto& [plan, unpaid, dues] : {std::tuple(802, "10.2.2024", QString()),
                                             {802, "10.5.2024", wholeYear},
                                             {803, "10.2.2024", QString()},
                                             {803, "10.5.2024", wholeYear},
                                             {14, "10.5.2018", QString()},
                                             {14, "10.8.2018", wholeYear}}) {
        db->Run("delete from PolicyProposal");
        Add("2", "Q", "10.2.2014", 20, 10'000, unpaid, {{"PlanInternalNo", plan}});
        EXPECT_EQ(Column(Print(PremiumCalendar(), {{"type", "D"}}), "Due Date"), dues) << plan << ' ' << unpaid;
    }
    // Four dates with two strokes each make eight.
    EXPECT_EQ(Column(Print(PremiumCalendar(), {{"type", "D"}, {"year", 2017}}), "Due Date").count('/'), 8) << "what was paid stays";
}

TEST_P(PremiumLists, TheDetailedCalendarRepeatsTheLastPostedAmount)
{
    Add("1", "Q", "10.2.2022", 10, 1'000, "10.5.2024");
    db->Run("delete from PremiumDue where DueDate > :last", {{"last", D("10.5.2024")}});
    // February was paid before and is plain; May is the last posted due, and its 1,022 is repeated
    // for August and November. The section cuts off the total.
    EXPECT_EQ(Column(Print(PremiumCalendar(), {{"type", "D"}}), "Premium Amount").section(' ', 0, 3), "1,000 1,022 1,022 1,022");
    EXPECT_EQ(Total(Print(PremiumCalendar()), "Nov"), 1'000) << "the quick look projects the plain premium";
}

TEST_P(PremiumLists, TheCalendarFollowsAChangeOfMode)
{
    const int policy = Add("1", "Q", "10.1.2020", 10, 1'000, "10.4.2024", {{"HolderInternalNo", 2}});
    Convert(policy, D("10.7.2024"), {{"Mode", "H"}, {"Premium", 1'990}});
    Deposit(policy, D("10.4.2024"), 1);
    EXPECT_EQ(Column(Print(PremiumCalendar(), {{"type", "D"}}), "Premium Amount").section(' ', 0, 2), "1,000 1,000 1,990");
    // January and April at 1,000 and July at 1,990. The next half-yearly premium falls into
    // January 2025.
    EXPECT_EQ(Total(Print(PremiumCalendar()), "Total"), 3'990) << "nothing is projected into October";

    // From next year on the policy is paid by the year, though it still shows the monthly premiums that are due before.
    Convert(Add("2", "M", "1.1.2020", 10, 1'000, "1.5.2024"), D("1.1.2025"), {{"Mode", "Y"}, {"Premium", 11'500}});
    // The first date is that of policy 2, now yearly; the other two are the half-yearly ones of
    // policy 1.
    EXPECT_EQ(Column(Print(PremiumCalendar(), {{"year", 2029}, {"type", "D"}}), "Due Date"), "01/01/2029 10/01/2029 10/07/2029");

    // A single premium for the rest has a paying term of its own.
    Convert(Add("3", "Y", "1.3.2015", 10, 1'000, "1.3.2023"), D("1.3.2023"), {{"Mode", "P"}, {"PremiumPayingTerm", 1}, {"Premium", 1'900}});
    // The paying term of 1 counts from the change in 2023, so the yearly premium of 2019 is still
    // shown.
    EXPECT_EQ(Column(Print(PremiumCalendar(), {{"year", 2019}, {"type", "D"}}), "Due Date"), "01/03/2019");

    // With a shorter paying term nothing is left to pay.
    db->Run("delete from PolicyProposal");
    // Eight premiums from March 2015 end with that of March 2022, before the change.
    Convert(Add("4", "Y", "1.3.2015", 10, 1'000, "1.3.2023"), D("1.3.2023"), {{"PremiumPayingTerm", 8}});
    for (const auto& [year, dues] : {std::pair(2022, "01/03/2022"), {2024, ""}})
        EXPECT_EQ(Column(Print(PremiumCalendar(), {{"year", year}, {"type", "D"}}), "Due Date"), dues);
}

TEST_P(PremiumLists, LoanInterestCountsOnceForEachPolicy)
{
    // Paid up when it was entered, the policy has no premium dues. Half a year at 9.5 % of 10,000 is 475.
    const int policy = Add("1", "Y", "1.2.2005", 10, 1'000, "1.2.2015", {{"Term", 30}});
    // Lend takes the day and amount of the loan, the first due date, the interest due then and
    // that of a full half-year.
    Lend(policy, "1.8.2023", 10'000, "1.2.2024", 475, 475);
    for (const char* order : {"F", "H", "P", "A", "D"}) {
        const print::Report report = Print(LoanReminder(), "1.1.2024", "31.12.2024", {{"order", order}});
        // February and August have a line each, and both show the policy's whole 950. The third
        // value is the total, which must count it once and not come to 1,900.
        EXPECT_EQ(Column(report, "Total Pending"), "950 950 950") << order;
        EXPECT_EQ(Total(report, "Late Fee"), 0) << order;
    }
    const print::Report report = Print(LoanReminder(), "1.1.2024", "10.6.2024");
    EXPECT_EQ(Column(report, "Total Pending"), "475 475");
    EXPECT_EQ(Total(report, "Late Fee"), 0) << "The interest since the first of February falls due in August.";
    EXPECT_EQ(Column(Print(LoanReminder(), "1.1.2023", "31.1.2024"), "Policy No"), "");
    // Within one year the dates are printed without it; once the list reaches 2025 they are given
    // in full.
    for (const auto& [to, dates] : {std::pair("31.12.2024", "Feb 01 Aug 01"), {"1.2.2025", "01/02/2024 01/08/2024 01/02/2025"}})
        EXPECT_EQ(Column(Print(LoanReminder(), "1.1.2024", to, {{"order", "D"}}), "Due Date"), dates);
}

TEST_P(PremiumLists, LateLoanInterestGrowsAndWhatIsPaidIsNotDue)
{
    // Half-years of 475 since February 2023: 16, 10 and 4 months late at 9.5 %, they have grown by 114; the last two by 56.
    const int policy = Add("1", "Y", "1.2.2005", 10, 1'000, "1.2.2015", {{"Term", 30}});
    Lend(policy, "1.8.2022", 10'000, "1.2.2023", 475, 475);
    const auto pending = [](const char* order) {
        return Column(Print(LoanReminder(), "1.1.2023", "10.6.2024", {{"order", order}}), "Total Pending");
    };
    // Three half-years of 475 and the growth of 114 make 1,539, shown on each of the three lines
    // and once in the total.
    EXPECT_EQ(pending("F"), "1,539 1,539 1,539 1,539");
    EXPECT_EQ(Total(Print(LoanReminder(), "1.1.2023", "31.12.2025"), "Late Fee"), 114) << "as much as today, however far the list reaches";
    // A payment number in this column is what marks the interest as paid. The other two half-years
    // and their 56 leave 1,006.
    db->Run("update LoanInterestDue set InterestPaymentInternalNo = 1 where DueDate = :first", {{"first", D("1.2.2023")}});
    for (const char* order : {"F", "D"}) EXPECT_EQ(pending(order), "1,006 1,006 1,006") << order;
}

TEST_P(PremiumLists, EachLoanHasItsLineInTheCalendar)
{
    const int policy = Add("1", "Y", "1.2.2005", 25, 1'000, "1.2.2025", {{"Term", 25}});
    const int first = Lend(policy, "1.8.2023", 10'000, "1.2.2024", 470, 475);
    const int paid = Enter("InterestPayment", "PLD", D("1.2.2024"),
                           {{"InterestPaymentDetailInternalNo", 1}, {"PolicyPropInternalNo", policy}, {"NoOfInstallment", 1}});
    db->Run("update LoanInterestDue set InterestPaymentInternalNo = :paid, InterestPaymentDetailInternalNo = 1 where LoanInternalNo = :loan and "
            "DueDate = :due",
            {{"paid", paid}, {"loan", first}, {"due", D("1.2.2024")}});
    Lend(policy, "1.3.2024", 20'000, "1.8.2024", 790, 950);
    const print::Report report = Print(LoanInterestCalendar());
    EXPECT_EQ(Column(report, "Total"), "470 790 1,260");
    // The leading blank is the empty cell of the first loan. From the second loan on, interest is
    // charged on the 20,000 that include the first 10,000.
    EXPECT_EQ(Column(report, "Aug"), " 790 790");
    EXPECT_EQ(Column(report, "Loan Amt"), "10,000 20,000 20,000") << "the second loan includes the first";
    // This year begins in April 2024, so the 470 of February is outside it.
    EXPECT_EQ(Total(Print(LoanInterestCalendar(), {{"type", "D"}, {"financial", true}}), "Interest Amount"), 790 + 950);
    db->Run("update PolicyProposal set PlanInternalNo = 89, JointHolderInternalNo = 2 where PolicyPropInternalNo = :policy", {{"policy", policy}});
    // The death is claimed under another policy of member 2, but it also ends the one on which
    // member 2 is the joint holder. Just the interest of February remains.
    Claim(Add("9", "Y", "1.3.2015", 5, 1'000, "1.3.2020", {{"HolderInternalNo", 2}}), "DT", "1.6.2024");
    EXPECT_EQ(Column(Print(LoanInterestCalendar()), "Total"), "470 470") << "nor once one of a couple has died";
    db->Run("delete from Maturity");
    Claim(policy, "SU", "1.6.2024");
    EXPECT_EQ(Column(Print(LoanInterestCalendar(), {{"statuses", "S"}}), "Total"), "470 470") << "nothing is owed once it is surrendered";
    const int discontinued = Add("2", "Y", "1.2.2019", 10, 1'000, "1.2.2022", {{"PlanInternalNo", 802}});
    Lend(discontinued, "1.8.2023", 10'000, "1.2.2024", 470, 475);
    EXPECT_EQ(Column(Print(LoanInterestCalendar(), {{"statuses", "R"}}), "Total"), "470 470") << "its fund was paid out in February";
}

// Plan 149 covers its holder up to the age of 100, and lends on that once the maturity is paid. Such a policy is both matured and fully paid.
TEST_P(PremiumLists, InterestOnALoanAfterTheTermIsListed)
{
    const int policy = Add("1", "Y", "1.2.2004", 20, 1'000, "1.2.2024", {{"PlanInternalNo", 149}});
    Lend(policy, "1.3.2023", 10'000, "1.8.2023", 400, 475);
    Claim(policy, "MA", "1.2.2024");
    Lend(policy, "1.3.2024", 10'000, "1.8.2024", 400, 475);
    // The policy is found as M and as F alike, and a choice without both leaves it out. The loan
    // from before the maturity adds no date of its own.
    for (const auto& [statuses, due] : {std::pair("I,L,R,E,F", "01/08/2024"), {"M", "01/08/2024"}, {"I,L,R,E", ""}}) {
        EXPECT_EQ(Column(Print(LoanReminder(), "1.3.2024", "31.12.2024", {{"statuses", statuses}}), "Due Date"), due) << statuses;
        EXPECT_EQ(Column(Print(LoanInterestCalendar(), {{"type", "D"}, {"statuses", statuses}}), "Due Date"), due) << statuses;
    }
}

// The tax office compares what was paid with the cover of that year.
TEST_P(PremiumLists, TheCertificateOfAPastYearHasTheTermsOfThatYear)
{
    const int policy = Add("1", "Y", "5.1.2021", 10, 12'000, "5.1.2023");
    Deposit(policy, D("5.1.2023"), 1, {{"PremiumAmount", 12'000}});
    // The change comes a year after the payment. The certificate for April 2022 to March 2023 must
    // therefore keep the yearly 12,000 and the cover of 1,00,000, not the 50,000 and the quarterly
    // 1,600 in force since.
    Convert(policy, D("5.1.2024"), {{"SumAssured", 50'000}, {"Mode", "Q"}, {"Premium", 1'600}});
    const print::Report report = Make(PremiumCertificate(), {{"year", 2022}});
    QString line;
    for (const auto& block : report.body.at(0).blocks)
        if (block.table)
            for (const char* column : {"Premium", "Sum Assured", "Mode", "Premium Paid"}) line += Line(block, column) + ' ';
    EXPECT_EQ(line, "12,000.00 1,00,000.00 Yly 12,000.00 ");
}
