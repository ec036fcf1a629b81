/*
 * Lists the premiums due in five orders, each with a detailed and a saving layout. Make reads the
 * settings, has FindDues collect the rows, and takes title and columns from the function that the
 * order letter selects. That same letter goes to FindDues within the DueChoice, while the groups
 * come from DueGroups. The report also carries a function that searches again for the people to
 * remind, which may run long after Make has returned and so owns copies of what it needs.
 */
#include "platform/entity/Screens.h"
#include "reports/premiums/Dues.h"
#include "reports/premiums/Reports.h"

namespace reports {
namespace {
using namespace column;
using namespace due;

struct Order {
    QString title;
    std::vector<Column<DueRow>> detailed, saving;
};

// The parameter is unused here but has to stay, because the table in Make holds the five functions
// under one pointer type.
Order FamilyWise(Row)
{
    return {"Family Wise Premium Due",
            {holder.Once(), policyNo, commencement, plan, mode.As("Md"), sumAssured, instalment.In(paise), fup, dueDate, pending, lateFee, validUpto,
             tax, feeTax, amount, branchAgency, mobile},
            {holder.Once(), policyNo, commencement.As("Date of Comm."), plan, mode, instalment, fup, dueDate, lateFee, taxes.As("G.S.T. Pr+L.Fee"),
             validUpto}};
}

Order HolderWise(Row settings)
{
    return {"Holder Wise Premium Due",
            {AddressedHolder(settings), policyNo, commencement, plan, mode.As("Md"), sumAssured, instalment, fup.As("Next Due"), dueDate, pending,
             lateFee, validUpto, tax, feeTax, amount, branchAgency, mobile.As("Mobile")},
            {AddressedHolder(settings), commencement.As("Date of Comm."), policyNo, plan, mode, instalment, fup.As("Next Due"), dueDate, lateFee,
             taxes.As("G.S.T. Pr+L.Fee"), validUpto}};
}

Order PolicyNoWise(Row)
{
    return {
        "Policy No Wise Premium Due",
        {policyNo, holder, commencement, plan, mode.As("Md"), sumAssured, instalment, fup, dueDate, pending, lateFee, validUpto.As("Late Fee Upto"),
         tax, feeTax, amount, branchAgency, mobile},
        {policyNo, holder, commencement.As("Date of Comm."), plan, mode, instalment, fup, dueDate, lateFee, taxes, validUpto.As("Late Fee Upto")}};
}

// In the saving layout the area has a column of its own before the holder. The detailed layout
// leaves it to the column that HolderInArea makes.
Order AreaWise(Row settings)
{
    return {"Area Wise Premium Due",
            {HolderInArea(settings), policyNo, commencement, plan, mode, sumAssured, instalment, fup, dueDate, pending.As("Pend Prem"), lateFee,
             validUpto, tax.As("G.S.T.|Premium"), feeTax.As("G.S.T.|L.Fee"), amount, agency, mobile},
            {area.Once(), HolderInArea(settings), policyNo, plan, mode, instalment, fup, dueDate, lateFee, taxes, validUpto}};
}

Order DateWise(Row settings)
{
    // Both layouts share these two columns. The day leads the line, so this order does without
    // dueDate, which the other four have in both layouts.
    const Column<Row> day = Day(settings), begun = commencement.As("Comm. Date");
    return {"Date Wise Premium Due",
            {day, policyNo, holder, begun, plan, mode.As("Md"), sumAssured, instalment, fup, pending, lateFee, validUpto.As("Late Fee Upto"), tax,
             feeTax.As("G.S.T.|L.Fee"), amount, branchAgency.As("Br-Agency"), mobile.As("Mobile")},
            {day, policyNo, holder.As("Policy Holder"), begun, plan, mode, instalment, fup, pending, lateFee, taxes,
             validUpto.As("Late Fee valid upto")}};
}

Report Make(Row settings)
{
    const QString by = settings.Text("order");
    Query query = ChosenForDues(settings);
    query.InAgenciesAndStatuses().NotOlder("u.FUP");
    const DueChoice choice{.from = settings.Date("from"), .to = settings.Date("to"), .each = by == "D", .order = by, .listsEnded = true};
    const std::vector<DueRow> rows = FindDues(query, choice);

    const bool saving = settings.Text("layout") == "S";
    const QHash<QString, Order (*)(Row)> orders{{"F", FamilyWise}, {"H", HolderWise}, {"P", PolicyNoWise}, {"A", AreaWise}, {"D", DateWise}};
    // The order must be one of the five letters. The hash is constant, so an unknown letter yields
    // a null function pointer, not a new entry.
    const Order order = orders[by](settings);
    const Block list =
        MakeTable<DueRow>(rows, saving ? order.saving : order.detailed, DueGroups<DueRow>(settings, !saving), "Grand Total", policyKey);
    Report report = saving ? NarrowList(order.title, settings, list) : ListReport(order.title + Period(settings), Landscape, {list});
    // The list may stand there for long. Nobody is reminded of what he has paid since.
    report.recipients = [choice, listed = KeysOf({rows.begin(), rows.end()}, "PolicyPropInternalNo")] {
        // What the lambda captured is constant inside it, hence the copy. The period and order
        // stay those of the list, but the search goes by the listed policy numbers instead of the
        // ticked settings.
        DueChoice now = choice;
        now.each = false;
        Query unpaid;
        unpaid.Where("p.PolicyPropInternalNo in (:listed)", {{"listed", listed}});
        return HolderList(FindDues(unpaid, now));
    };
    return report;
}

}

Entity PremiumDue()
{
    Entity settings = DueSettings("Premium Due", Make);
    // This assignment replaces whatever buttons DueSettings has put there, so it must come after
    // that call.
    settings.list.buttons = {{"&SMS", [](Row, Screens& screens) { screens.Show("ImmediateSMS"); }, "sms"}};
    return settings;
}

}
