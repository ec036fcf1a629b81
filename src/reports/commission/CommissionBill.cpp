/*
 * Prints the commission lines of one bill number, by agency and by band of policy year, and works
 * out the net amount of each bill. Make checks the settings, runs Sql, fills in premiums that the
 * query could not find, and hands the lines to nested groups; Settlement is the footer of the
 * agency group. Amounts of the whole bill are repeated on each of its lines, so they must be read
 * from one line and not added up. The band is worked out both in SQL, for filter and order, and by
 * BandOfLine, for the groups, and the two must agree.
 */
#include "core/Codes.h"
#include "core/PaidPremiums.h"
#include "reports/commission/Bills.h"
#include "reports/commission/Reports.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;

Band BandOfLine(Row line) { return BandOf(line.Date("DOC"), line.Date("DueDate")); }

// The SQL twin of BandOfLine: a due date 11 full months after t.Date gives 0, 12 to 35 give 1, and
// 36 or more give 2. The numbers must equal the values of Band, since the setting is compared with
// them and BandOfLine serves as an index into lists in the same order.
const QString band = "case when MonthsBetween(t.Date, d.DueDate) < 12 then 0 when MonthsBetween(t.Date, d.DueDate) < 36 then 1 else 2 end";

QString Sql()
{
    // PaidOn is the latest payment day of the due. PremiumAmount is null where PremiumDue has no
    // row for the policy and date, and Make fills it in. The lines are sorted by bill, then band,
    // then holder, the same nesting as the groups in Make; otherwise a group would be torn apart.
    return R"(select d.DueDate, d.CommissionAmount, d.Bonus, m.ChequeAmount, m.BonusBilled, m.TDS, m.Surcharge, m.Other,
        (select max()" +
           PaymentDay("due") +
           R"() from PremiumDue as due where due.PolicyPropInternalNo = d.PolicyPropInternalNo and due.DueDate = d.DueDate) as PaidOn, )" +
           SumOfBill("CommissionRecovery", "Amount") + " as TotRecovery, " + SumOfBill("CommissionDeduction", "Amount") + " as TotDeduction, " +
           SumOfBill("CommissionDetail", "CommissionAmount", "x.Bonus <> 0") + " as CommEntBonus, " + SumOfBill("CommissionDetail", "Bonus") +
           " as TotBonus, m.CommissionInternalNo, billed.AgencyName as BilledAgency, (select due.PremiumAmount from PremiumDue as due "
           "where due.PolicyPropInternalNo = d.PolicyPropInternalNo and due.DueDate = d.DueDate) as PremiumAmount" +
           RareColumns() + ", " + PolicyColumns() +
           R"( from CommissionDetail as d join Commission as m on m.CommissionInternalNo = d.CommissionInternalNo
        join Agency as billed on billed.AgencyInternalNo = m.AgencyInternalNo)" +
           JoinPolicy("d") + "{where}" +
           OrderOf({}, "billed.AgencyName, m.AgencyInternalNo, m.CommissionInternalNo, " + band + ", h.Name, h.MemberInternalNo") + ", d.DueDate";
}

// Turns the commission of an agency's lines into the net amount of its bill.
Blocks Settlement(std::span<const Row> lines)
{
    // Commission is summed from the lines, whereas the other amounts belong to the bill and come
    // from a single line, here the last. So there must be at least one line, and the lines must
    // cover all bands for the net amount to hold.
    Money ofBand[3];
    for (const Row& line : lines) ofBand[BandOfLine(line)] += line.Amount("CommissionAmount");
    const Row bill = lines.back();
    const Money total = ofBand[FirstYear] + ofBand[SecondOrThirdYear] + ofBand[SubsequentYear], bonus = bill.Amount("TotBonus");
    // With commission of 1000 + 500 + 200, a bonus of 300, deductions of 50, TDS of 100 and
    // surcharge of 10, this is 1700 + 300 - 50 - 100 - 10 = 1840. A BillPremium of 240 then lowers
    // it to 1600 in the loop below.
    Money sum = total + bonus + bill.Amount("Other") - bill.Amount("TotDeduction") - bill.Amount("TotRecovery") - bill.Amount("TDS") -
                bill.Amount("Surcharge");
    const Block earned{.fields = {{"First Year ", ofBand[FirstYear]},
                                  {"Second  & Third Year  ", ofBand[SecondOrThirdYear]},
                                  {"Subsequent Year", ofBand[SubsequentYear]},
                                  {"Total Commission", total},
                                  {"Bonus Earned", bonus}}};
    Block settled{.fields = {{"Total Deduction", bill.Amount("TotDeduction")},
                             {"T.D.S", bill.Amount("TDS")},
                             {"Total Recovery", bill.Amount("TotRecovery")},
                             {"Surcharge", bill.Amount("Surcharge")},
                             {"Others", bill.Amount("Other")}}};
    // Items of zero are not shown. The net amount is made after this loop, as the loop still
    // changes the sum.
    for (const auto& [caption, column, sign] : rareItems)
        if (const Money amount = bill.Amount("Bill" + column); amount != 0) {
            settled.fields.push_back({caption, amount});
            sum += amount * sign;
        }
    Cell net = sum;
    net.bold = true;
    settled.fields.push_back({"Net Amount :", net});
    // These are printed for comparison and do not enter the net amount.
    const Block billed{.fields = {{"Commission ent To Bonus ", bill.Amount("CommEntBonus")},
                                  {"Bonus Earned", bonus},
                                  {"Bonus  Billed", bill.Amount("BonusBilled")},
                                  {"Cheque Amount", bill.Amount("ChequeAmount")}}};
    return {{.blocks = {{.text = "Commission Summary", .role = Role::Strong, .rule = true},
                        {.blocks = {earned, settled, billed}, .tracks = {0, 64, 128}, .rowByRow = true}},
             .space = 4,
             .keep = true}};
}

