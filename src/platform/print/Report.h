#pragma once
#include "platform/data/Money.h"
#include <QDate>
#include <QFont>
#include <QImage>
#include <QPageLayout>
#include <QVariant>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>
class QPainter;
class QTextDocument;
class Screens;

// A report is data: blocks that ordinary code puts together in the order in which they stand on paper. All figures are there before
// LayOut makes pages of it. Lengths are in mm.
namespace print {

struct Look;
struct Sheet;
struct Block;
using Blocks = std::vector<Block>;

// What something on paper is. Its look goes by this, and so do the changes that the user makes by clicks.
enum class Role : quint8 { Title, Heading, Group, Data, Total, Text, Strong, Note, Ornament, LetterheadName, Letterhead, Caption, Footer };
enum class Begin : quint8 { Flow, NewPage, NewRun };    // NewRun: page numbers start again, below the first header

struct Style {
    QFont font{};
    QColor ink = Qt::black, ground{};
};

// How one report looks.
struct Scheme {
    std::map<Role, Style> roles{};    // those that look otherwise than usual
    bool showsOrnaments = true;
    bool hasPatterns = false;    // in place of the colours of a pie
    QColor rule = Qt::black;     // The lines below blocks, headings and above totals.
    QColor rowRule{};            // A line below each row of a table.
    bool columnRules = false;    // The same line between the columns, for forms that are filled in by hand.
    double rowPadding = 0;       // More air above and below each row.
};

// A typed value; its look only where it differs from its role's.
struct Cell {
    QVariant value{};
    QString under{};    // smaller, below it: an address below the name
    QRgb ink = 0;       // 0: its role's
    bool bold = false, strike = false;

    Cell() = default;
    template<class T> Cell(const std::optional<T>& maybe) : Cell(maybe ? Cell(*maybe) : Cell()) {}
    template<class T>
    requires(!std::same_as<T, Cell>) Cell(const T& v, const QColor& colour = {}) : ink(colour.isValid() ? colour.rgb() : 0)
    {
        if constexpr (std::is_convertible_v<T, QString>)
            value = QString(v);
        else if constexpr (std::floating_point<T>)
            value = QVariant::fromValue(Money(v));
        else if constexpr (std::same_as<T, QDate>)
            value = v.isValid() ? QVariant(v) : QVariant();
        else
            value = QVariant::fromValue(v);
    }
};

// One thing on paper: exactly one of text, fields, table, rich, picture, drawing and blocks is set.
struct Block {
    QString name{};    // option trees, clicks and tests find it by this

    QString text{};
    Role role = Role::Text;
    Qt::Alignment align = Qt::AlignLeft;
    std::optional<Style> style{};                      // of what the user designed: letterheads, letters
    std::vector<std::pair<QString, Cell>> fields{};    // "Policy No :" with its value
    int across = 1;                                    // so many of them in a line
    std::shared_ptr<const Sheet> table{};              // MakeTable makes it
    std::shared_ptr<const QTextDocument> rich{};       // RichBlock makes it
    QImage picture{};
    std::function<void(QPainter&, const QRectF&, const Look&)> drawing{};    // a chart

    Blocks blocks{};                 // a section, a letter, a label, a cover
    std::vector<double> tracks{};    // its blocks run in columns that start here, from top to bottom
    bool rowByRow = false;           // or from left to right

    QRectF place{};                      // a fixed place in the block around it; 0 wide: to the right margin
    double height = 0, space = 0;        // 0: as high as it needs; space before it
    double padding = 0;                  // Around it, on the ground of its style. A block that has a ground there needs no rule.
    double room = 0;                     // It begins on the next page unless so much is left on this one.
    bool frame = false, rule = false;    // a box around it, which a text fills; a line below it
    Begin start = Begin::Flow;
    bool keep = false, hidden = false;    // keep: together on a page if it fits on one
    bool editable = false;                // A click on its figures offers the report's editTable.
};

struct Report {
    QString name;
    QPageLayout page;
    // {page}, {pages} and {caption} are filled in on each page.
    Blocks firstHeader{}, header{}, footer{}, body{};
    std::function<QString(int page)> caption{};
    Scheme scheme{};
    bool ownPaper = false;                         // labels and forms fit no other
    std::function<QVariantList()> recipients{};    // whom it lists, for messages to them: each a map of what a message may say
    Blocks cover{};                                // A first page without margins, header and footer.
    // Lets the user edit what an editable table shows, and gives the report anew; none if he cancels.
    std::function<std::optional<Report>(Screens&)> editTable{};
};

// It has no body, or only lists without rows.
bool IsEmpty(const Report& report);

// A scheme in which these roles are as usual, but of another size.
Scheme Sized(std::initializer_list<Role> roles, double points);
// With the narrow margins that lists want.
QPageLayout A4(QPageLayout::Orientation orientation = QPageLayout::Portrait, double margin = 8);

}
