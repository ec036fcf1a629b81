/*
 * Fills in the planning documents of a family (group presentation, planner, Optara and plan mix)
 * as a user would, and checks what each entry changes, refuses or stores. A test opens a module,
 * calls FormRefresh for a blank document and picks the family, which brings in the members; lines,
 * needs and assets are added after that because they refer to those members. Assigning to a row
 * runs the document's rules at once, while Post and FormSave run further checks. Rules common to
 * several documents are tested in a loop over them, so a change to one shows up beside the others.
 */
#include "presentations/planning/Planning.h"
#include "clients/people/Lives.h"
#include "ledger/Deletes.h"
#include "lines/LineGrid.h"
#include "lines/Riders.h"
#include "platform/system/Try.h"
#include "presentations/family/FamilyBook.h"
#include "presentations/goals/BestCombination.h"
#include "quotations/Quotation.h"
#include "support/Cells.h"

class Planning : public FamilyBook {
protected:
    // Makes member 11 the head of family 1 and the other members wives, then adds a second family.
    // The stranger comes in after the relationships were set, so he has none, and is moved to
    // family 2 afterwards.
    Planning()
    {
        // Keys drawn later start at 1000 or above, clear of the small numbers such as 21 and 31
        // that the tests give out themselves.
        db->Run("update IdGenerator set Id = 1000 where Id < 1000");
        db->Run("update Member set Relationship = case MemberInternalNo when 11 then 'H' else 'W' end");
        Put(*db, "Family", {{"FamilyInternalNo", 2}, {"Name", "Apte"}, {"AddressInternalNo", 1}});
        AddMember(stranger, "Vijay Apte", {1980, 1, 1});
        db->Run("update Member set FamilyInternalNo = 2 where MemberInternalNo = 21");
    }
    // Assigns the values one by one in the order given, so the rules of each column run as if it
    // were typed. The order therefore counts: a holder and a plan go before a term. The row is not
    // posted here, which leaves that check to the caller or to the save.
    static Row AddRow(RecordSet& set, const Values& values)
    {
        const Row row = set.Add();
        for (const auto& [column, value] : values) row[column] = value;
        return row;
    }
    // A line that can be priced without further entries: 20 years, yearly premiums and a sum
    // assured of 2,00,000. The holder is set first because it can be refused for not being a
    // member.
    static Row AddLine(RecordSet& set, int holder)
    {
        return AddRow(set, {{"HolderInternalNo", holder}, {"PlanInternalNo", 814}, {"Term", 20}, {"Mode", "Y"}, {"SumAssured", 2'00'000}});
    }
    static constexpr int stranger = 21;
};
BOTH_ENGINES(Planning);

TEST_P(Planning, TheBestReturnIsThatOfAPlanOnSale)
{
    // The plan with the highest yield, 9, is no longer sold, so 814 with 5 has to win over 815
    // with 4. A list that looked for the maximum before leaving out withdrawn plans would come out
    // empty or name the wrong one.
    for (const auto& [key, plan, yield] : {std::tuple{1, 826, 9}, {2, 814, 5}, {3, 815, 4}})    // The first of them was withdrawn in 2014.
        Put(*db, "PlanReturn", {{"PlanReturnInternalNo", key}, {"PlanInternalNo", plan}, {"Age", 30}, {"Term", 20}, {"IRR", yield}});
    RecordSet list(*db, planning::PlanReturn().list.sql);
    list.Open();
    ASSERT_EQ(list.Count(), 1);
    EXPECT_EQ(list.At(0).Text("PlanNo"), "814");
}

TEST_P(Planning, AFamilyBringsItsMembersEachOnceAndWithOneHead)
{
    EntityModule group(*db, planning::GroupPresentation());
    group.FormRefresh();
    const Row header = group.Set().Current();
    RecordSet &members = group.Set("GroupPresentationMember"), &lines = group.Set("GroupPresentationDetail");
    header["FamilyInternalNo"] = 1;
    ASSERT_EQ(members.Count(), 2);
    EXPECT_EQ(members.At(0).Int("Age"), 40);
    EXPECT_EQ(RefusalOf([&] { members.At(1)["Relationship"] = "H"; }), "Multiple family head not allowed");
    // This row stays blank when his wife is refused as a duplicate, and is used again below for
    // the stranger.
    const Row third = members.Add();
    EXPECT_EQ(RefusalOf([&] { third["MemberInternalNo"] = wife; }), "Sunita Patil already entered");
    EXPECT_EQ(RefusalOf([&] { AddLine(lines, stranger); }), "\"Vijay Apte\" is not in the list");
    // A refused holder still leaves behind the row that AddLine had added, so it is removed before
    // the line count is used.
    lines.Remove(lines.At(0));
    third["MemberInternalNo"] = stranger;
    EXPECT_EQ(RefusalOf([&] { group.FormSave(); }), "Relationship must be entered");
    // The list of holders follows the members of the document and not the family: two came with
    // the family and the stranger was added by hand.
    EXPECT_EQ(group.Offered(AddLine(lines, wife), "HolderInternalNo")->size(), 3u);

    answers.yes = false;
    EXPECT_EQ(RefusalOf([&] { header["FamilyInternalNo"] = 2; }), "stopped");
    // Packs three values into one number: family 1, three members and one line give 100 + 30 + 1 =
    // 131. A refused change of family must leave all of them alone.
    EXPECT_EQ(header.Int("FamilyInternalNo") * 100 + members.Count() * 10 + lines.Count(), 131);
    answers.said.clear();
    answers.yes = true;
    header["FamilyInternalNo"] = 2;
    EXPECT_EQ(answers.said.size(), 2);
    // With family 2 there is one member and no line, so 10 + 0.
    EXPECT_EQ(members.Count() * 10 + lines.Count(), 10);
    // Any relationship will do to get past "Relationship must be entered"; one other than head
    // then leads to the check for a family head.
    third["Relationship"] = "O";
    EXPECT_EQ(RefusalOf([&] { group.FormSave(); }), "One member must be selected as Family Head");

    // Records a death claim on a policy of the client. The family, opened afresh, then brings his
    // wife alone.
    AddClaim(Add({}), "DT", {2026, 1, 1}, 1);
    group.FormRefresh();
    group.Set().Current()["FamilyInternalNo"] = 1;
    ASSERT_EQ(members.Count(), 1) << "nothing is planned for the dead";
    EXPECT_EQ(members.At(0).Int("MemberInternalNo"), int(wife));
}

