#pragma once
#include "illustration/Illustration.h"

// The steps of Illustrate. Nothing outside this folder needs them.
namespace illustration {

// The most premium of a year on which a person saves tax.
inline constexpr Money DeductionLimit = 1'50'000;

// Valuation.cpp
// The line on one of its anniversaries, with the premiums of the year that begins paid. A fund is not valued yet, and has that day's premium alone.
plans::BenefitArgs OnAnniversary(const LineRow& line, int year);
// In its running year a policy covers what it does today, if it has lapsed or was converted since that began.
void StandAsToday(const LineRow& line, plans::BenefitArgs& onAnniversary);
QDate PremiumsEnd(const LineRow& line);    // The first day on which none is paid any more.
int FundYears(const LineRow& line);        // The term of a fund. Without one it covers its holder up to the age of 100.
// The day of a surrender at the end of a period, on which the lock-in may end. A fund that matures then is surrendered on the day before.
QDate SurrenderDay(const LineRow& line, QDate periodEnd);
// The client ends it before it matures or vests.
bool IsSurrendered(const LineRow& line);
// A pension whose client doesn't take cash, and that isn't paid up for less. The others end in one payment.
bool PaysAnnuity(const LineRow& line);
// Its premiums end before the paying term does, so that it pays less.
bool StopsEarly(const LineRow& line);
// The line on its maturity date, with all premiums paid and its fund valued.
plans::BenefitArgs AtMaturity(const LineRow& line);
// Sets Units and NAV to those of a date, with or without the premium that falls due on it. A fund stops growing at the end of the term.
void ValueFund(const LineRow& line, plans::BenefitArgs& args, QDate date, bool premiumIsPaid = true);
Money Compounded(Money amount, Money rate, QDate from, QDate to);    // Over whole years, in whole rupees.
// The row of a table with this index. Missing rows up to it are added with their dates and ages.
template<class Row> Row& RowAt(std::vector<Row>& rows, int index, const Illustration& result);
int AgeOnRow(const Illustration& result, QDate date);
// The row in which the first new line begins. What was paid or could have been borrowed before it can't be used any more.
int FirstNewRow(const Illustration& result);

// Premiums.cpp
struct YearPremium {
    Money paid{}, tax{};    // Paid in the year, and the tax on it.
    Money due{};            // What would be paid without instalments in advance.
};
// The policy year from which the line's second premium holds, in plans whose premium changes.
int YearOfSecondPremium(const LineRow& line);
std::vector<YearPremium> PremiumsByYear(const LineRow& line, const plans::BenefitArgs& args, const Options& options);
// The tax on what is paid so many months after the commencement.
Money TaxOn(const LineRow& line, Money paid, int months, const Options& options);

// Years.cpp: fills the line's years up to the last row, and enters its returns in the calendar and the settlements.
void FillYears(LineRow& line, int lastRow, const Options& options, Illustration& result);
// Payouts.cpp
void AddToReturnCalendar(Illustration& result, QDate date, Money amount);
void PayInInstalments(LineRow& line, Money maturity, const plans::BenefitArgs& atMaturity, Illustration& result);
// Breakup.cpp
void FillBreakup(LineRow& line);
std::vector<BreakupRow> MaturityBreakup(const Illustration& result);

// Sums.cpp: adds the lines' years up, with the tax that they save.
void AddUpYears(Illustration& result, const Options& options);
// Totals.cpp
void FillTotals(Illustration& result, const Options& options);
// Reinvestment.cpp, BreakEven.cpp
void ReinvestReturns(Illustration& result, const Options& options);
void ReinvestLoans(Illustration& result, const Options& options);
void FindBreakEven(Illustration& result, const Options& options);

// Alternatives.cpp
// What an instalment of the line costs by now. Its record or the tariff may have changed since it was stored. None: there is no rate.
Figure PremiumToday(const LineRow& line);
void FillOtherModePremiums(LineRow& line, const Options& options);
void FillMemberPremiums(LineRow& line);
void FillCommission(LineRow& line);
void FillBackDating(LineRow& line);
// Funds.cpp, Annuities.cpp, Health.cpp
void ProjectUnitLinkedFunds(LineRow& line);
void FillAnnuityCalendar(LineRow& line);
void FillDependantBenefits(LineRow& line);
void FillHealthCover(LineRow& line);
void FillMedicalReport(Illustration& result);
// Scenarios.cpp
void FillEarlyDeathScenarios(Illustration& result, const Options& options);
void FillDisability(Illustration& result, const Options& options);
void FillCancerCoverStages(const LineRow& line, const Options& options, Illustration& result);
void FillDiseaseYears(const LineRow& line, Illustration& result);
void FillJeevanTarunScenarios(const LineRow& line, const Options& options, Illustration& result);
void FillBenefitIllustration(LineRow& line, Illustration& result);

// StoredPolicies.cpp: the policies on a member's life. Those of which nothing more will come, such as lapsed and surrendered ones, are left out
// unless they are wanted.
std::vector<Line> StoredPolicies(int member, bool endedToo);
// Whether the policy has come of one of these offers, and so is no other one. That offer is taken out, since it was sold once.
bool HasComeOf(std::vector<Line>& unsold, const Line& policy);

template<class Row> Row& RowAt(std::vector<Row>& rows, int index, const Illustration& result)
{
    while (int(rows.size()) <= index) {
        Row& row = rows.emplace_back();
        row.Year = int(rows.size());
        row.Date = result.StartDate.addYears(row.Year - 1);
        row.Age = AgeOnRow(result, row.Date);
    }
    return rows[size_t(index)];
}

}
