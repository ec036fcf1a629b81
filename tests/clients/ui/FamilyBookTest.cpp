/*
 * Drives the registers and dialogs for families, members, prospects, agencies and company codes by
 * simulated typing, then checks the fields, the messages and the stored rows. A test puts the
 * records it needs into the database, opens a register and works in the dialogs that come up from
 * it. The steps for a dialog are handed over before the key press that opens it, so they stand
 * above that press in the text but run during it. Replies to questions and the messages shown go
 * through one shared object, whose state carries over from step to step within a test.
 */
#include "clients/Masters.h"
#include "clients/Related.h"
#include "clients/people/Person.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/register/Register.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "support/Cells.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include "support/TestDatabase.h"
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

// An agent enters a family and its members with the keyboard.
class FamilyBook : public DatabaseTest {
protected:
    // Open looks entities up by name in screens and dereferences the result without a check, so an
    // entity that a test opens has to be in this list. Dialogs reach other entities too: an
    // unknown family typed for a member leads to the Family dialog.
    FamilyBook()
    {
        ApplyLook(*qApp);
        ledger::Attach(*db);
        for (auto entity : {Family, Member, ProspectiveClient, CompanyPACode, Agency, Branch, Company}) screens.Add(entity());
    }
    // The caller owns the page and has to keep it while its keys are being pressed. The register
    // takes the focus so that keys sent straight afterwards reach it. It starts with the names
    // under A; Ctrl with a letter goes to that letter, which is why some tests press Ctrl+S or
    // Ctrl+M before they look at the rows.
    std::unique_ptr<Register> Open(const QString& entity)
    {
        auto page = std::make_unique<Register>(*db, *screens.Find(entity), screens);
        page->resize(1280, 600);
        ShowOnTop(*page);
        page->setFocus();
        return page;
    }
    // Reads the lines the grid shows, in their order, and not the table. A stored name under
    // another letter is therefore absent, and an empty grid gives an empty list.
    static QStringList Names(const Register& page)
    {
        const Lines& lines = page.findChild<Grid*>()->Shown();
        QStringList names;
        for (int line = 0; line < lines.Count(); ++line) names << lines.RowAt(line).Text("Name");
        return names;
    }
    // Looks in the window that is on top at the moment of the call, so within nested steps it
    // reads the inner dialog. The field must exist there, because the pointer is used unchecked.
    static QString Shown(const QString& column) { return TopWindow()->findChild<QLineEdit*>(column)->text(); }
    // Types into one field after the other; an empty text leaves it as it is.
    static void Enter(const QStringList& texts)
    {
        // An empty text still counts as a step past its field, so the list needs an entry for each
        // field up to the last one to be filled.
        for (const QString& text : texts) EnterText(text);
    }

    const ClockAt today{QDate(2026, 12, 26)};
    ScreenWindows screens;
    // The messages pile up in said, in order, and yes stays as last set. A test that compares the
    // whole list after earlier messages has to clear it first. Tests that never set yes rely on it
    // starting as true: ByKeysAlone gets its family created that way.
    Answers answers;
};
BOTH_ENGINES(FamilyBook);

