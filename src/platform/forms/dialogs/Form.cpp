#include "platform/forms/dialogs/Form.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/editors/Editors.h"
#include "platform/forms/editors/OptionsEditor.h"
#include "platform/forms/editors/Values.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QGridLayout>
#include <QPushButton>
#include <QRegularExpression>

using namespace entity;

namespace {
constexpr int longestLine = 100;    // A heading with more letters is broken into lines.

QLabel* Heading(const QString& text)
{
    auto* heading = new QLabel(text);
    heading->setFont(look::Font(13, true));
    heading->setWordWrap(text.size() > longestLine);
    heading->setContentsMargins(0, 8, 0, 0);
    return heading;
}

// Captions end in colons that were written with and without blanks around them.
QString CaptionText(const QString& caption)
{
    static const QRegularExpression colon(R"(\s*:\s*$)");
    return Tr(caption).replace(colon, " :");
}

constexpr int roomForName = 218;             // with the gap beside it
constexpr int usualGap = 8, leastGap = 4;    // between two lines
constexpr int narrowest = 223;               // of a field
constexpr int widestTicks = 720;             // what fits in one line of ticks
}

int Form::WidthOfPanel() { return 20 * look::LineHeight(); }

Form::Form(const Fields& declared, const Editor::Place& shared, Width width, QWidget* parent)
    : QWidget(parent), fields(declared), place{shared.module, shared.screens, width == PanelWidth ? WidthOfPanel() - 2 * 20 : shared.room},
      narrow(width == PanelWidth)
{
    look::Borderless<QHBoxLayout>(this);
    grid = NewColumn();
    namesBelow = narrow && place.room - LongestCaption(fields) < roomForName;
    Add(fields);
    // Fields that take each other's place have equally wide captions, so that the others stay where they are.
    const auto comesAndGoes = [](const Item& item) { return item.caption && item.fields[0]->only && item.fields[0]->only->hide; };
    for (size_t i = 1; i < items.size() && !narrow; ++i) {
        if (!comesAndGoes(items[i - 1]) || !comesAndGoes(items[i])) continue;
        const int widest = std::max(items[i - 1].caption->sizeHint().width(), items[i].caption->sizeHint().width());
        for (const size_t at : {i - 1, i}) items[at].caption->setMinimumWidth(widest);
    }
    Arrange();
}

QGridLayout* Form::NewColumn()
{
    auto* column = new QGridLayout;
    const int side = narrow ? 20 : 24;
    column->setContentsMargins(side, 18, side, 18);
    column->setHorizontalSpacing(8);
    column->setVerticalSpacing(usualGap);
    column->setColumnMinimumWidth(2, narrow ? 0 : 24);
    for (int i : {1, 4}) {
        column->setColumnStretch(i, 1);
        if (!narrow) column->setColumnMinimumWidth(i, narrowest);
    }
    static_cast<QHBoxLayout*>(layout())->addLayout(column, 1);
    return column;
}

// Of those that stand beside their field.
int Form::LongestCaption(const Fields& all) const
{
    int longest = 0;
    for (const Field& field : all) {
        if (field.Is(Hidden) || field.tree || field.Is(Ticks) || field.Is(Radio) || field.Is(FixedOptions)) continue;
        if (field.column.isEmpty())
            longest = std::max(longest, LongestCaption(field.fields));
        else if (field.fields.empty() && Editor::TypeOf(field, place.module) != Type::Bit)
            longest = std::max(longest, fontMetrics().horizontalAdvance(CaptionText(field.caption)));
    }
    return longest;
}

void Form::Add(const Fields& all, bool isToRead)
{
    for (const Field& field : all) {
        if (field.Is(Hidden)) continue;
        if (field.fields.empty() || !field.column.isEmpty() || field.Is(FixedOptions)) {
            AddField(field, isToRead);
            continue;
        }
        // A box: under its heading, or between hairlines.
        const bool isNamed = !field.caption.isEmpty();
        if (isNamed)
            items.push_back({Full, nullptr, Heading(CaptionText(field.caption)), {}});
        else if (!items.empty())
            items.push_back({Full, nullptr, Hairline(), {}});
        Add(field.fields, std::ranges::all_of(field.fields, [](const Field& inner) { return inner.Is(ReadOnly); }));
        if (!isNamed && &field != &all.back()) items.push_back({Full, nullptr, Hairline(), {}});
    }
}

