#include "core/SmsRequest.h"

entity::Button SmsButton(SmsGroup group, const QString& missing)
{
    return {"Send Sms...",
            [=](Row row, Screens& screens) {
                screens.Hand(SmsRequest::Sender, QVariant::fromValue(SmsRequest{row, group, missing}));
            },
            "sms"};
}
