/*
 * Turns stored combinations into printed presentations and compares their words with the rows and
 * calculations behind them. A test finds a key by SQL, builds the report from a refreshed settings
 * record, lays it out and searches the resulting text. Two families are covered: the Optara ones,
 * whose lines are read with combinationLines.Load, and the older Quorvane ones, whose yearly
 * tables come from CalculateCombination. Several tests alter stored members or plan lines to see
 * the paper change, and write the former values back before they end.
 */
#include "clients/screens.h"
#include "core/LookUps.h"
#include "fixtures/SampleTest.h"
#include "lines/LineGrid.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/register/Register.h"
#include "platform/print/writers/Write.h"
#include "presentations/OfferBook.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/GoalCard.h"
#include "presentations/goals/GoalDialog.h"
#include "presentations/goals/GoalTest.h"
#include "presentations/goals/OlderCombination.h"
#include "support/Keys.h"
#include "support/Refusal.h"

using testing::HasSubstr;

namespace goals {
namespace {

// Carries a test from a stored key to searchable text: Older or OptaraKey finds the key, Presented
// makes the report and Printed flattens it into one line of words.
class Combinations : public sample::SampleTest {
protected:
    Combinations()
    {
        AddClientScreens(screens);
        AddGoalScreens(screens);
    }

    // Works as the settings form of a report does: FormRefresh sets up the record first, and only
    // then is the key put in, so that the other settings keep what the refresh gave them.
    print::Report Presented(const Entity& report, const QVariant& key)
    {
        EntityModule settings(db, report);
        settings.FormRefresh();
        // A Row is a handle on the record and no copy, so the key written here is seen by the
        // second Current() below.
        settings.Set().Current()["record"] = key;
        return settings.entity.report(settings.Set().Current());
    }

    // All its words, and a PDF of it for people to look at.
    static std::string Printed(const print::Report& report, const QString& name)
    {
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(report));
        // An unset PICTURES reads as an empty string and nothing is written. With PICTURES=/tmp/p
        // and the name optara-9 the file is /tmp/p/optara-9.pdf.
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty()) print::Write(pages, folder + '/' + name + ".pdf");
        QStringList words;
        for (const print::Page& page : pages.pages)
            for (const print::Item& item : page.items) words << item.text;
        // Each cell is an item of its own. Joining them with blanks and collapsing runs of white
        // space lets a test look for neighbouring cells as one phrase, such as "Risk Cover 40 70
        // ".
        return words.join(' ').simplified().toStdString();
    }

    // Takes the number of a plan and returns the key of the combination made for it, which is what
    // CalculateCombination and the Quorvane presentation want.
    int Older(int kind) { return db.Int("select CombinationInternalNo from Combination where CombinationPlanInternalNo = :kind", {{"kind", kind}}); }
    // Only combinations with a PlanMixInternalNo count here. The minimum makes the choice the same
    // on each call when there are several.
    int OptaraKey() { return db.Int("select min(BestCombinationInternalNo) from BestCombination where PlanMixInternalNo is not null"); }

    Answers answers;
    ScreenWindows screens;
};
BOTH_ENGINES(Combinations);

TEST_P(Combinations, EachIsPresentedWithItsNeedsAndLinesAndNothingIsStored)
{
    const QStringList before = CellsOf(db, *Schema::Get().Find("BestCombinationPlan"));
    // The grouping gives one row for each combination, however many needs it has. As A sorts
    // before L, a combination with needs of both kinds counts as a yearly one.
    RecordSet stored(db, "select c.BestCombinationInternalNo, c.CombinationPlanInternalNo, min(GoalName) as GoalName, "
                         "min(PaymentType) as PaymentType from BestCombination c "
                         "join BestCombinationNeed n on n.BestCombinationInternalNo = c.BestCombinationInternalNo group by 1, 2");
    stored.Open();
    // Without a minimum count the loop below could run over an empty set and pass without a single
    // check.
    ASSERT_GE(stored.Count(), 8);
    for (const Row& row : stored.Rows()) {
        const int key = row.Int("BestCombinationInternalNo");
        const std::string text = Printed(Presented(OptaraPresentation(), key), "optara-" + row.Text("CombinationPlanInternalNo"));
        EXPECT_THAT(text, HasSubstr(row.Text("GoalName").toStdString()));
        // Plan 9 is asked for first, as its row reads "Risk Cover" whatever its payment type is.
        const bool isCover = row.Int("CombinationPlanInternalNo") == 9;
        EXPECT_THAT(text, HasSubstr(isCover ? "Risk Cover" : row.Text("PaymentType") == "A" ? "Yearly" : "Lump Sum"));
        for (const lines::PlanLine& line : combinationLines.Load(key))
            EXPECT_THAT(text, HasSubstr(FormatAmount("#,0", line.SumAssured).toStdString()));
    }
    // Printing works out figures from the plan lines but must not write them back, so the cells
    // are compared once all the reports are made.
    EXPECT_EQ(Difference(CellsOf(db, *Schema::Get().Find("BestCombinationPlan")), before), "");
}

