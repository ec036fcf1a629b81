/*
 * Plays an office's book day by day with seeded dice and holds what the gateway delivers against
 * what the book says at that moment. The fixture keeps its own picture beside the database: which
 * schedules are on, how early they tell, who is dead or deleted, and what has been told. In a day,
 * changes to the book and the schedules come first, then the posting, then the delivery. Arrives
 * rejects a message that is false or comes twice, and NobodyIsLeftOut looks for those that should
 * have come. With restores, the picture goes back together with the book, and restores that are
 * cut short must leave the book as it was.
 */
#include "backup/Restore.h"
#include "backup/Snapshot.h"
#include "backup/archive/TBackupFile.h"
#include "backup/engines/SqliteFile.h"
#include "communication/sms/SmsScreens.h"
#include "companion/KeepingGateway.h"
#include "companion/Posting.h"
#include "companion/Schedule.h"
#include "ledger/Deletes.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Claims.h"
#include "support/Desk.h"
#include "support/Refusal.h"
#include "support/Relay.h"
#include "support/TestDatabase.h"
#include "upgrade/steps/Operations.h"
#include "upgrade/steps/Toolkit.h"
#include <QThread>
#include <random>

// An office of twelve couples. Each morning, and on some evenings, something happens in the book. The companion posts the schedules at half past
// nine, and at ten the gateway delivers what is for that day. Each client has a policy with a premium every quarter, of which he is reminded three
// days before, a loan with interest every half-year, of which he is reminded two days before, and another policy that matures, of which he hears
// 25 days before. The lists of all these begin later. SEED=17 is another year. In odd ones the companion sometimes stands still for days; its
// schedules make up for that. Where SEED % 3 is 2, the reminders of premiums wait until the user confirms them, for which he doesn't have the time
// every day.
class YearOfSchedules : public DatabaseTest {
protected:
    // An odd number and the next even one are a couple, so this must stay even. It must also stay
    // below 100, or the new numbers in HappensInTheBook could meet those of another client.
    static constexpr int clients = 24;
    static inline const QDate start{2027, 1, 1};
    // What Enter puts into a new schedule. The column named by date is also the placeholder in the
    // message, and daysBefore is the shortest lead, to which HappensToASchedule may add.
    struct Kind {
        const char* type;
        int list;
        const char* date;
        int daysBefore;
    };
    // The key is the letter with which a message of this kind begins, so Arrives finds the kind
    // again from nothing but the text.
    static inline const std::map<QChar, Kind> all{{'W', {"W", 2, "Date", 0}},       // wishes for birthdays
                                                  {'A', {"W", 3, "Date", 0}},       // and for wedding anniversaries
                                                  {'P', {"P", 1, "DueDate", 3}},    // premiums
                                                  {'L', {"L", 5, "DueDate", 2}},    // interest on loans
                                                  {'C', {"C", 4, "MaturityDate", 25}}};
    static inline const QString kinds = "WAPLC";
    static bool IsWish(QChar kind) { return kind == 'W' || kind == 'A'; }
    bool IsConfirmed(QChar kind) const { return confirms && kind == 'P'; }

