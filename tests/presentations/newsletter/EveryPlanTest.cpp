/*
 * Prints a newsletter for every plan with all optional sections turned on and checks that it holds
 * together: no empty tables, totals that add up, a premium, and the sections that belong to
 * certain plans only. One report is opened once, and each plan is selected by its record, which
 * makes the load function build an offer with a single sample line. Plans with a section of their
 * own also have that section kept as pages.
 */
#include "fixtures/EveryLine.h"
#include "presentations/OfferBook.h"
#include "presentations/newsletter/AllSections.h"
#include "presentations/newsletter/Settings.h"

using namespace presentations;

namespace {
// Looks at each block's name and then into the blocks within it, at any depth. An empty list gives
// false, which ends the descent.
bool Has(const print::Blocks& blocks, const QString& name)
{
    return std::ranges::any_of(blocks, [&](const print::Block& block) { return block.name == name || Has(block.blocks, name); });
}
}

TEST(NewsletterOfEveryPlan, HasNoEmptySectionAndNoPremiumOfNothing)
{
    const ClockAt today(QDate(2026, 12, 26));
    TestDatabase db(Engine::BuiltIn);
    sample::LoadTariffOfEveryPlan(*db);
    // Returns an empty offer as long as no record is chosen. A plan without a sample line makes
    // value() throw, so it cannot pass unnoticed.
    const auto load = [](Row settings) {
        if (!settings.Has("record")) return Offer();
        return Offer{"1", "One Plan", Today(), {{sample::LineOf(*plans::FindPlan(settings.Int("record")), Today()).value(), 30}}};
    };
    OpenReport open(NewsletterSettings({Kind::SpecificPlan, "Test", "Test", {{"", "record", entity::Start{0}}}, {}, load, ""}), allSections);
    const std::map<int, QString> ownSections{{114, "srpPlan114"},       {121, "srpPlan121"},
                                             {834, "srpJeevanTarun"},   {905, "srpCancerCoverOption"},
                                             {904, "srpHealthPlus"},    {89, "srpJointPremiumRiskLoan"},
                                             {835, "srpFund"},          {805, "srpFund"},
                                             {189, "srpAnnuityPeriod"}, {135, "srpDescription135"}};
    for (const plans::TDMPlan* plan : sample::EveryPlan()) {
        const int number = plan->traits.planNo;
        SCOPED_TRACE(number);
        const print::Report report = open.Set({{"record", number}}).Make();
        for (const print::Block& section : report.body)
            for (const print::Sheet* table : TablesIn(section.blocks)) EXPECT_FALSE(table->rows.empty()) << section.name.toStdString();
        ExpectTotalsAddUp(report.body);
        // The value(0) of an empty column is an empty string, so a missing column fails the
        // comparison and does not crash.
        EXPECT_EQ(PrintedColumn(report.body, "Plan").value(0), plans::PlanRow(number).PlanNo) << "not that of a plan with the same rules";
        EXPECT_NE(PrintedColumn(report.body, "Premium").value(0), "");
        EXPECT_NE(PrintedColumn(report.body, "Annual Premium").value(0), "");
        // The answer must agree with the rest of the report: Yes only if a normal risk cover is
        // printed.
        EXPECT_EQ(PrintedColumn(report.body, "LIC").value(0), PrintedColumn(report.body, "Risk Cover|Normal").isEmpty() ? "No" : "Yes");
        EXPECT_EQ(SectionsOf(report).contains("srpDescription135"), number == 135);
        const QString promise = db->Value("select Description from PlanDescription where PlanInternalNo = :plan", {{"plan", number}}).toString();
        // A plan whose description promises a payment at the end must show a maturity amount.
        EXPECT_FALSE(promise.contains("pays an amount at the end") && PrintedColumn(report.body, "Maturity Amount").isEmpty());
        EXPECT_EQ(PrintedColumn(report.body, "**Returns From LIC").isEmpty(), number != 135);
        EXPECT_EQ(Has(report.body, "HealthPicture"), number >= 902 && number <= 904);
        // Plans without an entry in the map are done here. The at() calls below rely on the entry
        // being there.
        if (!ownSections.contains(number)) continue;
        EXPECT_THAT(SectionsOf(report), testing::Contains(ownSections.at(number)));
        // Works on a copy, from which the cover and every other section are removed, so that the
        // pages kept show that one section alone.
        print::Report own = report;
        own.cover = {};
        std::erase_if(own.body, [&](const print::Block& section) { return section.name != ownSections.at(number); });
        if (number == 89) {
            EXPECT_EQ(PrintedColumn(own.body, "A"), PrintedColumn(own.body, "B")) << "whoever of a couple dies first";
        }
        KeepPages(own, "newsletter-plan-" + QString::number(number));
    }
}
