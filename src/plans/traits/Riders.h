#pragma once
#include "plans/RiderNo.h"
#include "plans/When.h"
#include <QString>

namespace plans {

// The years of a rider beside those of its policy, and the ages at commencement.
struct RiderYears {
    int policyTerm = 0, policyPpt = 0;
    int term = 0, ppt = 0;                                 // the rider's own
    int age = 0, lastBirthday = 0, nearestBirthday = 0;    // of the life covered; age: by the plan's rule
    int proposerAge = 0;                                   // nearest birthday, but 18 only from the 18th birthday on
    Modes mode = OtherMode;
};
using YearsRule = int (*)(const RiderYears&);    // gives years or a message number; RiderYears.h has the common ones

// One rider as data: the rules are the same for all. The start values are the Term Rider's.
struct RiderRow {
    enum Kind { OwnSum, PremiumWaiver, IllnessWaiver };    // a waiver covers the yearly premium in place of a sum
    int no = termRider;                                    // Rider.RiderInternalNo
    Kind kind = OwnSum;
    Dates doc = Always;            // commencement dates that the row speaks of: a rider may have several rows
    Dates offered = Always;        // outside them ValidateRider gives 83
    bool ifPlanOffers = true;      // only where the plan row has the Term Rider, and not that of children
    bool validated = true;         // false: ValidateRider never objects
    QString lives{};               // relationships that may have it, others give 239; empty: any
    bool withTermRider = false;    // 243 without a Term Rider on the same life

    // Premium: ‰ of the rider's sum, percent of a waived premium
    QString title = "Term Rider (", instalmentTitle = " Term Rider As per mode : ";    // of its working lines
    int ratePlan = 2;                                                                  // whose rates; 0: those for every plan
    Rates rate{};                                                                      // by age and rider term, in place of the tariff's
    Dates anyPpt = Never;       // commencement dates whose rates don't depend on the premium paying term
    bool byAgeAlone = false;    // rates depend on the nearest birthday only
    bool femaleRate = false;
    bool quietWithoutRate = false;    // no working lines either
    bool planModeRebate = false;      // the plan's own CalcModeRebate, else `modeRebate`
    bool rebateInRate = false;        // the first line shows the rate after it
    Rates modeRebate{};               // percent of the rate
    Rates sumRebate{};                // ‰ of the rider's sum

    // Sum. A message of 0 leaves its check out.
    Money least = 1'00'000, most = 25'00'000, leastBasic = 1'00'000;
    int tooSmall = 44, tooLarge = 45, basicTooSmall = 47;    // of a waiver: when there is no premium to waive
    Money mostBasic = Most;                                  // for a waiver
    int basicTooLarge = 0;
    Money ofBasic = 100;    // percent of the basic sum assured at most
    int aboveBasic = 81;
    bool exact = false;      // neither less than that
    int aboveAllowed = 0;    // than GetRiderMaxSA
    Money step = 25'000;     // 0: the plan's
    int notMultiple = 80;
    // Cover that the life has already
    std::vector<int> counted{termRider};    // of these riders
    bool byPolicy = false;                  // riders of the life's own policies and all in hand count; the rest isn't cut down to the step
    QString closed = "ML";                  // statuses of policies that don't count
    bool countsAccident = false;            // accident sums of policies count too

    // Ages at entry
    int youngest = 18, tooYoung = 52;
    Table<int> oldest{{{}, 50}};    // at entry, by term and premium paying term of the policy
    int tooOld = 53;
    bool byPlanAge = false;          // else youngest on the last, oldest on the nearest birthday
    YearsRule checkAge = nullptr;    // in place of these, as on a proposer's life

    YearsRule offeredTerm = nullptr, offeredPpt = nullptr;    // 0: can't be offered
    YearsRule checkTerm = nullptr, checkPpt = nullptr;
};

// The common rules of all riders.
std::vector<RiderRow> CommonRiders();

struct RiderTraits {
    std::vector<RiderRow> riders{};

    template<class Change> void ForRider(int no, Change change)    // every row of it
    {
        for (RiderRow& row : riders)
            if (row.no == no) change(row);
    }
};

}
