/*
 * Works out what has been paid on each policy and turns figures and notes into what reports print.
 * PremiumsPaid adds two parts: the sums in PremiumDue, and the premiums from commencement up to
 * the first of those rows, priced on the terms held at each date.
 */
#include "reports/common/Worth.h"
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "platform/system/Today.h"

namespace reports {

// Dues begin where the agent took the policy over. What fell due before counts as paid, on the terms that held then. Of the premiums that were waived
// those count that have fallen due.
QHash<int, Money> PremiumsPaid(const std::vector<Row>& policies, const QHash<int, PolicyParts>& parts)
{
    Query query;
    QHash<int, std::pair<QDate, Money>> settled;
    // A due counts as 0 while its premium exceeds the adjusted amount, or if it was waived and
    // lies after today.
    for (const Row& dues : query.Rows("select PolicyPropInternalNo, min(DueDate) as DueDate, sum(case when PremiumAmount > AdjustAmount "
                                      "or (DueDate > :today and " +
                                          IsWaived("PremiumDue") +
                                          ") then 0 else PremiumAmount end) as PremiumAmount from PremiumDue "
                                          "where PolicyPropInternalNo in (:policies) group by PolicyPropInternalNo",
                                      {{"policies", KeysOf(policies, "PolicyPropInternalNo")}, {"today", Today()}}))
        settled[dues.Int("PolicyPropInternalNo")] = {dues.Date("DueDate"), dues.Amount("PremiumAmount")};

    QHash<int, Money> paid;
    for (const Row& policy : policies) {
        const int key = policy.Int("PolicyPropInternalNo");
        const ledger::TermsHeld held = parts.value(key).terms;
        const auto [firstDue, later] = settled.value(key);
        // Without rows in PremiumDue the count runs to the end of the paying term instead.
        const QDate doc = policy.Date("DOC"), end = firstDue.isValid() ? firstDue : doc.addYears(policy.Int("PremiumPayiTerm"));
        const QString mode = held.On(doc).mode;
        // A mode without months gives no dates to step by, so such a policy gets no entry in the
        // result. Single mode "P" is let through.
        if (mode != "P" && !GetModeMonths(mode)) continue;
        Money before;
        // Single mode counts one premium if commencement lies before the end. With 12 months
        // between premiums, i = 3 is priced on the terms 36 months after commencement.
        for (int i = 0, count = mode == "P" ? int(doc < end) : GetNoofPremiumPaid(mode, doc, end); i < count; ++i)
            before += held.PremiumOn(doc.addMonths(i * GetModeMonths(mode)));
        paid[key] = before + later;
    }
    return paid;
}

Cell Shown(const Figure& figure) { return figure ? Cell(*figure) : Cell("n/a"); }

Blocks NoteOf(const FigureNotes& notes)
{
    const QString text = notes.Text(NoteFor::Client);
    // No text gives no block, so the space of 2 isn't left either.
    return text.isEmpty() ? Blocks() : Blocks{{.name = "FigureNotes", .text = text, .role = Role::Note, .space = 2}};
}

}
