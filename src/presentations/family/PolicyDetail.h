#pragma once
#include "presentations/family/StoredPolicy.h"
#include <set>

namespace family {

// A policy that is still alive, with what it is worth today and at maturity.
struct PolicyDetail {
    StoredPolicy policy;
    // The person under whom it is listed: its holder, or in the row that AddJointHolderRows adds, its joint holder.
    QString holder{};
    int holderKey = 0;
    QDate born{};    // It may be assumed.
    bool isJointRow = false;

    Money sumAssured{};                                      // Of a pension without one, its purchase price.
    Money instalment{}, annualPremium{}, premiumPaid{};      // The annual premium is 0 once none falls due any more.
    Money firstWithTax{}, renewalWithTax{};                  // One instalment of the first year and of the second; 0 without tax.
    QDate maturityDate{}, lastPremiumDate{}, nextDue{};      // There is no next due once all premiums are paid, or a death has ended them.
    Figure maturityAmount{}, survivalAmount{}, annuity{};    // The annuity is one instalment.
    Figure riskCover{}, accidentCover{}, vestedBonus{}, surrenderValue{}, loanAvailable{};
    Money loanTaken{};
};

// The rows are in the order of their holders' birth, then of commencement.
std::vector<PolicyDetail> BuildPolicyDetail(const std::vector<StoredPolicy>& policies);
// Lists each joint-life policy under its joint holder as well, while he lives, there with its covers alone.
void AddJointHolderRows(std::vector<PolicyDetail>& details);
// For the paper of one member: the policies of which he is only the joint holder stand under his own name, too.
void ListUnderJointHolder(std::vector<PolicyDetail>& details);
// With `policies`, what they pay the heirs counts, too.
FigureNotes NotesOn(const std::vector<PolicyDetail>& details, const std::vector<StoredPolicy>& policies = {});

struct HolderSummary {
    QString holder;
    QDate born, birthDate;    // The first may be assumed, and is not shown.
    int policies = 0;
    Money sumAssured{}, premium{};
    Figure riskCover = 0, accidentCover = 0, maturityAmount = 0, survivalAmount = 0;
    Money jointRisk{}, jointAccident{};    // of the covers: those that stand under the other holder as well
    Figure Total() const;                  // What his policies pay.
};
// One row for each name, the eldest first: people of one name share theirs. With a family given, its members who hold no policy get a row too.
std::vector<HolderSummary> BuildPolicySummary(const std::vector<PolicyDetail>& details, int withMembersOf = 0);

// A holder's cover on the first day of each financial year from the present one on, summed over his policies.
struct YearCover {
    QString holder;
    int holderKey;
    QDate date;
    std::optional<int> age{};    // Of some people it isn't known.
    Figure normal = 0, accident = 0;
};
std::vector<YearCover> BuildRiskCover(const std::vector<PolicyDetail>& details);

}