// Printed later, the table of members names the ages that the client has by then, as the head of each page does. A child's years are complete.
TEST_P(Combinations, ItsMembersAreAsOldAsTheHeadOfThePageSays)
{
    const int key = db.Int("select BestCombinationInternalNo from BestCombination where CombinationPlanInternalNo = 10");
    const QDate born = db.Value("select m.BirthDate from BestCombinationMember c join Member m on m.MemberInternalNo = c.MemberInternalNo "
                                "where c.BestCombinationInternalNo = :key and c.Relationship = 'C'",
                                {{"key", key}})
                           .toDate();
    const int age = GetAgeOnDate(false, born, day) + 2;
    // Eight months after a birthday, complete years and the nearest birthday differ. For a child
    // of 5 today, age is 7 and the clock stands 92 months after the birth: 7 complete years,
    // though 8 would be nearer.
    const ClockAt later{born.addMonths(12 * age + 8)};
    const std::string text = Printed(Presented(OptaraPresentation(), key), "optara-ages");
    // The blank after the age keeps a 7 from matching the beginning of 70 or more.
    EXPECT_THAT(text, HasSubstr(QString("%1 %2 ").arg(born.toString("dd/MM/yyyy")).arg(age).toStdString()));
    EXPECT_THAT(text, HasSubstr(QString("Age %1 Yrs").arg(age).toStdString()));
}

// It is no amount that anybody would be paid when the policies have ended.
TEST_P(Combinations, FreeInsuranceIsPresentedAsCoverFromTheFirstYearToTheLast)
{
    const int key = db.Int("select BestCombinationInternalNo from BestCombination where CombinationPlanInternalNo = 9");
    const lines::PlanLine line = combinationLines.Load(key).front();
    // The age is counted at the DOC of the line and not today, so it stays right however old the
    // combination is. An age of 40 and a term of 30 must print as "40 70".
    const int age = GetAgeOnDate(true, line.HolderBirthDate, line.DOC);
    EXPECT_THAT(Printed(Presented(OptaraPresentation(), key), "optara-cover"),
                HasSubstr(QString("Risk Cover %1 %2 ").arg(age).arg(age + line.Term).toStdString()));
}

TEST_P(Combinations, NeedsAndMembersSpeakTheLanguageOfThePresentation)
{
    EntityModule settings(db, OptaraPresentation());
    settings.FormRefresh();
    const Row chosen = settings.Set().Current();
    chosen["record"] = OptaraKey();
    chosen["language"] = "MAR";
    const std::string text = Printed(settings.entity.report(chosen), "optara-marathi");
    // The text was made before this line, so the check below still reads the Marathi print.
    chosen["language"] = "ENG";
    EXPECT_THAT(text, testing::Not(testing::AnyOf(HasSubstr("Need Name"), HasSubstr("Lump Sum"), HasSubstr("Birth Date"))));
}

