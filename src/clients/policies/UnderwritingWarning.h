#pragma once
#include "plans/underwriting/Check.h"
#include "platform/system/Ask.h"

// Tells what a plan objects to, and what the caller adds. Whoever is not told to save all the same stops silently.
void WarnOfUnderwriting(const plans::Messages& messages, const std::vector<Ask::Objection>& more = {});
