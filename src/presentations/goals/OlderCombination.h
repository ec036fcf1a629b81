#pragma once
#include "illustration/Illustration.h"
#include "lines/LineTable.h"
#include "platform/entity/Entity.h"

// The older form of a goal: plan lines made by hand for one life, for his retirement or for a child. The program presents those that a book
// holds, and has no dialog for them.
namespace goals {

extern const lines::LineTable olderLines;
Entity TdmCombination();
inline bool IsRetirement(int kind) { return kind <= 3; }    // All other kinds provide for a child.

struct CombinationYear : illustration::YearRow {
    Money ReturnInHand{};
    Money ActualRequired{};    // What the goal needs in that year.
};

// The years of a combination, parted where its money is first needed.
struct CombinationTables {
    QString number;
    QDate date;
    bool isRetirement = false;
    illustration::Illustration figures{};
    std::vector<CombinationYear> deferment{}, annuity{};
};
CombinationTables CalculateCombination(int key);

Entity QuorvanePresentation();    // Report 71.

}
