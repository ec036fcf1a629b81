/*
 * Checks how the figures of an insurance line depend on each other, in two ways. Type adds a row
 * to a quotation or to a family's grid and fills in its columns one by one, and the rules of that
 * table then recalculate the other columns after each assignment. OfPlan fills a plain PlanLine
 * without any grid, for tests that call the pricing functions directly. Some tests first change
 * the tariff's tables and then call plans::ForgetTariff, so that prices are worked out from the
 * changed rows and not from what was read before.
 */
#include "lines/LineGrid.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "quotations/QuotationBook.h"

using namespace lines;

// The grid of offered lines, in a quotation and in a document whose lines name their own holders.
const LineTable familyLines{.name = "GroupPresentationDetail",
                            .columns = {{"PremiumPayiTerm", "PremiumPayingTerm"}},
                            .key = "PresentationDetailInternalNo",
                            .riders = "GroupPresentationRider",
                            .quoted = true};

class LineRulesTest : public QuotationBook {
protected:
    LineRulesTest()
    {
        LoadRates();
        quotation.FormRefresh();
        family.FormRefresh();
        AddMember(elder, "Vishnu Patil", {1961, 1, 1}, "M");
    }
    // Types the columns in the order holder, plan, term, sum. In a quotation the holder stands in
    // the head and is shared by its lines, so he is set only if he differs; in the family's grid
    // he belongs to the line itself. The returned row stays connected to its rules, so what a test
    // assigns later counts as typed too.
    Row Type(bool inQuotation, int plan, int term, Money sum, int holder = client)
    {
        if (inQuotation && quotation.Set().Current().Int("HolderInternalNo") != holder) quotation.Set().Current()["HolderInternalNo"] = holder;
        const Row line = (inQuotation ? quotation.Set(quotationLines.name) : family.Set(familyLines.name)).Add();
        if (!inQuotation) line["HolderInternalNo"] = holder;
        line["PlanInternalNo"] = plan;
        // The plan is typed first because it may settle the term. A settled term is left alone, so
        // the argument is no more than a wish.
        if (!line.IsSettled("Term")) line["Term"] = term;
        // With a sum of 0 the column isn't touched at all, which is not the same as typing a zero.
        // Tests that start from a premium or a maturity amount rely on that.
        if (sum > 0) line["SumAssured"] = sum;
        return line;
    }
    // Gives a yearly paid line that begins today, with premiums for the whole term. The client is
    // both holder and proposer. A test that wants another life must set it and call LoadLives
    // again, and one that wants a shorter paying term overwrites it before pricing. The sum may be
    // 0 where it is to be found from another amount.
    static PlanLine OfPlan(int plan, int years, Money sum)
    {
        PlanLine line{
            {{.HolderInternalNo = client, .ProposerInternalNo = client, .DOC = Today(), .Term = years, .PremiumPayingTerm = years, .Mode = "Y"}}};
        plans::LoadLives(line);
        ChoosePlan(line, plan);
        SetSum(line, sum);
        return line;
    }
    // Born in 1961; plan 189 is tried on this life instead of the client's.
    static constexpr int elder = 14;
    EntityModule quotation{*db, Quotation()};
    EntityModule family{*db,
                        {.name = "GroupPresentation",
                         .tables = {{"GroupPresentation"}, LineSet(familyLines, {CheckPlan}), {"GroupPresentationRider"}},
                         .document = "GPR",
                         .rules = LineRules(familyLines)}};
};
BOTH_ENGINES(LineRulesTest);

