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
// The name itself, or with "(1)", "(2)" and so on behind it.
QString FreeName(const QString& name, const std::function<bool(const QString&)>& isTaken)
{
    QString free = name.left(nameLength);
    for (int n = 1; isTaken(free.toUpper()); ++n) free = name.left(nameLength - 5) + '(' + QString::number(n) + ')';
    return free;
}

// Addresses are compared only if their first numbers are the same and their first names sound alike: flat 12 is not flat 14, but it is FLAT NO 12.
// What else a line tells, and where, differs from file to file. Where a blank is missing, the first two names of one address are the first name of
// the other: GANDHI NAGAR is GANDHINAGAR. These must have the same letters, since RAM NAGAR sounds like RAMKRISHNA.
struct Beginnings {
    QString sound, name, twoNames;    // Each with the number. An address of one name has no twoNames.
};
Beginnings BeginningsOf(const QString& addressKey)
{
    static const QRegularExpression number("0*\\K\\d+"), initials("(?<=\\b[A-Z]) (?=[A-Z]\\b)"), name("[A-Z]{2,}"),
        common("\\b([A-Z]{0,3} ?NO(?=\\s*\\d)|(DOOR|FLAT|PLOT|ROOM|HOUSE|BUILDING|BLDG|NEAR|NR|OPP|OPPOSITE|"
               "AT|MU|PO|POST|AP|ATPOST|MUPO|VPO|VILL|VILLAGE|GRAM)\\b)");
    const QString names = QString(addressKey).remove(initials).remove(common);    // M G ROAD is MG ROAD
    const QString house = number.match(addressKey).captured();
    auto all = name.globalMatch(names);
    const QString first = all.hasNext() ? all.next().captured() : names;
    return {Soundex(first) + house, first + house, all.hasNext() ? first + all.next().captured() + house : QString()};
}

// A line may be too short for its last word, of which the other address has more.
bool EndsInAWordOf(const Address& other, const QString& line)
{
    const QString letters = OnlyLetters(line.toUpper()), all = OnlyLetters(other.Lines());
    const qsizetype at = all.indexOf(letters);
    return at >= 0 && at + letters.size() < all.size() && all[at + letters.size()].isLetter();
}

QString AllLines(const Address& address) { return (address.Add1 + '\n' + address.Add2 + '\n' + address.Add3).toUpper(); }

// S/O RAM PRASAD tells who lives there, and his wife's line has another name. Without the number of a house the rest may be a whole village.
Address HouseOf(const Address& address)
{
    static const QRegularExpression relative("(?<!\\w)([DHSW]/O|C/O(?=[^\\d,]*$))(?!\\w)[^\\d,]*", QRegularExpression::CaseInsensitiveOption);
    if (!address.Lines().contains("/O") || !HasHouseNumber(address)) return address;
    Address house = address;
    for (QString* line : {&house.Add1, &house.Add2, &house.Add3}) line->remove(relative);
    return house;
}

// The numbers and single letters of an address tell flats, wings and buildings apart. Either may leave one out, but not have another instead.
// Flat 05 is flat 5, but flat 5 in sector 5 is not flat 6 there.
bool MayBeOneHouse(const House& a, const House& b)
{
    const auto signsOf = [](const House& house, const House& other) {
        std::vector<QStringView> signs;
        for (const auto& [text, cutOff] : house.signs)
            if (cutOff.isEmpty() || !EndsInAWordOf(other.address, cutOff)) signs.push_back(text);
        return signs;
    };
    const std::vector<QStringView> its = signsOf(a, b), others = signsOf(b, a);
    return std::ranges::includes(its, others) || std::ranges::includes(others, its);
}

QString LinesOf(const Address& address) { return AllLines(HouseOf(address)); }

// An address without a number may be that of a whole village, and one with an employer's name that of all who work there. Kerala's houses have names.
bool IsOneHouse(const Address& address)
{
    static const QRegularExpression named("^(?!NEAR|OPP|NR|BEHIND).*\\w( HOUSE| VEEDU| ILLAM| MANZIL| NILAYAM| ?\\(H\\))[,\\n]"),
        employer("\\bC/O\\b.*\\b(LTD|LIMITED|CO|COMPANY|CORPORATION|MILLS?|WORKS|FACTORY|BANK|OFFICE|SCHOOL|COLLEGE|HOSPITAL|DEPOT|DEPT|APO)\\b");
    return (HasHouseNumber(address) || LinesOf(address).contains(named)) && !AllLines(address).contains(employer);
}

// Many who are no family share these words, or the initial behind a name. Any other is a surname or a name of his own.
bool IsOwnName(const QString& word)
{
    static const QRegularExpression shared(
        "^(\\w?|SINGH|KAUR|KUMAR|KUMARI|DE[BV]I|RANI|LAL|RAM|CHAND|PRASAD|ALI|BANO|BEGUM|BIBI|KHATUN|KHATOON|PARVEEN|BAI)$");
    return !word.contains(shared);
}

// Names that tell it without a salutation. K DEVI PRASAD is a man, and SITA DEVI PRASAD is none.
bool IsWomans(const QString& name)
{
    static const QRegularExpression sign("\\w (KAUR|DE[BV]I|KUMARI|RANI|BEGUM|BIBI|BANO|KHATUN|KHATOON|PARVEEN|BAI|BEN)\\b|"
                                         "\\w{3}(?<!\\bREU)(BAI|BEN)\\b|SELVI\\b",
                                         QRegularExpression::CaseInsensitiveOption),
        mans("\\b\\w DE[BV]I PRASAD\\b", QRegularExpression::CaseInsensitiveOption);
    return name.contains(sign) && !name.contains(mans);
}

QStringList SurnameLast(const QStringList& words) { return words.mid(1) + words.mid(0, 1); }

// MANUBHAI and MANUBEN, RAJ KUMAR and RAJ KUMARI, GURPREET SINGH and GURPREET KAUR: where one has a man's word, the other has a woman's. A KUMAR or
// SINGH alone doesn't tell it: ANITA SINGH may also be ANITA KAUR.
bool AreManAndWoman(const QString& name, const QString& other)
{
    static const QRegularExpression gap("(?<=\\w{3}) (?=(BHAI|BEN)\\b)");
    const auto wordsOf = [](const QString& of) {
        return WithoutSalutations(WithoutNumber(of).toUpper()).replace('.', ' ').simplified().remove(gap).split(' ');
    };
    // PATEL SAVITABEN MANUBHAI is SAVITABEN MANUBHAI PATEL.
    QStringList its = wordsOf(name), others = wordsOf(other);
    if (its[0] == others.last())
        its = SurnameLast(its);
    else if (others[0] == its.last())
        others = SurnameLast(others);
    const auto differIn = [&](const char* his, const char* hers) {
        for (qsizetype i = 0; i < std::min(its.size(), others.size()); ++i)
            if ((its[i].endsWith(his) && others[i].endsWith(hers)) || (its[i].endsWith(hers) && others[i].endsWith(his))) return true;
        return false;
    };
    const bool mayBothBeHers = its[0] == others[0] && QString("AIU").contains(its[0].right(1));
    return differIn("BHAI", "BEN") || (!mayBothBeHers && (differIn("KUMAR", "KUMARI") || differIn("SINGH", "KAUR")));
}