TEST_P(Planning, TwoOfOneNameAreToldApartWhereALineNamesItsHolder)
{
    // Gives both members the same name, so a list showing bare names would have two equal entries.
    // The first half of each pair is the text shown, and that is what has to differ.
    db->Run("update Member set Name = 'Lata Kamble' where FamilyInternalNo = 1");
    for (const auto& [entity, set, column] : {std::tuple{planning::GroupPresentation(), "GroupPresentationDetail", "HolderInternalNo"},
                                              {planning::Planner(), "PlannerNeed", "MemberInternalNo"}}) {
        EntityModule module(*db, entity);
        module.FormRefresh();
        module.Set().Current()["FamilyInternalNo"] = 1;
        const Codes* people = module.Offered(module.Set(set).Add(), column);
        ASSERT_TRUE(people && people->size() == 2) << set;
        EXPECT_NE(people->at(0).first, people->at(1).first) << set;
    }
}

TEST_P(Planning, EachTermOfALineNamesTheAgeAtMaturity)
{
    for (const auto& [entity, set] : {std::pair{planning::GroupPresentation(), "GroupPresentationDetail"}, {planning::Planner(), "PlannerPolicy"}}) {
        EntityModule module(*db, entity);
        module.FormRefresh();
        module.Set().Current()["FamilyInternalNo"] = 1;
        // The line needs its holder before terms are offered, since the label combines the term
        // with the holder's age: 15 years end at 56.
        const Codes* terms = module.Offered(AddLine(module.Set(set), client), "Term");
        ASSERT_TRUE(terms && !terms->empty()) << set;
        EXPECT_EQ(terms->front().first, "15 (age 56)") << set;
    }
}

TEST_P(Planning, AFamilyIsAskedOnceWhoItsMembersAre)
{
    db->Run("update Member set Relationship = null");
    EntityModule group(*db, planning::GroupPresentation()), planner(*db, planning::Planner());
    group.FormRefresh();
    group.Set().Current()["FamilyInternalNo"] = 1;
    RecordSet& members = group.Set("GroupPresentationMember");
    // The relationships are the reverse of those the fixture sets, and they were emptied in the
    // Member table. Finding "WH" in the planner shows that the answer given in the group
    // presentation was carried over.
    members.At(0)["Relationship"] = "W";
    members.At(1)["Relationship"] = "H";
    AddLine(group.Set("GroupPresentationDetail"), client);
    group.FormSave();

    planner.FormRefresh();
    planner.Set().Current()["FamilyInternalNo"] = 1;
    EXPECT_EQ(planner.Set("PlannerMember").At(0).Text("Relationship") + planner.Set("PlannerMember").At(1).Text("Relationship"), "WH");

    // The client now belongs to family 2, while his saved relationship was given for family 1, so
    // it must not come along.
    db->Run("update Member set FamilyInternalNo = 2 where MemberInternalNo = 11");
    planner.FormRefresh();
    planner.Set().Current()["FamilyInternalNo"] = 2;
    ASSERT_EQ(planner.Set("PlannerMember").At(0).Int("MemberInternalNo"), 11);
    EXPECT_EQ(planner.Set("PlannerMember").At(0).Text("Relationship"), "") << "Somebody's wife in one family may be the head of another.";
}

TEST_P(Planning, AFamilyBringsTheProspectsOfItsEarlierDocuments)
{
    // Leaves family 2 without a member of its own. The stranger can then reach the planner only
    // through the group presentation saved for that family.
    db->Run("update Member set FamilyInternalNo = null, Relationship = null where MemberInternalNo = 21");
    EntityModule group(*db, planning::GroupPresentation()), planner(*db, planning::Planner());
    group.FormRefresh();
    group.Set().Current()["FamilyInternalNo"] = 2;
    RecordSet& members = group.Set("GroupPresentationMember");
    // Works whether an empty family brings a blank row to fill in or no row at all.
    const Row prospect = members.Count() ? members.At(0) : members.Add();
    prospect["MemberInternalNo"] = stranger;
    prospect["Relationship"] = "H";
    AddLine(group.Set("GroupPresentationDetail"), stranger);
    group.FormSave();

    planner.FormRefresh();
    planner.Set().Current()["FamilyInternalNo"] = 2;
    ASSERT_EQ(planner.Set("PlannerMember").Count(), 1);
    EXPECT_EQ(planner.Set("PlannerMember").At(0).Int("MemberInternalNo"), stranger);
    EXPECT_EQ(planner.Set("PlannerMember").At(0).Text("Relationship"), "H");
    // Changing to family 1 gives its own two members, without the prospect remembered for family
    // 2.
    planner.Set().Current()["FamilyInternalNo"] = 1;
    EXPECT_EQ(planner.Set("PlannerMember").Count(), 2);
}

TEST_P(Planning, AFamilyBringsNobodyWhoIsNoLongerInUse)
{
    // The wife is still in the family but marked as out of use, so the client comes alone.
    db->Run("update Member set InUse = 0 where MemberInternalNo = 12");
    EntityModule group(*db, planning::GroupPresentation());
    group.FormRefresh();
    group.Set().Current()["FamilyInternalNo"] = 1;
    ASSERT_EQ(group.Set("GroupPresentationMember").Count(), 1);
    EXPECT_EQ(group.Set("GroupPresentationMember").At(0).Int("MemberInternalNo"), client);
}

TEST_P(Planning, ALineNeedsAProposerWhomAMinorDoesNotHave)
{
    constexpr int child = 31;
    AddMember(child, "Asha Patil", {2015, 1, 1});
    EntityModule group(*db, planning::GroupPresentation());
    group.FormRefresh();
    group.Set().Current()["FamilyInternalNo"] = 1;
    RecordSet& lines = group.Set("GroupPresentationDetail");
    // Setting the holder fills in the proposer where the holder can propose for himself. For a
    // child born in 2015 the field stays empty, while the wife becomes her own proposer below.
    EXPECT_FALSE(AddRow(lines, {{"HolderInternalNo", child}}).Has("ProposerInternalNo"));
    const Row line = AddLine(lines, wife);
    EXPECT_EQ(line.Int("ProposerInternalNo"), wife);
    line["ProposerInternalNo"] = QVariant();
    // Emptying the field is allowed while editing; it is Post that insists on a proposer.
    EXPECT_EQ(RefusalOf([&] { lines.Post(line); }), "The Proposer must be chosen under Option");
}

