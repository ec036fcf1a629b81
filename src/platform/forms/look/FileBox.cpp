/*
 * Joins a line edit and a button that opens a file dialog, and passes on what happens in both as
 * signals of its own.
 */
#include "platform/forms/look/FileBox.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>

FileBox::FileBox(Purpose purpose, const QString& kinds, const QString& start, QWidget* parent) : QWidget(parent), kinds(kinds), name(new QLineEdit)
{
    QPushButton* browse = look::Button(Tr("Browse") + "...");
    name->setMinimumWidth(400);
    auto* row = look::Borderless<QHBoxLayout>(this, 8);
    row->addWidget(name, 1);
    row->addWidget(browse);
    setFocusProxy(name);
    connect(name, &QLineEdit::textChanged, this, &FileBox::Changed);
    connect(name, &QLineEdit::editingFinished, this, &FileBox::Left);
    connect(browse, &QPushButton::clicked, this, [this, purpose, start] {
        // The dialog starts at the name in the box, read at the time of the click.
        const QString from = File().isEmpty() ? start : File();
        const QString chosen =
            purpose == ToRead ? AskForFileToRead(this, {}, this->kinds, from) : QFileDialog::getSaveFileName(this, {}, from, this->kinds);
        name->setFocus();
        // A cancelled dialog gives an empty name, and the box keeps what it had.
        if (chosen.isEmpty()) return;
        // This sets off Changed first, so whoever hears Chosen afterwards already gets the new
        // name from File().
        SetFile(chosen);
        emit Chosen();
    });
}

QString FileBox::File() const { return name->text().trimmed(); }
void FileBox::SetFile(const QString& file) { name->setText(file); }
