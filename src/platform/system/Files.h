#pragma once
#include <QString>
#include <functional>

// All bytes of a file; none if it can't be read.
QByteArray FileContent(const QString& name);

// Writes a file anew, or not at all: `write` gets a temporary name in the same folder and checks what it wrote; only then the file
// takes its own name. When `write` throws, what stood there before stays.
void ReplaceFile(const QString& name, const std::function<void(const QString& temporary)>& write);
void ReplaceFile(const QString& name, const QByteArray& content);

// Asks before an export takes the place of files that are there, and ends the step silently on No. Of `agreed` the user knows already: he has
// chosen it in a dialog that asks about it, or the program has made it.
void AskToReplace(const QStringList& files, const QString& agreed = {});

// Makes a new, empty file that takes no other's place: beside a scan-7.jpg that is there it becomes scan-7-2.jpg. Returns its name.
QString MakeFreeFile(const QString& name);

// What to say after a failed write: that the disk with this file is full, or else `otherwise`.
QString WhyNotWritten(const QString& file, const QString& otherwise);

// Keeps a file or folder from being taken for one that a killed program has left: the lock goes with its program, however that ends.
class Hold {
public:
    Hold() = default;
    Hold(const Hold&) = delete;
    ~Hold() { Release(); }
    bool Take(const QString& name);    // False: a living program holds it.
    void Release();

private:
    int handle = -1;
};

// A folder of this run, readable by its user only, and a new, empty file with this extension in it. All vanish when the program ends.
QString TempFolder();
QString CreateTempFile(const QString& extension);
// Removes the folders of runs that were killed, which may hold whole databases. Every program begins with it.
void RemoveLeftFolders();

// A typed text as a file's name, without folder and extension. Throws when nothing is left of it.
QString MakeSafeFileName(const QString& text);
// The full name of a stored name or an archive entry; empty when it leads out of the folder.
QString FileInFolder(const QString& folder, const QString& name);
