/*
 * Builds the sets of rows in which one record of an entity is edited. The constructor makes a Part
 * for each table, and Link then finds how each hangs on another and gives its set a query and
 * callbacks; an entity without a record gets its sets from the fields of its pages instead.
 * Changes in a set reach Change through these callbacks, and `quiet` is on while a row is started,
 * so that a half-filled one wakes no rule. A companion is a row that another one refers to, so its
 * key must exist before that row's link can be filled.
 */
#include "platform/entity/EntityModule.h"
#include "platform/entity/Options.h"
#include "platform/entity/Typing.h"
#include "platform/system/Today.h"
#include <QScopedValueRollback>

using namespace entity;

// Finds the fields that show a column of the set, down through groups and grids. A group without a
// column hands `isMain` on; within a grid, a plain "City" counts as a column of the set that the
// grid names. The pointers lead into `fields`, which must stay in place.
std::vector<const Field*> BoxesOf(const Fields& fields, const QString& set, const QString& column, bool isMain)
{
    std::vector<const Field*> boxes;
    for (const Field& f : fields) {
        const bool isHere = f.column.contains('.') ? f.column.section('.', 0, 0) == set : isMain;
        if (isHere && f.fields.empty() && EntityModule::ColumnOf(f.column) == column) boxes.push_back(&f);
        std::ranges::copy(BoxesOf(f.fields, set, column, f.column.isEmpty() ? isMain : f.column == set), std::back_inserter(boxes));
    }
    return boxes;
}

namespace {
// Messages name a column of the set as the screen does: "Premium* :" is Premium.
std::function<QString(const QString&)> CaptionsOf(const Entity& entity, const QString& set, bool isMain)
{
    return [&entity, set, isMain](const QString& column) {
        for (const Page& page : entity.pages)
            for (const Field* box : BoxesOf(page.fields, set, column, isMain)) {
                // Only what follows the last '|' counts. A caption that consists of marks alone is
                // passed over, and the next box or the dictionary gives the name.
                QString caption = box->caption.section('|', -1);
                while (!caption.isEmpty() && QString(" :*").contains(caption.back())) caption.chop(1);
                if (!caption.isEmpty()) return caption;
            }
        return ColumnCaption(column);
    };
}
}

EntityModule::EntityModule(Database& db, Entity declared) : entity(std::move(declared)), db(db), typing(std::make_unique<Typing>(*this))
{
    // Link and StartRow use what the dictionary finds for a table without a test, so an unknown
    // name has to stop here.
    for (const Table& table : entity.tables)
        if (!Schema::Get().Find(table.name)) throw ProgramFault(entity.name + " names the table " + table.name + ", which the dictionary lacks");
    if (!entity.HasRecord()) {
        MakeSettings();
        return;
    }
    std::vector<Table> tables = entity.tables;
    // The header goes to the front, unless it is declared there: parts are saved in this order,
    // and Link makes a companion of whatever stands before the main table.
    if (!entity.document.isEmpty() && (tables.empty() || tables[0].name != Schema::Get().DocumentHeader()))
        tables.insert(tables.begin(), Table{Schema::Get().DocumentHeader()});
    const Table* mainTable = entity.MainTable();
    if (!mainTable) throw ProgramFault(entity.name + " has no tables");
    for (const Table& table : tables) {
        parts.push_back(std::make_unique<Part>());
        parts.back()->table = table;
        // The first match stays the main part. The pointer holds while `parts` grows, because each
        // Part has its own place on the heap.
        if (!main && table.name == mainTable->name && table.as == mainTable->as) main = parts.back().get();
    }
    // This waits until all parts exist, as Link searches the others for the one to hang on.
    for (auto& part : parts) Link(*part);
    // A grid that only shows or ticks needs no table: rules fill its set, and nothing of it is stored.
    for (const Page& page : entity.pages)
        for (const Field& grid : page.fields) {
            if (grid.fields.empty() || grid.column.isEmpty() || Find(grid.column) || !(grid.Is(ReadOnly) || grid.Is(Ticks))) continue;
            Part& part = *parts.emplace_back(std::make_unique<Part>(Part{{grid.column}, std::make_unique<RecordSet>(db, QString())}));
            part.onlyShown = true;
            part.set->writesUntouched = true;    // Else a refused save would take away what the rules have listed.
            part.set->host = this;
            part.set->captionOf = CaptionsOf(entity, grid.column, false);
            part.set->changed = [this](Row row, const QString& column, const QVariant& old) { Change(row, column, old); };
            for (const Field& column : grid.fields) {
                Type type = column.start.typeId() == QMetaType::Bool ? Type::Bit : Type::Text;
                if (!column.start.isValid()) Schema::Get().TypeOf(column.column, type);
                part.set->AddColumn(column.column, type, column.start);
            }
        }
}

