#pragma once
#include "platform/data/Database.h"
#include <QTemporaryDir>
#include <atomic>
#include <thread>

// Stands between one desk and the tests' PostgreSQL, so that a test can take the server away at a chosen moment.
class Relay {
public:
    explicit Relay(const DatabasePlace& server);
    ~Relay();
    const DatabasePlace& Place() const { return place; }    // Connect to this.

    std::atomic<bool> down = false;           // Connections are cut and refused.
    std::atomic<bool> hangs = false;          // Connections are held, but nothing passes.
    std::atomic<bool> hangsInRows = false;    // That begins with the next rows that the desk sends as a stream.
    std::atomic<bool> losesCommit = false;    // The next commit reaches the server, but its answer is lost.
    std::atomic<bool> staysDown = false;      // After that, `down` is set.
    std::atomic<int> rests = 0;               // At one of so many questions the desk waits 70 ms longer. 0: at none.
    std::atomic<int> left = -1;               // After so many more questions it goes down; -1: never.
    std::atomic<int> journeys = 0;            // How often the desk has sent something and waited for the answer.

private:
    void Serve(int desk, const QByteArray& server);

    QTemporaryDir folder;
    DatabasePlace place;
    int listener;
    std::thread thread;
};
