/*
 * Tests the upgrade by setting a database back to an older version, shipping the files that its
 * steps need and letting the upgrade carry it forward again, on both engines. A test usually puts
 * in or takes out rows first, then calls SetBack, which makes the table Trace and the step
 * folders, and after that replaces single files with Ship. Run starts the upgrade and gives back
 * its refusal, and the result is read from Trace, the collected log and the database. A test's own
 * Ship calls must follow SetBack, which would otherwise write its plain files over theirs.
 */
#include "upgrade/Upgrade.h"
#include "backup/Restore.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "core/Setting.h"
#include "core/StartUp.h"
#include "fixtures/SampleBook.h"
#include "platform/data/NewDatabase.h"
#include "platform/data/TableFile.h"
#include "session/Users.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Desk.h"
#include "support/Publisher.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include "upgrade/TariffFiles.h"
#include "upgrade/steps/Operations.h"
#include "upgrade/steps/Toolkit.h"
#include <csignal>

using namespace upgrade;
using testing::HasSubstr;

namespace {
// A database that was set back, and step folders in which every script notes its name in the table Trace, every document holds its own
// name and every table is empty.
class Upgrades : public DatabaseTest {
protected:
    // An archive left by another test would spoil the checks that none was made, and the one that
    // a later run keeps the archive of the first.
    Upgrades() { QFile::remove(UsualSafetyArchive()); }

    // The text goes into the statement as it is, so it must be a number such as 2.60. Unlike
    // SetBack this makes neither Trace nor files, so a test can call it repeatedly to run the same
    // upgrade again.
    void SetVersion(const QString& version)
    {
        db->Execute("update Setting set Version = " + version);
        db->NoteEdition();
    }
    // Works once per database, since a second create table Trace would fail. It walks the steps
    // from this version to today's and writes a small file for whatever a step needs and the tool
    // doesn't carry.
    void SetBack(const QString& version)
    {
        db->Execute("create table Trace (Number integer, Script text)");
        SetVersion(version);
        for (const Step& step : StepsBetween(Money::FromText(version), Money::FromText(Database::Version)))
            for (const QString& file : FilesToShip(step)) {
                // The name without its last four characters is the table's, so Underwritting.tsv
                // belongs to Underwritting. The two .txt files named here hold rows instead of
                // statements, and their tables are called otherwise.
                const QString table = file == "nav.txt" ? "InsurancePlanNAV" : file == "planreturn.txt" ? "PlanReturn" : file.chopped(4);
                // OffAdd.tsv, for one, holds addresses, so a name that ends in Add borrows the
                // columns of Address.
                const TableInfo* info = Schema::Get().Find(table.endsWith("Add") ? "Address" : table);
                // A table gets a header line without rows, a .txt that belongs to no table becomes
                // a script, and the rest holds its file name. The script numbers its row by the
                // count of rows in Trace, 0 for the first and 1 for the next, so that Trace can be
                // read in the order in which the scripts ran.
                Ship(ThreeDecimals(step.version), file,
                     table == "Doctor"       ? "Name\tOfficeAddressInternalNo\tResidenceAddressInternalNo"
                     : info                  ? info->columns[0].name
                     : file.endsWith(".txt") ? "-- Two statements.\nselect 1;\ninsert into Trace select count(*), '" + table + "' from Trace;"
                                             : file);
            }
    }
    // Policy 10 of member 1, and what was paid on it.
    void PutPolicy(QDate begun, Values terms)
    {
        // The date of a policy stands in InsuranceTransaction under the policy's own key, so both
        // rows are needed.
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 10}, {"No", 10}, {"Type", "POL"}, {"Date", begun}});
        // The caller gives what differs between tests, such as Mode and Premium. Columns that are
        // added here must not be among them, or the insert would name a column twice.
        terms.insert(terms.end(), {{"PolicyPropInternalNo", 10},
                                   {"PolicyNo", "1"},
                                   {"PlanInternalNo", 14},
                                   {"AgencyInternalNo", 1},
                                   {"HolderInternalNo", 1},
                                   {"Term", 20},
                                   {"PremiumPayiTerm", 20},
                                   {"SumAssured", 100'000}});
        Put(*db, "PolicyProposal", terms);
    }
    // One key serves for the transaction, the deposit and its detail, so it must differ from the
    // other transactions of the test, the policy's 10 among them.
    void PutDeposit(int key, QDate date, Values more)
    {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"No", key}, {"Type", "PDP"}, {"Date", date}});
        more.insert(
            more.end(),
            {{"PremiumDepositInternalNo", key}, {"PremiumDepositDetailInternalNo", key}, {"PolicyPropInternalNo", 10}, {"NoOfInstallment", 1}});
        Put(*db, "PremiumDeposit", more);
    }
    // The tool carries those of the newest steps with it.
    QStringList FilesToShip(const Step& step)
    {
        const Log log;
        const Toolkit kit(*db, log, tool, {}, step);
        QStringList files = NeededFiles(step, kit);
        // A path that starts with :/ is a Qt resource, built into the program. Such files are not
        // shipped, so the tests run with the texts and tables that the tool really brings.
        files.removeIf([&](const QString& file) { return kit.Find(file).startsWith(":/"); });
        return files;
    }
    // Each table then brings a row that the database has already and one of its own.
    void ShipRows()
    {
        // Counts on over all steps and tables, so that no two new numbers are the same.
        int own = 900'000;
        for (const Step& step : AllSteps())
            for (const QString& file : FilesToShip(step)) {
                const TableInfo* table = Schema::Get().Find(file == "nav.txt"          ? "InsurancePlanNAV"
                                                            : file == "planreturn.txt" ? "PlanReturn"
                                                                                       : file.chopped(4));
                // Scripts and documents belong to no table. Doctor is passed over too and keeps
                // the bare header that SetBack gave it.
                if (!table || table->name == "Doctor") continue;
                QStringList names, stored, added;
                for (const ColumnInfo& column : table->columns) {
                    // A row needs its keys and the required columns without a starting value. The
                    // others are left for the database to fill.
                    if (!column.key && (!column.required || column.start.isValid())) continue;
                    names << column.name;
                    // The type is asked before the key: a key that is a date or a text gets the
                    // fixed value, and a numeric one the next number.
                    added << (column.type == Type::Date ? "2004-06-10" : column.type == Type::Text ? "X" : column.key ? QString::number(++own) : "1");
                    // The lowest key in the table stands for a row that the database has already.
                    // In an empty table min gives null, which turns into an empty text, and both
                    // rows then carry the same new key.
                    const QString key = column.key ? Text("select min(" + column.name + ") from " + table->name) : QString();
                    stored << (key.isEmpty() ? added.last() : key);
                }
                Ship(ThreeDecimals(step.version), file, names.join('\t') + '\n' + stored.join('\t') + '\n' + added.join('\t'));
            }
    }
    void Ship(const QString& version, const QString& file, const QString& content)
    {
        const QString name = tool + "/Version" + version + '/' + file;
        // The file may lie in a folder of its own, as OcrLib/sd.dat does, so the path is taken
        // from the full name and not from the version.
        QDir().mkpath(QFileInfo(name).path());
        // Files of lines end with a line feed. Documents and programs get exactly the bytes given,
        // which the tests compare later.
        const bool hasLines = file.endsWith(".txt") || file.endsWith(".tsv");
        ReplaceFile(name, content.toUtf8() + (hasLines ? "\n" : ""));
    }
    // Gives the text of the refusal, or an empty string when the upgrade went through. The log
    // isn't emptied between two runs of a test. atLine is called while the upgrade is still at
    // work, so a test can step in at a certain line.
    std::string Run(const QString& target = Database::Version)
    {
        Upgrade run{*db, Money::FromText(target), tool};
        run.log.show = [this](const QString& line) {
            log << line;
            if (atLine) atLine(line);
        };
        return RefusalOf([&] { run.StartUpgrade(); }).toStdString();
    }
    std::string Trace() { return RowsOf(*db, "select Script from Trace order by Number").join(' ').toStdString(); }
    QString Text(const QString& sql) { return db->Value(sql).toString(); }
    // With a server the upgrade's files and its log lie in the data folder, otherwise beside the
    // database file.
    QString DatabaseFolder() { return db->IsServer() ? DataFolder() : QFileInfo(db.Place().file).path(); }

    Answers user;
    // The path of the tool is made from this folder, so it has to be declared first. New programs
    // are installed here, one level above the tool.
    QTemporaryDir programs;
    const QString tool = programs.filePath("Update");
    QStringList log;
    // Empty unless a test sets it, and Run asks for that before each call.
    std::function<void(const QString& line)> atLine;
};
}
BOTH_ENGINES(Upgrades);

