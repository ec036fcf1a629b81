/*
 * Runs made-up policies through Analyse and SaveImport and checks with plain SQL what the database
 * then holds. DataLine records become either fixed-width text or the .mdb file of another program;
 * Analyse compares them with the book and returns a WorkBook of agencies, families, members,
 * policies, changes and errors, in which a test may tick or untick something before SaveImport
 * writes it. Where a test imports several files, their order matters, because a later one is
 * compared with what the earlier ones, the dialogs and the ledger have left. So does the date:
 * ClockAt moves today for as long as the object lives, and savedOn gives the day of the file
 * itself.
 */
#include "import/Import.h"
#include "backup/Backup.h"
#include "clients/Masters.h"
#include "clients/policies/PolicyBook.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/Setting.h"
#include "import/OtherPrograms.h"
#include "ledger/Deletes.h"
#include "platform/data/Dates.h"
#include "platform/system/TextFile.h"
#include "platform/system/Tr.h"
#include "support/Cells.h"
#include "support/Claims.h"
#include "support/Desk.h"
#include "support/Refusal.h"
#include "transactions/claims/Claims.h"
#include "transactions/deposits/PremiumDeposit.h"
#include <csignal>

using namespace importing;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {
// What a record leaves out comes from the defaults of DataLine, and the expected rows below show
// them: plan 14, term 20, a sum of 1,00,000, begun on 2015-03-15, paid by the year. Policies
// 012345678, 4 and 6 have the same name and birth date and so must end at one person. The third
// has an address of its own and therefore a family of its own, and the joiner inside its name has
// to survive. Number 5 is left free for the policy that a test types in by hand.
const std::vector<DataLine> madeUpBook{{.policyNo = "012345678",
                                        .holder = "ANIL RAO",
                                        .birth = {1935, 1, 2},
                                        .commencement = {2019, 6, 10},
                                        .fup = {2026, 6, 10},
                                        .plan = 814,
                                        .nominee = "USHA D'SA"},
                                       {.policyNo = "2", .holder = "USHA RAO", .commencement = {2020, 1, 31}, .fup = {2026, 4, 30}, .modeMonths = 3},
                                       {.policyNo = "3", .holder = "सुनील कुर्\u200Dहाडे", .add1 = "७ शनिवार पेठ", .fup = {}, .modeMonths = 0},
                                       {.policyNo = "4", .holder = "ANIL RAO", .birth = {1935, 1, 2}, .fup = {2026, 9, 15}, .modeMonths = 6},
                                       {.policyNo = "6", .holder = "ANIL RAO", .birth = {1935, 1, 2}, .modeMonths = 1}};
// Paid up to October 2026.
const DataLine monthlyPolicy{.policyNo = "7",
                             .holder = "RAMESH PATIL",
                             .birth = {1986, 6, 10},
                             .commencement = {2020, 1, 15},
                             .fup = {2026, 11, 15},
                             .modeMonths = 1,
                             .paise = 500'00};

// The helpers turn stored rows into strings, columns parted by a bar, so that a single comparison
// covers a whole state and a failure shows both sides. Those that take no policy number read the
// whole table, so most tests using them keep one policy at a time.
class Imports : public PolicyBook {
protected:
    // Passes no options, so Analyse isn't told on which day the file was saved. Tests in which the
    // age of the file matters call Analyse themselves with savedOn.
    static WorkBook Read(const std::vector<DataLine>& lines) { return Analyse(TextOf(lines), Layout::BuiltIn()); }
    static QStringList Policies()
    {
        // The joins are inner ones: a policy whose holder has no Member, Client or Family row, or
        // which has no InsuranceTransaction of the same number, would be absent from the list.
        // Comparing the list thus also proves that these rows were written.
        return RowsOf(Db(),
                      "select PolicyNo, m.Name, m.BirthDate, f.Name, Date, PlanInternalNo, Term, Mode, ECS, SumAssured, AccidentAmount, Premium, "
                      "LastUnPaidPremium, Nominee, AgencyInternalNo from PolicyProposal join Member m on MemberInternalNo = HolderInternalNo "
                      "join Client using (MemberInternalNo) join Family f using (FamilyInternalNo) "
                      "join InsuranceTransaction on TransactionInternalNo = PolicyPropInternalNo order by PolicyNo");
    }
    static QStringList Dues(const QString& number)
    {
        // PremiumDueInternalNo is among the columns on purpose: two policies have equal dues only
        // when these are numbered alike as well as equal in date and amount.
        return RowsOf(Db(), "select DueDate, PremiumDueInternalNo, PremiumAmount, AdjustAmount, ServiceTax from PremiumDue join PolicyProposal "
                            "using (PolicyPropInternalNo) where PolicyNo = '" +
                                number + "' order by DueDate");
    }
    // The agent enters the deposit for the only policy, and later that its cheque came back.
    static void PayByAReturnedCheque(QDate paidOn, QDate returnedOn)
    {
        // Needs exactly one policy and no earlier deposit, since both keys are read without a
        // condition. The deposit is saved first and then shown again, so that the return is a
        // change to a stored record, as it is when a cheque comes back days later.
        EntityModule deposit(Db(), PremiumDeposit());
        deposit.FormRefresh();
        deposit.Set("InsuranceTransaction").Current()["Date"] = paidOn;
        deposit.Set().Current()["PolicyPropInternalNo"] = Db().Int("select PolicyPropInternalNo from PolicyProposal");
        deposit.FormSave();
        deposit.FormShowRecord(Db().Int("select PremiumDepositInternalNo from PremiumDeposit"));
        deposit.Set().Current()["IsReturned"] = true;
        deposit.Set().Current()["BounceDate"] = returnedOn;
        deposit.FormSave();
    }
    // The agent enters it for the only policy.
    static void ConvertAhead(QDate from, const QString& mode, int premium, Values more = {})
    {
        // One number is the key of both rows, as a conversion is an InsuranceTransaction of type
        // CON with its details in Conversion.
        const int policy = Db().Int("select PolicyPropInternalNo from PolicyProposal"), conversion = Db().GetNextId("InsuranceTransaction");
        Put(Db(), "InsuranceTransaction", {{"TransactionInternalNo", conversion}, {"Date", from}, {"Type", "CON"}});
        more.insert(
            more.end(),
            {{"ConversionInternalNo", conversion}, {"PolicyPropInternalNo", policy}, {"ApplicableFrom", from}, {"Mode", mode}, {"Premium", premium}});
        Put(Db(), "Conversion", more);
        // The rows above were put straight into the tables and not entered in a dialog, so the
        // dues have to be posted here. Otherwise PremiumDue would still have the terms from before
        // the conversion.
        ledger::spPostPremiumDue(Db(), {policy});
    }
    static QString NextDues()
    {
        // A due is open while less has been set against it than it costs. Three rows are enough to
        // show the change from one mode to another, for example two monthly premiums and then a
        // yearly one.
        return RowsOf(Db(), "select DueDate, PremiumAmount from PremiumDue where PremiumAmount > AdjustAmount order by DueDate limit 3").join(' ');
    }
    static QString State()
    {
        // Reads as policy, then deposits, then conversions. In "2025-09-30|S|340 3|3000|2026-12-26
        // 2|680| 2025-07-30|S" the next premium is one of 340 on 30 September, a deposit for three
        // premiums came back on 26 December, one of 680 for two premiums stands, and mode S
        // applies from 30 July. A deposit that ends with a bar has not been returned.
        return (RowsOf(Db(), "select LastUnPaidPremium, Mode, Premium from PolicyProposal") +
                RowsOf(Db(), "select NoOfInstallment, PremiumAmount, BounceDate from PremiumDeposit order by PremiumDepositInternalNo") +
                RowsOf(Db(), "select ApplicableFrom, Mode from Conversion order by ConversionInternalNo"))
            .join(' ');
    }
};
}
BOTH_ENGINES(Imports);

// The same five policies come from two other programs and from the insurer's text, and each way
// must give the same rows. Importing again, also after corrections by hand, must write nothing.
TEST_P(Imports, EverySourceGivesTheSamePolicies)
{
    // The text of the modes follows from modeMonths: 12 gives Y, 3 gives Q, 6 gives H, 0 gives P,
    // and 1 gives S with ECS set. Usha Rao stands in Anil Rao's family because neither of them has
    // an address of his own in the records. The single premium leaves no next due date.
    const QStringList expected{"012345678|Anil Rao|1935-01-02|Anil Rao|2019-06-10|814|20|Y|0|100000|100000|5123.5|2026-06-10|Usha D'Sa|1",
                               "2|Usha Rao|1980-05-17|Anil Rao|2020-01-31|14|20|Q|0|100000|100000|5123.5|2026-04-30||1",
                               "3|सुनील कुर्\u200Dहाडे|1980-05-17|सुनील कुर्\u200Dहाडे|2015-03-15|14|20|P|0|100000|100000|5123.5|||1",
                               "4|Anil Rao|1935-01-02|Anil Rao|2015-03-15|14|20|H|0|100000|100000|5123.5|2026-09-15||1",
                               "6|Anil Rao|1935-01-02|Anil Rao|2015-03-15|14|20|S|1|100000|100000|5123.5|2026-03-15||1"};
    for (const OtherProgram program : {OtherProgram::Magic, OtherProgram::Bix}) {
        // Each program gets an empty database, or the second one would find the policies of the
        // first. Policies() reads Db(), which has to mean this database until the end of the loop
        // body and *db again after it.
        TestDatabase other(GetParam());
        // Without this row the agency code of the records would be a new one for this database.
        // The last column of the expected rows is its key, 1.
        Put(*other, "Agency", {{"AgencyInternalNo", 1}, {"AgencyCode", "0123A"}});
        const OtherBook book = ReadOtherProgram(program, MdbFile(WriteOtherProgram(program, madeUpBook)));
        EXPECT_EQ(Analyse(book).errors, QStringList());
        SaveImport(Analyse(book));
        EXPECT_EQ(Policies(), expected);
        EXPECT_THAT(RowsOf(Db(),
                           "select Sex, Height, WeddingAnniversary, Cellular from Member m join Client using (MemberInternalNo) join Family using "
                           "(FamilyInternalNo) join Address using (AddressInternalNo) where m.Name = 'Usha Rao'"),
                    ElementsAre("F|172.5|2005-12-01|9822012345"));
        // The first round repeats the import as it is, the second after the user has changed a
        // name, a birth date and the name of a family. The cells are copied after these changes,
        // so the comparison fails if the import puts the former values back.
        for (const bool isCorrected : {false, true}) {
            if (isCorrected) {
                other->Run("update Member set Name = 'Usha A Rao', BirthDate = :born where Name = 'Usha Rao'", {{"born", QDate(1981, 5, 17)}});
                other->Run("update Family set Name = 'Kulkarni' where Name = 'सुनील कुर्\u200Dहाडे'");
            }
            const QStringList saved = AllCells(*other);
            SaveImport(Analyse(book));
            EXPECT_EQ(Difference(AllCells(*other), saved), "") << isCorrected;
        }
        // A further policy of USHA RAO comes when the book already calls her Usha A Rao and has
        // another birth date. The count of 2 shows that it went to the corrected person and that
        // no second one was made under the old name.
        std::vector<DataLine> later = madeUpBook;
        later.push_back({.policyNo = "7", .holder = "USHA RAO"});
        SaveImport(Analyse(ReadOtherProgram(program, MdbFile(WriteOtherProgram(program, later)))));
        EXPECT_EQ(Db().Int("select count(*) from PolicyProposal join Member on MemberInternalNo = HolderInternalNo where Name = 'Usha A Rao'"), 2);
    }
    RaiseKeyCounters(*db);
    SaveImport(Read(madeUpBook));
    EXPECT_EQ(Policies(), expected);
    // Reading the file once more must find no difference to what it has just stored, not even in
    // dates that were cut to the length of a month.
    EXPECT_EQ(Read(madeUpBook).changes.size(), 0U);

    // The ledger finds nothing to put right, and a policy typed in by hand has the same dues.
    const QStringList saved = AllCells(*db);
    // The import writes the dues itself. Posting them again through the ledger must leave every
    // cell as it is, or the next edit of an imported policy would change figures that nobody
    // touched.
    for (const QString& key : RowsOf(Db(), "select PolicyPropInternalNo from PolicyProposal")) ledger::spPostPremiumDue(*db, {key.toInt()});
    EXPECT_EQ(Difference(AllCells(*db), saved), "");
    EntityModule typed(*db, Policy());
    // Policy 5 gets the commencement and the first unpaid premium of 012345678 and, below, the
    // same premium, so that nothing but the way it came in differs.
    Enter(typed, "5", {2019, 6, 10}, {2026, 6, 10});
    typed.Set().Current()["Premium"] = Money(5123.5);
    typed.FormSave();
    // Twenty yearly premiums fall due from June 2019 to June 2038. Those up to 2025 are paid, so
    // 13 rows are left, from June 2026 on.
    EXPECT_EQ(Dues("012345678").size(), 13);
    EXPECT_EQ(Dues("012345678"), Dues("5"));
    // Five imported policies and a typed one have the numbers 1 to 6 without a gap or a
    // repetition, so the import and the dialog draw on the same numbering.
    EXPECT_THAT(RowsOf(Db(), "select No from InsuranceTransaction order by TransactionInternalNo"), ElementsAre("1", "2", "3", "4", "5", "6"));
}

// The stored holders are children, and the other program has the same two policy numbers under the
// names of adults. These must become people of their own in the same family, and the children must
// keep their names.
TEST_P(Imports, AChildWhosePolicyIsHisFathersInAnotherProgramIsNotTakenForHim)
{
    RaiseKeyCounters(*db);
    std::vector<DataLine> lines{{.policyNo = "9", .holder = "RAJU RAO", .birth = {2012, 6, 10}},
                                {.policyNo = "10", .holder = "SONU SHAH", .add1 = "7 STATION ROAD", .birth = {2014, 6, 10}}};
    ASSERT_TRUE(SaveImport(Read(lines)));
    // The first pair can be told apart by birth date as well as by name. For the second the other
    // program gives no birth date, so there the name alone has to be enough.
    lines[0].holder = "ANIL RAO";
    lines[0].birth = {1980, 6, 10};
    lines[1].holder = "VIJAY SHAH";
    lines[1].birth = {};
    SaveImport(Analyse(ReadOtherProgram(OtherProgram::Magic, MdbFile(WriteOtherProgram(OtherProgram::Magic, lines)))));
    // The window function counts the members of each family, and 2 beside each name shows that
    // parent and child are together. The wedding day comes with the adults only; a child that had
    // been taken for his father would have it too.
    EXPECT_EQ(RowsOf(*db, "select Name, WeddingAnniversary, count(*) over (partition by FamilyInternalNo) from Member join Client using "
                          "(MemberInternalNo) where Name like '% Rao' or Name like '% Shah' order by Name"),
              (QStringList{"Anil Rao|2005-12-01|2", "Raju Rao||2", "Sonu Shah||2", "Vijay Shah|2005-12-01|2"}));
}

// One policy goes through a series of files, and each State() rests on the ones before it: it is
// paid, goes back, is converted and meets an old file. Changing one step changes the expected
// strings of those after it.
TEST_P(Imports, LaterFilesPayBounceAndConvert)
{
    RaiseKeyCounters(*db);
    // Begun on the 31st and paid by the quarter, so that the due day has to be cut in April. A due
    // date in the text has only month and year; the day in fup is not written.
    DataLine line{
        .policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 1, 31}, .modeMonths = 3, .paise = 100'000};
    const auto import = [&](QDate fup, bool convert = true) {
        line.fup = fup;
        WorkBook book = Read({line});
        EXPECT_EQ(book.errors, QStringList());
        // Sets the tick for new terms on each change whatever Analyse has proposed, so that a step
        // can show what the payments do without the conversion.
        for (PolicyChange& change : book.changes) change.Convert = convert;
        SaveImport(book);
        return State();
    };
    // The file says April 2025 only. The 31st of the commencement becomes 30 April.
    EXPECT_EQ(import({2025, 4, 1}), "2025-04-30|Q|1000");
    // The policy must go to the client that the book already has, not to a new person of the same
    // name.
    EXPECT_EQ(db->Int("select HolderInternalNo from PolicyProposal"), client);
    // With yes set to false the question is refused. SaveImport then throws Abort and has to leave
    // the state as it was.
    answers.yes = false;
    EXPECT_THROW(import({2025, 1, 1}), Abort);
    EXPECT_EQ(State(), "2025-04-30|Q|1000") << "an old file takes nothing back unasked";
    answers.yes = true;
    // No deposit is stored yet, so going back from April to January has no cheque to return. The
    // date itself moves, and the list of deposits stays empty.
    EXPECT_EQ(import({2025, 1, 1}), "2025-01-31|Q|1000");
    EXPECT_TRUE(answers.said.value(1).startsWith("In 1 policies the file has an earlier F. U. P."));
    answers.said.clear();
    // January, April and July are paid now, three premiums of 1,000 in a single deposit. The next
    // due day is the 30th and not the 31st of October: the day that April has cut stays cut.
    EXPECT_EQ(import({2025, 10, 1}), "2025-10-30|Q|1000 3|3000|");
    const QStringList before = AllCells(*db);
    import({2025, 10, 1});
    EXPECT_EQ(answers.said, QStringList());

    answers.yes = false;
    // Saying no to a returned cheque must leave the deposit, the date and the dues untouched, and
    // must take one question only.
    EXPECT_THROW(import({2025, 4, 1}), Abort);
    EXPECT_EQ(answers.said.size(), 1);
    EXPECT_EQ(Difference(AllCells(*db), before), "");
    answers.yes = true;
    // The deposit covered three premiums, and the file now owes the last two. The whole deposit is
    // marked as returned on the day of the import, and the premium of January, which is still
    // paid, gets a deposit of its own.
    EXPECT_EQ(import({2025, 4, 1}), "2025-04-30|Q|1000 3|3000|2026-12-26 1|1000|");

    line.modeMonths = 1;
    line.paise = 34'000;
    // The date is that of the book, and only mode and premium differ. The change therefore updates
    // something while Convert is ticked and nothing once it isn't.
    PolicyChange change = Read({line}).changes.at(0);
    EXPECT_TRUE(change.Updates());
    change.Convert = false;
    EXPECT_FALSE(change.Updates()) << "no more is new in the file";
    // Without the conversion the premium of April is paid on the old terms, as one more deposit of
    // 1,000.
    EXPECT_EQ(import({2025, 7, 1}, false), "2025-07-30|Q|1000 3|3000|2026-12-26 1|1000| 1|1000|");
    // Now the new terms are taken. They begin at the first unpaid premium, 30 July, so July and
    // August are paid at 340 each, which makes the deposit of 680.
    EXPECT_EQ(import({2025, 9, 1}), "2025-09-30|S|340 3|3000|2026-12-26 1|1000| 1|1000| 2|680| 2025-07-30|S");

    Layout withoutFup = Layout::BuiltIn();
    // The column is renamed and not removed, because the columns after it would otherwise be read
    // from the wrong place. Without a due date there is nothing about payments to compare, and the
    // terms are those of the book.
    std::ranges::find(withoutFup.columns, "FUP", &LayoutColumn::FieldName)->FieldName = "SkipField1";
    EXPECT_EQ(Analyse({line.Text()}, withoutFup).unchanged, 1);

    // The quarterly terms would look like another conversion. As the file also has an earlier due
    // date than the book, it must be recognised as an old one, and with the answer no nothing of
    // it is taken.
    answers.yes = false;
    line.modeMonths = 3;
    line.paise = 100'000;
    EXPECT_THROW(import({2025, 7, 1}), Abort) << "an old file has old terms";
}

// The first policy was paid since, and the second one converted, whose next premium is the same.
TEST_P(Imports, LastMonthsFileChangesNothing)
{
    RaiseKeyCounters(*db);
    std::vector<DataLine> old;
    for (const char* number : {"1", "2", "3"}) old.push_back({.policyNo = number, .holder = "RAMESH PATIL"});
    std::vector<DataLine> now = old;
    // Against the old file the first policy is a year further on, and the second has a new premium
    // with the same due date. The third one stays as it was.
    now[0].fup = {2027, 3, 15};
    now[1].paise = 800'000;
    for (const auto& lines : {old, now}) SaveImport(Read(lines));
    const QStringList before = AllCells(*db);
    answers.yes = false;
    // Reading the old file after the new one would take back a payment and a conversion. One
    // refusal has to keep both.
    EXPECT_THROW(SaveImport(Read(old)), Abort);
    EXPECT_EQ(Difference(AllCells(*db), before), "");

    // The client has paid the first policy since this file was written, too, but it is new.
    now[0].fup = {2026, 3, 15};
    // Another premium for the second policy and a payment for the third show that this file is a
    // newer one, although the first policy goes back in it. The answer is still no, so a question
    // would end the import with Abort; it has to go through without one.
    now[1].paise = 900'000;
    now[2].fup = {2027, 3, 15};
    SaveImport(Read(now));
    // The first policy keeps its date of 2027 because the payment is known to the book alone. The
    // other two have taken what the file tells.
    EXPECT_EQ(RowsOf(*db, "select Premium, LastUnPaidPremium from PolicyProposal order by PolicyNo"),
              (QStringList{"5123.5|2027-03-15", "9000|2026-03-15", "5123.5|2027-03-15"}));
}

// Two clients have paid since the file was written, and a third one's cheque has come back. A file of the next month would know of the two.
TEST_P(Imports, AnAgentsLatestDepositsAreNoReturnedCheques)
{
    // Three policies are equal but for the day on which the deposit was entered: 20 and 21
    // December, which the file may not know yet, and 2 March, which it would know had the cheque
    // been good.
    RaiseKeyCounters(*db);
    std::vector<DataLine> lines;
    for (const char* number : {"1", "2", "3"})
        lines.push_back({.policyNo = number, .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .fup = {2025, 3, 1}});
    SaveImport(Read(lines));
    for (const auto& [policy, day] : {std::pair("1", QDate(2026, 12, 20)), {"2", {2026, 12, 21}}, {"3", {2026, 3, 2}}}) {
        EntityModule deposit(*db, PremiumDeposit());
        // NoOfInstallment is left as the dialog sets it. The results below show that the policy is
        // paid up to March 2027 by it.
        deposit.FormRefresh();
        deposit.Set("InsuranceTransaction").Current()["Date"] = day;
        deposit.Set().Current()["PolicyPropInternalNo"] =
            db->Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", policy}});
        deposit.FormSave();
    }
    // The agent has entered another premium than the file has. An import that believed the file
    // would make a conversion back to the old one, and the count below must stay 0.
    db->Run("update PolicyProposal set Premium = 6000 where PolicyNo = '1'");
    answers.said.clear();
    const auto unpaid = [&] {
        SaveImport(Read(lines));
        return RowsOf(*db, "select LastUnPaidPremium from PolicyProposal order by PolicyNo").join(' ');
    };
    // The first two keep their payments, and only the third goes back to March 2025. The question
    // therefore speaks of one policy.
    EXPECT_EQ(unpaid(), "2027-03-15 2027-03-15 2025-03-15");
    EXPECT_TRUE(answers.said.value(0).startsWith("In 1 policies the file has an earlier F. U. P.")) << qPrintable(answers.said.join(' '));
    EXPECT_EQ(db->Int("select count(*) from Conversion"), 0) << "an old file has old terms";
    // A month later the same lines have had time to learn of the deposits of December. That they
    // still name March 2025 now means that these cheques came back too.
    const ClockAt later{QDate(2027, 1, 26)};
    EXPECT_EQ(unpaid(), "2025-03-15 2025-03-15 2025-03-15");
}

// The client is paid up, or he is a year in arrears. It was entered after the file was written: one that knew of it would have its premium.
TEST_P(Imports, AnAgentsLatestConversionIsNotUndone)
{
    RaiseKeyCounters(*db);
    // Both policies begin on 10 December, and the year stands for the first unpaid premium as well
    // as for the policy number. They stay in the book side by side, so each is looked up by its
    // number.
    for (const int year : {2026, 2025}) {
        DataLine line{.policyNo = QString::number(year),
                      .holder = "RAMESH PATIL",
                      .birth = {1986, 6, 10},
                      .commencement = {2020, 12, 10},
                      .fup = {year, 12, 1}};
        SaveImport(Read({line}));
        // Goes through the dialog, so the conversion is entered today with the values that the
        // dialog proposes and only the sum and the premium changed.
        EntityModule conversion(*db, Conversion());
        conversion.FormRefresh();
        const Row row = conversion.Set().Current();
        row["PolicyPropInternalNo"] =
            db->Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", QString(line.policyNo)}});
        row["SumAssured"] = 200'000;
        row["Premium"] = 9'000;
        conversion.FormSave();
        // The right side is a truth value compared with a count: one unchanged line for 2026, none
        // for 2025. In the second case the difference is listed already on the day of the entry.
        EXPECT_EQ(Read({line}).unchanged, year == 2026);
        const ClockAt later{QDate(2027, 1, 26)};
        // A month later the file still has the old terms. The change has to be listed so that the
        // user can decide, but not be ticked, so that an import without a look at the list leaves
        // the conversion alone.
        const WorkBook listed = Read({line});
        ASSERT_EQ(listed.changes.size(), 1U) << "the insurer may never have made it";
        EXPECT_FALSE(listed.changes[0].Updates());
        // A due date a year on together with the old premium means that the insurer was paid on
        // the old terms after the conversion had been entered. That outweighs the entry, and the
        // change is now ticked.
        line.fup = line.fup.addYears(1);
        EXPECT_TRUE(Read({line}).changes.at(0).Converts()) << "the insurer has taken the former premium since";
    }
}

// Of a file from before the return the premium is paid. So it is of a new one when the client has paid again.
TEST_P(Imports, AnOlderFileDoesNotPayAReturnedCheque)
{
    RaiseKeyCounters(*db);
    DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}};
    SaveImport(Read({line}));
    // Paid on 10 December and returned on the 18th, so the file of 15 December below lies between
    // the two days.
    PayByAReturnedCheque({2026, 12, 10}, {2026, 12, 18});

    // The file says that the premium of March 2026 is paid. Whether that is the returned cheque or
    // a new payment depends only on the day on which the file was written.
    line.fup = {2027, 3, 1};
    const auto read = [&](QDate savedOn) { return Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = savedOn}); };
    const auto unpaid = [&](const WorkBook& book) {
        SaveImport(book);
        return RowsOf(*db, "select LastUnPaidPremium from PolicyProposal").join(' ');
    };
    // Without a day the file can't be placed before or after the return. It is listed as a
    // decision and, if nobody ticks it, changes nothing.
    EXPECT_TRUE(read({}).HasDecisions()) << "the wizard lists it";
    EXPECT_EQ(unpaid(read({})), "2026-03-15");
    const ClockAt later{QDate(2027, 2, 26)};
    // Written three days before the return, so it tells of the cheque that failed, however late it
    // is imported.
    EXPECT_EQ(unpaid(read({2026, 12, 15})), "2026-03-15");
    EXPECT_TRUE(read({2027, 2, 20}).changes.at(0).Updates());
    // A day in 1980 is treated like none. More than two months after the return the file is
    // believed all the same, while the one without a day was not believed a week after it.
    EXPECT_EQ(unpaid(read({1980, 1, 1})), "2027-03-15") << "the day of a computer without a clock tells nothing";
    // Once the premium is paid again, the older file agrees with the book, and nothing is left to
    // decide.
    EXPECT_EQ(read({2026, 12, 15}).unchanged, 1);
}

