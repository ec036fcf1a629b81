#include "communication/sms/Background.h"
#include "platform/data/ConnectionLost.h"
#include "platform/net/HttpGet.h"
#include <QTimer>

namespace sms {

void DoUntilDone(Database& db, const std::function<void()>& step, const std::function<void()>& then)
{
    bool isDone = false;
    try {
        if (!net::Waiting()) step(), isDone = true;
    } catch (const ConnectionLost&) {
    } catch (const CommitUnanswered&) {
    } catch (const Abort&) {
    }
    if (isDone) return then();
    QTimer::singleShot(pauseBetween, &db, [=, &db] { DoUntilDone(db, step, then); });
}

}
