/*
 * Takes one policy through entry, payment, a returned cheque and deletion in the real main window.
 * The fixture prepares a database, closes it and points the settings at it, so that the window
 * opens it by itself on Start. After a step the test compares what the lists show with what the
 * tables hold. The steps depend on each other: the return needs the deposit, and several clicks
 * rely on the page that the previous call left in sight.
 */
#include "clients/PolicyBook.h"
#include "platform/forms/Grid.h"
#include "platform/forms/Keys.h"
#include "platform/forms/Look.h"
#include "platform/forms/TfrmBase.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "shell/PageStack.h"
#include "shell/TfrmMain.h"
#include <QLineEdit>
#include <QPushButton>

// What an agent does with a policy, from the first entry to its end, by keys and clicks in the main window.
class PolicyRoad : public PolicyBook {
protected:
    PolicyRoad()
    {
        ApplyLook(*qApp);
        WriteRegValue("LastVersionUsed", "2.133");
        WriteRegValue("Due", 0);
        const DatabasePlace place = db.Place();
        // The window opens the same data itself, so the fixture gives up its own connection first.
        db.Close();
        // No server name means a database in a file, which is copied to the data folder; otherwise
        // an office file names the server and the database.
        if (place.server.isEmpty()) {
            WriteRegValue("ConnectionFile1", "");
            // QFile::copy does not overwrite, so a file left by an earlier test would stay in use
            // if it were not removed first.
            QFile::remove(DataFolder() + "/Trivenska.db");
            QFile::copy(place.file, DataFolder() + "/Trivenska.db");
        } else {
            const QString file = DataFolder() + "/office.ini";
            ReplaceFile(file, ("[General]\nServerName=" + place.server + "\nDatabaseName=" + place.name + '\n').toUtf8());
            WriteRegValue("ConnectionFile1", file);
        }
        window.Start();
        window.showNormal();
        window.resize(1440, 900);
        Activate();
    }
    // The setting outlives the window, and a later test would otherwise be led to this office
    // file.
    ~PolicyRoad() override { WriteRegValue("ConnectionFile1", ""); }

    void Activate()    // as a window manager does once a dialog has closed
    {
        window.activateWindow();
        QApplication::processEvents();
    }
    // Looked up at each call, because the active page changes during the test.
    TfrmBase* Page() { return window.findChild<PageStack*>()->Active(); }
    // What the list on the page in sight shows in some columns, row by row.
    QString Shown(const QStringList& columns)
    {
        const Lines& lines = Page()->findChild<Grid*>()->Shown();
        QStringList texts;
        // The texts follow the order of the columns asked for, not that of the grid, and a column
        // the grid lacks adds nothing. An empty cell still adds an empty text: a deposit without a
        // bounce date reads "4711 Cheque 3 ", with a blank at the end.
        for (const int row : lines.Rows())
            for (const QString& column : columns)
                for (size_t c = 0; c < lines.Columns().size(); ++c)
                    if (lines.Columns()[c].column == column) texts << lines.Text(row, int(c));
        return texts.join(' ');
    }
    QString Home(const QStringList& columns = {"PolicyNo", "FUP"})
    {
        TSignalClient().Send(Signal::Home);
        return Shown(columns);
    }
    QString Register(const QString& name, const QStringList& columns)
    {
        // A dialog may just have closed, and the menu keys need the main window to be active.
        Activate();
        ChooseEntry(Qt::Key_G, {name});
        KeepPicture(window, "road-" + name);
        return Shown(columns);
    }
    QString Policies()
    {
        // Called to change the page; with no columns asked for, its text is empty and is dropped.
        Register("Policy", {});
        PressKey(Qt::Key_R, Qt::ControlModifier);
        return Shown({"PolicyNo", "FUP", "PolicyStatus"});
    }
    QString Deposits() { return Register("Premium Deposit", {"ReceiptNo", "ChequeNo", "NoOfInstallment", "BounceDate"}); }
    void Click(const QString& button)
    {
        // Hidden buttons are found too, so the text alone is not enough to pick the one the user
        // can click.
        for (QPushButton* b : Page()->findChildren<QPushButton*>())
            if (b->text() == button && b->isVisible()) return QTest::mouseClick(b, Qt::LeftButton);
        FAIL() << "There is no button " << button.toStdString();
    }
    // Reads through Db(), the connection of the running program, as the fixture's own is closed.
    static QString Stored(const QString& sql) { return Db().Value(sql).toString(); }

