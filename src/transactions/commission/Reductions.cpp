/*
 * Guards the reductions of a commission bill: commission taken back for a premium, and instalments
 * deducted for an agency's advances. Both handlers query what may be chosen, offer it as
 * suggestions and fill the descriptive columns of the row from the database.
 */
#include "core/LookUps.h"
#include "platform/data/Show.h"
#include "transactions/PolicyDocument.h"
#include "transactions/commission/CommissionRules.h"

using namespace entity;
using document::policyKey;

namespace commission {
namespace {
// Commission can be taken back for a premium that has earned it and has no recovery yet, whether it is paid now or has a due at all.
void FollowRecoveredPolicy(Row recovery)
{
    const Values of{{"policy", recovery.Int(policyKey)}, {"own", recovery.Int("CommissionRecoveryInternalNo")}};
    // A date belongs to its policy, so it is dropped only when the policy changes; otherwise the
    // entered date stays.
    if (recovery.Woke(policyKey)) {
        RefuseOtherAgencies(recovery);
        recovery["DueDate"] = QVariant();
    }
    recovery["Name"] = GetMemberName(GetPolicyHolder(recovery.Int(policyKey)));
    // The row's own stored recovery is not subtracted, so its date remains among the choices when
    // it is edited.
    QSqlQuery dues = Db().Run("select DueDate from CommissionDetail where PolicyPropInternalNo = :policy "
                              "except select DueDate from CommissionRecovery where PolicyPropInternalNo = :policy "
                              "and CommissionRecoveryInternalNo <> :own order by 1",
                              of);
    const std::vector<Row> lines = recovery.In().Rows();
    Codes choices;
    while (dues.next()) {
        const QDate due = Normal(Type::Date, dues.value(0)).toDate();
        // Other rows of this bill may not be stored yet, so the query can't know them. If one
        // already takes back 1 May for this policy, 1 May is not offered again.
        const auto takesBack = [&](Row other) {
            return other != recovery && other.Int(policyKey) == recovery.Int(policyKey) && other.Date("DueDate") == due;
        };
        if (std::ranges::none_of(lines, takesBack)) choices.push_back({FormatDate(due), due});
    }
    recovery.Suggest("DueDate", choices);
}

void OfferAdvances(Row deduction)
{
    RecordSet advances(Db(), "select v.AgencyAdvanceInternalNo, k.Name, t.Date, v.PrincipalInInstallment, v.Interest from AgencyAdvance v "
                             "join Advance k on k.AdvanceInternalNo = v.AdvanceInternalNo "
                             "join InsuranceTransaction t on t.TransactionInternalNo = v.AgencyAdvanceInternalNo "
                             "where v.AgencyInternalNo = :agency or v.AgencyAdvanceInternalNo = :own order by k.Name, t.Date");
    // The advance stored with this deduction is always included, so an old row keeps its choice
    // even if the agency no longer matches.
    advances.Open({{"agency", deduction.In("Commission").Int("AgencyInternalNo")}, {"own", deduction.Before("AgencyAdvanceInternalNo").toInt()}});
    Codes choices;
    for (const Row& advance : advances.Rows())
        choices.push_back({advance.Text("Name") + "   " + FormatDate(advance.Date("Date")), advance.Value("AgencyAdvanceInternalNo")});
    deduction.Suggest("AgencyAdvanceInternalNo", choices);
    const Row chosen = advances.Find({{"AgencyAdvanceInternalNo", deduction.Int("AgencyAdvanceInternalNo")}});
    // An empty choice is allowed and clears the three columns below; a key outside the list is
    // refused.
    Refuse(!chosen && deduction.Has("AgencyAdvanceInternalNo"), "This advance belongs to another agency", "AgencyAdvanceInternalNo");
    deduction["LoanDate"] = chosen.Value("Date");
    deduction["Principal"] = chosen.Value("PrincipalInInstallment");
    deduction["Interest"] = chosen.Value("Interest");
}
}

std::vector<Rule> ReductionRules()
{
    return {{{"CommissionRecovery.PolicyPropInternalNo"}, FollowRecoveredPolicy}, {{"CommissionDeduction"}, OfferAdvances}};
}

}
