#include "core/Amounts.h"
#include "core/InstalmentInMode.h"
#include "core/Modes.h"
#include "import/save/Steps.h"
#include "ledger/Deaths.h"
#include "ledger/Earnings.h"
#include "ledger/Records.h"
#include "ledger/Schedule.h"
#include "ledger/TermsHeld.h"
#include "lines/LineTable.h"
#include "plans/RiderTerms.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"

namespace importing {
namespace {
constexpr int paidAtPortal = 4;

void UpdatePolicy(int policy, QDate toldOn, Values values)
{
    values.emplace_back("FupUpdatedOn", toldOn);
    QStringList assignments;
    for (const auto& [column, value] : values) assignments << column + " = :" + column;
    values.emplace_back("policy", policy);
    Db().Run("update PolicyProposal set " + assignments.join(", ") + " where PolicyPropInternalNo = :policy", values);
}

// Files don't tell how much accident cover there is. Later terms in the book with the file's sum do, unless the file rules these terms out.
bool IsCoverToldLater(const PolicyChange& change)
{
    return std::ranges::any_of(change.stored.periods, [&](const StoredPolicy::Period& period) {
        return period.from > change.stored.firstUnpaid && period.sumAssured == change.record.sumAssured &&
               (period.premium == change.record.premium || !change.rulesOutConversion);
    });
}

// The premium and whatever else differs. Where the policy would change later, all terms are told, so that none of an older conversion comes back.
Values NewTerms(const PolicyChange& change, Money cover, const QString& payingTermColumn, Money premium)
{
    const StoredPolicy& stored = change.stored;
    const TPolicyRecord& record = change.record;
    const bool all = !stored.periods.empty() && stored.periods.back().from > stored.firstUnpaid;
    Values terms{{"Premium", QVariant::fromValue(premium)}};
    if (all || record.plan.PlanInternalNo != stored.plan) terms.emplace_back("PlanInternalNo", record.plan.PlanInternalNo);
    if (all || record.term != stored.term) terms.emplace_back("Term", record.term);
    if (all || record.payingTerm != stored.payingTerm) terms.emplace_back(payingTermColumn, record.payingTerm);
    if (all || record.sumAssured != stored.sumAssured) terms.emplace_back("SumAssured", QVariant::fromValue(record.sumAssured));
    if (cover != stored.accidentAmount || (all && !IsCoverToldLater(change))) terms.emplace_back("AccidentAmount", QVariant::fromValue(cover));
    if (all || change.NewMode() != stored.mode) terms.emplace_back("Mode", change.NewMode());
    return terms;
}

// A rider's premium is one instalment, like the policy's, and costs as much a year in another mode. Of a smaller policy the riders cover less.
void FitRiders(const PolicyChange& change, plans::TPolicyDetail right)
{
    if (right.Riders.empty()) return;
    const QString before = change.stored.mode, now = right.Mode;
    const bool isSplit = GetModeMonths(before) != GetModeMonths(now) && before != "P" && now != "P";
    for (plans::TRider& rider : right.Riders) {
        if (isSplit) rider.RiderPremium = InstalmentInMode(rider.RiderPremium, before, now);
        if (right.SumAssured < change.stored.sumAssured) plans::Fit(rider, right);
        rider.RiderPremium = RoundAmount(rider.RiderPremium);
    }
    RecordSet riders(Db(), "select * from PolicyProposalRider where PolicyPropInternalNo = :policy order by PolicyProposalRiderInternalNo",
                     "PolicyProposalRider");
    riders.Open({{"policy", change.stored.key}});
    lines::SetRiders(riders.Rows(), right.Riders);
    Db().Write(riders);
}

void WriteConversion(const PolicyChange& change, Money cover, QDate from, Batch& batch)
{
    Values row = NewTerms(change, cover, "PremiumPayingTerm", change.record.premium);
    row.emplace_back("ConversionInternalNo", batch.AddDocument("CON", from));
    row.insert(row.end(), {{"PolicyPropInternalNo", change.stored.key}, {"ApplicableFrom", from}, {"ConversionType", fromFile}});
    batch.Add("Conversion", row);
}

// Premiums of a policy: how many, and what they come to.
using Dues = std::pair<int, Money>;
Dues DuesBefore(int policy, QDate unpaid, const QString& which)
{
    QSqlQuery dues =
        Db().Run("select count(*), sum(PremiumAmount) from PremiumDue where PolicyPropInternalNo = :policy and DueDate < :month and " + which,
                 {{"policy", policy}, {"month", unpaid.addDays(1 - unpaid.day())}});
    dues.next();
    return {dues.value(0).toInt(), Normal(Type::Money, dues.value(1)).value<Money>()};
}

// What the file has as paid since. Of a converted policy the months don't tell how many premiums these are, nor what each was.
std::vector<Dues> PaidSince(const PolicyChange& change)
{
    if (change.InstalmentsPaid() <= 0) return {};
    if (!change.stored.periods.empty() && !change.Converts()) {
        const Dues open = DuesBefore(change.stored.key, change.record.FUP, "coalesce(AdjustAmount, 0) < PremiumAmount");
        return open.first ? std::vector{open} : std::vector<Dues>();
    }
    const Money next = change.stored.nextPremium, premium = change.HasNewTerms() && !change.Convert ? next : change.record.premium;
    const int before = change.InstalmentsPaidBefore(), after = change.InstalmentsPaidAfter();
    return {{before, next * before}, {after, premium * after}};
}

void AddDeposits(int policy, const std::vector<Dues>& paid, bool fromPortal, Batch& batch)
{
    for (const auto& [instalments, amount] : paid)
        if (instalments > 0)
            batch.Add("PremiumDeposit", {{"PremiumDepositInternalNo", batch.AddDocument("PDP", Today())},
                                         {"PremiumDepositDetailInternalNo", batch.NextKey("PremiumDeposit")},
                                         {"PolicyPropInternalNo", policy},
                                         {"NoOfInstallment", instalments},
                                         {"PremiumAmount", QVariant::fromValue(amount)},
                                         {"PaidWhenDue", true},
                                         {"ChequeNo", fromPortal ? QVariant(paidAtPortal) : QVariant()}});
}

// The deposits bounce that have paid a premium from the file's first unpaid one on. What they have paid before it is deposited anew.
void MoveBack(const PolicyChange& change, bool fromPortal, Batch& batch)
{
    const QDate unpaid = change.NewFirstUnpaid();
    const QString ofPolicy = " where PolicyPropInternalNo = :policy and ",
                  bounced = "PremiumDepositInternalNo in (select PremiumDepositInternalNo from PremiumDue" + ofPolicy + "DueDate >= :month)";
    AddDeposits(change.stored.key, {DuesBefore(change.stored.key, unpaid, bounced)}, fromPortal, batch);
    Db().Run("update PremiumDeposit set BounceDate = (select case when Date > :day then Date else :day end from InsuranceTransaction where "
             "TransactionInternalNo = PremiumDepositInternalNo)" +
                 ofPolicy + "BounceDate is null and " + bounced,
             {{"policy", change.stored.key}, {"month", unpaid.addDays(1 - unpaid.day())}, {"day", change.record.toldOn}});
    batch.tables << "PremiumDeposit";
    // Premiums from before the first deposit have no rows. The first row tells where these begin.
    Db().Run(
        "update PremiumDue set DueDate = :unpaid, AdjustAmount = 0" + ofPolicy +
            "PremiumDueInternalNo = (select min(PremiumDueInternalNo) from PremiumDue where PolicyPropInternalNo = :policy) and DueDate > :unpaid",
        {{"policy", change.stored.key}, {"unpaid", unpaid}});
}

// The book has other terms from a later day on, no later than this one.
bool WouldChangeUntil(const PolicyChange& change, QDate day)
{
    return std::ranges::any_of(change.stored.periods, [&](const StoredPolicy::Period& period) {
        return period.from > change.stored.firstUnpaid && MonthsBetween(period.from, day) >= 0;
    });
}

// Their premiums are others by the file, or open again.
ledger::Keys PoliciesPutRight(const std::vector<PolicyChange>& changes)
{
    ledger::Keys policies;
    for (const PolicyChange& change : changes)
        if (change.Converts() || change.MovesBack()) policies.insert(change.stored.key);
    return policies;
}

enum class Way { KeepTerms, Correct, Convert, MoveBack };

// A policy without deposits and conversions is simply corrected, unless premiums of the terms before stay unpaid. One that moves back
// over deposits first gets the terms of then, and the new ones in a second round (SaveFupAndConversions).
Way WayOf(const PolicyChange& change)
{
    const bool leavesUnpaid = change.Converts() && change.ConvertsFrom() > change.stored.firstUnpaid && !change.InstalmentsPaidBefore();
    const bool hasHistory = change.stored.hasHistory || leavesUnpaid;
    if (change.MovesBack() && hasHistory) return Way::MoveBack;
    if (!change.Converts()) return Way::KeepTerms;
    return hasHistory ? Way::Convert : Way::Correct;
}

// The terms of the policy itself, with all that hangs on them. `right`: the policy as it is then.
Values CorrectTerms(const PolicyChange& change, const plans::TPolicyDetail& right, Batch& batch)
{
    const StoredPolicy& stored = change.stored;
    const QString mode = change.NewMode(), before = stored.mode;
    ledger::Terms terms = TermsOf(change.record);
    // A later premium that was entered for another plan or mode is none in this one. Once it falls due, it is the one that the file tells.
    const bool endsLater = change.record.plan.PlanInternalNo != stored.plan || GetModeMonths(mode) != GetModeMonths(before);
    if (!endsLater && terms.premium2 == 0 &&
        ledger::Terms{.premium2 = stored.premium2, .premium2From = stored.premium2From}.HasSecondPremium(change.ConvertsFrom()))
        terms.premium2 = std::exchange(terms.premium, stored.premium);
    Values corrected = NewTerms(change, right.AccidentAmount, "PremiumPayiTerm", terms.premium);
    if (mode != before && (ledger::SaysWhoPays(mode) || ledger::SaysWhoPays(before))) corrected.emplace_back("ECS", ledger::IsCollected(mode));
    if (terms.premium2 != 0 || (stored.premium2 != 0 && endsLater)) corrected.emplace_back("Premium2", QVariant::fromValue(terms.premium2));
    if (terms.premium2 != 0 && stored.premium2 == 0) corrected.emplace_back("Premium2DOC", terms.premium2From);
    FitRiders(change, right);
    ledger::FollowPrincipal(Db(), stored.key, stored.sumAssured, change.record.sumAssured);
    batch.tables << "PolicyProposalRider"
                 << "PolicyProposalHolder";
    return corrected;
}

// False: nothing was done.
bool Apply(const PolicyChange& change, const std::vector<int>& members, bool fromPortal, Batch& batch)
{
    const StoredPolicy& stored = change.stored;
    const std::vector<Dues> paid = PaidSince(change);
    Values corrected;
    for (const auto& [column, member] : {std::pair{"ProposerInternalNo", change.proposer}, {"JointHolderInternalNo", change.jointHolder}})
        if (member != none && members[member]) corrected.emplace_back(column, members[member]);
    if (paid.empty() && !change.MovesBack() && !change.Converts() && !change.ChangesNominee() && !change.Ends() && !change.SettlesReturn() &&
        corrected.empty())
        return false;
    if (change.SettlesReturn()) ledger::SettleReturns(Db(), stored.key);
    if (change.Ends()) AddClosingClaim(stored.key, change.record, batch);
    const Way way = WayOf(change);
    const QDate convertsFrom = change.ConvertsFrom();
    if (way == Way::MoveBack) MoveBack(change, fromPortal, batch);
    if (way == Way::Convert || way == Way::Correct) {
        const plans::TPolicyDetail right = OnceRight(change);
        if (way == Way::Convert) WriteConversion(change, right.AccidentAmount, convertsFrom, batch);
        const Money option = right.SurvivalBenefitOption;
        if (option != stored.option) corrected.emplace_back("SurvivalBenefitOption", option > 0 ? QVariant::fromValue(option) : QVariant());
        const Money sum = way == Way::Convert ? stored.sumAssured : change.record.sumAssured;    // The ledger makes it that of the conversion.
        InsurePrincipal(stored.key, stored.holder, change.record.plan.PlanInternalNo, sum, batch);
        if (way == Way::Correct) std::ranges::copy(CorrectTerms(change, right, batch), back_inserter(corrected));
    }
    if (change.ChangesNominee())    // What is known of the one before isn't true of him.
        corrected.insert(
            corrected.end(),
            {{"Nominee", change.record.nominee}, {"AgeOfNominee", QVariant()}, {"RelationWithNominee", QVariant()}, {"Appointee", QVariant()}});
    if (change.MovesBack() || (way == Way::Correct && convertsFrom != stored.firstUnpaid))
        corrected.emplace_back("LastUnPaidPremium", change.NewFirstUnpaid());
    else
        AddDeposits(stored.key, paid, fromPortal, batch);
    UpdatePolicy(stored.key, change.record.toldOn, corrected);
    return true;
}
}

void SaveFupAndConversions(const WorkBook& book, const std::vector<int>& members, Batch& batch)
{
    Progress progress("Saving New FUP Dates along with conversion details...", 4 * std::ssize(book.changes));
    const ledger::BilledEarnings earnings(Db(), PoliciesPutRight(book.changes));
    ledger::NoteReturns(Db());
    ledger::Keys changed;
    const auto save = [&](const std::vector<PolicyChange>& changes) {
        for (const PolicyChange& change : changes) {
            if (Apply(change, members, book.fromPortal, batch)) changed.insert(change.stored.key);
            progress.Step();
        }
        batch.Write();
        batch.tables << "PolicyProposal";
    };
    const auto post = [&] {
        for (const ledger::Keys& some : ledger::InParts(changed, 200)) {
            ledger::spPostPremiumDue(Db(), some);
            progress.Step(3 * std::ssize(some));
        }
    };
    // Where a file has the former premium, and as paid beyond the day on which a conversion was to begin, the insurer has taken that back.
    std::vector<PolicyChange> changes = book.changes;
    for (PolicyChange& change : changes)
        change.rulesOutConversion = change.HasFormerPremium() && !change.IsToldAhead() && change.InstalmentsPaid() > 0 &&
                                    WouldChangeUntil(change, change.record.FUP.addMonths(-1));
    save(changes);
    changed.merge(ledger::FollowDeaths(Db()));    // Claims tell of them.
    post();

    // Back before a conversion a policy has the terms of then, and takes those of the file once more. By these the file's date may lie inside a
    // deposit for a longer time, which bounces as well.
    changes = book.changes;
    for (int round = 0; round < 2; ++round) {
        std::erase_if(changes, [](const PolicyChange& c) { return !c.MovesBack() || !c.Convert; });
        if (changes.empty()) break;
        const QHash<QString, StoredPolicy> stored = ReadStoredPolicies();
        for (PolicyChange& change : changes) {
            const QDate unpaidBefore = change.stored.firstUnpaid;
            change = {stored.value(change.record.policyNo), change.record};
            change.rulesOutConversion = WouldChangeUntil(change, unpaidBefore);
        }
        std::erase_if(changes, [](const PolicyChange& change) { return !change.HasNewTerms() && !change.HasEarlierDate(); });
        changed.clear();
        save(changes);
        post();
    }
    earnings.Follow();
}

}
