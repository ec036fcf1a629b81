/*
 * Makes the printed presentation of a family's or one holder's policies out of a selection, fund
 * values and a row of settings. Present finds the names and the address, then makes a Presenter,
 * which gathers the figures once in its constructor. Sections has the section methods turn these
 * shared rows into tables, and leaves out what the settings don't ask for or what has no rows.
 * Present at last adds colours, the note, the letterhead and the cover. Tables of different row
 * types share the columns of a policy, because their rows lead to a PolicyDetail.
 */
#include "presentations/family/Presentation.h"
#include "core/Modes.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/print/Look.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "presentations/common/Covers.h"
#include "presentations/family/CashFlow.h"
#include "reports/common/Address.h"
#include "reports/common/Worth.h"
#include <QLocale>

using namespace reports;

namespace family {
namespace {
using D = PolicyDetail;
constexpr size_t shortTable = 12;    // A table without groups and with no more rows than this is not broken over two pages.
constexpr auto tenths = "#,0.0;-#,0.0;";

// Whether a renewal premium that is paid now carries tax.
bool IsTaxed(const D& d) { return d.renewalWithTax > d.instalment; }

// ---- Columns of a policy, for all rows that have one

const D& DetailOf(const D& row) { return row; }
// Rows of another type need a member `detail` that points to a PolicyDetail. It is followed
// without a check, so it must not be null.
template<class Line> const D& DetailOf(const Line& row) { return *row.detail; }

// Columns that show something of the policy, for a table whose rows are of type Line. The
// ready-made ones are members, so a section makes one object and picks from it.
template<class Line> struct PolicyColumns {
    // Lets a reader of PolicyDetail work on a Line. The reader is captured by value, as the column
    // is used after this call has returned.
    static Column<Line> Of(const QString& caption, const std::function<Cell(const D&)>& value, const QString& format = {}, Add sum = Add::No)
    {
        return {caption, [value](const Line& row) { return value(DetailOf(row)); }, format, sum};
    }
    // The row under a joint holder leaves it empty.
    static Column<Line> Own(const QString& caption, const std::function<Cell(const D&)>& value, const QString& format = {}, Add sum = Add::No)
    {
        return Of(
            caption, [value](const D& d) { return d.isJointRow ? Cell() : value(d); }, format, sum);
    }
    // The star is tied to the number by a no-break space, so the two can't part at a line end. The
    // mode is that of the next premium, the same one from which the yearly premium is worked out.
    const Column<Line> holder = Of("Name Of Policy Holder", &D::holder), number = Of("Policy No", [](const D&d) { return d.policy.policyNo; }),
                       starredNumber = Of("Policy No", [](const D&d) { return d.policy.policyNo + (IsTaxed(d) ? "\u00A0*" : ""); }),
                       commencement = Of("Date Of Comm.", [](const D&d) { return d.policy.args.DOC; }),
                       plan = Of("P/T/PPT", [](const D&d) { return d.policy.PlanText(); }),
                       mode = Of("Mode", [](const D&d) { return GetModeName(d.policy.next.mode, d.policy.ecs); });
};

// For figures of which each row has its own, so that a total may simply add them.
template<class Line> Column<Line> Amount(const QString& caption, const std::function<Cell(const Line&)>& value, const QString& format = rupees)
{
    return {caption, value, format, Add::EachRow};
}

// `more` is built before `wanted` is looked at, so making those columns has to work even where
// they are left out.
template<class T> void Append(std::vector<T>& all, bool wanted, const std::vector<T>& more)
{
    if (wanted) all.insert(all.end(), more.begin(), more.end());
}

// Gathers the figures once and makes each section from them. The family's form has all sections and follows all options; the holder's form
// is shorter.
class Presenter {
public:
    // The steps build on each other. Fund values are handed to the policies before these are
    // valued, and the rows under joint holders are settled before notes, returns and premiums are
    // made from them. The flag heldJointly is cleared late on purpose: ListUnderJointHolder needs
    // it, and the rows keep their own copies of the policies.
    Presenter(const Selection& selection, const std::vector<FundValue>& funds, Row settings)
        : selection(selection), settings(settings), byFamily(selection.kind == Selection::Family)
    {
        std::vector<StoredPolicy> policies = ReadPolicies(selection);
        UseFundValues(policies, funds);
        details = BuildPolicyDetail(policies);
        // The family's form gets a second row for a joint policy; the holder's form keeps one row
        // and puts it under his name.
        byFamily ? AddJointHolderRows(details) : ListUnderJointHolder(details);
        notes = NotesOn(details, policies);
        // One taxed policy is enough for the star in the caption and for the note below the table.
        isTaxed = std::ranges::any_of(details, IsTaxed);
        // The premiums of a joint holder's policies are listed here, so what they pay back is as well.
        for (StoredPolicy& policy : policies) policy.heldJointly = false;
        // These two options only choose what is listed; the cash flow must not change with them.
        const ReturnOptions listed{settings.Bit("PASTRETURN"), settings.Bit("ANNUITYRETURN")};
        returns = BuildReturns(policies, details, listed);
        // With both options on, the list is complete already and need not be built a second time.
        received = listed.past && listed.annuities ? returns.rows : BuildReturns(policies, details).rows;
        premiums = BuildPremiumDue(details);
    }

