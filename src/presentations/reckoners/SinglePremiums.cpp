/*
 * Tabulates what single payments bring, in two reckoners. MakePensions checks a range of prices
 * and then prices a sample pension for every cell, one column for each way of paying it out.
 * MakeInvestments goes through each entry age, term and premium term of a plan; InvestmentOf works
 * out a row once, and the columns only read it or derive yields from it. IsByMaturitySum decides
 * throughout whether the client's amount is a premium or a maturity sum: on the form, in the
 * checks and in the reckoning.
 */
#include "core/Yields.h"
#include "lines/Price.h"
#include "platform/data/Show.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "presentations/reckoners/Common.h"
#include "presentations/reckoners/Reckoners.h"

using namespace entity;

// The reckoners of plans that are bought with one payment: a pension, and the plans with a guaranteed maturity.
namespace presentations {
namespace {
using plans::TDMPlan;

// A pensioner of 60 on the day on which the plan began.
plans::TPolicyDetail Pension(const TDMPlan& plan, Money price, const QString& mode)
{
    const QDate begins(2014, 8, 15);
    // The birth date is 15 August 1954, so the age is exactly 60 at commencement.
    plans::TPolicyDetail policy{.PlanInternalNo = plan.traits.planNo, .HolderBirthDate = begins.addYears(-60), .DOC = begins, .AsOnDate = begins};
    policy.PremiumPayingTerm = 1;
    policy.Mode = "P";
    // The price paid stands both as the premium and as the sum assured.
    policy.Premium = policy.SumAssured = price;
    policy.AnnuityMode = mode;
    policy.AnnuityOptionInternalNo = plan.GetDefaultAnnuityOption();
    policy.MaturityAge = 60;
    // This comes last, since the plan reckons the annuity from the policy and needs the mode and
    // option set above.
    policy.Annuity = plan.CalcAnnuityByMode(policy, price);
    return policy;
}

print::Report MakePensions(Row settings)
{
    constexpr int mostRows = 20'000;
    const TDMPlan& plan = *plans::FindPlan(828);
    const Money from = settings.Amount("from"), to = settings.Amount("to"), step = settings.Amount("step");
    // Both ends of the range are tried with a yearly pension. Other modes are tested in each cell,
    // where an objection shows no pension instead of refusing the whole table.
    Refuse(plan.CheckMode(Pension(plan, from, "Y")), "Invalid Starting Amt", "from");
    Refuse(plan.CheckMode(Pension(plan, to, "Y")), "Invalid Ending Amt", "to");
    Refuse(to < from, "Stating Amt Should Be Less than or equal to Endinf Amt", "to");
    // This must come before the next check, which divides by the increment.
    Refuse(step <= 0, "Increment must be greater than 0", "step");
    // The amounts that the form starts with, 64,000 to 6,66,000 by 1,000, make 602 steps and so
    // 603 rows, far below the limit.
    Refuse((to - from) / step > mostRows, "The increment is too small: the table would fill more than 200 pages", "step");
    // An annuity of zero means that there is no rate. The highest price stands for the whole range
    // here.
    Refuse(Pension(plan, to, "Y").Annuity == 0, lines::NoRate({{Pension(plan, to, "Y")}}));

    std::vector<Money> prices;
    // The ending amount gets a row only if whole steps lead to it: from 64,000 by 5,000 the last
    // price up to 6,66,000 is 6,64,000.
    for (Money price = from; price <= to; price += step) prices.push_back(price);
    std::vector<print::Column<Money>> columns{{"Premium", [](Money price) { return price; }, "#,0"}};
    for (const auto& [mode, caption] : {std::pair{"M", "Mly"}, {"Q", "Qly"}, {"H", "Hly"}, {"Y", "Yly"}}) {
        // The mode is copied, because it changes with the loop while the column lives on until the
        // table is made.
        const auto pension = [&plan, mode = mode](Money price) {
            const plans::TPolicyDetail policy = Pension(plan, price, mode);
            return plan.CheckModeForDOC(policy) ? Money() : policy.Annuity;
        };
        columns.push_back({caption, pension, "#,0"});
    }
    return Reckoner("Ready Reckoner For Varishtha Pension Bima Yojana", QPageLayout::Portrait, {InColumns(prices, columns, 2)});
}

// One row of the table. The premium includes tax, so the yields are reckoned on what the client
// really pays. `total` contains the loyalty addition.
struct Investment {
    int age, term, ppt;
    Money premium, sum, loyalty, total;
    // The first entry belongs to the end of year 1, and there are term - 1 of them; a year without
    // a payout still has its entry.
    std::vector<Money> payouts;    // At the end of each year before the last.
    bool isDeclared = false;       // The tariff has a loyalty rate of its own, which comes before the one that was entered.
    Money Maturity() const { return total - loyalty; }
    // Takes the maturity as an argument, so that the same flows give the yield with and without
    // the loyalty addition.
    std::optional<Money> Yield(Money maturity) const
    {
        // One flow for each year's beginning and one for the end of the last year. With term 10,
        // one premium of 1,000 and 2,000 at maturity, flow 0 is -1,000 and flow 10 is 2,000, a
        // return of about 7.18 per cent a year.
        std::vector<Money> flows(size_t(term + 1));
        // Premiums fall at the beginning of years, from flow 0 on. The premium term must not
        // exceed the number of flows, as fill_n doesn't check it.
        std::fill_n(flows.begin(), ppt, -premium);
        // Payouts are added and not assigned, because the end of one year is the beginning of the
        // next, when a premium may be due.
        for (size_t year = 0; year < payouts.size(); ++year) flows[year + 1] += payouts[year];
        flows.back() += maturity;
        return InternalRateOfReturn(flows, 2);
    }
};

// Without a chosen plan this is false, so the form asks for a premium.
bool IsByMaturitySum(Row settings)
{
    const TDMPlan* plan = plans::FindPlan(settings.Int("plan"));
    return plan && plan->traits.switches.FQuotedByMaturitySA;
}

void CheckAmounts(const TDMPlan& plan, Row settings)
{
    const plans::MaturitySum& rule = plan.traits.maturitySum;
    const Money sum = settings.Amount("maturitySum"), premium = settings.Amount("premium");
    // Only the amount that the plan is quoted by is checked; whatever the other field holds plays
    // no part.
    if (IsByMaturitySum(settings)) {
        Refuse(sum < rule.least, "Maturity SA must be >= " + FormatAmount("#,0", rule.least), "maturitySum");
        // The remainder is taken in the whole units of both amounts, so no fraction can blur the
        // test.
        Refuse(sum.Units() % rule.step.Units() != 0, "Maturity SA must be multiple of " + FormatAmount("#,0", rule.step), "maturitySum");
    } else {
        Refuse(premium <= 0 || plan.CheckMode({.DOC = Today(), .PremiumPayingTerm = 1, .Mode = "P", .Premium = premium}), "Invalid Premium",
               "premium");
    }
    // A loyalty rate means nothing until it is known what it is a rate of. Without a rate the
    // basis may stay empty.
    Refuse(settings.Amount("loyalty") > 0 && !settings.Has("basis"), "Please Enter Loyalty Based On", "basis");
}

// Works out one row, or none if the plan gives no premium or no maturity for this age and terms.
// The steps build on one policy that is changed as they go, so their order matters.
std::optional<Investment> InvestmentOf(const TDMPlan& plan, Row settings, int age, int term, int ppt)
{
    plans::BenefitArgs policy{{.PlanInternalNo = plan.traits.planNo,
                               .HolderBirthDate = Today().addYears(-age),
                               .DOC = Today(),
                               .Term = term,
                               .PremiumPayingTerm = ppt,
                               .Mode = "P"},
                              {.LoyaltyRate = settings.Amount("loyalty"), .LoyaltyBasis = settings.Text("basis")}};
    // The sum assured is worked back from the amount that the client named, and must be set before
    // the premium and benefits are reckoned from it.
    policy.SumAssured = IsByMaturitySum(settings) ? plan.CalcSAOfMaturitySA(policy, settings.Amount("maturitySum"))
                                                  : plan.CalcSAFromPremium(policy, settings.Amount("premium"), false).value;
    const Money premium = plan.CalcPremiumWithWorking(policy);
    std::vector<Money> payouts;
    // The policy is valued on each anniversary before the last; what the plan gives on that day is
    // that year's payout.
    for (int year = 1; year < term; ++year) {
        policy.AsOnDate = policy.DOC.addYears(year);
        payouts.push_back(plan.CalcMaturityValue(policy));
    }
    // The valuation date left over from the loop is moved to the end of the term before the final
    // total and loyalty are asked for.
    policy.AsOnDate = policy.DOC.addYears(term);
    policy.Years = term;
    const Money total = plan.CalcMaturityValue(policy), loyalty = plan.CalcLoyaltyAddition(policy);
    // A total no larger than the loyalty would leave a maturity of zero or less, so there is no
    // row to show.
    if (premium <= 0 || total <= loyalty) return {};
    // Tells whose loyalty rate was used by doubling the entered one. If 50 gave an addition of
    // 5,000 and 100 still gives 5,000, the plan went by its own rate; 10,000 would mean that it
    // used the entered one. This comes after the other figures because it changes the policy. With
    // no rate entered the flag stays false.
    policy.LoyaltyRate *= 2;
    const bool isDeclared = policy.LoyaltyRate > 0 && loyalty > 0 && plan.CalcLoyaltyAddition(policy) == loyalty;
    return Investment{
        age,   term,    ppt,       premium + RoundAmount(Percent(premium, plan.GetPlanTaxPercent(1, ppt, policy.DOC))), policy.SumAssured, loyalty,
        total, payouts, isDeclared};
}

print::Report MakeInvestments(Row settings)
{
    using I = Investment;
    const TDMPlan& plan = ChosenPlan(settings);
    CheckAmounts(plan, settings);
    std::vector<I> rows;
    const plans::Years ages = plan.GetEntryAges();
    // Both ends of the age range count, hence the 1. The bar moves once for each age, even one
    // that gives no rows.
    Progress progress("Ready Reckoner", ages.to - ages.from + 1);
    for (int age = ages.from; age <= ages.to; ++age, progress.Step())
        for (const int term : plan.GetTermList(age, Today()))
            for (const int ppt : plan.GetPPTList(age, term, Today()))
                if (const auto row = InvestmentOf(plan, settings, age, term, ppt)) rows.push_back(*row);
    // The plan is reported as lacking rates only if no combination at all gave a row.
    if (rows.empty()) RefuseUnrated({plan.Row().PlanNo});
    const print::Block table = FilledTable<I>(rows, {{"Age", &I::age},
                                                     {"Term", &I::term},
                                                     {"PPT", &I::ppt},
                                                     Rupees<I>("Premium*", &I::premium),
                                                     Rupees<I>("S.A.", &I::sum),
                                                     Rupees<I>("Maturity", &I::Maturity),
                                                     Rupees<I>("Loyalty", &I::loyalty),
                                                     Rupees<I>("Total", &I::total),
                                                     {"IRR|W/O Loyalty", [](const I& row) { return row.Yield(row.Maturity()); }, "0.00"},
                                                     {"IRR|With Loyalty", [](const I& row) { return row.Yield(row.total); }, "0.00"}});
    QStringList notes{"* Premium Includes Service Tax if applicable"};
    // One such row is enough for the note, which speaks for the whole table.
    if (std::ranges::any_of(rows, &I::isDeclared)) notes << "The loyalty addition is that of the declared rates.";
    return Reckoner(Tr("Ready Reckoner For Plan %1 (Plan No. %2)").arg(PlanNames().Of(plan), plan.Row().PlanNo), QPageLayout::Portrait,
                    {table, Notes(notes)});
}

void OfferBases(Row settings)
{
    const TDMPlan* plan = plans::FindPlan(settings.Int("plan"));
    Codes bases{{"Per Thousand S.A.", "S"}, {"% of Premium", "P"}, {"Per Thousand Maturity S.A.", "M"}};
    // A basis stays if its letter occurs in the plan's codes: "SM" would leave the first and the
    // last. Without a plan none are offered.
    std::erase_if(bases, [&](const auto& basis) { return !plan || !plan->traits.loyalty.basisCodes.contains(basis.second.toString()); });
    // The choice is cleared at each change of plan, since the new plan may not know the old basis.
    settings["basis"] = QVariant();
    settings.Suggest("basis", bases);
}

}

Entity VarishtaPensionReckoner()
{
    // The amounts are wrapped as Money, so that the fields hold the type that MakePensions reads
    // from them.
    const auto rupees = [](int whole) { return Start{QVariant::fromValue(Money(whole))}; };
    return {.name = "Varishta Pension Yojana Ready Recknor",
            .pages = {{"Main",
                       {{"Starting Premium :", "from", rupees(64'000)},
                        {"Ending Premium :", "to", rupees(6'66'000)},
                        {"Increment :", "step", rupees(1'000)}}}},
            .report = InOwnLanguage(MakePensions)};
}

// The premium and the maturity sum are open in turn, by the same test that later picks which of
// them is read. A change of plan also renews the list of loyalty bases.
Entity JeevanVriddhiReckoner()
{
    return {.name = "Jeevan Vriddhi Ready Recknor",
            .rules = {{{"plan"}, OfferBases}},
            .pages = {{"Main",
                       {PlanField("Plan :", "PlanInternalNo in (808, 813, 826)"),
                        {"Premium :", "premium", noAmount, If{std::not_fn(IsByMaturitySum), true}},
                        {"Maturity SA :", "maturitySum", noAmount, If{IsByMaturitySum, true}},
                        {"Loyalty Addition :", "loyalty", noAmount},
                        {"Loyalty Based On :", "basis"}}}},
            .report = InOwnLanguage(MakeInvestments)};
}

}
