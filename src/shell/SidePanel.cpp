/*
 * Shows a fixed heading that opens the favourites screen and, below it, one link for each
 * favourite. The constructor lays out the heading and a stretch; Show puts a new block of links
 * between them, in place of the last one. Clicks go through Try to the screens object.
 */
#include "shell/SidePanel.h"
#include "platform/entity/Screens.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/look/LookStyle.h"
#include "platform/system/Tr.h"
#include <QAbstractButton>

namespace {
// A button that paints itself as a line of text. Given an icon name, it becomes a heading: taller,
// with an icon and in the colour of a leaf.
class PanelLink : public QAbstractButton {
public:
    PanelLink(const QString& text, const QString& icon) : heading(!icon.isEmpty())
    {
        setText(Tr(text));
        if (heading) setIcon(Icon(icon, look::leaf));
        setFixedHeight(look::RowHeight() + (heading ? 9 : 0));
        // Reached by Tab only, so a click leaves the keyboard with the page beside the panel.
        setFocusPolicy(Qt::TabFocus);
        // Makes Qt repaint the link when the mouse enters or leaves; without it the underline
        // could stay as it was.
        setAttribute(Qt::WA_Hover);
        setCursor(Qt::PointingHandCursor);
    }

protected:
    void paintEvent(QPaintEvent*) override
    {
        QPainter painter(this);
        int from = look::margin;
        if (heading) {
            icon().paint(&painter, QRect(from, (height() - 18) / 2, 18, 18));
            // 18 for the icon and 7 for the gap after it.
            from += 25;
        }
        QFont font = look::Font(13, heading);
        font.setUnderline(underMouse());
        painter.setFont(font);
        painter.setPen(heading ? look::leaf : look::ink);
        const QRect room = rect().adjusted(from, 0, -8, 0);
        look::DrawText(painter, room, Qt::AlignVCenter, painter.fontMetrics().elidedText(text(), Qt::ElideRight, room.width()));
        if (hasFocus()) look::PaintBox(painter, QRectF(rect()).adjusted(8, 1, -8, -1), Qt::transparent, look::leaf, 1.5);
    }

private:
    bool heading;
};
}

SidePanel::SidePanel(Screens& screens, QWidget* parent) : QWidget(parent), screens(screens)
{
    setFixedWidth(10 * look::LineHeight() + 4);
    look::SetGround(this, look::sand);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 7, 0, 0);
    all->setSpacing(0);
    auto* heading = new PanelLink("My Favorite", "star");
    // The constructor's parameter hides the member of the same name, hence this->.
    connect(heading, &QAbstractButton::clicked, this, [this] { Try([this] { this->screens.Show("FavoriteScreen"); }); });
    all->addWidget(heading);
    all->addStretch();
}

void SidePanel::Show(const QStringList& names)
{
    if (links) {
        // deleteLater() waits for the event loop, so the old links are hidden at once and never
        // stand beside the new ones.
        links->hide();
        links->deleteLater();    // one of them may have been clicked
    }
    links = new QWidget;
    auto* rows = look::Borderless<QVBoxLayout>(links);
    for (const QString& name : names) {
        auto* link = new PanelLink(name, {});
        // The name is captured by value, since the link outlives the loop.
        connect(link, &QAbstractButton::clicked, this, [this, name] { Try([&] { screens.ShowFavorite(name); }); });
        rows->addWidget(link);
    }
    // Position 1 lies between the heading and the stretch that the constructor added, so the links
    // stay at the top.
    static_cast<QVBoxLayout*>(layout())->insertWidget(1, links);
}
