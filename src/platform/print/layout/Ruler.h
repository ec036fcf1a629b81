#pragma once
#include "platform/print/Pages.h"
#include <QFontMetricsF>
#include <array>

namespace print {

// Measures texts, and breaks them into lines, in the styles that a report uses.
class Ruler {
public:
    explicit Ruler(std::vector<Pages::Face>& styles) : styles(styles) {}

    StyleNo Add(const Style& style);
    int Height(int style) const { return styles[size_t(style)].height; }
    int Width(int style, QStringView text);    // of one line; never too small
    int WidestWord(int style, const QString& text);
    QStringList Lines(int style, const QString& text, int width);
    // As many lines, but without one short word alone in the last.
    QStringList EvenLines(int style, const QString& text, int width);
    // The style, with smaller letters if a line of the text is wider than this.
    StyleNo Fitting(StyleNo style, const QString& text, int width);

private:
    struct Metrics {
        QFontMetricsF font;
        std::array<float, 0x250> latin;    // kerning makes it a little less
    };
    std::vector<Pages::Face>& styles;
    std::vector<Metrics> metrics;
};

}