// The presentation has its own engine, which must show the years that the goal has promised.
TEST_P(Combinations, ThePresentationShowsTheIncomeThatTheGoalWasAskedFor)
{
    // Goal, first age, last age and yearly amount. The income may lie above the amount, but below
    // 106 percent of it for goal 1 (3,18,000) and 140 percent for goal 10 (1,40,000).
    const std::tuple<int, int, int, Money> cases[]{{1, 58, 68, 3'00'000}, {10, 18, 24, 1'00'000}};
    for (const auto& [goal, from, to, amount] : cases) {
        std::vector<illustration::Line> lines;
        for (const auto& line : combinationLines.Load(
                 db.Int("select BestCombinationInternalNo from BestCombination where CombinationPlanInternalNo = :goal", {{"goal", goal}})))
            lines.push_back({line});
        // Counting the years shows a gap that the comparisons can't: from 58 to 68 there must be
        // 11 rows, from 18 to 24 there must be 7.
        int years = 0;
        for (const illustration::YearRow& year : illustration::Illustrate(lines, {.MaturityInstallment = true}).Years)
            if (year.Age >= from && year.Age <= to) {
                ++years;
                const Money income = goal == 1 ? year.CashInHand : year.LicReturn;    // What a child takes later has earned interest.
                EXPECT_TRUE(income >= amount && income < Percent(amount, goal == 1 ? 106 : 140))
                    << goal << ' ' << year.Age << ' ' << income.ToDouble();
            }
        EXPECT_EQ(years, to - from + 1) << goal;
    }
}

TEST_P(Combinations, AnOlderRetirementNeedsMoreEachYear)
{
    const CombinationTables tables = CalculateCombination(Older(1));
    EXPECT_EQ(tables.deferment.back().Age, 54);
    // The rows are indexed below, so a shorter table has to end the test here.
    ASSERT_GE(tables.annuity.size(), 10u);
    EXPECT_EQ(tables.annuity[0].ActualRequired, 2'00'000);
    // The need grows by 3 percent a year, compounded: 2,00,000 * 1.03 * 1.03 = 2,12,180 in the
    // third row. The printed report must show the same figure.
    EXPECT_EQ(tables.annuity[2].ActualRequired, 2'12'180);
    EXPECT_GT(tables.deferment[0].TaxSaved, 0);
    for (const CombinationYear& year : tables.annuity)
        if (year.Age <= 64) {
            EXPECT_GE(year.ReturnInHand, year.ActualRequired) << year.Age;
        }
    EXPECT_THAT(Printed(Presented(QuorvanePresentation(), Older(1)), "quorvane-retirement"),
                testing::AllOf(HasSubstr("Specially Designed For"), HasSubstr("2,12,180")));
}

TEST_P(Combinations, AnOlderOneTellsNoAgeOfALifeWithoutAny)
{
    const auto ages = [&] {
        QStringList texts;
        const print::Report report = Presented(QuorvanePresentation(), Older(4));
        // The caption has to be exactly "Age", so a column such as "Child Age" is not collected.
        for (const print::Sheet* table : TablesIn(report.body))
            for (size_t c = 0; c < table->columns.size(); ++c)
                if (table->columns[c].caption == "Age")
                    for (const auto& row : table->rows) texts << row[c].value.toString();
        // With duplicates gone, the size counts different ages, and a table full of empty cells
        // shrinks to a single empty text.
        texts.removeDuplicates();
        return texts;
    };
    EXPECT_GT(ages().size(), 10);
    const int life = db.Int("select MemberInternalNo from Combination where CombinationInternalNo = :key", {{"key", Older(4)}});
    const auto setBirthDate = [&](QDate born) {
        db.Run("update Member set BirthDate = :born where MemberInternalNo = :life", {{"born", born}, {"life", life}});
    };
    // Read before it is cleared, so that the last step can put it back.
    const QDate born = GetMemberBirthDate(life);
    setBirthDate({});
    // Joined, a list with one empty text and a list with none are both "", so the column may be
    // blank or absent.
    EXPECT_EQ(ages().join(""), "");
    setBirthDate(born);
}

