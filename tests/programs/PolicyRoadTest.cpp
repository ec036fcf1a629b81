#include "clients/policies/PolicyBook.h"
#include "platform/forms/TfrmBase.h"
#include "platform/forms/editors/Values.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "programs/MainScreens.h"
#include "shell/PageStack.h"
#include "shell/TfrmMain.h"
#include "support/Keys.h"
#include <QLineEdit>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>

// What an agent does with a policy, from the first entry to its end, by keys and clicks in the main window.
class PolicyRoad : public PolicyBook {
protected:
    PolicyRoad()
    {
        ApplyLook(*qApp);
        WriteRegValue("LastVersionUsed", "2.133");
        WriteRegValue("Due", 0);
        db->Run("update IdGenerator set Id = 100 where Id < 100");    // past the keys of the book's own rows
        const DatabasePlace place = db.Place();
        db.Close();
        if (place.server.isEmpty()) {
            WriteRegValue("ConnectionFile1", "");
            QFile::remove(DataFolder() + "/Trivenska.db");
            QFile::copy(place.file, DataFolder() + "/Trivenska.db");
        } else {
            const QString file = DataFolder() + "/office.ini";
            ReplaceFile(file, ("[General]\nServerName=" + place.server + "\nDatabaseName=" + place.name + '\n').toUtf8());
            WriteRegValue("ConnectionFile1", file);
        }
        window.Start();
        EXPECT_EQ(Db().Place().server, place.server) << "the program works on the engine under test";
        window.showNormal();
        window.resize(1440, 900);
        Activate();
    }
    ~PolicyRoad() override { WriteRegValue("ConnectionFile1", ""); }

    void Activate()    // as a window manager does once a dialog has closed
    {
        window.activateWindow();
        QApplication::processEvents();
    }
    TfrmBase* Page() { return window.findChild<PageStack*>()->Active(); }
    // What the list on the page in sight shows in some columns, row by row.
    QString Shown(const QStringList& columns)
    {
        const Lines& lines = Page()->findChild<Grid*>()->Shown();
        QStringList texts;
        for (const int row : lines.Rows())
            for (const QString& column : columns)
                for (size_t c = 0; c < lines.Columns().size(); ++c)
                    if (lines.Columns()[c].column == column) texts << lines.Text(row, int(c));
        return texts.join(' ');
    }
    QString Register(const QString& name, Qt::Key letter, const QStringList& columns)
    {
        Activate();
        name.startsWith("Family") ? ChooseEntry(Qt::Key_G, {"Masters", name}) : ChooseEntry(Qt::Key_G, {name});
        if (letter) PressKey(letter, Qt::ControlModifier);
        KeepPicture(window, "road-" + name);
        return Shown(columns);
    }
    QString Families() { return Register("Family", Qt::Key_D, {"Name"}); }
    QString Members() { return Register("Family Member", Qt::Key_M, {"Name", "BirthDate"}); }
    QString Policies() { return Register("Policy", Qt::Key_M, {"PolicyNo", "Name", "FamilyName", "FUP", "PolicyStatus", "PremiumPaid"}); }
    QString Deposits() { return Register("Premium Deposit", {}, {"ReceiptNo", "ChequeNo", "NoOfInstallment", "NetAmount", "BounceDate"}); }
    QString Home()
    {
        TSignalClient().Send(Signal::Home);
        return Shown({"PolicyNo", "FUP"});
    }
    static QString Stored(const QString& sql)
    {
        RecordSet rows(Db(), sql);
        rows.Open();
        QStringList texts;
        for (int row = 0; row < rows.Count(); ++row)
            for (int column = 0; column < rows.columnCount(); ++column) texts << ShownText({"", ""}, rows.Value(row, column));
        return texts.join(' ');
    }
    static QString StoredDues()
    {
        return Stored("select DueDate, PremiumAmount, AdjustAmount, PremiumDepositInternalNo from PremiumDue order by DueDate");
    }

    // What the home page, both registers and the database say.
    struct State {
        QString home, policies, deposits, storedPolicies, storedDeposits;
        int openDues;
    };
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

