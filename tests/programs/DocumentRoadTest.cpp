/*
 * Enters documents through the registers and dialogs with keys and clicks, as a user does, and
 * compares what the screens and the tables then hold. The long test takes one policy through a
 * list of steps, noting Seen() and Book() before each, and then deletes the documents from the
 * last to the first, expecting each noted state again. The other tests look at single dialogs: the
 * commission bill, the riders of a proposal and the bulk update. Work for a window is handed to
 * InNextWindow before the key or button that opens that window.
 */
#include "programs/Road.h"
#include "support/Cells.h"
#include <QListView>
#include <QTabBar>

// The life of a policy from its proposal to its surrender, and back again.
class DocumentRoad : public Road {
protected:
    using Typed = std::vector<std::pair<QString, QString>>;

    DocumentRoad()
    {
        WriteRegValue("Loan", 0);
        // The dialogs below find the client by typing "mohan", so his name has to begin with it.
        Db().Run("update Member set Name = 'Mohan Desai' where MemberInternalNo = :client", {{"client", client}});
    }

    QString HomeList(int tab)
    {
        TSignalClient().Send(Signal::Home);
        auto* tabs = Page()->findChild<QTabBar*>();
        QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(tab).center());
        return Shown({"FUP"});
    }
    // What the user sees of the policy: premiums and interest due on the home page, the policy register and the loan register.
    QString Seen()
    {
        // An empty list still leaves its separator, so the parts can be told apart by position: "
        // |  |  | " means that none of the four shows anything.
        QStringList parts{HomeList(premiumsDue)};
        parts << HomeList(interestDue);
        parts << Register("Policy", Qt::Key_M, {"ShownMode", "FUP", "PolicyStatus"});
        parts << Register("Policy Loan", Qt::Key_M, {"Amount", "DueDate"});
        return parts.join(" | ");
    }
    // All that is stored but the counters. An interest due that comes back gets a new key, so these are read without.
    static QStringList Book()
    {
        static const QRegularExpression lastDay("StatusChangeDate=\\d+");    // which every new day sets
        return AllCells(Db(), {"IdGenerator", "LastTranNo", "LoanInterestDue"}).replaceInStrings(lastDay, "")
               << Stored("select LoanInternalNo, DueDate, Amount, InterestPaymentInternalNo from LoanInterestDue order by DueDate");
    }

    // One document of the road. The loop opens the register first, then calls enter, and seen is
    // what Seen() must give afterwards.
    struct Step {
        QString list;    // The register, with the letter under which the document stands.
        Qt::Key letter;
        std::function<void()> enter;
        QString seen;
    };
    // Positions of the tabs on the home page, as HomeList takes them.
    static constexpr int premiumsDue = 0, interestDue = 5;
};
BOTH_ENGINES(DocumentRoad);