// It stands here because the header only declares Part, Wave and Typing, and a unique_ptr needs
// the whole type to delete its object.
EntityModule::~EntityModule() = default;

// Without tables nothing is stored: there is one row with a column for each field, and a set for each grid.
void EntityModule::MakeSettings()
{
    const auto make = [this](const QString& name) {
        parts.push_back(std::make_unique<Part>());
        parts.back()->table.name = name;
        RecordSet& set = *(parts.back()->set = std::make_unique<RecordSet>(db, QString()));
        set.host = this;
        set.captionOf = CaptionsOf(entity, name, name.isEmpty());
        set.changed = [this](Row row, const QString& column, const QVariant& old) { Change(row, column, old); };
        return parts.back().get();
    };
    const std::function<void(Part&, const Fields&)> add = [&](Part& part, const Fields& fields) {
        for (const Field& f : fields) {
            // A field that names one of the entity's tables gets no set here: the last loop makes
            // one with a query.
            if (std::any_of(entity.tables.begin(), entity.tables.end(), [&](const Table& t) { return t.name == f.column; })) continue;
            if (!f.fields.empty() && !f.column.isEmpty()) {
                Part& lines = *make(f.column);
                // Adding or removing a line reports a change without a column, so that rules which
                // name the whole set can wake.
                lines.set->newRow = lines.set->afterRemove = [this](Row row) { Change(row, {}, {}); };
                add(lines, f.fields);
                continue;
            }
            add(part, f.fields);
            // Two fields may share a column. The first one settles its type and its start value.
            if (f.column.isEmpty() || part.set->ColumnIndex(f.column) >= 0) continue;
            const int start = f.start.typeId();
            Type type = start == QMetaType::Bool         ? Type::Bit
                        : start == QMetaType::QDate      ? Type::Date
                        : start == QMetaType::Int        ? Type::Int
                        : start == QMetaType::QByteArray ? Type::Blob
                        : start == qMetaTypeId<Money>()  ? Type::Money
                                                         : Type::Text;
            // In the main row the start value alone decides the type. A column of a grid without a
            // start value is looked up in the dictionary.
            if (&part != main && !f.start.isValid()) Schema::Get().TypeOf(f.column, type);
            part.set->AddColumn(f.column, type, f.start);
        }
    };
    main = make({});
    for (const Page& page : entity.pages) add(*main, page.fields);
    main->set->newRow = entity.newRow;
    for (const Page& page : entity.pages) FollowSettings(*main->set, page.fields);
    for (const Table& table : entity.tables) {
        parts.push_back(std::make_unique<Part>());
        parts.back()->table = table;
        MakeSet(*parts.back(), "select * from " + table.name + (table.where.isEmpty() ? QString() : " where " + table.where));
    }
}

