/*
 * Supplies what the calculator's pages share: fields, rules, and the ways from a stored policy to
 * a page and from a page to a PlanLine. Pages differ in their columns, so many helpers first look
 * whether a column is there, and one rule can serve several pages. LineOf is the centre: the
 * offers of terms and the accident cover both work on a line that it builds afresh from the page's
 * present values. Missing inputs are handled in two ways: HasAll answers silently for figures that
 * follow each change, while Require stops with a message.
 */
#include "quotations/calculator/Inputs.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "lines/Checks.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "plans/MaturityAge.h"
#include "platform/data/Dates.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace calculator {
namespace {
// Bounds typed ages as well as terms: 120 passes, 121 is refused.
constexpr int oldest = 120;
constexpr const char* childAge = "HandicapChildAge";

// ValueOf and Put rest on this test. Reading a column that the page lacks gives null and writing
// one does nothing, so shared code may name columns that only some pages have.
bool HasColumn(Row page, Name column) { return page.In().ColumnIndex(column) >= 0; }
QVariant ValueOf(Row page, Name column) { return HasColumn(page, column) ? page.Value(column) : QVariant(); }
void Put(Row page, Name column, const QVariant& value)
{
    if (HasColumn(page, column)) page[column] = value;
}

// Of a client whose birth date isn't known, the page reckons with the assumed one, but shows his age alone.
QString AssumedColumn(const QString& birthDate) { return "Assumed" + birthDate; }

// A term of 0 is that of a whole-life plan or an immediate annuity, and so no gap.
bool IsMissing(Row page, const char* column)
{
    // An empty birth date counts as given when its assumed companion is filled. For a column
    // without such a companion ValueOf gives null, and the column's own value decides.
    return (page.Value(column).isNull() || page.Value(column) == QVariant(QString())) && ValueOf(page, AssumedColumn(column)).isNull();
}

// One test decides whether the age field is on, whether its absence holds back the terms, and
// whether a policy's nominee age is loaded.
bool NeedsChildAge(const plans::TDMPlan& plan) { return plan.traits.switches.FNeedsDependantAge; }
// Nobody has told the age of the child or dependant yet, by which the plan offers its terms and is priced.
bool LacksChildAge(Row page) { return HasColumn(page, childAge) && PlanHas(NeedsChildAge).holds(page) && IsMissing(page, childAge); }

// A single choice is taken. What was typed stays where the tariff can't tell what the plan allows.
void Offer(Row page, const char* column, const Codes& choices, bool anew, const QVariant& usual = {})
{
    // With `anew`, a value still on offer stays; another gives way to the usual one if that is
    // offered, else to nothing. A term of 20 is emptied when the new choices are 15 and 25 and no
    // usual one is given.
    if (anew && !lines::IsOffered(choices, page.Value(column))) page[column] = lines::IsOffered(choices, usual) ? usual : QVariant();
    // The whole of `anew || null` is the condition, since || binds tighter than ?:. Suggest is for
    // a value that may stay though it isn't among the choices.
    anew || page.Value(column).isNull() ? page.Offer(column, choices) : page.Suggest(column, choices);
}

// The family of the chosen policy, else the holder alone. Another sum than the policy's is the holder's.
std::vector<plans::THolderDetail> MembersOf(Row page, const lines::PlanLine& line)
{
    const std::vector<lines::PlanLine> stored = lines::policyLine.Load(ValueOf(page, "PolicyPropInternalNo").toInt());
    plans::THolderDetail holder{.Relationship = "P", .SumAssured = line.SumAssured};
    std::vector<plans::THolderDetail> members = stored.empty() ? std::vector<plans::THolderDetail>() : stored[0].Members;
    auto principal = std::ranges::find(members, holder.Relationship, &plans::THolderDetail::Relationship);
    // Only a stored policy can have supplied a principal, so stored[0] exists in the else branch.
    // If the policy stands at 500,000, its principal at 300,000 and the page at 600,000, the
    // principal gets the extra 100,000 and comes to 400,000.
    if (principal == members.end())
        principal = members.insert(members.begin(), holder);
    else
        principal->SumAssured += line.SumAssured - stored[0].SumAssured;
    // Birth date and sex come from the page in both cases, so that a change made there outweighs
    // the stored family.
    principal->BirthDate = line.HolderBirthDate;
    principal->Sex = line.HolderSex;
    return members;
}

// The steps build on each other: the plan's options, then terms, premium-paying terms and modes.
// Each offer reads the page again and so sees what the step before has settled.
void OfferTerms(Row page)
{
    // Whoever is entered counts as a man until the page is told otherwise. A policy tells its holder's sex.
    const bool isEmptied = HasColumn(page, "PolicyPropInternalNo") && page.Woke("PolicyPropInternalNo") && !page.Has("PolicyPropInternalNo");
    // An emptied policy resets even a sex that was typed; a new birth date doesn't.
    if (isEmptied || (page.Woke("BirthDate") && !IsTyped(page, "Sex"))) Put(page, "Sex", "M");
    const bool newPlan = page.Woke("PlanInternalNo");
    for (const char* years : {"Term", "PremiumPayiTerm"})
        if (const int typed = ValueOf(page, years).toInt(); page.Woke(years))
            Refuse(typed < 0 || typed > oldest, QString(years == QString("Term") ? "Term" : "PP Term") + " must be between 0 and 120 years", years);
    const plans::TDMPlan* plan = plans::FindPlan(page.Int("PlanInternalNo"));
    // Without this, the options chosen for the previous plan would stay behind in fields that may
    // be hidden.
    if (newPlan) {
        lines::PlanLine usual;
        lines::ChoosePlan(usual, page.Int("PlanInternalNo"));
        Put(page, "SurvivalBenefitOption", QVariant::fromValue(usual.SurvivalBenefitOption));
        Put(page, "CancerCoverOption", usual.CancerCoverOption);
    }
    if (HasColumn(page, "Term")) {
        // No plan, a child's age still to be told and a tariff that gives no answer all end as an
        // empty list.
        const auto numbers = [&](lines::Allowed (*allowed)(const lines::PlanLine&)) {
            return lines::Numbers(plan && !LacksChildAge(page) ? allowed(LineOf(page)).value_or(std::vector<int>()) : std::vector<int>());
        };
        const Codes terms = numbers(lines::AllowedTerms);
        // Another age may mean other terms. A policy on record keeps its own.
        const bool isLoaded = HasColumn(page, "PolicyPropInternalNo") && page.Woke("PolicyPropInternalNo");
        const bool newAge = !isLoaded && lines::WokeAny(page, {"BirthDate", "CommencementDate", childAge});
        // An empty list must not count as a new offer, or it would wipe out a typed term.
        Offer(page, "Term", terms, (newPlan || newAge) && !terms.empty());
        // A term of 0 isn't null, so whole-life plans get their premium-paying terms too.
        const Codes paying = page.Value("Term").isNull() ? Codes() : numbers(lines::AllowedPayingTerms);
        // The term itself is the usual choice. With a term of 20, a former PPT of 25 and 10, 15
        // and 20 on offer, the PPT becomes 20; were 20 not offered, it would be emptied.
        Offer(page, "PremiumPayiTerm", paying, (newPlan || newAge || page.Woke("Term")) && !paying.empty(), page.Value("Term"));
    }
    // Until the premium-paying term is known, all modes of the plan are offered.
    Codes modes = codes::longModes;
    // A mode goes if the tariff has no row of the plan for it. The next step replaces this rough
    // list once the premium-paying term is known.
    std::erase_if(modes,
                  [&](const auto& mode) { return plans::Rows<plans::tariff::Mode>(page.Int("PlanInternalNo"), mode.second.toString()).empty(); });
    if (plan && page.Has("PremiumPayiTerm")) modes = lines::AllowedModes(LineOf(page), codes::longModes);
    Offer(page, "Mode", modes, newPlan || page.Woke("PremiumPayiTerm"), "Y");
}
}

