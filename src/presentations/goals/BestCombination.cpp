/*
 * Describes combinations as an entity that can be stored, numbered, listed and deleted, and leads
 * from them to their presentation. TdmBestCombination sets up what its screens share and takes the
 * tables for members and plan lines from the caller; Quorvane builds on it and adds a list. The
 * preview offered after saving and the button in the list open the same report, both by
 * BestCombinationInternalNo.
 */
#include "presentations/goals/BestCombination.h"
#include "core/LookUps.h"
#include "ledger/Deletes.h"
#include "lines/LineGrid.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "quotations/Parties.h"

using namespace entity;

namespace goals {
namespace {

// A need lies ahead of its member, as old as he is today.
void CheckNeed(Row need)
{
    // An upper age settles the payment type, whatever was chosen before.
    if (need.Has("UptoAge")) need["PaymentType"] = "A";
    // An unknown member has no name and is refused here, before his age is asked for.
    Refuse(GetMemberName(need.Int("MemberInternalNo")).isEmpty(), "Invalid Name", "MemberInternalNo");
    const int age = GetMemberAge(true, need.Int("MemberInternalNo"), Today());
    // The two limits differ at the present age: for a member of 40, "required at" must be 41 or
    // more, while "up to" may be 40.
    Refuse(!need.Value("RequiredAtAge").isNull() && age >= need.Int("RequiredAtAge"), QString("Required at age must > %1").arg(age), "RequiredAtAge");
    Refuse(need.Has("UptoAge") && need.Int("UptoAge") < age, QString("Upto age must be >= %1").arg(age), "UptoAge");
}

}

// The tables for riders and top-ups named here are also listed in TdmBestCombination, so a change
// of name has to be made in both.
lines::LineTable CombinationLines()
{
    return {.name = "BestCombinationPlan",
            .columns = {{"PremiumPayiTerm", "PremiumPayingTerm"}, {"Installment", "InstallmentPeriod"}, {"QuotedOn", "InsuranceTransaction.Date"}},
            .key = "BestCombinationPlanInternalNo",
            .riders = "BestCombinationRider",
            .topUps = "BestCombinationWithdrawal",
            .quoted = true};
}

// Set up at program start. The order of that across source files isn't fixed, so initialisers
// elsewhere can't count on this object, whereas CombinationLines() builds its table on each call.
const lines::LineTable combinationLines = CombinationLines();

// CheckNeed, the numbering and the deletion apply to whatever entity is built here; only the name,
// the caption and the two tables passed in differ.
Entity TdmBestCombination(const QString& name, const QString& caption, const Table& members, const Table& planLines)
{
    return {.name = name,
            .caption = caption,
            .tables = {{"BestCombination"},
                       members,
                       {.name = "BestCombinationNeed", .check = CheckNeed},
                       planLines,
                       {"BestCombinationRider"},
                       {"BestCombinationWithdrawal"},
                       lines::planFunds},
            .document = "BCP",
            .number = "QuotationNo",
            .rules = {{{"QuotationNo"}, TakeNumber}},
            .remove = ledger::spdBestCombination,
            .saved = [](Row combination) { ask->Say("Combination saved as No. " + combination.Text("QuotationNo")); },
            .leadsOn = [](Row combination, Screens& screens) { return OfferPreview(screens, combination.Value("BestCombinationInternalNo")); }};
}

Fields NumberAndDate(const QString& condition)
{
    // The condition is put into the statement as it stands, right after "where". It must therefore
    // be a complete SQL condition on the two joined tables and can't be left empty.
    const QString numbers = "select BestCombinationInternalNo, QuotationNo, Date from BestCombination "
                            "join InsuranceTransaction on TransactionInternalNo = BestCombinationInternalNo where " +
                            condition + " order by QuotationNo";
    return {{"No :", "QuotationNo", OwnName, Names{numbers}}, {"Date :", "InsuranceTransaction.Date"}};
}

Entity Quorvane()
{
    Entity goals = TdmBestCombination("Combination", "Quorvane");
    // Gives one row for each member, so a combination with two members appears twice with the same
    // key. The joins also leave out a combination without a member or without its CombinationPlan.
    goals.list = {.title = "Holder Name",
                  .all = "Holder Names",
                  .sql = "select c.BestCombinationInternalNo, t.No, t.Date, Member.Name as HolderName, g.Child as CombinationName, m.TaxSlab "
                         "from BestCombination c join InsuranceTransaction t on t.TransactionInternalNo = c.BestCombinationInternalNo "
                         "join CombinationPlan g on g.CombinationPlanInternalNo = c.CombinationPlanInternalNo "
                         "join BestCombinationMember m on m.BestCombinationInternalNo = c.BestCombinationInternalNo "
                         "join Member on Member.MemberInternalNo = m.MemberInternalNo "
                         "where Member.Name like :sprmName order by c.QuotationNo, m.BestCombinationMemberInternalNo",
                  .columns = {{"No", "No"},
                              {"Date", "Date"},
                              {"Holder Name", "HolderName", Count},
                              {"Combination Name", "CombinationName", Translated},
                              {"Income Tax Slab", "TaxSlab"}},
                  .buttons = {PresentationButton("Quorvane Presentation")},
                  .favourites = {"Quorvane Presentation"}};
    return goals;
}

bool OfferPreview(Screens& screens, const QVariant& key)
{
    // After a "no", nothing is opened and the caller gets false.
    if (!ask->Yes("Do You Want to See Preview of Presentation")) return false;
    screens.ShowReport(optaraPresentation, key);
    return true;
}

Button PresentationButton(const QString& caption)
{
    // Takes the key from the row under the button, so a list that uses this button must select
    // BestCombinationInternalNo, as the one in Quorvane does.
    return {caption, [](Row row, Screens& screens) { screens.ShowReport(optaraPresentation, row.Value("BestCombinationInternalNo")); }, "print",
            true};
}

}
