#include "core/Modes.h"
#include "ledger/Records.h"

namespace ledger {
namespace {
// Older books have deposits of general insurers' policies without any due. The last of them paid the premium nearest to its day, unless the reminder
// was moved on further by hand.
QDate FirstDueWithout(Row policy, const std::vector<Row>& deposits, size_t paid)
{
    const QString mode = policy.Text("Mode");
    QDate next = policy.Date("LastUnPaidPremium");
    if (!next.isValid()) return next;
    for (const QDate reminder = next; const Row& deposit : deposits)
        next = std::max(next, AddOneInstalment(mode, GetNearestDueDate(mode, reminder, deposit.Date("Date"))));
    return next.addMonths(-int(paid) * GetModeMonths(mode));
}

// A general insurer's policy is renewed year after year: once its own premiums are paid, that of the next year falls due on the day of its reminder.
void FollowRenewals(Row policy, const std::vector<Row>& deposits, Belongings& dues, std::vector<Row>& rows)
{
    const QString mode = policy.Text("Mode");
    if (!IsGeneralInsurance(policy) || mode == "P" || !GetModeMonths(mode)) return;
    size_t paid = 0;
    for (const Row& deposit : deposits) paid += size_t(deposit.Int("NoOfInstallment"));
    const QDate end = OwnPremiumsEnd(policy.Date("Date"), policy.Int("PremiumPayiTerm"));
    const auto isRenewal = [&](Row due) { return end.isValid() && due.Date("DueDate") >= end; };
    for (; rows.size() > paid + 1 && isRenewal(rows.back()); rows.pop_back()) dues.Remove(rows.back());
    QDate lastPaidOn;
    for (const Row& deposit : deposits) lastPaidOn = std::max(lastPaidOn, deposit.Date("Date"));
    const auto nextAfter = [&](Row due) {
        return AddOneInstalment(mode, mode == "Y" ? RenewalPaid(due.Date("DueDate"), lastPaidOn) : due.Date("DueDate"));
    };
    // The day of the deposit may have been put right.
    if (paid && rows.size() == paid + 1 && isRenewal(rows.back())) rows.back()["DueDate"] = nextAfter(rows[paid - 1]);
    while (rows.size() <= paid) {
        const QDate day = rows.empty()          ? FirstDueWithout(policy, deposits, paid)
                          : rows.size() == paid ? nextAfter(rows.back())
                                                : AddOneInstalment(mode, rows.back().Date("DueDate"));
        if (!day.isValid()) return;
        rows.push_back(dues.Add({{"OtherPolicyInternalNo", policy.Value("OtherPolicyInternalNo")},
                                 {"OtherPolicyPremiumInternalNo", dues.Base().GetNextId("OtherPolicyPremium")},
                                 {"DueDate", day},
                                 {"Premium", policy.Value("Premium")}}));
    }
}
}

bool IsGeneralInsurance(Row policy) { return policy.Text("CompanyShortName") == "GIC"; }

QDate OwnPremiumsEnd(QDate commencement, int payingYears) { return commencement.addYears(payingYears).addDays(-3); }

QDate RenewalPaid(QDate due, QDate paidOn)
{
    constexpr int paidEarly = 45;    // as many days as the home page looks ahead
    QDate renewal = due;
    if (due.isValid() && paidOn.isValid())
        for (int years = 1; due.addYears(years) <= paidOn.addDays(paidEarly); ++years) renewal = due.addYears(years);
    return renewal;
}

void PostOtherPremiums(Database& db, const Keys& otherPolicies)
{
    const auto byDate = [](std::vector<Row> rows, Name date) {
        std::stable_sort(rows.begin(), rows.end(), [&](Row a, Row b) { return a.Date(date) < b.Date(date); });
        return rows;
    };
    db.Transaction([&] {
        for (const Keys& some : InParts(otherPolicies, 200)) {
            const auto read = [&](const QString& table) { return std::make_unique<Belongings>(db, table, "OtherPolicyInternalNo", some); };
            const auto policies = read("OtherPolicy"), deposits = read("OtherPremiumDeposit"), dues = read("OtherPolicyPremium");
            for (int i = 0; i < policies->Count(); ++i) {
                const Row policy = policies->At(i);
                const int key = policy.Int("OtherPolicyInternalNo");
                std::vector<Row> rows = byDate(dues->Of(key), "DueDate");
                FollowRenewals(policy, deposits->Of(key), *dues, rows);
                auto due = rows.begin();
                for (const Row& deposit : byDate(deposits->Of(key), "Date"))
                    for (int n = deposit.Int("NoOfInstallment"); n > 0 && due != rows.end(); --n, ++due)
                        (*due)["OtherPremiumDepositInternalNo"] = deposit.Value("OtherPremiumDepositInternalNo");
                if (due != rows.end())
                    policy["LastUnPaidPremium"] = due->Date("DueDate");
                else if (!rows.empty())    // without dues the date stays as typed
                    policy["LastUnPaidPremium"] =
                        policy.Text("Mode") == "P" ? QDate() : AddOneInstalment(policy.Text("Mode"), rows.back().Date("DueDate"));
                for (; due != rows.end(); ++due) (*due)["OtherPremiumDepositInternalNo"] = QVariant();
            }
            Write(db, {dues.get(), policies.get()});
        }
    });
}

}
