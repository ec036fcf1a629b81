/*
 * Turns the address fields of a row into lines of text. AddressColumns selects the fields under a
 * prefix, and the formatting functions read them back by the same prefix through Parts, so both
 * sides must be given the same one. Parts that are empty vanish together with their separators and
 * headings. AddressBook stands apart and lists names with e-mail addresses.
 */
#include "reports/common/Address.h"
#include "core/MemberAddresses.h"

namespace reports {
namespace {
struct Parts {
    Row row;
    QString prefix;
    // Trimming makes a field of mere spaces count as empty, so Filled drops it.
    QString operator()(const char* name) const { return row.Text(prefix + name).trimmed(); }
};

QStringList Filled(QStringList texts)
{
    // Removes empty strings as well as null ones, because Qt compares the two as equal.
    texts.removeAll(QString());
    return texts;
}
// Leaves out empty parts before joining: "A", "" and "C" give "A, C", not "A, , C".
QString Join(const QString& between, const QStringList& texts) { return Filled(texts).join(between); }
QString Headed(const QString& head, const QString& text) { return text.isEmpty() ? text : head + text; }
}

QString AddressColumns(const QString& table, const QString& prefix)
{
    QStringList columns;
    for (const char* name : {"Add1", "Add2", "Add3", "City", "District", "State", "Zip", "Fax"})
        columns << table + '.' + name + " as " + prefix + name;
    // For this table the telephones and the mobile number come from expressions of the member, not
    // from the address's own columns. The prefix is the same, so the readers see no difference.
    if (table == "Letter") return columns.join(", ") + ", " + ChosenPhones(prefix) + ", " + MobileOfMember() + " as " + prefix + "Cellular";
    for (const char* name : {"Phone1", "Phone2", "Cellular"}) columns << table + '.' + name + " as " + prefix + name;
    return columns.join(", ");
}

QStringList AddressLines(Row row, const QString& prefix, bool withPhones)
{
    const Parts of{row, prefix};
    // A city and district that differ only in case are printed once: "Surat" and "SURAT" give
    // "Surat".
    const bool same = of("City").compare(of("District"), Qt::CaseInsensitive) == 0;
    const QString town = Join(" ", {of("City"), same ? "" : of("District")});
    const QString phones = Join("  ", {Headed("Tel: ", Join(" ", {of("Phone1"), of("Phone2")})), Headed("Fax : ", of("Fax"))});
    // The zip code follows the town on its line; without a town it stands alone and gets a
    // heading.
    return Filled({of("Add1"), Join(" ", {of("Add2"), of("Add3")}), town.isEmpty() ? Headed("Zip: ", of("Zip")) : Join(" ", {town, of("Zip")}),
                   withPhones ? phones : ""});
}

QStringList FormatAddressLines(Row row, const QString& prefix)
{
    const Parts of{row, prefix};
    // The separator brings the second heading: 111 and 222 give "Tel1 : 111, Tel2 : 222". Without
    // a second number it falls away.
    return Filled({Join(", ", {of("Add1"), of("Add2"), of("Add3")}), Join("-", {Join(", ", {of("City"), of("District")}), of("Zip")}),
                   Headed("Tel1 : ", Join(", Tel2 : ", {of("Phone1"), of("Phone2")}))});
}

QStringList FormatDataSetAddress(Row row, const QString& prefix)
{
    const Parts of{row, prefix};
    QStringList lines{of("Add1"), of("Add2"), of("Add3"), of("City"), Join("-", {Join(", ", {of("District"), of("State")}), of("Zip")})};
    if (!of("Phone1").isEmpty()) lines << "Tel : " + of("Phone1");
    lines.back() = Join(", ", {lines.back(), of("Phone2")});
    return Filled(lines << Headed("Mob : ", of("Cellular")));
}

Codes AddressBook(Database& db)
{
    // The union drops repeated pairs, so one name with one e-mail address appears once. A member
    // is taken only with a client or prospect record.
    QSqlQuery people = db.Run("select Name, Email from (select g.AgencyName as Name, a.Email from Agency as g "
                              "join Address as a on a.AddressInternalNo = g.AddressInternalNo union select m.Name, " +
                              EmailOfMember() + " from Member as m" + JoinAddresses() +
                              "where c.MemberInternalNo is not null or Prospect.ProspectiveClientInternalNo is not null) as people "
                              "order by lower(Name), Email nulls first");
    Codes book;
    while (people.next()) book.push_back({people.value(0).toString(), people.value(1).toString()});
    return book;
}

}
