#pragma once
#include "presentations/family/PolicyDetail.h"

namespace family {

// Money that a policy pays back: a survival benefit, its maturity, a year's pension or a settled claim.
struct Return {
    QDate date;
    QString policyNo, holder, type;
    int age;    // 0: he has died before, and it isn't shown.
    Figure amount;
    Figure yearlyReturn = 0;    // The last row of a calendar year has the sum of that year, unless it is the only row of all.
};

struct AnnuityReturn {
    QDate from, to;    // An annuity for life has no end.
    QString policyNo, holder, mode;
    Figure instalment, yearly;
};

struct Returns {
    std::vector<Return> rows;    // By date.
    std::vector<AnnuityReturn> annuities;
};

struct ReturnOptions {
    bool past = true;         // Returns before today are listed.
    bool annuities = true;    // Pensions are listed year by year.
};

// `details` are those of the same policies.
Returns BuildReturns(const std::vector<StoredPolicy>& policies, const std::vector<PolicyDetail>& details, const ReturnOptions& options = {});

}
