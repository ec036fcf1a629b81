#pragma once
#include "plans/Plan.h"
#include <map>

namespace presentations {

// The names of plans in the language of the moment: as the agent has entered them in it, or else translated.
class PlanNames {
public:
    PlanNames();
    QString Of(const plans::TDMPlan& plan) const;

private:
    std::map<int, QString> translated;
};

}
