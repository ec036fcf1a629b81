#include "plans/benefits/VestedBonus.h"
#include "plans/premium/ValuedPremium.h"
#include "plans/units/FundPrice.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "quotations/calculator/Inputs.h"

using namespace entity;

// The two pages that value a running policy on a date: its vested bonus, and its surrender value and loan.
namespace calculator {
namespace {

const Needs ofLoan{{"CommencementDate", "Date Of Comm."},
                   {"CalculationDate", "Calculation Dt"},
                   {"FUP", "FUP"},
                   {"PlanInternalNo", "Plan No"},
                   {"Term", "Term"},
                   {"PremiumPayiTerm", "Premium Paying Term"},
                   {"Mode", "Mode"},
                   {"SumAssured", "Sum Assured"}};

Needs OfValue()
{
    Needs needs = ofLoan;
    needs.insert(needs.begin(), {"BirthDate", "Holder Birth Date"});
    return needs;
}

// Gives the line the stored policy's units and their price.
void LoadFund(lines::PlanLine& line, int policy)
{
    RecordSet held(Db(), "select FundInternalNo, Unit, AnnualReturn from PolicyProposal where PolicyPropInternalNo = :policy");
    held.Open({{"policy", policy}});
    const Row fund = held.Current();
    line.FundInternalNo = fund.Int("FundInternalNo");
    line.Units = fund.Amount("Unit");
    plans::CompleteFund(*line.Plan(), line, fund.Amount("AnnualReturn"));
}

// As long as the page shows the stored policy's contract, that policy's own premium counts where the tariff has none, and so do its units.
lines::PlanLine ValuedLine(Row page)
{
    lines::PlanLine line = LineOf(page);
    if (!page.Has("PolicyPropInternalNo")) return line;
    const TdmPolicy policy(page.Int("PolicyPropInternalNo"));
    const auto contract = [](const plans::TPolicyDetail& p) {
        return std::tie(p.PlanInternalNo, p.DOC, p.HolderBirthDate, p.Term, p.PremiumPayingTerm, p.Mode, p.SumAssured);
    };
    if (!policy.plan || contract(line) != contract(policy)) return line;
    line.Premium = policy.Premium;
    line.AccidentAmount = policy.AccidentAmount;
    line.Riders = policy.Riders;
    if (line.FUP == policy.FUP) line.ShiftedDue = policy.ShiftedDue;
    plans::UseValuedPremium(*policy.plan, line);
    if (policy.plan->traits.unitLinked) LoadFund(line, policy.PolicyPropInternalNo);
    return line;
}

void ShowBonus(Row page)
{
    const lines::PlanLine line = ValuedLine(page);
    page["VestedBonus"] = HasAll(page, OfValue()) ? plans::CalcBonusOrAdditions(*line.Plan(), line) : Money();
}

void ShowSurrender(Row page)
{
    const lines::PlanLine line = ValuedLine(page);
    page["SurrenderValue"] = HasAll(page, OfValue()) ? line.Plan()->CalcSurrenderValue(line) : Money();
    page["LoanAvailable"] = HasAll(page, ofLoan) ? line.Plan()->CalcLoanAmount(line) : Money();
}

void ShowWorking(Row page, Screens&)
{
    if (!HasAll(page, OfValue())) return;
    const lines::PlanLine line = ValuedLine(page);
    plans::Working working;
    line.Plan()->CalcSurrenderValue(line, working);
    ask->Show("Surrender Value Calculation", working.Lines());
}

// The plan's checks want a premium, which these pages don't ask for. That of a unit-linked plan is known only from a stored policy.
void CheckInputs(Row page)
{
    Require(page, OfValue());
    lines::PlanLine line = LineOf(page);
    const plans::TDMPlan& plan = *line.Plan();
    line.Premium = plan.traits.unitLinked ? TdmPolicy(page.Int("PolicyPropInternalNo")).Premium : plan.CalcPremiumWithWorking(line);
    ValidateWithPlan(line);
}

void CheckSurrenderInputs(Row page)
{
    Require(page, OfValue());
    const lines::PlanLine line = ValuedLine(page);
    Refuse(line.Plan()->traits.unitLinked && line.Units * line.NAV <= 0,
           "To value a unit linked plan, choose a stored policy that has units and whose fund has a NAV", "PolicyPropInternalNo");
    CheckInputs(page);
}

Entity ValuePage(const QString& name, const QString& caption, const Fields& results, void (*show)(Row), void (*calculate)(Row))
{
    const If joint{PlanHas([](const plans::TDMPlan& plan) { return plan.Row().JointLife; }).holds, true};
    Fields fields{PolicyField(),
                  {"Date Of Comm :", "CommencementDate", NoDate()},
                  {"Holder Birth Date :", "BirthDate", NoDate()},
                  {"Age :", "Age", NoNumber()},
                  PlanField(),
                  Choice("Term :", "Term", NoNumber()),
                  Choice("PPTerm :", "PremiumPayiTerm", NoNumber()),
                  Choice("Mode :", "Mode", {}),
                  {"Joint Holder Birth Date :", "JointBirthDate", NoDate(), joint},
                  {"Age :", "JointAge", NoNumber(), joint},
                  {"Sum Assured :", "SumAssured", NoAmount(), Format{"#,0"}},
                  {"FUP :", "FUP", NoDate()},
                  {"Calculation Dt :", "CalculationDate", NoDate()},
                  {"", ""}};
    for (const Fields& more : {results, UnseenFields()}) fields.insert(fields.end(), more.begin(), more.end());
    return {.name = name,
            .caption = caption,
            .newRow =
                [](Row page) {
                    for (const char* date : {"CommencementDate", "FUP", "CalculationDate"}) page[date] = Today();
                },
            .rules = {AgeRule("BirthDate", "Age", "CommencementDate"), AgeRule("JointBirthDate", "JointAge", "CommencementDate"), TermsRule(),
                      AnyChange(show)},
            .save = calculate,
            .pages = {{"General", fields}}};
}
}

Page BonusPage()
{
    return {"&Vested Bonus", ValuePage("tsVestedBonus", "Vested Bonus", {Result("Vested Bonus :", "VestedBonus")}, ShowBonus, CheckInputs),
            LoadPolicy};
}

Page SurrenderPage()
{
    const Fields results{{"Surrender Value :", "SurrenderValue", ReadOnly, NoAmount(), Link, Press{ShowWorking}},
                         Result("Loan Available :", "LoanAvailable")};
    return {"&Surrender Val./Loan Avail.",
            ValuePage("tsSurrenderValue", "Surrender Value / Loan Available", results, ShowSurrender, CheckSurrenderInputs), LoadPolicy};
}

}
