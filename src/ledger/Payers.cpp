/*
 * For a set of policies, status and terms are read once; from these follows who pays on a due
 * date, and what is owed is cut into runs of dues with the same payer. Divide asks Of about each
 * due, and both rest on what the constructor stored. A policy that wasn't among its keys counts as
 * the client's.
 */
#include "ledger/Payers.h"
#include "core/PolicyStatus.h"
#include "platform/system/Today.h"

namespace ledger {

PremiumPayers::PremiumPayers(const QVariantList& keys)
{
    if (keys.isEmpty()) return;
    const QHash<int, TermsHeld> terms = ReadTerms(Db(), keys);
    RecordSet found(Db(), "select PolicyPropInternalNo, PolicyStatus from PolicyProposal where PolicyPropInternalNo in (:policies)");
    found.Open({{"policies", keys}});
    for (const Row& row : found.Rows()) {
        const int key = row.Int("PolicyPropInternalNo");
        policies[key] = {row.Text("PolicyStatus"), terms.value(key)};
    }
}

Payer PremiumPayers::Of(int key, QDate due) const
{
    const auto policy = policies.constFind(key);
    if (policy == policies.cend() || HasStoppedPaying(policy->status)) return Payer::Client;
    const auto payerOn = [&](QDate day) {
        const Terms& terms = policy->terms.On(day);
        if (terms.mode == "S") return Payer::Employer;
        return terms.mode == "E" || terms.ecs ? Payer::Bank : Payer::Client;
    };
    // What a bank or an employer has left open is the client's to pay once they collect no more: he has left his employer, or ended the bank's order.
    const Payer then = payerOn(due);
    return then == payerOn(std::max(due, Today())) ? then : Payer::Client;
}

std::vector<Share> PremiumPayers::Divide(int key, const plans::UnpaidPolicy& policy, const plans::Arrears& all) const
{
    plans::Arrears before;
    std::vector<Share> shares;
    for (size_t i = 0; i < all.Dues.size(); ++i) {
        const QDate day = all.Dues[i].Date;
        const Payer payer = Of(key, day);
        const bool isLast = i + 1 == all.Dues.size();
        if (!isLast && Of(key, all.Dues[i + 1].Date) == payer) continue;
        // Arrears up to the last due of a run, less those up to the run before, make the share.
        // With dues in March and April for the employer and in May for the client, the first share
        // is what stands at April, the second is all since then.
        const plans::Arrears owed = isLast ? all : plans::GetArrears(policy, day);
        Share& share = shares.emplace_back(payer, Terms(), owed.Since(before));
        share.terms = policies.value(key).terms.On(share.owed.Dues.front().Date);
        if (const plans::TDMPlan* plan = plans::FindPlan(share.terms.plan)) share.owed.GraceDays = plan->GetGraceDays(share.terms.mode);
        before = owed;
    }
    return shares;
}

}
