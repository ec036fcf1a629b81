#pragma once
class Screens;

// The masters, families and policies.
void AddClientScreens(Screens& screens);
