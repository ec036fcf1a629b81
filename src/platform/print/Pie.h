#pragma once
#include "platform/print/Report.h"

namespace print {

struct Slice {
    QString label;
    Money amount;    // only what is more than 0 shows
    QColor colour;
};
// Clockwise from the top, with its labels to the right.
Block Pie(std::vector<Slice> slices, double height);

}
