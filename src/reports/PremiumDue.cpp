#include "platform/data/Show.h"
#include "reports/Criteria.h"
#include "reports/Dues.h"
#include "reports/Frame.h"
#include "reports/Reports.h"

namespace reports {
namespace {
Report Make(Row settings)
{
    const std::vector<DueRow> rows = DueRows(settings);
    const bool saving = settings.Text("layout") == "S";
    const std::vector<Column<DueRow>> detailed{{"Name Of Policy Holder", &DueRow::holderName, {}, Add::No, true},
                                               {"Policy No", &DueRow::policyNo},
                                               {"Comm  Date", &DueRow::commencement},
                                               {"P/T/PT", &DueRow::planText},
                                               {"Md", &DueRow::mode},
                                               {"Sum Assured", &DueRow::sumAssured, "#,0"},
                                               {"Premium", &DueRow::premium, "#,0.00"},
                                               {"FUP Date", &DueRow::fup},
                                               {"Due Date", &DueRow::due},
                                               {"Prem Pend", [](const DueRow& r) { return r.owed.Count; }},
                                               {"Late Fee", [](const DueRow& r) { return r.owed.LateFee; }, "#,0", Add::OncePerKey},
                                               {"Late Fee  Valid Upto", [](const DueRow& r) { return r.owed.ValidUpto; }},
                                               {"G.S.T.|Prem.", [](const DueRow& r) { return r.owed.ServiceTax; }, "#,0", Add::OncePerKey},
                                               {"G.S.T.|Late F.", [](const DueRow& r) { return r.owed.LateFeeServiceTax; }, "#,0", Add::OncePerKey},
                                               {"  Due   Amount", [](const DueRow& r) { return r.owed.Total(); }, "#,0", Add::OncePerKey},
                                               {"Br-Ag", &DueRow::agent},
                                               {"Mobile No", &DueRow::mobile}};
    Report report = Framed("Premium Due", saving ? QPageLayout::Portrait : QPageLayout::Landscape);
    const QString range = FormatDate(settings.Date("from")) + " - " + FormatDate(settings.Date("to"));
    report.body = {{.text = "Family Wise Premium Due (" + range + ")", .role = Role::Title, .align = Qt::AlignHCenter},
                   MakeTable<DueRow>(rows, detailed,
                                     {{.key = &DueRow::family,
                                       .caption = "Family",
                                       .name = &DueRow::familyName,
                                       .total = " Family Total",
                                       .foot = Foot::SeveralRows,
                                       .start = settings.Bit("newPage") ? Begin::NewRun : Begin::Flow,
                                       .header =
                                           [&](std::span<const DueRow> family) {
                                               return settings.Bit("address")
                                                          ? Blocks{{.text = family[0].familyAddress.join(", "), .role = Role::Note}}
                                                          : Blocks{};
                                           }}},
                                     "Grand Total", &DueRow::policy)};
    return report;
}
}

Entity PremiumDue()
{
    return {
        .name = "Premium Due",
        .caption = "Premium Due",
        .pages = {{"Main",
                   {DueDates(),
                    {"Sorting Option", "order",
                     Codes{{"Family wise", "F"}, {"Policy Holder wise", "H"}, {"Policy No wise", "P"}, {"Area wise", "A"}, {"Due Date wise", "D"}},
                     Radio, Start{"F"}},
                    {"Report Type", "layout", Codes{{"Page Saving", "S"}, {"Detailed", "D"}}, Radio, Start{"D"}},
                    Modes(),
                    Statuses(),
                    Agencies(),
                    {"Show Address", "address", Start{true}},
                    {"Start new page for  each group", "newPage", Start{false}},
                    FiveYears()}},
                  {"Family", {Policies()}}},
        .report = Make};
}

}
