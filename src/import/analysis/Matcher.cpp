#include "import/analysis/Matcher.h"
#include "import/analysis/Likeness.h"
#include "platform/data/Dates.h"
#include "platform/data/Schema.h"
#include "platform/system/Today.h"

namespace importing {
namespace {
QString BareName(const QString& name)
{
    static const QRegularExpression number("\\(\\d+\\)$");
    return name.endsWith(')') ? name.toUpper().remove(number) : name.toUpper();
}

// The name itself, or with "(1)", "(2)" and so on behind it.
QString FreeName(const QString& name, const std::function<bool(const QString&)>& isTaken)
{
    QString free = name.left(nameLength);
    for (int n = 1; isTaken(free.toUpper()); ++n) free = name.left(nameLength - 5) + '(' + QString::number(n) + ')';
    return free;
}

Address Capitalised(Address address)
{
    for (QString* text : {&address.Add1, &address.Add2, &address.Add3, &address.City, &address.District, &address.State})
        *text = CapitaliseWords(text->trimmed());
    return address;
}

// Addresses that sound alike are compared only if their first numbers are the same: flat 12 is not flat 14.
QString SoundOf(const QString& addressKey)
{
    static const QRegularExpression number("\\d+");
    return Soundex(addressKey) + number.match(addressKey).captured();
}

QString LinesOf(const Address& address) { return (address.Add1 + '\n' + address.Add2 + '\n' + address.Add3).toUpper(); }
bool MayBeSame(QDate born, QDate other) { return !born.isValid() || !other.isValid() || born == other; }

// Many towns have an M. G. Road. A town is told by its PIN code, else by its name.
bool MayBeOneTown(const Address& a, const Address& b)
{
    static const QRegularExpression notDigit("\\D");
    const QString pin = QString(a.Zip).remove(notDigit), otherPin = QString(b.Zip).remove(notDigit);
    if (!pin.isEmpty() && !otherPin.isEmpty()) return pin == otherPin;
    return a.City.isEmpty() || b.City.isEmpty() || !a.City.compare(b.City, Qt::CaseInsensitive);
}
}

Matcher::Matcher(WorkBook& book, bool developmentOfficer) : book(book), developmentOfficer(developmentOfficer)
{
    QSqlQuery row;
    const auto text = [&](int column) { return row.value(column).toString(); };
    for (row = Db().Run("select FamilyInternalNo, Name, Salutation, ContactPerson, Add1, Add2, Add3, City, District, State, Zip from Family f "
                        "left join Address a on a.AddressInternalNo = f.AddressInternalNo order by FamilyInternalNo desc");
         row.next();) {
        const int key = row.value(0).toInt();
        storedFamilies[key] = {{key}, text(1), text(2), text(3), {text(4), text(5), text(6), text(7), text(8), text(9), text(10)}};
        storedFamilyByName[text(1).toUpper()] = key;
        KeepAddress(-key);
    }
    for (row =
             Db().Run("select MemberInternalNo, Name, Salutation, PrintName, Sex, BirthDate, FamilyInternalNo from Member order by MemberInternalNo");
         row.next();) {
        const WorkMember member{{row.value(0).toInt()}, none, text(1), text(2), text(3), text(4), Normal(Type::Date, row.value(5)).toDate()};
        storedMembers[BareName(member.Name)].push_back({member, row.value(6).toInt()});
        memberNames << member.Name.toUpper();
    }
    for (row = Db().Run("select AgencyInternalNo, AgencyCode, AgencyName, DOCode, BranchInternalNo from Agency"); row.next();) {
        agencyByCode[text(1).toUpper()] = int(book.agencies.size());
        book.agencies.push_back({row.value(0).toInt(), text(1), text(2), text(3), {}, row.value(4)});
    }
}

// ---- policies

void Matcher::CleanRecord(TPolicyRecord& r)
{
    r.sex = "M";
    if (const Keywords::Rule* salutation = keywords.ExtractSalutation(r.holder)) {
        r.holderSalutation = salutation->keyword.trimmed();
        r.sex = salutation->value == "F" ? "F" : "M";
    }
    if (r.plan.forWomenOnly && r.sex == "M") {
        r.sex = "F";
        r.holderSalutation.clear();
    }
    r.holder = keywords.TrimUnwantedCharacters(r.holder);
    if (r.age < 18 || r.plan.JointLife) keywords.SplitHolderAndProposer(r);
    if (r.holder.isEmpty())
        r.holder = FreeName("Blank Name " + QString::number(++blankNames), [this](auto& name) { return memberNames.contains(name); });
    if (r.proposer.isEmpty()) r.proposer = r.holder;
    keywords.ExtractCityDistrictState(r.address);
    r.address = Capitalised(r.address);
    for (QString* text : {&r.holder, &r.holderSalutation, &r.proposer, &r.proposerSalutation, &r.nominee})
        *text = CapitaliseWords(text->simplified()).left(nameLength);
}

void Matcher::AddImportedPolicy(TPolicyRecord record)
{
    CleanRecord(record);
    WorkPolicy policy{.record = record, .holder = FindOrAddMember(record), .agency = FindOrAddAgency(record)};
    if ((record.DOB.isValid() ? GetAgeOnDate(false, record.DOB, record.DOC) : record.age) > 17) policy.proposer = policy.holder;
    book.policies.push_back(policy);
}

void Matcher::Finish()
{
    for (WorkPolicy& policy : book.policies) {
        const TPolicyRecord& record = policy.record;
        if (record.proposer == record.holder) continue;
        const int family = book.members[policy.holder].family, second = MemberNamed(
                                                                   record.proposer, {}, [family] { return family; }, family);
        if (policy.proposer == none) policy.proposer = second;
        if (record.plan.JointLife) policy.jointHolder = second;
    }
    for (const WorkFamily& family : std::as_const(storedFamilies))
        if (!familyByKey.contains(family.stored)) book.otherFamilies.push_back(family);
}

int Matcher::FindOrAddAgency(const TPolicyRecord& record)
{
    const QString code = record.agencyCode.left(20);
    if (!agencyByCode.contains(code.toUpper())) {
        agencyByCode[code.toUpper()] = int(book.agencies.size());
        book.agencies.push_back({0, code, code.isEmpty() ? "Unknown Agency" : code, record.doCode});
    }
    return agencyByCode[code.toUpper()];
}

// ---- families

QString Matcher::AddressKey(const Address& address) const
{
    const auto clean = [this](const QString& line) { return keywords.RemoveUnwantedCharacters(line); };
    return (clean(address.Add1) + clean(address.Add2) + clean(address.Add3)).toUpper();
}

int Matcher::AddFamily(WorkFamily family)
{
    const int row = int(book.families.size());
    if (!family.stored) {
        family.Name = FreeName(family.Name, [this](const QString& name) { return familyByName.contains(name) || storedFamilyByName.contains(name); });
        family.ContactPerson = family.Name;
    }
    familyByName.insert(family.Name.toUpper(), row);
    book.families.push_back(family);
    if (!family.stored) KeepAddress(row);
    return row;
}

void Matcher::KeepAddress(Home home)
{
    const Address& address = AddressOf(home);
    const QString key = AddressKey(address);
    if (key.isEmpty()) return;
    homesByLines[LinesOf(address)].push_back(home);
    homesBySound[SoundOf(key)].push_back(home);
}

int Matcher::FamilyIn(Home home)
{
    if (home >= 0) return home;
    if (!familyByKey.contains(-home)) familyByKey.insert(-home, AddFamily(storedFamilies[-home]));
    return familyByKey[-home];
}

Matcher::Home Matcher::FindHomeByLines(const Address& address) const
{
    for (const Home home : homesByLines.value(LinesOf(address)))
        if (MayBeOneTown(AddressOf(home), address)) return home;
    return nowhere;
}

// Percent; 0 in another town.
int Matcher::Likeness(const TPolicyRecord& record, const QString& key, Home home) const
{
    Address address = AddressOf(home);
    if (key.isEmpty() || !MayBeOneTown(address, record.address)) return 0;
    if (address.Add1.contains(record.holder, Qt::CaseInsensitive) || address.Add1.contains(record.proposer, Qt::CaseInsensitive))
        address.Add1.clear();
    return Similarity(AddressKey(address), key);
}

Matcher::Home Matcher::FindHomeBySound(const TPolicyRecord& record, const QString& key) const
{
    Home best = nowhere;
    int likeness = similarEnough - 1;
    for (const Home home : homesBySound.value(SoundOf(key)))
        if (const int its = Likeness(record, key, home); its > likeness) best = home, likeness = its;
    return best;
}

// The family of this name, and those in which somebody bears it.
std::vector<Matcher::Home> Matcher::HomesNamed(const QString& name, bool isMember) const
{
    std::vector<Home> homes;
    const QString capitals = name.toUpper();
    if (familyByName.contains(capitals)) homes.push_back(familyByName[capitals]);
    if (storedFamilyByName.contains(capitals)) homes.push_back(-storedFamilyByName[capitals]);
    if (!isMember) return homes;
    for (const int member : membersByName.value(BareName(name))) homes.push_back(book.members[member].family);
    for (const StoredMember& member : storedMembers.value(BareName(name)))
        if (storedFamilies.contains(member.family)) homes.push_back(-member.family);
    return homes;
}

int Matcher::FindOrAddFamily(const TPolicyRecord& record)
{
    if (const int known = familyByCode.value(record.familyCode.toUpper(), none); known != none) return known;
    // A minor joins the family of his proposer.
    const bool byHolder = developmentOfficer || record.age >= 18 || record.proposer == record.holder;
    const QString name = byHolder ? record.holder : record.proposer, key = developmentOfficer ? QString() : AddressKey(record.address);
    Home home = key.isEmpty() ? nowhere : FindHomeByLines(record.address);

    // Of namesakes the nearest one counts. The family of this name is not his if it is that of a namesake with another birth date.
    std::vector<Home> named;
    if (home == nowhere && (!byHolder || !memberNames.contains(name.toUpper()))) named = HomesNamed(name, !byHolder);
    const auto nearest = std::ranges::max_element(
        named, {}, [&](Home one) { return std::pair(MayBeOneTown(AddressOf(one), record.address), Likeness(record, key, one)); });
    if (nearest != named.end() && MayBeOneTown(AddressOf(*nearest), record.address)) home = *nearest;
    if (home == nowhere && !key.isEmpty()) home = FindHomeBySound(record, key);
    if (home == nowhere && nearest != named.end()) home = *nearest;
    if (home != nowhere) return FamilyIn(home);
    return AddFamily({{}, name, byHolder ? record.holderSalutation : record.proposerSalutation, {}, record.address});
}

void Matcher::NameFamilyAfterEldest(int row)
{
    const WorkMember& newcomer = book.members[row];
    WorkFamily& family = book.families[newcomer.family];
    const QString name = newcomer.Name.toUpper();
    if (family.stored || !newcomer.BirthDate.isValid() || familyByName.contains(name) || storedFamilyByName.contains(name)) return;
    for (const int other : membersOfFamily[newcomer.family]) {
        const WorkMember& namesake = book.members[other];
        if (namesake.Name != family.Name) continue;
        if (namesake.BirthDate < newcomer.BirthDate || (namesake.BirthDate == newcomer.BirthDate && newcomer.Sex != "M")) return;
        familyByName.remove(family.Name.toUpper());
        familyByName.insert(name, newcomer.family);
        family.Name = family.ContactPerson = newcomer.Name;
        family.Salutation = newcomer.Salutation;
        if (!newcomer.address.Lines().isEmpty()) family.address = newcomer.address;
        return;
    }
}

// ---- members

int Matcher::AddMember(WorkMember member)
{
    const int row = int(book.members.size());
    if (!member.stored) {
        member.PrintName = PrintNameOf(member.Salutation, member.Name);
        member.Name = FreeName(member.Name, [this](const QString& name) { return memberNames.contains(name); });
    }
    memberNames << member.Name.toUpper();
    membersByName[BareName(member.Name)].push_back(row);
    membersOfFamily[member.family].push_back(row);
    book.members.push_back(member);
    return row;
}

// Namesakes with two different birth dates are two members. One in the family that is near goes before all others.
int Matcher::MemberNamed(const QString& name, QDate birthDate, const std::function<int()>& familyOfProspect, int nearFamily)
{
    const QString bare = BareName(name);
    const int nearKey = nearFamily == none ? 0 : book.families[nearFamily].stored;
    for (const bool isNear : {true, false}) {
        for (const int row : membersByName.value(bare))
            if (MayBeSame(book.members[row].BirthDate, birthDate) && (!isNear || book.members[row].family == nearFamily)) return row;
        for (auto [member, family] : storedMembers.value(bare))
            if (MayBeSame(member.BirthDate, birthDate) && (!isNear || (nearKey && family == nearKey))) {
                member.family = storedFamilies.contains(family) ? FamilyIn(-family) : familyOfProspect();
                member.address = book.families[member.family].address;
                return AddMember(member);
            }
    }
    return none;
}

int Matcher::FindOrAddMember(const TPolicyRecord& r)
{
    if (const int known = memberByCode.value((r.familyCode + '\n' + r.personCode).toUpper(), none); known != none) return known;
    const auto before = std::ssize(book.members);
    if (const int named = MemberNamed(r.holder, r.DOB, [&] { return FindOrAddFamily(r); }); named != none) {
        WorkMember& member = book.members[named];
        if (named >= before) member.address = r.address;
        if (!member.stored && !member.BirthDate.isValid()) member.BirthDate = r.DOB;
        return named;
    }
    const int family = FindOrAddFamily(r);
    for (const int row : membersOfFamily.value(family)) {
        const WorkMember& member = book.members[row];
        if (r.DOB.isValid() && member.BirthDate == r.DOB && Soundex(member.Name) == Soundex(r.holder) &&
            Similarity(member.Name.toUpper(), r.holder.toUpper()) >= similarEnough)
            return row;
    }
    const int age = r.age + std::max(0, WholeYearsApart(Today(), r.DOC));
    const int row = AddMember({{}, family, r.holder, r.holderSalutation, {}, r.sex, r.DOB, age, r.address});
    NameFamilyAfterEldest(row);
    return row;
}

}
