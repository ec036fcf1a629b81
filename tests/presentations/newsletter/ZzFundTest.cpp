/*
 * Prints a newsletter for two unit-linked lines with many optional sections switched on, and
 * writes it as a spreadsheet and a PDF to a folder under /tmp. It expects nothing of the result;
 * the pages are there to be looked at.
 */
#include "presentations/OfferBook.h"
#include "presentations/newsletter/Newsletter.h"
#include "lines/Checks.h"
#include "lines/Offers.h"
#include <QDir>
class ZzFund : public OfferBook {};
INSTANTIATE_TEST_SUITE_P(On, ZzFund, testing::Values(Engine::BuiltIn));
TEST_P(ZzFund, Speak)
{
    auto one = UnitLinked(), two = Priced(835, 10, 10, 3'00'000, client, 30'000);
    const auto funds = lines::FundsOfPlan(835);
    for (auto& f : funds) std::cerr << f.first.toStdString() << " " << f.second.toString().toStdString() << "\n";
    // Puts the second line into another fund than the first one listed, if the plan has more than
    // one.
    if (funds.size() > 1) two.FundInternalNo = funds[1].second.toInt();
    const int q = Quote({one, two});
    // The folder has to exist before the two files are written.
    QDir().mkpath("/tmp/desk/taxes-x");
    for (const char* lang : {"ENG"}) {
        const auto report = std::make_shared<const print::Report>(OpenReport(presentations::MultiPlanPresentation(), {{"record", q}, {"SurrenderValueList", true}, {"reinvestmentRate", 7}, {"loanRate", 9}, {"srpBreakevenInterest", true}, {"srpLicVsPPF", true}, {"srpLicVsMarket", true}, {"srpEarlyDeath", true}, {"srpCommissionDetail", true}}).Make());
        const print::Pages pages = print::LayOut(report);
        print::Write(pages, QString("/tmp/desk/taxes-x/news%1.xls").arg(lang));
        print::Write(pages, QString("/tmp/desk/taxes-x/news%1.pdf").arg(lang));
    }
}
