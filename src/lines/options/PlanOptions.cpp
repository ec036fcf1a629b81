/*
 * Builds the rider and option dialog for a plan line, runs it, and carries the result back into
 * the line. The dialog works on a copy: grids and single settings start from that copy, their
 * rules read and change it while the user edits, and saving lets settings and then grids write
 * into it. The caller's line is replaced after a successful save, so cancelling costs nothing. A
 * second entry does the same for a table row by reading it into a line, editing that and writing
 * it back. The remaining functions tell whether an option is missing and ask for single figures
 * that a plan needs.
 */
#include "lines/options/PlanOptions.h"
#include "core/Amounts.h"
#include "core/Codes.h"
#include "lines/Checks.h"
#include "lines/Offers.h"
#include "lines/Riders.h"
#include "lines/options/OptionLines.h"
#include "plans/MaturityAge.h"
#include "platform/data/ConnectionLost.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace lines {
namespace {
using namespace options;

// A maturity age of 90 is looked up as 85, one of 70 stays 70.
constexpr int oldestAtVesting = 85;

// The plan is dereferenced, so it must have been found before this is asked.
bool IsQuotedAnnuity(const PlanLine& line) { return line.IsQuoted && IsPension(*line.Plan()); }

// The line as its pension begins: by then its holder is no older than the tariff knows.
PlanLine AtVesting(PlanLine line)
{
    // The line came by value, so the caller keeps its own maturity age.
    line.MaturityAge = std::min(oldestAtVesting, line.MaturityAge);
    return line;
}

// The modes are those in which the option chosen is paid.
void OfferAnnuityModes(const PlanLine& line, Row o)
{
    // The option is read from the row, because the line itself receives it only when the dialog is
    // saved.
    PlanLine chosen = AtVesting(line);
    chosen.AnnuityOptionInternalNo = o.Int("AnnuityOptionInternalNo");
    const Codes modes = AllowedAnnuityModes(chosen);
    // A mode is cleared only when the option has changed and no longer allows it. Otherwise the
    // mode stays as it is, and just the list on offer is renewed.
    if (o.Woke("AnnuityOptionInternalNo") && !IsOffered(modes, o.Value("AnnuityMode"))) o["AnnuityMode"] = QVariant();
    o.Offer("AnnuityMode", modes);
}

// A field of the page "General" and the way back of its value into the line.
struct Setting {
    Field field;
    std::function<void(Row options)> take;
};
// Ties one value of the line to one field: the field starts with the value, and take writes the
// row's value back into it. The value is held by reference, so a Setting must not outlive the line
// it was made from.
template<class T, class... Special> Setting Keeps(T& value, const QString& caption, const QString& column, const Special&... special)
{
    Field field{caption, column, Start{QVariant::fromValue(value)}, special...};
    // In a field with a list of codes, 0 would be a choice that the list need not have, so it
    // starts as a null of the same type. A plain figure keeps its 0.
    if (!field.codes.empty() && value == T()) field.start = QVariant(QMetaType::fromType<T>());    // nothing is chosen
    return {field, [&value, column](Row o) { value = o.Value(column).value<T>(); }};
}

// Only what the plan knows and the line keeps.
std::vector<Setting> General(PlanLine& line)
{
    // Collects the fields in the order in which they appear on the page. It also presets missing
    // options in the line, so it has to be given the working copy and not the caller's line.
    const plans::TDMPlan& plan = *line.Plan();
    const plans::Switches& has = plan.traits.switches;
    const auto& row = plan.Row();
    std::vector<Setting> all;
    if (!line.People.empty()) {
        all.push_back(Keeps(line.ProposerInternalNo, "Proposer : ", "ProposerInternalNo", line.People));
        all.push_back(Keeps(line.JointHolderInternalNo, "Joint Holder :", "JointHolderInternalNo", line.People,
                            If{[joint = row.JointLife](Row) { return joint; }}));
    }
    if (IsCancerCover(plan)) {
        // The preset comes before Keeps, which copies the value as the field's start. An option of
        // 0 thus opens as 1, and one of 3 stays 3.
        line.CancerCoverOption = std::max(line.CancerCoverOption, 1);
        all.push_back(Keeps(line.CancerCoverOption, "Cancer Cover Option :", "CancerCoverOption", OptionsOfPlan(line.PlanInternalNo), Wide));
    } else if (!plan.traits.options.empty()) {
        // Likewise ahead of Keeps, so that the plan's default option stands in the field when none
        // was chosen.
        if (line.SurvivalBenefitOption <= 0) line.SurvivalBenefitOption = plan.traits.defaultOption;
        all.push_back(
            Keeps(line.SurvivalBenefitOption, "Survival Benefit Option :", "SurvivalBenefitOption", OptionsOfPlan(line.PlanInternalNo), Wide));
    }
    if (has.FAccruedBonusRule) all.push_back(Keeps(line.BonusRateAfterPPT, "Bonus Rate After PPT :", "BonusRateAfterPPT"));
    if (IsQuotedAnnuity(line)) {
        all.push_back(
            Keeps(line.AnnuityOptionInternalNo, "Annuity Option : ", "AnnuityOptionInternalNo", AllowedAnnuityOptions(AtVesting(line)), Wide));
        // This begins with the full list of modes. The rule on AnnuityOptionInternalNo that
        // EditPlanOptions adds narrows it to those of the chosen option.
        all.push_back(Keeps(line.AnnuityMode, "Annuity Mode :", "AnnuityMode", codes::annuityModes, Wide));
    }
    if (!row.LoyaltyAdditionType.isEmpty()) {
        all.push_back(Keeps(line.LoyaltyRate, "Loyalty Addition :", "LoyaltyAddition"));
        all.push_back(Keeps(line.LoyaltyBasis, "Based On :", "LoyaltyBasedOn", LoyaltyBases(plan)));
    }
    if (has.FNeedsDependantAge) all.push_back(Keeps(line.NomineeAge, "Child Age :", "HandicapChildAge"));
    // The fields below belong to quotations. A line of another kind ends here.
    if (!line.IsQuoted) return all;
    if (!row.BonusType.isEmpty()) all.push_back(Keeps(line.BonusIncreaseRate, "Change Bonus every Year By :", "BonusIncreaseRate"));
    if (has.FOffersClassExtra) all.push_back(Keeps(line.ClassType, "Class Type :", "ClassType", OccupationClasses()));
    all.push_back(Keeps(line.ExtraPremium, "Extra Premium :", "ExtraPremium"));
    return all;
}

// What these figures can't reach. The document that keeps them refuses it, too, but only when the dialog has been closed.
const std::map<QString, int> limits{
    {"BonusRateAfterPPT", 1'000}, {"BonusIncreaseRate", 1'000}, {"LoyaltyAddition", 10'000}, {"HandicapChildAge", 121}};

// What is told where no rider is listed.
const QString needsSum = "Riders can be chosen once the sum assured is entered", needsPpt = "Riders can be chosen once the PPT is entered",
              needsProposer = "The riders of a child can be chosen once the proposer is entered",
              lacksRate = "No rider is offered: the tariff has no rate for this plan, age and term";

// Names the first thing that is missing, in the order sum, PPT, proposer, rate. For a child of 10
// without a proposer and without a sum it answers needsSum, and needsProposer only once sum and
// PPT are there. It gives exactly one of the four texts, by which the dialog picks the one to
// show.
QString WhyNoRider(const PlanLine& line)
{
    if (line.Plan()->traits.hasSum && line.SumAssured <= 0) return needsSum;
    if (line.PremiumPayingTerm <= 0) return needsPpt;
    return !line.ProposerInternalNo && line.Age() < 18 ? needsProposer : lacksRate;
}

// Commas are dropped wherever they stand, so "1,500" gives 1500. An empty text, "12.5", "-5" and a
// number too large for an int are refused.
int WholeNumber(const QString& text)
{
    bool ok = false;
    const int number = QString(text).remove(',').trimmed().toInt(&ok);
    Refuse(!ok || number < 0, "\"" + text + "\" is not a whole number");
    return number;
}
}

// The rules and callbacks made here hold references to the local line, grids and settings, so they
// are valid only while this function runs. That is why the dialog is filled, and its outcome read,
// before it returns.
bool EditPlanOptions(PlanLine& edited, Screens& screens)
{
    PlanLine line = edited;
    Refuse(!line.Plan(), "Please select plan no");
    plans::LoadLives(line);
    plans::FindMaturityAge(line);

    Entity dialog{.name = "PlanOptions", .caption = "Rider Options", .button = "&OK"};
    std::vector<Grid> grids;
    // Gives a grid its own page and puts its rules into the dialog. A grid that is none leaves no
    // trace.
    const auto add = [&](const QString& page, std::optional<Grid> grid) {
        if (!grid) return;
        dialog.pages.push_back({page, {grid->field}});
        dialog.rules.insert(dialog.rules.end(), grid->rules.begin(), grid->rules.end());
        // Moved last, as the page and the rules were copied from it just before.
        grids.push_back(std::move(*grid));
    };
    // Made ahead of the member grid, though its page comes later, because the rule on members
    // needs its fill. The same grid is copied into the dialog further down, as it may be asked for
    // once.
    const std::optional<Grid> riders = RiderGrid(line);
    if (!edited.Lacks.contains("Lives")) add("Holder Details", MemberGrid(line));
    if (!grids.empty() && riders)    // other lives, other riders; the empty name stands for the dialog's own row
        dialog.rules.push_back({{"", "Member"}, [take = grids[0].take, fill = riders->fill](Row o) {
                                    // The members have to reach the line first, since the riders
                                    // are then offered for the lives found there. At this point
                                    // grids[0] can only be the member grid, as no other has been
                                    // added yet.
                                    if (!o.Woke("Member")) return;
                                    take(o);
                                    fill(o);
                                }});
    std::vector<Setting> settings = General(line);
    // A column that the line's table can't keep gets no field, so no input is lost unnoticed on
    // the way back.
    std::erase_if(settings, [&](const Setting& setting) { return edited.Lacks.contains(setting.field.column); });
    add("General", riders);
    // One field for each possible reason, shown while the rider grid is empty and WhyNoRider gives
    // just that text. The reason can change while the dialog is open, for instance when a proposer
    // is chosen.
    if (riders)
        for (const QString& why : {needsSum, needsPpt, needsProposer, lacksRate})
            dialog.pages.back().fields.push_back(
                {why, "", Wide, If{[&line, why](Row o) { return o.Lines("Rider").Count() == 0 && WhyNoRider(line) == why; }, true}});
    // Without riders the page "General" is still needed if there are settings to show, or if the
    // dialog would otherwise have no page. With member details alone it is left out.
    if (!riders && (!settings.empty() || grids.empty()))
        dialog.pages.push_back({"General", {{"", "", Fields{{"This plan has no riders", "", Wide}}}}});
    // The last page must be "General" here, so the pages for quotations may only be added after
    // this.
    for (const Setting& setting : settings) dialog.pages.back().fields.push_back(setting.field);
    for (const Setting& setting : settings)
        if (limits.contains(setting.field.column))
            dialog.rules.push_back({{setting.field.column}, [column = setting.field.column](Row o) {
                                        CheckTypedRates(o, {column}, limits.at(column));
                                        if (column != "BonusIncreaseRate") CheckTypedAmounts(o, {column});
                                    }});
    if (IsQuotedAnnuity(line)) dialog.rules.push_back({{"AnnuityOptionInternalNo"}, [&](Row o) { OfferAnnuityModes(line, o); }});
    if (edited.IsQuoted) {
        add(line.Plan()->traits.fundDetails ? "Fund Details" : "Growth Details", FundGrid(line));
        if (!edited.Lacks.contains("AdvanceInstallment")) add("Advance Installment", AdvanceGrid(line));
        if (!edited.Lacks.contains("TopUps")) add("S.B. Postpone", PostponeGrid(line));
    }

    dialog.complete = [&](Row o) {
        for (const Grid& grid : grids) {
            RecordSet& set = o.Lines(grid.field.column);
            // The rows are filled before the checks are attached. In the other order, the posting
            // of existing riders just below would run the check on them.
            grid.fill(o);
            // Of the riders only what the user changes is checked. What an old policy has may stay.
            if (grid.field.column == "Rider")
                for (const Row& rider : set.Rows()) set.Post(rider);
            set.beforePost = grid.check;
            set.beforeRemove = grid.checkRemove;
        }
    };
    dialog.check = [&](Row o) {
        for (const Grid& grid : grids)
            if (grid.checkAll) grid.checkAll(o);
    };
    bool done = false;
    dialog.save = [&](Row o) {
        // The settings go first, then the grids in the order of their pages. Members come before
        // riders, so the riders of a life that was taken out are dropped against the new list of
        // lives.
        for (const Setting& setting : settings) setting.take(o);
        for (const Grid& grid : grids) grid.take(o);
        // Reached only if no take has refused. After a refusal the flag stays false and the
        // caller's line is left alone.
        done = true;
    };
    screens.Fill(dialog);
    if (!done) return false;
    // Holder, proposer or members may be others now, so their data is loaded again before the copy
    // replaces the caller's line.
    plans::LoadLives(line);
    edited = line;
    return true;
}

void EditPlanOptions(const LineTable& table, Row row, Screens& screens)
{
    PlanLine line = table.Read(row);
    Refuse(!line.Plan(), "Please select plan no", "PlanInternalNo");
    if (!EditPlanOptions(line, screens)) return;
    table.Write(row, line);
    // As long as the policy, or as the plan has it for this life, whatever both become.
    const PlanLine now = table.Read(row);
    // Rows and riders are matched by position, so the table must give both in the same order.
    for (size_t i = 0; const Row& rider : table.RidersOf(row)) {
        const plans::TRider& chosen = now.Riders[i++];
        // What this rider would usually get, for comparison. With a policy term of 20 and a usual
        // rider term of 15, a rider of 20 or 15 years has its note of a typed term emptied, while
        // one of 12 years keeps it.
        const plans::TRider usual = MostOfRider(now, chosen.HolderInternalNo, chosen.RiderInternalNo);
        for (const auto& [column, ofPolicy, ofRider] :
             {std::tuple("Term", line.Term, usual.RiderTerm), {"PremiumPayingTerm", line.PremiumPayingTerm, usual.RiderPremiumPayingTerm}})
            if (rider.Int(column) == ofPolicy || rider.Int(column) == ofRider) rider.In().host->NoteTyped(rider, column, {});
    }
    if (line.Plan()->traits.switches.FNeedsDependantAge) row["HandicapChildAge"] = line.NomineeAge;    // 0 is an age too.
}

bool HasOptions(const PlanLine& line)
{
    // Cancer cover keeps its option in a column of its own, so that is the column the table must
    // have.
    const char* column = IsCancerCover(*line.Plan()) ? "CancerCoverOption" : "SurvivalBenefitOption";
    return !line.Plan()->traits.options.empty() && !line.Lacks.contains(column);
}

bool LacksOption(const PlanLine& line) { return HasOptions(line) && line.SurvivalBenefitOption == 0 && !line.CancerCoverOption; }

void AskChildAge(const LineTable& table, Row row)
{
    const plans::TDMPlan* plan = plans::FindPlan(row.Int("PlanInternalNo"));
    // Nothing is asked if an age is there already, and 0 counts as one, because the test is for
    // null.
    if (!plan || !plan->traits.switches.FNeedsDependantAge || !table.Has("HandicapChildAge") || !row.Value("HandicapChildAge").isNull()) return;
    const QString typed = ask->Text("Enter Child Age", "Child Age :", {});
    const QString where =
        table.quoted ? "This plan needs the Child Age. Please enter it under Option" : "This plan needs the Child Age. Please enter it under Riders";
    // Cancelling and leaving the text empty end alike: the age is required, so the user is told
    // where to enter it later.
    Refuse(typed.trimmed().isEmpty(), where);
    // Covers the reading of the text as well as rules that the new value wakes. A refusal from
    // either gets the hint where to enter the age appended, whereas a lost connection passes on
    // unchanged.
    try {
        row["HandicapChildAge"] = WholeNumber(typed);
    } catch (const ConnectionLost&) {
        throw;
    } catch (const DatabaseError& refusal) {    // It is asked for only once.
        throw DatabaseError{Tr(refusal.message) + '\n' + Tr(where)};
    }
}

std::optional<Money> AskMaturitySum(Row row, Money proposed)
{
    const QString typed = ask->Text("Enter MSA", "MSA :", RoundAmount(proposed).ToText());
    // Null means cancelled and leaves the row as it is. An empty text that was confirmed goes on
    // to WholeNumber and is refused.
    if (typed.isNull()) return {};
    try {
        return Money(WholeNumber(typed));
    } catch (...) {
        // The sum is cleared before the same error goes on, so no earlier sum stays in the row
        // beside a refused entry.
        row["SumAssured"] = QVariant();
        throw;
    }
}

}
