#pragma once
#include "plans/RiderNo.h"
#include "plans/When.h"
#include <QString>

namespace plans {

// The years of a rider beside those of its policy, and the ages at commencement.
struct RiderYears {
    int policyTerm = 0, policyPpt = 0;
    int term = 0, ppt = 0;                                 // the rider's own
    int age = 0, lastBirthday = 0, nearestBirthday = 0;    // Of the life covered; `age` goes by the plan's rule.
    int proposerAge = 0;                                   // On the nearest birthday, but 18 from the 18th birthday on only.
    Modes mode = OtherMode;
};
using YearsRule = int (*)(const RiderYears&);    // Gives years or a message number. RiderYears.h has the common ones.

// One rider as data: the rules are the same for all. The start values are the Term Rider's.
struct RiderRow {
    enum Kind { OwnSum, PremiumWaiver, IllnessWaiver };    // A waiver covers the yearly premium, not a sum.
    int no = termRider;                                    // Rider.RiderInternalNo
    Kind kind = OwnSum;
    Dates doc = Always;            // The row speaks of these commencement dates: a rider may have several rows.
    Dates offered = Always;        // On other dates ValidateRider gives 83.
    bool ifPlanOffers = true;      // The plan row must have the Term Rider, and not that of children.
    QString lives{};               // These relationships may have it, others give 239. Where it is empty, all may.
    bool withTermRider = false;    // Without a Term Rider on the same life it gives 243.

    // Premium: ‰ of the rider's sum, percent of a waived premium
    QString title = "Term Rider (", instalmentTitle = " Term Rider As per mode : ";    // of its working lines
    int ratePlan = 2;                                                                  // The plan whose rates are read. 0: those for every plan.
    Rates rate{};                                                                      // By age and rider term, in place of the tariff's.
    Dates anyPpt = Never;       // For these commencement dates rates don't depend on the premium paying term.
    bool byAgeAlone = false;    // Rates depend on the nearest birthday only.
    bool femaleRate = false;
    bool quietWithoutRate = false;    // Without a rate it has no working lines.
    bool planModeRebate = false;      // The plan's own CalcModeRebate holds, not `modeRebate`.
    bool rebateInRate = false;        // The first line shows the rate after it.
    Rates modeRebate{};               // percent of the rate
    Rates sumRebate{};                // ‰ of the rider's sum

    // Sum. A message of 0 leaves its check out.
    Money least = 1'00'000, most = 25'00'000, leastBasic = 1'00'000;
    int tooSmall = 44, tooLarge = 45, basicTooSmall = 47;    // Of a waiver, the last one says that there is no premium to waive.
    Money mostBasic = Most;                                  // for a waiver
    int basicTooLarge = 0;
    Money ofBasic = 100;    // So many percent of the basic sum assured at most.
    int aboveBasic = 81;
    bool exact = false;      // It must be just that.
    int aboveAllowed = 0;    // For more than GetRiderMaxSA. Without it, what a life has elsewhere counts for `tooLarge`.
    Money step = 25'000;     // 0: The plan's own holds.
    int notMultiple = 80;
    // Cover that the life has already.
    std::vector<int> counted{termRider};    // Sums of these riders count.
    // The riders of its own policies count, whomever they cover, and the rest isn't cut down to the step.
    bool byPolicy = false;
    QString closed = "MLS";         // Policies of these statuses don't count.
    bool countsAccident = false;    // Accident sums of policies count too.

    // Ages at entry
    int youngest = 18, tooYoung = 52;
    Table<int> oldest{{{}, 50}};    // By term and premium paying term of the policy.
    int tooOld = 53;
    bool byPlanAge = false;          // Else the youngest go by the last birthday, the oldest by the nearest.
    YearsRule checkAge = nullptr;    // In place of these, as on a proposer's life.

    YearsRule offeredTerm = nullptr, offeredPpt = nullptr;    // 0: It can't be offered.
    YearsRule checkTerm = nullptr, checkPpt = nullptr;
};

// The common rules of all riders.
std::vector<RiderRow> CommonRiders();

struct RiderTraits {
    std::vector<RiderRow> riders{};

    // Changes every row of a rider.
    template<class Change> void ForRider(int no, Change change)
    {
        for (RiderRow& row : riders)
            if (row.no == no) change(row);
    }
};

}
