/*
 * Builds the three grids that the option dialog adds for a quotation. Each builder first decides
 * whether the plan has a use for its grid and returns none otherwise. A grid's fill turns the
 * state of the line into rows, its rules or check watch over the input, and its take writes the
 * result back. The functions hold the line by reference, so it must outlive the grid. Instalments
 * paid ahead are kept in a schedule object between fill and take, while funds and postponed
 * benefits are read from the rows at the end.
 */
#include "lines/Checks.h"
#include "lines/options/AdvanceInstalments.h"
#include "lines/options/OptionLines.h"
#include "platform/system/Ask.h"

using namespace entity;

// What only a quotation plays with: how funds grow, premiums paid ahead, benefits taken later.
namespace lines::options {

std::optional<Grid> FundGrid(PlanLine& line)
{
    if (!line.Plan()->traits.unitLinked) return {};
    // With fund details the user sees the name and the NAV. Without them both columns are hidden
    // but still filled.
    const bool named = line.Plan()->traits.fundDetails;
    Fields columns{{"", "Selected", Start{false}}};
    columns.push_back({"Fund Name", "FundName", Translated, named ? ReadOnly : Hidden});
    columns.push_back(named ? Field{"NAV", "NAV", Format{"#,0.0000"}} : Field{"", "NAV", Hidden});
    columns.insert(columns.end(), {{"Fund Growth %|Default", "AnnualReturn", Start{QVariant::fromValue(Money())}},
                                   {"Fund Growth %|Option 2", "AnnualReturn2", Start{QVariant::fromValue(Money())}},
                                   {"Fund Growth %|Option 3", "AnnualReturn3", Start{QVariant::fromValue(Money())}},
                                   {"Fund Growth %|Option 4", "AnnualReturn4", Start{QVariant::fromValue(Money())}},
                                   {"", "FundInternalNo", Hidden}});
    return Grid{.field = {"", "Fund", Ticks, columns},
                .fill =
                    [&line](Row o) {
                        // The hidden FundInternalNo goes along in the row, because take finds the
                        // row of a fund by it.
                        for (const PlanLine::Fund& f : line.Funds)
                            o.Lines("Fund").Add({{"Selected", f.Selected},
                                                 {"FundName", f.FundName},
                                                 {"NAV", QVariant::fromValue(f.NAV)},
                                                 {"AnnualReturn", QVariant::fromValue(f.AnnualReturn)},
                                                 {"AnnualReturn2", QVariant::fromValue(f.AnnualReturn2)},
                                                 {"AnnualReturn3", QVariant::fromValue(f.AnnualReturn3)},
                                                 {"AnnualReturn4", QVariant::fromValue(f.AnnualReturn4)},
                                                 {"FundInternalNo", f.FundInternalNo}});
                    },
                .rules = {{{"Fund"},
                           [](Row fund) {
                               // The NAV is refused only when it was changed, so a fund that came
                               // with a NAV of 0 can stand until someone edits it.
                               Refuse(fund.Woke("NAV") && fund.Amount("NAV") <= 0, fund.In().captionOf("NAV") + " must be greater than 0", "NAV");
                               CheckTypedRates(fund, {"AnnualReturn", "AnnualReturn2", "AnnualReturn3", "AnnualReturn4"}, 100);
                           }},
                          {{"Fund.Selected"},
                           [](Row chosen) {    // one at most
                               // Clearing the tick of another row can wake this rule for that row,
                               // and it then ends here. If A is ticked and the user ticks B, B
                               // clears A, and A clears nothing.
                               if (!chosen.Bit("Selected")) return;
                               for (const Row& other : chosen.In().Rows())
                                   if (!(other == chosen)) other["Selected"] = false;
                           }}},
                .take =
                    [&line](Row o) {
                        bool any = false;
                        for (PlanLine::Fund& f : line.Funds) {
                            // Found by number and not by position, so the order of the rows
                            // doesn't matter.
                            const Row r = o.Lines("Fund").Find({{"FundInternalNo", f.FundInternalNo}});
                            f.Selected = r.Bit("Selected");
                            // Where the NAV is hidden the user can't have changed it, and the line
                            // keeps its own.
                            if (line.Plan()->traits.fundDetails) f.NAV = r.Amount("NAV");
                            f.AnnualReturn = r.Amount("AnnualReturn");
                            f.AnnualReturn2 = r.Amount("AnnualReturn2");
                            f.AnnualReturn3 = r.Amount("AnnualReturn3");
                            f.AnnualReturn4 = r.Amount("AnnualReturn4");
                            // The rule above leaves one tick at most, so this is the one fund
                            // chosen. If none is ticked, the old number stays and the refusal
                            // below stops the saving.
                            if (f.Selected) line.FundInternalNo = f.FundInternalNo;
                            any |= f.Selected;
                        }
                        // Comes after the loop, so the growth rates are already in the line when
                        // this refuses. That does no harm in the dialog's working copy, since the
                        // next attempt writes them again.
                        Refuse(!any, "Fund Name must be selected", "Fund");
                    }};
}

std::optional<Grid> AdvanceGrid(PlanLine& line)
{
    // Fill, rule and take share this one schedule, and they run long after this function has
    // returned, hence the shared ownership. It starts from the instalments that the line has
    // already.
    const auto schedule = std::make_shared<AdvanceInstalments>(*line.Plan(), line, line.AdvanceInstallment);
    // A plan and line that leave no instalment to pay ahead get no page.
    if (!schedule->Count()) return {};
    // Writes the state of the schedule into the rows, where row i stands for instalment i. It goes
    // through the whole list, as a payment on one date may change what other dates show.
    const auto show = [schedule](RecordSet& set) {
        for (int i = 0; i < schedule->Count(); ++i) {
            const Row r = set.At(i);
            r["NoOfInstallment"] = schedule->Paid(i);
            r["ActualPremium"] = schedule->Price(i);
            r["Saving"] = schedule->Saving(i);
        }
    };
    const Start nothing{QVariant::fromValue(Money())};
    return Grid{.field = {"", "AdvanceInstallment", Ticks,
                          Fields{{"Date", "Date", ReadOnly},
                                 {"Age", "Age", ReadOnly},
                                 {"No of Installment", "NoOfInstallment"},
                                 {"Actual Payment", "ActualPremium", ReadOnly, nothing},
                                 {"Saving", "Saving", ReadOnly, nothing}}},
                .fill =
                    [=](Row o) {
                        RecordSet& set = o.Lines("AdvanceInstallment");
                        // The rows must all exist before show runs, because it reaches for each by
                        // its index.
                        for (int i = 0; i < schedule->Count(); ++i) set.Add({{"Date", schedule->DateOf(i)}, {"Age", schedule->AgeOf(i)}});
                        show(set);
                    },
                .rules = {{{"AdvanceInstallment.NoOfInstallment"},
                           [=](Row r) {
                               if (!r.Woke("NoOfInstallment")) return;
                               // Pay may accept another number than the one typed, and then
                               // returns a text that says so. The schedule, not the cell, holds
                               // what counts.
                               const QString corrected = schedule->Pay(r.In().IndexOf(r), r.Int("NoOfInstallment"));
                               // Brings the accepted number back into the cell before the message
                               // appears, so the user reads the warning beside the corrected
                               // figures.
                               show(r.In());
                               if (!corrected.isEmpty()) ask->Say(corrected, Ask::Warning);
                           }}},
                .take = [&line, schedule](Row) { line.AdvanceInstallment = schedule->List(); }};
}

std::optional<Grid> PostponeGrid(PlanLine& line)
{
    if (!line.Plan()->traits.switches.FAllowsSBPostpone) return {};
    // Taken once and copied into fill and check, so both reckon from the same age.
    const int age = line.Age();
    return Grid{.field = {"", "SBPostpone", Ticks,
                          Fields{{"Date", "Date", ReadOnly},
                                 {"Age", "Age", ReadOnly},
                                 {"Survival Benefit|Year", "SBYear", ReadOnly, Start{0}},
                                 {"Survival Benefit|Receive At Age", "ReceiveAtAge", Start{0}}}},
                .fill =
                    [&line, age](Row o) {
                        for (const int month : line.Plan()->FillSurvivalBenefitMonths(line)) {
                            // Whole years only: month 60 gives year 5, and so would month 65.
                            const int year = month / 12;
                            const QDate date = line.DOC.addYears(year);
                            // An earlier choice is recognised by the date on which the benefit
                            // falls due. If that date has moved, the choice isn't found and the
                            // row starts with 0, which means not postponed.
                            const auto later = std::ranges::find(line.SBPostpones, date, &plans::TSBPostpone::Date);
                            o.Lines("SBPostpone")
                                .Add({{"Date", date},
                                      {"Age", age + year},
                                      {"SBYear", year},
                                      {"ReceiveAtAge", later == line.SBPostpones.end() ? 0 : age + year + later->YearsLater}});
                        }
                    },
                .check =
                    [&line, age](Row r) {
                        // The age wanted must lie after the benefit falls due and not beyond the
                        // term. At age 30 with a benefit in year 5 and a term of 20, 36 to 50 are
                        // accepted, while 35 and 51 are refused. 0 passes, as nothing is postponed
                        // then.
                        const int wanted = r.Int("ReceiveAtAge"), year = r.Int("SBYear");
                        Refuse(wanted > 0 && (wanted - age <= year || wanted - age > line.Term),
                               QString("Max allowed value is between %1 and %2").arg(year + age + 1).arg(age + line.Term), "ReceiveAtAge");
                    },
                .take =
                    [&line](Row o) {
                        // The list is built anew from the rows, so a benefit set back to 0
                        // disappears from it.
                        line.SBPostpones.clear();
                        // Turns the age back into a distance, the reverse of fill: a benefit due
                        // at 35 and wanted at 38 is kept as 3 years later, and fill shows 35 + 3 =
                        // 38 again.
                        for (const Row& r : o.Lines("SBPostpone").Rows())
                            if (r.Int("ReceiveAtAge") > 0)
                                line.SBPostpones.push_back({r.Date("Date"), r.Int("SBYear"), r.Int("ReceiveAtAge") - r.Int("Age")});
                    }};
}

}
