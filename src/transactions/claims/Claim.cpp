#include "clients/policies/PolicyParties.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Codes.h"
#include "core/NextPremium.h"
#include "core/People.h"
#include "core/PolicyPeriods.h"
#include "core/PolicyStatus.h"
#include "ledger/Deletes.h"
#include "ledger/Loans.h"
#include "ledger/SurvivalBenefits.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "platform/system/Errors.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "transactions/PolicyDocument.h"
#include "transactions/claims/Claims.h"
#include "transactions/claims/ConversionRules.h"
#include "worth/PaidToHeirs.h"

using namespace entity;
using namespace document;

namespace {
bool IsOfType(Row claim, const char* type) { return claim.Text("MaturityType") == type; }
bool IsDeath(Row claim) { return IsOfType(claim, "DT") || IsOfType(claim, "AD") || IsOfType(claim, "ND"); }
// Of a couple that is insured together, the claim must say which of them died: the other one still gets letters and good wishes.
bool IsDeathOfOne(Row claim) { return claim.Has("JointHolderInternalNo") && IsDeath(claim); }

// Husband and wife may die on one day, and each has a claim.
bool IsOfOtherLife(Row claim, Row stored)
{
    return IsDeathOfOne(claim) && IsDeath(stored) && stored.Has("DiedInternalNo") && claim.Value("DiedInternalNo") != stored.Value("DiedInternalNo");
}

// The second life of a couple is its joint life or, in a plan that covers both for sums of their own, an insured member. Health plans pay nothing
// when a member of the family dies, and go on.
int SecondLifeOf(const TdmPolicy& policy)
{
    if (policy.JointHolderInternalNo || !policy.plan || policy.plan->traits.switches.FMemberDailyBenefit) return policy.JointHolderInternalNo;
    const auto other = std::ranges::find_if(policy.Members, [&](const auto& m) { return m.HolderInternalNo != policy.HolderInternalNo; });
    return other == policy.Members.end() ? 0 : other->HolderInternalNo;
}

// The other life of which the claim may tell. A pension can go on for the widow of its holder: his own claim knows no other life, a later one does.
int OtherLifeOf(Row claim, const TdmPolicy& policy)
{
    if (const int second = SecondLifeOf(policy); second || !policy.plan || !policy.plan->IsAnnuity()) return second;
    const int died = claim.Changed(policyKey) ? 0 : claim.Before("DiedInternalNo").toInt();
    if (died && died != policy.HolderInternalNo) return died;
    const bool isHisOwn = Db().Int("select count(*) from Maturity where PolicyPropInternalNo = :policy and MaturityInternalNo <> :claim "
                                   "and MaturityType in " +
                                       deathClaims,
                                   {{"policy", policy.PolicyPropInternalNo}, {"claim", claim.Value("MaturityInternalNo")}}) == 0;
    return isHisOwn ? 0 : PensionGoesOnFor(policy.PolicyPropInternalNo);
}

// After these the policy goes on, as one that insures husband and wife for sums of their own does after the death of the one who isn't its holder.
bool LeavesPolicyRunning(Row claim, const QVariant& type, const QVariant& died)
{
    if (QStringList{"SB", "PD", "NI"}.contains(type.toString())) return true;
    return !died.isNull() && died != claim.Value("HolderInternalNo") &&
           Db().Int("select PlanInternalNo from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", claim.Value(policyKey)}}) ==
               planOfOwnSums;
}
bool LeavesPolicyRunning(Row claim) { return LeavesPolicyRunning(claim, claim.Value("MaturityType"), claim.Value("DiedInternalNo")); }
// A stored one that didn't end the policy is to end it now.
bool EndsPolicyAfterAll(Row claim)
{
    return !claim.IsNew() && !LeavesPolicyRunning(claim) && LeavesPolicyRunning(claim, claim.Before("MaturityType"), claim.Before("DiedInternalNo"));
}

// What the checks of a claim go by. A stored one that has them still can have its cheque corrected, whatever was entered since.
bool IsMoved(Row claim) { return claim.Changed(policyKey) || claim.Changed("MaturityType") || IsDateChanged(claim) || EndsPolicyAfterAll(claim); }

std::vector<ledger::SurvivalBenefit> BenefitsBeside(Row claim)
{
    return ledger::ReadSurvivalBenefits(Db(), {claim.Int(policyKey)}, claim.Value("MaturityInternalNo")).value(claim.Int(policyKey));
}

