/*
 * Shows the families, members and policies of the wizard's WorkBook as a tree with ticks, beside
 * the fields of the current row. Each node leads back to the book by its level and row number.
 * Ticks and corrections go to the book first, and the tree is then drawn from it: Show builds new
 * nodes, while ShowStates renews only ticks, colours and the summary. TakeOver brings the open
 * fields into the book when the current row changes and before a member gets his own family.
 */
#include "import/ui/TreePage.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/TickTree.h"
#include "platform/system/Tr.h"
#include <QAction>
#include <QLabel>
#include <QTimer>

namespace importing {
namespace {
// AddNode stores the level in the node's type. UserType is 1000, so a member has the type 1001 and
// gives level 1, which also serves as the index into nodes and hints.
WorkBook::Level LevelOf(const QTreeWidgetItem* node) { return WorkBook::Level(node->type() - QTreeWidgetItem::UserType); }
int RowOf(const QTreeWidgetItem* node) { return node->data(0, Qt::UserRole).toInt(); }

template<class Rows> qsizetype CountNew(const Rows& rows)
{
    return std::ranges::count_if(rows, [](const WorkRow& row) { return row.IsSaved() && !row.stored; });
}
}

TreePage::TreePage(Screens& screens, WorkBook& book)
    : book(book), tree(new TickTree),
      // The tree is built anew only when the field that has changed it is done.
      details(new Details(screens, book,
                          [this](bool goesOnThere) {
                              // The page is the timer's context, so nothing runs if it is deleted
                              // before the timer fires.
                              QTimer::singleShot(0, this, [this, goesOnThere] {
                                  Show();
                                  if (goesOnThere) tree->setFocus();
                              });
                          })),
      summary(new QLabel)
{
    tree->setObjectName("trvFamily");
    tree->setHeaderHidden(true);
    tree->setUniformRowHeights(true);
    tree->setIndentation(22);
    tree->setSelectionMode(QAbstractItemView::ExtendedSelection);
    tree->setContextMenuPolicy(Qt::ActionsContextMenu);
    connect(tree->addAction(Tr("Create New Family")), &QAction::triggered, this, [this] { Try([this] { CreateNewFamily(); }); });
    summary->setObjectName("summary");
    summary->setFont(look::Font(13, true));
    summary->setWordWrap(true);
    auto* all = new QGridLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->addWidget(summary, 0, 0, 1, 2);
    all->addWidget(tree, 1, 0);
    all->addWidget(details, 1, 1);
    all->setColumnStretch(0, 1);
    all->setColumnStretch(1, 2);
    all->setRowStretch(1, 1);
    setFocusProxy(tree);
    // Qt emits itemChanged for ticks and colours set by code as well. That is why Show and
    // ShowStates block the tree's signals; otherwise drawing would call Tick again.
    connect(tree, &QTreeWidget::itemChanged, this, &TreePage::Tick);
    connect(tree, &QTreeWidget::currentItemChanged, this, [this](const QTreeWidgetItem* node) {
        // The fields still belong to the row just left, so they must be taken over before
        // ShowDetails fills them for the new one.
        Try([this] { TakeOver(); });
        ShowDetails(node);
    });
}

QTreeWidgetItem* TreePage::AddNode(QTreeWidgetItem* above, WorkBook::Level level, int row, const QString& text)
{
    auto* node = new QTreeWidgetItem(above, {text}, QTreeWidgetItem::UserType + int(level));
    node->setData(0, Qt::UserRole, row);
    return node;
}

void TreePage::Show()
{
    const QSignalBlocker quiet(tree);
    const QTreeWidgetItem* before = tree->currentItem();
    // clear() deletes the nodes, so the selection is remembered as level and row instead of a
    // pointer.
    const std::pair selected(before ? LevelOf(before) : WorkBook::Family, before ? RowOf(before) : none);
    tree->clear();
    // The nodes are put together outside the tree, which is much quicker.
    QTreeWidgetItem root;
    std::vector<QTreeWidgetItem*> nodes[3];
    const auto add = [&](WorkBook::Level level, const WorkRow& row, QTreeWidgetItem* above, const QString& text) {
        // A dropped row leaves a null pointer, so that places in nodes stay equal to rows in the
        // book. If family 1 of three is dropped, a member of family 2 still finds its node at 2.
        nodes[level].push_back(row.dropped ? nullptr : AddNode(above, level, int(nodes[level].size()), text));
    };
    for (const WorkFamily& family : book.families) add(WorkBook::Family, family, &root, family.Shown());
    for (const WorkMember& member : book.members) add(WorkBook::Member, member, nodes[WorkBook::Family][member.family], member.Name);
    for (const WorkPolicy& policy : book.policies) add(WorkBook::Policy, policy, nodes[WorkBook::Member][policy.holder], policy.record.policyNo);
    // The children must be taken out of root, which would delete them at the end of this method.
    QList<QTreeWidgetItem*> families = root.takeChildren();
    std::ranges::sort(families, {}, [](const QTreeWidgetItem* node) { return node->text(0); });
    tree->addTopLevelItems(families);
    tree->setHidden(families.isEmpty());
    ShowStates();
    tree->expandAll();
    const auto& level = nodes[selected.first];
    // The remembered row may have been dropped, or lie beyond the end of a book analysed anew. The
    // first family is chosen then; in an empty tree that is null, and ShowDetails hides the
    // fields.
    QTreeWidgetItem* node = selected.second != none && selected.second < std::ssize(level) ? level[selected.second] : nullptr;
    tree->setCurrentItem(node ? node : tree->topLevelItem(0));
    // The blocked signals would have done this, so it is called directly.
    ShowDetails(tree->currentItem());
}

void TreePage::ShowStates()
{
    const QSignalBlocker quiet(tree);
    for (QTreeWidgetItemIterator node(tree); *node; ++node) {
        const int row = RowOf(*node);
        const auto show = [&](const WorkRow& of, bool marked, const QColor& colour) {
            (*node)->setCheckState(0, of.Checked ? Qt::Checked : Qt::Unchecked);
            (*node)->setForeground(0, marked ? colour : look::ink);
        };
        switch (LevelOf(*node)) {
        case WorkBook::Family: show(book.families[row], book.families[row].stored, look::leaf); break;
        case WorkBook::Member: show(book.members[row], book.AddressDiffers(book.members[row]), look::blue); break;
        case WorkBook::Policy: show(book.policies[row], book.IsDoubtful(book.policies[row]), look::red); break;
        }
    }
    // Changes not chosen for an update count as unchanged. With 40 unchanged policies and 5
    // changes, 3 of them updates, the summary says 3 to update and 42 unchanged.
    const auto updates = std::ranges::count_if(book.changes, &PolicyChange::Updates);
    summary->setText(Tr(QString("New: %1 policies, %2 members, %3 families. Already in your data: %4 policies to update, %5 unchanged.")
                            .arg(CountNew(book.policies))
                            .arg(CountNew(book.members))
                            .arg(CountNew(book.families))
                            .arg(updates)
                            .arg(book.unchanged + std::ssize(book.changes) - updates)));
}

void TreePage::ShowDetails(const QTreeWidgetItem* node)
{
    details->setVisible(node);
    if (!node) return;
    details->Show(LevelOf(node), RowOf(node));
    const char* hints[] = {"",
                           ("To Create a new family right click and select Create New Family. To Change the member to another family Select the "
                            "family name from the Family Name List"),
                           "To Change the Policy to another member Select a member name from the Member Name List"};
    emit Hinted(Tr(hints[LevelOf(node)]));
}

// A tick in one of several selected rows goes to all of them.
void TreePage::Tick(QTreeWidgetItem* node)
{
    const bool checked = node->checkState(0) == Qt::Checked;
    Try([&] {
        for (const QTreeWidgetItem* one : node->isSelected() ? tree->selectedItems() : QList{node})
            book.SetChecked(LevelOf(one), RowOf(one), checked);
    });
    // Draws what SetChecked has left in the book, also on rows that weren't clicked.
    ShowStates();
}

void TreePage::CreateNewFamily()
{
    const QTreeWidgetItem* node = tree->currentItem();
    if (!node || LevelOf(node) != WorkBook::Member) throw DatabaseError{"Please select a Member to create him as a new Family"};
    // The node survives this: a rebuilding asked for by the fields waits for the timer.
    TakeOver();
    book.CreateFamilyForMember(RowOf(node));
    Show();
}

}
