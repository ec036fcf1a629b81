/*
 * Describes the record of a plan with its features, texts, funds and default values, and saves it.
 * Declared sets out the tables, rules and pages that the constructor hands to EntityModule. While
 * the default values are edited, OfferDefaults fills their choices and FollowFunds keeps them in
 * step with the plan's fund rows. FormSave then decides from the changed defaults whether the
 * plan's returns must be built again.
 */
#include "quotations/glance/PlanDetails.h"
#include "core/Codes.h"
#include "lines/Checks.h"
#include "lines/Offers.h"
#include "quotations/PlanReturns.h"

using namespace entity;

namespace glance {
namespace {

const plans::TDMPlan* PlanOf(Row row) { return plans::FindPlan(row.Int("PlanInternalNo")); }

void OfferDefaults(Row defaults)
{
    const plans::TDMPlan* plan = PlanOf(defaults);
    // The list stays empty without a plan or without annuity options, so the choices of a plan
    // shown before don't remain.
    Codes annuityOptions;
    if (plan)
        for (const auto& option : plans::Rows<plans::tariff::AnnuityOption>(plan->traits.annuityPlan))
            annuityOptions.push_back({option.Name, option.AnnuityOptionInternalNo});
    defaults.Suggest("LoyaltyBasedOn", plan && !plan->Row().LoyaltyAdditionType.isEmpty() ? lines::LoyaltyBases(*plan) : Codes());
    defaults.Suggest("UsualFund", lines::FundsOfPlan(defaults.Int("PlanInternalNo")));
    defaults.Suggest("AnnuityOptionInternalNo", annuityOptions);
    // It is checked only when the amount itself has changed.
    Refuse(defaults.Woke("LoyaltyAmount") && defaults.Amount("LoyaltyAmount") < 0, "An amount can't be less than 0", "LoyaltyAmount");
}

// A new line starts with the fund that is marked among the plan's, and with its growth. The option dialog of a line changes these, too.
void FollowFunds(Row defaults)
{
    // The marked fund row holds the truth, and the fields of the defaults are copied from it at
    // the end. The order matters: the mark moves first, then a typed growth goes to the fund
    // marked now, and then both are read back. So choosing another fund brings in that fund's
    // growth.
    lines::CheckTypedRates(defaults, {"UsualGrowth"}, 100);
    RecordSet& funds = defaults.Lines("PlanNAVReturn");
    // Each row gets true or false, so the mark leaves the old fund as it reaches the new one. If
    // the field is cleared, the marks stay, and the fund comes back below.
    if (defaults.Woke("UsualFund") && defaults.Has("UsualFund"))
        for (const Row& fund : funds.Rows()) fund["DefaultFund"] = fund.Value("FundInternalNo") == defaults.Value("UsualFund");
    const Row usual = funds.Find({{"DefaultFund", true}});
    if (usual && defaults.Woke("UsualGrowth")) usual["AnnualReturn"] = defaults.Amount("UsualGrowth");
    // FundInternalNo and Growth are written with their "Usual" twins. FormSave looks at Growth, so
    // a change of fund can alter the returns as well.
    defaults["FundInternalNo"] = defaults["UsualFund"] = usual.Value("FundInternalNo");
    defaults["Growth"] = defaults["UsualGrowth"] = usual.Value("AnnualReturn");
}

void CheckFeature(Row feature)
{
    const auto isSame = [&](Row other) { return other.Value("FeatureInternalNo") == feature.Value("FeatureInternalNo"); };
    Refuse(!feature.Has("FeatureInternalNo"), "Feature must have a value", "FeatureInternalNo");
    // The row itself is among those counted, so one match is normal and a second is a duplicate.
    Refuse(std::ranges::count_if(feature.In().Rows(), isSame) > 1, "The plan has this feature already", "FeatureInternalNo");
}

If PlanHas(bool (*holds)(const plans::TDMPlan&), bool hide = false)
{
    // The plan is looked up again at each test, so the condition follows the row. Without a known
    // plan it doesn't hold.
    return {[holds](Row row) { return PlanOf(row) && holds(*PlanOf(row)); }, hide};
}

Entity Declared()
{
    const QString of = "PlanDefaultValue.";
    const If loyalty = PlanHas([](const plans::TDMPlan& plan) { return !plan.Row().LoyaltyAdditionType.isEmpty(); });
    const If funds = PlanHas([](const plans::TDMPlan& plan) { return plan.traits.unitLinked; });
    return {.name = "InsurancePlan",
            .caption = "Plan",
            .tables = {{"InsurancePlan"},
                       {.name = "PlanFeature", .check = CheckFeature},
                       {"PlanDescription"},
                       {"PlanNAVReturn"},
                       {.name = "PlanDefaultValue", .extra = {{"UsualFund", Type::Int}, {"UsualGrowth", Type::Money}}}},
            .rules = {{{"PlanDefaultValue"}, OfferDefaults}, {{of + "UsualFund", of + "UsualGrowth"}, FollowFunds}},
            .pages = {{"Features",
                       {{"", "PlanFeature",
                         Fields{{"Feature", "FeatureInternalNo", Translated,
                                 Pick{"Feature", "", "select FeatureInternalNo, Name from Feature order by Name"}, Dots{240}},
                                {"Description", "Description", Dots{560}}}}}},
                      {"Default Values",
                       {{"Loyalty", "",
                         Fields{{"Rate :", of + "LoyaltyAmount", loyalty}, {"Based On :", of + "LoyaltyBasedOn", codes::loyaltyBases, loyalty}}},
                        {"Fund Details", "", Fields{{"Default Fund :", of + "UsualFund", funds}, {"Growth :", of + "UsualGrowth", funds}}},
                        {"", ""},
                        {"Annuity Option :", of + "AnnuityOptionInternalNo", Wide,
                         PlanHas([](const plans::TDMPlan& plan) { return plan.Row().PlanType == "A"; })},
                        {"Bonus / FAB As Per Illustration", of + "BonusAsPerIllustration",
                         PlanHas([](const plans::TDMPlan& plan) { return plan.traits.switches.FReadsIllustrationBonus; }, true)}}}}};
}
}

PlanDetails::PlanDetails(Database& db) : EntityModule(db, Declared())
{
    // The features come in their general order, and those of equal order by their number. The join
    // leaves out a row whose feature is not in Feature.
    Set("PlanFeature")
        .SetSql("select p.* from PlanFeature p join Feature f on f.FeatureInternalNo = p.FeatureInternalNo "
                "where p.PlanInternalNo = :key order by f.OrderNo, p.FeatureInternalNo");
}

void PlanDetails::FormSave()
{
    const Row defaults = Set("PlanDefaultValue").Current();
    // This is worked out before the save, while the row can still tell what was changed.
    const bool returnsChange =
        !defaults.IsUntouched() && (defaults.Changed("LoyaltyBasedOn") || defaults.Changed("LoyaltyAmount") || defaults.Changed("Growth"));
    EntityModule::FormSave();
    // The key is asked for after the save, and the record is then shown again under it.
    const QVariant plan = Key();
    FormShowRecord(plan);
    const Values its{{"plan", plan}};
    // Returns are built only for a plan that PlansWithReturns lists. For others a changed default
    // has no further effect.
    if (returnsChange && Db().Int("select count(*) from (" + PlansWithReturns() + ") as sold where PlanInternalNo = :plan", its) > 0)
        BuildPlanReturns(plan.toInt());
}

Row PlanDetails::Description(const QString& language)
{
    RecordSet& set = Set("PlanDescription");
    const Row known = set.Find({{"Language", language}});
    // A new row starts with the plan's own name, which can then be replaced by one in that
    // language.
    return known ? known : set.Add({{"Language", language}, {"PlanName", Set().Current().Value("PlanName")}});
}

}
