#pragma once
#include "platform/entity/Screens.h"

namespace companion {

// Lists the appointments whose alarm is due, if there are any: from the minute of the alarm up to that of the appointment. Ok
// acknowledges them; otherwise they are listed again the next time.
void ShowDueReminders(Database& db, Screens& screens);

}