    // Constructed before the constructor's body writes the settings, which is why opening the data
    // waits for Start.
    TfrmMain window;
};
BOTH_ENGINES(PolicyRoad);

TEST_P(PolicyRoad, FromTheFirstEntryToTheEnd)
{
    // Begun ten years ago, and unpaid for the third year.
    EXPECT_EQ(Policies(), "");
    InNextWindow([&] {
        // An empty text keeps what the field proposes. The last one, 26/12/24, comes back below as
        // the FUP.
        for (const char* text : {"958999001", "26/12/16", "ramesh", "", "", "814", "20", "200000", "", "y", "26/12/24"}) EnterText(text);
        KeepPicture(*TopWindow(), "policy");
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    answers.said.clear();
    EXPECT_EQ(Policies(), "958999001 26/12/2024 Reduced Paidup");
    EXPECT_EQ(Home(), "958999001 26/12/2024");
    const QString dues = "select count(*) from PremiumDue where PremiumAmount > AdjustAmount";
    // Twelve fits twenty yearly premiums from 2016 on, less the eight from 2016 to 2023.
    EXPECT_EQ(Stored(dues), "12");

    // Three premiums with one cheque, from the home page.
    InNextWindow([&] {
        EXPECT_EQ(Focused(), "NoOfInstallment");
        // The proposed 3 covers the premiums of 26/12/2024, 2025 and 2026.
        EXPECT_EQ(TopWindow()->findChild<QLineEdit*>("NoOfInstallment")->text(), "3");
        // Five fields keep their proposals; "ch" is enough to choose Cheque, and 4711 is its
        // number.
        for (const char* text : {"", "", "", "", "", "ch", "4711"}) EnterText(text);
        KeepPicture(*TopWindow(), "deposit");
        PressButton(Qt::Key_A);
    });
    Click("Premium Deposit");
    QTest::qWait(200);
    EXPECT_EQ(answers.said, QStringList("Next FUP : 26/12/2027"));
    // Read without going Home again: the page in sight has already dropped the policy, which owes
    // nothing now.
    EXPECT_EQ(Shown({"PolicyNo"}), "");
    // Three yearly premiums move the FUP from 2024 to 2027, and the open dues fall from 12 to 9.
    EXPECT_EQ(Policies(), "958999001 26/12/2027 Inforce");
    EXPECT_EQ(Deposits(), "4711 Cheque 3 ");
    EXPECT_EQ(Stored(dues), "9");

    // The cheque comes back.
    InNextWindow([&] {
        EXPECT_EQ(Focused(), "BounceDate");
        EnterText("26/12/26");
        KeepPicture(*TopWindow(), "cheque-return");
        PressButton(Qt::Key_A);
    });
    // This button is on the deposit page, which the call of Deposits above has left in sight.
    Click("Chq Return");
    QTest::qWait(200);
    EXPECT_EQ(answers.said.last(), "Next FUP : 26/12/2024");
    // The deposit stays in the list with its bounce date, while the FUP, the status and the twelve
    // open dues return to what they were before it.
    EXPECT_EQ(Deposits(), "4711 Cheque 3 26/12/2026");
    EXPECT_EQ(Policies(), "958999001 26/12/2024 Reduced Paidup");
    EXPECT_EQ(Home(), "958999001 26/12/2024");
    EXPECT_EQ(Stored(dues), "12");

    // The policy goes with all that belongs to it.
    answers.said.clear();
    // Brings the policy page back, so that Alt+D deletes the policy and not a deposit.
    Policies();
    PressButton(Qt::Key_D);
    EXPECT_EQ(answers.said, QStringList({"Do you Really want to delete selected record(s) ",
                                         "Premium Deposit, Details exists for Policy No : 958999001\nContinuing deletion will delete all the "
                                         "related records also.\nDo you want to Continue deletion ?"}));
    // The list is evaluated from left to right, and Shown must come first: it reads the policy
    // page before Home and Deposits leave it.
    for (const QString& shown : {Shown({"PolicyNo"}), Home(), Deposits()}) EXPECT_EQ(shown, "");
    // Looks into the tables as well, since rows left behind might not appear in any of the lists.
    for (const char* table : {"PolicyProposal", "PremiumDue", "PremiumDeposit", "InsuranceTransaction"})
        EXPECT_EQ(Stored(QString("select count(*) from ") + table), "0") << table;
}
