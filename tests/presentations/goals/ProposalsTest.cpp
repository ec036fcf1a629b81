/*
 * Checks what the goals propose: plans and terms, the sums that meet an amount or a budget, and
 * the refusal of a wish that cannot be met. Nearly every test turns a wish from Wanting into a
 * proposal with Made and measures it with Reached or an outcome. That a sum is the least possible
 * is shown by lowering it with Stepped and finding the amount missed. The fixture holds the day at
 * goalDay and loads a sample tariff, on which the exact figures depend. A test that alters the
 * tariff calls ForgetTariff before it calculates.
 */
#include "core/Amounts.h"
#include "lines/Riders.h"
#include "presentations/goals/GoalTest.h"
#include "support/Refusal.h"

using testing::ElementsAre;

namespace goals {
namespace {

class Proposals : public testing::Test {
protected:
    Proposals() { sample::LoadTariff(*db); }

    // A refusal from either step reaches the caller, on which the test of invalid wishes relies.
    static Proposal Made(int goal, const Wish& wish)
    {
        FindGoal(goal)->Validate(wish);
        return FindGoal(goal)->Calculate(wish);
    }
    // Zero stands for not asked. Tests fill either the amount or the budget, and goal 11 can do
    // with neither because its milestones carry amounts.
    static Wish Wanting(int goal, int age, Money amount, Money budget = 0)
    {
        Wish wish = UsualWish(goal, age);
        wish.Amount = amount;
        wish.PremiumBudget = budget;
        return wish;
    }
    // Plan, term and instalments of each line: "814/30x7".
    static QString Shape(const Proposal& proposal)
    {
        QStringList shape;
        for (const PlanLine& line : proposal)
            shape << QString("%1/%2").arg(line.PlanInternalNo).arg(line.Term) +
                         (line.InstallmentPeriod > 1 ? 'x' + QString::number(line.InstallmentPeriod) : "");
        return shape.join(' ');
    }
    // What the amount of a wish is to be compared with.
    static Money Reached(int goal, const Wish& wish, const Proposal& proposal)
    {
        // Goal 9 is measured by the cover of its first line and goal 14 by the payment at its
        // first stage. For the rest the computed return counts.
        const Outcome outcome = FindGoal(goal)->OutcomeOf(wish, proposal);
        return goal == 9 ? proposal[0].SumAssured : goal == 14 ? outcome.milestones[0].Amount : outcome.ComputedReturn;
    }
    // Recalculates each line with its sum moved by that many steps of its own plan, down if
    // negative. With -1 and a step of 5,000, a sum of 2,00,000 becomes 1,95,000.
    static Proposal Stepped(Proposal proposal, int steps)
    {
        for (PlanLine& line : proposal) {
            if (line.PlanInternalNo == 189) {    // It is bought with what the line before it yields.
                // The loop has already moved the first line, so its new maturity amount counts.
                // Price and tax together must fit into it: at a tax of 3 percent, 1,03,000 leaves
                // a price of 1,00,000.
                line = WithSum(line, RoundAmount(Money::MulDiv(proposal[0].MaturityAmount, 100, 100 + TaxPercent(line))));
                continue;
            }
            line = WithSum(line, line.SumAssured + steps * line.Plan()->GetMultipleOf());
        }
        return proposal;
    }

