#pragma once
#include "platform/data/RecordSet.h"

// What was noted of a person on one day, as it is on another.

// The age in a line of somebody's family history, which was noted on his RelativeAgeAsOnDate. A 0 is an age that nobody entered, but for children.
// Who has died has none.
QString AgeOfRelative(Row relative, QDate notedOn, QDate day);
// 0: she isn't pregnant any more.
int WeeksPregnant(int weeks, QDate notedOn, QDate day);
