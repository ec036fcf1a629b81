/*
 * Works out the figures stored in the sample book again and compares them: premiums, riders, paid
 * claims and loans. Each test walks over the rows of a query, builds a TdmPolicy from the policy's
 * number and lets On turn it into the arguments for one day, from which the plan calculates. The
 * count after each loop makes sure that enough rows came by, as a loop over none would pass.
 */
#include "clients/policies/TdmPolicy.h"
#include "core/Amounts.h"
#include "fixtures/SampleTest.h"
#include "lines/Price.h"
#include "plans/premium/ValuedPremium.h"

// Everything is tried on the sample book, so it holds what the program itself would have worked out.
class StoredFigures : public sample::SampleTest {
protected:
    plans::BenefitArgs On(const TdmPolicy& policy, QDate day)
    {
        plans::BenefitArgs args{policy, {}};
        args.AsOnDate = day;
        if (lines::IsPension(*policy.plan)) lines::FindPurchasePrice(*policy.plan, args, true);
        args.Units = db.Amount("select Unit from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy.PolicyPropInternalNo}});
        // Takes the newest value dated on or before the day: with values of the 1st and the 10th,
        // the 7th gets that of the 1st.
        args.NAV = db.Amount("select NAV from InsurancePlanNAV where PlanInternalNo = :plan and FundInternalNo = :fund and Date <= :day "
                             "order by Date desc limit 1",
                             {{"plan", policy.PlanInternalNo}, {"fund", policy.FundInternalNo}, {"day", day}});
        return args;
    }
};
INSTANTIATE_TEST_SUITE_P(BuiltIn, StoredFigures, testing::Values(Engine::BuiltIn));

TEST_P(StoredFigures, PremiumsAreThoseOfTheTariff)
{
    int policies = 0;
    // Where only the age of a life is known, its birth date is a guess, and so is the price.
    for (QSqlQuery query = db.Run("select PolicyPropInternalNo from PolicyProposal where not exists (select 1 from Member "
                                  "where MemberInternalNo in (HolderInternalNo, JointHolderInternalNo) and BirthDate is null)");
         query.next(); ++policies) {
        const TdmPolicy policy(query.value(0).toInt());
        ASSERT_TRUE(policy.plan) << policy.PlanInternalNo;
        // The loop still counts a policy that is skipped here, so the total below includes the
        // unit-linked ones.
        if (policy.plan->traits.unitLinked) continue;
        plans::TPolicyDetail open = On(policy, policy.DOC);
        // The stored premium is cleared so that the calculation can't lean on the figure it is
        // compared with.
        open.Premium = 0;
        EXPECT_EQ(policy.Premium, policy.plan->CalcPremiumWithWorking(open)) << policy.PlanInternalNo << ' ' << qPrintable(policy.PolicyNo);
        for (const plans::TRider& rider : policy.Riders)
            EXPECT_EQ(rider.RiderPremium, RoundAmount(policy.plan->CalcRiderPremium(open, rider))) << qPrintable(policy.PolicyNo);
    }
    EXPECT_GT(policies, 200);
}

TEST_P(StoredFigures, ClaimsPaidWhatThePlanOwed)
{
    std::map<QString, int> claims;
    for (QSqlQuery query = db.Run("select MaturityType, Amount, Date, PolicyPropInternalNo from Maturity "
                                  "join InsuranceTransaction on TransactionInternalNo = MaturityInternalNo");
         query.next();) {
        const QString type = query.value(0).toString();
        const TdmPolicy policy(query.value(3).toInt());
        plans::BenefitArgs args = On(policy, query.value(2).toDate());
        Money owed;
        // Only a surrender needs UseValuedPremium before its value is asked for. DT and AD are
        // settled as death claims, the other types, such as SB and MA, by the maturity value.
        if (type == "SU") {
            plans::UseValuedPremium(*policy.plan, args);
            owed = policy.plan->CalcSurrenderValue(args);
        } else {
            owed = type == "DT" || type == "AD" ? policy.plan->CalcDeathClaimValue(args) : policy.plan->CalcMaturityValue(args);
        }
        EXPECT_EQ(Money(query.value(1).toDouble()), RoundAmount(owed)) << qPrintable(type) << " of plan " << policy.PlanInternalNo;
        ++claims[type];
    }
    // A type that never occurred is added here with 0 and fails; each needs at least three claims.
    for (const char* type : {"SB", "MA", "SU", "DT"}) EXPECT_GT(claims[type], 2) << type;
}

TEST_P(StoredFigures, LoansAreNoHigherThanThePlanAllows)
{
    int loans = 0;
    for (QSqlQuery query =
             db.Run("select Amount, Date, PolicyPropInternalNo from Loan join InsuranceTransaction on TransactionInternalNo = LoanInternalNo "
                    "where Type = 'PLN'");
         query.next(); ++loans) {
        const TdmPolicy policy(query.value(2).toInt());
        plans::BenefitArgs args = On(policy, query.value(1).toDate());
        plans::UseValuedPremium(*policy.plan, args);
        // An upper limit and no equality, since less may be borrowed than the plan allows on that
        // day.
        EXPECT_LE(Money(query.value(0).toDouble()), policy.plan->CalcLoanAmount(args)) << "plan " << policy.PlanInternalNo;
    }
    EXPECT_GT(loans, 3);
}