// The client pays three quarterly premiums, and the cheque for the first two comes back. A new file names the date that the book has by then, or a
// later one: he owes what anybody owes who is unpaid since.
TEST_P(Imports, AFileEndsTheLateFeeOnAReturnedCheque)
{
    RaiseKeyCounters(*db);
    // Saves one quarterly policy from a file of the given day and returns its key, so that the
    // policy with the returned cheque and the one it is compared with are made in the same way.
    const auto import = [&](const char* number, QDate fup, QDate day) {
        const DataLine line{
            .policyNo = number, .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2021, 3, 24}, .fup = fup, .modeMonths = 3};
        SaveImport(Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = day}));
        return db->Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", QString(number)}});
    };
    // Puts number, premiums and late fee into one text, so that two policies are equal only if a
    // client would be told the same of both.
    const auto owed = [](int policy) {
        const plans::Arrears arrears = plans::GetArrears(plans::ReadUnpaidPolicies({policy}, Today()).value(policy), Today());
        return QString("%1 for %2 + %3").arg(arrears.Count).arg(arrears.Premiums.ToText(), arrears.LateFee.ToText());
    };
    // In the first pair the file names the date that the book has after the return, in the second
    // pair a later one. The policy with the even number has no deposits and shows what is owed by
    // somebody who is simply unpaid since then.
    for (const auto& [number, same, told] : {std::tuple("1", "2", QDate(2026, 3, 24)), {"3", "4", {2026, 6, 24}}}) {
        const int policy = import(number, {2025, 12, 24}, Today());
        // The number of premiums also sets the day: two premiums two days ago, one premium
        // yesterday. The deposits thus lie in the order in which they are made, and the earlier
        // one covers the earlier premiums.
        const auto pay = [&](int count) {
            EntityModule deposit(*db, PremiumDeposit());
            deposit.FormRefresh();
            deposit.Set("InsuranceTransaction").Current()["Date"] = Today().addDays(-count);
            deposit.Set().Current()["PolicyPropInternalNo"] = policy;
            deposit.Set().Current()["NoOfInstallment"] = count;
            deposit.FormSave();
            return deposit.Key();
        };
        EntityModule returned(*db, PremiumDeposit());
        const QVariant first = pay(2);
        pay(1);
        // The deposit for two premiums comes back and the one for a single premium stays good. It
        // now pays December 2025, and the first unpaid premium is that of 24 March 2026.
        returned.FormShowRecord(first);
        returned.Set().Current()["BounceDate"] = Today().addDays(-1);
        returned.FormSave();
        const int other = import(same, told, Today());
        import(number, {2026, 3, 24}, Today());
        // A file of the same days can't show whether it knows of the return, so the fee on the
        // returned cheque still stands and the amounts differ.
        EXPECT_NE(owed(policy), owed(other)) << "the file may have been written before the return";
        // Two months later the file is surely newer than the return. What the client owes is then
        // reckoned as for the other policy, from the date in the file.
        const ClockAt later{Today().addMonths(2)};
        import(number, told, Today());
        EXPECT_EQ(owed(policy), owed(other)) << number;
    }
}

// Nobody enters the day on which the premium of 15 March was paid. By the file of May it is. What a bank collects was paid when it fell due, though a
// file doesn't have it yet, unless the debit came back.
TEST_P(Imports, APremiumCountsAfterTheLastDayOnWhichItWasKnownToBeUnpaid)
{
    RaiseKeyCounters(*db);
    int months = 12;
    const auto import = [&](const char* number, QDate day, int unpaidSince) {
        // The import takes place two days after the file was saved. The difference shows that the
        // payment counts from the day of the file and not from that of the import.
        const ClockAt now{day.addDays(2)};
        const DataLine line{.policyNo = number,
                            .holder = "RAMESH PATIL",
                            .birth = {1986, 6, 10},
                            .commencement = {2020, 3, 15},
                            .fup = {unpaidSince, 3, 15},
                            .modeMonths = months};
        WorkBook book = Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = day});
        // Where a cheque has come back, paying again waits for the user. The test ticks it
        // throughout, since it is about the day and not about that decision.
        for (PolicyChange& change : book.changes) change.PayAgain = true;
        SaveImport(book);
    };
    const auto paidOn = [&] {
        // PaymentDay returns a piece of SQL for the row with the given alias. Only dues that
        // belong to a deposit are read, so open ones don't appear.
        return RowsOf(*db, "select " + PaymentDay("due") + " from PremiumDue as due where PremiumDepositInternalNo is not null order by 1").join(' ');
    };
    // One line gives the files that came before the payment, the day of a return if there was one,
    // whether a bank collects, and the days on which the premiums of 2026 and 2027 are to count as
    // paid.
    const struct {
        const char* number;
        std::vector<QDate> filesBefore;
        QDate returned;
        bool byBank;
        const char *counted, *countedNextYear;
    } cases[] = {
        {"1", {{2026, 2, 5}}, {}, false, "2026-03-15", "2027-04-06"},
        {"2", {{2026, 2, 5}, {2026, 4, 5}}, {}, false, "2026-04-06", "2027-04-06"},
        {"3", {{2026, 4, 5}}, {}, false, "2026-04-06", "2027-04-06"},
        {"4", {{2026, 2, 5}}, {2026, 4, 2}, false, "2026-04-03", "2027-04-06"},
        {"5", {{2026, 2, 5}, {2026, 4, 5}}, {}, true, "2026-03-15", "2027-03-15"},
        {"6", {{2026, 2, 5}, {2026, 4, 5}}, {2026, 4, 2}, true, "2026-04-03", "2027-03-15"},
        {"8", {{2026, 3, 31}, {2026, 4, 14}}, {}, true, "2026-04-15", "2027-03-15"},    // The debit has failed, and the client has paid himself.
        {"7", {{2026, 2, 5}}, {2026, 5, 7}, false, "2026-05-07", "2027-04-06"}};        // paid again on the day on which the cheque came back
    // Case 1: the last file that has the premium unpaid is of February, before it fell due, so 15
    // March counts. Case 2: a file of 5 April still has it unpaid, so it is 6 April. Case 4: the
    // cheque came back on 2 April, so it is the 3rd. Case 5: a bank collects, and 15 March holds
    // in spite of the file of April.
    for (const auto& c : cases) {
        for (const QDate day : c.filesBefore) import(c.number, day, 2026);
        db->Run("update PolicyProposal set ECS = :byBank", {{"byBank", c.byBank}});    // The client says so when he is called.
        // The payment whose cheque failed is entered by hand on 16 March. It needs to be the only
        // deposit, which it is, as the files before it have paid nothing.
        if (c.returned.isValid()) PayByAReturnedCheque({2026, 3, 16}, c.returned);
        import(c.number, {2026, 5, 5}, 2027);
        EXPECT_EQ(paidOn(), c.counted) << c.number;
        import(c.number, {2027, 4, 5}, 2027);
        import(c.number, {2027, 5, 5}, 2028);
        // The file of 5 April 2027 still has the premium of that year unpaid, which gives 6 April
        // 2027, or the due day itself where the bank collects.
        EXPECT_EQ(paidOn(), QString(c.counted) + ' ' + c.countedNextYear) << c.number;
        // The helper for the returned cheque and the list of payment days read whole tables, so
        // the next case must not find anything of this one.
        for (const char* table : {"PremiumDue", "PremiumDeposit", "PolicyProposal"}) db->Run(QString("delete from ") + table);
    }

    // With a monthly mode the file of 5 April still has March unpaid, as in case 2, and yet the
    // premium counts from 15 March.
    months = 1;    // An employer deducts the premium in time, and the insurer gets it later.
    for (const int year : {2026, 2027}) import("9", {year, 4, 5}, year);
    EXPECT_EQ(paidOn().section(' ', 0, 0), "2026-03-15");
}

// A client who pays by the month pays again, and by the year from the anniversary on. That he has paid again waits for the user.
TEST_P(Imports, AReturnedChequeDoesNotMoveTheDuesOfAnotherMode)
{
    RaiseKeyCounters(*db);
    DataLine line = monthlyPolicy;
    const auto import = [&](QDate day) {
        const ClockAt now{day};
        SaveImport(Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = day}));
        return NextDues();
    };
    import({2026, 11, 5});
    // Returned on 10 December, which leaves the premiums of 15 November and 15 December open at
    // 500 each.
    PayByAReturnedCheque({2026, 11, 20}, {2026, 12, 10});

    // The file has yearly terms and a due date of January 2028, so by it the two months and the
    // whole year from January 2027 are paid.
    line.fup = {2028, 1, 15};
    line.modeMonths = 12;
    line.paise = 5800'00;
    // The new terms are taken at once and begin on 15 January 2027, the anniversary. The two
    // monthly premiums keep their days and amounts; a yearly mode that began at the first open due
    // would have moved them to November. The payment is not taken yet, because the return is only
    // weeks old.
    EXPECT_EQ(import({2027, 1, 5}), "2026-11-15|500 2026-12-15|500 2027-01-15|5800");
    EXPECT_EQ(import({2027, 1, 8}), "2026-11-15|500 2026-12-15|500 2027-01-15|5800");
    // A file of February is far enough from the return to be believed. The two months and the
    // first year are now paid.
    EXPECT_EQ(import({2027, 2, 5}), "2028-01-15|5800 2029-01-15|5800 2030-01-15|5800");
    EXPECT_EQ(db->Int("select count(*) from Conversion"), 1) << "though three files have told of it";
}

