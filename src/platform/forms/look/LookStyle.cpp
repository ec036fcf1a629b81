/*
 * Draws and measures the program's controls on top of Qt's Fusion style. Each override deals with
 * the elements it knows and leaves the rest to QProxyStyle. The painters above them work from the
 * state flags of the option and from the properties `kind` and `refused` on the widget. Measuring
 * and painting must agree: the room that sizeFromContents, subElementRect and subControlRect give
 * is the room the painters fill. The style is also an event filter, which polish installs on text
 * fields and lists to change typed digits and swallow some keys.
 */
#include "platform/forms/look/LookStyle.h"
#include "platform/forms/look/Look.h"
#include <QAbstractScrollArea>
#include <QAction>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainterPath>
#include <QStyleFactory>
#include <QStyleOption>
#include <QTextLayout>
#include <QTimer>
#include <QTreeView>

using namespace look;

namespace {
const QIcon& Chevron()
{
    // Built at the first call and then shared; as a global it would be built before the
    // QApplication exists.
    static const QIcon icon = Icon("down", softInk);
    return icon;
}

void PaintIcon(QPainter& painter, const QIcon& icon, const QRect& within, int size, bool enabled = true)
{
    QRect rect(0, 0, size, size);
    rect.moveCenter(within.center());
    icon.paint(&painter, rect, Qt::AlignCenter, enabled ? QIcon::Normal : QIcon::Disabled);
}

// The box of a text field, look-up or memo.
void PaintField(QPainter& painter, const QRect& rect, QStyle::State state, const QWidget* widget, bool readOnly)
{
    const bool on = state & QStyle::State_Enabled;
    // The first case that fits wins. A refused field stays red even while it has the focus or is
    // disabled, and a read-only one with the focus gets the leaf border but keeps its canvas
    // ground.
    if (widget && widget->property("refused").toBool()) return PaintBox(painter, rect, paper, red, 2);
    if (on && (state & QStyle::State_HasFocus)) return PaintBox(painter, rect, readOnly ? canvas : paper, leaf, 2);
    if (!on || readOnly) return PaintBox(painter, rect, canvas, line);
    PaintBox(painter, rect, paper, edge);
}

// What an empty field asks for: pale enough not to pass for a value, and on the line of what is typed, whatever the script.
void PaintRequest(QPainter& painter, const QRect& place, const QWidget* widget)
{
    const auto* field = qobject_cast<const QLineEdit*>(widget);
    if (!field || !field->text().isEmpty() || field->placeholderText().isEmpty()) return;
    const bool hasIcon = std::ranges::any_of(field->actions(), &QAction::isVisible);
    // The 22 are for a visible action such as the magnifier. A request 45 wide fits a place of 60
    // without an icon, but not with one, since 38 are left. It is then left out and not shortened.
    if (field->fontMetrics().horizontalAdvance(field->placeholderText()) > place.width() - (hasIcon ? 22 : 0)) return;    // in a narrow cell
    painter.save();
    painter.setFont(field->font());
    painter.setPen(off);
    DrawText(painter, place, int(field->alignment() & Qt::AlignHorizontal_Mask) | Qt::AlignVCenter, field->placeholderText());
    painter.restore();
}

// Null counts as no memo, so callers may pass on a widget that they haven't checked.
bool IsMemo(const QWidget* widget) { return widget && (widget->inherits("QPlainTextEdit") || widget->inherits("QTextEdit")); }

void PaintButton(QPainter& painter, const QStyleOptionButton& o, const QWidget* widget)
{
    const bool on = o.state & QStyle::State_Enabled, down = o.state & QStyle::State_Sunken, over = o.state & QStyle::State_MouseOver;
    const bool focus = o.state & QStyle::State_HasFocus, checked = o.state & QStyle::State_On;
    switch (KindOf(widget)) {
    case Main:
        if (!on) return PaintBox(painter, o.rect, canvas, line);
        // A width of 0 means no border at all, so the border colour doesn't matter here.
        PaintBox(painter, o.rect, over || down ? leafDark : leaf, leaf, 0);
        if (focus) PaintBox(painter, QRectF(o.rect).adjusted(2, 2, -2, -2), Qt::transparent, paper, 1.5, 3);
        return;
    case Flat:
        // Being checked wins over the mouse. A flat button at rest paints no ground, and what lies
        // behind it shows.
        if (checked)
            PaintBox(painter, o.rect, marigoldPale, marigoldPale, 0);
        else if (on && (over || down))
            PaintBox(painter, o.rect, o.palette.color(QPalette::Midlight), leafPale, 0);
        if (focus) PaintBox(painter, o.rect, Qt::transparent, leaf, 2);
        return;
    case Segment: {
        // The rectangle of the whole row, seen from this button: for one at x = 81 it begins at
        // -81. Clipping to its rounded inside keeps the end buttons from painting over the corners
        // and border of the row. A Segment must therefore have a parent widget.
        const QRectF row = widget->parentWidget()->rect().translated(-widget->pos());
        QPainterPath inside;
        inside.addRoundedRect(row.adjusted(1, 1, -1, -1), 3, 3);
        painter.save();
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setClipPath(inside);
        if (checked || (on && over)) painter.fillRect(o.rect, checked ? marigoldPale : leafPale);
        // The first button stands at x = 1, behind the margin that Segments leaves, so the
        // dividing line begins with the second.
        if (widget->x() > 1) painter.fillRect(QRect(o.rect.topLeft(), QSize(1, o.rect.height())), line);
        painter.restore();
        if (focus) PaintBox(painter, QRectF(o.rect).adjusted(2, 2, -2, -2), Qt::transparent, leaf, 1.5, 3);
        return;
    }
    case Plain:
    case Aside:
        if (!on) return PaintBox(painter, o.rect, canvas, line);
        PaintBox(painter, o.rect, checked ? marigoldPale : over || down ? leafPale : paper, focus ? leaf : edge, focus ? 2 : 1);
    }
}

// Serves both for measuring and for painting, so that a semibold text gets the room it needs.
QFont ButtonFont(const QStyleOptionButton& o, const QWidget* widget)
{
    QFont font = widget ? widget->font() : Font();
    if (KindOf(widget) == Main || (KindOf(widget) == Segment && (o.state & QStyle::State_On))) font.setWeight(QFont::DemiBold);
    return font;
}

constexpr int iconGap = 7;

// The gap counts only where both stand: a text of 50 and an icon of 16 need 50 + 7 + 16 = 73,
// either of them alone needs just itself. An "&" before an Alt letter isn't measured.
QSize ButtonContents(const QStyleOptionButton& o, const QFont& font)
{
    const QFontMetrics metrics(font);
    const int text = o.text.isEmpty() ? 0 : metrics.size(Qt::TextShowMnemonic, o.text).width();
    const int icon = o.icon.isNull() ? 0 : o.iconSize.width();
    return {text + icon + (text && icon ? iconGap : 0), std::max(metrics.height(), icon)};
}

void PaintButtonLabel(QPainter& painter, const QStyleOptionButton& o, const QWidget* widget)
{
    const bool on = o.state & QStyle::State_Enabled;
    const Kind kind = KindOf(widget);
    const QFont font = ButtonFont(o, widget);
    QRect rect(QPoint(), ButtonContents(o, font));
    // Icon and text are centred together, as one block.
    rect.moveCenter(o.rect.center());
    // Flat buttons below each other are equally wide, and their texts begin on one line.
    constexpr int beside = 10;
    // These 10 pixels are the ones that sizeFromContents reserves on each side of a flat button
    // with text.
    if (kind == Flat && !o.text.isEmpty()) rect.moveLeft(o.rect.left() + beside);
    painter.save();
    if (!o.icon.isNull()) {
        PaintIcon(painter, o.icon, QRect(rect.left(), o.rect.top(), o.iconSize.width(), o.rect.height()), o.iconSize.width(), on);
        rect.setLeft(rect.left() + o.iconSize.width() + iconGap);
    }
    painter.setFont(font);
    // Disabled comes first, or a disabled main button would write in paper on its pale ground.
    painter.setPen(!on                                                ? o.palette.color(QPalette::Disabled, QPalette::ButtonText)
                   : kind == Main                                     ? paper
                   : kind == Segment && !(o.state & QStyle::State_On) ? softInk
                                                                      : o.palette.color(QPalette::ButtonText));
    DrawText(painter, QRect(rect.left(), o.rect.top(), rect.width() + 2, o.rect.height()), Qt::AlignVCenter | Qt::AlignLeft | Qt::TextShowMnemonic,
             o.text);
    painter.restore();
}

void PaintTick(QPainter& painter, const QRect& rect, QStyle::State state)
{
    const bool on = state & QStyle::State_Enabled;
    // A box that is partly ticked gets a bar instead of the tick: in 16 by 16 pixels it is 8 wide
    // and 2 high.
    if (state & (QStyle::State_On | QStyle::State_NoChange)) {
        // Paper serves for the disabled state too, since the box is filled then as well.
        static const QIcon tick = Icon("tick", paper, paper);
        PaintBox(painter, rect, on ? leaf : off, leaf, 0);
        if (state & QStyle::State_On)
            PaintIcon(painter, tick, rect, rect.width());
        else
            painter.fillRect(rect.adjusted(4, rect.height() / 2 - 1, -4, 1 - rect.height() / 2), paper);
    } else {
        PaintBox(painter, rect, on ? paper : canvas, on ? edge : line);
    }
}

void PaintDot(QPainter& painter, const QRect& rect, QStyle::State state)
{
    const bool on = state & QStyle::State_Enabled, chosen = state & QStyle::State_On;
    // A corner of half the width turns the box into a circle. With 16 pixels the ring has a radius
    // of 8, and the dot inside is 8 wide with a radius of 4.
    const qreal round = rect.width() / 2.0;
    PaintBox(painter, rect, on ? paper : canvas, chosen && on ? leaf : on ? edge : line, chosen ? 1.5 : 1, round);
    if (chosen) PaintBox(painter, QRectF(rect).adjusted(4, 4, -4, -4), on ? leaf : off, leaf, 0, round - 4);
}

void PaintTab(QPainter& painter, const QStyleOptionTab& o)
{
    // Other tabs paint nothing, so the ground of the bar shows through.
    if (o.state & QStyle::State_Selected) {
        painter.fillRect(o.rect, paper);
        painter.fillRect(QRect(o.rect.topLeft(), QSize(o.rect.width(), 3)), marigold);
    }
}

void PaintTabLabel(QPainter& painter, const QStyleOptionTab& o)
{
    const bool chosen = o.state & QStyle::State_Selected;
    painter.save();
    // The chosen tab is semibold. sizeFromContents measures each tab that way, so none changes its
    // width when it is chosen.
    painter.setFont(Font(13, chosen));
    painter.setPen(!(o.state & QStyle::State_Enabled) ? off : chosen || (o.state & QStyle::State_MouseOver) ? ink : softInk);
    QRect place = o.rect;
    if (!o.icon.isNull()) {
        PaintIcon(painter, o.icon, {place.left() + 16, place.top(), 18, place.height()}, 18, o.state & QStyle::State_Enabled);
        // Shifts the middle of the text. With an icon the tab is 57 wider than its text; 25 go off
        // here and 16 remain on each side, so the text starts at 41 and the icon ends at 34.
        place.setLeft(place.left() + 25);
    }
    DrawText(painter, place, Qt::AlignCenter | Qt::TextShowMnemonic, o.text);
    painter.restore();
    if (o.state & QStyle::State_HasFocus) PaintBox(painter, QRectF(o.rect).adjusted(6, 8, -6, -6), Qt::transparent, leaf, 1.5);
}

void PaintProgress(QPainter& painter, const QStyleOptionProgressBar& o)
{
    const QRect groove(o.rect.left(), o.rect.center().y() - 2, o.rect.width(), 6);
    // On a window of sand a groove of sand would vanish, so it is paper there.
    PaintBox(painter, groove, o.palette.color(QPalette::Window) == sand ? paper : sand, sand, 0, 3);
    const qint64 range = qint64(o.maximum) - o.minimum;
    // A bar without a range, or one that hasn't begun, shows the empty groove.
    if (range <= 0 || o.progress <= o.minimum) return;
    QRect done = groove;
    // In a groove of 400, 50 of 200 fill 100 pixels. 1 of 200 would fill 2, too few for the round
    // ends, so it gets 6.
    done.setWidth(std::max(6, int(groove.width() * (o.progress - o.minimum) / range)));
    PaintBox(painter, done, leaf, leaf, 0, 3);
}
}

