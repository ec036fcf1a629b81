/*
 * Gathers the home page's lists and holds what their descriptions share: the record set made from
 * one, the two kinds of choices, and the SQL frame that adds holder, family, agency, branch and
 * phones to policy rows.
 */
#include "home/HomeList.h"
#include "core/Codes.h"
#include "core/MemberAddresses.h"
#include "core/PolicyBranch.h"
#include "platform/system/Tr.h"

std::vector<HomeList> HomeLists()
{
    return {PremiumDueList(), WishingList(), AppointmentList(), AgencyStatusList(), ClaimList(), LoanInterestList()};
}

std::vector<HomeList> CompanionHomeLists()
{
    std::vector<HomeList> lists{PremiumDueList(), WishingList(), ClaimList(), LoanInterestList()};
    // Replaces the actions of each list, so these rows offer no dialling and no deposits.
    for (HomeList& list : lists) list.actions = CompanionActions;
    return lists;
}

// Returns a set that isn't opened yet and belongs to the caller; the list's read function opens it
// with its parameters. The extra columns are added beforehand, because complete writes into them.
std::unique_ptr<RecordSet> HomeList::MakeSet(Database& db) const
{
    auto set = std::make_unique<RecordSet>(db, sql);
    set->AddColumn("Selected", Type::Bit, false);
    for (const auto& [column, type] : extra) set->AddColumn(column, type);
    set->readRow = complete;
    return set;
}

// The first window is the one chosen at the start, so the codes must not be empty.
HomeChoice HomeWindow(const QString& list, const Codes& windows)
{
    const auto offers = [windows](Database&) {
        Codes shown = windows;
        // Translates a copy at the time of the call; the captured texts stay as they were.
        for (auto& [text, days] : shown) text = Tr(text);
        return shown;
    };
    return {.kept = list, .start = windows[0].second, .offers = offers};
}

// The value for all is both the start and the first entry. It must be what the query takes for no
// filter, such as 0 or "All".
HomeChoice HomeNames(const QString& kept, const QString& caption, const QVariant& all, const QString& sql)
{
    const auto offers = [=](Database& db) {
        Codes names = codes::Of(db.Run(sql));
        names.insert(names.begin(), {Tr("All"), all});
        return names;
    };
    return {kept, caption, all, offers};
}

// The rows must supply the policy, agency, branch and member numbers. The joins to transaction,
// agency and member are inner ones, so a row without a match drops out. Further columns have to
// begin with a comma.
QString WithHolders(const QString& rows, const QString& rest, const QString& columns)
{
    return R"(select d.*, m.Name as MemberName, m.FamilyInternalNo, f.Name as FamilyName, a.AgencyName as Agency, b.BranchNo,
    )" + ChosenPhones() +
           ", " + MobileOfMember() + " as Mobile" + columns + " from (" + rows + R"() d
join InsuranceTransaction t on t.TransactionInternalNo = d.PolicyPropInternalNo
join Agency a on a.AgencyInternalNo = d.AgencyInternalNo)" +
           JoinBranch("d", "a") + R"(join Member m on m.MemberInternalNo = d.MemberInternalNo
)" + JoinAddresses() +
           rest;
}
