/*
 * Shows the stored data formats in a list, the first lines of a source cut by the selected one,
 * and an editor for its columns. Begin hands over lines and names and selects a format; from then
 * on the list, Select and the editor all work on one copy, chosen. Edits go into that copy and
 * redraw the preview at once, but reach the store only through Save. ShowLayout must follow
 * whatever reorders, inserts or reloads columns, because the editor finds a column by its line's
 * position.
 */
#include "import/ui/FormatPage.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/grid/GridCells.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include <QCheckBox>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QStyledItemDelegate>

using namespace entity;

namespace importing {
namespace {
// The list holds the names as they are stored.
class TranslatedNames : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    // Translates for display only: the item keeps the stored name, which ChosenName passes on to
    // load, save and delete.
    QString displayText(const QVariant& name, const QLocale&) const override { return Tr(name.toString()); }
};
}

FormatPage::FormatPage(Screens& screens)
    : list(new QListWidget), modeInCharacters(new QCheckBox(Tr("This format has mode in character"))), preview(new SourceGrid),
      raw(MakeTextView("rawFormat"))
{
    list->setObjectName("lstDataFormat");
    list->setFixedWidth(250);
    list->setItemDelegate(new TranslatedNames(list));
    auto* left = new QVBoxLayout;
    left->addWidget(list);
    left->addWidget(modeInCharacters);
    auto* tabs = new TabPages;
    tabs->addTab(preview, Tr("Column Format"));
    tabs->addTab(raw, Tr("Raw Format"));
    editor = MakeEditor(screens);
    editor->hide();
    auto* all = look::Borderless<QHBoxLayout>(this, 16);
    all->addLayout(left);
    all->addWidget(editor);
    all->addWidget(tabs, 1);
    setFocusProxy(list);
    // Runs when the user picks another row. Begin, Select and Delete block this signal while they
    // alter the list, so that a layout isn't loaded for a row that is current just in passing.
    connect(list, &QListWidget::currentRowChanged, this, [this] {
        Try([this] {
            chosen = LoadDataFormat(ChosenName());
            ShowLayout();
        });
    });
}

QWidget* FormatPage::MakeEditor(Screens& screens)
{
    const Fields fields{{"", "Columns", Ticks,
                         Fields{{"Column Name", "ColumnName", ReadOnly, Start{QString()}},
                                {"Size", "Size", Start{0}},
                                {"Precision", "Precision", Start{0}},
                                {"Required", "Required", Start{false}}}}};
    columns = new Panel(
        screens, fields,
        [this](Row line, const QString&) {
            // The checks stand before the assignment, so a refused line leaves chosen as it was. 0
            // and 999 are both accepted as Size, 0 and 9 as Precision.
            Refuse(line.Int("Size") < 0 || line.Int("Size") > 999 || line.Int("Precision") < 0 || line.Int("Precision") > 9,
                   "Size must be between 0 and 999, Precision between 0 and 9");
            // The line's position is the column's index. That holds because ShowLayout adds the
            // lines in the order of chosen.columns and is called again after a move or an
            // insertion.
            LayoutColumn& column = chosen.columns.at(size_t(line.In().IndexOf(line)));
            std::tie(column.Size, column.Precision, column.Required) = std::tuple(line.Int("Size"), line.Int("Precision"), line.Bit("Required"));
            ShowPreview();
        },
        Form::PanelWidth);
    columns->findChild<Form*>()->layout()->setContentsMargins(0, 0, 0, 0);

    auto* buttons = new QHBoxLayout;
    const auto add = [&](const QString& caption, const std::function<void()>& work) {
        QPushButton* button = look::Button(Tr(caption));
        // TakeOver comes first, so a size still being typed is in chosen before columns move or
        // are saved. If it is refused, Abort is thrown and the work doesn't run.
        connect(button, &QPushButton::clicked, this, [this, work] { Try([&] { columns->TakeOver(), work(); }); });
        buttons->addWidget(button);
        return button;
    };
    // A held button moves the column one place every half second. ShowLayout keeps the moved
    // column current, so the repeated steps carry the same column on.
    for (QPushButton* move : {add("&Up", [this] { MoveLayoutRow(-1); }), add("&Down", [this] { MoveLayoutRow(1); })}) {
        move->setAutoRepeat(true);
        move->setAutoRepeatDelay(500);
        move->setAutoRepeatInterval(500);
    }
    add("S&kip Field", [this] {
        const int at = CurrentColumn();
        chosen.InsertSkipField(size_t(at));
        ShowLayout(at);
    });
    add("Sa&ve", [this] { Save(); });
    add("De&lete", [this] { Delete(); });

    auto* made = new QWidget;
    auto* all = new QVBoxLayout(made);
    all->setContentsMargins(0, 0, 0, 0);
    all->addWidget(columns, 1);
    all->addLayout(buttons);
    // At least 440 wide, and wider when translated captions make the row of buttons longer.
    made->setFixedWidth(std::max(440, buttons->sizeHint().width()));
    return made;
}

