#pragma once
#include "plans/Plan.h"

namespace plans {

// The end of the grace that a table gives after the first unpaid premium; none: it gives none.
QDate GraceEnd(const Table<Grace>& table, const BenefitArgs& args);

// Premiums buy units of a fund, charges cancel them month by month. Its traits start from UnitLinked(n).
class UnitLinkedPlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;

    // UnitAccount.cpp. args.NAV is the price of a unit at commencement, or on growth.FromDate.
    Money ProjectUnits(const BenefitArgs& args, const Growth& growth) const override;
    Money ProjectPrice(const BenefitArgs& args, const Growth& growth) const override;
    Money CalcUnitsAllocated(const BenefitArgs& args, const FundPayment& payment) const override;
    Money GetBidPrice(Money nav) const override { return nav; }
    Money GetMaxTopUps(const BenefitArgs& args) const override;
    bool IsPastLockIn(const BenefitArgs& args, QDate date) const override;
    QDate GetLockInEndDate(const BenefitArgs& args, QDate date) const override;

    // UnitCharges.cpp
    Money GetUnitCharge(const BenefitArgs& args, int type, const FundPayment& payment) const override;

    // UnitLinkedSearch.cpp
    Found CalcSAFromPremium(const TPolicyDetail& policy, Money premium, bool withAccident) const override;
    Found CalcSAForTargetAmount(const BenefitArgs& args, Money target) const override;

    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const override;    // what the holder chose to pay
    Money CalcMaturityValue(const BenefitArgs& args) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    Money CalcPaidUpValue(const BenefitArgs& args) const override;
    Money CalcSurrenderValue(const BenefitArgs& args, Working& working) const override;
    std::optional<Money> GetWithdrawableAmount(const BenefitArgs& args, const Growth& growth) const override;

protected:
    struct Charges {    // of a month, or added up for a year
        Money admin, accident, illness, fund, guarantee, mortality;
    };

    // UnitAccount.cpp
    virtual Money GetAllocationRate(const BenefitArgs& args, const FundPayment& payment) const;    // percent that buys units
    virtual Money InstalmentOn(const BenefitArgs& args, QDate) const { return args.Premium; }
    Money CalcAllocationCharge(const BenefitArgs& args, const FundPayment& payment) const;
    bool IsLapsed(const BenefitArgs& args, QDate date) const { return HasLapsed(traits.unit.lapse, args, date); }
    bool HasEnded(const BenefitArgs& args, QDate date) const { return traits.unit.account != Unit::GoesOn && IsPastLockIn(args, date); }
    static int PremiumsPaid(const BenefitArgs& args, QDate before);    // how many
    static Money PremiumsToCome(const BenefitArgs& args);              // Those that were missed aren't: their grace is over.

    // UnitCharges.cpp
    virtual Money CalcMonthCharges(const BenefitArgs& args, QDate month) const;    // with tax, on args.Units at args.NAV
    virtual Money AdminCharge(const BenefitArgs& args, int year) const;            // of a month
    virtual Charges YearCharges(const BenefitArgs& args, QDate start) const;
    virtual Money YearAdminCharge(const BenefitArgs& args, QDate start) const;
    // A month's, for a life on the sum assured or on what a fund doesn't cover of it and of the other charges.
    virtual Money MortalityCharge(const BenefitArgs& args, QDate date, Money fund, Money otherCharges) const;
    Money FundCharge(const BenefitArgs& args) const;    // percent a year
    static Money WithTax(Money charge, QDate date);
    std::vector<QDate> ListedMonths(const BenefitArgs& args, QDate start, Unit::Months which) const;    // of the year that begins then

    Money CalcValueToWithdraw(const BenefitArgs& args, const Growth& growth) const;
    Money FundLessCharge(const BenefitArgs& args) const;    // what a surrender brings, whether it can be paid out yet or not

private:
    class Account;
    static bool HasLapsed(const Table<Grace>& grace, const BenefitArgs& args, QDate date);
    static Money RecentWithdrawals(const BenefitArgs& args, QDate date);
    Money SurrenderedPercent(const BenefitArgs& args, QDate date, QDate paidTo) const;
    double GrownAdminCharge(const BenefitArgs& args, int year) const;
    int ChargedAge(const BenefitArgs& args, int year) const;
    Charges RiderCharges(const BenefitArgs& args, int year) const;
    Money SetUpCharge(const BenefitArgs& args, int year) const;
    Money PolicyCharge(const BenefitArgs& args, int year) const;
    Money SecondAllocationCharge(const BenefitArgs& args, int year) const;
    Money AnniversaryCharges(const BenefitArgs& args, int year) const;
    Money YearMortalityCharge(const BenefitArgs& args, QDate start, const Charges& others) const;
    Money YearTax(const BenefitArgs& args, QDate start) const;
};

}
