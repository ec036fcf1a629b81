#pragma once
#include "platform/print/Table.h"
#include "reports/Letterhead.h"

namespace reports {

// The words that reports are declared with.
using print::Add, print::Begin, print::Block, print::Blocks, print::Cell, print::Column, print::Foot, print::Group, print::MakeTable, print::Report,
    print::Role;

// A report with what stands around each of them: the letterhead on the first page, the captions and page numbers at the foot.
// Throws when there is no letterhead.
Report Framed(const QString& name, QPageLayout::Orientation orientation = QPageLayout::Portrait);

}
