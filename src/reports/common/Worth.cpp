#include "reports/common/Worth.h"
#include "core/Modes.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "ledger/TermsHeld.h"
#include "plans/Status.h"
#include "plans/Timeline.h"
#include "plans/benefits/VestedBonus.h"
#include "plans/premium/ValuedPremium.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "reports/common/PolicyRows.h"
#include "reports/common/Query.h"

using namespace plans;

namespace reports {
namespace {

BenefitArgs ArgsOf(Row p, QDate asOn)
{
    const auto born = [&](const char* birthDate, const char* age) { return GetBirthDateFor(p.Date(birthDate), p.Value(age)); };
    BenefitArgs args{{.PlanInternalNo = p.Int("PlanInternalNo"),
                      .HolderInternalNo = p.Int("HolderInternalNo"),
                      .HolderBirthDate = born("BirthDate", "HolderAge"),
                      .JointHolderBirthDate = born("JointBirthDate", "JointAge"),
                      .ProposerBirthDate = born("ProposerBirthDate", "ProposerAge"),
                      .HolderSex = p.Text("Sex"),
                      .DOC = p.Date("DOC"),
                      .AsOnDate = asOn,
                      .FUP = p.Date("FUP"),
                      .Term = p.Int("Term"),
                      .PremiumPayingTerm = p.Int("PremiumPayiTerm"),
                      .Mode = p.Text("Mode"),
                      .SumAssured = p.Amount("SumAssured"),
                      .AccidentAmount = p.Amount("AccidentAmount"),
                      .Premium = p.Amount("Premium"),
                      .SurvivalBenefitOption = p.Amount("SurvivalBenefitOption"),
                      .FundInternalNo = p.Int("FundInternalNo"),
                      .AnnuityMode = p.Text("AnnuityMode"),
                      .Annuity = p.Amount("Annuity"),
                      .AnnuityOptionInternalNo = p.Int("AnnuityOptionInternalNo"),
                      .CashOption = p.Bit("CashOption")},
                     {}};
    args.Units = p.Amount("Unit");
    FindShiftedDue(args, args.FUP);
    return args;
}

// Whether its premiums have ended before their time by the as-on date. Today's status doesn't tell of a day in the past, least of all after a claim.
bool HadStoppedPaying(Row p, const BenefitArgs& args)
{
    if (args.AsOnDate > Today()) return HasStoppedPaying(p.Text("PolicyStatus"));
    return HasStoppedPaying(GetPolicyStatus(StandingOf(args.PlanInternalNo), {.Mode = args.Mode,
                                                                              .Term = args.Term,
                                                                              .PremiumPayingTerm = args.PremiumPayingTerm,
                                                                              .DOC = args.DOC,
                                                                              .FUP = p.Date("FUP"),
                                                                              .HolderBirthDate = args.HolderBirthDate,
                                                                              .AsOnDate = args.AsOnDate}));
}

}

QString Worth::Columns()
{
    return FirstUnpaid() + R"( as FUP, h.BirthDate, h.Sex, joint.BirthDate as JointBirthDate, proposer.BirthDate as ProposerBirthDate,
        h.Age as HolderAge, joint.Age as JointAge, proposer.Age as ProposerAge,
        p.SurvivalBenefitOption, p.AnnuityMode, p.Annuity, p.AnnuityOptionInternalNo, p.CashOption, p.FundInternalNo, p.Unit, p.AnnualReturn, )" +
           FirstPrice() + R"( as FirstNAV,
        (select sum(Premium) from PolicyProposalRider where PolicyPropInternalNo = p.PolicyPropInternalNo) as RiderPremiums,
        (select sum(Amount) from Loan
            where PolicyPropInternalNo = p.PolicyPropInternalNo and InterestPaymentInternalNo is null) as LoanAmount)";
}

QString Worth::Joins()
{
    return R"( left join Member as joint on joint.MemberInternalNo = p.JointHolderInternalNo
        left join Member as proposer on proposer.MemberInternalNo = p.ProposerInternalNo )";
}

Worth::Worth(Row policy, QDate asOn) : Worth(ArgsOf(policy, asOn))
{
    isClosed = policy.Text("PolicyStatus") == "S" || policy.Text("PolicyStatus") == "C";
    riderPremiums = policy.Amount("RiderPremiums");
    // On a day in the past, later premiums had not been paid yet.
    if (asOn < Today() && args.Mode != "P") args.FUP = std::min(args.FUP, NextDue(args, asOn));
    if (plan) unitsAreKnown = CompleteFund(*plan, args, policy.Amount("AnnualReturn"));
}

