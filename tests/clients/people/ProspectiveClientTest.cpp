/*
 * Checks the record of a prospect, which is spread over several row sets: the prospect's own row,
 * the person in the set Member and an address. Most tests type into the person's row, look at how
 * age, birth date and assumed birth date affect each other, and then save through the module. The
 * clock is fixed because an age typed in is turned into a date counted back from today. Other
 * tests cover the list, namesakes among the clients and what a deletion takes along.
 */
#include "clients/Masters.h"
#include "core/People.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

class ProspectRecord : public DatabaseTest {
protected:
    // Opens a new record, so a test can type at once. The module is already built when this body
    // runs.
    ProspectRecord() { module.FormRefresh(); }
    Row member() { return module.Set("Member").Current(); }
    // Tries a real save. An empty result means that the record has been stored, not merely that it
    // could be.
    QString Refusal()
    {
        return RefusalOf([this] { module.FormSave(); });
    }

    const ClockAt today{QDate(2026, 12, 26)};
    EntityModule module{*db, ProspectiveClient()};
    Answers answers;
};
BOTH_ENGINES(ProspectRecord);

TEST_P(ProspectRecord, IsAMemberWithFewDetails)
{
    member()["Name"] = "Vijay More";
    EXPECT_EQ(Refusal(), "Either Birth Date or Age is compulsory");
    // Refused at the assignment. 1980 stands for a year typed into the field for the age.
    for (const int age : {-3, 1980}) EXPECT_THROW(member()["Age"] = age, DatabaseError);
    member()["BirthDate"] = QDate(2026, 12, 27);
    EXPECT_EQ(Refusal(), "Invalid Birth Date");
    // The age replaces the impossible date typed before, so the next save gets past the dates and
    // complains of the sex.
    member()["Age"] = 30;
    EXPECT_EQ(Refusal(), "Sex cannot be blank");
    member()["Sex"] = "M";
    module.Set().Current()["Cellular"] = "5767";
    EXPECT_EQ(Refusal(), "");
    EXPECT_EQ(db->Int("select count(*) from ProspectiveClient p join Member on MemberInternalNo = ProspectiveClientInternalNo "
                      "join Address a on a.AddressInternalNo = p.AddressInternalNo where Name = 'Vijay More'"),
              1);
    // A prospect takes his key from the numbers of the members. The next free one therefore
    // follows his directly.
    EXPECT_EQ(db->GetNextId("Member"), module.Key().toInt() + 1) << "keys of prospects and clients never collide";
}

TEST_P(ProspectRecord, KnownByTheAgeAloneHasNoBirthday)
{
    // The assumed date is today less the years of age: 0 gives 26 December 2026 and 30 gives 26
    // December 1996.
    for (const auto& [age, born] : {std::pair(0, QDate(2026, 12, 26)), {30, QDate(1996, 12, 26)}}) {
        member()["Age"] = age;
        EXPECT_EQ(member().Date("AssumedBirthDate"), born);
    }
    member()["Name"] = "Vijay More";
    member()["Sex"] = "M";
    module.FormSave();
    const int key = module.Key().toInt();
    EXPECT_EQ(GetBirthDateForAges(key), QDate(1996, 12, 26));
    EXPECT_EQ(db->Int("select count(*) from Member where Name = 'Vijay More' and BirthDate is null and ActualBirthDate is null"), 1)
        << "he would be congratulated on a day that nobody knows";

    // Takes over from the fixture's clock. From 26 December 1996 to 2 January 2029 are 32 full
    // years, because the birthday of 2029 is still to come.
    const ClockAt later{QDate(2029, 1, 2)};
    module.FormShowRecord(key);
    EXPECT_EQ(member().Int("Age"), 32);
    // The age shown differs from the one typed, but it grew with the calendar and must not count
    // as a change by the user.
    EXPECT_FALSE(module.Changed());
    member()["BirthDate"] = QDate(1995, 6, 1);
    module.FormSave();
    EXPECT_EQ(member().Int("Age"), 33);
    // Once a birth date is known it takes precedence over the assumed one.
    EXPECT_EQ(GetBirthDateForAges(key), QDate(1995, 6, 1));
}