    // Declared before the database, so that the day is fixed before that is opened and before the
    // constructor's body loads the tariff.
    ClockAt clock{goalDay};
    TestDatabase db{Engine::BuiltIn};
};

// A plan's benefits go by the age at entry. A birthday that moved with the day of the question would promise others tomorrow.
TEST_F(Proposals, WhoIsKnownByHisAgeAloneIsAsOldWheneverTheyAreMade)
{
    // He turns 46 on 29 December 2026. The days tried are the one before, the birthday itself and
    // one in 2028, from which 46 years counted back would lead to 1982.
    const QDate born(1980, 12, 29);
    Put(*db, "Member", {{"MemberInternalNo", 7}, {"Name", "Ramesh"}, {"PrintName", "Ramesh"}, {"Age", 46}, {"AssumedBirthDate", born}});
    for (const QDate today : {QDate(2026, 12, 28), QDate(2026, 12, 29), QDate(2028, 3, 1)}) {
        const ClockAt then(today);
        EXPECT_EQ(ReadPerson(7).born, born);
        // A policy gets its lives by another call than ReadPerson, and both must arrive at the
        // stored date.
        plans::TPolicyDetail policy{.HolderInternalNo = 7};
        plans::LoadLives(policy);
        EXPECT_EQ(policy.HolderBirthDate, born);
    }
}

TEST_F(Proposals, EveryGoalReachesItsAmountWithinOneStepOfTheSums)
{
    // A goal added without a row in goalCases would otherwise go untested without notice, as the
    // loops see only the table.
    ASSERT_EQ(std::size(goalCases), Goals().size());
    for (const GoalCase& c : goalCases)
        for (const int age : c.ages) {
            SCOPED_TRACE(testing::Message() << "goal " << c.goal << " at " << age);
            const Wish wish = Wanting(c.goal, age, c.amount);
            const Proposal proposal = Made(c.goal, wish);
            for (const PlanLine& line : proposal) {
                EXPECT_GT(line.Premium, 0);
                EXPECT_GE(line.SumAssured, line.Plan()->Row().MinSA);
                EXPECT_TRUE(line.Mode == "P" || line.Plan()->CheckSumAssured(line) == 0) << line.PlanInternalNo;
            }
            // Goal 11 has no single amount to compare, so it gets only the checks on its lines.
            if (c.amount == 0) continue;
            // The two bounds pin the sums down: the proposal reaches the amount, and with every
            // sum a step lower it no longer does. Goals 1 and 2 may then still lie less than 1,000
            // above it.
            EXPECT_GE(Reached(c.goal, wish, proposal), c.amount);
            // Three steps for the policies of a child, which get one on top of their rounded share.
            EXPECT_LT(Reached(c.goal, wish, Stepped(proposal, c.goal == 10 ? -3 : -1)), c.amount + (c.goal == 1 || c.goal == 2 ? 1'000 : 0));
        }
}

// Small wishes lead to the least that a plan takes, of which some name the premium.
TEST_F(Proposals, NoPlanObjectsToWhatIsProposed)
{
    for (const GoalCase& c : goalCases)
        for (const int age : c.ages)
            for (const Money amount : {Money(20'000), c.amount / 10, c.amount}) {
                // The row of goal 11 has the amount 0, so that goal runs with 20,000 only.
                if (amount == 0) continue;
                Wish wish = Wanting(c.goal, age, amount);
                // Lowers the cover along with the amount, so that small wishes are small
                // throughout: for 3,00,000 goal 12 asks for a cover of 3,00,000 instead of its
                // usual 10,00,000.
                wish.RequiredRiskCover = std::min(wish.RequiredRiskCover, amount);
                for (const PlanLine& line : Made(c.goal, wish))
                    EXPECT_THAT(line.Plan()->ValidatePolicy(line), testing::IsEmpty())
                        << "goal " << c.goal << " at " << age << " for " << amount.ToText().toStdString() << ": plan " << line.PlanInternalNo
                        << ", sum " << line.SumAssured.ToText().toStdString() << ", premium " << line.Premium.ToText().toStdString();
            }
}

// Annuity rates go by completed years, everything else by the nearer birthday.
TEST_F(Proposals, APensionIsNoSmallerInTheSecondHalfOfAYearOfLife)
{
    for (const int goal : {7, 13}) {
        Wish wish = Wanting(goal, 36, 2'00'000);
        // Born on 24 September 1988, he has completed 35 years on goalDay but is 36 by the nearer
        // birthday. The assertion below makes sure that the two ages really differ, without which
        // the test would prove nothing.
        wish.holder.born = goalDay.addYears(-35).addDays(-250);
        ASSERT_EQ(wish.Age(wish.holder) - wish.AgeLastBirthday(wish.holder), 1);
        const Proposal proposal = Made(goal, wish);
        EXPECT_GE(Reached(goal, wish, proposal), 2'00'000);
        EXPECT_LT(Reached(goal, wish, Stepped(proposal, -1)), 2'00'000);
    }
}

// Its anniversaries are on the 28th but in leap years.
TEST_F(Proposals, APolicyFrom29FebruaryPaysWhatAChildTakesLater)
{
    Wish wish = Wanting(10, 8, 1'00'000);
    // The birth dates were counted from goalDay, so on this earlier day the child is 4 and not 8.
    // The amount must still be reached for the child's later years.
    wish.Date = {2020, 2, 29};
    EXPECT_GE(Reached(10, wish, Made(10, wish)), 1'00'000);
}

// One search in a hundred can lose its way among the steps and bands of the tariff.
TEST_F(Proposals, EveryRoundFigureIsReached)
{
    // The three loops make 1,232 searches: 380 budgets, 71 amounts and 781 annuities. A fault in
    // one of a hundred would show about a dozen times, while the few round amounts of goalCases
    // could miss it.
    for (const int age : {20, 30, 40, 48})
        for (int budget = 3'00'000; budget <= 50'00'000; budget += 50'000) {
            const Wish wish = Wanting(6, age, 0, budget);
            EXPECT_NEAR(FindGoal(6)->OutcomeOf(wish, Made(6, wish)).ComputedPremium.ToDouble(), budget, 4'000) << age;
        }
    for (int amount = 10'00'000; amount <= 80'00'000; amount += 1'00'000) {
        const Wish wish = Wanting(5, 30, amount);
        const Money reached = Reached(5, wish, Made(5, wish));
        // The reached sum may exceed the wish by less than 2 percent: 10,00,000 must end below
        // 10,20,000.
        EXPECT_TRUE(reached >= amount && reached < amount * 1.02) << amount << ' ' << reached.ToDouble();
    }
    for (int age = 45; age <= 55; ++age)
        for (int annuity = 10'000; annuity <= 80'000; annuity += 1'000) {
            const Wish wish = Wanting(7, age, annuity);
            EXPECT_GE(Reached(7, wish, Made(7, wish)), annuity) << age;
        }
}

TEST_F(Proposals, ABudgetIsKeptToAndUsedOrTheLeastProposalStands)
{
    for (const GoalCase& c : goalCases)
        for (const int age : c.ages) {
            if (!c.takesBudget) continue;
            const auto premiumFor = [&](Money budget) {
                const Wish wish = Wanting(c.goal, age, 0, budget);
                return FindGoal(c.goal)->OutcomeOf(wish, Made(c.goal, wish)).ComputedPremium;
            };
            // A budget of 1 cannot pay for anything, so what comes back is the smallest proposal
            // that the goal makes.
            const Money least = premiumFor(1);
            // One budget lies just below the least premium, one just above it, and two leave room
            // for larger sums.
            for (const Money budget : {least - 100, least + 500, least + 40'000, least + 7'77'777}) {
                SCOPED_TRACE(testing::Message() << "goal " << c.goal << " at " << age << " for " << budget.ToDouble());
                // One step of free insurance, or of eight single premiums, costs more than the others' tolerance.
                const double tolerance = c.goal == 13 ? 1'000 : c.goal == 9 || c.goal == 5 ? 4'000 : 3'000;
                const Money premium = premiumFor(budget);
                // The least premium is the one permitted excess: if it is 20,000, a budget of
                // 19,900 still gives 20,000, but one of 20,500 may not give more than 20,500.
                EXPECT_LE(premium, std::max(budget, least));
                if (c.goal == 6 || c.goal == 7 || c.goal == 12) {    // They have a single sum to choose.
                    // Asking again with the premium just found must find it again. A search that
                    // stopped a step too low for an exactly fitting budget would fail here.
                    EXPECT_EQ(premiumFor(premium), premium);
                }
                // Below the least premium the tolerance is 0, so exactly the least proposal must
                // come back. Above it the budget must be used up but for the tolerance.
                EXPECT_NEAR(premium.ToDouble(), std::max(budget, least).ToDouble(), budget < least ? 0 : tolerance);
            }
        }
}

TEST_F(Proposals, HaveTheirPlansAndTerms)
{
    // Holds the age at 40 and the amount steady, so that the shapes differ only by the pension's
    // first and last age and by whether few policies are wanted.
    const auto pension = [](int from, int to, bool fewest) {
        Wish wish = Wanting(1, 40, 2'00'000);
        std::tie(wish.BenefitStartAge, wish.BenefitEndAge, wish.MinNoOfPolicy) = std::tuple(from, to, fewest);
        return Shape(Made(1, wish));
    };
    // From 60 to 80 are 21 yearly payments, which three policies share by 7. They mature at 74, 67
    // and 60, the latest first, and each pays until the next one takes over.
    EXPECT_EQ(pension(60, 80, true), "814/34x7 814/27x7 814/20x7");
    // These 31 years do not divide evenly: 8 + 8 + 8 + 7, with the shorter run in the policy that
    // matures first, at 52.
    EXPECT_EQ(pension(52, 82, true), "814/35x8 814/27x8 814/19x8 814/12x7");
    EXPECT_EQ(pension(74, 84, true), "814/35x10 814/34");    // No policy matures after 75.
    EXPECT_EQ(pension(60, 60, true), "814/20");
    // Without the wish for few policies each year of pension has a policy of its own, maturing at
    // 62, 61 and 60.
    EXPECT_EQ(pension(60, 62, false), "814/22 814/21 814/20");

    // The terms follow from the ages in UsualWish. For goal 11 the child is 3, so terms of 15 to
    // 22 years mature when it is 18 to 25. For goal 8 the policies mature at 43, 48, 53, 58 and
    // 63, and the instalments of each last until the next.
    const std::tuple<int, int, const char*> cases[]{{5, 25, "817/18 817/19 817/20 817/21 817/22 817/23 817/24 817/25"},
                                                    {7, 30, "814/15 189/0"},
                                                    {8, 30, "814/33x10 814/28x5 814/23x5 814/18x5 814/13x5"},
                                                    {9, 40, "823/30 814/30"},
                                                    {9, 30, "823/35 814/35"},
                                                    {11, 35, "822/15 833/22 833/21 833/20 833/19 833/18 833/17 833/16 833/15"},
                                                    {12, 35, "833/15 822/15"},
                                                    {13, 35, "818/30 815/30"},
                                                    {14, 30, "821/25 833/25"},
                                                    {15, 30, "836/25x10 836/21x4 836/16x5"},
                                                    {16, 30, "815/35 836/16x9 836/25x10"},
                                                    {18, 5, "845/95 833/25"}};
    for (const auto& [goal, age, shape] : cases) EXPECT_EQ(Shape(Made(goal, Wanting(goal, age, 5'00'000))), shape) << goal;
}

TEST_F(Proposals, ACoverIsTheNextSumOnSale)
{
    // The cover is rounded up and never down, and the size decides the plan: 24,50,000 is sold as
    // 25,00,000 under 823, the smaller ones under 822.
    for (const int goal : {11, 12})
        for (const auto& [wanted, plan, sold] : {std::tuple(5'00'000, 822, 6'00'000), {6'50'000, 822, 7'00'000}, {24'50'000, 823, 25'00'000}}) {
            // Goal 12 needs an amount besides the cover, whereas goal 11 takes its amounts from
            // the milestones.
            Wish wish = Wanting(goal, 35, goal == 12 ? 5'00'000 : 0);
            wish.RequiredRiskCover = wanted;
            const Proposal proposal = Made(goal, wish);
            const auto cover = std::ranges::find(proposal, plan, &PlanLine::PlanInternalNo);
            // Must end the test when the plan is absent, because the next line reads through the
            // iterator.
            ASSERT_NE(cover, proposal.end()) << goal << ' ' << wanted;
            EXPECT_EQ(cover->SumAssured, Money(sold)) << goal << ' ' << wanted;
        }
    EXPECT_EQ(Made(9, Wanting(9, 35, 26'55'000))[0].SumAssured, Money(27'00'000));
}

TEST_F(Proposals, APensionGrowsWithInflationAndPaysThePremiumsOfLongerPolicies)
{
    Wish wish = Wanting(1, 40, 3'00'000);
    std::tie(wish.BenefitStartAge, wish.BenefitEndAge, wish.MinNoOfPolicy, wish.InflationRate) = std::tuple(60, 70, false, 5);
    const Proposal ladder = Made(1, wish);
    // One policy for each pension year from 60 to 70. The checks below use the first and the
    // eleventh, so the test must not go on with fewer.
    ASSERT_EQ(ladder.size(), 11u);
    // If the premium bore no tax, the last check could not tell whether the tax of the longer
    // policies had been provided for.
    ASSERT_GT(PremiumWithTax(ladder[0]), ladder[0].Premium);
    // The maturity amount has to cover what is wanted, and the next lower sum has to fall short of
    // it.
    const auto expectYield = [](const PlanLine& line, Money wanted) {
        EXPECT_GE(line.MaturityAmount, wanted);
        EXPECT_LT(Stepped({line}, -1)[0].MaturityAmount, wanted);
    };
    // The first line matures last, ten years after the pension began: 3,00,000 times 1.05 to the
    // tenth power is 4,88,668.
    expectYield(ladder[0], 4'88'668);
    // The last line matures first, at 60, when the ten others still ask for premiums. It has to
    // yield the first pension and a year of those premiums with their tax.
    expectYield(ladder[10], 3'00'000 + GetPremiumWithTax({ladder.begin(), ladder.end() - 1}));
}

TEST_F(Proposals, ALeapDayGivesThePoliciesOfTheDayBefore)
{
    for (const GoalCase& c : goalCases) {
        Wish wish = Wanting(c.goal, c.ages[1], c.amount);
        const auto outcome = [&](int day) {
            // The wish is captured by reference and only its day changes, so any difference
            // between the two outcomes comes from the leap day.
            wish.Date = {2024, 2, day};
            const Outcome made = FindGoal(c.goal)->OutcomeOf(wish, Made(c.goal, wish));
            return std::pair(made.ComputedReturn, made.ComputedPremium);
        };
        const auto before = outcome(28);
        EXPECT_EQ(outcome(29), before) << c.goal;
    }
}

TEST_F(Proposals, AccidentCoverStopsAtTheLimitOfTheLife)
{
    Wish wish = Wanting(8, 30, 15'00'000);
    // He already has 20,00,000 of accident cover. The new policies may add 80,00,000, which makes
    // 1,00,00,000 in all, and the large amount wished for ensures that they run into that limit.
    wish.holder.held = {{814, 20'00'000, 20'00'000}};
    Money cover;
    for (const PlanLine& line : Made(8, wish)) cover += line.AccidentAmount;
    EXPECT_EQ(cover, 80'00'000);
    wish.IncludeAccidentBenefit = false;
    for (const PlanLine& line : Made(8, wish)) EXPECT_EQ(line.AccidentAmount, 0);
    // Goal 9 proposes no accident cover even though this wish does not decline it.
    for (const PlanLine& line : Made(9, Wanting(9, 30, 30'00'000))) EXPECT_EQ(line.AccidentAmount, 0);
}

TEST_F(Proposals, FreeInsurancePaysAllPremiumsBack)
{
    for (const int age : {18, 40, 55}) {
        const Proposal pair = Made(9, Wanting(9, age, 50'00'000));
        // What both lines cost in a year, tax included, times the years for which the first is
        // paid. The maturity amount of the second alone has to return it.
        const Money paid = GetPremiumWithTax(pair) * pair[0].PremiumPayingTerm;
        EXPECT_GE(pair[1].MaturityAmount + 20, paid) << age;    // The tax is rounded once a year.
        EXPECT_LT(pair[1].MaturityAmount, paid + 30'000) << age;
    }
}

// Plan 816 sells larger sums for longer terms, and an annuity has a least price.
TEST_F(Proposals, TheSmallestPensionConsistsOfPoliciesOnSale)
{
    // Once a tiny amount and once a tiny budget, since either way leads to the least sums by its
    // own search.
    for (const auto& [amount, budget] : {std::pair(1'000, 0), {0, 500}}) {
        Wish wish = Wanting(7, 24, amount, budget);
        std::tie(wish.PlanInternalNo, wish.PPT, wish.BenefitStartAge) = std::tuple(816, 1, 40);
        for (const PlanLine& line : Made(7, wish)) EXPECT_EQ(line.Plan()->CheckSumAssured(line), 0) << line.PlanInternalNo;
    }
}

TEST_F(Proposals, TheLeastCorpusLeavesRoomForTheTaxAtItsMaturity)
{
    const auto corpusPremium = [](int laterTax) {
        // Also removes the row left by the previous call, so that the same key can be inserted
        // again.
        Db().Run("delete from PlanServiceTax where PlanInternalNo = 815");
        // The tax begins in 2050. The policy of plan 815 starts in 2024 without it and runs for 35
        // years, so it meets the tax at its maturity in 2059.
        Put(Db(), "PlanServiceTax",
            {{"PlanServiceTaxInternalNo", 900'000},
             {"PlanInternalNo", 815},
             {"StartDate", QDate(2050, 1, 1)},
             {"EndDate", QDate(2099, 1, 1)},
             {"FromDuration", 1},
             {"ToDuration", 99},
             {"FromPremiumPayingTerm", 1},
             {"ToPremiumPayingTerm", 99},
             {"Tax", laterTax}});
        // Without this the second call could calculate with the tax read for the first.
        plans::ForgetTariff();
        return Made(16, Wanting(16, 30, 0, 1))[1].Premium.ToDouble();
    };
    const double untaxed = corpusPremium(0);
    // At 25 percent only 100 / 125 of the corpus is left for the premiums themselves. If the
    // untaxed premium is 1,00,000, the other must be about 80,000, give or take 1,600.
    EXPECT_NEAR(corpusPremium(25) * 1.25, untaxed, untaxed / 50);
}

TEST_F(Proposals, AChildGetsItsAmountEveryYearFrom18To24)
{
    const Proposal three = Made(10, Wanting(10, 5, 1'00'000));
    std::vector<int> ages;
    // The child is 5 at the start, so policy year 13 falls at 18 and year 20 at 25. Years that
    // bring less than the full amount are left out.
    for (const plans::TCashFlow& year : YearlyFlows(three))
        if (year.Benefit >= 1'00'000) ages.push_back(5 + year.Year);
    EXPECT_THAT(ages, ElementsAre(18, 19, 20, 21, 22, 23, 24, 25));
    // The 2 of the proposer is the key that UsualWish gives to the second person.
    for (const PlanLine& line : three) EXPECT_TRUE(lines::HasRider(line, 2) && line.ProposerInternalNo == 2);
}

TEST_F(Proposals, SchoolingPaysAtEachStage)
{
    Wish wish = Wanting(14, 30, 1'00'000);
    // The oldest child that goal 14 accepts, which puts the five stages, five years apart, at 6 to
    // 26.
    wish.second = Aged(1, 2);
    const Proposal pair = Made(14, wish);
    EXPECT_EQ(pair[0].SumAssured, 6'70'000);
    EXPECT_EQ(pair[1].SumAssured, 2'00'000);
    Proposal backDated = pair;
    // A start 50 days earlier for one policy must not split a stage in two or move it to another
    // age.
    backDated[1].DOC = backDated[1].DOC.addDays(-50);
    for (const Proposal& proposal : {pair, backDated}) {
        const std::vector<Milestone> stages = FindGoal(14)->OutcomeOf(wish, proposal).milestones;
        std::vector<int> ages;
        for (const Milestone& stage : stages) ages.push_back(stage.Age);
        EXPECT_THAT(ages, ElementsAre(6, 11, 16, 21, 26));
        // This is 15 percent of 6,70,000. At the same rate 6,60,000 would bring 99,000, less than
        // the amount wished for.
        EXPECT_EQ(stages[3].Amount, 1'00'500);
        // The last stage gathers the maturity amounts of both policies.
        EXPECT_EQ(stages[4].Amount, TotalMaturity(pair));
    }
}

TEST_F(Proposals, TheProposerIsCoveredForTenYearsPremiums)
{
    Wish wish = Wanting(18, 25, 2'00'000);
    const Proposal pair = Made(18, wish);
    EXPECT_EQ(pair[0].SumAssured, 25'00'000);
    EXPECT_EQ(pair[1].HolderInternalNo, 2);
    // The proposer's sum is more than ten yearly premiums with tax, but by no more than 10,000. If
    // those ten come to 12,34,000, it may be at most 12,44,000.
    EXPECT_GT(pair[1].SumAssured, 10 * PremiumWithTax(pair[0]));
    EXPECT_LE(pair[1].SumAssured, 10 * PremiumWithTax(pair[0]) + 10'000);
    // Shows that the rider is part of the premium above, as the same wish without it costs less on
    // the proposer's policy.
    wish.IncludeTermRider = false;
    EXPECT_GT(pair[1].Premium, Made(18, wish)[1].Premium);
}

TEST_F(Proposals, AnInvalidWishIsToldWhatIsWrong)
{
    using Change = std::function<void(Wish&)>;
    // The inner function keeps its own copy of the age, because it is called long after the outer
    // one has returned.
    const auto second = [](int age) { return [age](Wish& w) { w.second = Aged(age, 2); }; };
    const auto unborn = [](Wish& w) { w.second.born = w.Date.addDays(1); };
    // Goal, age, what is spoilt in an otherwise usual wish, and the message to the letter, double
    // blanks included. Where no change is given, the age itself is the fault. In the last row the
    // proposer is 36 and the term 30 years, which ends at 66.
    const std::tuple<int, int, Change, const char*> cases[]{
        {1, 30, [](Wish& w) { w.Date = {}; }, "Date must be entered"},
        {17, 30,
         [](Wish& w) {
             w.Date = {2017, 3, 31};
         },
         "Date must be >= 01/04/2017"},
        {1, 30, [](Wish& w) { w.holder = {}; }, "Policy Holder Name Must be entered"},
        {1, 30, [](Wish& w) { w.holder.born = {}; }, "The birth date of Person 1 is not known"},
        {2, 17, {}, "Age of Policy Holder must be >= 18 yrs"},
        {1, 56, {}, "Age of Policy Holder must be <= 55 yrs"},
        {1, 30, [](Wish& w) { w.Amount = 0; }, "Required Amount / Premium Budget must be entered"},
        {1, 30, [](Wish& w) { w.BenefitStartAge = 41; }, "Pension Start Age must be between 42 and 65"},
        {1, 30, [](Wish& w) { w.BenefitStartAge = 41, w.BenefitEndAge = 75; }, "Pension End Age must be between 42 and 74"},
        {1, 30, [](Wish& w) { w.MinNoOfPolicy = false; }, "Pension End Age must be between 42 and 65"},
        {5, 0, [](Wish& w) { w.holder.born = goalDay.addDays(-89); }, "Age of Policy Holder must be >=  90 days"},
        {7, 30, [](Wish& w) { w.PlanInternalNo = 836; }, "Invalid Plan Selected"},
        {7, 30, [](Wish& w) { w.BenefitStartAge = 40; }, "Benefit Start Age must be between 43 and 66"},
        {7, 15, [](Wish& w) { w.BenefitStartAge = 28; }, "Benefit Start Age must be between 31 and 51"},
        {7, 21,
         [](Wish& w) {    // He will have completed 29 years at 30 by the nearer birthday.
             // On goalDay he has completed 20 years but is 21 by the nearer birthday, which is 136
             // days ahead.
             w.holder.born = {2003, 10, 15};
             std::tie(w.PlanInternalNo, w.PPT, w.BenefitStartAge) = std::tuple(816, 1, 31);
         },
         "Benefit Start Age must be between 34 and 37"},
        {8, 7, {}, "Age of Policy Holder must be >=  8 yrs"},
        {10, 13, {}, "Age of Policy Holder must be <= 12 yrs"},
        {10, 5, second(56), "Age of Proposer must be <= 55 yrs (Near Birthday)"},
        {11, 35, second(6), "Age of Child must be <= 5 yrs"},
        {11, 35, unborn, "Age of Child must be entered"},
        {11, 35, [](Wish& w) { w.milestones[2].Age = 29; }, "Pension End Age must be between 16 and 28"},
        {11, 35, [](Wish& w) { w.milestones[0].Amount = 0; }, "Graduation does not contain required amount"},
        {12, 45, [](Wish& w) { w.BenefitStartAge = 29; }, "Benefit Start Age must be between 21 and 28"},
        {12, 35, unborn, "Age of Child must be entered"},
        {14, 30, second(2), "Age of Child must be <= 1 yrs"},
        {14, 30, unborn, "Age of Child must be entered"},
        {14, 41, {}, "Age of Policy Holder must be <= 40 yrs"},
        {17, 45, [](Wish& w) { w.BenefitStartTerm = 30; }, "After Years must be one of 15, 20, 25"},
        {18, 8, [&](Wish& w) { w.second = Aged(42, 2), w.BenefitStartTerm = 22; },
         "These ages allow no such income. It must begin between 30 and 70, and before the proposer is past 65"},
        {17, 30, [](Wish& w) { w.PPT = 16; }, "Pay Premium for years must be between 3 and 15"},
        {17, 30, [](Wish& w) { w.Amount = 900'00'00'000; }, "Unable to compute Combination"},
        {18, 5, second(36), "Proposer Age at the time of Maturity of Policy Cannot be more than 65 years"}};
    for (const auto& [goal, age, change, message] : cases) {
        Wish wish = Wanting(goal, age, 2'00'000);
        if (change) change(wish);
        EXPECT_EQ(RefusalOf([&, no = goal] { Made(no, wish); }), message);
    }
}

// Stands outside the fixture, as it needs no sample tariff: the table of premiums is emptied, and
// each goal has to refuse with a message instead of proposing something without a price.
TEST(ProposalsWithoutRates, NameTheRateThatIsMissing)
{
    const ClockAt clock{goalDay};
    const TestDatabase db{Engine::BuiltIn};
    Db().Run("delete from BasicPremium");
    plans::ForgetTariff();
    for (const GoalCase& c : goalCases)
        for (const bool budget : {false, c.takesBudget}) {
            Wish wish = UsualWish(c.goal, c.ages[1]);
            (budget ? wish.PremiumBudget : wish.Amount) = c.amount;
            const Goal& goal = *FindGoal(c.goal);
            const QString message = RefusalOf([&] { goal.Validate(wish), goal.Calculate(wish); });
            // Only the beginning is compared, because the plan named after it differs from goal to
            // goal.
            EXPECT_TRUE(message.startsWith("The tariff has no rate for plan")) << c.goal << ": " << qPrintable(message);
        }
}

}
}