// The latest benefit that has fallen due and was not claimed yet; no date when there is none.
QDate DueSurvivalBenefit(Row claim)
{
    QDate latest;
    for (const ledger::SurvivalBenefit& benefit : BenefitsBeside(claim))
        if (benefit.due <= Today() && !benefit.IsClaimed()) latest = benefit.due;
    return latest;
}

// A claim that ends the policy leaves no premium to fall due later, and no terms to change. What was paid ahead before it may stay.
QStringList DocumentsAfter(Row claim, QDate day)
{
    QStringList found;
    for (const auto& [kind, latest] :
         {std::pair<const char*, QString>{
              "Premium Deposit", "select max(Date) from PremiumDue join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo "
                                 "where PolicyPropInternalNo = :policy and DueDate > :day and Date >= :day"},
          {"Conversion", "select max(ApplicableFrom) from Conversion where PolicyPropInternalNo = :policy and ApplicableFrom > :day and " +
                             conversion::bringsTerms}})
        if (const QDate last = Db().Date(latest, {{"policy", claim.Value(policyKey)}, {"day", day}}); last.isValid())
            found << Tr(kind) + ' ' + FormatDate(last);
    return found;
}

// When he died for whom this claim is entered, if one on another policy has told it, and this one can be entered on that day.
QDate KnownDeath(Row claim, const TdmPolicy& policy)
{
    const QDate day =
        Db().Date("select DiedOn from Member where MemberInternalNo = :died and not exists "
                  "(select 1 from Maturity where PolicyPropInternalNo = :policy and MaturityType in " +
                      deathClaims + ')',
                  {{"died", IsDeathOfOne(claim) ? claim.Value("DiedInternalNo") : policy.HolderInternalNo}, {"policy", claim.Value(policyKey)}});
    return day.isValid() && DocumentsAfter(claim, day).isEmpty() ? day : QDate();
}

// A maturity has its date from the policy, and a survival benefit until the user types that of the cheque. What he has typed comes back after
// another type or policy was chosen by mistake.
void FollowType(Row claim)
{
    const TdmPolicy policy(claim.Int(policyKey));
    claim["JointHolderInternalNo"] = OtherLifeOf(claim, policy);
    const bool saysWhoDied = claim.IsNew() && claim.Woke("DiedInternalNo");
    if (!policy.PolicyPropInternalNo || !(claim.Woke("MaturityType") || claim.Woke(policyKey) || saysWhoDied)) return;
    Refuse(IsOfType(claim, "SB") && plans::Rows<plans::tariff::SurvivalBenefit>(policy.PlanInternalNo).empty() && BenefitsBeside(claim).empty(),
           "This Policy is not eligible for survival benefit", "MaturityType");
    const Row header = claim.In("InsuranceTransaction");
    const QVariant typed = header.In().host->TypedValue(header, "Date");
    if (IsOfType(claim, "MA")) {
        header["Date"] = policy.GetMaturityDate();
    } else if (claim.IsNew()) {
        const QDate known = IsOfType(claim, "SB") ? DueSurvivalBenefit(claim) : IsDeath(claim) ? KnownDeath(claim, policy) : QDate();
        header["Date"] = typed.toDate().isValid() ? typed : known.isValid() ? known : Today();
    } else if (claim.Before("MaturityType") == "MA") {
        header["Date"] = std::min(header.Before("Date").toDate(), Today());
    }
    if (claim.IsNew()) header.In().host->NoteTyped(header, "Date", typed);
}

// What the policy pays by its plan, unless that is unsure: then a note says why the amount is left to the user. A benefit is the one of its own day,
// whenever the cheque has come.
void ProposeAmount(Row claim)
{
    const TdmPolicy policy(claim.Int(policyKey));
    QDate due = IsOfType(claim, "MA") ? DateOf(claim) : QDate();
    if (IsOfType(claim, "SB")) {
        const std::vector<ledger::SurvivalBenefit> benefits = BenefitsBeside(claim);
        if (const ledger::SurvivalBenefit* claimed = ledger::BenefitToClaim(benefits, DateOf(claim))) due = claimed->due;
    }
    const Figure amount = policy.plan && due.isValid() ? PaidOn(policy.PolicyPropInternalNo, due) : Money();
    FigureNotes notes;
    if (policy.plan) notes.Add(policy.plan->Row().PlanNo, amount);
    claim["Lacking"] = notes.Text();
    const int key = policy.PolicyPropInternalNo;
    const Figure cheque = Cheque(amount, IsOfType(claim, "MA") ? ledger::ReadDebtsAtMaturity(Db(), {key}).value(key) : ledger::LoanDebt());
    const bool isSure = cheque.value_or(0) > 0 && !amount.isTooLow && !amount.isEstimate && !amount.isPension;
    FillIn(claim, "Amount", isSure ? QVariant::fromValue(*cheque) : QVariant());
}

