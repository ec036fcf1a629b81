#pragma once
#include "plans/Check.h"

// Tells what a plan objects to. Whoever is not told to save all the same stops silently.
void WarnOfUnderwriting(const plans::Messages& messages);
