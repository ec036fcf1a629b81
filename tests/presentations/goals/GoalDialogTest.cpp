/*
 * Drives the goal dialogs from a typed wish to stored rows, reopened forms, registers and printed
 * presentations. Entered types the wish into a module, ReadProposal reads the plan lines proposed
 * for it, SetChangedProposal puts back lines altered by hand, and FormSave and FormShowRecord
 * carry them through the database. The tariff has to be loaded before plans can be priced and
 * saved. A birth date changed by SQL reaches an open module when it is announced with Tell, and a
 * closed one when it is next opened. Steps for a modal window are queued with InNextWindow before
 * the call that opens it.
 */
#include "presentations/goals/GoalDialog.h"
#include "clients/people/Lives.h"
#include "clients/screens.h"
#include "fixtures/EveryPlan.h"
#include "illustration/Illustration.h"
#include "ledger/Ledger.h"
#include "lines/options/PlanOptions.h"
#include "platform/data/Show.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/Preview.h"
#include "platform/forms/register/Register.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/system/Tr.h"
#include "presentations/OfferBook.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/GoalCard.h"
#include "presentations/goals/GoalEntry.h"
#include "presentations/goals/GoalTest.h"
#include "presentations/ui/TfrmCombinationDlg.h"
#include "support/Cells.h"
#include "support/Keys.h"
#include "support/Refusal.h"
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTemporaryDir>
#include <QTreeWidget>

using testing::ElementsAre;

namespace goals {
namespace {

// Takes the place of the real windows where a test must not open a report or wait for a choice.
// ShowReport notes the name and the record as one text, such as "Optara Presentation 12", and
// Choose gives the same answer each time.
struct Windows : ScreenWindows {
    void ShowReport(const QString& name, const QVariant& record) override { shown << name + ' ' + record.toString(); }
    int Choose(const QStringList&) override { return 1; }
    QStringList shown;
};

// Sets up the screens, the ledger and a fixed day for the goals, and holds the helpers that type,
// store, reopen and compare a combination.
class GoalDialogs : public DatabaseTest {
protected:
    GoalDialogs()
    {
        ApplyLook(*qApp);
        ledger::Attach(*db);
        AddClientScreens(screens);
        AddGoalScreens(screens);
        AddGoalWindows(screens);
    }

    // Returns the key of the new member. An empty date gives a life whose birth date is not known.
    // The sex is M for all of them, so a test can't tell lives apart by it.
    int AddMember(const QString& name, QDate born)
    {
        const int key = db->GetNextId("Member");
        Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"Sex", "M"}, {"BirthDate", born}, {"InUse", 1}});
        // Put writes past the modules, so the change is announced for those that are open.
        db->Tell({"Member"});
        return key;
    }

    // The module holds no record yet: FormRefresh starts a new one, FormShowRecord opens a stored
    // one.
    std::unique_ptr<EntityModule> Module(int goal) { return MakeModule(*db, *screens.Find(GoalName(goal))); }

    // A new combination with the usual wish typed in, the amount last.
    std::unique_ptr<EntityModule> Entered(int goal, int age, const char* column, Money amount)
    {
        auto module = Module(goal);
        module->FormRefresh();
        const Wish wish = UsualWish(goal, age);
        const Row entry = module->Set().Current();
        entry["HolderInternalNo"] = AddMember("Holder " + QString::number(goal), wish.holder.born);
        // A key in the second life of the wish means that the goal is about two people. For the
        // others the field stays untouched.
        if (wish.second.key) entry["SecondInternalNo"] = AddMember("Second " + QString::number(goal), wish.second.born);
        entry["IncomeTaxSlab"] = Money(20.4);
        // The order is that of typing. The amount or budget comes last because what is typed
        // before it decides what it can buy.
        const std::pair<const char*, Money> inputs[]{{"PlanInternalNo", wish.PlanInternalNo},
                                                     {"BenefitStartAge", wish.BenefitStartAge},
                                                     {"BenefitEndAge", wish.BenefitEndAge},
                                                     {"BenefitStartTerm", wish.BenefitStartTerm},
                                                     {"PPT", wish.PPT},
                                                     {"RequiredRiskCover", wish.RequiredRiskCover},
                                                     {"RegularAmount", wish.RegularAmount},
                                                     {column, amount}};
        // A value of 0 means that the wish says nothing about this field. It is not typed, so what
        // the goal proposes by itself stays.
        for (const auto& [name, value] : inputs)
            if (value > 0) entry[name] = int(value.ToDouble());
        // Only goal 11 takes its wish as milestones. The fields count from 1: the first milestone
        // goes to Age1 and Amount1.
        for (size_t i = 0; goal == 11 && i < wish.milestones.size(); ++i) {
            entry["Age" + QString::number(i + 1)] = wish.milestones[i].Age;
            entry["Amount" + QString::number(i + 1)] = wish.milestones[i].Amount;
        }
        return module;
    }

    // Gives the entry as lines of "column=value", to compare two states with Difference. The
    // values are brought to text first, so a number that was typed and one that was loaded look
    // alike. Columns that begin with Asked are left out.
    static QStringList EntryOf(EntityModule& module)
    {
        QStringList cells;
        for (const auto& [column, type] : EntryColumns())
            if (!column.startsWith("Asked")) cells << column + '=' + Normal(Type::Text, module.Set().Current().Value(column)).toString();
        return cells;
    }

    // The tables named here are the ones left out. AddMember alone already writes to Member and
    // takes an id, which would look like a change even where a save was refused.
    QStringList Stored()
    {
        return AllCells(*db, {"IdGenerator", "LastTranNo", "Member", "BasicPremium", "BasicPremiumAnnuity", "RiderPremium", "Bonus"});
    }
    // The lines as they are stored, without their keys.
    QStringList StoredLines()
    {
        // Cuts the leading keys off each row: from "a|b|c|d|e", section 3 leaves "d|e". Riders and
        // withdrawals lose one field more. A combination saved again with new keys then gives the
        // same texts, and sorting makes the order of the rows irrelevant.
        QStringList lines;
        for (const char* table : {"BestCombinationPlan", "BestCombinationRider", "BestCombinationWithdrawal"})
            for (const QString& line : CellsOf(*db, *Schema::Get().Find(table)))
                lines << line.section('|', table == QString("BestCombinationPlan") ? 3 : 4);
        lines.sort();
        return lines;
    }

    // Presses the main button of the dialog on top, which must close it.
    void Confirm()
    {
        // The cast is unchecked, so the window on top must be a dialog with a button named pbSave.
        auto* dialog = static_cast<QDialog*>(TopWindow());
        dialog->findChild<QPushButton*>("pbSave")->click();
        EXPECT_FALSE(dialog->isVisible()) << qPrintable(answers.said.join('\n'));
        // A refused save leaves the dialog open. Closing it here ends its event loop, so the test
        // fails with the messages above and does not hang.
        if (dialog->isVisible()) dialog->done(QDialog::Rejected);
    }
    // Changes the plan details of a stored combination and saves it.
    void EditPlanDetails(const QVariant& key, const std::function<void(RecordSet& lines)>& edit)
    {
        // Each window is waited for before the step that opens it: the combination opens at the
        // end, its plan details at the click. The details are confirmed first, then the
        // combination, which is what stores the new lines.
        InNextWindow([&] {
            InNextWindow([&] {
                edit(static_cast<EntityDialog*>(TopWindow())->Module().Set("QuotationDetail"));
                Confirm();
            });
            Click("Sho&w/Edit Plan Details");
            Confirm();
        });
        screens.Open("Combination", key);
    }
    static void Click(const QString& caption)
    {
        // The caption is compared as a whole, with its ampersand. If no button has it, the test
        // fails but goes on.
        for (QPushButton* button : TopWindow()->findChildren<QPushButton*>())
            if (button->text() == caption) return button->click();
        ADD_FAILURE() << qPrintable(caption);
    }

    // Members are built before the body of the constructor runs, so the clock already stands at
    // goalDay when the screens are added.
    ClockAt clock{goalDay};
    // Collects in said the messages that would otherwise wait for a user. It grows until a test
    // clears it.
    Answers answers;
    Windows screens;
};
BOTH_ENGINES(GoalDialogs);

