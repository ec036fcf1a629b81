/*
 * Prints insurance presentations from quotations in a test database and checks what stands on the
 * paper. A case typically saves quotations with Quote, opens a report on them with OpenReport,
 * changes options through Set and reads the result of Make as printed columns, section names or
 * loose texts. Tests and reports share one db, so a row put in or altered by SQL belongs before
 * the Make that is to show it. Where rate tables are changed by SQL, ForgetTariff follows before
 * the next report is made. Many cases keep one report open across such changes, to see that it
 * follows the data without losing the settings.
 */
#include "presentations/newsletter/Newsletter.h"
#include "lines/Offers.h"
#include "lines/Riders.h"
#include "platform/data/Show.h"
#include "platform/entity/Options.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include "presentations/OfferBook.h"
#include "presentations/family/PolicyDetail.h"
#include "presentations/newsletter/AllSections.h"
#include "presentations/newsletter/Choices.h"
#include "presentations/reckoners/Reckoners.h"
#include <QTextDocument>

using namespace presentations;
using testing::ElementsAre;

namespace {
// Goes depth first through the blocks and joins their rich text without a separator. A block
// without rich text adds an empty string, so a startsWith on the result tests the first prose in
// the order of the paper.
QString ProseIn(const print::Blocks& blocks)
{
    QString text;
    for (const print::Block& block : blocks) text += (block.rich ? block.rich->toPlainText() : QString()) + ProseIn(block.blocks);
    return text;
}

// Goes the same way for the plain texts, with one entry for each block. Blocks without a text
// leave an empty entry, so use Contains or filter on the list and don't rely on positions.
QStringList TextsIn(const print::Blocks& blocks)
{
    QStringList texts;
    for (const print::Block& block : blocks) texts << block.text << TextsIn(block.blocks);
    return texts;
}
}

class Newsletter : public OfferBook {
protected:
    // As the user does it on the screen, so that his settings keep it.
    static void Enter(OpenReport& open, const Values& values)
    {
        // The settings are kept under the MultiPlan report, whichever report is open. That is why
        // columns ticked in a SpecificPlan report can be looked for in a MultiPlan one opened
        // afterwards.
        entity::KeepEntered(*open.module, ReportTree(Kind::MultiPlan), [&] { open.Set(values); });
    }
    // Initialisers by name must follow the order of these members. A holder, sum or premium left
    // out becomes 0, while term and status fall back to 20 and "I".
    struct Held {
        int holder, term = 20, sum, premium;
        QDate begun, unpaid{};    // the first unpaid premium
        QString status = "I";
    };
    // A policy of plan 814 that is in the book already.
    void Store(int key, const Held& policy)
    {
        // One key serves the transaction, the proposal and the premium due, and that is what ties
        // the rows together. Keys must differ between policies, and so a stored policy has at most
        // one unpaid premium.
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Type", "POL"}, {"Date", policy.begun}});
        // Premiums run for the whole term here. A case that needs a shorter paying term updates
        // PremiumPayiTerm after storing.
        Put(*db, "PolicyProposal",
            {{"PolicyPropInternalNo", key},
             {"HolderInternalNo", policy.holder},
             {"PlanInternalNo", 814},
             {"Term", policy.term},
             {"PremiumPayiTerm", policy.term},
             {"Mode", "Y"},
             {"PolicyStatus", policy.status},
             {"SumAssured", policy.sum},
             {"Premium", policy.premium}});
        // The default date is invalid, so a policy stored without .unpaid gets no PremiumDue row,
        // instead of one with an empty date.
        if (policy.unpaid.isValid())
            Put(*db, "PremiumDue",
                {{"PolicyPropInternalNo", key}, {"PremiumDueInternalNo", key}, {"DueDate", policy.unpaid}, {"PremiumAmount", policy.premium}});
    }
};
BOTH_ENGINES(Newsletter);

TEST_P(Newsletter, FollowsItsQuotationWhileItIsOpen)
{
    const int quotation = Quote({Endowment()});
    OpenReport open(MultiPlanPresentation(), {{"record", quotation}});
    open.Set({{"title", "For Ananya"}});
    // The report is made anew at each call, so the same lambda shows the state before and after a
    // save.
    const auto sum = [&] { return PrintedColumn(open.Make().body, "Sum Assured").value(0); };
    EXPECT_EQ(sum(), "10,00,000");
    Quote({MoneyBack()});
    EXPECT_EQ(sum(), "10,00,000");
    EXPECT_EQ(open.Settings().Text("title"), "For Ananya") << "another quotation was saved";
    EntityModule module(*db, Quotation());
    // The record has to be shown before its detail rows can be reached, and the change counts for
    // the open report once FormSave has run. Digits are grouped the Indian way: 5'00'000 is five
    // hundred thousand, printed as 5,00,000.
    module.FormShowRecord(quotation);
    module.Set("QuotationDetail").At(0)["SumAssured"] = 5'00'000;
    module.FormSave();
    EXPECT_EQ(sum(), "5,00,000");
}

// The needs may be changed while the plans stay as they are.
TEST_P(Newsletter, TellsTheNeedsOfTheMoment)
{
    QString need = "A house";
    const auto load = [&](int key) {
        // The text is copied into Details when load runs, so assigning need later doesn't alter an
        // offer loaded before. "A boat" can therefore appear only if the report has called load
        // again, here after another quotation was saved.
        Offer offer{.Details = [need] { return print::Blocks{{.text = need}}; }};
        for (const lines::PlanLine& line : quotationLines.Load(key)) offer.Lines.push_back({line});
        return offer;
    };
    OpenReport open(CombinationPresentation("Needs", {"", "record", entity::Start{0}}, load), {{"record", Quote({Endowment()})}});
    EXPECT_THAT(TextsIn(open.Make().body), testing::Contains("A house"));
    need = "A boat";
    Quote({MoneyBack()});
    EXPECT_THAT(TextsIn(open.Make().body), testing::Contains("A boat"));
}

TEST_P(Newsletter, OpensWithTheUsualSectionsOfAQuotation)
{
    const lines::PlanLine endowment = Endowment(), moneyBack = MoneyBack();
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({endowment, moneyBack})}});
    // The new plans begin on 26/12/2026 and run for 20 years, so the report goes up to 26/12/2046
    // unless told otherwise.
    EXPECT_EQ(open.Settings().Date("reportUpto"), QDate(2046, 12, 26));
    const print::Report report = open.Make();
    KeepPages(report, "newsletter-usual");
    EXPECT_THAT(SectionsOf(report), ElementsAre("srpHighLight", "srpPresentationDetail", "srpPremiumRiskLoan", "srpReturnCalender",
                                                "srpOtherPremiums", "srpBackDating", "srpSummary", "srpMedicalReport"));
    const auto shown = [](Money amount) { return FormatAmount("#,0", amount); };
    EXPECT_THAT(PrintedColumn(report.body, "Maturity Amount"), ElementsAre(shown(endowment.MaturityAmount), shown(moneyBack.MaturityAmount)));
    EXPECT_EQ(PrintedColumn(report.body, "Returns From LIC").last(), shown(endowment.MaturityAmount + moneyBack.MaturityAmount));
    // The first year saves 30 per cent of both premiums together, which is the tax slab these
    // quotations start with.
    EXPECT_EQ(PrintedColumn(report.body, "Tax Saved").first(), shown((endowment.Premium + moneyBack.Premium) * 0.3));

    // The same eight sections come in another order. Comparing the whole list also shows that none
    // is lost or printed twice by the move.
    EXPECT_THAT(SectionsOf(open.Set({{"PrintOnLastPage", true}, {"style", "N4"}}).Make()),
                ElementsAre("srpPremiumRiskLoan", "srpReturnCalender", "srpSummary", "srpMedicalReport", "srpPresentationDetail", "srpOtherPremiums",
                            "srpBackDating", "srpHighLight"));
}

