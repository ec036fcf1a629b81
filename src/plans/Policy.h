#pragma once
#include "plans/RiderNo.h"
#include "plans/When.h"
#include <QString>
#include <optional>

namespace plans {

// What every plan rule is told. No rule changes it or looks up a life: LoadLives fills in what the keys stand for.

struct TRider {
    int HolderInternalNo = 0;    // the life it covers
    int RiderInternalNo = 0;
    int RiderTerm = 0, RiderPremiumPayingTerm = 0;
    Money RiderSumAssured{}, RiderPremium{};    // of a waiver: the yearly premium that it waives
    QDate HolderBirthDate{};
    QString HolderSex{};
};

struct THolderDetail {    // one of several insured members
    int HolderInternalNo = 0;
    QDate BirthDate{};
    QString Relationship{};    // P principal, S spouse, C child, L parent or parent-in-law
    Money SumAssured{};
    QString Sex{}, Name{};
};

struct TSBPostpone {    // a survival benefit taken later
    QDate Date{};       // when it fell due
    int Year = 0;       // its policy year
    int YearsLater = 0;
};

struct HeldPolicy {    // one that the holder has already
    int PlanInternalNo = 0;
    Money SumAssured{}, AccidentAmount{};
    bool Ended = false;    // It covers nobody any more.
};

struct Flow {    // a premium, a payout, a top-up, a withdrawal or a fund's price on its date
    QDate Date{};
    Money Amount{};
};

struct PremiumParts {                     // of one instalment without its riders
    Money WithAccident{}, ForTheSum{};    // with the accident cover, and without
};

struct FormerPremiums {    // of a stored policy, on terms that a conversion has changed
    struct Premium : PremiumParts {
        QDate Date{};
    };
    std::vector<Premium> Paid{};
    QDate Until{};              // They fell due before this day.
    PremiumParts Present{};     // One on the present terms, to compare them with.
    bool RestAtOnce = false;    // A single premium has taken the place of all that were to come.
};

struct TPolicyDetail {
    int StoredKey = 0;    // of a policy on record: a limit on all that a life has doesn't count it beside itself
    int PlanInternalNo = 0;
    int HolderInternalNo = 0, JointHolderInternalNo = 0, ProposerInternalNo = 0;
    QDate HolderBirthDate{}, JointHolderBirthDate{}, ProposerBirthDate{};
    QString HolderSex = "M";
    QDate DOC{}, AsOnDate{}, FUP{};    // commencement, the day of the calculation, first unpaid premium
    QDate ShiftedDue{};                // of a stored policy: a due date, if a change of mode left these between the anniversaries
    int Term = 0, PremiumPayingTerm = 0;
    QString Mode{};    // Y H Q M S E P
    Money SumAssured{}, AccidentAmount{};
    Money Premium{};      // one instalment; 0: to be worked out
    Money Premium2{};     // the one from the second rate period on, in plans whose premium changes
    int ClassType = 0;    // occupation class, 0 to 10
    int CancerCoverOption = 0;
    Money SurvivalBenefitOption{};
    int NomineeAge = 0;    // or a dependant's
    int FundInternalNo = 0;
    int StopPremiumPayment = 0;    // the year after which premiums stop
    FormerPremiums Former{};
    // Pensions
    QString AnnuityMode{};
    Money Annuity{};    // one instalment
    int AnnuityOptionInternalNo = 0;
    int MaturityAge = 0;    // the age at vesting
    Money NCO{};            // the purchase price, where it is known
    bool CashOption = false;
    // A benefit paid in instalments: over so many years; below 2 at once
    int InstallmentPeriod = 0;
    QString InstallmentMode{};

    std::vector<TRider> Riders{};
    std::vector<TRider> RidersInHand{};    // on the document's other lines: a limit on all that a life has counts them
    std::vector<THolderDetail> Members{};
    std::vector<TSBPostpone> SBPostpones{};
    std::optional<std::vector<HeldPolicy>> Held{};    // none: a limit that counts them reads them itself
};
// Reads birth dates, sex and names of all lives of a policy from their Member rows.
void LoadLives(TPolicyDetail& policy);
// The holder's other stored policies. A search over many plans reads them once, into `Held`.
std::vector<HeldPolicy> HeldPolicies(const TPolicyDetail& policy);
// The sums that a life has of these riders on the document's other lines.
Money SumInHand(const TPolicyDetail& policy, int life, const std::vector<int>& riders);
// The policy on its first life alone, without riders, accident cover and occupation class.
TPolicyDetail Bare(const TPolicyDetail& policy);
// The first unpaid premium; once all are paid, the end of premiums.
QDate UnpaidFrom(const TPolicyDetail& policy);
// The same to count years and months by: a short month cuts the day of all later dues, but not the time that they pay for.
QDate PaidTo(const TPolicyDetail& policy);
QDate OnFullDay(QDate commencement, QDate due);
// Tells a stored policy where its dues lie, by the first unpaid one.
void FindShiftedDue(TPolicyDetail& policy, QDate firstUnpaid);
// The first premium that falls due after a date.
QDate NextDue(const TPolicyDetail& policy, QDate date);
// The last one of all, since they go on from the FUP.
QDate LastDue(const TPolicyDetail& policy);
// The premiums that have fallen due before a date, and the months that they pay for. Where the dues are shifted, what was paid until the
// first of them is a part of a premium: 4.25. A single premium for the rest counts as so many of those in whose place it came.
Money CountPremiums(const TPolicyDetail& policy, QDate before);
int MonthsPaid(const TPolicyDetail& policy, QDate before);
// So much of an amount as the premiums paid are of all premiums.
Money PaidShare(const TPolicyDetail& policy, Money amount);
// What the tables of a plan are asked with; a rule sets what else its table speaks of.
Facts FactsOf(const TPolicyDetail& policy, int age);

// The first premiums, each on its day, for rules that give back what was paid. Of 4.25 the last is a quarter of one. Those on former terms are as
// much dearer or cheaper than `premium` as they were than today's: for the sum alone, or `withCovers`, if that holds the price of accident cover.
std::vector<Flow> FirstPremiums(const TPolicyDetail& policy, Money count, Money premium, bool withCovers = false);
Money SumOfFirst(const TPolicyDetail& policy, Money count, Money premium, bool withCovers = false);

// What the figures of the future rest on.
struct Assumptions {
    enum Basis { At4Percent, At8Percent, Declared };    // Declared: declared rates, or those entered
    Basis IllustrationBasis = Declared;
    Money BonusRate{}, BonusIncreaseRate{}, BonusRateAfterPPT{};    // ‰ of the sum assured
    Money LoyaltyRate{};                                            // ‰, or percent with basis P
    QString LoyaltyBasis{};            // S once, Y yearly on the sum assured; M, N the same on the maturity sum; P on premiums
    bool HasLoyaltyAddition = true;    // false: reports leave it out
    std::vector<Flow> TopUps{}, Withdrawals{}, NAVHistory{};
};

// What a benefit is worked out from: BenefitArgs{policy, assumptions}.
struct BenefitArgs : TPolicyDetail, Assumptions {
    Money Units{}, NAV{};               // of the fund; units have three decimals
    std::vector<Flow> Instalments{};    // the paid ones of a stored unit-linked policy whose terms have changed; none: all were as today's
    bool NoInterimBonus = false;        // Only whole years earn bonus and additions, as for loans.
    bool OnDeath = false;
    bool IgnoreSALimits = false;    // for a part of the sum assured, which may be smaller than a policy
    Money Requested{};              // of a partial withdrawal; 0: as much as is allowed
    int Years = 0;                  // policy years that count, where a rule is asked for them
};

}
