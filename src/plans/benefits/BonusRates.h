#pragma once
#include "plans/Tariff.h"

namespace plans {

QDate VestedUpTo();    // by the insurer's last declaration
// The anniversary after so many years, up to which the bonus is vested. Until the next declaration only what was declared is: one long after the last
// declaration counts as that of its year.
QDate LastVested(QDate commencement, int years, QDate asOnDate);
int YearsToVest(QDate doc, QDate onDate);    // for which a policy must have run

// The bonus rates, ‰ a year, for policies of a term and a sum that began on a date.
class BonusRates {
public:
    BonusRates(const QString& type, int term, Money sum, QDate start);
    const tariff::Bonus* OfYear(int year) const;    // counted from the start; none: not declared yet, or missed
    const tariff::Bonus* Latest() const;
    Money Revisionary(QDate upTo) const;    // all of them together

    using Rows = std::vector<const tariff::Bonus*>;
    static Rows Declared(const QString& type, int revision, int term, Money sum);
    static const tariff::Bonus* Latest(const Rows& rates);

private:
    QDate start;
    Rows declared, revisionary;
    int lastYear = 0;    // of which a rate is loaded
};

}
