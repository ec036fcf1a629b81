/*
 * Drives the member record through EntityModule the way a dialog would: a test writes columns into
 * the rows in memory, checks which other columns and row sets follow, then saves and reads the
 * database or loads the record again. The fixture supplies a family, a fixed today and an Answers
 * object that replies to questions and keeps them in said. One module serves a whole test, so a
 * record stays loaded after FormSave until FormRefresh or FormShowRecord replaces it. Refusals
 * surface either at the assignment of a column or at the save, and the tests keep these two apart.
 */
#include "clients/Masters.h"
#include "ledger/Ledger.h"
#include "platform/entity/Declined.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

class MemberRecord : public DatabaseTest {
protected:
    // The module member is built before this body runs, so the family is put into the database
    // after the module exists but before a test fills a record.
    MemberRecord()
    {
        ledger::Attach(*db);
        Put(*db, "Family", {{"FamilyInternalNo", 5}, {"Name", "Ramesh Patil"}, {"AddressInternalNo", 1}});
    }
    // What a save needs, but for the one column left out.
    void Fill(const QString& without = {})
    {
        // Starts a new record, which is why a test may call Fill again after a refused save
        // without carrying over what was typed before.
        module.FormRefresh();
        for (const auto& [column, value] : Values{{"Name", "Anu Patil"}, {"FamilyInternalNo", 5}, {"BirthDate", QDate(1980, 3, 15)}, {"Sex", "F"}})
            if (column != without) member()[column] = value;
        // Comes after the loop because a birth date that turns a child into an adult empties
        // Married, and a save with Married empty is refused.
        client()["Married"] = false;
    }
    // Gives the relationships in the order of the rows, so comparing with a list checks the order
    // of the history as well as its content.
    QStringList Relatives()
    {
        QStringList names;
        for (const Row& row : module.Set("FamilyHistory").Rows()) names << row.Text("Relationship");
        return names;
    }
    // Asks for the current row on each use, since FormRefresh, FormShowRecord or the choice of a
    // prospect may have put another record into the module.
    Row member() { return module.Set().Current(); }
    Row client() { return module.Set("Client").Current(); }

    // Declared ahead of the module, and so set before it is built. The ages in the tests count
    // from this day: who is born on 26 December 2008 is exactly 18.
    const ClockAt today{QDate(2026, 12, 26)};
    EntityModule module{*db, Member()};
    Answers answers;
};
BOTH_ENGINES(MemberRecord);

TEST_P(MemberRecord, IsStoredWithAllThatMakesAClient)
{
    Fill();
    EXPECT_EQ(member().Text("PrintName"), "Anu Patil");
    member()["Salutation"] = "Smt.";
    // The print name is built from salutation and name, and follows when either changes.
    EXPECT_EQ(member().Text("PrintName"), "Smt. Anu Patil");
    EXPECT_EQ(member().Date("ActualBirthDate"), QDate(1980, 3, 15));
    module.Set("Office").Current()["Cellular"] = "5822014567";
    module.FormSave();

    const int key = module.Key().toInt();
    // The inner joins give a row only if both an office and a permanent address were stored,
    // though nothing but the office number was typed. CommunicateAt is expected to be R without
    // being set here.
    EXPECT_EQ(db->Value("select o.Cellular from Client join Address o on o.AddressInternalNo = OfficeAddressInternalNo "
                        "join Address p on p.AddressInternalNo = PermanentAddressInternalNo where MemberInternalNo = :key and CommunicateAt = 'R'",
                        {{"key", key}}),
              "5822014567");
    // Father and Mother, the two rows that an unmarried member without brothers, sisters or
    // children starts with.
    EXPECT_EQ(db->Int("select count(*) from FamilyHistory where MemberInternalNo = :key", {{"key", key}}), 2);

    // A second module has to read everything from the database, so it can't pass on values that
    // merely stayed in the memory of the first.
    EntityModule again(*db, Member());
    again.FormShowRecord(key);
    EXPECT_FALSE(again.Changed());
    EXPECT_EQ(again.Set("Office").Current().Text("Cellular"), "5822014567");
    // Removes one of the two stored rows behind the module's back. Loading the record must fill
    // the gap and still count two.
    db->Run("delete from FamilyHistory where Relationship = 'Mother'");
    again.FormShowRecord(key);
    EXPECT_EQ(again.Set("FamilyHistory").Count(), 2) << "a mother who is missing comes back";
    Put(*db, "Appointment", {{"AppointmentInternalNo", 1}, {"MemberInternalNo", key}});
    answers.said.clear();
    again.FormDelete();
    EXPECT_EQ(answers.said.size(), 1) << "his appointments go with him";
    // Neither count can be negative, so a sum of 0 means that both tables are empty.
    EXPECT_EQ(db->Int("select count(*) from Client") + db->Int("select count(*) from FamilyHistory"), 0);
}

