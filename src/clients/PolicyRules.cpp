/*
 * Keeps a policy consistent while it is entered: each rule watches some fields and, when they
 * change, offers choices, fills in what follows or refuses the entry. PolicyRules lists them from
 * the people through the plan to term, paying term and mode, and puts the price rules last,
 * because those read what the earlier ones fill or clear. Choices are rebuilt whenever a rule
 * runs, whereas entered values are mostly replaced only if a field they depend on woke.
 * PolicyInput supplies the plan with the row's present values, so a rule that changes the row
 * first affects what later ones see.
 */
#include "clients/PolicyRules.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"

using plans::TDMPlan;
using plans::TPolicyDetail;

namespace {
// A choice is a pair of text and stored value, and it is the stored value that is compared.
bool IsOffered(const Codes& choices, const QVariant& value)
{
    return std::any_of(choices.begin(), choices.end(), [&](const auto& choice) { return choice.second == value; });
}

Codes Numbers(const std::vector<int>& list)
{
    Codes choices;
    for (const int number : list) choices.push_back({QString::number(number), number});
    return choices;
}

// Key and name, read with the value given.
Codes NamesOf(const QString& sql, const QVariant& of)
{
    // The statement must select the key first and the name second, and have :of as its parameter.
    // The pairs come out the other way round, with the name in front.
    Codes names;
    QSqlQuery query = Db().Run(sql, {{"of", of}});
    while (query.next()) names.push_back({query.value(1).toString().trimmed(), query.value(0)});
    return names;
}

// ---- who

void FollowLifeAssured(Row p)
{
    const int holder = p.Int("HolderInternalNo");
    // The list of names is refreshed on every run. What follows the return below is copied only
    // when the life assured woke, so that a change elsewhere doesn't undo what was entered.
    p.Suggest("TaxBenefitTo", NamesOf("select o.Name, o.Name from Member m join Member o on o.FamilyInternalNo = m.FamilyInternalNo "
                                      "where m.MemberInternalNo = :of order by o.Name",
                                      holder));
    if (!holder || !p.Woke("HolderInternalNo")) return;
    // An empty proof in the client's record becomes null here.
    p["AgeProof"] = Db().Value("select nullif(AgeProof, '') from Client where MemberInternalNo = :holder", {{"holder", holder}});
    QSqlQuery latest = Db().Run("select EmployeeCode, PaysheetCode from PolicyProposal join InsuranceTransaction "
                                "on TransactionInternalNo = PolicyPropInternalNo where HolderInternalNo = :holder order by Date desc limit 1",
                                {{"holder", holder}});
    // The codes come from the life's latest policy by date. Without an earlier one they stay as
    // they are.
    if (latest.next()) {
        p["EmployeeCode"] = latest.value(0);
        p["PaysheetCode"] = latest.value(1);
    }
    // A life that is 18 on the commencement date proposes for itself, one of 17 doesn't. A
    // proposer already entered is kept.
    if (!p.Has("ProposerInternalNo") && GetMemberAge(false, holder, p.In("InsuranceTransaction").Date("Date")) >= 18)
        p["ProposerInternalNo"] = holder;
}

void CheckJointLife(Row p)
{
    const int joint = p.Int("JointHolderInternalNo");
    Refuse(p.Woke("JointHolderInternalNo") && joint && joint == p.Int("HolderInternalNo"), "\"" + GetMemberName(joint) + "\" is not in the list",
           "JointHolderInternalNo");
}

void FollowNominee(Row p)
{
    if (!p.Has("Nominee")) return;
    // The nominee is stored as a name, so the birth date is looked up by name. The age is that of
    // today, not of the commencement, and without a valid birth date the entered age stays.
    const QDate birthDate = Db().Date("select BirthDate from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo where Name = :name",
                                      {{"name", p.Value("Nominee")}});
    if (birthDate.isValid()) p["AgeOfNominee"] = GetAgeOnDate(false, birthDate, Today());
}

void FollowAppointee(Row p)
{
    if (!p.Has("HolderInternalNo") || !p.Has("Nominee") || !p.Has("Appointee")) return;
    // The relation is taken from the latest policy that names the same two people. Empty relations
    // are passed over, so an older policy that has one can still supply it.
    const QVariant relation =
        Db().Value("select RelationWithNominee from PolicyProposal join InsuranceTransaction "
                   "on TransactionInternalNo = PolicyPropInternalNo "
                   "where Nominee = :nominee and Appointee = :appointee and RelationWithNominee <> '' order by Date desc limit 1",
                   {{"nominee", p.Value("Nominee")}, {"appointee", p.Value("Appointee")}});
    if (!relation.isNull()) p["RelationWithNominee"] = relation;
}

// An outside agent's codes are typed by hand.
void FollowAgency(Row p)
{
    const QVariant key = p.Value("AgencyInternalNo");
    p.Suggest("SubAgencyInternalNo",
              NamesOf("select SubAgencyInternalNo, Name from SubAgency where AgencyInternalNo = :of and IsAgency = 0 order by Name", key));
    QSqlQuery agency =
        Db().Run("select AgencyName, AgencyCode, DOCode, BranchInternalNo from Agency where AgencyInternalNo = :agency", {{"agency", key}});
    // The name may be read only if there is a record, hence the test of known in front of it.
    const bool known = agency.next(), outside = known && agency.value(0).toString().trimmed().compare("Others", Qt::CaseInsensitive) == 0;
    p["IsOutsideAgent"] = outside;
    if (!p.Woke("AgencyInternalNo")) return;
    // The sub-agency belonged to the former agency, so it goes even when the new one is unknown or
    // an outside one.
    p["SubAgencyInternalNo"] = QVariant();
    if (!known || outside) return;
    p["AgencyCode"] = agency.value(1);
    p["DOCode"] = agency.value(2);
    // An agency without a branch leaves the policy's branch alone.
    if (!agency.value(3).isNull()) p["BranchInternalNo"] = agency.value(3);
}

// ---- the plan and what it allows

// Plans withdrawn more than a year before the commencement aren't offered, and those for two lives only when there are two.
void OfferPlans(Row p)
{
    const QDate doc = p.In("InsuranceTransaction").Date("Date");
    // The plan the policy already has is offered whatever its dates, or a stored policy couldn't
    // show it. For a commencement on 15 June 2024 the others must have been open until 15 June
    // 2023 or later. Without a date the limit is 1900.
    QSqlQuery query = Db().Run("select PlanInternalNo, PlanNo, PlanName from InsurancePlan where PlanInternalNo = :own or (JointLife = :joint "
                               "and CompanyShortName = 'LIC' and (ExpiryDate is null or ExpiryDate >= :sold)) order by OrderNo",
                               {{"own", p.Int("PlanInternalNo")},
                                {"joint", p.Has("JointHolderInternalNo")},
                                {"sold", doc.isValid() ? DateAddYears(-1, doc) : QDate(1900, 1, 1)}});
    Codes plans;
    while (query.next()) plans.push_back({query.value(1).toString().trimmed() + "   " + query.value(2).toString().trimmed(), query.value(0)});
    p.Suggest("PlanInternalNo", plans);
}

void FollowPlan(Row p)
{
    if (!p.Woke("PlanInternalNo")) return;
    const TDMPlan* plan = PlanOf(p);
    // A plan number that the plan engine doesn't find is refused, while an empty one passes.
    Refuse(p.Has("PlanInternalNo") && !plan, "Please select plan no", "PlanInternalNo");
    // Units and riders belong to the plan they were entered for.
    RecordSet &units = p.Lines("PolicyProposalUnit"), &riders = p.Lines("PolicyProposalRider");
    // Every unit is checked before the first is removed, so a refusal from the check leaves the
    // list whole.
    for (const Row unit : units.Rows()) CheckUnitRemoval(unit);
    for (const Row unit : units.Rows()) units.Remove(unit);
    // Riders that the new plan also has are kept with their values.
    for (const Row rider : riders.Rows())
        if (!Db().Int("select count(*) from InsurancePlanRider where PlanInternalNo = :plan and RiderInternalNo = :rider",
                      {{"plan", p.Value("PlanInternalNo")}, {"rider", rider.Value("RiderInternalNo")}}))
            riders.Remove(rider);
}

// A plan for several lives covers the life assured as its principal member.
void FollowMembers(Row p)
{
    if (!WokeAny(p, {"PlanInternalNo", "HolderInternalNo"})) return;
    RecordSet& members = p.Lines("PolicyProposalHolder");
    const TDMPlan* plan = PlanOf(p);
    if (!plan || !plan->traits.switches.FMultiMember) {
        for (const Row member : members.Rows()) members.Remove(member);
    } else if (p.Has("HolderInternalNo")) {
        // The life may already be on the list as another member. That line goes first, or the same
        // life would be covered twice. If the policy passes from A to B, B's own line is removed
        // and the principal's line changes from A to B.
        if (const Row other = members.Find({{"HolderInternalNo", p.Value("HolderInternalNo")}}); other && other.Text("Relationship") != "P")
            members.Remove(other);
        Row principal = members.Find({{"Relationship", "P"}});
        if (!principal) principal = members.Add();
        principal["Relationship"] = "P";
        principal["HolderInternalNo"] = p.Value("HolderInternalNo");
    }
}

// Two lives count with one joint age, but only in a joint-life plan and once the second birth date
// is known. Until then the age of the life assured alone decides.
int EntryAge(const TDMPlan& plan, const TPolicyDetail& policy)
{
    const int age = plan.GetAge(policy.HolderBirthDate, policy.DOC);
    return plan.Row().JointLife && policy.JointHolderBirthDate.isValid()
               ? plan.GetJointLifeAge(age, plan.GetAge(policy.JointHolderBirthDate, policy.DOC))
               : age;
}

void OfferTerms(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    if (!plan || !p.Has("HolderInternalNo")) return p.Suggest("Term", {});
    const TPolicyDetail policy = PolicyInput(p);
    const int age = EntryAge(*plan, policy);
    const std::vector<int> terms = plan->GetEntryTermList(age, p.Int("HandicapChildAge"), policy.DOC);
    // A new life may have another age, so the term and the paying term that depends on it are
    // dropped, even if the old term is still possible. With exactly one possible term nothing is
    // dropped here.
    if (p.Woke("HolderInternalNo") && terms.size() != 1) {
        p["Term"] = QVariant();
        p["PremiumPayiTerm"] = QVariant();
        if (terms.empty()) ask->Say("Plan " + plan->Row().PlanNo + " is not applicable for members of age " + QString::number(age));
    }
    p.Offer("Term", Numbers(terms));
}

void OfferPayingTerms(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    if (!plan || !p.Has("HolderInternalNo") || p.Value("Term").isNull()) return p.Suggest("PremiumPayiTerm", {});
    const TPolicyDetail policy = PolicyInput(p);
    const Codes terms = Numbers(plan->GetPPTList(EntryAge(*plan, policy), policy.Term, policy.DOC));
    // A paying term is dropped when the plan or term changed and the new list lacks it: with 10
    // and 15 on offer, 20 is cleared. An empty list leaves the entry alone.
    if (WokeAny(p, {"PlanInternalNo", "Term"}) && !terms.empty() && !IsOffered(terms, p.Value("PremiumPayiTerm"))) p["PremiumPayiTerm"] = QVariant();
    p.Offer("PremiumPayiTerm", terms);
}

// A premium paid once is a premium-paying term of one year, and the other way round.
void OfferModes(Row p)
{
    const int plan = p.Int("PlanInternalNo");
    Codes modes;
    // The two comparisons must agree: a paying term of 1 admits mode "P" alone, and 10 admits
    // every mode but "P". Besides, the plan must have a tariff row for the mode.
    for (const auto& mode : codes::modes)
        if ((mode.second == "P") == (p.Int("PremiumPayiTerm") == 1) && !plans::Rows<plans::tariff::Mode>(plan, mode.second.toString()).empty())
            modes.push_back(mode);
    // Without a plan there is no tariff to go by, so all modes are offered whatever the paying
    // term.
    if (!plan) modes = codes::modes;
    if (WokeAny(p, {"PlanInternalNo", "PremiumPayiTerm"}) && !IsOffered(modes, p.Value("Mode"))) p["Mode"] = QVariant();
    p.Offer("Mode", modes);
}

// The first premium goes with the proposal: the next one is the first unpaid, until somebody enters another date.
void FollowMode(Row p)
{
    const QString mode = p.Text("Mode");
    const QDate doc = p.In("InsuranceTransaction").Date("Date");
    if (p.Woke("InsuranceTransaction.Date")) p["CompletionDate"] = doc;
    if (mode.isEmpty() || !WokeAny(p, {"Mode", "InsuranceTransaction.Date"})) return;
    // Equal dates mean that nobody has entered another one. If 1 July was proposed and 1 October
    // entered, a new commencement date leaves October alone, but a new mode replaces it. The
    // comparison needs the old proposal, so it must come before the proposal is overwritten.
    if (p.IsNew() && (p.Woke("Mode") || p.Date("LastUnPaidPremium") == p.Date("ProposedFUP"))) {
        p["ProposedFUP"] = mode == "P" ? QDate() : AddOneInstalment(mode, doc);
        p["LastUnPaidPremium"] = p.Value("ProposedFUP");
    }
    // In a stored policy a new mode touches ECS only if it is a monthly one.
    if (p.Woke("Mode") && (p.IsNew() || GetModeMonths(mode) == 1)) p["ECS"] = mode == "S" || mode == "E";
}

// ---- pensions and funds

void OfferAnnuities(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    const bool pension = plan && IsPension(*plan) && p.Has("HolderInternalNo");
    Codes options, modes;
    if (pension)
        for (const auto& [key, name] : plan->FillAnnuityOptionList(PolicyInput(p).MaturityAge)) options.push_back({name, key});
    p.Offer("AnnuityOptionInternalNo", options);
    // The input is read again after the options were offered, so that the modes go by the option
    // the row holds then. A plan that isn't a pension gets two empty lists.
    const QStringList letters = pension ? plan->FillAnnuityModeList(PolicyInput(p)) : QStringList();    // of the option chosen now
    for (const auto& mode : codes::annuityModes)
        if (letters.contains(mode.second.toString())) modes.push_back(mode);
    p.Offer("AnnuityMode", modes);
}

void OfferFunds(Row p)
{
    // A fund may have several return rows for a plan, hence the distinct.
    p.Suggest("FundInternalNo",
              NamesOf("select distinct f.FundInternalNo, f.Name from PlanNAVReturn r join Fund f on f.FundInternalNo = r.FundInternalNo "
                      "where r.PlanInternalNo = :of order by f.Name",
                      p.Int("PlanInternalNo")));
}

void CheckUnit(Row unit)
{
    // Other fields of such a unit may still change, since only these four are tested.
    Refuse(unit.Has("PremiumDepositInternalNo") && WokeAny(unit, {"Date", "FundInternalNo", "Purchase", "Sale"}),
           "This record is entered through Premium Deposit and therefore can be changed by through Premium Deposit only.");
}

void BalanceUnits(Row p)
{
    // Each unit opens with the closing balance of the one before, so the order of the lines
    // matters. A purchase of 100 and then a sale of 30 give 0 to 100 and 100 to 70.
    Money balance;
    for (const Row unit : p.Lines("PolicyProposalUnit").Rows()) {
        unit["OpeningBalance"] = balance;
        balance += unit.Amount("Purchase") - unit.Amount("Sale");
        unit["ClosingBalance"] = balance;
    }
}
}

