/*
 * Checks the printed family presentation from its settings to the finished pages and files. The
 * tests on Presentation add a few policies to a small book, make a report and read its sections,
 * lines and totals back through the helpers below. Those on EveryFamily walk a sample database and
 * compare the report, or the steps that feed it, with figures reached another way. There the data
 * runs from ReadPolicies through BuildPolicyDetail to dues, returns and cash flow, so a wrong
 * detail can fail several tests. Policies have to be stored before Make is called, as the report
 * is built from the database.
 */
#include "presentations/family/Presentation.h"
#include "fixtures/SampleTest.h"
#include "plans/RiderNo.h"
#include "platform/print/writers/Write.h"
#include "presentations/family/FamilyBook.h"
#include "quotations/calculator/Calculator.h"
#include "reports/Settings.h"
#include "support/XlsReader.h"
#include <QDir>

using namespace family;

namespace {
// Cuts each name at the first " 20", so that "Premium Calender 2026-27" compares as "Premium
// Calender" and the lists below need no years. Blocks without a name are skipped, and the order of
// the body is kept, so the tests check the sequence as well.
QStringList SectionsOf(const print::Report& report)
{
    QStringList names;
    for (const print::Block& block : report.body)
        if (!block.name.isEmpty()) names << block.name.section(" 20", 0, 0).trimmed();
    return names;
}

// The name has to be complete, with its years, and the section has to exist, because the result of
// the search is dereferenced at once. The reference points into the report: a temporary report may
// be used only within the same expression.
const print::Block& Section(const print::Report& report, const QString& name) { return *std::ranges::find(report.body, name, &print::Block::name); }

// Totals are looked up by the position of the column, which is found by its caption. A caption
// that isn't there gives the position after the last column and so a default Money instead of an
// error, which is why captions must be spelled exactly as printed.
Money TotalOf(const print::Block& section, const QString& caption)
{
    const print::Sheet& sheet = ListIn(section);
    return sheet.totals.value(std::ranges::find(sheet.columns, caption, &print::Sheet::Column::caption) - sheet.columns.begin()).value<Money>();
}
}

class Presentation : public FamilyBook {};
BOTH_ENGINES(Presentation);

TEST_P(Presentation, HasTheSectionsThatAreTicked)
{
    Add({.plan = 75});
    // The lapsed second policy of the same holder: its row is the one expected in red below, and
    // it makes the first group two policies long, so that group gets a subtotal.
    Add({.plan = 14, .status = "L", .fup = {2022, 6, 15}});
    // A group of one policy, to show that the subtotal is left out there.
    Add({.holder = wife});
    const print::Report usual = Make(PolicyPresentation(), {{"record", 1}});
    EXPECT_EQ(SectionsOf(usual), (QStringList{"Group Summary", "Policy Detail", "Policy Status", "Returns", "Cash Flow", "Premium Calender"}));
    const print::Sheet& statuses = ListIn(Section(usual, "Policy Status"));
    EXPECT_TRUE(statuses.groups[0].hasFoot && !statuses.groups[1].hasFoot) << "one policy needs no subtotal";
    EXPECT_EQ(statuses.rows[1][7].ink, QColor(Qt::red).rgb());
    // An ink of 0 means that no colour was set, so the first policy keeps the normal one.
    EXPECT_EQ(statuses.rows[0][7].ink, 0u);
    EXPECT_TRUE(Printed(Section(usual, "Cash Flow"), "Closing Balance").isEmpty());

    // Turns defaults round in both directions. Returns and the calendar vanish and the risk cover
    // appears, while LOANDETAIL and srpCashFlowAdvance change only what stands inside a section:
    // the loan column goes and the closing balance comes.
    const Values other{{"record", 1},          {"srpReturn", false},          {"LOANDETAIL", false},           {"srpCashFlowAdvance", true},
                       {"srpRiskCover", true}, {"srpPremiumCalender", false}, {"chbNewPagePolicyStatus", true}};
    const print::Report changed = Make(PolicyPresentation(), other);
    EXPECT_EQ(SectionsOf(changed), (QStringList{"Group Summary", "Policy Detail", "Policy Status", "Cash Flow", "Normal and Accident Risk Cover"}));
    EXPECT_TRUE(Printed(Section(changed, "Policy Status"), "Loan Available").isEmpty());
    EXPECT_EQ(Section(changed, "Policy Status").start, print::Begin::NewPage);
    EXPECT_FALSE(Printed(Section(changed, "Cash Flow"), "Closing Balance").isEmpty());

    // For a single holder there is no Group Summary, and Returns stays although srpReturn is off.
    const print::Report holder = Make(PolicyPresentation(), {{"by", "H"}, {"holder", wife}, {"srpReturn", false}});
    EXPECT_EQ(SectionsOf(holder), (QStringList{"Policy Detail", "Policy Status", "Returns", "Cash Flow", "Premium Calender"}));
    // Without a record there is nobody to report on, so the report is refused with a message
    // instead of coming out empty.
    EXPECT_EQ(RefusalOf([] { Make(PolicyPresentation()); }), "Name must be selected");
}

