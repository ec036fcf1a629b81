#include "quotations/ui/screens.h"
#include "platform/forms/ScreenWindows.h"
#include "quotations/ui/TfrmCalculator.h"
#include "quotations/ui/TfrmPlanGlance.h"
#include <QApplication>
#include <QPointer>

namespace {
// A calculator stays beside the main window. It goes with the database, whose lists it shows.
TfrmCalculator* NewCalculator(Screens& screens)
{
    auto* window = new TfrmCalculator(screens, QApplication::activeWindow());
    QObject::connect(window, &QDialog::finished, window, &QObject::deleteLater);
    QObject::connect(&Db(), &QObject::destroyed, window, [window] { delete window; });
    return window;
}

// The menu has a single one.
void ShowCalculator(Screens& screens)
{
    static QPointer<TfrmCalculator> open;
    if (!open) open = NewCalculator(screens);
    open->showNormal();
    open->activateWindow();
}

// Over a dialog it must be a dialog, too, since that one would keep all keys and clicks from it.
void CalculateForPolicy(Screens& screens, const QVariant& policy)
{
    const bool isOverDialog = QApplication::activeModalWidget();
    std::unique_ptr<TfrmCalculator> window(NewCalculator(screens));
    window->Pages().ShowPolicy(policy.toInt());
    TfrmCalculator* shown = window.release();    // From now on it goes when it is closed.
    isOverDialog ? void(shown->exec()) : shown->show();
}
}

void AddQuotationWindows(ScreenWindows& screens)
{
    screens.Add({"InsuranceCalculator", ShowCalculator, CalculateForPolicy});
    screens.AddPage("PlanGlance", "frmPlanGlance", [&screens] { return new TfrmPlanGlance(screens); });
}
