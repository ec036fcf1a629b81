#include "platform/entity/Outdated.h"
#include "platform/data/Database.h"
#include "platform/data/Schema.h"
#include "platform/entity/Entity.h"

void entity::RefuseChangedMeanwhile(Row document, const QStringList& wanted)
{
    if (document.IsNew()) return;
    const QVariant key = document.Value(Schema::Get().Find(document.Table())->Keys()[0]->name);
    const auto refuse = [&](Row row, const QStringList& columns) {
        RecordSet stored(Db(), row.In().Sql(), row.Table());
        stored.Open({{"key", key}});
        Refuse(!stored.Count(), "This record does not exist any more");
        for (const QString& column : columns)
            Refuse(stored.At(0).Value(column) != row.Before(column),
                   "Another user has changed " + row.In().captionOf(column) + " meanwhile. Please open the record again.", column);
    };
    QStringList all;
    for (int i = 0; i < document.In().columnCount(); ++i)
        if (document.In().Stored(i)) all << document.In().ColumnName(i);
    refuse(document, wanted.isEmpty() ? all : wanted);
    refuse(document.In(Schema::Get().DocumentHeader()), {"Date"});
}
