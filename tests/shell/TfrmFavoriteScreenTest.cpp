/*
 * Checks the dialog in which a user ticks favorite reports in a tree and puts them in order in a
 * list. A tick on a report or on a whole group changes the list at once, up to nine entries, and
 * accepting the dialog hands the list's order to the page. The page gets its two favorites before
 * the dialog is built, because the dialog starts out from them.
 */
#include "shell/TfrmFavoriteScreen.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/TfrmBase.h"
#include "support/Answers.h"
#include "support/TestDatabase.h"
#include <QListWidget>
#include <QTreeWidget>

namespace {
class FavoriteScreen : public testing::Test {
protected:
    FavoriteScreen()
    {
        page.setObjectName("frmTest");
        page.SetFavorites({"Premium Due", "Caption"});
        dialog = std::make_unique<TfrmFavoriteScreen>(screens, page);
        list = dialog->findChild<QListWidget*>();
    }
    QTreeWidgetItem* Item(const QString& text)
    {
        // Searches inside the groups too; the text must exist, as the first match is taken
        // unchecked.
        return dialog->findChild<QTreeWidget*>()->findItems(text, Qt::MatchExactly | Qt::MatchRecursive)[0];
    }
    void Tick(const QString& text, bool on) { Item(text)->setCheckState(0, on ? Qt::Checked : Qt::Unchecked); }
    QStringList Listed() const
    {
        QStringList texts;
        for (int i = 0; i < list->count(); ++i) texts << list->item(i)->text();
        return texts;
    }

    Answers answers;
    TestDatabase db{Engine::BuiltIn};
    ScreenWindows screens;
    TfrmBase page;
    // Built in the constructor's body, after the favorites are set, and destroyed before the page
    // and the screens it was given.
    std::unique_ptr<TfrmFavoriteScreen> dialog;
    QListWidget* list;
};
}

TEST_F(FavoriteScreen, ChoosesUpToNine)
{
    EXPECT_EQ(Item("Premium Due")->checkState(0), Qt::Checked);
    EXPECT_EQ(Item("Premium")->checkState(0), Qt::PartiallyChecked);
    Tick("Loan", true);    // a group of two reports
    EXPECT_EQ(Listed(), QStringList({"Premium Due", "Caption", "Loan Reminder", "Loan Interest Calender"}));
    Tick("Premium", true);    // five more
    // Two at the start, two from Loan and five from Premium make nine; Premium Due was already
    // there and is not added twice.
    EXPECT_EQ(list->count(), 9);
    EXPECT_EQ(answers.said, QStringList());

    // The group is refused as a whole: its tick is taken back and the list stays at nine.
    Tick("Policy", true);
    EXPECT_EQ(answers.said, QStringList("Cannot select more than 9 Favorites."));
    EXPECT_EQ(Item("Policy")->checkState(0), Qt::Unchecked);
    EXPECT_EQ(list->count(), 9);

    Tick("Premium", false);
    // Without the Premium group, Caption, Loan Reminder and Loan Interest Calender remain; the
    // third moves to the front.
    list->insertItem(0, list->takeItem(2));    // as dragging does
    dialog->accept();
    EXPECT_EQ(page.Favorites(), QStringList({"Loan Interest Calender", "Caption", "Loan Reminder"}));
}
