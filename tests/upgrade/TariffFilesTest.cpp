/*
 * Puts tab-separated files into the tariff folder, loads them into a test database and checks the
 * messages, the tables and the folder afterwards. A load reads and checks the files, asks the
 * user, and only after a yes changes the tables. The tests tell these stages apart by the text
 * that Load returns, by the messages gathered in answers.said and by the reply set in answers.yes.
 * The folder lies outside the database and is shared by the tests, so the fixture empties it
 * before each one. The last test compares the list of rate tables with the page written for users.
 */
#include "upgrade/TariffFiles.h"
#include "clients/policies/PolicyBook.h"
#include "plans/benefits/BonusRates.h"
#include "platform/system/Files.h"
#include "support/Cells.h"
#include "support/Keys.h"
#include "upgrade/ui/TfrmSchemawright.h"

using namespace upgrade;
using testing::HasSubstr;

namespace {
class TariffLoad : public PolicyBook {
protected:
    TariffLoad() { QDir(TariffFolder()).removeRecursively(); }
    static void Offer(const QString& name, const QByteArray& content) { ReplaceFile(TariffFolder() + '/' + name, content); }
    // Gives the text with which the load was refused, an empty string if it went through, and
    // "stopped" if the user said no to the question.
    std::string Load()
    {
        return RefusalOf([&] { LoadTariffFiles(*db, {}, [] {}); }).toStdString();
    }
    // As a spreadsheet writes it.
    const QByteArray rates =
        "\xEF\xBB\xBFPlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tAmount\r\n814\t40\t20\t20\t60.00\r\n814\t41\t20\t20\t61\r\n\t\t\t\t\r\n";
};
}
BOTH_ENGINES(TariffLoad);

