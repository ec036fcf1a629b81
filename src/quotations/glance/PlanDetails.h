#pragma once
#include "platform/entity/EntityModule.h"

namespace glance {

// What the agent keeps about a plan: its features, its descriptions in each language, its picture and its default values for presentations.
// The entity's first page is the features, its second the default values.
class PlanDetails : public EntityModule {
public:
    explicit PlanDetails(Database& db);

    // Saves all of it. If a default value that the plan's returns rest on has changed, they are worked out anew.
    void FormSave() override;
    // The row of PlanDescription in a language; without one a new row, which is stored once it has a text.
    Row Description(const QString& language);
};

}
