#pragma once
#include "clients/people/Lives.h"
#include "platform/system/Ask.h"

// The rules about the people and the agency of a policy, whichever insurer has issued it.

void OfferTaxBenefit(Row policy);    // Offers the members of the holder's family.
void CheckJointLife(Row policy);
void CheckLifeAssured(Row policy);
void CheckFirstUnpaid(Row policy, QDate commencement);    // No premium is unpaid from before the policy began.
// Nor was one paid. Its deposit, which keeps the first unpaid premium where it is, has to go first.
void RefusePaidBefore(Row policy, QDate commencement, const std::function<bool()>& hasDeposits);
bool IsDateChanged(Row document);                          // A new document counts, too.
void AskOfDayAhead(QDate day);                             // Whether a document shall bear a date that may be a slip.
extern const Ask::Objection bornLater, documentsBefore;    // What may be wrong with the commencement date.
// Of one that is proposed: it would begin earlier than insurers date policies back.
std::vector<Ask::Objection> ObjectionsToBackdating(QDate commencement, QDate proposed);
bool HasDocumentsBefore(Row policy, QDate commencement);
void DropOwnNominee(Row policy);    // Nobody is the nominee of his own life.
void FollowNominee(Row policy);     // Takes the age of a nominee who is a client. An adult needs no appointee.
// The records of these people were saved while the policy is open.
void FollowNomineeRecord(Row policy, const SavedPeople& people);
// The agent who has one agency needn't name it: its key, or null.
QVariant OnlyAgency();
// Gives the policy this agency with its codes and its branch.
void TakeAgency(Row policy, const QVariant& key);
// Offers the agency's sub-agents and sets the figure IsOutsideAgent. An outside agent's codes are typed by hand.
void FollowAgency(Row policy);
