#pragma once
#include "platform/entity/Entity.h"

inline const QString noLetterHead = "Letter head information does not exists. Please add it under Tools > Letterhead Customisation.";
// The letterhead that reports and letters print: the default one, else the first. Throws when there is none.
int GetDefaultLetterHead();

// Its record; the editor adds the pages.
Entity LetterHead();
