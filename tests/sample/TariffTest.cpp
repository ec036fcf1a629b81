/*
 * Checks the tariff that the sample book is priced with: whether its rates are plausible, its
 * tables fit the schema, and its products keep to the years of sale. These three tests open no
 * database. The last one fills a database with LoadTariff and then takes some plans from premium
 * to final benefit.
 */
#include "fixtures/Tariff.h"
#include "fixtures/EveryPlan.h"
#include "fixtures/Products.h"
#include "platform/data/Schema.h"
#include "platform/system/Resource.h"
#include "support/TestDatabase.h"

using namespace sample;

// What a policy of 20 years or the nearest costs per thousand.
static double Rate(int plan, int age, int term = 20)
{
    // The plan must be one that FindProduct knows, as the result is used without a check for null.
    const Product& p = *FindProduct(plan);
    // Takes the first terms that are long enough: of 15, 21 and 25 years in this order, 20 gives
    // 21. If none is, the rate is 0.
    for (const Terms& t : TermsAt(p, age))
        if (t.term >= term) return TabularRate(p, age, t).ToDouble();
    return 0;
}

TEST(Tariff, PremiumsLookLikeLife)
{
    EXPECT_NEAR(Rate(14, 30), 49, 3);
    EXPECT_GT(Rate(14, 50), Rate(14, 30));
    EXPECT_LT(Rate(14, 30, 25), Rate(14, 30));
    EXPECT_GT(Rate(75, 30), Rate(14, 30));    // survival benefits cost more
    EXPECT_LT(Rate(822, 30), 5);              // only death is insured
}

TEST(Tariff, NamesColumnsThatTheTablesHave)
{
    for (const QString& table : TariffTables()) {
        const QStringList lines = TariffLines(table);
        const auto columns = lines[0].split('\t');
        for (const QString& column : columns) EXPECT_TRUE(Schema::Get().Find(table)->Find(column)) << qPrintable(table + '.' + column);
        // The first line has the column names. One tab too many or too few in a row would shift
        // its values into other columns.
        for (const QString& line : lines) ASSERT_EQ(line.count('\t') + 1, columns.size()) << qPrintable(table + ": " + line);
        EXPECT_GT(lines.size(), 2) << qPrintable(table);
    }
}

// Plans are sold when the insurer's own list says so.
TEST(Tariff, KeepsToTheDatesOfThePlans)
{
    const QStringList lines = ResourceLines("data/InsurancePlan.tsv"), columns = lines[0].split('\t');
    for (const QString& line : lines.mid(1)) {
        const QStringList cells = line.split('\t');
        const Product* product = FindProduct(cells[0].toInt());
        // The insurer's list may have plans that are no product here.
        if (!product) continue;
        // Only the years are compared, taken from the first four characters. A plan without an
        // ExpiryDate has no last year, so 9999 stands for it.
        const QString from = cells[columns.indexOf("StartDate")], until = cells[columns.indexOf("ExpiryDate")];
        EXPECT_GE(product->soldFrom, from.left(4).toInt()) << product->plan;
        EXPECT_LE(product->soldUntil, until.isEmpty() ? 9999 : until.left(4).toInt()) << product->plan;
    }
}

TEST(Tariff, PricesThePlansThatTheBookDoesNotSell)
{
    TestDatabase db{Engine::BuiltIn};
    LoadTariff(*db);
    const QDate doc(2026, 12, 26);
    for (const auto& [planNo, age] : {std::pair{808, 30}, {813, 30}, {827, 30}, {828, 65}, {842, 65}, {845, 0}, {845, 14}, {846, 30}, {905, 33}}) {
        SCOPED_TRACE(planNo);
        const plans::TDMPlan& plan = *plans::FindPlan(planNo);
        const auto terms = TermsFor(plan, doc, age);
        ASSERT_FALSE(terms.empty());
        const auto proposals = ProposalsFor(plan, doc, age, terms.back());
        ASSERT_FALSE(proposals.empty());
        plans::BenefitArgs args = proposals.front();
        args.Premium = plan.CalcPremiumWithWorking(args);
        EXPECT_GT(args.Premium, 0);
        // Moves both dates to the end of the term, so 26 December 2046 for 20 years, before the
        // benefit is asked for.
        args.AsOnDate = args.FUP = doc.addYears(args.Term);
        // For plan 905 the premium is all that is checked.
        if (planNo != 905) {
            EXPECT_GT(plan.IsAnnuity() ? plan.CalcAnnuityWithWorking(args) : plan.CalcMaturityValue(args), 0);
        }
    }
}
