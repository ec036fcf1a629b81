#include "core/Amounts.h"
#include "ledger/Follow.h"
#include "ledger/Posting.h"

namespace ledger {
namespace {
// What a pension pays grows and shrinks with its sum, and is what it was once that comes back: the paisa that dividing has cut is no part of it.
Money AnnuityOf(Money sum, Money before, Money annuity)
{
    if (sum == before || sum <= 0 || before <= 0) return annuity;
    const Money exact = Money::MulDiv(annuity, sum, before), paise = RoundAmount(exact * 100) / 100;
    return exact - paise < 0.001 && paise - exact < 0.001 ? paise : exact;
}

// The policy has the terms of today, and other conversions may come before this one. What a pension pays after another term is not known.
QVariant AnnuityOn(const Terms& terms, Row policy)
{
    if (!policy.Has("Annuity")) return policy.Value("Annuity");
    if (terms.term != policy.Int("Term")) return {};
    return QVariant::fromValue(AnnuityOf(terms.sumAssured, policy.Amount("SumAssured"), policy.Amount("Annuity")));
}

// The pension before the last conversion, which may be gone now.
struct PensionBefore {
    int term = 0;
    Money sum{};
    QVariant annuity{};
    bool isNoted = false;    // Conversions of older books left the pension as it was, and so does their end. Their rows have no mark ECS either.
};

void FollowPension(Row policy, const PensionBefore& before, const Terms& now)
{
    if (!before.isNoted) return;
    const bool hasOtherTerm = policy.Int("Term") != now.term;
    if (hasOtherTerm)    // Nobody knows yet what a pension pays that begins on another day. It can be entered in the policy.
        policy["Annuity"] = before.term == now.term ? before.annuity : QVariant();
    if (policy.Has("Annuity"))
        policy["Annuity"] = AnnuityOf(now.sumAssured, hasOtherTerm ? before.sum : policy.Amount("SumAssured"), policy.Amount("Annuity"));
}
}

void KeepHistory(RecordSet& set, Row policy, const std::vector<Row>& stored, const std::vector<Row>& conversions, const Schedule& made)
{
    std::map<int, Row> left;
    PensionBefore last;
    const auto pensionIn = [](Row row) {
        return PensionBefore{row.Int("Term"), row.Amount("SumAssured"), row.Value("Annuity"), !row.Value("ECS").isNull()};
    };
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
            row["ECS"] = KeepsEcs(policy.Bit("ECS"), policy.Text("Mode"), before.mode);
            row["Annuity"] = AnnuityOn(before, policy);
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
        last = pensionIn(row);
    }
    for (const auto& [key, row] : left) {
        last = pensionIn(row);
        set.Remove(row);
    }
    FollowPension(policy, last, made.Now());
}

}
