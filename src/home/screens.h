/*
 * Declares the two ways to register the home page.
 */
#pragma once
class ScreenWindows;

void AddHomeScreens(ScreenWindows& screens);
void AddCompanionHomeScreens(ScreenWindows& screens);
