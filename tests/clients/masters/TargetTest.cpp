/*
 * Checks target groups, the criteria set for a target over a period, and the choice of plans that
 * count towards it. BeginGroup and BeginCriteria fill a new form and leave it unsaved, so each
 * test decides when to save and what to expect. Criteria refer to a target by its key, and a
 * target and its two dates together identify a stored set: entering them again opens that set
 * instead of a new one.
 */
#include "clients/Masters.h"
#include "clients/policies/PolicyBook.h"

class Targets : public PolicyBook {
protected:
    // Gives the key of the first target.
    int BeginGroup(const std::vector<int>& numbers)
    {
        group.FormRefresh();
        group.Set().Current()["GroupName"] = "Diwali";
        for (const int number : numbers) {
            const Row line = group.Set("Target").Add();
            // A new line is offered the next number, which equals the count with the line
            // included, before the test overwrites it.
            EXPECT_EQ(line.Int("DisplayOrder"), group.Set("Target").Count());
            line["Title"] = "Prize " + QString::number(number);
            line["DisplayOrder"] = number;
        }
        return numbers.empty() ? 0 : group.Set("Target").At(0).Int("TargetInternalNo");
    }
    Row BeginCriteria(int of, QDate to = {2027, 3, 31})
    {
        target.FormRefresh();
        for (const auto& [column, value] : Values{{"TargetInternalNo", of}, {"StartDate", QDate(2026, 4, 1)}, {"EndDate", to}})
            target.Set().Current()[column] = value;
        // Fetched after the last assignment, because target and dates together may have opened a
        // stored record.
        return target.Set().Current();
    }

    EntityModule group{*db, TargetGroup()}, target{*db, Target()};
};
BOTH_ENGINES(Targets);

TEST_P(Targets, OfAGroupAreNumberedWithoutGaps)
{
    // Order of entry doesn't matter and a 0 is no fault: {2, 0, 1} passes because 1 and 2 are both
    // there. In {1, 3} the 2 is missing, and {2} lacks its 1.
    const std::pair<std::vector<int>, const char*> cases[] = {
        {{}, "Atlease one Target must be entered"}, {{1, 3}, "Sno 2 missing"}, {{1, 1}, "Duplicate Sno"}, {{2}, "Sno 1 missing"}, {{2, 0, 1}, ""}};
    for (const auto& [numbers, message] : cases) {
        BeginGroup(numbers);
        EXPECT_EQ(RefusalOf([&] { group.FormSave(); }), message);
    }
}

TEST_P(Targets, WithCriteriaCannotBeDeleted)
{
    const int prize = BeginGroup({1});
    group.FormSave();
    // The period would end on 31 March 2026, one day before it starts.
    BeginCriteria(prize, {2026, 3, 31});
    EXPECT_EQ(RefusalOf([&] { target.FormSave(); }), "To Date must be greater than From Date");
    BeginCriteria(prize);
    target.FormSave();
    const QString used = "Target Name Prize 1 is being used in criteria date range 01/04/2026-31/03/2027";
    // Taking out the single target and deleting its whole group are refused with the same message.
    // Both become possible when the criteria are deleted.
    EXPECT_EQ(RefusalOf([&] { group.Set("Target").Remove(group.Set("Target").At(0)); }), used);
    EXPECT_EQ(RefusalOf([&] { group.FormDelete(); }), used);
    target.FormDelete();
    EXPECT_EQ(RefusalOf([&] { group.FormDelete(); }), "");
}

// Each desk sees a period in order, but its two new ends would not be.
TEST_P(Targets, KeepTheirPeriodInOrderWhenTwoDesksChangeIt)
{
    BeginCriteria(5);
    target.FormSave();
    const int key = db->Int("select max(TargetCriteriaInternalNo) from TargetCriteria");
    EntityModule other(*db, Target());
    // Both desks open the record before either saves. One moves the start to 1 January 2027,
    // before the old end of 31 March; the other moves the end to 31 December 2026, after the old
    // start of 1 April. Stored together, the start would lie behind the end.
    for (const auto& [desk, end, day] : {std::tuple(&target, "StartDate", QDate(2027, 1, 1)), {&other, "EndDate", QDate(2026, 12, 31)}}) {
        desk->FormShowRecord(key);
        desk->Set().Current()[end] = day;
    }
    target.FormSave();
    EXPECT_EQ(RefusalOf([&] { other.FormSave(); }), "Another user has changed From Date meanwhile. Please open the record again.");
}

