/*
 * Checks the tools that transfer the records of one member to another and that swap surnames, and
 * joins random people of a sample book through the ledger. A tool doesn't save by itself: it opens
 * a form through Screens, Desk keeps that form, and the test fills its rows and saves it. Form and
 * Save therefore need a tool to have been called first. The expected outcome is read from the
 * message of the save, from the questions asked and from the database.
 */
#include "clients/people/MemberTools.h"
#include "fixtures/SampleBook.h"
#include "ledger/Ledger.h"
#include "platform/entity/Screens.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/TestDatabase.h"
#include <random>

namespace {
// Keeps the form that a button opens, for the test to fill.
struct Desk : Screens {
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
    void Fill(const Entity& form, bool, const Begin& begin) override
    {
        // Replaces the form opened before, so rows taken from the former one must not be used any
        // longer.
        module = std::make_unique<EntityModule>(Db(), form);
        module->FormRefresh();
        // Runs after FormRefresh, which starts a new record, so that what the tool enters
        // beforehand is still there when the test looks.
        if (begin) begin(*module);
    }
    std::unique_ptr<EntityModule> module;
};
}

class MemberTools : public DatabaseTest {
protected:
    // The print name is stored without the salutation. An empty date given for born leaves the
    // member without a birth date.
    void Add(int key, const char* name, QDate born = {1980, 3, 15}, const char* salutation = "")
    {
        Put(*db, "Member",
            {{"MemberInternalNo", key},
             {"Name", name},
             {"PrintName", name},
             {"BirthDate", born},
             {"Salutation", salutation},
             {"FamilyInternalNo", 1}});
    }
    Row Form() { return desk.module->Set().Current(); }
    // Turns a refusal into its message and gives an empty string when the save went through. A
    // successful call has therefore changed the database.
    QString Save()
    {
        try {
            desk.module->FormSave();
        } catch (const DatabaseError& error) {
            return error.message;
        }
        return {};
    }
    // Joins name and print name with a slash so that one comparison covers both. For a member who
    // is gone the result is empty.
    QString NameOf(int key)
    {
        return db->Value("select Name || '/' || PrintName from Member where MemberInternalNo = :key", {{"key", key}}).toString();
    }

    Desk desk;
    Answers answers;
};
BOTH_ENGINES(MemberTools);

TEST_P(MemberTools, RecordsGoToAMemberOfTheSameBirthDate)
{
    Add(1, "Anu Patil");
    Add(2, "Anuradha Patil");
    Add(3, "Anu Patel", {1980, 3, 16});
    Add(4, "Vijay More", {});
    for (const auto& [key, family] : {std::pair(5, "Patil"), {6, "Joshi"}}) {
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", family}, {"AddressInternalNo", 1}});
        Add(key, "Anu Patil");
        // Add puts everyone into family 1, so the namesakes are moved to families of their own
        // here.
        db->Run("update Member set FamilyInternalNo = :key where MemberInternalNo = :key", {{"key", key}});
    }
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "POL"}});
    Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", 900}, {"HolderInternalNo", 1}});
    RecordSet members(*db, "select * from Member where MemberInternalNo = 1");
    members.Open();
    TransferMember(members.At(0), desk);
    EXPECT_EQ(Form().Int("from"), 1) << "the one in the register";
    EXPECT_FALSE(desk.module->Changed()) << "whoever only looks may leave without a question";
    QStringList offered;
    for (const auto& [text, key] : *desk.module->Offered(Form(), "to")) offered << text;
    // The member himself, the one born a day later and the one without a date are not offered. The
    // family is added where two names are alike, so the third name stands without it.
    EXPECT_EQ(offered.join("; "), "Anu Patil, Patil; Anu Patil, Joshi; Anuradha Patil");

    EXPECT_EQ(Save(), "To Member Name not  entered. Can't transfer");
    Form()["from"] = 4;
    EXPECT_EQ(Save(), "From Member Birth Date is not entered. Can't transfer");
    Form()["from"] = QVariant();
    EXPECT_EQ(Save(), "From Member Name not  entered. Can't transfer");
    Form()["from"] = 1;
    Form()["to"] = 2;
    Form()["deleteOld"] = true;
    answers.yes = false;
    // Declining ends the save with Abort instead of a message, and the policy must still belong to
    // member 1.
    EXPECT_THROW(desk.module->FormSave(), Abort);
    EXPECT_EQ(answers.said, QStringList("Do you Really want to delete this record\nAnu Patil"));
    EXPECT_EQ(db->Int("select HolderInternalNo from PolicyProposal"), 1);
    {
        struct FindsTwoPeople : Answers {    // Another desk does, while the question stands open.
            // Changes the birth date while the question is open and then agrees. The comparison of
            // the dates must hold after the answer, so a check made only before the question would
            // let this transfer through.
            bool Yes(const QString&) override { return Db().Run("update Member set BirthDate = '1980-03-16' where MemberInternalNo = 2"), true; }
        } user;
        EXPECT_EQ(Save(), "Select a member with same date of birth as that of from member");
        db->Run("update Member set BirthDate = '1980-03-15' where MemberInternalNo = 2");
    }
    // The inner answers ended with their block, so the fixture's are asked again.
    answers.yes = true;
    EXPECT_EQ(Save(), "");
    EXPECT_EQ(db->Int("select HolderInternalNo from PolicyProposal"), 2);
    EXPECT_EQ(NameOf(1), "");
}

