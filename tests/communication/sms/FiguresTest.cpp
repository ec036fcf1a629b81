#include "communication/sms/Figures.h"
#include "platform/system/Today.h"
#include "support/TestDatabase.h"

using namespace sms;

class MessageFigures : public DatabaseTest {};
BOTH_ENGINES(MessageFigures);

// A yearly premium of 10,000 under a plan whose tax of 2.25 % ended on 21/9/2025.
TEST_P(MessageFigures, APremiumIsReckonedForTheDayOnWhichItCanBePaid)
{
    struct Case {
        QDate today, due;
        int withTax, lateFee;
        const char* why;
    };
    for (const Case& c : {Case{{2025, 9, 1}, {2025, 9, 10}, 10'225, 0, "due while there is tax"},
                          Case{{2025, 9, 10}, {2025, 9, 28}, 10'000, 0, "announced ahead: the tax of its due date"},
                          Case{{2025, 10, 15}, {2025, 9, 10}, 10'000, 79, "overdue: the tax of today, and a month of interest at 9.5 %"}}) {
        const ClockAt then(c.today);
        NamedValues row(QVariantMap{{"PlanInternalNo", 814},
                                    {"DOC", c.due.addYears(-8)},
                                    {"FUP", c.due},
                                    {"PremiumPayiTerm", 20},
                                    {"DueDate", c.due},
                                    {"Mode", "Y"},
                                    {"PremiumWithTax", {}},
                                    {"LateFee", {}}});
        row.SetAmount("ActualPremium", 10'000);
        AddPremiumFigures(row);
        EXPECT_EQ(row.Amount("PremiumWithTax"), c.withTax) << c.why;
        EXPECT_EQ(row.Amount("LateFee"), c.lateFee) << c.why;
    }
}
