/*
 * Drives the commission bill as a user would: begin or open a bill, type lines or have the pending
 * ones filled in, save, reopen and compare. A line takes its amount from the premium, the policy
 * year and the tariff, and may make a premium deposit on the way, so the tests follow policies,
 * conversions, deposits and loans as well. The fixture shares one bill module among its helpers,
 * and beginning another bill replaces the one on show. Refusals are compared by their text, and
 * questions to the user by what gathers in the answers. Today is 26/12/2026 in these tests.
 */
#include "clients/Masters.h"
#include "clients/policies/TdmPolicy.h"
#include "core/LookUps.h"
#include "platform/entity/Declined.h"
#include "transactions/DocumentBook.h"
#include "transactions/claims/Claims.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/deposits/FupUpdates.h"
#include "transactions/loans/Loans.h"
#include "transactions/proposals/Proposals.h"
#include "worth/Worth.h"

// Plan 814 earns 25 % in the first year with a bonus of 40 % on that, 7.5 % in the second and third, and 5 % later.
class Commissions : public DocumentBook {
protected:
    // Entering a line can open a premium deposit for the user to complete, so the dialogs have to
    // know that entity before a test adds such a line.
    Commissions() { dialogs.Add(PremiumDeposit()); }

    Row BeginBill(const char* month = "NOV")
    {
        // Received on 20 December, a bill of any month of 2026 passes the check that it can't be
        // received before its month. Tests that need another year call Begin themselves.
        return Begin(bill, {{"AgencyInternalNo", agency}, {"Month", month}, {"Year", 2026}, {"ReceivedOn", QDate(2026, 12, 20)}});
    }
    Row AddLine(const QString& set, const Values& values)
    {
        // The columns are set in the order given, so the policy has to come before its due date,
        // which is checked against it. If a column or the post is refused, the exception leaves
        // the begun line in the set, and a test that goes on has to post it again or remove it.
        // The row returned still belongs to the bill, so callers may change it after the post.
        const Row line = bill.Set(set).Add();
        for (const auto& [column, value] : values) line[column] = value;
        bill.Set(set).Post(line);
        return line;
    }
    Row AddLine(int policy, QDate due) { return AddLine("CommissionDetail", {{policyKey, policy}, {"DueDate", due}}); }
    // What the user is told of deposits that these policies keep.
    QStringList DepositsLeft(const std::vector<int>& policies)
    {
        // The client and the date are fixed in the text: it fits policies of Ramesh Patil whose
        // deposit reaches 15/03/2026, whatever due date the line has by now. The order of the
        // policies counts too.
        QString told = "The premiums of these policies stay deposited up to the date given.\n"
                       "If one was not paid, please correct or delete its deposit in the Premium Deposit Register:";
        for (const int policy : policies) told += '\n' + TdmPolicy(policy).PolicyNo + ", Ramesh Patil, 15/03/2026";
        return {told};
    }
    // One text for each line, such as "15/03/2024 5 10000 500 0": the fifth premium, of 10,000,
    // earns 5 % and no bonus.
    QStringList Lines() { return Texts(bill.Set("CommissionDetail"), {"DueDate", "PolicyInYear", "PremiumAmount", "CommissionAmount", "Bonus"}); }

    // Has to stand before the bill, as members are built in the order of their declaration and the
    // bill's entity is made from the dialogs.
    Dialogs dialogs;
    EntityModule bill{*db, CommissionReceipt(dialogs)};
};
BOTH_ENGINES(Commissions);