TEST_P(MemberTools, SurnamesChangePlaces)
{
    // The flag tells that the surname stands last and moves to the front; otherwise the first part
    // moves to the end. A dot ends a part too: "A.B. Revev" with the surname first gives "B. Revev
    // A". A single word stays as it is.
    const std::tuple<const char*, bool, const char*> cases[]{{"Vivera Zizevo Revev", true, "Revev Vivera Zizevo"},
                                                             {"Revev Vivera Zizevo", false, "Vivera Zizevo Revev"},
                                                             {"A.B. Revev", true, "Revev A.B."},
                                                             {"A.B. Revev", false, "B. Revev A"},
                                                             {"Revev", true, "Revev"}};
    for (const auto& [name, last, swapped] : cases) EXPECT_EQ(SwappedName(name, last), swapped);

    Add(1, "Revev Vivera", {}, "Shri");
    Add(2, "Vivera Revev");
    Add(3, "Anu Patil", {}, "Smt.");
    Add(4, "Sunil Rao");
    for (const int namesake : {5, 6}) Add(namesake, "Kale");    // These four stop nothing: some keep their name, some stay namesakes.
    for (const int namesake : {7, 8}) Add(namesake, "Anil Rane");
    // The number in brackets keeps its place at the end of the name when the words are swapped,
    // and the print name goes without it.
    Add(9, "Agnes Almeida(1)");
    SwapNames({}, desk);
    RecordSet& rows = desk.module->Set("Member");
    const Row taken = rows.Find({{"MemberInternalNo", 2}}), also = rows.Find({{"MemberInternalNo", 1}});
    // Choosing the order proposes the new names and ticks the rows that can take them. Members 1
    // and 2 would each get the name the other has, so member 2 is left unticked and without a
    // proposal.
    Form()["order"] = "L";
    EXPECT_FALSE(taken.Bit("Selected") || taken.Has("NewName")) << "another member has this name";
    taken["Selected"] = true;
    EXPECT_EQ(Save(), "New Name :  has become duplicate");
    // This is the name that member 3 is about to receive, so two members who had different names
    // would end up with the same one.
    taken["NewName"] = taken["NewPrintName"] = "Patil Anu";
    also["NewName"] = "Revev V.";
    EXPECT_EQ(Save(), "New Name : Patil Anu has become duplicate");
    // Member 4 would himself be renamed in this save, yet the name he still has counts as taken.
    taken["NewName"] = "Sunil Rao";
    EXPECT_EQ(Save(), "New Name : Sunil Rao is already existing in the database.");
    EXPECT_EQ(NameOf(3), "Anu Patil/Anu Patil");
    // One character more than the 50 allowed.
    taken["NewName"] = QString(51, 'x');
    EXPECT_EQ(Save(), "Name may have at most 50 characters");
    EXPECT_EQ(also.Text("Name"), "Revev Vivera") << "a refused save has renamed nobody";
    taken["NewName"] = "Revev Vivera Z.";
    EXPECT_EQ(taken.Text("NewPrintName"), "Revev Vivera Z.");
    // Typing the new name has just filled the print name. A print name typed afterwards takes
    // precedence and is stored as it is.
    taken["NewPrintName"] = "Revev V. Z.";
    also["Selected"] = false;
    answers.said.clear();
    EXPECT_EQ(Save(), "");
    // Members 2, 3, 4, 7, 8 and 9 make the six. Member 1 is unticked, and the two with a single
    // word keep their name and aren't counted.
    EXPECT_EQ(answers.said, QStringList("Do you really want to change 6 name(s)?")) << "all of the book are listed, whoever was ticked before";
    EXPECT_EQ(NameOf(3), "Patil Anu/Smt. Patil Anu");
    EXPECT_EQ(NameOf(9), "Almeida Agnes(1)/Almeida Agnes");
    // These two were namesakes before, so ending up with the same new name is no reason to refuse.
    EXPECT_EQ(NameOf(7) + NameOf(8), "Rane Anil/Rane AnilRane Anil/Rane Anil");
    EXPECT_EQ(NameOf(1) + ", " + NameOf(2), "Revev Vivera/Revev Vivera, Revev Vivera Z./Revev V. Z.") << "one was typed, one not ticked";
    SwapNames({}, desk);
    // The form has just been opened and no order chosen, so no row is ticked yet.
    EXPECT_EQ(Save(), "No name would change. Please tick the names to be changed");
}

