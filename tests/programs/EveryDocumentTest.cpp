#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/system/Resource.h"
#include "programs/MainScreens.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include <QSqlRecord>

// Saving a record anew must not move anything: no due, no status, no amount. DOCUMENT=Loan keeps to those with Loan in their name.

namespace {
// These rest on later documents or on what was paid, and say so.
const QStringList closed{"Proposal has already been confirmed", "Premiums have deposited for the policy",
                         "Loan can't be Saved. Loan Interest already"};

// All that the book holds beside the tariff, a text for each row. Remarks are left out, since they are what changes.
using Contents = std::map<QString, QStringList>;
Contents Read(Database& db)
{
    Contents all;
    const QStringList tariff = ResourceNames("tariff");
    for (const TableInfo& table : Schema::Get().Tables()) {
        if (tariff.contains(table.name + ".tsv")) continue;
        QStringList keys;
        for (const ColumnInfo* c : table.Keys()) keys << Schema::Sql(c->name);
        QSqlQuery query = db.Run("select * from " + table.name + " order by " + keys.join(", "));
        const QSqlRecord columns = query.record();
        while (query.next()) {
            QStringList cells;
            for (int i = 0; i < columns.count(); ++i)
                if (columns.fieldName(i).compare("Remark", Qt::CaseInsensitive)) cells << columns.fieldName(i) + '=' + query.value(i).toString();
            all[table.name] << cells.join(' ');
        }
    }
    return all;
}

void ExpectSame(const Contents& before, const Contents& now)
{
    for (const auto& [table, rows] : before) {
        const QStringList& present = now.contains(table) ? now.at(table) : QStringList();
        if (rows == present) continue;
        const QSet<QString> old(rows.begin(), rows.end()), all(present.begin(), present.end());
        QStringList gone, come;
        for (const QString& row : rows)
            if (!all.contains(row)) gone << row;
        for (const QString& row : present)
            if (!old.contains(row)) come << row;
        ADD_FAILURE() << qPrintable(table) << ": " << gone.size() << " rows gone, " << come.size() << " new\n- "
                      << qPrintable(gone.mid(0, 3).join("\n- ")) << "\n+ " << qPrintable(come.mid(0, 3).join("\n+ "));
    }
}

// The column that holds the remark: of documents, members and families. Empty where there is none to type into.
QString RemarkOf(const Entity& entity)
{
    if (!entity.HasRecord() || entity.list.sql.isEmpty() || entity.pages.empty()) return {};
    if (!entity.document.isEmpty()) return "InsuranceTransaction.Remark";
    return Schema::Get().Find(entity.MainTable()->name)->Find("Remark") ? "Remark" : QString();
}

// Changes the remark of each record in the register, as a user does after Modify. Gives how many were saved.
int SaveAll(Database& db, const Entity& entity)
{
    const QString key = Schema::Get().Find(entity.MainTable()->name)->Keys()[0]->name;
    RecordSet list(db, entity.list.sql);
    list.Open(RegisterFilter(entity.list).WideOpen());
    std::set<int> records;
    for (const Row& row : list.Rows())
        if (list.ColumnIndex("EnteredAs") < 0 || !row.Has("EnteredAs")) records.insert(row.Int(key));
    EXPECT_FALSE(records.empty());
    const QString remark = RemarkOf(entity);
    const auto module = MakeModule(db, entity);
    int saved = 0;
    for (const int record : records) {
        const QString refusal = RefusalOf([&] {
            module->FormShowRecord(record);
            module->SetOf(remark).Current()["Remark"] = "Looked at again";
            module->FormSave();
            ++saved;
        });
        const bool isClosed = std::ranges::any_of(closed, [&](const QString& words) { return refusal.startsWith(words); });
        EXPECT_TRUE(isClosed || refusal.isEmpty()) << record << ": " << qPrintable(refusal);
    }
    return saved;
}
}

class EveryDocument : public sample::SampleTest {};
BOTH_ENGINES(EveryDocument);

TEST_P(EveryDocument, SavedAnewChangesNothingElse)
{
    Answers answers;    // to what the underwriters have to say
    if (db.inSave.empty()) ledger::Attach(db);
    ScreenWindows screens;
    AddMainScreens(screens);
    int saved = 0;
    Contents before = Read(db);
    for (const Entity* entity : screens.Entities()) {
        if (RemarkOf(*entity).isEmpty() || !entity->name.contains(qEnvironmentVariable("DOCUMENT"))) continue;
        SCOPED_TRACE(qPrintable(entity->name));
        saved += SaveAll(db, *entity);
        const Contents now = Read(db);
        ExpectSame(before, now);
        before = now;
    }
    EXPECT_GT(saved, 500);
}
