/*
 * Charts, for one plan, the bonus per thousand that policies begun in each year have accrued. Make
 * checks the plan, settles the range of years, splits the terms into bands and has AccruedSince
 * work out two starting dates for each band and year. Columns lays the resulting lines out by
 * level of sum assured. OfferYears serves the entry page, where it refills the lists of years for
 * the chosen plan.
 */
#include "core/LookUps.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "reports/common/Columns.h"
#include "reports/sales/Reports.h"
#include "worth/Figure.h"

using namespace entity;

namespace reports {
namespace {

// One sample sum stands for a whole range of sums: the bonus is worked out for exactly sumAssured
// and printed under the caption.
struct Level {
    int sumAssured;
    const char* caption;
};
// The length of this table also sets the size of perThousand and the number of columns.
constexpr Level levels[] = {{25'000, "S.A. Upto 25000"}, {50'000, "S.A. Between 25000 & 50000"}, {100'000, "S.A. Above 50000"}};

struct TermBand {
    int lowest, highest;
};
// The bonus for each thousand of the sum assured that yearly premiums have earned, at each of the levels.
struct Accrued {
    // 0 marks a case without figures; Columns and Make both test for it.
    int premiums = 0;
    std::array<Money, std::size(levels)> perThousand{};
};
// Both halves belong to the same calendar year: policies begun on 1 April and on 1 January of it.
struct ChartLine {
    TermBand band;
    int year;
    Accrued fromApril, fromJanuary;
};

// The longest terms come first.
std::vector<TermBand> Bands(const QString& bonusType, int from, int to)
{
    QSqlQuery terms = Db().Run("select distinct coalesce(FromTerm, 0) from Bonus where BonusType = :type and Revision = 0 and "
                               "YearOf(ValuationOn) between :from and :to order by 1 desc",
                               {{"type", bonusType}, {"from", from}, {"to", to}});
    std::vector<TermBand> bands;
    while (terms.next()) {
        // Starting terms of 20, 15 and 11 give the bands 20-99, 15-19 and 11-14, each ending just
        // below the one before, which is why the query must sort downwards. Terms 0 and 1 both
        // become 1, and the second is dropped as it leaves no room for a band.
        const int lowest = std::max(1, terms.value(0).toInt()), above = bands.empty() ? 100 : bands.back().lowest;
        if (lowest < above) bands.push_back({lowest, above - 1});
    }
    return bands;
}

// Of an adult, up to the policy's next anniversary, but not past the financial year that begins in the last year. A policy older than the band's
// longest term has no figures.
Accrued AccruedSince(const plans::TDMPlan& plan, TermBand band, QDate doc, int lastYear)
{
    // Going back by whole years keeps the date on an anniversary. With doc on 1 April 2015 and
    // lastYear 2020 the limit is 31 March 2021, so asOn ends at 1 April 2020 at the latest.
    QDate asOn = GetNextDueDate("Y", doc, Today());
    while (asOn > QDate(lastYear + 1, 3, 31)) asOn = asOn.addYears(-1);
    Accrued accrued{GetNoofPremiumPaid("Y", doc, asOn)};
    if (accrued.premiums < 1 || accrued.premiums > band.highest) return {};
    for (size_t i = 0; i < std::size(levels); ++i) {
        // The band's lowest term stands for the whole band, as the term and as the premium paying
        // term.
        const plans::BenefitArgs policy{{.PlanInternalNo = plan.traits.planNo,
                                         .HolderBirthDate = doc.addYears(-30),
                                         .DOC = doc,
                                         .AsOnDate = asOn,
                                         .Term = band.lowest,
                                         .PremiumPayingTerm = band.lowest,
                                         .Mode = "Y",
                                         .SumAssured = levels[i].sumAssured},
                                        {}};
        // A bonus of 1,250 on 25,000 gives 50.
        accrued.perThousand[i] = Money::MulDiv(plan.CalcAccruedBonus(policy, asOn), 1'000, policy.SumAssured);
    }
    return accrued;
}

std::vector<Column<ChartLine>> Columns()
{
    std::vector<Column<ChartLine>> columns{{"Year", &ChartLine::year}};
    // Each level takes four columns, a bonus and a count of premiums for either half. The lambdas
    // copy i and half, since they are called after the loop has ended.
    for (size_t i = 0; i < std::size(levels); ++i)
        for (const auto half : {&ChartLine::fromApril, &ChartLine::fromJanuary}) {
            const QString common = QString(levels[i].caption) + '|';
            columns.push_back({common + (half == &ChartLine::fromApril ? "Apr To Dec" : "Jan To Mar"),
                               [=](const ChartLine& line) { return (line.*half).premiums ? Cell((line.*half).perThousand[i]) : Cell(); }, "#0.0"});
            columns.push_back({common, [=](const ChartLine& line) { return (line.*half).premiums; }, "(0);(0);"});
        }
    return columns;
}

// The financial year in which the plan was launched. Old plans have no date: theirs is the year in which the insurer was founded.
int FirstYear(const plans::tariff::InsurancePlan& plan)
{
    // A launch on 10 February 2004 gives 2003.
    return plan.StartDate.isValid() ? GetFinancialYear(plan.StartDate).StartDate.year() : 1956;
}

Report Make(Row settings)
{
    Refuse(!settings.Has("plan"), "Plan No must be selected", "plan");
    const plans::TDMPlan* plan = plans::FindPlan(settings.Int("plan"));
    Refuse(!plan, "The values of this plan can't be worked out", "plan");
    const plans::tariff::InsurancePlan& row = plan->Row();
    const auto lastValuation = [&](int year) {
        return Db().Date("select max(ValuationOn) from Bonus where BonusType = :type and YearOf(ValuationOn) <= :year",
                         {{"type", row.BonusType}, {"year", year}});
    };
    // An invalid date has the year 0, so a bonus type without any valuation is refused below.
    const int latest = lastValuation(9999).year();
    Refuse(!latest, MissingRates({row.PlanNo}), "plan");
    // A chosen last year is capped at the current one. If from comes after to, the chart has no
    // lines.
    const int from = settings.Has("from") ? settings.Int("from") : FirstYear(row),
              to = settings.Has("to") ? std::min(settings.Int("to"), Today().year()) : latest;

    std::vector<ChartLine> lines;
    for (const TermBand band : Bands(row.BonusType, from, to))
        for (int year = from; year <= to; ++year) {
            // The last year has figures for January only.
            const ChartLine line{band, year, year < to ? AccruedSince(*plan, band, {year, 4, 1}, to) : Accrued(),
                                 AccruedSince(*plan, band, {year, 1, 1}, to)};
            if (line.fromApril.premiums || line.fromJanuary.premiums) lines.push_back(line);
        }
    // Serves as the key and the caption of a group: within one report only the band changes it, so
    // lines of a band stay together. Every call queries the valuation date again.
    const auto heading = [&](const ChartLine& line) {
        return QString("Bonus Chart For Plan - %1   %2 For Term (%3-%4) As On %5")
            .arg(row.PlanNo, row.PlanName)
            .arg(line.band.lowest)
            .arg(line.band.highest)
            .arg(FormatDate(lastValuation(to)));
    };
    return ListReport("Bonus Chart", Portrait,
                      {MakeTable<ChartLine>(lines, Columns(),
                                            {{.key = heading, .caption = "Term", .name = heading, .foot = Foot::Never, .rule = true, .room = 30}})},
                      "The bonus is that of each 1,000 of the sum assured. The number of yearly premiums stands in brackets.");
}

// The years run back from the latest valuation.
void OfferYears(Row settings)
{
    Codes years;
    if (settings.Has("plan"))
        for (int year = GetLastBonusValuationDate().year(), first = FirstYear(plans::PlanRow(settings.Int("plan"))); year >= first; --year)
            years.push_back({QString::number(year), year});
    // The chosen years are cleared too, since those picked for another plan may not be on the new
    // lists.
    for (const char* field : {"from", "to"}) {
        settings[field] = QVariant();
        settings.Suggest(field, years);
    }
}

}

Entity BonusChart()
{
    // Bands and valuations are looked up by BonusType, so a plan without one could show nothing.
    const Pick withBonus{"InsurancePlan", "",
                         "select PlanInternalNo, PlanNo || '   ' || PlanName as Name from InsurancePlan where BonusType is not null and "
                         "CompanyShortName = 'LIC' order by OrderNo"};
    return {.name = "Bonus Chart",
            .rules = {{{"plan"}, OfferYears}},
            .pages = {{"Main", {{"Plan :", "plan", withBonus, noKey}, {"From Year :", "from", noKey}, {"To Year :", "to", noKey}}}},
            .report = Make};
}

}