// Keeps texts of all scripts on the base line of the painter's font, even if a fallback font with
// a taller ascent draws them. In a place 30 high, a font with height 18 and ascent 14 has its
// centred base line at 6 + 14 = 20. If the laid-out line has an ascent of 17, it is drawn from 3
// on, and its base line is at 20 again. Texts that wrap or have several lines are left to Qt.
void look::DrawText(QPainter& painter, const QRect& place, int flags, const QString& text)
{
    if (flags & Qt::TextWordWrap || text.contains('\n')) return painter.drawText(place, flags, text);
    const QFontMetrics metrics(painter.font());
    const int above = place.height() - metrics.height();
    const int base = place.top() + metrics.ascent() + (flags & Qt::AlignBottom ? above : flags & Qt::AlignVCenter ? above / 2 : 0);
    QTextLayout layout(text, painter.font());
    layout.beginLayout();
    const QTextLine line = layout.createLine();
    layout.endLayout();
    // The vertical flags have done their work in `base`; left in, they would shift the text a
    // second time.
    painter.drawText(QRectF(place.left(), base - line.ascent(), place.width(), place.height()), (flags & ~Qt::AlignVertical_Mask) | Qt::AlignTop,
                     text);
}

LookStyle::LookStyle() : QProxyStyle(QStyleFactory::create("Fusion")) {}