void Recheck(Row claim);

void Check(Row claim)
{
    RequirePolicyAndDate(claim);
    Refuse(!claim.Has("MaturityType"), "Claim Type must have a value", "MaturityType");
    RefuseNegative(claim, {"Amount"});
    const QVariant died = claim.Value("DiedInternalNo");
    Refuse(IsDeathOfOne(claim) && died != claim.Value("HolderInternalNo") && died != claim.Value("JointHolderInternalNo"), "Please choose who died",
           "DiedInternalNo");
    if (!IsDeathOfOne(claim)) claim["DiedInternalNo"] = QVariant();
    RefuseBeforePolicy(claim);
    claim.In().CheckValues(claim);
    if (claim.IsNew()) Recheck(claim);    // Nobody is asked whether to close a policy that is closed.
    // A slip in the date would close the policy, and nobody would be reminded of its premiums.
    const QDate day = DateOf(claim);
    if (day <= Today() || !IsMoved(claim)) return;
    if (LeavesPolicyRunning(claim)) return AskOfDayAhead(day);
    if (!ask->MayLose(IsOfType(claim, "MA") ? "This policy matures only on " + FormatDate(day) + ". Do you want to close it now?"
                                            : "The date " + FormatDate(day) + " lies ahead. Do you want to close the policy now?"))
        throw Abort{};
}

// To whom the letters of the family go whose member has died, and its name.
std::pair<QString, QString> AddresseeAndFamily(Row claim)
{
    if (!IsDeath(claim)) return {};
    QSqlQuery family = Db().Run("select " + familyAddressee +
                                    ", f.Name from Family as f join Member as m on m.FamilyInternalNo = f.FamilyInternalNo where "
                                    "m.MemberInternalNo = :died",
                                {{"died", claim.Value(claim.Has("DiedInternalNo") ? "DiedInternalNo" : "HolderInternalNo")}});
    return family.next() ? std::pair(family.value(0).toString(), family.value(1).toString()) : std::pair<QString, QString>();
}

// Some plans go on covering the life when the maturity is paid. A few can then still be surrendered, and one pays an income as long as it covers.
bool IsOwedAfterMaturity(Row claim, const TdmPolicy& policy)
{
    const bool isIncome = IsOfType(claim, "SB") && policy.plan && policy.plan->traits.switches.FIncomeAfterMaturity;
    if (DateOf(claim) < policy.GetMaturityDate() || !(IsDeath(claim) || isIncome || IsOfType(claim, "SU"))) return false;
    const Worth worth = Worth::Of(claim.Int(policyKey), DateOf(claim));
    const Figure left = IsOfType(claim, "SU") ? worth.SurrenderValue() : worth.RiskCover();
    return left.value_or(1) > 0;    // What can't be worked out may be owed.
}

// After a death a few plans go on paying survival benefits, or the maturity. Those of a couple pay that at once when the other one dies, too.
bool IsOwedToHeirs(Row claim, const TdmPolicy& policy, RecordSet& others)
{
    const bool isOtherOne = IsDeathOfOne(claim) && !others.Find({{"DiedInternalNo", claim.Value("DiedInternalNo")}});
    if (!IsOfType(claim, "MA") && !IsOfType(claim, "SB") && !isOtherOne) return false;
    const std::vector<HeirsPayment> left = PaidToHeirs(policy.PolicyPropInternalNo);
    return !IsOfType(claim, "MA") ? !left.empty() : std::ranges::count(left, policy.GetMaturityDate(), &HeirsPayment::date) > 0;
}

// Whoever dies after the last of his policies was paid out is noted by a claim of nothing. The earlier claim goes on telling how the policy ended.
bool OnlyNotesDeath(Row claim, RecordSet& others)
{
    const auto hasPaid = [&](Row other) { return (IsOfType(other, "MA") || IsOfType(other, "SU")) && other.Date("Date") <= DateOf(claim); };
    const auto tellsDeath = [](Row other) { return IsDeath(other) && other.Bit("IsClosing"); };
    return IsDeath(claim) && std::ranges::any_of(others.Rows(), hasPaid) && std::ranges::none_of(others.Rows(), tellsDeath);
}

