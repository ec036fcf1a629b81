/*
 * Notes a step in the host's undo log that takes a group of lines out of a set or puts them back.
 * Records move between the lists by ownership and keep their address, so Row handles and the
 * pointers in the log still find them.
 */
#include "platform/data/Record.h"
#include "platform/data/UndoLog.h"

// How lines come and go in a RecordSet while its module goes back to an earlier state.

RecordSet::Host::Host() : undo(std::make_unique<UndoLog>()) {}
RecordSet::Host::~Host() = default;

// These lines have come, or have gone `away`. Before, they stood as `before` says.
void RecordSet::NoteLines(int first, std::vector<Row::Record*> lines, Records RecordSet::*away, Row::Standing before)
{
    if (!host) return;
    host->undo->Note([=, this, lines = std::move(lines)]() mutable {
        const int last = first + int(lines.size()) - 1;
        const Row stood = Current();
        // One step serves both directions: lines that stand at their index go, others come back.
        const bool go = first < Count() && rows[size_t(first)].get() == lines[0];
        go ? beginRemoveRows({}, first, last) : beginInsertRows({}, first, last);
        Records &from = go ? rows : this->*away, moved;
        for (Row::Record* line : lines) {
            const auto place = go ? from.begin() + first : std::ranges::find(from, line, &std::unique_ptr<Row::Record>::get);
            moved.push_back(std::move(*place));
            from.erase(place);
        }
        Records& to = go ? this->*away : rows;
        to.insert(go ? to.end() : to.begin() + first, std::make_move_iterator(moved.begin()), std::make_move_iterator(moved.end()));
        const Row::Standing now = *lines[0];
        for (Row::Record* line : lines) static_cast<Row::Standing&>(*line) = before;
        for (size_t i = lines.size(); go && i > 0; --i) host->undo->awaited.push_back({this, lines[i - 1]});
        // Swapped, so that the next run restores what this one has replaced.
        before = now;
        const int stands = IndexOf(stood);
        // If the current row, the last of 5, goes, first and Count() are both 4, so row 3 becomes
        // current. An emptied set gets -1, which Current() reads as no row.
        current = stands >= 0 ? stands : std::min(first, Count() - 1);
        go ? endRemoveRows() : endInsertRows();
    });
}

void RecordSet::AddAnew(Row row) { Begin(TakeGone(row)); }

// The row's record must be in `gone`; ownership passes to the caller.
std::unique_ptr<Row::Record> RecordSet::TakeGone(Row row)
{
    const auto place = std::ranges::find(gone, row.record, &std::unique_ptr<Row::Record>::get);
    std::unique_ptr<Row::Record> record = std::move(*place);
    gone.erase(place);
    return record;
}
