#pragma once
#include "plans/Plan.h"

namespace plans {

// At vesting the holder takes cash, or gets it because he had stopped paying. He has no annuity then, and nothing comes back on his death.
bool VestsInCash(const TDMPlan& plan, const BenefitArgs& args);

// Whether what was paid at vesting is the part of the price that can be taken in cash, a third at most, or a first instalment. The annuity goes on.
bool LeavesPension(const TDMPlan& plan, BenefitArgs args, Money paid);

// One instalment of the annuity on the as-on date. What stands on the paper of a stored policy holds, whatever the tariff says today.
Money InstalmentDue(const TDMPlan& plan, const BenefitArgs& args);
// The same of an annuity whose first instalment is known: some options rise each year.
Money RisenTo(const TDMPlan& plan, const BenefitArgs& args, Money first);

// The part of a pension, in percent, that goes on for the spouse when its holder has died. The plans' figures count what he gets himself.
Money ShareOfSpouse(int annuityOption);
// The price of such a pension comes back to the heirs of the one who dies last.
bool PaysPriceOfCouple(const TDMPlan& plan, int annuityOption);

// A pension: premiums build up a purchase price, which buys an annuity at the vesting age. Its traits start from Annuity(n).
class TdmAnnuityPlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;
    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const override;
    Money CalcMaturityValue(const BenefitArgs& args) const override;
    Money CalcPaidUpValue(const BenefitArgs& args) const override;
    Money CalcVestedBonus(const BenefitArgs& args) const override;
    Money CalcInterimBonus(const BenefitArgs& args) const override;
    Money CalcGuaranteedAddition(const BenefitArgs& args, QDate upTo) const override;
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    Money CalcVestedAmount(const BenefitArgs& args) const override;

protected:
    BenefitArgs WithPrice(BenefitArgs args) const;    // Without a sum assured on record, it is what the premium has bought.
    BenefitArgs Earning(const BenefitArgs& args) const;
    virtual Money CalcPriceSoFar(const BenefitArgs& args) const;                  // what death before vesting pays, if no sum is insured
    Money PriceAfter(const BenefitArgs& args, int years, int deferment) const;    // of premiums for so many years
    static Money TermRiderCover(const TPolicyDetail& policy, int years);
};

}
