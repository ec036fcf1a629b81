#pragma once
#include <QElapsedTimer>
#include <QTreeWidget>

// A tree of records to tick. Typed letters go to the name that begins with them. A blank ticks it, but not within a name: "Anil Rao".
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
