#include "ledger/Follow.h"
#include "platform/data/Show.h"

// Documents that can't be entered, changed or deleted any more, because later ones were reckoned from them.
namespace ledger {
namespace {
bool AnyTouched(Row row, std::initializer_list<const char*> columns)
{
    return std::any_of(columns.begin(), columns.end(), [&](const char* column) { return Touched(row, Name(column)); });
}

// The policy it belongs to and the one it belonged to.
QVariantList Policies(Row document) { return {document.Value("PolicyPropInternalNo"), document.Before("PolicyPropInternalNo")}; }

// Refuses the change because of these deposits. They are to be deleted first, the latest before the others.
void RefuseBecauseOf(QSqlQuery deposits, const QString& why)
{
    QStringList days;
    while (deposits.next()) days << FormatDate(Normal(Type::Date, deposits.value(0)).toDate());
    if (!days.isEmpty()) throw DatabaseError{why + ": " + days.join(", ")};
}

void RefuseBecauseOf(QSqlQuery deposits, const QString& document, const QString& done)
{
    RefuseBecauseOf(std::move(deposits), "More Premiums have been entered after this Date. So this " + document + " cannot be " + done +
                                             ". Please delete the Premium Deposit first");
}

// It paid instalments of the mode of its day. Once premiums were paid in another mode, it can't pay others.
void CheckMode(Database& db, Row deposit)
{
    const auto paid = [&](const QVariant& type, const QVariant& bounced, const QVariant& instalments) {
        return type == "P" && bounced.isNull() ? instalments.toInt() : 0;
    };
    const bool gone = deposit.IsRemoved();
    const int before = paid(deposit.Before("DepositType"), deposit.Before("BounceDate"), deposit.Before("NoOfInstallment"));
    if (!before) return;
    const int now = gone ? 0 : paid(deposit.Value("DepositType"), deposit.Value("BounceDate"), deposit.Value("NoOfInstallment"));
    if (now == before && !deposit.Changed("PolicyPropInternalNo")) return;
    RefuseBecauseOf(
        db.Run("select distinct t.Date from Conversion c join ConversionHistory h on h.ConversionInternalNo = c.ConversionInternalNo "
               "join PremiumDeposit d on d.PolicyPropInternalNo = c.PolicyPropInternalNo and d.DepositType = 'P' and d.BounceDate is null "
               "join InsuranceTransaction t on t.TransactionInternalNo = d.PremiumDepositInternalNo "
               "where c.PolicyPropInternalNo in (:policies) and c.Mode <> h.Mode and c.Mode <> '' "
               "and c.ConversionInternalNo > :key and d.PremiumDepositInternalNo > c.ConversionInternalNo order by t.Date desc",
               {{"policies", Policies(deposit)}, {"key", deposit.Value("PremiumDepositInternalNo")}}),
        "Premium Deposit", gone ? "deleted" : "changed");
}

// What is paid in its place would get the price of the premiums that the later deposits were for. A cheque that came back makes them move on as well,
// but its deposit tells that they did, as long as it is there.
void CheckPrices(Database& db, Row deposit)
{
    const bool gone = deposit.IsRemoved(), isMoved = !gone && deposit.Changed("PolicyPropInternalNo"),
               isReturned = !deposit.Before("BounceDate").isNull();
    if (deposit.IsNew() || (isReturned && !gone && !isMoved)) return;
    const auto instalments = [](const QVariant& type, const QVariant& count) { return type == "P" ? count.toInt() : 0; };
    const int before = instalments(deposit.Before("DepositType"), deposit.Before("NoOfInstallment"));
    const int now = gone ? 0 : instalments(deposit.Value("DepositType"), deposit.Value("NoOfInstallment"));
    const auto check = [&](const QVariant& policy, int from, int to) {
        if (from == to) return;
        const Entry paid{
            .key = deposit.Int("PremiumDepositInternalNo"), .detail = deposit.Int("PremiumDepositDetailInternalNo"), .instalments = from};
        const Keys moved = DepositsAtOtherPrices(db, policy.toInt(), paid, to);
        if (moved.empty()) return;
        if (isReturned && gone)
            throw DatabaseError{"The premiums of this cheque have not been paid again. Please delete its Premium Deposit after that"};
        QSqlQuery days = db.Run("select distinct Date from InsuranceTransaction where TransactionInternalNo in (:moved) order by Date desc",
                                {{"moved", List(moved)}});
        if (!gone)
            RefuseBecauseOf(std::move(days), "Premium Deposit", "changed");
        else
            RefuseBecauseOf(std::move(days),
                            "Premiums of another amount have been entered after this Premium Deposit. If its cheque came back, please "
                            "enter that with \"Chq Return\". Else please delete the later Premium Deposits first");
    };
    check(deposit.Before("PolicyPropInternalNo"), before, isMoved ? 0 : now);
    if (isMoved) check(deposit.Value("PolicyPropInternalNo"), 0, deposit.Has("BounceDate") ? 0 : now);
}
}

void CheckDeposit(Database& db, Row deposit, Row)
{
    CheckMode(db, deposit);
    CheckPrices(db, deposit);
}

// For how long its policy pays premiums after the change: where the conversion doesn't say so any more, as long as before it.
static int YearsOfPremiums(Database& db, Row conversion, bool hasLeft)
{
    const int own = hasLeft ? 0 : conversion.Int("PremiumPayingTerm");
    return own ? own
               : db.Int("select PremiumPayingTerm from ConversionHistory where ConversionInternalNo = :key",
                        {{"key", conversion.Value("ConversionInternalNo")}});
}

// Once premiums were paid on the terms that a conversion brought, neither their mode nor their amount can change: the receipts would tell others.
// Premiums that fell due before it were paid on the old terms. Nor can a conversion be entered before premiums that were paid. The years of
// premiums alone can be put right or taken back as long as none was paid after their end.
void CheckConversion(Database& db, Row conversion, Row)
{
    const bool setsMode = conversion.Has("Mode") || !conversion.Before("Mode").toString().isEmpty();
    const bool setsPremium = conversion.Has("Premium") || conversion.Before("Premium").value<Money>() != 0;
    const bool gone = conversion.IsRemoved(), moved = gone || conversion.IsNew() || Touched(conversion, "PolicyPropInternalNo");
    const bool setsInstalments =
        (setsMode || setsPremium) && (moved || AnyTouched(conversion, {"ApplicableFrom", "PremiumPayingTerm", "Mode", "Premium"}));
    const bool setsEnd =
        !conversion.IsNew() && (moved ? conversion.Before("PremiumPayingTerm").toInt() > 0 : Touched(conversion, "PremiumPayingTerm"));
    if (!setsInstalments && !setsEnd) return;
    const QDate from = conversion.Date("ApplicableFrom"), before = conversion.Before("ApplicableFrom").toDate();
    QDate first = before.isValid() ? std::min(from, before) : from;    // An unpaid premium of the same month goes along with the change.
    if (!setsInstalments) {
        const int years = YearsOfPremiums(db, conversion, moved);
        if (!years) return;
        first = db.Date("select Date from InsuranceTransaction where TransactionInternalNo = :policy",
                        {{"policy", conversion.Before("PolicyPropInternalNo")}})
                    .addYears(years);
    }
    RefuseBecauseOf(
        db.Run("select distinct t.Date from PremiumDue u join InsuranceTransaction t on t.TransactionInternalNo = u.PremiumDepositInternalNo "
               "where u.PolicyPropInternalNo in (:policies) and u.PremiumDepositInternalNo > :key and u.DueDate >= :first order by t.Date desc",
               {{"policies", Policies(conversion)}, {"key", conversion.Value("ConversionInternalNo")}, {"first", first.addDays(1 - first.day())}}),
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
