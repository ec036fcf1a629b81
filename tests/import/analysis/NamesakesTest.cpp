/*
 * Makes up a town of 160 households by throwing dice, enters them as an agent's book and checks
 * that Analyse finds the right member and household for the insurer's lines. A person's index in
 * people ties the parts together: Store gives him that index plus one as key, LineOf adds it to
 * the policy number, and RowOf reads it back from there. The first two tests need Store before
 * Analyse. The third starts from a new database, lets SaveImport fill it and compares the result
 * with the town.
 */
#include "fixtures/People.h"
#include "import/Import.h"
#include "platform/data/Dates.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/DataFile.h"
#include "support/TestDatabase.h"

using namespace importing;

namespace {
// The families of a town have many namesakes, whom only their houses and ages tell apart. SEED=1 brings others.
class Namesakes : public testing::Test {
protected:
    struct Home {
        QString house, landmark, locality, town, pin;
    };
    struct Person {
        int home;
        QString name;
        bool isWoman;
        QDate born;
        // Index in people of the first person of the household, who proposes for the child; -1
        // marks a grown-up.
        int parent = -1;    // of a child
    };
    // What the book or the file tells of a person's age. Nothing leaves both date columns of the
    // book empty; a line of the file has the age in any case.
    enum Known { BirthDates, Ages, Nothing };

    Namesakes()
    {
        std::set<QString> taken;
        const sample::Town& town = sample::Towns().front();
        while (homes.size() < 160) {
            // Braces evaluate their parts from left to right, so the order of the throws is fixed
            // and a SEED gives the same town again.
            const Home home{sample::House(dice), sample::Landmark(dice), sample::Locality(dice), town.name, town.pins[dice.Roll(0, 1)]};
            // A home that shares the digits of its house and the pin with an earlier one is drawn
            // again, so these two together tell any two homes apart.
            if (taken.insert(KeepDigits(home.house) + home.pin).second) AddFamily(home);
        }
    }

    void AddFamily(const Home& home)
    {
        const sample::Community& community = sample::AnyCommunity(dice);
        const QString surname = dice.Pick(community.surnames.mid(0, 4));
        const int row = int(homes.size()), head = int(people.size()), age = dice.Roll(25, 70);
        homes.push_back(home);
        std::set<QString> names;
        // Leaves a person out when the household already has that first name, or the town somebody
        // of the same full name and birth date.
        const auto add = [&](bool isWoman, int years, int parent = -1) {
            const QString name = dice.Pick(isWoman ? community.women : community.men);
            // One to 360 days beyond the full years keep the completed age on day at exactly
            // years: with 30, the birth date lies between 6.6.1993 and 31.5.1994.
            const QDate born = day.addYears(-years).addDays(-dice.Roll(1, 360));
            if (names.insert(name).second && known.insert(name + surname + born.toString()).second)
                people.push_back({row, name + ' ' + surname, isWoman, born, parent});
        };
        add(false, age);
        add(true, std::max(age - 3, 22));
        if (age < 45) add(true, age + 24);
        // The eldest child is at least 24 years younger than the man and at most 17, so that on
        // day the children still need a proposer. For a man of 30 the ages may run 6, 3, 0; for
        // one of 25 there is just 1.
        for (int years = std::min(age - 24, 17 - dice.Roll(0, 6)); years >= 0; years -= dice.Roll(2, 5)) add(dice.Chance(50), years, head);
    }

    // The agent has entered them all.
    void Store(Known known)
    {
        Db().Transaction([&] {
            for (const char* table : {"Member", "Family", "Address"}) Db().Execute(QString("delete from ") + table);
            for (int key = 0; const Home& home : homes) {
                // The household is named after its first person. The index is raised in this call,
                // so the home at 0 gets key 1, as one.home + 1 expects below. A home without a
                // person would break the lookup.
                const QString name = std::ranges::find(people, key++, &Person::home)->name;
                Put(Db(), "Address",
                    {{"AddressInternalNo", key},
                     {"Add1", home.house},
                     {"Add2", home.landmark},
                     {"Add3", home.locality},
                     {"City", home.town},
                     {"Zip", home.pin}});
                Put(Db(), "Family", {{"FamilyInternalNo", key}, {"Name", name}, {"PrintName", name}, {"AddressInternalNo", key}});
            }
            for (int key = 0; const Person& one : people) {
                Values row{{"MemberInternalNo", ++key}, {"FamilyInternalNo", one.home + 1}, {"Name", one.name},
                           {"PrintName", one.name},     {"Sex", one.isWoman ? "F" : "M"},   {"Salutation", one.isWoman ? "Smt." : "Shri"}};
                if (known == BirthDates) row.emplace_back("BirthDate", one.born);
                // Of the birthday nothing but the number of years is kept: an age of 36 on
                // 26.12.2026 is stored as 26.12.1990, whatever the real day.
                if (known == Ages) row.emplace_back("AssumedBirthDate", Today().addYears(-GetAgeOnDate(false, one.born, Today())));
                Put(Db(), "Member", row);
            }
        });
    }

