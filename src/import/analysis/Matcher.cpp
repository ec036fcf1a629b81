#include "import/analysis/Matcher.h"
#include "core/People.h"
#include "import/analysis/Likeness.h"
#include "import/analysis/Salutations.h"
#include "platform/data/Dates.h"
#include "platform/data/Schema.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"

namespace importing {
namespace {
// Two are one person, or somebody lives with a family, if the weights add up to this and nothing rules it out. Whoever is taken for another, or comes
// a second time, is put right by one of these weights, or by a spelling or shared word in Names.cpp: see "A client that an import doesn't recognise"
// in docs/recipes.md.
constexpr int enough = 10, ruledOut = -100;

// ---- what speaks for two being one person

int WeightOf(NameLikeness likeness)
{
    switch (likeness) {
    case NameLikeness::Same: return 9;
    case NameLikeness::TurnedRound: return 7;
    case NameLikeness::HasInitials: return 6;
    case NameLikeness::LacksWords: return 4;
    case NameLikeness::OnlyInitials: return 2;
    case NameLikeness::OnlyGiven: return 0;    // In a large town strangers share it, and the birth date with it.
    case NameLikeness::Slip: return -1;
    case NameLikeness::Other: break;
    }
    return ruledOut;
}

constexpr int sameBirthDate = 8;
constexpr int commonBirthDate = 4;    // Who doesn't know his has 1 January. One that the user has corrected may have been a brother's.
constexpr int sameAge = 1;            // to two years

constexpr int inOneHouse = 6, inOneVillage = 3, inOneTown = 1, inAnotherTown = -3;
constexpr int inOneFamily = 6;    // instead of these, where the line leads to a family
constexpr int isItsProposer = 4;

// ---- what speaks for somebody living with a family

struct AddressWeight {
    int house, village;    // village: the address is that of many houses
};
constexpr AddressWeight ofFamily{10, 4};
constexpr AddressWeight ofMember{6, 2};    // The source has one of them there and others where the book has them: it may be an office.
constexpr int sameSurname = 6;
constexpr int nobodyThere = -5;    // The book has the family without people, who may have left the house to strangers.

// The name itself, or with "(1)", "(2)" and so on behind it.
QString FreeName(const QString& name, const std::function<bool(const QString&)>& isTaken)
{
    QString free = name.left(nameLength);
    for (int n = 1; isTaken(free.toUpper()); ++n) free = name.left(nameLength - 5) + '(' + QString::number(n) + ')';
    return free;
}

// A small file has too few names to tell which words are surnames. Of men the book mostly doesn't know it: who isn't known to be a woman is one
// there.
std::vector<Names::Bearer> WithThoseOfTheBook(std::vector<Names::Bearer> names, const Keywords& keywords)
{
    for (QSqlQuery row = Db().Run("select Name, Sex, Salutation from Member"); row.next();)
        names.push_back({row.value(0).toString(), row.value(1) == "F" ? "F" : keywords.SexOf(row.value(2).toString())});
    return names;
}

// Then the holder is a child, or was one. Of a joint-life policy the other name is that of the second life.
bool HasOtherProposer(const TPolicyRecord& r) { return r.proposer != r.holder && !r.plan.JointLife; }

bool IsCutOff(const Address& address, const Address& whole)
{
    return address.City.isEmpty() && !whole.City.isEmpty() &&
           OnlyLetters(whole.Lines() + whole.City.toUpper()).startsWith(OnlyLetters(address.Lines()));
}
}

Matcher::Matcher(WorkBook& book, const Keywords& keywords, const std::vector<Names::Bearer>& names, bool developmentOfficer)
    : book(book), developmentOfficer(developmentOfficer), keywords(keywords), names(WithThoseOfTheBook(names, keywords))
{
    QSqlQuery row;
    const auto text = [&](int column) { return row.value(column).toString(); };
    for (row = Db().Run("select FamilyInternalNo, Name, Salutation, ContactPerson, Add1, Add2, Add3, City, District, State, Zip, Phone1, Phone2, "
                        "Fax, Cellular, " +
                        familyInTree + " from Family f left join Address a on a.AddressInternalNo = f.AddressInternalNo order by FamilyInternalNo");
         row.next();) {
        const Address address{text(4), text(5), text(6), text(7), text(8), text(9), text(10)};
        WorkFamily family{{row.value(0).toInt()}, text(1), text(2), text(3), address, text(11), text(12), text(13), text(14)};
        family.shown = text(15);
        AddHome(family);
    }
    const auto date = [&](int column) { return Normal(Type::Date, row.value(column)).toDate(); };
    for (row = Db().Run("select MemberInternalNo, Name, Salutation, PrintName, Sex, BirthDate, FamilyInternalNo, AssumedBirthDate from Member order "
                        "by MemberInternalNo");
         row.next();) {
        WorkMember member{{row.value(0).toInt()}, none, text(1), text(2), text(3), text(4), date(5)};
        member.familyBefore = row.value(6).toInt();
        AddPerson(member, homeByKey.value(member.familyBefore, none), date(7));
    }
    for (row = Db().Run("select AgencyInternalNo, AgencyCode, AgencyName, DOCode from Agency"); row.next();) {
        agencyByCode[text(1).toUpper()] = int(book.agencies.size());
        book.agencies.push_back({row.value(0).toInt(), text(1), text(2), text(3)});
    }
}

// ---- policies

// The surname is the last word of the second name, or another one that is a surname in his name, too.
void Matcher::ShareSurname(TPolicyRecord& couple) const
{
    const QString one = BareName(couple.holder);
    QStringList other = BareName(couple.proposer).split(' ');
    other.removeAll(one);    // RAVI AND LATHA RAVI have none.
    if (one.contains(' ') || other.size() < 2) return;
    const auto together = [&](const QString& word) { return names.Read(one + ' ' + word); };
    const Name& name = names.Read(other.join(' '));
    QString surname = name.surname.isEmpty() && !name.words.back().isShared ? QString() : other.last();
    if (const auto told = std::ranges::find(name.words, name.surname, &Name::Word::text); told != name.words.end())
        if (const QString& word = other[told - name.words.begin()]; together(word).surname == name.surname) surname = word;
    if (surname.isEmpty() || together(surname).sex == "F") return;    // ROHIT AND KIRAN DEVI
    const QString written = couple.proposer.section(' ', -1);         // D'SOUZA
    couple.holder += ' ' + CapitaliseWords(BareName(written) == surname ? written : surname);
}

void Matcher::AddImportedPolicy(TPolicyRecord record)
{
    if (record.holder.isEmpty())
        record.holder = FreeName("Blank Name " + QString::number(++blankNames), [this](auto& name) { return memberNames.contains(name); });
    if (record.proposer.isEmpty()) record.proposer = record.holder;
    if (record.sex.isEmpty()) record.sex = names.IsOfWoman(record.holder) ? "F" : "M";
    WorkPolicy policy{.record = record, .holder = FindOrAddMember(record), .agency = FindOrAddAgency(record)};
    if (!record.MayBeMinor()) policy.proposer = policy.holder;
    book.policies.push_back(policy);
}

int Matcher::FindOrAddMember(const TPolicyRecord& r)
{
    if (const int known = memberByCode.value((r.familyCode + '\n' + r.personCode).toUpper(), none); known != none) return known;
    const int home = FindHome(r), found = Find(HolderOf(r), home);
    if (found == none) {
        const int person = AddMember({{}, none, r.holder, r.holderSalutation, {}, r.sex, r.DOB, {}, r.address}, FindOrAddHome(r, home));
        LearnBirthDate(person, r);
        NameFamilyAfterEldest(person);
        return RowOf(person);
    }
    const bool isFirstLine = people[found].row == none;
    if (people[found].home == none) MoveTo(found, FindOrAddHome(r, home));    // He was a prospect.
    const int row = RowOf(found);
    if (isFirstLine) book.members[row].address = r.address;
    AddName(found, r.holder);
    LearnBirthDate(found, r);
    return row;
}

void Matcher::Recognise(const TPolicyRecord& record, const StoredPolicy& stored)
{
    const int home = homeByKey.value(stored.family, none);
    if (home == none) return;
    if (!record.holder.isEmpty()) {
        if (const int holder = personByKey.value(stored.holder, none); holder != none) {
            AddName(holder, record.holder);
            AddBirthDate(holder, record.DOB);
            if (HasOtherProposer(record)) people[holder].childOn = record.DOC;
        }
        // Who has grown up may own his policy by now, though the line still names his father.
        const int second = record.plan.JointLife ? stored.jointHolder : stored.proposer;
        if (const int other = personByKey.value(second, none); other != none && second != stored.holder && record.proposer != record.holder)
            AddName(other, record.proposer);
        if (!record.address.Lines().isEmpty()) AddAddress(home, record.address, true);
    }
    const int row = memberByCode.value((record.familyCode + '\n' + record.personCode).toUpper(), none);
    if (row == none || book.members[row].stored) return;
    const int person = personByRow[row];
    homesLeft << people[person].home;
    MoveTo(person, home);
    WorkMember& member = book.members[row];
    // A child's policy may be his father's there. Both may be MOHAMMED, but the father has his own row in the tree.
    const bool mayBeHe = MayBeHe(stored.holderName, member.Name) && !std::ranges::count(book.members, stored.holder, &WorkMember::stored);
    if (stored.holderBirth.isValid() && member.BirthDate != stored.holderBirth && !mayBeHe) return;
    member.stored = stored.holder;
    if (const int known = personByKey.value(stored.holder, none); known != none && people[known].row == none) people[known].row = row;
    if (stored.holderBirth.isValid()) member.BirthDate = stored.holderBirth;    // The user may have corrected it.
    member.familyBefore = stored.family;
}

// However his name was typed, or corrected.
bool Matcher::MayBeHe(const QString& name, const QString& other) const
{
    const Name &one = names.Read(name), &two = names.Read(other);
    return one.words[0] == two.words[0] || Compare(one, two) != NameLikeness::Other;
}

// The user may have corrected the name or the terms of a policy, but hardly all that tells whose it is.
bool Matcher::IsAnother(const TPolicyRecord& record, const StoredPolicy& stored) const
{
    const bool knowsBirthDates = record.DOB.isValid() && stored.holderBirth.isValid();
    const bool hasOtherTerms = record.DOC != stored.commencement || (knowsBirthDates && record.plan.PlanInternalNo != stored.plan);
    if (!hasOtherTerms || (knowsBirthDates && record.DOB == stored.holderBirth) || record.holder.isEmpty()) return false;
    return !stored.holderName.isEmpty() && !MayBeHe(stored.holderName, record.holder) && !MayBeHe(stored.holderName, record.proposer);
}

void Matcher::Finish()
{
    FindProposers();
    FindMissingProposers();
    JoinNominees();
    for (const Home& home : homes)
        if (home.row == none) book.otherFamilies.push_back(home.family);
    RemoveEmptiedFamilies();
}

// The row of the proposer or second life, whom the line names beside the holder.
int Matcher::FindSecond(const TPolicyRecord& record, int holder, int home)
{
    Newcomer second = ProposerOf(record);
    second.other = holder;
    const int person = Find(second, home);
    if (person == none) return none;
    if (people[person].home == none) MoveTo(person, home);
    const int row = RowOf(person);
    JoinHomes(record, people[person].home, home);
    return row;
}

// Those of new policies. A second life who isn't known becomes a client, too.
void Matcher::FindProposers()
{
    for (WorkPolicy& policy : book.policies) {
        const TPolicyRecord& record = policy.record;
        if (record.proposer == record.holder) continue;
        const int holder = personByRow[policy.holder], home = people[holder].home;
        int second = FindSecond(record, holder, home);
        if (second == none && record.plan.JointLife) {
            const QString told = keywords.SexOf(record.proposerSalutation), other = book.members[policy.holder].Sex == "F" ? "M" : "F";
            second = RowOf(
                AddMember({{}, none, record.proposer, record.proposerSalutation, {}, told.isEmpty() ? other : told, {}, {}, record.address}, home));
        }
        if (policy.proposer == none) policy.proposer = second;
        if (record.plan.JointLife) policy.jointHolder = second;
    }
}

// Those whom stored policies lack.
void Matcher::FindMissingProposers()
{
    for (PolicyChange& change : book.changes) {
        const StoredPolicy& stored = change.stored;
        const TPolicyRecord& record = change.record;
        const bool lacksLife = record.plan.JointLife && !stored.jointHolder;
        const int home = homeByKey.value(stored.family, none);
        if (home == none || (stored.proposer && !lacksLife) || record.proposer == record.holder) continue;
        const int second = FindSecond(record, personByKey.value(stored.holder, none), home);
        if (!stored.proposer) change.proposer = second;
        if (lacksLife) change.jointHolder = second;
    }
}

// Who is named as nominee lives with the holder. In a village nothing else may tell whose wife she is.
void Matcher::JoinNominees()
{
    for (const WorkPolicy& policy : book.policies) {
        const TPolicyRecord& record = policy.record;
        if (record.nominee.isEmpty()) continue;
        Newcomer nominee = Born(record.nominee, record.address, {}, {});
        nominee.to = Today();
        nominee.knowsFamily = nominee.isProposer = nominee.isNominee = true;    // It is found as proposers are, but may be a child.
        nominee.other = personByRow[policy.holder];
        const int home = people[nominee.other].home, person = Find(nominee, home);
        if (person != none && people[person].home != none) JoinHomes(record, people[person].home, home);
    }
}

// Whom everybody has left. The last row goes first, so that those before it keep their numbers.
void Matcher::RemoveEmptiedFamilies()
{
    std::set<int, std::greater<>> emptied;
    for (const int home : std::as_const(homesLeft))
        if (const int row = homes[home].row; !book.families[row].stored && !std::ranges::count(book.members, row, &WorkMember::family))
            emptied.insert(row);
    for (const int row : emptied) {
        book.families.erase(book.families.begin() + row);
        for (WorkMember& member : book.members) member.family -= member.family > row;
    }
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

// ---- are these one person?

QString Matcher::SexOf(const Name& name, const QString& salutation) const { return name.sex.isEmpty() ? keywords.SexOf(salutation) : name.sex; }

// An age may be that of the nearest birthday, and a year out of date.
Matcher::Newcomer Matcher::Born(const QString& name, const Address& address, QDate born, QDate about)
{
    Newcomer one{.name = names.Read(name), .place = PlaceOf(address), .born = born};
    if (const QDate day = born.isValid() ? born : about; day.isValid()) one.from = day.addYears(-2), one.to = day.addYears(2);
    return one;
}

Matcher::Newcomer Matcher::HolderOf(const TPolicyRecord& r)
{
    Newcomer holder = Born(r.holder, r.address, r.DOB, r.age ? r.DOC.addYears(-*r.age) : QDate());
    holder.isChild = HasOtherProposer(r);
    holder.knowsFamily = !holder.from.isValid();    // Where no age tells who he is, his house must.
    if (holder.isChild && !holder.from.isValid()) holder.from = r.DOC.addYears(-18);
    holder.sex = SexOf(holder.name, r.holderSalutation);
    return holder;
}

Matcher::Newcomer Matcher::ProposerOf(const TPolicyRecord& r)
{
    Newcomer proposer = Born(r.proposer, r.address, {}, {});
    proposer.to = r.DOC.addYears(-18);
    proposer.sex = keywords.SexOf(r.proposerSalutation);    // SMT POONAM may be POONAM SINGH, whose name looks like a man's.
    proposer.knowsFamily = proposer.isProposer = true;
    return proposer;
}

int Matcher::WeighBirth(const Newcomer& one, const Person& other) const
{
    if (one.born.isValid() && !other.births.empty()) {
        const auto its = std::ranges::find(other.births, one.born);
        if (its == other.births.end()) return ruledOut;
        return its != other.births.begin() || (one.born.day() == 1 && one.born.month() == 1) ? commonBirthDate : sameBirthDate;
    }
    if (!other.about.isValid()) return one.isProposer && other.childOn > one.to ? ruledOut : 0;
    if ((one.from.isValid() && other.about < one.from) || (one.to.isValid() && other.about > one.to)) return ruledOut;
    return one.from.isValid() && one.to.isValid() ? sameAge : 0;
}

int Matcher::WeighAddress(const Newcomer& one, const Person& other, int home) const
{
    if (other.home != none && other.home == home) return inOneFamily + (one.isProposer ? isItsProposer : 0);
    const int town = one.knowsFamily ? inAnotherTown : inOneTown;
    if (other.home == none) return town;
    const std::vector<int>& its = homes[other.home].places;
    const auto isNear = [&](const Places::Neighbour& near) { return std::ranges::count(its, near.place) > 0; };
    if (std::ranges::any_of(places.Near(one.place), isNear)) return places[one.place].isOneHouse ? inOneHouse : inOneVillage;
    return std::ranges::any_of(its, [&](int place) { return AreInOneTown(places[place], places[one.place]); }) ? town : inAnotherTown;
}

int Matcher::Weigh(const Newcomer& one, const Person& other, int home) const
{
    const int birth = WeighBirth(one, other);
    const auto differ = [](const QString& sex, const QString& others) { return !sex.isEmpty() && !others.isEmpty() && sex != others; };
    const bool isOfOtherSex = one.isProposer ? differ(one.sex, keywords.SexOf(other.member.Salutation)) || differ(one.name.sex, other.names[0]->sex)
                                             : differ(one.sex, other.sex);
    if (birth == ruledOut || isOfOtherSex) return ruledOut;
    auto likeness = NameLikeness::Other;
    for (const Name* name : other.names) likeness = std::min(likeness, Compare(one.name, *name));
    if (std::ranges::count(other.shortNames, &one.name)) likeness = NameLikeness::Same;
    // A child is no brother or sister whose name is alike, nor the father whose name it has behind its own.
    const bool mayBeRelative =
        likeness == NameLikeness::Slip || (likeness > NameLikeness::TurnedRound && !other.about.isValid() && !other.childOn.isValid());
    if (likeness == NameLikeness::Other || (one.isChild && mayBeRelative)) return ruledOut;
    return WeightOf(likeness) + birth + WeighAddress(one, other, home);
}

// Whom most speaks for. Where that is as much for two, he is neither, unless he is a holder and they bear this very name.
int Matcher::Find(const Newcomer& one, int home) const
{
    int best = none, most = enough - 1;
    bool isOneOfTwo = false;
    const auto weigh = [&](const std::vector<int>& some) {
        for (const int person : some) {
            if (person == best || person == one.other || (one.isNew && people[person].row != none)) continue;
            const int weight = Weigh(one, people[person], home);
            isOneOfTwo = weight == most ? best != none : isOneOfTwo && weight < most;
            if (weight > most) best = person, most = weight;
        }
    };
    weigh(peopleByName.value(one.name.anyOrder));
    if (one.isNominee && (best == none || people[best].home == home)) return best;    // Then nobody has to move.
    weigh(peopleByBirth.value(one.born));
    if (home != none) weigh(homes[home].people);
    if (!one.isNominee)
        for (const Places::Neighbour& near : places.Near(one.place))
            for (const Known& known : homesAt[near.place]) weigh(homes[known.home].people);
    const auto isHisName = [&](const Name* name) { return Compare(*name, one.name) == NameLikeness::Same; };
    return isOneOfTwo && (one.isProposer || std::ranges::none_of(people[best].names, isHisName)) ? none : best;
}

// ---- where does he live?

int Matcher::WeighHome(const Known& known, bool isOneHouse, const QStringList& surnames) const
{
    const Home& home = homes[known.home];
    const AddressWeight& address = known.isTold && home.isThere ? ofMember : ofFamily;
    const bool hasSurname = std::ranges::any_of(surnames, [&](const QString& surname) { return home.surnames.contains(surname); });
    return (isOneHouse ? address.house : address.village) + (hasSurname ? sameSurname : 0) + (home.people.empty() ? nobodyThere : 0);
}

// A child lives with his proposer, if that one is found there. Else the surnames of both tell whose village address it is.
int Matcher::FindHome(const TPolicyRecord& r)
{
    if (const int known = homeByCode.value(r.familyCode.toUpper(), none); known != none || developmentOfficer) return known;
    if (r.proposer != r.holder)
        if (const int proposer = Find(ProposerOf(r), none); proposer != none && people[proposer].home != none) return people[proposer].home;
    QStringList surnames;
    for (const QString& name : {r.holder, r.proposer})
        if (const QString& surname = names.Read(name).surname; !surname.isEmpty()) surnames << surname;
    const int place = PlaceOf(r.address);
    int best = none;
    std::tuple most(enough, false, 0);
    for (const auto& [near, likeness] : places.Near(place))
        for (const Known& known : homesAt[near])
            if (const std::tuple weight(WeighHome(known, places[place].isOneHouse, surnames), !known.isTold, likeness); weight > most)
                best = known.home, most = weight;
    return best;
}

// A family that has the name of somebody who isn't in it yet: a child's line came first, or the agent has entered it without people.
int Matcher::FindHomeNamed(const QString& name, const Address& address, bool ofChild)
{
    const int place = PlaceOf(address);
    int best = none, most = -1;
    for (const int home : homesByName.values(name.toUpper())) {
        const Place& its = places[homes[home].places[0]];
        const bool isThere = std::ranges::any_of(homes[home].people, [&](int one) { return BareName(people[one].member.Name) == BareName(name); });
        // Who is there already is a namesake, unless he proposes a child: one of the two lines may lack the house and have the child's name instead.
        const QString house = ' ' + its.key, told = ' ' + places[place].key;
        const bool lacksHouse = house != told && (house.endsWith(told) || told.endsWith(house));
        const bool isNamesake = isThere && !(ofChild && lacksHouse);
        if (isNamesake || !MayBeOneHouse(its, places[place])) continue;
        if (const int likeness = Similarity(its.key, places[place].key); likeness > most) best = home, most = likeness;
    }
    return best;
}

int Matcher::FindOrAddHome(const TPolicyRecord& r, int home)
{
    const bool byHolder = developmentOfficer || !r.MayBeMinor() || r.proposer == r.holder;
    const QString name = byHolder ? r.holder : r.proposer;
    if (home == none) home = FindHomeNamed(name, r.address, !byHolder);
    return home == none ? AddFamily({{}, name, byHolder ? r.holderSalutation : r.proposerSalutation, {}, r.address}) : home;
}

// ---- who is known

int Matcher::AddPerson(const WorkMember& member, int home, QDate about)
{
    const int person = int(people.size());
    people.push_back({.member = member, .home = home, .about = about});
    if (member.stored) personByKey.insert(member.stored, person);
    memberNames << member.Name.toUpper();
    if (home != none) homes[home].people.push_back(person);
    AddName(person, member.Name);
    people.back().sex = SexOf(*people.back().names[0], member.Salutation);
    AddBirthDate(person, member.BirthDate);
    return person;
}

void Matcher::AddName(int person, const QString& written)
{
    Person& one = people[person];
    const Name* name = &names.Read(written);
    if (one.home != none && !name->surname.isEmpty() && !homes[one.home].surnames.contains(name->surname)) homes[one.home].surnames << name->surname;
    // SURESH PATIL was written S PATIL once: SUNITA PATIL isn't he for that, but the next S PATIL is.
    using enum NameLikeness;
    const bool isShort = !one.names.empty() && QList{HasInitials, LacksWords, OnlyInitials}.contains(Compare(*name, *one.names[0]));
    std::vector<const Name*>& its = isShort ? one.shortNames : one.names;
    if (std::ranges::count(its, name)) return;
    its.push_back(name);
    peopleByName[name->anyOrder].push_back(person);
}

void Matcher::AddBirthDate(int person, QDate born)
{
    Person& one = people[person];
    if (!born.isValid() || std::ranges::count(one.births, born)) return;
    if (one.births.empty()) one.about = born;
    one.births.push_back(born);
    peopleByBirth[born].push_back(person);
}

int Matcher::AddHome(const WorkFamily& family)
{
    const int home = int(homes.size());
    homes.push_back({.family = family});
    if (family.stored) homeByKey.insert(family.stored, home);
    homesByName.insert(family.Name.toUpper(), home);
    AddAddress(home, family.address);
    return home;
}

int Matcher::PlaceOf(const Address& address)
{
    const int place = places.Add(address);
    homesAt.resize(std::max(homesAt.size(), size_t(place) + 1));
    return place;
}

void Matcher::AddAddress(int home, const Address& address, bool isTold)
{
    const int place = PlaceOf(address);
    Home& one = homes[home];
    if (isTold) {    // Of two house numbers it can be seen whether they are one: 12 M G ROAD is 12 Mahatma Gandhi Rd.
        const Place &stored = places[one.places[0]], &told = places[place];
        const bool isThere = !stored.key.isEmpty() && MayBeOneHouse(stored, told);
        one.isThere |= isThere;
        isTold = !isThere || !stored.hasHouseNumber || !told.hasHouseNumber;
    }
    if (std::ranges::count(one.places, place)) return;
    one.places.push_back(place);
    homesAt[place].push_back({home, isTold});
}

// ---- the tree

int Matcher::FamilyRowOf(int home)
{
    Home& one = homes[home];
    if (one.row == none) {
        one.row = int(book.families.size());
        book.families.push_back(one.family);
    }
    return one.row;
}

int Matcher::AddFamily(WorkFamily family)
{
    family.Name = FreeName(family.Name, [this](const QString& name) { return homesByName.contains(name); });
    family.ContactPerson = WithoutNumber(family.Name);
    const int home = AddHome(family);
    FamilyRowOf(home);
    return home;
}

int Matcher::RowOf(int person)
{
    Person& one = people[person];
    if (one.row != none) return one.row;
    one.row = int(book.members.size());
    one.member.family = FamilyRowOf(one.home);
    if (one.member.stored) one.member.address = homes[one.home].family.address;
    book.members.push_back(one.member);
    personByRow.push_back(person);
    return one.row;
}

int Matcher::AddMember(WorkMember member, int home)
{
    member.PrintName = PrintNameOf(member.Salutation, WithoutNumber(member.Name));
    member.Name = FreeName(member.Name, [this](const QString& name) { return memberNames.contains(name); });
    const int person = AddPerson(member, home);
    RowOf(person);
    return person;
}

void Matcher::MoveTo(int person, int home)
{
    Person& one = people[person];
    if (one.home != none) std::erase(homes[one.home].people, person);
    one.home = home;
    homes[home].people.push_back(person);
    if (one.row != none) book.members[one.row].family = FamilyRowOf(home);
}

// Those of one policy live together, whatever family their own lines have led to, unless the son has moved out since. In a village another GITA DEVI
// may be meant, so only one person joins a family there. What the book has stays as it is.
void Matcher::JoinHomes(const TPolicyRecord& record, int one, int other)
{
    if (!record.familyCode.isEmpty() || developmentOfficer) return;
    const auto [stays, leaves] = homes[one].family.stored ? std::pair(one, other) : std::pair(other, one);
    const int place = homes[leaves].places[0];
    const bool areNeighbours = std::ranges::count(places.Near(place), homes[stays].places[0], &Places::Neighbour::place) > 0;
    const bool isOnePerson = std::min(homes[leaves].people.size(), homes[stays].people.size()) == 1;
    if (stays == leaves || homes[leaves].family.stored || !areNeighbours || !(isOnePerson || places[place].isOneHouse)) return;
    homesByName.remove(book.families[homes[leaves].row].Name.toUpper());
    homesLeft << leaves;
    for (const int person : std::vector(homes[leaves].people)) {
        MoveTo(person, stays);
        NameFamilyAfterEldest(person);
    }
}

void Matcher::NameFamilyAfterEldest(int person)
{
    const WorkMember& newcomer = book.members[people[person].row];
    Home& home = homes[people[person].home];
    WorkFamily& family = book.families[home.row];
    const QString name = newcomer.Name.toUpper();
    // A child's line may have come first, also in an earlier file: it begins with his name, and the end of the address is cut off.
    if (BareName(newcomer.Name) == BareName(family.Name) && !newcomer.address.Lines().isEmpty() &&
        (family.stored ? IsCutOff(family.address, newcomer.address) : newcomer.address.Lines() != family.address.Lines())) {
        family.address = newcomer.address;
        family.hasNewAddress = family.stored;
        AddAddress(people[person].home, family.address);
    }
    if (family.stored || !newcomer.BirthDate.isValid() || homesByName.contains(name)) return;
    for (const int other : home.people) {
        const WorkMember& namesake = book.members[people[other].row];
        if (namesake.Name != family.Name) continue;
        if (namesake.BirthDate < newcomer.BirthDate || (namesake.BirthDate == newcomer.BirthDate && newcomer.Sex != "M")) return;
        homesByName.remove(family.Name.toUpper());
        homesByName.insert(name, people[person].home);
        family.Name = newcomer.Name;
        family.ContactPerson = WithoutNumber(newcomer.Name);
        family.Salutation = newcomer.Salutation;
        if (!newcomer.address.Lines().isEmpty()) family.address = newcomer.address;
        return;
    }
}

// Where the file has only ages, one birth date with which he was so old at the commencement of each of his policies, as far as there is one.
void Matcher::LearnBirthDate(int person, const TPolicyRecord& r)
{
    const int row = people[person].row;
    WorkMember& member = book.members[row];
    if (!member.BirthDate.isValid()) {
        member.BirthDate = r.DOB;
        AddBirthDate(person, r.DOB);
    }
    if (HasOtherProposer(r)) people[person].childOn = r.DOC;
    if (r.DOB.isValid() || !r.age) return;
    const QDate born = r.DOC.addYears(-*r.age), latest = r.plan.NearBirthday ? born.addMonths(6) : born;
    const auto [from, to] = bornBetween.value(row, {QDate(1800, 1, 1), latest});
    const std::pair both(std::max(from, latest.addYears(-1).addDays(1)), std::min(to, latest));
    if (both.first > both.second) return;
    bornBetween.insert(row, both);
    QDate& assumed = member.AssumedBirthDate;
    assumed = std::clamp(assumed.isValid() ? assumed : born, both.first, both.second);
    if (people[person].births.empty()) people[person].about = assumed;
}

}
