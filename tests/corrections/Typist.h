#pragma once
#include "fixtures/Dice.h"
#include "platform/data/Show.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include <random>

// An agent enters a record from a paper. Typed at once it must be the same as after any number of slips that he has put right.
namespace corrections {

// What an agent might type into a field now. Null: he leaves it alone.
using Pick = std::function<QVariant(EntityModule&, sample::Dice&)>;

// A field that the agent types, or something that he does in a dialog.
struct Input {
    QString name;    // "Term", or "InsuranceTransaction.Date" for a field of another set.
    Pick pick;
    int often = 100;    // The percentage of the records in which he types it.
    std::function<QVariant(EntityModule&)> read{};
    std::function<void(EntityModule&, const QVariant&)> type{};
    std::function<bool(EntityModule&)> isOpen{};    // The screen lets him type there now.

    bool IsOpenIn(EntityModule& module) const { return !isOpen || isOpen(module); }
};

struct Document {
    QString name;
    std::function<std::unique_ptr<EntityModule>()> module;
    std::vector<Input> inputs;                      // From the top of the dialog to its end.
    std::function<void(EntityModule&)> finish{};    // What the save does before it stores the record.
};

inline Row RowOf(EntityModule& module, const QString& column)
{
    RecordSet& set = module.SetOf(column);
    return set.Current() ? set.Current() : set.Add();
}

inline QString Shown(const QVariant& value)
{
    return value.isNull()                           ? "empty"
           : value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToText()
           : value.typeId() == QMetaType::QDate     ? FormatDate(value.toDate())
                                                    : '"' + value.toString() + '"';
}

// All that the dialog shows, but for what stands in hidden boxes. An amount of 0 and none look alike.
inline QStringList ShownBy(EntityModule& module)
{
    QStringList shown;
    const std::function<void(const Fields&, const QString&)> add = [&](const Fields& fields, const QString& grid) {
        for (const Field& field : fields) {
            const QString column = EntityModule::ColumnOf(field.column);
            if (!field.fields.empty()) add(field.fields, field.column.isEmpty() ? grid : field.column);
            if (column.isEmpty() || !field.fields.empty() || field.Is(entity::Hidden) || column == "QuotationNo") continue;
            for (const Row& row : grid.isEmpty() ? std::vector{RowOf(module, field.column)} : module.Set(grid).Rows()) {
                if (field.only && field.only->hide && !field.only->holds(row)) continue;
                const bool isOwnKey = row.Value(column).typeId() == QMetaType::Int && row.Int(column) < 0;
                const QString value = isOwnKey ? "own" : Shown(row.Value(column));
                shown << grid + '.' + column + " = " + (value == "0" || value == "\"\"" ? "empty" : value);
            }
        }
    };
    for (const entity::Page& page : module.entity.pages) add(page.fields, {});
    return shown;
}

// The record in edit, and which fields the agent has typed into it.
struct Entry {
    // Without a key it is a new record.
    Entry(const Document& document, QStringList& story, const QVariant& key = {}) : of(document), story(story), module(document.module())
    {
        key.isNull() ? module->FormRefresh() : module->FormShowRecord(key);
    }

    QVariant Read(const Input& input) { return input.read ? input.read(*module) : RowOf(*module, input.name)[EntityModule::ColumnOf(input.name)]; }

    void Type(size_t field, const QVariant& value)
    {
        const Input& input = of.inputs[field];
        if (!input.IsOpenIn(*module)) return;
        const QString refusal = RefusalOf([&] {
            if (input.type)
                input.type(*module, value);
            else
                RowOf(*module, input.name)[EntityModule::ColumnOf(input.name)] = value;
        });
        story << "    " + input.name + " = " + Shown(value) + (refusal.isEmpty() ? "" : "    refused: " + refusal);
        if (refusal.isEmpty()) typed.insert(field);
    }

    void TypeAny(size_t field, sample::Dice& dice)
    {
        const Input& input = of.inputs[field];
        if (!input.IsOpenIn(*module)) return;
        if (const QVariant value = input.pick(*module, dice); !value.isNull()) Type(field, value);
    }

    void TypeAll(sample::Dice& dice)
    {
        for (size_t field = 0; field < of.inputs.size(); ++field)
            if (dice.Chance(of.inputs[field].often)) TypeAny(field, dice);
    }

    // What stood in a box before it was closed is no answer.
    bool IsClosed(const QString& set, const QString& column)
    {
        const QString name = &module->Set(set) == &module->Set() ? column : set + '.' + column;
        const auto input = std::ranges::find(of.inputs, name, &Input::name);
        return input != of.inputs.end() && input->isOpen && !input->isOpen(*module);
    }