    // As the insurer writes him.
    static QString Title(const Person& one)
    {
        const bool isChild = one.parent >= 0;
        return (one.isWoman ? isChild ? "KUM " : "SMT. " : isChild ? "MASTER " : "SHRI ") + one.name.toUpper();
    }

    // A new policy of each. A child's line begins with his name, and his proposer's stands in the place of the holder.
    DataLine LineOf(size_t row, Known known, QDate begun = day) const
    {
        const Person& one = people[row];
        const Home& home = homes[size_t(one.home)];
        const int age = GetAgeOnDate(false, one.born, begun);
        DataLine line{.policyNo = QString::number(first + row),
                      .holder = Title(one),
                      .add1 = home.house.toUpper(),
                      .add2 = home.landmark.toUpper(),
                      .add3 = (home.locality + ' ' + home.town).toUpper(),
                      .pin = home.pin,
                      .birth = known == BirthDates ? one.born : QDate(),
                      .commencement = begun,
                      .fup = {2027, 6, 1},
                      .age = age};
        // Nobody without a parent may be under 18 here, so begun must not lie years before day,
        // when the youngest wife is 22. A child who is 17 on day has the plain form a year later,
        // with himself as holder.
        if (age < 18) {
            line.holder = Title(people[size_t(one.parent)]) + " PR";
            line.add1 = Title(one);
            line.add2 = (home.house + ' ' + home.landmark).toUpper();
        }
        return line;
    }
    std::vector<DataLine> LinesOfAll(Known known, QDate begun = day) const
    {
        std::vector<DataLine> lines;
        for (size_t row = 0; row < people.size(); ++row) lines.push_back(LineOf(row, known, begun));
        return lines;
    }
    // Where only ages are known, he may be the other one, who has moved.
    bool HasNamesakeOfHisAge(size_t row) const
    {
        // The person himself is counted too, hence more than one. Birth dates less than 1464 days
        // apart are near enough to confuse two people in one pin code.
        const Person& one = people[row];
        return std::ranges::count_if(people, [&](const Person& other) {
                   return other.name == one.name && homes[size_t(other.home)].pin == homes[size_t(one.home)].pin &&
                          std::abs(other.born.daysTo(one.born)) < 4 * 366;
               }) > 1;
    }
    QString Tell(size_t row) const { return people[row].name + people[row].born.toString(" yyyy ") + homes[size_t(people[row].home)].house; }

    // The remainder leads both policies of a person to one row: 700000005 and 700100005 both give
    // 5. This holds while there are fewer than 100000 people.
    static size_t RowOf(const QString& policyNo) { return (policyNo.toUInt() - first) % secondPolicy; }

    static constexpr size_t first = 700'000'000, secondPolicy = 100'000;
    static inline const QDate day{2024, 6, 1};
    const ClockAt clock{QDate(2026, 12, 26)};
    sample::Dice dice{unsigned(qEnvironmentVariableIntValue("SEED")) + 6};
    std::vector<Home> homes;
    std::vector<Person> people;
    std::set<QString> known;    // by name and birth date
    Answers user;
    TestDatabase db{Engine::BuiltIn};
};
}

TEST_F(Namesakes, EachGetsHisOwnPolicy)
{
    for (const Known stored : {BirthDates, Ages, Nothing}) {
        Store(stored);
        for (const Known inFile : {BirthDates, Ages}) {
            const WorkBook book = Analyse(TextOf(LinesOfAll(inFile)), Layout::BuiltIn());
            EXPECT_EQ(book.errors, QStringList());
            QStringList wrong;
            const auto compare = [&](const char* what, int member, int expected) {
                // No member and a member who is not yet stored both become 0, which never equals
                // expected + 1, since Store numbers from 1.
                const int key = member == none ? 0 : book.members[size_t(member)].stored;
                if (key != expected + 1) wrong << what + Tell(size_t(expected)) + " is taken for " + (key ? Tell(size_t(key - 1)) : "a new one");
            };
            for (const WorkPolicy& policy : book.policies) {
                // The children are under 18 on day, so their lines name the head of the family as
                // proposer. A grown-up counts as his own.
                const int row = int(RowOf(policy.record.policyNo)), parent = people[size_t(row)].parent;
                compare("", policy.holder, row);
                compare("Proposer ", policy.proposer, parent < 0 ? row : parent);
            }
            EXPECT_EQ(wrong, QStringList()) << "stored with " << stored << ", file with " << inFile;
        }
    }
}

