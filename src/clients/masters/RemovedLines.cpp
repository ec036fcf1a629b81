/*
 * Reads the stored lines afresh by the record's key and hands each one that the record no longer
 * holds to the caller's refusal.
 */
#include "clients/masters/RemovedLines.h"

void RecheckRemoved(Row record, const QString& lines, void (*refuseInUse)(Database& db, int line))
{
    RecordSet& left = record.Lines(lines);
    RecordSet stored(Db(), left.Sql());
    stored.Open({{"key", record.Value(Schema::Get().Find(record.In().Table())->Keys()[0]->name)}});
    const QString key = Schema::Get().Find(lines)->Keys()[0]->name;
    for (const Row& line : stored.Rows())
        if (!left.Find({{key, line.Value(key)}})) refuseInUse(Db(), line.Int(key));
}
