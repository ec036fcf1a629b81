#pragma once
#include "platform/forms/dialogs/Dialog.h"
class QLabel;
class QProgressBar;

// Shows how far long work has come. The work goes on in this thread, so the window takes all input while it is open.
class ProgressWindow : public Dialog {
public:
    explicit ProgressWindow(QWidget* parent);
    // False once the user has cancelled.
    bool Show(const QString& text, int percent, bool cancellable);
    void reject() override;

private:
    QLabel* doing;
    QProgressBar* bar;
    QPushButton* cancel;
    bool cancelled = false;
};
