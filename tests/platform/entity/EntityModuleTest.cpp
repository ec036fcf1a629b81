/*
 * Drives an EntityModule without a screen: begin or show a record, assign to columns of its
 * current rows, then save or delete, and compare the rows with the database. An assignment runs
 * the rules that watch the column, and a refusal in one of them comes out of the assignment as an
 * exception. The later tests cover what follows from that: undoing a refused change, filling in
 * values, choosing among offers, and moving to another stored record when the typed names belong
 * to it.
 */
#include "platform/entity/EntityModule.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

using namespace entity;

namespace {
// A branch with its address and contacts, and whatever rules a test wants to watch.
Entity BranchWith(std::vector<Rule> rules = {})
{
    // Set() without a name means the rows of Branch, the table named like the entity. Address is
    // its companion and BranchDetail holds its lines. The check runs in FormSave, so a number that
    // is taken is refused there and not while it is typed.
    return {.name = "Branch",
            .caption = "Branch",
            .tables = {{"Address"}, {"Branch"}, {"BranchDetail"}},
            .check = [](Row branch) { Refuse(Taken(branch, "BranchNo"), "Branch No already defined", "BranchNo"); },
            .rules = std::move(rules)};
}

QVariant Save(EntityModule& module, const QString& number)
{
    // FormRefresh begins a new record, so each call adds a branch and leaves the module on it. The
    // number must still be free, or FormSave throws.
    module.FormRefresh();
    module.Set().Current()["BranchNo"] = number;
    module.FormSave();
    return module.Key();
}
}

class EntityModuleSave : public DatabaseTest {};
BOTH_ENGINES(EntityModuleSave);

TEST_P(EntityModuleSave, WritesCompanionMainAndTouchedChildrenOnly)
{
    EntityModule module(*db, BranchWith());
    module.FormRefresh();
    module.Set().Current()["BranchNo"] = "962";
    module.Set("BranchDetail").Add()["ContactPerson"] = "Meena Joshi";
    // An added line counts only once something is entered in it. Two lines are added here, but a
    // single BranchDetail row may be stored.
    module.Set("BranchDetail").Add();    // never typed into
    module.FormSave();
    // Nothing was typed into the address, yet its row must exist and its key must stand in the
    // branch, or the join finds nothing.
    EXPECT_EQ(db->Int("select count(*) from Branch join Address on Address.AddressInternalNo = Branch.AddressInternalNo"), 1);
    EXPECT_EQ(db->Int("select count(*) from BranchDetail"), 1);
    EXPECT_EQ(db->Int("select BranchInternalNo from BranchDetail"), module.Key().toInt());

    // A second module has only the database to read from, so this shows what was really stored.
    // Showing the record is no change, but a new city is, though it belongs to the companion
    // table.
    EntityModule again(*db, BranchWith());
    again.FormShowRecord(module.Key());
    EXPECT_FALSE(again.Changed());
    again.Set("Address").Current()["City"] = "Nashik";
    EXPECT_TRUE(again.Changed());
    again.FormSave();
    EXPECT_EQ(db->Value("select City from Address"), "Nashik");
}

TEST_P(EntityModuleSave, RefusalsKeepEverythingTyped)
{
    EntityModule module(*db, BranchWith());
    Save(module, "962");
    module.FormRefresh();
    module.Set().Current()["BranchNo"] = "962";
    module.Set("Address").Current()["City"] = "Pune";
    // The check finds 962 already stored. The city must outlive the refusal, so that correcting
    // the number alone is enough for the save below.
    EXPECT_THROW(module.FormSave(), DatabaseError);
    EXPECT_EQ(module.Set("Address").Current().Text("City"), "Pune");
    module.Set().Current()["BranchNo"] = "96F";
    module.FormSave();
    EXPECT_EQ(db->Int("select count(*) from Branch"), 2);
}

TEST_P(EntityModuleSave, DeleteAppliesAndAFailedOneShowsTheRecordAgain)
{
    Entity refusing = BranchWith();
    // An entity can bring its own way to delete. This one always throws, as a branch still in use
    // would.
    refusing.remove = [](Database&, const QVariant&) { throw DatabaseError{"Agency Details exists for this Branch. Can't delete"}; };
    EntityModule module(*db, refusing);
    Save(module, "962");
    EXPECT_THROW(module.FormDelete(), DatabaseError);
    // The failed delete must leave the module on the record, still showing 962, so that the user
    // can go on with it.
    EXPECT_EQ(module.Set().Current().Text("BranchNo"), "962");
    // Without a function of its own the entity is deleted by the module itself, and this time the
    // row has to be gone.
    module.entity.remove = nullptr;
    module.FormDelete();
    EXPECT_EQ(db->Int("select count(*) from Branch"), 0);
}

