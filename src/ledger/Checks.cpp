#include "ledger/Follow.h"

// Documents that can't be entered, changed or deleted any more, because later ones were reckoned from them.
namespace ledger {
namespace {
bool AnyTouched(Row row, std::initializer_list<const char*> columns)
{
    return std::any_of(columns.begin(), columns.end(), [&](const char* column) { return Touched(row, Name(column)); });
}

// The policy it belongs to and the one it belonged to.
QVariantList Policies(Row document) { return {document.Value("PolicyPropInternalNo"), document.Before("PolicyPropInternalNo")}; }

void RefuseLaterPremiums(bool refuse, const QString& document, const QString& done)
{
    if (refuse) throw DatabaseError{"More Premiums have been entered after this Date. So this " + document + " cannot be " + done};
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

// Once premiums were paid after a change of mode, that can't be changed. Nor can one be entered before them.
void CheckConversion(Database& db, Row conversion, Row)
{
    const Values named{{"key", conversion.Value("ConversionInternalNo")}, {"policies", Policies(conversion)}};
    const QVariant before = conversion.IsNew() ? db.Value("select Mode from PolicyProposal where PolicyPropInternalNo in (:policies)", {named[1]})
                                               : db.Value("select Mode from ConversionHistory where ConversionInternalNo = :key", {named[0]});
    const auto changesMode = [&](const QVariant& mode) { return !mode.toString().isEmpty() && mode != before; };
    if (before.isNull() || !(changesMode(conversion.Value("Mode")) || changesMode(conversion.Before("Mode")))) return;
    const bool gone = conversion.IsRemoved(), moved = gone || conversion.IsNew() || Touched(conversion, "PolicyPropInternalNo");
    if (moved ||
        AnyTouched(conversion, {"ApplicableFrom", "PlanInternalNo", "Term", "PremiumPayingTerm", "SumAssured", "Mode", "AccidentAmount", "Premium"}))
        RefuseLaterPremiums(db.Int("select count(*) from PremiumDeposit where PolicyPropInternalNo in (:policies) and DepositType = 'P' "
                                   "and PremiumDepositInternalNo > :key",
                                   named),
                            "Conversion", gone ? "deleted" : "saved");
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
