#include "platform/forms/register/Register.h"
#include "platform/entity/AskedBefore.h"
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
// The parameter of a query for the rows of some records.
const QString onlyThese = "onlyThese";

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
    setWindowTitle(Tr(entity.list.caption.isEmpty() ? entity.Caption() : entity.list.caption));
    setObjectName("frm" + entity.name);
    defaultFavorites = entity.list.favourites;
    firstFavorite = entity.list.firstFavourite;
    set.AddColumn("Delete", Type::Bit, false);
    set.readRows = entity.list.complete;
    db.KeepManyPages();    // The list is read anew after each save.

    auto* all = look::Borderless<QVBoxLayout>(this);
    all->addWidget(MakeHead());
    all->addWidget(Hairline());
    all->addWidget(grid);
    setFocusProxy(grid);
    grid->focusProxy()->installEventFilter(this);

    connect(grid, &Grid::Opened, this, &Register::Modify);
    connect(grid, &Grid::Moved, this, &Register::FollowList);
    connect(grid, &Grid::TicksChanged, this, &Register::FollowList);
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
        AddButton(*first, look::Button(Tr("&Add"), "add", look::Main), {}, [this] { Add(); });
        AddButton(
            *first, look::Button(Tr("&Modify"), "edit"), [this] { return bool(grid->Current()); }, [this] { Modify(); });
    }
    if (HasDialog() || !entity.list.question.isEmpty())
        AddButton(
            *first, look::Button(Tr("&Delete"), "delete"), [this] { return grid->HasChosen(); }, [this] { Delete(); });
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
    const auto isOn = [this](const Button& button) { return [this, &button] { return CanPress(button); }; };
    std::vector<const Button*> reports;
    for (const Button& button : entity.list.buttons)
        if (button.opensReport) reports.push_back(&button);
    if (reports.size() <= 2) reports.clear();
    for (const Button& button : entity.list.buttons)
        if (!std::ranges::count(reports, &button))
            AddButton(row, look::Button(Tr(button.caption), button.icon, look::Flat), isOn(button), [this, &button] { Press(button); });
    if (reports.empty()) return;
    QPushButton* opener = look::Button(Tr("&Reports"), "down", look::Flat);
    AddButton(
        row, opener, [this] { return grid->HasChosen(); },
        [=, this] {
            QMenu menu;
            for (const Button* report : reports) menu.addAction(Tr(report->caption))->setEnabled(CanPress(*report));
            menu.setActiveAction(menu.actions()[0]);
            if (QAction* chosen = OpenMenu(menu, *opener, opener->rect().bottomLeft())) Press(*reports[size_t(menu.actions().indexOf(chosen))]);
        });
}

void Register::AddButton(QHBoxLayout& row, QPushButton* button, const std::function<bool()>& isOn, const std::function<void()>& press)
{
    row.addWidget(button);
    connect(button, &QPushButton::clicked, this, [this, press] {
        Try(press);
        if (outdated) Reload();    // it changed the list
    });
    if (isOn) buttons.emplace_back(button, isOn);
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
    if (title->text() != filter->Title()) grid->BeginWithoutTicks();    // Another letter is another list.
    wasRead = Try([this] { Fill(); });
    if (!wasRead) set.Clear();    // The rows that stood there are not those of the new title.
    grid->GoTop();
    FollowList();
}

void Register::ShowRange(QDate from, QDate to, const QString& titleLine)
{
    grid->BeginWithoutTicks();
    set.Open({{"dtprmStartDate", from}, {"dtprmEndDate", to}});
    title->setText(Tr(titleLine));
    filter->ChooseNone();
    FollowList();
}

void Register::Reload()
{
    const BusyCursor busy;
    outdated = false;    // Also if it fails: the message brings the window back to the front, and with it the next one.
    if (set.Sql().contains(":today")) set.OpensWith(filter->Parameters());    // It may be another day.
    wasRead |= Try([&] { set.Reopen(); });
}

void Register::FollowList()
{
    for (const auto& [button, isOn] : buttons) button->setEnabled(isOn());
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
    search->clear();    // What it or a filter leaves out would seem not to be saved.
    grid->Search({});
    toggles.back()->setChecked(false);    // the filter row
    ShowRecord(saved.last());
}

void Register::ShowRecord(const QVariant& record)
{
    if (grid->Current() && grid->Current().Value(key) == record) return;    // It may be a later row of the record.
    if (!set.Find({{key, record}})) {
        const std::unique_ptr<RecordSet> all = AllRowsOf({record});
        const auto holds = [&](Values values) {
            values.push_back({onlyThese, QVariantList{record}});
            return db.Run(all->Sql(), values).next();
        };
        if (all->Count() && !filter->TurnTo(all->At(0), holds)) filter->ChooseAll();
    }
    grid->GoTo(set.Find({{key, record}}));
}

// Also those that the chosen letter or month leaves out.
std::unique_ptr<RecordSet> Register::AllRowsOf(const QVariantList& records) const
{
    auto rows = std::make_unique<RecordSet>(db, "select * from (" + set.Sql() + ") as listed where " + key + " in (:" + onlyThese + ')');
    rows->AddColumn("Delete", Type::Bit, false);
    rows->readRows = entity.list.complete;
    Values values = filter->WideOpen();
    values.push_back({onlyThese, records});
    rows->Open(values);
    return rows;
}

