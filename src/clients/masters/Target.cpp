/*
 * Describes a set of target criteria for the entity screens: a target, a period, the demands on it
 * and the plans that count. The plans are shown as a tick list that ListPlans builds, while only
 * the plans left out are stored, as rows of TargetCriteriaPlan. SetIncludedPlans carries ticks
 * over into those rows, FollowTarget copies the target's key into the lines, and NumberCriterion
 * numbers new ones. The checks at the end count on that copied key.
 */
#include "clients/Masters.h"
#include "core/Codes.h"
#include "ledger/Deletes.h"
#include "platform/entity/Outdated.h"
#include "platform/entity/TickAll.h"

using namespace entity;

namespace {
const QString targetKey = "TargetInternalNo", planKey = "PlanInternalNo";

// A set stores the plans that it leaves out.
void ListPlans(Row criteria)
{
    // "Plans" is no table of the entity but a list put together here. A plan is ticked when
    // leftOut has no row for it, so a set without such rows has all its plans ticked.
    RecordSet &plans = criteria.Lines("Plans"), &leftOut = criteria.Lines("TargetCriteriaPlan");
    QSqlQuery found = Db().Run("select PlanInternalNo, PlanNo, PlanName from InsurancePlan where CompanyShortName = 'LIC' order by OrderNo");
    std::vector<QVariantList> rows;
    while (found.next())
        rows.push_back(
            {found.value(0), found.value(1).toString() + " (" + found.value(2).toString() + ')', !leftOut.Find({{planKey, found.value(0)}})});
    plans.Open();
    plans.Append({planKey, "PlansAvailable", "Selected"}, rows);
}

void SetIncludedPlans(Row criteria)
{
    // Two fields matter here, the box for all plans and the single ticks. The box first sets the
    // ticks, and from then on they are treated as if set by hand. Anything else that runs the rule
    // ends at the next line.
    const bool byBox = criteria.Woke("AllPlan");
    if (!byBox && !criteria.Woke("Plans.Selected")) return;
    const std::vector<Row> plans = criteria.Lines("Plans").Rows();
    if (byBox) TickAll(criteria, "AllPlan", plans, "Selected");
    RecordSet& leftOut = criteria.Lines("TargetCriteriaPlan");
    Db().Transaction([&] {    // Each row takes a key.
        for (const Row& plan : plans) {
            // Ticks and rows are made to agree in both directions. If only plan 2 has a row,
            // ticking plan 2 removes it and unticking plan 3 adds one for plan 3. A plan that
            // already agrees is not touched, so a second run adds no duplicates.
            const Row stored = leftOut.Find({{planKey, plan.Value(planKey)}});
            if (stored && plan.Bit("Selected")) leftOut.Remove(stored);
            if (!stored && !plan.Bit("Selected")) leftOut.Add()[planKey] = plan.Value(planKey);
        }
    });
    // The box follows from the rows: leaving out one plan clears it, and ticking the last plan
    // that was left out sets it again.
    criteria["AllPlan"] = !leftOut.Count();
}

// Every row of the set names its target as well.
void FollowTarget(Row criteria)
{
    // GroupName is an extra field beside the columns of TargetCriteria, so it is looked up anew
    // from the chosen target.
    criteria["GroupName"] = Db().Value("select GroupName from Target t join TargetGroup g on g.TargetGroupInternalNo = t.TargetGroupInternalNo "
                                       "where t.TargetInternalNo = :target",
                                       {{"target", criteria.Int(targetKey)}});
    // The rule is bound to these three sets as well as to the target. A line added after the
    // target was chosen gets the key too, and a new choice of target reaches the lines already
    // there.
    for (const char* set : {"TargetCriteriaDetail", "TargetCriteriaPlan", "TargetOtherCriteria"})
        for (const Row& row : criteria.Lines(set).Rows()) row[targetKey] = criteria.Value(targetKey);
}

// Criteria of one number are alternatives, so a new one takes a number that none has.
void NumberCriterion(Row criterion)
{
    // A number that is already there is kept, which lets the user make a line an alternative to
    // another. Beside lines numbered 1, 1 and 3 a new one gets 4.
    if (!criterion.IsNew() || !criterion.Value("Sno").isNull()) return;
    int highest = 0;
    for (const Row& other : criterion.In().Rows()) highest = std::max(highest, other.Int("Sno"));
    criterion["Sno"] = highest + 1;
}

// Serves the record and its lines alike, since both carry the target's key under the same name.
void RequireTarget(Row row) { Refuse(!row.Has(targetKey), "Name must have a value", targetKey); }

void Check(Row criteria)
{
    RequireTarget(criteria);
    // A set without an end date passes, and so does a period that starts and ends on the same day.
    Refuse(criteria.Has("EndDate") && criteria.Date("EndDate") < criteria.Date("StartDate"), "To Date must be greater than From Date", "StartDate");
}

Page MainPage()
{
    const Pick targets{
        "TargetGroup", "",
        "select TargetInternalNo, Title, GroupName from Target t join TargetGroup g on g.TargetGroupInternalNo = t.TargetGroupInternalNo "
        "order by Title"};
    return {"Main",
            {{"Name :", targetKey, targets, Translated},
             {"Group Name :", "GroupName", Translated, ReadOnly},
             {"From Date :", "StartDate"},
             {"To Date :", "EndDate"},
             {"In Use", "InUse"},
             {"Criteria :", "TargetCriteriaDetail", Fields{{"Criteria", "Criteria", codes::targetCriteria}, {"Value", "Value"}, {"Sno", "Sno"}}}}};
}

Page PlansPage()
{
    // This is a copy, because the main page offers the full list from the same constant.
    Codes amounts = codes::targetCriteria;    // Lives and policies are counted, not weighted.
    std::erase_if(amounts, [](const auto& code) { return QStringList{"LIF", "LIV", "POL"}.contains(code.second.toString()); });
    const Pick plans{"InsurancePlan", "",
                     "select PlanInternalNo, PlanNo, PlanName from InsurancePlan where CompanyShortName = 'LIC' order by OrderNo"};
    return {"Plans",
            {{"All Plans", "AllPlan"},
             {"", "Plans", Ticks, Fields{{"", "Selected", Start{false}}, {"Plan", "PlansAvailable", ReadOnly}, {"", planKey, Hidden}}},
             {"", "TargetOtherCriteria",
              Fields{{"Plan", planKey, plans}, {"Mode", "Mode", codes::targetModes}, {"Criteria", "Criteria", amounts}, {"%", "Percentage"}}}}};
}
}

