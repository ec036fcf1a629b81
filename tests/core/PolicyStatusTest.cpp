/*
 * Checks the two ends of grace after a due date, without a fee and still in force, and the texts
 * of status codes.
 */
#include "core/PolicyStatus.h"
#include <gtest/gtest.h>

TEST(PolicyStatus, GraceOfADueDate)
{
    const struct {
        const char* mode;
        // From 31 January one month ends on 28 February, but 30 days end on 2 March, and inForce
        // takes the later.
        QDate due, withoutFee, inForce;
    } cases[] = {{"Y", {2021, 1, 31}, {2021, 2, 28}, {2021, 3, 2}},  {"Q", {2021, 3, 15}, {2021, 4, 15}, {2021, 4, 15}},
                 {"S", {2021, 1, 31}, {2021, 2, 15}, {2021, 2, 15}}, {"E", {2021, 1, 31}, {2021, 2, 15}, {2021, 2, 15}},
                 {"P", {2021, 1, 31}, {2021, 1, 31}, {2021, 3, 2}},  {"X", {2021, 1, 31}, {2021, 1, 31}, {2021, 1, 31}}};
    for (const auto& c : cases) {
        EXPECT_EQ(GetGracePeriodEnd(c.mode, c.due), c.withoutFee) << c.mode;
        EXPECT_EQ(GetGraceEnd(c.mode, c.due), c.inForce) << c.mode;
    }
}

TEST(PolicyStatus, AnUnknownStatusHasNoText)
{
    EXPECT_EQ(GetPolicyStatusText("E"), "Reduced Paidup");
    EXPECT_EQ(GetPolicyStatusText("S"), "Surrendered");
    EXPECT_EQ(GetPolicyStatusText("Z"), "");
}