// JAY and JAYA, ANSH and ANSHIKA are a boy and a girl. Of grown-ups SURESH and SURESHA are mostly one.
bool AreOfTwins(const QString& name, const QString& other)
{
    const QString one = BareName(name).section(' ', 0, 0), two = BareName(other).section(' ', 0, 0);
    return std::ranges::any_of(QStringList{"A", "I", "IKA", "MI", "S"}, [&](const QString& end) { return one + end == two || two + end == one; });
}
bool IsMinor(const TPolicyRecord& r) { return (r.DOB.isValid() ? GetAgeOnDate(false, r.DOB, r.DOC) : r.age.value_or(0)) < 18; }

// Brothers may all be MOHAMMED. It is the next word that tells them apart, and some lines have only that.
QString WithoutMohammed(const QString& name)
{
    static const QRegularExpression before("^MOHAMMED (?=\\w)");
    return BareName(name).remove(before);
}

// Some lines have the middle name, others its first letter or nothing.
bool HasSameEnds(const QString& name, const QString& other)
{
    const auto ends = [](const QString& of) { return of.section(' ', 0, 0) + ' ' + of.section(' ', -1); };
    return ends(BareName(name)) == ends(BareName(other));
}

// SUNITA DEVI is SUNITA in other lines.
bool IsShortened(const QString& name, const QString& other)
{
    const QString its = BareName(name) + ' ', others = BareName(other) + ' ';
    return its.startsWith(others) || others.startsWith(its);
}

// RAJENDRA SINGH is RAJENDRA SINGH SHARMA in other lines.
bool LacksSurname(const QString& name, const QString& other)
{
    const QString shorter = std::min(BareName(name), BareName(other), [](const QString& a, const QString& b) { return a.size() < b.size(); });
    const QString last = shorter.section(' ', -1);
    return IsShortened(name, other) && last.size() > 1 && !IsOwnName(last);
}

// MANJU KUMARI is MANJU DEVI once she is married.
bool HasSameGivenName(const QString& name, const QString& other)
{
    const QString its = BareName(name), others = BareName(other), given = its.section(' ', 0, 0);
    return IsOwnName(given) && given == others.section(' ', 0, 0) && !IsOwnName(its.section(' ', -1)) && !IsOwnName(others.section(' ', -1));
}

// R. T. PATIL, PATIL RAMESH and RAMESH T may be RAMESH TUKARAM PATIL.
bool MayBeOneName(const QString& name, const QString& other)
{
    const auto isWord = [](const QString& a, const QString& b) { return a == b || (a.front() == b.front() && std::min(a.size(), b.size()) == 1); };
    const auto fits = [&](const QStringList& a, const QStringList& b) {
        return a.last() == b.last() && a.last().size() > 1 && isWord(a[0], b[0]) && (std::min(a.size(), b.size()) == 2 || isWord(a[1], b[1]));
    };
    const QStringList its = BareName(name).split(' '), others = BareName(other).split(' ');
    return std::min(its.size(), others.size()) > 1 &&
           (fits(SurnameLast(its), SurnameLast(others)) || fits(its, others) || fits(SurnameLast(its), others) || fits(its, SurnameLast(others)));
}

// The user may have turned the names of his book round: Patil Anil Vijay is ANIL VIJAY PATIL in the file.
// So may initials: P K RAJESH KUMAR is RAJESH KUMAR P K.
bool IsTurnedRound(const QString& name, const QString& other)
{
    const QString its = BareName(name) + ' ', others = BareName(other) + ' ';
    return its.size() == others.size() && (its + its).contains(others);
}

bool SoundsAlike(const QString& name, const QString& other)
{
    return Soundex(name) == Soundex(other) && Similarity(name.toUpper(), other.toUpper()) >= similarEnough;
}

// Geetaben Manubhai Shah is SHAH GITABEN MANUBHAI in the file.
bool SoundsTurnedRound(const QString& name, const QString& other)
{
    const auto fits = [](const QStringList& first, const QStringList& last) {
        return first[0] == last.last() && IsOwnName(first[0]) && SoundsAlike(SurnameLast(first).join(' '), last.join(' '));
    };
    const QStringList its = BareName(name).split(' '), others = BareName(other).split(' ');
    return fits(its, others) || fits(others, its);
}

// SRI NIVASA RAO may be SRINIVASA RAO, whose SRI is no salutation.
bool IsOneWithSri(const QString& salutation, const QString& name, const QString& othersSalutation, const QString& other)
{
    static const QRegularExpression sri("^S(H?RI|HREE)");
    const auto letters = [](const QString& text) { return OnlyLetters(WithoutNumber(text).toUpper()); };
    const QString its = letters(name), others = letters(other), whole = letters(salutation + name), othersWhole = letters(othersSalutation + other);
    return (its.contains(sri) && (its == others || its == othersWhole)) || (others.contains(sri) && others == whole);
}

// However his name was typed, or corrected.
bool MayBeHe(const QString& name, const QString& other)
{
    const auto first = [](const QString& of) { return BareName(of).section(' ', 0, 0); };
    return first(name) == first(other) || MayBeOneName(name, other) || SoundsAlike(name, other);
}

bool IsCutOff(const Address& address, const Address& whole)
{
    return address.City.isEmpty() && !whole.City.isEmpty() &&
           OnlyLetters(whole.Lines() + whole.City.toUpper()).startsWith(OnlyLetters(address.Lines()));
}
}

// Lines that are longer than their columns are broken anew, if there is room.
Address Tidy(Address address)
{
    constexpr qsizetype longest = 35;
    QString* lines[] = {&address.Add1, &address.Add2, &address.Add3};
    for (QString* text : {&address.Add1, &address.Add2, &address.Add3, &address.City, &address.District, &address.State})
        *text = CapitaliseWords(text->trimmed());
    if (std::ranges::all_of(lines, [](const QString* line) { return line->size() <= longest; })) return address;
    QStringList broken{QString()};
    for (const QString& word : (address.Add1 + ' ' + address.Add2 + ' ' + address.Add3).split(' ', Qt::SkipEmptyParts))
        if (const QString line = (broken.last() + ' ' + word).trimmed(); line.size() <= longest)
            broken.last() = line;
        else
            broken << word;
    if (broken.size() > 3 || std::ranges::any_of(broken, [](const QString& line) { return line.size() > longest; })) return address;
    for (qsizetype i = 0; i < 3; ++i) *lines[i] = broken.value(i);
    return address;
}

