#include "corrections/Dialogs.h"
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "programs/MainScreens.h"

// Every dialog of the program, entered from its fields alone. RECORD=Loan keeps to those with Loan in their name.

using namespace corrections;

namespace {
// Plans, families and bills are entered line by line, as CorrectionsTest.cpp does. A letterhead remembers the fonts of the styles that were tried.
const QStringList ownTests{"Quotation", "Planner", "GroupPresentation", "BestCombination", "Goal", "CommissionReceipt", "PlanMix", "LetterHead"};
}

class EveryRecord : public sample::SampleTest {};
BOTH_ENGINES(EveryRecord);

TEST_P(EveryRecord, CorrectedIsAsTypedAtOnce)
{
    ScreenWindows screens;
    AddMainScreens(screens);
    for (const Entity* entity : screens.Entities()) {
        const bool hasOwnTest = std::ranges::any_of(ownTests, [&](const QString& name) { return entity->name.startsWith(name); });
        if (entity->HasRecord() && !entity->pages.empty() && !hasOwnTest && entity->name.contains(qEnvironmentVariable("RECORD")))
            Try({RecordOf(*entity, screens)}, 4);
    }
}