// A null that still has a type keeps "nothing entered" apart from 0, which IsMissing accepts as an
// answer.
Start NoNumber() { return {QVariant(QMetaType::fromType<int>())}; }
Start NoAmount() { return {QVariant(QMetaType::fromType<Money>())}; }
Start NoDate() { return {QVariant(QMetaType::fromType<QDate>())}; }

// Belongs first among the fields of a page's first tab: the Calculator looks only there for this
// column when it adds the rule that spreads a policy.
Field PolicyField()
{
    return {"Policy No :", "PolicyPropInternalNo", NoNumber(),
            Pick{"Policy", "",
                 "select p.PolicyPropInternalNo, p.PolicyNo, m.Name from PolicyProposal p "
                 "join Member m on m.MemberInternalNo = p.HolderInternalNo order by p.PolicyNo"}};
}

Field PlanField()
{
    return {"Plan No :", "PlanInternalNo", NoNumber(),
            Pick{"InsurancePlan", "", "select PlanInternalNo, PlanNo, PlanName from InsurancePlan where CompanyShortName = 'LIC' order by OrderNo"}};
}

Field ChildAgeField() { return {"Child Age :", childAge, NoNumber(), If{PlanHas(NeedsChildAge).holds, true}}; }

Field SexField()
{
    const auto hasRatesForWomen = [](const plans::TDMPlan& plan) { return plan.traits.switches.FMultiMember || lines::IsCancerCover(plan); };
    return {"Sex :", "Sex", codes::sexes, If{PlanHas(hasRatesForWomen).holds, true}};
}

