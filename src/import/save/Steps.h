#pragma once
#include "import/WorkBook.h"
#include "import/save/Batch.h"
#include "ledger/Schedule.h"
#include "plans/Policy.h"

// The two halves of the save. Both run inside its transaction.
namespace importing {

// Agencies, families, members, and the new policies with their dues. Gives the keys of the book's members, 0 for those that are left out.
std::vector<int> SaveNewRows(const WorkBook& book, Batch& batch);
// Conversions, deposits and bounced cheques of stored policies, and the proposers that they lacked.
void SaveFupAndConversions(const WorkBook& book, const std::vector<int>& members, Batch& batch);
// Where the premium falls after the first year, files tell the one that is paid by then. The sum assured goes by the first.
ledger::Terms TermsOf(const TPolicyRecord& record);
// A new policy. Its accident cover and its option most files don't tell, but the plan, the sum and the premium do.
plans::TPolicyDetail PolicyOf(const TPolicyRecord& record, int holder);
// The stored policy on the terms of the file, with the cover, the option and the years of riders that follow from them.
plans::TPolicyDetail OnceRight(const PolicyChange& change);
// What such a policy costs by the tariff. None: there is no rate, or the client or a second life decides it, of which the source doesn't tell.
std::optional<Money> TariffPremium(const TPolicyRecord& record);
// A plan for several lives covers the life assured as its principal member. Nothing is added to the members that a policy has.
void InsurePrincipal(int policy, int holder, int plan, Money sum, Batch& batch);
// The claim by which a policy has ended. The insurer's files tell neither its day nor its amount: it stands on the first unpaid premium, that of a
// death on the last day on which the holder is known to have lived, with 0.
void AddClosingClaim(int policy, const TPolicyRecord& record, Batch& batch);

}
