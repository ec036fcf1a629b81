/*
 * Fills a book with 1,000 families and 10,000 yearly policies, posts their dues, and then times a
 * complete home page against the SQL of its premium list run alone. Both work on the same database
 * and the same day. The ratio may reach 3, and the row count left by the bare query shows that the
 * list was a long one.
 */
#include "bench/Measure.h"
#include "home/HomePage.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include <QApplication>

// What the agent waits for at every start: the home page with the premiums due, against reading the bare rows of its list.
class Home : public Bench {};
BOTH_ENGINES(Home);

TEST_P(Home, TenThousandPolicies)
{
    ApplyLook(*qApp);
    // The bare query below looks ahead by the same 30 days.
    WriteRegValue("Due", 30);
    constexpr int first = 1'000'000;
    const QDate today = QDate::currentDate();
    ledger::Keys keys;
    db->Transaction([&] {
        Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Kulkarni"}, {"AgencyCode", "1"}});
        for (int i = 1; i <= 1'000; ++i) {
            Put(*db, "Address",
                {{"AddressInternalNo", i}, {"Phone1", QString::number(200'000 + i)}, {"Cellular", QString::number(9'800'000'000 + i)}});
            Put(*db, "Family", {{"FamilyInternalNo", i}, {"Name", "Family " + QString::number(i)}, {"AddressInternalNo", i}});
            Put(*db, "Member", {{"MemberInternalNo", i}, {"Name", "Holder " + QString::number(i)}, {"FamilyInternalNo", i}});
            Put(*db, "Client", {{"MemberInternalNo", i}, {"OfficeAddressInternalNo", i}, {"PermanentAddressInternalNo", i}});
        }
        for (int i = 0; i < 10'000; ++i) {
            // The dates run from 30 days ahead to 334 days back. Those with i % 365 up to 210 fall
            // within the 180 days back and 30 ahead of the bare query: 27 full rounds of 211 and
            // the last 145 make 5,842 policies.
            const QDate unpaid = today.addDays(30 - i % 365);    // half of them are listed
            Put(*db, "InsuranceTransaction",
                {{"TransactionInternalNo", first + i}, {"Date", unpaid.addYears(-5)}, {"No", QString::number(i)}, {"Type", "POL"}});
            Put(*db, "PolicyProposal",
                {{"PolicyPropInternalNo", first + i},
                 {"PolicyNo", QString::number(first + i)},
                 {"HolderInternalNo", i / 10 + 1},
                 {"AgencyInternalNo", 1},
                 {"PlanInternalNo", 814},
                 {"Term", 20},
                 {"PremiumPayiTerm", 20},
                 {"Mode", "Y"},
                 {"Premium", 1'000 + i},
                 {"LastUnPaidPremium", unpaid}});
            keys.insert(first + i);
        }
    });
    ledger::spPostPremiumDue(*db, keys);

    ScreenWindows screens;
    // A new page each time, so building and destroying it are timed as well. Without processEvents
    // the time would end before the pending events of the window, such as painting, were handled.
    const auto page = [&] {
        HomePage home(*db, screens);
        home.resize(1600, 900);
        home.show();
        QApplication::processEvents();
    };
    const HomeList list = PremiumDueList();
    const QDate from = today.addDays(-180), to = today.addDays(30);
    int rows = 0;
    const auto bare = [&] {
        QSqlQuery query = db->Run(list.sql, {{"today", today},
                                             {"from", from},
                                             {"to", to},
                                             {"floor", today.addYears(-5)},
                                             {"remark", "All"},
                                             {"onlyLic", 0},
                                             {"ownAgencies", 0},
                                             {"noEcs", 0}});
        // `rows` restarts with each run and keeps the count of the last one for the assertion at
        // the end.
        for (rows = 0; query.next(); ++rows)
            for (int c = 0; c < 24; ++c) query.value(c);
    };
    Measure("home page opened over 10,000 policies", Ratio(9, page, bare), 3);
    ASSERT_GT(rows, 4'000);
}
