#pragma once
#include "plans/Policy.h"

namespace ledger {

// Up to when interest falls due on a loan: the day on which the policy matures. Some plans go on covering the life, and lend after that day, too.
QDate LoanEnd(const plans::TPolicyDetail& policy, QDate matures, QDate granted);

// For a query on the policy p and its header t: the condition that its holder still owes interest by :today, on a loan that was `granted` then.
QString OwesInterest(const QString& granted);

}
