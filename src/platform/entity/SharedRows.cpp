#include "platform/entity/SharedRows.h"

namespace entity {

void CopyChanges(RecordSet& from, RecordSet& to)
{
    if (!from.IsChanged() && !to.IsChanged()) return;
    to.Quietly([&] {
        to.Open();
        for (const Row& row : from.Rows()) {
            if (!row.IsChanged()) continue;
            Values key;
            for (const ColumnInfo* column : Schema::Get().Find(from.Table())->Keys()) key.push_back({column->name, row.Value(column->name)});
            const Row same = to.Find(key);
            for (int i = 0; same && i < from.columnCount(); ++i)
                if (const QString& column = from.ColumnName(i); row.Changed(column)) same[column] = row.Value(column);
        }
    });
}

}
