#include "import/analysis/Likeness.h"
#include "import/analysis/Matcher.h"
#include "import/analysis/Salutations.h"
#include "platform/data/Schema.h"
#include "platform/data/Show.h"
#include "platform/system/Today.h"

// The families and members that another program brings.
namespace importing {
namespace {
// R.K. SHARMA is RK Sharma. The vowel signs of Indian scripts belong to their letters, and so do the joiners that shape these.
QString PlainName(const QString& name)
{
    return CapitaliseWords(name)
        .removeIf([](QChar c) { return !c.isLetter() && !c.isMark() && !QStringView(u" '\u200C\u200D").contains(c); })
        .simplified()
        .left(nameLength);
}

// His salutation may stand in a column of its own, before his name or in both places.
Keywords::Salutation TakeName(const Keywords& keywords, const SourceRows& source, const QStringList& row, const char* field, QString& name)
{
    name = source.Text(row, field);
    const Keywords::Salutation before = keywords.CleanName(name);
    name = PlainName(name);
    const QString own = source.Text(row, "Desig");
    return {ShortSalutation(own.isEmpty() ? before.written : own), keywords.SexOf(own) + before.sex};
}

// Tells namesakes apart. The name must keep its length, by which it is found again in the database.
QString WithCode(const QString& name, const QString& code) { return name.left(nameLength - 2 - code.size()) + '[' + code + ']'; }

// Where a column has no room for a second number, the first one stays whole.
QString Number(const SourceRows& source, const QStringList& row, const char* field)
{
    static const QRegularExpression separator("[,;/]");
    const int room = Schema::Get().Find("Address")->Find(field)->length;
    const QString numbers = source.Text(row, field);
    return (numbers.size() > room ? numbers.section(separator, 0, 0).trimmed() : numbers).left(room);
}

// A number that its column can't hold is left out.
Values ClientDetails(const SourceRows& source, const QStringList& row)
{
    Values details;
    for (const QString& field : source.fields) {
        const ColumnInfo* column = Schema::Get().Find("Client")->Find(field);
        const QString text = source.Text(row, field);
        if (!column || text.isEmpty()) continue;
        if (column->type == Type::Text) details.emplace_back(field, text.left(column->length));
        if (column->type == Type::Money && text.toDouble() > 0 && text.toDouble() < 1000) details.emplace_back(field, text.toDouble());
        if (column->type == Type::Date && ParseDate(text).year() >= 1900)
            details.insert(details.end(), {{field, ParseDate(text)}, {"Married", true}});
    }
    return details;
}
}

// Each stored family is one of theirs at most. Where several might be it, the surest is: the one of its name in its house, then the one in its house,
// under whatever name the insurer's files have brought it, and last a namesake in its town, who may have moved.
void Matcher::ImportOtherFamilies(const SourceRows& source)
{
    struct Household {
        QString name, salutation, code;
        Address address;
        TPolicyRecord head;    // with the town that the lines tell
        Home home = nowhere;
    };
    std::vector<Household> households;
    for (const QStringList& row : source.rows) {
        Household& one = households.emplace_back();
        one.salutation = TakeName(keywords, source, row, "HeadName", one.name).written;
        if (one.name.isEmpty()) one.name = "Unknown Family";
        one.code = source.Text(row, "FamilyCode");
        const auto line = [&](const char* field) { return source.Text(row, field); };
        one.address = Tidy({.Add1 = line("Add1"), .Add2 = line("Add2"), .Add3 = line("Add3"), .Zip = KnownPin(line("PinCode"))});
        one.head = {.holder = one.name, .proposer = one.name, .address = one.address};
        keywords.ExtractCityDistrictState(one.head.address);
    }

    QSet<Home> taken;
    const auto named = [&](const Household& one, bool (*isThere)(const Address&, const Address&)) {
        for (const QString& name : {WithCode(one.name, one.code), one.name, QString(one.name).remove('\'')})
            for (const int stored : storedFamilyByName.values(name.toUpper()))
                if (!taken.contains(-stored) && isThere(AddressOf(-stored), one.head.address)) return -stored;
        return nowhere;
    };
    // An address without the number of a house may be that of a whole village.
    const auto inHouse = [&](const Household& one) { return HasHouseNumber(one.head.address) ? FindHome(one.head) : nowhere; };
    const std::function<Home(const Household&)> ways[] = {[&](const Household& one) { return named(one, MayBeOneHouseInTown); }, inHouse,
                                                          [&](const Household& one) { return named(one, MayBeOneTown); }};
    for (const auto& find : ways)
        for (Household& one : households)
            if (const Home home = one.home == nowhere ? find(one) : nowhere; home != nowhere && !taken.contains(home)) taken << (one.home = home);

    for (size_t i = 0; i < households.size(); ++i) {
        const auto& [name, salutation, code, address, head, home] = households[i];
        const bool isNameTaken = familyByName.contains(name.toUpper()) || storedFamilyByName.contains(name.toUpper());
        const int row = home == nowhere ? AddFamily({{}, isNameTaken ? WithCode(name, code) : name, salutation, {}, address}) : FamilyIn(home);
        if (!code.isEmpty()) familyByCode.insert(code.toUpper(), row);
        WorkFamily& family = book.families[row];
        if (!MayBeOneHouseInTown(family.address, head.address)) continue;    // A namesake may have another telephone.
        for (const auto& [column, known] :
             {std::pair{"Phone1", &family.Phone1}, {"Phone2", &family.Phone2}, {"Fax", &family.Fax}, {"Cellular", &family.Cellular}})
            if (const QString number = Number(source, source.rows[i], column); known->isEmpty() && !number.isEmpty()) {
                *known = number;
                family.hasNewNumbers = family.stored;
            }
    }
}

void Matcher::ImportOtherMember(const SourceRows& source, const QStringList& row)
{
    const auto text = [&](const char* field) { return source.Text(row, field); };
    const int family = familyByCode.value(text("FamilyCode").toUpper(), none);
    if (family == none) throw DatabaseError{"Family Name could not be found"};
    QString name;
    const Keywords::Salutation salutation = TakeName(keywords, source, row, "HolderName", name);
    if (name.isEmpty()) throw DatabaseError{"Name must have a value"};
    const QDate typed = ParseDate(text("DOB")), born = typed.year() >= 1900 && typed <= Today() ? typed : QDate();
    // A namesake of somebody in the tree is another person, but he may be stored already.
    int member = MemberNamed(
        name, Born(born, {}), book.families[family].address, [family] { return family; }, family, Untaken);
    if (member == none) member = StoredNamesakeIn(family, name, born);
    if (member == none && membersByName.contains(BareName(name))) name = WithCode(name, text("FamilyCode"));
    if (member == none)
        member = AddMember({{},
                            family,
                            name,
                            salutation.written,
                            {},
                            (text("Sex") + salutation.sex).startsWith('F', Qt::CaseInsensitive) ? "F" : "M",
                            born,
                            {},
                            book.families[family].address,
                            Money::FromText(text("AnnualIncome"))});
    WorkMember& one = book.members[member];
    if (one.family != family) familiesLeft << family;
    // In another family only his birth date tells him from a namesake.
    if (one.family == family || (born.isValid() && one.BirthDate == born)) one.details = ClientDetails(source, row);
    memberByCode.insert((text("FamilyCode") + '\n' + text("PersCode")).toUpper(), member);
}

}
