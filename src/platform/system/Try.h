#pragma once
#include <QString>
#include <functional>

// Runs a step that the user asked for, and tells him once if it fails: a refusal in its own words, a fault of the program in one plain
// sentence, an Abort not at all. False if it failed; `refused` then hears which field is to blame, if any.
bool Try(const std::function<void()>& work, const std::function<void(const QString& field)>& refused = {});

// Takes the text of a fault of the program. It writes to the log; the tests put a function here that fails the running test.
extern std::function<void(const QString& text)> reportFault;
