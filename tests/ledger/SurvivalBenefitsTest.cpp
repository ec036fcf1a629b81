#include "ledger/SurvivalBenefits.h"
#include "ledger/Book.h"

class SurvivalBenefits : public LedgerTest {
protected:
    // Plan 75 over 20 years pays after 5, 10 and 15.
    int MoneyBack(const char* unpaid = "15.3.2025") { return Policy("Y", D("15.3.2006"), 20, 5'000, D(unpaid), {{"PlanInternalNo", 75}}); }
    void Pay(int policy, const char* day, int amount)
    {
        Enter("Maturity", "CLA", D(day), {{"PolicyPropInternalNo", policy}, {"MaturityType", "SB"}, {"Amount", amount}});
    }
};
BOTH_ENGINES(SurvivalBenefits);

// A cheque may come before the benefit falls due or long after, and the agent knows only those that came since the policy is in his book.
TEST_P(SurvivalBenefits, AreSettledInTheirOrder)
{
    const struct {
        const char* what;
        std::vector<const char*> claims;
        QStringList paid;    // The claims by their numbers from 1 on, with the due dates that they settle.
    } cases[]{{"none", {}, {}},
              {"on its day", {"15.3.2011"}, {"15.3.2011 1"}},
              {"some weeks late, and early", {"2.4.2011", "1.3.2016"}, {"15.3.2011 1", "15.3.2016 2"}},
              {"the older ones aren't known", {"20.6.2021"}, {"15.3.2021 1"}},
              {"entered backwards", {"15.3.2021", "15.3.2016"}, {"15.3.2016 2", "15.3.2021 1"}},
              {"both after the second", {"1.4.2016", "1.5.2016"}, {"15.3.2011 1", "15.3.2016 2"}},
              {"with its papers", {"1.12.2010"}, {"15.3.2011 1"}},
              {"years ahead", {"1.1.2010"}, {}},
              {"one more than there are", {"1.4.2011", "1.4.2016", "1.4.2021", "1.5.2021"}, {"15.3.2011 1", "15.3.2016 2", "15.3.2021 3"}}};
    for (const auto& c : cases) {
        const int policy = MoneyBack();
        int number = 0;
        for (const char* day : c.claims) Pay(policy, day, ++number);
        QStringList paid;
        for (const ledger::SurvivalBenefit& benefit : ledger::ReadSurvivalBenefits(*db, {policy}).value(policy))
            if (benefit.IsClaimed()) paid << ::Shown(benefit.due) + ' ' + benefit.paid.ToText();
        EXPECT_EQ(paid, c.paid) << c.what;
    }
}

// New terms begin with the first premium that is paid on them, whatever day was entered. Plan 14 pays nothing before its end.
TEST_P(SurvivalBenefits, AreThoseOfTheTermsInForceOnTheirDay)
{
    const struct {
        const char *what, *unpaid, *converted;
        QStringList benefits;
    } cases[]{{"between two benefits", "15.3.2013", "15.3.2013", {"15.3.2011"}},
              {"paid ahead on the terms before", "15.3.2025", "15.3.2020", {"15.3.2011", "15.3.2016", "15.3.2021"}},
              {"lapsed before they began", "15.3.2013", "15.3.2018", {"15.3.2011", "15.3.2016", "15.3.2021"}}};
    for (const auto& c : cases) {
        const int policy = MoneyBack(c.unpaid);
        Convert(policy, D(c.converted), {{"PlanInternalNo", 14}, {"Premium", 4'000}});
        QStringList benefits;
        for (const ledger::SurvivalBenefit& benefit : ledger::ReadSurvivalBenefits(*db, {policy}).value(policy)) benefits << ::Shown(benefit.due);
        EXPECT_EQ(benefits, c.benefits) << c.what;
    }
}
