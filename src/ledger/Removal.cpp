/*
 * Deletes records with all that can't do without them. Take works from the bottom up: it calls
 * itself for the dependent rows, empties the columns that merely mention the record, and then
 * deletes its own rows, gathering them in gone and their addresses and attachments in shared.
 * Finish has to come after the last Take, for only then is it known which of those nobody names
 * any more. A refusal by Check may come deep in the recursion, when other rows have already gone,
 * so the whole needs one transaction around it.
 */
#include "ledger/Removal.h"
#include "ledger/Follow.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include <QFile>

namespace ledger {
namespace {
// A row goes with the record it names when it can't do without: the column is required or part of its key. Else the column is
// emptied. These are the exceptions.
const QStringList partsAllTheSame{"ConversionHistory.PolicyPropInternalNo",
                                  "LoanInterestDue.LoanInternalNo",
                                  "CommissionRecovery.PolicyPropInternalNo",
                                  "CommissionRecovery.CommissionInternalNo",
                                  "SubAgency.AgencyInternalNo",
                                  "DailyTaskCompleted.SubAgencyInternalNo",
                                  "DailyTaskCompletedDetail.DailyTaskCompletedInternalNo",
                                  "Appointment.MemberInternalNo"};
// Take passes these columns over: it neither deletes their rows nor empties them. The posting of
// premiums, for one, writes both deposit columns of PremiumDue anew.
const QStringList keptByServices{"ConversionHistory.ConversionInternalNo",          "PremiumDue.PremiumDepositInternalNo",
                                 "PremiumDue.PremiumDepositDetailInternalNo",       "PolicyProposalUnit.PremiumDepositInternalNo",
                                 "LoanInterestDue.InterestPaymentInternalNo",       "LoanInterestDue.InterestPaymentDetailInternalNo",
                                 "OtherPolicyPremium.OtherPremiumDepositInternalNo"};

// Records that can't go while these name them, and what both are called.
const std::map<QString, QString> guarded{{"Member", "Member"},
                                         {"Agency", "Agency"},
                                         {"SubAgency", "Sub Agency"},
                                         {"Branch", "Branch"},
                                         {"Company", "Company"},
                                         {"CompanyPACode", "Company P A Code"},
                                         {"AgencyAdvance", "Agency Loan"},
                                         {"PlanMix", "Combination Master"}};
// The word for the message, and the tables whose rows hold a guarded record back. Other references
// don't: SubAgency is in no group, so an agency's sub agencies are taken along with it, and are
// then checked themselves.
const std::vector<std::pair<QString, QStringList>> guards{{"Plan", {"InsurancePlan"}},
                                                          {"Agency", {"Agency"}},
                                                          {"Policy", {"PolicyProposal", "PolicyProposalHolder", "PolicyProposalRider"}},
                                                          {"Other Policy", {"OtherPolicy"}},
                                                          {"Proposal", {"Proposal", "ProposalHolder", "ProposalRider", "OtherProposalRevivalDetail"}},
                                                          {"Commission Receipt", {"Commission", "CommissionDeduction"}},
                                                          {"Agency Loan", {"AgencyAdvance"}},
                                                          {"Optara", {"BestCombination"}}};

// Without nulls and duplicates. An empty result matters, as it ends the recursion in Take.
QVariantList ValuesOf(RecordSet& rows, const QString& column)
{
    QVariantList values;
    for (int i = 0; i < rows.Count(); ++i)
        if (const QVariant& value = rows.At(i).Value(column); !value.isNull() && !values.contains(value)) values << value;
    return values;
}
}

void Removal::Take(const QString& table, const QString& column, const QVariantList& keys)
{
    if (keys.isEmpty()) return;
    const TableInfo& info = *Schema::Get().Find(table);
    // Held by pointer, because the calls below add further sets while this one is in use, and
    // because the rows in gone still belong to it when Finish hands them on.
    sets.push_back(std::make_unique<RecordSet>(db, "select * from " + table + " where " + column + " in (:keys)", table));
    RecordSet& rows = *sets.back();
    rows.Open({{"keys", keys}});
    if (!rows.Count()) return;

    Check(rows);
    for (const auto& [other, named] : Schema::Get().ReferencesTo(table)) {
        const QString place = other->name + '.' + named->name;
        if (keptByServices.contains(place) || (table == "InsuranceTransaction" && IsDocument(*other))) continue;
        // The rows may have been found by another column than the one that is referred to, so the
        // values are taken from the rows and not from the keys passed in.
        const QVariantList values = ValuesOf(rows, named->refColumn);
        if (named->key || named->required || partsAllTheSame.contains(place))
            Take(other->name, named->name, values);
        else
            db.Run("update " + other->name + " set " + named->name + " = null where " + named->name + " in (:keys)", {{"keys", values}});
    }
    // An address or attachment may serve other records too, so it is only noted here, while the
    // rows can still be read.
    for (const ColumnInfo& c : info.columns)
        if (c.refTable == "Address" || c.refTable == "Attachment") shared[c.refTable] += ValuesOf(rows, c.name);

    // Also read before the rows go. A document's first key is the number of its header as well.
    QVariantList headers = IsDocument(info) ? ValuesOf(rows, info.Keys()[0]->name) : QVariantList();
    while (rows.Count()) rows.Remove(rows.At(rows.Count() - 1));
    for (const Row& row : db.Write(rows)) gone.push_back(row);
    if (headers.isEmpty()) return;
    // A document of several rows keeps its header until the last one goes.
    const QString key = info.Keys()[0]->name;
    // Document 7 has two rows and one was deleted: the query still finds 7, it drops out of the
    // headers, and the last call has nothing to do. Had both gone, 7 would stay in the list and
    // its header would be taken.
    QSqlQuery left = db.Run("select " + key + " from " + table + " where " + key + " in (:keys)", {{"keys", headers}});
    while (left.next()) headers.removeAll(left.value(0).toInt());
    Take("InsuranceTransaction", "TransactionInternalNo", headers);
}

// Asks for all the rows at once, so a single one in use refuses the whole set. Once a kind is
// found, its other tables are not asked.
void Removal::Check(RecordSet& rows) const
{
    const auto name = guarded.find(rows.Table());
    if (name == guarded.end()) return;
    QStringList found;
    for (const auto& [kind, tables] : guards)
        for (const auto& [other, named] : Schema::Get().ReferencesTo(rows.Table()))
            if (!found.contains(kind) && tables.contains(other->name) &&
                db.Int("select count(*) from " + other->name + " where " + named->name + " in (:keys)", {{"keys", ValuesOf(rows, named->refColumn)}}))
                found << kind;
    // Translated only now, since the loop above compares with the untranslated words.
    for (QString& kind : found) kind = Tr(kind);
    if (!found.isEmpty()) throw DatabaseError{found.join(", ") + " Details exists for this " + name->second + ". Can't delete"};
}

void Removal::Finish()
{
    if (gone.empty()) return;
    QStringList files;
    for (auto& [table, keys] : shared) {
        const QString key = Schema::Get().Find(table)->Keys()[0]->name;
        for (const auto& [other, named] : Schema::Get().ReferencesTo(table)) {
            // The deleted rows no longer count here, so whatever is found belongs to a record that
            // stays. If two members share address 12 and one is deleted, the other still names it
            // and 12 leaves the list.
            QSqlQuery used = db.Run("select " + named->name + " from " + other->name + " where " + named->name + " in (:keys)", {{"keys", keys}});
            while (used.next()) keys.removeAll(used.value(0).toInt());
        }
        // The file names stand in the rows that the next statement deletes, so they are fetched
        // first.
        if (table == "Attachment")
            files += db.Column<QStringList>("select SavedAs from Attachment where AttachmentInternalNo in (:keys)", {{"keys", keys}});
        db.Run("delete from " + table + " where " + key + " in (:keys)", {{"keys", keys}});
    }
    Follow(db, gone);
    // A deleted file can't be rolled back, so the files wait until the commit. The list is copied,
    // as this method has returned by then.
    db.AfterCommit([files] {
        for (const QString& file : files)
            if (const QString name = FileInFolder(GetDocumentsFolder(), file); !name.isEmpty()) QFile::remove(name);
    });
}

}
