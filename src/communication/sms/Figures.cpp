#include "communication/sms/Figures.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace sms {

LateFee LateFeeOf(const NamedValues& row, Money premium, int instalments, QDate paidOn)
{
    const plans::TDMPlan* plan = plans::FindPlan(row.Int("PlanInternalNo"));
    if (!plan) return {};
    plans::TPolicyDetail policy;
    policy.DOC = row.Date("DOC");
    policy.FUP = row.Date("FUP");
    policy.AsOnDate = paidOn;
    policy.Mode = row.Text("Mode");
    policy.PremiumPayingTerm = row.Int("PremiumPayiTerm");
    policy.Premium = premium;
    return {plan->CalcRevivalLateFee(policy, instalments), plan->CalcLateFeeWithTax(policy, instalments)};
}

void AddPremiumFigures(NamedValues& row)
{
    const auto lacks = [&](const char* column) { return row.Knows(column) && row.Value(column).isNull(); };
    const QDate due = row.Date("DueDate"), firstUnpaid = row.Date("FUP"), paidOn = std::max(due, Today());
    if (lacks("ECSDate") && row.Text("Mode") == "E" && due.isValid()) row.Set("ECSDate", RoundToReminderDay(due));
    if (!row.KnowsAll({"PlanInternalNo", "DOC", "FUP", "PremiumPayiTerm", "DueDate", "ActualPremium", "Mode"})) return;
    const Money premium = row.Amount("ActualPremium");
    const int pending = GetDueInstalmentCount(row.Text("Mode"), firstUnpaid, std::max(due, firstUnpaid));
    if (lacks("PremiumWithTax")) {
        const plans::TDMPlan* plan = plans::FindPlan(row.Int("PlanInternalNo"));
        const int year = WholeYearsApart(due, row.Date("DOC")) + 1;
        const Money tax = plan ? RoundAmount(Percent(premium, plan->GetPlanTaxPercent(year, row.Int("PremiumPayiTerm"), paidOn))) : Money();
        row.SetAmount("PremiumWithTax", premium + tax);
        row.SetAmount("PremiumGST", tax * pending);
    }
    if (lacks("LateFee")) {
        const LateFee late = LateFeeOf(row, premium, pending, paidOn);
        row.SetAmount("LateFee", late.fee);
        row.SetAmount("LateFeeGST", late.tax);
        row.Set("NoOfPremiumPending", pending);
    }
    if (!lacks("NetPremium") || !row.KnowsAll({"NoOfPremiumPending", "PremiumWithTax", "LateFee"})) return;
    const Money count = row.Amount("NoOfPremiumPending");
    row.SetAmount("TotalPremiumWithoutTax", count * premium);
    row.SetAmount("TotalGST", RoundAmount(row.Amount("PremiumGST") + row.Amount("LateFeeGST")));
    row.SetAmount("NetPremium", count * row.Amount("PremiumWithTax") + row.Amount("LateFee") + row.Amount("LateFeeGST"));
}

void AddLoanFigures(NamedValues& row)
{
    if (!row.KnowsAll({"PolicyPropInternalNo", "DueDate", "NetDueAmount"})) return;
    const int policy = row.Int("PolicyPropInternalNo");
    const QDate due = row.Date("DueDate");
    const PendingInterest pending = GetPendingLoanInterest(policy, due);
    QSqlQuery terms = Db().Run("select PlanInternalNo, Date from PolicyProposal join InsuranceTransaction on TransactionInternalNo = "
                               "PolicyPropInternalNo where PolicyPropInternalNo = :policy",
                               {{"policy", policy}});
    Money principal, lateFee;
    if (const plans::TDMPlan* plan = terms.next() ? plans::FindPlan(terms.value(0).toInt()) : nullptr) {
        principal = GetLoanAmountOnDate(policy, due);
        const QDate doc = Normal(Type::Date, terms.value(1)).toDate(), taken = GetLoanDateOnDate(policy, due);
        const auto since = [&](QDate from) { return plan->CalcLoanInterest(doc, taken, from, due, principal); };
        lateFee = std::max(Money(), RoundAmount(since(pending.FULI) - since(pending.FULI.addMonths(6 * pending.Count)) - pending.Amount));
    }
    row.SetAmount("PrincipalAmount", principal);
    row.SetAmount("InterestAmount", pending.Amount);
    row.Set("NoOfInterestPending", pending.Count);
    row.Set("FULI", pending.FULI);
    row.SetAmount("LateFee", lateFee);
    row.SetAmount("NetDueAmount", pending.Amount + lateFee + principal);
}

void AddMaturityAmount(NamedValues& row)
{
    if (!row.KnowsAll({"Date", "PolicyPropInternalNo", "MaturityDate", "Term", "PremiumPayiTerm", "SumAssured", "AccidentAmount", "Mode",
                       "PlanInternalNo", "AnnuityOptionInternalNo", "CashOption", "MaturityAmount"}))
        return;
    plans::BenefitArgs args;
    args.PlanInternalNo = row.Int("PlanInternalNo");
    args.HolderInternalNo = row.Int("MemberInternalNo");
    args.DOC = row.Date("Date");
    args.AsOnDate = row.Date("MaturityDate");
    args.FUP = GetFirstUnpaidDueDate(row.Int("PolicyPropInternalNo"));
    args.Term = row.Int("Term");
    args.PremiumPayingTerm = row.Int("PremiumPayiTerm");
    args.Mode = row.Text("Mode");
    args.SumAssured = row.Amount("SumAssured");
    args.AccidentAmount = row.Amount("AccidentAmount");
    args.AnnuityOptionInternalNo = row.Int("AnnuityOptionInternalNo");
    args.CashOption = row.Value("CashOption").toBool();
    plans::LoadLives(args);
    const plans::TDMPlan* plan = plans::FindPlan(args.PlanInternalNo);
    row.SetAmount("MaturityAmount", plan ? plan->CalcMaturityValue(args) : Money());
}

}
