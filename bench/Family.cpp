/*
 * Builds a small and a large book in turn and times the pages of the same ten families in both.
 * AllPages returns the time and leaves the policy and row counts in members, which the test uses
 * to prove that the books differ in size but the pages do not.
 */
#include "bench/Measure.h"
#include "fixtures/SampleBook.h"
#include "platform/system/Today.h"
#include "presentations/family/GlancePages.h"

// What one family costs must not depend on the size of the book.
class OneFamily : public Bench {
protected:
    // All pages of the first families, which are the same in a book of any size.
    double AllPages(int families)
    {
        TestDatabase book(GetParam());
        sample::FillSampleBook(*book, families);
        if (book->IsServer()) book->Execute("analyze");
        policies = book->Int("select count(*) from PolicyProposal");
        std::vector<int> first;
        for (QSqlQuery keys = book->Run("select FamilyInternalNo from Family order by FamilyInternalNo limit 10"); keys.next();)
            first.push_back(keys.value(0).toInt());
        return Least(7, [&](int) {
            // Started anew in each run, so that it ends as the total of one run and not of seven.
            rows = 0;
            for (const int key : first) {
                // One glance serves all pages of a family, and no run inherits it from another.
                family::TDmFamilyGlance glance({family::Selection::Family, key});
                for (const family::GlancePage& page : family::GlancePages()) {
                    const auto set = page.MakeSet(*book);
                    page.fill(*set, glance);
                    rows += set->Count();
                }
            }
        });
    }
    int policies = 0, rows = 0;
};
BOTH_ENGINES(OneFamily);

TEST_P(OneFamily, InABookOfTenThousandPolicies)
{
    const double small = AllPages(23);
    // The second call of AllPages overwrites `rows`, so the first count is copied here.
    const int rowsOfSmall = rows;
    const double large = AllPages(2'300);
    ASSERT_GE(policies, 10'000);
    ASSERT_NEAR(rows, rowsOfSmall, rowsOfSmall / 10.0);
    Measure("a family at a glance among 10,000 policies, against 100", large, small, 2);
}
