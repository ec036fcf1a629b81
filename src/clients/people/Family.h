#pragma once
#include "platform/entity/Entity.h"

// Chooses a family in use. One that is created for a prospect who becomes a client takes over his address.
entity::Pick ChooseFamily();
