/*
 * Starts real processes, mostly small shell scripts written into a temporary folder, and watches
 * the files they leave behind. Covered are programs started in their folder, programs handed to
 * the desktop, waiting with a progress window, and the start of the local database server. For the
 * last, a script named systemctl is put first in PATH and notes how it was called. Answers stands
 * in for the user and keeps what was said.
 */
#include "platform/system/Programs.h"
#include "platform/system/Files.h"
#include "support/Answers.h"
#include "support/Print.h"
#include "support/Refusal.h"
#include <QElapsedTimer>
#include <QFile>
#include <QLocalServer>
#include <QProcess>
#include <QTcpServer>
#include <QTemporaryDir>
#include <QTest>
#include <QThread>
#include <gtest/gtest.h>

namespace {
// The file is closed on return, so the text is on disk before the script is run. It is void
// because ASSERT_TRUE needs that; a failure here returns only from this function.
void Script(const QString& name, const QByteArray& text)
{
    QFile file(name);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("#!/bin/sh\n" + text + '\n');
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

// Looks every 5 ms for up to ten seconds. The last look decides, so a file that appears just at
// the limit still counts.
bool Comes(const QString& file)
{
    const QDeadlineTimer limit(10'000);
    while (!QFile::exists(file) && !limit.hasExpired()) QThread::msleep(5);
    return QFile::exists(file);
}
}

TEST(Programs, StartInTheirFolderOrSayWhyNot)
{
    Answers user;
    const QTemporaryDir folder;
    // The file is written under another name and then moved, so that Comes can't find it half
    // written. The comma shows that "a b" arrived as one argument.
    Script(folder.filePath("tool"), "echo \"$1,$2\" > made.new && mv made.new made");
    EXPECT_TRUE(StartProgramFile("tool", folder.path(), {"a b", "c"}));
    ASSERT_TRUE(Comes(folder.filePath("made")));
    EXPECT_EQ(FileContent(folder.filePath("made")), "a b,c\n");
    EXPECT_EQ(user.said, QStringList());

    EXPECT_FALSE(StartProgramFile("missing", folder.path(), {"x"}));
    ASSERT_EQ(user.said.size(), 1);
    EXPECT_TRUE(user.said[0].startsWith("Can't Run ProgramReason: "));
    EXPECT_TRUE(user.said[0].endsWith("\n\nFile: \"missing\"\nPath: \"" + folder.path() + "\"\nOpts: \"x\""));
}

// A mail program that is opened by its starter keeps that waiting until the user closes it.
TEST(Programs, OfTheDesktopGoOnAndTellWhetherTheyOpen)
{
    const QTemporaryDir folder;
    Script(folder.filePath("opens"), "echo \"$1\" >\"$0.new\"; mv \"$0.new\" \"$0.shown\"");
    // The first echo writes to standard output. If that were a pipe closed by the starter, the
    // script would be killed there and never save.
    Script(folder.filePath("stays"), "while [ ! -e \"$0.closed\" ]; do sleep 0.01; done; echo; echo >\"$0.saved\"");
    Script(folder.filePath("fails"), "sleep 0.1; exit 4");
    constexpr int patience = 300;
    EXPECT_TRUE(OpensOnDesktop(folder.filePath("opens"), {"a b"}));
    EXPECT_EQ(FileContent(folder.filePath("opens.shown")), "a b\n");
    // The script is still running after 300 ms, which counts as opened. Only then is it allowed to
    // end, by the file "stays.closed".
    EXPECT_TRUE(OpensOnDesktop(folder.filePath("stays"), {}, patience));
    ReplaceFile(folder.filePath("stays.closed"), QByteArray());
    EXPECT_TRUE(Comes(folder.filePath("stays.saved"))) << "it was ended with the one who waited for it";
    for (const char* program : {"fails", "missing"}) EXPECT_FALSE(OpensOnDesktop(folder.filePath(program), {})) << program;
}

// The window is painted meanwhile, which takes up that the program has ended.
TEST(Programs, HaveFinishedAlsoWhileTheWindowLives)
{
    struct : Answers {
        // Each report runs the event loop for 300 ms, longer than the program's 0.2 s. Its end is
        // thus taken up here, and a later waitForFinished would return false although all went
        // well.
        bool ShowProgress(const QString&, int, bool) override { return QTest::qWait(300), true; }
    } window;
    QProcess program;
    program.start("sleep", {"0.2"});
    EXPECT_TRUE(Finishes(program, "Please Wait", 10'000));
    program.start("/missing", QStringList());
    EXPECT_FALSE(Finishes(program, "Please Wait", 10'000));
}

TEST(Programs, TheServerIsStartedOnlyHereAndOnlyWhenSilent)
{
    const QTemporaryDir folder;
    const QString log = folder.filePath("log");
    Script(folder.filePath("systemctl"), "echo \"$@\" >> '" + log.toUtf8() + '\'');
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", folder.path().toUtf8() + ':' + path);

    QTcpServer running, stopped;
    // Listening for a moment yields a free port number; once closed, nothing answers there.
    ASSERT_TRUE(running.listen(QHostAddress::LocalHost) && stopped.listen(QHostAddress::LocalHost));
    const int silent = stopped.serverPort();
    stopped.close();
    QLocalServer socket;
    // PostgreSQL's clients look for a socket of this name when the server is given as a folder and
    // the port is 5432. With port 1 the same folder is silent.
    ASSERT_TRUE(socket.listen(folder.filePath(".s.PGSQL.5432")));

    const struct {
        QString server;
        int port;
        bool started;
    } cases[] = {{"localhost", silent, true},  {"127.0.0.1", silent, true}, {folder.path(), 1, true}, {"127.0.0.1", running.serverPort(), false},
                 {folder.path(), 5432, false}, {"192.0.2.1", silent, false}};
    // The log is removed before each case, so a case that starts nothing has no file, which
    // FileContent must give as empty. A silent server on another computer starts nothing here.
    for (const auto& c : cases) {
        QFile::remove(log);
        StartLocalServer(c.server, c.port);
        EXPECT_EQ(FileContent(log), c.started ? "start postgresql\n" : "") << qPrintable(c.server) << ':' << c.port;
    }

    // With exec the sleep takes the place of the shell, so ending the process leaves no child
    // behind.
    Script(folder.filePath("systemctl"), "exec sleep 30");
    Answers user;
    // The user cancels at the first report, so the call must come back long before the 30 seconds
    // are over.
    user.cancelAt = 0;
    QElapsedTimer begun;
    begun.start();
    EXPECT_EQ(RefusalOf([&] { StartLocalServer("localhost", silent); }), "stopped");
    EXPECT_LT(begun.elapsed(), 10'000) << "the user has given up a server that starts slowly";
    qputenv("PATH", path);
}