TEST_P(MemberTools, AllNamesCanBeTickedAgain)
{
    Add(1, "Anu Patil");
    Add(2, "Anil Rane");
    SwapNames({}, desk);
    Form()["order"] = "L";
    const Row name = desk.module->Set("Member").At(0);
    name["Selected"] = false;
    // Goes through false first, so that setting true is a change and ticks the row that was
    // unticked by hand.
    for (const bool all : {false, true}) Form()["all"] = all;
    EXPECT_TRUE(name.Bit("Selected"));
}

TEST_P(MemberTools, ANameThatAnotherDeskHasCorrectedIsNotSwapped)
{
    Add(1, "Anu Patil");
    Add(2, "Anil Rane");
    SwapNames({}, desk);
    Form()["order"] = "L";
    // The new name in the form was formed from the old one. Saving it would undo the other desk's
    // correction.
    db->Run("update Member set Name = 'Anuja Patil', PrintName = 'Anuja Patil' where MemberInternalNo = 1");
    EXPECT_EQ(Save(), "Another user has changed Anu Patil meanwhile. Please open the record again.");
    // The second member had no conflict but isn't renamed either: one refusal holds back the whole
    // save.
    EXPECT_EQ(NameOf(1) + ", " + NameOf(2), "Anuja Patil/Anuja Patil, Anil Rane/Anil Rane");
}

// Any two people or families of the sample book may turn out to be one. Then nothing names who has gone, no document is lost, and the ledger has
// nothing to put right. SEED=7 brings others.
TEST_P(MemberTools, WhoIsJoinedLosesNoDocument)
{
    const ClockAt today{QDate(2026, 12, 26)};
    sample::FillSampleBook(*db, 25);
    // Without the variable the seed is 0, so an ordinary run makes the same choices each time and
    // a failure can be repeated.
    std::mt19937 dice{unsigned(qEnvironmentVariableIntValue("SEED"))};
    const auto keysOf = [](const QString& sql) {
        std::vector<int> keys;
        for (QSqlQuery row = Db().Run(sql); row.next();) keys.push_back(row.value(0).toInt());
        return keys;
    };
    const auto documents = [] { return RowsOf(Db(), "select TransactionInternalNo, Type from InsuranceTransaction order by 1"); };
    const QStringList before = documents();
    for (int i = 0; i < 40; ++i) {
        // Rounds 0, 3, 6 and so on up to 39 join families, 14 of the 40. The other 26 join
        // members.
        const bool areFamilies = i % 3 == 0;
        // Read again in each round, since earlier rounds may have removed some of these people.
        const std::vector<int> keys = keysOf(areFamilies ? "select FamilyInternalNo from Family" : "select MemberInternalNo from Member");
        // Both may fall on the same key, so joining someone to himself is covered too.
        const int from = keys[dice() % keys.size()], to = keys[dice() % keys.size()];
        SCOPED_TRACE(QString("%1 %2 to %3").arg(areFamilies ? "family" : "member").arg(from).arg(to).toStdString());
        const QString refused =
            RefusalOf([&] { areFamilies ? ledger::spTransferFamily(Db(), from, to, true) : ledger::spuPolicyProposalHolder(Db(), from, to, true); });
        // One refusal is legitimate: the two are the two lives of one policy and can't become one
        // person. Any other message fails the test.
        EXPECT_TRUE(refused.isEmpty() || refused.startsWith("These members are the two lives")) << qPrintable(refused);
    }
    EXPECT_EQ(Difference(documents(), before), "");
    // Takes the referring columns from the schema instead of a fixed list, so a table added there
    // is checked as well. Empty and zero values name nobody and are left out by the comparison
    // with 0.
    for (const QString people : {"Member", "Family"})
        for (const auto& [table, column] : Schema::Get().ReferencesTo(people))
            EXPECT_EQ(Db().Int("select count(*) from " + table->name + " where " + column->name + " > 0 and " + column->name + " not in (select " +
                               people + "InternalNo from " + people + ")"),
                      0)
                << qPrintable(table->name + '.' + column->name);
    EXPECT_EQ(Db().Int("select count(*) from PolicyProposal where HolderInternalNo not in (select c.MemberInternalNo from Client c join Member m on "
                       "m.MemberInternalNo = c.MemberInternalNo join Family f on f.FamilyInternalNo = m.FamilyInternalNo)"),
              0)
        << "the lists join all of these";
    // Keeps the contents of the book after the joins. Posting premiums and loans and setting the
    // status again must then change no cell, or the joins have left the ledger out of step.
    const QStringList saved = AllCells(Db());
    const std::vector<int> policies = keysOf("select PolicyPropInternalNo from PolicyProposal");
    ledger::spPostPremiumDue(Db(), {policies.begin(), policies.end()});
    ledger::PostLoans(Db(), {policies.begin(), policies.end()});
    ledger::SetStatus(Db());
    EXPECT_EQ(Difference(AllCells(Db()), saved), "");
}
