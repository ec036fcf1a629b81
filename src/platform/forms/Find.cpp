/*
 * Asks for a text and looks for it in the grid. First shows the dialog and starts a new search;
 * Next goes on with the text and the choice kept from the last one. Both end in Look, which says
 * so when nothing is found.
 */
#include "platform/forms/Find.h"
#include "platform/forms/Grid.h"
#include "platform/forms/Look.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"
#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

void Find::First()
{
    QDialog dialog(&grid);
    dialog.setObjectName("frmFind");
    dialog.setWindowTitle(Tr("Find"));
    auto* typed = new QLineEdit(text);
    typed->setObjectName("sleFind");
    typed->setMinimumWidth(280);
    typed->selectAll();
    auto* inside = new QCheckBox(Tr("Find anywhere"));
    inside->setObjectName("chbFindAnywhere");
    // Checked at each opening, whatever the last search used; the text, however, is offered again.
    inside->setChecked(true);
    auto* caption = new QLabel(Tr("Find :"));
    caption->setBuddy(typed);
    auto *find = look::Button(Tr("Find"), {}, look::Main), *cancel = look::Button(Tr("Cancel"));
    find->setDefault(true);
    QObject::connect(find, &QPushButton::clicked, &dialog, &QDialog::accept);
    QObject::connect(cancel, &QPushButton::clicked, &dialog, &QDialog::reject);

    auto* all = new QGridLayout(&dialog);
    all->setContentsMargins(24, 24, 24, 16);
    all->setVerticalSpacing(12);
    all->addWidget(caption, 0, 0);
    all->addWidget(typed, 0, 1);
    all->addWidget(inside, 1, 1);
    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(find);
    buttons->addWidget(cancel);
    all->addLayout(buttons, 2, 0, 1, 2);
    // Leaving here keeps the former text and choice, so that Next can still go on with them after
    // a cancelled dialog.
    if (dialog.exec() != QDialog::Accepted || typed->text().isEmpty()) return;
    text = typed->text();
    anywhere = inside->isChecked();
    Look(false);
}

// Without a text there is nothing to go on with, so the dialog comes first.
void Find::Next() { text.isEmpty() ? First() : Look(true); }

void Find::Look(bool next)
{
    if (!grid.Find(text, anywhere, next)) ask->Say(Tr(next ? "No more record found" : "No matching record found"));
}
