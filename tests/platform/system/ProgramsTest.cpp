#include "platform/system/Programs.h"
#include "platform/system/Files.h"
#include "support/Answers.h"
#include "support/Print.h"
#include "support/Refusal.h"
#include <QElapsedTimer>
#include <QFile>
#include <QLocalServer>
#include <QTcpServer>
#include <QTemporaryDir>
#include <QThread>
#include <gtest/gtest.h>

namespace {
void Script(const QString& name, const QByteArray& text)
{
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("#!/bin/sh\n" + text + '\n');
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}
}

TEST(Programs, StartInTheirFolderOrSayWhyNot)
{
    Answers user;
    const QTemporaryDir folder;
    Script(folder.filePath("tool"), "echo \"$1,$2\" > made.new && mv made.new made");
    EXPECT_TRUE(StartProgramFile("tool", folder.path(), {"a b", "c"}));
    for (QElapsedTimer t; !QFile::exists(folder.filePath("made"));) {
        if (!t.isValid()) t.start();
        ASSERT_LT(t.elapsed(), 10'000);
        QThread::msleep(5);
    }
    EXPECT_EQ(FileContent(folder.filePath("made")), "a b,c\n");
    EXPECT_EQ(user.said, QStringList());

    EXPECT_FALSE(StartProgramFile("missing", folder.path(), {"x"}));
    ASSERT_EQ(user.said.size(), 1);
    EXPECT_TRUE(user.said[0].startsWith("Can't Run ProgramReason: "));
    EXPECT_TRUE(user.said[0].endsWith("\n\nFile: \"missing\"\nPath: \"" + folder.path() + "\"\nOpts: \"x\""));
}

TEST(Programs, TheServerIsStartedOnlyHereAndOnlyWhenSilent)
{
    const QTemporaryDir folder;
    const QString log = folder.filePath("log");
    Script(folder.filePath("systemctl"), "echo \"$@\" >> '" + log.toUtf8() + '\'');
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", folder.path().toUtf8() + ':' + path);

    QTcpServer running, stopped;
    ASSERT_TRUE(running.listen(QHostAddress::LocalHost) && stopped.listen(QHostAddress::LocalHost));
    const int silent = stopped.serverPort();
    stopped.close();
    QLocalServer socket;
    ASSERT_TRUE(socket.listen(folder.filePath(".s.PGSQL.5432")));

    const struct {
        QString server;
        int port;
        bool started;
    } cases[] = {{"localhost", silent, true},  {"127.0.0.1", silent, true}, {folder.path(), 1, true}, {"127.0.0.1", running.serverPort(), false},
                 {folder.path(), 5432, false}, {"192.0.2.1", silent, false}};
    for (const auto& c : cases) {
        QFile::remove(log);
        StartLocalServer(c.server, c.port);
        EXPECT_EQ(FileContent(log), c.started ? "start postgresql\n" : "") << qPrintable(c.server) << ':' << c.port;
    }

    Script(folder.filePath("systemctl"), "exec sleep 30");
    Answers user;
    user.cancelAt = 0;
    QElapsedTimer begun;
    begun.start();
    EXPECT_EQ(RefusalOf([&] { StartLocalServer("localhost", silent); }), "stopped");
    EXPECT_LT(begun.elapsed(), 10'000) << "the user has given up a server that starts slowly";
    qputenv("PATH", path);
}
