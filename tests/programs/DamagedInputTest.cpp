/*
 * Feeds readers of outside data with one good input and then with many damaged ones, and passes if
 * they either take it or refuse it in words. Damage makes the inputs and judges the outcome, for
 * tests with a book of their own and for those without. Some tests ask for more: an import must
 * leave the premiums posted, an archive must give back the same book or nothing, and the program
 * must still start from spoilt settings.
 */
#include "backup/Backup.h"
#include "backup/Snapshot.h"
#include "clients/ui/DocumentView.h"
#include "communication/sms/SMSCommon.h"
#include "import/Import.h"
#include "import/OtherPrograms.h"
#include "import/sources/Layout.h"
#include "ledger/Ledger.h"
#include "platform/data/NewDatabase.h"
#include "platform/data/TableFile.h"
#include "platform/forms/look/Look.h"
#include "platform/print/RichText.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Settings.h"
#include "platform/system/TextFile.h"
#include "programs/MainScreens.h"
#include "reports/common/LetterHead.h"
#include "session/Login.h"
#include "shell/TfrmMain.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include <QBuffer>
#include <QTimer>
#include <random>

// Files and answers from outside come cut short, garbled or mixed up. Whoever reads them takes them or refuses them in words.
namespace {
// Kept apart from the fixtures so that one with a database on both engines and one without can
// share it.
class Damage {
protected:
    // One damage of many kinds; the same number always gives the same.
    static QByteArray Damaged(QByteArray bytes, int number)
    {
        static const QByteArray odd[]{{4, '\0'}, {4, '\xff'}, {"\xff\xff\xff\x7f", 4}, {"\0\0\0\x80", 4}, "9999999999", "-1", "\t\n",
                                      "=[",      "\xe0\xa4"};
        std::minstd_rand dice(unsigned(number + 1));
        // Neighbouring seeds give first numbers that lie close together in this kind of generator,
        // so a few are dropped.
        dice.discard(3);
        // An empty input gives place 0 instead of a division by zero.
        const auto place = [&] { return qsizetype(dice() % size_t(std::max<qsizetype>(1, bytes.size()))); };
        // The remainder chooses the kind: cut short, bytes overwritten, odd values put in, or a
        // stretch doubled. Number 9 leaves 1, and 9 % 7 is 2, so three bytes are overwritten.
        switch (number % 4) {
        case 0: return bytes.left(place());
        case 1:
            for (int i = number % 7; i >= 0; --i) bytes[place()] = char(dice());
            return bytes;
        // The same odd value goes in twice, once anywhere and once within the first 200 bytes. It
        // takes the place of as many bytes as it has, so the length stays unless it runs over the
        // end.
        case 2:
            // What counts and measures stands at the beginning.
            for (const QByteArray& text = odd[dice() % std::size(odd)]; const qsizetype at : {place(), place() % 200})
                bytes.replace(at, text.size(), text);
            return bytes;
        default: return bytes.insert(place(), bytes.mid(place(), 300));
        }
    }

    // The whole input is taken, and so is each damaged one, or it is refused.
    static void Read(const char* what, const QByteArray& whole, int count, const std::function<void(const QByteArray&)>& read)
    {
        SCOPED_TRACE(what);
        // The undamaged input must pass without a refusal, or the refusals after it would prove
        // nothing.
        EXPECT_EQ(RefusalOf([&] { read(whole); }), "");
        for (int number = 0; number < count; ++number) try {
                read(Damaged(whole, number));
            } catch (const Abort&) {
            } catch (const DatabaseError& refusal) {
                // A refusal needs words for the user. Abort passes as it is, and another standard
                // exception is a failure; its number is enough to make the same damage again.
                EXPECT_NE(refusal.message, "") << number;
            } catch (const std::exception& fault) {
                ADD_FAILURE() << "Damage " << number << ": " << fault.what();
            }
    }

    // For readers that want a file. Each call overwrites the same one, so whatever has it open
    // must be done with it before the next.
    QString Keep(const QByteArray& content) const
    {
        ReplaceFile(file, content);
        return file;
    }
    // Must stand before file, which is initialised from it.
    const QTemporaryDir folder;
    const QString file = folder.filePath("input");
    Answers answers;
};
class DamagedInput : public testing::Test, protected Damage {};
class DamagedBook : public DatabaseTest, protected Damage {};
}
BOTH_ENGINES(DamagedBook);

