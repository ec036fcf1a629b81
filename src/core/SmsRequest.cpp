#include "core/SmsRequest.h"

entity::Button SmsButton(SmsGroup group, const QString& missing)
{
    return {.caption = "Send Sms...",
            .press =
                [=](Row row, Screens& screens) {
                    screens.Hand(SmsRequest::Sender, QVariant::fromValue(SmsRequest{row, group, missing}));
                },
            .icon = "sms",
            .inMenu = true};
}