// Tries a line that has nothing but the plan and a cover of 1, and sees whether that cover is
// unknown to the plan.
bool MayCoverAccidents(Row page) { return !lines::HasUnknownAccidentCover({.PlanInternalNo = page.Int("PlanInternalNo"), .AccidentAmount = 1}); }

Field Choice(const QString& caption, const QString& column, const Start& start)
{
    return {caption, column, start, If{[column](Row page) { return !page.IsSettled(column); }}};
}

Field Result(const QString& caption, const QString& column) { return {caption, column, ReadOnly, NoAmount()}; }

Fields UnseenFields()
{
    // OfferTerms writes the two options through Put, which would drop them on a page without these
    // fields.
    return {{"", "Sex", Hidden, Start{"M"}},
            {"", "SurvivalBenefitOption", Hidden, NoAmount()},
            {"", "CancerCoverOption", Hidden, NoNumber()},
            AssumedBirthDate("BirthDate"),
            AssumedBirthDate("ProposerBirthDate"),
            AssumedBirthDate("JointBirthDate")};
}

Field AssumedBirthDate(const QString& birthDate) { return {"", AssumedColumn(birthDate), Hidden, NoDate()}; }

QDate BirthDateIn(Row page, const QString& birthDate)
{
    const QDate known = ValueOf(page, birthDate).toDate();
    return known.isValid() ? known : ValueOf(page, AssumedColumn(birthDate)).toDate();
}

// Both columns are written each time, so nothing of the previous client stays behind, and a known
// date empties the assumed one.
void ShowBirthDate(Row page, const QString& birthDate, int member)
{
    const QDate known = GetMemberBirthDate(member);
    Put(page, birthDate, known);
    Put(page, AssumedColumn(birthDate), known.isValid() ? QDate() : GetBirthDateForAges(member));
}

If PlanHas(bool (*holds)(const plans::TDMPlan&))
{
    // Without a plan the condition is false. The function pointer is copied, as the condition
    // outlives this call.
    return {[holds](Row page) {
        const plans::TDMPlan* plan = plans::FindPlan(page.Int("PlanInternalNo"));
        return plan && holds(*plan);
    }};
}

