#include "ledger/Book.h"
#include "ledger/Deletes.h"
#include "support/Cells.h"

// Asha, her husband Bharat and their daughter Chitra: who has died, and what becomes of the policies that they hold.
class Deaths : public LedgerTest {
protected:
    Deaths()
    {
        for (const auto& [key, name] : {std::pair(2, "Bharat"), {3, "Chitra"}})
            Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"BirthDate", D("1.1.1978")}});
    }
    int Dies(int member, QDate date)
    {
        const int own = Policy("Y", D("1.1.2015"), 20, 1'000, D("1.1.2030"), {{"HolderInternalNo", member}});
        return Enter("Maturity", "CLA", date, {{"PolicyPropInternalNo", own}, {"MaturityType", "DT"}});
    }
    int Insure(int plan, const std::vector<int>& family, Values more = {})
    {
        const int policy = Policy("Y", D("1.6.2020"), 20, 1'000, D("1.6.2030"), Or(std::move(more), {{"PlanInternalNo", plan}}));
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
    EXPECT_EQ(all(), "1.3.2024 1.3.2024, 1.3.2024 none, none none, 1.3.2024 none, none none");
    const int second = Dies(2, D("1.5.2024"));
    EXPECT_EQ(all(), "1.3.2024 1.3.2024, 1.3.2024 1.5.2024, 1.5.2024 1.5.2024, 1.3.2024 1.5.2024, 1.5.2024 1.5.2024");

    Change("InsuranceTransaction", second, {{"Date", D("1.2.2024")}});
    EXPECT_EQ(all(), "1.3.2024 1.3.2024, 1.2.2024 1.3.2024, 1.3.2024 1.3.2024, 1.3.2024 1.3.2024, 1.2.2024 1.2.2024");
    ledger::Delete{"Maturity"}(*db, first);
    EXPECT_EQ(all(), "none none, 1.2.2024 none, none none, none none, 1.2.2024 1.2.2024");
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
    Change("Client", 1, {{"Relation", "Wife"}});
    EXPECT_EQ(widow(), "Asha");
    Change("Client", 3, {{"Relation", "Self"}});
    Change("Client", 1, {{"Relation", "Mother"}});
    EXPECT_EQ(widow(), "Asha") << "Her daughter has become the head.";
    ledger::Delete{"Maturity"}(*db, claim);
    EXPECT_EQ(widow(), "") << "He lives.";
}
