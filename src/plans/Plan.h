#pragma once
#include "plans/PlanTraits.h"
#include "plans/Policy.h"
#include "plans/Tariff.h"
#include "plans/Working.h"
#include <memory>
#include <set>

namespace plans {

struct Timeline;

struct Found {
    Money value;       // the sum assured; in unit-linked plans the premium
    Money achieved;    // what it yields
};
struct TCashFlow {
    int Year;
    QDate Date;
    Money Premium, Benefit;
};
struct IllustrationRow {
    Money payout, premium, death, secondDeath;
};
struct Growth {    // of a fund, in percent a year
    Money AnnualReturn;
    QDate FromDate, ToDate;
    QDate FirstUnpaid{};      // Of a policy that has units on FromDate: those of all premiums due before this day are among them.
    QDate StoppedOn{};        // The premium that falls due on this day wasn't paid, nor any later one.
    bool IsSteady = false;    // The price rises month by month, that of an account in its last policy year. Most others rise once a year.
};
struct FundPayment {
    QDate date;
    Money amount;
    bool isTopUp = false;
};
struct ChargeType {    // the columns of an illustration's table of charges
    enum { Mortality, Accident, Illness, Tax, Allocation, FlatFee, Admin, PolicyCharge, HospitalCash, Surgery, Guarantee, Fund };
};
struct JointClaim {    // whose death a policy on two lives pays for
    enum Kind { PrimaryThenSpouse = 1, Spouse, SpouseThenPrimary, Both };
};
struct HospitalBenefit {
    enum { IntensiveCare, Ward, DayCare, OtherSurgery } type;
    bool mostOfAYear;    // else of a day
};

// The calculations of one plan. Its `traits` say in what it differs; where data can't, a class of its own overrides a function.
// Where the comment of a function ends in a name, it is also known by that one.
// No function keeps anything between calls or changes what it is given. Those that show their steps write them to `working`.
class TDMPlan {
public:
    explicit TDMPlan(PlanTraits traits) : traits(std::move(traits)) {}
    virtual ~TDMPlan() = default;

    const PlanTraits traits;
    const tariff::InsurancePlan& Row() const { return PlanRow(traits.rowPlan); }
    int GetAge(QDate birthDate, QDate onDate) const;    // by the plan's birthday rule
    Money GetMultipleOf() const;                        // the step of sums assured

    // Premium.cpp
    virtual Money CalcPremiumWithWorking(const TPolicyDetail& policy, int year = 0, Working& working = NoWorking) const;    // one instalment
    Money CalcPremiumBreakup(const TPolicyDetail& policy, int fromYear, Money rate, Working& working = NoWorking) const;
    Money CalcPremiumWithoutRiders(const TPolicyDetail& policy, int year = 0) const;
    Money CalcBasicInstalment(const TPolicyDetail& policy) const;                     // of the sum assured alone: what values are worked out from
    Money InstalmentOf(const TPolicyDetail& policy) const;                            // the policy's own; that one where it has none
    Money PaidForRiders(const TPolicyDetail& policy) const;                           // the part of its premium that is for riders
    Money PaidForTheSum(const TPolicyDetail& policy) const;                           // the premium less riders and accident cover
    Money CalcPremiumWithoutDAB(const TPolicyDetail& policy, Money premium) const;    // after the accident cover has ended
    virtual std::vector<int> GetApplicableYearList() const;                           // policy years from which the tabular rate changes
    // Rates of the tariff and what changes them
    virtual Money GetBasicPremiumRate(const TPolicyDetail& policy, int age, int fromYear = 0) const;
    Money GetOccupationExtraRate(const TPolicyDetail& policy, int age, int fromYear = 0) const;
    Money CalcModeRebate(const QString& mode, Money rate) const;
    Money GetSARebate(const TPolicyDetail& policy, Money rate, int fromYear = 0) const;
    Money GetDABRate(const TPolicyDetail& policy, int age) const;
    int GetAccidentCoverEndAge(const TPolicyDetail& policy) const;
    int GetJointLifeAge(int age, int jointAge) const;
    bool IsServiceTaxApplicable(QDate date) const { return traits.serviceTax.Has(date); }
    Money GetPlanTaxPercent(int policyYear, int premiumPayingTerm, QDate date) const;
    static Money GetGSTRate(QDate onDate);    // on late fees, as a fraction
    int GetGraceDays(const QString& mode) const;

