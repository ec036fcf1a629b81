#pragma once
#include <QBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QTabWidget>
#include <QValidator>
#include <QWidget>
class QAction;
class QButtonGroup;
class QMenu;
class QPushButton;

// One of a few: joined buttons, the chosen one on marigold.
class Segments : public QWidget {
    Q_OBJECT
public:
    explicit Segments(const QStringList& choices, QWidget* parent = nullptr);
    void Choose(int index);    // tells nobody

signals:
    void Changed(int index);    // also after a click on the one that is chosen already

protected:
    void paintEvent(QPaintEvent*) override;

private:
    QButtonGroup* buttons;
};

// A caption that opens something: leaf and semibold, underlined under the mouse.
class LinkLabel : public QLabel {
    Q_OBJECT
public:
    explicit LinkLabel(const QString& text, QWidget* parent = nullptr);

signals:
    void Clicked();

protected:
    void enterEvent(QEnterEvent*) override;
    void leaveEvent(QEvent*) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void Underline(bool on);
};

// A title or a name that may be longer than its place: it ends in "..." there, and the mouse shows the whole of it.
class TitleLabel : public QLabel {
public:
    using QLabel::QLabel;
    QSize minimumSizeHint() const override;
    void SetWhole(bool on);    // Then its place is never narrower than the text.

protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;

private:
    bool IsCut() const;
    bool isWhole = false;
};

// Buttons beside each other. Where their texts have no room, the first ones show only their icon, and the text under the mouse.
class ButtonRow : public QWidget {
    Q_OBJECT
public:
    explicit ButtonRow(QWidget* parent = nullptr);
    QHBoxLayout& Row() const { return *row; }
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void Push(int room);

    QHBoxLayout* row;
    int whole = 0;    // the width with all texts, while some are left out
    int pushed = 0;
};

// What stands in it goes on in the next line where one is full.
class FlowLayout : public QLayout {
public:
    ~FlowLayout() override;
    void addItem(QLayoutItem* item) override { items.push_back(item); }
    int count() const override { return int(items.size()); }
    QLayoutItem* itemAt(int index) const override { return index >= 0 && index < count() ? items[size_t(index)] : nullptr; }
    QLayoutItem* takeAt(int index) override;
    QSize sizeHint() const override;    // in one line
    QSize minimumSize() const override;
    bool hasHeightForWidth() const override { return true; }
    int heightForWidth(int width) const override { return Place({0, 0, width, 0}, false); }
    void setGeometry(const QRect& rect) override;

private:
    int Place(const QRect& within, bool moves) const;    // Gives the height.

    std::vector<QLayoutItem*> items;
};

// The box above a list. Its magnifier does what Enter does, which goes no further than the search.
class SearchBox : public QLineEdit {
public:
    explicit SearchBox(QWidget* parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent* event) override;
};

// Each word begins with a capital while one types.
class Capitals : public QValidator {
public:
    using QValidator::QValidator;
    State validate(QString& text, int& cursor) const override;
};

// Buttons that have an icon, and their text under the mouse, show that text in a wide window only. They are made without it, else a
// small window would grow for it.
void ShowTexts(const std::vector<QPushButton*>& buttons, int windowWidth);

// Pages of paper behind tabs, which stand on canvas.
class TabPages : public QTabWidget {
public:
    explicit TabPages(QWidget* parent = nullptr);

protected:
    void tabInserted(int index) override;
};

// Stands above its field; its Alt letter leads there.
QLabel* FieldCaption(const QString& text, QWidget* field);

// Divides the parts of a window.
QWidget* Hairline(Qt::Orientation runs = Qt::Horizontal);

// Opens a menu at its button, from this point of it on, and gives the entry that was chosen.
QAction* OpenMenu(QMenu& menu, QPushButton& button, const QPoint& at);

// Where a list or calendar of this size opens: below its field, or above where the screen ends.
QRect PlaceBelow(const QWidget& field, const QSize& size);
