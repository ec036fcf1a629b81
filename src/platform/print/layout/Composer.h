#pragma once
#include "platform/print/layout/Ruler.h"
#include <limits>

namespace print {

// How firmly a strip stays on the page of the one before: not at all, by so many kept blocks that hold both, or always.
inline constexpr int loose = 0, fast = std::numeric_limits<int>::max();

// What never breaks: a line of text, a row of a table, a label. Places are from its own top.
struct Strip {
    int height = 0;
    std::vector<Item> items{};
    int whole = 0;    // its height where repeated values show, if that is more
    int space = 0;    // before it, but not at the top of a page
    int room = 0;     // that must be left on the page
    Begin start = Begin::Flow;
    int tie = loose;
    std::shared_ptr<const Strip> header{};               // of the block that goes on with it: stands above it when it begins a page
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
    // The print gets smaller where it is higher than its label, or than a whole page.
    void Shrink(Strip& strip, int height);

    // For tables: what they add to the strips around theirs.
    void Emit(Strip&& strip);
    struct Next {    // of the strip that comes next
        int space = 0, room = 0;
        Begin start = Begin::Flow;
        int tie = loose;
    } next;
    int keeping = 0;                          // blocks around it that stay together
    std::shared_ptr<const Strip> headings;    // of the table being laid

    std::function<QString(const QString&)> fill;    // what stands in braces
    double narrowed = 1;                            // the part that is left of all lengths across the page

private:
    // What fields below each other have in common, so that their values stand below each other too.
    struct FieldColumn {
        int caption = 0, amount = 0;
        bool hasAmounts = false;    // below each other
    };
    using FieldWidths = std::map<int, std::vector<FieldColumn>>;    // by the number of fields in a line
    void Widen(FieldWidths& widths, const Block& fields, Place place, int width);
    bool Shows(const Block& block) const;
    void Lay(const Block& block, Place place, int left, int width);
    QString TextOf(const Block& block, Place place) const;
    StyleNo StyleOf(const Block& block, Place place);
    void LayContent(const Block& block, int source, Place place, int left, int width);
    // The content with its padding, ground and frame around it, as one strip.
    void LayBox(const Block& block, int source, Place place, int left, int width);
    bool HasBoxGround(const Block& block, Place place);
    void LayText(const Block& block, int source, Place place, int left, int width);
    void LayRich(const Block& block, int source, Place place, int left, int width);
    void LayFields(const Block& block, int source, Place place, int left, int width);
    void LayPicture(const Block& block, int source, Place place, int left, int width);
    void LayTracks(const Block& block, Place place, int left, int width);
    void LayPlaced(const Block& block, Place place, int left, int width);
    // How far down it stands: this far, or below the texts of others that it would cover.
    int ClearOf(const Strip& others, const Strip& one, int top) const;

    Pages& pages;
    Ruler& ruler;
    Out out;
    std::shared_ptr<const std::vector<int>> tracks;
    int entry = 0, entries = 0;             // the one being laid of the blocks in columns of the page, and how many there were
    bool areEntries = false;                // The next blocks are such.
    std::shared_ptr<const Strip> header;    // of the block being laid
    bool beginsBlock = false;               // The next strip is the first of that block.
    FieldWidths aligned;                    // of the fields around the next ones
    friend class TableLayout;
};

Style Restyled(Style ofRole, const Cell& cell);
// What a style paints behind its texts, over the whole width.
void AddGround(Strip& strip, const Style& style, const Item& fill);

inline int Units(double mm) { return qRound(mm * unitsPerMm); }
inline constexpr int hairline = 8;

Item FillItem(const QRect& box, StyleNo style, int source = 0);

}