    // The order of the calls below is the order on paper.
    Blocks Sections() const
    {
        Blocks all;
        // Makes a section only if it is wanted, so that one left out costs no valuation. `newPage`
        // names the setting that starts it on a new page, which counts in the family's form alone.
        const auto add = [&](bool wanted, const QString& title, const std::function<Blocks()>& make, const char* newPage = nullptr) {
            if (!wanted) return;
            Blocks blocks = make();
            // Only the first block decides: if it is a table without rows, the section goes,
            // together with a note that may follow it.
            if (blocks.empty() || (blocks[0].table && blocks[0].table->rows.empty())) return;
            // This has to be found out before the title is put in front, since blocks[0] is no
            // longer the table then. A table of 12 rows is kept together, one of 13 may break.
            const bool isShort = blocks[0].table && blocks[0].table->rows.size() <= shortTable && blocks[0].table->levels.empty();
            blocks.insert(blocks.begin(), {.text = title, .role = Role::Title});
            const Begin start = newPage && byFamily && settings.Bit(newPage) ? Begin::NewPage : Begin::Flow;
            all.push_back({.name = title, .blocks = std::move(blocks), .space = 5, .start = start, .keep = isShort});
        };
        // Binds a section method to this object. The method pointer is copied, because the
        // returned function outlives the parameter.
        const auto of = [this](Blocks (Presenter::*section)() const) { return [=, this] { return (this->*section)(); }; };
        const bool showsReturns = Shows("srpReturn");
        add(byFamily, "Group Summary", of(&Presenter::Summary));
        add(true, "Policy Detail", of(&Presenter::Policies), "chbNewPagePolicyDetail");
        add(settings.Bit("srpPolicyStatus"), "Policy Status", of(&Presenter::Statuses), "chbNewPagePolicyStatus");
        add(byFamily, "Rider Details", of(&Presenter::Riders));
        add(showsReturns, "Returns", of(&Presenter::ReturnList));
        // Stands twice in this list with opposite conditions, so it is printed once: right after
        // the returns for a holder, after the cash flow for a family.
        add(!byFamily, "Returns Of Annuity", of(&Presenter::Annuities));
        add(settings.Bit("srpCashFlow"), "Cash Flow", of(&Presenter::CashFlow));
        add(byFamily, "Returns Of Annuity", of(&Presenter::Annuities));
        // A year from 2025 to 2026 reads 2025-26.
        const QString year = financialYear.StartDate.toString("yyyy-") + financialYear.EndDate.toString("yy");
        add(settings.Bit("srpPremiumDetail"), "Premium Reminder Chart For Financial Year " + year, of(&Presenter::Reminders), "chbNewPagePremiumDue");
        add(settings.Bit("srpPremiumCalender"), "Premium Calender " + year, of(&Presenter::Calendar), "chbNewPagePremiumCalender");
        add(settings.Bit("srpRiskCover"), "Normal and Accident Risk Cover", of(&Presenter::RiskCover), "chbNewPageRiskCover");
        return all;
    }

