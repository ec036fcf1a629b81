/*
 * Fills a tree with the screens of the Go and Tools menus and the reports in use, beside a list of
 * the chosen ones in their order. The list is the only record of the choice: a tick in the tree
 * goes through Ticked, which changes the list, and FollowList then derives every tick from the
 * list again. Items of both carry the untranslated text, by which they are matched. The page gets
 * the new favourites only when the dialog is accepted.
 */
#include "shell/TfrmFavoriteScreen.h"
#include "platform/data/Database.h"
#include "platform/entity/Screens.h"
#include "platform/forms/TfrmBase.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/TickTree.h"
#include "platform/system/Tr.h"
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QTreeWidgetItemIterator>

namespace {
// The text that is stored; what is shown may be in another language.
QString TextOf(const QTreeWidgetItem* item) { return item->data(0, Qt::UserRole).toString(); }

QTreeWidgetItem* Add(QTreeWidgetItem* above, const QString& text)
{
    auto* item = new QTreeWidgetItem(above, {Tr(text)});
    item->setData(0, Qt::UserRole, text);
    item->setCheckState(0, Qt::Unchecked);
    return item;
}

// Looks for the text before adding it, so that menu paths with a common beginning, or reports of
// one group, meet under the same item.
QTreeWidgetItem* Below(QTreeWidgetItem* above, const QString& text)
{
    for (int i = 0; i < above->childCount(); ++i)
        if (TextOf(above->child(i)) == text) return above->child(i);
    return Add(above, text);
}

void Choose(const QString& text, QListWidget* list)
{
    auto* item = new QListWidgetItem(Tr(text), list);
    item->setData(Qt::UserRole, text);
    item->setFlags(item->flags() & ~Qt::ItemIsDropEnabled);    // Others are dropped between items, never on one.
}

std::vector<QTreeWidgetItem*> Leaves(QTreeWidgetItem* item)
{
    if (!item->childCount()) return {item};
    std::vector<QTreeWidgetItem*> leaves;
    for (int i = 0; i < item->childCount(); ++i) {
        const auto more = Leaves(item->child(i));
        leaves.insert(leaves.end(), more.begin(), more.end());
    }
    return leaves;
}
}

TfrmFavoriteScreen::TfrmFavoriteScreen(const Screens& screens, TfrmBase& page, QWidget* parent)
    : Dialog("Favorite Screen", parent), page(page), tree(new TickTree), list(new QListWidget)
{
    setObjectName("frmFavoriteScreen");
    tree->setHeaderHidden(true);
    tree->setUniformRowHeights(true);
    list->setDragDropMode(QAbstractItemView::InternalMove);
    auto* columns = new QGridLayout;
    columns->setHorizontalSpacing(16);
    columns->addWidget(new QLabel(Tr("List of Screens :")), 0, 0);
    columns->addWidget(new QLabel(Tr("List of Selected Screens :")), 0, 1);
    columns->addWidget(tree, 1, 0);
    columns->addWidget(list, 1, 1);
    content->addLayout(columns);
    AddButton("&Save", Accepted, true);
    AddButton("&Cancel", Rejected);
    resize(680, 560);

    FillTree(screens);
    // A favourite that the tree does not offer still enters the list, and stays in it when other
    // items are ticked.
    for (const QString& name : page.Favorites()) Choose(name, list);
    FollowList();
    connect(tree, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) { Try([&] { Ticked(item); }); });
    connect(list, &QListWidget::currentItemChanged, this, [this](const QListWidgetItem* chosen) {
        for (QTreeWidgetItemIterator item(tree); chosen && *item; ++item)
            if (!(*item)->childCount() && TextOf(*item) == chosen->data(Qt::UserRole)) return tree->setCurrentItem(*item);
    });
    connect(this, &QDialog::accepted, this, [this] { this->page.SetFavorites(Chosen()); });
}

void TfrmFavoriteScreen::FillTree(const Screens& screens)
{
    for (const Screens::Place& place : screens.Places()) {
        QStringList steps = Screens::MenuPath(place.menu);
        if (place.name.isEmpty() || (steps[0] != "Go" && steps[0] != "Tools")) continue;
        QTreeWidgetItem* above = tree->invisibleRootItem();
        for (QString& step : steps) above = Below(above, &step == &steps.last() ? Screens::MenuText(place.menu) : step.remove('&'));
        // Reports found here become children of this item, which is then a group and no longer a
        // leaf that can be chosen itself.
        if (place.name != "Reports") continue;
        QSqlQuery reports = Db().Run("select ReportGroup, ReportName from ReportOption where InUse = 1 order by ReportGroup, ListOrder");
        while (reports.next()) Below(Below(above, reports.value(0).toString()), reports.value(1).toString());
    }
    for (int i = 0; i < tree->topLevelItemCount(); ++i) tree->topLevelItem(i)->setExpanded(true);
}

void TfrmFavoriteScreen::Ticked(QTreeWidgetItem* item)
{
    const bool on = item->checkState(0) == Qt::Checked;
    const QStringList before = Chosen();
    QStringList after = before;
    for (const QTreeWidgetItem* leaf : Leaves(item)) {
        const QString text = TextOf(leaf);
        if (!on)
            after.removeAll(text);
        else if (!after.contains(text))
            after << text;
    }
    // The whole tick is refused before the list has changed; FollowList then puts the tick back.
    if (after.size() > TfrmBase::MaxFavorites) {
        ask->Say("Cannot select more than " + QString::number(TfrmBase::MaxFavorites) + " Favorites.");
        return FollowList();
    }
    // The row is looked up anew each time because it moves up with every removal: of A, B, C
    // without A and B, B is taken from row 0, not 1.
    for (const QString& text : before)
        if (!after.contains(text)) delete list->takeItem(int(Chosen().indexOf(text)));
    // What is left in the list is the beginning of `after`. With A, B chosen and a group of B, C,
    // D ticked, `after` is A, B, C, D and mid(2) gives C and D.
    for (const QString& text : after.mid(list->count())) Choose(text, list);
    FollowList();
}

// A screen is ticked while it is in the list, what holds it when all in it are.
void TfrmFavoriteScreen::FollowList()
{
    // Without this each tick changed below would emit itemChanged and run Ticked again.
    const QSignalBlocker quiet(tree);
    const QStringList chosen = Chosen();
    for (QTreeWidgetItemIterator item(tree); *item; ++item) {
        const auto leaves = Leaves(*item);
        // Of a group with three leaves, none chosen gives an empty box, three a tick, one or two
        // the partial state.
        const auto on = std::count_if(leaves.begin(), leaves.end(), [&](const QTreeWidgetItem* leaf) { return chosen.contains(TextOf(leaf)); });
        (*item)->setCheckState(0, !on ? Qt::Unchecked : size_t(on) == leaves.size() ? Qt::Checked : Qt::PartiallyChecked);
    }
    tree->viewport()->update();
}

QStringList TfrmFavoriteScreen::Chosen() const
{
    QStringList names;
    for (int i = 0; i < list->count(); ++i) names << list->item(i)->data(Qt::UserRole).toString();
    return names;
}
