/*
 * Lets the user enter, correct, move and delete fund prices one day at a time. The hidden fields
 * ReadFrom and AsRead hold it together: Show notes in them which stored day the lines came from
 * and how they looked, FollowDate decides by them what a new date brings up, and Save compares
 * them with the table before it replaces anything. DeleteDays and the fields and check for a range
 * of days stand beside this dialog.
 */
#include "presentations/funds/FundValues.h"
#include "core/Codes.h"
#include "ledger/Deletes.h"
#include "platform/data/UndoLog.h"
#include "platform/entity/Declined.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"

using namespace entity;

namespace funds {
namespace {
// Rows of values keep this order: Fingerprint takes the price from place 2, and Save adds the date
// as the fourth, behind these three.
const QStringList columns{"PlanInternalNo", "FundInternalNo", "NAV"};

// Lines without a plan are left out, so a blank line neither counts as a change nor gets stored.
std::vector<QVariantList> ValuesIn(RecordSet& set)
{
    std::vector<QVariantList> values;
    for (const Row& row : set.Rows())
        if (row.Has("PlanInternalNo")) values.push_back({row.Value(columns[0]), row.Value(columns[1]), row.Value(columns[2])});
    return values;
}

// The fixed order matters, because Fingerprint compares texts: the same values in another order
// would look changed.
std::vector<QVariantList> StoredOn(Database& db, QDate day)
{
    RecordSet stored(db, "select * from InsurancePlanNAV where Date = :day order by PlanInternalNo, FundInternalNo");
    stored.Open({{"day", day}});
    return ValuesIn(stored);
}

// Tells whether a day's values are still those that were read.
QString Fingerprint(const std::vector<QVariantList>& values)
{
    QStringList parts;
    for (const QVariantList& value : values) parts << value[0].toString() << value[1].toString() << value[2].value<Money>().ToText();
    return parts.join(' ');
}

// A stored value may be of a plan or fund that is no longer offered.
void OfferFunds(Row value)
{
    Database& db = value.In().Base();
    // Must happen before `own` is built, or the fund of the former plan would still be offered
    // under the new one.
    if (value.Woke("PlanInternalNo")) value["FundInternalNo"] = QVariant();
    const Values own{{"plan", value.Int("PlanInternalNo")}, {"fund", value.Int("FundInternalNo")}};
    value.Suggest("PlanInternalNo",
                  codes::Of(db.Run("select PlanNo || '   ' || PlanName, PlanInternalNo from InsurancePlan where PlanInternalNo = :plan "
                                   "or PlanInternalNo in (select PlanInternalNo from PlanNAVReturn) order by PlanInternalNo",
                                   own)));
    value.Offer("FundInternalNo", codes::Of(db.Run("select Name, FundInternalNo from Fund where FundInternalNo = :fund or FundInternalNo in "
                                                   "(select FundInternalNo from PlanNAVReturn where PlanInternalNo = :plan) order by Name",
                                                   own)));
}

// A line counts as entered as soon as it has a plan, even while its fund or price is still
// missing.
bool HasEntered(Row entry) { return Fingerprint(ValuesIn(entry.Lines("values"))) != entry.Text("AsRead"); }

// The values of another day take the place of those that the user has entered.
void Show(Row entry, QDate day, const std::vector<QVariantList>& stored)
{
    RecordSet& values = entry.Lines("values");
    // Throws before a field or line has changed, so after a "no" the entry still holds what the
    // user typed.
    if (HasEntered(entry) && !ask->MayLose("Changes were made. Do you really want to discard them")) throw Declined{};
    // Stays empty for a day without values, so that Save has no old rows to compare or delete.
    entry["ReadFrom"] = stored.empty() ? QVariant() : day;
    entry["AsRead"] = Fingerprint(stored);
    values.Quietly([&] {
        values.Open();
        values.Append(columns, stored);
    });
}

// A day without values takes over those in the dialog, but not those that the last save has left there. If the user has opened a day to correct its
// date, the save moves its values; those that came up while he typed a date stay on their own day.
void FollowDate(Row entry)
{
    const QDate day = entry.Date("Date"), opened = entry.Date("Opened");
    if (!entry.Woke("Date") || !day.isValid() || day == entry.Date("ReadFrom")) return;
    Database& db = entry.In().Base();
    // Say 5 March was opened and the date becomes 8 March, which has no values: no branch applies,
    // the lines stay, and Save moves them from the 5th to the 8th. Had the 7th come up on the way
    // with values of its own, ReadFrom would be the 7th, and the last branch would bring back the
    // lines of the 5th. Without an opened day, ReadFrom is cleared, so the lines are saved as new
    // ones and the day they came from keeps its own.
    if (const std::vector<QVariantList> stored = StoredOn(db, day); !stored.empty())
        Show(entry, day, stored);
    else if (entry.Has("LastSaved") && entry.Date("ReadFrom") == entry.Date("LastSaved") && !HasEntered(entry))
        Show(entry, day, {});
    else if (!opened.isValid())
        entry["ReadFrom"] = QVariant();
    else if (entry.Date("ReadFrom") != opened)
        Show(entry, opened, StoredOn(db, opened));
}

void Check(Row entry)
{
    Refuse(!entry.Has("Date"), "Date must have a value", "Date");
    Refuse(entry.Date("Date") > Today(), "Please enter a date which is less than or equal to current date", "Date");
    std::set<std::pair<int, int>> seen;
    for (const Row& value : entry.Lines("values").Rows()) {
        // Passes over the blank line that nobody has filled in. A line that was touched must be
        // complete.
        if (value.IsUntouched() && !value.Has("PlanInternalNo")) continue;
        Refuse(!value.Has("PlanInternalNo") || !value.Has("FundInternalNo") || value.Amount("NAV") <= 0,
               "Each line needs a plan, a fund and a NAV above 0", "values");
        Refuse(!seen.insert({value.Int("PlanInternalNo"), value.Int("FundInternalNo")}).second, "A fund of a plan can have only one NAV a day",
               "values");
    }
    // An entry without lines is allowed only if its values were read from a day: saving it then
    // empties that day.
    Refuse(seen.empty() && !entry.Has("ReadFrom"), "Each line needs a plan, a fund and a NAV above 0", "values");
}

void Save(Row entry)
{
    Database& db = entry.In().Base();
    const QDate day = entry.Date("Date"), readFrom = entry.Date("ReadFrom");
    std::vector<QVariantList> rows = ValuesIn(entry.Lines("values"));
    for (QVariantList& row : rows) row << day;
    db.Transaction([&] {
        // The day is read again inside the transaction and compared with what the dialog was
        // given, so that values stored in the meantime aren't overwritten.
        const bool changed = readFrom.isValid() && Fingerprint(StoredOn(db, readFrom)) != entry.Text("AsRead");
        // When the values go to another day than they came from, that day must still be empty.
        Refuse(changed || (day != readFrom && !StoredOn(db, day).empty()),
               "Another user has changed the values of this day. Please open them again.");
        // Goes before the insert: if the date is unchanged, the new rows take the place of the old
        // ones on the same day.
        if (readFrom.isValid()) db.Run("delete from InsurancePlanNAV where Date = :day", {{"day", readFrom}});
        db.Insert("InsurancePlanNAV", columns + QStringList{"Date"}, rows);
    });
    db.Tell({"InsurancePlanNAV"});
}

}

void OpenDay(EntityModule& entry, QDate day)
{
    const Row row = entry.Set().Current();
    // Opened is set first, because FollowDate, the rule on Date, reads it.
    row["Opened"] = day;
    row["Date"] = day;
}

Entity DayEntry()
{
    // Both lambdas below share this date and keep it alive after DayEntry has returned. It is
    // invalid until the first save, and a new entry then starts empty.
    const auto saved = std::make_shared<QDate>();    // The next entry begins with this day and its values.
    return {.name = "NAV",
            .caption = "NAV Register",
            .newRow =
                [saved](Row entry) {
                    // Each date brings up its own values. What was entered for one day doesn't go back with the date into the lines of another.
                    entry.In().host->undo->withoutSlips.insert({&entry.In(), "Date"});
                    if (!saved->isValid()) return;
                    entry["Date"] = entry["LastSaved"] = *saved;
                    Show(entry, *saved, StoredOn(entry.In().Base(), *saved));
                },
            .check = Check,
            .rules = {{{"Date"}, FollowDate}, {{"values"}, OfferFunds}},
            .save =
                [saved](Row entry) {
                    // The day is remembered only once Save has gone through, so a refused save
                    // leaves the former one.
                    Save(entry);
                    *saved = entry.Date("Date");
                },
            .pages = {{"Main",
                       {{"Date :", "Date", Start{QDate()}},
                        {"", "LastSaved", Start{QDate()}, Hidden},
                        {"", "ReadFrom", Start{QDate()}, Hidden},
                        {"", "AsRead", Hidden},
                        {"", "Opened", Start{QDate()}, Hidden},
                        {"", "values", Fields{{"Plan", "PlanInternalNo"}, {"Fund", "FundInternalNo"}, {"NAV", "NAV", Format{"#,0.0000"}}}}}}}};
}

void DeleteDays(Database& db, const std::set<QDate>& days)
{
    // One transaction for the whole set: if one day fails, the others stay too.
    db.Transaction([&] {
        for (const QDate day : days) ledger::spdInsurancePlanNAV(db, day);
    });
    db.Tell({"InsurancePlanNAV"});
}

Fields RangeFields(const Period& start) { return {{"From Date : ", "from", Start{start.StartDate}}, {"To Date : ", "to", Start{start.EndDate}}}; }

Period CheckedRange(Row dialog)
{
    // If both dates are missing, the message goes to `from`. Equal dates pass and give a range of
    // one day.
    Refuse(!dialog.Has("from") || !dialog.Has("to"), "From & To Date must be enterd", dialog.Has("from") ? "to" : "from");
    Refuse(dialog.Date("to") < dialog.Date("from"), "From Date must be less than or equal to To Date", "from");
    return {dialog.Date("from"), dialog.Date("to")};
}

}
