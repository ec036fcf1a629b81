#pragma once
#include "import/ui/Details.h"
class QLabel;
class QTreeWidget;
class QTreeWidgetItem;

namespace importing {

// The wizard's last page: families, their members and their policies, to be ticked and corrected.
class TreePage : public QWidget {
    Q_OBJECT
public:
    TreePage(Screens& screens, WorkBook& book);
    void Show();    // Builds the tree anew and keeps the selected row.
    void TakeOver() { details->TakeOver(); }

signals:
    void Hinted(const QString& hint);    // what can be done with the row chosen

private:
    QTreeWidgetItem* AddNode(QTreeWidgetItem* above, WorkBook::Level level, int row, const QString& text);
    void ShowStates();
    void ShowDetails(const QTreeWidgetItem* node);
    void Tick(QTreeWidgetItem* node);
    void CreateNewFamily();

    WorkBook& book;
    QTreeWidget* tree;
    Details* details;
    QLabel* summary;
};

}
