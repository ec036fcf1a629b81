#pragma once
#include "core/Namesakes.h"
#include "core/People.h"
#include "platform/entity/Entity.h"

// Chooses a member for a policy or a proposal: holder, proposer or joint life. Asks for a birth date that is missing and offers to make
// a client of who is none; `clientsOnly` takes nobody else. A name that nobody has yet gets a record after the question.
entity::Pick Person(const QString& question, bool clientsOnly = false);

// How a field starts that chooses a member or a family in a form of its own.
inline const entity::Start nobody{QVariant(QMetaType::fromType<int>())};
// The printed name follows the name, until the user has typed another one, and the salutation: "Smt. Sunita Patil".
entity::Rule PrintedName(const QString& set);

// The kinds of documents that are deleted with these people, in the user's language; and the question before that.
QStringList DocumentsOf(Database& db, const QVariantList& members);
QString LostWithMember(Database& db, const QVariant& member, const QString& kind);

// These serve the fields of nominees and appointees.
inline const entity::Names clientNames{"select Name from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo order by Name"},
    nomineeRelations{"select distinct RelationWithNominee from PolicyProposal where RelationWithNominee <> '' order by RelationWithNominee"};
// Opens the member who bears the name in this column, or a new one.
entity::Press OpenMemberNamed(const char* column);
bool NeedsAppointee(Row row);    // The nominee is a minor.