// Finds how the set hangs together with the others and makes it.
void EntityModule::Link(Part& part)
{
    const ColumnInfo* via = part.table.via.isEmpty() ? nullptr : Schema::Get().Find(part.table.name)->Find(part.table.via);
    // The column leads to a table outside this record, so no row here can select by it. The set
    // reads the whole table and gets no `other` or `link`.
    part.isShared = via && std::ranges::none_of(parts, [&](const auto& p) { return p->table.name == via->refTable; });
    if (part.isShared) return MakeSet(part, "select * from " + part.table.name);

    const auto refers = [](const Part& from, const Part& to, const QString& via) {
        for (const ColumnInfo& c : Schema::Get().Find(from.table.name)->columns)
            if (via.isEmpty() ? c.refTable == to.table.name : c.name == via) return c.name;
        return QString();
    };
    const auto at = std::find_if(parts.begin(), parts.end(), [&](const auto& p) { return p.get() == &part; });
    const auto middle = std::find_if(parts.begin(), parts.end(), [&](const auto& p) { return p.get() == main; });
    // A part before the main one is a companion, and so is a later one that refers to none of the
    // others. The main part itself never is.
    part.companion = at < middle || (&part != main && std::none_of(parts.begin(), parts.end(), [&](const auto& p) {
                         return p.get() != &part && !refers(part, *p, part.table.via).isEmpty();
                     }));
    // The main part is tried first, so a direct link to it wins over one through another table.
    std::vector<Part*> others{main};
    for (const auto& p : parts)
        if (p.get() != main && p.get() != &part) others.push_back(p.get());
    for (Part* other : others) {
        if (&part == main || part.other) break;
        // The link column stands in the row that refers: in the other's row for a companion, else
        // in this part's own.
        part.link = part.companion ? refers(*other, part, part.table.via) : refers(part, *other, part.table.via);
        if (!part.link.isEmpty()) part.other = other;
    }
    if (&part != main && !part.other) throw ProgramFault("Nothing links " + part.table.name + " to " + entity.name);
    const std::vector<const ColumnInfo*> keys = Schema::Get().Find(part.table.name)->Keys();
    // Where the link is the whole key, a record can have only one such row. Complete adds it if it
    // is lacking.
    part.single = part.other && !part.companion && keys.size() == 1 && keys[0]->name == part.link;
    QStringList order;
    for (const ColumnInfo* key : keys) order << key->name;

    // A row of a row of the main one is found through the row between.
    const std::function<QString(const Part&)> condition = [&](const Part& p) {
        // A companion and the main part are read by their own key, a row of the main one by its
        // link. For one step further the condition nests: link in (select the key of the part
        // between where its link = :key). The part between must be linked already, so it has to be
        // declared earlier.
        if (&p == main || p.companion || p.other == main) return (p.companion || &p == main ? p.KeyColumn() : p.link) + " = :key";
        return p.link + " in (select " + p.other->KeyColumn() + " from " + p.other->table.name + " where " + condition(*p.other) + ')';
    };
    MakeSet(part, "select * from " + part.table.name + " where " + condition(part) +
                      (part.table.where.isEmpty() ? QString() : " and " + part.table.where) +
                      (part.companion || &part == main ? QString() : " order by " + order.join(", ")));
    // The main row and its companions are written even if nobody typed into them; other lines only
    // if the table is declared `always`.
    part.set->writesUntouched = part.companion || &part == main || part.table.always;
    part.set->newRow = [this, &part](Row row) {
        {
            // The inner block ends the silence before Change is called, so the rules wake once,
            // for the finished row. If it was quiet before, it stays so.
            const QScopedValueRollback silent(quiet, true);
            StartRow(part, row);
        }
        Change(row, {}, {});
    };
}

void EntityModule::MakeSet(Part& part, const QString& sql)
{
    part.set = std::make_unique<RecordSet>(db, sql, part.table.name, part.table.match);
    for (const auto& [name, type] : part.table.extra) part.set->AddColumn(name, type);
    if (part.table.check)
        part.set->beforePost = [this, &part](Row row) {
            const Typing::Check check(*typing);
            part.table.check(row);
        };
    part.set->beforeRemove = part.table.checkRemove;
    part.set->host = this;
    part.set->captionOf = CaptionsOf(entity, part.Name(), &part == main);
    part.set->afterRemove = [this](Row row) { Change(row, {}, {}); };
    part.set->changed = [this](Row row, const QString& column, const QVariant& old) { Change(row, column, old); };
}