TEST_P(DocumentRoad, FromProposalToSurrenderAndBack)
{
    // The inner function keeps its own copy of the values, because it runs long after this call
    // has returned.
    const auto add = [](const Typed& typed) { return [typed] { Add(typed); }; };
    const auto bill = [] {
        InNextWindow([] {
            Type({{"AgencyInternalNo", "sunil"}, {"Month", "dec"}, {"Year", "2026"}, {"BillNo", "1"}});
            TypeText("13/12/26");
            PressKey(Qt::Key_Tab);    // The link that fills the pending lines comes next.
            PressKey(Qt::Key_Space);
            KeepPicture(*TopWindow(), "commission");
            for (int page = 0; page < 2; ++page) PressKey(Qt::Key_PageDown, Qt::ControlModifier);
            KeepPicture(*TopWindow(), "commission-summary");
            PressButton(Qt::Key_A);
            PressKey(Qt::Key_Escape);
        });
        PressButton(Qt::Key_A);
        // With a yearly premium of 9,600 the eight lines are 2,400 for the first, twice 720 and
        // five times 480, together 6,240. The net amount is 960 higher, which is the bonus.
        EXPECT_EQ(Stored("select count(*), sum(CommissionAmount) as Amount from CommissionDetail") + ' ' + Stored("select NetAmount from Commission"),
                  "8 6,240.00 7,200.00")
            << "25 % of the first premium and its bonus, 7.5 % twice and 5 % five times";
    };
    // Leaves the register that the loop has opened and starts from the interest due on the home
    // page, where the dialog comes up already filled. The 950.00 equals 9.5 % a year on 40,000 for
    // the three months from 15/6/26 to 15/09/2026.
    const auto interestFromHome = [this] {
        HomeList(interestDue);
        InNextWindow([] {
            EXPECT_EQ(Box("NoOfInstallment")->text() + ' ' + Box("InterestAmount")->text(), "1 950.00");
            PressButton(Qt::Key_A);
        });
        Click("Loan Deposit");
    };
    // Ends with the separator before the loan, so that a step can add the loan's amount and due
    // date to it.
    const QString policy = "958999001", paidUp = " |  | Yly 15/03/2027 Inforce | ";
    // The order matters, since each document rests on earlier ones. Seven yearly instalments move
    // the FUP from 15/03/2020 to 15/03/2027, and with the first premium they make the eight lines
    // of the commission bill. The second loan deposit takes 10,000 off the principal, which leaves
    // 30,000.
    const std::vector<Step> steps{
        {"Proposal", Qt::Key_M,
         add({{"Date", "15/3/19"},
              {"RelationWithHolder", "self"},
              {"ProposerInternalNo", "mohan"},
              {"FatherName", "anil desai"},
              {"Nominee", "Sunita Patil"},
              {"PlanInternalNo", "814"},
              {"Term", "20"},
              {"SumAssured", "200000"},
              {"DepositDate", "15/3/19"}}),
         " |  |  | "},
        {"Policy Confirmation", Qt::Key_M, add({{"PolicyNo", policy}, {"FirstProposal", "1"}}), " |  | Yly 15/03/2020 Lapsed | "},
        // Unpaid for more than six years, the policy owes nothing any more, but what the insurer took is entered.
        {"Premium Deposit", {}, add({{"Date", "1/12/26"}, {"PolicyPropInternalNo", policy}, {"NoOfInstallment", "7"}}), paidUp},
        {"Commission Receipt", {}, bill, paidUp},
        {"Policy Loan", Qt::Key_M, add({{"PolicyPropInternalNo", policy}, {"Date", "15/6/26"}, {"Amount", "40000"}}),
         " | 15/09/2026 | Yly 15/03/2027 Inforce | 40,000.00 15/09/2026"},
        {"Policy Loan Deposit", Qt::Key_M, interestFromHome, paidUp + "40,000.00 15/03/2027"},
        {"Policy Loan Deposit", Qt::Key_M, add({{"PolicyPropInternalNo", policy}, {"Principal", "10000"}}), paidUp + "30,000.00 15/03/2027"},
        {"Conversion", Qt::Key_M, add({{"PolicyPropInternalNo", policy}, {"Date", "15/9/26"}, {"Mode", "half"}, {"Premium", "4850"}}),
         " |  | Hly 15/03/2027 Inforce | 30,000.00 15/03/2027"},
        {"Maturity / Claim", Qt::Key_M, add({{"PolicyPropInternalNo", policy}, {"MaturityType", "surr"}, {"Amount", "55000"}}),
         " |  | Hly  Surrendered | 30,000.00 "}};

    // Each document is entered on a day of its own, from 10 December on.
    std::vector<std::pair<QString, QStringList>> before;
    for (const Step& step : steps) {
        SCOPED_TRACE(step.list.toStdString());
        // Holds for one turn of the loop: the first step has 10 December, the ninth 18 December.
        const ClockAt day(QDate(2026, 12, 10 + int(before.size())));
        // Noted under the day of the step and before anything is entered, so before[i] is what
        // deleting document i must bring back.
        before.push_back({Seen(), Book()});
        Register(step.list, step.letter, {});
        if (before.size() == 1) answers.said.clear();    // The start of the program may have had something to say.
        step.enter();
        // Later steps build on this one, so the test stops here instead of failing again at each
        // of them.
        ASSERT_EQ(Seen(), step.seen) << answers.said.join('\n').toStdString();
    }
    // Nothing else may have been said during all the steps. The list is compared whole, so one
    // more message would fail.
    EXPECT_EQ(answers.said, QStringList({"Proposal saved as Proposal No. 1", "Next FUP : 15/03/2027"}));

    // Backwards, because a document cannot be expected to go while later ones rest on it. The test
    // of i comes before the decrement, so the unsigned index runs from 8 to 0 and stops.
    for (size_t i = steps.size(); i-- > 0;) {
        SCOPED_TRACE("deleting " + steps[i].list.toStdString());
        Register(steps[i].list, steps[i].letter, {});
        // Goes to the last row, the document entered last. The two loan deposits share a register,
        // and the repayment of principal has to go before the interest.
        PressKey(Qt::Key_End, Qt::ControlModifier);
        PressButton(Qt::Key_D);
        EXPECT_EQ(Seen(), before[i].first);
        ASSERT_EQ(Difference(Book(), before[i].second), "") << answers.said.join('\n').toStdString();
    }
}

