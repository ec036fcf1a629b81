#include "platform/entity/Options.h"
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

// The other radio buttons that have the same parent as this option; none if it is no radio button.
QStringList SistersOf(const Field& tree, const QString& name)
{
    const Fields& all = tree.fields;
    const auto own = std::find_if(all.begin(), all.end(), [&](const Field& option) { return option.column == name; });
    if (own == all.end() || !own->Is(Radio)) return {};
    auto first = own;
    while (first != all.begin() && (first - 1)->depth >= own->depth) --first;
    QStringList sisters;
    for (auto other = first; other != all.end() && other->depth >= own->depth; ++other)
        if (other != own && other->depth == own->depth && other->Is(Radio)) sisters << other->column;
    return sisters;
}

void Keep(RecordSet& settings, const Field& field)
{
    settings.newRow = [field, then = settings.newRow](Row row) {
        const bool isAmount = field.start.typeId() == qMetaTypeId<Money>();
        const QVariant kept = ReadRegValue(field.kept, isAmount ? QVariant(field.start.value<Money>().ToDouble()) : field.start);
        const bool isOffered = field.codes.empty() || field.Is(Ticks) ||
                               std::any_of(field.codes.begin(), field.codes.end(), [&](const auto& code) { return code.second == kept; });
        // A radio button is unticked only by the choice of a sister, so that a group never loses its choice.
        if (isOffered && (!field.Is(Radio) || kept != QVariant(false))) row[field.column] = kept;
        if (then) then(row);
    };
    settings.changed = [field, then = settings.changed](Row row, const QString& column, const QVariant& old) {
        then(row, column, old);    // What a rule refuses is not kept.
        const QVariant value = row.Value(field.column);
        if (column == field.column) WriteRegValue(field.kept, value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToDouble() : value);
    };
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
        if (!field.kept.isEmpty()) Keep(settings, field);
        if (field.column.isEmpty()) FollowSettings(settings, field.fields);
        if (!field.Is(FixedOptions)) continue;
        settings.changed = [field, then = settings.changed](Row row, const QString& column, const QVariant& old) {
            for (const QString& sister : SistersOf(field, column))
                if (row.Bit(column)) row[sister] = false;
            then(row, column, old);
        };
    }
}

}
