#include "platform/forms/editors/ListBox.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include <QAction>
#include <QApplication>
#include <QListView>
#include <QStyleOption>
#include <QStyledItemDelegate>
#include <QToolButton>
#include <array>

// The lines that are offered. They stay as the user reads them when the box is given another list meanwhile.
class ListBox::Lines : public QAbstractListModel {
public:
    using QAbstractListModel::QAbstractListModel;
    void Show(const List& from, std::vector<int> lines)
    {
        beginResetModel();
        list = from;
        shown = std::move(lines);
        endResetModel();
    }
    int At(int row) const { return shown[size_t(row)]; }
    int rowCount(const QModelIndex& = {}) const override { return int(shown.size()); }
    QVariant data(const QModelIndex& index, int role) const override
    {
        if (role == Qt::DisplayRole) return list.texts[At(index.row())];
        return role == Qt::UserRole ? QVariant(list.beside.value(At(index.row()))) : QVariant();
    }

    List list;

private:
    std::vector<int> shown;
};

namespace {
class LineDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::paint(painter, option, index);
        painter->setPen(look::softInk);
        look::DrawText(*painter, option.rect.adjusted(0, 0, -8, 0), Qt::AlignRight | Qt::AlignVCenter, index.data(Qt::UserRole).toString());
    }
};
}

namespace {
// What is copied from a web page or a spreadsheet may hold line ends, tabs, hard blanks and signs that nobody sees. With them "Anil Rao" would be
// another name. Indian words need the two signs that join and part letters.
QString WithoutHiddenSigns(QString text)
{
    for (QChar& c : text)
        if (c.isSpace()) c = ' ';
    return text.removeIf([](QChar c) {
        return c.category() == QChar::Other_Control || (c.category() == QChar::Other_Format && c != QChar(0x200C) && c != QChar(0x200D));
    });
}
}

ListBox::ListBox(Kind kind, QWidget* parent) : QLineEdit(parent), kind(kind)
{
    arrow = addAction(Icon("down", look::softInk), TrailingPosition);
    arrow->setVisible(!IsFree());
    connect(arrow, &QAction::triggered, this, [this] {
        if (isReadOnly()) return;
        setFocus(Qt::MouseFocusReason);
        IsOpen() ? Close() : Open({});
    });
    connect(this, &QLineEdit::textEdited, this, [this](const QString& edited) {
        taken.clear();
        const QString typed = WithoutHiddenSigns(edited);
        if (typed != edited) setText(typed);
        const qsizetype begin = typed.indexOf(QRegularExpression("\\S"));
        begin < 0 ? Close() : Open(typed.mid(begin));
    });
}

ListBox::~ListBox() { delete popup; }

void ListBox::SetList(const QStringList& texts, const QStringList& beside, const QVariantList& values)
{
    list = {texts, beside, values};
    arrow->setVisible(!IsFree() || !texts.isEmpty());
    arrow->setEnabled(!texts.isEmpty());
}

void ListBox::Choose(const QVariant& value, const QString& text)
{
    taken = held = value;
    if (this->text() == text) return;
    const QValidator* rule = validator();    // only for what is typed
    setValidator(nullptr);
    setText(text);
    setValidator(rule);
    setCursorPosition(0);    // what is too long shows its beginning
}

std::optional<QVariant> ListBox::Chosen() const
{
    const int line = Line();
    return line < 0 ? std::nullopt : std::optional(list.Value(line));
}

bool ListBox::IsOpen() const { return popup && popup->isVisible(); }

