#pragma once
#include "ledger/Records.h"
#include "ledger/Schedule.h"

namespace ledger {

// Checks the rows that a save or a delete has just written, and runs the services for the records they touched.
void Follow(Database& db, const std::vector<Row>& written);

// What a written row must pass. `header` is its document's when that was written too.
void CheckDeposit(Database& db, Row deposit, Row header);
void CheckConversion(Database& db, Row conversion, Row header);
void CheckLoan(Database& db, Row document, Row header);    // a loan, or a deposit on one

// What a written row changes at once elsewhere.
void PutPeriodsRight(Database& db, Row policy);
void FollowUnit(Database& db, Row unit);
void FollowDeposit(Database& db, Row deposit);
void FollowPaidPremium(Database& db, Row due);    // of another insurer
void FollowCompany(Database& db, Row company);
void FollowMember(Database& db, Row member);    // his family and his name
void FollowBirthDate(Database& db, Row member);
void FollowAddress(Database& db, Row address);
void FollowNumber(Database& db, Row addressOrProspect);

// A deposit is to pay so many instalments in place of its own. Where the later ones would then move on to premiums that cost something else than
// their receipts tell: these, from the first one that does.
Keys DepositsAtOtherPrices(Database& db, int policy, Entry deposit, int instalments);

// The nominee that a conversion names goes into the policy; `history` keeps the one before.
void TakeNominee(Row policy, Row history, Row conversion);
void FollowConversion(Database& db, Row conversion);    // one that was changed or deleted

// Moves what stands on the dues of a policy when its commencement date is corrected: dues and conversions, and the commission billed on them.
// `written` is the policy's own row if that was saved, too: a day that has changed there is the right one already.
void FollowCommencement(Database& db, Row header, Row written);
// Comes after it, once the dues are posted. Where the wrong day had left none, the new ones may be cut by a short month since.
void MoveCommissionToDues(Database& db, const Keys& policies);
// The months by which the premiums then stay behind the commencement, all of them the same: whole instalments.
int MonthsSkipped(const QString& mode, QDate before, QDate now);
// The premium falls due on one of the days that the commencement sets.
bool IsDueIn(const QString& mode, QDate due, QDate commencement);
// Where such a premium falls due once the commencement is corrected.
QDate MovedIn(const QString& mode, QDate due, QDate before, QDate now, bool keepsNumber = false);

// A column that the set doesn't have can't have changed.
inline bool Touched(Row row, Name column) { return row.In().ColumnIndex(column) >= 0 && row.Changed(column); }

// Refuses if another desk has deleted one of these records meanwhile.
void RefuseDeleted(Database& db, const QString& table, const QString& column, const QVariantList& keys);
// The same for all records that these rows name.
void CheckReferences(Database& db, const std::vector<Row>& written);

// Some people are known by name alone: who has the tax benefit of a policy, its nominee and appointee, and those whom a proposal names. One of them
// has another name now; he is of the holder's family, has left it, or proposes for him. Where somebody else of that family has the name, too, only
// the tax benefit of a policy that he holds or proposes is sure to be his. That alone goes to somebody else (`areOne` is false) who takes the policy
// over.
void MoveNamed(Database& db, const QVariant& member, const QVariant& before, const QVariant& now, bool areOne = true);
// A family is called after one of its members, who had another name before. By this name it is known to whom its letters go, and that he has died.
void MoveFamilyName(Database& db, const QVariant& member, const QVariant& before, const QVariant& now, const QVariant& printedBefore);
// These people belong to another family now. Their appointments name its telephones, but for those that were typed.
void MoveAppointments(Database& db, const QVariantList& members, const QVariant& before, const QVariant& now);

}
