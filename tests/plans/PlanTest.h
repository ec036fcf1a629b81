#pragma once
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "platform/data/NewDatabase.h"
#include "platform/data/Schema.h"
#include "support/TestDatabase.h"

namespace plans {

// Tests of calculations, on a new database with the reference rows and the starter tariff. AddRates and AddRows add a made-up tariff
// whose rates spell their own keys, so that a result shows which row was read.
class PlanTest : public testing::Test {
protected:
    TestDatabase db{Engine::BuiltIn};

    // The rate of age 30, term 20 and premium paying term 15 is 30.2015; from policy year 6 on it is 600 more.
    static Money RateOf(int age, int term, int ppt, int fromYear = 0)
    {
        return Money(100 * fromYear + age) + Money(term) / 100 + Money(ppt) / 10'000;
    }
    struct MadeUp {
        std::vector<int> ages, terms, ppts{};    // without ppts: those of the terms
        std::vector<int> fromYears{0};
        Dates dates = Always;
        Money classExtra = 0.3;
    };
    void AddRates(int plan, const MadeUp& rates)
    {
        QStringList rows{
            "PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tEndDate\tFromSumAssured\tToSumAssured\tAmount\tClass1"};
        for (const int age : rates.ages)
            for (const int term : rates.terms)
                for (const int ppt : rates.ppts.empty() ? std::vector{term} : rates.ppts)
                    for (const int year : rates.fromYears)
                        rows.append(QString("%1\t%2\t%3\t%4\t%5\t%6\t%7\t0\t999999999\t%8\t%9")
                                        .arg(plan)
                                        .arg(age)
                                        .arg(term)
                                        .arg(ppt)
                                        .arg(year)
                                        .arg(rates.dates.from.isValid() ? rates.dates.from.toString(Qt::ISODate) : "1900-01-01",
                                             rates.dates.to.toString(Qt::ISODate), RateOf(age, term, ppt, year).ToText(), rates.classExtra.ToText()));
        AddRows("BasicPremium", rows);
    }
    // Rows of any table, cells divided by tabs, the first line its columns.
    void AddRows(const QString& table, const QStringList& rows)
    {
        const TableInfo& info = *Schema::Get().Find(table);
        const QString key = info.Keys().size() == 1 ? info.Keys()[0]->name : QString();
        db->Transaction([&] { LoadRows(*db, table, rows, key.isEmpty() ? 1 : db->Int("select max(" + key + ") from " + table) + 1); });
        ForgetTariff();
    }
    // A policy that holder 1 has already.
    void AddPolicy(int plan, const char* status, Money accident, Money sum = 1'00'000)
    {
        AddRows("PolicyProposal",
                {"HolderInternalNo\tPlanInternalNo\tPolicyStatus\tAccidentAmount\tSumAssured\tAgencyInternalNo\tPolicyNo\tTerm\tPremiumPayiTerm\t"
                 "Mode\tPremium",
                 QString("1\t%1\t%2\t%3\t%4\t1\t1\t20\t20\tY\t5000").arg(plan).arg(status, accident.ToText(), sum.ToText())});
    }

    // A policy to start from: born 1 January of the year that makes the holder so old at commencement.
    static TPolicyDetail Policy(int age, int term, Money sum, const QString& mode = "Y", QDate doc = {2005, 6, 1})
    {
        TPolicyDetail policy;
        policy.DOC = policy.AsOnDate = policy.FUP = doc;
        policy.HolderBirthDate = doc.addYears(-age);
        policy.Term = policy.PremiumPayingTerm = term;
        policy.SumAssured = sum;
        policy.Mode = mode;
        return policy;
    }
};

inline std::ostream& operator<<(std::ostream& out, const TPolicyDetail& p)
{
    return out << "term " << p.Term << ", sum " << p.SumAssured.ToText().toStdString() << ", mode " << p.Mode.toStdString();
}

}

inline std::ostream& operator<<(std::ostream& out, Money amount) { return out << amount.ToText().toStdString(); }