void LookStyle::polish(QWidget* widget)
{
    QProxyStyle::polish(widget);
    // Without this attribute they aren't repainted when the mouse comes and goes, and the colours
    // for it would be late.
    if (widget->inherits("QAbstractButton") || widget->inherits("QTabBar")) widget->setAttribute(Qt::WA_Hover);
    // Two backups of one day differ only in their time, which the file dialog would cut. First it restores the widths of the last time.
    if (widget->inherits("QFileDialog"))
        QTimer::singleShot(0, widget, [widget] {
            // The name in column 0 takes the room that is left, and the other columns are as wide
            // as their contents. The dialog is the context of the timer, so nothing runs if it is
            // gone by then.
            for (const QTreeView* files : widget->findChildren<QTreeView*>())
                for (int column = 0; column < files->header()->count(); ++column)
                    files->header()->setSectionResizeMode(column, column ? QHeaderView::ResizeToContents : QHeaderView::Stretch);
        });
    // The frame paints the ground of a memo, since it shows whether one can type there.
    if (auto* memo = qobject_cast<QAbstractScrollArea*>(widget); IsMemo(widget) && memo->frameShape() != QFrame::NoFrame)
        memo->viewport()->setAutoFillBackground(false);
    // Item views are here only for the space bar; eventFilter looks at nothing else in them.
    for (const char* typedInto : {"QLineEdit", "QPlainTextEdit", "QTextEdit", "QAbstractItemView"})
        if (widget->inherits(typedInto)) widget->installEventFilter(this);
}

