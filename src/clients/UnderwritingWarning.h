#pragma once
#include "plans/Check.h"
#include "platform/system/Ask.h"

// Tells what a plan objects to, after what the caller does. Whoever is not told to save all the same stops silently.
void WarnOfUnderwriting(const plans::Messages& messages, std::vector<Ask::Objection> objections = {});
