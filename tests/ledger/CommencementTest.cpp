/*
 * Corrects the date on which a policy began and checks what the ledger moves along: dues, billed
 * commission lines, conversions and maturity claims. A test enters a policy with what hangs on it
 * and calls BeginsOn, which changes the date in the policy's header; the ledger does the rest
 * within that save. Many tests then put the first date back and expect the first state again, so
 * nothing may be lost on the way.
 */
#include "ledger/Book.h"
#include "ledger/Deletes.h"

// What follows when a commencement date is corrected. Today is 10 June 2024.
class Commencement : public LedgerTest {
protected:
    void BeginsOn(int policy, const char* day) { Change("InsuranceTransaction", policy, {{"Date", D(day)}}); }
    // Writes a commission line for the premium due on that day. Tests that give a receipt enter
    // its Commission row first; 0 stands for none.
    void Bill(int policy, const char* due, int receipt = 0)
    {
        const int key = db->GetNextId("CommissionDetail");
        Put(*db, "CommissionDetail",
            {{"CommissionDetailInternalNo", key}, {"CommissionInternalNo", receipt}, {"PolicyPropInternalNo", policy}, {"DueDate", D(due)}});
    }
    QStringList Billed()
    {
        QStringList days;
        QSqlQuery line = db->Run("select DueDate from CommissionDetail order by CommissionDetailInternalNo");
        while (line.next()) days << ::Shown(Normal(Type::Date, line.value(0)).toDate());
        return days;
    }
};
BOTH_ENGINES(Commencement);