void Form::AddField(const Field& field, bool isToRead)
{
    if (!field.fields.empty()) {    // Lines or options, under their name.
        if (!field.caption.isEmpty()) items.push_back({Full, nullptr, Heading(CaptionText(field.caption)), {&field}});
        items.push_back({Full, nullptr, MakeEditor(field), {&field}});
        return;
    }
    if (field.column.isEmpty()) return AddFixed(field);
    const Type type = Editor::TypeOf(field, place.module);
    if (type == Type::Bit && field.codes.empty()) return AddTick(field);
    // Worked out by the program: an amount is a result, the rest is to be read along the way. So is all that stands in a box
    // without a single field to type in.
    const bool isStored = Editor::StoredOf(field, place.module);
    const bool isFigure = field.Is(ReadOnly) && (!isStored || isToRead) && (!field.press || field.Is(Link));
    if (isFigure && !field.Is(Memo)) return AddFigure(field, type == Type::Money && !isStored);
    AddEditor(field, type == Type::Date);
}

// What belongs to no column: a button, a hairline or a note.
void Form::AddFixed(const Field& field)
{
    if (field.press) {
        items.push_back({Half, nullptr, PressButton(field), {&field}});
    } else if (field.caption.isEmpty()) {
        items.push_back({Full, nullptr, Hairline(), {}});
    } else {
        auto* note = new QLabel(Tr(field.caption));
        note->setFont(look::Font(12));
        note->setForegroundRole(QPalette::PlaceholderText);
        note->setWordWrap(narrow);
        items.push_back({narrow ? Full : field.Is(Wide) ? Line : Half, nullptr, note, {&field}});
    }
}

void Form::AddFigure(const Field& field, bool isAmount)
{
    auto* figure = new TitleLabel;
    figure->SetWhole(!narrow);
    figure->setTextFormat(Qt::PlainText);
    if (isAmount) {    // under the amounts that are typed
        amounts.push_back(figure);
        figure->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        figure->setContentsMargins(0, 0, 10, 0);
    }
    figure->setMinimumHeight(look::RowHeight() - 4);
    figure->setObjectName(EntityModule::ColumnOf(field.column));
    figure->setWordWrap(field.Is(Wide));
    figures.push_back({&field, figure});
    items.push_back({field.Is(Wide) ? Line : Half, Caption(field, figure), figure, {&field}});
}

void Form::AddEditor(const Field& field, bool isDate)
{
    Editor* editor = MakeEditor(field);
    if (field.tree || field.Is(Ticks) || (narrow && field.Is(Radio))) {
        if (!field.tree && !field.caption.isEmpty()) items.push_back({Full, nullptr, Heading(CaptionText(field.caption)), {&field}});
        items.push_back({Full, nullptr, editor, {&field}});
        return;
    }
    QWidget* content = editor;
    if (field.press && !field.Is(Link)) {
        content = new QWidget;
        auto* row = look::Borderless<QHBoxLayout>(content, 4);
        row->addWidget(editor, 1);
        row->addWidget(PressButton(field));
    }
    if (namesBelow && (field.Is(Wide) || field.pick) && !field.caption.isEmpty()) {
        auto* caption = static_cast<QLabel*>(Caption(field, editor));
        caption->setAlignment(Qt::AlignLeft);
        items.push_back({Full, nullptr, caption, {&field}});
        items.push_back({Full, nullptr, content, {&field}});
        return;
    }
    const bool hasOwnLine = field.Is(Wide) || field.Is(Memo) || field.Is(Radio) || (narrow && !isDate);
    items.push_back({hasOwnLine ? Line : Half, Caption(field, editor), content, {&field}});
}

