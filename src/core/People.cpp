#include "core/People.h"
#include "core/LookUps.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include <QVariant>

QDate GetBirthDateFor(QDate known, const QVariant& age) { return known.isValid() || age.isNull() ? known : DateAddYears(-age.toInt(), Today()); }

QVariant OwnProposer(int member, QDate commencement) { return member && GetMemberAge(false, member, commencement) >= fullAge ? member : QVariant(); }
