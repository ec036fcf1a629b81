/*
 * Checks how a keyman quotation is priced, refused, saved and deleted, working on the module
 * without a window. Enter fills a new record in the module, and the tests then change single
 * fields and read the premium again, which is worked out from the others. Rates are there only if
 * a test loads them first, so leaving that call out is itself a case.
 */
#include "quotations/Keyman.h"
#include "platform/data/Show.h"
#include "quotations/QuotationBook.h"

class Keymen : public QuotationBook {
protected:
    // The Row is a handle on the module's record: what is assigned through it, even through a
    // const copy, is what the module prices and saves. A further call begins a new record.
    Row Enter()
    {
        module.FormRefresh();
        const Row k = module.Set().Current();
        k["HolderInternalNo"] = client;
        k["CompanyName"] = "Patil Tools";
        k["PlanInternalNo"] = 823;
        k["Term"] = 20;
        k["PremiumPayiTerm"] = 20;
        k["SumAssured"] = Money(50'00'000);
        return k;
    }
    void SaveBirthDate(int member, QDate born)
    {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :member", {{"born", born}, {"member", member}});
        // The update goes past the module, so the change has to be announced for an open quotation
        // to price itself again.
        db->Tell({"Member.BirthDate"}, {{"Member", {member}}});
    }
    // This owns the module and must stay declared before the reference, since members are
    // initialised in that order.
    const std::unique_ptr<EntityModule> made = MakeModule(*db, Keyman());
    EntityModule& module = *made;
};
BOTH_ENGINES(Keymen);

TEST_P(Keymen, IsSavedWithItsAddressAndDeletedWithIt)
{
    LoadRates();
    const Row k = Enter();
    const Money premium = k.Amount("Premium");
    ASSERT_GT(premium, 0);
    k["Premium"] = QVariant();
    EXPECT_EQ(k.Amount("Premium"), premium) << "worked out anew";
    k["CommencementDate"] = Today().addYears(5);
    EXPECT_GT(k.Amount("Premium"), premium);
    // The client is 35 today, so a commencement five years on makes him 40, which also explains
    // the higher premium.
    EXPECT_EQ(k.Int("HolderAge"), 40);
    module.Set("Address").Current()["City"] = "Pune";
    module.FormSave();
    EXPECT_EQ(db->Value("select City from KeymanQuotation join Address on AddressInternalNo = CorporateAddressInternalNo where QuotationNo = 1"),
              "Pune");
    module.FormShowRecord(module.Key());
    EXPECT_FALSE(module.Changed());
    module.FormDelete();
    // Neither count can be negative, so a sum of 0 proves that the address and the transactions
    // are both gone.
    EXPECT_EQ(db->Int("select count(*) from Address where City = 'Pune'") + db->Int("select count(*) from InsuranceTransaction"), 0);
}

TEST_P(Keymen, WithoutARateThePremiumMustBeTyped)
{
    const Row k = Enter();
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "The tariff has no rate for plan 823 at age 35 and term 20");
    // A typed zero is not the same as an empty premium: it is refused as an amount, with no
    // mention of the tariff.
    k["Premium"] = Money();
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Invalid Premium Amount");
    k["Premium"] = Money(14'000);
    // Both values lie just outside what is accepted, so 0 is allowed and 100 is not. The refusal
    // comes on assignment, before any save.
    for (const int percent : {-1, 100})
        EXPECT_TRUE(RefusalOf([&] { k["HolderIncomeTaxSlab"] = Money(percent); }).endsWith("must be between 0 and 100")) << percent;
    // With no rates loaded there is nothing to reprice from, and the typed 14,000 survives the new
    // age.
    SaveBirthDate(client, {1990, 10, 10});
    EXPECT_EQ(k.Amount("Premium"), 14'000);
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "");
}

TEST_P(Keymen, AskWhetherACommencementYearsOffIsASlip)
{
    LoadRates();
    for (const auto& [day, isSlip] : {std::pair(QDate(2016, 12, 1), true), {QDate(2027, 12, 1), true}, {QDate(2026, 4, 1), false}}) {
        Enter()["CommencementDate"] = day;
        // Emptied after the date is set, so that only what the save itself asks is counted. The
        // question does not stop the save.
        answers.said.clear();
        EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "");
        EXPECT_EQ(answers.said.join('\n').contains(FormatDate(day)), isSlip) << qPrintable(answers.said.join('\n'));
    }
}

TEST_P(Keymen, ASumThatThePlanDoesNotSellIsNamedAsTheReason)
{
    LoadRates();
    const Row k = Enter();
    k["PlanInternalNo"] = 822;
    // The sum is beyond what plan 822 sells, so no premium comes out, and the save names the sum
    // as the reason.
    EXPECT_TRUE(k.Value("Premium").isNull());
    EXPECT_TRUE(RefusalOf([&] { module.FormSave(); }).startsWith("This plan is sold up to a certain sum assured only."));
}

TEST_P(Keymen, IsRepricedWhenHisOwnRecordIsSaved)
{
    LoadRates();
    const Row k = Enter();
    const Money premium = k.Amount("Premium");
    // One more than the computed premium serves as a mark: as long as it stands, nothing was
    // repriced.
    k["Premium"] = premium + 1;
    SaveBirthDate(wife, {1980, 1, 1});
    EXPECT_EQ(k.Amount("Premium"), premium + 1);
    SaveBirthDate(client, {1986, 10, 10});
    EXPECT_EQ(k.Int("HolderAge"), 40);
    EXPECT_EQ(k.Int("Term"), 20);
    EXPECT_GT(k.Amount("Premium"), premium + 1);
    // At 90 there is no rate, and the old premium is cleared rather than left standing for the
    // wrong age.
    SaveBirthDate(client, {1936, 10, 10});
    EXPECT_TRUE(k.Value("Premium").isNull()) << "the plan has no rate at 90";
}
