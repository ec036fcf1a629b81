#pragma once
class ScreenWindows;

void AddCommunicationScreens(ScreenWindows& screens);
