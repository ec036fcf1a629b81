/*
 * Prices commission lines and makes sure that the premiums behind them are deposited. A change of
 * policy clears a line and offers due dates, a change of date works out premium, commission and
 * bonus, and loading a stored receipt fills the display columns of all its lines in bulk. When a
 * line is checked, unpaid premiums lead to a deposit, and the keys of deposits made without a
 * dialog gather in the list `made` that the caller passes along. TellOfDepositsLeft reads that
 * list once the lines are stored or gone, and names the deposits that no commission line covers.
 */
#include "clients/policies/TdmPolicy.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "ledger/Deletes.h"
#include "ledger/Earnings.h"
#include "ledger/TermsHeld.h"
#include "plans/Tariff.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "transactions/PolicyDocument.h"
#include "transactions/commission/CommissionRules.h"
#include "transactions/deposits/DepositRules.h"
#include "transactions/deposits/PremiumDeposit.h"
#include <map>

using namespace entity;
using document::policyKey;

namespace commission {
namespace {
// It has no where clause and ends in a blank, because each user appends a condition on p. All
// joins are inner, so a policy that lacks its header, plan or holder comes back as no row.
const auto policiesSql = R"(
    select p.PolicyPropInternalNo, p.PlanInternalNo, p.Term, p.PremiumPayiTerm, t.Date as DOC, i.PlanNo, m.Name
    from PolicyProposal p
    join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
    join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo
    join Member m on m.MemberInternalNo = p.HolderInternalNo )";

// The policy of a line. Without one, all columns read as null.
struct LinePolicy : RecordSet {
    explicit LinePolicy(Row line) : RecordSet(Db(), policiesSql + QString("where p.PolicyPropInternalNo = :policy"))
    {
        Open({{"policy", line.Int(policyKey)}});
        row = Current();
    }
    // False when tested as a condition if the policy was not found; callers rely on that.
    Row row;
};

// PolicyInYear is more than display: the callers read it back from the line to find the rate, so
// this has to run before they ask for an earning.
void Describe(Row line, Row policy)
{
    line["Name"] = policy.Value("Name");
    line["StrPlanTermPPT"] = policy ? PlanTermText(policy.Text("PlanNo"), policy.Int("Term"), policy.Int("PremiumPayiTerm")) : QString();
    line["PolicyInYear"] = PolicyYear(policy.Date("DOC"), line.Date("DueDate"));
}

// The plan whose rates lack what a premium earns; empty if they tell it.
QString UnratedPlan(const ledger::Terms& terms, int policyYear)
{
    // Only whether a rate exists matters here, not the amount, so an empty premium is passed.
    return ledger::EarningOn(terms, policyYear, {}) ? QString() : plans::PlanRow(terms.plan).PlanNo;
}

// Fills the figures of all lines of a stored receipt with a few queries.
void LoadLineData(Row receipt)
{
    if (receipt.IsNew()) return;
    const Values key{{"receipt", receipt.Value("CommissionInternalNo")}};
    RecordSet policies(
        Db(),
        policiesSql +
            QString("where p.PolicyPropInternalNo in (select PolicyPropInternalNo from CommissionDetail where CommissionInternalNo = :receipt)"));
    policies.Open(key);
    // Looking up a policy that was not read adds an empty Row, and Describe then blanks the
    // columns of that line.
    std::map<int, Row> policyOf;
    for (const Row& policy : policies.Rows()) policyOf[policy.Int(policyKey)] = policy;
    const QHash<int, ledger::TermsHeld> terms = ledger::ReadTerms(Db(), KeysOf(policies.Rows(), policyKey));
    // Matches on policy and exact due date. A line whose date has no due row is absent from the
    // result and gets its premium from the terms below.
    QSqlQuery dues = Db().Run("select l.CommissionDetailInternalNo, d.PremiumAmount from CommissionDetail l join PremiumDue d "
                              "on d.PolicyPropInternalNo = l.PolicyPropInternalNo and d.DueDate = l.DueDate where l.CommissionInternalNo = :receipt",
                              key);
    std::map<int, QVariant> premiumOf;
    while (dues.next()) premiumOf[dues.value(0).toInt()] = dues.value(1);
    for (const Row& line : receipt.Lines("CommissionDetail").Rows()) {
        const Row policy = policyOf[line.Int(policyKey)];
        const QVariant& premium = premiumOf[line.Int("CommissionDetailInternalNo")];
        Describe(line, policy);
        // The terms are asked for as of the line's own due date, so a later change of the policy
        // does not alter how an older line reads.
        const ledger::Terms then = terms.value(line.Int(policyKey)).On(line.Date("DueDate"));
        line["PremiumAmount"] = premium.isNull() ? QVariant::fromValue(then.PremiumOn(line.Date("DueDate"))) : premium;
        // A line with a commission is not looked up: the plan is named only where the line shows
        // zero and the user needs the cause.
        if (policy && line.Amount("CommissionAmount") == 0) line["UnratedPlan"] = UnratedPlan(then, line.Int("PolicyInYear"));
    }
}

// The set matters to OfferDueDates: it is sorted, so the first element is the earliest date, and
// dates from several sources merge without duplicates.
std::set<QDate> Dates(const QString& sql, const Values& values)
{
    std::set<QDate> dates;
    for (QSqlQuery found = Db().Run(sql, values); found.next();) dates.insert(Normal(Type::Date, found.value(0)).toDate());
    return dates;
}

void FollowPolicy(Row line)
{
    // Everything below wipes what was entered, so it may run only when the policy itself has
    // changed.
    if (!line.Woke(policyKey)) return;
    const Row receipt = line.In("Commission");
    const LinePolicy policy(line);
    Refuse(policy.row && !BillMonth(receipt).isValid(), "Enter a valid month ");
    RefuseOtherAgencies(line);
    // These figures belonged to the former policy. The date becomes null, not just the amounts
    // zero, because CalcCommission does nothing until a date is there.
    line["DueDate"] = line["PremiumAmount"] = line["UnratedPlan"] = QVariant();
    line["ActualCommission"] = line["CommissionAmount"] = line["Bonus"] = Money();
    Describe(line, policy.row);
    OfferDueDates(line);
}

// The premium that commission is paid on. Refuses a date on which none falls due.
Money BasePremium(Row line, Row policy, const ledger::Terms& terms)
{
    const QDate due = line.Date("DueDate"), doc = policy.Date("DOC");
    RecordSet dues(Db(), "select DueDate, PremiumAmount from PremiumDue where PolicyPropInternalNo = :policy order by DueDate");
    dues.Open({{"policy", line.Int(policyKey)}});
    const Row match = dues.Find({{"DueDate", due}}), first = dues.Count() ? dues.At(0) : Row();
    // From the first due row on, only dates with a row count; before it, the terms give the
    // premium. Take a commencement of 1 Jan 2020, ten paying years and a first row on 1 Jan 2023:
    // 1 Jan 2022 is priced from the terms, 1 Jun 2023 without a row is refused, and so is 2 Jan
    // 2030.
    Refuse(due < doc || due > doc.addYears(terms.payingYears) || (!match && first && due >= first.Date("DueDate")),
           "Entered date is not a valid due date", "DueDate");
    return match ? match.Amount("PremiumAmount") : terms.PremiumOn(due);
}

// The bonus follows a corrected commission only in the first year.
void CalcCommission(Row line)
{
    const bool isDated = line.Woke("DueDate");
    // A new date recalculates everything, a typed commission just the bonus. A commission
    // corrected in policy year 3 therefore leaves the rest of the line as it is.
    if (!line.Has("DueDate") || !(isDated || (line.Woke("CommissionAmount") && line.Int("PolicyInYear") == 1))) return;
    Refuse(!line.Has(policyKey), "Policy No must have a value", policyKey);
    const LinePolicy policy(line);
    Describe(line, policy.row);
    const int key = line.Int(policyKey);
    const ledger::Terms terms = ledger::ReadTerms(Db(), {key}).value(key).On(line.Date("DueDate"));
    if (isDated) line["PremiumAmount"] = BasePremium(line, policy.row, terms);
    // Reads the premium that was set just above, so the order counts. A plan without a rate gives
    // an empty Earning instead of an error.
    const ledger::Earning earning = ledger::EarningOn(terms, line.Int("PolicyInYear"), line.Amount("PremiumAmount")).value_or(ledger::Earning());
    if (isDated) {
        line["UnratedPlan"] = UnratedPlan(terms, line.Int("PolicyInYear"));
        // Both start equal. A later correction touches CommissionAmount alone, and
        // ActualCommission keeps the calculated figure.
        line["CommissionAmount"] = line["ActualCommission"] = ledger::InPaise(earning.commission);
    }
    // Based on the amount in the line, not on the calculated one: 1000 corrected to 900 at a rate
    // of 0.4 gives 360, not 400.
    line["Bonus"] = ledger::InPaise(line.Amount("CommissionAmount") * earning.bonusRate);
}

// ---- Premiums that are not deposited yet

constexpr auto madeByLine = "Automatically deposited when Commission is entered";    // the remark of such a deposit

// The premiums that are unpaid up to the one that earned the commission.
int CountUnpaid(Row line)
{
    // A premium that is partly adjusted still counts. With January settled and February and March
    // open, a line due in March gives 2.
    return Db().Int("select count(*) from PremiumDue where PolicyPropInternalNo = :policy and PremiumAmount > AdjustAmount and DueDate <= :due",
                    {{"policy", line.Int(policyKey)}, {"due", line.Date("DueDate")}});
}

// A "no" leaves by exception, so code after a call can take the consent as given.
void Confirm(const QString& question)
{
    if (!ask->Yes(question)) throw Abort{};
}

// The line stays when the deposit is refused: the commission was paid all the same.
void AutoDepositPremium(Row line, QDate day, QVariantList& made)
{
    try {
        EntityModule deposit(Db(), PremiumDeposit());
        deposit.FormRefresh();
        // Day, policy, number, in this order: choosing the policy makes the deposit rules propose
        // the count owed on that day, which would overwrite a number set earlier.
        deposit.Set("InsuranceTransaction").Current()["Date"] = day;
        // DepositsMade finds these deposits by this very text. If it is reworded, stored deposits
        // with the old remark are no longer recognised.
        deposit.Set("InsuranceTransaction").Current()["Remark"] = madeByLine;
        deposit.Set().Current()[policyKey] = line.Int(policyKey);
        if (line.Date("DueDate") > Today()) deposit.Set().Current()["NoOfInstallment"] = CountUnpaid(line);    // It was paid ahead.
        Refuse(!deposit.Set().Current().Has("NoOfInstallment"), "The policy has lapsed and can't be revived");
        deposit.FormSave();
        // Comes after the save, so a refused deposit never enters the list.
        made << deposit.Key();
    } catch (const DatabaseError& refusal) {
        ask->Say(refusal.message, Ask::Error);
    }
}

void DepositAfter(QDate latest, Row line, Screens& screens)
{
    Confirm("Premiums have deposited for this policy  on " + FormatDate(latest) +
            "\nDeposits are allowed after this date only, Do you want to enter the premium deposits now? ");
    screens.Edit("PremiumDeposit", {}, {}, [&](EntityModule& deposit) {
        // The day after the blocking deposit, but not in the future, which the deposit rules
        // refuse: 5 March gives 6 March, while a deposit of today gives today again.
        deposit.Set("InsuranceTransaction").Current()["Date"] = std::min(latest.addDays(1), Today());
        BeginDeposit(deposit, line.Int(policyKey));
    });
    // The user may have left the screen without paying enough, so the database is asked again, and
    // the commission is not stored while a premium up to its date is open.
    if (CountUnpaid(line)) throw Abort{};
}
}

