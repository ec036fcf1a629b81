/*
 * Enters claims and conversions on small policies made for each test and checks what the forms
 * propose, what a save refuses and what becomes of the policy. AddPolicy makes the policy and
 * plain SQL then gives it the plan or the lives that a test needs. Add stores a document and
 * returns its key, Begin fills in a form without saving it, and Refused tries to save and returns
 * the objection. A document that Refused reports with an empty text is stored, so the lines after
 * it build on it and their order matters. Today is 26/12/2026 throughout, which decides what lies
 * ahead.
 */
#include "transactions/claims/Claims.h"
#include "core/Amounts.h"
#include "core/People.h"
#include "fixtures/Tariff.h"
#include "ledger/Deletes.h"
#include "plans/RiderNo.h"
#include "platform/data/NewDatabase.h"
#include "transactions/DocumentBook.h"
#include "transactions/PolicyDocument.h"
#include "transactions/loans/Loans.h"
#include "worth/PaidToHeirs.h"

class Claims : public DocumentBook {
protected:
    // Without a day the date is left out altogether, so the form proposes its own. The amount of
    // 1,000 is typed, which keeps the tests of dates and refusals independent of the tariff.
    Values ClaimOf(int policy, const char* type, QDate day = {})
    {
        Values values{{policyKey, policy}, {"MaturityType", type}, {"Amount", 1'000}};
        if (day.isValid()) values.emplace_back("Date", day);
        return values;
    }
    // Plan 75 over 20 years pays after 5, 10 and 15. This one has matured.
    int AddMoneyBackPolicy()
    {
        // With 20 years from 15/03/2006 the benefits fall due on 15/03 of 2011, 2016 and 2021, and
        // the maturity on 15/03/2026.
        const int policy = AddPolicy({2006, 3, 15}, {2026, 3, 15});
        db->Run("update PolicyProposal set PlanInternalNo = 75 where PolicyPropInternalNo = :policy", {{"policy", policy}});
        return policy;
    }
    static constexpr auto paidOut = "This policy was paid out before. To note the death, please enter the amount 0";
    // Joins the status of all policies in the book, so a test that compares it with one letter may
    // have only one policy at that time.
    QString Status() { return Stored("select PolicyStatus from PolicyProposal").join(' '); }
};
BOTH_ENGINES(Claims);

TEST_P(Claims, ADeathGoesWithTheLifeOfACoupleThatIsPutRight)
{
    AddMember(13, "Ramesh Vasant Patil", {1985, 6, 10});
    // Each entry names who is claimed to have died and the change to the policy's two lives. In
    // the last one the wife becomes the holder and the new man the joint holder. The death of the
    // former holder must then pass to the newcomer, who is the one not there before, and not to
    // her, though she now stands in the dead man's column.
    const std::pair<int, Values> corrected[]{{client, {{"HolderInternalNo", 13}}},
                                             {wife, {{"JointHolderInternalNo", 13}}},
                                             {client, {{"JointHolderInternalNo", 13}, {"HolderInternalNo", wife}}}};    // She has only moved.
    for (const auto& [life, lives] : corrected) {
        const int policy = AddPolicy({2010, 3, 15}, {2027, 3, 15});
        db->Run("update PolicyProposal set PlanInternalNo = 89, JointHolderInternalNo = :wife where PolicyPropInternalNo = :policy",
                {{"wife", int(wife)}, {"policy", policy}});
        plans::ForgetTariff();
        Add(Claim(), {{policyKey, policy}, {"MaturityType", "DT"}, {"DiedInternalNo", life}, {"Amount", 300'000}});
        EntityModule module(*db, Policy());
        module.FormShowRecord(policy);
        Fill(module, lives);
        module.FormSave();
        EXPECT_EQ(Stored("select Name from Member where MemberInternalNo in " + peopleWhoDied).join(", "), "Ramesh Vasant Patil")
            << qPrintable(lives[0].first);
        // The policy goes with its claim, or the next round would find two deaths in the list.
        EXPECT_EQ(Delete(Policy(), policy), "");
    }
}

TEST_P(Claims, ADeathGoesWithTheMemberOfACoupleThatIsPutRight)
{
    AddMember(13, "Ramesh Vasant Patil", {1985, 6, 10});
    const int policy = AddPolicy({2010, 3, 15}, {2027, 3, 15});
    db->Run("update PolicyProposal set PlanInternalNo = 197, FundInternalNo = 1");
    Put(*db, "PolicyProposalUnit", {{policyKey, policy}, {"PolicyProposalUnitInternalNo", 1}, {"Date", QDate(2020, 1, 1)}, {"FundInternalNo", 1}});
    // Adding the member's number to 900 gives the two lines different keys.
    for (const auto& [member, relationship] : {std::pair(client, "P"), {wife, "S"}})
        Put(*db, "PolicyProposalHolder",
            {{policyKey, policy}, {"PolicyProposalHolderInternalNo", 900 + member}, {"HolderInternalNo", member}, {"Relationship", relationship}});
    plans::ForgetTariff();
    Add(Claim(), {{policyKey, policy}, {"MaturityType", "DT"}, {"DiedInternalNo", int(wife)}, {"Amount", 300'000}});
    // Puts another person in the wife's place, either by changing her line or by deleting it and
    // adding a new one, and returns who the claim then says has died. Both ways must carry the
    // death along, although the second leaves no line whose old and new member could be compared.
    const auto correct = [&](int member, bool anew) {
        EntityModule module(*db, Policy());
        module.FormShowRecord(policy);
        RecordSet& members = module.Set("PolicyProposalHolder");
        Row spouse = members.Find({{"Relationship", "S"}});
        if (anew) {
            members.Remove(spouse);
            spouse = members.Add({{"Relationship", "S"}});
        }
        spouse["HolderInternalNo"] = member;
        module.FormSave();
        return db->Int("select DiedInternalNo from Maturity");
    };
    EXPECT_EQ(correct(13, false), 13);
    EXPECT_EQ(correct(wife, true), wife) << "her line was deleted and entered anew";

    // It was she who took out the policy. They stay its members, and he lives.
    for (const int holder : {int(wife), int(client)}) {
        EntityModule module(*db, Policy());
        module.FormShowRecord(policy);
        Fill(module, {{"HolderInternalNo", holder}});
        module.FormSave();
        EXPECT_EQ(db->Int("select DiedInternalNo from Maturity"), wife);
        EXPECT_EQ(Status(), holder == wife ? "C" : "I");
    }
}

TEST_P(Claims, CloseThePolicyOnceAndCanBeCorrected)
{
    const int policy = AddPolicy();
    Add(Claim(), ClaimOf(policy, "PD", {2026, 1, 1}));
    for (const auto& [type, status, message] : {std::tuple{"AD", "C", "This Policy is already claimed under Accident Death"},
                                                {"SU", "S", "This Policy  is Surrendered  "},
                                                {"MA", "M", "This Policy is Matured"}}) {
        const int key = Add(Claim(), ClaimOf(policy, type));
        EXPECT_EQ(Status(), status);
        // The second claim is dated before today, while the first has a date that the form
        // proposed. The refusal thus rests on the policy being closed and not on equal dates.
        EXPECT_EQ(Refused(Claim(), {{"Date", QDate(2026, 6, 1)}, {policyKey, policy}, {"MaturityType", "SU"}, {"Amount", 1}}), message);
        EntityModule claim(*db, Claim());
        claim.FormShowRecord(key);
        // The policy is closed by this very claim, which must not stand in the way of its own
        // correction.
        Fill(claim, {{"ChequeNo", 4711}});
        EXPECT_EQ(Save(claim), "");
        Delete(Claim(), key);
        EXPECT_EQ(Status(), "I");
    }
}

TEST_P(Claims, WhatThePolicyPaysIsProposed)
{
    const int policy = AddMoneyBackPolicy();
    // The benefit is worked out for 15/03/2021, the day it fell due. The claim is dated
    // 02/04/2021, 18 days later, and must still propose the same amount.
    const Money benefit = PaidOn(policy, {2021, 3, 15}).value_or(0);
    EXPECT_GT(benefit, 0);
    EntityModule claim(*db, Claim());
    const Row c = Begin(claim, {{policyKey, policy}, {"MaturityType", "SB"}, {"Date", QDate(2021, 4, 2)}});
    EXPECT_EQ(c.Amount("Amount"), benefit) << "whenever the cheque has come";
    EXPECT_EQ(c.Text("Lacking"), "");
    // The amount proposed for the benefit has to disappear when the type changes, even though no
    // other can be worked out. Left standing, it would look like the amount of the maturity.
    Fill(claim, {{"MaturityType", "MA"}});
    EXPECT_FALSE(c.Has("Amount"));
    EXPECT_TRUE(c.Text("Lacking").startsWith("The tariff lacks rates of plan 75.")) << "its final bonus isn't known";
    // The amount is typed before the type changes, so this shows that a typed value survives the
    // change that cleared the proposed one.
    Fill(claim, {{"Amount", 75'000}, {"MaturityType", "SB"}});
    EXPECT_EQ(c.Amount("Amount"), 75'000) << "as typed";
}

// The insurer takes off the loan with its unpaid interest, and pays whole rupees.
TEST_P(Claims, ProposeTheChequeOfAMaturity)
{
    sample::LoadTariff(*db);
    plans::ForgetTariff();
    const QDate begun(2006, 3, 15), matures(2026, 3, 15);
    // All three began in 2006 and reach their term on 15/03/2026. One gets a loan, one stopped
    // paying in 2017, and one is moved to plan 149, which still covers the life after its term.
    const int lent = AddPolicy(begun, matures), stopped = AddPolicy(begun, {2017, 4, 15}, "E"), longer = AddPolicy(begun, matures);
    db->Run("update PolicyProposal set PlanInternalNo = 149 where PolicyPropInternalNo = :key", {{"key", longer}});
    Add(Loan(), {{policyKey, lent}, {"Date", QDate(2025, 3, 15)}, {"Amount", 40'000}});
    Add(InterestPayment(), {{"Date", QDate(2025, 9, 15)}, {policyKey, lent}, {"NoOfInstallment", 1}});
    // Begins a claim and reads its amount without saving it, so the same policy can be asked again
    // after its loan has changed.
    const auto proposed = [&](int policy) {
        EntityModule claim(*db, Claim());
        return Begin(claim, {{policyKey, policy}, {"MaturityType", "MA"}}).Amount("Amount");
    };
    // The loan of 15/03/2025 owes interest each half year. That of 15/09/2025 is paid, which
    // leaves the one of 15/03/2026: 1,900, or 4.75 per cent of 40,000.
    EXPECT_EQ(proposed(lent), PaidOn(lent, matures).value_or(0) - 40'000 - 1'900);
    Add(InterestPayment(), {{"Date", matures}, {policyKey, lent}, {"NoOfInstallment", 1}, {"Principal", 40'000}});
    EXPECT_EQ(proposed(lent), PaidOn(lent, matures).value_or(0)) << "repaid on that day";
    // This loan was taken three months after the term ended, so the payment due on 15/03/2026
    // can't have been reduced by it.
    Add(Loan(), {{policyKey, longer}, {"Date", QDate(2026, 6, 20)}, {"Amount", 20'000}});
    EXPECT_EQ(proposed(longer), PaidOn(longer, matures).value_or(0)) << "lent on the cover that goes on";
    // The maturity is still ahead on 15/03/2027. The loan of 15/09/2026 will then owe one half
    // year, again 1,900, although nothing is due yet today.
    const int ahead = AddPolicy({2007, 3, 15}, {2027, 3, 15});
    Add(Loan(), {{policyKey, ahead}, {"Date", QDate(2026, 9, 15)}, {"Amount", 40'000}});
    EXPECT_EQ(proposed(ahead), PaidOn(ahead, {2027, 3, 15}).value_or(0) - 40'000 - 1'900) << "with the interest of that day";
    const Money share = PaidOn(stopped, matures).value_or(0);
    // If the share happened to be a whole amount already, the comparison below would pass without
    // any rounding.
    ASSERT_NE(share, RoundAmount(share));
    EXPECT_EQ(proposed(stopped), RoundAmount(share));
}

TEST_P(Claims, AStoredBenefitClosesNoPolicyASecondTime)
{
    const int policy = AddMoneyBackPolicy(), benefit = Add(Claim(), ClaimOf(policy, "SB", {2021, 3, 15}));
    EntityModule claim(*db, Claim());
    // In the first round no other claim closes the policy, so the benefit may become a death and
    // be turned back. A surrender is added at the end of that round, and in the second one the
    // same change must be refused.
    for (const char* ends : {"", "This Policy  is Surrendered  "}) {
        claim.FormShowRecord(benefit);
        Fill(claim, {{"MaturityType", "DT"}});
        EXPECT_EQ(Save(claim), ends);
        // Loaded anew because a refused save leaves the wrong type in the form.
        claim.FormShowRecord(benefit);
        Fill(claim, {{"MaturityType", "SB"}});
        EXPECT_EQ(Save(claim), "");
        if (!*ends) Add(Claim(), ClaimOf(policy, "SU", {2022, 5, 1}));
    }
    // The form still holds the survival benefit, and the surrender is dated 01/05/2022. A benefit
    // of the day before is accepted and one of the day after is refused.
    for (const auto& [day, refusal] : {std::pair{QDate(2022, 4, 30), ""}, {QDate(2022, 5, 2), "This Policy  is Surrendered  "}}) {
        Fill(claim, {{"Date", day}});
        EXPECT_EQ(Save(claim), refusal);
    }
}

TEST_P(Claims, StandBesideTheTermsOfTheirDay)
{
    const int policy = AddPolicy();
    Add(Claim(), ClaimOf(policy, "PD", {2026, 1, 1}));
    // Reads the terms that the list of claims shows beside each claim. The name filter of % lets
    // all of them through.
    const auto listed = [&] {
        RecordSet claims(*db, Claim().list.sql);
        claims.Open({{"sprmName", "%"}});
        return Texts(claims, {"Mode", "SumAssured", "Premium", "PlanNo", "Term", "PremiumPayiTerm"}).join(", ");
    };
    const QString before = listed();
    // The conversion takes effect after the claim of 01/01/2026, so the policy itself must change
    // while the terms listed beside the claim stay as they were.
    Add(Conversion(), {{policyKey, policy}, {"Mode", "H"}, {"SumAssured", 50'000}, {"Premium", 3'000}});
    EXPECT_EQ(Stored("select Mode, SumAssured from PolicyProposal").join(' '), "H 50000");
    EXPECT_EQ(listed(), before);
    // The term is the fifth of the six columns listed, so a zero shown for it would have a blank
    // on both sides. All three tables are changed, as the list may draw the term from any of them.
    for (const char* table : {"PolicyProposal", "PolicyPeriod", "ConversionHistory"}) db->Run(QString("update %1 set Term = 0").arg(table));
    EXPECT_FALSE(listed().contains(" 0 ")) << "an annuity for life";
}

// The premium of 2025 was never paid where its deposit is deleted again, so the policy didn't come to the terms of 2026.
TEST_P(Claims, OfAPolicyThatHasEndedStandBesideTermsThatItCameTo)
{
    // The deposit pays the premium of 15/03/2025, and the conversion lowers the sum from 200,000
    // to 50,000 a year later. With the deposit in place the claim stands beside 50,000. Once it is
    // deleted, the policy stopped before the conversion began and the old sum must be shown.
    for (const auto& [isPaid, sum] : {std::pair(true, "50000"), {false, "200000"}}) {
        const int policy = AddPolicy({2016, 3, 15}, {2025, 3, 15});
        const int deposit = Add(PremiumDeposit(), {{"Date", QDate(2025, 4, 1)}, {policyKey, policy}});
        Add(Conversion(), {{"Date", QDate(2026, 3, 15)}, {policyKey, policy}, {"SumAssured", 50'000}, {"Premium", 3'000}});
        EXPECT_EQ(isPaid ? "" : Delete(PremiumDeposit(), deposit), "");
        Add(Claim(), ClaimOf(policy, "SU", {2026, 5, 1}));
        RecordSet claims(*db, Claim().list.sql);
        claims.Open({{"sprmName", "%"}});
        EXPECT_EQ(Texts(claims.Find({{policyKey, policy}}), {"SumAssured"}), sum) << isPaid;
    }
}

TEST_P(Claims, KeepToTheDatesOfThePlan)
{
    const int plain = AddPolicy(), moneyBack = AddMoneyBackPolicy();
    EXPECT_EQ(Refused(Claim(), ClaimOf(plain, "SB")), "This Policy is not eligible for survival benefit");
    // The plain policy matures on 15/03/2036. One day to either side is refused, so the typed date
    // has to be exact.
    for (const int day : {14, 16})
        EXPECT_EQ(Refused(Claim(), ClaimOf(plain, "MA", {2036, 3, day})), "Claim date is not same as Maturity Date") << day;
    // This claim is accepted and therefore stored. It settles the benefit of 15/03/2011, which is
    // why the three dates below are refused with its date in the message.
    EXPECT_EQ(Refused(Claim(), ClaimOf(moneyBack, "SB", {2011, 4, 2})), "") << "the day of the cheque";
    EXPECT_EQ(Refused(Claim(), ClaimOf(moneyBack, "SB", {2009, 3, 15})), "Survival benefit is  already claimed on 02/04/2011");
    for (const QDate day : {QDate(2011, 3, 15), QDate(2011, 5, 2)})
        EXPECT_EQ(Refused(Claim(), ClaimOf(moneyBack, "SB", day)), "Survival benefit is  already claimed on 02/04/2011")
            << FormatDate(day).toStdString();
    // The benefit of 2016 is another one, so the claim of 2011 doesn't block it.
    EXPECT_EQ(Refused(Claim(), ClaimOf(moneyBack, "SB", {2016, 3, 15})), "");
    EXPECT_EQ(Refused(Claim(), ClaimOf(moneyBack, "MA")), "") << "though the policy has matured by date and has other claims";
    // The refused attempts have left nothing behind. The maturity was entered without a date and
    // got the day on which the term ended.
    EXPECT_EQ(Stored("select Date from InsuranceTransaction where Type = 'CLA' order by Date"),
              QStringList({"02/04/2011", "15/03/2016", "15/03/2026"}));
}

TEST_P(Claims, WhatWasPaidBeforeAPolicyWasClosedCanBeEnteredLate)
{
    for (const char* type : {"SU", "DT"}) {
        const int moneyBack = AddMoneyBackPolicy();
        Add(Claim(), ClaimOf(moneyBack, type, {2022, 5, 1}));
        // The benefit was due and paid in spring 2021, before the policy was closed on 01/05/2022,
        // so the order of entry doesn't matter. One dated the day after the closing is refused.
        EXPECT_EQ(Refused(Claim(), ClaimOf(moneyBack, "SB", {2021, 4, 2})), "") << type;
        EXPECT_NE(Refused(Claim(), ClaimOf(moneyBack, "SB", {2022, 5, 2})), "") << type;
    }
}

TEST_P(Claims, OfACoupleSayWhoDied)
{
    // Numbers the member lines across both plans, since a second policy with the same line numbers
    // would clash with the first.
    int line = 0;
    for (const int plan : {197, 904}) {
        const int policy = AddPolicy();
        db->Run("update PolicyProposal set PlanInternalNo = :plan where PolicyPropInternalNo = :policy", {{"plan", plan}, {"policy", policy}});
        for (const auto& [member, relationship] : {std::pair(client, "P"), {wife, "S"}})
            Put(*db, "PolicyProposalHolder",
                {{policyKey, policy}, {"PolicyProposalHolderInternalNo", ++line}, {"HolderInternalNo", member}, {"Relationship", relationship}});
        if (plan == 197) {
            // The refused claim isn't stored, so the claim that names the wife is the only one
            // when the table is read below.
            EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "DT")), "Please choose who died");
            Values ofWife = ClaimOf(policy, "DT");
            ofWife.emplace_back("DiedInternalNo", wife);
            Add(Claim(), ofWife);
            EXPECT_EQ(db->Int("select DiedInternalNo from Maturity"), wife);
        } else {
            EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "DT")), "") << "a health plan ends with its principal member alone";
        }
    }
}

// Each of them is insured for an own sum. Hers is paid and the policy goes on; his death ends it.
TEST_P(Claims, AWifeWithASumOfHerOwnLeavesHerHusbandsPolicyRunning)
{
    const int policy = AddPolicy({2009, 10, 15}, {2026, 10, 15});
    db->Run("update PolicyProposal set PlanInternalNo = 197, FundInternalNo = 1 where PolicyPropInternalNo = :policy", {{"policy", policy}});
    for (const auto& [life, relation] : {std::pair(int(client), "P"), {int(wife), "S"}})
        Put(*db, "PolicyProposalHolder",
            {{"PolicyProposalHolderInternalNo", life}, {policyKey, policy}, {"HolderInternalNo", life}, {"Relationship", relation}});
    plans::ForgetTariff();
    // Builds the claim of a death that names who died, which a policy with two insured members
    // needs.
    const auto died = [&](int who, QDate day) {
        Values claim = ClaimOf(policy, "DT", day);
        claim.emplace_back("DiedInternalNo", who);
        return claim;
    };
    // Her death leaves the policy in force, but it can still be claimed just once: the second
    // attempt is one day later, so it isn't taken for the same record.
    const int hers = Add(Claim(), died(wife, {2026, 10, 5}));
    EXPECT_EQ(Status(), "I");
    EXPECT_EQ(Refused(Claim(), died(wife, {2026, 10, 6})), "This Policy is already claimed under Normal Death");
    // The premium of 15/10/2026 fell due ten days after her death and may be paid, because the
    // policy went on.
    const int deposit = Add(PremiumDeposit(), {{policyKey, policy}, {"Date", QDate(2026, 10, 20)}, {"NoOfInstallment", 1}});

    // It was he: the policy ends, and nothing can have fallen due later.
    EntityModule claim(*db, Claim());
    // Changes who died in the stored claim of 05/10/2026 and returns the objection of the save, or
    // an empty text.
    const auto correct = [&](int who) {
        claim.FormShowRecord(hers);
        Fill(claim, {{"DiedInternalNo", who}});
        return Save(claim);
    };
    // With him as the dead one the policy ended on 05/10/2026, before the premium of 15/10/2026
    // fell due. The deposit contradicts that and has to be deleted first.
    EXPECT_EQ(correct(client), "Premium Deposit 20/10/2026, Details exists for this Policy No  .Claim can't be Saved.");
    Delete(PremiumDeposit(), deposit);
    EXPECT_EQ(correct(client), "");
    EXPECT_EQ(Status(), "C");
    // Turning the claim back to her must also open the policy again, or his own claim below would
    // be refused.
    EXPECT_EQ(correct(wife), "");
    EXPECT_EQ(Status(), "I");

    EXPECT_EQ(Refused(Claim(), died(client, {2026, 12, 1})), "");
    EXPECT_EQ(Status(), "C");
    // His death is now stored in a claim of its own, so hers can't be changed into a second one
    // for him.
    EXPECT_EQ(correct(client), "This Policy is already claimed under Normal Death");
}

// Plan 89 pays its sum for the first who dies, and what is left at maturity or when the other one dies.
TEST_P(Claims, OfACoupleAreTakenForEachOfThem)
{
    const auto policyOfBoth = [&] {
        const int policy = AddPolicy({2008, 3, 15}, {2024, 3, 15});
        db->Run("update PolicyProposal set PlanInternalNo = 89, JointHolderInternalNo = :wife where PolicyPropInternalNo = :policy",
                {{"wife", wife}, {"policy", policy}});
        return policy;
    };
    // A zero means that nobody is named, as for a maturity. An accepted claim stays stored and
    // counts for the calls that follow.
    const auto refused = [&](int policy, const char* type, int died, QDate day) {
        Values claim = ClaimOf(policy, type, day);
        if (died) claim.emplace_back("DiedInternalNo", died);
        return Refused(Claim(), claim);
    };
    // On the first policy both deaths are claimed, on the second only the wife's. That is what
    // decides whether a maturity can still be taken: with nobody left alive it is refused.
    const int both = policyOfBoth(), one = policyOfBoth();
    const char* claimed = "This Policy is already claimed under Normal Death";
    for (const int policy : {both, one}) EXPECT_EQ(refused(policy, "DT", wife, {2024, 3, 1}), "");
    EXPECT_EQ(refused(both, "DT", wife, {2025, 6, 1}), claimed);
    EXPECT_EQ(refused(both, "DT", client, {2025, 6, 1}), "");
    EXPECT_EQ(refused(both, "MA", 0, {}), claimed);
    EXPECT_EQ(refused(one, "MA", 0, {}), "");

    // An imported claim names nobody: it is the holder's.
    const int imported = policyOfBoth();
    Add(Claim(), {{policyKey, imported}, {"MaturityType", "DT"}, {"Date", QDate(2024, 3, 1)}, {"Amount", 1}, {"DiedInternalNo", client}});
    // The claim is stored with a name first, because the form wouldn't take one of a couple
    // without it. Clearing the column afterwards gives it the state of an imported claim.
    db->Run("update Maturity set DiedInternalNo = null where PolicyPropInternalNo = :policy", {{"policy", imported}});
    EXPECT_EQ(refused(imported, "DT", client, {2025, 6, 1}), claimed);
    EXPECT_EQ(refused(imported, "DT", wife, {2025, 6, 1}), "");
    EXPECT_EQ(refused(imported, "MA", 0, {}), claimed);
}

TEST_P(Claims, OfACoupleWhoDiedOnOneDayStandBesideEachOther)
{
    const int policy = AddPolicy({2008, 3, 15}, {2027, 3, 15});
    db->Run("update PolicyProposal set PlanInternalNo = 89, JointHolderInternalNo = :wife", {{"wife", int(wife)}});
    EntityModule claim(*db, Claim());
    // The amount is set to the number of the dead member, so the rows can be told apart at the
    // end. Begin shows the stored claim when the same policy, type, person and day are entered
    // again, and then the form isn't new and nothing is saved.
    const auto enter = [&](int died) {
        Begin(claim, {{policyKey, policy}, {"MaturityType", "DT"}, {"DiedInternalNo", died}, {"Date", QDate(2026, 12, 1)}, {"Amount", died}});
        return claim.IsNew() ? Save(claim) : "it is stored";
    };
    EXPECT_EQ(enter(wife), "");
    EXPECT_EQ(enter(client), "");
    EXPECT_EQ(enter(wife), "it is stored");
    // Two rows with different persons prove that the second death neither replaced the first nor
    // was taken for it.
    EXPECT_EQ(Stored("select DiedInternalNo, Amount from Maturity order by 1"), QStringList({"11 11", "12 12"}));
}

// Half of it is hers after his death. Her own ends it.
TEST_P(Claims, EndAPensionThatHasGoneOnForTheWidow)
{
    const int halfToSpouse = 147, pension = AddPolicy();
    // Turns the policy into a pension by hand: no term, one payment in mode P and a monthly
    // annuity. There is no unpaid premium any more, so the dues that AddPolicy made have to go as
    // well.
    db->Run("update PolicyProposal set PlanInternalNo = 147, Term = 0, PremiumPayiTerm = 1, Mode = 'P', AnnuityMode = 'M', Annuity = 1000, "
            "LastUnPaidPremium = null, AnnuityOptionInternalNo = :option",
            {{"option", halfToSpouse}});
    db->Run("delete from PremiumDue");
    db->Run("update Client set Relation = case when MemberInternalNo = :client then 'Self' else 'Wife' end", {{"client", client}});
    db->Run("update Member set Sex = 'F' where MemberInternalNo = :wife", {{"wife", int(wife)}});
    // No name is asked for here. The first death on the pension is the holder's, and its claim is
    // stored without one.
    const int his = Add(Claim(), ClaimOf(pension, "DT", {2025, 5, 1}));
    EXPECT_GT(PaidToHeirs(pension).size(), 0u);
    const int own = AddPolicy();    // Hers, which is claimed first.
    db->Run("update PolicyProposal set HolderInternalNo = :wife where PolicyPropInternalNo = :own", {{"wife", int(wife)}, {"own", own}});
    Add(Claim(), ClaimOf(own, "DT", {2026, 5, 1}));
    // By now his death is stored on the pension and hers on her own policy, so the form doesn't
    // guess whose death is meant.
    EXPECT_EQ(Refused(Claim(), ClaimOf(pension, "DT", {2026, 5, 1})), "Please choose who died");
    Values ofHers = ClaimOf(pension, "DT", {2026, 5, 1});
    ofHers.emplace_back("DiedInternalNo", wife);
    const int hers = Add(Claim(), ofHers);
    EXPECT_EQ(PaidToHeirs(pension).size(), 0u);
    // Both claims are opened again and given a cheque number. The save must not write a name into
    // his, which had none, nor lose the one in hers.
    for (const int stored : {his, hers}) {
        EntityModule claim(*db, Claim());
        claim.FormShowRecord(stored);
        Fill(claim, {{"ChequeNo", 4711}});
        EXPECT_EQ(Save(claim), "");
        EXPECT_EQ(db->Int("select coalesce(DiedInternalNo, 0) from Maturity where MaturityInternalNo = :claim", {{"claim", stored}}),
                  stored == hers ? wife : 0);
    }
}

TEST_P(Claims, ADayStillToComeIsTakenOnlyAfterAQuestion)
{
    const int policy = AddPolicy();
    EntityModule claim(*db, Claim());
    answers.yes = false;
    for (const auto& [type, question] : {std::pair{"MA", "This policy matures only on 15/03/2036. Do you want to close it now?"},
                                         {"DT", "The date 12/01/2027 lies ahead. Do you want to close the policy now?"},
                                         {"SU", "The date 12/01/2027 lies ahead. Do you want to close the policy now?"},
                                         {"PD", "The date 12/01/2027 lies ahead. Do you want to save the record all the same?"}}) {
        // The maturity is entered without a date and gets the one proposed, 15/03/2036. The other
        // types are given 12/01/2027, a little over two weeks ahead.
        Begin(claim, ClaimOf(policy, type, QString(type) == "MA" ? QDate() : QDate(2027, 1, 12)));
        // The answer is no, so the save is abandoned by an exception and the policy must still be
        // open.
        EXPECT_THROW(claim.FormSave(), Abort);
        EXPECT_EQ(answers.said.last(), question);
        EXPECT_EQ(Status(), "I");
    }
}

TEST_P(Claims, ASurvivalBenefitHasTheDateOnWhichItFellDue)
{
    const int moneyBack = AddMoneyBackPolicy(), young = AddPolicy({2024, 3, 15}, {2027, 3, 15});
    db->Run("update PolicyProposal set PlanInternalNo = 75 where PolicyPropInternalNo = :policy", {{"policy", young}});
    EntityModule claim(*db, Claim());
    const Row c = Begin(claim, ClaimOf(moneyBack, "SB"));
    // Of the benefits due in 2011, 2016 and 2021 the latest is proposed. Once that one is claimed,
    // even by a cheque of 02/04/2021, the proposal steps back to 2016.
    EXPECT_EQ(document::DateOf(c), QDate(2021, 3, 15));
    c["MaturityType"] = "DT";
    EXPECT_EQ(document::DateOf(c), QDate(2026, 12, 26)) << "it goes with its type";
    Add(Claim(), ClaimOf(moneyBack, "SB", {2021, 4, 2}));
    EXPECT_EQ(document::DateOf(Begin(claim, ClaimOf(moneyBack, "SB"))), QDate(2016, 3, 15)) << "the one after that is claimed, by a later cheque";

    const int other = AddMoneyBackPolicy();
    Add(Claim(), ClaimOf(moneyBack, "MA"));
    EXPECT_EQ(document::DateOf(Begin(claim, ClaimOf(other, "SB"))), QDate(2021, 3, 15)) << "what another policy has paid plays no part";
    // This policy began in 2024 and would pay its first benefit in 2029, so there is no date in
    // the past to propose and today is used.
    claim.Set().Current()[policyKey] = young;
    EXPECT_EQ(document::DateOf(claim.Set().Current()), Today()) << "it has paid nothing yet";
    EXPECT_EQ(Save(claim), "");
}

TEST_P(Claims, ADeathChosenAfterAMaturityHasItsOwnDate)
{
    EntityModule claim(*db, Claim());
    // Chooses a maturity and then a death in the same form and returns the date that is left. On
    // the way the form proposes the maturity date, which must not stick.
    const auto chooseAnew = [&] {
        const Row c = claim.Set().Current();
        for (const char* type : {"MA", "DT"}) c["MaturityType"] = type;
        return document::DateOf(c);
    };
    Begin(claim, ClaimOf(AddPolicy(), "SU"));
    EXPECT_EQ(chooseAnew(), QDate(2026, 12, 26)) << "not in the future, when the policy would mature";
    claim.FormShowRecord(Add(Claim(), ClaimOf(AddPolicy(), "DT", {2026, 12, 1})));
    // For a stored claim the way back leads to the date it was saved with, not to today.
    EXPECT_EQ(chooseAnew(), QDate(2026, 12, 1));
}

TEST_P(Claims, ATypedDateStaysWhileTypeAndPolicyArePutRight)
{
    const int plain = AddPolicy(), moneyBack = AddMoneyBackPolicy(), other = AddMoneyBackPolicy();
    const QDate typed(2021, 4, 2);
    const auto claim = MakeModule(*db, Claim());
    // The entries are made in the order listed, and a column may come twice. The date is typed
    // before the type or the policy changes again, and in the last line even before either is
    // chosen. A proposal for the later values must not replace it.
    for (const Values& entered :
         std::vector<Values>{{{policyKey, plain}, {"MaturityType", "DT"}, {"Date", typed}, {"MaturityType", "MA"}, {"MaturityType", "DT"}},
                             {{policyKey, moneyBack}, {"MaturityType", "SB"}, {"Date", typed}, {policyKey, other}},
                             {{policyKey, moneyBack}, {"MaturityType", "DT"}, {"Date", typed}, {"MaturityType", "SB"}, {policyKey, other}},
                             {{"Date", typed}, {"MaturityType", "SB"}, {policyKey, other}}})
        EXPECT_EQ(document::DateOf(Begin(*claim, entered)), typed) << entered.size() << qPrintable(entered.back().second.toString());
}

TEST_P(Claims, OnAnotherPolicyOfWhoHasDiedHaveTheDayOfHisDeath)
{
    const QDate died(2026, 11, 5), typed(2026, 12, 1);
    Add(Claim(), ClaimOf(AddPolicy(), "DT", died));
    const int other = AddPolicy(), couples = AddPolicy({2008, 3, 15}, {2027, 3, 15});
    db->Run("update PolicyProposal set PlanInternalNo = 89, JointHolderInternalNo = :wife where PolicyPropInternalNo = :policy",
            {{"wife", int(wife)}, {"policy", couples}});
    EntityModule claim(*db, Claim());
    const auto dayOf = [&](const Values& entered) { return document::DateOf(Begin(claim, entered)); };
    // The other policy has the same holder, whose death is already claimed, so its day is proposed
    // instead of today, for a claim of type AD as well.
    EXPECT_EQ(dayOf(ClaimOf(other, "AD")), died);
    EXPECT_EQ(Save(claim), "");
    EXPECT_EQ(dayOf({{policyKey, couples}, {"MaturityType", "DT"}}), Today()) << "nobody has said yet who of them has died";
    EXPECT_EQ(dayOf({{policyKey, couples}, {"MaturityType", "DT"}, {"DiedInternalNo", int(client)}}), died);
    // The husband is chosen first, which proposes his day, and then the wife. She isn't known to
    // be dead, so his day must give way to today.
    EXPECT_EQ(dayOf({{policyKey, couples}, {"MaturityType", "DT"}, {"DiedInternalNo", int(client)}, {"DiedInternalNo", int(wife)}}), Today());
    EXPECT_EQ(dayOf({{policyKey, couples}, {"MaturityType", "DT"}, {"Date", typed}, {"DiedInternalNo", int(client)}}), typed);

    // The premium of 20/11/2026 fell due after the death on 05/11/2026 and was still paid. With
    // that day the claim would contradict the deposit, so today is proposed, and the save that
    // follows goes through.
    const int collected = AddPolicy({2020, 11, 20}, {2026, 11, 20});
    Add(PremiumDeposit(), {{policyKey, collected}, {"Date", QDate(2026, 12, 1)}, {"NoOfInstallment", 1}});
    EXPECT_EQ(dayOf(ClaimOf(collected, "DT")), Today()) << "his bank has paid a premium since";
    EXPECT_EQ(Save(claim), "");
}

TEST_P(Claims, ADeathTellsOnceToWhomTheFamilysLettersGo)
{
    db->Run("update Family set Name = 'Ramesh Patil', PrintName = 'Ramesh Patil'");
    EntityModule claim(*db, Claim());
    // Saves the form, loads the record and calls the entity's saved function by hand, which is
    // where the message comes from. The old messages are cleared first, so the result holds just
    // those of this save.
    const auto told = [&] {
        answers.said.clear();
        claim.FormSave();
        claim.FormShowRecord(claim.Key());
        claim.entity.saved(claim.Set().Current());
        return answers.said.join('|');
    };
    const int first = AddPolicy(), second = AddPolicy();
    Begin(claim, ClaimOf(first, "DT"));
    EXPECT_EQ(told(), "The letters to the family Ramesh Patil now go to Sunita Patil");
    // The death itself isn't changed by a cheque number, so the family isn't told about its
    // letters again.
    Fill(claim, {{"ChequeNo", 4711}});
    EXPECT_EQ(told(), "");
    Begin(claim, ClaimOf(second, "DT"));
    EXPECT_EQ(told(), "") << "he was known to be dead";
}

// A premium that fell due before the death may have been entered later, one that fell due after it may have been paid ahead, and a new nominee is no
// reason to hold back a claim.
TEST_P(Claims, OnlyWhatTheyContradictStandsInTheirWay)
{
    const int policy = AddPolicy({2016, 3, 15}, {2026, 3, 15});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 4, 1)}, {policyKey, policy}});
    // No date is typed, so the conversion begins with the first unpaid premium. The deposit has
    // paid that of 15/03/2026, which makes it 15/03/2027.
    Add(Conversion(), {{policyKey, policy}, {"SumAssured", 3'00'000}, {"Premium", 14'000}});
    Add(Conversion(), {{"Date", QDate(2027, 5, 1)}, {policyKey, policy}, {"Nominee", "Sunita Patil"}});
    // On 14/03/2026 the premium of the next day wasn't due yet, so its deposit and the conversion
    // are both in the way. A death on 20/03/2026 comes after that due date and only the conversion
    // is left. The nominee's conversion appears in neither list.
    EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "DT", {2026, 3, 14})),
              "Premium Deposit 01/04/2026,\nConversion 15/03/2027, Details exists for this Policy No  .Claim can't be Saved.");
    EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "DT", {2026, 3, 20})),
              "Conversion 15/03/2027, Details exists for this Policy No  .Claim can't be Saved.");
    EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "DT", {2015, 3, 20})), "This policy began only on 15/03/2016");
    db->Run("delete from Conversion where SumAssured > 0");
    // The interest for the time up to it was paid later.
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 9'000}, {"Type", "PLD"}, {"Date", QDate(2026, 4, 10)}, {"No", "1"}});
    // Written straight into the tables, with the same number in both to tie the payment to its
    // transaction of 10/04/2026. The payment is later than the death on 20/03/2026 and must not
    // hold it up.
    Put(*db, "InterestPayment", {{"InterestPaymentInternalNo", 9'000}, {"InterestPaymentDetailInternalNo", 1}, {policyKey, policy}});
    EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "DT", {2026, 3, 20})), "");
    EXPECT_EQ(Refused(Conversion(), {{policyKey, policy}, {"Nominee", "Asha"}}), "This Policy is already claimed under Normal Death");

    const int ahead = AddPolicy({2016, 3, 15}, {2026, 3, 15});
    // Paid on 05/03/2026 for the premium of 15/03/2026. The death on 10/03/2026 lies between the
    // two, and a premium paid ahead is no objection.
    Add(PremiumDeposit(), {{"Date", QDate(2026, 3, 5)}, {policyKey, ahead}, {"NoOfInstallment", 1}});
    EXPECT_EQ(Refused(Claim(), ClaimOf(ahead, "DT", {2026, 3, 10})), "");
}

// The policy matured on 15 March 2026. Its earlier claim makes the next one look at its status.
TEST_P(Claims, ADeathIsTakenAfterTheMaturityWhereTheLifeWasCovered)
{
    // Plan 75 takes a death before the maturity and refuses one after it. Plan 149 accepts the
    // later death too, since its cover goes on.
    for (const auto& [plan, died, refusal] :
         {std::tuple{75, QDate(2026, 3, 1), ""}, {75, QDate(2026, 6, 1), "This Policy is Matured"}, {149, QDate(2026, 6, 1), ""}}) {
        db->Run("delete from Maturity");    // He has not died twice.
        const int policy = AddPolicy({2006, 3, 15}, {2026, 3, 15});
        db->Run("update PolicyProposal set PlanInternalNo = :plan where PolicyPropInternalNo = :policy", {{"plan", plan}, {"policy", policy}});
        Add(Claim(), ClaimOf(policy, "PD", {2021, 3, 15}));
        EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "DT", died)), refusal) << plan;
    }
}

// Letters and good wishes go by the deaths that were claimed, whatever the policies still pay.
TEST_P(Claims, ADeathIsNotedAfterTheLastPolicyWasPaidOut)
{
    for (const auto& [type, day, status] : {std::tuple("MA", QDate(2026, 3, 15), "M"), {"SU", {2025, 3, 15}, "S"}}) {
        const int policy = AddPolicy({2006, 3, 15}, {2025, 3, 15});
        Add(Claim(), ClaimOf(policy, type, day));
        Values death = ClaimOf(policy, "DT", {2026, 12, 1});
        // The usual amount of 1,000 is refused because the policy has already paid. The same claim
        // with 0 is taken below, and the status must remain M or S instead of turning into C.
        EXPECT_EQ(Refused(Claim(), death), paidOut);
        for (auto& [column, value] : death)
            if (column == "Amount") value = 0;
        EXPECT_EQ(Refused(Claim(), death), "");
        EXPECT_EQ(db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}), status);
        EXPECT_TRUE(KeysIn(*db, peopleWhoDied).contains(int(client)));
        // The first death is stored by now, so a second one meets another objection than the one
        // about the amount.
        EXPECT_NE(Refused(Claim(), ClaimOf(policy, "DT", {2026, 12, 2})), paidOut) << "a second time";
        // Without this the man would already be dead when the next round begins.
        db->Run("delete from Maturity");
    }
}

// Plans 149 and 815 cover the life up to the age of 100, and plan 179 half of its sum for half as many years.
TEST_P(Claims, WhatAPlanCoversAfterItsTermIsOwedOnce)
{
    const char* matured = "This Policy is Matured";
    // For each plan the table has what a death and a surrender after the maturity are answered
    // with. Plan 179 shows why the two are kept apart: its cover still pays for a death, but there
    // is nothing left to surrender.
    for (const auto& [plan, afterDeath, afterSurrender] : {std::tuple{149, "", ""}, {815, "", ""}, {179, "", matured}, {814, paidOut, matured}})
        for (const auto& [type, refusal, status] : {std::tuple{"DT", afterDeath, "C"}, {"SU", afterSurrender, "S"}}) {
            SCOPED_TRACE(QString("%1 %2").arg(plan).arg(type).toStdString());
            db->Run("delete from Maturity");    // He has not died before.
            const int policy = AddPolicy({2006, 3, 15}, {2026, 3, 15});
            db->Run("update PolicyProposal set PlanInternalNo = :plan where PolicyPropInternalNo = :policy", {{"plan", plan}, {"policy", policy}});
            Add(Claim(), ClaimOf(policy, "MA"));
            EXPECT_EQ(Refused(Claim(), ClaimOf(policy, type, {2026, 12, 1})), refusal);
            const QString now =
                db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}).toString();
            // An accepted claim moves the policy from M to C or S. A refused one has to leave it
            // at M.
            EXPECT_EQ(now, QString(refusal).isEmpty() ? status : "M");
            if (now != "M") {
                // Once the cover is paid out it is used up, whether by a death or by a surrender.
                EXPECT_NE(Refused(Claim(), ClaimOf(policy, "DT", {2026, 12, 2})), "") << "a second time";
            }
        }
}

// After its term plan 178 pays every year, from 15 March 2027 on. The papers of the first payment may be entered half a year earlier.
TEST_P(Claims, AnIncomeIsTakenAfterTheMaturityThatItFollows)
{
    const char* matured = "This Policy is Matured";
    // With the premiums paid up to 2026 plan 178 owes its income, and with payments that stopped
    // in 2016 it doesn't. Plan 75 has nothing to pay after its maturity even when it is fully
    // paid.
    for (const auto& [plan, paidTo, refusal] : {std::tuple{178, 2026, ""}, {178, 2016, matured}, {75, 2026, matured}}) {
        const int policy = AddPolicy({2006, 3, 15}, {paidTo, 3, 15});
        db->Run("update PolicyProposal set PlanInternalNo = :plan where PolicyPropInternalNo = :policy", {{"plan", plan}, {"policy", policy}});
        Add(Claim(), ClaimOf(policy, "MA"));
        EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "SB", {2026, 12, 1})), refusal) << plan << ' ' << paidTo;
        // In the first case the income is stored by now and can't be taken twice for the same
        // year. In the other two the refusal remains.
        EXPECT_NE(Refused(Claim(), ClaimOf(policy, "SB", {2026, 12, 2})), "") << "a second time";
    }
}

