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

// The role of a thing on paper decides its font and colours. When the user restyles one thing by a click, all of its role follow.
enum class Role : quint8 { Title, Heading, Group, Data, Total, Text, Strong, Note, Ornament, LetterHeadName, LetterHeadObjects, Caption, Footer };
// Where a block begins. Sharing is for blocks to keep, such as letters: whole ones share a page, and one longer than a page shares none.
// NewRun is a new page with the first header, on which the page numbers start again.
enum class Begin : quint8 { Flow, Sharing, NewPage, NewRun };

struct Style {
    QFont font{};
    QColor ink = Qt::black, ground{};
};

// How one report looks.
struct Scheme {
    std::map<Role, Style> roles{};    // The roles that differ from their usual style.
    bool showsOrnaments = true;
    bool hasPatterns = false;    // Pies are hatched, not coloured.
    QColor rule = Qt::black;     // The lines below blocks, headings and above totals.
    QColor rowRule{};            // A line below each row of a table.
    bool columnRules = false;    // The same line between the columns, for forms that are filled in by hand.
    double rowPadding = 0;       // More air above and below each row.
};

// A value in a table. It keeps its type, so that it can be added up and written to Excel, and has a look only where that differs from its role's.
struct Cell {
    QVariant value{};
    QString under{};    // An address in smaller print below a name.
    QRgb ink = 0;       // 0 means the colour of its role.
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
    QString name{};    // Option trees, clicks and tests find the block by this name.

    QString text{};
    Role role = Role::Text;
    Qt::Alignment align = Qt::AlignLeft;
    bool wraps = true;                                 // Else a line that is too long for its place gets smaller letters.
    std::optional<Style> style{};                      // Replaces the style of the role in what the user designed himself.
    std::vector<std::pair<QString, Cell>> fields{};    // Captions with their values, such as "Policy No :".
    int across = 1;                                    // The number of fields in one line.
    std::shared_ptr<const Sheet> table{};              // See MakeTable.
    std::shared_ptr<const QTextDocument> rich{};       // See RichBlock.
    QImage picture{};
    std::function<void(QPainter&, const QRectF&, const Look&)> drawing{};    // Paints a chart.

    Blocks blocks{};                 // The inner blocks of a section, a letter, a label or a cover.
    Blocks header{};                 // Stands above the rest of the block on each further page, below the report's own header.
    std::vector<double> tracks{};    // The left edges of columns in which the inner blocks run from top to bottom.
    bool rowByRow = false;           // The inner blocks fill those columns from left to right instead.

    QRectF place{};                      // A fixed place in the outer block. A width of 0 reaches to the right margin.
    double height = 0, space = 0;        // A height of 0 means as high as it needs. The space stands before the block.
    double padding = 0;                  // The margin around the content, painted in the ground colour of its style.
    double room = 0;                     // The block begins on the next page unless so much is left on this one.
    bool frame = false, rule = false;    // A box around the block, and a line below it.
    Begin start = Begin::Flow;
    bool keep = false, hidden = false;    // A block to keep is not broken if it fits on one page.
    bool editable = false;                // A click on its figures offers the report's editTable.
    // Whom or what a form, a sheet or a letter is about. In Excel, where the lists of all of them run on in one, it leads each row.
    std::vector<std::pair<QString, QString>> about{};
    int listed = -1;    // Of a text: the row of the report's own list that it stands for.
};

struct Report {
    QString name;
    QPageLayout page;
    // {page}, {pages} and {caption} are filled in on each page.
    Blocks firstHeader{}, header{}, footer{}, body{};
    std::function<QString(int page)> caption{};
    Scheme scheme{};
    bool ownPaper = false;                         // The page setup doesn't change its paper: labels, forms.
    std::function<QVariantList()> recipients{};    // The people it lists, each as a map of the values that an SMS may name.
    Blocks cover{};                                // A first page without margins, header and footer.
    double narrowed = 1;                           // The part of its own width that the user's page setup leaves it.
    Blocks list{};                                 // What Excel gets in place of a body without lists, such as labels.
    // Lets the user edit what an editable table shows, and gives the report anew; none if he cancels.
    std::function<std::optional<Report>(Screens&)> editTable{};
};

// True if the report has no body, or only tables without rows.
bool IsEmpty(const Report& report);

// The usual scheme, but with these roles in another font size.
Scheme Sized(std::initializer_list<Role> roles, double points);
// An A4 page, by default with the narrow margins of a list.
QPageLayout A4(QPageLayout::Orientation orientation = QPageLayout::Portrait, double margin = 8);

}