// A grown-up or a child of whom the agent hears first, with FLAT NO 12 in place of Flat 12.
TEST_F(Namesakes, ANewcomerJoinsHisHousehold)
{
    Store(BirthDates);
    for (const bool isChild : {false, true}) {
        std::vector<DataLine> lines;
        for (size_t row = 0; row < people.size(); ++row) {
            // AddFamily enters a household in one go, so a change of home marks its first person,
            // a grown-up whose line has the plain form.
            if (row && people[row].home == people[row - 1].home) continue;
            DataLine line = LineOf(row, BirthDates);
            const QString newcomer = "ZUBIN " + people[row].name.section(' ', -1).toUpper();
            line.add1.replace("FLAT ", "FLAT NO ");
            // Has to come before the newcomer's name overwrites add1, or the house would be lost.
            if (isChild) line.add2 = line.add1 + ' ' + line.add2;
            (isChild ? line.add1 : line.holder) = newcomer;
            if (isChild) line.holder = people[row].name.toUpper() + " PR";
            // The index of the home is added in days, so that no two newcomers share a birth date,
            // even with one surname.
            line.birth = QDate(isChild ? 2012 : 1985, 1, 1).addDays(people[row].home);
            lines.push_back(line);
        }
        const WorkBook book = Analyse(TextOf(lines), Layout::BuiltIn());
        QStringList strangers;
        for (const WorkPolicy& policy : book.policies) {
            const size_t row = RowOf(policy.record.policyNo);
            if (book.families[size_t(book.members[size_t(policy.holder)].family)].stored != people[row].home + 1) strangers << Tell(row);
        }
        EXPECT_EQ(strangers, QStringList()) << "children: " << isChild;
    }
}

// Two policies of each, a year apart: in one file, in another order, and in one agent's file before the whole branch's.
TEST_F(Namesakes, AreAsManyPeopleInAnyOrderAndNumberOfFiles)
{
    enum Way { InOrder, Mixed, InTwoFiles };
    for (const auto& [inFile, way] : {std::pair(BirthDates, InOrder), {BirthDates, Mixed}, {BirthDates, InTwoFiles}, {Ages, InTwoFiles}}) {
        const TestDatabase fresh{Engine::BuiltIn};
        std::vector<DataLine> lines;
        for (size_t row = 0; row < people.size(); ++row)
            for (const int year : {0, 1}) {
                if (inFile == Ages && HasNamesakeOfHisAge(row)) continue;
                lines.push_back(LineOf(row, inFile, day.addYears(year)));
                lines.back().policyNo = QString::number(first + row + size_t(year) * secondPolicy);
                if (!lines.back().age) lines.back().plan = 102;    // Others take no child of this age.
            }
        std::mt19937 order(1);
        const auto import = [&](size_t count) {
            // Shuffled anew for each file. With two files the first takes a random third, and the
            // second has all lines, among them those already saved.
            if (way != InOrder) std::ranges::shuffle(lines, order);
            const WorkBook book = Analyse(TextOf({lines.begin(), lines.begin() + long(count)}), Layout::BuiltIn());
            EXPECT_EQ(book.errors, QStringList());
            SaveImport(book);
        };
        if (way == InTwoFiles) import(lines.size() / 3);
        import(lines.size());
        std::ranges::shuffle(lines, order);
        const WorkBook again = Analyse(TextOf(lines), Layout::BuiltIn());
        EXPECT_EQ(size_t(again.unchanged), lines.size());

        // Four maps test the match both ways. emplace keeps the first value for a key, so a later
        // policy that disagrees shows a person split in two, two people merged into one, or the
        // same for households.
        std::map<size_t, int> members, families;
        std::map<int, size_t> persons, households;
        QStringList wrong;
        for (QSqlQuery row = Db().Run("select PolicyNo, MemberInternalNo, FamilyInternalNo from PolicyProposal join Member on MemberInternalNo = "
                                      "HolderInternalNo");
             row.next();) {
            const size_t one = RowOf(row.value(0).toString()), home = size_t(people[one].home);
            const int member = row.value(1).toInt(), family = row.value(2).toInt();
            if (members.emplace(one, member).first->second != member) wrong << Tell(one) + " is two";
            if (persons.emplace(member, one).first->second != one) wrong << Tell(one) + " is also " + Tell(persons[member]);
            if (families.emplace(home, family).first->second != family) wrong << Tell(one) + " lives alone";
            if (households.emplace(family, home).first->second != home) wrong << Tell(one) + " lives in " + homes[households[family]].house;
        }
        EXPECT_EQ(wrong, QStringList()) << "file with " << inFile << ", way " << way;
        // An empty result would pass the checks above unseen, and so would one from which too many
        // namesakes were left out.
        EXPECT_GT(members.size(), people.size() / 2);
    }
}
