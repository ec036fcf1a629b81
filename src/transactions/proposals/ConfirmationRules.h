#pragma once
#include "clients/people/Lives.h"

// How proposals become a policy. The figures FirstProposal and SecondProposal of the policy's row hold their keys.
namespace confirmation {

std::vector<entity::Rule> Rules();
void FollowPeople(Row policy, const SavedPeople& people);    // Their records were saved while the confirmation is open.
void Check(Row policy);
void Recheck(Row policy);

}
