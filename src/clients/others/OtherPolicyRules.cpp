#include "clients/others/OtherPolicy.h"
#include "clients/policies/PolicyParties.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "ledger/Follow.h"
#include "ledger/Renewals.h"
#include "lines/Checks.h"
#include "platform/entity/Declined.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

using namespace entity;
using ledger::IsGeneralInsurance;

namespace {
const QString date = "InsuranceTransaction.Date", ownKey = "OtherPolicyInternalNo", depositKey = "OtherPremiumDepositInternalNo";

QDate Commencement(Row p) { return p.In("InsuranceTransaction").Date("Date"); }

// Offers the company's policy numbers, and its agencies with those of no company.
void FollowCompany(Row p)
{
    const Values company{{"company", p.Text("CompanyShortName")}};
    p.Suggest("PolicyNo",
              codes::Of(Db().Run("select PolicyNo, PolicyNo from OtherPolicy where CompanyShortName = :company and PolicyNo <> '' order by PolicyNo",
                                 company)));
    Codes agencies = codes::Of(Db().Run(
        "select AgencyName, AgencyInternalNo from Agency where coalesce(CompanyShortName, :company) = :company order by AgencyName", company));
    if (p.Has("AgencyInternalNo") && !std::ranges::count(agencies, p.Value("AgencyInternalNo"), &Codes::value_type::second)) {
        // An older policy may have had it, and gets it back.
        if (p.Woke("AgencyInternalNo") && p.Changed("AgencyInternalNo") &&
            !ask->Yes(Tr("This agency is registered under another company. Do you want to choose it all the same?")))
            throw Declined{};
        if (p.Woke("CompanyShortName")) p["AgencyInternalNo"] = QVariant();
        const Codes own = codes::Of(
            Db().Run("select AgencyName, AgencyInternalNo from Agency where AgencyInternalNo = :agency", {{"agency", p.Int("AgencyInternalNo")}}));
        agencies.insert(agencies.end(), own.begin(), own.end());
    }
    p.Suggest("AgencyInternalNo", agencies);
    if (p.IsNew() && p.Woke("CompanyShortName")) FillIn(p, "AgencyInternalNo", agencies.size() == 1 ? agencies.front().second : QVariant());
}

// The dues that were paid, by date.
std::vector<Row> PaidDues(Row p)
{
    std::vector<Row> paid = p.Lines("OtherPolicyPremium").Rows();
    std::erase_if(paid, [](Row due) { return !due.Has(depositKey); });
    std::ranges::stable_sort(paid, {}, [](Row due) { return due.Before("DueDate").toDate(); });
    return paid;
}

ledger::Renewals::Reckoned Reckon(Row p, const std::vector<Row>& paid)
{
    std::vector<QDate> dues, paidOn;
    for (const Row& due : paid) dues.push_back(due.Date("DueDate")), paidOn.push_back(due.Date("DepositDate"));
    return ledger::Renewals(Commencement(p), p.Int("PremiumPayiTerm")).Reckon(dues, paidOn);
}

// The renewals that were paid, and the next one, follow a commencement that is put right or moves on. Those on another day were typed.
void MoveRenewals(Row p)
{
    const QDate before = p.In("InsuranceTransaction").Before("Date").toDate(), now = Commencement(p);
    if (!before.isValid() || !now.isValid()) return;
    const auto isOn = [](QDate due, QDate day) { return std::abs(due.daysTo(day)) <= 1; };    // 28 February stands for the 29th
    const std::vector<Row> paid = PaidDues(p);
    for (const Row& due : paid) {
        QDate day = due.Before("DueDate").toDate();
        if (now != before && isOn(day, before.addYears(1)) && due.Date("DepositDate") >= now.addMonths(6))
            day = now.addYears(1);
        else if (now != before && isOn(day, GetNearestDueDate("Y", before, day)))
            day = GetNearestDueDate("Y", now, day);
        due["DueDate"] = day;
    }
    p["LastUnPaidPremium"] = p.Before("LastUnPaidPremium");
    if (now == before || paid.empty()) return;
    const ledger::Renewals::Reckoned found = Reckon(p, paid);
    for (size_t i = 0; i < paid.size(); ++i) paid[i]["DueDate"] = found.asked[i];
    p["LastUnPaidPremium"] = found.next;
}

// Only general insurers' policies have premiums behind the paying term.
bool IsRenewal(Row p, Row due)
{
    const QDate end = ledger::OwnPremiumsEnd(Commencement(p), p.Int("PremiumPayiTerm"));
    return end.isValid() && due.Date("DueDate") >= end;
}

// Those that the ledger has added to a paid policy while another company was entered by mistake.
void DropRenewals(Row p)
{
    RecordSet& dues = p.Lines("OtherPolicyPremium");
    for (const Row& due : dues.Rows())
        if (!due.Has(depositKey) && IsRenewal(p, due)) dues.Remove(due);
}

// One that was paid stays with its deposit, which also locks the terms. So no further premium falls due with the right company.
void AskOfPaidRenewals(Row p)
{
    if (p.Before("CompanyShortName") != "GIC" || IsGeneralInsurance(p) || ledger::Renewals::AreOf(p)) return;
    if (std::ranges::any_of(p.Lines("OtherPolicyPremium").Rows(),
                            [&](Row due) { return due.Has(depositKey) && (IsRenewal(p, due) || p.Int("PremiumPayiTerm") == 1); }) &&
        !ask->MayLose("A renewal of this general insurance was paid. With another company no further premium falls due, unless you delete its "
                      "Premium Deposit first. Do you want to save the record all the same?"))
        throw Abort{};
}

// A general insurer's policy runs for a year, and is reminded of then. With another company none of this holds. The schedule can't change under
// deposits, also where the company was chosen by mistake.
void FollowGeneralInsurance(Row p)
{
    const bool wasGeneral = p.Bit("IsGeneral");
    p["IsGeneral"] = IsGeneralInsurance(p);
    if (p.Has("PaidPremiums")) {
        if (p.Woke(date) && ledger::Renewals::AreOf(p)) MoveRenewals(p);
        if (wasGeneral && !IsGeneralInsurance(p)) DropRenewals(p);
        return;
    }
    if (!IsGeneralInsurance(p)) {
        for (const char* column : {"Term", "PremiumPayiTerm", "Mode", "LastUnPaidPremium"})
            if (wasGeneral && p.Woke("CompanyShortName")) p[column] = QVariant();
        const QDate before = p.In("InsuranceTransaction").Before("Date").toDate(), now = Commencement(p);
        if (before.isValid() && now.isValid() && p.Date("LastUnPaidPremium") == before.addYears(1) && ledger::Renewals::AreOf(p))
            p["LastUnPaidPremium"] = now.addYears(1);
        return;
    }
    if (p.Woke("CompanyShortName")) {
        p["Term"] = p["PremiumPayiTerm"] = 1;
        p["Mode"] = "Y";
    }
    if (Commencement(p).isValid()) p["LastUnPaidPremium"] = Commencement(p).addYears(1);
}

void ShowDepositDates(Row p)
{
    RecordSet deposits(Db(),
                       "select OtherPremiumDepositInternalNo, Date, NoOfInstallment from OtherPremiumDeposit "
                       "join InsuranceTransaction on TransactionInternalNo = OtherPremiumDepositInternalNo where OtherPolicyInternalNo = :policy");
    deposits.Open({{"policy", p.Value(ownKey)}});
    int paid = 0;
    for (const Row& deposit : deposits.Rows()) paid += deposit.Int("NoOfInstallment");
    p["PaidPremiums"] = paid;
    for (const Row& due : p.Lines("OtherPolicyPremium").Rows()) due["DepositDate"] = deposits.Find({{depositKey, due.Int(depositKey)}}).Value("Date");
}

// Writes the unpaid dues anew, from the first unpaid premium to the end of the premium-paying term. Those that a deposit has paid stay. A short month
// may have cut the day of a premium, which then comes up to three days before the end and is none any more. Where deposits were made on other days
// than those of the commencement, the last premium stays the last, unless the commencement moves by more than half an instalment. A single premium
// falls due once, whatever paying term was entered. An older record without that term keeps its dues.
void RebuildDues(Row p)
{
    const bool isSingle = p.Text("Mode") == "P";
    const int months = isSingle ? 12 : GetModeMonths(p.Text("Mode")), years = isSingle ? 1 : p.Int("PremiumPayiTerm");
    if (!years || (!p.Woke("OtherPolicy") && !p.Woke(date))) return;
    RecordSet& dues = p.Lines("OtherPolicyPremium");
    QDate lastPaid;
    for (const Row& due : dues.Rows())
        if (due.Has(depositKey))
            lastPaid = std::max(lastPaid, due.Date("DueDate"));
        else
            dues.Remove(due);
    if (!months || !p.Has("LastUnPaidPremium") || !p.Has("Premium")) return;
    std::vector<QVariantList> rows;
    QDate end = ledger::OwnPremiumsEnd(Commencement(p), years);
    if (lastPaid.isValid() && !ledger::IsDueIn(p.Text("Mode"), lastPaid, Commencement(p))) {
        const QDate last =
            Db().Date("select max(DueDate) from OtherPolicyPremium where OtherPolicyInternalNo = :policy", {{"policy", p.Value(ownKey)}});
        end = last.addMonths(ledger::MonthsSkipped(p.Text("Mode"), p.In("InsuranceTransaction").Before("Date").toDate(), Commencement(p)))
                  .addDays(15 * months);
    }
    for (QDate day = p.Date("LastUnPaidPremium"); day < end; day = day.addMonths(months))
        if (day > lastPaid) rows.push_back({QVariant(), p.Value(ownKey), day, p.Value("Premium")});
    if (rows.empty()) return;
    int key = Db().GetNextId("OtherPolicyPremium", int(rows.size()));
    for (QVariantList& row : rows) row[0] = key++;
    dues.Append({"OtherPolicyPremiumInternalNo", ownKey, "DueDate", "Premium"}, rows);
}

// Where a year was missed, the day of the deposit tells which renewal it paid.
void ShowPaidRenewals(Row p)
{
    for (const Row& due : p.Lines("OtherPolicyPremium").Rows()) due["PaidDueDate"] = due.Value("DueDate");
    if (!ledger::Renewals::AreOf(p)) return;
    const std::vector<Row> paid = PaidDues(p);
    const ledger::Renewals::Reckoned found = Reckon(p, paid);
    for (size_t i = 0; i < paid.size(); ++i) paid[i]["PaidDueDate"] = found.paid[i];
}
}

