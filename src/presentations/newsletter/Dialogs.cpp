/*
 * Lets the user edit top-ups and withdrawals in one grid and the instalments, premium years and
 * surrender ages of the lines in another. Both fill a form with one row for each entry and find
 * the entry again by the row's position, so rows and entries must keep the same order. EditTopUps
 * works on copies of the schedule: each change adds a new one, and a field of the form holds the
 * index of the one in force. What the caller passed in changes only when the form saves.
 */
#include "core/Modes.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"
#include "presentations/newsletter/TopUps.h"

using namespace entity;

// The two grids of the settings that are too wide for the panel beside the preview.
namespace presentations {
namespace {
using illustration::Line;

const Start anAmount{QVariant::fromValue(Money())}, aNumber{0}, aDate{QDate(2000, 1, 1)}, aText{QString("")};

// A zero becomes a null value, so that the cell holds nothing instead of a 0.
QVariant Shown(Money amount) { return amount == 0 ? QVariant() : QVariant::fromValue(amount); }
QVariant Shown(int number) { return number == 0 ? QVariant() : QVariant(number); }

// Rewrites the four amounts in every row, since a change in one may alter others. The rows must
// already exist, one for each entry and in the same order.
void ShowAmounts(const TopUpSchedule& schedule, RecordSet& rows)
{
    for (int i = 0; const TopUpSchedule::Entry& entry : schedule.Entries()) {
        const Row row = rows.At(i++);
        row["NAV"] = Shown(entry.NAV);
        row["Topup"] = Shown(entry.Topup);
        row["WithDrawl"] = Shown(entry.WithDrawl);
        row["WithDrawlPremium"] = Shown(entry.WithDrawlPremium);
    }
}

// The schedule after each change. The form tells which one holds, so that the schedule goes back when the form does.
using Schedules = std::vector<TopUpSchedule>;
// Index 0 is the schedule as it was when the form opened. The reference points into the vector and
// ends with the next push_back, so callers copy the schedule before they change it.
const TopUpSchedule& Now(const Schedules& all, Row form) { return all[size_t(form.Int("schedule"))]; }
void Change(Schedules& all, Row form, const TopUpSchedule& schedule)
{
    // Stored first, so that the index written below already has its schedule. Nothing is removed:
    // if the form goes back from 2 to 1, the next change gets index 3, and the older indices still
    // find what they stood for.
    all.push_back(schedule);
    form.In().Quietly([&] {
        form["schedule"] = int(all.size()) - 1;
        ShowAmounts(schedule, form.Lines("tblTopup"));
    });
}

void TakeTyped(Schedules& all, Row row)
{
    TopUpSchedule schedule = Now(all, row.In(""));
    const auto index = size_t(row.In().IndexOf(row));
    const bool copy = row.In("").Bit("chbCopyTopup");
    QString objection;
    // Handles one changed column per call, the first that matches. Only a top-up can bring an
    // objection.
    if (row.Woke("Topup"))
        objection = schedule.SetTopUp(index, row.Amount("Topup"), copy);
    else if (row.Woke("WithDrawl"))
        schedule.SetWithdrawal(index, row.Amount("WithDrawl"), copy);
    else if (row.Woke("WithDrawlPremium"))
        schedule.SetPremiumReduction(index, row.Amount("WithDrawlPremium"), copy);
    else if (row.Woke("NAV"))
        schedule.SetNAV(index, row.Amount("NAV"));
    else
        return;
    // The grid takes over the schedule before the message appears, so the user reads the objection
    // beside the amounts that now hold.
    Change(all, row.In(""), schedule);
    if (!objection.isEmpty()) ask->Say(objection, Ask::Error);
}

void OfferInstalments(const Line& line, Row row)
{
    Codes years, modes;
    // A plan with benefitInstalments of 5 offers 1 to 5; with 0 the list stays empty.
    for (int count = 1; count <= line.Plan()->traits.benefitInstalments; ++count) years.push_back({QString::number(count), count});
    for (const QString& mode : line.Plan()->traits.settlementModes) modes.push_back({GetModeName(mode), mode});
    row.Suggest("Installment", years);
    row.Suggest("InstallmentMode", modes);
}
}

void EditTopUps(TopUpSchedule& kept, Screens& screens)
{
    Schedules schedules{kept};
    const auto calculate = [&](Row form, Screens&) {
        // Amounts typed after the calculation are no longer copied, until the user ticks the box
        // again.
        form["chbCopyTopup"] = false;
        TopUpSchedule schedule = Now(schedules, form);
        schedule.WithdrawPremiums(form.Int("sleWithdrawFromYear"));
        Change(schedules, form, schedule);
    };
    // The NAV column asks kept, not the schedule in force, whether a row takes a value. That works
    // by position, as kept isn't replaced before saving.
    const Fields columns{{"Date", "Date", ReadOnly, aDate},
                         {"Age", "Age", ReadOnly, aNumber},
                         {"Plan", "PlanNo", ReadOnly, aText},
                         {"NAV", "NAV", Format{"#,0.0000"}, anAmount, If{[&](Row row) { return kept.TakesNAV(size_t(row.In().IndexOf(row))); }}},
                         {"Topup", "Topup", anAmount},
                         {"Withdrawal|Req Amt", "WithDrawl", anAmount},
                         {"Withdrawal|Premium", "WithDrawlPremium", anAmount}};
    // The field named schedule isn't meant for the user: its condition is always false, and it
    // only carries the index that Now reads. The functions here refer to local variables, so they
    // must not be called once EditTopUps has returned.
    const Entity form{.name = "Topup",
                      .caption = "Topup & Withdrawal",
                      .rules = {{{"tblTopup"}, [&](Row row) { TakeTyped(schedules, row); }}},
                      .save = [&](Row form) { kept = Now(schedules, form); },
                      .button = "&OK",
                      .pages = {{"",
                                 {{"", "tblTopup", columns, Ticks},
                                  {"Copy Withdrawal in consecutive Rows", "chbCopyTopup", Start{true}},
                                  {"Automatic Withdrawal of Amt equal to Premium From Year :", "sleWithdrawFromYear", Start{1}},
                                  {"Ca&lculate", "", Press{calculate}},
                                  {"", "schedule", Start{0}, If{[](Row) { return false; }, true}}}}}};
    screens.Fill(form, false, [&](EntityModule& module) {
        std::vector<QVariantList> rows;
        for (const TopUpSchedule::Entry& entry : kept.Entries())
            rows.push_back({entry.Date, entry.Age, kept.LineOf(entry).Plan()->Row().PlanNo, Shown(entry.NAV), Shown(entry.Topup),
                            Shown(entry.WithDrawl), Shown(entry.WithDrawlPremium)});
        // The names must stand in the order of the values in each row above.
        module.Set("tblTopup").Append({"Date", "Age", "PlanNo", "NAV", "Topup", "WithDrawl", "WithDrawlPremium"}, rows);
    });
}

// Gives true only if the form was saved and some line now has more than one instalment with a new
// number or mode. Changes to premium years or surrender age alone give false.
bool EditLineDetails(std::vector<Line>& lines, Screens& screens)
{
    bool choosesInstalments = false;
    const auto lineOf = [&](Row row) -> Line& { return lines[size_t(row.In().IndexOf(row))]; };
    // A line without a mode shows its plan's first one, or an empty text if the plan has none.
    const auto modeOf = [](const Line& line) {
        return line.InstallmentMode.isEmpty() ? line.Plan()->traits.settlementModes.value(0) : line.InstallmentMode;
    };
    const auto take = [&](Row form) {
        for (const Row& row : form.Lines("tblPlan").Rows()) {
            Line& line = lineOf(row);
            // Read before the line is overwritten, and with the mode as the grid showed it. A line
            // with 5 instalments and no mode of its own thus doesn't count as changed when the
            // user just presses OK, though the shown mode is now written into it.
            const std::pair before(line.InstallmentPeriod, modeOf(line));
            line.InstallmentPeriod = row.Int("Installment");
            line.InstallmentMode = row.Text("InstallmentMode");
            choosesInstalments |= line.InstallmentPeriod > 1 && before != std::pair(line.InstallmentPeriod, line.InstallmentMode);
            line.StopPremiumPayment = row.Int("StopPremiumPayment");
            line.SurrenderAtAge = row.Int("SurrenderAtAge");
        }
    };
    const auto check = [&](Row row) {
        const Line& line = lineOf(row);
        const int most = line.Plan()->traits.benefitInstalments, age = row.Int("SurrenderAtAge");
        Refuse(row.Int("Installment") > most, QString("This plan pays its maturity over %1 years at most").arg(most), "Installment");
        // An age of 0 means no surrender. At age 40 with a term of 20, 41 to 60 are accepted; with
        // a term of 0 there is no upper limit.
        Refuse(age && (age <= line.Age() || (line.Term && age > line.Age() + line.Term)), "The age must lie within the term", "SurrenderAtAge");
    };
    const If paysMaturity{[&](Row row) { return !lineOf(row).Plan()->IsAnnuity(); }};    // A pension pays its annuity instead.
    const Fields columns{{"DOC", "CommencementDate", ReadOnly, aDate},
                         {"Plan", "PlanNo", ReadOnly, aText},
                         {"Term", "Term", ReadOnly, aNumber},
                         {"PPT", "PremiumPayiTerm", ReadOnly, aNumber},
                         {"S A", "SumAssured", ReadOnly, Format{"#,0"}, anAmount},
                         {"Maturity in Installment|Yrs", "Installment", aNumber, paysMaturity},
                         {"Maturity in Installment|Mode", "InstallmentMode", aText, paysMaturity},
                         {"Pay Prem For Yrs", "StopPremiumPayment", aNumber, If{[&](Row row) { return lineOf(row).Plan()->traits.stopPremium; }}},
                         {"Surrender At Age", "SurrenderAtAge", aNumber}};
    const Entity form{.name = "Quotation Detail",
                      .rules = {{{"tblPlan.Installment", "tblPlan.SurrenderAtAge"}, check}},
                      .save = take,
                      .button = "&OK",
                      .pages = {{"", {{"", "tblPlan", columns, Ticks}}}}};
    screens.Fill(form, false, [&](EntityModule& module) {
        std::vector<QVariantList> rows;
        for (const Line& line : lines)
            rows.push_back({line.DOC, line.Plan()->Row().PlanNo, line.Term, line.PremiumPayingTerm, Shown(line.SumAssured),
                            Shown(line.InstallmentPeriod), modeOf(line), Shown(line.StopPremiumPayment), Shown(line.SurrenderAtAge)});
        RecordSet& set = module.Set("tblPlan");
        set.Append({"CommencementDate", "PlanNo", "Term", "PremiumPayiTerm", "SumAssured", "Installment", "InstallmentMode", "StopPremiumPayment",
                    "SurrenderAtAge"},
                   rows);
        // The suggestions differ from plan to plan, so they are set row by row, once the rows
        // exist.
        for (const Row& row : set.Rows()) OfferInstalments(lineOf(row), row);
    });
    return choosesInstalments;
}

}
