/*
 * Checks what opens when the user goes from one document to a related one: the stored record, a
 * new one that begins with the policy, or an empty one. Go loads the starting record into a module
 * and hands its current row to openRelated. The screens used here open no window but note the
 * outcome in `opened`, which the tests compare as text.
 */
#include "clients/screens.h"
#include "transactions/DocumentBook.h"
#include "transactions/loans/Loans.h"
#include "transactions/proposals/Proposals.h"
#include "transactions/screens.h"

class GoMenu : public DocumentBook {
protected:
    // Notes what the Go menu opens: a stored record by its key, or a new one with the policy that it begins with.
    struct Noted : Dialogs {
        void Open(const QString&, const QVariant& key) override { opened = key.isNull() ? "empty" : "stored " + key.toString(); }
        QString opened;
    };
    GoMenu()
    {
        AddClientScreens(screens);
        AddTransactionScreens(screens);
        // Edit calls this after `begin` has prepared the new record, so the policy can be read
        // here. False keeps Edit from saving: asking for a loan leaves none behind that a later
        // step would find.
        screens.inDialog = [this](EntityModule& module) {
            screens.opened = "new for " + module.Set().Current().Text(policyKey);
            return false;
        };
    }
    // Key 0 stands for a record that is begun but not stored.
    QString Go(const QString& from, int key, const QString& to)
    {
        const auto module = MakeModule(*db, *screens.Find(from));
        key ? module->FormShowRecord(key) : module->FormRefresh();
        screens.openRelated(to, module->Set().Current());
        return screens.opened;
    }

    Noted screens;
};
BOTH_ENGINES(GoMenu);

TEST_P(GoMenu, CarriesThePolicyFromDocumentToDocument)
{
    const int policy = AddPolicy();
    const QString begun = "new for " + QString::number(policy);
    for (const char* document : {"Loan", "Claim", "Conversion"}) {
        EXPECT_EQ(Go("Policy", policy, document), begun) << document;
        EXPECT_EQ(Go("Policy", 0, document), "empty") << document << " of a policy that is not stored yet";
    }
    EXPECT_EQ(Go("Policy", policy, "InterestPayment"), "empty") << "there is no loan to pay for";
    EXPECT_EQ(Go("Policy", policy, "PolicyConfirmation"), "empty") << "the policy has no proposal";

    // Now that a loan is stored, the same step from the policy opens it instead of beginning
    // another.
    const int loan = Add(Loan(), {{policyKey, policy}, {"Date", QDate(2026, 1, 5)}, {"Amount", 40'000}});
    EXPECT_EQ(Go("Policy", policy, "Loan"), "stored " + QString::number(loan));
    EXPECT_EQ(Go("Loan", loan, "InterestPayment"), begun);
    EXPECT_EQ(Go("Loan", loan, "Policy"), "stored " + QString::number(policy));
    EXPECT_EQ(Go("Loan", loan, "Member"), "stored " + QString::number(client));
}

TEST_P(GoMenu, OpensTheProposalThatIsBeingConfirmed)
{
    const int proposal = Add(Proposal(), {{"RelationWithHolder", "S"},
                                          {"ProposerInternalNo", client},
                                          {"FatherName", "Shivaji Patil"},
                                          {"PlanInternalNo", 814},
                                          {"Term", 20},
                                          {"SumAssured", 2'00'000}});
    EntityModule confirmation(*db, PolicyConfirmation());
    // The confirmation isn't saved: the proposal's key in its unsaved row is enough.
    screens.openRelated("Proposal", Begin(confirmation, {{"PolicyNo", "1"}, {"FirstProposal", proposal}}));
    EXPECT_EQ(screens.opened, "stored " + QString::number(proposal));
}
