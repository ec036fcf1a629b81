#include "worth/PaidToHeirs.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/units/FundPrice.h"
#include "platform/system/Today.h"
#include "worth/PolicyOverTime.h"

using namespace plans;

namespace {
// What the policy of a couple has left is paid with the second claim. That both have died doesn't tell whether this was paid.
bool WasClaimedForBoth(Row policy)
{
    return Db().Int(
               "select count(distinct coalesce(DiedInternalNo, :holder)) from Maturity where PolicyPropInternalNo = :policy and MaturityType in " +
                   deathClaims,
               {{"policy", policy.Value("PolicyPropInternalNo")}, {"holder", policy.Value("HolderInternalNo")}}) > 1;
}

struct Spouse {
    int member = 0;
    QDate born, died;
};

// The one whom the holder's death has widowed, if anybody is known.
Spouse WidowedBy(int holder)
{
    RecordSet widowed(Db(), "select m.MemberInternalNo, m.DiedOn, " + BirthDateForAges("m") +
                                " as BirthDate from Member as m join Member as late on late.MemberInternalNo = m.WidowOf "
                                "where m.WidowOf = :holder and (m.DiedOn is null or m.DiedOn > late.DiedOn)");
    widowed.Open({{"holder", holder}});
    const Row spouse = widowed.Current();
    return spouse ? Spouse{spouse.Int("MemberInternalNo"), spouse.Date("BirthDate"), spouse.Date("DiedOn")} : Spouse();
}

// Some pensions go on for the spouse. As those of a holder who lives, they are told up to the age of 100.
std::vector<Flow> PaidToSpouse(const TDMPlan& plan, const BenefitArgs& args, const Spouse& spouse)
{
    std::vector<Flow> instalments;
    const Money share = plan.IsAnnuity() ? ShareOfSpouse(args.AnnuityOptionInternalNo) : Money();
    const int months = GetModeMonths(args.AnnuityMode);
    const QDate vesting = plan.GetVestingDate(args), end = spouse.died.isValid() ? spouse.died : spouse.born.addYears(100);
    if (share == 0 || !months || !end.isValid() || args.AsOnDate < vesting || VestsInCash(plan, args)) return instalments;
    BenefitArgs then = args;
    for (int n = 1; (then.AsOnDate = vesting.addMonths(n * months)) < end; ++n)
        if (then.AsOnDate > args.AsOnDate) instalments.push_back({then.AsOnDate, RoundAmount(Percent(InstalmentDue(plan, then), share))});
    if (PaysPriceOfCouple(plan, args.AnnuityOptionInternalNo)) instalments.push_back({end, plan.CalcDeathClaimValue(args)});
    return instalments;
}

// By the policy as it stood when its holder died.
std::vector<Flow> PaidLater(const Worth& then, const Spouse& spouse)
{
    const std::vector<Flow> flows = PaidAfterClaim(*then.plan, then.args);
    return flows.empty() ? PaidToSpouse(*then.plan, then.args, spouse) : flows;
}
}

QDate ClosedByDeathOn(Row policy)
{
    if (policy.Text("PolicyStatus") != "C") return {};
    const TDMPlan* plan = FindPlan(policy.Int("PlanInternalNo"));
    const QDate holder = policy.Date("HolderDied"), second = plan && plan->Row().JointLife ? policy.Date("JointDied") : QDate();
    return holder.isValid() && second.isValid() ? std::min(holder, second) : std::max(holder, second);
}

// The claim may bear the day of its cheque. The premiums that fell due in the half year before it went unpaid because of the death. That the insurer
// has paid the claim tells so; of a policy that is left to claim nothing does, and it may have lapsed in that time.
QDate DayOfDeath(Row policy)
{
    if (const QDate left = policy.Date("EndedOn"); left.isValid()) return left;
    const QDate claimed = ClosedByDeathOn(policy), unpaid = policy.Date("FUP");
    return unpaid.isValid() && unpaid < claimed && claimed <= unpaid.addMonths(6) ? unpaid : claimed;
}