TEST_P(Commissions, BillsAreNumberedAndDatedInTheirMonth)
{
    BeginBill();
    bill.FormSave();
    const QVariant first = bill.Key();
    EXPECT_EQ(BeginBill().Int("BillNo"), 2);
    // The number serves as the day of the bill's date, so the limit is the length of the month, 30
    // for November. Bills 1 and 2 are stored below as 01/11/2026 and 02/11/2026, which keeps them
    // apart and in order.
    EXPECT_EQ(RefusalOf([&] { Fill(bill, {{"BillNo", 31}}); }), "Bill No must be between 1 and 30");
    EXPECT_EQ(RefusalOf([&] { Fill(bill, {{"ReceivedOn", QDate(2026, 10, 31)}}); }), "Recieved date can 't be lessthan Bill month");
    for (const int year : {26, 20'266}) EXPECT_EQ(RefusalOf([&] { Fill(bill, {{"Year", year}}); }), "Bill Year must be between 1900 and 9999");
    for (const QVariant& year : {QVariant(), QVariant(2026)}) Fill(bill, {{"Year", year}});    // It may be wiped out and typed later.
    bill.FormSave();
    EXPECT_EQ(Stored("select Date from InsuranceTransaction order by Date"), QStringList({"01/11/2026", "02/11/2026"}));
    EXPECT_EQ(BeginBill().Int("BillNo"), 3);
    // Typing the number of a stored bill opens that bill instead of giving its number to the new
    // one.
    Fill(bill, {{"BillNo", 1}});
    EXPECT_EQ(bill.Key(), first);
    // With neither month nor year there is no date to be made for the bill.
    EXPECT_EQ(Refused(bill.entity, {{"AgencyInternalNo", agency}}), "Invalid Date entered");
    // The bill of September would be dated 01/09/2026, some weeks before this licence.
    db->Run("update Agency set LicenceDate = :day", {{"day", QDate(2026, 10, 5)}});
    EXPECT_EQ(RefusalOf([&] { BeginBill("SEP"); }), "Bill date is before Agency Licence date");

    // Older programs took any year.
    db->Run("update Commission set Year = 26 where CommissionInternalNo = :key", {{"key", first}});
    // Opening must accept the year that typing refuses, or such a bill could never be corrected.
    bill.FormShowRecord(first);
    Fill(bill, {{"Year", 2026}});
    bill.FormSave();
}

TEST_P(Commissions, ARefusedNumberLeavesTheBillOnShowWhole)
{
    const int policy = AddPolicy({2020, 3, 15}, {2027, 3, 15});
    QVariantList bills;
    for (const int year : {2024, 2025}) {
        Begin(bill, {{"AgencyInternalNo", agency}, {"Month", "APR"}, {"Year", year}, {"ReceivedOn", QDate(year, 5, 1)}});
        AddLine(policy, {year, 3, 15});
        bill.FormSave();
        bills << bill.Key();
    }
    bill.FormShowRecord(bills[1]);
    // The year leads from the bill of April 2025 to the stored one of April 2024, and the 20 is
    // then typed there. The number 39 refused next must not leave the module between two bills,
    // with the key of one and the lines of the other.
    Fill(bill, {{"Year", 2024}, {"Other", 20}});
    EXPECT_EQ(RefusalOf([&] { Fill(bill, {{"BillNo", 39}}); }), "Bill No must be between 1 and 30");
    EXPECT_EQ(bill.Key(), bills[0]);
    EXPECT_EQ(Lines(), QStringList("15/03/2024 5 10000 500 0"));
    EXPECT_EQ(Texts(bill.Set().Current(), {"Year", "BillNo", "Other"}), "2024 1 20") << "what he has typed there stays";
    Fill(bill, {{"Year", 2025}});
    EXPECT_EQ(bill.Key(), bills[1]) << "he still gets back to the bill that he had opened";
    EXPECT_EQ(Lines(), QStringList("15/03/2025 6 10000 500 0"));
    EXPECT_EQ(Save(bill), "");
}

// Without it, what was received would be receivable again. Older books have lines without one.
TEST_P(Commissions, AStoredLineKeepsADueDate)
{
    const int policy = AddPolicy({2023, 3, 15}, {2027, 3, 15});
    BeginBill();
    AddLine(policy, {2026, 3, 15});
    bill.FormSave();
    const QVariant key = bill.Key();
    bill.FormShowRecord(key);
    // Clearing the date by hand is refused, while a line that was read without one can still be
    // saved. The amount is changed further down so that the save has something to write in just
    // that line.
    bill.Set("CommissionDetail").At(0)["DueDate"] = QVariant();
    EXPECT_EQ(Save(bill), "DueDate must have a value");
    db->Run("update CommissionDetail set DueDate = null");
    bill.FormShowRecord(key);
    bill.Set("CommissionDetail").At(0)["CommissionAmount"] = 10;
    EXPECT_EQ(Save(bill), "");
}

TEST_P(Commissions, LinesTakeRateAndBonusOfTheirPolicyYear)
{
    const int policy = AddPolicy({2023, 3, 15}, {2027, 3, 15});
    const Row receipt = BeginBill(), line = bill.Set("CommissionDetail").Add();
    line[policyKey] = policy;
    // The policy began in 2023 and is unpaid from 15/03/2027, so the choices run over the four
    // premiums paid. Typing is judged by the policy's due dates instead: the refused ones lie a
    // day before the start, a day beside a due date, and 21 years after the start.
    EXPECT_EQ(Choices(bill, line, "DueDate"), QStringList({"15/03/2023", "15/03/2024", "15/03/2025", "15/03/2026"}));
    for (const QDate wrong : {QDate(2023, 3, 14), QDate(2027, 3, 16), QDate(2044, 3, 15)})
        EXPECT_EQ(RefusalOf([&] { line["DueDate"] = wrong; }), "Entered date is not a valid due date");
    line["DueDate"] = QDate(2023, 3, 15);
    AddLine(policy, {2025, 3, 15});
    const Row later = AddLine(policy, {2026, 3, 15});
    // The typed bonus of 20 has to outlast the change of commission in the fourth year. In the
    // first year the same change recalculates it: 40 % of 2,000 gives 800.
    later["Bonus"] = 20;
    later["CommissionAmount"] = Money(450.5);
    EXPECT_EQ(later.Amount("Bonus"), 20) << "a bonus follows a corrected commission in the first year only";
    later["Bonus"] = 0;
    line["CommissionAmount"] = 2'000;
    const QStringList lines{"15/03/2023 1 10000 2000 800", "15/03/2025 3 10000 750 0", "15/03/2026 4 10000 450.5 0"};
    EXPECT_EQ(Lines(), lines);
    const QStringList totals{"NoOfRecords", "FirstYearCommission", "SecondThirdYearCommission", "SubsequentYearCommission", "NetAmount"};
    // 2,000 + 750 + 450.50 of commission and 800 of bonus make 4,000.50, which is rounded to
    // 4,000.
    EXPECT_EQ(Texts(receipt, totals), "3 records entered 2000 750 450.5 4000") << "half a rupee goes to the even one";
    receipt["NetAmount"] = 3'999;
    bill.FormSave();
    // All three premiums were paid already, so no line had to ask about a deposit.
    EXPECT_EQ(answers.said, QStringList());

    bill.FormShowRecord(bill.Key());
    EXPECT_EQ(Lines(), lines);
    // Beginning a line and leaving it empty must neither count as a record nor recalculate the net
    // amount, or the typed 3,999 would turn into 4,000 again.
    bill.Set("CommissionDetail").Remove(bill.Set("CommissionDetail").Add());
    EXPECT_EQ(Texts(bill.Set().Current(), totals), "3 records entered 2000 750 450.5 3999") << "a look into the grid keeps a typed amount";
    EXPECT_FALSE(bill.Changed());
}

// A slip in the policy comes out when the insurer pays less than its premium would earn. What he has paid stays, and so does a typed bonus.
TEST_P(Commissions, LinesTellWhatAPremiumEarnsOnceItsPolicyIsPutRight)
{
    const auto lines = [&](int policy) {
        // ActualCommission is what the premium would earn by the tariff, CommissionAmount what the
        // insurer has paid. Side by side they show which of the two moves when the policy is
        // corrected.
        return Stored(QString("select DueDate, ActualCommission, CommissionAmount, Bonus from CommissionDetail where PolicyPropInternalNo = %1 "
                              "order by DueDate")
                          .arg(policy))
            .join(", ");
    };
    const QString entered = "15/03/2025 2500 2000 800, 15/03/2026 750 700 20";
    // With a premium of 8,000 the tariff gives 2,000 and 600. With a start in 2024 the first line
    // falls into the second year, earns 750 and loses its calculated bonus. A paying term of 12
    // years lowers the first year to 20 %, which is 2,000. A nominee changes nothing.
    const struct {
        QString column;
        QVariant slip, right;
        QString expected;
    } slips[]{{"Premium", 10'000, 8'000, "15/03/2025 2000 2000 800, 15/03/2026 600 700 20"},
              {"Date", QDate(2025, 3, 15), QDate(2024, 3, 15), "15/03/2025 750 2000 0, 15/03/2026 750 700 20"},
              {"PremiumPayiTerm", 20, 12, "15/03/2025 2000 2000 800, 15/03/2026 750 700 20"},
              {"Nominee", "", "Asha", entered}};
    for (const auto& slip : slips) {
        SCOPED_TRACE(qPrintable(slip.column));
        const int policy = AddPolicy({2025, 3, 15}, {2027, 3, 15});
        BeginBill();
        AddLine(policy, {2025, 3, 15})["CommissionAmount"] = 2'000;
        const Row second = AddLine(policy, {2026, 3, 15});
        second["CommissionAmount"] = 700;
        // Typed in a year that earns none, this bonus has to survive each of the corrections. The
        // 800 of the first line is calculated, so it may go and come back.
        second["Bonus"] = 20;
        bill.FormSave();
        ASSERT_EQ(lines(policy), entered);
        const auto correct = [&](const QVariant& value) {
            EntityModule module(*db, Policy());
            module.FormShowRecord(policy);
            Fill(module, {{slip.column, value}});
            module.FormSave();
        };
        correct(slip.right);
        EXPECT_EQ(lines(policy), slip.expected);
        // Putting the slip in again must restore the lines exactly, including the bonus of 800
        // that a changed start had taken away. So nothing may be lost when a correction sets it to
        // 0.
        correct(slip.slip);
        EXPECT_EQ(lines(policy), entered);
    }
}

// They begin with a premium that was billed, or don't any more.
TEST_P(Commissions, ALineFollowsTheConversionBehindItsPremium)
{
    const int policy = AddPolicy({2024, 3, 15}, {2027, 3, 15});
    const int changed = Add(Conversion(), {{policyKey, policy}, {"SumAssured", 1'60'000}, {"Premium", 8'000}});
    BeginBill();
    // The premium of March 2026 fell due before the conversion and earns 7.5 % of 10,000. That of
    // March 2027 comes after it and earns 5 % of 8,000, so only the second line may follow the
    // conversion.
    for (const int year : {2026, 2027}) AddLine(policy, {year, 3, 15});
    bill.FormSave();
    const auto due = [&] { return Stored("select ActualCommission, CommissionAmount from CommissionDetail order by DueDate").join(", "); };
    ASSERT_EQ(due(), "750 750, 400 400");
    EntityModule conversion(*db, Conversion());
    conversion.FormShowRecord(changed);
    Fill(conversion, {{"Premium", 9'000}});
    EXPECT_EQ(Save(conversion), "");
    // 5 % of 9,000 is 450. The 400 stays, as that is what was paid.
    EXPECT_EQ(due(), "750 750, 450 400");
    EXPECT_EQ(Delete(Conversion(), changed), "");
    // Without the conversion the old premium of 10,000 counts again, so the later line would earn
    // 500.
    EXPECT_EQ(due(), "750 750, 500 400");
}

// Plan 902 is paid up to the age of 65, and earns less where that is within 15 years.
TEST_P(Commissions, ALineFollowsAPayingTermThatGoesByTheAge)
{
    // Saves a new birth year for the client and tells what the line would earn afterwards. The
    // result is of use only once a line is stored; the first call just sets the age that the
    // policy begins with.
    const auto isBorn = [&](int year) {
        EntityModule member(*db, Member());
        member.FormShowRecord(client);
        member.Set().Current()["BirthDate"] = QDate(year, 3, 1);
        member.FormSave();
        return Stored("select ActualCommission from CommissionDetail").join(' ');
    };
    isBorn(1974);
    db->Run("update CommissionRate set PlanInternalNo = 902 where PlanInternalNo = 814");
    const int policy = AddPolicy({2024, 3, 15}, {2027, 3, 15});
    // The stored term of 15 years fits a client who is 50 at the start in March 2024. The
    // correction has to work from the birth date, for this number would give the same rate for
    // both years.
    db->Run("update PolicyProposal set PlanInternalNo = 902, Term = 0, PremiumPayiTerm = 15");
    Add(Conversion(), {{policyKey, policy}, {"Premium", 8'000}});
    BeginBill();
    AddLine(policy, {2024, 3, 15});
    bill.FormSave();
    // Born in March 1973 he is 51 at the start, which leaves 14 years to pay and earns 20 % of
    // 10,000. Born a year later he has 15 years and earns 25 %.
    EXPECT_EQ(isBorn(1973), "2000");
    EXPECT_EQ(isBorn(1974), "2500");
}

TEST_P(Commissions, APremiumPaidBeforeAConversionEarnsWhatItDidThen)
{
    const int policy = AddPolicy({2024, 3, 15}, {2027, 3, 15});
    Add(Conversion(), {{"Date", QDate(2026, 12, 26)}, {policyKey, policy}, {"Mode", "M"}, {"Premium", 900}});
    BeginBill();
    const Row line = AddLine(policy, {2024, 3, 15});
    // The monthly mode holds from 26 December 2026 only, so the premiums before it are still
    // offered by the year, and earn on 10,000 instead of 900.
    EXPECT_EQ(Choices(bill, line, "DueDate"), QStringList({"15/03/2024", "15/03/2025", "15/03/2026"}));
    const QStringList lines{"15/03/2024 1 10000 2500 1000"};
    EXPECT_EQ(Lines(), lines);
    bill.FormSave();
    bill.FormShowRecord(bill.Key());
    EXPECT_EQ(Lines(), lines);
}

// As the same line does when it is typed.
TEST_P(Commissions, AFilledLineEarnsOnTheTermsOfItsPremium)
{
    const int policy = AddPolicy({2016, 3, 15}, {2026, 3, 15});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 7, 1)}, {policyKey, policy}});
    Add(Conversion(), {{policyKey, policy}, {"Mode", "P"}, {"Premium", 50'000}});
    // The deposit of 1 July paid the premium of March, months before the conversion. On the single
    // premium of 50,000 the line would show 2,500 instead of 500.
    FillPendingCommission(BeginBill("JUL"));
    EXPECT_EQ(Lines(), QStringList("15/03/2026 11 10000 500 0"));
}

// The single premium that has taken the place of the others has a paying term of one year.
TEST_P(Commissions, APremiumBeforeASingleOneEarnsToo)
{
    const int policy = AddPolicy({2016, 3, 15}, {2026, 3, 15});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 7, 1)}, {policyKey, policy}});
    Add(Conversion(), {{policyKey, policy}, {"Mode", "P"}, {"PremiumPayingTerm", 1}, {"Premium", 50'000}});
    BeginBill("JUL");
    // With a paying term of one year, the fifth and the eleventh premium would lie beyond the end
    // of payment. They must be judged by the yearly terms that held when they fell due.
    for (const int year : {2020, 2026}) AddLine(policy, {year, 3, 15});
    EXPECT_EQ(Lines(), QStringList({"15/03/2020 5 10000 500 0", "15/03/2026 11 10000 500 0"}));
}

// In some plans it changes with the years.
TEST_P(Commissions, ATypedLineEarnsOnThePremiumThatFellDue)
{
    const int policy = AddPolicy({2016, 3, 15}, {2026, 3, 15});
    // From 15/03/2021 the premium is 8,000. The open due in PremiumDue is brought to the same
    // amount, as the premium of 2026 is still unpaid here and is deposited next.
    db->Run("update PolicyProposal set Premium2 = 8000, Premium2DOC = '2021-03-15'");
    db->Run("update PremiumDue set PremiumAmount = 8000");
    Add(PremiumDeposit(), {{"Date", QDate(2026, 7, 1)}, {policyKey, policy}});
    BeginBill();
    for (const int year : {2020, 2025, 2026}) AddLine(policy, {year, 3, 15});
    // The line of 2020 falls before the change and earns 5 % of 10,000, the two later ones 5 % of
    // 8,000. Reopening must not put one premium on all of them.
    const QStringList lines{"15/03/2020 5 10000 500 0", "15/03/2025 10 8000 400 0", "15/03/2026 11 8000 400 0"};
    EXPECT_EQ(Lines(), lines);
    bill.FormSave();
    bill.FormShowRecord(bill.Key());
    EXPECT_EQ(Lines(), lines);
}

// Nothing would tell it from a premium that earns nothing.
TEST_P(Commissions, WhatTheTariffHasNoRateForIsNamedUntilItIsTyped)
{
    const int policy = AddPolicy({2023, 3, 15}, {2026, 3, 15});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 3, 15)}, {policyKey, policy}});
    // Rates are left for the first three years, so of this policy's premiums the one of March
    // 2026, its fourth, has none.
    db->Run("delete from CommissionRate where PlanInternalNo = 814 and FromPolicyYear > 3");
    plans::ForgetTariff();
    const QString lacking = MissingRates({"814"});
    const auto told = [&] { return bill.Set().Current().Text("Lacking"); };
    BeginBill();
    const Row early = AddLine(policy, {2025, 3, 15});
    EXPECT_EQ(told(), "");
    // Moving the same line from the third year to the fourth has to bring up the message, so it
    // goes by the line as it stands and not by what was first typed.
    early["DueDate"] = QDate(2026, 3, 15);
    EXPECT_EQ(told(), lacking);
    FillPendingCommission(BeginBill());
    // A filled line without a rate is kept with 0, so the user can see it and type the amount from
    // the insurer's bill.
    EXPECT_EQ(Lines(), QStringList("15/03/2026 4 10000 0 0"));
    EXPECT_EQ(told(), lacking);
    bill.FormSave();
    bill.FormShowRecord(bill.Key());
    EXPECT_EQ(told(), lacking);
    // The typed amount settles the matter for this line, though the tariff still lacks the rate.
    bill.Set("CommissionDetail").At(0)["CommissionAmount"] = 500;
    EXPECT_EQ(told(), "");
}

TEST_P(Commissions, AStoredLineOffersItsOwnDueAndThoseWithoutCommission)
{
    const int policy = AddPolicy({2023, 3, 15}, {2027, 3, 15});
    BeginBill();
    AddLine(policy, {2023, 3, 15});
    AddLine(policy, {2025, 3, 15});
    bill.FormSave();
    const auto stored = MakeModule(*db, bill.entity);
    stored->FormShowRecord(bill.Key());
    RecordSet& lines = stored->Set("CommissionDetail");
    // Without its own date a stored line could not show what it holds. The date of the other line
    // is left out, as its commission is entered already. Asking for the choices must not mark the
    // bill as changed.
    EXPECT_EQ(Choices(*stored, lines.At(0), "DueDate"), QStringList({"15/03/2023", "15/03/2024", "15/03/2026"}));
    EXPECT_EQ(Choices(*stored, lines.At(1), "DueDate"), QStringList({"15/03/2024", "15/03/2025", "15/03/2026"}));
    EXPECT_FALSE(stored->Changed());
}

TEST_P(Commissions, ABillKeepsTheAgencyOfItsLines)
{
    BeginBill();
    AddLine(AddPolicy({2023, 3, 15}, {2027, 3, 15}), {2023, 3, 15});
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Deshmukh"}});
    // A typed line stands for something on the insurer's bill, so the other agency is refused
    // instead of the line being dropped. The refusal has to leave the old agency in place, as the
    // save below proves.
    EXPECT_EQ(RefusalOf([&] {
                  Fill(bill, {{"AgencyInternalNo", 2}});
              }),
              "The premiums entered belong to another agency. Please begin a new receipt for this one.");
    EXPECT_EQ(Save(bill), "");
    EXPECT_EQ(db->Int("select AgencyInternalNo from Commission"), agency);
}

TEST_P(Commissions, WhatWasFilledInIsThatOfTheBillsAgencyAndMonth)
{
    const int policy = AddPolicy({2024, 10, 15}, {2026, 10, 15});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 10, 15)}, {policyKey, policy}});
    BeginBill("NOV");
    FillPendingCommission(bill.Set().Current());
    const qsizetype filled = Lines().size();
    // Filled lines are a proposal for this agency and month, so they follow both. The deposit of
    // 15 October counts for November but not for September.
    Fill(bill, {{"Month", "SEP"}});
    EXPECT_EQ(Lines().size(), filled - 1) << "in September nobody had paid it";
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Deshmukh"}});
    // Lines that were only filled in give way to the other agency without a refusal, unlike typed
    // ones.
    Fill(bill, {{"Month", "NOV"}, {"AgencyInternalNo", 2}});
    EXPECT_EQ(Lines(), QStringList());

    const int advance = Add(AgencyLoan(), {{"AgencyInternalNo", agency}, {"AdvanceInternalNo", 3}, {"NoOfInstallment", 5}, {"Interest", 8}});
    BeginBill();
    AddLine("CommissionDeduction", {{"AgencyAdvanceInternalNo", advance}, {"Amount", 200}});
    // A deduction refers to a loan of this agency, so it blocks the change just as a typed line
    // does.
    EXPECT_EQ(RefusalOf([&] {
                  Fill(bill, {{"AgencyInternalNo", 2}});
              }),
              "The deductions entered belong to another agency. Please remove them first.");
}

TEST_P(Commissions, ALineThatWasRemovedStaysOutWhenTheMonthIsCorrected)
{
    for (const int day : {15, 16}) Add(PremiumDeposit(), {{"Date", QDate(2026, 10, day)}, {policyKey, AddPolicy({2024, 10, day}, {2026, 10, day})}});
    const Row receipt = BeginBill("NOV");
    FillPendingCommission(receipt);
    ASSERT_EQ(Lines().size(), 2);
    RecordSet& lines = bill.Set("CommissionDetail");
    // Removing a filled line is a decision of the user. The bill has to remember it while the
    // month changes, even through September, where no line is left at all.
    lines.Remove(lines.At(0));
    const QStringList received = Lines();
    for (const char* month : {"OCT", "SEP", "NOV"}) {
        receipt["Month"] = month;
        EXPECT_EQ(Lines(), month == QString("SEP") ? QStringList() : received) << month;
    }
    // Asking for the pending lines again cancels the removal, which a mere change of month must
    // not do.
    FillPendingCommission(receipt);
    EXPECT_EQ(Lines().size(), 2) << "the user has asked for all of them again";
}

TEST_P(Commissions, AStoredBillWhoseMonthIsPutRightHasTheLinesOfThatMonth)
{
    int last = 0;
    // Twelve policies, each with one premium due on a date of its own and paid that day, so a due
    // date is enough to tell the lines apart.
    for (const int month : {8, 9, 10, 11})
        for (const int day : {15, 16, 17}) {
            last = AddPolicy({2024, month, day}, {2026, month, day});
            Add(PremiumDeposit(), {{"Date", QDate(2026, month, day)}, {policyKey, last}});
        }
    const Row receipt = BeginBill("OCT");
    AddLine(last, {2026, 11, 17});    // It stands on the insurer's bill.
    // Up to October nine premiums are paid. With the typed one of 17 November that makes ten
    // lines, and nine after the removal below.
    FillPendingCommission(receipt);
    RecordSet& lines = bill.Set("CommissionDetail");
    const auto lineOf = [](RecordSet& set, QDate due) { return set.Find({{"DueDate", due}}); };
    lines.Remove(lineOf(lines, {2026, 8, 17}));    // He hasn't got it.
    lineOf(lines, {2026, 10, 15})["Bonus"] = Money(7);
    EXPECT_EQ(Save(bill), "");
    const auto again = MakeModule(*db, bill.entity);
    // The lowest key is the deposit made first, for 15/08/2026. Its line stays on the bill when
    // this is opened, but is gone as soon as the month is changed, as no payment supports it any
    // more.
    PremiumDeposit().remove(*db, db->Int("select min(PremiumDepositInternalNo) from PremiumDeposit"));
    again->FormShowRecord(bill.Key());
    EXPECT_FALSE(again->Changed());
    EXPECT_EQ(again->Set("CommissionDetail").Count(), 9) << "also one whose deposit was deleted";
    lineOf(again->Set("CommissionDetail"), {2026, 10, 16})["CommissionAmount"] = Money(8);
    const auto dates = [&] {
        QStringList told = Texts(again->Set("CommissionDetail"), {"DueDate"});
        told.sort();
        return told.join(' ');
    };
    // Of August only the 16th is left, for the 15th has lost its deposit and the 17th was removed.
    // The typed line of 17 November stays in every month, and so do the two of October in which a
    // bonus or an amount was typed.
    const QString august = "15/10/2026 16/08/2026 16/10/2026 17/11/2026";
    // November allows all twelve premiums except the two of August that are out. Going back to
    // August must give the same four lines as before, so the lines added on the way have to leave
    // again.
    for (const auto& [month, expected] : {std::pair("AUG", august),
                                          {"NOV", "15/09/2026 15/10/2026 15/11/2026 16/08/2026 16/09/2026 16/10/2026 16/11/2026 "
                                                  "17/09/2026 17/10/2026 17/11/2026"},
                                          {"AUG", august}}) {
        Fill(*again, {{"Month", month}});
        EXPECT_EQ(dates(), expected) << month;
    }
    EXPECT_EQ(Save(*again), "");
    // The lines that went out on the screen have to be deleted from the table too.
    EXPECT_EQ(db->Int("select count(*) from CommissionDetail"), 4);
}

// Bill and paper were compared before the save. The agent has noted the last premium on the day after the insurer's month.
TEST_P(Commissions, AStoredBillKeepsTheLinesOfTheInsurersPaperWhenOnlyItsMonthWasASlip)
{
    for (const QDate paid : {QDate(2026, 10, 15), QDate(2026, 11, 1)})
        Add(PremiumDeposit(), {{"Date", paid}, {policyKey, AddPolicy({2024, 10, 15}, {2026, 10, 15})}});
    FillPendingCommission(BeginBill("NOV"));
    bill.FormSave();
    bill.FormShowRecord(bill.Key());
    const QStringList lines = Lines();
    answers.yes = false;
    // Emptying the year and typing the same one again must not touch the lines. October would drop
    // the premium paid on 1 November, so there the user is asked, once for the three steps, and
    // his no keeps the lines.
    for (const auto& [column, value] : Values{{"Year", QVariant()}, {"Year", 2026}, {"Month", "OCT"}}) {
        Fill(bill, {{column, value}});
        EXPECT_EQ(Lines(), lines) << qPrintable(column);
    }
    EXPECT_EQ(answers.said.size(), 1);
    EXPECT_EQ(Save(bill), "");
    answers.yes = true;
    // The same correction with a yes lets the lines go by the month, and by September neither
    // premium was paid.
    Fill(bill, {{"Month", "SEP"}});
    EXPECT_EQ(Lines(), QStringList());
}

TEST_P(Commissions, SummaryAddsAndDeducts)
{
    const int policy = AddPolicy({2026, 3, 15}, {2027, 3, 15});
    const int advance = Add(AgencyLoan(), {{"AgencyInternalNo", agency}, {"AdvanceInternalNo", 3}, {"NoOfInstallment", 5}, {"Interest", 8}});
    const Row receipt = BeginBill();
    AddLine(policy, {2026, 3, 15});
    const Row recovery = AddLine("CommissionRecovery", {{policyKey, policy}, {"Type", "DIS"}, {"Amount", 300}});
    EXPECT_EQ(Texts(AddLine("CommissionDeduction", {{"AgencyAdvanceInternalNo", advance}, {"Amount", 200}}), {"LoanDate", "Interest"}),
              "26/12/2026 8");
    // Each amount is double the one before, so an amount left out, counted twice or put on the
    // wrong side shows in the totals.
    Fill(bill, {{"Other", 1},
                {"CollectionCentre", 2},
                {"TDS", 4},
                {"Surcharge", 8},
                {"Premium", 16},
                {"Pension", 32},
                {"Mediclaim", 64},
                {"LessOther", 128},
                {"BonusBilled", 900}});
    const QStringList totals{"GrossAmount", "NetAmount", "AmountAsPerBill"};
    // Gross is 2,500 + 1,000 + 1 + 2 - 300 = 3,203. From this go deductions of 252 and the loan's
    // 200, which leaves 2,751. The insurer billed a bonus of 900 instead of 1,000, so his amount
    // is 100 less.
    EXPECT_EQ(Texts(receipt, totals), "3203 2751 2651");
    bill.Set("CommissionRecovery").Remove(recovery);
    EXPECT_EQ(Texts(receipt, totals), "3503 3051 2951");
    bill.FormSave();
    const Row next = bill.Set("CommissionRecovery").Add();
    next[policyKey] = policy;
    // Commission can be taken back only for a premium that has earned it, and the bill just saved
    // has given it to this one.
    EXPECT_EQ(Choices(bill, next, "DueDate"), QStringList("15/03/2026")) << "the first premium has no due, as it was paid with the proposal";
    // The stored deduction still points to the loan, so the loan can't go first.
    EXPECT_EQ(Delete(AgencyLoan(), advance), "Commission Receipt Details exists for this Agency Loan. Can't delete");
}

TEST_P(Commissions, APremiumWhoseCommissionWasTakenBackMayEarnItAgain)
{
    const int policy = AddPolicy({2025, 3, 15}, {2026, 3, 15});
    AddPolicy({2025, 3, 15}, {2026, 3, 15});    // another one, which is unpaid
    Add(PremiumDeposit(), {{"Date", QDate(2026, 4, 1)}, {policyKey, policy}});
    // Asks which dues a new commission line would offer, and removes the line again so that the
    // bill stays as it was.
    const auto offered = [&] {
        const Row line = bill.Set("CommissionDetail").Add();
        line[policyKey] = policy;
        const QStringList dates = Choices(bill, line, "DueDate");
        bill.Set("CommissionDetail").Remove(line);
        return dates.join(' ');
    };
    BeginBill();
    // The first premium and the one deposited on 1 April. Once the second is on a stored bill, the
    // next bill offers only the first.
    EXPECT_EQ(offered(), "15/03/2025 15/03/2026");
    AddLine(policy, {2026, 3, 15});
    bill.FormSave();
    BeginBill();
    EXPECT_EQ(offered(), "15/03/2025");
    const Row recovery = bill.Set("CommissionRecovery").Add();
    recovery[policyKey] = policy;
    EXPECT_EQ(Choices(bill, recovery, "DueDate"), QStringList("15/03/2026"));
    db->Run("update PremiumDeposit set BounceDate = :today", {{"today", Today()}});
    ledger::spPostPremiumDue(*db, {policy});
    // The deposit was changed behind the open bill. Emptying the policy and setting it again makes
    // the line take it up afresh.
    recovery[policyKey] = QVariant();
    recovery[policyKey] = policy;
    // The premium is unpaid again, yet its commission was received, and that is what counts for a
    // recovery.
    EXPECT_EQ(Choices(bill, recovery, "DueDate"), QStringList("15/03/2026")) << "its cheque came back";
    recovery["DueDate"] = QDate(2026, 3, 15);
    recovery["Type"] = "DIS";
    recovery["Amount"] = 750;
    bill.Set("CommissionRecovery").Post(recovery);
    const Row second = bill.Set("CommissionRecovery").Add();
    second[policyKey] = policy;
    EXPECT_EQ(Choices(bill, second, "DueDate"), QStringList()) << "nor twice in one bill";
    bill.Set("CommissionRecovery").Remove(second);
    bill.FormSave();
    bill.FormShowRecord(bill.Key());
    EXPECT_EQ(Choices(bill, bill.Set("CommissionRecovery").At(0), "DueDate"), QStringList("15/03/2026")) << "a stored one offers its own";
    BeginBill();
    // The recovery is stored now, so the premium of 2026 may earn commission once more, while a
    // second recovery finds nothing to take back.
    EXPECT_EQ(offered(), "15/03/2025 15/03/2026");
    const Row again = bill.Set("CommissionRecovery").Add();
    again[policyKey] = policy;
    EXPECT_EQ(Choices(bill, again, "DueDate"), QStringList()) << "it is taken back once";
}

TEST_P(Commissions, AnAgencyPaysBackWhatItGotForAPolicyThatAnotherOneHasTakenOver)
{
    const int policy = AddPolicy({2025, 3, 15}, {2027, 3, 15}), others = AddPolicy({2025, 3, 15}, {2027, 3, 15});
    BeginBill();
    AddLine(policy, {2026, 3, 15});
    ASSERT_EQ(Save(bill), "");
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Deshmukh"}});
    db->Run("update PolicyProposal set AgencyInternalNo = 2");
    BeginBill();
    AddLine("CommissionRecovery", {{policyKey, policy}, {"DueDate", QDate(2026, 3, 15)}, {"Type", "DIS"}, {"Amount", 750}});
    // Both agencies suit this recovery: the second has the policy now, the first has received its
    // commission. Changing from one to the other must not be refused.
    for (const int either : {2, agency}) Fill(bill, {{"AgencyInternalNo", either}});
    EXPECT_EQ(Save(bill), "");
    BeginBill();
    // The first agency never received commission for this policy, so it has nothing to pay back
    // and the ordinary rule holds.
    EXPECT_EQ(RefusalOf([&] { AddLine("CommissionRecovery", {{policyKey, others}}); }), "This policy belongs to another agency");
}

// Its last bill comes when the policy has gone already.
TEST_P(Commissions, AnAgencyStillGetsWhatItHadEarnedOnAPolicyThatAnotherOneHasTakenOver)
{
    const int policy = AddPolicy({2024, 3, 15}, {2027, 3, 15}), others = AddPolicy({2024, 3, 15}, {2027, 3, 15});
    BeginBill("OCT");
    AddLine(policy, {2025, 3, 15});
    ASSERT_EQ(Save(bill), "");
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Deshmukh"}});
    db->Run("update PolicyProposal set AgencyInternalNo = 2");
    BeginBill();
    // The commission of 2025 that it has stored for this policy lets the old agency bill the
    // premium of 2026 too. The other policy has no such line and is refused.
    AddLine(policy, {2026, 3, 15});
    EXPECT_EQ(RefusalOf([&] { AddLine(others, {2026, 3, 15}); }), "This policy belongs to another agency");
    // The refused line was begun and still stands second in the set. It has to go before the bill
    // can be saved.
    bill.Set("CommissionDetail").Remove(bill.Set("CommissionDetail").At(1));
    EXPECT_EQ(Save(bill), "");
    EXPECT_EQ(Stored("select DueDate from CommissionDetail order by DueDate"), QStringList({"15/03/2025", "15/03/2026"}));
}

TEST_P(Commissions, AnUnpaidPremiumIsDepositedFirst)
{
    const int policy = AddPolicy({2020, 3, 15}, {2024, 3, 15});
    const auto deposits = [&] {
        return Stored("select Date, NoOfInstallment, Remark from PremiumDeposit join InsuranceTransaction "
                      "on TransactionInternalNo = PremiumDepositInternalNo order by Date");
    };
    BeginBill();
    answers.yes = false;
    // A no to the deposit stops the line from being posted. It remains as the current line, so it
    // can be posted again below without being typed anew.
    EXPECT_EQ(RefusalOf([&] { AddLine(policy, {2025, 3, 15}); }), "stopped");
    EXPECT_EQ(answers.said,
              QStringList("Premium Deposit is not made for this policy on 15/03/2025. Do you want to make deposit till this date now ?"));
    answers.yes = true;
    bill.Set("CommissionDetail").Post(bill.Set("CommissionDetail").Current());
    // Unpaid since 15/03/2024, the policy needs two yearly premiums to reach 15/03/2025. One
    // deposit takes both and is dated on the due date of the last.
    EXPECT_EQ(deposits(), QStringList("15/03/2025 2 Automatically deposited when Commission is entered"));

    answers.said.clear();
    // The premium is paid by now, so the second line for the same due date raises another
    // question, and even a yes makes no second deposit.
    AddLine(policy, {2025, 3, 15});
    EXPECT_EQ(answers.said, QStringList("Commission has  already been entered for this due date. Do you still want to make deposit ?"));
    EXPECT_EQ(deposits().size(), 1);

    const int ahead = AddPolicy({2020, 1, 1}, {2027, 1, 1});
    // The premium falls due on 01/01/2027, which is still to come, so the deposit takes today's
    // date instead of the due date.
    AddLine(ahead, {2027, 1, 1});
    EXPECT_EQ(deposits().value(1), "26/12/2026 1 Automatically deposited when Commission is entered") << "paid before its day";

    const int surrendered = AddPolicy({2020, 3, 15}, {2024, 3, 15});
    Add(Claim(), {{"Date", QDate(2026, 3, 1)}, {policyKey, surrendered}, {"MaturityType", "SU"}, {"Amount", 1}});
    answers.said.clear();
    // The line is accepted without a question, though the premium of 2024 was not paid.
    AddLine(surrendered, {2024, 3, 15});
    EXPECT_EQ(answers.said, QStringList()) << "it takes no deposit";

    // Unpaid since 2020, this policy is asked about first and then reported as lapsed, so the
    // second message is compared.
    AddLine(AddPolicy({2015, 3, 15}, {2020, 3, 15}), {2026, 3, 15});
    EXPECT_EQ(answers.said.value(1), "The policy has lapsed and can't be revived");

    // The top-up comes on the due date itself and then three weeks after it. Neither may pass for
    // the premium or for a later deposit, so the premium is still deposited and the next unpaid
    // one is that of 2027.
    for (const QDate day : {QDate(2026, 3, 15), QDate(2026, 4, 5)}) {
        const int linked = AddPolicy({2020, 3, 15}, {2026, 3, 15});
        db->Run("update PolicyProposal set PlanInternalNo = 805 where PolicyPropInternalNo = :policy", {{"policy", linked}});
        Add(PremiumDeposit(), {{"Date", day}, {policyKey, linked}, {"DepositType", "T"}, {"TopUp", 1'000}});
        AddLine(linked, {2026, 3, 15});
        EXPECT_EQ(GetFirstUnpaidDueDate(linked), QDate(2027, 3, 15)) << "a top-up is no premium";
    }
}

TEST_P(Commissions, TheDepositOfALineThatWasPutRightIsNamed)
{
    const int dated = AddPolicy({2020, 3, 15}, {2025, 3, 15}), removed = AddPolicy({2020, 3, 15}, {2026, 3, 15}),
              kept = AddPolicy({2020, 3, 15}, {2026, 3, 15});
    BeginBill();
    AddLine(kept, {2026, 3, 15});
    const Row line = AddLine(dated, {2026, 3, 15});
    // The deposit was made up to 15/03/2026 when the line was first posted. Moving the line back
    // to 2025 leaves it as it is, so the user has to be told of it.
    line["DueDate"] = QDate(2025, 3, 15);
    RecordSet& lines = bill.Set("CommissionDetail");
    lines.Remove(AddLine(removed, {2026, 3, 15}));
    answers.said.clear();
    // Saving and telling are separate steps here: first the bill is stored, then saved() is called
    // with its row to name the deposits that no line needs any more.
    const auto save = [&] {
        bill.FormSave();
        bill.entity.saved(bill.Set().Current());
    };
    save();
    EXPECT_EQ(answers.said, DepositsLeft({dated, removed}));
    answers.said.clear();
    // A second save of the same bill has something to write, but must not repeat the message.
    bill.Set().Current()["TDS"] = 10;
    save();
    EXPECT_EQ(answers.said, QStringList()) << "once is enough";

    // After the bill is read anew, the deposit still has to be known as one that was made for this
    // line.
    bill.FormShowRecord(bill.Key());
    lines.Remove(lines.Find({{policyKey, kept}}));
    answers.said.clear();
    save();
    EXPECT_EQ(answers.said, DepositsLeft({kept})) << "also months later";
}

// Otherwise the premium would count as paid, and nobody would remind the client.
TEST_P(Commissions, ABillThatIsGivenUpOrDeletedNamesItsDeposits)
{
    const int first = AddPolicy({2020, 3, 15}, {2026, 3, 15}), second = AddPolicy({2020, 3, 15}, {2026, 3, 15}),
              paid = AddPolicy({2020, 3, 15}, {2026, 3, 15});
    // This policy has a deposit that the agent entered himself. It must never be named, as it
    // doesn't depend on the bill.
    Add(PremiumDeposit(), {{"Date", QDate(2026, 3, 15)}, {policyKey, paid}, {"NoOfInstallment", 1}});
    const auto enter = [&] {
        BeginBill();
        for (const int policy : {first, second, paid}) AddLine(policy, {2026, 3, 15});
        answers.said.clear();
    };
    enter();
    bill.entity.dropped();
    EXPECT_EQ(answers.said, DepositsLeft({first, second}));

    // On this second round the premiums are paid already by the deposits of the first bill, so no
    // new ones are made. They have to be named all the same when this bill is deleted.
    enter();
    bill.FormSave();
    bill.entity.saved(bill.Set().Current());
    // Dropping a bill after it was saved is only leaving it, so there is nothing to tell.
    bill.entity.dropped();
    EXPECT_EQ(answers.said, QStringList()) << "the bill has their commission";
    bill.FormDelete();
    EXPECT_EQ(answers.said, DepositsLeft({first, second}));
}

TEST_P(Commissions, AfterALaterDepositTheUserEntersTheNextOne)
{
    const int policy = AddPolicy({2020, 3, 15}, {2025, 3, 15});
    // One instalment pays the premium of 2025 and leaves that of 2026 open. A deposit for it on
    // its due date would lie before this one, so it is not made silently but handed to the user in
    // the dialog.
    Add(PremiumDeposit(), {{"Date", QDate(2026, 6, 1)}, {policyKey, policy}, {"NoOfInstallment", 1}});
    BeginBill();
    dialogs.inDialog = [](EntityModule&) { return false; };
    EXPECT_EQ(RefusalOf([&] { AddLine(policy, {2026, 3, 15}); }), "stopped");
    dialogs.inDialog = [](EntityModule&) { return true; };
    // The refused line is still in the bill, and saving takes it up again. With the dialog
    // accepted, the deposit is stored for 2 June, the day after the existing one.
    bill.FormSave();
    EXPECT_EQ(Stored("select Date from InsuranceTransaction where Type = 'PDP' order by Date"), QStringList({"01/06/2026", "02/06/2026"}));
}

// What is typed for a second one would go into the first.
TEST_P(Commissions, ADepositOfTheSameDayStaysAsItIs)
{
    const int today = AddPolicy({2020, 1, 1}, {2026, 1, 1}, "H"), returned = AddPolicy({2020, 3, 15}, {2026, 3, 15});
    Add(PremiumDeposit(), {{policyKey, today}});
    const int cheque = Add(PremiumDeposit(), {{"Date", QDate(2026, 3, 15)}, {policyKey, returned}});
    // The cheque is marked as returned directly in the table, so the dues have to be posted again
    // before the bill sees the premium as unpaid.
    db->Run("update PremiumDeposit set BounceDate = :day where PremiumDepositInternalNo = :cheque", {{"day", Today()}, {"cheque", cheque}});
    ledger::spPostPremiumDue(*db, {returned});
    BeginBill();
    QStringList begun;
    // Notes the date and the instalments that the dialog begins with, then gives up, so no deposit
    // is stored and both lines are refused.
    dialogs.inDialog = [&](EntityModule& deposit) {
        begun << FormatDate(deposit.Set("InsuranceTransaction").Current().Date("Date")) + ' ' + deposit.Set().Current().Text("NoOfInstallment");
        return false;
    };
    for (const auto& [policy, due] : {std::pair{today, QDate(2027, 1, 1)}, {returned, QDate(2026, 3, 15)}})
        EXPECT_EQ(RefusalOf([&] { AddLine(policy, due); }), "stopped");
    // Two half-yearly premiums are open up to 01/01/2027, and the new deposit begins on the same
    // day as the existing one without opening it. The returned cheque of 15 March holds that day
    // too, so its successor begins a day later.
    EXPECT_EQ(begun, QStringList({"26/12/2026 2", "16/03/2026 1"}));
}

// Their premiums were paid when they fell due, which was before this one.
TEST_P(Commissions, ADepositThatTheInsurerToldOfIsNoLaterOne)
{
    const int today = AddPolicy({2020, 1, 10}, {2026, 7, 10}, "E"), earlier = AddPolicy({2020, 1, 10}, {2026, 7, 10}, "E");
    SaveFupUpdates({{today, {2026, 10, 10}}, {earlier, {2026, 10, 10}}});
    // One of the two deposits gets a date after the premium to be billed. By its date alone it
    // would count as a later deposit and bring up the dialog.
    db->Run("update InsuranceTransaction set Date = '2026-12-20' where TransactionInternalNo = (select PremiumDepositInternalNo from PremiumDeposit "
            "where PolicyPropInternalNo = :earlier)",
            {{"earlier", earlier}});
    BeginBill();
    for (const int policy : {today, earlier}) {
        // The insurer's news has paid the premiums up to September. Both lines take an automatic
        // deposit of one instalment, so the next unpaid premium is that of November.
        AddLine(policy, {2026, 10, 10});
        EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2026, 11, 10));
    }
    // PaidWhenDue = 0 leaves out the deposits that came with the insurer's news, so only the two
    // made by the bill are compared. They are dated on the due date and bear no late fee.
    EXPECT_EQ(Stored("select Date, NoOfInstallment, LateFee from PremiumDeposit join InsuranceTransaction "
                     "on TransactionInternalNo = PremiumDepositInternalNo where PaidWhenDue = 0"),
              QStringList({"10/10/2026 1 0", "10/10/2026 1 0"}));
}

TEST_P(Commissions, APremiumWhoseChequeCameBackIsDepositedAnew)
{
    const int policy = AddPolicy({2020, 3, 15}, {2026, 3, 15}), returned = Add(PremiumDeposit(), {{"Date", QDate(2026, 3, 20)}, {policyKey, policy}});
    EntityModule deposit(*db, PremiumDeposit());
    deposit.FormShowRecord(returned);
    deposit.Set().Current()["BounceDate"] = QDate(2026, 3, 25);
    deposit.FormSave();
    BeginBill();
    // The returned deposit is five days later than the due date, but it no longer pays anything
    // and must not count as a later one. It stays in the books beside the new deposit of
    // 15/03/2026.
    AddLine(policy, {2026, 3, 15});
    EXPECT_EQ(Stored("select Date from InsuranceTransaction where Type = 'PDP' order by Date"), QStringList({"15/03/2026", "20/03/2026"}));
}

// The commission was taken back, and the client still owes the premium.
TEST_P(Commissions, ABilledPremiumWhoseChequeCameBackStaysUnpaidWhenItsLineIsCorrected)
{
    const int policy = AddPolicy({2020, 3, 15}, {2026, 3, 15}), returned = Add(PremiumDeposit(), {{"Date", QDate(2026, 3, 20)}, {policyKey, policy}});
    BeginBill("APR");
    for (int twice = 0; twice < 2; ++twice) AddLine(policy, {2026, 3, 15});    // The insurer has paid it in two parts.
    bill.FormSave();
    const QVariant old = bill.Key();
    EntityModule deposit(*db, PremiumDeposit());
    deposit.FormShowRecord(returned);
    Fill(deposit, {{"BounceDate", QDate(2026, 3, 25)}});
    deposit.FormSave();
    BeginBill("MAY");
    AddLine("CommissionRecovery", {{policyKey, policy}, {"DueDate", QDate(2026, 3, 15)}, {"Type", "DIS"}, {"Amount", 500}});
    bill.FormSave();

    answers.said.clear();
    bill.FormShowRecord(old);
    const Row line = bill.Set("CommissionDetail").At(0);
    // Correcting an amount leaves the due date alone, so there is no reason to deposit the premium
    // again. Were it done, the client would no longer be known to owe it.
    line["CommissionAmount"] = 450;
    EXPECT_EQ(Save(bill), "");
    EXPECT_EQ(answers.said, QStringList());
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2026, 3, 15));
    answers.yes = false;
    // The premium of 2025 is paid, so this change passes without a question even while the answer
    // is no.
    bill.Set("CommissionDetail").At(0)["DueDate"] = QDate(2025, 3, 15);
    EXPECT_EQ(Save(bill), "");
    bill.Set("CommissionDetail").At(0)["DueDate"] = QDate(2026, 3, 15);
    EXPECT_EQ(Save(bill), "stopped") << "this premium is named anew";
}

