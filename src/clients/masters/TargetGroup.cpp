/*
 * Describes a target group and its targets, whose serial numbers stand in DisplayOrder.
 * NumberTarget proposes a number for a new line and CheckSerialNumbers tests them all together.
 * CheckRemoval refuses to take out a target that is a system target or in use, and the recheck
 * asks about use once more.
 */
#include "clients/Masters.h"
#include "clients/masters/RemovedLines.h"
#include "ledger/Deletes.h"

using namespace entity;

namespace {
// The serial numbers run from 1 without a gap. Others below 1 may stand beside them.
void CheckSerialNumbers(Row group)
{
    std::set<int> numbers;
    // insert reports false for a number already in the set, which is how duplicates are found.
    // Untouched lines are passed over.
    for (const Row& target : group.Lines("Target").Rows())
        Refuse(!target.IsUntouched() && !numbers.insert(target.Int("DisplayOrder")).second, "Duplicate Sno", "Target.DisplayOrder");
    Refuse(numbers.empty(), "Atlease one Target must be entered", "Target");
    // The set is ordered, so rbegin is the highest number. 1, 2 and 4 fail at 3, and 0 alone fails
    // at 1.
    for (int n = 1; n <= std::max(1, *numbers.rbegin()); ++n)
        Refuse(!numbers.contains(n), "Sno " + QString::number(n) + " missing", "Target.DisplayOrder");
}

void CheckRemoval(Row target)
{
    if (target.IsNew()) return;
    Refuse(target.Bit("IsSystem"), "Target Can not be deleted as it is system Target");
    ledger::RefuseTargetInUse(Db(), target.Int("TargetInternalNo"));
}

void NumberTarget(Row target)
{
    // The count includes the new line itself, so the third line gets 3.
    if (target.IsNew() && target.Value("DisplayOrder").isNull()) target["DisplayOrder"] = target.In().Count();
}
}

Entity TargetGroup()
{
    return {.name = "TargetGroup",
            .caption = "Target Group",
            .tables = {{"TargetGroup"}, {.name = "Target", .checkRemove = CheckRemoval}},
            .check = CheckSerialNumbers,
            .recheck = [](Row group) { RecheckRemoved(group, "Target", ledger::RefuseTargetInUse); },
            .rules = {{{"Target"}, NumberTarget}},
            .remove = ledger::spdTargetGroup,
            .pages = {{"Main",
                       {{"Name :", "GroupName", OwnName, Wide},
                        {"Targets :", "Target", Fields{{"Target Name", "Title"}, {"Sno", "DisplayOrder"}, {"InUse", "InUse"}}}}}},
            .list = {.sql = "select TargetGroupInternalNo, GroupName from TargetGroup order by GroupName",
                     .columns = {{"Target Group Name", "GroupName", Translated}}}};
}
