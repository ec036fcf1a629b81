/*
 * Finds the people whose birthday or wedding anniversary falls within a range of dates, and prints
 * them as a list or on address labels. Make checks the settings, reads clients and prospects, and
 * lets AddOccasions turn each person into one Occasion for each matching day. It sorts these by
 * name before passing them to List or Labels, and both build on that order. The rules named in
 * BirthdayList change dependent settings when others change, so that the dates, types and label
 * places fit together.
 */
#include "core/MemberAddresses.h"
#include "core/People.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"
#include "reports/clients/AddressTable.h"
#include "reports/clients/Reports.h"
#include "reports/common/Address.h"
#include "reports/common/Columns.h"

using namespace entity;

// The birthdays or wedding anniversaries between two dates, as a list or as address labels.
namespace reports {
namespace {

// The row has Name, Date (of the birth or the wedding), an address, Email, and the agency where the list goes by agencies.
struct Occasion : Row {
    // The day on which the date comes round within the range, while the row's Date keeps the
    // original year.
    QDate day;
    // The difference of the years is exact here, as day is the anniversary itself: born 10 May
    // 2000, day 10 May 2024, gives 24.
    int Years() const { return day.year() - Date("Date").year(); }
};

QString NameOf(Row person) { return WithoutNumber(person.Text("Name")); }

// The first letter of the code tells the occasion and a last L tells labels, so "WL" is a wedding
// on labels and "B" a birthday in a list. A new code must follow this pattern.
bool IsWedding(Row settings) { return settings.Text("kind").startsWith('W'); }
bool IsLabels(Row settings) { return settings.Text("kind").endsWith('L'); }
bool IsByAgency(Row settings) { return settings.Text("order") == "G"; }

// The empty prefix leaves the address columns under their plain names, by which List and
// AddressTable look for them.
QString ToReach() { return AddressColumns("Letter", "") + ", " + EmailOfMember() + " as Email"; }

// Nobody is greeted who has died, nor his widow on their wedding day. By agencies, a client stands under each one that has a policy with him on it.
std::vector<Row> Clients(Query& query, Row settings)
{
    // Clients have their wedding day in c, while Prospects takes it from the prospect's record.
    // Both queries name it Date, so the later steps need not know the source.
    const QString date = IsWedding(settings) ? "c.WeddingAnniversary" : "m.ActualBirthDate";
    query.Where(date + " is not null and c.MemberInternalNo is not null and m.MemberInternalNo not in " + peopleWhoDied);
    if (IsWedding(settings)) query.Where("m.MemberInternalNo not in " + widowedPeople);
    const bool byAgency = IsByAgency(settings);
    // The alias g exists only when the agencies are joined below, so this condition and that join
    // must hang on the same flag.
    if (byAgency) query.Only("g.AgencyInternalNo", "agencies");
    // Holder, proposer and joint holder all count. The plain union drops repeats, so one who is
    // holder and proposer with the same agency comes once, and one served by two agencies comes
    // twice. The inner joins leave out clients without a policy.
    const QString agencies = R"( join (select HolderInternalNo as MemberInternalNo, AgencyInternalNo from PolicyProposal
            union select ProposerInternalNo, AgencyInternalNo from PolicyProposal union select JointHolderInternalNo, AgencyInternalNo from PolicyProposal) as served
        on served.MemberInternalNo = m.MemberInternalNo join Agency as g on g.AgencyInternalNo = served.AgencyInternalNo )";
    return query.Rows("select m.MemberInternalNo, m.Name, " + date + " as Date, " + ToReach() +
                      (byAgency ? ", g.AgencyInternalNo, g.AgencyName" : "") + " from Member as m" + JoinAddresses() +
                      (byAgency ? agencies : QString()) + "{where} order by m.MemberInternalNo");
}

std::vector<Row> Prospects(Query& query, Row settings)
{
    // This query has its conditions written out and takes none from the Query object. Nothing here
    // demands a date; an invalid QDate compares as earlier than a valid one, so AddOccasions
    // passes over such a row.
    return query.Rows("select m.MemberInternalNo, m.Name, " + QString(IsWedding(settings) ? "Prospect.WeddingAnniversary" : "m.ActualBirthDate") +
                      " as Date, " + ToReach() + " from Member as m" + JoinAddresses() +
                      "where Prospect.ProspectiveClientInternalNo is not null and m.MemberInternalNo not in " + peopleWhoDied +
                      (IsWedding(settings) ? " and m.MemberInternalNo not in " + widowedPeople : QString()) + " order by m.MemberInternalNo");
}

// Adds the people whose date comes round between the two days.
void AddOccasions(std::vector<Occasion>& occasions, const std::vector<Row>& people, QDate from, QDate to)
{
    // Each year of the range is tried, because the range may cross New Year: from 15 December 2024
    // to 14 January 2025, a birthday on 5 January fails for 2024 and fits for 2025.
    for (const Row& person : people)
        for (int year = from.year(); year <= to.year(); ++year) {
            // Counted from the original date each time, so 29 February becomes 28 February in a
            // common year and returns to the 29th in a leap year.
            const QDate first = person.Date("Date"), day = first.addYears(year - first.year());
            // The last test leaves out years before the birth or the wedding.
            if (day >= from && day <= to && day >= first) occasions.push_back({person, day});
        }
}

