/*
 * Turns plan lines into a complete illustration. Illustrate can first add the holders' stored
 * policies, then Prepare gives each line its plan, defaults, shown years and withdrawals. The rows
 * on which lines begin and the last row of the report depend on all lines, so they are found only
 * when every line is prepared. IllustrateLine then fills the years and tables of one line after
 * another, and the totals, scenarios, break-even and medical report follow for the whole. The
 * steps share the one Illustration and read what earlier ones stored in it, so their order
 * matters.
 */
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "illustration/Steps.h"
#include "lines/Price.h"
#include "plans/MaturityAge.h"
#include "plans/pensions/AnnuityPlan.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/Entity.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace illustration {
namespace {
using plans::ListTraits;

// Each holder's policies stand before his first line, and are paid by its proposer. A policy on two lives counts once, and an offer that was sold
// since doesn't count as a policy, too.
std::vector<Line> WithPreviousPolicies(const std::vector<Line>& lines)
{
    std::vector<Line> all, unsold = lines;
    QSet<int> holders, policies;
    for (const Line& line : lines) {
        if (!holders.contains(line.HolderInternalNo))
            for (Line policy : StoredPolicies(line.HolderInternalNo, false)) {
                // The key is noted before the test for a sold offer, so a policy on two lives is
                // looked at once, even if both of them have lines here.
                if (policies.contains(policy.Key)) continue;
                policies << policy.Key;
                if (HasComeOf(unsold, policy)) continue;
                // The policy was found through its second life. Number and birth date are swapped
                // together, so that the line stands under the holder whose policies are being
                // listed and its age belongs to the same person.
                if (policy.HolderInternalNo != line.HolderInternalNo) {
                    std::swap(policy.HolderInternalNo, policy.JointHolderInternalNo);
                    std::swap(policy.HolderBirthDate, policy.JointHolderBirthDate);
                }
                policy.ProposerInternalNo = line.ProposerInternalNo;
                policy.IncomeTaxSlab = line.IncomeTaxSlab;
                all.push_back(policy);
            }
        holders << line.HolderInternalNo;
        all.push_back(line);
    }
    return all;
}

// Fills in what the line leaves to its plan, and drops what the plan doesn't allow.
void AddDefaults(LineRow& line, const Options& options)
{
    const plans::TDMPlan& plan = *line.plan;
    // Who names no proposer pays for himself. PlaceLines compares holder and proposer, so a 0 left
    // here beside a line that names the holder as proposer would make a group of one person.
    if (!line.ProposerInternalNo) line.ProposerInternalNo = line.HolderInternalNo;
    if (!line.IsPrevious) line.CashOption = false;
    line.HasLoyaltyAddition = options.IncludeLAInMaturity;
    if (options.ExcludeServiceTax) line.ServiceTax = 0;
    if (line.AnnuityMode.isEmpty()) line.AnnuityMode = "M";
    if (!line.AnnuityOptionInternalNo) line.AnnuityOptionInternalNo = plan.GetDefaultAnnuityOption();
    if (line.InstallmentOption.isEmpty()) line.InstallmentOption = "A";
    // A mode that the plan doesn't offer gives way to the first one it does, or to "Y" if it lists
    // none.
    if (!plan.traits.settlementModes.contains(line.InstallmentMode)) line.InstallmentMode = plan.traits.settlementModes.value(0, "Y");
    line.InstallmentPeriod = std::min(line.InstallmentPeriod, plan.traits.benefitInstalments);
    if (!plan.traits.topUp) line.TopUps.clear();
    if (!plan.traits.withdrawal) line.Withdrawals.clear();
    // A rate of 0 counts as not given, here and below, so a caller can't ask for a bonus of nil on
    // a plan with profits.
    if (plan.Row().WithProfit && line.BonusRate == 0) line.BonusRate = plan.GetBonusRate(line);
    if (plan.traits.switches.FAccruedBonusRule && line.BonusRateAfterPPT == 0) line.BonusRateAfterPPT = plan.GetBonusRateAfterPPT(line);
    if (plan.Row().GuranteedAddition != 0) line.GARate = Money::FromText(plan.GetGuaranteedAdditionText(line.Term));
    if (!plan.traits.unitLinked) return;
    // The fund has to be settled first, since the NAV and the annual return are looked up by it.
    if (!line.FundInternalNo) line.FundInternalNo = plan.GetDefaultFund();
    if (line.NAV == 0) line.NAV = plan.GetNAV(line.FundInternalNo);
    if (line.AnnualReturn == 0) line.AnnualReturn = plan.GetAnnualReturn(line.FundInternalNo);
}

void SetShownYears(LineRow& line, const Options& options)
{
    const plans::TDMPlan& plan = *line.plan;
    line.EntryAge = line.Age();
    plans::FindMaturityAge(line);
    line.ShownTerm = line.Term;
    // Without a term the line is shown up to the age of 100, so an entry at 35 gives 65 years,
    // unless the report ends on a date after the commencement. An unset date is earlier than any
    // valid one and so leads to the age of 100, too.
    if (!line.Term && !plan.IsAnnuity())
        line.ShownTerm = line.IsPrevious || options.ReportUpto <= line.DOC ? 100 - line.EntryAge : WholeYears(line.DOC, options.ReportUpto);
    // A single premium is paid in one year. Otherwise the plan's paying term counts, and if there
    // is none, premiums run through all the shown years.
    line.ShownPPT = line.Mode == "P" ? 1 : line.PremiumPayingTerm ? line.PremiumPayingTerm : line.ShownTerm;
    // A policy that stands at a single premium now but had other terms before has paid until its
    // last change. Four whole years up to then give 5, as the year that had begun counts too.
    if (line.Mode == "P" && line.Terms.HaveChanged()) line.ShownPPT = WholeYears(line.DOC, line.Terms.LastChange()) + 1;
    if (plan.traits.stopPremium && line.StopPremiumPayment > 0) line.ShownPPT = std::min(line.ShownPPT, line.StopPremiumPayment);
    // An age that is already reached at entry means no surrender, and 0 stands for that from here
    // on.
    if (line.SurrenderAtAge <= line.EntryAge) line.SurrenderAtAge = 0;
    if (!plan.traits.unitLinked || !line.SurrenderAtAge) return;
    // Entry at 40, surrender at 55 and a term of 25 give 15 shown years, and premiums for no more
    // than 15. A ShownTerm below Term is how SetEnd later recognises the surrender.
    line.ShownTerm = std::min(line.ShownTerm, line.SurrenderAtAge - line.EntryAge);
    line.ShownPPT = std::min(line.ShownPPT, line.ShownTerm);
}

// A withdrawal may have been planned before premiums were to stop, which leaves less in the fund.
void CutWithdrawals(LineRow& line)
{
    // The list is emptied before the loop and refilled by it. The copy made for each withdrawal
    // therefore holds just those granted so far, and not the ones still to be checked.
    for (const plans::Flow& planned : std::exchange(line.Withdrawals, {})) {
        plans::BenefitArgs then = line;
        then.AsOnDate = planned.Date;
        // Premiums count as paid up to the withdrawal, or up to their end if that comes first.
        then.FUP = std::min(planned.Date, PremiumsEnd(line));
        then.Requested = planned.Amount;
        const auto allowed = line.plan->GetWithdrawableAmount(then, {line.AnnualReturn, line.DOC, planned.Date});
        // Of 50,000 planned with 30,000 allowed, 30,000 remain. Where the plan gives no amount, or
        // nothing is left, the withdrawal is dropped.
        if (const Money amount = std::min(planned.Amount, allowed.value_or(0)); amount > 0) line.Withdrawals.push_back({planned.Date, amount});
    }
}

// The order of the steps counts. The plan is found first, as all the others read it; the defaults
// supply the annual return by which withdrawals are checked; and the maturity comes last, so that
// it is worked out with the withdrawals that were really allowed.
LineRow Prepare(Line given, const Options& options)
{
    LineRow line{std::move(given)};
    line.plan = line.Plan();
    Refuse(!line.plan, "Please select plan no");
    // A policy on record may stand without a premium, an offer may not.
    Refuse(line.Premium <= 0 && !line.IsPrevious, lines::NoRate(line));
    line.AsOnDate = line.DOC;
    AddDefaults(line, options);
    SetShownYears(line, options);
    CutWithdrawals(line);
    line.FullMaturityAmount = lines::MaturityOf(line);
    return line;
}

// A holder's line stands in the row of the calendar year in which it begins; the lines of a group meet by financial years.
void PlaceLines(Illustration& result)
{
    const auto people = [](const LineRow& line) { return std::pair(line.HolderInternalNo, line.ProposerInternalNo); };
    // Comparing with the first line is enough: if all pairs equal that one, they equal each other.
    result.IsGroup = std::ranges::any_of(result.Lines, [&](const LineRow& line) { return people(line) != people(result.Lines.front()); });
    result.StartDate = result.IsGroup ? std::ranges::min_element(result.Lines, {}, &LineRow::DOC)->DOC
                                      : GetPresentationStartDate({result.Lines.begin(), result.Lines.end()});
    const auto yearOf = [&](QDate day) { return result.IsGroup ? GetFinancialYear(day).StartDate.year() : day.year(); };
    // A line that begins in the second year after that of StartDate gets row 2. StartDate lies in
    // the earliest year of all lines, so no row is negative.
    for (LineRow& line : result.Lines) line.FirstRow = yearOf(line.DOC) - yearOf(result.StartDate);
}

// Sets the end of the report, and gives its last row.
int SetEnd(Illustration& result, const Options& options)
{
    QDate end = options.ReportUpto;
    // Nothing comes after the last one, if all are surrendered.
    if (std::ranges::all_of(result.Lines, [](const LineRow& line) { return line.ShownTerm < line.Term; }))
        end = std::min(end, std::ranges::max_element(result.Lines, {}, &LineRow::MaturityDate)->MaturityDate());
    // Without an end date the lines alone decide how far the report goes.
    int last = end.isValid() ? GetAgeOnDate(true, result.StartDate, end) : 0;
    for (const LineRow& line : result.Lines) {
        // The first instalment falls on the maturity itself, so 5 instalments need 4 more rows. A
        // period of 0 gives -1 here, which the 0 in the maximum below takes care of.
        const int instalments = options.MaturityInstallment ? line.InstallmentPeriod - 1 : 0;
        const bool endsWithReport =
            options.StopsAtReportUpto || line.ShownTerm < line.Term || (end.isValid() && IsLifelong(line) && !line.IsPrevious);
        const int cover = endsWithReport ? 0 : line.plan->GetExtendedCoverYears(line);
        // A line that begins in row 2, is shown for 20 years and pays 5 instalments needs row 26.
        // Instalments and cover run side by side, so the longer one counts and not their sum.
        last = std::max(last, line.FirstRow + line.ShownTerm + std::max({0, instalments, cover}));
    }
    result.ReportUpto = std::max(end, result.StartDate.addYears(last));
    return last;
}

// Where the tariff has rates of its own for the loyalty addition, the line's rate changes nothing.
bool UsesLoyaltyRate(const LineRow& line)
{
    // The tariff is tried out rather than asked: the payments at maturity and on death are worked
    // out with the rate and with twice the rate. If both sums are equal, the rate has no effect. A
    // rate of 0 is ruled out beforehand, since doubling it would prove nothing.
    const auto returned = [&](Money rate) {
        plans::BenefitArgs end = AtMaturity(line);
        end.LoyaltyRate = rate;
        return line.plan->CalcMaturityValue(end) + line.plan->CalcDeathClaimValue(end);
    };
    return line.LoyaltyRate > 0 && returned(line.LoyaltyRate) != returned(2 * line.LoyaltyRate);
}

void AddNotes(const LineRow& line, const Options& options, Illustration& result)
{
    const plans::TDMPlan& plan = *line.plan;
    QStringList notes;
    // The notes of a plan name its rates of tax. Of a policy on record only the premiums to come are spoken of.
    const auto isTaxed = [&](const YearRow& year) { return year.ServiceTax > 0 && (!line.IsPrevious || year.Date >= Today()); };
    if (std::ranges::any_of(line.Years, isTaxed)) plan.AddPlanNotes(notes);
    // The plan gets a copy to word its note from, so that an unused rate can be set to 0 without
    // changing the line. The note on declared rates has to be decided before that, while the rate
    // is still there.
    plans::Assumptions used = line;
    if (!UsesLoyaltyRate(line)) {
        if (used.LoyaltyRate > 0 && line.LoyaltyAddition > 0) notes << Tr("The loyalty addition is that of the declared rates.");
        used.LoyaltyRate = 0;
    }
    plan.AddLoyaltyNote(used, notes);
    if (line.LoyaltyAddition > 0)
        for (const char* withoutIt : {"IDS_25", "IDS_26"}) notes.removeAll(Tr(withoutIt));
    // The death at the age of 100 is only spoken of where its payment is counted.
    const auto isAfterTerm = [&](const LineYear& year) { return year.Year > line.Term + 1 && year.BenefitDue > 0; };
    if (IsSurrendered(line) || std::ranges::none_of(line.Years, isAfterTerm)) notes.removeAll(Tr("IDS_48"));
    notes << lines::NoCharges(plan);
    if (PaysAnnuity(line) && plans::ShareOfSpouse(line.AnnuityOptionInternalNo) > 0)
        notes << Tr("After the death of its holder the pension goes on for the spouse. That is not counted here.");
    if (PaysAnnuity(line) && plans::PaysPriceOfCouple(plan, line.AnnuityOptionInternalNo))
        notes << Tr("The price of a pension for both lives is paid back when both have died.");
    // Other modes and earlier dates are priced anew.
    const bool isPricedAnew = (options.OtherPremiums || options.BackDating) && !line.IsPrevious;
    // No note appears if today's premium can't be found or equals that of the line. The plan is
    // named with its shown term and paying term, as in 814/21/16.
    if (const Figure now = isPricedAnew ? PremiumToday(line) : Figure(); now && *now != line.Premium)
        notes << Tr("At today's rates the premium of plan %1 is %2.")
                     .arg(QString("%1/%2/%3").arg(plan.Row().PlanNo).arg(line.ShownTerm).arg(line.ShownPPT), FormatAmount("#,0", *now));
    // Lines of the same plan bring the same notes, and each text is kept once for the whole
    // illustration.
    for (const QString& note : notes)
        if (!note.isEmpty() && !result.PlanNotes.contains(note)) result.PlanNotes << note;
    if (std::ranges::none_of(line.Years, [](const YearRow& year) { return year.TotalLoanAvailable > 0; })) return;
    const QString rate = QString("@ %1% (%2 %3)")
                             .arg(FormatAmount("#,0.00", plan.GetLoanInterestRate(line.DOC)), Tr("Plan"), plans::PlanRow(line.PlanInternalNo).PlanNo);
    // The text begins with the sign and ends with a bracket, so plan 81 isn't taken for present
    // because plan 814 is.
    if (!result.LoanRateText.contains(rate)) result.LoanRateText += (result.LoanRateText.isEmpty() ? "" : ", ") + rate;
}

// Where premiums stop early, a fund may be paid out or buy its annuity on another day than the one for which the options are compared.
bool EndsBeforeVesting(const LineRow& line)
{
    // A return within the term shows that the fund was paid out or used early. Returns after the
    // term are left out of the test, since they are no sign of that.
    return (line.plan->traits.switches.FVestingByAge && StopsEarly(line)) ||
           std::ranges::any_of(line.Years, [&](const LineYear& year) { return year.Year <= line.Term && year.LicReturn > 0; });
}

void FillPlanTables(LineRow& line, const Options& options, Illustration& result)
{
    const plans::PlanTraits& traits = line.plan->traits;
    // The account of a policy on record is known by its units today, not by how they came about.
    if (traits.unitLinked && !(line.IsPrevious && line.Units > 0)) ProjectUnitLinkedFunds(line);
    const bool hasBegun = line.IsPrevious && line.MaturityDate() <= Today();    // with the option that was chosen then
    // The options are compared only for an annuity that is still to begin, on the expected day.
    if (PaysAnnuity(line) && !IsSurrendered(line) && !hasBegun && !EndsBeforeVesting(line)) FillAnnuityCalendar(line);
    if (traits.switches.FMemberDailyBenefit) FillHealthCover(line);
    if (traits.extraTable == ListTraits::DependantAnnuity) FillDependantBenefits(line);
    // The tables below belong to the illustration and not to the line, and are made for a single
    // holder and proposer only.
    if (result.IsGroup) return;
    if (traits.extraTable == ListTraits::DiseaseYears) FillDiseaseYears(line, result);
    if (traits.extraTable == ListTraits::OptionsCompared && !line.IsPrevious) FillJeevanTarunScenarios(line, options, result);
    if (traits.extraTable == ListTraits::IllnessStages && !options.EarlyDeathYears.empty()) FillCancerCoverStages(line, options, result);
}

// What the line pays in the end, as its years have it; of a pension the first instalment of its annuity.
Money MaturityPaid(const LineRow& line)
{
    const auto paysAnnuity = [](const LineYear& year) { return year.YlyAnnuity > 0; };
    // The first year may be a broken one.
    if (const auto first = std::ranges::find_if(line.Years, paysAnnuity); first != line.Years.end() && first + 1 != line.Years.end())
        return RoundAmount((first + 1)->YlyAnnuity / std::max(1, GetInstalmentsInYears(line.AnnuityMode, 1)));
    // Index 0 is the first year, so the maturity after 20 years stands at index 20. If there are
    // only 15 rows, the last one, index 14, is read.
    const Money last = line.Years.empty() ? Money() : line.Years[std::min(size_t(line.ShownTerm), line.Years.size() - 1)].BenefitDue;
    // The years that are shown may end before a pension begins.
    return last == 0 && PaysAnnuity(line) ? line.plan->CalcAnnuityWithWorking(AtMaturity(line)) : last;
}

void IllustrateLine(LineRow& line, int lastRow, const Options& options, Illustration& result)
{
    // The years come first, because the maturity, the notes and the tests for further tables read
    // them.
    FillYears(line, lastRow, options, result);
    // An annuity plan that pays no annuity gives its amount in one sum.
    const bool isPaidOut = line.plan->IsAnnuity() && !PaysAnnuity(line);
    const bool hasOtherTerms = line.IsPrevious && (line.plan->traits.unitLinked || line.Terms.HaveChanged());
    // Prepare worked out the maturity as if the line ran its full course. In these cases it
    // doesn't, or has changed on the way, so the amount is taken from the years instead.
    if (StopsEarly(line) || IsSurrendered(line) || isPaidOut || hasOtherTerms) line.FullMaturityAmount = MaturityPaid(line);
    FillBreakup(line);
    AddNotes(line, options, result);
    if (options.PlanTables) FillPlanTables(line, options, result);
    if (options.OtherPremiums && !line.IsPrevious) FillOtherModePremiums(line, options);    // Of what is on offer.
    if (line.plan->traits.switches.FMultiMember && !line.plan->traits.unitLinked && !line.IsPrevious) FillMemberPremiums(line);
    // A policy whose premiums have stopped gets no commission table.
    if (options.CommissionDetail && !line.StoppedOn.isValid()) FillCommission(line);
    if (options.BackDating && line.plan->AllowsBackdating() && !line.IsPrevious) FillBackDating(line);
    if (options.BenefitIllustration) FillBenefitIllustration(line, result);
}

}