TEST_P(Presentation, AHolderNeedsNoFamily)
{
    Add({.holder = wife});
    // With the family gone, a query that reaches the policies only through the family would find
    // none, and the row count below would be 0.
    db->Run("update Member set FamilyInternalNo = null where MemberInternalNo = :wife", {{"wife", wife}});
    const print::Report holder = Make(PolicyPresentation(), {{"by", "H"}, {"holder", wife}});
    EXPECT_EQ(ListIn(Section(holder, "Policy Detail")).rows.size(), 1u) << "He came into the book as a prospect.";
}

TEST_P(Presentation, TheCoverBearsTheNameForPaper)
{
    Add({});
    // Both names are set and differ, so finding the long one proves that PrintName was taken and
    // not Name.
    db->Run("update Family set Name = 'Patil R', PrintName = 'Shri Ramesh Patil'");
    // Blocks nest to any depth, so the search calls itself for the inner ones. A lambda can't
    // refer to itself by name, hence the second parameter, through which the caller passes it in.
    const auto bears = [](const print::Blocks& blocks, const auto& self) -> bool {
        return std::ranges::any_of(blocks, [&](const print::Block& block) { return block.text == "Shri Ramesh Patil" || self(block.blocks, self); });
    };
    // The setting decides where the name must stand: in the cover when it is false, in the body
    // when it is true.
    EXPECT_TRUE(bears(Make(PolicyPresentation(), {{"record", 1}, {"TransparentTitle", false}}).cover, bears));
    EXPECT_TRUE(bears(Make(PolicyPresentation(), {{"record", 1}, {"TransparentTitle", true}}).body, bears)) << "without a cover, the first page";
}

// He pays for his wife, who says so in her policy, and for his son, who is a child.
TEST_P(Presentation, WhatLowersOnePersonsTaxStandsTogether)
{
    constexpr int son = 13;
    AddMember(son, "Amit Patil", {2015, 1, 1});
    // Print names now differ from names. The groups below are expected without "Shri", so they
    // must be built from the plain name.
    db->Run("update Member set PrintName = 'Shri ' || Name");
    const int own = Add({});
    // The three policies lead to the same taxpayer by different ways: his own as holder, his
    // wife's by the name written in TaxBenefitTo, and the child's by its proposer. One group is
    // therefore expected for all three.
    Add({.holder = wife, .more = {{"TaxBenefitTo", "Ramesh Patil"}}});
    Add({.holder = son, .more = {{"ProposerInternalNo", client}}});
    const auto taxpayers = [] {
        const print::Report report = Make(PolicyPresentation(), {{"record", 1}, {"PrintTaxBenefitTo", true}});
        QStringList names;
        for (const print::Sheet::Group& group : ListIn(Section(report, "Premium Calender 2026-27")).groups) names << group.name;
        return names;
    };
    EXPECT_EQ(taxpayers(), QStringList("Tax Benefit To : Ramesh Patil"));
    // After this claim his own policy brings no group, and the other two fall back to their
    // holders. Amit comes before Sunita although her policy was added first, so the order isn't
    // that of entry.
    AddClaim(own, "DT", {2026, 1, 1}, 1);
    EXPECT_EQ(taxpayers(), QStringList({"Tax Benefit To : Amit Patil", "Tax Benefit To : Sunita Patil"})) << "He can't pay any more.";
}

