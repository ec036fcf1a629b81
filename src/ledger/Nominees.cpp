#include "ledger/Follow.h"

// The nominee that a conversion names goes into its policy at once, and back when the conversion is deleted.
namespace ledger {
namespace {
const std::vector<const char*> columns{"Nominee", "AgeOfNominee", "RelationWithNominee", "Appointee"};

bool Given(const QVariant& value) { return !value.toString().isEmpty(); }

// Whether a conversion, as it is or as it was, sets this column of the policy. An adult nominee takes the place of a child and his appointee, and age
// and relation of the former nominee aren't those of another one.
bool SetsNominee(Row conversion, const QVariant& (Row::*value)(Name) const, const QString& column, Row history)
{
    const QVariant &nominee = (conversion.*value)("Nominee"), &age = (conversion.*value)("AgeOfNominee");
    const bool isAdult = Given(nominee) && age.toInt() >= 18;
    const bool isAnother = Given(nominee) && nominee.toString().compare(history.Text("Nominee"), Qt::CaseInsensitive) != 0;
    const bool needsNoAppointee = isAdult || (isAnother && !Given(age));
    return Given((conversion.*value)(Name(column))) || (column == "Appointee" ? needsNoAppointee : isAnother);
}
}

void TakeNominee(Row policy, Row history, Row conversion)
{
    for (const char* column : columns) {
        history[column] = policy.Value(column);
        if (SetsNominee(conversion, &Row::Value, column, history)) policy[column] = conversion.Value(column);
    }
}

// What was edited in the policy since stays, unless it belongs to a nominee who goes with the conversion.
void FollowConversion(Database& db, Row conversion)
{
    const bool moved = conversion.IsRemoved() || Touched(conversion, "PolicyPropInternalNo");
    if (conversion.IsNew() || !(moved || std::ranges::any_of(columns, [&](const char* column) { return Touched(conversion, column); }))) return;
    RecordSet history(db, "select * from ConversionHistory where ConversionInternalNo = :key"),
        policies(db, "select * from PolicyProposal where PolicyPropInternalNo = :policy", "PolicyProposal");
    history.Open({{"key", conversion.Value("ConversionInternalNo")}});
    policies.Open({{"policy", conversion.Before("PolicyPropInternalNo")}});
    if (!history.Count() || !policies.Count()) return;
    const Row before = history.At(0), policy = policies.At(0);
    const QString named = conversion.Before("Nominee").toString();
    if (!named.isEmpty() && policy.Text("Nominee") != named) return;
    const bool takesAllAlong = moved && !named.isEmpty() && named.compare(before.Text("Nominee"), Qt::CaseInsensitive) != 0;
    for (const char* column : columns) {
        const auto made = [&](const QVariant& (Row::*value)(Name) const) {
            return SetsNominee(conversion, value, column, before) ? (conversion.*value)(column) : before.Value(column);
        };
        if (takesAllAlong || policy.Text(column) == made(&Row::Before).toString()) policy[column] = moved ? before.Value(column) : made(&Row::Value);
    }
    Write(db, {&policies});
}

}
