#pragma once
#include "platform/entity/Entity.h"

// The form on which a life is proposed for insurance.
Entity Proposal();
// The policy that a proposal becomes once the insurer has accepted it. A policy on two lives is made from two proposals.
Entity PolicyConfirmation();
