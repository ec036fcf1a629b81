/*
 * Turns one or two proposals into a policy. FollowProposals copies what was proposed, links the
 * proposals and keeps a fingerprint of what it read; FitToDay or FollowDate then adapts term,
 * cover and premium to the commencement. A policy that was stored before its proposal keeps its
 * own terms and gets what it lacks. Check tests the entries and gathers objections to the date.
 * Recheck reads the proposals once more and compares the fingerprints, so that a change made by
 * another user in between is noticed.
 */
#include "transactions/proposals/ConfirmationRules.h"
#include "clients/people/Lives.h"
#include "clients/policies/Policy.h"
#include "clients/policies/PolicyParties.h"
#include "core/Modes.h"
#include "core/People.h"
#include "ledger/Schedule.h"
#include "lines/Checks.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "plans/PutRight.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "transactions/PolicyDocument.h"
#include "transactions/proposals/ProposalRules.h"

using namespace entity;
using namespace document;

namespace confirmation {
namespace {
// asRead is a suffix: FirstProposalAsRead holds the fingerprint of the proposal chosen in
// FirstProposal.
const QString first = "FirstProposal", second = "SecondProposal", asRead = "AsRead";

// A stored proposal with the codes of its agency. Without one, all columns read as null.
struct StoredProposal : RecordSet {
    // The inner join finds a proposal only together with its agency. If nothing is found, the row
    // tests as false, which callers use to see whether a proposal was chosen or still exists.
    explicit StoredProposal(int key)
        : RecordSet(Db(), "select o.*, a.AgencyCode, a.DOCode, a.BranchInternalNo from Proposal o "
                          "join Agency a on a.AgencyInternalNo = o.AgencyInternalNo where o.ProposalInternalNo = :key")
    {
        Open({{"key", key}});
        row = Current();
    }
    Row row;
};

// The policy's columns that come from the first proposal, and the proposal's name for them where that is another.
const std::vector<std::pair<QString, QString>> taken{{"AgencyInternalNo", {}},
                                                     {"AgencyCode", {}},
                                                     {"DOCode", {}},
                                                     {"BranchInternalNo", {}},
                                                     {"ProposerInternalNo", {}},
                                                     {"HolderInternalNo", {}},
                                                     {"PlanInternalNo", {}},
                                                     {"Term", {}},
                                                     {"PremiumPayiTerm", "PremiumPayingTerm"},
                                                     {"Mode", {}},
                                                     {"SumAssured", {}},
                                                     {"AccidentAmount", {}},
                                                     {"Premium", {}},
                                                     {"CashOption", {}},
                                                     {"AnnuityOptionInternalNo", {}},
                                                     {"AnnuityMode", {}},
                                                     {"Annuity", {}},
                                                     {"HandicapChildAge", {}},
                                                     {"SurvivalBenefitOption", {}},
                                                     {"Nominee", {}},
                                                     {"AgeOfNominee", "NomineeAge"},
                                                     {"RelationWithNominee", "NomineeRelationWithHolder"},
                                                     {"Appointee", {}},
                                                     {"AgeProof", {}},
                                                     {"EmployeeCode", {}},
                                                     {"PaysheetCode", {}}};

// All that a policy takes from a proposal. It tells whether another desk has changed that since the proposal was chosen.
QString Fingerprint(Row proposal)
{
    // The text is compared and not read. If another desk raises the premium from 5,000 to 5,200,
    // one value in it differs and Recheck refuses the confirmation. A column that the policy
    // starts to take must be added to taken or to the list below, or its changes go unnoticed.
    QStringList values;
    const auto add = [&](const QVariant& value) { values << Bound(value, false).toString(); };
    for (const auto& [column, there] : taken) add(proposal.Value(there.isEmpty() ? column : there));
    for (const char* column : {"JointHolderInternalNo", "BackDating"}) add(proposal.Value(column));
    for (const QString table : {"ProposalRider", "ProposalHolder"}) {
        // The fixed order matters: the same lines read in another order would look like a change.
        RecordSet rows(Db(), "select * from " + table + " where ProposalInternalNo = :proposal order by " + table + "InternalNo");
        rows.Open({{"proposal", proposal.Int("ProposalInternalNo")}});
        for (const Row& row : rows.Rows())
            for (int i = 0; i < rows.columnCount(); ++i) add(row.Value(rows.ColumnName(i)));
    }
    return values.join('\t');
}

// A policy p that came from a file or was typed before its proposal o was confirmed. The client may have bought the same for years.
const QString becameOf = "o.PolicyPropInternalNo is null and o.PlanInternalNo = p.PlanInternalNo and o.SumAssured = p.SumAssured and "
                         "o.HolderInternalNo in (p.HolderInternalNo, p.JointHolderInternalNo) and "
                         "(select Date from InsuranceTransaction where TransactionInternalNo = p.PolicyPropInternalNo) >= AddMonths(coalesce("
                         "o.BackDating, (select Date from InsuranceTransaction where TransactionInternalNo = o.ProposalInternalNo)), -12)";

// Its own terms hold, whichever proposal is linked to it.
bool CameBeforeProposal(Row policy) { return !policy.IsNew() && policy.Bit("FromPolicy"); }

void CheckPolicyNo(Row policy)
{
    if (!policy.Has("PolicyNo") || !policy.Changed("PolicyNo")) return;
    // Counts policies of the same number that have no proposal linked to them. Those that have one
    // are left to the test in Recheck.
    Refuse(Db().Int("select count(*) from PolicyProposal p where PolicyNo = :number and PolicyPropInternalNo <> :own "
                    "and not exists (select 1 from Proposal o where o.PolicyPropInternalNo = p.PolicyPropInternalNo)",
                    {{"number", policy.Text("PolicyNo")}, {"own", policy.Value(policyKey)}}),
           "This Policy No is already entered through Policy Register", "PolicyNo");
}

// A policy that is stored already opens if its proposal still waits to be confirmed.
void FollowPolicyNo(Row policy)
{
    if (!policy.Has("PolicyNo") || !policy.Changed("PolicyNo")) return;
    // min gives null if no policy fits, and the lowest key if several do. A policy fits up to
    // twelve months before the day proposed: for a proposal of 10 June 2024, from 10 June 2023 on.
    const QVariant stored = Db().Value("select min(p.PolicyPropInternalNo) from PolicyProposal p where PolicyNo = :number and not exists (select 1 "
                                       "from Proposal l where l.PolicyPropInternalNo = p.PolicyPropInternalNo) and exists (select 1 from Proposal o "
                                       "where " +
                                           becameOf + ")",
                                       {{"number", policy.Text("PolicyNo")}});
    // With no stored policy to open, the number must at least be free.
    stored.isNull() ? CheckPolicyNo(policy) : policy.OpenOther(stored);
}

// A policy begins on the day for which it was proposed, unless the agent types another one.
void TakeDate(Row policy, Row proposal)
{
    // Without a back dating the policy's date is left as it is.
    if (proposal.Has("BackDating")) FillIn(policy.In("InsuranceTransaction"), "Date", proposal.Value("BackDating"));
}

// Finds the proposals of a stored policy, the holder's first, and offers them with those that are not confirmed yet.
void OfferProposals(Row policy)
{
    // For a policy that was there before its proposal, only proposals with the same plan, sum and
    // holder are offered. For others, whatever is unconfirmed can be chosen.
    const QString waiting = CameBeforeProposal(policy)
                                ? "exists (select 1 from PolicyProposal p where p.PolicyPropInternalNo = :policy and " + becameOf + ")"
                                : "PolicyPropInternalNo is null";
    RecordSet open(Db(), "select ProposalInternalNo, ProposalNo, PolicyPropInternalNo, HolderInternalNo, BackDating, Name from Proposal o "
                         "join Member on MemberInternalNo = HolderInternalNo where PolicyPropInternalNo = :policy or " +
                             waiting + " order by ProposalNo");
    open.Open({{"policy", policy.Value(policyKey)}});
    Codes choices;
    QVariantList own;
    for (const Row& p : open.Rows()) {
        choices.push_back({p.Text("ProposalNo") + "   " + p.Text("Name"), p.Value("ProposalInternalNo")});
        // The holder's own proposal goes to the front. If holder 7 has the policy and the
        // proposals come as 101 of holder 9 and 102 of holder 7, the list becomes 102, 101, so
        // that 102 is the first proposal.
        if (p.Has(policyKey)) own.insert(p.Int("HolderInternalNo") == policy.Int("HolderInternalNo") ? 0 : own.size(), p.Value("ProposalInternalNo"));
    }
    // Past the end of the list value gives a null, so the second field is emptied if one proposal
    // is linked, and both are if none is.
    for (int place = 0; const QString& field : {first, second}) {
        policy.Suggest(field, choices);
        policy[field] = own.value(place++);
    }
    if (const Row proposal = open.Find({{"ProposalInternalNo", policy.Value(first)}})) TakeDate(policy, proposal);
}

// Both spellings occur in stored proposals, in either case of letters.
bool IsJoint(Row proposal) { return QStringList{"J", "JOINT"}.contains(proposal.Text("RelationWithHolder").toUpper()); }

// Two proposals for one policy must ask for the same. Differences are gathered first, so that one
// message names them together. A column empty in both counts as equal; one that is filled in just
// one of them is a difference.
void CheckAgreement(Row one, Row other)
{
    QStringList differences;
    if (IsJoint(one) != IsJoint(other)) differences << "Policy Type";
    for (const auto& [column, name] : {std::pair{"PlanInternalNo", "PlanNo"},
                                       {"PremiumPayingTerm", "PremiumPayingTerm"},
                                       {"Term", "Term"},
                                       {"Mode", "Mode"},
                                       {"SumAssured", "Sum Assured"},
                                       {"AccidentAmount", "Accident Amount"},
                                       {"Premium", "Premium"},
                                       {"TermRider", "Term Rider"},
                                       {"PremiumWaiver", "Premium Waiver"},
                                       {"CashOption", "Cash Option"}})
        if ((one.Has(column) || other.Has(column)) && one.Value(column) != other.Value(column)) differences << name;
    for (QString& name : differences) name = Tr(name);
    Refuse(!differences.isEmpty(), differences.join(", ") + " Of this Proposal doesnot matches with the Proposal already selected");
}

// Lines that a policy copies from its proposal.
struct Copied {
    // Names the policy's table, the proposal's table and the columns that both have in common.
    // Keys aren't among them, since the copies get their own.
    QString table, source;
    QStringList columns;

