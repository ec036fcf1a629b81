#pragma once
#include <QElapsedTimer>
#include <QTreeWidget>

// A tree of records to tick. Typed letters go to the name that begins with them. A blank ticks it, but not within a name: "Anil Rao". A GridTable
// ticks at once and takes it back when the name goes on. Here that would lose the ticks of the members below a family.
class TickTree : public QTreeWidget {
public:
    using QTreeWidget::QTreeWidget;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void keyboardSearch(const QString& letters) override;

private:
    bool IsTyping() const { return sinceTyped.isValid() && sinceTyped.elapsed() <= 1000; }
    QTreeWidgetItem* Beginning(const QString& text) const;

    QString typed;
    QElapsedTimer sinceTyped;
};
