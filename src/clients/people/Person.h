#pragma once
#include "core/People.h"
#include "platform/entity/Entity.h"

// Chooses a member for a policy or a proposal: holder, proposer or joint life. Asks for a birth date that is missing and offers to make
// a client of who is none; `clientsOnly` takes nobody else. A name that nobody has yet gets a record after the question.
entity::Pick Person(const QString& question, bool clientsOnly = false);

// How a field starts that chooses a member or a family in a form of its own.
inline const entity::Start nobody{QVariant(QMetaType::fromType<int>())};
// The printed name follows the name, until the user has typed another one, and the salutation: "Smt. Sunita Patil".
entity::Rule PrintedName(const QString& set);

// Nominees and appointees are kept by name. These serve their fields.
inline const entity::Names clientNames{"select Name from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo order by Name"},
    nomineeRelations{"select distinct RelationWithNominee from PolicyProposal where RelationWithNominee <> '' order by RelationWithNominee"};
// Whom a name means in a document on this life: somebody of his own family before a namesake elsewhere. Without a key there is nobody of that name.
struct MemberFound {
    int key = 0;
    bool isCertain = false;    // He is the only one of that name in the family.
};
MemberFound MemberNamed(const QString& name, int life);
// Opens the member who bears the name in this column, or a new one.
entity::Press OpenMemberNamed(const char* column);
bool NeedsAppointee(Row row);    // The nominee is a minor.
