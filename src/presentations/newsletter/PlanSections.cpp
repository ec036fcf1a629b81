/*
 * Makes the sections that compare plans side by side: highlights, plan details, premiums by mode,
 * class extra, back dating, commission and medical needs. Most of them choose their lines with
 * LinesWith, describe the columns as functions of a line pointer, and leave the rest to
 * LineSection; where a line needs several rows, a small row type joins the line with a rider,
 * member, payout or year. The pointers lead into content.figures.Lines, so the content must stay
 * alive and unchanged while a section is made. A section without rows comes back empty and isn't
 * printed.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "lines/Riders.h"
#include "presentations/common/Banners.h"
#include "presentations/common/Covers.h"
#include "presentations/common/Graphs.h"
#include "presentations/newsletter/Content.h"

// The sections that have a row or a block for each plan line.
namespace presentations::sections {
using namespace illustration;
using namespace print;

namespace {
using Line = const LineRow*;
using Columns = std::vector<Column<Line>>;

// Gives pointers to the lines themselves, in their order, not copies. Without a condition all
// lines are taken; an empty function is tested first because calling it would throw.
std::vector<Line> LinesWith(const Content& content, const std::function<bool(const LineRow&)>& wanted = {})
{
    std::vector<Line> lines;
    for (const LineRow& line : content.figures.Lines)
        if (!wanted || wanted(line)) lines.push_back(&line);
    return lines;
}

// Lets a section write its own columns after those of Naming. The first list is taken by value, so
// it can grow without touching the caller's.
Columns operator+(Columns first, const Columns& more)
{
    first.insert(first.end(), more.begin(), more.end());
    return first;
}

QString PlanNo(Line line) { return plans::PlanRow(line->PlanInternalNo).PlanNo; }
QString ModeName(Line line) { return GetModeName(line->Mode); }

// A policy that he has already may cost nothing more. A price that was paid at once is told all the same.
bool IsPaid(Line line) { return line->StoppedOn.isValid() || (line->CostsNothing && line->Mode != "P"); }

// Without the presentation details, the plans stay unnamed throughout.
Columns Naming(const Content& content)
{
    // The plan column is removed by its position, so it must stay second in this list.
    Columns columns{{"Plan SNo", &LineRow::SNo}, {"Plan", PlanNo}, {"Term", &LineRow::ShownTerm, rupees}, {"PPT", &LineRow::ShownPPT}};
    if (!content.Has("srpPresentationDetail")) columns.erase(columns.begin() + 1);
    return columns;
}

// Instalments of different modes have no sum but that of a year, and none with a premium that is paid once.
template<class Row> Column<Row> Instalment(const QString& caption, const std::vector<Line>& lines, std::function<Money(const Row&)> amount,
                                           std::function<Line(const Row&)> lineOf)
{
    // Each mode is compared with that of the first line. With no lines the lambda never runs, so
    // lines[0] isn't read.
    const bool isMixed = std::ranges::any_of(lines, [&](Line line) { return line->Mode != lines[0]->Mode; });
    // A list of nothing but single premiums isn't mixed and can be summed as it stands. Only "P"
    // beside another mode takes the total away.
    const bool isPartlySingle = isMixed && std::ranges::any_of(lines, [](Line line) { return line->Mode == "P"; });
    Column<Row> column = Rupees<Row>(caption, amount, !isPartlySingle);
    // Two cases end here: equal modes with a plain sum, and single premiums among others with
    // none.
    if (!isMixed || isPartlySingle) return column;
    // The cell still shows the instalment; only what it adds to the total changes. If a
    // half-yearly 6,000 comes to 12,000 a year, it makes a total of 24,000 p.a. with a yearly
    // 12,000. The functions are captured by copy, because the column outlives the parameters.
    column.adds = [=](const Row& row) { return GetAnnualisedAmount(lineOf(row)->Mode, amount(row)); };
    column.unit = "p.a.";
    return column;
}

// Each amount is rounded as it is printed, so that the column adds up to its total.
Column<Line> WholeRupees(const QString& caption, std::function<Figure(Line)> amount)
{
    // With whole rupees, 10.4 and 10.4 print as 10 and 10 with a total of 20; summed first, they
    // would give 20.8 and print as 21. A missing amount stays missing and doesn't turn into 0.
    const auto whole = [=](Line line) { return amount(line) ? Figure(RoundAmount(*amount(line))) : Figure(); };
    return Rupees<Line>(caption, whole, Summed);
}

// Notes alone are enough for a section: without lines it has only the notes, and with neither it
// is empty, so that no bare title is printed.
Blocks LineSection(const QString& title, const std::vector<Line>& lines, const Columns& columns, const QStringList& notes = {})
{
    Blocks blocks;
    if (!lines.empty()) blocks.push_back(FilledTable(lines, columns));
    if (!notes.isEmpty()) blocks.push_back(Notes(notes));
    return blocks.empty() ? Blocks() : Blocks{Section(title, std::move(blocks))};
}

Block Card(const QString& heading, const QByteArray& text, const QColor& ground, const QByteArray& picture = {}, bool pictureFirst = false)
{
    Block words{.blocks = {{.text = heading, .role = Role::Strong}, Prose(text)}};
    Block card{.style = Style{.ground = ground}, .space = 2.5, .padding = 3};
    // Missing bytes or a picture that can't be read give a null image, and the card is then made
    // of words alone.
    if (const QImage image = QImage::fromData(picture); !image.isNull()) {
        // The picture is 32 wide, the words 142, with 4 between them. With the picture first it
        // takes 0 to 32 and the words 36 to 178; otherwise the words take 0 to 142 and the picture
        // 146 to 178.
        words.place = {pictureFirst ? 36. : 0., 0, 142, 0};
        card.blocks.push_back({.picture = image, .place = {pictureFirst ? 0. : 146., 0, 32, 0}});
    }
    card.blocks.push_back(words);
    // The size is counted in bytes, not letters, so a script that needs several bytes for a letter
    // reaches the limit with a shorter text. Exactly 2,500 still keeps the padding.
    if (text.size() > 2'500) card.padding = 0;    // A card can't run over pages.
    return card;
}

Blocks Riders(const Content& content)
{
    using Rider = std::pair<Line, plans::TRider>;
    // One row for each rider, paired with its line, since the plan's number, name and mode are
    // known only to the line.
    std::vector<Rider> rows;
    for (const Line line : LinesWith(content))
        for (const plans::TRider& rider : line->Riders) rows.push_back({line, rider});
    if (rows.empty()) return {};
    // The total of the premium column depends on the modes of these lines. A plan without riders
    // has no row here, so its mode mustn't decide whether the column can be summed.
    const std::vector<Line> withRiders = LinesWith(content, [](const LineRow& line) { return !line.Riders.empty(); });
    // Not each rider need have a text in the content. It is looked for first because at() would
    // throw, and an unknown one gets an empty name.
    const auto name = [&](const Rider& r) {
        return content.riders.contains(r.second.RiderInternalNo) ? content.riders.at(r.second.RiderInternalNo).name : "";
    };
    // A waiver shows 0 as its sum assured, whatever its record holds. A rider on a line that costs
    // nothing more gives a premium of zero and so adds nothing to the total.
    Blocks blocks{Table<Rider>(
        rows, {{"Plan SNo", [](const Rider& r) { return r.first->SNo; }},
               {"Plan Name", [&](const Rider& r) { return content.PlanName(*r.first); }},
               {"Rider Name", name},
               {"Term", [](const Rider& r) { return r.second.RiderTerm; }},
               {"PPT", [](const Rider& r) { return r.second.RiderPremiumPayingTerm; }},
               Rupees<Rider>("Sum Assured", [](const Rider& r) { return lines::IsWaiver(r.second.RiderInternalNo) ? 0 : r.second.RiderSumAssured; }),
               Instalment<Rider>(
                   "Premium", withRiders, [](const Rider& r) { return IsPaid(r.first) ? Money() : r.second.RiderPremium; },
                   [](const Rider& r) { return r.first; })})};
    // The descriptions follow the table, one block for each rider that has a text, however many
    // lines carry that rider.
    for (const auto& [key, rider] : content.riders)
        if (!rider.description.isEmpty())
            blocks.push_back({.blocks = {{.text = rider.name, .role = Role::Strong}, Prose(rider.description)}, .space = 2.5});
    return {Section("Rider Details", blocks)};
}

Blocks Instalments(const Content& content)
{
    // Only "A" means in advance; any other value is printed as arrear.
    const auto option = [](Line line) { return Tr(line->InstallmentOption == "A" ? "Advance" : "Arrear"); };
    const auto count = [](Line line) { return GetInstalmentsInYears(line->InstallmentMode, line->InstallmentPeriod); };
    // The plain "Mode" column is how the premium is paid, the one under the instalments how the
    // maturity is paid out. The two may differ.
    return LineSection("Maturity Installment Details", LinesWith(content, [](const LineRow& line) { return line.MaturityInstallment.has_value(); }),
                       Naming(content) + Columns{Rupees<Line>("Sum Assured", &LineRow::SumAssured),
                                                 {"Mode", ModeName},
                                                 {"Maturity As Installments|No Of Installments", count},
                                                 {"Maturity As Installments|Mode", [](Line line) { return GetModeName(line->InstallmentMode); }},
                                                 {"Maturity As Installments|Option", option},
                                                 Rupees<Line>("Maturity As Installments|Amount", &LineRow::MaturityInstallment)});
}

Blocks OtherHolders(const Content& content)
{
    // The serial number ties a member to his plan. The premium is a Figure and not Money, so that
    // one that isn't known can be left out.
    struct Member {
        int line;
        QString name;
        Money sum, daily;
        Figure premium;
    };
    std::vector<Member> rows;
    // A single member is the holder himself, so the table needs a plan for several members and at
    // least two of them.
    const auto hasOthers = [](const LineRow& line) { return line.plan->traits.switches.FMultiMember && line.Members.size() > 1; };
    for (const Line line : LinesWith(content, hasOthers))
        for (size_t i = 0; i < line->Members.size(); ++i) {
            // The loop begins at 0, so the first member is listed too. Premiums are matched by
            // position and their list may be shorter: with three members and two premiums, the
            // third has none.
            const plans::THolderDetail& member = line->Members[i];
            rows.push_back({line->SNo, member.Name, member.SumAssured, line->plan->GetIDBFromSA(member.SumAssured),
                            i < line->MemberPremiums.size() ? line->MemberPremiums[i] : Figure()});
        }
    if (rows.empty()) return {};
    return {Section("Other Holder Details", {FilledTable<Member>(rows, {{"Plan SNo", &Member::line},
                                                                        {"Holder Name", &Member::name},
                                                                        Rupees<Member>("Sum Assured", &Member::sum),
                                                                        Rupees<Member>("I.D.B.", &Member::daily),
                                                                        Rupees<Member>("Premium", &Member::premium)})})};
}

Blocks Postponements(const Content& content)
{
    using Later = std::pair<Line, plans::TSBPostpone>;
    std::vector<Later> rows;
    // A payout counts only if it has a year and is really put off. One with either number at 0
    // gives no row.
    for (const Line line : LinesWith(content))
        for (const plans::TSBPostpone& payout : line->SBPostpones)
            if (payout.Year > 0 && payout.YearsLater > 0) rows.push_back({line, payout});
    if (rows.empty()) return {};
    // The second year is worked out here: a benefit due in year 5 and put off by 2 shows 5 and 7.
    // The age is reckoned at the date of the payout, not at today's.
    return {Section("Survival Benefits Postponement Details",
                    {Table<Later>(rows, {{"SNo", [](const Later& l) { return l.first->SNo; }},
                                         {"Plan", [](const Later& l) { return PlanNo(l.first); }},
                                         {"Age", [](const Later& l) { return l.first->plan->GetAge(l.first->HolderBirthDate, l.second.Date); }},
                                         {"Due In Policy Year", [](const Later& l) { return l.second.Year; }},
                                         {"Postponed To Policy Year", [](const Later& l) { return l.second.Year + l.second.YearsLater; }}})})};
}

// Pairs the key of LineRow::OtherModes with its caption. The order here is the order of the
// columns in OtherPremiums and ClassExtra, so both tables change with this list.
const std::pair<QString, QString> modes[] = {{"Y", "Yly"}, {"H", "Hly"}, {"Q", "Qly"}, {"S", "SSS"}, {"P", "Single"}};
// A mode that the plan doesn't offer gives an empty record, so its cells have no figure and the
// callers needn't ask first.
ModePremium InMode(Line line, const QString& mode) { return line->OtherModes.contains(mode) ? line->OtherModes.at(mode) : ModePremium(); }
}

// A plan without main features is introduced by its description.
Blocks Highlights(const Content& content)
{
    // A single plan has no cards, as its features go to the cover instead. With a band cover they
    // are also left out when sections are moved to the last page.
    if (content.kind == Kind::SpecificPlan || (HasBandCover(content.style) && content.Has("PrintOnLastPage"))) return {};
    Blocks cards;
    for (const auto& [key, plan] : content.plans) {
        const QByteArray& text = plan.feature.isEmpty() ? plan.description : plan.feature;
        const QString heading = Tr("Highlights of Plan No. %1 (%2)").arg(plans::PlanRow(key).PlanNo, plan.name);
        // The remainder counts the cards made so far, so pictures change sides from card to card:
        // the first has it at the right, the second at the left. A plan without text makes no card
        // and doesn't disturb the turn.
        if (!text.isEmpty())
            cards.push_back(Card(heading, text, plan.colour.isValid() ? plan.colour : QColor(247, 228, 196),
                                 content.Has("ShowImages") ? plan.picture : QByteArray(), cards.size() % 2));
    }
    if (cards.empty()) return {};
    // Must come after the check for an empty list and before the banner goes in, or the wider
    // space would fall on the banner and not on the first card.
    cards.front().space = 7;
    if (HasBandCover(content.style)) cards.insert(cards.begin(), StyleBanner(content.style));
    return cards;
}

Blocks Description(const Content& content)
{
    // This look-up comes before the kind is tested. For each kind of presentation the offer must
    // therefore have a line, and the line's plan must be in content.plans.
    const Content::Text& plan = content.plans.at(content.offer.Lines.front().PlanInternalNo);
    if (content.kind != Kind::SpecificPlan || plan.description.isEmpty()) return {};
    return {Section(plan.name, {Prose(plan.description)})};
}

Blocks ChildPlanTitle(const Content& content)
{
    // Only a title banner; the figures of the plan stand in the other sections.
    if (!content.HasBalVidya()) return {};
    return {ChildPlanBanner(Tr("Bal Vidya (Children's Money Back - Plan 135)"))};
}

Blocks PresentationDetail(const Content& content)
{
    // Where holders are named, the name takes the column of the plan's name, and the plan is then
    // known by its number alone.
    const Column<Line> name = content.NamesHolders() ? Column<Line>{"Holder Name", &LineRow::HolderName}
                                                     : Column<Line>{"Name of Plan", [&](Line line) { return content.PlanName(*line); }};
    // A pension's instalment and a sum paid once don't add up.
    const auto pensions = std::ranges::count_if(content.figures.Lines, [](const LineRow& line) { return lines::IsPension(*line.plan); });
    // The maturity column has a total if no line is a pension or if all are. With two pensions
    // among three lines it has none, though the caption already says "Mat./Annuity".
    const bool addsUp = !pensions || size_t(pensions) == content.figures.Lines.size();
    // Makes a cell function from an amount of the line. For a line that costs nothing more it
    // gives zero, so the total holds only what is still to be paid.
    const auto whilePaid = [](Money LineRow::*amount) { return [=](Line line) { return IsPaid(line) ? Money() : line->*amount; }; };
    // Premium and tax share the rule of Instalment: both become yearly sums, or lose their total,
    // for the same mix of modes.
    const auto paid = [&](const QString& caption, Money LineRow::*amount) {
        return Instalment<Line>(caption, LinesWith(content), whilePaid(amount), [](Line line) { return line; });
    };
    // The stated paying term is printed unless premiums stop early; then the shown one is used. A
    // policy that has been stopped has no bonus text.
    Blocks blocks = LineSection("Presentation Details", LinesWith(content),
                                {{"SNo", &LineRow::SNo},
                                 {"Plan", PlanNo},
                                 name,
                                 {"Term", &LineRow::Term, rupees},
                                 {"PPT", [](Line line) { return line->StopPremiumPayment > 0 ? line->ShownPPT : line->PremiumPayingTerm; }, rupees},
                                 {"Mode", ModeName},
                                 Rupees<Line>("Sum Assured", &LineRow::SumAssured, Summed),
                                 Rupees<Line>("Accident Benefit", &LineRow::AccidentAmount, Summed),
                                 paid("Premium", &LineRow::Premium),
                                 paid("G.S.T.", &LineRow::ServiceTax),
                                 {"Bonus / G.A*", [](Line line) { return line->StoppedOn.isValid() ? QString() : GetBonusAndGAText(*line); }},
                                 {"Date of Commence", &LineRow::DOC},
                                 Rupees<Line>(pensions ? "Mat./Annuity" : "Maturity Amount", &LineRow::FullMaturityAmount, addsUp)});
    // These follow the plan table within the same entry of the report, in this order. An empty one
    // adds nothing, and the instalments also need their own option.
    for (const Blocks& more : {Riders(content), content.Has("srpMaturityInstallmentDetail") ? Instalments(content) : Blocks(), OtherHolders(content),
                               Postponements(content)})
        blocks.insert(blocks.end(), more.begin(), more.end());
    return blocks;
}

Blocks OtherPremiums(const Content& content)
{
    // Written for lines first, because Naming gives columns of lines; they are turned into columns
    // of years below.
    Columns columns = Naming(content) + Columns{Rupees<Line>("Sum Assured", &LineRow::SumAssured, Summed),
                                                Rupees<Line>("Accident Benefit", &LineRow::AccidentAmount, Summed),
                                                {"DOC", &LineRow::DOC},
                                                WholeRupees("Daily Premium", &LineRow::PerDayPremium)};
    // The first year's premium stands above that of the later years, where less tax is due.
    struct Year {
        // A line may take two rows, and this tells them apart.
        Line line;
        bool isFirst;
    };
    std::vector<Year> rows;
    for (const Line line : LinesWith(content, [](const LineRow& l) { return !l.OtherModes.empty(); })) {
        rows.push_back({line, true});
        // One mode with a figure for the second year is enough for a second row. If no line has
        // one, each has a single row and the table needs no "Year" column.
        if (std::ranges::any_of(line->OtherModes, [](const auto& mode) { return mode.second.SecondYear.has_value(); })) rows.push_back({line, false});
    }
    if (rows.empty()) return {};
    std::vector<Column<Year>> all;
    // Each column is copied into its new function, and its second row stays blank so that plan,
    // sum assured and date aren't repeated or counted twice. Only caption, format and sum rule are
    // carried over, so a column with its own "adds" or "unit", such as one from Instalment, would
    // lose them here.
    for (const Column<Line>& c : columns)
        all.push_back({c.caption, [c](const Year& y) { return y.isFirst ? c.value(y.line) : Cell(); }, c.format, c.sum});
    const bool hasTax = !std::ranges::all_of(rows, &Year::isFirst);
    if (hasTax) all.push_back({"Year", [](const Year& y) { return Tr(y.isFirst ? "1st" : "2nd"); }});
    for (const auto& [mode, caption] : modes) {
        // Gives no figure for a second row, which lets it serve both as the upper cell and as the
        // amount to be summed.
        const auto first = [mode = mode](const Year& y) { return y.isFirst ? InMode(y.line, mode).FirstYear : Figure(); };
        all.push_back(Rupees<Year>((hasTax ? "1st & 2nd Year|" : "Premium|") + caption,
                                   [mode = mode, first](const Year& y) { return y.isFirst ? first(y) : InMode(y.line, mode).SecondYear; }, Summed));
        // Without this the total would mix both years. With 10,450 in the first row and 10,225 in
        // the second, both are printed but only 10,450 is added.
        all.back().adds = first;
    }
    return {Section("Other Premiums Details", {FilledTable(rows, all)})};
}

Blocks ClassExtra(const Content& content)
{
    // Two columns follow for each of the five modes, the full premium and the part of it that is
    // due to the class.
    Columns columns = Naming(content) + Columns{{"Class Type", [](Line line) { return Tr("Class %1").arg(line->ClassType); }}};
    for (const auto& [mode, caption] : modes) {
        // The extra is a difference: 10,500 with the class and 10,000 without it give 500. A
        // record that has the premium without the extra must have FirstYear as well, because it is
        // read without a test.
        const auto extra = [mode = mode](Line line) {
            const ModePremium premium = InMode(line, mode);
            return premium.WithoutClassExtra ? *premium.FirstYear - *premium.WithoutClassExtra : Figure();
        };
        columns.push_back(Rupees<Line>(caption + "|Premium", [mode = mode](Line line) { return InMode(line, mode).FirstYear; }));
        columns.push_back(Rupees<Line>(caption + "|Extra", extra));
    }
    // Both conditions are needed: without a class there is no extra, and without other modes all
    // the premium cells would be empty.
    return LineSection("Class Extra Premiums Details", LinesWith(content, [](const LineRow& l) { return l.ClassType > 0 && !l.OtherModes.empty(); }),
                       columns);
}

Blocks BackDating(const Content& content)
{
    // Reads the suggestion without a test, so these columns may be used only for lines that have
    // one. The condition in the next statement sees to that.
    const auto of = [](auto field) { return [field](Line line) { return *line->BackDating.*field; }; };
    // The suggested paying term is the line's own, as it is read from the line and not from the
    // suggestion.
    return LineSection("Back Dating Suggestion", LinesWith(content, [](const LineRow& line) { return line.BackDating.has_value(); }),
                       Naming(content) + Columns{{"Suggested|DOC", of(&BackDatingRow::SuggestedDOC)},
                                                 {"Suggested|Term", of(&BackDatingRow::SuggestedTerm)},
                                                 {"Suggested|PPT", &LineRow::ShownPPT},
                                                 Rupees<Line>("New Premium", of(&BackDatingRow::NewPremium)),
                                                 {"Back Dating Interest", of(&BackDatingRow::BackDatingInterest), "#,0"},
                                                 {"Saving", of(&BackDatingRow::BackDatingSaving), "#,0", Add::EachRow},
                                                 {"Recommendation", [](Line line) { return Tr(line->BackDating->IsRecommended() ? "Yes" : "No"); }}});
}

Blocks Commission(const Content& content)
{
    using C = CommissionRow;
    // Takes a member pointer of any type, so percentages and amounts can share it.
    const auto of = [](auto field) { return [field](Line line) { return line->Commission.*field; }; };
    // The same list goes to Instalment and to the table, so the premium's total is decided by the
    // modes of the rows that are printed. Lines without commission have no say in it.
    const std::vector<Line> lines = LinesWith(content, [](const LineRow& line) { return line.Commission.CommissionTotal > 0; });
    // The yearly amounts are summed as they are, the totals through WholeRupees, so each of those
    // is rounded before it is added. The notes are passed in any case and can make a section even
    // when no line earns commission.
    return LineSection("Commission Details", lines,
                       Naming(content) + Columns{Instalment<Line>("Premium", lines, &LineRow::Premium, [](Line line) { return line; }),
                                                 {"DOC", &LineRow::DOC},
                                                 {"1st Year|%", of(&C::Commission1YearPerc), "0.00"},
                                                 Rupees<Line>("1st Year|Amt/Year", of(&C::Commission1Year), Summed),
                                                 WholeRupees("1st Year|Total", of(&C::Commission1YearTotal)),
                                                 {"2nd & 3rd Yr|%", of(&C::Commission2YearPerc), "0.00"},
                                                 Rupees<Line>("2nd & 3rd Yr|Amt/Year", of(&C::Commission2Year), Summed),
                                                 {"Remaining Year|%", of(&C::CommissionRemainingYearPerc), "0.00"},
                                                 Rupees<Line>("Remaining Year|Amt", of(&C::CommissionRemainingYear), Summed),
                                                 WholeRupees("Bonus", of(&C::CommissionBonus)),
                                                 WholeRupees("Total Comm.", of(&C::CommissionTotal))},
                       CommissionNotes(content.figures));
}

Blocks MedicalReport(const Content& content)
{
    // A copy, because rows are taken out below and the content is shared with the other sections.
    std::vector<MedicalRow> rows = content.figures.MedicalReport;
    // Rows with a SUC of 0 are dropped before the test for an empty list, so a report of nothing
    // but such rows gives no section.
    std::erase_if(rows, [](const MedicalRow& row) { return row.SUC == 0; });
    if (rows.empty()) return {};
    return {Section("Special Medical Reports Requirement", {Table<MedicalRow>(rows, {{"Holder Name", &MedicalRow::HolderName},
                                                                                     {"Type", &MedicalRow::Type},
                                                                                     {"SUC", &MedicalRow::SUC, "#,0"},
                                                                                     {"Non Medical Professional", &MedicalRow::NMPReport},
                                                                                     {"Non Medical Special", &MedicalRow::NMSReport},
                                                                                     {"General", &MedicalRow::OtherReport}})})};
}

}
