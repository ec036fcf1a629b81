#include "fixtures/People.h"
#include "import/Import.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/DataFile.h"
#include "support/TestDatabase.h"

using namespace importing;

namespace {
// How people are called, live and are written down in a part of the country. In `ways`, G is the given name, M the middle one, S the surname, a small
// letter its initial, and + the BHAI or BEN behind a name. Each branch prefers one of the ways.
struct Region {
    QStringList men, women, surnames;
    QStringList mensMiddle, womensMiddle;    // none: the father's or husband's name
    QStringList streets, villages;           // Villages have no house numbers.
    QStringList ways;
};

const Region regions[] = {
    {{"RAJESH", "SURESH", "MUKESH", "MANOJ", "SANJAY", "VIJAY", "ANIL", "RAKESH", "RAMESH", "MAHESH", "DILIP", "RAJENDRA", "GURPREET", "RAM"},
     {"SUNITA", "ANITA", "MANJU", "REETA", "REKHA", "GEETA", "SARITA", "KIRAN", "SANJU", "LAXMI", "GURPREET", "NEELAM"},
     {"YADAV", "SHARMA", "GUPTA", "MISHRA", "CHOUDHARY", ""},
     {"KUMAR", "SINGH", "PRASAD"},
     {"DEVI", "KUMARI", "KAUR"},
     {"H NO %1|SHIV NAGAR|GAYA|823001", "QTR NO %1|SECTOR 5|BOKARO|827006"},
     {"VILL SARAIYA|PO BELA|GAYA|823001", "VILL RAMPUR|PO MAHUA|VAISHALI|844122"},
     {"G M S", "G m S", "G M"}},
    {{"MANU", "KANU", "HIRA", "SHANTI", "BHANU", "RAMAN", "NATU", "DINESH", "MAHESH", "RAMESH", "JAYANTI", "BHARAT"},
     {"MANU", "KANTA", "SAVITA", "RAMILA", "SHANTA", "HANSA", "GEETA", "BHANU", "HIRA", "JAYA"},
     {"PATEL", "PATEL", "SHAH", "PARMAR", "SOLANKI", "DESAI"},
     {},
     {},
     {"%1 UMIYA SOCIETY|NR BUS STAND|ANAND|388001", "B/%1 SHANTI NAGAR|VALLABH VIDYANAGAR|ANAND|388120"},
     {"AT POST KARAMSAD|TAL ANAND|ANAND|388325"},
     {"S G+ M+", "S G M+", "S G+ M", "S G+ m", "S G+", "G+ M+ S", "G+ m S"}},
    {{"RAMESH", "MURUGAN", "SELVAM", "KUMAR", "GANESAN", "SENTHIL", "MANI", "BALU", "SURESH", "VELU", "RAVI", "MOHAN"},
     {"SUMATHI", "LATHA", "SUJATHA", "SHANTHI", "SELVI", "MEENA", "KALA", "DEVI", "PRIYA", "JAYANTHI", "MALA"},
     {""},
     {},
     {},
     {"NO %1 GANDHI STREET|ANNA NAGAR|MADURAI|625020", "DOOR NO %1|KAMARAJ STREET|MADURAI|625001"},
     {"MAIN ROAD|MELUR|MADURAI|625106"},
     {"m G", "m.G", "G m", "G M"}},
    {{"THOMAS", "MATHEW", "GEORGE", "JOSEPH", "VARGHESE", "RAJESH", "SUNIL", "BIJU", "SAJI", "RAJAN", "PRADEEP", "PAUL"},
     {"ANNAMMA", "MARIAMMA", "LEELA", "BINDHU", "SHEEBA", "SUJA", "ALEYAMMA", "RADHA", "SINDHU", "MINI"},
     {"KALATHIL", "PUTHEN", "VALIYA", "MADATHIL", "KUNNATH"},
     {},
     {},
     {"KALATHIL HOUSE %1|THANA|KANNUR|670012", "%1 PALLI ROAD|CHALAD PO|KANNUR|670014"},
     {"MADAYI|PAYANGADI|KANNUR|670358"},
     {"G m s", "m s G", "m.s.G", "G M s"}},
    {{"RAMESH", "TUKARAM", "ANIL", "SUNIL", "VIJAY", "SANJAY", "BALU", "SURESH", "SACHIN", "VISHNU", "DILIP", "RAJENDRA"},
     {"SUNITA", "VAISHALI", "KALPANA", "SANGEETA", "ALKA", "USHA", "ASHA", "REKHA", "ANITA", "KAVITA", "VIJAYA"},
     {"PATIL", "SHINDE", "MORE", "KALE", "JADHAV", "KULKARNI"},
     {},
     {},
     {"FLAT NO %1 SAI KRUPA|KOTHRUD|PUNE|411038", "PLOT NO %1|SHIVAJI NAGAR|SATARA|415001"},
     {"AT POST KALE|TAL KARAD|SATARA|415110"},
     {"G M S", "G m S", "S G M", "G S"}}};

// The agent's clients, of whom the test knows who they are. Branches write them down in many ways. SEED=7 BOOKS=50 imports other books.
class KnownPeople : public testing::Test {
protected:
    struct Person {
        QString given, middle, surname;
        bool isWoman;
        QDate born;
        QStringList home;
    };

