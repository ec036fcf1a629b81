/*
 * Carries a noted age or week of pregnancy over to another day by the time that lies between.
 */
#include "core/Noted.h"
#include "platform/data/Dates.h"

QString AgeOfRelative(Row relative, QDate notedOn, QDate day)
{
    if (relative.Int("DeathYear") || relative.Int("DeathAge")) return {};
    const int noted = relative.Int("Age");
    const bool isChild = notedOn.isValid() && relative.Text("Relationship").startsWith("Child", Qt::CaseInsensitive);
    return noted > 0 || isChild ? QString::number(noted + GetAgeOnDate(false, notedOn, day)) : QString();
}

int WeeksPregnant(int weeks, QDate notedOn, QDate day)
{
    constexpr int longest = 42;
    // Only whole weeks count: 20 weeks noted 17 days ago are 22 now.
    const int now = weeks + int(notedOn.daysTo(day) / 7);
    return weeks > 0 && now > 0 && now <= longest ? now : 0;
}