TEST_P(Commissions, PendingLinesAreFilledOnce)
{
    const int young = AddPolicy({2025, 6, 15}, {2025, 12, 15}, "H"), old = AddPolicy({2016, 3, 15}, {2026, 3, 15});
    // The two deposits of the half-yearly policy pay the premiums of December 2025 and June 2026.
    // The third comes a day after June ends and has to wait for the bill of July.
    Add(PremiumDeposit(), {{"Date", QDate(2025, 12, 20)}, {policyKey, young}});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 6, 30)}, {policyKey, young}});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 7, 1)}, {policyKey, old}});
    EXPECT_EQ(RefusalOf([&] { FillPendingCommission(Begin(bill, {{"AgencyInternalNo", agency}})); }), "Please enter month and year");

    const Row june = BeginBill("JUN");
    AddLine(young, {2026, 6, 15});
    // The premium of 15/06/2026 was typed before, so filling adds only the one of December, which
    // still lies in the first policy year. Together they give 750 + 2,500 + 1,000 = 4,250.
    FillPendingCommission(june);
    EXPECT_EQ(Lines(), QStringList({"15/06/2026 2 10000 750 0", "15/12/2025 1 10000 2500 1000"})) << "December of the year before counts";
    EXPECT_EQ(Texts(june, {"NoOfRecords", "NetAmount"}), "2 records entered 4250");
    bill.FormSave();
    const Row july = BeginBill("JUL");
    july.Lines("CommissionDetail").Add();    // A click into the list begins a line.
    // The empty line that the click began must give way, or the bill would hold it beside the one
    // that is filled in.
    FillPendingCommission(july);
    EXPECT_EQ(Lines(), QStringList("15/03/2026 11 10000 500 0"));
    answers.said.clear();
    FillPendingCommission(bill.Set().Current());
    EXPECT_EQ(answers.said, QStringList(" No commission pending. "));

    Add(PremiumDeposit(), {{"Date", QDate(2026, 8, 1)}, {policyKey, AddPolicy({2024, 7, 15}, {2026, 7, 15})}});
    FillPendingCommission(BeginBill("AUG"));
    // Only the new policy's line is compared. The bill of July was not saved, so its premium is
    // pending here as well.
    EXPECT_EQ(Lines().filter("/07/2026"), QStringList("15/07/2026 3 10000 750 0"));
}

