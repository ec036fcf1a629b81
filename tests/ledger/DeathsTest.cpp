/*
 * Checks what entering, moving and deleting a death claim does to the dates of other policies and
 * to the mark WidowOf on other members. Dies records a death as a claim on a policy made just for
 * that, Insure makes the policies to be watched, and Left reads back their two dates. The tests
 * then correct a date, a relation or a family and read again, because a later change has to be
 * worked in as well as the claim itself.
 */
#include "ledger/Book.h"
#include "ledger/Deletes.h"
#include "support/Cells.h"

// Asha, her husband Bharat and their daughter Chitra: who has died, and what becomes of the policies that they hold.
class Deaths : public LedgerTest {
protected:
    Deaths()
    {
        // Asha is member 1 and is already in the database. The tests use 1, 2 and 3 as plain
        // numbers, so these must stay.
        for (const auto& [key, name] : {std::pair(2, "Bharat"), {3, "Chitra"}})
            Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"BirthDate", D("1.1.1978")}});
    }
    // The claim goes on a policy of its own, so that the policies a test watches have none. What
    // comes back is the number of the claim's transaction, by which a test moves its date or
    // deletes it.
    int Dies(int member, QDate date)
    {
        const int own = Policy("Y", D("1.1.2015"), 20, 1'000, D("1.1.2030"), {{"HolderInternalNo", member}});
        return Enter("Maturity", "CLA", date, {{"PolicyPropInternalNo", own}, {"MaturityType", "DT"}});
    }
    int Insure(int plan, const std::vector<int>& family, Values more = {})
    {
        const int policy = Policy("Y", D("1.6.2020"), 20, 1'000, D("1.6.2030"), Or(std::move(more), {{"PlanInternalNo", plan}}));
        // Ten times the policy plus the life keeps the rows apart while lives are below 10: policy
        // 12 with lives 1 and 2 gives 121 and 122.
        for (const int life : family)
            Put(*db, "PolicyProposalHolder",
                {{"PolicyPropInternalNo", policy}, {"PolicyProposalHolderInternalNo", 10 * policy + life}, {"HolderInternalNo", life}});
        return policy;
    }
    // The day that has ended it, and that after which it pays nobody.
    QString Left(int policy)
    {
        const Values key{{"key", policy}};
        return Shown(db->Date("select EndedOn from PolicyProposal where PolicyPropInternalNo = :key", key)) + ' ' +
               Shown(db->Date("select PaysUntil from PolicyProposal where PolicyPropInternalNo = :key", key));
    }
};
BOTH_ENGINES(Deaths);

TEST_P(Deaths, EndThePoliciesOfTheirLives)
{
    const int own = Insure(14, {}), couples = Insure(89, {}, {{"JointHolderInternalNo", 2}}), health = Insure(902, {1, 2}),
              funds = Insure(197, {1, 2}), husbands = Insure(14, {}, {{"HolderInternalNo", 2}});
    const auto all = [&] { return QStringList{Left(own), Left(couples), Left(health), Left(funds), Left(husbands)}.join(", "); };
    EXPECT_EQ(all(), "none none, none none, none none, none none, none none");
    const int first = Dies(1, D("1.3.2024"));
    // Couples and funds have ended but may still pay while Bharat lives, health goes on for him,
    // and his own policy isn't touched.
    EXPECT_EQ(all(), "1.3.2024 1.3.2024, 1.3.2024 none, none none, 1.3.2024 none, none none");
    const int second = Dies(2, D("1.5.2024"));
    EXPECT_EQ(all(), "1.3.2024 1.3.2024, 1.3.2024 1.5.2024, 1.5.2024 1.5.2024, 1.3.2024 1.5.2024, 1.5.2024 1.5.2024");

    // Now Bharat has died a month before Asha. Couples ends with the first death, on 1.2.2024, but
    // funds stays at 1.3.2024: it ends with its holder, whoever dies first.
    Change("InsuranceTransaction", second, {{"Date", D("1.2.2024")}});
    EXPECT_EQ(all(), "1.3.2024 1.3.2024, 1.2.2024 1.3.2024, 1.3.2024 1.3.2024, 1.3.2024 1.3.2024, 1.2.2024 1.2.2024");
    // Asha is alive again, so dates that came from her death must be cleared. Couples keeps its
    // end from Bharat's death, but has no last day of payment while she lives.
    ledger::Delete{"Maturity"}(*db, first);
    EXPECT_EQ(all(), "none none, 1.2.2024 none, none none, none none, 1.2.2024 1.2.2024");
    // A claim on the policy itself takes away both dates that the death had given it, 1.2.2024 and
    // 1.2.2024.
    Enter("Maturity", "CLA", D("1.6.2024"), {{"PolicyPropInternalNo", husbands}, {"MaturityType", "DT"}});
    EXPECT_EQ(Left(husbands), "none none") << "It is claimed.";
}

TEST_P(Deaths, LeaveAWidowOnceSheIsKnownToBeHis)
{
    const auto widow = [&] { return RowsOf(*db, "select Name from Member where WidowOf = 2").join(' '); };
    db->Run("update Member set FamilyInternalNo = 7");
    for (const auto& [member, relation] : {std::pair(1, ""), {2, "Self"}, {3, "Daughter"}})
        Put(*db, "Client", {{"MemberInternalNo", member}, {"Relation", relation}});
    const int claim = Dies(2, D("1.3.2024"));
    EXPECT_EQ(widow(), "");
    // The claim is already entered, so here the change of the relation has to set the mark.
    Change("Client", 1, {{"Relation", "Wife"}});
    EXPECT_EQ(widow(), "Asha");
    Change("Client", 3, {{"Relation", "Self"}});
    Change("Client", 1, {{"Relation", "Mother"}});
    EXPECT_EQ(widow(), "Asha") << "Her daughter has become the head.";
    ledger::Delete{"Maturity"}(*db, claim);
    EXPECT_EQ(widow(), "") << "He lives.";
}

// Each of them in one family, and whom a death widows.
TEST_P(Deaths, LeaveWhoWasMarriedToThem)
{
    struct Relative {
        const char *name, *sex, *relation;
        int born;
        const char* wedding;
    };
    const char *early = "1.5.1975", *late = "1.5.2004";
    const Relative father{"Father", "M", "Self", 1950, early}, mother{"Mother", "F", "Wife", 1954, early}, undated{"Father", "M", "Self", 1950, ""},
        son{"Son", "M", "Son", 1978, late}, sonsWife{"Son's wife", "F", "Wife", 1980, ""}, uncle{"Uncle", "M", "Brother", 1953, early},
        aunt{"Aunt", "F", "Sister-in-law", 1951, early}, youngMother{"Mother", "F", "Mother", 1961, ""};
    // Works on a copy, so the people above stay as they are for the other cases. Unless a wedding
    // is passed, the copy loses its own: now(mother, "Wife") no longer has 1.5.1975.
    const auto now = [](Relative one, const char* relation, const char* wedding = "") {
        one.relation = relation;
        one.wedding = wedding;
        return one;
    };
    // The first in each list dies. Where all four share 1.5.1975, the relations pair them: Wife
    // with Self, Sister-in-law with Brother. In the fourth case the mother has lost her day while
    // the aunt still shares the father's, and being his Wife counts for more.
    const std::vector<std::pair<std::vector<Relative>, const char*>> cases{
        {{father, mother, uncle, aunt}, "Mother"},    // The brothers have married on one day.
        {{uncle, father, mother, aunt}, "Aunt"},
        {{aunt, father, mother, uncle}, "Uncle"},
        {{father, now(mother, "Wife"), uncle, aunt}, "Mother"},
        {{undated, son, sonsWife}, ""},
        {{undated, now(son, "Self"), sonsWife}, ""},
        {{now(mother, "Self"), son, sonsWife}, ""},
        {{undated, now(son, "Self"), sonsWife, now(mother, "Mother")}, "Mother"},
        {{undated, now(mother, "Self"), son}, "Mother"},
        {{undated, now(mother, "Self", late), son}, ""},    // She shares that day with him.
        {{father, now(mother, "Wife", "1.5.1985")}, ""},
        {{father, now(mother, "Wife", "2.5.1975")}, "Mother"},    // a slip
        {{now(mother, "Wife"), undated}, "Father"},
        {{youngMother, now(son, "Self")}, ""},
        {{now(son, "Self"), youngMother}, ""}};
    int key = 100;
    for (const auto& [relatives, widow] : cases) {
        // Numbers run on from case to case: the first has family 100 and members 101 to 104, of
        // whom 101 dies, the second has family 104 and members from 105. So no case meets the
        // relatives of another.
        const int dead = key + 1, family = key;
        for (const Relative& one : relatives) {
            Put(*db, "Member",
                {{"MemberInternalNo", ++key},
                 {"Name", one.name},
                 {"BirthDate", QDate(one.born, 1, 1)},
                 {"Sex", one.sex},
                 {"FamilyInternalNo", family}});
            Put(*db, "Client", {{"MemberInternalNo", key}, {"Relation", one.relation}, {"WeddingAnniversary", D(one.wedding)}});
        }
        Dies(dead, D("1.3.2024"));
        EXPECT_EQ(RowsOf(*db, "select Name from Member where WidowOf = " + QString::number(dead)).join(' '), widow) << family;
    }
}

// His mother is the nominee of a policy from before his marriage.
TEST_P(Deaths, LeaveTheWifeAsAWidowWhoeverIsTheNominee)
{
    Put(*db, "Family", {{"FamilyInternalNo", 7}});
    for (const auto& [member, sex, relation, born, wedding] :
         {std::tuple(1, "F", "Mother", "1.1.1964", ""), {2, "M", "Self", "1.1.1981", "1.5.2004"}, {3, "F", "Wife", "1.1.1983", "1.5.2004"}}) {
        Change("Member", member, {{"FamilyInternalNo", 7}, {"Sex", sex}, {"BirthDate", D(born)}});
        Put(*db, "Client", {{"MemberInternalNo", member}, {"Relation", relation}, {"WeddingAnniversary", D(wedding)}});
    }
    // Taken out in 2002, before the wedding of 1.5.2004, which only Chitra shares with him here.
    // Being named in a policy must not make Asha his widow.
    Policy("Y", D("1.1.2002"), 30, 1'000, D("1.1.2030"), {{"HolderInternalNo", 2}, {"Nominee", "Asha"}});
    Dies(2, D("1.3.2024"));
    EXPECT_EQ(RowsOf(*db, "select Name from Member where WidowOf = 2").join(' '), "Chitra");
}

// She moves to her children, or comes to live with them later, or stands in the book twice.
TEST_P(Deaths, LeaveAWidowWhereverSheIsWritten)
{
    const auto widow = [&] { return RowsOf(*db, "select Name from Member where WidowOf = 2").join(' '); };
    for (const int family : {7, 8}) Put(*db, "Family", {{"FamilyInternalNo", family}});
    // Bharat is alone in family 7 and the others are in 8, so the claim finds no wife beside him.
    db->Run("update Member set FamilyInternalNo = case MemberInternalNo when 2 then 7 else 8 end");
    for (const auto& [member, relation] : {std::pair(1, "Wife"), {2, "Self"}, {3, "Mother"}})
        Put(*db, "Client", {{"MemberInternalNo", member}, {"Relation", relation}});
    Dies(2, D("1.3.2024"));
    EXPECT_EQ(widow(), "");
    Change("Member", 1, {{"FamilyInternalNo", 7}});
    EXPECT_EQ(widow(), "Asha");
    // He is still the head of family 7, so a Sister there can't be his wife. That differs from the
    // Mother above, whose daughter had become the head.
    Change("Client", 1, {{"Relation", "Sister"}});
    EXPECT_EQ(widow(), "") << "It was a slip.";
    Change("Client", 1, {{"Relation", "Wife"}});
    // Leaving his family doesn't take away a mark that she already has.
    Change("Member", 1, {{"FamilyInternalNo", 8}});
    EXPECT_EQ(widow(), "Asha");
    // Member 3 takes the place of member 1, and the mark has to move along with her.
    ledger::spuPolicyProposalHolder(*db, 1, 3, true);
    EXPECT_EQ(widow(), "Chitra") << "as she is called in the other record";
    Change("Member", 3, {{"FamilyInternalNo", 7}});
    Put(*db, "Member", {{"MemberInternalNo", 4}, {"Name", "Ch."}, {"BirthDate", D("1.1.1978")}, {"FamilyInternalNo", 7}});
    Put(*db, "Client", {{"MemberInternalNo", 4}, {"Relation", "Wife"}});
    // The marked record goes, so the mark must pass to member 4, the Wife who is left in his
    // family.
    ledger::spdMember(*db, 3);
    EXPECT_EQ(widow(), "Ch.") << "Of two records one was deleted.";
}
