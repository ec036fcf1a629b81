/*
 * Enters the same thing in two or more ways and reports where the outcomes differ. A test hands
 * its work to saved.By, which gives back a list of changes and refusals; such lists are compared
 * by Differences, or the policy is described by Told while the work still stands and ToldApart
 * compares the descriptions. Where tests draw their records from seeded dice, TryEach repeats them
 * and reports the failing seed with all that was typed. An empty Trace means that this seed gave
 * nothing to compare. The fixture supplies the dialogs, the stored policies that have no history,
 * and helpers that type through a dialog or save as a file would.
 */
#include "clients/policies/TdmPolicy.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "corrections/Dialogs.h"
#include "corrections/Documents.h"
#include "corrections/SavedChanges.h"
#include "fixtures/SampleTest.h"
#include "import/save/Steps.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "programs/MainScreens.h"
#include "quotations/calculator/Calculator.h"
#include "transactions/deposits/FupUpdates.h"
#include "transactions/deposits/PremiumDeposit.h"
#include "worth/PaidToHeirs.h"
#include "worth/Worth.h"

// What can be entered in two places comes out the same.

using namespace corrections;
using importing::StoredPolicy;

namespace {
// New policies get this number whichever way they are entered, so the number itself never shows up
// as a difference.
const QString number = "998877665";
// Picks the refusals out of a list of changes. They stand in the same list as the written rows and
// start with this word.
const QRegularExpression refused("^refused");

using Trace = std::pair<QString, QStringList>;

// What was written to some tables: the columns of a single new row one by one.
QStringList Of(const QString& tables, const QStringList& changes)
{
    QStringList cells;
    // The tables come as alternatives of a pattern, such as "Member|Client". The word boundary
    // keeps "PolicyProposal" from also taking the lines of PolicyProposalRider. Refusals are kept
    // whatever tables are asked for.
    for (const QString& change : changes.filter(QRegularExpression("^(" + tables + "|refused)\\b"))) {
        const QString table = change.section(' ', 0, 0), row = table + " row added = ";
        // "Member row added = Sex M, Name Mohan" becomes "Member.Sex = M" and "Member.Name =
        // Mohan", so that a difference names one column. With two new rows in a table it would be
        // unclear which cell belongs to which row, so those lines stay whole.
        if (change.startsWith(row) && changes.filter(QRegularExpression('^' + row)).size() == 1)
            for (const QString& cell : change.mid(row.size()).split(", "))
                cells << table + '.' + cell.section(' ', 0, 0) + " = " + cell.section(' ', 1);
        else
            cells << change;
    }
    return cells;
}

// What a policy owes and is worth.
QStringList Told(int key)
{
    const TdmPolicy policy(key);
    const Worth worth = Worth::Of(key, Today());
    QStringList told{"first unpaid = " + policy.FUP.toString(Qt::ISODate), "status = " + policy.GetCurrentStatus()};
    // A figure that can't be told is written as "n/a" and so differs from an amount of 0.
    for (const auto& [name, figure] : {std::pair("cover", worth.RiskCover()),
                                       {"bonus", worth.VestedBonus()},
                                       {"surrender value", worth.SurrenderValue()},
                                       {"loan", worth.Loan()},
                                       {"maturity", PaidOn(key, policy.GetMaturityDate())}})
        told << QString(name) + " = " + (figure ? figure->ToText() : "n/a");
    for (const plans::Flow& due : policy.Dues) told << "due = " + due.Date.toString(Qt::ISODate) + ' ' + due.Amount.ToText();
    // Interest counts as owed while no payment is linked to it. A payment in any of the compared
    // ways has to take the same lines out of this list.
    for (QSqlQuery due = Db().Run("select DueDate, d.Amount from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo "
                                  "where l.PolicyPropInternalNo = :key and d.InterestPaymentInternalNo is null order by 1",
                                  {{"key", key}});
         due.next();)
        told << "interest = " + due.value(0).toString() + ' ' + due.value(1).toString();
    return told;
}

// A plan that isn't found counts as unit linked too. Whoever has checked that this is false may
// therefore dereference FindPlan for the same plan.
bool IsUnitLinked(int plan) { return !plans::FindPlan(plan) || plans::FindPlan(plan)->traits.unitLinked; }
}

