#pragma once
#include <QStringList>
#include <chrono>

namespace net {

// A voice modem on a serial port, open for as long as this lives.
class Modem {
public:
    explicit Modem(const QString& port);    // Throws when the port can't be opened.
    ~Modem();
    Modem(const Modem&) = delete;

    // Dials as a voice call and waits for the modem's OK, showing progress. False: it didn't come.
    bool Dial(const QString& number, std::chrono::milliseconds limit = std::chrono::seconds(30));
    void LeaveLine();    // To the handset.

    static QStringList Ports();    // Those of this computer.

private:
    void Write(const QByteArray& command);

    int file;
};

// The digits and the signs + * # and comma of a telephone number: nothing that could be a command.
QString Dialable(const QString& number);

}
