#include "ledger/AgencyPerformance.h"
#include "ledger/Book.h"
#include "ledger/Deletes.h"

class Members : public LedgerTest {
protected:
    int Member(const char* name, Values more = {})
    {
        const int key = db->GetNextId("Member");
        Put(*db, "Member", Or(more, {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"BirthDate", D("1.1.1980")}}));
        return key;
    }
    int Count(const QString& table, const QString& where = "1 = 1") { return db->Int("select count(*) from " + table + " where " + where); }
};
BOTH_ENGINES(Members);

TEST_P(Members, EverythingGoesToAnotherMember)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    const int from = Member("Asha R."), to = Member("Asha Rao");
    Put(*db, "Client", {{"MemberInternalNo", from}, {"EmploymentType", "PRO"}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", to}});
    const int own = Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"), {{"HolderInternalNo", from}, {"ProposerInternalNo", to}});
    for (const int member : {from, to})
        Put(*db, "PolicyProposalHolder", {{"PolicyPropInternalNo", own}, {"PolicyProposalHolderInternalNo", member}, {"HolderInternalNo", member}});
    Put(*db, "PlannerMember", {{"PlannerInternalNo", 5}, {"PlannerMemberInternalNo", 1}, {"MemberInternalNo", from}});
    Put(*db, "FamilyHistory", {{"FamilyHistoryInternalNo", 1}, {"MemberInternalNo", from}});

    ledger::spuPolicyProposalHolder(*db, from, to, true);
    EXPECT_EQ(db->Int("select HolderInternalNo from PolicyProposal"), to);
    EXPECT_EQ(Count("PolicyProposalHolder"), 1);
    EXPECT_EQ(db->Int("select MemberInternalNo from PlannerMember"), to);
    EXPECT_EQ(Count("Member", "MemberInternalNo > 1"), 1);
    EXPECT_EQ(Count("FamilyHistory"), 0);
    EXPECT_EQ(Count("ProspectiveClient"), 0);    // he is a client now, with his addresses
    EXPECT_EQ(db->Int("select MemberInternalNo from Client"), to);
    EXPECT_EQ(Count("Address", "AddressInternalNo in (select OfficeAddressInternalNo from Client) or AddressInternalNo in (select "
                               "PermanentAddressInternalNo from Client)"),
              2);
}

TEST_P(Members, AProspectWhoTakesOverStaysInSight)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    const int client = Member("Asha R.", {{"FamilyInternalNo", 7}}), prospect = Member("Asha Rao"), twice = Member("A. Rao");
    Put(*db, "Client", {{"MemberInternalNo", client}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", prospect}, {"Cellular", "5767"}, {"WeddingAnniversary", D("3.2.2015")}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", twice}});

    ledger::spuPolicyProposalHolder(*db, twice, prospect, true);
    EXPECT_EQ(db->Int("select ProspectiveClientInternalNo from ProspectiveClient"), prospect);

    ledger::spuPolicyProposalHolder(*db, client, prospect, true);
    EXPECT_EQ(db->Value("select Cellular from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo "
                        "join Address on AddressInternalNo = OfficeAddressInternalNo where FamilyInternalNo = 7 and Married = 1"),
              "5767");
}

TEST_P(Members, OneRowWithWhatIsKeptOfTheClient)
{
    db->Run("update Member set EmploymentType = 'SEL'");
    EXPECT_FALSE(ledger::splMember(*db, 1)->At(0).Has("EmploymentType"));
    Put(*db, "Client", {{"MemberInternalNo", 1}, {"EmploymentType", "PRO"}});
    const auto member = ledger::splMember(*db, 1);
    EXPECT_EQ(member->At(0).Text("EmploymentType"), "PRO");
    EXPECT_EQ(member->At(0).Date("BirthDate"), D("1.1.1980"));
    EXPECT_EQ(member->At(0).Int("MemberInternalNo"), 1);
    EXPECT_EQ(ledger::splMember(*db, 99)->Count(), 0);
}

TEST_P(Members, AFamilyGoesToAnother)
{
    for (const int family : {1, 2}) {
        Put(*db, "Address", {{"AddressInternalNo", family}});
        Put(*db, "Family", {{"FamilyInternalNo", family}, {"AddressInternalNo", family}});
    }
    db->Run("update Member set FamilyInternalNo = 1");
    ledger::spTransferFamily(*db, 1, 1, true);
    EXPECT_EQ(Count("Family"), 2);
    ledger::spTransferFamily(*db, 1, 2, true);
    EXPECT_EQ(db->Int("select FamilyInternalNo from Member"), 2);
    EXPECT_EQ(Count("Family"), 1);
    EXPECT_EQ(Count("Address", "AddressInternalNo < 3"), 1);
}

TEST_P(Members, WhatAnAgencyDidInSevenYears)
{
    db->Run("delete from Agency");
    for (const int agency : {7, 8, 9})
        Put(*db, "Agency",
            {{"AgencyInternalNo", agency},
             {"AgencyCode", QString::number(agency)},
             {"AgencyName", agency == 7   ? "Others"
                            : agency == 8 ? "Zeal"
                                          : "Amber"},
             {"AgentSince", agency == 9 ? QVariant(D("1.7.2010")) : QVariant()}});
    const Values amber{{"AgencyInternalNo", 9}};
    const int policy = Policy("Y", D("15.5.2022"), 20, 5'000, D("15.5.2023"), amber);
    Policy("H", D("15.5.2022"), 20, 1'000, D("15.11.2024"), amber);
    Deposit(policy, D("2.6.2024"), 1);
    Put(*db, "Commission", {{"CommissionInternalNo", 900}, {"AgencyInternalNo", 9}, {"Month", "MAY"}, {"Year", 2024}});
    for (const char* due : {"15.4.2023", "15.5.2023"})
        Put(*db, "CommissionDetail",
            {{"CommissionDetailInternalNo", D(due).month()},
             {"CommissionInternalNo", 900},
             {"PolicyPropInternalNo", policy},
             {"DueDate", D(due)},
             {"CommissionAmount", D(due).month() * 10}});

    const auto both = ledger::spAgencyPerformance(*db, 0, true);
    ASSERT_EQ(both.size(), 14u);
    EXPECT_EQ(both[0].YearNo + both[0].AgencyName + both[1].AgencyName + both[13].YearNo, "2018-19AmberZeal2024-25");
    const ledger::AgencyYear &begun = both[8], &now = both[12];
    EXPECT_EQ(begun.YearNo, "2022-23");
    EXPECT_EQ(begun.NoOfPolicy, 2);
    EXPECT_EQ(begun.NoOfLives, 1);
    EXPECT_EQ(begun.TotalSumAssured, Money(200'000));
    EXPECT_EQ(begun.FPI, Money(6'000));
    EXPECT_EQ(begun.TotalPremium, Money(5'000 + 2 * 1'000));
    EXPECT_EQ(now.TotalPremium, Money(5'000 + 1'000));    // the deposit, and the half year of May 2024
    EXPECT_EQ(now.SumComm1, Money(40));
    EXPECT_EQ(now.SumComm2, Money(50));

    const auto own = ledger::spAgencyPerformance(*db, 9, false);    // July to June
    ASSERT_EQ(own.size(), 7u);
    EXPECT_EQ(own[6].YearNo, "2023-24");
    EXPECT_EQ(own[4].NoOfPolicy, 2);
}
