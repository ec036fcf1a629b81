/*
 * Drives message boxes, a prompt and a dialog with key presses, and checks how Try and BusyCursor
 * end when work fails. A box holds its caller until it is answered, so a test hands its keys to
 * InNextWindow before it makes the call that opens the window. The test of Try needs no keys:
 * Answers collects the messages there, and the test compares what was collected.
 */
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Errors.h"
#include "platform/system/InScreenLanguage.h"
#include "support/Faults.h"
#include "support/Keys.h"
#include "support/Pictures.h"
#include <QLabel>
#include <QPushButton>
#include <gtest/gtest-spi.h>

namespace {
struct Messages : testing::Test {
    Messages() { ApplyLook(*qApp); }
    // Shows one, leaves its picture and presses a key.
    void Answer(const QString& picture, int key)
    {
        // The lambda runs after Answer has returned, once the next box is open, so it copies
        // picture and key.
        InNextWindow([=] {
            KeepPicture(*TopWindow(), picture);
            PressKey(key);
        });
    }
    MessageBoxes boxes;
};
}

TEST_F(Messages, QuestionsAnswerToKeys)
{
    const std::vector<std::pair<int, bool>> cases{{Qt::Key_Return, true}, {Qt::Key_Y, true}, {Qt::Key_N, false}, {Qt::Key_Escape, false}};
    for (const auto& [key, yes] : cases) {
        Answer("question", key);
        EXPECT_EQ(boxes.Yes("Plan 836 has a rider. Do you want to add it ?"), yes) << key;
        Answer("loss", key);
        // Where something may be lost, Enter stops meaning yes: Return gave true above and has to
        // give false here, while Y gives true both times.
        EXPECT_EQ(boxes.MayLose("Changes were made. Do you really want to close"), yes && key != Qt::Key_Return) << key;
    }
    for (const bool loses : {false, true}) {
        Answer("choice", Qt::Key_N);
        EXPECT_FALSE(boxes.YesOrNo("Do you want to take a backup first?", loses));
        // N is an answer and returns false. Escape is none, and has to end the work with Abort
        // instead.
        Answer("choice", Qt::Key_Escape);
        EXPECT_THROW(boxes.YesOrNo("Do you want to take a backup first?", loses), Abort);
    }
    Answer("warning", Qt::Key_Return);
    boxes.Say("Plan 836 is not applicable for members of age 61. Please choose another plan or another member of the family, then work out the "
              "premium again",
              Ask::Warning);
    InNextWindow([] {
        KeepPicture(*TopWindow(), "prompt");
        EnterText("Yearly");
    });
    EXPECT_EQ(boxes.Text("Save as", "Name of the new layout", "Layout 1"), "Yearly");
}

TEST_F(Messages, SpeakTheUsersLanguageWhileAReportIsMadeInAnother)
{
    WriteRegValue("ScreenLanguage", "MAR");
    const InLanguage english("ENG");
    QString said;
    InNextWindow([&] {
        // Read while the box is open, since the key below closes it.
        said = TopWindow()->findChild<QLabel*>("message")->text();
        PressKey(Qt::Key_Return);
    });
    boxes.Say("No records to print");
    // Puts the setting back for later tests. The expected text then comes from InLanguage alone.
    WriteRegValue("ScreenLanguage", "ENG");
    const InLanguage marathi("MAR");
    EXPECT_EQ(said, Tr("No records to print"));
}

TEST_F(Messages, OnlyTheButtonPassesOverObjections)
{
    const std::vector<Ask::Objection> objections{{"Sum assured too small", "The least sum assured of this plan is 1,00,000."},
                                                 {"Too old", "Nobody over 55 can take this plan."}};
    for (const auto& [key, passed] : std::vector<std::pair<int, bool>>{{Qt::Key_Return, false}, {Qt::Key_Escape, false}, {Qt::Key_S, true}}) {
        Answer("underwriting", key);
        EXPECT_EQ(boxes.PassesOver(objections), passed) << key;
    }
}

TEST_F(Messages, TryShowsOnceAndLetsNothingPass)
{
    Answers answers;
    QStringList fields;
    const auto heard = [&](const QString& field) { fields << field; };
    EXPECT_TRUE(Try([] {}, heard));
    EXPECT_FALSE(Try([] { throw Abort{}; }, heard));
    EXPECT_EQ(answers.said.size() + fields.size(), 0);
    // This error names a field, which goes to heard along with the message. The runtime_error
    // below names none, so heard gets an empty one; its own text goes to the log and the user
    // reads Faults::sentence.
    EXPECT_FALSE(Try([] { throw DatabaseError{"Licence Date <= Today", "LicenceDate"}; }, heard));
    const Faults faults;
    EXPECT_FALSE(Try([] { throw std::runtime_error("out of paper"); }, heard));
    EXPECT_EQ(answers.said, QStringList({"Licence Date <= Today", Faults::sentence}));
    EXPECT_EQ(faults.logged, QStringList("out of paper"));
    EXPECT_EQ(fields, QStringList({"LicenceDate", ""}));
}

TEST_F(Messages, BusyCursorsNestAndEndWithAFailure)
{
    EXPECT_FALSE(Try([] {
        const BusyCursor outer;
        {
            const BusyCursor inner;
        }
        // Had the end of inner taken the cursor away for both, overrideCursor() would be null
        // here.
        EXPECT_EQ(QApplication::overrideCursor()->shape(), Qt::WaitCursor);
        throw Abort{};
    }));
    EXPECT_FALSE(QApplication::overrideCursor());
}

// No key is queued for this box. EXPECT_NONFATAL_FAILURE passes only if Say reports exactly one
// failure, and one that contains this text.
TEST_F(Messages, OneThatNoTestExpectsFailsItAtOnce) { EXPECT_NONFATAL_FAILURE(boxes.Say("Something is wrong"), "Something is wrong"); }

TEST_F(Messages, EnterPressesTheButtonThatHasTheFocus)
{
    Dialog dialog("Restore Database");
    auto* browse = look::Button("Browse...");
    int pressed = 0;
    QObject::connect(browse, &QPushButton::clicked, &dialog, [&] { ++pressed; });
    dialog.content->addWidget(browse);
    dialog.AddButton("O.K", QDialog::Accepted, true);
    ShowOnTop(dialog);
    browse->setFocus();
    PressKey(Qt::Key_Return);
    EXPECT_EQ(pressed, 1);
    // O.K would have accepted the dialog and closed it.
    EXPECT_TRUE(dialog.isVisible());
}
