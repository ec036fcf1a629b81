#pragma once
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"

// Speaks the user's language while it lives: for what the screen says while a report is made in another one.
struct InScreenLanguage : InLanguage {
    InScreenLanguage() : InLanguage(ReadRegValue("ScreenLanguage", LanguageCode()).toString()) {}
};