// The record is a set of criteria: what a target demands in one period.
Entity Target()
{
    // ListPlans is bound to the record's own key and fills the tick list that SetIncludedPlans
    // later reads, so the ticks have no meaning before it has run.
    return {.name = "Target",
            .tables = {{.name = "TargetCriteria", .extra = {{"GroupName", Type::Text}}},
                       {"TargetCriteriaPlan"},
                       {.name = "TargetCriteriaDetail", .check = RequireTarget},
                       {.name = "TargetOtherCriteria", .check = RequireTarget}},
            .same = {targetKey, "StartDate", "EndDate"},
            .check = Check,
            .recheck =
                [](Row criteria) {
                    RefuseChangedMeanwhile(criteria, {"StartDate", "EndDate"});
                },
            .rules = {{{"TargetCriteriaInternalNo"}, ListPlans},
                      {{"AllPlan", "Plans.Selected"}, SetIncludedPlans},
                      {{"TargetCriteriaDetail"}, NumberCriterion},
                      {{targetKey, "TargetCriteriaDetail", "TargetCriteriaPlan", "TargetOtherCriteria"}, FollowTarget}},
            .remove = ledger::spdTarget,
            .pages = {MainPage(), PlansPage()},
            .list = {.caption = "Target Register",
                     .sql = "select c.TargetCriteriaInternalNo, t.Title, c.StartDate, c.EndDate, g.GroupName, c.AllPlan from TargetCriteria c "
                            "join Target t on t.TargetInternalNo = c.TargetInternalNo "
                            "join TargetGroup g on g.TargetGroupInternalNo = t.TargetGroupInternalNo order by c.StartDate, t.DisplayOrder",
                     .columns = {{"Title", "Title", Translated},
                                 {"From", "StartDate"},
                                 {"To", "EndDate"},
                                 {"Group Name", "GroupName", Translated},
                                 {"Include All Plan", "AllPlan"}},
                     .question = "Do you Really want to delete this record"}};
}
