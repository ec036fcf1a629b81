/*
 * Checks that the dues of a policy follow from its terms, its deposits and the death of its
 * proposer, whichever of these is entered, corrected or deleted. The tests enter papers through
 * the fixture and compare text: Dues gives date and amount of a premium, with "by" and the
 * deposit's number once it is settled, and Standing joins the first unpaid date with a status
 * letter. Saves through Deposit and Change bring the dues up to date by themselves. After rows
 * written with Put or plain SQL, a posting call or another save has to come before the result is
 * read.
 */
#include "ledger/Book.h"
#include "ledger/Deletes.h"

// TEST_P makes each test a class derived from this one. That is why the bodies can use db and the
// helpers of LedgerTest without qualification, and why GetParam tells them the engine.
class Premiums : public LedgerTest {};
BOTH_ENGINES(Premiums);

TEST_P(Premiums, DuesBeginWhereTheAgentSaysSo)
{
    // The rows run from the first unpaid date to the end of the paying years. The quarterly policy
    // has 2 left in 2023 and 4 in each of the ten years from 2024 to 2033, which makes 42. The
    // half-yearly one names no date, so of its 30 premiums all but the first remain.
    const struct {
        const char* mode;
        QDate commencement;
        int years;
        Money premium;
        // Later days are counted from this one and not from the commencement: the monthly policy
        // of 31.1.2022, unpaid from 28.2.2022, ends on 28.12.2023 and not on the 31st.
        QDate firstUnpaid;
        int rows;
        // A single premium counts as settled by deposit 0 and leaves no unpaid date, hence "none".
        // Mode X yields no dues at all, yet the unpaid date still shows.
        const char *first, *last, *standing;
    } cases[]{
        {"Y", D("15.3.2014"), 20, 12'000, D("15.3.2025"), 9, "15.3.2025 12000", "15.3.2033 12000", "15.3.2025 I"},
        {"Q", D("15.3.2014"), 20, 3'000, D("15.9.2023"), 42, "15.9.2023 3000", "15.12.2033 3000", "15.9.2023 E"},
        {"P", D("1.5.2023"), 1, 50'000, {}, 1, "1.5.2023 50000 by 0", "1.5.2023 50000 by 0", "none F"},
        {"M", D("31.1.2022"), 2, 1'000, D("28.2.2022"), 23, "28.2.2022 1000", "28.12.2023 1000", "28.2.2022 L"},
        // the first premium went with the proposal
        {"H", D("1.4.2024"), 15, 2'000, {}, 29, "1.10.2024 2000", "1.10.2038 2000", "1.10.2024 I"},
        {"X", D("1.4.2024"), 15, 2'000, D("1.4.2024"), 0, "", "", "1.4.2024 L"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << "mode " << c.mode << ", " << qPrintable(c.commencement.toString()));
        const int policy = Policy(c.mode, c.commencement, c.years, c.premium, c.firstUnpaid, {{"Term", c.years < 15 ? 10 : 20}});
        const QStringList dues = Dues(policy);
        EXPECT_EQ(dues.size(), c.rows);
        // value() gives an empty string outside the list, so the case without dues needs no
        // branch, although its last index is -1.
        EXPECT_EQ(dues.value(0), c.first);
        EXPECT_EQ(dues.value(dues.size() - 1), c.last);
        EXPECT_EQ(Standing(policy), c.standing);
    }
}

TEST_P(Premiums, ASecondPremiumAndTheTaxOfEachYear)
{
    const int policy = Policy("H", D("1.4.2023"), 15, 2'000, D("1.10.2023"), {{"Premium2", 2'500}, {"Premium2DOC", D("1.4.2024")}});
    EXPECT_EQ(Dues(policy).mid(0, 3), (QStringList{"1.10.2023 2000", "1.4.2024 2500", "1.10.2024 2500"}));
    // Dues are numbered from 1 in the order of their dates, so 1 lies in the first policy year and
    // 2 opens the second. The column holds the tariff's figure as it is and no amount worked out
    // from the premium: a Tax of 3 is read back as 3.
    const auto tax = [&](int due) {
        return db->Amount("select ServiceTax from PremiumDue where PolicyPropInternalNo = :policy and PremiumDueInternalNo = :due",
                          {{"policy", policy}, {"due", due}});
    };
    EXPECT_EQ(tax(1), Money(4.5));
    EXPECT_EQ(tax(2), Money(2.25));

    // Saving the tariff is enough to change the dues, without a posting call. The row from
    // duration 2 on doesn't reach the first year, which keeps its 4.5.
    RecordSet tariff(*db, "select * from PlanServiceTax where PlanInternalNo = 14 and FromDuration = 2", "PlanServiceTax");
    tariff.Open();
    tariff.At(0)["Tax"] = 3;
    db->ApplyUpdatesInTransaction({&tariff});
    EXPECT_EQ(tax(1), Money(4.5));
    EXPECT_EQ(tax(2), Money(3));
}

TEST_P(Premiums, DepositsSettleChequesReturnAndGo)
{
    const int policy = Policy("Q", D("15.3.2014"), 20, 3'000, D("15.9.2023"));
    const QStringList untouched = Dues(policy);
    const auto by = [](int deposit) { return " 3000 by " + QString::number(deposit); };

    // A deposit takes the oldest unpaid dues, one for each instalment: three from 15.9.2023 reach
    // to 15.3.2024, and 15.6.2024 is the first one open.
    const int first = Deposit(policy, D("10.6.2024"), 3);
    const QStringList afterFirst{"15.9.2023" + by(first), "15.12.2023" + by(first), "15.3.2024" + by(first)};
    EXPECT_EQ(Settled(policy), afterFirst);
    EXPECT_EQ(Standing(policy), "15.6.2024 I");

    const int second = Deposit(policy, D("12.6.2024"), 1);
    EXPECT_EQ(Settled(policy), afterFirst + QStringList{"15.6.2024" + by(second)});
    EXPECT_EQ(Standing(policy), "15.9.2024 I");

    TodayIs(D("20.6.2024"));
    // A returned cheque frees its three dues, and the remaining deposits are laid out again from
    // the beginning. The second, which had paid 15.6.2024, now pays 15.9.2023, so 15.12.2023 is
    // open.
    Change("PremiumDeposit", first, {{"BounceDate", D("20.6.2024")}});
    EXPECT_EQ(Settled(policy), QStringList{"15.9.2023" + by(second)});
    EXPECT_EQ(Standing(policy), "15.12.2023 E");

    Change("PremiumDeposit", first, {{"BounceDate", QVariant()}});
    ledger::spdpremiumdeposit(*db, second);
    EXPECT_EQ(Settled(policy), afterFirst);
    EXPECT_EQ(Standing(policy), "15.6.2024 I");

    ledger::spdpremiumdeposit(*db, first);
    EXPECT_EQ(Dues(policy), untouched);
    EXPECT_EQ(Standing(policy), "15.9.2023 E");
    // Deleting a deposit has to take its document along. The one that is left belongs to the
    // policy.
    EXPECT_EQ(db->Int("select count(*) from InsuranceTransaction"), 1);
}

TEST_P(Premiums, ADepositMovesToAnotherPolicy)
{
    const int one = Policy("Y", D("15.3.2020"), 20, 5'000, D("15.3.2022")), other = Policy("Y", D("1.2.2020"), 20, 7'000, D("1.2.2022"));
    const QStringList untouched = Dues(one);
    const int deposit = Deposit(one, D("10.6.2024"), 2);
    // The other policy has 18 unpaid premiums, from 1.2.2022 to 1.2.2039, so 22 of the 40
    // instalments find nothing to pay. With all of them settled, the unpaid date stands one year
    // after the last, on 1.2.2040.
    Change("PremiumDeposit", deposit, {{"PolicyPropInternalNo", other}, {"NoOfInstallment", 40}});
    EXPECT_EQ(Dues(one), untouched);
    EXPECT_EQ(Settled(other).size(), 18);    // fewer are left
    EXPECT_EQ(Standing(other), "1.2.2040 F");
    // A top-up settles nothing.
    Change("PremiumDeposit", deposit, {{"DepositType", "T"}});
    EXPECT_EQ(Standing(other), "1.2.2022 L");
}

TEST_P(Premiums, OneDepositOnTwoPoliciesGoesFromBoth)
{
    const int one = Policy("Y", D("15.3.2020"), 20, 5'000, D("15.3.2024")), other = Policy("Y", D("1.2.2020"), 20, 7'000, D("1.2.2024"));
    // Both rows bear the deposit's number and differ in the detail number, so the second takes one
    // above the highest in use.
    const int deposit = Deposit(one, D("10.6.2024"), 1), detail = db->Int("select max(PremiumDepositDetailInternalNo) from PremiumDeposit");
    Put(*db, "PremiumDeposit",
        {{"PremiumDepositInternalNo", deposit},
         {"PremiumDepositDetailInternalNo", detail + 1},
         {"PolicyPropInternalNo", other},
         {"NoOfInstallment", 1}});
    // The row was put into its table directly, so the dues of the second policy are posted by
    // hand. The deletion below gets nothing but the deposit's number and has to find both policies
    // itself.
    ledger::spPostPremiumDue(*db, {other});
    EXPECT_EQ(Settled(other), QStringList{"1.2.2024 7000 by " + QString::number(deposit)});
    ledger::spdpremiumdeposit(*db, deposit);
    EXPECT_EQ(Standing(one), "15.3.2024 I");
    EXPECT_EQ(Settled(other), QStringList());
    EXPECT_EQ(db->Int("select count(*) from InsuranceTransaction"), 2);
}

TEST_P(Premiums, ANewFirstUnpaidDateBeginsTheDuesAnew)
{
    const int policy = Policy("M", D("5.1.2024"), 10, 1'000, D("5.3.2024"));
    const int rows = int(Dues(policy).size());
    Change("PolicyProposal", policy, {{"LastUnPaidPremium", D("5.6.2024")}});
    EXPECT_EQ(Dues(policy).size(), rows - 3);
    EXPECT_EQ(Dues(policy).value(0), "5.6.2024 1000");
    Change("PolicyProposal", policy, {{"Mode", "P"}});
    EXPECT_EQ(Dues(policy), QStringList{"5.1.2024 1000 by 0"});
    EXPECT_EQ(Standing(policy), "none F");
    // After a single premium there is no first unpaid date to keep, so dues begin one period after
    // the commencement. The premium of 5.1.2024 counts as paid, and nine of ten remain.
    Change("PolicyProposal", policy, {{"Mode", "Y"}});
    EXPECT_EQ(Dues(policy).value(0), "5.1.2025 1000");
    EXPECT_EQ(Dues(policy).size(), 9);
    // A later commencement ends them later.
    Change("InsuranceTransaction", policy, {{"Date", D("5.1.2025")}});
    // The first unpaid date stays at 5.1.2025 while the last premium moves from 5.1.2033 to
    // 5.1.2034, which gives one more.
    EXPECT_EQ(Dues(policy).size(), 10);
}

TEST_P(Premiums, FundUnitsFollowTheirDeposit)
{
    const int policy = Policy("Y", D("15.3.2020"), 20, 5'000, D("15.3.2024"), {{"FundInternalNo", 2}, {"Unit", 7}});
    const auto units = [&] { return db->Amount("select Unit from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}); };
    // This names no row, so it relies on the table holding a single one or on an aggregate in the
    // column.
    const auto bought = [&](const QString& column) { return db->Value("select " + column + " from PolicyProposalUnit"); };
    EXPECT_EQ(units(), Money(7));    // as typed

    const int deposit = Deposit(policy, D("10.6.2024"), 0, {{"DepositType", "T"}, {"Unit", 12.3456}});
    // The sum of the purchases replaces the typed 7 and is not added to it.
    EXPECT_EQ(units(), Money(12.3456));
    Deposit(policy, D("10.6.2024"), 1);
    EXPECT_EQ(db->Int("select count(*) from PolicyProposalUnit"), 1) << "a premium without units buys none";
    EXPECT_EQ(bought("FundInternalNo").toInt(), 2);
    // Kept to show that a corrected deposit changes its purchase in place and doesn't write a new
    // one.
    const int row = bought("PolicyProposalUnitInternalNo").toInt();
    Change("InsuranceTransaction", deposit, {{"Date", D("9.6.2024")}});
    Change("PremiumDeposit", deposit, {{"Unit", 20}});
    EXPECT_EQ(units(), Money(20));
    EXPECT_EQ(Normal(Type::Date, bought("Date")).toDate(), D("9.6.2024"));
    EXPECT_EQ(bought("PolicyProposalUnitInternalNo").toInt(), row);
    db->Run("update InsuranceTransaction set Date = null where TransactionInternalNo = :deposit", {{"deposit", deposit}});    // as in older books
    // A document without a date must not wipe out the one that the purchase already has.
    ledger::spPostPremiumDue(*db, {policy});
    EXPECT_EQ(Normal(Type::Date, bought("Date")).toDate(), D("9.6.2024"));

    // A fund that is corrected takes them along. A switch sells them.
    Change("PolicyProposal", policy, {{"FundInternalNo", 3}});
    EXPECT_EQ(bought("FundInternalNo").toInt(), 3);
    // The sale stays in fund 3 whatever happens, so the smallest fund number tells where the
    // purchase is: 3 while it stays behind, 2 once it has moved with the policy.
    Put(*db, "PolicyProposalUnit",
        {{"PolicyPropInternalNo", policy}, {"PolicyProposalUnitInternalNo", 900}, {"FundInternalNo", 3}, {"Date", D("10.6.2024")}, {"Sale", 20}});
    Change("PolicyProposal", policy, {{"FundInternalNo", 2}});
    EXPECT_EQ(bought("min(FundInternalNo)").toInt(), 3);
    // Now the sale of 8.6.2024 lies before the purchase of 9.6.2024 and can't have sold those
    // units, so they belong to the policy's present fund.
    db->Run("update PolicyProposalUnit set Date = :day where Sale > 0", {{"day", D("8.6.2024")}});
    ledger::spPostPremiumDue(*db, {policy});
    EXPECT_EQ(bought("min(FundInternalNo)").toInt(), 2) << "the premium was paid after the switch, which was entered later";
    db->Run("delete from PolicyProposalUnit where Sale > 0");

    Change("PremiumDeposit", deposit, {{"BounceDate", D("10.6.2024")}});
    EXPECT_EQ(db->Int("select count(*) from PolicyProposalUnit"), 0);
    EXPECT_EQ(units(), Money(0));

    // Without any fund there are no units.
    Change("PolicyProposal", policy, {{"FundInternalNo", QVariant()}});
    Change("PremiumDeposit", deposit, {{"BounceDate", QVariant()}});
    EXPECT_EQ(units(), Money(0));
}

// The usual fund of a plan is the one that somebody has chosen last, in an offer for another client.
TEST_P(Premiums, APolicyStaysInTheFundThatWasUsualWhenItWasEntered)
{
    const int policy = Policy("Y", D("15.3.2020"), 20, 24'000, D("15.3.2024"), {{"PlanInternalNo", 802}});
    const QString usual = "update PlanNAVReturn set DefaultFund = case when FundInternalNo = %1 then 1 else 0 end where PlanInternalNo = 802";
    const auto told = [&] {
        return std::pair(db->Int("select FundInternalNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}),
                         db->Int("select min(FundInternalNo) from PolicyProposalUnit where PolicyPropInternalNo = :key", {{"key", policy}}));
    };
    // The policy must hold fund 2 from its entry on. Looked up only when units are bought, it
    // would be 6 by then. The 0 is the smallest fund of no rows, a null.
    EXPECT_EQ(told(), std::pair(2, 0));
    db->Run(usual.arg(6));
    Deposit(policy, D("10.6.2024"), 1, {{"Unit", 20}});
    EXPECT_EQ(told(), std::pair(2, 2));
    // A book of former years names the fund of its units alone.
    db->Run("update PolicyProposalUnit set FundInternalNo = 3");
    db->Run("update PolicyProposal set FundInternalNo = null");
    // The policy takes its fund back from the units, although 6 is the usual one by now.
    ledger::spPostPremiumDue(*db, {policy});
    EXPECT_EQ(told(), std::pair(3, 3));
}

TEST_P(Premiums, AnImportWritesDocumentsOnly)
{
    const int policy = db->GetNextId("InsuranceTransaction", 4), first = policy + 1, second = policy + 2;
    const auto document = [&](int key, QDate date) { Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", date}}); };
    document(policy, D("1.1.2021"));
    Put(*db, "PolicyProposal",
        {{"PolicyPropInternalNo", policy},
         {"PlanInternalNo", 14},
         {"Mode", "Q"},
         {"Premium", 1'000},
         {"PremiumPayiTerm", 10},
         {"LastUnPaidPremium", D("1.1.2021")}});
    // One due is there already, under number 70. Posting counts on from it: forty quarterly
    // premiums in ten years take the numbers 70 to 109.
    Put(*db, "PremiumDue", {{"PolicyPropInternalNo", policy}, {"PremiumDueInternalNo", 70}, {"DueDate", D("1.1.2021")}, {"PremiumAmount", 1'000}});
    const auto deposit = [&](int key, int instalments) {
        document(key, D("10.6.2024"));
        Put(*db, "PremiumDeposit",
            {{"PremiumDepositInternalNo", key},
             {"PremiumDepositDetailInternalNo", key},
             {"PolicyPropInternalNo", policy},
             {"NoOfInstallment", instalments}});
    };
    deposit(first, 3);
    ledger::spPostPremiumDue(*db, {policy});
    EXPECT_EQ(Standing(policy), "1.10.2021 L");
    EXPECT_EQ(db->Int("select max(PremiumDueInternalNo) from PremiumDue"), 109);    // it began with 70

    // Plain SQL returns the cheque without any posting. The next call has to notice it, free the
    // three dues and let the second deposit begin at 1.1.2021.
    db->Run("update PremiumDeposit set BounceDate = :today", {{"today", Today()}});
    deposit(second, 1);
    ledger::spPostPremiumDue(*db, {policy});
    EXPECT_EQ(Settled(policy), QStringList{"1.1.2021 1000 by " + QString::number(second)});
    EXPECT_EQ(Standing(policy), "1.4.2021 L");
}

// As older imports wrote them.
TEST_P(Premiums, ADepositOfTwoRowsIsOnePayment)
{
    const Values fund{{"FundInternalNo", 2}};
    // The two policies have equal terms, so that the list of settled dues can be compared as it
    // stands after the deposit has moved.
    const int policy = Policy("Q", D("15.3.2014"), 20, 3'000, D("15.9.2023"), fund),
              other = Policy("Q", D("15.3.2014"), 20, 3'000, D("15.9.2023"), fund);
    const int deposit = Deposit(policy, D("10.6.2024"), 1, {{"Unit", 10}});
    RecordSet rows(*db, "select * from PremiumDeposit where 1 = 0", "PremiumDeposit");
    Fill(rows, WithRequired("PremiumDeposit", {{"PremiumDepositInternalNo", deposit},
                                               {"PremiumDepositDetailInternalNo", db->GetNextId("PremiumDeposit")},
                                               {"PolicyPropInternalNo", policy},
                                               {"NoOfInstallment", 2},
                                               {"Unit", 5}}));
    db->ApplyUpdatesInTransaction({&rows});
    const QStringList paid = Settled(policy);
    EXPECT_EQ(paid.size(), 3);
    // Posting may be repeated: after two more runs the purchases are still 10 and 5 units and not
    // a multiple.
    for (int i = 0; i < 2; ++i) ledger::spPostPremiumDue(*db, {policy});
    EXPECT_EQ(db->Int("select sum(Purchase) from PolicyProposalUnit"), 15);
    Change("PremiumDeposit", deposit, {{"BounceDate", D("10.6.2024")}});
    EXPECT_EQ(Settled(policy), QStringList());
    // Return and transfer have to reach both rows, or one of them would go on settling dues of the
    // first policy.
    Change("PremiumDeposit", deposit, {{"BounceDate", QVariant()}, {"PolicyPropInternalNo", other}});
    EXPECT_EQ(Settled(policy), QStringList());
    EXPECT_EQ(Settled(other), paid);
}

TEST_P(Premiums, ASecondDeskWaitsForTheFirst)
{
    if (GetParam() == Engine::BuiltIn) GTEST_SKIP() << "The built-in database lets only one write.";
    const int policy = Policy("Y", D("15.3.2020"), 20, 5'000, D("15.3.2024"));
    Database other(db.Place());
    // Both desks run in one thread, so the first can't commit while the second waits. Without a
    // timeout the test would hang.
    other.Execute("set lock_timeout = 100");
    db->Transaction([&] {
        Deposit(policy, D("10.6.2024"), 1);
        EXPECT_THROW(ledger::spPostPremiumDue(other, {policy}), DatabaseError);
    });
    ledger::spPostPremiumDue(other, {policy});
    EXPECT_EQ(Standing(policy), "15.3.2025 I");
}

TEST_P(Premiums, NothingIsPaidOnADeletedPolicy)
{
    const int policy = Policy("Y", D("15.3.2020"), 20, 5'000, D("15.3.2024"));
    ledger::spdPolicyProposal(*db, policy);
    EXPECT_EQ(Refused([&] { Deposit(policy, D("10.6.2024"), 1); }), "Another user has deleted this policy");
    // The refusal has to undo the whole deposit, so that no row stays behind without its policy.
    EXPECT_EQ(db->Int("select count(*) from PremiumDeposit"), 0);
}

TEST_P(Premiums, ListsHearOfWhatFollowed)
{
    const int policy = Policy("Y", D("15.3.2020"), 20, 5'000, D("15.3.2024"));
    Changes told;
    // Registered after the policy is entered, so that its own save can't fill told.
    db->OnSave(&*db, [&](const Changes& changes) { told = changes; });
    Deposit(policy, D("10.6.2024"), 1);
    EXPECT_TRUE(told.Touch("select LastUnPaidPremium from PolicyProposal") && told.Touch("select AdjustAmount from PremiumDue"));
}

// A slip in the mode, which deposits don't stand in the way of. The first unpaid premium is entered anew.
TEST_P(Premiums, ASinglePremiumThatWasNoneGivesTheOthersBack)
{
    const int policy = Policy("Q", D("15.3.2014"), 20, 3'000, D("15.9.2023"));
    Deposit(policy, D("10.6.2024"), 3);
    const QStringList before = Dues(policy);
    Change("PolicyProposal", policy, {{"Mode", "P"}});
    EXPECT_EQ(Dues(policy).size(), 1);
    // The deposit pays up to 15.3.2024, so 15.6.2024 is the first unpaid premium. The three that
    // it had settled before the slip must come back under its number, which the comparison of the
    // whole list shows.
    Change("PolicyProposal", policy, {{"Mode", "Q"}, {"LastUnPaidPremium", D("15.6.2024")}});
    EXPECT_EQ(Dues(policy), before);
}

// A child's policy with the rider that insures its proposer for the premiums, and the father's own.
TEST_P(Premiums, AreWaivedFromTheProposersDeathOn)
{
    for (const auto& [key, name] : {std::pair(2, "Namdev"), {3, "Kamala"}})
        Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}});
    const int fathers = Policy("Y", D("1.1.2015"), 20, 9'000, D("1.1.2025"), {{"HolderInternalNo", 2}});
    // The last six dues of a half-yearly policy that pays ten years from 15.3.2016. The claim of
    // 20.3.2024 falls between the third and the fourth.
    const QStringList all{"15.3.2023 3000", "15.9.2023 3000", "15.3.2024 3000", "15.9.2024 3000", "15.3.2025 3000", "15.9.2025 3000"};
    const struct {
        const char *what, *unpaid;
        // With 0 the rider is expected to last as long as the premiums. With 9 years it ends on
        // 15.3.2025, so 15.9.2024 is waived and the last two stay owed.
        int deposited, riderYears;
        const char* standing;
        // With two deposited, 15.3.2024 is still open five days before the claim's date and is
        // waived all the same.
        QStringList owed;
    } cases[]{{"with deposits", "15.3.2023", 3, 0, "15.3.2026 F", {}},
              {"without any", "15.9.2024", 0, 10, "15.3.2026 F", {}},
              {"paid ahead", "15.3.2024", 2, 10, "15.3.2026 F", {}},
              {"until the rider ends", "15.3.2023", 3, 9, "15.3.2025 I", all.mid(4)},
              {"where the claim bears the day of its cheque", "15.3.2023", 2, 0, "15.3.2026 F", {}},
              {"not once the policy has lapsed, and the rider with it", "15.3.2023", 0, 0, "15.3.2023 R", all}};
    for (const auto& c : cases) {
        const int policy = Policy("H", D("15.3.2016"), 10, 3'000, D(c.unpaid), {{"ProposerInternalNo", 2}});
        const auto enterRider = [&] {
            RecordSet rider(*db, "select * from PolicyProposalRider where 1 = 0", "PolicyProposalRider");
            Fill(rider, WithRequired("PolicyProposalRider", {{"PolicyPropInternalNo", policy},
                                                             {"PolicyProposalRiderInternalNo", policy},
                                                             {"RiderInternalNo", 2},
                                                             {"HolderInternalNo", 1},
                                                             {"Term", c.riderYears}}));
            db->ApplyUpdatesInTransaction({&rider});
        };
        enterRider();
        if (c.deposited) Deposit(policy, D("16.3.2024"), c.deposited);
        const QStringList before = Dues(policy) + QStringList(Standing(policy)), paid = Settled(policy);

        // The claim is on the father's own policy. The child's is reached through its proposer,
        // who is the holder there.
        const int claim = Enter("Maturity", "CLA", D("20.3.2024"), {{"PolicyPropInternalNo", fathers}, {"MaturityType", "DT"}});
        const QStringList after = Dues(policy);
        EXPECT_EQ(Open(policy), c.owed) << c.what;
        EXPECT_EQ(Standing(policy), c.standing) << c.what;
        // Waived dues count as settled too and follow the paid ones, so only the beginning of the
        // list is compared.
        EXPECT_EQ(Settled(policy).mid(0, paid.size()), paid) << c.what;
        ledger::spPostPremiumDue(*db, {policy});
        EXPECT_EQ(Dues(policy), after) << c.what << ", worked out again";
        const int inVain = Deposit(policy, D("10.6.2024"), 1);
        EXPECT_EQ(Settled(policy).filter("by " + QString::number(inVain)).size(), 1) << c.what << ", and somebody pays all the same";
        ledger::spdpremiumdeposit(*db, inVain);
        EXPECT_EQ(Dues(policy), after) << c.what;
        // What counts is who was the proposer when the claim was entered. Each pass sets him back
        // first, since the one before ended with 1.
        for (const bool isEnteredLate : {false, true}) {
            Change("PolicyProposal", policy, {{"ProposerInternalNo", 2}});
            if (isEnteredLate) {
                db->Run("delete from PolicyProposalRider where PolicyPropInternalNo = :policy", {{"policy", policy}});
                enterRider();
            }
            for (const int next : {3, 1}) {
                Change("PolicyProposal", policy, {{"ProposerInternalNo", next}});
                EXPECT_EQ(Dues(policy), after) << c.what << ", and somebody else is the proposer now"
                                               << (isEnteredLate ? ", rider entered late" : "");
            }
        }

        ledger::spdMaturity(*db, claim);
        EXPECT_EQ(Dues(policy) + QStringList(Standing(policy)), before) << c.what << ", and the claim was a mistake";

        // Now 3 is the proposer when the claim is entered, so nothing is waived. Naming 2 for a
        // moment must not leave a waiver behind.
        Change("PolicyProposal", policy, {{"ProposerInternalNo", 3}});
        const int again = Enter("Maturity", "CLA", D("20.3.2024"), {{"PolicyPropInternalNo", fathers}, {"MaturityType", "DT"}});
        for (const int proposer : {2, 3}) Change("PolicyProposal", policy, {{"ProposerInternalNo", proposer}});
        EXPECT_EQ(Dues(policy), before.mid(0, before.size() - 1)) << c.what << ", and he was the proposer by a slip";
        // Without this the next case would begin with a proposer who is dead already.
        ledger::spdMaturity(*db, again);
    }
}
