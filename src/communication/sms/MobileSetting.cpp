#include "communication/sms/Gateway.h"
#include "communication/sms/SmsScreens.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace sms {
namespace {
// The fields bear the names of their settings.
const QStringList settings{"SMSHost24x7", "NumberStatusHost", "SMSUserName24x7", "SMSPassword24x7", "SMSMobile24x7", "SMSSender24x7",
                           "OptInNumber", "SMSHost",          "SMSUserName",     "SMSPassword",     "Signature",     "ErrorLogFileName"};

void ShowSettings(Row row)
{
    for (const QString& name : settings) row[name] = Setting(name);
    if (!row.Has("ErrorLogFileName")) row["ErrorLogFileName"] = DataFolder() + "/SMSErrorLog.log";
}

void StoreSettings(Row row)
{
    // Each new appointment proposes this number for its reminder. One that is stored already stays.
    const QString mobile = row.Text("SMSMobile24x7");
    Refuse(!mobile.isEmpty() && !IsValidMobileNo(mobile) && mobile != Setting("SMSMobile24x7"), "Invalid mobile no", "SMSMobile24x7");
    if (IsValidMobileNo(mobile)) row["SMSMobile24x7"] = NormaliseMobileNo(mobile);
    for (const QString& name : settings) SetSetting(name, row.Text(name));
}

void TestConnection(Row row, Screens&)
{
    StoreSettings(row);
    for (const char* figure : {"oldBalance", "newBalance", "validity"}) row[figure] = QVariant();
    const Gateway older(OldGateway), newer(NewGateway);
    Refuse(!older.HasLogin() && !newer.HasLogin(),
           "Please enter the Email and the Password of the new gateway, or the User Name and the Password of the old one", "SMSUserName24x7");
    Refuse(newer.HasLogin() != newer.IsSet(), "Please enter the host of the gateway", "SMSHost24x7");
    Refuse(older.HasLogin() != older.IsSet(), "Please enter the host of the gateway", "SMSHost");
    QStringList failures;
    const auto test = [&](const Gateway& gateway, const QString& failure, const std::function<void()>& work) {
        try {
            if (gateway.IsSet()) work();
        } catch (const DatabaseError& error) {
            failures << Tr(failure.arg(error.message));
        }
    };
    test(newer, "The new gateway: %1", [&] {
        row["newBalance"] = newer.GetTotalBalance();
        if (const QString days = newer.GetValidityDays(); !days.isEmpty()) row["validity"] = days + " days left";
    });
    test(older, "The old gateway: %1", [&] { row["oldBalance"] = older.GetBalance(Promotional); });
    Refuse(!failures.isEmpty(), failures.join('\n'));
    ask->Say("Connection Successful");
}
}

Entity MobileSetting()
{
    const Field test{"&Test Connection", "", Press{TestConnection}};
    const auto chooseFile = [](Row row, Screens&) {
        const QString file = ask->FileName("Error File", row.Text("ErrorLogFileName"), "Log Files (*.log);;All Files (*)", Ask::ToWrite);
        if (!file.isEmpty()) row["ErrorLogFileName"] = file;
    };
    return {.name = "MobileSetting",
            .caption = "SMS Setting",
            .newRow = ShowSettings,
            .save = StoreSettings,
            .button = "&OK",
            .pages = {{"New",
                       {{"Host :", "SMSHost24x7"},
                        {"Number Status Host :", "NumberStatusHost"},
                        {"Email :", "SMSUserName24x7"},
                        {"Password :", "SMSPassword24x7", Secret},
                        {"Mobile No. :", "SMSMobile24x7"},
                        {"Sender :", "SMSSender24x7"},
                        {"Opt-in Number :", "OptInNumber"},
                        test,
                        {"Balance :", "newBalance", ReadOnly},
                        {"Validity :", "validity", ReadOnly}}},
                      {"Old",
                       {{"Host :", "SMSHost", Wide},
                        {"User Name :", "SMSUserName"},
                        {"Password :", "SMSPassword", Secret},
                        {"Balance :", "oldBalance", ReadOnly},
                        test}},
                      {"General", {{"Signature :", "Signature", Wide}, {"Error File :", "ErrorLogFileName", Wide, Press{chooseFile}}}}}};
}

}