// The offer stays as it was stored, and other modes cost what they do today.
TEST_P(Newsletter, SaysWhatAnOfferCostsByNow)
{
    const lines::PlanLine offer = Endowment();
    const int quotation = Quote({offer});
    const auto notes = [](const print::Report& report) { return TextsIn(report.body).filter("At today's rates"); };
    // Each call opens a new report, so the member's birth date is read afresh and no earlier state
    // of a report can hide the change.
    const auto make = [&] { return OpenReport(MultiPlanPresentation(), {{"record", quotation}}).Make(); };
    EXPECT_THAT(notes(make()), testing::IsEmpty());
    // The birth date changes behind the saved quotation. The column "Premium" must still show the
    // stored amount, while "Premium|Yly" is reckoned from the new age and is the amount that the
    // note has to name.
    db->Run("update Member set BirthDate = :born where MemberInternalNo = :client", {{"born", QDate(1986, 10, 10)}, {"client", client}});
    const print::Report report = make();
    EXPECT_EQ(PrintedColumn(report.body, "Premium"), QStringList{FormatAmount("#,0", offer.Premium)});
    const QString today = PrintedColumn(report.body, "Premium|Yly").value(0);
    // Several lines may be of one plan.
    const QString told = QString("plan %1/%2/%3 is %4.").arg(offer.PlanInternalNo).arg(offer.Term).arg(offer.PremiumPayingTerm).arg(today);
    EXPECT_THAT(notes(report), ElementsAre(testing::Truly([&](const QString& note) { return note.contains(told); })));
    EXPECT_EQ(PrintedColumn(report.body, "Recommendation"), QStringList{"Yes"}) << "a year less costs less";
}

// Whole life policies of plan 845 may be paid for fewer years than they name.
TEST_P(Newsletter, AnEarlierDateAsksForNoMoreYearsOfPremiums)
{
    lines::PlanLine line = Priced(845, 65, 15, 10'00'000);
    // The line names 15 years of premiums but stops after 10. The suggestion for another date must
    // take over the 10, or it would ask the client for five more years than he wants to pay.
    line.StopPremiumPayment = 10;
    const print::Report report = OpenReport(MultiPlanPresentation(), {{"record", Quote({line})}}).Make();
    // This makes sure that another date is suggested at all. With the same date the check of the
    // paying term below would prove little.
    EXPECT_NE(PrintedColumn(report.body, "Suggested|DOC"), QStringList{FormatDate(line.DOC)});
    EXPECT_EQ(PrintedColumn(report.body, "Suggested|PPT"), QStringList{"10"});
}

// A part of a value, such as the guaranteed one alone, would mislead the client.
TEST_P(Newsletter, ValuesWithoutRatesAreNotAvailable)
{
    const int quotation = Quote({Endowment()});
    db->Run("delete from Surrender");
    // Rates may have been read already when the quotation was priced, so the tariff has to be
    // forgotten before the deleted rows make a difference.
    plans::ForgetTariff();
    const print::Report report =
        OpenReport(MultiPlanPresentation(), {{"record", quotation}, {"CashInHand", false}, {"SurrenderValueList", true}}).Make();
    // Rows count from 0. In row 0 nothing is acquired yet and in row 20 the term of 20 years is
    // over, so both stay blank. Row 9, the tenth year, would have a value if there were rates, and
    // has to say so with "n/a" rather than a number or a blank.
    for (const char* value : {"*Surrender Value", "*Total Loan Available"}) {
        const QStringList years = PrintedColumn(report.body, value);
        EXPECT_EQ(years.value(0), "") << value << " before it is acquired";
        EXPECT_EQ(years.value(9), "n/a") << value;
        EXPECT_EQ(years.value(20), "") << value << " on the last day";
    }
    // Two columns lack their values, yet the plan is named in a single note.
    EXPECT_THAT(TextsIn(report.body).filter("lacks rates of plan 814"), testing::SizeIs(1));

    const auto returns = [&] { return TextsIn(OpenReport(ProductReturnPresentation(), {{"record", quotation}}).Make().body); };
    EXPECT_THAT(returns().filter("lacks rates"), testing::IsEmpty()) << "It shows no such values.";
    // The bonus has two sources, the Bonus table and the figure stored with the quotation line.
    // Both must go before the returns can't be worked out. The same report said nothing when just
    // the surrender rates were gone, since it doesn't show them.
    db->Run("delete from Bonus");
    db->Run("update QuotationDetail set Bonus = 0");
    plans::ForgetTariff();
    EXPECT_THAT(returns().filter("lacks rates of plan 814"), testing::SizeIs(1));
    // This report works from wishes instead of a saved quotation, so it has to find out by itself
    // that the rates of 814 are incomplete.
    const Values wish{{"holder", client}, {"mode", "Y"}, {"term", 20}, {"sum", 5'00'000}, {"best", 0}, {"plans", "814"}};
    EXPECT_THAT(TextsIn(OpenReport(BestSuitablePlan(), wish).Make().body).filter("lacks rates of plan 814"), testing::SizeIs(1));
}

TEST_P(Newsletter, NamesThePlansThatItsCommissionLeavesOut)
{
    const int quotation = Quote({Endowment(), MoneyBack()});
    // Plan 820 is the money back plan of this quotation. The endowment keeps its commission, so
    // one total remains, and the note has to account for the other plan.
    db->Run("delete from CommissionRate where PlanInternalNo = 820");
    plans::ForgetTariff();
    const print::Report report = OpenReport(MultiPlanPresentation(), {{"record", quotation}, {"srpCommissionDetail", true}}).Make();
    EXPECT_EQ(PrintedColumn(report.body, "Total Comm.").size(), 1);
    EXPECT_THAT(TextsIn(report.body).filter("lacks rates of plan 820"), testing::SizeIs(1));
}

TEST_P(Newsletter, WhoseBirthDateIsGoneIsPresentedNothing)
{
    const int quotation = Quote({Endowment()});
    // Read before the loop, because its first round already clears the column.
    const QDate born = db->Date("select BirthDate from Member where MemberInternalNo = :client", {{"client", client}});
    // In the first round the assumed date stands in for the missing birth date and the report is
    // made, so the refusal is empty. In the second both dates are missing, and Make must refuse
    // with the holder's name.
    for (const QDate& assumed : {born, QDate()}) {
        db->Run("update Member set BirthDate = null, AssumedBirthDate = :born where MemberInternalNo = :client",
                {{"born", assumed}, {"client", client}});
        const OpenReport open(MultiPlanPresentation(), {{"record", quotation}});
        EXPECT_EQ(RefusalOf([&] { open.Make(); }), assumed.isValid() ? "" : "Birth date of Ramesh Patil is not entered in Member record");
    }
}

