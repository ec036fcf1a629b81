/*
 * Lists policyholders with their sums assured, yearly premium, latest DOC, income and age, and can
 * narrow and sort them by one of these. Make fetches the holders by name, AddPolicies writes the
 * totals into their rows, Filter drops those outside the limits, and a stable sort follows. Filter
 * and the sort read what AddPolicies wrote, so this order must stay. The array criteria links the
 * parts: the settings fields, the filter and the sort take their names from it.
 */
#include "core/MemberAddresses.h"
#include "core/Modes.h"
#include "core/People.h"
#include "platform/data/Dates.h"
#include "platform/entity/Screens.h"
#include "platform/system/Today.h"
#include "reports/clients/Reports.h"
#include "reports/common/Address.h"
#include "reports/common/Columns.h"
#include "reports/common/PolicyRows.h"

using namespace entity;

// The holders who may need more insurance, filtered and sorted by one figure.
namespace reports {
namespace {

// Its name is the code of its order, and the beginning of the names of its two fields.
struct Criterion {
    QString order, caption, name, column;
    QMetaType type;
};
// The column is the field of a holder's row to filter and sort by, so Make must select it or
// AddPolicies fill it. Age is entered as a whole number but goes by the birth date, which is why
// Filter converts it. A new line here brings a new sorting order with its two fields.
const Criterion criteria[] = {{"Age", "Age", "Age", "HolderBorn", QMetaType::fromType<int>()},
                              {"Premium", "Annual Premium", "Premium", "Premium", QMetaType::fromType<Money>()},
                              {"Sum Assured", "Sum Assured", "SumAssured", "SumAssured", QMetaType::fromType<Money>()},
                              {"Date Of Comm.", "Date Of Comm.", "Commencement Date", "DOC", QMetaType::fromType<QDate>()},
                              {"Annual Income", "Annual Income", "AnnualIncome", "AnnualIncome", QMetaType::fromType<Money>()}};

// Commencement Date gives CommencementDateStart and CommencementDateEnd. The screen and Filter
// both take the names from here, so they agree.
QString FieldOf(const Criterion& criterion, const char* end) { return QString(criterion.name).remove(' ') + end; }

// Values that cannot be compared come out as Unordered, and so count as not less.
bool IsLess(const QVariant& one, const QVariant& other) { return QVariant::compare(one, other) == QPartialOrdering::Less; }

// Without a value, "at least" and "at most" let everybody pass. The older someone is, the earlier he was born.
void Filter(std::vector<Row>& holders, Row settings, const Criterion& criterion)
{
    const QString condition = settings.Text("condition"), startField = FieldOf(criterion, "Start"), endField = FieldOf(criterion, "End");
    QVariant least = settings.Value(startField), most;
    // Only "between" insists on its values, and on both of them.
    if (condition == "B") {
        most = settings.Value(endField);
        Refuse(least.isNull(), criterion.name + " not entered", startField);
        Refuse(most.isNull(), "End " + criterion.name + " not entered", endField);
    }
    // For "at most" the figure was entered in the start field, so it becomes the upper limit and
    // the lower one is left null.
    if (condition == "L") std::swap(least, most);
    // Ages from 30 to 40 become births from 40 years ago to 30 years ago. Both dates are worked
    // out before either is assigned, as each limit is made from the other.
    if (criterion.name == "Age") {
        const auto born = [](const QVariant& age) { return age.isNull() ? QVariant() : Today().addYears(-age.toInt()); };
        std::tie(least, most) = std::pair(born(most), born(least));
    }
    // Both limits are inclusive: a value equal to one of them stays. A holder without a value is
    // dropped as soon as there is a limit.
    std::erase_if(holders, [&](Row holder) {
        const QVariant& value = holder.Value(criterion.column);
        if (value.isNull()) return !least.isNull() || !most.isNull();
        return (!least.isNull() && IsLess(value, least)) || (!most.isNull() && IsLess(most, value));
    });
}

// What they have by all their policies today.
void AddPolicies(const std::vector<Row>& holders)
{
    Query query;
    // One query fetches the policies of all holders, grouped by holder, so the loop below needs no
    // further queries.
    const auto policies = RowsBy(OnTermsInForce(query.Rows("select " + PolicyColumns() + ", " + RiderSums() + FromPolicy())), "HolderInternalNo");
    for (const Row& holder : holders) {
        // These start afresh for each holder and are written even if no policy was found. A null
        // QDate is less than a valid one, so the first valid DOC replaces it. Premiums are brought
        // to a full year by their Mode first, as policies paid in different modes could not be
        // added up otherwise.
        Money sum, premium;
        QDate last;
        for (const Row& policy : policies.value(holder.Int("MemberInternalNo"))) {
            sum += policy.Amount("SumAssured");
            premium += GetAnnualisedAmount(policy.Text("Mode"), policy.Amount("NextPremium"));
            last = std::max(last, policy.Date("DOC"));
        }
        holder["SumAssured"] = sum;
        holder["Premium"] = premium;
        holder["DOC"] = last;
    }
}

Report Make(Row settings)
{
    Query query;
    query.Where("m.MemberInternalNo in (select HolderInternalNo from PolicyProposal)").Where("m.MemberInternalNo not in " + peopleWhoDied);
    // The three null columns are places for AddPolicies to fill. The order by name also matters
    // later, for holders with equal figures.
    auto holders = query.Rows("select m.MemberInternalNo, m.Name, m.PrintName, m.AnnualIncome, null as SumAssured, null as Premium, null as DOC, " +
                              BirthDateForAges("m") + " as HolderBorn, " + AddressColumns("Home", "Family") + " from Member as m" + JoinAddresses() +
                              "{where} order by m.Name, m.MemberInternalNo");
    AddPolicies(holders);
    // The order "Name" matches no criterion, so the holders then stay unfiltered and in the order
    // of the query.
    if (const auto criterion = std::ranges::find(criteria, settings.Text("order"), &Criterion::name); criterion != std::end(criteria)) {
        Filter(holders, settings, *criterion);
        const auto value = [&](Row holder) { return holder.Value(criterion->column); };
        // Holders without a value come first, the others in ascending order; of two nulls neither
        // is less, as a sort requires. By Age it is the birth date that ascends, so the oldest
        // stand first.
        std::ranges::stable_sort(
            holders, [](const QVariant& one, const QVariant& other) { return !other.isNull() && (one.isNull() || IsLess(one, other)); }, value);
    }

    const auto name = [withAddress = settings.Bit("address")](Row holder) {
        Cell cell(holder.Text("PrintName"));
        cell.bold = true;
        if (withAddress) cell.under = FormatAddressLines(holder, "Family").join(", ");
        return cell;
    };
    const auto age = [](Row holder) { return holder.Has("HolderBorn") ? Cell(GetAgeOnDate(true, holder.Date("HolderBorn"), Today())) : Cell(); };
    Report report = ListReport("Prospective Client List", Portrait,
                               {MakeTable<Row>(holders, {{"Holder Name", name},
                                                         {"Sum Assured", Of("SumAssured")},
                                                         {"Premium p.a.", Of("Premium")},
                                                         {"Last DOC", Of("DOC")},
                                                         {"Annual Income", Of("AnnualIncome"), paiseOrBlank},
                                                         {"Age", age}})});
    // The list may stand there for long, while numbers are put right.
    report.recipients = [listed = KeysOf(holders, "MemberInternalNo")] {
        // The people are fixed by the keys copied when the report was made, but their numbers are
        // read at each call. Those without a mobile number are left out.
        Query people;
        people.Where("m.MemberInternalNo in (:listed)", {{"listed", listed}});
        QVariantList recipients;
        for (const Row& person : people.Rows("select m.MemberInternalNo, m.Name as HolderName, " + MobileOfMember() +
                                             " as MobileNo from Member as m" + JoinAddresses() + "{where} order by m.Name, m.MemberInternalNo"))
            if (person.Has("MobileNo"))
                recipients << QVariantMap{{"MemberInternalNo", person.Value("MemberInternalNo")},
                                          {"HolderName", person.Value("HolderName")},
                                          {"MobileNo", person.Value("MobileNo")}};
        return recipients;
    };
    return report;
}

}

Entity ProspectiveClientList()
{
    Codes orders{{"Holder Name", "Name"}};
    const Codes conditions{{"Greater than or Equal to", "G"}, {"Less than or Equal to", "L"}, {"Between", "B"}};
    Fields condition{{"Condition", "condition", conditions, Start{"G"}, If{[](Row settings) { return settings.Text("order") != "Name"; }}}};
    for (const Criterion& criterion : criteria) {
        orders.push_back({criterion.order, criterion.name});
        // Capturing by reference works because criteria lives as long as the program; a local copy
        // of the criterion would be gone when the screen asks.
        const auto isChosen = [&criterion](Row settings) { return settings.Text("order") == criterion.name; };
        // A null that still has a type: the field gets its kind from it, and Filter sees it as not
        // entered.
        const Start empty{QVariant(criterion.type)};
        condition.push_back({criterion.caption, FieldOf(criterion, "Start"), empty, Wide, If{isChosen, true}});
        condition.push_back({"To :", FieldOf(criterion, "End"), empty, Wide,
                             If{[isChosen](Row settings) { return isChosen(settings) && settings.Text("condition") == "B"; }, true}});
    }
    return {.name = "Prospective Client List",
            .pages = {{"Main",
                       {{"Sorting Order", "order", orders, Radio, Start{"Name"}}, {"", "", condition}, {"Show Address", "address", Start{true}}}}},
            .list = {.buttons = {{"&SMS", [](Row, Screens& screens) { screens.Show("ImmediateSMS"); }, "sms"}}},
            .report = Make};
}

}