TEST_P(Commissions, FilledLinesMakeRoomForAStoredBillOnlyAfterAQuestion)
{
    BeginBill("MAY");
    bill.FormSave();
    const int policy = AddPolicy({2016, 3, 15}, {2026, 3, 15});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 4, 1)}, {policyKey, policy}});
    // The new bill of June holds a filled line that isn't stored yet. May would open the stored
    // bill in its place, so the user has to agree first; after a no both the line and the new bill
    // are still there.
    FillPendingCommission(Begin(bill, {{"AgencyInternalNo", agency}, {"Month", "JUN"}, {"Year", 2026}}));
    answers.said.clear();
    answers.yes = false;
    EXPECT_THROW(Fill(bill, {{"Month", "MAY"}}), Declined);
    EXPECT_EQ(answers.said, QStringList("Changes were made. Do you really want to open the other record"));
    EXPECT_EQ(Lines().size(), 1);
    EXPECT_TRUE(bill.IsNew());

    answers.yes = true;
    Fill(bill, {{"Month", "MAY"}});
    AddLine(policy, {2026, 3, 15});
    answers.yes = false;
    // The line typed into the stored bill is unsaved too, so leaving for July needs the same
    // consent.
    EXPECT_THROW(Fill(bill, {{"Month", "JUL"}}), Declined) << "nor are its lines lost";
}

