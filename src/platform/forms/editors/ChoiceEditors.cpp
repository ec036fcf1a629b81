#include "platform/forms/editors/ChoiceEditors.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/TickTree.h"
#include "platform/system/Tr.h"
#include <QButtonGroup>
#include <QCheckBox>
#include <QGridLayout>
#include <QLineEdit>
#include <QRadioButton>
#include <QShortcut>
#include <QTimer>
#include <numeric>

using namespace entity;

// ---- Choices

namespace {
// In how many columns they stand, each as wide as its widest: as many as there is room for, in lines of equal length.
int ColumnsWithin(int room, const std::vector<int>& widths, int gap)
{
    const int count = int(widths.size());
    for (int columns = count; columns > 1; --columns) {
        std::vector<int> widest(size_t(columns), 0);
        for (size_t i = 0; i < widths.size(); ++i) widest[i % widest.size()] = std::max(widest[i % widest.size()], widths[i]);
        if (std::accumulate(widest.begin(), widest.end(), (columns - 1) * gap) > room) continue;
        const int lines = (count + columns - 1) / columns;
        return (count + lines - 1) / lines;
    }
    return 1;
}
}

ChoicesEditor::ChoicesEditor(const Field& field, const Place& place, QWidget* parent) : Editor(field, place, new QWidget, parent)
{
    const bool many = field.Is(Ticks);
    auto* group = new QButtonGroup(this);
    group->setExclusive(!many);
    std::vector<int> widths;
    for (const auto& [text, code] : field.codes) {
        QAbstractButton* button = many ? static_cast<QAbstractButton*>(new QCheckBox(Tr(text))) : new QRadioButton(Tr(text));
        buttons.push_back(button);
        group->addButton(button);
        widths.push_back(button->sizeHint().width());
    }
    auto* grid = new QGridLayout(control);
    grid->setContentsMargins(0, 2, 0, 2);
    constexpr int gap = 14, captions = 80;
    grid->setHorizontalSpacing(gap);
    grid->setVerticalSpacing(3);
    const bool isPanel = place.room <= 400;
    const int columns = ColumnsWithin(place.room + (many && !isPanel ? captions : 0), widths, gap);    // ticks begin under the captions
    for (int i = 0; i < int(buttons.size()); ++i) grid->addWidget(buttons[size_t(i)], i / columns, i % columns);
    grid->setColumnStretch(columns, isPanel ? 0 : 1);
    if (!buttons.empty()) control->setFocusProxy(buttons[0]);
    connect(group, &QButtonGroup::buttonClicked, this, &ChoicesEditor::TakeClick);
}

void ChoicesEditor::ShowValue()
{
    const QStringList ticked = Value().toString().split(',');
    for (size_t i = 0; i < buttons.size(); ++i) {
        const QVariant& code = field.codes[i].second;
        const QStringList letters = code.toString().split(',');    // "Reduced Paidup" stands for two
        const bool on = field.Is(Ticks) ? std::all_of(letters.begin(), letters.end(), [&](const QString& l) { return ticked.contains(l); })
                                        : Normal(type, code) == Value();
        buttons[i]->setChecked(on);
        if (on && !field.Is(Ticks)) control->setFocusProxy(buttons[i]);
    }
}

void ChoicesEditor::Enter()
{
    QStringList ticked;
    for (size_t i = 0; i < buttons.size(); ++i)
        if (buttons[i]->isChecked()) {
            if (!field.Is(Ticks)) return row.Set(ColumnName(), field.codes[i].second);
            ticked << field.codes[i].second.toString();
        }
    row.Set(ColumnName(), ticked.join(','));
}

// ---- Trees

