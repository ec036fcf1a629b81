/*
 * Holds the small widgets and helpers that forms are built from: choices, labels, rows of buttons,
 * a flowing layout, a search box, tab pages and the placing of menus and lists. Colours, fonts and
 * boxes come from look, so the code here is mostly behaviour. Two classes adapt to their width in
 * different ways: ButtonRow changes its buttons on a resize and remembers in members what it did,
 * while FlowLayout works out all places afresh from the size hints.
 */
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include "platform/system/Tr.h"
#include <QAction>
#include <QButtonGroup>
#include <QMenu>
#include <QPushButton>
#include <QScreen>
#include <QTextDocument>

Segments::Segments(const QStringList& choices, QWidget* parent) : QWidget(parent), buttons(new QButtonGroup(this))
{
    auto* row = new QHBoxLayout(this);
    // The buttons leave one pixel free on each side, or they would cover the border that
    // paintEvent draws.
    row->setContentsMargins(1, 1, 1, 1);
    row->setSpacing(0);
    for (const QString& choice : choices) {
        QPushButton* button = look::Button(choice, {}, look::Segment);
        button->setCheckable(true);
        // The id is the number of buttons so far, so ids run 0, 1, 2 in the order of the choices.
        // Changed reports this number and Choose expects it.
        buttons->addButton(button, int(buttons->buttons().size()));
        row->addWidget(button);
    }
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(buttons, &QButtonGroup::idClicked, this, &Segments::Changed);
}

void Segments::Choose(int index)
{
    const QSignalBlocker quiet(buttons);
    if (QAbstractButton* button = buttons->button(index)) button->setChecked(true);
}

void Segments::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    look::PaintBox(painter, rect(), look::paper, look::edge);
}

LinkLabel::LinkLabel(const QString& text, QWidget* parent) : QLabel(text, parent)
{
    setFont(look::Font(13, true));
    QPalette colours = palette();
    colours.setColor(QPalette::Active, QPalette::WindowText, look::leaf);
    colours.setColor(QPalette::Inactive, QPalette::WindowText, look::leaf);
    setPalette(colours);
    setCursor(Qt::PointingHandCursor);
}

void LinkLabel::enterEvent(QEnterEvent*) { Underline(true); }

void LinkLabel::leaveEvent(QEvent*) { Underline(false); }

void LinkLabel::mouseReleaseEvent(QMouseEvent* event)
{
    // Qt sends the release to the widget that was pressed, even if the mouse has left it. The test
    // of the place lets one call a click off by dragging away.
    if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint())) emit Clicked();
}

void LinkLabel::keyPressEvent(QKeyEvent* event) { event->key() == Qt::Key_Space ? emit Clicked() : QLabel::keyPressEvent(event); }

void LinkLabel::paintEvent(QPaintEvent* event)
{
    QLabel::paintEvent(event);
    if (!hasFocus()) return;
    QPainter painter(this);
    look::PaintBox(painter, rect(), Qt::transparent, look::leaf, 1.5);
}

void LinkLabel::Underline(bool on)
{
    QFont underlined = font();
    underlined.setUnderline(on);
    setFont(underlined);
}

void TitleLabel::SetWhole(bool on)
{
    isWhole = on;
    updateGeometry();
}

QSize TitleLabel::minimumSizeHint() const { return {isWhole ? QLabel::minimumSizeHint().width() : 0, QLabel::minimumSizeHint().height()}; }

// Measures the text as one line against the room inside the margins: 240 pixels in 200 are cut,
// 200 in 200 are not. Wrapped text never counts as cut.
bool TitleLabel::IsCut() const { return !wordWrap() && fontMetrics().horizontalAdvance(text()) > contentsRect().width(); }

void TitleLabel::paintEvent(QPaintEvent* event)
{
    if (!IsCut()) return QLabel::paintEvent(event);
    QPainter painter(this);
    painter.setPen(palette().color(foregroundRole()));
    look::DrawText(painter, contentsRect(), int(alignment()), fontMetrics().elidedText(text(), Qt::ElideRight, contentsRect().width()));
}

bool TitleLabel::event(QEvent* event)
{
    // The tip is settled just before it shows, as a resize may have cut or freed the text since.
    // Converting the text keeps a title with "<" in it from being read as markup.
    if (event->type() == QEvent::ToolTip) setToolTip(IsCut() ? Qt::convertFromPlainText(text(), Qt::WhiteSpaceNormal) : QString());
    return QLabel::event(event);
}

