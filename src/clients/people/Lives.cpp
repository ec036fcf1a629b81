#include "clients/people/Lives.h"
#include "core/LookUps.h"
#include "core/People.h"
#include <set>

QString LifeOf(int person) { return person ? GetBirthDateForAges(person).toString(Qt::ISODate) + GetMemberSex(person) : QString(); }

QString LivesOf(Row document, const QString& linesOfLives)
{
    std::set<int> people{document.Int("HolderInternalNo"), document.Int("JointHolderInternalNo"), document.Int("ProposerInternalNo")};
    for (const Row& life : document.Lines(linesOfLives).Rows()) people.insert(life.Int("HolderInternalNo"));
    people.erase(0);    // Nobody is no question to the server.
    QStringList lives;
    for (const int person : people) lives << LifeOf(person);
    return lives.join(' ');
}

bool IsLifePutRight(Row document)
{
    const bool hasNewProposer = document.Woke("ProposerInternalNo") && entity::IsTyped(document, "ProposerInternalNo");    // else he follows
    return document.Woke("Lives") && !document.Woke("HolderInternalNo") && !document.Woke("JointHolderInternalNo") && !hasNewProposer;
}

std::unique_ptr<EntityModule> ListeningModule(Database& db, const Entity& entity, void (*follow)(Row document, const QVariantList& people))
{
    return ListeningModule(db, entity, [follow](Row document, const QVariantList& people, const Changes&) { follow(document, people); });
}

std::unique_ptr<EntityModule> ListeningModule(Database& db, const Entity& entity, const FollowChanges& follow)
{
    auto module = std::make_unique<EntityModule>(db, entity);
    db.OnSave(module.get(), [&document = module->Set(), follow](const Changes& changes) {
        const QVariantList people = changes.keys.value("Member") + changes.keys.value("ProspectiveClient");
        if (const Row row = document.Current(); row && !people.isEmpty()) follow(row, people, changes);
    });
    return module;
}
