#pragma once
#include "plans/traits/Riders.h"
#include <algorithm>

// Rules for the years of a rider that several riders or plans share.
namespace plans::years {

inline bool IsAdult(const RiderYears& y) { return y.lastBirthday >= 18; }
inline bool FitsPolicy(const RiderYears& y) { return y.term == y.policyTerm || y.ppt == y.policyPpt; }
inline int CheckFitsPolicy(const RiderYears& y) { return FitsPolicy(y) ? 0 : 84; }
inline bool IsRegular(const RiderYears& y) { return y.mode & Regular & ~OtherMode; }    // not a single premium
inline bool Within(int years, int from, int to) { return from <= years && years <= to; }

// Offered as long as the policy runs, to lives that are no older than `endAge` at its end.
template<int endAge> int WholePpt(const RiderYears& y) { return y.age + y.policyTerm <= endAge ? y.policyPpt : 0; }
template<int endAge> int WholeTerm(const RiderYears& y) { return IsAdult(y) && y.age + y.policyTerm <= endAge ? y.policyTerm : 0; }
// Offered until `endAge`, as long as premiums are paid and for so many years at most.
template<int endAge, int most = 99> int CutPpt(const RiderYears& y)
{
    return std::max(std::min({most, endAge - y.age, y.policyTerm, y.policyPpt}), 0);
}
template<int endAge, int most = 99> int CutTerm(const RiderYears& y) { return IsAdult(y) ? CutPpt<endAge, most>(y) : 0; }
// The same whatever the premium paying term, by the nearest birthday.
template<int most = 99> int TermUntil60(const RiderYears& y) { return IsAdult(y) ? std::min({most, 60 - y.nearestBirthday, y.policyTerm}) : 0; }
// Ends when the life covered reaches an age.
template<int endAge> int Until(const RiderYears& y) { return std::max(endAge - y.age, 0); }

// Premiums of a child's policy are waived until he has reached an age. There are none to waive after a single one.
template<int endAge> int WaivedUntil(const RiderYears& y) { return y.policyPpt > 1 ? Until<endAge>(y) : 0; }
template<int endAge> int CheckWaivedUntil(const RiderYears& y) { return y.policyPpt <= 1 ? 87 : y.term > 0 && y.term == endAge - y.age ? 0 : 85; }

// Premiums of a child's policy are waived for as long as they are paid, if child and proposer have the ages for it.
inline bool IsProposer(const RiderYears& y) { return Within(y.proposerAge, 18, 55) && y.proposerAge + y.policyTerm <= 70; }
template<int from, int to> int WaivedWhilePaying(const RiderYears& y) { return Within(y.lastBirthday, from, to) && IsProposer(y) ? y.policyPpt : 0; }
inline int CheckProposer(const RiderYears& y) { return IsProposer(y) ? 0 : 145; }
inline int CheckWaivedWhilePaying(const RiderYears& y) { return y.term > 0 && y.term == y.policyPpt ? 0 : 84; }

// The years that are left until 60: 48 for fewer than ten, 49 for more than 35. From `least` down nobody objects.
template<int least> int CheckUntil60(const RiderYears& y)
{
    const int left = std::min(y.term, 60 - y.age);
    return left > 35 ? 49 : Within(left, least, 9) ? 48 : 0;
}
inline int CheckPptIsTerm(const RiderYears& y) { return y.ppt > 35 || y.ppt != y.term ? 235 : 0; }
inline int CheckPptFits(const RiderYears& y) { return y.ppt > y.policyPpt ? 84 : 0; }

}
