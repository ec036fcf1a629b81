#include "platform/entity/Outdated.h"
#include "platform/data/Database.h"
#include "platform/data/Schema.h"
#include "platform/entity/Entity.h"

void entity::RefuseChangedMeanwhile(Row record, const QStringList& wanted)
{
    if (record.IsNew()) return;
    const ColumnInfo& keyColumn = *Schema::Get().Find(record.Table())->Keys()[0];
    const QVariant key = record.Value(keyColumn.name);
    const auto refuse = [&](Row row, const QStringList& columns) {
        RecordSet stored(Db(), row.In().Sql(), row.Table());
        stored.Open({{"key", key}});
        Refuse(!stored.Count(), "This record does not exist any more");
        for (const QString& column : columns)
            Refuse(stored.At(0).Value(column) != row.Before(column),
                   "Another user has changed " + row.In().captionOf(column) + " meanwhile. Please open the record again.", column);
    };
    QStringList all;
    for (int i = 0; i < record.In().columnCount(); ++i)
        if (record.In().Stored(i)) all << record.In().ColumnName(i);
    refuse(record, wanted.isEmpty() ? all : wanted);
    if (const QString& header = Schema::Get().DocumentHeader(); keyColumn.refTable == header) refuse(record.In(header), {"Date"});
}
