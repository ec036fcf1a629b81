#include "platform/entity/EntityModule.h"
#include "platform/entity/Options.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Try.h"
#include <QScopedValueRollback>

using namespace entity;

// A set of the module and how it hangs together with the others: rows before the main one are referred to (an address, the
// document's header), rows after it refer to it, to each other, or are referred to by one that does (a client's office).
struct EntityModule::Part {
    Table table;
    std::unique_ptr<RecordSet> set;
    Part* other = nullptr;     // the one that refers to it, or that it refers to
    QString link{};            // by this column
    bool companion = false;    // it is referred to
    bool single = false;       // it has the other one's key: each record has exactly one
    bool onlyShown = false;    // Its rows are no part of the record.
    QString Name() const { return table.as.isEmpty() ? table.name : table.as; }
    QString KeyColumn() const { return Schema::Get().Find(table.name)->Keys()[0]->name; }
};

// One change and all that follows it.
struct EntityModule::Wave {
    struct Step {
        Row row;
        QString set, column;
        QVariant old;
    };
    std::vector<Step> steps;
    QVariant other{};    // the record to open in place of this one
    bool showing = false;
    bool filledQuietly = false;    // A rule has added rows that no rule has seen; they are shown when the wave is over.

    static bool Names(const QString& name, const QString& mainSet, const Step& step)
    {
        const QString set = name.section('.', 0, 0), column = name.section('.', 1);
        if (!column.isEmpty()) return set.compare(step.set, Qt::CaseInsensitive) == 0 && column.compare(step.column, Qt::CaseInsensitive) == 0;
        return name.compare(step.set, Qt::CaseInsensitive) == 0 || (step.set == mainSet && name.compare(step.column, Qt::CaseInsensitive) == 0);
    }
};

const Table* Entity::MainTable() const
{
    const Table* main = nullptr;
    const auto bears = [this](const Table& t) { return t.name.startsWith(name, Qt::CaseInsensitive); };
    for (const Table& t : tables)
        if (t.name != Schema::Get().DocumentHeader() && (!main || (!bears(*main) && bears(t)))) main = &t;
    return main;
}

void Refuse(bool when, const QString& message, const QString& field)
{
    if (when) throw DatabaseError{message, field};
}

QVariantList Ticked(Row row, Name column)
{
    QVariantList ticked;
    const QString value = row.Text(column);
    if (value != everything)
        for (const QString& one : value.split(',', Qt::SkipEmptyParts)) {
            bool isKey = false;
            const int key = one.toInt(&isKey);
            ticked << (isKey ? QVariant(key) : QVariant(one));
        }
    return ticked;
}

bool Taken(Row row, const QString& column)
{
    if (!row.Has(column)) return false;
    Values values{{"value", row.Value(column)}};
    QString sql = "select count(*) from " + row.Table() + " where " + column + " = :value";
    if (!row.IsNew()) {
        const QString key = Schema::Get().Find(row.Table())->Keys()[0]->name;
        sql += " and " + key + " <> :key";
        values.push_back({"key", row.Before(key)});
    }
    return row.In().Base().Int(sql, values) > 0;
}

namespace {
// As the screen names a column: "Premium* :" is Premium. Empty when it doesn't show it.
QString CaptionIn(const Fields& fields, const QString& set, const QString& column, bool isMain)
{
    for (const Field& f : fields) {
        const bool isHere = f.column.contains('.') ? f.column.section('.', 0, 0) == set : isMain;
        if (isHere && EntityModule::ColumnOf(f.column) == column && f.fields.empty()) {
            QString caption = f.caption.section('|', -1);
            while (!caption.isEmpty() && QString(" :*").contains(caption.back())) caption.chop(1);
            return caption;
        }
        const QString caption = CaptionIn(f.fields, set, column, f.column.isEmpty() ? isMain : f.column == set);
        if (!caption.isEmpty()) return caption;
    }
    return {};
}
}

