/*
 * Works out what a policy is worth on a chosen date, both on the form while it is filled in and in
 * a letter to the holder. Form and letter take their figures from ValuesOf, so screen and paper
 * agree for the same input. Recalculate accepts an incomplete form and blanks the results, while
 * Make first refuses whatever the letter could not state and only then builds it. ShowWorking runs
 * the surrender value once more to get its steps.
 */
#include "core/LookUps.h"
#include "core/Modes.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "reports/policies/PolicyForm.h"
#include "reports/policies/Reports.h"

using namespace entity;

namespace reports {
namespace {

struct Results {
    Figure special{}, guaranteed{}, paidUp{}, vested{}, interim{}, surrender{}, totalLoan{};
    Money loanTaken{};
    // An unknown total stays unknown instead of counting as zero. With a total of 50,000 and
    // 20,000 taken the result is 30,000; without a total it is an empty Figure, not a debt of
    // 20,000.
    Figure LoanAvailable() const { return totalLoan ? *totalLoan - loanTaken : Figure(); }
};

Results ValuesOf(FormPolicy& policy)
{
    Worth& worth = policy.worth;
    // The values fill Results by position. The first seven are all of type Figure, so the compiler
    // would not notice if two of them were swapped: this order must follow the declarations.
    return {worth.SpecialValue(), worth.GuaranteedValue(), worth.PaidUpValue(), worth.VestedBonus(),
            worth.InterimBonus(), worth.SurrenderValue(),  worth.Loan(),        policy.LoanTaken()};
}

void Recalculate(Row form)
{
    FormPolicy policy(form);
    const bool known = policy.IsComplete();
    // The empty Results only lets the array below be built. None of its figures is shown, as the
    // loop then writes blanks.
    const Results values = known ? ValuesOf(policy) : Results();
    const std::pair<const char*, Figure> results[] = {
        {"special", values.special}, {"guaranteed", values.guaranteed}, {"paidUp", values.paidUp},       {"vested", values.vested},
        {"interim", values.interim}, {"surrender", values.surrender},   {"loan", values.LoanAvailable()}};
    // Blanks are written too, so that the figures of an earlier, complete policy do not stay
    // beside inputs that no longer match them.
    for (const auto& [field, figure] : results) form[field] = known ? print::ShownText(Shown(figure).value, paise) : QString();
}

// A remark goes to the client for whom it was written. One that was typed before any client was named waits for the first.
void DropRemarkOfAnother(Row form)
{
    // With former 0 and holder 7 the remark stays and now belongs to 7. If the holder then becomes
    // 9, or is cleared to 0, the remark goes, because 7 differs from both.
    const int holder = form.Int("HolderInternalNo"), former = form.Int("remarkFor");
    if (former && former != holder) form["remark"] = QVariant();
    form["remarkFor"] = holder;
}

void ShowWorking(Row form, Screens&)
{
    FormPolicy policy(form);
    if (!policy.IsComplete()) return;
    plans::Working working;
    // The value itself is not needed here; the call is made for the steps that it writes into
    // `working`.
    policy.worth.SurrenderValue(working);
    ask->Show("Surrender Value Calculation", working.Lines());
}

Report Make(Row form)
{
    Refuse(!form.Has("date"), "Please enter the calculation date", "date");
    FormPolicy policy(form);
    policy.RequireComplete();
    // Only a policy that was typed in can fail here. For a stored one the premium is not checked.
    Refuse(!policy.stored && policy.worth.args.Premium <= 0, "Please enter the premium", "Premium");
    // The particular reason for an ended policy comes before the general message about maturity,
    // so the user reads the more exact one.
    const QString whyEnded = policy.worth.WhyEnded();
    Refuse(!whyEnded.isEmpty(), whyEnded, "record");
    Refuse(policy.worth.IsOver(), "This Policy is Matured", "date");
    const plans::BenefitArgs& args = policy.worth.args;
    const QString planNo = policy.worth.plan->Row().PlanNo;
    const Results values = ValuesOf(policy);
    // The three checks go from the most exact message to the most general. A holder on record
    // without a birth date is named, a policy without a holder gets the plain request for a date,
    // and what is left is put down to missing rates.
    Refuse(!values.surrender && args.HolderInternalNo && !args.HolderBirthDate.isValid(),
           "Birth date of " + GetMemberName(args.HolderInternalNo) + " is not entered in Member record", "record");
    Refuse(values.surrender.needsAge, "Please enter the birth date", "BirthDate");
    // From here on `values.surrender` holds a value. The text below dereferences it without
    // another test, so this refusal has to stay ahead of it.
    Refuse(!values.surrender, MissingRates({planNo}), "record");

    // Former.RestAtOnce takes precedence over the stored mode: the letter then names the mode "P",
    // whatever `Mode` says. Figures pass through Shown, whereas the loan already taken is plain
    // Money and always has a value.
    Blocks body{Section("Policy Detail :", {{"Policy No :", policy.stored.Text("PolicyNo")},
                                            {"Comm. Date :", args.DOC},
                                            {"Plan/Term/Premium Paying Term :", policy.PlanText()},
                                            {"Mode :", GetModeName(args.Former.RestAtOnce ? "P" : args.Mode)},
                                            {"Sum Assured :", args.SumAssured},
                                            {"Premium :", policy.Premium()}}),
                Section("Surrender Value Detail :", {{"Calculation Date :", args.AsOnDate},
                                                     {"Special Surrender Value :", Shown(values.special)},
                                                     {"Guranteed Surrender Value :", Shown(values.guaranteed)},
                                                     {"Paidup Value :", Shown(values.paidUp)},
                                                     {"Vested Bonus :", Shown(values.vested)},
                                                     {"Surrender Value :", Shown(values.surrender)},
                                                     {"Total Loan Available :", Shown(values.totalLoan)},
                                                     {"Loan Already Taken :", values.loanTaken},
                                                     {"Loan Available :", Shown(values.LoanAvailable())}})};
    FigureNotes notes;
    // Only figures that the letter prints are noted. The interim bonus appears on the form but has
    // no line here, and the loan available is derived from the total loan, which is in the list.
    for (const Figure& shown : {values.special, values.guaranteed, values.paidUp, values.vested, values.surrender, values.totalLoan})
        notes.Add(planNo, shown);
    std::ranges::copy(NoteOf(notes), std::back_inserter(body));
    if (form.Has("remark"))
        body.insert(body.end(), {{.text = "Remarks :", .role = Role::Strong, .space = 4, .rule = true}, {.text = form.Text("remark")}});
    // Zero is a valid result and still gives a letter, with other words. Only a missing value was
    // refused above.
    const QString acquired = *values.surrender > 0 ? "has acquired a Surrender Value of  " + FormatAmount(paise, *values.surrender) + "/-"
                             : policy.worth.plan->traits.unitLinked ? "has no Surrender Value"    // Its fund may have come to an end.
                                                                    : "has not acquired a Surrender Value";
    return OneLetter(policy.LetterTo("Loan/ Surrender Value",
                                     "This is to bring to your kind notice that the Policy " + acquired + " as on " + FormatDate(args.AsOnDate) +
                                         ". The Surrender Value details and Loan Amount is as follows :",
                                     std::move(body)));
}

}

Entity SurrenderValueLetter()
{
    // The module is built in a lambda, so SurrenderValueLetter is called again only when the
    // module is asked for. Calling it directly while this entity is being built would recurse
    // without end. The result fields are read-only because Recalculate writes them.
    return {.name = "Surrender Value",
            .newRow = [](Row form) { form["date"] = Today(); },
            .rules = {ShowPickedPolicy(), {{"HolderInternalNo"}, DropRemarkOfAnother}, {policyInputs, Recalculate}},
            .pages = {{"Main",
                       {PolicyBox(),
                        {"Date :", "date", Start{QDate()}},
                        {"", ""},
                        {"Special S.V :", "special", ReadOnly},
                        {"Guranteed S.V :", "guaranteed", ReadOnly},
                        {"Paidup Value :", "paidUp", ReadOnly},
                        {"Vested Bonus :", "vested", ReadOnly},
                        {"Interim Bonus :", "interim", ReadOnly},
                        {"Surrender Value :", "surrender", ReadOnly, Link, Press{ShowWorking}},
                        {"Loan Available :", "loan", ReadOnly}}},
                      PolicyPage(),
                      {"Remark", {{"Remark :", "remark", Memo}, {"", "remarkFor", Hidden, noKey}}}},
            .report = Make,
            .module = [](Database& db) { return PolicyFormModule(db, SurrenderValueLetter()); }};
}

}