class EntityModuleDocument : public DatabaseTest {};
BOTH_ENGINES(EntityModuleDocument);

TEST_P(EntityModuleDocument, TakesItsNumberInTheSave)
{
    // With a document code the record also gets a row in InsuranceTransaction, which carries the
    // running number of that code.
    const Entity loan{.name = "AgencyAdvance", .caption = "Agency Loan", .tables = {{"AgencyAdvance"}}, .document = "AGL"};
    EntityModule first(*db, loan), second(*db, loan);
    for (EntityModule* module : {&first, &second}) {
        module->FormRefresh();
        EXPECT_EQ(module->Set("InsuranceTransaction").Current().Text("No"), "1");    // both propose the same
        // The keys have to be there as soon as the record is begun. The loop below fills just the
        // required columns that are still empty, so it would hide a missing key.
        for (const ColumnInfo* c : Schema::Get().Find("AgencyAdvance")->Keys()) ASSERT_TRUE(module->Set().Current().Has(c->name));
        for (const ColumnInfo& c : Schema::Get().Find("AgencyAdvance")->columns)
            if (c.required && !module->Set().Current().Has(c.name))
                module->Set().Current().Set(c.name, c.type == Type::Date ? QVariant(QDate(2024, 6, 10)) : QVariant(1));
    }
    // Both modules propose 1 because neither has stored anything yet. The first save takes it, so
    // the second must move on to 2 while saving, and the next free number is then 3.
    first.FormSave();
    second.FormSave();
    EXPECT_EQ(first.Set("InsuranceTransaction").Current().Text("No"), "1");
    EXPECT_EQ(second.Set("InsuranceTransaction").Current().Text("No"), "2");
    EXPECT_EQ(db->GetNextTransactionNo("AGL"), 3);
}

class EntityModuleRules : public DatabaseTest {};
BOTH_ENGINES(EntityModuleRules);

TEST_P(EntityModuleRules, RunDownwardsOnceAndARefusalUndoesTheWave)
{
    // Records which rules ran and in which order, so that the test sees a rule that runs twice or
    // not at all.
    QStringList ran;
    EntityModule module(*db, BranchWith({
                                 {{"Division"},
                                  [&](Row b) {
                                      // Stands above the number rule on purpose: it runs when the
                                      // division is typed, but not when the rule below it writes
                                      // the division.
                                      ran << "division";
                                      b["Manager"] = "of " + b.Text("Division");
                                  }},
                                 {{"BranchNo"},
                                  [&](Row b) {
                                      // Woke tells whether this column set off the run. Without
                                      // the question the rule would write a division also when it
                                      // runs for another reason, such as a record being shown.
                                      if (b.Woke("BranchNo")) ran << "number", b["Division"] = "Nashik";
                                  }},    // wakes nothing above
                                 {{"Division", "BranchNo"},
                                  [&](Row b) {
                                      // Watches both columns. Typing a number changes the division
                                      // as well, yet this rule may run only once in the wave.
                                      ran << "both";
                                      Refuse(b.Text("BranchNo") == "13", "No such branch");
                                  }},
                             }));
    module.FormRefresh();
    const Row branch = module.Set().Current();
    EXPECT_FALSE(module.Changed()) << "showing a record changes nothing";
    // Drops whatever the rules logged while the record was begun, so that the next list holds one
    // wave only.
    ran.clear();
    branch["BranchNo"] = "962";
    // 962 runs the number rule, which sets the division to Nashik, and then the last rule. The
    // division rule lies above and stays asleep, so the manager remains empty.
    EXPECT_EQ(ran, QStringList({"number", "both"}));
    EXPECT_FALSE(branch.Has("Manager"));
    // The last rule refuses 13 after the number rule has already run. The exception leaves the
    // assignment and the whole wave is taken back, which puts 962 in place again.
    EXPECT_THROW(branch["BranchNo"] = "13", DatabaseError);
    EXPECT_EQ(branch.Text("BranchNo"), "962");
    ran.clear();
    branch["Division"] = "Pune";
    EXPECT_EQ(ran, QStringList({"division", "both"}));
    EXPECT_EQ(branch.Text("Manager"), "of Pune");
}