House::House(const Address& whole) : address(HouseOf(whole))
{
    static const QRegularExpression sign("0*\\K\\d+|(?<![A-Z])(?<![A-Z]')[A-Z](?!'?[A-Z])");
    for (const QString& line : {address.Add1, address.Add2, address.Add3})
        for (auto all = sign.globalMatch(line.toUpper()); all.hasNext();) {
            const auto one = all.next();
            const bool mayBeCutOff = one.capturedEnd() == line.size() && line.back().isLetter();
            signs.push_back({one.captured(), mayBeCutOff ? line : QString()});
        }
    std::ranges::sort(signs, {}, &Sign::text);
}

Town::Town(const Address& address) : pin(address.Zip)
{
    static const QRegularExpression notAPin("\\D|^0+$");
    pin.remove(notAPin);
    if (!address.City.isEmpty()) name = QString(address.City + ' ').replace("New Delhi", "Delhi", Qt::CaseInsensitive);
}

// Many towns have an M. G. Road. A town is told by its PIN code, else by its name, behind which that of a part may stand: Thane West. New Delhi is
// Delhi, but Navi Mumbai is no Mumbai.
bool MayBeOneTown(const Town& a, const Town& b)
{
    if (!a.pin.isEmpty() && !b.pin.isEmpty()) return a.pin == b.pin;
    return a.name.startsWith(b.name, Qt::CaseInsensitive) || b.name.startsWith(a.name, Qt::CaseInsensitive);
}
bool MayBeOneTown(const Address& a, const Address& b) { return MayBeOneTown(Town(a), Town(b)); }

// Many live in WARD NO 5, SECTOR 8, CHAK 12 GB, 2ND CROSS or 24 PARGANAS, or behind one PIN code, but 5 RAM LANE and RAM LANE 5 are one house. So is
// GANDHI WARD, 5 RAM LANE: behind a comma or in the next line a number is no longer that of the ward.
bool HasHouseNumber(const Address& address)
{
    static const QRegularExpression place(
        "\\b((W[AO]RD|WD|G[AU]L+[IY]|SEC(T(OR)?)?|PHASE|POCKET|CHAK|VILL(AGE)?|V?PO(ST)?|N\\W?H|CAMP|TOLA)[^\\w,\\n]*(N(O|UMBER)?\\W*)?|"
        "(W|LANE|LINE|GATE|PANCHAYAT|ST(REET)?|ROAD|RD)[^\\w,\\n]*NO?\\W*)\\d+|"
        "\\d+ ?(ST|ND|RD|TH|NO) (WARD|CROSS|MAIN|LANE|LINE|GATE|STREET|ROAD|GAL+I|PHASE|STAGE|BLOCK|SECTOR)\\b|"
        "\\b24\\W*(PAR\\w?GANA|PGN?S)|(?<!\\d)[1-9]\\d\\d ?\\d{3}(?!\\d)"),
        digit("\\d");
    return AllLines(address).remove(place).contains(digit);
}

bool MayBeOneHouseInTown(const Address& a, const Address& b) { return MayBeOneTown(a, b) && MayBeOneHouse(House(a), House(b)); }

Matcher::Matcher(WorkBook& book, bool developmentOfficer) : book(book), developmentOfficer(developmentOfficer)
{
    QSqlQuery row;
    const auto text = [&](int column) { return row.value(column).toString(); };
    for (row = Db().Run("select FamilyInternalNo, Name, Salutation, ContactPerson, Add1, Add2, Add3, City, District, State, Zip, Phone1, Phone2, "
                        "Fax, Cellular, " +
                        familyInTree +
                        " from Family f left join Address a on a.AddressInternalNo = f.AddressInternalNo order by FamilyInternalNo desc");
         row.next();) {
        const int key = row.value(0).toInt();
        storedFamilies[key] = {{key},    text(1),  text(2),  text(3), {text(4), text(5), text(6), text(7), text(8), text(9), text(10)},
                               text(11), text(12), text(13), text(14)};
        storedFamilies[key].shown = text(15);
        storedFamilyByName.insert(text(1).toUpper(), key);
        KeepAddress({-key, PlaceAt(storedFamilies[key].address)});
    }
    const auto date = [&](int column) { return Normal(Type::Date, row.value(column)).toDate(); };
    for (row = Db().Run("select MemberInternalNo, Name, Salutation, PrintName, Sex, BirthDate, FamilyInternalNo, AssumedBirthDate from Member "
                        "order by MemberInternalNo");
         row.next();) {
        const WorkMember member{{row.value(0).toInt()}, none, text(1), text(2), text(3), text(4), date(5)};
        storedMembers[BareName(member.Name)].push_back({member, row.value(6).toInt(), date(7)});
        if (row.value(6).toInt()) namesInStoredFamily.insert(row.value(6).toInt(), BareName(member.Name));
        memberNames << member.Name.toUpper();
    }
    for (row = Db().Run("select AgencyInternalNo, AgencyCode, AgencyName, DOCode from Agency"); row.next();) {
        agencyByCode[text(1).toUpper()] = int(book.agencies.size());
        book.agencies.push_back({row.value(0).toInt(), text(1), text(2), text(3)});
    }
}

// ---- policies

void Matcher::CleanRecord(TPolicyRecord& r)
{
    if (IsMinor(r) || r.plan.JointLife) keywords.SplitHolderAndProposer(r);
    const Keywords::Salutation salutation = keywords.CleanName(r.holder);
    static const QRegularExpression wifeOf("\\b[DW]/O\\b", QRegularExpression::CaseInsensitiveOption);
    const bool isWoman = r.plan.forWomenOnly || IsWomans(r.holder) || (r.holder + ' ' + r.address.Add1).contains(wifeOf);
    r.sex = !salutation.sex.isEmpty() ? salutation.sex : isWoman ? "F" : "M";
    r.holderSalutation = salutation.written;
    r.proposerSalutation = keywords.CleanName(r.proposer).written;
    if (r.plan.forWomenOnly && r.sex == "M") {
        r.sex = "F";
        r.holderSalutation.clear();
    }
    if (r.holder.isEmpty())
        r.holder = FreeName("Blank Name " + QString::number(++blankNames), [this](auto& name) { return memberNames.contains(name); });
    if (r.proposer.isEmpty()) r.proposer = r.holder;
    keywords.ExtractCityDistrictState(r.address);
    r.address = Tidy(r.address);
    for (QString* text : {&r.holder, &r.proposer, &r.nominee}) *text = CapitaliseWords(text->simplified()).left(nameLength);
    for (QString* salutation : {&r.holderSalutation, &r.proposerSalutation}) *salutation = ShortSalutation(*salutation);
}

