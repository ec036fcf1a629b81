/*
 * Checks the bonuses and additions a plan credits: accrued, vested, interim, final, guaranteed and
 * loyalty. The tests build a policy with On, vary one date or rate and compare amounts worked out
 * by hand from rates per thousand, so a rate of 42 is 4,200 a year on 1,00,000, or 350 a month.
 * The declaration date kept in the Company table parts vested from interim bonus, and DeclareUpTo
 * moves it. The tariff keeps what it has read, so the helpers that change it by SQL call
 * ForgetTariff before a plan is asked.
 */
#include "fixtures/EveryPlan.h"
#include "plans/PlanTest.h"
#include "platform/system/Today.h"
#include <set>

namespace plans {
namespace {

// Plan 14 earns, by the starter tariff, for 16 to 20 years: 45 in 2005, 40 in 2006, then 42; 2013 and the years from 2016 on are not
// declared. Policies of April 2001 to March 2006 got 15 once more in 2016.
class BonusTest : public PlanTest {
protected:
    // Today is fixed after 1 June 2025, the end of the policy that On builds, so results don't
    // depend on the day the tests run.
    const ClockAt clock{QDate(2030, 1, 1)};
    const std::unique_ptr<TDMPlan> plan = MakePlan(14);

    // A policy of 1 June 2005 over 20 years for 1,00,000.
    static BenefitArgs On(QDate asOn, QDate fup = {})
    {
        BenefitArgs args{Policy(30, 20, 1'00'000)};
        args.AsOnDate = asOn;
        // Without a date of its own the first unpaid premium falls on the day asked for, so the
        // policy is paid up to that day.
        args.FUP = fup.isValid() ? fup : asOn;
        return args;
    }
    // A plan without profit that adds 50 ‰ a year.
    TDMPlan WithAdditions(const std::function<void(PlanTraits&)>& change = [](PlanTraits&) {})
    {
        db->Run("update InsurancePlan set GuranteedAddition = 50, LoyaltyAdditionType = 'LOY' where PlanInternalNo = 12");
        ForgetTariff();
        PlanTraits traits = Traditional(12);
        // A fixed rate of 50 without rebates makes the yearly premium 5,000 for 1,00,000. The
        // loyalty test relies on this figure.
        traits.fixedRate = 50;
        traits.modeRebate = traits.sumRebate = {};
        // The caller's change comes last, so it can override what is set above.
        change(traits);
        return TDMPlan(traits);
    }
    void DeclareUpTo(const char* date)
    {
        db->Run("update Company set BonusVestedUpto = :date where CompanyShortName = 'LIC'", {{"date", QDate::fromString(date, Qt::ISODate)}});
        ForgetTariff();
    }
};

TEST_F(BonusTest, AddsUpWhatWasDeclared)
{
    // Years without a declared rate take the 42 declared before them. That is how the twelve years
    // to June 2017 have 42 ten times, with 2013 and 2016 among them. Eleven months of 45 make
    // 41.25 per thousand, or 4,125.
    const struct {
        QDate date;
        Money bonus;
    } cases[] = {{{2006, 5, 31}, 4'125},     // eleven months of the first year
                 {{2010, 6, 1}, 21'100},     // 45 + 40 + 3 x 42
                 {{2010, 12, 1}, 23'200},    // and half a year
                 {{2017, 6, 1}, 52'000}};    // 45 + 40 + 10 x 42 + 15 once
    for (const auto& c : cases) EXPECT_EQ(plan->CalcAccruedBonus(On(c.date), c.date), c.bonus) << c.date.toString().toStdString();
}

TEST_F(BonusTest, TakesEnteredRatesWhereNoneIsDeclared)
{
    // An entered rate replaces the 42 in the two undeclared years and leaves declared ones alone.
    // The increase is counted from 2005: with 1 a year, 2013 gets 53 and 2016 gets 56, so 421 +
    // 109 + 15 = 545 per thousand. With -10 both would fall below zero and count as nothing.
    const struct {
        Money rate, increase, bonus;
    } cases[] = {{45, 0, 52'600},       // 421 declared, 2 x 45, 15 once
                 {45, 1, 54'500},       // 45 + 8 in 2013, 45 + 11 in 2016
                 {45, -10, 43'600}};    // no year takes anything away
    for (const auto& c : cases) {
        BenefitArgs args = On({2017, 6, 1});
        args.BonusRate = c.rate;
        args.BonusIncreaseRate = c.increase;
        EXPECT_EQ(plan->CalcAccruedBonus(args, args.AsOnDate), c.bonus) << c.increase;
    }
}

TEST_F(BonusTest, FollowsTheIllustration)
{
    AddRows("IllustrationBonus",
            {"PlanInternalNo\tFromTerm\tToTerm\tFromSA\tToSA\tOption4Percent\tOption8Percent", "14\t16\t99\t0\t999999999\t18\t46"});
    BenefitArgs args{Policy(30, 20, 1'00'000, "Y", {2020, 6, 1})};
    // Five years of 18 or 46 per thousand from the illustration table give 9,000 or 23,000. The
    // declared basis doesn't use that table and goes on with 42, as no year from 2020 on is
    // declared.
    for (const auto& [basis, bonus] :
         {std::pair(Assumptions::At4Percent, 9'000), {Assumptions::At8Percent, 23'000}, {Assumptions::Declared, 21'000}}) {
        args.IllustrationBasis = basis;
        EXPECT_EQ(plan->CalcAccruedBonus(args, {2025, 6, 1}), bonus);
    }
}

TEST_F(BonusTest, VestsAfterSomeYears)
{
    // The years needed depend on the dates. Two are enough for a policy of 1970 and three for one
    // of May 2000, but on 31 March 2002 a policy of January 1998 with more than four years isn't
    // vested yet.
    const struct {
        QDate doc, on;
        bool vested;
    } cases[] = {{{2000, 5, 1}, {2002, 5, 1}, false},
                 {{2000, 5, 1}, {2003, 5, 1}, true},
                 {{1970, 1, 1}, {1972, 1, 1}, true},
                 {{1998, 1, 1}, {2002, 3, 31}, false},
                 {{1997, 1, 1}, {2002, 3, 31}, true}};
    for (const auto& c : cases) EXPECT_EQ(plan->IsBonusVested(c.doc, c.on), c.vested) << c.on.toString().toStdString();
    EXPECT_FALSE(TDMPlan(Traditional(12)).IsBonusVested({2000, 5, 1}, {2010, 5, 1}));    // without profit
}

TEST_F(BonusTest, VestedBonusCountsYearsPaid)
{
    // Two years are too few for vesting, so nothing is paid although bonus has accrued.
    EXPECT_EQ(plan->CalcVestedBonus(On({2007, 6, 1})), 0);
    // Complete years count, by the day asked for and by the premiums paid: five in both lines, 45
    // + 40 + 3 x 42 = 211 per thousand. The quarter begun here and the half year paid in the next
    // line add nothing.
    EXPECT_EQ(plan->CalcVestedBonus(On({2010, 9, 1}, {2011, 6, 1})), 21'100);
    EXPECT_EQ(plan->CalcVestedBonus(On({2014, 6, 1}, {2010, 12, 1})), 21'100);
    EXPECT_EQ(plan->CalcVestedBonus(On({2028, 6, 1}, {2025, 6, 1})), plan->CalcVestedBonus(On({2025, 6, 1})));    // none after the end
    // Nine years: 45 + 40 + 7 x 42 = 379 per thousand.
    EXPECT_EQ(plan->CalcVestedBonus(On({2014, 6, 1})), 37'900);
    // A declaration up to 31 March 2010 reaches to the policy's next anniversary, 1 June 2010, and
    // so covers five years.
    DeclareUpTo("2010-03-31");    // what comes after it isn't vested yet
    EXPECT_EQ(plan->CalcVestedBonus(On({2014, 6, 1})), 21'100);
}

// In the leap year of the last declaration its anniversary is the 29th again.
TEST_F(BonusTest, OfAPolicyThatBeganOnALeapDayLacksNoMonth)
{
    DeclareUpTo("2012-03-31");
    std::vector<Money> bonuses;
    // The policy of the 28th is the yardstick for the one of the 29th.
    for (const int day : {28, 29}) {
        BenefitArgs args{Policy(30, 20, 1'00'000, "Y", {2004, 2, day})};
        args.AsOnDate = args.FUP = QDate(2014, 3, 1);
        bonuses.push_back(plan->CalcVestedBonus(args));
    }
    // Two zeros would be equal as well, so the amount must be there first.
    EXPECT_GT(bonuses[0], 0);
    EXPECT_EQ(bonuses[1], bonuses[0]);
}

// Plan 184 pays its bonus five years before the end.
TEST_F(BonusTest, IsPaidOutAsItWasToldWhateverIsDeclared)
{
    DeclareUpTo("2012-03-31");
    for (const auto& [planNo, paidTo, day] : {std::tuple(14, QDate(2020, 6, 1), QDate(2025, 6, 1)), {184, {2020, 6, 1}, {2020, 6, 1}}}) {
        const auto paid = [&] { return FindPlan(planNo)->CalcMaturityValue(On(day, paidTo)); };
        // The first value is worked out with today in 2030, the second with today on the eve of
        // the payment. A payment told in advance must not change once the day has passed.
        const Money onTheDay = paid();
        const ClockAt before{day.addDays(-1)};
        EXPECT_EQ(onTheDay, paid()) << planNo;
    }
}

TEST_F(BonusTest, InterimBonusOfTheRunningYear)
{
    // Six months since the anniversary at 350 each. On the anniversary itself no month is open.
    EXPECT_EQ(plan->CalcInterimBonus(On({2010, 12, 1})), 2'100);
    EXPECT_EQ(plan->CalcInterimBonus(On({2010, 6, 1})), 0);
    BenefitArgs paid = On({2012, 6, 1}, {2010, 6, 1});
    // The five premium years ended in June 2010. With nothing left to pay, the anniversary brings
    // twelve months, 12 x 350, where the policy above got none.
    paid.PremiumPayingTerm = 5;
    EXPECT_EQ(plan->CalcInterimBonus(paid), 4'200);
    DeclareUpTo("2009-03-31");
    // The declaration reaches to the anniversary of June 2009, which leaves eighteen months: 18 x
    // 350.
    EXPECT_EQ(plan->CalcInterimBonus(On({2010, 12, 1})), 6'300);          // since 1 June 2009
    EXPECT_EQ(WithAdditions().CalcInterimBonus(On({2010, 12, 1})), 0);    // The additions count these months themselves.
}

TEST_F(BonusTest, InterimBonusBeginsWhereTheVestedOneEnds)
{
    const struct {
        const char* declaredUpTo;
        QDate paidTo;
        // Both counts are in months. Vested ones run from June 2005 to the anniversary after the
        // declaration, interim ones from there to the paid-up date, even where that lies after the
        // day asked for. With 2010-03-31 and March 2012 these are 60 and 21.
        int vested, interim;    // months
    } cases[] = {{"2011-03-31", {2012, 6, 1}, 72, 12},
                 {"2010-03-31", {2012, 6, 1}, 60, 24},
                 {"2010-03-31", {2012, 3, 1}, 60, 21},
                 {"2010-07-31", {2012, 3, 1}, 72, 9},    // ten months before the anniversary
                 {"2010-07-31", {2012, 6, 1}, 72, 12}};
    for (const auto& c : cases) {
        DeclareUpTo(c.declaredUpTo);
        const BenefitArgs args = On({2011, 12, 1}, c.paidTo);
        // Sixty months are worth 21,100, and each month after them adds 350, so 72 months give
        // 25,300.
        EXPECT_EQ(plan->CalcVestedBonus(args), 21'100 + (c.vested - 60) * 350) << c.declaredUpTo;
        EXPECT_EQ(plan->CalcInterimBonus(args), c.interim * 350) << c.declaredUpTo << ' ' << c.paidTo.toString().toStdString();
    }
    // The declaration of the last case still holds here: vested to June 2011 and paid to June
    // 2012, hence twelve months.
    const ClockAt before{QDate(2011, 1, 1)};    // nor does it depend on the month when a later day is asked for
    for (const QDate day : {QDate(2011, 12, 1), QDate(2012, 3, 1)}) EXPECT_EQ(plan->CalcInterimBonus(On(day, {2012, 6, 1})), 4'200);
}

TEST_F(BonusTest, InterimBonusLeavesOutWhatIsVestedAndWhatWasNeverEarned)
{
    DeclareUpTo("2004-03-31");
    const BenefitArgs paidHalfAYear = On({2014, 2, 1}, {2012, 12, 1});
    // From June 2005 to December 2012 are 90 months. Counting from the declaration of 2004 would
    // add months before the policy existed.
    EXPECT_EQ(plan->CalcInterimBonus(paidHalfAYear), 90 * 350) << "since the policy began, not since the declaration";
    // The bonus of this plan starts after five years, and vests with the months of the last one.
    const auto late = MakePlan(160);
    EXPECT_EQ(late->CalcVestedBonus(paidHalfAYear), 10'000);
    // The vested bonus holds these months already, and an interim one would pay them twice.
    EXPECT_EQ(late->CalcInterimBonus(paidHalfAYear), 0);
}

// These plans earn additions for five years, and bonus afterwards.
TEST_F(BonusTest, InterimBonusBeginsWithTheYearsThatEarnBonus)
{
    sample::LoadTariffOfEveryPlan(*db);
    const QDate anniversary(2010, 6, 1), before = anniversary.addDays(-1);
    for (const int planNo : {812, 818}) {
        const auto plan = MakePlan(planNo);
        const struct {
            QDate day, paidTo;
            int months;
        } cases[] = {{before, anniversary, 0}, {anniversary, anniversary, 0}, {before, {2010, 12, 1}, 6}, {anniversary, {2011, 6, 1}, 12}};
        // The additions end on 1 June 2010, so months paid beyond that day earn interim bonus, and
        // those before it none.
        for (const auto& c : cases) {
            const BenefitArgs args = On(c.day, c.paidTo);
            // With a rate of zero the comparison below would hold whatever months were counted.
            EXPECT_GT(plan->GetInterimBonusRate(args), 0);
            EXPECT_EQ(plan->CalcInterimBonus(args), plan->GetInterimBonusRate(args) * 100 * c.months / 12) << planNo << ' ' << c.months;
        }
        // Additions hand over to bonus overnight, and the surrender value must show no step
        // between the two days.
        const Money value = plan->CalcSpecialSurrenderValue(On(before, anniversary));
        EXPECT_GT(value, 0);
        EXPECT_EQ(plan->CalcSpecialSurrenderValue(On(anniversary, anniversary)), value) << planNo;
    }
}

// These plans earn their bonus late, and by the month while premiums are paid.
TEST_F(BonusTest, TheLastPremiumTakesNoVestedBonus)
{
    for (const auto& [planNo, term] : {std::pair(160, 15), {162, 10}, {167, 10}, {169, 10}}) {
        const auto late = MakePlan(planNo);
        // Each policy ends on 1 June 2015, whatever its term, so they all meet the same
        // declaration.
        BenefitArgs args{Policy(30, term, 10'00'000, "M", {2015 - term, 6, 1})};
        // One monthly premium is still unpaid here: for ten years this is month 119, 1 May 2015.
        // Moving the first unpaid date to the end of the term then pays it, and the vested bonus
        // must stay the same.
        args.AsOnDate = args.FUP = args.DOC.addMonths(12 * term - 1);
        const Money before = late->CalcVestedBonus(args);
        args.FUP = args.DOC.addYears(term);
        EXPECT_EQ(late->CalcVestedBonus(args), before) << planNo;
        // Going back to the last anniversary takes away the months since then, which shows that
        // they were counted above.
        args.AsOnDate = args.DOC.addYears(term - 1);
        EXPECT_GT(before, late->CalcVestedBonus(args)) << planNo << ": the months since the anniversary";
    }
}

TEST_F(BonusTest, FinalAdditionalBonusByYears)
{
    db->Run("update InsurancePlan set FinalAdditionalBonusType = 'FAB' where PlanInternalNo = 14");
    // An empty upper end is open. At 1,00,000 the fifteenth year earns 20 per thousand, or 2,000,
    // and from the sixteenth on 30.5 applies, or 3,050.
    AddRows("FinalAdditionalBonus", {"FinalAdditionalBonusType\tPremiumPaidFrom\tPremiumPaidTo\tSumAssuredFrom\tSumAssuredTo\tRate",
                                     "FAB\t15\t15\t0\t\t20", "FAB\t16\t\t0\t200000\t30.5", "FAB\t16\t\t200000.01\t\t40"});
    PlanTraits traits = Traditional(14);
    traits.finalBonusAt8 = {{{.yearsInForce = Only(15)}, 5}};
    const TDMPlan own(traits);
    for (const auto& [years, bonus] : {std::pair(14, 0), {15, 2'000}, {40, 3'050}}) {
        BenefitArgs args = On({2025, 6, 1});
        args.Years = years;
        EXPECT_EQ(own.CalcFinalAdditionalBonus(args), bonus) << years;
        args.IllustrationBasis = Assumptions::At8Percent;
        // An illustration at 8 % takes the plan's own rule and not the table: 5 per thousand at
        // exactly 15 years, otherwise nothing. At 4 % there is no rule, so the result is zero.
        EXPECT_EQ(own.CalcFinalAdditionalBonus(args), years == 15 ? 500 : 0);
        args.IllustrationBasis = Assumptions::At4Percent;
        EXPECT_EQ(own.CalcFinalAdditionalBonus(args), 0);
    }
}

TEST_F(BonusTest, GuaranteedAdditions)
{
    const TDMPlan added = WithAdditions();
    BenefitArgs args = On({2010, 12, 1});
    // Five and a half years of 5,000. NoInterimBonus then drops the half year.
    EXPECT_EQ(added.CalcGuaranteedAddition(args, args.FUP), 27'500);    // 66 months
    args.NoInterimBonus = true;
    EXPECT_EQ(added.CalcGuaranteedAddition(args, args.FUP), 25'000);
    // All premiums are paid: the running year counts in full. Whoever dies on an anniversary has begun the next year.
    BenefitArgs paid = On({2012, 9, 1}, {2010, 6, 1});
    paid.PremiumPayingTerm = 5;
    const struct {
        QDate day;
        // On 1 June 2012 seven years are complete, and death on that day counts the eighth as
        // well. A day later the eighth is running and counts for both. The term of 20 is the
        // limit.
        int years, onDeath;
    } cases[] = {{{2010, 6, 1}, 5, 6}, {{2012, 6, 1}, 7, 8},   {{2012, 6, 2}, 8, 8},
                 {{2012, 9, 1}, 8, 8}, {{2025, 3, 1}, 20, 20}, {{2025, 6, 1}, 20, 20}};
    for (const auto& c : cases)
        for (const bool onDeath : {false, true}) {
            paid.AsOnDate = c.day;
            paid.OnDeath = onDeath;
            EXPECT_EQ(added.CalcGuaranteedAddition(paid, paid.FUP), (onDeath ? c.onDeath : c.years) * 5'000) << c.day.toString().toStdString();
        }
    EXPECT_EQ(plan->CalcGuaranteedAddition(args, args.FUP), 0);    // with profit
}

// Overnight they grow by those of a year at most, while premiums are paid and after the last one, for the holder and for his heirs.
TEST_F(BonusTest, GuaranteedAdditionsNeverJumpByMoreThanAYears)
{
    sample::LoadTariffOfEveryPlan(*db);
    // Some plans have theirs from the insurer's tariff only.
    db->Run("update InsurancePlan set GuranteedAddition = 60 where GuranteedAddition = 0 and WithProfit = 0");
    ForgetTariff();
    const QDate doc(2005, 6, 1);
    std::set<int> grown, jumped;
    const auto check = [&](const TDMPlan& of, BenefitArgs args) {
        const int no = of.traits.planNo, step = args.Mode == "P" ? 12 : GetModeMonths(args.Mode);
        // The largest rate of the plan is the limit for a year's growth. The plan row holds it per
        // thousand, hence the division by ten, while the lines of the rule hold per cent.
        const Additions& rule = of.traits.additions;
        Money percent = rule.form == Additions::PlanRow ? of.Row().GuranteedAddition / 10 : Money();
        for (const auto& line : rule.percent) percent = std::max(percent, line.value);
        if (no == 847 || no == 848) percent = 5.5;    // from the sixth year on
        Money before;
        // Amounts can jump at the turn of a month, so the eve, the day and the day after are
        // looked at in turn.
        for (int month = 0; month < 12 * args.Term; ++month)
            for (const int days : {-1, 0, 1}) {
                args.AsOnDate = doc.addMonths(month).addDays(days);
                if (args.AsOnDate < doc) continue;
                // Premiums are paid on the day they fall due. With yearly ones, month 12 makes 11
                // / 12 + 1 = 1 instalment on the eve and 12 / 12 + 1 = 2 on the day. The next line
                // stops this at the end of the premium years.
                const int instalments = (month - (days < 0)) / step + 1;
                args.FUP = std::min(doc.addMonths(instalments * step), doc.addYears(args.PremiumPayingTerm));
                // The heirs get additions up to the paid-up date, the holder no further than the
                // day asked for.
                const Money now = of.CalcGuaranteedAddition(args, args.OnDeath ? args.FUP : std::min(args.FUP, args.AsOnDate));
                // Compound additions are also earned on those credited before, so the limit grows
                // with them.
                const Money ofAYear = Percent(args.SumAssured + (rule.form == Additions::Compound ? before : Money()), percent);
                if (now > before) grown.insert(no);
                // One rupee is left for rounding. The set lets each plan be reported once, not on
                // each day it fails.
                if (now - before > ofAYear + 1 && jumped.insert(no).second)
                    ADD_FAILURE() << "plan " << no << ", " << args << ", paid for " << args.PremiumPayingTerm << " years, "
                                  << (args.OnDeath ? "on death " : "") << "on " << args.AsOnDate.toString(Qt::ISODate).toStdString() << ": " << now
                                  << " for " << before;
                before = now;
            }
    };
    for (const TDMPlan* of : sample::EveryPlan())
        for (const int age : {0, 30}) {
            const std::vector<int> terms = sample::TermsFor(*of, doc, age);
            if (terms.empty()) continue;
            // The shortest, the middle and the longest term stand for the rest. The set merges
            // them where a plan has fewer than three.
            for (const int term : std::set{terms.front(), terms[terms.size() / 2], terms.back()})
                for (BenefitArgs args : sample::ProposalsFor(*of, doc, age, term))
                    for (const bool onDeath : {false, true}) {
                        args.OnDeath = onDeath;
                        check(*of, args);
                    }
        }
    // If additions came out as zero throughout, nothing could jump, so more than fifty plans must
    // have shown growth.
    EXPECT_GT(grown.size(), 50u);
}

TEST_F(BonusTest, GuaranteedAdditionsByYear)
{
    // 5 % for five years, then 5.5 %.
    const TDMPlan simple = WithAdditions([](PlanTraits& t) {
        t.additions.form = Additions::Simple;
        // The second line has no condition and takes the years which the first leaves over.
        t.additions.percent = {{{.policyYear = {1, 5}}, 5}, {{}, 5.5}};
    });
    EXPECT_EQ(simple.CalcGuaranteedAddition(On({2012, 12, 1}), {2012, 12, 1}), 38'750);    // 5 x 5,000 + 2.5 x 5,500
    // At most five years, those of a plan with profit.
    PlanTraits first = Traditional(14);
    // A plan with profit earns no guaranteed additions unless this is set. The limit then cuts
    // seven and a half years to five: 5 x 5,000.
    first.additions.withProfitToo = true;
    first.additions.mostYears = 5;
    db->Run("update InsurancePlan set GuranteedAddition = 50 where PlanInternalNo = 14");
    ForgetTariff();
    EXPECT_EQ(TDMPlan(first).CalcGuaranteedAddition(On({2012, 12, 1}), {2012, 12, 1}), 25'000);
}

TEST_F(BonusTest, LoyaltyAddition)
{
    const TDMPlan loyal = WithAdditions();
    // The basis tells how a rate of 10 is used: S and M take it once, 10 per thousand of 1,00,000,
    // and Y and N once for each of the 20 years. An unknown basis gives nothing. P lets each
    // premium grow at 5 % a year, so the one of 2005 has earned 788 after three years.
    const struct {
        const char* basis;
        Money rate, addition;
    } cases[] = {{"S", 10, 1'000}, {"Y", 10, 20'000}, {"M", 10, 1'000}, {"N", 10, 20'000},
                 {"X", 10, 0},     {"S", 0, 0},       {"P", 5, 1'550}};    // three premiums of 5,000: 788 + 512 + 250
    for (const auto& c : cases) {
        BenefitArgs args = On({2008, 6, 1});
        args.Years = 20;
        args.LoyaltyRate = c.rate;
        args.LoyaltyBasis = c.basis;
        EXPECT_EQ(loyal.CalcLoyaltyAddition(args), c.addition) << c.basis;
        args.HasLoyaltyAddition = false;
        EXPECT_EQ(loyal.CalcLoyaltyAddition(args), 0);
    }
    // Premiums of a limited payment end before the term, whatever day is named as the first unpaid one.
    const auto ofLimitedPayment = [&](QDate firstUnpaid) {
        BenefitArgs args = On({2025, 6, 1});
        args.PremiumPayingTerm = 5;
        args.FUP = firstUnpaid;
        args.Years = 20;
        args.LoyaltyRate = 5;
        args.LoyaltyBasis = "P";
        return loyal.CalcLoyaltyAddition(args);
    };
    // The amount must not be zero, or the equality below would prove nothing.
    EXPECT_GT(ofLimitedPayment({2010, 6, 1}), 0);
    EXPECT_EQ(ofLimitedPayment({2025, 6, 1}), ofLimitedPayment({2010, 6, 1}));
    // No rate is entered now, so the plan's default of 7 per thousand a year applies: 9 x 700 =
    // 6,300 and 13 x 700 = 9,100. In years 10 to 12 the Loyalty row comes first and gives its 200
    // per thousand once, 20,000.
    db->Run("update PlanDefaultValue set LoyaltyAmount = 7, LoyaltyBasedOn = 'Y' where PlanInternalNo = 12");
    AddRows("Loyalty",
            {"PlanInternalNo\tMinimumSumAssured\tMaximumSumAssured\tMinimumAge\tMaximumAge\tMinimumYear\tMaximumYear\tFromTerm\tToTerm\tRate",
             "12\t0\t999999999\t0\t99\t10\t12\t0\t99\t200"});
    for (const auto& [years, addition] : {std::pair(9, 6'300), {10, 20'000}, {13, 9'100}}) {
        BenefitArgs args = On({2018, 6, 1});
        args.Years = years;
        EXPECT_EQ(loyal.CalcLoyaltyAddition(args), addition) << years;
    }
}

TEST_F(BonusTest, NotesSayWhatWasAssumed)
{
    PlanTraits traits = Traditional(12);
    traits.notes = {"IDS_40"};
    traits.loyaltyNotes = {"IDS_30"};
    const TDMPlan noted(traits);
    QStringList notes;
    noted.AddLoyaltyNote({.LoyaltyRate = 5, .LoyaltyBasis = "P"}, notes);
    noted.AddLoyaltyNote({.LoyaltyRate = 12.4, .LoyaltyBasis = "Y"}, notes);
    // Without a rate there is no sentence about it, but the plan's own loyalty note is still
    // added, as it is on each call.
    noted.AddLoyaltyNote({}, notes);
    noted.AddPlanNotes(notes);
    const QString own = "The bonus shown does not include the final additional bonus.";
    EXPECT_EQ(notes, (QStringList{"Loyalty Rate is assumed to be Calculated at 5.00 % p.a. of the premium", own,
                                  "Loyalty Rate is assumed to be Calculated at Rs 12 per thousand Sum Assured", own, own,
                                  "Premium includes G.S.T. 1st Year G.S.T. is 4.5% & thereafter 2.25%"}));
}

TEST_F(BonusTest, RiskAndVestingOfAChild)
{
    PlanTraits traits = Traditional(12);
    traits.riskStart = {{{.age = {0, 4}}, {.untilAge = 7}}, {{.age = {5, 10}}, {.years = 2}}};
    traits.vesting = {.form = Vesting::AtAge, .age = 18};
    const TDMPlan child(traits);
    // A rule may set several limits, and the earliest counts. At age 3 two years come before the
    // eighth birthday, at age 7 one year to age 8 comes first, and then a day is taken off. The
    // plan built above keeps the earlier rules.
    traits.riskStart = {{{.age = {0, 7}}, {.untilAge = 8, .years = 2, .daysLess = 1}}};
    traits.vesting.onBirthday = true;
    const TDMPlan other(traits);
    const struct {
        // At age 3 the first plan's risk starts 7 - 3 = 4 years on and vesting comes after 18 - 3
        // = 15. At 11 no risk rule fits, so the policy's first day counts, and at 30 vesting falls
        // on that day too.
        int age;
        QDate risk, earlier;
        QDate vesting;
    } cases[] = {{3, {2009, 6, 1}, {2007, 5, 31}, {2020, 6, 1}},
                 {7, {2007, 6, 1}, {2006, 5, 31}, {2016, 6, 1}},
                 {11, {2005, 6, 1}, {2005, 6, 1}, {2012, 6, 1}},
                 {30, {2005, 6, 1}, {2005, 6, 1}, {2005, 6, 1}}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(c.age, 20, 1'00'000);
        // Moving the birthday off the policy's anniversary lets the two kinds of vesting date
        // differ.
        policy.HolderBirthDate = policy.HolderBirthDate.addDays(-100);
        EXPECT_EQ(child.GetBonusCalcDate(policy), c.risk) << c.age;
        EXPECT_EQ(other.GetBonusCalcDate(policy), c.earlier) << c.age;
        EXPECT_EQ(child.GetVestingDate(policy), c.vesting) << c.age;
        // By birthday the date isn't held back to the policy's start: for the holder of 30 it lies
        // before it.
        EXPECT_EQ(other.GetVestingDate(policy), policy.HolderBirthDate.addYears(18)) << c.age;
    }
    // A plan without a vesting rule gives an invalid date, which callers have to expect.
    EXPECT_FALSE(plan->GetVestingDate(Policy(30, 20, 0)).isValid());
}

}
}