Worth::Worth(const BenefitArgs& entered) : args(entered), plan(FindPlan(entered.PlanInternalNo))
{
    args.FUP = PaidTo(args);
    if (plan && plan->traits.switches.FAccruedBonusRule && args.BonusRateAfterPPT == 0) args.BonusRateAfterPPT = plan->GetBonusRateAfterPPT(args);
    if (plan && args.HolderBirthDate.isValid()) args.MaturityAge = plan->GetAge(args.HolderBirthDate, args.DOC) + args.Term;
}

Worth Worth::OnPayday(Row policy, QDate date)
{
    Worth worth(policy, date);
    if (!HadStoppedPaying(policy, worth.args)) worth.args.FUP = date;
    if (!worth.plan || date <= Today()) return worth;
    const BenefitArgs today = Worth(policy, Today()).ForProjection();
    GrowFund(*worth.plan, today, ExpectedReturn(*worth.plan, today, policy.Amount("AnnualReturn"), policy.Amount("FirstNAV")), worth.args);
    return worth;
}

bool Worth::HasMatured() const { return args.Term > 0 && args.AsOnDate >= DateAddYears(args.Term, args.DOC); }

BenefitArgs Worth::ForProjection() const
{
    BenefitArgs policy = args;
    if (!unitsAreKnown) std::tie(policy.Units, policy.NAV) = std::pair(Money(), plan->GetNAV(args.FundInternalNo));
    return policy;
}

// What is paid for accident cover and riders earns no value.
BenefitArgs Worth::Saving() const
{
    BenefitArgs saving = args;
    if (saving.Riders.empty() && riderPremiums > 0) saving.Riders = {{.RiderPremium = riderPremiums}};
    UseValuedPremium(*plan, saving);
    return saving;
}

Figure Worth::Ask(bool (Worth::*lacks)() const, const std::function<Money()>& rule)
{
    const bool lacking = !plan || (this->*lacks)() || LacksPrice();
    const Money value = plan ? rule() : Money();
    lacksRates |= lacking;
    return lacking && value == 0 ? Figure() : value;
}

bool Worth::LacksPrice() const { return args.Units > 0 && args.NAV == 0; }

bool Worth::LacksBonus() const
{
    const auto& row = plan->Row();
    return row.WithProfit && !row.BonusType.isEmpty() && Rows<tariff::Bonus>(row.BonusType).empty();
}

// The policy has a special surrender value by its rules, but no factor gives one.
bool Worth::LacksFactors() const
{
    const PlanTraits& traits = plan->traits;
    if (traits.ssv.form == plans::SpecialValue::None || traits.surrender == ValueTraits::NoValue || traits.surrender == ValueTraits::PurchasePrice)
        return false;
    if (args.Units > 0 || plan->GetSpecialSurrenderFactor(args, args.AsOnDate) != 0) return false;
    return plan->IsSurrenderValueAcquired(args) && args.AsOnDate < Timeline(args, traits).maturity && plan->CalcSpecialSurrenderValue(args) == 0;
}

Figure Worth::Left(bool (Worth::*lacks)() const, const std::function<Money()>& rule) { return isClosed ? Money() : Ask(lacks, rule); }

// clang-format off
Figure Worth::RiskCover()       { return Left(&Worth::LacksBonus,   [&] { return CalcCover(); }); }
Figure Worth::Payout()          { return Ask(&Worth::LacksBonus,   [&] { return plan->CalcMaturityValue(args); }); }
Figure Worth::VestedBonus()     { return Left(&Worth::LacksBonus,   [&] { return CalcBonusOrAdditions(*plan, args); }); }
Figure Worth::InterimBonus()    { return Left(&Worth::LacksBonus,   [&] { return plan->CalcInterimBonus(args); }); }
Figure Worth::PaidUpValue()     { return Left(&Worth::LacksBonus,   [&] { return plan->CalcPaidUpValue(args); }); }
Figure Worth::GuaranteedValue() { return Left(&Worth::LacksFactors, [&] { return IfAcquired(plan->CalcGuaranteedSurrenderValue(Saving())); }); }
Figure Worth::SpecialValue()    { return Left(&Worth::LacksFactors, [&] { return IfAcquired(plan->CalcSpecialSurrenderValue(Saving())); }); }
Figure Worth::Loan()            { return Left(&Worth::LacksFactors, [&] { return plan->CalcLoanAmount(Saving()); }); }
// clang-format on

Figure Worth::SurrenderValue(Working& working)
{
    return Left(&Worth::LacksFactors, [&] { return plan->CalcSurrenderValue(Saving(), working); });
}

