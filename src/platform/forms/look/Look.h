#pragma once
#include <QColor>
#include <QFont>
#include <QIcon>
#include <QPalette>
class QApplication;
class QPushButton;
class QWidget;

// How everything looks: ink on paper and sand. Four colours speak: leaf can be pressed, marigold is where you are, red is too late,
// blue is late but still in grace. Sizes are logical pixels; heights follow the font.
namespace look {
inline constexpr QColor ink{0x24, 0x1C, 0x14}, softInk{0x5B, 0x4F, 0x42}, off{0x7A, 0x6D, 0x5C};
inline constexpr QColor paper{0xFF, 0xFF, 0xFF}, canvas{0xF7, 0xF3, 0xE9}, sand{0xEC, 0xE2, 0xD1}, desk{0xDA, 0xCD, 0xB6};
inline constexpr QColor line{0xE4, 0xD9, 0xC6}, rowLine{0xEF, 0xE7, 0xDA}, edge{0x8B, 0x7C, 0x65};
inline constexpr QColor bar{0x1E, 0x3A, 0x2D}, barText{0xF8, 0xF2, 0xE6}, barTool{0xD3, 0xDD, 0xD2}, barHover{0x33, 0x52, 0x3F},
    barOff{0x8D, 0xA2, 0x94};
inline constexpr QColor leaf{0x1D, 0x5B, 0x43}, leafDark{0x15, 0x45, 0x32}, leafPale{0xE3, 0xEE, 0xE7};
inline constexpr QColor marigold{0xF2, 0xA7, 0x1B}, marigoldPale{0xFD, 0xEB, 0xC3};
inline constexpr QColor red{0xB3, 0x26, 0x1E}, blue{0x1B, 0x4D, 0xB1}, ochre{0x7F, 0x4F, 0x00};

inline constexpr int margin = 16;    // of a page: titles, first columns and footers start here

QFont Font(int size = 13, bool semibold = false);
int LineHeight();
inline int RowHeight() { return LineHeight() + 10; }
inline int HeaderHeight() { return LineHeight() + 12; }
inline int FieldHeight() { return LineHeight() + 14; }
inline int TabHeight() { return LineHeight() + 24; }

// What a button is for; a plain one needs no word. Flat ones that can be checked show on marigold while they are on. An aside is the
// narrow one beside a field, which Enter passes over.
enum Kind { Plain, Main, Flat, Segment, Aside };
void SetKind(QPushButton* button, Kind kind);
Kind KindOf(const QWidget* button);
QPushButton* Button(const QString& text, const QString& icon = {}, Kind kind = Plain, QWidget* parent = nullptr);

// The layout of a widget whose parts reach to its edges, with this gap between them.
template<class Layout> Layout* Borderless(QWidget* widget, int gap = 0)
{
    auto* layout = new Layout(widget);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(gap);
    return layout;
}

// Fills a widget with one colour; what stands on it keeps its own colours.
void SetGround(QWidget* widget, const QColor& ground);

// A field with a red border until its value is changed.
void SetRefused(QWidget* field, bool refused);

// Paints the ground and border that fields and buttons share, sharp at every scale.
void PaintBox(QPainter& painter, const QRectF& rect, const QColor& ground, const QColor& border, qreal width = 1, qreal corner = 4);
}

// A line icon of resources/icons, redrawn for each size and scale; a colour for where it is off can be given.
QIcon Icon(const QString& name, const QColor& colour = look::ink, const QColor& off = look::off);
// Style, fonts and colours for all windows of the program.
void ApplyLook(QApplication& app);
