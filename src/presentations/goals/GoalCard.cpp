/*
 * Paints the picture of a goal and puts it on a page that can be shared. CardOfGoal or CardOfGroup
 * collects words and colours, PaintCard draws them, and SharedPage sets the card above a foot with
 * the agent's details. Drawing works in fixed units that ScaleTo maps to the box at hand, so
 * positions are the same at any size. Whoever calls ScaleTo saves the painter before and restores
 * it afterwards.
 */
#include "presentations/goals/GoalCard.h"
#include "platform/print/Look.h"
#include "platform/system/Tr.h"
#include "presentations/goals/Goal.h"
#include "reports/common/LetterHead.h"
#include <QPainter>

namespace goals {
namespace {

// The card is drawn in these units and scaled to its box.
constexpr QSizeF cardSize(840, 454), footSize(840, 136);

void ScaleTo(QPainter& painter, const QRectF& box, const QSizeF& size)
{
    // Width and height are scaled separately, so a box of other proportions stretches the picture.
    painter.translate(box.topLeft());
    painter.scale(box.width() / size.width(), box.height() / size.height());
    painter.setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
}

// Writes the text as large as it fits into the box, up to `pixels`. Gives its lower edge.
double Write(QPainter& painter, const QRectF& box, const QString& text, const QColor& ink, int pixels, bool bold = false)
{
    QFont font(print::PaperFont(10).families());
    font.setBold(bold);
    QRectF used;
    do {
        // Pixels here are units of the card, so the text grows and shrinks with the box. The size
        // drops by one until the wrapped text is low enough; 9 is the last size that this
        // countdown tries, even if the text is still too high.
        font.setPixelSize(pixels);
        painter.setFont(font);
        used = painter.boundingRect(box, Qt::TextWordWrap, text);
    } while (used.height() > box.height() && --pixels > 8);
    painter.setPen(ink);
    painter.drawText(box, Qt::TextWordWrap, text);
    return used.bottom();
}

// Savings that grow under a sun.
void PaintGrowth(QPainter& painter, const QColor& colour)
{
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0xF2, 0xA7, 0x1B));
    painter.drawEllipse(QPointF(660, 120), 52, 52);
    for (int i = 0; i < 6; ++i) {
        QColor shade = colour;
        shade.setAlphaF(0.25f + 0.15f * float(i));
        painter.setBrush(shade);
        // The bars rise faster and faster, from 44 to 336.5 units. They begin at 566, just right
        // of the widest text box, which ends at 564.
        const double height = 44 + 26 * i + 6.5 * i * i;
        painter.drawRect(QRectF(566 + 42 * i, cardSize.height() - height, 34, height));
    }
}

void PaintFoot(QPainter& painter, const QRectF& box, const GoalCard& card, const QString& name, const QString& address, const QImage& profile)
{
    painter.save();
    ScaleTo(painter, box, footSize);
    painter.fillRect(QRectF({}, footSize), card.band);
    Write(painter, {44, 12, 620, 28}, name, card.text, 20, true);
    Write(painter, {44, 42, 620, 88}, address, card.text, 15);
    // Fits the picture into a square as high as the foot: 300 by 400 becomes 102 by 136. It thus
    // starts at 704 or further right, clear of the texts that end at 664.
    const QSizeF fitted = QSizeF(profile.size()).scaled(footSize.height(), footSize.height(), Qt::KeepAspectRatio);
    if (!profile.isNull()) painter.drawImage(QRectF({footSize.width() - fitted.width(), (footSize.height() - fitted.height()) / 2}, fitted), profile);
    painter.restore();
}

}

GoalCard CardOfGoal(int no)
{
    QSqlQuery row = Db().Run("select Name, Child, Description from CombinationPlan where CombinationPlanInternalNo = :goal", {{"goal", no}});
    row.next();
    // A number without a goal gets the default colours and no offer. The reference may point to
    // the local row, which is fine because the card copies what it takes.
    const GoalRow plain{}, &goal = FindGoal(no) ? FindGoal(no)->row : plain;
    return {Tr(row.value(0).toString()), Tr(row.value(1).toString()), Tr(row.value(2).toString()), goal.smsText, goal.band, goal.text};
}

GoalCard CardOfGroup(const QString& group, const QStringList& captions) { return {{}, group, captions.join('\n'), {}, 0x1D5B43, Qt::white}; }

void PaintCard(QPainter& painter, const QRectF& box, const GoalCard& card)
{
    // Caption and offer stand on a pale ground, where a light band colour would be hard to read;
    // dark ink replaces it.
    const QColor ink(0x24, 0x1C, 0x14), strong = card.band.lightness() > 150 ? ink : card.band;
    painter.save();
    ScaleTo(painter, box, cardSize);
    painter.fillRect(QRectF({}, cardSize), QColor(0xFB, 0xF6, 0xEA));
    painter.fillRect(QRectF(0, 0, 14, cardSize.height()), card.band);
    PaintGrowth(painter, card.band);
    Write(painter, {44, 34, 500, 30}, card.group.toUpper(), QColor(0x7F, 0x4F, 0x00), 17, true);
    const double below = Write(painter, {44, 60, 520, 116}, card.caption, strong, 42, true) + 14;
    // The description takes what the caption leaves. If it begins at 144, it has 146 units above
    // an offer, which starts at 302, or 286 without one.
    Write(painter, {44, below, 500, (card.offer.isEmpty() ? 430 : 290) - below}, card.description, ink, 21);
    if (!card.offer.isEmpty()) {
        painter.fillRect(QRectF(44, 302, 64, 4), QColor(0xF2, 0xA7, 0x1B));
        // The no-break space keeps the currency and its figure on one line.
        Write(painter, {44, 318, 500, 120}, Tr(card.offer).replace(QRegularExpression("Rs\\. ?"), "Rs.\u00A0"), strong, 21, true);
    }
    painter.restore();
}

print::Report SharedPage(const GoalCard& card, const QImage& profile)
{
    // Everything is captured by value, since the report paints after this function has returned.
    // Name and address are read once, here, and not at each painting.
    const auto paint = [=, name = reports::LetterHeadFullName(Db()),
                        address = reports::LetterHeadAddress(Db())](QPainter& painter, const QRectF& page, const print::Look&) {
        // Card and foot share the height as 454 to 136, so both keep the same vertical scale.
        const double upper = page.height() * cardSize.height() / (cardSize.height() + footSize.height());
        PaintCard(painter, page.adjusted(0, 0, 0, upper - page.height()), card);
        PaintFoot(painter, page.adjusted(0, upper, 0, 0), card, name, address, profile);
    };
    const QPageLayout a5(QPageSize(QPageSize::A5), QPageLayout::Landscape, {}, QPageLayout::Millimeter);
    return {.name = card.caption, .page = a5, .body = {{.drawing = paint, .height = 147.9}}, .ownPaper = true};
}

}