TEST_P(MemberRecord, TwoDesksMixNoAddresses)
{
    Fill();
    module.FormSave();
    EntityModule other(*db, Member());
    // Must load before the first module saves, otherwise the second desk would hold the new state
    // and have nothing to be refused for.
    other.FormShowRecord(module.Key());
    module.Set("Permanent").Current()["City"] = "Pune";
    // The desks change different columns of one address. Writing just the changed columns would
    // join the city of one with the zip of the other, so the later save is refused as a whole.
    other.Set("Permanent").Current()["Zip"] = "422007";
    module.FormSave();
    EXPECT_EQ(RefusalOf([&] { other.FormSave(); }), "Another user has changed or deleted this record. Please open it again.");
}

TEST_P(MemberRecord, IsListedWithTheAddressOfItsLetters)
{
    Put(*db, "Address", {{"AddressInternalNo", 900}, {"City", "Nashik"}});
    // No city is typed for the member before the first save, so Nashik can only come from this
    // address of the family.
    db->Run("update Family set AddressInternalNo = 900");
    Fill();
    client()["CommunicateAt"] = "O";
    // Opens the list anew at each call and therefore shows what has been saved, not what the
    // module holds.
    const auto listed = [&] {
        RecordSet list(*db, module.entity.list.sql);
        list.Open({{"sprmName", "A%"}});
        return list.At(0).Text("City");
    };
    module.FormSave();
    EXPECT_EQ(listed(), "Nashik") << "His office has no address yet.";
    module.FormShowRecord(module.Key());
    module.Set("Office").Current()["City"] = "Pune";
    module.FormSave();
    EXPECT_EQ(listed(), "Pune");
}

TEST_P(MemberRecord, SaysWhatIsMissing)
{
    // Pairs the column left out with the message expected. Without Name the complaint is about the
    // print name, which is derived from it, but the field pointed to is still Name: "Print Name
    // cannot be blank @Name".
    const std::vector<std::pair<QString, QString>> cases{{"Name", "Print Name cannot be blank"},
                                                         {"FamilyInternalNo", "Family is compulsory"},
                                                         {"Sex", "Gender cannot be blank"},
                                                         {"BirthDate", "Birth Date must have a value"}};
    const auto refusal = [&] { return RefusalWithField([&] { module.FormSave(); }); };
    for (const auto& [column, message] : cases) {
        Fill(column);
        EXPECT_EQ(refusal(), message + " @" + column);
    }
    Fill();
    // One day after the fixed today, the earliest date that lies in the future.
    member()["BirthDate"] = QDate(2026, 12, 27);
    EXPECT_EQ(refusal(), "Invalid Birth Date @BirthDate");
    Fill();
    // An empty Married is not the same as false: the question has not been answered, and the save
    // insists on an answer.
    client()["Married"] = QVariant();
    EXPECT_EQ(refusal(), "Married must have a value @Married");
    Fill();
    module.Set("ClientBankDetail").Add()["AccountNo"] = "301";
    EXPECT_EQ(refusal(), "Bank Name must be entered @BankName");
    // Seven saves were refused above, and none may leave a member behind.
    EXPECT_EQ(db->Int("select count(*) from Member"), 0);
}

