#include "core/Codes.h"
#include "core/Modes.h"
#include "home/HomeList.h"
#include "platform/data/Dates.h"
#include "platform/print/Chart.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QLocale>
#include <QSet>

using namespace entity;

// How the agencies are doing: figures of the last seven years, and graphs.

namespace {
constexpr int years = 7;
enum View { Detail, Policies, Sums, Statuses, MonthlyPolicies, MonthlySums };
const QColor policyColour{0xEF, 0xD9, 0x94}, lifeColour{0xB3, 0x00, 0x59}, sumColour{0x4B, 0x9A, 0xB4}, firstColour{0xC8, 0xDF, 0xB7},
    laterColour{0xFF, 0xB3, 0xB3};
const std::vector<Chart::Series> counts{{"No Of Policy(s)", policyColour}, {"No Of Live(s)", lifeColour}},
    amounts{{"Total Sum Assured", sumColour}, {"Commission(1Yr)", firstColour, true}, {"Commission Consecutive Yr", laterColour, true}};

// What the bills paid on the premiums of the first year, and on the others.
const QString commission = "sum(case when MonthsBetween(t.Date, d.DueDate) < 12 then d.CommissionAmount else 0.0 end) as SumComm1, "
                           "sum(case when MonthsBetween(t.Date, d.DueDate) < 12 then 0.0 else d.CommissionAmount end) as SumComm2";

struct Figures {
    QSet<int> lives{};
    int policies = 0;
    Money sum{}, firstPremiums{}, collected{}, firstCommission{}, laterCommission{};
};
struct AgencyYears {
    AgencyYears(int key, const QString& name, QDate start) : key(key), name(name)
    {
        for (int i = 0; i <= years; ++i) starts[size_t(i)] = start.addYears(i + 1 - years);
    }
    void Add(QDate day, const std::function<void(Figures&)>& add)
    {
        const auto next = std::upper_bound(starts.begin(), starts.end(), day);
        if (next != starts.begin() && next != starts.end()) add(figures[size_t(next - starts.begin() - 1)]);
    }
    QString YearNo(size_t year) const { return starts[year].toString("yyyy-") + starts[year + 1].toString("yy"); }

