#pragma once
#include "lines/AnotherAge.h"
#include "lines/LineTable.h"
#include "platform/entity/EntityModule.h"
#include <set>

// For documents that are priced for people. Their records can be changed while the document is open.

// Birth date and sex of a person. Empty for 0, which is nobody.
QString LifeOf(int person);
QString LivesOf(std::set<int> people);
// Those of its holder, joint holder and proposer, and of the further lives in these lines. While they are the same, so is the price.
QString LivesOf(Row document, const QString& linesOfLives);
// The record of one of them was put right just now, while the document names the same people. Its rules note them in "Lives".
bool IsLifePutRight(Row document);
// Whose records were saved while such a document is open. Other desks don't tell: then it may have been anybody, and a new document takes over anew
// what follows from them all. A stored one goes by "Lives", since it may tell its people otherwise than their records do now.
struct SavedPeople {
    QVariantList keys{};
    bool isAnybody = false;
    bool arePutRight = false;      // One of the document's people has another birth date or sex than it was priced for.
    lines::BirthDates former{};    // By which the document was priced until now.
    bool contains(const QVariant& person) const { return isAnybody || keys.contains(person); }
};
// Told when a stored document is opened, and one of its people was put right since its last save.
inline constexpr auto putRightSinceSaved = "The record of a person named here was put right after this was saved, and what goes by it has followed. "
                                           "Please check ages and amounts, and save again.";
// The module of such a document, which `follow` gets when people were saved. What follows from a save at another desk the user may not have seen, so
// the next save asks him to check it. One that keeps in "PricedFor" whom it was saved for also follows when it is opened after a correction.
std::unique_ptr<EntityModule> ListeningModule(Database& db, const Entity& entity, void (*follow)(Row document, const SavedPeople& people));
// The same for one that also asks what was changed in them.
using FollowChanges = std::function<void(Row document, const SavedPeople& people, const Changes& changes)>;
std::unique_ptr<EntityModule> ListeningModule(Database& db, const Entity& entity, const FollowChanges& follow);

// The record of one of these people was put right since this document was saved, which notes in "PricedFor" whom it was priced for.
bool IsPutRightSinceSaved(Row stored, const std::vector<lines::PlanLine>& lines);
// Those by which it was priced, as far as they are known.
lines::BirthDates BirthDatesWhenSaved(Row stored, const std::vector<lines::PlanLine>& lines);
// The lines of a stored document as its dialog shows them: the record of one of their people may have been put right since.
std::vector<lines::PlanLine> LinesAsShown(const Entity& entity, const lines::LineTable& table, int document);
