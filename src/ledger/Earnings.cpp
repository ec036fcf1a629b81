#include "ledger/Earnings.h"
#include "core/Modes.h"
#include "ledger/Follow.h"
#include "ledger/TermsHeld.h"
#include "plans/premium/Commission.h"
#include <stdexcept>

namespace ledger {
namespace {
// The lines of these policies on all commission bills.
class Lines : public RecordSet {
public:
    Lines(Database& db, const Keys& policies)
        : RecordSet(db,
                    "select l.*, t.Date as DOC, d.PremiumAmount from CommissionDetail as l "
                    "join InsuranceTransaction as t on t.TransactionInternalNo = l.PolicyPropInternalNo "
                    "left join PremiumDue as d on d.PolicyPropInternalNo = l.PolicyPropInternalNo and d.DueDate = l.DueDate "
                    "where l.PolicyPropInternalNo in (:policies)",
                    "CommissionDetail"),
          terms(ReadTerms(db, List(policies)))
    {
        Open({{"policies", List(policies)}});
    }

    std::optional<Earning> EarningOf(Row line) const
    {
        const QDate begun = line.Date("DOC"), due = line.Date("DueDate");
        if (!begun.isValid() || !due.isValid() || due < begun) return {};
        const Terms then = terms.value(line.Int("PolicyPropInternalNo")).On(due);
        const QVariant& premium = line.Value("PremiumAmount");    // Those paid before the policy was entered have no due.
        return EarningOn(then, PolicyYearOf(begun, due), premium.isNull() ? then.PremiumOn(due) : premium.value<Money>());
    }

private:
    QHash<int, TermsHeld> terms;
};

// Whether the row may change what premiums earn that are billed already. A new deposit pays on the terms that hold.
bool ConcernsTerms(Row row)
{
    const QString table = row.Table();
    if (table == "InsuranceTransaction") return row.Text("Type") == "POL" && !row.IsNew() && Touched(row, "Date");
    return table == "Conversion" || (!row.IsNew() && (table == "PolicyProposal" || table == "PremiumDeposit"));
}

// Undoes in the database what a save has changed there in this row.
void TakeBack(Database& db, Row row)
{
    QStringList changes, keys;
    Values values;
    for (const ColumnInfo& column : Schema::Get().Find(row.Table())->columns) {
        if (row.In().ColumnIndex(column.name) < 0 || !(column.key || row.Changed(column.name))) continue;
        (column.key ? keys : changes) << Schema::Sql(column.name) + " = :" + column.name;
        values.emplace_back(column.name, row.Before(column.name));
    }
    if (!changes.isEmpty()) db.Run("update " + row.Table() + " set " + changes.join(", ") + " where " + keys.join(" and "), values);
}
}

std::optional<Earning> EarningOn(const Terms& terms, int policyYear, Money premium)
{
    const auto* rate = plans::FindCommissionRate(terms.plan, terms.mode, terms.payingYears, policyYear);
    return rate ? std::optional(Earning{Percent(premium, rate->Percentage), rate->BonusRate}) : std::nullopt;
}

BilledEarnings::BilledEarnings(Database& db, const Keys& policies) : db(db) { Read(policies); }

// The database shows the former terms only while they are read.
BilledEarnings::BilledEarnings(Database& db, const std::vector<Row>& written) : db(db)
{
    std::vector<Row> rows = written;
    std::erase_if(rows, [](const Row& row) { return !ConcernsTerms(row); });
    Keys policies;
    for (const Row& row : rows)
        if (row.Table() == "InsuranceTransaction")
            policies.insert(row.Int("TransactionInternalNo"));
        else
            policies.merge(Keys{row.Before("PolicyPropInternalNo").toInt(), row.Int("PolicyPropInternalNo")});
    if (!policies.empty())
        policies = db.Column<Keys>("select distinct PolicyPropInternalNo from CommissionDetail where PolicyPropInternalNo in (:policies)",
                                   {{"policies", List(policies)}});
    if (policies.empty()) return;
    std::exception_ptr failure;
    db.Attempt([&] {
        try {
            for (const Row& row : rows)    // What follows from other documents is kept, and has not been posted yet.
                if (row.Table() == "PolicyProposal" || row.Table() == "InsuranceTransaction") TakeBack(db, row);
            Read(policies);
        } catch (...) {
            failure = std::current_exception();
        }
        throw std::runtime_error("The rows were taken back only to be read");
    });
    if (failure) std::rethrow_exception(failure);
}

void BilledEarnings::Read(const Keys& policies)
{
    billed = policies;
    if (billed.empty()) return;
    Lines lines(db, billed);
    for (const Row& line : lines.Rows()) earned[line.Int("CommissionDetailInternalNo")] = lines.EarningOf(line);
}

// What was received stays. A bonus that was worked out on it follows the new rate, if there is one, and a typed one stays, too.
void BilledEarnings::Follow() const
{
    if (earned.empty()) return;
    Lines lines(db, billed);
    for (const Row& line : lines.Rows()) {
        const auto before = earned.find(line.Int("CommissionDetailInternalNo"));
        const std::optional<Earning> now = lines.EarningOf(line);
        if (before == earned.end() || before->second == now) continue;
        line["ActualCommission"] = InPaise(now.value_or(Earning()).commission);
        const auto bonus = [&](const Earning& earning) { return InPaise(line.Amount("CommissionAmount") * earning.bonusRate); };
        if (now && line.Amount("Bonus") == bonus(before->second.value_or(Earning()))) line["Bonus"] = bonus(*now);
    }
    Write(db, {&lines});
}

}
