#pragma once
#include "platform/entity/Screens.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/editors/NameLists.h"

// What tests choose in the settings of any report.

inline void EachField(const Fields& fields, const std::function<void(const Field&)>& visit)
{
    for (const Field& field : fields) field.column.isEmpty() ? EachField(field.fields, visit) : visit(field);
}

// The query for the records that a look-up of a report's settings offers, their keys first.
inline QString RecordsFor(const Field& lookUp, const Screens& screens)
{
    const Entity* other = screens.Find(lookUp.pick->entity);
    const Field* name = other ? NameLists::OwnName(*other) : nullptr;
    return lookUp.pick->sql.isEmpty() && name ? NameLists::SqlOfNames(*other, *name) : lookUp.pick->sql;
}

// Chooses the first record in each look-up that a report's settings leave empty.
inline void ChooseRecords(const Entity& report, Row settings, const Screens& screens)
{
    for (const entity::Page& page : report.pages)
        EachField(page.fields, [&](const Field& field) {
            if (!field.pick || settings.Has(field.column)) return;
            const QString sql = RecordsFor(field, screens);
            if (!sql.isEmpty()) Try([&] { settings[field.column] = Db().Value(sql); });
        });
}

// The settings of a report's orders and layouts: all pairs of its first two groups of radio buttons, and each choice of the others.
inline std::vector<Values> Variants(const Entity& report)
{
    std::vector<Values> variants{{}};
    int groups = 0;
    for (const entity::Page& page : report.pages)
        EachField(page.fields, [&](const Field& field) {
            if (!field.Is(entity::Radio)) return;
            const std::vector<Values> bases = ++groups <= 2 ? variants : std::vector<Values>{{}};
            for (const Values& base : bases)
                for (const auto& [text, code] : field.codes) {
                    if (code == field.start) continue;
                    variants.push_back(base);
                    variants.back().push_back({field.column, code});
                }
        });
    return variants;
}
