#include "fixtures/EveryPlan.h"
#include "ledger/Book.h"
#include "worth/PolicyOverTime.h"

// A conversion lets a client pay all premiums that are still to come at once. He has done so since 5 June 2024.
class PaidAtOnce : public LedgerTest {
protected:
    using Figures = std::map<QString, std::optional<Money>>;
    static inline const QDate due{2024, 6, 1};

    PaidAtOnce()
    {
        sample::LoadTariffOfEveryPlan(*db);
        plans::ForgetTariff();
        for (const plans::TDMPlan* plan : sample::EveryPlan()) {
            const auto isOffered = [&](const QString& mode) { return !plans::Rows<plans::tariff::Mode>(plan->traits.planNo, mode).empty(); };
            if (isOffered("Y") && isOffered("P")) offered.push_back(plan);
        }
    }
    ~PaidAtOnce() override { plans::ForgetTariff(); }

    // What the plan sells for ten yearly premiums or more. A few sell only shorter ones, and get the longest.
    static std::optional<plans::BenefitArgs> SoldFor(const plans::TDMPlan& plan, const std::vector<int>& ages = {35, 8, 2})
    {
        std::optional<plans::BenefitArgs> longest;
        for (const int age : ages)
            for (const int term : sample::TermsFor(plan, due, age))
                for (const plans::BenefitArgs& proposal : sample::ProposalsFor(plan, due, age, term)) {
                    if (proposal.Mode != "Y" || (longest && proposal.PremiumPayingTerm <= longest->PremiumPayingTerm)) continue;
                    longest = proposal;
                    if (proposal.PremiumPayingTerm >= 10) return longest;
                }
        return longest;
    }
    static Money PriceOf(const plans::TDMPlan& plan, const plans::BenefitArgs& sold)
    {
        return plan.traits.unitLinked ? sold.Premium : plan.CalcPremiumWithWorking(sold);
    }

