/*
 * Builds the dialog in which the user ticks policies that are behind and gives them a new FUP. A
 * change of modes or agencies runs the query again and refills the list, carrying over what was
 * said of policies already in it. Saving checks the ticked rows first, then asks for consent and a
 * backup, and only then hands the dates to SaveFupUpdates. The date that each row showed as its
 * current FUP goes along, so that a change made elsewhere meanwhile can be noticed.
 */
#include "core/Agencies.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "core/NextPremium.h"
#include "core/People.h"
#include "platform/data/Show.h"
#include "platform/entity/TickAll.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "transactions/deposits/FupUpdates.h"

using namespace entity;

namespace {
// A policy is listed while its LastUnPaidPremium lies before today, some due has more premium than
// adjusted amount, no Maturity row of the named kinds stands against it and EndedOn is empty.
// DueDate is the first stored due after today, or null once the stored dues have run out.
const QString behind = R"(
    select p.PolicyPropInternalNo, p.PolicyNo, f.Name as FamilyName, m.Name, i.PlanNo, p.Term, p.PremiumPayiTerm, p.Mode, p.ECS,
        )" + nextPremium +
                       R"( as Premium, p.LastUnPaidPremium, t.Date,
        (select min(DueDate) from PremiumDue d where d.PolicyPropInternalNo = p.PolicyPropInternalNo and d.DueDate > :today) as DueDate
    from PolicyProposal p
    join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
    join Member m on m.MemberInternalNo = p.HolderInternalNo
    join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo
    left join Family f on f.FamilyInternalNo = m.FamilyInternalNo
    where p.LastUnPaidPremium < :today and p.AgencyInternalNo in (:agencies) and (p.Mode in (:modes) or (p.ECS = 1 and p.Mode in (:ecsModes)))
        and exists (select 1 from PremiumDue d where d.PolicyPropInternalNo = p.PolicyPropInternalNo and d.PremiumAmount > d.AdjustAmount)
        and not exists (select 1 from Maturity c where c.PolicyPropInternalNo = p.PolicyPropInternalNo and (c.MaturityType in ('PD', 'NI') or )" +
                       ClosesPolicy("c") + R"())
        and p.EndedOn is null
    order by p.LastUnPaidPremium, t.Date, m.Name)";

// A code that ends in "+" stands for that mode paid by ECS.
const Codes modes{{"Yearly (ECS)", "Y+"}, {"Half Yearly (ECS)", "H+"}, {"Quarterly (ECS)", "Q+"}, {"Mly (ECS)", "E"}, {"SSS", "S"},
                  {"Yearly", "Y"},        {"Half Yearly", "H"},        {"Quarterly", "Q"},        {"Monthly", "M"}};

// Lists the policies that are behind, each with its next due date after today as the new one. What the user has said of a policy that stood in
// the list before holds: one that he has left out must not be paid because he adds another mode.
void ReloadPolicies(Row choices)
{
    // Must be read before the list is opened anew below, as the user's dates and ticks exist only
    // in the rows.
    QHash<int, std::pair<QVariant, QVariant>> chosen;
    for (const Row& policy : choices.Lines("Policies").Rows())
        chosen[policy.Int("PolicyPropInternalNo")] = {policy.Value("NewFUPDate"), policy.Value("Selected")};
    QVariantList plain, byEcs;
    // "Y+,H+,Q+,E,S" gives Y, H, Q for `byEcs` and E, S for `plain`. The plain modes are matched
    // without regard to ECS, so "Y" also brings the yearly policies paid by ECS, while "Y+" brings
    // those alone.
    for (const QString& mode : choices.Text("Modes").split(',', Qt::SkipEmptyParts)) (mode.endsWith('+') ? byEcs : plain) << mode.left(1);
    RecordSet found(Db(), behind);
    found.Open({{"today", Today()}, {"agencies", Ticked(choices, "Agencies")}, {"modes", plain}, {"ecsModes", byEcs}});
    const QStringList shown{"PolicyPropInternalNo", "PolicyNo", "FamilyName", "Name",    "PlanNo",           "Term",
                            "PremiumPayiTerm",      "Mode",     "ECS",        "Premium", "LastUnPaidPremium"};
    std::vector<QVariantList> rows;
    for (const Row& policy : found.Rows()) {
        QVariantList& row = rows.emplace_back();
        for (const QString& column : shown) row << policy.Value(column);
        // The policy's own due counts, since a short month may have moved its day. After the last one, the calendar goes on.
        const QDate next = policy.Has("DueDate") ? policy.Date("DueDate") : GetNextDueDate(policy.Text("Mode"), policy.Date("Date"), Today());
        // A policy that was not in the list before gets the reckoned date and the tick of "Select
        // All Policy".
        const auto [newFup, isSelected] = chosen.value(policy.Int("PolicyPropInternalNo"), {next, choices.Bit("AllPolicies")});
        row << policy.Value("Date") << newFup << isSelected;
    }
    choices.Lines("Policies").Open();
    // The names must stand in the order in which the values were put into each row: those of
    // `shown`, then DOC, NewFUPDate and Selected.
    choices.Lines("Policies").Append(shown + QStringList{"DOC", "NewFUPDate", "Selected"}, rows);
}

void SelectAll(Row choices)
{
    if (choices.Woke("AllPolicies")) TickAll(choices, "AllPolicies", choices.Lines("Policies").Rows(), "Selected");
}

