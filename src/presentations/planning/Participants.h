#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Entity.h"

struct SavedPeople;

namespace planning {

// The members of a family who take part in a document: a life planner, a group presentation or a best combination. The document's main
// table has FamilyInternalNo; the table of members has MemberInternalNo and Relationship. Like a LineTable, declare it as a constant of the
// file, since its rules keep a reference to it.
struct Participants {
    QString table;
    const lines::LineTable* lines;
    QString loses;              // Ends the question before a member goes: "... will delete all the member related " + "policies."
    QStringList ownedSets{};    // Further sets whose rows belong to a member by their MemberInternalNo.
    std::function<void(Row member)> joined{};

    entity::Table Set() const;
    // Choosing a family brings its members and drops all others. These rules stand before those of the lines.
    std::vector<entity::Rule> Rules() const;
    Field Grid(const Fields& more = {}) const;
    // When a birth date or sex was put right, the lines of that person are priced anew; all lines, if that was before the document was opened.
    void FollowRecords(Row document, const SavedPeople& people) const;
    void Check(Row document) const;    // Everybody has a relationship, and one is the head.

    // These take any row of the document's module.
    Codes People(Row row) const;    // Names and keys, as LineTable::people wants them.
    Row Head(Row row) const;        // The head's row has his Age on the document's date.
};

// In a query: h is the head of his document, a Planner or a BestCombination. If the head's record was deleted, it is the first member who is left.
QString IsHead(const QString& document);

// Chooses the document's family; an unknown one can be created.
Field FamilyField();
// The document's number. Choosing that of a stored one opens it.
Field NumberField(const QString& table);

}
