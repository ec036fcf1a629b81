/*
 * Takes the policies of the sample database through the entry module: they are shown, typed anew,
 * given to another life or moved to another plan. In each loop the row of the query keeps what was
 * stored, while the module's current row is changed and compared with it. Nothing here calls
 * FormSave. What the module says ends up in the Answers object, which therefore has to exist
 * before the module does anything.
 */
#include "clients/policies/PolicyRules.h"
#include "clients/policies/TdmPolicy.h"
#include "core/People.h"
#include "fixtures/SampleTest.h"
#include "lines/Offers.h"
#include "platform/entity/EntityModule.h"
#include "support/Answers.h"
#include "support/Refusal.h"

class PolicySample : public sample::SampleTest {};
BOTH_ENGINES(PolicySample);

// Policies of all plans and states: looking at one neither fails nor asks nor changes it.
TEST_P(PolicySample, EveryPolicyOpensAsItIs)
{
    Answers answers;
    EntityModule module(db, Policy());
    RecordSet all(db, "select PolicyPropInternalNo, PolicyNo, PlanInternalNo, PolicyStatus, Mode from PolicyProposal");
    all.Open();
    // A loop over no rows would pass without having tested anything, hence the lower bound here
    // and in the next test.
    EXPECT_GT(all.Count(), 100);
    for (const Row& p : all.Rows()) {
        const std::string name = (p.Text("PolicyNo") + " of plan " + p.Text("PlanInternalNo")).toStdString();
        // A database error is noted with the policy's name and the loop goes on, so one run lists
        // the policies that fail in this way.
        try {
            module.FormShowRecord(p.Value("PolicyPropInternalNo"));
            EXPECT_FALSE(module.Changed()) << name;
            const TdmPolicy policy(p.Int("PolicyPropInternalNo"));
            // The status is worked out afresh and must agree with the stored one.
            EXPECT_EQ(policy.GetCurrentStatus(), p.Text("PolicyStatus")) << name;
            // The price itself is not compared. The call is there to show that it can be worked
            // out up to today without an error.
            policy.GetPrice(policy.CountUpTo(Today()), Today());
        } catch (const DatabaseError& error) {
            ADD_FAILURE() << name << ": " << error.what();
        }
    }
    EXPECT_EQ(answers.said, QStringList());
}

// With the whole tariff, whoever types plan, term, sum and mode of a policy is offered the rest and gets its premium.
TEST_P(PolicySample, WhatWasSoldIsOfferedAndPriced)
{
    Answers answers;
    EntityModule module(db, Policy());
    // The lowest key of each plan stands for that plan, which keeps the loop to one policy a plan.
    RecordSet all(db, "select p.*, Date from PolicyProposal p join InsuranceTransaction on TransactionInternalNo = PolicyPropInternalNo "
                      "where PolicyPropInternalNo in (select min(PolicyPropInternalNo) from PolicyProposal group by PlanInternalNo)");
    all.Open();
    EXPECT_GT(all.Count(), 25);
    for (const Row& sold : all.Rows()) {
        SCOPED_TRACE(sold.Int("PlanInternalNo"));
        module.FormRefresh();
        const Row p = module.Set().Current();
        p.In("InsuranceTransaction")["Date"] = sold.Value("Date");
        // The premium is left out of these columns on purpose: if the row has one afterwards, the
        // module has worked it out.
        for (const char* column : {"HolderInternalNo", "JointHolderInternalNo", "PlanInternalNo", "Term", "SumAssured", "PremiumPayiTerm", "Mode",
                                   "SurvivalBenefitOption"})
            p[column] = sold.Value(column);
        EXPECT_TRUE(lines::AreTermsOffered(lines::policyLine.Read(p)));
        EXPECT_EQ(p.Has("Premium"), !PlanOf(p)->traits.unitLinked);
    }
    EXPECT_EQ(answers.said, QStringList());
}

