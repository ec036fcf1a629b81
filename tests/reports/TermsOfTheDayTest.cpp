/*
 * Checks that reports name the mode, sum and premium that held on the day a line is about, though
 * the policy has been converted since or will be soon. The fixture builds one policy with three
 * sets of terms; On tells which set belongs to a day, and Wrong walks through a printed report and
 * compares each dated line with it. Later tests add policies for cases that this walk doesn't
 * cover: a change shortly ahead, certificates, and papers that tell what a policy covers today.
 * The order of deposits and conversions matters throughout, since it decides which premium is the
 * next one.
 */
#include "plans/Plan.h"
#include "reports/ReportBook.h"
#include "reports/clients/Reports.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include "reports/sales/Reports.h"
#include "worth/Worth.h"

using namespace reports;

// A money-back policy of 2015 that was converted twice: from 2023 on it is half-yearly and for less, and from 2025 on quarterly. Today is 10 June
// 2024.
class TermsOfTheDay : public ReportBook {
protected:
    TermsOfTheDay()
    {
        // The rates were entered for plan 14; without this the commission reports would have none
        // for the policy below.
        db->Run("update CommissionRate set PlanInternalNo = 75");
        policy = Add("1", "Y", "5.1.2015", 20, 12'000, "5.1.2021", {{"PlanInternalNo", 75}});
        // Pays up to the day of the first conversion, so that the half-yearly terms start with the
        // next unpaid premium.
        for (const char* day : {"5.1.2021", "5.1.2022"}) Deposit(policy, D(day), 1, {{"PremiumAmount", 12'000}});
        Convert(policy, D("5.1.2023"), {{"SumAssured", 50'000}, {"Mode", "H"}, {"Premium", 3'100}});
        for (const char* day : {"5.1.2023", "5.7.2023", "5.1.2024"}) Deposit(policy, D(day), 1, {{"PremiumAmount", 3'100}});
        // Lies ahead of today. The premium of 5 July 2024 is still unpaid and half-yearly, so
        // reports on the coming months meet both modes.
        Convert(policy, D("5.1.2025"), {{"SumAssured", 40'000}, {"Mode", "Q"}, {"Premium", 1'300}});
    }

    // As printed, with Indian grouping, so that texts can be compared directly.
    struct Terms {
        QString mode, sum, premium;
    };
    static Terms On(QDate day)
    {
        // The day of a conversion belongs to the new terms: 4 January 2023 is yearly, 5 January
        // half-yearly. These figures have to change along with the constructor.
        if (day < D("5.1.2023")) return {"Yly", "1,00,000", "12,000"};
        return day < D("5.1.2025") ? Terms{"Hly", "50,000", "3,100"} : Terms{"Qly", "40,000", "1,300"};
    }
    // What each line says of mode, sum and premium that didn't hold on its day. Counts the lines.
    static QStringList Wrong(const print::Blocks& blocks, int& lines)
    {
        QStringList wrong;
        for (const print::Block& block : blocks) {
            // Lists may be nested at any depth; they all add to the same count.
            wrong << Wrong(block.blocks, lines);
            if (!block.table) continue;
            const print::Sheet& list = *block.table;
            // Gives the index of the first column with one of these captions, or the number of
            // columns if there is none.
            const auto find = [&](const QStringList& captions) {
                return std::ranges::find_if(list.columns, [&](const auto& column) { return captions.contains(column.caption); }) -
                       list.columns.begin();
            };
            const auto day = find({"Due Date", "S.B. Date", "Maturity Date", "Deposit Date"});
            // A list without such a date can't be judged, and its rows aren't counted either.
            if (day == std::ssize(list.columns)) continue;
            for (const auto& row : list.rows) {
                ++lines;
                const QDate date = row[size_t(day)].value.toDate();
                // Payouts to come name the present terms, but the sum of their day.
                const bool isPayout = list.columns[size_t(day)].caption != "Due Date" && date > Today();
                // A payout on 5 January 2030 would be expected with today's Hly and 3,100, but
                // with the sum of 40,000. A line with a due date goes by that date in all three.
                const Terms terms{On(isPayout ? Today() : date).mode, On(date).sum, On(isPayout ? Today() : date).premium};
                for (const auto& [captions, expected] :
                     {std::pair(QStringList{"Mode", "Md"}, terms.mode), {{"Sum Assured"}, terms.sum}, {{"Premium"}, terms.premium}})
                    if (const auto column = find(captions); column < std::ssize(list.columns)) {
                        // Some reports print 3,100.00 and others 3,100; both count as the same.
                        const QString shown = print::ShownText(row[size_t(column)].value, list.columns[size_t(column)].format).remove(".00");
                        // Names the line by its date, and the column by the first of its captions
                        // even where the list has the short one.
                        if (shown != expected) wrong << Shown(date) + ' ' + captions[0] + ' ' + shown;
                    }
            }
        }
        return wrong;
    }

    int policy = 0;
};
BOTH_ENGINES(TermsOfTheDay);

TEST_P(TermsOfTheDay, EachLineNamesThoseThatHeldThen)
{
    const int bill = Bill("JAN", 2024, 1);
    // One premium before the recorded deposits, one yearly and one half-yearly among them. Each is
    // billed with less than was earned, which gives the three lines of ShortCommission.
    for (const char* due : {"5.1.2018", "5.1.2022", "5.1.2023"}) Billed(bill, policy, due, 10, 50);
    const Values all{{"from", D("1.1.2015")}, {"to", D("31.12.2035")}}, soon{{"from", D("1.7.2024")}, {"to", D("31.12.2025")}};
    // Each letter in orders is one run of the report. The expected number of lines is that of
    // every run.
    const struct {
        Entity report;
        Values chosen;
        QString orders;
        // Eight yearly premiums from 2015 to 2022 and three half-yearly ones are paid, eleven in
        // all; less the three billed, GapCommission has 8. CommissionOutstanding starts from the
        // five deposits, two of which are billed, and has 3.
        int lines;
    } papers[] = {
        {PremiumDue(), soon, "D", 5},
        {PremiumReminder(), Or(soon, {{"two", true}}), "FH", 5},
        {PremiumDepositRegister(), all, "FPMH", 5},
        {PremiumCalendar(), {{"type", "D"}, {"year", 2022}}, "FH", 1},
        {PremiumCalendar(), {{"type", "D"}, {"year", 2024}}, "FH", 2},
        {PremiumCalendar(), {{"type", "D"}, {"year", 2025}}, "FH", 4},
        {CommissionCalendar(), soon, "FD", 5},
        {CommissionBill(), {{"month", "JAN"}, {"year", 2024}, {"no", 1}}, "", 3},
        {CommissionOutstanding(), all, "MP", 3},
        {ShortCommission(), all, "", 3},
        {GapCommission(), all, "FP", 8},
        {SurvivalBenefitRegister(), all, "FHD", 3},
        {SurvivalBenefitIntimation(), all, "FH", 3},
        {MaturityRegister(), all, "", 1},
        {MaturityIntimation(), all, "FH", 1},
    };
    for (const auto& paper : papers)
        for (const QString order : paper.orders.isEmpty() ? QString(' ') : paper.orders) {
            // Wrong adds to the count, so it has to start at zero for each run.
            int lines = 0;
            const QStringList wrong = Wrong(Print(paper.report, order == " " ? paper.chosen : Or({{"order", order}}, paper.chosen)).body, lines);
            EXPECT_EQ(wrong.join(", "), "") << qPrintable(paper.report.name + ' ' + order);
            // Without this a report that lost its rows or renamed its date column would pass, as
            // Wrong finds nothing to complain of there.
            EXPECT_EQ(lines, paper.lines) << qPrintable(paper.report.name + ' ' + order);
        }
}

TEST_P(TermsOfTheDay, AListOfEachPremiumHasTheSecondOneFromItsDayOn)
{
    const int other = Add("2", "Y", "5.1.2020", 10, 1'000, "5.1.2024", {{"Premium2", 2'000}, {"Premium2DOC", D("5.1.2025")}});
    const Values own{{"policies", QString::number(other)}, {"order", "D"}, {"layout", "S"}};
    // Premiums fall due on 5 January of 2024, 2025 and 2026. The second amount starts on the very
    // day of the one in 2025, which therefore has it already.
    EXPECT_EQ(Column(Print(PremiumDue(), "1.1.2024", "31.12.2026", own), "Premium"), "1,000 2,000 2,000");
}

// The mode that is ticked is that of the premium, too.
TEST_P(TermsOfTheDay, AModeFindsThePremiumsOfIt)
{
    const Values paid{{"from", D("1.1.2021")}, {"to", D("31.12.2024")}}, soon{{"from", D("1.7.2024")}, {"to", D("31.12.2025")}, {"order", "D"}};
    const struct {
        Entity report;
        Values chosen;
        // How many lines are expected when just this mode is ticked.
        int yearly, halfYearly, quarterly;
    } papers[] = {{PremiumDepositRegister(), paid, 2, 3, 0},
                  {CommissionOutstanding(), paid, 2, 3, 0},
                  {GapCommission(), paid, 2, 3, 0},
                  {PremiumDue(), soon, 0, 1, 4}};
    for (const auto& paper : papers)
        for (const auto& [mode, count] : {std::pair("Y", paper.yearly), {"H", paper.halfYearly}, {"Q", paper.quarterly}}) {
            int lines = 0;
            // Used for its count alone. In the period of PremiumDue the half-yearly premium is
            // that of 5 July 2024, and the four quarterly ones are those of 2025.
            Wrong(Print(paper.report, Or({{"modes", mode}}, paper.chosen)).body, lines);
            EXPECT_EQ(lines, count) << qPrintable(paper.report.name) << ' ' << mode;
        }
}

// One leaves his employer, and pays by the year from 20 July on. The premium of June isn't recorded yet. Another one has paid nothing since his
// policy was entered, and pays by the year from then on.
TEST_P(TermsOfTheDay, WhoPaysInAnotherModeSoonIsFoundByThatOfHisPremiums)
{
    // Policy 2 still owes a premium from before the change; the first unpaid one of policy 3 falls
    // on the day of the change itself.
    const int leaves = Add("2", "S", "20.7.2020", 20, 1'000, "20.6.2024"), changes = Add("3", "H", "20.7.2020", 20, 5'000, "20.7.2024");
    for (const int one : {leaves, changes}) Convert(one, D("20.7.2024"), {{"Mode", "Y"}, {"Premium", 11'500}});
    const auto found = [](const Entity& report, const char* mode, const Values& chosen) {
        const print::Report made = Print(report, Or({{"modes", mode}}, chosen));
        QStringList policies;
        // An empty report has no lists to go through. The reminder writes the caption of this
        // column as one word.
        for (const print::Block& list : print::IsEmpty(made) ? print::Blocks() : made.body)
            policies << Printed(list, report.name == "Premium Reminder" ? "PolicyNo" : "Policy No");
        policies.removeDuplicates();
        // Drops policy 1 of the fixture, which has a half-yearly premium in July as well.
        return policies.filter(QRegularExpression("[23]")).join(' ');
    };
    const auto inJuly = [](const char* order, bool two = false) {
        return Or({{"order", order}, {"from", D("1.7.2024")}, {"to", D("31.7.2024")}}, two ? Values{{"two", true}} : Values());
    };
    // The premium of 20 July is yearly for both, although today neither policy has changed yet.
    for (const char* order : {"F", "H", "P", "A", "D"}) EXPECT_EQ(found(PremiumDue(), "Y", inJuly(order)), "2 3") << order;
    for (const char* order : {"F", "H"})
        for (const bool two : {false, true}) EXPECT_EQ(found(PremiumReminder(), "Y", inJuly(order, two)), "2 3") << order << two;
    EXPECT_EQ(found(PremiumDue(), "S", inJuly("F")), "2") << "The premium of June is owed, too.";
    // By due date the list keeps to July, when policy 2 pays by the year already.
    EXPECT_EQ(found(PremiumDue(), "S", inJuly("D")), "");
    // No half-yearly premium of policy 3 is left, as its first unpaid one is yearly.
    EXPECT_EQ(found(PremiumDue(), "H", inJuly("F")), "");
    // These lists have no period. Policy 3 was entered as half-yearly, but its next premium isn't,
    // so it is missing here.
    for (const Entity& list : {PolicyRegister(), PolicyStatus()}) EXPECT_EQ(Column(Print(list, {{"modes", "H"}}), "Policy No"), "1");
}

// The last premium of a year may be paid in the next one, when others fall due already.
TEST_P(TermsOfTheDay, ACertificateNamesThoseOfThePremiumThatWasPaid)
{
    // The premium due in March is paid in April 2022, and by March 2023 the policy is quarterly.
    // The certificate has to show the 9,000 that was paid, not the 2,300 that followed.
    const int late = Add("2", "Y", "5.3.2020", 10, 9'000, "5.3.2022");
    Deposit(late, D("10.4.2022"), 1, {{"PremiumAmount", 9'000}});
    Convert(late, D("5.3.2023"), {{"Mode", "Q"}, {"Premium", 2'300}});
    const int unpaidSince = Add("3", "Q", "15.6.2022", 10, 1'000, "15.12.2022");    // Two premiums were paid before it was entered.
    // The change falls on the first unpaid day, so what was paid in 2022 was quarterly.
    Convert(unpaidSince, D("15.12.2022"), {{"Mode", "Y"}, {"Premium", 3'900}});
    for (const auto& [policy, terms] : {std::pair(late, "9,000.00 Yly"), {unpaidSince, "1,000.00 Qly"}}) {
        const print::Report report = Make(PremiumCertificate(), {{"year", 2022}, {"policies", QString::number(policy)}});
        EXPECT_EQ(Line(report.body.at(0), "Premium") + ' ' + Line(report.body.at(0), "Mode"), terms);
    }
}

TEST_P(TermsOfTheDay, ACertificateNamesASinglePremiumBesideItsTopUp)
{
    const int single = Add("4", "P", "1.5.2024", 1, 100'000, "", {{"PlanInternalNo", 805}});
    // Both rounds use the same policy, so the one without a top-up has to come first. The second
    // then adds 10,000 to the 1,00,000.
    for (const auto& [topUp, paid] : {std::pair(0, "1,00,000.00"), {10'000, "1,10,000.00"}}) {
        if (topUp) Deposit(single, D("1.6.2024"), 0, {{"DepositType", "T"}, {"OtherAmount", topUp}});
        const print::Report report = Make(PremiumCertificate(), {{"year", 2024}, {"policies", QString::number(single)}});
        EXPECT_EQ(Line(report.body.at(0), "Premium Paid"), paid);
    }
}

TEST_P(TermsOfTheDay, AStatusNamesTheSumOnWhichItsValuesRest)
{
    // Pays the premium of 5 July 2024. The next one is due on 5 January 2025, when the sum falls
    // to 40,000, but the values still rest on 50,000.
    Deposit(policy, D("9.6.2024"), 1, {{"PremiumAmount", 3'100}});    // The next premium is the first for a lower one.
    EXPECT_EQ(Column(Print(PolicyStatus()), "Sum Assured"), "50,000 50,000") << "and the total";
}

// What all lists of a report have in a column, each value once.
static QString Told(const print::Blocks& blocks, const QString& caption)
{
    // Unlike Printed this leaves out totals, which would look like one more value.
    QStringList told;
    for (const print::Block& block : blocks) {
        // The inner result is one line of text and is taken apart at the blanks, so that a value
        // found in several lists is still told once. Values with blanks inside would fall into
        // words.
        told << Told(block.blocks, caption).split(' ', Qt::SkipEmptyParts);
        for (size_t c = 0; block.table && c < block.table->columns.size(); ++c)
            if (const auto& column = block.table->columns[c]; column.caption == caption)
                for (const auto& row : block.table->rows) told << print::ShownText(row[c].value, column.format);
    }
    told.removeDuplicates();
    return told.join(' ');
}

// Papers for the insurer among them.
TEST_P(TermsOfTheDay, WhatAPolicyCoversIsThatOfTodayUntilItsNextPremium)
{
    const int bela = 2, reduced = Add("2", "Y", "5.1.2020", 20, 12'000, "5.1.2025",
                                      {{"HolderInternalNo", bela}, {"SumAssured", 300'000}, {"AccidentAmount", 300'000}});
    Put(*db, "PolicyProposalRider",
        {{"PolicyProposalRiderInternalNo", 1}, {"PolicyPropInternalNo", reduced}, {"RiderInternalNo", 1}, {"SumAssured", 250'000}});
    Convert(reduced, D("5.1.2025"), {{"SumAssured", 200'000}, {"AccidentAmount", 200'000}, {"Mode", "H"}, {"Premium", 4'100}});
    // The record has the new sum at once, though it starts in January. A report that simply read
    // it would be wrong until then.
    ASSERT_EQ(db->Amount("select SumAssured from PolicyProposal where PolicyNo = '2'"), 200'000);
    const int proposal =
        Enter("Proposal", "PRO", D("9.6.2024"),
              {{"ProposalNo", "7"}, {"HolderInternalNo", bela}, {"PlanInternalNo", 14}, {"AgencyInternalNo", 1}, {"Mode", "Y"}, {"FatherName", "S"}});
    // The proposal names the holder of the policy above both as its own holder and as the husband.
    Put(*db, "ProposalFemale", {{"ProposalInternalNo", proposal}, {"HusbandInternalNo", bela}});

    // Three ways to choose the same policy: by itself, by its holder's record and by the member.
    const Values own{{"policies", QString::number(reduced)}}, holder{{"record", bela}}, person{{"members", "2"}};
    // Runs twice, before and after the change, with the values expected at that time.
    const auto expect = [&](const QString& sum, const QString& rider, const QString& mode, const QString& premium) {
        const std::tuple<Entity, Values, const char*, QString> cases[] = {
            {PolicyStatus(), own, "Sum Assured", sum},
            {PolicyRegister(), own, "Sum Assured", sum},
            {PolicyRegister(), own, "Accident Amount", sum},
            {PolicyRegister(), own, "Premium", "4,100.00"},    // It stands beside its date.
            {ProposalForm(), {{"record", proposal}}, "Sum Assured", sum + ".00"},
            {ClientDataSheet(), person, "Sum Assured", sum},
            {ClientDataSheet(), person, "Accident S.A.", sum},
            {PolicyAnnexure(), holder, "Sum Assured", sum},
            {PolicyAnnexure(), holder, "Term Rider S.A.", rider},
            {PolicyAnnexure(), holder, "Mode", mode},
            {PolicyAnnexure(), holder, "Premium", premium},
        };
        for (const auto& [report, chosen, caption, value] : cases)
            EXPECT_EQ(Told(Print(report, chosen).body, caption), value)
                << qPrintable(report.name) << ' ' << caption << " on " << qPrintable(Shown(Today()));
        // Here the sum stands beside a caption and not in a list, so After looks for it. The
        // comparison also fails if the caption comes more than once.
        EXPECT_EQ(After(Print(PolicyDataSheet(), own).body, "Sum Assured :"), QStringList{sum + ".00"});
    };
    // The new terms are agreed, but the next premium is that of 5 January 2025, so the old ones
    // still hold.
    expect("3,00,000", "2,50,000", "Yly", "12,000");
    Deposit(reduced, D("9.6.2024"), 1, {{"PremiumAmount", 4'100}});
    // One day after the change, with its first premium paid. The rider of 2,50,000 wasn't part of
    // the conversion, yet it comes down to the new sum of 2,00,000.
    const ClockAt later{D("6.1.2025")};
    expect("2,00,000", "2,00,000", "Hly", "4,100");
}

// Until November 2003 it could cover twice the sum. Another mode leaves all of that.
TEST_P(TermsOfTheDay, ATermRiderOfTwiceTheSumIsToldInFull)
{
    const int bela = 2, old = Add("2", "Y", "5.1.2001", 30, 5'000, "5.1.2025", {{"HolderInternalNo", bela}, {"Term", 30}});
    Put(*db, "PolicyProposalRider",
        {{"PolicyProposalRiderInternalNo", 1},
         {"PolicyPropInternalNo", old},
         {"HolderInternalNo", bela},
         {"RiderInternalNo", plans::termRider},
         {"SumAssured", 2'00'000}});
    // A further policy that the same member might have wanted in June 2003. It isn't entered; it
    // serves to ask how large a rider she could still get.
    const plans::TPolicyDetail wanted{.PlanInternalNo = 14, .HolderInternalNo = bela, .DOC = D("1.6.2003"), .SumAssured = 50'00'000};
    // Asks anew at each call, so that the answers before and after the conversion can be compared.
    const auto stillAllowed = [&] {
        return plans::FindPlan(wanted.PlanInternalNo)->GetRiderMaxSA(wanted, {.HolderInternalNo = bela, .RiderInternalNo = plans::termRider});
    };
    const Money allowed = stillAllowed();
    // Changes mode and premium and leaves the sum alone, so nothing may bring the rider down.
    Convert(old, D("5.1.2025"), {{"Mode", "H"}, {"Premium", 2'600}});
    EXPECT_EQ(stillAllowed(), allowed) << "beside what she has already";
    // The valuation must have the full rider too, not just the papers printed below.
    EXPECT_EQ(Worth::Of(old, Today()).args.Riders.at(0).RiderSumAssured, 2'00'000);
    EXPECT_EQ(Told(Print(PolicyAnnexure(), {{"record", bela}}).body, "Term Rider S.A."), "2,00,000");
    EXPECT_EQ(Told(Print(ClientDataSheet(), {{"members", "2"}}).body, "Term Rider S.A."), "2,00,000");
}
