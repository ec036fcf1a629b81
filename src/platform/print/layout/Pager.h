#pragma once
#include "platform/print/layout/Composer.h"
#include <span>

namespace print {

// Puts strips on pages, from top to bottom, with the headers and footers around them.
class Pager {
public:
    Pager(Pages& pages, Ruler& ruler);
    void Take(Strip&& strip);
    void End();

    QRect body;    // the room between the margins

private:
    void Flush();
    void Settle(std::span<Strip> strips);
    void Turn(bool newRun);
    void Advance();    // to the next column of the page, or the next page
    void EndPage();
    void Put(Strip&& strip);
    void DrawHeadings(const Strip& strip);
    void Draw(Strip&& strip, int x, int top);
    Strip Frame(const Blocks& blocks, Place place);
    void DrawFrame(Strip&& strip, int top);

    Pages& pages;
    Composer composer;    // of headers and footers
    const Report& report;
    std::vector<Strip> run;    // strips that want to stay together
    std::shared_ptr<const std::vector<int>> tracks;
    size_t track = 0;
    int footer = 0, header = 0;    // their heights; the header's is that of further pages
    int y = 0, bottom = 0;
    int trackTop = 0, trackEnd = 0;                 // where the columns of the page begin, and how far the longest came
    bool isEmpty = true;                            // nothing but the header is on the page
    bool hasRow = false;                            // a row's repeated values are already in sight
    size_t runStart = 0;                            // the page numbered 1
    std::vector<std::pair<size_t, size_t>> open;    // page and item that still lack the number of pages
};

}