// As above a yearly mode is taken while two monthly premiums are open. Here the insurer goes back
// to monthly ones, and no trace of the year may stay in the dues.
TEST_P(Imports, AnotherModeThatTheInsurerTakesBackMovesNoDue)
{
    RaiseKeyCounters(*db);
    DataLine monthly = monthlyPolicy;
    const auto import = [&](const DataLine& line, QDate day) {
        const ClockAt now{day};
        SaveImport(Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = day}));
        return NextDues();
    };
    import(monthly, {2026, 11, 5});
    PayByAReturnedCheque({2026, 11, 20}, {2026, 12, 10});
    DataLine yearly = monthly;
    yearly.fup = {2028, 1, 15};
    yearly.modeMonths = 12;
    yearly.paise = 5800'00;
    // Three monthly and yearly dues stand side by side after this file. This is the state from
    // which the next one has to find its way back.
    EXPECT_EQ(import(yearly, {2027, 1, 5}), "2026-11-15|500 2026-12-15|500 2027-01-15|5800");
    monthly.fup = {2027, 3, 15};
    // The policy is paid up to March 2027 on the old terms, which means that the yearly ones never
    // applied. The dues go on at 500 from month to month, on the 15th as before.
    EXPECT_EQ(import(monthly, {2027, 3, 5}), "2027-03-15|500 2027-04-15|500 2027-05-15|500");
}

// The user takes the new terms of a file that looks older, but not its date.
TEST_P(Imports, AnotherModeLeavesThePremiumsBeforeItUnpaid)
{
    RaiseKeyCounters(*db);
    DataLine line = monthlyPolicy;
    const ClockAt now{QDate(2026, 11, 6)};
    SaveImport(Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = {2026, 11, 5}}));
    DataLine yearly = line;
    yearly.fup = {2028, 1, 15};
    yearly.modeMonths = 12;
    yearly.paise = 5800'00;
    const auto convert = [&] {
        // Saved on 1 November, four days before the file that the book already has, so it looks
        // older. The user ticks the terms only; the payment up to 2028 is left out.
        WorkBook older = Analyse({yearly.Text()}, Layout::BuiltIn(), {.savedOn = {2026, 11, 1}});
        older.changes.at(0).Convert = true;
        SaveImport(older);
        return NextDues();
    };
    // November and December stay unpaid on the monthly terms, and the yearly premium begins on the
    // anniversary in January.
    EXPECT_EQ(convert(), "2026-11-15|500 2026-12-15|500 2027-01-15|5800");
    line.paise = 550'00;
    SaveImport(Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = {2026, 11, 6}}));
    // A newer file with another monthly premium replaces the conversion. The year that was to
    // begin in January is gone and a monthly due stands in its place.
    EXPECT_EQ(NextDues(), "2026-11-15|550 2026-12-15|550 2027-01-15|550");
    // Taking the yearly terms again changes what lies from January on. The months before it keep
    // 550, the latest premium, and don't fall back to 500.
    EXPECT_EQ(convert(), "2026-11-15|550 2026-12-15|550 2027-01-15|5800") << "another conversion has replaced the first one";
}

// An old file that was saved again looks new. So does each that comes on a day on which the clock is wrong.
TEST_P(Imports, WhatAnOlderFileTellsWaitsForTheUser)
{
    RaiseKeyCounters(*db);
    DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .modeMonths = 1};
    // The number of the month is the only thing in the line that changes between the files, so
    // each result shows which file was believed.
    const auto read = [&](QDate savedOn, int unpaidMonth) {
        line.fup = {2026, unpaidMonth, 1};
        return Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = savedOn});
    };
    const auto unpaid = [&](const WorkBook& book) {
        SaveImport(book);
        return RowsOf(*db, "select LastUnPaidPremium from PolicyProposal").join(' ');
    };
    const ClockAt may{QDate(2026, 5, 12)};
    EXPECT_EQ(unpaid(read({2026, 5, 9}, 5)), "2026-05-15");
    // Saved a month before the last file and with an earlier due date. It is left aside, and the
    // premium of April stays paid.
    EXPECT_EQ(unpaid(read({2026, 4, 9}, 4)), "2026-05-15");
    // The same old content with the day of today can't be told from a new file, so the policy goes
    // back to April. This is the damage that the next steps have to undo.
    EXPECT_EQ(unpaid(read({2026, 5, 12}, 4)), "2026-04-15");
    // The right file is of 9 May and so seems older than the one just taken. It is listed for a
    // decision, and without the tick April stays unpaid.
    WorkBook right = read({2026, 5, 9}, 5);
    EXPECT_TRUE(right.HasDecisions()) << "the wizard lists it";
    EXPECT_EQ(unpaid(right), "2026-04-15");
    right.changes.at(0).PayAgain = true;
    EXPECT_EQ(unpaid(right), "2026-05-15");
    {
        // The clock is a year ahead and gives both the file and the import a day in 2027. The file
        // is taken like any other.
        const ClockAt wrong{QDate(2027, 6, 10)};
        EXPECT_EQ(unpaid(read({2027, 6, 10}, 6)), "2026-06-15");
    }
    // The clock is right again and the file bears an earlier day than the last one taken. It must
    // count as new all the same, or one wrong day would block imports for a year.
    const ClockAt july{QDate(2026, 7, 10)};
    EXPECT_EQ(unpaid(read({2026, 7, 9}, 7)), "2026-07-15");
}

// Term 20 from 10 December 2006 means that the last premium falls due in December 2025, and a due
// date of December 2026 says that everything is paid. Going back from that date and paying again
// has to work where there is no further premium to move on to.
TEST_P(Imports, TheLastPremiumOfAllBounces)
{
    RaiseKeyCounters(*db);
    DataLine line{
        .policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2006, 12, 10}, .modeMonths = 12, .paise = 100'000};
    const auto import = [&](int year) {
        line.fup = {year, 12, 1};
        SaveImport(Read({line}));
        return State();
    };
    import(2025);
    EXPECT_EQ(import(2026), "2026-12-10|Y|1000 1|1000|");
    line.paise = 110'000;
    // The premium differs, but no due is left to which it could apply. Such a line brings no
    // change.
    EXPECT_EQ(Read({line}).changes.size(), 0u) << "nothing is paid any more";
    line.paise = 100'000;
    // The cheque for the last premium is returned, and its due opens again.
    EXPECT_EQ(import(2025), "2025-12-10|Y|1000 1|1000|2026-12-26");
    // The second payment is a deposit of its own, and the returned one stays in the list beside
    // it.
    EXPECT_EQ(import(2026), "2026-12-10|Y|1000 1|1000|2026-12-26 1|1000|");
}

// The insurer moves the date on year by year. In the book it stands behind all premiums that are waived.
TEST_P(Imports, WaivedPremiumsAreNoBouncedCheque)
{
    RaiseKeyCounters(*db);
    DataLine line{
        .policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 1, 10}, .modeMonths = 12, .paise = 100'000};
    // Two files make a policy that is paid up to January 2027 before the waiver begins.
    for (const int year : {2026, 2027}) {
        line.fup = {year, 1, 1};
        SaveImport(Read({line}));
    }
    // The child's policy is the one just imported. The father and his policy get fixed numbers
    // from 900 on, so that the rows below can refer to each other.
    const int childs = db->Int("select PolicyPropInternalNo from PolicyProposal"), father = 900, own = 901, claim = 902;
    Put(*db, "Member", {{"MemberInternalNo", father}, {"Name", "Father"}, {"PrintName", "Father"}});
    Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", own}, {"PolicyNo", "8"}, {"HolderInternalNo", father}});
    // The claim of type DT on the father's own policy is what tells the ledger that the proposer
    // of the child's policy has died, on 1 December 2026.
    PutClaim(*db, claim, own, "DT", QDate(2026, 12, 1));
    // Rider 2 waives the premiums. Its term of 10 years from 2020 ends in January 2030, and that
    // is the date expected as the next premium after the ledger has run.
    Put(*db, "PolicyProposalRider",
        {{"PolicyPropInternalNo", childs}, {"PolicyProposalRiderInternalNo", 1}, {"RiderInternalNo", 2}, {"HolderInternalNo", client}, {"Term", 10}});
    db->Run("update PolicyProposal set ProposerInternalNo = 900 where PolicyNo = '7'");
    ledger::spPostPremiumDue(*db, {childs});
    const QString before = State();
    EXPECT_TRUE(before.contains("2030-01-10|Y|1000")) << qPrintable(before);
    // The files say January 2027 and then January 2028, both before the 2030 of the book. That
    // looks like a returned cheque and must neither change the state nor lead to a question.
    for (const int year : {2027, 2028}) {
        line.fup = {year, 1, 1};
        SaveImport(Read({line}));
        EXPECT_EQ(State(), before);
    }
    EXPECT_EQ(answers.said, QStringList());
}

// Whatever was paid in between, the dues go on from the date of the file, on the days of the new mode.
TEST_P(Imports, AnotherModeBeginsOnItsOwnDays)
{
    RaiseKeyCounters(*db);
    // The first pair of months and due date is what the book has, the second what the next file
    // brings.
    struct Case {
        int months, newMonths;
        QDate fup, newFup;
        QString next;    // the first dues that are open
    };
    // The number rises before it is used, so the ten policies are 71 to 80 and stay in the book
    // side by side. The dues are therefore read by policy number.
    int number = 70;
    for (const bool hasDeposit : {false, true})
        for (const Case& c : {Case{1, 6, {2027, 2, 1}, {2027, 9, 1}, "2027-09-10 2028-03-10"},
                              {1, 12, {2027, 2, 1}, {2027, 9, 1}, "2027-09-10 2028-09-10"},
                              {3, 12, {2027, 6, 1}, {2028, 9, 1}, "2028-09-10 2029-09-10"},
                              {6, 1, {2027, 3, 1}, {2027, 5, 1}, "2027-05-10 2027-06-10"},
                              {12, 12, {2027, 9, 1}, {2028, 9, 1}, "2028-09-10 2029-09-10"}}) {
            SCOPED_TRACE(QString("%1 to %2 months, %3").arg(c.months).arg(c.newMonths).arg(hasDeposit).toStdString());
            DataLine line{.policyNo = QString::number(++number),
                          .holder = "RAMESH PATIL",
                          .birth = {1986, 6, 10},
                          .commencement = {2022, 9, 10},
                          .fup = c.fup,
                          .modeMonths = c.months,
                          .paise = 100'000};
            // With a deposit the policy first comes one premium earlier and is then paid up to the
            // same date. Both rounds reach the same due date, once with a payment behind it and
            // once without.
            if (hasDeposit) line.fup = c.fup.addMonths(-c.months);
            SaveImport(Read({line}));
            if (hasDeposit) {
                line.fup = c.fup;
                SaveImport(Read({line}));
            }
            line.fup = c.newFup;
            line.modeMonths = c.newMonths;
            // The premium grows with the length of the mode, plus one rupee: from 1 to 6 months
            // 1,00,000 paise become 6,00,100. The rupee makes the terms new also in the last case,
            // where the mode stays yearly.
            line.paise = 100'000 * c.newMonths / c.months + 100;
            SaveImport(Read({line}));
            const QStringList dues =
                RowsOf(Db(), "select DueDate from PremiumDue join PolicyProposal using (PolicyPropInternalNo) where PremiumAmount > "
                             "AdjustAmount and PolicyNo = '" +
                                 line.policyNo + "' order by DueDate limit 2");
            EXPECT_EQ(dues.join(' '), c.next);
            // The file that brought the conversion must agree with the book afterwards, or every
            // later import would convert again.
            EXPECT_EQ(Read({line}).changes.size(), 0u);
        }
}

// Insurers' files and books differ in the zeros in front of a number. It must not matter which
// side has them.
TEST_P(Imports, APolicyIsTheSameWithoutTheLeadingZerosOfItsNumber)
{
    RaiseKeyCounters(*db);
    // In the first pair the file has more zeros than the book, in the second fewer. Unchanged is 1
    // when the policy was found and nothing in it differs.
    for (const auto& [stored, read] : {std::pair("12345678", "012345678"), {"001234567", "1234567"}}) {
        SaveImport(Read({{.policyNo = stored, .holder = "RAMESH PATIL"}}));
        EXPECT_EQ(Read({{.policyNo = read, .holder = "RAMESH PATIL"}}).unchanged, 1) << read;
    }
}

// The user has changed the commencement, so the due months of the book no longer are those of the
// file. A payment must still move the policy on, to a due date that the book has.
TEST_P(Imports, PremiumsArePaidAlsoWhereAnotherCommencementWasTyped)
{
    RaiseKeyCounters(*db);
    DataLine line{.holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .plan = 814};
    // The columns are mode, commencement of the file, commencement as typed, due date of the later
    // file, and the date expected in the book. Yearly, March 2027 in the file becomes 20 May 2027.
    // With half-years three months apart the two calendars share no month, and September 2026
    // becomes 20 June, February 2026 becomes 20 May.
    const std::tuple<int, QDate, QDate, QDate, const char*> cases[] = {{12, {2025, 3, 20}, {2025, 5, 20}, {2027, 3, 1}, "2027-05-20"},
                                                                       {1, {2025, 3, 20}, {2025, 3, 1}, {2026, 6, 1}, "2026-06-01"},
                                                                       {6, {2025, 3, 20}, {2025, 6, 20}, {2026, 9, 1}, "2026-06-20"},
                                                                       {6, {2024, 8, 20}, {2024, 5, 20}, {2026, 2, 1}, "2026-05-20"}};
    for (const auto& [months, begun, typed, paidTo, next] : cases) {
        // Gives 95815, 95804, 95809 and 95814, a number of its own for each case.
        line.policyNo = QString::number(95800 + months + begun.month());
        line.commencement = begun;
        line.modeMonths = months;
        // The first of the month a year after the commencement, for example 2026-03-01 for 20
        // March 2025. The policy thus has a year paid before its date is changed.
        line.fup = begun.addYears(1).addDays(1 - begun.day());
        SaveImport(Read({line}));
        EntityModule policy(*db, Policy());
        policy.FormShowRecord(db->Int("select max(PolicyPropInternalNo) from PolicyProposal"));
        // The number is typed with a hyphen and a space, 95815 as "9-58 15". The next import has
        // to find the policy in spite of them.
        policy.Set().Current()["PolicyNo"] = "9-58 " + line.policyNo.mid(3);
        policy.Set("InsuranceTransaction").Current()["Date"] = typed;
        policy.FormSave();
        line.fup = paidTo;
        SaveImport(Read({line}));
        EXPECT_EQ(RowsOf(*db, "select LastUnPaidPremium from PolicyProposal order by PolicyPropInternalNo").last(), next);
    }
}

// A cheque comes back after the mode has changed, and the file goes back behind the day on which
// the new mode began. The new mode has to begin earlier then, at the premium that is open again.
TEST_P(Imports, AReturnedChequeTakesAnotherModeAlongToItsDay)
{
    RaiseKeyCounters(*db);
    DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 4, 5}};
    // The steps are quarterly to January 2026, quarterly to January 2027, yearly from April 2027,
    // and yearly again with April 2026 unpaid. The small change from 4,001 to 4,005 shows which
    // file the premium comes from.
    for (const auto& [months, rupees, fup] :
         {std::tuple(3, 1000, QDate(2026, 1, 1)), {3, 1000, QDate(2027, 1, 1)}, {12, 4001, QDate(2027, 4, 1)}, {12, 4005, QDate(2026, 4, 1)}}) {
        line.modeMonths = months;
        line.paise = rupees * 100;
        line.fup = fup;
        SaveImport(Read({line}));
    }
    // After April 2026 the next open due is April 2027. A quarterly one in July would show that
    // the old mode still applied to the year that came back.
    EXPECT_THAT(RowsOf(Db(), "select DueDate, PremiumAmount from PremiumDue where PremiumAmount > AdjustAmount order by DueDate limit 2"),
                ElementsAre("2026-04-05|4005", "2027-04-05|4005"));
}

// Also where he had changed his mode only for the years after it, and those premiums come back as well.
TEST_P(Imports, AfterAReturnedYearlyChequeTheClientPaysMoreOften)
{
    RaiseKeyCounters(*db);
    DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 4, 5}};
    struct File {
        int months, rupees;
        QDate fup;
    };
    // In the first list the yearly 4,000 is returned and April and May are paid by the month, 2 ×
    // 350 = 700. In the second, half-yearly terms from April 2027 have already paid two premiums,
    // 4,200, when October 2026 is named. Both deposits come back, one half-year of 2,100 is paid,
    // and a second conversion begins in April 2026.
    const std::pair<std::vector<File>, const char*> cases[] = {
        {{{12, 4000, {2026, 4, 1}}, {12, 4000, {2027, 4, 1}}, {1, 350, {2026, 6, 1}}, {1, 350, {2026, 7, 1}}},
         "2026-07-05|S|350 1|4000|2026-12-26 2|700| 1|350| 2026-04-05|S"},
        {{{12, 4000, {2026, 4, 1}}, {12, 4000, {2027, 4, 1}}, {6, 2100, {2028, 4, 1}}, {6, 2100, {2026, 10, 1}}},
         "2026-10-05|H|2100 1|4000|2026-12-26 2|4200|2026-12-26 1|2100| 2027-04-05|H 2026-04-05|H"}};
    for (const auto& [files, state] : cases) {
        for (const File& file : files) {
            line.modeMonths = file.months;
            line.paise = file.rupees * 100;
            line.fup = file.fup;
            SaveImport(Read({line}));
        }
        EXPECT_EQ(State(), state);
        // State() reads the policy without a condition, and both lists use the number 7, so the
        // policy has to go before the next list begins.
        ledger::spdPolicyProposal(*db, db->Int("select PolicyPropInternalNo from PolicyProposal"));
    }
}

