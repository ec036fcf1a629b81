/*
 * Carries a corrected birth date over to the policies and riders on that life. FollowBirthDate
 * collects them, lets FollowLife work out new terms and amounts, writes the rows and then posts
 * dues, earnings, status and loans, which rest on what was written.
 */
#include "ledger/Earnings.h"
#include "ledger/Follow.h"
#include "lines/AnotherAge.h"
#include "lines/LineTable.h"
#include "plans/PutRight.h"

// The policies on a life whose birth date was wrong.
namespace ledger {

// What a conversion has set stays.
static void FollowLife(Database& db, Row policy, const std::vector<Row>& riders, int person, QDate before, QDate now, bool isConverted)
{
    // The stored line is reckoned once with the old birth date and once with the new one. Only
    // values in which the two differ are written below, so the others stay as stored.
    const lines::PlanLine stored = lines::policyLine.Load(db, policy.Int("PolicyPropInternalNo")).at(0),
                          entered = lines::AtFormerAge(stored, {{person, before}});
    lines::PlanLine right = lines::AtFormerAge(stored, {{person, now}});
    plans::PutRight(right, entered, plans::Change::Unseen);
    if (right.Term != entered.Term) policy["Term"] = right.Term;
    if (right.PremiumPayingTerm != entered.PremiumPayingTerm) policy["PremiumPayiTerm"] = right.PremiumPayingTerm;
    lines::SetRiders(riders, right.Riders);
    // Term, years of premiums and riders are put right even after a conversion; accident amount
    // and Premium2 are not.
    if (isConverted) return;
    if (right.AccidentAmount != entered.AccidentAmount) policy["AccidentAmount"] = right.AccidentAmount;
    if (right.Premium2 != entered.Premium2) policy["Premium2"] = right.Premium2;
}

// A policy for life ends at a certain age, and a child's risk begins at one. So do riders and accident cover.
void FollowBirthDate(Database& db, Row member)
{
    if (member.IsNew() || member.IsRemoved() || !(Touched(member, "BirthDate") || Touched(member, "AssumedBirthDate"))) return;
    // The true date goes before the assumed one. If neither is known the date is invalid, and
    // FollowLife is not called.
    const auto born = [&](const auto& valueOf) {
        for (const char* column : {"BirthDate", "AssumedBirthDate"})
            if (member.In().ColumnIndex(column) >= 0 && !valueOf(column).isNull()) return valueOf(column).toDate();
        return QDate();
    };
    const int person = member.Int("MemberInternalNo");
    const QDate before = born([&](const char*column) { return member.Before(column); }),
                now = born([&](const char*column) { return member.Value(column); });
    // The union names a policy once, even if the person is both its holder and on a rider.
    const Keys all = db.Column<Keys>("select PolicyPropInternalNo from PolicyProposal where HolderInternalNo = :person union "
                                     "select PolicyPropInternalNo from PolicyProposalRider where HolderInternalNo = :person",
                                     {{"person", person}});
    const Keys converted = db.Column<Keys>("select PolicyPropInternalNo from Conversion where PolicyPropInternalNo in (:all)", {{"all", List(all)}});
    Belongings policies(db, "PolicyProposal", "PolicyPropInternalNo", all), riders(db, "PolicyProposalRider", "PolicyPropInternalNo", all);
    Keys changed;
    for (const Row& policy : policies.Rows()) {
        const int key = policy.Int("PolicyPropInternalNo");
        const std::vector<Row>& own = riders.Of(key);
        if (before.isValid() && now.isValid()) FollowLife(db, policy, own, person, before, now, converted.contains(key));
        // A changed rider is enough for the dues to be posted again. Status and loans follow for
        // all policies found, changed or not.
        if (policy.IsChanged() || std::ranges::any_of(own, &Row::IsChanged)) changed.insert(key);
    }
    const BilledEarnings earnings(db, changed);
    for (const Row& policy : policies.Rows()) PutPeriodsRight(db, policy);
    Write(db, {&policies, &riders});
    spPostPremiumDue(db, changed);
    earnings.Follow();
    SetStatus(db, all);
    PostLoans(db, all);
}

}
