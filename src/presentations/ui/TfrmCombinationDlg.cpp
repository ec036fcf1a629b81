/*
 * Lets the user pick a goal from a tree of groups, with the chosen node's card beside it. FillTree
 * reads the goals that suit the age, and FollowTree puts the card of the current node into the
 * view and sets the buttons. Sharing and the SMS take the card from the view, while Next takes the
 * goal from the tree. A goal's number lies in its node's UserRole; groups carry none, which is how
 * ChosenGoal tells them apart.
 */
#include "presentations/ui/TfrmCombinationDlg.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include "presentations/goals/BestCombination.h"
#include "presentations/goals/Goal.h"
#include "presentations/goals/GoalCard.h"
#include "presentations/goals/GoalDialog.h"
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <QTreeWidget>

namespace goals {

// Paints whatever card it holds. Since the card is set from outside, whoever changes it must call
// update, as FollowTree does.
class TfrmCombinationDlg::CardView : public QWidget {
public:
    GoalCard card;
    QSize sizeHint() const override { return {720, 389}; }
    QSize minimumSizeHint() const override { return {600, 324}; }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        // The largest box of 720 to 389 that fits: in a view of 1000 x 389 it stays 720 wide, with
        // 140 free on each side.
        QRectF box({}, sizeHint().scaled(size(), Qt::KeepAspectRatio));
        box.moveCenter(QRectF(rect()).center());
        PaintCard(painter, box, card);
        painter.setPen(look::line);
        // One less at the right and the bottom, as the pen would otherwise draw those two edges
        // just outside the box.
        painter.drawRect(box.adjusted(0, 0, -1, -1));
    }
};

TfrmCombinationDlg::TfrmCombinationDlg(Screens& screens, QWidget* parent)
    : Dialog("Quorvane", parent), screens(screens), age(new QLineEdit), tree(new QTreeWidget), view(new CardView)
{
    age->setObjectName("sleFilterAge");
    age->setMaximumWidth(64);
    tree->setObjectName("trvCombination");
    tree->setHeaderHidden(true);
    tree->setRootIsDecorated(false);
    tree->setItemsExpandable(false);
    tree->setMinimumSize(310, 500);

    auto* filter = new QHBoxLayout;
    filter->addWidget(new QLabel(Tr("Filter Combinations As Per Age ")), 1);
    filter->addWidget(new QLabel(Tr("Yrs:")));
    filter->addWidget(age);
    auto* left = new QVBoxLayout;
    left->addLayout(filter);
    left->addWidget(tree);
    auto* both = new QHBoxLayout;
    both->setSpacing(look::margin);
    both->addLayout(left);
    both->addWidget(view, 1);
    content->addLayout(both);

    next = AddButton("&Next", -1, true);
    sms = AddButton("Sen&d SMS...");
    share = AddButton("&Share...");
    AddButton("&Cancel", Rejected);
    connect(next, &QPushButton::clicked, this, &TfrmCombinationDlg::Next);
    // A group can be double-clicked, too, so Next looks at the button's state for itself.
    connect(tree, &QTreeWidget::itemDoubleClicked, this, &TfrmCombinationDlg::Next);
    connect(sms, &QPushButton::clicked, this, [this] {
        // The constructor's parameter hides the member of the same name, hence this->.
        Try([&] { this->screens.Hand("Send SMS", QVariantMap{{"Message", Tr(view->card.offer)}}); });
    });
    connect(share, &QPushButton::clicked, this, [this] { Try([&] { ShareCard(this->screens, view->card); }); });
    connect(tree, &QTreeWidget::currentItemChanged, this, [this] { Try([&] { FollowTree(); }); });

    auto* typing = new QTimer(this);
    typing->setSingleShot(true);
    typing->setInterval(750);
    // Each edit starts the time again, so the database is asked 750 ms after the last key and not
    // at each digit.
    connect(age, &QLineEdit::textEdited, typing, qOverload<>(&QTimer::start));
    connect(typing, &QTimer::timeout, this, [this] { Try([&] { FillTree(); }); });
    FillTree();
    resize(sizeHint().boundedTo(screen()->availableSize()));
    age->setFocus();
}

