#pragma once
#include "platform/print/Pages.h"

namespace print {

// What writers of running text read of a page, from top to bottom.
struct Passage {
    enum Kind { Text, Row, Picture } kind;
    struct Part {
        QString text{};
        const Item* like = nullptr;    // its style and place
    };
    std::vector<Part> parts;    // texts beside each other; of a row one for each column, without `like` where the cell is empty
    int source = 0;             // rows of one source are a table
    int space = 0;              // above it
};
std::vector<Passage> Read(const Pages& pages, int page);

}
