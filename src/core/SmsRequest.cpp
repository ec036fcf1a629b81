/*
 * Builds a button that hands the chosen rows on, its lambda holding copies because it runs after
 * SmsButton has returned.
 */
#include "core/SmsRequest.h"

entity::Button SmsButton(SmsGroup group, const QString& missing)
{
    return {.caption = "Send Sms...",
            .icon = "sms",
            .pressAll =
                [=](const ChosenRows& chosen, Screens& screens) {
                    screens.Hand(SmsRequest::Sender, QVariant::fromValue(SmsRequest{chosen, group, missing}));
                },
            .inMenu = true};
}