// What goes with these records, row by row: a presentation stands on one row for each of its plans, which may be for several people.
QStringList Register::NamesOf(const QVariantList& records) const
{
    const std::unique_ptr<RecordSet> all = AllRowsOf(records);
    Lines lines(WithTicks(entity.list.columns));
    lines.Show(all.get());
    Lines::Choice choice = lines.Chosen();
    choice.hidden = grid->Shown().Chosen().hidden;
    lines.Choose(choice);
    const std::vector<int>& rows = lines.Rows();
    const QStringList names = lines.Naming(rows);
    QStringList inOrder;
    for (const QVariant& record : records)
        for (size_t i = 0; i < rows.size(); ++i)
            if (all->At(rows[i]).Value(key) == record) inOrder << names[qsizetype(i)];
    return inOrder;
}

void Register::Delete()
{
    const ChosenRows chosen = grid->Take(Grid::AllChosen, [this] { Hear(); });
    std::vector<std::pair<QVariant, QString>> records;    // and how they are called
    std::vector<int> rows;
    for (const Row& row : chosen.rows)
        if (row.Has(key) && std::ranges::find(records, row.Value(key), &decltype(records)::value_type::first) == records.end()) {
            records.emplace_back(row.Value(key), QString());
            rows.push_back(set.IndexOf(row));
        }
    if (records.empty()) return;
    const QStringList names = grid->Shown().Naming(rows);
    for (size_t i = 0; i < records.size(); ++i) records[i].second = names[qsizetype(i)];

    // A question about "this record" would mislead who has ticked others.
    const QString& own = entity.list.question;
    QString question = Tr(own.isEmpty() || !grid->Ticked().empty() ? "Do you Really want to delete selected record(s)" : own);
    if (records.size() > 1) question += " (" + QString::number(records.size()) + ')';
    constexpr size_t most = 6;
    QVariantList named;
    for (size_t i = 0; i < std::min(records.size(), most); ++i) named << records[i].first;
    question += '\n' + NamesOf(named).join('\n');
    if (records.size() > most) question += "\n...";
    if (!chosen.inClosedGroups.empty()) question += '\n' + chosen.HowMany();
    if (!ask->MayLose(question)) return;
    DeleteRecords(records);
    Reload();
}

// Goes on after one that is refused, and tells which ones stay, or which have gone before the user said No to a question about one. Some can go only
// after others, such as an older conversion after a later one, so the refused ones are tried again as long as that helps.
void Register::DeleteRecords(std::vector<std::pair<QVariant, QString>> records)
{
    QStringList kept, gone;
    const bool isDone = Try([&] {
        const BusyCursor busy;
        const std::unique_ptr<EntityModule> module = MakeModule(db, entity);
        const bool isAlone = records.size() == 1;
        AskedBefore::Answers answers;
        for (size_t before = records.size() + 1; records.size() < before && !records.empty();) {
            before = records.size();
            const AskedBefore asks(answers, !kept.isEmpty());
            kept.clear();
            std::erase_if(records, [&](const auto& record) {
                try {
                    module->FormShowRecord(record.first);
                    module->FormDelete();
                    gone << record.second;
                    return true;
                } catch (const DatabaseError& refusal) {
                    if (isAlone) throw;
                    db.Run("select 1");    // Without a server, the others needn't be tried.
                    kept << record.second + ": " + Tr(refusal.message);
                    return false;
                }
            });
        }
    });
    if (!kept.isEmpty()) ask->Say(Tr("These records were not deleted:") + '\n' + kept.join('\n'), Ask::Warning);
    if (!isDone && !gone.isEmpty()) ask->Say(Tr("These records were deleted:") + '\n' + gone.join('\n'));
}

// An action works on the rows as they are stored at this moment.
void Register::Hear()
{
    db.Hear();
    if (outdated) Reload();
}

bool Register::CanPress(const Button& button) const { return button.always || (button.pressAll ? grid->HasChosen() : bool(grid->Current())); }

void Register::Press(const Button& button)
{
    if (!CanPress(button)) return;
    if (button.always) Hear();    // It means no row in particular.
    if (!button.unticked.isEmpty() && grid->Ticked().empty()) return ask->Say(button.unticked, Ask::Warning);
    ChosenRows chosen = grid->Take(button.pressAll ? Grid::AllChosen : Grid::TheCurrent, [this] { Hear(); });
    chosen.readBy = filter->Parameters();
    button.pressAll ? button.pressAll(chosen, screens) : button.press(chosen.rows.empty() ? Row() : chosen.rows[0], screens);
}

// A favourite that bears the caption of a button does what the button does.
bool Register::PressFavorite(const QString& text)
{
    const auto button = std::ranges::find(entity.list.buttons, text, &Button::caption);
    if (button == entity.list.buttons.end() || !CanPress(*button)) return false;
    Press(*button);
    return true;
}

void Register::FormPrint()
{
    Try([&] { PrintGrid(*grid, windowTitle(), screens, filter->TakesAll() ? QString() : title->text()); });
}

void Register::ExportTo()
{
    Try([&] { AskAndExport(*grid, windowTitle(), windowTitle(), filter->TakesAll() ? QString() : title->text()); });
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
        if (button.inMenu && CanPress(button))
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
