#pragma once
#include "platform/data/Money.h"

// The place of a database version among all: they run 2.0 to 2.99, and then on from 2.101.
int PlaceOfVersion(Money version);