    // Limits.cpp
    std::vector<int> GetTermList(int age, QDate doc) const;
    virtual std::vector<int> GetEntryTermList(int age, int childAge, QDate doc) const;
    std::vector<int> GetPPTList(int age, int term, QDate doc) const;
    Years GetEntryAges() const;    // GetMinEntryAge, GetMaxEntryAge
    Money GetSAStep() const;
    virtual Money GetMinSA(const TPolicyDetail& policy) const;
    virtual std::optional<Money> GetSALimitForPremium(const TPolicyDetail& policy) const;    // none: no limit
    Money GetMinPremium(const QString& mode) const;
    Money GetPremiumStep(const QString& mode) const;    // GetMinTopUpByMode
    // Cover.cpp. otherCover: plan and accident sum of lines that are not stored yet
    Money GetMaxAccidentSA(const TPolicyDetail& policy, const std::vector<std::pair<int, Money>>& otherCover = {}) const;

    // Checks.cpp
    virtual Messages ValidatePolicy(const TPolicyDetail& policy) const;
    virtual int CheckSumAssured(const TPolicyDetail& policy) const;    // a message number; 0: no objection
    virtual int CheckMode(const TPolicyDetail& policy) const;
    int CheckModeForDOC(const TPolicyDetail& policy) const;
    virtual Messages GetPlanMessage(const TPolicyDetail& policy) const;
    const Refusal* FindEntryRefusal(const TPolicyDetail& policy) const;    // for the age of the life assured; none: he can be insured
    bool CheckEntryAge(const TPolicyDetail& policy) const;                 // throws with the plan's text, where it has one
    bool CheckPensionAge(const TPolicyDetail& policy, QStringList& messages) const;
    virtual bool IsModeAllowed(const TPolicyDetail& policy) const;
    virtual bool IsTermAllowed(const TPolicyDetail& policy, bool nonMedicalGeneral, bool standardAgeProof) const;

    // Search.cpp: the sum for an amount of money
    virtual Found CalcSAFromPremium(const TPolicyDetail& policy, Money premium, bool withAccident) const;
    virtual Found CalcSAForTargetAmount(const BenefitArgs& args, Money target) const;
    Money CalcPremiumAfterWithdrawals(const BenefitArgs& args) const;
    bool AreWithdrawalsCovered(const BenefitArgs& args) const;
    virtual Money CalcMaturitySA(const TPolicyDetail& policy, Money sum) const;                // the maturity sum of a policy sum: ConvertSAToPremium
    virtual Money CalcSAOfMaturitySA(const TPolicyDetail& policy, Money maturitySum) const;    // and back: ConvertPremiumToSA

    // Bonus.cpp
    virtual Money CalcAccruedBonus(const BenefitArgs& args, QDate bonusDate) const;
    virtual Money CalcVestedBonus(const BenefitArgs& args) const;
    virtual Money CalcInterimBonus(const BenefitArgs& args) const;
    virtual Money CalcFinalAdditionalBonus(const BenefitArgs& args) const;    // for args.Years
    virtual Money CalcGuaranteedAddition(const BenefitArgs& args, QDate upTo) const;
    virtual Money GetBonusRate(const TPolicyDetail& policy) const;       // ‰, the latest declared
    virtual Money GetInterimBonusRate(const BenefitArgs& args) const;    // ‰, of the running year
    virtual Money GetBonusRateAfterPPT(const TPolicyDetail&) const { return {}; }
    bool IsBonusVested(QDate doc, QDate onDate) const;
    virtual QDate BonusVestedTo(const BenefitArgs& args) const;    // none: no bonus has vested
    Money GetIllustrationRate(const BenefitArgs& args) const;      // ‰ of the illustration, or the one entered
    QString GetGuaranteedAdditionText(int term) const;
    // Loyalty.cpp
    virtual Money CalcLoyaltyAddition(const BenefitArgs& args) const;    // for args.Years
    void LoadLoyaltyDefaults(Assumptions& assumptions) const;
    void AddLoyaltyNote(const Assumptions& assumptions, QStringList& notes) const;
    void AddPlanNotes(QStringList& notes) const;
    // Vesting.cpp
    QDate GetBonusCalcDate(const TPolicyDetail& policy) const;    // when the risk starts
    QDate GetVestingDate(const TPolicyDetail& policy) const;      // none in most plans: GetMaturityDate
    int GetVestingAge(const TPolicyDetail& policy) const;
    // Whether the policy pays an annuity from vesting on, as pensions do.
    bool IsAnnuity() const { return traits.vesting.form == Vesting::EndOfTerm || traits.vesting.form == Vesting::Start; }
    int GetExtendedCoverYears(const TPolicyDetail& policy) const;    // after the term

