#include "PlanTest.h"
#include "platform/data/Dates.h"
#include <ctime>

namespace plans {
namespace {

struct Life {
    int age, term;
};
// A child for the longest term that is sold, a man of 50 for the shortest; an annuity that begins at once has none.
std::vector<Life> LivesOf(const TDMPlan& plan)
{
    if (plan.traits.vesting.form == Vesting::Start) return {{45, 0}, {60, 0}, {75, 0}};
    const int shortest = plan.Row().MinimumTerm ? plan.Row().MinimumTerm : 10;
    const int longest = std::max(shortest, std::min(plan.Row().MaximumTerm ? plan.Row().MaximumTerm : 25, 35));
    return {{5, longest}, {30, (shortest + longest) / 2}, {50, shortest}};
}

// Every plan that has a module, in every mode that it is sold in.
class ModulesTest : public PlanTest {
protected:
    void SetUp() override
    {
        for (int planNo = 1; planNo < 1400; ++planNo)
            if (auto plan = MakePlan(planNo)) plans.push_back(std::move(plan));
        const QString always = "1900-01-01\t9999-12-31\t0\t";
        QStringList premiums{
            "PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tStartDate\tEndDate\tApplicableFromYear\tFromSumAssured\tToSumAssured\tAmount\tClass1"};
        QStringList annuities{"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate"};
        QStringList prices{"PlanInternalNo\tMode\tDefermentPeriod\tAge\tFromCashOptionGroup\tToCashOptionGroup\tRate"};
        QStringList deaths{"PlanInternalNo\tAge\tYlyPremium\tHlyPremium"}, factors{"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor"};
        std::set<int> annuityPlans, mortalityPlans;
        const auto row = [](auto... cells) { return (QStringList() << ... << QVariant(cells).toString()).join('\t'); };
        for (const auto& plan : plans) {
            const PlanTraits& t = plan->traits;
            for (const auto& [age, term] : LivesOf(*plan)) {
                for (const int years : std::set{0, t.rate.TermOf(term, age)})    // some rates are kept without a term or an age
                    for (const int ppt : std::set{1, term})
                        for (const int keyAge : std::set{0, age}) premiums << row(t.tariffPlan, keyAge, years, ppt) + '\t' + always + "0\t\t50\t1";
                if (plan->IsAnnuity())
                    for (const char* mode : {"Y", "H", "Q", "M", "S", "E", "P"})
                        prices << row(t.pricePlan, mode, term, t.priceKey.entryAge ? age : 0, 0, "", *mode == 'P' ? 400 : 30);
            }
            if (plan->IsAnnuity() && annuityPlans.insert(t.annuityPlan).second)
                for (int age = 0; age <= 100; ++age) annuities << row(t.annuityPlan, age, plan->GetDefaultAnnuityOption(), "Y", 0, 99, 70);
            if (t.unitLinked && mortalityPlans.insert(t.mortalityPlan).second)
                for (int age = 0; age <= 100; ++age) deaths << row(t.mortalityPlan, age, 1 + age / 10, 1 + age / 10);
        }
        QStringList members{"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tRelationship\tApplicableFrom\tApplicableTo"};
        for (const int plan : {903, 904})
            for (const int age : {5, 30, 50}) members << row(plan, 9, age, 0, 0, 2500, "P") + "\t1900-01-01\t9999-12-31";
        AddRows("RiderPremium", members);
        AddRows("BasicPremium905", {"CancerCoverOption\tTerm\tAge\tRate\tFemaleRate", row(1, LivesOf(*MakePlan(905))[1].term, 30, 2, 3)});
        QStringList withDependant{"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tChildAgeFrom\tChildAgeTo\tAmount\tClass1\tStartDate\tEndDate"};
        for (const auto& [age, term] : LivesOf(*MakePlan(114))) withDependant << row(114, 35, term, term, 0, 99, 50, 1) + "\t1900-01-01\t9999-12-31";
        AddRows("BasicPremium114", withDependant);
        AddRows("BasicPremium135", {"ProposerAge\tChildAge\tSumAssured\tAmount\tStartDate\tEndDate", "35\t5\t50000\t650\t1900-01-01\t9999-12-31"});
        for (const auto& [plan, term, ppt] : {std::tuple(813, 10, 1), {826, 12, 1}, {831, 12, 1}, {837, 15, 1}})
            for (const int age : {5, 30, 50}) premiums << row(plan, age, term, ppt) + '\t' + always + "0\t\t500\t1";
        for (int term = 5; term <= 35; ++term)
            for (int halfYears = 0; halfYears <= 2 * term; ++halfYears) factors << row("1A", term, halfYears / 2.0, 30 + halfYears);
        AddRows("BasicPremium", premiums);
        AddRows("BasicPremiumAnnuity", annuities);
        AddRows("AnnuityCashOption", prices);
        AddRows("Mortality", deaths);
        AddRows("Surrender", factors);
    }

