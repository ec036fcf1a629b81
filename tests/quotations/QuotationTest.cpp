/*
 * Drives the quotation document as its dialog would: a test types into records, and reads the
 * figures that follow, the refusals and what the database holds after a save. The fixture opens a
 * quotation for the client. Type leaves a line in edit, Post finishes it, and TickRider goes
 * through the options dialog by way of `desk.user`. Rates have to be loaded before a line that
 * needs them is typed. Figures are mostly compared with each other or with a fresh pricing, so
 * that the sample tariff can change without breaking them.
 */
#include "clients/people/Lives.h"
#include "lines/LineGrid.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "quotations/QuotationBook.h"
#include "worth/Worth.h"
#include <QSqlRecord>

using namespace lines;

class Quotations : public QuotationBook {
protected:
    // The quotation is open before a test loads its rates, which is early enough because no line
    // has been priced yet.
    Quotations() { Start(); }

    // May be called again within a test: the module then holds a new quotation, and whatever
    // wasn't saved of the former one is given up.
    void Start(int holder = client)
    {
        module.FormRefresh();
        module.Set().Current()["HolderInternalNo"] = holder;
    }
    RecordSet& Lines() { return module.Set("QuotationDetail"); }
    RecordSet& Riders() { return module.Set("QuotationDetailRider"); }
    // Typed in the order of the grid; the line stays in edit.
    Row Type(int plan, int term, Money sum)
    {
        const Row line = Lines().Add();
        line["PlanInternalNo"] = plan;
        line["Term"] = term;
        // Zero leaves the field untouched instead of writing a zero, for tests in which a premium
        // or a maturity amount has to find the sum.
        if (sum > 0) line["SumAssured"] = sum;
        return line;
    }
    Row Post(int plan, int term, Money sum)
    {
        const Row line = Type(plan, term, sum);
        Lines().Post(line);
        return line;
    }
    // With `ok` false the rider is ticked and the dialog then cancelled. The function left in
    // `desk.user` refers to this call's parameters, so a test has to set it anew before it opens
    // another dialog itself.
    void TickRider(Row line, int rider, Money sum, bool ok = true)
    {
        desk.user = [&](EntityModule& dialog) {
            const Row offered = dialog.Set("Rider").Find({{"RiderInternalNo", rider}});
            offered["Selected"] = true;
            offered["SumAssured"] = sum;
            return ok;
        };
        EditOptions(quotationLines, line, desk);
    }
    // Makes one text of each stored row, the table's name first and then its columns, so that two
    // states of the database can be compared as lists. Null is written as a word to tell it from
    // an empty text, and the order by the first three columns keeps equal contents in equal order.
    QStringList Dump()
    {
        QStringList rows;
        for (const QString table : {"Quotation", "QuotationDetail", "QuotationDetailRider", "QuotationDetailHolder", "QuotationTopup"})
            for (QSqlQuery row = db->Run("select * from " + table + " order by 1, 2, 3"); row.next();) {
                rows << table;
                for (int i = 0; i < row.record().count(); ++i) rows.last() += '|' + (row.isNull(i) ? "null" : row.value(i).toString());
            }
        return rows;
    }

    // The rider's 11 and the client's 11 are keys of different tables.
    static constexpr int termRider = 11, accidentRider = 6;
    EntityModule module{*db, Quotation()};
};
BOTH_ENGINES(Quotations);

// One raises the sum, the other corrects the date: the tax that follows from that is the tax on the former premium.
TEST_P(Quotations, TwoDesksMakeNoTaxThatFitsNoPremium)
{
    LoadRates();
    Post(814, 20, 5'00'000);
    module.FormSave();
    const QVariant key = module.Key();
    EntityModule other(*db, Quotation());
    // Both modules read the same stored state before either changes it, otherwise there would be
    // no conflict to find.
    for (EntityModule* desk : {&module, &other}) desk->FormShowRecord(key);
    other.Set("QuotationDetail").At(0)["SumAssured"] = Money(10'00'000);
    // The date alone is typed here, but before 22 September 2025 a tax is due, so the line's tax
    // changes with it, reckoned from the premium of 5,00,000 that this desk still shows.
    module.Set("InsuranceTransaction").Current()["Date"] = QDate(2025, 4, 3);
    // The other desk has to save first, so that the line read by this one is out of date when its
    // own save comes.
    other.FormSave();
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Another user has changed or deleted this record. Please open it again.");
}

// Emptying a field that the program can work out asks for its own figure again, while a field that
// only the user can give stays empty and stops the save.
TEST_P(Quotations, AnEmptiedFigureIsWorkedOutAnew)
{
    LoadRates();
    for (const char* column : {"Premium", "MaturityAmount"}) {
        // A new quotation for each column, so that the second one starts from figures that nobody
        // has typed over.
        Start();
        const Row line = Type(814, 20, 5'00'000);
        const Money before = line.Amount(column);
        ASSERT_GT(before, 0);
        // The null is answered at once: by the next statement the field holds the former figure
        // again.
        line[column] = QVariant();
        EXPECT_EQ(line.Amount(column), before) << column;
        EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "") << column;
    }
    // Nothing on the quotation yields its date, so here the emptied field remains and the save
    // names it.
    module.Set("InsuranceTransaction").Current()["Date"] = QVariant();
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Date must have a value");

    Start();
    Post(818, 20, 3'00'000);
    module.FormSave();
    // Read back from the database, so that IsChanged below compares with stored values and not
    // with those of typing.
    module.FormShowRecord(module.Key());
    const Row pension = Lines().At(0);
    pension["SumAssured"] = QVariant();
    EXPECT_FALSE(pension.Has("SumAssured") || pension.Has("Premium")) << "its other figures follow from it";
    // The same sum as before has to bring back every dependent figure exactly; one that came out
    // differently would leave the line changed.
    pension["SumAssured"] = 3'00'000;
    EXPECT_FALSE(pension.IsChanged());
}

// A new book lacks the bonus rates of plan 834.
TEST_P(Quotations, TheSaveTellsWhatAMaturityAmountLacks)
{
    Start(child);
    // The holder is five years old and can't propose, so an adult has to be named before the save.
    module.Set().Current()["ProposerInternalNo"] = client;
    const Row line = module.Set("QuotationDetail").Add();
    // Written in this order because the plan decides what the later fields may hold.
    for (const auto& [column, value] : Values{{"PlanInternalNo", 834}, {"Term", 20}, {"PremiumPayiTerm", 15}, {"SumAssured", 5'00'000}})
        line[column] = value;
    ASSERT_GT(line.Amount("Premium"), 0);
    module.FormSave();
    // Drops what was said up to here, so that the comparison below sees the message of the hook
    // alone.
    answers.said.clear();
    // The test runs the hook itself. The number is 1 because this is the first quotation of a new
    // database, and the rates that weren't found are appended to the same message.
    module.entity.saved(module.Set().Current());
    EXPECT_EQ(answers.said, QStringList("Presentation saved as No. 1\n" + MissingRates({"834"})));
}

TEST_P(Quotations, EachTermOfTheListNamesTheAgeAtMaturity)
{
    LoadRates();
    const Row line = Type(814, 20, 0);
    // Counts the entries that have both this text and the value 20, so an entry with the right
    // term but another age counts as none.
    const auto offers = [&](const char* text) { return std::ranges::count(*module.Offered(line, "Term"), Codes::value_type{text, 20}); };
    // The client is 35 at the start, and 35 + 20 = 55.
    EXPECT_TRUE(offers("20 (age 55)"));
    // A start one year earlier finds him at 34, so the same term ends at 54.
    line["CommencementDate"] = Today().addYears(-1);
    // Another commencement date empties the plan, so it has to be chosen again before there are
    // terms to offer.
    line["PlanInternalNo"] = 814;
    EXPECT_TRUE(offers("20 (age 54)"));
}

// The proposer follows the holder only as long as nobody has typed one. Once the client is chosen,
// two further changes of the holder leave him in place, also the one to the wife, who proposed for
// herself before.
TEST_P(Quotations, TheHolderProposesUntilAnotherIsChosen)
{
    Start();
    const Row q = module.Set().Current();
    q["HolderInternalNo"] = wife;
    EXPECT_EQ(q.Int("ProposerInternalNo"), wife);
    q["ProposerInternalNo"] = client;
    q["HolderInternalNo"] = child;
    q["HolderInternalNo"] = wife;
    EXPECT_EQ(q.Int("ProposerInternalNo"), client);
}