// After the last due, the calendar goes on.
bool IsDueDate(Row policy, QDate day)
{
    QSqlQuery dues = Db().Run("select max(DueDate), count(case when DueDate = :day then 1 end) from PremiumDue where PolicyPropInternalNo = :policy",
                              {{"day", day}, {"policy", policy.Value("PolicyPropInternalNo")}});
    dues.next();
    // GetNextDueDate is asked from the day before, so it gives back `day` itself only if that is a
    // due date. With yearly premiums from 1 Mar 2010 and a last stored due of 1 Mar 2024, 1 Mar
    // 2025 passes and 2 Mar 2025 does not. Up to the last stored due, only the stored dates count.
    return dues.value(1).toInt() ||
           (day > Normal(Type::Date, dues.value(0)).toDate() && day == GetNextDueDate(policy.Text("Mode"), policy.Date("DOC"), day.addDays(-1)));
}

void CheckNewFup(Row policy)
{
    const QDate day = policy.Date("NewFUPDate");
    // A ticked row without a date passes here, but SaveFupUpdates skips it, since an invalid QDate
    // compares as earlier than the policy's FUP.
    if (!policy.Bit("Selected") || !day.isValid()) return;
    Refuse(policy.Date("LastUnPaidPremium") > day, "New FUP must be greater than old FUP", "Policies.NewFUPDate");
    Refuse(!IsDueDate(policy, day), "No premium of Policy No " + policy.Text("PolicyNo") + " falls due on " + FormatDate(day), "Policies.NewFUPDate");
}

// The rows are all checked before the first is saved, so a wrong date in the last one stops the
// run while nothing has been recorded.
void Update(Row choices, const std::function<void()>& takeBackup)
{
    std::vector<NewFup> updates;
    for (const Row& policy : choices.Lines("Policies").Rows()) {
        // A row that the filter hides is left out even if it is ticked, as the user can't see what
        // he would be paying.
        if (policy.Bit("IsFilteredOut")) continue;
        CheckNewFup(policy);
        if (policy.Bit("Selected"))
            updates.push_back({policy.Int("PolicyPropInternalNo"), policy.Date("NewFUPDate"), policy.Date("LastUnPaidPremium")});
    }
    Refuse(updates.empty(), "Please select atleast one policy for updation");
    if (!ask->MayLose("The intention of this tool is to Update FUP of Policy. It does not verify where the FUP being changed is valid or not. This "
                      "program does not update FUP from LIC Portal. Do you want to continue"))
        throw Abort{};
    // If the backup fails, takeBackup throws and the updates are not begun. A No goes on without
    // one.
    if (ask->YesOrNo("Do you want to take backup of your database so that if anything goes wrong, you can alway restore your database")) takeBackup();
    QStringList skipped;
    try {
        skipped = SaveFupUpdates(updates);
    } catch (...) {
        ReloadPolicies(choices);    // What was recorded before the failure is no longer behind.
        throw;
    }
    if (skipped.isEmpty()) return ask->Say("FUP Updated Successfully");
    // With 5 updates, 2 skipped still means success for the other 3; only 5 skipped means that
    // none was updated.
    const char* told =
        skipped.size() < std::ssize(updates) ? "FUP Updated Successfully. Policies skipped : %1" : "No FUP was updated. Policies skipped : %1";
    // The count is taken before the heading is put in front, so the heading doesn't count itself.
    skipped.prepend(Tr(told).arg(skipped.size()));
    ask->Show("FUP Updation", skipped);
}

// A new dialog starts with each agency ticked. The keys are joined by commas, the same form in
// which "Modes" keeps its ticks.
void TickAgencies(Row choices) { choices["Agencies"] = Db().Column<QStringList>("select AgencyInternalNo from Agency").join(','); }
}

Entity FupUpdation(const std::function<void()>& takeBackup)
{
    return {.name = "AutoPremiumDeposit",
            .caption = "FUP Updation",
            .newRow = TickAgencies,
            .rules = {{{"Modes", "Agencies"}, ReloadPolicies}, {{"AllPolicies"}, SelectAll}, {{"Policies.NewFUPDate"}, CheckNewFup}},
            .save = [takeBackup](Row choices) { Update(choices, takeBackup); },
            .pages = {{"Main",
                       {{"", "Modes", modes, Ticks, Start{"Y+,H+,Q+,E,S"}},
                        {"Select All Policy", "AllPolicies", Start{false}},
                        {"Enable Filter", "EnableFilter", Start{false}},
                        {"", "Policies", Ticks,
                         Fields{{"", "Selected", Start{false}},
                                {"Policy No", "PolicyNo", ReadOnly},
                                {"Family", "FamilyName", ReadOnly},
                                {"Holder", "Name", ReadOnly},
                                {"Plan", "PlanNo", ReadOnly},
                                {"Term", "Term", ReadOnly},
                                {"PPT", "PremiumPayiTerm", ReadOnly},
                                {"Mode", "Mode", codes::modes, ReadOnly},
                                {"ECS", "ECS", ReadOnly},
                                {"Premium", "Premium", ReadOnly},
                                {"Current FUP", "LastUnPaidPremium", ReadOnly},
                                {"New FUP", "NewFUPDate", Start{QDate()}},
                                {"", "PolicyPropInternalNo", Hidden},
                                {"", "DOC", Hidden, Start{QDate()}},
                                {"", "IsFilteredOut", Hidden, Start{false}}}}}},
                      {"Agency", {{"Select All Agency", "Agencies", Tree{{agencyTree}}}}}}};
}