namespace {
// "२९/१२/२०२६" becomes "29/12/2026".
QString WithPlainDigits(QString text)
{
    // digitValue gives 0 to 9 for a decimal digit of any script, so plain digits come out as they
    // went in.
    for (QChar& c : text)
        if (c.isDigit()) c = QChar('0' + c.digitValue());
    return text;
}

bool HasWords(const QString& text)
{
    return std::ranges::any_of(text, [](QChar c) { return c.isLetter(); });
}

// Indian keyboards type digits of their own. In a box that holds no words they are a number, which the program reads and finds in plain digits.
bool TypesPlainDigits(QObject* watched, QEvent* event)
{
    const auto* box = qobject_cast<QLineEdit*>(watched);
    // What is typed into a password box must stay exactly as it is.
    if (!box || box->echoMode() != QLineEdit::Normal) return false;
    QString kept = box->text();
    // Typing replaces the selection, so its letters don't count: in "Flat 12" with "Flat" selected
    // only " 12" is kept, and the next digit is made plain.
    if (box->hasSelectedText()) kept.remove(box->selectionStart(), box->selectionLength());
    if (HasWords(kept)) return false;
    if (event->type() == QEvent::KeyPress) {
        const auto* key = static_cast<QKeyEvent*>(event);
        QKeyEvent plain(QEvent::KeyPress, key->key(), key->modifiers(), WithPlainDigits(key->text()), key->isAutoRepeat());
        // Sends a copy with plain digits and swallows the original. The copy passes this filter
        // again, but its text no longer changes, so it goes on to the box and isn't sent a second
        // time. A key that needs no change gives false and takes its usual way.
        return plain.text() != key->text() && (QCoreApplication::sendEvent(watched, &plain), true);
    }
    if (event->type() == QEvent::InputMethod) {
        auto* input = static_cast<QInputMethodEvent*>(event);
        // Here the event itself is changed and then goes on. The range it replaces must be handed
        // over again, because setCommitString would otherwise reset it. A commit with letters in
        // it stays as it is.
        if (!HasWords(input->commitString()))
            input->setCommitString(WithPlainDigits(input->commitString()), input->replacementStart(), input->replacementLength());
    }
    return false;
}
}

