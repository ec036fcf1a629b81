#include "platform/net/Modem.h"
#include "platform/system/Errors.h"
#include "platform/system/Progress.h"
#include <QDeadlineTimer>
#include <QDir>
#include <fcntl.h>
#include <poll.h>
#include <termios.h>
#include <unistd.h>

namespace net {

Modem::Modem(const QString& port) : file(open(QFile::encodeName(port), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC))
{
    termios line{};
    if (file >= 0 && tcgetattr(file, &line) == 0) {
        cfmakeraw(&line);
        cfsetspeed(&line, B9600);
        line.c_cflag |= CLOCAL | CREAD;
        if (tcsetattr(file, TCSAFLUSH, &line) == 0) return;
    }
    if (file >= 0) close(file);
    throw DatabaseError{QString("The modem port %1 can't be opened. Please check that the modem is there and switched on").arg(port)};
}

Modem::~Modem() { close(file); }

void Modem::Write(const QByteArray& command)
{
    if (write(file, command.constData(), size_t(command.size())) != command.size()) throw DatabaseError{"The modem is not responding"};
}

bool Modem::Dial(const QString& number, std::chrono::milliseconds limit)
{
    Progress progress("Dialing... " + Dialable(number), limit.count());
    Write("ATDT" + Dialable(number).toLatin1() + ";\r");
    QByteArray answer;
    for (const QDeadlineTimer deadline(limit); !answer.toUpper().contains("OK"); progress.At(limit.count() - deadline.remainingTime())) {
        pollfd waiting{file, POLLIN, 0};
        if (deadline.hasExpired()) return false;
        if (poll(&waiting, 1, 50) <= 0) continue;
        char bytes[64];
        const ssize_t count = read(file, bytes, sizeof bytes);
        if (count <= 0) return false;
        answer.append(bytes, count);
    }
    return true;
}

void Modem::LeaveLine() { Write("ATH0\r"); }

QStringList Modem::Ports()
{
    QStringList ports;
    for (const QString& name : QDir("/dev").entryList({"modem", "ttyACM*", "ttyUSB*", "ttyS?"}, QDir::System)) ports << "/dev/" + name;
    return ports;
}

// Of several numbers in one field the first is meant. A comma is a pause, unless another number follows. 2314276-77 are two lines of one office: a
// dash and one or two digits behind a whole number tell how the next one ends. Or it stands there whole, unlike the groups of 91 2562-234567.
QString Dialable(const QString& number)
{
    static const QRegularExpression first("[0-9+*#](?:[0-9+*#(). \\t-]|,(?!\\s*(?:[0-9]\\s?){6}))*"),
        nextLines("((?:[0-9]\\s?){6})\\s*-\\s*[0-9]{1,2}(?![0-9]).*|(?<![0-9+*#])(?!91 )((?:[0-9]\\s?){6,10})-\\s*(?:[0-9]\\s?){6}.*"),
        other("[^0-9+*#,]");
    return first.match(number).captured().replace(nextLines, "\\1\\2").remove(other);
}

}
