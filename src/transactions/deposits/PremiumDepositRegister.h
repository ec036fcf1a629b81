/*
 * Declares the list that PremiumDeposit() uses as its register.
 */
#pragma once
#include "platform/entity/Entity.h"

entity::List PremiumDepositRegister();
