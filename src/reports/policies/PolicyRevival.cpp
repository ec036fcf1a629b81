/*
 * Shows on a form in which ways a lapsed policy can be revived, and prints a quotation for the
 * ways that are ticked. When an input changes, CompleteTyped fills in what it can for a typed
 * policy, and then Recalculate works out a Revival from the form's fields. Make works it out anew
 * for the letter. The table `schemes`, the objections in Revival and the sections of the letter
 * share one index, so their orders must agree.
 */
#include "core/Modes.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "reports/policies/Reports.h"
#include "reports/policies/Revival.h"

using namespace entity;

namespace reports {
namespace {

// The tick box of each scheme, in the order of Revival::Scheme. A hidden field with "Possible" after its name enables it.
const std::pair<QString, QString> schemes[] = {{"Ordinary Revival", "ordinary"},
                                               {"Special Revival", "special"},
                                               {"Loan Cum Revival ", "loan"},
                                               {"Survival Benefit Cum Revival ", "survival"},
                                               {"Revival By Instalment", "instalment"}};

QString MonthsText(int months) { return QString::number(months) + " Month(s)"; }

Codes Choices(const std::vector<int>& numbers)
{
    Codes choices;
    for (const int number : numbers) choices.push_back({QString::number(number), number});
    return choices;
}

// A policy is paid to its end where the plan allows that, else for the only time that the plan knows.
QVariant UsualPayingTerm(Row form, const std::vector<int>& terms)
{
    // With a term of 20, the choices 10, 15 and 20 give 20, the single choice 16 gives 16, and the
    // choices 10 and 15 give nothing, so that the user has to choose. Without a term the answer is
    // empty; without choices it is the term itself.
    const QVariant term = form.Value("Term");
    if (term.isNull() || terms.empty() || std::ranges::count(terms, term.toInt())) return term;
    return terms.size() == 1 ? terms[0] : QVariant();
}

// Helps to type in a policy: the plan's terms, the accident cover that is still allowed, and the premium where the tariff has one.
void CompleteTyped(Row form)
{
    const plans::TDMPlan* plan = plans::FindPlan(form.Int("PlanInternalNo"));
    if (form.Has("record") || !plan) return;
    // A premium that was typed from the receipt holds, but not for another plan, sum or life.
    if (form.Woke("PlanInternalNo") || form.Woke("SumAssured") || form.Woke("HolderInternalNo")) {
        form["Premium"] = QVariant();
        form.In().host->NoteTyped(form, "Premium", {});
    }
    const QDate born = FormPolicy(form).worth.args.HolderBirthDate;
    const int age = plan->GetAge(born, form.Date("DOC"));
    // Emptied before the paying terms are looked up, so that the old plan's term has no say in
    // them. UsualPayingTerm then finds no term and leaves the paying term empty too.
    if (form.Woke("PlanInternalNo")) form["Term"] = QVariant();
    const std::vector<int> paying = plan->GetPPTList(age, form.Int("Term"), form.Date("DOC"));
    if (form.Woke("PlanInternalNo") || form.Woke("Term")) form["PremiumPayiTerm"] = UsualPayingTerm(form, paying);
    form.Suggest("Term", Choices(plan->GetTermList(age, form.Date("DOC"))));
    form.Suggest("PremiumPayiTerm", Choices(paying));
    // The lower of the two holds: a sum of 500,000 with a limit of 300,000 gives 300,000. Other
    // changes leave the amount in the field as it is.
    if (form.Woke("SumAssured") || form.Woke("BirthDate") || form.Woke("HolderInternalNo"))
        form["AccidentAmount"] = std::min(form.Amount("SumAssured"), plan->GetMaxAccidentSA(FormPolicy(form).worth.args));
    // Made anew, because the terms and the accident amount may have changed since the FormPolicy
    // objects above were built.
    const FormPolicy policy(form);
    // A premium that has just been typed is not replaced by the tariff's. A premium of 0 from the
    // tariff leads to an empty value below, not to a 0.
    if (form.Woke("Premium") || !policy.IsComplete() || !born.isValid()) return;
    const Money premium = plan->CalcPremiumWithWorking(policy.worth.args);
    FillIn(form, "Premium", premium > 0 ? QVariant::fromValue(premium) : QVariant());
}

void Recalculate(Row form)
{
    FormPolicy policy(form);
    std::optional<Revival> revival;
    // With particulars or the first unpaid date lacking there is no Revival: the results below are
    // emptied, the schemes become impossible and no reasons are listed.
    if (policy.IsComplete() && form.Has("FUP")) revival.emplace(policy);
    form["unpaid"] = revival ? QString::number(revival->owed.Count) : QString();
    form["paid"] = revival ? revival->premiumsPaid.ToText() : QString();
    form["lapsed"] = revival ? Tr(MonthsText(revival->monthsLapsed)) : QString();
    form["valid"] = revival ? revival->validUpto : QDate();
    QStringList reasons;
    const bool isAnother = std::ranges::any_of(policyInputs, [&](const QString& input) { return form.Woke(input); });
    for (size_t i = 0; i < Revival::Schemes; ++i) {
        const auto& [caption, field] = schemes[i];
        const bool possible = revival && revival->objections[i].isEmpty();
        // Has to come before the next line, which overwrites the old state. If the user took the
        // tick off a possible scheme, a run that no input woke leaves it off as long as the scheme
        // stays possible. Once the possibility changes, the tick follows it.
        if (isAnother || possible != form.Bit(field + "Possible")) form[field] = possible;    // Else the user's choice among them holds.
        form[field + "Possible"] = possible;
        if (!revival || possible) continue;
        reasons << Tr(caption).trimmed();
        for (const QString& reason : revival->objections[i]) reasons << "   " + Tr(reason);
    }
    form["reasons"] = reasons.join('\n');
}

// The last line of a scheme that sets one amount against another.
std::pair<QString, Cell> Balance(Money excess) { return excess > 0 ? std::pair("Excess Amount :", excess) : std::pair("Amount To Pay :", -excess); }

Blocks SchemeSections(const Revival& r)
{
    // With 60,000 available and 10,000 taken, `loan` is 50,000. Against 42,000 to pay, Balance
    // shows an excess of 8,000; against 65,000 it shows 15,000 to pay. A difference of 150 over 12
    // premiums paid makes `madeUp` 1,800, to which the fee is added.
    const Money amount = r.owed.Total(), loan = r.totalLoan - r.previousLoan, madeUp = r.difference * r.premiumsPaid;
    return {
        Section("Ordinary Revival :",
                {{"No Of Pending Premium :", r.owed.Count},
                 {"Total Pending Premium :", r.owed.Premiums},
                 {"Interest Rate :", r.interestRate},
                 {"Interest Payable :", r.owed.LateFee},
                 {"G.S.T.", r.owed.ServiceTax},
                 {"G.S.T. (Interest Payable) :", r.owed.LateFeeServiceTax},
                 {"Total Amount For Revival:", amount}},
                2),
        Section("Special Revival :", {{"No Of Premium Paid :", r.premiumsPaid.ToText()},
                                      {"New Comm. Date :", r.newCommencement},
                                      {"New Age :", r.newAge},
                                      {"New Premium :", r.newPremium},
                                      {"New First Unpaid Premium :", r.newFup},
                                      {"Difference in Old and New Premium :", r.difference},
                                      {"Total Of Difference in Premium (No Of Premium Paid * Difference) :", madeUp},
                                      {"Endorsment Fee :", Money(Revival::endorsementFee)},
                                      {"Total Amount For Revival :", madeUp + Revival::endorsementFee}}),
        Section("Loan cum Revival :",
                {{"Total Loan Available :", r.totalLoan},
                 {"Loan Previousely Taken :", r.previousLoan},
                 {"Loan Available :", loan},
                 {"Revival Amount To Pay :", amount},
                 Balance(loan - amount)},
                2),
        Section("Survival Benefit cum Revival :",
                {{"Survival Benefit Available :", r.survivalBenefit}, {"Revival Amount To Pay :", amount}, Balance(r.survivalBenefit - amount)}, 2),
        Section("Revival By Instalment :", {{"Lumpsum Amount :", r.lumpSum}, {"Revival Amount To Pay :", amount}, Balance(amount - r.lumpSum)}, 2)};
}

Report Make(Row form)
{
    // The date is asked for first because FormPolicy works on it, and the particulars have to be
    // complete before maturity is judged. The first unpaid premium's date and amount are checked
    // before a Revival is made.
    Refuse(!form.Has("date"), "Enter the Revival Date", "date");
    FormPolicy policy(form);
    policy.RequireComplete();
    Refuse(policy.worth.HasMatured(), "This Policy is Matured", "date");
    Refuse(!form.Has("FUP"), "Please enter the date of the first unpaid premium", "FUP");
    Refuse(form.Amount("Premium") <= 0, "Please enter the premium", "Premium");
    const Revival revival(policy);
    // An objection to the ordinary revival stops the whole letter, even where another scheme is
    // ticked and possible. Only the first reason goes into the message.
    if (const QStringList& why = revival.objections[Revival::Ordinary]; !why.isEmpty()) Refuse(true, why[0], "date");
    const plans::BenefitArgs& args = policy.worth.args;
    Blocks body{Section("Policy Detail :",
                        {{"Policy No :", policy.stored.Text("PolicyNo")},
                         {"Mode :", GetModeName(args.Mode, policy.stored.Bit("ECS"))},
                         {"Comm. Date :", args.DOC},
                         {"Sum Assured :", args.SumAssured},
                         {"P/T/PPT :", policy.PlanText()},
                         {"Premium :", policy.Premium()},
                         {"First Unpaid Premium :", args.FUP},
                         {"Duration Of Laspsed :", MonthsText(revival.monthsLapsed)},
                         {"Revival Date :", args.AsOnDate},
                         {"Revival Valid Upto :", revival.validUpto},
                         {"Surrender Value :", Shown(revival.surrenderValue)}},
                        2)};
    const Blocks sections = SchemeSections(revival);
    // The tick alone does not decide: it rests on the form's last calculation, while these
    // objections come from the one just made. With nothing ticked, the letter has the policy's
    // particulars alone.
    for (size_t i = 0; i < Revival::Schemes; ++i)
        if (form.Bit(schemes[i].second) && revival.objections[i].isEmpty()) body.push_back(sections[i]);
    return OneLetter(policy.LetterTo("Policy Revival Quotation",
                                     "This is to bring to your kind notice that the below mentioned lapsed policy, can be revived according to any "
                                     "of the following revival scheme.",
                                     std::move(body)));
}

}

Entity PolicyRevival()
{
    Fields main{PolicyBox("PolicyStatus in ('L', 'R', 'E')"),
                {"Revival Dt :", "date", Start{QDate()}},
                {"", ""},
                {"Premium Unpaid :", "unpaid", ReadOnly},
                {"Premium Paid :", "paid", ReadOnly},
                {"Lapsed Duration :", "lapsed", ReadOnly},
                {"Revival Validity :", "valid", ReadOnly, Start{QDate()}},
                {"", ""}};
    // Each scheme gets two fields, such as `loan` and the hidden `loanPossible` that Recalculate
    // sets. The condition holds its own copy of the name, since the loop's variable is gone by the
    // time it is asked.
    for (const auto& [caption, field] : schemes) {
        const QString possible = field + "Possible";
        main.push_back({caption, field, Start{false}, If{[possible](Row form) { return form.Bit(possible); }}});
        main.push_back({"", possible, Hidden, Start{false}});
    }
    main.push_back({"Not possible because : ", "reasons", Memo, Wide, ReadOnly, If{[](Row form) { return form.Has("reasons"); }, true}});
    // The rules stand in the order in which they need each other: Recalculate reads the terms and
    // the premium that CompleteTyped may have put in. The module calls PolicyRevival() again, but
    // only when it is itself called, so this does not go round without end.
    return {.name = "Policy Revival",
            .newRow = [](Row form) { form["date"] = Today(); },
            .rules = {ShowPickedPolicy(), {policyInputs, CompleteTyped}, {policyInputs, Recalculate}},
            .pages = {{"Main", main}, PolicyPage()},
            .report = Make,
            .module = [](Database& db) { return PolicyFormModule(db, PolicyRevival()); }};
}

}
