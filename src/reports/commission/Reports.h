#pragma once
#include "platform/entity/Entity.h"

// The reports on commission, each with its settings.
namespace reports {

Entity CommissionCalendar();       // What will be earned.
Entity CommissionBill();           // What one bill paid.
Entity CommissionRegister();       // All bills of a period.
Entity CommissionOutstanding();    // Deposits for which nothing was paid yet.
Entity ShortCommission();          // Lines of bills that paid too little.
Entity GapCommission();            // Paid premiums, however old, that no bill has.

}
