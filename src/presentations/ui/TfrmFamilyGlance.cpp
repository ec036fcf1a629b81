/*
 * Shows a tree of families, members and policies, and beside it pages of figures about the chosen
 * node. AddNodes reads the tree level by level as nodes are opened. Choose turns the current node
 * into a Selection and marks the pages as unfilled, and ShowPage fills just the page in sight.
 * Follow picks between these two and Reload, which reads everything anew once a save has set
 * outdated. While hasMoved is set, the pages may still belong to the node chosen before.
 */
#include "presentations/ui/TfrmFamilyGlance.h"
#include "clients/ui/DocumentView.h"
#include "core/People.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/grid/Export.h"
#include "platform/forms/grid/Find.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QFile>
#include <QPushButton>
#include <QScrollBar>
#include <QShortcut>
#include <QSplitter>
#include <QTreeWidget>

using namespace family;

namespace {
// keyRole holds a node's database key, which is a family's, a member's or a policy's depending on
// its depth. restMs is the pause, in milliseconds, before the pages follow the tree.
constexpr int keyRole = Qt::UserRole, treeWidth = 240, restMs = 1'000;

// The depth alone tells the kind. AddNodes and Choose also use the result as an index, so Family,
// Member and Policy must stay 0, 1 and 2.
Selection::Kind KindOf(const QTreeWidgetItem& node)
{
    return !node.parent() ? Selection::Family : !node.parent()->parent() ? Selection::Member : Selection::Policy;
}

// Sees only children that were already read, so callers open the node first. Gives null if the key
// isn't among them.
QTreeWidgetItem* ChildOf(QTreeWidgetItem* above, const QVariant& key)
{
    for (int i = 0; i < above->childCount(); ++i)
        if (above->child(i)->data(0, keyRole) == key) return above->child(i);
    return nullptr;
}
}

TfrmFamilyGlance::TfrmFamilyGlance(Database& db, Screens& screens, int family, QWidget* parent)
    : TfrmBase(parent), db(db), screens(screens), tree(new QTreeWidget), tabs(new TabPages), heading(new QLabel), note(new QLabel)
{
    setWindowTitle(Tr("Family at a glance"));
    setObjectName("frmFamilyGlance");
    hasFavorites = false;
    auto* sides = new QSplitter;
    sides->addWidget(MakeTree());
    sides->addWidget(MakePages());
    sides->setChildrenCollapsible(false);
    sides->setHandleWidth(1);
    sides->setStretchFactor(1, 1);
    sides->setSizes({treeWidth, 4 * treeWidth});
    look::Borderless<QVBoxLayout>(this)->addWidget(sides);
    setFocusProxy(tree);

    rest.setSingleShot(true);
    rest.setInterval(restMs);
    connect(&rest, &QTimer::timeout, this, &TfrmFamilyGlance::Follow);
    // Walking through the tree with the arrow keys only marks the move and starts the wait again;
    // the pages are read once the user rests on a node for a second.
    connect(tree, &QTreeWidget::currentItemChanged, this, [this] {
        hasMoved = true;
        rest.start();
    });
    // A click or Enter is a clear choice and doesn't wait for the timer.
    for (const auto chosen : {&QTreeWidget::itemClicked, &QTreeWidget::itemActivated}) connect(tree, chosen, this, &TfrmFamilyGlance::Follow);
    connect(tree, &QTreeWidget::itemSelectionChanged, this, [this] {    // a click beside the nodes chooses none
        if (tree->currentItem() && tree->selectedItems().isEmpty()) tree->currentItem()->setSelected(true);
    });
    // The children are read within setExpanded itself. NodeOf, Reload and ShowFamily rely on this
    // when they open a node and then look below it.
    connect(tree, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* node) { Try([&] { AddNodes(node); }); });
    // Connected after MakePages has added the tabs, because the first tab added already changes
    // the current one and would call Follow too early.
    connect(tabs, &QTabWidget::currentChanged, this, &TfrmFamilyGlance::Follow);
    // Only notes the save. The rereading waits until the user moves on or comes back to the
    // window.
    db.OnSave(this, [this](const Changes&) { outdated = true; });
    ShowFamily(family);
}

