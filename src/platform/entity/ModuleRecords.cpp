#include "platform/data/AskOnce.h"
#include "platform/entity/ModuleParts.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "platform/system/Try.h"
#include <QScopedValueRollback>

// How an EntityModule starts, shows, saves and deletes its record.

using namespace entity;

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
    const AskOnce once;
    offers.clear();
    for (auto& part : parts) {
        part->entered.clear();
        part->completed.clear();
    }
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
        AskOnce::Questions sets;
        for (const auto& part : parts)    // A document's header has the key of the document.
            if (!part->set->Sql().isEmpty() && (!part->companion || (part->other == main && part->link == main->KeyColumn())))
                sets.push_back({part->set->Sql(), {{"key", wanted}}});
        AskOnce::Ahead(db, sets);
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
    Refuse(key.isNull(), "This record does not exist any more");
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
    db.Tell(tables, {{main->table.name, {last.key}}});
    FormShowRecord(last.key);
    Refuse(last.changedSince, "The record was saved before the connection was lost. Please make your later changes again.");
    return true;
}

// Runs inside the transaction of the save, before anything is written.
void EntityModule::CheckInSave()
{
    if (!IsNew())
        Refuse(!db.Int("select count(*) from " + main->table.name + " where " + main->KeyColumn() + " = :key", {{"key", key}}),
               "This record does not exist any more");
    if (std::ranges::any_of(entity.same, [this](const QString& name) { return SetOf(name).Current().Changed(ColumnOf(name)); }))
        Refuse(!FindSame().isNull(), "Another user has just saved this record", entity.same.front());
    if (entity.recheck) entity.recheck(main->set->Current());
}

void EntityModule::FormSave()
{
    if (WasSavedUnanswered()) return;
    const Row row = main->set->Current();
    Refuse(!row, "The record could not be read. Please open it again.");
    const auto chooseAgain = [this](const QString& field) {
        const Row chosen = SetOf(field).Current();
        Change(chosen, ColumnOf(field), chosen.Value(ColumnOf(field)));
    };
    try {
        if (entity.check) entity.check(row);
        if (entity.recheck) entity.recheck(row);
    } catch (const Outdated& refusal) {
        chooseAgain(refusal.field);
        throw;
    }
    if (!entity.HasRecord()) {
        for (auto& part : parts)
            for (const Row& line : part->set->Rows()) part->set->Post(line);
        const QScopedValueRollback silent(quiet, true);
        return entity.save(row);
    }
    for (auto& part : parts)    // a companion that was missing
        if (part->companion && part->other->set->Count() > 0 && part->set->Count() > 0) {
            const QScopedValueRollback silent(quiet, true);
            part->other->set->Current()[part->link] = part->set->At(0).Value(part->KeyColumn());
        }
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
            db.Tell({}, {{main->table.name, {saved}}});
            if (header) number(QString::number(db.TakeTransactionNo(entity.document)));
        });
    } catch (const CommitUnanswered& lost) {
        number(proposed);
        unanswered = Unanswered{lost.transaction, saved};
        throw;
    } catch (const Outdated& refusal) {
        number(proposed);
        chooseAgain(refusal.field);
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
            otherChanges |= !part->onlyShown && (part->IsChanged() || part->HasEntered());
            continue;
        }
        otherChanges |= part->HasEntered(ColumnOf(field));
        for (const Row& row : set.Rows())
            for (int c = 0; c < set.columnCount(); ++c) {
                const QString& column = set.ColumnName(c);
                otherChanges |= !row.IsNew() && set.Stored(c) && column != ColumnOf(field) &&
                                row.Value(column) != part->completed.value(column, row.Before(column));
            }
    }
    return IsNew() || !otherChanges || ask->MayLose("Changes were made. Do you really want to open the other record");
}

bool EntityModule::ShowOther(const QVariant& other, const QString& field)
{
    if (other == key) return true;
    if (!MayLeave(field)) return false;
    FormShowRecord(other);
    return true;
}
