#pragma once
#include "plans/Policy.h"
#include <QStringList>

namespace plans {

// The medical tests that a proposal asks for, by the age and the cover that the life has taken in the last two years. The proposed
// policy stands first, the others of that life follow.

// Adds them to a list. Scheme 0 has the grids 1 to 3, scheme 1 (daily benefits) only one, whose tests are added once.
void GetMedicalRequirements(const std::vector<TPolicyDetail>& policies, int gridNo, int scheme, QStringList& list);
QString TranslatedTests(const QStringList& tests);    // One after the other. What has no translation is a name that doctors know.
// The first grid of scheme 0 as a chart: up to an age and a cover, these tests. The last band of each has no end.
struct MedicalBand {
    int toAge;
    Money upTo;
    QString tests;    // divided by ", "
};
const std::vector<MedicalBand>& MedicalChart(bool ofMinors);
// Of plans whose members have a daily benefit (group 1), or of all others.
Money SumRecentRiskCover(const std::vector<TPolicyDetail>& policies, int group);

}
