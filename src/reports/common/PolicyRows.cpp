/*
 * Supplies the SQL pieces from which policy queries are put together, and works on the rows that
 * they return. The pieces rely on the same short table names: FromPolicy or JoinPolicy brings in
 * p, t, i, h and g with the branch and address joins, and the column, rider and order texts refer
 * to these. OnTerms and OnTermsInForce then replace figures in a row with those of other terms, by
 * way of CopyWith, and the last functions turn columns into printed text.
 */
#include "reports/common/PolicyRows.h"
#include "core/MemberAddresses.h"
#include "core/Modes.h"
#include "core/NextPremium.h"
#include "core/People.h"
#include "core/PolicyBranch.h"
#include "plans/RiderNo.h"
#include "plans/Tariff.h"
#include "platform/system/Today.h"
#include "reports/common/Address.h"
#include "reports/common/Query.h"

namespace reports {
namespace {
// Header, plan and holder are inner joins, so a policy that lacks one of them drops out of the
// query. One without an agency stays, with nulls in the agency's columns.
const QString aroundPolicy = R"(
    join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
    join InsurancePlan as i on i.PlanInternalNo = p.PlanInternalNo
    join Member as h on h.MemberInternalNo = p.HolderInternalNo
    left join Agency as g on g.AgencyInternalNo = p.AgencyInternalNo)" +
                             JoinBranch("p", "g") + JoinAddresses("h");
}

QString FromPolicy(const QString& policies) { return " from " + policies + " as p" + aroundPolicy; }
QString JoinPolicy(const QString& to)
{
    return " join PolicyProposal as p on p.PolicyPropInternalNo = " + to + ".PolicyPropInternalNo" + aroundPolicy;
}

QString PolicyColumns(const QString& codeOf)
{
    return FamilyColumns() + R"(, p.PolicyPropInternalNo, p.HolderInternalNo, p.PlanInternalNo, p.AgencyInternalNo, p.PolicyNo, t.Date as DOC,
        i.PlanNo, p.Term, p.PremiumPayiTerm, p.Mode, p.ECS, p.SumAssured, p.AccidentAmount, p.Premium, p.Premium2, p.Premium2DOC, p.PolicyStatus,
        b.BranchNo, h.PrintName as HolderName, g.AgencyName, )" +
           nextPremium + " as NextPremium, " + codeOf + ".AgencyCode";
}

QString FamilyColumns()
{
    // A holder without a family gets his own key, negated, as family key: member 57 becomes -57.
    // With positive keys he can't fall into the group of family 57.
    return "coalesce(f.FamilyInternalNo, -h.MemberInternalNo) as FamilyInternalNo, coalesce(f.PrintName, h.PrintName) as FamilyName";
}

QString PolicyAddresses()
{
    return "coalesce(" + familyAddressee + ", h.PrintName) as FamilyAddressee, " + AddressColumns("Home", "Family") + ", " +
           AddressColumns("Letter", "Letter") + ", " + MobileOfMember() + " as Mobile";
}

// Most riders have an older and a new number.
static const std::pair<const char*, std::vector<int>> riderSums[] = {{"TermRiderAmount", {plans::termRider, plans::newTermRider}},
                                                                     {"CriticalIllnessSA", {plans::criticalIllness, plans::newCriticalIllness}},
                                                                     {"AccidentRiderSum", {plans::accidentRider}}};

// Makes one subquery for each entry of riderSums. max() keeps a policy with both the older and the
// newer rider on one row, with the larger sum, and gives null where no rider matches. The
// condition in which may refer to r and p.
QString RiderSums(const QString& which)
{
    QStringList columns;
    for (const auto& [name, riders] : riderSums) {
        QStringList numbers;
        for (const int rider : riders) numbers << QString::number(rider);
        columns << "(select max(r.SumAssured) from PolicyProposalRider as r where r.PolicyPropInternalNo = p.PolicyPropInternalNo "
                   "and RiderInternalNo in (" +
                       numbers.join(", ") + ") and " + which + ") as " + name;
    }
    return columns.join(", ");
}

