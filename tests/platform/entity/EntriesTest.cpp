/*
 * Checks that putting a slip right brings back what the rules had emptied because of it. The rules
 * only work forward, so the module goes back to the stored or new record and applies the typing
 * that still stands. The fixture stores a branch and shows it again. The tests then enter columns
 * one after another and compare the whole record as one line of text, along with line handles,
 * questions asked and journeys to the server.
 */
#include "platform/entity/EntityModule.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/Relay.h"
#include "support/TestDatabase.h"

// A stored record is what was stored, and what stands of the user's typing, entered in order.

using namespace entity;

namespace {
// The rules only know the way forward: another division has no manager yet and other contacts. Where it has a manager, he may have a phone.
Entity ForgetfulBranch()
{
    const auto followDivision = [](Row branch) {
        // The rule may also run when the division was not what changed. Without this line it would
        // then empty the manager and replace all contacts.
        if (!branch.Woke("Division")) return;
        // Refusal and question come before anything is emptied. A no ends the entry with Abort.
        Refuse(branch.Text("Division") == "Agra", "No such division", "Division");
        if (branch.Text("Division") == "Goa" && !ask->Yes("Is there a branch in Goa?")) throw Abort{};
        branch["Manager"] = QVariant();
        branch["Phone3"] = QVariant();
        RecordSet& contacts = branch.Lines("BranchDetail");
        for (const Row& contact : contacts.Rows()) contacts.Remove(contact);
        // One line for each letter, so Goa gives G, o and a. The expected texts thus show which
        // division the lines were made for.
        for (const QChar& letter : branch.Text("Division")) contacts.Add({{"Department", letter}});
    };
    const auto begin = [](Row contact) {
        // Only a new line without a designation takes over the division of its branch. A line made
        // under a wrong division has to be begun anew, or the old name stays visible in it.
        if (contact.IsNew() && !contact.Has("Designation")) contact["Designation"] = contact.In("Branch").Value("Division");
    };
    // Phone3 stands on the page twice, for a branch with a manager and for Goa. One true condition
    // is enough: in Goa the phone 100 stands though the manager was empty when it was typed.
    return {.name = "Branch",
            .caption = "Branch",
            .tables = {{"Address"}, {"Branch"}, {"BranchDetail"}},
            .rules = {{{"Division"}, followDivision},
                      {{"BranchDetail"}, begin},
                      {{"Address.City"},
                       [](Row a) {
                           // 411002 is offered for every city, 411001 for Pune alone and 422001
                           // for the others. A change of city can so be tried with a code that
                           // stays and with one that goes.
                           a.Offer("Zip", a.Text("City") == "Pune" ? Codes{{"411001", "411001"}, {"411002", "411002"}}
                                                                   : Codes{{"422001", "422001"}, {"411002", "411002"}});
                       }}},
            .pages = {{"Main",
                       {{"Division :", "Division"},
                        {"Manager :", "Manager"},
                        {"Phone :", "Phone3", If{[](Row b) { return b.Has("Manager"); }, true}},
                        {"Phone of all :", "Phone3", If{[](Row b) { return b.Text("Division") == "Goa"; }, true}}}}}};
}

class Entering : public DatabaseTest {
protected:
    Entering()
    {
        // The order matters: Division empties manager and phone and makes the contacts, so it is
        // entered before them, and the city before its code.
        module.FormRefresh();
        for (const auto& [column, value] : {std::pair("BranchNo", "962"),
                                            {"Division", "Pune"},
                                            {"Manager", "Rao"},
                                            {"Phone3", "2445"},
                                            {"Address.City", "Pune"},
                                            {"Address.Zip", "411001"}})
            Enter(column, value);
        Contacts().At(1)["ContactPerson"] = "Usha";
        module.FormSave();
        // Shows the record from the database again, so that each test starts without any typing of
        // its own.
        module.FormShowRecord(QVariant(module.Key()));
    }
    void Enter(const QString& column, const QVariant& value) { module.SetOf(column).Current()[EntityModule::ColumnOf(column)] = value; }
    RecordSet& Contacts() { return module.Set("BranchDetail"); }
    // Puts branch, address and contacts into one text. An empty column leaves its separating
    // space, so Goa without manager and phone is followed by three spaces. A contact is its
    // letter, its name and, after @, its designation.
    QString Now()
    {
        const Row branch = module.Set().Current(), address = module.Set("Address").Current();
        QStringList all{branch.Text("Division"), branch.Text("Manager"), branch.Text("Phone3"), address.Text("City"), address.Text("Zip")};
        for (const Row& contact : Contacts().Rows())
            all << contact.Text("Department") + contact.Text("ContactPerson") +
                       (contact.Has("Designation") ? '@' + contact.Text("Designation") : QString());
        return all.join(' ');
    }
    Answers user;
    EntityModule module{*db, ForgetfulBranch()};
};
}
BOTH_ENGINES(Entering);

