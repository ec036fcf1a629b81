/*
 * Works out seven yearly rows of figures for each agency. The constructor fixes the years of every
 * agency and notes the earliest start and latest end; the three Add methods then read policies,
 * premiums and commission from that start on and look up the row for each date with Year. Rows
 * adds to totals kept in the object, so an object serves one call: a second would count everything
 * twice.
 */
#include "reports/sales/AgencyYears.h"
#include "core/PaidPremiums.h"
#include "core/PolicyPeriods.h"
#include "plans/premium/Commission.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "reports/common/Commission.h"
#include "reports/common/Instalments.h"
#include <map>

namespace reports {
namespace {
constexpr int shown = 7;

struct Record {
    QDate begin;    // Each year begins on its day and month.
    QDate start;    // of the first year shown
    AgencyYear years[shown];
};

class Performance {
public:
    Performance(Database& db, int agency, bool financialYearWise) : db(db)
    {
        RecordSet agencies(db, "select * from Agency where " +
                                   QString(agency ? "AgencyInternalNo = :agency" : "InUse = 1 and AgencyName <> 'Others'") +
                                   " order by AgencyName, AgencyInternalNo");
        agencies.Open(agency ? Values{{"agency", agency}} : Values());
        for (int i = 0; i < agencies.Count(); ++i) {
            const Row row = agencies.At(i);
            // An agency without a date of its own falls back on the licence date and, failing
            // that, on the financial year.
            QDate begin = row.Date(row.Has("AgentSince") ? "AgentSince" : "LicenceDate");
            if (financialYearWise || !begin.isValid()) begin = GetFinancialYear(Today()).StartDate;
            Record& record = records[row.Int("AgencyInternalNo")];
            // Insertions into a std::map leave its elements where they are, so the pointer stays
            // good. The vector keeps the query's order by name, which the map, sorted by number,
            // would lose.
            order.push_back(&record);
            record.begin = begin;
            // With 8 whole years since 10 June 2015, start is 10 June 2017 and the seventh year
            // begins on 10 June 2023. For an agent of less than six years, start lies before
            // begin.
            record.start = begin.addYears(WholeYears(begin, Today()) - (shown - 1));
            // An invalid QDate sorts before all valid ones: std::min would keep it, hence the
            // test, while std::max replaces it by itself.
            from = from.isValid() ? std::min(from, record.start) : record.start;
            until = std::max(until, record.start.addYears(shown));
            for (int y = 0; y < shown; ++y) {
                const int year = record.start.year() + y;
                // 2009 gives "2009-10" and 1999 gives "1999-00".
                record.years[y].YearNo = QString("%1-%2").arg(year).arg((year + 1) % 100, 2, 10, QChar('0'));
                record.years[y].AgencyName = row.Text("AgencyName");
            }
        }
    }

    std::vector<AgencyYear> Rows()
    {
        AddPolicies();
        AddPremiums();
        AddCommission();
        std::vector<AgencyYear> rows;
        // Going year by year, with the agencies by name within each, lets the stable sort keep the
        // names in order among equal labels.
        for (int y = 0; y < shown; ++y)
            for (const Record* record : order) rows.push_back(record->years[y]);
        // An agency whose year begins later is still in the one before.
        std::ranges::stable_sort(rows, {}, &AgencyYear::YearNo);
        return rows;
    }

private:
    // Hands each row of a listed agency to add and skips those of other agencies. The query must
    // select AgencyInternalNo and use :from.
    template<class F> void Each(const QString& sql, F add)
    {
        RecordSet rows(db, sql);
        rows.Open({{"from", from}});
        for (int i = 0; i < rows.Count(); ++i)
            if (const auto found = records.find(rows.At(i).Int("AgencyInternalNo")); found != records.end()) add(found->second, rows.At(i));
    }
    // The year a day lies in. Those of an agent since a 29 February begin on the 28th only where there is no 29th.
    AgencyYear* Year(Record& record, QDate date)
    {
        // With begin on 10 June 2015 and start in 2017, 1 March 2024 comes before its 10 June, so
        // y is 2024 - 2017 - 1 = 6, the last row. Callers must expect null: from is the earliest
        // start of all agencies, so others get rows that are too old for them.
        const bool isBeforeItsDay = date < record.begin.addYears(date.year() - record.begin.year());
        const int y = date.year() - record.start.year() - isBeforeItsDay;
        return y >= 0 && y < shown ? &record.years[y] : nullptr;
    }

