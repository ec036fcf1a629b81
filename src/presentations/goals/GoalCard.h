#pragma once
#include "platform/print/Report.h"

// The picture that sells a goal, painted from its words and its colours.
namespace goals {

struct GoalCard {
    QString group, caption, description;
    QString offer{};    // A sentence with figures, where the goal has one.
    QColor band, text;
};
GoalCard CardOfGoal(int goal);
GoalCard CardOfGroup(const QString& group, const QStringList& captions);
void PaintCard(QPainter& painter, const QRectF& box, const GoalCard& card);

// One page of A5: the card, and below it the agent's name and address on the goal's band, with his picture if there is one.
print::Report SharedPage(const GoalCard& card, const QImage& profile);

}