TEST_P(Commissions, ThePremiumPaidWithAProposalIsPendingOnceItIsAPolicy)
{
    // The yearly proposal becomes a policy before the half-yearly one is entered, so the second
    // fill finds one line, that of the first.
    for (const auto& [mode, number] : {std::pair{"Y", "1"}, {"H", "2"}}) {
        const int proposal = Add(Proposal(), {{"RelationWithHolder", "S"},
                                              {"ProposerInternalNo", client},
                                              {"FatherName", "Shivaji Patil"},
                                              {"BackDating", QDate(2026, 10, 15)},
                                              {"PlanInternalNo", 814},
                                              {"Term", 20},
                                              {"SumAssured", 2'00'000},
                                              {"Mode", mode},
                                              {"DepositDate", QDate(2026, 11, 3)}});
        FillPendingCommission(BeginBill());
        EXPECT_EQ(bill.Set("CommissionDetail").Count(), number == QString("1") ? 0 : 1) << "a proposal earns nothing";
        Add(PolicyConfirmation(), {{"PolicyNo", number}, {"FirstProposal", proposal}});
    }
    FillPendingCommission(BeginBill("OCT"));
    EXPECT_EQ(Lines(), QStringList()) << "deposited in November";
    FillPendingCommission(BeginBill());
    // 25 % of 9,600 is 2,400 with a bonus of 960, and 25 % of 4,850 is 1,212.50 with a bonus of
    // 485.
    EXPECT_EQ(Lines(), QStringList({"15/10/2026 1 9600 2400 960", "15/10/2026 1 4850 1212.5 485"}));
    bill.FormSave();
    answers.said.clear();
    FillPendingCommission(BeginBill("DEC"));
    EXPECT_EQ(answers.said, QStringList(" No commission pending. "));

    db->Run("delete from CommissionDetail");
    // Four days after today, but within December, so the bill of December takes the premiums and
    // can be saved.
    db->Run("update Proposal set DepositDate = :day", {{"day", QDate(2026, 12, 30)}});
    FillPendingCommission(BeginBill("DEC"));
    EXPECT_EQ(Lines().size(), 2);
    EXPECT_EQ(Save(bill), "") << "though the cheque is dated ahead";

    db->Run("delete from CommissionDetail");
    // Paid in September for policies that begin on 15 October. The later of the two dates decides
    // the month, as there is no policy to earn on before it begins.
    db->Run("update Proposal set DepositDate = :day", {{"day", QDate(2026, 9, 28)}});
    for (const char* month : {"SEP", "OCT"}) {
        FillPendingCommission(BeginBill(month));
        EXPECT_EQ(Lines().size(), month == QString("OCT") ? 2 : 0) << "the policies begin on 15 October";
    }
}

