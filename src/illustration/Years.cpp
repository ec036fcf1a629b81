#include "core/Amounts.h"
#include "core/Modes.h"
#include "illustration/Steps.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/benefits/LeftInLife.h"
#include "plans/premium/ValuedPremium.h"
#include "plans/units/StoppedFund.h"
#include "platform/system/Today.h"
#include "worth/PolicyOverTime.h"

namespace illustration {
namespace {
using plans::BenefitArgs, plans::Flow;

constexpr Money leastYearlyAnnuity = 3'000;

// Asks the plan's rules about one line, anniversary by anniversary.
class Walk {
public:
    Walk(LineRow& line, const Options& options, Illustration& result)
        : line(line), plan(*line.plan), options(options), result(result), sumAssured(line.SumAssured)
    {
        BenefitArgs start = line;
        start.Withdrawals.clear();
        premiums = PremiumsByYear(line, start, options);
        FindValuedPremium(line);
    }

    // Adds the year's row. False: the policy is over, and there is none.
    bool Add(int policyYear)
    {
        year = policyYear;
        now = OnAnniversary(line, year);
        if (line.Terms.HaveChanged()) FindValuedPremium(now);
        if (plan.traits.switches.FWithdrawalsReduceSA) ReduceCover();
        if (isSurrendered || HasOutlivedPension()) return false;
        if (plan.traits.unitLinked && !FollowFund()) {
            PayOutFund();
            return false;
        }

        const plans::RateWatch rates;
        row = {};
        row.Date = now.AsOnDate;
        row.Year = year + 1;
        row.Age = plan.GetAge(line.HolderBirthDate, row.Date);
        const bool isPaidOut = plan.traits.unitLinked && IsSurrenderedNow();    // A fund is surrendered as the year begins, other lines as it ends.
        if (!isPaidOut) FillCover();
        FillPremium();
        FillValues();
        FillReturn();
        line.Years.push_back(row);
        const bool hasBonusRate = line.BonusRate > 0 && !plan.IsAnnuity();    // One that was typed is as good as the tariff's.
        line.LacksRates |= (rates.lacks && !hasBonusRate) || rates.lacksAddition;
        return true;
    }

    Money SpreadMaturity() const { return spread; }

private:
    // The tables of a group go on as long as its youngest is covered.
    bool HasOutlivedPension() const { return plan.IsAnnuity() && IsLifelong(line) && plan.GetAge(line.HolderBirthDate, now.AsOnDate) > 100; }

    // A withdrawal is the surrender of a part of the sum assured; cover and premium shrink with it.
    void ReduceCover()
    {
        if (withdrawn < now.Withdrawals.size()) {
            premiums = PremiumsByYear(line, now, options);
            sumAssured = SumLeft(plan, now);
            withdrawn = now.Withdrawals.size();
        }
        if (sumAssured == line.SumAssured) return;
        now.SumAssured = sumAssured;
        now.AccidentAmount = std::min(now.AccidentAmount, sumAssured);
        for (plans::TRider& rider : now.Riders)
            if (rider.RiderInternalNo == plans::termRider) rider.RiderSumAssured = std::min(rider.RiderSumAssured, sumAssured);
        FindValuedPremium(now);
    }

    void FindValuedPremium(const plans::TPolicyDetail& policy)
    {
        valued = policy;
        plans::UseValuedPremium(plan, valued);
    }

    // Values the fund until the policy is discontinued or the term ends. False: nothing is left of the policy.
    bool FollowFund()
    {
        if (!isDiscontinued && year <= FundYears(line)) {
            ValueFund(line, now, now.AsOnDate);
            units = now.Units, price = now.NAV;
            isDiscontinued = plan.IsPastLockIn(now, now.AsOnDate);
        }
        now.Units = units, now.NAV = price;
        if (!isDiscontinued) return true;
        if (!plan.traits.switches.FVestingByAge) return IsFundHeld(plan, now);
        const QDate end = plan.GetLockInEndDate(now, now.AsOnDate);
        BenefitArgs vested = now;
        vested.MaturityAge = plan.GetAge(line.HolderBirthDate, end);
        vested.AsOnDate = plan.AddModeMonths(line.AnnuityMode, end);
        return line.IsPrevious || GetAnnualisedAmount(line.AnnuityMode, plan.CalcAnnuityWithWorking(vested)) >= leastYearlyAnnuity;
    }

    // A discontinued policy ends in the year that is the last one of the line, with what its fund is worth then.
    void PayOutFund()
    {
        if (line.Years.empty()) return;
        LineYear& last = line.Years.back();
        last.SurrenderValue = held;
        last.TotalLoanAvailable = last.NewLoanAvailable = 0;
        if (hasPaidFund) return;
        last.LicReturn += held;
        last.BenefitDue += held;
        AddToReturnCalendar(result, std::max(last.Date, plan.GetLockInEndDate(now, now.AsOnDate)), held);
    }