TEST_P(GoalDialogs, EveryGoalOpensAsItWasSaved)
{
    sample::LoadTariff(*db);
    for (const GoalCase& c : goalCases)
        for (const bool budget : std::set{false, c.takesBudget}) {
            SCOPED_TRACE(testing::Message() << "goal " << c.goal << (budget ? " for a budget" : ""));
            const auto module = Entered(c.goal, c.ages[1], budget ? "Budget" : "Amount", budget ? Money(6'00'000) : c.amount);
            ASSERT_FALSE(module->Set().Current().Bit("NeedsRecalculation"));
            if (budget) module->Set().Current()["IncomeTaxSlab"] = Money();    // 0 is offered, too.
            const QStringList entry = EntryOf(*module);
            const Money premium = GetPremiumWithTax(ReadProposal(module->Set().Current()));
            module->FormSave();

            // A second module reads the combination from the database, so nothing the first one
            // still holds can hide a value that was not stored.
            const auto opened = Module(c.goal);
            opened->FormShowRecord(module->Key());
            EXPECT_EQ(Difference(EntryOf(*opened), entry), "");
            EXPECT_EQ(GetPremiumWithTax(ReadProposal(opened->Set().Current())), premium);
            // Writing the same entry again must not count as a change, or closing an untouched
            // dialog would ask whether to save.
            StoreEntry(*FindGoal(c.goal), opened->Set().Current());
            EXPECT_FALSE(opened->Changed());
            opened->FormDelete();
        }
    // By now each combination has been deleted, and its plan lines, riders, withdrawals and
    // transaction must have gone with it.
    EXPECT_EQ(StoredLines(), QStringList());
    EXPECT_EQ(db->Int("select count(*) from InsuranceTransaction"), 0);
}

// The presentation has its own engine. In the year in which an income begins, it must show what the dialog has promised.
TEST_P(GoalDialogs, ThePresentationPaysWhatTheDialogShows)
{
    sample::LoadTariff(*db);
    // Goal, age of the holder, and the age at which the income begins. Goal 14 promises its first
    // payment in Amount1, the others theirs in ComputedReturn.
    for (const auto& [goal, age, begins] : {std::tuple{7, 30, 46}, {13, 35, 66}, {17, 30, 45}, {14, 30, 35}}) {
        const auto module = Entered(goal, age, "Amount", 2'00'000);
        const Money promised = module->Set().Current().Amount(goal == 14 ? "Amount1" : "ComputedReturn");
        module->FormSave();
        std::vector<illustration::Line> lines;
        for (const PlanLine& line : combinationLines.Load(module->Key().toInt())) lines.push_back({line});
        const auto years = illustration::Illustrate(lines, {.MaturityInstallment = true}).Years;
        const auto year = std::ranges::find(years, begins, &illustration::YearRow::Age);
        // If no year has this age, the iterator points past the end and must not be read.
        ASSERT_NE(year, years.end()) << goal;
        EXPECT_EQ(year->LicReturn, promised) << goal;
    }
}

TEST_P(GoalDialogs, KeepTheirInputsInMembersAndNeeds)
{
    sample::LoadTariff(*db);
    // Goal, age, then the expected members and first need as the queries below spell them: name,
    // relationship and whole tax slab, and goal name, person, payment type, first age and last
    // age. The typed slab of 20.4 reads as 20, and a missing last age as 0.
    const std::tuple<int, int, const char*, const char*> cases[]{{1, 30, "Holder 1 H 20", "Pension From Endowment Policies Holder 1 A 55 70"},
                                                                 {5, 25, "Holder 5 H 20", "Four Times Return Holder 5 L 51 0"},
                                                                 {8, 30, "Holder 8 H 20", "Regular Income After 13 Years Holder 8 A 43 73"},
                                                                 {9, 40, "Holder 9 H 20", "Free Insurance Holder 9 L 71 0"},
                                                                 {10, 5, "Holder 10 C 20, Second 10 H 0", "Jeevan Umang Holder 10 A 18 24"},
                                                                 {11, 35, "Holder 11 H 20, Second 11 C 0", "Graduation Holder 11 L 50 0"},
                                                                 {12, 35, "Holder 12 H 20, Second 12 C 0", "Marriage Fund Holder 12 L 50 0"},
                                                                 {14, 30, "Holder 14 H 20, Second 14 C 0", "Second 14 Second 14 L 25 0"},
                                                                 {15, 30, "Holder 15 H 20", "Regular Income From The 16th Year Holder 15 A 46 65"},
                                                                 {18, 25, "Second 18 H 20, Holder 18 C 20", "Bandhan Holder 18 A 40 100"}};
    for (const auto& [goal, age, members, need] : cases) {
        // Goal 11 has its amounts in the milestones, so 0 keeps Entered from typing one.
        const auto module = Entered(goal, age, "Amount", goal == 11 ? 0 : 3'00'000);
        module->FormSave();
        const QString its = " join Member m on m.MemberInternalNo = c.MemberInternalNo where BestCombinationInternalNo = " + module->Key().toString();
        // Ordering by the key gives the members in the order in which they were stored, which puts
        // the first life before the second.
        EXPECT_EQ(RowsOf(*db, "select Name || ' ' || c.Relationship || ' ' || cast(TaxSlab as int) from BestCombinationMember c" + its +
                                  " order by BestCombinationMemberInternalNo")
                      .join(", "),
                  members);
        // A goal can store several needs. Only the first one is compared here.
        EXPECT_EQ(RowsOf(*db, "select GoalName || ' ' || Name || ' ' || PaymentType || ' ' || RequiredAtAge || ' ' || coalesce(UptoAge, 0) "
                              "from BestCombinationNeed c" +
                                  its + " order by BestCombinationNeedInternalNo")
                      .value(0),
                  need);
        const Fields& fields = module->entity.pages[0].fields;
        const auto amount = std::ranges::find(fields, "Amount", &Field::column);
        // The caption says "Yly" exactly when the need is paid yearly, type A. A goal without a
        // field for the amount counts as not yearly.
        EXPECT_EQ(amount != fields.end() && amount->caption.contains("Yly"), QString(need).contains(" A ")) << need;
    }
}

TEST_P(GoalDialogs, TheSaveWorksOutWhatHasChanged)
{
    sample::LoadTariff(*db);
    const auto module = Entered(8, 30, "Amount", 2'00'000);
    const Row entry = module->Set().Current();
    const int other = AddMember("Other", BornAt(40));
    entry["HolderInternalNo"] = other;
    entry["IncludeAccidentBenefit"] = false;
    // The new holder and the missing accident benefit have not reached the lines yet. They are
    // worked out when the combination is saved.
    EXPECT_GT(ReadProposal(entry)[0].AccidentAmount, 0);

    // Another desk takes the number that this one was shown.
    EXPECT_EQ(entry.Int("QuotationNo"), 1);
    // This save takes number 1. The module that was shown 1 must notice when it is stored and
    // become 2, in the combination and in its transaction alike.
    Entered(6, 30, "Budget", 1'00'000)->FormSave();
    module->FormSave();
    EXPECT_THAT(
        RowsOf(*db,
               "select No || '/' || QuotationNo from BestCombination join InsuranceTransaction on TransactionInternalNo = BestCombinationInternalNo "
               "order by QuotationNo"),
        ElementsAre("1/1", "2/2"));
    // Five stored lines with the new holder and no accident cover show that the save has worked
    // out all the plans again.
    EXPECT_EQ(db->Int("select count(*) from BestCombinationPlan where HolderInternalNo = :other and AccidentAmount = 0", {{"other", other}}), 5);

    // A stored combination loses the riders and postponements of its old lines.
    const auto umang = Entered(10, 5, "Amount", 1'00'000);
    umang->FormSave();
    const qsizetype rows = StoredLines().size();
    umang->FormShowRecord(umang->Key());
    // Amount and budget exclude each other: typing the one empties the other, and the plans are
    // then made for the budget.
    umang->Set().Current()["Budget"] = Money(2'00'000);
    EXPECT_FALSE(umang->Set().Current().Has("Amount"));
    umang->FormSave();
    // Were the old riders or withdrawals left behind, there would be more rows than after the
    // first save.
    EXPECT_EQ(StoredLines().size(), rows);
}