ButtonRow::ButtonRow(QWidget* parent) : QWidget(parent), row(new QHBoxLayout(this)) { row->setContentsMargins(0, 0, 0, 0); }

// While texts are left out, the row itself wants little. Asking for `whole` instead lets a layout
// give the full width back when it has it.
QSize ButtonRow::sizeHint() const { return {whole ? whole : row->sizeHint().width(), row->sizeHint().height()}; }

// Counts each item as if only its icon were left: 3 buttons with a spacing of 8 give 3 * (38 + 8)
// = 138. The row can thus become narrower than its texts, and resizeEvent deals with that.
QSize ButtonRow::minimumSizeHint() const
{
    constexpr int bare = 38;    // a button with its icon only
    return {row->count() * (bare + row->spacing()), row->sizeHint().height()};
}

// Starts from the full texts each time, so the result depends on the new width and not on the one
// before. Then the first buttons lose their text one by one until the row fits. Three buttons of
// 120 with gaps of 8 want 376; in 300 the first shrinks to its icon, say 34, and 34 + 8 + 120 + 8
// + 120 = 290 fits.
void ButtonRow::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    Push(0);
    std::vector<QPushButton*> buttons;
    for (int i = 0; i < row->count(); ++i)
        if (auto* button = qobject_cast<QPushButton*>(row->itemAt(i)->widget()); button && !button->icon().isNull()) buttons.push_back(button);
    for (QPushButton* button : buttons)
        if (button->text().isEmpty()) button->setText(button->property("words").toString());
    const int wanted = row->sizeHint().width();
    whole = wanted > width() ? wanted : 0;
    for (QPushButton* button : buttons) {
        if (row->sizeHint().width() <= width()) break;
        button->setProperty("words", button->text());
        button->setToolTip(button->text().remove('&'));
        button->setText({});
    }
    // They stay together at the right, unless the row itself says where its room is.
    if (whole && !(row->expandingDirections() & Qt::Horizontal)) Push(std::max(0, width() - row->sizeHint().width()));
}

// Leaves this much room before the first button, beside the margins that the row has.
void ButtonRow::Push(int room)
{
    QMargins margins = row->contentsMargins();
    // Takes out the old push before adding the new one, so the row's own margin survives: with 4,
    // Push(30) gives 34 and Push(0) gives 4 again.
    margins.setLeft(margins.left() + room - pushed);
    pushed = room;
    row->setContentsMargins(margins);
}

FlowLayout::~FlowLayout()
{
    // The items belong to the layout, but the widgets in them belong to their parent widget and
    // stay.
    for (const QLayoutItem* item : items) delete item;
}

QLayoutItem* FlowLayout::takeAt(int index)
{
    QLayoutItem* item = itemAt(index);
    if (item) items.erase(items.begin() + index);
    return item;
}

QSize FlowLayout::sizeHint() const
{
    QSize all(0, 0);
    for (const QLayoutItem* item : items)
        if (!item->isEmpty())
            all = {all.width() + (all.width() ? spacing() : 0) + item->sizeHint().width(), std::max(all.height(), item->sizeHint().height())};
    return all;
}

QSize FlowLayout::minimumSize() const
{
    QSize widest(0, 0);
    for (const QLayoutItem* item : items)
        if (!item->isEmpty()) widest = widest.expandedTo(item->minimumSize());
    return widest;
}

void FlowLayout::setGeometry(const QRect& rect)
{
    QLayout::setGeometry(rect);
    Place(rect, true);
}

// Breaks the line before an item that would pass the right edge. Measuring and moving share this
// walk, so heightForWidth promises the height that setGeometry uses. With a width of 200, a
// spacing of 8 and items of 90, 80 and 60, the second ends at 178; the third would end at 246 and
// starts the next line.
int FlowLayout::Place(const QRect& within, bool moves) const
{
    const int lineHeight = sizeHint().height();
    int x = within.left(), y = within.top();
    for (QLayoutItem* item : items) {
        if (item->isEmpty()) continue;
        const QSize size = item->sizeHint();
        // An item at the start of a line stays there even if it is too wide, or an empty line
        // would come before it.
        if (x > within.left() && x + size.width() > within.left() + within.width()) {
            x = within.left();
            y += lineHeight + spacing() / 2;
        }
        if (moves) item->setGeometry({QPoint(x, y + (lineHeight - size.height()) / 2), size});
        x += size.width() + spacing();
    }
    return y + lineHeight - within.top();
}

