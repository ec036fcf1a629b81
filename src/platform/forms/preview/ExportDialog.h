#pragma once
#include "platform/entity/Screens.h"
#include "platform/print/Pages.h"

// Asks where to, and writes a report or some of its pages to a file of one of nine kinds. `current`: the page in sight.
void ExportReport(const print::Pages& pages, int current, Screens& screens);
// The same, and the files go out as an e-mail. The address book has names with their addresses.
void EmailReport(const print::Pages& pages, int current, Screens& screens, const Codes& addressBook);

// Names without a folder mean the user's documents, not wherever the program was started.
QString InDocuments(const QString& name);
// Asks where to write; a name without an ending gets that of the kind chosen.
QString AskForFile(QWidget* parent, const QString& name, const QString& kinds);
// With the program that the system has for it.
void OpenFile(const QString& file);
// Asks for a picture file and reads it. Ends the step silently when the user cancels.
QImage AskForPicture(QWidget* parent, const QString& filter = "All (*.png *.gif *.jpg *.jpeg *.bmp *.ico *.emf *.wmf)");
QFont AskForFont(QFont onPaper, QWidget* parent);    // This does, too.
