/*
 * Works out a policy's sums, premium and annuity from its row while the row is being entered.
 * PolicyInput turns the row with its rider and member lines into the input of the plan engine, and
 * the calculations here start from it. PriceRules pairs the watched fields with the functions that
 * follow them. These ask which fields woke, so that a calculated value doesn't replace the one
 * just typed. The two Show functions run the same calculations again, but keep the working instead
 * of the result.
 */
#include "clients/PolicyRules.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"

using plans::TDMPlan;
using plans::TPolicyDetail;

const TDMPlan* PlanOf(Row policy) { return plans::FindPlan(policy.Int("PlanInternalNo")); }

TPolicyDetail PolicyInput(Row p)
{
    return PolicyInput(p, p.In("InsuranceTransaction").Date("Date"), p.Lines("PolicyProposalRider"), p.Lines("PolicyProposalHolder"));
}

// The date, the riders and the members come from the caller, while the rest must be columns of the
// row. A child's age, where there is one, is passed as the nominee's age: with a child of 12 and a
// nominee of 40 the plan sees 12.
TPolicyDetail PolicyInput(Row p, QDate doc, RecordSet& riders, RecordSet& members)
{
    TPolicyDetail input{.PlanInternalNo = p.Int("PlanInternalNo"),
                        .HolderInternalNo = p.Int("HolderInternalNo"),
                        .JointHolderInternalNo = p.Int("JointHolderInternalNo"),
                        .ProposerInternalNo = p.Int("ProposerInternalNo"),
                        .DOC = doc,
                        .AsOnDate = Today(),
                        .FUP = p.Date("LastUnPaidPremium"),
                        .Term = p.Int("Term"),
                        .PremiumPayingTerm = p.Int("PremiumPayiTerm"),
                        .Mode = p.Text("Mode"),
                        .SumAssured = p.Amount("SumAssured"),
                        .AccidentAmount = p.Amount("AccidentAmount"),
                        .Premium = p.Amount("Premium"),
                        .CancerCoverOption = p.Int("CancerCoverOption"),
                        .SurvivalBenefitOption = p.Amount("SurvivalBenefitOption"),
                        .NomineeAge = p.Has("HandicapChildAge") ? p.Int("HandicapChildAge") : p.Int("AgeOfNominee"),
                        .FundInternalNo = p.Int("FundInternalNo"),
                        .AnnuityMode = p.Text("AnnuityMode"),
                        .Annuity = p.Amount("Annuity"),
                        .AnnuityOptionInternalNo = p.Int("AnnuityOptionInternalNo"),
                        .CashOption = p.Bit("CashOption")};
    for (const Row r : riders.Rows())
        input.Riders.push_back({.HolderInternalNo = r.Int("HolderInternalNo"),
                                .RiderInternalNo = r.Int("RiderInternalNo"),
                                .RiderTerm = r.Int("Term"),
                                .RiderPremiumPayingTerm = r.Int("PremiumPayingTerm"),
                                .RiderSumAssured = r.Amount("SumAssured"),
                                .RiderPremium = r.Amount("Premium")});
    for (const Row m : members.Rows())
        input.Members.push_back(
            {.HolderInternalNo = m.Int("HolderInternalNo"), .Relationship = m.Text("Relationship"), .SumAssured = m.Amount("SumAssured")});
    // The birth date used below isn't among the values copied from the row, so the lives have to
    // be loaded before the maturity age is taken.
    plans::LoadLives(input);
    // A life of 30 at commencement with a term of 20 matures at 50. Without a plan or a birth date
    // the maturity age keeps its default.
    if (const TDMPlan* plan = PlanOf(p); plan && input.HolderBirthDate.isValid())
        input.MaturityAge = plan->GetAge(input.HolderBirthDate, input.DOC) + input.Term;
    return input;
}

bool WokeAny(Row row, std::initializer_list<const char*> fields)
{
    return std::any_of(fields.begin(), fields.end(), [&](const char* field) { return row.Woke(field); });
}

bool IsPension(const TDMPlan& plan) { return plan.Row().PlanType == "A"; }