SearchBox::SearchBox(QWidget* parent) : QLineEdit(parent)
{
    setObjectName("edtSearch");
    setPlaceholderText(Tr("Search"));
    setFixedWidth(200);
    QAction* magnifier = addAction(Icon("search", look::softInk), TrailingPosition);
    magnifier->setToolTip(Tr("Search"));
    connect(magnifier, &QAction::triggered, this, &QLineEdit::returnPressed);
}

void SearchBox::keyPressEvent(QKeyEvent* event)
{
    QLineEdit::keyPressEvent(event);
    // QLineEdit ignores the key after returnPressed, so it would go on to the dialog and could
    // press its default button.
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) event->accept();
}

// The letter before the cursor tells. After an apostrophe it takes two letters, and a single one before it: D'Souza gets his, St. Anne's and "we're"
// don't. "I'll" is no name. After a digit it stays as typed: 1st Floor, 12A.
QValidator::State Capitals::validate(QString& text, int& cursor) const
{
    const auto isLetter = [&](int at) { return at >= 0 && at < text.size() && text[at].isLetter(); };
    const auto isApostrophe = [&](int at) { return at > 0 && (text[at] == '\'' || text[at] == u'\u2019') && isLetter(at - 1); };
    const auto isOfName = [&](int at) { return isApostrophe(at) && !isLetter(at - 2) && text[at - 1].toUpper() != 'I'; };
    const int last = cursor - 1;
    // A letter right after an apostrophe waits, as only the next one shows whether this is a name.
    if (isLetter(last) && !(last > 0 && text[last - 1].isLetterOrNumber()) && !isApostrophe(last - 1)) text[last] = text[last].toUpper();
    // In "D'so" the o is the last letter, and the apostrophe before the s follows a single D, so
    // the s becomes S. In "we're" two letters stand before the apostrophe, and nothing changes.
    if (isLetter(last) && isLetter(last - 1) && isOfName(last - 2)) text[last - 1] = text[last - 1].toUpper();
    return Acceptable;
}

void ShowTexts(const std::vector<QPushButton*>& buttons, int windowWidth)
{
    constexpr int wide = 1500;
    for (QPushButton* button : buttons) button->setText(windowWidth < wide ? QString() : button->toolTip());
}

TabPages::TabPages(QWidget* parent) : QTabWidget(parent)
{
    setDocumentMode(true);
    look::SetGround(this, look::canvas);
}

void TabPages::tabInserted(int index) { look::SetGround(widget(index), look::paper); }

// Nobody tells the button that the mouse has gone while the menu was open, so it would go on looking as if it was under it.
QAction* OpenMenu(QMenu& menu, QPushButton& button, const QPoint& at)
{
    QObject::connect(&menu, &QMenu::aboutToHide, &button, [&button] {
        button.setAttribute(Qt::WA_UnderMouse, button.rect().contains(button.mapFromGlobal(QCursor::pos())));
        button.update();
    });
    return menu.exec(button.mapToGlobal(at));
}

QRect PlaceBelow(const QWidget& field, const QSize& size)
{
    const QRect screen = field.screen()->availableGeometry();
    QRect place(field.mapToGlobal(QPoint(0, field.height() + 1)), size);
    // A list 200 high under a field at 900 that is 28 high would run from 929 to 1128. On a screen
    // that ends at 1039 its bottom moves to 898, two pixels above the field, and its top to 699.
    if (place.bottom() > screen.bottom()) place.moveBottom(field.mapToGlobal(QPoint(0, -2)).y());
    if (place.right() > screen.right()) place.moveRight(screen.right());
    return place;
}

QLabel* FieldCaption(const QString& text, QWidget* field)
{
    auto* caption = new QLabel(Tr(text));
    caption->setForegroundRole(QPalette::PlaceholderText);
    caption->setBuddy(field);
    return caption;
}

QWidget* Hairline(Qt::Orientation runs)
{
    auto* line = new QWidget;
    runs == Qt::Horizontal ? line->setFixedHeight(1) : line->setFixedWidth(1);
    look::SetGround(line, look::line);
    return line;
}