TEST_P(Entering, LeavesNoTraceOfASlip)
{
    const QString stored = "Pune Rao 2445 Pune 411001 P@Pune uUsha@Pune n@Pune e@Pune";
    ASSERT_EQ(Now(), stored);
    using Steps = std::vector<std::pair<const char*, const char*>>;
    // In the first case Satara empties manager and phone and replaces the contacts. Pune then
    // cancels it, and Rao, 2445 and Usha have to return from the stored record.
    const struct {
        Steps steps;
        const char* is;
    } cases[] = {
        {{{"Division", "Satara"}, {"Division", "Pune"}}, "Pune Rao 2445 Pune 411001 P@Pune uUsha@Pune n@Pune e@Pune"},
        // What was entered before, between or after the slip stays, each for the right division.
        {{{"Manager", "Joshi"}, {"Division", "Nashik"}, {"Division", "Pune"}}, "Pune Joshi 2445 Pune 411001 P@Pune uUsha@Pune n@Pune e@Pune"},
        {{{"Division", "Nashik"}, {"Manager", "Joshi"}, {"Division", "Pune"}}, "Pune Joshi 2445 Pune 411001 P@Pune uUsha@Pune n@Pune e@Pune"},
        // A third value: what it empties was entered for the wrong one.
        {{{"Division", "Nashik"}, {"Manager", "Joshi"}, {"Address.City", "Surat"}, {"Division", "Goa"}}, "Goa   Surat 411001 G@Goa o@Goa a@Goa"},
        // A choice that is offered no longer goes, one that still is stays.
        {{{"Address.City", "Surat"}, {"Address.Zip", "422001"}, {"Address.City", "Pune"}},
         "Pune Rao 2445 Pune 411001 P@Pune uUsha@Pune n@Pune e@Pune"},
        {{{"Address.City", "Surat"}, {"Address.Zip", "411002"}, {"Address.City", "Pune"}},
         "Pune Rao 2445 Pune 411002 P@Pune uUsha@Pune n@Pune e@Pune"},
        // One of the two boxes of the phone is enough.
        {{{"Manager", ""}, {"Division", "Goa"}, {"Phone3", "100"}, {"Manager", "Rao"}}, "Goa Rao 100 Pune 411001 G@Goa o@Goa a@Goa"},
        // The last typing stands, also where a rule has emptied the first.
        {{{"Manager", "Joshi"}, {"Division", "Goa"}, {"Manager", "Sen"}}, "Goa Sen  Pune 411001 G@Goa o@Goa a@Goa"},
    };
    for (const auto& [steps, is] : cases) {
        // Showing the record again discards the typing of the case before. Nothing is saved in
        // this loop, so every case starts from the same branch.
        module.FormShowRecord(QVariant(module.Key()));
        for (const auto& [column, value] : steps) Enter(column, value);
        EXPECT_EQ(Now(), is) << steps.size();
        // Returning to the stored text also has to mean unchanged, even after several entries. Any
        // other result must count as a change.
        EXPECT_EQ(module.Changed(), is != stored);
    }
}

TEST_P(Entering, KeepsALineAwayThatWasRemovedBeforeTheSlipWasPutRight)
{
    Enter("Manager", "Joshi");
    // The removal of line P lies between two entries of the manager. When Sen replaces Joshi, the
    // record is built up again, and P must not return with it.
    Contacts().Remove(Contacts().At(0));
    Enter("Manager", "Sen");
    EXPECT_EQ(Now(), "Pune Sen 2445 Pune 411001 uUsha@Pune n@Pune e@Pune");
}

