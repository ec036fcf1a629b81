/*
 * Takes a policy through its whole life in the main window: family, member, policy, payment,
 * returned cheque and deletion. After each step Expect compares what the home page and the
 * registers show, and what the tables hold, with a State that says how things should stand. The
 * same few states serve both tests, so a payment must have the same result whether it begins at
 * the home page, in the register or in the policy.
 */
#include "programs/Road.h"
#include <QScrollArea>
#include <QScrollBar>

// What an agent does with a policy, from the first entry to its end, by keys and clicks in the main window.
class PolicyRoad : public Road {
protected:
    // These helpers also bring their register to the front. The tests call them without using the
    // text when the next key has to go to that register.
    QString Families() { return Register("Family", Qt::Key_D, {"Name"}); }
    QString Members() { return Register("Family Member", Qt::Key_M, {"Name", "BirthDate"}); }
    QString Policies() { return Register("Policy", Qt::Key_M, {"PolicyNo", "Name", "FamilyName", "FUP", "PolicyStatus", "PremiumPaid"}); }
    QString Deposits() { return Register("Premium Deposit", {}, {"ReceiptNo", "ChequeNo", "NoOfInstallment", "NetAmount", "BounceDate"}); }
    // Holds how much of each premium is paid and by which deposit. The tests keep it from before a
    // payment and compare it afterwards, to show that undoing the payment leaves no trace.
    static QString StoredDues()
    {
        return Stored("select DueDate, PremiumAmount, AdjustAmount, PremiumDepositInternalNo from PremiumDue order by DueDate");
    }

    // What the home page, both registers and the database say.
    struct State {
        QString home, policies, deposits, storedPolicies, storedDeposits;
        int openDues;
    };
    // Leaves the deposit register in front, as that is the last one it opens; a key pressed next
    // goes there. It also clears the messages, so a test has to check those of a step before it
    // calls this.
    void Expect(const char* step, const State& state)
    {
        SCOPED_TRACE(step);
        EXPECT_EQ(Home(), state.home);
        EXPECT_EQ(Policies(), state.policies);
        EXPECT_EQ(Deposits(), state.deposits);
        EXPECT_EQ(Stored("select PolicyNo, LastUnPaidPremium, PolicyStatus from PolicyProposal"), state.storedPolicies);
        EXPECT_EQ(Stored("select NoOfInstallment, PremiumAmount, LateFee, LateFeeServiceTax, BounceDate from PremiumDeposit"), state.storedDeposits);
        EXPECT_EQ(Db().Int("select count(*) from PremiumDue where PremiumAmount > AdjustAmount"), state.openDues);
        answers.said.clear();
    }

    // Begun ten years ago, and unpaid for the third year.
    void AddPolicy()
    {
        Policies();
        Add({{"PolicyNo", "958999001"},
             {"Date", "26/12/16"},
             {"HolderInternalNo", "mohan"},
             {"PlanInternalNo", "814"},
             {"Term", "20"},
             {"SumAssured", "200000"},
             {"Mode", "y"},
             {"LastUnPaidPremium", "26/12/24"},
             {"Premium", "10000"}});
    }

    const State nothing{};
    // Yearly for 20 years from 26/12/2016: the eight premiums up to 2023 are paid, and 20 - 8 = 12
    // are open. Three more make 11 paid and 9 open, and the next is due on 26/12/2027. Of the fee
    // of 3,012.30 worked out below, 3,012.00 is charged, so the cheque is for 33,012.00.
    const State unpaid{"958999001 26/12/2024", "958999001 Mohan Desai Desai 26/12/2024 Reduced Paidup 8", "", "958999001 26/12/2024 R", "", 12};
    // The late fee is 10,000 x (3.30123 - 3). There has been no tax since September 2025.
    const State paid{
        "", "958999001 Mohan Desai Desai 26/12/2027 Inforce 11", "4711 Cheque 3 33,012.00 ", "958999001 26/12/2027 I", "3 30,000.00 3,012.00 0.00 ",
        9};
};
BOTH_ENGINES(PolicyRoad);