    // Stands at the foot of each page.
    QString Note() const { return notes.Text(NoteFor::Client); }

private:
    // An option that only the family's form follows; the holder's form always shows what it stands for.
    bool Shows(const char* option) const { return !byFamily || settings.Bit(option); }

    // The star leads to the note that names the rates of tax.
    QString PremiumCaption() const { return isTaxed ? "Premium*" : "Premium"; }

    // The total counts a joint policy once.
    static Column<HolderSummary> Cover(const QString& caption, Figure HolderSummary::*cover, Money HolderSummary::*joint)
    {
        // The column shows the full cover but adds it without the joint part. Someone with
        // 900,000, of which 400,000 stand under the other holder too, shows 900,000 and adds
        // 500,000. An unknown cover stays unknown in both.
        Column<HolderSummary> column = Figures<HolderSummary>(caption, cover, rupees);
        column.adds = [=](const HolderSummary& holder) { return Shown(holder.*cover ? *(holder.*cover) - holder.*joint : Figure()); };
        return column;
    }

    // The row under a joint holder leaves it empty.
    static Column<D> Value(const QString& caption, Figure D::*figure)
    {
        // The old reader is copied into the new one before it is replaced; taken by reference, the
        // new one would call itself.
        Column<D> column = Figures<D>(caption, figure, rupees);
        column.value = [shown = column.value](const D& d) { return d.isJointRow ? Cell() : shown(d); };
        return column;
    }

    // Grouping by holder relies on the rows being sorted so that those of one holder stand
    // together. The last argument is the key by which a column marked OncePerKey counts a policy
    // once, though it may stand in two rows.
    Block PolicyTable(const std::vector<Column<D>>& columns) const
    {
        const std::vector<Group<D>> byHolder{{.key = &D::holderKey, .total = "Holder Total", .keep = true}};
        return MakeTable<D>(details, print::Filled(details, columns), byFamily ? byHolder : std::vector<Group<D>>(),
                            byFamily ? "Family Total" : "Total", [](const D& d) { return d.policy.key; });
    }

    // Used by the family's form alone, so selection.key is the key of a family here. A 0 in its
    // place leaves out the members without a policy. The note about joint policies is hidden where
    // there is no joint row.
    Blocks Summary() const
    {
        using S = HolderSummary;
        return {MakeTable<S>(BuildPolicySummary(details, settings.Bit("IncludeNonPolicyMember") ? selection.key : 0),
                             {{"Name Of Policy Holder", &S::holder},
                              {"Birth Date", &S::birthDate},
                              Amount<S>("No Of Policies", &S::policies, "0"),
                              Amount<S>("Sum Assured", &S::sumAssured),
                              Cover("Normal Risk Cover", &S::riskCover, &S::jointRisk),
                              Cover("Accident Risk Cover", &S::accidentCover, &S::jointAccident),
                              Figures<S>("Maturity Amount", &S::maturityAmount, rupees),
                              Figures<S>("Survival Benefit", &S::survivalAmount, rupees),
                              Amount<S>(PremiumCaption(), &S::premium),
                              Figures<S>("Total", &S::Total, rupees)},
                             {}, "Family Total"),
                {.text = "A joint policy stands under both holders and counts once in the Family Total.",
                 .role = Role::Note,
                 .space = 1,
                 .hidden = std::ranges::none_of(details, &D::isJointRow)}};
    }