void Matcher::LearnOrderOf(QStringList names)
{
    constexpr int fewNames = 20;
    if (names.size() <= fewNames) names << memberNames.values();
    static const QRegularExpression proposer(" PR$"), withInitial("^\\w{3,} \\w{3,} \\w$");
    for (QString& name : names) name = BareName(name).remove(proposer);
    for (const QString& name : std::as_const(names)) {
        const QStringList words = name.split(' ');
        ++places[words.first()].first;
        for (const QString& word : words.mid(1, words.size() - 2)) ++places[word].middle;
        ++places[words.last()].last;
    }

    // PATIL RAMESH T tells the order only where nearly all names are like that: among names like RAMESH K, VENKATA RAO K has no surname in front.
    const bool endInInitials = 10 * std::ranges::count_if(names, [](const QString& name) { return name.contains(withInitial); }) > 9 * names.size();
    // Given names stand at the end that has more different words, or more that also stand in the middle, as the names of fathers and husbands do.
    // KUMAR and DEVI stand there, too, but are no given names.
    QSet<QString> first, last;
    int givenFirst = 0, givenLast = 0;
    const auto isGiven = [this](const QString& word) { return places.value(word).middle && IsOwnName(word); };
    for (const QString& name : std::as_const(names)) {
        const QStringList words = name.split(' ');
        const QString &begin = words.first(), &end = endInInitials && words.size() == 3 ? words[1] : words.last();
        if (std::min(begin.size(), end.size()) <= 2) continue;
        if (names.size() > fewNames) first << begin, last << end;    // In a few names it is chance how many words differ.
        if (!endInInitials) givenFirst += isGiven(begin), givenLast += isGiven(end);
    }
    surnameFirst = 3 * first.size() < 2 * last.size() || givenLast > 2 * givenFirst;
    surnameLast = !surnameFirst && (3 * last.size() < 2 * first.size() || givenFirst > 2 * givenLast);
}

// Many have the same surname, and it never stands in the middle. Where the source has one order, few names are turned round; else it must be clear.
QString Matcher::SurnameIn(const QStringList& words) const
{
    const auto weigh = [this](const QString& word) {
        const Places at = places.value(word);
        return (surnameLast ? -at.first : at.first) + (surnameFirst ? -at.last : at.last) - 3 * at.middle;
    };
    const int first = weigh(words.first()), last = weigh(words.last()), least = surnameFirst || surnameLast ? 1 : 2;
    if (first > std::max(last, last * least)) return words.first();
    return last > std::max(first, first * least) ? words.last() : QString();
}

// PATIL SUNITA RAMESH is not PATIL RAMESH, but his wife or child: behind her own name stands his. SURESH KUMAR BANSAL and SURESH BANSAL are one, and
// so are SHAIKH MOHAMMED RAFIQ and SHAIKH RAFIQ.
bool Matcher::IsNamedAfter(const QString& name, const QString& other) const
{
    static const QRegularExpression before("^((MOHAMMED|ABDUL) (?=\\w))+");
    const auto split = [&](const QString& of) {
        QStringList words = BareName(of).remove(before).split(' ');
        const QString surname = SurnameIn(words);
        words.removeOne(surname);
        return std::pair(surname, words.join(' ').remove(before).split(' '));
    };
    const auto [surname, its] = split(name);
    const auto [another, others] = split(other);
    if (surname.isEmpty() || Soundex(surname) != Soundex(another) || IsTurnedRound(name, other)) return false;
    const bool haveOwnNames = IsOwnName(its[0]) && IsOwnName(others[0]);    // no KUMAR or initial
    return haveOwnNames && its[0] != others[0] && (its.value(1) == others[0] || others.value(1) == its[0]);
}

void Matcher::FollowMoves()
{
    std::vector<Known> moved;
    QHash<QString, std::vector<Known>> stayed;    // by the lines that the source has
    for (const auto& [key, told] : toldAddresses) {
        const Address& stored = storedFamilies[key].address;
        const auto isStored = [&](const Address& one) { return !stored.Lines().isEmpty() && MayBeOneHouseInTown(one, stored); };
        const bool hasMoved = std::ranges::none_of(told, isStored);
        for (const Address& one : told)
            if (hasMoved)
                moved.push_back({-key, PlaceAt(one)});
            else if (isStored(one))
                stayed[LinesOf(one)].push_back({-key, PlaceAt(one)});
    }
    for (const Known& family : moved) {
        for (const Known& other : stayed.take(LinesOf(family.place.address))) KeepAddress(other);    // Who still lives there goes first.
        KeepAddress(family);
    }
    FollowHouseholds();
}

// A house where others live, too, stays theirs.
void Matcher::FollowHouseholds()
{
    for (const auto& [lines, house] : toldHouses) {
        if (house.families.size() > 1) continue;
        const Home family = -*house.families.begin(), home = FindHome(house.somebody);
        if (home == nowhere) {
            if (IsOneHouse(house.somebody.address)) KeepAddress({.home = family, .place = PlaceAt(house.somebody.address), .onlyRelatives = true});
        } else if (home < 0 && !namesInStoredFamily.contains(-home) && !membersOfFamily.contains(PlaceOf(home)))
            joinedWith.insert(home, family);
    }
}

void Matcher::AddImportedPolicy(TPolicyRecord record)
{
    CleanRecord(record);
    WorkPolicy policy{.record = record, .holder = FindOrAddMember(record), .agency = FindOrAddAgency(record)};
    if (!IsMinor(record)) policy.proposer = policy.holder;
    book.policies.push_back(policy);
}

// The end of an address may be cut off.
QString Matcher::NameAt(const QString& name, const Address& address) { return BareName(name) + '\n' + OnlyLetters(address.Lines()).left(20); }

void Matcher::Recognise(const TPolicyRecord& record, const StoredPolicy& stored)
{
    if (TPolicyRecord now = record; storedFamilies.contains(stored.family) && !record.holder.isEmpty() && !record.address.Lines().isEmpty()) {
        CleanRecord(now);
        storedHolders.insert(PersonIn(now), {stored.holder, stored.holderName, now.holder});
        toldBirthDates.insert({stored.holder, now.DOB});
        for (const QString& name : {now.holder, now.proposer}) {
            homeOfHolder.insert(NameAt(name, now.address), -stored.family);
            toldSurnames.insert({stored.family, BareName(name).section(' ', -1)});
        }
        toldAddresses[stored.family].push_back(now.address);
        Household& house = toldHouses[LinesOf(now.address)];
        house.somebody = {.holder = now.holder, .proposer = now.proposer, .address = now.address};
        house.families.insert(stored.family);
    }
    const int row = memberByCode.value((record.familyCode + '\n' + record.personCode).toUpper(), none);
    if (row == none || book.members[row].stored || !storedFamilies.contains(stored.family)) return;
    const int home = FamilyIn(-stored.family);
    WorkMember& member = book.members[row];
    familiesLeft << std::exchange(member.family, home);
    // A child's policy may be his father's there. Both may be MOHAMMED, but the father has his own row in the tree.
    const bool mayBeHe = MayBeHe(stored.holderName, member.Name) && !std::ranges::count(book.members, stored.holder, &WorkMember::stored);
    if (stored.holderBirth.isValid() && member.BirthDate != stored.holderBirth && !mayBeHe) return;
    member.stored = stored.holder;
    if (stored.holderBirth.isValid()) member.BirthDate = stored.holderBirth;    // The user may have corrected it.
    member.familyBefore = stored.family;
}

