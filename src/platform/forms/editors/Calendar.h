#pragma once
#include <QDate>
#include <functional>
class QCalendarWidget;
class QWidget;

// A calendar in the look of the program, with this day or else today chosen.
QCalendarWidget* MakeCalendar(const QDate& start);

// A calendar below a field. Arrows and Page keys walk it, Enter or a click picks, Escape leaves the date as it was.
void PickDate(QWidget* field, const QDate& start, const std::function<void(const QDate&)>& picked);
