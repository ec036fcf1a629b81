#include "communication/sms/Gateway.h"
#include "communication/sms/SmsScreens.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Settings.h"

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
    if (row.Has("SMSMobile24x7")) row["SMSMobile24x7"] = NormaliseMobileNo(row.Text("SMSMobile24x7"));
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
    if (older.IsSet()) row["oldBalance"] = older.GetBalance(Promotional);
    if (newer.IsSet()) {
        row["newBalance"] = newer.GetTotalBalance();
        if (const QString days = newer.GetValidityDays(); !days.isEmpty()) row["validity"] = days + " days left";
    }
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
