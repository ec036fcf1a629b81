#include "worth/PaidToHeirs.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "plans/RateWatch.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/units/FundPrice.h"
#include "platform/system/Today.h"
#include "worth/PolicyOverTime.h"

using namespace plans;

namespace {
QDate DeathClaimedOn(Row policy)
{
    if (policy.Text("PolicyStatus") != "C") return {};
    return Db().Date("select min(h.Date) from Maturity as c join InsuranceTransaction as h on h.TransactionInternalNo = c.MaturityInternalNo "
                     "where c.PolicyPropInternalNo = :policy and c.MaturityType in " +
                         deathClaims + " and " + ClosesPolicy("c"),
                     {{"policy", policy.Value("PolicyPropInternalNo")}});
}

// Of a couple. What their policy had left was paid with the second claim.
bool HaveBothDied(Row policy)
{
    return Db().Int(
               "select count(distinct coalesce(DiedInternalNo, :holder)) from Maturity where PolicyPropInternalNo = :policy and MaturityType in " +
                   deathClaims,
               {{"policy", policy.Value("PolicyPropInternalNo")}, {"holder", policy.Value("HolderInternalNo")}}) > 1;
}

struct Spouse {
    int member = 0;
    QDate born;
};

// The one whom the holder's death has widowed. None if nobody is known, or if that one has died, too.
Spouse WidowedBy(int holder)
{
    RecordSet widowed(Db(), "select m.MemberInternalNo, " + BirthDateForAges("m") +
                                " as BirthDate from Member as m where m.WidowOf = :holder and m.DiedOn is null");
    widowed.Open({{"holder", holder}});
    const Row spouse = widowed.Current();
    return spouse ? Spouse{spouse.Int("MemberInternalNo"), spouse.Date("BirthDate")} : Spouse();
}

// Some pensions go on for the spouse. As those of a holder who lives, they are told up to the age of 100.
std::vector<Flow> PaidToSpouse(const TDMPlan& plan, const BenefitArgs& args)
{
    std::vector<Flow> instalments;
    const Money share = plan.IsAnnuity() ? ShareOfSpouse(args.AnnuityOptionInternalNo) : Money();
    const int months = GetModeMonths(args.AnnuityMode);
    const QDate vesting = plan.GetVestingDate(args);
    if (share == 0 || !months || args.AsOnDate < vesting || VestsInCash(plan, args)) return instalments;
    const QDate born = WidowedBy(args.HolderInternalNo).born;
    BenefitArgs then = args;
    for (int n = 1; born.isValid() && (then.AsOnDate = vesting.addMonths(n * months)) < born.addYears(100); ++n)
        if (then.AsOnDate > args.AsOnDate) instalments.push_back({then.AsOnDate, RoundAmount(Percent(InstalmentDue(plan, then), share))});
    if (born.isValid() && PaysPriceOfCouple(plan, args.AnnuityOptionInternalNo))
        instalments.push_back({born.addYears(100), plan.CalcDeathClaimValue(args)});
    return instalments;
}
}

// The claim may bear the day of its cheque. The premiums that fell due in the half year before it went unpaid because of the death. That the insurer
// has paid the claim tells so; of a policy that is left to claim nothing does, and it may have lapsed in that time.
QDate DayOfDeath(Row policy)
{
    if (const QDate left = policy.Date("EndedOn"); left.isValid()) return left;
    const QDate claimed = DeathClaimedOn(policy), unpaid = policy.Date("FUP");
    return unpaid.isValid() && unpaid < claimed && claimed <= unpaid.addMonths(6) ? unpaid : claimed;
}

std::vector<HeirsPayment> PaidToHeirs(Row policy)
{
    const TDMPlan* plan = FindPlan(policy.Int("PlanInternalNo"));
    if (!plan || !(plan->IsAnnuity() || MaturesAfterClaim(plan->traits))) return {};
    const QDate claimed = DeathClaimedOn(policy), died = DayOfDeath(policy);
    if (!claimed.isValid() || HaveBothDied(policy)) return {};
    Worth then = Worth::Of(policy, died);
    ExpectLoyalty(policy, then.args);
    if (WasPaidInCash(policy, then.args)) return {};
    const RateWatch rates;
    std::vector<Flow> flows = PaidAfterClaim(*plan, then.args);
    if (flows.empty()) flows = PaidToSpouse(*plan, then.args);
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
    const bool isOnPaper = plan->IsAnnuity() && then.args.Annuity > 0;    // It doesn't rest on the fund that has bought it.
    const bool isUnknown = rates.lacks || (!isOnPaper && (then.fund.lacksCharges || (then.args.Units > 0 && then.args.NAV == 0)));
    std::vector<HeirsPayment> payments;
    for (const Flow& flow : flows) {
        if (flow.Date <= claimed) continue;
        const bool restsOnRates = plan->IsAnnuity() || &flow == &flows.back();    // An income is a share of the sum assured.
        Figure amount = restsOnRates && isUnknown ? Figure() : Figure(flow.Amount);
        amount.isTooLow = restsOnRates && rates.lacksAddition;
        amount.isEstimate = restsOnRates && !isOnPaper && then.fund.isEstimated && amount;
        const bool isPrice = &flow == &flows.back() && plan->IsAnnuity() && PaysPriceOfCouple(*plan, then.args.AnnuityOptionInternalNo);
        if (amount.value_or(1) > 0) payments.push_back({flow.Date, amount, isPrice});
    }
    return payments;
}

Figure PaidOn(Row policy, QDate date)
{
    if (policy.Text("PolicyStatus") != "C" || date <= DeathClaimedOn(policy)) return PolicyOverTime(policy).On(date).Payout();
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

int PensionGoesOnFor(int policy)
{
    const std::shared_ptr<RecordSet> stored = ReadForWorth(policy);
    const Row row = stored->Current();
    const TDMPlan* plan = row ? FindPlan(row.Int("PlanInternalNo")) : nullptr;
    if (!plan || !plan->IsAnnuity() || ShareOfSpouse(row.Int("AnnuityOptionInternalNo")) == 0 || PaidToHeirs(row).empty()) return 0;
    return WidowedBy(row.Int("HolderInternalNo")).member;
}
