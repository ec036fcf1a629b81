#include "platform/forms/look/TickTree.h"
#include <QKeyEvent>

void TickTree::keyPressEvent(QKeyEvent* event)
{
    if (event->key() >= Qt::Key_Home && event->key() <= Qt::Key_PageDown) sinceTyped.invalidate();    // The user has left the name.
    const bool isInName = event->text() == " " && IsTyping() && (Beginning(typed + ' ') || !Beginning(typed));
    isInName ? keyboardSearch(" ") : QTreeWidget::keyPressEvent(event);
}

void TickTree::keyboardSearch(const QString& letters)
{
    const QString before = IsTyping() ? typed : QString();
    typed = before + letters;
    sinceTyped.start();
    if (QTreeWidgetItem* item = before.isEmpty() ? nullptr : Beginning(typed)) return setCurrentItem(item);
    if (!before.isEmpty() && before != letters) return;
    typed = letters;    // One letter typed again and again goes from name to name.
    QTreeWidget::keyboardSearch(letters);
}

// The first one in sight.
QTreeWidgetItem* TickTree::Beginning(const QString& text) const
{
    QTreeWidgetItem* item = topLevelItem(0);
    while (item && !item->text(0).startsWith(text, Qt::CaseInsensitive)) item = itemBelow(item);
    return item;
}
