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

// A value that its column can't hold is left out.
Values ClientDetails(const SourceRows& source, const QStringList& row)
{
    Values details;
    for (const QString& field : source.fields) {
        const ColumnInfo* column = Schema::Get().Find("Client")->Find(field);
        const QString text = source.Text(row, field);
        if (!column || text.isEmpty()) continue;
        if (column->type == Type::Text) details.emplace_back(field, text);
        if (column->type == Type::Money && text.toDouble() > 0 && text.toDouble() < 1000) details.emplace_back(field, text.toDouble());
        if (column->type == Type::Date && ParseDate(text).year() >= 1900)
            details.insert(details.end(), {{field, ParseDate(text)}, {"Married", true}});
    }
    return details;
}
}

void Matcher::ImportOtherFamily(const SourceRows& source, const QStringList& row)
{
    const auto text = [&](const char* field) { return source.Text(row, field); };
    // Where a column has no room for a second number, the first one stays whole.
    const auto number = [&](const char* field) {
        static const QRegularExpression separator("[,;/]");
        const QString numbers = text(field);
        return numbers.size() > Schema::Get().Find("Address")->Find(field)->length ? numbers.section(separator, 0, 0).trimmed() : numbers;
    };
    QString name;
    const QString salutation = TakeName(keywords, source, row, "HeadName", name).written;
    if (name.isEmpty()) name = "Unknown Family";
    const Address address = Tidy({.Add1 = text("Add1"), .Add2 = text("Add2"), .Add3 = text("Add3"), .Zip = KnownPin(text("PinCode"))});
    // The stored family of this name is another one if it lives in another town.
    std::vector<Home> named = HomesNamed(name, false);
    if (named.empty()) named = HomesNamed(QString(name).remove('\''), false);
    std::erase_if(named, [&](Home home) { return !MayBeOneTown(AddressOf(home), address); });
    if (familyByName.contains(name.toUpper()) || (named.empty() && storedFamilyByName.contains(name.toUpper()))) {
        name = WithCode(name, text("FamilyCode"));
        named = HomesNamed(name, false);
    }
    // The insurer's files may have brought this household under another name. Brothers whom that program has as two families stay two, and so do
    // those of one surname in a village.
    if (named.empty()) {
        TPolicyRecord head{.holder = name, .proposer = name, .address = address};
        keywords.ExtractCityDistrictState(head.address);
        Home home = FindHomeByLines(head);
        if (home == nowhere) home = FindHomeBySound(head, AddressKey(head.address));
        const bool hasNumber = std::ranges::any_of(head.address.Lines(), [](QChar c) { return c.isDigit(); });
        if (hasNumber && home < 0 && home != nowhere && !familyByKey.contains(-home)) named = {home};
    }
    const int family = named.empty() ? AddFamily({{}, name, salutation, {}, address}) : FamilyIn(named.front());
    WorkFamily& home = book.families[family];
    for (const auto& [column, known] :
         {std::pair{"Phone1", &home.Phone1}, {"Phone2", &home.Phone2}, {"Fax", &home.Fax}, {"Cellular", &home.Cellular}})
        if (known->isEmpty() && !number(column).isEmpty()) {
            *known = number(column);
            home.hasNewAddress = home.stored;
        }
    if (!text("FamilyCode").isEmpty()) familyByCode.insert(text("FamilyCode").toUpper(), family);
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
    book.members[member].details = ClientDetails(source, row);
    if (book.members[member].family != family) familiesLeft << family;
    memberByCode.insert((text("FamilyCode") + '\n' + text("PersCode")).toUpper(), member);
}

}