    // Maturity.cpp
    virtual Money CalcMaturityValue(const BenefitArgs& args) const;      // or the payout due on the as-on date
    virtual Money CalcSurvivalBenefit(const BenefitArgs& args) const;    // all payouts up to it
    // The months after commencement in which the policy's payouts fall due, by the table SurvivalBenefit.
    std::set<int> FillSurvivalBenefitMonths(const TPolicyDetail& policy) const;

    // PaidUp.cpp, Surrender.cpp
    virtual Money CalcPaidUpValue(const BenefitArgs& args) const;
    bool IsSurrenderValueAcquired(const TPolicyDetail& policy) const;
    virtual Money CalcSurrenderValue(const BenefitArgs& args, Working& working = NoWorking) const;
    virtual Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working = NoWorking) const;
    virtual Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working = NoWorking) const;
    virtual Money GetSpecialSurrenderFactor(const TPolicyDetail& policy, QDate factorDate) const;    // percent
    Money GetGSVRate(const TPolicyDetail& policy) const;                                             // percent of the premiums
    Money GetGSVBonusRate(const TPolicyDetail& policy) const;                                        // and of the vested bonus

    // Death.cpp
    virtual Money CalcDeathClaimValue(const BenefitArgs& args) const;
    virtual Money CalcDeathClaimValueAlt(const BenefitArgs& args) const;            // the second figure of illustrations
    virtual Money CalcClaimValueOnDate(const BenefitArgs& args, int kind) const;    // of a JointClaim
    virtual Money GetBenefitSA(const TPolicyDetail& policy) const;
    Money GetBenefitSATotal(const TPolicyDetail& policy) const;

    // Loans.cpp
    virtual Money CalcLoanAmount(const BenefitArgs& args, Working& working = NoWorking) const;
    Money CalcLoanOn(const BenefitArgs& args, Money value) const;    // what is lent on such a surrender value
    Money GetLoanPercent(const TPolicyDetail& policy) const;
    Money GetLoanInterestRate(QDate loanDate) const;
    Dates GetLoanDates(const TPolicyDetail& policy) const;    // GetLoanFromDate, GetLoanToDate
    // What a deposit has left of a loan runs from the day of the deposit, but keeps the rate of the day on which the loan was granted.
    Money CalcLoanInterest(QDate doc, QDate loanDate, QDate firstUnpaidDue, QDate toDate, Money amount, QDate grantedOn = {}) const;
    static Money AddMonthlyInterest(Money amount, QDate fromDate, QDate toDate);    // 0.45 % a month

    // Revival.cpp, Backdating.cpp
    int CalcMonthsInArrears(const QString& mode, QDate dueDate, QDate onDate) const;
    Money GetRevivalInterestRate(QDate doc) const;
    Money CalcRevivalLateFee(const TPolicyDetail& policy, int count) const;    // for `count` instalments from the FUP on, paid on AsOnDate
    bool AllowsBackdating() const { return traits.backdating != Backdating::None; }
    static QDate EarliestBackdate(QDate proposed);    // at which a policy may begin that is proposed on a day
    int CalcBackdatingMonths(QDate fromDate, QDate toDate) const;
    QDate CalcSuggestedBackdate(const TPolicyDetail& policy) const;                    // DOC itself: no earlier one makes the holder younger
    int FindBackdatedTermAndPPT(const TPolicyDetail& policy, QDate backDate) const;    // the term to the same age and PPT; 0: none is valid
    Money CalcBackdatingInterest(const TPolicyDetail& policy) const;                   // up to AsOnDate

    // Schedules.cpp, Illustration.cpp
    std::vector<Money> FillPayoutSchedule(const BenefitArgs& args) const;    // by policy year, when the holder dies on AsOnDate
    std::vector<IllustrationRow> FillIllustrationSchedule(const BenefitArgs& args) const;
    // By instalment. pattern: how many are paid at once, "3,0,0,1"; empty or "0": each on its day.
    std::vector<Money> FillPremiumSchedule(const BenefitArgs& args, const QString& pattern) const;
    std::vector<TCashFlow> FillPlanSummary(const BenefitArgs& args) const;
    virtual Money CalcPlanSpecificValue(const BenefitArgs&) const { return {}; }

    // Riders.cpp, Waivers.cpp. The rider's life, term and sum stand in `rider`.
    virtual Money CalcRiderPremium(const TPolicyDetail& policy, const TRider& rider, Working& working = NoWorking) const;
    // Of a waiver the premium that it covers.
    virtual Money GetRiderMaxSA(const TPolicyDetail& policy, const TRider& rider) const;
    int GetRiderDefaultTerm(const TPolicyDetail& policy, const TRider& rider) const;    // 0: can't be offered
    int GetRiderDefaultPPT(const TPolicyDetail& policy, const TRider& rider) const;
    int CheckRiderSA(const TPolicyDetail& policy, const TRider& rider) const;
    // requireIllnessRider: a waiver for critical illness needs that rider on the policy.
    Messages ValidateRider(const TPolicyDetail& policy, const TRider& rider, bool requireIllnessRider = false) const;

    // Annuity.cpp
    virtual Money CalcAnnuityAmount(const BenefitArgs& args, Working& working = NoWorking) const;    // the purchase price
    virtual Money GetCashOptionRate(const TPolicyDetail& policy, int age, Money amount, bool isPremium) const;
    virtual Money CalcVestedAmount(const BenefitArgs&) const { return {}; }
    Money CalcAnnuityWithWorking(const BenefitArgs& args, Working& working = NoWorking) const;    // one instalment
    Money CalcAnnuityByMode(const TPolicyDetail& policy, Money price) const;
    Money GetAnnuityRate(const TPolicyDetail& policy, int age) const;
    Money GetAnnuityLargeSumIncentive(int deferment, const QString& annuityMode, Money price, QDate date) const;
    Money GetRateWithIncentive(const TPolicyDetail& policy, int age) const;    // GetAnnuityLargeSumRebate
    QDate GetGuaranteedYearsEnd(const TPolicyDetail& policy) const;            // CalcAnnuityInstalment
    static QDate AddModeMonths(const QString& annuityMode, QDate date);
    std::vector<std::pair<int, QString>> FillAnnuityOptionList(int vestingAge) const;
    QStringList FillAnnuityModeList(const TPolicyDetail& policy) const;    // mode letters
    int GetDefaultAnnuityOption() const;

    // FundPrice.cpp: look-ups. The account itself is in UnitLinkedPlan; other plans have none
    QString GetFundName(int fund) const;
    int GetDefaultFund() const;
    Money GetNAV(int fund) const;
    Money GetAnnualReturn(int fund) const;
    virtual Money ProjectUnits(const BenefitArgs&, const Growth&) const { return {}; }               // held on ToDate: ProjectFundValue
    virtual Money ProjectPrice(const BenefitArgs&, const Growth&) const { return {}; }               // of a unit on ToDate: ProjectFundGrowth
    Money PriceOn(const BenefitArgs& args, const Growth& growth) const;                              // the same, or a steady one
    virtual Money CalcUnitsAllocated(const BenefitArgs&, const FundPayment&) const { return {}; }    // that a premium or top-up buys
    virtual Money GetBidPrice(Money) const { return {}; }                                            // for which a unit of that NAV is sold
    // The charge of a ChargeType in the policy year that begins with the payment.
    virtual Money GetUnitCharge(const BenefitArgs&, int, const FundPayment&) const { return {}; }    // GetULIPMaturityAddition
    // What may be withdrawn on AsOnDate; none: nothing yet. The NAV is that of growth.FromDate.
    virtual std::optional<Money> GetWithdrawableAmount(const BenefitArgs&, const Growth&) const { return {}; }    // GetULIPSurrenderCharge
    virtual Money GetMaxTopUps(const BenefitArgs&) const { return {}; }             // of all together: GetFundValueAdjustment
    virtual bool IsPastLockIn(const BenefitArgs&, QDate) const { return false; }    // discontinued on that date
    virtual QDate GetLockInEndDate(const BenefitArgs&, QDate) const { return {}; }

    // Members.cpp
    Money GetIDBFromSA(Money sum) const;    // the daily benefit
    Money GetSAFromIDB(Money dailyBenefit) const;
    Money GetSAOfMembers(const TPolicyDetail& policy) const;    // GetProposerPremiumPart
    virtual Messages ValidateMembers(const TPolicyDetail&) const { return {}; }
    // What a member gets in the policy year of the as-on date: for days in hospital, and for an operation by its group.
    Money CalcHospitalBenefit(const TPolicyDetail& policy, const THolderDetail& member, const HospitalBenefit& benefit) const;    // CalcHealthCharge
    Money CalcOperationBenefit(const TPolicyDetail& policy, const THolderDetail& member, int group) const;                        // CalcHealthChargeB

    // By policy year, when an illness is found at stage 1 or 2.
    virtual std::vector<TCashFlow> FillBenefitTable(const TPolicyDetail&, int, QDate) const { return {}; }