// A policy that has matured by date still takes its maturity claim and the survival benefits that were not entered in their time, and what happened
// while it covered the life.
void CheckStatus(Row claim, const TdmPolicy& policy, RecordSet& others)
{
    const bool isOwed =
        (IsOfType(claim, "MA") || IsOfType(claim, "SB") || DateOf(claim) < policy.GetMaturityDate()) && !others.Find({{"MaturityType", "MA"}});
    const bool endsPensionOfWidow = IsDeathOfOne(claim) && policy.plan && policy.plan->IsAnnuity();    // It began with the maturity.
    // What the policy paid before a claim closed it may be entered late.
    const std::vector<Row> byDate = others.Rows();
    const auto closing = std::ranges::find_if(byDate, [](const Row& other) { return other.Bit("IsClosing"); });
    if (LeavesPolicyRunning(claim) && closing != byDate.end() && DateOf(claim) <= closing->Date("Date")) return;
    const QString status = policy.GetCurrentStatus();
    if (status == "C" ? (isOwed || endsPensionOfWidow) && IsOwedToHeirs(claim, policy, others)
                      : status == "M" && (isOwed || IsOwedAfterMaturity(claim, policy)))
        return;
    if (!OnlyNotesDeath(claim, others)) return RefuseClosed(policy);
    Refuse(claim.Amount("Amount") != 0, "This policy was paid out before. To note the death, please enter the amount 0", "Amount");
}

// A stored one that was paid before another one closed the policy is to come behind that.
bool FollowsClosingClaim(Row claim, RecordSet& others)
{
    const QDate before = claim.In("InsuranceTransaction").Before("Date").toDate();
    return before.isValid() && std::ranges::any_of(others.Rows(), [&](const Row& other) {
               return other.Bit("IsClosing") && before <= other.Date("Date") && other.Date("Date") < DateOf(claim);
           });
}

void CheckOtherClaims(Row claim, const TdmPolicy& policy)
{
    // An imported claim doesn't say who of a couple has died: it is the holder's.
    RecordSet others(Db(), "select MaturityType, case when MaturityType in " + deathClaims +
                               " then coalesce(DiedInternalNo, :holder) end as DiedInternalNo, " + ClosesPolicy("Maturity") +
                               " as IsClosing, Date from Maturity "
                               "join InsuranceTransaction on TransactionInternalNo = MaturityInternalNo "
                               "where PolicyPropInternalNo = :policy and MaturityInternalNo <> :claim order by Date");
    others.Open({{"policy", policy.PolicyPropInternalNo}, {"holder", policy.HolderInternalNo}, {"claim", claim.Value("MaturityInternalNo")}});
    if (!others.Count()) return;
    if (claim.Changed(policyKey) || EndsPolicyAfterAll(claim) || FollowsClosingClaim(claim, others)) CheckStatus(claim, policy, others);
    if (IsDeathOfOne(claim) && LeavesPolicyRunning(claim) && (claim.Changed(policyKey) || claim.Changed("DiedInternalNo")))
        if (const Row same = others.Find({{"DiedInternalNo", claim.Value("DiedInternalNo")}}))
            Refuse(true, "This Policy is already claimed under " + codes::Text(codes::claimTypes, IsOfType(same, "AD") ? "AD" : "DT"),
                   "DiedInternalNo");
    if (!IsOfType(claim, "SB")) return;
    const QDate day = DateOf(claim);
    const std::vector<ledger::SurvivalBenefit> benefits = BenefitsBeside(claim);
    if (!IsMoved(claim) || ledger::BenefitToClaim(benefits, day)) return;
    Refuse(benefits.empty() || !benefits[0].IsClaimed(), "Claim date is  not a valid survival benefit date", date);
    const auto last = std::ranges::find_if(benefits.rbegin(), benefits.rend(), &ledger::SurvivalBenefit::IsClaimed);
    Refuse(true, "Survival benefit is  already claimed on " + FormatDate(last->claimedOn), date);
}

void CheckLaterDocuments(Row claim)
{
    if (LeavesPolicyRunning(claim) || !IsMoved(claim)) return;
    const QStringList found = DocumentsAfter(claim, DateOf(claim));
    Refuse(!found.isEmpty(), found.join(",\n") + ", Details exists for this Policy No  .Claim can't be Saved.", date);
}

void Recheck(Row claim)
{
    RefuseChangedMeanwhile(claim);
    const TdmPolicy policy(claim.Int(policyKey));
    CheckOtherClaims(claim, policy);
    Refuse(IsOfType(claim, "MA") && IsMoved(claim) && DateOf(claim) != policy.GetMaturityDate(), "Claim date is not same as Maturity Date", date);
    CheckLaterDocuments(claim);
}