// Holds the dialogs and the stored policies for the tests. Its helpers work through the same
// modules and save steps as the program, so that a test sees their calculations and refusals.
class TwoDoors : public sample::SampleTest {
protected:
    TwoDoors()
    {
        // The ledger is attached only while inSave is empty, so that it doesn't come on top of
        // what is already there.
        if (db.inSave.empty()) ledger::Attach(db);
        AddMainScreens(screens);
        policies = RecordOf(*screens.Find("Policy"), screens);
        policies.inputs.push_back(Riders(lines::policyLine));
        // These inputs are only read from one policy and typed into another, which never calls
        // their pick. An empty list of choices is therefore enough.
        for (const char* option : {"SurvivalBenefitOption", "CancerCoverOption", "HandicapChildAge"})
            policies.inputs.push_back({.name = option, .pick = AnyOf({})});
        // A policy with deposits, conversions or an end couldn't be entered again from its present
        // values alone.
        for (const auto& [policyNo, policy] : importing::ReadStoredPolicies().asKeyValueRange())
            if (!policy.hasHistory && !policy.hasEnded) withoutHistory[policyNo] = policy;
    }

    // A null key opens a new record, any other key the stored one. The caller owns the module and
    // has to keep it as long as he uses its rows.
    std::unique_ptr<EntityModule> Open(const QString& dialog, const QVariant& key = {}) const
    {
        auto module = MakeModule(Db(), *screens.Find(dialog));
        key.isNull() ? module->FormRefresh() : module->FormShowRecord(key);
        return module;
    }
    // Types the values in the order given and saves. The order matters where one column has an
    // effect on another.
    void Save(const QString& dialog, const QVariant& key, const Values& typed) const
    {
        const auto module = Open(dialog, key);
        // Typing one column can change another that was typed before it. The second round puts
        // such a column right and leaves alone what already has its value.
        for (int round = 0; round < 2; ++round)
            for (const auto& [column, value] : typed)
                if (Row row = RowOf(*module, column); row.Value(EntityModule::ColumnOf(column)) != value) row[EntityModule::ColumnOf(column)] = value;
        module->FormSave();
    }

    // Saves one changed policy as if the record had come from a file. The book holds nothing else,
    // so whatever is written comes from this change.
    static void SaveChange(const StoredPolicy& policy, const importing::TPolicyRecord& record)
    {
        importing::WorkBook book;
        book.changes.push_back({policy, record});
        book.changes.back().GoBack = false;
        importing::Batch batch;
        importing::SaveFupAndConversions(book, {}, batch);
    }

    // All that stands in the Policy dialog.
    std::map<size_t, QVariant> PaperOf(int policy, QStringList& story)
    {
        // The stored policy is only read here. Nothing is typed, so the story gets no lines from
        // this.
        Entry entry(policies, story, policy);
        std::map<size_t, QVariant> paper;
        // A closed field is left out, as its value is not something that an agent could copy from
        // the paper.
        for (size_t i = 0; i < policies.inputs.size(); ++i)
            if (const Input& input = policies.inputs[i]; !input.isOpen || input.isOpen(*entry.module)) paper[i] = entry.Read(input);
        // Input 0 has to be the policy number. The paper of a stored policy gets the new number
        // here, because the copy can't be told from the original otherwise.
        paper[0] = number;
        return paper;
    }
    // Tells the premium that the dialog has suggested.
    QString EnterFromPaper(const std::map<size_t, QVariant>& paper, QStringList& story)
    {
        Entry entry(policies, story);
        // The map goes through the fields from top to bottom. A field that is still closed ignores
        // what is typed, and a later field may open it or change an earlier one, so up to three
        // rounds are needed until all values stand.
        for (int round = 0; round < 3; ++round)
            for (const auto& [field, value] : paper)
                if (entry.Read(policies.inputs[field]) != value) entry.Type(field, value);
        // The suggestion is read before the save, from the record as the agent sees it.
        const QString price = Shown(entry.module->Set().Current().Value("SuggestedPremium"));
        entry.module->FormSave();
        return price;
    }