// Plans 807 and 833 pay every year after a death, 103 and 168 their survival benefits, and 90 and 89 the maturity alone.
TEST_P(Claims, WhatAPlanPaysTheHeirsIsTakenAfterTheDeath)
{
    const char *claimed = "This Policy is already claimed under Normal Death", *hasNone = "This Policy is not eligible for survival benefit";
    // Each line has the answers to a survival benefit and to a maturity after the death. Both
    // claims are tried on one policy, so where the benefit is accepted the maturity is entered
    // with it already stored.
    for (const auto& [plan, afterBenefit, afterMaturity] : {std::tuple{833, "", ""},
                                                            {807, "", ""},
                                                            {103, "", ""},
                                                            {168, "", ""},
                                                            {90, hasNone, ""},
                                                            {89, hasNone, ""},
                                                            {814, hasNone, claimed},
                                                            {75, claimed, claimed}}) {
        const int policy = AddPolicy({2008, 3, 15}, {2024, 3, 15});
        db->Run("update PolicyProposal set PlanInternalNo = :plan where PolicyPropInternalNo = :policy", {{"plan", plan}, {"policy", policy}});
        Add(Claim(), ClaimOf(policy, "DT", {2024, 3, 1}));
        EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "SB", {2026, 3, 20})), afterBenefit) << plan;
        EXPECT_EQ(Refused(Claim(), ClaimOf(policy, "MA")), afterMaturity) << plan;
        // Whatever a plan still pays to the heirs, a second death or a surrender is refused for
        // all eight.
        for (const char* again : {"DT", "SU"}) EXPECT_EQ(Refused(Claim(), ClaimOf(policy, again, {2026, 6, 1})), claimed) << plan << again;
    }
}

