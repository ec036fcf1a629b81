#pragma once
#include "lines/PlanLine.h"
#include "platform/entity/Entity.h"
#include "presentations/common/PlanNames.h"
#include "presentations/common/Theme.h"

// What several reckoners share.
namespace presentations {

// The report in the language of the program. The registers are in English.
std::function<print::Report(Row)> InOwnLanguage(const std::function<print::Report(Row)>& make);

inline const entity::Start noAmount{QVariant::fromValue(Money())};

// A list under the letterhead, in the colours of the presentations.
print::Report Reckoner(const QString& title, QPageLayout::Orientation orientation, print::Blocks body, bool dotMatrix = false);
// The inputs that a list was made for, above it.
print::Block Given(std::vector<std::pair<QString, print::Cell>> inputs, int across);

// A long, narrow table on portrait pages, cut into pieces that stand side by side, each under its headings.
template<class Row> print::Block InColumns(const std::vector<Row>& rows, const std::vector<print::Column<Row>>& columns, int across)
{
    constexpr size_t perPiece = 48;
    constexpr double width = 194, gap = 6;
    print::Block pages;
    for (size_t first = 0, piece = 0; first < rows.size(); first += perPiece, ++piece) {
        const auto column = double(piece % size_t(across)), share = (width + gap) / across;
        if (column == 0) pages.blocks.push_back({.space = 2});
        const std::vector<Row> own(rows.begin() + long(first), rows.begin() + long(std::min(first + perPiece, rows.size())));
        pages.blocks.back().blocks.push_back({.blocks = {Table(own, columns)}, .place = {column * share, 0, share - gap, 0}});
    }
    return pages;
}

// The look-up of plans, "814   New Endowment Plan", on the column "plan". `condition` limits the rows of InsurancePlan.
Field PlanField(const QString& caption, const QString& condition);
QString PlanText(const plans::TDMPlan& plan);
const plans::TDMPlan& ChosenPlan(Row settings);    // Refuses when there is none.
// The look-up of the members in use, on the column "holder".
Field HolderField(const QString& caption, bool mayCreate = false);
Money UsualOption(const plans::TDMPlan& plan);
// Offers the plan's options in the column "option", and chooses its usual one.
void OfferOptions(Row settings);
// The option's field, for plans whose extra table is of this kind.
Field OptionField(const QString& caption, plans::ListTraits::ExtraTable kind);
void SetOption(plans::TPolicyDetail& policy, Money option);
void RefuseUnrated(const std::set<QString>& planNumbers);    // Refuses if there are any.
// Not those in which the client chooses the premium or which cover a whole family.
bool HasPremiumsByAgeAndTerm(const plans::TDMPlan& plan);
void RefuseWithoutRates(const plans::TDMPlan& plan);    // Says why there is nothing to tabulate.
// Refuses a sum in this field that lies outside the plan's limits or off its step.
void CheckSum(const plans::TDMPlan& plan, Row settings, const char* field);

// A tabular rate that is in force today.
struct RateRow {
    int age, term, ppt;
    Money rate;
    plans::Range<Money> sums = {0, plans::Most};
};
// By age, term and premium-paying term. `like` gives sex and option, where the rates go by them.
std::vector<RateRow> RatesOf(const plans::TDMPlan& plan, plans::TPolicyDetail like);
// The premium as it is printed: in whole rupees, and struck out below the least that its mode takes.
print::Cell PremiumCell(Money premium, const QString& mode, bool isAllowed = true);

// All instalments of the policy's premium, without those of a cover that has ended by then.
Money TotalPremiumOf(const plans::BenefitArgs& policy);

// What a policy earns until the end of its term, as a presentation of this line shows it.
struct Outlook {
    bool isGuaranteed, isLoyalty;    // What the additions are, and not bonus and final bonus.
    Money Bonus_GA, FAB_LA;          // They are part of what follows.
    Money Maturity, TotalSB{};       // Of a pension, its amount at vesting.
    std::optional<Money> yield{};
    bool lacksRates = false;    // Some of it is missing or too low for want of rates.
};
Outlook OutlookOf(const lines::PlanLine& line);

}
