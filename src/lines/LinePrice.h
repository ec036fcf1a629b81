#pragma once
#include "lines/AnotherAge.h"
#include "lines/LineTable.h"
#include "lines/Price.h"

// How a row of offered lines is priced while the user types into it.
namespace lines {

// What the user has typed for a line. The plan may give him a little less, so every later change starts from here again. It stands in columns
// that are never stored.
struct TypedFigures {
    explicit TypedFigures(Row row);
    void Keep(Row row) const;
    void ForgetAmount(Row row);

    Given given = Given::Sum;    // Which of sum, premium and maturity amount he typed last, ...
    Money amount{};              // ... and how much. 0: none of them.
    Money accident{};            // Accident cover. A mode may allow less of it, and the next one gives it back.
    Money extraOfYear{};         // The extra premium for a whole year, since its instalments are rounded.
    bool lackedTerms = false;    // When the line was last priced, its terms were not complete.
};

// The rule that prices the row after any change of what its price depends on.
void PriceLine(const LineTable& table, Row row);
// The line's premium came from the tariff, whichever table has the plan's rates. Else it was typed for want of them, and stays when the record of one
// of its lives is put right.
bool HadRate(const PlanLine& line, const BirthDates& former = {});
// Prices the line after a change that no rule has seen. A premium that was typed for want of a rate stays. For another life, or one whose record was
// put right, a quotation finds its sum anew for the premium that was typed.
void PriceAndStore(const LineTable& table, Row row, PlanLine line, bool hadRate, bool isForOtherLife = false);
// Empties these columns, as far as the row has them.
void Empty(const LineTable& table, Row row, const QStringList& columns);

}
