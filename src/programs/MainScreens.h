#pragma once
class ScreenWindows;

// Registers all that the main program can open. A new subsystem adds its line here.
void AddMainScreens(ScreenWindows& screens);
void AddCompanionScreens(ScreenWindows& screens);    // The same, with the companion's home page.
