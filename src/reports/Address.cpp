/*
 * Prepares addresses for reports: columns for a query, lines for a letter, and a list of names
 * with e-mail addresses. AddressColumns and AddressLines must be given the same prefix, since one
 * writes the aliases that the other reads. AddressBook stands apart with a query of its own.
 */
#include "reports/Address.h"

namespace reports {

QString AddressColumns(const QString& table, const QString& prefix)
{
    QStringList columns;
    for (const char* name : {"Add1", "Add2", "Add3", "City", "District", "Zip", "Phone1", "Phone2", "Fax"})
        columns << table + '.' + name + " as " + prefix + name;
    return columns.join(", ");
}

QStringList AddressLines(Row row, const QString& prefix, bool withPhones)
{
    const auto join = [&](std::initializer_list<const char*> names) {
        QStringList parts;
        for (const char* name : names)
            if (const QString part = row.Text(prefix + name).trimmed(); !part.isEmpty()) parts << part;
        return parts.join(' ');
    };
    // City "Pune" with district "PUNE" prints once, as "Pune". Two empty values also count as the
    // same and give an empty town.
    const bool same = row.Text(prefix + "City").compare(row.Text(prefix + "District"), Qt::CaseInsensitive) == 0;
    const QString town = same ? join({"City"}) : join({"City", "District"}), zip = join({"Zip"}), phones = join({"Phone1", "Phone2"}),
                  fax = join({"Fax"});
    // A zip follows its town, as in "Pune 411001"; only without a town does it get the label.
    QStringList lines{join({"Add1"}), join({"Add2", "Add3"}), town.isEmpty() && !zip.isEmpty() ? "Zip: " + zip : (town + ' ' + zip).trimmed()};
    if (withPhones) lines << ((phones.isEmpty() ? "" : "Tel: " + phones) + (fax.isEmpty() ? "" : "  Fax : " + fax)).trimmed();
    // A null string equals an empty one in Qt, so this drops all blank lines.
    lines.removeAll(QString());
    return lines;
}

Codes AddressBook(Database& db)
{
    // A plain union merges equal pairs of name and e-mail, while a name with two addresses keeps
    // both.
    QSqlQuery people = db.Run(R"(select Name, Email from (
        select g.AgencyName as Name, a.Email from Agency as g join Address as a on a.AddressInternalNo = g.AddressInternalNo
        union select m.Name, a.Email from Member as m join Client as c on c.MemberInternalNo = m.MemberInternalNo
            join Address as a on a.AddressInternalNo = c.OfficeAddressInternalNo
        union select m.Name, p.Email from Member as m join ProspectiveClient as p on p.ProspectiveClientInternalNo = m.MemberInternalNo
        ) as people order by lower(Name), Email nulls first)");
    Codes book;
    while (people.next()) book.push_back({people.value(0).toString(), people.value(1).toString()});
    return book;
}

}
