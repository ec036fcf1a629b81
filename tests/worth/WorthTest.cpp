#include "worth/Worth.h"
#include "core/Amounts.h"
#include "fixtures/Tariff.h"
#include "ledger/Book.h"
#include "plans/RiderNo.h"
#include "platform/data/NewDatabase.h"
#include "platform/system/Today.h"
#include "worth/PaidToHeirs.h"
#include "worth/PolicyOverTime.h"

// A new book prices hardly any plan. With surrender factors, its values rest on the premiums that were typed.
TEST(Worth, WithoutPricesCoverPaidForEarnsNothingEither)
{
    const ClockAt clock{QDate(2026, 12, 26)};
    TestDatabase db(Engine::BuiltIn);
    db->Transaction([&] { LoadRows(*db, "Surrender", sample::TariffLines("Surrender")); });
    plans::ForgetTariff();
    int compared = 0;
    for (QSqlQuery query = db->Run("select PlanInternalNo from InsurancePlan where CompanyShortName = 'LIC'"); query.next();) {
        plans::BenefitArgs bare{{.PlanInternalNo = query.value(0).toInt(),
                                 .HolderBirthDate = {1990, 3, 1},
                                 .DOC = {2018, 3, 1},
                                 .AsOnDate = {2026, 12, 26},
                                 .FUP = {2027, 3, 1},
                                 .Term = 20,
                                 .PremiumPayingTerm = 20,
                                 .Mode = "Y",
                                 .SumAssured = 5'00'000,
                                 .Premium = 25'000},
                                {}};
        const plans::TDMPlan* plan = plans::FindPlan(bare.PlanInternalNo);
        if (!plan || plan->traits.unitLinked || plan->IsAnnuity() || !plan->traits.accidentInPremium || !plan->traits.ridersInPremium) continue;
        if (plan->CalcPremiumWithoutRiders(bare) > 0) continue;    // It has rates.
        plans::BenefitArgs covered = bare;
        covered.AccidentAmount = 5'00'000;
        covered.Riders = {{.RiderInternalNo = plans::termRider, .RiderTerm = 20, .RiderSumAssured = 5'00'000, .RiderPremium = 2'000}};
        covered.Premium += 2'000 + (bare.Premium - plan->CalcPremiumWithoutDAB(covered, bare.Premium));
        covered.Premium -= Answer(plan->traits.uncoveredRebate, {.ppt = 20}) * 500;    // It is given for a sum without accident cover.
        const auto values = [](const plans::BenefitArgs& of) {
            const Worth worth(of);
            plans::BenefitArgs stopped = of;
            stopped.FUP = {2021, 3, 1};
            return std::vector{worth.GuaranteedValue(), worth.SpecialValue(), worth.SurrenderValue(), worth.Loan(), Worth(stopped).RiskCover()};
        };
        EXPECT_EQ(values(covered), values(bare)) << "plan " << bare.PlanInternalNo;
        compared += values(bare)[2].value_or(0) > 0;
    }
    EXPECT_GT(compared, 20);
}

// Before its risk begins, a child's policy pays back what it has cost.
TEST(Worth, WithoutPricesAChildsPremiumComesBackAllTheSame)
{
    const TestDatabase db(Engine::BuiltIn);
    plans::ForgetTariff();
    for (const int plan : {102, 834, 846}) {
        const plans::BenefitArgs child{{.PlanInternalNo = plan,
                                        .HolderBirthDate = {2020, 3, 1},
                                        .DOC = {2026, 6, 1},
                                        .AsOnDate = {2026, 12, 26},
                                        .Term = 12,
                                        .PremiumPayingTerm = 1,
                                        .Mode = "P",
                                        .SumAssured = 2'00'000,
                                        .Premium = 1'00'000},
                                       {}};
        EXPECT_EQ(Worth(child).RiskCover().value_or(0), 1'00'000) << "plan " << plan;
    }
}

class StoredWorth : public LedgerTest {
protected:
    StoredWorth()
    {
        db->Transaction([&] { LoadRows(*db, "Mortality", sample::TariffLines("Mortality")); });
        plans::ForgetTariff();
    }
    void AddTermRider(int policy, const Values& more)
    {
        Put(*db, "PolicyProposalRider",
            Or(more, {{"PolicyPropInternalNo", policy},
                      {"PolicyProposalRiderInternalNo", policy},
                      {"HolderInternalNo", 1},
                      {"RiderInternalNo", plans::termRider}}));
    }
    // In fund 2, when the policy began or on another day.
    void BuyUnits(int policy, const char* day = "15.6.2014")
    {
        RecordSet units(*db, "select * from PolicyProposalUnit where 1 = 0", "PolicyProposalUnit");
        Fill(units, {{"PolicyPropInternalNo", policy},
                     {"PolicyProposalUnitInternalNo", db->GetNextId("PolicyProposalUnit")},
                     {"FundInternalNo", 2},
                     {"Date", D(day)},
                     {"Purchase", 10'000}});
        db->ApplyUpdatesInTransaction({&units});
    }
    // Of ten yearly premiums in a unit-linked plan, or of as many as that one takes. No units are known.
    int Fund(int plan, const char* begun, const char* firstUnpaid)
    {
        const int years = plan == 805 ? 7 : 10;
        return Policy("Y", D(begun), years, 12'000, D(firstUnpaid),
                      {{"PlanInternalNo", plan}, {"Term", years}, {"SumAssured", 1'20'000}, {"PolicyNo", QString::number(plan)}});
    }
    static Worth KeptUpTo(int policy, QDate day) { return PolicyOverTime(ReadForWorth(policy)->At(0)).On(day); }
    static double FundOn(int policy, QDate day)
    {
        const Worth worth = Worth::Of(policy, day);
        return (worth.args.Units * worth.args.NAV).ToDouble();
    }
};
BOTH_ENGINES(StoredWorth);

TEST_P(StoredWorth, RestsOnTheTermsBeforeASinglePremiumUntilThatIsPaid)
{
    db->Transaction([&] { LoadRows(*db, "Surrender", sample::TariffLines("Surrender")); });
    plans::ForgetTariff();
    const int policy = Policy("Y", D("1.7.2014"), 20, 5'000, D("1.7.2024"));
    const auto values = [&] {
        const Worth worth = Worth::Of(policy, Today());
        return std::pair(worth.RiskCover(), worth.SurrenderValue());
    };
    const auto before = values();
    EXPECT_GT(before.second, 0);
    Convert(policy, D("1.7.2024"), {{"Mode", "P"}, {"Premium", 60'000}, {"PremiumPayingTerm", 1}, {"SumAssured", 3'00'000}});
    EXPECT_EQ(values(), before);
    TodayIs(D("10.7.2024"));
    EXPECT_LT(values().first, 3'00'000);
    Deposit(policy, Today(), 1);
    EXPECT_GE(values().first, 3'00'000);
}

// Plan 95 changes its premium after five years, and this policy then its mode.
TEST_P(StoredWorth, TheLastPremiumAddsNoMoreThanItsShare)
{
    sample::LoadZeroFactors(*db);
    plans::ForgetTariff();
    const int policy =
        Policy("Y", D("1.7.2014"), 8, 40'000, D("1.7.2020"), {{"PlanInternalNo", 95}, {"Premium2", 10'000}, {"Premium2DOC", D("1.7.2019")}});
    Convert(policy, D("1.7.2020"), {{"Mode", "H"}, {"Premium", 5'000}});
    const auto guaranteed = [&] { return *Worth::Of(policy, Today()).GuaranteedValue(); };
    Deposit(policy, D("1.7.2021"), 3);
    const Money before = guaranteed();
    Deposit(policy, D("1.1.2022"), 1);
    EXPECT_EQ(guaranteed() - before, 1'500) << "30 % of it";
}

TEST_P(StoredWorth, CountsThePremiumThatIsPaidOnNewTermsFromItsDayOn)
{
    const int policy = Policy("Y", D("1.7.2014"), 20, 5'000, D("1.7.2023"));
    Convert(policy, D("1.7.2023"), {{"SumAssured", 3'00'000}, {"Premium", 15'000}});
    Deposit(policy, D("1.7.2023"), 1);
    const auto value = [&](const char* day) { return Worth::Of(policy, D(day)).PaidUpValue(); };
    EXPECT_GT(*value("1.7.2023"), *value("30.6.2023"));
    EXPECT_EQ(value("1.7.2023"), value("2.7.2023"));
}

// Nobody knows on which days the premiums before the first one on record were paid. Each counts from the day on which it fell due, and those of the
// days to come count today already.
TEST_P(StoredWorth, CountsAPremiumPaidBeforeTheFirstOneOnRecordFromItsDueDateOn)
{
    const int policy = Policy("Y", D("10.6.2014"), 20, 5'000, D("10.6.2026"));
    for (const auto& [day, unpaid] :
         {std::pair("9.6.2023", "10.6.2023"), {"10.6.2023", "10.6.2024"}, {"9.6.2024", "10.6.2024"}, {"10.6.2024", "10.6.2026"}})
        EXPECT_EQ(Shown(Worth::Of(policy, D(day)).args.FUP), unpaid) << day;
}

// What a plan pays and covers goes by the paying term that was sold. A single premium for the rest earns no bonus ahead, whatever term its conversion
// names.
TEST_P(StoredWorth, OfAPaidSinglePremiumForTheRestGoesByTheTermThatWasSold)
{
    db->Transaction([&] {
        for (const char* table : {"Surrender", "Bonus"}) {
            db->Run(QString("delete from ") + table);
            LoadRows(*db, table, sample::TariffLines(table));
        }
    });
    plans::ForgetTariff();
    for (const int plan : {14, 75, 102, 149, 814, 820}) {
        const Values terms{{"PlanInternalNo", plan}};
        const auto values = [&](int policy) {
            const Worth worth = Worth::Of(policy, Today()), matured = KeptUpTo(policy, D("1.6.2034"));
            return std::vector{worth.VestedBonus(), worth.SurrenderValue(), worth.Loan(), matured.Payout()};
        };
        const int regular = Policy("Y", D("1.6.2014"), 20, 5'000, D("1.6.2025"), terms);
        std::vector<std::vector<Figure>> converted;
        for (const int years : {20, 1}) {
            const int policy = Policy("Y", D("1.6.2014"), 20, 5'000, D("1.6.2024"), terms);
            Convert(policy, D("1.6.2024"), {{"Mode", "P"}, {"Premium", 40'000}, {"PremiumPayingTerm", years}});
            Deposit(policy, D("1.6.2024"), 1);
            converted.push_back(values(policy));
        }
        const std::vector<Figure> before = values(regular);
        EXPECT_EQ(converted[0], converted[1]) << plan;
        EXPECT_EQ(std::pair(converted[0][0], converted[0][3]), std::pair(before[0], before[3])) << plan;
        EXPECT_GT(*converted[0][1], *before[1]) << plan << ": all of the sum assured is paid for";
    }
}

// Its cover rests on what a year costs, and its guaranteed value on all that was paid.
TEST_P(StoredWorth, OfAPaidSinglePremiumForTheRestCountsTheInstalmentsBefore)
{
    const auto load = [&](const char* table) {
        db->Run(QString("delete from ") + table);
        db->Transaction([&] { LoadRows(*db, table, sample::TariffLines(table)); });
        plans::ForgetTariff();
    };
    load("Surrender");
    for (const bool hasRates : {false, true}) {
        if (hasRates) load("BasicPremium");
        for (const int plan : {14, 814, 815, 830}) {
            TodayIs(D("10.7.2024"));
            const int policy = Policy("Y", D("1.7.2014"), 20, 5'000, D("1.7.2024"), {{"PlanInternalNo", plan}});
            const Worth yearly = Worth::Of(policy, Today());
            Convert(policy, D("1.7.2024"), {{"Mode", "P"}, {"Premium", 40'000}, {"PremiumPayingTerm", 1}});
            Deposit(policy, Today(), 1);
            const Worth paid = Worth::Of(policy, Today());
            EXPECT_EQ(paid.RiskCover(), yearly.RiskCover()) << "plan " << plan << (hasRates ? " with rates" : "");
            EXPECT_GT(*paid.GuaranteedValue(), *yearly.GuaranteedValue()) << "plan " << plan << (hasRates ? " with rates" : "");
        }
    }
}

// Older imports brought whole life policies without a term.
TEST_P(StoredWorth, OfAPolicyWithoutATermRunsToTheAgeOf100)
{
    db->Transaction([&] { LoadRows(*db, "Surrender", sample::TariffLines("Surrender")); });
    plans::ForgetTariff();
    const int policy = Policy("Y", D("1.7.2004"), 20, 5'000, D("1.7.2024"));
    const auto values = [&](int term) {
        db->Run("update PolicyProposal set Term = :term where PolicyPropInternalNo = :policy", {{"term", term}, {"policy", policy}});
        const Worth worth = Worth::Of(policy, Today());
        return std::vector{worth.RiskCover(), worth.PaidUpValue(), worth.SurrenderValue(), worth.Loan(), worth.VestedBonus()};
    };
    const plans::BenefitArgs args = Worth::Of(policy, Today()).args;
    const auto forLife = values(100 - args.MaturityAge + args.Term);
    EXPECT_GT(forLife[2], 0);
    EXPECT_EQ(values(0), forLife);
}

// An import doesn't bring the units that the premiums have bought so far.
TEST_P(StoredWorth, OfAFundWithoutItsFirstUnitsGrowsByThoseOfTheNextPremium)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", D("9.6.2024")}, {"NAV", 18}});
    plans::ForgetTariff();
    const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"), {{"PlanInternalNo", 802}, {"FundInternalNo", 2}});
    const auto values = [&] {
        return std::pair(Worth::Of(policy, Today()).SurrenderValue()->ToDouble(), PaidOn(policy, D("15.6.2034"))->ToDouble());
    };
    const auto before = values();
    EXPECT_GT(before.first, 2'00'000);
    Deposit(policy, Today(), 1, {{"DepositType", "P"}, {"Unit", 1'293}});
    EXPECT_NEAR(values().first, before.first + 1'293 * 18, 100);
    EXPECT_NEAR(values().second / before.second, 1, 0.1);
}

// The account that is worked out from the premiums pays for the riders, whoever asks.
TEST_P(StoredWorth, OfAFundWithoutItsUnitsIsLessByWhatItsRidersCost)
{
    db->Run("delete from RiderPremium");
    db->Transaction([&] { LoadRows(*db, "RiderPremium", sample::TariffLines("RiderPremium")); });
    plans::ForgetTariff();
    const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"), {{"PlanInternalNo", 172}});
    const Figure without = Worth::Of(policy, Today()).SurrenderValue();
    Put(*db, "PolicyProposalRider",
        {{"PolicyPropInternalNo", policy},
         {"PolicyProposalRiderInternalNo", 1},
         {"RiderInternalNo", plans::criticalIllness},
         {"HolderInternalNo", 1},
         {"SumAssured", 5'00'000},
         {"Term", 20},
         {"PremiumPayingTerm", 20},
         {"Premium", 0}});
    EXPECT_GT(*without, *Worth::Of(policy, Today()).SurrenderValue());

    Convert(policy, D("1.6.2024"), {{"SumAssured", 50'000}});
    TodayIs(D("20.6.2024"));
    EXPECT_EQ(Worth::Of(policy, Today()).args.Riders.at(0).RiderSumAssured, 50'000) << "none covers more than its policy";
}

TEST_P(StoredWorth, OfAFundWithoutItsUnitsIsLessByWhatItsMembersCost)
{
    const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"), {{"PlanInternalNo", 197}, {"SumAssured", 5'00'000}});
    const Figure without = Worth::Of(policy, Today()).SurrenderValue();
    Put(*db, "PolicyProposalHolder",
        {{"PolicyPropInternalNo", policy},
         {"PolicyProposalHolderInternalNo", 1},
         {"HolderInternalNo", 1},
         {"Relationship", "P"},
         {"SumAssured", 5'00'000}});
    EXPECT_GT(*without, *Worth::Of(policy, Today()).SurrenderValue());
}

// Without rates of mortality nobody knows what an account was charged. The cover is known as long as it is the sum assured.
TEST_P(StoredWorth, OfAFundWithoutItsUnitsRestsOnMortality)
{
    const auto values = [&](Money sum) {
        const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"),
                                  {{"PlanInternalNo", 802}, {"SumAssured", QVariant::fromValue(sum)}, {"PolicyNo", "of " + sum.ToText()}});
        const Worth worth = Worth::Of(policy, Today());
        return std::vector{worth.SurrenderValue(), PaidOn(policy, D("15.6.2034")), worth.RiskCover(), worth.VestedBonus()};
    };
    EXPECT_GT(values(1'00'000)[2], 1'00'000);
    db->Run("delete from Mortality");
    plans::ForgetTariff();
    EXPECT_EQ(values(5'00'000), (std::vector<Figure>{{}, {}, 5'00'000, 0}));
    EXPECT_EQ(values(1'00'000), (std::vector<Figure>{{}, {}, {}, 0}));
}

// One lapsed in its second year, the other was paid out at maturity and covers the life since.
TEST_P(StoredWorth, HasNoInterimBonusWhereTheVestedOneIsLost)
{
    for (const auto& [plan, begun, unpaid] : {std::tuple(833, "15.6.2020", "15.12.2021"), {149, "15.6.2003", "15.12.2014"}}) {
        const int policy = Policy("H", D(begun), 20, 5'000, D(unpaid), {{"PlanInternalNo", plan}});
        EXPECT_EQ(Worth::Of(policy, Today()).InterimBonus(), Figure(0)) << plan;
    }
}

// A few plans pay their term riders in any case, as their payouts after a death have it. What the heirs would get today is told without them.
TEST_P(StoredWorth, OfALapsedPolicyIsNotTheRiderThatEndedWithIt)
{
    for (const int plan : {90, 833}) {
        const int policy = Policy("Y", D("1.7.2014"), 18, 5'000, D("1.7.2015"), {{"PlanInternalNo", plan}});
        Worth worth = Worth::Of(policy, Today());
        worth.args.Riders = {{.HolderInternalNo = 1, .RiderInternalNo = plans::termRider, .RiderTerm = 18, .RiderSumAssured = 1'00'000}};
        EXPECT_EQ(std::pair(worth.RiskCover(), worth.VestedBonus()), std::pair(Figure(0), Figure(0))) << plan;
    }
}

// These plans are worth the premiums paid, and the tariff has no rate for their sum.
TEST_P(StoredWorth, OfAReducedPolicyIsNotWhatItsRidersCost)
{
    const auto valuesOf = [&](int plan, int riderPremium) {
        const int policy = Policy("Y", D("1.7.2014"), 15, 20'000 + riderPremium, D("1.7.2019"),
                                  {{"PlanInternalNo", plan}, {"Term", 15}, {"PolicyNo", QString::number(plan + riderPremium)}});
        if (riderPremium) AddTermRider(policy, {{"SumAssured", 1'00'000}, {"Premium", riderPremium}});
        const Worth worth = Worth::Of(policy, Today());
        return std::pair(worth.RiskCover(), worth.PaidUpValue());
    };
    for (const int plan : {174, 179}) {
        EXPECT_GT(valuesOf(plan, 0).first.value_or(0), 0) << plan;
        EXPECT_EQ(valuesOf(plan, 6'000), valuesOf(plan, 0)) << plan;
    }
}

// A conversion doesn't name the rider. Half the sum leaves half of it, at half the price; another mode leaves even one that was twice the sum. The
// premium of a conversion after the last one for the rider leaves that out.
TEST_P(StoredWorth, OfAConvertedPolicyIsNotWhatIsLeftOfItsRider)
{
    const struct {
        const char* begun;
        int rider, years;    // its sum, and how long it is paid for
        Values converted;
        int paid, left;    // for the policy and for its rider
    } cases[] = {{"1.7.2014", 1'00'000, 25, {{"SumAssured", 50'000}}, 10'000, 3'000},
                 {"1.7.2002", 2'00'000, 25, {{"Mode", "H"}}, 10'000, 3'000},
                 {"1.7.2003", 1'00'000, 15, {{"Mode", "H"}}, 10'000, 0}};
    for (const auto& [begun, rider, years, converted, paid, left] : cases) {
        const auto valueOf = [&](bool hasRider) {
            const int policy =
                Policy("Y", D(begun), 25, 20'000 + hasRider * 6'000, D("1.7.2024"),
                       {{"PlanInternalNo", 174}, {"Term", 25}, {"SumAssured", 1'00'000}, {"PolicyNo", QString(begun) + (hasRider ? "+" : "")}});
            if (hasRider) AddTermRider(policy, {{"SumAssured", rider}, {"PremiumPayingTerm", years}, {"Premium", 6'000}});
            Values terms = converted;
            terms.emplace_back("Premium", paid + hasRider * left);
            Convert(policy, D("1.7.2024"), terms);
            return Worth::Of(policy, D("2.7.2024")).PaidUpValue();
        };
        const Figure plain = valueOf(false);
        EXPECT_GT(plain.value_or(0), 0);
        EXPECT_EQ(valueOf(true), plain) << begun;
    }
}

// A single premium has taken the place of the rest.
TEST_P(StoredWorth, IsTheSameWhetherARiderWasPaidByTheYearOrByTheMonth)
{
    const auto valueOf = [&](const char* mode, int instalments) {
        const int policy = Policy(mode, D("1.7.2014"), 25, 30'000 / instalments, D("1.7.2022"),
                                  {{"PlanInternalNo", 174}, {"Term", 25}, {"SumAssured", 1'00'000}, {"PolicyNo", mode}});
        AddTermRider(policy, {{"SumAssured", 1'00'000}, {"Premium", 6'000 / instalments}});
        Convert(policy, D("1.7.2022"), {{"Mode", "P"}, {"Premium", 2'00'000}});
        Deposit(policy, D("1.7.2022"), 1);
        return Worth::Of(policy, Today()).GuaranteedValue();
    };
    const Figure byTheYear = valueOf("Y", 1);
    EXPECT_GT(byTheYear.value_or(0), 0);
    EXPECT_EQ(valueOf("M", 12), byTheYear);
}

// Some pensions earn guaranteed additions in their first years, and a bonus later.
TEST(Worth, OfAPensionKeepsItsFirstAdditions)
{
    const ClockAt clock{QDate(2026, 12, 26)};
    TestDatabase db(Engine::BuiltIn);
    db->Run("delete from Bonus");
    db->Transaction([&] { LoadRows(*db, "Bonus", sample::TariffLines("Bonus")); });
    plans::ForgetTariff();
    plans::BenefitArgs pension{{.PlanInternalNo = 818,
                                .HolderBirthDate = {1985, 3, 1},
                                .DOC = {2016, 3, 1},
                                .Term = 20,
                                .PremiumPayingTerm = 20,
                                .Mode = "Y",
                                .SumAssured = 5'00'000,
                                .Premium = 25'000},
                               {}};
    Figure before = 0;
    for (int year = 3; year <= 10; ++year) {
        pension.AsOnDate = pension.DOC.addYears(year);
        pension.FUP = pension.AsOnDate.addYears(1);
        const Figure vested = Worth(pension).VestedBonus();
        EXPECT_GE(*vested, *before) << year;
        before = vested;
    }
}

// Its whole price is paid, but comes back by a few options only.
TEST(Worth, OfAnAnnuityForLifeIsNotItsPrice)
{
    const ClockAt clock{QDate(2026, 12, 26)};
    TestDatabase db(Engine::BuiltIn);
    plans::ForgetTariff();
    for (const auto& [option, value] : {std::pair(150, 0), {158, 5'00'000}}) {
        const Worth annuity({{.StoredKey = 1,
                              .PlanInternalNo = 810,
                              .HolderBirthDate = {1955, 3, 1},
                              .DOC = {2018, 3, 1},
                              .AsOnDate = Today(),
                              .PremiumPayingTerm = 1,
                              .Mode = "P",
                              .SumAssured = 5'00'000,
                              .Premium = 5'00'000,
                              .AnnuityMode = "Y",
                              .Annuity = 40'000,
                              .AnnuityOptionInternalNo = option},
                             {}});
        EXPECT_EQ(annuity.PaidUpValue(), Figure(value)) << option;
    }
}

// Few agents enter the units of every premium.
TEST_P(StoredWorth, OfAFundGrowsByPremiumsWithoutUnits)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", D("9.6.2024")}, {"NAV", 18}});
    plans::ForgetTariff();
    const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"), {{"PlanInternalNo", 802}, {"FundInternalNo", 2}});
    const auto value = [&] { return Worth::Of(policy, Today()).SurrenderValue()->ToDouble(); };
    BuyUnits(policy);
    EXPECT_NEAR(value(), 1'80'000, 100);
    Deposit(policy, Today(), 1, {{"DepositType", "P"}});
    EXPECT_NEAR(value(), 2'04'000, 1'500);
    Deposit(policy, Today(), 1, {{"DepositType", "P"}, {"Unit", 1'300}});
    EXPECT_NEAR(value(), 2'04'000 + 1'300 * 18, 1'500);
    for (const char* prices : {"InsurancePlanNAV", "PlanNAVReturn"}) db->Run(QString("delete from ") + prices);
    plans::ForgetTariff();
    EXPECT_EQ(Worth::Of(policy, Today()).SurrenderValue(), Figure()) << "nobody knows what its units are worth";
}

// The dues of a policy that began on the 31st fall on the 28th once February is over. Three years that were paid are three all the same.
TEST_P(StoredWorth, CountsTheYearsPaidWhereAShortMonthHasCutTheDues)
{
    QStringList told;
    for (const char* begun : {"28.5.2018", "31.5.2018"}) {
        const int policy = Policy("M", D(begun), 20, 1'000, D("28.5.2021"), {{"PolicyNo", begun}});
        const Worth worth = Worth::Of(policy, Today());
        told << db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}).toString() + ' ' +
                    worth.VestedBonus()->ToText() + ' ' + worth.RiskCover()->ToText() + ' ' + worth.PaidUpValue()->ToText();
    }
    EXPECT_TRUE(told[0].startsWith("R ")) << qPrintable(told[0]);
    EXPECT_EQ(told[1], told[0]);
}

TEST_P(StoredWorth, OfAFundOnAPastDayRestsOnTheUnitsOfThatDay)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", D("1.1.2024")}, {"NAV", 18}});
    plans::ForgetTariff();
    const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"), {{"PlanInternalNo", 802}, {"FundInternalNo", 2}});
    BuyUnits(policy);
    Deposit(policy, Today(), 1, {{"DepositType", "P"}, {"Unit", 1'300}});
    EXPECT_EQ(Worth::Of(policy, Today()).args.Units, Money(11'300));
    Deposit(policy, Today(), 1, {{"DepositType", "P"}});
    EXPECT_GT(Worth::Of(policy, Today()).args.Units, Money(12'300)) << "nobody entered its units";
    EXPECT_EQ(Worth::Of(policy, D("5.6.2024")).args.Units, Money(10'000));
    EXPECT_NEAR(Worth::Of(policy, D("1.1.2023")).args.NAV.ToDouble(), 18 / 1.08, 0.01) << "no price of that day is on record";

    // The insurer tells them once the policy has matured.
    const int matured = Fund(802, "3.6.2014", "3.6.2024");
    BuyUnits(matured, "8.6.2024");
    EXPECT_EQ(KeptUpTo(matured, D("3.6.2024")).args.Units, Money(10'000));
}

// The agent has copied from the insurer's statement that the maturity took the units. The claim isn't entered yet.
TEST_P(StoredWorth, OfAMaturedFundRestsOnTheUnitsThatItsPayoutTook)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", D("1.6.2024")}, {"NAV", 18}});
    plans::ForgetTariff();
    const int policy = Fund(802, "3.6.2014", "3.6.2024");
    BuyUnits(policy, "3.6.2014");
    const auto payout = [&] { return PaidOn(policy, D("3.6.2024")).value_or(0); };
    EXPECT_EQ(payout(), 1'80'000);
    for (const char* day : {"3.6.2024", "8.6.2024"})
        for (const int taken : {9'000, 10'000}) {
            db->Run("delete from PolicyProposalUnit where Sale > 0");
            Put(*db, "PolicyProposalUnit",
                {{"PolicyPropInternalNo", policy}, {"PolicyProposalUnitInternalNo", 900}, {"FundInternalNo", 2}, {"Date", D(day)}, {"Sale", taken}});
            ledger::spPostPremiumDue(*db, {policy});
            EXPECT_EQ(payout(), 1'80'000) << day << ' ' << taken;
        }
}

// Nothing was paid since, but its units were sold for those of another fund, and some of these withdrawn.
TEST_P(StoredWorth, OfAFundBeforeASwitchIsThatOfTheFormerUnits)
{
    for (const auto& [fund, price] : {std::pair{2, 18}, {3, 40}})
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", fund}, {"Date", D("1.1.2024")}, {"NAV", price}});
    plans::ForgetTariff();
    const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"), {{"PlanInternalNo", 802}, {"FundInternalNo", 3}});
    BuyUnits(policy);
    int key = 900;
    for (const auto& [day, fund, column, count] :
         {std::tuple{"1.3.2024", 2, "Sale", 10'000}, {"1.3.2024", 3, "Purchase", 4'500}, {"1.5.2024", 3, "Sale", 500}})
        Put(*db, "PolicyProposalUnit",
            {{"PolicyPropInternalNo", policy}, {"PolicyProposalUnitInternalNo", ++key}, {"FundInternalNo", fund}, {"Date", D(day)}, {column, count}});
    ledger::spPostPremiumDue(*db, {policy});
    QStringList funds;
    for (const QDate day : {D("1.2.2024"), D("1.4.2024"), Today()}) {
        const plans::BenefitArgs args = Worth::Of(policy, day).args;
        funds << args.Units.ToText() + " of " + QString::number(args.FundInternalNo);
    }
    EXPECT_EQ(funds.join(", "), "10000 of 2, 4500 of 3, 4000 of 3");
}

TEST_P(StoredWorth, OfAFundThatHasBoughtItsPensionGrowsNoMore)
{
    for (const int plan : {172, 181, 191, 803}) {
        const int policy = Fund(plan, "15.6.2010", "15.6.2020");
        EXPECT_GT(FundOn(policy, D("15.6.2020")), FundOn(policy, D("15.6.2019"))) << "plan " << plan;
        for (const char* later : {"15.6.2021", "15.6.2023", "15.6.2030"})
            EXPECT_EQ(FundOn(policy, D(later)), FundOn(policy, D("15.6.2020"))) << "plan " << plan << ", " << later;
    }
}

// Nobody has paid since June 2020. From 15 August on the insurer's own rate takes the place of the market's growth, which isn't paid on top of it.
TEST_P(StoredWorth, OfAFundThatTheInsurerHoldsIsWhatItWillPay)
{
    const QDate lastPriced = D("14.8.2020"), payday = D("15.6.2023");
    for (const int plan : {802, 803, 804, 811, 835}) {
        SCOPED_TRACE(plan);
        const int policy = Fund(plan, "15.6.2018", "15.6.2020");
        const auto expect = [&](double fund) {
            EXPECT_EQ(FundOn(policy, lastPriced), fund);
            EXPECT_EQ(FundOn(policy, payday), fund);
            if (plan == 803) return;    // It buys a pension.
            const Money paid = *PaidOn(policy, payday);
            const double yearly = 1 + plans::FindPlan(plan)->traits.unit.frozenGrowth.ToDouble() / 100;
            EXPECT_NEAR(paid.ToDouble(), (fund - 600) * std::pow(yearly, 3), 1) << "less 5 % of a premium";
            EXPECT_EQ(RoundAmount(*Worth::Of(policy, payday).SurrenderValue()), paid);
        };
        expect(FundOn(policy, D("20.7.2020")));
        for (const auto& [day, price] : {std::pair{"1.8.2020", 15}, {"1.6.2021", 20}})
            Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"Date", D(day)}, {"NAV", price}});
        plans::ForgetTariff();
        Change("PolicyProposal", policy, {{"FundInternalNo", 2}});
        BuyUnits(policy, "1.8.2020");
        expect(1'50'000);
    }
}

// The price of the day on which the insurer took it is worked back from the first one on record, so later ones change nothing.
TEST_P(StoredWorth, OfAFundThatTheInsurerHoldsFollowsNoLaterPrice)
{
    const int policy = Fund(835, "15.6.2018", "15.6.2020");
    BuyUnits(policy, "1.8.2020");
    std::set<Money> told;
    for (const auto& [day, price] : {std::pair{"10.1.2021", 14}, {"10.1.2022", 18}, {"10.1.2023", 15}}) {
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 835}, {"FundInternalNo", 2}, {"Date", D(day)}, {"NAV", price}});
        plans::ForgetTariff();
        told.insert(*PaidOn(policy, D("15.6.2023")));
    }
    EXPECT_EQ(told.size(), 1);
    EXPECT_GT(*told.begin(), 0);
}

// Today's price doesn't tell what the fund was worth then, and that of two years before no more.
TEST_P(StoredWorth, OfAFundThatTheInsurerHoldsIsAnEstimateWithoutAPriceOfThatTime)
{
    const int policy = Fund(835, "15.6.2018", "15.6.2020");
    BuyUnits(policy, "15.6.2018");
    for (const auto& [day, price, isEstimate] : {std::tuple{"1.6.2024", 20, true}, {"20.6.2018", 10, true}, {"10.8.2020", 15, false}}) {
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 835}, {"FundInternalNo", 2}, {"Date", D(day)}, {"NAV", price}});
        plans::ForgetTariff();
        EXPECT_EQ(PaidOn(policy, D("15.6.2023")).isEstimate, isEstimate) << day;
    }
}

// Plan 803 pays back at least the premiums with 3 % a year, whatever its fund holds. The last price is from five months before.
TEST_P(StoredWorth, OfAFundIsNoEstimateWhereMoreIsGuaranteed)
{
    const int policy =
        Policy("Y", D("3.6.2014"), 10, 12'000, D("3.6.2024"), {{"PlanInternalNo", 803}, {"Term", 10}, {"CashOption", true}, {"FundInternalNo", 2}});
    BuyUnits(policy, "3.6.2014");
    for (const auto& [price, isEstimate] : {std::pair{5, false}, {60, true}}) {
        db->Run("delete from InsurancePlanNAV");
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 803}, {"FundInternalNo", 2}, {"Date", D("1.1.2024")}, {"NAV", price}});
        plans::ForgetTariff();
        const Figure payout = PaidOn(policy, D("3.6.2024"));
        EXPECT_GT(payout.value_or(0), 1'40'000);
        EXPECT_EQ(payout.isEstimate, isEstimate) << price;
    }
}

// Its price had fallen in the three months before the death, and has more than doubled since. That counts also where little growth is expected.
TEST_P(StoredWorth, OfAFundThatGoesOnForTheHeirsGrowsAsItHasUpToNow)
{
    for (const auto& [plan, yearly] : {std::pair(194, 0), {197, 4}}) {
        const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2015"),
                                  {{"PlanInternalNo", plan},
                                   {"SumAssured", 2'40'000},
                                   {"FundInternalNo", 2},
                                   {"PolicyNo", QString::number(plan)},
                                   {"AnnualReturn", yearly}});
        BuyUnits(policy);
        for (const auto& [day, price] : {std::pair{"15.6.2014", 10.0}, {"1.9.2014", 9.5}, {"1.6.2024", 25.0}})
            Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"Date", D(day)}, {"NAV", price}});
        plans::ForgetTariff();
        Enter("Maturity", "CLA", D("15.9.2014"), {{"PolicyPropInternalNo", policy}, {"MaturityType", "DT"}});
        const std::vector<HeirsPayment> left = PaidToHeirs(policy);
        ASSERT_EQ(left.size(), 1u);
        EXPECT_GT(left[0].amount.value_or(0), 2'50'000) << plan;
    }
}

// Two policies were left unpaid by one death. The second was claimed more than a year after the first.
TEST_P(StoredWorth, AfterADeathIsThatOfItsDayHoweverLateItWasClaimed)
{
    std::vector<std::vector<HeirsPayment>> left;
    std::vector<int> policies;
    for (const char* claimedOn : {"1.7.2022", "1.10.2023"}) {
        policies.push_back(
            Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2022"), {{"PlanInternalNo", 833}, {"SumAssured", 2'40'000}, {"PolicyNo", claimedOn}}));
        Enter("Maturity", "CLA", D(claimedOn), {{"PolicyPropInternalNo", policies.back()}, {"MaturityType", "DT"}});
    }
    for (const int policy : policies) left.push_back(PaidToHeirs(policy));
    ASSERT_GT(left[0].size(), 5u);
    ASSERT_EQ(left[0].size(), left[1].size());
    for (size_t i = 0; i < left[0].size(); ++i) EXPECT_EQ(left[0][i].amount, left[1][i].amount) << i;
}

// Under these options it comes back on death. Riders were paid for with the premium, and a new book has no rates for it.
TEST_P(StoredWorth, OfAPensionIsThePriceOnItsPaper)
{
    for (const auto& [plan, option] : {std::pair(122, 12), {1222, 24}}) {
        const int policy = Policy("Y", D("5.7.2009"), 10, 25'000, D("5.7.2019"),
                                  {{"PlanInternalNo", plan},
                                   {"Term", 10},
                                   {"SumAssured", 3'00'000},
                                   {"Annuity", 2'000},
                                   {"AnnuityMode", "M"},
                                   {"AnnuityOptionInternalNo", option}});
        EXPECT_EQ(Worth::Of(policy, Today()).RiskCover(), 3'00'000) << plan;
    }
}

// A year ahead, its sum will be halved. It vests on those terms, and stands on its first ones until then.
TEST_P(StoredWorth, OfAPensionIsWhatItsTermsOfTheDayBuy)
{
    const Values pension{{"PlanInternalNo", 122}, {"Term", 10},         {"SumAssured", 3'00'000},
                         {"Annuity", 2'000},      {"AnnuityMode", "M"}, {"AnnuityOptionInternalNo", 12}};
    const int policy = Policy("Y", D("5.7.2016"), 10, 25'000, D("5.7.2024"), pension);
    Convert(policy, D("5.7.2025"), {{"SumAssured", 1'50'000}, {"Premium", 12'500}});
    const auto pays = [&] { return PolicyOverTime(ReadForWorth(policy)->At(0)).On(D("5.7.2026")).Payout(); };
    EXPECT_EQ(pays(), 1'000);
    EXPECT_EQ(Worth::Of(policy, Today()).args.Annuity, 2'000);
    Deposit(policy, D("5.7.2024"), 2);
    EXPECT_EQ(pays(), 1'000);
    EXPECT_EQ(Worth::Of(policy, Today()).args.Annuity, 2'000);
}

// No price was ever entered. What the units have come to is estimated, but how many there are is known.
TEST_P(StoredWorth, OfAFundWithoutAPriceGoesByItsUnits)
{
    const auto value = [&](int units) {
        const Values held{{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Unit", units}, {"PolicyNo", QString::number(units)}};
        return Worth::Of(Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"), held), Today()).SurrenderValue()->ToDouble();
    };
    const double small = value(1'000);
    EXPECT_GT(small, 0);
    EXPECT_NEAR(value(3'000), 3 * small, 5);
}

TEST_P(StoredWorth, OfAFundGoesByItsLatestPrice)
{
    for (const int plan : {140, 172, 802}) {
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"Date", Today()}, {"NAV", 20}});
        plans::ForgetTariff();
        const Values held{{"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"Unit", 1'000}, {"Term", 20}, {"PolicyNo", QString::number(plan)}};
        const int policy = Policy("Y", D("15.5.2016"), 20, 10'000, D("15.5.2025"), held);
        const auto price = [&](QDate day) { return Worth::Of(policy, day).args.NAV.ToDouble(); };
        EXPECT_NEAR(price(Today().addDays(3)), 20, 0.2) << plan;
        EXPECT_GT(price(Today().addYears(1)), 20.5) << plan;
        const ClockAt later(Today().addYears(3));    // and nobody has entered one since
        EXPECT_GT(price(Today()), 20.5) << plan;
        EXPECT_NEAR(price(Today().addDays(-1)), price(Today()), price(Today()) / 10) << plan;
    }
}

// By what the plan expects in a year, less what plan 140 takes for its costs.
TEST_P(StoredWorth, OfAFundGrowsSteadilyWithoutANewPrice)
{
    for (const int plan : {140, 172, 180, 802}) {
        for (const bool isPriced : {false, true}) {
            SCOPED_TRACE(QString("plan %1, priced %2").arg(plan).arg(isPriced).toStdString());
            TodayIs(D("15.5.2024"));
            if (isPriced) Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"Date", Today()}, {"NAV", 20}});
            plans::ForgetTariff();
            const Values held{
                {"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"Unit", 1'000}, {"Term", 20}, {"PolicyNo", QString::number(2 * plan + isPriced)}};
            const int policy = Policy("Y", D("15.5.2016"), 20, 10'000, D("15.5.2027"), held);
            double before = Worth::Of(policy, Today()).args.NAV.ToDouble();
            const double first = before;
            for (int month = 1; month <= 25; ++month) {
                TodayIs(D("15.5.2024").addMonths(month));
                const double price = Worth::Of(policy, Today()).args.NAV.ToDouble();
                EXPECT_GT(price, before * 1.003) << month;
                EXPECT_LT(price, before * 1.009) << month;
                before = price;
            }
            EXPECT_NEAR(before / first, 1.16, 0.03);
        }
    }
}

// Few agents enter the units. Such a fund gains a month's growth in each month, and what was paid in it.
TEST_P(StoredWorth, OfAFundWithoutUnitsGrowsSteadily)
{
    for (const int plan : {140, 172, 180, 188, 802})
        for (const auto& [mode, months] : {std::pair("Y", 12), {"H", 6}}) {
            SCOPED_TRACE(QString("plan %1, mode %2").arg(plan).arg(mode).toStdString());
            const int premium = 2'000 * months;
            TodayIs(D("20.5.2024"));
            const int policy = Policy(mode, D("15.5.2016"), 20, premium, D("15.5.2024").addMonths(months),
                                      {{"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"PolicyNo", QString("%1%2").arg(plan).arg(mode)}});
            double before = FundOn(policy, Today());
            for (int month = 1; month <= 25; ++month) {
                TodayIs(D("20.5.2024").addMonths(month));
                const bool pays = month % months == 0;
                if (pays) Deposit(policy, Today(), 1);
                const double now = FundOn(policy, Today());
                EXPECT_NEAR((now - pays * premium) / before, 1.005, 0.004) << month;
                before = now;
            }
        }
}

TEST_P(StoredWorth, OfAFundGetsNoMoreThanThePremiumWhereItsPriceIsOld)
{
    Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", D("1.7.2022")}, {"NAV", 20}});
    plans::ForgetTariff();
    const int policy = Policy("Y", D("5.6.2018"), 20, 24'000, D("5.6.2024"), {{"PlanInternalNo", 802}, {"FundInternalNo", 2}});
    BuyUnits(policy, "5.6.2018");
    const double before = FundOn(policy, Today());
    Deposit(policy, Today(), 1, {{"DepositType", "P"}});
    EXPECT_LT(FundOn(policy, Today()), before + 24'000);
    EXPECT_GT(FundOn(policy, Today()), before + 22'000);
}

// Its price has risen by more than the plan expects, or has fallen.
TEST_P(StoredWorth, OfAFundWithoutUnitsGoesOnFromToday)
{
    for (const auto& [plan, price] : {std::pair{172, 30}, {180, 30}, {188, 8}, {802, 8}}) {
        for (const auto& [day, nav] : {std::pair{"15.5.2016", 10}, {"1.6.2024", price}})
            Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"Date", D(day)}, {"NAV", nav}});
        plans::ForgetTariff();
        const int policy = Policy("Y", D("15.5.2016"), 20, 10'000, D("15.5.2025"),
                                  {{"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"PolicyNo", QString::number(plan)}});
        const double today = FundOn(policy, Today());
        EXPECT_GT(today, 0);
        EXPECT_NEAR(FundOn(policy, Today().addDays(1)), today, today / 100) << plan;
    }
}

// One who surrenders today gets nothing for a premium that he owes. Later payments expect that he pays it.
TEST_P(StoredWorth, OfAFundCountsAPremiumInItsGraceOnlyForLaterDays)
{
    for (const int plan : {140, 172, 180, 193, 801, 802, 835}) {
        SCOPED_TRACE(plan);
        TodayIs(D("15.6.2024"));
        const int policy = Policy("Y", D("8.6.2014"), 20, 24'000, D("8.6.2024"), {{"PlanInternalNo", plan}, {"PolicyNo", QString::number(plan)}});
        const auto atEnd = [&] {
            const Worth worth = KeptUpTo(policy, D("8.6.2034"));
            return RoundAmount(worth.args.Units * worth.args.NAV);
        };
        const double owed = FundOn(policy, Today());
        const Money expected = atEnd();
        EXPECT_GT(expected, 0);
        Deposit(policy, D("8.6.2024"), 1);
        EXPECT_NEAR(FundOn(policy, Today()) - owed, 24'000, 2'400);
        EXPECT_EQ(atEnd(), expected);
        TodayIs(D("7.6.2024"));
        EXPECT_EQ(atEnd(), expected);
    }
}

// Each premium buys its own units, whether the fund's price is new, old or unknown.
TEST_P(StoredWorth, OfAFundAtItsMaturityIsTheSameOnceOverduePremiumsArePaid)
{
    int entered = 0;
    for (const int plan : {172, 802})
        for (const char* priced : {"", "1.7.2022", "9.6.2024"}) {
            db->Run("delete from InsurancePlanNAV");
            if (*priced) Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", plan}, {"FundInternalNo", 2}, {"Date", D(priced)}, {"NAV", 18}});
            plans::ForgetTariff();
            for (const auto& [mode, unpaid, owed] : {std::tuple("Y", "9.6.2024", 1), {"H", "15.5.2024", 1}, {"M", "1.5.2024", 2}}) {
                SCOPED_TRACE(QString("plan %1, price of %2, mode %3").arg(plan).arg(priced, mode).toStdString());
                const int policy = Policy(mode, D(unpaid).addYears(-6), 10, 24'000, D(unpaid),
                                          {{"PlanInternalNo", plan}, {"Term", 10}, {"FundInternalNo", 2}, {"PolicyNo", QString::number(++entered)}});
                BuyUnits(policy, "20.4.2021");
                const auto atEnd = [&] {
                    const Worth worth = KeptUpTo(policy, D(unpaid).addYears(4));
                    return (worth.args.Units * worth.args.NAV).ToDouble();
                };
                const double before = atEnd();
                Deposit(policy, Today(), owed, {{"DepositType", "P"}});
                EXPECT_NEAR(atEnd() / before, 1, 0.0002);
            }
        }
}

// Its units tell the fund where the policy names none. What another plan's client chooses as the usual fund changes neither.
TEST_P(StoredWorth, OfAFundThatOnlyItsUnitsName)
{
    for (const auto& [fund, price] : {std::pair{1, 10}, {2, 18}})
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", fund}, {"Date", D("9.6.2024")}, {"NAV", price}});
    const int policy = Policy("Y", D("15.6.2014"), 20, 24'000, D("15.6.2024"), {{"PlanInternalNo", 802}});
    BuyUnits(policy);
    for (const int usual : {1, 2}) {
        db->Run("update PlanNAVReturn set DefaultFund = case when FundInternalNo = :fund then 1 else 0 end where PlanInternalNo = 802",
                {{"fund", usual}});
        plans::ForgetTariff();
        EXPECT_NEAR(Worth::Of(policy, Today()).SurrenderValue()->ToDouble(), 1'80'000, 100) << usual;
        Deposit(policy, Today(), 1, {{"DepositType", "P"}, {"Unit", 1'000}});
        EXPECT_EQ(db->Int("select count(*) from PolicyProposalUnit where FundInternalNo <> 2"), 0) << usual;
        db->Run("update PolicyProposal set Unit = 10000");
    }
}

// Who has paid some years ahead had acquired a value on the day before, too.
TEST_P(StoredWorth, OnAPastDayCountsWhatWasPaidAheadByThen)
{
    db->Transaction([&] { LoadRows(*db, "Surrender", sample::TariffLines("Surrender")); });
    plans::ForgetTariff();
    const Values plan{{"PlanInternalNo", 149}};    // It counts the premiums paid, and not the years gone.
    const int entered = Policy("Y", D("1.5.2023"), 20, 5'000, D("1.5.2026"), plan), paid = Policy("Y", D("1.5.2023"), 20, 5'000, D("1.5.2025"), plan);
    Deposit(paid, D("5.6.2024"), 1);
    const auto values = [](int policy, std::initializer_list<const char*> days) {
        QStringList all;
        for (const char* day : days) all << (Worth::Of(policy, D(day)).SurrenderValue().value_or(0) > 0 ? "some" : "none");
        return all.join(' ');
    };
    EXPECT_EQ(values(entered, {"10.6.2024", "9.6.2024", "30.4.2024"}), "some some none");
    EXPECT_EQ(values(paid, {"10.6.2024", "5.6.2024", "4.6.2024"}), "some some none");
}

TEST(Worth, OfAPensionWithoutSurrenderValueIsStillLentOn)
{
    const ClockAt clock{QDate(2027, 3, 10)};
    TestDatabase db(Engine::BuiltIn);
    plans::ForgetTariff();
    plans::BenefitArgs pension{{.PlanInternalNo = 842,
                                .HolderBirthDate = {1957, 3, 1},
                                .DOC = {2019, 3, 10},
                                .AsOnDate = Today(),
                                .Term = 10,
                                .PremiumPayingTerm = 1,
                                .Mode = "P",
                                .SumAssured = 2'00'000,
                                .Premium = 2'00'000},
                               {}};
    EXPECT_EQ(Worth(pension).Loan(), 1'50'000);
    pension.SumAssured = 0;    // The premium alone is its price, too.
    EXPECT_EQ(Worth(pension).Loan(), 1'50'000);
    pension.AsOnDate = {2029, 3, 10};
    EXPECT_EQ(Worth(pension).Payout(), 2'00'000);
}

// An import doesn't bring how often a pension is paid.
TEST(Worth, OfAPensionWithoutItsModeIsThatOfOnePaidByTheMonth)
{
    const ClockAt clock{QDate(2026, 12, 26)};
    TestDatabase db(Engine::BuiltIn);
    plans::ForgetTariff();
    int differ = 0;
    for (const int plan : plans::PlansWhere([](const plans::PlanTraits&) { return true; })) {
        if (!plans::FindPlan(plan)->IsAnnuity()) continue;
        const auto values = [plan](const char* mode) {
            const Worth worth({{.PlanInternalNo = plan,
                                .HolderBirthDate = {1957, 3, 1},
                                .DOC = {2019, 3, 10},
                                .AsOnDate = Today(),
                                .Mode = "P",
                                .SumAssured = 2'00'000,
                                .Premium = 2'00'000,
                                .AnnuityMode = mode,
                                .Annuity = 1'500},
                               {}});
            return std::vector{worth.RiskCover(), worth.Payout(), worth.SurrenderValue(), worth.Loan()};
        };
        EXPECT_EQ(values(""), values("M")) << plan;
        differ += values("M") != values("Y");
    }
    EXPECT_GT(differ, 0);
}

const std::vector<int> linked{140, 172, 180, 181, 193, 194, 801, 802, 804, 805, 806, 811, 835};

TEST_P(StoredWorth, OfAFundHoldsNoPremiumThatStayedUnpaid)
{
    for (const int plan : linked) {
        const int policy = Fund(plan, "15.6.2014", "15.6.2015");
        EXPECT_LT(FundOn(policy, D("15.9.2015")), 1.1 * FundOn(policy, D("14.6.2015"))) << "plan " << plan;
    }
}

TEST_P(StoredWorth, OfAFundCountsEachPremiumOnTheTermsOfItsDay)
{
    for (const int plan : linked)
        for (const Values& changes : {Values{{"Premium", 10'000}}, {{"Premium", 24'000}}, {{"Mode", "M"}, {"Premium", 1'000}}}) {
            if (plan == 140 && changes.size() > 1) continue;    // It is paid by the year or half-year.
            TodayIs(D("10.6.2024"));
            const int policy = Fund(plan, "1.7.2020", "1.7.2024");
            const double before = FundOn(policy, Today()), then = FundOn(policy, D("1.9.2022"));
            Convert(policy, D("1.7.2024"), changes);
            EXPECT_EQ(FundOn(policy, Today()), before) << "plan " << plan;
            TodayIs(D("1.10.2024"));
            EXPECT_NEAR(FundOn(policy, Today()) / before, 1, 0.15) << "plan " << plan << ", from now on " << changes.back().second.toInt();
            EXPECT_NEAR(FundOn(policy, D("1.9.2022")) / then, 1, 0.001) << "plan " << plan;
        }
}

// The first year of plan 187 costs four times as much as the others. Older books have imported the later premium alone.
TEST_P(StoredWorth, OfAFundCountsADearerFirstYearAfterAnImportOrAConversion)
{
    const Values plan{{"PlanInternalNo", 187}, {"Term", 20}, {"SumAssured", 4'00'000}};
    const int entered = Policy("Y", D("15.10.2019"), 5, 40'000, D("15.10.2022"), Or(plan, {{"Premium2", 10'000}, {"Premium2DOC", D("15.10.2020")}})),
              imported = Policy("Y", D("15.10.2019"), 5, 10'000, D("15.10.2022"), Or(plan, {{"PolicyNo", "2"}}));
    const double fund = FundOn(entered, Today());
    EXPECT_GT(fund, 50'000);
    EXPECT_EQ(FundOn(imported, Today()), fund);
    Convert(entered, D("15.10.2022"), {{"Mode", "H"}, {"Premium", 5'000}});
    EXPECT_NEAR(FundOn(entered, Today()) / fund, 1, 0.01);
}

// Whoever has stopped paying after years keeps his fund, and nobody counts the premiums that he doesn't pay. Other plans pay it out then.
TEST_P(StoredWorth, OfAFundOutlastsItsPremiums)
{
    for (const int plan : {172, 180, 181, 193, 194, 801, 806}) {
        const int policy = Fund(plan, "15.6.2015", "15.6.2021");
        const Figure today = Worth::Of(policy, Today()).SurrenderValue(), later = KeptUpTo(policy, Today().addYears(1)).SurrenderValue();
        EXPECT_GT(today.value_or(0), 72'000) << "plan " << plan;
        EXPECT_NEAR(later.value_or(0).ToDouble() / today.value_or(1).ToDouble(), 1.07, 0.05) << "plan " << plan;
    }
    EXPECT_GT(PaidOn(Fund(901, "15.6.2015", "15.6.2021"), D("15.6.2025")).value_or(0), 0) << "one that covers hospital bills";
}

// The charges of the first year stay taken, whatever was paid since. Prices stand still here: a premium also brings back to some policies the growth
// that they have missed while the insurer held their fund.
TEST_P(StoredWorth, OfAFundGrowsByNoMoreThanThePremium)
{
    db->Run("update PlanNAVReturn set AnnualReturn = 0");
    plans::ForgetTariff();
    for (const int plan : linked) {
        const Values held{{"PlanInternalNo", plan}, {"Term", 10}, {"SumAssured", 2'40'000}, {"PolicyNo", QString::number(plan)}};
        const int policy = Policy("H", D("15.6.2022"), 10, 12'000, D("15.12.2022"), held);
        BuyUnits(policy, "15.6.2022");
        for (int paid = 2; paid <= 4; ++paid) {
            const double before = FundOn(policy, Today());
            Deposit(policy, Today(), 1, {{"DepositType", "P"}});
            EXPECT_LT(FundOn(policy, Today()) - before, 15'000) << "plan " << plan << ", premium " << paid;
        }
    }
}

// As with premiums, few agents enter the units.
TEST_P(StoredWorth, OfAFundHoldsTopUpsWithoutUnits)
{
    for (const int plan : linked) {
        if (plan == 140 || !plans::FindPlan(plan)->traits.topUp) continue;    // The top-ups of 140 buy nothing by themselves.
        const int policy = Fund(plan, "1.7.2020", "1.7.2024");
        const double before = FundOn(policy, Today()), then = FundOn(policy, D("2.6.2024"));
        for (const char* day : {"3.6.2024", "7.6.2024"}) Deposit(policy, D(day), 0, {{"DepositType", "T"}, {"OtherAmount", 20'000}});
        EXPECT_NEAR(FundOn(policy, Today()), before + 39'000, 1'000) << "plan " << plan;
        EXPECT_EQ(FundOn(policy, D("2.6.2024")), then) << "plan " << plan;
    }
}

// In the last months the formulas of these policies give more: they don't take off what was paid out, or count the bonus of a broken year.
TEST_P(StoredWorth, BringsNoMoreOnASurrenderThanAtTheMaturity)
{
    sample::LoadTariff(*db);
    const struct {
        int plan;
        const char *mode, *begun, *unpaid;
        int years, term, sum, premium;
    } cases[] = {{168, "P", "1.9.2009", "1.9.2010", 1, 15, 2'00'000, 1'60'000}, {14, "Q", "1.9.2006", "1.6.2022", 18, 18, 5'00'000, 7'000}};
    for (const auto& [plan, mode, begun, unpaid, years, term, sum, premium] : cases) {
        const int policy = Policy(mode, D(begun), years, premium, D(unpaid),
                                  {{"PlanInternalNo", plan}, {"Term", term}, {"SumAssured", sum}, {"PolicyNo", QString::number(plan)}});
        const Worth worth = Worth::Of(policy, Today());
        const Money matures = PaidOn(policy, D("1.9.2024")).value();
        EXPECT_GT(worth.plan->CalcSurrenderValue(worth.args), matures) << plan;
        EXPECT_EQ(worth.SurrenderValue(), matures) << plan;
        EXPECT_LE(std::max(worth.GuaranteedValue().value(), worth.SpecialValue().value()), matures) << plan;
        EXPECT_GT(worth.Loan().value(), 0) << plan;
        EXPECT_LE(worth.Loan().value(), Percent(matures, 90)) << plan;
    }
}