EntityModule::EntityModule(Database& db, Entity declared) : entity(std::move(declared)), db(db)
{
    for (const Table& table : entity.tables)
        if (!Schema::Get().Find(table.name)) throw ProgramFault(entity.name + " names the table " + table.name + ", which the dictionary lacks");
    if (!entity.HasRecord()) {
        MakeSettings();
        return;
    }
    std::vector<Table> tables = entity.tables;
    if (!entity.document.isEmpty() && (tables.empty() || tables[0].name != Schema::Get().DocumentHeader()))
        tables.insert(tables.begin(), Table{Schema::Get().DocumentHeader()});
    const Table* mainTable = entity.MainTable();
    if (!mainTable) throw ProgramFault(entity.name + " has no tables");
    for (const Table& table : tables) {
        parts.push_back(std::make_unique<Part>());
        parts.back()->table = table;
        if (!main && table.name == mainTable->name && table.as == mainTable->as) main = parts.back().get();
    }
    for (auto& part : parts) Link(*part);
    // A grid that only shows or ticks needs no table: rules fill its set, and nothing of it is stored.
    for (const Page& page : entity.pages)
        for (const Field& grid : page.fields) {
            if (grid.fields.empty() || grid.column.isEmpty() || Find(grid.column) || !(grid.Is(ReadOnly) || grid.Is(Ticks))) continue;
            Part& part = *parts.emplace_back(std::make_unique<Part>(Part{{grid.column}, std::make_unique<RecordSet>(db, QString())}));
            part.onlyShown = true;
            part.set->host = this;
            part.set->changed = [this](Row row, const QString& column, const QVariant& old) { Change(row, column, old); };
            for (const Field& column : grid.fields) {
                Type type = column.start.typeId() == QMetaType::Bool ? Type::Bit : Type::Text;
                if (!column.start.isValid()) Schema::Get().TypeOf(column.column, type);
                part.set->AddColumn(column.column, type, column.start);
            }
        }
}

EntityModule::~EntityModule() = default;

