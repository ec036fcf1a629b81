#pragma once
#include "platform/data/Money.h"
#include <QStringList>
#include <array>
#include <vector>

namespace plans {

struct HospitalDays {    // how many daily benefits a day costs, and for how many days of a year
    int times = 0, firstYear = 0, later = 0;
};

// Plans that insure several members for treatment.
struct MemberTraits {
    Money dailyBenefit{};    // percent of a member's sum assured: GetIDBFromSA, GetSAFromIDB
    enum { NoMember, FirstPrincipal, LastPrincipal, AllMembers } policySum = NoMember;    // GetProposerPremiumPart
    int coverEndAge = 0;                                                                  // of adults; children are covered until 25
    QStringList adults{"P", "S"};                                                         // whom it covers
    int childSurgeryFrom = 0;                                                             // the age from which children are covered for operations
    std::array<HospitalDays, 4> hospital{};                                               // by HospitalBenefit::type
    std::vector<int> surgery{};                                                           // percent of the sum assured by group
    bool surgeryRises = false;                                                            // with the daily benefit
    bool risesEveryThirdYear = false;                                                     // once more
};

}
