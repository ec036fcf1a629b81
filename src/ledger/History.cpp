/*
 * Keeps one row per conversion with the terms that held before it. Rows are matched by the
 * conversion's key, so a second run rewrites them and adds none.
 */
#include "ledger/Follow.h"
#include "ledger/Posting.h"

namespace ledger {

void KeepHistory(RecordSet& set, Row policy, const std::vector<Row>& stored, const std::vector<Row>& conversions, const Schedule& made)
{
    std::map<int, Row> left;
    for (const Row& row : stored) left[row.Int("ConversionInternalNo")] = row;
    for (size_t i = 0; i < conversions.size(); ++i) {
        const QVariant key = conversions[i].Value("ConversionInternalNo");
        // Both lists are read by one index, so `made.before` needs an entry for every conversion.
        const Terms& before = made.before[i];
        const auto known = left.extract(key.toInt());
        const Row row = known ? known.mapped() : set.Add();
        if (!known) {
            row["ConversionInternalNo"] = key;
            row["PolicyPropInternalNo"] = policy.Value("PolicyPropInternalNo");
            TakeNominee(policy, row, conversions[i]);
        }
        const QDate from = conversions[i].Date("ApplicableFrom");
        row["PlanInternalNo"] = before.plan;
        row["Term"] = before.term;
        row["PremiumPayingTerm"] = before.payingYears;
        row["Mode"] = before.mode;
        row["SumAssured"] = before.sumAssured;
        row["AccidentAmount"] = before.accidentAmount;
        row["Premium"] = before.PremiumOn(from);
        // The old terms end the day before the new ones apply: from 1 April gives 31 March.
        row["ApplicableTo"] = from.addDays(-1);
    }
    // These belong to conversions that are no longer there.
    for (const auto& [key, row] : left) set.Remove(row);
}

}
