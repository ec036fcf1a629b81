#pragma once
#include "platform/data/Database.h"
#include <chrono>

namespace sms {

// For what goes on by itself, with nobody there to start it again. A step that the database stops, since its server is away or just being waited for,
// is done anew after a pause until it succeeds, and `then` follows once. Other refusals are told.
void DoUntilDone(
    Database& db, const std::function<void()>& step, const std::function<void()>& then = [] {});
inline std::chrono::milliseconds pauseBetween = std::chrono::minutes(1);

}
