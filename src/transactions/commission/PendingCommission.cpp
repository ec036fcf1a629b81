#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "ledger/Follow.h"
#include "ledger/TermsHeld.h"
#include "plans/premium/Commission.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "transactions/PolicyDocument.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/commission/CommissionRules.h"

using namespace commission;

const QString pendingCommissionSql = R"(
    select d.PolicyPropInternalNo, d.DueDate, d.PremiumAmount, m.Name, i.PlanNo, p.Term, p.PremiumPayiTerm, t.Date as DOC
    from )" + PaidPremiums() + R"( as d
    join PolicyProposal p on p.PolicyPropInternalNo = d.PolicyPropInternalNo
    join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
    join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo
    join Member m on m.MemberInternalNo = p.HolderInternalNo
    where p.AgencyInternalNo = :agency and d.PaidOn <= :upTo
        and not exists (select 1 from CommissionDetail l where l.PolicyPropInternalNo = d.PolicyPropInternalNo and l.DueDate = d.DueDate)
    order by d.PolicyPropInternalNo, d.DueDate)";

namespace {
RecordSet& OpenPending(RecordSet& dues, Row receipt, QDate paidUpTo)
{
    dues.Open({{"agency", receipt.Value("AgencyInternalNo")}, {"upTo", paidUpTo}});
    return dues;
}

// The lines that the fill has added and would not add again: another desk has entered their commission, taken back the deposit, or changed the
// premium. A line whose date was typed is the user's own.
std::vector<Row> NoLongerPending(Row receipt)
{
    std::vector<Row> lines = receipt.Lines("CommissionDetail").Rows();
    std::erase_if(lines, [](const Row& line) { return !line.Bit("IsFilled") || entity::IsTyped(line, "DueDate"); });
    if (lines.empty()) return {};
    RecordSet dues(Db(), pendingCommissionSql);
    std::map<std::pair<int, QDate>, Money> pending;
    for (const Row& due : OpenPending(dues, receipt, QDate(9999, 12, 31)).Rows())
        pending[{due.Int(document::policyKey), due.Date("DueDate")}] = due.Amount("PremiumAmount");
    std::erase_if(lines, [&](const Row& line) {
        const auto due = pending.find({line.Int(document::policyKey), line.Date("DueDate")});
        return due != pending.end() && due->second == line.Amount("PremiumAmount");
    });
    return lines;
}
}

void FillPendingCommission(Row receipt)
{
    Refuse(!receipt.Has("AgencyInternalNo"), "Agency must have a value", "AgencyInternalNo");
    Refuse(!receipt.Has("Month") || !receipt.Has("Year"), "Please enter month and year", receipt.Has("Month") ? "Year" : "Month");
    Refuse(!BillMonth(receipt).isValid(), "Please enter a valid month", "Month");
    RecordSet& lines = receipt.Lines("CommissionDetail");
    for (const Row& line : NoLongerPending(receipt)) lines.Remove(line);
    receipt["LeftOut"] = QVariant();    // The user asks for all of it.
    std::set<std::pair<int, QDate>> entered;
    for (const Row& line : lines.Rows()) entered.emplace(line.Int(document::policyKey), line.Date("DueDate"));

    RecordSet dues(Db(), pendingCommissionSql);
    QVariantList policies;
    for (const Row& due : OpenPending(dues, receipt, BillMonth(receipt).addMonths(1).addDays(-1)).Rows())
        if (policies.isEmpty() || policies.last() != due.Value(document::policyKey)) policies << due.Value(document::policyKey);
    const auto held = ledger::ReadTerms(Db(), policies);
    std::vector<QVariantList> rows;
    for (const Row& due : dues.Rows()) {
        if (!entered.emplace(due.Int(document::policyKey), due.Date("DueDate")).second) continue;
        const ledger::Terms& terms = held.constFind(due.Int(document::policyKey))->On(due.Date("DueDate"));
        const auto* rate = plans::FindCommissionRate(terms.plan, terms.mode, terms.payingYears, PolicyYearOf(due.Date("DOC"), due.Date("DueDate")));
        const Money earned = rate ? InPaise(Percent(due.Amount("PremiumAmount"), rate->Percentage)) : Money();
        rows.push_back({QVariant(), receipt.Value("CommissionInternalNo"), due.Value(document::policyKey), due.Value("DueDate"), due.Value("Name"),
                        PlanTermText(due.Text("PlanNo"), due.Int("Term"), due.Int("PremiumPayiTerm")),
                        PolicyYear(due.Date("DOC"), due.Date("DueDate")), due.Value("PremiumAmount"), QVariant::fromValue(earned),
                        QVariant::fromValue(earned), QVariant::fromValue(rate ? InPaise(earned * rate->BonusRate) : Money()),
                        rate ? QVariant() : plans::PlanRow(terms.plan).PlanNo, true});
    }
    if (rows.empty()) return ask->Say(" No commission pending. ");
    for (const Row& line : lines.Rows())
        if (line.IsUntouched()) lines.Remove(line);    // the empty one that waits to be typed into
    int key = Db().GetNextId("CommissionDetail", int(rows.size()));
    for (QVariantList& row : rows) row[0] = key++;
    lines.Append({"CommissionDetailInternalNo", "CommissionInternalNo", "PolicyPropInternalNo", "DueDate", "Name", "StrPlanTermPPT", "PolicyInYear",
                  "PremiumAmount", "ActualCommission", "CommissionAmount", "Bonus", "UnratedPlan", "IsFilled"},
                 rows);
    receipt["NoOfRecords"] = QVariant();    // This wakes the totals, once for all lines.
}

void commission::Recheck(Row receipt)
{
    entity::RefuseChangedMeanwhile(receipt);    // The net amount is made of all others.
    std::set<int> policies;
    for (const Row& line : receipt.Lines("CommissionDetail").Rows())
        if (line.Has(document::policyKey)) policies.insert(line.Int(document::policyKey));
    ledger::RefuseDeleted(Db(), "PolicyProposal", document::policyKey, QVariantList(policies.begin(), policies.end()));
    const std::vector<Row> lines = NoLongerPending(receipt);
    if (lines.empty()) return;
    const QString policy =
        Db().Value("select PolicyNo from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", lines[0].Value(document::policyKey)}})
            .toString();
    throw DatabaseError{"Another user has entered the commission of Policy No " + policy + " for " + FormatDate(lines[0].Date("DueDate")) +
                        ", or changed its premium. Please fill the pending commission again."};
}
