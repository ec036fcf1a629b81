/*
 * Makes each report from a book without policies and expects an empty paper or a refusal that
 * gives a message.
 */
#include "reports/Settings.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include "reports/sales/Reports.h"
#include "support/TestDatabase.h"

using namespace reports;

class EmptyBook : public DatabaseTest {};
BOTH_ENGINES(EmptyBook);

// The preview then says "No records to print".
TEST_P(EmptyBook, ReportsAreEmptyOrSayWhatTheyLack)
{
    // The one record in the book, so that reports which ask for agencies have one to tick.
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Kulkarni"}});
    for (const Entity& report :
         {PremiumDue(),         PremiumOutstanding(), LoanReminder(),         PremiumDepositRegister(),  PremiumReminder(),
          PremiumCertificate(), PremiumCalendar(),    LoanInterestCalendar(), PolicyRegister(),          PolicyStatus(),
          PolicyDataSheet(),    MaturityRegister(),   MaturityIntimation(),   SurvivalBenefitRegister(), SurvivalBenefitIntimation(),
          CommissionCalendar(), CommissionBill(),     CommissionRegister(),   CommissionOutstanding(),   ShortCommission(),
          GapCommission(),      AgencyPerformance(),  TargetVsCompleted(),    ActivitiesSummary(),       ProposalRegister(),
          ProposalForm(),       BonusChart(),         ClientDataSheet(),      AddressBookReport(),       ProspectiveClientList(),
          BirthdayList(),       DoctorAndBranchList()}) {
        SCOPED_TRACE(qPrintable(report.name));
        // Looks at the fields of the first page itself, not at those nested in them.
        const bool hasAgencies = std::ranges::count(report.pages[0].fields, "agencies", &Field::column);
        try {
            EXPECT_TRUE(print::IsEmpty(Make(report, hasAgencies ? Values{{"agencies", "1"}} : Values())));
        } catch (const DatabaseError& refusal) {
            // A refusal is as good as an empty report, but it has to tell the user something. Any
            // other exception type is not caught here and fails the test.
            EXPECT_FALSE(refusal.message.isEmpty());
        }
    }
}
