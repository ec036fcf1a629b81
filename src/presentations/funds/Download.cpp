/*
 * Fetches fund prices for a range of days from a web page and puts them in the place of the
 * range's rows in InsurancePlanNAV. The dialog hands its checked range and host to Download, which
 * has ReadAnswer turn the whole body into values first. Only then does one transaction delete and
 * insert, so a refused answer leaves the table as it was.
 */
#include "platform/data/Show.h"
#include "platform/net/HttpGet.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "presentations/funds/FundValues.h"
#include <QLocale>
#include <QRegularExpression>

using namespace entity;

namespace funds {
namespace {
const QString nothingReceived = "No fund values received";

struct Value {
    int plan, fund;
    QDate day;
    Money nav;
};

// A time of day after the date is passed over.
QDate ReadDay(QString text)
{
    // Cuts from the time to the end of the text, so "5/3/2024 12:00:00 AM" leaves "5/3/2024".
    static const QRegularExpression time(R"([ T]+\d{1,2}:\d{2}.*$)");
    text = text.remove(time).simplified();
    // The day comes before the month, so 5/3/2024 is 5 March. The C locale reads English month
    // names whatever the user's language is.
    for (const char* format : {"yyyy-MM-dd", "d/M/yyyy", "MMM d, yyyy", "MMM d yyyy"})
        if (const QDate day = QLocale::c().toDate(text, format); day.isValid()) return day;
    return {};
}

// Each row is plan, fund, date and price between tabs. A last row without its line feed may have lost digits on the way.
std::vector<Value> ReadAnswer(const QByteArray& body)
{
    static const QRegularExpression row(R"(^(\d{1,6})\t(\d{1,6})\t([^\t]+)\t(\d{1,9}(?:\.\d+)?)$)");
    Refuse(!body.endsWith('\n'), nothingReceived);
    std::vector<Value> values;
    std::set<std::tuple<int, int, QDate>> seen;
    for (const QString& line : QString::fromUtf8(body).remove(QChar::ByteOrderMark).split('\n')) {
        if (line.trimmed().isEmpty()) continue;
        // Trimming takes off the carriage return of a CRLF line, which would keep the price from
        // matching. A row that doesn't match leaves its cells empty, so its day is invalid and the
        // next check refuses the whole answer, as it does when a plan, fund and day come twice.
        const QRegularExpressionMatch cells = row.match(line.trimmed());
        const Value value{cells.captured(1).toInt(), cells.captured(2).toInt(), ReadDay(cells.captured(3)), Money::FromText(cells.captured(4))};
        Refuse(!value.day.isValid() || !seen.insert({value.plan, value.fund, value.day}).second, nothingReceived);
        values.push_back(value);
    }
    return values;
}

void DownloadAsChosen(Row dialog)
{
    const Period range = CheckedRange(dialog);
    Refuse(!dialog.Has("host"), "Please enter the web site that publishes the fund values", "host");
    const int unknown = Download(dialog.In().Base(), dialog.Text("host"), range);
    ask->Say(Tr("Data Downloaded Successfully") +
             (unknown ? '\n' + Tr("Values of unknown plans or funds were left out: " + QString::number(unknown)) : QString()));
}

}

int Download(Database& db, const QString& host, const Period& range)
{
    const net::Reply reply = net::HttpGet(
        net::Address(host, "/nav.aspx?StartDate=" + FormatDate(range.StartDate) + "&EndDate=" + FormatDate(range.EndDate)), std::chrono::minutes(2));
    Refuse(!reply.Ok(), reply.error);

    const auto plans = db.Column<int>("select PlanInternalNo from InsurancePlan"), funds = db.Column<int>("select FundInternalNo from Fund");
    std::vector<QVariantList> rows;
    int unknown = 0;
    for (const auto& [plan, fund, day, nav] : ReadAnswer(reply.body)) {
        // These rows are dropped without being counted as unknown.
        if (day < range.StartDate || day > range.EndDate || nav == 0) continue;
        if (plans.contains(plan) && funds.contains(fund))
            rows.push_back({plan, fund, day, QVariant::fromValue(nav)});
        else
            ++unknown;
    }
    // Has to come before the delete, or an answer without usable rows would empty the range.
    Refuse(rows.empty(), nothingReceived);
    db.Transaction([&] {
        db.Run("delete from InsurancePlanNAV where Date between :from and :to", {{"from", range.StartDate}, {"to", range.EndDate}});
        db.Insert("InsurancePlanNAV", {"PlanInternalNo", "FundInternalNo", "Date", "NAV"}, rows);
    });
    db.Tell({"InsurancePlanNAV"});
    return unknown;
}

Entity DownloadDialog(Database& db)
{
    const QDate latest = db.Date("select max(Date) from InsurancePlanNAV"), yesterday = Today().addDays(-1);
    // With 10 March as the latest stored day, the range starts on 11 March. An empty table gives
    // yesterday alone.
    Fields fields = RangeFields({latest.isValid() ? latest.addDays(1) : yesterday, yesterday});
    fields.push_back({"Web Site :", "host", Start{QString("")}, Kept{"NAVHost"}, Wide});
    return {.name = "NAVDownload", .caption = "Download NAV", .save = DownloadAsChosen, .button = "&Download", .pages = {{"Main", fields}}};
}

}
