#include "platform/forms/editors/Calendar.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QCalendarWidget>
#include <QFrame>
#include <QPainter>
#include <QPointer>
#include <QTextCharFormat>
#include <QToolButton>

namespace {
// Writes days in the program's digits, which aren't those of every language.
class Calendar : public QCalendarWidget {
protected:
    void paintCell(QPainter* painter, const QRect& cell, QDate date) const override
    {
        if (date == selectedDate()) painter->fillRect(cell, look::marigoldPale);
        painter->setPen(date.month() == monthShown() ? look::ink : look::off);
        painter->drawText(cell, Qt::AlignCenter, QString::number(date.day()));
    }
};
}

QCalendarWidget* MakeCalendar(const QDate& start)
{
    auto* calendar = new Calendar;
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    if (auto* year = calendar->findChild<QWidget*>("qt_calendar_yearedit")) year->setLocale(QLocale::c());
    calendar->setLocale(LanguageLocale());
    calendar->setSelectedDate(start.isValid() ? start : Today());
    // Red means too late, so the weekend has no colour; the head is as quiet as that of a list.
    for (Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday}) calendar->setWeekdayTextFormat(day, {});
    QTextCharFormat head;
    head.setForeground(look::softInk);
    calendar->setHeaderTextFormat(head);
    if (auto* bar = calendar->findChild<QWidget*>("qt_calendar_navigationbar")) bar->setBackgroundRole(QPalette::Window);
    for (const auto& [name, icon] : {std::pair{"qt_calendar_prevmonth", "left"}, {"qt_calendar_nextmonth", "right"}})
        if (auto* button = calendar->findChild<QToolButton*>(name)) button->setIcon(Icon(icon));
    return calendar;
}

void PickDate(QWidget* field, const QDate& start, const std::function<void(const QDate&)>& picked)
{
    auto* frame = new QFrame(field, Qt::Popup);
    frame->setAttribute(Qt::WA_DeleteOnClose);
    frame->setFrameShape(QFrame::StyledPanel);
    QCalendarWidget* calendar = MakeCalendar(start);
    auto* all = new QVBoxLayout(frame);
    all->setContentsMargins(1, 1, 1, 1);
    all->addWidget(calendar);
    // What follows from the date may open a window. The calendar is still at work with its click or key then, so it goes after them.
    const auto take = [frame = QPointer(frame), picked](const QDate& date) {
        frame->hide();
        picked(date);
        if (frame) frame->deleteLater();
    };
    QObject::connect(calendar, &QCalendarWidget::activated, field, take);
    QObject::connect(calendar, &QCalendarWidget::clicked, field, take);
    frame->setGeometry(PlaceBelow(*field, frame->sizeHint()));
    frame->show();
    calendar->setFocus(Qt::PopupFocusReason);    // What is typed so far isn't left.
}
