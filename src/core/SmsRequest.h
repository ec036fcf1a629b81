#pragma once
#include "platform/entity/Screens.h"

// The groups of SMS templates that the program itself uses.
enum SmsGroup {
    PremiumDueSms = 1,
    BirthdaySms = 2,
    AnniversarySms = 3,
    ClaimSms = 5,
    PremiumDepositSms = 14,
    LoanDepositSms = 15,
    PresentationSms = 16,
    LoanInterestSms = 17,
    PolicySms = 18
};

// What a register hands to the tool that sends a template of a group to its chosen rows.
struct SmsRequest {
    static constexpr auto Sender = "Send Template SMS";
    ChosenRows chosen;
    SmsGroup group;
    QString missing;    // The message when the group has no template.
};

// The button "Send Sms..." of a register. Its list gives MemberInternalNo, the name as Name, MemberName or HolderName, and the number as
// Mobile or Cellular. A template may name any column of the list.
entity::Button SmsButton(SmsGroup group, const QString& missing);
