/*
 * Reads the tariff tables from the database, one owner (a plan, a bonus type, a mode) at a time,
 * and keeps the rows in memory. Rows first makes sure that the memory belongs to the current
 * database, then Read answers from it or runs the query that the row type's Source describes, and
 * sorts what comes back. Each read leaves a function in `forget` under its table's name, and a
 * save of that table calls it. References to kept rows therefore hold only until their table is
 * saved, the database changes or ForgetTariff runs. Tables without needed rows are reported to
 * RateWatch, and the functions that ask ahead put the same questions to a server in one go.
 */
#include "plans/Tariff.h"
#include "core/ServiceTax.h"
#include "plans/PlansAhead.h"
#include "plans/RateWatch.h"
#include "plans/premium/Commission.h"
#include "plans/units/FundPrice.h"
#include "platform/data/AskOnce.h"
#include "platform/data/Cells.h"
#include "platform/data/RecordSet.h"
#include "platform/system/Today.h"
#include <QPointer>
#include <unordered_map>

namespace plans {
namespace {

// Fills a range from two neighbouring columns, where a null means that this end is open.
template<class T> Cells& ReadEnds(Cells& c, Range<T>& x, const Range<T>& open)
{
    // Both nulls are looked up before the reads below, which move on past these cells.
    const bool noFrom = c.IsNull(), noTo = c.IsNull(1);
    c >> x.from >> x.to;
    if (noFrom) x.from = open.from;
    if (noTo) x.to = open.to;
    return c;
}
// The tables write 99 where there is no end. A newborn's policy for the whole life has a term of 100 years.
Cells& operator>>(Cells& c, Years& x)
{
    ReadEnds(c, x, Any);
    // Only the upper end is treated so: 10 to 99 becomes 10 to Any.to, while a lower end of 99
    // stays 99. Without this, a term of 100 would fall outside the row.
    if (x.to == 99) x.to = Any.to;
    return c;
}
// A null start stays an invalid QDate, which Qt orders before every valid one. The end needs a
// real late date, as an invalid one would come before everything.
Cells& operator>>(Cells& c, Dates& x) { return ReadEnds(c, x, {{}, {9999, 12, 31}}); }
Cells& operator>>(Cells& c, Range<Money>& x) { return ReadEnds(c, x, {-Most, Most}); }

// Where the rows come from: table, the column that says whose they are, columns, and how these fill a row.
template<class Rate> struct Source {
    // `owner` is put into the SQL as it stands, so it may be a column, an expression, a literal or
    // a whole condition that ends in a column.
    const char *table, *owner, *columns;
    // Goes through the cells by position, so it must take them in the order of `columns`. A range
    // takes two of them.
    void (*read)(Cells& c, Rate& r);
    // For Mode this gives "select Mode from ... where PlanInternalNo = :owner". The value of
    // :owner is bound when the query runs.
    QString Query() const { return QString("select %1 from %2 where %3 = :owner").arg(columns, Schema::Sql(table), owner); }
};
// Empty for a row type without a specialization below. Read would then have neither a table nor a
// function to fill the rows, so a new row type needs its own.
template<class Rate> const Source<Rate> from{};
// Most row types have one table whoever the owner is; BasicPremium has a specialization that looks
// at the plan.
template<class Rate> const Source<Rate>& SourceOf(const typename Rate::Owner&) { return from<Rate>; }

using namespace tariff;

template<> const Source<InsurancePlan> from<InsurancePlan>{
    "InsurancePlan", "PlanInternalNo",
    "PlanInternalNo, PlanNo, PlanName, PlanType, WithProfit, NearBirthday, JointLife, InBuiltAccident, MinimumTerm, MaximumTerm, "
    "MinVestingAge, MaxVestingAge, MinSA, MaxSA, MultipleOf, StartDate, GuranteedAddition, NormalDeathBenefit, AccidentDeathBenefit, "
    "BonusType, FinalAdditionalBonusType, LoyaltyAdditionType, SurrenderTable, TermRider, ChildTermRider, PremiumWaiver, FemaleIllness, "
    "CongenitalDisability, CashOption, LoanGeneral, LoanHousing, DeductLoanFromReturn, NonMedicalGeneral, NonMedicalSpecial, ApplicableMale, "
    "ApplicableFemale",
    [](Cells& c, InsurancePlan& r) {
        c >> r.PlanInternalNo >> r.PlanNo >> r.PlanName >> r.PlanType >> r.WithProfit >> r.NearBirthday >> r.JointLife >> r.InBuiltAccident >>
            r.MinimumTerm >> r.MaximumTerm >> r.MinVestingAge >> r.MaxVestingAge >> r.MinSA >> r.MaxSA >> r.MultipleOf >> r.StartDate >>
            r.GuranteedAddition >> r.NormalDeathBenefit >> r.AccidentDeathBenefit >> r.BonusType >> r.FinalAdditionalBonusType >>
            r.LoyaltyAdditionType >> r.SurrenderTable >> r.TermRider >> r.ChildTermRider >> r.PremiumWaiver >> r.FemaleIllness >>
            r.CongenitalDisability >> r.CashOption >> r.LoanGeneral >> r.LoanHousing >> r.DeductLoanFromReturn >> r.NonMedicalGeneral >>
            r.NonMedicalSpecial >> r.ApplicableMale >> r.ApplicableFemale;
    }};
template<> const Source<Mode> from<Mode>{"Mode", "PlanInternalNo", "Mode", [](Cells& c, Mode& r) { c >> r.Letter; }};
void ReadPremium(Cells& c, BasicPremium& r)
{
    // Ten columns fill eight members, as Start_End and SumAssured take two each. All the premium
    // sources must give these ten first, with constants or nulls for what their table lacks.
    c >> r.Term >> r.PremiumPayingTerm >> r.Age >> r.ApplicableFromYear >> r.Start_End >> r.SumAssured >> r.Amount >> r.Class1;
}
void ReadPremiumOfTwo(Cells& c, BasicPremium& r)
{
    ReadPremium(c, r);
    // The last two columns are the lowest and highest age of the second life.
    c >> r.DependantAge;
}
template<> const Source<BasicPremium> from<BasicPremium>{
    "BasicPremium", "PlanInternalNo",
    "Term, PremiumPayingTerm, Age, ApplicableFromYear, StartDate, EndDate, FromSumAssured, ToSumAssured, Amount, Class1", ReadPremium};
// Plans priced on two lives have tables of their own. Those of plan 135 are for the proposer's age and two classes of the sum assured.
const Source<BasicPremium> premiums114{"BasicPremium114", "PlanInternalNo",
                                       "Term, PremiumPayingTerm, Age, 0, StartDate, EndDate, null, null, Amount, Class1, ChildAgeFrom, ChildAgeTo",
                                       ReadPremiumOfTwo};
// The owner is the literal 135, so the condition compares the plan asked for with 135 and the
// table needs no column for it. A row's SumAssured is the lower end of its class: 25,000 gives
// 25,000 to 49,999.9999, one unit of Money below the next class, while 50,000 gives a null upper
// end and so an open one. ChildAge stands twice to make a range of a single age.
const Source<BasicPremium> premiums135{
    "BasicPremium135", "135",
    "0, 1, ProposerAge, 0, StartDate, EndDate, SumAssured, case when SumAssured < 50000 then 49999.9999 end, Amount, 0, ChildAge, ChildAge",
    ReadPremiumOfTwo};
// The rows of all three tables go into the same memory of BasicPremium, each under its plan. A
// save of one that has been read clears the premiums of every plan.
template<> const Source<BasicPremium>& SourceOf<BasicPremium>(const int& plan)
{
    return plan == 114 ? premiums114 : plan == 135 ? premiums135 : from<BasicPremium>;
}
// The owner is a literal as for plan 135: asked for any other plan, the condition fails and no
// rows come back.
template<> const Source<CancerCoverPremium> from<CancerCoverPremium>{
    "BasicPremium905", "905", "CancerCoverOption, Term, Age, Rate, FemaleRate",
    [](Cells& c, CancerCoverPremium& r) { c >> r.CancerCoverOption >> r.Term >> r.Age >> r.Rate >> r.FemaleRate; }};
template<> const Source<BasicPremiumAnnuity> from<BasicPremiumAnnuity>{
    "BasicPremiumAnnuity", "PlanInternalNo", "Age, AnnuityOptionInternalNo, Mode, FromDefermentPeriod, ToDefermentPeriod, ApplicableDate, Rate",
    [](Cells& c, BasicPremiumAnnuity& r) { c >> r.Age >> r.AnnuityOptionInternalNo >> r.Mode >> r.DefermentPeriod >> r.ApplicableDate >> r.Rate; }};
template<>
const Source<AnnuityOption> from<AnnuityOption>{"AnnuityOption", "PlanInternalNo", "AnnuityOptionInternalNo, Name, DefaultOption",
                                                [](Cells& c, AnnuityOption& r) { c >> r.AnnuityOptionInternalNo >> r.Name >> r.DefaultOption; }};
// DefermentPeriod is a single column here, unlike the pair in BasicPremiumAnnuity; the range is
// the cash option group.
template<> const Source<AnnuityCashOption> from<AnnuityCashOption>{
    "AnnuityCashOption", "PlanInternalNo", "Mode, DefermentPeriod, Age, FromCashOptionGroup, ToCashOptionGroup, Rate",
    [](Cells& c, AnnuityCashOption& r) { c >> r.Mode >> r.DefermentPeriod >> r.Age >> r.CashOptionGroup >> r.Rate; }};
// A null revision is read as 0. The owner is the bonus type, so plans that share a type share the
// kept rows.
template<> const Source<Bonus> from<Bonus>{"Bonus", "BonusType",
                                           "coalesce(Revision, 0), ValuationOn, FromTerm, ToTerm, SumAssuredFrom, SumAssuredTo, DocFrom, DocTo, Rate",
                                           [](Cells& c, Bonus& r) { c >> r.Revision >> r.ValuationOn >> r.Term >> r.SumAssured >> r.Doc >> r.Rate; }};
template<> const Source<FinalAdditionalBonus> from<FinalAdditionalBonus>{
    "FinalAdditionalBonus", "FinalAdditionalBonusType", "PremiumPaidFrom, PremiumPaidTo, SumAssuredFrom, SumAssuredTo, Rate",
    [](Cells& c, FinalAdditionalBonus& r) { c >> r.PremiumPaid >> r.SumAssured >> r.Rate; }};
template<> const Source<IllustrationBonus> from<IllustrationBonus>{
    "IllustrationBonus", "PlanInternalNo", "FromTerm, ToTerm, FromSA, ToSA, Option4Percent, Option8Percent",
    [](Cells& c, IllustrationBonus& r) { c >> r.Term >> r.Sa >> r.Option4Percent >> r.Option8Percent; }};
template<> const Source<Loyalty> from<Loyalty>{
    "Loyalty", "PlanInternalNo", "MinimumSumAssured, MaximumSumAssured, MinimumAge, MaximumAge, MinimumYear, MaximumYear, FromTerm, ToTerm, Rate",
    [](Cells& c, Loyalty& r) { c >> r.SumAssured >> r.Age >> r.Year >> r.Term >> r.Rate; }};
template<> const Source<PlanDefaultValue> from<PlanDefaultValue>{
    "PlanDefaultValue", "PlanInternalNo", "LoyaltyAmount, LoyaltyBasedOn, BonusAsPerIllustration, AnnuityOptionInternalNo",
    [](Cells& c, PlanDefaultValue& r) { c >> r.LoyaltyAmount >> r.LoyaltyBasedOn >> r.BonusAsPerIllustration >> r.AnnuityOptionInternalNo; }};
// Rows without a plan have the owner 0, so they come only when 0 is asked for, not along with
// those of a plan. ChildRiderPremium does the same.
template<> const Source<RiderPremium> from<RiderPremium>{
    "RiderPremium", "coalesce(PlanInternalNo, 0)",
    "RiderInternalNo, Term, PremiumPayingTerm, Age, ApplicableFrom, ApplicableTo, Rate, FemaleRate, Relationship", [](Cells& c, RiderPremium& r) {
        c >> r.RiderInternalNo >> r.Term >> r.PremiumPayingTerm >> r.Age >> r.Applicable >> r.Rate >> r.FemaleRate >> r.Relationship;
    }};
template<> const Source<TermRider> from<TermRider>{"TermRider", "PlanInternalNo", "Term, MinimumAge, MaximumAge, TermRiderRate",
                                                   [](Cells& c, TermRider& r) { c >> r.Term >> r.Age >> r.TermRiderRate; }};
template<> const Source<ChildRiderPremium> from<ChildRiderPremium>{
    "ChildRiderPremium", "coalesce(PlanInternalNo, 0)", "RiderInternalNo, DefermentPeriod, ProposerAge, Age, ApplicableFrom, ApplicableTo, Rate",
    [](Cells& c, ChildRiderPremium& r) { c >> r.RiderInternalNo >> r.DefermentPeriod >> r.ProposerAge >> r.Age >> r.Applicable >> r.Rate; }};
template<> const Source<Surrender> from<Surrender>{"Surrender", "FactorTable", "PolicyTerm, Duration, SurrenderFactor",
                                                   [](Cells& c, Surrender& r) { c >> r.PolicyTerm >> r.Duration >> r.SurrenderFactor; }};
template<> const Source<SurrenderGsv> from<SurrenderGsv>{"SurrenderGsv", "PlanInternalNo", "Term, Year, Rate",
                                                         [](Cells& c, SurrenderGsv& r) { c >> r.Term >> r.Year >> r.Rate; }};
template<> const Source<SurrenderGsvBonus> from<SurrenderGsvBonus>{"SurrenderGsvBonus", "PlanInternalNo", "Term, Year, Rate",
                                                                   [](Cells& c, SurrenderGsvBonus& r) { c >> r.Term >> r.Year >> r.Rate; }};
template<> const Source<SurvivalBenefit> from<SurvivalBenefit>{"SurvivalBenefit", "PlanInternalNo",
                                                               "coalesce(Term, 0), coalesce(PremiumPayingTerm, 0), Month",
                                                               [](Cells& c, SurvivalBenefit& r) { c >> r.Term >> r.PremiumPayingTerm >> r.Month; }};
template<> const Source<Mortality> from<Mortality>{"Mortality", "PlanInternalNo", "Age, YlyPremium, HlyPremium",
                                                   [](Cells& c, Mortality& r) { c >> r.Age >> r.YlyPremium >> r.HlyPremium; }};
template<> const Source<Expense> from<Expense>{"Expense", "PlanInternalNo", "Mode, SumAssured, TotalCharge",
                                               [](Cells& c, Expense& r) { c >> r.Mode >> r.SumAssured >> r.TotalCharge; }};
template<> const Source<PlanNAVReturn> from<PlanNAVReturn>{
    "PlanNAVReturn", "PlanInternalNo", "FundInternalNo, NAV, AnnualReturn, DefaultFund",
    [](Cells& c, PlanNAVReturn& r) { c >> r.FundInternalNo >> r.NAV >> r.AnnualReturn >> r.DefaultFund; }};
// The condition on the date comes first, so that the text ends in the column that Query compares
// with :owner. It keeps the latest price of each fund up to today: with prices of yesterday and
// tomorrow, yesterday's is taken. A fund that has only later ones gives no row.
template<> const Source<InsurancePlanNAV> from<InsurancePlanNAV>{
    "InsurancePlanNAV",
    "Date = (select max(n.Date) from InsurancePlanNAV as n where n.PlanInternalNo = InsurancePlanNAV.PlanInternalNo "
    "and n.FundInternalNo = InsurancePlanNAV.FundInternalNo and n.Date <= :today) and PlanInternalNo",
    "FundInternalNo, Date, NAV", [](Cells& c, InsurancePlanNAV& r) { c >> r.FundInternalNo >> r.Date >> r.NAV; }};
template<> const Source<CommissionRate> from<CommissionRate>{
    "CommissionRate", "PlanInternalNo", "Mode, FromTerm, ToTerm, FromPolicyYear, ToPolicyYear, Percentage, BonusRate",
    [](Cells& c, CommissionRate& r) { c >> r.Mode >> r.Term >> r.PolicyYear >> r.Percentage >> r.BonusRate; }};
template<>
const Source<Company> from<Company>{"Company", "CompanyShortName", "BonusVestedUpto", [](Cells& c, Company& r) { c >> r.BonusVestedUpto; }};
// The owner is the mode of payment here, not a plan.
template<> const Source<Revival> from<Revival>{"Revival", "Mode", "ExtraMonth, Percent6, Percent75",
                                               [](Cells& c, Revival& r) { c >> r.ExtraMonth >> r.Percent6 >> r.Percent75; }};

// Counts loads into memory, by Read and by TaxOf; answers from memory don't count.
int reads = 0;
// QPointer turns null when the database is destroyed, so a new one at the same address isn't taken
// for it.
QPointer<Database> readFrom;                     // what was read belongs to this one
// The keys are in lower case, and each function clears the rows of all owners at once.
QHash<QString, std::function<void()>> forget;    // by table

// Another database, or none yet: begins anew.
void Follow(Database& db)
{
    // Cheap when nothing has changed, so it can run ahead of every look into the memory.
    if (readFrom == &db) return;
    ForgetTariff();
    readFrom = &db;
    db.OnSave(&db, [](const Changes& changes) {
        // Only the part before a first dot counts, in lower case: "Bonus.Rate" would clear what is
        // kept under "bonus". Tables that nobody has read have no entry and are passed over.
        for (const QString& table : changes.tables)
            if (const auto kept = forget.find(table.section('.', 0, 0).toLower()); kept != forget.end()) (*kept)();
    });
}
}

// One map for each row type. An unordered_map leaves its elements in place when it grows, so
// references to the rows of one owner outlive the reading of another; clearing the map ends them.
template<class Rate> static std::unordered_map<typename Rate::Owner, std::vector<Rate>> kept;

// Tables in which every plan that looks there has rates, so that none at all means that they aren't loaded. Premiums are missed one by one
// (RateRow), and loyalty additions only where no rate was typed for them either.
template<class Rate> constexpr bool mustBeLoaded = std::same_as<Rate, Bonus> || std::same_as<Rate, Surrender> || std::same_as<Rate, SurrenderGsv> ||
                                                   std::same_as<Rate, SurrenderGsvBonus> || std::same_as<Rate, BasicPremiumAnnuity> ||
                                                   std::same_as<Rate, AnnuityCashOption> || std::same_as<Rate, Mortality>;

// Goes by whatever is in memory, so Follow must have run before.
template<class Rate> static const std::vector<Rate>& Read(const typename Rate::Owner& owner)
{
    // An owner without rows is kept too, as an empty list, and isn't asked about again until the
    // table is saved.
    if (const auto found = kept<Rate>.find(owner); found != kept<Rate>.end()) return found->second;
    const Source<Rate>& source = SourceOf<Rate>(owner);
    // Goes by the table of the source, not the row type, as BasicPremium has several tables.
    // Reading another owner merely replaces the entry with an equal one.
    forget.insert(QString(source.table).toLower(), [] { kept<Rate>.clear(); });
    ++reads;
    const QString sql = source.Query();
    Values values{{"owner", owner}};
    // Bound only where the SQL names it, as the fund prices do.
    if (sql.contains(":today")) values.emplace_back("today", Today());
    QSqlQuery query = Db().Run(sql, values);
    std::vector<Rate> rows;
    while (query.next()) {
        Rate row{};
        Cells cells(query);
        source.read(cells, row);
        rows.push_back(std::move(row));
    }
    // The query sets no order, so the order by Key is made here. Rows with equal keys stay as the
    // database gave them.
    std::ranges::stable_sort(rows, [](const Rate& a, const Rate& b) { return a.Key() < b.Key(); });
    return kept<Rate>.emplace(owner, std::move(rows)).first->second;
}

// The way in for other code: the rows of one owner in the order of their Key, possibly none. The
// reference is to the kept list, so it shouldn't be held across a save.
template<class Rate> const std::vector<Rate>& Rows(const typename Rate::Owner& owner)
{
    Follow(Db());
    const std::vector<Rate>& rows = Read<Rate>(owner);
    // Stands outside Read so that an empty list from memory is reported as well. Two calculations
    // that need the same absent table each have their own watch, and both must hear of it.
    if (mustBeLoaded<Rate> && rows.empty()) RateWatch::Miss();
    if (std::same_as<Rate, FinalAdditionalBonus> && rows.empty()) RateWatch::MissAddition();
    return rows;
}

// Rows is defined in this file, so each row type that others ask for needs a line here, with the
// type of its owner; without one the program doesn't link.
template const std::vector<InsurancePlan>& Rows(const int&);
template const std::vector<Mode>& Rows(const int&);
template const std::vector<BasicPremium>& Rows(const int&);
template const std::vector<CancerCoverPremium>& Rows(const int&);
template const std::vector<BasicPremiumAnnuity>& Rows(const int&);
template const std::vector<AnnuityOption>& Rows(const int&);
template const std::vector<AnnuityCashOption>& Rows(const int&);
template const std::vector<Bonus>& Rows(const QString&);
template const std::vector<FinalAdditionalBonus>& Rows(const QString&);
template const std::vector<IllustrationBonus>& Rows(const int&);
template const std::vector<Loyalty>& Rows(const int&);
template const std::vector<PlanDefaultValue>& Rows(const int&);
template const std::vector<RiderPremium>& Rows(const int&);
template const std::vector<TermRider>& Rows(const int&);
template const std::vector<ChildRiderPremium>& Rows(const int&);
template const std::vector<Surrender>& Rows(const QString&);
template const std::vector<SurrenderGsv>& Rows(const int&);
template const std::vector<SurrenderGsvBonus>& Rows(const int&);
template const std::vector<SurvivalBenefit>& Rows(const int&);
template const std::vector<Mortality>& Rows(const int&);
template const std::vector<Expense>& Rows(const int&);
template const std::vector<PlanNAVReturn>& Rows(const int&);
template const std::vector<InsurancePlanNAV>& Rows(const int&);
template const std::vector<CommissionRate>& Rows(const int&);
template const std::vector<Company>& Rows(const QString&);
template const std::vector<Revival>& Rows(const QString&);

// Puts one question for each plan that occurs in PolicyProposal, built from the same Query that
// Read uses.
void AskCommissionRatesAhead()
{
    // A single plan with kept commission rates is enough to skip all the questions.
    if (!Db().IsServer() || !kept<CommissionRate>.empty()) return;
    AskOnce::Questions questions;
    for (QSqlQuery plan = Db().Run("select distinct PlanInternalNo from PolicyProposal"); plan.next();)
        questions.push_back({from<CommissionRate>.Query(), {{"owner", plan.value(0)}}});
    AskOnce::Ahead(Db(), questions);
}

// An owner kept with an empty list counts as kept. SourceOf sees to it that plans 114 and 135 ask
// their own premium tables.
template<class Rate> static void AskUnlessKept(AskOnce::Questions& questions, const typename Rate::Owner& owner)
{
    if (!kept<Rate>.contains(owner)) questions.push_back({SourceOf<Rate>(owner).Query(), {{"owner", owner}}});
}

void AskPlansAhead(const std::set<int>& plans)
{
    if (!Db().IsServer()) return;
    // Must come before the memory is looked at, or rows from another database would keep questions
    // from being asked.
    Follow(Db());
    AskOnce::Questions questions;
    // Up to three questions a plan: of two plans, one of them wholly kept, only the other's three
    // go out.
    for (const int plan : plans) {
        AskUnlessKept<InsurancePlan>(questions, plan);
        AskUnlessKept<BasicPremium>(questions, plan);
        AskUnlessKept<Mode>(questions, plan);
    }
    AskOnce::Ahead(Db(), questions);
}

// The caller gets a row in any case: for an unknown plan it is a shared one with the default
// values, not null.
const InsurancePlan& PlanRow(int plan)
{
    static const InsurancePlan none;
    const auto& rows = Rows<InsurancePlan>(plan);
    return rows.empty() ? none : rows.front();
}

// The tax of a plan is built by PlanTariff itself rather than from a Source, so it has its own
// memory, with the same rules for keeping and forgetting.
const PlanTariff& TaxOf(int plan)
{
    Follow(Db());
    // Hides the template of the same name; the function below clears this map only.
    static std::unordered_map<int, PlanTariff> kept;
    if (const auto found = kept.find(plan); found != kept.end()) return found->second;
    // Written in lower case because Follow looks tables up that way.
    forget.insert("planservicetax", [] { kept.clear(); });
    ++reads;
    return kept.emplace(plan, PlanTariff(Db(), plan)).first->second;
}

// Empties the memory but leaves the entries of `forget`, which do no harm on empty maps.
// References that came from kept rows or from TaxOf end here.
void ForgetTariff()
{
    for (const auto& clear : std::as_const(forget)) clear();
}

// The difference between two calls tells how many loads went on in between. Questions asked ahead
// don't add to it by themselves.
int TariffReads() { return reads; }

}
