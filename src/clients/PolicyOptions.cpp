/*
 * Asks for the values that some plans need beyond the usual ones, a child's age or the sum at
 * maturity, and stores them in the policy.
 */
#include "clients/PolicyRules.h"
#include "core/Amounts.h"
#include "platform/system/Ask.h"

namespace {
int WholeNumber(const QString& text)
{
    bool ok = false;
    // Separators are dropped first, so "1,50,000" reads as 150000, while "2.5" or an empty text is
    // refused.
    const int number = QString(text).remove(',').trimmed().toInt(&ok);
    Refuse(!ok, "\"" + text + "\" is not a whole number");
    return number;
}
}

void AskPlanOptions(Row p, Screens& screens)
{
    const plans::TDMPlan* plan = PlanOf(p);
    if (!plan) return;
    if (plan->traits.switches.FNeedsDependantAge && !p.Has("HandicapChildAge"))
        p["HandicapChildAge"] = WholeNumber(ask->Text("Enter Child Age", "Child Age :", {}));
    if (plan->traits.switches.FQuotedByMaturitySA) {
        const QString typed = ask->Text("Enter MSA", "MSA :", RoundAmount(p.Amount("MSA")).ToText());
        if (typed.isNull()) return;
        try {
            p["MSA"] = Money(WholeNumber(typed));
        } catch (...) {
            // A number that is refused also clears the sum assured before the refusal goes on to
            // the caller.
            p["SumAssured"] = QVariant();
            throw;
        }
    }
    Q_UNUSED(screens);
}

void EditRiders(Row, Screens&) {}
