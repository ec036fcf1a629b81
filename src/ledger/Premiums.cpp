#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "ledger/Follow.h"
#include "ledger/Posting.h"
#include "ledger/TermsHeld.h"
#include "ledger/Waivers.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/data/SqlFunctions.h"
#include <numeric>

// The premiums of a policy are worked out anew whenever something changes on which they depend. Step by step, as this file is ordered:
//
//   1. SoldTerms    On which terms was the policy sold? They stand on its row until a conversion changes them, and then in its first period.
//   2. Entries      What has been entered since? Deposits pay premiums, conversions change the terms. AddWaiver adds a rider that waives premiums.
//   3. Opening      With which premium do its dues begin? Those before it were paid before the policy came into the book.
//   4. MakeSchedule walks along the premiums from there (Schedule.h): what falls due, on which terms, and which deposit pays it.
//   5. Post         writes that down: dues, periods and history, and on the policy's row the first unpaid premium with its terms.
//
// A policy of March 2020 costs 12,000 a year. It was entered with March 2024 as its first unpaid premium. One deposit pays that, and a conversion
// lets it cost 6,100 each half-year from then on. Its dues are March 2024 with 12,000, paid, and March 2025, September 2025 and so on with 6,100.
// Period 1 is yearly, from March 2024, and period 2 half-yearly, from March 2025. So is its row, which was yearly until the deposit was entered.
namespace ledger {
namespace {
using Rows = std::vector<Row>;

// Which tables have rows of these policies. Most have no conversion, rider or units, and one question spares the others: a server may be far away.
QStringList TablesWith(Database& db, const Keys& policies)
{
    static const QStringList tables{"PremiumDeposit", "Conversion", "ConversionHistory", "PolicyPeriod", "PolicyProposalRider", "PolicyProposalUnit"};
    QStringList questions, known;
    for (const QString& table : tables) questions << "exists (select 1 from " + table + " where PolicyPropInternalNo in (:keys))";
    QSqlQuery answer = db.Run("select " + questions.join(", "), {{"keys", List(policies)}});
    answer.next();
    for (int i = 0; i < tables.size(); ++i)
        if (answer.value(i).toBool()) known << tables[i];
    return known;
}

// A number of policies with all that their premiums depend on and all that follows from them.
struct PolicyRecords {
    PolicyRecords(Database& db, const Keys& keys)
        : known(TablesWith(db, keys)), waivers(known.contains("PolicyProposalRider") ? ReadWaivers(db, keys) : std::map<int, Entry>()),
          policies(db, "PolicyProposal", "PolicyPropInternalNo", keys),
          deposits(db, "PremiumDeposit", "PolicyPropInternalNo", IfAny({"PremiumDeposit"}, keys)),
          conversions(db, "Conversion", "PolicyPropInternalNo", IfAny({"Conversion"}, keys)),
          history(db, "ConversionHistory", "PolicyPropInternalNo", IfAny({"Conversion", "ConversionHistory"}, keys)),
          periods(db, "PolicyPeriod", "PolicyPropInternalNo", IfAny({"Conversion", "PolicyPeriod"}, keys)),
          dues(db, "PremiumDue", "PolicyPropInternalNo", keys)
    {
    }
    // All keys if one of these tables has rows of the policies, else none: then nothing is read. Conversions make rows of the history, so that is
    // read where there are conversions, even if it has no rows yet.
    Keys IfAny(const QStringList& tables, const Keys& keys) const
    {
        return std::ranges::any_of(tables, [&](const QString& table) { return known.contains(table); }) ? keys : Keys();
    }

