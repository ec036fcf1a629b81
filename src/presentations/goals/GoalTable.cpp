/*
 * Defines the fixed list of goals. Each table row pairs the function that makes a goal with the
 * GoalRow of settings it receives, and the entry code consults those settings instead of asking
 * which goal it has. Goals() builds the list at its first call and keeps it, and FindGoal searches
 * it by number.
 */
#include "presentations/goals/kinds/Kinds.h"

namespace goals {
namespace {

// To add a goal, add a row. Its number must be unique, since FindGoal returns the first match, and
// must be the CombinationPlanInternalNo, since GetCombinationCaption looks the caption up with it.
// Designated initializers have to follow the order in which GoalRow declares its fields, and a
// field left out keeps its default. A second person of Proposer also makes the member with
// relationship C the holder when a stored entry is read.
std::vector<std::unique_ptr<const Goal>> MakeGoals()
{
    // The first three digits groups are year, month and day; a date used by a single row is
    // written in that row instead.
    const QDate april2013(2013, 4, 1), january2014(2014, 1, 1), february2014(2014, 2, 3), april2014(2014, 4, 1), april2017(2017, 4, 1);
    // A QRgb holds alpha in its top byte, which is zero in this and the other band colours, so
    // only the red, green and blue parts are given.
    constexpr QRgb blue = 0x00408C;
    // These are entry columns, spelled as InputColumns returns them. The same goes for the lists
    // written out in the rows, where Age1 to Age3 and Amount1 to Amount3 are the first three
    // milestones.
    const QStringList pensionInputs{"BenefitStartAge", "BenefitEndAge", "Inflation", "ProposeMinPlan"};
    const QString amountOrBudget = "Required Amount or Premium Budget must be entered";
    // These texts repeat the lower bound of entryAges in the rows that use them, 0 for the one and
    // 8 for the other. If a bound changes, its text has to change too.
    const QString unborn = "Age of Policy Holder must be >=  0 yrs", under8 = "Age of Policy Holder must be >=  8 yrs";
    // clang-format off
    const std::pair<MakeGoal*, GoalRow> table[]{
        {Retirement814, {.no = 1, .earliest = april2013, .steps = {.largeStep = 5'000}, .budgetColumn = "PremiumBudget", .atOnce = pensionInputs, .band = blue,
            .smsText = "Save Rs. 2,000 Monthly and get minimum Rs. 1,20,000 every year as Tax Free Pension between age 60 to 80."}},
        {Retirement815, {.no = 2, .earliest = april2013, .steps = {.largeStep = 5'000}, .budgetColumn = "PremiumBudget", .atOnce = pensionInputs, .band = blue,
            .smsText = "Save Rs. 2,000 Monthly and get minimum Rs. 1,00,000 every year as Tax Free Pension between age 60 to 80 plus Rs. 5,60,000 guaranteed."}},
        {FourTimesReturn, {.no = 5, .earliest = january2014, .entryAges = {0, 50}, .allowsAccident = false, .endsYearBefore = true, .showsResults = false,
            .smsText = "Get 4 times return on your investments from LIC."}},
        {SixTimesReturn, {.no = 6, .earliest = january2014, .entryAges = {0, 50}, .allowsAccident = false, .endsYearBefore = true, .showsResults = false,
            .smsText = "Get 6 times return on your investments from LIC"}},
        {AkshayDhan, {.no = 7, .earliest = april2013, .budgetColumn = "Premium", .band = blue,
            .smsText = "Save just Rs. 1,00,000 every year for 16 years only and get minimum Rs. 1,00,000 for lifelong."}},
        {RegularIncomeAfter13Years, {.no = 8, .earliest = april2013, .entryAges = {8, 42}, .endsYearBefore = true, .showsResults = false,
            .tooYoung = under8, .band = 0xA17A01,
            .smsText = "Invest for 13 years only & Get Rs. 2,00,000 every year for 30 years from LIC."}},
        {FreeInsurance, {.no = 9, .earliest = february2014, .entryAges = {18, 55}, .allowsAccident = false, .needsCover = true,
            .showsResults = false, .budgetColumn = "Premium", .noAmount = "Required Insurance / Premium Budget must be entered",
            .smsText = "Get Insurance Free From LIC. High Risk Cover from day one and at the end of policy term get total premium paid back."}},
        {JeevanUmang, {.no = 10, .earliest = april2014, .entryAges = {0, 12}, .second = GoalRow::Proposer, .nearBirthday = false,
            .allowsAccident = false, .budgetColumn = "PremiumBudget", .tooYoung = unborn,
            .smsText = "Save 5,600 monthly & gift your child Rs.1,00,000 every year between Age 18 to 24 & Rs.18,00,000 at age 25. "
                       "Premium waived in case of death of Proposer."}},
        {ChildCare, {.no = 11, .earliest = april2014, .entryAges = {18, 50}, .second = GoalRow::Child,
            .atOnce = {"HolderInternalNo", "SecondInternalNo", "IncludeAccidentBenefit", "RequiredRiskCover", "RegularAmount",
                       "Age1", "Age2", "Age3", "Amount1", "Amount2", "Amount3"},
            .smsText = "Save 8700 Mly & Gift your child 3 lac For Graduation, 5 lac for post graduation & 15 lac for marriage. "
                       "Also Gift 2 lac every year between age 19 to 24"}},
        {MarriageFund, {.no = 12, .earliest = february2014, .entryAges = {18, 50}, .second = GoalRow::Child, .budgetColumn = "Premium",
            .atOnce = {"HolderInternalNo", "SecondInternalNo", "IncludeAccidentBenefit", "RequiredRiskCover", "BenefitStartAge"},
            .noAmount = amountOrBudget, .band = 0xB30608,
            .smsText = "Create a Guaranteed Marriage Fund of Rs.50,00,000 for your child From LIC by saving Rs.250 per day only"}},
        {JeevanSaakar, {.no = 13, .earliest = april2013, .entryAges = {20, 50}, .steps = {.step = 500, .tolerance = 1'000}, .budgetColumn = "Premium",
            .atOnce = {"HolderInternalNo", "BenefitStartAge"}, .band = 0x685006,
            .smsText = "Now pay Rs 25000 Yly for 20 years and avail gratuity of Rs 5 Lacs alongwith lifelong pension of 25000 yly"}},
        {Schooling, {.no = 14, .earliest = april2014, .entryAges = {18, 50}, .second = GoalRow::Child, .budgetColumn = "Premium",
            .noAmount = amountOrBudget, .band = 0xF6E151, .text = 0x000000}},
        {RegularIncome836, {.no = 15, .earliest = {2015, 4, 1}, .entryAges = {8, 50}, .endsYearBefore = true, .showsResults = false,
            .tooYoung = under8, .band = 0x791608}},
        {Crorepati, {.no = 16, .earliest = {2016, 1, 4}, .entryAges = {18, 40}, .showsResults = false, .steps = {.step = 10'000},
            .tooYoung = "Age of Policy Holder must be >=  18 years last birthday", .band = blue,
            .smsText = "Get Rs. 1 crore by investing Rs. 8,500 p.m. for 10 years only & Rs. 6,000 p.m. for next 6 years. Also get life long risk cover."}},
        {LimitedUmang, {.no = 17, .earliest = april2017, .entryAges = {0, 55}, .atOnce = {"HolderInternalNo", "BenefitStartTerm", "PPT"},
            .tooYoung = unborn, .band = blue}},
        {Bandhan, {.no = 18, .earliest = april2017, .entryAges = {0, 55}, .second = GoalRow::Proposer,
            .atOnce = {"HolderInternalNo", "SecondInternalNo", "BenefitStartTerm", "IncludeTermRider"}}},
    };
    // clang-format on
    std::vector<std::unique_ptr<const Goal>> goals;
    // Table order becomes the order of Goals(), and with it the order in which AddGoalScreens adds
    // the dialogs. The table is local and gone after the return, so a goal must not hold on to a
    // reference to its row.
    for (const auto& [make, row] : table) goals.push_back(make(row));
    return goals;
}

}

const std::vector<std::unique_ptr<const Goal>>& Goals()
{
    // A local static is initialized once, at the first call, even if several threads arrive
    // together. The goals are const and the list never changes, so references and pointers to them
    // hold until the program ends.
    static const auto goals = MakeGoals();
    return goals;
}

// Returns null for a number that has no row, such as 3 or 4, so the caller has to check. The list
// keeps ownership of the goal.
const Goal* FindGoal(int no)
{
    const auto found = std::ranges::find_if(Goals(), [no](const auto& goal) { return goal->row.no == no; });
    return found == Goals().end() ? nullptr : found->get();
}

}
