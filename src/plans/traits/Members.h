#pragma once
#include "platform/data/Money.h"
#include <QString>
#include <vector>

namespace plans {

struct MemberTraits {
    Money dailyBenefit{};                         // percent of a member's sum assured: GetIDBFromSA, GetSAFromIDB
    int hospitalEndAge = 0, surgeryEndAge = 0;    // adults are covered while younger
    enum { NoMember, FirstPrincipal, LastPrincipal, AllMembers } policySum = NoMember;    // GetProposerPremiumPart
};

}
