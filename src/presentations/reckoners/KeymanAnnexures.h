#pragma once
#include "platform/print/Report.h"

namespace presentations {

// A blank form that goes with the proposal of a keyman policy.
struct Annexure {
    const char* option;
    QString caption;    // Of its option.
    QString title, subject;
    QString text{};             // Paragraphs, in which "__" stands for a blank.
    QStringList questions{};    // Each gets a line for its answer.
    QStringList signatures{};
};
const std::vector<Annexure>& KeymanAnnexures();
print::Block PageOf(const Annexure& annexure);

}
