/*
 * Checks which terms, paying terms, entry ages and least sums a plan offers. Terms come from the
 * stored rates unless the traits bring offers of their own, which can also extend the rates. The
 * lists are expected in rising order, whatever the order of the rows.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class Limits : public PlanTest {
protected:
    using List = std::vector<int>;
    const QDate doc{2010, 1, 1};
};

TEST_F(Limits, TermsComeFromTheRates)
{
    AddRates(12, {.ages = {30}, .terms = {20, 15}, .ppts = {10, 5}});
    // These rates end before doc, so the 25 years are offered on the day before it and no longer
    // on doc itself.
    AddRates(12, {.ages = {30}, .terms = {25}, .dates = Before(doc)});
    AddRates(12, {.ages = {50}, .terms = {10}});
    const TDMPlan plan(Traditional(12));
    EXPECT_EQ(plan.GetTermList(30, doc), (List{15, 20}));
    EXPECT_EQ(plan.GetTermList(30, doc.addDays(-1)), (List{15, 20, 25}));
    EXPECT_EQ(plan.GetTermList(31, doc), List{});
    EXPECT_EQ(plan.GetPPTList(30, 15, doc), (List{5, 10}));
    EXPECT_EQ(plan.GetEntryAges(), (Years{30, 50}));
    EXPECT_TRUE(plan.IsTermAllowed(Policy(50, 10, 0, "Y", doc), false, false));
    EXPECT_FALSE(plan.IsTermAllowed(Policy(50, 15, 0, "Y", doc), false, false));
}

TEST_F(Limits, TermsOfAPlansOwn)
{
    AddRates(12, {.ages = {70}, .terms = {5, 8}});
    const auto terms = [&](const Offers& offers, int age) {
        PlanTraits traits = Traditional(12);
        traits.terms = offers;
        return TDMPlan(traits).GetTermList(age, doc);
    };
    // The end age narrows the range on both sides: at 55 the policy may run 15 years to reach 70,
    // and at 5 it needs 13 to reach 18.
    const Offers linked{{Offer::Fixed, 10, 20, {.endAge = {18, 70}}}};
    EXPECT_EQ(terms(linked, 55), (List{10, 11, 12, 13, 14, 15}));
    EXPECT_EQ(terms(linked, 5), (List{13, 14, 15, 16, 17, 18, 19, 20}));
    EXPECT_EQ(terms({{Offer::ToAge, 80}}, 30), List{50});
    // Goes on from the longest term in the rates, 8, up to the 10 years that lead to 80.
    EXPECT_EQ(terms({{Offer::RateRows}, {Offer::AfterRowsToAge, 0, 80}}, 70), (List{5, 8, 9, 10}));
    EXPECT_EQ(terms({{Offer::RateRows}, {Offer::ToAge, 81, 83}}, 70), (List{5, 8, 11, 12, 13}));
}

TEST_F(Limits, PremiumPayingTermsOfAPlansOwn)
{
    PlanTraits traits = Traditional(12);
    // The second offer adds the policy's own term from 15 years on.
    traits.ppts = {{Offer::Fixed, 1}, {Offer::PolicyTerm, 0, 0, {.term = {15, 999}}}};
    const TDMPlan plan(traits);
    EXPECT_EQ(plan.GetPPTList(30, 14, doc), List{1});
    EXPECT_EQ(plan.GetPPTList(30, 15, doc), (List{1, 15}));
    EXPECT_EQ(TDMPlan(Annuity(189)).GetPPTList(30, 0, doc), List{1});    // the plan has mode P
}

TEST_F(Limits, LeastSums)
{
    const TDMPlan plan(Traditional(836));
    EXPECT_EQ(plan.GetMinSA(Policy(30, 20, 0, "Y", {2003, 3, 31})), 20'000);
    EXPECT_EQ(plan.GetMinSA(Policy(30, 20, 0, "Y", {2004, 5, 31})), 30'000);
    EXPECT_EQ(plan.GetMinSA(Policy(30, 20, 0, "Y", {2004, 6, 1})), 2'00'000);    // its plan row
    EXPECT_EQ(plan.GetSALimitForPremium(Policy(30, 20, 0)), std::nullopt);
    EXPECT_EQ(plan.GetSAStep(), 10'000);
    EXPECT_EQ(TDMPlan(Traditional(1)).GetSAStep(), 1'000);    // none in its plan row
}

}
}
