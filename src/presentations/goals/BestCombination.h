#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Screens.h"

// A combination is a numbered document of members, needs and proposed plan lines. A goal's combination has a goal number and is worked out
// by that goal; an Optara combination has a plan mix and is entered by hand.
namespace goals {

lines::LineTable CombinationLines();
extern const lines::LineTable combinationLines;

// The tables, the numbering and the checks that both kinds share.
Entity TdmBestCombination(const QString& name, const QString& caption, const entity::Table& members = {"BestCombinationMember"},
                          const entity::Table& planLines = {"BestCombinationPlan"});
// Number and date. The number opens another of the combinations that meet the condition.
Fields NumberAndDate(const QString& condition);

// The registers. That of the goals has no dialog of its own: see OpenGoal.
Entity Quorvane();
Entity Optara();
// Report 76, for both kinds.
inline constexpr auto optaraPresentation = "Optara Presentation";
Entity OptaraPresentation();
bool OfferPreview(Screens& screens, const QVariant& key);     // True if the user has asked for it.
entity::Button PresentationButton(const QString& caption);    // Opens it for the current row of a register.

}
