#pragma once
#include <climits>

namespace plans {

// What becomes of a policy whose premiums stop: it stays in force for a grace or longer, then lapses or is paid up for a smaller sum.
struct Standing {
    static constexpr int Never = INT_MAX, Always = 1'200;    // years paid; months
    int yearsPaid = 3, coverMonths = 6;                      // Once so many years are paid, the policy is covered for so many months.
    int earlyMonths = 0;                                     // The months of cover before that. 0: the grace.
    int yearsToPaidUp = 3;                                   // From so many paid years on it is paid up, and doesn't lapse.
    bool graceAsMonthly = false;                             // Every mode has 15 days of grace.
    bool waitsForRisk = false;                               // Until a child's risk has begun, there is nothing but the grace.
};

}
