#pragma once
#include "illustration/Illustration.h"
#include "platform/print/Table.h"

// What the newsletter and the keyman presentation show alike.
namespace presentations {

inline constexpr auto liableToChange = "*Liable to change according to Government / Corporation Policy";
inline constexpr auto aboutYears = "The below table shows the Annual Premium Paid, Risk Cover, Returns & Loan Availability at the end of each year.";

// A surrender value or a loan of each year. It says "n/a" where the tariff lacks the rates for it.
print::Column<illustration::YearRow> ValueColumn(const QString& caption, Money illustration::YearRow::*value);
// What stands below such columns: the notes of the plans, and one on the rates that the tariff lacks for any figure of the years.
QStringList YearNotes(const illustration::Illustration& figures);
// Names the plans whose commission the tariff lacks.
QStringList CommissionNotes(const illustration::Illustration& figures);
print::Block BreakupTable(const illustration::Illustration& figures);
// The slices take these colours in turn, and then those of the charts.
print::Block BreakupPie(const illustration::Illustration& figures, const std::vector<QColor>& colours);
// Risk covers and the premiums paid so far, year by year, below the sentence that explains them.
print::Block TotalPremiumGraph(const illustration::Illustration& figures);
// "48.0/50.0": the line's bonus rate and its rate of guaranteed additions, as far as it has them.
QString GetBonusAndGAText(const illustration::LineRow& line);

}
