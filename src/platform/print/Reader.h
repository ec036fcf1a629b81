#pragma once
#include "platform/print/Pages.h"

namespace print {

inline constexpr int cellMargin = 45;    // left and right of the text in a cell

// What writers of running text read of a page, from top to bottom: texts beside each other, or a picture.
struct Passage {
    struct Part {
        QString text{};
        const Item* like = nullptr;    // its style and place; none: empty
        quint8 align = Qt::AlignLeft;
        int end = 0;                                        // its right edge
        int span = 1;                                       // columns of its table
        int indent = 0;                                     // the air between its column and the one before
        std::vector<std::pair<QString, StyleNo>> runs{};    // A rich text in its styles; empty for any other text.
    };
    std::vector<Part> parts;
    int table = -1;    // the source whose row it is, or between whose rows it stands
    int space = 0;     // above it
    QColor rule{};     // the line above it
    QSize picture{};
    int height = 0;    // Of a row of labels: theirs, whatever stands on them.

    bool IsPicture() const { return parts[0].like && parts[0].like->kind != Item::Text; }
};
// Running text can't stand on a picture: the pale letters of a cover become black there.
inline QColor InkOnWhite(const Style& style) { return !style.ground.isValid() && qGray(style.ink.rgb()) > 200 ? Qt::black : style.ink; }

std::vector<Passage> Read(const Pages& pages, int page);

}
