#include "ledger/TermsHeld.h"

namespace ledger {

Terms TermsOf(Row policy)
{
    return {.plan = policy.Int("PlanInternalNo"),
            .term = policy.Int("Term"),
            .payingYears = policy.Int("PremiumPayiTerm"),
            .mode = policy.Text("Mode"),
            .sumAssured = policy.Amount("SumAssured"),
            .accidentAmount = policy.Amount("AccidentAmount"),
            .premium = policy.Amount("Premium"),
            .premium2 = policy.Amount("Premium2"),
            .premium2From = policy.Date("Premium2DOC")};
}

Terms TermsBefore(Terms terms, Row conversion)
{
    if (!conversion.Value("Premium2").isNull() && terms.mode != conversion.Text("Mode")) terms.premium2 = conversion.Amount("Premium2");
    terms.plan = conversion.Int("PlanInternalNo");
    terms.term = conversion.Int("Term");
    terms.payingYears = conversion.Int("PremiumPayingTerm");
    terms.mode = conversion.Text("Mode");
    terms.sumAssured = conversion.Amount("SumAssured");
    terms.accidentAmount = conversion.Amount("AccidentAmount");
    terms.PremiumOn(conversion.Date("ApplicableTo").addDays(1)) = conversion.Amount("Premium");
    return terms;
}

const Terms& TermsHeld::On(QDate due) const
{
    static const Terms none;
    for (const auto& [from, terms] : parts)
        if (!from.isValid() || due > from) return terms;
    return parts.empty() ? none : parts.back().second;
}

const Terms& TermsHeld::Regular() const
{
    for (const auto& [from, terms] : parts)
        if (terms.mode != "P") return terms;
    return On({});
}

// The last day on which a premium fell due on the terms before a conversion. What was paid when that was entered stays on them, from whatever
// day the change was asked for. An unpaid premium of the same month goes along with the change, since a February may have cut its day.
static QDate LastDayBefore(Row conversion)
{
    const QDate change = conversion.Date("ApplicableTo").addDays(1), firstRow = conversion.Date("StartDate");
    return std::max({change.addDays(-change.day()), conversion.Date("EndDate"), firstRow.isValid() ? firstRow.addDays(-1) : QDate()});
}

QHash<int, TermsHeld> ReadTerms(Database& db, const QVariantList& policies)
{
    QHash<int, TermsHeld> held;
    RecordSet current(db, "select PolicyPropInternalNo, PlanInternalNo, Term, PremiumPayiTerm, Mode, SumAssured, AccidentAmount, Premium, Premium2, "
                          "Premium2DOC from PolicyProposal where PolicyPropInternalNo in (:policies)"),
        history(db, "select h.*, (select max(DueDate) from PremiumDue where PolicyPropInternalNo = h.PolicyPropInternalNo and "
                    "PremiumDepositInternalNo < h.ConversionInternalNo) as EndDate, (select min(DueDate) from PremiumDue where "
                    "PolicyPropInternalNo = h.PolicyPropInternalNo) as StartDate from ConversionHistory h where PolicyPropInternalNo in (:policies) "
                    "and Mode is not null and ApplicableTo is not null order by ConversionInternalNo desc");
    current.Open({{"policies", policies}});
    for (const Row& policy : current.Rows()) held[policy.Int("PolicyPropInternalNo")].parts = {{QDate(), TermsOf(policy)}};
    history.Open({{"policies", policies}});
    for (const Row& conversion : history.Rows()) {
        auto& parts = held[conversion.Int("PolicyPropInternalNo")].parts;
        parts.back().first = LastDayBefore(conversion);
        parts.push_back({QDate(), TermsBefore(parts.back().second, conversion)});
    }
    return held;
}

}
