#pragma once
#include "platform/data/Database.h"

// Over a slow line each question to an office's server keeps the user waiting. While one of these lives, a question that was asked already is
// answered from memory, until this program writes something. It is for steps that only show or work out; what a save must be sure of is asked
// within its transaction, where nothing is remembered. On the built-in database it does nothing.
// What it remembers is kept with the line to the server, in ServerResult.cpp.
class AskOnce {
public:
    AskOnce();
    ~AskOnce();
    AskOnce(const AskOnce&) = delete;

    // Asks all of these at once, so that Database::Run finds their answers in memory.
    using Questions = std::vector<std::pair<QString, Values>>;
    static void Ahead(Database& db, const Questions& questions);
};
