/*
 * Fills three tables with 20,000 joined rows and times the opening of a record set over them
 * against a plain query that fetches each value.
 */
#include "bench/Measure.h"
#include "platform/data/RecordSet.h"
#include <QSqlRecord>

class RecordSets : public Bench {};
BOTH_ENGINES(RecordSets);

TEST_P(RecordSets, Open)
{
    // Numbers from 1 to 20,000, put before each insert so that the engine makes the rows itself.
    const QString count = "with recursive n(i) as (select 1 union all select i + 1 from n where i < 20000) ";
    db->Execute(count + "insert into Member (MemberInternalNo, Name, PrintName, BirthDate) "
                        "select i, 'Ramesh Kulkarni ' || i, 'Shri Ramesh Kulkarni ' || i, AddMonths('1960-05-17', i % 500) from n");
    db->Execute(count + "insert into InsuranceTransaction (TransactionInternalNo, Date, No, Type) "
                        "select i, AddMonths('2004-06-10', i % 240), i, 'POL' from n");
    // Member, transaction and policy share the number i, so the joins below give one row for each
    // policy. Policy 1,000 has a premium of 1,250 and a sum of 100,000.
    db->Execute(
        count +
        "insert into PolicyProposal (PolicyPropInternalNo, PolicyNo, AgencyInternalNo, HolderInternalNo, PlanInternalNo, Term, PremiumPayiTerm, "
        "Mode, Premium, SumAssured, LastUnPaidPremium, PolicyStatus) select i, 950000000 + i, 1, i, 814, 20, 20, 'Y', i * 1.25, "
        "i * 100, AddMonths('2024-06-10', i % 12), 'R' from n");
    const QString sql = "select p.*, m.Name, m.PrintName, m.BirthDate, t.Date as DOC, t.No from PolicyProposal as p join Member as m on "
                        "m.MemberInternalNo = p.HolderInternalNo join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo";
    const auto bare = [&] {
        QSqlQuery query = db->Run(sql);
        const int columns = query.record().count();
        while (query.next())
            for (int i = 0; i < columns; ++i) query.value(i);
    };
    // Made once and opened again in each turn, so the count at the end also shows that opening
    // replaces the rows and doesn't add to them.
    RecordSet set(*db, sql, "PolicyProposal");
    const auto ours = [&] { set.Open(); };
    Measure("open a record set of 20,000 policies", Ratio(9, ours, bare), 2);
    ASSERT_EQ(set.Count(), 20'000);
}