    int Enter(const plans::BenefitArgs& sold, int yearsPaid, Money premium, QDate unpaid)
    {
        const QDate begun = due.addYears(-yearsPaid);
        Change("Member", 1, {{"BirthDate", sold.HolderBirthDate.addYears(-yearsPaid)}});
        return Policy("Y", begun, sold.PremiumPayingTerm, premium, unpaid,
                      {{"PlanInternalNo", sold.PlanInternalNo},
                       {"Term", sold.Term},
                       {"SumAssured", QVariant::fromValue(sold.SumAssured)},
                       {"AccidentAmount", QVariant::fromValue(sold.AccidentAmount)},
                       {"SurvivalBenefitOption", QVariant::fromValue(sold.SurvivalBenefitOption)},
                       {"AnnuityMode", sold.AnnuityMode},
                       {"AnnuityOptionInternalNo", sold.AnnuityOptionInternalNo},
                       {"PolicyNo", QString::number(++entered)}});
    }
    void AddRider(int policy, int years)    // for 1,000 a year
    {
        Put(*db, "PolicyProposalRider",
            {{"PolicyProposalRiderInternalNo", policy},
             {"PolicyPropInternalNo", policy},
             {"HolderInternalNo", 1},
             {"RiderInternalNo", 1},
             {"Term", years},
             {"PremiumPayingTerm", years},
             {"SumAssured", 1'00'000},
             {"Premium", 1'000}});
    }
    void PayAtOnce(int policy, Money premium)
    {
        LedgerTest::Convert(policy, due, {{"Mode", "P"}, {"Premium", QVariant::fromValue(premium)}});
        Deposit(policy, due.addDays(4), 1);
    }
    static Figures Told(int policy)
    {
        const PolicyOverTime goesOn(ReadForWorth(policy)->At(0));
        const Worth& today = goesOn.today;
        return {{"cover", today.RiskCover()},   {"surrender value", today.SurrenderValue()}, {"loan", today.Loan()},
                {"bonus", today.VestedBonus()}, {"paid-up value", today.PaidUpValue()},      {"maturity", goesOn.On(goesOn.Matures()).Payout()}};
    }
    static std::string Shown(const Figures& figures)
    {
        QStringList shown;
        for (const auto& [name, figure] : figures) shown << name + ' ' + (figure ? figure->ToText() : "n/a");
        return shown.join(", ").toStdString();
    }

    std::vector<const plans::TDMPlan*> offered;
    int entered = 0;
};
INSTANTIATE_TEST_SUITE_P(On, PaidAtOnce, testing::Values(Engine::BuiltIn));

TEST_P(PaidAtOnce, TheLastPremiumIsTheLastPremium)
{
    int compared = 0;
    for (const plans::TDMPlan* plan : offered) {
        if (plan->traits.unitLinked) continue;
        const auto sold = SoldFor(*plan);
        ASSERT_TRUE(sold) << plan->traits.planNo;
        const Money premium = PriceOf(*plan, *sold);
        const int paid = sold->PremiumPayingTerm - 1;
        const int atOnce = Enter(*sold, paid, premium, due);
        PayAtOnce(atOnce, premium);
        EXPECT_EQ(Shown(Told(atOnce)), Shown(Told(Enter(*sold, paid, premium, due.addYears(1))))) << plan->traits.planNo;
        ++compared;
    }
    EXPECT_GT(compared, 20);
}

// Whoever pays for the years to come as well has no less than one who pays this year's premium, and no bonus of these years yet.
TEST_P(PaidAtOnce, NothingBecomesLess)
{
    for (const plans::TDMPlan* plan : offered) {
        const auto sold = SoldFor(*plan);
        ASSERT_TRUE(sold) << plan->traits.planNo;
        const Money premium = PriceOf(*plan, *sold);
        const int paid = std::min(5, sold->PremiumPayingTerm / 2), left = sold->PremiumPayingTerm - paid, atOnce = Enter(*sold, paid, premium, due);
        const Figures before = Told(atOnce), thisYear = Told(Enter(*sold, paid, premium, due.addYears(1))),
                      allYears = Told(Enter(*sold, paid, premium, due.addYears(left)));
        PayAtOnce(atOnce, premium * left);
        EXPECT_EQ(PolicyOverTime(ReadForWorth(atOnce)->At(0)).args.FUP, due.addYears(left)) << plan->traits.planNo;
        const Money charges = plan->traits.unitLinked ? Percent(premium * left, 3) : Money();
        for (const auto& [name, figure] : Told(atOnce)) {
            const std::string shown = std::to_string(plan->traits.planNo) + ", " + name.toStdString();
            if (!before.at(name)) continue;    // Some rates are missing.
            EXPECT_GE(figure, *before.at(name) - charges) << shown;
            if (plan->traits.unitLinked) continue;
            EXPECT_GE(figure, thisYear.at(name)) << shown;
            if (name == "cover") continue;    // Plan 1221 gives back the premiums that are due.
            EXPECT_LE(figure, allYears.at(name)) << shown;
        }
    }
    EXPECT_GT(offered.size(), 40);
}

// The sum was reduced to a third after two years, without the accident cover that one plan had, and a year later the rest was paid at once. What a
// plan gives back is what was paid.
TEST_P(PaidAtOnce, PremiumsComeBackAsTheyWerePaid)
{
    for (const auto& [planNo, atMaturity] : {std::pair(50, false), {101, false}, {102, false}, {1221, false}, {94, true}}) {
        const plans::TDMPlan& plan = *plans::FindPlan(planNo);
        plans::BenefitArgs sold = *SoldFor(plan, {2, 35});
        sold.SumAssured = 3'00'000;
        plans::BenefitArgs third = sold;
        third.SumAssured = 1'00'000;
        if (atMaturity) sold.AccidentAmount = 3'00'000;
        const Money premium = PriceOf(plan, sold), ofThird = PriceOf(plan, third);
        const int left = sold.PremiumPayingTerm - 3, policy = Enter(sold, 3, premium, due.addYears(-1));
        LedgerTest::Convert(policy, due.addYears(-1), {{"SumAssured", 1'00'000}, {"AccidentAmount", 0}, {"Premium", QVariant::fromValue(ofThird)}});
        const auto givenBack = [&] {
            const PolicyOverTime goesOn(ReadForWorth(policy)->At(0));
            const Worth then = goesOn.On(goesOn.Matures());
            return (atMaturity ? then.Payout() : goesOn.today.RiskCover()).value_or(0);
        };
        Deposit(policy, due.addYears(-1), 1);
        const Money paid = premium * 2 + ofThird;
        EXPECT_NEAR(givenBack().ToDouble(), (atMaturity ? paid + ofThird * left : paid).ToDouble(), 20) << planNo;
        LedgerTest::Convert(policy, due, {{"Mode", "P"}, {"Premium", 50'000}});
        Deposit(policy, due.addDays(4), 1);
        EXPECT_NEAR(givenBack().ToDouble(), (paid + 50'000).ToDouble(), 20) << planNo;
    }
}

// The insurer's file has another premium than the agent typed, and becomes a conversion. What was paid before it was the right one, too, and stays so
// when the client changes his mode. A premium that is less by a rider's, which is paid up, takes nothing from the policy.
TEST_P(PaidAtOnce, APremiumThatIsPutRightWasTheSameBefore)
{
    for (const int planNo : {94, 174, 179, 1221}) {
        const plans::BenefitArgs sold = *SoldFor(*plans::FindPlan(planNo));
        const Money premium = PriceOf(*plans::FindPlan(planNo), sold);
        const QDate corrected = due.addYears(-2);
        const int right = Enter(sold, 7, premium, due), mistyped = Enter(sold, 7, premium * 2, due), withRider = Enter(sold, 7, premium + 1'000, due);
        AddRider(withRider, 5);
        for (const int policy : {mistyped, withRider}) LedgerTest::Convert(policy, corrected, {{"Premium", QVariant::fromValue(premium)}});
        const std::string told = Shown(Told(right));
        EXPECT_EQ(Shown(Told(mistyped)), told) << planNo;
        EXPECT_EQ(Shown(Told(withRider)), told) << planNo;
        for (const int policy : {right, mistyped})
            LedgerTest::Convert(policy, due.addYears(-1), {{"Mode", "H"}, {"Premium", QVariant::fromValue(premium / 2)}});
        EXPECT_EQ(Shown(Told(mistyped)), Shown(Told(right))) << planNo;
    }
}

// Nobody gets back what riders have cost, whether they are paid up when the client changes his mode or go on.
TEST_P(PaidAtOnce, ARiderAddsNothingToThePremiumsThatComeBack)
{
    for (const int planNo : {94, 111, 150, 174}) {
        const plans::BenefitArgs sold = *SoldFor(*plans::FindPlan(planNo));
        const Money premium = PriceOf(*plans::FindPlan(planNo), sold);
        const auto atMaturity = [&](int riderYears, Money rider, Money riderLater) {
            const int policy = Enter(sold, 7, premium + rider, due);
            if (riderYears) AddRider(policy, riderYears);
            LedgerTest::Convert(policy, due.addYears(-1), {{"Mode", "H"}, {"Premium", QVariant::fromValue(premium / 2 + riderLater)}});
            return Told(policy).at("maturity");
        };
        const auto without = atMaturity(0, 0, 0);
        EXPECT_EQ(atMaturity(5, 1'000, 0), without) << planNo;
        EXPECT_EQ(atMaturity(sold.PremiumPayingTerm, 1'000, 500), without) << planNo;
    }
}
