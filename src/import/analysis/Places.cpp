#include "import/analysis/Places.h"
#include "import/analysis/Likeness.h"
#include <QRegularExpression>

namespace importing {
namespace {
QString AllLines(const Address& address) { return (address.Add1 + '\n' + address.Add2 + '\n' + address.Add3).toUpper(); }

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

// S/O RAM PRASAD tells who lives there, and his wife's line has another name. Without the number of a house the rest may be a whole village.
Address HouseOf(const Address& address)
{
    static const QRegularExpression relative("(?<!\\w)([DHSW]/O|C/O(?=[^\\d,]*$))(?!\\w)[^\\d,]*", QRegularExpression::CaseInsensitiveOption);
    if (!address.Lines().contains("/O") || !HasHouseNumber(address)) return address;
    Address house = address;
    for (QString* line : {&house.Add1, &house.Add2, &house.Add3}) line->remove(relative);
    return house;
}

// A line may be too short for its last word, of which the other address has more.
bool EndsInAWordOf(const Address& other, const QString& line)
{
    const QString letters = OnlyLetters(line.toUpper()), all = OnlyLetters(other.Lines());
    const qsizetype at = all.indexOf(letters);
    return at >= 0 && at + letters.size() < all.size() && all[at + letters.size()].isLetter();
}

// Addresses are compared only if they share one of these: all lines, or the first number and a first name that sounds alike. Flat 12 is not flat 14,
// but it is FLAT NO 12. What else a line tells, and where, differs from file to file. Where a blank is missing, the first two names of one address
// are the first name of the other: GANDHI NAGAR is GANDHINAGAR. These must have the same letters, since RAM NAGAR sounds like RAMKRISHNA.
QSet<QString> KeysOf(const Place& place)
{
    static const QRegularExpression number("0*\\K\\d+"), initials("(?<=\\b[A-Z]) (?=[A-Z]\\b)"), name("[A-Z]{2,}"),
        common("\\b([A-Z]{0,3} ?NO(?=\\s*\\d)|(DOOR|FLAT|PLOT|ROOM|HOUSE|BUILDING|BLDG|NEAR|NR|OPP|OPPOSITE|"
               "AT|MU|PO|POST|AP|ATPOST|MUPO|VPO|VILL|VILLAGE|GRAM)\\b)");
    const QString names = QString(place.key).remove(initials).remove(common);    // M G ROAD is MG ROAD
    const QString house = number.match(place.key).captured();
    auto all = name.globalMatch(names);
    const QString first = all.hasNext() ? all.next().captured() : names, second = all.hasNext() ? all.next().captured() : QString();
    return {place.lines, Soundex(first) + house, first + house, first + second + house};
}

int LikenessOf(const Place& a, const Place& b)
{
    constexpr int mostReplaced = 2;    // KOTHRUD and KOTHROOD, but not SAI KRUPA and RAJ HEIGHTS
    if (a.lines == b.lines) return AreInOneTown(a, b) ? 100 : 0;
    return MayBeOneHouse(a, b) && Replaced(a.key, b.key) <= mostReplaced ? Similarity(a.key, b.key) : 0;
}
}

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

Place::Place(const Address& whole, const Keywords& keywords) : address(HouseOf(whole)), pin(whole.Zip), hasHouseNumber(HasHouseNumber(address))
{
    lines = AllLines(address);
    // SHREE RAM NGR is SHRIRAM NAGAR, and SEC 8 is SECTOR 8. A line may have been cut to any beginning of a word, such as ST of STATION.
    static const std::pair<QRegularExpression, const char*> spellings[] = {{QRegularExpression("\\bSH?R(I|EE) ?"), "SHRI"},
                                                                           {QRegularExpression("\\bSECT?(?=\\W*\\d)"), "SECTOR"},
                                                                           {QRegularExpression("NA?GR\\b"), "NAGAR"},
                                                                           {QRegularExpression("\\bRD\\b"), "ROAD"},
                                                                           {QRegularExpression("\\bSOC\\b"), "SOCIETY"}};
    const auto clean = [&](const QString& line) { return keywords.RemoveUnwantedCharacters(line); };
    key = (clean(address.Add1) + ' ' + clean(address.Add2) + ' ' + clean(address.Add3)).simplified().toUpper();
    for (const auto& [written, as] : spellings) key.replace(written, as);

    // Kerala's houses have names, as KALATHIL BHAVAN. Elsewhere a BHAVAN or NIVAS is a building with many flats.
    static const QRegularExpression named("^(?!NEAR|OPP|NR|BEHIND).*\\w( HOUSE| VEEDU| ILLAM| MANZIL| NILAYAM| ?\\(H\\))[,\\n]"),
        namedThere("^(?!NEAR|OPP|NR|BEHIND).*\\w ?(VILAS|BHAVAN|SADAN|NIVAS|MANDIR|VILLA|COTTAGE)(AM)?[,\\n]"),
        office("\\b(KRISHI|V[IY]DYUTH?I?|VIKAS|SANCHAR|A+YA?KAR|JALA|RAJ|VIDYA) ?BHAVAN"), pinThere("^6[789]"),
        employer("\\bC/O\\b.*\\b(LTD|LIMITED|CO|COMPANY|CORPORATION|MILLS?|WORKS|FACTORY|BANK|OFFICE|SCHOOL|COLLEGE|HOSPITAL|DEPOT|DEPT|APO)\\b");
    const bool hasName = lines.contains(named) || (pin.contains(pinThere) && lines.contains(namedThere) && !lines.contains(office));
    isOneHouse = (hasHouseNumber || hasName) && !AllLines(whole).contains(employer);

    static const QRegularExpression notAPin("\\D|^0+$");
    pin.remove(notAPin);
    if (!address.City.isEmpty()) town = QString(address.City + ' ').replace("New Delhi", "Delhi", Qt::CaseInsensitive);

    static const QRegularExpression sign("0*\\K\\d+|(?<![A-Z])(?<![A-Z]')[A-Z](?!'?[A-Z])");
    for (const QString& line : {address.Add1, address.Add2, address.Add3})
        for (auto all = sign.globalMatch(line.toUpper()); all.hasNext();) {
            const auto one = all.next();
            const bool mayBeCutOff = one.capturedEnd() == line.size() && line.back().isLetter();
            signs.push_back({one.captured(), mayBeCutOff ? line : QString()});
        }
    std::ranges::sort(signs, {}, &Sign::text);
}

// Many towns have an M. G. Road. A town is told by its PIN code, else by its name, behind which that of a part may stand: Thane West. New Delhi is
// Delhi, but Navi Mumbai is no Mumbai.
bool AreInOneTown(const Place& a, const Place& b)
{
    if (!a.pin.isEmpty() && !b.pin.isEmpty()) return a.pin == b.pin;
    return a.town.startsWith(b.town, Qt::CaseInsensitive) || b.town.startsWith(a.town, Qt::CaseInsensitive);
}

// Either may leave a sign out, but not have another instead. Flat 05 is flat 5, but flat 5 in sector 5 is not flat 6 there.
bool MayBeOneHouse(const Place& a, const Place& b)
{
    if (!AreInOneTown(a, b)) return false;
    const auto signsOf = [](const Place& place, const Place& other) {
        std::vector<QStringView> signs;
        for (const auto& [text, cutOff] : place.signs)
            if (cutOff.isEmpty() || !EndsInAWordOf(other.address, cutOff)) signs.push_back(text);
        return signs;
    };
    const std::vector<QStringView> its = signsOf(a, b), others = signsOf(b, a);
    return std::ranges::includes(its, others) || std::ranges::includes(others, its);
}

int Places::Add(const Address& address)
{
    const QString text = QStringList{address.Add1, address.Add2, address.Add3, address.City, address.Zip}.join('\n').toUpper();
    if (const auto known = numbers.constFind(text); known != numbers.constEnd()) return *known;
    const int number = int(places.size());
    numbers.insert(text, number);
    const Place& place = places.emplace_back(address, keywords);
    near.emplace_back();
    if (place.key.isEmpty()) return number;
    near[number].push_back({number, 100});
    for (const QString& key : KeysOf(place)) {
        for (const int other : byKeys[key]) {
            const bool isKnown = std::ranges::count(near[number], other, &Neighbour::place) > 0;
            const int likeness = isKnown ? 0 : LikenessOf(place, places[other]);
            if (likeness < similarEnough) continue;
            near[number].push_back({other, likeness});
            near[other].push_back({number, likeness});
        }
        byKeys[key].push_back(number);
    }
    return number;
}

}
