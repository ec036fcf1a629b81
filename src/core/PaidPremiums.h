#pragma once
#include <QString>

// The premiums that clients have paid, as a table for the "from" of a query: "(...)". Its columns are PolicyPropInternalNo, DueDate, PremiumAmount
// and PaidOn. They are the dues that a deposit settled, and the premiums paid with proposals.
QString PaidPremiums();

// Of policies confirmed from a proposal the first premium, in the same form. It was deposited with the proposal and has no due of its own, or one
// without a deposit. Of the two proposals of a joint policy one counts: each names the whole premium.
QString PremiumsWithProposals();
