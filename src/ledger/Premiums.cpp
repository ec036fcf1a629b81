#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "ledger/Follow.h"
#include "ledger/TermsHeld.h"
#include "ledger/Waivers.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/data/SqlFunctions.h"
#include <numeric>

namespace ledger {
namespace {
using Rows = std::vector<Row>;

// Which of these tables know the policies. Most have no conversion, rider or units, and one question spares the others: a server may be far away.
QStringList TablesWith(Database& db, const Keys& policies)
{
    static const QStringList tables{"PremiumDeposit", "Conversion", "ConversionHistory", "PolicyProposalRider", "PolicyProposalUnit"};
    QStringList questions, known;
    for (const QString& table : tables) questions << "exists (select 1 from " + table + " where PolicyPropInternalNo in (:keys))";
    QSqlQuery answer = db.Run("select " + questions.join(", "), {{"keys", List(policies)}});
    answer.next();
    for (int i = 0; i < tables.size(); ++i)
        if (answer.value(i).toBool()) known << tables[i];
    return known;
}

// A number of policies with all that their premiums depend on and all that follows from them.
struct Book {
    Book(Database& db, const Keys& keys)
        : known(TablesWith(db, keys)), waivers(known.contains("PolicyProposalRider") ? ReadWaivers(db, keys) : std::map<int, Entry>()),
          policies(db, "PolicyProposal", "PolicyPropInternalNo", keys),
          deposits(db, "PremiumDeposit", "PolicyPropInternalNo", IfAny({"PremiumDeposit"}, keys)),
          conversions(db, "Conversion", "PolicyPropInternalNo", IfAny({"Conversion"}, keys)),
          history(db, "ConversionHistory", "PolicyPropInternalNo", IfAny({"Conversion", "ConversionHistory"}, keys)),
          dues(db, "PremiumDue", "PolicyPropInternalNo", keys)
    {
    }
    // The keys where one of the tables knows the policies. A table that may get rows is read with those from which they follow.
    Keys IfAny(const QStringList& tables, const Keys& keys) const
    {
        return std::ranges::any_of(tables, [&](const QString& table) { return known.contains(table); }) ? keys : Keys();
    }

    QStringList known;
    std::map<int, Entry> waivers;
    Belongings policies, deposits, conversions, history, dues;
};

template<class T> std::optional<T> Given(Row row, Name column, bool mayBeZero = false)
{
    const bool given = mayBeZero ? !row.Value(column).isNull() : row.Has(column);
    return given ? std::optional(row.Value(column).value<T>()) : std::nullopt;
}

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
                           .premium = Given<Money>(c, "Premium")});
    std::stable_sort(entries.begin(), entries.end(), [](const Entry& a, const Entry& b) { return a.key < b.key; });
    return entries;
}

// Whoever paid a premium before anybody knew that it is waived has paid it. Only those for the time after the rider are paid later.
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