// The user may have corrected the name or the terms of a policy, but hardly all that tells whose it is.
bool Matcher::IsAnother(TPolicyRecord record, const StoredPolicy& stored)
{
    const bool knowsBirthDates = record.DOB.isValid() && stored.holderBirth.isValid();
    const bool hasOtherTerms = record.DOC != stored.commencement || (knowsBirthDates && record.plan.PlanInternalNo != stored.plan);
    if (!hasOtherTerms || (knowsBirthDates && record.DOB == stored.holderBirth) || record.holder.isEmpty()) return false;
    CleanRecord(record);
    return !stored.holderName.isEmpty() && !MayBeHe(stored.holderName, record.holder) && !MayBeHe(stored.holderName, record.proposer);
}

void Matcher::Finish()
{
    const auto find = [this](const TPolicyRecord& record, Home family) {
        const Person adult{.to = record.DOC.addYears(-18)};
        const int named = MemberNamed(
            record.proposer, adult, record.address, [=, this] { return FamilyIn(family); }, family);
        return named == none ? SamePersonIn(family, record.proposer, adult) : named;
    };
    for (WorkPolicy& policy : book.policies) {
        const TPolicyRecord& record = policy.record;
        if (record.proposer == record.holder) continue;
        const int family = book.members[policy.holder].family;
        int second = find(record, family);
        if (second == none && record.plan.JointLife) {
            const QString told = keywords.SexOf(record.proposerSalutation), other = book.members[policy.holder].Sex == "F" ? "M" : "F";
            second = AddMember({{}, family, record.proposer, record.proposerSalutation, {}, told.isEmpty() ? other : told, {}, {}, record.address});
        }
        if (policy.proposer == none) policy.proposer = second;
        if (record.plan.JointLife) policy.jointHolder = second;
    }
    for (PolicyChange& change : book.changes) {
        const StoredPolicy& stored = change.stored;
        const bool lacksLife = change.record.plan.JointLife && !stored.jointHolder;
        if (!storedFamilies.contains(stored.family) || (stored.proposer && !lacksLife)) continue;
        TPolicyRecord record = change.record;
        CleanRecord(record);
        if (record.proposer == record.holder) continue;
        const int second = find(record, -stored.family);
        if (!stored.proposer) change.proposer = second;
        if (lacksLife) change.jointHolder = second;
    }
    for (const WorkFamily& family : std::as_const(storedFamilies))
        if (!familyByKey.contains(family.stored)) book.otherFamilies.push_back(family);
    for (const int family : std::as_const(familiesLeft))
        if (!book.families[family].stored && !std::ranges::count(book.members, family, &WorkMember::family)) book.families[family].Checked = false;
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
    static const QRegularExpression shri("\\bSH?R(I|EE) ?"), sector("\\bSECT?(?=\\W*\\d)");    // SHREE RAM is SHRIRAM, and SEC 8 is SECTOR 8
    const Address house = HouseOf(address);
    return (clean(house.Add1) + ' ' + clean(house.Add2) + ' ' + clean(house.Add3))
        .simplified()
        .toUpper()
        .replace(shri, "SHRI")
        .replace(sector, "SECTOR");
}

int Matcher::AddFamily(WorkFamily family)
{
    const int row = int(book.families.size());
    if (!family.stored) {
        family.Name = FreeName(family.Name, [this](const QString& name) { return familyByName.contains(name) || storedFamilyByName.contains(name); });
        family.ContactPerson = WithoutNumber(family.Name);
    }
    familyByName.insert(family.Name.toUpper(), row);
    book.families.push_back(family);
    if (!family.stored) KeepAddress({row, PlaceAt(family.address)});
    return row;
}

void Matcher::KeepAddress(const Known& known)
{
    std::vector<const Known*>& there = homesByLines[LinesOf(known.place.address)];
    if (known.place.key.isEmpty() || std::ranges::count(there, known.home, &Known::home)) return;
    const Known* kept = &knownHomes.emplace_back(known);
    there.push_back(kept);
    const Beginnings its = BeginningsOf(known.place.key);
    homesBySound[its.sound].push_back(kept);
    homesByName[its.name].push_back(kept);
    if (!its.twoNames.isEmpty()) homesByTwoNames[its.twoNames].push_back(kept);
}

int Matcher::FamilyIn(Home home)
{
    if (home >= 0) return home;
    home = joinedWith.value(home, home);
    if (!familyByKey.contains(-home)) familyByKey.insert(-home, AddFamily(storedFamilies[-home]));
    return familyByKey[-home];
}

const Matcher::Name& Matcher::Parts(const QString& name) const
{
    const auto known = names.find(name);
    if (known != names.end()) return known->second;
    const QString bare = BareName(name);
    return names[name] = {bare, bare.section(' ', 0, 0), bare.section(' ', -1), Soundex(name)};
}

Matcher::Newcomer Matcher::NewcomerOf(const TPolicyRecord& record) const
{
    Newcomer newcomer{record, PlaceAt(record.address), IsOneHouse(record.address)};
    for (const QString& name : record.proposer == record.holder ? QStringList{record.holder} : QStringList{record.holder, record.proposer})
        if (const QString surname = surnameFirst ? Parts(name).first : Parts(name).last; IsOwnName(surname))
            newcomer.surnames.emplace_back(name, surname);
    return newcomer;
}

// His name may be typed in another way. Where no birth dates are known, it must not only sound alike, and his age must fit.
bool Matcher::IsKnownAt(Home home, const TPolicyRecord& record) const
{
    const Name& his = Parts(record.holder);
    const auto isHe = [&](const WorkMember& member, QDate assumed) {
        if (member.BirthDate != record.DOB) return false;
        const Name& its = Parts(member.Name);
        const bool hasBirthDate = record.DOB.isValid();
        // Quickly told, where half a village is KUMAR.
        const bool sharesAWord = its.first == his.first || its.first == his.last || its.last == his.first ||
                                 (its.last == his.last && its.first.left(1) == his.first.left(1));
        const bool mayBeHe = (sharesAWord && (MayBeOneName(member.Name, record.holder) || IsShortened(member.Name, record.holder))) ||
                             (hasBirthDate && its.sound == his.sound && SoundsAlike(member.Name, record.holder));
        return mayBeHe && !AreManAndWoman(member.Name, record.holder) && (hasBirthDate || MayBe(HolderOf(record), member, assumed));
    };
    const int key = home < 0 ? -home : book.families[home].stored;
    const auto inTree = membersOfFamily.constFind(PlaceOf(home));
    if (inTree != membersOfFamily.constEnd() &&
        std::ranges::any_of(*inTree, [&](int row) { return isHe(book.members[row], book.members[row].AssumedBirthDate); }))
        return true;
    for (auto [name, end] = namesInStoredFamily.equal_range(key); name != end; ++name)
        if (const auto stored = storedMembers.constFind(*name); stored != storedMembers.constEnd())
            if (std::ranges::any_of(*stored, [&](const StoredMember& one) { return one.family == key && isHe(one.member, one.assumedBirthDate); }))
                return true;
    return false;
}

