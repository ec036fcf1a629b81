#include "clients/policies/PolicyRules.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"
#include <set>

using namespace entity;

// The plan of a policy and what it allows.

using plans::Offer;
using plans::Rows;
using plans::TDMPlan;
using plans::TPolicyDetail;
namespace tariff = plans::tariff;

bool HasRates(const TDMPlan& plan)
{
    std::set<int> ages;
    for (const auto& row : Rows<tariff::BasicPremium>(plan.traits.tariffPlan)) ages.insert(row.Age);
    if (ages.empty() || plan.traits.rate.age != plans::RateKey::OwnAge) return !ages.empty();
    return ages.size() > 1 && 2 * int(ages.size()) > *ages.rbegin() - *ages.begin();    // samples leave most ages out
}

namespace {
bool HasAnnuityRates(const TDMPlan& plan) { return !Rows<tariff::BasicPremiumAnnuity>(plan.traits.annuityPlan).empty(); }

// What a list lacks because the tariff isn't loaded says nothing about what the plan allows.
bool IsKnown(const TDMPlan& plan, const plans::Offers& list)
{
    return std::ranges::all_of(list, [&](const Offer& offer) {
        switch (offer.of) {
        case Offer::RateRows: return HasRates(plan);
        case Offer::AnnuityRows: return HasAnnuityRates(plan);
        case Offer::PriceRows: return !Rows<tariff::AnnuityCashOption>(plan.traits.pricePlan).empty();
        default: return true;
        }
    });
}

bool IsOffered(const Codes& choices, const QVariant& value)
{
    return std::ranges::any_of(choices, [&](const auto& choice) { return choice.second == value; });
}

Codes Numbers(const std::vector<int>& list)
{
    Codes choices;
    for (const int number : list) choices.push_back({QString::number(number), number});
    return choices;
}

// Plans withdrawn more than a year before the commencement aren't offered, and those for two lives only when there are two.
void OfferPlans(Row p)
{
    const QDate doc = p.In("InsuranceTransaction").Date("Date");
    QSqlQuery query = Db().Run("select PlanInternalNo, PlanNo, PlanName from InsurancePlan where PlanInternalNo = :own or (JointLife = :joint "
                               "and CompanyShortName = 'LIC' and (ExpiryDate is null or ExpiryDate >= :sold)) order by OrderNo",
                               {{"own", p.Int("PlanInternalNo")},
                                {"joint", p.Has("JointHolderInternalNo")},
                                {"sold", doc.isValid() ? DateAddYears(-1, doc) : QDate(1900, 1, 1)}});
    Codes plans;
    while (query.next()) plans.push_back({query.value(1).toString().trimmed() + "   " + query.value(2).toString().trimmed(), query.value(0)});
    p.Suggest("PlanInternalNo", plans);
}

// What was entered for another plan goes: much of it stands in fields that are off now.
void FollowPlan(Row p)
{
    if (!p.Woke("PlanInternalNo")) return;
    const TDMPlan* plan = PlanOf(p);
    Refuse(p.Has("PlanInternalNo") && !plan, "Please select plan no", "PlanInternalNo");
    RecordSet& units = p.Lines("PolicyProposalUnit");
    for (const Row& unit : units.Rows()) CheckUnitRemoval(unit);
    for (const Row& unit : units.Rows()) units.Remove(unit);
    for (const char* column : {"FundInternalNo", "SurvivalBenefitOption", "CancerCoverOption", "LoyaltyAddition", "LoyaltyBasedOn"})
        p[column] = QVariant();
    p["BonusRateAfterPPT"] = Money();
    if (plan && !plan->traits.hasSum && !p.Has("SumAssured")) p["SumAssured"] = Money();
    if (!plan || !IsPension(*plan)) p["Annuity"] = QVariant();
    if (!plan || !plan->Row().CashOption) p["CashOption"] = false;
    if (!plan || !plan->traits.switches.FNeedsDependantAge) p["HandicapChildAge"] = QVariant();
}

// A plan for several lives covers the life assured as its principal member, whose sum makes up the policy's.
void FollowMembers(Row p)
{
    if (!WokeAny(p, {"PlanInternalNo", "HolderInternalNo", "SumAssured"})) return;
    RecordSet& members = p.Lines("PolicyProposalHolder");
    const TDMPlan* plan = PlanOf(p);
    if (!plan || !plan->traits.switches.FMultiMember) {
        for (const Row& member : members.Rows()) members.Remove(member);
        return;
    }
    if (!p.Has("HolderInternalNo")) return;
    if (const Row other = members.Find({{"HolderInternalNo", p.Value("HolderInternalNo")}}); other && other.Text("Relationship") != "P")
        members.Remove(other);
    Row principal = members.Find({{"Relationship", "P"}});
    if (!principal) principal = members.Add();
    principal["Relationship"] = "P";
    principal["HolderInternalNo"] = p.Value("HolderInternalNo");
    const Money ofOthers = plan->GetProposerPremiumPart(PolicyInput(p)) - principal.Amount("SumAssured");
    if (p.Amount("SumAssured") > ofOthers) principal["SumAssured"] = p.Amount("SumAssured") - ofOthers;
}

// A rider goes with the plan that offers it and with the life that it covers.
void FollowRiders(Row p)
{
    if (!WokeAny(p, {"PlanInternalNo", "HolderInternalNo"})) return;
    RecordSet& riders = p.Lines("PolicyProposalRider");
    for (const Row& rider : riders.Rows()) {
        const QVariant life = rider.Value("HolderInternalNo");
        const bool isInsured = life == p.Value("HolderInternalNo") || p.Lines("PolicyProposalHolder").Find({{"HolderInternalNo", life}});
        if (!isInsured || !Db().Int("select count(*) from InsurancePlanRider where PlanInternalNo = :plan and RiderInternalNo = :rider",
                                    {{"plan", p.Int("PlanInternalNo")}, {"rider", rider.Value("RiderInternalNo")}}))
            riders.Remove(rider);
    }
}

int EntryAge(const TDMPlan& plan, const TPolicyDetail& policy)
{
    const int age = plan.GetAge(policy.HolderBirthDate, policy.DOC);
    return plan.Row().JointLife && policy.JointHolderBirthDate.isValid()
               ? plan.GetJointLifeAge(age, plan.GetAge(policy.JointHolderBirthDate, policy.DOC))
               : age;
}

// None: it can't be told, and the user types what stands in the policy.
using Allowed = std::optional<std::vector<int>>;

Allowed AllowedTerms(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    if (!plan) return {};
    const tariff::InsurancePlan& row = plan->Row();
    if (!IsKnown(*plan, plan->traits.terms))
        return row.MinimumTerm && row.MinimumTerm == row.MaximumTerm ? Allowed(std::vector{row.MinimumTerm}) : Allowed();
    const TPolicyDetail policy = PolicyInput(p);
    if (!policy.HolderBirthDate.isValid() || !policy.DOC.isValid()) return {};
    return plan->GetEntryTermList(EntryAge(*plan, policy), p.Int("HandicapChildAge"), policy.DOC);
}

Allowed AllowedPayingTerms(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    if (!plan || p.Value("Term").isNull()) return {};
    if (!IsKnown(*plan, plan->traits.ppts)) {
        const auto& modes = Rows<tariff::Mode>(plan->traits.planNo);
        return modes.size() == 1 && !Rows<tariff::Mode>(plan->traits.planNo, QString("P")).empty() ? Allowed(std::vector{1}) : Allowed();
    }
    const TPolicyDetail policy = PolicyInput(p);
    if (!policy.HolderBirthDate.isValid() || !policy.DOC.isValid()) return {};
    return plan->GetPPTList(EntryAge(*plan, policy), policy.Term, policy.DOC);
}

void OfferTerms(Row p)
{
    const Allowed terms = AllowedTerms(p);
    if (!terms) return p.Suggest("Term", {});
    const TDMPlan& plan = *PlanOf(p);
    const bool awaitsChild = plan.traits.switches.FNeedsDependantAge && p.Value("HandicapChildAge").isNull();
    const bool refused = terms->empty() && !awaitsChild && WokeAny(p, {"PlanInternalNo", "HolderInternalNo", "HandicapChildAge"});
    if (refused || (p.Woke("HolderInternalNo") && terms->size() > 1)) {
        p["Term"] = QVariant();
        p["PremiumPayiTerm"] = QVariant();
    }
    if (refused) ask->Say("Plan " + plan.Row().PlanNo + " is not applicable for members of age " + QString::number(EntryAge(plan, PolicyInput(p))));
    p.Offer("Term", Numbers(*terms));
}

void OfferPayingTerms(Row p)
{
    const Codes terms = Numbers(AllowedPayingTerms(p).value_or(std::vector<int>()));
    const bool isStale = p.Woke("PlanInternalNo") ? p.IsNew() || !terms.empty() : p.Woke("Term") && !terms.empty();
    if (isStale && !IsOffered(terms, p.Value("PremiumPayiTerm")))    // most are paid to the end
        p["PremiumPayiTerm"] = p.IsNew() && IsOffered(terms, p.Value("Term")) ? p.Value("Term") : QVariant();
    p.Offer("PremiumPayiTerm", terms);
}

// A premium paid once is a premium-paying term of one year, and the other way round. Most policies are paid yearly.
void OfferModes(Row p)
{
    const int plan = p.Int("PlanInternalNo");
    if (!plan) return p.Suggest("Mode", codes::modes);
    Codes modes;
    for (const auto& mode : codes::modes)
        if ((mode.second == "P") == (p.Int("PremiumPayiTerm") == 1) && !Rows<tariff::Mode>(plan, mode.second.toString()).empty())
            modes.push_back(mode);
    if (WokeAny(p, {"PlanInternalNo", "PremiumPayiTerm"}) && !IsOffered(modes, p.Value("Mode")))
        p["Mode"] = p.IsNew() && IsOffered(modes, "Y") ? QVariant("Y") : QVariant();
    p.Offer("Mode", modes);
}

// The first premium goes with the proposal: the next one is the first unpaid, until somebody enters another date.
void FollowMode(Row p)
{
    const QString mode = p.Text("Mode");
    const QDate doc = p.In("InsuranceTransaction").Date("Date");
    if (p.Woke("InsuranceTransaction.Date")) p["CompletionDate"] = doc;
    if (mode.isEmpty() || !WokeAny(p, {"Mode", "InsuranceTransaction.Date"})) return;
    if (p.IsNew() && (p.Woke("Mode") || p.Date("LastUnPaidPremium") == p.Date("ProposedFUP"))) {
        p["ProposedFUP"] = mode == "P" ? QDate() : AddOneInstalment(mode, doc);
        p["LastUnPaidPremium"] = p.Value("ProposedFUP");
    }
    if (p.Woke("Mode") && (p.IsNew() || GetModeMonths(mode) == 1)) p["ECS"] = mode == "S" || mode == "E";
}

// Those that the tariff has rates for; without any, all that the plan knows.
void OfferAnnuities(Row p)
{
    const TDMPlan* plan = PlanOf(p);
    const bool pension = plan && IsPension(*plan), rated = pension && HasAnnuityRates(*plan) && p.Has("HolderInternalNo");
    const auto offer = [&](const char* column, const Codes& choices) {
        if (p.Woke("PlanInternalNo") && !IsOffered(choices, p.Value(column))) p[column] = QVariant();
        p.Offer(column, choices);
    };
    const auto rates = rated ? plan->FillAnnuityOptionList(PolicyInput(p).MaturityAge) : std::vector<std::pair<int, QString>>();
    Codes options, modes;
    if (pension)
        for (const auto& option : Rows<tariff::AnnuityOption>(plan->traits.annuityPlan)) {
            const int key = option.AnnuityOptionInternalNo;
            if (rates.empty() || key == p.Int("AnnuityOptionInternalNo") || std::ranges::count(rates, key, &std::pair<int, QString>::first))
                options.push_back({option.Name, key});
        }
    offer("AnnuityOptionInternalNo", options);
    const QStringList letters = rated ? plan->FillAnnuityModeList(PolicyInput(p)) : QStringList();    // of the option chosen now
    for (const auto& mode : codes::annuityModes) {
        const QString letter = mode.second.toString();
        if (pension && (letters.isEmpty() ? plan->traits.annuityModes & plans::ModeOf(letter) : letters.contains(letter))) modes.push_back(mode);
    }
    offer("AnnuityMode", modes);
}
}

