#include "communication/sms/SmsScreens.h"
#include "core/MemberAddresses.h"
#include "core/People.h"
#include "ledger/Deletes.h"
#include "platform/data/CheckedSql.h"
#include "platform/entity/TickAll.h"
#include "platform/system/Ask.h"

using namespace entity;

namespace sms {
namespace {
// A client's own number stands in his office address. Where it lacks, that of his home serves, and at last that of his permanent address.
const auto clientsAndProspects =
    "select member.name, prospectiveClient.cellular, prospectiveClient.email, member.memberInternalNo from member join prospectiveClient On "
    "Member.MemberInternalNo = prospectiveClient.ProspectiveClientInternalNo Union select member.name, coalesce(nullif(office.cellular, ''), "
    "nullif(home.cellular, ''), permanent.cellular) as cellular, coalesce(nullif(office.email, ''), nullif(home.email, ''), permanent.email) as "
    "email, member.memberInternalNo from member join Client On Member.MemberInternalNo = Client.MemberInternalNo join address office on "
    "client.OfficeAddressInternalNo = office.AddressInternalNo left join family on member.FamilyInternalNo = family.FamilyInternalNo left join "
    "address home on family.AddressInternalNo = home.AddressInternalNo left join address permanent on client.PermanentAddressInternalNo = "
    "permanent.AddressInternalNo";

QSet<int> LeftOut(Row list)
{
    const auto [table, key] = ExclusionsOf(list.Text("Name"));
    QSet<int> leftOut;
    for (const Row& line : list.Lines(table).Rows()) leftOut << line.Int(key);
    return leftOut;
}

// A query that doesn't run leaves the grid empty, so that it can be put right.
void ShowMembers(Row list, const QSet<int>& leftOut = {})
{
    list["SelectAll"] = leftOut.isEmpty();
    try {
        FillRecipients(list.Lines("Members"), list, leftOut);
    } catch (const DatabaseError& error) {
        ask->Say(error.message, Ask::Error);
    }
}

void KeepExclusions(Row list)
{
    try {
        RunCheckedSql(list.In().Base(), list.Text("Query"));
    } catch (const DatabaseError& error) {
        Refuse(true, error.message, "Query");
    }
    QSet<int> unticked;
    for (const Row& member : list.Lines("Members").Rows())
        if (!member.Bit("Select") && member.Has("MemberInternalNo")) unticked << member.Int("MemberInternalNo");
    const auto [table, key] = ExclusionsOf(list.Text("Name"));
    RecordSet& lines = list.Lines(table);
    for (const Row& line : lines.Rows())
        if (!unticked.remove(line.Int(key))) lines.Remove(line);
    for (const int one : unticked) lines.Add()[key] = one;
}

void Remove(Database& db, const QVariant& key)
{
    Refuse(!db.Int("select AllowChange from EmailSMSQuery where EmailSMSInternalNo = :key", {{"key", key}}),
           "A system defined list cannot be deleted");
    ledger::spdEmailSMSMember(db, key);
}
}

namespace {
// A wish for a family goes to somebody else once the one has died after whom it is called. Where nobody lives, there is none.
void LeaveOutTheDead(Database& db, std::vector<NamedValues>& rows, bool areFamilies)
{
    QHash<int, QString> others;    // to whom the wish goes in place of the one in the list; empty: nobody
    QSqlQuery found = db.Run(areFamilies ? "select f.FamilyInternalNo, f.PrintName, " + familyAddressee + " from Family as f"
                                         : "select MemberInternalNo, Name, null as Addressee from Member where DiedOn is not null");
    while (found.next())
        if (found.value(1) != found.value(2)) others[found.value(0).toInt()] = found.value(2).toString();
    std::erase_if(rows, [&](NamedValues& row) {
        const auto other = others.constFind(row.Int("MemberInternalNo"));
        if (other == others.cend()) return false;
        row.Set("Name", *other);
        return other->isEmpty();
    });
}

// Older books keep the record that a client had as a prospect. A number that stands only there may be another's by now. One that is still his gives
// him no second line, and no place among the prospects. Who has no other number keeps it.
void LeaveOutFormerProspects(Database& db, std::vector<NamedValues>& rows, bool areProspects)
{
    struct Record {
        QString number;
        bool isHis;
        int lines;
    };
    QHash<int, Record> former;
    QSqlQuery found = db.Run("select m.MemberInternalNo, p.Cellular, coalesce(p.Cellular, '') in ('', coalesce(Office.Cellular, ''), "
                             "coalesce(Home.Cellular, ''), coalesce(Permanent.Cellular, '')) from ProspectiveClient as p join Member as m "
                             "on m.MemberInternalNo = p.ProspectiveClientInternalNo" +
                             JoinAddresses() + "where c.MemberInternalNo is not null and " + MobileOfMember() + " <> ''");
    while (found.next()) former[found.value(0).toInt()] = {found.value(1).toString(), !areProspects && found.value(2).toBool(), 0};
    for (const NamedValues& row : rows)
        if (const auto record = former.find(row.Int("MemberInternalNo")); record != former.end()) ++record->lines;
    std::erase_if(rows, [&](const NamedValues& row) {
        const auto record = former.find(row.Int("MemberInternalNo"));
        return record != former.end() && row.Text("Cellular") == record->number && (!record->isHis || record->lines-- > 1);
    });
}

// The families by the keys of such a list: two people, or two families, may bear one name.
QHash<int, QString> FamiliesOf(Database& db, bool areFamilies)
{
    QHash<int, QString> families;
    for (QSqlQuery row = db.Run(areFamilies ? "select f.FamilyInternalNo, " + familyInTree + " from Family as f"
                                            : "select m.MemberInternalNo, " + familyInTree +
                                                  " from Member as m join Family as f on f.FamilyInternalNo = m.FamilyInternalNo");
         row.next();)
        families[row.value(0).toInt()] = row.value(1).toString();
    return families;
}
}

void FillRecipients(RecordSet& grid, Row list, const QSet<int>& leftOut)
{
    grid.Open();
    CheckedRows found = RunCheckedSql(grid.Base(), list.Text("Query"));
    for (const char* column : {"name", "cellular", "memberInternalNo"})
        Refuse(!found.columns.contains(column, Qt::CaseInsensitive), "The query must give name, cellular, email and memberInternalNo");
    const bool areFamilies = list.Text("Name") == allFamilies;
    LeaveOutTheDead(grid.Base(), found.rows, areFamilies);
    if (!areFamilies) LeaveOutFormerProspects(grid.Base(), found.rows, list.Text("Name") == allProspects);
    const QHash<int, QString> families = FamiliesOf(grid.Base(), areFamilies);
    std::vector<QVariantList> rows;
    for (const NamedValues& row : found.rows)
        rows.push_back({!leftOut.contains(row.Int("MemberInternalNo")), row.Value("Name"), families.value(row.Int("MemberInternalNo")),
                        row.Value("Cellular"), row.Value("Email"), row.Value("MemberInternalNo")});
    // The key makes one order of namesakes, in which the engines may give them in either.
    std::ranges::stable_sort(rows, {}, [](const QVariantList& row) { return std::pair(row[1].toString().toLower(), row.last().toInt()); });
    grid.Append({"Select", "Name", "Family", "Cellular", "Email", "MemberInternalNo"}, rows);
}

Rule SelectAllRule(const QString& box, const QString& grid)
{
    return {{box, grid}, [=](Row row) {
                std::vector<Row> lines = row.Lines(grid).Rows();
                std::erase_if(lines, [](Row line) { return line.Bit("IsFilteredOut"); });
                if (row.Woke(box))
                    TickAll(row, box, lines, "Select");
                else if (!lines.empty())
                    row[box] = std::ranges::all_of(lines, [](Row line) { return line.Bit("Select"); });
            }};
}

Entity EmailSMSMember()
{
    const If own{[](Row list) { return list.Bit("AllowChange"); }};
    return {.name = "EmailSMSMember",
            .caption = "Email & SMS Member",
            .tables = {{.name = "EmailSMSQuery", .extra = {{"SelectAll", Type::Bit}, {"EnableFilter", Type::Bit}}},
                       {"EmailSMSExcludeMember"},
                       {"EmailSMSExcludeFamily"}},
            .newRow = [](Row list) { list["Query"] = clientsAndProspects; },
            .check = KeepExclusions,
            .rules = {SelectAllRule("SelectAll", "Members"),
                      {{"Query"}, [](Row list) { ShowMembers(list, list.Woke("Query") ? QSet<int>() : LeftOut(list)); }}},
            .remove = Remove,
            .pages = {{"Main",
                       {{"Name :", "Name", OwnName, Wide, own},
                        {"By default the below query will show list of clients and prospective clients. However you can change this query to "
                         "retrieve your own desired result.",
                         "", Wide},
                        {"Query :", "Query", Memo, own},
                        {"Refresh List", "", Press{[](Row list, Screens&) { ShowMembers(list); }}},
                        {"Select All", "SelectAll"},
                        {"Enable Filter", "EnableFilter", Start{false}},
                        {"", "Members", Ticks,
                         Fields{{"Select", "Select", Start{true}},
                                {"Name", "Name", ReadOnly},
                                {"Family", "Family", ReadOnly},
                                {"Mobile", "Cellular", ReadOnly},
                                {"Email", "Email", ReadOnly},
                                {"", "MemberInternalNo", Hidden},
                                {"", "IsFilteredOut", Hidden, Start{false}}}}}}},
            .list = {.caption = "Email and SMS Member ",
                     .sql = "select EmailSMSInternalNo, Name, AllowChange from EmailSMSQuery order by Name",
                     .columns = {{"Name", "Name", Translated}, {"Type", "AllowChange", Codes{{"User Defined", true}, {"System Defined", false}}}},
                     .question = "Do you Really want to delete this record"}};
}

}
