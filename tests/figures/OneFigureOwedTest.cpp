#include "figures/PolicyStates.h"

class WhatIsOwed : public PolicyStates {};
BOTH_ENGINES(WhatIsOwed);

// Status, and the number of premiums that lie open up to the day, as patterns.
TEST_P(WhatIsOwed, EachPolicyStandsAsItsStateSays)
{
    const std::map<QString, QString> expected{{"paying", "I0"},
                                              {"overdue by one premium", "I1"},
                                              {"overdue by four premiums", "E4"},
                                              {"overdue since before its second premium", "R4"},
                                              {"overdue, converted to a longer mode", "E2"},
                                              {"overdue, converted to a shorter mode", "R5"},
                                              {"paid ahead", "I0"},
                                              {"owing a single premium", "I1"},
                                              {"reduced", "R3"},
                                              {"unpaid for six years", "[LR]7"},
                                              {"claimed", "C1"},
                                              {"surrendered", "S3"},
                                              {"matured", "M0"},
                                              {"matured after it was reduced", "R[0-9]+"}};
    std::map<QString, int> count;
    for (const PolicyInState& policy : InEveryState()) {
        QSqlQuery row = db->Run("select PolicyStatus || (select count(*) from PremiumDue as d where d.PolicyPropInternalNo = p.PolicyPropInternalNo "
                                "and PremiumAmount > AdjustAmount and DueDate <= :today) from PolicyProposal as p where PolicyPropInternalNo = :key",
                                {{"key", policy.key}, {"today", policy.today}});
        ASSERT_TRUE(row.next());
        EXPECT_TRUE(QRegularExpression('^' + expected.at(policy.state) + '$').match(row.value(0).toString()).hasMatch())
            << qPrintable(policy.state + ": " + row.value(0).toString()) << ", plan " << policy.sale->plan->traits.planNo;
        ++count[policy.state];
    }
    for (const auto& [state, standing] : expected) EXPECT_GT(count[state], 10) << qPrintable(state);
    EXPECT_EQ(db->Int("select count(*) from OtherPolicyPremium where OtherPolicyInternalNo = :key and DueDate <= :today",
                      {{"key", EnterAnotherInsurers().key}, {"today", day}}),
              2);
}