TEST_P(FamilyBook, WhoeverTypesAMobileNumberThatIsNoneIsAsked)
{
    auto families = Open("Family");
    InNextWindow([&] {
        auto* box = TopWindow()->findChild<QLineEdit*>("Cellular");
        Enter({"wadi", "", "", ""});
        box->setFocus();
        // Typed without Enter, so the key for the button meets a field that is still being edited.
        // The answer No has to stop the saving and leave both cursor and text in the box.
        QTest::keyClicks(box, "98220");
        answers.yes = false;
        PressButton(Qt::Key_A);
        EXPECT_TRUE(box->hasFocus());
        EXPECT_EQ(box->text(), "98220") << "He can go on with it.";
        answers.yes = true;
        for (const char* text : {"98220", "98220 12345", "wife 9822012345"}) {
            box->setFocus();
            // With the old text selected, the next one replaces it instead of being added to it.
            box->selectAll();
            EnterText(text);
            EXPECT_EQ(box->text(), text) << "it is his book";
        }
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    EXPECT_EQ(answers.said.value(0), "98220 is no mobile number, so no SMS will reach it. Do you want to keep it?");
    // Both questions concern 98220, once answered No and once Yes. "98220 12345" has ten digits in
    // spite of its space and "wife 9822012345" has ten after a word, so neither is questioned.
    EXPECT_EQ(answers.said.filter("no SMS").size(), 2);
    EXPECT_EQ(db->Int("select count(*) from Family where Name = 'Wadi'"), 0) << "Nothing was saved before he had answered.";
}

TEST_P(FamilyBook, ByKeysAlone)
{
    // The member's family is created on the way.
    auto members = Open("Member");
    InNextWindow([&] {
        KeepPicture(*TopWindow(), "Member-new");
        // Has to be set up before the family name is typed below. The unknown "patil wadi" raises
        // the question, Yes opens the Family dialog and these steps run in it. Only then does the
        // outer Enter return, so the message and the cursor in Salutation are checked after the
        // family has been saved.
        InNextWindow([&] {
            // The name typed for the member is carried over with capitals, and into both fields.
            // The first, empty text below keeps it.
            EXPECT_EQ(Shown("Name") + '/' + Shown("PrintName"), "Patil Wadi/Patil Wadi");
            EXPECT_EQ(Focused(), "Name");
            Enter({"", "Shri", "", "", "12 station road", "", "", "satana", "423301"});
            KeepPicture(*TopWindow(), "Family-new");
            PressButton(Qt::Key_A);
        });
        Enter({"anu ramesh patil", "patil wadi"});
        EXPECT_EQ(answers.said, QStringList("The Family Recored of patil wadi does not exist. Do You want to create ?"));
        EXPECT_EQ(Focused(), "Salutation");
        Enter({"Smt.", "", "15.3.80", "", "f", "y", "4.5.2005"});
        EXPECT_EQ(Focused(), "Relation");
        KeepPicture(*TopWindow(), "Member");
        // Ctrl+PageDown turns to the dialog's next page, and the typing goes on there.
        PressKey(Qt::Key_PageDown, Qt::ControlModifier);
        Enter({"2"});
        EXPECT_EQ(Shown("Brother"), "2") << "what is typed replaces what stood there";
        KeepPicture(*TopWindow(), "Member-history");
        PressKey(Qt::Key_PageDown, Qt::ControlModifier);
        KeepPicture(*TopWindow(), "Member-address");
        PressKey(Qt::Key_PageDown, Qt::ControlModifier);
        Enter({"bank of satana", "", "301", "s"});
        KeepPicture(*TopWindow(), "Member-bank");
        // Saving empties the dialog but leaves it open, so Escape is needed before the press that
        // opened it can return.
        PressButton(Qt::Key_A);
        EXPECT_EQ(Shown("Name"), "") << "ready for the next one";
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    EXPECT_EQ(Names(*members), QStringList("Anu Ramesh Patil"));
    // One comparison covers three columns: "Bank Of Satana", "301" and "S", the last typed as a
    // small s. The condition also requires the account to have become the default one.
    EXPECT_EQ(db->Value("select BankName || AccountNo || AccountType from ClientBankDetail where IsDefault = 1"), "Bank Of Satana301S");
    KeepPicture(*members, "Member-register");

    // A name that only begins like another is a new family; the whole name opens the stored one.
    auto families = Open("Family");
    InNextWindow([&] {
        EnterText("patil");
        EXPECT_EQ(Shown("Name") + '/' + Shown("City"), "Patil/");
        PressButton(Qt::Key_A);
        EnterText("patil wadi");
        EXPECT_EQ(Shown("City"), "Satana");
        PressButton(Qt::Key_A);

        // From here on the same name is answered with No, so it starts a second family instead of
        // opening the stored one.
        answers.yes = false;
        EnterText("patil wadi");
        EXPECT_TRUE(answers.said.last().startsWith("Patil Wadi (Satana) is entered already.")) << qPrintable(answers.said.last());
        EXPECT_EQ(Shown("City"), "") << "there are two families of this name";
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    // The two are the family made from the member's dialog and the namesake made after No. "Patil"
    // is a different name, and the record opened with Yes was saved as itself, so neither adds to
    // the count.
    EXPECT_EQ(db->Int("select count(*) from Family where Name = 'Patil Wadi'"), 2);
}

TEST_P(FamilyBook, WhoeverTypesTheNameOfAClientIsAskedWhomHeMeans)
{
    Put(*db, "Address", {{"AddressInternalNo", 1}});
    Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 1}});
    // One Vijay makes the single match, two Sunitas the ambiguous one. "Sunita Patil Rao" only
    // begins like them and is a different name.
    for (const auto& [key, name, born] :
         {std::tuple{11, "Vijay Patil", 1980}, {12, "Sunita Patil", 1985}, {13, "Sunita Patil", 1991}, {14, "Sunita Patil Rao", 1992}}) {
        Put(*db, "Member",
            {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"BirthDate", QDate(born, 1, 2)}, {"FamilyInternalNo", 1}});
        Put(*db, "Client", {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", 1}, {"PermanentAddressInternalNo", 1}});
    }
    const QString another = "If you answer No, another one of this name is entered.";
    auto members = Open("Member");
    InNextWindow([&] {
        answers.yes = false;
        EnterText("vijay patil");
        EXPECT_EQ(answers.said, QStringList("Vijay Patil (02/01/1980 Patil) is entered already. Do you want to open this record? " + another));
        // The name stays and the birth date is empty: after No the dialog holds a new record, with
        // nothing taken from the stored Vijay.
        EXPECT_EQ(Shown("Name") + '/' + Shown("BirthDate"), "Vijay Patil/") << "a namesake";

        answers.yes = true;
        answers.said.clear();
        // A line edit that gets the focus by Tab selects its text, so the next name replaces the
        // one standing there.
        TopWindow()->findChild<QLineEdit*>("Name")->setFocus(Qt::TabFocusReason);
        EnterText("sunita patil");
        EXPECT_EQ(answers.said,
                  QStringList("Sunita Patil is entered already, more than once. Do you want to choose a record from the list? " + another));
        // Lets pending events run so that the list is open before the arrow keys are sent. The
        // keys then end on the second Sunita, key 13, born in 1991.
        LetPass(10);
        for (const int key : {Qt::Key_Down, Qt::Key_Down, Qt::Key_Return}) PressKey(key);
        EXPECT_EQ(Shown("Name") + '/' + Shown("BirthDate"), "Sunita Patil/02/01/1991") << "a record chosen from the list opens";
        // Choosing from the list must not raise the question a second time for the record just
        // chosen.
        EXPECT_EQ(answers.said.size(), 1);

        TopWindow()->findChild<QLineEdit*>("Name")->setFocus(Qt::TabFocusReason);
        EnterText("vijay patil");
        EXPECT_EQ(Shown("BirthDate"), "02/01/1980");
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
}

// Many agents work for another insurer as well, under a licence of its own.
TEST_P(FamilyBook, AnAgentsSecondAgencyDoesNotTakeThePlaceOfTheFirst)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Sunil Kulkarni"}, {"AgencyCode", "0123A"}, {"DOCode", "D1"}, {"LicenceNo", "1"}});
    auto agencies = Open("Agency");
    InNextWindow([&] {
        // With No, the code and licence typed next belong to a new agency. With Yes they would be
        // typed into the record that was opened.
        answers.yes = false;
        Enter({"sunil kulkarni", "STAR-9", "77", "D2", "1.4.2020"});
        PressButton(Qt::Key_A);
        EXPECT_EQ(answers.said, QStringList("Sunil Kulkarni (0123A) is entered already. Do you want to open this record? "
                                            "If you answer No, another one of this name is entered."));
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    // Sorting by key shows both halves of the rule: the first row still has its old code, and the
    // new one follows it.
    EXPECT_EQ(RowsOf(*db, "select AgencyCode from Agency where AgencyName = 'Sunil Kulkarni' order by AgencyInternalNo"),
              (QStringList{"0123A", "STAR-9"}));
}

// Of neither the birth date is known.
TEST_P(FamilyBook, NamesakesAreToldApartByTheirFamiliesWhereverOneIsChosen)
{
    // Key 11 goes to the Pereira family and 12 to the Almeida family. The two members agree in
    // name and print name, so only the family differs.
    for (const auto& [key, name] : {std::pair{1, "Pereira"}, {2, "Almeida"}}) {
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", name}});
        Put(*db, "Member", {{"MemberInternalNo", 10 + key}, {"Name", "Agnes Almeida"}, {"PrintName", "Agnes"}, {"FamilyInternalNo", key}});
    }
    // A list that opens over the message would hide it.
    struct : Answers {
        // Records the message first, then lets events run for 20 ms so that a list about to open
        // has time to appear, and fails if a visible window of the tooltip type is found. The
        // object declared here hides the fixture's member of the same name, so the checks below
        // read its messages.
        void Say(const QString& message, Kind kind) override
        {
            Answers::Say(message, kind);
            LetPass(20);
            EXPECT_TRUE(std::ranges::none_of(QApplication::topLevelWidgets(),
                                             [](const QWidget* any) { return any->isVisible() && any->windowType() == Qt::ToolTip; }));
        }
    } answers;
    int chosen = 0;
    // A dialog made up for this test: saving only copies the picked key into chosen. The second
    // field gives the mouse somewhere to click, so that the first can be left without Enter.
    const Entity choice{
        .name = "Choice",
        .caption = "Choice",
        .save = [&](Row typed) { chosen = typed.Int("client"); },
        .pages = {{"", {{"Client :", "client", nobody, entity::Pick{"Member", "", peopleInUse}}, {"Remark :", "remark", entity::Start{QString()}}}}}};
    // Four rounds: the name is confirmed by Enter or left by a click, and the first or the second
    // namesake is taken.
    for (const bool byMouse : {false, true})
        for (const int nth : {1, 2}) {
            InNextWindow([&] {
                TypeText("agnes almeida");
                if (byMouse) {
                    auto* remark = TopWindow()->findChild<QLineEdit*>("remark");
                    QTest::mouseClick(remark, Qt::LeftButton);
                    // The message comes some time after the click, so the test waits for it before
                    // comparing. The list is cleared afterwards because the next mouse round again
                    // expects exactly one message.
                    EXPECT_TRUE(QTest::qWaitFor([&] { return !answers.said.isEmpty(); }));
                    LetPass(50);    // The cursor goes back, and the list opens.
                    EXPECT_EQ(answers.said, QStringList("Agnes Almeida is entered more than once. Please choose from the list"));
                    answers.said.clear();
                }
                PressKey(Qt::Key_Return);    // This only leaves the two of them in the list.
                if (nth == 2) PressKey(Qt::Key_Down);
                for (int i = 0; i < 3; ++i) PressKey(Qt::Key_Return);    // To the next field, the button and out.
            });
            screens.Fill(choice);
            // Expects 11 or 12. The expected key alternates from round to round, so a value left
            // over from the round before cannot pass, although chosen is never reset.
            EXPECT_EQ(chosen, 10 + nth);
        }
}

TEST_P(FamilyBook, AnotherCodeOfACompanyLeavesTheFirstAlone)
{
    Put(*db, "CompanyPACode", {{"CompanyPACodeInternalNo", 3}, {"CompanyName", "Ambad Tools"}, {"PACode", "4523"}});
    auto codes = Open("CompanyPACode");
    InNextWindow([&] {
        Enter({"Ambad Tools", "9999"});
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    // The query accepts either code, so 2 means that 4523 is still there and 9999 was added. Had
    // the new code replaced the old one, the count would be 1.
    EXPECT_EQ(db->Int("select count(*) from CompanyPACode where CompanyName = 'Ambad Tools' and PACode in ('4523', '9999')"), 2);
}

TEST_P(FamilyBook, AProspectBringsHisAddressIntoHisNewFamily)
{
    Put(*db, "Address", {{"AddressInternalNo", 70}, {"City", "Satana"}});
    // The prospect is a member without a family. The row below belongs to him by the shared key 77
    // and brings address 70.
    Put(*db, "Member", {{"MemberInternalNo", 77}, {"Name", "Anil More"}, {"PrintName", "Anil More"}, {"Sex", "M"}, {"BirthDate", QDate(1990, 1, 2)}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 77}, {"AddressInternalNo", 70}});
    auto members = Open("Member");
    InNextWindow([&] {
        EnterText("anil more");
        InNextWindow([&] {
            // The new family's dialog opens when "More" is typed below, and already shows the city
            // of the prospect's address.
            EXPECT_EQ(Shown("City"), "Satana");
            PressButton(Qt::Key_A);
        });
        EnterText("More");
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    // An assertion that stops the test, because the next line reads the current row and makes
    // sense only if Anil is there.
    ASSERT_EQ(Names(*members), QStringList("Anil More"));
    EXPECT_EQ(members->findChild<Grid*>()->Current().Text("City"), "Satana") << "the address outlives the prospect";
}

TEST_P(FamilyBook, InMarathiChoicesAreStillTypedInEnglishLetters)
{
    // Stands before the register is opened, so that register and dialog are built in Marathi.
    const InLanguage marathi("MAR");
    auto prospects = Open("ProspectiveClient");
    InNextWindow([&] {
        Enter({"anu", "f", "", "", "", "30"});
        EXPECT_EQ(Shown("Sex"), "स्त्री");
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_A);
    // The field shows the Marathi word, but the table gets the plain code, which does not depend
    // on the language.
    EXPECT_EQ(db->Value("select Sex from Member"), "F");
}

TEST_P(FamilyBook, ATransferSaysWhyAMemberWontDo)
{
    Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 1}});
    Put(*db, "Address", {{"AddressInternalNo", 1}});
    int key = 10;
    // Keys 11 to 14. Only Mrs Patil shares Anu's birth date; Om has another one and Vijay has
    // none.
    for (const auto& [name, born] :
         Values{{"Anu Patil", QDate(1980, 3, 15)}, {"Mrs Patil", QDate(1980, 3, 15)}, {"Om", QDate(2001, 1, 1)}, {"Vijay", {}}}) {
        Put(*db, "Member", {{"MemberInternalNo", ++key}, {"Name", name}, {"BirthDate", born}, {"FamilyInternalNo", 1}});
        Put(*db, "Client", {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", 1}, {"PermanentAddressInternalNo", 1}});
    }
    auto members = Open("Member");
    InNextWindow([&] {
        EXPECT_EQ(Shown("from"), "Anu Patil");
        // The empty text keeps Anu, who came from the register's current row. The next four are
        // refused one after the other, each for a reason of its own, and the cursor stays in the
        // field so that the next text replaces the refused one. "mr" is then completed to Mrs
        // Patil.
        Enter({"", "om", "Vijay", "Anu Patil", "Nobody", "mr"});
        EXPECT_EQ(Shown("to"), "Mrs Patil");
        PressKey(Qt::Key_Space);
        PressButton(Qt::Key_S);
        EXPECT_EQ(Shown("from"), "");
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_R);
    // The first four messages follow the order of the refused names. The last is the question
    // before Anu's record is deleted, which gets the default Yes.
    EXPECT_EQ(answers.said, (QStringList{"Select a member with same date of birth as that of from member",
                                         "To Member Birth Date is not entered. Can't transfer", "A member can't be transferred to himself",
                                         "\"Nobody\" is not in the list", "Do you Really want to delete this record\nAnu Patil"}));
    EXPECT_EQ(Names(*members), QStringList()) << "she has gone from under A";
}

TEST_P(FamilyBook, AMemberIsFoundChangedAndMoved)
{
    Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 1}});
    Put(*db, "Family", {{"FamilyInternalNo", 2}, {"Name", "More"}, {"AddressInternalNo", 1}});
    for (int key : {1, 2, 3, 4}) Put(*db, "Address", {{"AddressInternalNo", key}, {"City", "City " + QString::number(key)}});
    int key = 10;
    for (const char* name : {"Sunita", "Suresh", "Vijay"}) {
        Put(*db, "Member",
            {{"MemberInternalNo", ++key},
             {"Name", name},
             {"PrintName", name},
             {"Sex", "M"},
             {"BirthDate", QDate(1980, 3, 15)},
             {"FamilyInternalNo", 1}});
        // Member 11 gets "O" and so shows the office address, City 2. The others get "R" and show
        // the family's address, City 1. City 3, the permanent address, should not appear in the
        // register.
        Put(*db, "Client",
            {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", 2}, {"PermanentAddressInternalNo", 3}, {"CommunicateAt", key == 11 ? "O" : "R"}});
    }
    const auto city = [](const Register& page, int line) { return page.findChild<Grid*>()->Shown().RowAt(line).Text("City"); };
    const auto familyOf = [&](int member) {
        return db->Value("select f.Name from Member m join Family f on f.FamilyInternalNo = m.FamilyInternalNo where MemberInternalNo = :key",
                         {{"key", member}});
    };
    auto members = Open("Member");
    PressKey(Qt::Key_S, Qt::ControlModifier);
    EXPECT_EQ(Names(*members), (QStringList{"Sunita", "Suresh"}));
    EXPECT_EQ(city(*members, 0) + ", " + city(*members, 1), "City 2, City 1") << "letters reach her at the office";

    // Moves to the second row, since the button pressed below opens the record of the current row.
    PressKey(Qt::Key_Down);
    InNextWindow([&] {
        EXPECT_EQ(Shown("Name"), "Suresh");
        EnterText("Suresh Rao");
        PressButton(Qt::Key_A);    // Save
        EXPECT_EQ(Shown("Name"), "");
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_M);
    EXPECT_EQ(Names(*members), (QStringList{"Sunita", "Suresh Rao"}));

    // Nobody is ticked yet.
    PressButton(Qt::Key_C);
    EXPECT_EQ(answers.said, QStringList("Select family member(s) to change family"));
    // Ticks only the rows on show, which are those under S. Vijay, key 13, is not among them and
    // therefore stays with Patil in the check below.
    members->findChild<Grid*>()->TickAll(true);
    InNextWindow([&] {
        KeepPicture(*TopWindow(), "SelectFamily");
        EnterText("more");
        PressKey(Qt::Key_Return);
    });
    PressButton(Qt::Key_C);
    for (int member : {11, 12, 13}) EXPECT_EQ(familyOf(member), member == 13 ? "Patil" : "More");
    // Another row than the ticked one may be the current one.
    members->findChild<Grid*>()->TickAll(false);
    // The tick is kept in the row's "Delete" column; setting it directly leaves the current row
    // where it was.
    members->findChild<Grid*>()->Shown().RowAt(0).Set("Delete", true);
    // Filled while the dialog is open and compared after it has closed, since its labels can be
    // read only while it exists.
    QStringList texts;
    InNextWindow([&] {
        for (const auto* label : TopWindow()->findChildren<QLabel*>()) texts << label->text();
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_C);
    EXPECT_TRUE(texts.contains("Sunita")) << qPrintable(texts.join('\n'));

    // The rest of the family follows, and the empty one goes.
    auto families = Open("Family");
    EXPECT_EQ(Names(*families), QStringList()) << "none begins with A, which hinders no transfer";
    answers.said.clear();
    InNextWindow([&] {
        // Pressed with nothing chosen yet, which gives the first of the three messages expected
        // below.
        PressButton(Qt::Key_S);
        EnterText("Patil");
        EnterText("Patil");    // not into itself
        EnterText("More");
        EXPECT_EQ(Shown("from"), "Patil   City 1") << "which of two families of one name it is";
        KeepPicture(*TopWindow(), "FamilyTransfer");
        PressButton(Qt::Key_S);
        EXPECT_EQ(Shown("from"), "") << "ready for the next one";
        PressKey(Qt::Key_Escape);
    });
    PressButton(Qt::Key_L);
    EXPECT_EQ(answers.said,
              (QStringList{"Cannot transfer. From family is not selected.", "A family can't be transferred into itself", "Successfully transfered"}));
    EXPECT_EQ(familyOf(13), "More");
    // Vijay was the last member of Patil. Once he has moved, that family is removed and only More
    // is left.
    EXPECT_EQ(db->Int("select count(*) from Family"), 1);
    PressKey(Qt::Key_M, Qt::ControlModifier);
    EXPECT_EQ(Names(*families), QStringList("More"));
    KeepPicture(*families, "Family-register");
}

TEST_P(FamilyBook, ARefusedNameIsTypedWhereItStands)
{
    Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 1}});
    Put(*db, "Address", {{"AddressInternalNo", 1}});
    // The names are turned to surname first. "Vijay.Patil" is split at its dot, so it becomes
    // "Patil Vijay" just like the second one, and that clash is what gets refused.
    for (const auto& [key, name] : {std::pair{11, "Anu Patil"}, {12, "Vijay Patil"}, {13, "Vijay.Patil"}}) {
        Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"FamilyInternalNo", 1}});
        Put(*db, "Client", {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", 1}, {"PermanentAddressInternalNo", 1}});
    }
    auto members = Open("Member");
    InNextWindow([&] {
        PressKey(Qt::Key_Space);
        PressButton(Qt::Key_S);
        EXPECT_EQ(answers.said.last(), "New Name : Patil Vijay has become duplicate");
        EXPECT_EQ(Focused(), "NewName");
        // The refusal has put the cursor in the new name itself. End keeps the text, so typing "
        // B." makes it "Patil Vijay B.", and it is still being edited when the button key comes.
        PressKey(Qt::Key_End);
        TypeText(" B.");
        PressButton(Qt::Key_S);
    });
    PressButton(Qt::Key_S);
    EXPECT_EQ(answers.said.last(), "Name changed Successfully");
    PressKey(Qt::Key_P, Qt::ControlModifier);
    EXPECT_EQ(Names(*members), (QStringList{"Patil Anu", "Patil Vijay", "Patil Vijay B."})) << "the register has read the new names";

    // What the Go menu of the member's dialog opens.
    const Row member = members->findChild<Grid*>()->Current();
    EXPECT_EQ(RelatedRecord(screens, "Family", member), 1);
    // This member has no row in ProspectiveClient, so the answer is null and not a key.
    EXPECT_TRUE(RelatedRecord(screens, "ProspectiveClient", member).isNull());
}
