/*
 * Checks which conditional fields of a form are open at a given state of its record. Of walks
 * through the fields of the first page, asks the condition of each against the current row, and
 * joins the open columns in the order of the page. The tests fill in a value that decides and
 * compare that text.
 */
#include "clients/others/OtherPolicy.h"
#include "transactions/DocumentBook.h"
#include "transactions/deposits/OtherPremiumDeposit.h"

// What is entered already decides which other fields the user can type into. Those that are always open are left out here.
class OpenFields : public DocumentBook {
protected:
    static QStringList Of(EntityModule& module, const Fields& fields)
    {
        QStringList open;
        // A field without a column is a group, whose own fields are searched in its place.
        // Read-only fields are left out even if their condition holds.
        for (const Field& field : fields)
            if (field.column.isEmpty())
                open += Of(module, field.fields);
            else if (field.only && !field.Is(entity::ReadOnly) && field.only->holds(module.SetOf(field.column).Current()))
                open << field.column;
        return open;
    }
    static QString Of(EntityModule& module) { return Of(module, module.entity.pages[0].fields).join(' '); }
};
BOTH_ENGINES(OpenFields);

TEST_P(OpenFields, OfAnotherInsurersPolicy)
{
    EntityModule policy(*db, OtherPolicy());
    const auto of = [&](const char* company) {
        Begin(policy, {{"CompanyShortName", company}, {"PolicyNo", "RD-1"}, {"HolderInternalNo", client}, {"Date", QDate(2024, 10, 15)}});
        return Of(policy);
    };
    EXPECT_EQ(of("GIC"), "SumAssured LastUnPaidPremium Premium");
    EXPECT_EQ(of("PST"), "SumAssured Term PremiumPayiTerm Mode LastUnPaidPremium Premium ECS");
    // Goes on with the record begun for "PST". It is quarterly from 15 October 2024, so 15 January
    // 2025 is the first premium unpaid.
    Fill(policy, {{"PlanName", "Deposit"},
                  {"SumAssured", 10'000},
                  {"Premium", 1'000},
                  {"AgencyInternalNo", agency},
                  {"Term", 2},
                  {"PremiumPayiTerm", 2},
                  {"Mode", "Q"},
                  {"LastUnPaidPremium", QDate(2025, 1, 15)}});
    policy.FormSave();
    Add(OtherPremiumDeposit(), {{"Date", QDate(2025, 1, 20)}, {"OtherPolicyInternalNo", policy.Key()}});
    // Loaded again, so that the conditions are asked of the policy as it stands with its deposit.
    policy.FormShowRecord(policy.Key());
    EXPECT_EQ(Of(policy), "SumAssured Term Premium ECS") << "the schedule stays under deposits";
}

TEST_P(OpenFields, OfAPremiumDeposit)
{
    const int policy = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    Begin(deposit, {{policyKey, policy}});
    EXPECT_EQ(Of(deposit), "NoOfInstallment LateFee OtherAmount");
    db->Run("update PolicyProposal set PlanInternalNo = 805");
    Begin(deposit, {{policyKey, policy}});
    EXPECT_EQ(Of(deposit), "DepositType Unit NoOfInstallment LateFee OtherAmount");
    // Typed into the record already begun: the fields must open and close without a new start.
    Fill(deposit, {{"DepositType", "T"}});
    EXPECT_EQ(Of(deposit), "DepositType Unit TopUp") << "a top-up pays no premium";
}
