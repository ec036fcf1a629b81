/*
 * Gives the system's time unless a ClockAt holds another; nested ones put back the moment before
 * them.
 */
#include "platform/system/Today.h"

namespace {
QDateTime held;
}

QDateTime Now() { return held.isValid() ? held : QDateTime::currentDateTime(); }

QDate Today() { return Now().date(); }

ClockAt::ClockAt(const QDateTime& moment) : before(held) { held = moment; }

ClockAt::ClockAt(const QDate& day) : ClockAt(QDateTime(day, QTime(12, 0))) {}

ClockAt::~ClockAt() { held = before; }
