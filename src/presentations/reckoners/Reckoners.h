#pragma once
#include "platform/entity/Entity.h"

// The smaller presentations, and the tables of premiums that an agent keeps at hand.
namespace presentations {

Entity KeymanPresentation();
Entity BestSuitablePlan();
Entity ProductReturnPresentation();
Entity ProposalAnnexure();

Entity ReadyReckoner();
Entity SummarisedReadyReckoner();
Entity VarishtaPensionReckoner();
Entity JeevanVriddhiReckoner();

}