namespace {
const QString parentKey = "parent";

QStringList OthersIn(const QString& sql)
{
    static const QRegularExpression parameter("\\(:(\\w+)\\)");
    QStringList names;
    for (auto found = parameter.globalMatch(sql); found.hasNext();) names << found.next().captured(1);
    names.removeDuplicates();
    names.removeAll(parentKey);
    return names;
}

bool IsRead(const QTreeWidgetItem* item) { return item->data(0, Qt::UserRole + 1).toBool(); }

int LevelOf(const QTreeWidgetItem* item)
{
    int level = 0;
    while ((item = item->parent())) ++level;
    return level;
}

// A node is ticked, unticked or partly so, as what lies below it.
Qt::CheckState StateBelow(const QTreeWidgetItem* above)
{
    int on = 0, off = 0;
    for (int i = 0; i < above->childCount(); ++i) {
        on += above->child(i)->checkState(0) == Qt::Checked;
        off += above->child(i)->checkState(0) == Qt::Unchecked;
    }
    return on == above->childCount() ? Qt::Checked : off == above->childCount() ? Qt::Unchecked : Qt::PartiallyChecked;
}

void Tick(QTreeWidgetItem* item, Qt::CheckState state)
{
    item->setCheckState(0, state);
    for (int i = 0; i < item->childCount(); ++i) Tick(item->child(i), state);
}
}

TreeEditor::TreeEditor(const Field& field, const Place& place, QWidget* parent)
    : Editor(field, place, new QWidget, parent), tree(new TickTree), all(new QCheckBox(Tr(field.caption))),
      follows(!OthersIn(field.tree->levels[0]).isEmpty())
{
    auto* column = new QVBoxLayout(control);
    column->setContentsMargins(0, 4, 0, 4);
    column->setSpacing(4);
    all->setFont(look::Font(13, true));
    all->setVisible(!field.caption.isEmpty());
    column->addWidget(all);
    if (Levels() > 1) {
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
        tree->setMinimumHeight(6 * look::RowHeight());
        auto* search = new SearchBox;
        search->setMinimumWidth(0);
        search->setMaximumWidth(QWIDGETSIZE_MAX);
        column->addWidget(search);
        connect(search, &QLineEdit::textEdited, this, [this](const QString& text) { Search(text, false); });
        connect(search, &QLineEdit::returnPressed, this, [this, search] { Search(search->text(), true); });
        // To the name that was found, where the space bar ticks it.
        for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Down})
            new QShortcut(
                key, search, [this] { tree->setFocus(); }, Qt::WidgetShortcut);
    }
    tree->setHeaderHidden(true);
    tree->setFrameShape(QFrame::NoFrame);
    tree->setRootIsDecorated(Levels() > 1);
    tree->setUniformRowHeights(true);
    tree->setIndentation(22);
    auto* below = new QHBoxLayout;    // the ticks of one level stand in from that of all
    below->setContentsMargins(Levels() == 1 && !field.caption.isEmpty() ? 16 : 0, 0, 0, 0);
    below->addWidget(tree);
    column->addLayout(below);
    control->setFocusProxy(tree);
    connect(tree, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* item) { Try([&] { Load({item}); }); });
    connect(tree, &QTreeWidget::itemChanged, this, [this](QTreeWidgetItem* item) { Try([&] { Ticked(item); }); });
    connect(all, &QCheckBox::clicked, this, [this](bool on) { Try([&] { TickAll(on); }); });
    place.module.Base().OnSave(this, [this](const Changes& changes) {
        outdated |= std::ranges::any_of(this->field.tree->levels, [&](const QString& sql) { return changes.Touch(sql); });
    });
    if (Levels() > 1) return;
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);    // What the page has to spare goes to other lists.
    if (!follows) Load({});                                       // The page is laid out by the length of the list.
    FitHeight();
}

// A parameter ":name" in brackets stands for what is ticked in the field of that name.
Values TreeEditor::OtherTicks(int level) const
{
    Values values;
    for (const QString& other : OthersIn(field.tree->levels[size_t(level)])) values.push_back({other, ::Ticked(row, other)});
    return values;
}

// The records of a level that lie below these.
QSqlQuery TreeEditor::Records(int level, const QVariantList& above) const
{
    Values values = OtherTicks(level);
    if (level) values.push_back({parentKey, above});
    return place.module.Base().Run(field.tree->levels[size_t(level)], values);
}

