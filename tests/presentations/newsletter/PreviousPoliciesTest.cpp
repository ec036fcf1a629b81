#include "core/Amounts.h"
#include "fixtures/SampleTest.h"
#include "illustration/Illustration.h"
#include "presentations/family/PolicyDetail.h"

using family::PolicyDetail;

class PreviousPolicies : public sample::SampleTest {
protected:
    // A new plan for this holder, with the policies that he has before it.
    static illustration::Illustration PresentedTo(int holder)
    {
        illustration::Line offer;
        offer.PlanInternalNo = 814;
        offer.HolderInternalNo = offer.ProposerInternalNo = holder;
        offer.DOC = day;
        offer.Term = offer.PremiumPayingTerm = 12;
        offer.Mode = "Y";
        offer.SumAssured = 1'00'000;
        offer.Premium = 9'000;
        plans::LoadLives(offer);
        return illustration::Illustrate({offer}, {.IncludePreviousPolicy = true});
    }
};
BOTH_ENGINES(PreviousPolicies);

TEST_P(PreviousPolicies, MatureForWhatTheFamilysPapersSay)
{
    std::map<int, PolicyDetail> held;
    for (QSqlQuery families = db.Run("select FamilyInternalNo from Family"); families.next();) {
        const family::Selection selection{family::Selection::Family, families.value(0).toInt()};
        std::vector<family::StoredPolicy> policies = family::ReadPolicies(selection);
        family::UseFundValues(policies, family::BuildPlanNAVReturn(selection));
        for (const PolicyDetail& detail : family::BuildPolicyDetail(policies)) held.emplace(detail.policy.key, detail);
    }
    std::map<QString, int> compared;
    for (QSqlQuery holders = db.Run("select distinct HolderInternalNo from PolicyProposal"); holders.next();) {
        const illustration::Illustration figures = PresentedTo(holders.value(0).toInt());
        Money parts;
        for (const illustration::BreakupRow& part : figures.MaturityBreakup) parts += part.Amount;
        EXPECT_NEAR(parts.ToDouble(), figures.TotalReturn.ToDouble(), 5) << holders.value(0).toInt();
        for (const illustration::LineRow& line : figures.Lines) {
            if (!line.IsPrevious) continue;
            ASSERT_TRUE(held.contains(line.Key)) << "it is over";
            const PolicyDetail& detail = held.at(line.Key);
            SCOPED_TRACE(qPrintable(detail.policy.policyNo + ' ' + detail.policy.status + " of plan " + detail.policy.planNo));
            const bool isPension = line.plan->IsAnnuity() && !detail.policy.HasStopped();
            // The papers name what a lapsed policy still pays among its returns, not as its maturity amount.
            const Money paid = detail.policy.plan->CalcMaturityValue(detail.policy.On(detail.maturityDate, detail.policy.Years()));
            EXPECT_EQ(RoundAmount(line.FullMaturityAmount), RoundAmount(isPension ? detail.annuity.value_or(0) : paid));
            ++compared[detail.policy.status];
        }
    }
    for (const char* status : {"I", "R", "E", "F"}) EXPECT_GT(compared[status], 2) << status;
}