// The order matters: companions first, then the row's own keys, the header's values, the link to
// the owner and the number, and last the entity's `newRow`, which finds all of these filled and
// may replace them.
void EntityModule::StartRow(Part& part, Row row)
{
    for (auto& companion : parts)
        if (companion->companion && companion->other == &part) {
            // No stored row has a null key, so this empties the set before the new companion is
            // added.
            companion->set->Open({{"key", {}}});
            row[companion->link] = companion->set->Add().Value(companion->KeyColumn());
        }
    // Only a whole-number key that refers to no other table and is still empty draws a new id. A
    // key that is a link gets its owner's value below.
    for (const ColumnInfo* c : Schema::Get().Find(part.table.name)->Keys())
        if (c->type == Type::Int && c->refTable.isEmpty() && !row.Has(c->name)) row[c->name] = db.GetNextId(part.table.name);
    if (part.table.name == Schema::Get().DocumentHeader()) {
        row["Type"] = entity.document;
        row["No"] = QString::number(db.GetNextTransactionNo(entity.document));
        row["Date"] = Today();
        // A start value declared for the date field takes precedence over today.
        for (const Page& page : entity.pages)
            for (const Field* date : BoxesOf(page.fields, part.Name(), "Date", false))
                if (date->start.isValid()) row["Date"] = date->start;
    }
    if (!part.companion && part.other) row[part.link] = part.other->set->Current().Value(part.other->KeyColumn());
    // The header is a companion of the main part, so it has its number by now.
    if (&part == main && !entity.number.isEmpty()) row[entity.number] = Set(Schema::Get().DocumentHeader()).Current().Value("No");
    if (&part == main && entity.newRow) entity.newRow(row);
}

// Opens the set for the row that it belongs to.
void EntityModule::Open(Part& part, const QVariant& of)
{
    part.set->Open({{"key", of}});
    // The owner's set must be open before its companion's, since a companion is added only where
    // there is an owner.
    if (part.companion && part.set->Count() == 0 && part.other->set->Count() > 0) part.set->Add();    // linked when saved
}

// What every record has, whatever was stored.
void EntityModule::Complete()
{
    for (auto& part : parts)
        if (part->single && part->set->Count() == 0 && part->other->set->Count() > 0) part->set->Add();
    if (entity.complete) entity.complete(main->set->Current());
    // The snapshot is taken last, so that it holds what was filled in above.
    for (auto& part : parts)
        if (part->set->IsChanged()) part->completed = part->StoredValues();
}

void EntityModule::Share(const QString& set, const QVariant& wanted)
{
    // The set must exist and be a companion, for its key is written into the owner's link. If no
    // row has the wanted key, Open adds a new one and the link takes that.
    Part& part = *Find(set);
    {
        const QScopedValueRollback silent(quiet, true);
        Open(part, wanted);
        part.other->set->Current()[part.link] = part.set->Current().Value(part.KeyColumn());
    }
    emit Waved();
}

EntityModule::Part* EntityModule::Find(const QString& name) const
{
    // Case does not matter: "address" finds the set Address.
    for (const auto& part : parts)
        if (part->Name().compare(name, Qt::CaseInsensitive) == 0) return part.get();
    return nullptr;
}

EntityModule::Part& EntityModule::PartOf(const RecordSet& set) const
{
    // The set must belong to this module, as the result of the search is used at once.
    return **std::ranges::find_if(parts, [&](const auto& part) { return part->set.get() == &set; });
}

RecordSet& EntityModule::Set(const QString& name) const
{
    const Part* part = name.isEmpty() ? main : Find(name);
    if (!part) throw ProgramFault("There is no set " + name + " in " + entity.name);
    return *part->set;
}

RecordSet& EntityModule::SetOf(const QString& column) const { return Set(column.contains('.') ? column.section('.', 0, 0) : QString()); }

QVariantHash EntityModule::Part::StoredValues() const
{
    QVariantHash values;
    // Only a set of exactly one row gives values; with none or several the result is empty.
    // Columns that are not stored are left out.
    for (int c = 0; set->Count() == 1 && c < set->columnCount(); ++c)
        if (set->Stored(c)) values[set->ColumnName(c)] = set->Value(0, c);
    return values;
}

bool EntityModule::Changed() const
{
    // The ticks of a grid that is only shown are the user's, too: the entity's check stores what follows from them.
    return std::ranges::any_of(parts, [this](const auto& part) { return typing->HasEntered(*part) || (!part->onlyShown && part->IsChanged()); });
}

std::unique_ptr<EntityModule> MakeModule(Database& db, const Entity& entity)
{
    return entity.module ? entity.module(db) : std::make_unique<EntityModule>(db, entity);
}