std::vector<Rule> OtherPolicyRules()
{
    return {{{"CompanyShortName", "AgencyInternalNo"}, FollowCompany},
            {{"CompanyShortName", date}, FollowGeneralInsurance},
            {{"HolderInternalNo"}, OfferTaxBenefit},
            {{"JointHolderInternalNo", "HolderInternalNo"}, CheckJointLife},
            {{"AgencyInternalNo"}, FollowAgency},
            {{"HolderInternalNo"}, DropOwnNominee},
            {{"Nominee", "AgeOfNominee", "HolderInternalNo"}, FollowNominee},
            {{ownKey}, ShowDepositDates},
            {{"OtherPolicyPremium.Premium"}, [](Row due) { lines::CheckTypedAmounts(due, {"Premium"}); }},
            {{"PremiumPayiTerm", "Mode", "LastUnPaidPremium", "Premium", date}, RebuildDues},
            {{"CompanyShortName", "PremiumPayiTerm", "Mode", "LastUnPaidPremium", "Premium", date}, ShowPaidRenewals}};
}

void CheckOtherPolicy(Row p)
{
    Refuse(!p.Has("CompanyShortName"), "Company must have a value", "CompanyShortName");
    Refuse(!Commencement(p).isValid(), "Comm. Date must have a value", date);
    RefusePaidBefore(p, Commencement(p), [&] { return p.Has("PaidPremiums"); });
    CheckFirstUnpaid(p, Commencement(p));
    Refuse(p.Amount("SumAssured") < 0, p.In().captionOf("SumAssured") + " can't be less than 0", "SumAssured");
    lines::CheckPayingTerm(p, "PremiumPayiTerm");
    Refuse((p.Changed("PremiumPayiTerm") || p.Changed("Mode")) && p.Text("Mode") != "P" && !p.Int("PremiumPayiTerm"),
           p.In().captionOf("PremiumPayiTerm") + " must have a value", "PremiumPayiTerm");
    CheckLifeAssured(p);
    Refuse(p.Amount("Premium") <= 0, "Invalid Premium Amount", "Premium");
    if (Commencement(p) > Today() && IsDateChanged(p)) AskOfDayAhead(Commencement(p));
    AskOfPaidRenewals(p);
}
