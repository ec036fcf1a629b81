#include "core/Modes.h"
#include "fixtures/SampleBook.h"
#include "import/Import.h"
#include "ledger/Ledger.h"
#include "platform/data/Dates.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/DataFile.h"
#include "support/TestDatabase.h"
#include <random>

using namespace importing;

namespace {
// A policy of the book as the insurer's files tell it.
struct Sold {
    DataLine line;
    int payingYears = 0;
    QString mode{};
    QString Text() const
    {
        return line.Text()
            .replace(174, 2, QString::number(payingYears).rightJustified(2, '0'))
            .replace(184, 2, mode == "P" ? "00" : line.Text().mid(184, 2));
    }
};

// The sample book has policies of many plans and in all states, with deposits, loans and claims.
class OwnBook : public testing::Test {
protected:
    OwnBook()
    {
        sample::FillSampleBook(*db, 60);
        QSqlQuery row = db->Run(
            "select PolicyNo, m.Salutation || ' ' || m.Name, a.Add1, a.Add2, a.Add3 || ' ' || a.City, a.Zip, Nominee, g.AgencyCode, p.Mode, "
            "m.BirthDate, t.Date, LastUnPaidPremium, PlanInternalNo, Term, PremiumPayiTerm, SumAssured, Premium from PolicyProposal p "
            "join Member m on MemberInternalNo = HolderInternalNo join InsuranceTransaction t on TransactionInternalNo = PolicyPropInternalNo "
            "join Agency g on g.AgencyInternalNo = p.AgencyInternalNo join Family f using (FamilyInternalNo) "
            "join Address a on a.AddressInternalNo = f.AddressInternalNo order by PolicyPropInternalNo");
        const auto text = [&](int column) { return row.value(column).toString().toUpper(); };
        const auto date = [&](int column) { return Normal(Type::Date, row.value(column)).toDate(); };
        const auto number = [&](int column) { return row.value(column).toInt(); };
        while (row.next()) {
            const bool isPaid = !date(11).isValid() && text(8) != "P";
            sold.push_back({{.policyNo = text(0),
                             .holder = text(1),
                             .add1 = text(2),
                             .add2 = text(3),
                             .add3 = text(4),
                             .pin = text(5),
                             .birth = date(9),
                             .commencement = date(10),
                             .fup = isPaid ? date(10).addYears(number(14)) : date(11),
                             .plan = number(12),
                             .term = number(13),
                             .modeMonths = GetModeMonths(text(8)),
                             .sumAssured = number(15),
                             .paise = int(std::lround(row.value(16).toDouble() * 100)),
                             .nominee = text(6),
                             .agency = text(7)},
                            number(14),
                            text(8)});
        }
    }
    WorkBook Read(QDate savedOn = {}) const
    {
        QStringList lines;
        for (const Sold& policy : sold) lines << policy.Text();
        WorkBook book = Analyse(lines, Layout::BuiltIn(), {.savedOn = savedOn});
        for (PolicyChange& change : book.changes) change.GoBack = change.Convert = true;    // Each file knows of all deposits.
        return book;
    }

    int UpTo(unsigned n) { return int(dice() % n); }
    // What a later file may say of a policy: premiums paid or unpaid again, another premium or sum, another mode.
    void Change(Sold& policy)
    {
        DataLine& line = policy.line;
        const QDate end = line.commencement.addYears(policy.payingYears);
        const int what = UpTo(6);
        if (what == 1 || what == 3) line.paise += line.paise < 50'000 || UpTo(2) ? 10'000 : -10'000;    // so that former premiums come back
        if (what == 3) {                                                                                // A new sum comes with a new premium.
            line.sumAssured = 50'000 * (1 + UpTo(20));
            line.paise += 10'000 * db->Int("select count(*) from PolicyProposal where PolicyNo = :no and Premium = :premium",
                                           {{"no", line.policyNo}, {"premium", line.paise / 100.0}});
        }
        if (what == 2) {    // Another mode begins with a year of the policy.
            const std::pair<QString, int> modes[] = {{"Y", 12}, {"H", 6}, {"Q", 3}, {"S", 1}};
            const auto& [mode, months] = modes[UpTo(4)];
            line.paise = line.paise / line.modeMonths * months + 100;
            policy.mode = mode;
            line.modeMonths = months;
            line.fup = std::min(end, line.commencement.addYears(WholeYears(line.commencement, line.fup) + 1));
            return;
        }
        const int months = MonthsBetween(line.commencement, line.fup) + (UpTo(6) - 2) * line.modeMonths;
        if (const QDate next = line.commencement.addMonths(months); months >= 0 && next <= end) line.fup = next;
    }
    void KeepOnlyOpen()
    {
        std::erase_if(sold, [this](const Sold& policy) {
            return !db->Int(
                "select count(*) from PremiumDue join PolicyProposal using (PolicyPropInternalNo) where PolicyNo = :no and PolicyStatus not in "
                "('C', 'S', 'M') and PremiumAmount > AdjustAmount",
                {{"no", policy.line.policyNo}});
        });
    }
    // Dues that are unpaid before the day, or paid from its month on.
    int DuesOtherThan(const QString& policyNo, QDate fup)
    {
        return db->Int("select count(*) from PremiumDue join PolicyProposal using (PolicyPropInternalNo) where PolicyNo = :no and "
                       "((DueDate < :month and PremiumAmount > AdjustAmount) or (DueDate >= :month and AdjustAmount > 0))",
                       {{"no", policyNo}, {"month", fup.addDays(1 - fup.day())}});
    }