// The birth date leads. A typed age only replaces a date that doesn't give this age, and the age
// is then worked out again from the date, so that the two agree also after a change of plan or of
// the date in `on`.
Rule AgeRule(const QString& birthDate, const QString& age, const QString& on, bool byPlan)
{
    return {{""}, [=](Row page) {
                const QDate date = page.Date(on);
                const plans::TDMPlan* plan = byPlan ? plans::FindPlan(page.Int("PlanInternalNo")) : nullptr;
                const auto told = [&] {
                    const QDate born = BirthDateIn(page, birthDate);
                    // A birth after the date, or an invalid date, gives no age instead of a
                    // negative one.
                    return born.isValid() && born <= date ? QVariant(GetAgeOnDate(plan && plan->Row().NearBirthday, born, date)) : QVariant();
                };
                // When both have changed, as on loading a policy, the birth date wins.
                if (page.Woke(age) && !page.Woke(birthDate)) {
                    Refuse(page.Int(age) < 0 || page.Int(age) > oldest, "Invalid Age", age);
                    Refuse(page.Has(age) && !date.isValid(), Tr("Please enter %1").arg(Tr("Date of Commencement ")), on);
                    // A typed 30 sets the birth date 30 years before `date`. If the present birth
                    // date already gives 30, it stays, and the exact day isn't lost.
                    if (told() != QVariant(page.Int(age))) page[birthDate] = date.addYears(-page.Int(age));
                }
                // Once a date is shown, the assumed one must not come back when that is emptied.
                if (page.Has(birthDate)) Put(page, AssumedColumn(birthDate), QDate());
                page[age] = told();
            }};
}

Rule TermsRule() { return AnyChange(OfferTerms); }

Rule AnyChange(void (*then)(Row)) { return {{""}, then}; }    // The empty name stands for the page's own row.

lines::PlanLine LineOf(Row page)
{
    static const lines::LineTable unstored{};
    lines::PlanLine line = unstored.Read(page);
    line.HolderBirthDate = BirthDateIn(page, "BirthDate");
    line.ProposerBirthDate = BirthDateIn(page, "ProposerBirthDate");
    // Without a calculation date of its own, a page reckons as on the commencement.
    line.AsOnDate = HasColumn(page, "CalculationDate") ? page.Date("CalculationDate") : line.DOC;
    line.FUP = ValueOf(page, "FUP").toDate();
    if (HasColumn(page, "Sex")) line.HolderSex = page.Text("Sex");
    const plans::TDMPlan* plan = line.Plan();
    // Callers have to reckon with a line without a plan. What follows depends on the plan's
    // traits.
    if (!plan) return line;
    // A joint birth date left on the page from another plan is ignored unless this one is for
    // joint lives.
    if (plan->Row().JointLife) line.JointHolderBirthDate = BirthDateIn(page, "JointBirthDate");
    if (plan->traits.switches.FMultiMember) line.Members = MembersOf(page, line);
    plans::FindMaturityAge(line);
    return line;
}

void FollowAccidentCover(Row page, const std::vector<plans::TRider>& riders)
{
    lines::PlanLine line = LineOf(page);
    line.Riders = riders;
    // Without a plan or a birth date the cover on the page stays as it is.
    if (!line.Plan() || !line.HolderBirthDate.isValid()) return;
    // The sum of a pension that was found for its premium or annuity brings no cover by itself.
    const bool isFound =
        lines::IsPension(*line.Plan()) && !line.Plan()->traits.unitLinked && ValueOf(page, "Given").toInt() != int(lines::Given::Sum);
    if (isFound) page["AccidentAmount"] = Money();
    // Other changes, such as that of the term, leave the cover alone.
    if (isFound || !lines::WokeAny(page, {"SumAssured", "PlanInternalNo", "BirthDate", "Mode"})) return;
    // In another mode, the cover of a policy on record stays, and so does what was typed.
    const bool isOpen = !IsTyped(page, "AccidentAmount") && !ValueOf(page, "PolicyPropInternalNo").toInt();
    // SetSum works the cover out anew from the sum. When only the mode has changed, a typed or
    // stored cover skips this and goes on as the page holds it.
    if (isOpen || lines::WokeAny(page, {"SumAssured", "PlanInternalNo", "BirthDate"})) lines::SetSum(line, line.SumAssured);
    // The plan's modes are bits: a mode whose bit isn't set brings the cover down to 0, a typed
    // one too.
    const bool isCovered = line.Plan()->traits.accident.modes & plans::ModeOf(line.Mode);
    page["AccidentAmount"] = isCovered ? line.AccidentAmount : Money();
}

