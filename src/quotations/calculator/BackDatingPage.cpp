/*
 * Works out what an earlier commencement would save a client: the same policy is priced on both
 * dates, and the difference over all instalments is set against the interest for back dating. Any
 * change wakes the rules in their listed order, ages first, then the terms on offer, the accident
 * cover and last the result, so that each works on what the earlier ones settled. The button
 * Calculate prices nothing and only names the missing inputs.
 */
#include "core/Modes.h"
#include "lines/LineTable.h"
#include "lines/Price.h"
#include "platform/data/Show.h"
#include "platform/system/Tr.h"
#include "quotations/calculator/Inputs.h"

using namespace entity;
using namespace lines;

namespace calculator {
namespace {

// ShowBackDatingResult and the button Calculate share this list, so they agree on what is missing.
// Its order is that of the names in the message.
Needs NeedsOf(Row page)
{
    Needs needs{{"CommencementDate", "Date of Commencement "}, {"PlanInternalNo", "Plan No"}, {"BirthDate", "Holder Birth Date"}};
    if (plans::PlanRow(page.Int("PlanInternalNo")).JointLife) needs.push_back({"JointBirthDate", "Joint Holder Birth Date"});
    needs.insert(needs.end(), {{"Term", "Term"}, {"PremiumPayiTerm", "Premium Paying Term"}, {"Mode", "Mode"}, {"SumAssured", "Sum Assured"}});
    return needs;
}

void FollowSum(Row page)
{
    // The check stands first because the cover is derived from the sum. The result rule comes
    // after this one and so prices the adjusted cover.
    RefuseNegative(page, {"SumAssured", "AccidentAmount"});
    FollowAccidentCover(page);
}

// A pension is compared with the annuity that it usually has.
PlanLine InputOf(Row page)
{
    // ChoosePlan fills `usual` with the plan's defaults. Only the two annuity values are taken
    // from it; everything else stays as entered.
    PlanLine line = LineOf(page), usual;
    ChoosePlan(usual, line.PlanInternalNo);
    line.AnnuityOptionInternalNo = usual.AnnuityOptionInternalNo;
    line.AnnuityMode = usual.AnnuityMode;
    return line;
}

// Prices the policy on both dates. The lines end with the reason where that can't be done.
QStringList Comparison(const PlanLine& line, QDate backDate)
{
    // The plan is used without a check, so the caller must have been through HasAll, which fails
    // where no plan is found.
    const plans::TDMPlan& plan = *line.Plan();
    if (plan.traits.unitLinked) return {Tr("The client chooses the premium of this plan. It doesn't depend on the Comm. Date.")};
    const auto text = [](Money amount) { return FormatAmount("0.00", amount); };
    const std::optional<PlanLine> now = Price(line);
    if (!now) return {Tr(NoRate(line))};
    PlanLine earlier = line;
    earlier.DOC = backDate;
    earlier.Term = plan.FindBackdatedTermAndPPT(line, backDate);
    QStringList steps{Tr("Premium : ") + text(now->Premium), Tr("Age As per Suggested DOC ( %1) : %2").arg(FormatDate(backDate)).arg(earlier.Age())};
    // A term of 0 means failure only if the policy had a term. A whole-life plan has 0 on both
    // dates and goes on.
    if (!earlier.Term && line.Term) return steps << Tr("Invalid Term, Premium Paying Term");
    steps << Tr("New Term & PPT As per suggested DOC: %1, %2").arg(earlier.Term).arg(earlier.PremiumPayingTerm);
    const std::optional<PlanLine> then = Price(earlier);
    if (!then) return steps << Tr(NoRate(earlier));

    // Both totals use the instalments of the policy as entered, so that the saving compares like
    // with like.
    const int count = GetInstalmentsInYears(line.Mode, line.PremiumPayingTerm);
    // The interest is worked out on the line as priced for the earlier date, and so has to wait
    // for that price.
    const Money interest = plan.CalcBackdatingInterest(*then);
    const auto total = [&](const char* sentence, Money premium) { return Tr(sentence).arg(text(premium)).arg(count).arg(text(premium * count)); };
    // With premiums of 10,000 and 9,800, 20 instalments and an interest of 1,500, the saving is
    // 200 * 20 - 1,500 = 2,500. A negative figure means that back dating costs more than it saves.
    return steps << Tr("New Premium : ") + text(then->Premium) << total("Total Premium As per old DOC (%1 * %2) = %3", now->Premium)
                 << total("Total Premium As per New DOC (%1 * %2) = %3", then->Premium)
                 << Tr("BackDating Interest (%1% Simple): %2").arg(text(plan.traits.backdatingInterest), text(interest))
                 << Tr("Total Saving (old Premium - NewPremium - Interest) : ") + text((now->Premium - then->Premium) * count - interest);
}

// A typed date holds until the commencement changes; a suggested one follows every input.
void ShowBackDatingResult(Row page)
{
    // Other inputs leave the flag as it is. Emptying the suggested date clears it too, which
    // brings the suggestion back.
    if (WokeAny(page, {"SuggestedDOC", "CommencementDate"})) page["IsDateTyped"] = page.Woke("SuggestedDOC") && page.Has("SuggestedDOC");
    const PlanLine line = InputOf(page);
    Refuse(page.Woke("SuggestedDOC") && line.DOC.isValid() && page.Date("SuggestedDOC") > line.DOC,
           "The Suggested Date Of Comm can't be after the Date Of Comm", "SuggestedDOC");
    // HasAll takes a sum of 0 as given, hence the test of its own.
    const bool complete = HasAll(page, NeedsOf(page)) && line.SumAssured > 0;
    // The date has to be on the page before the next line reads it back. Incomplete inputs empty a
    // suggested date and the result, but a typed date stays.
    if (!page.Bit("IsDateTyped")) page["SuggestedDOC"] = complete ? line.Plan()->CalcSuggestedBackdate(line) : QDate();
    page["Result"] = complete ? Comparison(line, page.Date("SuggestedDOC")).join('\n') : QString();
}
}

Page BackDatingPage()
{
    // NeedsOf asks for the joint holder's birth date by the same JointLife flag that rules these
    // fields.
    const If joint{PlanHas([](const plans::TDMPlan& plan) { return plan.Row().JointLife; }).holds, true};
    const Format rupees{"#,0"};
    Fields fields{{"Date Of Comm :", "CommencementDate", NoDate()},
                  PlanField(),
                  ChildAgeField(),
                  {"Holder Birth Date :", "BirthDate", NoDate()},
                  {"Age :", "Age", NoNumber()},
                  SexField(),
                  {"Joint Holder Birth Date :", "JointBirthDate", NoDate(), joint},
                  {"Age :", "JointAge", NoNumber(), joint},
                  Choice("Term :", "Term", NoNumber()),
                  Choice("PPT :", "PremiumPayiTerm", NoNumber()),
                  Choice("Mode :", "Mode", {}),
                  {"Sum Assured :", "SumAssured", NoAmount(), rupees},
                  {"Accident  Amt :", "AccidentAmount", NoAmount(), rupees, If{MayCoverAccidents}},
                  {"Suggested Date Of Comm :", "SuggestedDOC", NoDate()},
                  {"", ""},
                  {"", "Result", ReadOnly, Wide},
                  {"", "IsDateTyped", Hidden, Start{false}}};
    for (const Field& unseen : UnseenFields()) fields.push_back(unseen);
    // There is no policy field and no `load` here, so a policy chosen on another page leaves this
    // one as it is.
    return {"&Back Dating",
            {.name = "tsBackDate",
             .caption = "Back Dating",
             .rules = {AgeRule("BirthDate", "Age", "CommencementDate", true), AgeRule("JointBirthDate", "JointAge", "CommencementDate", true),
                       TermsRule(), AnyChange(FollowSum), AnyChange(ShowBackDatingResult)},
             .save = [](Row page) { Require(page, NeedsOf(page)); },
             .pages = {{"General", fields}}}};
}

}
