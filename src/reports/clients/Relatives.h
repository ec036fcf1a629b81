#pragma once
#include "platform/data/RecordSet.h"

namespace reports {

// How old a line of somebody's family history is on a day. The ages were noted on another one (RelativeAgeAsOnDate), and have grown since. A 0 is an
// age that nobody entered, but for children.
QString AgeOfRelative(Row relative, QDate notedOn, QDate day);

}
