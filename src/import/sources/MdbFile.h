#pragma once
#include "import/sources/SourceRows.h"

namespace importing {

// A database of the kind that other agency programs keep, an .mdb file. It is read with the programs of the package mdbtools.
class MdbFile {
public:
    explicit MdbFile(const QString& file);    // Throws a DatabaseError for any other file.

    // The tools read a file whatever its password, so whoever opens one must ask for it.
    bool HasPassword() const { return !password.isEmpty(); }
    bool IsPassword(const QString& typed) const { return typed == password; }

    // Dates come as 31/12/2020. Throws a DatabaseError if the table is missing or gives fewer rows than it has.
    SourceRows Read(const QString& table) const;

    // Hides or shows the part of the first page that is stored scrambled.
    static void ToggleHeaderMask(QByteArray& page);

private:
    QString Output(const QString& tool, const QStringList& options, const QString& table) const;
    QString file, password;
};

}