// Where an address may be that of several houses, or strangers may live there by now, only people of one surname are a family. In Kerala a wife has
// the name of her husband behind her own.
bool Matcher::MayLiveAt(const Known& known, const Newcomer& newcomer) const
{
    if (!MayBeOneTown(known.place.town, newcomer.place.town)) return false;
    if (!known.onlyRelatives && newcomer.isInOneHouse) return true;
    const WorkFamily& home = known.home < 0 ? *storedFamilies.find(-known.home) : book.families[known.home];
    const Name& family = Parts(home.Name);
    const auto isOfFamily = [&](const auto& named) {
        const auto& [name, surname] = named;
        if (surname == family.last || (known.onlyRelatives && toldSurnames.contains({home.stored, surname}))) return true;
        // The user may have turned the names of his book round.
        return surname == family.first && (surnameFirst || toldSurnames.contains({home.stored, surname}) || IsTurnedRound(name, family.bare));
    };
    return std::ranges::any_of(newcomer.surnames, isOfFamily) || IsKnownAt(known.home, newcomer.record);
}

Matcher::Home Matcher::FindHome(const TPolicyRecord& record) const
{
    const Newcomer newcomer = NewcomerOf(record);
    const Home home = FindHomeByLines(newcomer);
    return home == nowhere ? FindHomeBySound(newcomer) : home;
}

// In a village his own family goes before others of his surname, if the file has his birth date or age: a name alone may be that of a namesake.
Matcher::Home Matcher::FindHomeByLines(const Newcomer& newcomer) const
{
    Home first = nowhere;
    const TPolicyRecord& record = newcomer.record;
    for (const Known* known : homesByLines.value(LinesOf(record.address))) {
        if (!MayLiveAt(*known, newcomer)) continue;
        if ((record.DOB.isValid() || record.age) && IsKnownAt(known->home, record)) return known->home;
        if (first == nowhere) first = known->home;
    }
    if (!record.DOB.isValid() || newcomer.isInOneHouse) return first;
    // He may be known where the same village is written in another way.
    for (const Known* known : homesBySound.value(BeginningsOf(newcomer.place.key).sound))
        if (IsKnownAt(known->home, record) && Likeness(newcomer, *known) >= similarEnough) return known->home;
    return first;
}

// Percent; 0 in another town or house.
int Matcher::Likeness(const Newcomer& newcomer, const Known& known) const
{
    const Place& here = newcomer.place;
    if (here.key.isEmpty() || !MayLiveAt(known, newcomer)) return 0;
    const auto likenessOf = [&](const Place& its) {
        constexpr int mostReplaced = 2;    // KOTHRUD and KOTHROOD, but not SAI KRUPA and RAJ HEIGHTS
        return MayBeOneHouse(its.house, here.house) && Replaced(its.key, here.key) <= mostReplaced ? Similarity(its.key, here.key) : 0;
    };
    Address address = known.place.address;
    const bool namesHim =
        address.Add1.contains(newcomer.record.holder, Qt::CaseInsensitive) || address.Add1.contains(newcomer.record.proposer, Qt::CaseInsensitive);
    if (!namesHim) return likenessOf(known.place);
    address.Add1.clear();
    return likenessOf(PlaceAt(address));
}

Matcher::Home Matcher::FindHomeBySound(const Newcomer& newcomer) const
{
    Home best = nowhere;
    int likeness = similarEnough - 1;
    const Beginnings here = BeginningsOf(newcomer.place.key);
    for (const std::vector<const Known*>& homes :
         {homesBySound.value(here.sound), homesByName.value(here.twoNames), homesByTwoNames.value(here.name)})
        for (const Known* known : homes)
            if (const int its = Likeness(newcomer, *known); its > likeness) best = known->home, likeness = its;
    return best;
}

// The families of this name, and those in which somebody bears it.
std::vector<Matcher::Home> Matcher::HomesNamed(const QString& name, bool isMember) const
{
    std::vector<Home> homes;
    const QString capitals = name.toUpper();
    if (familyByName.contains(capitals)) homes.push_back(familyByName[capitals]);
    for (const int stored : storedFamilyByName.values(capitals)) homes.push_back(-stored);
    if (!isMember) return homes;
    for (const int member : membersByName.value(BareName(name)))
        if (!AreManAndWoman(book.members[member].Name, name)) homes.push_back(book.members[member].family);
    for (const StoredMember& member : storedMembers.value(BareName(name)))
        if (storedFamilies.contains(member.family) && !AreManAndWoman(member.member.Name, name)) homes.push_back(-member.family);
    return homes;
}

int Matcher::FindOrAddFamily(const TPolicyRecord& record)
{
    if (const int known = familyByCode.value(record.familyCode.toUpper(), none); known != none) return known;
    // A minor joins the family of his proposer.
    const bool byHolder = developmentOfficer || !IsMinor(record) || record.proposer == record.holder;
    const QString name = byHolder ? record.holder : record.proposer;
    Newcomer newcomer = NewcomerOf(record);
    if (developmentOfficer) newcomer.place.key.clear();
    const bool hasAddress = !newcomer.place.key.isEmpty();
    Home home = hasAddress ? FindHomeByLines(newcomer) : nowhere;
    if (home == nowhere && !byHolder) home = homeOfHolder.value(NameAt(name, record.address), nowhere);

    // Of namesakes the nearest one counts. The family of this name is not his if it is that of a namesake with another birth date.
    std::vector<Home> named;
    if (home == nowhere && (!byHolder || !memberNames.contains(name.toUpper()))) named = HomesNamed(name, !byHolder);
    const auto nearest = std::ranges::max_element(named, {}, [&](Home one) {
        const Place place = PlaceAt(AddressOf(one));
        return std::tuple(MayBeOneTown(place.town, newcomer.place.town), MayBeOneHouse(place.house, newcomer.place.house),
                          Likeness(newcomer, {one, place}));
    });
    if (home == nowhere && hasAddress) home = FindHomeBySound(newcomer);
    if (home == nowhere && nearest != named.end() && MayBeOneHouseInTown(AddressOf(*nearest), record.address)) home = *nearest;
    if (home != nowhere) return FamilyIn(home);
    return AddFamily({{}, name, byHolder ? record.holderSalutation : record.proposerSalutation, {}, record.address});
}

