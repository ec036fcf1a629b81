/*
 * Prints tables of premiums for the sums assured that were entered, either for one plan by age or
 * for many plans by age and term. Make collects the sums in a Tabulator and hands it to ByPlan or
 * ByAgeAndTerm. These turn the rate rows of a plan into Lines, and each premium cell prices a
 * policy made up from its Line. Plans whose rates go by the sum take another path, with fixed sums
 * and rates asked from the plan. Lines and columns hold pointers to plans, sample policies and the
 * Tabulator, which must all outlive the building of the table.
 */
#include "core/Amounts.h"
#include "core/Codes.h"
#include "lines/Price.h"
#include "plans/PutRight.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "presentations/reckoners/Common.h"
#include "presentations/reckoners/Reckoners.h"
#include "reports/common/Frame.h"
#include "worth/Figure.h"
#include <deque>

using namespace entity;

namespace presentations {
namespace {
using plans::ListTraits, plans::TDMPlan, print::Block, print::Blocks, print::Cell, print::Column;

// A plan whose rates go by the sum assured is tabulated for 5 and 10 lakh.
bool HasTwoSums(Row settings)
{
    // Without a chosen plan the answer is no, which leaves the third sum open on the form.
    const TDMPlan* plan = plans::FindPlan(settings.Int("plan"));
    return plan && plan->traits.rate.bySum;
}
const char* const sumFields[] = {"sum1", "sum2", "sum3"};
// The order counts: TwoSumsSection takes the first three by index, which leaves out SSS, and puts
// the single premium after them.
const std::pair<QString, QString> regularModes[] = {{"Y", "YLY"}, {"H", "HLY"}, {"Q", "QLY"}, {"S", "SSS"}};

// A row of rates with what is needed to price it. It owns neither the plan nor the sample policy,
// so both must stay where they are while the line is in use.
struct Line : RateRow {
    const TDMPlan* plan;
    const plans::TPolicyDetail* like;    // Sex and option.
};

// Holds the sums above zero in the order of their fields, which becomes the order of the columns.
// TwoSumsSection uses only the pricing methods and brings its own two sums.
struct Tabulator {
    std::vector<Money> sums{};

    // Makes the policy that a cell stands for. The order matters: SoldSum is given a policy that
    // already has its plan, age, terms and mode, and the accident cover is asked for after the sum
    // is set.
    plans::TPolicyDetail PolicyOf(const Line& line, const QString& mode, Money sum) const
    {
        plans::TPolicyDetail policy = *line.like;
        policy.PlanInternalNo = line.plan->traits.planNo;
        policy.DOC = policy.AsOnDate = Today();
        // The birthday falls on the commencement date, so the holder is exactly as old as the rate
        // row says.
        policy.HolderBirthDate = policy.DOC.addYears(-line.age);
        policy.Term = line.term;
        // In mode "P" one premium is paid whatever the row says: a row of 20 premium years priced
        // under "Single" gets a premium-paying term of 1.
        policy.PremiumPayingTerm = mode == "P" ? 1 : line.ppt;
        policy.Mode = mode;
        // The policy carries the sum that SoldSum gives back, which need not be the one in the
        // column's heading.
        policy.SumAssured = lines::SoldSum(policy, sum);
        // Below 18 the accident cover stays as it is in the sample policy.
        if (line.age >= 18) policy.AccidentAmount = plans::UsualAccidentCover(policy);
        return policy;
    }

    Cell CalcCellPremium(const Line& line, const QString& mode, Money sum, Money rate) const
    {
        // A rate of zero means that there is none, and the cell stays empty. AddColumns counts on
        // this when it passes an empty Money.
        if (rate == 0) return {};
        const plans::TPolicyDetail policy = PolicyOf(line, mode, sum);
        const Money premium = line.plan->CalcPremiumBreakup(policy, 0, rate);
        // Rows of one premium are shown before tax. This goes by the row and not by the mode, so
        // the "Single" columns of TwoSumsSection, whose rows have longer premium terms, do include
        // tax.
        if (line.ppt == 1) return PremiumCell(premium, mode);
        // The tax is that of the first year: at 2 per cent, a premium of 10,000 is shown as
        // 10,200.
        const Money tax = RoundAmount(Percent(premium, line.plan->GetPlanTaxPercent(1, policy.PremiumPayingTerm, policy.DOC)));
        return PremiumCell(premium + tax, mode, !line.plan->CheckSumAssured(policy));
    }