// Plan 14 with term 20 and paying term 15 reads "14/20/15"; a term of zero leaves a blank, "14/
// /15".
QString PlanTermText(const QString& planNo, int term, int payingTerm)
{
    return planNo + '/' + (term ? QString::number(term) : QString(" ")) + '/' + QString::number(payingTerm);
}

// Null when the commencement is unknown or the due date lies before it. An empty due date compares
// as earlier and gives null too.
QVariant PolicyYear(QDate commencement, QDate due)
{
    return commencement.isValid() && commencement <= due ? QVariant(PolicyYearOf(commencement, due)) : QVariant();
}

void RefuseOtherAgencies(Row line)
{
    Refuse(Db().Int(QString("select count(*) from PolicyProposal p where p.PolicyPropInternalNo = :policy and not ") + isOnBills,
                    {{"policy", line.Int(policyKey)}, {"AgencyInternalNo", line.In("Commission").Int("AgencyInternalNo")}}),
           "This policy belongs to another agency", policyKey);
}

// Offers the premiums up to the first day after the bill month that have earned no commission on another line, or whose commission was taken back.
// Those paid before the policy's first due row are counted from its commencement.
void OfferDueDates(Row line)
{
    const LinePolicy policy(line);
    std::set<QDate> dates = Dates("select DueDate from PremiumDue where PolicyPropInternalNo = :policy", {{"policy", line.Int(policyKey)}});
    // Without due rows the instalments are laid out over the whole paying term.
    const QDate doc = policy.row.Date("DOC"), firstRow = dates.empty() ? doc.addYears(policy.row.Int("PremiumPayiTerm")) : *dates.begin();
    const int key = line.Int(policyKey);
    for (const plans::Flow& due : ledger::ReadTerms(Db(), {key}).value(key).Instalments(doc, firstRow)) dates.insert(due.Date);
    // A recovery takes its date out of this set, so the premium can earn again. The line's own
    // date is left out, else a stored line would not be offered the date it has.
    const std::set<QDate> earned =
        Dates("select DueDate from CommissionDetail where PolicyPropInternalNo = :policy and CommissionDetailInternalNo <> :own "
              "except select DueDate from CommissionRecovery where PolicyPropInternalNo = :policy",
              {{"policy", line.Int(policyKey)}, {"own", line.Int("CommissionDetailInternalNo")}});
    // For a bill of March this is 1 April, which is still offered; 2 April is not.
    const QDate last = BillMonth(line.In("Commission")).addMonths(1);
    Codes choices;
    for (const QDate& due : dates)
        if (due <= last && !earned.contains(due)) choices.push_back({FormatDate(due), due});
    line.Suggest("DueDate", choices);
}

