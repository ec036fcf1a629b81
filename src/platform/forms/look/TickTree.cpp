#include "platform/forms/look/TickTree.h"
#include <QKeyEvent>

void TickTree::keyPressEvent(QKeyEvent* event)
{
    const bool isInName = event->text() == " " && IsTyping() && (Beginning(typed + ' ') || !Beginning(typed));
    isInName ? keyboardSearch(" ") : QTreeWidget::keyPressEvent(event);
}

void TickTree::keyboardSearch(const QString& letters)
{
    const bool goesOn = IsTyping();
    typed = goesOn ? typed + letters : letters;
    sinceTyped.start();
    if (!goesOn) return QTreeWidget::keyboardSearch(letters);    // One letter typed again and again goes from name to name.
    if (QTreeWidgetItem* item = Beginning(typed)) setCurrentItem(item);
}

// The first one in sight.
QTreeWidgetItem* TickTree::Beginning(const QString& text) const
{
    QTreeWidgetItem* item = topLevelItem(0);
    while (item && !item->text(0).startsWith(text, Qt::CaseInsensitive)) item = itemBelow(item);
    return item;
}