TEST_P(MemberRecord, HistoryFollowsTheFamily)
{
    Fill();
    const QStringList parents{"Father", "Mother"};
    EXPECT_EQ(Relatives(), parents);
    client()["Married"] = true;
    client()["WeddingAnniversary"] = QDate(2005, 5, 4);
    EXPECT_EQ(Relatives(), parents + QStringList("Husband"));
    // The spouse's row is named after the sex of the member, so changing the sex turns Husband
    // into Wife instead of adding a second row.
    member()["Sex"] = "M";
    EXPECT_EQ(Relatives(), parents + QStringList("Wife"));
    client()["Married"] = false;
    EXPECT_EQ(Relatives(), parents);
    // Taking back the marriage also empties the anniversary, or a wedding date would stay with an
    // unmarried person.
    EXPECT_FALSE(client().Has("WeddingAnniversary"));

    client()["Brother"] = 3;
    EXPECT_EQ(Relatives(), parents + QStringList({"Brother 1", "Brother 2", "Brother 3"}));
    // A lower count drops the rows with the highest numbers: from three brothers, Brother 1 stays.
    client()["Brother"] = 1;
    EXPECT_EQ(Relatives(), parents + QStringList("Brother 1"));
    client()["Children"] = 12;
    // There are 2 parents, 1 brother and 12 children, 15 rows in all. Skipping 10 passes over the
    // first seven children and leaves five. Numbers take two places, hence the blank in "Child 8"
    // but not in "Child10".
    EXPECT_EQ(Relatives().mid(10), (QStringList{"Child 8", "Child 9", "Child10", "Child11", "Child12"}));
    client()["Children"] = 0;
    module.Set("FamilyHistory").Add()["Relationship"] = "Brother-in-law";
    // Brother 1 and the row added by hand already make two, so the count of 2 adds no row.
    client()["Brother"] = 2;
    EXPECT_EQ(Relatives(), parents + QStringList({"Brother 1", "Brother-in-law"})) << "he counts as a brother";
    module.FormSave();
    EXPECT_EQ(db->Int("select count(*) from FamilyHistory"), 4);
}

TEST_P(MemberRecord, NobodyLosesWeddingOrIncomeUnaskedByAWrongYearOfBirth)
{
    for (const bool isMarried : {true, false}) {
        // The pass before ended with refusals, and saving and loading here should not depend on
        // that.
        answers.yes = true;
        Fill();
        client()["Married"] = isMarried;
        if (isMarried) client()["WeddingAnniversary"] = QDate(2004, 5, 1);
        // Each pass gives the member the one thing that a child can't have: a wedding when
        // married, an income of 500000 when not.
        if (!isMarried) member()["AnnualIncome"] = Money(5'00'000);
        module.FormSave();
        module.FormShowRecord(module.Key());
        answers.said.clear();
        answers.yes = false;
        // Born in 2018 he would be 8. Declining the question stops the assignment itself, so the
        // wedding and the husband's row must be untouched afterwards.
        EXPECT_EQ(RefusalOf([&] { member()["BirthDate"] = QDate(2018, 3, 15); }), "stopped");
        EXPECT_EQ(answers.said.size(), 1);
        EXPECT_EQ(client().Has("WeddingAnniversary"), isMarried);
        EXPECT_EQ(Relatives().contains("Husband"), isMarried);
    }
}

