#include "platform/entity/RemoveAsked.h"
#include "platform/entity/Entity.h"
#include "platform/system/Ask.h"

entity::Removal entity::RemoveAsked(const Question& question, const Removal& remove)
{
    return [question, remove](Database& db, const QVariant& key) {
        const QString asked = question(db, key);
        if (!asked.isEmpty() && !ask->MayLose(asked)) throw Abort{};
        db.Transaction([&] {
            const QString now = question(db, key);
            Refuse(!now.isEmpty() && now != asked, "Another user has just changed what belongs to this record. Please look at it again.");
            remove(db, key);
        });
    };
}