namespace {
enum Find { FirstWord, Beginning, Word, Nothing };

// Indian vowel signs are no letters of their own.
bool IsInWord(const QString& text, qsizetype at) { return at < text.size() && (text[at].isLetterOrNumber() || text[at].isMark()); }

Find FindIn(const QString& text, const QString& typed)
{
    if (text.startsWith(typed, Qt::CaseInsensitive)) return IsInWord(text, typed.size()) ? Beginning : FirstWord;
    for (qsizetype at = text.indexOf(typed, 0, Qt::CaseInsensitive); at >= 0; at = text.indexOf(typed, at + 1, Qt::CaseInsensitive))
        if (!IsInWord(text, at - 1)) return Word;
    return Nothing;
}

// 5 is not the beginning of 50. A line that begins with a number stands for that one alone: a term of 40 years is not "18 (age 40)".
bool IsOtherNumber(const QString& line, const QString& typed)
{
    static const QRegularExpression number("^\\d[\\d.]*$");
    const Find found = FindIn(line, typed);
    if (found == Beginning) return typed.back().isDigit() && line[typed.size()].isDigit();
    return found != FirstWord && !line.isEmpty() && line[0].isDigit() && number.match(typed).hasMatch();
}

// Whether what was typed of a word may be all of it: "Mitali Dutt" beside "Mitali Dutta", or the village of Khed beside Khedgaon. A few letters
// are a beginning, and so is a surname that lacks more than its last letter.
bool MayBeAll(const QString& text, const QString& typed, bool isName)
{
    const qsizetype word = typed.lastIndexOf(' ') + 1, at = text.indexOf(typed, 0, Qt::CaseInsensitive), end = at + typed.size();
    if (typed.size() - word < 4 || at < 0 || !IsInWord(text, end)) return false;
    return !isName || (word > 0 && text[0].isLetter() && !IsInWord(text, end + 1));
}
}

// A first word typed in full comes before all: plan 14 before 149. Texts that begin with what was typed follow, then those with another
// word that does. What stands beside is found last, in the same order.
std::vector<int> ListBox::Matches(const QString& typed) const
{
    std::array<std::vector<int>, 2 * Nothing> found;
    for (int i = 0; i < list.texts.size(); ++i)
        if (const Find here = FindIn(list.texts[i], typed); here != Nothing)
            found[here].push_back(i);
        else if (const Find there = i < list.beside.size() ? FindIn(list.beside[i], typed) : Nothing; there != Nothing)
            found[size_t(Nothing + there)].push_back(i);
    std::vector<int> lines;
    for (const std::vector<int>& alike : found) lines.insert(lines.end(), alike.begin(), alike.end());
    return lines;
}

int ListBox::Line() const
{
    if (!taken.isNull()) return int(list.values.isEmpty() ? list.texts.indexOf(taken.toString()) : list.values.indexOf(taken));
    const QString typed = text().trimmed();
    for (int i = 0; i < list.texts.size(); ++i)
        if (list.texts[i].compare(typed, Qt::CaseInsensitive) == 0) return i;
    if (kind != Closed || typed.isEmpty()) return -1;
    const std::vector<int> matches = Matches(typed);
    return matches.empty() || IsOtherNumber(list.texts[matches[0]], typed) ? -1 : matches[0];
}

// Whoever has typed two words and a surname has typed the whole name: "Amit Das" is a person of his own beside "Amit Dasgupta", and "Ramesh
// Patil" beside "Sunita Ramesh Patil". A surname is one that ends a name of the list.
bool ListBox::IsWholeName(const QString& typed) const
{
    const qsizetype blank = typed.lastIndexOf(' ');
    const QString surname = typed.mid(blank);
    return blank > 0 && std::ranges::any_of(list.texts, [&](const QString& name) { return name.endsWith(surname, Qt::CaseInsensitive); });
}

