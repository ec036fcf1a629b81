/*
 * Declares the call that registers the presentation windows.
 */
#pragma once
class ScreenWindows;

void AddPresentationWindows(ScreenWindows& screens);
