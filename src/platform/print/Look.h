#pragma once
#include "platform/print/Report.h"
#include <map>

// How reports look: a style for each role, and what the user changed in one of them by clicks.
namespace print {

constexpr double unitsPerPoint = 20, unitsPerMm = 1440 / 25.4;    // pages are laid out in 1/1440 inch, the same for every device
constexpr int unitsPerDot = 15;                                   // 96 to the inch, as web pages and rich texts count

// Open Sans, and the Noto fonts where it has no letters.
QFont PaperFont(double points, bool bold = false);

// What a click hits: blocks at the same place of the report share it, as the letters to all holders and the labels of a sheet do.
using Place = size_t;

struct Look : Scheme {
    explicit Look(const Scheme& scheme = {});    // with all roles
    Style Of(Role role, Place place) const;
    Style Of(const Block& block, Role role, Place place) const;    // of a block that may have a style of its own
    void SetDataFont(const QFont& font);                           // in all lists
    const QString& TextOf(const QString& wording, Place place) const;
    const QImage& PictureOf(const Block& block, Place place) const;

    std::map<std::pair<Place, Role>, Style> changed;
    std::map<std::pair<Place, QString>, QString> texts;    // by their wording: a sentence changes in all letters, a name only in its own
    std::map<Place, QImage> pictures;
    std::optional<QFont> dataFont;    // chosen for all data, whatever style a text has
};

// Choices that spare ink and ribbons.
void ApplyTitleTransparency(bool filled, Scheme& scheme);    // headings and totals on a ground, or black between lines
void ApplyDataTransparency(bool filled, Scheme& scheme);
void ApplyShowImages(bool shown, Scheme& scheme);        // ornaments; letterheads, photos and charts stay
void ApplyChartPatterns(bool filled, Scheme& scheme);    // pies in colours, or hatched

}
