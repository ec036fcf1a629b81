#pragma once
#include "platform/system/Errors.h"
#include <functional>

// The message with which `work` is refused; "stopped" when it ends without one, and empty when it goes through.
inline QString RefusalOf(const std::function<void()>& work)
{
    try {
        work();
    } catch (const DatabaseError& error) {
        return error.message;
    } catch (const Abort&) {
        return "stopped";
    }
    return {};
}