TEST_P(Presentation, ExcelNamesWhomEachRowIsAbout)
{
    Add({});
    Add({.holder = wife});
    const QTemporaryDir folder;
    QFile file(folder.filePath("family.xls"));
    const print::Report report = Make(PolicyPresentation(), {{"record", 1}, {"srpRiskCover", true}, {"PrintTaxBenefitTo", true}});
    print::Write(print::LayOut(std::make_shared<print::Report>(report)), file.fileName());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // Collects the first cell of each row by sheet, with the years cut off the sheet name as in
    // SectionsOf. A sheet that is missing gives an empty set, so the checks below fail with the
    // names of the section and the holder.
    std::map<QString, QSet<QString>> named;
    for (const XlsReader::Sheet& sheet : XlsReader(file.readAll()).sheets)
        for (const auto& row : sheet.cells)
            if (!row.empty()) named[sheet.name.section(" 20", 0, 0)] << row[0];
    for (const char* section : {"Normal and Accident Risk Cover", "Premium Calender"})
        for (const char* holder : {"Ramesh Patil", "Sunita Patil"}) EXPECT_TRUE(named[section].contains(holder)) << section << ", " << holder;
}

// The list of funds shows that the first price is missing. The agent enters it and comes back to the settings.
TEST_P(Presentation, AFundGrowsByThePricesOfToday)
{
    Add({.plan = 802, .doc = {2023, 6, 26}, .more = {{"FundInternalNo", 2}, {"Unit", 1'000}}});
    // Prices are cached with the tariff, so each new one has to be followed by ForgetTariff.
    // Otherwise the next report would still be reckoned with the old prices.
    const auto price = [&](QDate day, double nav) {
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", 802}, {"FundInternalNo", 2}, {"Date", day}, {"NAV", nav}});
        plans::ForgetTariff();
    };
    // Only the later price exists when the settings are opened. The one for the first day follows
    // while they are still open, which is the case to be tested.
    price({2025, 6, 25}, 12.1);
    EntityModule open(*db, PolicyPresentation());
    open.FormRefresh();
    const Row settings = open.Set().Current();
    settings["record"] = 1;
    // Makes the report from the settings that are already open, not from fresh ones, so that it
    // shows whether they take up what was changed since.
    const auto matures = [&] { return TotalOf(Section(open.entity.report(settings), "Returns"), "Return Amount"); };
    // From 10 to 12.1 in two years is a growth of about 10% a year, as 10 x 1.1 x 1.1 = 12.1.
    price({2023, 6, 26}, 10);
    const Money now = matures();
    // The open settings must give the same amount as a report made afresh, so no rate from before
    // the price was entered may linger in them.
    EXPECT_EQ(now, TotalOf(Section(Make(PolicyPresentation(), {{"record", 1}}), "Returns"), "Return Amount"));
    // 4% is well below the growth of about 10% that the two prices show, so the maturity must fall
    // if the corrected rate is used.
    open.Set("funds").Current()["AnnualReturn"] = 4;
    EXPECT_LT(matures(), now) << "as he corrects it";
}

// The conversion doesn't name the rider.
TEST_P(Presentation, ARiderCoversNoMoreThanAConversionHasLeftOfThePolicy)
{
    const int policy = Add({.fup = {2026, 6, 15}});
    // The rider's number serves as the key of its row too, which keeps the two rows apart.
    for (const int rider : {plans::newTermRider, plans::premiumWaiver})
        Put(*db, "PolicyProposalRider",
            {{"PolicyProposalRiderInternalNo", rider},
             {"PolicyPropInternalNo", policy},
             {"HolderInternalNo", client},
             {"RiderInternalNo", rider},
             {"SumAssured", 1'00'000}});
    // The riders keep 1,00,000 each while the policy is down to 50,000. The term rider must then
    // show the smaller of the two, 50,000, whereas the waiver follows the premium and stays at
    // 5,000.
    db->Run("update PolicyProposal set SumAssured = 50000");
    SellOn(*db, policy, {{"SumAssured", 1'00'000}}, {2026, 6, 15});
    const print::Report report = Make(PolicyPresentation(), {{"record", 1}});
    EXPECT_EQ(Line(Section(report, "Rider Details"), "Term Rider"), "50,000");
    EXPECT_EQ(Line(Section(report, "Rider Details"), "Premium Waiver"), "5,000") << "the whole premium";
}

TEST_P(Presentation, TheCashFlowHasWhatTheListLeavesOut)
{
    Add({.plan = 75});    // It has paid a benefit this year.
    Add({.plan = 842,
         .doc = {2020, 8, 1},
         .term = 0,
         .ppt = 1,
         .mode = "P",
         .status = "F",
         .fup = {},
         .more = {{"AnnuityMode", "Y"}, {"Annuity", 6'000}}});
    // The two settings say whether past returns and pensions are listed. The line of the cash flow
    // is fetched under each combination to show that it depends on neither.
    const auto cashIn = [](bool past, bool pensions) {
        const print::Report report = Make(PolicyPresentation(), {{"record", 1}, {"PASTRETURN", past}, {"ANNUITYRETURN", pensions}});
        return Line(Section(report, "Cash Flow"), "Cash In");
    };
    // The second year has the pension of 6,000 alone, so 20,000 of the first year's 26,000 come
    // from the other policy. Only the first two years are compared, as the line goes on after
    // them.
    EXPECT_TRUE(cashIn(true, true).startsWith("26,000.0 6,000.0")) << cashIn(true, true).toStdString();
    EXPECT_EQ(cashIn(false, true), cashIn(true, true));
    EXPECT_EQ(cashIn(true, false), cashIn(true, true));
}

TEST_P(Presentation, AJointHoldersCashFlowHasWhatHisPremiumsPayBack)
{
    // The wife is the holder and he is only the joint holder, so a search by holder alone would
    // miss the policy in his report.
    Add({.plan = 89, .holder = wife, .more = {{"JointHolderInternalNo", client}}});
    const print::Report holder = Make(PolicyPresentation(), {{"by", "H"}, {"holder", client}});
    const Money maturity = TotalOf(Section(holder, "Policy Detail"), "Maturity Amount");
    // Without this, three totals of zero would agree and the test would pass on an empty report.
    EXPECT_GT(maturity, 0);
    EXPECT_EQ(TotalOf(Section(holder, "Returns"), "Return Amount"), maturity);
    EXPECT_EQ(TotalOf(Section(holder, "Cash Flow"), "Cash In"), maturity);
}

// Else the covers seem to be added up wrongly.
TEST_P(Presentation, TheSummarySaysThatAJointPolicyCountsOnce)
{
    // Returns a copy of the last block, since the report it comes from is gone when the lambda
    // ends. The note must stay the last block of the summary, even while it is hidden.
    const auto note = [] { return Section(Make(PolicyPresentation(), {{"record", 1}}), "Group Summary").blocks.back(); };
    Add({});
    EXPECT_TRUE(note().hidden);
    Add({.plan = 89, .holder = wife, .more = {{"JointHolderInternalNo", client}}});
    EXPECT_TRUE(!note().hidden && Says(note(), "counts once"));
}

TEST_P(Presentation, ABatchWritesOneFileForEachFamily)
{
    Add({});
    // The first two names become the same file name once the slash is replaced and case is
    // ignored, so one of them needs a number. The third family is never in the list that is run
    // and must get no file. Its members have the keys 22, 23 and 24, which keeps them clear of
    // those already in the book.
    for (const auto& [key, name] : {std::pair{2, "Rao/Iyer"}, {3, "rao iyer"}, {4, "Not Ticked"}}) {
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", name}, {"AddressInternalNo", 1}});
        AddMember(20 + key, name, {1980, 1, 1});
        db->Run("update Member set FamilyInternalNo = :family where MemberInternalNo = :member", {{"family", key}, {"member", 20 + key}});
        Add({.holder = 20 + key});
    }
    const QTemporaryDir folder;
    // Gives back the text of the refusal. A batch that runs to its end is expected to refuse too,
    // with "stopped", so success has to be read from answers.said.
    const auto run = [](const QString& families, const QString& into) {
        return RefusalOf([&] { Make(PolicyPresentation(), {{"batch", true}, {"families", families}, {"folder", into}}); });
    };
    EXPECT_EQ(run("", folder.path()), "No Family selected for PDF File Generation");
    EXPECT_TRUE(run("1", " ").startsWith("Since you have opted for Multiple Families"));
    EXPECT_EQ(run("1", folder.filePath("missing")), "Invalid Directory");

    answers.cancelAt = 1;
    run("1,2,3", folder.path());
    EXPECT_TRUE(answers.said.isEmpty()) << "a cancelled run is no success";

    answers.cancelAt = 101;
    // Three bytes mark the old file: as long as its size is 3, it hasn't been replaced. The flush
    // brings them to the disk although the file stays open.
    QFile old(folder.filePath("Patil.pdf"));
    ASSERT_TRUE(old.open(QIODevice::WriteOnly) && old.write("old") && old.flush());
    const QString question = "Patil.pdf exists already. Do you want to overwrite ?", success = "Presentation Generated Successfully...";
    // No comes first, because after a yes the old file is gone and nothing would be left to show
    // that a no spares it. In the second round only Patil.pdf may raise the question, so the files
    // of the other families mustn't exist by then.
    for (const bool yes : {false, true}) {
        answers.yes = yes;
        answers.said.clear();
        // The slash at the end makes sure that a folder written that way is accepted too.
        EXPECT_EQ(run("1,2,3", folder.path() + '/'), "stopped");
        EXPECT_EQ(answers.said, yes ? QStringList({question, success}) : QStringList{question});
        EXPECT_EQ(QFileInfo(folder.filePath("Patil.pdf")).size() == 3, !yes);
    }
    // Sorted without regard to case, "rao iyer (2).pdf" stands before "rao iyer.pdf", because a
    // space sorts before a dot. Which of the two families got the number is left open by lowering
    // the case.
    const QStringList files = QDir(folder.path()).entryList(QDir::Files, QDir::Name | QDir::IgnoreCase);
    EXPECT_EQ(files.join('|').toLower(), "patil.pdf|rao iyer (2).pdf|rao iyer.pdf");
    for (const QString& file : files) EXPECT_TRUE(QFileInfo(folder.filePath(file)).size() > 5'000) << qPrintable(file);
}

class EveryFamily : public sample::SampleTest {
protected:
    // Returns the first column of the query, in the order of its rows. The key is bound even where
    // the statement has no :key, and the default of 0 stands for that case.
    std::vector<int> Keys(const QString& sql, int key = 0)
    {
        std::vector<int> keys;
        for (QSqlQuery rows = db.Run(sql, {{"key", key}}); rows.next();) keys.push_back(rows.value(0).toInt());
        return keys;
    }
};
BOTH_ENGINES(EveryFamily);

TEST_P(EveryFamily, TotalsAreThoseOfItsHoldersAndOfTheirPoliciesAskedOneByOne)
{
    int compared = 0;
    for (const int family : Keys("select FamilyInternalNo from Family")) {
        // Each policy is read and added up on its own, found by its holder's family. A joint
        // policy therefore counts once here, as it should in the report's totals.
        std::map<QString, Money> expected;
        for (const int policy : Keys("select PolicyPropInternalNo from PolicyProposal join Member on MemberInternalNo = HolderInternalNo "
                                     "where FamilyInternalNo = :key",
                                     family))
            for (const PolicyDetail& one : BuildPolicyDetail(ReadPolicies({Selection::Policy, policy}))) {
                expected["Sum"] += one.sumAssured;
                expected["Cover"] += *one.riskCover;
                expected["Premium"] += one.annualPremium;
                expected["Survival"] += *one.survivalAmount;
            }
        // Families without policies have nothing to compare, and those for which
        // BuildPlanNAVReturn gives rows are passed over as well.
        if (expected.empty() || !BuildPlanNAVReturn({Selection::Family, family}).empty()) continue;
        SCOPED_TRACE(family);
        const print::Report report = Make(PolicyPresentation(), {{"record", family}});
        const print::Block &summary = Section(report, "Group Summary"), &detail = Section(report, "Policy Detail");
        EXPECT_EQ(TotalOf(summary, "Sum Assured"), expected["Sum"]);
        EXPECT_EQ(TotalOf(detail, "SA/ NCO"), expected["Sum"]);
        EXPECT_EQ(TotalOf(summary, "Premium"), expected["Premium"]);
        EXPECT_EQ(TotalOf(detail, "Premium"), expected["Premium"]);
        EXPECT_EQ(TotalOf(summary, "Normal Risk Cover"), expected["Cover"]);
        EXPECT_EQ(TotalOf(Section(report, "Policy Status"), "Risk Cover"), expected["Cover"]);
        EXPECT_EQ(TotalOf(summary, "Survival Benefit"), expected["Survival"]);
        // There is no sum of single policies for the maturity, so the two sections are held
        // against each other.
        EXPECT_EQ(TotalOf(summary, "Maturity Amount"), TotalOf(detail, "Maturity Amount"));
        ++compared;
    }
    // Guards against a test that passes because nearly every family was skipped.
    EXPECT_GT(compared, 30);
}

TEST_P(EveryFamily, BalancesChainAndNoMoneyIsLost)
{
    for (const int family : Keys("select FamilyInternalNo from Family")) {
        const std::vector<StoredPolicy> policies = ReadPolicies({Selection::Family, family});
        const std::vector<PolicyDetail> details = BuildPolicyDetail(policies);
        const std::vector<PremiumDue> dues = BuildPremiumDue(details).dues;
        const std::vector<Return> returns = BuildReturns(policies, details).rows;
        // Two running figures: carried is the closing balance of the year before, and open is what
        // the last closing balance must come to, reckoned without the yearly split.
        Money carried, open;
        for (const PremiumDue& due : dues)
            if (!due.detail->policy.HasStopped()) open -= due.premium;
        // Returns before 1 April 2026, when the financial year 2026-27 begins, are no part of the
        // cash flow and are left out of the expected sum.
        for (const Return& one : returns) open += one.date >= QDate(2026, 4, 1) ? *one.amount : 0;
        // The last argument is true for families with an odd number and false for the others, so
        // both ways are run over the same data.
        for (const CashFlowYear& year : BuildCashFlow(dues, returns, 6.5, family % 2)) {
            // Compares this year's opening with the last closing and stores the new closing in one
            // step. If one year closes with 300, the next must open with 300, and the first must
            // open with 0.
            EXPECT_EQ(year.opening, std::exchange(carried, *year.closing)) << family;
            // His own money may only fill a gap up to zero. With 100 coming in and 150 to pay, he
            // adds 50 and the year closes with 0; a year that closes with more may have taken
            // nothing from him.
            EXPECT_TRUE(year.closing == 0 || year.fromOwnFund == 0) << family;
            open += *year.interest + *year.fromOwnFund;
        }
        EXPECT_EQ(carried, open) << family;
    }
}

// With PICTURES set, this leaves both forms of the family with the most policies there.
TEST_P(EveryFamily, AllSectionsAreLaidOut)
{
    // The second sort key settles ties, so that both engines choose the same family.
    const int family = Keys("select FamilyInternalNo from PolicyProposal join Member on MemberInternalNo = HolderInternalNo "
                            "group by FamilyInternalNo order by count(*) desc, 1")[0];
    const int holder = Keys("select HolderInternalNo from PolicyProposal group by HolderInternalNo order by count(*) desc, 1")[0];
    for (const QString by : {"F", "H"}) {
        // The title setting changes with the form, so that a report with a cover and one without
        // are both laid out.
        const Values all{{"record", family},
                         {"holder", holder},
                         {"by", by},
                         {"rate", 6},
                         {"srpCashFlowAdvance", true},
                         {"srpRiskCover", true},
                         {"srpPremiumDetail", true},
                         {"PrintTaxBenefitTo", true},
                         {"TransparentTitle", by == "H"}};
        const print::Pages pages = print::LayOut(std::make_shared<print::Report>(Make(PolicyPresentation(), all)));
        EXPECT_GT(pages.pages.size(), 1u);
        const bool namesWhoSavesTax = std::ranges::any_of(pages.pages, [](const print::Page& page) {
            return std::ranges::any_of(page.items, [](const print::Item& item) { return item.text.startsWith("Tax Benefit To : "); });
        });
        // The lines that name the taxpayer belong to the family's form only, although
        // PrintTaxBenefitTo is on in both.
        EXPECT_EQ(namesWhoSavesTax, by == "F");
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty()) print::Write(pages, folder + "/family-" + by + ".pdf");
    }
}

TEST_P(EveryFamily, TheReturnsOfALivePolicyAddUpToItsMaturityAndSurvivalAmounts)
{
    int compared = 0;
    for (const int policy : Keys("select PolicyPropInternalNo from PolicyProposal where PolicyStatus in ('I', 'F', 'L', 'R', 'E')")) {
        const std::vector<StoredPolicy> policies = ReadPolicies({Selection::Policy, policy});
        const std::vector<PolicyDetail> details = BuildPolicyDetail(policies);
        if (details.empty()) continue;
        const Returns returns = BuildReturns(policies, details);
        SCOPED_TRACE(qPrintable(policies[0].PlanText()));
        SCOPED_TRACE(qPrintable(policies[0].status));
        if (policies[0].IsAnnuity()) {
            EXPECT_EQ(returns.annuities.size(), policies[0].status == "I" || policies[0].status == "F" ? 1u : 0u);
            continue;
        }
        // At the age of 100, a few plans pay the sum assured once more.
        Money sum, later;
        // A return on the maturity date itself still belongs to the first sum; only what is paid
        // after it goes into the second.
        for (const Return& one : returns.rows) (one.date <= details.at(0).maturityDate ? sum : later) += *one.amount;
        EXPECT_EQ(sum, *details[0].maturityAmount + *details[0].survivalAmount);
        const bool paysAgain = !policies[0].HasStopped() && QStringList{"149", "815"}.contains(policies[0].planNo);
        EXPECT_EQ(later, paysAgain ? details[0].sumAssured : Money());
        ++compared;
    }
    EXPECT_GT(compared, 100);
}

// The calculator's pages know no fund units, so unit-linked policies are left out.
TEST_P(EveryFamily, SurrenderValueLoanAndBonusAreTheCalculators)
{
    calculator::Calculator calculator(db);
    int withValue = 0, fullyPaid = 0;
    for (const int family : Keys("select FamilyInternalNo from Family"))
        for (const PolicyDetail& detail : BuildPolicyDetail(ReadPolicies({Selection::Family, family}))) {
            if (detail.policy.plan->traits.unitLinked) continue;
            SCOPED_TRACE(qPrintable(detail.policy.PlanText() + ' ' + detail.policy.status));
            calculator.ShowPolicy(detail.policy.key);
            // Reads a figure from the current record of a page of the calculator. ShowPolicy has
            // to come first, as it sets the policy that the pages show.
            const auto shown = [&](const char* name, const char* figure) {
                return calculator.Module(calculator.IndexOf(name)).Set().Current().Amount(figure);
            };
            // A detail without a value is an empty column, while the calculator shows 0, so the
            // two are made equal before they are compared.
            EXPECT_EQ(detail.surrenderValue.value_or(0), shown("tsSurrenderValue", "SurrenderValue"));
            EXPECT_EQ(detail.loanAvailable.value_or(0), shown("tsSurrenderValue", "LoanAvailable"));
            // Without a bonus, the family's column shows the guaranteed additions.
            if (const Money bonus = shown("tsVestedBonus", "VestedBonus"); bonus > 0 || detail.policy.plan->Row().GuranteedAddition == 0) {
                EXPECT_EQ(detail.vestedBonus.value_or(0), bonus);
            }
            withValue += detail.surrenderValue.value_or(0) > 0;
            // Without a next due date no premium is outstanding, so the page for late fees must
            // show nothing to pay. Policies that still have one end here.
            if (detail.nextDue.isValid()) continue;
            EXPECT_EQ(shown("tsLateFee", "TotalDue"), 0);
            fullyPaid += detail.surrenderValue.value_or(0) > 0;
        }
    EXPECT_GT(withValue, 80);
    EXPECT_GT(fullyPaid, 0);
}