TEST_P(Quotations, ALineFollowsItsFields)
{
    // Hides the fixture's day for this test: in January 2025 the tax is still due, in December
    // 2026 it isn't.
    const ClockAt taxed{QDate(2025, 1, 10)};
    LoadRates();
    // The fixture opened its quotation under the other day, so a new one is needed to take its
    // dates from this clock.
    Start();
    const Row line = Type(814, 20, 5'00'000);
    EXPECT_EQ(line.Date("CommencementDate"), Today());
    EXPECT_EQ(module.Set().Current().Int("ProposerInternalNo"), client);
    EXPECT_EQ(line.Int("PremiumPayiTerm"), 20);
    EXPECT_EQ(line.Text("Mode"), "Y");
    const Money premium = line.Amount("Premium"), maturity = line.Amount("MaturityAmount");
    ASSERT_GT(premium, 0);
    // The tax is 4.5 percent of the premium, and half a unit is left for rounding: 20,000 would
    // give 900.
    EXPECT_NEAR(line.Amount("ServiceTax").ToDouble(), premium.ToDouble() * 0.045, 0.5);
    EXPECT_EQ(line.Amount("PremiumWithSTax"), premium + line.Amount("ServiceTax"));
    // The bonus is paid per thousand of the sum and per year. 5,00,000 has 500 thousands, so over
    // 20 years a bonus of 40 would add 20 * 500 * 40 = 4,00,000. The plan may pay more than that,
    // hence the lower bound.
    EXPECT_GE(maturity, 5'00'000 + 20 * 500 * line.Amount("Bonus"));

    // One more of bonus adds exactly 20 * 500 = 10,000 at maturity and leaves the premium as it
    // is, since the bonus is no part of the price.
    line["Bonus"] = line.Amount("Bonus") + 1;
    EXPECT_EQ(line.Amount("MaturityAmount"), maturity + 20 * 500);
    EXPECT_EQ(line.Amount("Premium"), premium);
    line["Mode"] = "Q";
    // A quarter's premium is somewhat more than a fourth of the yearly one, so the bound is a
    // third.
    EXPECT_LT(line.Amount("Premium"), premium / 3);

    // A sum that the plan doesn't sell is refused as it is typed, and the line keeps the one it
    // had.
    EXPECT_NE(RefusalOf([&] { line["SumAssured"] = Money(5'00'001); }), "");
    EXPECT_EQ(line.Amount("SumAssured"), 5'00'000);
    module.Set("InsuranceTransaction").Current()["Date"] = QDate(2025, 9, 22);    // The day on which the tax ended.
    EXPECT_EQ(line.Amount("ServiceTax"), 0);
    EXPECT_EQ(line.Amount("PremiumWithSTax"), line.Amount("Premium"));
    // A move of only three days empties the plan and whatever hung on it, so the date has to be
    // typed before them.
    line["CommencementDate"] = Today().addDays(3);
    EXPECT_FALSE(line.Has("PlanInternalNo") || line.Has("Term") || line.Has("Premium") || line.Has("SumAssured"));
}