void ListBox::Open(const QString& typed)
{
    isMeant = typed.isEmpty();
    const std::vector<int> shown = Matches(typed);
    if (shown.empty()) return Close();
    if (!popup) {
        popup = new QListView(this);
        popup->setWindowFlags(Qt::ToolTip);    // takes neither focus nor keys
        popup->setFocusPolicy(Qt::NoFocus);
        popup->setUniformItemSizes(true);
        popup->setItemDelegate(new LineDelegate(popup));
        popup->setEditTriggers(QAbstractItemView::NoEditTriggers);
        popup->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        popup->setMouseTracking(true);
        popup->setModel(lines = new Lines(popup));
        // Who types may push the mouse that rests there. Enter must not take the line under it for that.
        connect(popup, &QListView::entered, this, [this](const QModelIndex& line) {
            if ((QCursor::pos() - restedAt).manhattanLength() >= QApplication::startDragDistance()) popup->setCurrentIndex(line);
        });
        connect(popup, &QListView::clicked, this, [this](const QModelIndex& line) {
            isMeant = true;
            Take(line);
            emit Picked();
        });
    }
    lines->Show(list, shown);
    restedAt = QCursor::pos();
    int widest = 0;
    for (size_t i = 0; i < std::min<size_t>(shown.size(), 200); ++i)
        widest = std::max(widest, fontMetrics().horizontalAdvance(list.texts[shown[i]] + "    " + list.beside.value(shown[i])));
    // Free texts are only offered. Of names the first match stands ready, but not another person's. What begins with a number, such as a plan,
    // is no person.
    const QString &first = list.texts[shown[0]], whole = typed.simplified();
    const bool isAnother = first.size() > whole.size() && first[0].isLetter() && IsWholeName(whole);
    const bool isWord = !whole.isEmpty() && (whole.back().isLetter() || whole.back().isMark());    // A number is never completed.
    const bool isOtherNumber = !whole.isEmpty() && IsOtherNumber(first, whole);
    const bool isBeside = !whole.isEmpty() && whole[0].isLetter() && first[0].isLetter() && FindIn(first, whole) == Nothing;    // his family's name
    const bool isNew = kind == Recalled && (shown.size() > 1 || !isWord || FindIn(first, whole) != Beginning);
    const bool isOnlyOffered = typed.isEmpty() || kind == Free || isNew || isOtherNumber || (kind == Names && (isAnother || isBeside));
    const auto current = std::find(shown.begin(), shown.end(), typed.isEmpty() ? Line() : -1);
    popup->setCurrentIndex(current != shown.end() ? lines->index(int(current - shown.begin())) : isOnlyOffered ? QModelIndex() : lines->index(0));
    const int rows = std::min(10, int(shown.size())), height = rows * look::RowHeight() + 2;
    popup->setGeometry(PlaceBelow(*this, QSize(std::max(width(), widest + 40), height)));
    if (typed.isEmpty()) selectAll();    // the next key begins a new text
    if (!popup->isVisible()) {
        popup->show();
        qApp->installEventFilter(this);
    }
    if (popup->currentIndex().isValid()) popup->scrollTo(popup->currentIndex());
}

void ListBox::Close()
{
    if (!IsOpen()) return;
    qApp->removeEventFilter(this);
    popup->hide();
}

// Where several bear the name that stands ready, the first Enter only leaves them in the list: what stands beside tells them apart. So too
// where what was typed may be another name.
bool ListBox::AsksWhichOne()
{
    const QModelIndex line = popup->currentIndex();
    if (isMeant || !line.isValid()) return false;
    const List offered = lines->list;
    const int ready = lines->At(line.row());
    std::vector<int> alike;
    for (int row = 0; row < lines->rowCount(); ++row)
        if (const int at = lines->At(row);
            at == ready || (offered.texts[at] == offered.texts[ready] && offered.beside.value(at) != offered.beside.value(ready)))
            alike.push_back(at);
    if (alike.size() == 1 && (kind == Closed || !MayBeAll(offered.texts[ready], text().simplified(), kind == Names))) return false;
    lines->Show(offered, alike);
    const auto own = std::ranges::find(alike, held, [&](int at) { return offered.Value(at); });    // Whom the record has already stands ready.
    popup->setCurrentIndex(lines->index(int((own != alike.end() ? own : std::ranges::find(alike, ready)) - alike.begin())));
    popup->setGeometry(PlaceBelow(*this, QSize(popup->width(), std::min(10, int(alike.size())) * look::RowHeight() + 2)));
    return isMeant = true;
}

void ListBox::Take(const QModelIndex& line)
{
    if (line.isValid()) {
        const int index = lines->At(line.row());
        setText(lines->list.texts[index]);
        taken = lines->list.Value(index);
        setModified(true);
        emit Taken();
    }
    Close();
}

