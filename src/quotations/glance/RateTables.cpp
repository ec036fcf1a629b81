/*
 * Lists a plan's premium rates, commission, fund prices and service taxes. Most tables are a
 * single query for the plan's number. BasicRates first chooses among four layouts by the kind of
 * plan, and Commission works from the loaded tariff, since it has to fold ranges of policy years
 * into three columns.
 */
#include "lines/PlanLine.h"
#include "plans/premium/Commission.h"
#include "platform/system/Tr.h"
#include "quotations/glance/Columns.h"

namespace glance {
namespace {
Values Of(Row plan) { return {{"plan", plan.Value("PlanInternalNo")}}; }

QString TermsInWords(int from, int to, bool isLast)
{
    // The single premium comes before the test for the last band, so it keeps its name even if it
    // is the only band.
    if (from == 1 && to == 1) return Tr("Single Premium - ") + Tr("%1 and above years").arg(from);
    // The last band is shown as open, whatever its upper end: 21 to 35 reads "21 and above years".
    if (isLast) return Tr("%1 and above years").arg(from);
    return from || to ? Tr("%1 to %2 years").arg(from).arg(to) : Tr("Whole Life Term");
}
}

QString PlanTitle(Row plan) { return plan.Text("PlanNo") + "  (" + plan.Text("PlanName") + ')'; }

PlanTable BasicRates(Row plan)
{
    // A rate is current if it has no end date or one in the year 9999.
    const QString current = "(EndDate is null or YearOf(EndDate) = 9999)";
    const plans::TDMPlan* module = plans::FindPlan(plan.Int("PlanInternalNo"));
    // These rates and those for cancer cover are in tables of their own, which are read without
    // asking for the plan.
    if (module && module->traits.switches.FRatesByTwoAges)
        return Queried({Number("Child-Age"), Number("Proposer-Age"), Amount("Sum Assured", "#,0"), Amount("Amount")},
                       "select ChildAge, ProposerAge, SumAssured, Amount from BasicPremium135 where " + current + " order by 1, 2, 3, 4", {});
    if (module && lines::IsCancerCover(*module))
        return Queried({Number("Age"), Number("Term"), Number("Option"), Amount("Male"), Amount("Female")},
                       "select Age, Term, CancerCoverOption, Rate, FemaleRate from BasicPremium905 order by 1, 2, 3", {});
    const bool isAnnuity = plan.Text("PlanType") == "A";
    Values owner = Of(plan);    // Some plans share the rates of another.
    // Without a loaded plan the rates are looked up under the plan's own number.
    if (module) owner = {{"plan", isAnnuity ? module->traits.annuityPlan : module->traits.tariffPlan}};
    if (!isAnnuity)
        return Queried({Number("Age"), Number("Term"), Number("PPT"), Amount("Amount")},
                       "select Age, Term, PremiumPayingTerm, Amount from BasicPremium where PlanInternalNo = :plan and " + current +
                           " order by Age, Term, PremiumPayingTerm, StartDate",
                       owner);
    Field mode = Words("Mode");
    mode.codes = {{"Mly", "M"}, {"Mly (ECS)", "E"}, {"Qly", "Q"}, {"Hly", "H"}, {"Yly", "Y"}, {"SSS", "S"}, {"Single Premium", "P"}};
    return Queried({Number("Age"), mode, Number("From Deferment"), Number("To Deferment"), Amount("Rate"), Words("Annuity Option")},
                   "select r.Age, r.Mode, r.FromDefermentPeriod, r.ToDefermentPeriod, r.Rate, o.Name from BasicPremiumAnnuity r "
                   "left join AnnuityOption o on o.AnnuityOptionInternalNo = r.AnnuityOptionInternalNo where r.PlanInternalNo = :plan and " +
                       current + " order by 1, 2, 3, 4, r.AnnuityOptionInternalNo",
                   owner);
}

PlanTable Commission(Row plan)
{
    // The sets are sorted, so the bands come by their first term and the last of them is the open
    // one.
    std::set<std::pair<int, int>> bands;
    struct Largest {
        Money percent;
        int lastYear = 0;
    };
    // The upper term is not in the key, so bands with the same first term share their rates.
    std::map<std::pair<int, int>, Largest> rates;    // By the first term and the first policy year.
    for (const auto& rate : plans::Rows<plans::tariff::CommissionRate>(plan.Int("PlanInternalNo"))) {
        bands.insert({rate.Term.from, rate.Term.to});
        Largest& largest = rates[{rate.Term.from, rate.PolicyYear.from}];
        // Rates with the same key are merged to the highest percentage and the latest year.
        largest = {std::max(largest.percent, rate.Percentage), std::max(largest.lastYear, rate.PolicyYear.to)};
    }
    const bool hasSingle = !plans::Rows<plans::tariff::Mode>(plan.Int("PlanInternalNo"), QString("P")).empty();
    PlanTable table{{Words("Term"), Amount("1st Yr Comm"), Amount("2-3 Yr Comm"), Amount("Subseq Yr Comm")}};
    for (const auto& [from, to] : bands) {
        // The band from 1 to 1 is the single premium. It is left out if the plan has no such mode.
        if (from == 1 && to == 1 && !hasSingle) continue;
        const QVariant none = QVariant::fromValue(Money());
        // Columns without a rate stay at 0.
        QVariantList row{TermsInWords(from == plans::Any.from ? 1 : from, to, std::pair(from, to) == *bands.rbegin()), none, none, none};
        // A rate starts in the column of its first year and goes on to later ones that its last
        // year reaches. Years 2 to 3 fill only the second column; from 2 to 10, the third is
        // filled too, since 10 is at least 4. Rates with a later first year come later and replace
        // what was carried over: 10% from year 1 on gives way to 5% from year 4.
        for (const auto& [key, largest] : rates)
            for (int column = std::clamp(key.second, 1, 3); key.first == from && column <= 3; ++column)
                if (column <= key.second || largest.lastYear >= std::array{1, 2, 4}[size_t(column - 1)])
                    row[column] = QVariant::fromValue(largest.percent);
        table.rows.push_back(row);
    }
    return table;
}

PlanTable FundPrices(Row plan)
{
    // The order by fund puts equal names together, as FirstColumnOnce needs. Within a fund the
    // newest price comes first.
    return FirstColumnOnce(Queried({Words("Fund Name"), Day("Date"), Amount("NAV", "#,0.0000")},
                                   "select f.Name, n.Date, n.NAV from InsurancePlanNAV n join Fund f on f.FundInternalNo = n.FundInternalNo "
                                   "where n.PlanInternalNo = :plan order by f.Name, n.Date desc",
                                   Of(plan)));
}

PlanTable ServiceTaxes(Row plan)
{
    // The newest rates come first, and those of one start date by the first year they hold for.
    return Queried({Day("StartDate"), Day("EndDate"), Number("From Year"), Number("To Year"), Amount("Tax(%)", "0.0000")},
                   "select StartDate, EndDate, FromDuration, ToDuration, Tax from PlanServiceTax where PlanInternalNo = :plan "
                   "order by StartDate desc, FromDuration",
                   Of(plan));
}

}