// Ticks that follow each other share a line as far as it goes.
void Form::AddTick(const Field& field)
{
    Editor* editor = MakeEditor(field);
    Item* line = items.empty() || items.back().shape != TickLine || field.Is(Wide) || items.back().fields.back()->Is(Wide) ? nullptr : &items.back();
    if (!line || line->content->sizeHint().width() + editor->sizeHint().width() > (narrow ? 0 : widestTicks)) {
        items.push_back({TickLine, nullptr, new QWidget, {}});
        line = &items.back();
        auto* row = new QHBoxLayout(line->content);
        row->setContentsMargins(0, narrow ? 0 : 4, 0, narrow ? 0 : 4);
        row->setSpacing(14);
        row->addStretch();
    }
    auto* row = static_cast<QHBoxLayout*>(line->content->layout());
    row->insertWidget(row->count() - 1, editor);
    line->fields.push_back(&field);
}

Editor* Form::MakeEditor(const Field& field)
{
    Editor* editor = Editor::Make(field, place, this);
    editors.push_back(editor);
    if (!field.Is(Picture)) stops.push_back(editor);
    connect(editor, &Editor::Refused, this, [this, editor] { emit Refused(editor); });
    return editor;
}

// Links open the record chosen, or show a working.
QWidget* Form::Caption(const Field& field, QWidget* of)
{
    QLabel* caption;
    if (field.Is(Link)) {
        auto* link = new LinkLabel(CaptionText(field.caption));
        connect(link, &LinkLabel::Clicked, this, [this, &field, box = qobject_cast<Editor*>(of)] {
            // It leads to what stands in its own box, and perhaps to the cause of what was refused elsewhere, such as a client's birth date.
            if ((box && !box->TakeOver()) || !TakeOver(true)) return;
            Run([&] {
                const Row row = RowOf(field);
                if (field.press)
                    field.press->run(row, place.screens);
                else if (field.pick)
                    place.screens.Open(field.pick->entity, row.Value(EntityModule::ColumnOf(field.column)));
            });
        });
        if (field.Is(ReadOnly) && field.press) stops.push_back(link);    // records are in the Go menu as well
        caption = link;
    } else {
        caption = new QLabel(CaptionText(field.caption));
        caption->setForegroundRole(QPalette::PlaceholderText);
    }
    caption->setBuddy(of);
    caption->setAlignment(Qt::AlignRight | (field.Is(Memo) ? Qt::AlignTop : Qt::AlignVCenter));
    return caption;
}

QWidget* Form::PressButton(const Field& field)
{
    // Enter passes over the button beside a field, and over one that is declared as a link.
    const bool isBeside = !field.column.isEmpty();
    QPushButton* button = look::Button(isBeside ? "..." : Tr(field.caption), {}, isBeside || field.Is(Link) ? look::Aside : look::Plain);
    stops.push_back(button);
    connect(button, &QPushButton::clicked, this, [this, &field] {
        if (!TakeOver()) return;
        const bool isDone = Run([&] { field.press->run(RowOf(field), place.screens); });
        if (isDone && !field.column.isEmpty()) focusNextChild();
    });
    return button;
}

bool Form::Run(const std::function<void()>& work)
{
    QString blamed;
    const bool isDone = Try(work, [&](const QString& field) { blamed = field; });
    Follow();
    if (!blamed.isEmpty()) emit Blamed(blamed);
    return isDone;
}

Row Form::RowOf(const Field& field) const { return place.module.SetOf(field.column).Current(); }

void Form::Arrange()
{
    for (QGridLayout* column : {grid, second})
        while (QLayoutItem* old = column ? column->takeAt(0) : nullptr) delete old;
    const std::span<const Item> all(items);
    const size_t middle = second ? Middle() : all.size();
    ArrangeIn(*grid, all.first(middle));
    if (second) ArrangeIn(*second, all.subspan(middle));
}

// The first item of the second column: a box, which begins with its heading or its tree, or a field where there is only one box. The higher
// column is as low as can be.
size_t Form::Middle() const
{
    std::vector<int> above{0};
    for (const Item& item : items) above.push_back(above.back() + (item.shown ? item.content->sizeHint().height() + usualGap : 0));
    const auto higher = [&](size_t at) { return std::max(above[at], above.back() - above[at]); };
    const auto lowest = [&](const auto& begins) {
        size_t middle = items.size();
        for (size_t i = 1; i < items.size(); ++i)
            if (items[i].shown && begins(items[i], items[i - 1]) && higher(i) < higher(middle)) middle = i;
        return middle;
    };
    const size_t box = lowest([](const Item& item, const Item&) {
        const bool isHeading = item.shape == Full && !item.caption && qobject_cast<QLabel*>(item.content) && item.content->font().bold();
        return isHeading || (!item.fields.empty() && item.fields[0]->tree);
    });
    if (box < items.size()) return box;
    return lowest([](const Item& item, const Item& before) { return item.caption && (item.shape != Half || before.shape != Half); });
}

