#pragma once
#include "core/Amounts.h"
#include "platform/entity/Screens.h"

// The rules of a commission receipt.
namespace commission {

// The first day of the bill's month; invalid while month or year are missing.
QDate BillMonth(Row receipt);
// "814/20/20", with a blank for the term of a policy for life.
QString PlanTermText(const QString& planNo, int term, int payingTerm);
// The policy year in which a premium falls due, from 1 on; null if the dates don't tell.
QVariant PolicyYear(QDate commencement, QDate due);

// The condition that a bill of :AgencyInternalNo can name the policy p. It is one of this agency, or was when the agency got commission on it: what
// it had earned until another one took the policy over comes later, or is taken back.
inline constexpr auto isOnBills = R"((p.AgencyInternalNo = :AgencyInternalNo or exists (
    select 1 from CommissionDetail x join Commission c on c.CommissionInternalNo = x.CommissionInternalNo
    where x.PolicyPropInternalNo = p.PolicyPropInternalNo and c.AgencyInternalNo = :AgencyInternalNo)))";
void RefuseOtherAgencies(Row line);    // when its policy was chosen

std::vector<entity::Rule> BillRules();         // Number and date of the bill.
std::vector<entity::Rule> LineRules();         // The commission on a premium.
std::vector<entity::Rule> ReductionRules();    // Recoveries and instalments of advances.
entity::Rule Totals();
// The fill has added the line, and nobody has corrected it: it goes when the bill's month is put right, also once it is stored.
bool IsAsFilled(Row line);
// The user removes a line. When it was filled in, its commission wasn't received: filled for another month, the bill leaves it out again.
void LeaveOut(Row line);
// Fills the list of due dates that a line may take.
void OfferDueDates(Row line);
void Check(Row receipt);
// Refuses a bill that another desk has changed, a line whose policy it has deleted, and one that the fill has added when another desk has entered its
// commission or changed its premium since. The lines are only looked at inside the save.
void Recheck(Row receipt, bool isInSave);
// Runs when the user leaves a line. It asks about a premium that has a line already or is not deposited, and deposits the latter. The key of that
// deposit is added to `made`.
void CheckLine(Row line, Screens& screens, QVariantList& made);
// Runs before the save. Adds the deposits that a stored line has made which the bill no longer has, or has for another premium.
void NoteDepositsLeft(Row receipt, QVariantList& made);
// Names those of these deposits whose premium has no commission in the end: its line was removed, put right or never saved. They stay, and their
// clients wouldn't be asked for the premium.
void TellOfDepositsLeft(const QVariantList& made);
// Deletes a stored bill and names the deposits that its lines have made.
void Delete(Database& db, const QVariant& bill);

}
