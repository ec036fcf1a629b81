#pragma once
#include "platform/entity/Entity.h"

// The masters: what the business documents refer to.
Entity Agency();
Entity Branch();
Entity Caption();
Entity Company();
Entity CompanyPACode();
Entity Doctor();
Entity Family();
Entity Member();
Entity ProspectiveClient();
Entity Target();
Entity TargetGroup();