TEST_P(PolicyRoad, FromTheFirstEntryToTheEnd)
{
    EXPECT_EQ(Families(), "");
    Add({{"Name", "desai"}});
    EXPECT_EQ(Families(), "Desai");
    EXPECT_EQ(Members(), "");
    Add({{"Name", "mohan desai"}, {"FamilyInternalNo", "desai"}, {"BirthDate", "10.6.86"}, {"Sex", "m"}, {"Married", "n"}});
    EXPECT_EQ(Members(), "Mohan Desai 10/06/1986");
    // Goes through Client, so it also proves that entering a member has made the client record
    // that belongs to it.
    EXPECT_EQ(Stored("select m.Name from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo "
                     "join Family f on f.FamilyInternalNo = m.FamilyInternalNo where f.Name = 'Desai'"),
              "Mohan Desai");
    Expect("a family and its member", nothing);

    AddPolicy();
    Expect("the policy", unpaid);
    const QString dues = StoredDues();

    Home();
    // What to do in the window is laid down before the click that opens it, because the click
    // returns only when that window is closed.
    InNextWindow([&] {
        EXPECT_EQ(Focused(), "NoOfInstallment");
        // Suggested by the window: the premiums of December 2024, 2025 and 2026 are due.
        EXPECT_EQ(Box("NoOfInstallment")->text(), "3");
        EXPECT_FALSE(Box("BounceDate")->isVisible());
        Type({{"ChequeNo", "ch"}, {"ReceiptNo", "4711"}});
        KeepPicture(*TopWindow(), "deposit");
        PressButton(Qt::Key_A);
    });
    Click("Premium Deposit");
    EXPECT_EQ(answers.said, QStringList("Next FUP : 26/12/2027"));
    // Looked at before Expect, which goes to the home page anew and would hide a list that hadn't
    // been refreshed.
    EXPECT_EQ(Shown({"PolicyNo"}), "") << "at once";
    Expect("three premiums with one cheque", paid);

    InNextWindow([&] {
        EXPECT_EQ(Focused(), "BounceDate");
        EXPECT_EQ(TopWindow()->findChild<QScrollArea*>()->verticalScrollBar()->maximum(), 0) << "there is room for it";
        EnterText("26/12/26");
        PressButton(Qt::Key_A);
    });
    Click("Chq Return");
    EXPECT_EQ(answers.said, QStringList("Next FUP : 26/12/2024"));
    // The policy is back where it was before the payment, but the deposit stays on record with the
    // date of its return.
    State bounced = unpaid;
    bounced.deposits = paid.deposits + "26/12/2026";
    bounced.storedDeposits = paid.storedDeposits + "26/12/2026";
    Expect("the cheque has come back", bounced);
    EXPECT_EQ(StoredDues(), dues);

    Policies();
    PressButton(Qt::Key_D);
    // Two questions in this order: the deletion itself, then the deposit that would go with it.
    // The member stays.
    EXPECT_EQ(answers.said, QStringList({"Do you Really want to delete selected record(s)\n958999001, Mohan Desai, Desai",
                                         "Premium Deposit, Details exists for Policy No : 958999001\nContinuing deletion will delete all the "
                                         "related records also.\nDo you want to Continue deletion ?"}));
    Expect("the policy is deleted", nothing);
    EXPECT_EQ(Stored("select No from InsuranceTransaction") + StoredDues(), "");
    EXPECT_EQ(Members(), "Mohan Desai 10/06/1986");
}

TEST_P(PolicyRoad, PremiumsFromTheRegisterAndFromThePolicy)
{
    Put(Db(), "Family", {{"FamilyInternalNo", 2}, {"Name", "Desai"}, {"AddressInternalNo", 1}});
    Db().Run("update Member set Name = 'Mohan Desai', FamilyInternalNo = 2 where MemberInternalNo = :client", {{"client", client}});
    AddPolicy();
    const QString dues = StoredDues();

    Deposits();
    InNextWindow([&] {
        Type({{"PolicyPropInternalNo", "958999001"}, {"ChequeNo", "ch"}, {"ReceiptNo", "4711"}});
        PressButton(Qt::Key_A);
        // After saving, the window stays open for the next receipt, so Escape is needed to close
        // it.
        EXPECT_EQ(Box("Date")->selectedText(), "26/12/2026") << "the day of the next receipt is typed over it";
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    Expect("paid in the register", paid);
    // Expect has left the deposit register in front, so this deletes the deposit and not the
    // policy.
    PressButton(Qt::Key_D);
    EXPECT_EQ(answers.said, QStringList("Do you Really want to delete this record\n958999001, 26/12/2026, Mohan Desai"));
    Expect("the deposit is deleted", unpaid);
    EXPECT_EQ(StoredDues(), dues);

    // The policy's Go menu begins a deposit while premiums are due; after that it shows the last one.
    const auto go = [](const std::function<void()>& work) {
        // The menu's step is set after the window's, and both before the key. The entries are
        // copied and the menu is closed before the action runs, as the action opens the next
        // window.
        InNextWindow(work);
        InNextMenu([](QMenu& menu) {
            const QList<QAction*> entries = menu.actions();
            menu.close();
            (*std::ranges::find(entries, QVariant("PremiumDeposit"), &QAction::data))->trigger();
        });
        PressKey(Qt::Key_G, Qt::AltModifier, 400);
    };
    Policies();
    InNextWindow([&] {
        // Kept before the deposit's window comes up on top of it. The policy must show its new due
        // date without being opened again.
        QWidget* policy = TopWindow();
        go([&] {
            Type({{"ChequeNo", "ch"}, {"ReceiptNo", "4711"}});
            PressButton(Qt::Key_A);
        });
        EXPECT_EQ(policy->findChild<QLineEdit*>("LastUnPaidPremium")->text(), "26/12/2027");
        go([&] {
            EXPECT_EQ(Box("ReceiptNo")->text(), "4711");
            PressKey(Qt::Key_Escape);
        });
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_M);
    EXPECT_EQ(answers.said, QStringList("Next FUP : 26/12/2027"));
    Expect("paid from the policy", paid);
}
