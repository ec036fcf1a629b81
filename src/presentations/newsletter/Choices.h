#pragma once
#include "presentations/newsletter/Content.h"

// The tree of a newsletter's sections and options, and what the settings mean for the illustration.
namespace presentations {

Field ReportTree(Kind kind);
// The break-even analysis takes its options with it.
entity::Rule BreakEvenRule();
// Ticks and unticks what the other settings ask for, and gives all options.
QHash<QString, bool> ApplyReportTree(Row settings, Kind kind);
illustration::Options OptionsOf(Row settings, const QHash<QString, bool>& choices);

}
