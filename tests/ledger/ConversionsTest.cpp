/*
 * Changes the terms of a policy and checks what the ledger makes of its dues, status, bank order,
 * annuity and nominee. Convert enters the new terms with the day from which they hold; premiums
 * already paid stay as they are, and the policy row shows a new mode once the premiums before that
 * day are paid. ConversionHistory keeps the terms before, so that ledger::spdConversion can bring
 * them back. Where a deposit was paid in the new mode, it has to be deleted before the conversion.
 */
#include "ledger/Book.h"
#include "ledger/Deletes.h"
#include "ledger/TermsHeld.h"
#include "support/Cells.h"

class Conversions : public LedgerTest {
protected:
    // Commenced on 1 January 2020 with a paying term of 20 years.
    int Old(const char* mode, Money premium, const char* firstUnpaid) { return Policy(mode, D("1.1.2020"), 20, premium, D(firstUnpaid)); }
    // A row has the terms that a conversion ended and the last day on which they held, in the
    // order in which the conversions were entered.
    QString History()
    {
        RecordSet set(*db, "select * from ConversionHistory order by ConversionInternalNo");
        set.Open();
        QStringList lines;
        for (int i = 0; i < set.Count(); ++i)
            lines << set.At(i).Text("Mode") + ' ' + set.At(i).Amount("Premium").ToText() + " to " + Shown(set.At(i).Date("ApplicableTo"));
        return lines.join(", ");
    }
    QString Mode(int policy) { return db->Value("select Mode from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}).toString(); }
    QString Nominee(int policy)
    {
        return db->Value("select Nominee from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}).toString();
    }
};
BOTH_ENGINES(Conversions);

TEST_P(Conversions, WhatIsPaidStaysAndCoversItsWholePeriod)
{
    const Values monthly{{"Mode", "M"}, {"Premium", 1'050}};
    for (const char* from : {"1.7.2022", "1.1.2022"}) {    // from the first unpaid premium on, or from one already paid
        const int policy = Old("H", 6'000, "1.1.2021");
        // Pays 1.1.2021, 1.7.2021 and 1.1.2022, so the client is covered until 30.6.2022. Monthly
        // premiums start on 1.7.2022 even if the conversion counts from 1.1.2022.
        const int deposit = Deposit(policy, D("5.1.2022"), 3);
        const QStringList open = Open(policy);
        const int conversion = Convert(policy, D(from), monthly);
        EXPECT_EQ(Settled(policy).value(2), "1.1.2022 6000 by " + QString::number(deposit));
        EXPECT_EQ(Open(policy).mid(0, 2), (QStringList{"1.7.2022 1050", "1.8.2022 1050"}));
        // The paying term ends with 2039: six months of 2022 and 17 whole years.
        EXPECT_EQ(Open(policy).size(), 17 * 12 + 6);
        EXPECT_EQ(Mode(policy), "M");
        EXPECT_EQ(History(), "H 6000 to " + Shown(D(from).addDays(-1)));
        EXPECT_EQ(db->Int("select SumAssured * Term from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}), 20'00'000);

        ledger::spdConversion(*db, conversion);
        EXPECT_EQ(Open(policy), open);
        EXPECT_EQ(Mode(policy), "H");
        EXPECT_EQ(History(), "");
    }
}

TEST_P(Conversions, WhoLeavesABankOrderPaysHimself)
{
    const int policy = Old("E", 1'000, "1.1.2023");
    db->Run("update PolicyProposal set ECS = 1");
    const auto byBank = [&] { return db->Int("select ECS from PolicyProposal"); };
    const int conversion = Convert(policy, D("1.1.2023"), {{"Mode", "Y"}, {"Premium", 11'500}});
    EXPECT_EQ(byBank(), 0);
    ledger::spdConversion(*db, conversion);
    EXPECT_EQ(byBank(), 1);
    // Two changes that are entered while the bank still pays.
    Convert(policy, D("1.3.2023"), {{"Mode", "Q"}, {"Premium", 2'950}});
    Convert(policy, D("1.6.2023"), {{"Mode", "H"}, {"Premium", 5'850}});
    EXPECT_EQ(byBank(), 1);
    // Pays January and February by the month and then the quarter from 1.3.2023. The first unpaid
    // premium is now that of 1.6.2023, where the second change begins, so the monthly mode is over
    // and the bank order with it.
    Deposit(policy, D("1.3.2023"), 3);
    EXPECT_EQ(byBank(), 0);
}

TEST_P(Conversions, ABankOrderForTheNewModeOutlivesACorrectionOfTheLastPremiumBefore)
{
    for (const char* monthly : {"M", "E"}) {
        const int policy = Old(monthly, 1'000, "1.1.2023");
        const auto byBank = [&] { return db->Int("select ECS from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}); };
        db->Run("update PolicyProposal set ECS = :ecs where PolicyPropInternalNo = :key", {{"ecs", ledger::IsCollected(monthly)}, {"key", policy}});
        Convert(policy, D("1.2.2023"), {{"Mode", "Q"}, {"Premium", 2'950}});
        // With the premium of January paid, the quarterly mode from 1.2.2023 comes into force, and
        // no bank order is left.
        int last = Deposit(policy, D("1.1.2023"), 1);
        EXPECT_EQ(byBank(), 0);
        for (const int ordered : {1, 0}) {
            // The order is now set by hand for the quarterly mode. Deleting the deposit puts the
            // policy back to the monthly mode with its own order, and entering it again must bring
            // back what was set here, a 0 as well as a 1.
            Change("PolicyProposal", policy, {{"ECS", ordered}});
            ledger::spdpremiumdeposit(*db, last);
            EXPECT_EQ(byBank(), ledger::IsCollected(monthly));
            last = Deposit(policy, D("1.1.2023"), 1);
            EXPECT_EQ(byBank(), ordered) << monthly;
        }
    }
}

TEST_P(Conversions, ABankOrderComesBackWithTheModeBefore)
{
    for (const int ecs : {0, 1}) {
        const int policy = Policy("Y", D("1.1.2020"), 20, 11'500, D("1.1.2023"), {{"ECS", ecs}});
        const auto byBank = [&] { return db->Int("select ECS from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}); };
        const int conversion = Convert(policy, D("1.1.2023"), {{"Mode", "E"}, {"Premium", 1'000}});
        EXPECT_EQ(byBank(), 1);
        // Mode E had set the order to 1. For another mode the value from before the conversion
        // must count, not that 1.
        Change("Conversion", conversion, {{"Mode", "H"}});
        EXPECT_EQ(byBank(), ecs);
        ledger::spdConversion(*db, conversion);
        EXPECT_EQ(byBank(), ecs);
    }
}

TEST_P(Conversions, APensionIsThatOfItsSumAlsoWhereChangesWereEnteredAhead)
{
    const int policy = Policy("Y", D("1.1.2020"), 20, 11'500, D("1.1.2023"), {{"Annuity", 10'000}});
    const auto annuity = [&] { return db->Amount("select Annuity from PolicyProposal"); };
    Convert(policy, D("1.1.2024"), {{"SumAssured", 50'000}, {"Premium", 5'750}});
    const int shorter = Convert(policy, D("1.1.2025"), {{"Term", 15}});
    // Pays 1.1.2023 and 1.1.2024, so that both changes hold: half the sum, and from 1.1.2025 a
    // shorter term.
    Deposit(policy, D("1.1.2024"), 2);
    EXPECT_EQ(annuity(), 0) << "that of another term is not known";
    // Without the shorter term the annuity can be worked out again: 10000 * 50000 / 100000 = 5000.
    ledger::spdConversion(*db, shorter);
    EXPECT_EQ(annuity(), 5'000);
}

TEST_P(Conversions, WhatAnOlderBookDoesNotTellOfTheTermsBeforeTakesNothingFromThePolicy)
{
    const int policy = Old("Y", 5'000, "1.1.2023");
    Convert(policy, D("1.1.2024"), {{"Premium", 6'000}});
    const QStringList before = CellsOf(*db, *Schema::Get().Find("PolicyProposal"));
    // The conversion of 2024 is still ahead, so the policy stands on the terms before it. Where
    // the history has none, posting the dues again must leave the policy's own values alone.
    for (const QString column : {"PlanInternalNo", "Term", "PremiumPayingTerm", "Mode", "SumAssured", "AccidentAmount"})
        db->Run("update ConversionHistory set " + column + " = null");
    ledger::spPostPremiumDue(*db, {policy});
    EXPECT_EQ(CellsOf(*db, *Schema::Get().Find("PolicyProposal")), before);
}

// By the month, banks collect in a mode of their own.
TEST_P(Conversions, ABankOrderStaysUnlessTheClientWillPayByTheMonth)
{
    for (const auto& [mode, ecs] : {std::pair("H", 1), {"M", 0}}) {
        const int policy = Policy("Y", D("1.1.2020"), 20, 11'500, D("1.1.2023"), {{"ECS", 1}});
        const auto byBank = [&] { return db->Int("select ECS from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}); };
        const int conversion = Convert(policy, D("1.1.2023"), {{"Mode", mode}, {"Premium", 5'900}});
        EXPECT_EQ(byBank(), ecs) << mode;
        ledger::spdConversion(*db, conversion);
        EXPECT_EQ(byBank(), 1) << mode;
    }
}

// A term may follow from the age at a Comm. Date that is put right.
TEST_P(Conversions, WhatWasCorrectedIsNotTakenBackWithThem)
{
    for (const auto& [column, wrong, right] : {std::tuple("PlanInternalNo", 14, 75), {"Term", 20, 18}, {"PremiumPayiTerm", 20, 18}}) {
        const auto standing = [&, column = column](int policy) {
            return db->Int(QString("select %1 from PolicyProposal where PolicyPropInternalNo = :key").arg(column), {{"key", policy}});
        };
        const int policy = Old("Y", 5'000, "1.1.2023"), other = Old("Y", 5'000, "1.1.2023");
        std::vector<int> conversions;
        for (const int one : {policy, other}) conversions.push_back(Convert(one, D("1.1.2023"), {{"Mode", "H"}, {"Premium", 2'600}}));
        // Corrected after the conversion, whose history is from before the correction. Deleting
        // the conversion must not bring the wrong value back; the other policy shows that an
        // uncorrected one stays.
        Change("PolicyProposal", policy, {{column, right}});
        EXPECT_EQ(standing(policy), right);
        for (const int conversion : conversions) ledger::spdConversion(*db, conversion);
        EXPECT_EQ(standing(policy), right);
        EXPECT_EQ(standing(other), wrong);
    }
}

TEST_P(Conversions, AChangeAheadShowsOnceThePremiumsBeforeItArePaid)
{
    const int policy = Old("M", 1'000, "1.7.2022");
    Convert(policy, D("1.1.2023"), {{"Mode", "Y"}, {"Premium", 11'500}});
    EXPECT_EQ(Open(policy).mid(4, 4), (QStringList{"1.11.2022 1000", "1.12.2022 1000", "1.1.2023 11500", "1.1.2024 11500"}));
    EXPECT_EQ(Mode(policy), "M");
    // Pays July to November. December is still open, so the monthly mode goes on until one more
    // premium is paid.
    Deposit(policy, D("1.12.2022"), 5);
    EXPECT_EQ(Mode(policy), "M");
    const int last = Deposit(policy, D("2.12.2022"), 1);
    EXPECT_EQ(Mode(policy), "Y");
    EXPECT_EQ(Standing(policy), "1.1.2023 R");
    ledger::spdpremiumdeposit(*db, last);
    EXPECT_EQ(Mode(policy), "M");
}

TEST_P(Conversions, ASecondPremiumEndsWithTheModeThatItWasEnteredFor)
{
    for (const bool hasDeposit : {false, true}) {
        SCOPED_TRACE(hasDeposit);
        // Either way the first unpaid premium is 15.3.2024, once as entered and once after a
        // deposit for 2023.
        const QDate entered = D(hasDeposit ? "15.3.2023" : "15.3.2024");
        const int policy = Policy("Y", D("15.3.2020"), 10, 10'000, entered, {{"Premium2", 10'500}, {"Premium2DOC", D("15.3.2025")}});
        if (hasDeposit) Deposit(policy, entered, 1);
        const QStringList untouched = Open(policy);
        const int monthly = Convert(policy, D("15.3.2024"), {{"Mode", "M"}, {"Premium", 900}});
        // Twelve monthly premiums from 15.3.2024 on come first, so index 12 is the day of the
        // second premium. Its 10500 was for a year and may not be charged for a month.
        EXPECT_EQ(Open(policy).value(12), "15.3.2025 900");
        // One that is entered now is for the monthly premiums.
        Change("PolicyProposal", policy, {{"Premium2", 950}});
        EXPECT_EQ(Open(policy).mid(11, 2), (QStringList{"15.2.2025 900", "15.3.2025 950"}));
        // S is paid monthly too, so a second premium that was entered for M goes on.
        const int salary = Convert(policy, D("15.3.2024"), {{"Mode", "S"}, {"Premium", 890}});
        EXPECT_EQ(Open(policy).mid(11, 2), (QStringList{"15.2.2025 890", "15.3.2025 950"})) << "as often as before";
        ledger::spdConversion(*db, salary);
        ledger::spdConversion(*db, monthly);
        EXPECT_EQ(Open(policy), untouched);
    }
}

TEST_P(Conversions, ASecondPremiumStillToComeFollowsTheFirst)
{
    const int policy = Policy("Y", D("15.3.2020"), 10, 10'000, D("15.3.2024"), {{"Premium2", 10'500}, {"Premium2DOC", D("15.3.2025")}});
    const QStringList untouched = Open(policy);
    // The second premium keeps its ratio of 1.05 to the first: 5100 gives 5355, and 2600 after the
    // correction gives 2730.
    const int half = Convert(policy, D("15.3.2024"), {{"SumAssured", 50'000}, {"Premium", 5'100}});
    EXPECT_EQ(Open(policy).mid(0, 2), (QStringList{"15.3.2024 5100", "15.3.2025 5355"}));
    Change("Conversion", half, {{"SumAssured", 25'000}, {"Premium", 2'600}});
    EXPECT_EQ(Open(policy).mid(0, 2), (QStringList{"15.3.2024 2600", "15.3.2025 2730"}));
    const int paid = Deposit(policy, D("15.3.2024"), 1);
    EXPECT_EQ(Open(policy).value(0), "15.3.2025 2730");
    ledger::spdpremiumdeposit(*db, paid);
    ledger::spdConversion(*db, half);
    EXPECT_EQ(Open(policy), untouched);
}

TEST_P(Conversions, SeveralOfThemAndTheirUndoing)
{
    const int policy = Policy("H", D("1.1.2020"), 20, 2'000, D("1.1.2021"), {{"Premium2", 2'500}, {"Premium2DOC", D("1.1.2022")}});
    const QStringList untouched = Dues(policy);
    // The second premium becomes 1800 * 2500 / 2000 = 2250.
    const int longer = Convert(policy, D("1.1.2021"), {{"PremiumPayingTerm", 25}, {"Premium", 1'800}});
    EXPECT_EQ(Dues(policy).mid(0, 3), (QStringList{"1.1.2021 1800", "1.7.2021 1800", "1.1.2022 2250"}));
    const int deposit = Deposit(policy, D("1.1.2022"), 3);
    // By 1.7.2022 the second premium is the one being paid, so the 3000 go into Premium2.
    const int dearer = Convert(policy, D("1.7.2022"), {{"Premium", 3'000}});
    EXPECT_EQ(Open(policy).value(0), "1.7.2022 3000");
    EXPECT_EQ(db->Amount("select Premium2 from PolicyProposal"), Money(3'000));
    const int single = Convert(policy, D("1.7.2022"), {{"Mode", "P"}, {"Premium", 40'000}});
    EXPECT_EQ(Open(policy), QStringList{"1.7.2022 40000"});
    // The last two conversions share a day, so the terms at 3000 end on the day before they began.
    EXPECT_EQ(History(), "H 2000 to 31.12.2020, H 2250 to 30.6.2022, H 3000 to 30.6.2022");

    // Pays the single premium, after which no due day is left. It has to be deleted before the
    // conversion that it was paid on.
    const int paid = Deposit(policy, D("1.7.2022"), 1);
    EXPECT_EQ(Standing(policy), "none F");
    ledger::spdpremiumdeposit(*db, paid);
    ledger::spdConversion(*db, single);
    EXPECT_EQ(Open(policy).value(0), "1.7.2022 3000");
    ledger::spdConversion(*db, dearer);
    EXPECT_EQ(Open(policy).value(0), "1.7.2022 2250");
    // A paying term of 25 years ends with 2044: one premium in 2022 and two in each of the 22
    // years after it.
    EXPECT_EQ(Open(policy).size(), 45);
    ledger::spdpremiumdeposit(*db, deposit);
    ledger::spdConversion(*db, longer);
    EXPECT_EQ(Dues(policy), untouched);
    EXPECT_EQ(db->Amount("select Premium from PolicyProposal"), Money(2'000));
    EXPECT_EQ(db->Amount("select Premium2 from PolicyProposal"), Money(2'500));
}

TEST_P(Conversions, TheRestAsASinglePremiumIsOwedUntilItIsPaid)
{
    const Values single{{"Mode", "P"}, {"Premium", 40'000}, {"PremiumPayingTerm", 1}};
    // Three still have premiums to pay: the next one ahead, one unpaid for five months, one for
    // over two years. The fourth has paid its ten years, so a single premium for the rest finds
    // nothing to replace.
    const int running = Old("Y", 5'000, "1.1.2025"), late = Old("Y", 5'000, "1.1.2024"), lapsed = Old("Y", 5'000, "1.1.2022"),
              paid = Policy("Y", D("1.1.2010"), 10, 5'000, D("1.1.2020"));
    for (const int policy : {running, late, lapsed, paid})
        Convert(policy, db->Date("select LastUnPaidPremium from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}), single);
    EXPECT_EQ(Standing(running), "1.1.2025 I");
    EXPECT_EQ(Standing(late), "1.1.2024 I") << "for six months, since four years are paid";
    EXPECT_EQ(Standing(lapsed), "1.1.2022 L");
    EXPECT_EQ(Standing(paid), "1.1.2020 F") << "nothing is due any more";
    Deposit(running, D("10.6.2024"), 1);
    EXPECT_EQ(Standing(running), "none F");
}

TEST_P(Conversions, OneThatLeavesNoPremiumGivesItBackWhenItIsDeleted)
{
    // Five years from 22.5.2013 end on 22.5.2018, so the open premium of 22.2.2018 is the last.
    const int policy = Policy("Q", D("22.5.2013"), 5, 2'000, D("22.2.2018"));
    const int yearly = Convert(policy, D("22.2.2018"), {{"Mode", "Y"}, {"Premium", 7'800}});
    EXPECT_EQ(Dues(policy), QStringList()) << "Only a quarter of the last year is left.";
    ledger::spdConversion(*db, yearly);
    EXPECT_EQ(Dues(policy), QStringList("22.2.2018 2000"));
}

// The half-yearly premium ended with the last quarter, and the way back to quarterly ones begins after the last of them.
TEST_P(Conversions, APolicyThatOwesNothingHasNotLapsed)
{
    // Two years from 8.5.2019 end on 8.5.2021. The half-year from 8.11.2020 reaches just as far
    // and takes in the open quarter of 8.2.2021; the second conversion starts when nothing is left
    // to pay.
    const int policy = Policy("Q", D("8.5.2019"), 2, 1'007, D("8.2.2021"));
    Convert(policy, D("8.11.2020"), {{"Mode", "H"}, {"Premium", 3'011}});
    Convert(policy, D("8.5.2021"), {{"Mode", "Q"}, {"Premium", 3'023}});
    EXPECT_EQ(Dues(policy), QStringList());
    EXPECT_EQ(Standing(policy).right(1), "F");
}

TEST_P(Conversions, ASinglePremiumForTheRestChangesNothingUntilItIsPaid)
{
    const int policy = Old("H", 5'000, "1.7.2024");
    Convert(policy, D("1.7.2024"), {{"Mode", "P"}, {"Premium", 40'000}, {"PremiumPayingTerm", 1}, {"SumAssured", 3'00'000}});
    // One letter for each day comes from InForce, which minds the status and what has been paid.
    // The one after the space comes from On and is the mode agreed for 1.7.2024, paid or not.
    const auto modes = [&](const char* status) {
        const ledger::TermsHeld held = ledger::ReadTerms(*db, {policy}).value(policy);
        QString all;
        for (const char* day : {"1.6.2024", "30.6.2024", "1.7.2024", "10.8.2024", "1.7.2034"}) all += held.InForce(D(day), status).terms.mode;
        return all + ' ' + held.On(D("1.7.2024")).mode;
    };
    EXPECT_EQ(modes("I"), "HHPPP P") << "Of days to come it is told what holds if the client pays.";
    // The single premium of 1.7.2024 is now overdue, so on that day and on 10.8.2024 the old mode
    // holds. The day in 2034 may still see the new one, but not with status R.
    TodayIs(D("10.8.2024"));
    EXPECT_EQ(modes("I"), "HHHHP P");
    EXPECT_EQ(modes("R"), "HHHHH P") << "who has stopped paying never comes to the new terms";
    // Once paid, the single premium counts from 1.7.2024 and not from the day of the deposit.
    Deposit(policy, D("10.8.2024"), 1);
    EXPECT_EQ(modes("F"), "HHPPP P");
}

TEST_P(Conversions, WhoStopsPayingNeverComesToLaterTerms)
{
    const int policy = Policy("Q", D("1.7.2015"), 20, 5'000, D("1.1.2024"));
    Convert(policy, D("1.7.2024"), {{"Mode", "Y"}, {"Premium", 19'000}});
    TodayIs(D("10.8.2024"));
    const auto modes = [&](const char* status) {
        const ledger::TermsHeld held = ledger::ReadTerms(*db, {policy}).value(policy);
        QString all;
        for (const char* day : {"31.12.2023", "1.7.2024", "10.8.2024", "1.7.2034"}) all += held.InForce(D(day), status).terms.mode;
        return all;
    };
    EXPECT_EQ(modes("R"), "QQQQ");
    EXPECT_EQ(modes("I"), "QQQY") << "who is late will pay";
    // Pays the quarters of January and April. That reaches 1.7.2024, and the yearly mode holds
    // from there though its own premium is still open.
    Deposit(policy, D("10.8.2024"), 2);
    EXPECT_EQ(modes("I"), "QYYY");
}

TEST_P(Conversions, TheMonthOfAnInstalmentIsChargedOnce)
{
    // Commenced on the 31st, its dues have come to stand on the 30th; the conversion counts from commencement.
    const int policy = Policy("Q", D("31.1.2022"), 10, 3'000, D("30.4.2022"));
    // The conversion counts from the 31st, a day after the due of 30.7.2022. That due must have
    // the new amount, and no second one may stand on 31.7.2022.
    Convert(policy, D("31.7.2022"), {{"Premium", 3'300}});
    EXPECT_EQ(Dues(policy).mid(0, 3), (QStringList{"30.4.2022 3000", "30.7.2022 3300", "30.10.2022 3300"}));
}

TEST_P(Conversions, TheNomineeGoesInAtOnceAndBack)
{
    const int policy = Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"), {{"Nominee", "Ravi"}});
    int conversion = Convert(policy, D("1.6.2024"), {{"Nominee", "Meera"}, {"AgeOfNominee", 7}});
    EXPECT_EQ(Nominee(policy), "Meera");
    Change("Conversion", conversion, {{"Nominee", "Kiran"}});
    EXPECT_EQ(Nominee(policy), "Kiran");
    ledger::spdConversion(*db, conversion);
    EXPECT_EQ(Nominee(policy), "Ravi");
    EXPECT_TRUE(db->Value("select AgeOfNominee from PolicyProposal").isNull());

    conversion = Convert(policy, D("1.6.2024"), {{"Nominee", "Meera"}});
    Change("PolicyProposal", policy, {{"Nominee", "Anil"}});
    Change("Conversion", conversion, {{"SumAssured", 200'000}});
    EXPECT_EQ(Nominee(policy), "Anil");    // the policy has had another one since
    ledger::spdConversion(*db, conversion);
    EXPECT_EQ(Nominee(policy), "Anil");
}

TEST_P(Conversions, AnotherNomineeHasNotTheFormerOnesRelation)
{
    const int policy =
        Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"), {{"Nominee", "Sarita"}, {"AgeOfNominee", 26}, {"RelationWithNominee", "Sister"}});
    const auto relation = [&] { return db->Value("select RelationWithNominee from PolicyProposal").toString(); };
    // The same name twice, with another age each time: the relation must survive both the entry
    // and the change.
    Change("Conversion", Convert(policy, D("1.6.2024"), {{"Nominee", "Sarita"}, {"AgeOfNominee", 30}}), {{"AgeOfNominee", 31}});
    EXPECT_EQ(relation(), "Sister") << "she is the same";
    const int conversion = Convert(policy, D("1.7.2024"), {{"Nominee", "Ramesh"}, {"AgeOfNominee", 40}});
    EXPECT_EQ(relation(), "");
    ledger::spdConversion(*db, conversion);
    EXPECT_EQ(relation(), "Sister");
}

TEST_P(Conversions, AnAdultNomineeNeedsNoAppointee)
{
    const int policy = Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"), {{"Nominee", "Ravi"}, {"AgeOfNominee", 7}, {"Appointee", "Meera"}});
    const auto appointee = [&] { return db->Value("select Appointee from PolicyProposal").toString(); };
    // At 17 the appointee stays and at 18 the name is dropped; deleting the conversion gives it
    // back.
    const int conversion = Convert(policy, D("1.6.2024"), {{"Nominee", "Kiran"}, {"AgeOfNominee", 17}});
    EXPECT_EQ(appointee(), "Meera");
    Change("Conversion", conversion, {{"AgeOfNominee", 18}});
    EXPECT_EQ(appointee(), "");
    ledger::spdConversion(*db, conversion);
    EXPECT_EQ(appointee(), "Meera");
}

TEST_P(Conversions, NothingChangesBeforePremiumsPaidInAnotherMode)
{
    const int policy = Old("Q", 3'000, "1.1.2024");
    // The second deposit was returned, so it pays nothing and the first unpaid premium stays that
    // of 1.4.2024.
    const int deposit = Deposit(policy, D("2.1.2024"), 1), returned = Deposit(policy, D("3.1.2024"), 1, {{"BounceDate", D("9.1.2024")}});
    const int conversion = Convert(policy, D("1.4.2024"), {{"Mode", "M"}, {"Premium", 1'050}});
    // The key is drawn before the deposit gets its own, so that the conversion entered under it
    // below is older by number but saved later.
    const int begun = db->GetNextId("InsuranceTransaction"), later = Deposit(policy, D("2.4.2024"), 2);
    const QStringList dues = Dues(policy);

    const QString premiums = "More Premiums have been entered after this Date. So this ";
    const QString first = ". Please delete the Premium Deposit first: 02/04/2024";
    EXPECT_EQ(Refused([&] { ledger::spdpremiumdeposit(*db, deposit); }), premiums + "Premium Deposit cannot be deleted" + first);
    EXPECT_EQ(Refused([&] {
                  Change("PremiumDeposit", deposit, {{"BounceDate", D("9.4.2024")}});
              }),
              premiums + "Premium Deposit cannot be changed" + first);
    EXPECT_EQ(Refused([&] { ledger::spdConversion(*db, conversion); }), premiums + "Conversion cannot be deleted" + first);
    EXPECT_EQ(Refused([&] { Change("Conversion", conversion, {{"Premium", 1'100}}); }), premiums + "Conversion cannot be saved" + first);
    const Values yearly{{"PolicyPropInternalNo", policy}, {"ApplicableFrom", D("1.4.2024")}, {"Mode", "Y"}};
    EXPECT_EQ(Refused([&] { Enter("Conversion", "CON", D("1.4.2024"), yearly, begun); }), premiums + "Conversion cannot be saved" + first);
    EXPECT_EQ(Dues(policy), dues);

    // A late fee touches no premium, and a returned deposit has paid none, so neither disturbs
    // what was paid later.
    EXPECT_EQ(Refused([&] { Change("PremiumDeposit", deposit, {{"LateFee", 20}}); }), "done");
    EXPECT_EQ(Refused([&] { ledger::spdpremiumdeposit(*db, returned); }), "done");

    // Premiums that were paid in one mode bind nobody: of the sum alone a conversion can still be corrected.
    const int sum = Convert(Old("Q", 3'000, "1.1.2024"), D("1.1.2024"), {{"SumAssured", 2'00'000}});
    Deposit(db->Int("select PolicyPropInternalNo from Conversion where ConversionInternalNo = :key", {{"key", sum}}), D("2.4.2024"), 1);
    EXPECT_EQ(Refused([&] { Change("Conversion", sum, {{"SumAssured", 3'00'000}}); }), "done");
    // From the last document back to the first they can be deleted, because nothing later rests on
    // them any more.
    EXPECT_EQ(Refused([&] { ledger::spdpremiumdeposit(*db, later); }), "done");
    EXPECT_EQ(Refused([&] { ledger::spdConversion(*db, conversion); }), "done");
    EXPECT_EQ(Refused([&] { ledger::spdpremiumdeposit(*db, deposit); }), "done");
    EXPECT_EQ(Dues(policy).value(0), "1.1.2024 3000");
}

// Converted from next January on, with a slip in the premium. Those that are paid until then are on the old terms.
TEST_P(Conversions, OnlyPremiumsOnItsTermsBindAConversion)
{
    const int policy = Old("M", 1'000, "1.9.2024"), ahead = Convert(policy, D("1.1.2025"), {{"Mode", "Y"}, {"Premium", 96'000}});
    // Pays September to December at 1000, before the conversion begins, so its premium can still
    // be corrected. The next deposit pays 1.1.2025 at 9600 and binds it.
    Deposit(policy, D("10.6.2024"), 4);
    EXPECT_EQ(Refused([&] { Change("Conversion", ahead, {{"Premium", 9'600}}); }), "done");
    EXPECT_EQ(Open(policy).value(0), "1.1.2025 9600");
    Deposit(policy, D("11.6.2024"), 1);
    EXPECT_TRUE(Refused([&] { Change("Conversion", ahead, {{"Premium", 9'700}}); }).endsWith("first: 11/06/2024"));

    // The amount alone is on the receipt as well; the sum isn't.
    const int other = Old("Y", 5'000, "1.1.2024"), dearer = Convert(other, D("1.1.2024"), {{"SumAssured", 2'00'000}, {"Premium", 91'200}});
    Deposit(other, D("10.6.2024"), 1);
    EXPECT_TRUE(Refused([&] {
                    Change("Conversion", dearer, {{"Premium", 19'200}});
                })
                    .endsWith("cannot be saved. Please delete the Premium Deposit "
                              "first: 10/06/2024"));
    EXPECT_TRUE(Refused([&] {
                    Change("Conversion", dearer, {{"Premium", QVariant()}});
                }).endsWith("10/06/2024"))
        << "the old premium would hold again";
    EXPECT_EQ(Refused([&] { Change("Conversion", dearer, {{"SumAssured", 3'00'000}}); }), "done");
}

// Four premiums are open, whatever each of them covers.
TEST_P(Conversions, ADepositPaysAsManyPremiumsAsItSays)
{
    const int policy = Old("Q", 3'000, "1.4.2021");
    Convert(policy, D("1.1.2022"), {{"Mode", "Y"}, {"Premium", 11'500}});
    // Three quarterly premiums of 2021 and the yearly ones of 2022 and 2023 make five, which
    // leaves 1.1.2024.
    Deposit(policy, D("10.6.2024"), 5);
    EXPECT_EQ(Standing(policy).section(' ', 0, 0), "1.1.2024");
}

// The half-year that begins on 1 March is paid. Whoever deletes that deposit by mistake and enters it again owes nothing from June on.
TEST_P(Conversions, APremiumCoversItsPeriodAlsoWhenItIsEnteredAgain)
{
    const int policy = Policy("H", D("1.3.2020"), 10, 6'000, D("1.3.2024")), paid = Deposit(policy, D("5.3.2024"), 1);
    Convert(policy, D("1.6.2024"), {{"Mode", "Q"}, {"Premium", 3'050}});
    const QStringList open = Open(policy);
    EXPECT_EQ(open.first(), "1.9.2024 3050");
    // Without the deposit the half-year from 1.3.2024 is open again. Once it is entered anew, that
    // premium must cover the time up to 31.8.2024 as before, so the first quarter is still that of
    // 1.9.2024.
    ledger::spdpremiumdeposit(*db, paid);
    Deposit(policy, D("5.3.2024"), 1);
    EXPECT_EQ(Open(policy), open);
}
