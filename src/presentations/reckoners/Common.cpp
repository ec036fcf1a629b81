/*
 * Gives the reckoners their shared parts: fields for choosing a plan, holder and option, checks of
 * what was entered, rates and premiums of a plan, and the look of the report. The field functions
 * describe inputs, and functions such as ChosenPlan, SetOption and CheckSum read or refuse what
 * was put into them. RatesOf and OutlookOf turn a plan or a line into figures for a report.
 * Reckoner then dresses the finished blocks.
 */
#include "presentations/reckoners/Common.h"
#include "core/Amounts.h"
#include "illustration/Illustration.h"
#include "lines/Offers.h"
#include "platform/print/Look.h"
#include "platform/system/InScreenLanguage.h"
#include "platform/system/Today.h"
#include "reports/common/Frame.h"
#include "worth/Figure.h"
#include <numeric>

using namespace entity;

namespace presentations {
using plans::TDMPlan, print::Role;

std::function<print::Report(Row)> InOwnLanguage(const std::function<print::Report(Row)>& make)
{
    return [make](Row settings) {
        // Must be a named object, so that it lives until make has returned. A temporary would be
        // gone before the report is built.
        const InScreenLanguage speaking;
        return make(settings);
    };
}

print::Report Reckoner(const QString& title, QPageLayout::Orientation orientation, print::Blocks body, bool dotMatrix)
{
    print::Report report = reports::ListReport(Tr(title), orientation, std::move(body));
    const Theme& theme = ThemeOf("KM");
    report.scheme = SchemeOf(theme, 7.5);
    report.scheme.roles[Role::Title] = {print::PaperFont(11, true), theme.accent};
    report.scheme.rowPadding = 0.1;
    // Replaces the whole scheme, so it has to come last. The theme, title and padding set above
    // don't apply to a dot matrix report.
    if (dotMatrix) report.scheme = {.roles = {{Role::Heading, {print::PaperFont(7.5, true)}}}};
    return report;
}

print::Block Given(std::vector<std::pair<QString, print::Cell>> inputs, int across)
{
    // The inputs were passed by value, so they can be translated and made bold here without
    // touching the caller's list.
    for (auto& [caption, value] : inputs) {
        caption = Tr(caption);
        value.bold = true;
    }
    return {.fields = std::move(inputs), .across = across, .space = 1};
}

Field PlanField(const QString& caption, const QString& condition)
{
    // The condition is put into the SQL as it stands, so it must be a complete condition and can't
    // be empty.
    return {
        caption, "plan", Start{0},
        Pick{.sql = "select PlanInternalNo, PlanNo || '   ' || PlanName as Name from InsurancePlan where " + condition + " order by PlanInternalNo"}};
}

QString PlanText(const TDMPlan& plan) { return plans::PlanRow(plan.traits.planNo).PlanNo + "   " + PlanNames().Of(plan); }

const TDMPlan& ChosenPlan(Row settings)
{
    const TDMPlan* plan = plans::FindPlan(settings.Int("plan"));
    // Must refuse before the return, which would otherwise dereference a null pointer. The
    // reference is to the plan that FindPlan gave, not to a copy.
    Refuse(!plan, "Please select a Plan", "plan");
    return *plan;
}

Field HolderField(const QString& caption, bool mayCreate)
{
    return {caption, "holder", Start{0}, Pick{"ProspectiveClient", mayCreate ? "The Record of " : "", lines::PeopleToInsure()}};
}

// A default of 0 becomes 1, and a default of 3 stays 3.
Money UsualOption(const TDMPlan& plan) { return std::max(plan.traits.defaultOption, Money(1)); }

void OfferOptions(Row settings)
{
    const TDMPlan* plan = plans::FindPlan(settings.Int("plan"));
    const Codes choices = lines::OptionsOfPlan(settings.Int("plan"));
    settings.Suggest("option", choices);
    // The plan may be null if none is chosen. It is dereferenced only when there are choices, so
    // OptionsOfPlan has to give none for an unknown plan.
    settings["option"] = choices.empty() ? QVariant() : QVariant::fromValue(UsualOption(*plan));
}

Field OptionField(const QString& caption, plans::ListTraits::ExtraTable kind)
{
    // Copies kind, because the condition is asked long after this call has ended. With no plan
    // chosen the field doesn't apply.
    const auto applies = [kind](Row settings) {
        const TDMPlan* plan = plans::FindPlan(settings.Int("plan"));
        return plan && plan->traits.extraTable == kind;
    };
    return {caption, "option", noAmount, If{applies, true}};
}

void SetOption(plans::TPolicyDetail& policy, Money option)
{
    // The policy must already carry the number of an existing plan, as the result of FindPlan
    // isn't tested here.
    const plans::ListTraits::ExtraTable kind = plans::FindPlan(policy.PlanInternalNo)->traits.extraTable;
    if (kind == plans::ListTraits::OptionsCompared) policy.SurvivalBenefitOption = option;
    // Plans of other kinds leave here, so only one with illness stages insists on an option.
    if (kind != plans::ListTraits::IllnessStages) return;
    Refuse(option == 0, "Cancer Cover Option must be selected", "option");
    policy.CancerCoverOption = int(option.ToDouble());
}

void RefuseUnrated(const std::set<QString>& planNumbers) { Refuse(!planNumbers.empty(), MissingRates(planNumbers)); }

bool HasPremiumsByAgeAndTerm(const TDMPlan& plan) { return !plan.traits.unitLinked && !plan.traits.switches.FMultiMember; }

void RefuseWithoutRates(const TDMPlan& plan)
{
    Refuse(!HasPremiumsByAgeAndTerm(plan), "This plan has no table of premiums by age and term", "plan");
    // The set holds one number and is never empty, so this function refuses in either case. Call
    // it only once rates are known to be missing.
    RefuseUnrated({plan.Row().PlanNo});
}

void CheckSum(const TDMPlan& plan, Row settings, const char* field)
{
    const Money sum = settings.Amount(field), least = plan.Row().MinSA, most = plan.Row().MaxSA, step = plan.Row().MultipleOf;
    // A sum of 0 counts as not entered and passes. The least is taken as at least 1, so a negative
    // sum is refused even for a plan without a minimum.
    Refuse(sum != 0 && sum < std::max(least, Money(1)), "Minimum Sum Assured required for this plan is " + least.ToText(), field);
    Refuse(most != 0 && sum > most, "Maximum Sum Assured allowed for this plan is " + most.ToText(), field);
    // With a step of 5,000, 102,000 is refused and 105,000 passes. A step of 0 sets no rule, and
    // it must be tested first, since the remainder would divide by zero.
    Refuse(step != 0 && sum.Units() % step.Units() != 0, "Sum Assured should be a multiple of " + step.ToText(), field);
}

std::vector<RateRow> RatesOf(const TDMPlan& plan, plans::TPolicyDetail like)
{
    std::vector<RateRow> rows;
    // Without options the rates can be read straight from the tariff: rows in force today, from
    // the first year and above 0. A fixed rate of the plan replaces the amount, but the row must
    // still pass that test.
    if (plan.traits.options.empty()) {
        for (const auto& row : plans::Rows<plans::tariff::BasicPremium>(plan.traits.tariffPlan))
            if (row.Start_End.Has(Today()) && row.ApplicableFromYear <= 1 && row.Amount > 0)
                rows.push_back({row.Age, row.Term, row.PremiumPayingTerm, plan.traits.fixedRate.value_or(row.Amount), row.SumAssured});
        std::ranges::stable_sort(rows, {}, [](const RateRow& row) { return std::tuple(row.age, row.term, row.ppt); });
        return rows;
    }
    // With options the rate depends on the policy, so it is asked for at each entry age up to 100,
    // term and paying term. The copy keeps the caller's option while its date and terms are
    // overwritten.
    like.DOC = Today();
    for (int age = plan.GetEntryAges().from; age <= std::min(plan.GetEntryAges().to, 100); ++age)
        for (const int term : plan.GetTermList(age, like.DOC))
            for (const int ppt : plan.GetPPTList(age, term, like.DOC)) {
                like.Term = term, like.PremiumPayingTerm = ppt;
                if (const Money rate = plan.GetBasicPremiumRate(like, age); rate > 0) rows.push_back({age, term, ppt, rate});
            }
    return rows;
}

print::Cell PremiumCell(Money premium, const QString& mode, bool isAllowed)
{
    const Money least = mode == "Y" ? 1'200 : mode == "H" ? 600 : mode == "Q" ? 300 : mode == "S" ? 75 : 0;
    print::Cell cell = RoundAmount(premium);
    // A yearly premium of 1,100 is struck out, being below 1,200. The premium is compared before
    // rounding, and one of 0 or less gives an empty cell.
    cell.strike = !isAllowed || premium < least;
    return premium > 0 ? cell : print::Cell();
}

Money TotalPremiumOf(const plans::BenefitArgs& policy)
{
    const std::vector<Money> instalments = plans::FindPlan(policy.PlanInternalNo)->FillPremiumSchedule(policy, {});
    return std::accumulate(instalments.begin(), instalments.end(), Money());
}

Outlook OutlookOf(const lines::PlanLine& line)
{
    const illustration::Illustration figures = illustration::Illustrate({{line}}, {.StopsAtReportUpto = true});
    const illustration::LineRow& row = figures.Lines.front();
    const plans::tariff::InsurancePlan& plan = row.plan->Row();
    // Guaranteed means a plan without profit that has a guaranteed addition. A loyalty addition
    // alone sets only the second flag.
    const bool isGuaranteed = !plan.WithProfit && plan.GuranteedAddition != 0;
    Outlook outlook{isGuaranteed, isGuaranteed || row.LoyaltyAddition > 0, row.Bonus + row.GAAmount, row.FAB + row.LoyaltyAddition,
                    row.VestingAmount};
    // Set before the return for annuities, so that they report missing rates too. Their maturity,
    // survival benefits and yield stay at their defaults.
    outlook.lacksRates = row.LacksRates;
    if (row.plan->IsAnnuity()) return outlook;
    outlook.Maturity = row.FullMaturityAmount;
    // What is returned beyond the maturity amount: 500,000 in all with 400,000 at maturity leaves
    // 100,000.
    outlook.TotalSB = figures.TotalReturn - row.FullMaturityAmount;
    if (figures.TotalReturn > 0) outlook.yield = figures.YieldWithoutTaxBenefit;
    return outlook;
}

}
