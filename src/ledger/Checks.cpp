#include "ledger/Follow.h"

// Documents that can't be entered, changed or deleted any more, because later ones were reckoned from them.
namespace ledger {
namespace {
using Columns = std::initializer_list<const char*>;
const Columns nominee{"Nominee", "AgeOfNominee", "RelationWithNominee", "Appointee"};

bool AnyTouched(Row row, Columns columns)
{
    return std::any_of(columns.begin(), columns.end(), [&](const char* column) { return Touched(row, Name(column)); });
}
bool Given(const QVariant& value) { return !value.toString().isEmpty(); }

// The policy it belongs to and the one it belonged to.
QVariantList Policies(Row document) { return {document.Value("PolicyPropInternalNo"), document.Before("PolicyPropInternalNo")}; }

void RefuseLaterPremiums(bool refuse, const QString& document, const QString& done)
{
    if (refuse) throw DatabaseError{"More Premiums have been entered after this Date. So this " + document + " cannot be " + done};
}

// Whether a conversion, as it is or as it was, sets this column of the policy. An adult nominee takes the place of a child and his appointee.
bool SetsNominee(Row conversion, const QVariant& (Row::*value)(Name) const, const QString& column)
{
    const bool isAdult = Given((conversion.*value)("Nominee")) && (conversion.*value)("AgeOfNominee").toInt() >= 18;
    return Given((conversion.*value)(Name(column))) || (isAdult && column == "Appointee");
}

// Only a conversion that was not edited since the policy shows its nominee.
void GiveBackNominee(Row policy, Row history, Row conversion)
{
    for (const char* column : nominee)
        if (SetsNominee(conversion, &Row::Before, column) && policy.Text(column) == conversion.Before(column).toString())
            policy[column] = history.Value(column);
}
}

void TakeNominee(Row policy, Row history, Row conversion)
{
    for (const char* column : nominee) {
        history[column] = policy.Value(column);
        if (SetsNominee(conversion, &Row::Value, column)) policy[column] = conversion.Value(column);
    }
}

// It paid instalments of the mode of its day. Once premiums were paid in another mode, it can't pay others.
void CheckDeposit(Database& db, Row deposit, Row)
{
    const auto paid = [&](const QVariant& type, const QVariant& bounced, const QVariant& instalments) {
        return type == "P" && bounced.isNull() ? instalments.toInt() : 0;
    };
    const bool gone = deposit.IsRemoved();
    const int before = paid(deposit.Before("DepositType"), deposit.Before("BounceDate"), deposit.Before("NoOfInstallment"));
    if (!before) return;
    const int now = gone ? 0 : paid(deposit.Value("DepositType"), deposit.Value("BounceDate"), deposit.Value("NoOfInstallment"));
    if (now == before && !deposit.Changed("PolicyPropInternalNo")) return;
    RefuseLaterPremiums(db.Int("select count(*) from Conversion c join ConversionHistory h on h.ConversionInternalNo = c.ConversionInternalNo "
                               "join PremiumDeposit d on d.PolicyPropInternalNo = c.PolicyPropInternalNo and d.DepositType = 'P' "
                               "where c.PolicyPropInternalNo in (:policies) and c.Mode <> h.Mode and c.Mode <> '' "
                               "and c.ConversionInternalNo > :key and d.PremiumDepositInternalNo > c.ConversionInternalNo",
                               {{"policies", Policies(deposit)}, {"key", deposit.Value("PremiumDepositInternalNo")}}),
                        "Premium Deposit", gone ? "deleted" : "changed");
}

void CheckConversion(Database& db, Row conversion, Row)
{
    if (conversion.IsNew()) return;
    const QVariant key = conversion.Value("ConversionInternalNo");
    const bool gone = conversion.IsRemoved(), moved = gone || Touched(conversion, "PolicyPropInternalNo");
    RecordSet history(db, "select * from ConversionHistory where ConversionInternalNo = :key", "ConversionHistory");
    history.Open({{"key", key}});
    if (!history.Count()) return;
    const Row before = history.At(0);
    const auto changesMode = [&](const QVariant& mode) { return Given(mode) && mode != before.Value("Mode"); };
    if ((changesMode(conversion.Value("Mode")) || changesMode(conversion.Before("Mode"))) &&
        (moved || AnyTouched(conversion,
                             {"ApplicableFrom", "PlanInternalNo", "Term", "PremiumPayingTerm", "SumAssured", "Mode", "AccidentAmount", "Premium"})))
        RefuseLaterPremiums(db.Int("select count(*) from PremiumDeposit where PolicyPropInternalNo in (:policies) and DepositType = 'P' "
                                   "and PremiumDepositInternalNo > :key",
                                   {{"policies", Policies(conversion)}, {"key", key}}),
                            "Conversion", gone ? "deleted" : "saved");

    if (!moved && !AnyTouched(conversion, nominee)) return;
    RecordSet policies(db, "select * from PolicyProposal where PolicyPropInternalNo = :policy", "PolicyProposal");
    policies.Open({{"policy", conversion.Before("PolicyPropInternalNo")}});
    if (!policies.Count()) return;
    GiveBackNominee(policies.At(0), before, conversion);
    if (!moved) TakeNominee(policies.At(0), before, conversion);
    Write(db, {&policies, &history});
}

// A deposit that repays principal was reckoned from the loan before it: from then on nothing before it can change.
void CheckLoan(Database& db, Row document, Row header)
{
    const bool loan = document.Table() == "Loan";
    const QVariant key = document.Value(loan ? "LoanInternalNo" : "InterestPaymentInternalNo");
    const QString amount = loan ? "Amount" : "Principal";
    if (loan && db.Int("select count(*) from InterestPayment where InterestPaymentInternalNo = :key", {{"key", key}}))
        throw DatabaseError{"This record is entered through Loan Deposit and therefore can be changed through Loan Deposit only."};
    const bool added = document.IsNew(), gone = document.IsRemoved();
    if (!added && !gone && !AnyTouched(document, {qPrintable(amount), "PolicyPropInternalNo"}) && !(header && Touched(header, "Date"))) return;
    if (document.Amount(amount) <= 0 && document.Before(amount).value<Money>() <= 0) return;

    // As it was and as it is: either may lie before such a deposit. Those of one day follow each other as they were entered.
    const QVariant now =
        header ? header.Value("Date") : db.Value("select Date from InsuranceTransaction where TransactionInternalNo = :key", {{"key", key}});
    const QVariant then = header && !header.IsNew() ? header.Before("Date") : now;
    const auto blocked = [&](const QVariant& policy, const QVariant& date) {
        return db.Int("select count(*) from InterestPayment p join InsuranceTransaction t on t.TransactionInternalNo = p.InterestPaymentInternalNo "
                      "where p.PolicyPropInternalNo = :policy and p.Principal > 0 and p.InterestPaymentInternalNo <> :key "
                      "and (t.Date > :date or (t.Date = :date and p.InterestPaymentInternalNo > :key))",
                      {{"policy", policy}, {"key", key}, {"date", date}}) > 0;
    };
    if ((!gone && blocked(document.Value("PolicyPropInternalNo"), now)) || (!added && blocked(document.Before("PolicyPropInternalNo"), then)))
        throw DatabaseError{"Loan Deposit details have been entered after this Date. So this " + QString(loan ? "Loan" : "Loan Deposit") +
                            " cannot be " +
                            (gone    ? "deleted"
                             : added ? "entered"
                                     : "changed")};
}

}
