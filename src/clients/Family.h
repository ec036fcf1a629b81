#pragma once
#include "platform/data/Entity.h"

// Chooses a family in use. One that is created for a prospect who becomes a client takes over his address.
Pick ChooseFamily();