// The formulas give parts of a surrender value also while the policy has none yet.
Money Worth::IfAcquired(Money part) const { return plan->CalcSurrenderValue(Saving()) > 0 ? std::max(part, Money()) : Money(); }

// A whole life is covered up to the age of 100.
Money Worth::CalcCover() const
{
    BenefitArgs covered = args;
    covered.AccidentAmount = 0;
    if (!covered.Term && !plan->IsAnnuity()) covered.Term = 100 - GetAgeOnDate(false, args.HolderBirthDate, args.DOC);
    return plan->CalcDeathClaimValue(covered);
}

Figure Worth::FinalBonus(int years)
{
    BenefitArgs after = args;
    after.Years = years;
    return Ask(&Worth::LacksBonus, [&] { return plan->CalcFinalAdditionalBonus(after); });
}

Figure PayoutOf(int policy, QDate date)
{
    Query query;
    const std::vector<Row> found =
        query.Rows("select " + PolicyColumns() + ", " + Worth::Columns() + FromPolicy() + Worth::Joins() + "where p.PolicyPropInternalNo = :policy",
                   {{"policy", policy}});
    return found.empty() ? Figure() : Worth::OnPayday(found[0], date).Payout();
}

// Dues begin where the agent took the policy over. What fell due before counts as paid, on the terms that held then.
QHash<int, Money> PremiumsPaid(const std::vector<Row>& policies)
{
    const QVariantList keys = KeysOf(policies, "PolicyPropInternalNo");
    Query query;
    QHash<int, std::pair<QDate, Money>> settled;
    for (const Row& dues : query.Rows("select PolicyPropInternalNo, min(DueDate) as DueDate, sum(case when PremiumAmount > AdjustAmount then 0 "
                                      "else PremiumAmount end) as PremiumAmount from PremiumDue "
                                      "where PolicyPropInternalNo in (:policies) group by PolicyPropInternalNo",
                                      {{"policies", keys}}))
        settled[dues.Int("PolicyPropInternalNo")] = {dues.Date("DueDate"), dues.Amount("PremiumAmount")};
    const auto terms = ledger::ReadTerms(Db(), keys);

    QHash<int, Money> paid;
    for (const Row& policy : policies) {
        const int key = policy.Int("PolicyPropInternalNo");
        const ledger::TermsHeld held = terms.value(key);
        const auto [firstDue, later] = settled.value(key);
        const QDate doc = policy.Date("DOC"), end = firstDue.isValid() ? firstDue : DateAddYears(policy.Int("PremiumPayiTerm"), doc);
        const QString mode = held.On(doc).mode;
        if (mode != "P" && !GetModeMonths(mode)) continue;
        Money before;
        for (int i = 0, count = mode == "P" ? int(doc < end) : GetNoofPremiumPaid(mode, doc, end); i < count; ++i)
            before += held.PremiumOn(DateAddMonths(i * GetModeMonths(mode), doc));
        paid[key] = before + later;
    }
    return paid;
}

QHash<int, std::vector<TRider>> RidersOf(const QVariantList& policies)
{
    QHash<int, std::vector<TRider>> riders;
    Query query;
    for (const Row& row : query.Rows("select x.*, m.BirthDate, m.Sex from PolicyProposalRider as x left join Member as m on "
                                     "m.MemberInternalNo = x.HolderInternalNo where x.PolicyPropInternalNo in (:policies) "
                                     "order by x.PolicyProposalRiderInternalNo",
                                     {{"policies", policies}}))
        riders[row.Int("PolicyPropInternalNo")].push_back({.HolderInternalNo = row.Int("HolderInternalNo"),
                                                           .RiderInternalNo = row.Int("RiderInternalNo"),
                                                           .RiderTerm = row.Int("Term"),
                                                           .RiderPremiumPayingTerm = row.Int("PremiumPayingTerm"),
                                                           .RiderSumAssured = row.Amount("SumAssured"),
                                                           .RiderPremium = row.Amount("Premium"),
                                                           .HolderBirthDate = row.Date("BirthDate"),
                                                           .HolderSex = row.Text("Sex")});
    return riders;
}

Cell Shown(const Figure& figure) { return figure ? Cell(*figure) : Cell("n/a"); }

Block MissingRatesNote(const std::set<QString>& planNumbers, const QString& consequence)
{
    const QString numbers = QStringList(planNumbers.begin(), planNumbers.end()).join(", ");
    return {.name = "MissingRates", .text = "The tariff lacks rates of plan " + numbers + ". " + consequence, .role = Role::Note, .space = 2};
}

}
