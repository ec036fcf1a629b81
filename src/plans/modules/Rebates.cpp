#include "plans/modules/Rebates.h"

namespace plans {

Rates SumRebateA() { return {{{.modes = Regular, .sum = {25'000, 49'999}}, -1}, {{.modes = Regular, .sum = {50'000, Most}}, -2}}; }

Rates SumRebateB()
{
    const QDate change(2003, 11, 1);
    Rates rates = SumRebateA();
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
    for (const PptRates& line : lines)
        for (int term = line.firstTerm; const double rate : line.rates) {
            table.push_back({{.term = Only(term), .ppt = Only(line.ppt)}, rate});
            term += 5;
        }
    return table;
}

Rates AnnuityIncentive()
{
    const QDate change(2012, 5, 16);
    const struct {
        Dates doc;
        Range<Money> price;
        double rates[4];    // Y H Q M
    } lines[] = {
        {Before(change), {1'50'000, Below(3'00'000)}, {3, 2.5, 2.5, 2}},  {Before(change), {3'00'000, Below(5'00'000)}, {3.75, 3.5, 3.5, 3.25}},
        {Before(change), {5'00'000, Most}, {4, 3.75, 3.75, 3.5}},         {Since(change), {2'50'000, Below(5'00'000)}, {3.75, 3.45, 3.35, 2.9}},
        {Since(change), {5'00'000, Below(7'50'000)}, {4, 3.7, 3.6, 3.5}}, {Since(change), {7'50'000, Below(10'00'000)}, {4.3, 4, 3.9, 3.8}},
        {Since(change), {10'00'000, Most}, {4.35, 4.05, 3.95, 3.9}}};
    Rates rates;
    for (const auto& line : lines)
        for (int i = 0; const Modes mode : {Y, H, Q, M}) rates.push_back({{.modes = mode, .doc = line.doc, .sum = line.price}, line.rates[i++]});
    return rates;
}

}
