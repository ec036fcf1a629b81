#include "corrections/Dialogs.h"
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "programs/MainScreens.h"

// Every dialog of the program, entered from its fields alone. RECORD=Loan keeps to those with Loan in their name.

using namespace corrections;

class EveryRecord : public sample::SampleTest {};
BOTH_ENGINES(EveryRecord);

TEST_P(EveryRecord, CorrectedIsAsTypedAtOnce)
{
    ScreenWindows screens;
    AddMainScreens(screens);
    for (const Document& record : OtherRecords(screens))
        if (record.name.contains(qEnvironmentVariable("RECORD"))) Try({record}, 4);
}