TEST_P(DamagedBook, IsImportedAsFarAsItCanBeRead)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyCode", "0123A"}});
    RaiseKeyCounters(*db);
    QByteArray lines;
    for (int i = 0; i < 600; ++i) {
        const DataLine line{
            .policyNo = QString::number(1000 + i), .holder = "ANIL RAO " + QString(QChar('A' + i % 26)), .modeMonths = i % 2 ? 12 : 3};
        lines += Damaged(line.Text().toUtf8(), i).replace('\0', ' ') + "\r\n";
    }
    importing::SaveImport(importing::Analyse(ReadTextLines(Keep(lines)), importing::Layout::BuiltIn()));
    const auto policies = db->Column<ledger::Keys>("select PolicyPropInternalNo from PolicyProposal");
    EXPECT_GT(policies.size(), 50u);
    const QStringList before = AllCells(*db);
    // Posting again what the import has taken must not change a single cell.
    ledger::spPostPremiumDue(*db, policies);
    EXPECT_EQ(Difference(AllCells(*db), before), "");

    for (const auto program : {importing::OtherProgram::Magic, importing::OtherProgram::Bix})
        Read("another program's book", FileContent(WriteOtherProgram(program, {{.policyNo = "1", .holder = "ANIL RAO"}})), 16,
             [&](const QByteArray& content) { Analyse(ReadOtherProgram(program, importing::MdbFile(Keep(content)))); });
}

TEST_P(DamagedBook, IsNeverRestoredAsAnother)
{
    backup::BackupDatabase(*db, file);
    const QString whole = backup::Snapshot::Unpack(file).Checksum();
    // Damage in a place that doesn't matter may pass, but then the checksum must be that of the
    // whole book.
    Read("archive", FileContent(file), 60, [&](const QByteArray& content) { EXPECT_EQ(backup::Snapshot::Unpack(Keep(content)).Checksum(), whole); });
}

TEST_F(DamagedInput, OfTheDatabaseFileIsNoCrash)
{
    TestDatabase db(Engine::BuiltIn);
    db.Close();
    // All tables are read, since damage deep in the file may not show on opening. The database is
    // gone at the end of the statement, before the next content is written over its file.
    Read("database", FileContent(db.Place().file), 24,
         [&](const QByteArray& content) { AllCells(*std::make_unique<Database>(DatabasePlace{.file = Keep(content)})); });
}

TEST_F(DamagedInput, OfSmallFilesAndGatewayAnswersIsHarmless)
{
    ApplyLook(*qApp);
    // The setting names the file that Keep() writes, so PlaceOfDatabase meets each damaged
    // content. It is emptied afterwards for the tests that follow.
    WriteRegValue("ConnectionFile1", file);
    Read("connection file", "[General]\r\nServerName=office\r\nDatabaseName=book\r\nOSAuthentic=True\r\n", 200, [&](const QByteArray& content) {
        Keep(content);
        PlaceOfDatabase("clerk", "");
    });
    WriteRegValue("ConnectionFile1", "");

    TestDatabase db(Engine::BuiltIn);
    Read("layout", importing::Layout::BuiltIn().ToText().toUtf8(), 200, [](const QByteArray& content) {
        const importing::Layout layout = importing::Layout::FromText(QString::fromUtf8(content));
        // A damaged layout may still be readable, so it is also put to use on a line.
        importing::Analyse({DataLine{.policyNo = "1", .holder = "ANIL RAO"}.Text()}, layout);
    });
    Read("rates", "PlanInternalNo\tTerm\tAmount\n14\t20\t51.25\n14\t21\t49\n", 200, [&](const QByteArray& content) {
        TableFile(*Schema::Get().Find("BasicPremium"), "BasicPremium.tsv", ReadTextLines(Keep(content))).RefuseErrors();
    });

    // Each answer goes through the parsers of all kinds and of both gateways, so they also meet
    // answers that were meant for another.
    for (const char* reply : {"Limit='100' Used='20'", "Balance:120<br>", "\"MsgID:77:919822012345\",\"BLOCKED:919822012346\"",
                              "Validity: 20 Days Left", "MsgID:919822012345:DELIVRD:12/26/2026 10:15:00 AM<br>", "919822012345:OPTIN"})
        Read(reply, reply, 200, [](const QByteArray& content) {
            const QString text = QString::fromUtf8(content);
            for (const auto gateway : {sms::OldGateway, sms::NewGateway}) {
                sms::ParseBalance(gateway, text);
                sms::ParseSendReply(gateway, text, {"919822012345"});
            }
            sms::ParseOptInStatus("919822012345", text);
            sms::ParseValidity(text);
            sms::ParseDeliveryReport(text);
        });
}