TfrmFamilyGlance::~TfrmFamilyGlance()
{
    // Taking the tabs down can change the current one, which would call Follow in a window that is
    // half gone.
    tabs->disconnect(this);
    delete tabs;    // The grids go before their sets.
}

QWidget* TfrmFamilyGlance::MakeTree()
{
    auto* side = new QWidget;
    look::SetGround(side, look::canvas);
    auto* title = new QLabel(Tr("Family At A Glance"));
    title->setFont(look::Font(18, true));
    auto* search = new SearchBox;
    search->setObjectName("Search");
    search->setMinimumWidth(0);
    search->setMaximumWidth(QWIDGETSIZE_MAX);    // It ends where the tree ends.
    connect(search, &QLineEdit::textEdited, this, &TfrmFamilyGlance::Search);
    search->setToolTip(Tr("Enter again leads to the next one"));
    connect(search, &QLineEdit::returnPressed, this, [this, search] { TakeFound(search->text().trimmed()); });
    // WidgetShortcut limits both keys to the search box itself, so they keep their usual meaning
    // in the tree and the grids.
    for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Down})    // To the name that was found.
        new QShortcut(
            key, search, [this] { tree->setFocus(); }, Qt::WidgetShortcut);
    tree->setObjectName("trvFamily");
    tree->setHeaderHidden(true);
    tree->setUniformRowHeights(true);
    auto* column = new QVBoxLayout(side);
    column->setContentsMargins(look::margin, 14, 8, 8);
    column->setSpacing(8);
    for (QWidget* part : std::initializer_list<QWidget*>{title, search, tree}) column->addWidget(part);
    return side;
}

QWidget* TfrmFamilyGlance::MakePages()
{
    for (const GlancePage& page : GlancePages()) {
        auto* grid = new Grid(page.columns);
        // Pages are added in the order of GlancePages and get their tabs in the same order, so one
        // index serves all three. A tab put elsewhere would break PageInSight and ShowPage.
        pages.push_back({page.MakeSet(db), grid, std::make_unique<Find>(*grid)});
        tabs->addTab(int(pages.size()) - 1 == AttachmentPage ? BesideViewer(grid) : grid, Tr(page.caption));
    }
    heading->setObjectName("Heading");
    heading->setFont(look::Font(13, true));
    heading->setTextFormat(Qt::PlainText);
    heading->setContentsMargins(look::margin, 19, look::margin, 12);
    // The width of the text is ignored, so a long name can't force the window to grow wider.
    heading->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    note->setFont(look::Font(12));
    note->setWordWrap(true);
    note->setContentsMargins(look::margin, 6, look::margin, 6);
    auto* side = new QWidget;
    auto* column = look::Borderless<QVBoxLayout>(side);
    column->addWidget(heading);
    column->addWidget(tabs, 1);
    column->addWidget(note);
    note->hide();
    return side;
}

// Also sets viewer, which ShowDocument needs. It is called for the attachment page only.
QWidget* TfrmFamilyGlance::BesideViewer(Grid* grid)
{
    auto* list = new QWidget;
    QPushButton* attach = look::Button(Tr("Attach Document..."), "clip");
    auto* panel = new QWidget;
    look::SetGround(panel, look::canvas);
    auto* row = new QHBoxLayout(panel);
    row->setContentsMargins(look::margin, 8, look::margin, 8);
    row->addWidget(attach);
    row->addStretch();
    auto* column = look::Borderless<QVBoxLayout>(list);
    column->addWidget(grid, 1);
    column->addWidget(panel);
    auto* sides = new QSplitter;
    sides->addWidget(list);
    sides->addWidget(viewer = new DocumentView);
    sides->setSizes({1'000, 1'000});
    connect(attach, &QPushButton::clicked, this, [this] { Try([this] { Attach(); }); });
    connect(grid, &Grid::Moved, this, [this] { Try([this] { ShowDocument(); }); });
    return sides;
}

// ---- The tree

void TfrmFamilyGlance::ShowFamily(int key)
{
    // 0 stands for all families. Any other key limits both the tree and the search for members to
    // that one family.
    onlyFamily = key;
    tree->clear();
    outdated = false;    // Also if it fails: the message brings the window back to the front, and with it the next one.
    Try([this] { AddNodes(nullptr); });
    tree->setCurrentItem(tree->topLevelItem(0));
    // With a single family there is nothing to choose from, so its members are shown at once.
    if (key && tree->currentItem()) tree->currentItem()->setExpanded(true);
    Choose();
}

