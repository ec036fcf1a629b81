#pragma once
#include "platform/entity/EntityModule.h"

// For documents that are priced for people. Their records can be changed while the document is open.

// Birth date and sex of a person. Empty for 0, which is nobody.
QString LifeOf(int person);
// Those of its holder, joint holder and proposer, and of the further lives in these lines. While they are the same, so is the price.
QString LivesOf(Row document, const QString& linesOfLives);
// The record of one of them was put right just now, while the document names the same people. Its rules note them in "Lives".
bool IsLifePutRight(Row document);
// The module of such a document. `follow` gets the open document and the keys of those whose records were saved.
std::unique_ptr<EntityModule> ListeningModule(Database& db, const Entity& entity, void (*follow)(Row document, const QVariantList& people));
// The same for one that also asks what was changed in them.
using FollowChanges = std::function<void(Row document, const QVariantList& people, const Changes& changes)>;
std::unique_ptr<EntityModule> ListeningModule(Database& db, const Entity& entity, const FollowChanges& follow);
