/*
 * Reacts to what is entered in a policy: a rule names fields and a handler, which reads the row,
 * looks up what is known already and writes what follows into other fields. PolicyRules joins the
 * rules for people and funds with those of TermRules and PriceRules into one list. Some handlers
 * write fields that other rules name, as Lives does for the proposer, so follow a value through
 * the lists before changing either. Several handlers ask again which field woke them, since a rule
 * may name more fields than one step concerns.
 */
#include "clients/policies/PolicyRules.h"
#include "clients/people/Lives.h"
#include "clients/policies/PolicyParties.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "lines/Checks.h"
#include "lines/Offers.h"
#include "platform/entity/FillIn.h"

using namespace entity;
using lines::WokeAny;

namespace {
void CheckNumbers(Row p) { lines::CheckTypedAmounts(p, {"SumAssured", "AccidentAmount", "Premium", "Annuity"}); }

// ---- who

void FollowLifeAssured(Row p)
{
    const QVariant holder = p.Int("HolderInternalNo");
    OfferTaxBenefit(p);
    if (!p.Woke("HolderInternalNo")) return;
    // An empty age proof is read as null, so that it counts as none.
    const QVariant proof = Db().Value("select nullif(AgeProof, '') from Client where MemberInternalNo = :holder", {{"holder", holder}});
    p.IsNew() ? FillIn(p, "AgeProof", proof) : p.Set("AgeProof", proof);
    QSqlQuery latest = Db().Run("select EmployeeCode, PaysheetCode from PolicyProposal join InsuranceTransaction "
                                "on TransactionInternalNo = PolicyPropInternalNo where HolderInternalNo = :holder order by Date desc limit 1",
                                {{"holder", holder}});
    const bool isKnown = latest.next();
    // The codes must stand in the order of the select, as i counts its columns. Codes of an
    // earlier policy are written even when they are null.
    for (int i = 0; const char* code : {"EmployeeCode", "PaysheetCode"}) {
        if (isKnown)
            p[code] = latest.value(i++);
        else
            FillIn(p, code, {});
    }
}

QVariant ProposerOf(Row p) { return OwnProposer(p.Int("HolderInternalNo"), p.In("InsuranceTransaction").Date("Date")); }

// With the appointee comes the relation of the nominee to the holder, as the holder's latest policy has it.
void FollowAppointee(Row p)
{
    if (!WokeAny(p, {"Appointee", "Nominee", "HolderInternalNo"}) || !p.Has("Nominee") || !p.Has("Appointee")) return;
    const QVariant relation = Db().Value("select RelationWithNominee from PolicyProposal join InsuranceTransaction "
                                         "on TransactionInternalNo = PolicyPropInternalNo where HolderInternalNo = :holder "
                                         "and Nominee = :nominee and RelationWithNominee <> '' order by Date desc limit 1",
                                         {{"holder", p.Int("HolderInternalNo")}, {"nominee", p.Value("Nominee")}});
    // When no policy tells the relation, it is emptied only for a new holder; after a change of
    // nominee or appointee alone, what stands there is kept.
    if (!relation.isNull() || p.Woke("HolderInternalNo")) FillIn(p, "RelationWithNominee", relation);
}

// ---- funds

void OfferFunds(Row p) { p.Suggest("FundInternalNo", lines::FundsOfPlan(p.Int("PlanInternalNo"))); }

// The fund chosen opens the account of units, and it stays with that line while nothing was bought. Units of a policy that is being entered go with
// it; those of a stored one were bought in the former fund.
void FollowFund(Row p)
{
    RecordSet& units = p.Lines("PolicyProposalUnit");
    if (p.IsNew() && p.Woke("InsuranceTransaction.Date") && units.Count() && units.At(0).Has("Date"))
        FillIn(units.At(0), "Date", p.In("InsuranceTransaction").Value("Date"));
    if (!p.Woke("FundInternalNo") || !p.Has("FundInternalNo")) return;
    const auto isEmpty = [](Row unit) { return unit.IsNew() && !unit.Has("Purchase") && !unit.Has("Sale"); };
    for (const Row& unit : units.Rows())
        if (p.IsNew()) FillIn(unit, "FundInternalNo", p.Value("FundInternalNo"));
    // True also without any units, in which case the first line is added below. One stored line,
    // or one with a purchase or a sale, ends it here.
    if (!std::ranges::all_of(units.Rows(), isEmpty)) return;
    const Row first = units.Count() ? units.At(0) : units.Add();
    if (!first.Has("Date")) first["Date"] = p.In("InsuranceTransaction").Value("Date");
    // A stored policy's empty line takes the new fund even if it had another; in a new policy the
    // loop above has dealt with a fund already there.
    if (!p.IsNew() || !first.Has("FundInternalNo")) first["FundInternalNo"] = p.Value("FundInternalNo");
}

// After a switch the policy is in the fund of its latest purchase. What deposits bought tells it only while the agent has entered no units himself:
// these rows take the fund from the policy.
void FollowSwitch(Row p)
{
    // False sorts before true, so units without a deposit outrank those with one whatever the
    // dates: a purchase entered for 1 March 2023 beats a deposit's of 5 June 2024. Between equals
    // the later line wins.
    const auto rank = [](Row unit) { return std::pair(!unit.Has("PremiumDepositInternalNo"), unit.Date("Date")); };
    Row latest;
    for (const Row& unit : p.Lines("PolicyProposalUnit").Rows())
        if (unit.Amount("Purchase") > 0 && unit.Has("FundInternalNo") && (!latest || rank(unit) >= rank(latest))) latest = unit;
    FillIn(p, "FundInternalNo", (latest ? latest : p).Value("FundInternalNo"));
}

void CompleteUnit(Row unit)
{
    if (unit.Woke("Date") && !unit.Has("FundInternalNo")) unit["FundInternalNo"] = unit.In("PolicyProposal").Value("FundInternalNo");
}

void CheckUnit(Row unit)
{
    // Only these four fields are barred: BalanceUnits still has to write the balances of a
    // deposit's units.
    Refuse(unit.Has("PremiumDepositInternalNo") && WokeAny(unit, {"Date", "FundInternalNo", "Purchase", "Sale"}),
           "This record is entered through Premium Deposit and therefore can be changed by through Premium Deposit only.");
    Refuse(WokeAny(unit, {"Purchase", "Sale"}) && (unit.Amount("Purchase") < 0 || unit.Amount("Sale") < 0), "Units can't be less than 0");
}

// Carries the balance from line to line in the order of the record set, without sorting by date: a
// purchase of 100 and then a sale of 30 give 0 to 100 and 100 to 70.
void BalanceUnits(Row p)
{
    Money balance;
    for (const Row& unit : p.Lines("PolicyProposalUnit").Rows()) {
        unit["OpeningBalance"] = balance;
        balance += unit.Amount("Purchase") - unit.Amount("Sale");
        unit["ClosingBalance"] = balance;
    }
}
}

