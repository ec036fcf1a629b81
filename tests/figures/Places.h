/*
 * Puts one sale through the forms, calculators and reports that show its figures, and brings the
 * answers back as maps from Question to Money, so that the same question can be held against
 * itself from place to place. The functions enter the wish through the shared typing helpers or
 * hand it over as report settings, then read form fields or search the printed tables for a
 * caption. State travels in the Sale: AskQuotation stores the key that the typed rates, the
 * newsletter and the product returns need, and AskPolicy stores the key for the calculator of
 * values, the status report, the surrender letter and the family detail. Those two must therefore
 * run before the places that depend on them.
 */
#pragma once
#include "figures/SoldPlans.h"
#include "platform/data/Show.h"
#include "presentations/OfferBook.h"
#include "presentations/family/PolicyDetail.h"
#include "presentations/goals/Build.h"
#include "presentations/newsletter/Newsletter.h"
#include "presentations/reckoners/Reckoners.h"
#include "quotations/Keyman.h"
#include "quotations/PlanReturns.h"
#include "quotations/calculator/Calculator.h"
#include "reports/Settings.h"
#include "reports/policies/Reports.h"

// The places in which a client sees a figure. Each goes the way of the program: what the user would type, choose or print.
namespace places {

// All that a policy pays in life is the maturity amount and what it pays on the way. Additions are bonus, guaranteed and loyalty additions.
// A pension is worth its amount at vesting.
enum Question { Premium, Maturity, OnTheWay, AllReturns, Additions, AtVesting, SurrenderValue, Loan, RiskCover, VestedBonus, Yield, BonusRate };
// Texts stand in the order of the enum, so that a Question can serve as index: Yield is 10 and
// questions[10] is "yield". A new question must go into both lists at the same position.
inline const QStringList questions{"premium",         "maturity", "benefits on the way", "all returns",  "additions", "amount at vesting",
                                   "surrender value", "loan",     "risk cover",          "vested bonus", "yield",     "bonus rate"};

using Figures = std::map<Question, Money>;
// The sale is passed by plain reference because asking can change it: AskQuotation and AskPolicy
// write the key of what they saved into it. A question that is absent from the map wasn't
// answered, which is different from an answer of 0.
struct Place {
    QString name;
    std::function<std::optional<Figures>(Sale&)> ask;    // No figures: the place doesn't offer the plan.
};

inline void Type(Row row, const Values& values)
{
    for (const auto& [column, value] : values) row[column] = value;
}

// Enters plan and terms as a user does, from the first field to the last, since each decides what the next one offers.
inline void TypePlan(Row row, const Sale& sale)
{
    const plans::BenefitArgs& wish = sale.wish;
    // The plan goes in before its terms and the sum after them; moving the sum up would enter it
    // before the form knows what it applies to.
    Type(row, {{"PlanInternalNo", wish.PlanInternalNo}, {"Term", wish.Term}, {"PremiumPayiTerm", wish.PremiumPayingTerm}, {"Mode", wish.Mode}});
    if (lines::IsPension(*sale.plan)) Type(row, {{"AnnuityOptionInternalNo", wish.AnnuityOptionInternalNo}, {"AnnuityMode", wish.AnnuityMode}});
    row["SumAssured"] = wish.SumAssured;
    // Only a unit-linked plan gets its premium typed. For the others the field is left to the
    // form, and what the form puts there is the figure that the callers read back.
    if (sale.plan->traits.unitLinked) row["Premium"] = wish.Premium;
}
inline void TypeLives(Row document, const Sale& sale)
{
    document["HolderInternalNo"] = sale.wish.HolderInternalNo;
    // A proposer that the document already has is kept; only an empty one is filled.
    if (!document.Has("ProposerInternalNo")) document["ProposerInternalNo"] = proposer;
    if (sale.plan->Row().JointLife) document["JointHolderInternalNo"] = wife;
}

// Takes its text by value because remove() changes the string in place. "12,500" is read as 12500
// and "6.48%" as 6.48.
inline Money Read(QString printed) { return Money::FromText(printed.remove(',').remove('%')); }

// What a report prints in a column, on the first row that has all these marks: "Term=20", or the name of its group.
inline std::optional<Money> Find(const print::Blocks& body, const QString& caption, const QStringList& marks = {})
{
    // Goes through tables and rows in printed order and stops at the first match, so a caption
    // that occurs in several tables needs marks to tell them apart.
    for (const print::Sheet* table : TablesIn(body))
        for (int r = 0; r < int(table->rows.size()); ++r) {
            // Collects all that can identify this row: the names of the groups around it and a
            // "caption=text" for each column. Marks must equal one of these entries in full, so
            // "Term=2" doesn't match "Term=20".
            QStringList has;
            // Both ends of a group belong to it: with first 3 and last 5, rows 3, 4 and 5 carry
            // its name.
            for (const print::Sheet::Group& group : table->groups)
                if (group.first <= r && r <= group.last) has << group.name;
            std::optional<Money> figure;
            for (size_t c = 0; c < table->columns.size(); ++c) {
                // Compares the text as formatted for print, not the stored value, so marks have to
                // be written the way the report shows them, and figures carry the rounding of the
                // column.
                const QString text = print::ShownText(table->rows[size_t(r)][c].value, table->columns[c].format);
                has << table->columns[c].caption + '=' + text;
                if (table->columns[c].caption == caption) figure = Read(text);
            }
            // Without marks the condition holds for any row, and the first row of the first table
            // with this caption is taken.
            if (figure && std::ranges::all_of(marks, [&](const QString& mark) { return has.contains(mark); })) return figure;
        }
    return {};
}
// A figure that must be there.
inline Money Get(const print::Blocks& body, const QString& caption, const QStringList& marks = {})
{
    const std::optional<Money> figure = Find(body, caption, marks);
    // The next line dereferences the result, so Refuse must not return when its condition is true.
    // Use Get where a missing figure is an error, and Find with value_or(0) where a plan may
    // simply have nothing to print.
    Refuse(!figure, "nothing is printed under " + caption + " for " + marks.join(", "));
    return *figure;
}

// ---- What is offered

inline std::optional<Figures> AskQuotation(Sale& sale)
{
    EntityModule quotation(Db(), Quotation());
    quotation.FormRefresh();
    TypeLives(quotation.Set().Current(), sale);
    const Row line = quotation.Set("QuotationDetail").Add();
    TypePlan(line, sale);
    // Read before saving, so these are the figures that the form shows while the user is still
    // typing.
    const Figures figures{{Premium, line.Amount("Premium")}, {Maturity, line.Amount("MaturityAmount")}};
    quotation.FormSave();
    // The key is taken after FormSave, when the record is stored; later places open the quotation
    // by it.
    sale.quotation = quotation.Key().toInt();
    return figures;
}

// The agent reckons with rates of his own, and the client's health costs more.
inline std::optional<Figures> AskQuotationWithTypedRates(Sale& sale)
{
    EntityModule quotation(Db(), Quotation());
    // Works on the quotation that AskQuotation stored and saves it again with the changed rates.
    // Reports on this quotation that are made afterwards start from the changed line, so the order
    // of the places matters for what they can be compared with.
    quotation.FormShowRecord(sale.quotation);
    const Row line = quotation.Set("QuotationDetail").At(0);
    line["ExtraPremium"] = 1'000;
    if (sale.plan->Row().WithProfit) line["Bonus"] = 30;
    // Loyalty is typed only if the plan has a type of it and at least one basis. P is preferred:
    // codes with both P and S give "P", codes with S alone give "S".
    if (!sale.plan->Row().LoyaltyAdditionType.isEmpty() && !sale.plan->traits.loyalty.basisCodes.isEmpty())
        Type(line, {{"LoyaltyBasedOn", sale.plan->traits.loyalty.basisCodes.contains('P') ? "P" : "S"}, {"LoyaltyAddition", 5}});
    // The bonus rate is read back from the line instead of assuming 30, since a plan without
    // profit never had it typed.
    const Figures figures{{Premium, line.Amount("Premium")}, {Maturity, line.Amount("MaturityAmount")}, {BonusRate, line.Amount("Bonus")}};
    quotation.FormSave();
    return figures;
}

inline std::optional<Figures> AskCalculator(Sale& sale)
{
    calculator::Calculator pages(Db());
    pages.Refresh();
    const Row page = pages.Module(pages.IndexOf("tsPremium")).Set().Current();
    // This page takes dates of birth, not the keys of the lives, so TypeLives isn't used here.
    page["BirthDate"] = sale.wish.HolderBirthDate;
    if (sale.plan->Row().JointLife) page["JointBirthDate"] = bornOfWife;
    TypePlan(page, sale);
    // For a pension, Maturity carries the annuity, as it does in the newsletter and the family
    // detail; the amount at vesting has a question of its own.
    return Figures{{Premium, page.Amount("Premium")}, {Maturity, page.Amount(lines::IsPension(*sale.plan) ? "Annuity" : "MaturityAmount")}};
}

inline std::optional<Figures> AskKeyman(Sale& sale)
{
    EntityModule keyman(Db(), Keyman());
    keyman.FormRefresh();
    const Fields& fields = keyman.entity.pages[0].fields.back().fields;
    // Looks the plan up in the codes that the form itself offers. The search is in the fields
    // nested in the last field of the first page and its result is dereferenced at once, so
    // PlanInternalNo must stay among them if the form is rearranged.
    if (!lines::IsOffered(std::ranges::find(fields, QString("PlanInternalNo"), &Field::column)->codes, sale.wish.PlanInternalNo)) return {};
    const Row k = keyman.Set().Current();
    k["HolderInternalNo"] = sale.wish.HolderInternalNo;
    TypePlan(k, sale);
    return Figures{{Premium, k.Amount("Premium")}};
}

inline std::optional<Figures> AskGoals(Sale& sale)
{
    const goals::Wish wish{.Date = Today(), .holder = goals::ReadPerson(sale.wish.HolderInternalNo)};
    if (sale.plan->traits.unitLinked || sale.plan->traits.switches.FMultiMember) return {};
    // The mode of payment isn't handed over, so the premium follows whatever mode the goals use.
    // The annuity mode is set before WithSum, whose result replaces the line and supplies the
    // figures.
    goals::PlanLine line = goals::NewLine(wish, wish.holder, sale.wish.PlanInternalNo, sale.wish.Term, sale.wish.PremiumPayingTerm);
    line.AnnuityMode = sale.wish.AnnuityMode;
    line = goals::WithSum(line, sale.wish.SumAssured);
    return Figures{{Premium, line.Premium}, {Maturity, line.MaturityAmount}};
}

inline std::optional<Figures> AskNewsletter(Sale& sale)
{
    // Prints from the stored quotation, so without its key there is no answer.
    if (!sale.quotation) return {};
    const print::Blocks body =
        OpenReport(presentations::MultiPlanPresentation(), {{"record", sale.quotation}, {"CashInHand", false}, {"SurrenderValueList", true}})
            .Make()
            .body;
    // The column has another heading for a pension, and a search under the wrong one would give 0
    // through value_or.
    const QString maturity = lines::IsPension(*sale.plan) ? "Mat./Annuity" : "Maturity Amount";
    Figures figures{{Premium, Get(body, "Premium")}, {Maturity, Find(body, maturity).value_or(0)}};
    if (lines::IsPension(*sale.plan)) {
        // Captions and marks are matched letter for letter, so the spelling here has to stay the
        // same as in the report.
        figures[AtVesting] = Get(body, "Amount", {"Description=Accoumulated Amt. Under Annuity Plans"});
        return figures;
    }
    // Adds up the four kinds of additions, and a kind that isn't printed counts as 0: a bonus of
    // 40,000 and a loyalty addition of 5,000 alone give 45,000.
    figures[Additions] = 0;
    for (const char* part : {"Bonus", "Final Additional Bonus", "Guaranteed Addition", "Loyalty Addition"})
        figures[Additions] += Find(body, "Amount", {QString("Returns From LIC=") + part}).value_or(0);
    // Of a plan that covers the client beyond its term, the newsletter also counts what his heirs receive in the end.
    if (!sale.plan->GetExtendedCoverYears(sale.wish)) {
        figures[AllReturns] = Find(body, "Amount", {"Description=Returns (Maturity + Survival Benefit)"}).value_or(0);
        figures[Yield] = Find(body, "Amount", {"Description=Yield (Without tax benefit)"}).value_or(0);
    }
    if (sale.plan->traits.unitLinked) return figures;    // The stored policy has other units than the quotation assumes.
    // One fixed year is read, because the table has a row for the end of each year listed. It
    // belongs together with the seventhPremium that AskPolicy enters as unpaid; change one and the
    // other has to follow.
    figures[SurrenderValue] = Find(body, "*Surrender Value", {"End Of Year=6"}).value_or(0);
    figures[Loan] = Find(body, "*Total Loan Available", {"End Of Year=6"}).value_or(0);
    return figures;
}

inline std::optional<Figures> AskProductReturns(Sale& sale)
{
    if (!sale.quotation) return {};
    const print::Blocks body = OpenReport(presentations::ProductReturnPresentation(), {{"record", sale.quotation}}).Make().body;
    Figures figures{{Premium, Get(body, "Premium")}, {BonusRate, Find(body, "Bonus Rate").value_or(0)}};
    // The total includes the additions, so they are found by subtraction: a total of 250,000 with
    // an amount of 200,000 leaves 50,000. For a pension the total is the worth at vesting, and
    // nothing further is read.
    const Money total = Get(body, "Returns|Total");
    figures[lines::IsPension(*sale.plan) ? AtVesting : AllReturns] = total;
    if (lines::IsPension(*sale.plan)) return figures;
    figures[Additions] = total - Get(body, "Returns|Amount");
    figures[Yield] = Get(body, "Yield (%)");
    return figures;
}

inline std::optional<Figures> AskSummarisedReckoner(Sale& sale)
{
    if (lines::IsPension(*sale.plan)) return {};
    const print::Blocks body = OpenReport(presentations::SummarisedReadyReckoner(), {{"plan", sale.wish.PlanInternalNo},
                                                                                     {"holder", sale.wish.HolderInternalNo},
                                                                                     {"sum", QVariant::fromValue(sale.wish.SumAssured)},
                                                                                     {"yield", true}})
                                   .Make()
                                   .body;
    const int ppt = sale.wish.PremiumPayingTerm;
    // The table has a row for each pair of terms, and a paying term of 1 is printed with a star.
    // Term 20 with 15 gives the marks "Term=20" and "PPT=15"; term 20 with 1 gives "Term=20" and
    // "PPT=* 1".
    const QStringList terms{"Term=" + QString::number(sale.wish.Term), "PPT=" + (ppt == 1 ? "* 1" : QString::number(ppt))};
    // The maturity column is looked for under its plain heading first and then under the starred
    // one; 0 remains if neither is printed. Only the premium must be there.
    return Figures{{Premium, Get(body, "Premium Amount|YLY", terms)},
                   {Maturity, Find(body, "Maturity Amt", terms).value_or(Find(body, "*Maturity Amt", terms).value_or(0))},
                   {OnTheWay, Find(body, "S.B Amt", terms).value_or(0)},
                   {Additions, Find(body, "Bonus", terms).value_or(0) + Find(body, "F.A.B", terms).value_or(0) +
                                   Find(body, "G.A", terms).value_or(0) + Find(body, "L.A", terms).value_or(0)},
                   {Yield, Find(body, "Yield", terms).value_or(0)}};
}

inline std::optional<Figures> AskReadyReckoner(Sale& sale)
{
    if (lines::IsPension(*sale.plan)) return {};
    OpenReport open(presentations::ReadyReckoner(), {{"plan", sale.wish.PlanInternalNo}});
    // Only the first sum is used and the other two are 0. The sum also serves as column heading,
    // which is why it is formatted below exactly as the table prints it.
    open.Set({{"sum1", QVariant::fromValue(sale.wish.SumAssured)}, {"sum2", 0}, {"sum3", 0}, {"sex", "M"}});
    const QString age = QString::number(sale.plan->GetAge(sale.wish.HolderBirthDate, Today())), term = QString::number(sale.wish.Term),
                  sum = FormatAmount("#,0", sale.wish.SumAssured);
    const print::Blocks body = open.Make().body;
    // The layout depends on the mode. For "P" the age is a column, hence "Age=30". Otherwise it is
    // the name of a group, "Age : 30", and both terms share a column: 20 and 15 give
    // "T/PPT=20/15".
    if (sale.wish.Mode == "P") return Figures{{Premium, Get(body, sum, {"Age=" + age, "Term=" + term})}};
    return Figures{{Premium, Get(body, "YLY|" + sum, {"Age : " + age, "T/PPT=" + term + '/' + QString::number(sale.wish.PremiumPayingTerm)})}};
}

inline std::optional<Figures> AskBestSuitablePlan(Sale& sale)
{
    if (lines::IsPension(*sale.plan)) return {};
    // The list of plans is cut down to the one asked for, so the first row can be read without
    // marks. The mode is fixed at "Y", whatever the sale has, and the premium paying term isn't
    // passed.
    const print::Blocks body = OpenReport(presentations::BestSuitablePlan(), {{"holder", sale.wish.HolderInternalNo},
                                                                              {"mode", "Y"},
                                                                              {"term", sale.wish.Term},
                                                                              {"sum", QVariant::fromValue(sale.wish.SumAssured)},
                                                                              {"best", 0},
                                                                              {"plans", QString::number(sale.wish.PlanInternalNo)}})
                                   .Make()
                                   .body;
    return Figures{{Premium, Get(body, "Premium")},
                   {AllReturns, Find(body, "Return By Maturity/SB").value_or(0)},
                   {Yield, Find(body, "Yield (No TB)").value_or(0)}};
}

// Types the policy into the settings of the letter, as for a client whose policies aren't in the book. These know no family and no annuity.
inline std::optional<Figures> AskRevivalLetter(Sale& sale)
{
    if (lines::IsPension(*sale.plan) || sale.plan->traits.unitLinked || sale.plan->traits.switches.FMultiMember) return {};
    EntityModule letter(Db(), reports::PolicyRevival());
    letter.FormRefresh();
    const Row form = letter.Set().Current();
    Type(form, {{"HolderInternalNo", sale.wish.HolderInternalNo}, {"DOC", Today()}});
    if (sale.plan->Row().JointLife) form["JointHolderInternalNo"] = wife;
    TypePlan(form, sale);
    // The premium comes from the settings form itself; the letter is neither saved nor printed
    // here.
    return Figures{{Premium, form.Amount("Premium")}};
}

inline std::optional<Figures> AskPlanReturns(Sale& sale)
{
    const plans::BenefitArgs& wish = sale.wish;
    const int age = sale.plan->GetAge(wish.HolderBirthDate, Today());
    if (lines::IsPension(*sale.plan) || sale.plan->traits.unitLinked) return {};    // For a fund it assumes a growth of 10 %.
    lines::PlanLine line = ReturnCase(wish.PlanInternalNo, age, wish.Term, wish.PremiumPayingTerm, wish.Mode, wish.SumAssured);
    lines::SetSum(line, wish.SumAssured);    // It leaves out the accident cover, which all others add.
    const auto yield = CalcCaseYield(line);
    Refuse(!yield, "it has no yield");
    // Formats the yield and reads it back, so that it is rounded to two decimals like a printed
    // one: 6.4837 becomes 6.48.
    return Figures{{Yield, Read(FormatAmount("0.00", *yield))}};
}

// ---- What a stored policy is worth

// Types a policy as an agent does who takes over one that has been running for some years.
inline Row BeginPolicy(EntityModule& policy, const Sale& sale, const QString& number, QDate begun = firstDay)
{
    // Fills the form but doesn't save it, so that the caller can add to the policy and read from
    // it first. The row returned belongs to the module passed in, which must outlive its use.
    policy.FormRefresh();
    const Row p = policy.Set().Current();
    p["PolicyNo"] = number;
    // The starting date is entered before the lives and the plan, so that it is already there when
    // their fields are filled.
    p.In("InsuranceTransaction")["Date"] = begun;
    TypeLives(p, sale);
    TypePlan(p, sale);
    if (!sale.plan->traits.options.empty())
        Type(p,
             {{"SurvivalBenefitOption", QVariant::fromValue(sale.wish.SurvivalBenefitOption)}, {"CancerCoverOption", sale.wish.CancerCoverOption}});
    if (sale.plan->traits.unitLinked) {
        p["FundInternalNo"] = sale.wish.FundInternalNo;
        // Relies on the form having a first unit row by now; none is added here.
        policy.Set("PolicyProposalUnit").At(0)["Purchase"] = 10'000;
    }
    // Fills the premium only if it is still empty, so one that was typed for a fund or set by the
    // form stays.
    if (!p.Has("Premium")) p["Premium"] = sale.wish.SumAssured;
    return p;
}

inline std::optional<Figures> AskPolicy(Sale& sale)
{
    EntityModule policy(Db(), Policy());
    // The holder's key doubles as policy number, so two policies stored for the same holder would
    // get the same number.
    const Row p = BeginPolicy(policy, sale, QString::number(sale.wish.HolderInternalNo));
    // With mode "P" there is no later premium that could be unpaid, and the field is left alone.
    if (sale.wish.Mode != "P") p["LastUnPaidPremium"] = seventhPremium;
    const Money suggested = p.Amount("SuggestedPremium");
    policy.FormSave();
    // Stored before the return for unit-linked plans below: that place gives no figures for them,
    // yet the later ones still find their policy.
    sale.policy = policy.Key().toInt();
    if (sale.plan->traits.unitLinked) return {};    // The client chooses the premium, and none is suggested.
    return Figures{{Premium, suggested}};
}

inline std::optional<Figures> AskCalculatorOfValues(Sale& sale)
{
    calculator::Calculator pages(Db());
    pages.Refresh();
    // Loads the policy that AskPolicy stored into the calculator; the figures are then read from
    // two of its pages without typing anything.
    pages.ShowPolicy(sale.policy);
    const Row page = pages.Module(pages.IndexOf("tsSurrenderValue")).Set().Current();
    return Figures{{SurrenderValue, page.Amount("SurrenderValue")},
                   {Loan, page.Amount("LoanAvailable")},
                   {VestedBonus, pages.Module(pages.IndexOf("tsVestedBonus")).Set().Current().Amount("VestedBonus")}};
}

inline std::optional<Figures> AskStatusReport(Sale& sale)
{
    const print::Blocks body = Make(reports::PolicyStatus(), {{"policies", sale.policy}, {"address", false}}).body;
    // All four are read with Get, so a report that leaves one out is refused instead of passing as
    // a value of 0.
    return Figures{{SurrenderValue, Get(body, "Surr. Value")},
                   {Loan, Get(body, "Tot.Loan Available")},
                   {RiskCover, Get(body, "Risk Cover")},
                   {VestedBonus, Get(body, "Vested Bonus")}};
}

inline std::optional<Figures> AskSurrenderLetter(Sale& sale)
{
    const print::Report letter = Make(reports::SurrenderValueLetter(), {{"record", sale.policy}});
    // The letter has its figures in running text and not in a table, so they are found by the
    // label before them. The labels must match the letter, including the space and colon.
    return Figures{{SurrenderValue, Read(After(letter.body, "Surrender Value :").value(0))},
                   {Loan, Read(After(letter.body, "Total Loan Available :").value(0))},
                   {VestedBonus, Read(After(letter.body, "Vested Bonus :").value(0))}};
}

inline std::optional<Figures> AskFamily(Sale& sale)
{
    // The selection names a single policy, so the first entry is the one wanted.
    const family::PolicyDetail detail = family::BuildPolicyDetail(family::ReadPolicies({family::Selection::Policy, sale.policy})).at(0);
    // Values that the detail leaves empty become 0, so here a 0 can also mean that the policy has
    // no such benefit.
    Figures figures{{Premium, detail.instalment},
                    {Maturity, lines::IsPension(*sale.plan) ? detail.annuity.value_or(0) : detail.maturityAmount.value_or(0)},
                    {OnTheWay, detail.survivalAmount.value_or(0)},
                    {SurrenderValue, detail.surrenderValue.value_or(0)},
                    {Loan, detail.loanAvailable.value_or(0)},
                    {RiskCover, detail.riskCover.value_or(0)},
                    {VestedBonus, detail.vestedBonus.value_or(0)}};
    // A fund goes on from the units that it has, which no quotation could know.
    if (sale.plan->traits.unitLinked) figures.erase(Maturity);
    return figures;
}

}
