/*
 * Puts a counting relay between the main window and the database server, then starts the program
 * and opens its home page and several records through it. Each action is measured by how far the
 * relay's counter rises, so the result does not depend on the speed of the machine. Connection
 * file and settings must be written before the window starts, because they lead it to the relay.
 */
#include "bench/Measure.h"
#include "fixtures/SampleBook.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "programs/MainScreens.h"
#include "shell/TfrmMain.h"
#include "support/Answers.h"
#include "support/Relay.h"
#include <QApplication>

// How often a desk asks its server. Over a slow line each question keeps the user waiting.
class Journeys : public Bench {};
INSTANTIATE_TEST_SUITE_P(On, Journeys, testing::Values(Engine::Server), [](const auto&) { return "PostgreSQL"; });

TEST_P(Journeys, OfOneAction)
{
    ApplyLook(*qApp);
    Answers answers;
    sample::FillSampleBook(*db, 60);
    Relay relay(db.Place());
    // Events are handled before the counter is read again, so questions asked while painting
    // belong to the action that caused them. Dividing by 1 makes the limit a plain number of
    // questions.
    const auto count = [&](const QString& action, double limit, const std::function<void()>& work) {
        const int before = relay.journeys;
        work();
        QApplication::processEvents();
        Measure(action + ", questions to the server", relay.journeys - before, 1, limit);
    };

    QFile connection(DataFolder() + "/office.ini");
    ASSERT_TRUE(connection.open(QIODevice::WriteOnly));
    connection.write("[General]\nServerName=" + relay.Place().server.toUtf8() + "\nDatabaseName=" + relay.Place().name.toUtf8() +
                     "\nOSAuthentic=True\n");
    // Closing writes out the buffered text, which has to be on disk before the window reads it.
    connection.close();
    WriteRegValue("ConnectionFile1", connection.fileName());
    WriteRegValue("LastVersionUsed", Database::Version);
    TfrmMain window(AddMainScreens);
    count("start", 40, [&] { window.Start(); });
    ASSERT_TRUE(Db().IsServer());

    ScreenWindows& screens = window.AllScreens();
    count("home page", 10, [&] { screens.Show("HomePage"); });
    const std::pair<const char*, const char*> records[] = {
        {"Policy", "select PolicyPropInternalNo from PolicyProposal order by 1"},
        {"Member", "select MemberInternalNo from Client order by 1"},
        {"Family", "select FamilyInternalNo from Family order by 1"},
        {"Quotation", "select QuotationInternalNo from QuotationDetail group by 1 order by count(*) desc, 1"},    // those of most plans
        {"PremiumDeposit", "select PremiumDepositInternalNo from PremiumDeposit order by 1 desc"},
    };
    for (const auto& [name, keys] : records) {
        std::vector<int> some;
        // Looked up outside `count`, so these questions are not charged to a record.
        for (QSqlQuery found = Db().Run(keys + QString(" limit 2")); found.next();) some.push_back(found.value(0).toInt());
        // The keys are used from the back: of 11 and 12, the first dialog shows 12 and the next
        // 11. The second visit thus repeats the screen but not the record, and each kind needs two
        // records in the sample book.
        for (const char* time : {"first", "next"}) {
            count(QString(time) + ' ' + name, 20, [&] {
                EntityDialog dialog(screens, *screens.Find(name));
                dialog.FormShowRecord(some.back());
                dialog.show();
                QApplication::processEvents();
            });
            some.pop_back();
        }
    }
}