TEST_P(MemberRecord, AnAdultMustSayWhetherMarried)
{
    Fill();
    // Makes a 16 year old of the member, whose Married stays at false.
    member()["BirthDate"] = QDate(2010, 1, 1);
    EXPECT_EQ(client().Value("Married"), QVariant(false));
    member()["AnnualIncome"] = 5000;
    member()["BirthDate"] = QDate(2008, 12, 26);    // 18 today
    // On coming of age the false that was right for a child is no longer taken as an answer. It
    // becomes empty, and the user has to decide before saving.
    EXPECT_TRUE(client().Value("Married").isNull());
    client()["Married"] = true;
    module.FormSave();
    // The income was typed while the birth date still made a child of the member. It has to
    // survive the correction that followed.
    EXPECT_EQ(member().Amount("AnnualIncome"), Money(5000));

    // Correcting the date of a stored adult leaves the marriage alone.
    member()["BirthDate"] = QDate(1980, 3, 16);
    EXPECT_TRUE(client().Bit("Married"));
    EXPECT_EQ(Relatives().last(), "Husband");
    member()["BirthDate"] = QDate(2010, 1, 1);
    EXPECT_FALSE(client().Bit("Married"));
    module.FormSave();
    EXPECT_EQ(member().Amount("AnnualIncome"), Money()) << "a child earns nothing";
}

TEST_P(MemberRecord, AMistypedBirthDateLosesNoMarriage)
{
    Fill();
    client()["Married"] = true;
    client()["WeddingAnniversary"] = QDate(2005, 5, 4);
    module.FormSave();
    // Emptying the date says nothing about the age, so the marriage must not be dropped.
    member()["BirthDate"] = QVariant();
    EXPECT_TRUE(client().Bit("Married"));
    // The wrong year and its correction follow each other without a save between them. What the
    // child's date takes away has to be back once the adult's date is entered.
    member()["BirthDate"] = QDate(2018, 3, 15);
    member()["BirthDate"] = QDate(1981, 3, 15);
    module.FormSave();
    EXPECT_TRUE(client().Bit("Married"));
    EXPECT_EQ(client().Date("WeddingAnniversary"), QDate(2005, 5, 4));
    // After loading, the marriage is that of a stored record, and a date that makes a child of the
    // member can be declined.
    module.FormShowRecord(QVariant(module.Key()));
    answers.yes = false;
    EXPECT_THROW(member()["BirthDate"] = QDate(2018, 3, 15), Declined);
}

// Neither of who is entered anew nor of a prospect who becomes a client.
TEST_P(MemberRecord, ABirthDatePutRightLeavesWhatWasEnteredAfterIt)
{
    Put(*db, "Member", {{"MemberInternalNo", 77}, {"Name", "Asha Patil"}, {"PrintName", "Asha Patil"}, {"Sex", "F"}, {"FamilyInternalNo", 5}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 77}, {"AddressInternalNo", 1}});
    // Each pair holds the key of the prospect to open, where 0 stands for a new record, and the
    // year typed by mistake. Nothing is saved in the loop, so member 77 is still a prospect in its
    // pass.
    for (const auto& [prospect, slip] : {std::pair(0, 1980), {77, 1980}, {0, 2031}}) {    // 2031 is what "31" means
        prospect ? module.FormShowRecord(prospect) : module.FormRefresh();
        member()["Sex"] = "F";
        member()["BirthDate"] = QDate(slip, 3, 15);
        client()["Married"] = true;
        client()["WeddingAnniversary"] = QDate(2005, 5, 4);
        client()["Children"] = 1;
        // The row exists only once Married is true. Its age shows whether the row itself was kept
        // or brought back: one made afresh would have lost the 48.
        module.Set("FamilyHistory").Find({{"Relationship", "Husband"}})["Age"] = 48;
        member()["BirthDate"] = QDate(1981, 3, 15);
        EXPECT_TRUE(client().Bit("Married")) << prospect;
        EXPECT_EQ(client().Date("WeddingAnniversary"), QDate(2005, 5, 4)) << prospect;
        EXPECT_EQ(client().Int("Children"), 1) << prospect;
        EXPECT_EQ(module.Set("FamilyHistory").Find({{"Relationship", "Husband"}}).Int("Age"), 48) << prospect;
    }
}