// The policy's own, as they were before its first conversion. The row shows the terms in force on the first unpaid premium. A second premium that
// stands there in place of one that a conversion ended was entered for the new mode.
Terms OpeningTerms(Row policy, const Rows& history, QDate unpaid, std::vector<Entry>& entries)
{
    Terms terms = TermsOf(policy);
    for (auto before = history.rbegin(); before != history.rend(); ++before) {
        const bool isAhead = unpaid.isValid() && MonthsBetween(unpaid, before->Date("ApplicableTo").addDays(1)) > 0;
        for (Entry& entry : entries)
            if (!isAhead && !before->Value("Premium2").isNull() && terms.mode != before->Text("Mode") && entry.IsConversion() &&
                entry.key == before->Int("ConversionInternalNo"))
                entry.premium2 = terms.premium2;
        terms = TermsBefore(terms, *before);
    }
    return terms;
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

// The first unpaid premium that was entered. Where a single premium is turned back into regular ones, it comes after those that the deposits have
// paid, and the dues begin before these. None: behind waived premiums the date has moved by itself.
QDate EnteredUnpaid(Row policy, const std::vector<Due>& stored, const std::vector<Entry>& entries)
{
    QDate unpaid = policy.Date("LastUnPaidPremium");
    const QDate commencement = policy.Date("Date");
    const auto open = std::ranges::find_if(stored, [](const Due& due) { return due.paid < due.amount; });
    if (std::ranges::any_of(stored, [&](const Due& due) { return due.IsWaived(commencement); })) {
        const bool isEnd = unpaid == commencement.addYears(policy.Int("PremiumPayiTerm"));
        if (open == stored.end() ? isEnd || unpaid > stored.back().date : unpaid == open->date) return {};
    }
    const bool wasSingle = !stored.empty() && open == stored.end() && std::ranges::none_of(stored, &Due::deposit);
    for (const Entry& entry : entries)
        for (int i = 0; wasSingle && i < entry.instalments; ++i) unpaid = SubtractOneInstalment(policy.Text("Mode"), unpaid);
    return unpaid;
}

// Commission is told by the date of its premium. It goes along when the day of that is cut by another short month, or by none any more.
void KeepCommission(Database& db, int policy, QDate before, QDate now)
{
    if (!before.isValid() || before == now || std::abs(before.daysTo(now)) > 3) return;
    for (const char* table : {"CommissionDetail", "CommissionRecovery"})
        db.Run(QString("update %1 set DueDate = :now where PolicyPropInternalNo = :policy and DueDate = :before").arg(table),
               {{"now", now}, {"policy", policy}, {"before", before}});
    db.Tell({"CommissionDetail.DueDate", "CommissionRecovery.DueDate"});
}

// Rows keep their numbers; an import may have begun higher than 1.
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

// What stood on the policy before a conversion.
struct StoodBefore {
    QString mode;
    QVariant ecs;    // null in a row that is older than this column
    int term = 0;
    Money sum{};
    QVariant annuity{};
    Row kept{};    // in the row of a conversion that is still there; none in a book that lacks the column ECSAfter
};

// What a pension pays grows and shrinks with its sum, and is what it was once that comes back: the paisa that dividing has cut is no part of it.
Money AnnuityOf(Money sum, Money before, Money annuity)
{
    if (sum == before || sum <= 0 || before <= 0) return annuity;
    const Money exact = Money::MulDiv(annuity, sum, before), paise = RoundAmount(exact * 100) / 100;
    return exact - paise < 0.001 && paise - exact < 0.001 ? paise : exact;
}

// The policy has the terms of today, and other conversions may come before this one. What a pension pays after another term is not known.
QVariant AnnuityOn(const Terms& terms, Row policy)
{
    if (!policy.Has("Annuity")) return policy.Value("Annuity");
    if (terms.term != policy.Int("Term")) return {};
    return QVariant::fromValue(AnnuityOf(terms.sumAssured, policy.Amount("SumAssured"), policy.Amount("Annuity")));
}

// One row a conversion: the terms before it. It returns what was before the last one, which may be gone now.
StoodBefore KeepHistory(RecordSet& set, Row policy, const Rows& stored, const Rows& conversions, Schedule made)
{
    std::vector<Terms>& before = made.before;
    std::map<int, Row> left;
    StoodBefore last;
    for (const Row& row : stored) left[row.Int("ConversionInternalNo")] = row;
    for (size_t i = 0; i < conversions.size(); ++i) {
        const QVariant key = conversions[i].Value("ConversionInternalNo");
        const auto known = left.extract(key.toInt());
        const Row row = known ? known.mapped() : set.Add();
        if (!known) {
            row["ConversionInternalNo"] = key;
            row["PolicyPropInternalNo"] = policy.Value("PolicyPropInternalNo");
            TakeNominee(policy, row, conversions[i]);
            row["ECS"] = KeepsEcs(policy.Bit("ECS"), policy.Text("Mode"), before[i].mode);
            row["Annuity"] = AnnuityOn(before[i], policy);
        }
        const QDate from = conversions[i].Date("ApplicableFrom");
        row["PlanInternalNo"] = before[i].plan;
        row["Term"] = before[i].term;
        row["PremiumPayingTerm"] = before[i].payingYears;
        row["Mode"] = before[i].mode;
        row["SumAssured"] = before[i].sumAssured;
        row["AccidentAmount"] = before[i].accidentAmount;
        row["Premium"] = before[i].PremiumOn(from);
        row["Premium2"] = made.ended[i] ? QVariant::fromValue(*made.ended[i]) : QVariant();
        row["ApplicableTo"] = from.addDays(-1);
        last = {before[i].mode,       row.Value("ECS"),     before[i].term,
                before[i].sumAssured, row.Value("Annuity"), set.ColumnIndex("ECSAfter") < 0 ? Row() : row};
    }
    for (const auto& [key, row] : left) {
        last = {row.Text("Mode"), row.Value("ECS"), row.Int("Term"), row.Amount("SumAssured"), row.Value("Annuity")};
        set.Remove(row);
    }
    return last;
}

// The fund that buys the units of a policy: its own, else that of its latest purchase, else the usual one of its plan.
QVariant FundOf(Database& db, Row policy, const Rows& units)
{
    if (policy.Has("FundInternalNo")) return policy.Value("FundInternalNo");
    Row latest;
    for (const Row& unit : units)
        if (unit.Has("FundInternalNo") && unit.Amount("Purchase") > 0 && (!latest || unit.Date("Date") >= latest.Date("Date"))) latest = unit;
    if (latest) return latest.Value("FundInternalNo");
    return db.Value(
        "select FundInternalNo from PlanNAVReturn where PlanInternalNo = :plan and DefaultFund = 1 order by PlanNAVReturnInternalNo limit 1",
        {{"plan", policy.Value("PlanInternalNo")}});
}

// A deposit that bought units owns one row. That follows when the policy's fund is corrected, but not when its units were sold for those of another.
void KeepUnits(Database& db, RecordSet& set, Row policy, const Rows& stored, const Rows& deposits)
{
    std::multimap<int, Row> left;    // A deposit of two rows buys units with each.
    Money sum;
    for (const Row& row : stored) {
        if (row.Has("PremiumDepositInternalNo"))
            left.emplace(row.Int("PremiumDepositInternalNo"), row);
        else
            sum += row.Amount("Purchase") - row.Amount("Sale");
    }
    const auto buysUnits = [](Row deposit) { return deposit.Amount("Unit") > 0 && !deposit.Has("BounceDate"); };
    const QVariant fund = std::ranges::any_of(deposits, buysUnits) ? FundOf(db, policy, stored) : QVariant();
    bool any = !stored.empty();
    for (const Row& deposit : deposits) {
        if (!buysUnits(deposit) || fund.isNull()) continue;
        const auto known = left.extract(deposit.Int("PremiumDepositInternalNo"));
        const Row row = known ? known.mapped() : set.Add();
        if (!known) {
            row["PolicyPropInternalNo"] = policy.Value("PolicyPropInternalNo");
            row["PolicyProposalUnitInternalNo"] = db.GetNextId("PolicyProposalUnit");
            row["PremiumDepositInternalNo"] = deposit.Value("PremiumDepositInternalNo");
            row["Date"] = policy.Date("Date");
        }
        if (deposit.Has("Date")) row["Date"] = deposit.Date("Date");    // An older book may lack it.
        const auto hasSold = [&](Row other) {
            return other.Has("Sale") && other.Value("FundInternalNo") == row.Value("FundInternalNo") && other.Date("Date") >= row.Date("Date");
        };
        if (!known || (policy.Has("FundInternalNo") && std::ranges::none_of(stored, hasSold))) row["FundInternalNo"] = fund;
        row["Purchase"] = deposit.Amount("Unit");
        row["Sale"] = 0;
        sum += deposit.Amount("Unit");
        any = true;
    }
    for (const auto& [key, row] : left) set.Remove(row);
    if (any) policy["Unit"] = sum;
}

// With a conversion or a deposit named, as it was before that one was entered. Or with this deposit in place of the one that is stored under its key,
// if any is.
Schedule ScheduleOf(Book& book, Row policy, const TaxRate& tax, int document = 0, const Entry* deposit = nullptr)
{
    const int key = policy.Int("PolicyPropInternalNo");
    const QDate commencement = policy.Date("Date");
    const Rows& deposits = book.deposits.Of(key);
    const std::vector<Due> stored = Stored(book.dues.Of(key));
    const auto unpaid = std::ranges::find_if(stored, [](const Due& due) { return due.paid < due.amount; });
    std::vector<Entry> entries = Entries(deposits, book.conversions.Of(key));
    if (deposit) {
        std::erase_if(entries, [&](const Entry& entry) { return entry.key == deposit->key && entry.detail == deposit->detail; });
        entries.insert(std::ranges::find_if(entries, [&](const Entry& entry) { return entry.key > deposit->key; }), *deposit);
    }
    if (const auto waiver = book.waivers.find(key); waiver != book.waivers.end()) AddWaiver(entries, waiver->second, deposits);
    const Terms terms = OpeningTerms(policy, book.history.Of(key), unpaid == stored.end() ? QDate() : unpaid->date, entries);
    const QDate opening = OpeningDate(stored, !deposits.empty(), EnteredUnpaid(policy, stored, entries), commencement, terms.mode);
    const auto isLater = [document](const Entry& entry) { return entry.key >= document; };    // A returned cheque has no entry.
    if (document) entries.erase(std::ranges::find_if(entries, isLater), entries.end());
    return MakeSchedule({.commencement = commencement, .opening = opening, .terms = terms, .entries = std::move(entries)}, tax);
}

// A conversion that leaves the premium as it was has set no new one. One to a single premium for the rest may name the paying term of 1 that such
// premiums have. The one that was sold goes on.
void FollowTermsBefore(std::vector<Part>& parts)
{
    for (size_t i = 1; i < parts.size(); ++i) {
        auto& [from, terms, newPremium] = parts[i];
        const Terms& last = parts[i - 1].terms;
        const bool isAsBefore = terms.mode == "P" || (terms.mode == last.mode && terms.PremiumOn(from) == last.PremiumOn(from));
        newPremium = isAsBefore ? parts[i - 1].newPremium : from;
        if (terms.mode != "P") continue;
        if (terms.payingYears == 1) terms.payingYears = last.payingYears;
        terms.before = last.mode == "P" ? last.before : Terms::Before{from, last.mode, last.PremiumOn(from)};
    }
}

void Post(Database& db, Book& book, Belongings& units, Row policy, const TaxRate& tax)
{
    const int key = policy.Int("PolicyPropInternalNo");
    KeepUnits(db, units, policy, units.Of(key), book.deposits.Of(key));
    if (!policy.Has("Date")) return;
    const Schedule made = ScheduleOf(book, policy, tax);
    KeepDues(book.dues, key, book.dues.Of(key), made.dues);
    const StoodBefore before = KeepHistory(book.history, policy, book.history.Of(key), book.conversions.Of(key), made);
    const bool hasOtherTerm = policy.Int("Term") != made.terms.term;
    policy["PlanInternalNo"] = made.terms.plan;
    policy["Term"] = made.terms.term;
    policy["PremiumPayiTerm"] = made.terms.payingYears;
    // Who changes from a mode that the bank or the employer collects to another one pays himself again. If the change is taken back or put right, the
    // mark is what it was before.
    const bool saysWhoPays = SaysWhoPays(made.terms.mode);
    if (policy.Text("Mode") != made.terms.mode && (SaysWhoPays(policy.Text("Mode")) || saysWhoPays)) {
        const bool isAsBefore = before.mode == made.terms.mode || !(SaysWhoPays(before.mode) || saysWhoPays);
        // A bank order that was entered since comes back with the new mode, when a premium before it was deleted and is entered again.
        const bool hasOrder = policy.Bit("ECS") && !SaysWhoPays(policy.Text("Mode")), hadOrder = before.kept && before.kept.Bit("ECSAfter");
        if (before.kept) before.kept["ECSAfter"] = hasOrder && isAsBefore ? QVariant(true) : QVariant();
        policy["ECS"] = isAsBefore && !before.ecs.isNull() ? before.ecs.toBool() : IsCollected(made.terms.mode) || (hadOrder && !saysWhoPays);
    }
    policy["Mode"] = made.terms.mode;
    const bool keptAnnuity = before.ecs.isNull();    // An older conversion left it as it was, and so does its end.
    if (hasOtherTerm && !keptAnnuity)    // Nobody knows yet what a pension pays that begins on another day. It can be entered in the policy.
        policy["Annuity"] = before.term == made.terms.term ? before.annuity : QVariant();
    if (policy.Has("Annuity") && !keptAnnuity)
        policy["Annuity"] = AnnuityOf(made.terms.sumAssured, hasOtherTerm ? before.sum : policy.Amount("SumAssured"), policy.Amount("Annuity"));
    policy["SumAssured"] = made.terms.sumAssured;
    policy["AccidentAmount"] = made.terms.accidentAmount;
    policy["Premium"] = made.terms.premium;
    if (policy.Amount("Premium2") != made.terms.premium2) policy["Premium2"] = made.terms.premium2;
    policy["LastUnPaidPremium"] = made.firstUnpaid;
}
}