QString WhyPlanIsNotOffered(Row p, const QString& number)
{
    QSqlQuery plan = Db().Run("select JointLife, ExpiryDate from InsurancePlan where PlanNo = :number and CompanyShortName = 'LIC' "
                              "order by OrderNo desc",
                              {{"number", number}});
    if (!plan.next()) return {};
    const bool forTwo = plan.value(0).toBool();
    if (forTwo == p.Has("JointHolderInternalNo"))
        return "Plan " + number + " was withdrawn on " + Normal(Type::Date, plan.value(1)).toDate().toString(DisplayDateFormat) +
               ". Please enter the Comm. Date first";
    return "Plan " + number +
           (forTwo ? " covers two lives. Please enter the Joint Live first" : " covers one life. Please clear the Joint Live first");
}

bool AreTermsOffered(Row p)
{
    const auto holds = [&](const Allowed& allowed, const char* column) { return !allowed || std::ranges::count(*allowed, p.Int(column)); };
    return holds(AllowedTerms(p), "Term") && holds(AllowedPayingTerms(p), "PremiumPayiTerm");
}

std::vector<Rule> TermRules()
{
    const QString date = "InsuranceTransaction.Date";
    return {
        {{"PlanInternalNo", "JointHolderInternalNo", date}, OfferPlans},
        {{"PlanInternalNo"}, FollowPlan},
        {{"PlanInternalNo", "HolderInternalNo", "SumAssured"}, FollowMembers},
        {{"PlanInternalNo", "HolderInternalNo"}, FollowRiders},
        {{"PlanInternalNo", "HolderInternalNo", "JointHolderInternalNo", "HandicapChildAge", date}, OfferTerms},
        {{"PlanInternalNo", "HolderInternalNo", "JointHolderInternalNo", "Term", date}, OfferPayingTerms},
        {{"PlanInternalNo", "PremiumPayiTerm"}, OfferModes},
        {{"Mode", date}, FollowMode},
        {{"PlanInternalNo", "HolderInternalNo", "Term", "AnnuityOptionInternalNo", date}, OfferAnnuities},
    };
}
