/*
 * Builds the dialog for the options and riders of one plan, showing only what that plan offers.
 * EditPlanOptions works on a Line, which joins the options with their plan, and gathers a page for
 * each Grid that applies. General adds the single fields, and Take reads them back by the same
 * column names, so a field added to one needs its counterpart in the other. The options of the
 * caller are assigned only after the dialog has been saved.
 */
#include "clients/PlanOptions.h"
#include "clients/OptionLines.h"
#include "core/Codes.h"

namespace {
using namespace options;

Codes Choices(const std::vector<plans::Option>& offered)
{
    Codes choices;
    // Units are divided by 10'000, so 30'000 of them become the choice 3. General divides its
    // starting value in the same way, or it would match no choice.
    for (const plans::Option& option : offered) choices.push_back({option.text, option.value.Units() / 10'000});
    return choices;
}

Codes LoyaltyBases(const plans::TDMPlan& plan)
{
    Codes bases;
    // Runs through the common list, so the order and the names are the same for each plan.
    for (const auto& basis : codes::loyaltyBases)
        if (plan.traits.loyalty.basisCodes.contains(basis.second.toString())) bases.push_back(basis);
    return bases;
}

// Wraps a starting value of whatever type the option has, numbers and text as well as Money.
template<class T> Start With(const T& value) { return {QVariant::fromValue(value)}; }

// Only what the plan knows and the line keeps.
Fields General(const Line& line)
{
    const plans::TDMPlan& plan = *line.plan;
    const PlanOptions& of = line.of;
    const auto& row = plan.Row();
    const plans::Switches& has = plan.traits.switches;
    Fields fields;
    if (!plan.traits.options.empty()) {
        const bool cancer = row.PlanInternalNo == 905;
        // Plan 905 keeps its choice in another member than the other plans; Take makes the same
        // distinction. A choice of zero or less counts as none, and the default of the plan is
        // shown.
        const Money chosen = cancer ? Money(of.CancerCoverOption) : of.SurvivalBenefitOption;
        fields.push_back({cancer ? "Cancer Cover Option :" : "Survival Benefit Option :", "Option", Choices(plan.traits.options), Wide,
                          With(int((chosen > 0 ? chosen : plan.traits.defaultOption).Units() / 10'000))});
    }
    if (row.PlanInternalNo == 845) fields.push_back({"Bonus Rate After PPT :", "BonusRateAfterPPT", With(of.BonusRateAfterPPT)});
    if (of.IsQuoted && row.PlanType == "A") {
        Codes options, modes;
        // An age above 85 is looked up as 85. The plan lists key before name, while Codes take the
        // name first.
        for (const auto& [key, name] : plan.FillAnnuityOptionList(std::min(85, of.MaturityAge))) options.push_back({name, key});
        for (const auto& mode : codes::annuityModes)
            if (plan.FillAnnuityModeList(of).contains(mode.second.toString())) modes.push_back(mode);
        fields.push_back({"Annuity Option : ", "AnnuityOptionInternalNo", options, With(of.AnnuityOptionInternalNo)});
        fields.push_back({"Annuity Mode :", "AnnuityMode", modes, With(of.AnnuityMode)});
    }
    if (!row.LoyaltyAdditionType.isEmpty()) {
        fields.push_back({"Loyalty Addition :", "LoyaltyAddition", With(of.LoyaltyRate)});
        fields.push_back({"", "LoyaltyBasedOn", LoyaltyBases(plan), With(of.LoyaltyBasis)});
    }
    // The column HandicapChildAge shows and sets NomineeAge.
    if (has.FNeedsDependantAge) fields.push_back({"Child Age :", "HandicapChildAge", With(of.NomineeAge)});
    if (of.IsQuoted) {
        if (!row.BonusType.isEmpty()) fields.push_back({"Change Bonus every Year By :", "BonusIncreaseRate", With(of.BonusIncreaseRate)});
        if (has.FOffersClassExtra) {
            Codes classes;
            for (int i = 1; i <= 10; ++i) classes.push_back({"Class " + QString::number(i), i});
            fields.push_back({"Class Type :", "ClassType", classes, With(of.ClassType)});
        }
        fields.push_back({"Extra Premium :", "ExtraPremium", With(of.ExtraPremium)});
    }
    return fields;
}

void Take(Line& line, Row o)
{
    PlanOptions& to = line.of;
    // General leaves out the columns that don't suit the plan. Asking for each one first keeps the
    // options that were not shown at their old values.
    const auto has = [&](const char* column) { return o.In().ColumnIndex(column) >= 0; };
    if (has("Option"))
        (line.plan->Row().PlanInternalNo == 905 ? void(to.CancerCoverOption = o.Int("Option")) : void(to.SurvivalBenefitOption = o.Int("Option")));
    if (has("BonusRateAfterPPT")) to.BonusRateAfterPPT = o.Amount("BonusRateAfterPPT");
    // General adds the annuity option and the mode together, so one test serves both. The same
    // holds for the two loyalty fields below.
    if (has("AnnuityMode")) {
        to.AnnuityOptionInternalNo = o.Int("AnnuityOptionInternalNo");
        to.AnnuityMode = o.Text("AnnuityMode");
    }
    if (has("LoyaltyAddition")) {
        to.LoyaltyRate = o.Amount("LoyaltyAddition");
        to.LoyaltyBasis = o.Text("LoyaltyBasedOn");
    }
    if (has("HandicapChildAge")) to.NomineeAge = o.Int("HandicapChildAge");
    if (has("BonusIncreaseRate")) to.BonusIncreaseRate = o.Amount("BonusIncreaseRate");
    if (has("ClassType")) to.ClassType = o.Int("ClassType");
    if (has("ExtraPremium")) to.ExtraPremium = o.Amount("ExtraPremium");
}
}

bool EditPlanOptions(PlanOptions& options, Screens& screens)
{
    Line line{options, plans::FindPlan(options.PlanInternalNo)};
    // Everything below reads the plan through this pointer, so an unknown plan ends here with
    // nothing changed.
    if (!line.plan) return false;
    plans::LoadLives(line.of);

    Entity dialog{.name = "PlanOptions", .caption = "Rider Options", .button = "&OK"};
    std::vector<Grid> grids;
    // An empty grid adds no page. The page and the rules are taken from it first, because it is
    // moved into `grids` at the end.
    const auto add = [&](const QString& page, std::optional<Grid> grid) {
        if (!grid) return;
        dialog.pages.push_back({page, {grid->field}});
        dialog.rules.insert(dialog.rules.end(), grid->rules.begin(), grid->rules.end());
        grids.push_back(std::move(*grid));
    };
    const std::optional<Grid> riders = RiderGrid(line);
    add("Holder Details", MemberGrid(line));
    // At this point `grids` can hold only the member grid. Its take is copied into the rule, since
    // the vector grows later and may move its elements.
    if (!grids.empty() && riders)    // other lives, other riders; the empty name stands for the dialog's own row
        dialog.rules.push_back({{"", "Member"}, [take = grids[0].take, fill = riders->fill](Row o) {
                                    if (!o.Woke("Member")) return;
                                    // The members must be in the line before the riders are
                                    // filled, or the riders would be those of the former lives.
                                    take(o);
                                    fill(o);
                                }});
    const Fields general = General(line);
    // Without any other page this one is made all the same, with an empty list of riders, so the
    // dialog is never blank.
    if (riders || !general.empty() || grids.empty()) {
        add("General", riders ? riders : Grid{.field = {"Rider Options :", "Rider", Ticks, Fields{{"Rider Name", "RiderName", ReadOnly}}}});
        // The page that was just added is the last one, and the single fields go below its grid.
        Fields& fields = dialog.pages.back().fields;
        fields.insert(fields.end(), general.begin(), general.end());
    }
    if (options.IsQuoted) {
        add(line.plan->traits.fundDetails ? "Fund Details" : "Growth Details", FundGrid(line));
        add("Advance Installment", AdvanceGrid(line));
        add("S.B. Postpone", PostponeGrid(line));
    }

    // This and save hold references to the locals here, so both may run only while Fill has not
    // returned.
    dialog.complete = [&](Row o) {
        for (const Grid& grid : grids) {
            RecordSet& set = o.Lines(grid.field.column);
            set.beforePost = grid.check;
            set.beforeRemove = grid.checkRemove;
            if (grid.fill) grid.fill(o);
        }
    };
    bool done = false;
    dialog.save = [&](Row o) {
        Take(line, o);
        for (const Grid& grid : grids)
            if (grid.take) grid.take(o);
        // Set last: if one of the steps above throws, the edit does not count as done.
        done = true;
    };
    screens.Fill(dialog);
    if (done) options = line.of;
    return done;
}
