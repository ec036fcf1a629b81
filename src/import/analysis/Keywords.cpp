#include "import/analysis/Keywords.h"
#include "import/analysis/Likeness.h"
#include "platform/data/Database.h"
#include "platform/system/CleanText.h"
#include <QRegularExpression>

namespace importing {
namespace {
constexpr auto anyCase = Qt::CaseInsensitive;

bool RemoveFirst(QString& text, const QString& part, const QString& instead = {})
{
    const qsizetype at = text.indexOf(part, 0, anyCase);
    if (at >= 0) text.replace(at, part.size(), instead);
    return at >= 0;
}

bool CutEnd(QString& text, const QString& part) { return text.endsWith(part, anyCase) && (text.chop(part.size()), true); }
bool CutStart(QString& text, const QString& part) { return text.startsWith(part, anyCase) && (text.remove(0, part.size()), true); }

// Only a whole word counts: there is no city AGRA in AGRAWAL NIWAS.
qsizetype IndexOfWord(const QString& text, const QString& word, qsizetype from)
{
    if (from < 0) return -1;
    for (qsizetype at = from - 1; (at = text.indexOf(word, at + 1)) >= 0;) {
        const qsizetype end = at + word.size();
        const bool joinsBefore = at > 0 && text[at - 1].isLetter() && word.front().isLetter();
        const bool joinsAfter = end < text.size() && text[end].isLetter() && word.back().isLetter();
        if (!joinsBefore && !joinsAfter) return at;
    }
    return -1;
}

const QString ofStreets = "ROAD|STREET|LANE|MARG|PATH|HIGHWAY|BYPASS|COLONY|NAGAR|CHOWK|NAKA|GATE|BAZAA?R|PETH|SOCIETY|CHS|APARTMENTS?|APTS?|"
                          "BUILDING|BLDG|HOUSE|BHAVAN|BHAWAN|HOTEL|BANK";

// Behind a name: SURAT SADAN.
const QString ofHouses = "NIWAS|NIVAS|SADAN(AM)?|VILLA|MANZIL|NILAYAM|ILLAM|VEEDU";

// And not a second name, though the letter P may stand in either. RD PATIL and KALI PADA DAS are names, MAIN RD and GHOSH PARA are none.
bool IsAddress(const QString& line)
{
    static const QRegularExpression word(
        "\\d|^\\W*[CSDW]/O\\b|\\(H\\)|^\\w+(PARAMBIL|PURAYIL|VEETTIL)\\b|(?<=\\w )(RD|ST)\\b|ALAYAM\\b|\\b(" + ofStreets + '|' + ofHouses +
            "|NEAR|NR|OPP|OPPOSITE|BEHIND|AT|P ?O|VPO|MU|POST|VILL|VILLAGE|GRAM|TAL|DIST|"
            "KUNJ|NIKETAN|WADA|WADI|CHAWL|GALL?I|VIHAR|"
            "COMPLEX|QUARTERS|OFFICE|SCHOOL|TEMPLE|MANDIR|MASJID|STATION|STAND|HEIGHTS|TOWERS?|RESIDENCY|ENCLAVE|ESTATE|PARK|GARDENS?|"
            "BAUG|LAYOUT|MOHALLA|WARD|FALIYU|FALIYA|FALIA|SHERI|KHADKI|VAS|TEKRI|PARA|PADA(?! \\w)|TOLA|PARAMBIL|"
            "SALAI|THERU|VEETHI|VEEDHI|AGRAHARAM|A/P)\\b",
        QRegularExpression::CaseInsensitiveOption);
    return line.contains(word);
}

// SURAT SADAN is a house, PIMPRI KHURD a village, and NAGPUR SPORTS CLUB may stand in any town. `rest` follows the name of a place inside a line;
// where that is the client's town, few words can.
bool IsOfHouse(const QString& rest)
{
    static const QRegularExpression end(
        "^(\\W*$|\\s*[,;]|\\W*(CITY|CAMP|CANTT?|CANTONMENT|EAST|WEST|NORTH|SOUTH|DISTT?|DISTRICT|TAL|TALUKA|TQ|PIN|INDIA)\\b)");
    return !rest.contains(end);
}

// The letters of C/O SHINDE M.S. are those of a name, those of RAJESH BHAVAN M P belong to the house, and those of A.P. TAL KARAD say "at post".
bool IsNoState(const QString& before, const QString& rest)
{
    static const QRegularExpression name("^\\W*[CSDWH]/O\\W+(\\w+\\W+){1,2}$|\\b(HOUSE|BHAVAN|BHAWAN|" + ofHouses + ") $"),
        taluka("^\\W*(TAL|TALUKA|TQ)\\b");
    return before.contains(name) || rest.contains(taluka);
}

// In TAL SATARA, VIA NASHIK and BANK OF BARODA the name is not that of the client's town. `before` goes before the name.
bool IsOfRegion(const QString& before)
{
    static const QRegularExpression region("\\b(TAL|TALUKA?|TQ|TA|TEH|TEHSIL|VIA|NEAR|NR|VILL|VILLAGE|MOH|MOHALLA|BANK OF)[^\\w,]*"
                                           "((AND|PO|P\\.O|POST|PS)[^\\w,]*)*$");
    return before.toUpper().contains(region);
}

// The letters of a line end here.
qsizetype EndOfLetters(const QString& line)
{
    qsizetype end = line.size();
    while (end > 0 && !line[end - 1].isLetter()) --end;
    return end;
}
}

Keywords::Keywords(std::vector<Rule> rules)
{
    std::ranges::stable_sort(rules, std::greater(), [](const Rule& rule) { return rule.keyword.trimmed().size(); });
    for (const Rule& rule : rules)
        if (!rule.keyword.isEmpty()) byType[rule.type].push_back({rule.type, rule.keyword.toUpper(), rule.value});
}

Keywords Keywords::Load()
{
    std::vector<Rule> rules;
    for (QSqlQuery rule = Db().Run("select Type, CheckFor, AddSpace, ReplaceWith from CheckImportData order by CheckImportDataInternalNo");
         rule.next();)
        rules.push_back({*rule.value(0).toString().toLatin1().constData(), rule.value(1).toString() + (rule.value(2).toBool() ? " " : ""),
                         rule.value(3).toString()});
    return Keywords(rules);
}

const std::vector<Keywords::Rule>& Keywords::Of(char type) const
{
    static const std::vector<Rule> none;
    const auto found = byType.find(type);
    return found == byType.end() ? none : found->second;
}

const Keywords::Rule* Keywords::FirstIn(const QString& text, char type) const
{
    for (const Rule& rule : Of(type))
        if (text.contains(rule.keyword, anyCase)) return &rule;
    return nullptr;
}

Keywords::Salutation Keywords::CleanName(QString& name) const
{
    static const QRegularExpression inBrackets("^\\((\\w+\\.?)\\)\\s*"), word("[\\p{L}\\p{M}]{2}");
    Salutation salutation;
    name = TrimUnwantedCharacters(name);
    for (bool isTitle = true; isTitle;) {    // Behind a title, which tells no sex, another one may follow.
        QString rest = QString(name).replace(inBrackets, "\\1 ");
        const auto rule = std::ranges::find_if(Of('S'), [&](const Rule& one) { return CutStart(rest, one.keyword); });
        if (rule == Of('S').end()) break;
        salutation.sex = rule->value;
        if (!rest.trimmed().isEmpty() && !rest.contains(word)) break;    // KUMARI P. has no other name.
        name = TrimUnwantedCharacters(rest);
        if (salutation.written.isEmpty()) salutation.written = rule->keyword.trimmed();
        isTitle = rule->value.isEmpty();
    }
    return salutation;
}

QString Keywords::SexOf(const QString& salutation) const
{
    const auto rule = std::ranges::find(Of('S'), salutation.toUpper(), [](const Rule& r) { return r.keyword.trimmed(); });
    return rule == Of('S').end() ? QString() : rule->value;
}

QString Keywords::TrimUnwantedCharacters(QString text) const
{
    const auto isUnwanted = [this](QChar c) { return std::ranges::any_of(Of('U'), [c](const Rule& rule) { return rule.keyword == c.toUpper(); }); };
    text = text.trimmed();
    while (!text.isEmpty() && isUnwanted(text.back())) text.chop(1);
    while (!text.isEmpty() && isUnwanted(text.front())) text.remove(0, 1);
    return text.trimmed();
}

QString Keywords::RemoveUnwantedCharacters(QString text) const
{
    for (const Rule& rule : Of('U')) text.remove(rule.keyword);
    return text.trimmed();
}

// ---- addresses

// DIST SATARA is not the city of that name, nor is DIST-SATARA or SATARA (DIST).
bool Keywords::IsDistrict(const QString& line, qsizetype at, qsizetype size) const
{
    const QString before = TrimUnwantedCharacters(line.left(at)), behind = OnlyLetters(line.mid(at + size));
    return std::ranges::any_of(Of('I'), [&](const Rule& rule) {
        return behind == rule.keyword || IndexOfWord(before, rule.keyword, before.size() - rule.keyword.size()) >= 0;
    });
}

// SATARA ROAD is a street, and so is MUMBAI PUNE ROAD; PUNE WEST APARTMENT is a house. `rest` follows the name of a place.
bool Keywords::IsInStreet(const QString& rest) const
{
    static const QRegularExpression street("^((EAST|WEST|NORTH|SOUTH) )?(RD|ST|" + ofStreets + ")\\b"), gap("^\\W+");
    const QString next = QString(rest).remove(gap);
    return next.contains(street) || std::ranges::any_of(Of('C'), [&](const Rule& place) {
               return next.startsWith(place.keyword) && IsInStreet(next.sliced(place.keyword.size()));
           });
}

// THANE (W) is Thane West. In ANDHERI (W), MUMBAI the side is that of the suburb. `rest` follows the name of a city.
const Keywords::Rule* Keywords::SideIn(const QString& rest) const
{
    const QString next = TrimUnwantedCharacters(rest);
    const auto side = std::ranges::find_if(Of('R'), [&](const Rule& one) { return next.startsWith(one.keyword); });
    return side == Of('R').end() ? nullptr : &*side;
}

QString Keywords::ExtractAddressKeyword(QString& line, char type, Place place, bool hasPin) const
{
    // MUMBAI-50 is a part of the PIN code 400050, if that is known.
    static const QRegularExpression zone("^\\s*(-\\s*\\d{1,3}\\b(?! ?\\d)|\\d{1,3}\\W*$)"), initials("^\\w\\W");
    QString upper = line;
    for (QChar& c : upper) c = c.toUpper();    // Letter by letter, so that the places stay the same.
    qsizetype end = EndOfLetters(upper);
    for (const Rule& part : Of('R'))    // THANE (W)
        if (const qsizetype at = upper.lastIndexOf(part.keyword); type == 'C' && at >= 0 && at + part.keyword.size() >= end)
            end = EndOfLetters(upper.left(at));
    std::vector<Rule> rules = Of(type);
    if (type == 'D') std::ranges::copy(Of('C'), back_inserter(rules));    // Many districts bear the name of their city.
    for (const Rule& rule : rules) {
        const qsizetype at = IndexOfWord(upper, rule.keyword, place == AtTheEnd ? end - rule.keyword.size() : 0);
        if (at < 0) continue;
        const bool isDistrict = IsDistrict(upper, at, rule.keyword.size());
        if ((rule.type == 'C' && isDistrict != (type == 'D')) || (type != 'I' && !isDistrict && IsOfRegion(upper.left(at)))) continue;
        qsizetype behind = at + rule.keyword.size();
        if (type == 'T' && rule.keyword.contains(initials) && IsNoState(upper.left(at), upper.sliced(behind))) continue;
        const Rule* side = type == 'C' ? SideIn(upper.sliced(behind)) : nullptr;
        if (side) behind = upper.indexOf(side->keyword, behind) + side->keyword.size();
        const QString rest = upper.sliced(behind);
        if (IsInStreet(rest) || (place == Anywhere && type != 'I' && !isDistrict && IsOfHouse(rest))) continue;
        const QString whole = line;
        line.remove(at, behind - at + (hasPin && type == 'C' ? zone.match(rest).capturedLength() : 0));
        if (type == 'D' && ExtractAddressKeyword(line, 'I', AtTheEnd).isEmpty()) ExtractAddressKeyword(line, 'I', Anywhere);
        if (type == 'D' && IsOfRegion(line)) line = whole;    // TAL & DIST SATARA
        return side ? rule.value + side->value : rule.value;
    }
    return {};
}

// A place mostly stands at the end of the last line. Inside a line it may only name a street: SATARA ROAD, BIBWEWADI lies in Pune.
void Keywords::ExtractCityDistrictState(Address& address) const
{
    const std::vector<QString*> lines{&address.Add1, &address.Add2, &address.Add3};
    // The PIN code has its own place. It is no part of a telephone number.
    const QString digits = KeepDigits(address.Zip);
    const QRegularExpression pin("(\\bPIN\\W*(CODE\\W*)?(NO\\W*)?)?(?<!\\d)" + digits.left(3) + "\\W{0,3}" + digits.mid(3) + "(?!\\d)",
                                 QRegularExpression::CaseInsensitiveOption);
    const bool hasPin = digits.size() == 6;
    for (QString* line : lines)
        if (hasPin && line->contains(pin)) *line = TrimUnwantedCharacters(line->remove(pin));
    for (const auto& [type, value] : {std::pair{'T', &address.State}, {'C', &address.City}, {'D', &address.District}}) {
        for (auto line = lines.rbegin(); line != lines.rend() && value->isEmpty(); ++line)
            *value = ExtractAddressKeyword(**line, type, AtTheEnd, hasPin);
        for (auto line = lines.begin(); line != lines.end() && value->isEmpty(); ++line)
            *value = ExtractAddressKeyword(**line, type, Anywhere, hasPin);
    }
    // Of BHOPAL (M.P.), INDIA.
    static const QRegularExpression leftOver("\\(\\W*\\)|[\\s,.:-]+$|^\\W*INDIA\\W*$", QRegularExpression::CaseInsensitiveOption);
    for (QString* line : lines) *line = TrimUnwantedCharacters(line->remove(leftOver));
}

// ---- two names in one field

// ANIL SHAH & MEENA SHAH
bool Keywords::SplitCouple(TPolicyRecord& record) const
{
    static const QRegularExpression both("^(.+?)\\s*(?:&|\\bAND\\b)\\s*(.+)$", QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch names = both.match(record.holder);
    if (!names.hasMatch()) return false;
    const QString first = names.captured(1);
    QString second = names.captured(2);
    if (std::ranges::any_of(Of('S'), [&](const Rule& rule) { return rule.keyword.trimmed() == first.toUpper(); })) {
        CleanName(second);
        record.holder = first + ' ' + second;    // MR & MRS SHAH: she has no name of her own.
        return false;
    }
    record.holder = first;
    record.proposer = second;
    return true;
}

// What stands before a marker is the proposer. The life assured follows it or a separator, or stands in the first line of the address. A last P is an
// initial beside another marker, of whoever isn't known to be a child, and where that line is the house of others, too.
bool Keywords::TakeMarkerFromHolder(QString& holder, QString& proposer, const TPolicyRecord& record) const
{
    const QString other = proposer.trimmed().isEmpty() ? record.address.Add1 : proposer;
    QString both = holder + ' ' + other;
    const bool isInitial = !record.IsKnownMinor() || record.sharesFirstLine || TakeMarker(both);
    if (CutEnd(holder, " PR") || (!isInitial && CutEnd(holder, " P"))) {
        proposer = std::exchange(holder, other);
        return true;
    }
    const Rule* marker = FirstIn(holder, 'P');
    if (!marker) return false;
    proposer = CopyBefore(holder, marker->keyword);
    holder = CopyAfter(holder, marker->keyword);
    if (holder.trimmed().isEmpty()) holder = other;
    return true;
}

bool Keywords::TakeMarker(QString& name) const
{
    if (Of('P').empty()) return false;
    if (RemoveFirst(name, " PR ", " ") || CutEnd(name, " PR")) return true;
    const Rule* marker = FirstIn(name, 'P');
    return marker && RemoveFirst(name, marker->keyword);
}

// A separator at either end of the second name means that the first one is the proposer.
void Keywords::TurnAtSeparator(QString& holder, QString& proposer) const
{
    if (std::ranges::none_of(Of('L'), [&](const Rule& rule) { return CutEnd(proposer, rule.keyword) || CutStart(proposer, rule.keyword); })) return;
    if (!Of('P').empty() && !CutEnd(holder, " PR ") && !CutStart(holder, " PR ")) {
        if (CutEnd(holder, " P ")) return;
        if (!CutStart(holder, " P "))
            for (const Rule& rule : Of('P'))
                if (CutEnd(holder, rule.keyword) || CutStart(holder, rule.keyword)) break;
    }
    std::swap(holder, proposer);
}

void Keywords::SplitHolderAndProposer(TPolicyRecord& record) const
{
    if (record.plan.JointLife && SplitCouple(record)) return;
    const QString firstLine = record.address.Add1;
    QString holder = TrimUnwantedCharacters(record.holder), proposer;
    if (const Rule* separator = FirstIn(holder, 'L')) {
        proposer = CopyAfter(holder, separator->keyword);
        holder = CopyBefore(holder, separator->keyword);
        if (RemoveUnwantedCharacters(proposer).size() <= 3) proposer.clear();
    }
    bool found = TakeMarkerFromHolder(holder, proposer, record);
    bool lineUsed = found && holder == firstLine;
    const bool isInLine = proposer.trimmed().isEmpty();
    if (isInLine) {
        proposer = firstLine;
        lineUsed = true;
    }
    // In SUNIL P PATIL PR, as in the name of a grown-up, P is an initial.
    found = found || TakeMarker(proposer) || (record.IsKnownMinor() && RemoveFirst(proposer, " P ", " ")) || FirstIn(proposer, 'L');
    if (!found || (isInLine && IsAddress(firstLine))) {    // KALI PADA DAS has the name of a hamlet.
        proposer.clear();
        lineUsed = false;
    }
    TurnAtSeparator(holder, proposer);
    // A name that merely ends with the initial P must not give way to a street or to nothing.
    if (holder.trimmed().isEmpty() || (holder == firstLine && IsAddress(holder))) {
        record.proposer.clear();
        return;
    }
    record.proposer = proposer;
    record.hasUnusedName = !isInLine && proposer.isEmpty();
    record.holder = holder;
    if (lineUsed) record.address.Add1.clear();
}

}
