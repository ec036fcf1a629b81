/*
 * Enters a death claim for one person and compares who is still wished well, written to or asked
 * for a premium before and after it. The fixture picks a married couple and one policy of the
 * husband; Dies and Lives add and remove the claim. Everywhere puts the home page, report, message
 * schedule, letters and recipient lists into three short lines, with H and W for those listed. The
 * later tests follow the premium reminders, joint policies, the family's addressee and the claim
 * dialog. Tests put back what they change in the sample data.
 */
#include "communication/SmsDesk.h"
#include "communication/letters/Letter.h"
#include "communication/sms/ListSms.h"
#include "communication/sms/SmsScreens.h"
#include "communication/sms/Templates.h"
#include "companion/Schedule.h"
#include "core/People.h"
#include "fixtures/SampleTest.h"
#include "home/HomeList.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "programs/MainScreens.h"
#include "reports/Settings.h"
#include "reports/clients/Reports.h"
#include "reports/premiums/Reports.h"
#include "support/Cells.h"
#include "support/Claims.h"
#include "support/Keys.h"
#include "support/Refusal.h"
#include <QTextDocument>

// A couple of the sample book, of whom one dies. All lists, letters and messages must know it.
class WhoHasDied : public sample::SampleTest {
protected:
    WhoHasDied()
    {
        // Both have the same known wedding day, since null equals nothing in SQL, and the family
        // bears the husband's name, which makes him its head. Ordering by his key gives the same
        // couple on both engines.
        QSqlQuery couple = db.Run("select h.MemberInternalNo, w.MemberInternalNo, min(p.PolicyPropInternalNo) from Member h "
                                  "join Client a on a.MemberInternalNo = h.MemberInternalNo join Member w on w.FamilyInternalNo = h.FamilyInternalNo "
                                  "join Client b on b.MemberInternalNo = w.MemberInternalNo join PolicyProposal p on p.HolderInternalNo = "
                                  "h.MemberInternalNo join Family f on f.FamilyInternalNo = h.FamilyInternalNo and f.Name = h.Name "
                                  "where a.Relation = 'Self' and b.Relation = 'Wife' and a.WeddingAnniversary = b.WeddingAnniversary "
                                  "and h.Name not like '%(%' and w.Name not like '%(%' group by h.MemberInternalNo, w.MemberInternalNo order by 1");
        EXPECT_TRUE(couple.next());
        husband = couple.value(0).toInt();
        wife = couple.value(1).toInt();
        policy = couple.value(2).toInt();
    }
    // Runs even when an assertion ends a test early, so the claim doesn't stay in the sample book.
    ~WhoHasDied() override { Lives(); }
    // Without a name in who, the policy's holder is taken to have died. The claim has a fixed key,
    // so Lives must come before a second Dies.
    void Dies(const QVariant& who) { PutClaim(db, 900'001, policy, "DT", day.addYears(-2), who); }
    void Lives()
    {
        db.Run("delete from Maturity where MaturityInternalNo = 900001");
        db.Run("delete from InsuranceTransaction where TransactionInternalNo = 900001");
        // The rows were deleted directly, so what follows from claims has to be brought up to date
        // afterwards.
        FollowClaims(db);
    }
    QString NameOf(int member) { return db.Value("select Name from Member where MemberInternalNo = :key", {{"key", member}}).toString(); }

    // "HW" where both of them are on a list, "W" where only the wife is.
    QString Both(const std::function<bool(int)>& isListed) { return QString(isListed(husband) ? "H" : "") + (isListed(wife) ? "W" : ""); }
    QString OnHomePage(const QString& kind)
    {
        const HomeList list = WishingList();
        const auto set = list.MakeSet(db);
        // From day to day + 364 makes 365 days with both ends counted, so the year's dates are
        // covered once.
        set->Open({{"year", day.year()}, {"from", day}, {"to", day.addDays(364)}});
        return Both([&](int member) { return bool(set->Find({{"MemberInternalNo", member}, {"LetterType", kind}})); });
    }
    QString OnReport(const QString& kind)
    {
        // The report is searched by printed name and not by key, so a namesake on it would count
        // as well.
        const QStringList names =
            Printed(Make(reports::BirthdayList(), {{"kind", kind}, {"order", "D"}, {"from", day}, {"to", day.addDays(364)}}).body.at(0), "Name");
        return Both([&](int member) { return names.contains(NameOf(member)); });
    }
    QString OnSchedule(int statement)
    {
        const QString sql = db.Value("select SQLStatement from SQLStatement where SQLStatementID = :key", {{"key", statement}}).toString();
        QSet<int> listed;
        // The schedule answers for one day at a time. It is asked for each of 365 days and the
        // members are gathered in a set, where repeats do no harm.
        for (int ahead = 0; ahead < 365; ++ahead)
            for (const NamedValues& row : companion::ResolveScheduleSQL(db, sql, 0, statement, day.addDays(ahead)).rows)
                listed << row.Int("MemberInternalNo");
        return Both([&](int member) { return listed.contains(member); });
    }
    QString AmongRecipients(int list)
    {
        EntityModule form(db, sms::Compose());
        form.FormRefresh();
        // The recipients follow from the chosen list, so they are looked up after it has been set.
        form.Set().Current()["list"] = list;
        return Both([&](int member) { return bool(form.Set("Recipients").Find({{"MemberInternalNo", member}})); });
    }
    QString InLetters(int letter)
    {
        const QString agency =
            db.Value("select AgencyInternalNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy}}).toString();
        QString all;
        for (const print::Block& one : Make(letters::Letters(), {{"record", letter}, {"agencies", agency}}).body)
            all += one.blocks.back().rich->toPlainText();
        return Both([&](int member) {
            // The comma ends the name: "Dear Asha," isn't found in "Dear Asha Rao,". Letters greet
            // by PrintName, not by the Name that the report shows.
            return all.contains("Dear " + db.Value("select PrintName from Member where MemberInternalNo = :key", {{"key", member}}).toString() + ',');
        });
    }
    QStringList Everywhere()
    {
        // Weddings are kind "A" on the home page but "W" in the report. With nobody listed, the
        // line is "weddings" and four spaces: one after the word and three between four empty
        // answers. Other tests take this line by its index 1.
        return {"birthdays " + OnHomePage("B") + ' ' + OnReport("B") + ' ' + OnSchedule(2) + ' ' + InLetters(1),
                "weddings " + OnHomePage("A") + ' ' + OnReport("W") + ' ' + OnSchedule(3) + ' ' + InLetters(2),
                "greetings " + AmongRecipients(1) + ' ' + AmongRecipients(2) + ' ' + InLetters(3)};
    }

    SmsServer server;
    Answers answers;
    int husband = 0, wife = 0, policy = 0;
};
BOTH_ENGINES(WhoHasDied);

TEST_P(WhoHasDied, IsWishedNothingAndHisWidowHasNoAnniversary)
{
    // Shows first that both of them are listed everywhere. Without this, a list that is empty for
    // another reason would look right after the death.
    EXPECT_EQ(Everywhere(), QStringList({"birthdays HW HW HW HW", "weddings HW HW HW HW", "greetings HW HW HW"}));
    Dies({});
    EXPECT_EQ(Everywhere(), QStringList({"birthdays W W W W", "weddings    ", "greetings W W W"}));
}

// She may move to her children, or marry again. So may a widower, and the son who follows him as the head has a wife, too.
TEST_P(WhoHasDied, LeavesAWidowWhoIsWishedWellOnlyOnAnotherWedding)
{
    // Changes one column of the wife's row, reads the weddings line and puts the old value back.
    // Table and column become part of the SQL text; the values are bound.
    const auto weddingsWith = [&](const QString& table, const QString& column, const QVariant& changed) {
        const auto put = [&](const QVariant& value) {
            db.Run("update " + table + " set " + column + " = :value where MemberInternalNo = :wife", {{"value", value}, {"wife", wife}});
        };
        const QVariant before = db.Value("select " + column + " from " + table + " where MemberInternalNo = :wife", {{"wife", wife}});
        put(changed);
        const QString wished = Everywhere()[1];
        put(before);
        return wished;
    };
    db.Run("update PolicyProposal set Nominee = :wife where PolicyPropInternalNo = :policy", {{"wife", NameOf(wife)}, {"policy", policy}});
    Dies({});
    // Moving to another family doesn't make her anniversary count again.
    EXPECT_EQ(weddingsWith("Member", "FamilyInternalNo", db.Int("select max(FamilyInternalNo) from Family")), "weddings    ");
    // A date other than her late husband's stands for another marriage, so she is listed in all
    // four places.
    EXPECT_EQ(weddingsWith("Client", "WeddingAnniversary", day.addYears(-1)), "weddings W W W W");

    // Nobody knew when he married. The son did on the same day as she.
    const auto marry = [&](int member, const QVariant& on) {
        db.Run("update Client set WeddingAnniversary = :on where MemberInternalNo = :member", {{"on", on}, {"member", member}});
    };
    // Takes the member of the family with the highest key, apart from the couple.
    const int son = db.Int("select max(m.MemberInternalNo) from Member as m join Member as h on h.FamilyInternalNo = m.FamilyInternalNo "
                           "where h.MemberInternalNo = :husband and m.MemberInternalNo not in (:husband, :wife)",
                           {{"husband", husband}, {"wife", wife}});
    const QVariant wedding = db.Value("select WeddingAnniversary from Client where MemberInternalNo = :wife", {{"wife", wife}});
    Lives();
    marry(husband, {});
    // While the son has no date, hers is taken for the wedding with the dead man and she is left
    // out. When he has the same date as she, she counts as the wife of somebody alive and is
    // listed in all four places.
    for (const auto& [sons, wished] : {std::pair(QVariant(), "weddings    "), {wedding, "weddings W W W W"}}) {
        marry(son, sons);
        Dies({});
        EXPECT_EQ(Everywhere()[1], wished);
        Lives();
    }
    marry(son, {});
    // The constructor chose a couple with equal dates, so the wife's is also the one he had
    // before.
    marry(husband, wedding);
}

TEST_P(WhoHasDied, IsTheOneWhomTheClaimNames)
{
    // The claim is still on the husband's policy, but it names the wife. The person named must
    // count, not the holder.
    Dies(wife);
    EXPECT_EQ(Everywhere(), QStringList({"birthdays H H H H", "weddings    ", "greetings H H H"}));
}

TEST_P(WhoHasDied, IsAskedForNoPremium)
{
    // Gives two answers, first for the messages that went out and then for the printed reminder.
    const auto reminded = [&] {
        // The server keeps what earlier rounds delivered, so only what comes after this position
        // is looked at.
        const auto before = server.Delivered().size();
        QVariantList dues;
        // The member's key serves as the policy number. Both share one mobile number, so the
        // number in the text is what tells their messages apart.
        for (const int member : {husband, wife})
            dues << QVariantMap{{"MemberInternalNo", member}, {"HolderName", NameOf(member)}, {"MobileNo", "9800000001"}, {"PolicyNo", member}};
        EntityModule form(db, sms::Compose(dues));
        form.FormRefresh();
        form.Set().Current()["message"] = "Policy {PolicyNo}";
        // A signature would be added to the text, and the comparison with whole messages would
        // fail.
        form.Set().Current()["signature"] = false;
        form.FormSave();
        const QStringList sent = server.Delivered().mid(before);
        return Both([&](int member) { return sent.contains(QString("919800000001 Policy %1").arg(member)); }) + ' ' +
               Both([&](int member) { return RefusalOf([&] { reports::MemberReminder(member); }) != "The client has died"; });
    };
    EXPECT_EQ(reminded(), "HW HW");
    db.Run("delete from SMSQueue");
    Dies({});
    EXPECT_EQ(reminded(), "W W");
}

// By whichever way the reminder goes.
TEST_P(WhoHasDied, LeavesAHealthPolicyForWhichTheSpouseIsAsked)
{
    const HomeList list = PremiumDueList();
    const auto dues = list.MakeSet(db);
    HomeChosen chosen;
    for (const HomeChoice& choice : list.choices) chosen[choice.kept] = choice.start;
    // Set after the loop, which would otherwise overwrite it with the usual start value.
    chosen["Due"] = 45;
    list.read(*dues, chosen);
    const std::vector<Row> rows = dues->Rows();
    // Looks for a due policy that insures exactly one spouse, so it is certain who has to be
    // asked.
    const auto due = std::ranges::find_if(rows, [&](Row row) {
        return db.Int("select count(*) from PolicyProposalHolder where PolicyPropInternalNo = :key and Relationship = 'S'",
                      {{"key", row.Value("PolicyPropInternalNo")}}) == 1;
    });
    ASSERT_NE(due, rows.end());
    const int holder = due->Int("MemberInternalNo");
    Dies(holder);
    QSqlQuery spouse =
        db.Run("select m.Name, m.MemberInternalNo from PolicyProposalHolder as x join Member as m on m.MemberInternalNo = x.HolderInternalNo "
               "where x.PolicyPropInternalNo = :policy and x.Relationship = 'S'",
               {{"policy", due->Value("PolicyPropInternalNo")}});
    ASSERT_TRUE(spouse.next());
    // Another insured person who is still alive, with the earliest birth date in the book. The
    // spouse must be chosen by relationship and not by age.
    Put(db, "PolicyProposalHolder",    // his mother
        {{"PolicyPropInternalNo", due->Value("PolicyPropInternalNo")},
         {"PolicyProposalHolderInternalNo", 900'001},
         {"HolderInternalNo", db.Value("select MemberInternalNo from Member where BirthDate is not null order by BirthDate limit 1")},
         {"Relationship", "L"}});

    // The newest entry in the queue as key and name, or an empty text if nothing was queued.
    const auto queued = [&] {
        QSqlQuery last = db.Run("select MemberInternalNo, Name from SMSQueue order by SMSID desc limit 1");
        return last.next() ? last.value(0).toString() + ' ' + last.value(1).toString() : QString();
    };
    const QString expected = spouse.value(1).toString() + ' ' + spouse.value(0).toString();
    ScreenWindows screens;
    AddMainScreens(screens);
    sms::SendPremiumDue({{*due}}, sms::premiumDueTemplate, screens);
    EXPECT_EQ(queued(), expected);

    // Emptied so that the second way can't pass with the entry that the first one left.
    db.Run("delete from SMSQueue");
    // Taken out of the set now, because isAsked reads the list anew; from here on due isn't used
    // again.
    const NamedValues row(*due);
    // The second way: the composing form is given the dead holder as recipient, and saving it has
    // to queue the spouse instead.
    EntityModule form(db, sms::Compose({QVariantMap{{"MemberInternalNo", holder},
                                                    {"HolderName", row.Value("MemberName")},
                                                    {"MobileNo", "9800000001"},
                                                    {"PolicyPropInternalNo", row.Value("PolicyPropInternalNo")},
                                                    {"PolicyNo", row.Value("PolicyNo")}}}));
    form.FormRefresh();
    form.Set().Current()["message"] = "Please pay";
    form.FormSave();
    EXPECT_EQ(queued(), expected);
    db.Run("delete from SMSQueue");

    // On a fund for husband and wife the insurer pays what would have fallen due.
    const Values own{{"policy", row.Value("PolicyPropInternalNo")}, {"plan", row.Value("PlanInternalNo")}};
    // Joins two separate checks, whether the policy is on the list and whether Payers finds
    // somebody to ask, so "" means that both say no.
    const auto isAsked = [&] {
        list.read(*dues, chosen);
        return QString(dues->Find({{"PolicyPropInternalNo", own[0].second}}) ? "listed " : "") + (sms::Payers(db).Have(row) ? "asked" : "");
    };
    EXPECT_EQ(isAsked(), "listed asked");
    db.Run("update PolicyProposal set PlanInternalNo = 197 where PolicyPropInternalNo = :policy", {own[0]});
    // The plan was changed directly in the table, so the status has to be worked out again before
    // the list is read.
    ledger::SetStatus(db, {own[0].second.toInt()});
    EXPECT_EQ(isAsked(), "");
    db.Run("update PolicyProposal set PlanInternalNo = :plan where PolicyPropInternalNo = :policy", own);
    db.Run("delete from PolicyProposalHolder where PolicyProposalHolderInternalNo = 900001");
}

// Their premiums end with the first death, whosever it is.
TEST_P(WhoHasDied, OfACoupleLeavesTheOtherOneUnasked)
{
    // Needs a premium still to come and a joint holder who is alive; otherwise there would be no
    // reminder that could stop.
    QSqlQuery joint = db.Run("select PolicyPropInternalNo, JointHolderInternalNo, LastUnPaidPremium from PolicyProposal where PolicyStatus = 'I' "
                             "and LastUnPaidPremium > :today and JointHolderInternalNo not in " +
                                 peopleWhoDied + " order by 1 limit 1",
                             {{"today", Today()}});
    ASSERT_TRUE(joint.next());
    const int couples = joint.value(0).toInt();
    // The schedule is asked as of one week before the due date, a day on which the reminder is
    // sent.
    const QDate aWeekBefore = Normal(Type::Date, joint.value(2)).toDate().addDays(-7);
    const auto isAsked = [&] {
        const QString sql = db.Value("select SQLStatement from SQLStatement where SQLStatementID = 1").toString();
        const auto rows = companion::ResolveScheduleSQL(db, sql, 0, 1, aWeekBefore).rows;
        return std::ranges::any_of(rows, [&](const NamedValues& row) { return row.Int("PolicyPropInternalNo") == couples; });
    };
    EXPECT_TRUE(isAsked());
    // The joint holder dies, not the first one. The claim stands on the fixture's own policy, so
    // it must be the person that counts here.
    Dies(joint.value(1));
    EXPECT_FALSE(isAsked());
}

TEST_P(WhoHasDied, HasAFamilyWhoseLettersGoToTheEldestWhoLives)
{
    const int family = db.Int("select FamilyInternalNo from Member where MemberInternalNo = :key", {{"key", husband}});
    const auto addressee = [&] {
        EntityModule form(db, sms::Compose());
        form.FormRefresh();
        form.Set().Current()["list"] = 4;
        // For this list the recipients' MemberInternalNo holds the key of the family, not of a
        // member.
        return form.Set("Recipients").Find({{"MemberInternalNo", family}}).Text("Name");
    };
    EXPECT_EQ(addressee(), NameOf(husband));
    Dies({});
    // The eldest is the one with the earliest birth date among the family without the dead man.
    const QString eldest =
        db.Value("select PrintName from Member where FamilyInternalNo = :family and MemberInternalNo <> :dead order by BirthDate limit 1",
                 {{"family", family}, {"dead", husband}})
            .toString();
    EXPECT_EQ(addressee(), eldest);
    const Values him{{"family", family}, {"eldest", eldest}};
    // Moves the birth date into the assumed one. The addressee must stay the same, so both columns
    // have to count for the age.
    db.Run("update Member set AssumedBirthDate = BirthDate, BirthDate = null where FamilyInternalNo = :family and PrintName = :eldest", him);
    EXPECT_EQ(addressee(), eldest) << "of whom only the age is known";
    db.Run("update Member set BirthDate = AssumedBirthDate, AssumedBirthDate = null where FamilyInternalNo = :family and PrintName = :eldest", him);
}

TEST_P(WhoHasDied, IsAskedOnAJointLifePolicy)
{
    ScreenWindows screens;
    AddMainScreens(screens);
    EntityDialog dialog(screens, *screens.Find("Claim"));
    dialog.FormRefresh();
    const Row claim = dialog.Module().Set().Current();
    // On a policy with two lives a death claim doesn't tell by itself who died, so saving must be
    // refused until DiedInternalNo is filled.
    claim["PolicyPropInternalNo"] = db.Value("select min(PolicyPropInternalNo) from PolicyProposal where JointHolderInternalNo is not null and "
                                             "PolicyStatus = 'I'");
    claim["MaturityType"] = "DT";
    claim["Amount"] = 1'000;
    ShowOnTop(dialog);
    KeepPicture(dialog, "who died");
    EXPECT_EQ(RefusalOf([&] { dialog.Module().FormSave(); }), "Please choose who died");
    // Two Returns lead from the first box to the one for who died.
    for (int field = 0; field < 2; ++field) PressKey(Qt::Key_Return);
    EnterText(NameOf(claim.Int("JointHolderInternalNo")));
    // A name is typed, but the record must get the key.
    EXPECT_EQ(claim.Int("DiedInternalNo"), claim.Int("JointHolderInternalNo"));
}
