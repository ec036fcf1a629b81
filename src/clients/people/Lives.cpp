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

namespace {
class Listening : public EntityModule {
public:
    Listening(Database& db, const Entity& entity, const FollowChanges& follow) : EntityModule(db, entity)
    {
        connect(this, &EntityModule::Shown, this, [this] { isCorrectedByOthers = false; });
        db.OnSave(this, [this, follow](const Changes& changes) {
            const QVariantList people = changes.keys.value("Member") + changes.keys.value("ProspectiveClient");
            const bool isByOthers = changes.keys.isEmpty() && changes.Touch("select * from Member join Client");
            const Row row = Set().Current();
            if (!row || (people.isEmpty() && !isByOthers)) return;
            const QStringList before = Content();
            follow(row, {people, isByOthers && IsNew()}, changes);
            isCorrectedByOthers |= isByOthers && Content() != before;
        });
    }

    void FormSave() override
    {
        Refuse(std::exchange(isCorrectedByOthers, false),
               "Another user has put right the record of a person named here. Please check ages and amounts, and save again.");
        EntityModule::FormSave();
    }

private:
    // All that would be stored, but for the keys of its lines.
    QStringList Content() const
    {
        QStringList content;
        for (const entity::Table& table : entity.tables) {
            RecordSet& set = Set(table.as.isEmpty() ? table.name : table.as);
            for (const Row& row : set.Rows())
                for (int i = 0; i < set.columnCount(); ++i)
                    if (const ColumnInfo* column = set.Stored(i); column && !column->key) content << Bound(row.Value(column->name), false).toString();
        }
        return content;
    }

    bool isCorrectedByOthers = false;    // The user may not have seen it.
};
}

std::unique_ptr<EntityModule> ListeningModule(Database& db, const Entity& entity, void (*follow)(Row document, const SavedPeople& people))
{
    return ListeningModule(db, entity, [follow](Row document, const SavedPeople& people, const Changes&) { follow(document, people); });
}

std::unique_ptr<EntityModule> ListeningModule(Database& db, const Entity& entity, const FollowChanges& follow)
{
    return std::make_unique<Listening>(db, entity, follow);
}
