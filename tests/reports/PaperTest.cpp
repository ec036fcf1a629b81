/*
 * Prints the reports from the sample book and judges them as they would look on paper. CheckAll
 * first asks that a report with its starting settings isn't empty, and then CheckEach lays out one
 * print for every combination of the listed values and hands it to ExpectReadable. The name passed
 * along grows by each value and becomes the file name when PICTURES is set. Two tests go their own
 * way: one compares the places of the same wording over many letters, the other moves the clock
 * and fills a book of its own.
 */
#include "reports/Paper.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include "reports/sales/Reports.h"

using namespace reports;

// Every order and layout of every report has rows, stays within the margins and can be read.
class Paper : public PaperTest {};
// The built-in engine is also the one for which Check writes its PDF files.
INSTANTIATE_TEST_SUITE_P(, Paper, testing::Values(Engine::BuiltIn));

TEST_P(Paper, Premiums)
{
    const Choices::value_type layouts{"layout", {"D", "S"}}, orders{"order", {"F", "H"}};
    // Five orders times two layouts make ten prints, named from due-F-D-true to due-D-S-true. The
    // single value for address adds no prints, but is set in all ten and not in the starting
    // report.
    CheckAll("due", PremiumDue(), {{"order", {"F", "H", "P", "A", "D"}}, layouts, {"address", {true}}}, quarter);
    CheckAll("outstanding", PremiumOutstanding(), {{"order", {"F", "H", "P", "A"}}, layouts}, year);
    CheckAll("loans", LoanReminder(), {{"order", {"F", "H", "P", "A", "D"}}, layouts}, {{"from", day.addYears(-1)}, {"to", day.addYears(1)}});
    CheckAll("deposits", PremiumDepositRegister(), {{"order", {"F", "H", "P", "M"}}}, quarter);
    CheckAll("reminder", PremiumReminder(), {orders, {"two", {false, true}}}, quarter);
    // Without choices CheckEach goes straight to Check, so there is one print under the plain
    // name.
    CheckAll("certificate", PremiumCertificate());
    // What stands in the last argument holds for the combinations; the test for emptiness is made
    // without it.
    CheckAll("calendar", PremiumCalendar(), {orders, {"type", {"Q", "D"}}}, {{"newPage", false}});
    CheckAll("loancalendar", LoanInterestCalendar(), {orders, {"type", {"Q", "D"}}}, {{"financial", true}});
}

TEST_P(Paper, Policies)
{
    const Choices::value_type orders{"order", {"F", "H"}};
    CheckAll("register", PolicyRegister(), {{"order", {"F", "C", "P", "A", "G", "N", "H", "K"}}});
    CheckAll("status", PolicyStatus(), {{"order", {"F", "N", "H"}}});
    CheckAll("datasheet", PolicyDataSheet());
    CheckAll("maturity", MaturityRegister(), {{"kind", {"M", "P"}}}, nextYears);
    CheckAll("maturityletter", MaturityIntimation(), {orders}, nextYears);
    CheckAll("benefits", SurvivalBenefitRegister(), {{"order", {"F", "D", "H"}}}, nextYears);
    CheckAll("benefitletter", SurvivalBenefitIntimation(), {orders}, nextYears);

    // Takes the key in the first row of the query as the record to print, so the "order by"
    // decides which one that is.
    const auto first = [&](const QString& sql) { return Values{{"record", db.Int(sql + " limit 1")}}; };
    // The holder with the most proposals.
    Check("annexure", Make(PolicyAnnexure(), first("select HolderInternalNo from PolicyProposal group by HolderInternalNo order by count(*) desc")));
    Check("surrender", Make(SurrenderValueLetter(), first("select PolicyPropInternalNo from Loan where InterestPaymentInternalNo is null")));
    // The sample book needs a policy of either status, or Check reports an empty print. Its ASSERT
    // ends that one call, and the loop goes on.
    for (const QString status : {"L", "R"})
        Check("revival-" + status, Make(PolicyRevival(), first("select PolicyPropInternalNo from PolicyProposal where PolicyStatus = '" + status +
                                                               "' order by LastUnPaidPremium desc")));
}

