#pragma once
#include <QVariant>

// The user's and the machine's settings, in one file for all programs: ~/.config/Korvell/Trivenska.conf. "MobileSetting/Sender" lies
// in a group. Reading a missing one stores its start value; what comes back is of the start value's type.
QVariant ReadRegValue(const QString& name, const QVariant& start);
QVariant PeekRegValue(const QString& name, const QVariant& start);    // The same, but a missing one stays missing.
void WriteRegValue(const QString& name, const QVariant& value);

// Where the programs keep their files: ~/.local/share/Korvell/Trivenska, or a folder in it. Made when missing.
QString DataFolder(const QString& inner = {});
// Documents in there, unless an office chose a folder that its desks share.
QString GetDocumentsFolder();

// An INI file; a name without a folder ("Trivenska.ini") lies in the data folder. Reading from a missing section stores the start value.
QString ReadIniString(const QString& file, const QString& section, const QString& key, const QString& start = {});
void WriteIniString(const QString& file, const QString& section, const QString& key, const QString& value);

// The connection file names an office's server; empty while none was chosen.
QString GetConnectionFileName();
// A value of its section General; the start value while there is no such file.
QString ConnectionValue(const QString& key, const QString& start = {});
// Kept in the connection file, or in Trivenska.ini while there is none.
bool IsShowPresentationOnSave();
void SetShowPresentationOnSave(bool on);