namespace {
// Some plans are sold by the sum paid at maturity, from which the sum assured follows.
void FollowMaturitySum(Row p)
{
    // The two sums can each give the other, and what woke decides the direction.
    const TDMPlan* plan = PlanOf(p);
    if (!plan || !plan->traits.switches.FQuotedByMaturitySA) return;
    const TPolicyDetail policy = PolicyInput(p);
    // A maturity sum just typed gives the sum assured, and so does a new life or date while a
    // maturity sum is there. Otherwise the maturity sum is calculated anew, for instance after a
    // change of plan alone. If both sums woke, neither is touched.
    if (p.Has("MSA") && !p.Woke("SumAssured") && WokeAny(p, {"MSA", "HolderInternalNo", "InsuranceTransaction.Date"}))
        p["SumAssured"] = plan->ConvertPremiumToSA(policy, p.Amount("MSA"));
    else if (!p.Woke("MSA"))
        p["MSA"] = p.Has("SumAssured") ? plan->CalcMaturitySA(policy, policy.SumAssured) : Money();
}

void FollowSum(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    // An accident amount entered by hand stands until the sum, the plan or the life changes.
    if (!plan || !p.Has("SumAssured") || !WokeAny(p, {"SumAssured", "PlanInternalNo", "HolderInternalNo"})) return;
    // Its own cover is among what the life has already.
    const Money own = p.IsNew() ? Money() : p.Before("AccidentAmount").value<Money>();
    // With a sum of 500000, room for 200000 more and 100000 stored for this policy, the accident
    // amount becomes 300000. Without adding its own cover back, a stored policy would be cut down
    // each time it is recalculated.
    p["AccidentAmount"] = std::min(p.Amount("SumAssured"), plan->GetMaxAccidentSA(PolicyInput(p)) + own);
}

void DescribeRiders(Row p)
{
    QStringList texts;
    for (const Row rider : p.Lines("PolicyProposalRider").Rows()) {
        const QString name =
            Db().Value("select ShortName from Rider where RiderInternalNo = :rider", {{"rider", rider.Value("RiderInternalNo")}}).toString();
        texts << name.trimmed() + "( " + rider.Amount("SumAssured").ToText() + ")";
    }
    p["OptionDetail"] = texts.join(", ");
}

// A pension is entered by its price, its premium or the annuity wanted: whatever was typed last leads.
plans::BenefitArgs PensionInput(Row p, const TDMPlan& plan)
{
    // The result always has its price in NCO, either taken from the sum assured or calculated from
    // one of premium and annuity.
    plans::BenefitArgs args{PolicyInput(p)};
    args.Units = p.Amount("Unit");
    const int fund = p.Int("FundInternalNo");
    if (fund && args.Units != 0) {
        // The fund's NAV is put into args first because the projection is handed args as a whole.
        // Its result, for the date Term years after commencement, then takes that place.
        args.NAV = plan.GetNAV(fund);
        args.NAV = plan.ProjectFundGrowth(args, {plan.GetAnnualReturn(fund), Today(), DateAddYears(args.Term, args.DOC)});
    }
    // An annuity can't lead in a plan that has a sum. Where both were typed and it can, it goes
    // before the premium.
    const bool byAnnuity = p.Woke("Annuity") && args.Annuity > 0 && !plan.traits.hasSum, byPremium = p.Woke("Premium") && args.Premium > 0;
    if (args.SumAssured > 0 && plan.traits.sumFromMaturity && !byAnnuity && !byPremium) {
        args.NCO = args.SumAssured;
    } else {
        // One of the two must be zero before the price is calculated, so that a single value
        // determines it. A premium of 5000 beside an annuity of 1000 clears the annuity, unless
        // the annuity was what woke.
        if (args.Premium > 0 && !byAnnuity)
            args.Annuity = 0;
        else
            args.Premium = 0;
        args.NCO = plan.CalcAnnuityAmount(args);
    }
    // For these plans the price becomes the sum assured, and the other two are cleared so that the
    // calculations that follow rest on the sum.
    if (plan.traits.sumFromMaturity) {
        args.SumAssured = args.NCO;
        args.Premium = args.Annuity = 0;
    }
    return args;
}

void Price(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    // Both suggestions are cleared before the first return, or an incomplete policy would go on
    // showing the figures of its former values.
    p["SuggestedPremium"] = QVariant();
    p["SuggestedAnnuity"] = QVariant();
    // The term is tested for null, so a term of 0 counts as entered.
    if (!plan || p.Value("Term").isNull() || !p.Has("HolderInternalNo") || !p.In("InsuranceTransaction").Has("Date")) return;
    const bool entered = p.IsNew();
    Money premium;
    if (IsPension(*plan)) {
        if (!p.Has("Mode")) return;
        plans::BenefitArgs args = PensionInput(p, *plan);
        if (entered && args.NCO > 0 && plan->traits.sumFromMaturity) p["SumAssured"] = args.NCO;
        premium = plan->CalcPremiumWithWorking(args);
        // The annuity is calculated from the premium just found, so the premium has to come first.
        args.Premium = premium;
        if (p.Has("AnnuityMode") && p.Has("AnnuityOptionInternalNo")) {
            const Money annuity = plan->CalcAnnuityWithWorking(args);
            p["SuggestedAnnuity"] = annuity;
            if (annuity > 0 && !p.Woke("Annuity") && (entered || !p.Has("Annuity"))) p["Annuity"] = annuity;
        }
    } else {
        premium = plan->CalcPremiumWithWorking(PolicyInput(p));
    }
    p["SuggestedPremium"] = premium;
    // A new policy takes over the calculated premium unless the premium itself woke. A stored one
    // keeps what it has, and only an empty premium is filled. The annuity above goes by the same
    // rule.
    if (premium > 0 && !p.Woke("Premium") && (entered || !p.Has("Premium"))) p["Premium"] = premium;
}

// Some plans change their premium after a number of years.
void FollowPremium(Row p)
{
    if (!WokeAny(p, {"PlanInternalNo", "InsuranceTransaction.Date", "Premium"})) return;
    const TDMPlan* plan = PlanOf(p);
    if (!plan || !plan->traits.switches.FUsesRatePeriods || plan->traits.switches.FMemberDailyBenefit) {
        p["Premium2"] = QVariant();
        p["Premium2DOC"] = QVariant();
        return;
    }
    const std::vector<int> years = plan->GetApplicableYearList();
    // The second entry is the policy year in which the changed premium begins. With a list of 1
    // and 6 that is year 6, which starts five years after commencement: 1 April 2020 gives 1 April
    // 2025. A list with fewer than two entries is refused.
    const int year = years.size() > 1 ? years[1] : 0;
    Refuse(year < 1, "Unable to calculate Premium Change Date");
    const TPolicyDetail policy = PolicyInput(p);
    p["Premium2DOC"] = DateAddYears(year - 1, policy.DOC);
    p["Premium2"] = plan->CalcPremiumWithWorking(policy, year);
}

}