// Criteria of one number are alternatives: any one of them meets that part of the target.
TEST_P(Targets, NumberANewCriterionAsNoOther)
{
    BeginCriteria(5);
    RecordSet& criteria = target.Set("TargetCriteriaDetail");
    for (int i = 0; i < 2; ++i) criteria.Add();
    // The lines were numbered 1 and 2, and the 2 is left. Counting lines would give 2 again, so
    // the next number must follow the highest one.
    criteria.Remove(criteria.At(0));
    EXPECT_EQ(criteria.Add().Int("Sno"), 3);
}

TEST_P(Targets, StoreThePlansLeftOut)
{
    BeginCriteria(5, {2026, 9, 30});    // Another period of the same target.
    target.FormSave();
    const Row criteria = BeginCriteria(5), criterion = target.Set("TargetCriteriaDetail").Add();
    criterion["Criteria"] = "FYE";
    criterion["Value"] = 7'00'000;
    RecordSet& plans = target.Set("Plans");
    criteria["AllPlan"] = false;
    // The table holds the plans that are left out: with none chosen, it has a row for each plan.
    EXPECT_EQ(target.Set("TargetCriteriaPlan").Count(), plans.Count());
    criteria["AllPlan"] = true;
    plans.Find({{"PlanInternalNo", 814}})["Selected"] = false;
    // Leaving out one plan unticks the box for all of them.
    EXPECT_FALSE(criteria.Bit("AllPlan"));
    target.FormSave();
    const QVariant key = target.Key();
    // The sum is 814 when the plan left out is the one row stored.
    EXPECT_EQ(db->Int("select sum(PlanInternalNo) from TargetCriteriaPlan where TargetInternalNo = 5"), 814);

    EXPECT_EQ(BeginCriteria(5).Text("GroupName"), "MDRT / COT / TOT");
    ASSERT_EQ(target.Key(), key) << "target and dates open the stored set";
    // Opening the stored set through its target and dates must not count as a change by the user.
    EXPECT_FALSE(target.Changed());
    EXPECT_EQ(target.Set("TargetCriteriaDetail").At(0).Int("Sno"), 1);
    plans.Find({{"Selected", false}})["Selected"] = true;
    target.FormSave();
    // Ticking the one missing plan sets AllPlan again. So both periods have it set and no plan is
    // left out: 2 - 0 = 2.
    EXPECT_EQ(db->Int("select count(*) from TargetCriteria where AllPlan = 1") - db->Int("select count(*) from TargetCriteriaPlan"), 2);
}

// The box is no value that could be put right: it ticks all, or none, whatever was ticked when the set was opened.
TEST_P(Targets, AllPlansCanBeUntickedAtOnce)
{
    BeginCriteria(5);
    const auto ticked = [this] { return std::ranges::count_if(target.Set("Plans").Rows(), [](Row plan) { return plan.Bit("Selected"); }); };
    for (const bool isStored : {false, true}) {
        SCOPED_TRACE(isStored);
        // The first round ends with one plan unticked. Saving and reopening it gives the second
        // round the same start, all but one, from a stored record.
        if (isStored) {
            target.FormSave();
            target.FormShowRecord(QVariant(target.Key()));
        }
        const Row criteria = target.Set().Current(), plan = target.Set("Plans").At(0);
        if (!isStored) plan["Selected"] = false;
        const auto all = target.Set("Plans").Count();
        EXPECT_EQ(ticked(), all - 1);
        criteria["EndDate"] = QDate(2027, 3, 30);
        criteria["AllPlan"] = true;
        EXPECT_EQ(ticked(), all);
        criteria["AllPlan"] = false;
        EXPECT_EQ(ticked(), 0);
        criteria["EndDate"] = QDate(2027, 3, 31);    // The slip goes, and what was entered since is entered anew.
        EXPECT_EQ(ticked(), 0);
        // After the box was cleared, single plans can be ticked again; two ticks give 2, not a
        // return to the earlier choice.
        for (const int one : {1, 0}) target.Set("Plans").At(one)["Selected"] = true;
        EXPECT_EQ(ticked(), 2);
        criteria["AllPlan"] = true;
        plan["Selected"] = false;
        EXPECT_EQ(ticked(), all - 1);
    }
}
