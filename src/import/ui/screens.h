/*
 * Declares how the import's screens are made known to the program.
 */
#pragma once
class ScreenWindows;

void AddImportScreens(ScreenWindows& screens);