    QStringList known;
    std::map<int, Entry> waivers;
    Belongings policies, deposits, conversions, history, periods, dues;
};

// 1. Only the first period is asked: the others are worked out anew from it and the conversions. The day from which a second premium holds stands on
// the policy alone.
Terms SoldTerms(Row policy, const Rows& periods) { return TermsOf(periods.empty() ? policy : periods.front(), policy.Date("Premium2DOC")); }

template<class T> std::optional<T> Given(Row row, Name column, bool mayBeZero = false)
{
    const bool given = mayBeZero ? !row.Value(column).isNull() : row.Has(column);
    return given ? std::optional(row.Value(column).value<T>()) : std::nullopt;
}

// 2. Deposits and conversions, in the order in which they were entered.
std::vector<Entry> Entries(const Rows& deposits, const Rows& conversions)
{
    std::vector<Entry> entries;
    for (const Row& d : deposits)
        if (d.Text("DepositType") == "P" && !d.Has("BounceDate"))
            entries.push_back({.key = d.Int("PremiumDepositInternalNo"),
                               .detail = d.Int("PremiumDepositDetailInternalNo"),
                               .instalments = d.Int("NoOfInstallment")});
    for (const Row& c : conversions)
        entries.push_back({.key = c.Int("ConversionInternalNo"),
                           .from = c.Date("ApplicableFrom"),
                           .plan = Given<int>(c, "PlanInternalNo"),
                           .term = Given<int>(c, "Term", true),
                           .payingYears = Given<int>(c, "PremiumPayingTerm"),
                           .mode = Given<QString>(c, "Mode"),
                           .sumAssured = Given<Money>(c, "SumAssured", true),
                           .accidentAmount = Given<Money>(c, "AccidentAmount", true),
                           .premium = Given<Money>(c, "Premium"),
                           .premium2 = c.Amount("Premium2")});
    std::stable_sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) { return a.key < b.key; });
    return entries;
}

// 2b. The waiver comes after the deposits that were made before anybody knew of it: the proposer dies in May, his widow pays for June, and the
// premiums from July on are waived. A deposit from the last half year of the rider, or a later one, is for what falls due after that has ended.
void AddWaiver(std::vector<Entry>& entries, const Entry& waiver, const Rows& deposits)
{
    const auto paidOn = [&](const Entry& entry) {
        const auto deposit = std::ranges::find(deposits, entry.key, [](const Row& d) { return d.Int("PremiumDepositInternalNo"); });
        return deposit == deposits.end() ? QDate() : deposit->Date("Date");
    };
    const auto inLife = [&](const Entry& entry) { return paidOn(entry).isValid() && paidOn(entry) <= waiver.waivedFrom; };
    const auto afterRider = [&](const Entry& entry) { return paidOn(entry).isValid() && paidOn(entry).addMonths(6) >= waiver.waivedUntil; };
    const auto later = std::find_if(entries.rbegin(), entries.rend(), inLife).base();
    entries.insert(std::find_if(later, entries.end(), afterRider), waiver);
}

std::vector<Due> Stored(const Rows& rows)
{
    std::vector<Due> dues;
    for (const Row& due : rows)
        dues.push_back({.date = due.Date("DueDate"),
                        .amount = due.Amount("PremiumAmount"),
                        .paid = due.Amount("AdjustAmount"),
                        .deposit = due.Int("PremiumDepositInternalNo")});
    return dues;
}

// The policy's row tells its first unpaid premium. Somebody may have typed that day, and then the dues follow it. None where it is only what the
// ledger has written there itself, behind premiums that are waived.
QDate EnteredUnpaid(Row policy, const std::vector<Due>& stored, const std::vector<Entry>& entries)
{
    QDate unpaid = policy.Date("LastUnPaidPremium");
    const QDate commencement = policy.Date("Date");
    const auto open = std::ranges::find_if(stored, [](const Due& due) { return due.paid < due.amount; });
    if (std::ranges::any_of(stored, [&](const Due& due) { return due.IsWaived(commencement); })) {
        const bool isEnd = unpaid == commencement.addYears(policy.Int("PremiumPayiTerm"));
        if (open == stored.end() ? isEnd || unpaid > stored.back().date : unpaid == open->date) return {};
    }
    // A yearly policy was entered as a single premium, and deposits for 2023 and 2024 with it, which could pay nothing. Now its mode is put right,
    // with 2025 as its first unpaid premium: its dues begin with 2023.
    const bool wasSingle = !stored.empty() && open == stored.end() && std::ranges::none_of(stored, &Due::deposit);
    for (const Entry& entry : entries)
        for (int i = 0; wasSingle && i < entry.instalments; ++i) unpaid = SubtractOneInstalment(policy.Text("Mode"), unpaid);
    return unpaid;
}

// 3. The first due stays where it was, unless another first unpaid premium was typed while no deposit had paid any.
QDate Opening(Row policy, const Rows& dues, const Rows& deposits, const std::vector<Entry>& entries, const QString& mode)
{
    const std::vector<Due> stored = Stored(dues);
    return OpeningDate(stored, !deposits.empty(), EnteredUnpaid(policy, stored, entries), policy.Date("Date"), mode);
}

// What was entered for a policy: all of it, or as if something were different.
struct Entered {
    int before = 0;                    // only what was entered before this document
    const Entry* deposit = nullptr;    // this deposit in place of the stored one with its key, if there is one
};

