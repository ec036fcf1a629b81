/*
 * Turns a list of people into a table, whichever report has read them. It first looks at which
 * mobile and telephone columns the rows have, then builds the columns and hands both to MakeTable.
 * Values are found by column name, so the reports must keep to the names used here.
 */
#include "reports/clients/AddressTable.h"
#include "platform/print/Table.h"
#include "platform/system/CleanText.h"

namespace reports {

print::Block AddressTable(const std::vector<Row>& people)
{
    // Tells whether the query read such a column at all, which differs from report to report.
    const auto has = [](const Row& person, const char* name) { return person.In().ColumnIndex(name) >= 0; };
    // The first row decides for the whole list; an empty list takes Cellular.
    const char* const mobile = !people.empty() && has(people[0], "Mobile") ? "Mobile" : "Cellular";
    // A diary has the numbers of home and office, whichever the address is.
    const bool byPlace = std::ranges::all_of(people, [&](const Row& person) { return has(person, "RPhone1"); });
    // A single row without RPhone1 brings Phone1 and Phone2 back for everyone. An empty list
    // counts as a diary, since all_of holds when there is nothing to test.
    const QStringList leftOut = byPlace ? QStringList{"Phone1", "Phone2"} : QStringList{"RPhone1", "RPhone2", "OPhone1", "OPhone2"};
    std::vector<print::Column<Row>> columns{{"Name", [](const Row& person) { return WithoutNumber(person.Text("Name").trimmed()); }}};
    for (const auto& [caption, name] : {std::pair("Address 1", "Add1"),
                                        {"Address 2", "Add2"},
                                        {"Address 3", "Add3"},
                                        {"City", "City"},
                                        {"District", "District"},
                                        {"State", "State"},
                                        {"Pin", "Zip"},
                                        {"Telephone", "Phone1"},
                                        {"Telephone 2", "Phone2"},
                                        {"Residence", "RPhone1"},
                                        {"Residence 2", "RPhone2"},
                                        {"Office", "OPhone1"},
                                        {"Office 2", "OPhone2"},
                                        {"Fax", "Fax"},
                                        {"Pager", "Pager"},
                                        {"Mobile", mobile},
                                        {"E-mail", "Email"}})
        if (!leftOut.contains(name))
            columns.push_back({caption, [has, name](const Row& person) { return has(person, name) ? person.Text(name).trimmed() : QString(); }});
    return print::MakeTable<Row>(people, print::Filled(people, columns));
}

}
