/*
 * Builds the rebate tables that plans share and a few helpers that reshape them. The helpers take
 * their table by value, so a caller's own table stays unchanged and calls can be nested.
 */
#include "plans/modules/Rebates.h"

namespace plans {

Rates SumRebateA() { return {{{.modes = Regular, .sum = {25'000, 49'999}}, -1}, {{.modes = Regular, .sum = {50'000, Most}}, -2}}; }

Rates SumRebateB()
{
    const QDate change(2003, 11, 1);
    Rates rates = SumRebateA();
    // Closes the lines of SumRebateA at the change before the new ones are added; done afterwards,
    // it would overwrite their dates too. A sum of exactly 50,000 earns -2 before the change and
    // nothing since.
    for (auto& line : rates) line.when.doc = Before(change);
    rates.push_back({{.modes = Regular, .doc = Since(change), .sum = {Above(50'000), 1'00'000}}, -1});
    rates.push_back({{.modes = Regular, .doc = Since(change), .sum = {Above(1'00'000), Most}}, -2});
    return rates;
}

Rates SumRebateC()
{
    return {{{.modes = Regular, .sum = {1'00'000, 2'49'999}}, -1},
            {{.modes = Regular, .sum = {2'50'000, 4'99'999}}, -2},
            {{.modes = Regular, .sum = {5'00'000, 19'99'999}}, -3},
            {{.modes = Regular, .sum = {20'00'000, 49'99'999}}, -4},
            {{.modes = Regular, .sum = {50'00'000, Most}}, -5}};
}

Rates SumRebateD()
{
    return {{{.modes = Regular, .sum = {5'00'000, 19'99'999}}, -1},
            {{.modes = Regular, .sum = {20'00'000, 49'99'999}}, -1.5},
            {{.modes = Regular, .sum = {50'00'000, Most}}, -2}};
}

Rates InEveryMode(Rates rebate)
{
    for (auto& line : rebate) line.when.modes = AnyMode;
    return rebate;
}

Rates Halved(Rates rebate)
{
    for (auto& line : rebate) line.value = line.value / 2;
    return rebate;
}

Rates LowModeRebate() { return {{{.modes = Y}, -2}, {{.modes = H}, -1}, {{.modes = M}, 5}}; }

Rates ByPptAndTerm(const std::vector<PptRates>& lines)
{
    Rates table;
    // The term starts anew for each line and grows by five per rate: from 10, three rates land on
    // 10, 15 and 20. Terms in between get no line.
    for (const PptRates& line : lines)
        for (int term = line.firstTerm; const double rate : line.rates) {
            table.push_back({{.term = Only(term), .ppt = Only(line.ppt)}, rate});
            term += 5;
        }
    return table;
}

}
