#pragma once
#include <climits>

namespace plans {

// What becomes of a policy whose premiums stop: it stays in force for a grace or longer, then lapses or is paid up for a smaller sum.
struct Standing {
    static constexpr int Never = INT_MAX, Always = 1'200;    // years paid; months
    int yearsPaid = 3, coverMonths = 6;                      // once so many years are paid, it is covered for so many months
    int earlyMonths = 0;                                     // before that; 0: for the grace
    int yearsToPaidUp = 3;                                   // paid years from which it is paid up in place of lapsing
    bool graceAsMonthly = false;                             // 15 days of grace in every mode
    bool waitsForRisk = false;                               // nothing but the grace until a child's risk has begun
};

}
