#pragma once
#include "presentations/newsletter/Newsletter.h"

namespace presentations {

// The look-up of the stored quotations. With `mayEdit` its caption opens the chosen one, and an unknown number is offered for creation.
Field QuotationNumber(const QString& column, bool mayEdit = false);
// The lines of a quotation, each with its tax slab; none if there is no such quotation.
Offer LoadQuotation(int key);

// The two rates of reinvestment, which all presentations keep for the user: the columns "reinvestmentRate" and "loanRate".
Field ReinvestmentRate(const QString& caption);
Field LoanRate(const QString& caption);
void CheckRates(Row settings);

}
