#include "platform/data/AskOnce.h"
#include "platform/entity/Declined.h"
#include "platform/entity/Outdated.h"
#include "platform/entity/SharedRows.h"
#include "platform/entity/Typing.h"
#include "platform/system/Ask.h"
#include "platform/system/Try.h"
#include <QScopedValueRollback>
#include <ranges>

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
    typing->Forget();
    typedValues = {};
    offers.clear();
    for (auto& part : parts) {
        part->linesEntered = false;
        part->completed.clear();
    }
    unanswered.reset();
    const QScopedValueRollback noNotes(undo->isOff, true);
    try {
        {
            const QScopedValueRollback silent(quiet, true);
            read();
            if (!std::exchange(checked, true)) CheckDeclaration();
            Complete();
        }
        ShowRules();
    } catch (...) {
        key = {};
        for (auto& part : parts) part->set->Clear();
        emit Lost();
        throw;
    }
    emit Shown();
}

void EntityModule::FormRefresh()
{
    found.reset();
    Load([this] {
        key = {};
        for (auto& part : parts) part->OpenEmpty();
        main->set->Add();
    });
}

void EntityModule::FormShowRecord(const QVariant& record)
{
    const QVariant wanted = record;    // The caller may hand over a value of a row that is about to go.
    if (wanted != key) found.reset();
    Load([&] {
        AskOnce::Questions sets;
        for (const auto& part : parts)    // A document's header has the key of the document.
            if (!part->isShared && !part->set->Sql().isEmpty() && (!part->companion || (part->other == main && part->link == main->KeyColumn())))
                sets.push_back({part->set->Sql(), {{"key", wanted}}});
        AskOnce::Ahead(db, sets);
        main->set->Open({{"key", wanted}});
        key = main->set->Current().Value(main->KeyColumn());
        if (key.isNull()) {
            for (auto& part : parts) part->OpenEmpty();
            return void(main->set->Add());
        }
        for (auto& part : parts | std::views::reverse)    // A row stands before those that refer to it.
            if (part->isShared)
                part->OpenEmpty();
            else if (part.get() != main)
                Open(*part, part->companion ? part->other->set->Current().Value(part->link) : key);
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
    if (!FindSame().isNull()) Refuse(true, "Another user has just saved this record", entity.same.front());
    if (entity.recheck) entity.recheck(main->set->Current());
}

// Documents take effect in the order of their keys, and a key is taken when the document is begun. So one that others have overtaken gets the
// newest. Whatever else of the record names it follows.
void EntityModule::ChangeKey(const QVariant& named, const QVariant& to)
{
    const QVariant from = named;    // The row that it was read from changes, too.
    const QString& header = Schema::Get().DocumentHeader();
    const std::function<bool(const ColumnInfo&)> namesDocument = [&](const ColumnInfo& c) {
        return c.refTable == header || (!c.refTable.isEmpty() && namesDocument(*Schema::Get().Find(c.refTable)->Find(c.refColumn)));
    };
    for (auto& part : parts)
        for (int i = 0; from != to && i < part->set->columnCount(); ++i) {
            const ColumnInfo* column = part->set->Stored(i);
            if (!column || !((part->table.name == header && column->key) || namesDocument(*column))) continue;
            for (const Row& row : part->set->Rows())
                if (row.Value(column->name) == from) row[column->name] = to;
        }
}

void EntityModule::FormSave()
{
    if (WasSavedUnanswered()) return;
    const Row row = main->set->Current();
    Refuse(!row, "The record could not be read. Please open it again.");
    const Typing::Check check(*typing);
    const auto chooseAgain = [this](const QString& field) {
        undo->began = undo->Now();
        const Row chosen = SetOf(field).Current();
        const bool wasNew = IsNew();
        Change(chosen, ColumnOf(field), chosen.Value(ColumnOf(field)));
        Refuse(wasNew && !IsNew(), "Another user has just saved this record. It is open now.");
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
        typing->Forget();    // Also of a save that is cancelled half-way: what it has done by then must not be taken back.
        return entity.save(row);
    }
    for (auto& part : parts)    // a companion that was missing
        if (part->companion && part->other->set->Count() > 0 && part->set->Count() > 0) {
            const QScopedValueRollback silent(quiet, true);
            part->other->set->Current()[part->link] = part->set->At(0).Value(part->KeyColumn());
        }
    std::vector<RecordSet*> sets;
    std::vector<std::unique_ptr<RecordSet>> shared;    // What others have changed there meanwhile is no reason to refuse this record.
    for (auto& part : parts) {
        if (!part->isShared) sets.push_back(part->set.get());
        if (!part->isShared || !part->set->IsChanged()) continue;
        sets.push_back(shared.emplace_back(std::make_unique<RecordSet>(db, part->set->Sql(), part->table.name)).get());
        CopyChanges(*part->set, *sets.back());
    }
    const QString& headers = Schema::Get().DocumentHeader();
    const Row header = entity.document.isEmpty() || !IsNew() ? Row() : Set(headers).Current();
    const QString headerKey = header ? Find(headers)->KeyColumn() : QString();
    const QVariant proposed = header ? header.Value("No") : QVariant(), begun = header ? header.Value(headerKey) : QVariant();
    const auto identify = [&](const QVariant& number, const QVariant& documentKey) {
        if (!header) return;
        const QScopedValueRollback silent(quiet, true);
        header["No"] = number;
        if (!entity.number.isEmpty()) row[entity.number] = number;
        ChangeKey(header.Value(headerKey), documentKey);
    };
    QVariant saved;
    try {
        db.ApplyUpdatesInTransaction(sets, [&] {
            CheckInSave();
            if (header) {
                const bool isOvertaken = db.Int("select max(" + headerKey + ") from " + headers) > begun.toInt();
                identify(QString::number(db.TakeTransactionNo(entity.document)), isOvertaken ? QVariant(db.GetNextId(headers)) : begun);
            }
            saved = row.Value(main->KeyColumn());
            for (auto& part : parts) part->set->OpensWith({{"key", part->companion ? part->set->Current().Value(part->KeyColumn()) : saved}});
            db.Tell({}, {{main->table.name, {saved}}});
        });
    } catch (CommitUnanswered& lost) {
        identify(proposed, begun);
        unanswered = Unanswered{lost.transaction, saved};
        lost.message = "The connection to the database was lost while saving. Please save again: nothing will be stored twice.";
        throw;
    } catch (const Outdated& refusal) {
        identify(proposed, begun);
        chooseAgain(refusal.field);
        throw;
    } catch (...) {
        identify(proposed, begun);
        throw;
    }
    key = saved;
    for (auto& part : parts)
        if (part->isShared) part->set->Clear();
    typing->Forget();    // The rows were read anew.
    typedValues = {};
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

// Asks before another record takes the place of what the user has entered. Of a new record he may lose what he typed to find the other one:
// the name in this field, or the policy and date. Of a stored one, only what he typed in this field.
bool EntityModule::MayLeave(const QString& field) const
{
    QStringList names{ColumnOf(field)};
    for (const QString& name : entity.same) names << ColumnOf(name);
    const auto hasChangedRows = [&](const Part& part) {
        const std::vector<Row> rows = part.set->Rows();
        return std::ranges::any_of(rows, [&](const Row& row) {
            for (int c = 0; !row.IsNew() && c < part.set->columnCount(); ++c) {
                const QString& column = part.set->ColumnName(c);
                if (part.set->Stored(c) && column != ColumnOf(field) && row.Value(column) != part.completed.value(column, row.Before(column)))
                    return true;
            }
            return false;
        });
    };
    const bool losesMore = std::ranges::any_of(parts, [&](const auto& part) {
        if (part->onlyShown) return false;
        if (IsNew()) return typing->HasEntered(*part, names) || (part->linesEntered && part->IsChanged());
        return part->set.get() == &SetOf(field) ? typing->HasEntered(*part, {ColumnOf(field)}) || hasChangedRows(*part)
                                                : typing->HasEntered(*part) || part->IsChanged();
    });
    return !losesMore || ask->MayLose("Changes were made. Do you really want to open the other record");
}

bool EntityModule::ShowOther(const QVariant& other, const QString& field, Naming naming)
{
    if (other == key) return true;
    if (!MayLeave(field)) return false;
    ShowFound(other, naming == Typed ? QStringList(field) : QStringList());
    return true;
}

// `by`: the columns that brought the record up by itself. Without any, the user has chosen it.
void EntityModule::ShowFound(const QVariant& other, const QStringList& by)
{
    const QVariant before = found ? found->before : key;
    FormShowRecord(other);
    if (!by.isEmpty() && other != before) found = Found{by, before};
}

// Lines belong to the record in which they were entered, so they don't go with the user to another.
void EntityModule::AskForLines() const
{
    const bool hasLines = std::ranges::any_of(parts, [](const auto& part) { return part->linesEntered && part->IsChanged(); });
    if (hasLines && !ask->MayLose("Changes were made. Do you really want to discard them")) throw Declined{};
}