void Form::ArrangeIn(QGridLayout& into, std::span<const Item> part)
{
    int row = 0;
    bool right = false;
    const auto line = [&] {
        if (right) ++row;
        right = false;
    };
    // In a panel only two dates have room side by side.
    const auto isDate = [&](const Item& item) { return item.shown && item.shape == Half && qobject_cast<Editor*>(item.content); };
    const auto beginsPair = [&](const Item& item) { return isDate(item) && &item != &part.back() && isDate(*std::next(&item)); };
    // Where no field has a caption, all of them begin at the margin.
    const bool hasCaptions =
        std::any_of(part.begin(), part.end(), [](const Item& item) { return item.caption && !static_cast<QLabel*>(item.caption)->text().isEmpty(); });
    const int start = hasCaptions ? 1 : 0;
    int memo = -1;
    bool afterTicks = false;
    for (const Item& item : part) {
        if (!item.shown) continue;
        const Qt::Alignment side = qobject_cast<QPushButton*>(item.content) ? Qt::AlignLeft : Qt::Alignment();    // as wide as its words
        const auto shape = narrow && item.shape == Half && !right && !beginsPair(item) ? Line : item.shape;
        if (shape != Half) line();
        const int first = right ? 3 : 0;
        if (item.caption && hasCaptions) into.addWidget(item.caption, row, first);
        if (!item.fields.empty() && item.fields.back()->Is(Memo)) memo = row;
        switch (shape) {
        case Half:
            into.addWidget(item.content, row, first + 1, side);
            if (right) ++row;
            right = !right;
            break;
        case Line: {
            const int column = narrow && !item.caption ? 0 : start;
            into.addWidget(item.content, row++, column, 1, 5 - column, side);
            break;
        }
        case TickLine: {
            // Alone it stands below the fields, but "Select All" over the ticks of its list.
            const Item* next = &item == &part.back() ? nullptr : &item + 1;
            const bool ticksAll = next && !next->fields.empty() && !next->fields[0]->fields.empty();
            const int column = item.fields.size() == 1 && !narrow && !afterTicks && !ticksAll ? start : 0;
            into.addWidget(item.content, row++, column, 1, 5 - column);
            break;
        }
        case Full: into.addWidget(item.content, row++, 0, 1, 5); break;
        }
        afterTicks = shape == TickLine && item.fields.size() > 1;
    }
    line();
    // Lines take what is left of the page, or else the last memo.
    const bool filled = std::any_of(part.begin(), part.end(), [](const Item& item) {
        return item.shown && item.content->sizePolicy().verticalPolicy() == QSizePolicy::Expanding;
    });
    for (int i = 0; i <= std::max(row, into.rowCount() - 1); ++i) into.setRowStretch(i, !filled && i == (memo < 0 ? row : memo));
}

bool Form::Follow()
{
    for (Editor* editor : editors) editor->Show(RowOf(editor->field));
    for (const auto& [field, figure] : figures) figure->setText(ShownText(*field, place, RowOf(*field)));
    bool moved = false;
    for (Item& item : items) {
        bool shown = item.fields.empty(), on = shown;
        for (const Field* field : item.fields) {
            const bool holds = !field->only || field->only->holds(RowOf(*field));
            shown |= holds || !field->only->hide;
            on |= holds;
        }
        if (item.shape == TickLine)    // Each tick of the line comes and goes by itself.
            for (Editor* tick : item.content->findChildren<Editor*>()) tick->setVisible(tick->IsOn() || !tick->field.only || !tick->field.only->hide);
        if (item.caption) item.caption->setEnabled(on);
        if (item.shown == shown) continue;
        item.shown = shown;
        item.content->setVisible(shown);
        if (item.caption) item.caption->setVisible(shown);
        moved = true;
    }
    if (moved) Arrange();
    StressResult();
    return moved;
}

