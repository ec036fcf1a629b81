/*
 * Checks the rules for companies, agencies and company codes when they are entered, renamed or
 * deleted. Each test puts rows straight into the database, opens a record through EntityModule as
 * a form would, and compares the refusal or the stored values. Several rules depend on policies or
 * proposals that name the record, so those rows must be there before the form acts.
 */
#include "clients/Masters.h"
#include "clients/policies/PolicyBook.h"

class Masters : public PolicyBook {};
BOTH_ENGINES(Masters);

TEST_P(Masters, ACompanyKeepsTheShortNameByWhichOthersKnowIt)
{
    EntityModule company(*db, Company());
    company.FormRefresh();
    // The short name of a new company can still be corrected: the second value replaces the first.
    // Once stored it is the key by which the record is opened, and assigning another is refused at
    // once.
    for (const char* typed : {"GODV", "GODA"}) company.Set().Current()["CompanyShortName"] = typed;
    company.Set().Current()["CompanyName"] = "Godavari General";
    company.Set().Current()["OrderNo"] = 6;
    company.FormSave();

    company.FormShowRecord("GODA");
    EXPECT_EQ(RefusalOf([&] { company.Set().Current()["CompanyShortName"] = "GODX"; }), "The Short Name of a stored company can't be changed");
    company.Set().Current()["CompanyName"] = "Godavari General Insurance";
    company.FormSave();
    EXPECT_EQ(db->Value("select CompanyName from Company where CompanyShortName = 'GODA'").toString(), "Godavari General Insurance");

    // With 0 in place of 6 the company moves to the front, and Value reads the first row of the
    // list.
    db->Run("update Company set OrderNo = 0 where CompanyShortName = 'GODA'");
    EXPECT_EQ(db->Value(Company().list.sql).toString(), "GODA") << "companies stand in the order that the user gave them";
}

// The short name is that of a stored company, and the name was typed for a new one.
TEST_P(Masters, ANewCompanysNameGoesOnlyAfterAQuestion)
{
    EntityModule company(*db, Company());
    company.FormRefresh();
    const Row row = company.Set().Current();
    row["CompanyName"] = "Testco";
    row["CompanyShortName"] = "lic";
    answers.yes = false;
    // Opening LIC would discard the typed name, so the user is asked, and the answer no leaves the
    // new record open.
    EXPECT_FALSE(company.ShowOther("LIC", "CompanyShortName"));
    EXPECT_EQ(answers.said, QStringList("Changes were made. Do you really want to open the other record"));
    // Only the short name is left, and it is that of the company to be opened. The answer is still
    // set to no, so success means that no question stood in the way.
    row["CompanyName"] = QVariant();
    EXPECT_TRUE(company.ShowOther("LIC", "CompanyShortName"));
}

TEST_P(Masters, ASubAgentStaysWhilePoliciesNameHim)
{
    // The two sub agents share a name; only the key tells which of them the policy means.
    for (const int key : {5, 6}) Put(*db, "SubAgency", {{"SubAgencyInternalNo", key}, {"AgencyInternalNo", agency}, {"Name", "Ahire"}});
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "POL"}});
    Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", 900}, {"HolderInternalNo", client}, {"SubAgencyInternalNo", 5}});
    EntityModule module(*db, Agency());
    module.FormShowRecord(agency);
    RecordSet& subAgents = module.Set("SubAgency");
    // The refusal comes on removing the line, not on saving, and leaves the line in the set. So
    // index 1 is still sub agent 6, which no policy names.
    EXPECT_EQ(RefusalOf([&] { subAgents.Remove(subAgents.At(0)); }), "Policy Details exists for this Sub Agency. Can't delete");
    subAgents.Remove(subAgents.At(1));
    EXPECT_EQ(subAgents.Count(), 1);
}

TEST_P(Masters, NoAgencyHasTheNameThatIsNeverShown)
{
    EntityModule module(*db, Agency());
    module.FormShowRecord(agency);
    module.Set().Current()["AgencyName"] = "others";
    // Typing the name is let through; the clash is found on saving.
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Agency Name exists already");
}

// A code that was typed for one policy is not the agency's.
TEST_P(Masters, CorrectedCodesOfAnAgencyReachItsPolicies)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Meena Joshi"}, {"AgencyCode", "0456B"}, {"DOCode", "D12"}});
    db->Run("update Agency set AddressInternalNo = 1");
    int key = 900;
    // Four policies, keys 901 to 904: one with the agency's code, one with a code of its own, one
    // of another agency that happens to carry the same code, and one in the other table. The first
    // entry spells out std::tuple because the type of the braced ones is taken from it.
    for (const auto& [table, agent, code] : {std::tuple("PolicyProposal", agency, "0123A"),
                                             {"PolicyProposal", agency, "0999Z"},
                                             {"PolicyProposal", 2, "0123A"},
                                             {"OtherPolicy", agency, "0123A"}}) {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", ++key}});
        // The key column has a different name in each table, so it is looked up in the schema.
        Values policy{
            {Schema::Get().Find(table)->Keys()[0]->name, key}, {"HolderInternalNo", client}, {"AgencyInternalNo", agent}, {"AgencyCode", code}};
        if (table == QString("PolicyProposal")) policy.push_back({"DOCode", "D12"});
        Put(*db, table, policy);
    }
    EntityModule module(*db, Agency());
    module.FormShowRecord(agency);
    for (const auto& [column, typed] : Values{{"AgencyCode", "0777C"}, {"DOCode", "D45"}, {"LicenceNo", "1"}, {"InUse", false}})
        module.Set().Current().Set(column, typed);
    module.FormSave();
    QStringList codes;
    for (QSqlQuery policy = db->Run("select AgencyCode, DOCode from PolicyProposal order by PolicyPropInternalNo"); policy.next();)
        codes << policy.value(0).toString() + ' ' + policy.value(1).toString();
    // Each code is judged by itself. Policy 902 keeps 0999Z, which never was the agency's, but its
    // D12 was and becomes D45. Policy 903 belongs to agency 2 and keeps both.
    EXPECT_EQ(codes, QStringList({"0777C D45", "0999Z D45", "0123A D12"}));
    EXPECT_EQ(db->Value("select AgencyCode from OtherPolicy"), "0777C");
}

TEST_P(Masters, ACompanysCodeStaysWhileProposalsNameIt)
{
    Put(*db, "CompanyPACode", {{"CompanyPACodeInternalNo", 3}, {"CompanyName", "Ambad Tools"}, {"PACode", "4523"}});
    Put(*db, "Proposal", {{"ProposalInternalNo", 900}, {"HolderInternalNo", client}, {"CompanyPACodeInternalNo", 3}});
    EntityModule code(*db, CompanyPACode());
    code.FormShowRecord(3);
    EXPECT_EQ(RefusalOf([&] { code.FormDelete(); }), "Proposal Details exists for this Company P A Code. Can't delete");
    // The open form needs no reloading: the next FormDelete looks for proposals again.
    db->Run("delete from Proposal");
    code.FormDelete();
    EXPECT_EQ(db->Int("select count(*) from CompanyPACode"), 0);
}
