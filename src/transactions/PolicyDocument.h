#pragma once
#include "platform/entity/Entity.h"

struct TdmPolicy;

// What the documents of a policy share: the policy's number, the document's date, the summary of the policy and the remark.
namespace document {

inline const QString policyKey = "PolicyPropInternalNo", date = "InsuranceTransaction.Date";

inline QDate DateOf(Row document) { return document.In("InsuranceTransaction").Date("Date"); }

// Chooses a policy by its number, with the holder's name beside it. `condition` narrows the policies, which it calls p.
entity::Pick Policies(const QString& condition = {});

// The document's own figures together with those that ShowPolicy fills: HolderInternalNo, Status, DOC, FUP, PlanNo, PTPPT, PolicyTerm,
// PolicyPPT, PolicyMode, PolicySum and PolicyPremium.
using Columns = std::vector<std::pair<QString, Type>>;
Columns WithPolicySummary(Columns own = {});
// The terms are those of its next premium, which stands beside them, but the sum is the one that holds on the document's day, where that is given.
void ShowPolicy(Row document, const TdmPolicy& policy, QDate day = {});
QDate NextPremium(const TdmPolicy& policy);    // as shown: a single premium that is paid has none
// The usual box of these figures.
Field PolicySummary();
Field Holder(const QString& caption = "Holder :", const QString& column = "HolderInternalNo");
entity::Page RemarkPage();

// Only the date of a stored document is being put right.
bool IsPutRight(Row document);
// Sets a value that was worked out from the policy and the date. What was typed from the insurer's papers in its place stays when only the date of a
// stored document is put right, or when nothing asks for the value `anew`.
void Propose(Row document, const QString& column, const QVariant& value, bool isAnew);

// Refuse a document without its policy, which another desk may have deleted meanwhile, or without its date.
void RequirePolicy(Row document);
void RequirePolicyAndDate(Row document);
// Refuses a policy that a claim has closed, or whose term has ended.
void RefuseClosed(const TdmPolicy& policy);
// The same, but one that has matured by date still takes documents until its maturity is claimed, and later ones if it goes on after that.
void RefuseSettled(const TdmPolicy& policy, QDate day);
// Refuses to date a document before its policy began. A stored one that has such a date can still have its remark corrected.
void RefuseBeforePolicy(Row document, const QString& policy = policyKey, int monthsAhead = 0);
constexpr int monthsPaidAhead = 6;    // The first premium may be paid before the commencement, but not years before.
// The sum of these columns. An amount that the user has wiped out becomes 0.
Money AddUp(Row document, const std::vector<const char*>& columns);
// Refuses an amount below 0 in any of these columns.
void RefuseNegative(Row document, std::initializer_list<const char*> columns);

}
