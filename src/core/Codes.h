#pragma once
#include "platform/data/RecordSet.h"

// The codes that records store, with the texts that screens and reports show for them, in the order in which they are offered.
namespace codes {
// The shown text of a stored code; empty for one that the list doesn't have.
QString Text(const Codes& list, const QVariant& code);
// The rows of a query that gives texts and their codes.
Codes Of(QSqlQuery rows);

// Policies
extern const Codes modes, longModes, annuityModes, targetModes;
extern const Codes statuses, registerStatuses;
extern const Codes relations;       // of the life assured with the proposer
extern const Codes insuredLives;    // covered by one policy
extern const Codes loyaltyBases;
extern const Codes survivalBenefitOptions, cancerCoverOptions;
extern const Codes planCategories, planMixBases, planMixHolders;

// Persons
extern const Codes sexes;
extern const Codes familyRelations;
extern const Codes occupations, printedOccupations;
extern const Codes ageProofs, olderAgeProofs;    // the older ones are no longer offered
extern const Codes letterAddresses;
extern const Codes bankAccounts;
extern const Codes taxSlabs, olderTaxSlabs;    // presentations offer the older ones
extern const Codes needs, assets;

// Agencies and companies
extern const Codes clubs;
extern const Codes companyTypes;
extern const Codes targetCriteria;

// Documents
extern const Codes claimTypes;
extern const Codes depositPayments, loanPayments;
extern const Codes earlierApplications, applicationOutcomes;
extern const Codes commissionRecoveries, billMonths;

// Letters, messages and appointments
extern const Codes languages;
extern const Codes letterTypes, letterReaders, letterHeads;
extern const Codes alarms;
extern const Codes smsSchedules, smsRepeats, smsEnds;
}