bool LookStyle::eventFilter(QObject* watched, QEvent* event)
{
    const auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
    // The space bar ticks a line once, however long it is held.
    if (qobject_cast<QAbstractItemView*>(watched)) return key && key->key() == Qt::Key_Space && key->isAutoRepeat();
    if (TypesPlainDigits(watched, event)) return true;
    // Alt with a letter that no button and no menu has would be typed into the text.
    if (key && key->modifiers() == Qt::AltModifier && !key->text().isEmpty() && key->text()[0].isPrint()) return true;
    return QProxyStyle::eventFilter(watched, event);
}

void LookStyle::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    switch (element) {
    case PE_PanelLineEdit: {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        // A field without a frame, as in a cell, gets no box but still its request.
        if (frame && frame->lineWidth > 0) PaintField(*painter, option->rect, option->state, widget, option->state & State_ReadOnly);
        return PaintRequest(*painter, subElementRect(SE_LineEditContents, option, widget).adjusted(2, 0, -2, 0), widget);
    }
    case PE_FrameGroupBox: return;    // the system's dialogs have them
    case PE_FrameFocusRect:
        // Buttons, fields and tabs show the focus in their own painters, so a frame here would be
        // a second one.
        if (widget && (widget->inherits("QCheckBox") || widget->inherits("QRadioButton")))
            PaintBox(*painter, option->rect, Qt::transparent, leaf, 1.5);
        return;
    case PE_IndicatorCheckBox:
    case PE_IndicatorItemViewItemCheck: return PaintTick(*painter, option->rect, option->state);
    case PE_IndicatorRadioButton: return PaintDot(*painter, option->rect, option->state);
    case PE_Frame:
        if (IsMemo(widget)) {
            PaintField(*painter, option->rect, option->state, widget, widget->property("readOnly").toBool());
        } else {
            painter->setPen(edge);
            // drawRect with a pen reaches one pixel further to the right and down than its
            // rectangle says, hence the -1.
            painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
        }
        return;
    case PE_IndicatorArrowRight:
    case PE_IndicatorArrowLeft:
    case PE_IndicatorArrowDown: {
        const QString name = element == PE_IndicatorArrowRight ? "right" : element == PE_IndicatorArrowLeft ? "left" : "down";
        return PaintIcon(*painter, Icon(name, softInk), option->rect, 16, option->state & State_Enabled);
    }
    // PE_PanelMenu has drawn the border together with the ground.
    case PE_FrameMenu: return;
    case PE_PanelMenu:
    case PE_PanelTipLabel:
        painter->fillRect(option->rect, paper);
        painter->setPen(edge);
        painter->drawRect(option->rect.adjusted(0, 0, -1, -1));
        return;
    case PE_FrameTabBarBase:
    case PE_IndicatorTabTearLeft:    // The arrows at the end tell that there are more tabs.
    case PE_IndicatorTabTearRight:
    case PE_FrameTabWidget:
    case PE_FrameStatusBarItem: return;
    case PE_PanelButtonTool:
        if (option->state & State_On)
            PaintBox(*painter, option->rect, marigoldPale, marigoldPale, 0);
        else if (option->state & (State_MouseOver | State_Sunken) && option->state & State_Enabled)
            PaintBox(*painter, option->rect, option->palette.color(QPalette::Midlight), leafPale, 0);
        return;
    default: QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}

