/*
 * Declares the call that registers the backup screens.
 */
#pragma once
class ScreenWindows;

void AddBackupScreens(ScreenWindows& screens);
