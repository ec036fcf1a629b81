#include "platform/forms/dialogs/ProgressWindow.h"
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>

ProgressWindow::ProgressWindow(QWidget* parent) : Dialog("Please Wait", parent), doing(new QLabel), bar(new QProgressBar), cancel(AddButton("Cancel"))
{
    setObjectName("progress");
    setWindowModality(Qt::ApplicationModal);
    // It comes while the user is typing: only a click or Escape gives up.
    cancel->setAutoDefault(false);
    cancel->setFocusPolicy(Qt::NoFocus);
    doing->setTextFormat(Qt::PlainText);
    doing->setFixedWidth(400);
    bar->setTextVisible(false);
    content->addWidget(doing);
    content->addWidget(bar);
    layout()->setSizeConstraint(QLayout::SetFixedSize);
    connect(cancel, &QPushButton::clicked, this, &ProgressWindow::reject);
}

bool ProgressWindow::Show(const QString& text, int percent, bool cancellable)
{
    doing->setText(fontMetrics().elidedText(text, Qt::ElideMiddle, doing->width()));
    bar->setValue(percent);
    cancel->setEnabled(cancellable && !cancelled);
    show();
    // Timers and sockets wait: what they start would run in the middle of the work's transaction.
    QCoreApplication::processEvents(QEventLoop::X11ExcludeTimers | QEventLoop::ExcludeSocketNotifiers);
    if (isVisible()) repaint();
    return !cancelled;
}

// The window stays until the work has stopped.
void ProgressWindow::reject() { cancelled |= cancel->isEnabled(); }