// As an import brings him. The agent corrects what he knows, and needs to invent no birth date for that.
TEST_P(MemberRecord, OfWhomOnlyTheAgeIsKnownIsSavedWithoutABirthDate)
{
    Fill();
    client()["Married"] = true;
    member()["AnnualIncome"] = Money(5'00'000);
    module.FormSave();
    const QVariant key = module.Key();
    // Leaves the record with an assumed date alone. No condition is needed, as this test has
    // stored a single member.
    db->Run("update Member set AssumedBirthDate = BirthDate, BirthDate = null, ActualBirthDate = null");
    module.FormShowRecord(key);
    member()["Remark"] = "Moved";
    module.FormSave();
    // A new member is refused without a birth date, this stored one is not. The unchanged income
    // shows that the empty date didn't make a child of him.
    EXPECT_EQ(
        db->Int("select count(*) from Member where Remark = 'Moved' and BirthDate is null and ActualBirthDate is null and AnnualIncome = 500000"), 1);
    module.FormShowRecord(key);
    // The assumed date had already made him an adult, so entering the real one is no coming of age
    // and must not empty Married.
    member()["BirthDate"] = QDate(1980, 5, 1);
    module.FormSave();
    EXPECT_TRUE(client().Bit("Married")) << "an adult was one before";
}

TEST_P(MemberRecord, NumbersOfTheHistoryMayBeEmptyButNotAbsurd)
{
    Fill();
    client()["Sister"] = 2;
    // Refused at the assignment, before any rows are made for such a count. The two sisters
    // entered before must remain, which with the parents makes four rows.
    for (const int count : {-1, 100, 422001}) EXPECT_THROW(client()["Sister"] = count, DatabaseError);
    EXPECT_EQ(Relatives().size(), 4);
    // An empty count means no sisters: their rows go and the parents stay.
    client()["Sister"] = QVariant();
    module.Set("FamilyHistory").At(0)["DeathAge"] = QVariant();
    module.FormSave();
    EXPECT_EQ(Relatives().size(), 2);
}

TEST_P(MemberRecord, ANewBankAccountIsNotLeftWithoutAQuestion)
{
    Fill();
    module.FormSave();
    Put(*db, "Member", {{"MemberInternalNo", 77}});
    // Touches a row set below the member and no column of the member itself, yet it has to count
    // as a change when another record is opened.
    module.Set("ClientBankDetail").Add()["BankName"] = "Bank of Satana";
    answers.yes = false;
    EXPECT_FALSE(module.ShowOther(77, "Name"));
    EXPECT_EQ(answers.said, QStringList("Changes were made. Do you really want to open the other record"));
}

TEST_P(MemberRecord, OneBankAccountIsTheUsualOne)
{
    Fill();
    RecordSet& banks = module.Set("ClientBankDetail");
    // Both rows are kept, because the module changes IsDefault in the one while the test writes to
    // the other.
    const Row first = banks.Add();
    first["BankName"] = "Bank of Satana";
    const Row second = banks.Add();
    EXPECT_TRUE(first.Bit("IsDefault")) << "nothing was typed yet";
    // Typing a bank name is what makes the newer account the usual one. The empty row added above
    // had not taken the mark away.
    second["BankName"] = "Nashik Urban";
    EXPECT_FALSE(first.Bit("IsDefault"));
    first["IsDefault"] = true;
    EXPECT_FALSE(second.Bit("IsDefault"));
    module.FormSave();
    EXPECT_EQ(db->Int("select count(*) from ClientBankDetail where IsDefault = 1"), 1);
    // Removes the account that carries the mark, so the remaining one has to receive it.
    banks.Remove(banks.Find({{"BankName", "Bank of Satana"}}));
    EXPECT_TRUE(banks.At(0).Bit("IsDefault")) << "the only one left";
}

