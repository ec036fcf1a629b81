/*
 * Gives tests a small rate table and a short way to describe a policy at some point of its life.
 * SetUp replaces the contents of BasicPremium before each test, and After turns a Sold into the
 * arguments for a benefit calculation. The plan, term and paying term of a Sold must match a row
 * added in SetUp for its rate to be found there.
 */
#pragma once
#include "plans/PlanTest.h"
#include "platform/data/Dates.h"

namespace plans {

// The plans sold since 2012, each line worked out by hand from tabular rates of 50 ‰; the sum at maturity costs 500 ‰.
class RecentPlans : public PlanTest {
protected:
    void SetUp() override
    {
        // Bonus stays empty, so a test that needs bonuses adds its own rows.
        for (const char* table : {"BasicPremium", "Bonus"}) db->Run(QString("delete from ") + table);
        QStringList rows{
            "PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1"};
        const auto add = [&](int plan, int age, int term, int ppt, int rate = 50) {
            rows.append(QString("%1\t%2\t%3\t%4\t0\t1900-01-01\t9999-12-31\t0\t\t%5\t0").arg(plan).arg(age).arg(term).arg(ppt).arg(rate));
        };
        for (const auto& [plan, term, ppt] :
             {std::tuple(807, 15, 1), {807, 15, 15}, {809, 10, 1}, {815, 20, 20}, {816, 9, 1},   {816, 12, 1},  {817, 15, 1},  {822, 20, 20},
              {823, 20, 20},          {827, 20, 20}, {830, 12, 8}, {832, 20, 20}, {833, 20, 20}, {838, 16, 16}, {841, 16, 10}, {841, 24, 15},
              {843, 20, 20},          {844, 20, 20}, {846, 12, 1}, {847, 14, 10}, {848, 14, 10}, {845, 70, 15}, {814, 20, 20}, {815, 20, 15}})
            for (const int age : {3, 5, 6, 30}) add(plan, age, term, ppt);
        // These plans are entered at the 500 rate, under a paying term of 1.
        for (const auto& [plan, term] : {std::pair(808, 10), {813, 10}, {831, 12}, {837, 15}})
            for (const int age : {5, 30, 46}) add(plan, age, term, 1, 500);
        AddRows("BasicPremium", rows);
    }

    struct Sold {
        int plan, age, term, ppt;
        const char* mode;
        Money sum;
        int option = 4;
    };
    // Paid up to and including the running year, for `paid` years at most.
    static BenefitArgs After(const Sold& sold, int months, int paid = 99)
    {
        BenefitArgs args{Policy(sold.age, sold.term, sold.sum, sold.mode, {2018, 6, 1})};
        args.HolderInternalNo = 1;
        args.PremiumPayingTerm = sold.ppt;
        args.SurvivalBenefitOption = sold.option;
        args.AsOnDate = args.DOC.addMonths(months);
        // The earliest of three limits decides. With a paying term of 15, 30 months give 30 / 12 +
        // 1 = 3 years paid; passing 2 for `paid` leaves the third premium due.
        args.FUP = args.DOC.addYears(std::min({sold.ppt, months / 12 + 1, paid}));
        return args;
    }
};

}
