/*
 * Loads a missing picture: the result is empty and the user is told.
 */
#include "core/Pictures.h"
#include "support/Answers.h"
#include <gtest/gtest.h>

TEST(Pictures, AMissingOneIsTold)
{
    Answers user;
    EXPECT_TRUE(LoadImage(-1).isEmpty());
    EXPECT_EQ(user.said, QStringList{"Image No Not fould"});
}