void LookStyle::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    switch (element) {
    case CE_PushButtonBevel: return PaintButton(*painter, *qstyleoption_cast<const QStyleOptionButton*>(option), widget);
    case CE_PushButtonLabel: return PaintButtonLabel(*painter, *qstyleoption_cast<const QStyleOptionButton*>(option), widget);
    // Both halves come back through this function and so reach the painters above. The ground has
    // to come first, or it would cover the label.
    case CE_PushButton: drawControl(CE_PushButtonBevel, option, painter, widget); return drawControl(CE_PushButtonLabel, option, painter, widget);
    case CE_TabBarTabShape: return PaintTab(*painter, *qstyleoption_cast<const QStyleOptionTab*>(option));
    case CE_TabBarTabLabel: return PaintTabLabel(*painter, *qstyleoption_cast<const QStyleOptionTab*>(option));
    case CE_ProgressBar: return PaintProgress(*painter, *qstyleoption_cast<const QStyleOptionProgressBar*>(option));
    case CE_HeaderSection:
    case CE_HeaderEmptyArea:
        // AlternateBase is canvas, which ApplyLook sets for this. Only ground and bottom line are
        // painted here; the label of a section is an element of its own.
        painter->fillRect(option->rect, option->palette.alternateBase());
        painter->fillRect(QRect(option->rect.left(), option->rect.bottom(), option->rect.width(), 1), line);
        return;
    case CE_MenuBarEmptyArea: return;
    case CE_MenuBarItem: {
        const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (item->state & State_Selected)
            PaintBox(*painter, QRectF(item->rect).adjusted(0, 6, 0, -6), item->palette.color(QPalette::Midlight), leafPale, 0);
        return drawItemText(painter, item->rect, Qt::AlignCenter | Qt::TextShowMnemonic, item->palette, item->state & State_Enabled, item->text,
                            QPalette::ButtonText);
    }
    case CE_MenuItem: {
        auto item = *qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        if (item.menuItemType == QStyleOptionMenuItem::Separator)
            return painter->fillRect(QRect(item.rect.left(), item.rect.center().y(), item.rect.width(), 1), line);
        if (item.state & State_Selected) painter->fillRect(item.rect, marigoldPale);
        // The ground is painted already, and Fusion would put its own highlight over it. The flag
        // is cleared in a copy, since the option belongs to the caller.
        item.state &= ~State_Selected;
        return QProxyStyle::drawControl(element, &item, painter, widget);
    }
    default: QProxyStyle::drawControl(element, option, painter, widget);
    }
}

void LookStyle::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const
{
    if (control == CC_ComboBox) {
        const auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option);
        // A combo box without a frame shows just its arrow and text on the ground of its cell.
        if (combo->frame) PaintField(*painter, combo->rect, combo->state, widget, false);
        PaintIcon(*painter, Chevron(), subControlRect(control, option, SC_ComboBoxArrow, widget), 16, combo->state & State_Enabled);
    } else if (control == CC_ScrollBar) {
        const QRectF handle = subControlRect(control, option, SC_ScrollBarSlider, widget);
        const bool flat = option->state & State_Horizontal;
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        // Nothing is painted where there is nothing to scroll. The bar is 12 wide, and 3 off each
        // side leave a handle of 6, which a corner of 3 makes round at its ends.
        if (option->state & State_Enabled && bar->maximum > bar->minimum)
            PaintBox(*painter, flat ? handle.adjusted(2, 3, -2, -3) : handle.adjusted(3, 2, -3, -2), edge, edge, 0, 3);
    } else if (control == CC_ToolButton) {
        auto button = *qstyleoption_cast<const QStyleOptionToolButton*>(option);
        button.features &= ~QStyleOptionToolButton::HasMenu;    // its arrow would stand on the text
        QProxyStyle::drawComplexControl(control, &button, painter, widget);
    } else {
        QProxyStyle::drawComplexControl(control, option, painter, widget);
    }
}

void LookStyle::drawItemText(QPainter* painter, const QRect& place, int flags, const QPalette& colours, bool, const QString& text,
                             QPalette::ColorRole role) const
{
    // The painter is the caller's, who may go on drawing with the pen it had. Without a role that
    // pen colours the text as well.
    const QPen before = painter->pen();
    if (role != QPalette::NoRole) painter->setPen(colours.color(role));
    DrawText(*painter, place, flags, text);
    painter->setPen(before);
}