// A column is listed if its amount afterwards is not the expected one. So a typed amount is listed
// itself when the tariff can't meet it exactly: a premium of 50,000 on plan 814 gives a quotation
// a new sum, whose own premium replaces the 50,000, while in the family's grid the three figures
// stay as typed.
TEST_P(LineRulesTest, WhichFiguresFollowTheOneThatIsTyped)
{
    const QString amounts[]{"SumAssured", "Premium", "MaturityAmount"}, all = "SumAssured Premium MaturityAmount";
    struct Case {
        int plan;
        const char* typed;
        QVariant value;
        QString inQuotation, elsewhere;    // A figure follows itself where the line can't have the amount that was typed.
    };
    for (const Case& c : {Case{814, "SumAssured", 8'00'000, "Premium MaturityAmount", "Premium MaturityAmount"},
                          {814, "Premium", 50'000, all, ""},
                          {814, "MaturityAmount", 20'00'000, all, "MaturityAmount"},
                          {814, "Bonus", 30, "MaturityAmount", "MaturityAmount"},
                          {814, "Mode", "H", "Premium", "Premium"},
                          {818, "SumAssured", 8'00'000, "Premium MaturityAmount", "Premium MaturityAmount"},
                          {818, "Premium", 50'000, all, all},
                          {818, "MaturityAmount", 5'000, all, all},
                          {818, "Bonus", 30, "MaturityAmount", "MaturityAmount"},
                          {818, "Mode", "H", "Premium", "Premium"},
                          {835, "SumAssured", 8'00'000, "MaturityAmount", "MaturityAmount"},
                          {835, "Premium", 50'000, "SumAssured MaturityAmount", "SumAssured MaturityAmount"},
                          {835, "MaturityAmount", 20'00'000, "MaturityAmount", "MaturityAmount"}})
        for (const bool inQuotation : {true, false}) {
            SCOPED_TRACE(QString("%1 %2 %3").arg(c.plan).arg(c.typed).arg(inQuotation).toStdString());
            const Row line = Type(inQuotation, c.plan, 20, 5'00'000);
            // The sum doesn't determine the premium of this plan, as its first case shows, so the
            // line needs one before the case begins.
            if (c.plan == 835) line["Premium"] = 40'000;
            std::map<QString, Money> expected;
            // Taken before the typing: other amounts should stay as they are, and the typed one
            // should become the new value. For Bonus and Mode no amount has the typed name, so
            // their values are never turned into money.
            for (const QString& amount : amounts) expected[amount] = amount == c.typed ? Money(c.value.toInt()) : line.Amount(amount);
            line[c.typed] = c.value;
            QStringList follow;
            for (const QString& amount : amounts)
                if (line.Amount(amount) != expected[amount]) follow << amount;
            EXPECT_EQ(follow.join(' '), inQuotation ? c.inQuotation : c.elsewhere);
        }
}

// Of somebody in the second half of his year. Plan 14 goes by the nearer birthday from the first year on.
TEST_P(LineRulesTest, AQuotationGoesByAChildsLastBirthday)
{
    for (const auto& [plan, completed, quoted] : {std::tuple(814, 16, 16), {814, 17, 18}, {14, 16, 17}}) {
        PlanLine line = OfPlan(plan, 20, 5'00'000);
        // Eight months past the last birthday, the next one is nearer. With 16 years completed the
        // nearer age is 17, which a line outside a quotation uses; in a quotation plan 814 still
        // takes 16, but with 17 completed it takes 18.
        line.HolderBirthDate = line.DOC.addYears(-completed).addMonths(-8);
        EXPECT_EQ(EntryAge(line), completed + 1) << plan;
        line.IsQuoted = true;
        EXPECT_EQ(EntryAge(line), quoted) << plan;
    }
}

TEST_P(LineRulesTest, ANewbornsWholeLifeEarnsTheDeclaredBonus)
{
    db->Run("update PlanDefaultValue set BonusAsPerIllustration = 0 where PlanInternalNo = 845");
    plans::ForgetTariff();
    // Without this check the comparison below would also hold if both terms earned nothing.
    EXPECT_GT(OfPlan(845, 97, 5'00'000).BonusRate, 0);
    EXPECT_EQ(OfPlan(845, 100, 5'00'000).BonusRate, OfPlan(845, 97, 5'00'000).BonusRate);
}

TEST_P(LineRulesTest, WithoutItsPremiumOrOnAnotherDateALinePromisesNothing)
{
    const Row line = Type(false, 814, 20, 5'00'000);
    EXPECT_GT(line.Amount("MaturityAmount"), 0);
    // The order matters: a typed bonus normally recalculates the maturity amount, so typing it
    // after the premium was emptied shows that the rules don't bring a promise back. Another
    // commencement date then empties the term as well.
    line["Premium"] = QVariant();
    line["Bonus"] = 30;
    EXPECT_EQ(line.Amount("MaturityAmount"), 0);
    line["CommencementDate"] = Today().addYears(1);
    EXPECT_FALSE(line.Has("Term"));
}

// What the tariff gives for a typed amount may be a little less. That must not add up.
TEST_P(LineRulesTest, APensionKeepsTheFigureThatWasTypedThroughLaterChanges)
{
    for (const int plan : {818, 189})
        for (const auto& [typed, amount] : {std::pair{"MaturityAmount", 10'000}, {"Premium", 2'50'000}}) {
            SCOPED_TRACE(QString("%1 %2").arg(plan).arg(typed).toStdString());
            const Row line = Type(false, plan, 19, 0, plan == 189 ? elder : client);
            line[typed] = amount;
            const Money sum = line.Amount("SumAssured"), premium = line.Amount("Premium"), annuity = line.Amount("MaturityAmount");
            ASSERT_GT(annuity, 0);
            // The changes come in pairs and the last one clears the accident cover and returns to
            // yearly payment. If a recalculation started from the rounded result of the one before
            // instead of from the typed figure, four rounds would let the amounts drift.
            for (int change = 0; change < 4; ++change) {
                line["AccidentAmount"] = change % 2 ? Money() : Money(1'00'000);
                if (plan == 818) line["Mode"] = change % 2 ? "Y" : "H";
            }
            EXPECT_EQ(line.Amount("SumAssured"), sum);
            EXPECT_EQ(line.Amount("Premium"), premium);
            EXPECT_EQ(line.Amount("MaturityAmount"), annuity);
        }
}

TEST_P(LineRulesTest, AnAmountThatBuysNoPensionStandsAlone)
{
    for (const bool inQuotation : {true, false})
        for (const char* typed : {"Premium", "MaturityAmount"}) {
            const Row line = Type(inQuotation, 818, 20, 5'00'000);
            // An amount of 1 is too small for any pension. The sum of 5,00,000 and the figures
            // that came with it must vanish, or they would stand beside an amount that has nothing
            // to do with them.
            line[typed] = 1;
            QStringList figures;
            for (const char* column : {"SumAssured", "Premium", "MaturityAmount"})
                if (line.Amount(column) != 0) figures << column + ('=' + line.Amount(column).ToText());
            EXPECT_EQ(figures.join(' '), QString(typed) + "=1") << inQuotation;
        }
}

TEST_P(LineRulesTest, AnAnnuityIsThatOfTheBonusRateBesideIt)
{
    const std::pair<const char*, int> bonus{"Bonus", 30}, premium{"Premium", 20'000}, annuity{"MaturityAmount", 5'000};
    // Both orders are tried because they end differently. A bonus typed last stays at 30; a
    // premium or annuity typed last leads to another sum, and the rate of that sum replaces the
    // 30.
    for (const auto& [first, last] : {std::pair{bonus, premium}, {bonus, annuity}, {premium, bonus}, {annuity, bonus}}) {
        const Row line = Type(true, 818, 20, 3'00'000);
        line[first.first] = first.second;
        line[last.first] = last.second;
        // Pricing the line again from its own columns must give the annuity it already shows, so
        // the rate and the annuity can't come from different sums.
        EXPECT_EQ(line.Amount("MaturityAmount"), Priced(quotationLines.Read(line)).MaturityAmount) << first.first << ", " << last.first;
        EXPECT_EQ(line.Amount("Bonus") == 30, last == bonus) << "another sum has its own rate";
        if (last == annuity) {
            // The sum found for an annuity of 5,000 may pay somewhat more, but must stay below
            // 5,250.
            EXPECT_LT(line.Amount("MaturityAmount"), annuity.second * 105 / 100);
        }
    }
}

// Its accident cover is paid for in every instalment, a rebate begins at a round sum, and an annuity goes by another age than its price.
TEST_P(LineRulesTest, AnOfferedPensionIsTheLargestForItsPremiumAndTheSmallestForItsAnnuity)
{
    const auto offer = [&](int term, const char* mode, Money sum) {
        // Each offer starts from a refreshed form, so nothing typed for the former line can
        // influence the next.
        quotation.FormRefresh();
        const Row line = Type(true, 818, term, sum);
        line["Mode"] = mode;
        return line;
    };
    for (const int term : {20, 28})
        for (const char* mode : {"Y", "H", "M"})
            for (const Money sum : {Money(3'00'000), Money(10'00'000)}) {
                SCOPED_TRACE(QString("%1 %2 %3").arg(term).arg(mode, sum.ToText()).toStdString());
                const Row known = offer(term, mode, sum);
                // Read out before the next call of offer, which refreshes the form that this row
                // belongs to.
                const Money premium = known.Amount("Premium"), annuity = known.Amount("MaturityAmount");
                // Starting from half the sum makes sure that the answer is searched for and not
                // just left over from the line.
                Row found = offer(term, mode, sum / 2);
                found["Premium"] = premium;
                // A larger sum is allowed here, since a rebate can make it cost no more than the
                // known one. For the annuity below the sum must be met exactly, as the smallest
                // that pays it.
                EXPECT_GE(found.Amount("SumAssured"), sum);
                EXPECT_LE(found.Amount("Premium"), premium);
                found = offer(term, mode, sum / 2);
                found["MaturityAmount"] = annuity;
                EXPECT_EQ(found.Amount("SumAssured"), sum);
                EXPECT_EQ(found.Amount("MaturityAmount"), annuity);
            }
}

TEST_P(LineRulesTest, AQuotationFindsItsSumForTheAmountThatWasTypedUntilAnotherOneIs)
{
    for (const auto& [typed, amount] : {std::pair{"Premium", 50'000}, {"MaturityAmount", 20'00'000}}) {
        SCOPED_TRACE(typed);
        const Row line = Type(true, 814, 20, 5'00'000);
        line[typed] = amount;
        const Money sum = line.Amount("SumAssured"), found = line.Amount(typed);
        // The sum is sought again for each term from the amount that was typed, not from the one
        // found. At 15 years another sum comes out, and back at 20 the first one must return. The
        // tolerance is a fiftieth: 1,000 for the premium of 50,000 and 40,000 for the maturity
        // amount of 20,00,000.
        for (const int term : {15, 20}) {
            line["Term"] = term;
            EXPECT_NEAR(line.Amount(typed).ToDouble(), amount, amount / 50) << term;
            EXPECT_EQ(line.Amount("SumAssured") == sum, term == 20) << term;
        }
        EXPECT_EQ(line.Amount(typed), found);
        // From here on the sum is the typed figure, so a new term must leave it alone.
        line["SumAssured"] = 3'00'000;
        line["Term"] = 15;
        EXPECT_EQ(line.Amount("SumAssured"), 3'00'000);
    }
}

TEST_P(LineRulesTest, AccidentCoverThatASinglePremiumLacksComesBackWithInstalments)
{
    // The first round takes the cover that the line gets by itself, the second one that was typed.
    // Either has to be remembered while the single premium suppresses it.
    for (const Money typed : {Money(), Money(2'00'000)}) {
        const Row line = Type(true, 818, 20, 5'00'000);
        if (typed > 0) line["AccidentAmount"] = typed;
        const Money cover = line.Amount("AccidentAmount"), premium = line.Amount("Premium");
        ASSERT_GT(cover, 0);
        line["PremiumPayiTerm"] = 1;
        ASSERT_EQ(line.Amount("AccidentAmount"), 0);
        line["PremiumPayiTerm"] = 20;
        EXPECT_EQ(line.Amount("AccidentAmount"), cover);
        EXPECT_EQ(line.Amount("Premium"), premium);
    }
    const Row line = Type(true, 818, 20, 5'00'000);
    // A typed zero is a choice, unlike the zero caused by a single premium, so recalculating for
    // another mode must not restore the cover.
    line["AccidentAmount"] = Money();
    line["Mode"] = "H";
    EXPECT_EQ(line.Amount("AccidentAmount"), 0) << "the client wants none";
}

TEST_P(LineRulesTest, AnExtraPremiumIsSharedOutOverTheInstalments)
{
    const Row line = Type(true, 814, 20, 5'00'000);
    const auto typeExtra = [&](Money extra) {
        // Plays the user of the options dialog: it fills in the extra premium and accepts. The
        // amount is captured by value, because the function stays in desk after typeExtra has
        // returned.
        desk.user = [=](EntityModule& dialog) {
            dialog.Set().Current()["ExtraPremium"] = extra;
            return true;
        };
        EditOptions(quotationLines, line, desk);
    };
    typeExtra(1'000);
    // The second amount replaces the first and isn't added to it, so 500 a year is what gets
    // shared out below.
    typeExtra(500);
    const Money premium = line.Amount("Premium");
    // The shares must be worked out from the yearly 500. Mode E gives 500 / 12, rounded to 42;
    // going on from that would make 42 * 12 = 504 a year, and the last two modes would miss 250
    // and 500.
    for (const auto& [mode, extra] : {std::pair{"Q", 125}, {"E", 42}, {"H", 250}, {"Y", 500}}) {
        line["Mode"] = mode;
        EXPECT_EQ(line.Amount("ExtraPremium"), extra) << mode;
    }
    EXPECT_EQ(line.Amount("Premium"), premium);
}

// The table of a group presentation has no column for the bonus after the paying term, and none for further lives.
TEST_P(LineRulesTest, AnotherModeAndBackChangesNothingOfAFamilysLine)
{
    const Row line = Type(false, 845, 65, 0);
    line["PremiumPayingTerm"] = 30;
    line["SumAssured"] = 3'00'000;
    const Money maturity = line.Amount("MaturityAmount");
    EXPECT_GT(maturity, 0);
    // Half-yearly and back to yearly. What the table can't store is lost to a recalculation that
    // reads the row, so the maturity amount shows whether the rules do without it.
    for (const char* mode : {"H", "Y"}) line["Mode"] = mode;
    EXPECT_EQ(line.Amount("MaturityAmount"), maturity);
    const Row health = Type(false, 904, 20, 5'00'000);
    EXPECT_GT(health.Amount("Premium"), 0);
    health["Mode"] = "H";
    EXPECT_EQ(health.Amount("AccidentAmount"), 0) << "it has no such cover";
}

TEST_P(LineRulesTest, TheSumOfAUnitLinkedLineGoesByThePremiumsOfAYear)
{
    // The first mode is typed before the premium and the last one after it; with a single mode
    // both are the same. The premium is that of an instalment and stays 15,000, so changing from E
    // to Q lowers the year's premiums from 1,80,000 to 60,000, and the sum must follow.
    const auto sumOf = [&](const QStringList& modes) {
        const Row line = Type(true, 835, 20, 0);
        line["Mode"] = modes[0];
        line["Premium"] = 15'000;
        line["Mode"] = modes.last();
        EXPECT_EQ(line.Amount("Premium"), 15'000);
        return line.Amount("SumAssured");
    };
    EXPECT_GT(sumOf({"Q"}), 0);
    EXPECT_EQ(sumOf({"E", "Q"}), sumOf({"Q"}));

    const Row line = quotation.Set(quotationLines.name).Add();
    for (const auto& [column, value] : Values{{"PlanInternalNo", 835}, {"Mode", "Q"}, {"Premium", 15'000}, {"Term", 20}}) line[column] = value;
    EXPECT_EQ(line.Amount("SumAssured"), sumOf({"Q"})) << "its term was typed last";
    CopyLines(line, 1, true, -1);    // Nothing of the copy was typed, as in a stored line.
    const Row copy = line.In().At(line.In().Count() - 1);
    copy["Mode"] = "H";
    EXPECT_EQ(copy.Amount("SumAssured"), sumOf({"H"}));
}

// Of plan 180 the sum may be 20 times the premiums of a year. Before the mode is typed, they count as paid yearly.
TEST_P(LineRulesTest, TheSumChosenForAUnitLinkedLineHoldsInWhateverOrderItIsTyped)
{
    db->Run("update InsurancePlan set UseInPresentation = 1 where PlanInternalNo = 180");
    quotation.Set().Current()["HolderInternalNo"] = client;
    // Must start sorted by column name, or next_permutation would end before it has gone through
    // all 24 orders. It compares the names alone, since the values have no order of their own.
    // Until H is typed, 20 times 20,000 allows 4,00,000; afterwards 20 times 40,000 allows
    // 8,00,000. The 5,00,000 must therefore survive a stage in which it is too much.
    std::vector<std::pair<QString, QVariant>> typed{{"Mode", "H"}, {"Premium", 20'000}, {"SumAssured", 5'00'000}, {"Term", 15}};
    do {
        const Row line = quotation.Set(quotationLines.name).Add();
        line["CommencementDate"] = QDate(2007, 3, 1);
        line["PlanInternalNo"] = 180;
        QString order;
        for (const auto& [column, value] : typed) {
            line[column] = value;
            order += column + ' ';
        }
        EXPECT_EQ(line.Amount("SumAssured"), 5'00'000) << qPrintable(order);
    } while (std::ranges::next_permutation(typed, {}, &std::pair<QString, QVariant>::first).found);
}

TEST_P(LineRulesTest, ATermPlanKeepsNoMaturityAmount)
{
    for (const bool inQuotation : {true, false}) {
        const Row line = Type(inQuotation, 823, 20, 25'00'000);
        const Money premium = line.Amount("Premium");
        ASSERT_GT(premium, 0);
        line["MaturityAmount"] = 50'00'000;
        EXPECT_EQ(line.Amount("MaturityAmount"), 0);
        EXPECT_EQ(line.Amount("SumAssured"), 25'00'000);
        EXPECT_EQ(line.Amount("Premium"), premium);
        line["Mode"] = "H";
        // Two half-yearly premiums come within a twentieth of the yearly one, which shows that the
        // mode change still prices the sum and not the rejected maturity amount.
        EXPECT_NEAR(line.Amount("Premium").ToDouble() * 2, premium.ToDouble(), premium.ToDouble() / 20) << "its sum is priced";
    }
}

TEST_P(LineRulesTest, APensionTriedWithoutASumLeavesNothingMissing)
{
    const Row line = Type(true, 818, 15, 5'00'000);
    // Emptying the sum of a pension must leave no trace that later keeps the quotation from being
    // saved under another plan.
    line["SumAssured"] = QVariant();
    for (const auto& [column, value] : Values{{"PlanInternalNo", 814}, {"Term", 20}, {"SumAssured", 5'00'000}}) line[column] = value;
    EXPECT_EQ(RefusalOf([&] { quotation.FormSave(); }), "");
}

TEST_P(LineRulesTest, OtherTermsDropWhatWasPlannedForTheOldOnes)
{
    const Row line = Type(true, 832, 20, 5'00'000, child);
    RecordSet& later = quotation.Set("QuotationTopup");
    for (const auto& [column, value, dropped] : {std::tuple{"SumAssured", QVariant(6'00'000), ""},
                                                 {"Mode", "H", "instalments"},
                                                 {"PremiumPayiTerm", 10, "instalments"},
                                                 {"Term", 15, "instalments benefits"}}) {
        SCOPED_TRACE(column);
        PlanLine planned = quotationLines.Read(line);
        planned.AdvanceInstallment = "1,2,0";
        planned.SBPostpones = {{Today().addYears(13), 13, 2}};
        // Written quietly, so that storing the plans doesn't itself set off the rules that drop
        // them. It is done anew in each round because the round before may have removed them.
        quotation.Set(quotationLines.name).Quietly([&] { quotationLines.Write(line, planned); });
        // The postponed benefit is kept as a row of its own in this table, so its count tells
        // below whether the plan is still there.
        ASSERT_EQ(later.Count(), 1);
        line[column] = value;
        QStringList gone;
        if (!line.Has("AdvanceInstallment")) gone << "instalments";
        if (!later.Count()) gone << "benefits";
        EXPECT_EQ(gone.join(' '), dropped);
    }
}

// The accident rider of a health plan needs the term rider on the same life.
TEST_P(LineRulesTest, ARiderIsOfferedBesideTheOthersOfItsLife)
{
    PlanLine line = OfPlan(904, 45, 2'00'000);
    line.Members = {{.HolderInternalNo = client, .BirthDate = line.HolderBirthDate, .Relationship = "P", .SumAssured = 2'00'000}};
    // Accident cover of the line and the accident rider exclude each other. The rider is asked for
    // three times: without the term rider, with it, and with it beside cover of the line's own;
    // only the second time is it offered.
    line.AccidentAmount = 0;
    EXPECT_EQ(AccidentLimit(line), 0) << "the rider alone covers accidents";
    EXPECT_FALSE(LargestRider(line, client, plans::accidentRider));
    line.Riders = {*LargestRider(line, client, plans::newTermRider)};
    EXPECT_TRUE(LargestRider(line, client, plans::accidentRider));
    line.AccidentAmount = 1'00'000;
    EXPECT_FALSE(LargestRider(line, client, plans::accidentRider)) << "the line has accident cover of its own";

    const QDate born{1993, 11, 1};
    line.Members.push_back({.HolderInternalNo = wife, .BirthDate = born, .Relationship = "S", .SumAssured = 2'00'000, .Sex = "F"});
    // The rider must take its birth date from the member it insures, not from the holder of the
    // line.
    EXPECT_EQ(LargestRider(line, wife, plans::newTermRider)->HolderBirthDate, born);
}

TEST_P(LineRulesTest, AWaiverFollowsThePremiumThatItCovers)
{
    PlanLine line = OfPlan(832, 20, 5'00'000);
    line.HolderInternalNo = child;
    line.ProposerInternalNo = client;
    // OfPlan loaded the client as holder. With the child insured and the client as proposer, the
    // lives must be read again before the waiver is sought.
    plans::LoadLives(line);
    const auto waiver = LargestRider(line, client, plans::premiumWaiver);
    ASSERT_TRUE(waiver);
    line.Riders = {*waiver};
    SetSum(line, 10'00'000);
    // SetSum alone leaves the rider as it was offered for 5,00,000. With the sum doubled, the
    // waiver must grow by more than half; the exact factor is left open.
    PriceRiders(line);
    EXPECT_GT(line.Riders[0].RiderSumAssured, waiver->RiderSumAssured * 3 / 2);
    EXPECT_GT(line.Riders[0].RiderPremium, waiver->RiderPremium * 3 / 2);
    line.IsQuoted = true;
    db->Run("delete from ChildRiderPremium");
    plans::ForgetTariff();
    // The waiver is on the proposer's life, so the message about the lacking rate must name his
    // age and not the child's.
    EXPECT_TRUE(NoRate(line).endsWith("at age 35 and term 20")) << qPrintable(NoRate(line)) << ": the proposer's";
}

// Also the first sum with a rebate, which costs less than some below it.
TEST_P(LineRulesTest, ATypedPremiumFindsTheSumThatItPaysFor)
{
    for (const int plan : {814, 820, 836})
        for (const int sum : {1'95'000, 2'00'000, 4'95'000, 5'00'000, 10'00'000}) {
            // Prices a known sum first and then looks for it from its premium, starting at
            // 3,00,000. The term is copied from the priced line, as the plan may have settled it.
            const auto priced = Price(OfPlan(plan, plan == 814 ? 21 : plan == 820 ? 20 : 16, sum));
            if (!priced) continue;
            PlanLine typed = OfPlan(plan, priced->Term, 3'00'000);
            typed.Premium = priced->Premium;
            const PlanLine found = Priced(typed, Given::Premium);
            EXPECT_GE(found.SumAssured, sum) << plan;
            EXPECT_LE(found.Premium, typed.Premium) << plan << ' ' << sum;
        }
    db->Run("update InsurancePlan set MaxSA = 1000000 where PlanInternalNo = 814");
    plans::ForgetTariff();
    PlanLine rich = OfPlan(814, 21, 3'00'000);
    rich.Premium = 5'00'000;
    EXPECT_EQ(Priced(rich, Given::Premium).SumAssured, 10'00'000) << "the largest of the plan, however much is paid";
}

TEST_P(LineRulesTest, WhatAnExtraRiskCostsBuysNoAnnuity)
{
    PlanLine usual = OfPlan(818, 20, 0), risky = usual;
    usual.Premium = 45'000;
    risky.Premium = 50'000;
    // 50,000 less the extra 5,000 leaves 45,000 to buy the annuity, as much as the usual line
    // pays.
    risky.ExtraPremium = 5'000;
    EXPECT_EQ(Priced(risky, Given::Premium).Annuity, Priced(usual, Given::Premium).Annuity);
}

TEST_P(LineRulesTest, ThePremiumOfASumFindsThatSumAgain)
{
    // Rebates begin at some of these sums, which cost less than those just below them.
    int compared = 0;
    for (const auto& [plan, term] :
         {std::pair{814, 21}, {820, 20}, {832, 20}, {836, 25}, {89, 23}})    // The last costs less than a step of its sums.
        for (const Money sum : {1'00'000, 2'00'000, 5'00'000, 10'00'000}) {
            PlanLine line = OfPlan(plan, term, sum);
            if (plan == 820) line.PremiumPayingTerm = 15;
            if (plan == 836) line.PremiumPayingTerm = 16;
            const std::optional<PlanLine> priced = Price(line);
            // Combinations that have no price or that the plan doesn't sell are passed over. The
            // count at the end makes sure that more than 8 of the 20 were really compared.
            if (!priced || line.Plan()->CheckSumAssured(line)) continue;
            const Money premium = line.Premium = priced->Premium;
            ++compared;
            const PlanLine found = Priced(line, Given::Premium);
            EXPECT_GE(found.SumAssured, sum) << plan;
            EXPECT_LE(found.Premium, premium) << plan << ", " << sum.ToDouble();
        }
    EXPECT_GT(compared, 8);
}

TEST_P(LineRulesTest, TheSumForAMaturityAmountIsFoundWithItsOwnBonusRate)
{
    db->Run("update Bonus set SumAssuredFrom = 1500000");    // A smaller sum earns nothing.
    plans::ForgetTariff();
    PlanLine line = OfPlan(814, 20, 0);
    line.MaturityAmount = 20'00'000;
    // The search starts without a sum, where no bonus is earned. A rate fixed at that point would
    // be wrong for the sum that is found, so the rate has to be looked up again as the sum grows.
    EXPECT_GE(Priced(line, Given::Maturity).MaturityAmount, 20'00'000);
}

TEST_P(LineRulesTest, ASumFoundForAMaturityAmountIsOneThatThePlanSells)
{
    for (const int plan : {814, 830, 836, 838, 843})
        for (const Money amount : {2'34'567, 3'91'234, 5'67'890, 20'12'345}) {
            SCOPED_TRACE(QString("%1 for %2").arg(plan).arg(amount.ToText()).toStdString());
            PlanLine line = OfPlan(plan, plan == 830 || plan == 836 ? 16 : 15, 0);
            line.PremiumPayingTerm = plan == 830 ? 9 : plan == 836 ? 10 : 15;
            line.MaturityAmount = amount;
            // Besides reaching the amount, the sum must pass the plan's own check, where 0 means
            // accepted. For plan 843 just 2,34,567 can be reached; the three larger amounts exceed
            // the 3,30,000 that its largest sum pays, and must be refused with both figures named.
            const QString refusal = RefusalOf([&] {
                const PlanLine priced = Priced(line, Given::Maturity);
                EXPECT_EQ(priced.Plan()->CheckSumAssured(priced), 0) << priced.SumAssured.ToText().toStdString();
                EXPECT_GE(priced.MaturityAmount, amount);
            });
            EXPECT_EQ(refusal, plan == 843 && amount > 3'30'000 ? "The largest sum assured of this plan, 3,00,000, pays 3,30,000 at maturity" : "");
        }
}

// The user may leave the dialog that asks for the option of a new line.
TEST_P(LineRulesTest, APlanHasItsUsualOptionUntilAnotherIsChosen)
{
    const Fields columns = LineGrid("", quotationLines).fields;
    const auto plan = std::ranges::find(columns, "PlanInternalNo", &Field::column);
    int asked = 0;
    // Counts the question and returns false, as a user does who leaves the dialog without
    // choosing.
    desk.user = [&](EntityModule&) { return !++asked; };
    for (const auto& [number, holder, benefits, cancerCover] : {std::tuple{834, child, 4, 0}, {905, client, 0, 1}}) {
        const Row line = Type(true, number, 20, 0, holder);
        // Assigning the plan to the row doesn't open the dialog; the action of the grid's column
        // does, so it is run by hand. The line must then still have a usual option and get a
        // premium.
        plan->then->run(line, desk);
        line["SumAssured"] = 10'00'000;
        EXPECT_EQ(quotationLines.Read(line).SurvivalBenefitOption, benefits);
        EXPECT_EQ(quotationLines.Read(line).CancerCoverOption, cancerCover);
        EXPECT_GT(line.Amount("Premium"), 0) << number;
    }
    EXPECT_EQ(asked, 2);
}

TEST_P(LineRulesTest, ALineOfAPlanWithoutBonusIsComplete)
{
    const Row line = Type(false, 816, 12, 5'00'000);
    ASSERT_GT(line.Amount("Premium"), 0);
    // An empty bonus must not count as a missing figure when the line is posted.
    EXPECT_EQ(RefusalOf([&] { line.In().Post(line); }), "");
}

// The rebate goes by the sum at maturity, and that by the tariff.
TEST_P(LineRulesTest, APremiumWhoseRebateIsUnknownIsNotSuggested)
{
    const auto isSuggested = [](int plan, int years) {
        PlanLine line{
            {{.PlanInternalNo = plan, .HolderInternalNo = client, .DOC = {2013, 9, 1}, .Term = years, .PremiumPayingTerm = 1, .Mode = "P"}}};
        plans::LoadLives(line);
        line.SumAssured = 84'00'000;
        plans::Working working;
        return SuggestedPremium(*line.Plan(), line, working).has_value();
    };
    const std::pair<int, int> sold[]{{813, 10}, {826, 12}};
    // Shows that both plans get a suggestion while the tariff is whole, so that its absence below
    // is due to the deleted premiums.
    for (const auto& [plan, years] : sold) EXPECT_TRUE(isSuggested(plan, years)) << plan;
    db->Run("delete from BasicPremium");
    plans::ForgetTariff();
    for (const auto& [plan, years] : sold) EXPECT_FALSE(isSuggested(plan, years)) << plan;
}