std::vector<Rule> LineRules()
{
    return {{{"CommissionInternalNo"}, LoadLineData},
            {{"CommissionDetail.PolicyPropInternalNo"}, FollowPolicy},
            {{"CommissionDetail.DueDate", "CommissionDetail.CommissionAmount"}, CalcCommission}};
}

void CheckLine(Row line, Screens& screens, QVariantList& made)
{
    // Writes an empty amount back as zero before the values are checked.
    line["CommissionAmount"] = line.Amount("CommissionAmount");
    line["Bonus"] = line.Amount("Bonus");
    line.In().CheckValues(line);
    // What a stored line says of its premium was asked when it was entered. Its cheque may have come back since.
    if (!line.IsNew() && !line.Changed(policyKey) && !line.Changed("DueDate")) return;
    Refuse(!line.Has("DueDate"), "DueDate must have a value", "DueDate");
    const QDate due = line.Date("DueDate");
    const auto isTwin = [&](Row other) { return other != line && other.Int(policyKey) == line.Int(policyKey) && other.Date("DueDate") == due; };
    if (std::ranges::any_of(line.In().Rows(), isTwin))
        Confirm("Commission has  already been entered for this due date. Do you still want to make deposit ?");
    if (!CountUnpaid(line) || !deposit::TakesPremiums(TdmPolicy(line.Int(policyKey)))) return;
    Confirm("Premium Deposit is not made for this policy on " + FormatDate(due) + ". Do you want to make deposit till this date now ?");
    // No day has two deposits of a policy's premiums, not even where the cheque of the first one came back. Those that nobody has dated have paid
    // what fell due before this premium, and count on the days of that.
    const QDate day = std::min(due, Today());
    // With a premium due on 1 March, a good deposit of 5 March stands in the way and the user has
    // to choose a later day. One of 20 February does not, and the deposit is made directly.
    const QDate latest = Db().Date(
        "select max(Date) from PremiumDeposit join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo "
        "where PolicyPropInternalNo = :policy and DepositType = 'P' and PaidWhenDue = 0 and (Date = :day or (Date >= :due and BounceDate is null))",
        {{"policy", line.Int(policyKey)}, {"day", day}, {"due", due}});
    latest.isValid() ? DepositAfter(latest, line, screens) : AutoDepositPremium(line, day, made);
}

