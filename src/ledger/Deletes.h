#pragma once
#include "platform/data/Database.h"

// The deletes: each removes a record with all that belongs to it, in one transaction, and lets the services follow. A missing key
// does nothing; a refusal says what stands in the way. What belongs to what is told by the data dictionary and one table of exceptions.
namespace ledger {

struct Delete {
    const char* table;
    const char* column = nullptr;    // else the table's key
    void operator()(Database& db, const QVariant& key) const;
};

// clang-format off
inline constexpr Delete
    // policies and their documents
    spdPolicyProposal{"PolicyProposal"}, spdLoan{"Loan"}, spdInterestPayment{"InterestPayment"}, spdMaturity{"Maturity"},
    spdConversion{"Conversion"}, spdpremiumdeposit{"PremiumDeposit"}, spdOtherPolicy{"OtherPolicy"},
    spdOtherPremiumDeposit{"OtherPremiumDeposit"},
    spdcommissionreceipt{"Commission"}, spdAgencyLoan{"AgencyAdvance"},
    // quotations and combinations
    spdQuotation{"Quotation"}, spdKeymanQuotation{"KeymanQuotation"}, spdBestCombination{"BestCombination"},
    spdCombination{"Combination"}, spdPlanMix{"PlanMix"},
    // masters
    spdAgency{"Agency"}, spdBranch{"Branch"}, spdCompany{"Company"}, spdEmailSMSMember{"EmailSMSQuery"},
    spdInsurancePlanNAV{"InsurancePlanNAV", "Date"};    // all values of a day
// clang-format on

// A confirmation has made the policy, or linked its proposals to one that was typed or imported before.
bool IsMadeFromProposal(Database& db, const QVariant& policy);
void spdConfirmation(Database& db, const QVariant& policy);    // with the policy that it made; another one only lets go of its proposals
void spdProposal(Database& db, const QVariant& key);           // with the policy made from it
void spdMember(Database& db, const QVariant& key);
void spdProspectiveClient(Database& db, const QVariant& key);    // who is a client already stays one
void spdFamily(Database& db, const QVariant& key);
void RefuseSubAgentInUse(Database& db, int subAgency);
void RefuseTargetInUse(Database& db, int target);    // Names the periods of its criteria sets.
void spdTargetGroup(Database& db, const QVariant& key);
void spdTarget(Database& db, const QVariant& key);    // a criteria set

}
