#pragma once
#include <QString>

// For queries on policies p. A conversion overwrites the terms in the row of its policy, whose periods keep all of them. The row of a policy without
// periods tells its terms itself.

// A value as the policy was sold.
QString AsSold(const QString& column);
// The number of the period that is in force on a day; null where the policy has none. A policy that has ended or stopped paying never came to
// terms that begin after its first unpaid premium.
QString PeriodOn(const QString& day);
