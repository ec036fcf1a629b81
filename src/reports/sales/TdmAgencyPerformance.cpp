/*
 * Measures agencies against the targets of a group and words a hint about what the next target
 * still needs. The constructor reads the targets, Measure fills the lines, and BuildPendingHint
 * works from both, so it has to come last. A line stands for one criterion of an agency in one
 * period; it holds the achievement once, together with the amount that each target wants.
 * TargetFigures supplies the achievements, and FillTargetAchievement lays the lines out as a table
 * with three columns per target.
 */
#include "reports/sales/TdmAgencyPerformance.h"
#include "core/Amounts.h"
#include "core/Codes.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "reports/sales/TargetFigures.h"
#include "worth/Figure.h"

namespace reports {
namespace {
using Line = TdmAgencyPerformance::Line;

// The alternatives of one serial number that are all still pending. The text is empty once one of them is met.
QString BuildPendingText(const std::vector<Line>& lines, int sno, int target)
{
    // With 2 policies or 3 lives pending, the untranslated text is "(Policies : 2 or Lives : 3)".
    // A single criterion stands without brackets.
    QStringList alternatives;
    for (const Line& line : lines) {
        if (line.sno != sno || !line.wanted.contains(target)) continue;
        if (line.Pending(target) == 0) return {};
        alternatives << Tr(TdmAgencyPerformance::GetCriteriaCaption(line.code)) + " : " + line.Pending(target).ToText();
    }
    // value(0) gives an empty string when no line of this number concerns the target.
    return alternatives.size() > 1 ? '(' + alternatives.join(' ' + Tr("or") + ' ') + ')' : alternatives.value(0);
}
}

TdmAgencyPerformance::TdmAgencyPerformance(int group, int agency)
{
    QSqlQuery found = Db().Run("select TargetInternalNo, Title from Target where TargetGroupInternalNo = :group and InUse = 1 order by DisplayOrder",
                               {{"group", group}});
    while (found.next()) targets.push_back({found.value(0).toInt(), found.value(1).toString()});
    Measure(group, agency);
    // The hint tells lines apart by serial number and not by agency, so it is built for a single
    // agency and not for 0, which means all of them.
    if (agency) PendingHint = BuildPendingHint();
}

void TdmAgencyPerformance::Measure(int group, int agency)
{
    Query query;
    // Has the same conditions on group and InUse as the constructor's query, so a target key that
    // gets into wanted is also found in targets.
    const auto periods = query.Rows(R"(select c.* from TargetCriteria as c join Target as t on t.TargetInternalNo = c.TargetInternalNo
        where t.TargetGroupInternalNo = :group and t.InUse = 1 and c.InUse = 1 order by t.DisplayOrder, c.StartDate desc)",
                                    {{"group", group}});
    // A chosen agency is measured even when it is out of use, while 0 takes those in use. "Others"
    // is left out either way.
    const auto agencies = query.Rows("select AgencyInternalNo, AgencyName from Agency where AgencyName <> 'Others' and (AgencyInternalNo = :agency "
                                     "or (:agency = 0 and InUse = 1)) order by AgencyName",
                                     {{"agency", agency}});
    const auto criteria =
        RowsBy(query.Rows("select * from TargetCriteriaDetail order by Sno, TargetCriteriaDetailInternalNo"), "TargetCriteriaInternalNo");
    // TargetFigures takes the first weighting that fits, so this order decides which one applies.
    const auto weightings =
        RowsBy(query.Rows("select * from TargetOtherCriteria order by PlanInternalNo nulls first, Mode nulls first"), "TargetCriteriaInternalNo");
    const auto leftOut = RowsBy(query.Rows("select * from TargetCriteriaPlan"), "TargetCriteriaInternalNo");

    // One TargetFigures serves an agency for the whole run, since constructing it reads all the
    // agency's policies. try_emplace below builds it in place, and only when the key is new.
    std::map<int, TargetFigures> figures;
    Progress progress("Preparing the report", qint64(periods.size() * agencies.size()));
    for (const Row& set : periods) {
        const int target = set.Int("TargetInternalNo"), setKey = set.Int("TargetCriteriaInternalNo");
        TargetPeriod period{set.Date("StartDate"), set.Date("EndDate"), {}, weightings.value(setKey)};
        // With AllPlan set, no plan is left out, whatever rows TargetCriteriaPlan has for the set.
        if (!set.Bit("AllPlan"))
            for (const Row& plan : leftOut.value(setKey)) period.plansLeftOut.insert(plan.Int("PlanInternalNo"));
        for (const Row& seller : agencies) {
            const int key = seller.Int("AgencyInternalNo");
            bool isFirst = true;
            for (const Row& criterion : criteria.value(setKey)) {
                Line fresh{key, period.start, period.end, criterion.Int("Sno"), criterion.Text("Criteria").trimmed()};
                // Targets that share agency, dates, serial number and criterion share a line. If
                // one wants 10 lives and another 20, wanted gets two entries and the achievement
                // is worked out once.
                const auto identity = [](const Line& line) { return std::tie(line.agency, line.start, line.end, line.sno, line.code); };
                auto line = std::ranges::find(lines, identity(fresh), identity);
                if (line == lines.end()) {
                    // Name and duration go on the first line that a set adds for an agency, and
                    // its further lines leave them blank.
                    if (std::exchange(isFirst, false)) {
                        fresh.agencyName = seller.Text("AgencyName");
                        fresh.duration = period.start.toString("yyyy-") + period.end.toString("yyyy");
                    }
                    fresh.complete = RoundAmount(figures.try_emplace(key, key).first->second.GetAchievement(fresh.code, period));
                    // Inserting may move the vector's elements, so the iterator is taken anew from
                    // the result.
                    line = lines.insert(lines.end(), fresh);
                }
                line->wanted[target] = criterion.Amount("Value");
            }
            progress.Step();
        }
    }

