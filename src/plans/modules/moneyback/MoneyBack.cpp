#include "plans/modules/moneyback/MoneyBack.h"
#include "core/LookUps.h"
#include "plans/Modules.h"
#include "plans/modules/Rebates.h"
#include "platform/data/Database.h"

namespace plans {

void Pays(PlanTraits& t, Money percent, std::initializer_list<int> months, Years term)
{
    t.periodicPayouts = true;
    for (const int month : months) t.payouts.insert(t.payouts.begin(), {Payout::MonthsFromStart, month, percent, term});
}

Table<int> YearsPaidBack(std::initializer_list<int> years)
{
    Table<int> table;
    for (const int year : years) table.push_back({{.yearsPaid = {year, INT_MAX}}, year});
    table.push_back({{}, 1});
    return table;
}

void Keeps(PlanTraits& t, const Kept& kept, Years term)
{
    t.paidUp.form = PaidUp::Shares;
    for (int year = 3; const Money share : kept.byYear) {
        const auto paidOut = std::ranges::find(kept.paidOut, year, &std::pair<int, Money>::first);
        t.paidUp.shares.push_back({{.term = term, .yearsPaid = Only(year++)}, {paidOut == kept.paidOut.end() ? share : paidOut->second, share}});
    }
    if (kept.paidOut.empty()) t.paidUp.shares.back().when.yearsPaid.to = INT_MAX;    // The last share stays for who pays to the end.
}

namespace {

// The four designs of money-back plans, by term. A paid-up policy keeps what its premiums have earned since the last payout.
struct Design {
    int term, payoutEvery;
    Money payout, atEnd, yearly;    // percent; yearly: ‰ for months of a year
    Kept kept;
};
// clang-format off
const Design designs[] = {
    {12, 4, 20, 60, 100, {{30, 30, 15, 25, 35, 35, 30, 40, 50, 50}, {{4, 5}, {8, 20}, {12, 0}}}},
    {15, 5, 25, 50, 85, {{25.5, 34, 34, 8.5, 17, 25.5, 34, 34, 16, 24.5, 33, 41.5, 41.5}, {{5, 0}, {10, 7.5}, {15, 0}}}},
    {20, 5, 20, 40, 70, {{21, 28, 28, 7, 14, 21, 28, 28, 7, 14, 21, 28, 28, 12, 19, 26, 33, 33}, {{5, 0}, {10, 0}, {15, 5}, {20, 0}}}},
    {25, 5, 15, 40, 62, {{18.6, 24.8, 24.8, 6.2, 12.4, 18.6, 24.8, 24.8, 6.2, 12.4, 18.6, 24.8, 24.8, 6.2, 12.4, 18.6, 24.8, 24.8,
                          15.2, 21.4, 27.6, 33.8, 33.8}, {{5, 0}, {10, 0}, {15, 0}, {20, 9}, {25, 0}}}},
};
// clang-format on

PlanTraits MoneyBack(int planNo, int term)
{
    const Design& design = *std::ranges::find(designs, term, &Design::term);
    PlanTraits t = Traditional(planNo);
    t.periodicPayouts = true;
    t.maturity.percent = design.atEnd;
    t.maturity.unpaidYearsToo = true;
    Keeps(t, design.kept);
    t.paidUp.monthly = {{{}, design.yearly}};

    t.gsv.lines = GuaranteedValue::Old;
    t.gsv.additions = false;
    for (int year = design.payoutEvery; year < term; year += design.payoutEvery) {
        t.payouts.push_back({Payout::MonthsFromStart, 12 * year, design.payout});
        t.gsv.leftOut.insert(t.gsv.leftOut.begin(), {{.yearsPaid = {year, INT_MAX}}, year});
    }
    return t;
}

// The first plans of these designs.
PlanTraits EarlyMoneyBack(int planNo, int term)
{
    PlanTraits t = MoneyBack(planNo, term);
    t.maturity.parts = WithBonus | WithFinalBonus;
    t.paidUp.bonusStays = true;
    t.gsv.leftOut = YearsPaidBack({15, 10, 5});
    return t;
}

PlanTraits Plan73()
{
    PlanTraits t = EarlyMoneyBack(73, 12);
    t.sumRebate = SumRebateA();
    t.whenPaidUp.lapsed = t.whenPaidUp.reduced = WhenPaidUp::PaidUpValue;
    t.gsv.leftOut = YearsPaidBack({12, 8, 4});
    return t;
}

PlanTraits Plan74()
{
    PlanTraits t = EarlyMoneyBack(74, 15);
    t.sumRebate = {{{.modes = Regular, .sum = {25'000, Below(50'000)}}, -1}, {{.modes = Regular, .sum = {50'000, Most}}, -2}};
    return t;
}

PlanTraits Plan75()
{
    PlanTraits t = EarlyMoneyBack(75, 20);
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    t.vesting = {.form = Vesting::AtAge, .age = 18};
    return t;
}

class TDMPlan75 : public TDMPlan {
public:
    TDMPlan75() : TDMPlan(Plan75()) {}

    bool IsModeAllowed(const TPolicyDetail& policy) const override
    {
        if (policy.Mode == "S" && policy.ProposerInternalNo && policy.ProposerInternalNo != policy.HolderInternalNo)
            throw DatabaseError("SSS can be allowed only if both proposer and holder are same", "Mode");
        return !Rows<tariff::Mode>(75, policy.Mode).empty();
    }
    // Premiums must end by an age that depends on how the life was examined.
    bool IsTermAllowed(const TPolicyDetail& policy, bool nonMedicalGeneral, bool standardAgeProof) const override
    {
        QSqlQuery member = Db().Run("select m.Sex, coalesce(m.EmploymentType, c.EmploymentType) from Member m "
                                    "left join Client c on c.MemberInternalNo = m.MemberInternalNo where m.MemberInternalNo = :holder",
                                    {{"holder", policy.HolderInternalNo}});
        if (!member.next()) throw DatabaseError("Invalid Member internal No");
        const bool isMale = member.value(0).toString() == "M", isProfessional = member.value(1).toString() == "PRO";
        if (nonMedicalGeneral && isProfessional) return true;
        const int most = !nonMedicalGeneral ? 70 : standardAgeProof ? 65 : isMale ? 60 : 55;
        if (GetMemberAge(true, policy.HolderInternalNo, policy.DOC) + policy.PremiumPayingTerm <= most) return true;
        QString text = "This plan does not allow Premium ceasing Age more than " + QString::number(most);
        if (most == 65) text += " years if Policy is Non Medical General";
        if (most < 65)
            text += QString(" years if the holder is %1 and policy is Non-Medical General and non standard age proof is submitted")
                        .arg(isMale ? "male" : "female");
        throw DatabaseError(text, "Term");
    }
};

PlanTraits Plan76()
{
    PlanTraits t = Traditional(76);
    t.sumRebate = SumRebateA();
    t.paidUp.monthly = {{{}, 62}};
    t.paidUp.monthlyOnLoans = true;
    t.gsv.lines = GuaranteedValue::Old;
    t.gsv.additions = false;
    t.gsv.leftOut = YearsPaidBack({15, 10, 5});
    return t;
}

PlanTraits Plan93()
{
    PlanTraits t = EarlyMoneyBack(93, 25);
    t.switches.FAgeBasisForMinors = t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    return t;
}

// The later plans of these designs earn guaranteed additions in place of a bonus.
PlanTraits LaterMoneyBack(int planNo, int term)
{
    PlanTraits t = MoneyBack(planNo, term);
    t.maturity.parts = WithAdditions | WithLoyalty;
    return t;
}

PlanTraits Like125(int planNo, int term)
{
    const QDate change(2000, 7, 1);
    PlanTraits t = LaterMoneyBack(planNo, term);
    t.sumRebate = SumRebateA();
    t.sumChecks = {{13, Of::SumAssured, Is::Below, {25'000}, {.doc = Before(change)}},
                   {4, Of::SumAssured, Is::Below, {40'000}, {.doc = Since(change)}}};
    t.gsv.leftOut = YearsPaidBack({15, 10, 5});
    return t;
}

PlanTraits Plan123()
{
    PlanTraits t = Like125(123, 12);
    t.gsv.leftOut = YearsPaidBack({8, 4});
    return t;
}

PlanTraits Plan124()
{
    PlanTraits t = Like125(124, 15);
    t.gsv.additions = true;
    return t;
}

PlanTraits Plan125() { return Like125(125, 20); }
PlanTraits Plan126() { return Like125(126, 25); }

PlanTraits Plan128()
{
    PlanTraits t = Like125(128, 20);
    t.standing = {.yearsPaid = 2, .coverMonths = 36};
    t.modeRebate = {};
    t.accident.equalsSum = true;
    t.paidUp = {.monthly = {{{}, 62}}, .monthlyOnLoans = true, .lessBenefits = true};
    return t;
}

template<int planNo, int term> PlanTraits Plan154To157()
{
    PlanTraits t = LaterMoneyBack(planNo, term);
    t.sumRebate = SumRebateC();
    t.ForRider(termRider, [](RiderRow& r) { r.offered = {{2002, 1, 16}, {2003, 10, 31}}; });
    return t;
}

// For a single premium, which comes back at the end.
PlanTraits Plan175()
{
    PlanTraits t = Traditional(175);
    t.switches.FMaturityAmountMarked = t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::LessOne;
    t.modeRebate = {};
    t.sumRebate = {{{.sum = {50'000, 99'999}}, -5}, {{.sum = {1'00'000, 1'99'999}}, -7}, {{.sum = {2'00'000, Most}}, -8}};
    t.sumRebateOf = PremiumTraits::OfRate;
    t.sumChecks = {{16, Of::SumAssured, Is::Below, {20'000}}, {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.leastSum = {{{}, {20'000}}};
    t.sumChoices = "20000,50000,100000,200000";
    t.accident.ceiling = 0;
    t.benefitSum.percent = 0;

    Pays(t, 15, {36, 72}, Only(9));
    Pays(t, 15, {36, 72, 108}, Only(12));
    Pays(t, 15, {36, 72, 108, 144}, Only(15));
    t.maturity = {.of = Maturity::BasicPremiums, .parts = WithLoyalty, .rounded = true, .onlyTerms = {9, 12, 15}};
    t.death.parts = WithAccident;
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    t.paidUp.form = PaidUp::OnePremium;
    t.gsv.leastYears = 1;
    t.gsv.benefits = 100;
    t.gsv.notBelowZero = false;
    t.ssv.rounded = false;
    // Percent of the premium, in steps of three months. A payout takes its part.
    t.ssv.ofPremium = EachMonths(3, 0, {70,    70,    70,    70,    90.25, 91.5,  92.75, 94,   95.25, 96.5, 97.75, 99,   84,    85.25, 86.5,
                                        87.75, 89,    90.25, 91.5,  92.75, 94,    95.25, 96.5, 97.75, 83,   84.25, 85.5, 86.75, 88,    89.25,
                                        90.5,  91.75, 93,    94.25, 95.5,  96.75, 82,    83,   84,    85,   86,    87,   88,    89,    90.25,
                                        91.5,  92.75, 94,    81,    82.5,  84,    85.5,  87,   88.5,  90,   91.5,  93,   94.5,  96,    97.5});
    t.ssv.ofPremium.push_back({{}, 0});
    return t;
}

// Payouts that rise every third year, and guaranteed additions in place of bonus.
PlanTraits Plan196()
{
    PlanTraits t = Traditional(196);
    t.modeRebate = {{{.modes = Y}, -2}, {{.modes = H}, -1}};
    t.sumRebate = {{{.sum = {1'00'000, Below(2'00'000)}}, -2}, {{.sum = {2'00'000, Below(5'00'000)}}, -3.5}, {{.sum = {5'00'000, Most}}, -5}};
    t.sumChecks = {{111, Of::SumAssured, Is::NotMultiple, {5'000}},
                   {182, Of::SumAssured, Is::Below, {75'000}, {.modes = E}},
                   {5, Of::SumAssured, Is::Below, {50'000}, {.modes = AnyMode - E}}};
    t.messageChecks = {{183, Of::LastBirthday, Is::Equal, {14}}};
    t.accident.ceiling = 0;

    t.additions.form = Additions::Simple;
    t.additions.until = Additions::AsOnDate;
    t.additions.percent = {{{.term = Only(9)}, 6.5}, {{}, 7}};
    t.additions.text = {{{.term = Only(9)}, "65"}, {{.term = Only(12)}, "70"}};
    t.loyalty.onlyAtMaturity = true;
    t.periodicPayouts = true;
    t.payouts = {{Payout::MonthsFromStart, 36, 15, Only(9)},
                 {Payout::MonthsFromStart, 36, 10},
                 {Payout::MonthsFromStart, 72, 25, Only(9)},
                 {Payout::MonthsFromStart, 72, 20},
                 {Payout::MonthsFromStart, 108, 30}};
    t.maturity = {.parts = WithAdditions | WithLoyalty, .lessPayouts = true, .unpaidYearsToo = true, .onlyTerms = {9, 12}};
    t.paidUp.lessBenefits = true;
    t.gsv.benefits = 30;
    t.gsv.notBelowZero = false;
    return t;
}

class TDMPlan196 : public TDMPlan {
public:
    TDMPlan196() : TDMPlan(Plan196()) {}

    // As far as premiums are paid; once all are, as far as time has gone.
    Money CalcGuaranteedAddition(const BenefitArgs& args, QDate upTo) const override
    {
        BenefitArgs then = args;
        if (upTo < args.DOC.addYears(args.PremiumPayingTerm)) then.AsOnDate = upTo;
        return TDMPlan::CalcGuaranteedAddition(then, upTo);
    }
};

// A single premium that comes back at the end; surrender values are shares of it.
PlanTraits Plan816()
{
    PlanTraits t = Traditional(816);
    t.switches.FMaturityAmountMarked = t.switches.FOffersClassExtra = t.switches.FHasBenefitIllustration = true;
    t.backdating = Backdating::Rounded;
    t.serviceTax = Always;
    t.notes = {"IDS_40"};
    t.payoutList = ListTraits::YearlyPayouts;
    t.modeRebate = {};
    t.sumRebateOf = PremiumTraits::OfRate;
    t.sumRebate = {{{.term = Only(9), .sum = {1'50'000, Most}}, -8},  {{.term = Only(9), .sum = {75'000, Most}}, -6},
                   {{.term = Only(12), .sum = {2'00'000, Most}}, -6}, {{.term = Only(12), .sum = {1'00'000, Most}}, -4},
                   {{.term = Only(15), .sum = {3'00'000, Most}}, -5}, {{.term = Only(15), .sum = {1'50'000, Most}}, -3}};
    t.leastSum = {{{.term = Only(9)}, {35'000}}, {{.term = Only(12)}, {50'000}}, {{.term = Only(15)}, {70'000}}};
    t.sumChecks = {{111, Of::SumAssured, Is::NotMultiple, {5'000}},
                   {272, Of::SumAssured, Is::Below, {35'000}, {.term = Only(9)}},
                   {95, Of::SumAssured, Is::Below, {50'000}, {.term = Only(12)}},
                   {273, Of::SumAssured, Is::Below, {70'000}, {.term = Only(15)}}};
    t.sumChoices = "75000,100000,150000,200000,300000";
    t.policyChecks.push_back({.lines = {{183, Of::LastBirthday, Is::Below, {15}}}});
    t.accident.ceiling = 0;
    t.benefitSum.percent = 0;

    const PlanTraits forerunner = Plan175();
    t.periodicPayouts = true;
    t.payouts = forerunner.payouts;
    t.maturity = forerunner.maturity;
    // By the policy year that runs, or that has just ended at maturity.
    t.loyalty.at8Percent = {{{.term = Only(9), .yearsInForce = Only(9)}, 100},
                            {{.term = Only(12), .yearsInForce = Only(12)}, 150},
                            {{.term = Only(15), .yearsInForce = Only(15)}, 210}};
    for (int year = 5; const int rate : {50, 60, 70, 100, 110, 120, 150, 160, 170, 210})
        t.loyalty.at8Percent.push_back({{.yearsInForce = Only(year++)}, rate});
    t.loyalty.leastYears = 5;
    t.death.parts = WithLoyalty | WithAccident;

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    t.paidUp.form = PaidUp::OnePremium;
    t.gsv.rate = {{{.policyYear = Only(1)}, 70}, {{}, 90}};
    t.gsv.benefits = 100;
    t.gsv.notBelowZero = false;
    t.ssv = forerunner.ssv;
    t.loan.fromMonth = 12;
    t.loan.percent = {{{}, 60}};
    t.loan.percentInArrears = {};
    return t;
}
}

Modules MoneyBackPlans()
{
    return {{73, Data<Plan73>},
            {74, Data<Plan74>},
            {75, New<TDMPlan75>},
            {76, Data<Plan76>},
            {93, Data<Plan93>},
            {123, Data<Plan123>},
            {124, Data<Plan124>},
            {125, Data<Plan125>},
            {126, Data<Plan126>},
            {128, Data<Plan128>},
            {154, Data<Plan154To157<154, 12>>},
            {155, Data<Plan154To157<155, 15>>},
            {156, Data<Plan154To157<156, 20>>},
            {157, Data<Plan154To157<157, 25>>},
            {175, Data<Plan175>},
            {196, New<TDMPlan196>},
            {816, Data<Plan816>}};
}

}
