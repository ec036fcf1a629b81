/*
 * Checks what a row of the policy list shows while the policy, its holder, the agency and the
 * branch change beneath it. The fixture saves one policy and gives its holder an office and a
 * permanent address. The test then runs one update after another and opens the same query again.
 * Nothing is undone between steps, so a later one rests on what the earlier ones left.
 */
#include "clients/policies/PolicyBook.h"

class PolicyList : public PolicyBook {
protected:
    PolicyList()
    {
        EntityModule module(*db, Policy());
        Enter(module, "958999001", {2016, 12, 26}, {2024, 12, 26});
        module.FormSave();
        // With no where clause this reaches each address there is, so it has to run before the
        // next two are put.
        db->Run("update Address set City = 'Satana', Cellular = '111'");
        Put(*db, "Address", {{"AddressInternalNo", 2}, {"City", "Nashik"}});
        Put(*db, "Address", {{"AddressInternalNo", 3}, {"City", "Pune"}, {"Cellular", "333"}});
        db->Run("update Client set OfficeAddressInternalNo = 2, PermanentAddressInternalNo = 3");
    }
};
BOTH_ENGINES(PolicyList);

TEST_P(PolicyList, FollowsThePolicyAndItsHolder)
{
    struct Step {
        const char *change, *column, *shown;
    };
    // CommunicateAt chooses the city but not the cellular number: it is still 'P' when the office
    // number is shown, or 111 once that is blank, and never the 333 of Pune.
    const Step steps[] = {{"update Client set CommunicateAt = 'R'", "City", "Satana"},
                          {"update Client set CommunicateAt = 'O'", "City", "Nashik"},
                          {"update Client set CommunicateAt = 'P'", "City", "Pune"},
                          {"update Address set Cellular = '' where City = 'Nashik'", "Cellular", "111"},
                          {"update Address set Cellular = '222' where City = 'Nashik'", "Cellular", "222"},
                          {"update PolicyProposal set Mode = 'E', ECS = 1", "ShownMode", "E"},
                          {"update PolicyProposal set Mode = 'P', PremiumPayiTerm = 1, LastUnPaidPremium = null", "PremiumPaid", "1"},
                          {"update PolicyProposal set Unit = 0", "Unit", ""},
                          {"update PolicyProposal set BranchInternalNo = null", "BranchNo", "962"},    // An import leaves it to the agency.
                          {"update Agency set BranchInternalNo = 2", "BranchNo", "97Z"},
                          {"update PolicyProposal set BranchInternalNo = 1", "BranchNo", "962"}};
    Put(*db, "Branch", {{"BranchInternalNo", 2}, {"BranchNo", "97Z"}});
    RecordSet list(*db, Policy().list.sql);
    for (const Step& step : steps) {
        db->Run(step.change);
        list.Open({{"sprmName", "%"}});
        ASSERT_EQ(list.Count(), 1);
        EXPECT_EQ(list.At(0).Text(step.column), step.shown) << step.change;
    }
    db->Run("update PolicyProposal set Unit = 12.5");
    list.Reopen();
    EXPECT_EQ(list.At(0).Value("Unit"), QVariant::fromValue(Money(12.5)));
    // The second premium has the date of the first unpaid one, so the list has to show 7,000.
    db->Run("update PolicyProposal set Premium2 = 7000, Premium2DOC = '2025-12-26', LastUnPaidPremium = '2025-12-26'");
    list.Reopen();
    EXPECT_EQ(list.At(0).Amount("Premium"), 7'000) << "the next one";
    db->Run("update PolicyProposal set PolicyNo = ''");
    list.Reopen();
    EXPECT_EQ(list.Count(), 0) << "not a policy yet";
}
