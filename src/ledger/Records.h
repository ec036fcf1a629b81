#pragma once
#include "ledger/Ledger.h"
#include "plans/Policy.h"
#include "platform/data/RecordSet.h"
#include <map>

// What the services share: they work on several records together, always in order of key.
namespace ledger {

inline QVariantList List(const Keys& keys) { return {keys.begin(), keys.end()}; }
QString KeyOf(const QString& table);    // its first key column
inline QVariant OrNull(int key) { return key ? QVariant(key) : QVariant(); }

// What tells when these policies mature, as it stands now: plan, life, commencement and term. A whole life has one of so many years.
QHash<int, plans::TPolicyDetail> ReadTermsOfLife(Database& db, const Keys& policies);

// So many at a time that neither memory nor a statement grows too large.
std::vector<Keys> InParts(const Keys& keys, size_t size);

// The rows of a table that belong to certain records, in order of key. Documents bring date and type of their header. Without records nothing is
// asked.
class Belongings : public RecordSet {
public:
    Belongings(Database& db, const QString& table, const QString& owner, const Keys& keys);
    const std::vector<Row>& Of(int key) { return rows[key]; }

private:
    std::map<int, std::vector<Row>> rows;
};

// Writes what changed in these sets, in their order, and tells the lists that show it.
void Write(Database& db, std::initializer_list<RecordSet*> sets);

// Does the header of this table's rows carry the same key?
bool IsDocument(const TableInfo& table);

// Where several lives are insured, a policy's sum grows or shrinks with that of the principal one.
void FollowPrincipal(Database& db, int policy, Money before, Money now);

}
