#pragma once
#include "platform/entity/Entity.h"

// A policy that a member holds with another insurer. It has no plan of ours: its dues follow from mode, premium and premium-paying term.
Entity OtherPolicy();

std::vector<entity::Rule> OtherPolicyRules();
void CheckOtherPolicy(Row policy);
