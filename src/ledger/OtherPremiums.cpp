#include "core/Modes.h"
#include "ledger/Follow.h"
#include "ledger/Renewals.h"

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

// The due of a renewal goes with its deposit, unless it is open again: with a later one paid, or the commencement moved on, it isn't.
void DropDeletedRenewals(const Renewals& renewals, const std::vector<Row>& deposits, Belongings& dues, std::vector<Row>& rows)
{
    const auto isPaid = [&](Row due) {
        return std::ranges::any_of(
            deposits, [&](Row deposit) { return deposit.Int("OtherPremiumDepositInternalNo") == due.Int("OtherPremiumDepositInternalNo"); });
    };
    for (size_t i = rows.size(); i-- > 0;) {
        const Row due = rows[i];
        if (!due.Has("OtherPremiumDepositInternalNo") || isPaid(due) || renewals.IsOwnPremium(due.Date("DueDate"))) continue;
        if (!renewals.IsOfCommencement(due.Date("DueDate")) && std::none_of(rows.begin() + int(i), rows.end(), isPaid)) continue;
        if (i + 1 < rows.size() && isPaid(rows[i + 1])) rows[i + 1]["DueDate"] = due.Value("DueDate");
        dues.Remove(due);
        rows.erase(rows.begin() + int(i));
    }
}

// A general insurer's policy is renewed year after year: once its own premiums are paid, that of the next year falls due on the day of its reminder.
// It goes again where the company turns out to be none: any policy for one year may have been one of a general insurer.
void FollowRenewals(Row policy, const std::vector<Row>& deposits, Belongings& dues, std::vector<Row>& rows)
{
    const QString mode = policy.Text("Mode");
    const bool areRenewed = Renewals::AreOf(policy), isGeneral = areRenewed || IsGeneralInsurance(policy);
    if (mode == "P" || !GetModeMonths(mode) || !(isGeneral || (mode == "Y" && policy.Int("PremiumPayiTerm") == 1))) return;
    std::vector<QDate> paidOn;
    for (const Row& deposit : deposits) paidOn.insert(paidOn.end(), size_t(deposit.Int("NoOfInstallment")), deposit.Date("Date"));
    const size_t paid = paidOn.size();
    const Renewals renewals(policy.Date("Date"), policy.Int("PremiumPayiTerm"));
    if (areRenewed) DropDeletedRenewals(renewals, deposits, dues, rows);
    const QDate end = OwnPremiumsEnd(policy.Date("Date"), policy.Int("PremiumPayiTerm"));
    for (; rows.size() > paid + (isGeneral ? 1 : 0) && end.isValid() && rows.back().Date("DueDate") >= end; rows.pop_back()) dues.Remove(rows.back());
    if (!isGeneral) return;
    const auto add = [&](QDate day) {
        rows.push_back(dues.Add({{"OtherPolicyInternalNo", policy.Value("OtherPolicyInternalNo")},
                                 {"OtherPolicyPremiumInternalNo", dues.Base().GetNextId("OtherPolicyPremium")},
                                 {"DueDate", day},
                                 {"Premium", policy.Value("Premium")}}));
    };
    while (rows.size() <= paid) {
        const QDate day = rows.empty() ? FirstDueWithout(policy, deposits, paid) : AddOneInstalment(mode, rows.back().Date("DueDate"));
        if (!day.isValid()) return;
        add(day);
    }
    if (!paid || !areRenewed) return;
    std::vector<QDate> days;
    for (size_t i = 0; i < paid; ++i) days.push_back(rows[i].Date("DueDate"));
    const Renewals::Reckoned found = renewals.Reckon(days, paidOn);
    if (!found.next.isValid()) return;
    for (size_t i = 0; i < paid; ++i) rows[i]["DueDate"] = found.asked[i];
    size_t open = paid;
    for (QDate day = found.next; open == paid || day < end; day = day.addYears(1), ++open) {
        if (open == rows.size()) add(day);
        rows[open]["DueDate"] = day;
    }
    for (; rows.size() > open; rows.pop_back()) dues.Remove(rows.back());
}
}

bool IsGeneralInsurance(Row policy) { return policy.Text("CompanyShortName") == "GIC"; }

QDate OwnPremiumsEnd(QDate commencement, int payingYears) { return commencement.addYears(payingYears).addDays(-3); }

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
                const std::vector<Row> paidBy = byDate(deposits->Of(key), "Date");
                FollowRenewals(policy, paidBy, *dues, rows);
                auto due = rows.begin();
                for (const Row& deposit : paidBy)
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

// Its type tells whether its policies are renewed.
void FollowCompany(Database& db, Row company)
{
    if (!company.IsRemoved() && Touched(company, "CompanyType"))
        PostOtherPremiums(db, db.Column<Keys>("select OtherPolicyInternalNo from OtherPolicy where Term = 1 and CompanyShortName = :company",
                                              {{"company", company.Value("CompanyShortName")}}));
}

// A premium of another insurer that was paid is put right in its policy: the deposit has told the wrong amount, too. One that tells another sum keeps
// it: it has come to an earlier premium since the deposit before it was deleted.
void FollowPaidPremium(Database& db, Row due)
{
    const int paidBy = due.Int("OtherPremiumDepositInternalNo");
    if (due.IsNew() || due.IsRemoved() || !Touched(due, "Premium") || !paidBy) return;
    Money before, now;
    for (const Row& paid : due.In().Rows()) {
        if (paid.Int("OtherPremiumDepositInternalNo") != paidBy) continue;
        before += paid.Before("Premium").value<Money>();
        now += paid.Amount("Premium");
    }
    Belongings deposits(db, "OtherPremiumDeposit", "OtherPremiumDepositInternalNo", {paidBy});
    for (const Row& deposit : deposits.Rows())
        if (deposit.Amount("PremiumAmount") == before) deposit["PremiumAmount"] = now;
    Write(db, {&deposits});
}

}