// Steps 1 to 4.
Schedule ScheduleOf(PolicyRecords& records, Row policy, const TaxRate& tax, const Entered& entered = {})
{
    const int key = policy.Int("PolicyPropInternalNo");
    const Rows& deposits = records.deposits.Of(key);
    const Terms sold = SoldTerms(policy, records.periods.Of(key));
    std::vector<Entry> entries = Entries(deposits, records.conversions.Of(key));
    if (const Entry* deposit = entered.deposit) {
        std::erase_if(entries, [&](const Entry& entry) { return entry.key == deposit->key && entry.detail == deposit->detail; });
        entries.insert(std::ranges::find_if(entries, [&](const Entry& entry) { return entry.key > deposit->key; }), *deposit);
    }
    if (const auto waiver = records.waivers.find(key); waiver != records.waivers.end()) AddWaiver(entries, waiver->second, deposits);
    const QDate opening = Opening(policy, records.dues.Of(key), deposits, entries, sold.mode);
    const auto isLater = [&](const Entry& entry) { return entry.key >= entered.before; };    // A returned cheque has no entry.
    if (entered.before) entries.erase(std::ranges::find_if(entries, isLater), entries.end());
    return MakeSchedule({.commencement = policy.Date("Date"), .opening = opening, .terms = sold, .entries = std::move(entries)}, tax);
}

// A commission bill names a premium by its due date. The same premium may come to fall due up to three days earlier or later, as on the 28th in place
// of the 31st, and its commission goes along.
void KeepCommission(Database& db, int policy, QDate before, QDate now)
{
    if (!before.isValid() || before == now || std::abs(before.daysTo(now)) > 3) return;
    for (const char* table : {"CommissionDetail", "CommissionRecovery"})
        db.Run(QString("update %1 set DueDate = :now where PolicyPropInternalNo = :policy and DueDate = :before").arg(table),
               {{"now", now}, {"policy", policy}, {"before", before}});
    db.Tell({"CommissionDetail.DueDate", "CommissionRecovery.DueDate"});
}

// Dues that stay keep their numbers, which an import may have begun at more than 1.
void KeepDues(RecordSet& set, int policy, const Rows& stored, const std::vector<Due>& dues)
{
    int number = 0;
    for (size_t i = 0; i < dues.size(); ++i) {
        const Row row = i < stored.size() ? stored[i] : set.Add();
        if (row.IsNew()) {
            row["PolicyPropInternalNo"] = policy;
            row["PremiumDueInternalNo"] = number + 1;
        }
        number = row.Int("PremiumDueInternalNo");
        KeepCommission(set.Base(), policy, row.Date("DueDate"), dues[i].date);
        row["DueDate"] = dues[i].date;
        row["PremiumAmount"] = dues[i].amount;
        row["AdjustAmount"] = dues[i].paid;
        row["PremiumDepositInternalNo"] = OrNull(dues[i].deposit);
        row["PremiumDepositDetailInternalNo"] = OrNull(dues[i].depositDetail);
        row["ServiceTax"] = dues[i].tax;
    }
    for (size_t i = stored.size(); i > dues.size(); --i) set.Remove(stored[i - 1]);
}

// 5. All that is written for one policy.
void Post(Database& db, PolicyRecords& records, Belongings& units, Row policy, const TaxRate& tax)
{
    const int key = policy.Int("PolicyPropInternalNo");
    KeepUnits(db, units, policy, units.Of(key), records.deposits.Of(key));
    if (!policy.Has("Date")) return;
    const Schedule made = ScheduleOf(records, policy, tax);
    KeepDues(records.dues, key, records.dues.Of(key), made.dues);
    KeepHistory(records.history, policy, records.history.Of(key), records.conversions.Of(key), made);
    KeepPeriods(records.periods, policy, records.periods.Of(key), made);
    policy["LastUnPaidPremium"] = made.firstUnpaid;
}
}

