#pragma once
#include "platform/data/Money.h"
#include "platform/data/RecordSet.h"

namespace ledger {

// For a query on the policies p with their headers t: joins the months in which their plans pay, as `benefit`, on the terms that hold when each
// benefit falls due, which a conversion may have changed since. A few pay every year after a death. A condition on PolicyPropInternalNo can tell for
// which policies.
QString JoinBenefitsOfTheirTime(const QString& which = "1 = 1");
// The condition on the policy p that a death was claimed, but that its maturity is still to be paid to the heirs.
QString MaturesForHeirs();
// The condition on the policy p that no claim before a day, such as "AddMonths(t.Date, benefit.Month)", has ended its benefits. A death leaves those
// of a few plans to the heirs, and a maturity the income that one plan pays from then on.
QString PaysBenefitOn(const QString& day);

// A part of the sum that a policy pays back during its term, and what settled it.
struct SurvivalBenefit {
    QDate due;
    QDate claimedOn{};    // None: it is still to be claimed.
    Money paid{};

    bool IsClaimed() const { return claimedOn.isValid(); }
};

// The survival benefits of policies in the order in which they fall due. A claim bears the date of the cheque, so nothing but this order tells
// which benefit it has settled: everybody who wants to know asks here. The claim named last is left out.
QHash<int, std::vector<SurvivalBenefit>> ReadSurvivalBenefits(Database& db, const QVariantList& policies, const QVariant& exceptClaim = {});

bool IsClaimed(const std::vector<SurvivalBenefit>& benefits, QDate due);

// The benefit that a claim of this day would settle: the latest open one that has fallen due by then. A cheque may come some weeks early, and
// where nothing else is open, a claim may be entered with its papers, up to half a year ahead.
const SurvivalBenefit* BenefitToClaim(const std::vector<SurvivalBenefit>& benefits, QDate day);

}
