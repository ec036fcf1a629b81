/*
 * Declares the call that adds the report browser and the mailing to the windows.
 */
#pragma once
class ScreenWindows;

void AddReportWindows(ScreenWindows& screens);
