#pragma once
class Screens;

// What happens to a policy.
void AddTransactionScreens(Screens& screens);
