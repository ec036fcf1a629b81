/*
 * Lets the user choose the kind of source and its file, reads it and previews it with a count of
 * policies. A change of kind or name goes through Forget, which empties the view and emits
 * Changed. Read then loads either text lines or another program's database, and skips the work if
 * kind, file and time of change are those of the last successful reading. What it loaded stays in
 * lines or other; Forget doesn't clear these, so Read must succeed before they are used.
 */
#include "import/ui/SourcePage.h"
#include "import/sources/MdbFile.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/FileBox.h"
#include "platform/forms/look/Look.h"
#include "platform/system/TextFile.h"
#include "platform/system/Tr.h"
#include <QButtonGroup>
#include <QCheckBox>
#include <QFileInfo>
#include <QLabel>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QStackedWidget>

namespace importing {

SourcePage::SourcePage()
    : kinds(new QButtonGroup(this)), salarySavings(new QCheckBox(Tr("My This file contains SSS Data"))),
      developmentOfficer(new QCheckBox(Tr("I am a Development Officer"))), file(new FileBox(FileBox::ToRead, {})), views(new QStackedWidget),
      text(MakeTextView("fileText")), grid(new SourceGrid), total(new QLabel)
{
    auto *choices = new QHBoxLayout, *ticks = new QHBoxLayout;
    // The kind is the button's id, which checkedId gives back wherever the page needs to know the
    // choice.
    for (const auto& [kind, caption] : {std::pair{DataFile, "&LIC Provided Data"}, {Portal, "LIC P&ortal"}, {Magic, "&Magic"}, {Bix, "&Bix"}}) {
        kinds->addButton(new QRadioButton(Tr(caption)), kind);
        choices->addWidget(kinds->button(kind));
    }
    for (QCheckBox* tick : {salarySavings, developmentOfficer}) ticks->addWidget(tick);
    auto* all = look::Borderless<QVBoxLayout>(this, 12);
    for (QHBoxLayout* row : {choices, ticks}) {
        row->setSpacing(24);
        row->addStretch();
        all->addLayout(row);
    }
    auto* name = new QHBoxLayout;
    auto* caption = new QLabel(Tr("File Name :"));
    caption->setForegroundRole(QPalette::PlaceholderText);
    name->addWidget(caption);
    name->addWidget(file, 1);
    all->addLayout(name);
    views->addWidget(text);
    views->addWidget(grid);
    all->addWidget(views, 1);
    all->addWidget(total);
    file->setObjectName("edtFileName");
    setFocusProxy(file);

    // idClicked comes from the user's clicks, not from setChecked, which is why ChooseDataFile
    // calls FollowKind itself. A click on Portal only emits the signal and leaves file and preview
    // untouched.
    connect(kinds, &QButtonGroup::idClicked, this, [this](int kind) { kind == Portal ? emit PortalChosen() : FollowKind(); });
    connect(file, &FileBox::Changed, this, &SourcePage::Forget);
    connect(file, &FileBox::Chosen, this, [this] { Try([this] { Read(); }); });
    // Leaving the field reads ahead for the preview, but only a data file that exists. The other
    // kinds may ask for a password, which would be a surprise here.
    connect(file, &FileBox::Left, this, [this] {
        if (!IsDataFile() || !QFileInfo(File()).isFile()) return;
        try {
            Read();
        } catch (const DatabaseError&) {    // The button Next says what is wrong.
        }
    });
    // Sets the first kind and its file filter, with no file chosen yet.
    ChooseDataFile({});
}

bool SourcePage::IsDataFile() const { return kinds->checkedId() == DataFile; }
bool SourcePage::IsSalarySavings() const { return salarySavings->isChecked(); }
bool SourcePage::IsDevelopmentOfficer() const { return developmentOfficer->isChecked(); }
QString SourcePage::File() const { return file->File(); }
// The date of the file's last change; invalid if there is no such file.
QDate SourcePage::SavedOn() const { return QFileInfo(File()).lastModified().date(); }

void SourcePage::ChooseDataFile(const QString& name)
{
    kinds->button(DataFile)->setChecked(true);
    file->SetFile(name);
    FollowKind();
}

void SourcePage::FollowKind()
{
    for (QCheckBox* tick : {salarySavings, developmentOfficer}) tick->setEnabled(IsDataFile());
    // Portal doesn't get here, since its click only emits a signal, so what isn't a data file or
    // Magic is Bix.
    file->kinds = IsDataFile() ? "Agency Annual Policy Data (*.fil *.txt);;Agency SSS Policy Data (*.sss);;D O Policy Data (*.do);;All Files (*)"
                               : QString(kinds->checkedId() == Magic ? "Magic" : "Bix") + " Software Data (*.mdb);;All Files (*)";
    Forget();
}

void SourcePage::Forget()
{
    // With an empty edition the next Read loads the file again, even if the same name comes back.
    edition.clear();
    text->clear();
    total->clear();
    views->setCurrentWidget(text);
    emit Changed();
}

void SourcePage::Read()
{
    // The time counts to the millisecond, so a file saved again under the same name is read anew.
    const QString now = QString::number(kinds->checkedId()) + File() + QFileInfo(File()).lastModified().toString(Qt::ISODateWithMs);
    if (now == edition) return;
    if (IsDataFile()) {
        // Files of a known wrong kind are refused by their extension before anything is read as
        // text.
        if (File().endsWith(".mdb", Qt::CaseInsensitive)) throw DatabaseError{"This is the database of another program. Please choose Magic or Bix"};
        if (QFileInfo(File()).suffix().startsWith("xls", Qt::CaseInsensitive))
            throw DatabaseError{"An Excel list can't be imported. Please choose the data file that LIC gave you"};
        // All lines are kept for the import; the view gets just the first 200.
        lines = ReadTextLines(File());
        text->setPlainText(lines.mid(0, previewRows).join('\n'));
    } else {
        const MdbFile database(File());
        // The password has to be settled before the tables are read below.
        if (database.HasPassword()) AskForPassword([&](const QString& typed) { return database.IsPassword(typed); }, this);
        other = ReadOtherProgram(kinds->checkedId() == Magic ? OtherProgram::Magic : OtherProgram::Bix, database);
        grid->Show(other.policies, OtherProgramLayout());
        views->setCurrentWidget(grid);
    }
    // Empty lines aren't policies: 500 lines with 3 empty ones give 497. A line of spaces still
    // counts.
    const auto count = IsDataFile() ? lines.size() - lines.count(QString()) : std::ssize(other.policies.rows);
    total->setText(Tr("Total Policies :") + ' ' + QString::number(count));
    // Set last, so that a reading that threw on the way isn't taken as done and the next call
    // tries again.
    edition = now;
}

}