    Money AccidentCover(const BenefitArgs& args) const
    {
        if (plan.GetAccidentCoverEndAge(args) < row.Age) return {};
        if (const Money own = std::min(args.SumAssured, args.AccidentAmount); own > 0) return own;
        for (const plans::TRider& rider : args.Riders)
            if (rider.RiderInternalNo == plans::accidentRider && rider.HolderInternalNo == line.HolderInternalNo && rider.RiderTerm > year)
                return rider.RiderSumAssured;
        return {};
    }

    void FillCover()
    {
        BenefitArgs today = now;
        StandAsToday(line, today);
        const BenefitArgs byNature = WithAccidentCover(plan, today, {});
        row.JointCoverPrimary = row.JointCoverBoth = row.NormalRiskCover = CalcCoverInAll(plan, byNature);
        row.AccidentRiskCover = CalcAccidentCoverInAll(plan, WithAccidentCover(plan, today, AccidentCover(today)));
        today.AccidentAmount = 0;
        row.LumpSumAmount = plan.CalcPlanSpecificValue(today);
        if (!plan.Row().JointLife) return;
        row.JointCoverPrimary = plan.CalcDeathClaimValue(byNature);    // The survivor's maturity is no part of it: it goes with a second death.
        row.JointCoverPrimaryThenSpouse = plan.CalcClaimValueOnDate(today, plans::JointClaim::PrimaryThenSpouse);
        row.JointCoverSpouse = plan.CalcClaimValueOnDate(today, plans::JointClaim::Spouse);
        row.JointCoverSpouseThenPrimary = plan.CalcClaimValueOnDate(today, plans::JointClaim::SpouseThenPrimary);
        row.JointCoverBoth = plan.CalcClaimValueOnDate(today, plans::JointClaim::Both);
    }

    // The top-ups or withdrawals since the last anniversary. A fund that is discontinued takes and pays none.
    Money Planned(const std::vector<Flow>& flows) const
    {
        Money sum;
        for (const Flow& flow : flows)
            if (line.DOC.addYears(year - 1) < flow.Date && flow.Date <= row.Date && !isDiscontinued) sum += flow.Amount;
        return sum;
    }

    void FillPremium()
    {
        const YearPremium premium = size_t(year) < premiums.size() ? premiums[size_t(year)] : YearPremium();
        const Money topUp = Planned(line.TopUps);
        row.ServiceTax = premium.tax;
        row.AnnualPremium = premium.paid + premium.tax + topUp;
        row.ActualAnnualPremium = premium.due + topUp;
        inAdvance = std::max(Money(), inAdvance + premium.paid - premium.due);
        if (row.NormalRiskCover == 0) return;
        row.PaidAhead = inAdvance;
        row.NormalRiskCover += inAdvance;
        row.AccidentRiskCover += inAdvance;
    }

    bool IsSurrenderedNow() const { return line.SurrenderAtAge > 0 && line.SurrenderAtAge == line.EntryAge + year; }

    // They are those of the year's end, with all premiums paid that stand in the row, whatever the mode.
    void FillValues()
    {
        const QDate yearEnd = line.DOC.addYears(year + 1);
        // On the day on which a policy pays for the last time it can't be surrendered any more.
        const bool isLastDay = !plan.IsAnnuity() && (plan.traits.surrenderToAge ? row.Age >= 100 : year == line.Term);
        BenefitArgs saving = now;
        std::tie(saving.Premium, saving.AccidentAmount, saving.Riders) = std::tie(valued.Premium, valued.AccidentAmount, valued.Riders);
        plans::RateWatch rates;
        if (plan.traits.unitLinked) held = RoundAmount(plan.CalcSurrenderValue(saving));
        const bool growsOn = plan.traits.unitLinked && !isDiscontinued && !IsSurrenderedNow() && year < FundYears(line);
        if (growsOn) {
            saving.AsOnDate = SurrenderDay(line, yearEnd);
            saving.FUP = std::min(yearEnd, PremiumsEnd(line));
            ValueFund(line, saving, yearEnd, false);
            rates.lacks = false;    // A fund is shown without the charges that the tariff lacks, and a note says so.
        }
        row.TotalLoanAvailable = plan.CalcLoanAmount(saving);
        row.SurrenderValue = plan.traits.unitLinked && !growsOn ? held : RoundAmount(plan.CalcSurrenderValue(saving));
        if (const Money left = AtMostLeftInLife(plan, now, row.SurrenderValue); left < row.SurrenderValue) {
            row.TotalLoanAvailable = std::min(row.TotalLoanAvailable, plan.CalcLoanOn(saving, left));
            row.SurrenderValue = left;
        }
        if (rates.lacks) row.TotalLoanAvailable = row.SurrenderValue = held = 0;    // A part of them would mislead.
        if (isLastDay) row.SurrenderValue = held = 0;
        // Once one of a couple has died, the other one claims the policy, and can neither surrender it nor borrow on it.
        if (line.Stored && line.Stored->today.state == Worth::LeftToClaim) row.TotalLoanAvailable = row.SurrenderValue = held = 0;
        if (yearEnd > Today()) row.TotalLoanAvailable = std::max(Money(), row.TotalLoanAvailable - line.LoanTaken);
        row.LacksValues = rates.lacks && !isLastDay;
        rates.lacks = rates.lacksAddition = false;    // What the line pays doesn't rest on these.
        row.NewLoanAvailable = std::max(Money(), row.TotalLoanAvailable - std::exchange(lastLoan, row.TotalLoanAvailable));
        row.LoanInterestRate = plan.GetLoanInterestRate(row.Date);
    }

