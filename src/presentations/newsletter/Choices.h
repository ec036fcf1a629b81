#pragma once
#include "presentations/newsletter/Content.h"

// The tree of a newsletter's sections and options, and what the settings mean for the illustration.
namespace presentations {

Field ReportTree(Kind kind);
using OptionTicks = std::vector<std::pair<QString, bool>>;
OptionTicks ColumnsOf(Row settings);    // The optional columns of the year table.
// What one option means for others, and a rate of reinvestment for its table.
std::vector<entity::Rule> OptionRules();
void UntickWithoutRates(Row settings);    // The sections that need a rate, where that is 0.
// Ticks and unticks what the other settings ask for, and gives all options.
QHash<QString, bool> ApplyReportTree(Row settings, Kind kind);
illustration::Options OptionsOf(Row settings, const QHash<QString, bool>& choices);

}