// Adds the nodes below one, when it is opened for the first time; without one, the families.
void TfrmFamilyGlance::AddNodes(QTreeWidgetItem* above)
{
    // A node that has children was read before, and reading it again would double them.
    if (above && (above->childCount() || KindOf(*above) == Selection::Policy)) return;    // The key + opens a policy, too.
    // The level of the nodes to add, and the index of their query: opening a family gives 0 + 1 =
    // 1, the members.
    const int level = above ? KindOf(*above) + 1 : Selection::Family;
    const QStringList sql{"select f.FamilyInternalNo, " + familyInTree + " from Family as f" +
                              QString(onlyFamily ? " where f.FamilyInternalNo = :key" : "") + " order by f.Name, f.FamilyInternalNo",
                          "select MemberInternalNo, Name from Member where FamilyInternalNo = :key order by Name",
                          "select PolicyPropInternalNo, PolicyNo from PolicyProposal where HolderInternalNo = :key order by PolicyNo"};
    QList<QTreeWidgetItem*> nodes;
    for (QSqlQuery rows = db.Run(sql[level], {{"key", above ? above->data(0, keyRole) : onlyFamily}}); rows.next();) {
        nodes << new QTreeWidgetItem({rows.value(1).toString()});
        nodes.back()->setData(0, keyRole, rows.value(0));
        // Whether there is anything below isn't known until the node is opened, so it gets the
        // sign for opening in any case. Once read, a node without children loses it again.
        if (level != Selection::Policy) nodes.back()->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
    }
    (above ? above : tree->invisibleRootItem())->addChildren(nodes);
    if (above) above->setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
}

// Of the families whose name holds the text, and after them the members, the one at this place.
QTreeWidgetItem* TfrmFamilyGlance::NodeOf(const QString& name, int place)
{
    // Looks at the top level only. Names that begin with the text come before those that merely
    // contain it.
    QList<QTreeWidgetItem*> families = tree->findItems(name, Qt::MatchStartsWith);
    // MatchContains finds the first kind again; the check keeps a family from being listed twice.
    for (QTreeWidgetItem* family : tree->findItems(name, Qt::MatchContains))
        if (!family->text(0).startsWith(name, Qt::CaseInsensitive)) families << family;
    if (place < families.size()) return families[place];
    // Members take the places after the families: with 2 families found, place 2 asks for offset 0
    // and place 3 for offset 1. Ordering by number as well keeps namesakes in a fixed order, so
    // that stepping on doesn't repeat or miss one.
    QSqlQuery member = db.Run("select FamilyInternalNo, MemberInternalNo from Member where Name like :name and FamilyInternalNo " +
                                  QString(onlyFamily ? "= :key" : "is not null") + " order by Name, MemberInternalNo limit 1 offset " +
                                  QString::number(place - families.size()),
                              {{"name", '%' + name + '%'}, {"key", onlyFamily}});
    QTreeWidgetItem* family = member.next() ? ChildOf(tree->invisibleRootItem(), member.value(0)) : nullptr;
    if (!family) return nullptr;
    // Reads the members, without which ChildOf would find nothing.
    family->setExpanded(true);
    return ChildOf(family, member.value(1));
}

// In the middle, so that a member's family is in sight, too.
void TfrmFamilyGlance::GoTo(QTreeWidgetItem* found)
{
    tree->setCurrentItem(found);
    if (found) tree->scrollToItem(found, QTreeWidget::PositionAtCenter);
}

void TfrmFamilyGlance::Search(const QString& text)
{
    const QString name = text.trimmed();
    // New text starts the count afresh, so the next Enter shows the first match and doesn't skip
    // it.
    taken = 0;
    QTreeWidgetItem* found = NodeOf(name);
    // Reads anew only if the name is missing and there is a reason to expect more; otherwise each
    // letter of an unknown name would reload the tree.
    if (!found && (HearOthers() || IsEmpty())) {    // Another desk may just have entered it.
        Reload();
        found = NodeOf(name);
    }
    GoTo(found);
    if (found) return;
    // Empties the selection at once instead of after the pause. It must come before setText, since
    // ShowPage writes a heading of its own.
    Choose();
    heading->setText(Tr("\"%1\" is not in the list").arg(name));
}

