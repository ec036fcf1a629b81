/*
 * Turns the bonus tariffs of a plan into tables and a graph. BonusRows reads the declared rates
 * and closes their open ranges, so that the code after it can compare plain numbers and dates. The
 * history and the graph use revision 0, less the valuations from before the plan began, while the
 * revisionary table adds up revision 1 by half-years of commencement. Final additional bonus and
 * loyalty additions skip these steps and come straight from a query.
 */
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "quotations/glance/Columns.h"

namespace glance {
namespace {
// These stand for an open end. The topmost bands of AddRevision end in the same values, so a rate
// without an upper limit covers them. A smaller value here than there would leave those cells
// empty.
constexpr int longestTerm = 99, largestSum = 99'99'99'999;

// Both ends of each range are inclusive.
struct Declared {
    int year, fromTerm, toTerm;
    QDate from, to;    // Of commencement.
    Money fromSum, toSum, rate;
};

// The rates of the plan's bonus type, in the order of their valuations. An empty end of a range is no end.
std::vector<Declared> BonusRows(Row plan, int revision)
{
    RecordSet rows(Db(), "select * from Bonus where BonusType = :type and Revision = :revision order by ValuationOn, BonusInternalNo");
    rows.Open({{"type", plan.Text("BonusType")}, {"revision", revision}});
    std::vector<Declared> all;
    for (const Row& r : rows.Rows())
        all.push_back({r.Date("ValuationOn").year(), r.Int("FromTerm"), r.Value("ToTerm").isNull() ? longestTerm : r.Int("ToTerm"),
                       r.Has("DocFrom") ? r.Date("DocFrom") : QDate(1900, 1, 1), r.Has("DocTo") ? r.Date("DocTo") : QDate(9999, 12, 31),
                       r.Amount("SumAssuredFrom"), r.Has("SumAssuredTo") ? r.Amount("SumAssuredTo") : largestSum, r.Amount("Rate")});
    return all;
}

std::vector<Declared> SinceThePlanBegan(Row plan)
{
    std::vector<Declared> rows = BonusRows(plan, 0);
    const QDate start = plan.Date("StartDate");
    // A rate from before the plan's first year stays if its range of commencement dates includes
    // the start date. Without a valid start date the year is 0 and nothing is dropped.
    std::erase_if(rows, [&](const Declared& r) { return r.year < start.year() && !(r.from <= start && start <= r.to); });
    return rows;
}

// The bands of terms that have had rates of their own, cut so that none overlaps the one before.
std::vector<std::pair<int, int>> BuildTermBands(const std::vector<Declared>& rows)
{
    // Ranges 0-10, 0-15 and 16-20 come in this order by their last terms. The second starts inside
    // the first and is cut to 11-15, while the others stay as they are.
    std::set<std::pair<int, int>> ends;    // The last term first, which is their order.
    for (const Declared& r : rows) ends.insert({r.toTerm, r.fromTerm});
    std::vector<std::pair<int, int>> bands;
    // At -1 a first range that starts at 0 is left uncut.
    int last = -1;
    for (const auto& [to, from] : ends) {
        bands.push_back({from <= last && last < to ? last + 1 : from, to});
        last = to;
        // Once a band reaches the longest term, no later range can add to it.
        if (to >= longestTerm) break;
    }
    return bands;
}

// Adds a rate to the cells of one commencement date. Rates of several valuations add up in a cell,
// and an empty cell counts as 0.
void AddRevision(std::map<std::pair<int, QString>, std::array<QVariant, 8>>& cells, const Declared& r, QDate commencement)
{
    // As texts these names sort in the order of their sums, which gives the order of the rows
    // within a year.
    static const std::tuple<int, int, const char*> sums[]{
        {1, 25'000, "0-25000"}, {25'001, 50'000, "25001-50000"}, {50'001, largestSum, "50001 & Above"}};
    // The order is that of the table's columns, two for each range of terms.
    static const std::pair<int, int> terms[]{{21, longestTerm}, {16, 20}, {11, 15}, {0, 10}};
    for (const auto& [fromSum, toSum, band] : sums)
        for (size_t t = 0; t < std::size(terms); ++t) {
            // A rate must cover the whole band of sums and of terms. One for terms 11 to 20 counts
            // for both 16-20 and 11-15, but one for 12 to 20 only for 16-20.
            if (r.fromSum > fromSum || r.toSum < toSum || r.fromTerm > terms[t].first || r.toTerm < terms[t].second) continue;
            // January to March takes the even place and the later months the odd one. For terms
            // 16-20 (t = 1), a January commencement goes to place 2 and an April one to place 3.
            QVariant& cell = cells[{commencement.year(), band}][2 * t + (commencement.month() > 3)];
            cell = QVariant::fromValue(cell.value<Money>() + r.rate);
        }
}
}

PlanTable BonusHistory(Row plan)
{
    std::vector<Declared> rows = SinceThePlanBegan(plan);
    // The newest year comes first. Equal years must stand together for FirstColumnOnce, and the
    // stable sort keeps the order of the query among rows that are otherwise equal.
    std::ranges::stable_sort(rows, {}, [](const Declared& r) { return std::tuple(-r.year, r.from.month(), r.fromTerm); });
    PlanTable table{{Number("Year"), Number("Commencement Date|From Month"), Number("Commencement Date|To Month"), Words("Term"),
                     Amount("From SA", "#,0"), Amount("Rate")}};
    for (const Declared& r : rows) {
        // An upper end beyond 20 is shown as "Above", so 21 to 99 reads "21-Above". From 0 upwards
        // the term is left blank.
        const QString term = r.toTerm <= 20 ? QString("%1-%2").arg(r.fromTerm).arg(r.toTerm)
                             : r.fromTerm   ? QString("%1-").arg(r.fromTerm) + Tr("Above")
                                            : QString();
        table.rows.push_back(
            {r.year, r.from.month(), r.to.month(), term, r.fromSum > 1 ? QVariant::fromValue(r.fromSum) : QVariant(), QVariant::fromValue(r.rate)});
    }
    return FirstColumnOnce(table);
}

PlanTable RevisionaryBonus(Row plan)
{
    std::map<std::pair<int, QString>, std::array<QVariant, 8>> cells;
    // Rates "from the beginning" are dated long before 1956, when the insurer was founded.
    const QDate beginning(std::max(1956, plan.Date("StartDate").year()), 1, 1);
    int year = 0;
    QDate commencement;    // It runs on in half-years through all the rows of one valuation.
    for (const Declared& r : BonusRows(plan, 1)) {
        // A new valuation starts the dates again, and a further row of the same one goes on from
        // where the last stopped.
        if (std::exchange(year, r.year) != r.year) commencement = r.from.year() < 1956 ? beginning : r.from;
        // From 1 January the steps fall on 1 January and 1 July, one in each group of months. Open
        // ranges end in 9999, so the limit of today is what stops them.
        for (; commencement.isValid() && commencement <= std::min(r.to, Today()); commencement = commencement.addMonths(6))
            if (r.from <= commencement) AddRevision(cells, r, commencement);
    }
    PlanTable table{{Number("Year"), Words("SA"), Amount("Term(21-Above)|Jan-Mar"), Amount("Term(21-Above)|Apr-Dec")}};
    for (const QString terms : {"Term(16-20)", "Term(11-15)", "Term(0-10)"})
        table.columns.insert(table.columns.end(), {Amount(terms + "|J-M"), Amount(terms + "|A-D")});
    // The map is sorted by year and then by band, so the rows need no sorting.
    for (const auto& [place, rates] : cells) table.rows.push_back(QVariantList{place.first, place.second} + QVariantList(rates.begin(), rates.end()));
    return FirstColumnOnce(table);
}

PlanTable FinalAdditionalBonus(Row plan)
{
    const QString isForAll = "coalesce(SumAssuredFrom, 0) <= 1 and SumAssuredTo is null";
    // Each column is a maximum over the rows of one number of years paid. If several rates fit,
    // the largest is shown.
    const auto rate = [](const QString& when) { return ", max(case when " + when + " then Rate end)"; };
    // A range may reach over several columns.
    const auto band = [&](int from, int to) {
        // A range counts where it touches the band: 25001 to 100000 fills both the third and the
        // fourth amount column. Rates that hold for all sums are kept out, since they have a
        // column of their own.
        return rate(QString("not (%1) and coalesce(SumAssuredFrom, 0) <= %3 and coalesce(SumAssuredTo, %3) >= %2").arg(isForAll).arg(from).arg(to));
    };
    return Queried({Number("Yrs.Prem.Paid"), Amount("Rate"), Amount("Upto 25000"), Amount("25001 to 50000"), Amount("50001 to 199999"),
                    Amount("200000 And Above")},
                   "select PremiumPaidFrom" + rate(isForAll) + band(1, 25'000) + band(25'001, 50'000) + band(50'001, 199'999) +
                       band(200'000, largestSum) +
                       " from FinalAdditionalBonus where FinalAdditionalBonusType = :type and PremiumPaidFrom is not null "
                       "group by PremiumPaidFrom order by PremiumPaidFrom",
                   {{"type", plan.Text("FinalAdditionalBonusType")}});
}

PlanTable LoyaltyAdditions(Row plan)
{
    // The fields are matched to the selected columns by position, so both lists must change
    // together.
    return Queried(
        {Number("Min Age"), Number("Max Age"), Number("Min Yr"), Number("Max Yr"), Amount("Min SA", "#,0"), Amount("Max SA", "#,0"), Amount("Rate")},
        "select MinimumAge, MaximumAge, MinimumYear, MaximumYear, MinimumSumAssured, MaximumSumAssured, Rate from Loyalty "
        "where PlanInternalNo = :plan order by LoyaltyInternalNo",
        {{"plan", plan.Value("PlanInternalNo")}});
}

Chart BonusGraph(Row plan)
{
    const std::vector<Declared> rows = SinceThePlanBegan(plan);
    std::vector<Declared> fromApril = rows;
    std::erase_if(fromApril, [](const Declared& r) { return r.from.month() != 4; });
    // The bands come from the rates for commencements from April on. If there are none, all rates
    // give them.
    const std::vector<std::pair<int, int>> bands = BuildTermBands(fromApril.empty() ? rows : fromApril);
    Chart chart{.kind = Chart::Lines, .title = Tr("Bonus Graph for Table ") + PlanTitle(plan), .format = "#,0.00", .fromZero = false};
    for (const auto& [from, to] : bands) chart.series.push_back({QString("%1-%2").arg(from).arg(to)});
    std::map<int, std::map<int, Money>> rates;    // By year and band.
    // Only ranges that end in a December count, which includes the open ones, as they end on 31
    // December 9999. A rate belongs to each band that it overlaps. If several fit one year and
    // band, the last in valuation order stays.
    for (const Declared& r : rows)
        for (size_t band = 0; band < bands.size(); ++band)
            if (r.to.month() == 12 && r.fromTerm <= bands[band].second && bands[band].first <= r.toTerm) rates[r.year][int(band)] = r.rate;
    for (const auto& [year, ofBands] : rates) {
        chart.groups.push_back({QString::number(year)});
        // The band's number is the place of its series, so a year that lacks a band leaves a gap
        // without moving the others.
        for (const auto& [band, rate] : ofBands) chart.groups.back().values.push_back({band, rate});
    }
    return chart;
}

}
