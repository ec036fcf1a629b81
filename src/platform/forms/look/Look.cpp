/*
 * Holds the shared fonts, button kinds, field marks and box painting, and sets up the
 * application's style and palettes. The kind of a button and the refusal of a field are kept as
 * dynamic properties on the widget. LookStyle reads them back while it measures and paints, so
 * both sides have to use the same property names.
 */
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include <QApplication>
#include <QFontMetrics>
#include <QPushButton>
#include <QToolTip>

namespace look {
QFont Font(int size, bool semibold)
{
    QFont font;
    font.setFamilies({"Open Sans", "Noto Sans Devanagari", "Noto Sans Gujarati", "Noto Sans"});
    font.setPixelSize(size);
    font.setWeight(semibold ? QFont::DemiBold : QFont::Normal);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

int LineHeight() { return QFontMetrics(QApplication::font()).height(); }

void SetKind(QPushButton* button, Kind kind)
{
    button->setProperty("kind", kind);
    button->setFlat(kind == Flat);
}

// A button without the property gives 0, which is Plain, and so does a null widget. Plain has to
// stay the first of the enum for this.
Kind KindOf(const QWidget* button) { return button ? Kind(button->property("kind").toInt()) : Plain; }

QPushButton* Button(const QString& text, const QString& icon, Kind kind, QWidget* parent)
{
    auto* button = new QPushButton(text, parent);
    // In a dialog a push button is an auto-default one by itself, and Enter could press it.
    button->setAutoDefault(false);
    SetKind(button, kind);
    if (!icon.isEmpty()) button->setIcon(Icon(icon, kind == Main ? paper : ink));
    if (kind == Flat) button->setIconSize({18, 18});
    return button;
}

void SetGround(QWidget* widget, const QColor& ground)
{
    QPalette colours = widget->palette();
    colours.setColor(QPalette::Window, ground);
    widget->setPalette(colours);
    widget->setAutoFillBackground(true);
}

void SetRefused(QWidget* field, bool refused)
{
    if (field->property("refused").toBool() == refused) return;
    field->setProperty("refused", refused);
    field->update();
}

void PaintBox(QPainter& painter, const QRectF& rect, const QColor& ground, const QColor& border, qreal width, qreal corner)
{
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(width > 0 ? QPen(border, width) : Qt::NoPen);
    painter.setBrush(ground);
    // A pen draws half its width to each side of the path. Moving the path in by that half keeps a
    // border of 2 within the rectangle, and a corner of 4 becomes 3 on the path, so the outer
    // curve remains 4.
    const qreal inset = width / 2;
    painter.drawRoundedRect(rect.adjusted(inset, inset, -inset, -inset), corner - inset, corner - inset);
    painter.restore();
}
}

void ApplyLook(QApplication& app)
{
    using namespace look;
    app.setStyle(new LookStyle);
    app.setFont(Font());
    app.setFont(Font(12, true), "QHeaderView");
    app.setFont(Font(12), "QStatusBar");
    app.setFont(Font(12), "QToolTip");
    QToolTip::setFont(Font(12));

    QPalette colours(ink, paper, paper, edge, line, ink, paper, paper, paper);
    colours.setColor(QPalette::AlternateBase, canvas);    // the headings and totals of lists
    colours.setColor(QPalette::Midlight, leafPale);       // the ground of flat buttons under the mouse
    colours.setColor(QPalette::Highlight, marigoldPale);
    colours.setColor(QPalette::HighlightedText, ink);
    colours.setColor(QPalette::PlaceholderText, softInk);
    colours.setColor(QPalette::Link, leaf);
    colours.setColor(QPalette::ToolTipBase, paper);
    colours.setColor(QPalette::ToolTipText, ink);
    // Only the texts differ for disabled widgets; their grounds are chosen where they are painted.
    for (auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::HighlightedText, QPalette::PlaceholderText})
        colours.setColor(QPalette::Disabled, role, off);
    app.setPalette(colours);
    QToolTip::setPalette(colours);
    QPalette headers = colours;
    headers.setColor(QPalette::ButtonText, softInk);
    app.setPalette(headers, "QHeaderView");
    QPalette fields = colours;    // LookStyle writes what an empty field asks for.
    // QLineEdit still paints its own placeholder, but invisibly; otherwise it would show twice.
    fields.setColor(QPalette::PlaceholderText, Qt::transparent);
    app.setPalette(fields, "QLineEdit");
}