TEST_P(Newsletter, AllStylesAndLanguagesGiveTheSameFigures)
{
    lines::PlanLine endowment = Endowment(), fund = UnitLinked();
    // The endowment is given its class, instalments and rider first and is priced afterwards in
    // the Quote below, so that the stored premium belongs to the changed line.
    endowment.ClassType = 2;
    endowment.InstallmentPeriod = 5;
    endowment.Riders = {*lines::LargestRider(endowment, client, 11)};
    fund.AnnualReturn2 = 4, fund.AnnualReturn3 = 10;
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({lines::Priced(endowment), MoneyBack(), fund})}});
    // Collects the cells that hold something other than text, in the order of the paper and with
    // an empty format. Captions and words differ between languages and are left out, so two lists
    // are equal when the same values stand in the same order.
    const auto figures = [](const print::Report& report) {
        QStringList all;
        for (const print::Sheet* table : TablesIn(report.body))
            for (const auto& row : table->rows)
                for (const print::Cell& cell : row)
                    if (cell.value.typeId() != QMetaType::QString) all << print::ShownText(cell.value, {});
        return all;
    };
    ExpectTotalsAddUp(open.Set(allSections).Make().body);
    const QStringList usual = figures(open.Make());
    // Guards the comparisons below, which two empty lists would pass as well.
    EXPECT_GT(usual.size(), 2'000);
    const char* languages[] = {"ENG", "MAR", "HIN", "GUJ"};
    for (int style = 1; style <= 7; ++style) {
        const QString code = 'N' + QString::number(style);
        // For the styles 1 to 7 the index (style + 2) % 4 gives 3, 0, 1, 2, 3, 0, 1, so each of
        // the four languages is used at least once. TransparentData is on for the styles 6 and 7,
        // and must not touch the figures either.
        const print::Report report = open.Set({{"style", code}, {"language", languages[(style + 2) % 4]}, {"TransparentData", style > 5}}).Make();
        EXPECT_EQ(figures(report), usual) << style;
        if (GetParam() == Engine::BuiltIn) KeepPages(report, "newsletter-" + code);
    }
    KeepPages(open.Set({{"EmployerEmployeeIncomeTaxRule", true}, {"language", "ENG"}, {"LetterHeadEveryPage", true}}).Make(), "newsletter-NE");
    EXPECT_EQ(LanguageCode(), "ENG");
}

TEST_P(Newsletter, OnePlanIsChosenAmongTheLinesOfItsQuotation)
{
    const int quotation = Quote({Endowment(), MoneyBack()});
    OpenReport open(SpecificPlanPresentation());
    EXPECT_EQ(RefusalOf([&] { open.Make(); }), "Please select a  Plan No");
    // A quotation without a chosen line stands for its first one, here plan 814.
    EXPECT_THAT(PrintedColumn(open.Set({{"quotation", quotation}}).Make().body, "Plan"), ElementsAre("814"));

    // KeyOf counts the lines from 0, so this names the second one. The report finds the quotation
    // from the key of the line and takes its title from the plan.
    OpenReport named(SpecificPlanPresentation(), {{"record", KeyOf(quotation, 1)}});
    EXPECT_EQ(named.Settings().Int("quotation"), quotation);
    EXPECT_EQ(named.Settings().Text("title"), "New Money Back Plan 20 Years Presentation");
    EXPECT_THAT(PrintedColumn(named.Make().body, "Plan"), ElementsAre("820"));
    // The first report keeps its own choice, although another of the same kind was opened on the
    // other line.
    EXPECT_THAT(PrintedColumn(open.Make().body, "Plan"), ElementsAre("814"));

    // A third line is saved into the quotation while the report is open. After the next Make the
    // choice must offer three lines, or the user couldn't pick the new one without opening the
    // report again.
    EntityModule more(*db, Quotation());
    more.FormShowRecord(quotation);
    quotationLines.Add(more.Set("QuotationDetail"), UnitLinked());
    more.FormSave();
    open.Make();
    EXPECT_EQ(open.module->Offered(open.Settings(), "record")->size(), 3u);
}

// In a new book both rates are 0, and nobody has a tax slab.
TEST_P(Newsletter, ComparesWithNothingThatEarnsNothing)
{
    const int quotation = Quote({Endowment(), MoneyBack()});
    db->Run("update Quotation set HolderIncomeTaxSlab = 0");
    OpenReport open(MultiPlanPresentation(), {{"record", quotation}});
    // The refusal comes from Set and not from Make: a comparison can't be ticked as long as its
    // rate is missing.
    EXPECT_EQ(RefusalOf([&] { open.Set({{"srpLicVsPPF", true}}); }), "Please enter Taxfree Investment Rate");
    EXPECT_EQ(RefusalOf([&] { open.Set({{"srpLicVsMarket", true}}); }), "Please enter Loan Reinvestment Rate");
    open.Set(allSections);
    // The four pairs cover both rates given, either one missing and both missing. The pattern
    // finds a bare zero before a percent sign, such as "0%", "0 %" or "0.00%". It passes over
    // "10%" and "7.0%", since there the last zero follows a digit or a point.
    for (const auto& [returns, loans] : {std::pair{7, 12}, {7, 0}, {0, 12}, {0, 0}})
        EXPECT_THAT(
            TextsIn(open.Set({{"reinvestmentRate", returns}, {"loanRate", loans}}).Make().body).filter(QRegularExpression("(^|[^0-9.])0(\\.0+)? ?%")),
            testing::IsEmpty());
}

TEST_P(Newsletter, AFundChosenByMistakeLeavesNoTrace)
{
    const int fund = Quote({UnitLinked()}), endowment = Quote({Endowment()});
    // The captions of all tables in order, so that a column left behind, lost or moved shows up as
    // a difference.
    const auto columns = [](const OpenReport& open) {
        const print::Report report = open.Make();
        QStringList captions;
        for (const print::Sheet* table : TablesIn(report.body))
            for (const print::Sheet::Column& column : table->columns) captions << column.caption;
        return captions;
    };
    OpenReport open(SpecificPlanPresentation(), {{"quotation", endowment}});
    const QStringList usual = columns(open);
    // The column isn't there for the endowment, so its appearance in the next line is the fund's
    // doing. Going back to the endowment must then take it away again.
    EXPECT_FALSE(usual.contains("*Surrender Value"));
    EXPECT_TRUE(columns(open.Set({{"quotation", fund}})).contains("*Surrender Value"));
    EXPECT_EQ(columns(open.Set({{"quotation", endowment}})), usual);
}

TEST_P(Newsletter, AGoalInInstalmentsLeavesOthersTheirLumpSum)
{
    const int pension = Quote({Endowment()}), house = Quote({Endowment()});
    const auto load = [&](int key) {
        Offer offer;
        for (const lines::PlanLine& line : quotationLines.Load(key)) offer.Lines.push_back({line});
        // Both quotations hold the same plan, and the instalments come from load alone: 10 years
        // for the pension and 0 for the other goal. The option must therefore follow the offer
        // when the record changes, and must not stay ticked from the pension.
        offer.Lines[0].InstallmentPeriod = key == pension ? 10 : 0;
        return offer;
    };
    OpenReport open(CombinationPresentation("Goals", {"", "record", entity::Start{0}}, load), {{"record", pension}});
    EXPECT_TRUE(open.Settings().Bit("srpMaturityInstallment"));
    EXPECT_FALSE(OpenReport(MultiPlanPresentation()).Settings().Bit("srpMaturityInstallment"));
    EXPECT_FALSE(open.Set({{"record", house}}).Settings().Bit("srpMaturityInstallment"));
}

// A fund shows another column than the usual ones. Whoever then chooses one himself finds the two again that he has seen last.
TEST_P(Newsletter, TheColumnsOfTheUserStayTogether)
{
    OpenReport fund(SpecificPlanPresentation(), {{"quotation", Quote({UnitLinked()})}});
    // Enters one option in the fund's report and then reads the ticked columns from a newly opened
    // MultiPlan report. So it tells what the settings have kept, and not what the fund's report
    // happens to show.
    const auto columnsAfter = [&](const char* entered, bool isTicked = true) {
        Enter(fund, {{entered, isTicked}});
        QStringList columns;
        for (const auto& [column, on] : ColumnsOf(OpenReport(MultiPlanPresentation()).Settings()))
            if (on) columns << column;
        return columns;
    };
    EXPECT_THAT(columnsAfter("YieldOnDeath"), ElementsAre("CashInHand", "YieldOnDeath"));
    // Ticking a further column takes the place of the one ticked before, while CashInHand stays,
    // so two columns are shown at a time.
    EXPECT_THAT(columnsAfter("TotalLoanList"), ElementsAre("CashInHand", "TotalLoanList"));
    // The endowment and then a fund are chosen again, which puts the fund's own column in place
    // afresh. Unticking that column must bring back the user's last pair, CashInHand and
    // TotalLoanList, and mustn't store the fund's choice as his.
    fund.Set({{"quotation", Quote({Endowment()})}, {"quotation", Quote({UnitLinked()})}});
    EXPECT_THAT(columnsAfter("SurrenderValueList", false), ElementsAre("CashInHand", "TotalLoanList"));
    EXPECT_THAT(columnsAfter("YieldOnDeath"), ElementsAre("CashInHand", "YieldOnDeath"));

    fund.Set({{"quotation", Quote({Endowment()})}, {"quotation", Quote({UnitLinked()})}});
    EXPECT_THAT(columnsAfter("CashInHand", false), ElementsAre("YieldOnDeath")) << "He has neither ticked the fund's nor unticked the other one.";
}

