/*
 * Checks how version numbers are compared, when an installer is offered and started, and when the
 * check stays silent. Each case writes its settings first, then calls CheckNewVersion and reads
 * from Answers what the user would have been told. The settings outlast a call, so a later step
 * builds on the earlier ones unless it overwrites them. With true the check keeps quiet when there
 * is nothing to offer; with false it reports that as well.
 */
#include "shell/NewVersion.h"
#include "platform/data/Database.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Signature.h"
#include "support/Answers.h"
#include "support/Print.h"
#include "support/Publisher.h"
#include <QCoreApplication>
#include <QFileInfo>
#include <QTest>
#include <gtest/gtest.h>

TEST(NewVersion, IsComparedNumberByNumber)
{
    // As text "12" would sort before "9"; as numbers 12 is the larger, so the last part decides.
    EXPECT_TRUE(IsNewer("2.133.0.12", "2.133.0.9"));
    EXPECT_FALSE(IsNewer("2.133.0.9", "2.133.0.12"));
    EXPECT_FALSE(IsNewer("2.133.0.0", "2.133.0.0"));
    EXPECT_TRUE(GetFileVersion(QCoreApplication::applicationFilePath()).startsWith(QString(Database::Version) + '.'));
    EXPECT_EQ(GetFileVersion("/bin/sh"), "");
}

TEST(NewVersion, OnlyASignedInstallerStarts)
{
    const QString installer = CreateTempFile("sh"), started = CreateTempFile("txt");
    const QByteArray script = "#!/bin/sh\necho yes > " + started.toUtf8() + "\n";
    ReplaceFile(installer, script);
    // With the right to execute in place, the missing signature is what stands between the offer
    // and the start.
    QFile::setPermissions(installer, QFile::ReadOwner | QFile::ExeOwner);
    const QString newer = QString(Database::Version) + ".999.0";
    WriteRegValue("VersionOnNet", newer);
    WriteRegValue("NewVersionPath", installer);
    Answers answers;
    const QString offer = "Net Ver " + newer + " is available for installation. Click Ok to close this application & start updation process.";
    EXPECT_FALSE(CheckNewVersion(true));
    EXPECT_EQ(answers.said, QStringList({offer, "The installer " + installer + " is not signed by the publisher and was not started"}));

    // The signature ends up beside the installer under the same name with ".sig" added, where it
    // is replaced below.
    QByteArray signature = SignAsPublisher(installer);
    EXPECT_TRUE(IsSigned(installer));
    EXPECT_TRUE(CheckNewVersion(true));
    // The script runs in a process of its own and may write its file after CheckNewVersion has
    // returned.
    EXPECT_TRUE(QTest::qWaitFor([&] { return QFileInfo(started).size() > 0; }));
    // One changed byte is enough for the signature to no longer fit the file.
    signature[3] = char(signature[3] + 1);
    ReplaceFile(installer + ".sig", signature);
    EXPECT_FALSE(IsSigned(installer));

    WriteRegValue("NewVersionPath", "/nowhere/install");
    EXPECT_FALSE(CheckNewVersion(true));
    EXPECT_EQ(answers.said.last(), "The installer /nowhere/install does not exist");
}

TEST(NewVersion, SaysNothingUnasked)
{
    Answers answers;
    // The version on offer equals the running one, and an equal version is not newer.
    WriteRegValue("VersionOnNet", GetFileVersion(QCoreApplication::applicationFilePath()));
    EXPECT_FALSE(CheckNewVersion(true));
    EXPECT_EQ(answers.said, QStringList());
    EXPECT_FALSE(CheckNewVersion(false));
    EXPECT_EQ(answers.said, QStringList("You are currently running the latest version of Trivenska"));

    // No offer, no agent: no desk is told so at every start, unless its office wants that.
    WriteRegValue("VersionOnNet", "");
    answers.said.clear();
    answers.yes = false;
    EXPECT_FALSE(CheckNewVersion(true));
    const QString office = CreateTempFile("ini");
    // An office file without the warning entry keeps the automatic check silent; the entry set to
    // True, below, brings one message.
    ReplaceFile(office, "[General]\nServerName=office\n");
    WriteRegValue("ConnectionFile1", office);
    EXPECT_FALSE(CheckNewVersion(true));
    EXPECT_EQ(answers.said, QStringList());
    ReplaceFile(office, "[General]\nWarnVellmoorError=True\n");
    EXPECT_FALSE(CheckNewVersion(true));
    EXPECT_EQ(answers.said.size(), 1);
    // Without the office file, the check that the user asks for still reports the missing program.
    WriteRegValue("ConnectionFile1", "");
    answers.said.clear();
    EXPECT_FALSE(CheckNewVersion(false));
    ASSERT_EQ(answers.said.size(), 1);
    EXPECT_TRUE(answers.said[0].contains("Vellmoor is not installed")) << qPrintable(answers.said[0]);
}