TEST_P(DocumentRoad, ABillOffersThePoliciesOfItsAgency)
{
    const int other = Db().Int("select min(AgencyInternalNo) from Agency where AgencyName = 'Others'");
    // Two policies that differ in their number and agency only. Each needs a row in
    // InsuranceTransaction under the same key.
    for (const auto& [key, owner] : {std::pair(901, agency), {902, other}}) {
        Put(Db(), "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Type", "POL"}, {"Date", QDate(2025, 3, 15)}});
        Put(Db(), "PolicyProposal",
            {{"PolicyPropInternalNo", key},
             {"PolicyNo", QString::number(key)},
             {"AgencyInternalNo", owner},
             {"HolderInternalNo", client},
             {"PlanInternalNo", 814}});
    }
    Register("Commission Receipt", {}, {});
    InNextWindow([this] {
        Type({{"AgencyInternalNo", "sunil"}, {"Month", "dec"}, {"Year", "2026"}, {"BillNo", "1"}});
        // Nine tries at most, so a field that never gets the focus ends in a failure below and not
        // in an endless loop.
        for (int i = 0; i < 9 && Focused() != "PolicyPropInternalNo"; ++i) PressKey(Qt::Key_Tab);
        TypeText("90");
        const auto* list = Box("PolicyPropInternalNo")->findChild<QListView*>();
        ASSERT_TRUE(list);
        // Both 901 and 902 begin with the typed "90", but only 901 belongs to the agency of the
        // bill.
        EXPECT_EQ(list->model()->rowCount(), 1);
        // Takes the "90" away again, so that the full number is entered into an empty box.
        for (int i = 0; i < 2; ++i) PressKey(Qt::Key_Backspace);
        // Only what is said about 902 is to be compared.
        answers.said.clear();
        EnterText("902");
        EXPECT_EQ(answers.said, QStringList("This policy belongs to another agency"));
        // One Escape need not be enough to close the bill. The QPointer turns null when the window
        // is destroyed, so the loop ends whether it is hidden or deleted.
        for (const QPointer<QWidget> bill = TopWindow(); bill && bill->isVisible();) PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
}

TEST_P(DocumentRoad, ARiderGoesFromItsDialogIntoProposalAndPolicy)
{
    // Tabs to the button with the dots and opens the dialog with the last Space; the Space inside
    // the dialog toggles the rider. If the dialog is still there after OK, it is closed, so that
    // the next keys reach the proposal.
    const auto inRiderDialog = [](const std::function<void()>& work) {
        for (int i = 0; i < 40 && QApplication::focusWidget()->property("text") != "..."; ++i) PressKey(Qt::Key_Tab);
        InNextWindow([&] {
            PressKey(Qt::Key_Space);    // The first rider is ticked or unticked.
            work();
            KeepPicture(*TopWindow(), "proposal-riders");
            PressButton(Qt::Key_O);
            if (TopWindow()->windowTitle().contains("Rider")) PressKey(Qt::Key_Escape);
        });
        PressKey(Qt::Key_Space, {}, 150);
    };
    for (const int age : {40, 41})    // 2.50 for a thousand, less 2 % for paying yearly.
        Put(Db(), "RiderPremium",
            {{"RiderPremiumInternalNo", 1'000'000 + age},
             {"PlanInternalNo", 814},
             {"RiderInternalNo", 11},
             {"Age", age},
             {"Term", 20},
             {"PremiumPayingTerm", 20},
             {"Rate", 2.5}});
    plans::ForgetTariff();
    // The rider costs 100 times 2.50 for its sum of 1,00,000, that is 250.00, less 2 % gives
    // 245.00. The same text is expected of the proposal and of the policy.
    const QString riders = "select RiderInternalNo, Term, PremiumPayingTerm, SumAssured, Premium from ", rider = "11 20 20 1,00,000.00 245.00";
    Register("Proposal", Qt::Key_M, {});
    InNextWindow([&] {
        Type({{"RelationWithHolder", "self"},
              {"ProposerInternalNo", "mohan"},
              {"FatherName", "anil desai"},
              {"PlanInternalNo", "814"},
              {"Term", "20"},
              {"SumAssured", "200000"}});
        inRiderDialog([] { Type({{"SumAssured", "100000"}}); });
        EXPECT_EQ(Box("OptionDetail")->text(), "NTR( 100000)");
        Type({{"DepositDate", "26/12/26"}});
        KeepPicture(*TopWindow(), "proposal-premium");
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    ASSERT_EQ(Stored(riders + "ProposalRider"), rider) << answers.said.join('\n').toStdString();
    // The 9,600.00 of the plan and the 245.00 of the rider.
    EXPECT_EQ(Stored("select Premium, AmountDeposited from Proposal"), "9,845.00 9,845.00");

    Register("Policy Confirmation", Qt::Key_M, {});
    Add({{"PolicyNo", "958999001"}, {"FirstProposal", "1"}});
    EXPECT_EQ(Stored(riders + "PolicyProposalRider"), rider);
    // The confirmation has to go first, since a confirmed proposal refuses to be saved.
    PressButton(Qt::Key_D);

    Register("Proposal", Qt::Key_M, {});
    InNextWindow([&] {
        // There is nothing to type: the toggle alone takes the rider away.
        inRiderDialog([] {});
        PressButton(Qt::Key_A);
        if (QApplication::activeModalWidget()) PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_M);
    EXPECT_EQ(Stored(riders + "ProposalRider"), "");
    EXPECT_EQ(Stored("select Premium, AmountDeposited from Proposal"), "9,600.00 9,845.00") << "what was deposited stays";
}

TEST_P(DocumentRoad, TheBulkUpdateLeavesOutWhatItsFiltersHide)
{
    // Two policies alike but for their number, so only the filter can make a difference between
    // them.
    for (const char* number : {"958999001", "958999002"}) {
        EntityModule policy(Db(), Policy());
        Enter(policy, number, {2020, 1, 10});
        policy.Set().Current()["ECS"] = true;
        policy.Set().Current()["LastUnPaidPremium"] = QDate(2026, 1, 10);
        policy.FormSave();
    }
    InNextWindow([] {
        for (const char* box : {"AllPolicies", "EnableFilter"}) TopWindow()->findChild<QAbstractButton*>(box)->click();
        if (QLineEdit* filter = Box("filterPolicyNo")) {
            filter->setFocus();
            EnterText("002");
        }
        KeepPicture(*TopWindow(), "bulk-update-filter");
        PressButton(Qt::Key_S);
        PressKey(Qt::Key_Escape);
    });
    ChooseEntry(Qt::Key_T, {"Auto Premium Deposit..."});
    // In order of their numbers: the first, which the filter hides, keeps its date, and the second
    // moves on by one year.
    EXPECT_EQ(Stored("select LastUnPaidPremium from PolicyProposal order by PolicyNo"), "10/01/2026 10/01/2027")
        << answers.said.join('\n').toStdString();
}