TEST_P(Newsletter, StoredTextsFollowTheLanguageAndTheScheme)
{
    OpenReport open(SpecificPlanPresentation(), {{"record", KeyOf(Quote({Endowment()}))}});
    EXPECT_TRUE(ProseIn(open.Make().body).startsWith("A savings plan with life cover."));

    const print::Report marathi = open.Set({{"language", "MAR"}}).Make();
    for (const QString& text : {ProseIn(marathi.cover), ProseIn(marathi.body)}) {
        // An empty text would pass the next check, so it is ruled out first. Small Latin letters
        // in the prose would mean that a part was left in English.
        EXPECT_FALSE(text.isEmpty());
        EXPECT_FALSE(text.contains(QRegularExpression("[a-z]"))) << text.toStdString();
    }
    // Paragraphs are parted by line breaks in plain text, so two breaks mean that the cover keeps
    // its three paragraphs in translation.
    EXPECT_EQ(ProseIn(marathi.cover).count('\n'), 2);
    // A title typed by the user is printed as it stands and isn't looked up for translation.
    EXPECT_THAT(TextsIn(open.Set({{"title", "आपले भविष्य"}}).Make().cover), testing::Contains("आपले भविष्य"));

    const print::Report scheme = open.Set({{"language", "ENG"}, {"EmployerEmployeeIncomeTaxRule", true}}).Make();
    EXPECT_TRUE(ProseIn(scheme.cover).startsWith("Good people are hard to find"));
    EXPECT_TRUE(ProseIn(scheme.body).startsWith("A savings plan with life cover.")) << "the scheme is described once";
}

TEST_P(Newsletter, PagesBearTheAgentsNameWithItsPrefixAndSuffix)
{
    db->Run("update LetterHead set Prefix = 'From', Suffix = '(MDRT)'");
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Endowment()})}});
    const print::Report report = open.Make();
    EXPECT_THAT(TextsIn(report.header), testing::Contains("From S. V. Kulkarni (MDRT)"));
    EXPECT_THAT(TextsIn(report.cover), testing::Contains("From S. V. Kulkarni (MDRT)"));
    // With the letterhead on every page, the separate line with the name has to leave the header.
    EXPECT_THAT(TextsIn(open.Set({{"LetterHeadEveryPage", true}}).Make().header), testing::Not(testing::Contains("From S. V. Kulkarni (MDRT)")));
}

TEST_P(Newsletter, PreviousPoliciesStandAsTheyAre)
{
    // The status decides the first unpaid year: 2027 for "I", 2022 for "R" and 2018 for "L". As
    // all begin in 2016, the last one has paid for two years, which matters for plan 830 below.
    // The premium is a twentieth of the sum, so 2,00,000 gives 10,000.
    const auto add = [&](int key, const QString& status, int sum) {
        const QDate unpaid(status == "I" ? 2027 : status == "R" ? 2022 : 2018, 12, 26);
        Store(key, {.holder = client, .sum = sum, .premium = sum / 20, .begun = {2016, 12, 26}, .unpaid = unpaid, .status = status});
    };
    add(9'000, "I", 2'00'000);
    add(9'001, "R", 3'00'000);
    add(9'002, "L", 4'00'000);
    OpenReport open(SpecificPlanPresentation(), {{"record", KeyOf(Quote({Endowment()}))}});
    EXPECT_THAT(SectionsOf(open.Make()), testing::Contains("srpDescription"));

    const print::Report report = open.Set({{"IncludePreviousPolicy", true}}).Make();
    EXPECT_THAT(SectionsOf(report), testing::AllOf(testing::Contains("srpHighLight"), testing::Not(testing::Contains("srpDescription"))));
    // Two policies of the book come before the new plan. The sums differ from each other, so this
    // list also tells which policy is missing.
    EXPECT_THAT(PrintedColumn(report.body, "Sum Assured"), ElementsAre("2,00,000", "3,00,000", "10,00,000")) << "one has lapsed";
    for (const int row : {0, 1}) {
        // The expected maturity is taken from the policy detail report, so the two papers can't
        // tell a client different amounts for one policy.
        const auto held = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, 9'000 + row}));
        EXPECT_EQ(PrintedColumn(report.body, "Maturity Amount")[row], FormatAmount("#,0", *held.at(0).maturityAmount)) << row;
    }
    EXPECT_EQ(PrintedColumn(report.body, "Premium")[0], "10,000");
    EXPECT_EQ(PrintedColumn(report.body, "Premium")[1], "") << "it is paid up";
    const auto lacking = [&] { return TextsIn(open.Make().body).filter("lacks rates"); };
    // Notes on missing rates may be there for other reasons, so the list before and after ticking
    // the commission is compared instead of asking for none.
    const QStringList before = lacking();
    open.Set({{"srpCommissionDetail", true}});
    EXPECT_EQ(lacking(), before) << "it earns no commission, whatever the rates";
    EXPECT_THAT(PrintedColumn(report.body, "DOC"), ElementsAre("26/12/2026")) << "only the new plan can be had in another mode";

    // The lapsed policy is rewritten in place while the report is open. Make reads the policies
    // again, and the fourth row is this one.
    db->Run("update PolicyProposal set PlanInternalNo = 830, Term = 16, PremiumPayiTerm = 8 where PolicyStatus = 'L'");
    EXPECT_EQ(PrintedColumn(open.Make().body, "Sum Assured").size(), 4) << "this plan has a paid-up value after two years, though it lapses";

    db->Run("update PolicyProposal set PlanInternalNo = 835, Term = 15, PremiumPayiTerm = 15, FundInternalNo = 2 where PolicyStatus = 'I'");
    EXPECT_THAT(SectionsOf(open.Make()), testing::Contains("srpFund"));
    db->Run("update PolicyProposal set Unit = 9000 where PolicyStatus = 'I'");
    EXPECT_THAT(SectionsOf(open.Make()), testing::Not(testing::Contains("srpFund"))) << "no account from its beginning would come to these units";
}

TEST_P(Newsletter, APreviousPolicyCostsOnlyWhatIsStillToBePaid)
{
    Store(9'000, {.holder = client, .sum = 2'00'000, .premium = 10'000, .begun = {2017, 3, 26}, .unpaid = {2027, 3, 26}});
    Put(*db, "PolicyProposalRider",
        {{"PolicyProposalRiderInternalNo", 1},
         {"PolicyPropInternalNo", 9'000},
         {"HolderInternalNo", int(client)},
         {"RiderInternalNo", plans::termRider},
         {"SumAssured", 1'00'000},
         {"Term", 20},
         {"Premium", 500}});
    OpenReport open(SpecificPlanPresentation(), {{"record", KeyOf(Quote({Endowment()}))}});
    open.Set({{"IncludePreviousPolicy", true}});
    const auto premiums = [&] {    // of the policy and of its rider
        // Takes the first row of the first two columns called "Premium", over all tables. Joining
        // two blanks gives ", ", so that result shows that both columns are there and empty,
        // whereas a missing column would give an empty string.
        const print::Report report = open.Make();
        QStringList told;
        for (const print::Sheet* table : TablesIn(report.body))
            for (size_t c = 0; c < table->columns.size() && told.size() < 2; ++c)
                if (table->columns[c].caption == "Premium") told << print::ShownText(table->rows[0][c].value, table->columns[c].format);
        return told.join(", ");
    };
    EXPECT_EQ(premiums(), "10,000, 500");
    // The whole premium is adjusted, so nothing is left to pay for the policy or its rider,
    // although the due row still exists.
    db->Run("update PremiumDue set AdjustAmount = PremiumAmount");
    EXPECT_EQ(premiums(), ", ") << "it is waived, since the proposer has died";
    db->Run("delete from PremiumDue");
    // Ten yearly premiums from 26/3/2017 fall due up to 26/3/2026, which is before the new plan
    // begins in December 2026.
    db->Run("update PolicyProposal set PremiumPayiTerm = 10 where PolicyPropInternalNo = 9000");
    EXPECT_EQ(premiums(), ", ") << "the last one was paid in March";
}

TEST_P(Newsletter, TheBreakEvenYieldCountsWhatEarlierPoliciesHaveCost)
{
    Store(9'000, {.holder = client, .sum = 10'00'000, .premium = 50'000, .begun = {2014, 12, 26}, .unpaid = {2027, 12, 26}});
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Endowment()})}});
    // The loan options are switched off, so that the rows starting with "Yield" are the three
    // counted below.
    open.Set({{"IncludePreviousPolicy", true}, {"srpBreakevenInterest", true}, {"Loan", false}, {"LoanSatisfyPremium", false}});
    const print::Report report = open.Make();
    QStringList yields;
    for (const print::Sheet* table : TablesIn(report.body))
        for (const auto& row : table->rows)
            if (row[0].value.toString().startsWith("Yield")) yields << row[1].value.toString();
    // This has to stop the test, since the next line reads the first two entries. They are the
    // yield of the analysis and the first one of the summary, and must agree to the last printed
    // digit.
    ASSERT_EQ(yields.size(), 3) << "that of the analysis, and those of the summary";
    EXPECT_EQ(yields[0], yields[1]);
}

