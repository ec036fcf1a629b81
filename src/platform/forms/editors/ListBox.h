#pragma once
#include <QLineEdit>
#include <QPointer>
class QAction;
class QListView;

// A text box with a list below it. Typing narrows the list to texts with a word that begins so; Down, F4 or the arrow open all of it.
// Enter, Tab or a click take a line over. The focus never leaves the box.
// Each line has a value, and that is what the box tells: the list may be another one by the time a text is taken over.
class ListBox : public QLineEdit {
    Q_OBJECT
public:
    enum Kind {
        Free,        // any text may be typed, the list only helps
        Recalled,    // any text as well, but a word that only one line goes on with is taken from there: "Mah" is Maharashtra
        Names,       // a name of the list, or a new one that the form deals with
        Closed       // a line of the list, nothing else
    };
    explicit ListBox(Kind kind, QWidget* parent = nullptr);
    ~ListBox() override;

    void SetKind(Kind now) { kind = now; }
    // `beside`: what tells equal texts apart, line by line; it is found as well. Without `values`, a line stands for its text.
    void SetList(const QStringList& texts, const QStringList& beside = {}, const QVariantList& values = {});
    // Its list follows other fields and is empty until they are filled: the arrow stays, and is pale for as long.
    void KeepArrow() { arrow->setVisible(true); }
    // Shows the text of a line with this value; null: a text that is none of the lines.
    void Choose(const QVariant& value, const QString& text);
    // The value of the line that was taken or whose text was typed; nothing if the list has no such line.
    std::optional<QVariant> Chosen() const;
    // The value of the line that was taken, whatever the list is now; null for a text that was only typed.
    const QVariant& TakenValue() const { return taken; }
    // Whether the user has chosen that line himself. Else it stood ready for what he had typed when he went on.
    bool IsMeant() const { return isMeant; }
    // Opens the lines that fit the text as it stands.
    void Help() { Open(text()); }
    bool IsOpen() const;

signals:
    void Taken();     // a line, with a key or the mouse
    void Picked();    // with the mouse: what a key picks is taken over when the key moves on

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct List {
        QStringList texts, beside;
        QVariantList values;

        QVariant Value(int line) const { return values.isEmpty() ? QVariant(texts[line]) : values[line]; }
    };
    bool IsFree() const { return kind == Free || kind == Recalled; }
    void Open(const QString& typed);
    void Close();
    void Take(const QModelIndex& line);
    bool IsWholeName(const QString& typed) const;
    bool AsksWhichOne();
    int Line() const;
    std::vector<int> Matches(const QString& typed) const;

    Kind kind;
    QAction* arrow;
    List list;
    QVariant taken, held;    // The second is what stood there before the user typed.
    bool isMeant = false;    // The user has chosen among the lines himself.
    QPoint restedAt;         // The mouse, as the lines came up.
    QPointer<QListView> popup;
    class Lines;
    Lines* lines = nullptr;
};