    // What is told of a policy after each of these, of which the first is right.
    QStringList ToldApart(const std::function<int()>& policy, const std::vector<std::pair<QString, std::function<void()>>>& ways) const
    {
        QStringList right, differences;
        for (const auto& [name, work] : ways) {
            QStringList told;
            // Told has to run inside the work given to By, while the changes of this way are in
            // force. The key is asked for only after the work, since a new policy has none before.
            const QStringList refusal = saved
                                            .By([&] {
                                                work();
                                                told = Told(policy());
                                            })
                                            .filter(refused);
            // Only the first way can find `right` empty, as Told gives at least the first unpaid
            // premium and the status. If that way is refused there is no measure and nothing is
            // compared. A refusal of a later way is reported as a difference.
            if (right.isEmpty() && !refusal.isEmpty()) return {};
            if (right.isEmpty()) right = told;
            for (const QString& one : Differences(right, told + refusal)) differences << name + ", " + one;
        }
        return differences;
    }

    // Stands before `policies` and so outlives it, since `policies` is made from one of these
    // screens.
    ScreenWindows screens;
    Document policies;
    std::map<QString, StoredPolicy> withoutHistory;    // no deposit and no conversion
    const SavedChanges saved{db};
};
BOTH_ENGINES(TwoDoors);

// Proposes and confirms a policy, reads it back as a paper and types that paper into the Policy
// dialog. Both ways have to write the same rows and suggest the same premium.
TEST_P(TwoDoors, AConfirmedProposalIsThePolicyOfItsPaper)
{
    int compared = 0;
    TryEach(15, [&](int seed, QStringList& story) {
        Dice dice{unsigned(seed)};
        const Document proposals = Proposals();
        std::map<size_t, QVariant> paper;
        QString proposed, suggested;
        const QStringList confirmed = saved.By([&] {
            Entry proposal(proposals, story);
            proposal.TypeAll(dice);
            const Row p = proposal.module->Set().Current();
            // Taken as soon as the proposal is typed, before CompleteProposal and the save work on
            // the record.
            proposed = Shown(p.Value("SuggestedPremium"));
            CompleteProposal(p);
            proposal.module->FormSave();
            // The proposal has to be saved first, because the confirmation refers to it by its
            // key.
            Save("PolicyConfirmation", {}, {{"PolicyNo", number}, {"FirstProposal", proposal.module->Key()}});
            // The policy just confirmed has the highest key. It has to be read within this work,
            // while it is there.
            paper = PaperOf(db.Int("select max(PolicyPropInternalNo) from PolicyProposal"), story);
        });
        if (!confirmed.filter(refused).isEmpty()) return Trace();
        story << "typed from its paper:";
        const QStringList typed = saved.By([&] { suggested = EnterFromPaper(paper, story); });
        // No proposal needs them, nor the child's age from which plan 194 has its term.
        if (!typed.filter(QRegularExpression("^refused = .*(Fund Details|Annuity Amount|Term must have a value)")).isEmpty()) return Trace();
        ++compared;
        const QString tables = "PolicyProposal|PolicyProposalRider|PolicyProposalHolder|PremiumDue";
        QStringList differences = Differences(Of(tables, confirmed), Of(tables, typed));
        differences.removeIf([](const QString& one) { return one.contains("FromPolicy"); });
        // "empty" is what Shown makes of a null value. Without a suggested premium in the proposal
        // there is no price to compare.
        if (proposed != "empty" && proposed != suggested) differences << "premium = " + proposed + ", in the Policy dialog " + suggested;
        return Trace("Confirmed", differences);
    });
    // Skipped seeds raise no failure, so a run that skipped them all would pass unnoticed. With
    // CORRECTIONS the number of records is set by hand, perhaps to a single one that is skipped.
    EXPECT_TRUE(compared || qEnvironmentVariableIsSet("CORRECTIONS"));
}

