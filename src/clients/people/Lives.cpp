#include "clients/people/Lives.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "platform/entity/AskedBefore.h"
#include "platform/system/Ask.h"

QString LifeOf(int person) { return person ? GetBirthDateForAges(person).toString(Qt::ISODate) + GetMemberSex(person) : QString(); }

static QDate BornIn(const QString& life) { return QDate::fromString(life.left(10), Qt::ISODate); }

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
// That a record was put right is an entry like those of the user, in the column PutRight of the document. So when a slip in a birth date is put
// right, the document goes back to before it, and keeps no trace of what it had to do at the wrong age.
class Listening : public EntityModule {
public:
    Listening(Database& db, const Entity& entity, const FollowChanges& follow) : EntityModule(db, entity), follow(follow)
    {
        Set().AddColumn("PutRight", Type::Text);
        Set().AddColumn("Followed", Type::Text);    // What stood in PutRight when the document was last priced for it.
        this->entity.rules.insert(this->entity.rules.begin(), {{"PutRight"}, [this](Row row) {
                                                                   if (row.Woke("PutRight")) FollowCorrection(row);
                                                               }});
        connect(this, &EntityModule::Shown, this, [this] {
            seen.clear();
            lives.clear();
            NoteLives();
        });
        connect(this, &EntityModule::Waved, this, &Listening::NoteLives);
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
            Follow({people, isByOthers && IsNew()}, changes);
            if (!isByOthers || Content() == before) return;
            if (seen.isEmpty())
                seen = before;
            else if (Content() == seen)    // The other desk had made a slip, and has put that right.
                seen.clear();
        });
    }

    void FormShowRecord(const QVariant& record) override
    {
        EntityModule::FormShowRecord(record);
        const QString savedFor = KeepsLives() ? Set().Current().Text("PricedFor") : QString();
        if (savedFor.isEmpty() || savedFor == Lives()) return;
        const QStringList before = Content(), former = savedFor.split(' ');
        for (qsizetype i = 0; auto& [person, life] : lives)    // If two of them were joined since, nobody knows whose was whose.
            life.first = former.size() == qsizetype(lives.size()) ? former[i++] : QString();
        Follow({.arePutRight = true}, {});
        if (Content() != before) ask->Say(putRightSinceSaved);
    }

    void FormSave() override
    {
        Refuse(!std::exchange(seen, {}).isEmpty(),
               "Another user has put right the record of a person named here. Please check ages and amounts, and save again.");
        EntityModule::FormSave();
        lives.clear();
        NoteLives();
    }

private:
    void Follow(const SavedPeople& people, const Changes& changes)
    {
        const QVariant before = Set().Current().Value("PutRight"), now = PutRight();
        told = {people, changes};
        hasFollowed = false;
        Set().Current()["PutRight"] = now;
        if (hasFollowed) return;
        if (now != before && !IsNew())    // It has gone back to how it was opened, perhaps with other ages.
            Set().Quietly([this] {
                if (entity.complete && !Changed()) entity.complete(Set().Current());
            });
        follow(Set().Current(), people, changes);
    }

    void FollowCorrection(Row row)
    {
        hasFollowed = true;
        SavedPeople people = told.first;
        people.arePutRight = true;
        people.former = BirthDatesUntilNow(row);
        follow(row, people, told.second);
        row["Followed"] = row.Value("PutRight");
    }

    lines::BirthDates BirthDatesUntilNow(Row row) const
    {
        lines::BirthDates dates;
        for (const auto& [person, life] : lives) dates[person] = BornIn(life.first);
        for (const QString& corrected : row.Text("Followed").split(' ', Qt::SkipEmptyParts))
            dates[corrected.section(':', 0, 0).toInt()] = BornIn(corrected.section(':', 1));
        std::erase_if(dates, [](const auto& born) { return !born.second.isValid(); });
        return dates;
    }

    // Whoever is named keeps the life by which he was priced first.
    void NoteLives()
    {
        if (IsNew() || KeepsLives())    // Other stored documents cost what their papers say.
            for (const int person : People())
                if (!lives.contains(person)) lives[person].first = lives[person].now = LifeOf(person);
    }

    // Who has another life than at first. Null once all are right again. What becomes of people who aren't named any more doesn't matter.
    QVariant PutRight()
    {
        for (const int person : People())
            if (const auto known = lives.find(person); known != lives.end()) known->second.now = LifeOf(person);
        QStringList corrected;
        for (const auto& [person, life] : lives)
            if (life.now != life.first) corrected << QString::number(person) + ':' + life.now;
        return corrected.isEmpty() ? QVariant() : corrected.join(' ');
    }

    bool KeepsLives() const { return Set().ColumnIndex("PricedFor") >= 0; }
    QString Lives() const { return LivesOf(People()); }
    std::set<int> People() const
    {
        std::set<int> people;
        for (const entity::Table& table : entity.tables)
            for (const char* life : {"HolderInternalNo", "SecondInternalNo", "JointHolderInternalNo", "ProposerInternalNo"})
                if (RecordSet& set = Set(table.as.isEmpty() ? table.name : table.as); set.ColumnIndex(life) >= 0)
                    for (const Row& row : set.Rows()) people.insert(row.Int(life));
        people.erase(0);
        return people;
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
    QStringList seen;    // The content before another desk has put somebody right. The user may not have seen what followed.
    struct Life {
        QString first, now;    // Before any correction, and after the last one.
    };
    std::map<int, Life> lives;    // of all whom the document has named
    std::pair<SavedPeople, Changes> told;
    bool hasFollowed = false;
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

static std::set<int> PeopleIn(const std::vector<lines::PlanLine>& lines)
{
    std::set<int> people;
    for (const lines::PlanLine& line : lines) {
        people.insert({line.HolderInternalNo, line.JointHolderInternalNo, line.ProposerInternalNo});
        for (const plans::THolderDetail& life : line.Members) people.insert(life.HolderInternalNo);
    }
    people.erase(0);
    return people;
}

// A book may be older than the column.
static QString PricedFor(Row stored) { return stored.In().ColumnIndex("PricedFor") < 0 ? QString() : stored.Text("PricedFor"); }

bool IsPutRightSinceSaved(Row stored, const std::vector<lines::PlanLine>& lines)
{
    const QString pricedFor = PricedFor(stored);
    return !pricedFor.isEmpty() && pricedFor != LivesOf(PeopleIn(lines));
}

lines::BirthDates BirthDatesWhenSaved(Row stored, const std::vector<lines::PlanLine>& lines)
{
    const std::set<int> people = PeopleIn(lines);
    const QStringList lives = PricedFor(stored).split(' ');
    lines::BirthDates dates;
    if (lives.size() != qsizetype(people.size())) return dates;    // Two of them were joined since.
    for (qsizetype i = 0; const int person : people)
        if (const QDate born = BornIn(lives[i++]); born.isValid()) dates[person] = born;
    return dates;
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
