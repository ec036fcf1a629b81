/*
 * Checks what the program hands to others: mail with attachments, telephone numbers and policies
 * exported to a text file. Desktop puts shell scripts first on the PATH in place of the mail and
 * telephone programs, and they leave their arguments in a file that a test reads afterwards. A
 * Desktop therefore has to live from before the call until its arguments were read. The fixture
 * adds answers, which holds the messages that were shown, and screens, which fills forms in the
 * user's place. The modem is played by a pseudo terminal with a thread behind it.
 */
#include "communication/contact/Contact.h"
#include "communication/SmsDesk.h"
#include "fixtures/SampleTest.h"
#include "platform/net/Modem.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include <QStringDecoder>
#include <fcntl.h>
#include <thread>
#include <unistd.h>

using namespace contact;
using namespace testing;

namespace {
// Stands first on the PATH while it lives. Its programs record their arguments, one in each line.
class Desktop {
public:
    // DontStart has a mail program registered, but its start fails with exit code 4. AreMissing
    // fails in the same way and has none registered.
    enum Programs { Start, DontStart, AreMissing };
    explicit Desktop(Programs programs)
    {
        Script("xdg-mime", programs == AreMissing ? "true" : "echo some.desktop");
        const QByteArray call = R"(printf '%s\n' "$@" >"$0.new"; mv "$0.new" "${0%/*}/called")";
        for (const char* name : {"xdg-email", "xdg-open"}) Script(name, programs == Start ? call : "exit 4");
        qputenv("PATH", folder.path().toUtf8() + ':' + path);
    }
    ~Desktop() { qputenv("PATH", path); }
    // Waits up to patience milliseconds, as the scripts run in processes of their own. An empty
    // list means that no call came in time. Empty arguments are dropped, and one with a line break
    // would come back as two.
    QStringList Arguments(int patience = 20'000) const
    {
        if (!QTest::qWaitFor([this] { return QFile::exists(folder.filePath("called")); }, patience)) return {};
        return QString::fromUtf8(FileContent(folder.filePath("called"))).split('\n', Qt::SkipEmptyParts);
    }

private:
    void Script(const QString& name, const QByteArray& body) const
    {
        ReplaceFile(folder.filePath(name), "#!/bin/sh\n" + body + '\n');
        QFile::setPermissions(folder.filePath(name), QFile::ReadOwner | QFile::ExeOwner);
    }
    const QByteArray path = qgetenv("PATH");
    const QTemporaryDir folder;
};
}

class Contact : public sample::SampleTest {
protected:
    Answers answers;
    FormFiller screens;
};
BOTH_ENGINES(Contact);

TEST_P(Contact, TheReminderIsHandedOverWithAnAttachmentThatOutlivesTheProgram)
{
    QSqlQuery due = db.Run("select HolderInternalNo, LastUnPaidPremium, Email from PolicyProposal join Client on MemberInternalNo = HolderInternalNo "
                           "join Address on AddressInternalNo = OfficeAddressInternalNo where Email <> '' and PolicyStatus = 'I' and Mode = 'Y' "
                           "and LastUnPaidPremium is not null order by LastUnPaidPremium");
    ASSERT_TRUE(due.next());
    const int member = due.value(0).toInt();
    const Desktop desktop(Desktop::Start);
    EXPECT_EQ(RefusalOf([&] { MailPremiumReminder(member, QDate(1990, 1, 1), screens); }),
              "Could not send the premium reminder\nNo unpaid premium of this client falls due on 01/01/1990");
    MailPremiumReminder(member, due.value(1).toDate(), screens);
    const QStringList arguments = desktop.Arguments();
    // The attachment's path can't be known beforehand, so the wildcard takes index 6 and the
    // checks below look at the file. The address follows at index 7.
    ASSERT_THAT(arguments, ElementsAre("--utf8", "--subject", "Premium Reminder ", "--body", "Please view the attachment", "--attach", _,
                                       due.value(2).toString()));
    EXPECT_TRUE(FileContent(arguments[6]).startsWith("%PDF"));
    EXPECT_TRUE(arguments[6].startsWith(DataFolder("Outbox")) && !arguments[6].startsWith(TempFolder()));
    ASSERT_EQ(answers.said.size(), 1);
    EXPECT_TRUE(answers.said[0].startsWith("Handed to your mail program"));

    // The next mail is what clears the Outbox. With the clock seven days on the attachment is
    // still there, with eight it is gone.
    for (const int days : {7, 8}) {
        const ClockAt later(day.addDays(days));
        SendMail({"a@b.in"});
        EXPECT_EQ(QFile::exists(arguments[6]), days == 7);
    }
}

TEST_P(Contact, TheReminderOfWhoHasNoAddressOfHisOwnGoesToHisHome)
{
    QSqlQuery due = db.Run("select HolderInternalNo, LastUnPaidPremium, OfficeAddressInternalNo, f.AddressInternalNo, o.Email, h.Email "
                           "from PolicyProposal join Client as c on c.MemberInternalNo = HolderInternalNo "
                           "join Member as m on m.MemberInternalNo = HolderInternalNo join Family as f on f.FamilyInternalNo = m.FamilyInternalNo "
                           "join Address as o on o.AddressInternalNo = OfficeAddressInternalNo join Address as h on h.AddressInternalNo = "
                           "f.AddressInternalNo where PolicyStatus = 'I' and Mode = 'Y' and LastUnPaidPremium is not null");
    ASSERT_TRUE(due.next());
    const auto setEmail = [&](int address, const QVariant& email) {
        db.Run("update Address set Email = :email where AddressInternalNo = :key", {{"email", email}, {"key", address}});
    };
    const int own = due.value(2).toInt(), home = due.value(3).toInt();
    const QVariant ownBefore = due.value(4), homeBefore = due.value(5);
    setEmail(own, "");
    setEmail(home, "home@b.in");
    const Desktop desktop(Desktop::Start);
    MailPremiumReminder(due.value(0).toInt(), Normal(Type::Date, due.value(1)).toDate(), screens);
    EXPECT_EQ(desktop.Arguments().value(7), "home@b.in");
    EXPECT_EQ(answers.said.size(), 1) << "no question for an address";
    // The test changes the book outside a transaction, so it has to put the old values back
    // itself.
    setEmail(own, ownBefore);
    setEmail(home, homeBefore);
}

TEST_P(Contact, AttachmentsOfOneNameGoAlong)
{
    const Desktop desktop(Desktop::Start);
    const QTemporaryDir folder;
    QStringList files;
    // Two files share a name in different folders. Each holds its own relative path as content,
    // which tells later what arrived and in which order, whatever the copies are called.
    for (const char* name : {"Asha/Plan.pdf", "Ravi/Plan.pdf", "आशा.pdf", "रवी.pdf"}) {
        files << folder.filePath(name);
        QDir().mkpath(QFileInfo(files.last()).path());
        ReplaceFile(files.last(), name);
    }
    SendMail({.to = "a@b.in", .attachments = files});
    QByteArrayList sent;
    for (const QString& argument : desktop.Arguments())
        if (argument.endsWith(".pdf")) sent << FileContent(argument);
    EXPECT_THAT(sent, ElementsAre("Asha/Plan.pdf", "Ravi/Plan.pdf", "आशा.pdf", "रवी.pdf"));
    EXPECT_EQ(desktop.Arguments().filter("/आशा.pdf").size(), 1) << "the reader knows it by its name";
}

TEST_P(Contact, NoSuccessWithoutAProgramOrWithABadAddress)
{
    WriteRegValue("ModemPort", "");
    for (const auto programs : {Desktop::AreMissing, Desktop::DontStart}) {
        const Desktop desktop(programs);
        EXPECT_EQ(RefusalOf([] { SendMail({"a@b.in"}); }), "There is no mail program on this computer. Please install one and try again.");
        EXPECT_TRUE(RefusalOf([] { DialNumber("123"); }).startsWith("This computer has no telephone program"));
    }
    const Desktop desktop(Desktop::Start);
    for (const char* address : {"a'b@c.in", "--attach=/etc/passwd", "a@b.in?bcc=x@y.in"})
        EXPECT_TRUE(RefusalOf([&] { SendMail({address}); }).endsWith("is not an e-mail address")) << address;
    EXPECT_THAT(answers.said, IsEmpty());
    // No call is expected, so the whole patience is waited out. The default would cost 20 seconds
    // here.
    EXPECT_THAT(desktop.Arguments(200), IsEmpty());
}

TEST(Dialled, IsOneNumberOfTheField)
{
    // A hyphen joins an area code to its number, as in 0253-2314276, but parts two whole numbers,
    // as in 234567-234568, where the first is dialled. A short ending such as the 77 of
    // 0253-2314276-77 is left out, and so is an extension after "ext". Commas without a space
    // stay, as a modem takes them for pauses.
    for (const auto& [typed, dialled] : {std::pair{"2314276/2314277", "2314276"},
                                         {"2314276, 2314277", "2314276"},
                                         {"2314276 - 2314277", "2314276"},
                                         {"+919822-012345", "+919822012345"},
                                         {"0253-2314276-77", "02532314276"},
                                         {"2231 4276 - 77 - 78", "22314276"},
                                         {"98220-12345", "9822012345"},
                                         {"91 2562-234567", "912562234567"},
                                         {"234567-234568", "234567"},
                                         {"0253 203166 ext 12", "0253203166"},
                                         {"Tel. (0253) 203-166", "0253203166"},
                                         {"0253203166,,12", "0253203166,,12"},
                                         {"none", ""}})
        EXPECT_EQ(net::Dialable(typed), dialled) << typed;
}

TEST_P(Contact, DialsByTheTelephoneProgramOrByTheModem)
{
    const Desktop desktop(Desktop::Start);
    WriteRegValue("ModemPort", "");
    DialNumber("+91 253-2345");
    EXPECT_EQ(desktop.Arguments(), QStringList{"tel:+912532345"});

    // The test keeps the master side of a pseudo terminal, and the program opens the other side as
    // its serial port. O_NOCTTY keeps it from becoming the controlling terminal of the test.
    const int line = posix_openpt(O_RDWR | O_NOCTTY);
    ASSERT_TRUE(line >= 0 && grantpt(line) == 0 && unlockpt(line) == 0);
    const QString port = ptsname(line);
    const net::Modem holder(port);    // Keeps the line open between the calls.
    EntityModule dialer(db, Dialer());
    dialer.FormRefresh();
    dialer.Set().Current()["port"] = port;
    dialer.FormSave();    // Without a number it only takes up the port.
    QByteArray heard;
    // Plays the modem: it answers each command that ends in ";\r" and stops at the hang-up ATH0 or
    // when a read fails. Only this thread touches heard until join(), so no lock is needed.
    std::thread modem([&] {
        for (char byte; !heard.endsWith("ATH0\r") && read(line, &byte, 1) == 1;) {
            if (!heard.append(byte).endsWith(";\r")) continue;
            std::this_thread::sleep_for(std::chrono::milliseconds(200));    // It answers when it has dialled.
            if (write(line, "\r\nok\r\n", 6) != 6) return;
        }
    });
    // The text carries a carriage return and a second command. Of these just the digits may reach
    // the line, as ATDT02532345; without any ATZ.
    EXPECT_NO_THROW(DialNumber(" 0253 2345\rATZ "));
    if (HasFailure()) net::Modem(port).LeaveLine();    // ends the thread
    modem.join();
    EXPECT_EQ(heard, "ATDT02532345;\rATH0\r");
    EXPECT_EQ(answers.said, QStringList{"Pick up the hand set and click O.K ."});
    EXPECT_FALSE(net::Modem(port).Dial("1", std::chrono::milliseconds(100)));
    close(line);
}

TEST_P(Contact, TheMobileExportHasOneLineForEachPolicy)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath("new/mobile.txt");
    const int agency = db.Int("select AgencyInternalNo from PolicyProposal order by PolicyNo limit 1");
    // The quotes have to come out doubled, and the line break with its tab as one space, since
    // either would break the table. The dash exists in windows-1252 and survives, while the
    // Devanagari letter becomes a question mark.
    db.Run("update Member set Name = :name where MemberInternalNo = (select HolderInternalNo from PolicyProposal order by PolicyNo limit 1)",
           {{"name", "A \"B\"\n\tC – अ"}});
    const int count = ExportPolicies({agency}, file);
    EXPECT_EQ(answers.said, QStringList{"The mobile's program knows no Indian letters. They are question marks in the file."});
    EXPECT_EQ(count, db.Int("select count(*) from PolicyProposal where AgencyInternalNo = :agency and PolicyNo <> ''", {{"agency", agency}}));
    const QStringList lines = QString(QStringDecoder("windows-1252")(FileContent(file))).split("\r\n");
    // Beside the policies there are a heading line and the empty piece behind the last line break,
    // so 3 policies give 5 pieces.
    ASSERT_EQ(lines.size(), count + 2);
    for (const QString& line : lines.mid(0, count + 1)) EXPECT_EQ(line.count('\t'), 16);
    EXPECT_THAT(lines[1].toStdString(), ContainsRegex("^[0-9]+\t\"A \"\"B\"\"C – \\?\"\t[0-9]{2}/[0-9]{2}/[0-9]{4}\t"));
    screens.fill = [&](EntityModule& form) {
        form.Set().Current()["file"] = file;
        form.Set().Current()["agencies"] = agency;
    };
    answers.yes = false;
    EXPECT_EQ(RefusalOf([&] { screens.Fill(ExportToMobile(), false, {}); }), "stopped") << "a name that was typed may be taken";
    EXPECT_EQ(ExportPolicies({}, file), 0);
}
