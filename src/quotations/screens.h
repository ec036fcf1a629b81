#pragma once
class Screens;

// Quotations and keyman quotations.
void AddQuotationScreens(Screens& screens);