    // All that would be stored, but for the keys of the rows.
    QStringList Stored()
    {
        QStringList all;
        std::vector<entity::Table> tables = module->entity.tables;
        if (!module->entity.document.isEmpty()) tables.push_back({"InsuranceTransaction"});
        const auto isOwn = [&](const QString& table) { return std::ranges::count(tables, table, &entity::Table::name) > 0; };
        for (const entity::Table& table : tables) {
            const QString name = table.as.isEmpty() ? table.name : table.as;
            QStringList rows;
            for (const Row& row : module->Set(name).Rows()) {
                QStringList cells;
                for (const ColumnInfo& column : Schema::Get().Find(table.name)->columns) {
                    const bool isKey = column.key || (column.refTable.isEmpty() && column.name.endsWith("InternalNo"));
                    if (column.name == "PricedFor") continue;    // Only the save notes it.
                    if (!isOwn(column.refTable) && !isKey && row.Has(column.name) && !IsClosed(name, column.name))
                        cells << column.name + " = " + Shown(row.Value(column.name));
                }
                if (!cells.isEmpty()) rows << name + ": " + cells.join(", ");
            }
            // A table with one row tells its values one by one.
            all += rows.size() == 1 ? rows[0].replace(", ", "\n" + name + ": ").split('\n') : rows;
        }
        all.sort();
        return all;
    }

