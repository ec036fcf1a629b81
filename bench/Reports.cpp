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
    static std::shared_ptr<print::Report> Make(int rows)
    {
        std::vector<Line> lines;
        for (int i = 0; i < rows; ++i)
            lines.push_back({i / 4, i / 2, i % 40 ? "Ramesh Kulkarni " + QString::number(i / 2) : "लता संजय भोसले", QString::number(950'000'000 + i),
                             QDate(2026, 1, 1).addDays(i % 365), 1'000 + i});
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
    // In turn, for as long and with as much kept as each other, so that a busy computer slows both alike.
    std::vector<print::Pages> kept;
    const auto time = [&](const std::shared_ptr<print::Report>& report, int times) {
        kept.clear();
        return Least(1, [&](int) {
            for (int i = 0; i < times; ++i) kept.push_back(LayOut(report));
        });
    };
    double layout = 1e9, ten = 1e9;
    for (int run = 0; run < 10; ++run) {
        layout = std::min(layout, time(large, 1));
        ten = std::min(ten, time(small, 10));
    }
    const print::Sheet& sheet = *large->body[0].table;
    qsizetype letters = 0;
    const double texts = Least(5, [&](int) {
        for (const auto& row : sheet.rows)
            for (size_t c = 0; c < row.size(); ++c) letters += print::ShownText(row[c].value, sheet.columns[c].format).size();
    });
    ASSERT_GT(letters, 0);
    Measure("pages of 10,000 rows, against their texts", layout, texts, 8);
    Measure("pages of 10,000 rows, against 1,000 rows", layout, ten / 10, 12);
}
