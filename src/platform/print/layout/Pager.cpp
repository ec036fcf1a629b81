/*
 * Puts strips on pages. LayOut lets one Composer lay the body and hands its strips to Pager, which
 * collects those tied together in run, finds page or column for them in Settle and places them one
 * by one in Put. Turn ends a page with its footer and begins the next with its header, both laid
 * by a second Composer that fills in page numbers. Totals of pages are known only when a run of
 * pages ends, so texts with {pages} are noted in open and completed in End.
 */
#include "platform/print/layout/Pager.h"
#include "platform/print/RichText.h"
#include <QTextFrame>

namespace print {
namespace {
QBrush BackgroundOf(const Pages::Source& source)
{
    return source.block && source.block->rich ? source.block->rich->rootFrame()->frameFormat().background() : QBrush();
}

Item BackgroundItem(Pages& pages, Ruler& ruler, int source)
{
    const QRect paper(QPoint(), pages.paper);
    const Block& text = *pages.sources[size_t(source)].block;
    const QString address = PagePictureOf(*text.rich);
    if (address.isEmpty()) return FillItem(paper, ruler.Add({.ground = BackgroundOf(pages.sources[size_t(source)]).color()}), source);
    // Each address gets one block, which pages keeps alive, because the source below holds only a
    // bare pointer to it.
    std::shared_ptr<const Block>& picture = pages.inlinePictures[address];
    if (!picture) picture = std::make_shared<const Block>(Block{.picture = PictureIn(address)});
    pages.sources.push_back({picture.get(), qHash(address)});
    return {.kind = Item::Paper, .source = int(pages.sources.size()) - 1, .box = paper};
}

// A rich text with a background has it on every page on which it stands.
void AddBackgrounds(Pages& pages, Ruler& ruler)
{
    const auto isColoured = [](const Pages::Source& source) { return BackgroundOf(source).style() != Qt::NoBrush; };
    if (std::ranges::none_of(pages.sources, isColoured)) return;
    for (Page& page : pages.pages) {
        // The first item with a background on the page decides for the whole page.
        const auto item = std::ranges::find_if(page.items, [&](const Item& one) { return isColoured(pages.sources[size_t(one.source)]); });
        if (item == page.items.end()) continue;
        page.items.insert(page.items.begin(), BackgroundItem(pages, ruler, item->source));
    }
}

// What stands above it when it begins a page.
int HeightOfHeadings(const Strip& strip)
{
    // Has to add up what DrawHeadings draws, or Settle would count on room that is not there.
    const int header = strip.header ? strip.header->height : 0;
    return header + (strip.headings ? HeightOfHeadings(*strip.headings) + strip.headings->space + strip.headings->height : 0);
}
}

Pager::Pager(Pages& pages, Ruler& ruler) : pages(pages), composer(pages, ruler, {}), report(*pages.report)
{
    const auto inUnits = [](const QRect& points) { return QRect(points.topLeft() * unitsPerPoint, points.size() * unitsPerPoint); };
    pages.paper = inUnits(report.page.fullRectPoints()).size();
    body = inUnits(report.page.paintRectPoints());
    // The page meant is the last one begun, so a frame must be laid after its page is added and
    // before the next. With six pages and a run that starts at index 3, {page} gives 3. {pages}
    // stays for End.
    composer.fill = [this](const QString& text) {
        if (!text.contains('{')) return text;
        const int page = int(this->pages.pages.size()) - 1;
        QString filled = text;
        filled.replace("{page}", QString::number(page - int(runStart) + 1));
        if (filled.contains("{caption}")) filled.replace("{caption}", report.caption ? report.caption(page) : QString());
        return filled;
    };
    // The cover takes the full paper and is laid before narrowed is set, so it keeps its lengths.
    if (!report.cover.empty()) {
        pages.pages.emplace_back();
        Draw(composer.Joined([&] { composer.Lay(report.cover, 5, 0, pages.paper.width()); }), 0, 0);
    }
    composer.narrowed = report.narrowed;
    Turn(true);
}

void Pager::Take(Strip&& strip)
{
    // A loose strip shows that the run before it is complete; until then nothing is placed.
    if (strip.tie == loose) Flush();
    run.push_back(std::move(strip));
}

void Pager::Flush()
{
    if (!run.empty()) Settle(run);
    run.clear();
}

// What fits on no page parts where it is tied least: the total of a long table keeps its last rows, and a heading its first ones.
void Pager::Settle(std::span<Strip> strips)
{
    Strip& first = strips.front();
    int height = 0, least = fast;
    for (const Strip& strip : strips) height += strip.space + strip.height;
    // The tie of the first strip points to what came before the run and doesn't count.
    for (const Strip& strip : strips.subspan(1)) least = std::min(least, strip.tie);
    const bool isInTracks = first.tracks && first.tracks == tracks;
    // What is left here, and the most that a fresh column or page would offer.
    const int left = bottom - y, whole = isInTracks ? bottom - trackTop : bottom - body.top() - header - HeightOfHeadings(first);
    // Parts before each strip with the weakest tie. With ties 0, 1, 2, 1 these are the first
    // strip, the second with the third, and the fourth. Within a part the ties are stronger, so
    // splitting it again comes to an end.
    if (height > whole && least < fast) {
        const bool isAlone = first.start == Begin::Sharing;
        if (isAlone) first.start = Begin::NewPage;
        for (size_t begin = 0, end = 1; begin < strips.size(); begin = end++) {
            while (end < strips.size() && strips[end].tie > least) ++end;
            Settle(strips.subspan(begin, end - begin));
        }
        if (isAlone) y = bottom;    // Nothing else goes on its last page.
        return;
    }
    // Moving on must help: what is too high for a fresh page too begins right here.
    const bool wanted = first.start > Begin::Sharing, wider = height > left && height <= whole;
    if (isInTracks) {
        if (wider) Advance();
    } else if (!isEmpty && (wanted || wider || first.room > left)) {
        // An empty page is never turned, which would leave a blank one.
        Turn(first.start == Begin::NewRun);
    }
    for (Strip& strip : strips) Put(std::move(strip));
}

void Pager::Put(Strip&& strip)
{
    // Columns begin or end here: what follows starts below the longest column. The space before
    // them is used up once, so that each column begins at trackTop.
    if (strip.tracks != tracks) {
        if (tracks) y = std::max(y, trackEnd);
        tracks = strip.tracks;
        track = 0;
        if (tracks && !isEmpty) y += std::exchange(strip.space, 0);
        trackTop = trackEnd = y;
    }
    const bool isTop = isEmpty || (tracks && y == trackTop);
    if (!isTop && y + strip.space + strip.height > bottom) {
        Advance();
        strip.space = 0;
    }
    if (isEmpty) DrawHeadings(strip);
    // Print shrinks to what is left of the page, but to no less than a quarter of its height.
    const int room = std::max(bottom - y, strip.height / 4);    // Smaller print could not be read.
    if (isEmpty && strip.height > room) composer.Shrink(strip, room);
    if (!isTop || strip.headings || strip.header) y += strip.space;    // All columns of a page begin at the same height.
    // Has to be found before Draw, which sets hasRow: the first row on a page also shows its
    // repeated values and may be higher.
    const int height = hasRow ? strip.height : std::max(strip.height, strip.whole);
    Draw(std::move(strip), tracks ? (*tracks)[track] : 0, y);
    y += height;
    trackEnd = std::max(trackEnd, y);
    isEmpty = false;
}

void Pager::DrawHeadings(const Strip& strip)
{
    if (strip.header) {
        // Draws a copy, since the same header may be needed on later pages.
        Draw(Strip(*strip.header), 0, y);
        y += strip.header->height;
    }
    if (!strip.headings) return;
    DrawHeadings(*strip.headings);
    y += strip.headings->space;
    Draw(Strip(*strip.headings), 0, y);
    y += strip.headings->height;
}

void Pager::Advance()
{
    if (!tracks || track + 1 == tracks->size()) {
        // Turn forgets the columns. Without putting them back, Put would take the next strip for
        // the start of new ones.
        const auto running = tracks;
        Turn(false);
        tracks = running;
        return;
    }
    ++track;
    y = trackTop;
}

void Pager::Draw(Strip&& strip, int x, int top)
{
    std::vector<Item>& items = pages.pages.back().items;
    bool isRow = false;
    for (Item& item : strip.items) {
        // Collected apart from hasRow, or the first row would lose those repeated values that come
        // after its first data item.
        isRow |= item.role == Role::Data;
        if (item.repeats && hasRow) continue;
        item.box.translate(x, top);
        items.push_back(std::move(item));
    }
    hasRow |= isRow;
}

Strip Pager::Frame(const Blocks& blocks, Place place)
{
    return composer.Joined([&] { composer.Lay(blocks, place, body.left(), body.width()); });
}

void Pager::Turn(bool newRun)
{
    const bool isFirst = pages.pages.size() == size_t(!report.cover.empty());    // A cover counts as page 1 of the first run.
    if (!isFirst) EndPage();
    if (newRun && !isFirst) {
        // The run that ends now knows its length, so its pages get their total.
        for (size_t i = runStart; i < pages.pages.size(); ++i) pages.pages[i].of = int(pages.pages.size() - runStart);
        runStart = pages.pages.size();
    }
    const size_t usual = pages.pages.empty() ? 0 : pages.pages.back().items.size();
    Page& page = pages.pages.emplace_back();
    page.number = int(pages.pages.size() - runStart);
    page.items.reserve(usual + usual / 8);
    const bool hasFirst = newRun && !report.firstHeader.empty();
    Strip head = Frame(hasFirst ? report.firstHeader : report.header, hasFirst ? 1 : 2);
    // Measured on the first page and used for all: footer sets where each page ends, header what
    // Settle expects of a fresh one.
    if (isFirst) {
        footer = Frame(report.footer, 3).height;
        header = Frame(report.header, 2).height;
    }
    y = body.top() + head.height;
    // QRect::bottom() is the last row inside, hence the 1.
    bottom = body.bottom() + 1 - footer;
    DrawFrame(std::move(head), body.top());
    tracks = nullptr;
    track = 0;
    trackTop = trackEnd = y;
    isEmpty = true;
    // Comes after the header is drawn, as data in it would otherwise count as a row of the page.
    hasRow = false;
}

void Pager::DrawFrame(Strip&& strip, int top)
{
    const size_t page = pages.pages.size() - 1, first = pages.pages[page].items.size();
    Draw(std::move(strip), 0, top);
    // Kept as page and index, because pointers would not outlast the growth of the vectors.
    for (size_t i = first; i < pages.pages[page].items.size(); ++i)
        if (pages.pages[page].items[i].text.contains("{pages}")) open.emplace_back(page, i);
}

void Pager::EndPage() { DrawFrame(Frame(report.footer, 3), bottom); }

void Pager::End()
{
    // Comes first, since strips still waiting may need more pages.
    Flush();
    EndPage();
    for (size_t i = runStart; i < pages.pages.size(); ++i) pages.pages[i].of = int(pages.pages.size() - runStart);
    for (const auto& [page, item] : open) pages.pages[page].items[item].text.replace("{pages}", QString::number(pages.pages[page].of));
}

Pages LayOut(std::shared_ptr<const Report> report, const Look& look)
{
    // Sources point into the blocks of the report, so pages holds a share in it.
    Pages pages{.report = std::move(report), .look = look};
    Ruler ruler(pages.styles);
    Pager pager(pages, ruler);
    Composer composer(pages, ruler, [&](Strip&& strip) { pager.Take(std::move(strip)); });
    composer.narrowed = pages.report->narrowed;
    composer.Lay(pages.report->body, 4, pager.body.left(), pager.body.width());
    pager.End();
    // Only after End: backgrounds go in front of the items and would shift the indices kept in
    // open.
    AddBackgrounds(pages, ruler);
    return pages;
}

Pages LayOut(std::shared_ptr<const Report> report) { return LayOut(report, Look(report->scheme)); }

}
