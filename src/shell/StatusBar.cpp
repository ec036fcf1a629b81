#include "shell/StatusBar.h"
#include "platform/forms/look/Look.h"
#include <QLabel>
#include <QProgressBar>

StatusBar::StatusBar(QWidget* parent) : QWidget(parent), hint(new QLabel), progress(new QProgressBar)
{
    look::SetGround(this, look::sand);
    hint->setFont(look::Font(12));
    hint->setObjectName("msgPanel");
    hint->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    setFixedHeight(hint->fontMetrics().height() + 9);
    progress->setTextVisible(false);
    progress->setFixedSize(210, 6);
    QSizePolicy kept = progress->sizePolicy();
    kept.setRetainSizeWhenHidden(true);    // long work lets no layout run
    progress->setSizePolicy(kept);
    progress->hide();
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(look::margin, 0, look::margin, 0);
    row->addWidget(hint, 1);
    row->addWidget(progress);
}

void StatusBar::DisplayHint(const QString& text) { hint->setText(standing = text.simplified()); }

void StatusBar::ShowProgress(int percent, const QString& text)
{
    progress->setVisible(percent <= 99);
    progress->setValue(percent);
    if (!text.isEmpty() || percent > 99) hint->setText(text.isEmpty() ? standing : text.simplified());
    // The work goes on in this thread; only its signs are painted, so that nobody presses anything meanwhile.
    repaint();
}