    void FillReturn()
    {
        const Money withdrawal = Planned(line.Withdrawals);
        const bool isPension = PaysAnnuity(line);
        // What was in force on its maturity was paid in full, whatever has become of its last premiums since.
        const bool hasMatured = line.StoppedOn.isValid() && year == line.Term && row.Date <= Today();
        if (hasMatured && plans::Timeline(now, plan.traits).IsInForce()) now.FUP = row.Date;
        Money benefit = isPension ? PayAnnuities() : RoundAmount(plan.CalcMaturityValue(now)), lumpSums = withdrawal;
        if (benefit > 0 && year == line.Term && !isPension && options.MaturityInstallment && line.InstallmentPeriod >= 2)
            spread = std::exchange(benefit, Money());
        else if (!isPension)
            lumpSums += benefit;
        hasPaidFund = plan.traits.unitLinked && benefit == held;
        if (IsSurrenderedNow()) {
            isSurrendered = true;
            row.TotalLoanAvailable = row.NewLoanAvailable = 0;
            const Money sold = hasPaidFund ? Money() : row.SurrenderValue;
            benefit += sold;
            lumpSums += sold;
        }
        AddToReturnCalendar(result, row.Date, lumpSums);
        row.LicReturn = benefit + withdrawal;
        row.BenefitDue = row.LicReturn + (year == line.Term ? spread : Money());
    }

    // All that a pension pays in the policy year: its instalments, or the last one with the purchase price.
    Money PayAnnuities()
    {
        const QDate lockInEnd = isDiscontinued ? plan.GetLockInEndDate(now, row.Date) : QDate();
        const QDate vesting = lockInEnd.isValid() ? lockInEnd : plan.GetVestingDate(now), yearEnd = line.DOC.addYears(year + 1);
        const QDate first = std::max(row.Date, plan.AddModeMonths(line.AnnuityMode, vesting));
        if (first >= yearEnd) return {};
        now.AsOnDate = first;
        Money instalment = plan.CalcMaturityValue(now);
        const bool endsWithPrice = plan.traits.breakup.form == plans::Breakup::PriceBack && year == line.Term;
        const bool isLast = endsWithPrice || (row.Age == 100 && plans::Among(plan.traits.priceAt100, line.AnnuityOptionInternalNo));
        const bool rises = plans::Among(plan.traits.growing, line.AnnuityOptionInternalNo);
        const int months = isLast ? 12 : std::max(1, GetModeMonths(line.AnnuityMode));
        Money paid;
        for (int i = 0; first.addMonths(i * months) < yearEnd.addDays(-4); ++i) {
            now.AsOnDate = first.addMonths(i * months);
            if (i && rises) instalment = std::max(instalment, plan.CalcMaturityValue(now));    // The last year is paid whole.
            AddToReturnCalendar(result, now.AsOnDate, instalment);
            paid += instalment;
        }
        row.YlyAnnuity = endsWithPrice ? paid - line.SumAssured : paid;
        if (isLast) row.NormalRiskCover = row.AccidentRiskCover = 0;    // The purchase price has been paid back.
        return paid;
    }

    LineRow& line;
    const plans::TDMPlan& plan;
    const Options& options;
    Illustration& result;

    std::vector<YearPremium> premiums;
    plans::TPolicyDetail valued;    // as loans and surrender values see the line
    Money sumAssured, inAdvance, lastLoan, units, price, spread;
    Money held;    // What a fund could be surrendered for on the day of the row.
    size_t withdrawn = 0;
    bool isDiscontinued = false, isSurrendered = false;
    bool hasPaidFund = false;    // The plan has paid what is held by itself, and pays it once.

    int year = 0;
    BenefitArgs now;
    LineYear row;
};

}

void FillYears(LineRow& line, int lastRow, const Options& options, Illustration& result)
{
    Walk walk(line, options, result);
    line.Years.reserve(size_t(std::max(0, lastRow - line.FirstRow + 1)));
    for (int year = 0; line.FirstRow + year <= lastRow && walk.Add(year);) ++year;
    if (walk.SpreadMaturity() > 0) PayInInstalments(line, walk.SpreadMaturity(), AtMaturity(line), result);
    for (LineYear& year : line.Years)
        if (year.LicReturn > 0) year.GoalName = line.GoalName;
}

}