// In a new record each value is meant for what stands there by then. Only what is typed over at once, or taken back, was a slip.
TEST_P(Entering, TakesASlipOutOfANewRecord)
{
    using Steps = std::vector<std::pair<const char*, const char*>>;
    // Goa makes the lines G, o and a. Manager and phone come after it because the rule empties
    // both.
    const Steps typed{{"Division", "Goa"}, {"Manager", "Rao"}, {"Phone3", "2445"}};
    const struct {
        Steps slips;
        const char* is;
    } cases[] = {
        {{{"Division", "Pune"}, {"Division", "Goa"}}, "Goa Rao 2445   G@Goa o@Goa a@Goa"},
        {{{"Division", "Pune"}, {"Address.City", "Surat"}, {"Division", "Goa"}}, "Goa Rao 2445 Surat  G@Goa o@Goa a@Goa"},
        {{{"Division", "Pune"}, {"Division", "Agra"}, {"Division", "Goa"}}, "Goa Rao 2445   G@Goa o@Goa a@Goa"},
        // The slip was to take it back.
        {{{"Division", ""}, {"Division", "Goa"}}, "Goa Rao 2445   G@Goa o@Goa a@Goa"},
        {{{"Division", "Pune"}, {"Address.City", "Surat"}, {"Division", "Uri"}}, "Uri   Surat  U@Uri r@Uri i@Uri"},
    };
    for (const auto& [slips, is] : cases) {
        module.FormRefresh();
        for (const auto& [column, value] : typed) Enter(column, value);
        // Agra is refused. Catching that lets the next entry follow, and the refused one must
        // leave nothing behind.
        for (const auto& [column, value] : slips) RefusalOf([&] { Enter(column, value); });
        // Back at Goa, the manager and the phone typed for it must be there again. Uri is a third
        // division, so both stay empty, while the city typed in between remains.
        EXPECT_EQ(Now(), is);
    }
}

TEST_P(Entering, KeepsLinesWithTheirHandles)
{
    // A Row is a handle to one line. It has to go on meaning Usha's line while the contacts are
    // replaced and brought back.
    const Row usha = Contacts().At(1);
    int resets = 0;
    // A reset would make an attached view forget its selection and place, so the lines have to
    // change without one.
    QObject::connect(&Contacts(), &QAbstractItemModel::modelReset, [&] { ++resets; });
    Enter("Division", "Nashik");
    // This line comes from the user and not from the rule, so it stays when Nashik is taken back.
    // It then stands at 4, behind the four lines of Pune.
    const Row added = Contacts().Add();
    added["ContactPerson"] = "Anil";
    // This is the a of Nashik. It exists only because of the slip, so its handle must say that it
    // was removed, in spite of the name typed into it.
    const Row second = Contacts().At(1);
    second["ContactPerson"] = "Mina";
    Enter("Division", "Pune");
    EXPECT_EQ(Now(), "Pune Rao 2445 Pune 411001 P@Pune uUsha@Pune n@Pune e@Pune Anil@Pune") << "a line that is begun anew";
    EXPECT_EQ(Contacts().IndexOf(usha), 1);
    EXPECT_EQ(Contacts().IndexOf(added), 4);
    EXPECT_TRUE(second.IsRemoved());
    added["Phone1"] = "5544";
    // With the added line gone nothing of the typing is left, and the record has to count as
    // unchanged again.
    Contacts().Remove(added);
    EXPECT_FALSE(module.Changed());

    // Lines that a rule adds again are the same.
    Enter("Manager", "Joshi");
    Enter("Division", "Goa");
    const Row third = Contacts().At(2);
    third["ContactPerson"] = "Sunil";
    // Typing the manager again builds the record up anew, and the rule adds the lines of Goa a
    // second time. The handle must still mean the third one, with Sunil in it.
    Enter("Manager", "Sen");
    EXPECT_EQ(Contacts().IndexOf(third), 2);
    EXPECT_EQ(Now(), "Goa Sen  Pune 411001 G@Goa o@Goa aSunil@Goa");
    EXPECT_EQ(resets, 0);
    module.FormSave();
    // The three lines of Goa have taken the place of the four stored for Pune.
    EXPECT_EQ(db->Int("select count(*) from BranchDetail"), 3);
}

