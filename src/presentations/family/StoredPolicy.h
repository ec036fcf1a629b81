#pragma once
#include "ledger/Waivers.h"
#include "worth/PaidToHeirs.h"
#include "worth/PolicyOverTime.h"
#include <map>

// What the book holds about a family, a member or one policy: for the window "Family at a glance" and the family's policy presentation.
//
//     ReadPolicies -> BuildPolicyDetail -> BuildPolicySummary, BuildReturns, BuildPremiumDue, BuildRiskCover
//                                          BuildReturns + BuildPremiumDue -> BuildCashFlow
namespace family {

struct Selection {
    enum Kind { Family, Member, Policy };    // These are also the levels of the window's tree.
    Kind kind = Family;
    int key = 0;

    // The condition on the holder h and the policy p. It takes the key as :key.
    QString Condition() const;
};

// A stored policy of any status, with everything that its figures are worked out from.
struct StoredPolicy : PolicyOverTime {
    StoredPolicy(Row policy, const PolicyParts& parts);

    int key;
    QString policyNo, holder, jointHolder, planNo, planName, nominee, taxBenefitTo, branchNo;
    QString taxpayer;    // Whose tax its premiums lower, by his member's name; `holder` is the name for paper.
    bool ecs;
    bool heldJointly = false;    // The selected member is only its joint holder.
    bool taxed;                  // Its premiums carry tax.
    ledger::Terms next;          // those of its first unpaid premium, which every list names; it may never be paid
    Money nextPremium, loanTaken, premiumsPaid{};
    ledger::Waived waived{};

    struct Claim {
        QDate date;
        QString type;
        Money amount;
        QString died{};    // After a death, whose it was: of a couple, it needn't be the holder's.
        QDate born{};
    };
    std::vector<Claim> claims{};              // All that are no survival benefits, by date.
    std::vector<QDate> benefitDates{};        // On which survival benefits fall due, each on the terms of its time.
    std::map<QDate, Money> benefitsPaid{};    // The claimed survival benefits, by the days on which they fell due.
    std::set<int> dead{};                     // Whose death has left it to claim.
    QDate paidInLifeTo{};                     // The death after which nobody of its lives gets anything any more.
    std::vector<HeirsPayment> forHeirs{};     // What it goes on paying once that was claimed.

    bool IsClosed() const { return today.state == Worth::Closed; }
    bool IsForHeirs(QDate day) const { return paidInLifeTo.isValid() && day > paidInLifeTo; }
    bool IsLeftToHeirs() const { return paidInLifeTo.isValid() && !IsClosed(); }    // They get the cover, and nothing that falls due later.
    int AgeOn(QDate day) const { return AgeOn(day, args.HolderBirthDate); }
    int AgeOn(QDate day, QDate born) const;
    bool EndIsKnown() const { return args.Term || args.HolderBirthDate.isValid(); }    // Without a term, it goes by the holder's age.
    const Claim* MaturityClaim() const;                                                // Null until it is claimed.
    bool PaysPriceBack() const;    // A pension whose price comes back when it ends. The others end with an instalment.
    Money PremiumOn(QDate due) const { return terms.PremiumOn(due); }
    bool IsSingle() const { return terms.On(args.FUP).mode == "P"; }    // Its premium is due once, or was.
    bool IsGivenUp() const;                                             // What lies open on it can't be paid any more.
    QString PlanText() const;                                           // 814/20/20
    Figure PaysOn(QDate day) const;    // its maturity value or a survival benefit; once that was claimed, what was paid
};

// A member's policies include those of which he is the joint holder. The number of statements doesn't depend on that of the policies, but for those
// that a death has closed.
std::vector<StoredPolicy> ReadPolicies(const Selection& selection);

// What a unit-linked policy's fund has earned since the policy began, by the prices in the book.
struct FundValue {
    int policy = 0;
    QString policyNo{}, planNo{}, fund{};
    QDate doc{}, lastKnownDate{};
    Money docNAV{}, lastKnownNAV{};    // Without a price on the day of commencement, docNAV and annualReturn are 0.
    Money policyAnnualReturn{}, annualReturn{};
};
std::vector<FundValue> BuildPlanNAVReturn(const Selection& selection);
// Where these returns are known, the funds go on growing by them, and not by those that the plans assume.
void UseFundValues(std::vector<StoredPolicy>& policies, const std::vector<FundValue>& values);

}