    // Soon after the start, in the middle (with premiums paid and with premiums stopped) and at the end.
    static std::vector<BenefitArgs> PoliciesOf(const TDMPlan& plan)
    {
        const tariff::InsurancePlan& row = plan.Row();
        const Money most = row.MaxSA > 0 ? row.MaxSA : Most;
        std::vector<BenefitArgs> policies;
        for (const auto& mode : Rows<tariff::Mode>(row.PlanInternalNo))
            for (const auto& [age, term] : LivesOf(plan)) {
                BenefitArgs args{Policy(age, term, std::min(std::max(row.MinSA, Money(2'00'000)), most), mode.Letter, {2014, 6, 1})};
                args.PlanInternalNo = row.PlanInternalNo;
                if (args.Mode == "P") args.PremiumPayingTerm = 1;
                args.SurvivalBenefitOption = plan.traits.defaultOption;
                args.CancerCoverOption = 1;
                args.NomineeAge = 10;
                args.ProposerBirthDate = args.DOC.addYears(-35);
                args.Members = {
                    {.HolderInternalNo = 1, .BirthDate = args.HolderBirthDate, .Relationship = "P", .SumAssured = args.SumAssured, .Sex = "M"}};
                args.FundInternalNo = plan.GetDefaultFund();
                args.Units = 1'000;
                args.NAV = 12.5;
                args.AnnuityMode = "Y";
                args.AnnuityOptionInternalNo = plan.GetDefaultAnnuityOption();
                args.MaturityAge = age + term;
                if (plan.IsAnnuity()) args.NCO = args.SumAssured;
                if (plan.traits.unitLinked) args.Premium = 30'000;
                for (const auto& [months, paid] : {std::pair(2, 1), {6 * term + 3, 99}, {6 * term + 3, term / 3}, {12 * term, 99}}) {
                    args.AsOnDate = DateAddMonths(months, args.DOC);
                    args.FUP = DateAddYears(std::min({args.PremiumPayingTerm, months / 12 + 1, paid}), args.DOC);
                    policies.push_back(args);
                }
            }
        return policies;
    }

    std::vector<std::unique_ptr<TDMPlan>> plans;
};

// What a plan answers for a policy, one figure after the other.
QStringList Answers(const TDMPlan& plan, const BenefitArgs& args)
{
    QStringList answers;
    Working working;
    const auto add = [&](const char* name, auto ask) {
        try {
            const Money value = ask();
            if (value < 0)
                ADD_FAILURE() << name << " of plan " << plan.traits.planNo << " is " << value << ": age " << args.MaturityAge - args.Term << ", "
                              << args << " on " << args.AsOnDate.toString(Qt::ISODate).toStdString();
            answers.append(value.ToText());
        } catch (const DatabaseError& error) {
            answers.append(error.message);
        }
        answers += working.Lines();
        working.Clear();
    };
    add("Premium", [&] { return plan.CalcPremiumWithWorking(args, 0, working); });
    add("Bonus", [&] { return plan.CalcVestedBonus(args); });
    add("Maturity", [&] { return plan.CalcMaturityValue(args); });
    add("Death claim", [&] { return plan.CalcDeathClaimValue(args); });
    add("Surrender value", [&] { return plan.CalcSurrenderValue(args, working); });
    add("Loan", [&] { return plan.CalcLoanAmount(args, working); });
    add("Accident cover", [&] { return plan.GetMaxAccidentSA(args); });
    answers.append(Join(plan.ValidatePolicy(args)));
    if (args.FUP < args.AsOnDate) add("Late fee", [&] { return plan.CalcRevivalLateFee(args, 1); });
    if (args.AsOnDate != DateAddYears(args.Term, args.DOC)) return answers;

    // Lists and searches go through the whole life of the policy.
    for (const TCashFlow& flow : plan.FillPlanSummary(args)) answers += {flow.Premium.ToText(), flow.Benefit.ToText()};
    for (const Money payout : plan.FillPayoutSchedule(args)) answers += payout.ToText();
    add("Sum for a premium", [&] { return plan.CalcSAFromPremium(args, 25'000, false).value; });
    add("Sum for a target", [&] { return plan.CalcSAForTargetAmount(args, 5'00'000).value; });
    return answers;
}

TEST_F(ModulesTest, OptionsStartWithOneOfThem)
{
    for (const auto& plan : plans) {
        const std::vector<Option>& options = plan->traits.options;
        EXPECT_TRUE(options.empty() || std::ranges::count(options, plan->traits.defaultOption, &Option::value)) << plan->traits.planNo;
    }
}

// No figure below 0, no search without an end, and the same answers whatever was asked before, by this module or another.
TEST_F(ModulesTest, EveryPlanAnswers)
{
    std::vector<QString> first;
    for (const auto& plan : plans) {
        const std::clock_t start = std::clock();
        bool priced = false;
        for (const BenefitArgs& args : PoliciesOf(*plan)) {
            priced |= plan->CalcPremiumWithWorking(args) > 0 || plan->CalcAnnuityWithWorking(args) > 0;
            first.push_back(Answers(*plan, args).join('\n'));
        }
        const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
        EXPECT_TRUE(priced) << plan->traits.planNo;
        EXPECT_LT(seconds, 3) << plan->traits.planNo;
    }
    auto answer = first.rbegin();
    for (auto plan = plans.rbegin(); plan != plans.rend(); ++plan) {
        const std::vector<BenefitArgs> policies = PoliciesOf(**plan);
        for (auto args = policies.rbegin(); args != policies.rend(); ++args)
            EXPECT_EQ(Answers(**plan, *args).join('\n'), *answer++) << (*plan)->traits.planNo;
    }
}

}
}