std::vector<Rule> PolicyRules()
{
    const QString date = "InsuranceTransaction.Date";
    std::vector<Rule> rules{
        {{"HolderInternalNo"}, FollowLifeAssured},
        {{"JointHolderInternalNo", "HolderInternalNo"}, CheckJointLife},
        {{"Nominee"}, FollowNominee},
        {{"Appointee"}, FollowAppointee},
        {{"AgencyInternalNo"}, FollowAgency},
        {{"PlanInternalNo", "JointHolderInternalNo", date}, OfferPlans},
        {{"PlanInternalNo"}, FollowPlan},
        {{"PlanInternalNo", "HolderInternalNo"}, FollowMembers},
        {{"PlanInternalNo", "HolderInternalNo", "JointHolderInternalNo", "HandicapChildAge", date}, OfferTerms},
        {{"PlanInternalNo", "HolderInternalNo", "JointHolderInternalNo", "Term", date}, OfferPayingTerms},
        {{"PlanInternalNo", "PremiumPayiTerm"}, OfferModes},
        {{"Mode", date}, FollowMode},
        {{"PlanInternalNo", "HolderInternalNo", "Term", "AnnuityOptionInternalNo", date}, OfferAnnuities},
        {{"PlanInternalNo"}, OfferFunds},
        {{"PolicyProposalUnit"}, CheckUnit},
        {{"PlanInternalNo", "PolicyProposalUnit"}, BalanceUnits},
    };
    const std::vector<Rule> prices = PriceRules();
    rules.insert(rules.end(), prices.begin(), prices.end());
    return rules;
}