TEST_P(Planning, AGroupIsToldWhoIsTooYoungForAPension)
{
    AddMember(31, "Old Patil", {1954, 6, 10});
    // The client is too young for the pension and draws one objection, the member born in 1954
    // none. The save is not wrapped in RefusalOf because the objection is a message and does not
    // stop it.
    for (const auto& [holder, objections] : {std::pair(client, 1), {31, 0}}) {
        EntityModule group(*db, planning::GroupPresentation());
        group.FormRefresh();
        group.Set().Current()["FamilyInternalNo"] = 1;
        // The member added in this test has no relationship yet, and without one the save would be
        // refused before anything is said about the pension.
        for (const Row& member : group.Set("GroupPresentationMember").Rows())
            if (!member.Has("Relationship")) member["Relationship"] = "O";
        AddRow(group.Set("GroupPresentationDetail"), {{"HolderInternalNo", holder}, {"PlanInternalNo", 842}, {"SumAssured", 3'00'000}});
        answers.said.clear();
        group.FormSave();
        EXPECT_EQ(answers.said.filter("Pension Age Must be >= 60").size(), objections);
    }
}

TEST_P(Planning, WhoLeavesProposesNoLineAndHoldsNoneJointly)
{
    constexpr int child = 31;
    AddMember(child, "Asha Patil", {2015, 1, 1});
    EntityModule group(*db, planning::GroupPresentation());
    group.FormRefresh();
    group.Set().Current()["FamilyInternalNo"] = 1;
    RecordSet &members = group.Set("GroupPresentationMember"), &lines = group.Set("GroupPresentationDetail");
    // Three ways of depending on the client, who is about to leave: he proposes his wife's line,
    // proposes the child's line, and is joint holder of another line of his wife's.
    const Row hers = AddLine(lines, wife), childs = AddLine(lines, child), joint = AddLine(lines, wife);
    // Taken before the rider is written, so the check at the end shows that the line has the
    // premium it had without a rider.
    const Money premium = childs.Amount("Premium");
    for (const Row& line : {hers, childs}) line["ProposerInternalNo"] = client;
    joint["JointHolderInternalNo"] = client;
    lines::PlanLine waived = planning::groupLines.Read(childs);
    waived.Riders = {{.HolderInternalNo = child, .RiderInternalNo = plans::premiumWaiver, .RiderTerm = 7, .RiderPremium = 100}};
    planning::groupLines.Write(childs, waived);
    ASSERT_EQ(group.Set("GroupPresentationRider").Count(), 1);
    // The joint line goes with him, which leaves two of three. His wife takes over as proposer of
    // her own line; the child cannot, so that field is emptied.
    members.Remove(members.Find({{"MemberInternalNo", client}}));
    EXPECT_EQ(lines.Count(), 2);
    EXPECT_EQ(group.Set("GroupPresentationRider").Count(), 0) << "it insured him";
    EXPECT_EQ(childs.Amount("Premium"), premium);
    EXPECT_EQ(hers.Int("ProposerInternalNo"), wife);
    EXPECT_FALSE(childs.Has("ProposerInternalNo")) << "the save asks for another";
}

TEST_P(Planning, TheOtherLinesOfAHolderAreNamedWhereTheyTakeHisAccidentCover)
{
    EntityModule group(*db, planning::GroupPresentation());
    group.FormRefresh();
    group.Set().Current()["FamilyInternalNo"] = 1;
    RecordSet& lines = group.Set("GroupPresentationDetail");
    const Row first = AddLine(lines, client), second = AddLine(lines, client);
    // Each line asks for 80,00,000 on the same life. Together that is 1,60,00,000 against a limit
    // of one crore, 1,00,00,000, so the second is refused until the first is removed.
    for (const Row& line : {first, second}) line["SumAssured"] = Money(80'00'000);
    second["AccidentAmount"] = Money(80'00'000);
    EXPECT_TRUE(RefusalOf([&] { lines.Post(second); }).endsWith("the previous policy(s) and the other plans chosen here"));
    lines.Remove(first);
    EXPECT_EQ(RefusalOf([&] { lines.Post(second); }), "");
}

TEST_P(Planning, ThePoliciesInAPlannerCountOnceInTheCoverOfTheirHolder)
{
    const int policy = Add({.more = {{"AccidentAmount", 60'00'000}}});
    // Raises the sum assured of the stored policy to 60,00,000 to go with its accident cover.
    db->Run("update PolicyProposal set SumAssured = 6000000 where PolicyPropInternalNo = :policy", {{"policy", policy}});
    EntityModule planner(*db, planning::Planner());
    planner.FormRefresh();
    planner.Set().Current()["FamilyInternalNo"] = 1;
    RecordSet& lines = planner.Set("PlannerPolicy");
    const Row offer = AddLine(lines, client), held = lines.At(0);
    offer["SumAssured"] = Money(80'00'000);
    // One crore less the 60,00,000 already held leaves 40,00,000. The policy exists both in the
    // tables and as a line of this planner; counted twice it would use up the whole limit.
    EXPECT_EQ(offer.Amount("AccidentAmount"), 40'00'000) << "of a crore";
    // Changing the mode makes the policy line work out its figures again. Its cover must stay at
    // 60,00,000, so it does not count itself as earlier cover either.
    held["Mode"] = "H";
    EXPECT_EQ(held.Amount("AccidentAmount"), 60'00'000);
}

