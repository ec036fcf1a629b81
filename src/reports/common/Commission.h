#pragma once
#include "ledger/Earnings.h"
#include "ledger/TermsHeld.h"

namespace reports {

// A bill's number is the day of its month; a number past the month's end is the last day. The row has Month, Year and BillNo.
QDate BillDate(Row bill);

// The part of a policy's life that a premium belongs to, as the insurer's bills tell them apart.
enum Band { FirstYear, SecondOrThirdYear, SubsequentYear };
Band BandOf(QDate commencement, QDate due);

}