TEST_P(Claims, WhatTheHeirsWerePaidIsDeletedInAnyOrder)
{
    const int policy = AddPolicy({2008, 3, 15}, {2027, 3, 15});
    db->Run("update PolicyProposal set PlanInternalNo = 833");
    // Takes the policy's status and first unpaid premium, the dues and the claims as text, so that
    // anything left over from a deleted claim becomes visible.
    const auto book = [&] {
        return Stored("select PolicyStatus, LastUnPaidPremium from PolicyProposal") +
               Stored("select DueDate, AdjustAmount from PremiumDue order by 1") + Stored("select MaturityType, Amount from Maturity");
    };
    const QStringList before = book();
    // The numbers have to start in ascending order, because next_permutation reports the end when
    // it has come round to that order again. The loop thus goes through all six orders.
    std::vector<int> order{0, 1, 2};
    do {
        // The death has to be stored first, since the other two are payments to the heirs. The
        // entries in the braces are evaluated from left to right, which guarantees it.
        const int keys[] = {Add(Claim(), ClaimOf(policy, "DT", {2024, 3, 1})), Add(Claim(), ClaimOf(policy, "SB", {2026, 3, 20})),
                            Add(Claim(), ClaimOf(policy, "MA"))};
        EXPECT_EQ(Stored("select PolicyStatus from PolicyProposal"), QStringList("C"));
        EntityModule benefit(*db, Claim());
        benefit.FormShowRecord(keys[1]);
        // The benefit is changed after its entry, so deleting it must undo its present values and
        // not those it was first saved with.
        Fill(benefit, {{"Amount", 2'000}, {"Date", QDate(2026, 4, 1)}});
        EXPECT_EQ(Save(benefit), "");
        for (const int i : order) EXPECT_EQ(Delete(Claim(), keys[i]), "");
        EXPECT_EQ(book(), before);
    } while (std::ranges::next_permutation(order).found);
}

TEST_P(Claims, ANewNomineeCountsFromTodayOn)
{
    const auto conversion = MakeModule(*db, Conversion());
    const Row c = Begin(*conversion, {{policyKey, AddPolicy()}});
    EXPECT_EQ(document::DateOf(c), QDate(2027, 3, 15));
    // With a nominee alone the change counts from today. Adding a new sum assured moves the date
    // back to 15/03/2027, the first unpaid premium.
    c["Nominee"] = "Sunita Patil";
    EXPECT_EQ(document::DateOf(c), Today());
    c["SumAssured"] = 3'00'000;
    EXPECT_EQ(document::DateOf(c), QDate(2027, 3, 15)) << "new terms begin with the first unpaid premium";
}

// Both desks have the dialog filled in before either saves.
TEST_P(Claims, TwoDesksSurrenderAPolicyOnce)
{
    const int policy = AddPolicy();
    EntityModule sameDay(*db, Claim()), otherDay(*db, Claim());
    Begin(sameDay, ClaimOf(policy, "SU"));
    // This surrender has another day than the stored one, so it can't be caught by looking for an
    // equal record. Both forms were filled in while the policy was still open, so the save itself
    // has to look at the policy again.
    Begin(otherDay, ClaimOf(policy, "SU", {2026, 12, 20}));
    Add(Claim(), ClaimOf(policy, "SU"));
    EXPECT_EQ(Save(sameDay), "This Policy  is Surrendered  ");
    EXPECT_EQ(Save(otherDay), "This Policy  is Surrendered  ");
    EXPECT_EQ(db->Int("select count(*) from Maturity"), 1);
}

TEST_P(Claims, ConversionsBeginOnADueDateNearTheFirstUnpaidPremium)
{
    const QString notDue = "Conversion date must be policy anniversary date";
    const int quarterly = AddPolicy({2020, 1, 15}, {2026, 7, 15}, "Q"), monthEnd = AddPolicy({2020, 1, 31}, {2026, 4, 30}, "Q"),
              cutShort = AddPolicy({2020, 1, 31}, {2026, 4, 28}, "Q"), between = AddPolicy({2020, 1, 15}, {2026, 6, 15}, "Q");
    db->Run("delete from BasicPremium");    // which would propose the new premiums
    plans::ForgetTariff();
    // For the quarterly policy the window runs from the due date before the first unpaid premium,
    // 15/04/2026, to that premium on 15/07/2026. A yearly mode needs the day of commencement,
    // which is why 15/01/2027 is accepted and 15/07/2026 isn't. A nominee may change on any day.
    // The month ends show that 30/04 counts as due for a policy begun on the 31st, and so does
    // 28/04 where the first unpaid premium stands on it.
    const struct {
        int policy;
        QDate day;
        Values changes;
        QString message;
    } cases[] = {
        {quarterly, {2026, 4, 15}, {{"Premium", 900}}, ""},
        {quarterly, {2026, 7, 14}, {{"Premium", 900}}, notDue},
        {quarterly, {2026, 4, 14}, {{"SumAssured", 1'00'000}}, "Covnersion date must be between 15/04/2026 and 15/07/2026"},
        {quarterly, {2026, 7, 15}, {{"Mode", "Y"}}, notDue},
        {quarterly, {2027, 1, 15}, {{"Mode", "Y"}}, ""},
        {quarterly, {2026, 7, 15}, {{"Mode", "M"}}, ""},
        {quarterly, {2026, 8, 15}, {{"Mode", "M"}}, "Covnersion date must be between 15/04/2026 and 15/07/2026"},
        {quarterly, {2021, 2, 3}, {{"Nominee", "Asha"}}, ""},
        {monthEnd, {2026, 4, 30}, {{"Premium", 900}}, ""},
        {cutShort, {2026, 4, 28}, {{"Premium", 900}}, ""},
        {between, {2026, 6, 15}, {{"Premium", 900}}, ""},
        {between, {2026, 6, 15}, {{"Mode", "H"}, {"Premium", 1'900}}, notDue},
    };
    answers.said.clear();
    for (const auto& c : cases) {
        Values typed{{"Date", c.day}, {policyKey, c.policy}};
        typed.insert(typed.end(), c.changes.begin(), c.changes.end());
        EXPECT_EQ(Refused(Conversion(), typed), c.message) << FormatDate(c.day).toStdString();
        // An accepted conversion is deleted, or it would shift the terms and dates that the next
        // case starts from.
        if (const int key = db->Int("select ConversionInternalNo from Conversion")) Delete(Conversion(), key);
    }
    // The premium is missing in one change of sum assured and four of mode. It is asked about even
    // where the date is refused afterwards, and a new nominee needs none.
    EXPECT_EQ(answers.said.size(), 5) << "one for each change without its premium";
    EXPECT_TRUE(answers.said.value(0).startsWith("No premium was entered for the new terms, so each instalment stays "));
    // A premium of 0 counts as no entry, so both forms are refused as empty.
    for (const Values& nothing : {Values{{policyKey, quarterly}}, Values{{policyKey, quarterly}, {"Premium", 0}}})
        EXPECT_EQ(Refused(Conversion(), nothing), "Please enter what the conversion changes");
}

TEST_P(Claims, AnotherModeBeginsOnTheDateProposed)
{
    // The policy began on 15/10/2020 and is paid up to 15/01/2027. A quarterly due falls on that
    // very day, the next half-yearly one on 15/04/2027 and the next yearly one on 15/10/2027.
    for (const auto& [mode, day] : {std::pair{"Q", "15/01/2027"}, {"H", "15/04/2027"}, {"Y", "15/10/2027"}}) {
        const int monthly = AddPolicy({2020, 10, 15}, {2027, 1, 15}, "E");
        EXPECT_EQ(Refused(Conversion(), {{policyKey, monthly}, {"Mode", mode}, {"Premium", 30'000}}), "");
        // No other due has a premium of 30,000, so the earliest with it marks the day on which the
        // new terms begin.
        EXPECT_EQ(Stored("select min(DueDate) as DueDate from PremiumDue where PremiumAmount = 30000"), QStringList(day));
        // The query above looks at the dues of all policies, so this one has to be gone before the
        // next is added.
        ledger::spdPolicyProposal(*db, monthly);
    }
    const int between = AddPolicy({2020, 1, 15}, {2027, 3, 15}, "H");    // Its dues fall between the days of its commencement.
    EXPECT_EQ(Refused(Conversion(), {{policyKey, between}, {"Mode", "Y"}, {"Premium", 30'000}}), "");
    EXPECT_EQ(Stored("select min(DueDate) as DueDate from PremiumDue where PremiumAmount = 30000"), QStringList("15/03/2027"));
    ledger::spdPolicyProposal(*db, between);
    EXPECT_EQ(Refused(Conversion(), {{policyKey, AddPolicy()}, {"Mode", "Q"}, {"Premium", 2'600}}), "");
    EXPECT_EQ(Stored("select DueDate, PremiumAmount from PremiumDue order by DueDate limit 2"), QStringList({"15/03/2027 2600", "15/06/2027 2600"}));
}

// The premium is the tariff's for the new terms, with no more cover than they allow. What the insurer's paper says otherwise is typed over it.
TEST_P(Claims, AConversionProposesThePremiumAndTheCoverOfTheNewTerms)
{
    db->Run("delete from BasicPremium");
    db->Transaction([&] { LoadRows(*db, "BasicPremium", sample::TariffLines("BasicPremium")); });
    plans::ForgetTariff();
    const int policy = AddPolicy();
    db->Run("update PolicyProposal set AccidentAmount = SumAssured");
    // Begins a conversion that changes the accident cover alone and returns the premium proposed
    // for it. It isn't saved, so both calls start from the same policy.
    const auto priceWithCover = [&](int accident) {
        EntityModule conversion(*db, Conversion());
        return Begin(conversion, {{policyKey, policy}, {"AccidentAmount", accident}}).Amount("Premium");
    };
    // The cover costs 100 for 1,00,000, or 1 per thousand, and the rest of the premium cancels
    // out.
    EXPECT_EQ(priceWithCover(1'00'000) - priceWithCover(0), 100);
    EntityModule conversion(*db, Conversion());
    const Row c = Begin(conversion, {{policyKey, policy}, {"SumAssured", 1'00'000}});
    // The cover equalled the old sum of 2,00,000 and is cut down to the new one. It follows again
    // when the sum falls to 50,000, and the premium with it.
    EXPECT_EQ(c.Amount("AccidentAmount"), 1'00'000);
    const Money premium = c.Amount("Premium");
    EXPECT_GT(premium, 0);
    c["SumAssured"] = 50'000;
    EXPECT_EQ(c.Amount("AccidentAmount"), 50'000);
    EXPECT_LT(c.Amount("Premium"), premium);
    // A typed cover isn't cut down silently. 60,000 on a sum of 50,000 is refused when the form is
    // saved.
    c["AccidentAmount"] = 60'000;
    EXPECT_EQ(Save(conversion), "With this sum assured the plan covers accidents for 50,000 at most");
    c["AccidentAmount"] = 40'000;
    // Typed before the sum changes again. Neither this premium nor the cover of 40,000 may then be
    // replaced by a proposal.
    c["Premium"] = 2'345;
    c["SumAssured"] = 1'00'000;
    EXPECT_EQ(c.Amount("Premium"), 2'345);
    EXPECT_EQ(Save(conversion), "");
    EXPECT_EQ(Stored("select SumAssured, AccidentAmount, Premium from PolicyProposal"), QStringList("100000 40000 2345"));
}

TEST_P(Claims, AConversionAsksOfAccidentCoverThatThePlanDoesNotKnow)
{
    const int policy = AddPolicy();
    db->Run("update PolicyProposal set PlanInternalNo = 822, AccidentAmount = 0");
    EntityModule conversion(*db, Conversion());
    // The premium is typed, so the question about the accident cover isn't mixed up with the one
    // about a missing premium.
    Begin(conversion, {{policyKey, policy}, {"AccidentAmount", 1'00'000}, {"Premium", 2'000}});
    answers.yes = false;
    EXPECT_EQ(Save(conversion), "stopped");
    EXPECT_EQ(answers.said.last(), "This plan has no accident cover");
    answers.yes = true;
    EXPECT_EQ(Save(conversion), "");
}

// Other terms can be right, since the insurer's letter has them.
TEST_P(Claims, AConversionAsksOfTermsAsThePolicyItselfDoes)
{
    const QString notOffered = "Term not offered", notDue = "F. U. P. is no due date";
    // Beside the new terms stands what the save should ask about them. An empty list means that it
    // goes through without either objection. A term of 5 years raises both, as the policy would
    // have ended in 2021 while its first unpaid premium is in 2027.
    const struct {
        Values terms;
        QStringList asked;
    } cases[]{
        {{{"Term", 15}, {"PremiumPayingTerm", 15}}, {}}, {{{"Term", 52}, {"PremiumPayingTerm", 52}}, {notOffered}},
        {{{"PremiumPayingTerm", 15}}, {notOffered}},     {{{"Term", 5}, {"PremiumPayingTerm", 5}}, {notOffered, notDue}},
        {{{"Mode", "P"}, {"PremiumPayingTerm", 1}}, {}}, {{{"SumAssured", 3'00'000}}, {}},
    };
    for (const auto& [terms, asked] : cases) {
        const int policy = AddPolicy();
        EntityModule conversion(*db, Conversion());
        Begin(conversion, {{policyKey, policy}});
        Fill(conversion, terms);
        Fill(conversion, {{"Premium", 15'000}});
        answers.said.clear();
        // Where an objection is expected the answer is no, so the save has to stop. Where none is,
        // the answer is yes and the save must succeed.
        answers.yes = asked.isEmpty();
        EXPECT_EQ(Save(conversion), asked.isEmpty() ? "" : "stopped");
        const QString said = answers.said.join(' ');
        for (const QString& objection : {notOffered, notDue}) EXPECT_EQ(said.contains(objection), asked.contains(objection)) << said.toStdString();
        answers.yes = true;
        EXPECT_EQ(Save(conversion), "");
        answers.said.clear();
        // The same conversion is changed once more, but not in its terms. Since they are stored by
        // now, nothing may be asked again.
        Fill(conversion, {{"Nominee", "Asha"}});
        EXPECT_EQ(Save(conversion), "");
        EXPECT_EQ(answers.said, QStringList()) << "these terms were accepted";
    }
}

// It was agreed for instalments of the former mode. Without a rate the save asks, as for a new conversion.
TEST_P(Claims, AStoredConversionDoesNotTakeItsPremiumIntoAnotherMode)
{
    for (const bool hasRates : {true, false}) {
        const int policy = AddPolicy({2016, 3, 15}, {2026, 9, 15}, "H"),
                  key = Add(Conversion(), {{policyKey, policy}, {"SumAssured", 3'00'000}, {"Premium", 14'000}});
        // The premium from before the conversion, which the question names when there is no rate
        // to work out another.
        const QString before = Stored("select Premium from ConversionHistory where ConversionInternalNo = " + QString::number(key)).join(' ');
        if (!hasRates) db->Run("delete from BasicPremium");
        plans::ForgetTariff();
        EntityModule conversion(*db, Conversion());
        conversion.FormShowRecord(key);
        conversion.Set().Current()["Mode"] = "Q";
        EXPECT_EQ(conversion.Set().Current().Has("Premium"), hasRates);
        // The 14,000 belonged to half-yearly instalments, and a quarterly one is about half of
        // that. Without rates the field is empty and counts as 0, so the limit holds in both
        // rounds.
        EXPECT_LT(conversion.Set().Current().Amount("Premium"), Money(8'000));
        answers.said.clear();
        conversion.FormSave();
        EXPECT_EQ(answers.said.size(), hasRates ? 0 : 1);
        if (!hasRates) {
            EXPECT_TRUE(answers.said.value(0).contains("each instalment stays " + FormatAmount({}, Money::FromText(before))));
        }
    }
}

// The policy shows its terms by then. What they changed are those before it.
TEST_P(Claims, AStoredConversionIsPutRightAsIfItWereEnteredAtOnce)
{
    const struct {
        Values slip, right;
    } cases[]{
        {{{"SumAssured", 1'00'000}, {"Mode", "H"}}, {{"Mode", QVariant()}}},
        {{{"SumAssured", 1'00'000}}, {{"SumAssured", 50'000}}},
        {{{"SumAssured", 50'000}, {"Mode", "Q"}}, {{"SumAssured", QVariant()}}},
        {{{"Term", 15}, {"PremiumPayingTerm", 15}, {"Mode", "Q"}}, {{"Term", QVariant()}, {"PremiumPayingTerm", QVariant()}}},
        // These were over before the premiums that are paid.
        {{{"Term", 5}, {"PremiumPayingTerm", 5}, {"Premium", 15'000}}, {{"Term", 15}, {"PremiumPayingTerm", 15}}},
        {{{"PremiumPayingTerm", 5}, {"Premium", 15'000}}, {{"PremiumPayingTerm", 15}}},
    };
    for (const auto& [slip, right] : cases) {
        QStringList terms;
        // The first round saves the slip, loads the record and corrects it. The second corrects it
        // before anything is saved. An empty value in a correction takes that change back, so the
        // policy must keep its earlier term, mode or sum.
        for (const bool isSaved : {true, false}) {
            const int policy = AddPolicy();
            EntityModule conversion(*db, Conversion());
            Begin(conversion, {{policyKey, policy}});
            Fill(conversion, slip);
            if (isSaved) {
                EXPECT_EQ(Save(conversion), "");
                conversion.FormShowRecord(conversion.Key());
            }
            Fill(conversion, right);
            EXPECT_EQ(Save(conversion), "");
            terms << Stored("select Term, PremiumPayiTerm, Mode, SumAssured, AccidentAmount, Premium from PolicyProposal");
            // Both rounds read the terms of all policies, so the first policy must be gone before
            // the second is added.
            ledger::spdPolicyProposal(*db, policy);
        }
        EXPECT_EQ(terms[0], terms[1]);
    }
}

TEST_P(Claims, AConversionPricesARiderForNoMoreThanTheNewSumAndNoneThatHasEnded)
{
    db->Transaction([&] {
        for (const char* table : {"BasicPremium", "RiderPremium"}) {
            db->Run(QString("delete from ") + table);
            LoadRows(*db, table, sample::TariffLines(table));
        }
    });
    plans::ForgetTariff();
    const int policy = AddPolicy();
    Put(*db, "PolicyProposalRider",
        {{"PolicyProposalRiderInternalNo", 1},
         {"PolicyPropInternalNo", policy},
         {"RiderInternalNo", plans::newTermRider},
         {"HolderInternalNo", db->Value("select HolderInternalNo from PolicyProposal")},
         {"Term", 20},
         {"PremiumPayingTerm", 20}});
    // Sets the rider's sum on the policy and returns the premium that a conversion to 1,00,000
    // proposes. Without a save the policy keeps its own sum, and the calls can be compared.
    const auto price = [&](int riderSum) {
        db->Run("update PolicyProposalRider set SumAssured = :sum", {{"sum", riderSum}});
        EntityModule conversion(*db, Conversion());
        return Begin(conversion, {{policyKey, policy}, {"SumAssured", 1'00'000}}).Amount("Premium");
    };
    EXPECT_LT(price(50'000), price(1'00'000));
    // The rider can't exceed the new sum, so 2,00,000 is priced as 1,00,000.
    EXPECT_EQ(price(2'00'000), price(1'00'000));
    const Money bare = price(0), forTwentyYears = price(1'00'000);
    // The policy runs for 20 years, so a rider of 25 is priced as one of 20. The shorter ones
    // below keep their own term.
    db->Run("update PolicyProposalRider set Term = 25, PremiumPayingTerm = 25");
    EXPECT_EQ(price(1'00'000), forTwentyYears) << "it ends with the policy";
    db->Run("update PolicyProposalRider set Term = 15, PremiumPayingTerm = 15");
    EXPECT_LT(price(1'00'000), forTwentyYears) << "it runs as long as it was sold";
    // Eleven years from 15/03/2016 end on 15/03/2027, which is the date proposed for the
    // conversion. The rider adds nothing from that day on.
    db->Run("update PolicyProposalRider set Term = 11, PremiumPayingTerm = 11");
    EXPECT_EQ(price(1'00'000), bare) << "it ends on the date proposed";
    // A conversion a year earlier, on 15/03/2026, still finds the rider in force and has to
    // include it. Both orders of typing are tried, as the premium must be worked out anew when the
    // date comes last.
    const std::pair<QString, QVariant> sum{"SumAssured", 1'00'000}, earlier{"Date", QDate(2026, 3, 15)};
    for (const Values& typed : {Values{{policyKey, policy}, sum, earlier}, {{policyKey, policy}, earlier, sum}}) {
        EntityModule conversion(*db, Conversion());
        EXPECT_GT(Begin(conversion, typed).Amount("Premium"), bare);
    }
}

TEST_P(Claims, TheDateProposedFollowsThePolicyUntilAnotherIsTyped)
{
    const int policy = AddPolicy(), other = AddPolicy({2018, 7, 1}, {2027, 7, 1});
    const auto conversion = MakeModule(*db, Conversion());
    const auto date = [&] { return conversion->Set("InsuranceTransaction").Current().Date("Date"); };
    // Two policies are chosen one after the other, and the date proposed moves on to the first
    // unpaid premium of the second. The typed one below stays when the policy changes back.
    Begin(*conversion, {{policyKey, policy}, {policyKey, other}});
    EXPECT_EQ(date(), QDate(2027, 7, 1));
    Fill(*conversion, {{"Date", QDate(2027, 3, 1)}, {policyKey, policy}});
    EXPECT_EQ(date(), QDate(2027, 3, 1));
}

TEST_P(Claims, OnlyTheLatestConversionCanChange)
{
    const int policy = AddPolicy();
    const int first = Add(Conversion(), {{policyKey, policy}, {"SumAssured", 1'00'000}, {"Premium", 5'100}});
    EXPECT_EQ(Stored("select Mode, Premium, LastUnPaidPremium from PolicyProposal"), QStringList("Y 5100 15/03/2027"));

    const auto conversion = MakeModule(*db, Conversion());
    // The form proposes 15/03/2027 again, the day of the conversion already stored, and so shows
    // that one instead of beginning another.
    Begin(*conversion, {{policyKey, policy}});
    EXPECT_EQ(conversion->Key(), first) << "the date proposed is that of the stored one";
    const Row next = Fill(*conversion, {{"Date", QDate(2027, 4, 1)}, {"Nominee", "Sunita Patil"}});
    EXPECT_TRUE(conversion->IsNew()) << "another date begins another conversion";
    // The sum is the one the first conversion brought. The premium between the two blanks is
    // empty, since a new nominee changes no price.
    EXPECT_EQ(Texts(next, {"PolicySum", "Premium", "AgeOfNominee"}), "1,00,000  38");
    EXPECT_EQ(Choices(*conversion, next, "Term"), QStringList({"15", "20"}));
    conversion->FormSave();

    const QString later = "conversion has been entered for the policy  after this conversion. Only the latest conversion can be ";
    // This date lies between the two stored conversions of 15/03/2027 and 01/04/2027, so the entry
    // would not be the latest and is refused.
    EXPECT_EQ(Refused(Conversion(), {{"Date", QDate(2027, 3, 20)}, {policyKey, policy}, {"Nominee", "Asha"}}), later + "edited");
    EXPECT_EQ(Delete(Conversion(), first), later + "deleted");
    // Deleted from the latest backwards. The first could not go while the second was there, and
    // with both gone the policy has its old premium of 10,000 and no nominee again.
    EXPECT_EQ(Delete(Conversion(), conversion->Key().toInt()), "");
    EXPECT_EQ(Delete(Conversion(), first), "");
    EXPECT_EQ(Stored("select Mode, Premium, Nominee from PolicyProposal"), QStringList("Y 10000 "));
}
