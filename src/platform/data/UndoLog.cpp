/*
 * Keeps each change as a function that swaps the old state and the new, so one list serves for
 * going back and forward.
 */
#include "platform/data/UndoLog.h"
#include <QScopedValueRollback>
#include <ranges>

void UndoLog::Note(Turn turn)
{
    if (!isOff) turns.push_back(std::move(turn));
}

std::vector<UndoLog::Turn> UndoLog::TakeBack(Place to)
{
    const QScopedValueRollback noNotes(isOff, true);    // A screen that follows the rows may set its marks in them.
    std::vector<Turn> taken(std::make_move_iterator(turns.begin() + qsizetype(to)), std::make_move_iterator(turns.end()));
    turns.resize(to);
    // Run backwards but returned in their first order, as DoAgain needs them: from 5 changes back
    // to place 3, the fifth goes before the fourth.
    for (Turn& turn : taken | std::views::reverse) turn();
    return taken;
}

void UndoLog::DoAgain(std::vector<Turn> taken)
{
    const QScopedValueRollback noNotes(isOff, true);
    for (Turn& turn : taken) turn();
    std::move(taken.begin(), taken.end(), std::back_inserter(turns));
}

void UndoLog::Clear()
{
    turns.clear();
    awaited.clear();
}
