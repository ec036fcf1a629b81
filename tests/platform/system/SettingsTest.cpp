/*
 * Covers the settings read with ReadRegValue, the ini files beside them, and the folders and
 * connection file that are found through them. Most checks write by one way and read by another,
 * such as QSettings or the bare file, to see what is really stored. Where two programs or a
 * failing disk are needed, a Desk runs the work apart from the test.
 */
#include "platform/system/Settings.h"
#include "platform/system/Files.h"
#include "platform/system/IniText.h"
#include "support/Desk.h"
#include "support/Print.h"
#include <QFile>
#include <QFileInfo>
#include <QSettings>
#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

TEST(Settings, MissingValuesAreCreatedWithTheirType)
{
    // Reading a missing value also writes the default, which is why the file opened below has both
    // entries.
    EXPECT_EQ(ReadRegValue("ExcludeOthers", false), QVariant(false));
    EXPECT_EQ(ReadRegValue("MobileSetting/Port", 25), QVariant(25));
    const QSettings file(qEnvironmentVariable("XDG_CONFIG_HOME") + "/Korvell/Trivenska.conf", QSettings::IniFormat);
    EXPECT_EQ(file.value("ExcludeOthers").toString(), "false");
    EXPECT_EQ(file.value("MobileSetting/Port").toString(), "25");

    WriteRegValue("ExcludeOthers", true);
    EXPECT_EQ(ReadRegValue("ExcludeOthers", false), QVariant(true));
    WriteRegValue("MobileSetting/Port", "none");
    // The type of the default decides: "none" is no number, so 25 is given instead.
    EXPECT_EQ(ReadRegValue("MobileSetting/Port", 25), QVariant(25));
}

TEST(Settings, TextsComeBackAsTheyWere)
{
    for (const QString text : {"", "C:\\Data\\a.ini", "a, b; \"c\"=d", "शाह", "true", " x "}) {
        // The slash in this name also parts groups in QSettings, so it must work as part of a
        // name.
        WriteRegValue("LIC v/s PPF", text);
        EXPECT_EQ(ReadRegValue("LIC v/s PPF", "").toString(), text);
    }
}

TEST(Settings, IniTextKeepsWhatItDoesNotChange)
{
    IniText ini("; ours\r\n[General]\r\nServerName = desk1 \r\n\r\n[Other]\r\nServerName=x=y\r\n");
    EXPECT_EQ(ini.Value("GENERAL", "servername"), "desk1");
    EXPECT_EQ(ini.Value("Other", "ServerName"), "x=y");
    EXPECT_EQ(ini.Value("General", "Missing", "start"), "start");
    EXPECT_EQ(ini.Value("Missing", "ServerName", "start"), "start");
    ini.Set("general", "DatabaseName", "book");
    ini.Set("Other", "servername", "two\nlines");
    ini.Set("New", "Key", "1");
    // Names are found in any case, but a replaced line takes the new spelling. A new key goes
    // before the blank line that ends its section, a new section to the end. The line break inside
    // a value becomes a blank, since it would start another entry, and only the line ends of the
    // rest change.
    EXPECT_EQ(ini.ToText(), "; ours\n[General]\nServerName = desk1 \nDatabaseName=book\n\n[Other]\nservername=two lines\n[New]\nKey=1\n");
}

TEST(Settings, IniFilesAreCompletedOnlyByMissingSections)
{
    EXPECT_EQ(ReadIniString("Trivenska.ini", "LicPortal", "DelayExecBy", "5"), "5");
    const QString file = DataFolder() + "/Trivenska.ini";
    EXPECT_EQ(FileContent(file), "[LicPortal]\nDelayExecBy=5\n");
    // The section is there by now, so the default is returned but not written.
    EXPECT_EQ(ReadIniString("Trivenska.ini", "LicPortal", "Other", "7"), "7");
    EXPECT_EQ(FileContent(file), "[LicPortal]\nDelayExecBy=5\n");
}

