/*
 * Joins pending proposals to the policies that were issued for them, and carries over what the
 * files don't tell. ConfirmProposals reads all likely pairs in one query, best matches first, and
 * accepts a pair if neither its proposal nor its policy has been used. Take then copies single
 * columns by updates that run at once, while CopyRows queues riders and insured holders in the
 * batch, which is written at the end. The issued policies must be in the database by then, since
 * the query looks for them there.
 */
#include "import/save/Steps.h"
#include "platform/data/RecordSet.h"

namespace importing {
namespace {
// The policy's columns of which the files tell nothing, and the proposal's name for them where that is another.
using Columns = std::vector<std::pair<QString, QString>>;
const Columns untold{{"AccidentAmount", {}}, {"CashOption", {}},       {"AnnuityOptionInternalNo", {}}, {"AnnuityMode", {}},
                     {"Annuity", {}},        {"HandicapChildAge", {}}, {"SurvivalBenefitOption", {}},   {"AgeProof", {}},
                     {"EmployeeCode", {}},   {"PaysheetCode", {}}};
// Kept apart from the others, as these columns are taken together or not at all.
const Columns ofNominee{{"Nominee", {}}, {"AgeOfNominee", "NomineeAge"}, {"RelationWithNominee", "NomineeRelationWithHolder"}, {"Appointee", {}}};

// Each column is overwritten without a look at what the policy has, even by an empty value.
// Callers decide beforehand whether the proposal's word counts.
void Take(Row proposal, int policy, const Columns& columns)
{
    for (const auto& [column, there] : columns)
        Db().Run("update PolicyProposal set " + column + " = :value where PolicyPropInternalNo = :policy",
                 {{"value", proposal.Value(there.isEmpty() ? column : there)}, {"policy", policy}});
}

void CopyRows(Row proposal, int policy, const QString& kind, const QStringList& columns, Batch& batch)
{
    // The names follow from the kind: Rider reads ProposalRider and writes PolicyProposalRider,
    // whose key is PolicyProposalRiderInternalNo.
    const QString source = "Proposal" + kind, table = "Policy" + source;
    RecordSet rows(Db(), "select * from " + source + " where ProposalInternalNo = :proposal order by " + source + "InternalNo");
    rows.Open({{"proposal", proposal.Value("ProposalInternalNo")}});
    // Rows of the policy give way only if the proposal has some of its own. The delete runs at
    // once and the new rows come later with the batch, so it can't hit them.
    if (rows.Count()) Db().Run("delete from " + table + " where PolicyPropInternalNo = :policy", {{"policy", policy}});
    for (const Row& row : rows.Rows()) {
        Values values{{"PolicyPropInternalNo", policy}, {table + "InternalNo", batch.NextKey(table)}};
        for (const QString& column : columns) values.push_back({column, row.Value(column)});
        batch.Add(table, values);
    }
}
}

void ConfirmProposals(const ledger::Keys& issued, Batch& batch)
{
    // Equal premiums sort first, since the comparison gives 0 for them. If proposals of 500 and
    // 600 meet policies of 600 and 500, the two pairs of equal premium are taken, and the crossed
    // pairs that follow find both sides used.
    RecordSet pending(Db(), "select o.*, p.PolicyPropInternalNo as Issued, p.Nominee as Registered, t.Date from Proposal o "
                            "join PolicyProposal p on p.HolderInternalNo = o.HolderInternalNo and p.PlanInternalNo = o.PlanInternalNo "
                            "and p.Term = o.Term and p.SumAssured = o.SumAssured "
                            "join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                            "where o.PolicyPropInternalNo is null and o.DepositDate is not null and o.BackDating is not null "
                            "order by p.Premium <> o.Premium, o.ProposalNo, p.PolicyPropInternalNo");
    pending.Open();
    ledger::Keys confirmed, complete;    // Of several alike, those of one premium belong together.
    for (const Row& proposal : pending.Rows()) {
        const int key = proposal.Int("ProposalInternalNo"), policy = proposal.Int("Issued");
        // Many clients buy the same again each year.
        const bool isAnother = std::abs(proposal.Date("BackDating").daysTo(proposal.Date("Date"))) > 92;
        // The insert must stand last. It marks the policy as used, and a pair refused for another
        // reason would otherwise block the policy for the proposal that does fit.
        if (isAnother || !issued.contains(policy) || confirmed.contains(key) || !complete.insert(policy).second) continue;
        confirmed.insert(key);
        // The link also takes the proposal out of the query above, so a later import doesn't
        // confirm it again.
        Db().Run("update Proposal set PolicyPropInternalNo = :policy where ProposalInternalNo = :key", {{"policy", policy}, {"key", key}});
        Take(proposal, policy, untold);
        // Files name a proposer for some children only. Else the policy has none, or its holder.
        if (proposal.Has("ProposerInternalNo"))
            Db().Run("update PolicyProposal set ProposerInternalNo = :proposer where PolicyPropInternalNo = :policy "
                     "and coalesce(ProposerInternalNo, HolderInternalNo) = HolderInternalNo",
                     {{"proposer", proposal.Value("ProposerInternalNo")}, {"policy", policy}});
        // What the insurer has registered holds.
        const QString registered = proposal.Text("Registered");
        // With no nominee registered, or the same name in other capitals, the age, relation and
        // appointee of the proposal fit. With another name they would describe the wrong person.
        if (registered.isEmpty() || registered.compare(proposal.Text("Nominee"), Qt::CaseInsensitive) == 0) Take(proposal, policy, ofNominee);
        CopyRows(proposal, policy, "Rider", {"HolderInternalNo", "RiderInternalNo", "Term", "PremiumPayingTerm", "SumAssured", "Premium"}, batch);
        CopyRows(proposal, policy, "Holder", {"HolderInternalNo", "Relationship", "SumAssured"}, batch);
        batch.tables << "Proposal";
    }
    batch.Write();
}

}
