#pragma once
#include "platform/entity/Screens.h"

// One commission bill of an agency: a line for each premium that earned commission, what was taken back, and the totals. A line for a
// premium that is not deposited yet may open the deposit's dialog through `screens`.
Entity CommissionReceipt(Screens& screens);

// Adds a line for every premium paid to the agency that has earned no commission yet.
void FillPendingCommission(Row receipt);
// The query that finds these premiums, with the parameters :agency, :upTo and :bill, whose own lines don't count.
extern const QString pendingCommissionSql;
