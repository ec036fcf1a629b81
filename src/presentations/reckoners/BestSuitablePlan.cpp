/*
 * Searches the plans open to a person for the line that best meets a wished premium or sum
 * assured, and reports them ranked. On the screen, choosing a holder refreshes the age, the plans
 * and the tax slabs, and typing one amount clears the other. Make checks the settings, packs them
 * into a Wish and hands it to Search, which illustrates the best line of each ticked plan.
 * Rankings then sorts the results and builds the tables and notes. Plans without rates are
 * gathered along the way, to be named in a note or, if nothing was found, in a refusal.
 */
#include "core/Codes.h"
#include "core/LookUps.h"
#include "lines/Checks.h"
#include "platform/data/Show.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "presentations/common/Quotations.h"
#include "presentations/reckoners/Common.h"
#include "presentations/reckoners/PlanSearch.h"
#include "presentations/reckoners/Reckoners.h"
#include "worth/Figure.h"

using namespace entity;

namespace presentations {
namespace {
using illustration::Illustration;
using print::Block;

// Both must stay at or below zero, because Rankings takes a positive number as the count of rows
// to show.
constexpr int byCategory = -1, all = 0;    // Beside the numbers of the best.
// An illustration of exactly one line with the category of its plan. Line() reads the front of
// Lines, so a Result must not be made without a line.
struct Result : Illustration {
    QString category;
    const illustration::LineRow& Line() const { return Lines.front(); }
};

// Adds the plans without rates to `unrated`.
std::vector<Result> Search(Row settings, const Wish& wish, std::set<QString>& unrated)
{
    const illustration::Line holder = LineOfHolder(wish);
    // The tax benefit is reckoned only if a slab above 0 was chosen.
    const illustration::Options options{.StopsAtReportUpto = true,
                                        .IncludeTaxBenefit = wish.taxSlab > 0,
                                        .ReturnReinvestmentRate = settings.Amount("reinvestmentRate"),
                                        .LoanReinvestmentRate = settings.Amount("loanRate")};
    // The ticks matter only when the setting isn't the value for everything, as the loop tests
    // that first.
    const QVariantList ticked = Ticked(settings, "plans");
    const auto offered = PlansFor(holder);
    std::vector<Result> results;
    Progress progress("Best Suitable Plan", qint64(offered.size()));
    for (const auto& [plan, category] : offered) {
        // Steps before the ticks are tested, so plans that are passed over count too and the bar
        // reaches its full length.
        progress.Step();
        if (settings.Text("plans") != everything && !ticked.contains(plan->traits.planNo)) continue;
        const Answer best = BestLineOf(*plan, wish, holder);
        // A plan that can't meet the wish gives no line and is left out without a message.
        if (best.line) results.push_back({illustration::Illustrate({*best.line}, options), codes::Text(codes::planCategories, category)});
        // Tested apart from the line, so a plan may have a result and still be noted as lacking
        // rates.
        if (best.lacksRates) unrated.insert(plan->Row().PlanNo);
    }
    return results;
}

Block Ranking(const QString& title, const std::vector<Result>& rows, bool isByCategory)
{
    using R = Result;
    // Taking a std::function lets the columns below pass lambdas and pointers to members of the
    // result alike.
    const auto amount = [](const QString& caption, std::function<print::Cell(const R&)> value) { return Rupees<R>(caption, std::move(value)); };
    // Plan 14 with a term of 20 and premiums for 15 years reads 14/20/15.
    const auto terms = [](const R& r) {
        return QString("%1/%2/%3").arg(r.Line().plan->Row().PlanNo).arg(r.Line().Term).arg(r.Line().PremiumPayingTerm);
    };
    std::vector<print::Group<R>> groups;
    // Rows are grouped only by category, and Rankings has sorted equal categories next to each
    // other by then.
    if (isByCategory)
        groups = {{.key = &R::category, .caption = "Plan Type", .name = [](const R& r) { return Tr("Plan Type") + " : " + Tr(r.category); }}};
    // The plan names are fetched once, when the column is made, and the lambda keeps them for all
    // rows. Two columns are derived here: 100,000 paid with 20,000 of tax saved gives a net
    // premium of 80,000, and the amount in hand is the compound value plus the gain by loans.
    Block table = Table<R>(rows,
                           {{"P/T/PPT", terms},
                            {"Plan Name", [names = PlanNames()](const R& r) { return names.Of(*r.Line().plan); }},
                            amount("Sum Assured", [](const R& r) { return r.Line().SumAssured; }),
                            amount("Premium", [](const R& r) { return r.Line().Premium; }),
                            {"Maturity Date", [](const R& r) { return r.Line().MaturityDate(); }},
                            amount("Max Normal RiskCover", &R::MaxNormalRiskCover),
                            amount("Max Acci. RiskCover", &R::MaxAccidentRiskCover),
                            amount("Total Premi Paid", &R::TotalPremiumPaid),
                            amount("Tax Saved", &R::TotalTaxSaved),
                            amount("Net Premium", [](const R& r) { return r.TotalPremiumPaid - r.TotalTaxSaved; }),
                            amount("Return By Maturity/SB", &R::TotalReturn),
                            amount("Compound Values", &R::GetTotalReturn),
                            amount("Gain by Loan Recycl", &R::LoanRecyclingGain),
                            amount("Net Amount In Hand", [](const R& r) { return r.GetTotalReturn() + r.LoanRecyclingGain; }),
                            {"Yield (No TB)", &R::YieldWithoutTaxBenefit, "0.00"},
                            {"Yield(Tax Benefit)", &R::YieldWithTaxBenefit, "0.00"}},
                           groups);
    return Section(title, {table});
}

// The notes on their plans stand once, below all of them.
print::Blocks Rankings(std::vector<Result> results, const Wish& wish, int best)
{
    print::Blocks blocks;
    QStringList notes;
    std::set<QString> unrated;
    // Takes rows from the front of the results as they are ordered at that moment, so the sort
    // must come before each call. It also collects the notes of the rows it shows, and of no
    // others.
    const auto rank = [&](const QString& title) {
        // With the best 5 wanted and 3 results there are 3 rows. For all records and by category
        // the whole list is shown.
        const size_t count = best > 0 ? std::min(results.size(), size_t(best)) : results.size();
        const std::vector<Result> rows(results.begin(), results.begin() + qptrdiff(count));
        blocks.push_back(Ranking(title, rows, best == byCategory));
        for (const Result& row : rows) {
            const QString& planNo = row.Line().plan->Row().PlanNo;
            // The same plan can appear in both tables, so a note is added only if its text with
            // the plan number isn't there yet.
            for (const QString& text : row.PlanNotes)
                if (const QString note = planNo + " : " + text; !notes.contains(note)) notes << note;
            if (row.Line().LacksRates) unrated.insert(planNo);
        }
    };
    // The order by yield, highest first, is the base for the sorts that follow. They are stable,
    // so it decides between equals.
    std::ranges::stable_sort(results, std::greater(), &Result::YieldWithTaxBenefit);
    if (best == byCategory) {
        // Sorts by the text of the category, descending, and within one category the order by
        // yield remains.
        std::ranges::stable_sort(results, std::greater(), &Result::category);
        rank("Category Wise");
    } else {
        rank("Yield Wise");
        // With a sum given, the lowest premium comes first. Otherwise the sum is negated to put
        // the largest first: 300,000 and 200,000 become -300,000 and -200,000. All results are
        // sorted again, not just the rows shown before, so the second table may hold other plans
        // than the first.
        std::ranges::stable_sort(results, {}, [&](const Result& r) { return wish.sum > 0 ? r.Line().Premium : -r.Line().SumAssured; });
        rank(wish.sum > 0 ? "Premium Wise" : "Sum Assured Wise");
    }
    if (!unrated.empty()) notes << MissingRates(unrated, NoteFor::Client);
    blocks.push_back(Notes(notes));
    return blocks;
}

void ShowAge(Row settings)
{
    // The age is first asked for with the flag off. Up to 17 that answer stands, and from 18 on it
    // is asked for again with the flag on.
    const auto age = [&](bool nearest) { return GetMemberAge(nearest, settings.Int("holder"), Today()); };
    settings["age"] = settings.Has("holder") ? QVariant(age(age(false) > 17)) : QVariant();
}

print::Report Make(Row settings)
{
    // The holder is tested before ShowAge, so that a report is never made without an age to look
    // up.
    Refuse(!settings.Has("holder"), "Holder should be selected", "holder");
    ShowAge(settings);    // His birth date may have been put right since.
    Refuse(!settings.Has("mode"), "Mode should be selected", "mode");
    Refuse(!settings.Has("term"), "Maximum Term should be entered", "term");
    Refuse(settings.Int("term") < 1 || settings.Int("term") > 100, "Please enter a number from 1 to 100", "term");
    const int best = settings.Int("best");
    // By category, plans that have a highest sum are shown all the same, with the least that they take.
    Refuse(best != byCategory && settings.Amount("premium") <= 0 && settings.Amount("sum") <= 0, "Premium or Sum Assured should be entered",
           "premium");
    CheckRates(settings);
    // The values go in by position, so their order must follow the members of Wish.
    const Wish wish{settings.Int("holder"), settings.Text("mode"),    settings.Int("term"), settings.Amount("premium"),
                    settings.Amount("sum"), settings.Bit("accident"), best == byCategory,   settings.Amount("slab")};
    std::set<QString> unrated;
    const std::vector<Result> results = Search(settings, wish, unrated);
    // With no results, the plans that lack rates are the reason given. If there are none of those
    // either, this does nothing and the report comes out with its title and an empty body.
    if (results.empty()) RefuseUnrated(unrated);
    print::Blocks body;
    if (!results.empty()) {
        body = Rankings(results, wish, best);
        // Goes in front of the tables. The caption and the amount both depend on whether a sum was
        // given, so they stay in step.
        body.insert(body.begin(), Given({{"Mode :", Tr(codes::Text(codes::longModes, wish.mode))},
                                         {wish.sum > 0 ? "Max Sum Assured :" : "Max Premium :", wish.sum > 0 ? wish.sum : wish.premium},
                                         {"Max Term :", wish.maxTerm},
                                         {"Return Reinvestment Rate :", settings.Amount("reinvestmentRate")},
                                         {"Loan Reinvestment Rate :", settings.Amount("loanRate")},
                                         {"I. T. Slab :", wish.taxSlab}},
                                        3));
        // Names the plans that the search found without rates, whether or not they have a row in
        // the tables.
        if (!unrated.empty()) body.push_back(Notes({MissingRates(unrated, NoteFor::Client)}));
    }
    // One call of arg fills in all three, so a name that happens to contain a mark such as %2
    // isn't filled in again.
    return Reckoner(Tr("Best Suitable Plan For %1 (%2) - Age: %3")
                        .arg(GetMemberDisplayName(wish.holder), FormatDate(GetMemberBirthDate(wish.holder)), settings.Text("age"))
                        .remove(" ()"),    // Of some prospects only the age is known.
                    QPageLayout::Landscape, body);
}

// The tree of plans offers what is open to the holder, with all of it ticked.
void OfferPlans(Row settings)
{
    // Runs for a new row and after a change of holder. The joined numbers fill :offered in
    // PlanTree, and ticks made for an earlier holder are dropped.
    QStringList keys;
    for (const auto& [plan, category] : PlansFor(LineOfHolder({.holder = settings.Int("holder")}))) keys << QString::number(plan->traits.planNo);
    settings["offered"] = keys.join(',');
    settings["plans"] = everything;
}

// The one that was typed last counts.
void ClearOtherAmount(Row settings)
{
    // Only an amount that is filled in clears the other one. Typing a premium of 10,000 sets the
    // sum to 0, and the report takes a sum of 0 as not given.
    if (settings.Woke("sum") && settings.Has("sum")) settings["premium"] = 0;
    if (settings.Woke("premium") && settings.Has("premium")) settings["sum"] = 0;
}

Tree PlanTree()
{
    QString names;
    // Builds one "when code then name" for each category. The names go into the SQL as they are,
    // so they must not contain a single quote.
    for (const auto& [name, code] : codes::planCategories) names += " when '" + code.toString() + "' then '" + name + "'";
    const QString offered = " from InsurancePlan where PlanInternalNo in (:offered)";
    // The first query lists the categories that occur among the offered plans, and the second
    // lists the plans below them. A plan without a category appears in neither.
    return {
        {"select distinct Category, case Category" + names + " end as Name" + offered + " and Category is not null order by 1",
         "select PlanInternalNo, PlanNo || '  (' || PlanName || ')' as Name, Category" + offered + " and Category in (:parent) order by OrderNo"}};
}

}

Entity BestSuitablePlan()
{
    const auto offerSlabs = [](Row settings) { settings.Suggest("slab", codes::olderTaxSlabs); };
    const Codes choices{{"Best 5", 5}, {"Best 10", 10}, {"Best 15", 15}, {"All Records", all}, {"Category Wise", byCategory}};
    // There are no tables here, as the settings serve only to make the report. For a new holder
    // the age, the plans and the slabs are brought up to date by separate rules.
    return {.name = "Best Suitable Plan",
            .newRow = OfferPlans,
            .rules = {{{"holder"}, ShowAge},
                      {{"holder"}, OfferPlans},
                      {{"holder"}, offerSlabs},
                      {{"slab"}, [](Row settings) { lines::CheckTaxSlabs(settings, {"slab"}); }},
                      {{"sum", "premium"}, ClearOtherAmount}},
            .pages = {{"Main",
                       {HolderField("Holder :", true),
                        {"Age :", "age", ReadOnly, Start{0}},
                        {"Mode :", "mode", codes::longModes},
                        {"Max Term :", "term", Start{0}},
                        {"Premium :", "premium", noAmount},
                        {"Sum Assured :", "sum", noAmount},
                        {"Accident Amt.", "accident", Start{true}},
                        {"I. T. Slab :", "slab", noAmount},
                        LoanRate("Loan Reinvestment Rate :"),
                        ReinvestmentRate("Return Reinvestment Rate :"),
                        {"Option", "best", Radio, choices, Start{5}}}},
                      {"Plans", {{"", "offered", Hidden, Start{""}}, {"Select All", "plans", PlanTree(), Start{everything}}}}},
            .report = InOwnLanguage(Make)};
}

}
