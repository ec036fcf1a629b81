#pragma once
#include <QColor>
#include <QFont>
#include <QImage>
#include <functional>
class QWidget;

// Asks until the password fits. Cancel ends the step silently.
void AskForPassword(const std::function<bool(const QString& typed)>& fits, QWidget* parent);

// The system's own dialogs. All but the one for a file end the step silently when the user cancels.

// Names without a folder mean the user's documents, not wherever the program was started.
QString InDocuments(const QString& name);
// Asks for a file to read. Empty: none. `kinds` is a filter, such as "Text Files (*.txt);;All Files (*)".
QString AskForFileToRead(QWidget* parent, const QString& title, const QString& kinds, const QString& start = {});
// Asks where to write. A name without an ending gets that of the kind chosen, and one with the ending of `name` changes it with the kind.
QString AskForFile(QWidget* parent, const QString& name, const QString& kinds);
// With the program that the system has for it.
void OpenFile(const QString& file);
// Asks for a picture file and reads it.
QImage AskForPicture(QWidget* parent, const QString& filter = "All (*.png *.gif *.jpg *.jpeg *.bmp *.ico *.emf *.wmf)");
QFont AskForFont(QFont onPaper, QWidget* parent);
QColor AskForColour(const QColor& start, QWidget* parent);    // starts with white if that is none