// Whether it was typed or a file has brought it. What it had paid has no deposit.
TEST_P(Commissions, WhatANewPolicyHadPaidIsPendingInItsFirstMonths)
{
    AddPolicy({2026, 9, 15}, {2027, 9, 15});
    AddPolicy({2026, 10, 15}, {2026, 10, 15});    // Its first premium is still unpaid.
    AddPolicy({2026, 10, 20}, {2027, 1, 20}, "E");
    AddPolicy({2026, 11, 5}, {2027, 5, 5}, "H");
    AddPolicy({2026, 12, 10}, {2027, 12, 10});
    const auto pending = [&](const char* month) {
        FillPendingCommission(BeginBill(month));
        return Texts(bill.Set("CommissionDetail"), {"DueDate"}).join(' ');
    };
    // A bill takes policies that began in its own month or the one before, and their paid premiums
    // up to its month. So October has the starts of 15 September and 20 October, but not the
    // policy whose first premium is unpaid.
    EXPECT_EQ(pending("OCT"), "15/09/2026 20/10/2026");
    EXPECT_EQ(pending("DEC"), "05/11/2026 10/12/2026");
    // The monthly policy brings two premiums here. In December it brings none, as it began two
    // months earlier.
    EXPECT_EQ(pending("NOV"), "20/10/2026 20/11/2026 05/11/2026");
    EXPECT_EQ(Lines().value(2), "05/11/2026 1 10000 2500 1000");
    EXPECT_EQ(Save(bill), "");
    EXPECT_EQ(pending("DEC"), "10/12/2026") << "the others are on the bill of November";
}

