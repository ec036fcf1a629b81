#pragma once
#include "plans/Policy.h"

namespace plans {

// Seen: the user looks at the policy, which has its paper beside it. Unseen: it changes by itself.
enum class Change { Seen, Unseen };

// The plan covers accidents by an amount of the policy. With a rider for them it has none.
bool CoversAccident(const TPolicyDetail& policy);

// What comes with the sum assured by itself, of the most that the life may have.
Money AccidentCoverOfSum(const TPolicyDetail& policy, Money most);

// The same, whatever he has in other policies. A minor has none.
Money UsualAccidentCover(const TPolicyDetail& policy);

// What follows for a stored policy once a slip in its life, commencement, plan, sum or years is right. `entered` is the policy as it stood. What
// differs between the two was said by somebody, and stays. What is the same, and was only what the plan brings by itself for `entered`, becomes what
// it brings for the right policy: the term of an age, the years of riders, the accident cover, the premium of later years. Both need their lives
// loaded.
//
// Whoever has typed the premium had the policy's paper before him, so that tells which accident cover the policy has. Where it tells nothing, the
// usual one follows if the user sees it.
void PutRight(TPolicyDetail& policy, const TPolicyDetail& entered, Change change);

}