void Matcher::NameFamilyAfterEldest(int row)
{
    const WorkMember& newcomer = book.members[row];
    WorkFamily& family = book.families[newcomer.family];
    const QString name = newcomer.Name.toUpper();
    // A child's line may have come first, also in an earlier file: it begins with his name, and the end of the address is cut off.
    if (BareName(newcomer.Name) == BareName(family.Name) && !newcomer.address.Lines().isEmpty() &&
        (family.stored ? IsCutOff(family.address, newcomer.address) : LinesOf(newcomer.address) != LinesOf(family.address))) {
        family.address = newcomer.address;
        family.hasNewAddress = family.stored;
        KeepAddress({newcomer.family, PlaceAt(family.address)});
    }
    if (family.stored || !newcomer.BirthDate.isValid() || familyByName.contains(name) || storedFamilyByName.contains(name)) return;
    for (const int other : membersOfFamily[newcomer.family]) {
        const WorkMember& namesake = book.members[other];
        if (namesake.Name != family.Name) continue;
        if (namesake.BirthDate < newcomer.BirthDate || (namesake.BirthDate == newcomer.BirthDate && newcomer.Sex != "M")) return;
        familyByName.remove(family.Name.toUpper());
        familyByName.insert(name, newcomer.family);
        family.Name = newcomer.Name;
        family.ContactPerson = WithoutNumber(newcomer.Name);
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
        member.PrintName = PrintNameOf(member.Salutation, WithoutNumber(member.Name));
        member.Name = FreeName(member.Name, [this](const QString& name) { return memberNames.contains(name); });
    }
    memberNames << member.Name.toUpper();
    membersByName[BareName(member.Name)].push_back(row);
    membersOfFamily[member.family].push_back(row);
    book.members.push_back(member);
    return row;
}

// From now on he is found in the tree alone, with what the source says of him.
int Matcher::AddStored(const StoredMember& stored, int family)
{
    WorkMember member = stored.member;
    std::erase_if(storedMembers[BareName(member.Name)], [&](const StoredMember& one) { return one.member.stored == member.stored; });
    member.family = family;
    member.familyBefore = stored.family;
    member.address = book.families[family].address;
    return AddMember(member);
}

// An age may be that of the nearest birthday, and a year out of date.
Matcher::Person Matcher::Born(QDate known, QDate assumed)
{
    const QDate about = known.isValid() ? known : assumed;
    return about.isValid() ? Person{known, about.addYears(-2), about.addYears(2)} : Person{};
}

Matcher::Person Matcher::HolderOf(const TPolicyRecord& r) const
{
    Person holder = Born(r.DOB, r.age ? r.DOC.addYears(-*r.age) : QDate());
    if (r.proposer != r.holder && !r.plan.JointLife) {
        holder.parent = r.proposer;
        if (!holder.from.isValid()) holder.from = r.DOC.addYears(-18);
    }
    holder.salutation = r.holderSalutation;
    holder.sex = keywords.SexOf(r.holderSalutation);
    return holder;
}

// By birth date, age and sex.
bool Matcher::MayBe(const Person& person, const WorkMember& member, QDate assumed) const
{
    if (member.BirthDate.isValid() && person.birthDate.isValid())
        return member.BirthDate == person.birthDate || toldBirthDates.contains({member.stored, person.birthDate});
    const QDate born = member.BirthDate.isValid() ? member.BirthDate : assumed;
    const bool isOfAge = !born.isValid() || ((!person.from.isValid() || born >= person.from) && (!person.to.isValid() || born <= person.to));
    return isOfAge && !IsOfOtherSex(person, member);
}

// Only salutations tell it: earlier imports gave children the sex of their proposers.
bool Matcher::IsOfOtherSex(const Person& person, const WorkMember& member) const
{
    const QString told = keywords.SexOf(member.Salutation);
    return !person.sex.isEmpty() && !told.isEmpty() && person.sex != told;
}

// Namesakes with two different birth dates are two members. If a birth date is unknown, so are those of two towns, ages or sexes. One in the family
// that is near goes before all others, who must then live in the same house; one with this very birth date before those of whom none is known; and
// the one in the same house before the others in town.
int Matcher::MemberNamed(const QString& name, const Person& person, const Address& address, const std::function<int()>& familyOfProspect, Home near,
                         Among among)
{
    const QString bare = BareName(name);
    const std::vector<Home> ofParent = person.parent.isEmpty() ? std::vector<Home>() : HomesNamed(person.parent, true);
    // Is he near, of this birth date and in this house, and how alike are the addresses? Nothing of it if he is another person.
    using Proof = std::tuple<bool, bool, bool, int>;
    const auto proofOf = [&](const WorkMember& member, QDate assumed, Home home) {
        if (!MayBe(person, member, assumed) || AreManAndWoman(member.Name, name)) return Proof();
        const Address its = home == nowhere ? Address() : AddressOf(home);
        const bool isNear = near != nowhere && PlaceOf(home) == PlaceOf(near), isInTown = MayBeOneTown(its, address),
                   isInHouse = isInTown && MayBeOneHouse(House(its), House(address)),
                   hasBirthDate = member.BirthDate.isValid() && person.birthDate.isValid();
        if (isNear || hasBirthDate || isInHouse)
            return Proof(isNear, hasBirthDate, isInHouse, isInHouse ? 1 + Similarity(AddressKey(its), AddressKey(address)) : 0);
        const bool mayHaveMoved = isInTown && near == nowhere &&
                                  (person.parent.isEmpty() || std::ranges::count(ofParent, PlaceOf(home), [this](Home one) { return PlaceOf(one); }));
        return Proof(false, false, false, mayHaveMoved);
    };
    Proof best;
    int row = none;
    std::optional<StoredMember> fromBook;
    for (const int one : among == Everybody ? membersByName.value(bare) : std::vector<int>()) {
        const WorkMember& member = book.members[one];
        if (const Proof proof = proofOf(member, member.AssumedBirthDate, member.family); proof > best) best = proof, row = one;
    }
    for (const StoredMember& stored : storedMembers.value(bare)) {
        const Home home = storedFamilies.contains(stored.family) ? -stored.family : nowhere;
        if (const Proof proof = proofOf(stored.member, stored.assumedBirthDate, home); proof > best) best = proof, fromBook = stored;
    }
    if (!fromBook) return row;
    return AddStored(*fromBook, storedFamilies.contains(fromBook->family) ? FamilyIn(-fromBook->family) : familyOfProspect());
}

// Where the files have RAO ANIL VIJAY, the agent may write Anil Rao.
QString Matcher::GivenNameFirst(const QString& name) const
{
    const QStringList words = BareName(name).split(' ');
    const bool isTurned = surnameFirst && SurnameIn(words) != words.last();
    return WithoutMohammed(isTurned ? SurnameLast(words).join(' ') : name);
}