// Noticed once premiums were paid, when the terms can't be changed any more: the policy was entered for a namesake.
TEST_P(PolicySample, AnotherLifeChangesNothingThatThePolicySays)
{
    Answers answers;
    EntityModule module(db, Policy());
    // Namesake is the lowest numbered client of the same sex who was born later than the holder.
    // The union adds the policies with riders, so that the riders are compared too.
    RecordSet all(db, "select p.*, (select min(c.MemberInternalNo) from Client c join Member m on m.MemberInternalNo = c.MemberInternalNo "
                      "join Member h on h.MemberInternalNo = p.HolderInternalNo where m.MemberInternalNo <> h.MemberInternalNo and m.Sex = h.Sex "
                      "and m.BirthDate > h.BirthDate) as Namesake from PolicyProposal p "
                      "where PolicyPropInternalNo in (select min(PolicyPropInternalNo) from PolicyProposal group by PlanInternalNo "
                      "union select PolicyPropInternalNo from PolicyProposalRider)");
    all.Open();
    const auto riders = [&] {
        QStringList texts;
        for (const Row& rider : module.Set("PolicyProposalRider").Rows())
            texts << rider.Text("RiderInternalNo") + ' ' + rider.Amount("SumAssured").ToText() + ' ' + rider.Amount("Premium").ToText();
        return texts;
    };
    for (const Row& sold : all.Rows()) {
        SCOPED_TRACE(sold.Int("PlanInternalNo"));
        module.FormShowRecord(sold.Value("PolicyPropInternalNo"));
        const Row p = module.Set().Current();
        const QStringList covered = riders();
        // From here on the row has a younger life, and whatever differs from the stored row was
        // changed by the module.
        p["HolderInternalNo"] = sold.Value("Namesake");
        EXPECT_EQ(riders(), covered);
        EXPECT_EQ(RefusalOf([&] { RecheckPolicy(p); }), "") << "a term that follows from the age goes with the life";
        // The terms may have moved with the age. They are put back first, because the columns
        // compared below could differ on their account.
        for (const char* column : {"Term", "PremiumPayiTerm"}) p[column] = sold.Value(column);
        // He is a minor if he comes of age after the commencement. The module then takes the
        // accident cover away, so the next line restores it before the comparison.
        const bool isMinor = GetBirthDateForAges(p.Int("HolderInternalNo")).addYears(fullAge) > p.In("InsuranceTransaction").Date("Date");
        if (isMinor) p["AccidentAmount"] = sold.Value("AccidentAmount");    // He has none.
        for (const char* column : {"Mode", "SumAssured", "AccidentAmount", "Premium", "Premium2", "Annuity", "AnnuityOptionInternalNo", "AnnuityMode",
                                   "CashOption", "LastUnPaidPremium", "Unit"})
            EXPECT_EQ(p.Value(column), sold.Value(column)) << column;
    }
}

// The same of the plan. What only the wrong one has can't be typed any more.
TEST_P(PolicySample, TheWrongPlanCanBeCorrectedLater)
{
    Answers answers;
    EntityModule module(db, Policy());
    // One policy a plan, and only of those with a deposit, without a conversion and without a
    // second life.
    RecordSet all(db, "select p.* from PolicyProposal p where PolicyPropInternalNo in (select min(d.PolicyPropInternalNo) from PremiumDeposit d "
                      "join PolicyProposal q on q.PolicyPropInternalNo = d.PolicyPropInternalNo where d.PolicyPropInternalNo not in "
                      "(select PolicyPropInternalNo from Conversion) and JointHolderInternalNo is null group by PlanInternalNo)");
    all.Open();
    int pensions = 0;
    for (const Row& sold : all.Rows()) {
        SCOPED_TRACE(sold.Int("PlanInternalNo"));
        module.FormShowRecord(sold.Value("PolicyPropInternalNo"));
        const Row p = module.Set().Current();
        if (PlanOf(p)->traits.unitLinked || p.Text("Mode") == "P") continue;    // its deposits have bought units
        pensions += lines::IsPension(*PlanOf(p));
        p["PlanInternalNo"] = 14;
        // The plan is set before the other columns, so that what it brings along is overwritten by
        // the stored figures.
        for (const char* column : {"Term", "PremiumPayiTerm", "Mode", "SumAssured", "AccidentAmount", "Premium"}) p[column] = sold.Value(column);
        EXPECT_EQ(RefusalOf([&] { RecheckPolicy(p); }), "");
    }
    // Makes sure that at least one pension was among the policies that were not skipped.
    EXPECT_GT(pensions, 0);
}
