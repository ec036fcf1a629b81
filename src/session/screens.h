/*
 * Declares the call that registers the session's pages with the given screens.
 */
#pragma once
class ScreenWindows;

void AddSessionScreens(ScreenWindows& screens);
