#pragma once
#include "platform/entity/Entity.h"

// The reports and letters on policies, each with its settings.
namespace reports {

Entity PolicyRegister();
Entity PolicyDataSheet();
Entity PolicyStatus();
Entity PolicyAnnexure();
Entity MaturityRegister();
Entity MaturityIntimation();
Entity SurvivalBenefitRegister();
Entity SurvivalBenefitIntimation();
Entity PolicyRevival();
Entity SurrenderValueLetter();

}
