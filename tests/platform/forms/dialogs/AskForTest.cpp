/*
 * Checks the file dialogs by working them from a timer while the asking function waits for its
 * answer. The first test types a name under a chosen kind and compares the path returned, the
 * second looks at the pattern offered for photos.
 */
#include "platform/forms/dialogs/AskFor.h"
#include "support/Print.h"
#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QRegularExpression>
#include <QTemporaryDir>
#include <QTimer>
#include <gtest/gtest.h>

TEST(AskForFile, TheEndingFollowsTheKindUnlessAnotherWasTyped)
{
    const QTemporaryDir folder;
    const QString pdf = "PDF Files (*.pdf)", rtf = "RTF (*.rtf)", all = "All Files (*)";
    // In "Dues 31.12.2026" the part after the last dot is no ending, so .pdf is added. A suggested
    // "Dues.pdf" left as it is under RTF becomes "Dues.rtf", but a typed "Dues.rtf" stays under
    // PDF.
    const struct {
        QString suggested, kind, typed, file;
    } cases[] = {
        {"Dues", pdf, "Dues", "Dues.pdf"},
        {"Dues", pdf, "Dues.RTF", "Dues.RTF"},
        {"Dues", pdf, "Dues 31.12.2026", "Dues 31.12.2026.pdf"},
        {"Dues", pdf, "Dues of Mr. Rao", "Dues of Mr. Rao.pdf"},
        {"Dues.pdf", rtf, "Dues.pdf", "Dues.rtf"},
        {"Dues.pdf", pdf, "Dues.rtf", "Dues.rtf"},
        {"Dues.pdf", all, "Dues.pdf", "Dues.pdf"},
    };
    for (const auto& [suggested, kind, typed, file] : cases) {
        // Queued first, because the call below returns after the dialog has closed.
        QTimer::singleShot(0, [&] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            dialog->selectNameFilter(kind);
            dialog->findChild<QLineEdit*>()->setText(folder.filePath(typed));
            // Accepting is not public in QFileDialog but is in QDialog, and being virtual it still
            // runs the file dialog's own version.
            static_cast<QDialog*>(dialog)->accept();
        });
        EXPECT_EQ(AskForFile(nullptr, suggested, pdf + ";;" + rtf + ";;" + all), folder.filePath(file));
    }
}

// Some desktops' own dialogs tell capitals from small letters.
TEST(AskForFileToRead, CamerasWriteEndingsInCapitals)
{
    QTimer::singleShot(0, [] {
        auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        // The first pattern of the first kind: what follows the bracket, up to the first blank.
        const QString pattern = dialog->nameFilters().value(0).section('(', 1).section(' ', 0, 0);
        for (const char* photo : {"IMG_0001.JPG", "scan.jpg"})
            EXPECT_TRUE(QRegularExpression::fromWildcard(pattern, Qt::CaseSensitive).match(photo).hasMatch()) << qPrintable(pattern);
        // Closing without a choice gives the empty answer expected below.
        dialog->close();
    });
    EXPECT_EQ(AskForFileToRead(nullptr, "Photo", "Photos (*.jpg *.png);;All Files (*)"), "");
}
