#include "import/analysis/Names.h"
#include "import/analysis/Likeness.h"
#include "import/analysis/Salutations.h"
#include "platform/system/CleanText.h"
#include <QRegularExpression>
#include <QSet>

namespace importing {
namespace {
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

// MANUBEN and MANJU DEVI are women, MANUBHAI and RAJ KUMAR men. But ANITA KUMAR may also be ANITA KUMARI, DEVI LAL is a man, and PARVEEN either.
QString SexOf(const QString& written, const QString& given, const Name& name)
{
    static const QRegularExpression woman("\\w{3}(?<!\\b(REU|BHA)) ?(BEN|BAI)\\b"), man("\\b(DEVI DAS|PARVEEN)\\b");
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
    static const QRegularExpression respect("(?<=\\w{3})(?<!\\bBHA) ?(BHAI|BEN)\\b"), mohammed("\\b(MD|M[OU]HD|M[AOU]HA?MM?[AE]D)\\b"),
        kumar("(?<=\\w{3} )KR\\b"), chandra("(?<=\\w{3} )CH(?= \\w{2})");
    return WithoutSalutations(WithoutNumber(name).toUpper().remove('\''))
        .remove(respect)
        .replace(mohammed, "MOHAMMED")
        .replace('.', ' ')
        .simplified()
        .replace(kumar, "KUMAR")
        .replace(chandra, "CHANDRA");
}

// Files begin all names with the surname, or end them with it. There stand words that are hardly ever in the middle, as the names of fathers and
// husbands are. If that doesn't tell it, there stand fewer different words than at the other end.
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
    const auto isGiven = [&](const QString& word) { return 5 * ends[word].given > ends[word].first + ends[word].last; };
    long givenLast = 0;    // how many more than first
    for (const QStringList& words : whole) givenLast += isGiven(words.last()) - isGiven(words.first());
    constexpr size_t few = 20;    // In a few names it is chance how many words differ.
    const bool isEnough = whole.size() > few;
    const bool fewerFirst = isEnough && 3 * firstWords.size() < 2 * lastWords.size(),
               fewerLast = isEnough && 3 * lastWords.size() < 2 * firstWords.size();
    const bool isClear = 3 * std::abs(givenLast) >= std::ssize(whole);
    surnameFirst = isClear ? givenLast > 0 : fewerFirst;
    surnameLast = isClear ? givenLast < 0 : fewerLast;