protected:
    bool IsCovered(const TPolicyDetail& policy, const THolderDetail& member, bool forSurgery) const;
    const tariff::BasicPremium* RateRow(const TPolicyDetail& policy, int age, int term, int fromYear = 0) const;
    // What a check looks at (none: not known), and what it is compared with.
    std::optional<Money> ValueOf(Of what, const TPolicyDetail& policy) const;
    Money LimitOf(const Amount& limit, const TPolicyDetail& policy) const;
    bool Objects(Of what, Is test, const Amount& limit, const TPolicyDetail& policy) const;
    int FirstHit(const Checks& checks, const TPolicyDetail& policy, const QString& mode) const;
    const RiderRow* Rider(int no, QDate doc) const;    // none: the plan knows no such rider
    std::optional<Money> GetRiderRate(const TPolicyDetail& policy, const TRider& rider, const RiderRow& row) const;
    void AddPolicyLine(const TPolicyDetail& policy, Working& working) const;    // plan, term, sum and mode, before a breakup
    Money AddAccidentCover(const TPolicyDetail& policy, int age, Money annual, Working& working) const;    // to a yearly premium
    QString FactorTable(const QString& table, const TPolicyDetail& policy) const;                          // the form of "1" or "2" that holds for it
    // Of pensions: the price at vesting, and what it earns until then.
    Money PurchasePrice(const BenefitArgs& args) const;
    int VestingAgeOf(const TPolicyDetail& policy) const;
    Money EarnedAtVesting(const BenefitArgs& args, Money price, Working& working = NoWorking) const;
    Money CashOption(const BenefitArgs& args, Working& working = NoWorking) const;    // both
    Money CalcAnnuityDue(const BenefitArgs& args) const;                              // on the as-on date, after vesting
    Money CalcPriceBack(const BenefitArgs& args) const;                               // on death after vesting
    // What is left of an amount that the policy was to pay: its share once it is paid up, nothing once it lapsed.
    Money ShareKept(const TPolicyDetail& policy, const Timeline& t, Money amount) const;
    std::vector<Flow> PayoutsReceived(const BenefitArgs& args) const;
    Money PaidUpBeforePayouts(const BenefitArgs& args) const;
    Money CalcCoverAfterTerm(const BenefitArgs& args, const Timeline& t) const;
    Money MaturitySumRate(const TPolicyDetail& policy) const;
    // The two parts of a guaranteed value.
    Money CalcGuaranteedPremiums(const BenefitArgs& args, const Timeline& t, Working& working = NoWorking) const;
    Money CalcCashValueOfBonus(const BenefitArgs& args, const Timeline& t, Working& working = NoWorking) const;
    virtual Money PriceForPremium(const TPolicyDetail& policy, int age) const;
    // GetCashOptionRate from the plan's rows, on top of a basic rate
    Money RateOfBand(const TPolicyDetail& policy, int age, Money amount, bool isPremium, Money basic = 0) const;
    Money CalcPremiumsBack(const BenefitArgs& args, const Timeline& t) const;