TEST_P(MemberRecord, HisRealBirthdayStaysWhenTheOfficialOneIsPutRight)
{
    for (const QDate real : {QDate(1980, 3, 15), QDate(1980, 1, 1)}) {
        Fill();
        member()["ActualBirthDate"] = real;
        module.FormSave();
        module.FormShowRecord(module.Key());
        member()["BirthDate"] = QDate(1981, 3, 15);
        // The real birthday follows the official one only while the two are equal. 15 March 1980
        // moves along to 1981, while 1 January 1980 was entered as a different day and stays.
        EXPECT_EQ(member().Date("ActualBirthDate"), real == QDate(1980, 3, 15) ? QDate(1981, 3, 15) : real);
    }
    EXPECT_EQ(RefusalOf([&] { member()["AnnualIncome"] = -500; }), "Annual Income can't be less than 0");
    EXPECT_EQ(RefusalOf([&] { client()["Weight"] = -60; }), "Weight can't be less than 0");
}

TEST_P(MemberRecord, AProspectBecomesAClient)
{
    Put(*db, "Address", {{"AddressInternalNo", 70}, {"Add1", "12 Station Road"}, {"City", "Satana"}, {"Phone1", "24001"}});
    Put(*db, "Member",
        {{"MemberInternalNo", 77}, {"Name", "Vijay More"}, {"PrintName", "Vijay More"}, {"Sex", "M"}, {"BirthDate", QDate(1990, 1, 2)}});
    Put(*db, "ProspectiveClient",
        {{"ProspectiveClientInternalNo", 77},
         {"AddressInternalNo", 70},
         {"WeddingAnniversary", QDate(2015, 2, 3)},
         {"Cellular", "5767"},
         {"Email", "vijay@more.in"}});

    module.FormRefresh();
    answers.yes = false;
    // The prospect is found although the case differs. Declining leaves a new record with the name
    // as typed.
    member()["Name"] = "vijay more";
    EXPECT_EQ(answers.said, QStringList("vijay more is not a client. Do You want to convert to client ?"));
    EXPECT_EQ(member().Text("Name"), "vijay more") << "this is another person of that name";
    EXPECT_TRUE(module.IsNew());
    module.FormRefresh();

    answers.yes = true;
    member()["Name"] = "Vijay More";
    EXPECT_EQ(module.Key().toInt(), 77);
    EXPECT_EQ(client().Date("WeddingAnniversary"), QDate(2015, 2, 3));
    // The prospect had an anniversary but no answer about marriage. The anniversary is enough to
    // give him a wife in the history.
    EXPECT_EQ(Relatives(), (QStringList{"Father", "Mother", "Wife"}));
    EXPECT_EQ(module.Set("Office").Current().Text("Cellular") + ' ' + module.Set("Office").Current().Text("Email"), "5767 vijay@more.in");
    // The prospect was stored without a family, which a client must have.
    member()["FamilyInternalNo"] = 5;
    module.FormSave();
    EXPECT_EQ(db->Int("select count(*) from Client join Address on AddressInternalNo = OfficeAddressInternalNo where MemberInternalNo = 77"), 1);
    EXPECT_EQ(db->Int("select count(*) from ProspectiveClient"), 0);
    // He keeps his member row and its key 77. A copy would make two.
    EXPECT_EQ(db->Int("select count(*) from Member"), 1);
    EXPECT_EQ(db->Value("select Add1 || ', ' || City || ', ' || Phone1 from Client join Address on AddressInternalNo = PermanentAddressInternalNo"),
              "12 Station Road, Satana, 24001");
}

TEST_P(MemberRecord, OfTwoProspectsTheOneWhoIsMeantBecomesAClient)
{
    for (const auto& [key, born] : {std::pair(77, QDate(1990, 1, 2)), {78, QDate(1961, 5, 4)}}) {
        Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", "Vijay More"}, {"PrintName", "Vijay More"}, {"Sex", "M"}, {"BirthDate", born}});
        Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", key}});
    }
    module.FormRefresh();
    // Built after the fixture's answers and asked in their place until the test ends. It agrees
    // only to the prospect born on 4 May 1961, so the module must go on to the second one when the
    // first is declined.
    struct : Answers {
        bool Yes(const QString& question) override { return question.startsWith("Vijay More (04/05/1961) is not a client."); }
    } user;
    member()["Name"] = "Vijay More";
    EXPECT_EQ(module.Key().toInt(), 78);
}
