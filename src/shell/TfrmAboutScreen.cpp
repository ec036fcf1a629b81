/*
 * Fills a dialog of fixed width with the title, the version and the user, and paints a garland
 * behind them. One button closes it; the other opens the version history on top of it.
 */
#include "shell/TfrmAboutScreen.h"
#include "platform/data/Database.h"
#include "platform/forms/look/Garland.h"
#include "platform/system/Tr.h"
#include "shell/TfrmLicenseAgreement.h"
#include <QLabel>
#include <QPushButton>

TfrmAboutScreen::TfrmAboutScreen(const QString& user, QWidget* parent) : Dialog("About", parent)
{
    setObjectName("frmAboutScreen");
    content->setContentsMargins(24, 108, 24, 24);
    content->addWidget(MakeTitle(), 0, Qt::AlignHCenter);
    content->addWidget(new QLabel(Tr("Version : ") + Database::Version), 0, Qt::AlignHCenter);
    // Without a user name the line is left out, not shown empty.
    if (!user.isEmpty()) content->addWidget(new QLabel(Tr("User Name :") + ' ' + user), 0, Qt::AlignHCenter);
    AddButton("&OK", Accepted, true);
    connect(AddButton("&Version History..."), &QPushButton::clicked, this, [this] { TfrmLicenseAgreement(this).exec(); });
    setFixedWidth(428);
}

void TfrmAboutScreen::paintEvent(QPaintEvent* event)
{
    Dialog::paintEvent(event);
    QPainter painter(this);
    // Comes after the base class has painted, so the garland isn't covered. Labels and buttons are
    // child widgets and are painted later, on top.
    PaintGarland(painter, rect());
}
