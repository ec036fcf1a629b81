/*
 * Holds the columns and groups that reports on policies share, so that they look and add up alike.
 * Both read their fields from the row by name, so a query must select what the chosen ones use.
 * Functions that take the settings react to two ticks, one for addresses and one for new pages,
 * which they test through IsTicked. A group's key decides which rows belong together, mostly by an
 * internal number, so equal names do not merge.
 */
#include "reports/common/Columns.h"
#include "core/Modes.h"
#include "core/PolicyStatus.h"
#include "reports/common/Address.h"

namespace reports {
namespace {

// False where there are no settings or the report has no such field, so a report without the tick
// box can use the same columns and groups. The field is read only once it is known to exist.
bool IsTicked(Row settings, const char* field) { return settings && settings.In().ColumnIndex(field) >= 0 && settings.Bit(field); }

Cell Status(Row policy)
{
    const QString status = policy.Text("PolicyStatus");
    return {GetPolicyStatusText(status), HasStoppedPaying(status) ? QColor(Qt::red) : QColor()};
}

// Without the tick the function is empty and the group gets no header. Otherwise the first row
// speaks for the whole group, so the group must have at least one. The prefix is kept as a pointer
// and has to outlive the report, as a literal does.
std::function<Blocks(std::span<const Row>)> AddressBelow(Row settings, const char* address)
{
    if (!IsTicked(settings, "address")) return {};
    return [address](std::span<const Row> rows) { return Blocks{{.text = AddressLines(rows[0], address).join(", "), .role = Role::Note}}; };
}

}

namespace column {

// These columns are shared and constant; a report adapts its own copy with As or Once.
const Column<Row> holder{"Name Of Policy Holder", Of("HolderName")};
const Column<Row> policyNo{"Policy No", Of("PolicyNo")};
const Column<Row> commencement{"Comm Date", Of("DOC")};
const Column<Row> plan{"P/T/PT", PlanText};
const Column<Row> planNo{"Plan No", Of("PlanNo")};
const Column<Row> terms{"T/PT", [](Row policy) { return policy.Text("Term") + '/' + policy.Text("PremiumPayiTerm"); }};
const Column<Row> mode{"Mode", ModeText};
const Column<Row> sumAssured{"Sum Assured", Of("SumAssured"), rupees};
const Column<Row> premium{"Premium", Of("NextPremium"), paise};
const Column<Row> agency{"Agency", AgencyText};
const Column<Row> branchAgency{"Br-Ag", BranchAgencyText};
const Column<Row> branch{"Branch", Of("BranchNo")};
const Column<Row> mobile{"Mobile No", Of("Mobile")};
const Column<Row> status{"Status", Status};
// A cell shows the premium of one instalment, while the total adds its yearly amount by the mode.
// Premiums of different modes could not be summed otherwise.
const Column<Row> yearlyPremium{.caption = "Premium",
                                .value = Of("NextPremium"),
                                .format = paise,
                                .sum = Add::EachRow,
                                .adds = [](Row policy) { return GetAnnualisedAmount(policy.Text("Mode"), policy.Amount("NextPremium")); },
                                .unit = "p.a."};
const Column<Row> fup{"FUP Date", Of("FUP")};
const Column<Row> dueDate{"Due Date", Of("DueDate")};
const Column<Row> area{"Area", AreaText};
const Column<Row> termRider{"Term Rider S.A.", Of("TermRiderAmount"), rupeesOrBlank};
const Column<Row> criticalIllness{"Critical Illness S.A.", Of("CriticalIllnessSA"), rupeesOrBlank};
// A policy has either an accident benefit or this rider.
const Column<Row> accidentCover{
    "Accident S.A.", [](Row policy) { return policy.Amount(policy.Has("AccidentRiderSum") ? "AccidentRiderSum" : "AccidentAmount"); }, rupeesOrBlank};

// Only the pointer to the name is kept, so pass a literal or a string that lasts as long as the
// column.
Column<Row> Amount(const QString& caption, const char* name, const QString& format)
{
    return {caption, [name](Row row) { return row.Amount(name); }, format, Add::EachRow};
}

// Where the field `by` is filled the amount is shown struck out and adds nothing: 300 and a struck
// 200 total 300.
Column<Row> StruckOut(Column<Row> amount, const char* by)
{
    amount.adds = [by, value = amount.value](Row row) { return row.Has(by) ? Money() : value(row); };
    // The old function is captured before the new one is assigned, so this wraps it and does not
    // call itself.
    amount.value = [by, value = amount.value](Row row) {
        Cell cell = value(row);
        cell.strike = row.Has(by);
        return cell;
    };
    return amount;
}

Column<Row> Blank(const QString& caption, int blanks)
{
    return {caption, [room = QString(blanks, QChar::Nbsp)](Row) { return room; }};
}

// With the tick, rows need the columns that AddressColumns gives under the prefix "Letter". The
// address stands below the name in the same cell.
Column<Row> AddressedHolder(Row settings)
{
    if (!IsTicked(settings, "address")) return holder.Once();
    const auto addressed = [](Row policy) {
        Cell cell(policy.Text("HolderName"));
        cell.bold = true;
        cell.under = AddressLines(policy, "Letter").join(", ");
        return cell;
    };
    return Column<Row>{holder.caption, addressed}.Once();
}

// Shows an address once for neighbouring holders who share it. It remembers the holder before, so
// cells must be asked for in the order of the rows.
Column<Row> HolderInArea(Row settings)
{
    struct Before {
        int holder = 0;
        QString address{};
        bool isShared = false;
    };
    Column<Row> column = AddressedHolder(settings);
    // The memory is held by a shared pointer, so copies of the column's function go on using the
    // same one.
    column.value = [plain = column.value, before = std::make_shared<Before>()](Row policy) {
        Cell cell = plain(policy);
        const int holder = policy.Int("HolderInternalNo");
        // Decided once for each holder, then kept for his further rows. The full address is stored
        // before it is cleared, so a third holder at the same address is recognised too.
        if (holder != before->holder) *before = {holder, cell.under, cell.under == before->address};
        if (before->isShared) cell.under.clear();
        cell.bold = false;
        return cell;
    };
    return column;
}

}

namespace group {

Begin StartOf(Row settings) { return IsTicked(settings, "newPage") ? Begin::NewRun : Begin::Flow; }

Group<Row> Family(Row settings, const QString& total)
{
    return {.key = Of("FamilyInternalNo"),
            .caption = "Family",
            .name = TextOf("FamilyName"),
            .total = total,
            .foot = Foot::SeveralGroups,
            .start = StartOf(settings),
            .rule = true,
            .header = AddressBelow(settings, "Family")};
}

Group<Row> HolderInFamily() { return {.key = Of("HolderInternalNo"), .keep = true}; }
// Has no total. It parts two holders of one name, so that the second is named as well.
Group<Row> Namesakes() { return {.key = Of("HolderInternalNo"), .foot = Foot::Never}; }

Group<Row> Holder(Row settings, bool headline)
{
    Group<Row> holder{.key = Of("HolderInternalNo"),
                      .total = "Holder Total",
                      .start = StartOf(settings),
                      .keep = true,
                      .rule = headline || IsTicked(settings, "address")};
    // Without a headline there is no caption, name or address above the rows, only the total below
    // them.
    if (!headline) return holder;
    holder.caption = "Policy Holder";
    holder.name = TextOf("HolderName");
    holder.header = AddressBelow(settings, "Letter");
    return holder;
}

Group<Row> Area(Row settings, bool headline)
{
    // The key ignores case, so "North" and "NORTH" are one area, while the name is printed as
    // written.
    return {.key = [](Row policy) { return AreaText(policy).toLower(); },
            .caption = headline ? "Area" : "",
            .name = AreaText,
            .total = "Area Total",
            .start = StartOf(settings),
            .rule = true,
            .headline = headline};
}

Group<Row> Plan(Row settings) { return {.key = Of("PlanInternalNo"), .total = "Plan Total", .start = StartOf(settings), .rule = true}; }

Group<Row> Agency(Begin start)
{
    return {.key = Of("AgencyInternalNo"),
            .caption = "Agency",
            .name = [](Row row) { return "Agency : " + row.Text("AgencyName"); },
            .total = "Agency Total",
            .foot = Foot::Always,
            .start = start,
            .rule = true};
}

Group<Row> Policy() { return {.key = policyKey, .keep = true}; }

Group<Row> Year(const char* date, Foot foot, Begin start)
{
    const auto year = [date](Row row) { return row.Date(date).toString("yyyy"); };
    return {.key = year, .caption = "Year", .name = year, .total = "Year Total", .foot = foot, .start = start, .rule = true};
}

Group<Row> Month(const char* date, const QString& total)
{
    // The year is part of the key, so March 2023 and March 2024 stay apart. The key is a text that
    // gives no order: the rows must already come by date.
    const auto month = [date](Row row) { return row.Date(date).toString("MMMM yyyy"); };
    return {.key = month, .caption = "Month", .name = month, .total = total, .rule = true};
}

Group<Row> Day(const char* date) { return {.key = Of(date), .keep = true}; }

}

Block Listed(const QString& heading, const std::vector<Row>& rows, const std::vector<Column<Row>>& columns)
{
    // Heading and table are wrapped in one block, so that the space and the wish to be kept
    // together apply to both.
    return {.blocks = {{.text = heading, .role = Role::Strong}, MakeTable<Row>(rows, columns)}, .space = 4, .keep = true};
}

}