// The conversion to 2,00,000 begins in 2026. The policy goes back before it, and is paid up to it again on other terms or on those of then.
TEST_P(Imports, AReturnedChequeLeavesNothingOfALaterConversion)
{
    RaiseKeyCounters(*db);
    DataLine line{.holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 4, 5}};
    // In the first round the premium after the return is a new one, in the second the same as
    // before the conversion. The second is the harder case, since terms that are old and current
    // at once must still displace the conversion.
    for (const int after : {4'100, 4'000}) {
        line.policyNo = QString::number(after);
        for (const auto& [year, rupees, sum] : {std::tuple(2025, 4'000, 1'00'000),
                                                {2026, 4'000, 1'00'000},
                                                {2026, 8'000, 2'00'000},
                                                {2025, after, 1'00'000},
                                                {2026, after, 1'00'000}}) {
            line.fup = {year, 4, 1};
            line.paise = rupees * 100;
            line.sumAssured = sum;
            SaveImport(Read({line}));
            // Checked after each file and not only at the end. The accident cover has to follow
            // the sum in both directions, up to 2,00,000 and back to 1,00,000.
            EXPECT_EQ(RowsOf(Db(), "select LastUnPaidPremium, Premium, SumAssured, AccidentAmount from PolicyProposal where PolicyNo = '" +
                                       line.policyNo + "'"),
                      QStringList(QString("%1-04-05|%2|%3|%3").arg(year).arg(rupees).arg(sum)));
        }
    }
}

TEST_P(Imports, AReturnedChequeBringsNoAccidentCoverBackThatAConversionHasEnded)
{
    RaiseKeyCounters(*db);
    DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 4, 5}};
    const auto import = [&](int year, int rupees) {
        line.fup = {year, 4, 1};
        line.paise = rupees * 100;
        SaveImport(Read({line}));
        return RowsOf(*db, "select LastUnPaidPremium, Premium, AccidentAmount from PolicyProposal").join(' ');
    };
    import(2025, 4'000);
    import(2026, 4'000);
    // The conversion is written directly, because it has to end the accident cover from 5 April
    // 2026 on, with a premium of 3,900. Its transaction has the same number.
    const int policy = db->Int("select PolicyPropInternalNo from PolicyProposal"), conversion = db->GetNextId("InsuranceTransaction");
    const QDate begins(2026, 4, 5);
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", conversion}, {"Date", begins}, {"Type", "CON"}});
    Put(*db, "Conversion",
        {{"ConversionInternalNo", conversion},
         {"PolicyPropInternalNo", policy},
         {"ApplicableFrom", begins},
         {"AccidentAmount", 0},
         {"Premium", 3'900}});
    ledger::spPostPremiumDue(*db, {policy});
    // The file has the premium of the conversion and brings no cover back.
    EXPECT_EQ(import(2026, 3'900), "2026-04-05|3900|0");
    import(2025, 3'900);
    // Between these two checks the policy went back to 2025, before the conversion, and is now
    // paid up to it again. The cover must still be 0, although it was there in the year that came
    // back.
    EXPECT_EQ(import(2026, 3'900), "2026-04-05|3900|0");
}

TEST_P(Imports, AReturnedChequeLeavesAConversionThatLiesAhead)
{
    RaiseKeyCounters(*db);
    DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 4, 10}, .modeMonths = 3};
    const auto import = [&](QDate fup) {
        line.fup = fup;
        SaveImport(Read({line}));
    };
    import({2026, 10, 1});
    import({2027, 1, 1});
    // The user has entered a yearly mode for April 2027 while the policy is paid up to January
    // 2027. The files after it keep the quarterly mode and premium.
    ConvertAhead({2027, 4, 10}, "Y", 20'000);
    import({2026, 10, 1});
    // The return opens October and January on the quarterly terms. The year that begins in April
    // is beyond them and stays.
    EXPECT_EQ(NextDues(), "2026-10-10|5123.5 2027-01-10|5123.5 2027-04-10|20000");
    // Imported twice, because the second file meets a book that is paid up to the very day on
    // which the conversion begins. Its quarterly terms must not count as news there.
    for (int i = 0; i < 2; ++i) import({2027, 4, 1});
    EXPECT_EQ(NextDues(), "2027-04-10|20000 2028-04-10|20000 2029-04-10|20000") << "files may not know of it until it begins";
    import({2027, 1, 1});
    EXPECT_TRUE(NextDues().startsWith("2027-01-10|5123.5")) << "its own premium was the next one";

    // Without deposits the payments before the first file are the only explanation for the paid
    // dues. The ledger has to post the policy again before the next import compares with it.
    db->Run("delete from PremiumDeposit");
    ledger::spPostPremiumDue(*db, {db->Int("select PolicyPropInternalNo from PolicyProposal")});
    import({2026, 7, 1});
    // The policy can go back to July 2026 without a cheque to return. The first three dues all lie
    // before April 2027 and so have the quarterly premium.
    EXPECT_EQ(NextDues(), "2026-07-10|5123.5 2026-10-10|5123.5 2027-01-10|5123.5") << "it was paid before the first file";
}

// The agent has entered that the policy is paid by the quarter from November on, and by the year from February. Files tell of each once it has begun.
TEST_P(Imports, ConversionsThatLieAheadAreNoNews)
{
    RaiseKeyCounters(*db);
    DataLine line = monthlyPolicy;
    // Moves the anniversary to 15 February, the day on which the yearly conversion begins below.
    line.commencement = {2020, 2, 15};
    line.fup = {2026, 10, 15};
    const ClockAt now{QDate(2026, 10, 5)};
    SaveImport(Read({line}));
    // Both conversions are entered before the first of them begins, so the later one has to
    // survive the files that tell of the earlier.
    ConvertAhead({2026, 11, 15}, "Q", 1'480);
    ConvertAhead({2027, 2, 15}, "Y", 5'800);
    const auto import = [&](QDate day, QDate fup, int months, int rupees) {
        const ClockAt then{day};
        line.fup = fup;
        line.modeMonths = months;
        line.paise = rupees * 100;
        const WorkBook book = Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = day});
        // The change is there because the due date has moved on. That the file's terms are those
        // which the book has for that date must keep them from being offered as new.
        EXPECT_FALSE(book.changes.at(0).HasNewTerms());
        SaveImport(book);
        EXPECT_EQ(Analyse({line.Text()}, Layout::BuiltIn(), {.savedOn = day}).unchanged, 1);
        return NextDues();
    };
    EXPECT_EQ(import({2026, 10, 20}, {2026, 11, 15}, 3, 1'480), "2026-11-15|1480 2027-02-15|5800 2028-02-15|5800");
    EXPECT_EQ(import({2027, 3, 5}, {2028, 2, 15}, 12, 5'800), "2028-02-15|5800 2029-02-15|5800 2030-02-15|5800");
    // October at 500, a quarter from November at 1,480 and the year from February at 5,800. Each
    // payment was made on the terms that applied when it fell due.
    EXPECT_EQ(db->Int("select sum(PremiumAmount) from PremiumDeposit"), 500 + 1'480 + 5'800);
}

TEST_P(Imports, AnotherMonthlyPremiumIsNoneOfAYearThatLiesAhead)
{
    RaiseKeyCounters(*db);
    DataLine line = monthlyPolicy;
    const ClockAt now{QDate(2026, 11, 5)};
    SaveImport(Read({line}));
    ConvertAhead({2027, 1, 15}, "Y", 5'800);
    // The new monthly premium is 550, while the book has yearly terms from January on. The file
    // must change the months and not the premium of the year.
    line.paise = 550'00;
    SaveImport(Read({line}));
    // The periods are those of 500 and 550, both by the month. The yearly period of the conversion
    // is no longer among them.
    EXPECT_EQ(RowsOf(*db, "select Mode, Premium from PolicyPeriod order by PeriodNo"), (QStringList{"S|500", "S|550"}));
}

// The agent has entered it, but the client goes on as before.
TEST_P(Imports, AConversionThatTheInsurerHasNotMadeChangesNothing)
{
    RaiseKeyCounters(*db);
    DataLine line = monthlyPolicy;
    const ClockAt now{QDate(2026, 11, 5)};
    SaveImport(Read({line}));
    ConvertAhead({2027, 1, 15}, "Y", 5'800);
    // The state that the agent's entry has made: two monthly premiums and then the year.
    EXPECT_EQ(NextDues(), "2026-11-15|500 2026-12-15|500 2027-01-15|5800");
    const ClockAt later{QDate(2027, 2, 5)};
    // In February the file is still paid by the month, after the day on which the year should have
    // begun. The conversion is dropped, and the monthly dues go on.
    line.fup = {2027, 2, 15};
    SaveImport(Read({line}));
    EXPECT_EQ(NextDues(), "2027-02-15|500 2027-03-15|500 2027-04-15|500");
}

// A client has applied for a smaller sum than 1,50,000 and less accident cover from January on. Files tell the sum, but only whether there is any
// accident cover.
TEST_P(Imports, AccidentCoverGoesWithTheSumThatTheInsurerKeeps)
{
    RaiseKeyCounters(*db);
    const ClockAt now{QDate(2026, 11, 5)};
    // The conversion begins on 15 January 2027. A file with the first date lies before it and
    // can't know of it, one with the second lies after it and shows what the insurer has done.
    const QDate older(2026, 11, 15), later(2027, 2, 15);
    // The first three numbers are what the client has applied for, the next three what the file
    // has. The last text is the sum and the cover that the latest period must have.
    const struct {
        const char* name;
        int sum, cover, premium;    // applied for
        QDate fup;
        int sumOfFile, premiumOfFile;
        const char* kept;
    } cases[] = {
        {"refused", 50'000, 50'000, 300, later, 1'50'000, 500, "150000|150000"},
        {"refused, without a lower premium", 50'000, 50'000, 500, later, 1'50'000, 500, "150000|150000"},
        {"refused, and the premium is another", 50'000, 50'000, 300, later, 1'50'000, 550, "150000|150000"},
        {"refused before it begins", 50'000, 50'000, 300, older, 1'50'000, 550, "150000|150000"},
        {"made", 50'000, 20'000, 300, later, 50'000, 300, "50000|20000"},
        {"not known yet", 50'000, 20'000, 300, older, 1'50'000, 500, "50000|20000"},
        {"of the cover alone, and the premium is another", 1'50'000, 20'000, 480, older, 1'50'000, 490, "150000|20000"},
    };
    // When the file after January still has 1,50,000, the application was refused and the cover
    // goes back to 1,50,000 with it. When it has 50,000, the smaller cover of 20,000 stays, since
    // a file can't contradict it. Before January the old sum with the old premium proves nothing,
    // and what was applied for stays.
    for (const auto& c : cases) {
        DataLine line = monthlyPolicy;
        line.sumAssured = 1'50'000;
        SaveImport(Read({line}));
        ConvertAhead({2027, 1, 15}, "S", c.premium, {{"SumAssured", c.sum}, {"AccidentAmount", c.cover}});
        line.fup = c.fup;
        line.sumAssured = c.sumOfFile;
        line.paise = c.premiumOfFile * 100;
        // Ten days before the due date in the file, that is 5 November or 5 February, so that the
        // clock fits the file in each case.
        const ClockAt then{c.fup.addDays(-10)};
        SaveImport(Read({line}));
        EXPECT_EQ(RowsOf(*db, "select SumAssured, AccidentAmount from PolicyPeriod order by PeriodNo desc limit 1"), QStringList(c.kept)) << c.name;
        // The latest period is read without a policy number, so the policy of this case has to go
        // before the next one.
        ledger::spdPolicyProposal(*db, db->Int("select PolicyPropInternalNo from PolicyProposal"));
    }
}

TEST_P(Imports, UnderstandTheDatesOfOtherPrograms)
{
    // Begun on 31 August and paid by the half-year, so the due days are the end of February and 31
    // August. The text of this one line is the base for all variants.
    const QString line = DataLine{.policyNo = "1", .holder = "ANIL RAO", .commencement = {2016, 8, 31}, .fup = {2027, 2, 1}, .modeMonths = 6}.Text();
    Layout wholeDates = Layout::BuiltIn();
    // The built-in layout has six characters for month and year. Eight make room for the day as
    // well.
    std::ranges::find(wholeDates.columns, "FUP", &LayoutColumn::FieldName)->Size = 8;
    const auto firstUnpaid = [&](const Layout& layout, const QString& typed) {
        // Six characters at 207 are replaced by what the case gives. Eight characters push the
        // rest of the line back by two, which is what the wider column of the other layout
        // expects.
        const WorkBook book = Analyse({QString(line).replace(207, 6, typed)}, layout);
        // A line that was refused gives no policy, and the empty date stands for that.
        return book.policies.empty() ? QDate() : book.policies[0].record.FUP;
    };
    // The day is now in the file and has to fit the policy. The 28th is right for February, for
    // August it is accepted as the day cut in February, and the 27th is neither.
    EXPECT_EQ(firstUnpaid(wholeDates, "28022027"), QDate(2027, 2, 28));
    EXPECT_EQ(firstUnpaid(wholeDates, "28082027"), QDate(2027, 8, 28)) << "the day that February cut stays cut in some of them";
    EXPECT_EQ(firstUnpaid(wholeDates, "27082027"), QDate());
    EXPECT_EQ(firstUnpaid(Layout::BuiltIn(), "080000"), QDate(2026, 8, 31)) << "without its year it is of this one";
    EXPECT_EQ(firstUnpaid(Layout::BuiltIn(), "080   "), QDate()) << "but not when the year was cut";

    for (const int term : {20, 0}) {
        // Plan 2 runs for the whole life, once with a term of 20 and once without one, and no due
        // date says that all is paid. The date is then the commencement plus the years of payment,
        // so that the policy has no open due.
        const std::vector<DataLine> lines{{.policyNo = "1", .holder = "ANIL RAO", .fup = {}, .plan = 2, .term = term}};
        const WorkBook book = Analyse(ReadOtherProgram(OtherProgram::Magic, MdbFile(WriteOtherProgram(OtherProgram::Magic, lines))));
        ASSERT_EQ(book.policies.size(), 1U);
        const TPolicyRecord& record = book.policies[0].record;
        EXPECT_GE(record.payingTerm, 20) << "a whole life";
        EXPECT_EQ(record.FUP, record.DOC.addYears(record.payingTerm)) << "all is paid";
    }
    // A birth after the commencement can't be right. The person is still taken, without a birth
    // date.
    const std::vector<DataLine> bornLater{{.policyNo = "1", .holder = "ANIL RAO", .birth = {2049, 5, 17}}};
    const WorkBook book = Analyse(ReadOtherProgram(OtherProgram::Bix, MdbFile(WriteOtherProgram(OtherProgram::Bix, bornLater))));
    EXPECT_FALSE(book.members.at(0).BirthDate.isValid());
}

TEST_P(Imports, TellWhoCollectsThePremiumAndWhatItCovers)
{
    RaiseKeyCounters(*db);
    DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .fup = {2027, 1, 1}, .modeMonths = 1, .paise = 50'000};
    // Takes text and not a DataLine, so that a case can put characters into the line that DataLine
    // itself wouldn't write.
    const auto import = [&](const QString& text) {
        SaveImport(Analyse({text}, Layout::BuiltIn()));
        return RowsOf(*db, "select PolicyNo, Mode, ECS, Premium, AccidentAmount, PremiumPayiTerm from PolicyProposal").join(' ');
    };
    // The last character of the line says whether there is accident cover, and it is replaced by
    // N. One month gives mode S with ECS set.
    EXPECT_EQ(import(line.Text().chopped(1) + 'N'), "7|S|1|500|0|20") << "the employer pays, and there is no accident cover";
    // Files write the mode of salary savings and that of a single premium alike.
    line.paise = 51'000;
    // The mode at 184 is written as 00, which elsewhere means a single premium. Since a next
    // premium is due, S has to stay, and only the new amount of 510 is taken. The cover stays at
    // 0.
    EXPECT_EQ(import(line.Text().replace(184, 2, "00")), "7|S|1|510|0|20");
    // The words are put into the Mode column as they are. An empty due date goes with isPaid,
    // because a single premium leaves none open.
    struct {
        const char *text, *mode;
        bool isPaid = false;
        int plan = 14;
    } const modes[] = {{"S", "S"}, {"0", "S"}, {"S", "S", true}, {"Single", "P", true}, {"Monthly", "M"}, {"Monthly", "E", false, 814}};
    for (const auto& [text, mode, isPaid, plan] : modes) {
        const std::vector<DataLine> lines{{.policyNo = "9", .holder = "ANIL RAO", .plan = plan, .modeMonths = 1}};
        OtherBook other = ReadOtherProgram(OtherProgram::Magic, MdbFile(WriteOtherProgram(OtherProgram::Magic, lines)));
        // The row is changed after reading, so the case doesn't depend on which words the writer
        // of the .mdb file can produce. The plan matters too: Monthly gives M for plan 14 and E
        // for plan 814.
        other.policies.rows[0][other.policies.fields.indexOf("Mode")] = text;
        if (isPaid) other.policies.rows[0][other.policies.fields.indexOf("FUP")] = "";
        EXPECT_EQ(Analyse(other).policies.at(0).record.mode, QString(mode)) << "as another program has it: " << text << ' ' << plan;
    }
    // A second premium that is known already is no new one.
    db->Run("update PolicyProposal set Premium2 = 520, Premium2DOC = '2030-03-15'");
    // The 520 of the file is the second premium that the policy has from 2030 on. It must not
    // replace the 510 that is due now.
    line.paise = 52'000;
    EXPECT_EQ(import(line.Text()), "7|S|1|510|0|20");
    line.modeMonths = 12;
    line.paise = 6'00'000;
    line.fup = {2027, 3, 1};
    EXPECT_EQ(import(line.Text()), "7|Y|0|6000|0|20") << "the client pays himself again";
    // Every due is 6,000, those from 2030 on included, so the second premium of the former terms
    // is gone.
    EXPECT_EQ(RowsOf(*db, "select distinct PremiumAmount from PremiumDue"), QStringList("6000"));

    // The file marks both policies alike. Plan 823 gets no accident cover, plan 814 gets the full
    // sum.
    for (const auto& [plan, cover] : {std::pair{823, 0}, {814, 1'00'000}}) {
        line.policyNo = "8" + QString::number(plan);
        line.plan = plan;
        import(line.Text());
        EXPECT_EQ(db->Int("select AccidentAmount from PolicyProposal where PolicyNo = :no", {{"no", QString(line.policyNo)}}), cover)
            << "a term plan covers none";
    }
    // A health plan also needs a row for each insured person. The holder is entered as the
    // principal one, P, with the sum of the policy.
    line.policyNo = "8904";
    line.plan = 904;
    import(line.Text());
    EXPECT_EQ(RowsOf(*db, "select Name, h.Relationship, h.SumAssured from PolicyProposalHolder h join Member on MemberInternalNo = HolderInternalNo"),
              QStringList("Ramesh Patil|P|100000"))
        << "a health plan insures people one by one";
}

TEST_P(Imports, ThePremiumTellsWhichBenefitWasChosen)
{
    RaiseKeyCounters(*db);
    // Options 2 to 4 cost ₹ 6,037, 6,208 and 6,375 at the age of 5. The rest of a premium may pay for a rider, and 0 stands for the
    // usual one.
    const std::pair<int, const char*> cases[] = {{6'037, "2"}, {6'208, "3"}, {6'375, "4"}, {6'200, "2"},
                                                 {6'300, "3"}, {7'000, "4"}, {5'900, "1"}, {0, "4"}};
    std::vector<DataLine> lines;
    for (const auto& [premium, option] : cases)
        lines.push_back({.policyNo = QString::number(lines.size() + 1),
                         .holder = "RAMESH PATIL",
                         .birth = {2015, 6, 10},
                         .commencement = {2020, 6, 10},
                         .fup = {2027, 6, 10},
                         .plan = 834,
                         .paise = 100 * premium});
    // Plan 814 has no such choice. Its option has to stay empty, which the condition in the query
    // below would reveal as a ninth value.
    lines.push_back({.policyNo = "9", .holder = "SUNIL PATIL", .plan = 814});
    SaveImport(Read(lines));
    QStringList expected;
    for (const auto& [premium, option] : cases) expected << option;
    EXPECT_EQ(RowsOf(*db, "select SurvivalBenefitOption from PolicyProposal where SurvivalBenefitOption is not null order by PolicyNo"), expected);
}

// Once a file has told of a payment, it makes a conversion.
TEST_P(Imports, APolicyThatAFilePutsRightIsAsIfTheFileHadBroughtIt)
{
    RaiseKeyCounters(*db);
    // The adult and the child are the right or the wrong side of the cases, depending on the
    // column. Both have policies from 2020 that are paid up to June 2026.
    const DataLine adult{.holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 6, 10}, .fup = {2026, 6, 10}, .plan = 814},
        child{.holder = "ANIL PATIL", .birth = {2015, 6, 10}, .commencement = {2020, 6, 10}, .fup = {2026, 6, 10}, .plan = 834, .paise = 6'20'800};
    // Takes the line by value and changes the copy, so adult and child stay as they are for the
    // other cases.
    const auto with = [](DataLine line, int plan, int sum, int paise) {
        std::tie(line.plan, line.sumAssured, line.paise) = std::tuple(plan, sum, paise);
        return line;
    };
    const auto benefits = [&](const QString& no) {
        // The columns are plan, sum, accident cover, option with 0 for none, and the number of
        // insured people who have the policy's own sum. The last one is 1 only where a health plan
        // has its principal.
        return RowsOf(*db, "select PlanInternalNo, SumAssured, AccidentAmount, coalesce(SurvivalBenefitOption, 0), (select count(*) from "
                           "PolicyProposalHolder h where h.PolicyPropInternalNo = p.PolicyPropInternalNo and h.HolderInternalNo = p.HolderInternalNo "
                           "and h.SumAssured = p.SumAssured) from PolicyProposal p where PolicyNo = '" +
                               no + "'")
            .join(' ');
    };
    // The expected values are the same whether the correction changes the policy itself or makes a
    // conversion, which is why a case has one text for both.
    const struct {
        DataLine before, right;
        QString expected;
        const char* entered = "";    // by the user since, and so kept
    } cases[] = {
        {adult, with(adult, 814, 10'00'000, 50'000'00), "814|1000000|1000000|0|0"},
        {adult, with(adult, 814, 10'00'000, 50'000'00), "814|1000000|50000|0|0", "AccidentAmount = 50000"},
        {adult, with(adult, 822, 1'00'000, 900'00), "822|100000|0|0|0"},
        {adult, with(adult, 822, 1'00'000, 900'00), "822|100000|0|0|0", "AccidentAmount = 50000"},
        {with(adult, 822, 1'00'000, 900'00), adult, "814|100000|100000|0|0"},
        {adult, with(adult, 904, 2'000, 4'000'00), "904|2000|0|0|1"},
        {with(child, 832, 1'00'000, 5'000'00), child, "834|100000|0|3|0"},
        {with(child, 834, 1'00'000, 6'037'00), child, "834|100000|0|3|0"},
        {with(child, 834, 1'00'000, 6'037'00), child, "834|100000|0|1|0", "SurvivalBenefitOption = 1"},
        {child, with(child, 834, 1'00'000, 7'000'00), "834|100000|0|3|0"},    // The premium fits no option.
    };
    // Three files for the same policies: one with the wrong terms, one that pays half of them a
    // year further, and one with the right terms. Each case has two neighbouring numbers, the odd
    // one unpaid and the even one paid.
    std::vector<DataLine> typed, paid, corrected;
    for (const auto& [before, right, expected, entered] : cases)
        for (const bool wasPaid : {false, true}) {
            typed.push_back(before);
            corrected.push_back(right);
            typed.back().policyNo = corrected.back().policyNo = QString::number(typed.size());
            paid.push_back(typed.back());
            if (wasPaid) paid.back().fup = corrected.back().fup = before.fup.addYears(1);
        }
    SaveImport(Read(typed));
    // What the user has entered since is set after the first import and before the others, for
    // both policies of the case. The two increments in the braces are carried out from left to
    // right.
    for (int no = 0; const auto& test : cases)
        for (const int policy : {++no, ++no})
            if (*test.entered) db->Run(QString("update PolicyProposal set %1 where PolicyNo = '%2'").arg(test.entered).arg(policy));
    SaveImport(Read(paid));
    // For the paid policies the due date of this file equals that of the one before. Only the
    // terms differ, and no further payment mixes with the correction.
    SaveImport(Read(corrected));
    for (int no = 0; const auto& test : cases)
        for (const char* history : {"", "paid, "}) EXPECT_EQ(benefits(QString::number(++no)), test.expected) << history << test.entered;
    // Only the paid policy of each case has a conversion. The unpaid one was put right in place,
    // as if the first file had been right.
    EXPECT_EQ(db->Int("select count(distinct PolicyPropInternalNo) from Conversion"), std::ssize(cases));
}

// Plan 187 costs a quarter after its first year, and its sum assured is five times what the first one has cost.
TEST_P(Imports, TheSumTellsWhichOfTwoPremiumsAFileHas)
{
    RaiseKeyCounters(*db);
    // The sum of 2,00,000 is five times the 40,000 of the first year. The second line has the same
    // sum with 10,000, a quarter of that, and so names the later premium.
    DataLine first{
        .policyNo = "1", .holder = "RAMESH PATIL", .commencement = {2024, 3, 15}, .plan = 187, .term = 5, .sumAssured = 200'000, .paise = 40'000'00};
    DataLine later = first;
    std::tie(later.policyNo, later.paise) = std::pair("2", 10'000'00);
    const auto lines = TextOf({first, later});
    SaveImport(Analyse(lines, Layout::BuiltIn()));
    // Whichever of the two premiums stood in the file, both are stored, with the change on the
    // first anniversary.
    EXPECT_EQ(RowsOf(*db, "select PolicyNo, Premium, Premium2, Premium2DOC from PolicyProposal order by 1").join(' '),
              "1|40000|10000|2025-03-15 2|40000|10000|2025-03-15");
    EXPECT_EQ(Dues("1"), Dues("2"));
    EXPECT_EQ(Analyse(lines, Layout::BuiltIn()).changes.size(), 0U);

    // Older books have the later premium alone.
    db->Run("update PolicyProposal set Premium = 10000, Premium2 = null, Premium2DOC = null where PolicyNo = '2'");
    // Half-yearly premiums are half as high: 5,000 for the later years and, reckoned from the sum,
    // 20,000 for the first.
    std::tie(later.modeMonths, later.paise) = std::pair(6, 5'000'00);
    SaveImport(Read({later}));
    EXPECT_EQ(RowsOf(*db, "select Mode, Premium, Premium2, Premium2DOC from PolicyProposal where PolicyNo = '2'").join(' '),
              "H|20000|5000|2025-03-15");
    EXPECT_EQ(Read({later}).changes.size(), 0U);

    // Term 5 from March 2024 ends in March 2029, so this line says that all is paid. The policy
    // was unpaid since March 2026, and three years by the half-year are 6 premiums of 5,000,
    // 30,000 together. The premium of 0 must not be taken for the amount.
    std::tie(later.fup, later.paise) = std::pair(QDate(2029, 3, 15), 0);    // Files name no premium once all is paid.
    SaveImport(Read({later}));
    EXPECT_EQ(RowsOf(*db, "select NoOfInstallment, PremiumAmount from PremiumDeposit"), QStringList("6|30000"));
}

// The policy costs 10,000 at first and 8,000 later, and by the file 7,500.
TEST_P(Imports, TheFilesPremiumIsTheOneThatFallsDue)
{
    RaiseKeyCounters(*db);
    DataLine line{.holder = "RAMESH PATIL", .birth = {1986, 6, 10}, .commencement = {2020, 4, 5}, .fup = {2026, 4, 5}};
    // The next premium falls due in April 2026. With a second premium since 2022 it is that one
    // which the file's 7,500 replaces; with one from 2028 it is the first. In the last case the
    // file also changes the plan, and the second premium goes.
    for (const auto& [plan, later, expected] : {std::tuple(814, 2022, "10000|7500|7500"), {814, 2028, "7500|8000|7500"}, {14, 2022, "7500|0|7500"}}) {
        // The number grows by a 7 in each round, which gives a new policy while the line goes on
        // being used. Each begins with plan 814 and 10,000.
        std::tie(line.policyNo, line.plan, line.paise) = std::tuple(line.policyNo + '7', 814, 10'000'00);
        SaveImport(Read({line}));
        const int policy = db->Int("select max(PolicyPropInternalNo) from PolicyProposal");
        db->Run("update PolicyProposal set Premium2 = 8000, Premium2DOC = :later where PolicyPropInternalNo = :policy",
                {{"later", QDate(later, 4, 5)}, {"policy", policy}});
        // The second premium was written straight into the policy. The dues must follow before the
        // import compares the file with the premium that is due.
        ledger::spPostPremiumDue(*db, {policy});
        std::tie(line.plan, line.paise) = std::tuple(plan, 7'500'00);
        SaveImport(Read({line}));
        EXPECT_EQ(RowsOf(Db(), "select Premium, Premium2, PremiumAmount from PolicyProposal join PremiumDue using (PolicyPropInternalNo) "
                               "where DueDate = LastUnPaidPremium and PolicyNo = '" +
                                   line.policyNo + "'"),
                  QStringList(expected));
    }
}

TEST_P(Imports, PoliciesThatHaveEndedAreClosed)
{
    // The statuses double as policy numbers. Of the four, only 71 and 81 close a policy; 21 and 72
    // leave no Maturity row.
    RaiseKeyCounters(*db);
    std::vector<DataLine> lines;
    for (const int status : {21, 71, 72, 81})
        lines.push_back({.policyNo = QString::number(status), .holder = "RAMESH PATIL", .fup = {2020, 3, 15}, .status = status});
    const auto ended = [&] {
        SaveImport(Analyse(TextOf(lines), Layout::BuiltIn()));
        // MaturityInternalNo is also the number of the InsuranceTransaction, which has the day.
        // The two outer columns of a closing are its type and that day.
        return RowsOf(*db, "select PolicyNo, PolicyStatus, MaturityType, h.Date from PolicyProposal p join Maturity c on c.PolicyPropInternalNo = "
                           "p.PolicyPropInternalNo join InsuranceTransaction h on TransactionInternalNo = MaturityInternalNo order by 1")
            .join(' ');
    };
    // Status 71 gives a death claim, DT, and 81 a surrender, SU. The day is that of the first
    // unpaid premium, as the file has none.
    EXPECT_EQ(ended(), "71|C|DT|2020-03-15 81|S|SU|2020-03-15");
    lines[0].status = 81;
    EXPECT_EQ(ended(), "21|S|SU|2020-03-15 71|C|DT|2020-03-15 81|S|SU|2020-03-15") << "by a later file";
    EXPECT_EQ(answers.said, QStringList());
    // Plan 89 covers a couple, and here the name has both. The second policy names one person
    // only, so it is clear whose death it is, and it is closed without a question.
    lines = {{.policyNo = "89", .holder = "RAMESH & SUNITA PATIL", .fup = {2020, 3, 15}, .plan = 89, .term = 15, .status = 71}};
    lines.push_back(lines[0]);    // Nobody but him is known.
    lines[1].policyNo = "90";
    lines[1].holder = "RAMESH PATIL";
    for (int i = 0; i < 2; ++i) ended();
    // The same lines were imported twice, yet the message has come once and names policy 89 alone.
    EXPECT_EQ(answers.said, QStringList("The file doesn't tell who of a couple has died. Please open the claims of these policies and choose: 89"));
    // The dead man's policy is unpaid since 2016, but his other one is paid up to March 2026. He
    // was alive until then, so the later date is the day of his death.
    lines = {{.policyNo = "91", .holder = "ANIL RAO", .fup = {2016, 3, 15}, .status = 71}, {.policyNo = "92", .holder = "ANIL RAO"}};
    EXPECT_TRUE(ended().endsWith("91|C|DT|2026-03-15")) << "he has paid the other one for ten years more";
}

// The file of November has each of these policies in force, though it changes only somebody else's. That of December tells of the deaths.
TEST_P(Imports, AClientWhoPaysNoPremiumAnyMoreHasLivedUntilTheLastFileThatHadHisPolicyInForce)
{
    RaiseKeyCounters(*db);
    const struct {
        const char* holder;
        QDate commencement, unpaid;    // of another policy that he has
        const char* died;
    } cases[] = {{"ANIL RAO", {}, {}, "2026-11-30"},
                 {"VIJAY KALE", {2010, 3, 15}, {2013, 3, 15}, "2026-11-30"},    // It has lapsed long ago.
                 {"MOHAN DESAI", {2006, 3, 15}, {2026, 3, 15}, "2026-11-30"},
                 {"SURESH JOSHI", {2015, 3, 15}, {2026, 3, 15}, "2026-03-15"},
                 {"PRAKASH SHINDE", {2015, 3, 15}, {2027, 3, 15}, "2026-12-26"}};
    std::vector<DataLine> lines{monthlyPolicy};
    QStringList died;
    // The first man has no other policy and counts as living until the last file, 30 November. So
    // do the second, whose other policy stopped in 2013, and the third, whose 20 premiums were all
    // paid. The fourth stopped paying in March 2026, which is the better evidence. The fifth is
    // paid beyond the day of the file, so it is that day.
    for (const auto& c : cases) {
        const QString number = QString::number(10 + died.size());
        // Single premiums, marked by 0 months. Such a policy has no unpaid premium from which the
        // day of a death could follow. The deaths are reported for these lines only.
        lines.push_back({.policyNo = number, .holder = c.holder, .commencement = {2018, 3, 15}, .fup = {2018, 3, 15}, .modeMonths = 0});
        if (c.unpaid.isValid()) lines.push_back({.policyNo = "9" + number, .holder = c.holder, .commencement = c.commencement, .fup = c.unpaid});
        died << number + '|' + c.died;
    }
    const auto import = [&](QDate day) { SaveImport(Analyse(TextOf(lines), Layout::BuiltIn(), {.savedOn = day})); };
    import({2026, 10, 31});
    // Somebody else's payment is the one difference to the file of October. The policies in
    // question are unchanged in it, and the day of the file must still be remembered for them.
    lines[0].fup = {2026, 12, 15};
    import({2026, 11, 30});
    for (DataLine& line : lines)
        if (!line.modeMonths) line.status = 71;
    import({2026, 12, 26});
    EXPECT_EQ(RowsOf(*db, "select PolicyNo, Date from Maturity join InsuranceTransaction on TransactionInternalNo = MaturityInternalNo join "
                          "PolicyProposal using (PolicyPropInternalNo) order by PolicyNo"),
              died);
}

// Its premiums stand in the file of the office that has it now.
TEST_P(Imports, TheOldLineOfATransferredPolicyTakesNothingBack)
{
    RaiseKeyCounters(*db);
    DataLine before{.policyNo = "7", .holder = "RAMESH PATIL", .commencement = {2015, 1, 30}, .fup = {2026, 1, 1}, .modeMonths = 1}, now = before;
    // The second line is the state after the transfer: a premium of 450 and two more months paid.
    std::tie(now.paise, now.fup) = std::tuple(45'000, QDate(2026, 3, 1));
    for (const DataLine& line : {before, now}) SaveImport(Read({line}));
    // The old line still has the former premium. It is tried with the former due date and with
    // that of the book, and in neither case may the premium or the date go back.
    for (const auto& [status, fup] : {std::pair(85, before.fup), {87, now.fup}}) {
        before.status = status;
        before.fup = fup;
        EXPECT_EQ(Read({before}).unchanged, 1) << status;
    }
}

// The insurer's file had the son's policy under his father's name.
TEST_P(Imports, ASonOfAnotherProgramIsNotTakenForHisFather)
{
    RaiseKeyCounters(*db);
    std::vector<DataLine> lines{{.policyNo = "1", .holder = "MOHAMMED ALI KHAN"}, {.policyNo = "2", .holder = "MOHAMMED ALI KHAN"}};
    SaveImport(Read(lines));
    // The other program has policy 2 under the son's name and with his birth date, while the book
    // still has it under the father's. Policy 3 is new and has the same name as the second.
    lines[1].holder = "MOHAMMED SALIM KHAN";
    lines[1].birth = {2010, 6, 5};
    lines.push_back(lines[1]);
    lines[2].policyNo = "3";
    SaveImport(Analyse(ReadOtherProgram(OtherProgram::Magic, MdbFile(WriteOtherProgram(OtherProgram::Magic, lines)))));
    // If the stored policy 2 made the son and his father one person, the new policy would end at
    // the father.
    EXPECT_EQ(db->Value("select Name from PolicyProposal join Member on MemberInternalNo = HolderInternalNo where PolicyNo = '3'"),
              "Mohammed Salim Khan");
}

TEST_P(Imports, AnAddressKeepsAllItsWords)
{
    RaiseKeyCounters(*db);
    // The first part is too long for one line of the stored address and the place is written
    // together with the code.
    const std::vector<DataLine> lines{{.policyNo = "1",
                                       .holder = "ANIL RAO",
                                       .add1 = "FLAT NO 12 B WING GANESH HEIGHTS HOUSING SOCIETY",
                                       .add2 = "NEAR TEMPLE",
                                       .add3 = "KOTHRUD",
                                       .pin = "PUNE - 411 038"}};
    SaveImport(Analyse(ReadOtherProgram(OtherProgram::Bix, MdbFile(WriteOtherProgram(OtherProgram::Bix, lines)))));
    // The first line ends between two words, and what is left goes on in the second together with
    // the other parts. The code is taken out of "PUNE - 411 038" without its space, and Pune
    // remains.
    EXPECT_EQ(RowsOf(*db, "select Add1, Add2, Add3, Zip, Cellular from Family join Address using (AddressInternalNo) where Name = 'Anil Rao'"),
              QStringList("Flat No 12 B Wing Ganesh Heights|Housing Society Near Temple Kothrud|Pune|411038|9822012345"));
}

// Files write 00 for the whole life, as the term or as both terms.
TEST_P(Imports, AWholeLifePolicyWithoutATermRunsToTheAgeOf100)
{
    // Born on 10 March 1985 and insured on 15 March 2015, so 30 years old at the start.
    const QString line = DataLine{.policyNo = "8", .holder = "RAMESH PATIL", .birth = {1985, 3, 10}, .plan = 2}.Text();
    for (const auto& [terms, payingTerm] : {std::pair{"0020", 20}, {"0000", 70}}) {
        // The four characters at 172 are the term and the years of payment, two each. A term of 00
        // runs to the age of 100 and gives 100 - 30 = 70; years of 00 become 70 as well, while 20
        // stays.
        const WorkBook book = Analyse({QString(line).replace(172, 4, terms)}, Layout::BuiltIn());
        ASSERT_EQ(book.policies.size(), 1U) << terms;
        EXPECT_EQ(book.policies[0].record.term, 70);
        EXPECT_EQ(book.policies[0].record.payingTerm, payingTerm);
    }
}

TEST_P(Imports, SavesOnlyWhatIsTickedAndMakesProspectsClients)
{
    // She is stored as a prospect, with a birth date nowhere, an address, two telephone numbers
    // and a wedding day. The number 20 helps to recognise her row after the import.
    Put(*db, "Member", {{"MemberInternalNo", 20}, {"Name", "Usha Rao"}});
    Put(*db, "Address", {{"AddressInternalNo", 20}, {"Add1", "5 Lake View"}, {"Phone1", "020-1"}});
    Put(*db, "ProspectiveClient",
        {{"ProspectiveClientInternalNo", 20}, {"AddressInternalNo", 20}, {"Cellular", "5822000001"}, {"WeddingAnniversary", QDate(2003, 5, 1)}});
    RaiseKeyCounters(*db);
    std::vector<DataLine> lines = madeUpBook;
    lines.push_back({.policyNo = "5", .holder = "NOT MINE", .add1 = "99 ELSEWHERE", .agency = "NEW"});
    WorkBook book = Read(lines);
    // The agency of the last line is the one that the book doesn't have. Unticking it must drop
    // its policy together with the holder and his family.
    book.agencies.back().Selected = false;
    book.DropUnselectedAgencies();
    // The order counts: the first member and the second family are unticked, and then the third
    // policy is ticked again. Its holder and family have to come back with it, as a policy can't
    // be saved without them. The three policies of the unticked member stay out.
    book.SetChecked(WorkBook::Member, 0, false);
    book.SetChecked(WorkBook::Family, 1, false);
    book.SetChecked(WorkBook::Policy, 2, true);
    SaveImport(book);
    EXPECT_TRUE(Read({lines.back()}).HasNewAgencies()) << "The next file asks again.";
    EXPECT_THAT(RowsOf(Db(), "select PolicyNo from PolicyProposal order by 1"), ElementsAre("2", "3"));
    // Her member number is still 20, so the prospect herself has become the client. The family
    // keeps its name though Anil Rao isn't saved.
    EXPECT_THAT(RowsOf(Db(), "select m.Name, f.Name from Member m join Client using (MemberInternalNo) join Family f using (FamilyInternalNo) "
                             "where MemberInternalNo >= 20 order by MemberInternalNo"),
                ElementsAre("Usha Rao|Anil Rao", "सुनील कुर्\u200Dहाडे|सुनील कुर्\u200Dहाडे"));
    // The row of the prospect is gone now that she is a client, and nothing is left of the agency
    // that wasn't wanted.
    EXPECT_EQ(db->Int("select count(*) from ProspectiveClient") + db->Int("select count(*) from Family where Name = 'Not Mine'"), 0);
    // The file adds the birth date. What only the prospect's row knew has moved: the wedding day
    // to the client, the mobile number to the office address and the other number to the permanent
    // one.
    EXPECT_THAT(RowsOf(Db(), "select BirthDate, Married, WeddingAnniversary, o.Cellular, p.Add1, p.Phone1 from Client join Member using "
                             "(MemberInternalNo) join Address o on o.AddressInternalNo = OfficeAddressInternalNo join Address p on "
                             "p.AddressInternalNo = PermanentAddressInternalNo where MemberInternalNo = 20"),
                ElementsAre("1980-05-17|1|2003-05-01|5822000001|5 Lake View|020-1"));
}

// Other programs also bring people without a policy.
TEST_P(Imports, WithoutAnAgencyAFamilyStaysWholeOrGoesWhole)
{
    RaiseKeyCounters(*db);
    const auto save = [&](WorkBook book) {
        // The user wants the agencies that the book has and 0123A, and no others.
        for (WorkAgency& agency : book.agencies) agency.Selected = agency.stored || agency.AgencyCode == "0123A";
        book.DropUnselectedAgencies();
        SaveImport(book);
        return RowsOf(*db, "select f.Name, m.Name from Member m join Family f using (FamilyInternalNo) where f.Name <> 'Patil' order by 1, "
                           "MemberInternalNo");
    };
    const QString none = "NONE", other = "OTHER";
    // The Joshis share an address, and one of them has a policy of the wanted agency. The Mores
    // have only one of an unwanted agency between them. Kiran Shah has no policy at all.
    const std::vector<DataLine> people{{.holder = "DEEPAK JOSHI", .agency = other},
                                       {.holder = "LATA JOSHI"},
                                       {.holder = "RAVI JOSHI", .agency = none},
                                       {.holder = "VIJAY MORE", .add1 = "7 LAKE VIEW", .agency = other},
                                       {.holder = "MEENA MORE", .add1 = "7 LAKE VIEW", .agency = none},
                                       {.holder = "KIRAN SHAH", .add1 = "9 HILL ROAD", .agency = none},
                                       {.holder = "OM JOSHI", .agency = none}};
    const auto read = [&](size_t count) {
        std::vector<DataLine> lines(people.begin(), people.begin() + std::ptrdiff_t(count));
        // Whoever has no agency here gets the word NONE as his policy number, and the rows with it
        // are removed below. The person stays in the other program's tables, but without a policy.
        for (size_t i = 0; i < count; ++i) lines[i].policyNo = lines[i].agency == none ? none : QString::number(i + 1);
        OtherBook book = ReadOtherProgram(OtherProgram::Magic, MdbFile(WriteOtherProgram(OtherProgram::Magic, lines)));
        std::erase_if(book.policies.rows, [&](const QStringList& row) { return book.policies.Text(row, "PolicyNo") == none; });
        return Analyse(book);
    };
    // Deepak comes though his own policy is unwanted, because Lata keeps the family in the book.
    // The Mores go as a whole, Meena included, and Kiran Shah stays, since no unwanted policy is
    // connected with him.
    QStringList saved{"Deepak Joshi|Deepak Joshi", "Deepak Joshi|Lata Joshi", "Deepak Joshi|Ravi Joshi", "Kiran Shah|Kiran Shah"};
    EXPECT_EQ(save(read(6)), saved);
    saved.insert(3, "Deepak Joshi|Om Joshi");
    // Om is new in this file. That his family came before must not make him look like a person
    // whose policies were all dropped.
    EXPECT_EQ(save(read(7)), saved) << "his family's other policies are stored";

    // Asks the work book itself and saves nothing, so that it shows what the wizard would offer
    // once the agency is unticked.
    const auto comes = [&](const DataLine& line) {
        WorkBook book = Read({line});
        book.agencies.back().Selected = false;
        book.DropUnselectedAgencies();
        return std::ranges::any_of(book.members, &WorkMember::IsSaved) || std::ranges::any_of(book.families, &WorkFamily::IsSaved);
    };
    EXPECT_FALSE(comes({.policyNo = "20", .holder = "SUNIL RAO ON THE LIFE OF USHA RAO", .add1 = "99 ELSEWHERE", .plan = 89, .agency = other}))
        << "neither of the two lives";
    EXPECT_FALSE(comes({.policyNo = "1", .holder = "DEEPAK JOSHI", .agency = other})) << "of a stored family there is nothing new to see";
}

// An insurer's file knows nobody but by his policies.
TEST_P(Imports, WithoutAnAgencyNobodyComesWhoHadPoliciesOfItAlone)
{
    RaiseKeyCounters(*db);
    // Unlike the test above this is an insurer's text. Lata and Deepak share a family, but her
    // only policy is of the other agency, so she is left out. Ravi has one of each and stays
    // through policy 3.
    WorkBook book = Read({{.policyNo = "1", .holder = "DEEPAK JOSHI"},
                          {.policyNo = "2", .holder = "LATA JOSHI", .agency = "OTHER"},
                          {.policyNo = "3", .holder = "RAVI JOSHI"},
                          {.policyNo = "4", .holder = "RAVI JOSHI", .agency = "OTHER"}});
    book.agencies.back().Selected = false;
    book.DropUnselectedAgencies();
    SaveImport(book);
    EXPECT_THAT(RowsOf(*db, "select Name from Member where Name like '%Joshi' order by 1"), ElementsAre("Deepak Joshi", "Ravi Joshi"));
}

// Her first policy puts her into a family of the book, whose address the file writes in its own way.
TEST_P(Imports, AProspectWhoJoinsAFamilyKeepsHerAddressAndNumbers)
{
    // Two prospects with numbers of their own: one has a street and a telephone, the other only a
    // town and a telephone.
    Put(*db, "Member", {{"MemberInternalNo", 30}, {"Name", "Usha Rao"}, {"BirthDate", QDate(1980, 5, 17)}});
    Put(*db, "Member", {{"MemberInternalNo", 31}, {"Name", "Lata Rao"}, {"BirthDate", QDate(1982, 5, 17)}});
    Put(*db, "Address", {{"AddressInternalNo", 30}, {"Add1", "5 Lake View"}, {"Phone1", "0253 245637"}});
    Put(*db, "Address", {{"AddressInternalNo", 31}, {"City", "Nashik"}, {"Phone1", "0253 245638"}});
    for (const int prospect : {30, 31}) Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", prospect}, {"AddressInternalNo", prospect}});
    RaiseKeyCounters(*db);
    // Makes the family that the two are to join. It has to be stored before their policies are
    // read.
    SaveImport(Read({{.policyNo = "1", .holder = "ANIL RAO", .birth = {1975, 1, 2}}}));
    const DataLine usha{.policyNo = "2", .holder = "USHA RAO", .add1 = "12 M G ROAD NEAR TEMPLE"};
    SaveImport(Read({usha, {.policyNo = "3", .holder = "LATA RAO", .add1 = usha.add1, .birth = {1982, 5, 17}}}));
    // Usha keeps the street that she had. Lata's address had none, so it takes that of the file,
    // but keeps her telephone number. The limit leaves out the members who came from the import
    // itself and have higher numbers.
    EXPECT_THAT(RowsOf(*db, "select m.Name, f.Name, a.Add1, a.Phone1 from Client join Member m using (MemberInternalNo) join Family f using "
                            "(FamilyInternalNo) join Address a on a.AddressInternalNo = PermanentAddressInternalNo where MemberInternalNo >= 30 "
                            "order by MemberInternalNo limit 2"),
                ElementsAre("Usha Rao|Anil Rao|5 Lake View|0253 245637", "Lata Rao|Anil Rao|12 M G Road Near Temple|0253 245638"));
}

// Plan 14 counts the nearer birthday, plan 814 as well.
TEST_P(Imports, OnlyAnAgeIsKnownAndItNeverMoves)
{
    RaiseKeyCounters(*db);
    // Each person has two policies begun on different days. The file gives an age for each and no
    // birth date, and one assumed date has to satisfy both ages.
    struct Case {
        QString name;
        QDate born, first, second;
    };
    int number = 0;
    const std::vector<Case> cases{{"EARLY", {1980, 1, 5}, {2010, 5, 1}, {2015, 11, 20}},
                                  {"MIDDLE", {1980, 6, 20}, {2010, 5, 1}, {2015, 11, 20}},
                                  {"LATE", {1980, 12, 30}, {2010, 5, 1}, {2015, 6, 29}},
                                  {"EXACT", {1980, 11, 11}, {2010, 5, 11}, {2015, 5, 10}},    // No other day gives both ages.
                                  {"CHILD", {2009, 12, 1}, {2010, 5, 1}, {2015, 11, 20}}};
    std::vector<DataLine> lines;
    // The age is reckoned from the true date by the rule of the plan, which counts either the last
    // birthday or the nearer one. The date itself is left out of the line.
    for (const Case& c : cases)
        for (const QDate begun : {c.first, c.second})
            lines.push_back({.policyNo = QString::number(++number),
                             .holder = c.name + " SHAH",
                             .birth = {},
                             .commencement = begun,
                             .fup = {begun.month() == 11 ? 2026 : 2027, begun.month(), 1},
                             .plan = c.name == "CHILD" ? 159 : 14,
                             .age = GetAgeOnDate(plans::FindPlan(c.name == "CHILD" ? 159 : 14)->Row().NearBirthday, c.born, begun)});
    const WorkBook book = Read(lines);
    EXPECT_EQ(book.errors, QStringList());
    SaveImport(book);
    // The assumed dates are kept as they are now, to show later that neither time nor another
    // import moves them.
    const QStringList reckoned = RowsOf(*db, "select Name, AssumedBirthDate, BirthDate, ActualBirthDate from Member order by Name");
    // Repeated as it is and four years later. The age at the commencement has to come out as in
    // the file for both policies of a person, whatever day it is today.
    for (const int years : {0, 4}) {
        const ClockAt later{Today().addYears(years)};
        for (const DataLine& line : lines) {
            const TdmPolicy policy(db->Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", line.policyNo}}));
            EXPECT_EQ(policy.plan->GetAge(policy.HolderBirthDate, policy.DOC), line.age) << qPrintable(line.holder) << line.policyNo.toStdString();
        }
        EXPECT_EQ(Read(lines).changes.size() + Read(lines).policies.size(), 0u);
        EXPECT_EQ(RowsOf(*db, "select Name, AssumedBirthDate, BirthDate, ActualBirthDate from Member order by Name"), reckoned);
    }
    // A later file knows more.
    lines[0].policyNo = "99";
    // The file names the real birth date at last. It takes the place of the assumed one, which is
    // emptied.
    lines[0].birth = cases[0].born;
    SaveImport(Read({lines[0]}));
    EXPECT_EQ(RowsOf(*db, "select BirthDate, AssumedBirthDate from Member where Name = 'Early Shah'"), QStringList("1980-01-05|"));
}

TEST_P(Imports, ALineOfACommissionBillTellsWhatThePremiumOfTheFileEarns)
{
    DataLine policy = monthlyPolicy;
    SaveImport(Read({policy}));
    // A bill has paid 20 on the October premium, and 25 was reckoned for it from 500.
    Put(*db, "CommissionDetail",
        {{"CommissionDetailInternalNo", 1},
         {"PolicyPropInternalNo", db->Int("select PolicyPropInternalNo from PolicyProposal")},
         {"DueDate", QDate(2026, 10, 15)},
         {"CommissionAmount", 20},
         {"ActualCommission", 25}});
    policy.paise = 400'00;
    SaveImport(Read({policy}));
    // With a premium of 400 the reckoned amount becomes 25 × 400 / 500 = 20. What the bill has
    // paid is a fact and stays.
    EXPECT_THAT(RowsOf(Db(), "select CommissionAmount, ActualCommission from CommissionDetail"), ElementsAre("20|20"));
}

TEST_P(Imports, AgainKeepWhatWasCorrectedByHand)
{
    RaiseKeyCounters(*db);
    // The two policies have the same holder and nominee, one paid by the month and one by the
    // year. Both will be changed by hand in ways that the file can't know.
    std::vector<DataLine> lines{{.policyNo = "1",
                                 .holder = "RAMESH PATIL",
                                 .birth = {1986, 6, 10},
                                 .commencement = {2020, 6, 10},
                                 .fup = {2026, 12, 1},
                                 .plan = 814,
                                 .modeMonths = 1,
                                 .nominee = "MEERA JOSHI"},
                                {.policyNo = "2",
                                 .holder = "RAMESH PATIL",
                                 .birth = {1986, 6, 10},
                                 .commencement = {2020, 6, 10},
                                 .fup = {2026, 6, 1},
                                 .plan = 814,
                                 .nominee = "MEERA JOSHI"}};
    SaveImport(Read(lines));
    db->Run("update PolicyProposal set Nominee = 'Joshi Meera'");
    EXPECT_FALSE(Read(lines).HasDecisions()) << "only her surname stands elsewhere";
    EntityModule policy(*db, Policy());
    // Shows the policy again for each correction, so one made earlier is already stored when the
    // next is saved.
    const auto correct = [&](const QString& number, const Values& values) {
        policy.FormShowRecord(db->Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :number", {{"number", number}}));
        for (const auto& [column, value] : values) policy.Set().Current()[column] = value;
        policy.FormSave();
    };
    const Values son{{"Nominee", "Om Joshi"}, {"AgeOfNominee", 11}, {"RelationWithNominee", "Son"}, {"Appointee", "Meera Joshi"}};
    correct("1", son);
    // Both S and E are paid every month. The file can't tell them apart, so the import mustn't
    // turn E back.
    correct("1", {{"Mode", "E"}});
    correct("2", son);
    policy.FormShowRecord(db->Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = '2'"));
    // The commencement moves from the 10th to the 15th. The due dates that files bring later must
    // fall on the 15th for this policy.
    policy.Set("InsuranceTransaction").Current()["Date"] = QDate(2020, 6, 15);
    policy.FormSave();
    db->Run("update Member set Name = 'Ramesh K Patil' where MemberInternalNo = :client", {{"client", client}});

    // Taken after all corrections, the holder's name included, and before the same lines are read
    // again.
    const QStringList corrected = AllCells(*db);
    WorkBook same = Read(lines);
    EXPECT_TRUE(same.HasDecisions()) << "the wizard lists the nominee";
    // The nominee differs, which is a decision for the user. As he takes nothing, there is nothing
    // to save; the call returns false and no cell changes.
    EXPECT_FALSE(SaveImport(same));
    EXPECT_EQ(Difference(AllCells(*db), corrected), "");

    const auto stored = [&] {
        return RowsOf(
            *db, "select PolicyNo, Mode, ECS, Nominee, coalesce(AgeOfNominee, 0), RelationWithNominee, Appointee, LastUnPaidPremium, SumAssured, "
                 "AccidentAmount from PolicyProposal order by PolicyNo");
    };
    // New facts for both: a month more, another premium and a smaller sum for the first, and a
    // year back for the second.
    lines[0].fup = {2027, 1, 1};
    lines[0].paise = 60'000;
    lines[0].sumAssured = 80'000;
    lines[1].fup = {2025, 6, 1};
    SaveImport(Read(lines));
    // The facts of the file are taken and the corrections are still there. The day of the second
    // date is the 15th of the changed commencement, while the first keeps the 10th.
    EXPECT_THAT(stored(),
                ElementsAre("1|E|1|Om Joshi|11|Son|Meera Joshi|2027-01-10|80000|80000", "2|Y|0|Om Joshi|11|Son|Meera Joshi|2025-06-15|100000|100000"))
        << "premiums go on, each on the day that the policy has now";

    WorkBook accepted = Read(lines);
    // Only the second policy gets the nominee of the file. The age, relationship and appointee
    // belong to the son and have to go with him.
    for (PolicyChange& change : accepted.changes) change.TakeNominee = change.record.policyNo == "2";
    SaveImport(accepted);
    EXPECT_EQ(stored().last(), "2|Y|0|Meera Joshi|0|||2025-06-15|100000|100000") << "what was known of the son isn't true of her";
    lines[1].nominee = "SMT MEERA JOSHI";
    EXPECT_FALSE(Read({lines[1]}).HasDecisions()) << "she is the same";
}

TEST_P(Imports, AFailedSaveLeavesNoRow)
{
    RaiseKeyCounters(*db);
    const QStringList before = AllCells(*db);
    // Answers the progress calls in place of the usual object. From the middle of saving the
    // policies on it either cancels, by returning false, or ends the process on the spot, so that
    // some rows are written by then and no clean-up can run.
    struct Stopper : Answers {
        bool ShowProgress(const QString& text, int percent, bool) override
        {
            return !text.startsWith("Saving Policy") || percent < 50 || (kills && raise(SIGKILL));
        }
        bool kills = false;
    } stopper;
    const WorkBook book = Read(madeUpBook);
    EXPECT_THROW(SaveImport(book), Abort);
    stopper.kills = true;
    // The connection is closed before the process that will be killed opens its own, and opened
    // again only afterwards.
    db.Close();
    EXPECT_FALSE(Desk([&] {
                     const auto own = db.Connect();
                     SaveImport(book);
                 }).Finished());
    db.Open();
    // Covers both ends at once: the cancelled import and the killed one must have left the tables
    // as they were before.
    EXPECT_EQ(Difference(AllCells(*db), before), "");

    // Takes over from the object that stops the import, so the saves below can reach their end.
    const Answers goesOn;
    // While the data isn't proper, the import must be refused with a message that says that
    // nothing was written. Setting it back lets the same book be saved.
    SetDataProper(false);
    EXPECT_THAT(RefusalOf([&] { SaveImport(book); }).toStdString(), HasSubstr("Nothing was imported"));
    SetDataProper(true);
    SaveImport(book);
    // The book was read when its policies were new. Now they are stored, so a second save would
    // double them, and it is refused by naming the first one.
    EXPECT_THAT(RefusalOf([&] { SaveImport(book); }).toStdString(), HasSubstr("Another user has changed 012345678"));
    EXPECT_EQ(Policies().size(), 5);

    // Between reading and saving somebody else stores the agency. The codes differ in their
    // capitals only and must count as the same.
    const WorkBook ofNewAgency = Read({{.policyNo = "7", .holder = "ANIL RAO", .agency = "9x"}});
    Put(*db, "Agency", {{"AgencyInternalNo", 99}, {"AgencyCode", "9X"}});
    EXPECT_THAT(RefusalOf([&] { SaveImport(ofNewAgency); }).toStdString(), HasSubstr("Another user has changed 9x"));
}

// Between reading and saving a colleague moves the client to another family. The book still has
// the family of before, and saving it must not move him back.
TEST_P(Imports, AClientStaysWhereAColleagueHasJustMovedHim)
{
    RaiseKeyCounters(*db);
    const WorkBook book = Read({{.policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}}});
    Put(*db, "Family", {{"FamilyInternalNo", 2}, {"Name", "Shah"}, {"AddressInternalNo", 1}});
    db->Run("update Member set FamilyInternalNo = 2 where MemberInternalNo = :client", {{"client", client}});
    SaveImport(book);
    EXPECT_EQ(db->Int("select FamilyInternalNo from PolicyProposal join Member on MemberInternalNo = HolderInternalNo"), 2);
}

// The holder was matched by name and birth date. The date is changed before the book is saved, so
// he may be somebody else, and the save has to stop instead of giving him the policy.
TEST_P(Imports, NobodyGetsThePolicyOfANamesakeWhomAColleagueHasJustToldApart)
{
    RaiseKeyCounters(*db);
    const WorkBook book = Read({{.policyNo = "7", .holder = "RAMESH PATIL", .birth = {1986, 6, 10}}});
    db->Run("update Member set BirthDate = :born where MemberInternalNo = :client", {{"born", QDate(1976, 6, 10)}, {"client", client}});
    EXPECT_THAT(RefusalOf([&] { SaveImport(book); }).toStdString(), HasSubstr("Another user has changed Ramesh Patil"));
}

// The agency gets another branch after the file was read, and the former branch is deleted. The
// policy must take the branch from the agency as it is stored at that moment, or it would point to
// a branch that no longer exists.
TEST_P(Imports, PoliciesTakeTheBranchThatTheirAgencyHasNow)
{
    RaiseKeyCounters(*db);
    const WorkBook book = Read({{.policyNo = "7", .holder = "ANIL RAO"}});
    Put(*db, "Branch", {{"BranchInternalNo", 2}, {"BranchNo", "97Z"}, {"AddressInternalNo", 1}});
    db->Run("update Agency set BranchInternalNo = 2");
    ledger::spdBranch(*db, 1);
    SaveImport(book);
    EXPECT_EQ(RowsOf(*db, "select BranchInternalNo from PolicyProposal"), QStringList("2"));
}

// Files write 0 where no premium is paid any more.
TEST_P(Imports, APremiumOfNothingLeavesTheTermsAsTheyAre)
{
    RaiseKeyCounters(*db);
    // First stored with its usual premium. The next file has 0, and that must neither become the
    // premium nor make a conversion.
    DataLine line{.policyNo = "1", .holder = "ANIL RAO", .fup = {2020, 3, 15}, .status = 31};
    SaveImport(Read({line}));
    line.paise = 0;
    EXPECT_EQ(Read({line}).changes.size(), 0u);
}

TEST_P(Imports, ANewPolicyWithoutAPremiumHasThatOfTheTariff)
{
    RaiseKeyCounters(*db);
    DataLine line{.policyNo = "1",
                  .holder = "ANIL RAO",
                  .birth = {1985, 3, 15},
                  .commencement = {2015, 3, 15},
                  .fup = {2020, 3, 15},
                  .plan = 820,
                  .paise = 0,
                  .status = 31};
    // The two characters at 174 are the years of payment, which are to be 15 while the term stays
    // at 20.
    const auto read = [&] { return Analyse({line.Text().replace(174, 2, "15")}, Layout::BuiltIn()); };
    const auto import = [&] {
        SaveImport(read());
        return RowsOf(*db,
                      "select Premium, AccidentAmount, LastUnPaidPremium, PolicyStatus, (select count(*) from PremiumDue d where "
                      "d.PolicyPropInternalNo = p.PolicyPropInternalNo and PremiumAmount > AdjustAmount), (select count(*) from PremiumDeposit), "
                      "(select count(*) from Conversion) from PolicyProposal p")
            .join(' ');
    };
    // 79.10 on a thousand makes 7,910 for 1,00,000; less 2 % it is 7,752, and 120 for the accident
    // cover makes 7,872. Of the 15 premiums from 2015 on five are paid, so 10 dues are open. No
    // deposit and no conversion is made for a policy that has just come.
    EXPECT_EQ(import(), "7872|100000|2020-03-15|R|10|0|0") << "79.10 \u2030 less 2 %, and 1.20 \u2030 for accidents";
    EXPECT_EQ(read().changes.size(), 0u);
    // A file that does name a premium is believed more than the tariff. It corrects the policy in
    // place, so the count of conversions stays 0.
    line.paise = 8'000'00;
    EXPECT_EQ(import(), "8000|100000|2020-03-15|R|10|0|0");
}

// The insurer's file puts the plan right, which was a term plan without such cover. It costs 120 a year.
TEST_P(Imports, ThePremiumTellsWhetherACorrectedPolicyCoversAccidents)
{
    RaiseKeyCounters(*db);
    // The tariff premium without cover is 7,752, with it 7,872. The third amount fits neither, and
    // the cover is then given, as the file says.
    for (const auto& [premium, cover] : {std::pair{7'752, 0}, {7'872, 1'00'000}, {9'999, 1'00'000}}) {
        DataLine line{.policyNo = QString::number(premium),
                      .holder = "ANIL RAO",
                      .birth = {1985, 3, 15},
                      .commencement = {2015, 3, 15},
                      .fup = {2026, 3, 15},
                      .plan = 822,
                      .paise = 900'00};
        const auto import = [&] {
            SaveImport(Analyse({line.Text().replace(174, 2, "15")}, Layout::BuiltIn()));
            return db->Int("select AccidentAmount from PolicyProposal where PolicyNo = :no", {{"no", line.policyNo}});
        };
        // Under the first plan there is no cover, so the later result comes from the correction
        // alone.
        EXPECT_EQ(import(), 0);
        line.plan = 820;
        line.paise = premium * 100;
        EXPECT_EQ(import(), cover) << premium;
    }
}

TEST_P(Imports, ASinglePremiumIsPaidInOneYearWhateverStandsThere)
{
    // Returns mode, term and years of payment of the one policy, or the errors, so that a refused
    // line shows its reason in the failed comparison.
    const auto stored = [&](int plan, int months, QDate fup, const char* years) {
        const DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .fup = fup, .plan = plan, .modeMonths = months};
        WorkBook book = Analyse({line.Text().replace(174, 2, years)}, Layout::BuiltIn());
        if (book.policies.size() != 1) return book.errors.join(' ');
        const TPolicyRecord& record = book.policies[0].record;
        return record.mode + QString(" %1 %2").arg(record.term).arg(record.payingTerm);
    };
    // The years of payment are written as 00, 01 and 20 in turn, and a single premium gives 1 each
    // time. Plan 816 is even given as yearly in the file and still becomes a single premium.
    for (const char* years : {"00", "01", "20"}) {
        EXPECT_EQ(stored(178, 0, {}, years), "P 20 1") << years;
        EXPECT_EQ(stored(816, 12, {2016, 3, 15}, years), "P 20 1") << years << ": it is sold for no other";
    }
    // The mode 0 can't be a single premium here, so it is the one of salary savings, which some
    // files write in the same way. Below, plan 835 gets E for one month, and 25 years of payment
    // are cut to the term of 20.
    EXPECT_EQ(stored(14, 0, {2026, 11, 15}, "20"), "S 20 20") << "no single premium buys this plan, and the next one is due";
    EXPECT_EQ(stored(835, 1, {2026, 11, 15}, "20"), "E 20 20") << "no employer collects for this plan";
    EXPECT_EQ(stored(14, 12, {2026, 3, 15}, "25"), "Y 20 20");
}

// The tariff may be newer than the program.
TEST_P(Imports, APolicyWithARiderIsPutRightToAPlanThatTheProgramDoesNotKnow)
{
    RaiseKeyCounters(*db);
    // The plan is in the table of plans, but only with a number, so there is nothing from which a
    // rider's term or a premium could be reckoned.
    Put(*db, "InsurancePlan", {{"PlanInternalNo", 999}, {"PlanNo", "999"}});
    DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .plan = 814};
    SaveImport(Read({line}));
    Put(*db, "PolicyProposalRider",
        {{"PolicyPropInternalNo", db->Int("select PolicyPropInternalNo from PolicyProposal")},
         {"PolicyProposalRiderInternalNo", 1},
         {"RiderInternalNo", 11},
         {"HolderInternalNo", client},
         {"SumAssured", 100'000},
         {"Term", 20}});
    line.plan = 999;
    line.term = 15;
    line.paise = 300'000;
    SaveImport(Read({line}));
    // The policy takes the new plan and its term of 15. The rider keeps its 20 years, and the
    // import goes through without the figures of the tariff.
    EXPECT_EQ(RowsOf(*db, "select p.PlanInternalNo, p.Term, r.Term from PolicyProposal p join PolicyProposalRider r using (PolicyPropInternalNo)"),
              QStringList("999|15|20"));
}

TEST_P(Imports, ASmallerSumIsThatOfTheRidersToo)
{
    RaiseKeyCounters(*db);
    DataLine line{.policyNo = "7", .holder = "RAMESH PATIL", .plan = 814, .sumAssured = 500'000};
    SaveImport(Read({line}));
    const int policy = db->Int("select max(PolicyPropInternalNo) from PolicyProposal");
    // The sum also serves as the key of the rider, so two riders of a policy need different sums.
    const auto add = [&](int of, int rider, int sum) {
        Put(*db, "PolicyProposalRider",
            {{"PolicyPropInternalNo", of},
             {"PolicyProposalRiderInternalNo", sum},
             {"RiderInternalNo", rider},
             {"SumAssured", sum},
             {"Premium", 700}});
    };
    add(policy, 11, 500'000);
    add(policy, 11, 100'000);
    line.sumAssured = 200'000;
    line.paise = 300'000;
    SaveImport(Read({line}));
    const auto riders = [&] { return RowsOf(*db, "select RiderInternalNo, SumAssured, Premium from PolicyProposalRider order by 2").join(' '); };
    // The rider that had the sum of the policy follows it from 5,00,000 to 2,00,000, and its
    // premium goes down in proportion, 700 × 2 / 5 = 280. The smaller one still fits under the new
    // sum and stays as it is.
    EXPECT_EQ(riders(), "11|100000|700 11|200000|280");
    // One rider is set above the sum of the policy by hand. A change of the mode alone must not
    // cut it; the premiums are halved with the half-yearly mode, and the sums stay.
    db->Run("update PolicyProposalRider set SumAssured = 400000 where SumAssured = 200000");
    line.modeMonths = 6;
    line.paise = 150'000;
    SaveImport(Read({line}));
    EXPECT_EQ(riders(), "11|100000|350 11|400000|140") << "some riders may cover more than the policy";

    db->Run("delete from PolicyProposalRider");
    DataLine old{.policyNo = "8", .holder = "RAMESH PATIL", .commencement = {2002, 3, 15}, .term = 30, .sumAssured = 500'000};
    SaveImport(Read({old}));
    const int before2003 = db->Int("select max(PolicyPropInternalNo) from PolicyProposal");
    // On a policy of 2002 the first rider covers 10,00,000, twice the sum, and the second, the
    // waiver, 5,124, the yearly premium rounded.
    add(before2003, 1, 1'000'000);
    add(before2003, 2, 5'124);
    old.sumAssured = 250'000;
    old.paise = 256'200;
    SaveImport(Read({old}));
    // With half the sum the first covers 5,00,000, again twice the policy's 2,50,000, and the
    // waiver follows the new premium of 2,562. Both premiums are halved to 350.
    EXPECT_EQ(riders(), "2|2562|350 1|500000|350") << "a term rider of then covers twice the sum, a waiver the premium";
}

// The policy's sum is that of all its lives or of the principal one alone, as its plan has it. Once a file has told of a payment, new terms are a
// conversion.
TEST_P(Imports, AWrongSumOfAFamilysHealthPolicyLeavesThePrincipalHisOwn)
{
    RaiseKeyCounters(*db);
    int number = 0;
    // The second number is the part of the other people in the policy's sum: plan 901 adds up the
    // sums of all its lives, the other three have that of the principal alone.
    for (const auto& [plan, ofOthers] : {std::pair{901, 100'000}, {903, 0}, {904, 0}, {197, 0}})
        for (const bool wasPaid : {false, true}) {
            DataLine line{.policyNo = QString::number(++number),
                          .holder = "RAMESH PATIL",
                          .commencement = {2016, 3, 15},
                          .fup = {2026, 3, 15},
                          .plan = plan,
                          .sumAssured = 200'000};
            SaveImport(Read({line}));
            const Values policy{{"policy", db->Int("select max(PolicyPropInternalNo) from PolicyProposal")}};
            // The second insured person, S, is added with 1,00,000, and the sum of the policy is
            // set to agree with it, so the next file finds nothing wrong.
            Put(*db, "PolicyProposalHolder",
                {{"PolicyProposalHolderInternalNo", 99'000 + number},
                 {"PolicyPropInternalNo", policy[0].second},
                 {"Relationship", "S"},
                 {"SumAssured", 100'000}});
            db->Run("update PolicyProposal set SumAssured = :sum where PolicyPropInternalNo = :policy", {{"sum", 200'000 + ofOthers}, policy[0]});
            line.sumAssured += ofOthers;
            if (wasPaid) line.fup = {2027, 3, 15};
            SaveImport(Read({line}));
            // Under plan 901 a sum of 4,00,000 leaves the principal 3,00,000. 40,000 is less than
            // the other life alone has, so nothing can be left and the principal keeps his
            // 3,00,000. With 3,00,000 he has 2,00,000. Under the other plans his sum is that of
            // the file.
            for (const int sum : {400'000, 40'000, 300'000}) {
                line.sumAssured = sum;
                // Ten rupees more in each round, so each file brings a new premium as well as a
                // new sum.
                line.paise += 1'000;
                SaveImport(Read({line}));
                EXPECT_EQ(db->Int("select SumAssured from PolicyProposalHolder where Relationship = 'P' and PolicyPropInternalNo = :policy", policy),
                          sum > ofOthers ? sum - ofOthers : 300'000)
                    << plan << (wasPaid ? " paid, " : ", ") << sum;
            }
        }
}

// As the user may correct it in the tree.
TEST_P(Imports, AnotherModeBringsItsTermsAndNeedsItsDueDate)
{
    // The record comes out of a read file and isn't saved, as it is when the user edits it in the
    // wizard.
    TPolicyRecord record =
        Read({{.policyNo = "7", .holder = "RAMESH PATIL", .fup = {2026, 11, 15}, .plan = 178, .modeMonths = 1}}).policies.at(0).record;
    // The next premium is due in November and the policy began in March, which doesn't fit a
    // yearly mode. The refusal must leave the mode as it was.
    EXPECT_NE(RefusalOf([&] { ChangeMode(record, "Y"); }), "") << "no yearly premium falls due in November";
    EXPECT_EQ(record.mode, "S");
    // A single premium sets the years of payment to 1, and going back to a monthly mode has to
    // bring the 20 years of the plan back.
    ChangeMode(record, "P");
    EXPECT_EQ(record.payingTerm, 1);
    ChangeMode(record, "E");
    EXPECT_EQ(record.payingTerm, 20);
    // The default plan is exchanged into the record, because it can't be bought by a single
    // premium.
    record.plan = Read({{.policyNo = "8", .holder = "RAMESH PATIL"}}).policies.at(0).record.plan;
    EXPECT_NE(RefusalOf([&] { ChangeMode(record, "P"); }), "") << "the plan has no single premium";
}

TEST_P(Imports, ARowOfSomebodyElseLeavesTheStoredPolicyAlone)
{
    RaiseKeyCounters(*db);
    const DataLine stored{.policyNo = "7", .holder = "ANIL RAO", .birth = {1970, 1, 2}};
    SaveImport(Read({stored}));
    // Reads a line for the stored policy number with another person or other dates, and tells
    // whether it was taken as a change. It saves nothing, so each call meets the same stored
    // policy.
    const auto taken = [&](const QString& holder, QDate birth, QDate commencement, int plan = 14) {
        const WorkBook book = Read({{.policyNo = "7",
                                     .holder = holder,
                                     .birth = birth,
                                     .commencement = commencement,
                                     .fup = commencement.addYears(12),
                                     .plan = plan,
                                     .paise = 600'000}});
        // The line has to end in exactly one place: as a change or as an error. It must not
        // vanish.
        EXPECT_EQ(std::ssize(book.errors) + std::ssize(book.changes), 1);
        return !book.changes.empty();
    };
    const QDate day = stored.commencement;
    // Name, birth date and commencement all differ, so the number belongs to somebody else's
    // policy. In the next line the commencement agrees but the plan doesn't, which isn't enough
    // either.
    EXPECT_FALSE(taken("MRS SUNITA RAO", {1975, 5, 6}, {2016, 7, 1}));
    EXPECT_FALSE(taken("MRS SUNITA RAO", {1975, 5, 6}, day, 814));
    // One thing that identifies the policy has to agree: the birth date, the name in another
    // order, or commencement and plan together.
    EXPECT_TRUE(taken("MRS SUNITA RAO", {1970, 1, 2}, {2016, 7, 1})) << "her name was corrected";
    EXPECT_TRUE(taken("RAO ANIL K", {1971, 1, 2}, {2016, 7, 1})) << "his dates were corrected";
    EXPECT_TRUE(taken("MRS SUNITA RAO", {1975, 5, 6}, day)) << "the policy is the same";
}

TEST_P(Imports, ASurnameInAColumnOfItsOwnBelongsToTheName)
{
    Layout layout = Layout::BuiltIn();
    // The 40 characters of the name are divided into 20, 15 and 5, so the columns after them stay
    // where they are.
    for (const auto& [column, size] : {std::pair{2, 20}, {3, 15}, {4, 5}}) layout.columns[size_t(column)].Size = size;
    // The surname is added only if the name doesn't end with it already, and the initial goes
    // between the two. In the last two cases the first column is whole, and neither the surname
    // nor the initial may appear twice.
    const std::array<const char*, 4> cases[] = {{"RAMESH", "PATIL", "T", "Ramesh T Patil"},
                                                {"RAMESH", "RAO", "", "Ramesh Rao"},
                                                {"MARIA DE SOUZA", "DE SOUZA", "M", "Maria De Souza"},    // These are whole already.
                                                {"S.V.KULKARNI", "KULKARNI", "SV", "S.V.Kulkarni"}};
    for (const auto& [holder, surname, initial, name] : cases) {
        const QString columns = QString(holder).leftJustified(20) + QString(surname).leftJustified(15) + initial;
        const WorkBook book = Analyse({DataLine{.policyNo = "1", .holder = columns}.Text()}, layout);
        EXPECT_EQ(book.errors, QStringList());
        ASSERT_EQ(book.members.size(), 1U);
        EXPECT_EQ(book.members[0].Name, name);
    }
}

// Every plan in each of its modes. Only the units of a fund stand in no file.
TEST_P(Imports, WhatComesFromAFileCanBeSavedInItsDialog)
{
    if (GetParam() != Engine::BuiltIn) GTEST_SKIP() << "the rules are the same";
    RaiseKeyCounters(*db);
    std::vector<DataLine> lines;
    // Takes each pair of plan and mode from the stored tables, so a plan that is added later is
    // tested without a change here.
    for (QSqlQuery mode = db->Run("select PlanInternalNo, Mode from Mode where PlanInternalNo < 1000 order by 1, 2"); mode.next();) {
        // A single premium has no months and no next due date. The others fall due on 15 March,
        // the day of the commencement, which fits any of the modes.
        const int months = mode.value(1) == "P" ? 0 : GetModeMonths(mode.value(1).toString());
        lines.push_back({.policyNo = QString::number(1'000'000 + lines.size()),
                         .holder = "ANIL RAO",
                         .fup = months ? QDate(2026, 3, 15) : QDate(),
                         .plan = mode.value(0).toInt(),
                         .modeMonths = months});
    }
    const WorkBook book = Read(lines);
    EXPECT_EQ(book.errors, QStringList());
    SaveImport(book);
    const QStringList saved = AllCells(*db);
    ledger::Keys keys;
    for (const QString& key : RowsOf(*db, "select PolicyPropInternalNo from PolicyProposal")) keys.insert(key.toInt());
    // Posts all policies at once and expects no difference, which compares the import's own dues
    // with those of the ledger for the whole tariff.
    ledger::spPostPremiumDue(*db, keys);
    EXPECT_EQ(Difference(AllCells(*db), saved), "") << "the ledger finds nothing to put right";
    EXPECT_EQ(Read(lines).unchanged, std::ssize(lines));

    const auto refusalOf = [&](const Entity& entity, const QString& key) {
        EntityModule dialog(*db, entity);
        dialog.FormShowRecord(key.toInt());
        const bool isPolicy = entity.name == "Policy";
        return RefusalOf([&] {
            (isPolicy ? dialog.Set("InsuranceTransaction") : dialog.Set()).Current()["Remark"] = "Seen";
            dialog.FormSave();
        });
    };
    std::set<QString> refused;
    // Units of a fund are in no file, so a refusal because of them is passed over. Others are
    // collected with plan and mode, and a failure names them.
    for (const QString& policy : RowsOf(*db, "select PolicyPropInternalNo, PlanInternalNo, Mode from PolicyProposal"))
        if (const QString why = refusalOf(Policy(), policy.section('|', 0, 0)); !why.isEmpty() && !why.contains("Fund Details"))
            refused.insert(policy.section('|', 1) + ": " + why);
    for (const QString& member : RowsOf(*db, "select MemberInternalNo from Client")) refused.insert(refusalOf(Member(), member));
    for (const QString& family : RowsOf(*db, "select FamilyInternalNo from Family where Name <> 'Patil'"))
        refused.insert(refusalOf(Family(), family));
    // An accepted member or family adds an empty text. The set therefore has exactly this one
    // element when nothing was refused.
    EXPECT_EQ(refused, std::set<QString>{QString()});
}

TEST_P(Imports, BadRowsAreListedAndTheOthersGoOn)
{
    const DataLine good{.policyNo = "1", .holder = "JOSÉ D’SA"};
    // Gives the line the number 9 before it puts the bad text in, since a line with the number 1
    // would be refused as a repetition first.
    const auto with = [&](int at, const QString& text) { return good.Text().replace(9, 1, "9").replace(at, text.size(), text); };
    // Where a text is put decides which column is bad; the second part is a piece of the expected
    // message. The position for the repeated line and for the one moved by a space is the whole
    // line.
    const std::pair<QString, std::string> cases[] = {
        {with(9, "12A4"), "PolicyNo-'12A4' is not a valid integer value"},
        {with(18, QString(40, ' ')), "has been skipped as it contains empty value in HolderName"},
        {with(169, "999"), "a plan which is not supported"},
        {with(176, "3104"), "DOC-'31042015' is not a valid date"},
        {with(184, " X"), "invalid Mode"},
        {with(186, "000000000"), "has been skipped as it contains empty value in SA"},
        {with(195, "0000000000"), "has been skipped as its premium is 0 and the tariff has no rate for it"},
        {with(195, "512350    "), "Premium-'512350    ' is not a valid amount"},
        {with(207, "04"), "invalid FUP.   Doc : 15/03/2015 Mode : Yly Premium Paying Term : 20 Fup : 15/04/2026"},
        {with(207, "      "), "FUP-'' is not a valid integer value"},
        {with(217, "1880"), "invalid DOB"},
        {with(217, "2077"), "invalid DOB"},
        {with(0, "").left(200), "Premium-The line ends too early"},
        {' ' + good.Text(), "During importing value"},
        {good.Text(), "has been skipped as it comes a second time"}};
    for (const auto& [line, error] : cases) {
        const QString file = CreateTempFile("fil");
        ReplaceFile(file, QString(good.Text() + "\r\n\r\n" + line + "\r\n\x1A").replace(u'’', QChar(0x92)).toLatin1());
        const WorkBook book = Analyse(ReadTextLines(file), Layout::BuiltIn());
        EXPECT_THAT(book.errors.join('\n').toStdString(), testing::AllOf(testing::StartsWith("Line 3: "), HasSubstr(error)));
        // The good line before the bad one has to come through, with its accent and its
        // apostrophe.
        ASSERT_EQ(book.members.size(), 1u);
        EXPECT_EQ(book.members[0].Name, "José D’Sa");

        const InLanguage marathi("MAR");
        // In Marathi no word with two small Latin letters may be left, which would be a piece of
        // the English message. Names of columns such as SA pass.
        const QString translated = Analyse(ReadTextLines(file), Layout::BuiltIn()).errors.value(0);
        EXPECT_TRUE(translated.startsWith("ओळ 3: ") && !translated.contains(QRegularExpression("\\b[a-z]{2}"))) << translated.toStdString();
    }
    // The default layout isn't the one in which these lines were written, so each of the five is
    // refused.
    EXPECT_EQ(Analyse(TextOf(madeUpBook), LoadDataFormat(GetDefaultLayoutName())).errors.size(), 5);

    const QStringList lines = TextOf({{.policyNo = "1", .holder = "A", .status = 72}, {.policyNo = "2", .holder = "B", .status = 22}});
    EXPECT_EQ(Analyse(lines, Layout::BuiltIn(), {.excludedStatuses = {72}}).policies.size(), 1u);
    const QStringList unreadable = TextOf({{.policyNo = "1", .holder = "A", .plan = 999, .status = 72}});
    // A line that can't be read is an error unless its status is one that the user has left out.
    // The status must be looked at before the plan.
    EXPECT_EQ(Analyse(unreadable, Layout::BuiltIn()).errors.size(), 1);
    EXPECT_EQ(Analyse(unreadable, Layout::BuiltIn(), {.excludedStatuses = {72}}).errors, QStringList()) << "nobody wants it";
    // The day itself doesn't count as after: a policy of 15 March 2015 is left out with that day
    // and comes with the one before.
    EXPECT_EQ(Analyse(lines, Layout::BuiltIn(), {.commencedAfter = {2015, 3, 15}}).policies.size(), 0u);
    EXPECT_EQ(Analyse(lines, Layout::BuiltIn(), {.commencedAfter = {2015, 3, 14}}).policies.size(), 2u);
    // Cancelling in the middle of reading ends in Abort, and no half-read book is returned.
    answers.cancelAt = 50;
    EXPECT_THROW(Analyse(lines, Layout::BuiltIn()), Abort);
}

TEST_P(Imports, ADamagedLetterSpoilsOnlyItsOwnLine)
{
    // The letter has three bytes in UTF-8. Overwriting the second breaks it and leaves the ends of
    // the lines and the first copy of the line whole.
    const QByteArray line = madeUpBook[2].Text().toUtf8(), letter = "\u0940";
    const QString file = CreateTempFile("fil");
    ReplaceFile(file, line + '\n' + QByteArray(line).replace(line.indexOf(letter) + 1, 1, "x"));
    const WorkBook book = Analyse(ReadTextLines(file), Layout::BuiltIn());
    ASSERT_EQ(book.members.size(), 1u);
    // The whole line is still read as UTF-8. One bad letter must not make the reader take the
    // entire text for another encoding.
    EXPECT_EQ(book.members[0].Name, madeUpBook[2].holder);
    EXPECT_THAT(book.errors.join('\n').toStdString(), HasSubstr("invalid HolderName"));
    // The code of the agency is followed by a filler. It has to be found as the stored 0123A and
    // not to be offered as a new agency.
    const WorkBook filled = Read({{.policyNo = "7", .holder = "ANIL RAO", .agency = "0123A ~"}});
    ASSERT_EQ(filled.policies.size(), 1u);
    EXPECT_EQ(filled.policies[0].record.agencyCode, "0123A") << "as it is stored";
}

TEST(MdbFile, RefusesWhatItCannotReadWhole)
{
    const QString file = WriteOtherProgram(OtherProgram::Bix, madeUpBook, "गुप्त1");
    // The right password is accepted and an empty one isn't. Whether there is a password is told
    // without trying one.
    EXPECT_TRUE(MdbFile(file).HasPassword() && MdbFile(file).IsPassword("गुप्त1") && !MdbFile(file).IsPassword(""));
    EXPECT_FALSE(MdbFile(WriteOtherProgram(OtherProgram::Bix, madeUpBook)).HasPassword());
    const auto refusal = [&](OtherProgram program) { return RefusalOf([&] { ReadOtherProgram(program, MdbFile(file)); }).toStdString(); };
    // The database is sound but of the other program, so the first table that is looked for isn't
    // there. The message names it.
    EXPECT_THAT(refusal(OtherProgram::Magic), HasSubstr("The table Agmast can't be read"));
    EXPECT_THAT(RefusalOf([&] { ReadTextLines(file); }).toStdString(), HasSubstr("is no text file"));

    QByteArray bytes = FileContent(file);
    // Finds a text that stands in a row, in two bytes for each character, and goes back to the
    // beginning of its page: the division drops the rest. Zeros over the first 16 bytes make the
    // page unreadable and leave the rest of the database as it was.
    const qsizetype page = bytes.indexOf(QByteArray("Q\0u\0a\0t\0", 8)) / MdbWriter::pageSize * MdbWriter::pageSize;
    ReplaceFile(file, bytes.replace(page, 16, QByteArray(16, 0)));
    // One row was on that page. Reading on with four would lose a policy without a word, so the
    // number of rows found is compared with the number that the table claims.
    EXPECT_THAT(refusal(OtherProgram::Bix), HasSubstr("only 4 of the 5 rows of the table T_Policy"));
    // One content is shorter than any header, the other is long enough and still no database. Both
    // have to end in the same message and not in a read beyond the end.
    for (const int size : {4, 10'000}) {
        ReplaceFile(file, QByteArray(size, 'x'));
        EXPECT_THAT(refusal(OtherProgram::Bix), HasSubstr("is no .mdb database"));
    }
}

TEST_P(Imports, ThePortalsExportPaysAtThePortal)
{
    RaiseKeyCounters(*db);
    // Two exports of the same policy, unpaid since June 2025 and then since December 2026.
    for (const QString fup : {"10062025", "10122026"}) {
        // Written character by character in the default layout: a negative width fills the text up
        // with spaces on the right. Mode H and the due date stand in it as text, and the premium
        // of 500050 is in paise.
        const QString line = QString("%1%2%3").arg("0123A", -20).arg("0077", -20).arg("RAMESH PATIL", -50 - 3 * 35 - 6) + "  814 20 2010062019H" +
                             "      200000      500050" + "21" + fup + "10061986";
        WorkBook book = Analyse({line}, LoadDataFormat(GetDefaultLayoutName()));
        // The portal is recognised by the name of the file, whatever its folder and the capitals
        // of its ending.
        book.fromPortal = IsPortalFile("/any/licportal.TXT");
        SaveImport(book);
    }
    // June and December 2025 and June 2026 are paid, 3 × 5,000.50 = 15,001.50, in one deposit.
    EXPECT_EQ(State(), "2026-12-10|H|5000.5 3|15001.5|");
    // The flag set on the book above reaches the deposit as the number 4 in the place of a cheque
    // number.
    EXPECT_EQ(db->Int("select ChequeNo from PremiumDeposit"), 4);
}
