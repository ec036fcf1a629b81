#pragma once
#include "platform/entity/Entity.h"

// What the record of a member and client keeps in step by itself.

std::vector<entity::Rule> MemberRules();
void CheckMember(Row member);
// Lines for his parents and spouse; a prospect becomes a client with what is known of him.
void CompleteMember(Row member);
