/*
 * Declares the call that enters the presentations' screens in Screens.
 */
#pragma once
class Screens;

void AddPresentationScreens(Screens& screens);
