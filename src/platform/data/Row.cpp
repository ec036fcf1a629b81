/*
 * Reads and changes one record of a record set through column names. Access goes through Live() or
 * In(), which throw when there is no record or when the set has been read anew since the row was
 * made. Value and the questions about a row's state take a row without a record as empty instead.
 * What concerns other entities or the choices of a field is passed on to the set's host.
 */
#include "platform/data/Record.h"

// Keeps the set's present reading, so that IsStale can tell later whether the set still has the
// same one.
Row::Row(RecordSet* set, Record* record) : set(set), record(record), reading(set->reading) {}

// The undo log keeps the rows of an earlier reading, which nobody may use until they are back in the set.
bool Row::IsStale() const { return record && (reading.expired() || reading.owner_before(set->reading) || set->reading.owner_before(reading)); }

Row::Record& Row::Live() const
{
    if (!record) throw ProgramFault("There is no row");
    // IsStale asks for expired() first, because a destroyed set must not be touched any more.
    if (IsStale()) throw ProgramFault("A row was used after its set had been saved, read anew or destroyed");
    return *record;
}

RecordSet& Row::In() const
{
    Live();
    return *set;
}

const QVariant& Row::Value(Name column) const
{
    static const QVariant nothing;
    // Without a record the column name isn't even looked up.
    return record ? Live().values[In().ExistingColumn(column)] : nothing;
}

const QVariant& Row::Before(Name column) const
{
    static const QVariant nothing;
    const size_t index = In().ExistingColumn(column);
    if (Live().state == Record::New) return nothing;
    // Without asRead, `values` are taken to be what was read.
    return Live().asRead ? (*Live().asRead)[index] : Live().values[index];
}

// Zero, false and empty text count as nothing: the number 0 gives false, but the text "0" gives
// true.
bool Row::Has(Name column) const
{
    const QVariant& value = Value(column);
    if (value.isNull()) return false;
    switch (value.typeId()) {
    case QMetaType::QString: return !value.toString().isEmpty();
    case QMetaType::QByteArray: return !value.toByteArray().isEmpty();
    case QMetaType::QDate:
    case QMetaType::QDateTime: return true;
    default: return value.typeId() == qMetaTypeId<Money>() ? value.value<Money>() != 0 : value.toDouble() != 0;
    }
}

void Row::Set(Name column, const QVariant& value) const { In().Set(*this, In().ExistingColumn(column), value); }

QString Row::Table() const { return In().table; }

bool Row::IsNew() const { return record && Live().state == Record::New; }

bool Row::IsUntouched() const { return IsNew() && !Live().touched; }

bool Row::IsRemoved() const { return record && Live().state == Record::Removed; }

bool Row::IsChanged() const { return record && (Live().state != Record::Stored || HasOtherValues(Live(), set->columns, set->sql.isEmpty())); }

Row Row::In(const QString& other) const { return In().host ? In().host->SetOfHost(other).Current() : Row(); }

RecordSet& Row::Lines(const QString& other) const { return In().host->SetOfHost(other); }

bool Row::Woke(const QString& field) const { return In().host && In().host->Woke(*this, field); }

void Row::Offer(const QString& field, const Codes& choices) const
{
    if (In().host) In().host->Offer(*this, field, choices, true);
}

void Row::Suggest(const QString& field, const Codes& choices) const
{
    if (In().host) In().host->Offer(*this, field, choices, false);
}

bool Row::IsSettled(const QString& field) const
{
    const Codes* offered = In().host ? In().host->Offered(*this, field) : nullptr;
    return offered && offered->size() == 1 && offered->front().second == Value(field);
}

void Row::OpenOther(const QVariant& key) const
{
    if (In().host) In().host->OpenOther(key);
}
