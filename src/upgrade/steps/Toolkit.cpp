/*
 * Does the work behind the operations of one step: it runs scripts, completes the tables, sets
 * rights, loads documents into columns and copies files. Files are looked up through Find, which
 * tries the step's folder beside the tool and then the one carried in the program. Needed builds
 * on it and throws if there is no such file, while the copying methods use Find itself and pass
 * over what is missing. Work is mostly handed to the log as a function, together with the texts
 * for it.
 */
#include "upgrade/steps/Toolkit.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Files.h"
#include "platform/system/Secrets.h"
#include "platform/system/Settings.h"
#include "platform/system/TextFile.h"
#include "upgrade/steps/Steps.h"
#include <QDir>
#include <QSqlRecord>
#include <sqlite3.h>

namespace upgrade {
namespace {
// Goes down the path one name at a time, so that "docs/a.txt" also finds "Docs/A.TXT" where the
// file system tells them apart. The result is empty as soon as one part is missing.
QString FindIgnoringCase(QString folder, const QString& path)
{
    for (const QString& name : path.split('/')) {
        const QStringList entries = QDir(folder).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
        const auto found = std::ranges::find_if(entries, [&](const QString& entry) { return entry.compare(name, Qt::CaseInsensitive) == 0; });
        if (found == entries.end()) return {};
        folder += '/' + *found;
    }
    return folder;
}
}

// The two folders are named by different versions. For the step from 2.15 to 2.16, the one beside
// the tool is Version2.150, after the version it starts from, and the carried one is named after
// 2.16.
Toolkit::Toolkit(Database& db, const Log& log, const QString& toolFolder, const QString& databaseFolder, const Step& step)
    : db(db), log(log), scriptFolder(toolFolder + "/Version" + ThreeDecimals(step.version)), carriedFolder(":/upgrade/" + step.writes.ToText()),
      databaseFolder(databaseFolder), version(step.version)
{
}

// A script may exist for one engine alone: for "a.txt", SQLite tries "a.sqlite.txt" first. The
// folder counts more than the engine, so a common script beside the tool wins over a special one
// in the program.
QString Toolkit::Find(const QString& file) const
{
    for (const QString& folder : {scriptFolder, carriedFolder}) {
        const QString own =
            file.endsWith(".txt") ? FindIgnoringCase(folder, file.chopped(4) + (db.IsServer() ? ".postgres.txt" : ".sqlite.txt")) : "";
        if (const QString found = own.isEmpty() ? FindIgnoringCase(folder, file) : own; !found.isEmpty()) return found;
    }
    return {};
}

QString Toolkit::Needed(const QString& file) const
{
    const QString found = Find(file);
    // Both folders were searched, though the message names only the first.
    if (found.isEmpty()) throw DatabaseError{scriptFolder + '/' + file + " not found"};
    return found;
}

// Number "1" and version 2.15 give "1UpDateFor2.150.txt".
QString Toolkit::ScriptName(const QString& number) const { return number + "UpDateFor" + ThreeDecimals(version) + ".txt"; }

// ---- statements

void Toolkit::RunScriptFile(const QString& file)
{
    log.Logged("execute the File " + file, [&] {
        const QString script = ReadWholeTextLines(Needed(file)).join('\n');
        if (db.IsServer()) return db.Execute(script + "\n; select 1");    // The server refuses a script of comments only.
        // Qt runs only one statement at a time on SQLite.
        auto* connection = db.Native<sqlite3>();
        // Runs the statements of the text one after another and stops at the first that fails.
        // Those before it are undone only by the transaction around the step.
        if (sqlite3_exec(connection, script.toUtf8(), nullptr, nullptr, nullptr) != SQLITE_OK) throw DatabaseError{sqlite3_errmsg(connection)};
    });
}

void Toolkit::AddColumn(const QString& table, const QString& column)
{
    log.Logged("Add Column " + column + " to " + table + " Table", [&] {
        // A copy, since the changes below hold for this statement and not for the dictionary.
        // Table and column must both be known there.
        ColumnInfo added = *Schema::Get().Find(table)->Find(column);
        // The rows that exist have no value yet: the program asks for it when they are saved.
        added.required &= added.start.isValid();
        const bool isUnique = std::exchange(added.unique, false);    // The built-in engine adds no such column.
        db.Execute("alter table " + table + " add column " + Schema::Definition(added, db.IsServer()));
        // The index does what the column's own constraint would have done. Rows that have null in
        // it do not clash.
        if (isUnique) db.Execute("create unique index ixu_" + table + '_' + column + " on " + table + " (" + Schema::Sql(column) + ')');
    });
}

// Compares the database with the dictionary and adds tables, columns and indexes that are missing.
// Nothing is dropped or altered, so it can run again on a complete database.
void Toolkit::AddMissingTables()
{
    const QStringList statements = Schema::Get().Statements(db.IsServer());
    const auto create = [&](const QString& what) {
        // Turns "create table X" into "create table if not exists X", so tables and indexes that
        // are there do no harm.
        for (const QString& statement : statements)
            if (statement.startsWith(what)) db.Execute(what + "if not exists " + statement.mid(what.size()));
    };
    log.Logged("Add what the tables lacked", [&] {
        create("create table ");
        for (const TableInfo& table : Schema::Get().Tables()) {
            // The query returns no rows, but its record still names the columns. The record
            // ignores case, which matters because PostgreSQL gives plain names in lower case.
            const QSqlRecord stored = db.Run("select * from " + table.name + " where 1 = 0").record();
            for (const ColumnInfo& column : table.columns)
                if (!stored.contains(column.name)) AddColumn(table.name, column.name);
        }
        // Indexes come after the columns, as they may name one that was only just added.
        create("create index ");
        if (db.IsServer()) db.Execute(serverFunctions);
    });
}

// Tables that a step has made get the owner of the table Setting, who may be another administrator, and the rights that the users have on it.
void Toolkit::GrantAll()
{
    // SQLite has neither owners nor rights.
    if (!db.IsServer()) return;
    // The query writes the statements, and the loop runs them. The first half takes tables of the
    // same schema that belong to the current user but not to Setting's owner; the second repeats
    // Setting's rights, without those of its owner and of grantee 0, which stands for everyone.
    // The column place puts changes of owner before grants.
    QSqlQuery grants =
        db.Run("select format('alter table %s owner to %s', cast(t.oid as regclass), cast(s.relowner as regrole)), 1 as place from pg_class as s "
               "join pg_class as t on t.relnamespace = s.relnamespace and t.relkind = 'r' and t.relowner <> s.relowner "
               "where s.oid = to_regclass('setting') and pg_get_userbyid(t.relowner) = current_user union all "
               "select format('grant %s on all tables in schema %I to %s', privilege_type, current_schema(), cast(grantee as regrole)), 2 "
               "from pg_class, aclexplode(relacl) where oid = to_regclass('setting') and grantee not in (0, relowner) order by place");
    while (grants.next()) db.Execute(grants.value(0).toString());
}

// ---- documents

void Toolkit::LoadFileIntoBlob(const QString& table, const Values& row, const QString& column, const QString& file, const QString& done,
                               const QString& failed)
{
    log.Logged({}, failed, [&] {
        QFile document(Needed(file));
        if (!document.open(QIODevice::ReadOnly)) throw DatabaseError{document.fileName() + " can't be read"};
        // An empty file would replace the stored document with nothing.
        if (!document.size()) throw DatabaseError{document.fileName() + " is empty"};
        // The condition that is always true lets each key follow with "and". Table, column and key
        // names go into the text and must be names from the schema, while values are bound. An
        // empty `row` would change the whole table.
        QString sql = "update " + table + " set " + column + " = :document where 1 = 1";
        for (const auto& [key, value] : row) sql += " and " + key + " = :" + key;
        Values values = row;
        values.emplace_back("document", document.readAll());
        // That no row matches is no failure; it just leaves out the line in the log.
        if (db.Run(sql, values).numRowsAffected() > 0 && !done.isEmpty()) log.LogLine(done);
    });
}

// The document goes to the plan and, if a language is given, also to the plan's description in it.
// PlanImage is stored with the plan alone.
void Toolkit::LoadPlanDocument(int plan, const QString& file, const QString& column, const QString& language)
{
    const QString what = column + " For plan " + QString::number(plan), done = "Added " + what, failed = "Could not update " + what;
    LoadFileIntoBlob("InsurancePlan", {{"PlanInternalNo", plan}}, column, file, done, failed);
    if (!language.isEmpty() && column != "PlanImage")
        LoadFileIntoBlob("PlanDescription", {{"PlanInternalNo", plan}, {"Language", language}}, column, file, done, failed);
}

void Toolkit::LoadLetterBodies()
{
    // The names are collected first, so that the query on Letter has ended before the updates of
    // that table begin.
    std::map<int, QString> files;
    for (QSqlQuery letter = db.Run("select LetterInternalNo, LetterName from Letter"); letter.next();)
        files[letter.value(0).toInt()] = letter.value(1).toString() + ".rvf";
    // The file is named after the letter, as "Welcome.rvf" for "Welcome". A letter without a file
    // keeps its body.
    for (const auto& [letter, file] : files)
        if (!Find(file).isEmpty())
            LoadFileIntoBlob("Letter", {{"LetterInternalNo", letter}}, "LetterBody", file, {},
                             "Could not update Letter Body Description For Letter (" + file + ')');
    log.LogLine("Added Letter Body For Letter ");
}

// ---- files

void CopyOver(const QString& source, const QString& target)
{
    // Copying a file does not create the folder it goes to.
    QDir().mkpath(QFileInfo(target).path());
    ReplaceFile(target, [&](const QString& temporary) {
        if (QFile from(source); !from.copy(temporary)) throw DatabaseError{target + " can't be written: " + from.errorString()};
    });
}

void Toolkit::CopyFileLogged(const QString& file, const QString& folder)
{
    const QString source = Find(file), target = folder + '/' + file;
    // A missing file is noted but does not fail the step.
    if (source.isEmpty()) return log.LogLine(scriptFolder + '/' + file + " not found");
    log.Logged("Copied " + source + " to Folder " + target, "Could not copy New " + file, [&] { CopyOver(source, target); });
}

// The first file leads the set, so the list must not be empty. If it is missing, the others are
// left as they are. Otherwise those that did not come with it are deleted, so that none from an
// older set stays beside the new one.
void Toolkit::ReplaceFileSet(const QStringList& files)
{
    CopyFileLogged(files[0], databaseFolder);
    if (Find(files[0]).isEmpty()) return;
    for (const QString& file : files.mid(1)) {
        if (!Find(file).isEmpty())
            CopyFileLogged(file, databaseFolder);
        else if (QFile::remove(databaseFolder + '/' + file))
            log.LogLine("Deleted " + databaseFolder + '/' + file);
    }
}

// Fills in user and password only; server and database are up to the caller. The call may also
// write to the settings.
DatabasePlace StoredLogin(const QString& name)
{
    const QString stored = ReadRegValue(name + "Password", "").toString();
    const std::optional<QString> password = Unseal(stored);
    // A text that can't be unsealed is taken as the password itself. It is stored again in sealed
    // form, and this call returns it as it was read.
    if (!password) WriteRegValue(name + "Password", Seal(stored));
    return {.user = ReadRegValue(name + "User", "sa").toString(), .password = password.value_or(stored)};
}

}