// Where a sum would have left him nothing, he has kept his own. Then the lives have more than the policy, and the next sum is held against theirs.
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
            Book book(db, some);
            Belongings units(db, "PolicyProposalUnit", "PolicyPropInternalNo", book.IfAny({"PolicyProposalUnit", "PremiumDeposit"}, some));
            for (int i = 0; i < book.policies.Count(); ++i) {
                const Row policy = book.policies.At(i);
                Post(db, book, units, policy, [&](const Terms& terms, QDate due) { return rate(terms, policy.Date("Date"), due); });
            }
            for (const Row& policy : book.policies.Rows())
                if (policy.Changed("Term")) prolonged.insert(policy.Int("PolicyPropInternalNo"));
            for (const Row& policy : book.policies.Rows())
                FollowPrincipal(db, policy.Int("PolicyPropInternalNo"), policy.Before("SumAssured").value<Money>(), policy.Amount("SumAssured"));
            Write(db, {&book.history, &book.dues, &units, &book.policies});
        }
        PostLoans(db, prolonged);
        SetStatus(db, policies);
    });
}

void spRepostServiceTax(Database& db, int plan)
{
    spPostPremiumDue(db, KeysOf(db.Run("select PolicyPropInternalNo from PolicyProposal where PlanInternalNo = :plan union "
                                       "select PolicyPropInternalNo from Conversion where PlanInternalNo = :plan union "
                                       "select PolicyPropInternalNo from ConversionHistory where PlanInternalNo = :plan",
                                       {{"plan", plan}})));
}

