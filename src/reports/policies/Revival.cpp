#include "reports/policies/Revival.h"
#include "core/Modes.h"
#include "ledger/SurvivalBenefits.h"
#include "plans/MaturityAge.h"
#include "plans/units/StoppedFund.h"
#include "platform/data/Dates.h"

namespace reports {
namespace {

// The premiums that a client owes by that day. Those of a policy that was typed in are equal and without tax.
plans::UnpaidPolicy UnpaidBy(QDate day, const FormPolicy& form)
{
    const plans::BenefitArgs& args = form.worth.args;
    plans::UnpaidPolicy policy{args};
    if (const int key = form.stored.Int("PolicyPropInternalNo"))
        policy = plans::ReadUnpaidPolicies({key}, day).value(key);
    else
        policy.Dues = plans::EqualDues(args, GetDueInstalmentCount(args.Mode, args.FUP, std::min(day, LastDue(args))));
    policy.AsOnDate = args.AsOnDate;
    return policy;
}

// What a revival adds to the survival benefits so far: those that fell due while the policy was in force were paid without it, as were those that a
// claim has settled.
Money BenefitsOnceRevived(const FormPolicy& policy)
{
    Worth revived = policy.worth, unpaid = policy.worth;
    const QDate revivedOn = revived.args.AsOnDate;
    const int key = policy.stored.Int("PolicyPropInternalNo");
    const auto benefits = ledger::ReadSurvivalBenefits(Db(), {key}).value(key);
    revived.args.FUP = NextDue(revived.args, revivedOn);
    Money sum;
    for (const int month : revived.plan->FillSurvivalBenefitMonths(revived.args)) {
        const QDate due = revived.args.DOC.addMonths(month);
        revived.args.AsOnDate = unpaid.args.AsOnDate = due;
        if (due <= revivedOn && !ledger::IsClaimed(benefits, due)) sum += revived.Payout().value_or(0) - unpaid.Payout().value_or(0);
    }
    return sum;
}

// The loan counts on all premiums up to the revival.
Figure LoanOnceRevived(Worth worth)
{
    worth.args.FUP = NextDue(worth.args, worth.args.AsOnDate);
    return worth.Loan();
}

}

QDate GetNewCommencementDate(QDate commencement, int monthsPaid, QDate revivalDate)
{
    const QDate moved = revivalDate.addMonths(-monthsPaid);
    const int months = WholeMonths(commencement, moved);
    return months > 24 || (months == 24 && moved.day() >= commencement.day()) ? commencement.addYears(2).addDays(-1) : moved;
}

Revival::Revival(FormPolicy& policy)
{
    Worth& worth = policy.worth;
    const plans::BenefitArgs& args = worth.args;
    const QDate date = args.AsOnDate;
    const auto object = [this](Scheme scheme, bool when, const QString& why) {
        if (when) objections[scheme] << why;
    };
    premiumsPaid = CountPremiums(args, args.FUP);
    monthsLapsed = GetMonthsBetween(true, args.FUP, date);
    surrenderValue = worth.SurrenderValue();
    const QDate upTo = std::max(args.FUP, date);
    const plans::UnpaidPolicy unpaid = UnpaidBy(upTo, policy);
    if (!unpaid.IsOver(date)) owed = plans::GetArrears(unpaid, upTo);
    validUpto = owed.ValidUpto.isValid() ? owed.ValidUpto : plans::GetLateFeeValidity(args.FUP, date);
    interestRate = worth.plan->GetRevivalInterestRate(args.DOC);

    const int monthsPaid = args.Mode == "P" ? 0 : MonthsPaid(args, args.FUP);
    newCommencement = GetNewCommencementDate(args.DOC, monthsPaid, date);
    newFup = newCommencement.addMonths(monthsPaid);
    newAge = worth.plan->GetAge(args.HolderBirthDate, newCommencement);
    // Both prices are the tariff's. The policy's own premium may hold an extra, or come from an older tariff. A pension begins as much later as the
    // policy, while a cover up to an age has a shorter term, and perhaps as many premiums less.
    const auto priceFrom = [&](QDate commencement) {
        if (!args.HolderBirthDate.isValid()) return Money();
        const int age = worth.plan->GetAge(args.HolderBirthDate, commencement), older = age - worth.plan->GetAge(args.HolderBirthDate, args.DOC);
        const bool isFixed = worth.plan->GetTermList(age, commencement).size() == 1;    // else the client has chosen the term
        for (const int fewer : {0, older}) {
            plans::TPolicyDetail begun = args;
            begun.PremiumPayingTerm -= fewer;
            begun.Term = worth.plan->FindBackdatedTermAndPPT(begun, commencement);
            begun.DOC = commencement;
            plans::FindMaturityAge(begun);
            if (begun.Term == args.Term || (begun.Term && isFixed)) return worth.plan->CalcPremiumWithWorking(begun);
        }
        return Money();
    };
    const Money oldPrice = priceFrom(args.DOC), newPrice = priceFrom(newCommencement);
    const bool isPriced = oldPrice > 0 && newPrice > 0;
    difference = isPriced ? newPrice - oldPrice : Money();
    newPremium = policy.Premium() + difference;
    object(Special, monthsLapsed < 6 || monthsLapsed > 36 || (monthsLapsed == 36 && date.day() < args.FUP.day()),
           "The Revival Date does not fall between 6 months and 3 years from FUP");
    object(Special, !surrenderValue || *surrenderValue > 0, "Surrender Value is already acquired by the policy");
    const bool hasAge = args.HolderBirthDate.isValid();
    object(Special, objections[Special].isEmpty() && !isPriced,
           hasAge ? "The tariff has no premium rate for the new age" : "Please enter the birth date");
    object(Special, difference < 0, "The premium would be lower than before");

    const Figure loan = LoanOnceRevived(worth);
    totalLoan = loan.value_or(0);
    previousLoan = policy.LoanTaken();
    object(WithLoan, totalLoan == 0,
           loan            ? "Loan is not available for this policy"
           : loan.needsAge ? "Please enter the birth date"
                           : "The tariff lacks the rates for a loan on this plan");

    survivalBenefit = BenefitsOnceRevived(policy);
    object(WithSurvivalBenefit, survivalBenefit == 0, "No Survival Amount Pending");

    lumpSum = Money::MulDiv(policy.Premium(), 6, GetModeMonths(args.Mode));
    object(ByInstalment, policy.stored && WholeYears(args.FUP, date) < 1, "The Lapsed duration of this policy is less than 1 year");
    // Three of the other schemes ask for the ordinary amount, and the special one is over by then.
    if (!owed.Count)
        objections.fill({unpaid.CountUpTo(upTo) ? "The tariff has no interest for so long a delay" : "No premium of this policy is unpaid"});
    const QDate fundEnd = plans::GetFundEnd(*worth.plan, args);
    if (worth.HasMatured() || (fundEnd.isValid() && fundEnd <= date)) objections.fill({"This Policy is Matured"});
}

}