TEST_P(Commissions, TwoDesksFillThePendingLinesOnce)
{
    Add(PremiumDeposit(), {{"Date", QDate(2026, 4, 1)}, {policyKey, AddPolicy({2016, 3, 15}, {2026, 3, 15})}});
    // Stands for a second desk: it has its own rows but works on the same entity and database.
    EntityModule other(*db, bill.entity);
    FillPendingCommission(Begin(other, {{"AgencyInternalNo", agency}, {"Month", "MAY"}, {"Year", 2026}, {"ReceivedOn", QDate(2026, 6, 1)}}));
    FillPendingCommission(BeginBill());
    other.FormSave();
    // Both bills were filled while the premium was free. The check has to be made again on saving,
    // or the same commission would be received twice.
    EXPECT_EQ(Save(bill), "Another user has entered the commission of Policy No 958999001 for 15/03/2026, or changed its premium. Please fill the "
                          "pending commission again.");
    EXPECT_EQ(db->Int("select count(*) from CommissionDetail"), 1);

    Add(PremiumDeposit(), {{"Date", QDate(2026, 4, 2)}, {policyKey, AddPolicy({2016, 3, 20}, {2026, 3, 20})}});
    // Filling again doesn't only add the new premium, it also takes out the line that the other
    // desk has stored.
    FillPendingCommission(bill.Set().Current());
    EXPECT_EQ(Lines().size(), 1) << "the other bill's line has made room for the new one";
    EXPECT_EQ(Save(bill), "");
}