TEST_P(Combinations, AnOlderChildCareNeedsItsAmountsAtTheChildsAges)
{
    const CombinationTables tables = CalculateCombination(Older(4));
    EXPECT_EQ(tables.deferment.back().ChildAge, 17);
    const QString child = " where MemberInternalNo = (select MemberInternalNo from Children where ChildrenInternalNo = :key)";
    // Both right-hand sides read the row as it was before the update, so one statement can move
    // the date from one column to the other. The update after the check moves it back.
    db.Run("update Member set AssumedBirthDate = BirthDate, BirthDate = null" + child, {{"key", Older(4)}});
    EXPECT_EQ(CalculateCombination(Older(4)).deferment.front().ChildAge, tables.deferment.front().ChildAge) << "where only the age is known";
    db.Run("update Member set BirthDate = AssumedBirthDate, AssumedBirthDate = null" + child, {{"key", Older(4)}});
    std::vector<Money> needs;
    for (const CombinationYear& year : tables.annuity) needs.push_back(year.ActualRequired);
    // One row for each year: the first amount falls due in row 0, the second in row 7, with six
    // years between them that need nothing.
    EXPECT_EQ(needs, (std::vector<Money>{4'00'000, 0, 0, 0, 0, 0, 0, 10'00'000}));
    EXPECT_GE(tables.annuity[0].ReturnInHand, 4'00'000);
    EXPECT_EQ(tables.annuity[1].ReturnInHand, 0);
    EXPECT_THAT(Printed(Presented(QuorvanePresentation(), Older(4)), "quorvane-child"), HasSubstr("Child Age"));
}

TEST_P(Combinations, AnOlderOneEndsWithWhatIsTicked)
{
    EntityModule settings(db, QuorvanePresentation());
    settings.FormRefresh();
    const Row chosen = settings.Set().Current();
    chosen["record"] = Older(4);
    // All four pairs of ticks are tried, and each word must be there exactly when its box is
    // ticked, so one tick can't bring or hide the part of the other.
    for (const bool summary : {true, false})
        for (const bool yield : {true, false}) {
            chosen["SrpSummary"] = summary;
            chosen["srpShowYield"] = yield;
            const std::string text = Printed(settings.entity.report(chosen), "quorvane-ticks");
            EXPECT_EQ(text.find("Summary") != std::string::npos, summary);
            EXPECT_EQ(text.find("Yield") != std::string::npos, yield) << "with a summary: " << summary;
        }
}

TEST_P(Combinations, AnOptaraIsEnteredByHandAndAddsUpItsLines)
{
    EntityDialog dialog(screens, Optara());
    dialog.FormShowRecord(OptaraKey());
    dialog.show();
    KeepPicture(dialog, "optara");
    EntityModule& module = dialog.Module();
    EXPECT_FALSE(module.Changed());
    // Both values are read now because FormRefresh below replaces the stored record with a new
    // one.
    const QVariant family = module.Set().Current().Value("FamilyInternalNo"),
                   head = module.Set("BestCombinationMember").At(0).Value("MemberInternalNo");

    module.FormRefresh();
    module.Set().Current()["FamilyInternalNo"] = family;
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Combination Name must be selected");
    module.Set().Current()["PlanMixInternalNo"] = 1;
    // The member rows are there once the family is chosen. Each is first marked O, then the one
    // head gets H.
    for (const Row& member : module.Set("BestCombinationMember").Rows()) member["Relationship"] = "O";
    module.Set("BestCombinationMember").Find({{"MemberInternalNo", head}})["Relationship"] = "H";

    const int age = GetMemberAge(true, head.toInt(), day);
    const Row need = module.Set("BestCombinationNeed").Add();
    for (const auto& [column, value] :
         Values{{"GoalName", "Pension"}, {"MemberInternalNo", head}, {"RequiredAtAge", age}, {"PaymentType", "L"}, {"UptoAge", 70}})
        need[column] = value;
    // The limit itself is refused: a need at the present age is already due, so it must lie at
    // least a year ahead.
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Required at age must > " + QString::number(age));
    need["RequiredAtAge"] = 60;
    Money premium;
    for (const int term : {20, 25}) {
        const Row line = module.Set(combinationLines.name).Add();
        for (const auto& [column, value] :
             Values{{"HolderInternalNo", head}, {"PlanInternalNo", 814}, {"Term", term}, {"Mode", "Y"}, {"SumAssured", 5'00'000}})
            line[column] = value;
        // Read after the inputs are in, since the premium follows from them. The sum over both
        // terms is what the register must show for the whole combination.
        premium += line.Amount("Premium");
    }
    module.FormSave();

    Register list(db, *screens.Find("BestCombination"), screens);
    list.ShowRecord(module.Key());
    const Row listed = list.Set().Find({{"BestCombinationInternalNo", module.Key()}});
    EXPECT_GT(premium, 0);
    EXPECT_EQ(listed.Amount("Premium"), premium);
    // Typed as L, but followed by an UptoAge of 70. What is stored must be A.
    EXPECT_EQ(db.Value("select PaymentType from BestCombinationNeed where GoalName = 'Pension'").toString(), "A");
    // The register of goals lists combinations too, but must leave out one that was entered by
    // hand.
    EXPECT_FALSE(Register(db, *screens.Find("Combination"), screens).Set().Find({{"BestCombinationInternalNo", module.Key()}}));
    module.FormDelete();
}

