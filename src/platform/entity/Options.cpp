#include "platform/entity/Options.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Settings.h"

namespace entity {
namespace {
void AddOptions(Fields& fields, const std::vector<Option>& options, int ofAll, int depth)
{
    for (const Option& option : options) {
        const int flags = option.flags | ofAll;
        Field field{option.caption, option.name, Start{bool(flags & On)}};
        field.depth = depth;
        if (flags & OneOf) field.traits.insert(Radio);
        if (!(flags & NotKept) && !option.name.isEmpty())
            field.kept = flags & KeptByName ? option.name : flags & KeptByCaption ? option.caption : QString();
        fields.push_back(field);
        AddOptions(fields, option.below, ofAll, depth + 1);
    }
}

// The other options that have the same parent as this one and are of the same kind: tick boxes, or radio buttons.
std::vector<const Field*> SistersOf(const Field& tree, const QString& name)
{
    const Fields& all = tree.fields;
    const auto own = std::ranges::find(all, name, &Field::column);
    if (own == all.end()) return {};
    auto first = own;
    while (first != all.begin() && (first - 1)->depth >= own->depth) --first;
    std::vector<const Field*> sisters;
    for (auto other = first; other != all.end() && other->depth >= own->depth; ++other)
        if (other != own && other->depth == own->depth && other->Is(Radio) == own->Is(Radio)) sisters.push_back(&*other);
    return sisters;
}

void ReadKept(RecordSet& settings, const Field& field)
{
    settings.newRow = [field, then = settings.newRow](Row row) {
        const bool isAmount = field.start.typeId() == qMetaTypeId<Money>();
        const QVariant kept = PeekRegValue(field.kept, isAmount ? QVariant(field.start.value<Money>().ToDouble()) : field.start);
        const bool isOffered = field.codes.empty() || field.Is(Ticks) ||
                               std::any_of(field.codes.begin(), field.codes.end(), [&](const auto& code) { return code.second == kept; });
        // A radio button is unticked only by the choice of a sister, so that a group never loses its choice.
        if (isOffered && (!field.Is(Radio) || kept != QVariant(false))) row[field.column] = kept;
        if (then) then(row);
    };
}

struct KeptSetting {
    const Field* field;
    std::vector<const Field*> sisters{};    // of an option
};

void AddKept(const Fields& fields, std::vector<KeptSetting>& kept, const Field* tree = nullptr)
{
    for (const Field& field : fields) {
        if (!field.kept.isEmpty()) kept.push_back({&field, tree ? SistersOf(*tree, field.column) : std::vector<const Field*>()});
        if (field.column.isEmpty()) AddKept(field.fields, kept, field.Is(FixedOptions) ? &field : nullptr);
    }
}
}

Field OptionTree(const std::vector<Option>& options, int ofAll)
{
    Field tree{"", "", FixedOptions};
    AddOptions(tree.fields, options, ofAll, 0);
    return tree;
}

void FollowSettings(RecordSet& settings, const Fields& fields)
{
    for (const Field& field : fields) {
        if (!field.kept.isEmpty()) ReadKept(settings, field);
        if (field.column.isEmpty()) FollowSettings(settings, field.fields);
        if (!field.Is(FixedOptions)) continue;
        settings.changed = [field, then = settings.changed](Row row, const QString& column, const QVariant& old) {
            for (const Field* sister : SistersOf(field, column))
                if (sister->Is(Radio) && row.Bit(column)) row[sister->column] = false;
            then(row, column, old);
        };
    }
}

void KeepEntered(const EntityModule& module, const Field& box, const std::function<void()>& enter)
{
    if (box.kept.isEmpty() && !box.Is(FixedOptions)) return enter();
    const Row settings = module.Set().Current();
    std::vector<KeptSetting> kept;
    for (const Page& page : module.entity.pages) AddKept(page.fields, kept);
    QVariantHash before;
    for (const auto& [field, sisters] : kept) before[field->column] = settings.Value(field->column);
    enter();    // What a rule refuses is not kept.
    const auto isChanged = [&](const Field* field) {
        return before.contains(field->column) && before[field->column] != settings.Value(field->column);
    };
    // Options that one rule looks after are one choice once he ticks one of them, such as the two columns for which a table has room.
    const auto isChosenWith = [&](const Field* field, const Field* sister) {
        return isChanged(sister) && settings.Bit(sister->column) && std::ranges::any_of(module.entity.rules, [&](const Rule& rule) {
                   return rule.when.contains(field->column) && rule.when.contains(sister->column);
               });
    };
    for (const auto& [field, sisters] : kept) {
        if (!isChanged(field) && std::ranges::none_of(sisters, [&](const Field* sister) { return isChosenWith(field, sister); })) continue;
        const QVariant value = settings.Value(field->column);
        WriteRegValue(field->kept, value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToDouble() : value);
    }
}

}
