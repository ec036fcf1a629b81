#include "communication/ui/TrfmLICForm.h"
#include "clients/ui/DocumentView.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include <QDir>
#include <QPushButton>
#include <QTreeWidget>

namespace {
constexpr int fileRole = Qt::UserRole, keyRole = Qt::UserRole + 1;
}

TrfmLICForm::TrfmLICForm(QWidget* parent) : Dialog("LIC Forms", parent), tree(new QTreeWidget), view(new DocumentView)
{
    const QDir forms(DataFolder("Forms"));
    for (const QFileInfo& group : forms.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        auto* above = new QTreeWidgetItem(tree, {group.fileName()});
        for (const QFileInfo& file : QDir(group.filePath()).entryInfoList({"*.pdf"}, QDir::Files)) {
            const QString name = file.completeBaseName();    // With its number, by which agents know the insurer's forms.
            auto* form = new QTreeWidgetItem(above, {name});
            form->setData(0, fileRole, file.filePath());
            form->setData(0, keyRole, name.section(' ', 0, 0).toInt());
        }
    }
    tree->sortItems(0, Qt::AscendingOrder);
    tree->setHeaderHidden(true);
    tree->setFixedWidth(280);
    auto* row = new QHBoxLayout;
    row->addWidget(tree);
    row->addWidget(view, 1);
    content->addLayout(row, 1);
    AddNote(Tr("The forms are PDF files in a folder for each group, below %1").arg(forms.path()));
    QPushButton *print = AddButton("&Print", -1, true), *exportTo = AddButton("&Export...");
    AddButton("&Close", Rejected);

    const auto follow = [=, this] {
        const bool isChosen = !ChosenFile().isEmpty();
        exportTo->setEnabled(isChosen);
        view->Show(nullptr);
        if (isChosen)
            Try([this] {
                const Document form{.description = tree->currentItem()->text(0), .extension = "pdf", .content = Content()};
                view->Show(&form);
            });
        print->setEnabled(!view->IsEmpty());
    };
    connect(view, &DocumentView::Unlocked, print, [print] { print->setEnabled(true); });
    connect(tree, &QTreeWidget::currentItemChanged, this, follow);
    connect(print, &QPushButton::clicked, this, [this] { Try([this] { view->Print(this); }); });
    connect(exportTo, &QPushButton::clicked, this, [this] {
        const QString file = AskForFile(this, tree->currentItem()->text(0) + ".pdf", "PDF File (*.pdf);;All Files (*)");
        if (!file.isEmpty()) Try([&] { ReplaceFile(file, Content()); });
    });
    follow();
    resize(980, 640);
}

QString TrfmLICForm::ChosenFile() const { return tree->currentItem() ? tree->currentItem()->data(0, fileRole).toString() : QString(); }

QByteArray TrfmLICForm::Content() const
{
    QFile file(ChosenFile());
    Refuse(!file.open(QIODevice::ReadOnly), file.fileName() + " can't be read");
    return file.readAll();
}

void TrfmLICForm::ShowForm(int key, const QString& name)
{
    for (QTreeWidgetItemIterator form(tree); *form; ++form)
        if ((*form)->data(0, keyRole) == key) return tree->setCurrentItem(*form);
    ask->Say(QString("The form %1 is not there yet. Please save it as \"%2\" in a folder below %3")
                 .arg(name, QString::number(key) + ' ' + name + ".pdf", DataFolder("Forms")));
}
