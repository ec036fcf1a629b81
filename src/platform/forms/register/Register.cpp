#include "platform/forms/register/Register.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/grid/Export.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/system/Tr.h"
#include <QAction>
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPointer>
#include <QPushButton>

using namespace entity;

namespace {
// The column in which a row names the entity that made its record, where that isn't the register's own. Modify opens the dialog of that entity:
// what a loan deposit left of a loan is changed through the deposit.
const QString enteredAs = "EnteredAs";

// A text that shows whole or not at all. The letters below it say the same, so it may go where many buttons leave too little room.
struct WholeLabel : QLabel {
    void paintEvent(QPaintEvent* event) override
    {
        if (sizeHint().width() <= width()) QLabel::paintEvent(event);
    }
};

Fields WithTicks(const Fields& columns)
{
    Fields all{{"", "Delete", Ticks}};
    all.insert(all.end(), columns.begin(), columns.end());
    return all;
}
}

Register::Register(Database& db, const Entity& entity, Screens& screens, QWidget* parent)
    : TfrmBase(parent), db(db), entity(entity), screens(screens), set(db, entity.list.sql),
      key(Schema::Get().Find(entity.MainTable()->name)->Keys()[0]->name), grid(new Grid(WithTicks(entity.list.columns), this)), find(*grid),
      filter(new RegisterFilter(entity.list, this)), title(new WholeLabel), search(new SearchBox)
{
    setWindowTitle(Tr(entity.list.caption.isEmpty() ? entity.caption : entity.list.caption));
    setObjectName("frm" + entity.name);
    defaultFavorites = entity.list.favourites;
    firstFavorite = entity.list.firstFavourite;
    set.AddColumn("Delete", Type::Bit, false);

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(MakeHead());
    all->addWidget(Hairline());
    all->addWidget(grid);
    setFocusProxy(grid);
    grid->focusProxy()->installEventFilter(this);

    connect(grid, &Grid::Opened, this, &Register::Modify);
    connect(grid, &Grid::Moved, this, &Register::FollowList);
    connect(grid, &Grid::Pressed, this,
            [this](int column) { Try([&] { this->entity.list.columns[size_t(column) - 1].press->run(grid->Current(), this->screens); }); });
    connect(filter, &RegisterFilter::Changed, this, [this] {
        search->clear();
        grid->Search({});
        Read();
    });
    db.OnSave(this, [this](const Changes& changes) { outdated |= changes.Touch(set.Sql()); });
    Fill();    // Without its list there is no page: it would look like an empty one.
    grid->Show(&set, key);
    grid->KeepAs(entity.name);
}

QWidget* Register::MakeHead()
{
    auto* head = new QWidget;
    auto* rows = new QVBoxLayout(head);
    rows->setContentsMargins(look::margin, 14, look::margin, 10);
    rows->setSpacing(12);
    auto *first = new QHBoxLayout, *second = new QHBoxLayout;
    for (QHBoxLayout* row : {first, second}) {
        row->setSpacing(8);
        rows->addLayout(row);
    }

    auto* name = new QLabel(windowTitle());
    name->setFont(look::Font(18, true));
    name->setMinimumHeight(look::FieldHeight());    // also where no button stands beside it
    title->setForegroundRole(QPalette::PlaceholderText);
    title->setTextFormat(Qt::PlainText);    // It names what was searched for.
    title->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    title->setContentsMargins(0, QFontMetrics(name->font()).ascent() - fontMetrics().ascent(), 0, 0);    // on the line of the name
    first->addWidget(name, 0, Qt::AlignVCenter);
    first->addSpacing(8);
    first->addWidget(title, 1);

    if (HasDialog()) {
        AddButton(*first, look::Button(Tr("&Add"), "add", look::Main), false, [this] { Add(); });
        AddButton(*first, look::Button(Tr("&Modify"), "edit"), true, [this] { Modify(); });
    }
    if (HasDialog() || !entity.list.question.isEmpty()) AddButton(*first, look::Button(Tr("&Delete"), "delete"), true, [this] { Delete(); });
    auto* own = new ButtonRow;
    own->Row().setSpacing(8);
    first->addWidget(own);
    AddOwnButtons(own->Row());
    own->setVisible(own->Row().count() > 0);

    second->addWidget(filter);
    second->addStretch();
    auto *groups = look::Button({}, "group", look::Flat), *filters = look::Button({}, "filter", look::Flat),
         *customize = look::Button({}, "sliders", look::Flat);
    groups->setToolTip(Tr("Group Box"));
    filters->setToolTip(Tr("Enable Filter"));
    toggles = {groups, filters};
    for (QPushButton* toggle : toggles) toggle->setCheckable(true);
    customize->setToolTip(Tr("Customize Register..."));
    for (QPushButton* button : {groups, filters, customize}) {
        button->setFocusPolicy(Qt::TabFocus);    // a click leaves the list its keys
        second->addWidget(button);
    }
    connect(groups, &QPushButton::toggled, grid, &Grid::ShowGroupBox);
    connect(grid, &Grid::GroupBoxShown, groups, &QPushButton::setChecked);
    connect(filters, &QPushButton::toggled, grid, &Grid::ShowFilters);
    connect(customize, &QPushButton::clicked, grid, &Grid::Customize);

    connect(search, &QLineEdit::returnPressed, this, &Register::Search);
    connect(search, &QLineEdit::textEdited, this, [this](const QString& text) {
        if (text.isEmpty()) Search();    // An empty box over a narrowed list would hide that it is one.
    });
    second->addWidget(search);
    return head;
}