    std::vector<QVariantList> Read(RecordSet& set) const
    {
        std::vector<QVariantList> lines;
        for (const Row& row : set.Rows())
            for (lines.emplace_back(); const QString& column : columns) lines.back() << row.Value(column);
        return lines;
    }
    // Reads the stored lines in the order of their keys. For key 0, which stands for no proposal,
    // the list is empty.
    std::vector<QVariantList> Of(int proposal) const
    {
        RecordSet rows(Db(), "select * from " + source + " where ProposalInternalNo = :proposal order by " + source + "InternalNo");
        rows.Open({{"proposal", proposal}});
        return Read(rows);
    }
    // Compares values and order. With proposal 0 it is true for a policy that has no such lines,
    // which CompleteFromProposal relies on.
    bool AreOf(Row policy, int proposal) const { return Read(policy.Lines(table)) == Of(proposal); }
    // Replaces the policy's lines instead of merging them, so that taking the same proposal twice
    // doesn't double its riders.
    void Take(Row policy, int proposal) const
    {
        RecordSet& set = policy.Lines(table);
        for (const Row& row : set.Rows()) set.Remove(row);
        for (const QVariantList& line : Of(proposal)) {
            const Row copy = set.Add();
            for (qsizetype i = 0; i < columns.size(); ++i) copy[columns[i]] = line[i];
        }
    }
};
const Copied riders{
    "PolicyProposalRider", "ProposalRider", {"HolderInternalNo", "RiderInternalNo", "Term", "PremiumPayingTerm", "SumAssured", "Premium"}},
    holders{"PolicyProposalHolder", "ProposalHolder", {"HolderInternalNo", "Relationship", "SumAssured"}};

// Overwrites the policy with the proposal. If the first proposal was emptied, its row reads as
// null and these columns are cleared along with the riders and holders.
void TakeProposal(Row policy, Row proposal)
{
    for (const auto& [column, there] : taken) policy[column] = proposal.Value(there.isEmpty() ? column : there);
    // Derived from the mode and not stored in the proposal.
    policy["ECS"] = ledger::IsCollected(proposal.Text("Mode"));
    // Proposals keep no such option, and are priced with the usual one.
    const plans::TDMPlan* plan = PlanOf(policy);
    policy["CancerCoverOption"] = plan && lines::IsCancerCover(*plan) ? QVariant(1) : QVariant();
    TakeDate(policy, proposal);
    const int key = proposal.Int("ProposalInternalNo");
    riders.Take(policy, key);
    holders.Take(policy, key);
}

// What a stored policy has came from the insurer or was typed from its paper. It only gets the rest from its proposal, in place of what it has got
// from a wrong one.
void CompleteFromProposal(Row policy, Row proposal)
{
    // The proposal still linked in the database tells which values came from a wrong choice. If
    // two are linked, that of the policy's holder is used.
    const StoredProposal former(Db().Int("select ProposalInternalNo from Proposal where PolicyPropInternalNo = :policy "
                                         "order by case when HolderInternalNo = :holder then 0 else 1 end, ProposalNo limit 1",
                                         {{"policy", policy.Value(policyKey)}, {"holder", policy.Value("HolderInternalNo")}}));
    // A column may be filled if it is empty, or if it still equals what the former proposal gave.
    // The second case is limited to columns that aren't required: in a required one an equal value
    // may be the policy's own.
    const auto isOpen = [&](const QString& column, const QString& there) {
        const bool mayLack = !policy.In().Stored(policy.In().ColumnIndex(column))->required;
        return !policy.Has(column) || (mayLack && former.row && policy.Value(column) == former.row.Value(there));
    };
    // Files cut long names short.
    const bool isSameNominee = isOpen("Nominee", "Nominee") || proposal.Text("Nominee").startsWith(policy.Text("Nominee"), Qt::CaseInsensitive);
    // Emptied so that the loop below finds it open and takes the full name in place of the
    // shortened one.
    if (isSameNominee) policy["Nominee"] = QVariant();
    for (const auto& [column, named] : taken) {
        const QString& there = named.isEmpty() ? column : named;
        const bool isOfNominee = column.contains("Nominee") || column == "Appointee";
        // Age, relation and appointee belong to the nominee, so they are taken only if the
        // proposal names the same one; otherwise details of two people would be mixed. Accident
        // cover isn't filled even if it is empty: here the policy's own terms hold.
        if (isOpen(column, there) && column != "AccidentAmount" && (isSameNominee || !isOfNominee)) policy[column] = proposal.Value(there);
    }
    if (isOpen("JointHolderInternalNo", "JointHolderInternalNo")) policy["JointHolderInternalNo"] = proposal.Value("JointHolderInternalNo");
    const int key = proposal.Int("ProposalInternalNo"), formerKey = former.row ? former.row.Int("ProposalInternalNo") : 0;
    // Riders are replaced as a whole, if the policy has none or still has exactly those of the
    // former proposal.
    if (!policy.Lines(riders.table).Count() || riders.AreOf(policy, formerKey)) riders.Take(policy, key);
    // A file tells the principal of a health policy alone.
    if (holders.AreOf(policy, formerKey) || int(holders.Of(key).size()) > policy.Lines(holders.table).Count()) holders.Take(policy, key);
}

// Links the proposals chosen to the policy, and lets go of those that were linked before.
void LinkProposals(Row policy)
{
    // Fetches what is linked now together with what was chosen. A chosen proposal that already
    // belongs to another policy isn't fetched, so it is not taken away from there; Recheck refuses
    // it.
    RecordSet& linked = policy.Lines("Proposal");
    const QVariantList chosen{policy.Int(first), policy.Int(second)};
    linked.OpenBy("select * from Proposal where PolicyPropInternalNo = :policy or (ProposalInternalNo in (:chosen) and PolicyPropInternalNo is null)",
                  {{"policy", policy.Value(policyKey)}, {"chosen", chosen}});
    // A chosen proposal gets the policy's key. The others were linked before and become free to be
    // confirmed again.
    for (const Row& p : linked.Rows()) p[policyKey] = chosen.contains(p.Value("ProposalInternalNo")) ? policy.Value(policyKey) : QVariant();
}

// Checks first and writes afterwards: two proposals that disagree are refused before anything is
// copied from them.
void FollowProposals(Row policy)
{
    if (!policy.Woke(first) && !policy.Woke(second)) return;
    const bool cameBefore = CameBeforeProposal(policy);
    // Another first proposal would replace the terms of a stored policy, which is refused once
    // there is more to it than the confirmation.
    Refuse(policy.Woke(first) && !policy.IsNew() && !cameBefore && !IsOnlyConfirmed(policy),
           "Policy can't be Saved. To Edit the policy, Use Policy Conversion");
    // A second proposal without a first is dropped, since the policy takes its columns from the
    // first.
    if (!policy.Has(first)) policy[second] = QVariant();
    const StoredProposal one(policy.Int(first)), other(policy.Int(second));
    if (other.row) CheckAgreement(one.row, other.row);
    if (policy.Woke(first)) {
        // A new choice of the second proposal alone doesn't come here, so what was taken from the
        // first isn't overwritten.
        cameBefore ? CompleteFromProposal(policy, one.row) : TakeProposal(policy, one.row);
        policy[first + asRead] = Fingerprint(one.row);
    }
    policy[second + asRead] = other.row ? Fingerprint(other.row) : QString();
    // With one proposal the joint holder is the one named in it. With two joint proposals it is
    // the holder of the second. A second that isn't joint leaves it null, and Check then refuses
    // the policy.
    if (!cameBefore)
        policy["JointHolderInternalNo"] = !other.row           ? one.row.Value("JointHolderInternalNo")
                                          : IsJoint(other.row) ? other.row.Value("HolderInternalNo")
                                                               : QVariant();
    LinkProposals(policy);
}

// A new policy or another mode has the second premium worked out from the start; on a stored
// policy another date only moves it.
void FollowCommencement(Row policy)
{
    policy["CompletionDate"] = DateOf(policy);
    if (policy.IsNew() || policy.Woke("Mode"))
        policy["LastUnPaidPremium"] = SecondPremium(policy);
    else
        MoveSecondPremium(policy);
}

// The user has chosen the first proposal just now, also if the policy is stored: it was confirmed from a wrong one.
bool IsTakenAnew(Row policy) { return policy.Has(first + asRead) && !CameBeforeProposal(policy); }

// Some plans end at a certain age, so that another commencement or birth date has another term.
void SettleTerms(Row policy)
{
    // Writes a value only where the plan leaves no choice: if 18 is the one term allowed at this
    // age, 20 becomes 18. With several allowed, or no list, the value stays.
    const auto settle = [&](const char* column, const lines::Allowed& years) {
        if (years && years->size() == 1) policy[column] = years->front();
    };
    settle("Term", lines::AllowedTerms(lines::policyLine.Read(policy)));
    // The line is read again, because the term just settled may decide which paying terms are
    // allowed.
    settle("PremiumPayiTerm", lines::AllowedPayingTerms(lines::policyLine.Read(policy)));
}

// The client has chosen what was proposed, for the day proposed. Another commencement, or a life whose record was put right since, has the terms, the
// riders and the accident cover that follow, and the price that the tariff asks for them. A premium that was typed stays, unless it was for another
// term or age. The proposal of a pension may name the premium alone.
void FitToDay(Row policy)
{
    const plans::TDMPlan* plan = PlanOf(policy);
    if (!IsTakenAnew(policy) || !plan) return;
    const StoredProposal proposal(policy.Int(first));
    const int key = proposal.row.Int("ProposalInternalNo");
    // Loaded from the database, so it has the terms as they were saved. AtFormerAge then gives the
    // lives the birth dates known at that time, for a comparison with what the user saw when
    // proposing.
    const lines::PlanLine stored = proposal::planLine.Load(key).at(0),
                          proposed = lines::AtFormerAge(stored, BirthDatesWhenSaved(proposal.row, {stored}));
    const bool hasOtherLives = IsPutRightSinceSaved(proposal.row, {stored});
    // Said when the proposal is chosen and not again at each change of the date.
    if (hasOtherLives && policy.Woke(first))
        ask->Say("The record of a person named in this proposal was put right after it was saved. Please compare the premium with the policy.");
    // Starts again from the proposal at each run. Otherwise a term or premium fitted to one date
    // would become the basis for the next, and going back to the proposed day wouldn't bring back
    // what was proposed.
    for (const char* column : {"Term", "SumAssured", "AccidentAmount", "Premium", "Annuity"}) policy[column] = proposal.row.Value(column);
    policy["PremiumPayiTerm"] = proposal.row.Value("PremiumPayingTerm");
    riders.Take(policy, key);

    // Has to come before the comparison of terms below, which looks for the changes that it makes.
    SettleTerms(policy);
    if (lines::IsPension(*plan)) return CompletePension(policy);
    // A premium of 5,000 that equals the tariff's counts as taken from it, and is priced anew for
    // another date. One of 5,200 where the tariff asks 5,000 was typed, and stays as long as the
    // terms and the lives are the same.
    const bool hasOtherTerm = policy.Int("Term") != proposed.Term || policy.Int("PremiumPayiTerm") != proposed.PremiumPayingTerm,
               isOfTariff = DateOf(policy) != proposed.DOC && TariffPremium(proposed) == proposed.Premium;
    if (plan->traits.unitLinked || !(hasOtherLives || hasOtherTerm || isOfTariff)) return;
    lines::PlanLine line = lines::policyLine.Read(policy);
    // With the old premium left in, the line would carry a price that no longer fits its cover.
    line.Premium = 0;    // It follows the cover.
    plans::PutRight(line, proposed, plans::Change::Seen);
    lines::PriceRiders(line);
    policy["AccidentAmount"] = line.AccidentAmount;
    lines::SetRiders(lines::policyLine.RidersOf(policy), line.Riders);
    // Read again, since accident cover and riders have just been written to the policy. If the
    // tariff gives no premium, that of the proposal stays.
    if (const auto now = TariffPremium(lines::policyLine.Read(policy))) policy["Premium"] = *now;
}

// Of a policy that was confirmed before.
void FollowDate(Row policy)
{
    // The counterpart of FitToDay: IsTakenAnew sends a policy to one or the other, so that its
    // premium isn't fitted twice. It acts on a change of the date alone.
    if (IsTakenAnew(policy) || !policy.Woke(date) || !PlanOf(policy)) return;
    SettleTerms(policy);
    PriceConfirmed(policy);
}

void Describe(Row policy)
{
    // For display: these texts follow from the plan and the riders and are rebuilt when either
    // changes.
    policy["PlanNo"] = plans::PlanRow(policy.Int("PlanInternalNo")).PlanNo;
    policy["OptionDetail"] = lines::RiderSummary(policy.Lines("PolicyProposalRider"));
}
}

std::vector<Rule> Rules()
{
    // The rules build on each other's results. FitToDay needs the fingerprint and the plan that
    // FollowProposals has written, and Describe should see the riders as they are after fitting.
    return {{{policyKey}, OfferProposals},
            {{"PolicyNo"}, FollowPolicyNo},
            {{first, second}, FollowProposals},
            {{"Mode", date}, FollowCommencement},
            {{first, date}, FitToDay},
            {{first, date}, FollowDate},
            {{"PlanInternalNo", "Premium", date}, FollowPremium},
            {{"PlanInternalNo", "PolicyProposalRider"}, Describe}};
}

// A birth date put right may change the term and the price, so a new policy is fitted again. A
// stored one keeps its terms.
void FollowPeople(Row policy, const SavedPeople&)
{
    if (policy.IsNew()) FitToDay(policy);
}

// Tests the fields first. Once they are filled in, the rest concerns the commencement.
void Check(Row policy)
{
    Refuse(!policy.Has("PolicyNo"), "Policy No must have a value", "PolicyNo");
    Refuse(!policy.Has(first), "Atleast one Proposal must be selected for confirmation", first);
    Refuse(!DateOf(policy).isValid(), "Comm. Date must have a value", date);
    // Two proposals make sense for two lives only. FollowProposals has left the joint holder empty
    // if the second proposal wasn't a joint one.
    if (policy.Has(second)) {
        Refuse(!policy.Has("JointHolderInternalNo"), "Atleast two Proposal must be selected to confirm a Join Live Policy", second);
        Refuse(policy.Int("JointHolderInternalNo") == policy.Int("HolderInternalNo"), "Live Assured and Joint Live Assured cannot be same member",
               second);
    }
    // A stored policy whose date stays isn't questioned again about that date. What is added below
    // this line runs only when the date has changed.
    if (!policy.In("InsuranceTransaction").Changed("Date")) return;
    // The lookup of documents is passed as a function, so that it costs a query only if it is
    // called.
    RefusePaidBefore(policy, DateOf(policy), [&] { return DocumentsOfPolicy(Db(), policy.Value(policyKey)).contains("Premium Deposit"); });
    if (DateOf(policy) > Today()) AskOfDayAhead(DateOf(policy));
    // A proposal shares its key with its transaction, so the key chosen finds the date on which it
    // was made.
    const QVariant proposed = Db().Value("select Date from InsuranceTransaction where TransactionInternalNo = :key", {{"key", policy.Value(first)}});
    std::vector<Ask::Objection> objections = ObjectionsToBackdating(DateOf(policy), proposed.toDate());
    // Cover can't begin before a life was born. This is gathered as an objection with the others
    // and not refused at once.
    if (std::ranges::any_of(std::array{"HolderInternalNo", "JointHolderInternalNo"},
                            [&](const char* life) { return DateOf(policy) < GetBirthDateForAges(policy.Int(life)); }))
        objections.push_back(bornLater);
    // A new policy can't have documents yet, so the search is left out for it.
    if (!policy.IsNew() && HasDocumentsBefore(policy, DateOf(policy))) objections.push_back(documentsBefore);
    // Whoever has just chosen the proposal got a premium from FitToDay. For other policies the
    // user is shown what the premium would be for the new date.
    if (const auto priced = IsTakenAnew(policy) ? std::nullopt : PricedForItsDay(policy))
        objections.push_back({"Suggested Premium : " + FormatAmount({}, priced->Premium),
                              "The premium is that of the former Comm. Date. Please compare it with the policy."});
    lines::WarnOfUnderwriting({}, objections);
}

// Repeats against the stored data what may have changed while the form was open.
void Recheck(Row policy)
{
    if (!policy.IsNew()) {
        // Another user may have entered a document on the former terms.
        Refuse((policy.Changed("LastUnPaidPremium") && DocumentsOfPolicy(Db(), policy.Value(policyKey)).contains("Premium Deposit")) ||
                   ((policy.Changed("Premium") || policy.Changed("Annuity")) && !IsOnlyConfirmed(policy)),
               "Policy can't be Saved. To Edit the policy, Use Policy Conversion", date);
    }
    for (const QString& field : {first, second}) {
        if (!policy.Has(field)) continue;
        const StoredProposal p(policy.Int(field));
        const QString number = p.row.Text("ProposalNo");
        // Comes before the tests below, which read the proposal's columns and would take the nulls
        // of a missing row for a lacking deposit date.
        Refuse(!p.row, "This Proposal does not exist any more", field);
        // A proposal linked to this same policy passes, so that a confirmed policy can be saved
        // again.
        Refuse(p.row.Has(policyKey) && p.row.Int(policyKey) != policy.Int(policyKey), "Another user has confirmed Proposal No " + number, field);
        Refuse(!p.row.Has("DepositDate"),
               "Payment Deposit Date must be entered for Proposal No " + number + ". Open the Proposal No. " + number +
                   " in the Proposal Data entry form & enter Deposit Date.",
               field);
        // Compared only while the proposal is unconfirmed. Once it is linked to this policy,
        // saving again must not depend on a fingerprint, which is written when a proposal is
        // chosen.
        RefuseOutdated(!p.row.Has(policyKey) && Fingerprint(p.row) != policy.Text(field + asRead),
                       "Another user has changed Proposal No " + number + ". Please check the policy.", field);
    }
    // The number was free when it was typed, but a policy with it may have been stored since.
    CheckPolicyNo(policy);
    // Covers policies made from proposals too, which CheckPolicyNo leaves out of its count.
    Refuse(policy.Changed("PolicyNo") && Taken(policy, "PolicyNo"), "Another user has just saved this Policy", "PolicyNo");
}

}