    int key;
    QString name;
    std::array<QDate, years + 1> starts;    // the last one ends the running year
    std::array<Figures, years> figures{};
};

std::vector<AgencyYears> Agencies(Database& db, int agency, bool agencyYears)
{
    RecordSet found(db, "select * from Agency where AgencyInternalNo = :agency or (:agency = 0 and InUse = 1 and AgencyName <> 'Others') "
                        "order by AgencyName");
    found.Open({{"agency", agency}});
    std::vector<AgencyYears> all;
    for (int i = 0; i < found.Count(); ++i) {
        const Row a = found.At(i);
        QDate since = agencyYears ? a.Date(a.Has("AgentSince") ? "AgentSince" : "LicenceDate") : QDate();
        if (!since.isValid()) since = {2000, 4, 1};
        all.push_back({a.Int("AgencyInternalNo"), a.Text("AgencyName"), since.addYears(WholeYearsApart(Today(), since))});
    }
    return all;
}

// The dues that were paid, by policy and date, to walk along with the policies.
class PaidDues {
public:
    explicit PaidDues(Database& db)
        : set(db, "select d.PolicyPropInternalNo, d.DueDate, d.PremiumAmount, t.Date as PaidOn from PremiumDue d "
                  "left join InsuranceTransaction t on t.TransactionInternalNo = d.PremiumDepositInternalNo "
                  "where d.AdjustAmount >= d.PremiumAmount order by d.PolicyPropInternalNo, d.DueDate")
    {
        set.Open();
    }
    Row On(int policy, QDate day)
    {
        for (; next < set.Count(); ++next) {
            const Row due = set.At(next);
            const int of = due.Int("PolicyPropInternalNo");
            if (of == policy && due.Date("DueDate") == day) return due;
            if (of > policy || (of == policy && due.Date("DueDate") > day)) break;
        }
        return {};
    }

private:
    RecordSet set;
    int next = 0;
};

// Every instalment up to the first unpaid one counts on the day it was paid: that of its deposit, else its own.
void AddPremiums(AgencyYears& agency, Row policy, PaidDues& dues)
{
    const int key = policy.Int("PolicyPropInternalNo"), aYear = GetInstalmentsInYears(policy.Text("Mode"), 1);
    const int count = policy.Int("PremiumPayiTerm") * aYear;
    const QDate doc = policy.Date("Date"), unpaid = policy.Date("LastUnPaidPremium");
    const Money premium = policy.Amount("Premium");
    for (int i = 0; i < count; ++i) {
        const QDate day = doc.addMonths(i * 12 / aYear);
        if (unpaid.isValid() && day >= unpaid) return;
        const Row due = dues.On(key, day);
        agency.Add(due && due.Has("PaidOn") ? due.Date("PaidOn") : day,
                   [&](Figures& year) { year.collected += due ? due.Amount("PremiumAmount") : premium; });
    }
}

std::vector<AgencyYears> AgencyPerformance(Database& db, int agency, bool agencyYears)
{
    std::vector<AgencyYears> all = Agencies(db, agency, agencyYears);
    // Each row of a query goes to its agency.
    const auto forEach = [&](RecordSet& rows, const std::function<void(AgencyYears&, Row)>& add) {
        rows.Open();
        for (int i = 0; i < rows.Count(); ++i)
            for (AgencyYears& a : all)
                if (a.key == rows.At(i).Int("AgencyInternalNo")) add(a, rows.At(i));
    };

    PaidDues dues(db);
    RecordSet policies(db, "select p.PolicyPropInternalNo, p.AgencyInternalNo, p.HolderInternalNo, t.Date, p.SumAssured, p.Premium, p.Mode, "
                           "p.PremiumPayiTerm, p.LastUnPaidPremium from PolicyProposal p "
                           "join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo order by p.PolicyPropInternalNo");
    forEach(policies, [&](AgencyYears& agency, Row p) {
        agency.Add(p.Date("Date"), [&](Figures& year) {
            year.lives.insert(p.Int("HolderInternalNo"));
            ++year.policies;
            year.sum += p.Amount("SumAssured");
            year.firstPremiums += p.Amount("Premium");
        });
        AddPremiums(agency, p, dues);
    });

    RecordSet bills(
        db, "select c.AgencyInternalNo, c.Month, c.Year, " + commission +
                " from CommissionDetail d "
                "join Commission c on c.CommissionInternalNo = d.CommissionInternalNo "
                "join InsuranceTransaction t on t.TransactionInternalNo = d.PolicyPropInternalNo group by c.AgencyInternalNo, c.Month, c.Year");
    forEach(bills, [&](AgencyYears& agency, Row bill) {
        const auto is = [&](const auto& month) { return month.second == bill.Value("Month"); };
        const auto month = std::find_if(codes::billMonths.begin(), codes::billMonths.end(), is) - codes::billMonths.begin();
        agency.Add({bill.Int("Year"), int(month) + 1, 1}, [&](Figures& year) {
            year.firstCommission += bill.Amount("SumComm1");
            year.laterCommission += bill.Amount("SumComm2");
        });
    });
    return all;
}

void ReadDetail(RecordSet& set, const HomeChosen& chosen)
{
    set.Open();
    const auto agencies = AgencyPerformance(set.Base(), chosen["Agency StatusSelAgent"].toInt(), chosen["Agency StatusOrder"].toBool());
    for (size_t i = 0; i < years; ++i)
        for (const AgencyYears& agency : agencies) {
            const Figures& year = agency.figures[i];
            const Row row = set.Add();
            row["YearNo"] = agency.YearNo(i);
            row["AgencyName"] = agency.name;
            row["NoOfLives"] = int(year.lives.size());
            row["NoOfPolicy"] = year.policies;
            row["TotalSumAssured"] = year.sum;
            row["TotalPremium"] = year.collected;
            row["FPI"] = year.firstPremiums;
            row["SumComm1"] = year.firstCommission;
            row["SumComm2"] = year.laterCommission;
        }
}

// ---- graphs: all agencies on show together

Chart YearlyChart(Database& db, int agency, bool agencyYears, bool sums)
{
    const auto agencies = AgencyPerformance(db, agency, agencyYears);
    Chart chart{.series = sums ? amounts : counts};
    for (size_t i = 0; i < years && !agencies.empty(); ++i) {
        Figures all;
        for (const AgencyYears& a : agencies) {
            const Figures& year = a.figures[i];
            all.lives += year.lives;
            all.policies += year.policies;
            all.sum += year.sum;
            all.firstCommission += year.firstCommission;
            all.laterCommission += year.laterCommission;
        }
        const QString label = agencies[0].YearNo(i);
        if (sums)
            chart.Add(label, {all.sum, all.firstCommission, all.laterCommission});
        else
            chart.Add(label, {all.policies, all.lives.size()});
    }
    return chart;
}

const QString policiesOfAgency = " from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                                 "join Agency a on a.AgencyInternalNo = p.AgencyInternalNo and a.AgencyName <> 'Others' "
                                 "and (:agency = 0 or a.AgencyInternalNo = :agency) ";

// Last month, this one and the next, each over the years: first what the first series counts, then the second and so on.
Chart MonthlyChart(Database& db, int agency, bool sums)
{
    const QDate today = Today(), from(today.year() - years, today.month(), 1);
    RecordSet months(
        db, "select YearOf(t.Date) as Year, MonthOf(t.Date) as MonthNo, count(p.PolicyNo) as NoOfPolicy, "
            "count(distinct p.HolderInternalNo) as NoOfLives, sum(p.SumAssured) as SumAssured, sum(c.SumComm1) as SumComm1, "
            "sum(c.SumComm2) as SumComm2" +
                policiesOfAgency + "left join (select d.PolicyPropInternalNo, " + commission +
                " from CommissionDetail d join InsuranceTransaction t "
                "on t.TransactionInternalNo = d.PolicyPropInternalNo group by d.PolicyPropInternalNo) c "
                "on c.PolicyPropInternalNo = p.PolicyPropInternalNo where t.Date >= :from and MonthOf(t.Date) between :month - 1 and :month + 1 "
                "group by YearOf(t.Date), MonthOf(t.Date) order by 2, 1");
    months.Open({{"agency", agency}, {"from", from}, {"month", today.month()}});

    Chart chart{.series = sums ? amounts : counts};
    const QStringList columns = sums ? QStringList{"SumAssured", "SumComm1", "SumComm2"} : QStringList{"NoOfPolicy", "NoOfLives"};
    for (int series = 0; series < columns.size(); ++series)
        for (int i = 0; i < months.Count(); ++i) {
            const Row row = months.At(i);
            const QDate month(row.Int("Year"), row.Int("MonthNo"), 1);
            if (!chart.groups.empty() && (i == 0 || months.At(i - 1).Int("MonthNo") != month.month())) chart.groups.push_back({});
            chart.groups.push_back(
                {QLocale::c().toString(month, "MMMyy"), {{series, Normal(Type::Money, row.Value(columns[series])).value<Money>()}}});
        }
    return chart;
}

Chart StatusChart(Database& db, int agency)
{
    static const std::pair<const char*, Chart::Series> slices[] = {
        {"S", {"Surrendered", {0xFE, 0xFB, 0xC5}}},  {"C", {"Claim", {0xFF, 0xFF, 0xFF}}},           {"M", {"Matured", {0xD7, 0xC9, 0xDE}}},
        {"F", {"Fully Paidup", {0xB6, 0xB6, 0xB6}}}, {"RE", {"Reduced Paidup", {0xFE, 0xD6, 0xE3}}}, {"L", {"Lapsed", {0xFF, 0x5E, 0x62}}},
        {"I", {"Inforce", {0xA6, 0xDA, 0xA5}}}};
    RecordSet found(db, "select p.PolicyStatus, count(p.PolicyNo) as NoOfPolicy" + policiesOfAgency + "group by p.PolicyStatus");
    found.Open({{"agency", agency}});
    Chart chart{.kind = Chart::Pie, .groups = {{}}};
    int total = 0;
    for (const auto& [letters, slice] : slices) {
        int count = 0;
        for (int i = 0; i < found.Count(); ++i)
            if (QString(letters).contains(found.At(i).Text("PolicyStatus"))) count += found.At(i).Int("NoOfPolicy");
        if (!count) continue;
        chart.groups[0].values.push_back({int(chart.series.size()), count});
        chart.series.push_back({Tr(slice.name) + " (" + QString::number(count) + " )", slice.colour});
        total += count;
    }
    chart.title = "Total Policy : " + QString::number(total);
    return chart;
}

std::optional<Chart> ShowChart(Database& db, const HomeChosen& chosen)
{
    const int view = chosen["Agency Status"].toInt(), agency = chosen["Agency StatusSelAgent"].toInt();
    const bool agencyYears = chosen["Agency StatusOrder"].toBool();
    switch (view) {
    case Policies:
    case Sums: return YearlyChart(db, agency, agencyYears, view == Sums);
    case Statuses: return StatusChart(db, agency);
    case MonthlyPolicies:
    case MonthlySums: return MonthlyChart(db, agency, view == MonthlySums);
    default: return {};
    }
}
}