TEST_P(Commencement, DuesAndWhatWasBilledOnThemMoveToTheNearestDay)
{
    // Three years of quarters end with 15.12.2024. The deposit pays June, September and December
    // 2023, which leaves four premiums, at 3300 from March 2024 on.
    const int policy = Policy("Q", D("15.3.2022"), 3, 3'000, D("15.6.2023"));
    Deposit(policy, D("20.6.2023"), 3);
    const int dearer = Convert(policy, D("15.3.2024"), {{"Premium", 3'300}}), uncovered = Convert(policy, D("15.6.2024"), {{"AccidentAmount", 0}});
    for (const char* due : {"15.3.2022", "15.6.2023"}) Bill(policy, due);
    const QStringList before = Dues(policy);

    // Premiums now fall on the 2nd of January, April, July and October. 15.6.2023 is 17 days from
    // 2.7.2023 but 74 from 2.4.2023, so it goes to July.
    BeginsOn(policy, "2.4.2022");
    EXPECT_EQ(Open(policy), (QStringList{"2.4.2024 3300", "2.7.2024 3300", "2.10.2024 3300", "2.1.2025 3300"}));
    EXPECT_EQ(Settled(policy).value(0).section(' ', 0, 0), "2.7.2023");
    EXPECT_EQ(Billed(), (QStringList{"2.4.2022", "2.7.2023"}));
    EXPECT_EQ(db->Date("select Date from InsuranceTransaction where TransactionInternalNo = :key", {{"key", dearer}}), D("2.4.2024"));
    EXPECT_EQ(db->Date("select ApplicableFrom from Conversion where ConversionInternalNo = :key", {{"key", uncovered}}), D("2.7.2024"));

    BeginsOn(policy, "15.3.2022");
    EXPECT_EQ(Dues(policy), before);
    EXPECT_EQ(Billed(), (QStringList{"15.3.2022", "15.6.2023"}));
}

// February cuts the day of all premiums after it.
TEST_P(Commencement, WhatWasBilledStaysWithItsPremiumAtAMonthsEnd)
{
    const int policy = Policy("M", D("20.12.2023"), 3, 1'000, D("20.1.2024"));
    Deposit(policy, D("5.6.2024"), 4);
    for (const char* due : {"20.12.2023", "20.1.2024", "20.2.2024", "20.3.2024", "20.4.2024"}) Bill(policy, due);
    for (const auto& [day, billed] : {std::pair("31.12.2023", "31.12.2023 31.1.2024 29.2.2024 29.3.2024 29.4.2024"),
                                      {"20.12.2023", "20.12.2023 20.1.2024 20.2.2024 20.3.2024 20.4.2024"}}) {
        BeginsOn(policy, day);
        EXPECT_EQ(Billed().join(' '), billed);
        // The billed lines begin with the first premium and the settled ones with the second, so
        // the fourth settled stands beside the fifth billed.
        EXPECT_EQ(Settled(policy).value(3).section(' ', 0, 0), Billed().value(4));
    }
    // Three years from 20.12.2010 are over in 2013, so no due of 2024 is there to carry the lines
    // along. The second correction must still bring them to the right days.
    for (const char* day : {"20.12.2010", "31.12.2023"}) BeginsOn(policy, day);
    EXPECT_EQ(Billed().join(' '), "31.12.2023 31.1.2024 29.2.2024 29.3.2024 29.4.2024") << "with the slip no premium fell due";
}

// Begun in 2006 and unpaid since 2018. With 1996 typed for a while no premium falls due any more.
TEST_P(Commencement, ASlipInTheYearReopensNoPremium)
{
    for (const int deposits : {0, 8}) {
        // Twenty years from 2006 end with the premium of 15.3.2025, from 1996 with that of
        // 15.3.2015, before the first unpaid one. Eight instalments pay 2018 to 2025, so both open
        // and settled dues have to come back.
        const int policy = Policy("Y", D("15.3.2006"), 20, 5'000, D("15.3.2018"));
        if (deposits) Deposit(policy, D("10.6.2024"), deposits);
        const QStringList before = Dues(policy);
        BeginsOn(policy, "15.3.1996");
        EXPECT_EQ(Dues(policy), QStringList());
        BeginsOn(policy, "15.3.2006");
        EXPECT_EQ(Dues(policy), before) << deposits;
    }
}

TEST_P(Commencement, TheFirstPremiumGoesWithItIntoAnotherYear)
{
    const int policy = Policy("Y", D("15.3.2022"), 20, 5'000, D("15.3.2025"));
    Bill(policy, "15.3.2022");
    // 15.3.2022 is still a due day of a policy that begins in 2021. The line moves nevertheless,
    // because it was for the first premium.
    BeginsOn(policy, "15.3.2021");
    EXPECT_EQ(Billed(), QStringList("15.3.2021"));
    EXPECT_EQ(Standing(policy).section(' ', 0, 0), "15.3.2025") << "as the insurer's paper has it";
}

// It changes the premium of its day. A year later that is the first one, and the other grows and shrinks with it.
TEST_P(Commencement, AConversionChangesThePremiumThatFallsDueOnItsDay)
{
    const int policy = Policy("Y", D("15.3.2019"), 10, 10'000, D("15.3.2024"), {{"Premium2", 10'500}, {"Premium2DOC", D("15.3.2024")}});
    const int conversion = Convert(policy, D("15.3.2024"), {{"Premium", 9'000}});
    const auto premiums = [&] {
        return db->Amount("select Premium from PolicyProposal").ToText() + ' ' + db->Amount("select Premium2 from PolicyProposal").ToText();
    };
    // Begun in 2020, the conversion replaces the first premium, and the second keeps its ratio to
    // it: 9000 * 10500 / 10000 = 9450. Begun in 2019, it meets the second premium on its first day
    // and replaces that one.
    for (const auto& [day, agreed] : {std::pair("2.4.2019", "10000 9000"), {"15.3.2020", "9000 9450"}, {"15.3.2019", "10000 9000"}}) {
        BeginsOn(policy, day);
        EXPECT_EQ(premiums(), agreed) << day;
    }
    ledger::spdConversion(*db, conversion);
    EXPECT_EQ(premiums(), "10000 10500");
}

// An upgraded book has such premiums.
TEST_P(Commencement, ALaterPremiumThatWasEnteredForANewModeStays)
{
    const int policy = Policy("Y", D("15.3.2019"), 10, 10'000, D("15.3.2024"), {{"Premium2", 12'000}, {"Premium2DOC", D("15.3.2027")}});
    Convert(policy, D("15.3.2024"), {{"Mode", "H"}, {"Premium", 5'100}});
    // Entered after the conversion, so it is a half-yearly amount already. Keeping the ratio to
    // the first premium would make 12000 * 5100 / 10000 = 6120 of the old one.
    Change("PolicyProposal", policy, {{"Premium2", 6'000}});
    BeginsOn(policy, "2.4.2019");
    EXPECT_EQ(db->Amount("select Premium2 from PolicyProposal"), Money(6'000));
}

TEST_P(Commencement, AnAccidentCoverEndsWithTheSamePremium)
{
    const int policy = Policy("Y", D("15.3.2019"), 10, 10'000, D("15.3.2024"), {{"AccidentAmount", 1'00'000}});
    Convert(policy, D("15.3.2024"), {{"AccidentAmount", 0}});
    BeginsOn(policy, "10.1.2019");
    EXPECT_EQ(db->Amount("select AccidentAmount from PolicyProposal"), Money());
}

TEST_P(Commencement, AConversionThatCameOnAnyDayKeepsIt)
{
    const int single = Policy("P", D("23.12.2019"), 1, 50'000, {}), regular = Policy("M", D("7.1.2022"), 10, 1'000, D("7.1.2024"));
    // 26.12.2023 is no due day of either policy: one has a single premium, the other pays on the
    // 7th. So there is no premium for the conversion to follow.
    const int conversions[] = {Convert(single, D("26.12.2023"), {{"SumAssured", 200'000}}), Convert(regular, D("26.12.2023"), {{"Premium", 1'200}})};
    BeginsOn(single, "23.12.2018");
    BeginsOn(regular, "2.1.2022");
    for (const int conversion : conversions)
        EXPECT_EQ(db->Date("select ApplicableFrom from Conversion where ConversionInternalNo = :key", {{"key", conversion}}), D("26.12.2023"));
}

TEST_P(Commencement, ASlipOfAnyLengthMovesNoBilledPremiumForGood)
{
    for (const char* mode : {"Y", "H", "Q", "M"}) {
        const int policy = Policy(mode, D("15.3.2022"), 20, 5'000, D("15.3.2025"));
        for (const char* due : {"15.3.2022", "15.3.2023", "15.3.2024"}) Bill(policy, due);
        const QStringList before = Billed(), dues = Dues(policy);
        for (int months = -39; months <= 40; months += 3) {
            // The remainder has the sign of months and shifts the day by up to six either way: -39
            // gives 15.12.2018 less 4 days, 11.12.2018.
            BeginsOn(policy, qPrintable(D("15.3.2022").addMonths(months).addDays(months % 7).toString("d.M.yyyy")));
            BeginsOn(policy, "15.3.2022");
            ASSERT_EQ(Billed(), before) << mode << ' ' << months;
            ASSERT_EQ(Dues(policy), dues) << mode << ' ' << months;
        }
        // Billed reads the lines of all policies, so those of this mode must go before the next.
        db->Run("delete from CommissionDetail");
    }
}

// With a slip in its year the policy seems to have begun on the day of that premium.
TEST_P(Commencement, ABilledPremiumIsNotTakenForTheFirstOneOfASlip)
{
    const int policy = Policy("Y", D("15.3.2020"), 20, 5'000, D("15.3.2025"));
    Put(*db, "Commission", {{"CommissionInternalNo", 900}, {"ReceivedOn", D("10.4.2023")}});
    Bill(policy, "15.3.2023", 900);
    // The billed day now becomes the commencement, as that of a first premium would be. Moved
    // along as such, the line would end at 15.3.2020.
    BeginsOn(policy, "15.3.2023");
    BeginsOn(policy, "15.3.2020");
    EXPECT_EQ(Billed(), QStringList("15.3.2023"));
}

TEST_P(Commencement, ASinglePremiumIsBilledOnceAlsoWhereThePolicyWasDatedBack)
{
    const int policy = Policy("P", D("12.9.2023"), 1, 50'000, {});
    Put(*db, "Commission", {{"CommissionInternalNo", 900}, {"ReceivedOn", D("10.10.2023")}});
    Bill(policy, "12.9.2023", 900);
    // Here the line does follow, both ways: the policy has one premium, so the billed one can be
    // no other.
    for (const char* day : {"12.7.2023", "12.9.2023"}) {
        BeginsOn(policy, day);
        EXPECT_EQ(Billed(), QStringList(day));
    }
}

TEST_P(Commencement, AMaturityIsClaimedAsOfTheRightDay)
{
    const int policy = Policy("Y", D("15.3.2004"), 20, 5'000, D("15.3.2024"));
    // The claim of type MA falls at the end of the 20 years and follows the commencement; the one
    // of type SB keeps its date.
    const int maturity = Enter("Maturity", "CLA", D("15.3.2024"), {{"PolicyPropInternalNo", policy}, {"MaturityType", "MA"}}),
              benefit = Enter("Maturity", "CLA", D("15.3.2014"), {{"PolicyPropInternalNo", policy}, {"MaturityType", "SB"}});
    const auto day = [&](int claim) {
        return Shown(db->Date("select Date from InsuranceTransaction where TransactionInternalNo = :key", {{"key", claim}}));
    };
    BeginsOn(policy, "2.4.2003");
    EXPECT_EQ(day(maturity), "2.4.2023");
    EXPECT_EQ(day(benefit), "15.3.2014") << "the day of its cheque";
    BeginsOn(policy, "15.3.2004");
    EXPECT_EQ(day(maturity), "15.3.2024");
}
