/*
 * Reads the stored policies with the periods of their terms, works out what a source changes in
 * one, and carries out the user's corrections to the tree. ReadStoredPolicies yields the stored
 * side of a PolicyChange. Its questions build on each other: HasNewTerms decides whether it
 * converts, ConvertsFrom where the new terms begin, and the instalment counts are measured from
 * there. Ticks such as Convert and GoBack are read on every call, so the answers follow the user
 * at once. In the WorkBook, rows are indexes into its lists, and a correction has to keep the
 * ticks of policies, members and families in step.
 */
#include "import/WorkBook.h"
#include "core/Modes.h"
#include "core/NextPremium.h"
#include "core/PaidPremiums.h"
#include "core/PolicyStatus.h"
#include "import/analysis/Likeness.h"
#include "import/analysis/Names.h"
#include "plans/premium/Arrears.h"
#include "platform/data/Cells.h"
#include "platform/data/Dates.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"

namespace importing {
namespace {
bool Same(const QString& a, const QString& b) { return a.compare(b, Qt::CaseInsensitive) == 0; }
}

QString PrintNameOf(const QString& salutation, const QString& name) { return (salutation + ' ' + name).trimmed(); }

// ---- stored policies

namespace {
// Each row closes the period before it of the same policy, so the rows must come in the order of
// PeriodNo. The last period of a policy keeps an invalid until, which means that it is open.
QHash<int, std::vector<StoredPolicy::Period>> ReadPeriods()    // by policy
{
    QHash<int, std::vector<StoredPolicy::Period>> all;
    for (QSqlQuery row = Db().Run(
             "select x.PolicyPropInternalNo, FromDate, " + PremiumOn("FromDate", "x") +
             ", x.SumAssured from PolicyPeriod x join PolicyProposal p on p.PolicyPropInternalNo = x.PolicyPropInternalNo order by x.PeriodNo");
         row.next();) {
        int policy = 0;
        StoredPolicy::Period period;
        Cells(row) >> policy >> period.from >> period.premium >> period.sumAssured;
        std::vector<StoredPolicy::Period>& periods = all[policy];
        if (!periods.empty()) periods.back().until = period.from;
        periods.push_back(period);
    }
    return all;
}
}

// Keys are the cleaned numbers, so whoever looks one up must clean it in the same way. The periods
// are read beforehand in one query and then looked up by policy.
QHash<QString, StoredPolicy> ReadStoredPolicies()
{
    const QHash<int, std::vector<StoredPolicy::Period>> periods = ReadPeriods();
    QHash<QString, StoredPolicy> policies;
    // The returned cheques are grouped by policy before the join. Joined one by one, a policy with
    // two of them would come out twice.
    QSqlQuery row = Db().Run(
        "select PolicyNo, PolicyPropInternalNo, PlanInternalNo, Term, PremiumPayiTerm, Mode, Nominee, SumAssured, AccidentAmount, Premium, Premium2, "
        "Premium2DOC, SurvivalBenefitOption, " +
            nextPremium +
            ", (select Date from InsuranceTransaction where TransactionInternalNo = PolicyPropInternalNo), "
            "(case when not exists (select 1 from PremiumDue w where w.PolicyPropInternalNo = p.PolicyPropInternalNo and w.DueDate > :today and " +
            IsWaived("w") +
            ") then LastUnPaidPremium end), "
            "(select count(*) from PremiumDue d where d.PolicyPropInternalNo = p.PolicyPropInternalNo and PremiumAmount > AdjustAmount), "
            "case when PolicyPropInternalNo in (select PolicyPropInternalNo from PremiumDeposit union select PolicyPropInternalNo from Conversion) "
            "then 1 else 0 end, "
            "(select count(*) from Maturity m where m.PolicyPropInternalNo = p.PolicyPropInternalNo and " +
            ClosesPolicy("m") +
            "), (select max(DueDate) from PremiumDue d where d.PolicyPropInternalNo = p.PolicyPropInternalNo and PremiumDepositInternalNo > 0), "
            "FupUpdatedOn, ReturnedOn, " +
            plans::HasReturn() +
            ", FamilyInternalNo, HolderInternalNo, ProposerInternalNo, JointHolderInternalNo, Name, BirthDate "
            "from PolicyProposal p left join (select d.PolicyPropInternalNo as ReturnedFor, max(BounceDate) as ReturnedOn from PremiumDeposit d join "
            "PolicyProposal o on o.PolicyPropInternalNo = d.PolicyPropInternalNo where DepositType = 'P' and "
            "BounceDate is not null and (FupUpdatedOn is null or BounceDate <> FupUpdatedOn) group by d.PolicyPropInternalNo) as r on ReturnedFor = "
            "p.PolicyPropInternalNo left join Member on MemberInternalNo = HolderInternalNo order by PolicyPropInternalNo",
        {{"today", Today()}});
    while (row.next()) {
        QString typed;
        StoredPolicy p;
        // The columns are taken in the order of the select, so a column that is added or moved
        // there must be added or moved here too.
        Cells(row) >> typed >> p.key >> p.plan >> p.term >> p.payingTerm >> p.mode >> p.nominee >> p.sumAssured >> p.accidentAmount >> p.premium >>
            p.premium2 >> p.premium2From >> p.option >> p.nextPremium >> p.commencement >> p.firstUnpaid >> p.owes >> p.hasHistory >> p.hasEnded >>
            p.lastDeposited >> p.toldOn >> p.lastReturned >> p.hasReturn >> p.family >> p.holder >> p.proposer >> p.jointHolder >> p.holderName >>
            p.holderBirth;
        const QString policyNo = StripToAlphanumeric(typed);    // 958 990-001 is 958990001.
        // Two stored numbers may become one when cleaned. The one typed without separators wins,
        // whichever comes first; of several typed with separators the first stays.
        if (typed != policyNo && policies.contains(policyNo)) continue;
        if (p.hasEnded) p.firstUnpaid = {};    // No premium is due on a policy that a claim has closed.
        // This must follow the line that clears the date of a closed policy. Dues may still stand
        // open in the table where a claim or a waiver means that nobody has to pay them.
        p.owes &= p.firstUnpaid.isValid();
        p.periods = periods.value(p.key);
        policies[policyNo] = p;
    }
    return policies;
}

// What the book has from the file's first unpaid premium on is not new, nor what it has until then.
bool PolicyChange::IsToldAhead() const
{
    // Both ends count by the month: with a period from April 2024 until April 2025, a file date in
    // either April still fits it. Premium and sum assured must both agree, and a period that has
    // begun by the first unpaid premium is no longer ahead.
    return std::ranges::any_of(stored.periods, [this](const StoredPolicy::Period& period) {
        return period.premium == record.premium && period.sumAssured == record.sumAssured && period.from > stored.firstUnpaid &&
               MonthsBetween(period.from, record.FUP) >= 0 && (!period.until.isValid() || MonthsBetween(record.FUP, period.until) >= 0);
    });
}

// A policy that owes nothing can't be converted. With rulesOutConversion the premium isn't
// compared at all, so even the present one counts as new.
bool PolicyChange::HasNewTerms() const { return stored.owes && (rulesOutConversion || (!HasFormerPremium() && !IsToldAhead())); }

// Files write "S" both for salary savings and for a single premium, and one mode for all monthly premiums, whoever collects them.
QString PolicyChange::NewMode() const
{
    // Only a stored mode of one month is kept against the file. A stored quarterly one gives way
    // to whatever the file says.
    const bool isSame = GetModeMonths(stored.mode) == 1 && (GetModeMonths(record.mode) == 1 || (stored.mode == "S" && record.mode == "P"));
    return isSame ? stored.mode : record.mode;
}

// Here and below only the months' names are compared, since a due of the 31st stays on the 28th after February.
bool PolicyChange::HasEarlierDate() const
{
    if (!stored.firstUnpaid.isValid() || !record.FUP.isValid()) return false;
    // The file calls a due unpaid that a deposit has paid, so the date is earlier however few
    // months lie between.
    if (stored.lastDeposited.isValid() && MonthsBetween(stored.lastDeposited, record.FUP) <= 0) return true;
    const int months = GetModeMonths(stored.mode), newMonths = Converts() ? GetModeMonths(NewMode()) : months;
    // The shorter of the two modes sets the step. A quarterly policy that stays so needs three
    // months back, and two are ignored; if it becomes monthly, one is enough. A mode without
    // months has no step, so the answer is no.
    return months && newMonths && MonthsBetween(stored.firstUnpaid, record.FUP) <= -std::min(months, newMonths);
}

bool PolicyChange::MayBePaidAgain() const
{
    const int months = GetModeMonths(stored.mode);
    // Less than one whole instalment ahead pays nothing, so there is nothing to ask the user.
    return mayBeOlder && stored.owes && months && record.FUP.isValid() && MonthsBetween(stored.firstUnpaid, record.FUP) >= months;
}

bool PolicyChange::SettlesReturn() const
{
    // A later date passes here as well as the same one. If the user declines an earlier date,
    // neither this nor MovesBack holds, and the return stays open.
    const bool isSameDate = !mayBeOlder && record.FUP.isValid() && !HasEarlierDate();
    return stored.owes && stored.hasReturn && (isSameDate || MovesBack() || InstalmentsPaid() > 0);
}

QDate PolicyChange::ConvertsFrom() const
{
    if (MovesBack()) return NewFirstUnpaid();
    const int months = GetModeMonths(stored.mode), newMonths = GetModeMonths(NewMode());
    if (!record.FUP.isValid() || !months || !newMonths || record.FUP <= stored.firstUnpaid) return stored.firstUnpaid;
    // Counting back from the file's date in steps of the new mode must end on a due of the old
    // one. Monthly to quarterly, first unpaid in January and the file in May: 4 % 3 leaves 1, so
    // the new terms start in February and have dues in February and May.
    const int ahead = MonthsBetween(stored.firstUnpaid, record.FUP) % newMonths;
    return ahead && ahead % months == 0 ? stored.firstUnpaid.addMonths(ahead) : stored.firstUnpaid;
}

int PolicyChange::InstalmentsPaidBefore() const
{
    if (!Converts() || !PaidUntil().isValid() || stored.mode == "P") return 0;
    // In the example of ConvertsFrom this is 1, for January, and InstalmentsPaidAfter adds 1 for
    // February to April. The max guards the division against a mode without months.
    return MonthsBetween(stored.firstUnpaid, ConvertsFrom()) / std::max(1, GetModeMonths(stored.mode));
}

int PolicyChange::InstalmentsPaidAfter() const
{
    // Without a conversion the stored mode counts from the first unpaid premium, and
    // InstalmentsPaidBefore is 0, so the sum of both holds either way.
    const QString mode = Converts() ? NewMode() : stored.mode;
    const QDate from = Converts() ? ConvertsFrom() : stored.firstUnpaid;
    if (!stored.owes || !PaidUntil().isValid() || mode == "P" || !GetModeMonths(mode)) return 0;
    // The division drops a part of an instalment in both directions: a yearly policy with a file
    // date 7 months ahead gives 0, and one 13 months back gives -1.
    return MonthsBetween(from, PaidUntil()) / GetModeMonths(mode);
}

// Where the user keeps another mode, the file's date may lie between two dues. It also lies inside the last deposit when a yearly cheque has come
// back and the client pays by the month since: then nothing stays of that deposit.
QDate PolicyChange::NewFirstUnpaid() const
{
    if (MovesBack() && stored.lastDeposited.isValid() && MonthsBetween(stored.lastDeposited, record.FUP) > 0) return stored.lastDeposited;
    const int months = GetModeMonths(stored.mode);
    const bool isOtherMode = Converts() && GetModeMonths(NewMode()) != months;
    // In the user's own mode the date moves by whole instalments: quarterly and 4 months ahead
    // gives 4 / 3 * 3 = 3 months. A file date in another mode is taken as it is.
    const QDate date =
        isOtherMode || !months ? record.FUP : stored.firstUnpaid.addMonths(MonthsBetween(stored.firstUnpaid, record.FUP) / months * months);
    // The day comes from the commencement, cut to the length of the month. Begun on a 31st, 15
    // April becomes 30 April, and a 28th left over from February returns to the 31st in March.
    return date.addDays(std::min(stored.commencement.day(), date.daysInMonth()) - date.day());
}

// A file cuts long names short, and the user may have put the surname elsewhere. Once a policy has deposits, its nominee is changed by a conversion.
bool PolicyChange::HasNewNominee() const
{
    // A file without a nominee says nothing about him, so it never clears the stored one.
    const QString known = BareName(stored.nominee), told = BareName(record.nominee);
    const auto sorted = [](const QString& name) {
        QStringList words = name.split(' ');
        words.sort();
        return words;
    };
    // With ANITA KUMAR stored, neither ANITA KUM nor KUMAR ANITA is new. The shortening is looked
    // for in one direction: a longer name in the file counts as new.
    return stored.owes && !stored.hasHistory && !told.isEmpty() && !known.startsWith(told) && sorted(known) != sorted(told);
}

// ---- the tree

bool WorkBook::HasNewAgencies() const { return std::ranges::count(agencies, 0, &WorkAgency::stored) > 0; }
bool WorkBook::HasDecisions() const
{
    // A nominee for a policy that has none isn't asked about, since it replaces nobody. Closing
    // claims and settled returns aren't decisions either.
    return std::ranges::any_of(changes, [](const PolicyChange& change) {
        return change.HasNewTerms() || change.HasEarlierDate() || change.MayBePaidAgain() || change.ReplacesNominee();
    });
}

bool WorkBook::AddressDiffers(const WorkMember& member) const
{
    // The member must be in a family: the row isn't checked against none.
    return OnlyLetters(member.address.Lines()) != OnlyLetters(families[member.family].address.Lines());
}

// Where no age is known, who names nobody else counts as a grown-up.
bool WorkBook::IsDoubtful(const WorkPolicy& policy) const
{
    const TPolicyRecord& record = policy.record;
    const bool hasOtherProposer = record.proposer != record.holder || record.hasUnusedName || record.IsKnownMinor();
    // The file's holder may have been matched to a member of another name, or a proposer or joint
    // holder whom the policy needs may not have been found.
    return BareName(record.holder) != BareName(members[policy.holder].Name) || (hasOtherProposer && policy.proposer == none) ||
           (record.plan.JointLife && policy.jointHolder == none);
}

// Works everything out afresh from the agencies' Selected, so it can be called again after each
// change. Each policy must have an agency.
void WorkBook::DropUnselectedAgencies()
{
    for (WorkFamily& family : families) family.dropped = false;
    for (WorkMember& member : members) member.dropped = false;
    for (WorkPolicy& policy : policies) policy.dropped = !agencies[policy.agency].Selected;
    // The pass for the dropped policies must come first. Someone who holds a policy of an
    // unselected agency and proposes one of a selected agency is dropped by the first pass and
    // brought back by the second.
    for (const bool dropped : {true, false})    // One policy that remains is enough.
        for (const WorkPolicy& policy : policies)
            for (const int member : {policy.holder, policy.proposer, policy.jointHolder})
                if (member != none && policy.dropped == dropped) members[member].dropped = families[members[member].family].dropped = dropped;
    // A stored family may have other policies, so it is left out only if the source has nobody else of it.
    for (const WorkMember& member : members)
        if (families[member.family].stored && !member.dropped) families[member.family].dropped = false;
    if (listsPeople)
        for (WorkMember& member : members) member.dropped = families[member.family].dropped;
    // All are cleared before any is set, since a family's tick is gathered over its members. What
    // was ticked at the family itself is lost here, while ticks of members and policies stay.
    for (const WorkMember& member : members) families[member.family].Checked = false;
    for (const WorkMember& member : members) families[member.family].Checked |= member.IsSaved();
}

void WorkBook::SetChecked(Level level, int row, bool checked)
{
    if (level == Policy) {
        // Ticking a policy takes its people and their families along, or it would be saved without
        // them. Unticking leaves them, as they may be wanted for themselves or for another policy.
        WorkPolicy& policy = policies[row];
        policy.Checked = checked;
        for (const int member : {policy.holder, policy.proposer, policy.jointHolder})
            if (checked && member != none) members[member].Checked = families[members[member].family].Checked = true;
        return;
    }
    const auto isMeant = [&](int member) { return member != none && (level == Member ? member : members[member].family) == row; };
    // Checked before anything is changed, so a refusal leaves the book as it was. Policies held by
    // the people concerned don't stand in the way, because they are unticked as well.
    for (const WorkPolicy& policy : policies)
        if (!checked && policy.IsSaved() && !isMeant(policy.holder) && (isMeant(policy.proposer) || isMeant(policy.jointHolder)))
            throw DatabaseError{"The Member cannot be Unchecked because Policy No : " + policy.record.policyNo + " has this member as its Proposer"};
    // Unticking a member leaves his family alone here; the last line unticks it if nobody else in
    // it is saved.
    if (level == Family || checked) families[level == Family ? row : members[row].family].Checked = checked;
    for (int i = 0; i < std::ssize(members); ++i)
        if (isMeant(i)) members[i].Checked = checked;
    // Goes through the Policy level so that ticking a holder also ticks his proposer and joint
    // holder, even in other families.
    for (int i = 0; i < std::ssize(policies); ++i)
        if (isMeant(policies[i].holder)) SetChecked(Policy, i, checked);
    UntickIfEmpty(level == Family ? row : members[row].family);
}

void WorkBook::UntickIfEmpty(int family)
{
    // Can only take a tick away. A family that the user has unticked isn't ticked again.
    families[family].Checked &= std::ranges::any_of(members, [&](const WorkMember& member) { return member.family == family && member.IsSaved(); });
}

int WorkBook::CreateFamilyForMember(int row)
{
    WorkMember& member = members[row];
    if (Same(member.Name, families[member.family].Name))
        throw DatabaseError{"A New Family for this member name cannot be made because\nthis member already exists under a family with same name"};
    // The database is asked too, as the tree needn't hold all stored families. With every namesake
    // refused here, MoveMember has no reason to ask, so no empty family is left behind by a No.
    if (std::ranges::any_of(families, [&](const WorkFamily& family) { return Same(family.Name, member.Name); }) ||
        Db().Int("select count(*) from Family where Name = :name", {{"name", member.Name}}))
        throw DatabaseError{"A Family with this Name already exists"};
    families.push_back({{}, member.Name, member.Salutation, WithoutNumber(member.Name), member.address});
    // A new row is ticked by default, which would be wrong for a member who isn't.
    families.back().Checked = member.Checked;
    MoveMember(row, int(families.size()) - 1);
    return member.family;
}

int WorkBook::TakeOtherFamily(int other)
{
    // Added at the end, so the rows that members already name stay valid. In otherFamilies the
    // later ones move up by one, so indexes kept from before are out of date.
    families.push_back(otherFamilies[other]);
    otherFamilies.erase(otherFamilies.begin() + other);
    return int(families.size()) - 1;
}

void WorkBook::MoveMember(int row, int family)
{
    WorkMember& member = members[row];
    // The family that he leaves counts as well if it bears his name; the one he goes to doesn't.
    const bool leavesNamesake =
        std::ranges::any_of(families, [&](const WorkFamily& f) { return &f != &families[family] && Same(f.Name, member.Name); });
    if (leavesNamesake && !ask->Yes("Family with same Member Name already exists\nDo you still want to change Family of this Member?")) throw Abort{};
    // The question comes before this, so a No changes nothing. His policies name him and not the
    // family, so they come along by themselves. The old family is looked at only once he is out of
    // it.
    const int left = std::exchange(member.family, family);
    families[family].Checked |= member.Checked;
    UntickIfEmpty(left);
}

void WorkBook::ChangeSalutation(int row, const QString& salutation)
{
    WorkMember& member = members[row];
    WorkFamily& family = families[member.family];
    // A new family named after him shares his salutation. This must be compared before the
    // member's own is overwritten.
    if (!family.stored && Same(family.Name, member.Name) && family.Salutation == member.Salutation) family.Salutation = salutation;
    member.Salutation = salutation;
    member.PrintName = PrintNameOf(salutation, WithoutNumber(member.Name));
}

void WorkBook::ChangeHolder(int row, int member)
{
    WorkPolicy& policy = policies[row];
    // Without a date of birth in the source there is nothing to compare, and any member is
    // accepted.
    if (policy.record.DOB.isValid() && policy.record.DOB != members[member].BirthDate)
        throw DatabaseError{
            "This Policy Cannot be Transfered Because : \nDate of Birth of the Policy Holder\ndoes not match the Date of Birth Of the "
            "Selected Member"};
    // Whoever proposed for himself is followed by the new holder. This and the next line need the
    // old holder, so they come before he is replaced.
    if (policy.proposer == policy.holder) policy.proposer = member;
    // If the joint holder becomes the holder, the two change places, so that nobody is both.
    if (policy.jointHolder == member) policy.jointHolder = policy.holder;
    policy.holder = member;
    if (policy.record.proposer == policy.record.holder) policy.record.proposer = members[member].Name;
    // The names of the record go along, or IsDoubtful would keep marking a policy that the user
    // has just put right.
    policy.record.holder = members[member].Name;
    // Sets the same tick once more, which ticks the new holder and his family if the policy is to
    // be saved.
    SetChecked(Policy, row, policy.Checked);
}

void WorkBook::ChangeProposer(int row, int member)
{
    policies[row].proposer = member;
    // The new proposer may be unticked or in an unticked family, so a ticked policy has to tick
    // both.
    SetChecked(Policy, row, policies[row].Checked);
}

}