// Enter shows the one that was found while the user typed, and each further Enter the next one, since several may bear the name.
void TfrmFamilyGlance::TakeFound(const QString& name)
{
    // taken counts the matches already shown. The first Enter finds 0 here and keeps the current
    // node; the second asks for place 1, and so on.
    if (taken && !name.isEmpty()) {
        QTreeWidgetItem* next = NodeOf(name, taken);
        // Past the last match it begins again at the first, and the count with it.
        if (!next) next = NodeOf(name, taken = 0);
        if (next) GoTo(next);
    }
    if (!tree->currentItem()) return;
    ++taken;
    Follow();
}

// ---- The pages

// True if anything was saved, here or at another desk, since the tree and its pages were read.
bool TfrmFamilyGlance::HearOthers()
{
    try {
        db.Hear();
    } catch (const Abort&) {    // The program waits for the server, perhaps for these very pages.
        // If a save was noted before, outdated stays set, and a later call acts on it.
        return false;
    } catch (...) {    // Whatever reads the pages tells of it.
    }
    return outdated;
}

// Nothing was entered yet, or the server was away when the families were read.
bool TfrmFamilyGlance::IsEmpty() const { return !tree->topLevelItemCount(); }

// The user looks at another node or page, or comes back to the window.
void TfrmFamilyGlance::Follow()
{
    // Reload ends in Choose, so the page in sight is shown on either way.
    if (HearOthers() || IsEmpty())
        Reload();
    else
        hasMoved ? Choose() : ShowPage();
}

void TfrmFamilyGlance::Choose()
{
    // The pause has served its purpose; left running, it would call Follow a second time for the
    // same node.
    rest.stop();
    hasMoved = outdated = false;
    const QTreeWidgetItem* node = tree->currentItem();
    const Selection selection = node ? Selection{KindOf(*node), node->data(0, keyRole).toInt()} : Selection();
    const QString name = node ? node->text(0) : QString();
    // The entries stand in the order of Selection's kinds, which index them. Without a node the
    // subject is empty, and ShowPage falls back on the page's caption.
    subject = !node ? name : QStringList{Tr(name + " family."), Tr("Member") + ' ' + name, Tr("Policy") + ' ' + name}[selection.kind];
    glance.emplace(selection);
    // The glance is new, so what the pages hold belongs to the former selection. Each is filled
    // again when it is next looked at.
    for (Page& page : pages) page.filled = false;
    {
        // Changing and hiding tabs would each raise currentChanged and so call Follow; with the
        // signals held back, ShowPage runs once below.
        const QSignalBlocker quiet(tabs);
        // A policy has no summary page. The move to the details comes before the hiding, so the
        // tab bar doesn't pick a neighbour by itself.
        if (selection.kind == Selection::Policy && tabs->currentIndex() == SummaryPage) tabs->setCurrentIndex(DetailsPage);
        tabs->setTabVisible(SummaryPage, selection.kind != Selection::Policy);
    }
    ShowPage();
}

TfrmFamilyGlance::Page& TfrmFamilyGlance::PageInSight() { return pages[size_t(tabs->currentIndex())]; }

void TfrmFamilyGlance::ShowPage()
{
    const GlancePage& declared = GlancePages()[size_t(tabs->currentIndex())];
    Page& page = PageInSight();
    heading->setText(subject.isEmpty() ? Tr(declared.caption) : Tr(declared.heading().arg(subject)));
    note->hide();
    const BusyCursor busy;
    // A page already filled for this selection isn't read again. A failure leaves filled false, so
    // the next look at the page tries once more.
    page.filled = page.filled || Try([&] { declared.fill(*page.set, *glance); });
    page.grid->setVisible(page.filled);    // After a failure, its rows are still those of another selection.
    if (!page.filled) return;
    page.grid->Show(page.set.get());
    const auto isJoint = [](const PolicyDetail& detail) { return detail.policy.heldJointly; };    // It stands under the other holder's name.
    // For a family the rows can belong to several holders. For a member or a policy the column
    // appears only where a joint policy needs it, and the details are asked for only on computed
    // pages.
    page.grid->ShowColumn("HolderName",
                          glance->selection.kind == Selection::Family || (declared.computed && std::ranges::any_of(glance->Details(), isJoint)));
    // For a single policy the number would be the same in each row.
    page.grid->ShowColumn("PolicyNo", glance->selection.kind != Selection::Policy);
    if (tabs->currentIndex() == AttachmentPage) Try([this] { ShowDocument(); });
    if (!declared.computed) return;

    note->setText(NotesOn(glance->Details(), glance->Policies()).Text());
    // Without notes the label is hidden, so no empty strip stays below the grid.
    note->setVisible(!note->text().isEmpty());
}