    // Lists the policies with their terms, premium and maturity. What belongs to the policy rather
    // than to the person is made with Own or Value, so that it isn't repeated in the row under a
    // joint holder.
    Blocks Policies() const
    {
        const PolicyColumns<D> c;
        const auto text = [&](const QString& caption, QString StoredPolicy::*member) {
            return c.Own(caption, [member](const D& d) { return d.policy.*member; });
        };
        // The cell shows one instalment, but the totals add the yearly premium and say so with
        // their unit. A monthly 1,000 and a yearly 12,000 would otherwise add up to a meaningless
        // 13,000.
        Column<D> premium = c.Own(PremiumCaption(), &D::instalment, paise, Add::EachRow);
        premium.adds = &D::annualPremium;
        premium.unit = "p.a.";
        std::vector<Column<D>> columns;
        Append(columns, byFamily, {c.holder.Once()});
        Append(columns, true, {c.starredNumber, c.commencement});
        Append(columns, Shows("PLANNAME"), {c.Of("Plan Name", [](const D& d) { return d.policy.planName; })});
        // These two take the place of the plan name. As the holder's form always shows the name,
        // they appear only in the family's form with that option off.
        Append(columns, !Shows("PLANNAME"),
               {c.Own("Premium With G.S.T|1st Year", &D::firstWithTax, paiseOrBlank),
                c.Own("Premium With G.S.T|2nd Year", &D::renewalWithTax, paiseOrBlank)});
        // The sum assured stands in both rows of a joint policy, hence OncePerKey; adding each row
        // would count it twice.
        Append(columns, true,
               {c.plan, c.mode, c.Of("SA/ NCO", &D::sumAssured, rupees, Add::OncePerKey), premium, c.Of("Maturity Date", &D::maturityDate),
                Value("Maturity Amount", &D::maturityAmount), text("Nominee", &StoredPolicy::nominee), text("Branch", &StoredPolicy::branchNo)});
        Append(columns, byFamily,
               {c.Own("Tax Benefit To", [](const D& d) { return WithoutNumber(d.policy.taxBenefitTo); }), c.Of("Pay Upto", &D::lastPremiumDate)});
        Blocks blocks{PolicyTable(columns)};
        // A star at a policy number implies isTaxed, so a starred number always has this note
        // below it.
        if (isTaxed) blocks.push_back({.text = '*' + Tr("IDS_39"), .role = Role::Note, .space = 1});
        return blocks;
    }

    Blocks Statuses() const
    {
        const PolicyColumns<D> c;
        // A policy on which no more premiums are paid stands in red; an invalid QColor sets no
        // colour of its own.
        const auto status = [](const D& d) {
            return Cell(GetPolicyStatusText(d.policy.status), HasStoppedPaying(d.policy.status) ? QColor(Qt::red) : QColor());
        };
        std::vector<Column<D>> columns;
        Append(columns, byFamily, {c.holder.As("Name of Policy Holder").Once()});
        // The next due needs no Own: AddJointHolderRows doesn't fill it, so it is empty there
        // anyway.
        Append(columns, true,
               {c.number, c.commencement, c.Of("SA/NCO", &D::sumAssured, rupees, Add::OncePerKey), c.plan, c.mode, c.Of("Next Due", &D::nextDue),
                c.Of("Status", status), c.Own("Total Prem. Paid", &D::premiumPaid, rupees, Add::EachRow), Value("Risk Cover", &D::riskCover),
                Value("Vested Bonus", &D::vestedBonus)});
        Append(columns, Shows("SURRENDERDETAIL"), {Value("Surr. Value", &D::surrenderValue)});
        Append(columns, Shows("LOANDETAIL"),
               {Value("Loan Available", &D::loanAvailable), c.Own("Loan Taken", &D::loanTaken, rupeesOrBlank, Add::EachRow)});
        return {PolicyTable(columns)};
    }