// Corrects number, date and remark of one confirmed policy in each dialog and expects the same
// changes in all tables, not only in some.
TEST_P(TwoDoors, AConfirmedPolicyIsCorrectedInEitherDialog)
{
    const auto keys = db.Column("select distinct PolicyPropInternalNo from Proposal where PolicyPropInternalNo is not null order by 1");
    ASSERT_FALSE(keys.isEmpty());
    TryEach(15, [&](int seed, QStringList& story) {
        Dice dice{unsigned(seed)};
        const QVariant key = dice.Pick(keys);
        // A policy and its transaction share one key, so the key of the policy finds the date.
        const QDate day = db.Date("select Date from InsuranceTransaction where TransactionInternalNo = :key", {{"key", key}});
        const Values typed{
            {"PolicyNo", number}, {"InsuranceTransaction.Date", day.addDays(dice.Roll(-800, 100))}, {"InsuranceTransaction.Remark", "Old"}};
        story << key.toString() + " begins on " + Shown(typed[1].second);
        const auto correct = [&](const QString& dialog) { return saved.By([&] { Save(dialog, key, typed); }); };
        // C++ leaves open which of the two arguments is worked out first. Neither correction may
        // therefore depend on what the other has done.
        return Trace("Corrected", Differences(correct("Policy"), correct("PolicyConfirmation")));
    });
}

// The units of a fund are known on the day on which the policy is entered, and follow from the premiums that are deposited since.
TEST_P(TwoDoors, PremiumsCountAsPaidHoweverThatIsEntered)
{
    std::vector<StoredPolicy> owing;
    for (const auto& [policyNo, policy] : withoutHistory)
        if (policy.owes && policy.firstUnpaid < Today() && !IsUnitLinked(policy.plan)) owing.push_back(policy);
    ASSERT_FALSE(owing.empty());
    TryEach(15, [&](int seed, QStringList& story) {
        const StoredPolicy& policy = Dice(unsigned(seed)).Pick(owing);
        const TdmPolicy before(policy.key);
        const size_t count = size_t(before.CountUpTo(Today()));
        // With three dues and two of them up to today, count is 2, the deposit pays 2 instalments
        // and Dues[2] is the next unpaid one. With a count of 0 nothing is owed, and after the
        // last due there is no date to pay up to.
        if (!count || count >= before.Dues.size()) return Trace();
        const QDate next = before.Dues[count].Date;
        story << QString("policy %1 is paid up to ").arg(policy.key) + Shown(next);
        // Mode and premium stay as they are stored, so the file asks for nothing but the new date.
        importing::TPolicyRecord record{.FUP = next, .mode = policy.mode, .premium = policy.premium};
        return Trace("Paid", ToldApart([&] { return policy.key; },
                                       {{"typed",
                                         [&] {
                                             Save("Policy", policy.key, {{"LastUnPaidPremium", next}});
                                         }},
                                        {"deposit",
                                         [&] {
                                             Save("PremiumDeposit", {}, {{"PolicyPropInternalNo", policy.key}, {"NoOfInstallment", int(count)}});
                                         }},
                                        {"update",
                                         [&] {
                                             // The updates hand back a list of messages. It has to
                                             // be empty, or the date was not taken over.
                                             EXPECT_EQ(SaveFupUpdates({{policy.key, next}}), QStringList());
                                         }},
                                        {"file", [&] { SaveChange(policy, record); }}}));
    });
}

