#include "transactions/claims/ConversionRules.h"
#include "clients/people/Lives.h"
#include "clients/policies/PolicyParties.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "ledger/Deletes.h"
#include "ledger/TermsHeld.h"
#include "lines/Checks.h"
#include "lines/LineTable.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "plans/RiderTerms.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/data/SqlFunctions.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "transactions/PolicyDocument.h"

using namespace entity;
using namespace document;
using lines::Numbers;

namespace conversion {
namespace {
const std::vector<const char*> terms{"PlanInternalNo", "Term", "PremiumPayingTerm", "Mode", "SumAssured", "AccidentAmount", "Premium"};
const std::vector<const char*> nominee{"Nominee", "AgeOfNominee", "RelationWithNominee", "Appointee"};
const QString later = "conversion has been entered for the policy  after this conversion. Only the latest conversion can be ";

// An amount of 0 counts, too: the accident cover ends.
bool AsksFor(Row c, const std::vector<const char*>& columns)
{
    return std::ranges::any_of(columns, [&](const char* column) { return c.Has(column) || c.Value(column) == QVariant::fromValue(Money()); });
}

// The policy shows the terms that a stored conversion has brought. What that changes are those before it.
void TakeTermsBefore(Row c, plans::TPolicyDetail& policy)
{
    if (c.IsNew()) return;
    RecordSet history(Db(), "select * from ConversionHistory where ConversionInternalNo = :key and PolicyPropInternalNo = :policy");
    history.Open({{"key", c.Value("ConversionInternalNo")}, {"policy", c.Value(policyKey)}});
    const Row before = history.Current();
    if (!before) return;
    policy.PlanInternalNo = before.Int("PlanInternalNo");
    policy.Term = before.Int("Term");
    policy.PremiumPayingTerm = before.Int("PremiumPayingTerm");
    policy.Mode = before.Text("Mode");
    policy.SumAssured = before.Amount("SumAssured");
    policy.AccidentAmount = before.Amount("AccidentAmount");
}

// As the policy stood before the conversion, which may have ended premiums that were unpaid then. Those that were paid since count.
TdmPolicy PolicyBefore(Row c)
{
    TdmPolicy policy(c.Int(policyKey));
    TakeTermsBefore(c, policy);
    policy.plan = plans::FindPlan(policy.PlanInternalNo);
    if (c.IsNew()) return policy;
    policy.Dues = ledger::UnpaidBefore(Db(), policy.PolicyPropInternalNo, c.Int("ConversionInternalNo"));
    policy.FUP = std::max(policy.FUP, policy.Dues.empty() ? policy.DOC.addYears(policy.PremiumPayingTerm) : policy.Dues[0].Date);
    return policy;
}

bool IsPaidAtOnce(const TdmPolicy& policy) { return policy.Mode == "P" && policy.Dues.empty(); }

// The first unpaid premium or, where the new mode is a longer one, the next on which a premium of that falls due.
QDate NextPremiumInMode(const QString& mode, const TdmPolicy& policy)
{
    const int months = GetModeMonths(mode);
    const bool isDue = months <= GetModeMonths(policy.Mode) || policy.Dues.empty() || MonthsBetween(policy.DOC, policy.FUP) % months == 0;
    if (isDue) return policy.FUP;
    // Where premiums fall due between the days that the commencement gives, that may be too late, and the one before it is right.
    const QDate next = GetNextDueDate(mode, policy.DOC, policy.FUP);
    return MonthsBetween(SubtractOneInstalment(policy.Mode, policy.FUP), next) > months ? next.addMonths(-months) : next;
}

// Terms change with a premium. A new nominee alone counts from today on, and so does everything on a single premium that is paid.
QDate ProposedDate(Row c, const TdmPolicy& policy)
{
    if ((AsksFor(c, terms) || !c.Has("Nominee")) && !IsPaidAtOnce(policy)) return NextPremiumInMode(c.Text("Mode"), policy);
    const QDate latest = Db().Date("select max(ApplicableFrom) from Conversion where PolicyPropInternalNo = :policy and ConversionInternalNo <> :key",
                                   {{"policy", policy.PolicyPropInternalNo}, {"key", c.Value("ConversionInternalNo")}});
    return latest.isValid() ? std::max(Today(), latest.addDays(1)) : Today();
}

void ProposeDate(Row c, const TdmPolicy& policy)
{
    const QDate day = ProposedDate(c, policy);
    c["ProposedDate"] = day;
    c.In("InsuranceTransaction")["Date"] = day;
}

// Until another date is entered, the proposed one follows what changes.
void FollowChange(Row c)
{
    if (c.IsNew() && c.Has(policyKey) && !c.Woke(policyKey) && DateOf(c) == c.Date("ProposedDate")) ProposeDate(c, TdmPolicy(c.Int(policyKey)));
}

QString LivesIn(const TdmPolicy& policy)
{
    QString lives = LifeOf(policy.HolderInternalNo) + LifeOf(policy.JointHolderInternalNo);
    for (const plans::THolderDetail& member : policy.Members) lives += LifeOf(member.HolderInternalNo);    // of a family's health policy
    return lives;
}

void FollowPolicy(Row c)
{
    const TdmPolicy policy(c.Int(policyKey));
    c["Lives"] = LivesIn(policy);
    RecordSet stored(Db(), "select Nominee, AgeOfNominee, Appointee, RelationWithNominee from PolicyProposal where PolicyPropInternalNo = :policy");
    stored.Open({{"policy", policy.PolicyPropInternalNo}});
    ShowPolicy(c, policy);
    for (const QString column : nominee) c["Policy" + column] = stored.Current().Value(column);
    c["JointHolderInternalNo"] = policy.JointHolderInternalNo ? QVariant(policy.JointHolderInternalNo) : QVariant();
    c["MayChangePlan"] = policy.plan && policy.plan->traits.variant;
    if (!c.Woke(policyKey) || !policy.PolicyPropInternalNo) return;
    c["CashOption"] = policy.CashOption;
    if (!c.Bit("MayChangePlan")) c["PlanInternalNo"] = QVariant();
    if (!c.Has("ApplicableFrom") || c.Value("ApplicableFrom") == c.Value("ProposedDate")) ProposeDate(c, policy);
}

void FollowDate(Row c)
{
    if (c.Woke(date)) c["ApplicableFrom"] = DateOf(c);
}

void ShowAges(Row c)
{
    const TdmPolicy policy(c.Int(policyKey));
    const QDate day = DateOf(c).isValid() ? DateOf(c) : Today();
    const auto age = [&](int member) {
        return member ? QVariant(GetMemberAge(policy.plan && policy.plan->Row().NearBirthday, member, day)) : QVariant();
    };
    c["HolderAge"] = age(policy.HolderInternalNo);
    c["JointHolderAge"] = age(policy.JointHolderInternalNo);
}

// Terms and modes are those of the new plan, else of the policy's. A single choice is taken only where the user has changed what it follows from.
void OfferTerms(Row c)
{
    const TdmPolicy policy = PolicyBefore(c);
    const plans::TDMPlan* plan = c.Has("PlanInternalNo") ? plans::FindPlan(c.Int("PlanInternalNo")) : policy.plan;
    Refuse(c.Woke("PlanInternalNo") && c.Has("PlanInternalNo") && !plan, "Please select plan no", "PlanInternalNo");
    const bool isForOthers = c.Woke(policyKey) || c.Woke("Lives");
    // What was the only choice for the policy, plan or term before may be none for this one.
    for (const auto& [field, after] : {std::pair("Term", "PlanInternalNo"), {"PremiumPayingTerm", "Term"}})
        if ((isForOthers || c.Woke(after)) && c.IsSettled(field)) c[field] = QVariant();
    const auto offer = [&](const char* field, const Codes& choices, const char* after) {
        (isForOthers || c.Woke(after)) && c.Has(after) ? c.Offer(field, choices) : c.Suggest(field, choices);
    };
    const int age = plan ? plan->GetAge(policy.HolderBirthDate, policy.DOC) : 0;
    offer("Term", plan ? Numbers(plan->GetTermList(age, policy.DOC)) : Codes(), "PlanInternalNo");
    offer("PremiumPayingTerm", plan ? Numbers(plan->GetPPTList(age, c.Has("Term") ? c.Int("Term") : policy.Term, policy.DOC)) : Codes(), "Term");
    Codes modes;
    for (const auto& mode : codes::longModes)
        if (!plan || mode.second == c.Before("Mode") || !plans::Rows<plans::tariff::Mode>(plan->traits.planNo, mode.second.toString()).empty())
            modes.push_back(mode);
    c.Suggest("Mode", modes);
}

// The policy as the conversion would have it, with as much of its accident cover and riders as the new terms allow. None: it has no plan.
std::optional<lines::PlanLine> Converted(Row c)
{
    const std::vector<lines::PlanLine> stored = lines::policyLine.Load(c.Int(policyKey));
    if (stored.empty() || !stored[0].Plan()) return {};
    lines::PlanLine line = stored[0];
    TakeTermsBefore(c, line);
    if (c.Has("PlanInternalNo")) line.PlanInternalNo = c.Int("PlanInternalNo");
    if (c.Has("Term")) line.Term = c.Int("Term");
    if (c.Has("PremiumPayingTerm")) line.PremiumPayingTerm = c.Int("PremiumPayingTerm");
    if (c.Has("Mode")) line.Mode = c.Text("Mode");
    if (c.Has("SumAssured")) line.SumAssured = c.Amount("SumAssured");
    if (!line.Plan()) return {};
    for (plans::THolderDetail& member : line.Members)    // of a family's health policy
        if (member.Relationship == "P") member.SumAssured += line.SumAssured - stored[0].SumAssured;
    std::erase_if(line.Riders, [&](const plans::TRider& rider) { return ledger::IsPaidUp(rider, line.DOC, DateOf(c)); });
    const bool changesCover = AsksFor(c, {"PlanInternalNo", "SumAssured"});
    if (changesCover) line.AccidentAmount = std::min(line.AccidentAmount, lines::AccidentLimit(line));
    // Riders are stored as they were sold, also where an earlier conversion has left less of the policy.
    if (changesCover || line.SumAssured < ledger::ReadTerms(Db(), {line.StoredKey}).value(line.StoredKey).First().sumAssured)
        for (plans::TRider& rider : line.Riders) rider.RiderSumAssured = std::min(rider.RiderSumAssured, plans::MostOf(rider, line));
    // They run as long as they were sold, but none for longer than the policy itself. That may have no end.
    for (plans::TRider& rider : line.Riders) {
        if (line.Term > 0) rider.RiderTerm = std::min(rider.RiderTerm, line.Term);
        rider.RiderPremiumPayingTerm = std::min(rider.RiderPremiumPayingTerm, line.PremiumPayingTerm);
    }
    return line;
}

// What the tariff asks for the new terms. It can't tell what a single premium for the rest would be, nor what a client chooses to pay into a fund.
Money PriceOf(lines::PlanLine line, Row c)
{
    const plans::PlanTraits& traits = line.Plan()->traits;
    const bool changesLater = traits.switches.FUsesRatePeriods && !traits.switches.FMemberDailyBenefit;    // Health plans cost the same each year.
    if (line.Mode == "P" || traits.unitLinked || changesLater || lines::IsPension(*line.Plan())) return {};
    if (!c.Value("AccidentAmount").isNull()) line.AccidentAmount = c.Amount("AccidentAmount");
    const auto priced = lines::Price(line);
    return priced ? priced->Premium : Money();
}

bool ChangesPrice(Row c) { return AsksFor(c, {"PlanInternalNo", "Term", "PremiumPayingTerm", "Mode", "SumAssured", "AccidentAmount"}); }

// A stored premium was agreed for instalments of the former mode.
bool IsOfFormerMode(Row c, const TdmPolicy& policy)
{
    const QString before = c.Before("Mode").toString();
    return !c.IsNew() && c.Woke("Mode") && !c.Changed("Premium") &&
           GetModeMonths(c.Has("Mode") ? c.Text("Mode") : policy.Mode) != GetModeMonths(before.isEmpty() ? policy.Mode : before);
}

// The insurer's paper names the new premium and cover. What the agent types from it stays.
void FollowTerms(Row c)
{
    const auto line = ChangesPrice(c) ? Converted(c) : std::nullopt;
    const TdmPolicy policy = PolicyBefore(c);
    const Money before = policy.AccidentAmount;
    FillIn(c, "AccidentAmount", line && line->AccidentAmount < before ? QVariant::fromValue(line->AccidentAmount) : QVariant());
    if (IsOfFormerMode(c, policy)) c["Premium"] = QVariant();
    const Money price = line ? PriceOf(*line, c) : Money();    // It goes by the accident cover above.
    FillIn(c, "Premium", price > 0 ? QVariant::fromValue(price) : QVariant());
}

void CheckAccident(Row c, const TdmPolicy& policy)
{
    if (!AsksFor(c, {"PlanInternalNo", "SumAssured", "AccidentAmount"})) return;
    plans::TPolicyDetail then = policy;
    if (c.Has("PlanInternalNo")) then.PlanInternalNo = c.Int("PlanInternalNo");
    if (c.Has("SumAssured")) then.SumAssured = c.Amount("SumAssured");
    if (!c.Value("AccidentAmount").isNull()) then.AccidentAmount = c.Amount("AccidentAmount");
    lines::CheckAccidentForSum(then);
    const bool bringsCover = c.Changed("AccidentAmount") && then.AccidentAmount > policy.AccidentAmount;
    if (bringsCover && lines::HasUnknownAccidentCover(then)) lines::WarnOfUnderwriting({}, {lines::unknownAccidentCover});
}

// A slip in them is asked about as in the policy itself.
void AskOfTerms(Row c, const TdmPolicy& policy)
{
    auto line = c.Changed("PlanInternalNo") || c.Changed("Term") || c.Changed("PremiumPayingTerm") ? Converted(c) : std::nullopt;
    if (!line) return;
    // A single premium for the rest may name the paying term of 1 that such premiums have. The one that was sold goes on.
    if (line->Mode == "P" && line->PremiumPayingTerm == 1) line->PremiumPayingTerm = policy.PremiumPayingTerm;
    line->FUP = line->Mode == "P" ? QDate() : policy.FUP;
    const auto termsOf = [](const plans::TPolicyDetail& p) { return std::tuple(p.PlanInternalNo, p.Term, p.PremiumPayingTerm); };
    lines::WarnOfUnderwriting({}, lines::ObjectionsToTerms(*line, termsOf(*line) != termsOf(policy), false));
}

// The month of the date counts as reached on its last day and on a due of the policy, whose day a short month may have cut. Premiums that go on as
// often as before, or more often, may do so from any due: those of some policies fall between the days that the commencement gives.
bool IsConversionAnniversary(Row c, const TdmPolicy& policy)
{
    const QDate day = DateOf(c);
    const bool isDue = Db().Int("select count(*) from PremiumDue where PolicyPropInternalNo = :policy and DueDate = :day",
                                {{"policy", policy.PolicyPropInternalNo}, {"day", day}}) ||
                       std::ranges::count(policy.Dues, day, &plans::Flow::Date);
    const bool reached = day.day() >= policy.DOC.day() || day.day() == day.daysInMonth() || isDue;
    const int months = MonthsBetween(policy.DOC, day) - !reached;
    const int step = GetModeMonths(c.Has("Mode") ? c.Text("Mode") : policy.Mode);
    return step && months >= 0 && (months % step == 0 || (isDue && step <= GetModeMonths(policy.Mode)));
}

// New terms begin between the last premium paid and the first unpaid one. A longer mode may begin later, up to its own next due.
void CheckDate(Row c)
{
    const TdmPolicy policy = PolicyBefore(c);
    if (IsPaidAtOnce(policy) && !c.Has("Mode")) return;
    const QString notAnniversary = "Conversion date must be policy anniversary date";
    const bool isAnniversary = IsConversionAnniversary(c, policy);
    Refuse(c.Has("Premium") && IsTyped(c, "Premium") && !isAnniversary, notAnniversary, date);
    const QDate from = SubtractOneInstalment(policy.Mode, policy.FUP), day = DateOf(c);
    QDate to = std::max(AddOneInstalment(c.Text("Mode"), from), policy.FUP);
    if (to.day() < policy.DOC.day()) to.setDate(to.year(), to.month(), std::min(policy.DOC.day(), to.daysInMonth()));
    Refuse(day < from || day > to, "Covnersion date must be between " + FormatDate(from) + " and " + FormatDate(to), date);
    Refuse(!isAnniversary, notAnniversary, date);
}

// The instalment that the conversion leaves as it is where it names none.
QString PremiumBefore(Row c)
{
    const QVariant kept =
        Db().Value("select Premium from ConversionHistory where ConversionInternalNo = :key", {{"key", c.Value("ConversionInternalNo")}});
    return kept.isNull() ? c.Text("PolicyPremium") : FormatAmount({}, Normal(Type::Money, kept).value<Money>());
}

// What a new sum adds to a family's policy or takes from it goes to its principal life, so the other members' sums are the least.
void CheckPrincipal(Row c)
{
    if (!c.Changed("SumAssured") || !c.Has("SumAssured")) return;
    const Money others = Db().Amount(
        "select p.SumAssured - principal.SumAssured from PolicyProposal as p join PolicyProposalHolder as principal "
        "on principal.PolicyPropInternalNo = p.PolicyPropInternalNo and principal.Relationship = 'P' where p.PolicyPropInternalNo = :policy",
        {{"policy", c.Value(policyKey)}});
    Refuse(others > 0 && c.Amount("SumAssured") <= others,
           "The other members are insured for " + FormatAmount("#,0", others) + ". Please enter a larger sum assured", "SumAssured");
}

bool IsLatestConversion(const QVariant& key, const QVariant& policy, QDate day, const QString& among = "1 = 1")
{
    return !Db().Int(
        "select count(*) from Conversion where PolicyPropInternalNo = :policy and ConversionInternalNo <> :key and ApplicableFrom > :day and " +
            among,
        {{"policy", policy}, {"key", key}, {"day", day}});
}
}

std::vector<Rule> Rules()
{
    return {{{policyKey}, FollowPolicy},
            {{"Nominee", "PlanInternalNo", "Term", "PremiumPayingTerm", "Mode", "SumAssured", "AccidentAmount", "Premium"}, FollowChange},
            {{"ApplicableFrom", date}, FollowDate},
            {{policyKey, "Lives", date}, ShowAges},
            {{policyKey, "Lives", "PlanInternalNo", "Term"}, OfferTerms},
            {{policyKey, "Lives", date, "PlanInternalNo", "Term", "PremiumPayingTerm", "Mode", "SumAssured", "AccidentAmount"}, FollowTerms},
            {{"Nominee", "AgeOfNominee"}, FollowNominee}};
}

// The birth date by which the new terms are priced is put right.
void FollowPeople(Row c, const SavedPeople&)
{
    if (c.IsNew()) c["Lives"] = LivesIn(TdmPolicy(c.Int(policyKey)));
}

void Check(Row c)
{
    RequirePolicyAndDate(c);
    RefuseBeforePolicy(c);
    RefuseNegative(c, {"Term", "PremiumPayingTerm", "SumAssured", "AccidentAmount", "Premium", "AgeOfNominee"});
    const TdmPolicy policy = PolicyBefore(c);
    for (const char* years : {"Term", "PremiumPayingTerm"})
        Refuse(!c.Value(years).isNull() && !c.Int(years), c.In().captionOf(years) + " must be greater than 0", years);
    Refuse(c.Changed("SumAssured") && !c.Value("SumAssured").isNull() && c.Amount("SumAssured") == 0,
           c.In().captionOf("SumAssured") + " must be greater than 0", "SumAssured");
    CheckPrincipal(c);
    lines::CheckPayingTerm(c, "PremiumPayingTerm", policy.Term, policy.PremiumPayingTerm);
    c["ApplicableFrom"] = DateOf(c);
    if (c.Changed("Premium") && !c.Has("Premium")) c["Premium"] = QVariant();    // With 0 typed, too, the premium stays.
    // One that changes nothing would still keep the policy's own terms from being corrected.
    const auto isGiven = [&](const char* column) { return !c.Value(column).isNull(); };
    Refuse(std::ranges::none_of(terms, isGiven) && std::ranges::none_of(nominee, isGiven), "Please enter what the conversion changes", "SumAssured");
    CheckAccident(c, policy);
    AskOfTerms(c, policy);
    // Left empty, the premium stays, whatever it now pays for, and is due as often as the new mode says.
    const bool sameMode = !c.Has("Mode") || c.Text("Mode") == policy.Mode;
    const bool keepsPremium = policy.plan && policy.plan->traits.unitLinked && sameMode;
    if ((c.IsNew() || c.Changed("Premium")) && ChangesPrice(c) && !c.Has("Premium") && !policy.Dues.empty() && !keepsPremium &&
        !ask->Yes("No premium was entered for the new terms, so each instalment stays " + PremiumBefore(c) + ". Continue?"))
        throw Abort{};
}

// A day that was right for the terms of a stored conversion stays so, whatever was paid since. What that forbids to change, the ledger tells.
bool IsDateSettled(Row c)
{
    const bool broughtTerms = std::ranges::any_of(terms, [&](const char* column) { return !c.Before(column).isNull(); });
    return !c.IsNew() && broughtTerms && !c.Changed(policyKey) && !c.Changed("Mode") && !IsDateChanged(c);
}

// Terms that are stored and unchanged are not held against premiums that were paid since.
void Recheck(Row c)
{
    RefuseChangedMeanwhile(c);
    if (!IsDateSettled(c) && std::ranges::any_of(terms, [&](const char* column) { return !c.Value(column).isNull() && c.Changed(column); })) {
        RefuseOutdated(c.IsNew() && NextPremium(TdmPolicy(c.Int(policyKey))) != c.Date("FUP"),
                       "Another user has paid a premium of this policy or changed it meanwhile. Please check what is due now.", policyKey);
        CheckDate(c);
    }
    // New terms begin with the next premium, and a nominee named since then doesn't contradict them.
    const bool isOfNominee = std::ranges::any_of(nominee, [&](const char* column) { return c.Has(column) || c.Changed(column); });
    const QDate upTo = c.IsNew() ? DateOf(c).addDays(-1) : DateOf(c);    // The date proposed may be that of a stored one.
    Refuse(!IsLatestConversion(c.Value("ConversionInternalNo"), c.Value(policyKey), upTo, isOfNominee ? "1 = 1" : bringsTerms), later + "edited");
    if (c.Changed(policyKey)) RefuseSettled(TdmPolicy(c.Int(policyKey)), DateOf(c));
}

void Delete(Database& db, const QVariant& key)
{
    db.Transaction([&] {
        RecordSet stored(db, "select * from Conversion where ConversionInternalNo = :key");
        stored.Open({{"key", key}});
        const Row c = stored.Current();
        Refuse(c && !IsLatestConversion(key, c.Value(policyKey), c.Date("ApplicableFrom")), later + "deleted");
        ledger::spdConversion(db, key);
    });
}

}