    // Lists the policies that have a running rider, with one column for each kind. There are no
    // totals.
    Blocks Riders() const
    {
        const PolicyColumns<D> c;
        // Riders end with their term, and when the premiums stop.
        const auto running = [](const D& d) {
            // Filters a copy, so that the policy keeps its riders.
            std::vector<plans::TRider> riders = d.policy.today.args.Riders;
            std::erase_if(riders, [&](const plans::TRider& rider) {
                // A rider of 10 years on a policy of 1 May 2015 is gone from 1 May 2025 on. One
                // with a term of 0 has no end of its own and goes only when the premiums stop.
                return d.policy.HasStopped() || (rider.RiderTerm && WholeYears(d.policy.args.DOC, Today()) >= rider.RiderTerm);
            });
            return riders;
        };
        const auto sum = [&](const QString& caption, const QList<int>& riders) {
            // Old and new numbers of a rider share a column. Without a match the cell stays empty;
            // with several, the last one in the list is shown.
            const auto value = [riders, running](const D& d) {
                Cell found;
                for (const plans::TRider& rider : running(d))
                    if (riders.contains(rider.RiderInternalNo)) found = rider.RiderSumAssured;
                return found;
            };
            return c.Of(caption, value, rupees);
        };
        // Rows are dropped from a copy, since the other sections go on using `details`. A joint
        // row would only repeat the riders of the policy's own row.
        std::vector<D> rows = details;
        std::erase_if(rows, [&](const D& d) { return d.isJointRow || running(d).empty(); });
        const std::vector<Column<D>> columns{c.holder.As("Name of Policy Holder").Once(),
                                             c.number,
                                             sum("Term Rider", {plans::termRider, plans::newTermRider}),
                                             sum("Premium Waiver", {plans::premiumWaiver}),
                                             sum("Critical Illness (CI)", {plans::criticalIllness, plans::newCriticalIllness}),
                                             sum("CI Premium Waiver", {plans::illnessWaiver})};
        return {MakeTable<D>(rows, print::Filled(rows, columns))};
    }

    Blocks ReturnList() const
    {
        using R = Return;
        std::vector<Column<R>> columns{{"Return Date", &R::date}, {"Policy No", &R::policyNo}, {"Holder Name", &R::holder},
                                       {"Type", &R::type},        {"Age", &R::age, "0;-0;"},   Figures<R>("Return Amount", &R::amount, rupees)};
        // The family's list is parted by year with a rule and has no subtotals. The holder's list
        // has no groups, but a column with the yearly return, which stays out of the total.
        std::vector<Group<R>> groups;
        Append(columns, !byFamily, {Figures<R>("Yearly Return", &R::yearlyReturn, rupeesOrBlank, Add::No)});
        Append(groups, byFamily, {{.key = [](const R& r) { return r.date.year(); }, .foot = Foot::Never, .rule = true}});
        return {MakeTable<R>(returns.rows, columns, groups, "Total")};
    }

    // Nothing is added up: a line tells what is paid from one date to another, as an instalment
    // and by the year.
    Blocks Annuities() const
    {
        using A = AnnuityReturn;
        return {MakeTable<A>(returns.annuities, {{"From Date", &A::from},
                                                 {"To Date", &A::to},
                                                 {"Policy No", &A::policyNo},
                                                 {"Holder Name", &A::holder},
                                                 {"Mode", &A::mode},
                                                 Figures<A>("Annuity", &A::instalment, rupees, Add::No),
                                                 Figures<A>("Yly Amount", &A::yearly, rupees, Add::No)})};
    }

