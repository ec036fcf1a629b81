/*
 * Keeps a table of top-ups and withdrawals, with an entry for each policy year of a line, and cuts
 * or clears what the plan doesn't allow. To check an entry, Before rebuilds its line from the
 * entries and drops the withdrawals from that date on, so earlier years must be settled before
 * later ones. The schedule's own lines stay as they were given until a save succeeds; until then
 * the changes live in the entries. ApplyTo writes them into the caller's lines, and
 * SaveTopupsToQuotations into the database.
 */
#include "presentations/newsletter/TopUps.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "lines/Price.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/system/Progress.h"

namespace presentations {
namespace {
using illustration::Line;
using plans::BenefitArgs, plans::Flow;

// Only a flow on exactly this date counts; without one the answer is zero.
Money On(QDate date, const std::vector<Flow>& flows)
{
    const auto flow = std::ranges::find(flows, date, &Flow::Date);
    return flow == flows.end() ? Money() : flow->Amount;
}

// Keeps the flows sorted, with at most one on a date. Putting 500 on a date replaces what was
// there, and putting 0 just removes it.
void Put(std::vector<Flow>& flows, QDate date, Money amount)
{
    std::erase_if(flows, [&](const Flow& flow) { return flow.Date == date; });
    if (amount > 0) flows.insert(std::ranges::upper_bound(flows, date, {}, &Flow::Date), {date, amount});
}

// As much of the amount as may be withdrawn on the as-on date; for 0, all that may.
Money Allowance(const Line& line, BenefitArgs args, Money amount)
{
    args.Requested = amount;
    // If the plan gives no answer, nothing may be withdrawn.
    return line.Plan()->GetWithdrawableAmount(args, {line.AnnualReturn, line.DOC, args.AsOnDate}).value_or(Money());
}

// By how much one more withdrawal on the as-on date lowers the yearly premium.
Money Reduction(const plans::TDMPlan& plan, BenefitArgs args, Money amount)
{
    if (!plan.traits.switches.FWithdrawalsReduceSA || amount <= 0) return {};
    // Both premiums are for one instalment: if it falls from 2500 to 2300, the difference of 200
    // is what gets annualised. The new withdrawal is added to a copy of the arguments, so the
    // caller's stay as they were.
    const Money before = args.Withdrawals.empty() ? plan.CalcPremiumWithWorking(args) : plan.CalcPremiumAfterWithdrawals(args);
    args.Withdrawals.push_back({args.AsOnDate, amount});
    return GetAnnualisedAmount(args.Mode, before - plan.CalcPremiumAfterWithdrawals(args));
}

// Halves the range between a withdrawal that is too small and one that is enough. The wish is
// first lowered to what the largest withdrawal achieves, so "enough" is true from the start and
// stays true. This relies on a larger withdrawal never lowering the premium by less.
Money FindWithdrawalForPremium(const Line& line, const BenefitArgs& args, Money reduction)
{
    Money tooLittle, enough = Allowance(line, args, 0);
    reduction = std::min(reduction, Reduction(*line.Plan(), args, enough));
    if (reduction <= 0) return {};
    // With a gap of 2 or more, the middle lies between the ends even when rounded to a whole
    // amount. With a smaller gap, rounding could give back one of the ends and the loop would
    // never finish.
    while (enough - tooLittle >= 2) {
        const Money middle = RoundAmount((enough + tooLittle) / 2);
        (Reduction(*line.Plan(), args, Allowance(line, args, middle)) >= reduction ? enough : tooLittle) = middle;
    }
    return Allowance(line, args, enough);
}

// Gives back the caller's own set, so that a loop can use it directly. The query must have the
// parameter :lines.
RecordSet& Opened(RecordSet& set, const std::vector<Line>& lines)
{
    QVariantList keys;
    for (const Line& line : lines) keys << line.Key;
    set.Open({{"lines", keys}});
    return set;
}
constexpr auto topUpsSql = "select * from QuotationTopup where QuotationDetailInternalNo in (:lines)";
}

TopUpSchedule::TopUpSchedule(std::vector<Line> given) : lines(std::move(given))
{
    for (size_t index = 0; index < lines.size(); ++index) {
        const Line& line = lines[index];
        const plans::TDMPlan* plan = line.Plan();
        // The other methods use the plan of an entry's line without a check, which works because a
        // line without a plan gets no entries.
        if (!plan || plan->traits.switches.FAllowsSBPostpone) continue;    // Its rows of top-ups hold the postponed payouts.
        // A term of 3 years from 1 April 2020 gives entries on 1 April of 2020, 2021 and 2022.
        for (int year = 0; year < line.Term; ++year) {
            const QDate date = line.DOC.addYears(year);
            const bool hasPrice = plan->traits.unitLinked && plan->traits.fundDetails;
            entries.push_back({index, date, line.Age() + year, hasPrice ? plan->ProjectPrice(line, {line.AnnualReturn, line.DOC, date}) : Money(),
                               On(date, line.TopUps), On(date, line.Withdrawals)});
        }
    }
    // From and the checks rely on this order: a higher index of the same line is a later year.
    // Lines that share a date keep their own order.
    std::ranges::stable_sort(entries, {}, &Entry::Date);
}

std::vector<size_t> TopUpSchedule::From(size_t index, bool laterToo) const
{
    // With two lines that start on the same day, the entries alternate between them, and From(0,
    // true) gives 0, 2, 4 and so on.
    std::vector<size_t> own{index};
    for (size_t later = index + 1; laterToo && later < entries.size(); ++later)
        if (entries[later].line == entries[index].line) own.push_back(later);
    return own;
}

// The line on the entry's date, with the withdrawals before it.
BenefitArgs TopUpSchedule::Before(const Entry& entry) const
{
    Line line = lines[entry.line];
    Apply(entry.line, line);
    // The withdrawal on the date itself goes too, since it is the one being checked. Top-ups stay,
    // those of the date and of later years included.
    std::erase_if(line.Withdrawals, [&](const Flow& flow) { return flow.Date >= entry.Date; });
    line.AsOnDate = line.FUP = entry.Date;
    return line;
}

// The later years are checked again: their top-ups share the limit with this one, and their withdrawals may have counted on it.
QString TopUpSchedule::SetTopUp(size_t index, Money amount, bool copy)
{
    changed = true;
    QString objection;
    for (const size_t at : From(index, true)) {
        Entry& entry = entries[at];
        // Copying stops at the first refusal. If the third of five years is refused, it becomes 0,
        // and the last two keep their own top-ups, which are still checked.
        if (at == index || (copy && objection.isEmpty())) entry.Topup = std::max(amount, Money());
        if (entry.Topup > 0) {
            BenefitArgs args = Before(entry);
            // The limit is asked for with FUP one instalment further on, while CutToAllowance
            // leaves it at the entry's date.
            args.FUP = AddOneInstalment(args.Mode, entry.Date);
            const Money allowed = LineOf(entry).Plan()->GetMaxTopUps(args), entered = entry.Topup;
            if (allowed < entered) entry.Topup = 0;
            if (allowed < entered && objection.isEmpty())
                objection = "Total Topup allowed is " + FormatAmount("0.00", allowed) + " and you have entered is " + FormatAmount("0.00", entered);
        }
        // The top-up may have changed what can be withdrawn, so this runs even when it was
        // refused.
        CutToAllowance(entry);
    }
    return objection;
}

// Later withdrawals are checked again: an earlier one may have taken what they counted on.
void TopUpSchedule::SetWithdrawal(size_t index, Money amount, bool copy)
{
    changed = true;
    for (const size_t at : From(index, true)) {
        Entry& entry = entries[at];
        const bool isTyped = at == index || copy;
        // A typed amount no longer stands for a wished reduction, so the reduction is cleared.
        // SetPremiumReduction therefore sets it after this call.
        if (isTyped) entry.Wanted = std::max(amount, Money()), entry.WithDrawlPremium = 0;
        CutToAllowance(entry);
        if (isTyped) entry.Wanted = entry.WithDrawl;    // The user sees what he gets.
    }
}

void TopUpSchedule::CutToAllowance(Entry& entry) const
{
    const BenefitArgs args = Before(entry);
    // If 1000 was wanted and an earlier withdrawal leaves 600, this gives 600; once the earlier
    // one is gone, it gives 1000 again. Zero must not reach Allowance, where it means all that may
    // be withdrawn.
    entry.WithDrawl = entry.Wanted > 0 ? Allowance(LineOf(entry), args, entry.Wanted) : Money();
    if (entry.WithDrawlPremium > 0) entry.WithDrawlPremium = Reduction(*LineOf(entry).Plan(), args, entry.WithDrawl);
}

void TopUpSchedule::SetPremiumReduction(size_t index, Money reduction, bool copy)
{
    for (const size_t at : From(index, copy)) {
        Entry& entry = entries[at];
        // Each year is searched anew, because the withdrawals just set for earlier years change
        // its limits. The arguments still hold after SetWithdrawal, as they leave out the entry's
        // own withdrawal.
        const BenefitArgs args = Before(entry);
        SetWithdrawal(at, FindWithdrawalForPremium(LineOf(entry), args, reduction), false);
        entry.WithDrawlPremium = Reduction(*LineOf(entry).Plan(), args, entry.WithDrawl);
    }
}

bool TopUpSchedule::TakesNAV(size_t index) const { return LineOf(entries[index]).Plan()->traits.unit.price == plans::Unit::History; }

void TopUpSchedule::SetNAV(size_t index, Money price)
{
    if (!TakesNAV(index) || price <= 0) return;
    entries[index].NAV = price;
    // From now on Apply writes the prices of all entries of this line into its history, the
    // projected ones included.
    withOwnPrices.insert(entries[index].line);
}

void TopUpSchedule::WithdrawPremiums(int fromYear)
{
    Progress progress("Please Wait", qint64(entries.size()), Progress::ToTheEnd);
    for (Entry& entry : entries) {
        progress.Step();
        const Line& line = LineOf(entry);
        const int year = WholeYears(line.DOC, entry.Date), perYear = GetInstalmentsInYears(line.Mode, 1);
        // The year counts from 0 and fromYear from 1, so a fromYear of 3 begins with year 2.
        if (!line.Plan()->traits.withdrawal || year + 1 < fromYear) continue;
        const BenefitArgs args = Before(entry);
        const std::vector<Money> premiums = line.Plan()->FillPremiumSchedule(args, line.AdvanceInstallment);
        Money premium;
        // With four instalments a year, year 2 takes premiums 8 to 11. Mode "P" adds up nothing,
        // so its withdrawals are cleared.
        for (int i = year * perYear; line.Mode != "P" && i < std::min((year + 1) * perYear, int(premiums.size())); ++i)
            premium += premiums[size_t(i)];
        entry.WithDrawl = entry.Wanted = premium > 0 ? Allowance(line, args, premium) : Money();
        entry.WithDrawlPremium = 0;
        changed = true;
    }
}

void TopUpSchedule::Apply(size_t line, Line& to) const
{
    for (const Entry& entry : entries) {
        if (entry.line != line) continue;
        Put(to.TopUps, entry.Date, entry.Topup);
        Put(to.Withdrawals, entry.Date, entry.WithDrawl);
        if (withOwnPrices.contains(line)) Put(to.NAVHistory, entry.Date, entry.NAV);
    }
}

void TopUpSchedule::ApplyTo(std::vector<Line>& same) const
{
    // Lines are matched by position, so they must be in the order in which the schedule got them.
    for (size_t line = 0; line < same.size(); ++line) Apply(line, same[line]);
}

void TopUpSchedule::LoadQuotationTopups()
{
    RecordSet stored(Db(), topUpsSql);
    for (const Row& row : Opened(stored, lines).Rows())
        for (Entry& entry : entries)
            if (LineOf(entry).Key == row.Int("QuotationDetailInternalNo") && entry.Date == row.Date("Date"))
                entry.WithDrawlPremium = row.Amount("WithdrawalPremium");
}

bool TopUpSchedule::SaveTopupsToQuotations()
{
    if (!changed) return false;
    RecordSet stored(Db(), topUpsSql, "QuotationTopup");
    Opened(stored, lines);
    std::map<int, int> quotations;
    for (const Line& line : lines) {
        quotations[line.Key] =
            Db().Int("select QuotationInternalNo from QuotationDetail where QuotationDetailInternalNo = :line", {{"line", line.Key}});
        // This comes before any row is touched, so a presentation that is gone stops the save with
        // nothing written.
        if (!quotations[line.Key]) throw DatabaseError{"This Presentation does not exist any more"};
    }
    for (const Entry& entry : entries) {
        // Several rows may hold the same date, so all of them go before the new one is added.
        const int key = LineOf(entry).Key;
        while (const Row old = stored.Find({{"QuotationDetailInternalNo", key}, {"Date", entry.Date}})) stored.Remove(old);
        if (entry.Topup == 0 && entry.WithDrawl == 0) continue;
        const Row row = stored.Add({{"QuotationInternalNo", quotations[key]}, {"QuotationTopupInternalNo", Db().GetNextId("QuotationTopup")}});
        row["QuotationDetailInternalNo"] = key;
        row["Date"] = entry.Date;
        for (const auto& [column, amount] :
             {std::pair{"Topup", entry.Topup}, {"Withdrawal", entry.WithDrawl}, {"WithdrawalPremium", entry.WithDrawlPremium}})
            if (amount != 0) row[column] = amount;
    }
    RecordSet details(Db(), "select * from QuotationDetail where QuotationDetailInternalNo in (:lines)", "QuotationDetail");
    Opened(details, lines);
    for (size_t index = 0; index < lines.size(); ++index) {
        Line line = lines[index];
        const Row row = details.Find({{"QuotationDetailInternalNo", line.Key}});
        // The line doesn't have the new entries yet, so this computes the maturity as it was
        // before them. If that was 100000 and 100000 is stored, the amount was calculated and may
        // follow; a stored 120000 stays.
        if (!row || row.Amount("MaturityAmount") != lines::MaturityOf(line)) continue;    // It was typed.
        Apply(index, line);
        row["MaturityAmount"] = lines::MaturityOf(line);
    }
    Db().ApplyUpdatesInTransaction({&stored, &details});
    // This waits for the transaction: if that throws, the lines and the mark of a change are as
    // before, and the save can be repeated.
    for (size_t index = 0; index < lines.size(); ++index) Apply(index, lines[index]);
    changed = false;
    return true;
}

}
