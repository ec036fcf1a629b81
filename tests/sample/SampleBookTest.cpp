/*
 * Checks the generated sample book as a whole: its references resolve, it has enough variety, and
 * its dates and figures agree with each other. Several tests select the rows that break a rule and
 * expect an empty list, so a failure prints the offenders. Two tests compare a hash over the
 * tables instead, before and after the ledger posts again or between two fillings. The last two
 * tests work on databases of their own, because they fill or change them.
 */
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/data/Schema.h"
#include "support/Cells.h"
#include <QCryptographicHash>
#include <gmock/gmock.h>

namespace {

// Sorts each table by its key columns, so that equal rows give an equal hash whatever order the
// engine returns them in. The tab after each value keeps "ab", "c" apart from "a", "bc"; a null
// counts as empty text.
QByteArray Contents(Database& db)
{
    QCryptographicHash hash(QCryptographicHash::Sha1);
    for (const TableInfo& table : Schema::Get().Tables()) {
        QStringList keys;
        for (const ColumnInfo* c : table.Keys()) keys << Schema::Sql(c->name);
        QSqlQuery query = db.Run("select * from " + table.name + " order by " + keys.join(", "));
        const int columns = query.record().count();
        while (query.next())
            for (int i = 0; i < columns; ++i) hash.addData(query.value(i).toString().toUtf8() + '\t');
    }
    return hash.result();
}
}

class SampleBook : public sample::SampleTest {};
BOTH_ENGINES(SampleBook);

TEST_P(SampleBook, EveryReferencePointsToARow)
{
    for (const TableInfo& table : Schema::Get().Tables())
        for (const ColumnInfo& c : table.columns) {
            if (c.refTable.isEmpty()) continue;
            const QString name = Schema::Sql(c.name);
            // Nulls are left out on both sides. A null reference is allowed, and a single null in
            // the subquery would make "not in" unknown for the missing values and so hide them.
            EXPECT_EQ(RowsOf(db, "select distinct " + name + " from " + table.name + " where " + name + " is not null and " + name +
                                     " not in (select " + c.refColumn + " from " + c.refTable + " where " + c.refColumn + " is not null)"),
                      QStringList())
                << qPrintable(table.name + '.' + c.name);
        }
}

TEST_P(SampleBook, HasEveryKindOfPolicyAndDocument)
{
    using testing::IsSupersetOf;
    EXPECT_THAT(RowsOf(db, "select distinct Mode from PolicyProposal"), IsSupersetOf({"Y", "H", "Q", "M", "S", "E", "P"}));
    EXPECT_THAT(RowsOf(db, "select distinct PolicyStatus from PolicyProposal"), IsSupersetOf({"I", "L", "R", "E", "F", "M", "C", "S"}));
    EXPECT_THAT(RowsOf(db, "select distinct MaturityType from Maturity"), IsSupersetOf({"SB", "MA", "SU", "DT"}));
    EXPECT_THAT(RowsOf(db, "select distinct Type from InsuranceTransaction"),
                IsSupersetOf({"POL", "PDP", "CLA", "CON", "PLN", "PLD", "OTP", "OPD", "QUO", "PRO", "COM", "AGL"}));
    // Lower bounds rather than exact counts, so the book may grow; the last one asks for at least
    // 31 different plans.
    EXPECT_GT(db.Int("select count(*) from PremiumDeposit where BounceDate is not null"), 0);
    EXPECT_GT(db.Int("select count(*) from Proposal where PolicyPropInternalNo is not null"), 3);
    EXPECT_GT(db.Int("select count(*) from ProspectiveClient"), 10);
    EXPECT_GT(db.Int("select count(*) from Member where BirthDate is null and Age is not null"), 0);
    EXPECT_GT(db.Int("select count(distinct PlanInternalNo) from PolicyProposal"), 30);
}

TEST_P(SampleBook, NoChildActsForItselfAsNominee)
{
    EXPECT_EQ(db.Int("select count(*) from PolicyProposal where Nominee = Appointee"), 0);
    // Without this the check above could pass just because no policy has an appointee.
    EXPECT_GT(db.Int("select count(*) from PolicyProposal where Appointee <> ''"), 0);
}

// What the home page lists.
TEST_P(SampleBook, HasDuesOfTheLastMonthsAndTheNextWeeks)
{
    // Counts policies, not dues: one with three open dues in the range counts once. Both ends
    // belong to the range, so dues(1, 45) begins on the day after day and dues(-180, 0) ends with
    // day itself.
    const auto dues = [&](int from, int to) {
        return db.Int("select count(distinct d.PolicyPropInternalNo) from PremiumDue d join PolicyProposal p on p.PolicyPropInternalNo = "
                      "d.PolicyPropInternalNo "
                      "where AdjustAmount < PremiumAmount and PolicyStatus = 'I' and DueDate between :from and :to",
                      {{"from", day.addDays(from)}, {"to", day.addDays(to)}});
    };
    const int policies = db.Int("select count(*) from PolicyProposal");
    EXPECT_GT(dues(1, 45), policies / 10);
    EXPECT_GT(dues(-180, 0), policies / 10);
    // There is no lower end here, so overdue interest counts along with that of the next 45 days.
    EXPECT_GT(db.Int("select count(*) from LoanInterestDue where InterestPaymentInternalNo is null and DueDate <= :to", {{"to", day.addDays(45)}}),
              0);
    EXPECT_GT(
        db.Int("select count(*) from OtherPolicyPremium where OtherPremiumDepositInternalNo is null and DueDate <= :to", {{"to", day.addDays(45)}}),
        0);
}