    // Sets the returns against the premiums year by year, in a short or a full table.
    Blocks CashFlow() const
    {
        using Y = CashFlowYear;
        // If the cash in isn't known, the net amount is unknown too, rather than the cash out with
        // a minus. Cash in of 80,000 and cash out of 50,000 give 30,000.
        const auto net = [](const Y& y) { return y.cashIn ? Figure(*y.cashIn - y.cashOut) : Figure(); };
        // In the full table the opening, total and closing balances are marked Add::No, because a
        // balance carried through several years would be counted again in each.
        const std::vector<Column<Y>> simple{{"Year", &Y::Name},
                                            Figures<Y>("Cash In", &Y::cashIn, tenths),
                                            Amount<Y>("Cash Out", &Y::cashOut, tenths),
                                            Figures<Y>("Net Amount", net, tenths)},
            full{{"Year", &Y::Name},
                 Figures<Y>("Op Bal", &Y::opening, rupeesOrBlank, Add::No),
                 Figures<Y>("Returns", &Y::cashIn, rupeesOrBlank),
                 Figures<Y>("Interest", &Y::interest, rupeesOrBlank),
                 Figures<Y>("Total Balance", &Y::total, rupeesOrBlank, Add::No),
                 Amount<Y>("Payment Liability", &Y::cashOut, rupeesOrBlank),
                 Figures<Y>("Used From Balance", &Y::fromBalance, rupeesOrBlank),
                 Figures<Y>("Own Fund", &Y::fromOwnFund, rupeesOrBlank),
                 Figures<Y>("Closing Balance", &Y::closing, rupeesOrBlank, Add::No)};
        // Takes `received` and not the listed returns, so that hiding past returns or annuities
        // leaves the cash flow as it is. The full table is for the family's form only.
        return {MakeTable<Y>(BuildCashFlow(premiums.dues, received, settings.Amount("rate"), settings.Bit("DetailedCashFlow")),
                             byFamily && settings.Bit("srpCashFlowAdvance") ? full : simple, {}, "Total")};
    }

    // A chart of the premiums due, with room to write down how they were paid.
    Blocks Reminders() const
    {
        using P = PremiumDue;
        const PolicyColumns<P> c;
        // A column whose cells stay empty on paper, to be filled in with a pen.
        const auto byHand = [](const QString& caption) { return Column<P>{caption, [](const P&) { return Cell(); }}; };
        std::vector<P> dues = premiums.dues;
        // Only dues after the end of the financial year are dropped, and only from a copy: the
        // cash flow needs the later ones.
        std::erase_if(dues, [this](const P& due) { return due.date > financialYear.EndDate; });
        // The C locale gives English month names whatever the system's language is.
        std::vector<Column<P>> columns{{"Due Date", &P::date}, {"Month", [](const P& due) { return QLocale::c().toString(due.date, "MMM"); }}};
        Append(columns, byFamily, {c.holder});
        // The sum assured has no total here, because a policy comes back with each of its dues.
        Append(columns, true,
               {byFamily ? c.number : c.starredNumber, c.commencement, c.plan, c.mode, c.Of("SA/ NCO", &D::sumAssured, rupees),
                Amount<P>("Premium", &P::premium, paise), byHand("Payment Date"), byHand("Chq No"), byHand("Bank Name")});
        return {MakeTable<P>(dues, columns, {}, "Total")};
    }