// More than two buttons for reports would not fit, and share a menu.
void Register::AddOwnButtons(QHBoxLayout& row)
{
    std::vector<const Button*> reports;
    for (const Button& button : entity.list.buttons)
        if (button.opensReport) reports.push_back(&button);
    if (reports.size() <= 2) reports.clear();
    for (const Button& button : entity.list.buttons)
        if (!std::ranges::count(reports, &button))
            AddButton(row, look::Button(Tr(button.caption), button.icon, look::Flat), !button.always, [this, &button] { Press(button); });
    if (reports.empty()) return;
    QPushButton* opener = look::Button(Tr("&Reports"), "down", look::Flat);
    AddButton(row, opener, true, [=, this] {
        QMenu menu;
        for (const Button* report : reports) menu.addAction(Tr(report->caption));
        menu.setActiveAction(menu.actions()[0]);
        if (QAction* chosen = menu.exec(opener->mapToGlobal(opener->rect().bottomLeft()))) Press(*reports[size_t(menu.actions().indexOf(chosen))]);
    });
}

void Register::AddButton(QHBoxLayout& row, QPushButton* button, bool needsRow, const std::function<void()>& press)
{
    row.addWidget(button);
    connect(button, &QPushButton::clicked, this, [this, press] {
        Try(press);
        if (outdated) Reload();    // it changed the list
    });
    if (needsRow) forRows.push_back(button);
}

// ---- the list

void Register::Fill()
{
    const BusyCursor busy;
    const Values chosen = filter->Parameters();
    title->setText(filter->Title());
    outdated = false;
    set.OpensWith(chosen);
    set.Open(chosen);
    FollowList();
}

void Register::Read()
{
    wasRead = Try([this] { Fill(); });
    if (!wasRead) set.Clear();    // The rows that stood there are not those of the new title.
    grid->GoTop();
    FollowList();
}

void Register::ShowRange(QDate from, QDate to, const QString& titleLine)
{
    set.Open({{"dtprmStartDate", from}, {"dtprmEndDate", to}});
    title->setText(Tr(titleLine));
    filter->ChooseNone();
    FollowList();
}

void Register::Reload()
{
    const BusyCursor busy;
    if (set.Sql().contains(":today")) set.OpensWith(filter->Parameters());    // It may be another day.
    wasRead |= Try([&] { set.Reopen(); });
    outdated = false;
}

void Register::FollowList()
{
    for (QPushButton* button : forRows) button->setEnabled(set.Count() > 0);
}

// Looks through all records, whatever letter was chosen.
void Register::Search()
{
    const QString text = search->text().trimmed();
    db.Hear();
    filter->ChooseAll();
    if (outdated) Reload();
    search->setText(text);
    grid->Search(text);
    grid->GoTop();
}