void ListBox::keyPressEvent(QKeyEvent* event)
{
    const bool alt = event->modifiers() & Qt::AltModifier;
    const auto step = [&](int by) {
        const int count = lines->rowCount(), at = popup->currentIndex().isValid() ? popup->currentIndex().row() : by > 0 ? -1 : count;
        popup->setCurrentIndex(lines->index(std::clamp(at + by, 0, count - 1)));
        isMeant = true;
    };
    if (isReadOnly()) return QLineEdit::keyPressEvent(event);
    if (IsOpen()) switch (event->key()) {
        case Qt::Key_Down: return alt ? Close() : step(1);
        case Qt::Key_Up: return alt ? Close() : step(-1);
        case Qt::Key_PageDown: return step(10);
        case Qt::Key_PageUp: return step(-10);
        case Qt::Key_F4:
        case Qt::Key_Escape: return Close();
        case Qt::Key_Return:
        case Qt::Key_Enter:
            if (AsksWhichOne()) return;
            Take(popup->currentIndex());
            break;    // and on to the next field
        }
    else if (!list.texts.isEmpty() && (event->key() == Qt::Key_F4 || event->key() == Qt::Key_Down)) {    // Without a list, Down is the grid's.
        Open({});
        if (text().isEmpty() && !popup->currentIndex().isValid()) step(1);
        return;
    }
    QLineEdit::keyPressEvent(event);
}

bool ListBox::event(QEvent* event)
{
    // Tab never reaches keyPressEvent.
    if (event->type() == QEvent::KeyPress && IsOpen() && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Tab) {
        if (AsksWhichOne()) return true;
        Take(popup->currentIndex());
    }
    // An open list takes Escape before the dialog does.
    if (event->type() == QEvent::ShortcutOverride && IsOpen() && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape) {
        event->accept();
        return true;
    }
    return QLineEdit::event(event);
}

void ListBox::mousePressEvent(QMouseEvent* event)
{
    QLineEdit::mousePressEvent(event);
    if (kind == Closed && !isReadOnly()) IsOpen() ? Close() : Open({});
}

void ListBox::focusOutEvent(QFocusEvent* event)
{
    Close();
    QLineEdit::focusOutEvent(event);
    if (window()->focusWidget() != this) setCursorPosition(0);    // as in Choose; not while it only waits for another window
}

// What is dropped counts as typed here: the keys go on in this box, and leaving it closes the list.
void ListBox::dropEvent(QDropEvent* event)
{
    setFocus(Qt::OtherFocusReason);
    QLineEdit::dropEvent(event);
}

// What is longer than the field ends in "..." while nobody types in it.
void ListBox::paintEvent(QPaintEvent* event)
{
    QLineEdit::paintEvent(event);
    if (hasFocus() || echoMode() != Normal || alignment() & Qt::AlignRight) return;
    QStyleOptionFrame option;
    initStyleOption(&option);
    QRect place = style()->subElementRect(QStyle::SE_LineEditContents, &option, this).adjusted(2, 0, -2, 0);
    for (const auto* icon : findChildren<QToolButton*>())
        if (icon->isVisible()) place.setRight(std::min(place.right(), icon->x() - 2));
    const QString cut = fontMetrics().elidedText(text(), Qt::ElideRight, place.width());
    if (cut == text()) return;
    const int whole = fontMetrics().horizontalAdvance(cut.chopped(1));
    QPainter painter(this);
    painter.fillRect(QRect(place.left() + whole, place.top() + 1, place.width() - whole + 2, place.height() - 2),
                     isEnabled() && !isReadOnly() ? look::paper : look::canvas);
    painter.setPen(palette().color(QPalette::Text));
    look::DrawText(painter, place.adjusted(whole, 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter, cut.right(1));
}

// A press anywhere else closes the list, and so does the wheel, which may move the page under it.
bool ListBox::eventFilter(QObject* watched, QEvent* event)
{
    if ((event->type() == QEvent::MouseButtonPress || event->type() == QEvent::Wheel) && watched->isWidgetType()) {
        const auto* pressed = static_cast<QWidget*>(watched);
        if (pressed != this && !isAncestorOf(pressed) && pressed->window() != popup) Close();
    }
    return QLineEdit::eventFilter(watched, event);
}
