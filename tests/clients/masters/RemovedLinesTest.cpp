/*
 * Checks that a line removed on one desk is not deleted if another desk has begun to use it before
 * the save. Two modules on one database play the two desks: the first removes the line in its
 * form, the second stores a record that names it, and then the first tries to save. Afterwards a
 * query looks for records that point to nothing.
 */
#include "clients/Masters.h"
#include "clients/policies/PolicyBook.h"

class RemovedLines : public PolicyBook {};
BOTH_ENGINES(RemovedLines);

// One desk takes a target out of its group. Before it saves, another enters criteria for that target.
TEST_P(RemovedLines, StayIfAnotherDeskHasUsedThemBeforeTheSave)
{
    EntityModule group(*db, TargetGroup()), target(*db, Target());
    group.FormRefresh();
    group.Set().Current()["GroupName"] = "Diwali";
    for (const char* name : {"Silver", "Gold"}) group.Set("Target").Add()["Title"] = name;
    group.FormSave();
    group.FormShowRecord(group.Key());
    const int gold = group.Set("Target").At(1).Int("TargetInternalNo");
    // This takes Gold out of the form only; its row stays in the database until the group is
    // saved, so the other desk can still use it.
    group.Set("Target").Remove(group.Set("Target").At(1));

    target.FormRefresh();
    for (const auto& [column, value] : Values{{"TargetInternalNo", gold}, {"StartDate", QDate(2026, 4, 1)}, {"EndDate", QDate(2027, 3, 31)}})
        target.Set().Current()[column] = value;
    target.FormSave();
    EXPECT_NE(RefusalOf([&] { group.FormSave(); }), "");
    // The left join gives a null Title where the target of a criteria row is gone; none may be
    // found.
    EXPECT_EQ(db->Int("select count(*) from TargetCriteria c left join Target t on t.TargetInternalNo = c.TargetInternalNo where t.Title is null"),
              0);
}

TEST_P(RemovedLines, ASubAgentWhomAPolicyNamesMeanwhile)
{
    Put(*db, "SubAgency", {{"SubAgencyInternalNo", 5}, {"AgencyInternalNo", agency}, {"Name", "Ahire"}});
    // The check below accepts any refusal, so a required field left empty in the agency would let
    // it pass without the sub agent being the cause.
    db->Run("update Agency set LicenceDate = '2001-04-01', LicenceNo = 'L7', CompanyShortName = 'LIC', InUse = 1, AddressInternalNo = 1");
    EntityModule module(*db, Agency()), policy(*db, Policy());
    module.FormShowRecord(agency);
    module.Set("SubAgency").Remove(module.Set("SubAgency").At(0));

    Enter(policy, "900", {2024, 6, 1}, {2027, 6, 1});
    policy.Set().Current()["Premium"] = 10'000;
    policy.Set().Current()["AgencyInternalNo"] = agency;
    policy.Set().Current()["SubAgencyInternalNo"] = 5;
    // Sub agent 5 is still stored at this point, so the policy may name him.
    policy.FormSave();
    EXPECT_NE(RefusalOf([&] { module.FormSave(); }), "");
    EXPECT_EQ(db->Int("select count(*) from PolicyProposal where SubAgencyInternalNo not in (select SubAgencyInternalNo from SubAgency)"), 0);
}
