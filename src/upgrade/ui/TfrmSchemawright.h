#pragma once
#include "platform/data/Money.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/system/Signals.h"
class Database;
class QLabel;
class QPlainTextEdit;
class QProgressBar;

namespace upgrade {

// The one window of the upgrade tool. It closes after a run that has succeeded.
class TfrmSchemawright : public Dialog {
public:
    TfrmSchemawright(Database& db, Money target, const QString& toolFolder);

private:
    QWidget* MakeMainPage(Money target);
    void Run(Database& db, Money target, const QString& toolFolder);

    QLabel *lblMsg1, *lblMsg2;
    QProgressBar* bar;
    QPlainTextEdit* memStatus;
    TSignalClient bus;
};

// The whole program: logs in and shows the window. Gives its exit code.
int RunSchemawright(const QString& target);

}
