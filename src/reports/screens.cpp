/*
 * Registers the program's reports with a Screens object, area by area: premiums, policies,
 * commission, sales and clients. Each report is a function without parameters that returns an
 * Entity.
 */
#include "reports/screens.h"
#include "platform/entity/Screens.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include "reports/sales/Reports.h"

using namespace reports;

void AddReportScreens(Screens& screens)
{
    // The lists hold plain function pointers, so a new report must have exactly this signature. It
    // is called here, at registration, and not when somebody opens the report.
    const auto add = [&](std::initializer_list<Entity (*)()> some) {
        for (const auto report : some) screens.AddReport(report());
    };
    add({PremiumDue, PremiumReminder, PremiumCertificate, PremiumOutstanding, PremiumDepositRegister, PremiumCalendar, LoanReminder,
         LoanInterestCalendar});
    add({PolicyRegister, PolicyDataSheet, PolicyStatus, PolicyAnnexure, MaturityRegister, MaturityIntimation, SurvivalBenefitRegister,
         SurvivalBenefitIntimation, PolicyRevival, SurrenderValueLetter});
    add({CommissionCalendar, CommissionBill, CommissionRegister, CommissionOutstanding, ShortCommission, GapCommission});
    add({AgencyPerformance, TargetVsCompleted, ActivitiesSummary, BonusChart, ProposalRegister, ProposalForm});
    add({ClientDataSheet, AddressBookReport, ProspectiveClientList, BirthdayList, DoctorAndBranchList});
}
