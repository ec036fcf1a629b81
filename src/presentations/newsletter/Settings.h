#pragma once
#include "presentations/newsletter/Content.h"

namespace presentations {

// Where the lines of a newsletter come from.
struct Source {
    Kind kind;
    QString name, caption;
    Fields fields;                      // They choose the lines. One has the column "record".
    std::vector<entity::Rule> rules;    // Of these fields.
    std::function<Offer(Row)> load;     // Reads what the settings have chosen; no lines if that is nothing.
    QString nothingChosen;              // The message for that case.
};

// The settings of a newsletter, and its report.
Entity NewsletterSettings(const Source& source);

}
