/*
 * Keeps a proposal's history in step with the life it is for: earlier policies, family history,
 * medical questions and other applications. HistoryRules ties field names to the functions here.
 * Some of them rebuild lists that are only shown, others write to the proposal or to the lines the
 * user typed. A change of holder touches nearly all of them, and HistoryOf records whose entries
 * are held, so that another life's answers are not kept unnoticed. Where typed entries would be
 * lost, the user is asked first and Declined is thrown if he refuses.
 */
#include "clients/people/Person.h"
#include "core/LookUps.h"
#include "core/Noted.h"
#include "ledger/TermsHeld.h"
#include "lines/Offers.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/entity/Declined.h"
#include "platform/entity/FillInFrom.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"
#include "transactions/PolicyDocument.h"
#include "transactions/proposals/ProposalRules.h"

using namespace entity;
using document::date;

namespace proposal {
namespace {
// The policies before :day that meet a condition, with what they cover today.
std::unique_ptr<RecordSet> PoliciesBefore(const QString& condition, const Values& values)
{
    // The condition is pasted after "t.Date < :day and", so it may end in an order by, but an "or"
    // in it needs brackets. The values must include "day". A policy dated on that very day is left
    // out.
    auto policies = std::make_unique<RecordSet>(
        Db(), "select p.PolicyPropInternalNo, p.PolicyStatus, p.PolicyNo, p.BranchInternalNo, t.Date, p.PlanInternalNo, i.PlanNo, p.Term, p.Mode, "
              "p.SumAssured, p.AccidentAmount from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
              "join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo where t.Date < :day and " +
                  condition);
    policies->Open(values);
    ledger::SetSumsInForce(Db(), policies->Rows());
    return policies;
}

// Fills a list that is only shown.
void Fill(RecordSet& list, RecordSet& policies)
{
    // The list's own columns decide what is copied, by name, so the order of the select does not
    // matter.
    QStringList columns;
    for (int i = 0; i < list.columnCount(); ++i) columns << list.ColumnName(i);
    std::vector<QVariantList> rows;
    for (const Row& policy : policies.Rows()) {
        QVariantList& row = rows.emplace_back();
        for (const QString& column : columns) row << policy.Value(column);
    }
    list.Open();
    list.Append(columns, rows);
}

void ListHolder(Row p)
{
    // Used twice in the condition below, so policies where he is the joint holder are listed too.
    const QVariant holder = p.Int("HolderInternalNo");
    // The policy that came of this very proposal may be dated back.
    Fill(p.Lines("PreviousPolicies"),
         *PoliciesBefore("(p.HolderInternalNo = :holder or p.JointHolderInternalNo = :holder) and p.PolicyPropInternalNo <> :own order by t.Date",
                         {{"holder", holder}, {"day", document::DateOf(p)}, {"own", p.Int("PolicyPropInternalNo")}}));
    // The left join keeps relatives whose member has no Client row. They merely lack the date on
    // which the ages were taken.
    RecordSet family(Db(),
                     "select x.*, c.RelativeAgeAsOnDate from FamilyHistory as x left join Client as c on c.MemberInternalNo = x.MemberInternalNo "
                     "where x.MemberInternalNo = :holder order by x.FamilyHistoryInternalNo");
    family.Open({{"holder", holder}});
    std::vector<QVariantList> rows;
    for (const Row& relative : family.Rows()) {
        // A value that is not there is shown as a blank.
        const auto known = [&](const char* column) { return relative.Has(column) ? relative.Value(column) : QVariant(); };
        // The age is carried forward to the proposal's date. An empty text becomes a blank, since
        // toInt would turn it into an age of 0.
        const QString age = AgeOfRelative(relative, relative.Date("RelativeAgeAsOnDate"), document::DateOf(p));
        // The order of these values must match the column names given to Append below.
        rows.push_back({known("Relationship"), age.isEmpty() ? QVariant() : QVariant(age.toInt()), known("HealthStage"), known("DeathYear"),
                        known("DeathAge"), known("IllnessDuration"), known("DeathCause")});
    }
    RecordSet& shown = p.Lines("HolderFamilyHistory");
    shown.Open();
    shown.Append({"Relationship", "Age", "HealthStage", "DeathYear", "DeathAge", "IllnessDuration", "DeathCause"}, rows);
}

void ListHusband(Row p)
{
    // Unlike the holder's list, this one leaves out policies where the husband is just the joint
    // holder.
    Fill(p.Lines("HusbandPolicies"), *PoliciesBefore("p.HolderInternalNo = :husband order by t.Date",
                                                     {{"husband", p.In("ProposalFemale").Int("HusbandInternalNo")}, {"day", document::DateOf(p)}}));
}

void FindMinor(Row p)
{
    // A back date takes the place of the proposal date, so he can be a minor by the one and of
    // full age by the other.
    const QDate begins = p.Has("BackDating") ? p.Date("BackDating") : document::DateOf(p);
    // Without a holder or a valid date the age is never asked for and he is no minor. Exactly
    // fullAge is no longer a minor.
    p["IsMinor"] = p.Has("HolderInternalNo") && begins.isValid() && GetMemberAge(true, p.Int("HolderInternalNo"), begins) < fullAge;
}

void FollowPregnancy(Row female)
{
    // Typing 12 weeks says yes to the pregnancy. Emptying the weeks leaves a yes standing, since
    // she may not know them. A yes or no that was itself just entered is not overruled.
    if (!female.Woke("IsPregnant")) female["IsPregnant"] = female.Has("WeekPregnant") || (female.Woke("WeekPregnant") && female.Bit("IsPregnant"));
    // Saying no after 12 weeks were entered sets them back to 0.
    if (!female.Bit("IsPregnant") || !female.Has("WeekPregnant")) female["WeekPregnant"] = 0;
}

// ---- Questions of health

// A child is asked other questions. Answers to questions that are no longer asked go, but not without a question.
void ListQuestions(Row p)
{
    // The shown list is rebuilt from the question table, while the answers stay in their own set.
    // A question is ticked if it has an answer or is compulsory.
    RecordSet &questions = p.Lines("Questions"), &answers = p.Lines("ProposalPersonalHistory");
    const QString relation = p.Text("RelationWithHolder").toUpper();
    QSqlQuery found = Db().Run("select PersonalHistoryInternalNo, Description, Compulsory from PersonalHistory where Type = :type "
                               "order by PersonalHistoryInternalNo",
                               {{"type", relation == "C" ? "O" : "S"}});
    std::vector<QVariantList> rows;
    while (found.next()) {
        const Row answer = answers.Find({{"PersonalHistoryInternalNo", found.value(0)}});
        rows.push_back({found.value(0), found.value(1), found.value(2), answer || found.value(2).toBool(), answer.Value("Remark")});
    }
    questions.Open();
    questions.Append({"PersonalHistoryInternalNo", "Description", "Compulsory", "Selected", "Remark"}, rows);
    // Answers are weeded out when the relation changes. A change of holder alone is the business
    // of FollowHolder.
    if (!p.Woke("RelationWithHolder")) return;
    std::vector<Row> others = answers.Rows();
    // What remains are the answers whose question is not in the new list.
    std::erase_if(others, [&](Row answer) { return questions.Find({{"PersonalHistoryInternalNo", answer.Value("PersonalHistoryInternalNo")}}); });
    if (!others.empty() &&
        !ask->MayLose(Tr("A child is asked other medical questions. The answers entered will be removed. Do you want to continue ?")))
        throw Declined{};
    for (const Row& answer : others) answers.Remove(answer);
}

// A ticked question has a row with its answer. Typing an answer ticks it, and a compulsory one stays ticked.
void SetPersonalHistory(Row question)
{
    if (!question.Woke("Questions")) return;
    // Emptying the remark of a question that is not compulsory unticks it, and its answer goes
    // below.
    question["Selected"] = question.Bit("Compulsory") || question.Has(question.Woke("Remark") ? "Remark" : "Selected");
    RecordSet& answers = question.Lines("ProposalPersonalHistory");
    Row answer = answers.Find({{"PersonalHistoryInternalNo", question.Value("PersonalHistoryInternalNo")}});
    // A row left behind here would tick the question again when ListQuestions next runs.
    if (!question.Bit("Selected")) {
        question["Remark"] = QVariant();
        if (answer) answers.Remove(answer);
        return;
    }
    if (!answer) answer = answers.Add();
    answer["PersonalHistoryInternalNo"] = question.Value("PersonalHistoryInternalNo");
    answer["Remark"] = question.Value("Remark");
}

// Earlier applications and answers are those of one life. Nothing goes without a question, since much of it was typed.
void FollowHolder(Row p)
{
    // Must be read before the next line overwrites it. Zero means no holder was named until now,
    // so whatever is entered belongs to the first one.
    const int former = p.Int("HistoryOf");
    p["HistoryOf"] = p.Value("HolderInternalNo");
    if (!former || former == p.Int("HolderInternalNo")) return;
    // Gathered before anything is removed, so that one question covers all four sets. Untouched
    // rows do not count as typed.
    std::vector<Row> history;
    for (const char* set : {"PendingApplications", "DecidedApplications", "ProposalPersonalHistory", "ProposalMinorRelationship"})
        for (const Row& row : p.Lines(set).Rows())
            if (!row.IsUntouched()) history.push_back(row);
    if (history.empty()) return;
    if (!ask->MayLose(Tr("The earlier applications and the medical answers entered are those of %1. They will be removed. Do you want to continue ?")
                          .arg(GetMemberName(former))))
        throw Declined{};
    // The rows come from different sets, so each is removed through its own.
    for (const Row& row : history) row.In().Remove(row);
}

// ---- Other proposals and revivals

// The number of one of the holder's own policies brings the rest of its line.
void FollowOtherNumber(Row other)
{
    const Row p = other.In("Proposal");
    // For type "O" holder 0 is asked for, so the holder's own policies are not matched.
    const auto own = PoliciesBefore("p.HolderInternalNo = :holder order by p.PolicyNo",
                                    {{"holder", other.Text("PolicyProposal") == "O" ? 0 : p.Int("HolderInternalNo")}, {"day", document::DateOf(p)}});
    Codes numbers;
    for (const Row& policy : own->Rows()) numbers.push_back({policy.Text("PolicyNo"), policy.Value("PolicyNo")});
    other.Suggest("No", numbers);
    const Row policy = own->Find({{"PolicyNo", other.Text("No")}});
    // Read before it is overwritten. A line that has just stopped being an own policy must still
    // lose what that policy filled in.
    const bool wasOwn = other.Bit("IsOwnPolicy");
    other["IsOwnPolicy"] = bool(policy);
    if (!policy && !wasOwn) return;    // The user enters it all himself.
    const bool isNamed = other.Woke("No") || other.Woke("PolicyProposal") || p.Woke("HolderInternalNo");
    // By another date the policy may be an earlier one.
    if (!isNamed && !p.Woke(date) && !other.In().onlyExtra) return;
    const auto take = [&](const char* column, const QVariant& value) {
        if (policy && (isNamed || other.In().onlyExtra))
            FillInFrom("No", other, column, value);
        else
            FillIn(other, column, policy ? value : QVariant());    // Another policy had filled it in.
    };
    take("PolicyProposal", "P");
    // The year is worked out even without a policy, but take then passes on a blank.
    take("Year", policy.Date("Date").year());
    for (const char* column : {"BranchInternalNo", "SumAssured", "PlanInternalNo", "Term"}) take(column, policy.Value(column));
}

void OfferOtherTerms(Row other)
{
    const Row p = other.In("Proposal");
    // An own policy gets no plan here, as its term comes from the policy itself.
    const plans::TDMPlan* plan = other.Bit("IsOwnPolicy") ? nullptr : plans::FindPlan(other.Int("PlanInternalNo"));
    const QDate day = document::DateOf(p);
    std::vector<int> terms;
    if (plan) terms = plan->GetTermList(GetMemberAge(plan->Row().NearBirthday, p.Int("HolderInternalNo"), day), day);
    std::erase_if(terms, [](int term) { return term < 0; });    // He is too old for it.
    // The only term goes with the age that it is for. One that was typed may be from years ago, when he was younger.
    if (!other.Bit("IsOwnPolicy")) FillIn(other, "Term", terms.size() == 1 ? QVariant(terms[0]) : QVariant());
    if (other.Woke("PlanInternalNo"))
        other.Offer("Term", lines::Numbers(terms));
    else
        other.Suggest("Term", lines::Numbers(terms));
}
}

Rules HistoryRules()
{
    Rules rules{{{"HolderInternalNo"}, FollowHolder},
                {{"HolderInternalNo", date}, ListHolder},
                {{"HolderInternalNo", "ProposalFemale.HusbandInternalNo", date}, ListHusband},
                {{"HolderInternalNo", "BackDating"}, FindMinor},
                {{"ProposalFemale.IsPregnant", "ProposalFemale.WeekPregnant"}, FollowPregnancy},
                {{"RelationWithHolder", "HolderInternalNo"}, ListQuestions},
                {{"Questions.Selected", "Questions.Remark"}, SetPersonalHistory}};
    for (const QString set : {"PendingApplications", "DecidedApplications"}) {
        rules.push_back({{set}, FollowOtherNumber});
        // The lambda holds its own copy of the set's name because it outlives the loop.
        // FollowOtherNumber goes first, since OfferOtherTerms reads the IsOwnPolicy that it sets.
        rules.push_back({{"HolderInternalNo", "Lives", date}, [set](Row p) {
                             for (const Row& other : p.Lines(set).Rows()) {
                                 FollowOtherNumber(other);
                                 OfferOtherTerms(other);
                             }
                         }});
        rules.push_back({{set + ".PlanInternalNo"}, OfferOtherTerms});
    }
    return rules;
}

}
