#pragma once
#include "platform/system/Ask.h"
#include <QStringList>
#include <utility>

// Answers messages and questions in place of the user while it lives, and remembers them.
struct Answers : Ask {
    Answers() : before(std::exchange(ask, this)) {}
    ~Answers() override { ask = before; }
    void Say(const QString& message, Kind) override { said << message; }
    bool Yes(const QString& question) override
    {
        said << question;
        return yes;
    }
    QString Text(const QString&, const QString&, const QString&) override { return text; }
    bool ShowProgress(const QString&, int percent, bool) override
    {
        progress << percent;
        return percent < cancelAt;
    }

    QList<int> progress;
    int cancelAt = 100;    // The percentage at which the user presses Cancel.
    QStringList said;
    bool yes = true;
    QString text;    // null: cancelled

private:
    Ask* before;
};