// The list follows the dependencies: the maturity sum can give the sum assured, that limits the
// accident amount, and Price reads both. FollowPremium watches the premium that Price may have
// written.
std::vector<Rule> PriceRules()
{
    const QString date = "InsuranceTransaction.Date";
    return {
        {{"MSA", "SumAssured", "PlanInternalNo", "HolderInternalNo", date}, FollowMaturitySum},
        {{"SumAssured", "PlanInternalNo", "HolderInternalNo"}, FollowSum},
        {{"PlanInternalNo", "PolicyProposalRider"}, DescribeRiders},
        {{"PlanInternalNo",
          "HolderInternalNo",
          "ProposerInternalNo",
          "JointHolderInternalNo",
          date,
          "Term",
          "PremiumPayiTerm",
          "Mode",
          "SumAssured",
          "AccidentAmount",
          "CashOption",
          "HandicapChildAge",
          "SurvivalBenefitOption",
          "CancerCoverOption",
          "AnnuityOptionInternalNo",
          "AnnuityMode",
          "Annuity",
          "Premium",
          "Unit",
          "FundInternalNo",
          "PolicyProposalRider",
          "PolicyProposalHolder"},
         Price},
        {{"PlanInternalNo", "Premium", date}, FollowPremium},
    };
}

void ShowPremiumWorking(Row policy, Screens&)
{
    const TDMPlan* plan = PlanOf(policy);
    if (!plan) return;
    // The calculation writes its steps here. The premium it returns is dropped, and the policy
    // stays as it is.
    plans::Working working;
    if (IsPension(*plan))
        plan->CalcPremiumWithWorking(PensionInput(policy, *plan), 0, working);
    else
        plan->CalcPremiumWithWorking(PolicyInput(policy), 0, working);
    ask->Show("Premium Calculation", working.Lines());
}

void ShowAnnuityWorking(Row policy, Screens&)
{
    const TDMPlan* plan = PlanOf(policy);
    if (!plan || !IsPension(*plan)) return;
    plans::Working working;
    plan->CalcAnnuityWithWorking(PensionInput(policy, *plan), working);
    ask->Show("Premium Calculation", working.Lines());
}
