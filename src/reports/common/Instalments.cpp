#include "reports/common/Instalments.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"

namespace reports {
namespace {
const QDate earliest(1900, 1, 1), latest(9999, 1, 1);

QDate DateAt(const QSqlQuery& row, int column) { return Normal(Type::Date, row.value(column)).toDate(); }
Money AmountAt(const QSqlQuery& row, int column) { return Normal(Type::Money, row.value(column)).value<Money>(); }
QDate FirstOfMonth(QDate date) { return date.addDays(1 - date.day()); }
}

Instalments::Instalments(const std::vector<Row>& policies, QDate first, QDate last)
    : from(first.isValid() ? first : earliest), to(last.isValid() ? last : latest)
{
    const std::pair<QString, QVariant> keys{"policies", KeysOf(policies, "PolicyPropInternalNo")};
    const QString ofThese = " where PolicyPropInternalNo in (:policies) ";
    // One by one the index has these dates at hand. Grouped, all dues would be read.
    const QString ofPolicy = "(DueDate) from PremiumDue as d where d.PolicyPropInternalNo = p.PolicyPropInternalNo)";
    QSqlQuery span =
        Db().Run("select PolicyPropInternalNo, (select min" + ofPolicy + ", (select max" + ofPolicy + " from PolicyProposal as p" + ofThese, {keys});
    while (span.next()) posted[span.value(0).toInt()] = {DateAt(span, 1), DateAt(span, 2), {}};

    QSqlQuery due =
        Db().Run("select PolicyPropInternalNo, DueDate, PremiumAmount, AdjustAmount, ServiceTax, PremiumDepositInternalNo from PremiumDue" + ofThese +
                     "and DueDate between :from and :to order by PolicyPropInternalNo, DueDate",
                 {keys, {"from", from}, {"to", to}});
    while (due.next()) {
        const Money premium = AmountAt(due, 2);
        posted[due.value(0).toInt()].dues.push_back(
            {DateAt(due, 1), premium, {}, AmountAt(due, 4), true, AmountAt(due, 3) >= premium, !due.value(5).isNull()});
    }

    QSqlQuery old = Db().Run("select PolicyPropInternalNo, ApplicableTo, Mode, Premium from ConversionHistory" + ofThese +
                                 "and Mode is not null and ApplicableTo is not null order by ApplicableTo, ConversionInternalNo",
                             {keys});
    while (old.next()) earlier[old.value(0).toInt()].push_back({DateAt(old, 1), old.value(2).toString(), AmountAt(old, 3)});
}

std::vector<Instalment> Instalments::Of(Row policy) const
{
    static const Posted none;
    const auto found = posted.constFind(policy.Int("PolicyPropInternalNo"));
    const Posted& rows = found == posted.constEnd() ? none : *found;
    std::vector<Instalment> all;
    all.reserve(rows.dues.size() + 1);
    Project(policy, earliest, rows.first.isValid() ? FirstOfMonth(rows.first) : latest, true, all);
    for (Instalment due : rows.dues) {
        due.mode = TermsOn(policy, due.date).mode;
        all.push_back(due);
    }
    // The rows of a converted policy reach to its end, on terms that may not stand on the policy yet.
    const bool isConverted = earlier.contains(policy.Int("PolicyPropInternalNo"));
    if (rows.last.isValid() && !isConverted) Project(policy, FirstOfMonth(rows.last).addMonths(1), latest, false, all);
    return all;
}

Instalments::Earlier Instalments::TermsOn(Row policy, QDate date) const
{
    if (const auto found = earlier.constFind(policy.Int("PolicyPropInternalNo")); found != earlier.constEnd())
        for (const Earlier& terms : *found)
            if (date <= terms.until) return terms;
    return {latest, policy.Text("Mode"), policy.Amount("Premium")};
}

// Adds the instalments from `start` on and before `before`, by the terms that held on the first of these days.
void Instalments::Project(Row policy, QDate start, QDate before, bool paid, std::vector<Instalment>& into) const
{
    const QDate doc = policy.Date("DOC");
    const Earlier terms = TermsOn(policy, start);
    const int months = GetModeMonths(terms.mode), count = GetInstalmentsInYears(terms.mode, policy.Int("PremiumPayiTerm"));
    if (!months) return;
    start = std::max(start, from);
    for (int i = GetMonthsBetween(false, doc, start) / months; i < count; ++i) {
        const QDate date = DateAddMonths(i * months, doc);
        if (date > to || date >= before) return;
        if (date >= start) into.push_back({.date = date, .premium = terms.premium, .mode = terms.mode, .isPaid = paid});
    }
}

}
