/*
 * Tests a policy's facts against the conditions of a tariff line, with modes as bits, and writes
 * out whole series of such lines from compact tables.
 */
#include "plans/When.h"

namespace plans {

Modes ModeOf(QAnyStringView mode, bool exact)
{
    const QString text = mode.toString();
    static const QString letters = "YHQMSEP";
    // The place in letters is the number of the bit, so Q gives 4. The size is tested first
    // because an empty text would be found at place 0.
    const qsizetype at = text.size() == 1 ? letters.indexOf(exact ? text : text.toUpper()) : -1;
    return at < 0 ? OtherMode : Modes(1 << at);
}

// A 0 in annuityOption, exceptAnnuityOption, fund or rider asks for nothing. Riders are bits:
// rider 3 needs the bit of value 8.
bool Holds(const When& when, const Facts& facts)
{
    return (when.modes & facts.mode) && when.doc.Has(facts.doc) && when.age.Has(facts.age) && when.term.Has(facts.term) && when.ppt.Has(facts.ppt) &&
           when.endAge.Has(facts.age + facts.term) && when.policyYear.Has(facts.policyYear) && when.yearsPaid.Has(facts.yearsPaid) &&
           when.yearsInForce.Has(facts.yearsInForce) && when.monthsGone.Has(facts.monthsGone) && when.monthsPaid.Has(facts.monthsPaid) &&
           when.deferment.Has(facts.deferment) && when.sum.Has(facts.sum) && (!when.annuityOption || when.annuityOption == facts.annuityOption) &&
           (!when.exceptAnnuityOption || when.exceptAnnuityOption != facts.annuityOption) && (!when.fund || when.fund == facts.fund) &&
           (!when.rider || facts.riders >> when.rider & 1);
}

Rates ForModes(const std::vector<ByMode>& lines)
{
    Rates rates;
    for (const ByMode& line : lines)
        for (const auto& [mode, rate] : {std::pair(Y, line.yearly), {H, line.halfYearly}, {Q, line.quarterly}, {M, line.monthly}}) {
            rates.push_back({line.when, rate});
            // This replaces the modes that line.when brought along.
            rates.back().when.modes = mode;
        }
    return rates;
}

Rates EachMonths(int months, int from, const std::vector<double>& rates, Years term)
{
    Rates lines;
    for (const double rate : rates) {
        // With 12 months from 0 the first rate holds for months 0 to 11, the second for 12 to 23.
        lines.push_back({{.term = term, .monthsGone = {from, from + months - 1}}, rate});
        from += months;
    }
    return lines;
}

}