// The book is noted, then partly damaged and set back to the first version. After all the steps
// the same cells must be there again.
TEST_P(Upgrades, CarryTheBookFromTheFirstVersionToTodays)
{
    sample::FillSampleBook(*db, 10);
    db->Run("delete from QuotationDetail");
    // These tables are left out when cells are compared, because the upgrade or the test itself
    // changes them. SurvivalBenefit is compared by a query of its own instead.
    const QStringList changed{"Setting",         "IdGenerator",  "InsurancePlan",  "PlanDescription",    "RiderDescription",
                              "CombinationPlan", "Mode",         "CommissionRate", "InsurancePlanRider", "BasicPremium",
                              "Underwritting",   "DatabaseUser", "SurvivalBenefit"};
    const QStringList book = AllCells(*db, changed);
    // Rows from the shipped files get keys above this one, by which they are found at the end.
    const int rates = db->Int("select max(BasicPremiumInternalNo) from BasicPremium");
    const QString payouts = "select PlanInternalNo, Term, PremiumPayingTerm, Month, Installment from SurvivalBenefit order by 1, 2, 3, 4";
    const QStringList paid = RowsOf(*db, payouts);
    // Payouts are taken away from two plans and spoilt for a third. The rows read just before tell
    // what the upgrade has to make of them again.
    db->Run("delete from SurvivalBenefit where PlanInternalNo = 109 or (PlanInternalNo = 178 and Installment > 1)");
    db->Run("update SurvivalBenefit set PremiumPayingTerm = 0 where PlanInternalNo = 845");
    AddUser(*db, "upgraded", "secret");
    // The counter of Member runs far ahead of its rows and that of Family far behind. The first
    // must be kept, so that the next number is 900,001, and the second must be raised above the
    // highest family.
    db->Run("update IdGenerator set Id = 900000 where TableName = 'Member'");
    db->Run("update IdGenerator set Id = 1 where TableName = 'Family'");
    // The book was noted before this, so the cells can agree at the end only if the upgrade puts
    // the tax right.
    db->Run("update PremiumDue set ServiceTax = 99");
    SetBack("2.0");
    // These two columns are taken away for the upgrade to add again, while NAV is left in place.
    // Adding NAV therefore fails, which is logged and must not stop the upgrade.
    for (const QString column : {"NCO", "LoyaltyBasedOn"}) db->Execute("alter table QuotationDetail drop column " + column);
    // Key 1 is in the book already, so its row is passed over, and 9001 is new. The sum checked at
    // the end is therefore 9001; it would be 9002 if both had been taken.
    Ship("2.000", "Underwritting.tsv", "IndexNo\tShortRemark\n1\tIgnored\n9001\tNew");
    // Both rows bear key 1 and are added all the same, under the next two keys. The file of 2.520
    // then changes the second from 2.5 to 3.5 and finds no row 999999, so the new rows come to 1.5
    // + 3.5 = 5.
    Ship("2.030", "BasicPremium.tsv", "BasicPremiumInternalNo\tPlanInternalNo\tAmount\n1\t166\t1.5\n1\t166\t2.5");
    Ship("2.520", "BasicPremium.tsv", QString("BasicPremiumInternalNo\tAmount\n%1\t3.5\n999999\t9").arg(rates + 2));
    // The second statement fails, so the first is to be undone with it, and the upgrade goes on
    // with the next script. Number 0 would sort the row to the front of the trace, whose beginning
    // is checked.
    Ship("2.070", "1UpDateFor2.070.txt", "insert into Trace values (0, 'undone'); nonsense");
    // A script can be meant for one engine, which its file name tells. This one makes a table and
    // leaves no row in Trace, so 1UpDateFor2.230 follows directly on 1UpDateFor2.210 there.
    Ship("2.220", db->IsServer() ? "1updatefor2.220.POSTGRES.txt" : "1updatefor2.220.SQLITE.txt", "create table Later (n integer)");
    // The tables that the upgrade makes must belong to the owner of Setting and not to the user
    // who happens to run it.
    if (db->IsServer()) db->Execute("create role upgrade_owner; alter table Setting owner to upgrade_owner");

    ASSERT_EQ(Run(), "");
    if (db->IsServer()) {
        EXPECT_EQ(Text("select tableowner from pg_tables where tablename = 'later'"), "upgrade_owner") << "another administrator has upgraded it";
        // PostgreSQL refuses to drop a role that still owns something, so its tables are handed
        // over first.
        db->Execute("reassign owned by upgrade_owner to current_user; drop role upgrade_owner");
    }
    const std::string trace = Trace();
    EXPECT_TRUE(trace.starts_with("1UpDateFor2 1UpDateFor2.010 1UpDateFor2.020 2UpDateFor2.020"));
    // Scripts run in the order that the steps give and not by their names: in 2.660 the numbers 8,
    // 9 and 7 come before 1 and 2, and 1UpDateFor2.740 runs twice. Versions don't sort as numbers
    // either, since 2.101 comes after 2.99.
    for (const char* run : {"2UpDateFor2.060 2UpDateFor2.070 1UpDateFor2.080 1UpDateFor2.090 2UpDateFor2.090 1UpDateFor2.100",
                            "1UpDateFor2.210 1UpDateFor2.230", "8UpDateFor2.660 9UpDateFor2.660 7UpDateFor2.660 1UpDateFor2.660 2UpDateFor2.660",
                            "1UpDateFor2.740 1UpDateFor2.740 1UpDateFor2.760", "3UpDateFor2.980 1UpDateFor2.99 1UpDateFor2.101",
                            "2UpDateFor2.109 1UpDateFor2.111", "DeleteCriteriaForMDRT DeleteCriteriaForClubMembership 1UpDateFor2.131"})
        EXPECT_THAT(trace, HasSubstr(run));
    EXPECT_EQ(log.filter("Successfully Upgrade from").size(), std::ssize(AllSteps()));
    EXPECT_TRUE(log.contains("Could not Add Column NAV to QuotationDetail Table"));
    EXPECT_THAT(FileContent(DatabaseFolder() + "/UpgradeVersion.log").toStdString(), HasSubstr("Successfully Upgrade from 2.09 to 2.100\n"));

    DatabasePlace place = db.Place();
    // On a server the book is read as the user who was added before the upgrade. He must be able
    // to log in and to read the new table Later as well. The block ends his connection before he
    // is deleted.
    if (db->IsServer()) place.user = "upgraded", place.password = "secret";
    {
        Database desk(place);
        EXPECT_EQ(Difference(AllCells(desk, changed), book), "");
        EXPECT_EQ(RowsOf(desk, payouts), paid);
        EXPECT_EQ(desk.Int("select count(*) from Later"), 0);
        EXPECT_TRUE(IsDataProper());
        EXPECT_EQ(desk.GetNextId("Member"), 900'001);
        EXPECT_GT(desk.GetNextId("Family"), desk.Int("select max(FamilyInternalNo) from Family"));
    }
    if (db->IsServer()) DeleteUser(*db, "upgraded");
    EXPECT_EQ(db->Amount("select sum(Amount) from BasicPremium where BasicPremiumInternalNo > :last", {{"last", rates}}), Money(5));
    EXPECT_EQ(db->Int("select sum(IndexNo) from Underwritting where ShortRemark in ('Ignored', 'New')"), 9001);
    EXPECT_EQ(Text("select Description from InsurancePlan where PlanInternalNo = 835"), "Plan 835.rtf");
    // The plan itself gets the Marathi text, and the English one goes to PlanDescription under
    // ENG. Since a document holds its own name, the cell tells which file was loaded.
    EXPECT_EQ(Text("select MainFeature from InsurancePlan where PlanInternalNo = 177"), "Plan 177 Main Feature Marathi.rtf");
    EXPECT_EQ(Text("select MainFeature from PlanDescription where PlanInternalNo = 177 and Language = 'ENG'"), "Plan 177 Main Feature.rtf");
    EXPECT_EQ(Text("select PlanImage from InsurancePlan where PlanInternalNo = 188"), "Endowment.jpg");
}

// A book of the version before has neither what was added to the dictionary since nor the plans that were launched, nor their messages, nor
// the reports that were written.
TEST_P(Upgrades, BringTodaysTablesPlansAndReports)
{
    const int reports = db->Int("select count(*) from ReportOption");
    db->Run("delete from ReportOption where ReportName = 'Policy Register'");
    db->Run("update ReportOption set InUse = 0 where ReportName = 'Policy Revival'");
    db->Run("delete from Underwritting where IndexNo = 5");
    const QString modes = "select count(*) from Mode where PlanInternalNo = ";
    const int offered = db->Int(modes + "820");
    // Without modes for plan 820 the comparison after the upgrade would be one of 0 with 0.
    ASSERT_GT(offered, 0);
    // Plan 820 goes out of every table that has a column for the plan, as if it had not been
    // launched yet.
    for (const TableInfo& table : Schema::Get().Tables())
        if (table.Find("PlanInternalNo")) db->Run("delete from " + table.name + " where PlanInternalNo = 820");
    // Plan 14 stays in the book without modes and under another name. The upgrade must take both
    // for the user's doing and bring back neither.
    db->Run("delete from Mode where PlanInternalNo = 14");
    db->Run("update InsurancePlan set PlanName = 'Own' where PlanInternalNo = 14");
    // The tax of some plans was missing.
    const QString taxes = "select PlanInternalNo, StartDate, EndDate, FromDuration, ToDuration, Tax from PlanServiceTax "
                          "where PlanInternalNo <> 820 order by 1, 2, 4";
    // Read while the taxes are still complete. The query passes over plan 820, whose rows are gone
    // by now and will be back at the second reading.
    const QStringList taxed = RowsOf(*db, taxes);
    db->Run("delete from PlanServiceTax where PlanInternalNo between 807 and 813 or PlanInternalNo > 900");
    Put(*db, "Agency", {{"AgencyInternalNo", 7}, {"AgencyName", "A"}, {"AgencyCode", "A"}, {"DOCode", "D"}, {"LicenceNo", "L"}});
    // List 1 leaves out a member and list 4 a family, although both numbers stand in the member's
    // column. The upgrade has to move the second to EmailSMSExcludeFamily and leave the first
    // where it is.
    for (const int list : {1, 4})    // Four is "All Family".
        Put(*db, "EmailSMSExcludeMember", {{"EmailSMSExcludeMemberInternalNo", list}, {"EmailSMSInternalNo", list}, {"MemberInternalNo", 7}});
    Put(*db, "Family", {{"FamilyInternalNo", 7}, {"Name", "Rao"}, {"PrintName", "Rao"}});
    // The first schedule has the supplied message word for word and the second a text of its own,
    // so IsTyped must become 1 for the second alone.
    for (const auto& [list, text] : {std::pair(1, Text("select Message from SMS where SMSInternalNo = 225")), {2, QString("Own")}})
        Put(*db, "SMSSchedule", {{"SMSScheduleID", list}, {"SQLStatementID", list}, {"SMSInternalNo", 225}, {"SMSMessage", text}});
    db->Execute("alter table SMSSchedule drop column IsTyped");
    for (const char* table : {"Caption", "EmailSMSExcludeFamily"}) db->Execute(QString("drop table ") + table);
    db->Execute("drop index ix_Agency_AgencyName");
    // The agency's row stays without these columns. When they come back, DOCode is null, as the D
    // was lost with its column, and InUse starts at 1.
    for (const QString column : {"DOCode", "InUse"}) db->Execute("alter table Agency drop column " + column);
    if (db->IsServer()) db->Execute("alter table BestCombinationPlan alter column BonusRateAfterPPT type integer");
    // The last step starts from this version, so the upgrade runs that one step. Many of the tests
    // below do the same.
    SetBack(AllSteps().back().version.ToText());
    ASSERT_EQ(Run(), "");

    // PostgreSQL keeps names that aren't quoted in lower case, so the table and the column have to
    // be asked for that way.
    const QString typeOf = "select data_type from information_schema.columns where table_name = 'bestcombinationplan' and column_name = ";
    EXPECT_TRUE(!db->IsServer() || Text(typeOf + "'bonusrateafterppt'") == "numeric");
    EXPECT_EQ(db->Int(modes + "820"), offered);
    EXPECT_EQ(RowsOf(*db, taxes), taxed);
    EXPECT_EQ(Text("select PlanNo from InsurancePlan where PlanInternalNo = 820"), "820");
    EXPECT_EQ(db->Int("select count(*) from ReportOption"), reports);
    EXPECT_EQ(db->Int("select count(*) from Underwritting where IndexNo = 5"), 1);
    // What the user has stays as it is.
    EXPECT_EQ(db->Int("select InUse from ReportOption where ReportName = 'Policy Revival'"), 0);
    EXPECT_EQ(db->Int(modes + "14"), 0);
    EXPECT_EQ(Text("select PlanName from InsurancePlan where PlanInternalNo = 14"), "Own");
    EXPECT_EQ(db->Int("select count(*) from Agency where AgencyCode = 'A' and InUse = 1 and DOCode is null"), 1);
    EXPECT_EQ(db->Int("select count(*) from Agency where AgencyName = 'Others'"), 1);
    EXPECT_EQ(db->Int("select count(*) from Caption"), 0);
    EXPECT_EQ(Text("select SMSScheduleID from SMSSchedule where IsTyped = 1"), "2");
    EXPECT_EQ(Text("select EmailSMSInternalNo from EmailSMSExcludeMember"), "1");
    EXPECT_EQ(Text("select EmailSMSInternalNo from EmailSMSExcludeFamily where FamilyInternalNo = 7"), "4");
    // This fails unless the upgrade has made the index again.
    db->Execute("drop index ix_Agency_AgencyName");
}

// Its rates, riders, funds and names too, so that it is worth the same there as in a new book.
TEST_P(Upgrades, BringAPlanWithAllThatOnlyItHas)
{
    // Writes the database as sorted lines of table name and row, so that two states can be
    // compared whatever the order of their rows.
    const auto supplied = [&] {
        QStringList rows;
        for (const TableInfo& table : Schema::Get().Tables()) {
            QStringList columns;
            for (const ColumnInfo& column : table.columns) {
                // A key that refers to no other table, and to which none refers, merely counts
                // rows. It may come out differently after an upgrade and is left out, while keys
                // that link rows are compared.
                const bool isCounted = column.key && column.refTable.isEmpty() && Schema::Get().ReferencesTo(table.name).empty();
                if (column.type != Type::Blob && !isCounted) columns << Schema::Sql(column.name);
            }
            if (table.name == "Setting" || table.name == "IdGenerator" || columns.isEmpty()) continue;
            for (const QString& row : RowsOf(*db, "select " + columns.join(", ") + " from " + table.name)) rows << table.name + ' ' + row;
        }
        rows.sort();
        return rows;
    };
    // Bonus types without a plan must go before the first reading: the deletions below would
    // remove them, and no plan would bring them back.
    db->Run("delete from Bonus where BonusType not in (select BonusType from InsurancePlan where BonusType is not null)");
    const QStringList newBook = supplied();
    for (const TableInfo& table : Schema::Get().Tables())
        if (table.Find("PlanInternalNo")) db->Run("delete from " + table.name + " where PlanInternalNo > 600");
    db->Run("delete from BasicPremium905");
    // With the plans gone, whatever nothing uses any more goes too. The test for null is needed
    // because in SQL "not in" is never true when the list holds a null, and then no row would be
    // deleted.
    for (const auto& [table, column, user] :
         std::vector<std::tuple<QString, QString, QString>>{{"Bonus", "BonusType", "InsurancePlan"},
                                                            {"Rider", "RiderInternalNo", "InsurancePlanRider"},
                                                            {"RiderDescription", "RiderInternalNo", "InsurancePlanRider"},
                                                            {"Fund", "FundInternalNo", "PlanNAVReturn"},
                                                            {"FundDescription", "FundInternalNo", "PlanNAVReturn"},
                                                            {"AnnuityOptionDescription", "AnnuityOptionInternalNo", "AnnuityOption"}})
        db->Run("delete from " + table + " where " + column + " not in (select " + column + " from " + user + " where " + column + " is not null)");
    SetBack(AllSteps().back().version.ToText());
    ASSERT_EQ(Run(), "");
    db->Execute("drop table Trace");
    EXPECT_EQ(Difference(supplied(), newBook), "");
}

TEST_P(Upgrades, BringTheAgencyForOtherInsurers)
{
    db->Run("delete from Agency");
    SetBack(AllSteps().back().version.ToText());
    ReplaceFile(TariffFolder() + "/Loyalty.tsv", "PlanInternalNo\tRate\n814\t1\n");
    // With this answer the first run still upgrades the database and leaves out the rates. The
    // second finds it at today's version already and stops.
    user.yes = false;
    ASSERT_EQ(Run(), "") << "only the rates were declined";
    EXPECT_EQ(Run(), "stopped");
    // Otherwise the next test would find these rates too.
    QFile::remove(TariffFolder() + "/Loyalty.tsv");
    EXPECT_EQ(db->Int("select count(*) from Agency where AgencyName = 'Others' and CompanyShortName is null"), 1);
}

// The policy was quarterly until 2025, which a row tells that doesn't name it. Its deposit had been counted by months: two quarters, and two years of
// which each stood for four.
TEST_P(Upgrades, DepositsHavePaidWhatTheyHadPaidBefore)
{
    const QDate begun(2020, 3, 15), yearly(2025, 3, 15);
    // Key 1 is the policy, 2 its conversion to yearly premiums and 3 the deposit.
    for (const auto& [key, day, type] : {std::tuple{1, begun, "POL"}, {2, yearly, "CON"}, {3, QDate(2026, 4, 1), "PDP"}})
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", day}, {"Type", type}});
    Put(*db, "PolicyProposal",
        {{"PolicyPropInternalNo", 1}, {"PlanInternalNo", 14}, {"Term", 20}, {"PremiumPayiTerm", 20}, {"Mode", "Y"}, {"Premium", 11'500}});
    Put(*db, "Conversion",
        {{"ConversionInternalNo", 2}, {"PolicyPropInternalNo", 1}, {"ApplicableFrom", yearly}, {"Mode", "Y"}, {"Premium", 11'500}});
    // The terms before the conversion, which held until 14 March 2025. They lead to the policy
    // only by way of the conversion's key.
    Put(*db, "ConversionHistory",
        {{"ConversionInternalNo", 2},
         {"PlanInternalNo", 14},
         {"Term", 20},
         {"PremiumPayingTerm", 20},
         {"Mode", "Q"},
         {"Premium", 3'000},
         {"ApplicableTo", yearly.addDays(-1)}});
    Put(*db, "PremiumDeposit",
        {{"PremiumDepositInternalNo", 3},
         {"PremiumDepositDetailInternalNo", 3},
         {"PolicyPropInternalNo", 1},
         {"DepositType", "P"},
         {"NoOfInstallment", 7}});
    int number = 0;
    for (const QDate due : {QDate(2024, 9, 15), QDate(2024, 12, 15), yearly, yearly.addYears(1), yearly.addYears(2)}) {
        const int premium = due < yearly ? 3'000 : 11'500;
        // The number still counts the dues before this one, so it is 0 to 3 for the two quarters
        // and two years that deposit 3 has paid. At the fifth due it is 4, and that one stays
        // open.
        const QVariant deposit = number < 4 ? QVariant(3) : QVariant();
        Put(*db, "PremiumDue",
            {{"PolicyPropInternalNo", 1},
             {"PremiumDueInternalNo", ++number},
             {"DueDate", due},
             {"PremiumAmount", premium},
             {"AdjustAmount", deposit.isNull() ? 0 : premium},
             {"PremiumDepositInternalNo", deposit},
             {"PremiumDepositDetailInternalNo", deposit}});
    }
    SetBack(AllSteps().back().version.ToText());
    ASSERT_EQ(Run(), "");
    // The paid dues end with 15 March 2026, so the one of 2027 is the first unpaid. The deposit
    // must count those four dues and no longer 7 installments.
    EXPECT_EQ(GetFirstUnpaidDueDate(1), yearly.addYears(2));
    EXPECT_EQ(db->Int("select NoOfInstallment from PremiumDeposit"), 4);
}

// Their reminders stood in the policies alone, where the home page doesn't look.
TEST_P(Upgrades, BringTheRenewalsOfGeneralInsurers)
{
    const auto add = [&](int key, const char* company, QDate begun, QDate reminder) {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", begun}, {"Type", "OTP"}});
        Put(*db, "OtherPolicy",
            {{"OtherPolicyInternalNo", key},
             {"CompanyShortName", company},
             {"Term", 1},
             {"PremiumPayiTerm", 1},
             {"Mode", "Y"},
             {"Premium", 1'000},
             {"LastUnPaidPremium", reminder}});
    };
    // Policies 1 and 2 must get a due date on the day of their reminder, even where it isn't the
    // anniversary. Policy 3 has no reminder and 4 is of another company, so both get none. The
    // reminder of 5 moves on by its two deposits, from 2025 to 2027.
    add(1, "GIC", {2026, 3, 15}, {2027, 3, 15});
    add(2, "GIC", {2019, 3, 15}, {2027, 3, 10});    // moved on by hand every year
    add(3, "GIC", {2026, 3, 15}, {});
    add(4, "PST", {2026, 3, 15}, {2027, 3, 15});
    add(5, "GIC", {2024, 3, 15}, {2025, 3, 15});    // renewed by deposits since
    // The years serve as keys as well, well clear of the policies' 1 to 5.
    for (const int year : {2025, 2026}) {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", year}, {"Date", QDate(year, 3, 10)}, {"Type", "OPD"}});
        Put(*db, "OtherPremiumDeposit", {{"OtherPremiumDepositInternalNo", year}, {"OtherPolicyInternalNo", 5}, {"NoOfInstallment", 1}});
    }
    SetBack(AllSteps().back().version.ToText());
    ASSERT_EQ(Run(), "");
    EXPECT_EQ(RowsOf(*db, "select OtherPolicyInternalNo, DueDate, Premium from OtherPolicyPremium "
                          "where OtherPremiumDepositInternalNo is null order by 1"),
              QStringList({"1|2027-03-15|1000", "2|2027-03-10|1000", "5|2027-03-15|1000"}));
}

// It is due from 2040 on. In a book of the version before, nothing tells what it was before the conversion of 2025.
TEST_P(Upgrades, LeaveASecondPremiumAsItStands)
{
    // The conversion of 2025 took the policy from the mode "before" and "premium" to "mode" and
    // "newPremium"; an empty mode means that it left the mode alone. "second" is the second
    // premium as stored, and "left" is what must stand there after the upgrade.
    struct Case {
        QString before, mode;
        int premium, newPremium, second, left, later = 0;    // later: the premium after one more conversion
    };
    // In the fourth case 5,500 fits the yearly 5,000 and not the 2,600 that is paid half-yearly
    // now, so it becomes 0. The fifth has the same figures, but one more conversion has brought
    // the premium to 5,200, and there 5,500 stays.
    const std::vector<Case> cases{{"Y", "", 5'000, 5'200, 5'500, 5'500},
                                  {"Y", "H", 5'000, 2'600, 2'750, 2'750},
                                  {"M", "E", 500, 520, 550, 550},
                                  {"Y", "H", 5'000, 2'600, 5'500, 0},    // that of the mode before
                                  {"Y", "H", 5'000, 2'600, 5'500, 5'500, 5'200}};
    const QDate begun(2020, 3, 15), converted(2025, 3, 15);
    QStringList expected;
    // Policies count from 1, their conversions from 101 and the later ones from 201, so the
    // transactions don't clash. The number goes up in the last statement of the loop, after all
    // that uses it.
    for (int policy = 1; const Case& c : cases) {
        const int conversion = policy + 100;
        const QString mode = c.mode.isEmpty() ? c.before : c.mode;
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", policy}, {"Date", begun}, {"Type", "POL"}});
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", conversion}, {"Date", converted}, {"Type", "CON"}});
        // Holds the columns that have the same name in both tables. The paying term is
        // PremiumPayiTerm in the policy but PremiumPayingTerm in the history, so it is added to
        // each apart.
        const Values terms{{"PolicyPropInternalNo", policy}, {"PlanInternalNo", 14}, {"Term", 25}};
        Values now = terms, old = terms;
        now.insert(now.end(), {{"PremiumPayiTerm", 25},
                               {"Mode", mode},
                               {"Premium", c.later ? c.later : c.newPremium},
                               {"Premium2", c.second},
                               {"Premium2DOC", QDate(2040, 3, 15)},
                               {"LastUnPaidPremium", QDate(2026, 3, 15)}});
        old.insert(old.end(), {{"ConversionInternalNo", conversion},
                               {"PremiumPayingTerm", 25},
                               {"Mode", c.before},
                               {"Premium", c.premium},
                               {"ApplicableTo", converted.addDays(-1)}});
        Put(*db, "PolicyProposal", now);
        Put(*db, "ConversionHistory", old);
        Put(*db, "Conversion",
            {{"ConversionInternalNo", conversion},
             {"PolicyPropInternalNo", policy},
             {"ApplicableFrom", converted},
             {"Mode", c.mode.isEmpty() ? QVariant() : c.mode},
             {"Premium", c.newPremium}});
        if (c.later) {
            const int next = conversion + 100;
            const QDate from = converted.addYears(1);
            Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", next}, {"Date", from}, {"Type", "CON"}});
            // What the first conversion had set becomes history in its turn, good until the day
            // before the second.
            Put(*db, "ConversionHistory",
                {{"ConversionInternalNo", next}, {"Mode", c.mode}, {"Premium", c.newPremium}, {"ApplicableTo", from.addDays(-1)}});
            Put(*db, "Conversion",
                {{"ConversionInternalNo", next}, {"PolicyPropInternalNo", policy}, {"ApplicableFrom", from}, {"Premium", c.later}});
        }
        expected << QString("%1|%2").arg(policy++).arg(c.left);
    }
    SetBack(AllSteps().back().version.ToText());
    ASSERT_EQ(Run(), "");
    EXPECT_EQ(RowsOf(*db, "select PolicyPropInternalNo, Premium2 from PolicyProposal order by 1"), expected);
}

// In a book of the version before, ages were counted back from each new day, and imported premiums counted as paid on the day of the import.
TEST_P(Upgrades, KeepAgesAndTheYearsOfImportedPremiums)
{
    // The policy began 10 years and 3 months ago and was imported 5 months ago, which is 9 years
    // and 10 months after it began. Both days are counted from today, as the ages are.
    const QDate begun = QDate::currentDate().addMonths(-123), imported = QDate::currentDate().addMonths(-5);
    for (const int member : {1, 2}) Put(*db, "Member", {{"MemberInternalNo", member}, {"Name", "Life"}, {"PrintName", "Life"}, {"Age", 41}});
    PutPolicy(begun, {{"Mode", "Y"}, {"Premium", 5'000}, {"FupUpdatedOn", imported}, {"LastUnPaidPremium", begun.addYears(8)}});
    // Deposit 11 has the day of the import and no receipt, which marks it as imported. A receipt
    // rules out 12 and a later day 13.
    for (const auto& [key, date, receipt] :
         {std::tuple{11, imported, QVariant()}, {12, imported, QVariant("R1")}, {13, imported.addDays(1), QVariant()}})
        PutDeposit(key, date, {{"PremiumAmount", 5'000}, {"ReceiptNo", receipt}});
    // The columns go after the rows are in, so the upgrade has to work out their values from the
    // rest.
    db->Execute("alter table Member drop column AssumedBirthDate");
    db->Execute("alter table PremiumDeposit drop column PaidWhenDue");
    SetBack(AllSteps().back().version.ToText());
    ASSERT_EQ(Run(), "");

    EXPECT_EQ(GetBirthDateForAges(1), begun.addYears(9 - 41)) << "he was 41 on the day of the import, since the policy's last anniversary";
    // Member 2 has no policy that tells of an import, so his 41 years count as of today.
    EXPECT_EQ(GetMemberAge(false, 2, QDate::currentDate()), 41);
    EXPECT_EQ(RowsOf(*db, "select PremiumDepositInternalNo from PremiumDeposit where PaidWhenDue = 1"), QStringList("11"));
}

// A claim on his other policy tells it. Nothing is owed any more on this one, which he leaves to claim.
TEST_P(Upgrades, TellWhoHasDiedAndWhatThatHasEnded)
{
    const QDate died(2025, 6, 1);
    Put(*db, "Member", {{"MemberInternalNo", 1}, {"Name", "Life"}, {"PrintName", "Life"}, {"BirthDate", QDate(1980, 1, 1)}});
    PutPolicy({2019, 1, 1}, {{"Mode", "Y"}, {"Premium", 5'000}, {"LastUnPaidPremium", QDate(2026, 1, 1)}});
    // Policy 20 and its claim 21 belong to member 1, who holds policy 10 too. The date of the
    // claim is what tells the day of his death.
    for (const auto& [key, type] : {std::pair(20, "POL"), {21, "CLA"}})
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"No", key}, {"Type", type}, {"Date", died}});
    Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", 20}, {"PolicyNo", "2"}, {"PlanInternalNo", 14}, {"HolderInternalNo", 1}, {"Mode", "Y"}});
    Put(*db, "Maturity", {{"MaturityInternalNo", 21}, {"PolicyPropInternalNo", 20}, {"MaturityType", "DT"}});
    db->Execute("alter table Member drop column DiedOn");
    for (const QString column : {"EndedOn", "PaysUntil", "MaturesOn"}) db->Execute("alter table PolicyProposal drop column " + column);
    SetBack(AllSteps().back().version.ToText());
    ASSERT_EQ(Run(), "");
    // Policy 10 ends and stops being paid on the day of the claim, although its next premium was
    // due in 2026. The maturity stays where the term puts it, 20 years after 2019.
    EXPECT_EQ(RowsOf(*db, "select DiedOn, EndedOn, PaysUntil, MaturesOn from Member join PolicyProposal on HolderInternalNo = MemberInternalNo "
                          "where PolicyPropInternalNo = 10"),
              QStringList("2025-06-01|2025-06-01|2025-06-01|2039-01-01"));
}

// Two premiums were paid before the cheque for the first one came back, and that one again after it. Then the second of the two came back. Of an
// older cheque the insurer's file has known.
TEST_P(Upgrades, TellAfterWhichDepositsAChequeCameBack)
{
    Put(*db, "Member", {{"MemberInternalNo", 1}, {"Name", "Life"}, {"PrintName", "Life"}});
    PutPolicy({2019, 1, 1}, {{"Mode", "M"}, {"Premium", 500}, {"LastUnPaidPremium", QDate(2020, 1, 1)}, {"FupUpdatedOn", QDate(2020, 1, 20)}});
    // The second date is the day on which the cheque came back. An invalid one means that it
    // didn't, and is stored as null.
    const struct {
        int key;
        QDate date, returned;
    } deposits[]{{11, {2019, 12, 1}, {2020, 1, 15}},
                 {12, {2020, 1, 1}, {2020, 3, 9}},
                 {13, {2020, 2, 1}, {}},
                 {14, {2020, 3, 1}, {2020, 3, 15}},
                 {15, {2020, 3, 12}, {2020, 3, 20}}};
    for (const auto& [key, date, returned] : deposits) PutDeposit(key, date, {{"BounceDate", returned.isValid() ? QVariant(returned) : QVariant()}});
    db->Execute("alter table PremiumDeposit drop column ReturnedAfter");
    SetBack(AllSteps().back().version.ToText());
    ASSERT_EQ(Run(), "");
    // When 12 came back on 9 March, 14 was the last deposit made, and when 14 came back on 15
    // March it was 15. Nothing was paid after 15, and 11 came back before the insurer's file of 20
    // January, so both stay empty.
    EXPECT_EQ(RowsOf(*db, "select PremiumDepositInternalNo, ReturnedAfter from PremiumDeposit where ReturnedAfter is not null"),
              QStringList({"12|14", "14|15"}));
}

// There the first due date of a loan was moved on with each payment, and so was that of what a deposit had left of it. The loan had been written over
// an earlier one, with a receipt of its own.
TEST_P(Upgrades, LeaveTheInterestOnLoansThatWasUnpaid)
{
    Put(*db, "Member", {{"MemberInternalNo", 1}, {"Name", "Life"}, {"PrintName", "Life"}});
    PutPolicy({2010, 3, 15}, {{"Mode", "Y"}, {"Premium", 5'000}, {"LastUnPaidPremium", QDate(2027, 3, 15)}});
    // Puts a transaction and its row in the given table, and adds what the loan and its payments
    // share: policy 10 and installments of 1,900.
    const auto putDocument = [&](const char* type, int key, QDate day, const char* table, Values values) {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"No", key}, {"Type", type}, {"Date", day}});
        values.insert(values.end(), {{"PolicyPropInternalNo", 10}, {"FirstInstallment", 1'900}, {"RemainingInstallment", 1'900}});
        Put(*db, table, values);
    };
    const QString firstDue = "FirstUnpaidLoanInstallmentDate";
    // Both first due dates have been moved past dues that are paid already. Dues made anew from
    // these days would lack the ones before them.
    const QDate ends(2030, 3, 15), lentMovedTo(2025, 3, 15), leftMovedTo(2026, 9, 15);
    putDocument("PLN", 20, {2024, 3, 15}, "Loan", {{"LoanInternalNo", 20}, {"Amount", 40'000}, {firstDue, lentMovedTo}, {"ToDate", ends}});
    // Payment 23 alone pays back principal, so it alone has a first due date for what is left.
    // Those 30,000 of the 40,000 are a loan of their own below, under the payment's key.
    for (const auto& [key, day, principal] : {std::tuple(21, QDate(2024, 3, 10), 0),
                                              {22, QDate(2024, 9, 20), 0},
                                              {23, QDate(2025, 3, 20), 10'000},
                                              {24, QDate(2025, 9, 20), 0},
                                              {25, QDate(2026, 3, 20), 0}})
        putDocument("PLD", key, day, "InterestPayment",
                    {{"InterestPaymentInternalNo", key},
                     {"InterestPaymentDetailInternalNo", key},
                     {"NoOfInstallment", 1},
                     {"Principal", principal},
                     {firstDue, principal ? leftMovedTo : QVariant()}});
    Put(*db, "Loan",
        {{"LoanInternalNo", 23},
         {"PolicyPropInternalNo", 10},
         {"Amount", 30'000},
         {firstDue, leftMovedTo},
         {"FirstInstallment", 1'900},
         {"RemainingInstallment", 1'900},
         {"ToDate", ends}});
    // Thirteen half-yearly dues run from March 2024 to the end in March 2030, three for loan 20
    // and the rest for 23. Payments 21 to 25 have settled the first five, so that of 15 September
    // 2026 is the first open one.
    for (int due = 0; due < 13; ++due)
        Put(*db, "LoanInterestDue",
            {{"LoanInterestDueInternalNo", due + 1},
             {"LoanInternalNo", due < 3 ? 20 : 23},
             {"DueDate", QDate(2024, 3, 15).addMonths(6 * due)},
             {"Amount", 1'900},
             {"InterestPaymentInternalNo", due < 5 ? QVariant(21 + due) : QVariant()}});
    // The due on the day of the loan itself is left out of the comparison. Payment 21, made five
    // days before the loan, had settled it.
    const QString dues = "select LoanInternalNo, DueDate, Amount, InterestPaymentInternalNo from LoanInterestDue where DueDate > '2024-03-15' "
                         "order by DueDate";
    const QStringList before = RowsOf(*db, dues);
    SetBack(AllSteps().back().version.ToText());
    ASSERT_EQ(Run(), "");
    EXPECT_EQ(RowsOf(*db, dues), before);
}

// Books have what came with any version before, as it was or as the user has changed it.
TEST_P(Upgrades, RenewWhatWasSuppliedUnlessTheUserHasChangedIt)
{
    const Step& newest = AllSteps().back();
    SetBack(newest.version.ToText());
    for (const Operation& operation : newest.operations) {
        if (operation.name != "renew") continue;
        for (const QString& table : operation.arguments) {
            // The first column of the file is the key and the second the text as it was supplied
            // before.
            const TableFile before = CarriedRows("upgrade/" + newest.writes.ToText() + '/' + table + ".tsv");
            const QString key = before.columns[0], renewed = before.columns[1];
            for (const QVariantList& row : before.rows) {
                const QString stored = "select " + renewed + " from " + table + " where " + key + " = " + row[0].toString();
                const QString today = Text(stored), old = row[1].toString(), own = old + " limit 5";
                // If both texts were the same, a renewed row couldn't be told from one that was
                // left alone.
                EXPECT_NE(today, old) << qPrintable(table) << ' ' << row[0].toInt();
                // The text with an ending of the user's must stay, and the one exactly as supplied
                // must become today's.
                for (const auto& [text, upgraded] : {std::pair(own, own), {old, today}}) {
                    db->Run("update " + table + " set " + renewed + " = :text where " + key + " = :key", {{"text", text}, {"key", row[0]}});
                    // Setting the version is enough to repeat the upgrade, since the files are
                    // still there. SetBack would stumble over the table Trace.
                    SetVersion(newest.version.ToText());
                    ASSERT_EQ(Run(), "");
                    EXPECT_EQ(Text(stored), upgraded);
                }
            }
        }
    }
}

// The step that a release after this one will have.
TEST_P(Upgrades, ANextVersionBringsTablesPlansAndTheTextsThatTheUserHasNotChanged)
{
    const QString message = "select Message from SMS where SMSInternalNo = ", today = Text(message + '2');
    db->Run("update SMS set Message = 'Old' where SMSInternalNo = 2");
    db->Run("update SMS set Message = 'My own' where SMSInternalNo = 3");
    db->Run("update SMS set Message = 'Old', Name = 'My own' where SMSInternalNo = 5");
    db->Execute("drop table Caption");
    // Caption has just been dropped, so nothing can be deleted from it.
    for (const TableInfo& table : Schema::Get().Tables())
        if (table.name != "Caption" && table.Find("PlanInternalNo")) db->Run("delete from " + table.name + " where PlanInternalNo = 820");
    // AllSteps has no such step, so it is made here and handed to RunStep directly, without an
    // Upgrade around it.
    const Step step{Money::FromText(Database::Version), Money(2.999), "", "", {{"tables", {}}, {"newplans", {}}, {"renew", {"SMS"}}}};
    // A row is renewed when all its columns are still as they were supplied. That holds for 2; in
    // 3 the message was changed, and in 5 the name, so 5 keeps its old message as well.
    Ship(ThreeDecimals(step.version), "SMS.tsv",
         "SMSInternalNo\tMessage\tName\n2\tOld\tBirthday Wishes\n3\tOld\tAnniversary Wishes\n5\tOld\tClaim Due");
    const Log log;
    Toolkit kit(*db, log, tool, {}, step);
    RunStep(step, kit);
    EXPECT_EQ(GetDatabaseVersion(), step.writes);
    EXPECT_EQ(Text(message + '2'), today);
    EXPECT_EQ(Text(message + '3'), "My own");
    EXPECT_EQ(Text(message + '5'), "Old");
    EXPECT_EQ(db->Int("select count(*) from Caption"), 0);
    EXPECT_EQ(Text("select PlanNo from InsurancePlan where PlanInternalNo = 820"), "820");
}

TEST_P(Upgrades, AFailedStepLeavesTheVersionBeforeAndTheNextRunGoesOn)
{
    SetBack("2.60");
    // The step from 2.600 goes through, and then the one from 2.610 fails on this word. None of
    // its scripts may show in Trace, and the version must stay at 2.610.
    Ship("2.610", "Loyalty.tsv", "PlanInternalNo\tRate\n814\tten");
    EXPECT_EQ(Run(), "Could not Upgrade from 2.610 to 2.620");
    EXPECT_TRUE(log.contains("Loyalty.tsv, line 2, Rate: \"ten\" is no number"));
    EXPECT_EQ(GetDatabaseVersion(), Money(2.61));
    EXPECT_TRUE(Trace().ends_with("3UpDateFor2.600"));
    EXPECT_FALSE(IsDataProper());

    // A script that was cut lacks more than its last letters: what is left may be another statement.
    const QString cut = tool + "/Version2.620/1UpDateFor2.620.txt";
    const QByteArray whole = FileContent(cut);
    Ship("2.610", "Loyalty.tsv", "PlanInternalNo\tRate\n814\t10");
    // The last 20 bytes are the line feed, the end of the statement and part of the quoted name,
    // so the rest breaks off inside the quotes. The second try is an empty file. Both must stop
    // the step from 2.620.
    for (const QByteArray& left : {whole.first(whole.size() - 20), QByteArray()}) {
        ReplaceFile(cut, left);
        // As a number 2.121 is less than 2.620, but it comes later among the steps, so this goes
        // forward. The first pass also completes the step that had failed before.
        EXPECT_EQ(Run("2.121"), "Couldnot Upgrade from 2.620 to 2.630");
        EXPECT_EQ(GetDatabaseVersion(), Money(2.62));
    }
    ReplaceFile(cut, whole);
    EXPECT_EQ(Run("2.121"), "");
    EXPECT_EQ(GetDatabaseVersion(), Money(2.121));
    // The script of 2.600 is followed directly by those of 2.610, so the second run began where
    // the first had stopped and repeated nothing.
    EXPECT_THAT(Trace(), HasSubstr("3UpDateFor2.600 1UpDateFor2.610 2UpDateFor2.610 spTransfer"));
    EXPECT_TRUE(IsDataProper());

    // The archive is still that of the first run.
    backup::RestoreDatabase(*db, ReadRegValue("DataImportBackup", "").toString());
    // Version 2.6 and an empty Trace are the state before the first run, so the later runs have
    // not written archives of their own over it.
    EXPECT_EQ(GetDatabaseVersion(), Money(2.6));
    EXPECT_EQ(Trace(), "");
}

// As on a disk that becomes full at the very end.
TEST_P(Upgrades, FailingAtTheEndLeaveTheVersionBefore)
{
    const QString before = AllSteps().back().version.ToText();
    SetBack(before);
    // Steps in while the upgrade is at work and sets a trigger that refuses the change by which
    // the data is marked as proper.
    atLine = [this](const QString& line) {
        if (!line.contains("Repost Premium Deposit")) return;
        const QString ends = "before update on Setting %1 when (new.Value like '%ProperData=1%') ";
        // PostgreSQL lets a trigger look at the new row only with "for each row", and needs a
        // function to raise the error. SQLite triggers run per row anyway and can raise it
        // themselves.
        db->Execute(db->IsServer() ? "create function full_disk() returns trigger language plpgsql as 'begin raise exception ''disk full''; end'; "
                                     "create trigger full_disk " +
                                         ends.arg("for each row") + "execute function full_disk()"
                                   : "create trigger full_disk " + ends.arg("") + "begin select raise(abort, 'disk full'); end");
    };
    EXPECT_THAT(Run(), HasSubstr("Couldnot Upgrade from"));
    EXPECT_EQ(GetDatabaseVersion().ToText(), before);
    EXPECT_FALSE(IsDataProper());
    // Nothing here drops the trigger. It was made within the upgrade's own changes and must be
    // gone with them, or the next run would fail in the same place.
    atLine = {};
    EXPECT_EQ(Run(), "");
    EXPECT_EQ(GetDatabaseVersion(), Money::FromText(Database::Version));
    EXPECT_TRUE(IsDataProper());
}

TEST_P(Upgrades, KilledAgainAndAgainEndAsIfNothingHadHappened)
{
    sample::FillSampleBook(*db, 10);
    SetBack("2.0");
    // Has to follow SetBack, because it puts rows into the table files that had a header alone.
    ShipRows();
    ASSERT_EQ(Run(), "");
    const QStringList whole = AllCells(*db);
    // The first run, which nobody disturbed, has given the cells to compare with. Its archive now
    // brings the book back to 2.0 for the runs that are killed.
    backup::RestoreDatabase(*db, UsualSafetyArchive());
    ASSERT_EQ(GetDatabaseVersion(), Money(2));

    // Each run below opens the database by itself, so this connection has to be closed meanwhile.
    db.Close();
    const auto isKilled = [&] {
        return !Desk([&] {
                    Database own(db.Place(), Database::AnyVersion);
                    Upgrade run{own, Money::FromText(Database::Version), tool};
                    // The run dies at its 250th log line, by a signal that can't be caught, so it
                    // has no chance to undo or close anything in good order.
                    run.log.show = [left = 250](const QString&) mutable { --left ? 0 : raise(SIGKILL); };
                    run.StartUpgrade();
                }).Finished();
    };
    // Each run must get further than the one before, or this would go on for ever; 30 is the
    // limit. The loop ends with a run that has fewer than 250 lines left to write.
    int kills = 0;
    while (isKilled()) ASSERT_LT(++kills, 30);
    // Fewer kills would mean that too few places in the upgrade were tried.
    EXPECT_GT(kills, 5);
    db.Open();
    EXPECT_EQ(Difference(AllCells(*db), whole), "");
}

TEST_P(Upgrades, StopBeforeAnyChange)
{
    SetBack("2.124");
    // A refusal must leave every cell as it was and must come before the archive is written.
    const auto expectRefused = [&](const std::string& message, const QString& target = Database::Version) {
        const QStringList before = AllCells(*db);
        EXPECT_THAT(Run(target), HasSubstr(message));
        EXPECT_EQ(Difference(AllCells(*db), before), "");
        EXPECT_FALSE(QFile::exists(UsualSafetyArchive()));
    };
    {
        // This second connection is open until the block ends. After that the upgrade gets past
        // this check and on to the next ones.
        const auto other = std::make_unique<Database>(db.Place(), Database::AnyVersion);
        other->Value("select Version from Setting");
        expectRefused("Please close Trivenska");
    }
    expectRefused("no way from version 2.124 to 2.121", "2.121");
    SetDataProper(false);
    expectRefused("It seems the data has become corrupt");
    SetDataProper(true);
    // From here on nothing is put right again, so each new fault has to be reported although the
    // ones before it are still there.
    ReplaceFile(tool + "/Trivenska2", "new");
    expectRefused("is not signed by the publisher");
    QFile::remove(tool + "/Version2.131/Plan 842.rtf");
    expectRefused("Version2.131/Plan 842.rtf not found");
    QDir(tool + "/Version2.127").removeRecursively();
    expectRefused("Version2.127 not found");
    SetVersion("2.055");
    expectRefused("no way from version 2.055");
}

TEST_P(Upgrades, InstallFilesAndSignedPrograms)
{
    SetBack("2.123");
    // These lie in the database's folder before the upgrade, to show which files it replaces,
    // removes or leaves alone.
    for (const QString file : {"tblImage.DAT", "tblImage.IDX", "libeay32.dll"}) ReplaceFile(DatabaseFolder() + '/' + file, "old");
    Ship("2.123", "tblimage.dat", "new");
    Ship("2.126", "tblImage.BLB", "without its data file");
    Ship("2.124", "OcrLib/sd.dat", "new");
    for (const QString program : {"/Trivenska2", "/TrivenskaPlus"}) {
        ReplaceFile(tool + program, "new");
        SignAsPublisher(tool + program);
    }
    // A folder that isn't empty can't give way to a file. Installing the program therefore fails
    // at a time when the files of the steps are already in place.
    QDir().mkpath(programs.filePath("Trivenska2/in the way"));
    EXPECT_THAT(Run(), HasSubstr("Trivenska2 can't be written"));
    EXPECT_FALSE(IsDataProper());
    QStringList contents;
    for (const QString file : {"tblImage.DAT", "tblImage.IDX", "tblImage.BLB", "libeay32.dll", "OcrLib/sd.dat"})
        contents << FileContent(DatabaseFolder() + '/' + file);
    // The data file is replaced although its name is written in other letters, and its old index
    // is gone. The .BLB that came without a data file isn't installed, the library stays old, and
    // the file in a subfolder arrives.
    EXPECT_EQ(contents, (QStringList{"new", "", "", "old", "new"}));

    QDir(programs.filePath("Trivenska2")).removeRecursively();
    EXPECT_EQ(Run(), "");
    EXPECT_TRUE(IsDataProper());
    // Both programs were signed, but one alone is installed.
    EXPECT_EQ(QDir(programs.path()).entryList(QDir::Files | QDir::Executable), QStringList{"Trivenska2"});
}

TEST_P(Upgrades, RepairsKeepWhatTheUserEntered)
{
    TestDatabase old(Engine::BuiltIn);
    int key = 0;
    for (const QString family : {"Empty", "Moved", "Lost"}) {
        ++key;
        // In the old book all three families have an address with a first line and a phone. In the
        // new one the addresses are missing until two of them are put in below.
        Put(*old, "Address", {{"AddressInternalNo", key}, {"Add1", "Old " + family}, {"Phone1", "1"}});
        for (Database* book : {&*old, &*db}) Put(*book, "Family", {{"FamilyInternalNo", key}, {"Name", family}, {"AddressInternalNo", key}});
    }
    old.Close();
    // No address has number 77, so this family has lost its own.
    db->Run("update Family set AddressInternalNo = 77 where Name = 'Lost'");
    Put(*db, "Address", {{"AddressInternalNo", 1}, {"Phone1", "2"}});
    Put(*db, "Address", {{"AddressInternalNo", 2}, {"Add2", "New"}});
    Put(*db, "Doctor", {{"DoctorInternalNo", 33}, {"Name", "Own"}});
    Put(*db, "Doctor", {{"DoctorInternalNo", 2000}, {"Name", "Rao"}});
    SetBack("2.0");
    // Tells the upgrade where the older book lies. It is emptied after the run so that other tests
    // don't meet it.
    WriteRegValue("Upgrade/OldDatabase", old.Place().file);
    // RAO is the doctor whom the book knows as Rao, in other letters. Shah is new, and his office
    // address 6 isn't among those shipped.
    Ship("2.020", "Doctor.tsv", "Name\tOfficeAddressInternalNo\tResidenceAddressInternalNo\nRAO\t5\t5\nShah\t6\t5");
    Ship("2.020", "OffAdd.tsv", "AddressInternalNo\tAdd1\n5\tClinic");
    EXPECT_EQ(Run("2.04"), "");
    WriteRegValue("Upgrade/OldDatabase", "");

    QStringList found;
    for (QSqlQuery row = db->Run("select Name || coalesce(Add1, '') || coalesce(Phone1, '') from Family join Address using (AddressInternalNo) union "
                                 "select Name || DoctorInternalNo || coalesce(Add1, '') from Doctor "
                                 "left join Address on AddressInternalNo = OfficeAddressInternalNo order by 1");
         row.next();)
        found << row.value(0).toString();
    // The first family gets the old first line but keeps its phone 2, and the lost one gets the
    // whole old address. The moved one has an entry already, so nothing is added. Rao keeps his
    // number 2000 and gains the clinic, and the doctor Own stays as he was.
    EXPECT_EQ(found, (QStringList{"EmptyOld Empty2", "LostOld Lost1", "Moved", "Own33", "RAO2000Clinic", "Shah2002"}));
}

// Two families of one name: the first came over from the older product with its address, the second has none.
TEST_P(Upgrades, AFamilyGetsNoAddressOfItsNamesake)
{
    TestDatabase old(Engine::BuiltIn);
    for (const int key : {1, 2})
        for (Database* book : {&*old, &*db}) {
            // In the newer book the second family's address is empty, while the older one still
            // has House 2 for it.
            const QString house = book == &*db && key == 2 ? QString() : "House " + QString::number(key);
            Put(*book, "Address", {{"AddressInternalNo", key}, {"Add1", house}});
            Put(*book, "Family", {{"FamilyInternalNo", key}, {"Name", "Rao"}, {"AddressInternalNo", key}});
        }
    // Two more of another name, of which the second was entered since.
    Put(*old, "Address", {{"AddressInternalNo", 3}, {"Add1", "House 3"}});
    Put(*old, "Family", {{"FamilyInternalNo", 3}, {"Name", "Shah"}, {"AddressInternalNo", 3}});
    for (const int key : {3, 4}) {
        Put(*db, "Address", {{"AddressInternalNo", key}, {"Add1", key == 3 ? "House 3" : ""}});
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", "Shah"}, {"AddressInternalNo", key}});
    }
    old.Close();
    SetBack("2.03");
    WriteRegValue("Upgrade/OldDatabase", old.Place().file);
    EXPECT_EQ(Run("2.04"), "");
    WriteRegValue("Upgrade/OldDatabase", "");
    const auto address = [&](int family) {
        return Text("select coalesce(Add1, '') from Family join Address using (AddressInternalNo) where FamilyInternalNo = " +
                    QString::number(family));
    };
    // Family 2 gets back its own House 2 and not that of its namesake. Family 4 isn't in the older
    // book, so it must not be given House 3 from the other Shah.
    EXPECT_EQ(address(2), "House 2");
    EXPECT_EQ(address(4), "");
}
