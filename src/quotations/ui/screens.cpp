#include "quotations/ui/screens.h"
#include "platform/forms/ScreenWindows.h"
#include "quotations/ui/TfrmCalculator.h"
#include "quotations/ui/TfrmPlanGlance.h"
#include <QApplication>
#include <QPointer>

namespace {
// There is one calculator that stays beside the main window. It goes with the database, whose lists it shows.
void ShowCalculator(Screens& screens)
{
    static QPointer<TfrmCalculator> open;
    if (!open) {
        open = new TfrmCalculator(screens, QApplication::activeWindow());
        QObject::connect(open, &QDialog::finished, open, &QObject::deleteLater);
        QObject::connect(&Db(), &QObject::destroyed, open, [] { delete open; });
    }
    open->showNormal();
    open->activateWindow();
}

void CalculateForPolicy(Screens& screens, const QVariant& policy)
{
    TfrmCalculator window(screens, QApplication::activeWindow());
    window.Pages().ShowPolicy(policy.toInt());
    window.exec();
}
}

void AddQuotationWindows(ScreenWindows& screens)
{
    screens.Add({"InsuranceCalculator", ShowCalculator, CalculateForPolicy});
    screens.AddPage("PlanGlance", "frmPlanGlance", [&screens] { return new TfrmPlanGlance(screens); });
}
