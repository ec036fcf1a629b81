#include "platform/system/Try.h"
#include "platform/system/Ask.h"
#include "platform/system/Errors.h"
#include <QDebug>

std::function<void(const QString&)> reportFault = [](const QString& text) { qCritical().noquote() << "Fault:" << text; };

bool Try(const std::function<void()>& work, const std::function<void(const QString&)>& refused)
{
    QString message, field;
    Ask::Kind kind = Ask::Warning;
    try {
        work();
        return true;
    } catch (const Abort&) {
        return false;
    } catch (const DatabaseError& error) {
        message = error.message;
        field = error.field;
    } catch (const std::exception& fault) {
        reportFault(QString::fromUtf8(fault.what()));
        message = "This could not be done because of a fault in the program. The details are in Trivenska.log.";
        kind = Ask::Error;
    }
    // The message shows outside the handlers, since events that come while it is open may fail in their turn.
    if (!message.isEmpty()) ask->Say(message, kind);    // A refusal without words only leads to its field.
    if (refused) refused(field);
    return false;
}
