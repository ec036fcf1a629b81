#pragma once
#include "platform/forms/dialogs/Dialog.h"
class QLineEdit;
class QTreeWidget;
class Screens;

namespace goals {

struct GoalCard;

// The agent chooses a goal by its card, shares the card, or goes on to the goal's dialog.
class TfrmCombinationDlg : public Dialog {
public:
    explicit TfrmCombinationDlg(Screens& screens, QWidget* parent = nullptr);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    class CardView;
    void FillTree();
    void FollowTree();
    void Next();
    int ChosenGoal() const;    // 0 while a group is chosen.

    Screens& screens;
    QLineEdit* age;
    QTreeWidget* tree;
    CardView* view;
    QPushButton *next, *sms, *share;
};

// Asks for a file, and writes the card with the agent's name and address to it as a picture or a PDF.
void ShareCard(Screens& screens, const GoalCard& card);

void AddGoalWindows(Screens& screens);

}
