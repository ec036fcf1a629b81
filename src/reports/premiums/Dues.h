#pragma once
#include "ledger/Payers.h"
#include "reports/common/Columns.h"

namespace reports {

// One line of the reports and letters on premiums due: a policy with what is owed on it. The row has PolicyColumns, PolicyAddresses, FUP
// and DueDate.
struct DueRow : Row {
    Money premium{};    // The one that holds at the FUP; in a list of each premium, its own.
    plans::Arrears owed{};
    ledger::Payer payer{};    // Only letters tell who pays.
};

// Which unpaid premiums. What they cost is reckoned for a payment today.
struct DueChoice {
    QDate from{}, to{};    // Without the first date: however long ago.
    bool each = false;     // A row for each premium; else one for each policy, with its last one.
    QString order{};       // By family, holder, policy number, area or due date: F, H, P, A, D.
    // For letters: each row has all that one payer owes, by today and in the period. A policy of which several pay has rows for each of them. In
    // lists what is owed counts the premiums due up to the last day, or up to that of the row.
    bool byPayer = false;
    // Also policies that have matured, ended by a claim or a surrender, or can't be revived any more, with the premiums that lay open by then.
    // Nothing is owed on them.
    bool listsEnded = false;
};
// Other policies on which nothing is owed any more are left out. A premium is found by the mode in which it falls due, if the query's settings have
// modes, and a row for several premiums by any of theirs. The query's conditions may name what JoinPolicy joins, and the first unpaid premium
// u.FUP. The rows live as long as the query.
std::vector<DueRow> FindDues(Query& query, const DueChoice& choice);

// Whom reminders by SMS go to: each policy on which something is owed once, with all that is owed on it, and the last date of that, under the names
// that messages know.
QVariantList HolderList(const std::vector<DueRow>& rows);

// The columns of these rows. What is owed belongs to the policy: it counts once in each total, however many lines the policy has.
namespace due {
extern const Column<DueRow> instalment, pending, graceDays, lateFee, validUpto, tax, feeTax, taxes, amount;
// Leads a list by date. The year stands only where the period has several.
Column<Row> Day(Row settings);
}

// A list that saves pages names its period beside the title, not in it.
Report NarrowList(const QString& title, Row settings, const Block& list);

// The settings that the lists of premiums and of loan interest due share.
Entity DueSettings(const QString& name, const std::function<Report(Row)>& make);
// The policies that are ticked; where none is, the order by area takes none and the others take all.
Query ChosenForDues(Row settings);
// By which status a list of loan interest chooses the policy p. One that is lent on after it has matured counts as fully paid, too.
QString StatusOfLoan(Row settings, const QString& granted);
// The groups of an order. The order by area names its areas in a headline or, in a narrow list, in a column.
template<class Line> std::vector<Group<Line>> DueGroups(Row settings, bool areaHeadline)
{
    const QString order = settings.Text("order");
    if (order == "F") return {group::Family(settings), group::HolderInFamily()};
    if (order == "H") return {group::Holder(settings, false)};
    if (order == "A") return {group::Area(settings, areaHeadline), group::Namesakes()};
    if (order == "D") return {{.key = Of("DueDate"), .keep = true, .rule = true}};
    return {};
}

}