int Form::Tall() const
{
    const int wide = narrow ? (second ? 2 : 1) * WidthOfPanel() : width();
    return hasHeightForWidth() ? heightForWidth(wide) : minimumSizeHint().height();
}

void Form::Space(int gap)
{
    for (QGridLayout* column : {grid, second})
        if (column) column->setVerticalSpacing(gap);
    layout()->invalidate();    // An outer layout doesn't hear of it by itself.
}

void Form::FitInto(QSize room)
{
    const auto setWhole = [this](bool on) {
        for (const auto& [field, figure] : figures) figure->SetWhole(on);
        Space(usualGap);
    };
    setWhole(!narrow);
    if (!narrow && minimumSizeHint().width() > room.width()) {    // Two long names may be wider than the screen.
        setWhole(false);
        resize(room.width(), height());
    }
    if (Tall() <= room.height()) return;
    Space(leastGap);
    if (Tall() > room.height()) Space(usualGap);    // It scrolls anyway.
}

int Form::SpreadIn(QSize room)
{
    // A tree of options has its page to itself, and no box after which the page could be divided.
    const bool isDivisible = Middle() < items.size();
    if (auto* options = isDivisible || items.empty() ? nullptr : qobject_cast<OptionsEditor*>(items.back().content))
        return options->SpreadIn(room.shrunkBy(grid->contentsMargins()));
    if (!second) {
        const int gap = grid->verticalSpacing();
        Space(leastGap);
        tallInOne = Tall();
        Space(gap);
    }
    const bool spread = isDivisible && tallInOne > room.height();
    if (spread != bool(second)) {
        if (spread)
            second = NewColumn();
        else
            delete std::exchange(second, nullptr);
        Arrange();
    }
    return spread ? 2 : 1;
}

// The last amount worked out is what the others lead to: the net amount.
void Form::StressResult()
{
    const QWidget* result = nullptr;
    for (const Item& item : items)
        if (item.shown && item.caption && item.caption->isEnabledTo(this) && std::ranges::count(amounts, item.content)) result = item.content;
    for (QLabel* amount : amounts) amount->setFont(look::Font(amount == result ? 18 : 13, true));
}

QStringList Form::NamesWanted() const
{
    QStringList queries;
    for (const Editor* editor : editors)
        if (const Row row = RowOf(editor->field); row) queries << editor->NamesFor(row);
    queries.removeAll({});
    return queries;
}

bool Form::TakeOver(bool isWayBack)
{
    return std::ranges::all_of(editors, [=](Editor* editor) { return isWayBack ? editor->TakeOverSoFar() : editor->TakeOver(); });
}

void Form::Forget()
{
    for (Editor* editor : editors) editor->Forget();
}

bool Form::IsTyped() const
{
    return std::any_of(editors.begin(), editors.end(), [](const Editor* e) { return e->IsTyped(); });
}

std::vector<QWidget*> Form::Stops(const QWidget* from) const
{
    // Nothing can be typed there.
    const auto isEmptyList = [this](const Field& field) {
        return field.Is(Ticks) && !field.fields.empty() && !place.module.Set(field.column).Count();
    };
    std::vector<QWidget*> open;
    for (QWidget* stop : stops) {
        const auto* editor = qobject_cast<const Editor*>(stop);
        const bool isOn = editor ? editor->IsOn() && !isEmptyList(editor->field) : stop->isEnabled();
        if (stop->isVisibleTo(this) && (isOn || (from && stop->isAncestorOf(from)))) open.push_back(stop);
    }
    return open;
}

// Of several fields that take each other's place, the one in sight is meant.
Editor* Form::Find(const QString& column, bool inAnySet) const
{
    const auto name = [&](const QString& of) { return inAnySet ? EntityModule::ColumnOf(of) : of; };
    Editor* found = nullptr;
    for (Editor* editor : editors)
        if (name(editor->field.column).compare(name(column), Qt::CaseInsensitive) == 0 && (!found || !found->isVisibleTo(this))) found = editor;
    return found;
}