void Register::FormSearch(bool again) { again ? find.Next() : find.First(); }

// ---- its records

bool Register::HasDialog() const { return !entity.pages.empty() || screens.FindTool(entity.name); }

void Register::Add() { Edit({}); }

void Register::Modify()
{
    const Row row = grid->Current();
    if (!row || !row.Has(key) || !HasDialog()) return;
    Edit(row.Value(key), set.ColumnIndex(enteredAs) < 0 ? QString() : row.Text(enteredAs));
}

// Opens the dialog, and afterwards shows the record that was saved last.
void Register::Edit(const QVariant& current, const QString& as)
{
    const QVariant record = current;    // It stands in the list, which is read anew.
    constexpr int longList = 2'000;     // Reading so many rows anew would keep the user waiting.
    const QString table = entity.MainTable()->name;
    db.Hear();
    bool othersSaved = outdated;
    QVariantList saved;
    QObject whileOpen;
    db.OnSave(&whileOpen, [&](const Changes& changes) {
        saved += changes.keys.value(table);
        othersSaved |= changes.keys.keys() != QStringList{table} && changes.Touch(set.Sql());
    });
    Try([&] { screens.Open(as.isEmpty() ? entity.name : as, record); });
    if (set.Count() < longList || othersSaved) {
        Reload();
    } else {
        for (const QVariant& one : saved) set.ReadAgain(key, one);
        outdated = false;
    }
    if (saved.isEmpty()) return;
    ShowRecord(saved.last());
    const bool isListed = grid->Current() && (saved.last() == record || grid->Current().Value(key) == saved.last());
    if (isListed) return;
    search->clear();    // What it leaves out would seem not to be saved.
    grid->Search({});
    ShowRecord(saved.last());
}

void Register::ShowRecord(const QVariant& record)
{
    if (!set.Find({{key, record}})) {
        RecordSet one(db, "select * from (" + set.Sql() + ") as listed where " + key + " = :onlyThis");
        const auto holds = [&](Values values) {
            values.push_back({"onlyThis", record});
            return db.Run(one.Sql(), values).next();
        };
        Values all = filter->WideOpen();
        all.push_back({"onlyThis", record});
        one.Open(all);
        if (one.Count() && !filter->TurnTo(one.At(0), holds)) filter->ChooseAll();
    }
    grid->GoTo(set.Find({{key, record}}));
}

// Deletes the ticked records, or the current one if none is ticked.
void Register::Delete()
{
    std::vector<Row> rows = grid->Ticked();
    const bool isTicked = !rows.empty();
    if (!isTicked) rows.push_back(grid->Current());
    if (!rows[0] || !rows[0].Has(key)) return;
    QSet<QString> known;    // A record may stand on several rows.
    std::erase_if(rows, [&](const Row& row) {
        const bool isAgain = known.contains(row.Text(key));
        known << row.Text(key);
        return isAgain;
    });

    // A question about "this record" would mislead who has ticked others.
    const QString& own = entity.list.question;
    QString question = Tr(own.isEmpty() || isTicked ? "Do you Really want to delete selected record(s)" : own);
    if (rows.size() > 1) question += " (" + QString::number(rows.size()) + ')';
    constexpr size_t most = 6;
    for (size_t i = 0; i < std::min(rows.size(), most); ++i) question += '\n' + grid->Shown().Naming(set.IndexOf(rows[i]));
    if (rows.size() > most) question += "\n...";
    if (!ask->MayLose(question)) return;

    const BusyCursor busy;
    Try([&] {
        const std::unique_ptr<EntityModule> module = MakeModule(db, entity);
        for (const Row& row : rows) {
            module->FormShowRecord(row.Value(key));
            module->FormDelete();
        }
    });
    Reload();
}

// Works on the rows as they are stored at this moment. Where another desk has deleted the current one, another row stands in its place, which the
// user didn't mean.
void Register::Press(const Button& button)
{
    const auto record = [this] { return grid->Current() && grid->Current().Has(key) ? grid->Current().Value(key) : QVariant(); };
    const QVariant before = record();
    db.Hear();
    if (outdated) Reload();
    Refuse(!button.always && record() != before, "Another user has changed this list. Please choose again.");
    button.ticked ? button.ticked(grid->Ticked(), screens) : button.press(grid->Current(), screens);
}

