/*
 * Builds an address book of clients and prospective clients, either as a mail list of address
 * blocks or as a diary. Make reads clients by one query and prospects by another, puts both into
 * one list and sorts it by name. The rows then go to Diary, or through MailEntry onto three
 * tracks, with AddressTable as the tabular form. Rows are read by column name, so the queries
 * behind one layout must agree on their names.
 */
#include "core/MemberAddresses.h"
#include "core/People.h"
#include "reports/clients/AddressTable.h"
#include "reports/clients/Diary.h"
#include "reports/clients/Reports.h"
#include "reports/common/Columns.h"

using namespace entity;

namespace reports {
namespace {

// The members m with their addresses.
QString Members() { return " from Member as m" + JoinAddresses(); }

// Gives the address columns of one alias with no comma at the end, so callers add their own. The
// letter address takes its telephones from ChosenPhones; another alias uses its own, so "l" ends
// in l.Phone1, l.Phone2.
QString Place(const QString& address)
{
    return QString("%1.Add1, %1.Add2, %1.Add3, %1.City, %1.District, %1.State, %1.Zip, %1.Fax, ").arg(address) +
           (address == "Letter" ? ChosenPhones() : address + ".Phone1, " + address + ".Phone2");
}

std::vector<Row> Prospects(Query& query)
{
    // The address is the one in the prospect's own record, and the left join keeps a prospect who
    // has none. The office numbers are given as empty texts so that these rows fit the diary as
    // well.
    return query.Rows("select m.Name, m.PrintName, " + Place("l") +
                      R"(, p.Cellular, p.Pager, p.Email, l.Phone1 as RPhone1, l.Phone2 as RPhone2, '' as OPhone1, '' as OPhone2
        from ProspectiveClient as p join Member as m on m.MemberInternalNo = p.ProspectiveClientInternalNo
        left join Address as l on l.AddressInternalNo = p.AddressInternalNo {where} order by m.MemberInternalNo)");
}

const QString lives = "m.MemberInternalNo not in " + peopleWhoDied;

// The mail list has only those who hold a policy, of the chosen agencies. A family stays in it as long as one of its members lives.
std::vector<Row> ToMail(Query& query, Row settings)
{
    // With every agency chosen the condition on agencies is dropped, so a policy without an agency
    // counts too.
    const bool all = settings.Text("agencies") == everything;
    query.Where("m.MemberInternalNo in (select HolderInternalNo from PolicyProposal" + QString(all ? ")" : " where AgencyInternalNo in (:agencies))"),
                all ? Values() : Values{{"agencies", Ticked(settings, "agencies")}});
    // Serves alone and as the second half of the union below, which matches columns by position,
    // so both halves must keep the same order. In the union a lone member's key is made negative:
    // member 7 sorts as -7, apart from family 7.
    const QString own = "m.Name, m.PrintName, " + Place("Letter") + ", Letter.Pager, " + MobileOfMember() + " as Cellular, " + EmailOfMember() +
                        " as Email" + Members() + "{where}";
    if (!settings.Bit("familyOnly")) return query.Where(lives).Rows("select " + own + " order by m.MemberInternalNo");
    // The brackets keep this "or" apart from the conditions joined to it by "and". A dead holder
    // still passes while someone of his family lives, and "distinct" then folds the members of one
    // family into one row.
    query.Where('(' + lives + " or m.FamilyInternalNo in (select FamilyInternalNo from Member where MemberInternalNo not in " + peopleWhoDied + "))");
    // Who has no family stands for his own.
    return query.Rows("select distinct f.FamilyInternalNo, " + FamilyAddressee("Name") + " as Name, " + familyAddressee + " as PrintName, " +
                      Place("Home") + ", Home.Pager, Home.Cellular, Home.Email" + Members() +
                      "{where} and f.FamilyInternalNo is not null union all select -m.MemberInternalNo, " + own +
                      " and f.FamilyInternalNo is null order by 1");
}

std::vector<Row> ForDiary(Query& query)
{
    // No policy is asked for here, so the diary also takes clients who hold none. Home and office
    // numbers stand beside the telephones of the letter address.
    return query.Where(lives).Rows(
        "select m.Name, " + Place("Letter") + ", " + MobileOfMember() + " as Cellular, " + EmailOfMember() +
        " as Email, Office.Pager, Home.Phone1 as RPhone1, Home.Phone2 as RPhone2, Office.Phone1 as OPhone1, Office.Phone2 as OPhone2" + Members() +
        "{where} order by m.MemberInternalNo");
}

// The members to choose from are those whom the report can print. Namesakes are told apart by their families.
const QString choice = "select m.MemberInternalNo, m.Name || case when m.Name in (select Name from Member group by Name having count(*) > 1) "
                       "then coalesce('   ' || " +
                       familyInTree + R"(, '') else '' end as Name from Member as m
    left join Family as f on f.FamilyInternalNo = m.FamilyInternalNo
    where m.MemberInternalNo not in )" +
                       peopleWhoDied + " and ('P' in (:types) and m.MemberInternalNo in " + currentProspects +
                       " or 'C' in (:types) and m.MemberInternalNo not in " + currentProspects + R"( and ('D' in (:kind)
            or exists (select 1 from PolicyProposal as p where p.HolderInternalNo = m.MemberInternalNo
                and (p.AgencyInternalNo in (:agencies) or not exists (select 1 from Agency where AgencyInternalNo in (:agencies))))))
    order by m.Name, m.MemberInternalNo)";

