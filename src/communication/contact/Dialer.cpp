/*
 * Dials a number through a modem or, if no port is stored in the settings, by handing a "tel:"
 * address to the desktop. The dialog stores the port and then calls DialNumber, which reads it
 * back from there, so callers from elsewhere use the same choice.
 */
#include "communication/contact/Contact.h"
#include "platform/net/MailProgram.h"
#include "platform/net/Modem.h"
#include "platform/system/Ask.h"
#include "platform/system/Programs.h"
#include "platform/system/Settings.h"
#include <QUrl>

using namespace entity;

namespace contact {
namespace {
QString ModemPort() { return ReadRegValue("ModemPort", QString("")).toString(); }
}

void DialNumber(const QString& typed)
{
    const QString number = net::Dialable(typed);
    Refuse(number.isEmpty(), QString("\"%1\" is not a number").arg(typed), "number");
    if (ModemPort().isEmpty()) {
        // Encoding keeps a character such as # inside the number: "12#" would become "tel:12%23",
        // whereas a bare # begins a fragment in an address.
        const QString address = "tel:" + QString::fromLatin1(QUrl::toPercentEncoding(number, "+*,"));
        return Refuse(!net::HasHandler("tel") || !OpensOnDesktop("xdg-open", {address}),
                      "This computer has no telephone program. A modem can be chosen under Dial up, Others.");
    }
    net::Modem modem(ModemPort());
    Refuse(!modem.Dial(number), "The modem is not responding");
    // The message comes before the modem leaves the line, so that the hand set can take over the
    // call first.
    ask->Say("Pick up the hand set and click O.K .");
    modem.LeaveLine();
}

Entity Dialer()
{
    const auto offerPorts = [](Row form) {
        Codes ports;
        for (const QString& port : net::Modem::Ports()) ports.push_back({port, port});
        form.Suggest("port", ports);
    };
    const auto dial = [](Row form) {
        // The port is stored before dialling, as DialNumber looks for it in the settings. Without
        // a number, the dialog just saves the port.
        WriteRegValue("ModemPort", form.Text("port"));
        if (form.Has("number")) DialNumber(form.Text("number"));
    };
    return {.name = "Dialer",
            .caption = "Dial up",
            .rules = {{{"port"}, offerPorts}},
            .save = dial,
            .button = "&OK",
            .pages = {{"Main",
                       {{"Dial this number ?", "number"},
                        {"Modem Port :", "port", Start{ModemPort()}},
                        {"Without a port, the telephone program of this computer dials.", "", Wide}}}}};
}

}
