/*
 * Puts a form over a record held in memory and reports the user's entries to the page that owns
 * it, and also shows source rows in a grid. An entry runs a rule made by Declare, which calls the
 * page's callback. The flag filling separates entries from values set by the program: while Fill
 * runs, neither the callback nor the form reacts, and the form follows once at the end.
 */
#include "import/ui/Panel.h"
#include "platform/data/TextLength.h"
#include "platform/forms/grid/Grid.h"
#include <QFontDatabase>
#include <QPlainTextEdit>
#include <QScopedValueRollback>

using namespace entity;

namespace importing {

Entity Panel::Declare(const Fields& fields, const Changed& changed)
{
    Entity declared{.name = "Import", .pages = {{"Main", fields}}};
    // A field without a column, such as a group with a heading, gets no rule, and without a
    // callback there are no rules at all.
    for (const Field& field : fields)
        if (changed && !field.column.isEmpty())
            declared.rules.push_back({{field.column}, [this, changed, column = field.column](Row row) {
                                          if (!filling) changed(row, column);
                                      }});
    return declared;
}

Panel::Panel(Screens& screens, const Fields& fields, const Changed& changed, Form::Width width)
    : module(Db(), Declare(fields, changed)), form(new Form(fields, {module, screens}, width))
{
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->addWidget(form);
    connect(&module, &EntityModule::Waved, form, [this] {
        if (!filling) form->Follow();
    });
    // Puts the fields into their starting state, so that the panel can be used before a page fills
    // it.
    Fill([](Row) {});
}

// The base class would delete the form only after the member module is gone.
Panel::~Panel() { delete form; }    // It uses the module to the last.

void Panel::Fill(const std::function<void(Row)>& fill)
{
    // Puts filling back even if fill throws; otherwise later entries would go unheard.
    const QScopedValueRollback quiet(filling, true);
    form->Forget();
    module.FormRefresh();
    Shown().In().Quietly([&] { fill(Shown()); });    // Else an emptied field would go back to before it was filled, whatever refuses that.
    form->Follow();
    if (const auto stops = form->Stops(); !stops.empty()) setFocusProxy(stops.front());
}

void Panel::TakeOver()
{
    if (!form->TakeOver()) throw Abort{};
}

// If the entry is refused, true is returned without moving the focus. Qt then takes the key as
// handled, and the user stays in the field.
bool Panel::focusNextPrevChild(bool next) { return !form->TakeOver() || QWidget::focusNextPrevChild(next); }

void Panel::keyPressEvent(QKeyEvent* event)
{
    // Enter works like Tab, including the check of what was typed.
    event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter ? void(focusNextPrevChild(true)) : QWidget::keyPressEvent(event);
}

void CheckLengths(Row fields, const QStringList& tables)
{
    // Columns that aren't text or aren't among these fields are passed over, so a page may show
    // just part of a table.
    for (const QString& table : tables)
        for (const ColumnInfo& column : Schema::Get().Find(table)->columns)
            if (column.type == Type::Text && fields.In().ColumnIndex(column.name) >= 0)
                RefuseTooLong(column, fields.Text(column.name), fields.In().captionOf(column.name));
}

SourceGrid::SourceGrid() { (new QVBoxLayout(this))->setContentsMargins(0, 0, 0, 0); }
// The member grid goes first, being declared after rows, and takes itself out of this widget's
// children, so it isn't deleted twice.
SourceGrid::~SourceGrid() = default;

void SourceGrid::Show(const SourceRows& source, const Layout& columns)
{
    // The old grid must go before the rows it reads are replaced.
    grid.reset();
    rows = std::make_unique<RecordSet>(Db(), QString());
    Fields fields;
    QStringList names, shown;
    for (const LayoutColumn& column : columns.columns) {
        // Columns of size 0 are left out when the source has text lines. Numbering counts the
        // shown ones: sizes 5, 0 and 8 give Column0 and Column1.
        if (!source.lines.empty() && column.Size == 0) continue;
        names << "Column" + QString::number(names.size());
        fields.push_back({column.ColumnName, names.last(), ReadOnly});
        rows->AddColumn(names.last(), Type::Text);
        shown << column.FieldName;
    }
    std::vector<QVariantList> cells(std::min<size_t>(source.rows.size(), previewRows));
    for (size_t i = 0; i < cells.size(); ++i)
        for (const QString& field : shown) cells[i] << source.Text(source.rows[i], field);
    rows->Append(names, cells);
    auto* made = new Grid(fields);
    grid.reset(made);
    layout()->addWidget(made);
    made->Show(rows.get());
}

QPlainTextEdit* MakeTextView(const QString& name)
{
    auto* view = new QPlainTextEdit;
    view->setObjectName(name);
    view->setReadOnly(true);
    // Tab leaves the view instead of being taken by it.
    view->setTabChangesFocus(true);
    view->setWordWrapMode(QTextOption::NoWrap);
    view->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    return view;
}

}
