/*
 * Defines plan 140 and follows its units from the premiums paid to the benefits. ProjectUnits
 * walks through the instalments and top-ups, sets the price for each date and lets
 * CalcUnitsAllocated turn the money, less charges, into units. Maturity, death and surrender
 * values then start from Fund, which values the units at the bid price. A single premium is
 * treated as a yearly mode throughout, so that its charges come round again each year although
 * nothing more is paid.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/RateWatch.h"
#include "plans/Rounds.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"

// The first plan with a fund: charges are taken off each premium, and units are sold 5 % below their price.
namespace plans {
namespace {

PlanTraits Plan140()
{
    PlanTraits t = Traditional(140);
    t.leftOutOf = PlanSearch;
    t.unitLinked = t.topUp = true;
    // The rate for accident cover is emptied here; Charges takes the cost of that cover off the
    // premium instead.
    t.modeRebate = t.sumRebate = t.accidentRate = {};
    t.rate.age = RateKey::Ageless;
    t.terms = {{Offer::Fixed, 10}};
    t.entryAge = {{"Minimum age for Plan is 12 years last birthday", Of::LastBirthday, Is::Below, {12}},
                  {"Maximum age for Plan is 55 years Near Birthday", Of::NearestBirthday, Is::Above, {55}}};
    // The premium checks and the sum checks divide the modes differently: a yearly policy is among
    // the others here, but stands with the half-yearly ones for the least sum assured.
    const unsigned others = AnyMode & ~(P | H);
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}, {.modes = Y | H}},
                   {16, Of::SumAssured, Is::Below, {20'000}, {.modes = AnyMode & ~(Y | H)}},
                   {39, Of::SumAssured, Is::Above, {10'00'000}}};
    // Each group of modes has a least premium, a greatest one and a step. A half-yearly 2'600 lies
    // between 2'500 and 50'000 but is refused with 68, as it is no multiple of 250.
    t.modeChecks = {{31, Of::Premium, Is::Below, {20'000}, {.modes = P}},        {67, Of::Premium, Is::Above, {10'00'000}, {.modes = P}},
                    {68, Of::Premium, Is::NotMultiple, {5'000}, {.modes = P}},   {67, Of::Premium, Is::Below, {2'500}, {.modes = H}},
                    {67, Of::Premium, Is::Above, {50'000}, {.modes = H}},        {68, Of::Premium, Is::NotMultiple, {250}, {.modes = H}},
                    {67, Of::Premium, Is::Below, {5'000}, {.modes = others}},    {67, Of::Premium, Is::Above, {1'00'000}, {.modes = others}},
                    {68, Of::Premium, Is::NotMultiple, {500}, {.modes = others}}};
    t.accident = {.ceiling = Most, .ownCeiling = 10'00'000, .fromAge = 0, .countedFromAge = 18};
    t.breakup.bonusPercent = 5;
    return t;
}

class TdmPlan140 : public TDMPlan {
public:
    TdmPlan140() : TDMPlan(Plan140()) {}

    // Keeps three decimals: a price of 12.34 gives 11.723.
    Money GetBidPrice(Money nav) const override { return ToThousandths(Percent(nav, 95)); }

    Money ProjectPrice(const BenefitArgs& args, const Growth& growth) const override
    {
        const bool yearly = IsYearly(args);
        const Money earned = growth.AnnualReturn / (yearly ? 1 : 2), charged = yearly ? 1 : 0.5;
        const auto steps = [&](QDate date) { return GetDueInstalmentCount(DueMode(args), args.DOC, date); };
        Money price = args.NAV;
        // Steps already due by FromDate are subtracted, so that args.NAV does not grow twice for
        // them. Each step adds the return and then takes the charge: with 10 % a year a yearly
        // step turns 10 into 11 and then 10.89, a half-yearly one turns it into 10.5 and then
        // 10.4475.
        for (int i = steps(growth.ToDate) - (growth.FromDate > args.DOC ? steps(growth.FromDate) : 0); i > 0; --i)
            price = Percent(Percent(price, 100 + earned), 100 - charged);
        return price;
    }

    // A single premium's charges of later years, where no premium is given, and its top-ups are reckoned at the price for which units are sold.
    Money CalcUnitsAllocated(const BenefitArgs& args, const FundPayment& payment) const override
    {
        const bool later = args.Mode == "P" && (payment.isTopUp || args.Premium == 0);
        // In a later year of a single premium the amount is zero, so what is left after charges is
        // negative and units are taken away. Charges of 190 at a price of 20 cost 10 units, at the
        // 19 for which they are sold, and not 9.5.
        const Money price = later ? GetBidPrice(args.NAV) : args.NAV;
        // Top-ups bear no charges, and buy units only under a single premium.
        if (payment.isTopUp) return later ? UnitsFor(payment.amount, price) : Money();
        return UnitsFor(payment.amount - Charges(args), price);
    }

    Money ProjectUnits(const BenefitArgs& args, const Growth& growth) const override
    {
        if (args.NAV == 0 && growth.AnnualReturn == 0) return {};
        // CalcUnitsAllocated reads the price and the premium from its arguments, so this copy
        // carries both and must be up to date before each purchase.
        BenefitArgs then = args;
        // Units already held count only when the projection starts after commencement; from the
        // first day it builds them up from nothing.
        Money units = growth.FromDate > args.DOC ? args.Units : Money();
        const auto buy = [&](const FundPayment& payment) {
            const bool isLastYear = WholeYears(args.DOC, payment.date) == WholeYears(args.DOC, growth.ToDate);
            then.NAV = PriceOn(args, {growth.AnnualReturn, growth.FromDate, payment.date, {}, {}, growth.IsSteady && isLastYear});
            units += CalcUnitsAllocated(then, payment);
        };
        const int months = GetModeMonths(DueMode(args));
        // The premium is assigned inside the call, hence before buy runs. An entry of zero under a
        // single premium is thereby taken as a later year's charge.
        for (const Flow& paid : args.Instalments)    // on terms that have changed since
            if (paid.Date < growth.ToDate) buy({paid.Date, then.Premium = paid.Amount});
        then.Premium = args.Premium;
        // Listed instalments have been bought above, so the regular run goes on from the first
        // unpaid one and does not repeat them.
        const QDate from = args.Instalments.empty() ? growth.FromDate : growth.FirstUnpaid;
        // Stopping ends regular premiums, but the yearly charges of a single premium run on to
        // ToDate.
        const QDate paidTo = growth.StoppedOn.isValid() && args.Mode != "P" ? std::min(growth.StoppedOn, growth.ToDate) : growth.ToDate;
        for (int i = 0, count = from < paidTo ? GetNoofPremiumPaid(DueMode(args), from, paidTo) : 0; i < count; ++i) {
            // Dates are counted from the start, not from the previous one, so a short month does
            // not shift those after it: 31 August, 28 February, 31 August.
            buy({from.addMonths(i * months), then.Premium});
            // The first round invests the premium; the rounds after it only take charges.
            if (args.Mode == "P") then.Premium = 0;
        }
        // A top-up on ToDate itself still counts, while a listed instalment of that day does not.
        for (const Flow& topUp : args.TopUps)
            if (growth.FromDate <= topUp.Date && topUp.Date <= growth.ToDate) buy({topUp.Date, topUp.Amount, true});
        return units;
    }

    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        // The fund is paid whether or not the policy is in force; being in force adds 5 % of the
        // sum, or 2'500 on 50'000.
        return t.years == args.Term ? RoundAmount(Fund(args) + Percent(args.SumAssured, t.IsInForce() ? 5 : 0)) : Money();
    }

    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity) return {};
        if (t.status == "L" || t.status == "R") return RoundAmount(Fund(args));    // It stays the holder's, as at maturity.
        const bool allPaid = args.Mode == "P" || args.FUP >= t.maturity;
        // The order of the tests matters, as each relies on the earlier ones having failed. With a
        // sum of 50'000, death after 8 whole months adds 30'000 to the fund; after 9 years with
        // all premiums paid it adds 52'500.
        const int percent = t.months < 7 ? 30 : t.months < 12 ? 60 : t.years >= 9 && allPaid ? 105 : 100;
        return RoundAmount(Fund(args) + Percent(args.SumAssured, percent) + args.AccidentAmount);
    }

    Money CalcPaidUpValue(const BenefitArgs&) const override { return {}; }

    Money CalcSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        working.Clear();
        if (args.AsOnDate < args.DOC || args.AsOnDate > args.DOC.addYears(args.Term)) return {};
        // Percentages of the fund held back, by months paid. At 20 months a fund of 1'00'000 gives
        // 96'500 under a single premium and 93'000 under a regular one. The last rows cover month
        // 48 alone, and the regular rows begin at month 6.
        static const Rates charges{{{.modes = P, .monthsPaid = {0, 11}}, 30},       {{.modes = P, .monthsPaid = {12, 17}}, 4},
                                   {{.modes = P, .monthsPaid = {18, 23}}, 3.5},     {{.modes = P, .monthsPaid = {24, 29}}, 3},
                                   {{.modes = P, .monthsPaid = {30, 35}}, 2.5},     {{.modes = P, .monthsPaid = {36, 41}}, 2},
                                   {{.modes = P, .monthsPaid = {42, 47}}, 1.5},     {{.modes = P, .monthsPaid = Only(48)}, 1},
                                   {{.modes = Regular, .monthsPaid = {6, 11}}, 16}, {{.modes = Regular, .monthsPaid = {12, 17}}, 10},
                                   {{.modes = Regular, .monthsPaid = {18, 23}}, 7}, {{.modes = Regular, .monthsPaid = {24, 29}}, 6},
                                   {{.modes = Regular, .monthsPaid = {30, 35}}, 5}, {{.modes = Regular, .monthsPaid = {36, 41}}, 4.5},
                                   {{.modes = Regular, .monthsPaid = {42, 47}}, 4}, {{.modes = Regular, .monthsPaid = Only(48)}, 3}};
        Facts facts = FactsOf(args, 0);
        // A single premium has no later due dates, so its months run to the date asked about; for
        // other modes they run to the date paid to.
        facts.monthsPaid = WholeMonths(args.DOC, facts.mode == P ? args.AsOnDate : PaidTo(args));
        return RoundAmount(Percent(Fund(args), 100 - Answer(charges, facts)));
    }

private:
    static bool IsYearly(const TPolicyDetail& policy) { return policy.Mode == "Y" || policy.Mode == "P"; }
    // A single premium pays its charges once a year.
    static QString DueMode(const TPolicyDetail& policy) { return IsYearly(policy) ? QString("Y") : policy.Mode; }
    Money Fund(const BenefitArgs& args) const { return args.Units * GetBidPrice(args.NAV); }

    // Of one instalment, or of a year after a single premium.
    Money Charges(const BenefitArgs& args) const
    {
        Money charge = Percent(args.AccidentAmount, args.Mode == "H" ? 0.025 : 0.05);
        // The expenses of all matching rows are added up, whereas mortality below takes one row.
        for (const auto& row : Rows<tariff::Expense>(140, args.Mode, args.SumAssured)) charge += row.TotalCharge;
        if (!args.HolderBirthDate.isValid()) RateWatch::Miss();
        // The age is that at commencement, so the mortality charge does not rise as the holder
        // grows older.
        if (const auto* row = FirstOrMiss(Rows<tariff::Mortality>(traits.mortalityPlan, GetAge(args.HolderBirthDate, args.DOC))))
            charge += IsYearly(args) ? row->YlyPremium : row->HlyPremium;
        return charge;
    }
};
}

Modules EarlyFundPlans() { return {{140, New<TdmPlan140>}}; }

}