TEST_P(Newsletter, WhatIsBorrowedAlreadyCantBeBorrowedAgain)
{
    Store(9'000, {.holder = client, .sum = 10'00'000, .premium = 50'000, .begun = {2014, 12, 26}, .unpaid = {2027, 12, 26}});
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Endowment()})}});
    open.Set({{"IncludePreviousPolicy", true}, {"loanRate", 12}});
    // Gives the loan in hand of the first row and whether the note on running loans is printed.
    // The commas must go first, as toInt gives 0 for a text such as "1,50,000".
    const auto loans = [&] {
        const print::Report report = open.Make();
        const QString inHand = PrintedColumn(report.body, "Loan in Hand").value(0).remove(',');
        return std::pair(inHand.toInt(), !TextsIn(report.body).filter("running loans of Rs. 1,00,000").isEmpty());
    };
    const auto free = loans();
    // A loan consists of a transaction of type LON and a Loan row with the same key, tied to its
    // policy by PolicyPropInternalNo.
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 9'001}, {"Type", "LON"}, {"Date", QDate(2026, 1, 10)}});
    Put(*db, "Loan", {{"LoanInternalNo", 9'001}, {"PolicyPropInternalNo", 9'000}, {"Amount", 1'00'000}});
    // The free amount must exceed the loan, otherwise the subtraction below would ask for a
    // negative figure.
    EXPECT_GT(free.first, 1'00'000);
    EXPECT_EQ(loans(), std::pair(free.first - 1'00'000, true)) << "the paper tells that the returns don't deduct it";
    EXPECT_FALSE(free.second);
}

TEST_P(Newsletter, MedicalRequirementsCountThePoliciesThatAreNotPresented)
{
    const print::Report none = OpenReport(MultiPlanPresentation(), {{"record", Quote({Priced(814, 20, 20, 3'00'000)})}}).Make();
    EXPECT_THAT(PrintedColumn(none.body, "General"), ElementsAre("-")) << "the client reads that he needs none";
    // The policy has lapsed and isn't printed, but its 7,00,000 must count for the medical
    // requirements even while previous policies are left out. Including them must therefore change
    // nothing in "SUC". The list is checked for entries first, since two empty ones would be equal
    // too.
    Store(9'000, {.holder = client, .sum = 7'00'000, .premium = 35'000, .begun = {2026, 6, 26}, .unpaid = {2026, 6, 26}, .status = "L"});
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Endowment()})}});
    const QStringList alone = PrintedColumn(open.Make().body, "SUC");
    EXPECT_FALSE(alone.isEmpty());
    EXPECT_EQ(PrintedColumn(open.Set({{"IncludePreviousPolicy", true}}).Make().body, "SUC"), alone);
}

TEST_P(Newsletter, ThePremiumsOfTheInsuredMembersAddUpToThatOfTheirPlan)
{
    for (const char* mode : {"Y", "H"}) {
        lines::PlanLine line{{{.HolderInternalNo = client, .DOC = Today(), .Term = 20, .PremiumPayingTerm = 20, .Mode = mode}}};
        // The lives are loaded for the holder before the plan is chosen, and once more when the
        // members have joined the line. The term and the price come after that, as they are worked
        // out from the completed line.
        plans::LoadLives(line);
        lines::ChoosePlan(line, 904);
        line.SumAssured = 4'00'000;
        for (const auto& [life, relation, sum] : {std::tuple(client, "P", 4'00'000), {wife, "S", 3'00'000}, {child, "C", 1'00'000}})
            line.Members.push_back({.HolderInternalNo = life, .Relationship = relation, .SumAssured = sum});
        plans::LoadLives(line);
        // Takes the first term that the plan allows these lives, for the premiums as well. It
        // fails with an exception if no terms are known for them.
        line.Term = line.PremiumPayingTerm = lines::AllowedTerms(line).value().front();
        line = lines::Priced(line);
        Money sum;
        int members = 0;
        const OpenReport open(SpecificPlanPresentation(), {{"record", KeyOf(Quote({line}))}});
        const print::Report report = open.Make();
        // The table of the members is known by its five columns with "I.D.B." as the fourth. The
        // size is tested first, so that column 3 exists. The amounts are added as Money and not
        // from their printed text, so rounding for print can't hide a difference.
        for (const print::Sheet* table : TablesIn(report.body))
            if (table->columns.size() == 5 && table->columns[3].caption == "I.D.B.")
                for (const auto& row : table->rows) {
                    ++members;
                    sum += row[4].value.value<Money>();
                }
        EXPECT_EQ(members, 3);
        EXPECT_EQ(sum, line.Premium) << mode;
        const QString name = "Sunita Patil, " + QString(mode);
        db->Run("update Member set PrintName = :name where MemberInternalNo = :wife", {{"name", name}, {"wife", wife}});
        // The update went straight to the table, so those who hold member data have to be told.
        // The mode is part of the name, which makes the new name of the second round differ from
        // that of the first.
        db->Tell({"Member"});
        EXPECT_THAT(PrintedColumn(open.Make().body, "Holder Name"), testing::Contains(name)) << "put right while the settings were open";
    }
}

TEST_P(Newsletter, TablesShowYearsUnlessDatesAreAskedFor)
{
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Endowment()})}, {"srpPremiumRiskLoan", false}, {"srpRiskCoverWithCashFlow", true}});
    // Row 1 stands a year after the beginning on 26/12/2026: "2027" as a year, "26/12/2027" once
    // dates are asked for.
    EXPECT_EQ(PrintedColumn(open.Make().body, "End Of Year").value(1), "2027");
    EXPECT_EQ(PrintedColumn(open.Set({{"ShowDate", true}}).Make().body, "Date").value(1), "26/12/2027");
}

