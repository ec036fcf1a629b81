#include "reports/common/Worth.h"
#include "plans/Timeline.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Dates.h"

using namespace plans;

namespace reports {
namespace {

BenefitArgs ArgsOf(Row p, QDate asOn)
{
    BenefitArgs args{{.PlanInternalNo = p.Int("PlanInternalNo"),
                      .HolderInternalNo = p.Int("HolderInternalNo"),
                      .HolderBirthDate = p.Date("BirthDate"),
                      .JointHolderBirthDate = p.Date("JointBirthDate"),
                      .ProposerBirthDate = p.Date("ProposerBirthDate"),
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
    return args;
}

// What was paid for the accident cover earns no surrender value.
BenefitArgs Saving(const TDMPlan& plan, BenefitArgs args)
{
    if (args.Premium > 0) args.Premium = plan.CalcPremiumWithoutDAB(args, args.Premium);
    return args;
}

}

QString Worth::Columns()
{
    return FirstUnpaid() + R"( as FUP, h.BirthDate, h.Sex, joint.BirthDate as JointBirthDate, proposer.BirthDate as ProposerBirthDate,
        p.SurvivalBenefitOption, p.AnnuityMode, p.Annuity, p.AnnuityOptionInternalNo, p.CashOption, p.FundInternalNo, p.Unit, p.AnnualReturn,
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
    if (plan) args.NAV = GetCurrentNAV(*plan, args, policy.Amount("AnnualReturn"));
}

Worth::Worth(const BenefitArgs& entered) : args(entered), plan(FindPlan(entered.PlanInternalNo))
{
    args.FUP = PaidTo(args);
    if (plan && args.HolderBirthDate.isValid()) args.MaturityAge = plan->GetAge(args.HolderBirthDate, args.DOC) + args.Term;
}

template<class Rule> Figure Worth::Ask(bool (Worth::*lacks)() const, const Rule& rule)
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

// clang-format off
Figure Worth::RiskCover()       { return Ask(&Worth::LacksBonus,   [&] { return plan->CalcDeathClaimValue(args); }); }
Figure Worth::Payout()          { return Ask(&Worth::LacksBonus,   [&] { return plan->CalcMaturityValue(args); }); }
Figure Worth::VestedBonus()     { return Ask(&Worth::LacksBonus,   [&] { return plan->CalcVestedBonus(args); }); }
Figure Worth::InterimBonus()    { return Ask(&Worth::LacksBonus,   [&] { return plan->CalcInterimBonus(args); }); }
Figure Worth::PaidUpValue()     { return Ask(&Worth::LacksBonus,   [&] { return plan->CalcPaidUpValue(args); }); }
Figure Worth::GuaranteedValue() { return Ask(&Worth::LacksFactors, [&] { return plan->CalcGuaranteedSurrenderValue(Saving(*plan, args)); }); }
Figure Worth::SpecialValue()    { return Ask(&Worth::LacksFactors, [&] { return plan->CalcSpecialSurrenderValue(Saving(*plan, args)); }); }
Figure Worth::Loan()            { return Ask(&Worth::LacksFactors, [&] { return plan->CalcLoanAmount(Saving(*plan, args)); }); }
// clang-format on

Figure Worth::SurrenderValue(Working& working)
{
    return Ask(&Worth::LacksFactors, [&] { return plan->CalcSurrenderValue(Saving(*plan, args), working); });
}

Figure Worth::BonusOrAdditions()
{
    return !plan || plan->Row().WithProfit ? VestedBonus() : plan->CalcGuaranteedAddition(args, std::min(args.FUP, args.AsOnDate));
}

Figure Worth::FinalBonus(int years)
{
    BenefitArgs after = args;
    after.Years = years;
    return Ask(&Worth::LacksBonus, [&] { return plan->CalcFinalAdditionalBonus(after); });
}

Cell Shown(const Figure& figure) { return figure ? Cell(*figure) : Cell("n/a"); }

Block MissingRatesNote(const std::set<QString>& planNumbers, const QString& consequence)
{
    const QString numbers = QStringList(planNumbers.begin(), planNumbers.end()).join(", ");
    return {.name = "MissingRates", .text = "The tariff lacks rates of plan " + numbers + ". " + consequence, .role = Role::Note, .space = 2};
}

}