    for (const SharedWord& word : sharedWords)    // Each counts as one name.
        if (*word.sex) sexes[Spelt(word.word)] = *word.sex == 'F' ? Sexes{0, 1, 1} : Sexes{1};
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

// One salutation in ten may be wrong. In GADDAM SURESH BABU, where the surname stands first, SURESH tells that he is a man.
bool Names::IsOfWoman(const QString& name) const
{
    const Name& read = Read(name);
    if (!read.sex.isEmpty()) return read.sex == "F";
    const Sexes given = sexes.value(read.words[read.given].text);
    return given.called > 9 * given.men && std::ranges::none_of(read.words, [&](const Name::Word& word) {
               const Sexes its = sexes.value(word.text);
               return its.men && !its.women;
           });
}

// Each word looks for its counterpart, or for its initial. Who has a word of his own where the other has another one is somebody else, and so is who
// lacks the other's given name.
NameLikeness Compare(const Name& one, const Name& other)
{
    if (one.words == other.words) return NameLikeness::Same;
    if (const auto joined = JoinedAs(other, one)) return Compare(*joined, other);
    if (const auto joined = JoinedAs(one, other)) return Compare(one, *joined);
    const bool hasSameGiven = one.words[one.given] == other.words[other.given];
    if (one.anyOrder == other.anyOrder) {
        // SURESH VIJAY PATIL is no VIJAY SURESH PATIL. But RAM NARESH YADAV is YADAV RAM NARESH: RAM tells somebody only where it stands first.
        const auto tellsIn = [](const Name& name, const Name::Word& given) {
            return std::ranges::any_of(name.words, [&](const Name::Word& word) { return word == given && !word.isShared; });
        };
        const bool isOther =
            !hasSameGiven && one.surname == other.surname && tellsIn(one, other.words[other.given]) && tellsIn(other, one.words[one.given]);
        return isOther ? NameLikeness::Other : NameLikeness::TurnedRound;
    }
    using Word = const Name::Word&;
    struct Side {
        const Name& name;
        unsigned left = (1U << name.words.size()) - 1;    // a bit for each word that has found none
        bool Lacks(size_t word) const { return left >> word & 1; }
        bool LacksAny(bool (*is)(Word)) const
        {
            for (size_t i = 0; i < name.words.size(); ++i)
                if (Lacks(i) && is(name.words[i])) return true;
            return false;
        }
    };
    Side its{one}, others{other};
    const auto pair = [&](auto fits) {
        int pairs = 0;
        for (size_t i = 0; i < one.words.size(); ++i)
            for (size_t j = 0; j < other.words.size() && its.Lacks(i); ++j)
                if (others.Lacks(j) && fits(one.words[i], other.words[j])) its.left -= 1U << i, others.left -= 1U << j, ++pairs;
        return pairs;
    };
    const int own = pair([](Word a, Word b) { return a == b && !a.isShared && !a.IsInitial(); });
    pair([](Word a, Word b) { return a == b; });
    const bool hasGiven = !its.Lacks(one.given) && !others.Lacks(other.given);
    const bool hasOtherGiven = its.Lacks(one.given) && others.Lacks(other.given);
    // The initial behind a given name is a relative's: VISHNU S KALE isn't SANGEETA VISHNU KALE, his wife.
    const auto isRelativeOf = [](const Side& he, const Side& she) {
        const size_t behind = he.name.given + 1;
        return !he.Lacks(he.name.given) && she.Lacks(she.name.given) && behind < he.name.words.size() && he.name.words[behind].IsInitial();
    };
    const bool isOfFamily = own > 1 && one.surname == other.surname && (isRelativeOf(its, others) || isRelativeOf(others, its));
    const int initials = pair([](Word a, Word b) { return (a.IsInitial() || b.IsInitial()) && a.initial == b.initial; });

    if (its.left && others.left) {
        const auto isOwn = [](Word word) { return !word.isShared; };
        const auto isInitial = [](Word word) { return word.IsInitial(); };
        const bool hasOtherInitial = its.LacksAny(isInitial) || others.LacksAny(isInitial);
        const SharedWord* shared = FindShared(one.words[one.given].text);
        const bool hasOwn = hasGiven && !(shared && *shared->sex == 'M');    // RAM LAL, RAM NARESH and RAM PRASAD are brothers.
        if (hasOwn && !hasOtherInitial && !(its.LacksAny(isOwn) && others.LacksAny(isOwn))) return NameLikeness::LacksWords;
        if (hasOwn && own == 1 && one.isGivenSure && one.given == 0 && other.given == 0) return NameLikeness::OnlyGiven;
        const auto left = [](const Side& side) { return side.name.words[std::countr_zero(side.left)].text; };
        const bool isOneWord = std::has_single_bit(its.left) && std::has_single_bit(others.left);
        // BABU is short for BABURAO, and KANTI for KANTILAL.
        const auto isShortFor = [](const QString& one, const QString& whole) { return one.size() > 2 && whole.startsWith(one); };
        const bool isShort = hasGiven && (isShortFor(left(its), left(others)) || isShortFor(left(others), left(its)));
        return isOneWord && (isShort || SoundAlike(left(its), left(others))) ? NameLikeness::Slip : NameLikeness::Other;
    }
    if (hasOtherGiven || isOfFamily || its.Lacks(one.given) || others.Lacks(other.given) || (!hasGiven && !own)) return NameLikeness::Other;
    // BALU SURESH isn't B SURESH, unless his birth date tells it: P VENKATA RAMANA is P V RAMANA.
    if (one.isGivenSure && other.isGivenSure && !hasSameGiven) return its.left || others.left ? NameLikeness::Other : NameLikeness::Slip;
    if (!hasGiven && own == 1) return NameLikeness::OnlyInitials;    // and the surname; but K MOHAN RAO is KOTHA MOHAN RAO
    return !its.left && !others.left && initials ? NameLikeness::HasInitials : NameLikeness::LacksWords;
}

}
