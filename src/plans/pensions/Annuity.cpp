/*
 * Works out what a pension premium buys and what the annuity then pays. A premium or a wanted
 * annuity becomes a purchase price, additions and bonus raise it until the vesting date, and a
 * tariff rate with an incentive for large sums turns the result into a yearly annuity, which is
 * split into instalments. CalcAnnuityWithWorking runs this whole path, while the methods for a
 * given date decide whether an instalment, the price or nothing is due. The traits choose between
 * variants of a step. An amount of 0 stands for no answer, and a rate lookup without a tariff row
 * also tells RateWatch.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "plans/RateWatch.h"
#include "plans/Rounds.h"
#include "plans/pensions/AnnuityPlan.h"
#include "platform/data/Database.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

int InstalmentsOf(const QString& annuityMode)    // in a year; no annuity is paid in other modes
{
    switch (ModeOf(annuityMode)) {
    case Y: return 1;
    case H: return 2;
    case Q: return 4;
    case M: return 12;
    default: return 0;
    }
}

// Some options rise by 3 % of the first annuity each year.
Money Grown(const TDMPlan& plan, const BenefitArgs& args, Money annuity)
{
    if (!Among(plan.traits.growing, args.AnnuityOptionInternalNo)) return annuity;
    // The years count from the first payment, one instalment period after vesting, and the rise is
    // simple, not compound: a yearly annuity of 1,000 is 1,060 two years after its first payment.
    return annuity + Percent(annuity, 3 * CompletedYears(plan.AddModeMonths(args.AnnuityMode, plan.GetVestingDate(args)), args.AsOnDate));
}
}

Money RisenTo(const TDMPlan& plan, const BenefitArgs& args, Money first)
{
    const Money now = Grown(plan, args, first);
    // An amount that hasn't risen is returned as it was typed, without rounding.
    return now == first ? first : RoundAmount(now);
}

Money InstalmentDue(const TDMPlan& plan, const BenefitArgs& args)
{
    // An annuity on record for a stored policy goes before the tariff. The tariff's result already
    // contains the yearly rise, so only the recorded or typed amount goes through RisenTo;
    // otherwise it would rise twice.
    const bool isOnPaper = args.StoredKey && args.Annuity > 0;
    const Money byTariff = isOnPaper ? Money() : plan.CalcAnnuityWithWorking(args);
    return byTariff > 0 ? byTariff : RisenTo(plan, args, args.Annuity);    // Without a rate it is what was typed.
}

Money ShareOfSpouse(int annuityOption)
{
    return Among({38, 97, 113, 129, 138, 147, 156}, annuityOption) ? 50 : Among({11, 17, 23, 130, 139, 148, 157, 159}, annuityOption) ? 100 : 0;
}

bool PaysPriceOfCouple(const TDMPlan& plan, int annuityOption)
{
    return ShareOfSpouse(annuityOption) > 0 && Among(plan.traits.priceAt100, annuityOption);
}

// A MaturityAge of 0 means that none was given. -1 passes through as it is, and CalcAnnuityAmount
// stops at it.
int TDMPlan::VestingAgeOf(const TPolicyDetail& policy) const { return policy.MaturityAge ? policy.MaturityAge : GetVestingAge(policy); }

QDate TDMPlan::AddModeMonths(const QString& annuityMode, QDate date)
{
    const int instalments = InstalmentsOf(annuityMode);
    // Half-yearly moves the date by 12 / 2 = 6 months; a mode without instalments leaves it where
    // it is.
    return instalments ? date.addMonths(12 / instalments) : date;
}

// ---- The purchase price

Money TDMPlan::GetCashOptionRate(const TPolicyDetail& policy, int age, Money amount, bool isPremium) const
{
    return RateOfBand(policy, age, amount, isPremium);
}

// The rate is the yearly premium for 1,000 of price. With a price the band is known at once; with
// a premium each row is tried at its own rate and must lead to a price inside its own band. Say
// 100 holds below 1,00,000 and 98 from there on: a premium of 9,900 makes 99,000 at 100 and about
// 1,01,020 at 98. Both rows fit, and the later one wins, so the rows have to come in rising bands.
Money TDMPlan::RateOfBand(const TPolicyDetail& policy, int age, Money amount, bool isPremium, Money basic) const
{
    using Row = tariff::AnnuityCashOption;
    if (!age || policy.Mode.isEmpty() || amount == 0) return {};
    if (traits.vesting.form == Vesting::Start) return ModeOf(policy.Mode) == P ? 1'000 : 0;    // An annuity that begins at once costs its price.
    const auto& key = traits.priceKey;
    const QString mode = ModeOf(policy.Mode) == P ? "P" : "Y";
    const Money annual = GetAnnualisedAmount(policy.Mode, amount);
    Money rate;
    // Tells a tariff without a row from an amount outside all bands: both give 0, but only the
    // first is a miss.
    bool isListed = false;
    for (const Row& row : key.deferment ? Rows<Row>(traits.pricePlan, mode, VestingAgeOf(policy) - age) : Rows<Row>(traits.pricePlan, mode)) {
        if (key.entryAge && row.Age != age) continue;
        isListed = true;
        const Money found = basic + row.Rate;
        if (!key.band) return found;
        const Money price = isPremium ? Money::MulDiv(annual, 1000, found + CalcModeRebate(policy.Mode, found)) : amount;
        if (!row.CashOptionGroup.Has(price)) continue;
        rate = found;
        if (!isPremium) break;    // a premium gets the rate of the highest band that it reaches
    }
    if (!isListed) RateWatch::Miss();
    return rate;
}

Money TDMPlan::CalcAnnuityAmount(const BenefitArgs& args, Working& working) const
{
    working.Clear();
    if (args.AnnuityMode.isEmpty() || !Row().PlanInternalNo || args.MaturityAge == -1) return {};
    const int age = GetAge(args.HolderBirthDate, args.DOC);
    working.Add("Age : ", age);
    // If both a premium and an annuity are given, the premium decides.
    if (args.Premium != 0) return PriceForPremium(args, age);
    return args.Annuity != 0 ? PriceForAnnuity(args, age) : Money();
}

// Goes twice from premium to price, because the rebate for a large sum depends on the price
// itself. 10,000 a year at a rate of 100 makes 1,00,000; if that sum earns a rebate of -2, the
// rate of 98 makes about 1,02,041. The rebate isn't looked up again for the new price.
Money TDMPlan::PriceForPremium(const TPolicyDetail& policy, int age) const
{
    const Money annual = GetAnnualisedAmount(policy.Mode, policy.Premium);
    const auto priceAt = [&](Money rate) { return RoundAmount(Money::MulDiv(annual, 1000, rate)); };
    Money rate = GetCashOptionRate(policy, age, policy.Premium, true);
    if (rate == 0) return {};
    rate += CalcModeRebate(policy.Mode, rate);
    TPolicyDetail priced = policy;
    priced.SumAssured = priceAt(rate);
    const Money price = priceAt(rate + GetSARebate(priced, rate)), step = Row().MultipleOf;
    return step > 0 ? ToNearest(price, step) : price;
}

// Runs the path backwards: first the amount needed at vesting, then the price that grows to it. If
// 1,000 earns 250 until then, 1,25,000 at vesting needs 1,25,000 * 1000 / 1250 = 1,00,000 now.
// This needs earnings in proportion to the price.
Money TDMPlan::PriceForAnnuity(const BenefitArgs& args, int age) const
{
    const Money annual = GetAnnualisedAmount(args.AnnuityMode, args.Annuity);
    const Money price = RoundAmount(Money::MulDiv(annual, traits.divisor, GetRateWithIncentive(args, age)));
    return RoundAmount(Money::MulDiv(price, 1000, 1000 + EarnedAtVesting(args, 1000)));
}

// The price as the caller or the paper of a stored policy knows it, or as the premium or the wanted annuity makes it.
Money TDMPlan::PurchasePrice(const BenefitArgs& args) const
{
    if (args.NCO > 0) return args.NCO;
    // Unless the policy is stored, its sum assured counts as the price only with this switch.
    const bool isSum = args.StoredKey || traits.switches.FSurrenderOnPurchasePrice;
    return isSum && args.SumAssured > 0 ? args.SumAssured : CalcAnnuityAmount(args);
}

// Additions and bonus of a price until the vesting date, with all premiums paid.
Money TDMPlan::EarnedAtVesting(const BenefitArgs& args, Money price, Working& working) const
{
    BenefitArgs then = args;
    then.SumAssured = price;
    then.Term = then.Years = VestingAgeOf(args) - GetAge(args.HolderBirthDate, args.DOC);
    then.PremiumPayingTerm = ModeOf(args.Mode) == P ? 1 : then.Term;
    // Setting the first unpaid premium to the vesting date makes the bonus count as if none were
    // missing.
    then.AsOnDate = then.FUP = args.DOC.addYears(then.Term);
    const Money additions = CalcGuaranteedAddition(then, then.AsOnDate);
    working.Add("Guranteed Addition Amt : ", Fixed{additions});
    if (Row().BonusType.isEmpty()) return additions;
    const Money bonus = CalcAccruedBonus(then, then.AsOnDate), final = CalcFinalAdditionalBonus(then);
    working.Add(traits.bonusAmountLine ? "Bonus Amt : " : "Bonus : ", Fixed{bonus});
    // The final bonus is part of the result even where its line is left out of the working.
    if (!traits.bonusAmountLine) working.Add("Final Additonal Bonus : ", Fixed{final});
    return additions + bonus + final;
}

Money TDMPlan::CashOption(const BenefitArgs& args, Working& working) const
{
    if (traits.unitLinked) return CalcAnnuityAmount(args);    // the fund, whatever price is on record
    // The working isn't handed on, because CalcAnnuityAmount clears what it gets and the lines
    // already written would be lost.
    const Money price = PurchasePrice(args);
    return price + EarnedAtVesting(args, price, working);
}

// ---- The annuity that it buys

// The newest rate that was in force at commencement.
Money TDMPlan::AnnuityRate(const TPolicyDetail& policy, int vestingAge, int deferment) const
{
    const Modes mode = ModeOf(policy.AnnuityMode);
    if (!traits.fixedAnnuity.empty()) return Answer(traits.fixedAnnuity, {.mode = mode});
    const tariff::BasicPremiumAnnuity* found = nullptr;
    // Of rows with the same date the first stays, as only a later date replaces it.
    for (const auto& row : AnnuityRows(vestingAge, policy.AnnuityOptionInternalNo))
        if (ModeOf(row.Mode) == mode && row.DefermentPeriod.Has(deferment) && row.ApplicableDate <= policy.DOC &&
            (!found || row.ApplicableDate > found->ApplicableDate))
            found = &row;
    if (!found) RateWatch::Miss();
    return found ? found->Rate : Money();
}

std::span<const tariff::BasicPremiumAnnuity> TDMPlan::AnnuityRows(int vestingAge, int option) const
{
    // Where rates don't depend on age, the rows are kept under age 0.
    return Rows<tariff::BasicPremiumAnnuity>(traits.annuityPlan, traits.switches.FAnnuityRatesByAge ? vestingAge : 0, option);
}

Money TDMPlan::GetAnnuityRate(const TPolicyDetail& policy, int age) const
{
    return AnnuityRate(policy, VestingAgeOf(policy), VestingAgeOf(policy) - age);
}

Money TDMPlan::GetAnnuityLargeSumIncentive(int deferment, const QString& annuityMode, Money price, QDate date) const
{
    return Answer(traits.incentive, {.mode = ModeOf(annuityMode), .doc = date, .deferment = deferment, .sum = price});
}

Money TDMPlan::GetRateWithIncentive(const TPolicyDetail& policy, int age) const
{
    const Money rate = GetAnnuityRate(policy, age), annual = GetAnnualisedAmount(policy.AnnuityMode, policy.Annuity);
    if (rate == 0 || annual == 0) return rate;
    const auto incentiveOf = [&](Money price) {
        return GetAnnuityLargeSumIncentive(VestingAgeOf(policy) - age, policy.AnnuityMode, price, policy.DOC);
    };
    // The price decides on the incentive and the incentive on the price.
    Money incentive;
    // Starts without an incentive and stops when two rounds agree. At a band's edge it can swing
    // forever: with a rate of 100, an incentive of 2 from 1,00,000 and an annuity of 10,100, the
    // price is 1,01,000 without the incentive and about 99,020 with it. The count ends that.
    for (int repeated = 0; repeated <= 10; ++repeated) {
        const Money before = incentive;
        incentive = incentiveOf(RoundAmount(Money::MulDiv(annual, 1000, rate + incentive)));
        if (incentive == before) return rate + incentive;
    }
    // Just below a band: without its incentive the price reaches it, with the incentive it doesn't. The least price that pays the annuity is
    // the one with which the band begins.
    Money tooLow, enough = RoundAmount(Money::MulDiv(annual, 1000, rate));
    // Halves the gap while tooLow pays less than the annuity and enough pays at least that much.
    // In the example it ends at 1,00,000, which pays 10,200, while 99,999 pays just under 10,000.
    while (enough - tooLow > 1) {
        const Money price = RoundAmount((tooLow + enough) / 2);
        (Money::MulDiv(price, rate + incentiveOf(price), 1000) < annual ? tooLow : enough) = price;
    }
    // Turned back into a rate, 10,100 * 1000 / 1,00,000 = 101, so that the caller's division leads
    // to this price again.
    return Money::MulDiv(annual, 1000, enough);
}

Money TDMPlan::CalcAnnuityByMode(const TPolicyDetail& policy, Money price) const
{
    const int instalments = InstalmentsOf(policy.AnnuityMode), vestingAge = VestingAgeOf(policy);
    const int deferment = vestingAge - GetAge(policy.HolderBirthDate, policy.DOC);
    // Only the age for the rate is held within the rated ages; the deferment keeps the real
    // vesting age.
    Money rate = AnnuityRate(policy, std::clamp(vestingAge, traits.rateAges.from, traits.rateAges.to), deferment);
    // The incentive is looked up at commencement here, but at vesting in CalcAnnuityWithWorking.
    rate += Answer(traits.borrowsByMode ? *traits.borrowedIncentive : traits.incentive,
                   {.mode = ModeOf(policy.AnnuityMode), .doc = policy.DOC, .deferment = deferment, .sum = price});
    return RoundAmount(Money::MulDiv(rate, price, traits.divisor) / instalments);
}

Money TDMPlan::CalcAnnuityWithWorking(const BenefitArgs& args, Working& working) const
{
    const int age = GetAge(args.HolderBirthDate, args.DOC), vestingAge = VestingAgeOf(args), deferment = vestingAge - age;
    const QDate vesting = args.DOC.addYears(deferment);
    working.Clear();
    working.Add("Age : ", age);
    const Money price = CashOption(args, working);
    working.Add("Cash Option : ", Fixed{price});
    if (price == 0) return {};

    // The rate's age is the birthday last reached on the vesting date, the vesting age moved into
    // the rated range, or the vesting age as it is. With rates for 40 to 79, a vesting age of 82
    // is read at 79 in the second case.
    const int rateAge = traits.rateAge == AnnuityTraits::LastBirthday   ? GetAgeOnDate(false, args.HolderBirthDate, vesting)
                        : traits.rateAge == AnnuityTraits::NearestRated ? std::clamp(vestingAge, traits.rateAges.from, traits.rateAges.to)
                                                                        : vestingAge;
    Money rate = AnnuityRate(args, rateAge, deferment);
    if (rate == 0) return {};
    const Facts facts{.mode = ModeOf(args.AnnuityMode), .doc = vesting, .deferment = deferment, .sum = price};
    rate += Answer(traits.borrowedIncentive ? *traits.borrowedIncentive : traits.incentive, facts);
    working.Add("Annuity Basic Rate + Annuity LargeSum Rebate: ", Fixed{rate});
    Money annuity = Money::MulDiv(rate, price, traits.divisor);
    working.Add("Annuity : ", Fixed{rate}, "/ 1000 * ", Fixed{price});
    // The rise is applied to the yearly amount, before it is divided and rounded.
    annuity = Grown(*this, args, annuity);

    Money instalment = RoundAmount(annuity / InstalmentsOf(args.AnnuityMode));
    working.Add("Annuity Mode : ", args.AnnuityMode);
    working.Add(traits.bonusAmountLine ? "Annuity      : " : "Annuity Mode : ", Fixed{instalment});
    // The limit comes after the working is written, so the working shows the instalment before it.
    const Money* most = Find(traits.mostInstalment, facts);
    return most ? std::min(instalment, *most) : instalment;
}

Money TDMPlan::CalcAnnuityDue(const BenefitArgs& args) const
{
    const int age = GetAge(args.HolderBirthDate, args.AsOnDate);
    // Has to come before the test of lastAge, or the price due at 100 would be lost wherever
    // annuities end earlier. It is due for the whole year of age 100, then nothing more.
    if (age >= 100 && Among(traits.priceAt100, args.AnnuityOptionInternalNo)) return age == 100 ? CashOption(args) : Money();
    // The first annuity falls due one period after vesting, not on the vesting date.
    if (age > traits.lastAge || args.AsOnDate < AddModeMonths(args.AnnuityMode, GetVestingDate(args))) return {};
    return InstalmentDue(*this, args);
}

Money TDMPlan::CalcPriceBack(const BenefitArgs& args) const
{
    const int age = GetAge(args.HolderBirthDate, args.AsOnDate);
    if (age > traits.priceBackToAge || !Among(traits.priceBack, args.AnnuityOptionInternalNo)) return {};
    if (!traits.fixedAnnuity.empty()) return args.Premium;    // without rates by price the premium is the price
    // The price alone, or the price with the additions and bonus it earned until vesting.
    return traits.priceBackAlone ? PurchasePrice(args) : CashOption(args);
}

QDate TDMPlan::GetGuaranteedYearsEnd(const TPolicyDetail& policy) const
{
    // For a plan that is no annuity the date stays invalid, and adding months or years keeps it
    // so.
    const QDate vesting = IsAnnuity() ? GetVestingDate(policy) : QDate();
    return (traits.guaranteedFromFirst ? AddModeMonths(policy.AnnuityMode, vesting) : vesting)
        .addYears(Answer(traits.guaranteedYears, {.annuityOption = policy.AnnuityOptionInternalNo}));
}

// ---- What can be chosen

std::vector<std::pair<int, QString>> TDMPlan::FillAnnuityOptionList(int vestingAge) const
{
    std::vector<std::pair<int, QString>> options;
    // An option is listed only if the tariff has rates for it at this vesting age.
    for (const auto& option : Rows<tariff::AnnuityOption>(traits.annuityPlan))
        if (!AnnuityRows(vestingAge, option.AnnuityOptionInternalNo).empty()) options.emplace_back(option.AnnuityOptionInternalNo, option.Name);
    return options;
}

QStringList TDMPlan::FillAnnuityModeList(const TPolicyDetail& policy) const
{
    // A vesting age already passed counts as a deferment of 0.
    const int vestingAge = VestingAgeOf(policy), deferment = std::max(0, vestingAge - GetAge(policy.HolderBirthDate, policy.DOC));
    unsigned offered = 0;
    for (const auto& line : traits.fixedAnnuity) offered |= line.when.modes;
    // Fixed annuities name their modes themselves; otherwise the modes of the rate rows for this
    // deferment are collected. Either way annuityModes can still take some away.
    if (!offered)
        for (const auto& row : AnnuityRows(vestingAge, policy.AnnuityOptionInternalNo))
            if (row.DefermentPeriod.Has(deferment)) offered |= ModeOf(row.Mode);
    QStringList modes;
    for (const QString mode : {"Y", "H", "Q", "M", "S", "E", "P"})
        if (offered & traits.annuityModes & ModeOf(mode)) modes.append(mode);
    return modes;
}

int TDMPlan::GetDefaultAnnuityOption() const
{
    const auto& options = Rows<tariff::AnnuityOption>(traits.annuityPlan);
    const auto found = std::ranges::find(options, true, &tariff::AnnuityOption::DefaultOption);
    // 0 when no option is marked as the default.
    return found == options.end() ? 0 : found->AnnuityOptionInternalNo;
}

}
