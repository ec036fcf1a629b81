/*
 * Checks that Home goes back from a later page to the first one without reloading it, and reloads
 * it when it is already the active page.
 */
#include "shell/PageStack.h"
#include "platform/forms/TfrmBase.h"
#include <gtest/gtest.h>

namespace {
struct Page : TfrmBase {
    void Reload() override { ++readings; }
    int readings = 0;
};
}

TEST(PageStack, HomeLeadsToTheFirstPageAndReadsItAnewThere)
{
    PageStack pages;
    auto *home = new Page, *other = new Page;
    pages.Show("Home", [=] { return home; });
    pages.Show("Other", [=] { return other; });
    pages.Home();
    EXPECT_EQ(pages.Active(), home);
    EXPECT_EQ(home->readings, 0);
    pages.Home();
    EXPECT_EQ(home->readings, 1);
}
