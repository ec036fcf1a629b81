#pragma once
#include "platform/entity/Screens.h"
#include "platform/print/Pages.h"

// Asks where to, and writes a report or some of its pages to a file of one of nine kinds. `current`: the page in sight. False: the user has
// cancelled.
bool ExportReport(const print::Pages& pages, int current, Screens& screens);
// The same, and the files go out as an e-mail. The address book has names with their addresses.
bool EmailReport(const print::Pages& pages, int current, Screens& screens, const Codes& addressBook);
