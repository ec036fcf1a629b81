/*
 * Registers the screens for quotations and keyman quotations, in that order.
 */
#include "quotations/screens.h"
#include "quotations/Keyman.h"
#include "quotations/Quotation.h"

void AddQuotationScreens(Screens& screens)
{
    screens.Add(Quotation());
    screens.Add(Keyman());
}
