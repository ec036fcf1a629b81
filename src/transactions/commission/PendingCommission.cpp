#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/PolicyPeriods.h"
#include "ledger/Earnings.h"
#include "ledger/Follow.h"
#include "ledger/TermsHeld.h"
#include "plans/Tariff.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "transactions/PolicyDocument.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/commission/CommissionRules.h"

using namespace commission;

namespace {
// The premiums that policies had paid when they came into the book, which have no deposit. Only the first two months count: what is older was billed
// long ago. `which` is a condition on such a policy p and its header t.
QString PaidBeforeEntry(const QString& which)
{
    return R"((select p.PolicyPropInternalNo, AddMonths(t.Date, m.Month) as DueDate, )" + AsSold("Premium") +
           R"( as PremiumAmount, AddMonths(t.Date, m.Month) as PaidOn
        from PolicyProposal as p join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
        join (select 0 as Month union all select 1) as m on m.Month = 0 or )" +
           AsSold("Mode") + " in ('M', 'E', 'S') where " + which + " and " +
           WasPaidBeforeEntry("p.PolicyPropInternalNo", "t.Date", "AddMonths(t.Date, m.Month)") + ')';
}

// Of paid premiums, those whose commission no other bill has.
const QString pending = R"( as d
    join PolicyProposal p on p.PolicyPropInternalNo = d.PolicyPropInternalNo and p.AgencyInternalNo = :agency and not exists (
        select 1 from CommissionDetail l where l.PolicyPropInternalNo = d.PolicyPropInternalNo and l.DueDate = d.DueDate
            and l.CommissionInternalNo <> :bill)
    )";
}

// A policy earns nothing before it begins, though its first premium came with the proposal.
const QString pendingCommissionSql =
    "select d.PolicyPropInternalNo, d.DueDate, d.PremiumAmount, m.Name, i.PlanNo, p.Term, p.PremiumPayiTerm, t.Date as DOC from "
    "(select * from " +
    PaidPremiums() + " as paid union all select * from " + PaidBeforeEntry("MonthsBetween(t.Date, :upTo) between 0 and 1") + " as earlier)" +
    pending + R"(
    join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
    join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo
    join Member m on m.MemberInternalNo = p.HolderInternalNo
    where d.PaidOn <= :upTo and t.Date <= :upTo
    order by d.PolicyPropInternalNo, d.DueDate)";

namespace {
// The lines that the fill has added and would not add again: another desk has entered their commission, taken back the deposit, or changed the
// premium. A line whose date was typed is the user's own.
std::vector<Row> NoLongerPending(Row receipt)
{
    std::vector<Row> lines = receipt.Lines("CommissionDetail").Rows();
    std::erase_if(lines, [](const Row& line) { return !line.Bit("IsFilled"); });
    if (lines.empty()) return {};
    for (const QString& paid : {PaidPremiums(false), PaidBeforeEntry("p.PolicyPropInternalNo in (:policies)")}) {
        QHash<std::pair<int, QDate>, Money> premiums;
        QSqlQuery due = Db().Run("select d.PolicyPropInternalNo, d.DueDate, d.PremiumAmount from " + paid + pending +
                                     "where d.PolicyPropInternalNo in (:policies)",
                                 {{"agency", receipt.Value("AgencyInternalNo")},
                                  {"bill", receipt.Value("CommissionInternalNo")},
                                  {"policies", KeysOf(lines, document::policyKey)}});
        while (due.next())
            premiums[{due.value(0).toInt(), Normal(Type::Date, due.value(1)).toDate()}] = Normal(Type::Money, due.value(2)).value<Money>();
        std::erase_if(lines, [&](const Row& line) {
            const auto premium = premiums.find({line.Int(document::policyKey), line.Date("DueDate")});
            return (premium != premiums.end() && *premium == line.Amount("PremiumAmount")) || entity::IsTyped(line, "DueDate");
        });
    }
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
    dues.Open({{"agency", receipt.Value("AgencyInternalNo")},
               {"upTo", BillMonth(receipt).addMonths(1).addDays(-1)},
               {"bill", receipt.Value("CommissionInternalNo")}});
    const auto held = ledger::ReadTerms(Db(), KeysOf(dues.Rows(), document::policyKey));
    std::vector<QVariantList> rows;
    for (const Row& due : dues.Rows()) {
        if (!entered.emplace(due.Int(document::policyKey), due.Date("DueDate")).second) continue;
        const ledger::Terms& terms = held.constFind(due.Int(document::policyKey))->On(due.Date("DueDate"));
        const auto earning = ledger::EarningOn(terms, PolicyYearOf(due.Date("DOC"), due.Date("DueDate")), due.Amount("PremiumAmount"));
        const Money earned = earning ? ledger::InPaise(earning->commission) : Money();
        rows.push_back({QVariant(), receipt.Value("CommissionInternalNo"), due.Value(document::policyKey), due.Value("DueDate"), due.Value("Name"),
                        PlanTermText(due.Text("PlanNo"), due.Int("Term"), due.Int("PremiumPayiTerm")),
                        PolicyYear(due.Date("DOC"), due.Date("DueDate")), due.Value("PremiumAmount"), QVariant::fromValue(earned),
                        QVariant::fromValue(earned), QVariant::fromValue(earning ? ledger::InPaise(earned * earning->bonusRate) : Money()),
                        earning ? QVariant() : plans::PlanRow(terms.plan).PlanNo, true, true});
    }
    if (rows.empty()) return ask->Say(" No commission pending. ");
    for (const Row& line : lines.Rows())
        if (line.IsUntouched()) lines.Remove(line);    // the empty one that waits to be typed into
    int key = Db().GetNextId("CommissionDetail", int(rows.size()));
    for (QVariantList& row : rows) row[0] = key++;
    // The save only has to correct it, which would else wake the totals for each line. A book of an earlier day may lack the column.
    const QString stored = lines.ColumnIndex("AsFilled") < 0 ? "IsFilled" : "AsFilled";
    lines.Append({"CommissionDetailInternalNo", "CommissionInternalNo", "PolicyPropInternalNo", "DueDate", "Name", "StrPlanTermPPT", "PolicyInYear",
                  "PremiumAmount", "ActualCommission", "CommissionAmount", "Bonus", "UnratedPlan", "IsFilled", stored},
                 rows);
    receipt["NoOfRecords"] = QVariant();    // This wakes the totals, once for all lines.
}

void commission::Recheck(Row receipt)
{
    entity::RefuseChangedMeanwhile(receipt);    // The net amount is made of all others.
    if (!Db().IsInTransaction()) return;        // With thousands of lines the rest takes long, and only inside the save its answer lasts.
    const std::vector<Row> outdated = NoLongerPending(receipt);
    if (outdated.empty() && receipt.IsNew()) return;    // The save itself looks for the policies that new lines name.
    ledger::RefuseDeleted(Db(), "PolicyProposal", document::policyKey, KeysOf(receipt.Lines("CommissionDetail").Rows(), document::policyKey));
    if (outdated.empty()) return;
    const QString policy =
        Db().Value("select PolicyNo from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", outdated[0].Value(document::policyKey)}})
            .toString();
    throw DatabaseError{"Another user has entered the commission of Policy No " + policy + " for " + FormatDate(outdated[0].Date("DueDate")) +
                        ", or changed its premium. Please fill the pending commission again."};
}
