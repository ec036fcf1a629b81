/*
 * Brings a noted age up to a given day: 5, noted exactly three years before, becomes 8; without a
 * usable age the text is empty.
 */
#include "reports/clients/Relatives.h"
#include "platform/data/Dates.h"

namespace reports {

QString AgeOfRelative(Row relative, QDate notedOn, QDate day)
{
    const int noted = relative.Int("Age");
    const bool isChild = notedOn.isValid() && relative.Text("Relationship").startsWith("Child", Qt::CaseInsensitive) && !relative.Int("DeathYear");
    return noted > 0 || isChild ? QString::number(noted + GetAgeOnDate(false, notedOn, day)) : QString();
}

}
