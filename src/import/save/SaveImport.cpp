/*
 * Saves a verified import as a whole or not at all. SaveImport settles with the user whether dates
 * may move back, stops early if nothing is left to save, and writes a backup. Then one transaction
 * checks that the data is still as it was at the analysis, adds the new rows and applies the
 * changes to stored policies. Open windows and the user hear of it after the transaction has
 * ended.
 */
#include "backup/Backup.h"
#include "import/Import.h"
#include "import/save/Steps.h"
#include "ledger/Ledger.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"

namespace importing {
namespace {
// An old file looks just like cheques that came back, and has old terms, also of policies that nobody has paid since.
bool MayMoveBack(WorkBook& book)
{
    // True means that nothing moves back or that the user agrees; without such a policy he isn't
    // asked.
    const auto count = std::ranges::count_if(book.changes, &PolicyChange::MovesBack);
    if (!count ||
        ask->YesOrNo(QString("In %1 policies the file has an earlier F. U. P. than your data. Either cheques have bounced, or the file is old. Do "
                             "you want to go back to the dates of the file? The last deposits of these policies are then marked as bounced. No "
                             "leaves their dates as they are.")
                         .arg(count),
                     true))
        return true;
    // Paid instalments show that the file has news. Then a No strips only the policies that would
    // move back; without any, the whole file is taken for old, and conversions are dropped for all
    // changes.
    const bool isNew = std::ranges::any_of(book.changes, [](const PolicyChange& change) { return change.InstalmentsPaid() > 0; });
    for (PolicyChange& change : book.changes)
        if (!isNew || change.MovesBack()) change.GoBack = change.Convert = false;
    return false;
}

// To be asked after MayMoveBack, which may have withdrawn some of the changes counted here.
bool SavesAnything(const WorkBook& book)
{
    const auto isNew = [&](const WorkFamily& family) { return family.IsSaved() && (!family.stored || family.hasNewAddress || family.hasNewNumbers); };
    // A stored member counts if he brings details or goes to another family. A new family has the
    // stored key 0, so a move into it shows as well.
    const auto moves = [&](const WorkMember& member) {
        return member.IsSaved() && (!member.stored || !member.details.empty() || member.familyBefore != book.families[size_t(member.family)].stored);
    };
    const auto changes = [&](const PolicyChange& change) {
        const auto comes = [&](int member) { return member != none && book.members[size_t(member)].IsSaved(); };
        return change.InstalmentsPaid() > 0 || comes(change.proposer) || comes(change.jointHolder) || change.Converts() || change.ChangesNominee() ||
               change.Ends() || change.MovesBack() || change.SettlesReturn();
    };
    return std::ranges::any_of(book.policies, &WorkPolicy::IsSaved) || std::ranges::any_of(book.families, isNew) ||
           std::ranges::any_of(book.members, moves) || std::ranges::any_of(book.changes, changes);
}

// The values come in capitals and numbers as text, so whatever is looked up must be brought into
// the same form.
QSet<QString> Column(const QString& sql)
{
    QSet<QString> values;
    for (QSqlQuery row = Db().Run(sql); row.next();) values << row.value(0).toString().toUpper();
    return values;
}

// Throws at the first difference, and must run before the first write of the transaction, or it
// would find the import's own rows.
void RefuseChangedSinceAnalysis(const WorkBook& book)
{
    const auto refuse = [](bool changed, const QString& what) {
        if (changed) throw Outdated{"Another user has changed " + what + " since the file was verified. Please go back and verify it again"};
    };
    const QHash<QString, StoredPolicy> stored = ReadStoredPolicies();
    for (const WorkPolicy& policy : book.policies) refuse(policy.IsSaved() && stored.contains(policy.record.policyNo), policy.record.policyNo);
    for (const PolicyChange& change : book.changes) {
        // A policy deleted meanwhile yields a default record here, which is then compared like any
        // other.
        StoredPolicy now = stored.value(change.record.policyNo);
        now.holderName = change.stored.holderName;    // The save doesn't rest on these two.
        now.holderBirth = change.stored.holderBirth;
        refuse(now != change.stored, change.record.policyNo);
    }
    const QSet<QString> families = Column("select FamilyInternalNo from Family"), agencies = Column("select AgencyInternalNo from Agency"),
                        codes = Column("select AgencyCode from Agency"), names = Column("select Name from Member");
    QHash<int, QDate> birthDates;
    for (QSqlQuery row = Db().Run("select MemberInternalNo, BirthDate from Member"); row.next();)
        birthDates[row.value(0).toInt()] = Normal(Type::Date, row.value(1)).toDate();
    // With another birth date he is not the one whom the file means.
    const auto isAnother = [&](const WorkMember& member) {
        // One missing date is no contradiction: stored 1 May 1970 against none in the file passes,
        // against 2 May 1970 it is refused. A member who has been deleted is refused too.
        const QDate born = birthDates.value(member.stored);
        return !birthDates.contains(member.stored) || (born.isValid() && member.BirthDate.isValid() && born != member.BirthDate);
    };
    for (const WorkFamily& family : book.families) refuse(family.stored && !families.contains(QString::number(family.stored)), family.Name);
    // What was stored must still exist, and what is to be added must not have appeared since, or
    // it would be entered twice. Agencies are recognized by their code, members below by their
    // name.
    for (const WorkAgency& agency : book.agencies)
        refuse(agency.stored ? !agencies.contains(QString::number(agency.stored)) : agency.Selected && codes.contains(agency.AgencyCode.toUpper()),
               agency.AgencyName);
    for (const WorkMember& member : book.members)
        refuse(member.stored ? isAnother(member) : member.IsSaved() && names.contains(member.Name.toUpper()), member.Name);
}

// Until the user has chosen, the claim is the holder's.
void AskWhoOfCouplesDied(const WorkBook& book)
{
    QStringList policies;
    // Applies to death claims on two lives. For a stored policy the second life may be in the data
    // already or come with the file.
    const auto add = [&](const TPolicyRecord& record, bool hasSecondLife) {
        if (hasSecondLife && record.closingClaim == "DT") policies << record.policyNo;
    };
    for (const WorkPolicy& policy : book.policies)
        if (policy.IsSaved()) add(policy.record, policy.jointHolder != none);
    for (const PolicyChange& change : book.changes)
        if (change.Ends()) add(change.record, change.stored.jointHolder || change.jointHolder != none);
    if (!policies.isEmpty())
        ask->Say(QString("The file doesn't tell who of a couple has died. Please open the claims of these policies and choose: %1")
                     .arg(policies.join(", ")));
}
}

bool SaveImport(const WorkBook& analysed)
{
    // MayMoveBack alters the changes, so it gets a copy. The caller's book stays as analysed, and
    // the question can be asked again on another try.
    WorkBook book = analysed;
    const bool mayMoveBack = MayMoveBack(book);
    if (!SavesAnything(book)) {
        if (!mayMoveBack) throw Abort{};    // The user has just said so.
        // The file may still tell which policies are unpaid. That is noted without a backup, and
        // false tells the caller that nothing was imported.
        ledger::NoteUnpaid(Db(), book.unpaid, book.toldOn);
        return false;
    }
    try {
        // Stands before the transaction, so a failure here ends the import with the data
        // untouched.
        backup::WriteSafetyArchive(Db());
    } catch (const DatabaseError& error) {
        throw DatabaseError{Tr(error.message) + "\n\n" + Tr("Nothing was imported, since the backup before it failed.")};
    }
    Db().KeepManyPages();    // Dues go into their index in no order.
    // Lives outside the transaction, because its list of changed tables is needed afterwards.
    Batch batch;
    Db().Transaction([&] {
        RefuseChangedSinceAnalysis(book);
        // The changes to stored policies may name people who have just been added, so they need
        // the keys from this step.
        const std::vector<int> members = SaveNewRows(book, batch);
        SaveFupAndConversions(book, members, batch);
        ledger::NoteUnpaid(Db(), book.unpaid, book.toldOn);
    });
    // Reached only if the transaction didn't throw, so no table is announced as changed after a
    // failed import.
    Db().Tell(batch.tables);
    AskWhoOfCouplesDied(book);
    return true;
}

}
