#include "plans/Status.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include <gtest/gtest.h>

namespace plans {
namespace {
QDate D(const char* text) { return QDate::fromString(text, "d.M.yyyy"); }

struct Case {
    int plan;
    const char *mode, *doc, *fup, *on, *status;
    int term = 20, ppt = 20;
    const char* born = "";
};
}

TEST(Status, OnADate)
{
    const Case cases[] = {
        // single premium: fully paid until the maturity date, whatever the FUP
        {14, "P", "1.6.2000", "1.1.2001", "31.5.2020", "F"},
        {14, "P", "1.6.2000", "1.1.2001", "1.6.2020", "M"},
        // all premiums paid, or no unpaid one known
        {14, "Y", "1.6.2000", "1.6.2010", "1.6.2015", "F", 20, 10},
        {14, "Y", "1.6.2000", "1.6.2010", "1.6.2020", "M", 20, 10},
        {14, "Y", "1.6.2000", "", "1.6.2015", "F"},
        // the grace of a first unpaid date: a month or 30 days
        {14, "Y", "31.1.2020", "31.1.2021", "2.3.2021", "I"},
        {14, "Y", "31.1.2020", "31.1.2021", "3.3.2021", "L"},
        {14, "Y", "31.1.2019", "31.1.2020", "1.3.2020", "I"},
        {14, "Q", "15.3.2020", "15.3.2021", "15.4.2021", "I"},
        {14, "Q", "15.3.2020", "15.3.2021", "16.4.2021", "L"},
        {14, "E", "15.3.2020", "15.3.2021", "30.3.2021", "I"},
        {14, "E", "15.3.2020", "15.3.2021", "31.3.2021", "L"},
        {14, "X", "15.3.2020", "15.3.2021", "16.3.2021", "L"},
        // three years paid: six months more, then paid up instead of lapsed
        {14, "Y", "10.1.2017", "10.1.2020", "10.7.2020", "I"},
        {14, "Y", "10.1.2017", "10.1.2020", "11.7.2020", "R"},
        {14, "Y", "10.1.2015", "10.1.2020", "9.1.2021", "E"},
        {14, "Y", "10.1.2015", "10.1.2020", "10.1.2021", "R"},
        // plans of their own
        {153, "Y", "10.1.2010", "10.1.2020", "25.1.2020", "I"},
        {153, "Y", "10.1.2010", "10.1.2020", "26.1.2020", "L"},
        {172, "Y", "10.1.2010", "10.1.2013", "1.1.2029", "I"},
        {172, "Y", "10.1.2010", "10.1.2012", "11.7.2012", "L"},
        {91, "Y", "10.1.2010", "10.1.2012", "10.1.2015", "I"},
        {165, "Y", "10.1.2010", "10.1.2013", "10.1.2014", "I"},
        {184, "Y", "10.1.2010", "10.1.2012", "10.1.2014", "I"},
        {187, "Y", "10.1.2010", "10.1.2012", "11.2.2012", "L"},
        {187, "Y", "10.1.2010", "10.1.2013", "10.1.2015", "I"},
        {802, "E", "15.1.2012", "15.12.2026", "29.1.2027", "I"},
        {802, "E", "15.1.2012", "15.12.2026", "30.1.2027", "E"},
        {847, "Y", "10.1.2018", "10.1.2019", "10.3.2019", "R"},
        {848, "Y", "10.1.2018", "10.1.2019", "10.3.2019", "L"},
        {848, "Y", "10.1.2018", "10.1.2020", "10.3.2020", "R"},
        // a child entered at 3: until 1.6.2014 there is only the ordinary grace, even with three years paid
        {102, "Y", "1.6.2010", "1.6.2013", "1.9.2013", "R", 20, 20, "1.1.2007"},
        {102, "Y", "1.6.2010", "1.6.2014", "1.9.2014", "I", 20, 20, "1.1.2007"},
        {102, "Y", "1.6.2010", "1.6.2013", "1.9.2013", "I"},
        // a premium of a short month is waited for as long as any other
        {14, "H", "31.8.2010", "28.2.2015", "31.8.2015", "I"},
        {14, "H", "31.8.2010", "28.2.2015", "1.9.2015", "R"},
        {14, "H", "31.8.2010", "28.2.2019", "28.2.2020", "E"},
        {14, "H", "31.8.2010", "28.2.2019", "29.2.2020", "R"},
        // before April 1973 two years were enough
        {14, "Y", "31.3.1973", "31.3.1975", "31.5.1975", "R"},
        {14, "Y", "1.4.1973", "1.4.1975", "31.5.1975", "L"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(GetPolicyStatus(c.plan, {c.mode, c.term, c.ppt, D(c.doc), D(c.fup), D(c.born), D(c.on)}), c.status)
            << "plan " << c.plan << c.mode << " from " << c.doc << " unpaid " << c.fup << " on " << c.on;
}

// How each plan stands once a premium is unpaid: with one, two and three years paid since 10.1.2010, the last day in force, and what the
// policy is on the day after. The line without plans holds for all others.
TEST(Status, CoverAfterTheLastPremium)
{
    const struct {
        std::vector<int> plans;
        const char* lastDay[3];
        QString then;
    } cases[] = {
        {{153}, {"25.1.2011", "25.1.2012", "25.1.2013"}, "LLL"},
        {{43, 58, 164, 177, 190, 822, 823, 903, 904, 905}, {"10.2.2011", "10.2.2012", "10.7.2013"}, "LLL"},    // Nothing is left to be paid up.
        {{172}, {"10.7.2011", "10.7.2012", "31.12.2029"}, "LLI"},
        {{91, 128, 160, 192}, {"10.2.2011", "10.1.2015", "10.1.2016"}, "LLR"},
        {{165}, {"10.2.2011", "10.2.2012", "10.1.2014"}, "LLR"},
        {{184, 185}, {"10.2.2011", "10.1.2014", "10.1.2015"}, "LLR"},
        {{187, 188, 191, 193}, {"10.2.2011", "10.2.2012", "10.1.2015"}, "LLR"},
        {{847}, {"10.2.2011", "10.2.2012", "10.7.2013"}, "RRR"},
        {{848}, {"10.2.2011", "10.2.2012", "10.7.2013"}, "LRR"},
        {{802, 803, 804, 835}, {"10.2.2011", "10.2.2012", "11.3.2013"}, "LLR"},
        {{811}, {"10.2.2011", "10.2.2012", "12.3.2013"}, "LLR"},
        {{}, {"10.2.2011", "10.2.2012", "10.7.2013"}, "LLR"},
    };
    for (int plan = 0; plan < 1'400; ++plan)
        for (const auto& c : cases) {
            if (!c.plans.empty() && !std::ranges::count(c.plans, plan)) continue;
            for (int i = 0; i < 3; ++i) {
                const QDate doc = D("10.1.2010"), fup = doc.addYears(i + 1), last = D(c.lastDay[i]);
                const auto on = [&](QDate day) { return GetPolicyStatus(plan, {"Y", 20, 20, doc, fup, {}, day}); };
                EXPECT_EQ(on(last) + on(last.addDays(1)), QString("I") + c.then[i]) << "plan " << plan << ", years paid: " << i + 1;
            }
            break;
        }
}

// A child entered at 3 on 1.6.2010: until 1.6.2014 three plans give only the ordinary grace, even with three years paid. Some funds never give more.
TEST(Status, RiskOfAChild)
{
    const std::set<int> later{102, 109, 113, 802, 803, 804, 811, 835};
    for (int plan = 0; plan < 1'400; ++plan) {
        const bool isLater = later.contains(plan);
        const QString status = GetPolicyStatus(plan, {"Y", 20, 20, D("1.6.2010"), D("1.6.2013"), D("1.1.2007"), D("1.9.2013")});
        EXPECT_EQ(status, isLater ? "R" : plan == 153 ? "L" : "I") << "plan " << plan;
    }
}

TEST(Status, ASisterPlanInheritsAll)
{
    for (const auto& [planNo, status] : {std::pair(153, "L"), {165, "I"}, {172, "I"}, {185, "I"}, {847, "R"}}) {
        const PlanTraits sister = Sister(FindPlan(planNo)->traits, 999);
        EXPECT_EQ(GetPolicyStatus(sister, {"Y", 20, 20, D("10.1.2010"), D("10.1.2013"), {}, D("10.1.2014")}), status) << planNo;
    }
}

}
