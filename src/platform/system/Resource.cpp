/*
 * Reads files built into the program by their ":/" paths, calling LoadResources before each
 * lookup.
 */
#include "platform/system/Resource.h"
#include <QDir>
#include <QFile>

void LoadResources();

QByteArray Resource(const QString& name)
{
    LoadResources();
    QFile file(":/" + name);
    if (!file.open(QIODevice::ReadOnly)) qFatal("The program was built without %s", qPrintable(name));
    return file.readAll();
}

// Empty lines are dropped, so an index here need not be the line number.
QStringList ResourceLines(const QString& name) { return QString::fromUtf8(Resource(name)).split('\n', Qt::SkipEmptyParts); }

QStringList ResourceNames(const QString& folder)
{
    LoadResources();
    return QDir(":/" + folder).entryList(QDir::Files, QDir::Name);
}
