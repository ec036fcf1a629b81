#include "import/analysis/Names.h"
#include "import/analysis/Likeness.h"
#include "import/analysis/Salutations.h"
#include "platform/system/CleanText.h"
#include <QRegularExpression>
#include <QSet>

namespace importing {
namespace {
// Behind a name BHAI and BEN tell respect, but BHABEN is a whole name.
const QString behindName = "(?<=\\w{3})(?<!\\bBHA)";

// What files and agents write in two ways, in the order in which it is replaced. A blank stands for the beginning or end of a word.
constexpr std::pair<const char*, const char*> spellings[] = {
    {"Y ", "I "},      {"DRA ", "DER "},                                             // REDDY, REDDI; RAJENDRA, RAJENDER
    {"VASA ", "VAS "}, {"WARA ", "WAR "}, {"NATHA ", "NATH "}, {"HEWS ", "HEW "},    // SRINIVASA, SRINIVAS; MATHEWS, MATHEW
    {"AA", "A"},       {"EE", "I"},       {"OO", "U"},                               // GEETA, GITA
    {"AU", "O"},       {"OU", "O"},       {"OW", "O"},                               // CHAUDHARI, CHOUDHARI, CHOWDHARI
    {"AI", "E"},       {"EI", "E"},                                                  // SHAIKH, SHEIKH, SHEKH
    {"BH", "B"},       {"CH", "C"},       {"DH", "D"},         {"GH", "G"},       {"KH", "K"}, {"SH", "S"}, {"TH", "T"},    // LATHA, LATA
    {"X", "KS"},       {"W", "V"},        {"V", "B"},    // LAXMI, LAKSHMI; VIKAS, BIKAS
    {" SK ", " SEK "},                                   // SHAIKH
    {" SRI", " "}                                        // SRI NIVASA RAO, whose SRI looks like a salutation, is SRINIVASA RAO.
};

// Many who are no family share these words. KUMAR tells a man, DEVI a woman.
struct SharedWord {
    const char* word;
    const char* sex = "";
    bool isBefore = false;    // His own name follows.
};
constexpr SharedWord sharedWords[] = {
    {"KUMAR", "M"}, {"SINGH", "M"},         {"LAL", "M"},        {"RAM", "M"},    {"CHAND", "M"},   {"DAYAL", "M"}, {"PRASAD", "M"}, {"VALI", "M"},
    {"ALI"},        {"MOHAMMED", "", true}, {"ABDUL", "", true}, {"KUMARI", "F"}, {"KAUR", "F"},    {"DEVI", "F"},  {"RANI", "F"},   {"BEGUM", "F"},
    {"BIBI", "F"},  {"BEE", "F"},           {"BANO", "F"},       {"KHATUN", "F"}, {"PARVEEN", "F"}, {"BAI", "F"},   {"SELVI", "F"}};

QString Spelt(const QString& word)
{
    if (word.size() < 2) return word;
    QString text = ' ' + word + ' ';
    for (const auto& [one, other] : spellings) {
        const QString changed = QString(text).replace(QLatin1String(one), QLatin1String(other));
        if (changed.size() > 4) text = changed;    // SRI may be the whole name.
    }
    text = text.trimmed();
    for (qsizetype i = text.size() - 1; i > 0; --i)
        if (text[i] == text[i - 1]) text.remove(i, 1);    // REDDY, REDY
    return text;
}

const SharedWord* FindShared(const QString& spelt)
{
    static const QHash<QString, const SharedWord*> all = [] {
        QHash<QString, const SharedWord*> words;
        for (const SharedWord& one : sharedWords) words.insert(Spelt(one.word), &one);
        return words;
    }();
    return all.value(spelt);
}

// RAM SINGH and DEVI MURUGAN have words of their own that stand behind those of others.
std::vector<Name::Word> WordsOf(const QStringList& written)
{
    std::vector<Name::Word> words;
    bool isFirst = true;
    for (const QString& word : written) {
        const QString text = Spelt(word);
        const SharedWord* shared = FindShared(text);
        const bool isShared = shared && (!isFirst || shared->isBefore);
        words.push_back({text, word.isEmpty() ? QChar() : word[0], isShared});
        if (text.size() > 1 && !isShared) isFirst = false;
    }
    return words;
}

QStringList OwnWords(const std::vector<Name::Word>& words)
{
    QStringList own;
    for (const Name::Word& word : words)
        if (!word.isShared && !word.IsInitial()) own << word.text;
    return own;
}

// MANUBEN and MANJU DEVI are women, MANUBHAI and RAJ KUMAR men. But ANITA KUMAR may also be ANITA KUMARI, and DEVI LAL and PARVEEN SHARMA are men.
QString SexOf(const QString& written, const QString& given, const Name& name)
{
    static const QRegularExpression woman(behindName + "(?<!\\bREU) ?(BEN|BAI)\\b"),
        man("\\b(DEVI DAS|PARVEEN(?!.*\\b(KHAN|SH[AE]I|S[AY]+[EI]D|SIDDI|QURE|ANSARI|PATHAN|MULLA|AKHTAR|BANU|SULTANA)))\\b");
    if (written.contains(woman)) return "F";
    if (written.contains(given + "BHAI") || written.contains(given + " BHAI")) return "M";
    QString sex;
    for (size_t i = 0; i < name.words.size(); ++i) {
        const SharedWord* word = FindShared(name.words[i].text);
        const QString told = word ? word->sex : "";
        const bool isMansName = i == name.given && ((i + 1 < name.words.size() && name.words[i + 1].isShared) || (i == 0 && written.contains(man)));
        if (told == "F" && !isMansName) return told;
        if (told == "M" && i != name.given && !QString("AIU").contains(given.back())) sex = told;
    }
    return sex;
}

bool SoundAlike(const QString& one, const QString& other) { return Soundex(one) == Soundex(other) && Similarity(one, other) >= similarEnough; }

// OM PRAKASH RAO as the other is written, who has OMPRAKASH in one word.
std::optional<Name> JoinedAs(const Name& other, const Name& one)
{
    for (size_t i = 0; i + 1 < one.words.size(); ++i) {
        const QString &first = one.words[i].text, &second = one.words[i + 1].text;
        const auto both = std::ranges::find_if(other.words, [&](const Name::Word& word) {
            return word.text.size() == first.size() + second.size() && word.text.startsWith(first) && word.text.endsWith(second);
        });
        if (both == other.words.end() || one.words[i].IsInitial() || one.words[i + 1].IsInitial()) continue;
        Name joined = one;
        joined.words[i] = *both;
        joined.words.erase(joined.words.begin() + long(i) + 1);
        joined.given -= joined.given > i;
        return joined;
    }
    return {};
}
}

QString BareName(const QString& name)
{
    static const QRegularExpression respect(behindName + " ?(BHAI|BEN)\\b"), mohammed("\\b(MD|M[OU]HD|M[AOU]HA?MM?[AE]D)\\b"),
        kumar("(?<=\\w{3} )KR\\b"), chandra("(?<=\\w{3} )CH(?= \\w{2})");
    return WithoutSalutations(WithoutNumber(name).toUpper().remove('\''))
        .remove(respect)
        .replace(mohammed, "MOHAMMED")
        .replace('.', ' ')
        .simplified()
        .replace(kumar, "KUMAR")
        .replace(chandra, "CHANDRA");
}

// Files begin all names with the surname, or end them with it. There stand fewer different words than at the other end, or words that are never in
// the middle, as the names of fathers and husbands are.
Names::Names(const std::vector<Bearer>& all)
{
    static const QRegularExpression proposer(" PR$");
    QSet<QString> names, firstWords, lastWords;
    for (const Bearer& one : all)
        if (one.isWhole) names << BareName(one.name).remove(proposer);    // Somebody may have many policies.
    std::vector<QStringList> whole;
    for (const QString& name : std::as_const(names)) {
        const std::vector<Name::Word> words = WordsOf(name.split(' '));
        const QStringList own = OwnWords(words);
        const bool isAlone = own.size() == 1 && !words[0].isShared;    // ABDUL ANSARI may have no other name of his own.
        for (const QString& word : isAlone ? own : own.mid(1, own.size() - 2)) ++ends[word].given;
        if (own.size() < 2) continue;
        ++ends[own.first()].first;
        ++ends[own.last()].last;
        firstWords << own.first();
        lastWords << own.last();
        whole.push_back(own);
    }
    const auto countGiven = [&](const QString& (QStringList::*end)() const) {
        return std::ranges::count_if(whole, [&](const QStringList& words) { return ends[(words.*end)()].given > 0; });
    };
    const auto givenFirst = countGiven(&QStringList::first), givenLast = countGiven(&QStringList::last);
    constexpr size_t few = 20;    // In a few names it is chance how many words differ.
    const bool isEnough = whole.size() > few;
    const bool fewerFirst = isEnough && 3 * firstWords.size() < 2 * lastWords.size(),
               fewerLast = isEnough && 3 * lastWords.size() < 2 * firstWords.size();
    surnameFirst = fewerFirst || givenLast > 2 * givenFirst;
    surnameLast = !surnameFirst && (fewerLast || givenFirst > 2 * givenLast);

    for (const SharedWord& word : sharedWords)    // Each counts as one name.
        if (*word.sex) sexes[Spelt(word.word)] = *word.sex == 'F' ? Sexes{0, 1} : Sexes{1};
    for (const auto& [name, told, isWhole] : all) {
        const Name& read = Read(name);
        const QString& sex = told.isEmpty() ? read.sex : told;
        for (size_t i = 0; i < read.words.size(); ++i) {
            if (sex.isEmpty() || read.words[i].IsInitial()) continue;
            Sexes& its = sexes[read.words[i].text];
            ++(sex == "F" ? its.women : its.men);
            its.called += sex == "F" && i == read.given;
        }
    }
}

// Many have the same surname, and it never stands in the middle. Where the source has one order, few names are turned round; else it must be clear.
QString Names::SurnameIn(const QStringList& words) const
{
    const auto weigh = [this](const QString& word) {
        const Ends at = ends.value(word);
        return (surnameLast ? -at.first : at.first) + (surnameFirst ? -at.last : at.last) - 3 * at.given;
    };
    const QString &usual = surnameFirst ? words.first() : words.last(), &other = surnameFirst ? words.last() : words.first();
    const int least = surnameFirst || surnameLast ? 1 : 2;
    return weigh(other) > std::max(1, least * weigh(usual)) ? other : usual;
}

const Name& Names::Read(const QString& name) const
{
    const QString written = name.toUpper();
    if (const auto found = known.find(written); found != known.end()) return found->second;
    const QStringList bare = BareName(written).split(' ');
    Name read{WordsOf(bare)};
    if (const QStringList own = OwnWords(read.words); own.size() > 1) read.surname = SurnameIn(own);
    const auto given =
        std::ranges::find_if(read.words, [&](const Name::Word& word) { return !word.IsInitial() && !word.isShared && word.text != read.surname; });
    if (given != read.words.end()) read.given = size_t(given - read.words.begin());
    const Ends at = ends.value(read.words[read.given].text);
    read.isGivenSure = 3 * at.given > at.first + at.last;
    if (!bare[0].isEmpty()) read.sex = SexOf(written, bare[read.given], read);
    QStringList texts;
    for (const Name::Word& word : read.words) texts << word.text;
    texts.sort();
    read.anyOrder = texts.join(' ');
    return known[written] = read;
}

// One salutation in ten may be wrong. Each other word must stand in a woman's name, too: LAXMI NARAYAN and GADDAM SURESH are men, though SMT LAXMI
// and SMT GADDAM are women.
bool Names::IsOfWoman(const QString& name) const
{
    const Name& read = Read(name);
    if (!read.sex.isEmpty()) return read.sex == "F";
    const Sexes given = sexes.value(read.words[read.given].text);
    return given.called > 9 * given.men && std::ranges::all_of(read.words, [&](const Name::Word& word) {
               const Sexes its = sexes.value(word.text);
               return word.IsInitial() || (its.women && its.men <= 9 * its.women);
           });
}

namespace {
using Word = const Name::Word&;

bool HaveSameGiven(const Name& one, const Name& other) { return one.words[one.given] == other.words[other.given]; }

// SURESH VIJAY PATIL is no VIJAY SURESH PATIL. But RAM NARESH YADAV is YADAV RAM NARESH: RAM tells somebody only where it stands first.
NameLikeness CompareOrder(const Name& one, const Name& other)
{
    const auto tellsIn = [](const Name& name, Word given) {
        return std::ranges::any_of(name.words, [&](Word word) { return word == given && !word.isShared; });
    };
    const bool isOther =
        !HaveSameGiven(one, other) && one.surname == other.surname && tellsIn(one, other.words[other.given]) && tellsIn(other, one.words[one.given]);
    return isOther ? NameLikeness::Other : NameLikeness::TurnedRound;
}

// One of two names, with a bit for each word that has no counterpart in the other.
struct Side {
    const Name& name;
    unsigned alone = (1U << name.words.size()) - 1;
    bool IsAlone(size_t word) const { return alone >> word & 1; }
    bool IsGivenAlone() const { return IsAlone(name.given); }
    bool HasAlone(bool (*is)(Word)) const
    {
        for (size_t i = 0; i < name.words.size(); ++i)
            if (IsAlone(i) && is(name.words[i])) return true;
        return false;
    }
    const QString& FirstAlone() const { return name.words[size_t(std::countr_zero(alone))].text; }
    // The initial behind a given name is a relative's: VISHNU S KALE isn't SANGEETA VISHNU KALE, his wife.
    bool IsRelativeOf(const Side& other) const
    {
        const size_t behind = name.given + 1;
        return !IsGivenAlone() && other.IsGivenAlone() && behind < name.words.size() && name.words[behind].IsInitial();
    }
};

struct Pairs {
    Side one, other;
    int own, initials;                             // how many have the same word, which few others have, and how many only its initial
    bool haveGiven, haveOtherGiven, isRelative;    // by the words that are the same: both given names have found theirs, or neither has
};

// Each word looks for the same one in the other name, and then for its initial.
Pairs PairWords(const Name& name, const Name& otherName)
{
    Side one{name}, other{otherName};
    const auto pair = [&](bool (*fits)(Word, Word)) {
        int pairs = 0;
        for (size_t i = 0; i < name.words.size(); ++i)
            for (size_t j = 0; j < otherName.words.size() && one.IsAlone(i); ++j)
                if (other.IsAlone(j) && fits(name.words[i], otherName.words[j])) one.alone -= 1U << i, other.alone -= 1U << j, ++pairs;
        return pairs;
    };
    const int own = pair([](Word a, Word b) { return a == b && !a.isShared && !a.IsInitial(); });
    pair([](Word a, Word b) { return a == b; });
    const bool haveGiven = !one.IsGivenAlone() && !other.IsGivenAlone(), haveOtherGiven = one.IsGivenAlone() && other.IsGivenAlone();
    const bool isRelative = own > 1 && name.surname == otherName.surname && (one.IsRelativeOf(other) || other.IsRelativeOf(one));
    const int initials = pair([](Word a, Word b) { return (a.IsInitial() || b.IsInitial()) && a.initial == b.initial; });
    return {one, other, own, initials, haveGiven, haveOtherGiven, isRelative};
}

// Each has words that the other lacks. The first line that holds tells how alike they are.
NameLikeness CompareDifferent(const Pairs& pairs)
{
    using enum NameLikeness;
    const auto& [one, other, own, initials, haveGiven, haveOtherGiven, isRelative] = pairs;
    const auto isOwn = [](Word word) { return !word.isShared; };
    const auto isInitial = [](Word word) { return word.IsInitial(); };
    const SharedWord* shared = FindShared(one.name.words[one.name.given].text);
    const bool haveOwn = haveGiven && !(shared && *shared->sex == 'M');    // RAM LAL, RAM NARESH and RAM PRASAD are brothers.
    const bool isOtherName = one.HasAlone(isInitial) || other.HasAlone(isInitial) || (one.HasAlone(isOwn) && other.HasAlone(isOwn));
    if (haveOwn && !isOtherName) return LacksWords;    // MANJU KUMARI and MANJU DEVI
    if (haveOwn && own == 1 && one.name.isGivenSure && one.name.given == 0 && other.name.given == 0) return OnlyGiven;
    if (!std::has_single_bit(one.alone) || !std::has_single_bit(other.alone)) return Other;
    const QString &word = one.FirstAlone(), &its = other.FirstAlone();
    // BABU is short for BABURAO, and KANTI for KANTILAL.
    const auto isShortFor = [](const QString& part, const QString& whole) { return part.size() > 2 && whole.startsWith(part); };
    return (haveGiven && (isShortFor(word, its) || isShortFor(its, word))) || SoundAlike(word, its) ? Slip : Other;
}

// One has all words of the other, or their initials. The first line that holds tells how alike they are.
NameLikeness CompareShorter(const Pairs& pairs)
{
    using enum NameLikeness;
    const auto& [one, other, own, initials, haveGiven, haveOtherGiven, isRelative] = pairs;
    const bool isWhole = !one.alone && !other.alone;
    if (haveOtherGiven || isRelative) return Other;                  // RAMESH K and KANNAN R
    if (one.IsGivenAlone() || other.IsGivenAlone()) return Other;    // RAMESH PATIL and SUNITA RAMESH PATIL, his wife
    if (!haveGiven && !own) return Other;
    // BALU SURESH isn't B SURESH, unless his birth date tells it: P VENKATA RAMANA is P V RAMANA.
    if (one.name.isGivenSure && other.name.isGivenSure && !HaveSameGiven(one.name, other.name)) return isWhole ? Slip : Other;
    if (!haveGiven && own == 1) return OnlyInitials;    // and the surname; but K MOHAN RAO is KOTHA MOHAN RAO
    return isWhole && initials ? HasInitials : LacksWords;
}
}

// Who has a word of his own where the other has another one is somebody else, and so is who lacks the other's given name.
NameLikeness Compare(const Name& one, const Name& other)
{
    if (one.words == other.words) return NameLikeness::Same;
    if (const auto joined = JoinedAs(other, one)) return Compare(*joined, other);
    if (const auto joined = JoinedAs(one, other)) return Compare(one, *joined);
    if (one.anyOrder == other.anyOrder) return CompareOrder(one, other);
    const Pairs pairs = PairWords(one, other);
    return pairs.one.alone && pairs.other.alone ? CompareDifferent(pairs) : CompareShorter(pairs);
}

}