void StartPolicy(Row p) { TakeAgency(p, OnlyAgency()); }

// Lives is worked out again here because a change in a person's own record alters no field that
// the rules of the policy name.
void FollowPeople(Row p, const SavedPeople& people)
{
    if (!p.IsNew()) return;    // A stored policy costs what its paper says.
    p["Lives"] = LivesOf(p, lines::policyLine.lives);
    FollowNomineeRecord(p, people);
}

std::vector<Rule> PolicyRules()
{
    const std::vector<Rule> first{
        {{"Term", "PremiumPayiTerm", "AgeOfNominee", "SumAssured", "AccidentAmount", "Premium", "Annuity"}, CheckNumbers},
        {{"HolderInternalNo"}, FollowLifeAssured},
        FilledIn("ProposerInternalNo", {"HolderInternalNo", "Lives", "InsuranceTransaction.Date"}, ProposerOf),
        {{"AgeProof"}, OfferAgeProofs},
        {{"JointHolderInternalNo", "HolderInternalNo"}, CheckJointLife},
        {{"HolderInternalNo"}, DropOwnNominee},
        {{"Nominee", "AgeOfNominee", "HolderInternalNo"}, FollowNominee},
        {{"Appointee", "Nominee", "HolderInternalNo"}, FollowAppointee},
        {{"HolderInternalNo", "ProposerInternalNo", "JointHolderInternalNo", lines::policyLine.lives},
         [](Row p) {
             if (p.IsNew()) p["Lives"] = LivesOf(p, lines::policyLine.lives);
         }},
        {{"AgencyInternalNo"}, FollowAgency},
    };
    // BalanceUnits and FollowSwitch name the plan as well, since a change of plan can remove
    // units.
    const std::vector<Rule> funds{
        {{"PlanInternalNo"}, OfferFunds},
        {{"PolicyProposalUnit"}, CheckUnit},
        {{"FundInternalNo", "InsuranceTransaction.Date"}, FollowFund},
        {{"PolicyProposalUnit.Date"}, CompleteUnit},
        {{"PlanInternalNo", "PolicyProposalUnit"}, BalanceUnits},
        {{"PlanInternalNo", "PolicyProposalUnit"}, FollowSwitch},
    };
    std::vector<Rule> rules;
    for (const std::vector<Rule>& some : {first, TermRules(), funds, PriceRules()}) rules.insert(rules.end(), some.begin(), some.end());
    return rules;
}
