#pragma once
#include "platform/entity/Screens.h"

namespace appointments {

Entity Appointment();

// Opens the dialog for a new appointment with this member, or with somebody else of this name if `member` is 0.
void CreateForContact(Screens& screens, int member, const QString& name, const QString& phone);

// Both are whole minutes. The alarm moment is invalid while the appointment has no alarm.
QDateTime AppointmentMoment(Row appointment);
QDateTime AlarmMoment(Row appointment);

}