// The records below these, which are of one level; none: the first level. They are ticked as the one above them.
void TreeEditor::Load(const QList<QTreeWidgetItem*>& nodes)
{
    const int level = nodes.empty() ? 0 : LevelOf(nodes[0]) + 1;
    const QSignalBlocker quiet(tree);    // Looking into a node ticks nothing.
    QHash<QString, QTreeWidgetItem*> unread;
    QVariantList keys;
    for (QTreeWidgetItem* node : nodes) {
        if (level >= Levels() || IsRead(node)) continue;
        node->setData(0, Qt::UserRole + 1, true);
        keys << node->data(0, Qt::UserRole);
        unread[keys.back().toString()] = node;
    }
    if (level && keys.empty()) return;
    QSqlQuery records = Records(level, keys);
    QHash<QTreeWidgetItem*, QList<QTreeWidgetItem*>> below;
    while (records.next()) {
        QTreeWidgetItem* const above = level ? unread.value(records.value(2).toString()) : nullptr;
        if (level && !above) continue;
        const QString name = records.value(1).toString();
        const bool isRecord = records.value(0).typeId() != QMetaType::QString && records.value(0).toInt() != 0;    // Others are words of the program.
        auto* item = new QTreeWidgetItem({isRecord ? name : Tr(name)});
        item->setData(0, Qt::UserRole, records.value(0));
        const Qt::CheckState state = above                                                            ? above->checkState(0)
                                     : field.tree->unticked.isEmpty() || name == field.tree->unticked ? Qt::Unchecked
                                                                                                      : Qt::Checked;
        item->setCheckState(0, state);
        if (level + 1 < Levels()) item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
        below[above] << item;
    }
    for (const auto& [above, items] : below.asKeyValueRange()) above ? above->addChildren(items) : tree->addTopLevelItems(items);
}

void TreeEditor::Ticked(QTreeWidgetItem* item)
{
    {
        const QSignalBlocker quiet(tree);
        Tick(item, item->checkState(0));
        for (QTreeWidgetItem* above = item->parent(); above; above = above->parent()) above->setCheckState(0, StateBelow(above));
    }
    tree->viewport()->update();
    all->setChecked(false);
    typed = true;
    TakeOver();
}

void TreeEditor::TickAll(bool on)
{
    ShowAll(on);
    typed = true;
    TakeOver();
}

void TreeEditor::ShowAll(bool on)
{
    const QSignalBlocker quiet(tree);
    for (int i = 0; i < tree->topLevelItemCount(); ++i) Tick(tree->topLevelItem(i), on ? Qt::Checked : Qt::Unchecked);
    tree->viewport()->update();
}

// A report stays open behind other pages, on which a ticked family may get a policy.
void TreeEditor::ReadAnew()
{
    if (!outdated || !loaded) return;
    const int old = tree->topLevelItemCount();
    Load({});    // Behind the others, which stay if the server is away.
    outdated = false;
    const QList<QTreeWidgetItem*> both = tree->invisibleRootItem()->takeChildren();
    QTreeWidgetItem before;
    before.addChildren(both.first(old));
    tree->addTopLevelItems(both.sliced(old));
    {
        const QSignalBlocker quiet(tree);
        TickAsBefore(&before, tree->invisibleRootItem());
    }
    if (all->isChecked()) ShowAll(true);
    typed = true;    // The same ticks may stand for other records.
}

void TreeEditor::TickAsBefore(const QTreeWidgetItem* before, QTreeWidgetItem* now)
{
    QHash<QString, const QTreeWidgetItem*> known;
    for (int i = 0; i < before->childCount(); ++i) known.insert(before->child(i)->data(0, Qt::UserRole).toString(), before->child(i));
    for (int i = 0; i < now->childCount(); ++i) {
        QTreeWidgetItem* item = now->child(i);
        const QTreeWidgetItem* same = known.value(item->data(0, Qt::UserRole).toString());
        if (!same) continue;
        if (same->checkState(0) == Qt::PartiallyChecked) {
            Load({item});
            TickAsBefore(same, item);
        }
        item->setCheckState(0, same->checkState(0));
    }
}

void TreeEditor::showEvent(QShowEvent* event)
{
    Editor::showEvent(event);
    Try([this] { ReadAnew(); });
}

bool TreeEditor::TakeOver()
{
    if (!typed) ReadAnew();    // else from within a click on one of its items
    return Editor::TakeOver();
}

