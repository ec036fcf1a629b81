#pragma once
#include "platform/data/Money.h"
#include <QStringList>
#include <array>
#include <vector>

namespace plans {

// How many daily benefits a day costs, and for how many days of a year.
struct HospitalDays {
    int times = 0, firstYear = 0, later = 0;
};

// Plans that insure several members for treatment.
struct MemberTraits {
    Money dailyBenefit{};    // Percent of a member's sum assured: GetIDBFromSA, GetSAFromIDB.
    enum { NoMember, FirstPrincipal, LastPrincipal, AllMembers } policySum = NoMember;    // GetSAOfMembers
    int coverEndAge = 0;                                                                  // Of adults. Children are covered until 25.
    QStringList adults{"P", "S"};                                                         // The adults whom it covers.
    int childSurgeryFrom = 0;                                                             // From this age children are covered for operations.
    std::array<HospitalDays, 4> hospital{};                                               // By HospitalBenefit::type.
    std::vector<int> surgery{};                                                           // Percent of the sum assured by group of operations.
    bool surgeryRises = false;                                                            // It rises with the daily benefit.
    bool risesEveryThirdYear = false;                                                     // Both rise once more every third year.
};

}
