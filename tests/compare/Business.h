#pragma once
class Screens;

namespace compare {

// Enters a made-up agent's business through the dialogs: the sample book, clients with policies that most books lack, and documents at random.
// The same seed gives the same business, whatever program it is entered into.
void EnterBusiness(const Screens& screens, unsigned seed);

}