    void Settle(const Region& place, bool knowsBirthDates)
    {
        people.clear();
        usual = dice.Pick(place.ways);
        std::set<QString> taken;
        const auto add = [&](const Person& one) {
            // Namesakes of one town whose birth dates are the same or unknown can't be told apart by anybody: he may have moved.
            const QString born = knowsBirthDates ? one.born.toString() : "";
            if (taken.insert(one.given + (one.isWoman ? " F " : " M ") + one.home[3] + born).second) people.push_back(one);
        };
        for (int house = 1; house <= 20; ++house) {
            const QStringList home =
                QString(dice.Pick(dice.Chance(30) ? place.villages : place.streets)).replace("%1", QString::number(house * 3)).split('|');
            const QString surname = dice.Pick(place.surnames), father = dice.Pick(place.men);
            const auto middle = [&](const QStringList& names, const QString& relative) { return names.isEmpty() ? relative : dice.Pick(names); };
            const QDate born = QDate(1955, 1, 1).addDays(dice.Roll(0, 10'000));
            const Person man{dice.Pick(place.men), middle(place.mensMiddle, father), surname, false, born, home};
            add(man);
            // Who doesn't know his birthday has that of many others. His wife has it, too, if her name tells them apart.
            const QString woman = dice.Pick(place.women);
            const bool hasHisBirthDate = dice.Chance(20) && woman[0] != man.given[0] && woman[0] != man.middle[0];
            add({woman, middle(place.womensMiddle, man.given), surname, true, born.addDays(hasHisBirthDate ? 0 : dice.Roll(1, 2000)), home});
            if (dice.Chance(30)) add({dice.Pick(place.men), man.middle, surname, false, born.addDays(dice.Roll(400, 3000)), home});
            if (dice.Chance(30))
                add({dice.Pick(place.men), middle(place.mensMiddle, man.given), surname, false, born.addDays(dice.Roll(8000, 9000)), home});
        }
    }

    QString Spelt(QString text)
    {
        static const std::pair<const char*, const char*> spellings[] = {
            {"KUMAR ", "KR "},     {"GEETA", "GITA"},    {"REETA", "RITA"},     {"LAXMI", "LAKSHMI"}, {"RAJENDRA", "RAJENDER"}, {"DILIP", "DILEEP"},
            {"MISHRA", "MISRA"},   {"LATHA", "LATA"},    {"SHANTHI", "SANTHI"}, {"BINDHU", "BINDU"},  {"MATHEW", "MATHEWS"},    {"SHINDE", "SINDE"},
            {"H NO ", "H.NO."},    {"DOOR NO ", "NO "},  {"FLAT NO ", "FLAT "}, {"NAGAR", "NGR"},     {"STREET", "ST"},         {"SOCIETY", "SOC"},
            {"VILL ", "VILLAGE "}, {"AT POST ", "A/P "}, {"PO ", "POST "}};
        for (const auto& [one, other] : spellings)
            if (dice.Chance(15)) text.replace(one, other);
        return text;
    }
    QString Name(const Person& one, const QString& way)
    {
        QString name;
        QChar before;
        for (const QChar letter : way) {
            const QString& word = letter.toUpper() == 'G' ? one.given : letter.toUpper() == 'M' ? one.middle : one.surname;
            if (letter == '+')
                name += one.isWoman && before == 'G' ? "BEN" : "BHAI";
            else if (letter.isLetter())
                name += letter.isLower() ? word.left(1) : word;
            else
                name += letter;
            before = letter;
        }
        return name.simplified();
    }
    // New policies, `least` to `most` of each person.
    std::vector<DataLine> Sell(const Region& place, int least, int most, bool knowsBirthDates)
    {
        std::vector<DataLine> sold;
        for (size_t row = 0; row < people.size(); ++row)
            for (int count = dice.Roll(least, most); count > 0; --count) {
                const Person& one = people[row];
                const QDate begun(dice.Roll(2014, 2022), dice.Roll(1, 12), dice.Roll(1, 28));
                holders.push_back(row);
                sold.push_back({.policyNo = QString::number(first + holders.size() - 1),
                                .holder = Spelt(Name(one, dice.Chance(70) ? usual : dice.Pick(place.ways))),
                                .add1 = Spelt(one.home[0]),
                                .add2 = Spelt(one.home[1]),
                                .add3 = one.home[2],
                                .pin = one.home[3],
                                .birth = knowsBirthDates ? one.born : QDate(),
                                .commencement = begun,
                                .fup = {2027, begun.month(), 1},
                                .age = int(one.born.daysTo(begun) / 365.25)});
            }
        return sold;
    }

    static void Import(const std::vector<DataLine>& lines, size_t size = 1000, const FileOptions& options = {})
    {
        for (size_t from = 0; from < lines.size(); from += size) {
            const auto begin = lines.begin() + long(from);
            const WorkBook book = Analyse(TextOf({begin, begin + long(std::min(size, lines.size() - from))}), Layout::BuiltIn(), options);
            EXPECT_EQ(book.errors, QStringList());
            SaveImport(book);
        }
    }
    // The holders of the first policies.
    static QStringList Clients(size_t policies)
    {
        return RowsOf(Db(), "select PolicyNo, MemberInternalNo, FamilyInternalNo, Member.Name, Sex, BirthDate from PolicyProposal join Member on "
                            "MemberInternalNo = HolderInternalNo where PolicyNo < '" +
                                QString::number(first + policies) + "' order by PolicyNo");
    }
    // Clients who have policies of several people.
    QStringList Joined(const std::vector<DataLine>& lines) const
    {
        std::map<int, size_t> policyOf;
        QStringList joined;
        for (QSqlQuery row = Db().Run("select HolderInternalNo, PolicyNo from PolicyProposal order by PolicyNo"); row.next();) {
            const size_t policy = row.value(1).toUInt() - first, other = policyOf.emplace(row.value(0).toInt(), policy).first->second;
            const auto tell = [&](size_t one) {
                return lines[one].holder + people[holders[one]].born.toString(" d.M.yyyy ") + lines[one].add1 + ' ' + lines[one].add2;
            };
            if (holders[policy] != holders[other]) joined << tell(policy) + " is taken for " + tell(other);
        }
        return joined;
    }

    static constexpr size_t first = 700'000'000;
    sample::Dice dice{0};
    QString usual;    // the branch's way to write names
    std::vector<Person> people;
    std::vector<size_t> holders;    // by policy
    Answers user;
};
}

TEST_F(KnownPeople, StayWhoTheyAre)
{
    const int seed = qEnvironmentVariableIntValue("SEED"), books = std::max(1, qEnvironmentVariableIntValue("BOOKS"));
    for (int book = seed; book < seed + books; ++book)
        for (const Region& place : regions)
            for (const bool knowsBirthDates : {true, false}) {
                SCOPED_TRACE("SEED=" + std::to_string(book) + ' ' + place.villages[0].toStdString() + (knowsBirthDates ? "" : ", ages only"));
                const TestDatabase db{Engine::BuiltIn};
                dice = sample::Dice(unsigned(book));
                holders.clear();
                Settle(place, knowsBirthDates);

                std::vector<DataLine> lines = Sell(place, 1, 3, knowsBirthDates);
                Import(lines);
                EXPECT_EQ(Joined(lines), QStringList()) << "one file";
                QStringList before = Clients(lines.size());
                EXPECT_EQ(size_t(before.size()), lines.size());
                Import(lines);
                EXPECT_EQ(Clients(lines.size()), before) << "the same file again";
                Import(lines, lines.size() / 2 + 1);
                EXPECT_EQ(Clients(lines.size()), before) << "the same file in parts";

                const std::vector<DataLine> later = Sell(place, 0, 1, knowsBirthDates);
                Import(later, 12);
                EXPECT_EQ(Clients(lines.size()), before) << "small files after it";
                lines.insert(lines.end(), later.begin(), later.end());
                EXPECT_EQ(Joined(lines), QStringList()) << "small files after it";

                // The agent puts names and birth dates right. The next file has new policies, each written as an older one of its holder.
                for (QSqlQuery row = Db().Run("select MemberInternalNo, Name, BirthDate from Member"); row.next();) {
                    const QStringList words = row.value(1).toString().split(' ');
                    if (dice.Chance(20))
                        Db().Run("update Member set Name = :n, PrintName = :n where MemberInternalNo = :m",
                                 {{"n", (words.mid(1) + words.mid(0, 1)).join(' ')}, {"m", row.value(0)}});
                    if (dice.Chance(20) && !row.value(2).isNull())
                        Db().Run("update Member set BirthDate = :b where MemberInternalNo = :m",
                                 {{"b", row.value(2).toDate().addYears(1)}, {"m", row.value(0)}});
                }
                before = Clients(lines.size());
                const int members = Db().Int("select count(*) from Member");
                const size_t known = lines.size();
                for (size_t policy = 0; policy < known; policy += 5) {
                    lines.push_back(lines[policy]);
                    holders.push_back(holders[policy]);
                    lines.back().policyNo = QString::number(first + lines.size() - 1);
                }
                // The settings may leave out the older ones, such as those that have matured.
                if (dice.Chance(50))
                    for (size_t policy = 0; policy < known; ++policy) lines[policy].status = 72;
                Import(lines, 1000, {.excludedStatuses = {72}});
                EXPECT_EQ(Clients(known), before) << "after corrections";
                if (knowsBirthDates) {
                    EXPECT_EQ(Db().Int("select count(*) from Member"), members) << "after corrections, somebody became a second client";
                }
                EXPECT_EQ(Joined(lines), QStringList()) << "after corrections";
            }
}