TEST_P(SampleBook, IsWhatTheLedgerMakesOfItsDocuments)
{
    const auto keys = [&](const QString& sql) {
        ledger::Keys all;
        for (const QString& key : RowsOf(db, sql)) all.insert(key.toInt());
        return all;
    };
    // Has to be taken before the first posting, which may write to the tables. Equal hashes
    // afterwards show that the book holds what the ledger works out and that posting again changes
    // nothing.
    const QByteArray contents = Contents(db);
    const ledger::Keys policies = keys("select PolicyPropInternalNo from PolicyProposal");
    ledger::spPostPremiumDue(db, policies);
    ledger::PostLoans(db, policies);
    ledger::PostOtherPremiums(db, keys("select OtherPolicyInternalNo from OtherPolicy"));
    ledger::SetStatus(db);
    EXPECT_EQ(contents, Contents(db));
}

TEST_P(SampleBook, DepositsPayTheDuesTheySay)
{
    // Ends with the parenthesis that its users open, and refers to d, the deposit of the outer
    // query.
    const QString dues = " from PremiumDue where PremiumDepositInternalNo = d.PremiumDepositInternalNo)";
    // Rounding to 2 places keeps tiny differences of fractions from counting. The sum for a
    // deposit without dues is null and never differs, so such a deposit is found by its number of
    // instalments.
    EXPECT_EQ(RowsOf(db, "select ReceiptNo from PremiumDeposit d where BounceDate is null and (NoOfInstallment <> (select count(*)" + dues +
                             " or round(PremiumAmount - (select sum(PremiumAmount)" + dues + ", 2) <> 0)"),
              QStringList());
    EXPECT_EQ(RowsOf(db, "select DueDate from CommissionDetail c where not exists (select 1 from PremiumDue d where d.DueDate = c.DueDate "
                         "and d.PolicyPropInternalNo = c.PolicyPropInternalNo and d.PremiumDepositInternalNo is not null) and DueDate <> "
                         "(select Date from InsuranceTransaction where TransactionInternalNo = c.PolicyPropInternalNo)"),
              QStringList())
        << "only the first premium has no deposit";
}

TEST_P(SampleBook, DatesAreInOrder)
{
    // Lists the policies that meet a condition which must not occur; p is the policy, d its
    // transaction and m its holder. A comparison with a null date lists nothing, which is why a
    // missing birth date is asked for separately.
    const auto none = [&](const QString& condition) {
        EXPECT_EQ(RowsOf(db, "select PolicyNo from PolicyProposal p join InsuranceTransaction d on d.TransactionInternalNo = p.PolicyPropInternalNo "
                             "join Member m on m.MemberInternalNo = p.HolderInternalNo where " +
                                 condition),
                  QStringList())
            << qPrintable(condition);
    };
    none("d.Date <= m.BirthDate");
    none("m.BirthDate is null");
    none("LastUnPaidPremium < d.Date");
    none("exists (select 1 from PremiumDeposit x join InsuranceTransaction t on t.TransactionInternalNo = x.PremiumDepositInternalNo "
         "where x.PolicyPropInternalNo = p.PolicyPropInternalNo and (t.Date < d.Date or x.BounceDate < t.Date))");
    none("exists (select 1 from Maturity x join InsuranceTransaction t on t.TransactionInternalNo = x.MaturityInternalNo "
         "where x.PolicyPropInternalNo = p.PolicyPropInternalNo and t.Date < d.Date)");
    EXPECT_EQ(db.Int("select count(*) from Member where BirthDate > :today", {{"today", day}}), 0);
    EXPECT_EQ(db.Int("select count(*) from InsuranceTransaction where Date > :today and Type <> 'CON'", {{"today", day}}), 0);
}

TEST(SampleBookSeed, GivesTheSameBookAgain)
{
    // One clock covers all fillings, so a difference between the books comes from the arguments
    // and not from the day.
    const ClockAt clock(QDate(2024, 2, 29));
    TestDatabase one(Engine::BuiltIn);
    sample::FillSampleBook(*one, 8, 5);
    const QByteArray contents = Contents(*one);
    TestDatabase two(Engine::BuiltIn);
    sample::FillSampleBook(*two, 8, 6);
    // If the hash were equal here too, the equality below would prove nothing.
    EXPECT_NE(contents, Contents(*two));
    sample::FillSampleBook(*two, 8, 5);    // an earlier sample book may be replaced
    EXPECT_EQ(contents, Contents(*two));
}

TEST(SampleBookRefuses, ADatabaseWithSomebodysData)
{
    TestDatabase db(Engine::BuiltIn);
    // One row of somebody's own is enough for the refusal, and the failed call must leave no
    // families behind.
    db->Run("insert into Caption (CaptionInternalNo, ShortCaption, Caption1) values (900, 'Mine', 'Mine')");
    EXPECT_THROW(sample::FillSampleBook(*db, 1), DatabaseError);
    EXPECT_EQ(db->Int("select count(*) from Family"), 0);
}
