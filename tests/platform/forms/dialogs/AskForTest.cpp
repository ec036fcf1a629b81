#include "platform/forms/dialogs/AskFor.h"
#include "support/Print.h"
#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QTemporaryDir>
#include <QTimer>
#include <gtest/gtest.h>

TEST(AskForFile, AnEndingIsAddedUnlessTheNameHasOne)
{
    const QTemporaryDir folder;
    const struct {
        const char *typed, *file;
    } cases[] = {
        {"Dues", "Dues.pdf"}, {"Dues.RTF", "Dues.RTF"}, {"Dues 31.12.2026", "Dues 31.12.2026.pdf"}, {"Dues of Mr. Rao", "Dues of Mr. Rao.pdf"}};
    for (const auto& [typed, file] : cases) {
        QTimer::singleShot(0, [&, name = folder.filePath(typed)] {
            auto* dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            dialog->findChild<QLineEdit*>()->setText(name);
            static_cast<QDialog*>(dialog)->accept();
        });
        EXPECT_EQ(AskForFile(nullptr, "Premium Due", "PDF Files (*.pdf);;RTF (*.rtf)"), folder.filePath(file));
    }
}
