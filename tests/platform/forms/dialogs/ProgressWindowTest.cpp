/*
 * Runs 100 steps of 20 ms under a Progress and checks that its window isn't there at the start but
 * opens during the work, that a timer is held back meanwhile, and that Escape ends the work with
 * Abort.
 */
#include "platform/forms/dialogs/Messages.h"
#include "platform/system/Errors.h"
#include "platform/system/Progress.h"
#include "support/Keys.h"
#include <QThread>

TEST(ProgressWindow, OpensOverLongWorkHoldsTimersBackAndCancelsWithEscape)
{
    const Answers restoresAsk;
    MessageBoxes boxes;
    ask = &boxes;
    bool fired = false;
    int looks = 0;
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] { fired = true; });
    // Due after 1 ms, it would fire as soon as a step handled timers along with the keys.
    timer.start(1);
    const auto work = [&] {
        Progress progress("Writing the letters", 100);
        EXPECT_FALSE(QApplication::activeModalWidget());
        for (int i = 0; i < 100; ++i) {
            QThread::msleep(20);
            progress.Step();
            if (QWidget* window = QApplication::activeModalWidget()) {
                KeepPicture(*window, "progress");
                // It may come while the user types on: Enter and a blank are not meant for it.
                for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Space}) QTest::keyClick(window, key);
                // Enter and the blank of the first look must leave the work running, or looks
                // wouldn't reach 2.
                if (++looks > 1) QTest::keyClick(window, Qt::Key_Escape);
            }
        }
    };
    EXPECT_THROW(work(), Abort);
    EXPECT_EQ(looks, 2);
    EXPECT_FALSE(fired);
    EXPECT_FALSE(QApplication::activeModalWidget());
}