// The row must have PrintName and the address columns. The diary's query reads no PrintName, and
// its rows do not come here.
Block MailEntry(Row person, int row)
{
    // Empty parts go before the joining, so a missing one leaves no double space.
    const auto line = [](QStringList parts) { return parts.removeAll(QString()), parts.join(' ').trimmed(); };
    const auto labelled = [](const char* label, const QString& text) { return text.isEmpty() ? text : label + text; };
    const auto of = [&](const char* column) { return person.Text(column); };
    // A district equal to the city is left out: City "Pune", District "Pune" and Zip "411001" give
    // "Pune 411001". Lines that stay empty are removed afterwards, so the entry closes up.
    QStringList lines{of("Add1"),
                      of("Add2"),
                      of("Add3"),
                      line({of("City"), of("District") == of("City") ? "" : of("District"), of("Zip")}),
                      of("State"),
                      line({labelled("Tel: ", line({of("Phone1"), of("Phone2")})), labelled("Fax : ", of("Fax"))}),
                      line({labelled("Pager : ", of("Pager")), labelled("Mob : ", of("Cellular"))}),
                      labelled("Email : ", of("Email"))};
    lines.removeAll(QString());
    return {.blocks = {{.text = of("PrintName"), .role = Role::Total, .listed = row}, {.text = lines.join('\n'), .role = Role::Data}},
            .height = 37,
            .space = 3};
}

Report Make(Row settings)
{
    const QVariantList types = Ticked(settings, "types");
    Refuse(types.isEmpty(), "No Record to display", "types");
    const bool isDiary = settings.Text("kind") == "D";
    Query clients(settings);
    isDiary ? clients.In("m.MemberInternalNo", "members") : clients.Only("m.MemberInternalNo", "members");
    // Copied after the members are chosen, so that choice holds for both queries, but before the
    // conditions meant for clients alone. Otherwise prospects would be shut out, or ToMail would
    // ask them for a policy.
    Query prospects = clients;
    prospects.Where(lives).Where("m.MemberInternalNo in " + currentProspects);
    clients.Where("Prospect.ProspectiveClientInternalNo is null");    // He stands there once, even if he holds a policy.

    std::vector<Row> people;
    if (types.contains("C")) people = isDiary ? ForDiary(clients) : ToMail(clients, settings);
    // Prospects are added after the clients, and the stable sort keeps that order among people of
    // the same name.
    if (types.contains("P")) std::ranges::copy(Prospects(prospects), std::back_inserter(people));
    // The queries give those of one name by their keys.
    std::ranges::stable_sort(people,
                             [](Row a, Row b) { return a.Text("Name").trimmed().compare(b.Text("Name").trimmed(), Qt::CaseInsensitive) < 0; });

    if (isDiary) return Diary(people, settings.Bit("address"));
    int row = 0;
    // Numbers the entries from 0 in the sorted order of people, the same order in which
    // AddressTable gets them.
    const auto entry = [&row](Row person) { return MailEntry(person, row++); };
    // The three tracks lie 63 apart. Without people the report gets no block at all.
    Report book = ListReport("Address Book", Portrait,
                             people.empty() ? Blocks() : Blocks{{.blocks = Worked(people, entry), .tracks = {4, 67, 130}, .space = 3}});
    book.list = {AddressTable(people)};
    return book;
}

}

Entity AddressBookReport()
{
    // Makes a condition that holds while "kind" has the given code. It keeps the bare pointer, so
    // pass it literals, as below.
    const auto of = [](const char* kind) { return If{[kind](Row settings) { return settings.Text("kind") == kind; }, true}; };
    Field agencies = AllAgencies();
    agencies.caption = "Select All Agency";
    return {.name = "Address Book",
            .pages = {{"Main",
                       {{"Type :", "types", Ticks, Codes{{"Client", "C"}, {"Prospective Client", "P"}}, Start{"C,P"}},
                        {"Report Type", "kind", Codes{{"Mail List", "M"}, {"Diary", "D"}}, Radio, Start{"M"}},
                        {"Print Family Address Only", "familyOnly", Start{true}, of("M")},
                        {"Print Address", "address", Start{true}, of("D")},
                        OnlyIf(of("M").holds, agencies)}},
                      {"Members", {{"Select All", "members", Tree{{choice}}, Start{everything}}}}},
            .report = Make};
}

}