void LoadPolicy(Row page, const TdmPolicy& policy)
{
    const auto amount = [](Money value) { return QVariant::fromValue(value); };
    const bool isForChild = policy.plan && NeedsChildAge(*policy.plan);    // Who is then the nominee.
    // One list serves every page, since Put passes over the columns that a page lacks. The child's
    // age and the annuity option become null instead of 0 where they don't apply, so that they
    // count as not given.
    const Values values{{"PolicyPropInternalNo", policy.PolicyPropInternalNo},
                        {"CommencementDate", policy.DOC},
                        {"Sex", policy.HolderSex},
                        {"PlanInternalNo", policy.PlanInternalNo},
                        {"Term", policy.Term},
                        {"PremiumPayiTerm", policy.PremiumPayingTerm},
                        {"Mode", policy.Mode},
                        {"SumAssured", amount(policy.SumAssured)},
                        {"AccidentAmount", amount(policy.AccidentAmount)},
                        {"Premium", amount(policy.Premium)},
                        {"SurvivalBenefitOption", amount(policy.SurvivalBenefitOption)},
                        {"CancerCoverOption", policy.CancerCoverOption},
                        {childAge, isForChild ? policy.NomineeAge : QVariant()},
                        {"AnnuityOptionInternalNo", policy.AnnuityOptionInternalNo ? policy.AnnuityOptionInternalNo : QVariant()},
                        {"AnnuityMode", policy.AnnuityMode},
                        {"FUP", policy.FUP}};
    for (const auto& [column, value] : values) Put(page, column, value);
    // Birth dates go by way of the member, because ShowBirthDate has to tell a known one from an
    // assumed one.
    for (const auto& [column, member] : {std::pair("BirthDate", policy.HolderInternalNo),
                                         {"ProposerBirthDate", policy.ProposerInternalNo},
                                         {"JointBirthDate", policy.JointHolderInternalNo}})
        if (HasColumn(page, column)) ShowBirthDate(page, column, member);
}

bool HasAll(Row page, const Needs& needs)
{
    // The plan is tested first: without one the answer is no, whatever else is filled in.
    return plans::FindPlan(page.Int("PlanInternalNo")) && !LacksChildAge(page) &&
           std::ranges::none_of(needs, [&](const auto& need) { return IsMissing(page, need.first); });
}

// Gathers the missing names into one message and points to the first column concerned. Without a
// term and a mode, the user is asked for both and led to the term. The names in `more` have no
// column and so can't be pointed to.
void Require(Row page, const Needs& needs, const QStringList& more)
{
    QStringList names;
    QString first;
    for (const auto& [column, name] : needs) {
        if (!IsMissing(page, column)) continue;
        if (first.isEmpty()) first = column;
        names << Tr(name);
    }
    if (LacksChildAge(page)) {
        if (first.isEmpty()) first = childAge;
        names << Tr("Child Age");
    }
    for (const QString& name : more) names << Tr(name);
    Refuse(!names.isEmpty(), Tr("Please enter %1").arg(names.join(", ")), first);
    // Catches a plan key that is filled in but unknown, which the check for empty inputs lets
    // through.
    Refuse(HasColumn(page, "PlanInternalNo") && !plans::FindPlan(page.Int("PlanInternalNo")), "Please select plan no", "PlanInternalNo");
}

void RefuseNegative(Row page, std::initializer_list<const char*> amounts)
{
    // An amount of 0 passes.
    for (const char* amount : amounts) Refuse(page.Amount(amount) < 0, "An amount can't be less than 0", amount);
}

// Needs a line with a plan, so Require should have run before. Remarks on the plan and on the
// riders are shown together.
void ValidateWithPlan(const lines::PlanLine& line, const plans::Messages& toRiders)
{
    QStringList remarks;
    for (const plans::Messages& messages : {line.Plan()->ValidatePolicy(line), toRiders})
        for (const int message : messages) remarks << Tr(GetUnderwritingRemark(message));
    // Policy and riders may raise the same remark, which is then shown once.
    remarks.removeDuplicates();
    if (remarks.isEmpty()) return;
    ask->Show("Underwriting Warning", remarks);
    // Ends the caller's work too, so nothing after this call runs on a line that the plan objects
    // to.
    throw Abort{};
}

}
