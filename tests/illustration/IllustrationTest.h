#pragma once
#include "core/Amounts.h"
#include "fixtures/EveryPlan.h"
#include "illustration/Illustration.h"
#include "lines/Price.h"
#include "platform/system/Today.h"
#include "support/TestDatabase.h"
#include <QCoreApplication>
#include <cmath>

namespace illustration {

// Tests of illustrations, on a tariff that prices every plan.
class IllustrationTest : public testing::Test {
protected:
    static inline const QDate start{2020, 12, 26};

    static void SetUpTestSuite()
    {
        if (db) return;
        const ClockAt today{start};
        db = std::make_unique<TestDatabase>(Engine::BuiltIn);
        qAddPostRoutine([] { db.reset(); });
        sample::LoadTariffOfEveryPlan(**db);
    }

    // A line as a quotation has it before it is priced. Its holder is no member, and pays 30 % tax.
    static Line Unpriced(int plan, int age, int term, int ppt, Money sum, const QString& mode = "Y", QDate doc = start)
    {
        Line line;
        line.DOC = line.AsOnDate = doc;
        line.HolderBirthDate = doc.addYears(-age).addDays(-30);
        line.ProposerBirthDate = age < 18 ? doc.addYears(-35) : line.HolderBirthDate;
        line.Term = term;
        line.PremiumPayingTerm = ppt;
        line.Mode = mode;
        line.IncomeTaxSlab = 30;
        lines::ChoosePlan(line, plan);
        lines::SetSum(line, sum);
        return line;
    }
    static Line Priced(Line line, lines::Given given = lines::Given::Sum)
    {
        static_cast<lines::PlanLine&>(line) = lines::Priced(line, given);
        return line;
    }
    static Line Endowment(Money sum = 5'00'000) { return Priced(Unpriced(814, 30, 20, 20, sum)); }
    static Line MoneyBack(Money sum = 2'00'000) { return Priced(Unpriced(820, 30, 20, 15, sum)); }
    static Line UnitLinked(const QString& mode = "Y", Money premium = 50'000)
    {
        Line line = Unpriced(835, 30, 15, 15, 5'00'000, mode);
        line.Premium = premium;
        line.NAV = 10;
        line.AnnualReturn = 8;
        return Priced(line, lines::Given::Premium);
    }

    static inline std::unique_ptr<TestDatabase> db;
    ClockAt clock{start};
};

// What flows at the starts of years is worth at the first one. At the yield of a policy that is nothing.
inline double Discounted(const std::vector<Money>& flows, Money rate)
{
    double sum = 0;
    for (size_t year = 0; year < flows.size(); ++year) sum += flows[year].ToDouble() / std::pow(1 + rate.ToDouble() / 100, double(year));
    return sum;
}

inline std::vector<Money> ColumnOf(const std::vector<YearRow>& years, Money YearRow::*figure)
{
    std::vector<Money> column;
    for (const YearRow& year : years) column.push_back(year.*figure);
    return column;
}

}