QString Ordinal(int count)
{
    // Zero years means the wedding day itself, which gets no number.
    if (count == 0) return {};
    // 11, 12 and 13 are set to 0 so that they end in "th": 12 gives "12 th", but 22 gives "22 nd".
    const int last = count >= 11 && count <= 13 ? 0 : count % 10;
    return QString::number(count) + (last == 1 ? " st" : last == 2 ? " nd" : last == 3 ? " rd" : " th");
}

Report List(std::vector<Occasion> occasions, Row settings)
{
    const bool wedding = IsWedding(settings), byAgency = IsByAgency(settings);
    // Agencies with the same name are kept apart by their number. Without agencies the first two
    // parts are constant, and the day alone decides. The sort is stable, so people on one day stay
    // in the order of names from Make.
    std::ranges::stable_sort(occasions, {}, [&](const Occasion& one) {
        return byAgency ? std::tuple(one.Text("AgencyName").toLower(), one.Int("AgencyInternalNo"), one.day) : std::tuple(QString(), 0, one.day);
    });
    const QString first = wedding ? "Marriage Date" : "Birth Date";
    // By agencies the list shows both the day within the range and the original date; otherwise it
    // shows the former alone.
    std::vector<Column<Occasion>> columns{Column<Occasion>{!byAgency ? first : wedding ? "Anniversary Date" : "BirthDay", &Occasion::day}.Once()};
    if (byAgency) columns.push_back({wedding ? first : "Actual Birth Date", Of("Date")});
    columns.push_back(wedding ? Column<Occasion>{"Anniversary", [](const Occasion& one) { return Ordinal(one.Years()); }}
                              : Column<Occasion>{"Age", &Occasion::Years});
    columns.insert(columns.end(), {{"Name", NameOf}, {"Mobile No.", Of("Cellular")}, {"Telephone", Of("Phone1")}, {"E mail", Of("Email")}});
    std::vector<Group<Occasion>> groups;
    // The grouping relies on the sort above, which brings the rows of one agency together.
    if (byAgency) groups.push_back(group::Agency(group::StartOf(settings))), groups[0].foot = Foot::Never;
    return ListReport((wedding ? "Wedding Anniversary List" : "Birth Day List") + Period(settings), Portrait,
                      {MakeTable<Occasion>(occasions, columns, groups)});
}

// The sheet of labels is measured in inches from the paper's left edge.
constexpr double mmPerInch = 25.4, paperWidth = 210 / mmPerInch, margin = 0.25;

// Replaces the starting places by evenly spaced ones, at most ten, so changes made by hand are
// lost when the number across changes. Three across give about 0.25, 2.84 and 5.43 inches. With
// zero or less the loop does not run, and nothing is divided by zero.
void PlaceLabels(Row settings)
{
    RecordSet& places = settings.Lines("places");
    for (const Row& place : places.Rows()) places.Remove(place);
    const int count = std::min(settings.Int("across"), 10);
    for (int i = 0; i < count; ++i) {
        const Row place = places.Add({{"label", QString::number(i + 1) + " Column"}});
        place["position"] = Money(margin + i * (paperWidth - 2 * margin) / count);
    }
}

Report Labels(const std::vector<Occasion>& occasions, Row settings)
{
    Block sheet{.rowByRow = true};
    for (const Row& place : settings.Lines("places").Rows()) {
        // Places are entered in inches, while the tracks are in millimetres: 0.25 becomes 6.35.
        const double start = place.Amount("position").ToDouble() * mmPerInch;
        // Each place must lie at least 15 mm after the one before, so after 6.35 the next may
        // start at 21.35. The limit of 195 leaves the last label the same 15 mm on paper 210 wide.
        Refuse(start < (sheet.tracks.empty() ? 0 : sheet.tracks.back() + 15) || start > 195, "The labels must follow each other on the paper",
               "places");
        sheet.tracks.push_back(start);
    }
    // The places can be edited apart from the number across, so both are tested.
    Refuse(settings.Int("across") < 2 || sheet.tracks.size() < 2, "Please enter no of labels in a row", "across");
    const double height = settings.Amount("height").ToDouble() * mmPerInch;
    Refuse(height <= 0 || height > 280, "Please enter Height of each Label", "height");
    std::set<int> addressed;
    std::vector<Row> people;
    // One person may have several occasions, such as one under each agency, but gets one label.
    // The insert succeeds for the first of them, and the order of names is kept. Only the Row part
    // goes into people, without the day.
    for (const Occasion& one : occasions)
        if (addressed.insert(one.Int("MemberInternalNo")).second) people.push_back(one);
    for (int row = 0; const Row& one : people)
        sheet.blocks.push_back({.blocks = {{.text = NameOf(one), .role = Role::Total, .listed = row++},
                                           {.text = FormatDataSetAddress(one).join('\n'), .role = Role::Data}},
                                .height = height});
    // The side margins are set to zero because the places already count from the edge of the
    // paper; a margin would shift the labels.
    QPageLayout paper = print::A4(Portrait, margin * mmPerInch);
    paper.setLeftMargin(0);
    paper.setRightMargin(0);
    return {.name = "Address Labels",
            .page = paper,
            .body = sheet.blocks.empty() ? Blocks() : Blocks{sheet},
            .ownPaper = true,
            .list = {AddressTable(people)}};
}