QSize LookStyle::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size, const QWidget* widget) const
{
    switch (type) {
    case CT_PushButton: {
        const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
        const Kind kind = KindOf(widget);
        QFont font = ButtonFont(*button, widget);
        // Measured semibold even while it isn't chosen, so the row doesn't shift when the choice
        // moves.
        if (kind == Segment) font.setWeight(QFont::DemiBold);    // room for being chosen
        // A plain button with a text of 50 is 50 + 2 * 14 = 78 wide, a flat one 70. One with only
        // an icon of 16 takes 16 + 2 * 9 = 34.
        const int beside = button->text.isEmpty() || kind == Aside ? 9 : kind == Flat ? 10 : 14;
        // A segment is 2 lower because Segments adds a pixel above and below, which makes the row
        // as high as a field.
        return {ButtonContents(*button, font).width() + 2 * beside, kind == Flat || kind == Segment ? FieldHeight() - 2 : FieldHeight()};
    }
    case CT_LineEdit: {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        return frame && frame->lineWidth > 0 ? QSize(size.width() + 18, FieldHeight()) : size;
    }
    // subControlRect takes 28 of these 40 for the arrow and 9 before the text of a framed box.
    case CT_ComboBox: return {size.width() + 40, FieldHeight()};
    case CT_TabBarTab: {
        const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option);
        const int text = QFontMetrics(Font(13, true)).size(Qt::TextShowMnemonic, tab->text).width();
        return {text + (tab->icon.isNull() ? 32 : 57), TabHeight() - 4};
    }
    case CT_MenuBarItem: return {size.width() + 22, std::max(size.height(), LineHeight() + 26)};
    case CT_MenuItem: {
        const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
        const QSize given = QProxyStyle::sizeFromContents(type, option, size, widget);
        // The line of a separator is painted in the middle of its 9 pixels.
        return item->menuItemType == QStyleOptionMenuItem::Separator ? QSize(given.width(), 9) : QSize(given.width() + 16, RowHeight());
    }
    case CT_HeaderSection: return {QProxyStyle::sizeFromContents(type, option, size, widget).width(), HeaderHeight()};
    case CT_ItemViewItem: return {QProxyStyle::sizeFromContents(type, option, size, widget).width(), RowHeight()};
    case CT_ProgressBar: return {size.width(), 6};
    default: return QProxyStyle::sizeFromContents(type, option, size, widget);
    }
}

QRect LookStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const
{
    if (element == SE_LineEditContents) {
        const auto* frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        // Without a frame there is no border to keep away from, so the text gets the whole place.
        if (!frame || frame->lineWidth == 0) return option->rect;
        const QList<QAction*> icons = widget ? widget->actions() : QList<QAction*>();
        const bool hasIcon = std::any_of(icons.begin(), icons.end(), [](const QAction* a) { return a->isVisible(); });
        // With an icon only 1 pixel is taken at the right, since QLineEdit itself keeps room there
        // for its actions.
        return option->rect.adjusted(8, 1, hasIcon ? -1 : -8, -1);
    }
    if (const auto* item = qstyleoption_cast<const QStyleOptionViewItem*>(option);
        element == SE_ItemViewItemText && item && item->features & QStyleOptionViewItem::HasCheckIndicator)
        return QProxyStyle::subElementRect(element, option, widget).adjusted(-7, 0, 0, 0);    // as near to its box as elsewhere
    // The focus frame goes around the whole widget, box and label together.
    if (element == SE_CheckBoxFocusRect || element == SE_RadioButtonFocusRect) return option->rect;
    // The box moves 4 to the right, away from the focus frame, and the label below moves as far,
    // so the distance between them stays.
    if (element == SE_CheckBoxIndicator || element == SE_RadioButtonIndicator)
        return QProxyStyle::subElementRect(element, option, widget).translated(4, 0);
    if (element == SE_CheckBoxContents || element == SE_RadioButtonContents)
        return QProxyStyle::subElementRect(element, option, widget).translated(4, 0);
    return QProxyStyle::subElementRect(element, option, widget);
}