    // One row for a policy and one column for a month. The family's form can also group the rows
    // by the person who gets the tax benefit.
    Blocks Calendar() const
    {
        using C = CalendarRow;
        const PolicyColumns<C> c;
        const QString format = byFamily ? tenths : rupeesOrBlank;
        std::vector<Column<C>> columns{c.starredNumber};
        Append(columns, byFamily, {c.holder.As("Holder Name"), c.commencement.As("D.O.C")});
        // Index 0 is the first month of the financial year, not January: in a year that starts in
        // April, January has index 9. The index is captured by value, as the loop variable is gone
        // when the cells are read.
        for (size_t month = 0; month < 12; ++month)
            columns.push_back(Amount<C>(
                QLocale::c().toString(financialYear.StartDate.addMonths(int(month)), "MMM"), [month](const C& row) { return row.months[month]; },
                format));
        columns.push_back(Amount<C>("Total", &C::Total, format));
        // Without grouping the rows keep the order in which they were built.
        if (!byFamily || !settings.Bit("PrintTaxBenefitTo")) return {MakeTable<C>(premiums.calendar, columns, {}, "Grand Total")};

        // Names that differ only in upper and lower case fall into one group.
        const auto key = [](const C& row) { return row.detail->policy.taxpayer.toLower(); };
        std::vector<C> rows = premiums.calendar;
        // Sorted by the same key as the group, or a taxpayer would get several groups. Within a
        // group the oldest policy comes first.
        std::ranges::stable_sort(rows, {}, [&](const C& row) { return std::pair(key(row), row.detail->policy.args.DOC); });
        const auto headline = [](const C& row) { return "Tax Benefit To : " + WithoutNumber(row.detail->policy.taxpayer); };
        return {MakeTable<C>(rows, columns,
                             {{.key = key, .caption = "Tax Benefit To", .name = headline, .total = "Holder Total", .foot = Foot::Always}},
                             "Grand Total")};
    }

    // A holder's years stand side by side under their dates, in as many rows as the width of the paper asks for. They end with his cover.
    Blocks RiskCover() const
    {
        // One printed line of a holder: `value` is applied to the years from `first` on, one for
        // each date column.
        struct Line {
            size_t first;    // of the years in this row
            QString caption;
            std::function<Cell(const YearCover&)> value;
        };
        const auto date = [](const YearCover& year) {
            Cell cell(FormatDate(year.date));
            cell.bold = true;
            return cell;
        };
        // The number of years side by side; the family's form is printed in landscape and has room
        // for more.
        const size_t across = byFamily ? 14 : 10;
        // The years of a holder come by value, because those at the end with no cover are cut off.
        // At least one is left, as the headings and the name are read from years[0].
        return OnePer(BuildRiskCover(details), &YearCover::holderKey, [&](std::vector<YearCover> years) {
            while (years.size() > 1 && years.back().normal == 0 && years.back().accident == 0) years.pop_back();
            std::vector<Line> lines;
            // With 14 across, 30 years make three sets of lines, starting at 0, 14 and 28. The
            // last set has two years, and its other cells stay empty.
            for (size_t first = 0; first < years.size(); first += across) {
                if (first) lines.push_back({first, "Date", date});    // Those of the first row are the headings.
                lines.push_back({first, "Age", &YearCover::age});
                lines.push_back({first, "Normal Risk Cover", [](const YearCover& year) { return Shown(year.normal); }});
                lines.push_back({first, "Accident Risk Cover", [](const YearCover& year) { return Shown(year.accident); }});
            }
            std::vector<Column<Line>> columns{{"Date", &Line::caption}};
            // A holder with fewer years than fit gets fewer columns. The readers hold `years` by
            // reference, so they may be called only while this function runs.
            for (size_t i = 0; i < std::min(across, years.size()); ++i)
                columns.push_back(
                    {FormatDate(years[i].date),
                     [&years, i](const Line& line) { return line.first + i < years.size() ? line.value(years[line.first + i]) : Cell(); }, rupees});
            // Lines with the same `first` form a group that isn't broken over two pages and is set
            // off by a rule; the holder's block as a whole is kept together as well.
            Block holder{
                .blocks = {MakeTable<Line>(
                    lines, columns, {{.key = [](const Line& line) { return int(line.first); }, .foot = Foot::Never, .keep = true, .rule = true}})},
                .space = 2,
                .keep = true};
            // The holder's form is about one person, whom the report's title names already.
            if (!byFamily) return holder;
            holder.blocks.insert(holder.blocks.begin(), {.text = years[0].holder, .role = Role::Group});
            holder.about = {{"Name Of Policy Holder", years[0].holder}};
            return holder;
        });
    }