    // A rate of one band of sums says nothing about a sum in another.
    void AddColumns(std::vector<Column<Line>>& columns, const QString& mode, const QString& heading) const
    {
        // Each column's function keeps `this`, so the Tabulator must not go out of scope or move
        // before the table is made. Mode and sum are copied, as they change with each column.
        for (const Money sum : sums)
            columns.push_back(
                {heading + FormatAmount("#,0", sum),
                 [this, mode, sum](const Line& line) { return CalcCellPremium(line, mode, sum, line.sums.Has(sum) ? line.rate : Money()); }, "#,0"});
    }
};

// A plan is sold in a mode if its tariff has at least one row for it.
bool Offers(const TDMPlan& plan, const QString& mode) { return !plans::Rows<plans::tariff::Mode>(plan.traits.planNo, mode).empty(); }

// Gives either the rows of one premium or the others, never both. A plan whose premium is chosen
// by the client has no lines. The lines point at the two arguments, so a temporary must not be
// passed for `like`.
std::vector<Line> LinesOf(const TDMPlan& plan, const plans::TPolicyDetail& like, bool single)
{
    std::vector<Line> lines;
    if (!plan.traits.switches.FPremiumIsChosen)
        for (const RateRow& row : RatesOf(plan, like))
            if ((row.ppt == 1) == single) lines.push_back({row, &plan, &like});
    return lines;
}

const print::Group<Line> byAge{
    .key = &Line::age, .caption = "Age", .name = [](const Line& line) { return Tr("Age") + " : " + QString::number(line.age); }, .room = 15};
const Column<Line> terms{"T/PPT", [](const Line& line) { return QString("%1/%2").arg(line.term).arg(line.ppt); }};
const Column<Line> tabularRate{"TP", &Line::rate, "0.00"};

Blocks RegularSection(const TDMPlan& plan, const plans::TPolicyDetail& like, const Tabulator& tabulator)
{
    std::vector<Column<Line>> columns{terms, tabularRate};
    for (const auto& [mode, heading] : regularModes)
        if (Offers(plan, mode)) tabulator.AddColumns(columns, mode, heading + '|');
    const std::vector<Line> lines = LinesOf(plan, like, false);
    // Two columns are just the terms and the rate, which means that the plan offers none of the
    // regular modes. The section is then left out, as it is without rates.
    if (columns.size() == 2 || lines.empty()) return {};
    return {Table(lines, columns, {byAge}), Notes({"* Premium Includes Service Tax if Applicable."})};
}

Blocks SingleSection(const TDMPlan& plan, const plans::TPolicyDetail& like, const Tabulator& tabulator, bool newPage)
{
    const std::vector<Line> lines = LinesOf(plan, like, true);
    if (!Offers(plan, "P") || lines.empty()) return {};
    std::vector<Column<Line>> columns{{"Age", &Line::age, {}, print::Add::No, true}, {"Term", &Line::term}, tabularRate.As("T.P")};
    // The heading is empty because there is just one mode: the sum alone stands above the column.
    tabulator.AddColumns(columns, "P", {});
    return {{.text = Tr("Plan No") + ' ' + PlanText(plan) + " (" + Tr("Single Premium") + ')',
             .role = print::Role::Group,
             .start = newPage ? print::Begin::NewPage : print::Begin::Flow},
            InColumns(lines, columns, 3)};
}

Blocks TwoSumsSection(const TDMPlan& plan, const plans::TPolicyDetail& like, const Tabulator& tabulator)
{
    std::vector<Line> lines = LinesOf(plan, like, false);
    // Only the rows of the band that holds 5 lakh stay. The rates for 10 lakh are asked from the
    // plan through rateOf, so the rows of other bands aren't needed.
    std::erase_if(lines, [](const Line& line) { return !line.sums.Has(5'00'000); });
    // The rate is asked for a complete policy, so that mode and sum can both bear on it. Mode "P"
    // comes with a premium-paying term of 1.
    const auto rateOf = [&](const Line& line, const QString& mode, Money sum) {
        return plan.GetBasicPremiumRate(tabulator.PolicyOf(line, mode, sum), line.age);
    };
    std::vector<Column<Line>> columns{
        terms, tabularRate.As("TP|5 lac"), {"TP|10 lac", [&](const Line& line) { return rateOf(line, "Y", 10'00'000); }, "0.00"}};
    // Mode and sum are copied into each column, since they change with the loops. The rest is held
    // by reference and lives until the section is returned.
    for (const auto& [mode, heading] : {regularModes[0], regularModes[1], regularModes[2], {"P", "Single"}})
        for (const Money sum : {5'00'000, 10'00'000})
            columns.push_back(
                {heading + '|' + FormatAmount("#,0", sum),
                 [&, mode = mode, sum](const Line& line) { return tabulator.CalcCellPremium(line, mode, sum, rateOf(line, mode, sum)); }, "#,0"});
    return lines.empty() ? Blocks() : Blocks{Table(lines, columns, {byAge}), Notes({"* Premium Includes Service Tax if Applicable."})};
}

print::Report ByPlan(Row settings, const Tabulator& tabulator)
{
    const TDMPlan& plan = ChosenPlan(settings);
    plans::TPolicyDetail like{.PlanInternalNo = plan.traits.planNo, .AnnuityMode = "Y"};
    // The rates of such a plan differ by sex, so none can be read before it is chosen.
    if (plan.traits.extraTable == ListTraits::IllnessStages) {
        Refuse(!settings.Has("sex"), "Invalid Gender", "sex");
        like.HolderSex = settings.Text("sex");
    }
    SetOption(like, settings.Amount("option"));
    // A plan whose premium is chosen has no lines by design and is let through; any other without
    // a rate for this option and sex is refused.
    if (!plan.traits.switches.FPremiumIsChosen && RatesOf(plan, like).empty()) RefuseWithoutRates(plan);
    Blocks body = plan.traits.rate.bySum ? TwoSumsSection(plan, like, tabulator) : RegularSection(plan, like, tabulator);
    // The single premiums start a new page only if regular ones stand before them.
    if (!plan.traits.rate.bySum) std::ranges::move(SingleSection(plan, like, tabulator, !body.empty()), std::back_inserter(body));
    QStringList choices;
    for (const plans::Option& option : plan.traits.options)
        if (option.value == settings.Amount("option")) choices << Tr(option.text);
    // The sex is added only behind an option's text and never stands as a title by itself.
    if (settings.Has("sex") && !choices.isEmpty()) choices << Tr(codes::Text(codes::sexes, settings.Value("sex")));
    if (!choices.isEmpty() && !body.empty())
        body.insert(body.begin(), {.text = choices.join(" - "), .role = print::Role::Strong, .align = Qt::AlignHCenter});
    return Reckoner(Tr("Ready Reckoner for Plan No %1").arg(PlanText(plan)), QPageLayout::Portrait, std::move(body), settings.Bit("dotMatrix"));
}

// The policies that the plan's rates are read for: one, or a man's and a woman's where these pay differently. Options are the usual ones.
std::vector<plans::TPolicyDetail> UsualPolicies(const TDMPlan& plan)
{
    plans::TPolicyDetail policy{.PlanInternalNo = plan.traits.planNo, .AnnuityMode = "Y"};
    SetOption(policy, UsualOption(plan));
    if (plan.traits.extraTable != ListTraits::IllnessStages) return {policy};
    plans::TPolicyDetail woman = policy;
    policy.HolderSex = "M";
    woman.HolderSex = "F";
    return {policy, woman};
}

print::Report ByAgeAndTerm(Row settings, const Tabulator& tabulator)
{
    std::vector<Line> lines;
    // A deque leaves its elements in place as it grows. In a vector, a later emplace_back could
    // move the policies, and the `like` of earlier lines would point at nothing.
    std::deque<plans::TPolicyDetail> policies;
    QStringList notes{"* Premium Includes Service Tax if Applicable."};
    std::set<QString> unrated;
    // Many older plans have no date on which their sale ended, but none of them is presented any more.
    QSqlQuery current = Db().Run("select PlanInternalNo from InsurancePlan where ExpiryDate is null and UseInPresentation = 1 "
                                 "and CompanyShortName = 'LIC' and PlanType <> 'A' order by 1");
    while (current.next()) {
        const TDMPlan* plan = plans::FindPlan(current.value(0).toInt());
        if (!plan) continue;
        std::vector<Line> own;
        for (const plans::TPolicyDetail& like : UsualPolicies(*plan))
            std::ranges::copy(LinesOf(*plan, policies.emplace_back(like), false), std::back_inserter(own));
        // This is asked before the filter by age, so a plan that merely has no row for the entered
        // age isn't named as lacking rates. A plan without options counts as rated if it has any
        // rates at all, even if it gave no lines here.
        if (HasPremiumsByAgeAndTerm(*plan) && (plan->traits.options.empty() ? !plans::HasRates(*plan) : own.empty()))
            unrated.insert(plan->Row().PlanNo);
        // An empty age lets every age through; an entered one must match exactly.
        std::erase_if(own, [&](const Line& line) { return !settings.Value("age").isNull() && line.age != settings.Int("age"); });
        for (const plans::Option& option : plan->traits.options)
            if (option.value == UsualOption(*plan) && !own.empty()) notes << Tr("Plan") + ' ' + plan->Row().PlanNo + " : " + Tr(option.text);
        std::ranges::copy(own, std::back_inserter(lines));
    }
    if (lines.empty()) RefuseUnrated(unrated);
    if (!unrated.empty()) notes << MissingRates(unrated, NoteFor::Client);
    // The groups below need the lines of one age and term side by side. The sort is stable, so
    // within a group the plans keep the order of their internal numbers.
    std::ranges::stable_sort(lines, {}, [](const Line& line) { return std::pair(line.age, line.term); });

    Progress progress("Ready Reckoner", qint64(lines.size()));
    // The first column also moves the progress bar, which was set to the number of lines and so
    // counts on one call for each.
    const auto planAndPpt = [&](const Line& line) {
        progress.Step();
        const QString sex = line.plan->traits.extraTable == ListTraits::IllnessStages ? line.like->HolderSex : QString();
        return QString("%1/%2").arg(line.plan->Row().PlanNo).arg(line.ppt) + (sex.isEmpty() ? sex : ' ' + sex);
    };
    std::vector<Column<Line>> columns{{"Pl/PPT", planAndPpt}, tabularRate};
    for (const auto& [mode, heading] : regularModes) tabulator.AddColumns(columns, mode, heading + '|');
    // Age 30 with term 20 gives 30020. Terms stay below 1,000, so two different pairs can't share
    // a key.
    const print::Group<Line> byTerm{
        .key = [](const Line& line) { return 1'000 * line.age + line.term; },
        .caption = "Age",
        .name = [](const Line& line) { return QString("%1 : %2     %3 : %4").arg(Tr("Age")).arg(line.age).arg(Tr("Term")).arg(line.term); },
        .room = 15};
    return Reckoner("Ready Reckoner", QPageLayout::Portrait, lines.empty() ? Blocks() : Blocks{Table(lines, columns, {byTerm}), Notes(notes)},
                    settings.Bit("dotMatrix"));
}

bool IsByPlan(Row settings) { return settings.Text("kind") == "P"; }

print::Report Make(Row settings)
{
    Tabulator tabulator;
    // A sum is checked against a plan only in the table by plan, as the other table has no single
    // plan to ask. Fields left at zero are passed over.
    for (const char* field : sumFields) {
        if (IsByPlan(settings)) CheckSum(ChosenPlan(settings), settings, field);
        if (settings.Amount(field) > 0) tabulator.sums.push_back(settings.Amount(field));
    }
    // This holds for plans with two sums as well, though their table doesn't read the entered
    // sums; FollowPlan supplies 5 and 10 lakh for them.
    Refuse(tabulator.sums.empty(), "At least one Sum Assured should be entered", "sum1");
    print::Report report = IsByPlan(settings) ? ByPlan(settings, tabulator) : ByAgeAndTerm(settings, tabulator);
    reports::HeadEveryPage(report);    // A plan takes some twenty pages.
    return report;
}

// Runs when the plan changes. A plan with two sums gets 5 lakh, 10 lakh and 0 as its values; for
// any other plan the value handed on is 0.
void FollowPlan(Row settings)
{
    OfferOptions(settings);
    for (const auto& [field, usual] : {std::pair{"sum1", 5'00'000}, {"sum2", 10'00'000}, {"sum3", 0}})
        entity::FillInWhile(settings, field, !HasTwoSums(settings), HasTwoSums(settings) ? usual : 0);
}

}

Entity ReadyReckoner()
{
    Field plan = PlanField("Plan  :", "PlanType <> 'A' and " + plans::PlansOfferedIn(plans::ReadyReckoners));
    plan.only = If{IsByPlan};
    // The gender field below borrows this field's condition, so the two are open for the same
    // plans.
    const Field coverOption = OptionField("Cancer Cover Option :", ListTraits::IllnessStages);
    const Fields sums{{"1.", "sum1", noAmount}, {"2.", "sum2", noAmount}, {"3.", "sum3", noAmount, If{std::not_fn(HasTwoSums)}}};
    // The age starts as 0 but is emptied in a new row, because ByAgeAndTerm reads an empty age as
    // every age.
    return {.name = "Ready Reckoner",
            .newRow = [](Row settings) { settings["age"] = QVariant(); },
            .rules = {{{"plan"}, FollowPlan}},
            .beginAt = "plan",
            .pages = {{"Main",
                       {{"", "kind", Radio, Codes{{"Plan + Age Wise", "P"}, {"Age + Term Wise", "A"}}, Start{"P"}},
                        plan,
                        {"Age :", "age", Start{0}, If{std::not_fn(IsByPlan)}},
                        {"Gender :", "sex", codes::sexes, *coverOption.only},
                        OptionField("Survival Benefit Option :", ListTraits::OptionsCompared),
                        coverOption,
                        {"Ready Reckoner for Sum Assured :", "", sums},
                        {"Dot Matrix Printing", "dotMatrix", Start{false}}}}},
            .report = InOwnLanguage(Make)};
}

}
