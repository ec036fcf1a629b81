/*
 * Works out the yearly yield of a row of premiums against what they return. The term decides how
 * many year rows there are: FollowTerm has MakeYears fit the rows to it, and ShowYield solves the
 * rate from them after a change of the term or of a year. Load fills the same rows from a stored
 * policy, and FillDownYieldColumn copies one premium downwards. They all keep the last row, the
 * year of maturity, free of premium.
 */
#include "core/Yields.h"
#include "ledger/TermsHeld.h"
#include "plans/Rounds.h"
#include "platform/data/Dates.h"
#include "quotations/calculator/Inputs.h"

using namespace entity;

namespace calculator {
namespace {
// A stored policy without a term is given 99 years, while a typed or stored term may go up to 100.
constexpr int longestTerm = 100, wholeLife = 99;

// There is a row for each year and one for the year of maturity, in which no premium is paid. The premiums of years that a shorter term has cut
// off come back with them.
void MakeYears(Row page)
{
    // With a term of 3 there are 4 rows, and an empty term removes them all. If 5 is cut to 3, the
    // hidden text keeps five premiums and the rows show the first three. Back at 5, those three
    // are saved again from the rows, and the fourth and fifth come from the text.
    RecordSet& years = page.Lines("Year");
    const int count = page.Value("Term").isNull() ? 0 : page.Int("Term") + 1;
    QStringList premiums = page.Text("Premiums").split(' ', Qt::SkipEmptyParts);
    // The last row is passed over. Its 0 would otherwise overwrite the kept premium of that year.
    for (int i = 0; i + 1 < years.Count(); ++i) {
        if (i == premiums.size()) premiums << QString();
        premiums[i] = years.At(i).Amount("AnnualPremium").ToText();
    }
    page["Premiums"] = premiums.join(' ');
    while (years.Count() > count) years.Remove(years.At(years.Count() - 1));
    while (years.Count() < count) years.Add({{"YearNo", years.Count() + 1}});
    // Returns are not kept as premiums are: each call sets them back to 0.
    for (const Row& year : years.Rows()) year["ReturnValue"] = Money();
    for (int i = 0; i < count; ++i) years.At(i)["AnnualPremium"] = i + 1 < count ? Money::FromText(premiums.value(i)) : Money();
}

void FollowTerm(Row page)
{
    if (!page.Woke("Term")) return;
    // The range is checked before MakeYears, which adds a row for each year of the term.
    Refuse(page.Int("Term") < 0 || page.Int("Term") > longestTerm, "Term must be between 0 and 100", "Term");
    page.In().Quietly([&] { MakeYears(page); });
}

Money ToThreeDigits(Money rate)
{
    // The sign is put aside to choose the step, so -12.34 is rounded to -12.3 just as 12.34 is to
    // 12.3. 123.4 becomes 123 and 7.456 becomes 7.46. Below 1 there are still two decimals.
    const Money size = std::max(rate, -rate);
    return plans::ToNearest(rate, size >= 100 ? 1 : size >= 10 ? 0.1 : 0.01);
}

void ShowYield(Row page)
{
    std::vector<Payment> premiums;
    Money paid, back;
    for (const Row& year : page.Lines("Year").Rows()) {
        // The number is how many years the premium is invested. In a term of 10 the first year
        // counts 10, the tenth 1 and the year of maturity 0.
        premiums.push_back({year.Amount("AnnualPremium"), page.Int("Term") - year.Int("YearNo") + 1});
        paid += year.Amount("AnnualPremium");
        back += year.Amount("ReturnValue");
    }
    // The returns go in as one sum, whatever their year. Without premiums there is nothing to
    // solve, and the yield is left empty.
    const std::optional<Money> rate = paid > 0 ? SolveReturnRate(premiums, back) : std::nullopt;
    page["Yield"] = rate ? QVariant::fromValue(ToThreeDigits(*rate)) : QVariant();
}

void Load(Row page, const TdmPolicy& policy)
{
    // Each year has the premiums that fall due in it. A conversion changes only the later ones, and how long they are paid.
    const int key = policy.PolicyPropInternalNo;
    const ledger::TermsHeld held = ledger::ReadTerms(Db(), {key}).value(key);
    const ledger::Terms& last = held.On(held.LastChange());
    // MakeYears reads the term from the page, so it is set first, and the rows must exist before
    // they can take premiums.
    page["Term"] = last.term ? std::min(last.term, longestTerm) : wholeLife;
    MakeYears(page);
    std::map<int, Money> premiums;
    // Instalments are added up by policy year. One due on the commencement date belongs to year 1,
    // one due exactly a year later to year 2. Years without any get 0 from the map.
    for (const plans::Flow& due : held.Instalments(policy.DOC, policy.DOC.addYears(std::min(last.payingYears, page.Int("Term")))))
        premiums[WholeYears(policy.DOC, due.Date) + 1] += due.Amount;
    for (const Row& year : page.Lines("Year").Rows()) year["AnnualPremium"] = premiums[year.Int("YearNo")];
    page["Premiums"] = QString();    // Those of another policy are no longer wanted.
}
}

Page YieldPage()
{
    const Start zero{QVariant::fromValue(Money())};
    // A change of the term wakes both rules, and ShowYield reads the rows that FollowTerm makes.
    return {"&Yield",
            {.name = "tsYield",
             .caption = "Yield",
             .rules = {{{"Term"}, FollowTerm}, {{"Term", "Year"}, ShowYield}},
             .save =
                 [](Row page) {
                     Require(page, {{"Term", "Term"}});
                 },
             .pages = {{"General",
                        {{"Term :", "Term", NoNumber()},
                         Result("Yield :", "Yield"),
                         {"", "Premiums", Hidden, Start{""}},
                         {"", "Year", Ticks,
                          Fields{{"Year No", "YearNo", ReadOnly, NoNumber()},
                                 {"Annual Premium", "AnnualPremium", zero, Sum, Dots{160}},
                                 {"Return Value", "ReturnValue", zero, Sum, Dots{160}}}}}}}},
            Load};
}

void FillDownYieldColumn(Row from)
{
    RecordSet& years = from.In();
    const Money premium = from.Amount("AnnualPremium");
    // With five rows and a start at the third, rows 3 and 4 get its premium and row 5 gets 0. A
    // start at the last row only clears that row.
    for (int i = years.IndexOf(from); i < years.Count(); ++i) years.At(i)["AnnualPremium"] = i + 1 < years.Count() ? premium : Money();
}

}
