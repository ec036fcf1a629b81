/*
 * Builds pieces of SQL that tell which premiums were paid, when and by whom. Premiums reach the
 * result in two ways: as dues that a deposit settled, dated by PaymentDay, and as first premiums
 * deposited with a proposal, from PremiumsWithProposals. Payments and PaidPremiums unite both, so
 * the conditions must keep a premium from appearing in each. The texts refer to tables by the
 * names that the caller passes or, in WasDeducted, also by p.
 */
#include "core/PaidPremiums.h"
#include "core/PolicyPeriods.h"

QString PaymentDay(const QString& due)
{
    // A due of 1 May entered on 20 June counts as paid on 1 May, or on 11 May if it was known to
    // be unpaid on 10 May. UnpaidOn equal to the day of entry must be caught first, or the next
    // branch would give the day after the entry.
    return QString(R"((
        select case when deposit.PaidWhenDue = 0 or %1.DueDate >= entered.Date or %1.UnpaidOn = entered.Date then entered.Date
            when %1.UnpaidOn between %1.DueDate and entered.Date then AddDays(%1.UnpaidOn, 1) else %1.DueDate end
        from PremiumDeposit as deposit join InsuranceTransaction as entered on entered.TransactionInternalNo = deposit.PremiumDepositInternalNo
        where deposit.PremiumDepositInternalNo = %1.PremiumDepositInternalNo
            and deposit.PremiumDepositDetailInternalNo = %1.PremiumDepositDetailInternalNo))")
        .arg(due);
}

QString WasDeducted(const QString& due)
{
    // The latest period begun by the due date decides. Period 1 serves whatever its FromDate, and
    // a policy without periods falls back on its own mode.
    return QString("coalesce((select held.Mode from PolicyPeriod as held where held.PolicyPropInternalNo = %1.PolicyPropInternalNo and "
                   "(held.PeriodNo = 1 or held.FromDate <= %1.DueDate) order by held.PeriodNo desc limit 1), p.Mode) = 'S'")
        .arg(due);
}

// A single premium, which falls due with the commencement, has no deposit either.
QString IsWaived(const QString& due)
{
    return QString("(%1.AdjustAmount > 0 and coalesce(%1.PremiumDepositInternalNo, 0) = 0 and %1.DueDate > "
                   "(select begun.Date from InsuranceTransaction as begun where begun.TransactionInternalNo = %1.PolicyPropInternalNo))")
        .arg(due);
}

// Of policies confirmed from a proposal the first premium, in the form of PaidPremiums. It was deposited with the proposal and has no due of its own,
// or one without a deposit. It is the premium for which the policy was issued: at another commencement the life may be a year older than proposed.
// Of the two proposals of a joint policy one counts.
static QString PremiumsWithProposals()
{
    // The last condition leaves the proposal out where a due at the commencement has a deposit or
    // isn't wholly adjusted, since that due speaks for the first premium itself.
    return R"((
        select o.PolicyPropInternalNo, began.Date as DueDate, )" +
           AsSold("Premium") + R"( as PremiumAmount, o.DepositDate as PaidOn
        from Proposal o
        join PolicyProposal p on p.PolicyPropInternalNo = o.PolicyPropInternalNo
        join InsuranceTransaction began on began.TransactionInternalNo = o.PolicyPropInternalNo
        where o.DepositDate is not null and not exists (select 1 from Proposal e where e.PolicyPropInternalNo = o.PolicyPropInternalNo
            and e.DepositDate is not null and e.ProposalInternalNo < o.ProposalInternalNo) and not exists (select 1 from PremiumDue u where u.PolicyPropInternalNo = o.PolicyPropInternalNo
            and u.DueDate = began.Date and (u.PremiumDepositInternalNo is not null or u.AdjustAmount < u.PremiumAmount))
    ))";
}

QString Payments()
{
    // A deposit with PaidWhenDue gives only its OtherAmount in the first part; its premiums follow
    // in the second, one row for each due with a day of its own. Otherwise they would count twice.
    return R"((
        select x.PolicyPropInternalNo, case when x.PaidWhenDue = 1 then 0 else x.PremiumAmount end as PremiumAmount, x.OtherAmount, t.Date as PaidOn
        from PremiumDeposit x
        join InsuranceTransaction t on t.TransactionInternalNo = x.PremiumDepositInternalNo
        where x.BounceDate is null and (x.PaidWhenDue = 0 or x.OtherAmount <> 0)
        union all
        select u.PolicyPropInternalNo, u.PremiumAmount, 0, )" +
           PaymentDay("u") + R"(
        from PremiumDeposit x
        join PremiumDue u on u.PremiumDepositInternalNo = x.PremiumDepositInternalNo
            and u.PremiumDepositDetailInternalNo = x.PremiumDepositDetailInternalNo
        where x.PaidWhenDue = 1
        union all
        select PolicyPropInternalNo, PremiumAmount, 0, PaidOn from )" +
           PremiumsWithProposals() + " as first)";
}

QString PaidPremiums(bool withDay)
{
    // The union goes by position, so these four columns must keep the order of those in
    // PremiumsWithProposals; null holds the place of PaidOn.
    return R"((
        select u.PolicyPropInternalNo, u.DueDate, u.PremiumAmount, )" +
           (withDay ? PaymentDay("u") : "null") + R"( as PaidOn
        from PremiumDue u where u.PremiumDepositInternalNo is not null
        union all
        select * from )" +
           PremiumsWithProposals() + " as first)";
}

QString WasPaidBeforeEntry(const QString& policy, const QString& commencement, const QString& day)
{
    // Looks for the first due that has a deposit or isn't wholly adjusted; the day must lie before
    // it. Without such a due the comparison is null, which coalesce makes true. A deposit with a
    // proposal matters only for a day up to the commencement.
    return QString(R"(coalesce((select u.DueDate from PremiumDue as u where u.PolicyPropInternalNo = %1
            and (u.PremiumDepositInternalNo is not null or u.AdjustAmount < u.PremiumAmount) order by u.DueDate limit 1) > %3, true)
        and (%3 > %2 or not exists (select 1 from Proposal as o where o.PolicyPropInternalNo = %1 and o.DepositDate is not null)))")
        .arg(policy, commencement, day);
}