// Pays several instalments in one document and then one by one. What the policy owes and is worth
// afterwards must not depend on that.
TEST_P(TwoDoors, WhatIsPaidInPartsCountsAsPaidAtOnce)
{
    for (const auto& [document, owing] :
         {std::pair("PremiumDeposit", "select PolicyPropInternalNo, count(*) from PremiumDue where PremiumAmount > AdjustAmount and DueDate < :day "
                                      "group by PolicyPropInternalNo having count(*) between 2 and 5 order by 1"),
          {"InterestPayment", "select PolicyPropInternalNo, count(*) from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo "
                              "where d.InterestPaymentInternalNo is null and DueDate < :day group by PolicyPropInternalNo having count(*) > 1 "
                              "order by 1"}}) {
        std::vector<std::pair<int, int>> policies;
        // Only what was due more than five days ago is counted. At most 5 premiums are paid in
        // parts, the first of them 4 days ago, so each payment comes after all of the counted
        // dues.
        for (QSqlQuery row = db.Run(owing, {{"day", Today().addDays(-5)}}); row.next();)
            policies.emplace_back(row.value(0).toInt(), row.value(1).toInt());
        EXPECT_FALSE(policies.empty()) << document;
        for (size_t i = 0; i < std::min<size_t>(policies.size(), 8); ++i) {
            // TryEach makes new Answers for each trial. This loop runs without it and so makes its
            // own for each policy.
            const Answers answers;
            const auto [policy, count] = policies[i];
            const auto pay = [&, policy = policy, document = document](int instalments, int daysAgo) {
                Save(document, {},
                     {{"InsuranceTransaction.Date", Today().addDays(-daysAgo)}, {"PolicyPropInternalNo", policy}, {"NoOfInstallment", instalments}});
            };
            EXPECT_EQ(ToldApart([policy = policy] { return policy; }, {{"at once", [&, count = count] { pay(count, 0); }},
                                                                       {"in parts",
                                                                        [&, count = count] {
                                                                            // With 3 instalments the payments are dated 2, 1 and
                                                                            // 0 days ago. The last one has the date of the
                                                                            // payment at once.
                                                                            for (int left = count; left > 0; --left) pay(1, left - 1);
                                                                        }}}),
                      QStringList())
                << document << ' ' << policy;
        }
    }
}

// Deletes the last deposit of a policy in one run and sets its BounceDate in the other. The
// deleted deposit is the measure of a policy that never got the money.
TEST_P(TwoDoors, AReturnedChequeLeavesThePolicyAsIfItHadNeverCome)
{
    std::vector<std::pair<int, int>> deposits;    // the last one of each policy
    for (QSqlQuery row =
             db.Run("select PolicyPropInternalNo, max(PremiumDepositInternalNo) from PremiumDeposit where BounceDate is null "
                    "and PolicyPropInternalNo not in (select PolicyPropInternalNo from Maturity) group by PolicyPropInternalNo order by 1");
         row.next();)
        deposits.emplace_back(row.value(0).toInt(), row.value(1).toInt());
    ASSERT_FALSE(deposits.empty());
    TryEach(15, [&](int seed, QStringList& story) {
        const auto [policy, deposit] = Dice(unsigned(seed)).Pick(deposits);
        story << QString("policy %1, deposit %2").arg(policy).arg(deposit);
        return Trace("Returned", ToldApart([&] { return policy; }, {{"deleted", [&] { PremiumDeposit().remove(Db(), deposit); }},
                                                                    {"returned", [&] {
                                                                         Save("PremiumDeposit", deposit, {{"BounceDate", Today()}});
                                                                     }}}));
    });
}

