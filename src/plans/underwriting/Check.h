#pragma once
#include "plans/When.h"
#include <QString>

namespace plans {

// Everything that objects is a list of checks; the first hit answers. A check of an age passes while no birth date is known, but for
// BelowOrUnknown.

enum class Of {
    SumAssured,
    MaturitySum,
    AccidentAmount,
    Premium,
    AnnualPremium,
    Annuity,
    Term,
    Ppt,
    LastBirthday,    // the holder's age at commencement
    NearestBirthday,
    PlanBirthday,    // by the plan's own rule
    EndAge,          // that and the term
    DaysOld,
    VestingAge,
    Deferment,
    DaysSinceLaunch,    // of the plan
    SumOfSisters        // of the holder's policies of the plans in `sisters`, with this sum
};
enum class Is { Below, BelowOrUnknown, Above, NotMultiple, Different, Equal };
enum class Base {
    Rupees,
    PlanMinSA,
    PlanMaxSA,
    PlanStep,
    PlanMinVestingAge,
    PlanMaxVestingAge,
    RupeesOrPlanMinSA,    // the larger of both
    Premium,
    AnnualPremium,
    MembersSum,    // what the members have together
    AnnualTimesTerm,
    AnnualTimesTermPlus1
};
struct Amount {
    Money value{};    // times what `of` says
    Base of = Base::Rupees;
    Money raisedTo{}, cutTo{};    // to the next multiple above, or below
};

struct Check {
    int message;    // the number in table Underwritting
    Of what;
    Is test;
    Amount limit{};
    When when{};
};
using Checks = std::vector<Check>;
using Messages = std::vector<int>;         // message numbers, in the order of their checks
QString Join(const Messages& messages);    // "5,107"

// A check that objects in words; without a text it only says no. %1 and %2 are the plan row's least and highest vesting age.
struct Refusal {
    QString text;
    Of what;
    Is test;
    Amount limit{};
    When when{};
};

// ValidatePolicy goes through groups, each of which adds one number at most.
enum class Ask { Lines, LinesOfAnnuity, Sum, Mode, AnnuityMode, Members };    // LinesOfAnnuity: by the annuity mode
struct Group {
    Ask ask = Ask::Lines;
    Checks lines{};
    bool onlyIfClean = false;    // asked only while nothing has objected
};

}