TEST_P(EntityModuleRules, GoOnWhenALineCouldNotBeStarted)
{
    int woken = 0;
    EntityModule module(*db, BranchWith({{{"BranchNo"}, [&](Row) { ++woken; }}}));
    module.FormRefresh();
    woken = 0;
    // Without its row in IdGenerator no key can be had for a new BranchDetail line, so Add has to
    // fail halfway.
    db->Run("delete from IdGenerator where TableName = 'BranchDetail'");
    EXPECT_THROW(module.Set("BranchDetail").Add(), DatabaseError);
    EXPECT_EQ(module.Set("BranchDetail").Count(), 0) << "a line without a key stayed";
    module.Set().Current()["BranchNo"] = "962";
    // The failed Add must not leave the module in the middle of a wave. The next assignment wakes
    // its rule as usual, exactly once.
    EXPECT_EQ(woken, 1);
}

TEST_P(EntityModuleRules, ASingleChoiceSelectsItself)
{
    EntityModule module(
        *db,
        BranchWith({{{"Address.City"}, [](Row a) {
                         // The rule watches a column of Address and therefore gets the address
                         // row, where Zip needs no table name. Satana has one code, any other city
                         // two.
                         a.Offer("Zip", a.Text("City") == "Satana" ? Codes{{"423301", "423301"}} : Codes{{"422001", "422001"}, {"422002", "422002"}});
                     }}}));
    module.FormRefresh();
    const Row address = module.Set("Address").Current();
    EXPECT_EQ(module.Offered(address, "Address.Zip")->size(), 2u);
    // With two codes the choice is the user's and Zip stays empty. Satana leaves only 423301,
    // which is then entered without being typed.
    EXPECT_FALSE(address.Has("Zip"));
    address["City"] = "Satana";
    EXPECT_EQ(address.Text("Zip"), "423301");
}

TEST_P(EntityModuleRules, FiguresAreFilledAlsoWhileARecordIsShown)
{
    // Naming a table among the watched columns makes the rule run for changes in its lines, so the
    // count follows the contacts.
    Entity branch = BranchWith({{{"Division", "BranchDetail"}, [](Row b) {
                                     b["Contacts"] = int(b.Lines("BranchDetail").Rows().size());
                                     b.Suggest("Manager", {{"Meena Joshi", "Meena Joshi"}});
                                     b.Offer("Phone3", {{"None", "0"}});
                                 }}});
    // Index 1 is Branch in the table list. Contacts is an extra column there, which the rule has
    // to work out for every record.
    branch.tables[1].extra = {{"Contacts", Type::Int}};
    branch.pages = {{"Main", {{"Branch No :", "BranchNo"}, {"", "BranchDetail", Fields{{"Dept.", "ContactPerson"}}}}}};
    EntityModule module(*db, branch);
    module.FormRefresh();
    const Row row = module.Set().Current();
    EXPECT_FALSE(row.IsSettled("Phone3"));
    const Row contact = module.Set("BranchDetail").Add();
    // 60 characters exceed the column's 50. The message uses the caption that the page gives the
    // column of the line, not ContactPerson.
    EXPECT_EQ(RefusalOf([&] { contact.Set("ContactPerson", QString(60, 'x')); }), "Dept. may have at most 50 characters");
    contact.Set("ContactPerson", "Anil Rao");
    EXPECT_EQ(row.Int("Contacts"), 1);
    EXPECT_FALSE(row.Has("Manager")) << "only suggested";
    // Typing the contact has run the rule, and its only code now settles Phone3, which was not
    // settled on the fresh record. A suggestion, in contrast, leaves Manager empty.
    EXPECT_TRUE(row.IsSettled("Phone3"));

    // What is missing is called what the screen calls it.
    const auto refusal = [&] { return RefusalOf([&] { module.FormSave(); }); };
    EXPECT_EQ(refusal(), "Branch No must have a value");
    row["BranchNo"] = "962";
    module.FormSave();
    module.FormShowRecord(module.Key());
    // The count must come back when the stored record is shown, and filling it in must not make
    // the record look changed.
    EXPECT_EQ(module.Set().Current().Int("Contacts"), 1);
    EXPECT_FALSE(module.Changed());
}

