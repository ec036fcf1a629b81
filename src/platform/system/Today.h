#pragma once
#include <QDateTime>

// Today's date and the time of day, from one place that a test can set.
QDate Today();
QDateTime Now();

// Holds the clock at a moment while it lives.
class ClockAt {
public:
    explicit ClockAt(const QDateTime& moment);
    explicit ClockAt(const QDate& day);
    ~ClockAt();
    ClockAt(const ClockAt&) = delete;
    ClockAt& operator=(const ClockAt&) = delete;

private:
    QDateTime before;
};
