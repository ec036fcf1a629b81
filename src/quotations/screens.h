#pragma once
class Screens;

// Quotations, keyman quotations and the insurance calculator.
void AddQuotationScreens(Screens& screens);
