/*
 * Defines the fields by which reports are narrowed down and builds SQL conditions from the
 * answers. A field's name, such as "modes", is the key of its answer in the settings row and also
 * the placeholder in the condition. Conditions gathers the texts and their bound values side by
 * side, and its methods return the object so that calls can be chained.
 */
#include "reports/Criteria.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace reports {
namespace {
const Codes modes{{"Yearly", "Y"}, {"Half Yearly", "H"}, {"Quarterly", "Q"}, {"Monthly", "M"}, {"Single", "P"}, {"SSS", "S"}, {"Mly (ECS)", "E"}};
const Codes statuses{{"Inforce Policies", "I"}, {"Lapsed", "L"},      {"Reduced Paidup", "R,E"}, {"Fully Paidup", "F"},
                     {"Matured", "M"},          {"Death Claim", "C"}, {"Surrendered", "S"}};
// Each level takes the key chosen above it as :parent, from family to member to policy. Members
// uses the first two, so the order matters.
const std::vector<QString> policies{"select FamilyInternalNo, Name from Family order by Name, FamilyInternalNo",
                                    "select MemberInternalNo, Name from Member where FamilyInternalNo = :parent order by PrintName, MemberInternalNo",
                                    "select PolicyPropInternalNo, PolicyNo from PolicyProposal where HolderInternalNo = :parent order by PolicyNo"};
}

Field Agencies()
{
    return {"Select All Agency", "agencies", Tree{{"select AgencyInternalNo, AgencyName from Agency order by AgencyName"}, "Others"}};
}
Field Modes() { return {"Mode OF Payment", "modes", Ticks, modes, Start{"Y,H,Q,M,P"}}; }
Field Statuses() { return {"Types Of Policies", "statuses", Ticks, statuses, Start{"I,L,R,E,F"}}; }
Field Policies() { return {"Select All", "policies", Tree{policies}, Start{everything}}; }
Field Members() { return {"Select All", "members", Tree{{policies[0], policies[1]}}, Start{everything}}; }
Field DueDates() { return {"Due. Date Range", "", Fields{{"From :", "from", Start{QDate()}}, {"To :", "to", Start{QDate()}}}}; }
void ThisMonth(Row settings)
{
    const QDate today = Today();
    // On 17 May the range runs from 1 May to 17 May, not to the end of the month.
    settings["from"] = QDate(today.year(), today.month(), 1);
    settings["to"] = today;
}
Field FiveYears() { return {"Do not print policies with premium pending for more than  5 years", "fiveYears", Wide, Start{true}}; }

Conditions& Conditions::Add(const QString& condition, const Values& bound)
{
    all << condition;
    values.insert(values.end(), bound.begin(), bound.end());
    return *this;
}

Conditions& Conditions::In(const QString& column, Row settings, const QString& field)
{
    const QVariantList ticked = Ticked(settings, field);
    // With nothing ticked no condition is added, so the column is not restricted. Otherwise
    // "modes" gives "in (:modes)" with the ticked list bound to it.
    return ticked.isEmpty() ? *this : Add(column + " in (:" + field + ")", {{field, ticked}});
}

Conditions& Conditions::NotOlder(const QString& column, Row settings)
{
    // Counted back from today: on 29 February 2024 the limit is 28 February 2019, as Qt falls back
    // to the last valid day.
    return settings.Bit("fiveYears") ? Add(column + " >= :fiveYears", {{"fiveYears", Today().addYears(-5)}}) : *this;
}

}
