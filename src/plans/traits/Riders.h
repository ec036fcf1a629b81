#pragma once
#include "plans/Check.h"
#include <optional>

namespace plans {

// One rider as data: the rules are the same for all. A plan changes members of its copy; the start values are the Term Rider's.
struct RiderRow {
    enum Kind { OwnSum, PremiumWaiver, IllnessWaiver };    // a waiver covers the yearly premium instead of a sum
    enum Life { Holder, Proposer };
    int no = 1;    // Rider.RiderInternalNo
    Kind kind = OwnSum;
    Life life = Holder;                                                                // whose age sets the rate
    QString title = "Term Rider (", instalmentTitle = " Term Rider As per mode : ";    // of its working lines
    Dates offered = Always;                                                            // commencement dates; outside them ValidateRider says 83

    // Rate
    int ratePlan = 2;                    // whose rates; 0: those that hold for every plan
    bool byTerm = true, byPpt = true;    // else the rows are found without
    bool femaleRate = false;
    std::optional<Money> fixedRate{};    // ‰ in place of the tariff's
    bool planModeRebate = false;         // the plan's own CalcModeRebate
    Rates modeRebate{}, sumRebate{};     // percent of the rate by mode; ‰ by mode and rider sum

    // Limits
    int entryAge = 18, endAge = 60;       // youngest at entry, oldest at the end
    Table<int> mostEntryAge{{{}, 50}};    // by term and premium paying term
    Money least = 1'00'000, most = 25'00'000;
    Rates ofSum{{{}, 100}}, step{{{}, 25'000}};    // at most percent of the sum assured, cut down to the step; by date
    std::vector<int> counted{1};                   // the riders whose cover in hand counts; none listed: all
    QString statusesLeftOut = "ML";                // policies whose cover doesn't count
    bool countsAccident = false;                   // the policies' accident sums count too
    int coverEndAge = 18;                          // of the child whose premiums are waived; 0: premiums are waived for the whole paying term

    // The four checks of ValidateRider, in this order. Ages are those of the life covered; count is the rider term.
    Checks ageChecks{}, termChecks{}, pptChecks{}, sumChecks{};
    Table<int> offeredTerm{};    // GetRiderDefaultTerm, where it isn't the policy's term
};

struct RiderTraits {
    std::vector<RiderRow> riders{};
};

}
