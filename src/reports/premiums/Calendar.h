#pragma once
#include "reports/common/Columns.h"

namespace reports {

// An amount that falls due on a day. The row has PolicyColumns and PolicyAddresses.
struct CalendarEntry : Row {
    QDate date;
    Money amount;
};

// What the calendars of premiums and of loan interest share: the settings, the year, and the two ways to print it by family or holder.
class Calendar {
public:
    static Entity Settings(const QString& name, const std::function<Report(const Calendar&)>& make);
    explicit Calendar(Row settings);

    // The conditions on the policies, but for the mode. A calendar of loans names the column that tells when they were granted.
    Query Chosen(const QString& granted = {}) const;
    bool Takes(const QString& mode) const { return TakesMode(settings, mode); }
    QString Order() const { return OrderOf(byFamily ? "F" : "H"); }
    const char* GroupKey() const { return byFamily ? "FamilyInternalNo" : "HolderInternalNo"; }

    struct Paper {
        QString title;    // The year is added to it.
        QString note{};
        std::function<Blocks(std::span<const Row>)> footer{};    // Below each family or holder.
    };
    // The twelve months side by side: one line for each run of entries with the same value of `lineKey`, and `more` columns after them.
    Report QuickLook(const Paper& paper, const std::vector<CalendarEntry>& entries, const char* lineKey, const std::vector<Column<Row>>& more) const;
    // One line for each entry, month after month, with `columns` between the policy's number and the spaces to fill in by hand.
    Report Detailed(const Paper& paper, std::vector<CalendarEntry> entries, const std::vector<Column<CalendarEntry>>& columns) const;

    const bool byFamily, isQuickLook, isFinancial;
    const QDate from, to;

private:
    QString Title(const Paper& paper) const;
    Group<Row> Owner(const Paper& paper, Foot foot, Begin start) const;

    Row settings;
};

}