TEST(Settings, TwoProgramsLoseNoneOfEachOthers)
{
    // Both programs change the same two files a hundred times each. If one read, changed and wrote
    // without keeping the other out, it would write back an older state and drop the other's
    // entries.
    constexpr int each = 100;
    const auto write = [](const QString& program) {
        return [program] {
            for (int i = 0; i < each; ++i) {
                WriteIniString("Both.ini", "General", program + QString::number(i), "1");
                WriteRegValue("Both/" + program + QString::number(i), 1);
            }
        };
    };
    Desk first(write("a")), second(write("b"));
    EXPECT_TRUE(first.Finished() && second.Finished());
    // Each entry has the value 1, so "=1" occurs once in each line and 200 are expected.
    EXPECT_EQ(FileContent(DataFolder() + "/Both.ini").count("=1"), 2 * each);
    int kept = 0;
    for (const QString program : {"a", "b"})
        for (int i = 0; i < each; ++i) kept += ReadRegValue("Both/" + program + QString::number(i), 0).toInt();
    EXPECT_EQ(kept, 2 * each);
}

TEST(Settings, SayWhenTheyCannotBeWritten)
{
    WriteRegValue("Language", "ENG");
    Desk full([] {
        // Writing beyond the size limit would normally kill the process by this signal. Ignored,
        // it lets the write fail with an error, which WriteRegValue has to report instead of
        // returning as if all were stored.
        signal(SIGXFSZ, SIG_IGN);
        const rlimit none{0, 0};
        setrlimit(RLIMIT_FSIZE, &none);
        WriteRegValue("Language", "MAR");
    });
    EXPECT_FALSE(full.Finished());
    EXPECT_EQ(ReadRegValue("Language", ""), "ENG");
}

TEST(Settings, AnOfficeChoosesItsDocumentsFolder)
{
    const QString own = qEnvironmentVariable("XDG_DATA_HOME") + "/Korvell/Trivenska/Documents";
    EXPECT_EQ(GetDocumentsFolder(), own);
    EXPECT_TRUE(QFile::exists(own));
    EXPECT_TRUE(PeekRegValue("DocumentsFolder", "").toString().isEmpty()) << "Copied to another computer, the settings would name this home.";
    WriteRegValue("DocumentsFolder", "/home/asha/.local/share/Korvell/Trivenska/Documents");    // by an earlier version
    // The stored path has the usual ending but lies in a home that doesn't exist here, so it is
    // passed over.
    EXPECT_EQ(GetDocumentsFolder(), own);
    const QTemporaryDir firstDesk;
    const QString shared = firstDesk.filePath(".local/share/Korvell/Trivenska/Documents");
    // Now the folder exists, so the same ending is accepted as a real choice.
    QDir().mkpath(shared);
    WriteRegValue("DocumentsFolder", shared);
    EXPECT_EQ(GetDocumentsFolder(), shared);
    WriteRegValue("DocumentsFolder", "/srv/office");
    // A path without that ending is taken as it stands, though the test hasn't created it.
    EXPECT_EQ(GetDocumentsFolder(), "/srv/office");
}

TEST(Settings, ConnectionFile)
{
    // With no connection file chosen, its name is empty and each value is the default handed in.
    EXPECT_EQ(GetConnectionFileName(), "");
    EXPECT_EQ(ConnectionValue("PremiumDueOnStartUp", "True"), "True");
    const QTemporaryDir folder;
    const QString name = folder.filePath("office.ini");
    WriteRegValue("ConnectionFile1", name);
    EXPECT_EQ(ConnectionValue("ServerName", "none"), "none");    // chosen, but gone
    // Only "True" in exactly this spelling switches it on.
    for (const auto& [value, shows] : {std::pair{"True", true}, {"true", false}, {"", false}}) {
        ReplaceFile(name, QByteArray("[General]\nServerName=desk1\nShowPresentationOnSave=") + value);
        EXPECT_EQ(IsShowPresentationOnSave(), shows) << value;
        EXPECT_EQ(ConnectionValue("ServerName"), "desk1");
    }
}

TEST(Folders, AreClosedToOtherUsers)
{
    const QString maker = QFileInfo(DataFolder()).path();
    // Each hex digit is for one kind of user, the last two for group and others. Everything is
    // opened first, so that the next calls must close folders that already exist, not just create
    // them closed.
    QFile::setPermissions(maker, QFile::Permissions(0x7777));
    DataFolder();
    WriteRegValue("Language", "ENG");
    for (const QString& folder : {maker, qEnvironmentVariable("XDG_CONFIG_HOME") + "/Korvell"})
        EXPECT_EQ(QFile::permissions(folder).toInt() & 0x77, 0) << qPrintable(folder);
}
