/*
 * Loads a stored policy with its riders, members and unpaid premiums into the form that the
 * pricing code works on, and answers questions about its maturity, arrears and price. Given a
 * deposit, the constructor shows the policy as it stood before that deposit, so that the deposit
 * can be worked out again. The dues are settled first, because the instalment, the first unpaid
 * date and the mode are taken from them.
 */
#include "clients/policies/TdmPolicy.h"
#include "clients/policies/Policy.h"
#include "core/NextPremium.h"
#include "ledger/Ledger.h"
#include "ledger/TermsHeld.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

TdmPolicy::TdmPolicy(int key, int exceptDeposit)
{
    const Values of{{"policy", key}};
    RecordSet policies(Db(), "select p.*, " + nextPremium + " as NextPremium, " + plans::HasReturn() +
                                 ", t.Date as DOC, c.IsServiceTaxApplicable from PolicyProposal p "
                                 "join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                                 "left join Client c on c.MemberInternalNo = p.HolderInternalNo where p.PolicyPropInternalNo = :policy"),
        riders(Db(), "select * from PolicyProposalRider where PolicyPropInternalNo = :policy"),
        members(Db(), "select * from PolicyProposalHolder where PolicyPropInternalNo = :policy");
    policies.Open(of);
    // An unknown key leaves the object without the policy's data, PolicyPropInternalNo included.
    if (!policies.Count()) return;
    riders.Open(of);
    members.Open(of);
    const Row p = policies.At(0);
    static_cast<TPolicyDetail&>(*this) = PolicyInput(p, p.Date("DOC"), riders, members);
    PolicyPropInternalNo = key;
    BranchInternalNo = p.Int("BranchInternalNo");
    PolicyNo = p.Text("PolicyNo");
    MaturesOn = p.Date("MaturesOn");
    ECS = p.Bit("ECS");
    EndedOn = p.Date("EndedOn");
    Status = p.Text("PolicyStatus");
    IsTaxed = p.Bit("IsServiceTaxApplicable");
    plan = PlanOf(p);

    // With exceptDeposit 40, a due paid in full through deposit 40 or 41 counts as unpaid again,
    // and one paid through 39 doesn't. Without a deposit, INT_MAX leaves just the dues not fully
    // adjusted.
    QSqlQuery dues = Db().Run("select DueDate, PremiumAmount from PremiumDue where PolicyPropInternalNo = :policy "
                              "and (PremiumAmount > AdjustAmount or PremiumDepositInternalNo >= :deposit) order by DueDate",
                              {{"policy", key}, {"deposit", exceptDeposit ? exceptDeposit : INT_MAX}});
    while (dues.next()) Dues.push_back({Normal(Type::Date, dues.value(0)).toDate(), Normal(Type::Money, dues.value(1)).value<Money>()});
    const ledger::TermsHeld held = exceptDeposit ? ledger::ReadTerms(Db(), {key}).value(key) : ledger::TermsHeld();
    // A conversion that was entered later has changed the premiums after those that the deposit pays, however many these are.
    if (held.HaveChanged()) Dues = ledger::UnpaidBefore(Db(), key, exceptDeposit);
    if (p.Bit("HasReturn")) plans::PriceAfterReturn(*this, key, exceptDeposit ? exceptDeposit : INT_MAX);
    // Has to follow the steps that may replace or reprice Dues. With none left, the date is the
    // end of the paying term: 10 January 2010 and 15 years give 10 January 2025.
    Instalment = Dues.empty() ? p.Amount("NextPremium") : Dues[0].Amount;
    FUP = Dues.empty() ? DOC.addYears(PremiumPayingTerm) : Dues[0].Date;
    // The mode may have changed with the premiums that the deposit has paid.
    if (exceptDeposit) Mode = held.On(FUP).mode;
    FindShiftedDue(*this, FUP);
}

QString TdmPolicy::GetCurrentStatus() const { return ledger::GetStatus(Db(), PolicyPropInternalNo, Today()); }

QDate TdmPolicy::GetMaturityDate() const
{
    if (MaturesOn.isValid()) return MaturesOn;
    // Without a term the policy runs until age 100: a holder aged 35 at commencement gives 65
    // years.
    const int age = plan ? plan->GetAge(HolderBirthDate, DOC) : GetAgeOnDate(false, HolderBirthDate, DOC);
    return DOC.addYears(Term > 0 ? Term : 100 - age);
}

int TdmPolicy::GetOwedInstalmentCount(QDate asOn) const
{
    if (IsOver(asOn)) return 0;
    // Nothing falls due after the policy has ended, even if asOn is later.
    return CountUpTo(EndedOn.isValid() ? std::min(asOn, EndedOn) : asOn);
}

plans::Arrears TdmPolicy::GetPrice(int count, QDate paidOn) const
{
    // The date is set on a copy, so pricing for another day leaves this policy as it is.
    plans::UnpaidPolicy then = *this;
    then.AsOnDate = paidOn;
    return plans::GetPrice(then, count);
}
