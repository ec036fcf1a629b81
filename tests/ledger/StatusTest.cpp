/*
 * Checks the letter that stands for a policy's status, both as worked out for a given day and as
 * stored in PolicyStatus by the runs over the whole book. The tests enter policies, claims,
 * deposits and conversions, then change or delete them and expect the stored letter to follow.
 * Deaths reach further than the policy claimed on: they also fix the letter of other policies that
 * the dead person held or shared.
 */
#include "ledger/Book.h"
#include "ledger/Deletes.h"

class Status : public LedgerTest {
protected:
    // Returns the key of the claim, which fits its rows in both InsuranceTransaction and Maturity
    // and is what spdMaturity takes to delete it.
    int Claim(int policy, QDate date, const char* type)
    {
        return Enter("Maturity", "CLA", date, {{"PolicyPropInternalNo", policy}, {"MaturityType", type}});
    }
    QString Letter(int policy) { return Standing(policy).right(1); }
};
BOTH_ENGINES(Status);

TEST_P(Status, FollowsTheDates)
{
    const int yearly = Policy("Y", D("10.6.2019"), 20, 5'000, D("10.6.2024")), monthly = Policy("M", D("26.5.2022"), 20, 500, D("26.5.2024")),
              quarterly = Policy("Q", D("15.3.2014"), 20, 3'000, D("15.9.2023")), single = Policy("P", D("10.6.2014"), 1, 50'000, {}, {{"Term", 10}});
    const struct {
        int policy;
        const char *on, *letter;
    } cases[]{{yearly, "10.12.2024", "I"},   {yearly, "11.12.2024", "E"},   {monthly, "10.6.2024", "I"}, {monthly, "11.6.2024", "L"},
              {quarterly, "14.9.2024", "E"}, {quarterly, "15.9.2024", "R"}, {single, "9.6.2024", "F"},   {single, "10.6.2024", "M"}};
    for (const auto& c : cases) {
        EXPECT_EQ(ledger::GetStatus(*db, c.policy, D(c.on)), c.letter) << c.on;
        // SetStatus is given no day, so the clock has to be moved first. Both ways must come to
        // the same letter.
        TodayIs(D(c.on));
        ledger::SetStatus(*db);
        EXPECT_EQ(Letter(c.policy), c.letter) << c.on;
    }
    EXPECT_EQ(ledger::GetStatus(*db, 0, D("1.1.2024")), "");
}

TEST_P(Status, TheDailyRunMissesNoChange)
{
    Change("Member", 1, {{"BirthDate", D("1.1.2019")}});
    const int policies[]{Policy("Y", D("10.6.2019"), 20, 5'000, D("10.6.2024")), Policy("M", D("26.5.2022"), 20, 500, D("26.7.2024")),
                         Policy("P", D("10.6.2015"), 1, 50'000, {}, {{"Term", 10}}),
                         Policy("Q", D("1.6.2021"), 20, 5'000, D("1.3.2026"), {{"PlanInternalNo", 113}})};
    QString letters;
    QDate lastRun;
    for (const char* day : {"1.6.2024", "1.9.2024", "1.1.2025", "1.7.2025", "1.5.2026", "1.7.2026", "1.6.2024"}) {    // at last the clock is put back
        TodayIs(D(day));
        // Hands over the day of the previous run and keeps the present one for the next. The first
        // run gets a null date, and the last one a date that lies after its today.
        ledger::SetStatusSince(*db, std::exchange(lastRun, D(day)));
        for (const int policy : policies) letters += Letter(policy);
        letters += ' ';
    }
    // One group for each day, one letter for each policy in the order above. The last group equals
    // the first, since both runs have the same today. The fourth policy shows that a letter can
    // also return from R to I.
    EXPECT_EQ(letters, "IIFI ILFI ELFI RLMI RLMR RLMI IIFI ");
}

// An older book may count such a policy as paid up for less.
TEST_P(Status, OfPureCoverNothingIsLeftToBePaidUp)
{
    const int cover = Policy("Y", D("10.6.2015"), 20, 5'000, D("10.6.2020"), {{"PlanInternalNo", 822}});
    // Without a where clause this marks every policy, so the run has to replace a letter that is
    // already stored.
    db->Run("update PolicyProposal set PolicyStatus = 'R'");
    ledger::SetStatusSince(*db, D("9.6.2024"));
    EXPECT_EQ(Letter(cover), "L");
}

TEST_P(Status, TheEarliestClosingClaimDecides)
{
    const int policy = Policy("Y", D("10.6.2019"), 20, 5'000, D("10.6.2024"));
    // A claim of this type doesn't close the policy, so it never competes with the ones below.
    Claim(policy, D("1.1.2022"), "SB");
    EXPECT_EQ(Letter(policy), "I");
    // The surrender is entered last but dated a day earlier, and the date decides. Moved to
    // 4.6.2024, it leaves the first place to the death of 3.6.2024.
    const int death = Claim(policy, D("3.6.2024"), "DT"), surrender = Claim(policy, D("2.6.2024"), "SU");
    EXPECT_EQ(Letter(policy), "S");
    Change("InsuranceTransaction", surrender, {{"Date", D("4.6.2024")}});
    EXPECT_EQ(Letter(policy), "C");
    Change("Maturity", death, {{"MaturityType", "MA"}});
    EXPECT_EQ(Letter(policy), "M");
    // A run over the whole book must not replace the claim's letter with one worked out from the
    // premiums.
    ledger::SetStatus(*db);
    EXPECT_EQ(Letter(policy), "M");
    ledger::spdMaturity(*db, death);
    ledger::spdMaturity(*db, surrender);
    EXPECT_EQ(Letter(policy), "I");
}

// What somebody leaves to claim neither lapses nor matures any more. It does if he lives after all.
TEST_P(Status, APolicyLeftToClaimStaysAsItWasOnTheDayOfTheDeath)
{
    const int told = Policy("Y", D("1.1.2015"), 20, 5'000, D("1.1.2025")), left = Policy("Y", D("1.7.2022"), 20, 5'000, D("1.7.2023"));
    // Runs the update since yesterday and then reads the column itself, so that the letter is the
    // one the run left behind.
    const auto letter = [&] {
        ledger::SetStatusSince(*db, Today().addDays(-1));
        return db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", left}}).toString();
    };
    const QString lapsed = letter();
    EXPECT_EQ(lapsed, "L");
    // The claim is on the other policy of the same holder. On 1.6.2023 the premium of 1.7.2023
    // wasn't due yet, so the policy was in force. Moved to 1.3.2024, the death comes eight months
    // after that due date, too late to keep it.
    const int claim = Enter("Maturity", "CLA", D("1.6.2023"), {{"PolicyPropInternalNo", told}, {"MaturityType", "DT"}});
    EXPECT_EQ(letter(), "I");
    Change("InsuranceTransaction", claim, {{"Date", D("1.3.2024")}});
    EXPECT_EQ(letter(), lapsed) << "He had outlived it.";
    Change("InsuranceTransaction", claim, {{"Date", D("1.6.2023")}});
    EXPECT_EQ(letter(), "I");
    ledger::spdMaturity(*db, claim);
    EXPECT_EQ(letter(), lapsed);
}

// What a family pays after the death revives nothing. An employer had deducted it before, and the last premium came in time.
TEST_P(Status, APolicyIsLeftToClaimAsItWasPaidThen)
{
    const QDate died = D("15.12.2023");
    std::vector<std::pair<int, const char*>> policies;
    // Every deposit here is dated after the death on 15.12.2023. Seven premiums from 1.6.2023
    // reach to December, which helps in mode S but not in mode M. The yearly premium was only five
    // days overdue at the death.
    for (const auto& [mode, begun, unpaid, premiums, paidOn, letter] : {std::tuple("M", D("1.1.2023"), D("1.6.2023"), 7, D("1.3.2024"), "L"),
                                                                        {"S", D("1.1.2023"), D("1.6.2023"), 7, D("1.3.2024"), "I"},
                                                                        {"Y", D("10.12.2014"), D("10.12.2023"), 1, D("20.12.2023"), "I"}}) {
        policies.emplace_back(Policy(mode, begun, 10, 1'000, unpaid), letter);
        Deposit(policies.back().first, paidOn, premiums);
    }
    const int retired = Policy("S", D("1.1.2023"), 10, 1'000, D("1.6.2023"));
    // The six premiums paid later are those from June to November, due before the change of mode,
    // so they still count as premiums of mode S.
    Convert(retired, D("1.12.2023"), {{"Mode", "Y"}, {"Premium", 11'500}});
    Deposit(retired, D("1.3.2024"), 6);
    policies.emplace_back(retired, "I");
    // Entered last, when the deposits and the conversion are already in the book. This policy only
    // carries the claim.
    Enter("Maturity", "CLA", died, {{"PolicyPropInternalNo", Policy("Y", D("1.1.2015"), 20, 1'000, D("1.1.2030"))}, {"MaturityType", "DT"}});
    for (const auto& [policy, letter] : policies)
        EXPECT_EQ(db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}), letter) << policy;
}

TEST_P(Status, ACouplesPolicyStaysAsItWasOnTheDayOfTheFirstDeath)
{
    Put(*db, "Member", {{"MemberInternalNo", 2}, {"Name", "Bela"}, {"BirthDate", D("1.1.1985")}});
    // The first two differ only in the plan, and both name member 2 as joint holder. The third is
    // her own, and her death is claimed on it.
    const int both = Policy("Y", D("1.7.2022"), 20, 5'000, D("1.7.2023"), {{"PlanInternalNo", 89}, {"JointHolderInternalNo", 2}}),
              his = Policy("Y", D("1.7.2022"), 20, 5'000, D("1.7.2023"), {{"JointHolderInternalNo", 2}}),    // An older record may name her.
        hers = Policy("Y", D("1.1.2015"), 20, 5'000, D("1.1.2025"), {{"HolderInternalNo", 2}});
    EXPECT_EQ(Letter(both), "L");
    // She dies a month before the premium of 1.7.2023 falls due, so the policy on both lives goes
    // back to I.
    const int claim = Enter("Maturity", "CLA", D("1.6.2023"), {{"PolicyPropInternalNo", hers}, {"MaturityType", "DT"}});
    EXPECT_EQ(Letter(both), "I");
    EXPECT_EQ(Letter(his), "L") << "It covers one life.";
    ledger::spdMaturity(*db, claim);
    EXPECT_EQ(Letter(both), "L");
}

TEST_P(Status, AWholeLifePolicyRunsToTheAgeOf100)
{
    const int policy = Policy("Y", D("1.6.2000"), 15, 5'000, D("1.6.2015"), {{"Term", 0}});    // the holder was 20
    EXPECT_EQ(Letter(policy), "F");
    for (const auto& [born, letter] : {std::pair("1.1.1920", "M"), {"1.1.1980", "F"}}) {    // a slip that is put right
        Change("Member", 1, {{"BirthDate", D(born)}});
        EXPECT_EQ(Letter(policy), letter) << born;
    }
    // The known birthday has to come first, because the second pass erases it. Born on 1.1.1980,
    // the holder turns 100 on 1.1.2080, but the policy runs on to its anniversary on 1.6.2080. The
    // assumed birthday of 1.6.1980 leads to the same day.
    for (const bool isBornOnKnownDay : {true, false}) {
        if (!isBornOnKnownDay) Change("Member", 1, {{"BirthDate", QVariant()}, {"AssumedBirthDate", D("1.6.1980")}});
        EXPECT_EQ(ledger::GetStatus(*db, policy, D("31.5.2080")), "F") << isBornOnKnownDay;
        EXPECT_EQ(ledger::GetStatus(*db, policy, D("1.6.2080")), "M") << isBornOnKnownDay;
    }
}
