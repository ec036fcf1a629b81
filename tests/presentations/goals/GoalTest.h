/*
 * Supplies the wishes, ages and amounts with which the goals are tested, all reckoned from one
 * fixed day so that no age drifts with the calendar. UsualWish starts from the milestones of the
 * goal itself and fills in what that goal needs beyond the defaults of Wish. A test picks a row of
 * goalCases, builds the wish for one of its ages and then changes the one thing it is about.
 */
#pragma once
#include "fixtures/Tariff.h"
#include "platform/system/Today.h"
#include "presentations/goals/Goal.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Print.h"
#include "support/TestDatabase.h"

namespace goals {

inline const QDate goalDay(2024, 6, 1);    // Premiums are taxed then.

// The 100 days keep completed years and the nearer birthday at the same age: 30 gives 21 February
// 1994. They also make a newborn older than the 90 days that goal 5 asks for.
inline QDate BornAt(int age) { return goalDay.addYears(-age).addDays(-100); }

// A life of that age that no table knows.
inline Person Aged(int age, int key = 1) { return {.key = key, .name = "Person " + QString::number(key), .born = BornAt(age)}; }

// A valid wish for each goal, for a life assured of that age, without amount and budget.
inline Wish UsualWish(int goal, int age)
{
    Wish wish{.Date = goalDay, .holder = Aged(age), .milestones = FindGoal(goal)->Milestones()};
    switch (goal) {
    case 1:
    case 2: wish.BenefitStartAge = std::min(age + 25, 70), wish.BenefitEndAge = std::min(age + 40, 80); break;
    // Premiums end a year before the pension begins: at 30, 15 years of them lead to 45, and the
    // pension starts at 46.
    case 7: wish.PlanInternalNo = 814, wish.PPT = age < 20 ? 25 : 15, wish.BenefitStartAge = age + wish.PPT + 1; break;
    case 10: wish.second = Aged(35, 2); break;
    case 11:
        wish.second = Aged(age < 40 ? 3 : 5, 2);
        wish.milestones = {
            {"Graduation", 18, 3'00'000}, {"Post-Graduation/Advance Studies", 19, 5'00'000}, {"Marriage/Business", age < 40 ? 25 : 20, 15'00'000}};
        wish.RequiredRiskCover = 10'00'000;
        wish.RegularAmount = 2'00'000;
        break;
    case 12: wish.second = Aged(8, 2), wish.BenefitStartAge = 23, wish.RequiredRiskCover = 10'00'000; break;
    case 13: wish.BenefitStartAge = std::min(age + 35, 65); break;
    case 14: wish.second = Aged(0, 2); break;
    // Keeps the start of the income between 30 and 70: a newborn gets 0 + 30, a life of 55 gets 55
    // + 15.
    case 17: wish.BenefitStartTerm = age < 15 ? 30 : 15, wish.PPT = 10; break;
    case 18: wish.second = Aged(30, 2), wish.BenefitStartTerm = age < 15 ? 30 : 15; break;
    }
    return wish;
}

// Each goal with the youngest, a middle and the oldest age that it takes, and an amount that suits it.
struct GoalCase {
    int goal;
    std::array<int, 3> ages;
    // Zero where the amounts stand in the milestones, as for goal 11.
    Money amount = 2'00'000;
    bool takesBudget = true;
};
inline const GoalCase goalCases[]{{1, {8, 30, 55}},
                                  {2, {18, 30, 50}},
                                  {5, {0, 25, 50}, 30'00'000},
                                  {6, {0, 25, 50}, 30'00'000},
                                  {7, {8, 30, 55}},
                                  {8, {8, 30, 42}},
                                  {9, {18, 40, 55}, 30'00'000},
                                  {10, {0, 5, 12}},
                                  {11, {18, 35, 50}, 0, false},
                                  {12, {18, 35, 50}, 30'00'000},
                                  {13, {20, 35, 50}},
                                  {14, {18, 30, 40}},
                                  {15, {8, 30, 50}},
                                  {16, {18, 30, 40}, 1'00'00'000},
                                  {17, {0, 30, 55}, 2'00'000, false},
                                  {18, {0, 25, 55}, 2'00'000, false}};

}