// Another member pays the premiums, and has no income that is taxed.
TEST_P(Combinations, AnOptaraSavesTheTaxOfWhoPays)
{
    const Values optara{{"key", OptaraKey()}};
    const auto taxSaved = [&] { return PrintedColumn(Presented(OptaraPresentation(), optara[0].second).body, "Tax Saved"); };
    // Shows that the column is printed at all, without which the empty list expected later would
    // prove nothing.
    EXPECT_FALSE(taxSaved().isEmpty());
    // The member with a tax slab of 0 becomes the proposer of each line. Holder and plan stay, so
    // only the payer can make the difference.
    db.Run("update BestCombinationPlan set ProposerInternalNo = (select MemberInternalNo from BestCombinationMember as m "
           "where m.BestCombinationInternalNo = :key and m.TaxSlab = 0) where BestCombinationInternalNo = :key",
           optara);
    EXPECT_EQ(taxSaved(), QStringList());
    db.Run("update BestCombinationPlan set ProposerInternalNo = HolderInternalNo where BestCombinationInternalNo = :key", optara);
}

// Plan 845 has a bonus of 21.5 after a paying term of 25 years.
TEST_P(Combinations, LookingAtTheOptionsOfAnOptaraChangesNothing)
{
    EntityModule module(db, Optara());
    module.FormRefresh();
    const QVariant life = db.Value("select min(MemberInternalNo) from Member where FamilyInternalNo is not null and InUse = 1 and "
                                   "BirthDate between '1985-01-01' and '1995-01-01'");
    module.Set().Current()["FamilyInternalNo"] = db.Value("select FamilyInternalNo from Member where MemberInternalNo = :life", {{"life", life}});
    const Row line = module.Set(combinationLines.name).Add();
    line["HolderInternalNo"] = life;
    line["PlanInternalNo"] = 845;
    line["Term"] = module.Offered(line, "Term")->front().second;
    line["PremiumPayingTerm"] = 25;
    line["SumAssured"] = 5'00'000;
    const Money maturity = line.Amount("MaturityAmount");
    // With no maturity amount the comparison at the end would hold for 0 as well.
    ASSERT_GT(maturity, 0);
    DialogDesk desk;
    // Stands for a user who opens the options and confirms them untouched.
    desk.user = [](EntityModule&) { return true; };
    lines::EditOptions(combinationLines, line, desk);
    EXPECT_EQ(line.Amount("MaturityAmount"), maturity);
}

TEST_P(Combinations, ACardNamesTheAgencyWhileTheLetterHeadIsNotFilledIn)
{
    const auto card = [] { return print::Jpeg(print::LayOut(std::make_shared<print::Report>(SharedPage(CardOfGoal(5), {}))), 0); };
    db.Run("update LetterHead set Name = null, Address1 = null, Address2 = null");
    const QByteArray first = card();
    // The same data must give the same bytes, or the comparisons below would say nothing about the
    // name and address.
    EXPECT_TRUE(card() == first);
    db.Run("update Address set City = 'Elsewhere' where AddressInternalNo in (select AddressInternalNo from Agency)");
    const QByteArray moved = card();
    EXPECT_FALSE(moved == first);
    db.Run("update Agency set AgencyName = AgencyName || ' Jr' where AgencyName <> 'Others'");
    // Compared with the card after the move and not with the first one, so that the difference can
    // only come from the new agency name.
    EXPECT_FALSE(card() == moved);
}

TEST(OlderCombinations, ABookWithoutThemNamesTheOtherReport)
{
    // This database has none of the older combinations, so the report is refused with a message
    // that names the one to use instead.
    const TestDatabase db{Engine::BuiltIn};
    EntityModule settings(Db(), QuorvanePresentation());
    settings.FormRefresh();
    EXPECT_THAT(RefusalOf([&] { settings.entity.report(settings.Set().Current()); }).toStdString(), HasSubstr("\"Optara Presentation\""));
}

}
}