void FormatPage::Begin(const QStringList& lines, const QStringList& names, const QString& wanted)
{
    firstLines = lines.mid(0, previewRows);
    raw->setPlainText(firstLines.join('\n'));
    // Without this, clearing and refilling the list would load layouts before the name is settled.
    // Select below does it once.
    const QSignalBlocker quiet(list);
    list->clear();
    list->addItems(names);
    QString name = wanted.isEmpty() ? ReadRegValue("DefaultDataFormat", "").toString() : wanted;
    // With no usable name, the layout whose width is nearest to the longest line wins. If that
    // line has 120 characters and the widths are 100, 118 and 150, the distances are 20, 2 and 30,
    // so the second is taken. On a tie the earlier name wins.
    if (!names.contains(name, Qt::CaseInsensitive) && !names.isEmpty()) {
        qsizetype longest = 0;
        for (const QString& line : firstLines) longest = std::max(longest, line.size());
        name = std::ranges::min(names, {}, [longest](const QString& one) { return std::abs(LoadDataFormat(one).Width() - longest); });
    }
    Select(name);
}

void FormatPage::Select(const QString& name)
{
    const QSignalBlocker quiet(list);
    // The match ignores case, as does the test in Begin. A name that isn't found gives a null
    // item, so that no row is current and ChosenName is empty.
    list->setCurrentItem(list->findItems(name, Qt::MatchFixedString).value(0));
    chosen = LoadDataFormat(ChosenName());
    ShowLayout();
}

void FormatPage::ToggleEditor() { editor->setVisible(editor->isHidden()); }
QString FormatPage::ChosenName() const { return list->currentItem() ? list->currentItem()->text() : QString(); }
bool FormatPage::HasModeInCharacters() const { return modeInCharacters->isChecked(); }

// May throw Abort when the value being typed is refused. The reference is to the page's own copy,
// which later edits and selections change.
const Layout& FormatPage::Chosen()
{
    columns->TakeOver();
    return chosen;
}

void FormatPage::ShowLayout(int currentColumn)
{
    columns->Fill([this](Row all) {
        // The translated column name is for reading only. The editor's callback writes back just
        // Size, Precision and Required, so the translation never gets into chosen.
        RecordSet& lines = all.Lines("Columns");
        for (const LayoutColumn& c : chosen.columns)
            lines.Post(lines.Add({{"ColumnName", Tr(c.ColumnName)}, {"Size", c.Size}, {"Precision", c.Precision}, {"Required", c.Required}}));
    });
    columns->findChild<GridCells*>()->GoTo(currentColumn);
    ShowPreview();
}

void FormatPage::ShowPreview() { preview->Show(chosen.Cut(firstLines), chosen); }
// A negative position from the grid counts as the first column, which keeps the conversions to
// size_t valid.
int FormatPage::CurrentColumn() const { return std::max(0, columns->findChild<GridCells*>()->Current()); }

void FormatPage::MoveLayoutRow(int by)
{
    const int from = CurrentColumn(), to = from + by;
    // The first column can't go up nor the last one down: from 0 by -1 gives -1, and nothing
    // happens.
    if (to < 0 || to >= std::ssize(chosen.columns)) return;
    std::swap(chosen.columns[size_t(from)], chosen.columns[size_t(to)]);
    ShowLayout(to);
}

void FormatPage::Save()
{
    const QString typed = ask->Text(ChosenName(), "Enter a name to save the data format", ChosenName()), name = typed.trimmed();
    if (typed.isNull()) return;
    SaveDataFormat(name, chosen);
    // Saving under a name that differs only in case from a listed one adds no second entry.
    if (list->findItems(name, Qt::MatchFixedString).isEmpty()) list->addItem(name);
    Select(name);
    WriteRegValue("DefaultDataFormat", name);
    ask->Say("Sucessfully saved the data format !!!");
}

void FormatPage::Delete()
{
    if (!ask->MayLose("Do you want to delete the data format " + ChosenName() + "?")) return;
    DeleteDataFormat(ChosenName());
    {
        // Deleting the current item makes the list choose a neighbour. Its signal is held back,
        // and Select then loads that neighbour once.
        const QSignalBlocker quiet(list);
        delete list->currentItem();
    }
    Select(ChosenName());
    // The neighbour becomes the default, so that the next Begin doesn't look for the deleted name.
    WriteRegValue("DefaultDataFormat", ChosenName());
    ask->Say("Sucessfully deleted the data format");
}

}