TEST_P(Newsletter, TotalsAddWhatAddsUp)
{
    // Collects the totals under the premium and maturity captions, each with the unit of its
    // column, and returns the first count of them. With two that is the premium and then the
    // maturity. A column without a total gives a blank, which is how a sum that would make no
    // sense is recognised.
    const auto totals = [&](const std::vector<lines::PlanLine>& lines, int count = 2) {
        const print::Report report = OpenReport(MultiPlanPresentation(), {{"record", Quote(lines)}}).Make();
        QStringList shown;
        for (const print::Sheet* table : TablesIn(report.body))
            for (size_t c = 0; c < table->columns.size(); ++c)
                if (const QString caption = table->columns[c].caption;
                    caption == "Premium" || caption == "Mat./Annuity" || caption == "Maturity Amount")
                    shown << print::ShownText(table->totals.value(qsizetype(c)), table->columns[c].format) + table->columns[c].unit;
        return shown.mid(0, count);
    };
    const auto shown = [](Money amount) { return FormatAmount("#,0", amount); };
    const lines::PlanLine yearly = Endowment(), halfYearly = Priced(814, 20, 20, 5'00'000, client, 0, "H"), pension = Priced(818, 25, 25, 10'00'000);
    // A half-yearly premium falls due twice a year and counts double. As the modes differ, the
    // total is one for a year and says "p.a.", which two yearly premiums below don't need.
    EXPECT_THAT(totals({yearly, halfYearly}),
                ElementsAre(shown(yearly.Premium + halfYearly.Premium * 2) + "p.a.", shown(yearly.MaturityAmount + halfYearly.MaturityAmount)));
    EXPECT_THAT(totals({yearly, Priced(817, 15, 1, 5'00'000, client, 0, "P")}), ElementsAre("", testing::Ne(""))) << "a yearly and a single premium";
    EXPECT_THAT(totals({yearly, pension}), ElementsAre(shown(yearly.Premium + pension.Premium), "")) << "a sum and a yearly instalment";

    std::vector covered{yearly, halfYearly};
    for (lines::PlanLine& line : covered)
        line.Riders = {{.HolderInternalNo = client,
                        .RiderInternalNo = plans::newTermRider,
                        .RiderTerm = 20,
                        .RiderPremiumPayingTerm = 20,
                        .RiderSumAssured = 1'00'000,
                        .RiderPremium = 500}};
    // The riders cost 500 each. One goes with the yearly plan and one with the half-yearly plan,
    // so a year costs 500 + 2 x 500 = 1,500.
    EXPECT_EQ(totals(covered, 3).last(), "1,500p.a.") << "two riders";
}

TEST_P(Newsletter, OneCaptionMeansOneFigure)
{
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({MoneyBack()})}, {"srpRiskCoverWithCashFlow", true}});
    // The body is kept in a variable because section points into it. Passing a list with just that
    // block to PrintedColumn limits the search to the one section.
    const print::Blocks body = open.Make().body;
    const auto section = std::ranges::find(body, QString("srpRiskCoverWithCashFlow"), &print::Block::name);
    ASSERT_NE(section, body.end());
    // In the sixth year a fifth of the sum assured comes back, which is more than the premium.
    EXPECT_NE(PrintedColumn(body, "Annual Premium").value(5), "");
    // Nothing comes back in row 4, so the premium less returns equals the annual premium there. In
    // row 5 the returns exceed it and the cell stays blank.
    EXPECT_EQ(PrintedColumn({*section}, "Premium Less Returns").value(4), PrintedColumn(body, "Annual Premium").value(4));
    EXPECT_EQ(PrintedColumn({*section}, "Premium Less Returns").value(5), "");
    EXPECT_EQ(PrintedColumn({*section}, "Annual Premium"), QStringList());
}

TEST_P(Newsletter, AMaturityIsPaidInAsManyInstalmentsAsItSays)
{
    lines::PlanLine yearly = Endowment(), halfYearly = yearly;
    // Five years of instalments make 5 payments when paid yearly, and 5 x 2 = 10 when paid
    // half-yearly.
    yearly.InstallmentPeriod = halfYearly.InstallmentPeriod = 5;
    yearly.InstallmentMode = "Y", halfYearly.InstallmentMode = "H";
    const Values wanted{{"record", Quote({yearly, halfYearly})}, {"srpMaturityInstallment", true}, {"srpMaturityInstallmentDetail", true}};
    EXPECT_THAT(PrintedColumn(OpenReport(MultiPlanPresentation(), wanted).Make().body, "Maturity As Installments|No Of Installments"),
                ElementsAre("5", "10"));
}

TEST_P(Newsletter, OnlyPlansWithLoansNameTheirInterest)
{
    // The fund alone gets the rate without a plan. As soon as the endowment joins, its rate is
    // named with its plan, and the fund, plan 835, must not be named in either case.
    for (const auto& [lines, sentence] :
         {std::pair{std::vector{UnitLinked()}, "7.10% a year."}, {std::vector{UnitLinked(), Endowment()}, "9.50% (Plan 814)."}}) {
        const print::Report report = OpenReport(MultiPlanPresentation(), allSections).Set({{"record", Quote(lines)}}).Make();
        const std::string texts = TextsIn(report.body).join('\n').toStdString();
        EXPECT_THAT(texts, testing::HasSubstr(sentence));
        EXPECT_THAT(texts, testing::Not(testing::HasSubstr("(Plan 835)")));
    }
}

TEST_P(Newsletter, TheSummaryHasThePremiumsOfItsYears)
{
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Endowment()})}, {"reinvestmentRate", 7}, {"ReturnsSec88", true}});
    const print::Blocks body = open.Make().body;
    // A missing column gives an empty value too, so this also shows that the section is printed.
    EXPECT_NE(PrintedColumn(body, "Amount Invested").value(0), "") << "the returns save tax of their own";
    const QStringList captions = PrintedColumn(body, "Description"), amounts = PrintedColumn(body, "Amount");
    // Each of the two summary lines must equal the sum of its yearly column, with the grouping
    // commas taken out before the text is read as money. If a line is missing, indexOf gives -1
    // and the value is blank, which can't match an amount.
    for (const auto& [line, column] : {std::pair("Less : Tax Saved", "Tax Saved"), {"Net Premium", "Nett. Premium"}}) {
        Money sum;
        for (QString year : PrintedColumn(body, column)) sum += Money::FromText(year.remove(','));
        EXPECT_EQ(amounts.value(captions.indexOf(line)), FormatAmount("#,0.00", sum)) << line;
    }
}

TEST_P(Newsletter, AnAnnuityTypedForWantOfRatesIsShown)
{
    lines::PlanLine pension = Priced(818, 25, 25, 10'00'000);
    // The amount is typed in place of the one reckoned and saved before the rates are deleted.
    // With no rates left, the paper can take it from the quotation alone.
    pension.Annuity = pension.MaturityAmount = 4'000;
    const int quotation = Quote({pension});
    db->Run("delete from BasicPremiumAnnuity");
    plans::ForgetTariff();
    EXPECT_EQ(PrintedColumn(OpenReport(MultiPlanPresentation(), {{"record", quotation}}).Make().body, "Mat./Annuity").value(0), "4,000");
}

