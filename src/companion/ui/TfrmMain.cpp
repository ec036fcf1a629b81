#include "companion/ui/TfrmMain.h"
#include "communication/sms/Queue.h"
#include "companion/Posting.h"
#include "companion/Reminders.h"
#include "companion/Schedule.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/Schema.h"
#include "platform/data/Version.h"
#include "platform/forms/TfrmBase.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/system/Ask.h"
#include "platform/system/Running.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "session/Login.h"
#include "shell/PageStack.h"

namespace companion {
namespace {
void ExplainOptIn()
{
    const QString number = sms::Setting("OptInNumber");
    Refuse(number.isEmpty(), "Please enter the opt-in number of the gateway in the SMS setting");
    ask->Say(Tr("Inorder to register a mobile no, ") + '\n' + Tr("Send the below mentioned message from the mobile to %1").arg(number) + " \nSTART " +
             sms::Gateway(sms::NewGateway).Sender());
}

bool HasTodaysColumns(Database& db)
{
    bool hasAll = false;
    db.Transaction([&] {
        hasAll = db.Attempt([&] {
            for (const TableInfo& table : Schema::Get().Tables()) {
                QStringList columns;
                for (const ColumnInfo& column : table.columns) columns << Schema::Sql(column.name);
                db.Run("select " + columns.join(", ") + " from " + table.name + " where 1 = 0");
            }
        });
    });
    return hasAll;
}

void CheckVersion(Database& db)
{
    const Money version = db.Amount("select Version from Setting");
    Refuse(PlaceOfVersion(version) < 112,
           QString("Minium Database Ver 2.112 is required to run Trivenska Plus. Your current Database ver is %1. Please Restore the "
                   "Database of version 2.112 to run Trivenska Properly")
               .arg(version.ToText()));
    // The lists read columns that an older book gets with its upgrade.
    if (version != Money::FromText(Database::Version) && !HasTodaysColumns(db)) db.CheckVersion();
}
}

TfrmMain::TfrmMain(const AddScreensTo& addScreens) : TfrmBaseMain("Trivenska Plus", "companion-menus.tsv")
{
    screens.Add(SMSSchedule());
    screens.Add(SMSScheduleHistory());
    screens.Add(Screens::Tool{"PostSchedules", [](Screens& all) {
                                  const sms::Outcome outcome = PostSchedules(Db(), all);
                                  outcome.Tell(Tr("%1 message(s) went out").arg(outcome.sent), "No SMS was due");
                              }});
    screens.Add(Screens::Tool{"HowToRegister", [](Screens&) { ExplainOptIn(); }});
    screens.Add(Screens::Tool{"Trivenska", [](Screens&) { ActivateOrLaunch(mainProgram); }});
    Build(addScreens);
    minute.setSingleShot(true);
    minute.setTimerType(Qt::PreciseTimer);
    connect(&minute, &QTimer::timeout, this, &TfrmMain::PollReminders);
    AwaitNextMinute();
    connect(qApp, &QGuiApplication::applicationStateChanged, this, [this](Qt::ApplicationState state) {
        if (state == Qt::ApplicationActive) Try([this] { FollowOtherPrograms(); });
    });
}

// The list in sight may show what the main program has changed meanwhile.
void TfrmMain::FollowOtherPrograms()
{
    if (!db || !pages->Active() || QApplication::activeModalWidget() || net::Waiting()) return;
    db->Hear();
    if (std::exchange(outdated, false)) pages->Active()->Reload();
}

std::unique_ptr<Database> TfrmMain::Connect(const QString& user, const QString& password)
{
    std::unique_ptr<Database> opened = OpenDatabase(user, password, Database::AnyVersion);
    CheckVersion(*opened);
    return opened;
}

void TfrmMain::LoggedIn()
{
    db->OnSave(this, [this](const Changes&) { outdated = true; });
    Try([this] { BeginDay(); });
}

// A day that could not begin, since the server is away, is tried again.
void TfrmMain::BeginDay()
{
    const QDate before = std::exchange(day, Today());
    try {
        lastQueued = LastQueued();
        db->Hear();    // The statuses of the policies follow the day.
        CheckSMSValidity(*db);
        PostSchedules(*db, screens, Upload::InBackground);
        lastQueued = LastQueued();
    } catch (const DatabaseError&) {
        day = before;
        throw;
    }
}

int TfrmMain::LastQueued() const { return db->Int("select max(SMSID) from SMSQueue"); }

// What a desk without an account has queued since the last look. What fails waits for the next posting.
void TfrmMain::SendForOthers()
{
    const int before = std::exchange(lastQueued, LastQueued());
    if (lastQueued > before && sms::Gateway(sms::NewGateway).IsSet())
        sms::UploadInBackground(*db, {"Remark is null and SMSID > :before", {{"before", before}}});
}

bool TfrmMain::MayExit()
{
    const int left = sms::LeftInBackground();
    return !left || ask->MayLose(QString("%1 message(s) are still being sent. Those that are left wait until the program is started again. Do you "
                                         "want to exit?")
                                     .arg(left));
}

// The timer keeps to the clock, so that no minute is passed over.
void TfrmMain::AwaitNextMinute() { minute.start(60'500 - Now().time().msecsSinceStartOfDay() % 60'000); }

// For what the timer does. While the server is away it would fail every minute, so it gives its refusal back, for the window to tell without a
// message.
QString TfrmMain::Unasked(const std::function<void()>& work)
{
    QString refusal;
    Try([&] {
        try {
            work();
        } catch (const DatabaseError& error) {
            refusal = Tr(error.message);
            hasAnotherBook |= dynamic_cast<const AnotherBook*>(&error) != nullptr;
        }
    });
    return refusal;
}

// A dialog may stand open for days with nobody there, those of this function too. The messages that need no confirmation go all the same.
void TfrmMain::PollReminders()
{
    if (net::Waiting()) return minute.start(1'000);
    AwaitNextMinute();
    if (!db) return;
    QString refusal;
    if (pages->Active())
        refusal = Unasked([this] {
            if (day == Today()) {
                SendForOthers();
            } else if (!QApplication::activeModalWidget()) {
                BeginDay();
                FollowOtherPrograms();
            } else if (unaskedDay != Today()) {
                db->Hear();
                PostUnasked(*db);
                unaskedDay = Today();
            }
        });
    if (std::exchange(isReminding, true)) return;
    const QString ofReminders = Unasked([this] { ShowDueReminders(*db, screens); });
    isReminding = false;
    ShowNotice(refusal.isEmpty() ? ofReminders : refusal);
    // What is typed into a dialog can't be saved any more, but its user may want to read it.
    if (std::exchange(hasAnotherBook, false) && !QApplication::activeModalWidget())
        Try([this, place = db->Place()] { Login(place.user, place.password); });
}

}
