#pragma once
#include "illustration/Illustration.h"
#include "platform/entity/Entity.h"
#include "platform/print/Report.h"

// The presentation that an agent lays before a client: a cover, the plans, their years and the analyses that he ticks.
namespace presentations {

// What is presented.
struct Offer {
    QString Number{}, Title{};    // Without a title it is a "Group Plan Presentation".
    QDate Date{};
    std::vector<illustration::Line> Lines{};
    // Makes the needs and members of a combination, in the language of the moment. They stand before the tables.
    std::function<print::Blocks()> Details{};
};

// The report of a stored combination of plans, with all settings of the newsletter. `number` is the look-up of the combinations, on the
// column "record", and `load` reads the chosen one. It stores nothing.
Entity CombinationPresentation(const QString& name, const Field& number, const std::function<Offer(int key)>& load);

// The reports of quotations. Their record is the key of a line, the key of a quotation, and keys of lines joined by commas.
Entity SpecificPlanPresentation();
Entity MultiPlanPresentation();
Entity GroupPresentationReport();

}
