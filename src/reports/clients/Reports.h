#pragma once
#include "platform/entity/Entity.h"

// The reports on people and their addresses, each with its settings.
namespace reports {

Entity ClientDataSheet();
Entity AddressBookReport();
Entity ProspectiveClientList();
Entity BirthdayList();
Entity DoctorAndBranchList();

}