void TfrmFamilyGlance::ShowDocument()
{
    const Row row = pages[AttachmentPage].grid->Current();
    if (!row) return viewer->Show(nullptr);
    // Lives only until this method returns, so the viewer must take what it needs during the call.
    const Document document{row.Int("AttachmentInternalNo"), row.Text("Description"), row.Text("Extension"), row.Text("SavedAs")};
    viewer->Show(&document);
}

void TfrmFamilyGlance::Attach()
{
    // During the pause after a move the glance is still that of the former node. Without this the
    // document would be attached to the wrong member or policy.
    if (hasMoved) Choose();
    const Selection selection = glance->selection;
    Refuse(selection.kind == Selection::Family, "Attachment cannot be done for Family.");
    screens.Open(selection.kind == Selection::Member ? "MemberAttachment" : "TransactionAttachment", selection.key);
    // Shows the new attachment. It also clears outdated, which this save may have set, so the tree
    // isn't read anew for it.
    Choose();
}

// Reads everything anew. The tree stays open and scrolled as it was, and the same node is chosen if it is still there.
void TfrmFamilyGlance::Reload()
{
    // Gives the keys from the family down to the node. Keys outlast the clearing of the tree,
    // which deletes the nodes themselves.
    const auto pathTo = [](const QTreeWidgetItem* node) {
        QVariantList path;
        for (; node; node = node->parent()) path.prepend(node->data(0, keyRole));
        return path;
    };
    // Opens each node on the way so that its children are read, and stops at the deepest one still
    // there: if a policy is gone, its member is reached.
    const auto reach = [this](const QVariantList& path) {
        QTreeWidgetItem* reached = tree->invisibleRootItem();
        for (const QVariant& key : path) {
            reached->setExpanded(true);
            QTreeWidgetItem* next = ChildOf(reached, key);
            if (!next) break;
            reached = next;
        }
        return reached;
    };
    // The choice, the scroll position and the open nodes must be noted before clear, which loses
    // them.
    const QVariantList chosen = pathTo(tree->currentItem());
    const int scrolled = tree->verticalScrollBar()->value();
    QList<QVariantList> open;
    for (const QTreeWidgetItem* node = tree->topLevelItem(0); node; node = tree->itemBelow(node))    // Members may be open in a closed family.
        if (node->isExpanded()) open << pathTo(node);
    tree->clear();
    outdated = false;    // Also if it fails: the message brings the window back to the front, and with it the next one.
    Try([this] { AddNodes(nullptr); });
    for (const QVariantList& path : open) reach(path)->setExpanded(true);
    QTreeWidgetItem* reached = reach(chosen);
    // If even the family is gone, the first one is chosen.
    tree->setCurrentItem(reached == tree->invisibleRootItem() ? tree->topLevelItem(0) : reached);
    // Comes after setCurrentItem, which may scroll the tree by itself.
    tree->verticalScrollBar()->setValue(scrolled);
    Choose();
}

bool TfrmFamilyGlance::event(QEvent* event)
{
    // Coming back to the window is a moment to catch up with saves. Other events don't ask, as
    // HearOthers turns to the database.
    if ((event->type() == QEvent::Show || event->type() == QEvent::WindowActivate) && HearOthers()) Reload();
    return TfrmBase::event(event);
}

void TfrmFamilyGlance::FormPrint()
{
    Try([this] { PrintGrid(*PageInSight().grid, heading->text(), screens); });
}

// Each page has a Find bound to its own grid, so the search covers only the page in sight.
void TfrmFamilyGlance::FormSearch(bool again) { again ? PageInSight().find->Next() : PageInSight().find->First(); }

void TfrmFamilyGlance::ExportTo()
{
    Try([this] { AskAndExport(*PageInSight().grid, heading->text(), windowTitle()); });
}
