#pragma once
#include "platform/print/Look.h"
#include <QRect>

// The pages of a report: everything on them has its place, its style and a mark that says where it comes from. Screen, printer and
// PDF paint them, the other writers and the search read them.
namespace print {

using StyleNo = quint16;    // of Pages::styles

struct Item {
    enum Kind : quint8 { Text, Fill, Picture, Drawing, Paper };    // Paper is a picture behind the whole page.
    Kind kind = Text;
    Role role = Role::Text;
    bool repeats = false;    // the value of the row above
    quint8 align = Qt::AlignLeft;
    StyleNo style = 0;
    qint16 column = -1;    // of a table
    int source = 0;        // of Pages::sources
    int line = -1;         // a row of the table; none in headings and totals
    QRect box{};
    QString text{};    // one printed line
    // The following serve rich text, where a line may be several items.
    QChar joint{};         // What joins it to the text before it: nothing, a blank or a line break.
    qint16 stretch = 0;    // What each blank gains in a justified line.
};

struct Page {
    std::vector<Item> items;
    int number = 1, of = 1;
};

struct Pages {
    struct Source {
        const Block* block;
        Place place;
        std::vector<int> columns{};    // of a table: where they end
        int entry = 0;                 // The same number for all that stands in one block of those that fill columns of the page; 0: in none.
    };
    struct Face : Style {
        int ascent, height;
    };
    const Block& BlockOf(const Item& item) const { return *sources[size_t(item.source)].block; }
    Place PlaceOf(const Item& item) const { return sources[size_t(item.source)].place; }
    QString WordingOf(const Item& text) const;    // as the report has it, of a text that may be edited; empty of figures and the page's foot
    QRectF InkOf(const Item& text) const;         // where its letters stand in its box
    const QImage& PictureOf(const Item& item) const { return look.PictureOf(BlockOf(item), PlaceOf(item)); }

    std::shared_ptr<const Report> report;
    Look look{};
    QSize paper;    // like all places in 1/1440 inch
    std::vector<Page> pages;
    std::vector<Face> styles;
    std::vector<Source> sources;
    std::map<QString, std::shared_ptr<const Block>> inlinePictures;    // The pictures in rich texts, each read once.
};

Pages LayOut(std::shared_ptr<const Report> report);
Pages LayOut(std::shared_ptr<const Report> report, const Look& look);    // as the user changed it
// One page, in units of 1/1440 inch from its top left corner: the painter is scaled to the device.
void Paint(QPainter& painter, const Pages& pages, int page);

}
