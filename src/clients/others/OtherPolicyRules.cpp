#include "clients/others/OtherPolicy.h"
#include "clients/policies/PolicyParties.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "ledger/Follow.h"
#include "lines/Checks.h"
#include "platform/data/Dates.h"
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

// A general insurer's policy is renewed on the day of its commencement, also where renewals are deposited. They stay in their years, as some agents
// move the commencement on with each renewal. If its year was wrong, theirs were, too: each deposit paid the premium nearest to its day. A
// reminder on another day was typed.
void MoveRenewals(Row p)
{
    const QDate before = p.In("InsuranceTransaction").Before("Date").toDate(), now = Commencement(p);
    if (!before.isValid() || !now.isValid()) return;
    std::vector<Row> paid = p.Lines("OtherPolicyPremium").Rows();
    std::erase_if(paid, [](Row due) { return !due.Has(depositKey); });
    const auto storedDue = [](Row due) { return due.Before("DueDate").toDate(); };
    std::ranges::stable_sort(paid, std::greater(), storedDue);
    const auto yearsOff = [&](Row due) {
        const QDate paidOn = due.Date("DepositDate"), day = ledger::MovedIn("Y", storedDue(due), before, now);
        const int most = ledger::MonthsSkipped("Y", before, now) / 12;
        return paidOn.isValid() ? std::clamp(GetNearestDueDate("Y", day, paidOn).year() - day.year(), std::min(most, 0), std::max(most, 0)) : 0;
    };
    int years = paid.empty() ? 0 : yearsOff(paid[0]);
    const QDate paidOn = paid.empty() ? QDate() : paid[0].Date("DepositDate");
    const auto moved = [&](QDate due) { return now == before ? due : ledger::MovedIn("Y", due.addYears(years), before, now); };
    const auto isOnItsDay = [&](QDate due) { return due.isValid() && ledger::IsDueIn("Y", due, before); };
    if (const QDate next = p.Before("LastUnPaidPremium").toDate(); isOnItsDay(next)) {
        const bool isRenewal = next >= ledger::OwnPremiumsEnd(before, p.Int("PremiumPayiTerm"));    // Else an own premium is open.
        p["LastUnPaidPremium"] =
            isRenewal && now != before && paidOn.isValid() ? ledger::RenewalPaid(moved(storedDue(paid[0])), paidOn).addYears(1) : moved(next);
    }
    for (const Row& due : paid) {
        years = std::min(years, yearsOff(due));    // Before a year that was missed, the dues were in their years.
        if (isOnItsDay(storedDue(due))) due["DueDate"] = moved(storedDue(due));
    }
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
    if (p.Before("CompanyShortName") != "GIC" || IsGeneralInsurance(p)) return;
    if (std::ranges::any_of(p.Lines("OtherPolicyPremium").Rows(), [&](Row due) { return due.Has(depositKey) && IsRenewal(p, due); }) &&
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
        if (IsGeneralInsurance(p) && p.Text("Mode") == "Y" && p.Woke(date)) MoveRenewals(p);
        if (wasGeneral && !IsGeneralInsurance(p)) DropRenewals(p);
        return;
    }
    if (!IsGeneralInsurance(p)) {
        for (const char* column : {"Term", "PremiumPayiTerm", "Mode", "LastUnPaidPremium"})
            if (wasGeneral && p.Woke("CompanyShortName")) p[column] = QVariant();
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
// falls due once, whatever paying term was entered.
void RebuildDues(Row p)
{
    const bool isSingle = p.Text("Mode") == "P";
    const int months = isSingle ? 12 : GetModeMonths(p.Text("Mode")), years = isSingle ? 1 : p.Int("PremiumPayiTerm");
    if (!p.Woke("OtherPolicy") && !p.Woke(date)) return;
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
    const bool isRenewed = IsGeneralInsurance(p) && p.Text("Mode") == "Y";
    for (const Row& due : p.Lines("OtherPolicyPremium").Rows()) {
        const QDate day = due.Date("DueDate");
        due["PaidDueDate"] = isRenewed && IsRenewal(p, due) ? ledger::RenewalPaid(day, due.Date("DepositDate")) : day;
    }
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
    CheckLifeAssured(p);
    Refuse(p.Amount("Premium") <= 0, "Invalid Premium Amount", "Premium");
    if (Commencement(p) > Today() && p.In("InsuranceTransaction").Changed("Date")) AskOfDayAhead(Commencement(p));
    AskOfPaidRenewals(p);
}
