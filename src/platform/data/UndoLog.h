#pragma once
#include "platform/data/RecordSet.h"
#include <map>
#include <set>

// What has happened to the rows of a record in memory, in order, so that the record can go back to any place in between.
class UndoLog {
public:
    // Takes one change back and, when it runs again, makes it anew.
    using Turn = std::function<void()>;
    using Place = size_t;

    Place Now() const { return turns.size(); }
    void Note(Turn turn);    // A change that has just been made.
    // Sets a value in a map, and notes that.
    template<class Map> void Put(Map& map, const typename Map::key_type& key, const typename Map::mapped_type& value)
    {
        auto turn = [&map, key, other = std::optional(value)]() mutable {
            auto now = map.extract(key);
            if (other) map.emplace(key, *other);
            other = now ? std::optional(now.mapped()) : std::nullopt;
        };
        turn();
        Note(std::move(turn));
    }
    // Takes back all that has happened since, the last change first.
    std::vector<Turn> TakeBack(Place to);
    // Makes anew what TakeBack has returned, at the place to which it went.
    void DoAgain(std::vector<Turn> taken);
    void Clear();
    // Takes no note of changes that nobody will want back, such as those that show another record.
    bool isOff = false;

    Place began = 0;    // Where the change begins that a set is telling of.
    // Lines that were taken out and may come again. One that begins as it did before keeps its handle.
    std::vector<Row> awaited;
    // By set and column: another column of the line, in which the record is chosen that has this value. See FillInFrom.h.
    std::map<std::pair<const RecordSet*, QString>, QString> choices;
    // By set and column: fields in which each entry counts, so that none is a slip that is put right later. Such is the box that ticks all lines of a
    // list, see TickAll.h.
    std::set<std::pair<const RecordSet*, QString>> withoutSlips;

private:
    std::vector<Turn> turns;
};
