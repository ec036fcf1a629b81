#pragma once
#include "import/WorkBook.h"
#include "import/sources/OtherProgram.h"

// An import is analysed first, which changes nothing, and saved after the user has looked at the result. Both show their progress and can be
// cancelled.
namespace importing {

struct FileOptions {
    bool developmentOfficer = false, modeInCharacters = false;
    std::set<int> excludedStatuses{};    // The insurer's codes: 21 is in force.
    QDate commencedAfter{};
    QDate savedOn{};    // The day of the file, which can't know what was entered later. None: it is of today.
    bool operator==(const FileOptions&) const = default;
};

// A row that can't be used goes into the book's errors, and the others go on.
WorkBook Analyse(const QStringList& lines, const Layout& layout, const FileOptions& options = {});
WorkBook Analyse(const OtherBook& other);

// What the analysis rests on has changed since, so the source must be analysed anew.
struct Outdated : DatabaseError {
    using DatabaseError::DatabaseError;
};

// Writes the safety archive and then all or nothing. It asks before it moves a first unpaid premium back over a deposit. Throws a
// DatabaseError or Abort. False: nothing that is ticked is new.
bool SaveImport(const WorkBook& book);

}