QRect LookStyle::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part, const QWidget* widget) const
{
    const QRect& all = option->rect;
    if (control == CC_ComboBox) {
        const auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option);
        const int arrow = 28;
        // right() is the last pixel inside, hence the + 1: in a box from 0 to 199 the arrow takes
        // 172 to 199.
        if (part == SC_ComboBoxArrow) return {all.right() - arrow + 1, all.top(), arrow, all.height()};
        if (part == SC_ComboBoxEditField) return all.adjusted(combo->frame ? 9 : 4, 2, -arrow, -2);
        return all;
    }
    if (control == CC_ScrollBar) {
        const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
        const bool flat = bar->orientation == Qt::Horizontal;
        const int length = flat ? all.width() : all.height();
        const qint64 range = qint64(bar->maximum) - bar->minimum;
        // The handle is to the bar as a page is to the whole. In a bar of 300, a page of 20 with a
        // range of 80 gives 20 * 300 / 100 = 60. With a range of 180 it would be 30 and is raised
        // to 32, to be large enough to grab. A bar shorter than 32 limits that minimum, as clamp
        // needs its lower bound below the upper one. Without a range the handle fills the bar.
        const int handle = range ? std::clamp(int(qint64(bar->pageStep) * length / (range + bar->pageStep)), std::min(length, 32), length) : length;
        // The handle can travel only over what it leaves free: 240 pixels in a bar of 300 with a
        // handle of 60.
        const int at = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - handle, bar->upsideDown);
        const auto span = [&](int from, int size) {
            return flat ? QRect(all.left() + from, all.top(), size, all.height()) : QRect(all.left(), all.top() + from, all.width(), size);
        };
        switch (part) {
        // These three parts follow each other without a gap and fill the bar, so a click beside
        // the handle always lands on a page part.
        case SC_ScrollBarSlider: return span(at, handle);
        case SC_ScrollBarSubPage: return span(0, at);
        case SC_ScrollBarAddPage: return span(at + handle, length - at - handle);
        case SC_ScrollBarGroove: return all;
        // The arrow buttons get an empty rectangle: these bars have none.
        default: return {};
        }
    }
    return QProxyStyle::subControlRect(control, option, part, widget);
}

int LookStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const
{
    switch (metric) {
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
    case PM_ButtonIconSize:
    case PM_SmallIconSize: return 16;
    case PM_CheckBoxLabelSpacing:
    case PM_RadioButtonLabelSpacing:
    case PM_LayoutHorizontalSpacing:
    case PM_LayoutVerticalSpacing: return 8;
    case PM_ScrollBarExtent: return 12;
    // PaintField draws a border of up to 2 pixels in the frame of a memo; in a frame of 1 the
    // viewport would cover part of it.
    case PM_DefaultFrameWidth: return IsMemo(widget) ? 3 : 1;
    case PM_ScrollView_ScrollBarSpacing:
    case PM_ScrollView_ScrollBarOverlap:
    case PM_TabBarTabShiftVertical:
    case PM_TabBarTabOverlap:
    case PM_ButtonShiftHorizontal:
    case PM_ButtonShiftVertical:
    case PM_MenuBarPanelWidth:
    case PM_MenuBarItemSpacing: return 0;
    // The width of the border that PE_PanelMenu draws, so the entries don't cover it.
    case PM_MenuPanelWidth: return 1;
    case PM_MenuVMargin: return 4;
    case PM_ToolTipLabelFrameWidth: return 5;
    case PM_HeaderMargin: return 7;
    case PM_FocusFrameHMargin: return 6;
    default: return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int LookStyle::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* returned) const
{
    switch (hint) {
    // Alt letters are underlined at all times, not just while Alt is held.
    case SH_UnderlineShortcut:
    case SH_ItemView_ShowDecorationSelected: return 1;
    // With 0 the list opens as a drop-down at the box and not as a menu laid over it.
    case SH_ComboBox_Popup:
    case SH_ComboBox_AllowWheelScrolling:    // Whoever scrolls past a list means to choose nothing.
    case SH_DialogButtonBox_ButtonsHaveIcons:
    case SH_EtchDisabledText:
    case SH_DitherDisabledText:
    case SH_Widget_Animation_Duration:
    // The bars keep a place of their own and don't fade in over the contents.
    case SH_ScrollBar_Transient:
    case SH_MessageBox_CenterButtons: return 0;
    case SH_ToolTipLabel_Opacity: return 255;
    default: return QProxyStyle::styleHint(hint, option, widget, returned);
    }
}
