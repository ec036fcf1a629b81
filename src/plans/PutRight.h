#pragma once
#include "plans/Policy.h"

namespace plans {

// Seen: the user looks at the policy, which has its paper beside it. Unseen: it changes by itself.
enum class Change { Seen, Unseen };

// Whether the plan covers accidents by an amount that stands on the policy. A rider for them takes its place.
bool CoversAccident(const TPolicyDetail& policy);

// The accident cover that a policy has unless somebody chooses another: as much as its sum assured, as far as `most` allows, the limit of its life.
Money AccidentCoverOfSum(const TPolicyDetail& policy, Money most);

// The same as if the life had no other policies. A minor has no cover.
Money UsualAccidentCover(const TPolicyDetail& policy);

// Somebody has put right a slip in the life, commencement, plan, sum or years of a stored policy, which stood as `entered` before. What differs
// between the two was said by him, and stays. What is the same, and was only what the plan brings by itself for `entered`, becomes what it brings for
// the right policy: the term of an age, the years of riders, the accident cover, the premium of later years. Both need their lives loaded.
//
// Whoever has typed the premium had the policy's paper before him, so that tells which accident cover the policy has. Where it tells nothing, the
// usual one follows if the user sees it.
void PutRight(TPolicyDetail& policy, const TPolicyDetail& entered, Change change);

}
