#include "platform/data/AskOnce.h"
#include "platform/entity/Declined.h"
#include "platform/entity/Typing.h"
#include <QScopedValueRollback>

// How an EntityModule runs its rules.

using namespace entity;

// Every change of a set comes here: what the user enters, and what the rules make of it.
void EntityModule::Change(Row row, const QString& column, const QVariant& old)
{
    if (quiet) return;
    const AskOnce once;
    if (unanswered) unanswered->changedSince = true;
    if (!wave) return typing->Take(row, column, old);
    wave->steps.push_back({row, PartOf(row.In()).Name(), column});
    if (wave->showing || column.isEmpty()) return;
    // What a rule makes of a value that the user has just typed is still his.
    if (wave->isEmptied || !wave->steps.front().IsIn(row, column)) NoteTyped(row, column, {});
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
    const AskOnce once;
    wave = std::make_unique<Wave>();
    wave->showing = true;
    for (auto& part : parts) part->set->onlyExtra = true;
    const auto end = [&] {
        for (auto& part : parts) part->set->onlyExtra = false;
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
    if (!quiet && !wave)
        for (auto& part : parts) part->linesEntered |= part->IsLines();
    try {
        const QScopedValueRollback silent(quiet, true);
        fill();
    } catch (...) {
        show();    // What was filled before the refusal stays.
        throw;
    }
    show();
}

// The key of another stored record with the same values in the columns of `same`; null if there is none. Under its own name a record is itself, also
// in an older book that has a second one of that name.
QVariant EntityModule::FindSame() const
{
    if (std::ranges::none_of(entity.same, [this](const QString& name) { return SetOf(name).Current().Changed(ColumnOf(name)); })) return {};
    const QString keyColumn = main->table.name + '.' + main->KeyColumn();
    QStringList terms{keyColumn + " <> :key"};
    Values values{{"key", key.toInt()}};
    for (const QString& name : entity.same) {
        const QVariant value = SetOf(name).Current().Value(ColumnOf(name));
        if (value.isNull()) return {};
        values.push_back({"value" + QString::number(values.size()), value});
        terms << (name.contains('.') ? name : main->table.name + '.' + name) + " = :" + values.back().first;
    }
    if (!entity.document.isEmpty()) {    // Documents of another type may keep rows in the same table.
        terms << Schema::Get().DocumentHeader() + ".Type = :type";
        values.push_back({"type", entity.document});
    }
    QString joins;
    for (const auto& part : parts)
        if (part->companion && part->other == main && part->table.as.isEmpty())
            joins += " join " + part->table.name + " on " + part->table.name + '.' + part->KeyColumn() + " = " + main->table.name + '.' + part->link;
    RecordSet found(db, "select " + main->table.name + ".* from " + main->table.name + joins + " where " + terms.join(" and "), main->table.name);
    found.Open(values);
    for (const Row& stored : found.Rows())
        if (!entity.standsBeside || !entity.standsBeside(main->set->Current(), stored)) return stored.Value(main->KeyColumn());
    return {};
}

// A stored record with the same policy and date opens in place of the one in edit, so that there never are two.
void EntityModule::OpenSame()
{
    if (typing->repeats) return;
    if (const QVariant same = FindSame(); !same.isNull()) OpenOther(same);
}

void EntityModule::OpenOther(const QVariant& other)
{
    if (!wave || wave->showing || typing->repeats || other == key) return;
    const Wave::Step& typed = wave->steps.front();
    if (!MayLeave(typed.set + '.' + typed.column)) throw Declined{};
    wave->other = other;
}

bool EntityModule::IsAmong(const QStringList& names, Row row, const QString& column) const
{
    return std::ranges::any_of(names, [&](const QString& name) { return &SetOf(name) == &row.In() && ColumnOf(name) == column; });
}

bool EntityModule::Woke(Row row, const QString& field)
{
    if (!wave || wave->showing) return false;
    const QString name = field.contains('.') || Find(field) ? field : PartOf(row.In()).Name() + '.' + field;
    return std::any_of(wave->steps.begin(), wave->steps.end(), [&](const Wave::Step& step) {
        return Wave::Names(name, main->Name(), step) && (&step.row.In() != &row.In() || step.row == row);
    });
}

void EntityModule::Offer(Row row, const QString& field, const Codes& choices, bool select)
{
    undo->Put(offers, {row.Id(), field.toLower()}, choices);
    if (select && choices.size() == 1 && wave && !wave->showing) row.Set(field, choices[0].second);
}

void EntityModule::NoteTyped(Row row, const QString& field, const QVariant& typed) { typedValues.Note(*undo, row, field, typed); }

const Codes* EntityModule::Offered(Row row, const QString& column) const
{
    const auto found = offers.find({row.Id(), ColumnOf(column).toLower()});
    return found == offers.end() ? nullptr : &found->second;
}