TEST_P(Commissions, AreNotFilledForAPremiumThatAnotherDeskHasFoundUnpaidSince)
{
    const int deposit = Add(PremiumDeposit(), {{"Date", QDate(2026, 4, 1)}, {policyKey, AddPolicy({2016, 3, 15}, {2026, 3, 15})}});
    FillPendingCommission(BeginBill());
    EXPECT_EQ(Lines().size(), 1);
    // The deposit goes while the line is on show, so the premium behind it is unpaid again. The
    // message is the same as for a commission entered elsewhere, and filling again empties the
    // bill.
    PremiumDeposit().remove(*db, deposit);
    EXPECT_TRUE(Save(bill).startsWith("Another user has entered the commission of Policy No 958999001 for 15/03/2026, or changed its premium"));
    FillPendingCommission(bill.Set().Current());
    EXPECT_EQ(Lines(), QStringList());
}

TEST_P(Commissions, TwoDesksStoreNoTotalThatFitsNeither)
{
    const int policy = AddPolicy({2016, 3, 15}, {2026, 3, 15});
    Add(PremiumDeposit(), {{"Date", QDate(2026, 4, 1)}, {policyKey, policy}});
    FillPendingCommission(BeginBill());
    EXPECT_EQ(Save(bill), "");
    EntityModule other(*db, bill.entity);
    other.FormShowRecord(bill.Key());
    // Each desk deducts 50 from the 500, in different columns, so both arrive at 450 while the two
    // deductions together make 400. The second save has to be refused because the total was
    // changed meanwhile, even though the new totals are equal.
    bill.Set().Current()["Pension"] = other.Set().Current()["LessOther"] = Money(50);
    EXPECT_EQ(Save(bill), "");
    EXPECT_EQ(Save(other), "Another user has changed Net Amount meanwhile. Please open the record again.") << "both would store the same net amount";

    // The bill on show still has a line for this policy. Saving has to notice that the policy is
    // gone, even when only an amount of the bill itself was changed.
    Policy().remove(*db, policy);
    bill.Set().Current()["CollectionCentre"] = Money(10);
    EXPECT_EQ(Save(bill), "Another user has deleted this policy");
}