    void Click(const QString& button)
    {
        for (QPushButton* b : Page()->findChildren<QPushButton*>())
            if (b->text() == button && b->isVisible()) return QTest::mouseClick(b, Qt::LeftButton);
        FAIL() << "There is no button " << button.toStdString();
    }
    static QLineEdit* Box(const QString& column) { return TopWindow()->findChild<QLineEdit*>(column); }
    // Goes on with Tab to each field and types there.
    static void Type(const std::vector<std::pair<QString, QString>>& texts)
    {
        for (const auto& [column, text] : texts) {
            for (int i = 0; i < 30 && Focused() != column; ++i) PressKey(Qt::Key_Tab);
            ASSERT_EQ(Focused(), column);
            EnterText(text);
        }
    }
    // In the register in sight.
    static void Add(const std::vector<std::pair<QString, QString>>& texts)
    {
        InNextWindow([&] {
            Type(texts);
            PressButton(Qt::Key_A);
            PressKey(Qt::Key_Escape);
        });
        PressButton(Qt::Key_A);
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
    const State unpaid{"958999001 26/12/2024", "958999001 Mohan Desai Desai 26/12/2024 Reduced Paidup 8", "", "958999001 26/12/2024 R", "", 12};
    // The late fee is 10,000 x (3.30123 - 3), its tax 18 %; premiums carry none since September 2025.
    const State paid{
        "", "958999001 Mohan Desai Desai 26/12/2027 Inforce 11", "4711 Cheque 3 33,554.00 ", "958999001 26/12/2027 I", "3 30,000.00 3,012.00 542.00 ",
        9};
    TfrmMain window{AddMainScreens};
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
    EXPECT_EQ(Stored("select m.Name from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo "
                     "join Family f on f.FamilyInternalNo = m.FamilyInternalNo where f.Name = 'Desai'"),
              "Mohan Desai");
    Expect("a family and its member", nothing);

    AddPolicy();
    Expect("the policy", unpaid);
    const QString dues = StoredDues();

    Home();
    InNextWindow([&] {
        EXPECT_EQ(Focused(), "NoOfInstallment");
        EXPECT_EQ(Box("NoOfInstallment")->text(), "3");
        EXPECT_FALSE(Box("BounceDate")->isVisible());
        Type({{"ChequeNo", "ch"}, {"ReceiptNo", "4711"}});
        KeepPicture(*TopWindow(), "deposit");
        PressButton(Qt::Key_A);
    });
    Click("Premium Deposit");
    EXPECT_EQ(answers.said, QStringList("Next FUP : 26/12/2027"));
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
    State bounced = unpaid;
    bounced.deposits = paid.deposits + "26/12/2026";
    bounced.storedDeposits = paid.storedDeposits + "26/12/2026";
    Expect("the cheque has come back", bounced);
    EXPECT_EQ(StoredDues(), dues);

    Policies();
    PressButton(Qt::Key_D);
    EXPECT_EQ(answers.said, QStringList({"Do you Really want to delete selected record(s) ",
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
        EXPECT_EQ(Box("Date")->selectedText(), "26/12/2026") << "the day of the next receipt is typed over it";
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    Expect("paid in the register", paid);
    PressButton(Qt::Key_D);
    EXPECT_EQ(answers.said, QStringList("Do you Really want to delete this record"));
    Expect("the deposit is deleted", unpaid);
    EXPECT_EQ(StoredDues(), dues);

    // The policy's Go menu begins a deposit while premiums are due; after that it shows the last one.
    const auto go = [](const std::function<void()>& work) {
        InNextWindow(work);
        QTimer::singleShot(250, [] {
            QWidget* menu = QApplication::activePopupWidget();
            ASSERT_TRUE(menu);
            const QList<QAction*> entries = menu->actions();
            menu->close();
            (*std::ranges::find(entries, QVariant("PremiumDeposit"), &QAction::data))->trigger();
        });
        PressKey(Qt::Key_G, Qt::AltModifier, 400);
    };
    Policies();
    InNextWindow([&] {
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