// By name, then by key: two people of one name stay apart.
QString OrderOf(const QString& order, const QString& before)
{
    const QString holder = "h.Name, h.MemberInternalNo, ";
    // Area "A" sorts a missing town as 'Unknown', the word that AreaText prints, and ignores case.
    // An order that isn't listed here yields no group, so the rows go by policy number.
    const QHash<QString, QString> groups{{"F", "f.Name, f.FamilyInternalNo, " + holder},
                                         {"H", holder},
                                         {"A", "lower(coalesce(nullif(Letter.City, ''), 'Unknown')), " + holder},
                                         {"G", "g.AgencyName, p.AgencyInternalNo, "},
                                         {"N", "p.PlanInternalNo, "}};
    // OrderOf("H", "t.Date") gives " order by h.Name, h.MemberInternalNo, t.Date, p.PolicyNo,
    // p.PolicyPropInternalNo". The key at the end settles the order of equal policy numbers.
    return " order by " + groups.value(order) + (before.isEmpty() ? before : before + ", ") + "p.PolicyNo, p.PolicyPropInternalNo";
}

// Appends the copy to the row's own set, so the original keeps its values and the set grows by one
// row with each call.
Row CopyWith(Row row, const Values& changed)
{
    RecordSet& set = row.In();
    QStringList names;
    QVariantList values;
    for (int column = 0; column < set.columnCount(); ++column) {
        names << set.ColumnName(column);
        values << row.Value(names.back());
    }
    // The index goes straight into the list of values, so each changed name has to be a column of
    // the set.
    for (const auto& [name, value] : changed) values[set.ColumnIndex(name)] = value;
    set.Append(names, {values});
    return set.At(set.Count() - 1);
}

Row OnTerms(Row policy, const ledger::Terms& terms, QDate day)
{
    // A row that already shows these terms and this day's premium is returned itself, which keeps
    // the set from filling with equal copies.
    if (terms == ledger::TermsOf(policy) && terms.PremiumOn(day) == policy.Amount("NextPremium")) return policy;
    const auto amount = [](Money money) { return QVariant::fromValue(money); };
    // For mode "P" the paying term is kept from the row; for other modes it comes from the terms.
    // The columns named here must all be in the row's query.
    return CopyWith(policy, {{"PlanInternalNo", terms.plan},
                             {"PlanNo", plans::PlanRow(terms.plan).PlanNo},
                             {"Term", terms.term},
                             {"PremiumPayiTerm", terms.mode == "P" ? policy.Value("PremiumPayiTerm") : terms.payingYears},
                             {"Mode", terms.mode},
                             {"ECS", terms.ecs},
                             {"SumAssured", amount(terms.sumAssured)},
                             {"AccidentAmount", amount(terms.accidentAmount)},
                             {"NextPremium", amount(terms.PremiumOn(day))}});
}

std::vector<Row> OnTermsInForce(std::vector<Row> policies)
{
    const auto held = ledger::ReadTerms(Db(), KeysOf(policies, "PolicyPropInternalNo"));
    for (Row& policy : policies) {
        // The iterator is used unchecked: this relies on ReadTerms having an entry for each key
        // that it was given.
        const ledger::TermsHeld& terms = *held.constFind(policy.Int("PolicyPropInternalNo"));
        if (!terms.HaveChanged()) continue;
        plans::TPolicyDetail today{.DOC = policy.Date("DOC"), .AsOnDate = Today()};
        // Put has to run before the loop over riderSums, which reads today.Riders.
        terms.Put(today, Today(), policy.Text("PolicyStatus"));
        const ledger::Terms& inForce = terms.InForce(Today(), policy.Text("PolicyStatus")).terms;
        if (inForce != ledger::TermsOf(policy)) policy = OnTerms(policy, inForce, Today());
        // Sums are only ever lowered. A rider sold for 500000 that stands at 300000 today shows
        // 300000; if it stood at 700000, the row would keep 500000. Of several matching riders the
        // largest counts.
        for (const auto& [column, numbers] : riderSums) {
            Money most;
            for (const plans::TRider& rider : today.Riders)
                if (std::ranges::count(numbers, rider.RiderInternalNo)) most = std::max(most, rider.RiderSumAssured);
            if (policy.Amount(column) > most) policy[column] = QVariant::fromValue(most);
        }
    }
    return policies;
}

QString PlanText(Row policy) { return policy.Text("PlanNo") + '/' + policy.Text("Term") + '/' + policy.Text("PremiumPayiTerm"); }
QString ModeText(Row policy) { return GetModeName(policy.Text("Mode"), policy.Bit("ECS")); }

QString AgencyText(Row policy)
{
    const QString code = policy.Text("AgencyCode").trimmed();
    return code.isEmpty() ? "OTHERS" : code;
}

QString BranchAgencyText(Row policy) { return (policy.Has("BranchNo") ? policy.Text("BranchNo") + '/' : "") + AgencyText(policy); }
QString AreaText(Row policy) { return policy.Has("LetterCity") ? policy.Text("LetterCity") : "Unknown"; }

}