// A caption or a sentence that is edited on the preview changes for everybody: it has as many places in all letters as in the fullest one.
TEST_P(Paper, WhatManyLettersSayIsEditedInAllOfThem)
{
    const std::pair<Entity, Values> papers[] = {{PremiumReminder(), quarter},      {PremiumCertificate(), {}},
                                                {MaturityIntimation(), nextYears}, {ClientDataSheet(), {}},
                                                {PolicyDataSheet(), {}},           {ProposalForm(), {{"proposals", everything}}}};
    for (const auto& [paper, chosen] : papers) {
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(Make(paper, chosen)));
        // Per wording: its places over all letters, its places in the present letter, and the
        // largest number of places in one letter.
        std::map<QString, std::set<print::Place>> all, inOne;
        std::map<QString, size_t> most;
        int letters = 0;
        for (const print::Page& page : pages.pages) {
            // Page numbers start again with each letter, so page 1 begins a new one and the places
            // of the last are forgotten.
            if (page.number == 1) ++letters, inOne.clear();
            for (const print::Item& item : page.items) {
                const QString wording = item.kind == print::Item::Text ? pages.WordingOf(item) : QString();
                if (wording.isEmpty()) continue;
                all[wording].insert(pages.PlaceOf(item));
                inOne[wording].insert(pages.PlaceOf(item));
                most[wording] = std::max(most[wording], inOne[wording].size());
            }
        }
        // With few letters the comparison below would prove little.
        EXPECT_GT(letters, 5) << qPrintable(paper.name);
        // If one letter has a caption at places 1 and 2 and another just at 1, both counts are 2.
        // Were it at 3 in the other, there would be three places in all but at most two in one
        // letter, and the test fails.
        for (const auto& [wording, places] : all) EXPECT_EQ(places.size(), most[wording]) << qPrintable(paper.name + ": " + wording);
    }
}

// Most periods start with the month, so they are shortest on its first day.
TEST_P(Paper, NoReportStartsEmptyOnTheFirstOfAMonth)
{
    for (const QDate first : {QDate(2027, 2, 1), QDate(2027, 8, 1)}) {
        // The clock has to be set before the book is filled and the reports take their starting
        // periods from it.
        const ClockAt then{first};
        TestDatabase book(GetParam());
        sample::FillSampleBook(*book, 60);
        for (const Entity& report :
             {PremiumDue(), PremiumOutstanding(), PremiumDepositRegister(), PremiumReminder(), PremiumCertificate(), PremiumCalendar(),
              LoanReminder(), LoanInterestCalendar(), PolicyRegister(), PolicyStatus(), PolicyDataSheet(), MaturityRegister(), MaturityIntimation(),
              SurvivalBenefitRegister(), SurvivalBenefitIntimation(), AgencyPerformance()})
            EXPECT_FALSE(print::IsEmpty(Make(report))) << qPrintable(report.name) << ' ' << first.month();
    }
}

TEST_P(Paper, Commission)
{
    CheckAll("commcalendar", CommissionCalendar(), {{"order", {"F", "T", "D", "S"}}});
    CheckAll("commbill", CommissionBill(), {{"newPage", {false, true}}}, {{"month", "SEP"}});
    CheckAll("commregister", CommissionRegister());
    CheckAll("commoutstanding", CommissionOutstanding(), {{"order", {"M", "P"}}}, year);
    CheckAll("commshort", ShortCommission(), {}, year);
    CheckAll("commgap", GapCommission(), {{"order", {"F", "P"}}}, year);
}

TEST_P(Paper, Sales)
{
    CheckAll("performance", AgencyPerformance(), {{"order", {"M", "Y"}}});
    CheckAll("targets", TargetVsCompleted());
    CheckAll("activities", ActivitiesSummary(), {{"order", {"W", "D"}}});
    CheckAll("proposals", ProposalRegister(), {{"order", {"F", "H", "D", "A", "G", "P"}}});
    Check("proposalform", Make(ProposalForm(), {{"proposals", everything}}));
    Check("bonuschart", Make(BonusChart(), {{"plan", 14}, {"from", 2005}}));
}

TEST_P(Paper, Clients)
{
    CheckAll("clientsheet", ClientDataSheet());
    CheckAll("maillist", AddressBookReport(), {{"familyOnly", {true, false}}});
    CheckAll("prospects", ProspectiveClientList(), {{"order", {"Name", "Age", "Premium", "SumAssured", "Commencement Date", "AnnualIncome"}}});
    CheckAll("birthdays", BirthdayList(), {{"kind", {"B", "W", "BL", "WL"}}, {"order", {"G", "D"}}}, {{"to", day.addMonths(6)}});
    CheckAll("masters", DoctorAndBranchList(), {{"list", {"B", "D"}}, {"order", {"N", "A"}}});
    // The diary is printed smaller. The lower limit holds for each later Check in this test, so
    // this has to stay behind the other reports; the next test gets a new fixture with 6.5 again.
    smallestPrint = 4.5;
    CheckAll("diary", AddressBookReport(), {}, {{"kind", "D"}});
}
