/*
 * Lists either the branches or the doctors, from one screen of settings. The setting list picks
 * Branches or Doctors; each queries its rows, blanks the fields that should not print, and only
 * then makes the table, because the column functions read the rows as they stand. WithAddress and
 * Phones make the columns that both lists need. CanShowAddress governs both the address box and
 * the clearing of its tick.
 */
#include "reports/clients/Reports.h"
#include "reports/common/Address.h"
#include "reports/common/Columns.h"

using namespace entity;

namespace reports {
namespace {

Column<Row> Phones(const QString& caption, const ColumnNames& columns)
{
    // Fields without a number are skipped, so no stray commas appear. The column names are
    // captured by value, as the function runs after Phones has returned.
    return {caption, [columns](Row row) {
                QStringList numbers;
                for (const char* column : columns)
                    if (row.Has(column)) numbers << row.Text(column);
                return numbers.join(", ");
            }};
}

// A name, with the office's address below it if the settings ask for addresses. Only a branch's address names the state.
Column<Row> WithAddress(const QString& caption, const char* name, Row settings)
{
    // The settings are read once, when the column is made. The name is kept as a bare pointer, so
    // pass a text that outlives the report, such as a literal.
    return {caption, [name, shown = settings.Bit("address"), isBranch = settings.Text("list") == "B"](Row row) {
                Cell cell(row.Text(name));
                cell.bold = shown;
                QStringList address = AddressLines(row, "Office", false);
                if (isBranch && row.Has("OfficeState")) address << row.Text("OfficeState");
                if (shown) cell.under = address.join(", ");
                return cell;
            }};
}

Report Branches(Row settings)
{
    // The left join keeps a branch that has no address; its Office fields are then null.
    Query query;
    auto branches = query.Rows("select b.BranchNo, b.Manager, b.Phone3, b.Division, " + AddressColumns("o", "Office") +
                               " from Branch as b left join Address as o on o.AddressInternalNo = b.AddressInternalNo order by b.BranchNo");
    for (Row& branch : branches)    // Further numbers only stand behind the first one.
        if (!branch.Has("OfficePhone1")) branch["OfficePhone2"] = branch["Phone3"] = QVariant();
    return ListReport("List of Branches", Portrait,
                      {MakeTable<Row>(branches, {WithAddress("Branch No", "BranchNo", settings),
                                                 {"Manager", Of("Manager")},
                                                 {"Division", Of("Division")},
                                                 Phones("Phone", {"OfficePhone1", "OfficePhone2", "Phone3"})})});
}

Report Doctors(Row settings)
{
    const bool byArea = settings.Text("order") == "A";
    Query query;
    // The office's fields carry the prefix Office, while those of the residence are plain Phone1
    // and Phone2; the columns below rely on these names. Doctors lacking either address are still
    // listed, and by area those without a city come first.
    auto doctors = query.Rows("select d.*, r.Phone1, r.Phone2, " + AddressColumns("o", "Office") + R"( from Doctor as d
        left join Address as o on o.AddressInternalNo = d.OfficeAddressInternalNo left join Address as r on r.AddressInternalNo = d.ResidenceAddressInternalNo
        order by )" + (byArea ? "o.City nulls first, d.Name" : "d.Name"));
    for (Row& doctor : doctors)
        if (doctor.Has("OfficeDistrict")) doctor["OfficeZip"] = QVariant();    // The district tells where he is.
    std::vector<Column<Row>> columns{WithAddress("Doctor Name", "Name", settings),
                                     {"Specialist Of", Of("SpecialistOf")},
                                     {"Limit", Of("Limit"), paiseOrBlank},
                                     Phones("Phone (Clinic)", {"OfficePhone1", "OfficePhone2"}),
                                     Phones("Phone (Resi)", {"Phone1", "Phone2"})};
    // The query has already put the doctors of one city together, so the city can lead the row.
    if (byArea) columns.insert(columns.begin(), Column<Row>{"Area", Of("OfficeCity")}.Once());
    return ListReport("List of Doctors", Portrait, {MakeTable<Row>(doctors, columns)});
}

// Just one choice rules the address out: branches with the order A.
bool CanShowAddress(Row settings) { return settings.Text("list") == "D" || settings.Text("order") == "N"; }

}

Entity DoctorAndBranchList()
{
    // WithAddress looks at the tick alone, so one left from an earlier choice would still print
    // addresses.
    const auto untick = [](Row settings) {
        if (!CanShowAddress(settings)) settings["address"] = false;
    };
    return {.name = "Doctor / Branch   List",
            .rules = {{{"list", "order"}, untick}},
            .pages = {{"Main",
                       {{"Report", "list", Codes{{"List of Branches", "B"}, {"List of Doctors", "D"}}, Radio, Start{"B"}},
                        Orders({{"Name Wise", "N"}, {"Area  Wise", "A"}}),
                        {"", ""},
                        {"Show Address", "address", Start{true}, If{CanShowAddress}}}}},
            .report = [](Row settings) { return settings.Text("list") == "B" ? Branches(settings) : Doctors(settings); }};
}

}
