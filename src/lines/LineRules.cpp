/*
 * Turns a choice in an offered line into what follows from it, down to the price. The rules stand
 * in a fixed order: date and holder, the plan, the plan's options, then the price and last the
 * figures that are merely shown, since a later one reads what an earlier one wrote. They share no
 * state but the row: a rule may test which columns woke it, read the row into a PlanLine, change
 * that and write it back.
 */
#include "core/LookUps.h"
#include "core/Modes.h"
#include "core/People.h"
#include "lines/Checks.h"
#include "lines/LinePrice.h"
#include "lines/OfferRules.h"
#include "lines/Offers.h"
#include "plans/PlansAhead.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Today.h"

// The choices of an offered line, from the first to the last. LinePrice.cpp prices it.
namespace lines {
namespace {

// The lines of a document are for different plans, whose rates are asked for together.
void AskAhead(const LineTable&, Row row)
{
    // The set asks once for a plan that several lines have. It is filled from the rows of the
    // whole document, not just the one that woke the rule.
    std::set<int> plans;
    for (const Row& line : row.In().Rows())
        if (line.Has("PlanInternalNo")) plans.insert(line.Int("PlanInternalNo"));
    plans::AskPlansAhead(plans);
}

// A new line commences on the document's date.
void StartLine(const LineTable& table, Row row)
{
    if (!row.IsNew() || row.Has("CommencementDate") || row.Woke("CommencementDate")) return;
    const QString date = table.Column("QuotedOn");
    // QuotedOn may be mapped to another set: "Document.Date" is split at the dot into the set
    // Document and its column Date. Without a dot the line starts today.
    row["CommencementDate"] = date.contains('.') ? row.In(date.section('.', 0, 0)).Date(date.section('.', 1)) : Today();
}

void CheckNumbers(const LineTable&, Row row) { CheckTypedAmounts(row, {"SumAssured", "AccidentAmount", "Premium", "Bonus", "MaturityAmount"}); }

// Where each line names its own lives, an adult proposes for himself.
void FollowHolder(const LineTable& table, Row row)
{
    if (!table.NamesLives()) return;
    if (table.people) row.Suggest("HolderInternalNo", table.people(row));
    const int holder = row.Int("HolderInternalNo");
    // Checked only when the holder was just chosen, so one who has left the list doesn't block a
    // change of the date.
    if (row.Woke("HolderInternalNo") && holder && table.people && !IsOffered(table.people(row), holder))
        Refuse(true, '"' + GetMemberName(holder) + "\" is not in the list", "HolderInternalNo");
    entity::FillIn(row, "ProposerInternalNo", OwnProposer(holder, row.Date("CommencementDate")));
}

// Another date means another choice of plan.
void OfferPlans(const LineTable&, Row row)
{
    if (row.Woke("CommencementDate")) row["PlanInternalNo"] = QVariant();
    row.Suggest("PlanInternalNo", PlansOnSale(row.Date("CommencementDate"), row.Int("PlanInternalNo")));
}

// The agent's last quotation of the plan tells which loyalty addition he reckons with.
void RecallLoyalty(PlanLine& line)
{
    if (line.Plan()->Row().LoyaltyAdditionType.isEmpty()) return;
    RecordSet last(Db(), "select LoyaltyAddition, LoyaltyBasedOn, BonusIncreaseRate from QuotationDetail where PlanInternalNo = :plan "
                         "order by QuotationDetailInternalNo desc limit 1");
    last.Open({{"plan", line.PlanInternalNo}});
    line.BonusIncreaseRate = last.Current().Amount("BonusIncreaseRate");
    if (!last.Current().Has("LoyaltyAddition")) return;
    line.LoyaltyRate = last.Current().Amount("LoyaltyAddition");
    line.LoyaltyBasis = last.Current().Text("LoyaltyBasedOn");
}

// An emptied plan skips the checks but is reset like a new one, so that the sums and the premium
// of the former plan don't stay.
void FollowPlan(const LineTable& table, Row row)
{
    if (!row.Woke("PlanInternalNo")) return;
    PlanLine line = table.Read(row);
    if (line.PlanInternalNo) {
        CheckPlan(line);
        // The order counts: the message about the birth date names the holder, and the plans on
        // sale are looked up for a date known to be valid.
        Refuse(!line.HolderInternalNo, "Life Assured must be entered", "HolderInternalNo");
        Refuse(!line.HolderBirthDate.isValid(), "Birth date of " + GetMemberName(line.HolderInternalNo) + " is not entered in Member record");
        Refuse(!line.DOC.isValid(), "Comm. Date must have a value", "CommencementDate");
        Refuse(!IsOffered(PlansOnSale(line.DOC), line.PlanInternalNo),
               "Plan " + line.Plan()->Row().PlanNo + " is not offered for a commencement on " + FormatDate(line.DOC), "PlanInternalNo");
    }
    ChoosePlan(line, line.PlanInternalNo);
    if (line.Plan() && table.isQuotation) RecallLoyalty(line);
    line.SumAssured = line.AccidentAmount = line.NCO = line.Annuity = line.Premium2 = line.ServiceTax = line.BonusRateAfterPPT = 0;
    line.TopUps = line.Withdrawals = {};
    line.SBPostpones.clear();
    table.Write(row, line);
    // Emptied after Write, which could otherwise put the line's old values back into these
    // columns.
    Empty(table, row, {"Term", "PremiumPayiTerm", "Mode", "Premium", "Bonus", "MaturityAmount"});
    // A premium or maturity amount typed for the former plan must not lead the price of the new
    // one.
    TypedFigures(row).ForgetAmount(row);
}

// The columns that are shown and not stored.
void ShowFigures(const LineTable& table, Row row)
{
    PlanLine line = table.Read(row);
    row["PremiumWithSTax"] = line.Premium > 0 ? QVariant::fromValue(line.Premium + line.ServiceTax) : QVariant();
    // The break with a blank before it is replaced first: "A \rB" becomes "A, B", where the other
    // order would give "A , B".
    const QString options = OptionText(line, table.NamesLives()).replace(" \r", ", ").replace('\r', ", ").trimmed();
    row["Options"] = options.isEmpty() && line.Plan() ? "..." : options;    // The dots show that the cell is a button.
    if (row.IsChanged() || !table.Has("OptionDetail")) table.Describe(row, line);
    if (!row.Has("ExtraOfYear")) row["ExtraOfYear"] = GetAnnualisedAmount(line.Mode, line.ExtraPremium);
    if (!line.Plan() || line.Premium <= 0) return;
    // Worked out only while the cell is empty, so a bonus that stands there stays. The rates go
    // into the local line, which isn't written back.
    if (!table.Has("Bonus") && row.Value("Bonus").isNull()) {
        SetBonusRates(line);
        row["Bonus"] = line.BonusRate;
    }
    if (!table.Has("MaturityAmount") && row.Value("MaturityAmount").isNull())
        row["MaturityAmount"] = IsPension(*line.Plan()) ? line.Annuity : MaturityOf(line);
}
}

std::vector<entity::Rule> LineRules(const LineTable& table)
{
    const auto rule = [&](const QStringList& when, void (*then)(const LineTable&, Row)) {
        // The rules hold the table by reference, so it must outlive them.
        return entity::Rule{when, [&table, then](Row row) { then(table, row); }};
    };
    std::vector<entity::Rule> rules{rule({table.name}, AskAhead),
                                    rule({table.name}, StartLine),
                                    rule({table.name}, CheckNumbers),
                                    rule(table.When({"CommencementDate", "HolderInternalNo"}), FollowHolder),
                                    rule(table.When({"CommencementDate"}), OfferPlans),
                                    rule(table.When({"PlanInternalNo"}), FollowPlan)};
    for (const entity::Rule& offer : OfferRules(table)) rules.push_back(offer);
    rules.push_back(rule({table.name}, PriceLine));
    rules.push_back(rule({table.name}, ShowFigures));
    return rules;
}

}
