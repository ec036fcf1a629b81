#pragma once
#include <QDate>
#include <memory>
#include <set>

class Database;
class RecordSet;
class Row;

// What the database keeps in step by itself: premium dues, deposits, fund units, loans and their interest, claims, conversions,
// other insurers' premiums, statuses. Every service reads the documents as they stand, works out what the kept rows must be and
// writes the differences, so that the order of calls plays no part and a second one changes nothing.
namespace ledger {

using Keys = std::set<int>;

// From now on every save of this database runs the services for the records it touched. Once for each database.
void Attach(Database& db);

// Dues, fund units, terms in force, first unpaid premium date and status of policies.
void spPostPremiumDue(Database& db, const Keys& policies);
// The insurer has named the first unpaid premium of a policy. Nothing from before it is owed any more for cheques that came back until then. False:
// nothing was.
bool SettleReturns(Database& db, int policy);
// Where the day of payment is unknown, it lies behind the last day on which the premium was known to be unpaid (PaymentDay). A file of the insurer
// has told of these policies that their open premiums were so, or a cheque came back. Asked before premiums count as paid without a day.
void NoteUnpaid(Database& db, const Keys& policies, QDate day);
void NoteReturns(Database& db);
void spRepostServiceTax(Database& db, int plan);    // of all policies of a plan whose tax tariff changed
// Loans of policies, what closes them, and their interest dues.
void PostLoans(Database& db, const Keys& policies);
// The dues that the deposits of other insurers' policies pay, and the renewal premiums of general insurers.
void PostOtherPremiums(Database& db, const Keys& otherPolicies);
// The policy is one of GIC, whose dialog sets a term of one year. Which others are renewed, `Renewals::AreOf` tells.
bool IsGeneralInsurance(Row otherPolicy);
// From this day on, only renewals fall due and no premium of the paying term. It is three days early, since a month's end may cut the day of a due.
QDate OwnPremiumsEnd(QDate commencement, int payingYears);

// The status letter: a closing claim's, else by dates. Written for all policies, or for some.
void SetStatus(Database& db);
void SetStatus(Database& db, const Keys& policies);
// The same for all, when nothing but days passed since the last run: saves keep the letters in step, so only few can be out of date.
void SetStatusSince(Database& db, QDate lastRun);
QString GetStatus(Database& db, int policy, QDate date);

// Members and plans of one family go to another.
void spTransferFamily(Database& db, int oldFamily, int newFamily, bool deleteOld);
// Everything recorded against one member goes to another, but for what describes him.
void spuPolicyProposalHolder(Database& db, int oldMember, int newMember, bool deleteOld);

}