TEST_P(Newsletter, EachPayersTaxIsNamed)
{
    const int own = Quote({Endowment()}), hers = Quote({Priced(814, 20, 20, 3'00'000, wife)});
    // Her quotation gets its own proposer and a slab of 20, while the other keeps its 30.
    db->Run("update Quotation set HolderIncomeTaxSlab = 20, ProposerInternalNo = :wife where QuotationInternalNo = :key",
            {{"wife", wife}, {"key", hers}});
    const auto print = [](const QString& quotations) {
        const Values market{{"record", quotations}, {"loanRate", 10}, {"srpLicVsMarket", true}};
        return OpenReport(GroupPresentationReport(), market).Make().body;
    };
    const print::Blocks both = print(QString("%1,%2").arg(KeyOf(own)).arg(KeyOf(hers)));
    const std::string texts = TextsIn(both).join('\n').toStdString();
    // Texts are joined by line breaks, so this finds the rates at the end of a text of its own,
    // and the next check finds them at the end of a sentence.
    EXPECT_THAT(texts, testing::HasSubstr("30.00 / 20.00%\n"));
    EXPECT_THAT(texts, testing::HasSubstr("30.00 / 20.00%."));
    const auto taxes = [](const print::Blocks& body) {
        Money sum;
        for (QString tax : PrintedColumn(body, "Tax On Interest")) sum += Money::FromText(tax.remove(','));
        return sum;
    };
    EXPECT_GT(taxes(both), 0);
    // The tax of the group must be that of both papers added up. One slab used for both payers
    // would break this. The check above keeps it from being 0 = 0 + 0.
    EXPECT_EQ(taxes(both), taxes(print(QString::number(KeyOf(own)))) + taxes(print(QString::number(KeyOf(hers)))));
}

TEST_P(Newsletter, YearsOfDeathAreNumberedAsOneSpeaks)
{
    // The term of 35 years leaves room for death in the 33rd year.
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Priced(814, 35, 35, 5'00'000)})}, {"srpEarlyDeath", true}});
    // Such a caption has two levels, as in "During 2nd Yr|Returns". The part after the bar picks
    // the column, and the part before it is returned. The lower level is translated as well, so a
    // caller in another language passes its word.
    const auto headings = [&](int first, int second, int third, const QString& returns = "Returns") {
        const print::Report report = open.Set({{"earlyDeath1", first}, {"earlyDeath2", second}, {"earlyDeath3", third}}).Make();
        QStringList found;
        for (const print::Sheet* table : TablesIn(report.body))
            for (const print::Sheet::Column& column : table->columns)
                if (column.caption.endsWith('|' + returns)) found << column.caption.section('|', 0, 0);
        return found;
    };
    // 11 and 12 take "th" although they end in 1 and 2, while 21, 2 and 33 follow their last
    // digit. In Marathi the number stands without an ending.
    EXPECT_THAT(headings(2, 11, 33), ElementsAre("During 2nd Yr", "During 11th Yr", "During 33rd Yr"));
    EXPECT_THAT(headings(12, 21, 30), ElementsAre("During 12th Yr", "During 21st Yr", "During 30th Yr"));
    open.Set({{"language", "MAR"}});
    EXPECT_THAT(headings(2, 11, 33, "परतावा"), ElementsAre("2 वर्षात", "11 वर्षात", "33 वर्षात"));
}

TEST_P(Newsletter, APensionRunsToTheAgeChosen)
{
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Priced(818, 25, 25, 10'00'000)})}});
    EXPECT_EQ(PrintedColumn(open.Make().body, "Age").last(), "99");    // The last payout before his hundredth birthday.
    const print::Report report = open.Set({{"maturityAge", 75}}).Make();
    EXPECT_EQ(PrintedColumn(report.body, "Age").last(), "75");
    KeepPages(report, "newsletter-pension");
}

TEST_P(Newsletter, AGroupNamesItsHoldersAndCountsTheirPoliciesOnce)
{
    // Her policy has no unpaid premium on record. She is named by two lines of the group below,
    // and still the policy may appear once: one row for him and three for her make four.
    Store(9'000, {.holder = wife, .term = 16, .sum = 2'00'000, .premium = 12'500, .begun = {2020, 12, 26}});
    const int own = Quote({Endowment()}), hers = Quote({Priced(814, 15, 15, 3'00'000, wife), Priced(820, 20, 15, 2'00'000, wife)});
    OpenReport open(GroupPresentationReport(), {{"record", QString("%1,%2,%3").arg(KeyOf(own)).arg(KeyOf(hers)).arg(KeyOf(hers, 1))}});
    KeepPages(open.Make(), "newsletter-group");
    const print::Report report = open.Set({{"IncludePreviousPolicy", true}}).Make();
    EXPECT_THAT(PrintedColumn(report.body, "Holder Name"), ElementsAre("Ramesh Patil", "Sunita Patil", "Sunita Patil", "Sunita Patil"));
    EXPECT_EQ(PrintedColumn(report.body, "Annual Premium").first(), "13,062");    // Her policy alone, with the tax of 2020.
    EXPECT_EQ(PrintedColumn(report.body, "Beneficiary").mid(26), QStringList({"Ramesh Patil", "Sunita Patil"}));

    // This entry takes the policy out of those in force, so the group goes from four rows to
    // three, its new plans alone.
    Put(*db, "Maturity", {{"MaturityInternalNo", 9'001}, {"PolicyPropInternalNo", 9'000}, {"MaturityType", "SU"}});
    EXPECT_EQ(PrintedColumn(open.Make().body, "Holder Name").size(), 3);
    open.Set({{"quotation", hers}});
    EXPECT_EQ(PrintedColumn(open.Make().body, "Holder Name").size(), 2) << "all lines of one presentation, chosen by its number";
    EXPECT_EQ(RefusalOf([&] { open.Set({{"quotation", QVariant()}}).Make(); }), "Please select Plans for group presentation");
    // Even after the refusal the number field must still be open for entry, or the user couldn't
    // get out of the empty choice.
    const std::optional<entity::If>& only = open.module->entity.pages[0].fields[0].only;
    EXPECT_TRUE(only->holds(open.Settings())) << "another number can be typed";
}

TEST_P(Newsletter, NotesSpeakOfWhatIsToBePaidAndShown)
{
    Store(9'000, {.holder = client, .term = 16, .sum = 2'00'000, .premium = 12'500, .begun = {2020, 12, 26}});    // Tax was due until 2025.
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({Endowment()})}, {"IncludePreviousPolicy", true}});
    const auto mentions = [&](const QString& text) { return !TextsIn(open.Make().body).filter(text).isEmpty(); };
    // The tax on the old policy has ended and the new premium carries none, so the note would
    // speak of nothing on this paper.
    EXPECT_FALSE(mentions("Premium includes G.S.T."));
    EXPECT_TRUE(mentions("Surrender / Loan Value"));
    open.Set({{"YieldOnDeath", true}});    // in the place of the loan
    EXPECT_FALSE(mentions("Surrender / Loan Value"));
}

