/*
 * Makes two printed sheets from a quotation picked by its "record" number: a table of what each
 * line returns, and an annexure of sums and riders above a declaration to be signed. The forms
 * share ShowHolder, which copies date, name and age into the settings; the makers call it again
 * before printing, the annexure only while the name hasn't been typed over. For the returns, each
 * line with a plan goes through ProductOf, which reckons the outlook on a copy moved to today but
 * keeps the line as quoted for the row. The annexure prints its lines as loaded and adds up their
 * riders with RiderCover.
 */
#include "core/Modes.h"
#include "core/People.h"
#include "lines/Riders.h"
#include "platform/data/Dates.h"
#include "platform/entity/FillIn.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"
#include "presentations/common/Quotations.h"
#include "presentations/reckoners/Common.h"
#include "presentations/reckoners/Reckoners.h"
#include "quotations/Parties.h"
#include "worth/Figure.h"

using namespace entity;

// The two one-page reports of a quotation: what its plans return, and the annexure to its proposal.
namespace presentations {
namespace {
using illustration::Line;
using print::Block;

// A row of the returns table. It inherits from both the line and its outlook, so a column can
// point at a member of either. ProductOf fills the two bases in this order.
struct Product : Line, Outlook {
    // The table splits this total again: its "Amount" column is this less Bonus_GA and FAB_LA, so
    // the three parts add up to "Total".
    Money Returns() const { return Maturity + TotalSB; }
};

// The same offer, beginning today. What is planned for a policy year stays in that year.
Line BeginningToday(Line line)
{
    // The old commencement is kept while DOC takes today's date, because the months of the flows
    // below are counted from the old one.
    const QDate before = std::exchange(line.DOC, Today());
    line.AsOnDate = line.DOC;
    // A payout's date is built afresh from its policy year: one of year 5 falls on the fifth
    // anniversary of today.
    for (plans::TSBPostpone& payout : line.SBPostpones) payout.Date = line.DOC.addYears(payout.Year);
    // A flow keeps its distance in months: one planned 18 months after the old commencement now
    // comes 18 months after today.
    for (auto* flows : {&line.TopUps, &line.Withdrawals})
        for (plans::Flow& flow : *flows) flow.Date = line.DOC.addMonths(WholeMonths(before, flow.Date));
    return line;
}

// The line must have a plan, as it is used here without a test; MakeProductReturns passes over
// lines that have none. The commencement and maturity dates in the table stay those of the
// quotation, since only the copy is moved.
Product ProductOf(Line line)
{
    // A bonus rate of 0 is taken as not given. It is filled in before the copy is made, so that
    // the printed rate and the outlook rest on the same figure.
    if (line.BonusRate == 0) line.BonusRate = line.Plan()->GetBonusRate(line);
    Line today = BeginningToday(line);
    // The holder keeps the age for which the plan was offered: rates, charges and additions go by it.
    if (today.Age() != line.Age()) today.HolderBirthDate = Today().addYears(-line.Age());
    return {line, OutlookOf(today)};
}

// With " / " between them, a plan 814 with a term of 25 and 20 years of premiums reads "814 / 25 /
// 20".
QString PlanAndTerms(const Line& line, const QString& between)
{
    return QStringList{plans::PlanRow(line.PlanInternalNo).PlanNo, QString::number(line.Term), QString::number(line.PremiumPayingTerm)}.join(between);
}

// Fills the settings "date", "name" and "age" from the chosen quotation.
void ShowHolder(Row settings)
{
    // A quotation has the same key as its transaction, which holds the date. Both joins are inner,
    // so a row comes back only if the transaction and the member exist.
    RecordSet chosen(Db(),
                     R"(select t.Date, m.Name, q.HolderInternalNo from Quotation as q join Member as m on m.MemberInternalNo = q.HolderInternalNo
        join InsuranceTransaction as t on t.TransactionInternalNo = q.QuotationInternalNo where q.QuotationInternalNo = :key)");
    chosen.Open({{"key", settings.Int("record")}});
    const Row row = chosen.Current();
    settings["date"] = row.Value("Date");
    settings["name"] = WithoutNumber(row.Text("Name"));
    // The age is reckoned as of today, not as of the quotation's date set above.
    settings["age"] = ShownAge(row.Int("HolderInternalNo"), Today(), fullAge);    // as the presentation names it
}

print::Report MakeProductReturns(Row settings)
{
    ShowHolder(settings);    // His record may have been put right since.
    using P = Product;
    const Offer offer = LoadQuotation(settings.Int("record"));
    Refuse(offer.Number.isEmpty(), "Please, Select Presentation No", "record");
    std::vector<P> rows;
    QStringList leftOut;
    // A line without a plan is dropped without a word. One with riders stays only if
    // plans::termRider is among them, whatever other riders it has; the rest are named in a note.
    for (const Line& line : offer.Lines) {
        if (!line.Plan()) continue;
        if (line.Riders.empty() || lines::HasRider(line, plans::termRider))
            rows.push_back(ProductOf(line));
        else
            leftOut << PlanAndTerms(line, " / ");
    }
    QStringList notes;
    if (!leftOut.empty()) notes << Tr("Left out because of their riders: %1").arg(leftOut.join(", "));
    // If some lines remain, the note about those left out stands under the table; if none do, the
    // same words become the reason for refusing. With neither rows nor notes the report gets an
    // empty body.
    Refuse(rows.empty() && !notes.empty(), notes.join(' '), "record");
    // A set, so that a plan quoted in several lines is named once.
    std::set<QString> unrated;
    for (const P& product : rows)
        if (product.lacksRates) unrated.insert(product.Plan()->Row().PlanNo);
    if (!unrated.empty()) notes << MissingRates(unrated, NoteFor::Client);
    // A policy begun in March 2015 for 20 years matures in March 2035. The year column tests the
    // term again, because the year of an empty QDate is 0 and would be printed.
    const auto matures = [](const P& p) { return p.Term ? p.DOC.addYears(p.Term) : QDate(); };    // An annuity for life doesn't.
    const Block table = Table<P>(rows, {{"Plan / Term / PPT", [](const P& p) { return PlanAndTerms(p, " / "); }},
                                        {"Plan Name", [names = PlanNames()](const P& p) { return names.Of(*p.Plan()); }},
                                        Rupees<P>("Sum Assured", &P::SumAssured, Summed),
                                        {"Mode", [](const P& p) { return p.Mode == "P" ? "Sgl" : GetModeName(p.Mode); }},
                                        Rupees<P>("Premium", &P::Premium),
                                        Rupees<P>("Total Premium", TotalPremiumOf, Summed),
                                        {"Bonus Rate", &P::BonusRate, "0.00;-0.00;"},
                                        {"Comm. Date", &P::DOC},
                                        {"Maturity Date", matures},
                                        {"Returns|Year", [=](const P& p) { return p.Term ? QVariant(matures(p).year()) : QVariant(); }},
                                        Rupees<P>(
                                            "Returns|Amount", [](const P& p) { return p.Returns() - p.Bonus_GA - p.FAB_LA; }, Summed),
                                        Rupees<P>("Returns|Bonus / G.A", &P::Bonus_GA, Summed),
                                        Rupees<P>("Returns|F.A.B / L.A", &P::FAB_LA, Summed),
                                        Rupees<P>("Returns|Total", &P::Returns, Summed),
                                        {"Yield (%)", &P::yield, "0.00"}});
    const Block about = Given({{"Name :", settings.Text("name")}, {"Age :", settings.Int("age")}, {"Presentation No :", offer.Number}}, 4);
    return Reckoner("Product Return Presentation", QPageLayout::Landscape,
                    rows.empty() ? print::Blocks() : print::Blocks{about, table, Notes(notes)});
}

// A line without these riders gives zero. Callers pass the older and the newer number of the same
// rider, so cover under either counts, and under both it is added.
Money RiderCover(const Line& line, std::initializer_list<int> riders)
{
    Money sum;
    for (const plans::TRider& rider : line.Riders)
        if (std::ranges::count(riders, rider.RiderInternalNo)) sum += rider.RiderSumAssured;
    return sum;
}

Block Declaration()
{
    const QString blank(28, '_');
    Block witness{
        .text = QStringList{"Signature of Witness  " + blank, "Name  " + blank, "Designation  " + blank, "Address  " + blank + blank}.join("\n\n")};
    Block proposer{.text = blank + blank + "\nSignature of proposer whose life is proposed to be assured\n\nDate :  " + blank,
                   .align = Qt::AlignRight};
    return {.blocks = {{.text = "This addendum is part of my Proposal [Form 300/340/360] dated at " + blank + "  on  " + blank},
                       {.blocks = {Beside(witness, proposer, 281)}, .space = 14}},
            .space = 10,
            .keep = true};
}

print::Report MakeAnnexure(Row settings)
{
    // A name typed on the form stays as it is, and an empty one isn't looked up. Otherwise name,
    // date and age are read again together.
    if (settings.Has("name") && !IsTyped(settings, "name"))
        settings.In().Quietly([&] { ShowHolder(settings); });    // He may have been put right since.
    const auto mode = [](const Line& line) { return line.Mode == "P" ? "Single" : line.Mode == "E" ? "Mly(ECS)" : GetModeName(line.Mode); };
    // The inner function copies both rider numbers and builds its list anew at each call, so
    // nothing points back into the finished call of `cover`.
    const auto cover = [](int older, int newer) { return [=](const Line& line) { return RiderCover(line, {older, newer}); }; };
    // Some plans cover accidents themselves, others by a rider.
    const auto ofAccidents = [](const Line& line) { return line.AccidentAmount + RiderCover(line, {plans::accidentRider}); };
    std::vector<print::Column<Line>> columns{{"Plan/ Term/ PPT", [](const Line& line) { return PlanAndTerms(line, "/"); }},
                                             {"Sum Assured", &Line::SumAssured, "#,0", print::Add::EachRow},
                                             {"Mode", mode},
                                             {"Term Assurance Rider Sum Assured", cover(plans::termRider, plans::newTermRider), "#,0"},
                                             {"Critical Illness Rider Sum Assured", cover(plans::criticalIllness, plans::newCriticalIllness), "#,0"},
                                             {"Accident Benefit Sum Assured", ofAccidents, "#,0", print::Add::EachRow}};
    // These cells stay empty for writing in, and stand to the right of the computed columns.
    for (const char* byHand :
         {"Indicate Backdating Date if Required", "Amount Deposit", "BOC Date", "BOC No", "Paying Authority Code", "Deppt. No.", "Badget or S.R.No"})
        columns.push_back({byHand, [](const Line&) { return print::Cell(); }});
    const Block table = print::MakeTable(LoadQuotation(settings.Int("record")).Lines, columns, {}, "Total");
    const Block title{.text = "Annexure for proposal of " + settings.Text("name"), .role = print::Role::Title, .align = Qt::AlignHCenter};
    return {.name = "Proposal Annexure",
            .page = print::A4(QPageLayout::Landscape),
            .body = {title, table, Declaration()},
            .scheme = {
                .roles = print::Sized({print::Role::Data, print::Role::Total}, 9).roles, .rowRule = Qt::gray, .columnRules = true, .rowPadding = 2}};
}

}

// The date isn't shown here, but it must be a field because ShowHolder writes it.
Entity ProductReturnPresentation()
{
    return {.name = "Product Return Presentation",
            .rules = {{{"record"}, ShowHolder}},
            .pages = {{"Main",
                       {QuotationNumber("record"),
                        {"", "date", Hidden, Start{QDate()}},
                        {"Name :", "name", ReadOnly, Wide},
                        {"Age :", "age", ReadOnly, Start{0}}}}},
            .report = InOwnLanguage(MakeProductReturns)};
}

// The age is hidden but kept for ShowHolder. The name can be edited, which is why MakeAnnexure
// asks whether it was typed.
Entity ProposalAnnexure()
{
    return {.name = "Annexure For Proposal",
            .caption = "Proposal Annexure",
            .rules = {{{"record"}, ShowHolder}},
            .pages = {{"Main",
                       {QuotationNumber("record"), {"Date :", "date", ReadOnly, Start{QDate()}}, {"Name :", "name"}, {"", "age", Hidden, Start{0}}}}},
            .report = MakeAnnexure};
}

}