// The fields then show what was reached: for free insurance, the cover of both policies.
TEST_P(GoalDialogs, ACorrectedLifeGetsWhatWasAskedFor)
{
    sample::LoadTariff(*db);
    const auto insurance = Entered(9, 40, "Amount", 50'00'000);
    // The policies together reach more than was asked for. If a later calculation began with this
    // figure, the cover would grow each time.
    EXPECT_GT(insurance->Set().Current().Amount("Amount"), 50'00'000);
    for (const int age : {45, 50}) {
        insurance->Set().Current()["HolderInternalNo"] = AddMember("Corrected", BornAt(age));
        insurance->FormSave();
        insurance->FormShowRecord(insurance->Key());
        // The first policy alone must still cover the 50,00,000 that were asked for, after one
        // corrected life and after a second.
        EXPECT_EQ(ReadProposal(insurance->Set().Current())[0].SumAssured, 50'00'000) << age;
    }
    const auto income = Entered(15, 30, "Budget", 1'00'000);
    income->Set().Current()["HolderInternalNo"] = AddMember("Corrected", BornAt(50));
    income->FormSave();
    income->FormShowRecord(income->Key());
    // Sums insured come in steps, so a budget is met only nearly: here within 3 percent of
    // 1,00,000.
    EXPECT_NEAR(income->Set().Current().Amount("Budget").ToDouble(), 1'00'000, 3'000);
}

TEST_P(GoalDialogs, FreeInsuranceForABudgetCostsNoMoreOnAnotherDay)
{
    sample::LoadTariff(*db);
    const auto insurance = Entered(9, 40, "Budget", 3'00'000);
    insurance->FormSave();
    insurance->FormShowRecord(insurance->Key());
    // Another date makes the proposal out of date, and the save has to begin with the budget that
    // was typed and not with the premium that was reached.
    insurance->Set("InsuranceTransaction").Current()["Date"] = goalDay.addDays(2);
    insurance->FormSave();
    // The margin is 2 percent of the budget.
    EXPECT_NEAR(GetPremiumWithTax(ReadProposal(insurance->Set().Current())).ToDouble(), 3'00'000, 6'000);
}

// Some goals show in the other field what is reached. Whether that field was only emptied, or another wish was tried in it first, the first wish and
// the lines that the user has changed stay.
TEST_P(GoalDialogs, AFieldThatIsEmptiedAgainChangesNothing)
{
    sample::LoadTariff(*db);
    for (const GoalCase& c : goalCases)
        for (const bool isBudget : {false, true}) {
            if (!c.takesBudget) continue;
            SCOPED_TRACE(testing::Message() << "goal " << c.goal << (isBudget ? " for a budget" : " for an amount"));
            const Money amount = c.amount, budget = 3'00'000;
            const auto module = Entered(c.goal, c.ages[1], isBudget ? "Budget" : "Amount", isBudget ? budget : amount);
            const Row entry = module->Set().Current();
            // The first line gets 1,00,000 more than was proposed. That marks the lines as the
            // user's own, which a new calculation would lose.
            Proposal changed = ReadProposal(entry);
            changed[0].SumAssured += 1'00'000;
            SetChangedProposal(*FindGoal(c.goal), entry, changed);
            // Taken after the change by hand, as this is the state that has to come back.
            const QStringList before = EntryOf(*module);
            const QString other = isBudget ? "Amount" : "Budget";
            entry[other] = QVariant();
            EXPECT_EQ(Difference(EntryOf(*module), before), "") << "emptied";
            // The other wish differs clearly from the first: double the amount, or a budget of
            // 4,00,000 in place of 3,00,000.
            entry[other] = isBudget ? 2 * amount : budget + 1'00'000;
            // Makes sure that the trial did replace the entry. Otherwise coming back to it would
            // prove nothing.
            EXPECT_NE(EntryOf(*module), before);
            entry[other] = QVariant();
            EXPECT_EQ(Difference(EntryOf(*module), before), "") << "tried";
            module->FormSave();
            // The save must not work out the lines again either, so the sum changed by hand is
            // what is stored.
            EXPECT_EQ(ReadProposal(module->Set().Current())[0].SumAssured, changed[0].SumAssured);
        }
}

// Also where the premium is shown in place of the budget.
TEST_P(GoalDialogs, AStoredBudgetHoldsForAnotherLife)
{
    sample::LoadTariff(*db);
    for (const GoalCase& c : goalCases) {
        // Goals that show results keep the reached premium in a field of its own, and are not
        // meant here.
        if (FindGoal(c.goal)->row.showsResults) continue;
        const auto module = Entered(c.goal, 30, "Budget", 3'00'000);
        module->FormSave();
        module->FormShowRecord(module->Key());
        module->Set().Current()["HolderInternalNo"] = AddMember("Corrected", BornAt(40));
        module->FormSave();
        // A life that is ten years older pays other rates, so the plans must shrink until the cost
        // is within 2 percent of the budget again.
        EXPECT_NEAR(GetPremiumWithTax(ReadProposal(module->Set().Current())).ToDouble(), 3'00'000, 6'000) << c.goal;
    }
}

// The lists of names leave him out.
TEST_P(GoalDialogs, ALifeThatIsNoLongerInUseKeepsItsName)
{
    sample::LoadTariff(*db);
    const auto module = Entered(5, 30, "Amount", 50'00'000);
    module->FormSave();
    // Taking all members out of use leaves the list of names empty, so the name shown can only
    // come from the stored key.
    db->Run("update Member set InUse = 0");
    db->Tell({"Member"});
    InNextWindow([] {
        EXPECT_EQ(TopWindow()->findChild<QLineEdit*>("HolderInternalNo")->text(), "Holder 5");
        Click("&Cancel");
    });
    screens.Open("Combination", module->Key());
}

TEST_P(GoalDialogs, APlanThatWasWithdrawnSinceKeepsItsName)
{
    sample::LoadTariff(*db);
    const auto module = Entered(7, 30, "Amount", 2'00'000);
    module->FormSave();
    db->Run("update InsurancePlan set ExpiryDate = '2024-01-31' where PlanInternalNo in (814, 815)");
    InNextWindow([] {
        // The stored plan is still shown with its number and name, though it has expired.
        EXPECT_EQ(TopWindow()->findChild<QLineEdit*>("PlanInternalNo")->text(), "814   New Endowment Plan");
        Click("&Cancel");
    });
    screens.Open("Combination", module->Key());
    module->FormRefresh();
    // In a new combination the two expired plans are no longer offered, and the list begins with
    // the next one.
    EXPECT_EQ(module->Offered(module->Set().Current(), "PlanInternalNo")->front().first, "816   New Bima Bachat");
}

// Of a prospect the agent often knows no more than the age at first.
TEST_P(GoalDialogs, YearsStayAsTheyAreWhenTheHoldersBirthDateIsCorrected)
{
    sample::LoadTariff(*db);
    const QStringList years{"BenefitStartAge", "BenefitStartTerm", "PPT", "Age1", "Age2", "Age3"};
    // The numbers stand in the order of the columns above, and an empty field reads as 0. For goal
    // 17 that is a BenefitStartTerm of 15 and a PPT of 10.
    for (const auto& [goal, expected] : {std::pair{11, "0 0 0 18 19 25"}, {12, "23 0 0 0 0 0"}, {17, "0 15 10 0 0 0"}, {18, "0 15 0 0 0 0"}}) {
        const auto module = Entered(goal, 35, "Amount", goal == 11 ? 0 : 2'00'000);
        const int holder = module->Set().Current().Int("HolderInternalNo");
        module->FormSave();
        // One year older than when the combination was made. A term counted back from an age
        // stored for the old birth date would be off by one.
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :holder", {{"born", BornAt(36)}, {"holder", holder}});
        db->Tell({"Member"});
        module->FormShowRecord(module->Key());
        QStringList shown;
        for (const QString& column : years) shown << QString::number(module->Set().Current().Int(column));
        EXPECT_EQ(shown.join(' '), expected) << goal;
    }
}

TEST_P(GoalDialogs, FollowABirthDateThatIsPutRightWhileTheyAreOpen)
{
    sample::LoadTariff(*db);
    // The second module is made for the right age from the start and serves as the measure for the
    // corrected one.
    const auto module = Entered(5, 28, "Amount", 30'00'000), expected = Entered(5, 42, "Amount", 30'00'000);
    const Row entry = module->Set().Current();
    const auto premium = [](EntityModule& goal) { return GetPremiumWithTax(ReadProposal(goal.Set().Current())); };
    const Money former = premium(*module);
    const int holder = entry.Int("HolderInternalNo");
    // Tells which column of which member has changed, so that an open module can pass over what
    // does not touch its prices.
    const auto save = [&](const char* column, const QVariant& value) {
        db->Run(QString("update Member set %1 = :value where MemberInternalNo = :holder").arg(column), {{"value", value}, {"holder", holder}});
        db->Tell({QString("Member.") + column}, {{"Member", {holder}}});
    };
    save("PrintName", "Shri Patil");
    EXPECT_FALSE(entry.Bit("NeedsRecalculation")) << "lines changed by hand would be lost";
    // The age in the entry follows at once, while the plans wait for the save.
    save("BirthDate", BornAt(42));
    EXPECT_EQ(entry.Int("HolderAge"), expected->Set().Current().Int("HolderAge"));
    module->FormSave();
    EXPECT_EQ(premium(*module), premium(*expected));
    // If both ages cost the same, the comparison before this one could pass without any new
    // calculation.
    EXPECT_NE(premium(*module), former);
}

TEST_P(GoalDialogs, KeepPlansChangedByHandWhenABirthDateIsTypedWrongAndThenRight)
{
    sample::LoadTariff(*db);
    // Goal and the field of the person whose date changes. Goal 12 is tried with both of its
    // lives.
    for (const auto& [goal, life] : {std::pair(12, "HolderInternalNo"), {12, "SecondInternalNo"}, {14, "SecondInternalNo"}}) {
        const auto module = Entered(goal, 30, "Amount", 5'00'000);
        const Row entry = module->Set().Current();
        Proposal fewer = ReadProposal(entry);
        // One line is taken away below, and at least one has to be left.
        ASSERT_GT(fewer.size(), 1u) << goal;
        fewer.pop_back();
        SetChangedProposal(*FindGoal(goal), entry, fewer);
        const QStringList before = EntryOf(*module);
        const int person = entry.Int(life);
        const QDate born = db->Value("select BirthDate from Member where MemberInternalNo = :person", {{"person", person}}).toDate();
        // First a date three years too early, then the right one again, as if a slip of the typist
        // were put right.
        for (const QDate day : {born.addYears(-3), born}) {
            db->Run("update Member set BirthDate = :day where MemberInternalNo = :person", {{"day", day}, {"person", person}});
            db->Tell({"Member.BirthDate"}, {{"Member", {person}}});
            // The wrong date asks for a new calculation, the right one takes that back. The lines
            // changed by hand survive only because nothing is worked out in between.
            EXPECT_EQ(entry.Bit("NeedsRecalculation"), day != born) << goal << ' ' << life;
        }
        EXPECT_EQ(EntryOf(*module), before) << goal << ' ' << life;
        EXPECT_EQ(ReadProposal(entry).size(), fewer.size());
        // A stored goal opens as it was saved.
        answers.said.clear();
        module->FormSave();
        module->FormShowRecord(module->Key());
        EXPECT_EQ(answers.said, QStringList());
    }
}

TEST_P(GoalDialogs, KeepTheirPlansAtTheirNewPriceWhenABirthDateWasPutRightSinceTheyWereSaved)
{
    sample::LoadTariff(*db);
    const auto module = Entered(5, 28, "Amount", 30'00'000);
    const QVariant holder = module->Set().Current().Value("HolderInternalNo");
    module->FormSave();
    // Plan, term and sum insured, but no premium: these must stay, while the price may change.
    const auto figures = [&] {
        QStringList all;
        for (const PlanLine& line : ReadProposal(module->Set().Current()))
            all << QString("%1 %2 %3").arg(line.PlanInternalNo).arg(line.Term).arg(line.SumAssured.ToText());
        return all;
    };
    const QStringList plans = figures();
    const auto premium = [&] { return GetPremiumWithTax(ReadProposal(module->Set().Current())); };
    const Money former = premium();
    // Nothing is announced here, as the combination counts as closed. The difference is found when
    // it is opened.
    db->Run("update Member set BirthDate = :born where MemberInternalNo = :holder", {{"born", BornAt(42)}, {"holder", holder}});
    answers.said.clear();
    module->FormShowRecord(module->Key());
    // The user is told once, with this message alone, that the birth date was put right.
    EXPECT_EQ(answers.said, QStringList(putRightSinceSaved));
    EXPECT_EQ(figures(), plans);
    // At 42 the same plans cost more than at 28.
    EXPECT_GT(premium(), former);
}

// Else the client would be promised what he can't buy. The plans come back with his former birth date.
TEST_P(GoalDialogs, SellNoPlanThatTheRightBirthDateRulesOut)
{
    sample::LoadTariff(*db);
    // Goal, age when saved, right age, and the reason for the refusal. Goal 9 is allowed up to 55,
    // so a saved life of 40 that turns out to be 56 is refused.
    for (const auto& [goal, age, rightAge, why] : {std::tuple{1, 35, 46, "Pension End Age must be between 58 and 84"},
                                                   {9, 40, 56, "Age of Policy Holder must be <= 55 yrs"},
                                                   {10, 5, 13, "Age of Policy Holder must be <= 12 yrs"},
                                                   {13, 35, 36, "Benefit Start Age must be between 55 and 65"},
                                                   {15, 50, 51, "Age of Policy Holder must be <= 50 yrs"}}) {
        SCOPED_TRACE(goal);
        const auto module = Entered(goal, age, "Amount", 5'00'000);
        const QVariant holder = module->Set().Current().Value("HolderInternalNo");
        module->FormSave();
        module->FormShowRecord(module->Key());
        const auto bear = [&](int years) {
            db->Run("update Member set BirthDate = :born where MemberInternalNo = :holder", {{"born", BornAt(years)}, {"holder", holder}});
            db->Tell({"Member.BirthDate"}, {{"Member", {holder}}});
        };
        // Reads the stored combination and not the open module, so it shows what the paper would
        // say without another save.
        const auto print = [&] { OpenReport(OptaraPresentation(), {{"record", module->Key()}}).Make(); };
        const QStringList entry = EntryOf(*module), lines = StoredLines();
        bear(rightAge);
        // The paper is refused as long as the stored lines were priced for another birth date.
        EXPECT_EQ(RefusalOf(print), putRightSinceSaved);
        const auto opened = Module(goal);
        opened->FormShowRecord(module->Key());
        EXPECT_EQ(RefusalOf([&] { opened->FormSave(); }), why);
        // The figure reached with the former plans is emptied, as there are no plans now that
        // could reach it. Which field holds it depends on the kind of goal.
        EXPECT_FALSE(opened->Set().Current().Has(FindGoal(goal)->row.showsResults ? "ComputedPremium" : "Budget"));
        EXPECT_EQ(opened->Set().Current().Amount("Amount"), 5'00'000) << "what was asked for stays";
        // The former birth date brings back the whole entry, and the paper can be made again.
        bear(age);
        EXPECT_EQ(Difference(EntryOf(*opened), entry), "");
        EXPECT_EQ(RefusalOf(print), "");
        // The refused save must not have written a part of its lines.
        EXPECT_EQ(Difference(StoredLines(), lines), "");
    }
}

// This goal's plans run up to the age of 70. Typing the same amount again would change nothing.
TEST_P(GoalDialogs, ProposeOtherPlansWhereTheRightBirthDateRulesOneOut)
{
    sample::LoadTariff(*db);
    for (const auto& [column, amount] : {std::pair{"Amount", 25'00'000}, {"Budget", 30'000}}) {
        const auto module = Entered(9, 40, column, amount);
        const QVariant holder = module->Set().Current().Value("HolderInternalNo");
        module->FormSave();
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :holder", {{"born", BornAt(41)}, {"holder", holder}});
        db->Tell({"Member"});
        module->FormShowRecord(module->Key());
        const auto shown = [&](const char* field) { return module->Set().Current().Amount(field); };
        // Just one of the two fields is filled and the other counts as 0, so their sum is what was
        // asked for, whichever was typed.
        EXPECT_EQ(shown("Amount") + shown("Budget"), amount) << "what was asked for";
        module->FormSave();
        const Proposal saved = ReadProposal(module->Set().Current()), anew = ReadProposal(Entered(9, 41, column, amount)->Set().Current());
        ASSERT_EQ(saved.size(), anew.size());
        for (size_t i = 0; i < saved.size(); ++i) {
            // The plans end at 70, so a holder of 41 gets a term of 70 - 41 = 29. The stored term
            // of 30 would run a year too long.
            EXPECT_EQ(saved[i].Term, 29);
            // The premiums must be those of a combination entered for 41 in the first place, so
            // nothing of the former price is left.
            EXPECT_EQ(saved[i].Premium, anew[i].Premium);
        }
    }
}

// His own cover ends at 65 at the latest, and the term rider beside it goes by his age, too.
TEST_P(GoalDialogs, KeepNoCoverOfThePayerThatHisRightBirthDateRulesOut)
{
    sample::LoadTariff(*db);
    // Twenty days after a birthday, the complete years and the nearest birthday give the same age,
    // so the limit of 65 is met exactly.
    const auto bornAt = [](int age) { return Today().addYears(-age).addDays(-20); };
    // Shared by the lambdas below: enter replaces the module and the payer, and saved works on
    // whichever module is the current one.
    std::unique_ptr<EntityModule> module;
    int payer = 0;
    const auto enter = [&](int age, int years, bool hasRider) {
        module = Entered(18, 25, "Amount", 2'00'000);
        const Row entry = module->Set().Current();
        entry["SecondInternalNo"] = payer = AddMember("Payer", bornAt(age));
        entry["IncludeTermRider"] = hasRider;
        entry["BenefitStartTerm"] = years;
    };
    // A premium and a refusal both come back as text, so that one comparison serves both outcomes.
    const auto saved = [&](const auto& opens) {    // What it costs, or why it can't be saved.
        const QString why = RefusalOf([&] {
            opens();
            module->FormSave();
        });
        return why.isEmpty() ? GetPremiumWithTax(ReadProposal(module->Set().Current())).ToText() : why;
    };
    for (const bool hasRider : {true, false})
        for (const auto& [age, rightAge, years] : {std::tuple{30, 35, 25}, {40, 50, 15}, {40, 41, 25}}) {
            // Age and years are added up: 35 + 25 = 60 and 50 + 15 = 65 may be sold, 41 + 25 = 66
            // may not. The stored combination itself was allowed, as 40 + 25 is just 65.
            const QString former = saved([&] { enter(age, years, hasRider); });
            db->Run("update Member set BirthDate = :born where MemberInternalNo = :payer", {{"born", bornAt(rightAge)}, {"payer", payer}});
            db->Tell({"Member"});
            const QString now = saved([&] { module->FormShowRecord(module->Key()); });
            const QString tooOld = "Proposer Age at the time of Maturity of Policy Cannot be more than 65 years";
            // Where the cover may be kept, it must cost what a new entry with the right age costs.
            // That entry takes the place of the module, so the result for the stored one is taken
            // first.
            EXPECT_EQ(now, rightAge + years > 65 ? tooOld : saved([&] { enter(rightAge, years, hasRider); })) << hasRider << ' ' << rightAge;
            EXPECT_NE(now, former);
        }
}

// The second plan has used up what the first one's limit leaves, which was no matter when they were proposed.
TEST_P(GoalDialogs, KeepTheirAccidentCoverWhenABirthDateIsPutRight)
{
    sample::LoadTariff(*db);
    for (const int amount : {3'00'000, 5'00'000}) {
        const auto module = Entered(13, 35, "Amount", amount);
        const QVariant holder = module->Set().Current().Value("HolderInternalNo");
        module->FormSave();
        const auto covers = [&] {
            QStringList all;
            for (const PlanLine& line : ReadProposal(module->Set().Current())) all << line.AccidentAmount.ToText();
            return all.join(' ');
        };
        const QString before = covers();
        // The first policy must have accident cover, or there would be nothing to keep.
        EXPECT_FALSE(before.startsWith("0"));
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :holder", {{"born", BornAt(34)}, {"holder", holder}});
        db->Tell({"Member"});
        module->FormShowRecord(module->Key());
        // The limit is shared by the policies of one life. Reopening must not check them one after
        // another and cut the cover of the second.
        EXPECT_EQ(covers(), before);
    }
}

// Also when a policy has been taken out by hand, or the client's birth date has been corrected since.
TEST_P(GoalDialogs, ThePresentationNamesTheAgeOfTheLastPayment)
{
    sample::LoadTariff(*db);
    // Finds the last year with a payment in the illustration of the stored lines, and expects the
    // same age on the paper.
    const auto expectLastAge = [](const EntityModule& module, const char* state) {
        std::vector<illustration::Line> lines;
        for (const PlanLine& line : combinationLines.Load(module.Key().toInt())) lines.push_back({line});
        int last = 0;
        for (const illustration::YearRow& year : illustration::Illustrate(lines, {.MaturityInstallment = true}).Years)
            if (year.LicReturn > 0) last = year.Age;
        const print::Report report = OpenReport(OptaraPresentation(), {{"record", module.Key()}}).Make();
        const QStringList from = PrintedColumn(report.body, "Required|From Age"), upto = PrintedColumn(report.body, "Required|Upto Age");
        // A single payment has no column for the last age. Its first age is then also its last.
        EXPECT_EQ((upto.isEmpty() ? from : upto).value(0), QString::number(last)) << state;
    };
    for (const int goal : {1, 5, 6, 8, 15}) {
        SCOPED_TRACE(goal);
        const auto module = Entered(goal, 30, "Amount", 5'00'000);
        const QVariant holder = module->Set().Current().Value("HolderInternalNo");
        module->FormSave();
        expectLastAge(*module, "as it was made");
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :holder", {{"born", BornAt(31)}, {"holder", holder}});
        db->Tell({"Member"});
        expectLastAge(*module, "with another birth date");
        // Goal 6 is not tried with fewer policies.
        if (goal == 6) continue;
        module->FormShowRecord(module->Key());
        Proposal fewer = ReadProposal(module->Set().Current());
        // The longest term is worked out before anything is erased. All lines with that term go,
        // so the goal must have a shorter one as well, or nothing would be left.
        std::erase_if(fewer, [longest = std::ranges::max(fewer, {}, &PlanLine::Term).Term](const PlanLine& line) { return line.Term == longest; });
        SetChangedProposal(*FindGoal(goal), module->Set().Current(), fewer);
        module->FormSave();
        expectLastAge(*module, "without its longest policy");
    }
}

// Rates and plan details know annuities by the instalment.
TEST_P(GoalDialogs, AnAnnuityPaidByTheMonthCountsByTheYear)
{
    sample::LoadTariff(*db);
    for (const auto& [goal, plan] : {std::pair{7, 189}, {13, 818}}) {
        const auto module = Entered(goal, 35, "Amount", 2'00'000);
        const Row entry = module->Set().Current();
        Proposal monthly = ReadProposal(entry);
        // A reference into the proposal: the changes below reach the line that is put back. The
        // plan has to be in it, as the result of the search is used unchecked.
        PlanLine& pension = *std::ranges::find(monthly, plan, &PlanLine::PlanInternalNo);
        pension.AnnuityMode = "M";
        // Giving the line its own sum again makes it work out the annuity for the new mode. From
        // here on Annuity is one monthly instalment.
        pension = WithSum(pension, pension.SumAssured);
        SetChangedProposal(*FindGoal(goal), entry, monthly);
        EXPECT_EQ(entry.Amount("ComputedReturn"), pension.Annuity * 12) << goal;
        // Of the 2,00,000 asked for, one month would be about 17,000. The bound makes sure that
        // twelve of them are shown.
        EXPECT_GT(entry.Amount("ComputedReturn"), 1'80'000) << goal;
    }
}

// It can't be invested as well, nor does the client pay it into another account in place of the pension.
TEST_P(GoalDialogs, WhatBuysAPensionIsNotInHand)
{
    sample::LoadTariff(*db);
    const auto module = Entered(7, 30, "Amount", 2'00'000);
    std::vector<illustration::Line> lines;
    for (const PlanLine& line : ReadProposal(module->Set().Current())) lines.push_back({line});
    // The same lines are illustrated twice, once as they are and once with returns invested again
    // at 7 percent.
    const illustration::Illustration plain = illustration::Illustrate(lines, {}),
                                     invested = illustration::Illustrate(lines, {.ReturnReinvestmentRate = 7});
    Money inHand;
    for (const illustration::YearRow& year : plain.Years) inHand += year.CashInHand;
    EXPECT_EQ(plain.GetTotalReturn(), inHand);
    // TotalReturn also counts the money that goes straight into the annuity. GetTotalReturn must
    // leave it out and agree with the cash in hand, year by year.
    EXPECT_LT(plain.GetTotalReturn(), plain.TotalReturn);
    // The first amount that can be invested is the first pension, not the larger sum that has
    // bought it.
    EXPECT_EQ(invested.ReturnReinvestment.front().AmountInvested, module->Set().Current().Amount("ComputedReturn"));
}

TEST_P(GoalDialogs, ThePresentationTellsWhoIsWhoAndWhatFallsDueWhen)
{
    sample::LoadTariff(*db);
    // Makes the report anew on each call, so it shows what the database holds at that moment.
    const auto printed = [](const EntityModule& module, const char* column) {
        return PrintedColumn(OpenReport(OptaraPresentation(), {{"record", module.Key()}}).Make().body, column).join(' ');
    };
    // The same goal serves two relationships: a holder of 25 beside a proposer of 30 is printed as
    // the spouse, one of 10 as the child.
    for (const auto& [age, relationship] : {std::pair{25, "Head Spouse"}, {10, "Head Child"}}) {
        const auto bandhan = Entered(18, age, "Amount", 2'00'000);
        // For a child the term can be left open, because the usual one does not suit that age. The
        // combination can't be saved until one is chosen.
        if (bandhan->Set().Current().Int("BenefitStartTerm") == 0) bandhan->Set().Current()["BenefitStartTerm"] = 25;
        bandhan->FormSave();
        EXPECT_EQ(printed(*bandhan, "Relationship"), relationship) << "of a proposer aged 30";
    }
    const auto schooling = Entered(14, 30, "Amount", 2'00'000);
    schooling->FormSave();
    // Five payments, one every five years. The first four are equal, and the last one, at 25, is
    // the largest.
    EXPECT_EQ(printed(*schooling, "Required|From Age"), "5 10 15 20 25");
    EXPECT_TRUE(printed(*schooling, "Amount").startsWith("2,00,250 2,00,250 2,00,250 2,00,250 32,45,020"));

    // The ages are those of the child, the second life, and not those of the parent who holds the
    // policies.
    for (const auto& [goal, whose, ages] : {std::tuple{11, "Second 11 Second 11 Second 11", "18 19 25"}, {12, "Second 12", "23"}}) {
        const auto ofParent = Entered(goal, 35, "Amount", goal == 11 ? 0 : 3'00'000);
        ofParent->FormSave();
        EXPECT_EQ(printed(*ofParent, "Required For"), whose) << "a parent saves for the child";
        EXPECT_EQ(printed(*ofParent, "Required|From Age"), ages);
    }

    const auto umang = Entered(10, 5, "Budget", 1'00'000);
    // Nothing was typed as an amount here, so the paper must show the one that the budget has
    // reached.
    const Money reached = umang->Set().Current().Amount("ComputedReturn");
    umang->FormSave();
    EXPECT_EQ(printed(*umang, "Amount"), FormatAmount("#,0", reached)) << "for a budget";

    // A printed date has two slashes, so four of them mean that both members have their birth
    // dates.
    EXPECT_EQ(printed(*schooling, "Birth Date").count('/'), 4);
    // The dates move to the assumed ones in a single update, since both right-hand sides read the
    // old row. The paper must then show the ages without dates that nobody has confirmed.
    db->Run("update Member set AssumedBirthDate = BirthDate, BirthDate = null");
    db->Tell({"Member"});
    EXPECT_EQ(printed(*schooling, "Birth Date"), "") << "where only the ages are known";
    EXPECT_EQ(printed(*schooling, "Age"), "30 0");
}

TEST_P(GoalDialogs, AGoalDoesNotGrowWithEachChange)
{
    sample::LoadTariff(*db);
    for (const GoalCase& c : goalCases) {
        // Goal amounts of 0 belong to wishes that are typed elsewhere, so there is nothing to
        // compare.
        if (c.amount == 0) continue;
        const auto module = Entered(c.goal, c.ages[1], "Amount", c.amount);
        const Money income = module->Set().Current().Amount("Amount");
        for (int day = 1; day < 4; ++day) {
            module->FormSave();
            module->FormShowRecord(module->Key());
            // A new date each time, one to three days after goalDay, makes the next save work out
            // the plans again. The save after the loop does so for the last date.
            module->Set("InsuranceTransaction").Current()["Date"] = goalDay.addDays(day);
        }
        module->FormSave();
        module->FormShowRecord(module->Key());
        EXPECT_EQ(module->Set().Current().Amount("Amount"), income) << c.goal;
        // The reached amount may lie above the wish. Stored as the cost is the wish itself, which
        // is where the next calculation begins.
        EXPECT_EQ(db->Amount("select ExpectedCost from BestCombinationNeed where BestCombinationInternalNo = :goal", {{"goal", module->Key()}}),
                  c.amount)
            << c.goal;
    }
}

// The first of them shows the premium in place of the budget.
TEST_P(GoalDialogs, SayThatABudgetIsTooSmall)
{
    sample::LoadTariff(*db);
    for (const auto& [goal, age] : {std::pair{9, 40}, {14, 30}})
        for (const int budget : {1'000, 1'00'000}) {
            const auto module = Entered(goal, age, "Budget", budget);
            const Fields& fields = module->entity.pages[0].fields;
            // The note is a field of its own, found by its caption. Its condition tells whether it
            // is shown for the entry.
            const auto note = std::ranges::find(fields, "These plans cost more than the budget.", &Field::caption);
            ASSERT_NE(note, fields.end());
            // 1,000 can't pay for the smallest plans of these goals, 1,00,000 can.
            EXPECT_EQ(note->only->holds(module->Set().Current()), budget == 1'000) << goal;
        }
}

TEST_P(GoalDialogs, WithoutRatesNothingIsStored)
{
    // The tariff is left out on purpose, so each goal meets a plan without a rate.
    const QStringList before = Stored();
    for (const GoalCase& c : goalCases) {
        // A proposal without rates does not fail while it is typed. The save refuses it, and must
        // do so before it writes the first row.
        const auto module = Entered(c.goal, c.ages[1] + 1, "Amount", c.amount);
        EXPECT_THAT(RefusalOf([&] { module->FormSave(); }).toStdString(), testing::StartsWith("The tariff has no rate for plan")) << c.goal;
    }
    EXPECT_EQ(Difference(Stored(), before), "");
}

TEST_P(GoalDialogs, OfferWhatSuitsTheLife)
{
    sample::LoadTariff(*db);
    // Gives the first and the last choice as "60-65", or an empty text when nothing is offered.
    const auto offered = [](EntityModule& module, const char* column) {
        const Codes& codes = *module.Offered(module.Set().Current(), column);
        return codes.empty() ? QString() : codes.front().first + '-' + codes.back().first;
    };
    const auto pension = Module(1);
    pension->FormRefresh();
    const Row entry = pension->Set().Current();
    entry["HolderInternalNo"] = AddMember("Anil", BornAt(30));
    EXPECT_EQ(std::pair(entry.Int("BenefitStartAge"), entry.Int("BenefitEndAge")), std::pair(42, 74));
    entry["BenefitStartAge"] = 60;
    entry["ProposeMinPlan"] = false;
    entry["Inflation"] = 5;
    // The start of 60 and a pension other than the minimum plan leave the ages 60 to 65. The 74
    // proposed before is no longer among them and becomes 65.
    EXPECT_EQ(offered(*pension, "BenefitEndAge"), "60-65");
    EXPECT_EQ(entry.Int("BenefitEndAge"), 65);
    entry["ProposeMinPlan"] = true;
    EXPECT_EQ(entry.Amount("Inflation"), 0) << "such a pension doesn't grow";

    const auto annuity = Entered(7, 30, "Amount", 1'00'000);
    annuity->Set().Current()["PlanInternalNo"] = 830;
    // The amount belonged to the former plan and is emptied with it.
    EXPECT_FALSE(annuity->Set().Current().Has("Amount"));
    annuity->Set().Current()["BenefitStartAge"] = 43;
    EXPECT_EQ(offered(*annuity, "PPT"), "8-9");
    annuity->Set().Current()["BenefitStartAge"] = 47;
    EXPECT_TRUE(annuity->Set().Current().IsSettled("PPT"));

    // An income of Bandhan begins after 15, 20, 25 or 30 years.
    const auto income = Entered(18, 25, "Amount", 60'000);
    const Row bandhan = income->Set().Current();
    // The refusal comes with the typing and not with the save.
    EXPECT_EQ(RefusalOf([&] { bandhan["BenefitStartTerm"] = 22; }), "After Years must be one of 15, 20, 25, 30");
    bandhan["HolderInternalNo"] = AddMember("Child", BornAt(8));
    // The term chosen for a holder of 25 is dropped when a child of 8 takes his place, because
    // only 25 and 30 years are offered now.
    EXPECT_FALSE(bandhan.Has("BenefitStartTerm"));
    EXPECT_EQ(offered(*income, "BenefitStartTerm"), "25-30");

    const auto schooling = Entered(14, 30, "Amount", 1'00'000);
    EXPECT_EQ(RefusalOf([&] { schooling->Set().Current()["SecondInternalNo"] = AddMember("Older", BornAt(2)); }),
              "Child Age must be between 0 - 1 yrs");
    const auto care = Module(11);
    care->FormRefresh();
    care->Set().Current()["HolderInternalNo"] = AddMember("Parent", BornAt(30));
    // A child of 5 is just accepted and one of 6 refused, so both sides of the limit are tried.
    care->Set().Current()["SecondInternalNo"] = AddMember("Five", BornAt(5));
    EXPECT_EQ(RefusalOf([&] { care->Set().Current()["SecondInternalNo"] = AddMember("Six", BornAt(6)); }), "Child Age must be between 0 - 5 yrs");
    // A life without a birth date can be chosen, but its plans can't be priced, so the save names
    // the person.
    care->Set().Current()["HolderInternalNo"] = AddMember("Ageless", {});
    EXPECT_EQ(RefusalOf([&] { care->FormSave(); }), "The birth date of Ageless is not known");
    EXPECT_EQ(RefusalOf([&] { care->Set().Current()["IncomeTaxSlab"] = 1'00'000; }), "Income Tax Slab must be between 0 and 100");
}

// What was proposed for one person goes with him. What was typed comes back with the person that it suits.
TEST_P(GoalDialogs, KeepNothingThatWasProposedForSomebodyElse)
{
    sample::LoadTariff(*db);
    for (const GoalCase& c : goalCases) {
        const int right = AddMember("Right", BornAt(c.ages[1]));
        // Starts a new entry, chooses the given holders one after another and types the values
        // whenever the right one is chosen. Values that a goal refuses are passed over, as the
        // same list serves all the goals.
        const auto after = [&](const std::vector<int>& chosen, const Values& typed = {}) {
            const auto module = Module(c.goal);
            module->FormRefresh();
            const Row entry = module->Set().Current();
            for (const int holder : chosen) {
                entry["HolderInternalNo"] = holder;
                if (holder == right)
                    for (const auto& [column, value] : typed) RefusalOf([&] { entry[column] = value; });
            }
            return EntryOf(*module);
        };
        const Wish wish = UsualWish(c.goal, c.ages[1]);
        // Where the usual wish has no age, 60 and 66 are typed, so that the goals with such fields
        // always get something to lose.
        const Values typed{{"BenefitStartAge", wish.BenefitStartAge ? wish.BenefitStartAge : 60},
                           {"BenefitEndAge", wish.BenefitEndAge ? wish.BenefitEndAge : 66},
                           {"BenefitStartTerm", 20}};
        for (const int age : {c.ages[0], c.ages[2]}) {
            SCOPED_TRACE(testing::Message() << "goal " << c.goal << ", another one of " << age);
            const int other = AddMember("Other", BornAt(age));
            // Choosing somebody else first must leave the entry as if only the right person had
            // ever been chosen.
            EXPECT_EQ(Difference(after({other, right}), after({right})), "");
            EXPECT_EQ(Difference(after({right, other, right}, typed), after({right}, typed)), "");
        }
    }
}

TEST_P(GoalDialogs, PlanDetailsLeftAloneChangeNoLine)
{
    sample::LoadTariff(*db);
    for (const GoalCase& c : goalCases) {
        SCOPED_TRACE(c.goal);
        const auto module = Entered(c.goal, c.ages[1], "Amount", c.amount);
        module->FormSave();
        const QStringList before = StoredLines();
        InNextWindow([&] {
            // Brought to the size it asks for, so that the check below measures the layout and not
            // the size of the screen.
            TopWindow()->resize(TopWindow()->sizeHint());
            KeepPicture(*TopWindow(), "goal-" + QString::number(c.goal));
            // Each goal dialog has to fit into 1240 by 660 pixels.
            EXPECT_TRUE(QRect(0, 0, 1240, 660).contains(QRect({}, TopWindow()->size())));
            InNextWindow([&] {
                KeepPicture(*TopWindow(), "goal-lines-" + QString::number(c.goal));
                Confirm();
            });
            Click("Sho&w/Edit Plan Details");
            Confirm();
        });
        screens.Open("Combination", module->Key());
        EXPECT_EQ(Difference(StoredLines(), before), "");
        EXPECT_EQ(answers.said.size(), 2) << qPrintable(answers.said.join('\n'));
        // The messages are counted for each goal, so the next one begins with none.
        answers.said.clear();
    }
}

// A quotation would refuse a child as proposer, and accident cover that leaves too little to another plan.
TEST_P(GoalDialogs, PlanDetailsTakeBackWhateverAGoalHasProposed)
{
    sample::LoadTariff(*db);
    // A holder of 11, and two plans that share the accident cover of one life: both were proposed,
    // so both must be accepted again.
    for (const auto& [goal, age, amount] : {std::tuple{15, 11, 50'000}, {13, 35, 5'00'000}}) {
        SCOPED_TRACE(goal);
        const auto module = Entered(goal, age, "Amount", amount);
        module->FormSave();
        const QStringList before = StoredLines();
        // Nothing is edited. Opening the details and confirming both dialogs is enough to send the
        // lines through the checks of a quotation.
        EditPlanDetails(module->Key(), [](RecordSet&) {});
        EXPECT_EQ(Difference(StoredLines(), before), "");
    }
}

TEST_P(GoalDialogs, LinesChangedByHandAreStoredAndNotWorkedOutAgain)
{
    sample::LoadTariff(*db);
    const auto module = Entered(18, 25, "Amount", 2'00'000);
    module->FormSave();
    EditPlanDetails(module->Key(), [](RecordSet& lines) {
        EXPECT_EQ(lines.Count(), 1);    // Those of the proposer, whom the menu has chosen.
        EXPECT_GT(lines.At(0).Amount("ServiceTax"), 0);
        lines.At(0)["SumAssured"] = Money(20'00'000);
        lines.At(0)["Mode"] = "H";
    });

    module->FormShowRecord(module->Key());
    const Proposal pair = ReadProposal(module->Set().Current());
    ASSERT_EQ(pair.size(), 2u);
    EXPECT_EQ(std::pair(pair[0].SumAssured, pair[1].SumAssured), std::pair(Money(25'00'000), Money(20'00'000)));
    EXPECT_EQ(pair[1].Riders.size(), 1u);
    // Mode H is paid twice a year, so the second premium counts double for the year, and 4.5
    // percent of tax comes on top. The margin of 2 is for rounding.
    EXPECT_NEAR(module->Set().Current().Amount("ComputedPremium").ToDouble(), (pair[0].Premium + 2 * pair[1].Premium).ToDouble() * 1.045, 2);
}

// They stand above the lines, which stay as they are otherwise.
TEST_P(GoalDialogs, TheLivesChosenInThePlanDetailsAreThoseOfEveryLine)
{
    sample::LoadTariff(*db);
    // The holder is a child of 0, for whom somebody else has to be the proposer.
    const auto module = Entered(5, 0, "Amount", 30'00'000);
    module->FormSave();
    const int father = AddMember("Father", BornAt(30));
    EditPlanDetails(module->Key(), [&](RecordSet& lines) {
        // The lives belong to the quotation above the lines and are reached through a line of it.
        const Row header = lines.Current().In("Quotation");
        header["ProposerInternalNo"] = header["JointHolderInternalNo"] = father;
    });
    // The father becomes the proposer of each line. The joint holder falls back to 0, though he
    // was chosen too, as these plans insure one life.
    for (const lines::PlanLine& line : combinationLines.Load(module->Key().toInt()))
        EXPECT_EQ(std::pair(line.ProposerInternalNo, line.JointHolderInternalNo), std::pair(father, 0)) << "one life is insured";
}

// A combination has no place for the option of a plan, and nobody has asked for its maturity in instalments.
TEST_P(GoalDialogs, ALineAddedByHandBringsWhatItWasPricedFor)
{
    // The added plan needs the wider tariff to be priced.
    sample::LoadTariffOfEveryPlan(*db);
    const auto module = Entered(10, 5, "Amount", 2'00'000);
    module->FormSave();
    EditPlanDetails(module->Key(), [](RecordSet& lines) {
        const Row line = lines.Add();
        for (const auto& [column, value] : Values{{"PlanInternalNo", 834}, {"Term", 20}, {"SumAssured", 10'00'000}, {"SurvivalBenefitOption", 1}})
            line[column] = value;
        // An option may be typed, but the line must not keep it, because it could not be stored
        // and the price would no longer match.
        EXPECT_FALSE(lines::HasOptions(quotationLines.Read(line)));
    });
    // The new line was added after the proposed ones and is loaded as the last.
    const lines::PlanLine added = combinationLines.Load(module->Key().toInt()).back();
    EXPECT_EQ(added.PlanInternalNo, 834);
    // The stored maturity must be the one that the stored line itself gives, with no trace of the
    // option.
    EXPECT_EQ(added.MaturityAmount, lines::MaturityOf(added));
    EXPECT_EQ(added.InstallmentPeriod, 0);
}

TEST_P(GoalDialogs, YearsFollowLinesThatAreChangedByHand)
{
    sample::LoadTariff(*db);
    const auto module = Entered(17, 28, "Amount", 2'00'000);
    const Row entry = module->Set().Current();
    ASSERT_EQ(entry.Int("BenefitStartTerm"), 15);
    Proposal lines = ReadProposal(entry);
    // Paying for 20 years in place of 10 moves the income: it begins after 20 years and no longer
    // after 15.
    lines[0].PremiumPayingTerm = 20;
    SetChangedProposal(*FindGoal(17), entry, lines);
    EXPECT_EQ(entry.Int("BenefitStartTerm"), 20);
    module->FormSave();
    // The holder is 28, so the need falls due at 28 + 20 = 48.
    EXPECT_EQ(module->Set("BestCombinationNeed").At(0).Int("RequiredAtAge"), 48) << "the paper tells it";

    const auto saakar = Entered(13, 35, "Amount", 2'00'000);
    const Row pension = saakar->Set().Current();
    lines = ReadProposal(pension);
    // Both plans now run for 25 years, and 35 + 25 gives a pension from 60.
    lines[0].Term = lines[1].Term = 25;
    SetChangedProposal(*FindGoal(13), pension, lines);
    EXPECT_EQ(pension.Int("BenefitStartAge"), 60);
}

// Else the dialog would promise a pension that nothing pays for.
TEST_P(GoalDialogs, AnEndowmentThatIsChangedByHandBuysAnotherAnnuity)
{
    sample::LoadTariff(*db);
    const auto module = Entered(7, 30, "Amount", 2'00'000);
    const Row entry = module->Set().Current();
    const auto change = [&](int term, Money sum, Money price) {
        Proposal lines = ReadProposal(entry);
        lines[0].Term = lines[0].PremiumPayingTerm = term;
        lines[0] = WithSum(lines[0], sum);
        if (price > 0) lines[1] = WithSum(lines[1], price);
        SetChangedProposal(*FindGoal(7), entry, lines);
        return ReadProposal(entry);
    };
    const Proposal bought = change(20, 10'00'000, 0);
    // What the endowment pays is what the annuity costs, and the annuity begins on the day the
    // endowment ends, 20 years after goalDay.
    EXPECT_EQ(bought[1].SumAssured, bought[0].MaturityAmount);
    EXPECT_EQ(bought[1].DOC, goalDay.addYears(20));
    EXPECT_EQ(entry.Amount("ComputedReturn"), bought[1].Annuity);
    // The endowment ends at 30 + 20 = 50, and the pension is first paid the year after.
    EXPECT_EQ(entry.Int("BenefitStartAge"), 51);
    change(20, 10'00'000, 30'00'000);
    // The sum set by hand just before is kept, although the endowment has changed again.
    EXPECT_EQ(change(20, 12'00'000, 0)[1].SumAssured, 30'00'000) << "the client adds money of his own";
}

TEST_P(GoalDialogs, FromTheRegisterThroughTheChooserToThePresentation)
{
    sample::LoadTariff(*db);
    AddMember("Anil Patil", BornAt(32));
    AddMember("Meera Patil", BornAt(4));
    Register list(*db, *screens.Find("Combination"), screens);
    list.findChild<RegisterFilter*>()->ChooseAll();
    list.resize(1200, 500);
    list.show();
    // Typed keys go to the active window, so the test waits until the list is the active one.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&list));
    InNextWindow([&] {
        auto* tree = TopWindow()->findChild<QTreeWidget*>();
        // Searches the tree anew each time, as filtering by age may take items away.
        const auto find = [&](const char* caption) { return tree->findItems(caption, Qt::MatchRecursive).value(0); };
        KeepPicture(*TopWindow(), "goal-chooser-group");
        TypeText("32");
        // The list is filtered some time after the typing, so the test waits until a goal that
        // does not suit 32 has gone.
        ASSERT_TRUE(QTest::qWaitFor([&] { return !find("Jeevan Umang"); }));
        tree->setCurrentItem(find("Marriage Fund"));
        KeepPicture(*TopWindow(), "goal-chooser");
        InNextWindow([&] {
            EXPECT_EQ(TopWindow()->windowTitle(), "Marriage Fund");
            // The fields are filled in the order of the dialog. The empty text is the age at the
            // marriage, and leaving it out is what brings the message below.
            for (const char* text : {"Anil Patil", "Meera Patil", "", "30.6", "2500000"}) EnterText(text);
            EXPECT_THAT(answers.said, ElementsAre("Marriage At Age must be entered"));
            TopWindow()->findChild<QLineEdit*>("BenefitStartAge")->setFocus(Qt::TabFocusReason);
            EnterText("25");
            EXPECT_TRUE(TopWindow()->findChild<QLabel*>("ComputedReturn")->text().startsWith("25,"));
            Confirm();
        });
        Click("&Next");
    });
    list.Add();
    // The first message was checked inside the dialog, so the comparison begins with the second.
    EXPECT_THAT(answers.said.mid(1), ElementsAre("Combination saved as No. 1", "Do You Want to See Preview of Presentation"));
    ASSERT_EQ(list.Set().Count(), 2);
    KeepPicture(list, "goal-register");
    screens.ShowFavorite("Quorvane Presentation");
    const QString report = "Optara Presentation " + list.Set().At(0).Text("BestCombinationInternalNo");
    // Noted twice: once for the preview that was offered after the save, once for the favourite.
    // Asking for the Quorvane presentation leads to the Optara one here.
    EXPECT_THAT(screens.shown, ElementsAre(report, report));

    answers.said.clear();
    list.findChild<Grid*>()->TickAll(true);
    list.Delete();
    // One question for all the ticked rows together, not one for each.
    EXPECT_EQ(answers.said.size(), 1);
    EXPECT_EQ(db->Int("select count(*) from BestCombination"), 0);
}

TEST_P(GoalDialogs, EnterAfterTheAgeLeadsToTheGoalsThatSuitIt)
{
    InNextWindow([&] {
        // The pointer turns null if the chooser is destroyed, so the comparison below can't meet a
        // dead window.
        const QPointer<QWidget> chooser = TopWindow();
        EXPECT_LE(chooser->minimumSizeHint().width(), 1000) << "a small screen cuts off its buttons";
        auto* tree = chooser->findChild<QTreeWidget*>("trvCombination");
        // A goal is already selected, so Enter in the age field would open it if the key were
        // passed on to the main button.
        tree->setCurrentItem(tree->topLevelItem(0)->child(0));
        chooser->findChild<QLineEdit*>("sleFilterAge")->setFocus(Qt::TabFocusReason);
        EnterText("30");
        EXPECT_EQ(TopWindow(), chooser) << "no goal has opened";
        EXPECT_TRUE(tree->hasFocus());
        Click("&Cancel");
    });
    screens.Open("Combination");
}

TEST_P(GoalDialogs, AnUnknownNumberOfAnOlderCombinationLeadsToTheChooser)
{
    Preview preview(*db, *screens.FindReport("Quorvane Presentation"), screens);
    preview.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&preview));
    preview.findChild<QLineEdit*>("record")->setFocus();
    // Queued before the number is entered, as that is what opens the chooser.
    InNextWindow([&] {
        EXPECT_TRUE(TopWindow()->findChild<QTreeWidget*>("trvCombination"));
        Click("&Cancel");
    });
    EnterText("77");
    EXPECT_THAT(answers.said, ElementsAre("The Combination No 77 does not exist. Do You want to create ?"));
}

TEST_P(GoalDialogs, AnSmsSaysWhatTheCardSays)
{
    QString message;
    // A screen under this name takes the place of the real one and keeps the message it is given.
    screens.Add({"Send SMS", {}, [&](Screens&, const QVariant& given) { message = given.toMap().value("Message").toString(); }});
    // Holds until the end of the test. It comes before the chooser is built, so that the captions
    // are Hindi too.
    const InLanguage hindi("HIN");
    TfrmCombinationDlg chooser(screens);
    auto* tree = chooser.findChild<QTreeWidget*>("trvCombination");
    // Tries one item after another until a message arrives. The loop then ends without another
    // selection, so the current item is the goal that was sent.
    for (QTreeWidgetItemIterator goal(tree); *goal && message.isEmpty(); ++goal) {
        tree->setCurrentItem(*goal);
        for (auto* button : chooser.findChildren<QPushButton*>())
            if (button->text() == Tr("Sen&d SMS...")) button->click();
    }
    const QString offer = CardOfGoal(tree->currentItem()->data(0, Qt::UserRole).toInt()).offer;
    // The offer must really have a translation. Otherwise the comparison below would also hold for
    // an English message.
    EXPECT_NE(message, offer);
    EXPECT_EQ(message, Tr(offer));
}

TEST_P(GoalDialogs, ACardIsSharedWithTheAgentsNameOnItsBand)
{
    db->Run("update LetterHead set Prefix = 'Mr.', Name = 'Suresh Joshi', Address1 = :address", {{"address", "12 Station Road\r\nPune 411001"}});
    const QTemporaryDir folder;
    // Saved twice: before a name is typed, which is refused, and then as offer.txt, which has to
    // become offer.jpeg because the card is written as a picture.
    InNextWindow([&] {
        KeepPicture(*TopWindow(), "goal-share");
        PressButton(Qt::Key_S);
        TopWindow()->findChild<QLineEdit*>("file")->setFocus();
        TypeText(folder.filePath("offer.txt"));
        PressButton(Qt::Key_S);
    });
    ShareCard(screens, CardOfGoal(12));
    EXPECT_THAT(answers.said, ElementsAre("Invalid File Name", "File " + folder.filePath("offer.jpeg") + " Successfully generated"));
    const QImage page(folder.filePath("offer.jpeg"));
    ASSERT_FALSE(page.isNull());
    if (const QString pictures = qEnvironmentVariable("PICTURES"); !pictures.isEmpty()) page.save(pictures + "/goal-card.png");
    // The sides of A5 in landscape, 210 by 148 millimetres.
    EXPECT_NEAR(double(page.width()) / page.height(), 210 / 148.0, 0.01);
    // A point near the right end of the band, 8 pixels above the lower edge, where the colour
    // should not be covered by the name. JPEG changes colours slightly, so red is tested by bounds
    // and not by one exact value.
    const QColor band = page.pixelColor(page.width() * 9 / 10, page.height() - 8);
    EXPECT_TRUE(band.red() > 0xA0 && band.green() < 0x20) << qPrintable(band.name());
}

}
}
