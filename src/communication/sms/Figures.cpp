#include "communication/sms/Figures.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "reports/common/Worth.h"

namespace sms {
namespace {

// The premiums from the first unpaid one to a date; that one counts before it is due, too.
int CountPending(const QString& mode, QDate firstUnpaid, QDate upTo)
{
    if (mode == "P") return firstUnpaid.isValid();
    return GetDueInstalmentCount(mode, firstUnpaid, std::max(upTo, firstUnpaid));
}

struct LateFee {
    Money fee, tax;
};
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
}

void AddLoanLateFee(NamedValues& loan, QDate firstUnpaid)
{
    const Money pending = loan.Amount("InterestAmount");
    Money principal, lateFee;
    if (const plans::TDMPlan* plan = plans::FindPlan(loan.Int("PlanInternalNo"))) {
        principal = loan.Amount("PrincipalAmount");
        const auto since = [&](QDate from) {
            return plan->CalcLoanInterest(loan.Date("DOC"), loan.Date("LoanDate"), from, loan.Date("DueDate"), principal);
        };
        lateFee = std::max(Money(), RoundAmount(since(firstUnpaid) - since(firstUnpaid.addMonths(6 * loan.Int("NoOfInterestPending"))) - pending));
    }
    loan.SetAmount("PrincipalAmount", principal);
    loan.SetAmount("LateFee", lateFee);
    loan.SetAmount("NetDueAmount", pending + lateFee + principal);
}

void AddPremiumFigures(NamedValues& row)
{
    const auto lacks = [&](const char* column) { return row.Knows(column) && row.Value(column).isNull(); };
    const QDate due = row.Date("DueDate"), firstUnpaid = row.Date("FUP"), paidOn = std::max(due, Today());
    if (lacks("ECSDate") && row.Text("Mode") == "E" && due.isValid()) row.Set("ECSDate", RoundToReminderDay(due));
    if (!row.KnowsAll({"PlanInternalNo", "DOC", "FUP", "PremiumPayiTerm", "DueDate", "ActualPremium", "Mode"})) return;
    const Money premium = row.Amount("ActualPremium");
    const int pending = CountPending(row.Text("Mode"), firstUnpaid, due);
    if (lacks("PremiumWithTax")) {
        const plans::TDMPlan* plan = plans::FindPlan(row.Int("PlanInternalNo"));
        const int year = CompletedYears(row.Date("DOC"), due) + 1;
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
    if (!terms.next()) return;
    row.Set("PlanInternalNo", terms.value(0));
    row.Set("DOC", Normal(Type::Date, terms.value(1)));
    row.Set("LoanDate", GetLoanDateOnDate(policy, due));
    row.SetAmount("PrincipalAmount", GetLoanAmountOnDate(policy, due));
    row.SetAmount("InterestAmount", pending.Amount);
    row.Set("NoOfInterestPending", pending.Count);
    row.Set("FULI", pending.FULI);
    AddLoanLateFee(row, pending.FULI);
}

void AddMaturityAmount(NamedValues& row)
{
    if (row.KnowsAll({"PolicyPropInternalNo", "MaturityDate", "MaturityAmount"}))
        row.SetAmount("MaturityAmount", reports::PayoutOf(row.Int("PolicyPropInternalNo"), row.Date("MaturityDate")).value_or(0));
}

}
