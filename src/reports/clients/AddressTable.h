#pragma once
#include "platform/data/RecordSet.h"
#include "platform/print/Report.h"

namespace reports {

// The people of an address book, a diary or a sheet of labels in rows and columns, as Excel gets them. Their rows have names, and of an address
// and of telephone numbers what the report has read.
print::Block AddressTable(const std::vector<Row>& people);

}