    const ClockAt clock{QDate(2026, 12, 26)};
    Answers answers;
    TestDatabase db{Engine::BuiltIn};
    std::mt19937 dice{unsigned(qEnvironmentVariableIntValue("SEED"))};
    std::vector<Sold> sold;
};
}

TEST_F(OwnBook, HasNothingToLearnOfItsOwnPolicies)
{
    const WorkBook book = Read();
    EXPECT_EQ(book.errors, QStringList());
    EXPECT_EQ(book.unchanged, std::ssize(sold));
    const QStringList before = AllCells(*db);
    EXPECT_FALSE(SaveImport(book));
    EXPECT_EQ(Difference(AllCells(*db), before), "");
}

// Later files bring other dates, premiums and modes; cheques come back, also several at once. Then the book says what the file says, and the same
// file has nothing new. A file without a day may be older than the terms that the one before has brought. SEED=7 brings others.
TEST_F(OwnBook, SaysWhatTheLatestFileSays)
{
    for (int file = 1; file <= 4; ++file) {
        KeepOnlyOpen();
        for (Sold& policy : sold) Change(policy);
        SaveImport(Read(Today()));
        const WorkBook again = Read(Today());
        EXPECT_EQ(again.errors, QStringList());
        for (const PolicyChange& left : again.changes) ADD_FAILURE() << "file " << file << " still changes " << qPrintable(left.record.policyNo);
        for (const auto& [line, payingYears, mode] : sold) {
            EXPECT_EQ(DuesOtherThan(line.policyNo, line.fup), 0)
                << "file " << file << ": " << qPrintable(line.policyNo) << " is not unpaid from " << qPrintable(line.fup.toString("MM/yyyy"));
            EXPECT_EQ(db->Int("select SumAssured from PolicyProposal where PolicyNo = :no", {{"no", line.policyNo}}), line.sumAssured)
                << "file " << file << ": " << qPrintable(line.policyNo);
        }
    }
}

// Whose tick the user clears keeps its terms. What the file says of its payments holds all the same.
TEST_F(OwnBook, KeepsTheTermsThatTheUserHasNotTaken)
{
    // Earlier conversions come and go with the dates that are paid.
    const auto terms = [this](const QString& no) {
        const QString conversions = "(select count(*) from Conversion c where c.PolicyPropInternalNo = p.PolicyPropInternalNo)";
        return RowsOf(*db, "select " + conversions + ", case " + conversions + " when 0 then Premium end, case " + conversions +
                               " when 0 then Mode end, case " + conversions +
                               " when 0 then SumAssured end, Term, PremiumPayiTerm, PlanInternalNo from PolicyProposal p where PolicyNo = '" + no +
                               "'");
    };
    for (int file = 1; file <= 3; ++file) {
        KeepOnlyOpen();
        for (Sold& policy : sold) Change(policy);
        WorkBook book = Read();
        std::map<QString, QStringList> kept;
        for (PolicyChange& change : book.changes)
            if (change.HasNewTerms() && UpTo(2)) {
                change.Convert = false;
                kept[change.record.policyNo] = terms(change.record.policyNo);
            }
        EXPECT_GT(kept.size(), 5U);
        SaveImport(book);
        for (const PolicyChange& change : book.changes) {
            const QString no = change.record.policyNo;
            const auto before = kept.find(no);
            SCOPED_TRACE(QString("file %1: %2 from %3").arg(file).arg(no, change.record.FUP.toString("MM/yyyy")).toStdString());
            EXPECT_EQ(terms(no), before == kept.end() ? terms(no) : before->second);
            // Who goes back before a conversion has his former mode again.
            const QString mode = db->Value("select Mode from PolicyProposal where PolicyNo = :no", {{"no", no}}).toString();
            const bool keepsDues = change.Convert || change.NewMode() == mode;
            EXPECT_EQ(keepsDues ? DuesOtherThan(no, change.record.FUP) : 0, 0);
        }
    }
}
