/*
 * Supplies what the documents on a policy share: the choice of the policy, a read-only summary of
 * it, and checks that refuse a document. ShowPolicy fills by name the figures that
 * WithPolicySummary declares, and PolicySummary lays most of them out, so a column renamed in one
 * must be renamed in the others. The checks build on each other: RequirePolicyAndDate begins with
 * RequirePolicy, and RefuseSettled falls back on RefuseClosed.
 */
#include "transactions/PolicyDocument.h"
#include "clients/policies/PolicyParties.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "ledger/TermsHeld.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Errors.h"
#include "worth/PolicyOverTime.h"

using namespace entity;

namespace document {

// The condition is put behind `and` as it stands, so one with an `or` needs its own brackets.
// Proposals without a policy number are left out.
Pick Policies(const QString& condition)
{
    return {"Policy", "",
            "select p.PolicyPropInternalNo, p.PolicyNo, m.Name from PolicyProposal p join Member m on m.MemberInternalNo = p.HolderInternalNo "
            "where p.PolicyNo <> ''" +
                (condition.isEmpty() ? QString() : " and " + condition) + " order by p.PolicyNo"};
}

// The amounts are texts, because an amount among the figures is shown large, as a result.
Columns WithPolicySummary(Columns own)
{
    own.insert(own.end(), {{"HolderInternalNo", Type::Int}, {"DOC", Type::Date}, {"FUP", Type::Date}});
    for (const char* column : {"Status", "PlanNo", "PTPPT", "PolicyTerm", "PolicyPPT", "PolicyMode", "PolicySum", "PolicyPremium"})
        own.emplace_back(column, Type::Text);
    return own;
}

// Mode P loses its date only when no dues are left; other modes show their FUP even then.
QDate NextPremium(const TdmPolicy& policy) { return policy.Mode == "P" && policy.Dues.empty() ? QDate() : policy.FUP; }

static Money SumOn(QDate day, const TdmPolicy& policy)
{
    const int key = policy.PolicyPropInternalNo;
    // Without a stored policy or a day there are no dated terms to look up, so the policy's own
    // sum stands.
    if (!key || !day.isValid()) return policy.SumAssured;
    return ledger::ReadTerms(Db(), {key}).value(key).InForce(day, policy.Status).terms.sumAssured;
}

void ShowPolicy(Row d, const TdmPolicy& policy, QDate day)
{
    const bool known = policy.PolicyPropInternalNo;
    // For an unknown policy each figure becomes null, so nothing of the policy chosen before stays
    // on view.
    const auto show = [&](const char* column, const QVariant& value) { d[column] = known ? value : QVariant(); };
    const QString plan = plans::PlanRow(policy.PlanInternalNo).PlanNo;
    show("HolderInternalNo", policy.HolderInternalNo);
    show("Status", known ? policy.GetCurrentStatus() : QString());
    show("DOC", policy.DOC);
    show("FUP", NextPremium(policy));
    show("PlanNo", plan);
    // Plan 14 with term 20 and paying term 15 reads 14/20/15.
    show("PTPPT", QString("%1/%2/%3").arg(plan).arg(policy.Term).arg(policy.PremiumPayingTerm));
    show("PolicyTerm", policy.Term);
    show("PolicyPPT", policy.PremiumPayingTerm);
    show("PolicyMode", GetModeName(policy.Mode, policy.ECS));
    show("PolicySum", FormatAmount("#,0", SumOn(day, policy)));
    show("PolicyPremium", FormatAmount({}, policy.Instalment));
}

Field Holder(const QString& caption, const QString& column) { return {caption, column, Pick{"Member"}, ReadOnly, Link}; }

Field PolicySummary()
{
    return {"", "",
            Fields{Holder(),
                   {"Status :", "Status", codes::statuses, ReadOnly},
                   {"P/T/PPT :", "PTPPT", ReadOnly},
                   {"Comm. Date :", "DOC", ReadOnly},
                   {"S.A.:", "PolicySum", ReadOnly},
                   {"F U P :", "FUP", ReadOnly},
                   {"Premium :", "PolicyPremium", ReadOnly},
                   {"Mode :", "PolicyMode", ReadOnly}}};
}

Page RemarkPage() { return {"Remark", {{"Remark :", "InsuranceTransaction.Remark", Memo}}}; }

bool IsPutRight(Row d) { return !d.IsNew() && d.Woke(date) && !d.Woke(policyKey); }

void Propose(Row d, const QString& column, const QVariant& value, bool isAnew)
{
    // Even with isAnew set, a stored document of which only the date changed goes to FillIn.
    isAnew && !IsPutRight(d) ? d.Set(column, value) : FillIn(d, column, value);
}

void RequirePolicy(Row d)
{
    // Must come first, or an empty field would be reported as a deleted policy.
    Refuse(!d.Has(policyKey), "Policy No must have a value", policyKey);
    Refuse(!TdmPolicy(d.Int(policyKey)).PolicyPropInternalNo, "Another user has deleted this policy", policyKey);
}

void RequirePolicyAndDate(Row d)
{
    RequirePolicy(d);
    Refuse(!DateOf(d).isValid(), d.Lines("InsuranceTransaction").captionOf("Date") + " must have a value", date);
}

void RefuseClosed(const TdmPolicy& policy)
{
    const QString status = policy.GetCurrentStatus();
    const auto byAccident = [&] {
        return Db().Int("select count(*) from Maturity where PolicyPropInternalNo = :policy and MaturityType = 'AD'",
                        {{"policy", policy.PolicyPropInternalNo}}) > 0;
    };
    // The message is built before Refuse tests the status, so byAccident is asked only behind the
    // comparison with C; other policies are spared the query.
    Refuse(status == "C", "This Policy is already claimed under " + codes::Text(codes::claimTypes, status == "C" && byAccident() ? "AD" : "DT"));
    Refuse(status == "M", "This Policy is Matured");
    Refuse(status == "S", "This Policy  is Surrendered  ");
}

void RefuseSettled(const TdmPolicy& policy, QDate day)
{
    if (policy.GetCurrentStatus() != "M") return RefuseClosed(policy);
    const int key = policy.PolicyPropInternalNo;
    const std::shared_ptr<RecordSet> stored = ReadForWorth(key);
    const QVariant paid = stored->At(0).Value("PaidAtMaturity");
    const auto goesOn = [&] {
        // The day is compared first, so the costly working out over time is skipped for a day
        // before maturity.
        return day >= policy.GetMaturityDate() && PolicyOverTime(stored->At(0), ReadParts({key}).value(key)).GoesOnAfter(paid.value<Money>());
    };
    // A null amount means that the maturity is not claimed yet, and the document passes. Once it
    // is paid, only a policy that goes on after that passes.
    if (!paid.isNull() && !goesOn()) RefuseClosed(policy);
}

void RefuseBeforePolicy(Row d, const QString& policy, int monthsAhead)
{
    if (!d.Changed(policy) && !IsDateChanged(d)) return;
    const QDate began = Db().Date("select Date from InsuranceTransaction where TransactionInternalNo = :policy", {{"policy", d.Value(policy)}});
    // With monthsAhead 6 a policy that began on 15 August takes documents from 15 February; with
    // 0, from 15 August itself.
    Refuse(DateOf(d).isValid() && DateOf(d) < began.addMonths(-monthsAhead), "This policy began only on " + FormatDate(began), date);
}

Money AddUp(Row document, const std::vector<const char*>& columns)
{
    Money sum;
    for (const char* column : columns) {
        document[column] = document.Amount(column);
        sum += document.Amount(column);
    }
    return sum;
}

void RefuseNegative(Row d, std::initializer_list<const char*> columns)
{
    for (const char* column : columns)
        if (Normal(Type::Money, d.Value(column)).value<Money>() < 0) Refuse(true, d.In().captionOf(column) + " can't be less than 0", column);
}

}
