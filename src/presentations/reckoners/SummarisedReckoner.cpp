/*
 * Builds a report for one life, one plan and one sum assured, with a row for each term and premium
 * paying term that has rates. The rules of the settings screen keep the age and the accident cover
 * in step with what is chosen. On printing, Make checks the settings, narrows the plan's rates to
 * the person's age and sum, turns each rate row into an Option through OptionOf, and hands these
 * to OptionTable. One BenefitArgs travels this path: PolicyOf fills in life and sum, Make the
 * accident cover, and OptionOf works on its own copy for each row.
 */
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "lines/Price.h"
#include "plans/PutRight.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"
#include "presentations/reckoners/Common.h"
#include "presentations/reckoners/Reckoners.h"
#include "worth/Figure.h"

using namespace entity;

// One person, one plan and one sum across all the terms that the plan offers him.
namespace presentations {
namespace {
using plans::TDMPlan, print::Cell;

// Replaces a term of 0 in a rate row: at age 35 the policy is taken to run 80 - 35 = 45 years.
constexpr int endAge = 80;    // Of a policy for life.

// The term and ppt held here are those after OptionOf has replaced zeros, so they can differ from
// the rate row.
struct Option : Outlook {
    int term, ppt;
    // The keys are Y, H and Q. A single premium stands under Y, too, so P never occurs as a key.
    std::map<QString, Money> premiums{}, paid{};    // By mode: one instalment, and all of them.
};

plans::BenefitArgs PolicyOf(const TDMPlan& plan, Row settings)
{
    plans::BenefitArgs policy;
    policy.PlanInternalNo = plan.traits.planNo;
    policy.HolderInternalNo = settings.Int("holder");
    // Needs the holder's number set above, so that number may be cleared only after this call.
    plans::LoadLives(policy);
    policy.HolderInternalNo = 0;    // The policies that he has don't count here.
    policy.DOC = policy.AsOnDate = Today();
    policy.Mode = "Y";
    policy.SumAssured = settings.Amount("sum");
    return policy;
}

// Runs when plan, holder or sum changes. Until both plan and holder are known the age is emptied
// and the accident amount stays as it was.
void FollowChoice(Row settings)
{
    const TDMPlan* plan = plans::FindPlan(settings.Int("plan"));
    const bool isKnown = plan && settings.Has("holder");
    settings["age"] = isKnown ? QVariant(GetMemberAge(plan->Row().NearBirthday, settings.Int("holder"), Today())) : QVariant();
    if (!isKnown) return;
    const Money most = plans::UsualAccidentCover(PolicyOf(*plan, settings));
    FillInUpTo(settings, "accident", most, most);
}

// The policy comes by value, so the term, mode and premium set for one row don't reach the next
// one.
Option OptionOf(const TDMPlan& plan, plans::BenefitArgs policy, const RateRow& row)
{
    policy.Term = row.term;
    policy.PremiumPayingTerm = row.ppt;
    std::map<QString, Money> premiums;
    // Y comes last on purpose: after the loop the policy holds the yearly mode and premium, or the
    // single one, and the bonus rates and the outlook are worked out from these.
    for (const QString& mode : row.ppt == 1 ? QStringList{"P"} : QStringList{"Q", "H", "Y"}) {
        policy.Mode = mode;
        // Clears the premium of the mode before, so that it isn't in the policy while this one is
        // calculated.
        policy.Premium = 0;
        policy.Premium = premiums[mode == "P" ? "Y" : mode] = RoundAmount(plan.CalcPremiumBreakup(policy, 0, row.rate));
    }
    // Follows the premiums, which are calculated with the term as the rate row has it. For age 30,
    // term 0 and ppt 0 both become 50; the term must be settled first because the ppt copies it.
    if (!row.term) policy.Term = endAge - row.age;
    if (!row.ppt) policy.PremiumPayingTerm = policy.Term;
    lines::SetBonusRates(policy);
    Option option{OutlookOf({policy}), policy.Term, policy.PremiumPayingTerm, premiums};
    for (const auto& [mode, premium] : premiums) {
        plans::BenefitArgs inMode = policy;
        // The map files a single premium under Y, so its true mode has to be put back before the
        // total is taken.
        inMode.Mode = row.ppt == 1 ? "P" : mode;
        inMode.Premium = premium;
        option.paid[mode] = TotalPremiumOf(inMode);
    }
    return option;
}

void CheckAccidentCover(const TDMPlan& plan, const plans::TPolicyDetail& policy, Money wanted)
{
    if (wanted <= 0 || plan.Row().InBuiltAccident) return;
    const Money most = plans::UsualAccidentCover(policy);
    // A limit of 0 would also fail the next check, but there the message would name a limit of
    // 0.00 instead of saying that the plan has no such cover.
    Refuse(most == 0, "Accident cover not allowed in this plan", "accident");
    Refuse(most < wanted, "Accident Amount Can't be greater than " + FormatAmount("0.00", most), "accident");
}

// Needs at least one option, since the heading of the bonus column is taken from the first. Make
// calls it only when there is one.
print::Block OptionTable(const TDMPlan& plan, const std::vector<Option>& options, bool showsYield)
{
    std::vector<print::Column<Option>> columns{{"Term", &Option::term, {}, print::Add::No, true},
                                               {"PPT", [](const Option& o) { return o.ppt == 1 ? Cell("* 1") : Cell(o.ppt); }}};
    const std::pair<QString, QString> modes[] = {{"Y", "YLY"}, {"H", "HLY"}, {"Q", "QLY"}};
    // A row with a single premium has no H or Q entry, and gets zero in those columns.
    const auto inMode = [](const std::map<QString, Money>& amounts, const QString& mode) {
        return amounts.contains(mode) ? amounts.at(mode) : Money();
    };
    for (const auto& [mode, name] : modes)
        columns.push_back(
            {"Premium Amount|" + name, [=, mode = mode](const Option& o) { return PremiumCell(inMode(o.premiums, mode), mode); }, "#,0"});
    for (const auto& [mode, name] : modes)
        columns.push_back(Rupees<Option>("Premium Paid|" + name, [=, mode = mode](const Option& o) { return inMode(o.paid, mode); }));
    // The first row decides between G.A and Bonus for the whole column, whereas a single row with
    // loyalty is enough to head the other column L.A.
    const bool isGuaranteed = options.front().isGuaranteed, isLoyalty = std::ranges::any_of(options, &Option::isLoyalty);
    columns.insert(columns.end(), {Rupees<Option>(isGuaranteed ? "G.A" : "Bonus", &Option::Bonus_GA),
                                   Rupees<Option>(isLoyalty ? "L.A" : "F.A.B", &Option::FAB_LA), Rupees<Option>("S.B Amt", &Option::TotalSB),
                                   Rupees<Option>(plan.traits.switches.FMaturityAmountMarked ? "*Maturity Amt" : "Maturity Amt", &Option::Maturity)});
    if (showsYield) columns.push_back({"Yield", &Option::yield, "0.00"});
    return FilledTable(options, columns);
}

// The checks run in order of need: plan, holder and sum before the policy is made, and the birth
// date before the age is worked out. Each refusal names the setting that it concerns.
print::Report Make(Row settings)
{
    const TDMPlan& plan = ChosenPlan(settings);
    Refuse(!settings.Has("holder"), "Please select a Holder ", "holder");
    Refuse(!settings.Has("sum"), "Sum Assured should be entered", "sum");
    CheckSum(plan, settings, "sum");
    plans::BenefitArgs policy = PolicyOf(plan, settings);
    Refuse(!policy.HolderBirthDate.isValid(), "Birth date of " + GetMemberName(settings.Int("holder")) + " is not entered in Member record",
           "holder");
    SetOption(policy, settings.Amount("option"));
    const int age = GetMemberAge(plan.Row().NearBirthday, settings.Int("holder"), Today());    // His birth date may have been put right since.
    settings["age"] = age;
    std::vector<RateRow> rates = RatesOf(plan, policy);
    if (rates.empty()) {
        // PolicyOf cleared the number; it is put back before NoRate gets the policy. The rows read
        // below need a list that isn't empty, so nothing may pass this block without rates.
        policy.HolderInternalNo = settings.Int("holder");
        Refuse(lines::IsCancerCover(plan) && policy.HolderSex.isEmpty(), lines::NoRate({policy}), "holder");
        RefuseWithoutRates(plan);
    }
    // Takes the first row as the youngest age and the last as the oldest, so the rates must come
    // in rising order of age. They must also still hold the other ages, hence the narrowing
    // further down.
    Refuse(age < rates.front().age, "Minumum age allowed for this plan is " + QString::number(rates.front().age), "plan");
    Refuse(age > rates.back().age, "Maximum age allowed for this plan is " + QString::number(rates.back().age), "plan");
    CheckAccidentCover(plan, policy, settings.Amount("accident"));
    // Below 18 the cover is zero whatever was entered: at 17 an amount of 100,000 becomes 0, at 18
    // it stays. A negative amount becomes 0 as well.
    policy.AccidentAmount = age > 17 ? std::max(settings.Amount("accident"), Money()) : Money();

    std::vector<Option> options;
    QStringList notes;
    if (plan.traits.switches.FMaturityAmountMarked) notes << "*Maturity Amount shown is valid only for  yearly Policies.";
    // An age within the limits may still have no row for this sum. Then no options arise and the
    // report gets an empty body.
    std::erase_if(rates, [&](const RateRow& row) { return row.age != age || !row.sums.Has(policy.SumAssured); });
    if (!rates.empty()) {    // Where the sum depends on the terms, there is only one of them.
        // SoldSum reads the sum from a policy, so term and ppt go in first. The sum that it gives
        // is also the one printed at the head.
        policy.Term = rates.front().term;
        policy.PremiumPayingTerm = rates.front().ppt;
        policy.SumAssured = lines::SoldSum(policy, policy.SumAssured);
    }
    // Goes through the rates backwards, so the last rate row becomes the first line of the table.
    for (auto row = rates.rbegin(); row != rates.rend(); ++row) options.push_back(OptionOf(plan, policy, *row));
    if (std::ranges::any_of(options, &Option::lacksRates)) notes << MissingRates({plan.Row().PlanNo}, NoteFor::Client);
    if (!rates.empty() && !rates.front().term) notes << "The above illustration assumes that policy expires at age 80";

    print::Blocks body;
    if (!options.empty())
        body = {Given({{"Name :", WithoutNumber(GetMemberName(settings.Int("holder")))},
                       {"Age :", age},
                       {"Plan :", PlanText(plan)},
                       {"Sum Assured :", FormatAmount("#,0", policy.SumAssured)},
                       {"Acci. S.A :", FormatAmount("#,0", policy.AccidentAmount)}},
                      3),
                OptionTable(plan, options, settings.Bit("yield")), Notes(notes)};
    return Reckoner("Summarised Ready Reckoner", QPageLayout::Portrait, body, settings.Bit("dotMatrix"));
}

}

Entity SummarisedReadyReckoner()
{
    // The age depends on the plan's NearBirthday, so a holder can't be taken up before a plan is
    // there.
    const auto needsPlan = [](Row settings) { Refuse(settings.Woke("holder") && !settings.Has("plan"), "Select a Plan", "plan"); };
    // The same condition by which CheckAccidentCover passes over a plan with built-in cover.
    const If hasAccidentCover{[](Row settings) { return !plans::PlanRow(settings.Int("plan")).InBuiltAccident; }};
    // FollowChoice listens to the sum as well, because the usual accident cover is worked out from
    // a policy that holds it.
    return {.name = "Summarised Ready reckoner",
            .rules = {{{"holder"}, needsPlan}, {{"plan"}, OfferOptions}, {{"plan", "holder", "sum"}, FollowChoice}},
            .pages = {{"Main",
                       {PlanField("Plan  :", "PlanType <> 'A' and " + plans::PlansOfferedIn(plans::SummarisedReckoners)),
                        HolderField("Life Assured :"),
                        {"Age :", "age", ReadOnly, Start{0}},
                        {"Sum Assured :", "sum", noAmount},
                        {"Accident S.A :", "accident", noAmount, hasAccidentCover},
                        OptionField("Cancer Cover Option :", plans::ListTraits::IllnessStages),
                        {"Show Yeild", "yield", Start{false}},
                        {"Dot Matrix Printing", "dotMatrix", Start{false}}}}},
            .report = InOwnLanguage(Make)};
}

}