static Money Untaxed(const Terms&, QDate) { return {}; }

QHash<int, TermsHeld> ReadTerms(Database& db, const QVariantList& policies)
{
    QHash<int, TermsHeld> held;
    RecordSet current(db, "select PolicyPropInternalNo, PlanInternalNo, Term, PremiumPayiTerm, Mode, SumAssured, AccidentAmount, Premium, Premium2, "
                          "Premium2DOC, (select count(*) from ConversionHistory as h where h.PolicyPropInternalNo = p.PolicyPropInternalNo) as "
                          "Conversions from PolicyProposal as p where PolicyPropInternalNo in (:policies)");
    current.Open({{"policies", policies}});
    Keys converted;
    for (const Row& policy : current.Rows()) {
        held[policy.Int("PolicyPropInternalNo")] = TermsHeld(TermsOf(policy));
        if (policy.Has("Conversions")) converted.insert(policy.Int("PolicyPropInternalNo"));
    }
    for (const Keys& some : InParts(converted, 200)) {
        Book book(db, some);
        for (const Row& policy : book.policies.Rows()) {
            if (!policy.Has("Date")) continue;
            Schedule made = ScheduleOf(book, policy, Untaxed);
            TermsHeld& terms = held[policy.Int("PolicyPropInternalNo")];
            terms.parts = std::move(made.parts);
            FollowTermsBefore(terms.parts);
            const auto owed = std::ranges::find_if(made.dues, [](const Due& due) { return due.paid < due.amount; });
            if (owed != made.dues.end()) terms.unpaid = owed->date;
        }
    }
    return held;
}

Keys DepositsAtOtherPrices(Database& db, int policy, Entry deposit, int instalments)
{
    Book book(db, {policy});
    std::map<int, Money> receipts;
    for (const Row& later : book.deposits.Of(policy)) {
        const bool isPriced = later.Text("DepositType") == "P" && !later.Has("BounceDate") && !later.Bit("PaidWhenDue") && later.Has("PremiumAmount");
        if (isPriced && later.Int("PremiumDepositInternalNo") > deposit.key)
            receipts[later.Int("PremiumDepositInternalNo")] += later.Amount("PremiumAmount");
    }
    if (receipts.empty() || !book.policies.Count() || !book.policies.At(0).Has("Date")) return {};
    const auto costs = [&] {
        std::map<int, Money> sums;
        for (const auto& [key, amount] : receipts) sums[key] = {};
        for (const Due& due : ScheduleOf(book, book.policies.At(0), Untaxed, 0, &deposit).dues)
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
    Book book(db, {policy});
    for (const Row& row : book.policies.Rows())
        for (const Due& due : ScheduleOf(book, row, Untaxed, document).dues)
            if (due.paid < due.amount) unpaid.push_back({due.date, due.amount});
    return unpaid;
}

}