// His name may be typed in another way. One of this birth date is he, also with another middle name; else the only one whom name and age fit.
int Matcher::SamePersonIn(Home home, const QString& name, const Person& person)
{
    const bool isProposer = !person.from.isValid() && person.to.isValid();    // His age isn't known, but the family is his.
    const bool isChild = !person.parent.isEmpty();
    enum Likeness { Other, Fits, Same };
    const QString other = GivenNameFirst(name);
    const auto likenessOf = [&](const WorkMember& member, QDate assumed) {
        if (!MayBe(person, member, assumed) || AreManAndWoman(member.Name, name) || IsNamedAfter(member.Name, name)) return Other;
        const QString its = GivenNameFirst(member.Name);
        const bool hasBirthDate = member.BirthDate.isValid() && person.birthDate.isValid(),
                   hasSameEnds = HasSameEnds(its, other) || IsTurnedRound(member.Name, name) ||
                                 IsOneWithSri(member.Salutation, member.Name, person.salutation, name);
        if (!hasSameEnds && (IsOfOtherSex(person, member) || (isChild && AreOfTwins(its, other)))) return Other;
        // The date that was corrected in his record may be that of a brother or sister, for whom he was taken.
        const bool isHisBirthDate = hasBirthDate && member.BirthDate == person.birthDate;
        if (isHisBirthDate && (hasSameEnds || IsShortened(its, other) || HasSameGivenName(its, other) ||
                               (SoundsAlike(member.Name, name) && SoundsAlike(its, other)) || SoundsTurnedRound(member.Name, name)))
            return Same;
        // A child of whom no age is known may be taken for a father of that name.
        const bool mayBeFather = isChild && (!person.from.isValid() || !(member.BirthDate.isValid() || assumed.isValid()));
        const bool mayBeHe = MayBeOneName(member.Name, name);
        return mayBeHe && (hasBirthDate || isProposer || ((hasSameEnds || LacksSurname(its, other)) && !mayBeFather)) ? Fits : Other;
    };
    const int key = home < 0 ? -home : book.families[home].stored;
    int row = none, fitting = 0;
    std::optional<StoredMember> fromBook;
    for (const int one : membersOfFamily.value(PlaceOf(home))) {
        const WorkMember& member = book.members[one];
        const Likeness likeness = likenessOf(member, member.AssumedBirthDate);
        if (likeness == Same) return one;
        if (likeness == Fits) row = one, ++fitting;
    }
    for (const QString& bare : namesInStoredFamily.values(key))
        for (const StoredMember& stored : storedMembers.value(bare)) {
            const Likeness likeness = stored.family == key ? likenessOf(stored.member, stored.assumedBirthDate) : Other;
            if (likeness == Same) return AddStored(stored, FamilyIn(home));
            if (likeness == Fits) fromBook = stored, ++fitting;
        }
    return fitting != 1 ? none : fromBook ? AddStored(*fromBook, FamilyIn(home)) : row;
}

// A stored member of this birth date whose middle name is written in another way, or left out.
int Matcher::StoredNamesakeIn(int family, const QString& name, QDate born)
{
    const int key = book.families[family].stored;
    for (const QString& bare : namesInStoredFamily.values(key))
        for (const StoredMember& stored :
             HasSameEnds(GivenNameFirst(bare), GivenNameFirst(name)) ? storedMembers.value(bare) : std::vector<StoredMember>())
            if (stored.family == key && born.isValid() && stored.member.BirthDate == born && !AreManAndWoman(stored.member.Name, name) &&
                !IsNamedAfter(stored.member.Name, name))
                return AddStored(stored, family);
    return none;
}

// Without a birth date his address tells him from his namesakes.
QString Matcher::PersonIn(const TPolicyRecord& r)
{
    return r.DOB.isValid() ? BareName(r.holder) + '\n' + r.DOB.toString(Qt::ISODate) : NameAt(r.holder, r.address);
}

// Whose name or birth date the user has put right, or who has married: the source has him as before, also in a policy that is stored.
int Matcher::HolderOfStored(const TPolicyRecord& r)
{
    const auto [key, name, told] = storedHolders.value(PersonIn(r));
    if (!key || AreManAndWoman(told, r.holder)) return none;
    const auto isHe = [&](const WorkMember& member, QDate assumed) {
        return member.stored == key && (r.DOB.isValid() || MayBe(HolderOf(r), member, assumed));
    };
    for (int row = 0; row < std::ssize(book.members); ++row)
        if (isHe(book.members[row], book.members[row].AssumedBirthDate)) return row;
    for (const StoredMember& stored : storedMembers.value(BareName(name)))
        if (isHe(stored.member, stored.assumedBirthDate) && storedFamilies.contains(stored.family))
            return AddStored(stored, FamilyIn(-stored.family));
    return none;
}

int Matcher::FindOrAddMember(const TPolicyRecord& r)
{
    if (const int known = memberByCode.value((r.familyCode + '\n' + r.personCode).toUpper(), none); known != none) return known;
    const auto before = std::ssize(book.members);
    if (const int named = MemberNamed(r.holder, HolderOf(r), r.address, [&] { return FindOrAddFamily(r); }); named != none) {
        WorkMember& member = book.members[named];
        if (named >= before) member.address = r.address;
        LearnBirthDate(named, r);
        return named;
    }
    if (const int holder = HolderOfStored(r); holder != none) return holder;
    const int family = FindOrAddFamily(r);
    const int same = SamePersonIn(family, r.holder, HolderOf(r));
    const int row = same != none ? same : AddMember({{}, family, r.holder, r.holderSalutation, {}, r.sex, r.DOB, {}, r.address});
    LearnBirthDate(row, r);
    if (same == none) NameFamilyAfterEldest(row);
    return row;
}

// Where the file has only ages, one birth date with which he was so old at the commencement of each of his policies, as far as there is one.
void Matcher::LearnBirthDate(int row, const TPolicyRecord& r)
{
    if (!book.members[row].BirthDate.isValid()) book.members[row].BirthDate = r.DOB;
    if (r.DOB.isValid() || !r.age) return;
    QDate& assumed = book.members[row].AssumedBirthDate;
    const QDate born = r.DOC.addYears(-*r.age), latest = r.plan.NearBirthday ? born.addMonths(6) : born;
    const auto known = bornBetween.constFind(row);
    const auto [from, to] = known == bornBetween.constEnd() ? std::pair(QDate(1800, 1, 1), latest) : *known;
    const std::pair both(std::max(from, latest.addYears(-1).addDays(1)), std::min(to, latest));
    if (both.first > both.second) return;
    bornBetween.insert(row, both);
    assumed = std::clamp(assumed.isValid() ? assumed : born, both.first, both.second);
}

}
