#include "Regions.h"
#include "fixtures/People.h"
#include "import/Import.h"
#include "import/analysis/Likeness.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/DataFile.h"
#include "support/TestDatabase.h"

using namespace importing;

namespace {
// The agent's clients, of whom the test knows who they are. Branches write them down in many ways. SEED=7 BOOKS=50 imports other books.
class KnownPeople : public testing::Test {
protected:
    struct Person {
        QString given, middle, surname;
        bool isWoman;
        QDate born;
        QStringList home;
        int house;
    };

    void Settle(const Region& region, bool knowsBirthDates)
    {
        place = &region;
        people.clear();
        holders.clear();
        written.clear();
        usual = dice.Pick(region.ways);
        std::set<QString> taken;
        const auto add = [&](const Person& one) {
            // Namesakes of one town whose birth dates are the same or unknown can't be told apart by anybody: he may have moved. Nor can a couple of
            // whom both are GURPREET K GUPTA.
            const QString born = knowsBirthDates ? one.born.toString() : "";
            const auto isNamesake = [&](const Person& other) { return other.house == one.house && other.given == one.given; };
            if (!knowsBirthDates && std::ranges::any_of(people, isNamesake)) return;
            if (taken.insert(one.given + (one.isWoman ? " F " : " M ") + one.home[3] + born).second) people.push_back(one);
        };
        for (int house = 1; house <= 20; ++house) {
            const QStringList home =
                QString(dice.Pick(dice.Chance(30) ? region.villages : region.streets)).replace("%1", QString::number(house * 3)).split('|');
            const QString surname = dice.Pick(region.surnames), father = dice.Pick(region.men);
            const auto middle = [&](const QStringList& names, const QString& relative) { return names.isEmpty() ? relative : dice.Pick(names); };
            const QDate born = QDate(1955, 1, 1).addDays(dice.Roll(0, 10'000));
            const Person man{dice.Pick(region.men), middle(region.mensMiddle, father), surname, false, born, home, house};
            add(man);
            // Who doesn't know his birthday has that of many others. His wife has it, too, if her name tells them apart.
            const QString woman = dice.Pick(region.women);
            const bool hasHisBirthDate = dice.Chance(20) && woman[0] != man.given[0] && woman[0] != man.middle[0];
            add({woman, middle(region.womensMiddle, man.given), surname, true, born.addDays(hasHisBirthDate ? 0 : dice.Roll(1, 2000)), home, house});
            if (dice.Chance(30)) add({dice.Pick(region.men), man.middle, surname, false, born.addDays(dice.Roll(400, 3000)), home, house});
            if (dice.Chance(30))
                add({dice.Pick(region.men), middle(region.mensMiddle, man.given), surname, false, born.addDays(dice.Roll(8000, 9000)), home, house});
        }
    }

    QString Spelt(QString text)
    {
        for (const auto& [one, other] : place->spellings)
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
    std::vector<DataLine> Sell(int least, int most, bool knowsBirthDates)
    {
        std::vector<DataLine> sold;
        for (size_t row = 0; row < people.size(); ++row)
            for (int count = dice.Roll(least, most); count > 0; --count) {
                const Person& one = people[row];
                const QDate begun(dice.Roll(2014, 2022), dice.Roll(1, 12), dice.Roll(1, 28));
                sold.push_back({.policyNo = QString::number(first + holders.size()),
                                .holder = Spelt(Name(one, dice.Chance(70) ? usual : dice.Pick(place->ways))),
                                .add1 = Spelt(one.home[0]),
                                .add2 = Spelt(one.home[1]),
                                .add3 = one.home[2],
                                .pin = one.home[3],
                                .birth = knowsBirthDates ? one.born : QDate(),
                                .commencement = begun,
                                .fup = {2027, begun.month(), 1},
                                .age = int(one.born.daysTo(begun) / 365.25)});
                holders.push_back(row);
                written.push_back(sold.back().holder + ", " + sold.back().add1);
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

    // As he writes them. Of some houses he has only one client.
    void EnterAll(bool knowsBirthDates)
    {
        const QString way = dice.Pick(place->ways);
        Db().Transaction([&] {
            for (size_t row = 0; row < people.size(); ++row) {
                const Person& one = people[row];
                const QString name = CapitaliseWords(Spelt(Name(one, way)));
                if (!row || people[row - 1].house != one.house) {
                    const auto line = [&](int number) { return CapitaliseWords(Spelt(one.home[number])); };
                    Put(Db(), "Address",
                        {{"AddressInternalNo", one.house}, {"Add1", line(0)}, {"Add2", line(1)}, {"City", line(2)}, {"Zip", one.home[3]}});
                    Put(Db(), "Family", {{"FamilyInternalNo", one.house}, {"Name", name}, {"PrintName", name}, {"AddressInternalNo", one.house}});
                }
                Put(Db(), "Member",
                    {{"MemberInternalNo", int(row) + 1},
                     {"FamilyInternalNo", one.house},
                     {"Name", name},
                     {"PrintName", name},
                     {"Sex", one.isWoman ? "F" : "M"},
                     {knowsBirthDates ? "BirthDate" : "AssumedBirthDate", knowsBirthDates ? one.born : QDate(one.born.year(), 12, 26)}});
            }
            Db().Run("update IdGenerator set Id = 1000 where Id < 1000");
        });
    }

    // How many people and houses there are, and how many of them the book has wrong.
    struct Count {
        int people = 0, joined = 0, doubled = 0, houses = 0, joinedFamilies = 0, splitFamilies = 0;
        QStringList wrong{};    // the first lines that made one client of two people, or two of one
    };
    void Add(Count& count, bool enteredByAgent) const
    {
        std::map<size_t, std::map<int, QString>> members, families;    // with the line that came first
        std::map<int, std::map<size_t, QString>> persons, houses;
        const auto note = [&](size_t person, int member, int family, const QString& line) {
            members[person].emplace(member, line);
            persons[member].emplace(person, line);
            families[size_t(people[person].house)].emplace(family, line);
            houses[family].emplace(size_t(people[person].house), line);
        };
        if (enteredByAgent)
            for (QSqlQuery row = Db().Run("select MemberInternalNo, FamilyInternalNo, Name from Member where MemberInternalNo < 1000"); row.next();)
                note(row.value(0).toUInt() - 1, row.value(0).toInt(), row.value(1).toInt(), row.value(2).toString());
        for (QSqlQuery row = Db().Run("select PolicyNo, MemberInternalNo, FamilyInternalNo from PolicyProposal join Member on MemberInternalNo = "
                                      "HolderInternalNo order by PolicyNo");
             row.next();) {
            const size_t policy = row.value(0).toUInt() - first;
            note(holders[policy], row.value(1).toInt(), row.value(2).toInt(), written[policy]);
        }
        const auto several = [&count](const char* what, const auto& all) {
            int number = 0;
            for (const auto& [one, others] : all) {
                if (others.size() < 2) continue;
                ++number;
                QStringList lines;
                for (const auto& [other, line] : others) lines << line;
                count.wrong << what + lines.join("  |  ");
            }
            return number;
        };
        count.people += int(members.size());
        count.joined += several("joined: ", persons);
        count.doubled += several("doubled: ", members);
        count.houses += int(families.size());
        count.joinedFamilies += several("joined families: ", houses);
        count.splitFamilies += several("split family: ", families);
    }

    // A file of all clients, and then small ones of their later policies: into a new book, and into one in which the agent has entered them himself.
    void ImportAll(const std::vector<Region>& some)
    {
        const int seed = qEnvironmentVariableIntValue("SEED"), books = std::max(2, qEnvironmentVariableIntValue("BOOKS"));
        for (const Region& region : some)
            for (const bool enteredByAgent : {false, true}) {
                Count count;
                for (int book = seed; book < seed + books; ++book)
                    for (const bool knowsBirthDates : {true, false}) {
                        const TestDatabase db{Engine::BuiltIn};
                        dice = sample::Dice(unsigned(book));
                        Settle(region, knowsBirthDates);
                        if (enteredByAgent) EnterAll(knowsBirthDates);
                        Import(Sell(1, 2, knowsBirthDates));
                        Import(Sell(0, 1, knowsBirthDates), 12);
                        Add(count, enteredByAgent);
                    }
                const auto percent = [](int part, int all) { return 100.0 * part / all; };
                std::printf("%s%s: %d people, %d joined, %d doubled; %d families, %d joined, %d split\n", region.name,
                            enteredByAgent ? ", entered by the agent" : "", count.people, count.joined, count.doubled, count.houses,
                            count.joinedFamilies, count.splitFamilies);
                if (&some == &regions && qEnvironmentVariableIsSet("WHO")) std::puts(qPrintable(count.wrong.join('\n')));
                EXPECT_LE(1000 * count.joined, count.people) << region.name;
                EXPECT_LE(percent(count.doubled, count.people), region.mostDoubled) << region.name;
                EXPECT_LE(percent(count.splitFamilies, count.houses), region.mostSplit) << region.name;
            }
    }

    static constexpr size_t first = 700'000'000;
    sample::Dice dice{0};
    const Region* place = nullptr;
    QString usual;    // the branch's way to write names
    std::vector<Person> people;
    std::vector<size_t> holders;     // by policy
    std::vector<QString> written;    // the same, with the house
    Answers user;
};
}

TEST_F(KnownPeople, StayWhoTheyAre)
{
    const int seed = qEnvironmentVariableIntValue("SEED"), books = std::max(1, qEnvironmentVariableIntValue("BOOKS"));
    for (int book = seed; book < seed + books; ++book)
        for (const Region& region : regions)
            for (const bool knowsBirthDates : {true, false}) {
                SCOPED_TRACE("SEED=" + std::to_string(book) + ' ' + region.name + (knowsBirthDates ? "" : ", ages only"));
                const TestDatabase db{Engine::BuiltIn};
                dice = sample::Dice(unsigned(book));
                Settle(region, knowsBirthDates);

                std::vector<DataLine> lines = Sell(1, 3, knowsBirthDates);
                Import(lines);
                EXPECT_EQ(Joined(lines), QStringList()) << "one file";
                QStringList before = Clients(lines.size());
                EXPECT_EQ(size_t(before.size()), lines.size());
                Import(lines);
                EXPECT_EQ(Clients(lines.size()), before) << "the same file again";
                Import(lines, lines.size() / 2 + 1);
                EXPECT_EQ(Clients(lines.size()), before) << "the same file in parts";

                const std::vector<DataLine> later = Sell(0, 1, knowsBirthDates);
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

TEST_F(KnownPeople, ComeOnceAndStayWithTheirFamilies) { ImportAll(regions); }
TEST_F(KnownPeople, DoSoWhereNobodyHasThoughtOfTheirNames) { ImportAll(otherRegions); }
