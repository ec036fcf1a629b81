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
        int home = none;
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

    QSet<int> taken;
    const auto named = [&](const Household& one, bool inHouse) {
        const Place& place = places[PlaceOf(one.head.address)];
        for (const QString& name : {WithCode(one.name, one.code), one.name, QString(one.name).remove('\'')})
            for (const int home : homesByName.values(name.toUpper()))
                if (const Place& its = places[homes[home].places[0]];
                    !taken.contains(home) && (inHouse ? MayBeOneHouse(its, place) : AreInOneTown(its, place)))
                    return home;
        return none;
    };
    // An address without the number of a house may be that of a whole village.
    const auto inHouse = [&](const Household& one) { return places[PlaceOf(one.head.address)].hasHouseNumber ? FindHome(one.head) : none; };
    const std::function<int(const Household&)> ways[] = {[&](const Household& one) { return named(one, true); }, inHouse,
                                                         [&](const Household& one) { return named(one, false); }};
    for (const auto& find : ways)
        for (Household& one : households)
            if (const int home = one.home == none ? find(one) : none; home != none && !taken.contains(home)) taken << (one.home = home);

    for (size_t i = 0; i < households.size(); ++i) {
        const auto& [name, salutation, code, address, head, known] = households[i];
        const int home =
            known != none ? known : AddFamily({{}, homesByName.contains(name.toUpper()) ? WithCode(name, code) : name, salutation, {}, address});
        if (!code.isEmpty()) homeByCode.insert(code.toUpper(), home);
        WorkFamily& family = book.families[FamilyRowOf(home)];
        const Place &its = places[PlaceOf(family.address)], &place = places[PlaceOf(head.address)];
        if (!MayBeOneHouse(its, place)) continue;    // A namesake may have another telephone.
        for (const auto& [column, number] :
             {std::pair{"Phone1", &family.Phone1}, {"Phone2", &family.Phone2}, {"Fax", &family.Fax}, {"Cellular", &family.Cellular}})
            if (const QString told = Number(source, source.rows[i], column); number->isEmpty() && !told.isEmpty()) {
                *number = told;
                family.hasNewNumbers = family.stored;
            }
    }
}

void Matcher::ImportOtherMember(const SourceRows& source, const QStringList& row)
{
    const auto text = [&](const char* field) { return source.Text(row, field); };
    const int home = homeByCode.value(text("FamilyCode").toUpper(), none);
    if (home == none) throw DatabaseError{"Family Name could not be found"};
    QString name;
    const Keywords::Salutation salutation = TakeName(keywords, source, row, "HolderName", name);
    if (name.isEmpty()) throw DatabaseError{"Name must have a value"};
    const QDate typed = ParseDate(text("DOB")), born = typed.year() >= 1900 && typed <= Today() ? typed : QDate();
    const Address address = book.families[FamilyRowOf(home)].address;
    // A namesake of somebody in the tree is another person, but he may be stored already.
    Newcomer one = Born(name, address, born, {});
    one.knowsFamily = one.isNew = true;
    int person = Find(one, home);
    if (person == none) {
        const std::vector<int> namesakes = peopleByName.value(one.name.anyOrder);
        const bool isNameTaken = std::ranges::any_of(namesakes, [&](int other) { return people[other].row != none; });
        person = AddMember({{},
                            none,
                            isNameTaken ? WithCode(name, text("FamilyCode")) : name,
                            salutation.written,
                            {},
                            (text("Sex") + salutation.sex).startsWith('F', Qt::CaseInsensitive) ? "F" : "M",
                            born,
                            {},
                            address,
                            Money::FromText(text("AnnualIncome"))},
                           home);
    }
    if (people[person].home == none) MoveTo(person, home);
    const int member = RowOf(person);
    if (people[person].home != home) homesLeft << home;
    // In another family only his birth date tells him from a namesake.
    if (people[person].home == home || std::ranges::count(people[person].births, born)) book.members[member].details = ClientDetails(source, row);
    memberByCode.insert((text("FamilyCode") + '\n' + text("PersCode")).toUpper(), member);
}

}