    void AddPolicies()
    {
        const FirstPremiums premiums;
        Each("select p.PolicyPropInternalNo, p.AgencyInternalNo, t.Date as DOC, p.HolderInternalNo, p.Premium, " + AsSold("SumAssured") +
                 " as SumSold from PolicyProposal p "
                 "join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo where t.Date >= :from",
             [&](Record& record, Row policy) {
                 AgencyYear* const year = Year(record, policy.Date("DOC"));
                 if (!year) return;
                 // A holder of two policies in the same year is counted once.
                 year->Lives.insert(policy.Int("HolderInternalNo"));
                 year->NoOfLives = int(year->Lives.size());
                 ++year->NoOfPolicy;
                 year->TotalSumAssured += policy.Amount("SumSold");
                 year->FPI += premiums.Of(policy);
             });
    }

    void AddPremiums()
    {
        const auto add = [&](Record& record, QDate date, Money amount) {
            if (AgencyYear* const year = Year(record, date)) year->TotalPremium += amount;
        };
        const QString paidOn = "coalesce(" + PaymentDay("d") + ", d.DueDate)";
        Each("select p.AgencyInternalNo, " + paidOn +
                 " as Date, d.PremiumAmount from PremiumDue d join PolicyProposal p on p.PolicyPropInternalNo = d.PolicyPropInternalNo "
                 "where d.AdjustAmount > 0 and not " +
                 IsWaived("d") + " and " + paidOn + " >= :from",
             [&](Record& record, Row due) { add(record, due.Date("Date"), due.Amount("PremiumAmount")); });
        // Instalments before the first row were paid when they fell due.
        RecordSet policies(db,
                           "select p.PolicyPropInternalNo, p.AgencyInternalNo, p.Mode, p.Premium, p.PremiumPayiTerm, t.Date as DOC "
                           "from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo where "
                           "coalesce((select min(DueDate) from PremiumDue d where d.PolicyPropInternalNo = p.PolicyPropInternalNo), :from) >= :from");
        // A policy without any due passes, as :from equals itself. One whose first due lies before
        // :from is left out, since only instalments before the first row are wanted here.
        policies.Open({{"from", from}});
        const Instalments instalments(policies.Rows(), from, until);
        for (const Row& policy : policies.Rows())
            if (const auto found = records.find(policy.Int("AgencyInternalNo")); found != records.end())
                for (const Instalment& instalment : instalments.Of(policy))
                    if (instalment.isPaid && !instalment.isPosted) add(found->second, instalment.date, instalment.premium);
    }

    // A bill counts on the first day of its month.
    void AddCommission()
    {
        // The query compares calendar years only; Year drops the months before an agency's start.
        // For a year that begins on 10 June, the June bill, dated the 1st, still belongs to the
        // year before.
        Each("select c.AgencyInternalNo, c.Month, c.Year, d.DueDate, d.CommissionAmount, t.Date from CommissionDetail d "
             "join Commission c on c.CommissionInternalNo = d.CommissionInternalNo "
             "join InsuranceTransaction t on t.TransactionInternalNo = d.PolicyPropInternalNo where c.Year >= YearOf(:from)",
             [&](Record& record, Row line) {
                 AgencyYear* const year = Year(record, plans::GetBillMonth(line.Text("Month"), line.Int("Year")));
                 const bool isFirstYear = BandOf(line.Date("Date"), line.Date("DueDate")) == FirstYear;
                 if (year) (isFirstYear ? year->SumComm1 : year->SumComm2) += line.Amount("CommissionAmount");
             });
    }

    Database& db;
    std::map<int, Record> records;
    // Points into records, so nothing may be erased from that map.
    std::vector<Record*> order;
    QDate from, until;    // of all years shown
};
}

std::vector<AgencyYear> spAgencyPerformance(Database& db, int agency, bool financialYearWise)
{
    return Performance(db, agency, financialYearWise).Rows();
}

}