// Without tables nothing is stored: there is one row with a column for each field, and a set for each grid.
void EntityModule::MakeSettings()
{
    const auto make = [this](const QString& name) {
        parts.push_back(std::make_unique<Part>());
        parts.back()->table.name = name;
        RecordSet& set = *(parts.back()->set = std::make_unique<RecordSet>(db, QString()));
        set.host = this;
        set.changed = [this](Row row, const QString& column, const QVariant& old) { Change(row, column, old); };
        return parts.back().get();
    };
    const std::function<void(Part&, const Fields&)> add = [&](Part& part, const Fields& fields) {
        for (const Field& f : fields) {
            if (std::any_of(entity.tables.begin(), entity.tables.end(), [&](const Table& t) { return t.name == f.column; })) continue;
            if (!f.fields.empty() && !f.column.isEmpty()) {
                Part& lines = *make(f.column);
                lines.set->newRow = lines.set->afterRemove = [this](Row row) { Change(row, {}, {}); };
                add(lines, f.fields);
                continue;
            }
            add(part, f.fields);
            if (f.column.isEmpty() || part.set->ColumnIndex(f.column) >= 0) continue;
            const int start = f.start.typeId();
            Type type = start == QMetaType::Bool         ? Type::Bit
                        : start == QMetaType::QDate      ? Type::Date
                        : start == QMetaType::Int        ? Type::Int
                        : start == QMetaType::QByteArray ? Type::Blob
                        : start == qMetaTypeId<Money>()  ? Type::Money
                                                         : Type::Text;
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
    const auto refers = [](const Part& from, const Part& to, const QString& via) {
        for (const ColumnInfo& c : Schema::Get().Find(from.table.name)->columns)
            if (via.isEmpty() ? c.refTable == to.table.name : c.name == via) return c.name;
        return QString();
    };
    const auto at = std::find_if(parts.begin(), parts.end(), [&](const auto& p) { return p.get() == &part; });
    const auto middle = std::find_if(parts.begin(), parts.end(), [&](const auto& p) { return p.get() == main; });
    part.companion = at < middle || (&part != main && std::none_of(parts.begin(), parts.end(), [&](const auto& p) {
                         return p.get() != &part && !refers(part, *p, part.table.via).isEmpty();
                     }));
    std::vector<Part*> others{main};
    for (const auto& p : parts)
        if (p.get() != main && p.get() != &part) others.push_back(p.get());
    for (Part* other : others) {
        if (&part == main || part.other) break;
        part.link = part.companion ? refers(*other, part, part.table.via) : refers(part, *other, part.table.via);
        if (!part.link.isEmpty()) part.other = other;
    }
    if (&part != main && !part.other) throw ProgramFault("Nothing links " + part.table.name + " to " + entity.name);
    const std::vector<const ColumnInfo*> keys = Schema::Get().Find(part.table.name)->Keys();
    part.single = part.other && !part.companion && keys.size() == 1 && keys[0]->name == part.link;
    QStringList order;
    for (const ColumnInfo* key : keys) order << key->name;

    // A row of a row of the main one is found through the row between.
    const std::function<QString(const Part&)> condition = [&](const Part& p) {
        if (&p == main || p.companion || p.other == main) return (p.companion || &p == main ? p.KeyColumn() : p.link) + " = :key";
        return p.link + " in (select " + p.other->KeyColumn() + " from " + p.other->table.name + " where " + condition(*p.other) + ')';
    };
    MakeSet(part, "select * from " + part.table.name + " where " + condition(part) +
                      (part.table.where.isEmpty() ? QString() : " and " + part.table.where) +
                      (part.companion || &part == main ? QString() : " order by " + order.join(", ")));
    part.set->writesUntouched = part.companion || &part == main || part.table.always;
    part.set->newRow = [this, &part](Row row) {
        const bool was = std::exchange(quiet, true);
        StartRow(part, row);
        quiet = was;
        if (!quiet) Change(row, {}, {});
    };
}

void EntityModule::MakeSet(Part& part, const QString& sql)
{
    part.set = std::make_unique<RecordSet>(db, sql, part.table.name, part.table.match);
    for (const auto& [name, type] : part.table.figures) part.set->AddColumn(name, type);
    part.set->beforePost = part.table.check;
    part.set->beforeRemove = part.table.checkRemove;
    part.set->host = this;
    part.set->captionOf = [this, &part](const QString& column) {
        for (const Page& page : entity.pages)
            if (const QString caption = CaptionIn(page.fields, part.Name(), column, &part == main); !caption.isEmpty()) return caption;
        return ColumnCaption(column);
    };
    part.set->afterRemove = [this](Row row) { Change(row, {}, {}); };
    part.set->changed = [this](Row row, const QString& column, const QVariant& old) { Change(row, column, old); };
}

void EntityModule::StartRow(Part& part, Row row)
{
    for (auto& companion : parts)
        if (companion->companion && companion->other == &part) {
            companion->set->Open({{"key", {}}});
            row[companion->link] = companion->set->Add().Value(companion->KeyColumn());
        }
    for (const ColumnInfo* c : Schema::Get().Find(part.table.name)->Keys())
        if (c->type == Type::Int && c->refTable.isEmpty() && !row.Has(c->name)) row[c->name] = db.GetNextId(part.table.name);
    if (part.table.name == Schema::Get().DocumentHeader()) {
        row["Type"] = entity.document;
        row["No"] = QString::number(db.GetNextTransactionNo(entity.document));
        row["Date"] = Today();
    }
    if (!part.companion && part.other) row[part.link] = part.other->set->Current().Value(part.other->KeyColumn());
    if (&part == main && !entity.number.isEmpty()) row[entity.number] = Set(Schema::Get().DocumentHeader()).Current().Value("No");
    if (&part == main && entity.newRow) entity.newRow(row);
}

// Opens the set for the row that it belongs to.
void EntityModule::Open(Part& part, const QVariant& of)
{
    part.set->Open({{"key", of}});
    if (part.companion && part.set->Count() == 0 && part.other->set->Count() > 0) part.set->Add();    // linked when saved
}

// What every record has, whatever was stored.
void EntityModule::Complete()
{
    for (auto& part : parts)
        if (part->single && part->set->Count() == 0 && part->other->set->Count() > 0) part->set->Add();
    if (entity.complete) entity.complete(main->set->Current());
}

void EntityModule::Share(const QString& set, const QVariant& wanted)
{
    Part& part = *Find(set);
    const bool was = std::exchange(quiet, true);
    Open(part, wanted);
    part.other->set->Current()[part.link] = part.set->Current().Value(part.KeyColumn());
    quiet = was;
    emit Waved();
}

EntityModule::Part* EntityModule::Find(const QString& name) const
{
    for (const auto& part : parts)
        if (part->Name().compare(name, Qt::CaseInsensitive) == 0) return part.get();
    return nullptr;
}

RecordSet& EntityModule::Set(const QString& name) const
{
    const Part* part = name.isEmpty() ? main : Find(name);
    if (!part) throw ProgramFault("There is no set " + name + " in " + entity.name);
    return *part->set;
}

RecordSet& EntityModule::SetOf(const QString& column) const { return Set(column.contains('.') ? column.section('.', 0, 0) : QString()); }

bool EntityModule::Changed() const
{
    return std::any_of(parts.begin(), parts.end(), [](const auto& part) { return !part->onlyShown && part->set->IsChanged(); });
}

// Every name in the rules, the pages and `same` must be a set or a column. A rule on another name would silently never run.
void EntityModule::CheckDeclaration()
{
    const auto check = [this](const QString& name, const QString& where) {
        const Part* part = name.contains('.') ? Find(name.section('.', 0, 0)) : main;
        if (!Find(name) && (!part || part->set->ColumnIndex(ColumnOf(name)) < 0))
            reportFault(entity.name + " has no " + name + ", which " + where + " names");
    };
    const std::function<void(const Fields&, const QString&)> checkFields = [&](const Fields& fields, const QString& set) {
        for (const Field& field : fields) {
            if (!field.column.isEmpty()) check(set.isEmpty() ? field.column : set + '.' + field.column, "a field");
            checkFields(field.fields, field.column.isEmpty() ? set : field.column);
        }
    };
    for (const Rule& rule : entity.rules)
        for (const QString& name : rule.when) check(name, "a rule");
    for (const QString& name : entity.same) check(name, "`same`");
    for (const Page& page : entity.pages) checkFields(page.fields, {});
}

// Puts another record into edit. If that fails half-way, no record is left, so that the next save can't write into the one before.
void EntityModule::Load(const std::function<void()>& read)
{
    offers.clear();
    unanswered.reset();
    try {
        const QScopedValueRollback silent(quiet, true);
        read();
        if (!std::exchange(checked, true)) CheckDeclaration();
        Complete();
    } catch (...) {
        key = {};
        for (auto& part : parts) part->set->Clear();
        emit Lost();
        throw;
    }
    ShowRules();
    emit Shown();
}

void EntityModule::FormRefresh()
{
    Load([this] {
        key = {};
        for (auto& part : parts) part->set->Open({{"key", {}}});
        main->set->Add();
    });
}

void EntityModule::FormShowRecord(const QVariant& record)
{
    const QVariant wanted = record;    // The caller may hand over a value of a row that is about to go.
    Load([&] {
        main->set->Open({{"key", wanted}});
        key = main->set->Current().Value(main->KeyColumn());
        if (key.isNull()) {
            for (auto& part : parts) part->set->Open({{"key", {}}});
            return void(main->set->Add());
        }
        for (auto& part : parts)
            if (!part->companion && part.get() != main) Open(*part, key);
        for (auto& part : parts)
            if (part->companion) Open(*part, part->other->set->Current().Value(part->link));
    });
    Refuse(key.isNull(), "This " + entity.caption + " does not exist any more");
}

// Finds out whether a save whose answer was lost went through. If so, the stored record is shown.
bool EntityModule::WasSavedUnanswered()
{
    if (!unanswered) return false;
    const bool committed = db.WasCommitted(unanswered->transaction);
    const Unanswered last = *std::exchange(unanswered, {});
    if (!committed) return false;
    QSet<QString> tables;
    for (const auto& part : parts) tables.insert(part->table.name);
    db.Tell(tables);
    FormShowRecord(last.key);
    Refuse(last.changedSince, "The record was saved before the connection was lost. Please make your later changes again.");
    return true;
}

// Runs inside the transaction of the save, before anything is written.
void EntityModule::CheckInSave()
{
    if (!IsNew())
        Refuse(!db.Int("select count(*) from " + main->table.name + " where " + main->KeyColumn() + " = :key", {{"key", key}}),
               "This " + entity.caption + " does not exist any more");
    if (std::ranges::any_of(entity.same, [this](const QString& name) { return SetOf(name).Current().Changed(ColumnOf(name)); }))
        Refuse(!FindSame().isNull(), "Another user has just saved this " + entity.caption, entity.same.front());
    if (entity.recheck) entity.recheck(main->set->Current());
}

void EntityModule::FormSave()
{
    if (WasSavedUnanswered()) return;
    const Row row = main->set->Current();
    Refuse(!row, "The record could not be read. Please open it again.");
    if (entity.check) entity.check(row);
    if (entity.recheck) entity.recheck(row);
    if (!entity.HasRecord()) {
        for (auto& part : parts)
            for (const Row& line : part->set->Rows()) part->set->Post(line);
        const QScopedValueRollback silent(quiet, true);
        return entity.save(row);
    }
    quiet = true;
    for (auto& part : parts)    // a companion that was missing
        if (part->companion && part->other->set->Count() > 0 && part->set->Count() > 0)
            part->other->set->Current()[part->link] = part->set->At(0).Value(part->KeyColumn());
    quiet = false;
    const QVariant saved = row.Value(main->KeyColumn());
    std::vector<RecordSet*> sets;
    for (auto& part : parts) {
        part->set->OpensWith({{"key", part->companion ? part->set->Current().Value(part->KeyColumn()) : saved}});
        sets.push_back(part->set.get());
    }
    const Row header = entity.document.isEmpty() || !IsNew() ? Row() : Set(Schema::Get().DocumentHeader()).Current();
    const QVariant proposed = header ? header.Value("No") : QVariant();
    const auto number = [&](const QVariant& value) {
        const QScopedValueRollback silent(quiet, true);
        if (header) header["No"] = value;
        if (header && !entity.number.isEmpty()) row[entity.number] = value;
    };
    try {
        db.ApplyUpdatesInTransaction(sets, [&] {
            CheckInSave();
            if (header) number(QString::number(db.TakeTransactionNo(entity.document)));
        });
    } catch (const CommitUnanswered& lost) {
        number(proposed);
        unanswered = Unanswered{lost.transaction, saved};
        throw;
    } catch (...) {
        number(proposed);
        throw;
    }
    key = saved;
}

void EntityModule::FormDelete()
{
    if (IsNew()) return;
    const QVariant deleted = key;
    try {
        if (entity.remove) {
            entity.remove(db, deleted);
            db.Tell({main->table.name});
        } else {
            main->set->Remove(main->set->Current());
            db.ApplyUpdatesInTransaction({main->set.get()});
        }
    } catch (...) {
        FormShowRecord(deleted);
        throw;
    }
}

// Asks when the stored record on show has other changes than in this field.
bool EntityModule::MayLeave(const QString& field) const
{
    bool otherChanges = false;
    for (const auto& part : parts) {
        RecordSet& set = *part->set;
        if (&set != &SetOf(field)) {
            otherChanges |= !part->onlyShown && set.IsChanged();
            continue;
        }
        for (const Row& row : set.Rows())
            for (int c = 0; c < set.columnCount(); ++c)
                otherChanges |= !row.IsNew() && set.Stored(c) && set.ColumnName(c) != ColumnOf(field) && row.Changed(set.ColumnName(c));
    }
    return IsNew() || !otherChanges || ask->Yes("Changes were made. Do you really want to open the other record");
}

bool EntityModule::ShowOther(const QVariant& other, const QString& field)
{
    if (other == key) return true;
    if (!MayLeave(field)) return false;
    FormShowRecord(other);
    return true;
}

// ---- Rules

void EntityModule::Change(Row row, const QString& column, const QVariant& old)
{
    if (quiet) return;
    if (unanswered) unanswered->changedSince = true;
    const auto part = std::find_if(parts.begin(), parts.end(), [&](const auto& p) { return p->set.get() == &row.In(); });
    const Wave::Step step{row, (*part)->Name(), column, old};
    if (wave) return wave->steps.push_back(step);
    wave = std::make_unique<Wave>();
    wave->steps.push_back(step);
    try {
        OpenSame(column);
        if (wave->other.isNull()) RunRules();
    } catch (...) {
        quiet = true;
        for (auto s = wave->steps.rbegin(); s != wave->steps.rend(); ++s)
            if (!s->column.isEmpty()) s->row[s->column] = s->old;
        quiet = false;
        wave.reset();
        emit Waved();
        throw;
    }
    const QVariant other = wave->other;
    const bool filledQuietly = wave->filledQuietly;
    wave.reset();
    if (filledQuietly) ShowRules();
    if (!other.isNull()) FormShowRecord(other);
    emit Waved();
}

// From top to bottom, each rule once for every changed row; what it writes wakes only the rules below.
void EntityModule::RunRules()
{
    const QString mainSet = main->Name();
    for (const Rule& rule : entity.rules) {
        const QString first = rule.when[0].section('.', 0, 0);
        Part* part = Find(first);
        if (!part) part = main;
        std::vector<Row> rows;
        bool woken = false;
        for (const Wave::Step& step : wave->steps)
            for (const QString& name : rule.when)
                if (Wave::Names(name, mainSet, step)) {
                    woken = true;
                    if (&step.row.In() == part->set.get() && !step.row.IsRemoved() && std::find(rows.begin(), rows.end(), step.row) == rows.end())
                        rows.push_back(step.row);
                }
        if (woken && rows.empty() && part->set->Current()) rows.push_back(part->set->Current());
        for (const Row& row : rows) rule.then(row);
    }
}

// When a record is shown the same rules run, but nothing has changed: they offer choices and fill columns that are not stored.
void EntityModule::ShowRules()
{
    wave = std::make_unique<Wave>();
    wave->showing = true;
    for (auto& part : parts) part->set->onlyFigures = true;
    const auto end = [&] {
        for (auto& part : parts) part->set->onlyFigures = false;
        wave.reset();
    };
    try {
        for (const Rule& rule : entity.rules) {
            Part* part = Find(rule.when[0].section('.', 0, 0));
            if (!part) part = main;
            for (int i = 0; i < part->set->Count(); ++i) rule.then(part->set->At(i));
        }
    } catch (...) {
        end();
        throw;
    }
    end();
}

void EntityModule::Quietly(const std::function<void()>& fill)
{
    const auto show = [this] {
        if (wave) wave->filledQuietly = true;
        if (quiet || wave) return;
        ShowRules();
        emit Waved();
    };
    try {
        const QScopedValueRollback silent(quiet, true);
        fill();
    } catch (...) {
        show();    // What was filled before the refusal stays.
        throw;
    }
    show();
}

// The key of another stored record with the same values in the columns of `same`; null if there is none.
QVariant EntityModule::FindSame() const
{
    const QString keyColumn = main->table.name + '.' + main->KeyColumn();
    QStringList terms{keyColumn + " <> :key"};
    Values values{{"key", key.toInt()}};
    for (const QString& name : entity.same) {
        const QVariant value = SetOf(name).Current().Value(ColumnOf(name));
        if (value.isNull()) return {};
        values.push_back({"value" + QString::number(values.size()), value});
        terms << (name.contains('.') ? name : main->table.name + '.' + name) + " = :" + values.back().first;
    }
    QString joins;
    for (const auto& part : parts)
        if (part->companion && part->other == main && part->table.as.isEmpty())
            joins += " join " + part->table.name + " on " + part->table.name + '.' + part->KeyColumn() + " = " + main->table.name + '.' + part->link;
    return db.Value("select " + keyColumn + " from " + main->table.name + joins + " where " + terms.join(" and "), values);
}

// A stored record with the same policy and date opens in place of the one in edit, so that there never are two.
void EntityModule::OpenSame(const QString& column)
{
    if (std::ranges::none_of(entity.same, [&](const QString& name) { return ColumnOf(name) == column; })) return;
    if (const QVariant found = FindSame(); !found.isNull()) OpenOther(found);
}

void EntityModule::OpenOther(const QVariant& other)
{
    if (!wave || wave->showing || other == key) return;
    const Wave::Step& typed = wave->steps.front();
    if (!MayLeave(typed.set + '.' + typed.column)) throw Abort{};
    wave->other = other;
}

bool EntityModule::Woke(Row row, const QString& field)
{
    if (!wave || wave->showing) return false;
    const auto part = std::find_if(parts.begin(), parts.end(), [&](const auto& p) { return p->set.get() == &row.In(); });
    const QString name = field.contains('.') || Find(field) ? field : (*part)->Name() + '.' + field;
    return std::any_of(wave->steps.begin(), wave->steps.end(), [&](const Wave::Step& step) {
        return Wave::Names(name, main->Name(), step) && (&step.row.In() != &row.In() || step.row == row);
    });
}

void EntityModule::Offer(Row row, const QString& field, const Codes& choices, bool select)
{
    offers[{row.Id(), field.toLower()}] = choices;
    if (select && choices.size() == 1 && wave && !wave->showing) row.Set(field, choices[0].second);
}

const Codes* EntityModule::Offered(Row row, const QString& column) const
{
    const auto found = offers.find({row.Id(), ColumnOf(column).toLower()});
    return found == offers.end() ? nullptr : &found->second;
}

std::unique_ptr<EntityModule> MakeModule(Database& db, const Entity& entity)
{
    return entity.module ? entity.module(db) : std::make_unique<EntityModule>(db, entity);
}