const QString bothLives =
    "select MemberInternalNo, Name, BirthDate from Member where MemberInternalNo in (:HolderInternalNo, :JointHolderInternalNo) "
    "order by Name, MemberInternalNo";

// Each claim stands beside the terms of its day.
List ClaimRegister()
{
    return {.caption = "Policy Claim Register",
            .sql = R"(
                select c.*, t.Date, m.MemberInternalNo, m.Name, p.PolicyNo, i.PlanNo, nullif(coalesce(x.Term, p.Term), 0) as Term,
                    coalesce(x.PremiumPayiTerm, p.PremiumPayiTerm) as PremiumPayiTerm, coalesce(x.Mode, p.Mode) as Mode,
                    coalesce(x.SumAssured, p.SumAssured) as SumAssured, coalesce()" +
                   PremiumOn("t.Date", "x") + ", " + nextPremium +
                   R"() as Premium, p.LastUnPaidPremium as FUP
                from Maturity c
                join InsuranceTransaction t on t.TransactionInternalNo = c.MaturityInternalNo
                join PolicyProposal p on p.PolicyPropInternalNo = c.PolicyPropInternalNo
                left join PolicyPeriod x on x.PolicyPropInternalNo = p.PolicyPropInternalNo and x.PeriodNo = )" +
                   PeriodOn("t.Date") + R"(
                join InsurancePlan i on i.PlanInternalNo = coalesce(x.PlanInternalNo, p.PlanInternalNo)
                join Member m on m.MemberInternalNo = p.HolderInternalNo
                where m.Name like :sprmName order by m.Name, t.Date, c.MaturityInternalNo)",
            .columns = {{"Name", "Name"},
                        {"Policy No", "PolicyNo"},
                        {"Claim Dt", "Date"},
                        {"Claim Type", "MaturityType", codes::claimTypes},
                        {"Claim Amt", "Amount"},
                        {"Bank Name", "BankName"},
                        {"Cheq.No", "ChequeNo"},
                        {"Plan No", "PlanNo"},
                        {"Term", "Term"},
                        {"PPT", "PremiumPayiTerm"},
                        {"Mode", "Mode", codes::longModes},
                        {"Sum Assured", "SumAssured", Format{"#,0"}},
                        {"Premium", "Premium"},
                        {"FUP", "FUP"}},
            .question = "Do you Really want to delete this record"};
}
}

Entity Claim()
{
    // A family may be called after the one who has died. Only the claim that tells of his death changes its addressee, no later save.
    const auto before = std::make_shared<QString>();
    const auto check = [before](Row claim) {
        Check(claim);
        *before = AddresseeAndFamily(claim).first;
    };
    const auto tellNewAddressee = [before](Row claim) {
        if (const auto [now, family] = AddresseeAndFamily(claim); !now.isEmpty() && now != *before)
            ask->Say(QString("The letters to the family %1 now go to %2").arg(family, now));
    };
    return {.name = "Claim",
            .caption = "Maturity / Claim",
            .tables = {{.name = "Maturity", .extra = WithPolicySummary({{"JointHolderInternalNo", Type::Int}, {"Lacking", Type::Text}})}},
            .document = "CLA",
            .same = {policyKey, date},
            .standsBeside = IsOfOtherLife,
            .check = check,
            .recheck = Recheck,
            .rules = {{{policyKey, "MaturityType", "DiedInternalNo"}, FollowType},
                      {{policyKey, "MaturityType", date}, ProposeAmount},
                      {{policyKey, date}, [](Row claim) { ShowPolicy(claim, TdmPolicy(claim.Int(policyKey)), DateOf(claim)); }}},
            .remove = ledger::spdMaturity,
            .saved = tellNewAddressee,
            .pages = {{"Claim",
                       {{"Policy No :", policyKey, Policies(), Link},
                        {"Claim Type:", "MaturityType", codes::claimTypes, Required},
                        {"Who died :", "DiedInternalNo", Pick{.sql = bothLives}, If{IsDeathOfOne, true}, Required},
                        PolicySummary(),
                        {"Claim Date :", date},
                        {"Claim Amount :", "Amount"},
                        {"", "Lacking", ReadOnly, Wide, If{[](Row claim) { return claim.Has("Lacking"); }, true}},
                        {"Cheque No :", "ChequeNo"},
                        {"Drawn On :", "BankName", Recalls}}},
                      RemarkPage()},
            .list = ClaimRegister()};
}