    const Document& of;
    QStringList& story;
    std::unique_ptr<EntityModule> module;
    std::set<size_t> typed;
};

// What a record's paper has in the fields in which the agent types.
struct Paper {
    Paper() = default;
    explicit Paper(Entry& entry)
    {
        for (size_t field = 0; field < entry.of.inputs.size(); ++field)
            if (entry.of.inputs[field].IsOpenIn(*entry.module)) fields[field] = entry.Read(entry.of.inputs[field]);
    }
    // False: the dialog doesn't take all of it.
    bool CompareWith(Entry& entry, std::optional<size_t> butNot = {}) const
    {
        const auto differs = [&](const auto& cell) {
            const Input& input = entry.of.inputs[cell.first];
            return cell.first != butNot && input.IsOpenIn(*entry.module) && entry.Read(input) != cell.second;
        };
        for (int round = 0; round < 3; ++round)
            for (const auto& cell : fields)
                if (differs(cell)) entry.Type(cell.first, cell.second);
        return std::ranges::none_of(fields, differs);
    }
    std::map<size_t, QVariant> fields;
};

// At last he compares what he has typed with the paper, from top to bottom, and once more if that has changed something above.
inline void CompareWithPaper(Entry& corrected, Entry& right)
{
    const std::vector<Input>& inputs = right.of.inputs;
    for (int round = 0; round < 3; ++round)
        for (size_t field = 0; field < inputs.size(); ++field) {
            if (!right.typed.contains(field) && !corrected.typed.contains(field)) continue;
            const QVariant wanted = right.Read(inputs[field]);
            if (const QVariant is = corrected.Read(inputs[field]); is != wanted || is.isNull() != wanted.isNull()) corrected.Type(field, wanted);
        }
}

// What only one of two lists has.
inline QStringList Differences(const QStringList& right, const QStringList& corrected)
{
    QStringList differences;
    for (const QString& value : right)
        if (!corrected.contains(value)) differences << "lost     " + value;
    for (const QString& value : corrected)
        if (!right.contains(value)) differences << "stayed   " + value;
    return differences;
}

// The same of what two records would store.
inline QStringList Differences(Entry& right, Entry& corrected)
{
    if (const auto& finish = right.of.finish) {
        const QString refusal = RefusalOf([&] { finish(*right.module); });
        const QString ofCorrected = RefusalOf([&] { finish(*corrected.module); });
        // What can't be entered a second time came up as it is stored where its date was typed.
        if (!refusal.isEmpty() && right.module->IsNew() && !corrected.module->IsNew()) return {};
        if (refusal != ofCorrected) return {"refused  = " + refusal, "refused when corrected  = " + ofCorrected};
        if (!refusal.isEmpty()) {
            right.story << "the save: " + refusal;
            return {};
        }
    }
    return Differences(right.Stored(), corrected.Stored());
}

// Enters one record twice, at once and with slips. `story` gets all that was typed.
inline QStringList DifferencesAfterSlips(const Document& document, unsigned seed, QStringList& story)
{
    sample::Dice dice(seed);
    story << document.name + ", typed at once:";
    Entry right(document, story);
    right.TypeAll(dice);

    story << "with corrections:";
    Entry corrected(document, story);
    for (size_t field = 0; field < document.inputs.size(); ++field)
        if (right.typed.contains(field) && dice.Chance(60))
            corrected.Type(field, right.Read(document.inputs[field]));
        else if (dice.Chance(document.inputs[field].often))
            corrected.TypeAny(field, dice);
    for (int slips = dice.Roll(0, 3); slips > 0; --slips) {
        const size_t field = size_t(dice.Roll(0, int(document.inputs.size()) - 1));
        dice.Chance(25) ? corrected.Type(field, QVariant()) : corrected.TypeAny(field, dice);
    }
    CompareWithPaper(corrected, right);
    return Differences(right, corrected);
}

// Enters one record twice, from top to bottom and in any order.
inline QStringList DifferencesInAnotherOrder(const Document& document, unsigned seed, QStringList& story)
{
    sample::Dice dice(seed);
    story << document.name + ", from top to bottom:";
    Entry right(document, story);
    right.TypeAll(dice);

    story << "in another order:";
    Entry other(document, story);
    std::vector<size_t> order(right.typed.begin(), right.typed.end());
    std::ranges::shuffle(order, std::mt19937(seed));
    for (const size_t field : order) other.Type(field, right.Read(document.inputs[field]));
    CompareWithPaper(other, right);
    return Differences(right, other);
}

// Enters one new record twice and types another value into one of its fields: over the former one, and once that is emptied.
inline QStringList DifferencesByEmptying(const Document& document, unsigned seed, QStringList& story)
{
    const std::vector<Input>& inputs = document.inputs;
    std::map<size_t, QVariant> usual;    // What stood there by itself. Typed again, it takes back what was typed over it.
    const auto enter = [&](const QString& how) {
        story << document.name + ", " + how;
        sample::Dice dice(seed);
        auto entry = std::make_unique<Entry>(document, story);
        for (size_t field = 0; field < inputs.size(); ++field) {
            if (!dice.Chance(inputs[field].often)) continue;
            usual[field] = entry->Read(inputs[field]);
            entry->TypeAny(field, dice);
        }
        return entry;
    };
    const auto over = enter("typed over:");
    if (over->typed.empty() || !over->module->IsNew()) return {};
    sample::Dice dice(seed + 1);
    const size_t field = dice.Pick(std::vector(over->typed.begin(), over->typed.end()));
    const QVariant before = over->Read(inputs[field]),
                   value = inputs[field].IsOpenIn(*over->module) ? inputs[field].pick(*over->module, dice) : QVariant();
    if (before.isNull() || value.isNull() || value == before || value == usual[field]) return {};
    over->Type(field, value);
    if (story.last().contains("refused")) return {};

    const auto emptied = enter("emptied first:");
    for (const QVariant& typed : {QVariant(), value}) emptied->Type(field, typed);
    return Differences(over->Stored(), emptied->Stored());
}

// The name of what was entered, and what it has or lacks because of the corrections. `story` gets all that was typed.
using Trial = std::function<std::pair<QString, QStringList>(int seed, QStringList& story)>;

// CORRECTIONS sets another number of records. Of many, only the kinds of differences are told, each with the SEED of a record that shows it.
inline void TryEach(int records, const Trial& trial)
{
    if (qEnvironmentVariableIsSet("CORRECTIONS")) records = qEnvironmentVariableIntValue("CORRECTIONS");
    const int first = qEnvironmentVariableIntValue("SEED");
    const bool tellsKinds = records >= 100 && qEnvironmentVariableIsSet("CORRECTIONS");
    std::map<QString, std::pair<int, int>> kinds;
    for (int seed = first; seed < first + records; ++seed) {
        Answers answers;
        QStringList story;
        const auto [name, differences] = trial(seed, story);
        if (!differences.isEmpty() && !tellsKinds) ADD_FAILURE() << "SEED=" << seed << '\n' << qPrintable((story + differences).join('\n'));
        for (const QString& difference : differences) {
            auto& [count, example] = kinds[name + ": " + difference.section(" = ", 0, 0)];
            if (!count++) example = seed;
        }
    }
    if (!tellsKinds || kinds.empty()) return;
    QStringList told;
    for (const auto& [kind, found] : kinds) told << QString("%1  %2  SEED=%3").arg(found.first).arg(kind).arg(found.second);
    ADD_FAILURE() << kinds.size() << " kinds of differences\n" << qPrintable(told.join('\n'));
}

// What one document has or lacks.
using Question = std::function<QStringList(const Document& document, unsigned seed, QStringList& story)>;

// Asks it of each document in turn.
inline void Try(const std::vector<Document>& documents, int records, const Question& question = DifferencesAfterSlips)
{
    TryEach(records, [&](int seed, QStringList& story) {
        const Document& document = documents[size_t(seed) % documents.size()];
        return std::pair(document.name, question(document, unsigned(seed), story));
    });
}

inline Pick AnyOf(const QVariantList& values)
{
    return [values](EntityModule&, sample::Dice& dice) { return dice.Pick(values); };
}

inline Pick AnyFrom(const QString& sql)
{
    return [sql](EntityModule& module, sample::Dice& dice) {
        RecordSet rows(module.Base(), sql);
        rows.Open();
        return rows.Count() ? rows.Value(dice.Roll(0, rows.Count() - 1), 0) : QVariant();
    };
}

inline Pick AnyOffered(const QString& column)
{
    return [column](EntityModule& module, sample::Dice& dice) {
        const Codes* offered = module.Offered(RowOf(module, column), column);
        return offered && !offered->empty() ? dice.Pick(*offered).second : QVariant();
    };
}

// One of the choices offered. Where the plan offers none, the value on the paper is typed.
inline Pick AnyOfferedOr(const QString& column, const QVariantList& typed)
{
    return [=](EntityModule& module, sample::Dice& dice) {
        const QVariant offered = AnyOffered(column)(module, dice);
        return offered.isNull() && module.Set().Current().Has("PlanInternalNo") ? dice.Pick(typed) : offered;
    };
}

inline Pick AnyDay(int daysAgo)
{
    return [daysAgo](EntityModule&, sample::Dice& dice) { return QVariant(Today().addDays(-dice.Roll(0, daysAgo))); };
}

}
