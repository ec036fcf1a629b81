/*
 * Builds the calculator's two valuation pages, one for the vested bonus and one for the surrender
 * value and loan. Both get their fields and rules from ValuePage and differ in their result fields
 * and in two functions: one shows the results as the page changes, the other checks the input on
 * calculating. The figures come through Valued, which starts from the stored policy while the
 * entered contract still equals it and otherwise values the entered line alone. HasAll holds the
 * figures back while input is incomplete, whereas the checks begin with Require.
 */
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "quotations/calculator/Inputs.h"
#include "worth/Worth.h"

using namespace entity;

// The two pages that value a running policy on a date: its vested bonus, and its surrender value and loan.
namespace calculator {
namespace {

// A loan can be shown without a birth date, so that is missing here. OfValue puts it in front for
// the bonus and the surrender value.
const Needs ofLoan{{"CommencementDate", "Date Of Comm."},
                   {"CalculationDate", "Calculation Dt"},
                   {"FUP", "FUP"},
                   {"PlanInternalNo", "Plan No"},
                   {"Term", "Term"},
                   {"PremiumPayiTerm", "Premium Paying Term"},
                   {"Mode", "Mode"},
                   {"SumAssured", "Sum Assured"}};

Needs OfValue()
{
    Needs needs = ofLoan;
    needs.insert(needs.begin(), {"BirthDate", "Holder Birth Date"});
    return needs;
}

// The stored policy, as long as the page shows its contract.
std::optional<TdmPolicy> StoredPolicy(Row page, const lines::PlanLine& line)
{
    if (!page.Has("PolicyPropInternalNo")) return {};
    const TdmPolicy policy(page.Int("PolicyPropInternalNo"));
    if (!policy.plan) return {};
    const bool isJoint = policy.plan->Row().JointLife, hasChild = policy.plan->traits.switches.FNeedsDependantAge;
    // The FUP is not compared, so a policy still counts as the stored one when only its FUP
    // differs. The joint holder's birth date and the nominee's age count only for plans that use
    // them. For other plans both sides get the same blank, so a value left in those fields can't
    // spoil the match.
    const auto contract = [=](const plans::TPolicyDetail& p) {
        return std::tuple(p.PlanInternalNo, p.DOC, p.HolderBirthDate, isJoint ? p.JointHolderBirthDate : QDate(), hasChild ? p.NomineeAge : 0, p.Term,
                          p.PremiumPayingTerm, p.Mode, p.SumAssured);
    };
    return contract(line) == contract(policy) ? std::optional(policy) : std::nullopt;
}

// It is valued as its letters do: with its own premium and units.
Worth Valued(Row page)
{
    // An edited contract has no stored policy to fall back on, so it is valued from the line
    // alone.
    const lines::PlanLine line = LineOf(page);
    const std::optional<TdmPolicy> policy = StoredPolicy(page, line);
    if (!policy) return Worth(line);
    Worth worth = Worth::Of(policy->PolicyPropInternalNo, line.AsOnDate);
    // The page's FUP wins over the stored one. The shifted due date is cleared along with it,
    // since the two are set as a pair. When the FUPs agree, both stay as Worth::Of gave them.
    if (line.FUP != policy->FUP) std::tie(worth.args.FUP, worth.args.ShiftedDue) = std::pair(line.FUP, QDate());
    return worth;
}

// A figure without a value becomes an empty variant, which is not the same as the 0 shown while
// input is incomplete.
QVariant Shown(const Figure& figure) { return figure ? QVariant::fromValue(*figure) : QVariant(); }

// The results of a page, by their columns. They are 0 until all is entered that they need.
void Show(Row page, const std::vector<std::pair<const char*, Figure>>& results)
{
    FigureNotes notes;
    for (const auto& [column, figure] : results) {
        page[column] = Shown(figure);
        notes.Add(plans::PlanRow(page.Int("PlanInternalNo")).PlanNo, figure);
    }
    // This replaces the whole note, so a caller with a text of its own must set it after Show.
    page["Note"] = notes.Text();
}

void ShowBonus(Row page) { Show(page, {{"VestedBonus", HasAll(page, OfValue()) ? Valued(page).VestedBonus() : Money()}}); }

void ShowSurrender(Row page)
{
    // The policy is valued before the input is known to be complete, because the reason why it
    // ended is wanted even then. The two figures have different needs: without a birth date the
    // surrender value stays 0 while the loan can already be shown.
    const Worth worth = Valued(page);
    Show(page, {{"SurrenderValue", HasAll(page, OfValue()) ? worth.SurrenderValue() : Money()},
                {"LoanAvailable", HasAll(page, ofLoan) ? worth.Loan() : Money()}});
    // It comes after Show, which would overwrite it.
    if (!worth.WhyEnded().isEmpty()) page["Note"] = Tr(worth.WhyEnded());
}

void ShowWorking(Row page, Screens&)
{
    // The link can be pressed before all is entered. Then there is no working to show.
    if (!HasAll(page, OfValue())) return;
    plans::Working working;
    // The sum itself is dropped here. The call is made for the lines that it leaves in working.
    Valued(page).SurrenderValue(working);
    ask->Show("Surrender Value Calculation", working.Lines());
}

// The plan's checks want a premium, which these pages don't ask for. A stored policy has its own, with that of its accident cover. Where the tariff
// has none, as for unit-linked plans, there is nothing to check.
void CheckInputs(Row page)
{
    Require(page, OfValue());
    lines::PlanLine line = LineOf(page);
    // The plan is dereferenced without a test, so Require must come first.
    const plans::TDMPlan& plan = *line.Plan();
    if (const std::optional<TdmPolicy> policy = StoredPolicy(page, line))
        line.Premium = policy->Premium;
    else if (!plan.traits.unitLinked)
        line.Premium = plan.CalcPremiumWithWorking(line);
    // A premium that is still 0 or less is taken from the chosen policy, even if the contract on
    // the page no longer matches it.
    if (line.Premium <= 0) line.Premium = TdmPolicy(page.Int("PolicyPropInternalNo")).Premium;
    if (line.Premium > 0 || plan.traits.unitLinked) ValidateWithPlan(line);
}

void CheckSurrenderInputs(Row page)
{
    Require(page, OfValue());
    const Worth worth = Valued(page);
    const QString whyEnded = worth.WhyEnded();
    // An ended policy is turned down first, with its reason, before the checks of units and
    // premium.
    Refuse(!whyEnded.isEmpty(), whyEnded, "PolicyPropInternalNo");
    // Units times NAV is 0 if either is missing. With 120 units and no NAV the product is 0 and
    // the page asks for another policy.
    Refuse(worth.plan->traits.unitLinked && worth.args.Units * worth.args.NAV <= 0,
           "To value a unit linked plan, choose a stored policy that has units and whose fund has a NAV", "PolicyPropInternalNo");
    CheckInputs(page);
}

Field Value(const QString& caption, const QString& column) { return {caption, column, ReadOnly, NoAmount(), Format{"#,0.00;n/a"}}; }

Entity ValuePage(const QString& name, const QString& caption, const Fields& results, void (*show)(Row), void (*calculate)(Row))
{
    // Only the condition is taken from PlanHas. The true beside it hides the joint holder's fields
    // for plans on a single life.
    const If joint{PlanHas([](const plans::TDMPlan& plan) { return plan.Row().JointLife; }).holds, true};
    Fields fields{PolicyField(),
                  {"Date Of Comm :", "CommencementDate", NoDate()},
                  {"Holder Birth Date :", "BirthDate", NoDate()},
                  {"Age :", "Age", NoNumber()},
                  PlanField(),
                  ChildAgeField(),
                  Choice("Term :", "Term", NoNumber()),
                  Choice("PPTerm :", "PremiumPayiTerm", NoNumber()),
                  Choice("Mode :", "Mode", {}),
                  {"Joint Holder Birth Date :", "JointBirthDate", NoDate(), joint},
                  {"Age :", "JointAge", NoNumber(), joint},
                  {"Sum Assured :", "SumAssured", NoAmount(), Format{"#,0"}},
                  {"FUP :", "FUP", NoDate()},
                  {"Calculation Dt :", "CalculationDate", NoDate()},
                  {"", ""}};
    const Fields note{{"", "Note", ReadOnly, Wide}};
    // The results and the note follow the blank field, and the unseen fields come last.
    for (const Fields& more : {results, note, UnseenFields()}) fields.insert(fields.end(), more.begin(), more.end());
    return {.name = name,
            .caption = caption,
            .newRow =
                [](Row page) {
                    // With these three dates filled in on a new page, the results wait only for
                    // the other needs.
                    for (const char* date : {"CommencementDate", "FUP", "CalculationDate"}) page[date] = Today();
                },
            .rules = {AgeRule("BirthDate", "Age", "CommencementDate"), AgeRule("JointBirthDate", "JointAge", "CommencementDate"), TermsRule(),
                      AnyChange(show)},
            .save = calculate,
            .pages = {{"General", fields}}};
}
}

Page BonusPage()
{
    return {"&Vested Bonus", ValuePage("tsVestedBonus", "Vested Bonus", {Value("Vested Bonus :", "VestedBonus")}, ShowBonus, CheckInputs),
            LoadPolicy};
}

Page SurrenderPage()
{
    // This field is spelled out instead of made by Value, since it is also a link that opens the
    // working.
    const Fields results{{"Surrender Value :", "SurrenderValue", ReadOnly, NoAmount(), Format{"#,0.00;n/a"}, Link, Press{ShowWorking}},
                         Value("Loan Available :", "LoanAvailable")};
    return {"&Surrender Val./Loan Avail.",
            ValuePage("tsSurrenderValue", "Surrender Value / Loan Available", results, ShowSurrender, CheckSurrenderInputs), LoadPolicy};
}

}
