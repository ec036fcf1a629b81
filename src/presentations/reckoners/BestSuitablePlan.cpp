#include "core/Codes.h"
#include "core/LookUps.h"
#include "platform/data/Show.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "presentations/common/Quotations.h"
#include "presentations/reckoners/Common.h"
#include "presentations/reckoners/PlanSearch.h"
#include "presentations/reckoners/Reckoners.h"

using namespace entity;

namespace presentations {
namespace {
using illustration::Illustration;
using print::Block;

constexpr int byCategory = -1, all = 0;    // Beside the numbers of the best.
const QString candidates =
    "UseInPresentation = 1 and CompanyShortName = 'LIC' and PlanType <> 'A' and PlanInternalNo not in (152, 271, 272, 95, 140)";

struct Result : Illustration {
    QString category;
    const illustration::LineRow& Line() const { return Lines.front(); }
};

std::vector<Result> Search(Row settings, const Wish& wish)
{
    const illustration::Line holder = LineOfHolder(wish);
    RecordSet onSale(Db(), "select PlanInternalNo, Category from InsurancePlan where " + candidates +
                               " and StartDate <= :today and (ExpiryDate is null or ExpiryDate >= :today) and " +
                               (holder.HolderSex == "M" ? "ApplicableMale" : "ApplicableFemale") + " = 1 order by OrderNo");
    onSale.Open({{"today", Today()}});
    const illustration::Options options{.StopsAtReportUpto = true,
                                        .IncludeTaxBenefit = wish.taxSlab > 0,
                                        .ReturnReinvestmentRate = settings.Amount("reinvestmentRate"),
                                        .LoanReinvestmentRate = settings.Amount("loanRate")};
    const QVariantList ticked = Ticked(settings, "plans");
    std::vector<Result> results;
    Progress progress("Best Suitable Plan", onSale.Count());
    for (const Row& row : onSale.Rows()) {
        progress.Step();
        const plans::TDMPlan* plan = plans::FindPlan(row.Int("PlanInternalNo"));
        // The client chooses the premium of a fund, and a health plan is priced by its members.
        if (!plan || plan->traits.unitLinked || plan->traits.switches.FMultiMember) continue;
        if (settings.Text("plans") != everything && !ticked.contains(plan->traits.planNo)) continue;
        if (const auto line = BestLineOf(*plan, wish, holder))
            results.push_back({illustration::Illustrate({*line}, options), codes::Text(codes::planCategories, row.Value("Category"))});
    }
    return results;
}

Block Ranking(const QString& title, std::vector<Result> rows, int best)
{
    using R = Result;
    if (best > 0 && int(rows.size()) > best) rows.resize(size_t(best));
    const auto amount = [](const QString& caption, std::function<print::Cell(const R&)> value) {
        return print::Column<R>{caption, std::move(value), "#,0"};
    };
    const auto terms = [](const R& r) {
        return QString("%1/%2/%3").arg(r.Line().plan->Row().PlanNo).arg(r.Line().Term).arg(r.Line().PremiumPayingTerm);
    };
    std::vector<print::Group<R>> groups;
    if (best == byCategory) groups = {{.key = &R::category, .caption = "Plan Type", .name = [](const R& r) { return "Plan Type : " + r.category; }}};
    Block table = Table<R>(rows,
                           {{"P/T/PPT", terms},
                            {"Plan Name", [](const R& r) { return r.Line().plan->Row().PlanName; }},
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

print::Blocks Rankings(std::vector<Result> results, const Wish& wish, int best)
{
    std::ranges::stable_sort(results, std::greater(), &Result::YieldWithTaxBenefit);
    if (best == byCategory) {
        std::ranges::stable_sort(results, std::greater(), &Result::category);
        return {Ranking("Category Wise", results, best)};
    }
    const Block byYield = Ranking("Yield Wise", results, best);
    std::ranges::stable_sort(results, {}, [&](const Result& r) { return wish.sum > 0 ? r.Line().Premium : -r.Line().SumAssured; });
    return {byYield, Ranking(wish.sum > 0 ? "Premium Wise" : "Sum Assured Wise", results, best)};
}

print::Report Make(Row settings)
{
    Refuse(!settings.Has("holder"), "Holder should be selected", "holder");
    Refuse(!settings.Has("mode"), "Mode should be selected", "mode");
    Refuse(!settings.Has("term"), "Maximum Term should be entered", "term");
    Refuse(settings.Value("premium").isNull() && settings.Value("sum").isNull(), "Premium or Sum Assured should be entered", "premium");
    CheckRates(settings);
    const int best = settings.Int("best");
    const Wish wish{settings.Int("holder"), settings.Text("mode"),    settings.Int("term"), settings.Amount("premium"),
                    settings.Amount("sum"), settings.Bit("accident"), best == byCategory,   settings.Amount("slab")};
    const std::vector<Result> results = Search(settings, wish);
    print::Blocks body;
    if (!results.empty()) {
        body = Rankings(results, wish, best);
        body.insert(body.begin(), Given({{"Mode :", codes::Text(codes::longModes, wish.mode)},
                                         {wish.sum > 0 ? "Max Sum Assured :" : "Max Premium :", wish.sum > 0 ? wish.sum : wish.premium},
                                         {"Max Term :", wish.maxTerm},
                                         {"Return Reinvestment Rate :", settings.Amount("reinvestmentRate")},
                                         {"Loan Reinvestment Rate :", settings.Amount("loanRate")},
                                         {"I. T. Slab :", wish.taxSlab}},
                                        3));
    }
    return Reckoner(QString("Best Suitable Plan For %1 (%2) - Age: %3")
                        .arg(GetMemberDisplayName(wish.holder), FormatDate(GetMemberBirthDate(wish.holder)), settings.Text("age")),
                    QPageLayout::Landscape, body);
}

void ShowAge(Row settings)
{
    const auto age = [&](bool nearest) { return GetMemberAge(nearest, settings.Int("holder"), Today()); };
    settings["age"] = settings.Has("holder") ? QVariant(age(age(false) > 17)) : QVariant();
}

// The one that was typed last counts.
void ClearOtherAmount(Row settings)
{
    if (settings.Woke("sum") && settings.Has("sum")) settings["premium"] = 0;
    if (settings.Woke("premium") && settings.Has("premium")) settings["sum"] = 0;
}

Tree PlanTree()
{
    QString names;
    for (const auto& [name, code] : codes::planCategories) names += " when '" + code.toString() + "' then '" + name + "'";
    const QString current = " from InsurancePlan where " + candidates + " and ExpiryDate is null";
    return {{"select distinct Category, case Category" + names + " end as Name" + current + " and Category is not null order by 1",
             "select PlanInternalNo, PlanNo || '  (' || PlanName || ')' as Name" + current + " and Category = :parent order by OrderNo"}};
}

}

Entity BestSuitablePlan()
{
    const auto offerSlabs = [](Row settings) {
        Codes slabs;
        for (const Money slab : {0., 10.2, 20.4, 30.6, 33.66}) slabs.push_back({slab.ToText(), slab.ToText()});
        settings.Suggest("slab", slabs);
    };
    const Codes choices{{"Best 5", 5}, {"Best 10", 10}, {"Best 15", 15}, {"All Records", all}, {"Category Wise", byCategory}};
    return {.name = "Best Suitable Plan",
            .caption = "Best Suitable Plan",
            .rules = {{{"holder"}, ShowAge}, {{"holder"}, offerSlabs}, {{"sum", "premium"}, ClearOtherAmount}},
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
                      {"Plans", {{"Select All", "plans", PlanTree(), Start{everything}}}}},
            .report = Make};
}

}
