/*
 * Puts three questions to documents made from the program's screens: whether a slip put right,
 * another typing order or a field emptied first leaves a difference. The constructor fills the
 * screens before it asks for their records, and a test that needs more documents appends them
 * before TryAll goes through the list.
 */
#include "companion/Schedule.h"
#include "corrections/Dialogs.h"
#include "corrections/Documents.h"
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "programs/MainScreens.h"

// Every dialog of the program, entered from its fields alone. RECORD=Loan keeps to those with Loan in their name.

using namespace corrections;

class EveryRecord : public sample::SampleTest {
protected:
    EveryRecord()
    {
        AddMainScreens(screens);
        screens.Add(companion::SMSSchedule());
        records = OtherRecords(screens);
    }

    void TryAll(int each, const Question& question)
    {
        // Where RECORD is not set, the variable reads as an empty text, which any name contains,
        // so no record is left out.
        for (const Document& record : records)
            if (record.name.contains(qEnvironmentVariable("RECORD"))) Try({record}, each, question);
    }

    ScreenWindows screens;
    std::vector<Document> records;
};
BOTH_ENGINES(EveryRecord);

TEST_P(EveryRecord, CorrectedIsAsTypedAtOnce) { TryAll(4, DifferencesAfterSlips); }

TEST_P(EveryRecord, IsTheSameInWhateverOrderItIsTyped)
{
    for (const Document& document : {Policies(), Proposals()}) records.push_back(document);
    TryAll(4, DifferencesInAnotherOrder);
}

TEST_P(EveryRecord, IsTheSameIfAFieldIsEmptiedBeforeItIsTypedAnew)
{
    for (const Document& document : {WholePolicies(screens), Proposals(), Quotations()}) records.push_back(document);
    TryAll(4, DifferencesByEmptying);
}
