#pragma once
#include <QByteArray>
#include <QStringList>

// What the program carries with it: Resource("schema/tables.tsv"). A missing one is a mistake of the build and ends the program.
QByteArray Resource(const QString& name);
QStringList ResourceLines(const QString& name);
// The files of a folder: ResourceNames("data") gives "Advance.tsv" and so on.
QStringList ResourceNames(const QString& folder);
