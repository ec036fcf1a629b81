#pragma once
#include "core/SmsRequest.h"

// SMS to the chosen rows of a list, but for clients who have died. The rows are unticked once their messages are queued.
namespace sms {

// For a register: lets the user choose a template of the group, unless there is only one.
void SendFromRegister(const SmsRequest& request, Screens& screens);
// The same with the templates in use. Where a row has no mobile number, but one of its phones is one, that phone is taken.
void SendPromotion(const SmsRequest& request, Screens& screens);

// For the lists of the home page.
void SendTemplate(ChosenRows chosen, int templateKey, Screens& screens);
void SendPremiumDue(ChosenRows chosen, int templateKey, Screens& screens);    // Policies paid by ECS get a text of their own.
void SendWishes(ChosenRows chosen, int templateKey, Screens& screens);        // Only to the rows of the first one's kind.

}
