/*
 * Tells which medical tests the proposed policies call for, counting the client's earlier ones.
 * ShowClient fills the Previous grid and the birth date from the stored policies;
 * ShowMedicalRequirements turns both grids into policy details through PoliciesIn and writes the
 * tests as text. Lacks decides for the display as well as for Calculate whether a grid line is
 * complete. The hidden column Record remembers what the grid was filled from, so that a refresh
 * doesn't wipe out typed changes without need. The printed chart is independent of the page's
 * contents.
 */
#include "clients/people/Lives.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "plans/underwriting/Medical.h"
#include "platform/data/Show.h"
#include "platform/entity/Screens.h"
#include "platform/print/Table.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "quotations/calculator/Inputs.h"
#include "worth/PolicyOn.h"

using namespace entity;

namespace calculator {
namespace {

// As they stand on that day.
std::vector<plans::BenefitArgs> PoliciesOn(QDate day, const QVariant& client)
{
    // The fixed order matters to ShowClient, which joins the policies into one text and compares
    // it with the former one. The same policies in another order would look like a change.
    const auto found =
        ReadForWorth(":member in (p.HolderInternalNo, p.JointHolderInternalNo) order by t.Date, p.PolicyPropInternalNo", {{"member", client}});
    const auto parts = ReadParts(KeysOf(found->Rows(), "PolicyPropInternalNo"));
    std::vector<plans::BenefitArgs> policies;
    for (const Row& policy : found->Rows()) policies.push_back(PolicyOn(day, policy, parts.value(policy.Int("PolicyPropInternalNo"))));
    return policies;
}

// Only term riders add to the cover that the tests go by.
Money TermCover(const plans::TPolicyDetail& policy)
{
    // A term rider of 500000 beside another rider of 200000 gives 500000. Both kinds of term rider
    // are added up, so the grid needs a single column for them.
    Money sum;
    for (const plans::TRider& rider : policy.Riders)
        if (rider.RiderInternalNo == plans::termRider || rider.RiderInternalNo == plans::newTermRider) sum += rider.RiderSumAssured;
    return sum;
}

// What the user has typed over the client's record is kept until that itself is another.
void ShowClient(Row page)
{
    const auto held = PoliciesOn(page.Has("CalculationDate") ? page.Date("CalculationDate") : Today(), page.Value("MemberInternalNo"));
    // The text holds the life and, for each policy, its key and the values that the grid shows. A
    // change to something else in a policy leaves the text alike, and with it whatever the user
    // typed into the grid.
    QString record = LifeOf(page.Int("MemberInternalNo"));
    for (const plans::BenefitArgs& policy : held)
        record += QString(" %1 %2 %3").arg(policy.StoredKey).arg(policy.PlanInternalNo).arg(policy.PremiumPayingTerm) + ' ' +
                  policy.DOC.toString(Qt::ISODate) + ' ' + policy.SumAssured.ToText() + ' ' + policy.Premium.ToText() + ' ' +
                  TermCover(policy).ToText();
    // Choosing a client refills the grid even if the text is the same. Another calculation date or
    // a save elsewhere refills it only if the text differs.
    if (!page.Woke("MemberInternalNo") && page.Text("Record") == record) return;
    page["Record"] = record;
    RecordSet& previous = page.Lines("Previous");
    previous.Quietly([&] {
        for (const Row& old : previous.Rows()) previous.Remove(old);
        for (const plans::BenefitArgs& policy : held) {
            const Row row = previous.Add();    // Filled afterwards, since a line that nobody typed into would go again.
            row["CommencementDate"] = policy.DOC;
            row["PlanInternalNo"] = policy.PlanInternalNo;
            row["PremiumPayiTerm"] = policy.PremiumPayingTerm;
            row["SumAssured"] = policy.SumAssured;
            row["Premium"] = policy.Premium;
            // Without term cover the cell stays empty rather than 0, and PoliciesIn then adds no
            // rider.
            if (const Money cover = TermCover(policy); cover > 0) row["RiderSumAssured"] = cover;
        }
    });
    // This is reached only when the grid was refilled too, so a typed birth date survives as long
    // as the record is the same.
    ShowBirthDate(page, "BirthDate", page.Int("MemberInternalNo"));
}

// The calculator stays open beside the main window.
std::unique_ptr<EntityModule> MedicalModule(Database& db)
{
    // MedicalPage names this function as its module but doesn't call it, so asking it for the
    // entity here doesn't go round in a circle.
    auto module = std::make_unique<EntityModule>(db, MedicalPage().entity);
    // A save that touches one of these four tables can alter the client's policies, so ShowClient
    // runs again on the current page and compares its text. The lambda refers to the module's own
    // set and must not be called once the module is gone.
    db.OnSave(module.get(), [&page = module->Set()](const Changes& changes) {
        if (changes.Touch("select * from Member, PolicyProposal, PolicyProposalRider, InsuranceTransaction"))
            page.Quietly([&] { ShowClient(page.Current()); });
    });
    return module;
}

// The column that a policy still lacks. A line into which nobody has typed lacks none.
QString Lacks(Row policy)
{
    // The order decides which column is reported first. A proposed line with a plan and a premium,
    // but neither sum nor paying term, is reported as lacking SumAssured.
    QStringList all{"CommencementDate", "PlanInternalNo", "SumAssured"};
    if (policy.Has("Premium")) all << "PremiumPayiTerm";    // It decides whether the premium comes off the cover.
    // The column index is tested because the Proposed grid has no CommencementDate; without that
    // test each proposed line would count as incomplete.
    if (std::ranges::none_of(all + QStringList{"PremiumPayiTerm", "RiderSumAssured", "Premium"},
                             [&](const QString& column) { return policy.In().ColumnIndex(column) >= 0 && policy.Has(column); }))
        return {};
    const auto missing =
        std::ranges::find_if(all, [&](const QString& column) { return policy.In().ColumnIndex(column) >= 0 && !policy.Has(column); });
    return missing == all.end() ? QString() : *missing;
}

// A proposed policy commences on the day of the calculation.
std::vector<plans::TPolicyDetail> PoliciesIn(Row page, const QString& grid)
{
    // Lines without a plan are skipped, so a grid can have lines and still give no policies.
    // Calculate relies on this when it asks for "Proposed Detail".
    std::vector<plans::TPolicyDetail> policies;
    for (const Row& row : page.Lines(grid).Rows()) {
        if (!row.Has("PlanInternalNo")) continue;
        policies.push_back({.PlanInternalNo = row.Int("PlanInternalNo"),
                            .HolderBirthDate = BirthDateIn(page, "BirthDate"),
                            .DOC = grid == "Previous" ? row.Date("CommencementDate") : page.Date("CalculationDate"),
                            .AsOnDate = page.Date("CalculationDate"),
                            .PremiumPayingTerm = row.Int("PremiumPayiTerm"),
                            .SumAssured = row.Amount("SumAssured"),
                            .Premium = row.Amount("Premium")});
        // The grid has one column for term cover, so it goes back as termRider even if it came
        // from newTermRider. TermCover counts both alike.
        if (row.Has("RiderSumAssured"))
            policies.back().Riders = {{.RiderInternalNo = plans::termRider, .RiderSumAssured = row.Amount("RiderSumAssured")}};
    }
    return policies;
}

void ShowMedicalRequirements(Row page)
{
    std::vector<plans::TPolicyDetail> policies = PoliciesIn(page, "Proposed");
    // Emptied before the checks, so that an incomplete page doesn't go on showing the tests of its
    // former inputs.
    page["Requirements"] = QString();
    const auto isIncomplete = [&](const char* grid) {
        return std::ranges::any_of(page.Lines(grid).Rows(), [](Row policy) { return !Lacks(policy).isEmpty(); });
    };
    if (policies.empty() || page.Value("Age").isNull() || isIncomplete("Proposed") || isIncomplete("Previous")) return;
    // Health plans have a chart of their own. The tests of former policies were done then, so a chart counts only if one of its plans is proposed.
    const bool proposesHealth = plans::SumRecentRiskCover(policies, 1) > 0;
    // If there is no health cover this is true whatever the other sum is, so at least one of the
    // two charts is read.
    const bool proposesOther = !proposesHealth || plans::SumRecentRiskCover(policies, 0) > 0;
    for (const plans::TPolicyDetail& policy : PoliciesIn(page, "Previous")) policies.push_back(policy);
    QStringList tests, ofHealth;
    if (proposesOther) plans::GetMedicalRequirements(policies, 1, 0, tests);
    if (proposesHealth) plans::GetMedicalRequirements(policies, 1, 1, ofHealth);
    // A test that both charts ask for is listed once, whatever its capitals.
    for (const QString& test : ofHealth)
        if (!tests.contains(test, Qt::CaseInsensitive)) tests << test;
    // A lone "-" stays as the answer, but it goes when a real test stands beside it: "-" and "ECG"
    // become "ECG".
    if (tests.size() > 1) tests.removeAll("-");
    const QString age = Tr("Age : ") + page.Text("Age");
    page["Requirements"] = Tr("Calculation On : ") + FormatDate(page.Date("CalculationDate")) + '\n' +
                           (page.Has("BirthDate") ? Tr("Birth Date : ") + FormatDate(page.Date("BirthDate")) + " (" + age + ')' : age) + '\n' +
                           plans::TranslatedTests(tests);
}

void Calculate(Row page)
{
    Require(page, {{"CalculationDate", "Calculation Date"}, {"BirthDate", "Holder Birth Date"}, {"Age", "Holder Age"}},
            PoliciesIn(page, "Proposed").empty() ? QStringList("Proposed Detail") : QStringList());
    // The place is given as grid and column, such as "Proposed.SumAssured", and the message uses
    // the caption that this grid has for the column.
    for (const QString grid : {"Proposed", "Previous"})
        for (const Row& row : page.Lines(grid).Rows())
            if (const QString column = Lacks(row); !column.isEmpty())
                Refuse(true, row.In().captionOf(column) + " must have a value", grid + '.' + column);
}

// The chart is made from the bands that the page itself goes by.
print::Report MedicalChart(Row)
{
    struct Line {
        QString ages, cover, tests;
    };
    std::vector<Line> lines;
    // Starting from -1 makes the first group begin at age 0. These variables live outside both
    // loops, so the adults' ages carry on where the minors' ended.
    int fromAge = 0, toAge = -1;
    Money below;
    for (const bool minors : {true, false})
        for (const plans::MedicalBand& band : plans::MedicalChart(minors)) {
            // A new upper age opens a new group and starts its cover from nothing. Upper ages of
            // 17 and then 35 give "0 - 17" and "18 - 35". This needs the bands sorted by age and,
            // within an age, by rising cover.
            if (band.toAge != toAge) std::tie(fromAge, toAge, below) = std::tuple(toAge + 1, band.toAge, Money());
            const QString ages = toAge > 120 ? Tr("%1 and above").arg(fromAge) : QString("%1 - %2").arg(fromAge).arg(toAge);
            // The limit is capped at INT_MAX to keep the conversion within an int, which also cuts
            // off the fraction. A limit of 499999.99 prints as 499999, and the next band starts at
            // 500000.
            const Money last = Money(int(std::min(band.upTo, Money(INT_MAX)).ToDouble()));
            const QString from = FormatAmount("#,0", below + (below > 0 ? 1 : 0));
            lines.push_back({ages, band.upTo == plans::Most ? Tr("%1 and above").arg(from) : from + " - " + FormatAmount("#,0", last),
                             plans::TranslatedTests(band.tests.split(", "))});
            below = last;
        }
    // Lines with the same ages text are grouped under one heading, so it has to be identical for
    // all the bands of a group.
    return {.name = "Medical Chart",
            .page = print::A4(),
            .header = {{.text = Tr("Medical Chart"), .role = print::Role::Title, .align = Qt::AlignHCenter}},
            .body = {print::MakeTable<Line>(
                lines, {{"Cover of the last two years", &Line::cover}, {"Medical Tests", &Line::tests}},
                {{.key = &Line::ages, .name = [](const Line& line) { return Tr("Age : ") + line.ages; }, .foot = print::Foot::Never}})}};
}

Field Policies(const QString& caption, const QString& name, bool dated)
{
    const Format rupees{"#,0"};
    Field plan = PlanField();
    plan.caption = "Plan No";
    plan.dots = 110;
    Fields columns{plan,
                   {"PPT", "PremiumPayiTerm", NoNumber(), Dots{60}},
                   {"Sum Assured", "SumAssured", NoAmount(), rupees, Dots{120}},
                   {"Rider S.A.", "RiderSumAssured", NoAmount(), rupees, Dots{120}},
                   {"Premium", "Premium", NoAmount(), rupees, Dots{110}}};
    // Only a dated grid has this column. Lacks then demands it, and PoliciesIn reads it for the
    // grid "Previous" instead of the calculation date.
    if (dated) columns.insert(columns.begin(), {"DOC", "CommencementDate", NoDate(), Dots{120}});
    return {caption, name, columns};
}
}

Page MedicalPage()
{
    // Only members who are also in Client can be picked.
    const Pick clients{"Member", "", PeopleWho("m.MemberInternalNo in (select MemberInternalNo from Client)")};
    const Press chart{[](Row, Screens& screens) { screens.Preview({.name = "Medical Chart", .report = MedicalChart}); }};
    return {"&Medical Requirement",
            {.name = "tsMedical",
             .caption = "Medical Req.",
             .newRow = [](Row page) { page["CalculationDate"] = Today(); },
             .rules = {{{"MemberInternalNo", "CalculationDate"}, ShowClient},
                       AgeRule("BirthDate", "Age", "CalculationDate"),
                       {{"", "Previous", "Proposed"}, ShowMedicalRequirements}},
             .save = Calculate,
             .pages = {{"General",
                        {{"Calculation Dt :", "CalculationDate", NoDate()},
                         {"Client :", "MemberInternalNo", NoNumber(), clients},
                         {"Holder Birth Dt :", "BirthDate", NoDate()},
                         AssumedBirthDate("BirthDate"),
                         {"", "Record", Hidden, Start{""}},
                         {"Age :", "Age", NoNumber()},
                         Policies("Proposed Policy(s) :", "Proposed", false),
                         {"Medical Tests :", "Requirements", ReadOnly, Wide},
                         {"Print Medical Chart...", "", chart}}},
                       {"Previous Policy(s)", {Policies("", "Previous", true)}}},
             .module = MedicalModule}};
}

}
