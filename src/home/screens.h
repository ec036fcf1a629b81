#pragma once
class ScreenWindows;

void AddHomeScreens(ScreenWindows& screens);