Report Make(Row settings)
{
    Refuse(!settings.Has("year"), "Bill Year cannot be blank", "year");
    Query query(settings);
    query.In("m.AgencyInternalNo", "agencies");
    // Month, year and number can match a bill of each agency, so the result may hold several
    // bills.
    query.Where("m.Month = :month and m.Year = :year and m.BillNo = :no",
                {{"month", settings.Text("month")}, {"year", settings.Int("year")}, {"no", settings.Int("no")}});
    if (settings.Int("band") != allBands) query.Where(band + " = :band", {{"band", settings.Int("band")}});

    // Dues begin where the agent took the policy over.
    const std::vector<Row> lines = query.Rows(Sql());
    // Read for the policies of all lines at once. The loop dereferences what constFind returns, so
    // it needs an entry for the policy of every line whose premium is null.
    const auto terms = ledger::ReadTerms(Db(), KeysOf(lines, "PolicyPropInternalNo"));
    for (const Row& line : lines)
        if (line.Value("PremiumAmount").isNull())
            line["PremiumAmount"] = terms.constFind(line.Int("PolicyPropInternalNo"))->PremiumOn(line.Date("DueDate"));

    // A bill stays that of its agency, whoever serves its policies today.
    Group<Row> agencies = group::Agency(Begin::NewPage);
    // The key is the bill and not the agency's name, so two agencies of the same name keep
    // separate totals and settlements.
    agencies.key = Of("CommissionInternalNo");
    agencies.name = [](Row line) { return "Agency : " + line.Text("BilledAgency"); };
    agencies.total = "Total";
    if (settings.Int("band") == allBands) agencies.footer = Settlement;    // The deductions are those of the whole bill.
    // Taken from BandOfLine, also when one band was chosen in the settings; the list must follow
    // the order of Band.
    const auto bandName = [](Row line) { return QStringList{"First Year", "Second and Third Year", "Subsequent Year"}[BandOfLine(line)]; };
    const Group<Row> bands{.key = bandName,
                           .caption = "Type Of Commission",
                           .name = bandName,
                           .total = "{name} Total",
                           .foot = Foot::Always,
                           .start = group::StartOf(settings),
                           .headline = false};
    const Block list = MakeTable<Row>(lines,
                                      {holder.Once(),
                                       policyNo.As("PolicyNo").Once(),
                                       commencement.Once(),
                                       Amount("Premium", "PremiumAmount"),
                                       dueDate,
                                       {"Pol. Year",
                                        [](Row line) {
                                            // A due 24 months after commencement has band 1 and
                                            // shows "2-3".
                                            return QStringList{"1", "2-3", "4 -"}[BandOfLine(line)];
                                        }},
                                       {"Payment Date", Of("PaidOn")},
                                       Amount("Comm Recieved", "CommissionAmount"),
                                       Amount("Bonus Recieved", "Bonus")},
                                      {agencies, bands, group::Namesakes()}, "Grand Total");
    return ListReport(QString("Commission Bill (%1-%2-%3)").arg(settings.Text("month")).arg(settings.Int("year")).arg(settings.Int("no")), Portrait,
                      {list});
}

// The settings start with the newest bill.
void StartWithLatest(Row settings)
{
    Query query;
    // The SQL narrows the bills to the newest year, and BillDate then finds the latest among them.
    // Without bills the settings are left as they are.
    const auto bills = query.Rows("select Month, Year, BillNo from Commission where Year = (select max(Year) from Commission)");
    if (bills.empty()) return;
    const Row latest = std::ranges::max(bills, {}, BillDate);
    // Upper case, to match codes such as "JAN" in the field for the month.
    settings["month"] = latest.Text("Month").toUpper();
    settings["year"] = latest.Int("Year");
    settings["no"] = latest.Int("BillNo");
}

}

Entity CommissionBill()
{
    return {.name = "Commission Bill",
            .newRow = StartWithLatest,
            .pages = {{"Main",
                       {{"Bill Month :", "month", codes::billMonths, Start{"JAN"}},
                        {"Bill Year :", "year", noKey, Pick{"Commission", "", "select distinct Year from Commission order by Year"}},
                        {"Bill No :", "no", Start{1}},
                        TypeOfCommission(),
                        Agencies(),
                        {"", ""},
                        NewPage("Print each year on a separate page")}}},
            .report = Make};
}

}
