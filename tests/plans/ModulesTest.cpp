#include "PlanTest.h"

namespace plans {
namespace {

class ModulesTest : public PlanTest {};

// What a plan answers for a policy, one figure after the other.
QStringList Answers(const TDMPlan& plan, const BenefitArgs& args)
{
    QStringList answers;
    Working working;
    const auto add = [&](auto ask) {
        try {
            answers.append(ask().ToText());
        } catch (const DatabaseError& error) {
            answers.append(error.message);
        }
        answers += working.Lines();
    };
    add([&] { return plan.CalcPremiumWithWorking(args, 0, working); });
    add([&] { return plan.CalcVestedBonus(args); });
    add([&] { return plan.CalcMaturityValue(args); });
    add([&] { return plan.CalcDeathClaimValue(args); });
    add([&] { return plan.CalcLoanAmount(args, working); });
    add([&] { return plan.CalcSurrenderValue(args, working); });
    add([&] {
        Money total;
        for (const TCashFlow& flow : plan.FillPlanSummary(args)) total += flow.Benefit - flow.Premium;
        for (const Money payout : plan.FillPayoutSchedule(args)) total += payout;
        return total;
    });
    return answers;
}

// Whatever was asked before, by this module or another.
TEST_F(ModulesTest, AnswerAlike)
{
    std::vector<BenefitArgs> policies;
    for (const auto& [term, years] : {std::pair(5, 4), {12, 12}, {15, 9}, {20, 10}, {20, 20}, {25, 30}})
        for (const char* mode : {"Y", "M", "P"}) {
            BenefitArgs args{Policy(30, term, 2'00'000, mode)};
            args.AsOnDate = args.DOC.addYears(years);
            args.FUP = args.DOC.addYears(std::min(term, years));
            policies.push_back(args);
        }
    for (int planNo = 1; planNo < 1400; ++planNo) {
        const auto plan = MakePlan(planNo);
        if (!plan) continue;
        const int tariffPlan = plan->traits.tariffPlan;
        if (Rows<tariff::BasicPremium>(tariffPlan).empty()) AddRates(tariffPlan, {.ages = {30}, .terms = {5, 12, 15, 20, 25}});
        std::vector<QStringList> first;
        for (const BenefitArgs& args : policies) first.push_back(Answers(*plan, args));
        for (size_t i = policies.size(); i-- > 0;) EXPECT_EQ(Answers(*plan, policies[i]), first[i]) << planNo << ", " << policies[i];
    }
}

}
}
