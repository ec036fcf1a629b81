#pragma once
#include "plans/Plan.h"

namespace lines {

// Some plans take several yearly or half-yearly instalments at once. For each due date stands how many are paid on it: 1, none when an
// earlier payment covers it, or more.
struct AdvanceInstalments {
    AdvanceInstalments(const plans::TDMPlan& plan, const plans::BenefitArgs& line, const QString& list);

    int Count() const { return int(counts.size()); }    // 0: the plan or the mode has none
    QDate DateOf(int row) const;
    int AgeOf(int row) const;
    int Paid(int row) const { return counts[size_t(row)]; }
    // A rebate would be a negative late fee of the plan. No tariff has a rate for one, so nothing is saved at present.
    Money Price(int row) const;
    Money Saving(int row) const;

    // Sets how many are paid, as near as it is allowed; what follows is covered or due again. A message when it was not.
    QString Pay(int row, int count);
    QString List() const;    // "1,3,0,0,1"

private:
    void Settle();

    const plans::TDMPlan& plan;
    plans::BenefitArgs line;
    int months;    // from one instalment to the next
    std::vector<Money> premiums;
    std::vector<int> counts;
};

}
