/*
 * Checks what becomes of records when two users save at once. The races hand Race two recipes,
 * each of which types a record and returns the step that saves it, so that only the saving is
 * timed. Race brings both desks to the same point in each round and notes whose save was accepted,
 * and the tests hold those notes against the rows stored. The later tests need no second process:
 * another module or connection writes in between, and they check the refusal or the value that the
 * open form shows.
 */
#include "clients/policies/PolicyBook.h"
#include "ledger/Deletes.h"
#include "support/Desk.h"
#include "transactions/claims/Claims.h"
#include "transactions/deposits/PremiumDeposit.h"
#include <atomic>
#include <sys/mman.h>
#include <thread>

// Two desks, each a process of its own, type their records and then save them in the same instant.
class Races : public PolicyBook {
protected:
    static constexpr int rounds = 100;
    using Save = std::function<void()>;
    // Types the record of this round into a module and gives the step that saves it.
    using Typing = std::function<Save(Database&, int round)>;
    using Outcomes = std::array<std::array<bool, 2>, rounds>;    // Whether each desk was told of success.

    // Returns, for each round, which desks had their save accepted. The fixture's own connection
    // is closed meanwhile, so a test must store what the recipes need before it calls this.
    Outcomes Race(const Typing& first, const Typing& second)
    {
        struct Shared {
            std::atomic<int> arrived;
            Outcomes saved;
        };
        // A process sees its own copy of ordinary memory, so counter and results lie in a shared
        // mapping. Shared{} starts them at 0 and false.
        auto* shared = new (mmap(nullptr, sizeof(Shared), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0)) Shared{};
        const auto work = [&](size_t desk, const Typing& type) {
            const auto own = db.Connect();
            ledger::Attach(*own);
            for (int round = 0; round < rounds; ++round) {
                // Typing comes before the meeting point and outside RefusalOf: both desks have
                // typed before either saves, and only a refused save counts as a lost race.
                const Save save = type(*own, round);
                ++shared->arrived;
                // The counter is not reset, as the other desk may already have arrived for the
                // next round: round 0 waits for 2 arrivals, round 1 for 4. Sleeping 100
                // microseconds up to 300,000 times gives a stalled desk at least 30 seconds.
                for (int waited = 0; shared->arrived < 2 * (round + 1); ++waited) {
                    Refuse(waited > 300'000, "The other desk has stopped");
                    std::this_thread::sleep_for(std::chrono::microseconds(100));
                }
                // Desk 0 is late in rounds 0, 4, 8 and desk 1 in rounds 1, 5, 9, so either may
                // come first; in rounds 2 and 3 neither is held back.
                if (size_t(round) % 4 == desk) std::this_thread::sleep_for(std::chrono::milliseconds(20));    // Each is late now and then.
                shared->saved[size_t(round)][desk] = RefusalOf(save).isEmpty();
            }
        };
        // Closed before the desks start, since two processes can't share one inherited connection;
        // each opens its own in work.
        db.Close();
        Desk one([&] { work(0, first); }), two([&] { work(1, second); });
        EXPECT_TRUE(one.Finished());
        EXPECT_TRUE(two.Finished());
        db.Open();
        const Outcomes outcomes = shared->saved;
        munmap(shared, sizeof(Shared));
        return outcomes;
    }

    // One policy for each round, with two premiums due.
    void AddPolicies()
    {
        EntityModule module(*db, Policy());
        for (int round = 0; round < rounds; ++round) {
            Enter(module, QString::number(1000 + round), {2024, 12, 1}, {2025, 12, 1});
            module.FormSave();
            policies.push_back(module.Key().toInt());
        }
    }
    // The outer function types, the inner one saves. The module is held by a shared pointer
    // because it must outlive the typing and std::function needs a closure that can be copied.
    Typing Pay(QDate day)
    {
        return [=, this](Database& own, int round) {
            const auto deposit = std::make_shared<EntityModule>(own, PremiumDeposit());
            deposit->FormRefresh();
            deposit->Set("InsuranceTransaction").Current()["Date"] = day;
            BeginDeposit(*deposit, policies[size_t(round)]);
            return [deposit] { deposit->FormSave(); };
        };
    }
    // Both desks get the same number in the same round. With firstHolder 100, round 7 names member
    // 107; with 0 the holder stays as Enter leaves it.
    Typing AddPolicy(int firstHolder = 0)
    {
        return [=, this](Database& own, int round) {
            const auto policy = std::make_shared<EntityModule>(own, Policy());
            Enter(*policy, QString::number(1000 + round), {2024, 12, 1});
            if (firstHolder) policy->Set().Current()["HolderInternalNo"] = firstHolder + round;
            return [policy] { policy->FormSave(); };
        };
    }
    // Another desk writes to a table, and this one is told.
    void HearOf(const QString& table, const QString& change)
    {
        // Waits until db has reported a save, or fails the test after 500 pauses of 10 ms, about 5
        // seconds.
        const auto other = db.Connect();
        other->Run(change);
        other->Tell({table});
        bool heard = false;
        QObject listener;
        db->OnSave(&listener, [&](const Changes&) { heard = true; });
        for (int i = 0; i < 500 && !heard; ++i) {    // The server's news takes its time.
            QThread::msleep(10);
            db->Hear();
        }
        EXPECT_TRUE(heard);
    }
    int Count(const QString& table, const QString& column, const QVariant& value)
    {
        return db->Int("select count(*) from " + table + " where " + column + " = :value", {{"value", value}});
    }

    std::vector<int> policies;
};
BOTH_ENGINES(Races);

// The payments bear different days, so it is not an equal date that keeps the second out. Unequal
// bools mean exactly one winner, and the count shows that the loser left no row.
TEST_P(Races, APremiumIsPaidOnce)
{
    AddPolicies();
    const Outcomes saved = Race(Pay(Today()), Pay(Today().addDays(-1)));
    for (size_t round = 0; round < rounds; ++round) {
        ASSERT_NE(saved[round][0], saved[round][1]) << round;
        ASSERT_EQ(Count("PremiumDeposit", "PolicyPropInternalNo", policies[round]), 1) << round;
    }
}

TEST_P(Races, NothingIsPaidOnASurrenderedPolicy)
{
    AddPolicies();
    const Outcomes saved = Race(Pay(Today()), [this](Database& own, int round) {
        const auto claim = std::make_shared<EntityModule>(own, Claim());
        claim->FormRefresh();
        const Row c = claim->Set().Current();
        c["PolicyPropInternalNo"] = policies[size_t(round)];
        c["MaturityType"] = "SU";
        c["Amount"] = Money(90'000);
        return [claim] { claim->FormSave(); };
    });
    for (size_t round = 0; round < rounds; ++round) {
        ASSERT_TRUE(saved[round][1]) << round;
        // The premium may win or lose, so its outcome is not checked, only the order. Deposit 41
        // with claim 42 counts 0, deposit 43 would count 1. This relies on both tables taking
        // numbers that rise together.
        const int after = db->Int("select count(*) from PremiumDeposit d join Maturity m on m.PolicyPropInternalNo = d.PolicyPropInternalNo "
                                  "where d.PolicyPropInternalNo = :policy and d.PremiumDepositInternalNo > m.MaturityInternalNo",
                                  {{"policy", policies[round]}});
        ASSERT_EQ(after, 0) << round;
    }
}

TEST_P(Races, APolicyNumberIsStoredOnce)
{
    const Outcomes saved = Race(AddPolicy(), AddPolicy());
    for (size_t round = 0; round < rounds; ++round) {
        ASSERT_NE(saved[round][0], saved[round][1]) << round;
        ASSERT_EQ(Count("PolicyProposal", "PolicyNo", QString::number(1000 + round)), 1) << round;
    }
}

TEST_P(Races, APolicyIsEitherPaidOrDeleted)
{
    AddPolicies();
    answers.yes = false;    // Whoever is asked about the new deposit keeps the policy.
    const Outcomes saved =
        Race(Pay(Today()), [this](Database& own, int round) { return [&own, key = policies[size_t(round)]] { Policy().remove(own, key); }; });
    // The paying desk's bool serves as the expected count: 1 row in each table if it won, 0 if the
    // policy was deleted.
    for (size_t round = 0; round < rounds; ++round) {
        ASSERT_NE(saved[round][0], saved[round][1]) << round;
        for (const char* table : {"PolicyProposal", "PremiumDeposit"})
            ASSERT_EQ(Count(table, "PolicyPropInternalNo", policies[round]), saved[round][0]) << table << round;
    }
}

// Desk 0 enters a policy for member 100 + round while desk 1 deletes that member. Either both rows
// remain or neither does.
TEST_P(Races, AMemberIsEitherInsuredOrDeleted)
{
    for (int round = 0; round < rounds; ++round) AddMember(100 + round, "Member " + QString::number(round), {1986, 6, 10});
    const Outcomes saved = Race(AddPolicy(100), [](Database& own, int round) { return [&own, round] { ledger::spdMember(own, 100 + round); }; });
    for (size_t round = 0; round < rounds; ++round) {
        ASSERT_NE(saved[round][0], saved[round][1]) << round;
        ASSERT_EQ(Count("Member", "MemberInternalNo", int(100 + round)), saved[round][0]) << round;
        ASSERT_EQ(Count("PolicyProposal", "HolderInternalNo", int(100 + round)), saved[round][0]) << round;
    }
}

// No race is needed for these: the other desk saves while the dialog is open.
TEST_P(Races, TheLoserIsToldAndKeepsWhatHeTyped)
{
    EntityModule policy(*db, Policy()), other(*db, Policy());
    Enter(policy, "1000", {2024, 12, 1}, {2025, 12, 1});
    policy.FormSave();
    policies = {policy.Key().toInt()};

    // Only the saving is put off: the deposit is typed here, before the premium changes, and so is
    // out of date when it is saved.
    const Save pay = Pay(Today())(*db, 0);
    // Both forms open the record before either saves; otherwise the second would start from the
    // new premium and there would be no clash.
    for (EntityModule* desk : {&policy, &other}) desk->FormShowRecord(policies[0]);
    policy.Set().Current()["Premium"] = Money(12'000);
    other.Set().Current()["Premium"] = Money(11'000);
    policy.FormSave();
    EXPECT_TRUE(RefusalOf(pay).startsWith("Another user has paid a premium of this policy or changed it"));
    EXPECT_EQ(RefusalOf([&] { other.FormSave(); }), "Another user has changed Premium meanwhile. Please open the record again.");
    EXPECT_EQ(other.Set().Current().Amount("Premium"), Money(11'000));

    // Opened again to settle the clash over Premium, which leaves the deletion as the reason to
    // refuse.
    other.FormShowRecord(policies[0]);
    ledger::spdPolicyProposal(*db, policies[0]);
    EXPECT_EQ(RefusalOf([&] { other.FormSave(); }), "This record does not exist any more");

    // The condition fetches no rows, only the columns. The member is typed while family 1 still
    // stands and saved after it is gone.
    RecordSet members(*db, "select * from Member where 0 = 1", "Member");
    members.Open();
    members.Add(WithRequired("Member", {{"MemberInternalNo", 50}, {"PrintName", "Asha"}, {"Name", "Asha"}, {"FamilyInternalNo", 1}}))["Sex"] = "F";
    ledger::spdFamily(*db, 1);
    EXPECT_EQ(RefusalOf([&] { db->ApplyUpdatesInTransaction({&members}); }), "Another user has deleted this family");
}

TEST_P(Races, RatesOfAnotherDeskAreSeenOnTheNextScreen)
{
    EntityModule policy(*db, Policy());
    Enter(policy, "1000", {2024, 12, 1});
    const Money before = policy.Set().Current().Amount("Premium");
    HearOf("BasicPremium", "update BasicPremium set Amount = 60 where PlanInternalNo = 814");
    // Entered again with the same values, so a higher premium can only come from the new rate.
    Enter(policy, "1000", {2024, 12, 1});
    EXPECT_GT(policy.Set().Current().Amount("Premium"), before);
}

TEST_P(Races, WhatFollowsFromACorrectionAtAnotherDeskIsLookedAtBeforeItIsSaved)
{
    AddMember(100, "Asha Rao", {1986, 6, 10});
    const auto policy = MakeModule(*db, Policy());
    Enter(*policy, "1000", {2024, 12, 1});
    policy->Set().Current()["Nominee"] = "Asha Rao";
    EXPECT_EQ(policy->Set().Current().Int("AgeOfNominee"), 40);
    HearOf("Member", "update Member set BirthDate = '1976-06-10' where MemberInternalNo = 100");
    EXPECT_EQ(policy->Set().Current().Int("AgeOfNominee"), 50);
    EXPECT_EQ(RefusalOf([&] { policy->FormSave(); }),
              "Another user has put right the record of a person named here. Please check ages and amounts, and save again.");
    EXPECT_EQ(RefusalOf([&] { policy->FormSave(); }), "");
    // A slip that was put right leaves nothing to look at.
    Enter(*policy, "1001", {2024, 12, 1});
    policy->Set().Current()["Nominee"] = "Asha Rao";
    // The order matters: the form was filled while 1976 was stored, so 1986 is the slip and 1976
    // restores what it was filled from.
    for (const char* born : {"1986", "1976"})
        HearOf("Member", QString("update Member set BirthDate = '%1-06-10' where MemberInternalNo = 100").arg(born));
    EXPECT_EQ(RefusalOf([&] { policy->FormSave(); }), "");
}

TEST_P(Races, ValuesThatCannotBeMeantAreRefused)
{
    EntityModule policy(*db, Policy()), deposit(*db, PremiumDeposit());
    Enter(policy, "1000", {2024, 12, 1}, {2025, 12, 1});
    policy.FormSave();
    const std::tuple<const char*, QVariant, QString> cases[]{
        {"NoOfInstallment", INT_MAX, "No of Installments is out of range"},
        {"OtherAmount", -5, "Others can't be less than 0"},
        {"OtherAmount", 9e14, "Others is out of range"},
        {"ReceiptNo", QString("1") + QChar(0) + '2', "Receipt No. holds a character that can't be stored"}};
    for (const auto& [column, value, message] : cases) {
        // Each case begins a new deposit, or the value refused last would still stand in the form.
        deposit.FormRefresh();
        BeginDeposit(deposit, policy.Key().toInt());
        // Setting and saving are both inside, so it doesn't matter which of them refuses.
        EXPECT_EQ(RefusalOf([&, column = column, value = value] {
                      deposit.Set().Current().Set(column, value);
                      deposit.FormSave();
                  }),
                  message);
    }
    // Counting on from the first day of 9999 soon passes the last year of four digits.
    EXPECT_EQ(RefusalOf([&] {
                  Enter(policy, "1001", {9999, 1, 1}, {9999, 1, 1});
                  policy.Set().Current()["PremiumPayiTerm"] = 20;
                  policy.Set().Current()["Premium"] = Money(1'000);
                  policy.FormSave();
              }),
              "F. U. P. is out of range");
    EXPECT_GT(Money(9e14) + Money(9e14), Money(9e14)) << "a sum stops at the largest amount";
}
