/*
 * Makes up data files and times their import. The first test analyses and saves 10,000 policies,
 * and holds the time against bare inserts of the resulting rows and against files a tenth as long.
 * The second only analyses, and compares people who share one vague address with the same people
 * in numbered flats.
 */
#include "import/Import.h"
#include "bench/Measure.h"
#include "platform/data/Schema.h"
#include "support/DataFile.h"

using namespace importing;

namespace {
// Writes number + 1 in base 20 with a syllable for each digit, lowest digit first. 0 gives ME, and
// 19, which becomes 20, gives RAME. Adding 1 keeps the name of 0 from being empty.
QString MadeUpName(int number)
{
    QString name;
    for (int rest = number + 1; rest; rest /= 20)
        name += QStringList(QString("RA ME SU NI KA LA VI JO PA TE SHA DE GU BA HI MO NA YA ZE CHO").split(' '))[rest % 20];
    return name;
}

// Four policies to a family of two, and every family in a flat of the same street.
QStringList MadeUpFile(int policies)
{
    QStringList text;
    for (int i = 0; i < policies; ++i) {
        // Days stop at 28, so each month has them. Policy 5 starts on 6 June 2013, is paid up to 6
        // June 2026 and is yearly. Its holder is person 2, NI PATIL, its nominee person 3, KA
        // PATIL, and both live in flat 1, since ^ 1 swaps the two of a pair.
        const QDate start(2008 + i % 15, 1 + i % 12, 1 + i % 28);
        const int months[] = {12, 6, 3, 12, 1};
        text << DataLine{.policyNo = QString::number(900'000'000 + i),
                         .holder = MadeUpName(i / 2) + " PATIL",
                         .add1 = QString("FLAT NO %1 SHANTI NIWAS").arg(i / 4),
                         .add2 = "STATION ROAD",
                         .birth = QDate(1960, 1, 1).addDays(i / 2),
                         .commencement = start,
                         .fup = start.addYears(2026 - start.year()),
                         .modeMonths = months[i % 5],
                         .nominee = MadeUpName(i / 2 ^ 1) + " PATIL"}
                    .Text();
    }
    return text;
}
}

class Import : public Bench {};
BOTH_ENGINES(Import);

TEST_P(Import, TenThousandPolicies)
{
    const auto import = [](const QStringList& file) { return Time([&] { SaveImport(Analyse(file, Layout::BuiltIn())); }); };
    const auto intoNewBook = [&](const QStringList& file) {
        // Not passed on to the import, but it has to live while the import runs. Each call gets an
        // empty book, so no policy is met a second time.
        const TestDatabase book(GetParam());
        return import(file);
    };
    const QStringList many = MadeUpFile(10'000), few = MadeUpFile(1'000);
    // This import fills `db`, whose rows the bare inserts copy later. The repeats go into books of
    // their own, and the least time of them all counts.
    double large = import(many);
    const auto tenThousand = [&] {
        const double time = intoNewBook(many);
        large = std::min(large, time);
        return time;
    };
    const auto thousand = [&] {
        // Ten small imports handle as many policies as one large one, and their mean is returned.
        // Linear growth would therefore give a ratio of 10, against a limit of 12.
        double all = 0;
        for (int i = 0; i < 10; ++i) all += intoNewBook(few);
        return all / 10;
    };
    const double growth = Ratio(3, tenThousand, thousand);
    ASSERT_EQ(db->Int("select count(*) from PolicyProposal"), 10'000);

    TestDatabase bareBook(GetParam());
    double bare = 0;
    for (const QString table : {"Address", "Family", "Member", "Client", "InsuranceTransaction", "PolicyProposal", "PremiumDue"}) {
        // Only the columns that hold something.
        QStringList columns;
        for (const ColumnInfo& column : Schema::Get().Find(table)->columns)
            if (column.start.isNull() || table == "PremiumDue")
                if (db->Int("select count(" + column.name + ") from " + table)) columns << column.name;
        std::vector<QVariantList> rows;
        for (QSqlQuery row = db->Run("select " + columns.join(", ") + " from " + table); row.next();) {
            rows.emplace_back();
            for (int i = 0; i < columns.size(); ++i) rows.back() << row.value(i);
        }
        // The rows were read beforehand, so just the inserts and their commit are timed.
        bare += Time([&] { bareBook->Transaction([&] { bareBook->Insert(table, columns, rows); }); });
    }
    Measure("import 10,000 policies against the bare inserts of their rows", large, bare, 3);
    Measure("import 10,000 policies against 1,000", growth, 12);
}

// Without the number of a house each is held against all others.
TEST_P(Import, PeopleOfOneWard)
{
    QStringList ward, flats;
    for (int i = 0; i < 3'000; ++i) {
        DataLine line{.policyNo = QString::number(900'000'000 + i),
                      .holder = MadeUpName(i) + ' ' + MadeUpName(i % 400),
                      .add1 = "WARD NO 5",
                      .birth = QDate(1960, 1, 1).addDays(i),
                      .nominee = MadeUpName(i ^ 1) + ' ' + MadeUpName((i ^ 1) % 400)};
        ward << line.Text();
        // The same person goes into both files, and nothing but this address differs.
        line.add1 = QString("FLAT NO %1 SHANTI NIWAS").arg(i);
        flats << line.Text();
    }
    // The returned function keeps a reference to the list, so it must be given a named list that
    // outlives it, not a temporary.
    const auto analyse = [](const QStringList& file) { return [&file] { Analyse(file, Layout::BuiltIn()); }; };
    Measure("analyse 3,000 people of one ward against 3,000 in flats", Ratio(3, analyse(ward), analyse(flats)), 5);
}