// A favourite that bears the caption of a button does what the button does.
bool Register::PressFavorite(const QString& text)
{
    const auto button = std::ranges::find(entity.list.buttons, text, &Button::caption);
    if (button == entity.list.buttons.end() || (!button->always && !grid->Current())) return false;
    Press(*button);
    return true;
}

void Register::FormPrint()
{
    Try([&] { PrintGrid(*grid, windowTitle(), screens, filter->TakesAll() ? QString() : title->text()); });
}

void Register::ExportTo()
{
    Try([&] { AskAndExport(*grid, windowTitle(), windowTitle()); });
}

// ---- keys

// The list takes Ctrl with a letter before the menu does; a text box leaves it to the menu.
bool Register::TakesKey(const QKeyEvent& event)
{
    const auto modifiers = event.modifiers() & ~Qt::ShiftModifier;
    if (modifiers == Qt::ControlModifier) return filter->Takes(QChar(event.key())) || event.key() == Qt::Key_F;
    return modifiers == Qt::NoModifier && (event.key() == Qt::Key_F1 || event.key() == Qt::Key_F2 || event.key() == Qt::Key_F3);
}

bool Register::eventFilter(QObject* watched, QEvent* event)
{
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    return isKey && TakesKey(*static_cast<QKeyEvent*>(event)) ? this->event(event) : TfrmBase::eventFilter(watched, event);
}

bool Register::event(QEvent* event)
{
    if (event->type() == QEvent::WindowActivate && outdated) Reload();    // a menu's tool has changed the list in sight
    if (event->type() == QEvent::Hide) outdated |= !wasRead;              // Whoever comes back to it finds it read.
    const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
    if (!isKey || !TakesKey(*static_cast<QKeyEvent*>(event))) return TfrmBase::event(event);
    const int key = static_cast<QKeyEvent*>(event)->key();
    const bool typing = qobject_cast<QLineEdit*>(QApplication::focusWidget());
    if (typing && key >= Qt::Key_A && key <= Qt::Key_Z) return TfrmBase::event(event);
    event->accept();
    if (event->type() == QEvent::ShortcutOverride) return true;
    const QStringList favorites = Favorites();
    switch (key) {
    case Qt::Key_F1:
    case Qt::Key_F2:
        if (const int i = key - Qt::Key_F1; i < favorites.size()) Try([&] { screens.ShowFavorite(favorites[i]); });
        break;
    case Qt::Key_F3: FormSearch(true); break;
    default: filter->Takes(QChar(key)) ? filter->Choose(QChar(key)) : FormSearch(false);
    }
    return true;
}

// Below this width the buttons beside the search show their icon only.
void Register::resizeEvent(QResizeEvent* event)
{
    TfrmBase::resizeEvent(event);
    ShowTexts(toggles, window()->width());
}

void Register::contextMenuEvent(QContextMenuEvent* event)
{
    if (!grid->geometry().contains(event->pos())) return;
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    for (const Button& button : entity.list.buttons)
        if (button.inMenu && grid->Current())
            menu->addAction(Tr(button.caption), this, [this, &button] { Try([&] { PressFavorite(button.caption); }); });
    menu->addSeparator();
    menu->addAction(Tr("Customize Register..."), grid, &Grid::Customize);
    for (QPushButton* toggle : toggles) {
        QAction* entry = menu->addAction(toggle->toolTip(), toggle, &QPushButton::toggle);
        entry->setCheckable(true);
        entry->setChecked(toggle->isChecked());
    }
    menu->addSeparator();
    const bool all = grid->Ticked().size() == grid->Shown().Rows().size();
    menu->addAction(Tr(all ? "Unmark All" : "Mark All"), grid, [this, all] { grid->TickAll(!all); });
    menu->popup(event->globalPos());
}

void Register::showEvent(QShowEvent* event)
{
    TfrmBase::showEvent(event);
    screens.pageFavorite = [self = QPointer(this)](const QString& text) { return self && self->isVisible() && self->PressFavorite(text); };
    if (outdated) Reload();
}