private:
    Money DailyBenefit(const TPolicyDetail& policy, const THolderDetail& member) const;
    int BonusTerm(const TPolicyDetail& policy, QDate upTo) const;
    int YearsBeforeRisk(const TPolicyDetail& policy) const;
    int AdditionMonths(const BenefitArgs& args, QDate upTo) const;
    Money GrowthOfPremiums(const BenefitArgs& args, Money rate) const;
    const Payout* DuePayout(const BenefitArgs& args, const Timeline& t) const;
    Money CalcPaidUpSum(const BenefitArgs& args) const;
    bool HasGSVRates() const;
    Money LoyaltyShare(const BenefitArgs& args, const Timeline& t, Money value) const;
    Money SumForPremium(const TPolicyDetail& policy, Money premium) const;    // of plans sold by the maturity sum
    std::optional<Found> ApproachMaturitySum(BenefitArgs tried, Money target) const;
    Money CalcSumOnDeath(const BenefitArgs& args, const Timeline& t, Money premium) const;
    Money CalcDeathAdditions(const BenefitArgs& args, const Timeline& t, const Death& rule) const;
    Money ValueForLoan(const BenefitArgs& args, Working& working) const;
    int AgeIfBegunOn(const TPolicyDetail& policy, QDate date) const;
    static BenefitArgs AtAnniversary(const BenefitArgs& args, int year);
    std::vector<Money> YearlyPayouts(const BenefitArgs& args) const;
    std::vector<Money> IncomeAfterDeath(const BenefitArgs& args) const;
    std::vector<Money> YearlyBenefits(const BenefitArgs& args) const;
    Money InstalmentOfYear(const BenefitArgs& args, int year, QDate paidOn) const;
    Money AnnuityOfYear(const BenefitArgs& args, QDate begins) const;
    RiderYears YearsOf(const TPolicyDetail& policy, const TRider& rider) const;
    Money RiderStep(const RiderRow& row) const;
    int CheckRiderAge(const TPolicyDetail& policy, const RiderRow& row, const RiderYears& years) const;
    Money CalcWaiverPremium(const TPolicyDetail& policy, const TRider& rider, const RiderRow& row, Working& working) const;
    Money CalcWaivedPremium(const TPolicyDetail& policy, const TRider& rider) const;
    Money PriceForAnnuity(const BenefitArgs& args, int age) const;
    std::span<const tariff::BasicPremiumAnnuity> AnnuityRows(int vestingAge, int option) const;
    Money AnnuityRate(const TPolicyDetail& policy, int vestingAge, int deferment) const;
    std::vector<int> Offered(const Offers& offers, int age, int term, QDate doc) const;    // term 0: the terms themselves
};

// The module of a plan, one for all who ask, since modules keep nothing; none for a number without one.
const TDMPlan* FindPlan(int planNo);
// A new one.
std::unique_ptr<TDMPlan> MakePlan(int planNo);
// The plan's table of premiums is loaded. A new database has none, or a few samples.
bool HasRates(const TDMPlan& plan);
bool HasAnnuityRates(const TDMPlan& plan);
// What a list lacks because the tariff isn't loaded says nothing about what the plan allows.
bool IsKnown(const TDMPlan& plan, const Offers& list);
// What becomes of its unpaid policies; a number without a module goes by the rule of most plans.
const Standing& StandingOf(int planNo);
// The plans whose traits meet a condition.
std::vector<int> PlansWhere(const std::function<bool(const PlanTraits&)>& holds);
QString SqlOfPlansWhere(const std::function<bool(const PlanTraits&)>& holds);    // as a list of their keys: "(814, 815)"
QString PlansOfferedIn(PlanLists list);                                          // as a condition on InsurancePlan

}