HomeList AgencyStatusList()
{
    HomeList list{.name = "Agency Status", .caption = "Agency Status", .icon = "status"};
    list.choices = {HomeWindow("Agency Status", {{"Detail", Detail},
                                                 {"Graph Of Live(s) & Policy(s)", Policies},
                                                 {"Graph Of SA & Comm.", Sums},
                                                 {"Graph Of Total Policy Status", Statuses},
                                                 {"Monthly Graph Of Live(s) and Policy(s)", MonthlyPolicies},
                                                 {"Monthly Graph Of SA and Comm.", MonthlySums}}),
                    {.kept = "Agency StatusOrder",
                     .caption = "Agency Yearwise",
                     .on = [](const HomeChosen& chosen) { return chosen["Agency Status"] != Statuses; }},
                    HomeNames("Agency StatusSelAgent", "Agency", 0,
                              "select AgencyName, AgencyInternalNo from Agency where AgencyName <> 'Others' order by AgencyName")};
    list.title = [](const HomeChosen& chosen) {
        const QString agency =
            Db().Value("select AgencyName from Agency where AgencyInternalNo = :key", {{"key", chosen["Agency StatusSelAgent"]}}).toString();
        const bool statuses = chosen["Agency Status"] == Statuses;
        return (agency.isEmpty() ? "Agency(s)" : agency) + " Performance " + (statuses ? "" : "in the Last 7 ") +
               (chosen["Agency StatusOrder"].toBool() && !statuses ? " 'Agency Year'" : " 'Financial Year'");
    };
    list.read = ReadDetail;
    list.chart = ShowChart;
    list.figures = {{"YearNo", Type::Text},    {"AgencyName", Type::Text},       {"NoOfLives", Type::Int},
                    {"NoOfPolicy", Type::Int}, {"TotalSumAssured", Type::Money}, {"TotalPremium", Type::Money},
                    {"FPI", Type::Money},      {"SumComm1", Type::Money},        {"SumComm2", Type::Money}};
    list.columns = {
        {"Year", "YearNo", ReadOnly},      {"Agency Name", "AgencyName"},         {"Live(s)", "NoOfLives"}, {"Policy(s)", "NoOfPolicy"},
        {"Total S.A.", "TotalSumAssured"}, {"Premium Collected", "TotalPremium"}, {"FPI", "FPI"},           {"Commission (1Yr)", "SumComm1"},
        {"Commission", "SumComm2"}};
    return list;
}
