#include "reports/common/Criteria.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"

using namespace entity;

namespace reports {
namespace {
const Codes modes{{"Yearly", "Y"}, {"Half Yearly", "H"}, {"Quarterly", "Q"}, {"Monthly", "M"}, {"Single", "P"}, {"SSS", "S"}, {"Mly (ECS)", "E"}};
const Codes statuses{{"Inforce Policies", "I"}, {"Lapsed", "L"},      {"Reduced Paidup", "R,E"}, {"Fully Paidup", "F"},
                     {"Matured", "M"},          {"Death Claim", "C"}, {"Surrendered", "S"}};
const std::vector<QString> policies{"select FamilyInternalNo, Name from Family order by Name, FamilyInternalNo",
                                    "select MemberInternalNo, Name from Member where FamilyInternalNo = :parent order by PrintName, MemberInternalNo",
                                    "select PolicyPropInternalNo, PolicyNo from PolicyProposal where HolderInternalNo = :parent order by PolicyNo"};
}

Field Agencies()
{
    return {"Select All Agency", "agencies", Tree{{"select AgencyInternalNo, AgencyName from Agency order by AgencyName"}, "Others"}};
}
Field Modes(const QString& caption) { return {caption, "modes", Ticks, modes, Start{"Y,H,Q,M,P"}}; }
Field Statuses(const QString& caption) { return {caption, "statuses", Ticks, statuses, Start{"I,L,R,E,F"}}; }
Field Policies() { return {"Select All", "policies", Tree{policies}, Start{everything}}; }
Field Members() { return {"Select All", "members", Tree{{policies[0], policies[1]}}, Start{everything}}; }
Field Dates(const QString& caption) { return {caption, "", Fields{{"From :", "from", Start{QDate()}}, {"To :", "to", Start{QDate()}}}}; }
Field FiveYears(const QString& years)
{
    return {"Do not print policies with premium pending for more than  " + years, "fiveYears", Wide, Start{true}};
}

void ThisMonth(Row settings)
{
    const QDate today = Today();
    settings["from"] = QDate(today.year(), today.month(), 1);
    settings["to"] = today;
}

QString Period(Row settings)
{
    if (!settings.Has("from") || !settings.Has("to")) return {};
    return " (" + FormatDate(settings.Date("from")) + " - " + FormatDate(settings.Date("to")) + ')';
}

}
