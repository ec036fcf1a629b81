#pragma once
#include "platform/entity/Entity.h"

// The first unpaid premium date of a policy as the insurer tells it.
struct NewFup {
    int PolicyPropInternalNo;
    QDate NewFUPDate;
    QDate seen{};    // The one before it, as the user has read it. If another desk has changed that since, he hasn't judged how much was paid.
};
// Records what was paid meanwhile: one deposit of today for each policy that is behind and has none yet. Its premiums count as paid when they fell
// due. A failure names the policy and stops there; what was recorded before it stays. Gives the numbers of the policies that were skipped.
QStringList SaveFupUpdates(const std::vector<NewFup>& updates);

// The dialog that lists the policies which are behind and records their new dates. `takeBackup` throws when it has written none.
Entity FupUpdation(const std::function<void()>& takeBackup);