// If that would leave the principal nothing, he keeps what he had: then the lives have more than the policy, and its next change counts from what
// they have.
void FollowPrincipal(Database& db, int policy, Money before, Money now)
{
    if (now == before) return;
    Belongings lives(db, "PolicyProposalHolder", "PolicyPropInternalNo", {policy});
    const plans::TDMPlan* plan =
        plans::FindPlan(db.Int("select PlanInternalNo from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}));
    if (!plan || !lives.Count()) return;
    plans::TPolicyDetail insured;
    for (const Row& life : lives.Rows())
        insured.Members.push_back({.Relationship = life.Text("Relationship"), .SumAssured = life.Amount("SumAssured")});
    db.Run("update PolicyProposalHolder set SumAssured = SumAssured + :more where PolicyPropInternalNo = :policy and Relationship = 'P' "
           "and SumAssured + :more > 0",
           {{"more", QVariant::fromValue(now - std::max(before, plan->GetSAOfMembers(insured)))}, {"policy", policy}});
}

void spPostPremiumDue(Database& db, const Keys& policies)
{
    std::map<int, PlanTariff> tariffs;
    const auto rate = [&](const Terms& terms, QDate commencement, QDate due) {
        const auto tariff = tariffs.try_emplace(terms.plan, db, terms.plan).first;
        return tariff->second.On({terms.plan, PolicyYearOf(commencement, due), terms.payingYears, due});
    };
    Keys prolonged;    // or shortened, and the interest on their loans with them
    db.Transaction([&] {
        for (const Keys& some : InParts(policies, 200)) {
            PolicyRecords records(db, some);
            Belongings units(db, "PolicyProposalUnit", "PolicyPropInternalNo", records.IfAny({"PolicyProposalUnit", "PremiumDeposit"}, some));
            for (int i = 0; i < records.policies.Count(); ++i) {
                const Row policy = records.policies.At(i);
                Post(db, records, units, policy, [&](const Terms& terms, QDate due) { return rate(terms, policy.Date("Date"), due); });
            }
            for (const Row& policy : records.policies.Rows())
                if (policy.Changed("Term")) prolonged.insert(policy.Int("PolicyPropInternalNo"));
            for (const Row& policy : records.policies.Rows())
                FollowPrincipal(db, policy.Int("PolicyPropInternalNo"), policy.Before("SumAssured").value<Money>(), policy.Amount("SumAssured"));
            Write(db, {&records.history, &records.periods, &records.dues, &units, &records.policies});
        }
        PostLoans(db, prolonged);
        SetStatus(db, policies);
    });
}

void spRepostServiceTax(Database& db, int plan)
{
    spPostPremiumDue(db, db.Column<Keys>("select PolicyPropInternalNo from PolicyProposal where PlanInternalNo = :plan union "
                                         "select PolicyPropInternalNo from PolicyPeriod where PlanInternalNo = :plan",
                                         {{"plan", plan}}));
}

static Money Untaxed(const Terms&, QDate) { return {}; }

Keys DepositsAtOtherPrices(Database& db, int policy, Entry deposit, int instalments)
{
    PolicyRecords records(db, {policy});
    std::map<int, Money> receipts;
    for (const Row& later : records.deposits.Of(policy)) {
        const bool isPriced = later.Text("DepositType") == "P" && !later.Has("BounceDate") && !later.Bit("PaidWhenDue") && later.Has("PremiumAmount");
        if (isPriced && later.Int("PremiumDepositInternalNo") > deposit.key)
            receipts[later.Int("PremiumDepositInternalNo")] += later.Amount("PremiumAmount");
    }
    if (receipts.empty() || !records.policies.Count() || !records.policies.At(0).Has("Date")) return {};
    const auto costs = [&] {
        std::map<int, Money> sums;
        for (const auto& [key, amount] : receipts) sums[key] = {};
        for (const Due& due : ScheduleOf(records, records.policies.At(0), Untaxed, {.deposit = &deposit}).dues)
            if (const auto sum = sums.find(due.deposit); sum != sums.end()) sum->second += due.amount;
        return sums;
    };
    const auto total = [](const std::map<int, Money>& sums) {
        return std::accumulate(sums.begin(), sums.end(), Money(), [](Money sum, const auto& one) { return sum + one.second; });
    };
    const std::map<int, Money> before = costs();
    deposit.instalments = instalments;
    const std::map<int, Money> after = costs();
    if (total(after) == total(before) || total(after) == total(receipts)) return {};
    Keys moved;
    for (const auto& [key, cost] : after)
        if (!moved.empty() || cost != before.at(key)) moved.insert(key);
    return moved;
}

std::vector<plans::Flow> UnpaidBefore(Database& db, int policy, int document)
{
    std::vector<plans::Flow> unpaid;
    PolicyRecords records(db, {policy});
    for (const Row& row : records.policies.Rows())
        for (const Due& due : ScheduleOf(records, row, Untaxed, {.before = document}).dues)
            if (due.paid < due.amount) unpaid.push_back({due.date, due.amount});
    return unpaid;
}

}
