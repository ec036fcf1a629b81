/*
 * Declares the list that the premium deposit entity shows.
 */
#pragma once
#include "platform/data/Entity.h"

List PremiumDepositRegister();
