/*
 * Lists premiums that were paid and fell due in the period but have no commission amount on any
 * bill. Make narrows the policies with hasGaps, and GapsOf then checks each of their instalments
 * against the billed due dates and prices what is left. The lines are sorted by due year within
 * agency, or within agency and family, to match the groups of the table.
 */
#include "reports/commission/Bills.h"
#include "reports/commission/Reports.h"
#include "reports/common/Instalments.h"

namespace reports {
namespace {
using namespace column;

// A premium that was paid, and that no bill has.
struct Gap : Row {
    Instalment paid;
    // Kept as EarningOn gives it, not rounded to whole rupees; the columns print it with one
    // decimal.
    ledger::Earning earning;
};

struct Gaps {
    std::vector<Gap> lines;
    std::set<QString> unrated;    // The numbers of plans that lack rates.
};

Gaps GapsOf(const std::vector<Row>& policies, Row settings)
{
    const QDate from = settings.Date("from"), to = settings.Date("to");
    Query query;
    // Policy and due date together name a premium. All billed ones of the period are read in one
    // query and looked up here. A line whose amount is null does not count as billed, so its
    // premium is still listed.
    std::set<std::pair<int, QDate>> billed;
    for (const Row& line :
         query.Rows("select PolicyPropInternalNo, DueDate from CommissionDetail where DueDate between :from and :to and CommissionAmount is not null",
                    {{"from", from}, {"to", to}}))
        billed.emplace(line.Int("PolicyPropInternalNo"), line.Date("DueDate"));

    // Takes the same dates as the query above. With a wider period, billed premiums outside that
    // query would be listed as gaps.
    const Instalments instalments(policies, from, to);
    Gaps gaps;
    Progress progress("Preparing the report", qint64(policies.size()));
    for (const Row& policy : policies) {
        for (const Instalment& premium : instalments.Of(policy)) {
            // Leaves out what is unpaid, what has an unwanted mode on its own terms, and what is
            // billed.
            if (!premium.isPaid || !TakesMode(settings, premium.terms.mode) || billed.contains({policy.Int("PolicyPropInternalNo"), premium.date}))
                continue;
            // One policy year stands for each band, so a premium in the middle band is priced as
            // in year 2 even if it belongs to year 3. BandOf serves as the index and must give 0,
            // 1 or 2.
            constexpr int yearOfBand[] = {1, 2, 4};
            // A plan without rates gives no line; its number is kept once for the note under the
            // list.
            if (const auto earning = EarningOn(premium.terms, yearOfBand[BandOf(policy.Date("DOC"), premium.date)], premium.premium))
                gaps.lines.push_back({OnTerms(policy, premium.terms, premium.date), premium, *earning});
            else
                gaps.unrated.insert(plans::PlanRow(premium.terms.plan).PlanNo);
        }
        progress.Step();
    }
    return gaps;
}

// Serves as sorting key and as the Year column, so lines of one year stand together and the year
// is printed once.
int DueYear(const Gap& gap) { return gap.paid.date.year(); }

// Policies on which premiums are still to come, by the terms that they began with; or those whose mode was changed.
const QString hasGaps = R"((exists (select 1 from Conversion as x where x.PolicyPropInternalNo = p.PolicyPropInternalNo and x.Mode is not null)
    or )" + FirstUnpaid() +
                        R"( is not null
        and not exists (select 1 from ConversionHistory as x where x.PolicyPropInternalNo = p.PolicyPropInternalNo)))";

Report Make(Row settings)
{
    const bool byFamily = settings.Text("order") == "F";
    RequireDates(settings);
    Query query(settings);
    // hasGaps only limits the policies that are worked through. Which premiums are listed is
    // decided in GapsOf.
    query.InAgenciesAndStatuses().In("p.PolicyPropInternalNo", "policies").In("p.PlanInternalNo", "plans").Where(hasGaps);
    auto [lines, unrated] = GapsOf(
        query.Rows("select " + PolicyColumns() + FromPolicy() + "{where}" + OrderOf("G", byFamily ? "f.Name, FamilyName, FamilyInternalNo" : "")),
        settings);
    // The columns must match the groups below: a sort within the agency alone would tear families
    // apart.
    if (byFamily)
        SortWithin(lines, {"AgencyInternalNo", "FamilyInternalNo"}, DueYear);
    else
        SortWithin(lines, {"AgencyInternalNo"}, DueYear);

    std::vector<Group<Gap>> groups{group::Agency(byFamily ? Begin::NewPage : Begin::Flow)};
    if (byFamily) groups.push_back({.key = Of("FamilyInternalNo"), .caption = "Family", .name = TextOf("FamilyName"), .total = "Family Total"});
    // Only commission and bonus are totalled; premium and sum assured are shown without a sum.
    const Block list = MakeTable<Gap>(lines,
                                      {Column<Gap>{"Year", DueYear}.Once(),
                                       policyNo.Once(),
                                       holder.As("Holder").Once(),
                                       commencement,
                                       plan,
                                       mode,
                                       {"Premium", [](const Gap& gap) { return gap.paid.premium; }, rupees},
                                       sumAssured,
                                       {"Due Date", [](const Gap& gap) { return gap.paid.date; }},
                                       {"Commi. Receivable", [](const Gap& gap) { return gap.earning.commission; }, "#,0.0", Add::EachRow},
                                       {"Bonus Receivable", [](const Gap& gap) { return gap.earning.Bonus(); }, "#,0.0", Add::EachRow}},
                                      groups, "Total");
    return ListReport("Gap Commission" + Period(settings), Portrait, NoteUnrated(list, unrated));
}

}

Entity GapCommission()
{
    // Make tests for F alone, so P stands for the plain list by agency.
    return {.name = "Gap Commission",
            .newRow = WholeMonth,
            .pages = {{"Main", {Dates("Due Date Range"), Orders({{"Family Wise", "F"}, {"Policy No wise", "P"}}), Modes(), Statuses(), Agencies()}},
                      {"Family", {Policies()}},
                      {"Plan", {Plans()}}},
            .report = Make};
}

}
