/*
 * Times the layout of a report of 10,000 rows, first against formatting the texts of its table,
 * then against the layout of 1,000 rows. Both reports are built before the clock starts and are
 * laid out again in each turn.
 */
#include "bench/Measure.h"
#include "platform/print/Pages.h"
#include "platform/print/Table.h"

// How long the pages of a long report take, against formatting its texts alone.
class Reports : public Bench {
protected:
    struct Line {
        int family, policy;
        QString name, number;
        QDate date;
        Money amount;
    };
    // A report of any size has the same widest texts and so the same columns.
    static std::shared_ptr<print::Report> Make(int rows)
    {
        std::vector<Line> lines;
        // Four rows make a family and two a policy; every fortieth row has a name in Devanagari.
        // The amounts shrink as the rows grow, about 6,000 each in 10,000 rows and 60,000 in
        // 1,000, so the totals keep the same number of digits.
        for (int i = 0; i < rows; ++i)
            lines.push_back({i / 4, i / 2, i % 40 ? "Ramesh Kulkarni " + QString::number(10'000 + i / 2) : "लता संजय भोसले",
                             QString::number(950'000'000 + i), QDate(2026, 1, 1).addDays(i % 365), 60'000'000 / rows + i % 10});
        std::vector<print::Column<Line>> columns = {{"Name", &Line::name, {}, print::Add::No, true}, {"Policy No", &Line::number}};
        for (int i = 0; i < 5; ++i) columns.push_back({"Date", &Line::date});
        for (int i = 0; i < 10; ++i) columns.push_back({"G.S.T.|Amount", &Line::amount, "#,0", print::Add::OncePerKey});
        auto report = std::make_shared<print::Report>(print::Report{"Dues", print::A4(QPageLayout::Landscape)});
        report->body = {print::MakeTable<Line>(lines, columns,
                                               {{.key = &Line::family, .name = &Line::name, .total = "Family Total"}, {.key = &Line::policy}},
                                               "Grand Total", &Line::policy)};
        return report;
    }
};
BOTH_ENGINES(Reports);

TEST_P(Reports, TenThousandRows)
{
    const auto large = Make(10'000), small = Make(1'000);
    std::vector<print::Pages> kept;    // as much of the one as of the other
    const auto time = [&](const std::shared_ptr<print::Report>& report, int times) {
        // The pages of the turn before are freed here, before the timing begins.
        kept.clear();
        return Time([&] {
            for (int i = 0; i < times; ++i) kept.push_back(LayOut(report));
        });
    };
    const print::Sheet& sheet = *large->body[0].table;
    // Added up and checked at the end, so that the compiler can't drop the formatting as work
    // without a result.
    qsizetype letters = 0;
    const auto texts = [&] {
        for (const auto& row : sheet.rows)
            for (size_t c = 0; c < row.size(); ++c) letters += print::ShownText(row[c].value, sheet.columns[c].format).size();
    };
    const auto pages = [&] { return time(large, 1); };
    Measure("pages of 10,000 rows, against their texts", Ratio(10, pages, texts), 8);
    ASSERT_GT(letters, 0);
    // Ten layouts of 1,000 rows, divided by ten, give the time of one. Even growth makes the ratio
    // 10; the limit of 12 fails when pages become dearer as the report gets longer.
    const auto fewPages = [&] { return time(small, 10) / 10; };
    Measure("pages of 10,000 rows, against 1,000 rows", Ratio(10, pages, fewPages), 12);
}
