/*
 * Checks the premium, yield and commissions that the program works out for a plan against
 * reference cases in a text file. ComparePlanResults goes through the file, ReadCase turns a line
 * into a case, Computed works out the same six figures, and Disagreement sets both side by side.
 * Expected and computed figures share one order of places, so a change must be made in both. A
 * malformed line stops the run before any result is written.
 */
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "plans/premium/Commission.h"
#include "platform/data/Show.h"
#include "platform/entity/Entity.h"
#include "platform/system/Files.h"
#include "platform/system/TextFile.h"
#include "quotations/PlanReturns.h"
#include <QDir>

// A reference case is one line of text: age-mode-term-ppt-sum-premium-yield-commission of years 1, 2 and 4-a field that is passed over-bonus.
namespace {

// Premium, yield, and the four commissions.
using Figures = std::array<Money, 6>;
constexpr size_t yieldPlace = 1;

struct Case {
    int age, term, ppt;
    QString mode;
    Money sum;
    Figures expected;
};

Case ReadCase(const QString& text)
{
    static const std::map<QString, QString> modes{{"yly", "Y"}, {"hly", "H"},      {"qly", "Q"},   {"mly", "M"},
                                                  {"sss", "S"}, {"mly(ecs)", "E"}, {"single", "P"}};
    QStringList fields = text.split('-');
    // Names the fields that are not consumed yet, or the whole line once none is left.
    const auto refuse = [&](bool wrong) { Refuse(wrong, fields.isEmpty() ? text : fields.join('-')); };
    // Each call takes the first field off the list, so the order of the calls below is the order
    // of the file's format.
    const auto amount = [&] {
        const std::optional<Money> value = ParseAmount(fields.value(0).trimmed());
        refuse(!value);
        fields.removeFirst();
        return *value;
    };
    const auto whole = [&] {
        const Money value = amount();
        refuse(value < 0 || value > 120);
        return int(value.ToDouble());
    };
    Case c{};
    c.age = whole();
    const auto mode = modes.find(fields.value(0).trimmed().toLower());
    refuse(mode == modes.end());
    fields.removeFirst();
    c.mode = mode->second;
    c.term = whole();
    c.ppt = whole();
    c.sum = amount();
    c.expected[0] = amount();
    // The text "5000--1.25" splits into 5000, an empty field and 1.25, so the yield becomes -1.25.
    const bool negative = !fields.isEmpty() && fields[0].trimmed().isEmpty();    // Its minus sign has left an empty field.
    if (negative) fields.removeFirst();
    c.expected[yieldPlace] = negative ? -amount() : amount();
    for (const size_t i : {2, 3, 4}) c.expected[i] = amount();
    fields = fields.mid(1);
    c.expected[5] = amount();
    return c;
}

bool TakesPart(int plan, Money sum)
{
    // A plan with a compared sum takes only cases of that sum; any other plan takes every case but
    // those of 1000000. The plan must exist, as ComparePlanResults has made sure.
    const Money only = plans::FindPlan(plan)->traits.comparedSum;
    return only != 0 ? sum == only : sum != 10'00'000;
}

Figures Computed(int planNo, const Case& c)
{
    const lines::PlanLine line = ReturnCase(planNo, c.age, c.term, c.ppt, c.mode, c.sum);
    const plans::TDMPlan& plan = *line.Plan();
    if (plan.traits.unitLinked) return {};
    const auto commission = [&](int year) {
        const auto* rate = plans::FindCommissionRate(planNo, c.mode, c.ppt, year);
        return rate ? rate->Percentage / 100 * GetAnnualisedAmount(c.mode, plan.CalcPremiumWithWorking(line, year > 1 ? year : 0)) : Money();
    };
    Figures figures{plan.CalcPremiumWithWorking(line), CalcCaseYield(line).value_or(0), commission(1)};
    // With a single premium there are no later years, so the commissions of years 2 and 4 and the
    // bonus stay 0.
    if (c.ppt > 1) {
        figures[3] = commission(2);
        figures[4] = commission(4);
        if (const auto* first = plans::FindCommissionRate(planNo, c.mode, c.ppt, 1)) figures[5] = first->BonusRate * figures[2];
    }
    return figures;
}

// Empty if all figures agree.
QString Disagreement(const Case& c, const Figures& computed)
{
    QStringList fields{QString::number(c.age), c.mode, QString::number(c.term), QString::number(c.ppt), c.sum.ToText()};
    bool agree = true;
    for (size_t i = 0; i < computed.size(); ++i) {
        const auto text = [&](Money value) { return i == 0 ? value.ToText() : FormatAmount(i == yieldPlace ? "0.00" : "0", value); };
        // Both values are compared as they are printed, so differences beyond the shown decimals
        // do not count. A yield may also be 0.01 off: 6.25 against 6.26 agrees, while 6.27 is
        // written as 6.25(X6.27).
        const Money apart = Money::FromText(text(computed[i])) - Money::FromText(text(c.expected[i]));
        const bool same = std::max(apart, -apart) <= Money(i == yieldPlace ? 0.01 : 0);
        fields << text(c.expected[i]) + '(' + (same ? "" : "X") + text(computed[i]) + ')';
        agree &= same;
    }
    return agree ? QString() : fields.join('-');
}
}

int ComparePlanResults(int plan, const QString& folder)
{
    const QString cases = QDir(folder).filePath(QString("Plan%1.txt").arg(plan));
    Refuse(!plans::FindPlan(plan), "Please select plan no");
    Refuse(!QFile::exists(cases), "There is no file " + cases);
    QStringList results;
    for (const QString& text : ReadTextLines(cases)) {
        if (text.trimmed().isEmpty()) continue;
        const Case c = ReadCase(text);
        if (const QString result = TakesPart(plan, c.sum) ? Disagreement(c, Computed(plan, c)) : QString(); !result.isEmpty())
            results << result + '\n';
    }
    // Written even without disagreements, so that the result of an earlier run does not linger.
    ReplaceFile(QDir(folder).filePath(QString("Plan%1Result.txt").arg(plan)), results.join("").toUtf8());
    return int(results.size());
}