TEST_P(Entering, AsksAndRefusesOnce)
{
    Enter("Manager", "Joshi");
    Enter("Division", "Goa");
    EXPECT_EQ(user.said, QStringList("Is there a branch in Goa?"));
    // The entry of Goa still stands and is gone through again for this one, but its answer is
    // known and the user must not be asked twice.
    Enter("Manager", "Sen");
    EXPECT_EQ(user.said.size(), 1);

    const QString before = Now();
    EXPECT_EQ(RefusalOf([&] { Enter("Division", "Agra"); }), "No such division");
    EXPECT_EQ(Now(), before);
    user.yes = false;
    Enter("Division", "Nashik");
    // Typed anew, Goa brings the question again. The no stops the entry and leaves Nashik in
    // place.
    EXPECT_EQ(RefusalOf([&] { Enter("Division", "Goa"); }), "stopped") << "he is asked whenever he types it";
    EXPECT_EQ(module.Set().Current().Text("Division"), "Nashik");
    Enter("Division", "Pune");
    EXPECT_EQ(Now(), "Pune Sen 2445 Pune 411001 P@Pune uUsha@Pune n@Pune e@Pune");
}

TEST_P(Entering, AsksAServerNothingAboutWhatStoodThere)
{
    if (GetParam() != Engine::Server) return;    // The built-in database answers at once.
    // The second database connection goes through the relay, which counts the journeys, while the
    // fixture keeps its own direct one.
    Relay relay(db.Place());
    Database far(relay.Place());
    EntityModule there(far, ForgetfulBranch());
    there.FormShowRecord(module.Key());
    const auto questions = [&](const char* division) {
        const int before = relay.journeys;
        there.Set().Current()["Division"] = division;
        return relay.journeys - before;
    };
    EXPECT_GT(questions("Satara"), 0);
    // Satara needed the server. Going back to Pune must do with what the module still holds, so no
    // journey is allowed.
    EXPECT_EQ(questions("Pune"), 0);
}

// A refused save may have completed the record; that is no typing of the user's. What a button has filled in, he can't enter again.
TEST_P(Entering, GoesBackPastARefusedSaveButNotPastAButton)
{
    // This check writes a manager before it refuses. If that counted as typing, it would still
    // stand after the return to Pune.
    module.entity.check = [](Row branch) {
        branch["Manager"] = "of " + branch.Text("Division");
        Refuse(branch.Text("Division") == "Nashik", "Not now");
    };
    Enter("Division", "Nashik");
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Not now");
    Enter("Division", "Pune");
    EXPECT_FALSE(module.Changed());

    Enter("Division", "Nashik");
    // Append adds the line directly, as a button would, so there is no typing that could be
    // repeated. Pune is then handled as a new choice: manager and phone are emptied and the
    // contacts come without Usha.
    Contacts().Append({"BranchDetaInternalNo", "BranchInternalNo", "ContactPerson"}, {{9'001, module.Key(), "Filled"}});
    Enter("Division", "Pune");
    EXPECT_EQ(Now(), "Pune   Pune 411001 P@Pune u@Pune n@Pune e@Pune") << "as the rules have it";
}

// Such as the layout of an import, which the form shows and its rules change.
TEST_P(Entering, TellsWhatStandsToWhateverIsKeptOutsideAFormWithoutARecord)
{
    QString kept;
    EntityModule form(*db,
                      {.name = "Form", .rules = {{{"Size"}, [&](Row row) { kept = row.Text("Size"); }}}, .pages = {{"Main", {{"Size :", "Size"}}}}});
    form.FormRefresh();
    // The empty text takes the 7 back to how the form began. The rule has to run for this as well,
    // or the variable outside would keep 7.
    for (const char* size : {"7", ""}) form.Set().Current()["Size"] = size;
    EXPECT_EQ(kept, "");
}