TEST_P(TariffLoad, GivesAPolicyItsPremiumAndDoublesNothing)
{
    db->Run("delete from BasicPremium where PlanInternalNo = 814");
    const int others = db->Int("select count(*) from BasicPremium");
    // The number is how many rows of plan 814 the load finds in the table: none after the delete
    // above, then the two that the first pass wrote. Both passes must end with others + 2 rows.
    for (const int before : {0, 2}) {
        // A finished load moves its file to Loaded. The second pass moves it back to offer the
        // same rows again; its name there may differ, so the expected message begins only at
        // ".tsv".
        if (before)    // As after a restore.
            for (const QFileInfo& file : QDir(TariffFolder() + "/Loaded").entryInfoList(QDir::Files))
                QFile::rename(file.filePath(), TariffFolder() + '/' + file.fileName());
        else
            Offer("BasicPremium 814.tsv", rates);
        TfrmSchemawright window(*db, Money::FromText(Database::Version), {});
        window.show();
        // Qt gives shortcuts only to an active window, so the window is activated and the waiting
        // events are handled before the key is pressed.
        window.activateWindow();
        QApplication::processEvents();
        PressButton(Qt::Key_S);
        EXPECT_THAT(answers.said.join('\n').toStdString(),
                    HasSubstr(QString(".tsv: 2 rows in place of %1\n\nDo you want to load these rates?").arg(before).toStdString()));
        EXPECT_EQ(answers.said.last(), QString("Successfully upgraded to version - ") + Database::Version);
        EXPECT_FALSE(window.isVisible());
        EXPECT_EQ(db->Int("select count(*) from BasicPremium"), others + 2);
        // No file may be left waiting, or the next load would take it again.
        EXPECT_EQ(TariffFiles(), QStringList());
    }
    EntityModule policy(*db, Policy());
    // With the rate for age 40, 60 less 2 % is 58.80, less 1 is 57.80, and 200 thousands of that
    // make 11,560. The rate for age 41 would give 11,756.
    Enter(policy, "1", {2026, 6, 10});
    // 60 a thousand, less 2 % for the yearly mode and 1 for the sum.
    EXPECT_EQ(policy.Set().Current().Amount("SuggestedPremium"), Money(11'560));
}

TEST_P(TariffLoad, OneErrorLoadsNothing)
{
    // This correct file stays in the folder through all the cases. It shows that one bad file
    // holds back a good one, and it supplies the earlier rows that the BasicPremium_again.tsv
    // cases collide with.
    Offer("BasicPremium.tsv", rates);
    const QStringList before = AllCells(*db);
    // Each case has a file name, its content and a part of the expected message. Lines are counted
    // from the header as 1. A file belongs to the table whose name it begins with, and
    // BasicPremiumAnnuity.tsv must not be taken for BasicPremium. In the case of plan 114 the row
    // from 2014 has no end date, so it still runs when the one from 2020 begins. The zero bytes
    // are added as a QByteArray because a plain literal would end at the first of them.
    const std::tuple<QString, QByteArray, std::string> cases[] = {
        {"Loyalty.tsv", "PlanInternalNo\tRate\n814\t1\n815\t1,234.50", "Loyalty.tsv, line 3, Rate: \"1,234.50\" is no number"},
        {"Loyalty.tsv", "PlanInternalNo\tRate\n814\t", "line 2, Rate: the value is missing"},
        {"Loyalty.tsv", "Rate\n1", "line 1, PlanInternalNo: the column is missing"},
        {"Loyalty.tsv", "PlanInternalNo\tRate\n9999\t1", "line 2, PlanInternalNo: \"9999\" is not in InsurancePlan"},
        {"Loyalty.tsv", "PlanInternalNo\tRates\n814\t1", "Loyalty.tsv, line 1, Rates: Loyalty has no such column"},
        {"Loyalty.tsv", "PlanInternalNo\tRate\n", "Loyalty.tsv, line 1: no rows follow"},
        {"Loyalty.tsv", "PlanInternalNo,Rate\n814,1", "Nothing was loaded.\n\nLoyalty.tsv, line 1: tabs must separate the cells"},
        {"BasicPremium_again.tsv", "PlanInternalNo\tAge\tTerm\tAmount\n814\t40\t20\t60", "line 1, PremiumPayingTerm: the column is missing"},
        {"BasicPremium_again.tsv", QByteArray(rates).replace("20\t61", "\t61"), "line 3, PremiumPayingTerm: the value is missing"},
        {"Loyalty.tsv", "PK\3\4" + QByteArray(9, 0), "Loyalty.tsv is no text file"},
        {"InsurancePlan.tsv", "PlanInternalNo\tMinSA\n9999\t1", "\"9999\" is not in InsurancePlan"},
        {"BasicPremium_again.tsv", QByteArray(rates).replace("60.00", "70"), "BasicPremium_again.tsv, line 2: an earlier row is for the same case"},
        {"CommissionRate.tsv", "PlanInternalNo\tMode\tPercentage\tFromTerm\tToTerm\tFromPolicyYear\tToPolicyYear\n14\tX\t2\t1\t99\t1\t99",
         "line 2, Mode: \"X\" is not in Y, H, Q, M, S, E, P"},
        {"Mode.tsv", "PlanInternalNo\tMode\n14\th", "line 2, Mode: \"h\" is not in Y, H, Q, M, S, E, P"},
        {"CommissionRate.tsv", "PlanInternalNo\tPercentage\n14\t2", "line 1, Mode: the column is missing"},
        {"Bonus.tsv", "BonusType\tValuationOn\tRate\nE1\t2026-03-31\t44", "line 2, BonusType: \"E1\" is not in InsurancePlan"},
        {"Bonus.tsv", "BonusType\tValuationOn\tRate\n2\t2062-03-31\t44", "line 2, ValuationOn: the date lies ahead"},
        {"Bonus.tsv", "BonusType\tValuationOn\tDocFrom\tDocTo\tRate\n2\t2026-03-31\t2014-04-01\t2015-03-31\t44", "Leave DocFrom and DocTo empty"},
        {"PlanServiceTax.tsv", "PlanInternalNo\tTax\n814\t4.5", "line 1, ToDuration: the column is missing"},
        {"Surrender.tsv", "FactorTable\tPolicyTerm\tSurrenderFactor\n1A\t20\t30", "line 1, Duration: the column is missing"},
        {"RiderPremium.tsv", "PlanInternalNo\tRiderInternalNo\tAge\tRate\n814\t11\t\t2", "line 2, Age: the value is missing"},
        {"RiderPremium.tsv", "PlanInternalNo\tRiderInternalNo\tAge\tPremiumPayingTerm\tRate\n814\t11\t40\t9\t2",
         "line 1, Term: the column is missing"},
        {"BasicPremiumAnnuity.tsv", "PlanInternalNo\tAge\tMode\tRate\n810\t60\tY\t70", "line 1, AnnuityOptionInternalNo: the column is missing"},
        {"Loyalty.tsv", "PlanInternalNo\tMinimumYear\tMaximumYear\tRate\n814\t20\t9\t1", "line 2, MaximumYear: the range ends before it begins"},
        {"TermRider.tsv", "PlanInternalNo\tTerm\tTermRiderRate\n113\t9\t2\n113\t9\t3", "line 3: an earlier row is for the same case"},
        {"BasicPremium114.tsv",
         "PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tStartDate\tAmount\n114\t40\t20\t20\t2014-01-01\t60\n"
         "114\t40\t20\t20\t2020-02-01\t70",
         "line 3: an earlier row is for the same case, and their dates overlap"},
        {"DatabaseUser.tsv", "UserName\nme", "DatabaseUser.tsv: the name doesn't begin with that of a rate table"},
    };
    for (const auto& [name, content, error] : cases) {
        Offer(name, content);
        EXPECT_THAT(Load(), HasSubstr(error));
        // A refused file stays in the folder, so it is removed here, or its error would turn up in
        // the next case too.
        QFile::remove(TariffFolder() + '/' + name);
    }
    // Only the correct BasicPremium.tsv is left, so this load gets as far as the question. After
    // the no, as after all the refusals, every cell must be as it was.
    answers.yes = false;
    EXPECT_EQ(Load(), "stopped");
    EXPECT_EQ(Difference(AllCells(*db), before), "");
}

TEST_P(TariffLoad, TellsAllErrorsAtOnce)
{
    Offer("Loyalty.tsv", "PlanInternalNo\tRate\n814\tten\n9999\t1\n815\n814\t2\n814\t3");
    Offer("Mode.tsv", "PK\3\4" + QByteArray(9, 0));
    EXPECT_THAT(Load(), testing::AllOf(HasSubstr("line 2, Rate"), HasSubstr("line 3, PlanInternalNo"), HasSubstr("line 4: there are 1 cells"),
                                       HasSubstr("line 6: an earlier row"), HasSubstr("Mode.tsv is no text file")));
}

TEST_P(TariffLoad, NamesThePlanUnderWhichSharedRatesBelong)
{
    // Rates under the wrong plan are no error: the load names the right place in its question and
    // goes on if told to. The no ends it there, so the question is the last message.
    answers.yes = false;
    Offer("BasicPremiumAnnuity.tsv", "PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tRate\n189\t60\t1\tY\t70\n810\t60\t1\tY\t70");
    // Age may be empty in this table, as for plan 1221; in RiderPremium the same gap is refused.
    Offer("AnnuityCashOption.tsv", "PlanInternalNo\tMode\tDefermentPeriod\tAge\tRate\n122\tY\t20\t40\t25\n1221\tY\t20\t\t5");
    Offer("SurrenderGsv.tsv", "PlanInternalNo\tTerm\tYear\tRate\n815\t20\t3\t30");
    Offer("BasicPremium.tsv", "PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tAmount\n818\t40\t20\t20\t70\n814\t40\t20\t20\t70");
    // Rider 11 belongs under 814, so both its row without a plan and the one under 836 are wrong.
    // Rider 3 is wrong under 815, and rider 10 under 904. Riders 7 and 9 are already in their
    // places and must not be mentioned.
    Offer("RiderPremium.tsv",
          "PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\n\t11\t40\t9\t9\t1\n836\t11\t40\t9\t9\t1\n815\t3\t40\t9\t9\t1\n"
          "\t7\t40\t9\t9\t1\n903\t9\t40\t9\t9\t1\n904\t10\t40\t9\t9\t1");
    EXPECT_EQ(Load(), "stopped");
    EXPECT_THAT(answers.said.last().toStdString(),
                testing::AllOf(HasSubstr("BasicPremiumAnnuity.tsv: plan 189 takes its rates from plan 810"),
                               HasSubstr("SurrenderGsv.tsv: plan 815 takes its rates from plan 814"),
                               HasSubstr("BasicPremium.tsv: plan 818 takes its rates from the table AnnuityCashOption, plan 812"),
                               HasSubstr("RiderPremium.tsv: the rates of rider 11 belong under plan 814"),
                               HasSubstr("RiderPremium.tsv: the rates of rider 3 belong in rows without a plan"),
                               HasSubstr("RiderPremium.tsv: the rates of rider 10 belong under plan 903"), testing::Not(HasSubstr("plan 810 takes")),
                               testing::Not(HasSubstr("plan 122 takes")), testing::Not(HasSubstr("under plan 836")),
                               testing::Not(HasSubstr("rider 7")), testing::Not(HasSubstr("rider 9"))));
}

TEST_P(TariffLoad, NamesFilesThatItPassesOver)
{
    Offer("BasicPremium 836.csv", "PlanInternalNo,Amount\n836,1");
    // A file that is passed over is no refusal, but the user must hear its name.
    EXPECT_EQ(Load(), "");
    EXPECT_THAT(answers.said.join('\n').toStdString(), HasSubstr("BasicPremium 836.csv"));
    // A new bonus type may come together with the plan that has it, and a plan's modes are a mere list.
    Offer("Bonus.tsv", "BonusType\tValuationOn\tRate\nE1\t2026-03-31\t44");
    // Without this file the bonus type E1 would be refused, as in OneErrorLoadsNothing. The check
    // must therefore look at the other waiting files as well as at the table.
    Offer("InsurancePlan.tsv", "PlanInternalNo\tBonusType\n14\tE1");
    Offer("Mode.tsv", "PlanInternalNo\tMode\t\t\n14\tY\t\t\n14\tH\t\t");    // with the empty columns that a spreadsheet leaves
    EXPECT_EQ(Load(), "");
    EXPECT_EQ(db->Int("select count(*) from Bonus where BonusType = 'E1'"), 1);
    EXPECT_EQ(db->Int("select count(*) from Mode where PlanInternalNo = 14"), 2);
}

TEST_P(TariffLoad, ReplacesByOwnerUpdatesPlansAndTaxesDuesAnew)
{
    EntityModule policy(*db, Policy());
    Enter(policy, "1", {2026, 6, 10});
    // The policy must be saved before the load, so that there are dues whose tax can be worked out
    // anew.
    policy.FormSave();
    const int bonuses = db->Int("select count(*) from Bonus");
    db->Run("update Company set BonusVestedUpto = :day where CompanyShortName = 'LIC'", {{"day", QDate(2024, 3, 31)}});
    // Asking before the load matters: a date remembered from here would show up in the same check
    // afterwards.
    EXPECT_EQ(plans::VestedUpTo(), QDate(2024, 3, 31));
    Offer("Bonus.tsv", "BonusType\tValuationOn\tRate\n2\t2026-03-31\t44");
    Offer("InsurancePlan.tsv", "PlanInternalNo\tSurrenderTable\n14\t1A");
    Offer("PlanServiceTax.tsv",
          "PlanInternalNo\tStartDate\tFromDuration\tToDuration\tFromPremiumPayingTerm\tToPremiumPayingTerm\tTax\n814\t2000-01-01\t1\t99\t0\t99\t7");
    EXPECT_EQ(Load(), "");
    // One more row than before means that the new valuation was added and the earlier ones were
    // kept.
    EXPECT_EQ(db->Int("select count(*) from Bonus"), bonuses + 1);
    EXPECT_EQ(db->Date("select max(BonusVestedUpto) from Company"), QDate(2026, 3, 31)) << "or the new rate counts for nobody";
    EXPECT_EQ(plans::VestedUpTo(), QDate(2026, 3, 31)) << "as in a program that is still open";
    // The file gives no PlanNo, so "14" in front of "1A" shows that the plan's row was updated and
    // not replaced.
    EXPECT_EQ(db->Value("select PlanNo || SurrenderTable from InsurancePlan where PlanInternalNo = 14"), "141A");
    // The minimum is taken over all dues, so even one left at a lower tax would fail.
    EXPECT_EQ(db->Amount("select min(ServiceTax) from PremiumDue"), Money(7));
    EXPECT_EQ(answers.said.last(), "The rates were loaded");

    // The first load ended with the bare message. Once a plan has a stored return, new rates must
    // also remind the user to update it.
    Put(*db, "PlanReturn", {{"PlanReturnInternalNo", 1}, {"PlanInternalNo", 814}, {"Age", 30}, {"Term", 20}, {"IRR", 4}});
    Offer("Bonus.tsv", "BonusType\tValuationOn\tRate\n2\t2026-03-31\t45");
    EXPECT_EQ(Load(), "");
    EXPECT_TRUE(answers.said.last().contains("Update Return")) << "the list tells which plans yield most";
}

// The page for the user and the program must name the same tables and columns.
TEST(TariffPage, NamesEveryTableWithItsColumns)
{
    const QStringList lines = QString(FileContent(SOURCE_FOLDER "/docs/tariff.md")).split('\n');
    for (const RateTable& table : RateTables()) {
        // The closing backtick keeps BasicPremium from finding the line of BasicPremiumAnnuity. If
        // no line matches, value(0) gives an empty string, and the check below names the table.
        const QString line = lines.filter("| `" + table.name + "` |").value(0);
        EXPECT_FALSE(line.isEmpty()) << qPrintable(table.name);
        // Key columns need no mention, and a table whose rates are empty needs only its line.
        for (const ColumnInfo& column : Schema::Get().Find(table.name)->columns)
            if (!column.key && !table.rates.isEmpty()) {
                EXPECT_THAT(line.toStdString(), HasSubstr(column.name.toStdString()));
            }
    }
}
