/*
 * Prints the annexure that lists a person's earlier policies for a new proposal, with empty
 * columns to be filled in by hand. PolicyAnnexure describes the form, whose `record` is the key of
 * the chosen member. Make checks that key, reads the policies on the terms now in force, and
 * builds the table under the person's name.
 */
#include "core/LookUps.h"
#include "core/People.h"
#include "platform/system/CleanText.h"
#include "reports/common/Columns.h"
#include "reports/policies/Reports.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;

// Serves two cases: a typed name that the list does not hold, and a chosen key that no longer
// yields a name.
const QString notThere = "Policy Holder Name not present in database";

Report Make(Row settings)
{
    Refuse(!settings.Has("record"), "Name must be entered", "record");
    const int member = settings.Int("record");
    const QString name = GetMemberName(member);
    Refuse(name.isEmpty(), notThere, "record");    // Another desk may have deleted him.
    Query query;
    // A policy counts for its joint holder as well as its holder. As this is one condition on one
    // row, somebody who is both does not list it twice.
    query.Where(":member in (p.HolderInternalNo, p.JointHolderInternalNo)", {{"member", member}});
    const auto policies =
        OnTermsInForce(query.Rows("select " + RiderSums() + ", " + PolicyColumns() + FromPolicy() + "{where}" + OrderOf({}, "t.Date")));
    // The serial number goes up whenever the column's value is asked for, so it relies on being
    // asked once for each row, in printed order, while this local still exists.
    int count = 0;
    const Block list =
        MakeTable<Row>(policies,
                       {{"SNo", [&count](Row) { return ++count; }},
                        {"Insurance Company from where the previous policy have been purchased with address", [](Row) { return "L.I.C."; }},
                        {"Table Term PPT", [](Row policy) { return PlanText(policy).replace("/", "\u00a0/\u00a0"); }},
                        sumAssured.Summed(),
                        commencement.As("D.O.C."),
                        mode,
                        premium.In(rupees),
                        termRider,
                        criticalIllness,
                        accidentCover.As("Amt of Accident Benefit Taken"),
                        Blank("Whether Accepted as proposed at OR, If not Give details"),
                        Blank("Medical or Non Medical"),
                        Blank("Whether in Force for Full S.A\u00a0?"),
                        Blank("If not, Give date of Last Premium Paid or Date of Surrender"),
                        Blank("Have you Revived any policy within two years"),
                        policyNo},
                       {{.key = policyKey, .foot = Foot::Never, .rule = true}}, "Total");
    // Without policies the sheet still states a total of 0, so it reads as a declaration that
    // there are none.
    Blocks body{list};
    if (policies.empty()) body.push_back({.text = "Total   0", .role = Role::Total});
    return {
        .name = "Annexure Of Previous Policies",
        .page = print::A4(Landscape, 10),
        .header = {Boxed("Annexure Of Previous Policies"), {.text = "Name : " + WithoutNumber(name), .role = Role::Strong, .height = 8, .space = 2}},
        .body = body};
}

}

Entity PolicyAnnexure()
{
    const Pick people{"Member", "", peopleInUse};
    const Unlisted unknown{[](Row, const QString&) { return notThere; }};
    return {.name = "Annexure Of Previous Policies", .pages = {{"Main", {{"Name : ", "record", people, unknown, noKey}}}}, .report = Make};
}

}