// Enter after the age leads to the goals that suit it.
void TfrmCombinationDlg::keyPressEvent(QKeyEvent* event)
{
    if (!age->hasFocus() || (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)) return Dialog::keyPressEvent(event);
    // Doesn't wait for the timer. If the age is refused, the focus stays in the box, since the
    // refusal leaves before setFocus.
    Try([this] {
        FillTree();
        tree->setFocus();
    });
}

// A group stays in the tree although none of its goals suits the age.
void TfrmCombinationDlg::FillTree()
{
    const QString typed = age->text().trimmed();
    bool isNumber = false;
    // The chosen goal is noted before the tree is cleared, to be found again among the new nodes.
    const int years = typed.toInt(&isNumber), chosen = ChosenGoal();
    // Comes before clear, so an entry such as 3x leaves the tree as it was. An empty box is
    // allowed and means no filter.
    Refuse(!typed.isEmpty() && !isNumber, "Invalid Age");
    QSqlQuery row = Db().Run("select Name, Child, CombinationPlanInternalNo, MinAge, MaxAge from CombinationPlan where InUse = 1 "
                             "order by IndexNo, Name, CombinationPlanInternalNo");
    tree->clear();
    QTreeWidgetItem *group = nullptr, *current = nullptr;
    while (row.next()) {
        // Compares only with the group made last, so goals of one name share a group just when the
        // query brings them one after another.
        if (const QString name = Tr(row.value(0).toString()); !group || group->text(0) != name) {
            group = new QTreeWidgetItem(tree, {name});
            group->setFont(0, look::Font(13, true));
        }
        // A row without Child makes its group but no goal. Both limits count as suitable: from 18
        // to 50, the ages 18 and 50 stay, and 17 and 51 drop out.
        if (row.isNull(1) || (isNumber && (years < row.value(3).toInt() || years > row.value(4).toInt()))) continue;
        auto* goal = new QTreeWidgetItem(group, {Tr(row.value(1).toString())});
        goal->setData(0, Qt::UserRole, row.value(2));
        if (row.value(2).toInt() == chosen) current = goal;
    }
    tree->expandAll();
    tree->setCurrentItem(current ? current : tree->topLevelItem(0));
    // Needed besides the signal of setCurrentItem: without any rows there is no node to move to,
    // yet the buttons must still be set.
    FollowTree();
}

void TfrmCombinationDlg::FollowTree()
{
    const int goal = ChosenGoal();
    if (goal) {
        view->card = CardOfGoal(goal);
    } else if (const QTreeWidgetItem* group = tree->currentItem()) {
        // A group's card lists the goals that are left in the tree, so the age filter shapes it as
        // well.
        QStringList captions;
        for (int i = 0; i < group->childCount(); ++i) captions << group->child(i)->text(0);
        view->card = CardOfGroup(group->text(0), captions);
    }
    view->update();
    // For a group the number is 0. Next opens only for goals that FindGoal knows.
    next->setEnabled(FindGoal(goal));
    sms->setEnabled(!view->card.offer.isEmpty());
}

void TfrmCombinationDlg::Next()
{
    if (!next->isEnabled()) return;
    Try([this] {
        // The chooser closes only when the goal was saved and the preview went through, too;
        // otherwise it stays open for another choice. Saved is asked only after Edit has
        // succeeded.
        if (screens.Edit(GoalName(ChosenGoal())) && OfferPreview(screens, screens.Saved())) accept();
    });
}

int TfrmCombinationDlg::ChosenGoal() const { return tree->currentItem() ? tree->currentItem()->data(0, Qt::UserRole).toInt() : 0; }

// The register of the goals adds through the chooser, and modifies in the dialog of the row's goal.
void AddGoalWindows(Screens& screens)
{
    const auto open = [](Screens& screens, const QVariant& key) {
        // A key of 0 or none means a new goal and opens the chooser.
        if (key.toInt()) return OpenGoal(screens, key);
        TfrmCombinationDlg(screens, QApplication::activeWindow()).exec();
    };
    screens.Add(Screens::Tool{.name = "Combination", .openFor = open});
}

}
