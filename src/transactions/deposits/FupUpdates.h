#pragma once
#include <QDate>
#include <vector>

// The first unpaid premium date of a policy as the insurer tells it.
struct NewFup {
    int PolicyPropInternalNo;
    QDate NewFUPDate;
};
// Records what was paid meanwhile: one deposit of today for each policy that is behind and has none yet. A failure stops there; what was
// recorded before it stays.
void SaveFupUpdates(const std::vector<NewFup>& updates);
