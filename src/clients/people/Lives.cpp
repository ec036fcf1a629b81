#include "clients/people/Lives.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "platform/entity/AskedBefore.h"
#include "platform/system/Ask.h"

QString LifeOf(int person) { return person ? GetBirthDateForAges(person).toString(Qt::ISODate) + GetMemberSex(person) : QString(); }

QString LivesOf(std::set<int> people)
{
    people.erase(0);    // Nobody is no question to the server.
    QStringList lives;
    for (const int person : people) lives << LifeOf(person);
    return lives.join(' ');
}

QString LivesOf(Row document, const QString& linesOfLives)
{
    std::set<int> people{document.Int("HolderInternalNo"), document.Int("JointHolderInternalNo"), document.Int("ProposerInternalNo")};
    for (const Row& life : document.Lines(linesOfLives).Rows()) people.insert(life.Int("HolderInternalNo"));
    return LivesOf(people);
}

bool IsLifePutRight(Row document)
{
    const bool hasNewProposer = document.Woke("ProposerInternalNo") && entity::IsTyped(document, "ProposerInternalNo");    // else he follows
    return document.Woke("Lives") && !document.Woke("HolderInternalNo") && !document.Woke("JointHolderInternalNo") && !hasNewProposer;
}

namespace {
class Listening : public EntityModule {
public:
    Listening(Database& db, const Entity& entity, const FollowChanges& follow) : EntityModule(db, entity), follow(follow)
    {
        connect(this, &EntityModule::Shown, this, [this] { isCorrectedByOthers = false; });
        this->entity.check = [this, check = entity.check](Row row) {
            if (check) check(row);
            if (KeepsLives()) row["PricedFor"] = Lives();
        };
        db.OnSave(this, [this](const Changes& changes) {
            const QVariantList people = changes.keys.value("Member") + changes.keys.value("ProspectiveClient");
            const bool isByOthers = changes.keys.isEmpty() && changes.Touch("select * from Member join Client");
            const Row row = Set().Current();
            if (!row || (people.isEmpty() && !isByOthers)) return;
            const QStringList before = Content();
            this->follow(row, {people, isByOthers && IsNew()}, changes);
            isCorrectedByOthers |= isByOthers && Content() != before;
        });
    }

    void FormShowRecord(const QVariant& record) override
    {
        EntityModule::FormShowRecord(record);
        const QString savedFor = KeepsLives() ? Set().Current().Text("PricedFor") : QString();
        if (savedFor.isEmpty() || savedFor == Lives()) return;
        const QStringList before = Content();
        follow(Set().Current(), {.arePutRight = true}, {});
        if (Content() != before) ask->Say(putRightSinceSaved);
    }

    void FormSave() override
    {
        Refuse(std::exchange(isCorrectedByOthers, false),
               "Another user has put right the record of a person named here. Please check ages and amounts, and save again.");
        EntityModule::FormSave();
    }

private:
    bool KeepsLives() const { return Set().ColumnIndex("PricedFor") >= 0; }
    QString Lives() const
    {
        std::set<int> people;
        for (const entity::Table& table : entity.tables)
            for (const char* life : {"HolderInternalNo", "JointHolderInternalNo", "ProposerInternalNo"})
                if (RecordSet& set = Set(table.as.isEmpty() ? table.name : table.as); set.ColumnIndex(life) >= 0)
                    for (const Row& row : set.Rows()) people.insert(row.Int(life));
        return LivesOf(people);
    }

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

    const FollowChanges follow;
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

bool IsPutRightSinceSaved(Row stored, const std::vector<lines::PlanLine>& lines)
{
    const QString pricedFor =
        stored.In().ColumnIndex("PricedFor") < 0 ? QString() : stored.Text("PricedFor");    // A book may be older than the column.
    if (pricedFor.isEmpty()) return false;
    std::set<int> people;
    for (const lines::PlanLine& line : lines) {
        people.insert({line.HolderInternalNo, line.JointHolderInternalNo, line.ProposerInternalNo});
        for (const plans::THolderDetail& life : line.Members) people.insert(life.HolderInternalNo);
    }
    return pricedFor != LivesOf(people);
}

std::vector<lines::PlanLine> LinesAsShown(const Entity& entity, const lines::LineTable& table, int document)
{
    std::vector<lines::PlanLine> shown = table.Load(document);
    const QString main = entity.MainTable()->name;
    RecordSet stored(Db(), "select * from " + main + " where " + main + "InternalNo = :key");
    stored.Open({{"key", document}});
    if (!stored.Count() || !IsPutRightSinceSaved(stored.At(0), shown)) return shown;
    const std::unique_ptr<EntityModule> dialog = MakeModule(Db(), entity);
    AskedBefore::Answers none;
    const AskedBefore silent(none, true);    // The dialog tells it once it is opened.
    dialog->FormShowRecord(document);
    const std::vector<Row> rows = dialog->Set(table.name).Rows();
    for (size_t i = 0; i < shown.size(); ++i) {
        const Money stored = std::exchange(shown[i], table.Read(rows.at(i))).Premium;
        Refuse(stored != 0 && shown[i].Premium == 0, putRightSinceSaved);    // The plan may be closed to this age.
    }
    return shown;
}
