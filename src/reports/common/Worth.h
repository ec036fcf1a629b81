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

// One note, or none where the figures need none.
Blocks NoteOf(const FigureNotes& notes);

// A list, and after it what has to be said of these figures in its lines.
template<class Line> Blocks NoteFigures(Block list, const std::vector<Line>& lines, std::initializer_list<Figure Line::*> figures)
{
    FigureNotes notes;
    for (const Line& line : lines)
        for (Figure Line::*figure : figures) notes.Add(line.Text("PlanNo"), line.*figure);
    Blocks all = NoteOf(notes);
    all.insert(all.begin(), std::move(list));
    return all;
}

}
