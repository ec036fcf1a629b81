#pragma once
#include "platform/entity/Field.h"

// A fixed tree of options among the settings of a report. Each option is a yes-or-no setting of its own: a report reads
// settings.Bit("srpRiders"), and rules wake on it and set it like any other.
//
//     OptionTree({{"Presentation Details", "srpPresentationDetail", On, {{"Rider Details", "srpRiders", On}}},
//                 Heading("Data Font Size", {{"Large", "FontLarge", OneOf}, {"Medium", "FontMedium", OneOf | On}})}, KeptByCaption)
namespace entity {

enum OptionFlag {
    On = 1,               // It is ticked at first.
    OneOf = 2,            // It is a radio button: choosing it unticks the radio buttons that have the same parent.
    KeptByName = 4,       // The user's settings keep it under its name.
    KeptByCaption = 8,    // The user's settings keep it under its caption.
    NotKept = 16          // It is not kept although the rest of its tree is.
};

struct Option {
    QString caption, name{};    // An option without a name is a heading.
    int flags = 0;
    std::vector<Option> below{};
};
inline Option Heading(const QString& caption, const std::vector<Option>& below) { return {caption, {}, 0, below}; }

// `ofAll` holds for every option besides its own flags. The field's inner fields are the options from top to bottom.
Field OptionTree(const std::vector<Option>& options, int ofAll = 0);

// Makes the set of an entity's settings begin with what the user has kept of these fields, and keeps radio buttons exclusive.
void FollowSettings(RecordSet& settings, const Fields& fields);
// Runs `enter`, with which the user enters a value in this box. If that is a Kept setting or an option, the user's settings keep it, and what
// rules make of others then. Whatever else changes a setting, such as a document that is chosen, holds only while the settings are open.
void KeepEntered(const EntityModule& module, const Field& box, const std::function<void()>& enter);

}
