/*
 * Finds the key of the record that another screen should open for the row on show. The row's
 * member and policy keys are translated into a key of that screen's register, and its main table
 * is then asked whether the record exists. An empty value means there is nothing to open.
 */
#include "clients/Related.h"
#include "core/LookUps.h"

QVariant RelatedRecord(const Screens& screens, const QString& entity, Row shown)
{
    // The first of the columns that the row has decides, even if its value is 0.
    const auto keyIn = [&](std::initializer_list<const char*> columns) {
        for (const char* column : columns)
            if (shown && shown.In().ColumnIndex(column) >= 0) return shown.Int(column);
        return 0;
    };
    const Screens::Place* place = screens.FindPlace(entity);
    const Entity* other = screens.Find(entity);
    if (!place || !other || !other->HasRecord()) return {};
    const int key =
        GetRegisterRecordNo(Screens::MenuText(place->menu), keyIn({"MemberInternalNo", "ProspectiveClientInternalNo", "HolderInternalNo"}),
                            keyIn({"PolicyPropInternalNo"}));
    if (!key) return {};
    // Not every member is a prospect, and the one on show may not be stored yet.
    const QString table = other->MainTable()->name;
    const QString condition = " where " + Schema::Get().Find(table)->Keys()[0]->name + " = :key";
    return Db().Int("select count(*) from " + table + condition, {{"key", key}}) ? QVariant(key) : QVariant();
}
