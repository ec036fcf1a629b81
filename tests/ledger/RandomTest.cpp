/*
 * Lets a set of drawn policies live through seven rounds of entries and checks after each round
 * that the book holds what an independent account expects. The rounds build on one another,
 * because the same policies and the same database go through them all. Mismatches of every kind
 * share one counter, which prints the first three and fails the test at the end if it isn't 0.
 */
#include "core/LookUps.h"
#include "ledger/Deaths.h"
#include "ledger/Deletes.h"
#include "ledger/RandomBook.h"

// Against a plain account of what was entered.
class Random : public RandomBook {};
BOTH_ENGINES(Random);

TEST_P(Random, DocumentsComeToWhatWasEntered)
{
    const int count = qEnvironmentVariable("POLICIES", "2000").toInt();
    std::vector<Policy> policies;
    int wrong = 0;
    Put(*db, "Member", {{"MemberInternalNo", proposer}, {"Name", "Namdev"}, {"PrintName", "Namdev"}});
    // The proposer's own policy is there to carry the death claims below. It is paid up to
    // 1.1.2025, later than any of those deaths.
    const int proposers = LedgerTest::Policy("Y", D("1.1.2015"), 20, 9'000, D("1.1.2025"), {{"HolderInternalNo", proposer}});
    for (int number = 0; number <= 6; ++number) {
        Round round{QDate(2024, 3, 1).addDays(10 * number), db->GetNextId("InsuranceTransaction", count)};
        if (!number)
            for (int i = 0; i < count; ++i) policies.push_back(Draw(round));
        else
            for (Policy& policy : policies) Live(round, policy);
        // Every other round finds the proposer dead, so that a rider waives his premiums. Then it turns out to be a mistake.
        const QDate died = QDate(2022, 6, 1).addDays(100 * number);
        // Entered before the round is saved, so that the entries of odd rounds meet a proposer
        // already dead: on 9.9.2022 in round 1, 28.3.2023 in round 3 and 14.10.2023 in round 5. In
        // even rounds the 0 skips the block below.
        const int claim = number % 2 ? LedgerTest::Enter("Maturity", "CLA", died, {{"PolicyPropInternalNo", proposers}, {"MaturityType", "DT"}}) : 0;
        Save(round);
        if (claim) {
            const std::map<int, QString> waived = Stored();
            const QStringList paid = PaidBefore(died);
            // Posting once more for the same death must change nothing.
            ledger::spPostPremiumDue(*db, ledger::FollowDeaths(*db));
            EXPECT_TRUE(Stored() == waived) << "worked out again in round " << number;
            ledger::spdMaturity(*db, claim);
            EXPECT_EQ(PaidBefore(died), paid) << "round " << number;
        }
        // Not const, since operator[] adds an empty text for a policy without a row, which then
        // shows up as a mismatch. The claim is gone by now, so in odd rounds this also proves that
        // deleting it took back the waiver.
        std::map<int, QString> stored = Stored();
        for (const Policy& policy : policies)
            if (const QString expected = Expected(policy); stored[policy.key] != expected && ++wrong <= 3)
                ADD_FAILURE() << "round " << number << ", policy " << policy.key << ' ' << qPrintable(Described(policy)) << "\nstored   "
                              << qPrintable(stored[policy.key]) << "\nexpected " << qPrintable(expected);
        for (const Policy& policy : policies) {
            // Only keys that end in 0 go through the checks that ask the book policy by policy.
            if (policy.key % 10) continue;
            if (const QString paper = WronglyFree(policy); !paper.isEmpty() && ++wrong <= 3)
                ADD_FAILURE() << "round " << number << ", policy " << policy.key << ' ' << qPrintable(Described(policy)) << "\ndeleted  "
                              << qPrintable(paper);
            // Drawn once, because both sides must speak of the same day.
            const QDate day = AnyDay(round);
            const QString told = GetLoanAmountOnDate(policy.key, day).ToText() + ' ' + ledger::GetStatus(*db, policy.key, day),
                          expected = QString::number(Owed(policy, day)) + ' ' + plain::Status(policy, day);
            if (told != expected && ++wrong <= 3)
                ADD_FAILURE() << "round " << number << ", policy " << policy.key << ' ' << qPrintable(Described(policy)) << "\ntold     "
                              << qPrintable(told + " on " + ::Shown(day)) << "\nexpected " << qPrintable(expected);
        }
        QVariantList keys;
        for (const Policy& policy : policies) keys << policy.key;
        const QHash<int, ledger::TermsHeld> held = ledger::ReadTerms(*db, keys);
        for (const Policy& policy : policies)
            if (const QString terms = WrongTerms(policy, held[policy.key]); !terms.isEmpty() && ++wrong <= 3)
                ADD_FAILURE() << "round " << number << ", policy " << policy.key << ' ' << qPrintable(Described(policy)) << "\ntold     "
                              << qPrintable(terms) << "\nexpected " << qPrintable(Expected(policy));
    }
    EXPECT_EQ(wrong, 0) << "policies of " << count;
}