void TellOfDepositsLeft(const QVariantList& made)
{
    if (made.isEmpty()) return;
    RecordSet deposits(Db(), R"(
        select p.PolicyNo, m.Name, max(u.DueDate) as DueDate from PremiumDue u
        join PolicyProposal p on p.PolicyPropInternalNo = u.PolicyPropInternalNo
        join Member m on m.MemberInternalNo = p.HolderInternalNo
        where u.PremiumDepositInternalNo in (:made) and not exists (
            select 1 from CommissionDetail l where l.PolicyPropInternalNo = u.PolicyPropInternalNo and l.DueDate >= u.DueDate)
        group by u.PremiumDepositInternalNo, p.PolicyNo, m.Name order by u.PremiumDepositInternalNo)");
    deposits.Open({{"made", made}});
    if (!deposits.Count()) return;
    QStringList lines{Tr("The premiums of these policies stay deposited up to the date given.\n"
                         "If one was not paid, please correct or delete its deposit in the Premium Deposit Register:")};
    for (const Row& left : deposits.Rows()) lines << left.Text("PolicyNo") + ", " + left.Text("Name") + ", " + FormatDate(left.Date("DueDate"));
    ask->Show("Premium Deposit", lines);
}

// Those that the stored lines of a bill have made, but for the lines that it still has.
static QVariantList DepositsMade(Database& db, const QVariant& bill, const std::vector<Row>& kept = {})
{
    // A stored line leads to its deposit through the due row of the same policy and date. Deposits
    // entered by hand drop out by their remark.
    RecordSet lines(db, "select u.PremiumDepositInternalNo, l.PolicyPropInternalNo, l.DueDate from CommissionDetail l "
                        "join PremiumDue u on u.PolicyPropInternalNo = l.PolicyPropInternalNo and u.DueDate = l.DueDate "
                        "join InsuranceTransaction t on t.TransactionInternalNo = u.PremiumDepositInternalNo "
                        "where l.CommissionInternalNo = :bill and t.Remark = :remark");
    lines.Open({{"bill", bill}, {"remark", madeByLine}});
    QVariantList made;
    for (const Row& line : lines.Rows()) {
        const auto isSame = [&](Row other) { return other.Int(policyKey) == line.Int(policyKey) && other.Date("DueDate") == line.Date("DueDate"); };
        if (std::ranges::none_of(kept, isSame)) made << line.Value("PremiumDepositInternalNo");
    }
    return made;
}

// Compares the stored lines with those in memory, so it has to run before the save replaces them.
void NoteDepositsLeft(Row receipt, QVariantList& made)
{
    if (!receipt.IsNew()) made << DepositsMade(Db(), receipt.Value("CommissionInternalNo"), receipt.Lines("CommissionDetail").Rows());
}

void Delete(Database& db, const QVariant& bill)
{
    // Has to be read first, since the deposits are found through the lines that the next call
    // deletes.
    const QVariantList made = DepositsMade(db, bill);
    ledger::spdcommissionreceipt(db, bill);
    TellOfDepositsLeft(made);
}

}