TEST_P(EntityModuleRules, AnotherRecordOpensOnlyAfterAQuestion)
{
    Answers user;
    EntityModule module(*db, BranchWith());
    const QVariant first = Save(module, "962"), second = Save(module, "963");
    module.FormShowRecord(second);
    // Typing the number of another branch is how that one is asked for. ShowOther gets this column
    // as its second argument, so the change in it needs no consent.
    module.Set().Current()["BranchNo"] = "962";
    EXPECT_TRUE(module.ShowOther(first, "BranchNo"));    // only the name itself was changed
    EXPECT_EQ(user.said, QStringList());
    user.yes = false;
    // A changed manager would be lost, so now the user is asked. His no keeps the first record
    // open, and his yes opens the second.
    module.Set().Current()["Manager"] = "Anil Rao";
    EXPECT_FALSE(module.ShowOther(second, "BranchNo"));
    EXPECT_EQ(module.Key(), first);
    user.yes = true;
    EXPECT_TRUE(module.ShowOther(second, "BranchNo"));
    EXPECT_EQ(module.Key(), second);
}

// Division and manager name a branch here, as policy and date name a deposit.
TEST_P(EntityModuleRules, ARecordThatCameUpByItselfStaysAsItIs)
{
    Answers user;
    Entity named = BranchWith();
    // These two columns together name a record. Once both match a stored one, the module opens it
    // instead of letting a double arise.
    named.same = {"Division", "Manager"};
    EntityModule module(*db, named);
    // Looks up the set and its current row at every call, because an entry may have put another
    // record there. A name such as Address.City leads to the address, a plain one to the branch.
    const auto enter = [&](const QString& column, const QString& value) { module.SetOf(column).Current()[EntityModule::ColumnOf(column)] = value; };
    const auto save = [&](const QString& division, const QString& number) {
        module.FormRefresh();
        enter("Division", division);
        enter("Manager", "Rao");
        enter("BranchNo", number);
        module.FormSave();
        return module.Key();
    };
    const QVariant pune = save("Pune", "962"), nashik = save("Nashik", "963");

    // The wrong division, noticed late: what was typed over the stored branch goes with the user.
    module.FormRefresh();
    // The manager alone names no branch. With the division the pair Pune and Rao is complete and
    // brings up the stored 962.
    enter("Manager", "Rao");
    enter("Division", "Pune");
    ASSERT_EQ(module.Key(), pune);
    enter("BranchNo", "964");
    enter("Address.City", "Satara");
    // No branch is called Satara and Rao, so the form turns into a new record that takes the
    // number and the city along. The stored Pune branch must keep 962.
    enter("Division", "Satara");
    ASSERT_TRUE(module.IsNew());
    module.FormSave();
    EXPECT_EQ(db->Value("select City from Address a join Branch b on b.AddressInternalNo = a.AddressInternalNo where Division = 'Satara' "
                        "and Manager = 'Rao' and BranchNo = '964'"),
              "Satara");
    EXPECT_EQ(db->Value("select BranchNo from Branch where Division = 'Pune'"), "962");

    // A record that the user has opened himself moves, also past the names of another one.
    module.FormShowRecord(nashik);
    // Pune and Rao belong to the other branch, so that one comes up. Solapur belongs to none,
    // which leads back to the record opened first, and the save renames it.
    enter("Division", "Pune");
    ASSERT_EQ(module.Key(), pune);
    enter("Division", "Solapur");
    EXPECT_EQ(module.Key(), nashik);
    module.FormSave();
    EXPECT_EQ(db->Value("select Division from Branch where BranchNo = '963'"), "Solapur");
    EXPECT_EQ(user.said, QStringList());

    // A name typed back means another stored record, if the other name has changed since.
    const QVariant satara = db->Value("select BranchInternalNo from Branch where Division = 'Satara'");
    // Written past the module: the first branch becomes Satara with Patil, the second Satara with
    // Rao. Typing Satara after the manager has become Patil therefore means the first, and the
    // changes so far call for a question.
    db->Run("update Branch set Manager = 'Patil' where Division = 'Satara'");
    db->Run("update Branch set Division = 'Satara' where BranchNo = '963'");
    module.FormShowRecord(nashik);
    enter("Division", "Sangli");
    enter("Manager", "Patil");
    enter("Division", "Satara");
    EXPECT_EQ(module.Key(), satara);
    // Taking the questions out leaves the list empty, so the last check of this test sees just its
    // own question.
    EXPECT_EQ(std::exchange(user.said, {}), QStringList("Changes were made. Do you really want to open the other record"));

    // Of two with one name, as older books have them, the one in edit stays.
    db->Run("update Branch set Manager = 'Patil' where Division = 'Satara'");
    module.FormShowRecord(nashik);
    enter("Division", "Sangli");
    enter("Division", "Satara");
    EXPECT_EQ(module.Key(), nashik);

    // Of a new record, no more than its names may be lost without a question.
    user.yes = false;
    module.FormRefresh();
    enter("Address.City", "Pune");
    enter("Manager", "Rao");
    // The pair would open the stored Pune branch, but the typed city is more than a name. The
    // question is answered with no, so the entry ends in Abort and the new record stays.
    EXPECT_THROW(enter("Division", "Pune"), Abort);
    EXPECT_EQ(user.said, QStringList("Changes were made. Do you really want to open the other record"));
    EXPECT_TRUE(module.IsNew());
    EXPECT_EQ(module.Set("Address").Current().Text("City"), "Pune");
}

