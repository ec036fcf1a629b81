#pragma once
class ScreenWindows;

// The insurance calculator and the page Plan at a Glance.
void AddQuotationWindows(ScreenWindows& screens);