TEST_F(DamagedInput, OfPicturesAndLettersIsShownAsFarAsItGoes)
{
    QImage photo(200, 100, QImage::Format_RGB32);
    photo.fill(Qt::blue);
    QByteArray jpeg;
    QBuffer buffer(&jpeg);
    photo.save(&buffer, "JPEG");
    QTextDocument letter;
    QTextCursor cursor(&letter);
    cursor.insertHtml(
        "<p align=\"center\">Dear <b>Sir</b>,</p><table border=\"1\" width=\"80%\"><tr><td colspan=\"2\">Plan</td></tr><tr><td>Term</td>"
        "<td>20</td></tr></table><ul><li>One</li></ul>");
    print::InsertPicture(cursor, photo, 300);
    // Damage may come to light as late as layout or drawing, so what was read is taken all the way
    // to a PDF.
    const auto pagesOf = [](const print::Blocks& blocks) {
        return print::LayOut(std::make_shared<print::Report>(print::Report{.page = print::A4(), .body = blocks}));
    };
    Read("letter", print::SaveRichText(letter), 60, [&](const QByteArray& content) { Pdf(pagesOf({print::RichBlock(content)}), {0}); });
    const reports::LetterHeadObjects design{{"rplblName", {20, 2, 60, 8}, "Kulkarni & Sons"},
                                            {"rpImgLogo", {0, 0, 15, 10}, {}, Qt::AlignLeft, {}, photo}};
    Read("letterhead", reports::LetterHeadText(design).toUtf8(), 60,
         [&](const QByteArray& content) { Pdf(pagesOf({reports::DesignedLetterHead(reports::ReadLetterHead(QString::fromUtf8(content)))}), {0}); });

    DocumentView view;
    view.resize(400, 300);
    const QByteArray pdf = Pdf(pagesOf({print::RichBlock("<p>Dear Sir</p>")}), {0});
    for (const auto& [extension, content] : {std::pair{"jpg", jpeg}, {"pdf", pdf}})
        Read(extension, content, 60, [&, extension = extension](const QByteArray& bytes) {
            const Document document{.description = "Scan", .extension = extension, .content = bytes};
            view.Show(&document);
            // Makes the view paint at once, while the document still exists, so that faults in
            // drawing belong to this damage.
            view.grab();
        });
}

// Everything that the program keeps for itself may have been written by another version, or by hand.
TEST_F(DamagedInput, OfTheSettingsStillLetsTheProgramStart)
{
    TestDatabase db(Engine::BuiltIn);
    const QString settings = qEnvironmentVariable("XDG_CONFIG_HOME") + "/Korvell/Trivenska.conf", database = DataFolder() + "/Trivenska.db";
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Sunil Kulkarni"}});
    db.Close();
    // QFile::copy doesn't overwrite, so a database left by another test has to go first.
    QFile::remove(database);
    QFile::copy(db.Place().file, database);
    // Whatever opens by itself is closed again.
    QTimer closer;
    // A modal dialog would hold up start() for good. The timer still runs in the dialog's own
    // event loop and closes it.
    QObject::connect(&closer, &QTimer::timeout, [] {
        if (QWidget* dialog = QApplication::activeModalWidget()) dialog->close();
    });
    closer.start(20);
    const auto start = [&] {
        TfrmMain window{AddMainScreens};
        window.Start();
        for (const char* page : {"Policy", "Family", "Home"}) window.AllScreens().Show(page);
        window.grab();
    };
    // An undamaged start comes before the settings are read, so that they are those of a program
    // that has run.
    start();
    Read("settings", FileContent(settings), 12, [&](const QByteArray& content) {
        ReplaceFile(settings, content);
        start();
    });
    // The last damaged content would otherwise meet the next test that reads the settings.
    QFile::remove(settings);
}
