#pragma once
#include "plans/traits/Annuity.h"
#include "plans/traits/Bonus.h"
#include "plans/traits/Death.h"
#include "plans/traits/Limits.h"
#include "plans/traits/Lists.h"
#include "plans/traits/Members.h"
#include "plans/traits/Premium.h"
#include "plans/traits/Riders.h"
#include "plans/traits/Standing.h"
#include "plans/traits/Unit.h"
#include "plans/traits/Values.h"

namespace plans {

// What only the entry screens and presentations ask.
struct Switches {
    bool FAnnuityRatesByAge = true;            // annuity rates depend on the age
    bool FUsesRatePeriods = false;             // the tabular rate changes with the policy year
    bool FWithdrawalsReduceSA = false;         // planned withdrawals reduce the sum assured, and so the premium
    bool FTargetIsSurrenderValue = false;      // a target amount is met by the surrender value, not at maturity
    bool FNeedsDependantAge = false;           // the age of a dependant is asked for
    bool FMultiMember = false;                 // several members are insured
    bool FMemberDailyBenefit = false;          // each with a sum and a daily benefit of his own
    bool FOffersClassExtra = false;            // the occupation class can be chosen
    bool FQuotedByMaturitySA = false;          // the user enters the maturity sum
    bool FMaturityAmountMarked = false;        // the maturity amount holds for yearly premiums only
    bool FSurrenderOnPurchasePrice = false;    // the sum assured is the purchase price
    bool FAccruedBonusRule = false;            // after the premium paying term the bonus has its own rate
    bool FReadsIllustrationBonus = false;      // the user may choose the illustrated bonus
    bool FAccidentUpToTwiceSA = false;         // else the accident sum is the sum assured at most
    bool FAgeBasisForMinors = false;           // the plan's birthday rule holds for minors too
    bool FNoSABreakup = false;                 // presentations leave the break-up of the sum out
    bool FNoRiders = false;                    // riders go when the sum assured is cleared
    bool FVestingByAge = false;                // the annuity starts at the end of the lock-in
    bool FAllowsSBPostpone = false;            // survival benefits may be taken later
    bool FHasBenefitIllustration = false;
    bool FForPolicyHolders = false;       // only who has a policy already may take it
    bool FIncomeAfterMaturity = false;    // what it pays after its maturity is shown as an annuity
    bool FRatesByTwoAges = false;         // the child's and the proposer's
    bool FPremiumIsChosen = false;        // by the client, so that there is no table of premiums
    bool FShortGraceAtHome = false;       // the home page gives each premium the grace of a monthly one
};

// One plan as data. Fields name the operation that they answer where screens know it by that name.
struct PlanTraits : PremiumTraits,
                    LimitTraits,
                    BonusTraits,
                    ValueTraits,
                    DeathTraits,
                    AnnuityTraits,
                    UnitTraits,
                    RiderTraits,
                    MemberTraits,
                    ListTraits {
    int planNo = 0;
    int rowPlan = 0;    // whose plan row and loyalty rates
    Switches switches{};
    Standing standing{};
    bool hasSum = true;             // HasSumAssured
    bool sumFromMaturity = true;    // AllowsSAFromMaturityAmount
    bool advance = false;           // AllowsAdvanceInstalments
    bool variant = false;           // GetPlanVariantFlag: a conversion may choose another plan
    MaturitySum maturitySum{};
};

// Where every plan starts from: the common rules of the older plans, of those sold from 2014 on, of those that only pay at death
// or for treatment, of pensions and of unit-linked plans.
PlanTraits Traditional(int planNo);
PlanTraits From2014(int planNo);
PlanTraits Protection(int planNo);
PlanTraits Treatment(int planNo);
PlanTraits Annuity(int planNo);
PlanTraits UnitLinked(int planNo);
PlanTraits LinkedPension(int planNo);
// The same rules for another plan, which reads rows of its own where the first one does.
PlanTraits Sister(PlanTraits of, int planNo);

}
