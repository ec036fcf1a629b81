#pragma once
#include <QFileInfo>

// A file has the archive flag until a backup clears it, and again once it has changed. The file systems here have no such flag, so a backup
// notes the file's time and size in an extended attribute. Where that can't be written, the flag stays set.
namespace backup {

bool HasArchiveFlag(const QFileInfo& file);
// `stored` is the file as it was before the backup read it.
void ClearArchiveFlag(const QFileInfo& stored);

}