TEST_P(ProspectRecord, AgeAndBirthDateFollowEachOther)
{
    member()["Age"] = 30;
    member()["BirthDate"] = QDate(1996, 12, 27);
    // His thirtieth birthday is tomorrow, so the date corrects the age from 30 to 29.
    EXPECT_EQ(member().Int("Age"), 29);
    EXPECT_EQ(member().Date("ActualBirthDate"), QDate(1996, 12, 27));
    // An age that agrees with the date must not replace an exact birthday with an assumed one.
    member()["Age"] = 29;
    EXPECT_EQ(member().Date("BirthDate"), QDate(1996, 12, 27)) << "it fits already";
    member()["Age"] = 31;
    EXPECT_FALSE(member().Has("BirthDate")) << "it can't be right";
    member()["BirthDate"] = QDate(1996, 12, 27);
    member()["BirthDate"] = QVariant();
    // Taking the date away brings back the last age typed, 31, and not the 30 that the date gave
    // or the 29 typed earlier.
    EXPECT_EQ(member().Int("Age"), 31) << "as before the date was typed";
    EXPECT_TRUE(member().Value("ActualBirthDate").isNull());
    // A new record starts with no age at all. Were it 0, the save below would pass for a child
    // born today.
    module.FormRefresh();
    member()["Name"] = "Vijay More";
    member()["Sex"] = "M";
    EXPECT_EQ(Refusal(), "Either Birth Date or Age is compulsory") << "he isn't a new-born child";
}

TEST_P(ProspectRecord, TheListShowsTheAgeOfTheDialog)
{
    member()["Name"] = "Vijay More";
    member()["Sex"] = "M";
    // One is 30 today and the other turns 30 tomorrow. The query and the dialog reckon the age
    // separately and must agree on both sides of the birthday.
    for (const QDate birth : {QDate(1996, 12, 26), QDate(1996, 12, 27)}) {
        member()["BirthDate"] = birth;
        module.FormSave();
        RecordSet list(*db, ProspectiveClient().list.sql);
        // The day is handed to the query, so the list counts from the fixed clock and not from
        // that of the database.
        list.Open({{"today", Today()}, {"sprmName", "%"}});
        ASSERT_EQ(list.Count(), 1);
        EXPECT_EQ(list.At(0).Int("Age"), member().Int("Age"));
    }
}

// The column may be empty in older books.
TEST_P(ProspectRecord, IsListedWithoutAnAddressAndCanBeGivenOne)
{
    Put(*db, "Member",
        {{"MemberInternalNo", 900}, {"Name", "Anu Patil"}, {"PrintName", "Anu Patil"}, {"Sex", "F"}, {"BirthDate", QDate(1990, 1, 1)}});
    // Leaves out the address. The list has to show the prospect all the same, so it may not depend
    // on finding one.
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 900}});
    RecordSet list(*db, ProspectiveClient().list.sql);
    list.Open({{"today", Today()}, {"sprmName", "%"}});
    ASSERT_EQ(list.Count(), 1);
    module.FormShowRecord(list.At(0).Value("ProspectiveClientInternalNo"));
    module.Set("Address").Current()["City"] = "Nashik";
    module.FormSave();
    list.Open({{"today", Today()}, {"sprmName", "%"}});
    // The city can appear only if the save has stored a new address and entered its key in the
    // prospect's row.
    EXPECT_EQ(list.At(0).Text("City"), "Nashik");
}

TEST_P(ProspectRecord, MayBeAClientsNamesake)
{
    Put(*db, "Member", {{"MemberInternalNo", 900}, {"Name", "Anu Patil"}});
    Put(*db, "Client", {{"MemberInternalNo", 900}});
    answers.yes = false;
    EXPECT_EQ(RefusalOf([this] { member()["Name"] = "anu patil"; }), "stopped");
    // The print name follows the name, so a declined name must leave both empty.
    EXPECT_FALSE(member().Has("Name") || member().Has("PrintName"));
    answers.yes = true;
    member()["Name"] = "Anu Patil";
    member()["Age"] = 30;
    member()["Sex"] = "F";
    module.FormSave();
    EXPECT_EQ(answers.said,
              QStringList({"anu patil", "Anu Patil"})
                  .replaceInStrings(QRegularExpression("$"), " is a family member already. Do you want to enter another one of this name?"));
    answers.said.clear();
    module.FormShowRecord(module.Key());
    member()["Name"] = "Anu Pawar";
    // The stored record itself bears this name, so going back to it after a trial of another must
    // not ask about a namesake.
    member()["Name"] = "Anu Patil";
    EXPECT_EQ(answers.said, QStringList()) << "it is her own name";
}

