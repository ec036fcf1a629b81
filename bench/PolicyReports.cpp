/*
 * Times three reports on a filled book. The register is held against its query and the formatting
 * of its texts, the status report against its query and four plan calculations, and the commission
 * calendar against the same report on a book a tenth as large. Both books are filled before their
 * reports are timed, and the small one is open only while it is counted or measured.
 */
#include "bench/Measure.h"
#include "fixtures/SampleBook.h"
#include "platform/system/Today.h"
#include "reports/Settings.h"
#include "reports/commission/Reports.h"
#include "reports/common/Address.h"
#include "reports/common/Worth.h"
#include "reports/policies/Reports.h"

#include <QSqlRecord>

using namespace reports;

// The reports over a book of 10,000 policies, from the settings to the finished list. Laying out its pages is measured apart.
class PolicyReports : public Bench {
protected:
    const Values all{{"agencies", everything}, {"modes", "Y,H,Q,M,P,S,E"}, {"statuses", "I,L,R,E,F,M,C,S"}};

    // The least that a query must do: fetch every value.
    void Fetch(const QString& sql)
    {
        QSqlQuery rows = db->Run(sql);
        for (const int columns = rows.record().count(); rows.next();)
            for (int i = 0; i < columns; ++i) rows.value(i);
    }
    double Calendar(int times)
    {
        return Time([&] {
            for (int i = 0; i < times; ++i) Make(CommissionCalendar(), all);
        });
    }
};
BOTH_ENGINES(PolicyReports);

TEST_P(PolicyReports, TenThousandPolicies)
{
    sample::FillSampleBook(*db, 2'250);
    const int many = db->Int("select count(*) from PolicyProposal");
    ASSERT_GT(many, 9'500);
    // After a bulk fill PostgreSQL's planner has no fresh statistics until the tables are
    // analysed, and its plans could differ from run to run.
    if (db->IsServer()) db->Execute("analyze");

    print::Report report;
    const auto list = [&] { report = Make(PolicyRegister(), all); };
    // Reads the sheet that `list` has just made, which works because `Ratio` runs our side first
    // in each turn. It returns its own time, so finding the sheet is not counted.
    const auto listed = [&] {
        const print::Sheet& sheet = ListIn(report.body[0]);
        return Time([&] {
            Fetch("select " + PolicyColumns() + ", " + FirstUnpaid() + ", " + AddressColumns("Home", "Family") + FromPolicy() + OrderOf("F"));
            for (const auto& row : sheet.rows)
                for (size_t c = 0; c < row.size(); ++c) print::ShownText(row[c].value, sheet.columns[c].format);
        });
    };
    Measure("policy register, against its query and texts", Ratio(5, list, listed), 5);
    ASSERT_EQ(int(ListIn(report.body[0]).rows.size()), many);

    const QString sql = "select " + PolicyColumns() + ", " + Worth::Columns() + FromPolicy() + Worth::Joins() + OrderOf("F");
    Query query;
    std::vector<Worth> policies;
    // Worked out once, outside the timing: the bare side pays for the query and the four
    // calculations, not for building their arguments.
    for (const Row& row : query.Rows(sql))
        if (row.Text("PolicyStatus") != "S" && row.Text("PolicyStatus") != "C") policies.push_back(Worth::Of(row, Today()));
    const auto status = [&] { Make(PolicyStatus(), all); };
    const auto rules = [&] {
        Fetch(sql);
        for (const Worth& policy : policies) {
            policy.plan->CalcDeathClaimValue(policy.args);
            policy.plan->CalcVestedBonus(policy.args);
            policy.plan->CalcSurrenderValue(policy.args);
            policy.plan->CalcLoanAmount(policy.args);
        }
    };
    Measure("status report, against its query and the plan rules", Ratio(5, status, rules), 3);

    TestDatabase small(GetParam());    // the book that reports read while it is open
    sample::FillSampleBook(*small, 225);
    const int few = small->Int("select count(*) from PolicyProposal");
    small.Close();
    // Scaled to exactly 10,000 policies: a book of 9,800 has its time multiplied by about 1.02.
    const auto ofLarge = [&] { return Calendar(1) * 10'000 / many; };
    // Ten calendars take about as long as one of the large book. `Calendar` times only itself, so
    // opening and closing stay out. Time that grows evenly with the policies gives a ratio of 10,
    // and the limit of 12 leaves a fifth for noise.
    const auto ofSmall = [&] {
        small.Open();
        const double time = Calendar(10) / 10;
        small.Close();
        return time * 1'000 / few;
    };
    Measure("commission calendar of 10,000 policies, against 1,000", Ratio(8, ofLarge, ofSmall), 12);
}
