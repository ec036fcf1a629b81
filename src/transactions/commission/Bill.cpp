/*
 * Works out the number, date, pending lines and totals of a commission bill while it is entered,
 * and checks the bill for the save. BillRules ties functions to agency, month, year and number:
 * they refuse premiums of another agency, propose a number, derive the date from it and replace
 * the filled lines. Totals adds the lines up into the summary. All of them work on the bill's row,
 * where LeftOut and AwaitsLines carry what the refill must remember from one change to the next.
 * IsAsFilled tells the lines that may be replaced from those that the user has touched.
 */
#include "clients/policies/PolicyParties.h"
#include "core/Amounts.h"
#include "core/Codes.h"
#include "plans/premium/Commission.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "transactions/PolicyDocument.h"
#include "transactions/commission/CommissionReceipt.h"
#include "transactions/commission/CommissionRules.h"
#include "worth/Figure.h"

using namespace entity;

namespace commission {
namespace {
void OfferYears(Row receipt)
{
    receipt.Suggest("Year", codes::Of(Db().Run(
                                "select distinct Year, Year from Commission where AgencyInternalNo = :agency and Month = :month order by Year desc",
                                {{"agency", receipt.Int("AgencyInternalNo")}, {"month", receipt.Text("Month")}})));
    Refuse(receipt.Woke("Year") && receipt.Has("Year") && (receipt.Int("Year") < 1900 || receipt.Int("Year") > 9999),
           "Bill Year must be between 1900 and 9999", "Year");
}

// A bill holds premiums of its own agency only, also when the agency is corrected after they were entered.
void RefuseLinesOfOthers(Row receipt)
{
    if (!receipt.Woke("AgencyInternalNo")) return;
    QVariantList policies, advances;
    // Lines that are still as filled are skipped, since RefillLines replaces them for the new
    // agency. A typed or corrected line stays, so it has to fit.
    for (const Row& line : receipt.Lines("CommissionDetail").Rows())
        if (!IsAsFilled(line)) policies << line.Value("PolicyPropInternalNo");
    for (const Row& recovery : receipt.Lines("CommissionRecovery").Rows()) policies << recovery.Value("PolicyPropInternalNo");
    for (const Row& deduction : receipt.Lines("CommissionDeduction").Rows()) advances << deduction.Value("AgencyAdvanceInternalNo");
    // A policy that has moved to another agency passes if an earlier bill of this one has
    // commission on it. The parameter must be called AgencyInternalNo, as isOnBills names it.
    Refuse(!policies.isEmpty() &&
               Db().Int(QString("select count(*) from PolicyProposal p where p.PolicyPropInternalNo in (:policies) and not ") + isOnBills,
                        {{"policies", policies}, {"AgencyInternalNo", receipt.Int("AgencyInternalNo")}}),
           "The premiums entered belong to another agency. Please begin a new receipt for this one.", "AgencyInternalNo");
    Refuse(!advances.isEmpty() &&
               Db().Int("select count(*) from AgencyAdvance where AgencyAdvanceInternalNo in (:advances) and AgencyInternalNo <> :agency",
                        {{"advances", advances}, {"agency", receipt.Int("AgencyInternalNo")}}),
           "The deductions entered belong to another agency. Please remove them first.", "AgencyInternalNo");
}

// The key of a premium in LeftOut, such as "12/2020-03-10". It has no blank, since blanks separate
// the keys.
QString NameOf(Row line) { return line.Text("PolicyPropInternalNo") + '/' + line.Date("DueDate").toString(Qt::ISODate); }

// The pending commission that a bill was stored without: the insurer hadn't paid it.
QString LeftOutWhenStored(Row receipt)
{
    if (receipt.IsNew()) return {};
    // Before gives the stored values, as the user may be changing these very columns. For a bill
    // stored for March the query runs up to 31 March. Bill 0 excludes no bill, so the lines that
    // this one has stored count as received and the premiums that it lacked are found.
    const QDate month = plans::GetBillMonth(receipt.Before("Month").toString(), receipt.Before("Year").toInt());
    RecordSet dues(Db(), pendingCommissionSql);
    dues.Open({{"agency", receipt.Before("AgencyInternalNo")}, {"upTo", month.addMonths(1).addDays(-1)}, {"bill", 0}});
    QString names;
    for (const Row& due : dues.Rows()) names += ' ' + NameOf(due);
    return names;
}

// Stored lines may have been compared with the insurer's paper since they were filled in. Then only the month was a slip.
bool MayReplaceLines(Row receipt)
{
    // The month is tested first, so nobody is asked while it is incomplete; the stored lines then
    // stay as they are.
    return BillMonth(receipt).isValid() && ask->MayLose("The lines of this bill were filled in for another month. "
                                                        "Do you want to replace them by the pending commission of this one ?");
}

// The pending commission is that of one agency up to one month. It comes last, since removed lines can't be brought back by a refusal.
void RefillLines(Row receipt)
{
    const bool isShown = receipt.In().onlyExtra;    // A stored bill keeps its lines until it is put right.
    if (isShown || (!receipt.Woke("AgencyInternalNo") && !receipt.Woke("Month") && !receipt.Woke("Year"))) return;
    RecordSet& lines = receipt.Lines("CommissionDetail");
    std::vector<Row> filled = lines.Rows();
    std::erase_if(filled, [](Row line) { return !IsAsFilled(line); });
    // Without filled lines there is nothing to replace, unless AwaitsLines tells that an earlier
    // refill ended without any.
    if (filled.empty() && !receipt.Bit("AwaitsLines")) return;
    // The question is for stored lines under an unchanged agency. New lines go without it, and so
    // do those of the former agency.
    if (!receipt.Woke("AgencyInternalNo") && std::ranges::any_of(filled, [](Row line) { return !line.IsNew(); }) && !MayReplaceLines(receipt)) return;
    // Read before the removal, because LeaveOut is registered for removed lines and adds their
    // keys to LeftOut. The old text is put back after the last removal.
    const QString leftOut = receipt.Text("LeftOut");    // What goes with the month is not left out by the user's wish.
    for (const Row& line : filled) lines.Remove(line);
    if (receipt.Has("AgencyInternalNo") && BillMonth(receipt).isValid()) FillPendingCommission(receipt);
    // If a bill stored for March lacks the premium due on 10 March and is moved to April, the fill
    // finds that premium again. It is taken out here, while those due in April stay.
    const QStringList names = (leftOut + LeftOutWhenStored(receipt)).split(' ', Qt::SkipEmptyParts);
    // The conditional yields a vector of its own, so lines can be removed from the set during the
    // loop.
    for (const Row& line : names.isEmpty() ? std::vector<Row>() : lines.Rows())
        if (line.Bit("IsFilled") && names.contains(NameOf(line))) lines.Remove(line);
    receipt["LeftOut"] = leftOut;
    receipt["AwaitsLines"] = lines.Find({{"IsFilled", true}}) == Row();    // The month may be a slip for one that has some.
}

// Bills of a month are numbered from 1. Choosing the agency last opens its first bill of that month, unless lines would be lost.
void SetNextBillNo(Row receipt)
{
    if (!receipt.Has("AgencyInternalNo") || !BillMonth(receipt).isValid() || !receipt.IsNew()) return;
    RecordSet bills(Db(), "select CommissionInternalNo, BillNo from Commission where AgencyInternalNo = :agency and Month = :month "
                          "and Year = :year order by BillNo");
    bills.Open({{"agency", receipt.Value("AgencyInternalNo")}, {"month", receipt.Value("Month")}, {"year", receipt.Value("Year")}});
    if (bills.Count() && receipt.Woke("AgencyInternalNo") && !receipt.Lines("CommissionDetail").Count())
        return receipt.OpenOther(bills.At(0).Value("CommissionInternalNo"));
    // The rows are sorted, so the last has the highest number: bills 1 and 3 are followed by 4. As
    // the number is also a day, a March that has bill 31 gets no proposal instead of 32.
    const int next = bills.Count() ? bills.At(bills.Count() - 1).Int("BillNo") + 1 : 1;
    FillIn(receipt, "BillNo", next <= BillMonth(receipt).daysInMonth() ? QVariant(next) : QVariant());
}

// A bill is dated on the day of its month that equals its number.
void SetBillDate(Row receipt)
{
    // In April, number 30 gives 30 April, and 31 gives an invalid day that is refused below. If
    // month or number is missing, nothing is refused for it and the date stays invalid.
    const QDate month = BillMonth(receipt), day(month.year(), month.month(), receipt.Int("BillNo"));
    if (!receipt.Woke("Commission")) return;
    Refuse(month.isValid() && !receipt.Value("BillNo").isNull() && !day.isValid(),
           "Bill No must be between 1 and " + QString::number(month.daysInMonth()), "BillNo");
    const QDate licensed =
        Db().Date("select LicenceDate from Agency where AgencyInternalNo = :agency", {{"agency", receipt.Int("AgencyInternalNo")}});
    // Whole months are compared: a licence of 15 March allows the bills of March, since 1 April is
    // later, but one of 1 April refuses them.
    Refuse(day.isValid() && month.addMonths(1) <= licensed, "Bill date is before Agency Licence date");
    receipt.In("InsuranceTransaction")["Date"] = day;
}

void CheckReceivedOn(Row receipt)
{
    // In Qt an invalid date sorts before a real one, so an incomplete bill month refuses nothing.
    Refuse(receipt.Has("ReceivedOn") && receipt.Date("ReceivedOn") < BillMonth(receipt), "Recieved date can 't be lessthan Bill month", "ReceivedOn");
}

Money SumOf(RecordSet& set, const char* column)
{
    Money sum;
    for (const Row& row : set.Rows()) sum += row.Amount(column);
    return sum;
}

// RecalcSummary sums these columns and Totals watches them, so a column added here gets both.
const std::vector<const char*> added{"Other", "CollectionCentre"}, deducted{"TDS", "Surcharge", "Premium", "Pension", "Mediclaim", "LessOther"};

// Adds the lines up by policy year and gives their total with bonus.
Money AccumulateTotals(Row receipt)
{
    RecordSet& lines = receipt.Lines("CommissionDetail");
    const int yearColumn = lines.ColumnIndex("PolicyInYear"), amountColumn = lines.ColumnIndex("CommissionAmount"),
              bonusColumn = lines.ColumnIndex("Bonus"), policyColumn = lines.ColumnIndex("PolicyPropInternalNo"),
              unratedColumn = lines.ColumnIndex("UnratedPlan");
    std::set<QString> unrated;    // What the user has typed from the insurer's bill is known.
    Money first, secondAndThird, later, bonus;
    int count = 0;
    for (int i = 0; i < lines.Count(); ++i) {
        // A line without a policy year reads as 0 and counts with the years from 4 on. Amounts of
        // 100 in year 1, 40 in year 3 and 20 in year 5 end up in three separate sums.
        const int year = lines.Value(i, yearColumn).toInt();
        const Money amount = lines.Value(i, amountColumn).value<Money>();
        (year == 1 ? first : year == 2 || year == 3 ? secondAndThird : later) += amount;
        if (const QString plan = amount == 0 ? lines.Value(i, unratedColumn).toString() : QString(); !plan.isEmpty()) unrated.insert(plan);
        bonus += lines.Value(i, bonusColumn).value<Money>();
        count += !lines.Value(i, policyColumn).isNull();
    }
    receipt["NoOfRecords"] = Tr(QString::number(count) + (count < 2 ? " record entered" : " records entered"));
    receipt["Lacking"] = unrated.empty() ? QString() : Tr(MissingRates(unrated));
    receipt["FirstYearCommission"] = receipt["CommEntToBonus"] = first;
    receipt["SecondThirdYearCommission"] = secondAndThird;
    receipt["SubsequentYearCommission"] = later;
    receipt["CurrentMonthBonus"] = receipt["BonusEarned"] = bonus;
    return first + secondAndThird + later + bonus;
}

// A net amount that the user has typed stays until a figure changes that it is made of.
void RecalcSummary(Row receipt)
{
    const Money earned = AccumulateTotals(receipt), recovered = SumOf(receipt.Lines("CommissionRecovery"), "Amount"),
                repaid = SumOf(receipt.Lines("CommissionDeduction"), "Amount");
    // Recoveries lower the gross, while repaid advances lower the net alone. With 1000 earned, 50
    // added, 100 recovered, 100 repaid and 50 deducted, gross is 950 and net 800. If 200 of the
    // earnings are bonus and 150 was billed as bonus, the amount as per bill is 750.
    const Money gross = earned + document::AddUp(receipt, added) - recovered, net = RoundAmount(gross - repaid - document::AddUp(receipt, deducted));
    receipt["TotalCommissionWithBonus"] = earned;
    receipt["RecoveredAmount"] = recovered;
    receipt["DeductedAmount"] = repaid;
    receipt["GrossAmount"] = RoundAmount(gross);
    // CurrentMonthTotCommission holds the net as last calculated. If that was 800 and the user
    // typed 795, then 795 stays until, say, 10 more TDS makes it 790. The comparison must come
    // before the new value is stored.
    if (net != receipt.Amount("CurrentMonthTotCommission")) receipt["NetAmount"] = net;
    receipt["CurrentMonthTotCommission"] = net;
    receipt["AmountAsPerBill"] = RoundAmount(net - receipt.Amount("CurrentMonthBonus") + document::AddUp(receipt, {"BonusBilled"}));
}
}

// A new line has its mark in the extra column IsFilled, a stored one in AsFilled. Where that
// column is lacking, the line counts as not filled in.
static bool IsFilledIn(Row line)
{
    const char* const told = line.IsNew() ? "IsFilled" : "AsFilled";
    return line.In().ColumnIndex(told) >= 0 && line.Bit(told);
}

bool IsAsFilled(Row line)
{
    static const QString amounts[]{"CommissionAmount", "Bonus"};
    // A new line has no stored amounts to differ from, so typing decides there.
    const auto isKept = [&](const QString& column) { return line.IsNew() ? !IsTyped(line, column) : !line.Changed(column); };
    return IsFilledIn(line) && std::ranges::all_of(amounts, isKept);
}

QDate BillMonth(Row receipt) { return plans::GetBillMonth(receipt.Text("Month"), receipt.Int("Year")); }

std::vector<Rule> BillRules()
{
    // The order matters: lines of others are refused before any are replaced, and the number is
    // proposed before the date that is made from it.
    return {{{"AgencyInternalNo"}, RefuseLinesOfOthers},
            {{"AgencyInternalNo", "Month", "Year"}, OfferYears},
            {{"AgencyInternalNo", "Month", "Year"}, SetNextBillNo},
            {{"AgencyInternalNo", "Month", "Year", "BillNo"}, SetBillDate},
            {{"AgencyInternalNo", "Month", "Year"}, RefillLines},
            {{"ReceivedOn"}, [](Row receipt) { receipt.Woke("ReceivedOn") ? CheckReceivedOn(receipt) : void(); }}};
}

void LeaveOut(Row line)
{
    const Row receipt = line.In("Commission");
    // LeftOut lasts while the bill is open. Once the bill is stored, LeftOutWhenStored finds such
    // premiums by query.
    if (IsFilledIn(line)) receipt["LeftOut"] = receipt.Text("LeftOut") + ' ' + NameOf(line);
}

Rule Totals()
{
    QStringList when{"BonusBilled", "NoOfRecords", "CommissionDetail", "CommissionRecovery", "CommissionDeduction"};
    for (const auto& columns : {added, deducted}) when += QStringList(columns.begin(), columns.end());
    return {when, RecalcSummary};
}

void Check(Row receipt)
{
    Refuse(!receipt.Has("AgencyInternalNo"), "Agency must have a value", "AgencyInternalNo");
    // The refusal names the first column that is missing: with a month but no year, that is Year.
    Refuse(!BillMonth(receipt).isValid() || !receipt.Has("BillNo"), "Invalid Date entered",
           !receipt.Has("Month")  ? "Month"
           : !receipt.Has("Year") ? "Year"
                                  : "BillNo");
    // Tested again, because the rule acts on a change of ReceivedOn and the month may have changed
    // after it.
    CheckReceivedOn(receipt);
    if (receipt.Changed("ReceivedOn") && receipt.Date("ReceivedOn") > Today()) AskOfDayAhead(receipt.Date("ReceivedOn"));
    RecordSet& lines = receipt.Lines("CommissionDetail");
    // Keeps the verdict with the line, so that a correction still counts when the bill is opened
    // again. Lines whose mark is right aren't written to.
    for (const Row& line : lines.ColumnIndex("AsFilled") < 0 ? std::vector<Row>() : lines.Rows())    // A book of an earlier day may lack it.
        if (const bool isAsFilled = IsAsFilled(line); line.Bit("AsFilled") != isAsFilled) line["AsFilled"] = isAsFilled;
}

}
