/*
 * Declares how the client side adds its own windows.
 */
#pragma once
class ScreenWindows;

void AddClientWindows(ScreenWindows& screens);