TEST_P(EntityModuleRules, SettingsAreARowWithoutATable)
{
    // There are no tables here: the columns come from the page, and Start gives the value each has
    // when the form is begun.
    EntityModule settings(*db, {.name = "Premium Due",
                                .rules = {{{"order"}, [](Row s) { s["address"] = s.Text("order") == "F"; }}},
                                .pages = {{"Main",
                                           {{"From :", "from", Start{QDate(2026, 12, 1)}},
                                            {"", "", Fields{{"Sorting Option", "order", Start{"F"}}, {"Show Address", "address", Start{true}}}}}}}});
    settings.FormRefresh();
    const Row row = settings.Set().Current();
    EXPECT_EQ(row.Date("from"), QDate(2026, 12, 1));
    EXPECT_TRUE(row.Bit("address"));
    row["order"] = "P";
    EXPECT_FALSE(row.Bit("address"));
    // Beginning again brings back the start values, so address is true once more after the rule
    // had cleared it, and there is still one row.
    settings.FormRefresh();
    EXPECT_TRUE(settings.Set().Current().Bit("address"));
    EXPECT_EQ(settings.Set().Count(), 1);
}

// The city "Pune" fills in its pin, "Agra" is refused, and no other city has a pin.
TEST_P(EntityModuleRules, WhatFollowsFromAChoiceGoesWithItUnlessItWasTyped)
{
    // An empty QVariant says that nothing follows from the city. This is what takes a filled-in
    // pin away again.
    const auto pinOf = [](Row address) { return address.Text("City") == "Pune" ? QVariant("411001") : QVariant(); };
    EntityModule module(*db, BranchWith({FilledIn("Zip", {"Address.City"}, pinOf),
                                         {{"Address.City"}, [](Row address) { Refuse(address.Text("City") == "Agra", "No branch there"); }}}));
    module.FormRefresh();
    const auto pinAfter = [&](const QStringList& cities) {
        const Row address = module.Set("Address").Current();
        // RefusalOf catches the refusal of Agra, so that the cities after it are still entered.
        for (const QString& city : cities) RefusalOf([&] { address["City"] = city; });
        return address.Text("Zip");
    };
    EXPECT_EQ(pinAfter({"Pune"}), "411001");
    EXPECT_EQ(pinAfter({"Agra"}), "411001") << "the refusal has brought it back";
    EXPECT_EQ(pinAfter({"Satana"}), "");
    // From here the pin is the user's own. Neither a city without a pin, nor Pune with 411001, nor
    // the refused Agra may replace it.
    module.Set("Address").Current()["Zip"] = "423301";
    EXPECT_EQ(pinAfter({"Agra", "Pune", "Nashik"}), "423301");

    pinAfter({"Pune"});
    module.Set().Current()["BranchNo"] = "962";
    // Once stored, a pin no longer tells who entered it. 411001 is just what the rule gives for
    // Pune, so it goes with the city, but 411030 differs from that and stays.
    for (const auto& [stored, next] : {std::pair{"411001", ""}, {"411030", "411030"}}) {
        module.Set("Address").Current()["City"] = "Pune";
        module.Set("Address").Current()["Zip"] = stored;
        module.FormSave();
        module.FormShowRecord(QVariant(module.Key()));
        EXPECT_EQ(pinAfter({"Nashik"}), next);
    }
}