    // These criteria depend on commission rates. Plans without rates are noted whenever shares are
    // gathered, so without this test the warning could appear on a report that shows no such
    // figure.
    const QStringList earned{"RCE", "FYE", "FBE"};
    if (std::ranges::none_of(lines, [&](const Line& line) { return earned.contains(line.code); })) return;
    std::set<QString> plans;
    for (const auto& [key, figure] : figures) plans.insert(figure.unrated.begin(), figure.unrated.end());
    if (!plans.empty()) MissingRates = Tr(::MissingRates(plans));
}

// Each line votes for the target that asks the least of it, and the target with the most votes comes next. A line that has none of those left
// doesn't vote.
std::vector<TdmAgencyPerformance::Target> TdmAgencyPerformance::OrderTargetsByEase(const std::vector<Line>& current) const
{
    std::vector<Target> left = targets, ordered;
    while (!left.empty() && !current.empty()) {
        // Votes are counted afresh each round, as lines choose again among what is left. If three
        // lines want 10, 5 and 2 for the first target and 20, 3 and 4 for the second, the votes
        // are 2 to 1 and the first goes ahead.
        std::vector<int> votes(left.size());
        for (const Line& line : current) {
            int* choice = nullptr;
            Money least;
            for (size_t i = 0; i < left.size(); ++i) {
                if (!line.wanted.contains(left[i].key) || (choice && least != 0 && line.Wanted(left[i].key) > least)) continue;
                choice = &votes[i];
                least = line.Wanted(left[i].key);
            }
            if (choice) ++*choice;
        }
        // max_element returns the first of equal counts, so a tie, or a round without votes, goes
        // to the target that comes earlier in display order. One target leaves per round, which
        // ends the loop.
        const auto next = left.begin() + (std::ranges::max_element(votes) - votes.begin());
        ordered.push_back(*next);
        left.erase(next);
    }
    return ordered;
}

QString TdmAgencyPerformance::BuildPendingHint() const
{
    std::vector<Line> current = lines;
    // Periods that are over or haven't begun say nothing about what is needed now. The first and
    // last day still belong to a period.
    std::erase_if(current, [](const Line& line) { return Today() < line.start || Today() > line.end; });
    // The easiest target with something pending supplies the hint, and those already met are
    // passed over. If all are met, or no period is running, the hint stays empty.
    for (const Target& target : OrderTargetsByEase(current)) {
        std::set<int> seen;
        QStringList needs;
        // BuildPendingText gathers all lines of a serial number itself, so asking once per number
        // keeps alternatives from being repeated.
        for (const Line& line : current)
            if (seen.insert(line.sno).second) needs << BuildPendingText(current, line.sno, target.key);
        needs.removeAll(QString());
        if (!needs.isEmpty()) return Tr("To achieves %1 you need more %2").arg(target.title, needs.join(", "));
    }
    return {};
}

void TdmAgencyPerformance::FillTargetAchievement(RecordSet& set) const
{
    for (const char* name : {"AgencyName", "Duration", "CriteriaFullName"}) set.AddColumn(name, Type::Text);
    set.AddColumn("Sno", Type::Int);
    set.AddColumn("Complete", Type::Money);
    // Target 7 gets the columns Target7, Pending7 and Status7. The loop over wanted builds the
    // same names, so both places must change together.
    for (const Target& target : targets)
        for (const auto& [name, type] : {std::pair("Target", Type::Money), {"Pending", Type::Money}, {"Status", Type::Bit}})
            set.AddColumn(name + QString::number(target.key), type);
    set.Open();
    for (const Line& line : lines) {
        const Row row = set.Add({{"AgencyName", line.agencyName},
                                 {"Duration", line.duration},
                                 {"Sno", line.sno},
                                 {"CriteriaFullName", Tr(GetCriteriaCaption(line.code))}});
        row["Complete"] = line.complete;
        // A target that doesn't ask for this criterion leaves its three cells unset.
        for (const auto& [target, value] : line.wanted) {
            const QString key = QString::number(target);
            row["Target" + key] = value;
            row["Pending" + key] = line.Pending(target);
            row["Status" + key] = value <= line.complete;
        }
    }
}

// The number that goes with each name is the group that the constructor expects.
Codes TdmAgencyPerformance::GetTargetGroupNames()
{
    return codes::Of(Db().Run("select GroupName, TargetGroupInternalNo from TargetGroup order by GroupName"));
}

QString TdmAgencyPerformance::GetCriteriaCaption(const QString& code)
{
    static const Codes captions{{"Lives", "LIV"},
                                {"Lives In Force", "LIF"},
                                {"Renewal Comm. Earned", "RCE"},
                                {"Renewal Comm. Received", "RCR"},
                                {"1st Year Comm. Earned", "FYE"},
                                {"1st Year Comm. Received", "FYR"},
                                {"Policies", "POL"},
                                {"1st Premium", "FPI"},
                                {"Sum Assured", "SAS"},
                                {"Premuim", "TPR"},
                                {"1st Year Comm + Bonus Earned", "FBE"},
                                {"1st Year Comm + Bonus Received", "FBR"},
                                {"First Year Premium", "FYP"}};
    // Trimmed as in Measure, so that a padded code finds its caption too.
    return codes::Text(captions, code.trimmed());
}

}