TEST_P(ProspectRecord, ItsPresentationsGoOnlyAfterAQuestion)
{
    enum Role { Holder, Beside, Joint };    // Who is insured beside another also proposes for him.
    // Each pass enters the prospect anew and uses the same keys for the presentations. That works
    // because the deletion at the end of the pass has cleared them.
    for (const Role role : {Holder, Beside, Joint}) {
        module.FormRefresh();
        member()["Name"] = "Vijay More";
        member()["Age"] = 30;
        member()["Sex"] = "M";
        module.FormSave();
        // In the passes Beside and Joint the presentations are held by member 1, so the prospect
        // must be found through the other columns.
        const int key = module.Key().toInt(), holder = role == Holder ? key : 1;
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "QUT"}});
        Put(*db, "Quotation",
            {{"QuotationInternalNo", 900},
             {"HolderInternalNo", holder},
             {"ProposerInternalNo", holder},
             {"JointHolderInternalNo", role == Joint ? QVariant(key) : QVariant()}});
        Put(*db, "QuotationDetail", {{"QuotationInternalNo", 900}, {"QuotationDetailInternalNo", 1}, {"PlanInternalNo", role == Joint ? 89 : 904}});
        if (role == Beside)
            Put(*db, "QuotationDetailHolder",
                {{"QuotationInternalNo", 900}, {"QuotationDetailInternalNo", 1}, {"HolderInternalNo", key}, {"Relationship", "S"}});
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 901}, {"Type", "BCP"}});
        Put(*db, "BestCombination", {{"BestCombinationInternalNo", 901}});
        // He proposes here in all three passes, even where someone else is the holder, and the
        // combination has to go with him.
        Put(*db, "BestCombinationPlan",
            {{"BestCombinationInternalNo", 901}, {"BestCombinationPlanInternalNo", 1}, {"HolderInternalNo", holder}, {"ProposerInternalNo", key}});
        if (role != Beside)
            Put(*db, "PlannerPolicy",
                {{"PlannerInternalNo", 900},
                 {"PlannerPolicyInternalNo", 1},
                 {"HolderInternalNo", holder},
                 {"JointHolderInternalNo", role == Joint ? QVariant(key) : QVariant()},
                 {"PlanInternalNo", 89}});
        Put(*db, "Appointment", {{"AppointmentInternalNo", 1}, {"MemberInternalNo", key}});
        Put(*db, "PlannerMember", {{"PlannerInternalNo", 900}, {"PlannerMemberInternalNo", 1}, {"MemberInternalNo", key}});
        answers.yes = false;
        answers.said.clear();
        EXPECT_THROW(module.FormDelete(), Abort);
        EXPECT_EQ(answers.said, QStringList("Appointment, Presentation, Life Planner, Quorvane,\ndetails for this Prospective Client exists.\n"
                                            "Continuing deletion will delete all the related records also.\nDo you want to Continue deletion ?\n"
                                            "Vijay More"));
        // After the declined question the record is still open, so the deletion can be tried again
        // at once.
        EXPECT_EQ(module.Key().toInt(), key);
        answers.yes = true;
        module.FormDelete();
        // Checks the tables as a whole: the presentations go even where he was not the holder but
        // the joint or additional life.
        for (const char* table : {"Member", "Quotation", "BestCombination", "PlannerPolicy"})
            EXPECT_EQ(db->Int(QString("select count(*) from ") + table), 0) << table;
    }
}

// Older books keep the record that a client had as a prospect. Nothing else goes with it, so there is nothing to warn of.
TEST_P(ProspectRecord, OfAClientIsDeletedAlone)
{
    Put(*db, "Member", {{"MemberInternalNo", 900}, {"Name", "Anu Patil"}});
    Put(*db, "Client", {{"MemberInternalNo", 900}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 900}});
    Put(*db, "Appointment", {{"AppointmentInternalNo", 1}, {"MemberInternalNo", 900}});
    module.FormShowRecord(900);
    module.FormDelete();
    EXPECT_EQ(answers.said, QStringList());
    EXPECT_EQ(db->Int("select count(*) from ProspectiveClient"), 0);
    // The join counts the appointment only if the member is there too, so a single 1 shows that
    // both have survived.
    EXPECT_EQ(db->Int("select count(*) from Appointment join Member using (MemberInternalNo)"), 1);
}
