#include "core/MemberAddresses.h"
#include "core/NextPremium.h"
#include "core/People.h"
#include "platform/data/Dates.h"
#include "platform/entity/Screens.h"
#include "platform/system/Today.h"
#include "reports/clients/Reports.h"
#include "reports/common/Address.h"
#include "reports/common/Columns.h"

using namespace entity;

// The holders who may need more insurance, filtered and sorted by one figure.
namespace reports {
namespace {

// Its name is the code of its order, and the beginning of the names of its two fields.
struct Criterion {
    QString order, caption, name, column;
    QMetaType type;
};
const Criterion criteria[] = {{"Age", "Age", "Age", BirthDateForAges("m"), QMetaType::fromType<int>()},
                              {"Premium", "Annual Premium", "Premium", "held.Premium", QMetaType::fromType<Money>()},
                              {"Sum Assured", "Sum Assured", "SumAssured", "held.SumAssured", QMetaType::fromType<Money>()},
                              {"Date Of Comm.", "Date Of Comm.", "Commencement Date", "held.DOC", QMetaType::fromType<QDate>()},
                              {"Annual Income", "Annual Income", "AnnualIncome", "m.AnnualIncome", QMetaType::fromType<Money>()}};

QString FieldOf(const Criterion& criterion, const char* end) { return QString(criterion.name).remove(' ') + end; }

// Without a value, "at least" and "at most" let everybody pass. The older someone is, the earlier he was born.
void Filter(Query& query, Row settings, const Criterion& criterion)
{
    const QString condition = settings.Text("condition"), startField = FieldOf(criterion, "Start"), endField = FieldOf(criterion, "End");
    QVariant least = settings.Value(startField), most;
    if (condition == "B") {
        most = settings.Value(endField);
        Refuse(least.isNull(), criterion.name + " not entered", startField);
        Refuse(most.isNull(), "End " + criterion.name + " not entered", endField);
    }
    if (condition == "L") std::swap(least, most);
    if (criterion.name == "Age") {
        const auto born = [](const QVariant& age) { return age.isNull() ? QVariant() : Today().addYears(-age.toInt()); };
        std::tie(least, most) = std::pair(born(most), born(least));
    }
    if (!least.isNull()) query.Where(criterion.column + " >= :least", {{"least", least}});
    if (!most.isNull()) query.Where(criterion.column + " <= :most", {{"most", most}});
}

Report Make(Row settings)
{
    Query query;
    const auto criterion = std::ranges::find(criteria, settings.Text("order"), &Criterion::name);
    const bool filters = criterion != std::end(criteria);
    if (filters) Filter(query, settings, *criterion);
    query.Where("m.MemberInternalNo not in " + peopleWhoDied);
    const auto holders = query.Rows(
        R"(select m.MemberInternalNo, m.Name, m.PrintName, m.AnnualIncome, held.SumAssured, held.Premium, held.DOC, )" + BirthDateForAges("m") +
        " as HolderBorn, " + AddressColumns("Home", "Family") + R"(
        from (select p.HolderInternalNo, sum(p.SumAssured) as SumAssured, max(t.Date) as DOC, sum(()" +
        nextPremium + R"() * case when p.Mode in ('M', 'E', 'S') then 12 when p.Mode = 'Q' then 4 when p.Mode = 'H' then 2 else 1 end) as Premium
            from PolicyProposal as p join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
            group by p.HolderInternalNo) as held
        join Member as m on m.MemberInternalNo = held.HolderInternalNo)" +
        JoinAddresses() + "{where} order by " + (filters ? criterion->column + " nulls first, " : QString()) + "m.Name, m.MemberInternalNo");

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
        const auto isChosen = [&criterion](Row settings) { return settings.Text("order") == criterion.name; };
        const Start empty{QVariant(criterion.type)};
        condition.push_back({criterion.caption, FieldOf(criterion, "Start"), empty, Wide, If{isChosen, true}});
        condition.push_back({"To :", FieldOf(criterion, "End"), empty, Wide,
                             If{[isChosen](Row settings) { return isChosen(settings) && settings.Text("condition") == "B"; }, true}});
    }
    return {.name = "Prospective Client List",
            .caption = "Prospective Client List",
            .pages = {{"Main",
                       {{"Sorting Order", "order", orders, Radio, Start{"Name"}}, {"", "", condition}, {"Show Address", "address", Start{true}}}}},
            .list = {.buttons = {{"&SMS", [](Row, Screens& screens) { screens.Show("ImmediateSMS"); }, "sms"}}},
            .report = Make};
}

}
