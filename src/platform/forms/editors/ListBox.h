#pragma once
#include <QLineEdit>
#include <QPointer>
class QAction;
class QListView;

// A text box with a list below it. Typing narrows the list to texts with a word that begins so; Down, F4 or the arrow open all of it.
// Enter, Tab or a click take a line over. The focus never leaves the box.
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
    // `beside`: what tells equal texts apart, line by line; it is found as well.
    void SetList(const QStringList& texts, const QStringList& beside = {});
    // Its list follows other fields and is empty until they are filled: the arrow stays, and is pale for as long.
    void KeepArrow() { arrow->setVisible(true); }
    // Shows a line of the list, or a text that is none of its lines.
    void Choose(int line, const QString& text);
    // The line that was chosen or whose text was typed; -1: none.
    int Chosen() const;
    int TakenLine() const { return chosen; }    // -1 also for a text that was only typed.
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
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    bool IsFree() const { return kind == Free || kind == Recalled; }
    void Open(const QString& typed);
    void Close();
    void Take(const QModelIndex& line);
    bool AsksWhichOne();
    std::vector<int> Matches(const QString& typed) const;

    Kind kind;
    QAction* arrow;
    QStringList texts, beside;
    int chosen = -1;
    bool isMeant = false;    // The user has chosen among the lines himself.
    QPointer<QListView> popup;
    class Lines;
    Lines* lines = nullptr;
};
