#pragma once
#include "corrections/Typist.h"
#include "platform/entity/Screens.h"
#include "platform/forms/editors/NameLists.h"

// A dialog as its fields declare it: where the agent may type, and what he might type there.
namespace corrections {

using namespace entity;
using sample::Dice;

// A record that the field's query offers; what the query asks of the record in edit, it is told.
inline QVariant AnyChosen(QString sql, EntityModule& module, Dice& dice)
{
    Values asked;
    static const QRegularExpression parameter(":([\\w.]+)");
    for (const QRegularExpressionMatch& match : parameter.globalMatch(QString(sql))) {
        const QString name = match.captured(1), plain = QString(name).remove('.');
        asked.push_back({plain, module.SetOf(name).Current().Value(EntityModule::ColumnOf(name))});
        sql.replace(':' + name, ':' + plain);
    }
    RecordSet rows(Db(), sql);
    rows.Open(asked);
    return rows.Count() ? rows.Value(dice.Roll(0, rows.Count() - 1), 0) : QVariant();
}

inline QVariant AnyValue(Type type, int length, Dice& dice)
{
    static const QStringList words{"Asha", "Ravi Kumar", "4", "17", "Mumbai", "B"};
    switch (type) {
    case Type::Int: return dice.Roll(1, dice.Chance(50) ? 5 : 40);
    case Type::Bit: return dice.Chance(50);
    case Type::Money:
    case Type::Number: return dice.Pick(std::vector{1, 50, 1'000, 20'000, 1'00'000, 5'00'000});
    case Type::Date:
    case Type::DateTime: return Today().addDays(dice.Roll(-700, 100));
    case Type::Text: return length ? dice.Pick(words).left(length) : dice.Pick(words);
    case Type::Blob: break;
    }
    return {};
}

inline QVariant AnyEntry(const Field& field, const Screens& screens, EntityModule& module, Dice& dice)
{
    const Row row = RowOf(module, field.column);
    if (const Codes* offered = module.Offered(row, field.column); offered && !offered->empty()) return dice.Pick(*offered).second;
    if (!field.codes.empty()) return dice.Pick(field.codes).second;
    const int column = row.In().ColumnIndex(EntityModule::ColumnOf(field.column));
    const ColumnInfo* stored = row.In().Stored(column);
    const Entity* other = field.pick ? screens.Find(field.pick->entity) : nullptr;
    const Field* name = other ? NameLists::OwnName(*other) : nullptr;
    if (field.pick && !field.pick->sql.isEmpty()) return AnyChosen(field.pick->sql, module, dice);
    if (name) return AnyChosen(NameLists::SqlOfNames(*other, *name), module, dice);
    if (stored && stored->kind.startsWith("numeric")) return dice.Roll(1, 9);    // More may not fit.
    return AnyValue(row.In().ColumnType(column), stored ? stored->length : 0, dice);
}

// What every record has. The proposer and the contact may follow from others, but not at once.
inline bool IsRequired(const Field& field, const QString& table)
{
    const TableInfo* info = Schema::Get().Find(field.column.contains('.') ? field.column.section('.', 0, 0) : table);
    const ColumnInfo* stored = info ? info->Find(EntityModule::ColumnOf(field.column)) : nullptr;
    return field.Is(Required) || (stored && stored->required) || QStringList{"ProposerInternalNo", "ContactPerson"}.contains(field.column);
}

using IsOpen = std::function<bool(EntityModule&)>;

// A column may have several boxes, of which one shows at a time.
inline void Add(std::vector<Input>& inputs, Input input)
{
    const auto known = std::ranges::find(inputs, input.name, &Input::name);
    if (known == inputs.end())
        inputs.push_back(std::move(input));
    else
        known->isOpen = [one = known->isOpen, other = input.isOpen](EntityModule& module) { return one(module) || other(module); };
}

// The boxes of a page or of a grid, whose set is then named, in which the agent types.
inline void AddInputs(std::vector<Input>& inputs, const Fields& fields, const Screens& screens, const QString& table, const IsOpen& isOpen,
                      const QString& set = {})
{
    for (Field field : fields) {
        const QString name = field.column;
        if (!set.isEmpty()) field.column = set + '.' + name;
        const IsOpen isFieldOpen = [=](EntityModule& module) {
            return isOpen(module) && (!field.only || field.only->holds(name.isEmpty() ? module.Set().Current() : RowOf(module, field.column)));
        };
        if (field.Is(ReadOnly) || field.Is(Hidden) || field.Is(Picture) || field.Is(Ticks) || field.Is(FixedOptions) || field.tree) continue;
        if (!field.fields.empty())
            AddInputs(
                inputs, field.fields, screens, table,
                name.isEmpty() ? isFieldOpen
                               : [=](EntityModule& module) {
                                     const int lines = module.Set(name).Count();    // In a new record more are not his own.
                                     return isOpen(module) && (module.IsNew() ? lines <= 1 : lines > 0);
                                 },
                name);
        else if (!name.isEmpty() && name != "Client.Children")    // He keeps them when he is no longer married.
            Add(inputs, {.name = field.column,
                         .pick = [field, &screens](EntityModule& module, Dice& dice) { return AnyEntry(field, screens, module, dice); },
                         .often = IsRequired(field, table) ? 100 : 70,
                         .isOpen = isFieldOpen});
    }
}

inline Document RecordOf(const Entity& entity, const Screens& screens)
{
    Document document{entity.name, [&entity] { return MakeModule(Db(), entity); }, {}};
    for (const Page& page : entity.pages)
        AddInputs(document.inputs, page.fields, screens, entity.MainTable()->name,
                  [&page](EntityModule& module) { return !page.shown || page.shown->holds(module.Set().Current()); });
    document.finish = [](EntityModule& module) {
        if (module.entity.check) module.entity.check(module.Set().Current());
    };
    return document;
}

// All that are entered from their fields alone. Plans, families and bills are entered line by line, as Documents.h tells. A letterhead remembers the
// fonts of the styles that were tried.
inline std::vector<Document> OtherRecords(const Screens& screens)
{
    const QStringList others{"Quotation", "Planner", "GroupPresentation", "BestCombination", "Goal", "CommissionReceipt", "PlanMix", "LetterHead"};
    std::vector<Document> documents;
    for (const Entity* entity : screens.Entities())
        if (entity->HasRecord() && !entity->pages.empty() &&
            std::ranges::none_of(others, [&](const QString& name) { return entity->name.startsWith(name); }))
            documents.push_back(RecordOf(*entity, screens));
    return documents;
}

}
