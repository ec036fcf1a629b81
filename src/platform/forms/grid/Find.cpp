/*
 * Asks for a text and looks it up in a grid, keeping the text and the way of matching for the next
 * search. First shows the dialog and searches from the top; Next goes on from the current line, or
 * turns to First while no text is kept. Both end in Look, which leaves the search to Grid::Find
 * and tells the user of a miss.
 */
#include "platform/forms/grid/Find.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/grid/Grid.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"
#include <QCheckBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

void Find::First()
{
    Dialog dialog("Find", &grid);
    dialog.setObjectName("frmFind");
    auto* typed = new QLineEdit(text);
    typed->setObjectName("sleFind");
    typed->setMinimumWidth(280);
    typed->selectAll();
    auto* inside = new QCheckBox(Tr("Find anywhere"));
    inside->setObjectName("chbFindAnywhere");
    inside->setChecked(true);
    auto* caption = new QLabel(Tr("Find :"));
    caption->setBuddy(typed);
    auto* fields = new QGridLayout;
    fields->setVerticalSpacing(12);
    fields->addWidget(caption, 0, 0);
    fields->addWidget(typed, 0, 1);
    fields->addWidget(inside, 1, 1);
    dialog.content->addLayout(fields);
    dialog.AddButton("Find", QDialog::Accepted, true);
    dialog.AddButton("Cancel", QDialog::Rejected);
    // Cancelling or an empty text leaves the kept search as it was, so Next still repeats the
    // former one.
    if (dialog.exec() != QDialog::Accepted || typed->text().isEmpty()) return;
    text = typed->text();
    anywhere = inside->isChecked();
    Look(false);
}

void Find::Next() { text.isEmpty() ? First() : Look(true); }

void Find::Look(bool next)
{
    if (!grid.Find(text, anywhere, next)) ask->Say(Tr(next ? "No more record found" : "No matching record found"));
}
