#pragma once
#include "platform/print/layout/Ruler.h"

namespace print {

// What never breaks: a line of text, a row of a table, a label. Places are from its own top.
struct Strip {
    int height = 0;
    std::vector<Item> items{};
    int whole = 0;    // its height where repeated values show, if that is more
    int space = 0;    // before it, but not at the top of a page
    int room = 0;     // that must be left on the page
    Begin start = Begin::Flow;
    bool tied = false;                                   // stays on the page of the one before
    std::shared_ptr<const Strip> headings{};             // come first when it begins a page, below headings of their own
    std::shared_ptr<const std::vector<int>> tracks{};    // the columns of the page in which it runs
};

// Makes strips of blocks, from top to bottom.
class Composer {
public:
    using Out = std::function<void(Strip&&)>;
    Composer(Pages& pages, Ruler& ruler, Out out) : pages(pages), ruler(ruler), out(std::move(out)) {}

    void Lay(const Blocks& blocks, Place around, int left, int width);
    // Everything in one strip.
    Strip Joined(const std::function<void()>& lay);

    // For tables: what they add to the strips around theirs.
    void Emit(Strip&& strip);
    struct Next {    // of the strip that comes next
        int space = 0, room = 0;
        Begin start = Begin::Flow;
        bool tied = false;
    } next;
    int keeping = 0;                          // blocks around it that stay together
    std::shared_ptr<const Strip> headings;    // of the table being laid

    std::function<QString(const QString&)> fill;    // what stands in braces

private:
    bool Shows(const Block& block) const;
    void Lay(const Block& block, Place place, int left, int width);
    QString TextOf(const Block& block, Place place) const;
    StyleNo StyleOf(const Block& block, Place place);
    void LayText(const Block& block, int source, Place place, int left, int width);
    void LayRich(const Block& block, int source, Place place, int left, int width);
    void LayFields(const Block& block, int source, Place place, int left, int width);
    void LayPicture(const Block& block, int source, Place place, int left, int width);
    void LayTracks(const Block& block, Place place, int left, int width);
    void LayPlaced(const Block& block, Place place, int left, int width);

    Pages& pages;
    Ruler& ruler;
    Out out;
    std::shared_ptr<const std::vector<int>> tracks;
    friend class TableLayout;
};

Style Restyled(Style ofRole, const Cell& cell);
// What a style paints behind its texts, over the whole width.
void AddGround(Strip& strip, const Style& style, const Item& fill);

inline int Units(double mm) { return qRound(mm * unitsPerMm); }
inline constexpr int hairline = 8;

Item FillItem(const QRect& box, StyleNo style, int source = 0);

}