TEST_P(TwoDoors, AFileCorrectsAPolicyAsItsDialogDoes)
{
    // Modes without a number of months are left out, as the test may exchange the mode for "Y" or
    // "H".
    std::vector<StoredPolicy> regular;
    for (const auto& [policyNo, policy] : withoutHistory)
        if (policy.owes && GetModeMonths(policy.mode)) regular.push_back(policy);
    ASSERT_FALSE(regular.empty());
    TryEach(30, [&](int seed, QStringList& story) {
        Dice dice{unsigned(seed)};
        const StoredPolicy& policy = dice.Pick(regular);
        // The premium is lowered to 60 % in each trial, for instance from 1000 to 600. All else is
        // as stored until one of the three changes below is made.
        importing::TPolicyRecord record{.plan = {.PlanInternalNo = policy.plan},
                                        .term = policy.term,
                                        .payingTerm = policy.payingTerm,
                                        .FUP = policy.firstUnpaid,
                                        .mode = policy.mode,
                                        .sumAssured = policy.sumAssured,
                                        .premium = RoundAmount(policy.premium * 0.6)};
        const int change = dice.Roll(0, 2);
        // "Y" turns into "H" and any other mode into "Y", so the mode is sure to change.
        if (change == 0) record.mode = policy.mode == "Y" ? "H" : "Y";
        if (change == 1) record.sumAssured = RoundAmount(policy.sumAssured * 0.6);
        if (change == 2) record.term += 2;
        // The words have to stand in the order of the numbers 0 to 2 above.
        story << QString("policy %1 of plan %2, %3").arg(policy.key).arg(policy.plan).arg(QStringList{"mode", "sum", "term"}[change]);
        const QStringList byHand = saved.By([&] {
            Save("Policy", policy.key,
                 {{"Mode", record.mode},
                  {"SumAssured", QVariant::fromValue(record.sumAssured)},
                  {"Term", record.term},
                  {"PremiumPayiTerm", record.payingTerm},
                  {"Premium", QVariant::fromValue(record.premium)},
                  {"LastUnPaidPremium", record.FUP}});
        });
        // What the dialog itself refuses gives no measure for the file.
        if (!byHand.filter(refused).isEmpty()) return Trace();
        QStringList differences = Differences(byHand, saved.By([&] { SaveChange(policy, record); }));
        // The dialog proposes the accident cover anew, for the agent to look at, and asks him about riders for more than the policy.
        const QRegularExpression mayDiffer(QString("FupUpdatedOn|AccidentAmount") + (change == 1 ? "|PolicyProposalRider" : ""));
        differences.removeIf([&](const QString& one) { return one.contains(mayDiffer); });
        return Trace("By file", differences);
    });
}

