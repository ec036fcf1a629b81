/*
 * Lets a calculation run on a policy that is stored or on one that is merely typed in, and gives
 * reports one view of both. On screen, picking a policy copies its values into the fields, and
 * saves elsewhere refresh them. For a report, FormPolicy takes the settings and builds a Worth,
 * from the stored row if `record` is set and from the typed fields otherwise. Callers need
 * RequireComplete before they rely on the figures, since a half-filled form can be constructed
 * too.
 */
#include "reports/policies/PolicyForm.h"
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "core/Modes.h"
#include "core/People.h"
#include "ledger/TermsHeld.h"
#include "plans/units/StoredFund.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Today.h"
#include "reports/common/Address.h"

using namespace entity;

namespace reports {
namespace {

// These fields bear the names of the columns that a picked policy fills them from.
const QStringList particulars{"HolderInternalNo",
                              "JointHolderInternalNo",
                              "BirthDate",
                              "JointBirthDate",
                              "DOC",
                              "PlanInternalNo",
                              "Term",
                              "PremiumPayiTerm",
                              "Mode",
                              "SumAssured",
                              "AccidentAmount",
                              "Premium",
                              "FUP"};

Row Stored(Query& query, int policy)
{
    // Without a key the row is empty and tests as false, which is how the rest tells a typed
    // policy from a stored one.
    if (!policy) return {};
    const auto found = query.Rows("select h.BirthDate, joint.BirthDate as JointBirthDate, c.IsServiceTaxApplicable, " + PolicyColumns() + ", " +
                                      Worth::Columns() + FromPolicy() + Worth::Joins() + "where p.PolicyPropInternalNo = :policy",
                                  {{"policy", policy}});
    Refuse(found.empty(), "This Policy does not exist any more", "record");
    return found[0];
}

// Where nobody names an unpaid premium, those that fell due by the day of the calculation are paid, and no later ones.
QDate FirstUnpaidOf(Row form)
{
    // A date that was given stands, and a single premium has no next one to reckon. Otherwise,
    // with yearly mode, DOC 1 April 2015 and a calculation on 10 June 2020, the next due date is 1
    // April 2021. If premiums are paid for 5 years, the end of paying on 1 April 2020 comes first
    // and is taken.
    if (form.Has("FUP") || form.Text("Mode") == "P") return form.Date("FUP");
    return std::min(GetNextDueDate(form.Text("Mode"), form.Date("DOC"), form.Date("date")), form.Date("DOC").addYears(form.Int("PremiumPayiTerm")));
}

// Of whom only the age is known has no birth date to show.
QDate Born(Row form, const char* birthDate, const char* member)
{
    return form.Has(birthDate) ? form.Date(birthDate) : GetBirthDateForAges(form.Int(member));
}

// The fund of a unit-linked policy is reckoned from its premiums. Of the options that some plans have, it has the usual one.
Worth Typed(Row form)
{
    // An unknown or unchosen plan leaves a null pointer here, so the option falls back to zero.
    const plans::TDMPlan* plan = plans::FindPlan(form.Int("PlanInternalNo"));
    const Money option = plan ? plan->traits.defaultOption : Money();
    plans::BenefitArgs args{{.PlanInternalNo = form.Int("PlanInternalNo"),
                             .HolderInternalNo = form.Int("HolderInternalNo"),
                             .JointHolderInternalNo = form.Int("JointHolderInternalNo"),
                             .HolderBirthDate = Born(form, "BirthDate", "HolderInternalNo"),
                             .JointHolderBirthDate = Born(form, "JointBirthDate", "JointHolderInternalNo"),
                             .HolderSex = form.Has("HolderInternalNo") ? GetMemberSex(form.Int("HolderInternalNo")) : "M",
                             .DOC = form.Date("DOC"),
                             .AsOnDate = form.Date("date"),
                             .FUP = FirstUnpaidOf(form),
                             .Term = form.Int("Term"),
                             .PremiumPayingTerm = form.Int("PremiumPayiTerm"),
                             .Mode = form.Text("Mode"),
                             .SumAssured = form.Amount("SumAssured"),
                             .AccidentAmount = form.Amount("AccidentAmount"),
                             .Premium = form.Amount("Premium"),
                             .CancerCoverOption = int(option.ToDouble()),
                             .SurvivalBenefitOption = option},
                            {}};
    // The constructor comes this way before completeness is checked, so the fund is worked out
    // only with a plan and a valid commencement; otherwise its notes stay empty.
    const plans::FundNotes fund = plan && args.DOC.isValid() ? plans::CompleteFund(*plan, args, {}) : plans::FundNotes();
    return Worth(args, fund);
}

// With no policy picked, the empty row clears the particulars. A policy whose row has no FUP gets
// the first unpaid due date looked up for it.
void ShowStored(Row form)
{
    Query query;
    const Row policy = Stored(query, form.Int("record"));
    for (const QString& name : particulars) form[name] = policy.Value(name);
    if (policy && !policy.Has("FUP")) form["FUP"] = GetFirstUnpaidDueDate(form.Int("record"));
}

void Show(Row form)
{
    // A newly picked policy brings its own birth dates, so this branch returns before the members
    // are looked at, even if filling the fields concerns them too. It also sets the day of
    // calculation back to today.
    if (form.Woke("record")) {
        ShowStored(form);
        form["date"] = Today();
        return;
    }
    if (form.Woke("HolderInternalNo")) form["BirthDate"] = GetMemberBirthDate(form.Int("HolderInternalNo"));
    if (form.Woke("JointHolderInternalNo")) form["JointBirthDate"] = GetMemberBirthDate(form.Int("JointHolderInternalNo"));
}

void Clear(Row form, Screens&)
{
    form["record"] = QVariant();
    for (const QString& name : particulars) form[name] = QVariant();
    // The date goes back to today instead of becoming empty, as it does when a policy is picked.
    form["date"] = Today();
}

// The address of any member, where a policy was typed in for him.
QStringList AddressOf(int member)
{
    // A member who is not found gives no address lines, and the letter goes without them.
    Query query;
    const auto found =
        query.Rows("select " + AddressColumns("Letter", "Letter") + " from Member as m" + JoinAddresses() + "where m.MemberInternalNo = :member",
                   {{"member", member}});
    return found.empty() ? QStringList() : AddressLines(found[0], "Letter");
}

}

const QStringList policyInputs = QStringList{"record", "date"} + particulars;

// `condition` is pasted into the SQL directly after `where`, so it has to be a complete expression
// over PolicyProposal and Member and cannot be empty. A caller without a restriction can pass `1 =
// 1`, as PolicyPage does for its people.
Field PolicyBox(const QString& condition)
{
    return {"Policy No :", "record", noKey,
            Pick{"Policy", "",
                 "select PolicyPropInternalNo, PolicyNo, Name from PolicyProposal join Member on MemberInternalNo = HolderInternalNo where " +
                     condition + " order by PolicyNo"}};
}

Page PolicyPage()
{
    // Holds while no policy is picked, so the particulars belong to the user just as long as no
    // stored policy supplies them.
    const If typed{[](Row form) { return !form.Has("record"); }};
    const Pick people{"Member", "", PeopleWho("1 = 1")};
    const Pick plans{"InsurancePlan", "", "select PlanInternalNo, PlanNo, PlanName from InsurancePlan order by OrderNo, PlanInternalNo"};
    const Codes modes{{"Yearly", "Y"}, {"Half Yearly", "H"}, {"Quarterly", "Q"}, {"Monthly", "M"}, {"SSS", "S"}, {"Mly (ECS)", "E"}, {"Single", "P"}};
    // Empty starting values that still carry their type, so that the fields take dates and money
    // instead of plain text.
    const Start date{QDate()}, amount{QVariant(QMetaType::fromType<Money>())};
    return {"Policy Detail",
            {{"Live Assured :", "HolderInternalNo", people, noKey, typed},
             {"Birth Date :", "BirthDate", date, typed},
             {"Joint Live :", "JointHolderInternalNo", people, noKey, typed},
             {"Birth Date :", "JointBirthDate", date, typed},
             {"Plan No :", "PlanInternalNo", plans, noKey, typed},
             {"Date Of Comm :", "DOC", date, typed},
             {"Term :", "Term", noKey, typed},
             {"PP Term :", "PremiumPayiTerm", noKey, typed},
             {"Mode :", "Mode", modes, typed},
             {"Sum Assured :", "SumAssured", amount, typed},
             {"Accident  Amt :", "AccidentAmount", amount, typed},
             {"Premium :", "Premium", amount, typed},
             {"F. U. P.", "FUP", date, typed},
             {"&Refresh", "", Link, Press{Clear}}}};    // Enter, which leads through the page, must not clear it.
}

// Show asks which of these three woke it; a further trigger would need a branch there.
Rule ShowPickedPolicy() { return {{"record", "HolderInternalNo", "JointHolderInternalNo"}, Show}; }

// Keeps an open form in step with the database. A save that touches the listed tables reloads a
// picked policy; for a typed one it renews the birth dates of the people named. `set` refers into
// the module, so the handler is registered under the module's own pointer.
std::unique_ptr<EntityModule> PolicyFormModule(Database& db, const Entity& form)
{
    auto module = std::make_unique<EntityModule>(db, form);
    db.OnSave(module.get(), [&db, &set = module->Set()](const Changes& changes) {
        const Row shown = set.Current();
        if (!shown || !changes.Touch("select * from Member, PolicyProposal, PremiumDue, Loan")) return;
        if (shown.Has("record")) {    // OK tells that it was deleted.
            // Counting first matters, since ShowStored refuses a policy that is gone, and that
            // would happen in the midst of somebody's save. The fields of a deleted policy
            // therefore stay as they are.
            if (db.Int("select count(*) from PolicyProposal where PolicyPropInternalNo = :record", {{"record", shown.Int("record")}}))
                set.Quietly([&] { ShowStored(shown); });
            return;
        }
        for (const auto& [person, born] : {std::pair("HolderInternalNo", "BirthDate"), {"JointHolderInternalNo", "JointBirthDate"}})
            if (shown.Has(person)) FillIn(shown, born, GetMemberBirthDate(shown.Int(person)));
        set.Quietly([] {});
    });
    return module;
}

// Members are initialised in the order of their declaration, so `query` and `stored` must be
// declared before `worth`, which uses the row. `hasTerm` remembers whether a term was given at
// all, because as an int an empty term and a typed 0 look alike.
FormPolicy::FormPolicy(Row settings)
    : hasTerm(settings.Has("record") || !settings.Value("Term").isNull()), stored(Stored(query, settings.Int("record"))),
      worth(stored ? Worth::Of(stored, settings.Date("date")) : Typed(settings))
{
}

bool FormPolicy::IsComplete() const
{
    const plans::BenefitArgs& policy = worth.args;
    return worth.plan && hasTerm && policy.DOC.isValid() && policy.AsOnDate.isValid() && !policy.Mode.isEmpty() && policy.PremiumPayingTerm > 0;
}

// The order of the checks decides the message. A stored policy without a known plan would fail
// IsComplete as well, and the user would be asked to enter what is already there. After the second
// check `worth.plan` is not null, which the third relies on; unit-linked plans may go without a
// sum assured.
void FormPolicy::RequireComplete() const
{
    Refuse(stored && !worth.plan, "The values of this plan can't be worked out", "record");
    Refuse(!IsComplete(), "Please select a policy, or enter its plan, date of commencement, terms and mode", "record");
    Refuse(!stored && worth.args.SumAssured <= 0 && !worth.plan->traits.unitLinked, "Sum Assured must have a value", "SumAssured");
}

QString FormPolicy::PlanText() const
{
    return QString("%1/%2/%3").arg(plans::PlanRow(worth.args.PlanInternalNo).PlanNo).arg(worth.args.Term).arg(worth.args.PremiumPayingTerm);
}

// A typed premium is taken as it is. For a stored policy whose FUP lies before the end of paying,
// the terms first go back to that day: with DOC 1 April 2010 and 15 years of paying, a FUP of 1
// April 2018 does so, one of 1 April 2025 does not.
Money FormPolicy::Premium() const
{
    if (!stored) return worth.args.Premium;
    const plans::BenefitArgs& args = worth.args;
    ledger::TermsHeld terms = ledger::ReadTerms(Db(), {args.StoredKey})[args.StoredKey];
    if (args.FUP < args.DOC.addYears(args.PremiumPayingTerm)) terms.GoBackTo(args.FUP);
    return terms.InForce(args.AsOnDate, stored.Text("PolicyStatus")).terms.PremiumOn(args.FUP);
}

// A loan runs until the next one, which includes it or is what a repayment has left of it.
Money FormPolicy::LoanTaken() const
{
    // From today on, the loan read with the policy holds. An earlier day is looked up on its own,
    // under the date of the day after.
    if (!stored || worth.args.AsOnDate >= Today()) return stored.Amount("LoanAmount");
    return GetLoanAmountOnDate(stored.Int("PolicyPropInternalNo"), worth.args.AsOnDate.addDays(1));
}

Letter FormPolicy::LetterTo(const QString& title, const QString& opening, Blocks body) const
{
    const int holder = worth.args.HolderInternalNo;
    // Checked before the letter is put together, for typed policies too, as the holder's key comes
    // from the arguments and not from the stored row.
    Refuse(KeysIn(Db(), peopleWhoDied).contains(holder), "The client has died", "record");
    return {.title = title, .to = GetMemberDisplayName(holder), .address = AddressOf(holder), .opening = opening, .body = std::move(body)};
}

Report OneLetter(const Letter& letter)
{
    Report report = LetterReport(letter.title, {Stationery().Write(letter)});
    report.scheme = print::Sized({Role::Note, Role::Data}, 9);
    return report;
}

}
