#include "reports/premiums/Dues.h"
#include "core/LookUps.h"
#include "reports/common/Address.h"
#include "reports/common/PolicyRows.h"

namespace reports {
namespace {

const QString inRange = "from PremiumDue where PremiumAmount > AdjustAmount and DueDate between :from and :to";
const QString firstUnpaid =
    "(select PolicyPropInternalNo, min(DueDate) as FUP from PremiumDue where PremiumAmount > AdjustAmount group by PolicyPropInternalNo) as u";

// By name, then by key: two people of one name stay apart.
QString OrderOf(const QString& order)
{
    const QString holder = "h.Name, h.MemberInternalNo, p.PolicyNo, d.DueDate";
    if (order == "F") return "f.Name, f.FamilyInternalNo, " + holder;
    if (order == "P") return "p.PolicyNo, h.Name";
    if (order == "A") return "lower(coalesce(nullif(l.City, ''), 'Unknown')), " + holder;
    if (order == "D") return "d.DueDate, h.Name, p.PolicyNo";
    return holder;
}

QString Sql(const DueChoice& choice)
{
    const QString dues = choice.each ? "select PolicyPropInternalNo, DueDate, PremiumAmount " + inRange
                                     : "select PolicyPropInternalNo, max(DueDate) as DueDate, max(PremiumAmount) as PremiumAmount " + inRange +
                                           " group by PolicyPropInternalNo";
    return "select d.DueDate, d.PremiumAmount, u.FUP, c.IsServiceTaxApplicable, " + PolicyColumns() + ", " + AddressColumns("a", "Family") + ", " +
           AddressColumns("l", "Letter") + " from (" + dues + ") as d join " + firstUnpaid + " on u.PolicyPropInternalNo = d.PolicyPropInternalNo" +
           JoinPolicy("d") + "{where} order by " + OrderOf(choice.order);
}

// What the tax is charged on, by policy: the premiums from the first unpaid one to the last that is charged.
QHash<int, std::vector<plans::Flow>> DuesOf(Values range, QDate last)
{
    range.push_back({"last", last});
    Query query;
    QHash<int, std::vector<plans::Flow>> all;
    for (const Row& due : query.Rows("select d.PolicyPropInternalNo, DueDate, PremiumAmount from " + firstUnpaid +
                                        " join PremiumDue as d on d.PolicyPropInternalNo = u.PolicyPropInternalNo "
                                        "where DueDate between u.FUP and :last and u.PolicyPropInternalNo in (select PolicyPropInternalNo " +
                                        inRange + ") order by DueDate",
                                    range))
        all[due.Int("PolicyPropInternalNo")].push_back({due.Date("DueDate"), due.Amount("PremiumAmount")});
    return all;
}

plans::UnpaidPolicy PolicyOf(Row row, const DueChoice& choice)
{
    plans::UnpaidPolicy policy;
    policy.PlanInternalNo = row.Int("PlanInternalNo");
    policy.DOC = row.Date("DOC");
    policy.FUP = row.Date("FUP");
    policy.AsOnDate = choice.asOn;
    policy.Term = row.Int("Term");
    policy.PremiumPayingTerm = row.Int("PremiumPayiTerm");
    policy.Mode = row.Text("Mode");
    policy.Premium = row.Amount("Premium");
    policy.Premium2 = row.Amount("Premium2");
    policy.Premium2DOC = row.Date("Premium2DOC");
    policy.IsTaxed = row.Bit("IsServiceTaxApplicable");
    policy.TaxDate = choice.taxedWhenDue ? row.Date("DueDate") : choice.taxedOn;
    return policy;
}

}

std::vector<DueRow> FindDues(Query query, const DueChoice& choice)
{
    const Values range{{"from", choice.from.isValid() ? choice.from : QDate(1900, 1, 1)}, {"to", choice.to}};
    const auto dues = DuesOf(range, std::max(choice.to, choice.upTo));
    plans::ArrearsBook arrears(Db());
    std::vector<DueRow> rows;
    for (const Row& row : query.Rows(Sql(choice), range)) {
        plans::UnpaidPolicy policy = PolicyOf(row, choice);
        policy.Dues = dues.value(row.Int("PolicyPropInternalNo"));
        const bool changed = policy.Premium2 > 0 && policy.Premium2DOC.isValid() && policy.FUP >= policy.Premium2DOC;
        rows.push_back({.policy = row.Int("PolicyPropInternalNo"),
                        .holder = row.Int("HolderInternalNo"),
                        .family = row.Int("FamilyInternalNo"),
                        .policyNo = row.Text("PolicyNo"),
                        .holderName = row.Text("HolderName"),
                        .familyName = row.Text("FamilyName"),
                        .area = row.Has("LetterCity") ? row.Text("LetterCity") : "Unknown",
                        .familyAddress = AddressLines(row, "Family"),
                        .letterAddress = AddressLines(row, "Letter"),
                        .planText = PlanText(row),
                        .mode = ModeText(row),
                        .agency = AgencyText(row),
                        .branchAgency = BranchAgencyText(row),
                        .mobile = row.Text("Mobile"),
                        .commencement = policy.DOC,
                        .fup = policy.FUP,
                        .due = row.Date("DueDate"),
                        .sumAssured = row.Amount("SumAssured"),
                        .premium = changed ? policy.Premium2 : policy.Premium,
                        .dueAmount = row.Amount("PremiumAmount"),
                        .owed = arrears.Of(policy, choice.chargesAll ? choice.upTo : row.Date("DueDate"), choice.upTo)});
    }
    return rows;
}

QVariantList HolderList(const std::vector<DueRow>& rows, QDate DueRow::*dueDate)
{
    QHash<int, const DueRow*> last;    // it has all instalments
    for (const DueRow& row : rows) last[row.policy] = &row;
    const auto amount = [](Money money) { return QVariant::fromValue(money); };
    QVariantList holders;
    for (const DueRow& row : rows) {
        if (last[row.policy] != &row) continue;
        holders << QVariantMap{{"MemberInternalNo", row.holder},
                               {"HolderName", row.holderName},
                               {"MobileNo", GetMemberMobileNo(row.holder)},
                               {"PolicyPropInternalNo", row.policy},
                               {"PolicyNo", row.policyNo},
                               {"DueDate", row.*dueDate},
                               {"Premium", amount(row.premium)},
                               {"TotalPremiumWithoutTax", amount(row.owed.Premiums)},
                               {"LateFee", amount(row.owed.LateFee)},
                               {"ServiceTax", amount(row.owed.ServiceTax)},
                               {"LateFeeServiceTax", amount(row.owed.LateFeeServiceTax)},
                               {"TotalGST", amount(row.owed.ServiceTax + row.owed.LateFeeServiceTax)},
                               {"NetAmount", amount(row.owed.Total())}};
    }
    return holders;
}

namespace due {
namespace {
Column Owed(const QString& caption, const std::function<Money(const plans::Arrears&)>& figure)
{
    return {caption, [figure](const DueRow& row) { return figure(row.owed); }, "#,0", print::Add::OncePerKey};
}
}

const Column area{"Area", &DueRow::area};
const Column holder{"Name Of Policy Holder", &DueRow::holderName};
const Column policyNo{"Policy No", &DueRow::policyNo};
const Column commencement{"Comm Date", &DueRow::commencement};
const Column plan{"P/T/PT", &DueRow::planText};
const Column mode{"Md", &DueRow::mode};
const Column sumAssured{"Sum Assured", &DueRow::sumAssured, "#,0"};
const Column premium{"Premium", &DueRow::premium, "#,0"};
const Column fup{"FUP Date", &DueRow::fup};
const Column date{"Due Date", &DueRow::due};
const Column pending{"Prem Pend", [](const DueRow& row) { return row.owed.Count; }};
const Column graceDays{"Grace Days", [](const DueRow& row) { return row.owed.GraceDays; }};
const Column lateFee = Owed("Late Fee", &plans::Arrears::LateFee);
const Column validUpto{"Late Fee Valid Upto", [](const DueRow& row) { return row.owed.ValidUpto; }};
const Column tax = Owed("G.S.T.|Prem.", &plans::Arrears::ServiceTax);
const Column feeTax = Owed("G.S.T.|Late F.", &plans::Arrears::LateFeeServiceTax);
const Column taxes = Owed("G.S.T.", [](const plans::Arrears& owed) { return owed.ServiceTax + owed.LateFeeServiceTax; });
const Column amount = Owed("Due Amount", &plans::Arrears::Total);
const Column agency{"Agency", &DueRow::agency};
const Column branchAgency{"Br-Ag", &DueRow::branchAgency};
const Column mobile{"Mobile No", &DueRow::mobile};
}

}