    YearOfSchedules()
    {
        // The numbers are derived from the client's: his first policy has his own, the loan 100
        // more, the maturing policy 200 more. The queries further down rely on this instead of
        // joining tables.
        for (int key = 1; key <= clients; ++key) {
            const int family = (key + 1) / 2;
            // Clients 1 and 2 both get family 1, so the family and its address are entered with
            // the odd one, before either member refers to them, or at least before the second
            // does.
            if (key % 2) {
                Put(*db, "Address", {{"AddressInternalNo", 100 + family}});
                Put(*db, "Family", {{"FamilyInternalNo", family}, {"AddressInternalNo", 100 + family}});
            }
            Put(*db, "Address", {{"AddressInternalNo", key}, {"Cellular", QString::number(9'800'000'000 + key)}});
            // Steps of 15 days spread the birthdays over the year: client 1 has his on 16 January,
            // client 24 on 27 December.
            Put(*db, "Member",
                {{"MemberInternalNo", key},
                 {"Name", "C" + QString::number(key)},
                 {"FamilyInternalNo", family},
                 {"ActualBirthDate", start.addYears(-40).addDays(15 * key)},
                 {"InUse", true}});
            Put(*db, "Client",
                {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", key}, {"WeddingAnniversary", start.addYears(-9).addDays(29 * family)}});
            const QDate commenced = start.addYears(-3).addDays(4 * key);
            Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", commenced}});
            Put(*db, "PolicyProposal",
                {{"PolicyPropInternalNo", key},
                 {"PolicyNo", QString::number(key)},
                 {"HolderInternalNo", key},
                 {"PlanInternalNo", 14},
                 {"Mode", "Q"},
                 {"PremiumPayiTerm", 20},
                 {"PolicyStatus", "I"},
                 {"LastUnPaidPremium", commenced.addYears(3)},
                 {"SendPremiumDueReminderSMS", true}});
            // Client 1 has premiums on 5 January, April, July and October 2027 and on 5 January
            // 2028. The fifth lies beyond the year, so that reminders still have something ahead
            // at its end. The numbers rise with the dates, 10 to 14 for client 1, and
            // HappensInTheBook finds the next premium by the lowest number.
            for (int quarter = 0; quarter < 5; ++quarter)
                Put(*db, "PremiumDue",
                    {{"PremiumDueInternalNo", 10 * key + quarter},
                     {"PolicyPropInternalNo", key},
                     {"DueDate", commenced.addMonths(36 + 3 * quarter)},
                     {"PremiumAmount", 1000},
                     {"AdjustAmount", 0}});
            Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 100 + key}, {"Date", start.addMonths(-9)}});
            Put(*db, "Loan", {{"LoanInternalNo", 100 + key}, {"PolicyPropInternalNo", key}, {"Amount", 10'000}});
            // Three dates half a year apart, for client 1 on 6 January and 6 July 2027 and 6
            // January 2028. Here too the lowest number is the earliest date.
            for (int half = 0; half < 3; ++half)
                Put(*db, "LoanInterestDue",
                    {{"LoanInterestDueInternalNo", 10 * key + half},
                     {"LoanInternalNo", 100 + key},
                     {"DueDate", start.addDays(5 * key).addMonths(6 * half)},
                     {"Amount", 475}});
            // The policy began 20 years before this day and has a term of 20. The same day is put
            // into LastUnPaidPremium, from which OccasionsOf reads the maturity.
            const QDate matures = start.addDays(15 * key);
            Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 200 + key}, {"Date", matures.addYears(-20)}});
            Put(*db, "PolicyProposal",
                {{"PolicyPropInternalNo", 200 + key},
                 {"PolicyNo", QString::number(200 + key)},
                 {"HolderInternalNo", key},
                 {"PlanInternalNo", 14},
                 {"Mode", "Y"},
                 {"Term", 20},
                 {"PremiumPayiTerm", 20},
                 {"SumAssured", 100'000},
                 {"Premium", 5'000},
                 {"PolicyStatus", "I"},
                 {"LastUnPaidPremium", matures}});
        }
        // The lead and the row of the template must be there before Enter, which reads the one and
        // opens the other.
        for (const QChar kind : kinds) {
            daysBefore[kind] = all.at(kind).daysBefore;
            Put(*db, "SMS", {{"SMSInternalNo", TemplateOf(kind)}, {"Name", QString(kind)}, {"SMSGroupInternalNo", 2}});
            Enter(kind);
        }
    }

    void Passes(int months, bool withRestores);
    // From 0 to below - 1; below must be positive. Each call moves the dice on, so one call more
    // or less anywhere gives another year for the same SEED.
    int Random(int below) { return int(dice() % unsigned(below)); }
    void Note(const QString& what) { log << today.toString("d MMM ") + what; }

    // Changes a schedule through its form, as the user would, and brings the picture up to date. A
    // key of 0 in schedules means there is none yet, and then a new one is entered.
    void Edit(QChar kind, const Values& values)
    {
        EntityModule module(*db, companion::SMSSchedule());
        schedules[kind] ? module.FormShowRecord(schedules[kind]) : module.FormRefresh();
        for (const auto& [column, value] : values) module.Set().Current().Set(column, value);
        module.FormSave();
        if (schedules[kind]) module.entity.saved(module.Set().Current());
        // The exchange gives the former key, 0 for a new schedule, and stores the present one. It
        // has to come before HasEnded, which looks the schedule up by that key.
        const bool isNew = !std::exchange(schedules[kind], module.Key().toInt());
        // One that has ended still counts as on, because Arrives would otherwise reject the
        // messages of its last run.
        isOn[kind] = module.Set().Current().Bit("IsActive") || HasEnded(kind);
        if (isNew || !isOn[kind]) toTell[kind].clear();    // What waited went with it.
    }
    // Gives for instance "P7 {MemberInternalNo} {DueDate}". The letter is the kind, the second
    // word the client, and the rest the date; Arrives and KindAndMember take the text apart by
    // these places. A wish carries no date, so the day on which it arrives has to stand for it.
    // The rising version makes a message with an old text recognizable.
    Values Text(QChar kind)
    {
        return {{"SMSMessage",
                 kind + QString::number(++version) + " {MemberInternalNo}" + (IsWish(kind) ? QString() : QString(" {%1}").arg(all.at(kind).date))}};
    }
    bool HasEnded(QChar kind)    // The messages of its last run still go.
    {
        // With EndOn on 10 May and the next run on 11 May it has ended; with both on 10 May it has
        // not, as one run is still to come.
        return db->Int("select count(*) from SMSSchedule where SMSScheduleID = :key and EndMode = 'O' and EndOn < NextExecOn",
                       {{"key", schedules[kind]}});
    }
    // The code of the letter keeps the templates apart: 965 for A, 987 for W.
    static int TemplateOf(QChar kind) { return 900 + kind.unicode(); }
    void EditTemplate(QChar kind)
    {
        EntityModule module(*db, sms::SMS());
        module.FormShowRecord(TemplateOf(kind));
        // Text names the column as a schedule has it. The template calls it Message, so only the
        // value is taken.
        module.Set().Current()["Message"] = Text(kind)[0].second;
        module.FormSave();
    }
    Values Rule()
    {
        // Half of the rules are monthly, since 2 and 3 both lead to the default. The day goes up
        // to 28, which exists in February too.
        switch (Random(4)) {
        case 0: return {{"RepeatMode", "D"}, {"RepeatEvery", 1 + Random(4)}};
        case 1: return {{"RepeatMode", "W"}, {"RepeatEvery", 1 + Random(2)}, {"Monday", true}, {"Thursday", true}};
        default: return {{"RepeatMode", "M"}, {"RepeatEvery", 1}, {"RepeatDay", 1 + Random(28)}};
        }
    }
    void Enter(QChar kind)
    {
        // Without the 0, Edit would change the former schedule instead of entering one. Taken out
        // of begun, the kind is left alone by HappensToASchedule until the next posting.
        schedules[kind] = 0;
        begun.remove(kind);
        EditTemplate(kind);
        Edit(kind, Values{{"Title", QString(kind)},
                          {"Type", all.at(kind).type},
                          {"SQLStatementID", all.at(kind).list},
                          {"DeliveryField", all.at(kind).date},
                          {"DeliveryBefore", daysBefore[kind]},
                          {"ConfirmBeforeScheduling", IsConfirmed(kind)},
                          {"ExecuteOnMiss", standsStill},
                          {"MaxMissDays", mostDaysLate},
                          {"SMSInternalNo", TemplateOf(kind)}});
    }

    // One random change to one client. OccasionsOf reads most of it back from the tables; deaths
    // and deletions it knows from dead and deleted, so these sets must change together with the
    // book.
    void HappensInTheBook()
    {
        const int member = 1 + Random(clients);
        if (deleted.contains(member)) return;
        const Values key{{"member", member}, {"today", today}};
        // The nearest premium still to come that is unpaid or paid, as the caller completes it.
        // The caller adds "= 0)" or "> 0)", and with that the closing bracket.
        const QString due = " where PremiumDueInternalNo = (select min(PremiumDueInternalNo) from PremiumDue where PolicyPropInternalNo = :member "
                            "and DueDate > :today and AdjustAmount ";
        switch (Random(13)) {
        case 12:
            // At most four are deleted, and below at most four die, so that enough clients are
            // left to be told something.
            if (deleted.size() > 3 || dead.contains(member)) break;    // Nobody would know any more who is a widow.
            Note(QString("%1 is deleted").arg(member));
            deleted << member;
            // He is the holder of both policies, so they go before him.
            for (const int policy : {member, 200 + member}) ledger::spdPolicyProposal(*db, policy);
            return ledger::spdMember(*db, member);
        case 8:
            Note(QString("%1 pays interest").arg(member));
            // Pays just the next interest, whereas the deletion below takes back the payments of
            // all that are still to come.
            db->Run(
                "update LoanInterestDue set InterestPaymentInternalNo = 1 where LoanInterestDueInternalNo = (select min(LoanInterestDueInternalNo) "
                "from LoanInterestDue where LoanInternalNo = 100 + :member and DueDate > :today and InterestPaymentInternalNo is null)",
                key);
            break;
        case 9:
            Note(QString("the interest of %1 is deleted").arg(member));
            db->Run("update LoanInterestDue set InterestPaymentInternalNo = null where LoanInternalNo = 100 + :member and DueDate > :today", key);
            break;
        case 10:
            // A second claim would use the same number again. While this row exists, OccasionsOf
            // expects no message about the maturity.
            if (db->Int("select count(*) from Maturity where MaturityInternalNo = 2000 + :member", {key[0]})) break;
            Note(QString("%1 has the maturity claimed").arg(member));
            Put(*db, "Maturity", {{"MaturityInternalNo", 2000 + member}, {"PolicyPropInternalNo", 200 + member}, {"MaturityType", "MA"}});
            break;
        case 11:
            Note(QString("the maturity claim of %1 is deleted").arg(member));
            db->Run("delete from Maturity where MaturityInternalNo = 2000 + :member", {key[0]});
            break;
        case 0:
        case 1:
            Note(QString("%1 pays").arg(member));
            db->Run("update PremiumDue set AdjustAmount = PremiumAmount" + due + "= 0)", key);
            break;
        case 2:
            Note(QString("the payment of %1 is deleted").arg(member));
            db->Run("update PremiumDue set AdjustAmount = 0" + due + "> 0)", key);
            break;
        case 3:
            if (dead.size() > 3 || dead.contains(member)) break;
            Note(QString("%1 dies").arg(member));
            // From now on he is told nothing, and his spouse no longer gets the wish for the
            // wedding anniversary. The spouse's other messages go on.
            dead << member;
            PutClaim(*db, 1000 + member, member, "DT", Today());
            break;
        case 4:
        case 5: {
            // Moves the birthday by -30 to +29 days. A client wished on 10 May may so be wished
            // again on 20 May; that doesn't count as twice, since Once has the date in it.
            const QDate born = db->Date("select ActualBirthDate from Member where MemberInternalNo = :member", {key[0]}).addDays(Random(60) - 30);
            Note(QString("%1 was born on %2").arg(member).arg(born.toString("d MMM")));
            db->Run("update Member set ActualBirthDate = :born where MemberInternalNo = :member", {{"born", born}, key[0]});
            break;
        }
        default: {
            // 9800000003 becomes 9800000103. The last two digits stay, and they differ from client
            // to client, so no two ever share a number. A message to the old number is then false
            // in Arrives.
            const QString number = QString::number(NumberOf(member).toLongLong() + 100);
            Note(QString("%1 has the number %2").arg(member).arg(number));
            db->Run("update Address set Cellular = :number where AddressInternalNo = :member", {{"number", number}, key[0]});
        }
        }
    }

    void Switch(QChar kind)
    {
        Note(kind + QString(isOn[kind] ? " is switched off" : " is switched on"));
        // EndMode goes back to N as well, or a schedule that is switched on again could still be
        // held to an old end.
        Edit(kind, {{"IsActive", !isOn[kind]}, {"EndMode", "N"}});
    }
    void HappensToASchedule()
    {
        const QChar kind = kinds[Random(int(kinds.size()))];
        if (!begun.contains(kind)) return;    // Another rule before the first run may leave days out.
        // For one that is off, the only thing that happens is that it is switched on.
        if (!isOn[kind]) return Switch(kind);
        if (HasEnded(kind)) {
            Note(kind + QString(" goes on after its end"));
            return Edit(kind, {{"EndMode", "N"}});
        }
        switch (Random(11)) {
        case 10: {
            const QDate end = today.addDays(Random(30));
            Note(kind + QString(" is to end on ") + end.toString("d MMM"));
            return Edit(kind, {{"EndMode", "O"}, {"EndOn", end}});
        }
        case 9: {
            // The lead is drawn anew, from the kind's own up to 19 days more; wishes stay at 0.
            const int before = daysBefore[kind], now = all.at(kind).daysBefore + (IsWish(kind) ? 0 : Random(20));
            Note(kind + QString(" goes %1 days before").arg(now));
            // A longer lead jumps over days. If it goes from 3 to 6 on 10 May, the 13th, 14th and
            // 15th would be asked for by nobody, as NobodyIsLeftOut adds just the 16th; so they
            // are noted here.
            for (int days = before; days < now; ++days) toTell[kind] << today.addDays(days);
            toTell[kind].removeIf([&](QDate day) { return day > today.addDays(now); });    // Their turn comes later now.
            daysBefore[kind] = now;
            return Edit(kind, {{"DeliveryBefore", now}});
        }
        case 8: {
            Note(kind + QString(" is reset"));
            // The runs may be made again after this, so for some days Arrives accepts wishes whose
            // day is past.
            wasReset[kind] = today;
            EntityModule module(*db, companion::SMSSchedule());
            module.FormShowRecord(schedules[kind]);
            return Press(module.entity, "Rese&t", module.Set().Current(), screens);
        }
        case 7: Note(kind + QString(" has another template")); return EditTemplate(kind);
        case 0: Note(kind + QString(" has another text")); return Edit(kind, Text(kind));
        case 1: Note(kind + QString(" has another rule")); return Edit(kind, Rule());
        case 2: {
            Note(kind + QString(" has another rule and text"));
            Values both = Rule();
            both.push_back(Text(kind)[0]);
            return Edit(kind, both);
        }
        case 3:
        case 4: return Switch(kind);
        case 5: {
            if (Now().time().hour() > 12) return;    // The new one would tell again what has come today.
            Note(kind + QString(" is deleted and entered again"));
            // If the user was told that messages could not be withdrawn, those of this kind still
            // waiting at the gateway are noted as kept, with the number in front. Arrives then
            // lets them through, although their schedule is gone.
            EntityModule module(*db, companion::SMSSchedule());
            module.FormShowRecord(schedules[kind]);
            module.FormDelete();
            // He was told that some may still come, and deleted it all the same.
            if (!answers.said.filter("could not be withdrawn").isEmpty())
                for (const auto& [id, sms] : gateway.waiting)
                    if (sms.text.startsWith(kind)) gateway.kept << sms.number + ' ' + sms.text;
            return Enter(kind);
        }
        default: {
            // A message that has been sent to the gateway but is due after tomorrow, so that its
            // deletion has to reach the gateway too. If there is none, nothing happens.
            RecordSet coming(*db,
                             "select SMSID, MemberInternalNo, Message from SMSQueue where SentOn is not null and ScheduleOn > :tomorrow limit 1");
            coming.Open({{"tomorrow", today.addDays(1)}});
            if (!coming.Count()) return;
            Note("deleted from the history: " + coming.At(0).Text("Message"));
            // Deleted by the user, it need not come any more, and NobodyIsLeftOut must not miss
            // it.
            excused << KindAndMember(coming.At(0).Text("Message"));
            EntityModule module(*db, sms::SMSHistory());
            module.FormShowRecord(coming.At(0).Value("SMSID"));
            // A refusal is kept among the answers, because Passes accepts a message that the
            // gateway has kept if the user has heard of a problem.
            if (const QString why = RefusalOf([&] { module.FormDelete(); }); !why.isEmpty()) answers.said << why;
        }
        }
    }

    // The parameter is the condition of a query on SMSQueue. An excuse holds for the kind and the
    // client, not for one date, and is not taken back during the run: with "P3" neither a missing
    // nor a repeated premium message to client 3 is a failure.
    void Excuse(const QString& messages)
    {
        for (QSqlQuery found = db->Run("select Message from SMSQueue where " + messages); found.next();)
            excused << KindAndMember(found.value(0).toString());
    }
    // What the gateway has not given back, or could not be asked for, may still come.
    void ExcuseKept()
    {
        // What is kept begins with the number, so the text is what follows the first space.
        for (const QString& kept : gateway.kept) excused << KindAndMember(kept.section(' ', 1));
        Excuse("Remark like 'It should not go any more%'");
    }
    QString NumberOf(int member) { return db->Value("select Cellular from Address where AddressInternalNo = :key", {{"key", member}}).toString(); }
    // What a schedule tells a client once. One that is entered anew doesn't know of it, and one that is restored does.
    QString Once(const QString& kindAndMember, QDate day)
    {
        // For instance "7 P3 5 Apr 2027" for the schedule with the key 7. The version of the text
        // is not in it, so the same premium told in new words is still told twice.
        return QString::number(schedules[kindAndMember[0]]) + ' ' + kindAndMember + day.toString(" d MMM yyyy");
    }
    // "P7 3 ..." becomes "P3": the version goes, the kind and the client stay.
    static QString KindAndMember(const QString& text) { return text.left(1) + text.section(' ', 1, 1); }

    // The days, in the year of this day, of what a kind of message tells a client and is true at this moment.
    QList<QDate> OccasionsOf(QChar kind, int member)
    {
        // 1 and 2 are a couple, 3 and 4 the next.
        const int spouse = member % 2 ? member + 1 : member - 1;
        if (dead.contains(member) || deleted.contains(member) || (kind == 'A' && dead.contains(spouse))) return {};
        if (IsWish(kind))
            return {BirthdayInYear(today.year(), db->Date(kind == 'W' ? "select ActualBirthDate from Member where MemberInternalNo = :key"
                                                                      : "select WeddingAnniversary from Client where MemberInternalNo = :key",
                                                          {{"key", member}}))};
        QList<QDate> days;
        // Once the maturity is claimed there is nothing left to remind of.
        if (kind == 'C' && db->Int("select count(*) from Maturity where MaturityInternalNo = 2000 + :key", {{"key", member}})) return {};
        // Open items are also sought in the past: 10 days back where the companion may stand
        // still, 10 more once something has been restored, so 20 at most. In an even year without
        // restores the search begins today.
        QSqlQuery open = db->Run(
            kind == 'P'   ? "select DueDate from PremiumDue where PolicyPropInternalNo = :key and AdjustAmount = 0 and DueDate >= :today"
            : kind == 'L' ? "select DueDate from LoanInterestDue where LoanInternalNo = 100 + :key and InterestPaymentInternalNo is null "
                            "and DueDate >= :today"
                          : "select LastUnPaidPremium from PolicyProposal where PolicyPropInternalNo = 200 + :key and "
                            "LastUnPaidPremium >= :today",
            {{"key", member},
             {"today", today.addDays(-mostDaysLate -
                                     (wasRestored.isValid() ? oldestBackup : 0))}});    // What is confirmed late may be about a premium that is over.
        while (open.next()) days << Normal(Type::Date, open.value(0)).toDate();
        return days;
    }

    // Judges one message by the book as it is now, not as it was at the posting. A payment, a new
    // number or a death since then must have reached the message that was waiting.
    void Arrives(const KeepingGateway::Sms& sms)
    {
        const QString whole = sms.number + ' ' + sms.text;
        const QChar kind = sms.text[0];
        const int member = sms.text.section(' ', 1, 1).toInt();
        const QList<QDate> occasions = OccasionsOf(kind, member);
        // A run that is made again has the wishes of all its days.
        const bool isPast = IsWish(kind) && !occasions.isEmpty() && occasions[0] < today,
                   isLate =
                       isPast && (wasReset[kind].addDays(longest) >= today ||
                                  (standsStill && occasions[0].addDays(wasRestored.addDays(longest) >= today ? mostDaysLate : longest) >= today));
        // The day the message is about: the missed one for a late wish, today for another wish,
        // otherwise the date in its text. A wish that is too old gets today, which is not among
        // its occasions, and so fails.
        const QDate day = isLate ? occasions[0] : IsWish(kind) ? today : ParseDate(sms.text.section(' ', 2));
        const bool isTrue = isOn[kind] && sms.number == "91" + NumberOf(member) && occasions.contains(day);
        // The schedule that has sent it was deleted, or entered after the backup that was restored since.
        const bool isGone = db->Int("select count(*) from SMSQueue where Message = :text and SMSScheduleID <> :schedule",
                                    {{"text", sms.text}, {"schedule", schedules[kind]}});
        if ((away || gateway.hasFailed) && (isGone || !isTrue)) excused << KindAndMember(sms.text);    // Nobody has told the gateway.
        // A false message is forgiven where the companion or the gateway could not act, or where
        // the gateway is known to have kept this very text for this number.
        EXPECT_TRUE(isTrue || away || gateway.hasFailed || gateway.kept.contains(whole)) << qPrintable(whole + today.toString(" on d MMM"));
        const QString once = Once(KindAndMember(sms.text), day);
        EXPECT_TRUE(!told.contains(once) || excused.contains(KindAndMember(sms.text))) << qPrintable("twice: " + whole);
        told << once;
        ++arrived;
    }

    // Works only after a posting and a delivery that could take place; Passes sees to that. It
    // asks what is true now, so a premium paid in the meantime is not missed.
    void NobodyIsLeftOut()
    {
        for (const QChar kind : kinds) {
            if (!isOn[kind] || HasEnded(kind)) continue;
            // With a lead of 3, the 2nd of January asks for what is due on the 5th.
            toTell[kind] << today.addDays(daysBefore[kind]);
            // The user had no time to confirm, so the days stay in toTell and are asked for when
            // he has. The exchange below empties the list, so that a day is asked for once.
            if (IsConfirmed(kind) && !screens.fill) continue;
            for (const QDate day : std::exchange(toTell[kind], {}))
                for (int member = 1; member <= clients; ++member) {
                    const QString who = kind + QString::number(member), once = Once(who, day);
                    EXPECT_TRUE(!OccasionsOf(kind, member).contains(day) || excused.contains(who) || told.contains(once))
                        << qPrintable("missing: " + once);
                }
        }
    }

    // What the user knows of the book, and what a restore takes back.
    auto Knowledge() { return std::tie(schedules, isOn, daysBefore, begun, wasReset, toTell, dead, deleted); }
    // A backup together with what is needed to judge its restore: the picture to go back to, and
    // the contents the book must then have.
    struct Archive {
        QString file;
        QDate day;
        // The same types in the same order as in Knowledge, which ties references to the members.
        // Assigning this to it puts them all back, so a member added there needs its type here.
        std::tuple<std::map<QChar, int>, std::map<QChar, bool>, std::map<QChar, int>, QSet<QChar>, std::map<QChar, QDate>,
                   std::map<QChar, QList<QDate>>, QSet<int>, QSet<int>>
            known;
        QStringList cells;
        bool isOld;    // The program had its last version.
    };
    // The contents of the tables as text. SMSQueue is not among them; Restores adds it where the
    // book should not have changed at all.
    static QStringList Cells(Database& book)
    {
        QStringList all;
        for (const char* table : {"Member", "Address", "PolicyProposal", "PremiumDue", "Loan", "LoanInterestDue", "Maturity", "SMS", "LetterHead"})
            all << CellsOf(book, *Schema::Get().Find(table));
        return all;
    }
    // The name on the letterhead tells the books apart: a backup has its day there, the book in
    // use has "live". Restores decides by this whether a restore has gone through.
    void Mark(const QString& name) { db->Run("update LetterHead set Name = :name", {{"name", name}}); }

    void BackUp()
    {
        const QString name = today.toString(Qt::ISODate);
        // The mark must be set before the cells and the snapshot are taken, and go back to "live"
        // after them. Otherwise a restored book would look like the one in use.
        Mark(name);
        Archive archive{folder.filePath(name), today, Knowledge(), Cells(*db), Random(3) == 0};
        Note("backup " + name + (archive.isOld ? " of the last version" : ""));
        const backup::Snapshot snapshot = backup::Snapshot::Take(*db);
        // Takes from the snapshot, not from the book in use, the columns that the last version
        // lacked, and sets its version, so that Restores has to upgrade it.
        if (archive.isOld)
            backup::SqliteFile(snapshot.File())
                .Execute("alter table SMSQueue drop column Subject; alter table SMSScheduleDetail drop column FollowedOn; "
                         "alter table SMSSchedule drop column IsTyped; update Setting set Version = 2.132");
        backup::TBackupFile{.BackupTitle = snapshot.Checksum()}.Backup({snapshot.File()}, archive.file);
        archives.push_back(archive);
        Mark("live");
    }
    // True: it has gone through. Mostly the program is killed, or loses the server.
    bool Restores(const Archive& archive)
    {
        // Taken before the attempt, with the queue, as a restore that is cut short must leave both
        // unchanged.
        const QStringList before = Cells(*db) + CellsOf(*db, *Schema::Get().Find("SMSQueue"));
        // Two of three attempts are interrupted, after 0 to 699; -1 lets the restore run to its
        // end.
        const int moment = moments() % 3 ? int(moments() % 700) : -1;    // in milliseconds, as long as it takes
        const bool isServer = db->IsServer();
        // The restore opens a connection of its own, so the one of the test is closed first and
        // opened again at the end.
        db.Close();
        QString refusal;
        const auto restore = [&](const DatabasePlace& place) {
            refusal = RefusalOf([&] { backup::RestoreDatabase(*std::make_unique<Database>(place), archive.file); });
        };
        if (moment < 0) {
            restore(db.Place());
        } else if (isServer && moment % 2) {
            Relay relay(db.Place());
            // Of the odd moments, one in four (1, 9, 17 and so on) loses the commit and the
            // connection stays down. Others set a limit instead, 22 for the moment 11.
            relay.staysDown = relay.losesCommit = moment % 8 == 1;
            relay.left = relay.losesCommit ? -1 : 2 * moment;
            restore(relay.Place());
        } else {
            Desk desk([&] { restore(db.Place()); });
            // A file gets a third of the time, at most 233 milliseconds.
            QThread::msleep(unsigned(isServer ? moment : moment / 3));
            desk.Kill();
        }
        // Counts the attempts that were to be interrupted, also where the restore was quicker than
        // that.
        interrupted += moment >= 0;
        {
            // A backup of the last version leaves the book at 2.132, so it is opened whatever its
            // version is, and the step is run only if it is needed. The block closes this
            // connection before the book is opened normally.
            Database any(db.Place(), Database::AnyVersion);
            const upgrade::Log log;
            const upgrade::Step step{Money(2.132), Money::FromText(Database::Version), "", "", {{"tables", {}}, {"run", {"FollowRuns"}}}};
            upgrade::Toolkit kit(any, log, "", "", step);
            if (any.Amount("select Version from Setting") == step.version) upgrade::RunStep(step, kit);
        }
        db.Open();
        // Not the interruption decides but the mark: a restore killed just after its commit has
        // gone through.
        const bool isRestored = db->Value("select Name from LetterHead") != "live";
        // Either everything is as in the backup or everything is as before; a mixture of both
        // fails.
        EXPECT_EQ(Difference(Cells(*db) + (isRestored ? QStringList() : CellsOf(*db, *Schema::Get().Find("SMSQueue"))),
                             isRestored ? archive.cells : before),
                  "");
        // Without an interruption there is no excuse for a restore that doesn't go through.
        EXPECT_TRUE(isRestored || moment >= 0) << qPrintable(refusal);
        return isRestored;
    }
    void RestoreSome()
    {
        // A backup of 1 May can be restored up to 11 May.
        std::erase_if(archives, [this](const Archive& old) { return old.day.addDays(oldestBackup) < today; });
        if (archives.empty()) return;
        const Archive& archive = archives[size_t(Random(int(archives.size())))];
        wasRestored = today;
        Note("restored: " + QFileInfo(archive.file).fileName());
        // Tries the same backup until it has gone through or a check has failed. Each attempt
        // draws a new moment, and one in three is left in peace, so it comes to an end.
        while (!Restores(archive) && !HasFailure()) {
        }
        // Marked as in use again, or the next attempt could not be told from this one.
        Mark("live");
        // A copy, because the next line overwrites daysBefore with the leads from the backup, and
        // both are needed for the comparison.
        const auto formerDays = daysBefore;
        Knowledge() = archive.known;
        // The runs that wait in the backup are done, but by the schedule as it was.
        for (const auto& [kind, days] : formerDays)
            if (days < daysBefore[kind]) toTell[kind].clear();
        // The last version didn't note what a message is about.
        Excuse("Subject is null and SMSScheduleID is not null and Message is not null");
    }

    const QTemporaryDir folder;
    std::vector<Archive> archives;
    QDate wasRestored;
    std::mt19937 moments;    // Apart from the dice, so that the year is the same however often a restore is interrupted.
    int interrupted = 0;

    std::map<QChar, QList<QDate>> toTell;    // Days of premiums and the like whose messages may still wait for the user, or for the next posting.
    std::map<QChar, int> daysBefore;
    std::map<QChar, QDate> wasReset;           // when for the last time
    // Also how many days late a wish may be in Arrives. The dice give 0 to 4 days, so this leaves
    // one to spare.
    static constexpr int longest = 5;          // days of standstill
    static constexpr int oldestBackup = 10;    // in days, of those that are restored
    const bool standsStill = qEnvironmentVariableIntValue("SEED") % 2;
    // Also the MaxMissDays of each schedule, so what the test allows and what the companion is
    // told agree.
    const int mostDaysLate = standsStill ? 10 : 0;
    const bool confirms = qEnvironmentVariableIntValue("SEED") % 3 == 2;
    int away = 0;
    std::mt19937 dice{unsigned(qEnvironmentVariableIntValue("SEED"))};
    QDate today = start;
    // Members are set up before the body of the constructor runs, so the schedules are entered at
    // eight on the first day.
    ClockAt clock{QDateTime(start, QTime(8, 0))};
    KeepingGateway gateway;
    // The user wants nothing that comes late.
    struct : Answers {
        // The base is asked first, so that it hears this question too before the answer becomes
        // no.
        bool Yes(const QString& question) override { return Answers::Yes(question) && !question.contains("could not go out on their day"); }
        bool GoesOn(const QString&) override { return false; }    // He doesn't wait for a server that was lost.
    } answers;
    // An empty fill means that the user has no time; NobodyIsLeftOut reads it in this sense.
    FormFiller screens;
    std::map<QChar, int> schedules;
    std::map<QChar, bool> isOn;
    QSet<QChar> begun;    // Those that have run since they were entered.
    // The version is not part of Knowledge and goes on rising after a restore, so no two texts
    // share a number.
    int version = 0, arrived = 0;
    QSet<int> dead, deleted;
    // Neither goes back with a restore: what a client has heard he has heard, whatever the book
    // says now.
    QSet<QString> told, excused;
    QStringList log;
};
BOTH_ENGINES(YearOfSchedules);

void YearOfSchedules::Passes(int months, bool withRestores)
{
    // Stops after the day on which something fails, so the log ends with what led to it.
    for (; today < start.addMonths(months) && !HasFailure(); today = today.addDays(1)) {
        const ClockAt morning(QDateTime(today, QTime(9, 0)));
        gateway.refuses = Random(10) == 0;
        gateway.hasFailed = Random(25) == 0;    // It can't be reached on this day.
        sms::SetSetting("SMSHost24x7", gateway.hasFailed ? HttpServer::DeadHost() : gateway.Host());
        gateway.losesNext = Random(20) == 0;
        // To see below whether the gateway has kept anything more on this day.
        const qsizetype keptBefore = gateway.kept.size();
        answers.said.clear();
        // Before the restore, which may thus take the backup of the same morning. Without restores
        // the dice are not thrown here, so the two tests have different years for the same SEED.
        if (withRestores && !away && Random(5) == 0) BackUp();
        if (withRestores && Random(8) == 0) RestoreSome();
        if (Random(2)) HappensInTheBook();
        if (Random(6) == 0 && today > start) HappensToASchedule();
        // If 2 is drawn, the companion misses today and tomorrow and posts again on the third day.
        if (away > 0)
            --away;
        else if (standsStill && Random(15) == 0)
            Note(QString("the companion stands still for %1 days").arg(away = Random(longest)));
        if (!away) {
            // Where premiums are confirmed, the user has time on two days of three. A function
            // that does nothing leaves the screen as it is; nullptr stands for a day without time.
            screens.fill = !confirms || Random(3) ? std::function([](EntityModule&) {}) : nullptr;
            const ClockAt posting(QDateTime(today, QTime(9, 30)));
            companion::PostSchedules(*db, screens).Tell({});
            begun = QSet<QChar>(kinds.begin(), kinds.end());
        }
        // After the posting, which may find that something can't be withdrawn, and before the
        // delivery, in which Arrives needs the excuses.
        ExcuseKept();
        // Each that was not withdrawn is told once, and the history goes on telling it.
        EXPECT_TRUE(gateway.kept.size() == keptBefore || !answers.said.isEmpty() ||
                    db->Int("select count(*) from SMSQueue where Remark like 'It should not go any more%'"));
        const ClockAt delivery(QDateTime(today, QTime(10, 0)));
        for (const KeepingGateway::Sms& sms : gateway.Deliver(QDateTime(today, QTime(10, 0)))) Arrives(sms);
        // Remembered for the checks below and cleared, as a failure lasts one day.
        const bool hasFailed = std::exchange(gateway.hasFailed, false);
        if (!hasFailed && !away) NobodyIsLeftOut();
        if (hasFailed && !away)    // What was posted goes a day late, and that the user doesn't want.
            for (const QChar kind : kinds)
                if (!IsConfirmed(kind) || screens.fill) toTell[kind].clear();
        // An evening comes on one ordinary day of five. It posts a second time on the same day, so
        // what was told in the morning must not be told again.
        if (away || hasFailed || Random(5)) continue;
        const ClockAt evening(QDateTime(today, QTime(18, 0)));
        HappensInTheBook();
        if (Random(3) == 0) HappensToASchedule();
        companion::PostSchedules(*db, screens).Tell({});
        ExcuseKept();
        for (const KeepingGateway::Sms& sms : gateway.Deliver(Now())) Arrives(sms);
        gateway.hasFailed = false;
    }
    // Guards against a year in which nothing is sent and so nothing is wrong: twelve months need
    // at least 25 messages.
    EXPECT_GT(arrived, 2 * months);
    if (HasFailure()) ADD_FAILURE() << qPrintable(log.join('\n'));
}

TEST_P(YearOfSchedules, WhatArrivesIsTrueOnItsDayAndNobodyIsLeftOut) { Passes(12, false); }

// Every few days the agent makes a backup, and every week or so he restores one of the last ten days. Without a SEED this goes on for some months.
TEST_P(YearOfSchedules, AlsoWhenBackupsAreRestored)
{
    Passes(qEnvironmentVariableIsSet("SEED") ? 12 : 3, true);
    // At least six attempts must have been interrupted, or the test would say little about
    // restores that are cut short.
    EXPECT_GT(interrupted, 5);
}
