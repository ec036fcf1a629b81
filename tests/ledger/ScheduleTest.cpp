/*
 * Checks how a schedule of dues follows from a policy's terms, its opening date and its entries,
 * and which date a schedule opens on. Everything is built in memory, without a database. An entry
 * is either a deposit that pays a number of instalments or a conversion that changes terms from a
 * date on, and most tests compare the dues as lines of text.
 */
#include "ledger/Schedule.h"
#include <gtest/gtest.h>

using namespace ledger;

namespace {
QDate D(const char* text) { return QDate::fromString(text, "d.M.yyyy"); }

Terms Of(const char* mode, int years, Money premium) { return {.payingYears = years, .mode = mode, .premium = premium}; }

// "31.1.2022 1000 by 4": the dues of a schedule.
QStringList Lines(const Policy& policy)
{
    QStringList lines;
    // Whether a line says "by" depends on the paid amount and not on the deposit, so a due that is
    // paid without a deposit reads "by 0".
    for (const Due& due : MakeSchedule(policy, [](const Terms&, QDate) { return Money(); }).dues)
        lines << due.date.toString("d.M.yyyy") + ' ' + due.amount.ToText() + (due.paid != 0 ? " by " + QString::number(due.deposit) : QString());
    return lines;
}
}

TEST(Schedule, RunsToTheEndOfThePremiums)
{
    // The commencement decides how many instalments are left, and the opening decides their dates.
    // Opened on 1.4.2010, the monthly policy of one year gets 11 dues, though a twelfth on
    // 1.3.2011 would still fit before 15.3.2011.
    const struct {
        const char *mode, *commencement, *opening;
        int years, dues;
        const char* last;
    } cases[]{
        {"Y", "15.3.2010", "15.3.2010", 20, 20, "15.3.2029"}, {"Y", "15.3.2010", "15.3.2015", 20, 15, "15.3.2029"},
        {"M", "31.1.2022", "31.1.2022", 1, 12, "28.12.2022"},    // the day doesn't spring back
        {"M", "15.3.2010", "1.4.2010", 1, 11, "1.2.2011"},       // begun some days off
        {"Y", "15.3.2010", "1.3.2011", 20, 19, "1.3.2029"},      // or some days early
        {"S", "29.2.2020", "29.2.2020", 1, 12, "29.1.2021"},  {"Y", "15.3.2010", "15.3.2030", 20, 0, ""},
        {"X", "15.3.2010", "15.3.2010", 20, 0, ""},
    };
    for (const auto& c : cases) {
        const QStringList lines = Lines({D(c.commencement), D(c.opening), Of(c.mode, c.years, 1'000), {}});
        EXPECT_EQ(lines.size(), c.dues) << c.mode << c.commencement << c.opening;
        EXPECT_EQ(lines.value(lines.size() - 1).section(' ', 0, 0), c.last) << c.mode << c.commencement << c.opening;
    }
}

TEST(Schedule, EntriesTakeEffectInTheirOrder)
{
    Policy policy{D("1.1.2020"), D("1.1.2021"), Of("H", 3, 600), {}};
    EXPECT_EQ(Lines(policy), (QStringList{"1.1.2021 600", "1.7.2021 600", "1.1.2022 600", "1.7.2022 600"}));
    // Deposit 4 pays the first due. Deposit 6 stands after the conversion, so its three
    // instalments are one of 600 and two at the new 310.
    policy.entries = {{.key = 4, .instalments = 1}, {.key = 5, .from = D("1.1.2022"), .mode = "Q", .premium = 310}, {.key = 6, .instalments = 3}};
    EXPECT_EQ(Lines(policy),
              (QStringList{"1.1.2021 600 by 4", "1.7.2021 600 by 6", "1.1.2022 310 by 6", "1.4.2022 310 by 6", "1.7.2022 310", "1.10.2022 310"}));
    // Paid to the end: a longer paying term brings new instalments.
    policy.entries = {{.key = 4, .instalments = 9}, {.key = 5, .from = D("1.7.2022"), .payingYears = 4}};
    // The first four dues used up four of the nine instalments. The other five aren't carried over
    // to the dues that the longer term adds.
    EXPECT_EQ(Lines(policy).mid(4), (QStringList{"1.1.2023 600", "1.7.2023 600"}));
    // So it does where nobody knows the deposits, and the next one falls due with it.
    policy = {D("1.1.2020"), D("1.1.2023"), Of("Y", 3, 600), {{.key = 4, .from = D("1.7.2023"), .payingYears = 5}}};
    // Three years from 1.1.2020 end on the opening day itself, so nothing is due until the
    // conversion makes them five. The first unpaid due then takes the date of the conversion and
    // not that of the opening.
    EXPECT_EQ(MakeSchedule(policy, [](const Terms&, QDate) { return Money(); }).firstUnpaid, D("1.7.2023"));
}

// A new nominee comes on any day, and an import may write the terms that hold already.
TEST(Schedule, AConversionWithoutOtherTermsMovesNothing)
{
    Policy overdue{D("15.3.2020"), D("15.3.2021"), Of("Y", 4, 600), {}}, single{D("15.3.2020"), {}, Of("P", 1, 600), {}};
    for (Policy* policy : {&overdue, &single}) {
        const QStringList dues = Lines(*policy);
        // Entry 4 leaves its terms unset, which keeps those in force, and entry 5 repeats them.
        policy->entries = {{.key = 4, .from = D("1.12.2021")}, {.key = 5, .from = D("2.12.2021"), .mode = policy->terms.mode, .premium = 600}};
        EXPECT_EQ(Lines(*policy), dues);
        // There is one element for each conversion, with the terms that held before it, even where
        // it changed none.
        EXPECT_EQ(MakeSchedule(*policy, [](const Terms&, QDate) { return Money(); }).before, std::vector(2, policy->terms));
    }
}

TEST(Schedule, WhatIsPaidInFullDoesNotFallDueAgain)
{
    // The single premium counts as paid without any deposit, so the later premium of 700 asks for
    // nothing more.
    Policy single{D("15.3.2020"), {}, Of("P", 1, 600), {{.key = 4, .from = D("1.12.2021"), .sumAssured = 9'000, .premium = 700}}};
    EXPECT_EQ(Lines(single), QStringList("15.3.2020 600 by 0"));
    Policy paid{D("15.3.2020"),
                D("15.3.2021"),
                Of("Y", 3, 600),
                {{.key = 4, .instalments = 9}, {.key = 5, .from = D("1.12.2021"), .mode = "P", .premium = 700}}};
    EXPECT_EQ(Lines(paid), QStringList({"15.3.2021 600 by 4", "15.3.2022 600 by 4"}));
    // Turned into a single premium before, the rest falls due once.
    paid.entries[0].instalments = 1;
    // With one instalment paid, the due of 15.3.2022 is still open at the conversion and takes the
    // new premium of 700.
    EXPECT_EQ(Lines(paid), QStringList({"15.3.2021 600 by 4", "15.3.2022 700"}));
}

TEST(Schedule, OpensWhereSomebodySaidOrWhereItsRowsBegin)
{
    // They differ in what was paid and by what: nothing, 100 by deposit 7, and 100 without a
    // deposit.
    const Due open{D("1.4.2021"), 100}, paid{D("1.1.2021"), 100, 100, 7}, single{D("1.1.2020"), 100, 100};
    // An open row gives way to the entered date as long as there are no deposits, and prevails
    // once there are. A row paid by a deposit prevails either way. One paid without a deposit is
    // passed over, and the result is 1.4.2020, one quarter after the commencement.
    const struct {
        std::vector<Due> stored;
        bool deposits;
        const char *entered, *opening;
    } cases[]{
        {{}, false, "", "1.4.2020"},
        {{}, true, "1.1.2021", "1.1.2021"},
        {{open}, false, "1.7.2021", "1.7.2021"},
        {{open}, true, "1.7.2021", "1.4.2021"},
        {{paid, open}, true, "1.4.2021", "1.1.2021"},
        {{paid, open}, false, "1.4.2021", "1.1.2021"},    // its deposit was just deleted
        {{single}, false, "", "1.4.2020"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(OpeningDate(c.stored, c.deposits, D(c.entered), D("1.1.2020"), "Q"), D(c.opening)) << c.entered << c.opening;
}
