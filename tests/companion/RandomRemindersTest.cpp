/*
 * Makes, moves and deletes appointments at random and compares the reminders that the program
 * gives with a small model of its own. Type enters a time and an alarm and reckons the alarm
 * independently, Save stores the appointment and follows a refusal, and Happens picks what the
 * user does next. The map of Known holds what must still come by SMS or on the screen. Each step
 * moves the clock on, compares both kinds of reminder with the model, and only then changes
 * something.
 */
#include "communication/appointments/Appointment.h"
#include "companion/KeepingGateway.h"
#include "companion/Reminders.h"
#include "ledger/Ledger.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include <random>

// Some days over the end of a month, in which appointments are made, moved and deleted. Each has its reminder on the screen and by SMS once, from
// its alarm on. SEED=17 are other days.
class RandomReminders : public DatabaseTest {
protected:
    struct Known {
        QDateTime at, alarm;
        int place = 0;
        bool wantsSms = true, isShown = false, hasSms = false;
    };

    RandomReminders() { ledger::Attach(*db); }
    int Random(int below) { return int(dice() % unsigned(below)); }

    // Enters what the user types, and reckons its alarm by itself.
    void Type(Known& known)
    {
        static const std::map<QString, int> seconds{{"M", 60}, {"H", 3'600}, {"D", 86'400}};
        const QDateTime whole(now.date(), QTime(now.time().hour(), now.time().minute()));
        const QString type = QStringList{"M", "H", "D", "F"}[Random(4)];
        const int before = type == "D" ? Random(3) : type == "H" ? Random(30) : Random(90);
        // An appointment lies 1 to 4,000 minutes ahead, but its alarm may be over already: at
        // 09:00, one for 10:00 with two hours' notice has its alarm at 08:00.
        known.at = whole.addSecs(60 * (1 + Random(4'000)));
        known.alarm = type == "F" ? known.at.addSecs(-60 * Random(2'000)) : known.at.addSecs(-qint64(before) * seconds.at(type));
        const Row row = module.Set().Current();
        row["AppointmentDate"] = known.at.date();
        row["TimeOfDay"] = known.at.toString("HH:mm");
        row["AlarmType"] = type;
        row[type == "F" ? "AlarmOn" : "AlarmBefore"] = type == "F" ? QVariant(known.alarm) : QVariant(before);
    }
    void Save(Known& known)
    {
        const Row row = module.Set().Current();
        // Each save gets a new place, so a reminder tells which state of the appointment it was
        // made from. An old "P1" that arrives after the second save doesn't match the expected
        // "P2".
        row["Place"] = "P" + QString::number(++known.place);
        row["SendSMS"] = known.wantsSms;
        const QString refusal = RefusalOf([&] { module.FormSave(); });
        if (!refusal.isEmpty()) {
            EXPECT_EQ(refusal, "The alarm time is over, so no SMS can remind you");
            EXPECT_LE(known.alarm, now);
            // The model gives up the SMS together with the form, or it would wait for one that
            // nobody has queued.
            row["SendSMS"] = known.wantsSms = false;
            module.FormSave();
        }
        module.FormShowRecord(module.Key());
        module.entity.saved(module.Set().Current());
        known.isShown = false;    // As it was saved, it has its alarm again.
    }
    void Happens()
    {
        if (all.empty() || Random(3) == 0) {
            module.FormRefresh();
            const Row row = module.Set().Current();
            row["AppWith"] = "Other";
            row["Name"] = "A";
            row["MobileNo"] = "9800000001";
            Known known;
            Type(known);
            Save(known);
            all[module.Key().toInt()] = known;
            return;
        }
        const auto one = std::next(all.begin(), Random(int(all.size())));
        module.FormShowRecord(one->first);
        if (Random(5) == 0) {
            module.FormDelete();
            all.erase(one);
            return;
        }
        // About half of the changes keep the time. Then hasSms stays as it is, since a reminder
        // that has gone must not come again for the same alarm.
        if (Random(2)) {
            one->second.wantsSms = true;
            one->second.hasSms = false;
            Type(one->second);
        }
        Save(one->second);
    }

    // Without SEED the variable reads as 0, so a plain run repeats the same days.
    std::mt19937 dice{unsigned(qEnvironmentVariableIntValue("SEED"))};
    QDateTime now{QDate(2027, 1, 29), QTime(9, 0)};
    ClockAt clock{now};
    KeepingGateway gateway;
    Answers answers;
    FormFiller screens;
    EntityModule module{*db, appointments::Appointment()};
    std::map<int, Known> all;
};
BOTH_ENGINES(RandomReminders);

TEST_P(RandomReminders, ComeOnceFromTheirAlarmOn)
{
    int shownInAll = 0, sentInAll = 0;
    for (int step = 0; step < 120 && !HasFailure(); ++step) {
        now = now.addSecs(60 * (1 + Random(120)));
        const ClockAt then(now);
        QStringList arrived, due;
        // Arrivals are compared before Happens changes anything, so a step judges what the last
        // one left. The text is cut at " at ", which leaves a place and a time such as "P2 on
        // 30-01-2027 10:00".
        for (const KeepingGateway::Sms& sms : gateway.Deliver(now)) arrived << sms.text.section(" at ", 1);
        for (auto& [key, known] : all)
            if (known.wantsSms && !known.hasSms && known.alarm <= now) {
                due << QString("P%1 on ").arg(known.place) + known.at.toString("dd-MM-yyyy HH:mm");
                known.hasSms = true;
            }
        std::ranges::sort(arrived);
        std::ranges::sort(due);
        EXPECT_EQ(arrived, due) << qPrintable(now.toString());
        sentInAll += int(due.size());

        QStringList listed, expected;
        screens.fill = [&](EntityModule& form) {
            for (const Row& row : form.Set("due").Rows()) listed << row.Text("Place") + row.Text("AppointmentDT");
        };
        companion::ShowDueReminders(*db, screens);
        // A reminder is on the screen from its alarm to the time of the appointment, both
        // included. The SMS above has no such end.
        for (auto& [key, known] : all)
            if (!known.isShown && known.alarm <= now && now <= known.at) {
                expected << QString("P%1").arg(known.place) + known.at.toString("dd/MM/yyyy HH:mm");
                known.isShown = true;
            }
        std::ranges::sort(listed);
        std::ranges::sort(expected);
        EXPECT_EQ(listed, expected) << qPrintable(now.toString());
        shownInAll += int(listed.size());
        Happens();
    }
    // Without these a throw of the dice in which hardly anything falls due would pass by comparing
    // empty lists.
    EXPECT_GT(shownInAll, 10);
    EXPECT_GT(sentInAll, 2);
}