    const Selection selection;
    const Row settings;
    const bool byFamily;
    // Read once, so that the titles, the reminders and the months of the calendar speak of the
    // same year.
    const ::Period financialYear = GetFinancialYear(Today());
    std::vector<PolicyDetail> details;
    FigureNotes notes;
    bool isTaxed = false;
    Returns returns;
    std::vector<Return> received;    // The cash flow counts them all, whichever are listed.
    Premiums premiums;
};

// Economy mode leaves the grounds out; the tables then have lines in their place.
print::Scheme SchemeOf(bool economy)
{
    const QColor accent(0x6B, 0x45, 0x2B), ground(0xCF, 0xC6, 0xBC);
    const print::Look usual;
    // Heading and total get their usual font and no ground here.
    if (economy)
        return {.roles = {{Role::Heading, {usual.roles.at(Role::Heading).font}}, {Role::Total, {usual.roles.at(Role::Total).font}}},
                .rowRule = {0xDD, 0xDD, 0xDD}};
    print::Scheme scheme{.rule = accent, .rowRule = {0xEC, 0xE7, 0xE1}};
    // Text on the ground is black; the accent colour is for the roles below, which have no ground.
    for (const Role role : {Role::Heading, Role::Total}) scheme.roles[role] = {usual.roles.at(role).font, Qt::black, ground};
    for (const Role role : {Role::Title, Role::Group, Role::Strong, Role::LetterHeadName, Role::Caption})
        scheme.roles[role] = {usual.roles.at(role).font, accent};
    return scheme;
}

}

// Builds the whole report. A selection that finds nobody is refused before the policies are read
// and valued.
Report Present(const Selection& selection, const std::vector<FundValue>& funds, Row settings)
{
    const bool byFamily = selection.kind == Selection::Family;
    Query query;
    // The left joins keep a member who has no family or address. A family may bring several rows;
    // only the first is used, for the names and the address. Without an addressee the family's
    // PrintName takes its place.
    const std::vector<Row> found = query.Rows("select coalesce(" + familyAddressee + ", f.PrintName) as PrintName, h.Name, " +
                                                  AddressColumns("a", "Family") + R"( from Member as h
        left join Family as f on f.FamilyInternalNo = h.FamilyInternalNo left join Address as a on a.AddressInternalNo = f.AddressInternalNo
        where )" + selection.Condition(),
                                              {{"key", selection.key}});
    // The lines below read found[0], so an empty result must not get past this point.
    Refuse(found.empty(), "Name must be selected");

    const Presenter presenter(selection, funds, settings);
    // With no sections the body stays empty: the address is put in front only if something follows
    // it.
    Blocks body = presenter.Sections();
    // Economy mode has no cover, so the first page bears the address.
    if (byFamily && settings.Bit("TransparentTitle") && !body.empty())
        body.insert(body.begin(), Addressed(found[0].Text("PrintName"), AddressLines(found[0], "Family")));
    // The family's tables have more columns and lie in landscape; a holder's report is upright and
    // bears his name in the title.
    Report report = byFamily ? ListReport("Family Policy Presentation", Landscape, body, presenter.Note())
                             : ListReport("Policy Details Of " + WithoutNumber(found[0].Text("Name")), Portrait, body, presenter.Note());
    // TransparentTitle is the setting for economy mode. It decides on the colours here, on the
    // address above and on the cover below, and these have to go together.
    report.scheme = SchemeOf(settings.Bit("TransparentTitle"));
    // The report has no cover yet at this point.
    if (settings.Bit("LetterHeadEveryPage")) HeadEveryPage(report);
    // Only the family's form has a cover, which bears the address that economy mode puts on the
    // first page.
    if (byFamily && !settings.Bit("TransparentTitle"))
        presentations::AddFamilyCover(report, {.title = "Family Policy Presentation",
                                               .client = found[0].Text("PrintName"),
                                               .address = AddressLines(found[0], "Family").join(", "),
                                               .date = Today()});
    return report;
}

}
