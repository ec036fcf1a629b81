#include "platform/forms/Calendar.h"
#include "platform/forms/Controls.h"
#include "platform/system/Today.h"
#include <QCalendarWidget>
#include <QFrame>

void PickDate(QWidget* field, const QDate& start, const std::function<void(const QDate&)>& picked)
{
    auto* frame = new QFrame(field, Qt::Popup);
    frame->setAttribute(Qt::WA_DeleteOnClose);
    frame->setFrameShape(QFrame::Box);
    auto* calendar = new QCalendarWidget;
    calendar->setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
    calendar->setSelectedDate(start.isValid() ? start : Today());
    auto* all = new QVBoxLayout(frame);
    all->setContentsMargins(1, 1, 1, 1);
    all->addWidget(calendar);
    const auto take = [frame, picked](const QDate& date) {
        frame->close();
        picked(date);
    };
    QObject::connect(calendar, &QCalendarWidget::activated, field, take);
    QObject::connect(calendar, &QCalendarWidget::clicked, field, take);
    frame->setGeometry(PlaceBelow(*field, frame->sizeHint()));
    frame->show();
    calendar->setFocus();
}
