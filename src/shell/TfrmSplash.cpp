/*
 * Paints a small frameless window with the title and the version, and hides it as soon as another
 * window of the program is shown.
 */
#include "shell/TfrmSplash.h"
#include "platform/data/Database.h"
#include "platform/forms/look/Garland.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QApplication>
#include <QLabel>

TfrmSplash::TfrmSplash() : QWidget(nullptr, Qt::SplashScreen | Qt::WindowStaysOnTopHint | Qt::FramelessWindowHint)
{
    setFixedSize(424, 282);
    auto* version = new QLabel(Tr("Version : ") + Database::Version);
    version->setObjectName("lblVersion");
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 90, 0, 0);
    all->setSpacing(8);
    all->addStretch();
    all->addWidget(MakeTitle(), 0, Qt::AlignHCenter);
    all->addWidget(version, 0, Qt::AlignHCenter);
    all->addStretch();
    qApp->installEventFilter(this);
}

bool TfrmSplash::eventFilter(QObject* watched, QEvent* event)
{
    // The filter on the application gets the events of its other objects too. Child widgets also
    // receive Show, hence isWindow, and the splash must not react to its own.
    if (const auto* window = qobject_cast<const QWidget*>(watched); event->type() == QEvent::Show && window && window != this && window->isWindow())
        hide();
    return QWidget::eventFilter(watched, event);
}

void TfrmSplash::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    look::PaintBox(painter, rect(), look::canvas, look::edge, 1, 0);
    // One pixel on each side is left to the edge: of 424 by 282, 422 by 280 remain.
    PaintGarland(painter, rect().adjusted(1, 1, -1, -1));
}
