/*
 * Tests the window that shows forms kept as PDF files in folders below DataFolder("Forms"). A file
 * is found by the number at the start of its name, and a missing or unreadable one has to leave a
 * message. Both tests write their own file and remove its folder at the end.
 */
#include "clients/ui/DocumentView.h"
#include "communication/ui/TrfmLICForm.h"
#include "platform/print/RichText.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Settings.h"
#include "support/Answers.h"
#include "support/Keys.h"
#include <QDir>
#include <QLabel>
#include <QPushButton>

TEST(FormsViewer, AFormIsFoundByTheNumberInItsFileName)
{
    const print::Report form{.page = print::A4(), .body = {print::RichBlock("<h1>Form of nomination</h1>")}};
    print::Write(print::LayOut(std::make_shared<const print::Report>(form)), DataFolder("Forms/Servicing") + "/39 Nomination.pdf");
    Answers answers;
    TrfmLICForm viewer;
    viewer.show();
    // The one file there has the number 39, which also begins with a 3, so the whole number has to
    // be compared.
    viewer.ShowForm(3, "Loan");
    EXPECT_EQ(answers.said, QStringList("The form Loan is not there yet. Please save it as \"3 Loan.pdf\" in a folder below " + DataFolder("Forms")));
    EXPECT_TRUE(viewer.findChild<DocumentView*>()->IsEmpty());
    viewer.ShowForm(39, "Nomination");
    EXPECT_EQ(answers.said.size(), 1);
    EXPECT_FALSE(viewer.findChild<DocumentView*>()->IsEmpty());
    QCoreApplication::processEvents();
    KeepPicture(viewer, "forms-viewer");
    QDir(DataFolder("Forms/Servicing")).removeRecursively();
}

TEST(FormsViewer, AFormThatCantBeReadIsNotPrinted)
{
    QFile file(DataFolder("Forms/Servicing") + "/40 Loan.pdf");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("half a download") > 0);
    file.close();
    TrfmLICForm viewer;
    viewer.ShowForm(40, "Loan");
    EXPECT_EQ(viewer.findChild<QLabel*>("note")->text(), "40 Loan can't be read");
    // Compares two truths, so "&Print" has to be disabled and the other buttons enabled.
    for (const QPushButton* button : viewer.findChildren<QPushButton*>()) EXPECT_EQ(button->isEnabled(), button->text() != "&Print");
    QDir(DataFolder("Forms/Servicing")).removeRecursively();
}
