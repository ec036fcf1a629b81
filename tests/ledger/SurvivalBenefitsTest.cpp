#include "ledger/SurvivalBenefits.h"
#include "ledger/Book.h"

class SurvivalBenefits : public LedgerTest {
protected:
    // Plan 75 over 20 years pays after 5, 10 and 15.
    int MoneyBack() { return Policy("Y", D("15.3.2006"), 20, 5'000, D("15.3.2025"), {{"PlanInternalNo", 75}}); }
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