// Takes a stored policy as the model and enters it anew under another number, once by hand and
// once as a row of a file. Compared is what the two new policies owe and are worth, not which rows
// were written.
TEST_P(TwoDoors, APolicyFromAFileIsWorthWhatATypedOneIs)
{
    std::vector<StoredPolicy> plain;    // Files tell neither riders nor units nor the option of a pension.
    // The order of the conditions matters: a plan that passes IsUnitLinked is known to exist, and
    // only then is it dereferenced for IsPension.
    for (const auto& [policyNo, policy] : withoutHistory)
        if (policy.family && !IsUnitLinked(policy.plan) && !lines::IsPension(*plans::FindPlan(policy.plan)) &&
            !db.Int("select count(*) from PolicyProposalRider where PolicyPropInternalNo = :key", {{"key", policy.key}}))
            plain.push_back(policy);
    ASSERT_FALSE(plain.empty());
    TryEach(15, [&](int seed, QStringList& story) {
        const StoredPolicy& policy = Dice(unsigned(seed)).Pick(plain);
        story << QString("policy %1 of plan %2").arg(policy.key).arg(policy.plan);
        const std::map<size_t, QVariant> paper = PaperOf(policy.key, story);
        const auto import = [&] {
            importing::WorkBook book{.families = {{}}, .members = {{}}, .policies = {{}}, .agencies = {{}}};
            // Family, holder and agency exist already. Their keys in `stored` tie the new policy
            // to them.
            book.families[0].stored = book.members[0].familyBefore = policy.family;
            book.members[0].stored = policy.holder;
            // These are positions in the lists of the book, not keys of the database. Each list
            // has one entry, so all of them are 0.
            book.members[0].family = book.policies[0].holder = book.policies[0].proposer = book.policies[0].agency = 0;
            book.agencies[0].stored = db.Int("select AgencyInternalNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy.key}});
            book.policies[0].record = {
                .policyNo = number,
                .plan = {.PlanInternalNo = policy.plan},
                .term = policy.term,
                .payingTerm = policy.payingTerm,
                .DOC = policy.commencement,
                .FUP = db.Date("select LastUnPaidPremium from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy.key}}),
                .mode = policy.mode,
                .sumAssured = policy.sumAssured,
                .premium = policy.premium};
            importing::Batch batch;
            importing::SaveNewRows(book, batch);
        };
        // Each way makes a new policy, so its key is looked up after the work as the highest one.
        return Trace("From a file", ToldApart([&] { return db.Int("select max(PolicyPropInternalNo) from PolicyProposal"); },
                                              {{"typed", [&] { EnterFromPaper(paper, story); }}, {"file", import}}));
    });
}

// Takes the plan, terms and riders of a random proposal over into a quotation and, without riders,
// into the calculator. Both have to arrive at the premium that the proposal suggests.
TEST_P(TwoDoors, AProposalCostsWhatWasQuoted)
{
    int compared = 0;
    TryEach(30, [&](int seed, QStringList& story) {
        Dice dice{unsigned(seed)};
        const Document proposals = Proposals();
        Entry proposal(proposals, story);
        proposal.TypeAll(dice);
        const Row p = proposal.module->Set().Current();
        const lines::PlanLine line = proposal::planLine.Read(p);
        if (!p.Has("SuggestedPremium") || IsUnitLinked(line.PlanInternalNo) || !line.Members.empty()) return Trace();
        QStringList riders;
        // A rider is written as its number, a colon and its sum assured. A waiver has only its
        // number.
        for (const plans::TRider& rider : line.Riders)
            riders << QString::number(rider.RiderInternalNo) + (lines::IsWaiver(rider.RiderInternalNo) ? "" : ':' + rider.RiderSumAssured.ToText());
        QVariant quoted, calculated;
        // Serves the quotation and the calculator alike, which is why a column that the row
        // doesn't have is passed over. The second round types again what a later column has
        // changed.
        const auto type = [&](Row row) {
            for (int round = 0; round < 2; ++round)
                for (const char* column : {"CommencementDate", "PlanInternalNo", "HandicapChildAge", "Term", "PremiumPayiTerm", "Mode",
                                           "AnnuityOptionInternalNo", "AnnuityMode", "SurvivalBenefitOption", "SumAssured"})
                    if (const QVariant value = p.Value(proposal::planLine.Column(column));
                        !value.isNull() && row.In().ColumnIndex(column) >= 0 && row.Value(column) != value)
                        row[column] = value;
        };
        const QString refusal = RefusalOf([&] {
            const auto quotation = Open("Quotation");
            // The lives have to be in the quotation before its line is added and priced.
            for (const char* life : {"HolderInternalNo", "ProposerInternalNo", "JointHolderInternalNo"})
                quotation->Set().Current()[life] = p.Value(life);
            const Row row = quotation->Set("QuotationDetail").Add();
            type(row);
            RiderDesk desk(quotationLines.Read(row), riders);
            if (!riders.isEmpty()) lines::EditOptions(quotationLines, row, desk);
            // Both get the price of the quotation. With riders the work ends on the next line, and
            // `calculated` then simply repeats `quoted`.
            quoted = calculated = row.Value("Premium");
            if (!riders.isEmpty()) return;
            calculator::Calculator pages(Db());
            pages.Refresh();
            const Row page = pages.Module(pages.IndexOf("tsPremium")).Set().Current();
            // The calculator knows no clients, so it gets birth date and sex instead of the key of
            // the holder.
            page["BirthDate"] = GetMemberBirthDate(p.Int("HolderInternalNo"));
            page["Sex"] = p.Value("HolderSex");
            type(page);
            calculated = page.Value("Premium");
        });
        if (!refusal.isEmpty()) return Trace();    // Not all that can be proposed is on sale.
        ++compared;
        const QString price = Shown(p.Value("SuggestedPremium"));
        return Trace("Quoted",
                     Differences({"quoted = " + price, "calculated = " + price}, {"quoted = " + Shown(quoted), "calculated = " + Shown(calculated)}));
    });
    EXPECT_TRUE(compared || qEnvironmentVariableIsSet("CORRECTIONS"));
}

// Lets one bill fill in all pending commission and types policy and due date of those lines into a
// second bill. The columns worked out from these two have to agree.
TEST_P(TwoDoors, CommissionIsTheSameWhetherFilledInOrTyped)
{
    const Answers answers;
    const Document bills = Bills();
    int compared = 0;
    for (QSqlQuery agency = db.Run("select distinct AgencyInternalNo from PolicyProposal order by 1"); agency.next();) {
        const auto filled = bills.module(), typed = bills.module();
        for (const auto& bill : {&filled, &typed}) {
            (*bill)->FormRefresh();
            for (const auto& [column, value] : Values{{"AgencyInternalNo", agency.value(0)}, {"Month", "NOV"}, {"Year", 2026}})
                (*bill)->Set().Current()[column] = value;
        }
        FillPendingCommission(filled->Set().Current());
        // One line serves for all dues. Typing over it also shows whether anything of the former
        // policy stays behind.
        const Row line = typed->Set("CommissionDetail").Add();
        std::map<int, int> ofPolicy;
        for (const Row& due : filled->Set("CommissionDetail").Rows()) {
            // The count is compared before it goes up: a policy has its first three dues compared
            // at 0, 1 and 2, and the fourth is passed over at 3. Lines without a due date aren't
            // counted.
            if (!due.Has("DueDate") || ofPolicy[due.Int("PolicyPropInternalNo")]++ > 2) continue;
            ++compared;
            line["PolicyPropInternalNo"] = due.Value("PolicyPropInternalNo");
            line["DueDate"] = due.Value("DueDate");
            for (const char* column : {"StrPlanTermPPT", "PolicyInYear", "PremiumAmount", "ActualCommission", "CommissionAmount", "Bonus"})
                EXPECT_EQ(line.Value(column), due.Value(column)) << column << ' ' << qPrintable(due.Text("PolicyPropInternalNo"));
        }
    }
    // Keeps the test from passing when the bills offer next to nothing to compare.
    EXPECT_GT(compared, 50);
}

// Enters a client directly, and then as a prospect who is made a member by name and family alone.
// What the second entry leaves out has to come from the prospect.
TEST_P(TwoDoors, AClientIsTheSameWhetherHeWasAProspectOrNot)
{
    const Answers answers;
    const QString name = "Mohan Desai Patel";
    // The null date stands for an unmarried client, for whom no anniversary is typed.
    for (const QDate wedding : {QDate(), QDate(2010, 1, 31)}) {
        const Values person{{"Sex", "M"}, {"Salutation", "Shri"}, {"BirthDate", QDate(1980, 2, 29)}};
        // The two dialogs keep the same facts under different sets, so the caller gives the prefix
        // for each group. The name of the member is "Name" in one and "Member.Name" in the other.
        const auto known = [&](const QString& member, const QString& own, const QString& post, const QString& home) {
            Values values{{member + "Name", name}};
            for (const auto& [column, value] : person) values.push_back({member + column, value});
            values.insert(values.end(), {{post + "Cellular", "9876543210"}, {post + "Email", "mohan@example.com"}});
            // Each line of the address holds its own name as its value, so a value that lands in
            // the wrong column shows at once.
            for (const QString line : {"Add1", "Add2", "Add3", "City", "Phone1"}) values.push_back({home + line, line});
            if (wedding.isValid()) values.push_back({own + "WeddingAnniversary", wedding});
            return values;
        };
        const QStringList atOnce = saved.By([&] {
            Values values = known("", "Client.", "Office.", "Permanent.");
            // Family and marriage go in front, so they are typed before the anniversary.
            values.insert(values.begin(), {{"FamilyInternalNo", 1}, {"Client.Married", wedding.isValid()}});
            Save("Member", {}, values);
        });
        const QStringList later = saved.By([&] {
            Save("ProspectiveClient", {}, known("Member.", "ProspectiveClient.", "ProspectiveClient.", "Address."));
            Save("Member", {}, {{"Name", name}, {"FamilyInternalNo", 1}});
        });
        // The rows of ProspectiveClient are left out of both lists, as only the second way writes
        // them.
        QStringList differences = Differences(Of("Member|Client|Address|FamilyHistory", atOnce), Of("Member|Client|Address|FamilyHistory", later));
        differences.removeIf([](const QString& one) { return one.contains("Member.Age "); });    // Only prospects have one.
        EXPECT_EQ(differences, QStringList());
    }
}
