#include "reports/common/Instalments.h"
#include "reports/premiums/Calendar.h"
#include "reports/premiums/Reports.h"

namespace reports {
namespace {
using namespace column;

// The quick look projects the premiums of four modes. The list of a family projects all but single ones, that of a holder only the first one,
// which is paid with the proposal.
bool IsShown(const Calendar& calendar, Row policy, const Instalment& premium)
{
    if (premium.isPosted) return true;
    if (calendar.isQuickLook) return QString("YHQM").contains(premium.terms.mode);
    return premium.terms.mode != "P" && (calendar.byFamily || premium.date == policy.Date("DOC"));
}

// A posted due counts with its tax, cut to whole rupees.
Money AmountOf(Row policy, const Instalment& due)
{
    if (!due.isPosted) return due.premium;
    const Money tax = policy.Bit("IsServiceTaxApplicable") ? Percent(due.premium, due.taxPercent) : Money();
    return (due.premium + tax).Units() / 10'000;
}

std::vector<CalendarEntry> Entries(const Calendar& calendar, const std::vector<Row>& policies)
{
    const Instalments instalments(policies, calendar.from, calendar.to);
    std::vector<CalendarEntry> entries;
    Progress progress("Preparing the report", qint64(policies.size()));
    for (const Row& policy : policies) {
        // The detailed list repeats the year's last posted amount, tax included, for the same premium in the months that follow.
        Money postedPremium{}, postedAmount{};
        for (const Instalment& due : instalments.Of(policy)) {
            if (!calendar.Takes(due.terms.mode) || !IsShown(calendar, policy, due) || due.premium <= 0) continue;
            const bool repeats = !calendar.isQuickLook && !due.isPosted && due.premium == postedPremium;
            entries.push_back({OnTerms(policy, due.terms, due.date), due.date, repeats ? postedAmount : AmountOf(policy, due)});
            if (!due.isPosted) continue;
            postedPremium = due.premium;
            postedAmount = entries.back().amount;
        }
        progress.Step();
    }
    return entries;
}

// Tells a family or a holder that single premiums of theirs are missing from the year.
std::function<Blocks(std::span<const Row>)> SinglePremiumNote(const Calendar& calendar, Query& query)
{
    const char* const key = calendar.GroupKey();
    const auto singles =
        RowsBy(query.Rows("select p.PolicyPropInternalNo, p.HolderInternalNo, " + FamilyColumns() + FromPolicy() + "where p.Mode = 'P'"), key);
    return [singles, key](std::span<const Row> lines) -> Blocks {
        const auto isListed = [&](Row single) { return std::ranges::any_of(lines, [&](Row line) { return policyKey(line) == policyKey(single); }); };
        if (std::ranges::all_of(singles.value(lines[0].Int(key)), isListed)) return {};
        return {{.text = "* Note : One or more policies with single premium from different years are not shown here.", .role = Role::Note}};
    };
}

Report Make(const Calendar& calendar)
{
    Query query = calendar.Chosen(), singles;
    const std::vector<CalendarEntry> entries = Entries(calendar, query.Rows("select c.IsServiceTaxApplicable, " + PolicyColumns() + ", " +
                                                                            PolicyAddresses() + FromPolicy() + "{where}" + calendar.Order()));
    Calendar::Paper paper{calendar.byFamily ? "Family Wise Premium Calender" : "Holder Wise Premium Calender", "* Premium Includes Service Tax."};
    if (calendar.isQuickLook) {
        paper.footer = SinglePremiumNote(calendar, singles);
        return calendar.QuickLook(paper, entries, "PolicyPropInternalNo", {commencement.As("D.O.C.")});
    }
    std::vector<Column<CalendarEntry>> columns{commencement.As("Comm. Date"), planNo.As("Plan"), {"Tm", Of("Term")}, {"PPT", Of("PremiumPayiTerm")}};
    columns.push_back(calendar.byFamily ? mode.As("Md") : mode);
    if (!calendar.byFamily) columns.push_back(sumAssured);
    columns.insert(columns.end(), {{"Due Date", &CalendarEntry::date}, {"Premium Amount", &CalendarEntry::amount, rupees, Add::EachRow}});
    return calendar.Detailed(paper, entries, columns);
}

}

Entity PremiumCalendar() { return Calendar::Settings("Premium Calender", Make); }

}
