#pragma once
#include "platform/entity/Entity.h"

// Chooses a member for a policy or a proposal: holder, proposer or joint life. Asks for a birth date that is missing and offers to make
// a client of who is none; `clientsOnly` takes nobody else. A name that nobody has yet gets a record after the question.
entity::Pick Person(const QString& question, bool clientsOnly = false);

// The printed name is begun by the name and follows the salutation: "Smt. Sunita Patil".
entity::Rule PrintedName(const QString& set);
