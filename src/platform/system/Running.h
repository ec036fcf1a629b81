#pragma once
#include <QLocalServer>
#include <QLockFile>

// The programs, by the names of their files.
inline constexpr auto mainProgram = "Trivenska2", companionProgram = "TrivenskaPlus";

// Tells the other programs, for as long as it lives, that this one is running on this data folder. A program that was killed leaves
// nothing in the way.
class Running : public QObject {
    Q_OBJECT
public:
    explicit Running(const QString& program);
    bool IsFirst() const { return lock.isLocked(); }    // False: the same program is running already.

signals:
    void AskedForward();

private:
    QLockFile lock;
    QLocalServer server;
};

// Asks the running program to bring its window to the front. False: it is not running.
bool BringForward(const QString& program);
// Brings it forward, or starts it from the folder of this program.
void ActivateOrLaunch(const QString& program);
