/*
 * Lets the user choose a file and a range of pages, writes them through print::Write and, if
 * wished, opens the first file that came of it. The writing runs inside Try, so a failure is told
 * to the user and the dialog stays open with what was typed. The dialog only refers to the pages
 * it was given, so they must outlive it. AskForFile and OpenFiles stand on their own and serve
 * other callers too.
 */
#include "platform/forms/ExportDialog.h"
#include "platform/forms/Look.h"
#include "platform/forms/Messages.h"
#include "platform/print/Write.h"
#include "platform/system/Tr.h"
#include <QCheckBox>
#include <QDesktopServices>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QUrl>

namespace {
const auto kinds = "Adobe Acrobat Document (*.pdf);;HTML Document (*.htm);;RTF Document (*.rtf);;Excel Document (*.xls);;GIF Image File (*.gif);;"
                   "JEPG Image File (*.jpg);;BMP File (*.bmp);;Enhanced Metafile (*.emf);;Windows Metafile (*.wmf)";
}

ExportDialog::ExportDialog(const print::Pages& pages, int current, QWidget* parent)
    : Dialog("Export To...", parent), pages(pages), current(current), all(new QRadioButton(Tr("&All"))), one(new QRadioButton(Tr("C&urrent"))),
      some(new QRadioButton(Tr("Pa&ges :"))), range(new QLineEdit), file(new QLineEdit), open(new QCheckBox(Tr("Open After Generate")))
{
    setObjectName("frmExportTo");
    file->setObjectName("edtExportTo");
    range->setObjectName("edtPages");
    auto *where = new QLabel(Tr("Export Where :")), *which = new QLabel(Tr("Page range")),
         *hint = new QLabel(Tr("Enter page numbers and/or page ranges seperated by commas. For example, 1,3,5-12"));
    where->setBuddy(file);
    hint->setFont(look::Font(12));
    hint->setForegroundRole(QPalette::PlaceholderText);
    which->setFont(look::Font(13, true));
    file->setMinimumWidth(340);
    QPushButton* choose = look::Button("...");
    auto* grid = new QGridLayout;
    grid->setHorizontalSpacing(8);
    grid->setVerticalSpacing(8);
    grid->addWidget(where, 0, 0);
    grid->addWidget(file, 0, 1);
    grid->addWidget(choose, 0, 2);
    grid->addWidget(which, 1, 0, 1, 3);
    grid->addWidget(all, 2, 0);
    grid->addWidget(one, 3, 0);
    grid->addWidget(some, 4, 0);
    grid->addWidget(range, 4, 1);
    grid->addWidget(hint, 5, 1, 1, 2);
    grid->addWidget(open, 6, 0, 1, 3);
    content->addLayout(grid);
    all->setChecked(true);
    open->setChecked(true);
    // "All" is checked before the signals are connected, so no toggle has set the state of this
    // field yet.
    range->setEnabled(false);
    connect(some, &QRadioButton::toggled, range, [this](bool on) {
        range->setEnabled(on);
        on ? range->setFocus() : range->clear();
    });
    // The name proposed is the window title of the parent, so the parent can't be null here.
    connect(choose, &QPushButton::clicked, this, [this, parent] {
        if (const QString chosen = AskForFile(this, parent->windowTitle(), kinds); !chosen.isEmpty()) file->setText(chosen);
    });
    connect(AddButton("&Generate", -1, true), &QPushButton::clicked, this, &ExportDialog::Generate);
    AddButton("&Cancel", Rejected);
}

void ExportDialog::Generate()
{
    const bool made = Try([this] {
        const BusyCursor busy;
        // The page numbers in a range count from 1, but current counts from 0: with current = 3
        // the range is "4".
        const QString wanted = one->isChecked() ? QString::number(current + 1) : some->isChecked() ? range->text() : QString();
        const QStringList files = print::Write(pages, file->text().trimmed(), wanted);
        // At most one file is opened, however many were written; mid also copes with an empty
        // list.
        if (open->isChecked()) OpenFiles(files.mid(0, 1));
    });
    if (made) accept();
}

QString AskForFile(QWidget* parent, const QString& name, const QString& kinds)
{
    QString kind;
    const QString file = QFileDialog::getSaveFileName(parent, Tr("Export To"), name, kinds, &kind);
    // An empty name means that the user cancelled, and it must stay empty: with an ending added it
    // would pass for a choice.
    const bool isWhole = file.isEmpty() || !QFileInfo(file).suffix().isEmpty();
    // Cuts the ending out of the filter chosen: "HTML Document (*.htm)" gives ".htm)" after the
    // star and ".htm" before the bracket, so "report" becomes "report.htm". Of several patterns in
    // a filter the first counts.
    return isWhole ? file : file + kind.section('*', 1).section(QRegularExpression("[ )]"), 0, 0);
}

void OpenFiles(const QStringList& files)
{
    for (const QString& file : files) QDesktopServices::openUrl(QUrl::fromLocalFile(file));
}