bool IsLifelong(const Line& line)
{
    // The line must have a plan, as it is used without a test. A pension lasts for life unless its
    // form is PriceBack; another plan does so without a term or with the form AtHundred.
    const plans::Breakup::Form form = line.Plan()->traits.breakup.form;
    return line.Plan()->IsAnnuity() ? form != plans::Breakup::PriceBack : line.Term == 0 || form == plans::Breakup::AtHundred;
}

QDate GetPresentationStartDate(const std::vector<Line>& lines)
{
    // The day is negated so that the smallest pair has the earliest year and, within it, the
    // latest day. Of days 40 and 300 in one year the pair with -300 wins, while day 5 of the next
    // year loses by its year. The list must not be empty.
    return std::ranges::min_element(lines, {}, [](const Line& line) { return std::pair(line.DOC.year(), -line.DOC.dayOfYear()); })->DOC;
}

// Of holders born on the same day the first in the list is taken. The list must not be empty, and
// the reference lasts only as long as its lines stay where they are.
const Line& OldestOf(const std::vector<Line>& lines) { return *std::ranges::min_element(lines, {}, &Line::HolderBirthDate); }

Illustration Illustrate(std::vector<Line> lines, const Options& options)
{
    Illustration result;
    // The steps below read the first line and look for smallest dates, which an empty list doesn't
    // have.
    if (lines.empty()) return result;
    // Read before the lines are moved into the result, which leaves them without their contents.
    result.HolderInternalNo = OldestOf(lines).HolderInternalNo;
    result.HolderBirthDate = OldestOf(lines).HolderBirthDate;
    if (options.IncludePreviousPolicy) lines = WithPreviousPolicies(lines);
    // The holder 0 has an empty name from the start, so no name is looked up for him. Others are
    // looked up once, however many lines they have.
    QHash<int, QString> names{{0, {}}};
    for (Line& given : lines) {
        // The reference holds only within this pass, as the next line may move the whole vector.
        // No pointer to a row may be kept until all lines are in.
        LineRow& line = result.Lines.emplace_back(Prepare(std::move(given), options));
        line.SNo = int(result.Lines.size());
        if (!names.contains(line.HolderInternalNo)) names[line.HolderInternalNo] = GetMemberDisplayName(line.HolderInternalNo);
        line.HolderName = names[line.HolderInternalNo];
    }
    PlaceLines(result);
    const int lastRow = SetEnd(result, options);
    // A second loop is needed, because each line is filled up to a last row that is known only
    // when all have been prepared and placed.
    for (LineRow& line : result.Lines) IllustrateLine(line, lastRow, options, result);

    // The years of all lines have to be complete before they are added up.
    AddUpYears(result, options);
    if (options.ReturnReinvestmentRate != 0) ReinvestReturns(result, options);
    if (options.LoanReinvestmentRate != 0) ReinvestLoans(result, options);
    FillTotals(result, options);
    if (options.EarlyDeath && !result.IsGroup) FillEarlyDeathScenarios(result, options);
    if (options.Disability && options.DisabilityPeriod > 0 && !result.IsGroup) FillDisability(result, options);
    if (options.Survival || options.SurvivalInterest || options.Loan) FindBreakEven(result, options);
    // Takes the holders' names from the lines, where the first loop has put them.
    if (options.MedicalReport) FillMedicalReport(result);
    return result;
}

}
