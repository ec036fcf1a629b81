/*
 * Checks the stored yields of plans, the comparison of computed figures with reference files, and
 * the tables and graph shown for a plan. Rebuilding replaces the PlanReturn rows of a plan, and
 * saving a plan's details triggers it when a default changes on which the yields rest. Tests write
 * their own rows straight into the database where the expected figures depend on them. The tariff
 * is held in memory, so rates altered after they were used have to be followed by ForgetTariff.
 */
#include "quotations/PlanReturns.h"
#include "lines/Price.h"
#include "platform/system/Files.h"
#include "quotations/QuotationBook.h"
#include "quotations/glance/PlanDetails.h"
#include "quotations/glance/PlanTables.h"
#include <QTemporaryDir>
#include <cmath>

class PlanReturns : public QuotationBook {
protected:
    // Counts the stored yields of one plan; 0 means that none were built or that the plan was left
    // without them.
    int RowsOf(int plan) { return db->Int("select count(*) from PlanReturn where PlanInternalNo = :plan", {{"plan", plan}}); }
};
BOTH_ENGINES(PlanReturns);

TEST_P(PlanReturns, APlanIsRebuiltWholeOrNotAtAll)
{
    // These two rows stand for earlier results. Whether they are still there shows if a rebuild
    // touched the plan.
    Put(*db, "PlanReturn", {{"PlanReturnInternalNo", 9'000'001}, {"PlanInternalNo", 14}});
    Put(*db, "PlanReturn", {{"PlanReturnInternalNo", 9'000'002}, {"PlanInternalNo", 816}});
    EXPECT_EQ(RebuildPlanReturns({815}), std::set<QString>{"815"}) << "it has no rates yet";
    LoadRates();
    // The rebuild is stopped on its way, and the old row of plan 816 must still be there, neither
    // deleted nor joined by new ones.
    answers.cancelAt = 1;
    EXPECT_EQ(RefusalOf([] { RebuildPlanReturns({816}); }), "stopped");
    EXPECT_EQ(RowsOf(816), 1);
    answers.cancelAt = 101;
    RebuildPlanReturns({});
    // The result names the plans that could not be built, so an empty set means that both were.
    // The rows of 14 and 816 remain, as neither an empty list nor other plans concern them.
    EXPECT_EQ(RebuildPlanReturns({817, 904}), std::set<QString>());
    EXPECT_EQ(RowsOf(14) + RowsOf(816), 2);

    // A single premium yields what makes it grow to the maturity amount.
    RecordSet rows(*db, "select * from PlanReturn where PlanInternalNo = 817 and Age = 30 and Term = 15 order by FromSA");
    rows.Open();
    // The checks below read the first two bands, so a single row has to end the test here.
    ASSERT_GT(rows.Count(), 1);
    EXPECT_EQ(rows.At(0).Text("Mode"), "P");
    // A band ends one step of the sum assured below the start of the next, so no sum that can be
    // sold falls between them. The last band has no upper end.
    EXPECT_EQ(rows.At(0).Amount("ToSA"), rows.At(1).Amount("FromSA") - plans::FindPlan(817)->GetMultipleOf());
    EXPECT_TRUE(rows.At(rows.Count() - 1).Value("ToSA").isNull());
    const lines::PlanLine line = lines::Priced(ReturnCase(817, 30, 15, 1, "P", rows.At(0).Amount("FromSA")));
    // One payment grows for 15 years: if it doubled, the yield would be 100 * (2^(1/15) - 1),
    // about 4.73 percent. The dot in 1. matters, because 1 / 15 in whole numbers is 0.
    EXPECT_NEAR(rows.At(0).Amount("IRR").ToDouble(), 100 * (std::pow(line.MaturityAmount.ToDouble() / line.Premium.ToDouble(), 1. / 15) - 1), 0.001);

    // Plan 847 is sold from a crore on, and has that one band.
    BuildPlanReturns(847);
    EXPECT_GT(RowsOf(847), 0);
    // Both counts being equal proves that no row of the plan has another band.
    EXPECT_EQ(RowsOf(847), db->Int("select count(*) from PlanReturn where PlanInternalNo = 847 and FromSA = :crore and ToSA is null",
                                   {{"crore", QVariant::fromValue(Money(1'00'00'000))}}));
}

TEST_P(PlanReturns, TheReferenceCheckWritesOnlyTheCasesThatDisagree)
{
    LoadRates();
    db->Run("delete from CommissionRate");
    const lines::PlanLine line = lines::Priced(ReturnCase(814, 30, 20, 20, "Y", 2'00'000));
    // Builds one line of a reference file: age, mode, two terms, sum, premium and yield, then the
    // remaining figures. The sum comes last among the parameters because it has a default, though
    // it stands before the premium in the text.
    const auto reference = [&](Money premium, Money yield, const char* sum = "2,00,000") {
        return QString("30 - yly - 20 - 20 - %3 - %1 - %2 - 0 - 0 - 0 - x - 0\r\n").arg(premium.ToText(), yield.ToText(), sum).toUtf8();
    };
    const Money yield = *CalcCaseYield(line);
    const QTemporaryDir folder;
    // Three cases: a yield 0.01 off passes as equal, -1.5 is a difference, and the one at
    // 10,00,000 is not counted however wrong its figures are. That leaves 1.
    ReplaceFile(folder.filePath("Plan814.txt"), reference(line.Premium, yield + 0.01) + reference(line.Premium, -1.5) + reference(1, 1, "10,00,000"));
    EXPECT_EQ(ComparePlanResults(814, folder.path()), 1);
    const QString premium = line.Premium.ToText();
    // The result puts the reference figure first and the computed one in brackets, with an X where
    // they disagree. The doubled dash is the separator followed by the minus sign of -1.50.
    EXPECT_TRUE(
        FileContent(folder.filePath("Plan814Result.txt")).startsWith(("30-Y-20-20-200000-" + premium + '(' + premium + ")--1.50(X").toUtf8()));
    // A term that is no number stops the comparison, and the refusal quotes the line from that
    // place on.
    ReplaceFile(folder.filePath("Plan814.txt"), QByteArray("30-Yly-twenty-20"));
    EXPECT_EQ(RefusalOf([&] { ComparePlanResults(814, folder.path()); }), "twenty-20");
}

TEST_P(PlanReturns, TheReferenceCheckComparesEachOfTheSixFigures)
{
    LoadRates();
    const QTemporaryDir folder;
    const auto differing = [&](int plan, const QStringList& cases) {
        ReplaceFile(folder.filePath(QString("Plan%1.txt").arg(plan)), cases.join('\n').toUtf8());
        return ComparePlanResults(plan, folder.path());
    };
    // Puts the six figures into the layout of the file, where an "x" stands between the fifth and
    // the sixth.
    const auto referenceOf = [](const QStringList& figures) { return "30-Yly-20-20-200000-" + (figures.mid(0, 5) << "x" << figures[5]).join('-'); };
    // Run once with figures that are wrong on purpose, only to read the computed ones from the
    // result file.
    ASSERT_EQ(differing(814, {referenceOf({"1", "99", "1", "1", "1", "1"})}), 1);
    QStringList figures;    // as the program computes them: "99.00(X4.56)"
    // The first five fields describe the case and are skipped. Of "99.00(X4.56)" the part after
    // the bracket is "X4.56)", and without the X and the closing bracket 4.56 is left.
    for (const QString& field : QString(FileContent(folder.filePath("Plan814Result.txt"))).trimmed().split('-').mid(5))
        figures << field.section('(', 1).remove('X').remove(')');
    ASSERT_EQ(figures.size(), 6);
    // If two figures were equal, a comparison that mixed them up would go unnoticed.
    EXPECT_EQ(QSet<QString>(figures.begin(), figures.end()).size(), 6) << qPrintable(figures.join(' '));
    EXPECT_EQ(differing(814, {referenceOf(figures)}), 0);
    // One figure at a time is replaced by 77. Exactly one X must appear, so each figure is
    // compared by itself and the other five still agree.
    for (int i = 0; i < 6; ++i) {
        QStringList other = figures;
        other[i] = "77";
        EXPECT_EQ(differing(814, {referenceOf(other)}), 1) << i;
        EXPECT_EQ(FileContent(folder.filePath("Plan814Result.txt")).count('X'), 1) << i;
    }
    // Plan 186 is compared at 1,00,000 only.
    EXPECT_EQ(differing(186, {"30-Yly-20-20-100000-1-1-1-1-1-x-1", "30-Yly-20-20-200000-1-1-1-1-1-x-1"}), 1);
}

TEST_P(PlanReturns, OnlyADefaultThatTheyRestOnRebuildsThem)
{
    LoadRates();
    db->Run("delete from Loyalty");    // A declared rate would go before the default.
    // The rows were deleted behind the back of the tariff in memory, which has to be read again.
    plans::ForgetTariff();
    glance::PlanDetails plan(*db);
    plan.FormShowRecord(816);
    plan.Description("MAR")["Description"] = QByteArray("<p>text</p>");
    // Opened but left empty, so it must not be stored: the count of descriptions other than
    // English stays at 1.
    plan.Description("GUJ");
    // The length of 6 is given because the bytes contain a zero, at which a plain C string would
    // end.
    const QByteArray picture("\x89PNG\0\xff", 6);    // no text
    plan.Set().Current()["PlanImage"] = picture;
    plan.Set("PlanFeature").Add()["FeatureInternalNo"] = 1;
    plan.FormSave();
    // Texts, a picture and a feature do not enter into the yield, so saving them builds no rows.
    EXPECT_EQ(RowsOf(816), 0);
    EXPECT_EQ(db->Int("select count(*) from PlanDescription where PlanInternalNo = 816 and Language <> 'ENG'"), 1);
    EXPECT_EQ(db->Value("select PlanImage from InsurancePlan where PlanInternalNo = 816").toByteArray(), picture);
    // Saves a loyalty rate as the plan's default and returns the best yield after it. The query
    // names no plan, as only plan 816 gets rows in this test.
    const auto yieldWith = [&](int loyalty) {
        plan.Set("PlanDefaultValue").Current()["LoyaltyBasedOn"] = "S";
        plan.Set("PlanDefaultValue").Current()["LoyaltyAmount"] = loyalty;
        plan.FormSave();
        return db->Amount("select max(IRR) from PlanReturn where Age = 30 and Term = 12");
    };
    const Money low = yieldWith(201);
    // A higher loyalty rate must raise the yield, which shows that the save rebuilt the rows and
    // did not keep those for 201.
    EXPECT_GT(yieldWith(600), low);
    // The feature was saved with the plan above, so adding it once more is refused.
    plan.Set("PlanFeature").Add()["FeatureInternalNo"] = 1;
    EXPECT_EQ(RefusalOf([&] { plan.FormSave(); }), "The plan has this feature already");
}

TEST_P(PlanReturns, NewLinesStartWithThePlansDefaults)
{
    glance::PlanDetails plan(*db);
    // A new line is made on each call, so it shows the defaults as they are stored at that moment.
    const auto lineOf = [](int planNo) {
        lines::PlanLine line;
        lines::ChoosePlan(line, planNo);
        return line;
    };
    plan.FormShowRecord(835);
    const Row defaults = plan.Set("PlanDefaultValue").Current();
    defaults["UsualFund"] = 4;
    // The refusal comes on assignment, and the valid value set next is the one that gets saved.
    EXPECT_EQ(RefusalOf([&] { defaults["UsualGrowth"] = Money(100); }), "Growth is out of range");
    defaults["UsualGrowth"] = Money(6);
    plan.FormSave();
    EXPECT_EQ(lineOf(835).FundInternalNo, 4);
    EXPECT_EQ(lineOf(835).AnnualReturn, 6);
    db->Run("update PlanNAVReturn set AnnualReturn = 9 where PlanInternalNo = 835");    // by a quotation
    plan.FormShowRecord(835);
    EXPECT_EQ(plan.Set("PlanDefaultValue").Current().Amount("UsualGrowth"), 9);
    // Showing a growth that was changed elsewhere must not count as an edit of the plan.
    EXPECT_FALSE(plan.Changed());

    plan.FormShowRecord(189);
    // One more than the present option is sure to differ from it, whatever the plan starts with.
    const int another = lineOf(189).AnnuityOptionInternalNo + 1;
    plan.Set("PlanDefaultValue").Current()["AnnuityOptionInternalNo"] = another;
    plan.FormSave();
    EXPECT_EQ(lineOf(189).AnnuityOptionInternalNo, another);
}

TEST_P(PlanReturns, AWithdrawnPlanHasNone)
{
    LoadRates();
    glance::PlanDetails plan(*db);
    plan.FormShowRecord(816);
    // Each call passes another amount, so that there is a change on which the yields rest.
    const auto save = [&](int loyalty) {
        plan.Set("PlanDefaultValue").Current()["LoyaltyAmount"] = loyalty;
        plan.FormSave();
    };
    // A plan that expires on the day it starts is no longer sold, and the save leaves it without
    // rows. Without an expiry date the next save builds them.
    db->Run("update InsurancePlan set ExpiryDate = StartDate where PlanInternalNo = 816");
    save(300);
    EXPECT_EQ(RowsOf(816), 0);
    db->Run("update InsurancePlan set ExpiryDate = null where PlanInternalNo = 816");
    save(400);
    EXPECT_GT(RowsOf(816), 0);
}

TEST_P(PlanReturns, ThePlansTablesSortItsRatesIntoBands)
{
    // A bonus type of its own ties the plan to the rows entered here.
    db->Run("update InsurancePlan set BonusType = 'T' where PlanInternalNo = 814");
    db->Run("delete from CommissionRate");
    // The counter is shared by all the rows below and raised before each use, so no key occurs
    // twice.
    int key = 9'000'000;
    const auto bonus = [&](int revision, int year, int fromTerm, int toTerm, int fromSum, QDate from, QDate to, int rate) {
        Put(*db, "Bonus",
            {{"BonusInternalNo", ++key},
             {"BonusType", "T"},
             {"Revision", revision},
             {"ValuationOn", QDate(year, 3, 31)},
             {"FromTerm", fromTerm},
             {"ToTerm", toTerm},
             {"SumAssuredFrom", fromSum},
             {"DocFrom", from},
             {"DocTo", to},
             {"Rate", rate}});
    };
    bonus(0, 2015, 0, 15, 1, {2014, 4, 1}, {2014, 12, 31}, 38);
    bonus(0, 2015, 16, 99, 1, {2014, 4, 1}, {2014, 12, 31}, 48);
    bonus(0, 2016, 0, 20, 1, {2015, 4, 1}, {2015, 12, 31}, 40);
    bonus(0, 2001, 0, 99, 1, {2000, 4, 1}, {2000, 12, 31}, 70);    // Before the plan's time.
    bonus(1, 2005, 11, 99, 25'001, {2003, 1, 1}, {2003, 12, 31}, 5);
    bonus(1, 2006, 21, 99, 50'001, {2003, 4, 1}, {2003, 9, 30}, 2);
    bonus(1, 2007, 0, 99, 1, {1900, 1, 1}, {2001, 12, 31}, 9);    // "From the beginning", but the plan is younger.
    for (const auto& [from, to, year, percent] : {std::tuple{1, 1, 1, 2}, {10, 20, 1, 25}, {10, 20, 2, 7}, {10, 20, 4, 5}})
        Put(*db, "CommissionRate",
            {{"CommissionRateInternalNo", ++key},
             {"PlanInternalNo", 814},
             {"Mode", "Y"},
             {"FromTerm", from},
             {"ToTerm", to},
             {"FromPolicyYear", year},
             {"ToPolicyYear", 99},
             {"Percentage", percent}});
    glance::PlanDetails details(*db);
    details.FormShowRecord(814);
    const Row plan = details.Set().Current();
    const auto texts = [](const glance::PlanTable& table) {
        QStringList rows;
        for (const QVariantList& row : table.rows) {
            QStringList cells;
            for (const QVariant& cell : row) cells << (cell.typeId() == qMetaTypeId<Money>() ? cell.value<Money>().ToText() : cell.toString());
            rows << cells.join('|');
        }
        return rows;
    };
    // The newest year comes first, and a year is written only in its first row. The months are
    // those of DocFrom and DocTo, and an upper term of 99 reads "Above". The rows of revision 1 do
    // not appear here.
    EXPECT_EQ(texts(glance::BonusHistory(plan)), QStringList({"2016|4|12|0-20||40", "2015|4|12|0-15||38", "|4|12|16-Above||48"}));
    // Rates that apply together are added: above 50,000 the 5 and the 2 make 7 in the one column
    // that both rows cover. The first band ends at 50,000 because the second row begins at 50,001.
    EXPECT_EQ(texts(glance::RevisionaryBonus(plan)), QStringList({"2003|25001-50000|5|5|5|5|5|5||", "|50001 & Above|5|7|5|5|5|5||"}));
    // The row that begins latest wins: 25 from the first year, 7 from the second and 5 from the
    // fourth, although all of them run to year 99.
    EXPECT_EQ(texts(glance::Commission(plan)), QStringList("10 and above years|25|7|5"));
    db->Run("delete from CommissionRate where FromPolicyYear = 4");
    db->Run("update CommissionRate set ToPolicyYear = null, FromTerm = null, ToTerm = null");
    // With the row from year 4 gone, the 7 of the second year must carry on into the last column;
    // the rates in memory would still say 5.
    plans::ForgetTariff();
    EXPECT_EQ(texts(glance::Commission(plan)), QStringList("1 and above years|25|7|7")) << "an empty end is none";
    db->Run("delete from FinalAdditionalBonus");
    // An empty value stands for a band without a limit on that side.
    const QVariant open;
    for (const auto& [years, from, to, rate] : std::vector<std::tuple<int, QVariant, QVariant, int>>{{15, 1, 25'000, 10},
                                                                                                     {15, 25'001, 50'000, 20},
                                                                                                     {15, 50'001, 199'999, 30},
                                                                                                     {16, 0, 199'999.9999, 40},
                                                                                                     {16, 200'000, open, 50},
                                                                                                     {17, open, open, 60}})
        Put(*db, "FinalAdditionalBonus",
            {{"FinalAdditionalBonusInternalNo", ++key},
             {"FinalAdditionalBonusType", plan.Value("FinalAdditionalBonusType")},
             {"PremiumPaidFrom", years},
             {"SumAssuredFrom", from},
             {"SumAssuredTo", to},
             {"Rate", rate}});
    // For 15 years each row fills one column. For 16 the row up to 199,999.9999 covers three
    // columns and the open one the last. For 17 no sums are given, so the rate goes into the first
    // column.
    EXPECT_EQ(texts(glance::FinalAdditionalBonus(plan)), QStringList({"15||10|20|30|", "16||40|40|40|50", "17|60||||"}));
    const Chart graph = glance::BonusGraph(plan);
    QStringList bands;
    for (const Chart::Series& series : graph.series) bands << series.name;
    // The terms are cut wherever a bonus row begins or ends: 0-15, 16-99 and 0-20 together give
    // these three bands.
    EXPECT_EQ(bands, QStringList({"0-15", "16-20", "21-99"}));
    // The first group is the oldest year, 2015, and its second band, 16-20, takes the 48 of the
    // row for 16-99.
    EXPECT_EQ(graph.groups.at(0).values.at(1).amount, 48);
    glance::PlanDetails other(*db);
    other.FormShowRecord(189);
    // The rate equals the year in which the row ends, so the table itself tells which of the two
    // rows was used.
    for (const int year : {2015, 9999})
        Put(*db, "BasicPremiumAnnuity",
            {{"BasicPremiumAnnuityInternalNo", ++key}, {"PlanInternalNo", 810}, {"Age", 60}, {"Rate", year}, {"EndDate", QDate(year, 12, 31)}});
    EXPECT_EQ(texts(glance::BasicRates(other.Set().Current())), QStringList("60||||9999|")) << "plan 810 has them, without those that have ended";
    other.FormShowRecord(905);
    EXPECT_TRUE(texts(glance::BasicRates(other.Set().Current())).contains("40|10|1|1.69|3.72")) << "a woman's cancer cover costs more";
    // The contents are not compared here; these tables only have to come through for this plan
    // without an exception.
    for (const auto table : {glance::FinalAdditionalBonus, glance::LoyaltyAdditions, glance::BasicRates, glance::FundPrices}) table(plan);
    EXPECT_FALSE(glance::ServiceTaxes(plan).rows.empty());

    const QDate start = plan.Date("StartDate");
    bonus(0, 2011, 0, 20, 1, start, start, 30);    // Valued before the plan's time, but for the day on which it began.
    EXPECT_TRUE(texts(glance::BonusHistory(plan)).last().startsWith("2011|"));
    // Dates left empty do not limit the bonus, so it is shown for months 1 to 12. Terms from 0 to
    // 99 are no limit either, and their column stays blank.
    bonus(0, 2017, 0, 99, 1, {}, {}, 42);
    EXPECT_EQ(texts(glance::BonusHistory(plan)).first(), "2017|1|12|||42") << "it holds whenever a policy began";
}
