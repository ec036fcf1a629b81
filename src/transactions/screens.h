#pragma once
class Screens;

// What happens to a policy. After the screens of clients, on which these build.
void AddTransactionScreens(Screens& screens);
