/*
 * Builds the fields with which a user narrows down a report, and the helpers that preset, check
 * and read the resulting settings. They work together through the names of the settings: Dates
 * makes `from` and `to`, ThisMonth and its like fill them, RequireDates insists on them and Period
 * prints them. In the same way `order` decides whether `address` can be ticked. A renamed field
 * has to be renamed in its helpers too.
 */
#include "reports/common/Criteria.h"
#include "core/Agencies.h"
#include "core/Codes.h"
#include "core/People.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"

using namespace entity;

namespace reports {
namespace {
const Codes modes{{"Yearly", "Y"}, {"Half Yearly", "H"}, {"Quarterly", "Q"}, {"Monthly", "M"}, {"Single", "P"}, {"SSS", "S"}, {"Mly (ECS)", "E"}};
// One tick can stand for several codes: Reduced Paidup covers R and E, so the start value in
// Statuses lists both.
const Codes statuses{{"Inforce Policies", "I"}, {"Lapsed", "L"},      {"Reduced Paidup", "R,E"}, {"Fully Paidup", "F"},
                     {"Matured", "M"},          {"Death Claim", "C"}, {"Surrendered", "S"}};
// The third column is the key of the parent, as in the other lower levels of these trees.
const QString policiesOfHolders =
    "select PolicyPropInternalNo, PolicyNo, HolderInternalNo from PolicyProposal where HolderInternalNo in (:parent) order by PolicyNo";
const QString holders = "MemberInternalNo in (select HolderInternalNo from PolicyProposal)";
}

std::vector<QString> PeopleByFamily(const QString& without)
{
    // Members without a family hang under a made-up family 0, which appears only if one of them
    // meets the condition. As `and` binds before `or`, the condition filters these members alone;
    // those of a real family are all listed.
    return {"select FamilyInternalNo, " + familyInTree +
                " as Name from Family as f union all select 0, 'Prospective Clients' "
                "where exists (select 1 from Member where FamilyInternalNo is null and " +
                without + ") order by Name, FamilyInternalNo",
            "select MemberInternalNo, Name, coalesce(FamilyInternalNo, 0) from Member where FamilyInternalNo in (:parent) or 0 in (:parent) and "
            "FamilyInternalNo is null and " +
                without + " order by PrintName, MemberInternalNo"};
}

Field Agencies() { return {"Select All Agency", "agencies", Tree{{agencyTree}, "Others"}}; }
Field Modes(const QString& caption) { return {caption, "modes", Ticks, modes, Start{"Y,H,Q,M,P"}}; }
Field Statuses(const QString& caption) { return {caption, "statuses", Ticks, statuses, Start{"I,L,R,E,F"}}; }
Field Policies()
{
    std::vector<QString> levels = PeopleByFamily(holders);
    levels.push_back(policiesOfHolders);
    return {"Select All", "policies", Tree{levels}, Start{everything}};
}
Field Members() { return {"Select All", "members", Tree{PeopleByFamily(holders)}, Start{everything}}; }
Field Dates(const QString& caption) { return {caption, "", Fields{{"From :", "from", Start{QDate()}}, {"To :", "to", Start{QDate()}}}}; }
Field FiveYears(const QString& years)
{
    // `years` changes the caption only, not the value of the setting.
    return {"Do not print policies with premium pending for more than  " + years, "fiveYears", Wide, Start{true}};
}

Field Plans()
{
    QString name = "case Category";
    for (const auto& [text, code] : codes::planCategories) name += " when '" + code.toString() + "' then '" + text + "'";
    return {"Select All", "plans", Start{everything},
            Tree{{"select distinct Category, " + name + " end as Name from InsurancePlan where Category <> '' order by Category",
                  "select PlanInternalNo, PlanNo || ' (' || PlanName || ')' as Name, Category from InsurancePlan "
                  "where Category in (:parent) and CompanyShortName = 'LIC' order by OrderNo, PlanInternalNo"}}};
}
// `orders` must not be empty, since its first entry is the start value.
Field Orders(const Codes& orders) { return {"Sorting Option", "order", orders, Radio, Start{orders[0].second}}; }
Field Layouts() { return {"Report Type", "layout", Codes{{"Page Saving", "S"}, {"Detailed", "D"}}, Radio, Start{"D"}}; }
Field NewPage(const QString& caption) { return {caption, "newPage", Start{false}}; }

Field AllAgencies() { return {"Select All", "agencies", Tree{Agencies().tree->levels}, Start{everything}}; }

Field OnlyIf(const std::function<bool(Row)>& holds, Field field)
{
    // A box passes the condition down to its innermost fields and gets none itself. The condition
    // replaces the one a field already had, as that of ShowAddress.
    for (Field& inner : field.fields) inner = OnlyIf(holds, inner);
    if (field.fields.empty()) field.only = If{holds};
    return field;
}

std::function<bool(Row)> InOrders(const QString& orders)
{
    // Each letter of `orders` is the code of one order: with "FH" both F and H are accepted.
    return [orders](Row settings) { return orders.contains(settings.Text("order")); };
}

Field ShowAddress(const QString& orders) { return {"Show Address", "address", Start{true}, If{InOrders(orders)}}; }

Rule UntickAddress(const QString& orders)
{
    // The condition in ShowAddress leaves the value alone, so it is cleared here. Going back to a
    // suitable order doesn't tick it again.
    return {{"order"}, [orders](Row settings) {
                if (!orders.contains(settings.Text("order"))) settings["address"] = false;
            }};
}

void ThisMonth(Row settings)
{
    const QDate today = Today();
    settings["from"] = QDate(today.year(), today.month(), 1);
    settings["to"] = today;
}

void WholeMonth(Row settings)
{
    ThisMonth(settings);
    // Going through the first of the next month gives the right length: 1 February 2024 becomes 1
    // March, and a day less is 29 February.
    settings["to"] = settings.Date("from").addMonths(1).addDays(-1);
}

void ThisFinancialYear(Row settings)
{
    const auto [from, to] = GetFinancialYear(Today());
    settings["from"] = from;
    settings["to"] = to;
}

void RequireDates(Row settings)
{
    for (const char* field : {"from", "to"}) Refuse(!settings.Has(field), "Please enter both dates", field);
}

void RequireYear(Row settings, const QString& field)
{
    Refuse(settings.Int(field) < 1900 || settings.Int(field) > 2200, "Please enter the year with four digits", field);
}

void RequireTicks(Row settings, const QString& noAgency)
{
    Refuse(settings.Text("modes").isEmpty(), "Atleast one Mode should be selected", "modes");
    Refuse(settings.Text("statuses").isEmpty(), "Atleast one Status should be selected", "statuses");
    Refuse(settings.Text("agencies").isEmpty(), noAgency, "agencies");
}

bool TakesMode(Row settings, const QString& mode)
{
    const QString modes = settings.Text("modes");
    // An empty choice means no restriction here, whereas RequireTicks refuses it.
    return modes.isEmpty() || modes == everything || Ticked(settings, "modes").contains(mode);
}

QString Period(Row settings)
{
    // With the leading " (" ListReport can cut the period off again when it names the report.
    if (!settings.Has("from") || !settings.Has("to")) return {};
    return " (" + FormatDate(settings.Date("from")) + " - " + FormatDate(settings.Date("to")) + ')';
}

}
