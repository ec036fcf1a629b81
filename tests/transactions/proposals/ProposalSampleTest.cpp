/*
 * Takes from the sample book the policy with the lowest key of each plan, types its values into a
 * new proposal, saves that, confirms it as a policy and compares the result with what was sold.
 * One proposal module and one confirmation module serve all rounds, so the order refresh, save,
 * confirm, delete has to hold in each of them. A DatabaseError counts as a failure of its plan,
 * and the loop goes on with the next.
 */
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/entity/EntityModule.h"
#include "support/Answers.h"
#include "transactions/proposals/Proposals.h"

class ProposalSample : public sample::SampleTest {
protected:
    // Types what a sold policy says into a new proposal.
    static Row Propose(EntityModule& module, Row sold)
    {
        module.FormRefresh();
        const Row p = module.Set().Current();
        // The date goes in before the people and the plan, so that ages and rates are those of the
        // day of the sale.
        p.In("InsuranceTransaction")["Date"] = sold.Value("Date");
        p["RelationWithHolder"] = sold.Has("JointHolderInternalNo") ? "J" : "O";
        for (const char* column : {"AgencyInternalNo", "ProposerInternalNo", "HolderInternalNo", "JointHolderInternalNo", "PlanInternalNo", "Term",
                                   "PremiumPayingTerm", "Mode", "SurvivalBenefitOption", "SumAssured", "AnnuityOptionInternalNo", "AnnuityMode"})
            p[column] = sold.Value(column);
        p["FatherName"] = "Anil Desai";
        p["DepositDate"] = sold.Value("Date");
        return p;
    }
};
BOTH_ENGINES(ProposalSample);

// One policy of each plan, pensions and plans for several lives among them. The shared book is left as it was.
TEST_P(ProposalSample, WhatWasSoldCanBeProposedAndConfirmed)
{
    Answers answers;
    if (db.inSave.empty()) ledger::Attach(db);
    EntityModule proposal(db, Proposal()), confirmation(db, PolicyConfirmation());
    // The policy's column PremiumPayiTerm is read under both names: the alias feeds Propose, and
    // p.* keeps the one that is compared below.
    RecordSet all(db, "select p.*, p.PremiumPayiTerm as PremiumPayingTerm, Date from PolicyProposal p "
                      "join InsuranceTransaction on TransactionInternalNo = PolicyPropInternalNo "
                      "where PolicyPropInternalNo in (select min(PolicyPropInternalNo) from PolicyProposal group by PlanInternalNo)");
    all.Open();
    EXPECT_GT(all.Count(), 25);
    for (const Row& sold : all.Rows()) {
        SCOPED_TRACE(sold.Int("PlanInternalNo"));
        try {
            const Row p = Propose(proposal, sold);
            if (!p.Has("Premium")) p["Premium"] = sold.Value("Premium");
            EXPECT_EQ(p.Has("SuggestedAnnuity"), sold.Has("Annuity"));
            EXPECT_GT(p.Amount("AmountDeposited"), 0);
            const int lives = proposal.Set("ProposalHolder").Count();
            proposal.FormSave();
            confirmation.FormRefresh();
            confirmation.Set().Current()["PolicyNo"] = "1";
            confirmation.Set().Current()["FirstProposal"] = proposal.Key();
            confirmation.FormSave();
            const Row policy = confirmation.Set().Current();
            for (const char* column : {"PlanInternalNo", "Term", "PremiumPayiTerm", "Mode", "JointHolderInternalNo", "AnnuityOptionInternalNo"})
                EXPECT_EQ(policy.Value(column), sold.Value(column)) << column;
            EXPECT_EQ(confirmation.Set("PolicyProposalHolder").Count(), lives);
            EXPECT_GT(db.Int("select count(*) from PremiumDue where PolicyPropInternalNo = :policy", {{"policy", confirmation.Key()}}), 0);
        } catch (const DatabaseError& error) {
            ADD_FAILURE() << error.what();
        }
        // Outside the try, so that it runs after a failure too. It clears the way for the next
        // round, which confirms under the number 1 again.
        proposal.FormDelete();
    }
}