// A typed premium is a budget: the largest sum it can buy is looked for, and the field then shows
// what that sum really costs. Since sums are sold in steps, this is the budget or a little less.
TEST_P(Quotations, TheSumForAPremiumNeverCostsMoreAndIsTheLargest)
{
    LoadRates();
    for (const auto& [plan, term] : {std::pair{814, 20}, {815, 25}, {820, 20}, {823, 20}, {836, 21}, {818, 20}})
        for (const Money budget : {30'000, 47'111, 1'00'000}) {
            SCOPED_TRACE(QString("%1 for %2").arg(plan).arg(budget.ToText()).toStdString());
            Start();
            const Row line = Type(plan, term, 0);
            line["Premium"] = budget;
            EXPECT_LE(line.Amount("Premium"), budget);
            // For 47,111 the price has to lie above 44,755.45 and not above 47,111, which catches
            // a search that stops too early.
            EXPECT_GT(line.Amount("Premium"), budget * 0.95);
            // The search must leave the line as a pricing of the found sum alone would, with
            // nothing over from sums it tried on the way.
            EXPECT_EQ(line.Amount("Premium"), Priced(quotationLines.Read(line)).Premium);
            EXPECT_EQ(RefusalOf([&] { Lines().Post(line); }), "");
        }
    // Twenty budgets close together bring the found sum down in small steps from the 3,00,000
    // typed first, and the accident cover must not stay above it.
    for (int budget = 15'000; budget < 16'000; budget += 50) {
        Start();
        const Row pension = Type(818, 10, 3'00'000);
        pension["Premium"] = Money(budget);
        EXPECT_LE(pension.Amount("AccidentAmount"), pension.Amount("SumAssured")) << budget;
    }
    Start();
    const Row line = Type(814, 20, 2'00'000);
    // With a rider the 50,000 has to pay for both, and the rider's own sum moves with the sum
    // found for the line.
    TickRider(line, termRider, 1'00'000);
    line["Premium"] = Money(50'000);
    EXPECT_LE(line.Amount("Premium"), 50'000);
    EXPECT_EQ(Riders().At(0).Amount("SumAssured"), line.Amount("SumAssured"));
    // 100 can't buy even the least sum. The refusal tells what that sum costs, so that the user
    // knows where to begin.
    EXPECT_TRUE(RefusalOf([&] { line["Premium"] = Money(100); }).startsWith("The least sum assured of this plan, 1,00,000, costs"));
    Start();
    const Row small = Type(843, 15, 0);
    // The budget of a crore stops at the plan's largest sum, so here the lower bound of 95 percent
    // isn't asked for.
    small["Premium"] = Money(1'00'00'000);
    EXPECT_EQ(small.Amount("SumAssured"), 3'00'000) << "no larger one is sold";

    const Row cover = Type(905, 20, 10'00'000);
    const Money price = cover.Amount("Premium");
    ASSERT_GT(price, 0);
    // Where the tariff has a price and the plan has no way from a premium to a sum, the typed
    // 90,000 gives way to the price and the sum stays.
    cover["Premium"] = Money(90'000);
    EXPECT_EQ(cover.Amount("Premium"), price) << "this plan finds no sum for a premium";
}

// Runs the reckoning backwards from the benefit. A savings plan looks for the sum that yields at
// least the amount; a pension bought at once looks for the purchase price that yields the annuity.
TEST_P(Quotations, AMaturityAmountFindsTheSumAndAnAnnuityThePremium)
{
    LoadRates();
    const Row line = Type(814, 20, 0);
    line["MaturityAmount"] = Money(20'00'000);
    EXPECT_GE(line.Amount("MaturityAmount"), 20'00'000);
    // The sum found may overshoot by less than one percent, that is 20,000 on 20,00,000.
    EXPECT_LT(line.Amount("MaturityAmount"), 20'20'000);
    EXPECT_GT(line.Amount("Premium"), 0);

    const Row pension = Lines().Add();
    pension["PlanInternalNo"] = 189;
    // Both modes come with the plan, a single payment and a monthly annuity, without being typed.
    EXPECT_EQ(pension.Text("Mode") + pension.Text("AnnuityMode"), "PM");
    pension["Premium"] = Money(10'00'000);
    // For this plan the maturity amount holds the annuity itself, the same figure as the Annuity
    // field.
    const Money annuity = pension.Amount("MaturityAmount");
    ASSERT_GT(annuity, 0);
    EXPECT_EQ(pension.Amount("Annuity"), annuity);
    pension["MaturityAmount"] = annuity * 2;
    // Twice the annuity costs about twice the 10,00,000. The price needn't be exactly double,
    // because a larger one can earn an incentive, so 30,000 either way is allowed.
    EXPECT_NEAR(pension.Amount("Premium").ToDouble(), 20'00'000, 30'000);
    EXPECT_TRUE(pension.Text("OptionDetail").startsWith("Annuity Details (Option : "));

    // Its incentive makes this price the least that pays as much, or a little less.
    pension["AnnuityMode"] = "Y";
    pension["SumAssured"] = Money(2'50'000);
    // Asking for 300 less must not lead the search to a dearer or an odd price: it ends at the
    // 2,50,000 it came from.
    pension["MaturityAmount"] = pension.Amount("MaturityAmount") - 300;
    EXPECT_EQ(pension.Amount("SumAssured"), 2'50'000);
    module.FormSave();
}

TEST_P(Quotations, RidersBelongToTheirLine)
{
    LoadRates();
    const Row first = Post(814, 20, 20'00'000), second = Post(814, 25, 20'00'000);
    const Money bare = first.Amount("Premium");
    // The cancelled dialog had the rider ticked, and nothing of that may reach the quotation.
    TickRider(first, termRider, 10'00'000, false);
    EXPECT_EQ(Riders().Count(), 0);
    TickRider(first, termRider, 10'00'000);
    ASSERT_EQ(Riders().Count(), 1);
    EXPECT_EQ(Riders().At(0).Int("QuotationDetailInternalNo"), first.Int("QuotationDetailInternalNo"));
    // The rider's premium is part of the line's; one unit is allowed because the figures are
    // rounded separately.
    EXPECT_NEAR(first.Amount("Premium").ToDouble(), (bare + Riders().At(0).Amount("Premium")).ToDouble(), 1);
    EXPECT_TRUE(first.Text("OptionDetail").endsWith("( 1000000)"));

    // The rider may be 25 lakh over all lines, and a change of the line raises it to its most.
    TickRider(second, termRider, 1'00'000);
    second["Mode"] = "H";
    // The first line has taken 10 of the 25 lakh, which leaves 15,00,000 for this one, although
    // only 1,00,000 was typed.
    EXPECT_EQ(Riders().At(1).Amount("SumAssured"), 15'00'000);

    second["PlanInternalNo"] = 823;
    EXPECT_EQ(Riders().Count(), 1) << "the new plan has no such rider";
    // The line leaves before the first save, so that only the first line and its rider are stored.
    Lines().Remove(second);
    module.FormSave();
    // Opened again so that the removal below concerns stored rows: the save has to delete the
    // rider's row along with that of its line.
    module.FormShowRecord(module.Key());
    Post(815, 20, 2'00'000);
    Lines().Remove(Lines().At(0));
    module.FormSave();
    EXPECT_EQ(db->Int("select count(*) from QuotationDetailRider"), 0);
}

// The limit over all lines holds for each kind of rider by itself. If the two shared one, the
// 25,00,000 of the term rider would leave nothing for the critical illness rider on the second
// line.
TEST_P(Quotations, ATermRiderOnAnotherLineLeavesTheCriticalIllnessRider)
{
    LoadRates();
    const Row first = Post(814, 20, 25'00'000), second = Post(815, 20, 25'00'000);
    TickRider(first, termRider, 25'00'000);
    TickRider(second, plans::newCriticalIllness, 20'00'000);
    EXPECT_EQ(Riders().At(1).Amount("SumAssured"), 20'00'000);
    second["Mode"] = "H";
    EXPECT_EQ(Riders().At(1).Amount("SumAssured"), 25'00'000) << "its most";
}

// A sum that is typed has the limit of the one that is offered.
TEST_P(Quotations, ARiderThatIsTypedStaysWithinTheLimitOverAllLines)
{
    LoadRates();
    const Row first = Post(814, 20, 20'00'000), second = Post(814, 25, 30'00'000);
    TickRider(first, termRider, 10'00'000);
    // 10,00,000 and 15,00,000 make exactly 25,00,000, which is still allowed, so nothing is said.
    TickRider(second, termRider, 15'00'000);
    EXPECT_EQ(answers.said, QStringList());
    // The new sum replaces this line's former 15,00,000 rather than adding to it, but 10,00,000
    // and 20,00,000 make 30,00,000, five lakh too much.
    TickRider(second, termRider, 20'00'000);
    EXPECT_TRUE(answers.said.contains("Term Rider too high"));
}

// The paying term that a plan sets by itself follows the term, the one the user typed doesn't.
TEST_P(Quotations, ATermIsPaidToItsEndAlsoWhereAShorterOneIsPaidAtOnce)
{
    LoadRates();
    const Row line = Type(818, 5, 0);
    // At a term of 5 the line comes as a single payment, paying term 1 and mode P, with nothing
    // typed.
    EXPECT_EQ(line.Text("PremiumPayiTerm") + line.Text("Mode"), "1P");
    // The 1 was the plan's doing, so a term of 15 replaces it by 15 years of yearly payment. Had
    // it been kept, a longer term would still be paid at once.
    line["Term"] = 15;
    EXPECT_EQ(line.Text("PremiumPayiTerm") + line.Text("Mode"), "15Y");
    // Now the same 1 is a choice, and the next change of the term has to respect it.
    line["PremiumPayiTerm"] = 1;
    line["Term"] = 16;
    EXPECT_EQ(line.Text("PremiumPayiTerm"), "1") << "the client wants it so";
}

TEST_P(Quotations, ARiderIsPaidAsLongAsItsCorrectedTerm)
{
    LoadRates();
    const Row line = Post(814, 20, 20'00'000);
    desk.user = [&](EntityModule& dialog) {
        const Row rider = dialog.Set("Rider").Find({{"RiderInternalNo", termRider}});
        rider["Selected"] = true;
        rider["SumAssured"] = Money(10'00'000);
        // Both are noted before the term is touched, to be compared once it's back at the line's
        // 20 years.
        const QVariant years = rider.Value("PremiumPayingTerm"), premium = rider.Value("Premium");
        // Ends at 20 on purpose: coming back by way of 6 and 18 must restore the first paying term
        // and premium.
        for (const int term : {6, 18, 20}) {
            rider["Term"] = term;
            EXPECT_EQ(rider.Int("PremiumPayingTerm"), term);
        }
        EXPECT_EQ(rider.Value("PremiumPayingTerm"), years);
        EXPECT_EQ(rider.Value("Premium"), premium);
        // No paying years make a premium of zero, which the dialog shows but doesn't accept on OK,
        // since zero counts there as no value. The refusal comes out of EditOptions.
        rider["PremiumPayingTerm"] = 0;
        EXPECT_EQ(rider.Amount("Premium"), 0);
        return true;
    };
    EXPECT_EQ(RefusalOf([&] { EditOptions(quotationLines, line, desk); }), "Premium must have a value");
}

// The accident cover of this plan equals the sum. When a premium finds another sum, the cover has
// to move along instead of staying at the 3,00,000 typed first.
TEST_P(Quotations, AccidentCoverIsThatOfTheSumFoundForAPremium)
{
    LoadRates();
    const Row line = Type(814, 20, 3'00'000);
    line["Premium"] = Money(30'000);
    const Money sum = line.Amount("SumAssured");
    ASSERT_GT(sum, 3'00'000);
    // A change of mode reprices the sum that was found and doesn't search again for 30,000. Going
    // to Q and back to Y shows that neither sum nor cover drifts.
    for (const char* mode : {"Q", "Y"}) {
        line["Mode"] = mode;
        EXPECT_EQ(line.Amount("SumAssured"), sum);
        EXPECT_EQ(line.Amount("AccidentAmount"), sum) << mode;
    }
}

// That of a sum tried before goes. What the client wanted stays, whatever he pays.
TEST_P(Quotations, AccidentCoverOfAPensionFoundForAPremiumIsTheOneThatWasTyped)
{
    LoadRates();
    const Row line = Type(818, 20, 10'00'000);
    line["Premium"] = Money(40'000);
    // The search starts without a cover, so that of the 10,00,000 typed first is gone.
    EXPECT_EQ(line.Amount("AccidentAmount"), 0);
    line["AccidentAmount"] = Money(2'00'000);
    // The 2,00,000 were typed by the user, so they outlast another premium here and another mode
    // below.
    line["Premium"] = Money(30'000);
    EXPECT_EQ(line.Amount("AccidentAmount"), 2'00'000);
    line["Mode"] = "H";
    EXPECT_EQ(line.Amount("AccidentAmount"), 2'00'000);
    // The cover may not exceed the sum, so this confirms that the 2,00,000 stayed by choice and
    // weren't merely cut to the sum.
    EXPECT_GT(line.Amount("SumAssured"), 2'00'000);
}

TEST_P(Quotations, AWaiverOfPremiumsGoesWithAProposerWhoCanHaveIt)
{
    LoadRates();
    // He is 60 on the fixture's day, which is too old for the waiver.
    AddMember(14, "Vishnu Patil", {1966, 2, 28}, "M");
    Start(child);
    const Row q = module.Set().Current(), line = Type(832, 20, 2'00'000);
    q["ProposerInternalNo"] = client;
    const Money bare = line.Amount("Premium");
    // A waiver has no sum of its own: it is priced by the premiums it waives and by the proposer's
    // age, hence the zero.
    TickRider(line, plans::premiumWaiver, 0);
    const Money waived = line.Amount("Premium");
    ASSERT_GT(waived, bare);
    // At 33 instead of 35 she may have the rider too, so it stays and is only priced again.
    q["ProposerInternalNo"] = wife;
    EXPECT_EQ(Riders().Count(), 1);
    EXPECT_LT(line.Amount("Premium"), waived) << "she is younger";
    // He can't have it, so the rider goes, the user is told, and the line falls back to its price
    // without it. Keeping either the rider or its cost would leave a line that can't be sold.
    q["ProposerInternalNo"] = 14;
    EXPECT_EQ(answers.said.value(answers.said.size() - 1), "The age of the proposer is outside the limits of the Premium Waiver Benefit.");
    EXPECT_EQ(Riders().Count(), 0);
    EXPECT_EQ(line.Amount("Premium"), bare);
}

// All lines of a quotation share one limit of a crore for accident cover. Each takes up to its own
// sum from what the others have left.
TEST_P(Quotations, AccidentCoverOverAllLinesStaysWithinItsLimit)
{
    LoadRates();
    const Row first = Post(814, 20, 70'00'000), second = Post(815, 20, 70'00'000);
    const Money limit = first.Amount("AccidentAmount") + second.Amount("AccidentAmount");
    ASSERT_EQ(first.Amount("AccidentAmount"), 70'00'000);
    // The first line takes its full 70,00,000, which leaves 30,00,000 for the second.
    ASSERT_EQ(limit, 1'00'00'000);

    second["AccidentAmount"] = Money(35'00'000);
    // 70 and 35 lakh make 105, so the message names the 30 lakh that are left. It comes with the
    // post of the line and not with the typing.
    EXPECT_TRUE(RefusalOf([&] { Lines().Post(second); }).startsWith("Accident Amount Can't be greater than 3000000.00 because"));
    second["AccidentAmount"] = Money(30'00'000);
    // Lowering the first sum frees 60 lakh for a moment, and raising it again takes them back. The
    // new line below must find 70 + 30 lakh in use and get nothing.
    first["SumAssured"] = Money(10'00'000);
    first["SumAssured"] = Money(70'00'000);
    EXPECT_EQ(Post(814, 25, 10'00'000).Amount("AccidentAmount"), 0) << "an edit that was taken back frees nothing";
    Lines().Remove(first);
    // Without the first line only 30 lakh are in use, so 70 lakh are free, and the cover stops
    // there though the sum is 80 lakh.
    EXPECT_EQ(Post(814, 30, 80'00'000).Amount("AccidentAmount"), 70'00'000);
}

// A stored quotation is shown with the figures it was made with. Opening it must not price it
// anew, or a look at an old quotation would alter it as soon as it's saved.
TEST_P(Quotations, OpeningAndSavingAgainChangesNothingAlsoAfterTheTariffChanged)
{
    LoadRates();
    TickRider(Post(814, 20, 5'00'000), termRider, 2'00'000);
    Post(818, 20, 5'00'000);
    module.FormSave();
    const QStringList saved = Dump();
    db->Run("update BasicPremium set Amount = Amount + 3");
    db->Run("update Bonus set Rate = Rate + 3");
    // Without this the rates read earlier would still serve, and the test would pass even if
    // opening did price the lines.
    plans::ForgetTariff();
    module.FormShowRecord(module.Key());
    EXPECT_FALSE(module.Changed());
    module.FormSave();
    EXPECT_EQ(Dump(), saved);
    // The rider keeps the 2,00,000 that were typed, although a change of its line would raise it
    // to its most.
    EXPECT_EQ(quotationLines.Load(module.Key().toInt()).at(0).Riders.at(0).RiderSumAssured, 2'00'000);
}

// Without a rate the premium is null and not zero, which the save refuses with the reason. The
// user may then type it, and the program treats it as given.
TEST_P(Quotations, WithoutARateNoLineIsSavedAtZeroButThePremiumMayBeTyped)
{
    const Row line = Type(814, 20, 5'00'000);
    line["PremiumPayiTerm"] = 20;
    EXPECT_TRUE(line.Value("Premium").isNull());
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "The tariff has no rate for plan 814 at age 35 and term 20. Please enter the premium");
    line["Premium"] = Money(24'000);
    // With rates a typed premium would look for a sum; without them there is nothing to search
    // with, so the sum stays as typed.
    EXPECT_EQ(line.Amount("SumAssured"), 5'00'000);
    desk.user = [](EntityModule& dialog) {
        // An extra premium is added to the typed one: 24,000 + 500 = 24,500.
        dialog.Set().Current()["ExtraPremium"] = Money(500);
        return true;
    };
    EditOptions(quotationLines, line, desk);
    EXPECT_EQ(line.Amount("Premium"), 24'500);
    line["Mode"] = "H";
    EXPECT_TRUE(line.Value("Premium").isNull()) << "it was the premium of another mode";
    line["Premium"] = Money(12'200);
    module.FormSave();
    EXPECT_EQ(db->Amount("select Premium from QuotationDetail"), 12'200);

    // The empty sex is the point: this plan can't pick a rate without it, and the message names
    // the person whose record has to be completed.
    AddMember(14, "Kiran Patil", {1991, 10, 10}, "");
    Start(14);
    Type(905, 20, 10'00'000);
    EXPECT_TRUE(RefusalOf([&] { module.FormSave(); }).startsWith("Plan 905 is priced by sex, and that of Kiran Patil is not entered"));
}

// A typed premium belongs to the paying term that stood when it was typed. If none stood yet it
// goes with whichever is chosen, otherwise a change of that term empties it.
TEST_P(Quotations, APremiumThatWasTypedBeforeThePayingTermStaysWithIt)
{
    const Row line = Type(830, 20, 5'00'000);
    ASSERT_TRUE(line.Value("PremiumPayiTerm").isNull()) << "8 and 9 are offered";
    line["Premium"] = Money(40'000);
    EXPECT_TRUE(line.Value("MaturityAmount").isNull()) << "it goes by the paying term";
    line["PremiumPayiTerm"] = 9;
    EXPECT_EQ(line.Amount("Premium"), 40'000);
    // Still the premium typed before any paying term, so a second choice keeps it as the first
    // did.
    line["PremiumPayiTerm"] = 8;
    EXPECT_EQ(line.Amount("Premium"), 40'000) << "nine was a slip";
    line["Mode"] = "H";
    // This one is typed while 8 years stand, so the change to 9 two lines below takes it away.
    line["Premium"] = Money(20'000);
    line["PremiumPayiTerm"] = 9;
    EXPECT_TRUE(line.Value("Premium").isNull()) << "it was the premium of eight years";
}

TEST_P(Quotations, WithoutARateBenefitsRestOnWhatWasTyped)
{
    const Row moneyBack = Type(816, 12, 1'00'000);
    // With no rate to reckon from, the benefit has to be built on the premium that was typed and
    // can't be less than it.
    moneyBack["Premium"] = Money(70'000);
    EXPECT_GE(moneyBack.Amount("MaturityAmount"), 70'000);

    const Row pension = Type(189, 0, 5'00'000);
    pension["Premium"] = Money(5'00'000);
    // Typed as an annuity, it must not be replaced, since nothing could work it out here.
    pension["MaturityAmount"] = Money(2'900);
    PlanLine line = quotationLines.Read(pension);
    // Asked for a year after the start, when the annuity is being paid.
    line.AsOnDate = line.DOC.addYears(1);
    EXPECT_EQ(line.Plan()->CalcMaturityValue(line), 2'900);

    line.PlanInternalNo = 803;    // Its fund buys the annuity.
    line.Term = line.PremiumPayingTerm = 10;
    // The holder is 35 and the term 10, so it ends at 45. The day asked for below lies a year
    // after that end and still has to yield the typed annuity.
    line.MaturityAge = 45;
    line.AsOnDate = line.DOC.addYears(11);
    line.FUP = line.DOC.addYears(10);
    EXPECT_EQ(line.Plan()->CalcMaturityValue(line), 2'900);
}

// The list of quotations has to show no term for a plan that lasts for life, rather than the zero
// the line was typed with.
TEST_P(Quotations, AnAnnuityForLifeIsNotSoldForZeroYears)
{
    LoadRates();
    Post(189, 0, 5'00'000);
    module.FormSave();
    RecordSet list(*db, module.entity.list.sql);
    // The pattern matches any name, so the one quotation saved here is the first row.
    list.Open({{"sprmName", "%"}});
    EXPECT_TRUE(list.At(0).Value("Term").isNull()) << "a message would say so";
}

TEST_P(Quotations, RefusesWhatThePlanDoesNotAllow)
{
    LoadRates();
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Please enter Presentation details");
    struct Case {
        int holder, plan, term;
        const char* column;
        QVariant value;
        QString message;
    };
    // Each case types a valid line, spoils one field and posts it. The assignment itself isn't
    // refused, so it's the check at the post that has to find the error. For plan 844 the bonus is
    // harmless, and the holder's sex is what is wrong.
    for (const Case& c : {Case{client, 823, 20, "Bonus", 40, "This Plan cannot have Bonus"},
                          {client, 844, 15, "Bonus", 0, "This Plan allows only Female Lives"},
                          {client, 814, 20, "Mode", "P", "Please enter correct Mode. This plan does not allow the selected mode"},
                          {client, 814, 20, "SumAssured", 0, "Invalid Sum Assured. Minimum sum assured must be greater than or equal to 100000.00"},
                          {client, 814, 20, "PlanInternalNo", {}, "Please select plan no"},
                          {child, 832, 20, "AccidentAmount", 1'00'000, "Accident Amount Can't be given to minor"}}) {
        Start(c.holder);
        const Row line = Type(c.plan, c.term, c.plan == 823 ? 25'00'000 : 2'00'000);
        // Filled only where the plan left it open, so that an empty paying term doesn't bring
        // another refusal before the expected one.
        if (!line.Has("PremiumPayiTerm")) line["PremiumPayiTerm"] = c.term;
        line[c.column] = c.value;
        EXPECT_EQ(RefusalOf([&] { Lines().Post(line); }), c.message);
    }
    // The last case left a child's line with accident cover. That has to go first, or the save
    // would stop at it and not reach the check of the proposer.
    Lines().At(0)["AccidentAmount"] = Money();
    module.Set().Current()["ProposerInternalNo"] = child;
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Proposer can't be a minor");
}

// The lines are priced for their holder, so another one can't keep them. The user is asked first,
// and a no restores the former holder along with the lines.
TEST_P(Quotations, AnotherHolderRemovesTheLinesOrIsTakenBack)
{
    LoadRates();
    TickRider(Post(814, 20, 5'00'000), termRider, 2'00'000);
    const Row q = module.Set().Current();
    answers.yes = false;
    // The refusal carries only this word, because the user himself has stopped the change.
    EXPECT_EQ(RefusalOf([&] { q["HolderInternalNo"] = wife; }), "stopped");
    EXPECT_EQ(q.Int("HolderInternalNo"), client);
    EXPECT_EQ(Lines().Count(), 1);
    answers.yes = true;
    q["HolderInternalNo"] = wife;
    EXPECT_EQ(Lines().Count() + Riders().Count(), 0);
}

TEST_P(Quotations, IsRepricedWhenABirthDateIsPutRight)
{
    LoadRates();
    const std::unique_ptr<EntityModule> open = MakeModule(*db, Quotation());
    open->FormRefresh();
    const Row q = open->Set().Current();
    // Writes past the open document and then tells it which field of which member changed, as a
    // save on another form would. Without the second step the open quotation wouldn't notice.
    const auto putRight = [&](int member, QDate born) {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", born}, {"key", member}});
        db->Tell({"Member.BirthDate"}, {{"Member", {member}}});
    };
    q["HolderInternalNo"] = child;
    EXPECT_FALSE(q.Has("ProposerInternalNo"));
    // At 25 he is an adult and proposes for himself, since nobody had been chosen in his place.
    putRight(child, {2001, 9, 5});
    EXPECT_EQ(q.Int("ProposerInternalNo"), child);

    q["HolderInternalNo"] = client;
    const Row line = open->Set("QuotationDetail").Add();
    line["PlanInternalNo"] = 814;
    line["Term"] = 20;
    line["SumAssured"] = Money(5'00'000);
    const Money premium = line.Amount("Premium");
    // The raised rates lie in wait: a repricing for the wrong reason would show as another
    // premium.
    db->Run("update BasicPremium set Amount = Amount + 3");
    plans::ForgetTariff();
    db->Tell({"Member.Cellular"}, {{"Member", {int(client)}}});
    EXPECT_EQ(line.Amount("Premium"), premium) << "only his phone is another";
    putRight(client, {1981, 10, 10});
    EXPECT_EQ(q.Int("HolderAge"), 45);
    EXPECT_GT(line.Amount("Premium"), premium);
    // Now the line is priced with the raised rates as well, so it has to agree with a fresh
    // pricing.
    EXPECT_EQ(line.Amount("Premium"), Priced(quotationLines.Read(line)).Premium);
    line["Term"] = 30;
    // He is now 55, and 55 + 30 = 85 is beyond the plan, so the term is emptied along with the
    // premium that rested on it.
    putRight(client, {1971, 10, 10});
    EXPECT_FALSE(line.Has("Term") || line.Has("Premium")) << "he would be too old";

    line["PlanInternalNo"] = 818;    // also sold for a single premium
    ASSERT_FALSE(line.Has("Term"));
    const QString mode = line.Text("Mode");
    // At 40 and then 39 the line has no term yet. Repricing it must not take a mode from that gap,
    // which would stay after a term is chosen.
    for (const int year : {1986, 1987}) {
        putRight(client, {year, 10, 10});
        EXPECT_EQ(line.Text("Mode"), mode) << "its term has still to be chosen";
    }

    line["PlanInternalNo"] = 189;
    line["SumAssured"] = Money(5'00'000);
    EXPECT_GT(line.Amount("MaturityAmount"), Money());
    putRight(client, {2001, 10, 10});
    EXPECT_FALSE(line.Has("Premium") || line.Has("MaturityAmount")) << "nobody so young is sold an annuity";
}

// Plan 845 declares its bonus by the age, in steps at 15, 30 and 45 years.
TEST_P(Quotations, TheDeclaredBonusFollowsABirthDateThatIsPutRight)
{
    LoadRates();
    const std::unique_ptr<EntityModule> open = MakeModule(*db, Quotation());
    const auto isBorn = [&](int years) {
        // His birthday falls on the day of the test, so he is exactly that many years old, which
        // matters right at a step.
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", Today().addYears(-years)}, {"key", int(client)}});
        db->Tell({"Member.BirthDate"}, {{"Member", {int(client)}}});
    };
    // A term of 0 leaves the one that the plan sets by itself.
    const auto typed = [&](int term = 0) {
        open->FormRefresh();
        open->Set().Current()["HolderInternalNo"] = int(client);
        const Row line = open->Set("QuotationDetail").Add();
        line["PlanInternalNo"] = 845;
        if (term) line["Term"] = term;
        line["PremiumPayiTerm"] = 20;
        line["SumAssured"] = Money(10'00'000);
        return line;
    };
    // At each step the bonus is read one year below it and at it. The document typed with the
    // wrong age then has to take the bonus of the right one.
    for (const int age : {15, 30, 45}) {
        isBorn(age - 1);
        const Money younger = typed().Amount("Bonus");
        isBorn(age);
        const Row line = typed();
        ASSERT_NE(line.Amount("Bonus"), younger) << age;
        isBorn(age - 1);
        EXPECT_EQ(line.Amount("Bonus"), younger) << age;
    }
    // The loop ended with the client at 44, so this is the bonus just below the last step.
    const Money younger = typed().Amount("Bonus");
    isBorn(45);
    typed();
    open->FormSave();
    const QVariant key = open->Key();
    // The saved quotation is out of sight when the date changes, so it has to catch up when it's
    // shown again.
    open->FormRefresh();
    isBorn(44);
    open->FormShowRecord(key);
    EXPECT_EQ(open->Set("QuotationDetail").At(0).Amount("Bonus"), younger) << "put right since it was saved";

    // The plan offers no term at 65, so any can be typed.
    for (const bool isWrongTwice : {false, true}) {
        isBorn(65);
        const Row line = typed(70);
        ASSERT_NE(line.Amount("Bonus"), younger);
        // An edit between two corrections prices the line at an age that is wrong as well. The
        // bonus must still count as declared and not as the user's choice, so it follows the last
        // correction too.
        if (isWrongTwice) {
            isBorn(25);
            line["Mode"] = "H";
        }
        isBorn(44);
        EXPECT_EQ(line.Amount("Bonus"), younger) << isWrongTwice;
    }
}

// Each of these plans ends at an age, so that another birth date means another term.
TEST_P(Quotations, WhatWasChosenStaysWhenABirthDateIsPutRight)
{
    LoadRates();
    struct Choice {
        int plan, holder, term, option;
        std::vector<std::pair<int, int>> riders;    // with their sums; that of a waiver is the premium
    };
    const std::vector<Choice> choices{{845, client, 0, 0, {{termRider, 2'00'000}}},
                                      {832, child, 20, 0, {{plans::premiumWaiver, 0}}},
                                      {834, child, 20, 1, {{plans::premiumWaiver, 0}}},
                                      {834, child, 20, 4, {{plans::premiumWaiver, 0}}}};
    for (const Choice& choice : choices) {
        SCOPED_TRACE(QString("%1 %2").arg(choice.plan).arg(choice.option).toStdString());
        // Read from the database so that the test can return to exactly this date, whoever the
        // holder is.
        const QDate born = db->Value("select BirthDate from Member where MemberInternalNo = :key", {{"key", choice.holder}}).toDate();
        // The quotation is made in the fixture's module and corrected in this one, so the choices
        // have to survive being stored and read.
        const std::unique_ptr<EntityModule> open = MakeModule(*db, Quotation());
        const auto putRight = [&](QDate day) {
            db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", day}, {"key", choice.holder}});
            db->Tell({"Member.BirthDate"}, {{"Member", {choice.holder}}});
        };
        Start(choice.holder);
        module.Set().Current()["ProposerInternalNo"] = int(client);
        const Row line = Lines().Add();
        line["PlanInternalNo"] = choice.plan;
        if (choice.term) line["Term"] = choice.term;
        if (!line.Has("PremiumPayiTerm")) line["PremiumPayiTerm"] = 20;
        line["SumAssured"] = Money(10'00'000);
        if (choice.option) line["SurvivalBenefitOption"] = choice.option;
        for (const auto& [rider, sum] : choice.riders) TickRider(line, rider, sum);
        // Typed over the declared bonus, this is a choice that the correction must leave alone.
        line["Bonus"] = 30;
        if (choice.plan == 832) {    // What falls due at 18 and 22 is taken at 20 and 25.
            PlanLine later = quotationLines.Read(line);
            // This plan ends at 25, so a term of 20 means the child is 5. What falls due at 18
            // belongs to year 13 and is taken 2 years later, that of 22 to year 17 and is taken 3
            // years later.
            const int age = 25 - later.Term;
            for (const auto& [due, taken] : {std::pair(18, 20), {22, 25}})
                later.SBPostpones.push_back({later.DOC.addYears(due - age), due - age, taken - due});
            // Written without the reactions that typing would set off, and priced once afterwards
            // when the postponements are complete.
            Lines().Quietly([&] { quotationLines.Write(line, later); });
            Reprice(quotationLines, line);
        }
        Lines().Post(line);
        module.FormSave();
        const int key = module.Key().toInt();
        const auto chosen = [](const PlanLine& of) {
            QStringList all{of.BonusRate.ToText(), of.SumAssured.ToText()};
            // The sum of a waiver is left out because it follows the premium, which is meant to
            // change.
            for (const plans::TRider& rider : of.Riders)
                all << QString("rider %1 %2").arg(rider.RiderInternalNo).arg(IsWaiver(rider.RiderInternalNo) ? "" : rider.RiderSumAssured.ToText());
            // The year is turned back into an age, because the term shifts with the birth date
            // while the age stays: 25 - 20 + 13 and 25 - 21 + 14 are both 18.
            for (const plans::TSBPostpone& later : of.SBPostpones) all << QString("at %1 + %2").arg(25 - of.Term + later.Year).arg(later.YearsLater);
            return all;
        };
        open->FormShowRecord(key);
        open->FormSave();    // It notes for whom it was priced.
        const PlanLine stored = quotationLines.Read(open->Set("QuotationDetail").At(0));
        EXPECT_EQ(stored.BonusRate, 30);
        EXPECT_EQ(stored.Riders.size(), choice.riders.size());
        // Born a year later the holder is a year younger, and since the plan ends at a fixed age
        // the term grows by one, 20 to 21 for the child. Born a year earlier it shrinks to 19.
        for (const int years : {1, -1}) {
            answers.said.clear();
            putRight(born.addYears(years));
            const PlanLine now = quotationLines.Read(open->Set("QuotationDetail").At(0));
            EXPECT_EQ(now.Term, stored.Term + years);
            EXPECT_EQ(chosen(now), chosen(stored));
            EXPECT_NE(now.Premium, stored.Premium);
            EXPECT_EQ(answers.said, QStringList()) << "The plan allows all of it.";
            // What is printed from the stored quotation has to agree with what the open one shows.
            EXPECT_TRUE(HaveSameFigures(LinesAsShown(Quotation(), quotationLines, key).at(0), now));
            putRight(born);
            // Going back to the first date must restore each figure, otherwise every slip in a
            // birth date would leave its mark.
            EXPECT_TRUE(HaveSameFigures(quotationLines.Read(open->Set("QuotationDetail").At(0)), stored));
        }
    }
}

// What the user typed is the fixed point. After a correction the sum is searched again for the
// same premium or maturity amount, and the result has to equal a quotation typed with the right
// date from the start.
TEST_P(Quotations, TheAmountThatWasTypedStaysWhenABirthDateIsPutRight)
{
    LoadRates();
    for (const auto& [plan, typed, amount] :
         {std::tuple{814, "Premium", 50'000}, {814, "MaturityAmount", 20'00'000}, {818, "Premium", 50'000}, {818, "MaturityAmount", 50'000}}) {
        SCOPED_TRACE(QString("%1 %2").arg(plan).arg(typed).toStdString());
        const std::unique_ptr<EntityModule> open = MakeModule(*db, Quotation()), anew = MakeModule(*db, Quotation());
        const auto figures = [&](EntityModule& document, int bornIn) {
            db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", QDate(bornIn, 10, 10)}, {"key", int(client)}});
            db->Tell({"Member.BirthDate"}, {{"Member", {int(client)}}});
            // The first call types the line into an empty document; later calls find it there and
            // read what the correction made of it.
            if (!document.Set().Current()) {
                document.FormRefresh();
                document.Set().Current()["HolderInternalNo"] = client;
                const Row line = document.Set("QuotationDetail").Add();
                line["PlanInternalNo"] = plan;
                line["Term"] = 20;
                line[typed] = Money(amount);
            }
            const PlanLine line = quotationLines.Read(document.Set("QuotationDetail").At(0));
            return std::tuple(line.SumAssured, line.AccidentAmount, line.Premium, line.MaturityAmount);
        };
        const auto before = figures(*open, 1991);
        const auto putRight = figures(*open, 1986);
        // Guards the next check: the two dates must differ in their figures, or equality would
        // prove nothing.
        EXPECT_NE(putRight, before);
        EXPECT_EQ(putRight, figures(*anew, 1986));
    }
}

// The papers show it as the dialog does.
TEST_P(Quotations, IsWorkedOutAnewWhenABirthDateWasPutRightSinceItWasSaved)
{
    LoadRates();
    const std::unique_ptr<EntityModule> saved = MakeModule(*db, Quotation()), again = MakeModule(*db, Quotation());
    saved->FormRefresh();
    saved->Set().Current()["HolderInternalNo"] = client;
    for (const int plan : {814, 189}) {    // The annuity of a pension goes by the age, not its price.
        const Row line = saved->Set("QuotationDetail").Add();
        line["PlanInternalNo"] = plan;
        if (plan == 814) line["Term"] = 20;
        line["SumAssured"] = Money(5'00'000);
        if (plan == 814) {
            line["AccidentAmount"] = Money(1'00'000);
            line["Bonus"] = 30;
            TickRider(line, termRider, 2'00'000);
        }
        saved->Set("QuotationDetail").Post(line);
    }
    saved->FormSave();
    const int key = saved->Key().toInt();
    // Both figures are taken because a correction may move only one of them, as with the annuity.
    const auto figures = [&](const std::vector<PlanLine>& lines) {
        QStringList all;
        for (const PlanLine& line : lines) all << line.Premium.ToText() + ' ' + line.MaturityAmount.ToText();
        return all;
    };
    const QStringList before = figures(quotationLines.Load(key));
    // Nothing has been corrected yet, so opening says nothing and changes nothing.
    again->FormShowRecord(key);
    EXPECT_EQ(answers.said, QStringList());
    EXPECT_FALSE(again->Changed());

    // Written without telling anyone, as if the quotation had been closed: the difference has to
    // be found on reading it.
    db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", QDate(1981, 10, 10)}, {"key", int(client)}});
    EXPECT_EQ(figures(quotationLines.Load(key)), before) << "until the user has seen it";
    // Priced for the printout with the client at 45, while the stored figures stay as they are.
    const QStringList printed = figures(LinesAsShown(Quotation(), quotationLines, key));
    for (int i : {0, 1}) EXPECT_NE(printed[i], before[i]);
    const PlanLine chosen = LinesAsShown(Quotation(), quotationLines, key)[0];
    EXPECT_EQ(std::tuple(chosen.Riders.at(0).RiderSumAssured, chosen.AccidentAmount, chosen.BonusRate), std::tuple(2'00'000, 1'00'000, 30))
        << "He wanted no more.";
    EXPECT_EQ(answers.said, QStringList()) << "Printing tells nothing.";
    again->FormShowRecord(key);
    // Shown in the dialog it is told once, and the document counts as changed, so that a save can
    // keep the new figures.
    EXPECT_EQ(answers.said.size(), 1);
    EXPECT_TRUE(again->Changed());
    again->FormSave();
    EXPECT_EQ(figures(quotationLines.Load(key)), printed);
    again->FormShowRecord(key);
    // The save has noted the new birth date, so the same quotation opens without another message.
    EXPECT_EQ(answers.said.size(), 1);

    db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", QDate(1956, 10, 10)}, {"key", int(client)}});
    EXPECT_EQ(RefusalOf([&] { LinesAsShown(Quotation(), quotationLines, key); }), putRightSinceSaved) << "Nobody sells plan 814 at this age.";
}

// The tariff's rates stand in several tables, and a new book has samples of them.
TEST_P(Quotations, APremiumOfTheTariffGoesWithTheBirthDateThatHadIt)
{
    struct Case {
        bool isLoaded;
        int plan, person, wrong, right;    // ages; the tariff has no rate for the right one
    };
    const std::vector<Case> cases{{false, 905, client, 40, 41}, {true, 814, client, 35, 70}, {true, 905, client, 35, 70},
                                  {true, 904, client, 35, 78},  {true, 904, wife, 33, 78},   {true, 904, child, 5, 24}};
    for (const Case& one : cases) {
        SCOPED_TRACE(QString("%1 %2 %3").arg(one.isLoaded).arg(one.plan).arg(one.person).toStdString());
        if (one.isLoaded) LoadRates();
        const auto isAged = [&](int person, int years) {
            db->Run("update Member set BirthDate = :born where MemberInternalNo = :key",
                    {{"born", Today().addYears(-years).addDays(-9)}, {"key", person}});
            db->Tell({"Member.BirthDate"}, {{"Member", {person}}});
        };
        // Each case begins by giving the whole family its usual ages, since the one before left a
        // person altered; the last pair then sets the wrong age of this case.
        for (const auto& [person, age] : {std::pair(int(client), 35), {int(wife), 33}, {int(child), 5}, {one.person, one.wrong}}) isAged(person, age);
        const std::unique_ptr<EntityModule> saved = MakeModule(*db, Quotation());
        saved->FormRefresh();
        saved->Set().Current()["HolderInternalNo"] = client;
        const Row line = saved->Set("QuotationDetail").Add();
        line["PlanInternalNo"] = one.plan;
        if (one.plan == 904) {
            desk.user = [](EntityModule& dialog) {
                // A health plan is priced by the lives in it, so a birth date of the wife or the
                // child matters as much as that of the holder. The first member is there already,
                // the other two are added.
                RecordSet& members = dialog.Set("Member");
                members.At(0)["IDB"] = Money(2'000);
                for (const auto& [person, relation] : {std::pair(int(wife), "S"), {int(child), "C"}}) {
                    const Row member = members.Add();
                    for (const auto& [column, value] : Values{{"HolderInternalNo", person}, {"Relationship", relation}}) member[column] = value;
                    member["IDB"] = Money(1'000);
                    members.Post(member);
                }
                return true;
            };
            EditOptions(quotationLines, line, desk);
        } else {
            line["Term"] = 20;
            line["SumAssured"] = Money(20'00'000);
        }
        EXPECT_GT(line.Amount("Premium"), 0);
        saved->FormSave();
        const int key = saved->Key().toInt();
        isAged(one.person, one.right);
        // A premium can't be worked out at the right age, and the old one must not be printed for
        // it, so there is a refusal instead.
        EXPECT_EQ(RefusalOf([&] { LinesAsShown(Quotation(), quotationLines, key); }), putRightSinceSaved);
        // With the former date back the stored premium fits again and is shown as before.
        isAged(one.person, one.wrong);
        EXPECT_EQ(LinesAsShown(Quotation(), quotationLines, key).at(0).Premium, quotationLines.Load(key).at(0).Premium);
    }
}

// The record doesn't go back past a window, so the terms that were typed have to come back by themselves.
TEST_P(Quotations, TheTermTypedComesBackThoughARiderWasTickedWhileABirthDateWasWrong)
{
    LoadRates();
    const auto isBorn = [&](int years) {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", Today().addYears(-years)}, {"key", int(client)}});
        db->Tell({"Member.BirthDate"}, {{"Member", {int(client)}}});
    };
    isBorn(52);
    const std::unique_ptr<EntityModule> open = MakeModule(*db, Quotation());
    open->FormRefresh();
    open->Set().Current()["HolderInternalNo"] = client;
    const Row line = open->Set("QuotationDetail").Add();
    for (const auto& [column, value] : Values{{"PlanInternalNo", 836}, {"Term", 21}, {"SumAssured", 5'00'000}}) line[column] = value;
    const Money bonus = line.Amount("Bonus");
    // The plan sets 16 by itself because 21 isn't sold at this age, so the 16 is nobody's choice.
    isBorn(57);
    ASSERT_EQ(line.Int("Term"), 16) << "the only one at that age";
    // The dialog writes the line back with 16 in it. Taken for a choice from then on, the 16 would
    // stay when the age is put right.
    TickRider(line, plans::newCriticalIllness, 1'00'000);
    isBorn(52);
    EXPECT_EQ(line.Int("Term"), 21);
    EXPECT_EQ(line.Amount("Bonus"), bonus);
}

// A minor has no accident cover. Nobody has chosen that.
TEST_P(Quotations, AStoredOneGetsAccidentCoverWithABirthDateThatMakesItsHolderAnAdult)
{
    LoadRates();
    const auto isBorn = [&](QDate born) {
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :key", {{"born", born}, {"key", int(client)}});
        db->Tell({"Member.BirthDate"}, {{"Member", {int(client)}}});
    };
    // The correction comes either to an open quotation or before it's opened, and both ways have
    // to give the same cover.
    for (const bool isOpen : {true, false})
        for (const bool isMinor : {true, false}) {
            isBorn(Today().addYears(isMinor ? -17 : -30));
            const std::unique_ptr<EntityModule> module = MakeModule(*db, Quotation());
            module->FormRefresh();
            module->Set().Current()["HolderInternalNo"] = client;
            // The holder may be 17 and so can't propose.
            module->Set().Current()["ProposerInternalNo"] = wife;
            const Row line = module->Set("QuotationDetail").Add();
            for (const auto& [column, value] : Values{{"PlanInternalNo", 814}, {"Term", 20}, {"SumAssured", 5'00'000}}) line[column] = value;
            // The adult has given up his cover by hand, while the minor's zero came from the
            // plan's rules. Both are stored as no cover, and they have to be told apart later.
            if (!isMinor) line["AccidentAmount"] = Money();
            EXPECT_EQ(line.Amount("AccidentAmount"), 0);
            module->FormSave();
            const QVariant key = module->Key();
            if (isOpen) module->FormShowRecord(key);
            // Now both are 18. The minor gets cover for the whole sum of 5,00,000, the other keeps
            // his zero.
            isBorn(Today().addYears(-18));
            if (!isOpen) module->FormShowRecord(key);
            EXPECT_EQ(module->Set("QuotationDetail").At(0).Amount("AccidentAmount"), isMinor ? 5'00'000 : 0) << isOpen << ": the adult wanted none";
        }
}

TEST_P(Quotations, WhatAnOptionCostsIsAddedToTheTypedPremiumAlsoWithAnotherTerm)
{
    LoadRates();
    const Row line = Type(814, 20, 0);
    // The typed 50,000 buys a sum, whose price may be slightly below it; the extra 5,000 come on
    // top, hence more than 54,000.
    line["Premium"] = 50'000;
    desk.user = [](EntityModule& options) {
        options.Set().Current()["ExtraPremium"] = 5'000;
        return true;
    };
    EditOptions(quotationLines, line, desk);
    const Money premium = line.Amount("Premium");
    EXPECT_GT(premium, 54'000);
    // Another term searches a sum again for the 50,000 and adds the extra once more. Taking the
    // shown total of about 55,000 as the budget would add the 5,000 twice.
    line["Term"] = 19;
    EXPECT_NEAR(line.Amount("Premium").ToDouble(), premium.ToDouble(), 500);
}

// The plan runs 65 years and is paid for 20, so the rate after the paying term covers 45 years. A
// rate of 5 lowers the maturity amount, but 0 means that none was given and brings back the
// declared bonus.
TEST_P(Quotations, WithoutABonusRateAfterThePayingTermTheDeclaredOneCounts)
{
    LoadRates();
    const Row line = Type(845, 65, 0);
    line["PremiumPayiTerm"] = 20;
    line["SumAssured"] = Money(3'00'000);
    const Money declared = line.Amount("MaturityAmount");
    for (const int rate : {5, 0}) {
        desk.user = [&](EntityModule& options) {
            options.Set().Current()["BonusRateAfterPPT"] = rate;
            return true;
        };
        EditOptions(quotationLines, line, desk);
        EXPECT_EQ(line.Amount("MaturityAmount") < declared, rate > 0) << "as its presentation says";
    }
}

TEST_P(Quotations, EachHealthLineHasItsOwnLives)
{
    LoadRates();
    // The line with one life comes after that with two, to show that it doesn't take over the
    // spouse.
    for (const int lives : {2, 1}) {
        const Row line = Lines().Add();
        line["PlanInternalNo"] = 904;
        // Choosing the plan isn't enough: until the dialog has given the principal a daily
        // benefit, the line has no sum and can't be posted.
        EXPECT_EQ(RefusalOf([&] { Lines().Post(line); }), "Principal Insured's Sum Assured not defined");
        desk.user = [&](EntityModule& dialog) {
            RecordSet& members = dialog.Set("Member");
            // The dialog of a new line holds the principal alone, whatever the line before had.
            EXPECT_EQ(members.Count(), 1);
            members.At(0)["IDB"] = Money(2'000);
            if (lives == 1) return true;
            const Row spouse = members.Add();
            spouse["HolderInternalNo"] = wife;
            spouse["Relationship"] = "S";
            spouse["IDB"] = Money(1'000);
            return true;
        };
        EditOptions(quotationLines, line, desk);
        // The sum is a hundred times the principal's 2,000; the spouse's 1,000 isn't counted in
        // it.
        EXPECT_EQ(line.Amount("SumAssured"), 2'00'000);
        EXPECT_EQ(line.Amount("AccidentAmount"), 0) << "it pays for hospitals, not on death";
        EXPECT_EQ(quotationLines.Read(line).Members.size(), lives);
        EXPECT_TRUE(line.Text("OptionDetail").startsWith("Ramesh Patil(P), IDB: 2000, MSB: 200000"));
        EXPECT_EQ(RefusalOf([&] { Lines().Post(line); }), "");
    }
    module.FormSave();
    // Two lives of the first line and one of the second.
    EXPECT_EQ(db->Int("select count(*) from QuotationDetailHolder"), 3);
}

TEST_P(Quotations, OnlyTheFundFiguresThatTheUserChangedBecomeThePlansAndOnlyWhenTheQuotationIsSaved)
{
    LoadRates();
    const Row line = Type(835, 15, 0);
    line["Premium"] = Money(50'000);
    ASSERT_GT(line.Amount("MaturityAmount"), 0);
    EXPECT_EQ(line.Amount("SumAssured"), 5'00'000);
    const Money maturity = line.Amount("MaturityAmount");
    const Values fund{{"fund", line.Value("InvestInFund")}};
    const QString ofFund = " PlanInternalNo = 835 and FundInternalNo = :fund";
    const auto stored = [&](const QString& figure) { return db->Amount("select " + figure + " from PlanNAVReturn where" + ofFund, fund); };
    const Money growth = stored("AnnualReturn");
    // Alters a price behind the open quotation, so that a save that wrote back whole rows would
    // show.
    db->Run("update PlanNAVReturn set NAV = 77 where" + ofFund, fund);
    const auto change = [&](Row line) {
        desk.user = [&](EntityModule& dialog) {
            dialog.Set("Fund").Find({{"Selected", true}})["AnnualReturn"] = Money(14);
            return true;
        };
        EditOptions(quotationLines, line, desk);
    };
    change(line);
    EXPECT_GT(line.Amount("MaturityAmount"), maturity);
    EXPECT_EQ(line.Amount("Premium"), 50'000);
    Start();
    // The changed growth has served this line's figures but was waiting for a save that didn't
    // come, so the plan's own table is untouched.
    EXPECT_EQ(stored("AnnualReturn"), growth) << "the quotation was given up";

    const Row another = Type(835, 15, 0);
    another["Premium"] = Money(50'000);
    change(another);
    desk.user = [&](EntityModule& dialog) {
        // Opened a second time before any save, the dialog has to show the waiting 14 and not the
        // growth still in the table.
        EXPECT_EQ(dialog.Set("Fund").Find({{"Selected", true}}).Amount("AnnualReturn"), 14);
        // A fund that the line doesn't use can be changed too, and waits for the same save.
        dialog.Set("Fund").Find({{"Selected", false}})["AnnualReturn3"] = Money(3);
        return true;
    };
    EditOptions(quotationLines, another, desk);
    db->Run("update PlanNAVReturn set NAV = 78, AnnualReturn = 9 where" + ofFund, fund);    // Another desk; the last save wins.
    module.FormSave();
    // Only typed figures are written: the 14 goes over the other desk's 9, while its price of 78
    // stays because nobody here touched the price.
    EXPECT_EQ(stored("AnnualReturn"), 14);
    EXPECT_EQ(stored("NAV"), 78);
    EXPECT_EQ(db->Int("select count(*) from PlanNAVReturn where PlanInternalNo = 835 and AnnualReturn3 = 3"), 1);
}

TEST_P(Quotations, TheFundOfALineShowsTheGrowthsThatItsPresentationCompares)
{
    LoadRates();
    db->Run("update PlanNAVReturn set AnnualReturn2 = 4, NAV = 0 where PlanInternalNo = 835");    // Such a price yields nothing.
    const Row line = Type(835, 15, 0);
    line["Premium"] = Money(50'000);
    desk.user = [&](EntityModule& dialog) {
        const Row fund = dialog.Set("Fund").Find({{"Selected", true}});
        // The dialog takes this growth from the line, which may differ from the 4 that the plan's
        // table has just been given.
        EXPECT_EQ(fund.Amount("AnnualReturn2"), line.Amount("AnnualReturn2"));
        // Equal to the figure in the table, yet it has to reach the line, so it can't be dropped
        // as no change.
        fund["AnnualReturn2"] = Money(4);
        fund["NAV"] = Money(12.5);
        // The refused price leaves the 12.5 in place, on which the maturity amount below rests.
        EXPECT_EQ(RefusalOf([&] { fund["NAV"] = -1; }), "NAV must be greater than 0");
        return true;
    };
    EditOptions(quotationLines, line, desk);
    EXPECT_EQ(line.Amount("AnnualReturn2"), 4);
    EXPECT_GT(line.Amount("MaturityAmount"), 0);
}

// Makes further lines from one, each with a longer term or a later start than the one before, and
// prices each as if it had been typed. What was made before a refusal stays.
TEST_P(Quotations, CopiesArePricedAndEndAtATermThatThePlanLacks)
{
    LoadRates();
    const Row line = Post(814, 25, 5'00'000);
    TickRider(line, termRider, 1'00'000);
    // Terms of 30 and 35 are sold, 40 isn't, so two of the three copies are made and the count is
    // 3 with the first line.
    EXPECT_EQ(RefusalOf([&] { CopyLines(line, 3, true, 5); }),
              "Copying records has created a record with an invalid term of 40. Can't continue further");
    ASSERT_EQ(Lines().Count(), 3);
    EXPECT_EQ(Lines().At(2).Int("PremiumPayiTerm"), 35);
    EXPECT_NE(Lines().At(2).Amount("Premium"), Lines().At(1).Amount("Premium"));
    EXPECT_EQ(Lines().At(2).Amount("Premium"), Priced(quotationLines.Read(Lines().At(2))).Premium);
    // The copy's rider goes to its most, here the line's sum of 5,00,000, not to the 1,00,000
    // ticked on the line it came from.
    EXPECT_EQ(Riders().At(1).Amount("SumAssured"), 5'00'000);
    EXPECT_EQ(Lines().Current(), line) << "the buttons go on with the line in sight";
    line["AccidentAmount"] = Money(1'00'000);
    // With false the step of 2 years moves the start and leaves the term. The holder is then two
    // years older, which makes the copy dearer.
    CopyLines(line, 1, false, 2);
    EXPECT_EQ(Lines().At(3).Amount("AccidentAmount"), line.Amount("SumAssured")) << "it is priced in full";
    EXPECT_EQ(Lines().At(3).Date("CommencementDate"), Today().addYears(2));
    EXPECT_GT(Lines().At(3).Amount("Premium"), line.Amount("Premium"));
    module.FormSave();

    Start(child);
    // This plan ends at 25. The child is 5 now and 6 at the copy's start, so its term has to be
    // 19, and the paying term shrinks with it.
    const Row toTwentyFive = Type(834, 20, 2'00'000);
    CopyLines(toTwentyFive, 1, false, 1);
    EXPECT_EQ(Lines().At(1).Int("Term"), toTwentyFive.Int("Term") - 1);
    EXPECT_EQ(Lines().At(1).Int("PremiumPayiTerm"), toTwentyFive.Int("PremiumPayiTerm") - 1);
}

TEST_P(Quotations, TheNumberIsTakenInTheSaveAndTheLinesChooseThePreview)
{
    LoadRates();
    Post(814, 20, 5'00'000);
    // Number 1 goes to someone else while this quotation is still being typed. Had it been taken
    // when the quotation was opened, both would have the same.
    db->Transaction([&] { db->TakeTransactionNo("QUO"); });    // Another desk was quicker.
    module.FormSave();
    EXPECT_EQ(db->Int("select QuotationNo from Quotation"), 2);
    // One line leads to the presentation of that line, by the line's key; after a second line it's
    // the comparison of plans, by the quotation's key.
    module.entity.leadsOn(module.Set().Current(), desk);
    Post(815, 20, 5'00'000);
    module.entity.leadsOn(module.Set().Current(), desk);
    EXPECT_EQ(desk.reports,
              (Values{{"Specific Plan Presentation", Lines().At(0).Value("QuotationDetailInternalNo")}, {"Multi-Plan Presentation", module.Key()}}));
}

// Edits plan lines that belong to a goal in the quotation's own grid, and hands them back in the
// same vector without storing a quotation.
TEST_P(Quotations, LinesOfAGoalAreEditedWithoutBeingStored)
{
    LoadRates();
    std::vector<PlanLine> goal{quotationLines.Read(Post(814, 20, 5'00'000)), quotationLines.Read(Post(815, 20, 5'00'000))};
    goal[0].AccidentAmount = 0;
    // A premium that no pricing would give here, so it shows whether a line that the user leaves
    // alone comes back exactly as it was.
    goal[0].Premium = 12'345;
    desk.user = [](EntityModule& dialog) {
        // Only this line is touched, so only this one is to be priced again.
        dialog.Set("QuotationDetail").At(1)["SumAssured"] = Money(10'00'000);
        RecordSet& funds = dialog.Set(planFunds.name);
        funds.Open();
        funds.At(0)["NAV"] = Money(99);
        return true;
    };
    const Money before = goal[1].Premium;
    // The last argument receives the changes of fund figures made in the dialog. They stay there
    // unsaved, because the dialog itself writes nothing to the database.
    ASSERT_TRUE(EditLines(desk, Today(), goal, module.Set(planFunds.name)));
    EXPECT_EQ(goal.at(0).Premium, 12'345);
    EXPECT_GT(goal.at(1).Premium, before);
    EXPECT_EQ(db->Int("select count(*) from Quotation"), 0);
    EXPECT_EQ(db->Int("select count(*) from PlanNAVReturn where NAV = 99"), 0);
    EXPECT_TRUE(module.Set(planFunds.name).Find({{"NAV", QVariant::fromValue(Money(99))}}).IsChanged()) << "it waits for the save of the goal";
}
