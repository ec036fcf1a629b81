#pragma once
#include <QByteArray>
#include <QString>
#include <chrono>
#include <functional>
class Progress;
class QObject;

namespace net {

// What came of one request.
struct Reply {
    enum Outcome {
        Answered,      // a whole answer with a status 2xx
        Refused,       // a whole answer that turns the request down or points elsewhere: 3xx, 4xx
        NotWritten,    // the request never left: a bad address, no connection, a certificate that doesn't hold
        Unclear        // the request left and may have been carried out: time-out, dropped line, cut answer, 5xx
    };
    Outcome outcome = NotWritten;
    int status = 0;     // of HTTP; 0 if none arrived
    QByteArray body;    // of a whole answer only
    QString error;      // in words for the user, empty when answered; it never holds the address, which may carry a password

    bool Ok() const { return outcome == Answered; }
};

// The address of a page on a host as a setting names it: "https://" unless the setting has a scheme of its own.
QString Address(const QString& host, const QString& pathAndQuery);

// Sends one GET, exactly once and exactly as the address is written: the caller encodes its values. Follows no redirect, checks the
// certificate and uses the system's proxy. While it waits, the windows are painted but take no input, except for a Cancel. Timers go on, so hold no
// transaction open around it, and let a timer that would use the database or the user ask Waiting() first. A request that only asks something can
// be given up at any time: it takes the `progress` that the user may cancel. Any other is waited for, whatever he presses.
Reply HttpGet(const QString& address, std::chrono::milliseconds limit = std::chrono::seconds(30), Progress* progress = nullptr);

// The same without waiting: `then` gets the reply from the event loop, though not while somebody waits for another request. If `owner` goes
// before that, the request is cut off.
void HttpGet(const QString& address, QObject* owner, const std::function<void(const Reply&)>& then,
             std::chrono::milliseconds limit = std::chrono::seconds(30));

// Whether somebody is waiting for an HttpGet.
bool Waiting();

}