// A short list is as high as its rows; a long one, or one whose length changes, takes what is left of the page.
void TreeEditor::FitHeight()
{
    constexpr int shortList = 8;
    const int count = follows ? shortList + 1 : tree->topLevelItemCount(), height = std::clamp(count, 1, shortList) * look::RowHeight() + 2;
    const bool isShort = count <= shortList;
    isShort ? tree->setFixedHeight(height) : tree->setMinimumHeight(height);
    setSizePolicy(QSizePolicy::Preferred, isShort ? QSizePolicy::Fixed : QSizePolicy::Expanding);
}

void TreeEditor::ShowValue()
{
    if (loaded && loadedFor != OtherTicks(0)) {
        loaded = false;
        tree->clear();
        if (Value().toString() != everything) QTimer::singleShot(0, this, [this] { Try([this] { Enter(); }); });    // Its ticks are gone.
    }
    if (!loaded) {
        loaded = true;
        loadedFor = OtherTicks(0);
        if (Levels() > 1 || follows) Load({});
        if (Levels() > 1) {
            all->setChecked(Value().toString() == everything);
            ShowAll(all->isChecked());
        }
        if (Levels() == 1 && !row.Has(ColumnName())) Enter();
    }
    if (Levels() > 1) return;
    const QSignalBlocker quiet(tree);
    const QStringList keys = Value().toString().split(',');
    const QSet<QString> ticked(keys.begin(), keys.end());
    int count = 0;
    for (int i = 0; i < tree->topLevelItemCount(); ++i) {
        QTreeWidgetItem* item = tree->topLevelItem(i);
        const bool on = Value() == everything || ticked.contains(item->data(0, Qt::UserRole).toString());
        item->setCheckState(0, on ? Qt::Checked : Qt::Unchecked);
        count += on;
    }
    all->setChecked(Value() == everything || (count > 0 && count == tree->topLevelItemCount()));
}

void TreeEditor::Enter()
{
    if (Levels() > 1 && all->isChecked()) return row.Set(ColumnName(), QString(everything));
    // By level: the ticked records that stand for all below them. Those of the last level are the value.
    std::vector<QVariantList> ticked(field.tree->levels.size());
    const std::function<void(const QTreeWidgetItem*, size_t)> collect = [&](const QTreeWidgetItem* above, size_t level) {
        for (int i = 0; i < above->childCount(); ++i)
            if (const QTreeWidgetItem* item = above->child(i); item->checkState(0) == Qt::Checked)
                ticked[level] << item->data(0, Qt::UserRole);
            else
                collect(item, level + 1);
    };
    collect(tree->invisibleRootItem(), 0);
    const bool isNone = !tree->topLevelItemCount() || StateBelow(tree->invisibleRootItem()) == Qt::Unchecked;
    for (int level = 1; level < Levels(); ++level)
        if (const QVariantList& above = ticked[size_t(level) - 1]; !above.isEmpty())
            for (QSqlQuery records = Records(level, above); records.next();) ticked[size_t(level)] << records.value(0);
    QStringList keys;
    for (const QVariant& key : ticked.back()) keys << key.toString();
    // An empty value may mean everybody. A family without policies means nobody, and so does a policy that was deleted since it was ticked.
    if (keys.isEmpty() && !isNone) keys << "0";
    // One level that starts with everything takes that up again once all its records are ticked.
    const bool isAll = Levels() == 1 && field.start == everything && keys.size() == tree->topLevelItemCount();
    row.Set(ColumnName(), isAll ? QString(everything) : keys.join(','));
}

// The next one with this text on any level; while one types, from the top.
void TreeEditor::Search(const QString& text, bool next)
{
    for (int level = 0; level + 1 < Levels(); ++level) {
        QList<QTreeWidgetItem*> nodes;
        for (QTreeWidgetItemIterator node(tree); *node; ++node)
            if (LevelOf(*node) == level) nodes << *node;
        if (!nodes.empty()) Load(nodes);
    }
    QTreeWidgetItemIterator found(tree);
    if (next && tree->currentItem()) ++(found = QTreeWidgetItemIterator(tree->currentItem()));
    while (*found && !(*found)->text(0).contains(text, Qt::CaseInsensitive)) ++found;
    if (*found) tree->setCurrentItem(*found);
}