Report Make(Row settings)
{
    const QVariantList types = Ticked(settings, "types");
    const QDate from = settings.Date("from"), to = settings.Date("to");
    // The checks come before the queries, so that nothing is read for settings that cannot give a
    // report.
    Refuse(settings.Text("agencies").isEmpty(), "Select Agency ", "agencies");
    Refuse(types.isEmpty(), "Select Client or ProspectiveClient or Both", "types");
    Refuse(!types.contains("C") && settings.Text("kind") == "W", "Sorry No List", "types");
    RequireDates(settings);
    Refuse(to < from, "To Date Lower Than From Date", "to");
    Refuse(from.daysTo(to) >= 366, "Difference Must Be Less Than One Year", "to");

    // The query for prospects is made without the settings, as they have no agency to be narrowed
    // by.
    Query clients(settings), prospects;
    std::vector<Occasion> occasions;
    if (types.contains("C")) AddOccasions(occasions, Clients(clients, settings), from, to);
    // Prospects are left out by agencies, as their rows have no AgencyName or AgencyInternalNo for
    // List to sort and group by.
    if (types.contains("P") && !IsByAgency(settings)) AddOccasions(occasions, Prospects(prospects, settings), from, to);
    // Labels print in this order. List sorts again by day, and this order then remains within each
    // day.
    std::ranges::stable_sort(occasions, {}, [](const Occasion& one) { return one.Text("Name").toLower(); });
    return IsLabels(settings) ? Labels(occasions, settings) : List(occasions, settings);
}

// Prospects belong to no agency, and each new kind of list starts without them.
void DropProspects(Row settings)
{
    // Clients stay ticked if they were: "C,P" becomes "C". Prospects alone become an empty choice,
    // which Make refuses.
    if (settings.Woke("kind") || IsByAgency(settings)) settings["types"] = Ticked(settings, "types").contains("C") ? "C" : "";
    // The field for new pages is offered only by agencies, so its value must not stay on unseen.
    if (!IsByAgency(settings)) settings["newPage"] = false;
}

// "To" keeps its day and month, and moves to the first such day from "From" on.
void MoveTo(Row settings)
{
    // With "From" on 10 December 2025 and "To" on 9 January 2024, moved is first 9 January 2025.
    // That lies before "From", so one more year gives 9 January 2026.
    const QDate from = settings.Date("from"), to = settings.Date("to"), moved = to.addYears(from.year() - to.year());
    if (from.isValid() && to.isValid()) settings["to"] = moved < from ? moved.addYears(1) : moved;
}

}

Entity BirthdayList()
{
    const Codes kinds{
        {"Birth Day List", "B"}, {"Wedding Anniversary List", "W"}, {"Birthday Address Label", "BL"}, {"Wedding Anniversary Address Label", "WL"}};
    // A new form covers one month from today with both ends counted: 10 March to 9 April.
    const auto nextMonth = [](Row settings) {
        settings["from"] = Today();
        settings["to"] = Today().addMonths(1).addDays(-1);
    };
    // Serves both as the height of a label and as the starting position of a new line among the
    // places.
    const Start inches{QVariant::fromValue(Money(1.5))};
    return {.name = "Birth Day / Anniversary List",
            .newRow = nextMonth,
            .rules = {{{"kind", "order", "types"}, DropProspects}, {{"from"}, MoveTo}, {{"across"}, PlaceLabels}},
            .pages = {{"Main",
                       {{"Report", "kind", kinds, Radio, Start{"B"}},
                        Dates("Date Range"),
                        Orders({{"Agency Wise", "G"}, {"Date Wise (All Members)", "D"}}),
                        {"Type :", "types", Ticks, Codes{{"Clients", "C"}, {"Prospective Clients", "P"}}, Start{"C"}},
                        AllAgencies(),
                        OnlyIf(IsByAgency, NewPage("Start new page for each Agency"))}},
                      {"Labels",
                       {{"No of Labels in a Row :", "across", Start{3}},
                        {"Label Height (Inches) :", "height", inches},
                        {"", "places", Ticks, Fields{{"Label No", "label", ReadOnly}, {"Starting Pos", "position", inches, Format{"0.0000"}}}}},
                       If{IsLabels}}},
            .report = Make};
}

}