TEST_P(Newsletter, AGroupTellsWhoseFundItShows)
{
    const int own = Quote({UnitLinked()}), hers = Quote({Priced(835, 10, 10, 3'00'000, wife, 30'000)});
    OpenReport open(GroupPresentationReport(), {{"record", QString("%1,%2").arg(KeyOf(own)).arg(KeyOf(hers))}});
    EXPECT_THAT(TextsIn(open.Make().body), testing::IsSupersetOf({"Balanced Fund - Ramesh Patil", "Balanced Fund - Sunita Patil"}));

    const int his = Quote({Priced(818, 25, 25, 5'00'000)}), second = Quote({Priced(818, 25, 25, 5'00'000, wife)});
    open.Set({{"record", QString("%1,%2").arg(KeyOf(his)).arg(KeyOf(second))}});
    const print::Report pensions = open.Make();
    // A set, since the same plan may stand in many rows. Comparing the whole set also rules out a
    // label without the holder's name, with which the two pensions of plan 818 couldn't be told
    // apart.
    QSet<QString> named;
    for (const print::Sheet* table : TablesIn(pensions.body))
        if (std::ranges::count(table->columns, "Pension Amount|Yly", &print::Sheet::Column::caption))
            for (const auto& row : table->rows) named << row[0].value.toString();
    EXPECT_EQ(named, (QSet<QString>{"818 - Ramesh Patil", "818 - Sunita Patil"}));
}

TEST_P(Newsletter, OptionsFollowEachOtherAndAreKept)
{
    const int quotation = Quote({Endowment()});
    OpenReport open(MultiPlanPresentation(), {{"record", quotation}});
    // The options are entered in two steps, so that the second has to build on what the first has
    // ticked.
    Enter(open, {{"srpBreakevenInterest", true}, {"TakeLoanWhenAvailable", true}});
    Enter(open, {{"CashInHand", false}, {"TotalLoanList", false}, {"ExcludeServiceTax", true}, {"loanRate", 12}, {"AutoConfirm", true}});
    EXPECT_FALSE(QImage::fromData(open.Settings().Value("preview").toByteArray()).isNull());
    const print::Report report = open.Make();
    EXPECT_FALSE(PrintedColumn(report.body, "*Surrender Value").isEmpty() || PrintedColumn(report.body, "*Total Loan Available").isEmpty());
    EXPECT_TRUE(IsShowPresentationOnSave());

    // Opened anew to see what was kept. Loan and srpLoanReinvestment are on though nobody entered
    // them: they follow other options. ExcludeServiceTax was entered but must be off again, so it
    // holds for one paper and isn't carried to the next.
    OpenReport later(MultiPlanPresentation(), {{"record", quotation}});
    for (const auto& [option, on] : {std::pair{"Loan", true},
                                     {"TakeLoanWhenAvailable", true},
                                     {"LoanSatisfyPremium", false},
                                     {"ExcludeServiceTax", false},
                                     {"srpReturnReinvestment", false},
                                     {"srpLoanReinvestment", true}})
        EXPECT_EQ(later.Settings().Bit(option), on) << option;
    EXPECT_EQ(later.Settings().Amount("loanRate"), Money(12));
    later.Set({{"srpBreakevenInterest", false}});
    // Unticking the break-even section also takes back what was ticked for its sake, and with it
    // the loan option entered earlier.
    EXPECT_FALSE(later.Settings().Bit("Survival") || later.Settings().Bit("TakeLoanWhenAvailable"));
}

// All that stands on the pages: where, what and how it looks. The captions at their feet change from one paper to the next.
static QString LookOf(print::Report report)
{
    // The report is taken by value, so the caption can be replaced and the whole moved into the
    // layout without touching the caller's.
    report.caption = [](int) { return QString(); };
    const print::Pages pages = print::LayOut(std::make_shared<const print::Report>(std::move(report)));
    QString look;
    for (const print::Page& page : pages.pages)
        for (const print::Item& item : page.items) {
            const print::Pages::Face& face = pages.styles[item.style];
            look += QString("%1 %2 %3 %4 %5 %6\n")
                        .arg(item.kind)
                        .arg(item.box.x())
                        .arg(item.box.y())
                        .arg(item.text, face.font.key(), face.ink.name() + face.ground.name(QColor::HexArgb));
        }
    return look;
}

TEST_P(Newsletter, EachOptionChangesThePaper)
{
    if (GetParam() != Engine::BuiltIn) return;    // The pages don't depend on the engine.
    // The riders, instalments, pension and earlier policy are there so that the options have
    // something to act on. An option without matter would leave the paper as it is and be listed
    // as idle.
    lines::PlanLine endowment = Endowment();
    endowment.ClassType = 3;
    endowment.InstallmentPeriod = 5;
    endowment.Riders.push_back(*lines::LargestRider(endowment, client, lines::RidersOfPlan(814).front()));
    Store(9'000, {.holder = client, .sum = 3'00'000, .premium = 15'000, .begun = Today().addYears(-5), .unpaid = Today().addYears(1)});
    OpenReport open(MultiPlanPresentation(), {{"record", Quote({lines::Priced(endowment), Priced(818, 25, 25, 5'00'000)})}});
    open.Set(allSections);
    const QString usual = LookOf(open.Make());
    // Remembers each option of the last page with its state after allSections. The pointers lead
    // into the module of the open report, so that report must outlive the list.
    std::vector<std::pair<const Field*, bool>> options;
    for (const Field& option : open.module->entity.pages.back().fields.front().fields)
        if (!option.column.isEmpty()) options.push_back({&option, open.Settings().Bit(option.column)});
    QStringList idle;
    for (const auto& [option, on] : options) {
        // A radio that is on can't be switched off by itself. It changes when another of its group
        // is chosen.
        if (on && option->Is(entity::Radio)) continue;
        open.Set({{option->column, !on}});
        if (LookOf(open.Make()) == usual) idle << option->caption;
        // Puts the options back, first those that were on and then those that were off, so that
        // what still stands ticked by following another is cleared at the end. Each state is read
        // again just before it is set, since an earlier step may have put it right already.
        for (const bool ticked : {true, false})    // Others may have followed it.
            for (const auto& [other, was] : options)
                if (was == ticked && open.Settings().Bit(other->column) != was) open.Set({{other->column, was}});
    }
    // Riders always go with the details, these premiums are free of tax, and neither plan has a loyalty addition.
    EXPECT_EQ(idle.join('\n'), "Rider Details\nExclude Service Tax (NRI Clients)\nInclude Loyalty Addition in Maturity");
    EXPECT_TRUE(LookOf(open.Make()) == usual) << "nothing stays of them";
}

TEST_P(Newsletter, EditTableCopiesRemarksAndCountsTheNomineesAges)
{
    const print::Report report = OpenReport(MultiPlanPresentation(), {{"record", Quote({MoneyBack()})}, {"srpRiskCoverWithCashFlow", true}}).Make();
    // Plays the user at the dialog: it gets the module of the dialog, and its return value says
    // whether he accepts.
    desk.user = [](EntityModule& dialog) {
        dialog.Set("Years").At(9)["ShortRemark"] = "College";
        dialog.Set("Years").At(5)["ChildAge"] = 3;
        return true;
    };
    const print::Report edited = *report.editTable(desk);
    QStringList remarks(21);
    // A remark typed in row 9 is copied to the rows 10, 15 and 20, and not to those between.
    remarks[9] = remarks[10] = remarks[15] = remarks[20] = "College";
    EXPECT_EQ(PrintedColumn(edited.body, "Remark"), remarks);
    // The age of 3 in row 5 is counted both ways: 4 in row 6, and 2, 1 and 0 in the rows 4, 3 and
    // 2. It stops at 0, so row 1 doesn't show a negative age.
    EXPECT_THAT(PrintedColumn(edited.body, "Nominee").mid(1, 6), ElementsAre("0", "0", "1", "2", "3", "4"));
    // The box is for what is typed from now on.
    desk.user = [](EntityModule& dialog) {
        dialog.Set().Current()["chbCopy"] = false;
        // Typed while the copying is off, so it stays in row 10 and the rows 15 and 20 keep
        // "College". Ticking the box again afterwards must not spread it.
        dialog.Set("Years").At(10)["ShortRemark"] = "Marriage";
        dialog.Set().Current()["chbCopy"] = true;
        return true;
    };
    remarks[10] = "Marriage";
    // Edits the report that was already edited, so the remarks of the first round must have been
    // carried along.
    EXPECT_EQ(PrintedColumn(edited.editTable(desk)->body, "Remark"), remarks);
    desk.user = [](EntityModule&) { return false; };
    // A dialog that is cancelled gives no report at all, so a caller has to test the result before
    // using it.
    EXPECT_FALSE(edited.editTable(desk));
}
