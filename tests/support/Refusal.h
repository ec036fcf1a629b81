#pragma once
#include "platform/system/Errors.h"
#include <functional>

// The message with which `work` is refused: empty when it goes through, "stopped" when the user ends it himself.
inline QString RefusalOf(const std::function<void()>& work)
{
    try {
        work();
    } catch (const DatabaseError& error) {
        return error.message.isEmpty() ? "stopped" : error.message;
    } catch (const Abort&) {
        return "stopped";
    }
    return {};
}

// The same with the field that is to blame: "Sex must have a value @Sex".
inline QString RefusalWithField(const std::function<void()>& work)
{
    QString field;
    const QString message = RefusalOf([&] {
        try {
            work();
        } catch (const DatabaseError& error) {
            field = error.field;
            throw;
        }
    });
    return message + " @" + field;
}
