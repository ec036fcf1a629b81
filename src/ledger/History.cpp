#include "ledger/Follow.h"
#include "ledger/Posting.h"

namespace ledger {

// A value that no period has is one that was put right on the policy.
Pensions::Pensions(Row policy, const std::vector<Row>& periods)
{
    const auto in = [](Row terms) {
        const bool isKnown = !terms.Value("Annuity").isNull();
        return Pension{terms.Int("Term"), terms.Amount("SumAssured"), isKnown ? std::optional(terms.Amount("Annuity")) : std::nullopt};
    };
    const Pension own = in(policy);
    for (const Row& period : periods) known.push_back(in(period));
    if (std::ranges::find(known, own) != known.end()) return;
    std::erase_if(known, [&](const Pension& pension) { return pension.term == own.term; });
    known.push_back(own);
}

QVariant Pensions::On(const Terms& terms) const
{
    const auto isOfTerm = [&](const Pension& pension) { return pension.term == terms.term; };
    const auto isSame = [&](const Pension& pension) { return isOfTerm(pension) && pension.sum == terms.sumAssured; };
    auto found = std::ranges::find_if(known, isSame);
    const bool hasOtherSum = found == known.end();
    if (hasOtherSum) found = std::ranges::find_if(known, isOfTerm);
    if (found == known.end() || !found->annuity) return {};
    const bool grows = hasOtherSum && found->sum > 0 && terms.sumAssured > 0;
    return QVariant::fromValue(grows ? Money::MulDiv(*found->annuity, terms.sumAssured, found->sum) : *found->annuity);
}

void KeepHistory(RecordSet& set, Row policy, const std::vector<Row>& stored, const std::vector<Row>& conversions, const Schedule& made)
{
    std::map<int, Row> left;
    for (const Row& row : stored) left[row.Int("ConversionInternalNo")] = row;
    for (size_t i = 0; i < conversions.size(); ++i) {
        const QVariant key = conversions[i].Value("ConversionInternalNo");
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
        row["ApplicableTo"] = from.addDays(-1);
    }
    for (const auto& [key, row] : left) set.Remove(row);
}

}
