#include "core/People.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include <QVariant>

QDate GetBirthDateFor(QDate known, const QVariant& age) { return known.isValid() || age.isNull() ? known : DateAddYears(-age.toInt(), Today()); }
