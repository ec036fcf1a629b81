#include "clients/policies/PolicyParties.h"
#include "clients/policies/PolicyRules.h"
#include "core/Modes.h"
#include "core/PolicyPeriods.h"
#include "ledger/Schedule.h"
#include "lines/OfferRules.h"
#include "lines/Offers.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Tr.h"

using namespace entity;
using lines::IsPension;
using lines::WokeAny;
using plans::TDMPlan;

// The plan of a policy and what it allows.

namespace {
// Plans withdrawn more than a year before the commencement aren't offered, and those for two lives only when there are two.
void OfferPlans(Row p)
{
    const QDate doc = p.In("InsuranceTransaction").Date("Date");
    p.Suggest("PlanInternalNo",
              lines::PlansWhere("JointLife = :joint and (ExpiryDate is null or ExpiryDate >= :sold)",
                                {{"joint", p.Has("JointHolderInternalNo")}, {"sold", doc.isValid() ? doc.addYears(-1) : QDate(1900, 1, 1)}},
                                p.Int("PlanInternalNo")));
}

// What was entered for another plan goes: much of it stands in fields that are off now.
void FollowPlan(Row p)
{
    if (!p.Woke("PlanInternalNo")) return;
    const TDMPlan* plan = PlanOf(p);
    Refuse(p.Has("PlanInternalNo") && !plan, "Please select plan no", "PlanInternalNo");
    const bool hasFund = plan && plan->traits.unitLinked && plan->traits.fundDetails &&
                         lines::IsOffered(lines::FundsOfPlan(p.Int("PlanInternalNo")), p.Value("FundInternalNo"));
    if (!p.IsNew() || !hasFund) {    // Another plan with the same fund may have been chosen by mistake.
        RecordSet& units = p.Lines("PolicyProposalUnit");
        for (const Row& unit : units.Rows()) CheckUnitRemoval(unit);
        for (const Row& unit : units.Rows()) units.Remove(unit);
        p["FundInternalNo"] = p["AnnualReturn"] = QVariant();
    }
    for (const char* column : {"SurvivalBenefitOption", "CancerCoverOption", "LoyaltyAddition", "LoyaltyBasedOn"}) p[column] = QVariant();
    FillIn(p, "SumAssured", {});    // A pension may have found it.
    p["BonusRateAfterPPT"] = Money();
    if (plan && !lines::NeedsSum(*plan) && !p.Has("SumAssured")) p["SumAssured"] = Money();
    if (!plan || !IsPension(*plan)) p["Annuity"] = QVariant();
    FillInWhile(p, "CashOption", plan && plan->Row().CashOption, false);
    if (!plan || !plan->traits.switches.FNeedsDependantAge) p["HandicapChildAge"] = QVariant();
}

// The first premium goes with the proposal: the next one is the first unpaid, until somebody enters another date.
void FollowMode(Row p)
{
    if (!p.IsNew()) MoveSecondPremium(p);
    const QDate doc = p.In("InsuranceTransaction").Date("Date");
    if (!WokeAny(p, {"Mode", "InsuranceTransaction.Date"})) return;
    if (p.IsNew())
        FillIn(p, "CompletionDate", doc);
    else if (p.Woke("InsuranceTransaction.Date"))
        p["CompletionDate"] = doc;
    const QDate next = SecondPremium(p);
    if (p.IsNew() && p.Woke("Mode"))
        FillInWhile(p, "LastUnPaidPremium", next.isValid(), next);
    else if (p.IsNew())
        FillIn(p, "LastUnPaidPremium", next);
}

// The bank or the employer pays by some modes, and nobody does by the month. A tick that the mode has set goes with it; one of the user's comes back.
void FollowCollection(Row p)
{
    const bool isCollected = ledger::IsCollected(p.Text("Mode"));
    if (!p.Woke("Mode")) return FillIn(p, "ECS", isCollected);
    FillInWhile(p, "ECS", GetModeMonths(p.Text("Mode")) != 1, isCollected);
}

}

QDate SecondPremium(Row p)
{
    const QVariant sold = p.IsNew() ? QVariant()
                                    : Db().Value("select " + AsSold("Mode") + " from PolicyProposal as p where p.PolicyPropInternalNo = :policy",
                                                 {{"policy", p.Value("PolicyPropInternalNo")}});
    const bool hasNewMode = !sold.isNull() && sold != p.Before("Mode");
    const QString mode = hasNewMode ? sold.toString() : p.Text("Mode");
    return mode.isEmpty() || mode == "P" ? QDate() : AddOneInstalment(mode, p.In("InsuranceTransaction").Date("Date"));
}

// Without a proposal, the first unpaid premium was typed from the insurer's paper, and a deposit keeps it where it is. Such a one moves only when the
// policy is saved.
void MoveSecondPremium(Row p)
{
    if (IsDateChanged(p)) {
        const QStringList documents = DocumentsOfPolicy(Db(), p.Value("PolicyPropInternalNo"));
        if (!documents.contains("Policy Confirmation") || documents.contains("Premium Deposit")) return;
    } else if (p.Woke("Mode")) {
        return;
    }
    FillIn(p, "LastUnPaidPremium", SecondPremium(p));
}

QString WhyPlanIsNotOffered(Row p, const QString& number)
{
    QSqlQuery plan = Db().Run("select JointLife, ExpiryDate from InsurancePlan where PlanNo = :number and CompanyShortName = 'LIC' "
                              "order by OrderNo desc",
                              {{"number", number}});
    if (!plan.next()) return {};
    const bool forTwo = plan.value(0).toBool();
    if (forTwo == p.Has("JointHolderInternalNo"))
        return "Plan " + number + " was withdrawn on " + Normal(Type::Date, plan.value(1)).toDate().toString(DisplayDateFormat) +
               ". Please check the Comm. Date";
    return "Plan " + number +
           (forTwo ? " covers two lives. Please enter the Joint Live first" : " covers one life. Please clear the Joint Live first");
}

std::vector<Rule> TermRules()
{
    const QString date = "InsuranceTransaction.Date";
    std::vector<Rule> rules{{{"PlanInternalNo", "JointHolderInternalNo", date}, OfferPlans}, {{"PlanInternalNo"}, FollowPlan}};
    for (const Rule& rule : lines::OfferRules(lines::policyLine)) rules.push_back(rule);
    rules.push_back({{"Mode", date}, FollowMode});
    rules.push_back({{"Mode"}, FollowCollection});
    return rules;
}
