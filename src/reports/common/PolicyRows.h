#pragma once
#include "core/PolicyStatus.h"
#include "ledger/TermsHeld.h"
#include "platform/data/RecordSet.h"

// What all reports on policies read and print of them.
namespace reports {

// The policy p with its header t, plan i, agency g and branch b, and the holder h with his addresses (JoinAddresses).
QString FromPolicy(const QString& policies = "PolicyProposal");
// The same, joined to a row `to` that has its PolicyPropInternalNo.
QString JoinPolicy(const QString& to);
// Of these: PolicyNo and the policy's figures, DOC, HolderName, FamilyName, and the keys of policy, holder and family. Papers show the
// NextPremium; Premium is the one that was agreed first. The agency code is the agency's (g) or the one written on the policy (p).
QString PolicyColumns(const QString& codeOf = "g");
// FamilyInternalNo and FamilyName of the holder. One without a family, who was entered as a prospect, stands for his own.
QString FamilyColumns();
// The addresses that AddressLines reads as "Family" and "Letter", and the holder's Mobile. A query without them reads no addresses at all.
QString PolicyAddresses();
// TermRiderAmount, CriticalIllnessSA and AccidentRiderSum: the sums for which p was sold with such riders r; null without one.
QString RiderSums(const QString& which = "1 = 1");
// What "order by" begins with for the groups of F families, H holders, A areas, G agencies and N plans. All end with the policy number,
// and with `before` ahead of that.
QString OrderOf(const QString& order, const QString& before = {});

// The same row for a line that speaks of another day: with the terms of that day where conversions have changed them. The policy's own row has those
// of its first unpaid premium.
Row OnTerms(Row policy, const ledger::Terms& terms, QDate day);
Row CopyWith(Row row, const Values& changed);    // in the same set
// For papers that tell what policies cover, and nothing of their next premiums: all on the terms that are in force today. The rows have RiderSums.
std::vector<Row> OnTermsInForce(std::vector<Row> policies);

// Of a row with these columns:
QString PlanText(Row policy);            // 814/20/20
QString ModeText(Row policy);            // Yly(E)
QString AgencyText(Row policy);          // 0318427 or OTHERS
QString BranchAgencyText(Row policy);    // 962/0318427
QString AreaText(Row policy);            // The town where the holder gets letters.

}
