/*
 * Keeps a schedule of how many instalments are paid on each due date, and prices each payment. The
 * constructor replays a stored list through Pay, which limits one entry and has Settle bring the
 * whole row of counts into order again. The plan is held by reference and must outlive the object,
 * while the line is a copy.
 */
#include "lines/options/AdvanceInstalments.h"
#include "core/Modes.h"

namespace lines {

AdvanceInstalments::AdvanceInstalments(const plans::TDMPlan& plan, const plans::BenefitArgs& line, const QString& list)
    : plan(plan), line(line), months(GetModeMonths(line.Mode))
{
    // Leaves counts empty, so Count() is 0 and no row may be asked for.
    if (!plan.traits.advance || !IsYearlyOrHalfYearly(line.Mode)) return;
    premiums = plan.FillPremiumSchedule(line, {});
    counts.assign(premiums.size(), 1);
    const QStringList stored = list.split(',', Qt::SkipEmptyParts);
    for (int i = 0; i < std::min(Count(), int(stored.size())); ++i) {
        bool isNumber = false;
        const int count = stored[i].toInt(&isNumber);
        if (!isNumber) break;
        Pay(i, count);
    }
}

// Reckoned from the start each time, since addMonths shortens to the month's end: 31 August gives
// 28 February, then 31 August again.
QDate AdvanceInstalments::DateOf(int row) const { return line.DOC.addMonths(row * months); }
int AdvanceInstalments::AgeOf(int row) const { return plan.GetAge(line.HolderBirthDate, DateOf(row)); }
Money AdvanceInstalments::Saving(int row) const { return premiums[size_t(row)] * Paid(row) - Price(row); }

Money AdvanceInstalments::Price(int row) const
{
    plans::TPolicyDetail then = line;
    then.FUP = then.AsOnDate = DateOf(row);
    then.Premium = premiums[size_t(row)];
    return then.Premium * Paid(row) + (Paid(row) ? plan.CalcRevivalLateFee(then, Paid(row)) : Money());
}

// A year ahead at least, five at most, and never beyond the start of the last year.
QString AdvanceInstalments::Pay(int row, int count)
{
    // Yearly that is 2 to 6 instalments, half-yearly 3 to 11; a single one is always possible.
    const int perYear = 12 / months, least = perYear + 1;
    int most = std::min(GetDueInstalmentCount(line.Mode, DateOf(row), line.DOC.addYears(line.PremiumPayingTerm - 1)), perYear * 5 + 1);
    if (most < least) most = 1;
    QString message;
    if (count > most) {
        count = most;
        message = "Max Installment Allowed is " + QString::number(count);
    } else if (count > 1 && count < least) {
        count = least;
        message = "Min Installment Allowed is " + QString::number(count);
    }
    counts[size_t(row)] = count;
    Settle();
    return message;
}

// From payment to payment: what lies between two is covered, what is reached is due.
void AdvanceInstalments::Settle()
{
    int due = 0;
    for (int i = 0; i < Count(); ++i) {
        int& count = counts[size_t(i)];
        // If 1,3,0,0,1 has its 3 lowered to 2, the fourth date is no longer covered and goes from
        // 0 to 1: 1,2,0,1,1.
        count = i == due ? std::max(count, 1) : 0;
        due += count;
    }
}

QString AdvanceInstalments::List() const
{
    QStringList texts;
    for (const int count : counts) texts << QString::number(count);
    return texts.join(',');
}

}
