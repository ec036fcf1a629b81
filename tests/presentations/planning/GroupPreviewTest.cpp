/*
 * Lays out the preview of a stored group presentation and checks that the premium of each of its
 * lines appears in the printed text.
 */
#include "fixtures/SampleTest.h"
#include "platform/data/Show.h"
#include "platform/print/writers/Write.h"
#include "presentations/planning/Planning.h"
#include "reports/Settings.h"

class GroupPreview : public sample::SampleTest {};
BOTH_ENGINES(GroupPreview);

TEST_P(GroupPreview, ShowsThePremiumOfEachMembersLine)
{
    const int group = db.Int("select min(GroupPresentationInternalNo) from GroupPresentation");
    const print::Pages pages = print::LayOut(std::make_shared<print::Report>(Make(planning::GroupPreview(), {{"record", group}})));
    QString text;
    for (const print::Page& page : pages.pages)
        for (const print::Item& item : page.items) text += item.text + '\n';
    const std::vector<lines::PlanLine> lines = planning::groupLines.Load(group);
    // With no lines the loop below would pass without checking anything, so at least two are
    // required.
    ASSERT_GT(lines.size(), 1u);
    for (const lines::PlanLine& line : lines) EXPECT_TRUE(text.contains(FormatAmount("#,0", line.Premium))) << line.HolderInternalNo;
    // The PDF is written only when PICTURES names a folder, so an ordinary run leaves no file.
    if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty()) print::Write(pages, folder + "/group.pdf");
}
