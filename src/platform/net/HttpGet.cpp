#include "platform/net/HttpGet.h"
#include "platform/system/Progress.h"
#include "platform/system/Tr.h"
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWindow>
#include <curl/curl.h>

// Qt's own client is of no use here: it repeats a GET when the line drops, which sends an SMS twice, and its errors show the address.
namespace net {
namespace {

constexpr qsizetype LongestAnswer = 64 << 20;
bool waiting = false;

size_t Append(char* data, size_t, size_t size, void* answer)
{
    QByteArray& body = *static_cast<QByteArray*>(answer);
    if (body.size() > LongestAnswer) return 0;    // ends the transfer with an error
    body.append(data, qsizetype(size));
    return size;
}

// Whether the request itself has left. Through a proxy, an https request begins with one to the proxy, which curl counts in the size too; the
// second figure stays 0 until the server is reached.
bool WasWritten(CURL* request)
{
    long size = 0;
    curl_off_t connected = 0;
    curl_easy_getinfo(request, CURLINFO_REQUEST_SIZE, &size);
    curl_easy_getinfo(request, CURLINFO_PRETRANSFER_TIME_T, &connected);
    return size > 0 && connected > 0;
}

// Whether the window with the Cancel button is open. Then input may be let through: the window is modal, so nothing else gets any.
bool ShowsProgress()
{
    const QWindow* modal = QGuiApplication::modalWindow();
    return modal && modal->objectName() == "progressWindow";
}

// One request, which goes on as often as Advance is called.
class Transfer {
public:
    Transfer(const QString& address, std::chrono::milliseconds limit)
    {
        curl_easy_setopt(request, CURLOPT_URL, address.toUtf8().constData());
        curl_easy_setopt(request, CURLOPT_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(request, CURLOPT_HTTP_VERSION, long(CURL_HTTP_VERSION_1_1));
        curl_easy_setopt(request, CURLOPT_PATH_AS_IS, 1L);
        curl_easy_setopt(request, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(request, CURLOPT_QUICK_EXIT, 1L);    // Otherwise its end waits for a name server that may never answer.
        curl_easy_setopt(request, CURLOPT_TIMEOUT_MS, long(limit.count()));
        curl_easy_setopt(request, CURLOPT_WRITEFUNCTION, Append);
        curl_easy_setopt(request, CURLOPT_WRITEDATA, &body);
        curl_multi_add_handle(transfers, request);
    }
    ~Transfer()
    {
        curl_multi_remove_handle(transfers, request);
        curl_easy_cleanup(request);
        curl_multi_cleanup(transfers);
    }
    Transfer(const Transfer&) = delete;
    Transfer& operator=(const Transfer&) = delete;

    // Goes on with what has arrived, then waits for more, up to `patience` milliseconds. False: the transfer is over.
    bool Advance(int patience)
    {
        int running = 0;
        if (curl_multi_perform(transfers, &running) != CURLM_OK || !running) return false;
        curl_multi_poll(transfers, nullptr, 0, patience, nullptr);
        return true;
    }
    Reply Result()
    {
        int left = 0;
        const CURLMsg* end = curl_multi_info_read(transfers, &left);
        const CURLcode result = end ? end->data.result : CURLE_FAILED_INIT;
        long status = 0;
        curl_easy_getinfo(request, CURLINFO_RESPONSE_CODE, &status);
        Reply reply{.status = int(status)};
        if (result != CURLE_OK) {
            const bool written = WasWritten(request);
            reply.outcome = written ? Reply::Unclear : Reply::NotWritten;
            reply.error =
                Tr(written ? "The server gave no clear answer: %1." : "The server could not be reached: %1.").arg(curl_easy_strerror(result));
            return reply;
        }
        reply.body = body;
        reply.outcome = status / 100 == 2 ? Reply::Answered : status / 100 == 3 || status / 100 == 4 ? Reply::Refused : Reply::Unclear;
        if (!reply.Ok()) reply.error = Tr("The server answered with error %1.").arg(status);
        return reply;
    }

private:
    // A handle of its own has no old connection, on whose failure curl would send the request again.
    CURL* request = curl_easy_init();
    CURLM* transfers = curl_multi_init();
    QByteArray body;
};

}

QString Address(const QString& host, const QString& pathAndQuery)
{
    QString base = host.trimmed();
    if (!base.contains("://")) base.prepend("https://");
    if (base.endsWith('/')) base.chop(1);
    return base + (pathAndQuery.startsWith('/') ? "" : "/") + pathAndQuery;
}

Reply HttpGet(const QString& address, std::chrono::milliseconds limit, Progress* progress)
{
    const QScopedValueRollback underWay(waiting, true);
    Transfer transfer(address, limit);
    while (transfer.Advance(20)) {
        QCoreApplication::processEvents(ShowsProgress() ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents);
        progress ? progress->Step(0) : Progress::Show();
    }
    return transfer.Result();
}

void HttpGet(const QString& address, QObject* owner, const std::function<void(const Reply&)>& then, std::chrono::milliseconds limit)
{
    auto* clock = new QTimer(owner);
    QObject::connect(clock, &QTimer::timeout, clock, [clock, then, transfer = std::make_shared<Transfer>(address, limit)] {
        if (transfer->Advance(0) || waiting) return;
        clock->stop();
        clock->deleteLater();
        then(transfer->Result());
    });
    clock->start(20);
}

bool Waiting() { return waiting; }

}
