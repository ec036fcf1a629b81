/*
 * Deletes people, families, proposals, confirmations and targets together with what depends on
 * them. The deletions run in a transaction: they read the numbers of the records concerned while
 * the rows that link them still exist, hand these to a Removal through Take, and close with
 * Finish. A person takes the longest path: plans priced on his life go, plans that he only
 * proposed pass to their holders where they can, and shared documents go once they are empty. A
 * family follows that path for each member. System targets and targets in use are refused with a
 * DatabaseError before their deletion begins.
 */
#include "ledger/Deletes.h"
#include "core/People.h"
#include "ledger/Removal.h"
#include "plans/Plan.h"
#include "plans/RiderNo.h"
#include "platform/system/Tr.h"

namespace ledger {
// Without a column, the key is matched against the first key column that the schema lists for the
// table. A caller whose number belongs to another column has to name it, else the wrong rows are
// taken.
void Delete::operator()(Database& db, const QVariant& key) const
{
    db.Transaction([&] {
        Removal removal(db);
        removal.Take(table, column ? column : Schema::Get().Find(table)->Keys()[0]->name, {key});
        removal.Finish();
    });
}

// A null policy equals nothing in SQL, so a proposal that has no policy counts 0 and gives false.
bool IsMadeFromProposal(Database& db, const QVariant& policy)
{
    return db.Int("select count(*) from PolicyProposal where PolicyPropInternalNo = :policy and FromPolicy = 0", {{"policy", policy}});
}

void spdConfirmation(Database& db, const QVariant& policy)
{
    db.Transaction([&] {
        // Here the policy itself is deleted and the work ends. Any other policy stays, and below
        // it only loses its link to its proposals.
        if (IsMadeFromProposal(db, policy)) return spdPolicyProposal(db, policy);
        Belongings proposals(db, "Proposal", "PolicyPropInternalNo", {policy.toInt()});
        for (const Row& proposal : proposals.Rows()) proposal["PolicyPropInternalNo"] = QVariant();
        Write(db, {&proposals});
    });
}

void spdProposal(Database& db, const QVariant& key)
{
    db.Transaction([&] {
        // The link stands in the proposal's own row, so it is read before anything is deleted.
        const QVariant policy = db.Value("select PolicyPropInternalNo from Proposal where ProposalInternalNo = :key", {{"key", key}});
        if (IsMadeFromProposal(db, policy)) spdPolicyProposal(db, policy);
        Delete{"Proposal"}(db, key);
    });
}

// A plan for two lives is priced for both, and goes with either.
static void TakeJointPlans(Database& db, Removal& removal, const QVariant& member)
{
    for (const QString table : {"PlannerPolicy", "GroupPresentationDetail", "BestCombinationPlan"}) {
        // The last key column is taken as the number of the single plan. A table added to this
        // list must keep its keys in that order, or Take would remove by another column.
        const QString line = Schema::Get().Find(table)->Keys().back()->name;
        const auto joint = db.Column("select " + line + " from " + table +
                                         " as d join InsurancePlan as p on p.PlanInternalNo = d.PlanInternalNo "
                                         "where d.JointHolderInternalNo = :member and p.JointLife = 1",
                                     {{"member", member}});
        removal.Take(table, line, joint);
    }
}

// A goal is worked out for all of its people together, and goes with any of them. An Optara, which has a plan mix, keeps the plans of the others.
static void TakeGoals(Database& db, Removal& removal, const QVariant& member)
{
    // A goal is known by its lack of a plan mix. The member counts whether he is listed among its
    // people or stands only on one of its plans, in any of three roles.
    const Keys goals =
        db.Column<Keys>("select c.BestCombinationInternalNo from BestCombination as c where c.PlanMixInternalNo is null and "
                        "(exists (select 1 from BestCombinationMember as m where m.BestCombinationInternalNo = c.BestCombinationInternalNo "
                        "and m.MemberInternalNo = :member) or exists (select 1 from BestCombinationPlan as p "
                        "where p.BestCombinationInternalNo = c.BestCombinationInternalNo "
                        "and :member in (p.HolderInternalNo, p.ProposerInternalNo, p.JointHolderInternalNo)))",
                        {{"member", member}});
    // A child's Combination bears the number of the Children row, so these numbers serve as its
    // key. They are read before the member and his rows are taken.
    const Keys ofChild = db.Column<Keys>("select ChildrenInternalNo from Children where MemberInternalNo = :member", {{"member", member}});
    removal.Take("BestCombination", "BestCombinationInternalNo", List(goals));
    removal.Take("Combination", "CombinationInternalNo", List(ofChild));
}

// The plans that somebody was to propose for others stay where they can: an adult becomes his own proposer, a child's plan waits for another one. The
// waiver of premiums goes with its price, since it insured the former one. Only an Optara has no place for a plan without a proposer.
static void LeaveToHolders(Database& db, Removal& removal, const QVariant& proposer)
{
    // The alias m binds this text to a query on Member as m. If fullAge were 18, it would add 216
    // months: somebody born on 10/05/2006 could propose a plan that commences on 10/05/2024, but
    // none a day earlier.
    const QString comesOfAge = QString("AddMonths(%1, %2)").arg(BirthDateForAges("m")).arg(12 * fullAge);
    for (const auto& [table, riders] : {std::pair<QString, QString>{"PlannerPolicy", "PlannerPolicyRider"},
                                        {"GroupPresentationDetail", "GroupPresentationRider"},
                                        {"BestCombinationPlan", "BestCombinationRider"}}) {
        const QString line = Schema::Get().Find(table)->Keys().back()->name, rider = Schema::Get().Find(riders)->Keys().back()->name;
        // What he proposed for himself is left out. Queries with this text must run before the
        // last update of the loop, which makes holders proposers and so hides their lines from it.
        const QString ofOthers = " where ProposerInternalNo = :proposer and HolderInternalNo <> :proposer";
        const Keys waivers = db.Column<Keys>("select " + rider + " from " + riders + " where RiderInternalNo in (:waivers) and " + line +
                                                 " in (select " + line + " from " + table + ofOthers + ")",
                                             {{"waivers", QVariantList{plans::premiumWaiver, plans::illnessWaiver}}, {"proposer", proposer}});
        // Only plans in this list have their premium lowered. One that FindPlan doesn't find is
        // dropped as well, so its premium stays although its waiver goes.
        Keys priced = db.Column<Keys>("select distinct PlanInternalNo from " + table + ofOthers, {{"proposer", proposer}});
        std::erase_if(priced, [](int no) {    // What a client pays into a fund stays.
            const plans::TDMPlan* plan = plans::FindPlan(no);
            return !plan || plan->traits.unitLinked;
        });
        const QString ofLine = " from " + riders + " as r where r." + rider + " in (:waivers) and r." + line + " = " + table + '.' + line;
        // A premium of 10,000 with waivers of 300 and 200 becomes 9,500. The sum needs the rider
        // rows, so it comes before they are taken. Without the exists test, a line that has no
        // waiver would get a null premium, as a sum over no rows is null.
        db.Run("update " + table + " set Premium = Premium - (select sum(r.Premium)" + ofLine + ") where exists (select 1" + ofLine +
                   ") and PlanInternalNo in (:priced)",
               {{"waivers", List(waivers)}, {"priced", List(priced)}});
        removal.Take(riders, rider, List(waivers));
        // A line whose holder is too young still names the former proposer when this function
        // returns.
        db.Run("update " + table + " set ProposerInternalNo = HolderInternalNo" + ofOthers +
                   " and exists (select 1 from Member as m where m.MemberInternalNo = HolderInternalNo and " + comesOfAge + " <= CommencementDate)",
               {{"proposer", proposer}});
    }
}

void spdMember(Database& db, const QVariant& key)
{
    // Documents of several members stay while one is left, but none without the plans that it offers, nor a presentation without a life that its
    // premium covers.
    struct Part {
        // With InternalNo appended, the document's table name gives its key column. The people are
        // text for an SQL list, so they may be several columns.
        QString document, table, people;
        Keys documents{};
    };
    const QString lives = "HolderInternalNo, ProposerInternalNo, JointHolderInternalNo";
    // A document with two entries goes when either table in which the member stood has nothing
    // left for it. BestCombinationPlan must stay last, since the Optaras are read from the back.
    std::vector<Part> parts{{"Planner", "PlannerMember", "MemberInternalNo"},
                            {"GroupPresentation", "GroupPresentationMember", "MemberInternalNo"},
                            {"GroupPresentation", "GroupPresentationDetail", lives},
                            {"BestCombination", "BestCombinationMember", "MemberInternalNo"},
                            {"BestCombination", "BestCombinationPlan", lives}};
    db.Transaction([&] {
        for (Part& part : parts)
            part.documents =
                db.Column<Keys>("select " + part.document + "InternalNo from " + part.table + " where :key in (" + part.people + ")", {{"key", key}});
        // A joint holder makes the quotation go only if it has a joint life plan.
        const Keys covering = db.Column<Keys>("select QuotationInternalNo from QuotationDetailHolder where HolderInternalNo = :key "
                                              "union select q.QuotationInternalNo from Quotation as q "
                                              "join QuotationDetail as d on d.QuotationInternalNo = q.QuotationInternalNo "
                                              "join InsurancePlan as p on p.PlanInternalNo = d.PlanInternalNo "
                                              "where q.JointHolderInternalNo = :key and p.JointLife = 1",
                                              {{"key", key}});
        // Copied now, because the loop below erases the documents that still have plans, and those
        // are the ones whose totals must be renewed.
        const QVariantList optaras = List(parts.back().documents);
        // What the gateway has given back still looks sent in a backup, and a restore asks for it here.
        db.Run("delete from SMSQueue where MemberInternalNo = :key and SentOn is null and MessageID is null", {{"key", key}});
        Removal removal(db);
        // These three find plans by the member's number in their rows, so they come before he is
        // taken himself.
        TakeGoals(db, removal, key);
        TakeJointPlans(db, removal, key);
        LeaveToHolders(db, removal, key);
        removal.Take("Member", "MemberInternalNo", {key});
        removal.Take("Quotation", "QuotationInternalNo", List(covering));
        for (Part& part : parts) {
            const QString column = part.document + "InternalNo";
            // If planner 7 lists members 1 and 2 and 1 is deleted, the row of 2 is found, so 7 is
            // struck off and stays. Had 1 been alone, 7 would be taken. Asked before the member's
            // removal, his own row would keep the document.
            for (const int filled :
                 db.Column<Keys>("select " + column + " from " + part.table + " where " + column + " in (:keys)", {{"keys", List(part.documents)}}))
                part.documents.erase(filled);
            removal.Take(part.document, column, List(part.documents));
        }
        // The totals of an Optara are those of its plans.
        db.Run("update BestCombination set (Premium, SA) = (select coalesce(sum(p.Premium), 0), coalesce(sum(p.SumAssured), 0) "
               "from BestCombinationPlan as p where p.BestCombinationInternalNo = BestCombination.BestCombinationInternalNo) "
               "where BestCombinationInternalNo in (:optaras)",
               {{"optaras", optaras}});
        removal.Finish();
    });
}

void spdProspectiveClient(Database& db, const QVariant& key)
{
    db.Transaction([&] {
        // A prospect shares the number of its member. If he is a client too, the person and his
        // documents stay.
        const bool client = db.Int("select count(*) from Client where MemberInternalNo = :key", {{"key", key}});
        client ? Delete{"ProspectiveClient"}(db, key) : spdMember(db, key);
    });
}

void spdFamily(Database& db, const QVariant& key)
{
    db.Transaction([&] {
        // A planner shared by two of the family outlasts the first deletion and goes with the
        // second.
        for (const int member : db.Column<Keys>("select MemberInternalNo from Member where FamilyInternalNo = :key", {{"key", key}}))
            spdMember(db, member);
        Delete{"Family"}(db, key);
    });
}

void RefuseSubAgentInUse(Database& db, int subAgency)
{
    RecordSet rows(db, "select * from SubAgency where SubAgencyInternalNo = :key", "SubAgency");
    rows.Open({{"key", subAgency}});
    // Nothing is taken or finished here: the Removal serves for its check alone.
    Removal(db).Check(rows);
}

void RefuseTargetInUse(Database& db, int target)
{
    // A target without criteria yields no row and passes. Otherwise each row is a period, and the
    // message names them all by start date.
    RecordSet used(db, "select t.Title, c.StartDate, c.EndDate from Target t join TargetCriteria c on c.TargetInternalNo = t.TargetInternalNo "
                       "where t.TargetInternalNo = :target order by c.StartDate");
    used.Open({{"target", target}});
    QStringList periods;
    for (const Row& period : used.Rows())
        periods << period.Date("StartDate").toString(DisplayDateFormat) + '-' + period.Date("EndDate").toString(DisplayDateFormat);
    if (used.Count()) throw DatabaseError{"Target Name " + used.At(0).Text("Title") + " is being used in criteria date range " + periods.join(", ")};
}

void spdTargetGroup(Database& db, const QVariant& key)
{
    const Values group{{"key", key}};
    db.Transaction([&] {
        if (db.Int("select IsSystem from TargetGroup where TargetGroupInternalNo = :key", group))
            throw DatabaseError{"Target Group can not be deleted as it is a system level group"};
        if (db.Int("select count(*) from Target where TargetGroupInternalNo = :key and IsSystem = 1", group))
            throw DatabaseError{"This Group contains a system target. Can not delete"};
        // All targets are checked before the group is touched. The first one in use, by display
        // order, is the one that the error names.
        QSqlQuery targets =
            db.Run("select TargetInternalNo from Target where TargetGroupInternalNo = :key order by DisplayOrder, TargetInternalNo", group);
        while (targets.next()) RefuseTargetInUse(db, targets.value(0).toInt());
        Delete{"TargetGroup"}(db, key);
    });
}

void spdTarget(Database& db, const QVariant& key)
{
    db.Transaction([&] {
        // The key is that of a criteria row, not of a Target, hence the column named below.
        if (db.Int("select IsSystem from TargetCriteria where TargetCriteriaInternalNo = :key", {{"key", key}}))
            throw DatabaseError{"Target Can not be deleted as it is system Target"};
        Delete{"TargetCriteria", "TargetCriteriaInternalNo"}(db, key);
    });
}

}