TEST_P(Planning, AGroupIsSavedOpenedShortenedAndDeleted)
{
    // A copy of the tables to compare with after the delete. The number counters are left out
    // because numbers once taken are not given back.
    const QStringList before = AllCells(*db, {"IdGenerator", "LastTranNo"});
    EntityModule group(*db, planning::GroupPresentation());
    group.FormRefresh();
    RecordSet& lines = group.Set("GroupPresentationDetail");
    group.Set().Current()["FamilyInternalNo"] = 1;
    const Money premium = AddLine(lines, client).Amount("Premium");
    EXPECT_GT(premium, 9'000);
    AddLine(lines, wife);
    // The number shown on a new document is provisional. Another transaction takes it before the
    // save, so the stored document must have the next one.
    const int proposed = group.Set().Current().Int("QuotationNo");
    db->Transaction([&] { db->TakeTransactionNo("GPR"); });    // Another desk is quicker.
    group.FormSave();

    group.FormShowRecord(group.Key());
    // Opening a stored record must not count as an edit, even though rows are filled and figures
    // may be worked out on the way.
    EXPECT_FALSE(group.Changed());
    EXPECT_EQ(group.Set().Current().Int("QuotationNo"), proposed + 1);
    EXPECT_EQ(lines.At(0).Amount("Premium"), premium);
    // Fields that were empty must come back as null and not as 0, which would look like a
    // reference or a choice.
    EXPECT_TRUE(lines.At(0).Value("JointHolderInternalNo").isNull() && lines.At(0).Value("InvestInFund").isNull());
    // Removing the wife also removes her line, so one of the two stored details is left after the
    // save.
    group.Set("GroupPresentationMember").Remove(group.Set("GroupPresentationMember").At(1));
    group.FormSave();
    EXPECT_EQ(db->Int("select count(*) from GroupPresentationDetail"), 1);

    // Writes a term of 0 straight into the table, as the list should show such a term as blank.
    db->Run("update GroupPresentationDetail set Term = 0");
    RecordSet listed(*db, group.entity.list.sql);
    listed.Open({{"sprmName", "%"}});
    EXPECT_TRUE(listed.At(0).Value("Term").isNull()) << "an annuity for life";

    group.FormDelete();
    EXPECT_EQ(Difference(AllCells(*db, {"IdGenerator", "LastTranNo"}), before), "");
}

TEST_P(Planning, OffersFollowABirthDateThatIsPutRightWhileTheyAreOpenAndPoliciesDoNot)
{
    // Makes the premium rise with age in every row, so that a changed birth date is sure to change
    // it. The tariff is kept in memory and has to be dropped for the new amounts to be read.
    db->Run("update BasicPremium set Amount = Amount + Age");
    plans::ForgetTariff();
    // Stores the date and then tells the open documents of it. Without Tell they would not hear of
    // the change, since the update goes directly to the table.
    const auto save = [&](QDate born) {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :client", {{"born", born}, {"client", int(client)}});
        db->Tell({"Member.BirthDate"}, {{"Member", {int(client)}}});
    };
    const auto open = [&](const Entity& document) {
        auto module = MakeModule(*db, document);
        module->FormRefresh();
        module->Set().Current()["FamilyInternalNo"] = 1;
        return module;
    };
    const QDate young(1998, 1, 1), old(1980, 1, 1);
    for (const auto& [document, lines] :
         {std::pair(planning::GroupPresentation(), "GroupPresentationDetail"), {goals::Optara(), "BestCombinationPlan"}}) {
        save(young);
        const auto module = open(document);
        const Row line = AddLine(module->Set(lines), client);
        const Money former = line.Amount("Premium");
        save(old);
        EXPECT_GT(line.Amount("Premium"), former) << lines;
        // A document started after the correction must give the same premium. That shows the open
        // line was priced anew in full, not just moved in the right direction.
        const auto another = open(document);
        EXPECT_EQ(line.Amount("Premium"), AddLine(another->Set(lines), client).Amount("Premium")) << lines;
    }
    // Added after the other two documents are done, so that the planner brings in one policy as
    // its first line and has the new offer after it.
    Add({});
    const auto planner = open(planning::Planner());
    const Row offer = AddLine(planner->Set("PlannerPolicy"), client);
    const Money former = offer.Amount("Premium");
    save(young);
    EXPECT_EQ(planner->Set("PlannerMember").At(0).Date("DOB"), young);
    // The member's date and the offer follow the correction, while the policy keeps the premium of
    // 5,000 that it was sold with.
    EXPECT_EQ(planner->Set("PlannerPolicy").At(0).Amount("Premium"), 5'000);
    EXPECT_LT(offer.Amount("Premium"), former);
}

TEST_P(Planning, OffersFollowABirthDateThatWasPutRightSinceTheyWereSaved)
{
    db->Run("update BasicPremium set Amount = Amount + Age");
    plans::ForgetTariff();
    Add({});    // A policy, which a planner takes as it is.
    for (const auto& [document, lines] : {std::pair(planning::GroupPresentation(), &planning::groupLines),
                                          {goals::Optara(), &goals::combinationLines},
                                          {planning::Planner(), &planning::plannerLines}}) {
        SCOPED_TRACE(qPrintable(document.name));
        // Updates the table without telling anybody, unlike the test before: the correction has to
        // be noticed when the document is next printed or opened.
        const auto isBorn = [&](int year) {
            db->Run("update Member set BirthDate = :born where MemberInternalNo = :client", {{"born", QDate(year, 1, 1)}, {"client", int(client)}});
        };
        isBorn(1998);
        const auto module = MakeModule(*db, document);
        module->FormRefresh();
        const Row row = module->Set().Current();
        row["FamilyInternalNo"] = 1;
        // Each document has a field of its own that must be filled before it can be saved: the
        // combination its plan mix, the planner its rate of return.
        if (document.name == "BestCombination") row["PlanMixInternalNo"] = db->Value("select min(PlanMixInternalNo) from PlanMix");
        if (document.name == "Planner") row["ReturnRate"] = 7;
        AddLine(module->Set(lines->name), client);
        answers.yes = document.name != "Planner";    // No retirement goal
        module->FormSave();
        const auto premiums = [&](const std::vector<lines::PlanLine>& of) {
            QStringList all;
            for (const lines::PlanLine& line : of) all << line.Premium.ToText();
            return all;
        };
        const int key = module->Key().toInt();
        const QStringList former = premiums(lines->Load(key));

        isBorn(1980);
        answers.said.clear();
        // What would be printed is worked out from the stored document while no form shows the new
        // figures. The offer, the last line, must differ from what was saved.
        const QStringList printed = premiums(LinesAsShown(document, *lines, key));
        EXPECT_NE(printed.last(), former.last());
        // Compares everything before the last line. In the planner that is the policy; in the
        // other two there is a single line, so both lists are empty.
        EXPECT_EQ(printed.mid(0, printed.size() - 1), former.mid(0, former.size() - 1)) << "a policy";
        module->FormShowRecord(key);
        // The user is told once that figures have changed. After the save the stored premiums
        // agree with the birth date, so opening the document again says nothing.
        EXPECT_EQ(answers.said, QStringList(putRightSinceSaved));
        module->FormSave();
        EXPECT_EQ(premiums(lines->Load(key)), printed);
        answers.said.clear();
        module->FormShowRecord(key);
        EXPECT_EQ(answers.said, QStringList());
    }
}

// Plan 845 ends at the age of 100, so that another birth date means another term.
TEST_P(Planning, OffersKeepTheRidersChosenWhenABirthDateIsPutRight)
{
    // Replaces the tariff with the sample one and drops the copy in memory, so that the plan and
    // rider used here are priced from it.
    sample::LoadTariff(*db);
    plans::ForgetTariff();
    const QDate right(1991, 10, 10);
    const auto save = [&](const QVariant& born) {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :client", {{"born", born}, {"client", int(client)}});
        db->Tell({"Member.BirthDate"}, {{"Member", {int(client)}}});
    };
    save(right);
    for (const auto& [document, table] : {std::pair(planning::GroupPresentation(), &planning::groupLines),
                                          {goals::Optara(), &goals::combinationLines},
                                          {planning::Planner(), &planning::plannerLines}}) {
        SCOPED_TRACE(qPrintable(document.name));
        const auto module = MakeModule(*db, document);
        module->FormRefresh();
        module->Set().Current()["FamilyInternalNo"] = 1;
        const Row row = AddRow(module->Set(table->name), {{"HolderInternalNo", int(client)}, {"PlanInternalNo", 845}, {"SumAssured", 10'00'000}});
        // The column has a different name in some documents, so the table is asked for it.
        row[table->Column("PremiumPayiTerm")] = 20;
        lines::PlanLine line = table->Read(row);
        line.Riders = {lines::MostOfRider(line, client, 11)};
        // MostOfRider gives the largest rider possible. It is lowered to 2,00,000 so that a rider
        // kept as chosen can be told from one reset to the maximum.
        line.Riders[0].RiderSumAssured = 2'00'000;
        // Written quietly so that the rules do not react to each column while the rider is going
        // in; Reprice then works out the premium once from the finished line.
        row.In().Quietly([&] { table->Write(row, line); });
        lines::Reprice(*table, row);
        const lines::PlanLine chosen = table->Read(row);
        ASSERT_GT(chosen.Premium, 0);
        // Being born a year later means one more year until the age of 100, so the term grows by
        // one. The rider keeps its sum while the premium is worked out for the new age and term.
        save(right.addYears(1));
        const lines::PlanLine now = table->Read(row);
        EXPECT_EQ(now.Term, chosen.Term + 1);
        ASSERT_EQ(now.Riders.size(), 1);
        EXPECT_EQ(now.Riders[0].RiderSumAssured, 2'00'000);
        EXPECT_NE(now.Premium, chosen.Premium);
        save(right);
        // Putting the old date back must restore the figures completely, so nothing may be lost on
        // the way through the wrong one.
        EXPECT_TRUE(lines::HaveSameFigures(table->Read(row), chosen)) << "It was a slip.";
    }
}

TEST_P(Planning, DocumentsOfAFamilyAskForTheirDate)
{
    for (const Entity& document : {planning::GroupPresentation(), goals::Optara(), planning::Planner()}) {
        const auto module = MakeModule(*db, document);
        module->FormRefresh();
        const Row row = module->Set().Current();
        row["FamilyInternalNo"] = 1;
        // Without a plan mix the save could be refused for that, and the test would not get as far
        // as the date.
        if (document.name == "BestCombination") row["PlanMixInternalNo"] = db->Value("select min(PlanMixInternalNo) from PlanMix");
        // The date belongs to the transaction set that goes with the document, not to the
        // document's own row.
        module->Set("InsuranceTransaction").Current()["Date"] = QVariant();
        answers.yes = false;    // No retirement goal
        EXPECT_EQ(RefusalOf([&] { module->FormSave(); }), "Date must have a value") << qPrintable(document.name);
    }
}

TEST_P(Planning, APlannerTakesEachMembersPoliciesOnceAndAsTheyAre)
{
    // A lapsed policy of an old plan, paid quarterly and with an odd rider sum of 777. An offer
    // like that would hardly pass the checks, so it shows whether policies are spared them.
    const int old = Add({.plan = 14, .mode = "Q", .status = "L"});
    Put(*db, "PolicyProposalRider",
        {{"PolicyPropInternalNo", old},
         {"PolicyProposalRiderInternalNo", 1},
         {"RiderInternalNo", 1},
         {"HolderInternalNo", client},
         {"SumAssured", 777}});
    Add({.holder = wife});
    const QStringList before = AllCells(*db, {"IdGenerator", "LastTranNo"});
    EntityModule planner(*db, planning::Planner());
    planner.FormRefresh();
    RecordSet &members = planner.Set("PlannerMember"), &lines = planner.Set("PlannerPolicy");
    planner.Set().Current()["FamilyInternalNo"] = 1;
    // Replacing the wife takes her policy away and leaves one line. Choosing her again must bring
    // it back once, giving two lines and not three.
    members.At(1)["MemberInternalNo"] = stranger;
    EXPECT_EQ(lines.Count(), 1);
    members.At(1)["MemberInternalNo"] = wife;
    ASSERT_EQ(lines.Count(), 2);
    ASSERT_TRUE(planner.Offered(lines.At(1), "PlanInternalNo")) << "an imported line shows its plan by name";

    planner.Set().Current()["ReturnRate"] = 7;
    const Row retirement =
        AddRow(planner.Set("PlannerNeed"), {{"GoalName", "Rest"}, {"MemberInternalNo", client}, {"PaymentType", "A"}, {"RequiredAtAge", 60}});
    planner.Set().Current()["RetirementNeedInternalNo"] = retirement.Value("PlannerNeedInternalNo");
    // Cleared just before the save, so that what is found afterwards can only come from saving and
    // opening the document.
    answers.said.clear();
    answers.yes = true;
    planner.FormSave();
    planner.FormShowRecord(planner.Key());
    EXPECT_EQ(answers.said, QStringList()) << "no check of an offer has run";
    EXPECT_FALSE(planner.Changed());
    const std::vector<lines::PlanLine> stored = planning::plannerLines.Load(planner.Key().toInt());
    ASSERT_EQ(stored.size(), 2u);
    EXPECT_EQ(stored[0].Premium, 5'000);
    EXPECT_EQ(stored[0].Riders.at(0).RiderSumAssured, 777);
    EXPECT_TRUE(stored[1].Riders.empty());

    // A policy is left unchecked only as long as it stays as imported. Once its sum assured is
    // edited, it has to pass the same check as an offer.
    lines.At(1)["SumAssured"] = 1'000;
    EXPECT_TRUE(RefusalOf([&] { lines.Post(lines.At(1)); }).startsWith("Invalid Sum Assured")) << "an edited line is checked";
    planner.FormDelete();
    EXPECT_EQ(Difference(AllCells(*db, {"IdGenerator", "LastTranNo"}), before), "");
}

TEST_P(Planning, ADocumentWhoseHeadWasDeletedStaysInItsRegister)
{
    answers.yes = true;
    // Keeps both documents open beyond the loop, because the head of the family is deleted between
    // saving them and opening them again.
    std::vector<std::unique_ptr<EntityModule>> saved;
    for (const Entity& document : {planning::Planner(), goals::Optara()}) {
        saved.push_back(MakeModule(*db, document));
        EntityModule& module = *saved.back();
        module.FormRefresh();
        const Row header = module.Set().Current();
        header["FamilyInternalNo"] = 1;
        if (document.name == "Planner") {
            header["ReturnRate"] = 7;
            // The need, like the line in the other branch, belongs to the wife, so that something
            // of the document survives when the client is deleted.
            const Row rest =
                AddRow(module.Set("PlannerNeed"), {{"GoalName", "Rest"}, {"MemberInternalNo", wife}, {"PaymentType", "L"}, {"RequiredAtAge", 60}});
            header["RetirementNeedInternalNo"] = rest.Value("PlannerNeedInternalNo");
        } else {
            header["PlanMixInternalNo"] = db->Value("select min(PlanMixInternalNo) from PlanMix");
            AddLine(module.Set("BestCombinationPlan"), wife);
        }
        module.FormSave();
    }
    ledger::spdMember(*db, client);
    for (const auto& module : saved) {
        RecordSet list(*db, module->entity.list.sql);
        // With the head gone the register must list the document under another member. Searching
        // for the wife's name finds it, though saving it again requires a new head.
        list.Open({{"sprmName", "Sunita%"}});
        EXPECT_EQ(list.Count(), 1) << qPrintable(module->entity.name);
        module->FormShowRecord(module->Key());
        EXPECT_EQ(RefusalOf([&] { module->FormSave(); }), "One member must be selected as Family Head");
    }
}

TEST_P(Planning, AnOptaraListsANeedWithNobodyElsesBirthDate)
{
    EntityModule module(*db, goals::Optara());
    module.FormRefresh();
    module.Set().Current()["FamilyInternalNo"] = 1;
    module.Set().Current()["PlanMixInternalNo"] = db->Value("select min(PlanMixInternalNo) from PlanMix");
    // The need is the only entry for a member here; no plan line is added that could supply a name
    // or a birth date.
    AddRow(module.Set("BestCombinationNeed"), {{"GoalName", "Rest"}, {"MemberInternalNo", wife}, {"PaymentType", "L"}, {"RequiredAtAge", 60}});
    module.FormSave();
    // With her date emptied the column must be blank. Showing the client's date beside her name
    // would mean that name and date were taken from different members.
    db->Run("update Member set BirthDate = null where MemberInternalNo = :wife", {{"wife", wife}});
    RecordSet list(*db, module.entity.list.sql);
    list.Open({{"sprmName", "%"}});
    EXPECT_TRUE(list.At(0).Text("Name").startsWith("Sunita"));
    EXPECT_FALSE(list.At(0).Has("BirthDate"));
}

TEST_P(Planning, AFundGrowsInAPlannerAsInAGroupPresentation)
{
    std::vector<Money> maturities;
    for (const auto& [entity, set] : {std::pair{planning::Planner(), "PlannerPolicy"}, {planning::GroupPresentation(), "GroupPresentationDetail"}}) {
        EntityModule module(*db, entity);
        module.FormRefresh();
        module.Set().Current()["FamilyInternalNo"] = 1;
        const Row line = AddRow(module.Set(set), {{"HolderInternalNo", int(client)}, {"PlanInternalNo", 835}, {"Term", 15}, {"Premium", 1'00'000}});
        maturities.push_back(line.Amount("MaturityAmount"));
    }
    // Fifteen premiums of 1,00,000 make 15,00,000 paid in. Requiring more than that shows that the
    // fund grows at all, which two equal results alone would not.
    EXPECT_GT(maturities[0], 15'00'000);
    EXPECT_EQ(maturities[0], maturities[1]);
}

TEST_P(Planning, APlannersIncomesNeedsAndTotalsAreKeptInStep)
{
    EntityModule planner(*db, planning::Planner());
    planner.FormRefresh();
    const Row header = planner.Set().Current();
    header["FamilyInternalNo"] = 1;
    header["ReturnRate"] = 7;
    RecordSet &needs = planner.Set("PlannerNeed"), &assets = planner.Set("PlannerAsset");
    const Values his{{"MemberInternalNo", client}};
    // Each row names a set, the values to enter and the message expected. The ages are measured
    // against the client's age of 40, so 39 fails in every case.
    const std::vector<std::tuple<QString, Values, QString>> refused{
        {"PlannerIncome", {{"UptoAge", 60}}, "Invalid Name"},
        {"PlannerIncome", {his[0], {"UptoAge", 39}}, "Income Upto Age must be greater than 40"},
        {"PlannerNeed", {his[0], {"RequiredAtAge", 39}}, "Required at age must be greater than 40"},
        {"PlannerNeed", {his[0], {"RequiredAtAge", 50}, {"PaymentType", "A"}, {"UptoAge", 39}}, "Upto age must be >= 40"}};
    for (const auto& [name, values, message] : refused) {
        const Row row = AddRow(planner.Set(name), values);
        EXPECT_EQ(RefusalOf([&] { row.In().Post(row); }), message);
        // The refused row is removed, or it would be checked again when the whole planner is saved
        // further down.
        row.In().Remove(row);
    }

    for (const int value : {1'000, 200}) AddRow(assets, {{"AssetName", "Cash"}, {"AssetType", "CAS"}, {"PresentValue", value}});
    // The total has to fall when an asset is removed: 1,000 + 200 - 1,000 leaves 200.
    assets.Remove(assets.At(0));
    EXPECT_EQ(header.Amount("AssetPresentValue"), 200);

    QString focus;
    // Besides refusing, the save says which field needs attention, so the callback catches the
    // name of the field that should get the focus.
    EXPECT_FALSE(Try([&] { planner.FormSave(); }, [&](const QString& field) { focus = field; }));
    EXPECT_EQ(focus, "RetirementNeedInternalNo");
    EXPECT_EQ(answers.said.size(), 1);

    const Row need = AddRow(needs, {{"GoalName", "Rest"}, {"MemberInternalNo", wife}, {"PaymentType", "L"}, {"RequiredAtAge", 41}, {"UptoAge", 80}});
    // A goal paid as a lump sum has no end age, so posting it empties the 80 entered.
    needs.Post(need);
    EXPECT_FALSE(need.Has("UptoAge"));
    header["RetirementNeedInternalNo"] = need.Value("PlannerNeedInternalNo");
    // Premiums are to be paid until the year before the goal. For a goal at 41 that is 40, which
    // is not above 40; for the goal at 60 below it is 59.
    EXPECT_EQ(RefusalOf([&] { planner.FormSave(); }), "Premium Payment upto must be > 40");
    const Row later = AddRow(needs, {{"GoalName", "Travel"}, {"MemberInternalNo", client}, {"PaymentType", "L"}, {"RequiredAtAge", 60}});
    header["RetirementNeedInternalNo"] = later.Value("PlannerNeedInternalNo");
    EXPECT_EQ(header.Int("PremiumPaymentUpto"), 59) << "it goes with the goal chosen";
    // Returns to the wife's goal before the other one is removed, so that the choice depends on
    // her when she leaves.
    header["RetirementNeedInternalNo"] = need.Value("PlannerNeedInternalNo");
    needs.Remove(later);

    // Removing the member takes her goal along, and the header must then let go of the goal it had
    // chosen.
    planner.Set("PlannerMember").Remove(planner.Set("PlannerMember").At(1));
    EXPECT_EQ(needs.Count(), 0);
    EXPECT_FALSE(header.Has("RetirementNeedInternalNo"));
}

TEST_P(Planning, APlannerKeepsTheRetirementGoalChosenWhenAnotherLineIsPutRight)
{
    EntityModule planner(*db, planning::Planner());
    planner.FormRefresh();
    planner.Set().Current()["FamilyInternalNo"] = 1;
    planner.Set().Current()["ReturnRate"] = 7;
    RecordSet& needs = planner.Set("PlannerNeed");
    const auto choose = [&](const QString& goal, int age) {
        const Row need = AddRow(needs, {{"GoalName", goal}, {"MemberInternalNo", client}, {"PaymentType", "L"}, {"RequiredAtAge", age}});
        planner.Set().Current()["RetirementNeedInternalNo"] = need.Value("PlannerNeedInternalNo");
    };
    choose("Rest", 60);
    answers.yes = true;
    // Saves with the first goal chosen, so that a stored choice exists to which a later edit might
    // wrongly fall back.
    planner.FormSave();
    const Row asset = AddRow(planner.Set("PlannerAsset"), {{"AssetName", "Cash"}, {"AssetType", "CAS"}, {"PresentValue", 1'000}});
    choose("Travel", 65);
    // Edits a line that is already stored while the goal just chosen is still new. The header must
    // go on pointing to "Travel".
    asset["PresentValue"] = 2'000;
    // Looks the goal up by the number in the header, so the check depends on the two agreeing and
    // not on what that number is.
    const auto chosen = [&] { return needs.Find({{"PlannerNeedInternalNo", planner.Set().Current().Value("RetirementNeedInternalNo")}}); };
    EXPECT_EQ(chosen().Text("GoalName"), "Travel");
    choose("Garden", 70);
    EXPECT_EQ(chosen().Text("GoalName"), "Garden") << "a second new one";
}

TEST_P(Planning, ACombinationKeepsThePlanOfANewGoalWhenAnotherFieldIsPutRight)
{
    EntityModule mix(*db, planning::PlanMix());
    mix.FormRefresh();
    const Row header = mix.Set().Current();
    header["Name"] = "Goals";
    header["Category"] = "Own";
    header["MultiPlanTemplate"] = true;
    header["BasedOn"] = "N";
    header["GivePlanTo"] = "H";
    AddRow(mix.Set("PlanMixDetail"), {{"PlanInternalNo", 814}, {"Relationship", "H"}});
    mix.FormSave();
    const Row stored = mix.Set().Current();
    stored["Category"] = "Chidl";
    // Added between the misspelt category and its correction, so the goal and its plan are not yet
    // stored when the header changes.
    const Row goal = AddRow(mix.Set("PlanMixNeed"), {{"GoalName", "College"}, {"Relationship", "H"}, {"RequiredAtAge", 50}});
    AddRow(mix.Set("PlanMixNeedDetail"), {{"PlanMixNeedInternalNo", goal.Value("PlanMixNeedInternalNo")}, {"PlanInternalNo", 814}});
    stored["Category"] = "Child";
    const Row pair = mix.Set("PlanMixNeedDetail").At(0);
    // The two numbers are compared with each other, as the goal may have another number than it
    // had when the pair was added. What counts is that the pair still finds it.
    EXPECT_EQ(pair.Value("PlanMixNeedInternalNo"), mix.Set("PlanMixNeed").At(0).Value("PlanMixNeedInternalNo"));
    EXPECT_EQ(pair.Int("PlanInternalNo"), 814);
}

TEST_P(Planning, AMixIsSavedOnlyWithSharesThatFitItsType)
{
    const char* percent = "PremiumAllocationPercentage";
    // Each pair becomes a line of its own, so "100% and an SA share of 50" means two plans with
    // one share each. For type P the percentages must make 100: 40 + 35 + 25 passes, 40 + 35 = 75
    // does not, and neither does having no plan.
    const std::vector<std::tuple<QString, Values, QString>> cases{
        {"P", {{percent, 40}, {percent, 35}, {percent, 25}}, ""},
        {"P", {{percent, 40}, {percent, 35}}, "Total of Premium Allocation must be 100%"},
        {"P", {}, "Total of Premium Allocation must be 100%"},
        {"P", {{percent, 100}, {"SAPercentage", 50}}, "YOu have entered Premuim(%) in 1 plans and SA(%) in 1 plans"},
        {"P", {{percent, 100}, {"SA", 50'000}}, "If you are entering Sum Assured"},
        {"P", {{percent, 100}, {"Priority", 1}}, "Under Premium Based Combination"},
        {"N", {{"SA", 50'000}}, "Under Need Based Combination"},
        {"N", {{"Priority", 1}}, ""}};
    for (int number = 0; const auto& [type, shares, message] : cases) {
        EntityModule mix(*db, planning::PlanMix());
        mix.FormRefresh();
        const Row header = mix.Set().Current();
        for (const auto& [column, value] : Values{{"Name", "Mix " + QString::number(++number)}, {"Category", "Own"}, {"BasedOn", type}})
            header[column] = value;
        for (const auto& share : shares) AddRow(mix.Set("PlanMixDetail"), {{"PlanInternalNo", 814}, share});
        if (message.isEmpty()) {
            // For a mix that is otherwise valid, tries the save without a report template first;
            // ticking one below removes that obstacle.
            EXPECT_TRUE(RefusalOf([&] { mix.FormSave(); }).startsWith("Atleast one Report Template"));
        }
        header["MultiPlanTemplate"] = true;
        const QString refusal = RefusalOf([&] { mix.FormSave(); });
        // Messages are compared by their beginning. An expected message of "" is compared in full,
        // since every text begins with nothing and any refusal would pass.
        EXPECT_EQ(message.isEmpty() ? refusal : refusal.left(message.size()), message) << number;
    }
    EntityModule mix(*db, planning::PlanMix());
    mix.FormRefresh();
    EXPECT_THAT(RefusalOf([&] {
                    // A negative share is refused while it is typed, so AddRow itself is inside
                    // RefusalOf and no save is needed.
                    AddRow(mix.Set("PlanMixDetail"), {{"PlanInternalNo", 814}, {percent, -50}});
                }).toStdString(),
                testing::EndsWith("can't be less than 0"));
}

TEST_P(Planning, AMixFollowsItsTypeAndOffersThePlansThatServeAGoal)
{
    EntityModule mix(*db, planning::PlanMix());
    mix.FormRefresh();
    const Row header = mix.Set().Current();
    RecordSet& lines = mix.Set("PlanMixDetail");
    header["BasedOn"] = "P";
    EXPECT_EQ(header.Amount("Variance"), 0);
    AddRow(lines, {{"PlanInternalNo", 814}, {"PremiumAllocationPercentage", 60}, {"Relationship", "H"}});
    const Row second = AddRow(lines, {{"PlanInternalNo", 832}, {"Relationship", "C"}});
    // A new line is offered what is left of the 100: 100 - 60 = 40. After it is raised to 50 the
    // shares come to 110, and the next line gets 0 instead of -10.
    EXPECT_EQ(second.Amount("PremiumAllocationPercentage"), 40);
    second["PremiumAllocationPercentage"] = 50;
    EXPECT_EQ(AddRow(lines, {{"PlanInternalNo", 815}, {"Relationship", "W"}}).Amount("PremiumAllocationPercentage"), 0);
    // A mix based on needs has no premium shares, so those already entered are emptied.
    header["BasedOn"] = "N";
    EXPECT_FALSE(second.Has("PremiumAllocationPercentage"));

    const Row goal = AddRow(mix.Set("PlanMixNeed"), {{"GoalName", "College"}, {"Relationship", "C"}});
    const Row pair = AddRow(mix.Set("PlanMixNeedDetail"), {{"PlanMixNeedInternalNo", goal.Value("PlanMixNeedInternalNo")}});
    // Plans 814, 832 and 815 are meant for relationships H, C and W, and the goal is the child's.
    // The setting decides which of them may serve it: H gives the head's plan, O the one of the
    // goal's own member, P both of these, and L the whole list.
    for (const auto& [holder, expected] : {std::pair{"H", "814"}, {"P", "814 832"}, {"O", "832"}, {"L", "814 832 815"}}) {
        header["GivePlanTo"] = holder;
        QStringList offered;
        for (const auto& plan : *mix.Offered(pair, "PlanInternalNo")) offered << plan.second.toString();
        EXPECT_EQ(offered.join(' '), expected);
    }
    goal.In().Remove(goal);
    header["AllPlan"] = true;
    // Adding the two counts and expecting 0 requires both lists to be empty, since a mix of all
    // plans has none picked by hand.
    EXPECT_EQ(lines.Count() + mix.Set("PlanMixNeedDetail").Count(), 0);
    header["BasedOn"] = "P";
    EXPECT_FALSE(header.Bit("AllPlan")) << "a premium is shared among plans of its own";

    // Marks the stored mixes as supplied with the system, directly in the table, and opens one of
    // them to see that it cannot be deleted.
    db->Run("update PlanMix set IsSystem = 1");
    mix.FormShowRecord(db->Value("select min(PlanMixInternalNo) from PlanMix"));
    EXPECT_EQ(RefusalOf([&] { mix.FormDelete(); }), "Combination Can not be deleted as it is system combination");
}
