#pragma once
#include "reports/common/Columns.h"
#include "worth/Worth.h"

// How reports print what policies are worth, and what else they say of their money.
namespace reports {

// What was paid in premiums on these policies so far, by their keys and without tax. The rows hold the columns of Worth.
QHash<int, Money> PremiumsPaid(const std::vector<Row>& policies, const QHash<int, PolicyParts>& parts);

// A figure as it is printed.
Cell Shown(const Figure& figure);

// A column of figures. A total that lacks a part is missing like it.
template<class Line>
Column<Line> Figures(const QString& caption, const std::function<Figure(const Line&)>& figure, const QString& format = paise, Add sum = Add::EachRow)
{
    return {.caption = caption, .value = [figure](const Line& line) { return Shown(figure(line)); }, .format = format, .sum = sum};
}
template<class Line> Column<Line> Figures(const QString& caption, Figure Line::*figure, const QString& format = paise, Add sum = Add::EachRow)
{
    return Figures<Line>(caption, std::function<Figure(const Line&)>(figure), format, sum);
}

// Explains the missing figures of these plans.
Block MissingRatesNote(const std::set<QString>& planNumbers);

// A list, and after it a note if one of these figures lacks rates in any of its lines.
template<class Line> Blocks NoteMissingRates(Block list, const std::vector<Line>& lines, std::initializer_list<Figure Line::*> figures)
{
    std::set<QString> planNumbers;
    for (const Line& line : lines)
        if (std::ranges::any_of(figures, [&](Figure Line::*figure) { return (line.*figure).LacksRates(); })) planNumbers.insert(line.Text("PlanNo"));
    if (planNumbers.empty()) return {std::move(list)};
    return {std::move(list), MissingRatesNote(planNumbers)};
}

}
