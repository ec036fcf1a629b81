#pragma once
#include "platform/data/RecordSet.h"
#include "platform/print/Report.h"

namespace reports {

// A pocket diary: pages for both sides of the sheet, which is then cut into six leaves of six entries a side. The rows stand in the order
// of their names. They have Name, an address, its Cellular and Pager, and the telephones RPhone1, RPhone2, OPhone1 and OPhone2.
print::Report Diary(const std::vector<Row>& people, bool withAddress);

}