std::vector<HeirsPayment> PaidToHeirs(Row policy)
{
    const TDMPlan* plan = FindPlan(policy.Int("PlanInternalNo"));
    if (!plan || !(plan->IsAnnuity() || MaturesAfterClaim(plan->traits))) return {};
    const QDate claimed = ClosedByDeathOn(policy), died = DayOfDeath(policy);
    if (!claimed.isValid() || WasClaimedForBoth(policy)) return {};
    Worth then = Worth::Of(policy, died);
    ExpectLoyalty(policy, then.args);
    if (WasPaidInCash(policy, then.args)) return {};
    const Spouse spouse = plan->IsAnnuity() ? WidowedBy(then.args.HolderInternalNo) : Spouse();
    std::vector<Flow> flows = PaidLater(then, spouse);
    if (flows.empty()) return {};
    if (plan->traits.unit.premiumsToCome && flows[0].Amount > 0) {    // The fund grows until it is paid, as it has up to now.
        const auto on = [&](QDate day) {
            BenefitArgs fund = then.args;
            fund.AsOnDate = day;
            return fund;
        };
        const Money yearly = ExpectedReturn(*plan, on(Today()), policy.Amount("AnnualReturn"), policy.Amount("FirstNAV"));
        const Money atDeath = FundPrice(*plan, on(died), yearly), atEnd = FundPrice(*plan, on(flows[0].Date), yearly);
        flows[0].Amount = RoundAmount(Money::MulDiv(flows[0].Amount, atEnd, atDeath));
    }
    // They come of one calculation, so each is as sure as their sum. Only an income is a share of the sum assured, whatever the maturity comes to.
    const Figure sum = then.Ask([&](const Worth& worth) {
        Money all;
        for (const Flow& flow : PaidLater(worth, spouse)) all += flow.Amount;
        return all;
    });
    std::vector<HeirsPayment> payments;
    for (const Flow& flow : flows) {
        if (flow.Date <= claimed) continue;
        const bool isLast = &flow == &flows.back();
        Figure amount = plan->IsAnnuity() || isLast ? sum : Figure(Money());
        if (amount) *amount = flow.Amount;
        const bool isPrice = isLast && plan->IsAnnuity() && PaysPriceOfCouple(*plan, then.args.AnnuityOptionInternalNo);
        if (amount.value_or(1) > 0) payments.push_back({flow.Date, amount, isPrice});
    }
    return payments;
}

Figure PaidOn(Row policy, QDate date)
{
    if (policy.Text("PolicyStatus") != "C" || date <= ClosedByDeathOn(policy)) return PolicyOverTime(policy).On(date).Payout();
    for (const HeirsPayment& payment : PaidToHeirs(policy))
        if (payment.date == date) return payment.amount;
    return Money();
}

std::vector<HeirsPayment> PaidToHeirs(int policy)
{
    const std::shared_ptr<RecordSet> stored = ReadForWorth(policy);
    return stored->Count() ? PaidToHeirs(stored->At(0)) : std::vector<HeirsPayment>();
}

Figure PaidOn(int policy, QDate date)
{
    const std::shared_ptr<RecordSet> stored = ReadForWorth(policy);
    return stored->Count() ? PaidOn(stored->At(0), date) : Figure(Money());
}

Figure Cheque(Figure paid, const ledger::LoanDebt& owed)
{
    if (paid) *paid = RoundAmount(*paid - owed.loan - owed.interest);
    return paid;
}

int PensionGoesOnFor(int policy)
{
    const std::shared_ptr<RecordSet> stored = ReadForWorth(policy);
    const Row row = stored->Current();
    const TDMPlan* plan = row ? FindPlan(row.Int("PlanInternalNo")) : nullptr;
    if (!plan || !plan->IsAnnuity() || ShareOfSpouse(row.Int("AnnuityOptionInternalNo")) == 0 || PaidToHeirs(row).empty()) return 0;
    return WidowedBy(row.Int("HolderInternalNo")).member;
}
