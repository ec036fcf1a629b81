/*
 * Sets up a small insurance book for the ledger tests and reads back what the ledger makes of it.
 * Enter writes a document and its header under one key in one save; Policy, Deposit and Convert
 * add the columns of their own table and go through it. The constructor attaches the ledger first,
 * so that it follows from the first document on. Dues and Standing turn the resulting rows into
 * short text for the tests to compare.
 */
#pragma once
#include "ledger/Ledger.h"
#include "platform/data/RecordSet.h"
#include "platform/system/Today.h"
#include "support/TestDatabase.h"

inline QDate D(const char* text) { return QDate::fromString(text, "d.M.yyyy"); }
inline QString Shown(QDate date) { return date.isValid() ? date.toString("d.M.yyyy") : "none"; }

// What a refusal says, or "done".
inline QString Refused(const std::function<void()>& work)
{
    // Only a DatabaseError counts as a refusal; any other exception goes on to the test and fails
    // it.
    try {
        work();
    } catch (const DatabaseError& e) {
        return e.message;
    }
    return "done";
}

// The values, and the standard ones for what they don't give.
inline Values Or(Values given, const Values& standard)
{
    // A column that is given wins by its exact name: with Term 15 given, the standard Term 20 is
    // not added.
    for (const auto& value : standard)
        if (std::none_of(given.begin(), given.end(), [&](const auto& g) { return g.first == value.first; })) given.push_back(value);
    return given;
}

// A small book whose documents go through the one save, so that the ledger follows. Today is 10 June 2024.
class LedgerTest : public DatabaseTest {
protected:
    LedgerTest()
    {
        ledger::Attach(*db);
        // Plan 14, which Policy takes unless told otherwise, gets two rows of its own: 4.5 for
        // duration 1 and 2.25 for 2 to 99. Rows that were there before could overlap with them.
        db->Run("delete from PlanServiceTax where PlanInternalNo = 14");
        for (const bool first : {true, false})
            Put(*db, "PlanServiceTax",
                {{"PlanServiceTaxInternalNo", db->GetNextId("PlanServiceTax")},
                 {"PlanInternalNo", 14},
                 {"StartDate", D("1.1.2000")},
                 {"FromDuration", first ? 1 : 2},
                 {"ToDuration", first ? 1 : 99},
                 {"FromPremiumPayingTerm", 0},
                 {"ToPremiumPayingTerm", 99},
                 {"Tax", first ? 4.5 : 2.25}});
        Put(*db, "Member", {{"MemberInternalNo", 1}, {"Name", "Asha"}, {"PrintName", "Asha"}, {"BirthDate", D("1.1.1980")}});
    }

    // A document with its header; its key. One that was begun earlier has that already.
    int Enter(const QString& table, const QString& type, QDate date, Values values, int begun = 0)
    {
        // The header's key is also the document's. A key in begun was drawn earlier, so a test can
        // save a document after others that have higher keys.
        const int key = begun ? begun : db->GetNextId("InsuranceTransaction");
        // The condition is never true, so the set has the columns of the table but no rows to
        // begin with.
        RecordSet header(*db, "select * from InsuranceTransaction where 1 = 0", "InsuranceTransaction");
        RecordSet document(*db, "select * from " + table + " where 1 = 0", table);
        values.emplace_back(Schema::Get().Find(table)->Keys()[0]->name, key);
        Fill(header, {{"TransactionInternalNo", key}, {"Date", date}, {"No", QString::number(key)}, {"Type", type}});
        Fill(document, WithRequired(table, values));
        // Both go in one transaction, so a refusal leaves neither a header without its document
        // nor the reverse.
        db->ApplyUpdatesInTransaction({&header, &document});
        return key;
    }
    int Policy(const char* mode, QDate commencement, int years, Money premium, QDate firstUnpaid, Values more = {})
    {
        more = Or(more, {{"PolicyNo", "1"},
                         {"HolderInternalNo", 1},
                         {"PlanInternalNo", 14},
                         {"Term", 20},
                         {"PremiumPayiTerm", years},
                         {"Mode", mode},
                         {"SumAssured", 100'000},
                         {"Premium", QVariant::fromValue(premium)},
                         {"LastUnPaidPremium", firstUnpaid}});
        return Enter("PolicyProposal", "POL", commencement, more);
    }
    int Deposit(int policy, QDate date, int instalments, Values more = {})
    {
        // Appended without a check, so more must not name these columns again.
        more.insert(more.end(), {{"PremiumDepositDetailInternalNo", db->GetNextId("PremiumDeposit")},
                                 {"PolicyPropInternalNo", policy},
                                 {"NoOfInstallment", instalments}});
        return Enter("PremiumDeposit", "PDP", date, more);
    }
    int Convert(int policy, QDate from, Values changes)
    {
        // The day in from becomes both the date of the document and the day from which the new
        // terms hold.
        changes.insert(changes.end(), {{"PolicyPropInternalNo", policy}, {"ApplicableFrom", from}});
        return Enter("Conversion", "CON", from, changes);
    }

    // Changes a stored row through the save.
    void Change(const QString& table, int key, const Values& values)
    {
        RecordSet set(*db, "select * from " + table + " where " + Schema::Get().Find(table)->Keys()[0]->name + " = :key", table);
        set.Open({{"key", key}});
        // Touches just the named columns. The row must exist, since the first one is taken
        // unasked.
        for (const auto& [column, value] : values) set.At(0)[column] = value;
        db->ApplyUpdatesInTransaction({&set});
    }

    // "15.9.2023 3000 by 7" and so on: the dues of a policy, the settled ones with their deposit.
    QStringList Dues(int policy, const QString& which = "1 = 1")
    {
        QStringList lines;
        RecordSet dues(*db, "select * from PremiumDue where PolicyPropInternalNo = :policy and " + which + " order by PremiumDueInternalNo");
        dues.Open({{"policy", policy}});
        for (int i = 0; i < dues.Count(); ++i) {
            const Row due = dues.At(i);
            lines << Shown(due.Date("DueDate")) + ' ' + due.Amount("PremiumAmount").ToText();
            if (due.Has("AdjustAmount")) lines.back() += " by " + QString::number(due.Int("PremiumDepositInternalNo"));
        }
        return lines;
    }
    QStringList Settled(int policy) { return Dues(policy, "AdjustAmount > 0"); }
    QStringList Open(int policy) { return Dues(policy, "AdjustAmount = 0"); }
    // First unpaid date and status.
    QString Standing(int policy)
    {
        const Values key{{"key", policy}};
        return Shown(db->Date("select LastUnPaidPremium from PolicyProposal where PolicyPropInternalNo = :key", key)) + ' ' +
               db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :key", key).toString();
    }

    void TodayIs(QDate date)
    {
        // The old clock has to go first: make_unique alone would build the new one before the
        // assignment destroys the old.
        clock.reset();
        clock = std::make_unique<ClockAt>(date);
    }

    static void Fill(RecordSet& set, const Values& values)
    {
        set.Open();
        const Row row = set.Add();
        for (const auto& [column, value] : values) row[column] = value;
    }

private:
    std::unique_ptr<ClockAt> clock = std::make_unique<ClockAt>(QDate(2024, 6, 10));
};
