/*
 * Measures how well the import recognises people whose names, addresses and relatives are written
 * differently from line to line. Settle invents the households of a region, Sell writes policies
 * for them with random spellings and name orders, and Import feeds these to the book in files of a
 * chosen size. Row numbers in people and policies are the truth against which the stored clients
 * are held. One test demands that clients stay the same and are never joined wrongly; the others
 * count faults with Compare and hold their shares against limits. Dice seeded by the number of the
 * book make a run repeatable.
 */
#include "Regions.h"
#include "fixtures/People.h"
#include "import/Import.h"
#include "import/analysis/Likeness.h"
#include "platform/data/Dates.h"
#include "platform/system/CleanText.h"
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
        // The house is the true family: Compare judges the families of the book by it, and
        // EnterAll uses it as the key of the family and its address.
        int house;
        std::vector<size_t> parents{};    // of a child: the rows of who may propose it
        int wife = -1;                    // the row of his second life
        bool buys = true;                 // Who doesn't may still propose a child, or be a second life.
        std::set<QString> names{};        // in letters alone, as he was written
    };
    // A policy's place in the list is its number less `first`, which is how rows of the database
    // are traced back to their true holder. Lines and policies must therefore grow together.
    struct Policy {
        size_t holder;
        int other = -1;    // the proposer of a child, or the second life, whom the line names
        enum { Own, OfChild, Joint } kind = Own;
        QString written{};    // the line, with the house
    };

    enum Known { BirthDates, Ages, Nothing };    // what files, and the agent, know of them beside their names

    void Settle(const Region& region, Known theirs)
    {
        place = &region;
        known = theirs;
        // The seed is rolled on a copy, so that the main dice don't move and the rest of the book
        // stays as it was.
        nomineeDice = sample::Dice(unsigned(sample::Dice(dice).Roll(0, 1'000'000)));
        people.clear();
        policies.clear();
        usual = dice.Pick(region.ways);
        std::set<QString> taken;
        // Returns the new row, or -1 if the person could not be told from one who is already
        // there. Callers simply do without him, so a house may lack a husband, a wife or a child.
        const auto add = [&](const Person& one) {
            // Namesakes of one town whose birth dates are the same or unknown can't be told apart by anybody: he may have moved. Nor can a couple of
            // whom both are GURPREET K GUPTA. Nobody calls two sons alike, or his child as himself.
            const QString tells = known == BirthDates ? one.born.toString() : known == Ages ? "" : one.home.join(' ');
            // What else is known decides how much a name may repeat. With ages alone, two men
            // called ANIL in one pin code are too many; with birth dates they may both stay if the
            // dates differ, and with nothing known if their addresses do. Husband and wife may
            // share a given name only where birth dates are known.
            const bool mayBeCouple = known == BirthDates && one.parents.empty();
            const auto isNamesake = [&](const Person& other) {
                return other.house == one.house && other.given == one.given && (!mayBeCouple || other.isWoman == one.isWoman);
            };
            // This check comes first, so that a person refused here leaves no entry in `taken`
            // that would shut out somebody else.
            if (std::ranges::any_of(people, isNamesake)) return -1;
            if (!taken.insert(one.given + (one.isWoman ? " F " : " M ") + one.home[3] + tells).second) return -1;
            people.push_back(one);
            return int(people.size()) - 1;
        };
        for (int house = 1; house <= 20; ++house) {
            // A home is one text with bars between its parts. Four are needed: two address lines,
            // the city and the pin, which is read as home[3].
            const QStringList home = QString(dice.Pick(dice.Chance(30) ? region.villages : region.streets))
                                         .replace("%1", QString::number(house * 3))
                                         .replace("%2", dice.Pick(region.women))
                                         .split('|');
            const QString surname = dice.Pick(region.surnames), father = dice.Pick(region.men);
            const auto middle = [&](const QStringList& names, const QString& relative) { return names.isEmpty() ? relative : dice.Pick(names); };
            const QDate born = QDate(1955, 1, 1).addDays(dice.Roll(0, 10'000));
            // A man isn't named like his father, so a region needs at least two different names
            // for men or this would not end.
            QString name = dice.Pick(region.men);
            while (name == father) name = dice.Pick(region.men);
            const Person man{name, middle(region.mensMiddle, father), surname, false, born, home, house};
            const int husband = add(man);
            // Who doesn't know his birthday has that of many others. His wife has it, too, if her name tells them apart.
            const QString woman = dice.Pick(region.women);
            // The wife's initial must differ from his given and his middle name, since otherwise a
            // line with initials and the same birth date could mean either.
            const bool hasHisBirthDate = dice.Chance(20) && woman[0] != man.given[0] && woman[0] != man.middle[0];
            const int wife = add(
                {woman, middle(region.womensMiddle, man.given), surname, true, born.addDays(hasHisBirthDate ? 0 : dice.Roll(1, 2000)), home, house});
            // A brother has the same middle name. The man after him is born 8,000 to 9,000 days
            // later and has the head's given name in the middle, as a son would, but no parents
            // are noted for him.
            if (dice.Chance(30)) add({dice.Pick(region.men), man.middle, surname, false, born.addDays(dice.Roll(400, 3000)), home, house});
            if (dice.Chance(30))
                add({dice.Pick(region.men), middle(region.mensMiddle, man.given), surname, false, born.addDays(dice.Roll(8000, 9000)), home, house});
            std::vector<size_t> parents;
            // A couple with the same given name gets no children and no joint policy, because a
            // line that names the parent or the wife would not tell which of the two is meant.
            for (const int parent : {husband, wife})
                if (parent >= 0 && woman != man.given) parents.push_back(size_t(parent)), people[size_t(parent)].buys = dice.Chance(75);
            if (parents.size() == 2) people[size_t(husband)].wife = wife;
            for (int children = parents.empty() ? 0 : dice.Roll(0, 2); children > 0; --children) {
                const bool isGirl = dice.Chance(50);
                add({dice.Pick(isGirl ? region.women : region.men), middle(isGirl ? region.womensMiddle : region.mensMiddle, man.given), surname,
                     isGirl, QDate(2006, 1, 1).addDays(dice.Roll(0, 2900)), home, house, parents});
            }
        }
    }

    QString Spelt(QString text)
    {
        // The pairs are applied in turn to the same text, so a later one may also change what an
        // earlier one has put in.
        for (const auto& [one, other] : place->spellings)
            if (dice.Chance(15)) text.replace(one, other);
        return text;
    }
    QString Name(const Person& one, const QString& way)
    {
        QString name;
        QChar before;
        // Capitals stand for whole words and small letters for initials: for ANIL RAMESH SHAH the
        // way "S G m" gives SHAH ANIL R, and "G+ S" gives ANILBHAI SHAH. A plus after a woman's
        // given name adds BEN. After her middle name it adds BHAI, as that is often her husband's
        // or father's.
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
    // As a line has him, with his salutation or without.
    QString Written(Person& one, int titled = 15)
    {
        const QString name = Spelt(Name(one, dice.Chance(70) ? usual : dice.Pick(place->ways)));
        // The spelling is noted before the salutation is added. Compare later accepts a stored
        // name only if somebody was once written so.
        one.names.insert(OnlyLetters(name));
        const bool isChild = !one.parents.empty();
        return dice.Chance(titled) ? (one.isWoman ? isChild ? "KUM " : "SMT " : isChild ? "MASTER " : "SHRI ") + name : name;
    }
    // The name of a child's proposer may stand behind his own, before it, or in the first line of the address.
    void NameProposer(DataLine& line, Policy& policy)
    {
        policy.kind = Policy::OfChild;
        // A son without noted parents can also be under 18 when his policy begins: if his father
        // was born in 1982, he may be born in 2007. His line names no proposer, and `other` stays
        // -1.
        if (people[policy.holder].parents.empty() || dice.Chance(15)) return;
        policy.other = int(dice.Pick(people[policy.holder].parents));
        const QString proposer = Written(people[size_t(policy.other)]);
        const int way = dice.Roll(1, 10);
        // Up to 31 letters of names and 8 between them stay within 39 characters. A longer pair
        // falls through to the address below.
        if (way > 8 && (proposer + line.holder).size() < 32) {
            line.holder = proposer + (way == 9 ? " (PR) " : " PR FOR ") + line.holder;
            return;
        }
        // The address moves down before its first line is overwritten. For ways 1 to 6 the
        // exchange then puts the proposer in the holder's place and the child's name into the
        // first address line; else the proposer goes there and the child stays the holder.
        line.add2 = line.add1 + ' ' + line.add2;
        line.add1 = way > 6 ? proposer + " PR" : std::exchange(line.holder, proposer + " PR");
    }
    void NameSecondLife(DataLine& line, Policy& policy)
    {
        Person &one = people[policy.holder], &wife = people[size_t(one.wife)];
        line.plan = 89;
        line.term = 15;
        policy.kind = Policy::Joint;
        const QString hers = Written(wife, 50);
        const bool isShort = usual.endsWith('S') && dice.Chance(40);    // ANIL AND MEENA SHAH
        const QString both = (isShort ? one.given : line.holder) + (dice.Chance(50) ? " & " : " AND ") + hers;
        // When the two names don't fit, the line keeps him alone. The policy remains a joint one
        // of plan 89, but `other` stays -1, as nobody could learn of the wife from it.
        if (both.size() > 40) return;
        // In the short form he has no surname of his own, so the book may rightly call him ANIL or
        // give him the surname as it is spelt for his wife. SAH and SHAH sound alike, so ANILSAH
        // is accepted as well.
        if (isShort) one.names.insert(OnlyLetters(one.given));
        for (const QString& word : hers.split(' '))
            if (isShort && Soundex(word) == Soundex(one.surname)) one.names.insert(OnlyLetters(one.given + word));
        line.holder = both;
        policy.other = one.wife;
    }

    // Mostly the spouse, of a child a parent, else another relative, who may live elsewhere or have no policy.
    QString Nominee(size_t holder)
    {
        const Person& one = people[holder];
        std::vector<size_t> nearest = one.parents, others;
        if (one.wife >= 0) nearest.push_back(size_t(one.wife));
        for (size_t other = 0; other < people.size(); ++other) {
            // Only the husband's row points to the wife, so from her side he has to be searched
            // for.
            if (people[other].wife == int(holder)) nearest.push_back(other);
            if (people[other].house == one.house && other != holder) others.push_back(other);
        }
        const bool isWoman = dice.Chance(50);
        Person named{dice.Pick(isWoman ? place->women : place->men), one.middle, one.surname, isWoman};
        // About three quarters name the nearest, the next 15 in a hundred anybody of the house,
        // and the rest the invented relative or, above 97, nobody. Where a group is empty the
        // choice passes to the next one.
        const int way = dice.Roll(1, 100);
        if (way <= 75 && !nearest.empty())
            named = people[dice.Pick(nearest)];
        else if (way <= 90 && !others.empty())
            named = people[dice.Pick(others)];
        // Written gets a copy, so the spelling of a nominee isn't noted among the names of the
        // real person.
        return way > 97 ? QString() : Written(named);
    }

    // New policies, `least` to `most` of each person.
    std::vector<DataLine> Sell(int least, int most)
    {
        std::vector<DataLine> sold;
        for (size_t row = 0; row < people.size(); ++row)
            for (int count = people[row].buys ? dice.Roll(least, most) : 0; count > 0; --count) {
                Person& one = people[row];
                const QDate begun(dice.Roll(2014, 2022), dice.Roll(1, 12), dice.Roll(1, 28));
                // Numbers run on over several calls of Sell, because they count the policies since
                // Settle.
                DataLine line{.policyNo = QString::number(first + policies.size()),
                              .holder = Written(one),
                              .add1 = Spelt(one.home[0]),
                              .add2 = Spelt(one.home[1]),
                              .add3 = one.home[2],
                              .pin = one.home[3],
                              .birth = known == BirthDates ? one.born : QDate(),
                              .commencement = begun,
                              .fup = {2027, begun.month(), 1},
                              .age = GetAgeOnDate(false, one.born, begun)};
                Policy policy{row};
                // The age decides on a proposer before it is wiped for books in which nothing is
                // known.
                if (line.age < 18) NameProposer(line, policy);
                if (one.wife >= 0 && dice.Chance(15)) NameSecondLife(line, policy);
                if (known == Nothing) line.age = 0;
                // Written and its helpers all roll `dice`, so the second dice take its place while
                // the nominee is chosen and are put back afterwards.
                std::swap(dice, nomineeDice);
                line.nominee = Nominee(row);
                std::swap(dice, nomineeDice);
                policy.written = line.holder + ", " + line.add1 + ", for " + line.nominee;
                policies.push_back(policy);
                sold.push_back(line);
            }
        return sold;
    }

    static void Import(const std::vector<DataLine>& lines, size_t size = 1000, const FileOptions& options = {})
    {
        for (size_t from = 0; from < lines.size(); from += size) {
            const auto begin = lines.begin() + long(from);
            // Each part is analysed only after the one before has been saved, so it meets the
            // clients that the earlier parts brought.
            const WorkBook book = Analyse(TextOf({begin, begin + long(std::min(size, lines.size() - from))}), Layout::BuiltIn(), options);
            EXPECT_EQ(book.errors, QStringList());
            SaveImport(book);
        }
    }
    // The holders of the first policies.
    static QStringList Clients(size_t policies)
    {
        // Numbers are compared as text, which works because they all have nine digits.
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
            // The first policy of each client is remembered, and emplace hands it back for all
            // later ones. If policies 0 and 5 have one client but different true holders, the pair
            // is reported.
            const size_t policy = row.value(1).toUInt() - first, other = policyOf.emplace(row.value(0).toInt(), policy).first->second;
            const auto tell = [&](size_t one) {
                return lines[one].holder + people[policies[one].holder].born.toString(" d.M.yyyy ") + lines[one].add1 + ' ' + lines[one].add2;
            };
            if (policies[policy].holder != policies[other].holder) joined << tell(policy) + " is taken for " + tell(other);
        }
        return joined;
    }

    // As he writes them. Of some houses he has only one client.
    void EnterAll()
    {
        // The agent keeps to one way of writing names throughout, unlike the branches.
        const QString way = dice.Pick(place->ways);
        Db().Transaction([&] {
            for (size_t row = 0; row < people.size(); ++row) {
                Person& one = people[row];
                const QString name = CapitaliseWords(Spelt(Name(one, way)));
                one.names.insert(OnlyLetters(name.toUpper()));
                // Settle adds house after house, so a change of house between neighbouring rows
                // starts a new family. It bears the name of the first person there.
                if (!row || people[row - 1].house != one.house) {
                    const auto line = [&](int number) { return CapitaliseWords(Spelt(one.home[number])); };
                    Put(Db(), "Address",
                        {{"AddressInternalNo", one.house}, {"Add1", line(0)}, {"Add2", line(1)}, {"City", line(2)}, {"Zip", one.home[3]}});
                    Put(Db(), "Family", {{"FamilyInternalNo", one.house}, {"Name", name}, {"PrintName", name}, {"AddressInternalNo", one.house}});
                }
                // Members are numbered by row plus 1, which Compare turns back into the row.
                Values values{{"MemberInternalNo", int(row) + 1},
                              {"FamilyInternalNo", one.house},
                              {"Name", name},
                              {"PrintName", name},
                              {"Sex", one.isWoman ? "F" : "M"}};
                if (known == BirthDates) values.emplace_back("BirthDate", one.born);
                // An age gives only the year, so everybody gets the same day in it.
                if (known == Ages) values.emplace_back("AssumedBirthDate", QDate(one.born.year(), 12, 26));
                Put(Db(), "Member", values);
            }
            // Clients made by the import are numbered from here on. Compare recognises those of
            // the agent by numbers below 1000.
            Db().Run("update IdGenerator set Id = 1000 where Id < 1000");
        });
    }

    // What a book may have wrong.
    enum Fault { OfTwo, Twice, Stranger, Apart, WrongProposer, NoProposer, WrongSecondLife, NoSecondLife, NobodysName, ManAsWoman, WomanAsMan };
    // The texts stand in the order of Fault, and so do the limits in ImportAll. A new fault needs
    // its place in all three.
    static constexpr std::array faults{"clients of two people", "people twice",      "strangers in families", "parts of households apart",
                                       "wrong proposers",       "missing proposers", "wrong second lives",    "missing second lives",
                                       "nobody's names",        "men as women",      "women as men"};
    struct Share {
        int wrong = 0, all = 0;
    };
    struct Count {
        std::array<Share, faults.size()> shares{};
        QStringList wrong{};    // with the lines that did it
        // Each call is one case, however many are wrong in it. A person with three client records
        // adds 2 to the wrong ones but 1 to all, so a share can exceed 100 percent.
        void Add(Fault fault, int howMany, const QString& line)
        {
            shares[fault].wrong += howMany;
            ++shares[fault].all;
            if (howMany) wrong << QString(faults[fault]) + ": " + line;
        }
    };
    void Compare(Count& count, bool enteredByAgent) const
    {
        // The same facts are kept from both sides: the clients of a person and the persons of a
        // client, the families of a house and the houses of a family. In a faultless book each
        // inner map has one entry.
        std::map<size_t, std::map<int, QString>> members, families;    // with the line that came first
        std::map<int, std::map<size_t, QString>> persons;
        std::map<int, std::map<int, std::map<int, QString>>> houses;    // of a family, with the members from each
        const auto note = [&](size_t person, int member, int family, const QString& line) {
            members[person].emplace(member, line);
            persons[member].emplace(person, line);
            families[size_t(people[person].house)].emplace(family, line);
            houses[family][people[person].house].emplace(member, line);
        };
        // Clients entered by the agent count even if no policy has reached them, so that a second
        // record for one of them shows up as a double.
        if (enteredByAgent)
            for (QSqlQuery row = Db().Run("select MemberInternalNo, FamilyInternalNo, Name from Member where MemberInternalNo < 1000"); row.next();)
                note(row.value(0).toUInt() - 1, row.value(0).toInt(), row.value(1).toInt(), row.value(2).toString());
        QSqlQuery row;
        for (row = Db().Run("select PolicyNo, MemberInternalNo, FamilyInternalNo from PolicyProposal join Member on MemberInternalNo = "
                            "HolderInternalNo order by PolicyNo");
             row.next();) {
            const Policy& policy = policies[row.value(0).toUInt() - first];
            note(policy.holder, row.value(1).toInt(), row.value(2).toInt(), policy.written);
        }
        const auto several = [&count](Fault fault, const auto& all) {
            for (const auto& [one, others] : all) {
                QStringList lines;
                for (const auto& [other, line] : others) lines << line;
                count.Add(fault, int(others.size()) - 1, lines.join("  |  "));
            }
        };
        several(OfTwo, persons);
        several(Twice, members);
        several(Apart, families);
        for (const auto& [family, its] : houses) {    // Who has to be taken out of it, so that only those of one house stay.
            // The house with the most clients owns the family, and at a tie the lowest number
            // does. With three clients of house 4 and one of house 9 there is one stranger in
            // four.
            const auto most = std::ranges::max_element(its, {}, [](const auto& house) { return house.second.size(); });
            for (const auto& [house, theirs] : its)
                for (const auto& [member, line] : theirs) count.Add(Stranger, house != most->first, line + "  |  " + most->second.begin()->second);
        }

        std::map<int, QString> names;
        const auto isNamed = [&](const Person& one, int member) { return one.names.contains(OnlyLetters(names[member])); };
        // This pass has to come before the one over proposers and second lives, which looks up
        // their names in the map filled here.
        for (row = Db().Run("select MemberInternalNo, Name, Sex from Member"); row.next();) {
            const int member = row.value(0).toInt();
            names[member] = WithoutNumber(row.value(1).toString()).toUpper();
            const auto known = persons.find(member);
            const QString line = names[member] + (known == persons.end() ? "" : " of " + known->second.begin()->second);
            count.Add(NobodysName, std::ranges::none_of(people, [&](const Person& one) { return isNamed(one, member); }), line);
            // Who holds no policy and wasn't entered by the agent has no known person behind him.
            // His name can be checked, but not his sex.
            if (known == persons.end()) continue;
            const bool isWoman = people[known->second.begin()->first].isWoman;
            count.Add(isWoman ? WomanAsMan : ManAsWoman, (row.value(2) == "F") != isWoman, line);
        }
        for (row = Db().Run("select PolicyNo, ProposerInternalNo, JointHolderInternalNo from PolicyProposal order by PolicyNo"); row.next();) {
            const Policy& policy = policies[row.value(0).toUInt() - first];
            if (policy.kind == Policy::Own) continue;
            const bool isJoint = policy.kind == Policy::Joint;
            const int second = row.value(isJoint ? 2 : 1).toInt();
            const auto known = persons.find(second);
            // A client with known persons is judged by them. One who is merely a proposer or
            // second life is judged by his name, which must be one that the right person was
            // written with.
            const bool isHe = policy.other >= 0 &&
                              (known == persons.end() ? isNamed(people[size_t(policy.other)], second) : known->second.contains(size_t(policy.other)));
            count.Add(isJoint ? WrongSecondLife : WrongProposer, second && !isHe, policy.written + " has " + names[second]);
            // The -1 of a line that names nobody becomes a size that is no row, so nothing is
            // found and nothing is missing. The same holds for a person who isn't a client
            // himself.
            if (const auto he = members.find(size_t(policy.other)); he != members.end())    // A client may not come once more as a second life.
                count.Add(isJoint ? NoSecondLife : NoProposer, !he->second.contains(second), policy.written + " has " + names[second]);
        }
    }

    // A file of all clients, and then small ones of their later policies: into a new book, and into one in which the agent has entered them himself.
    void ImportAll(const std::vector<Region>& some)
    {
        struct Way {
            const char* name;
            bool enteredByAgent;
            std::vector<Known> known;
            std::array<double, faults.size()> most;    // of each fault in all regions, in percent
        };
        const Way ways[]{{"new", false, {BirthDates, Ages}, {0.1, 5, 11, 10, 2.3, 13, 1.4, 16, 0.2, 0.8, 35}},
                         {"entered by the agent", true, {BirthDates, Ages}, {0.1, 10, 2.5, 10, 0.3, 7, 0.9, 10, 0.2, 0.8, 2}},
                         {"without ages", false, {Nothing}, {0.5, 12, 6, 9, 0.7, 9, 0.9, 8, 0.2, 0.8, 35}}};
        // Without settings the books 0 and 1 are made. At least two are always taken, since the
        // limits are shares of many cases.
        const int seed = qEnvironmentVariableIntValue("SEED"), books = std::max(2, qEnvironmentVariableIntValue("BOOKS"));
        const auto percent = [](const Share& share) { return 100.0 * share.wrong / std::max(1, share.all); };
        const auto print = [](const char* where, const Way& way, const Count& count) {
            std::printf("%s, %s:", where, way.name);
            for (size_t fault = 0; fault < faults.size(); ++fault)
                std::printf(" %d of %d %s,", count.shares[fault].wrong, count.shares[fault].all, faults[fault]);
            std::puts("");
        };
        for (const Way& way : ways) {
            Count total;
            for (const Region& region : some) {
                Count count;
                for (int book = seed; book < seed + books; ++book)
                    for (const Known theirs : way.known) {
                        // Every book starts in a fresh database with dice of its own number, so
                        // the ways and regions don't influence each other.
                        const TestDatabase db{Engine::BuiltIn};
                        dice = sample::Dice(unsigned(book));
                        Settle(region, theirs);
                        if (way.enteredByAgent) EnterAll();
                        Import(Sell(1, 2));
                        // Later policies arrive twelve lines at a time, so that a file shows few
                        // relatives and the import has to rely on what is in the book.
                        Import(Sell(0, 1), 12);
                        Compare(count, way.enteredByAgent);
                    }
                print(region.name, way, count);
                for (size_t fault = 0; fault < faults.size(); ++fault) {
                    total.shares[fault].wrong += count.shares[fault].wrong;
                    total.shares[fault].all += count.shares[fault].all;
                }
                // The lines behind the faults are printed on request, and only for the first list
                // of regions, which is recognised by its address.
                if (&some == &regions && qEnvironmentVariableIsSet("WHO")) std::puts(qPrintable(count.wrong.join('\n')));
                // Without ages only the totals are held to limits, not the single regions.
                if (way.known.front() == Nothing) continue;
                EXPECT_LE(percent(count.shares[Twice]), region.mostDoubled) << region.name;
                EXPECT_LE(percent(count.shares[Apart]), region.mostSplit) << region.name;
            }
            print("All", way, total);
            for (size_t fault = 0; fault < faults.size(); ++fault)
                EXPECT_LE(percent(total.shares[fault]), way.most[fault]) << faults[fault] << ", " << way.name;
        }
    }

    static constexpr size_t first = 700'000'000;
    sample::Dice dice{0}, nomineeDice{0};    // Two, so that the rest of a book doesn't depend on who is named.
    const Region* place = nullptr;
    Known known = BirthDates;
    QString usual;    // the branch's way to write names
    std::vector<Person> people;
    std::vector<Policy> policies;
    Answers user;
};
}

TEST_F(KnownPeople, StayWhoTheyAre)
{
    const int seed = qEnvironmentVariableIntValue("SEED"), books = std::max(1, qEnvironmentVariableIntValue("BOOKS"));
    for (int book = seed; book < seed + books; ++book)
        for (const Region& region : regions)
            for (const Known theirs : {BirthDates, Ages}) {
                SCOPED_TRACE("SEED=" + std::to_string(book) + ' ' + region.name + (theirs == BirthDates ? "" : ", ages only"));
                const TestDatabase db{Engine::BuiltIn};
                dice = sample::Dice(unsigned(book));
                Settle(region, theirs);

                std::vector<DataLine> lines = Sell(1, 3);
                Import(lines);
                EXPECT_EQ(Joined(lines), QStringList()) << "one file";
                QStringList before = Clients(lines.size());
                EXPECT_EQ(size_t(before.size()), lines.size());
                Import(lines);
                EXPECT_EQ(Clients(lines.size()), before) << "the same file again";
                // Half the lines and one more make two parts at most, so relatives can be torn
                // apart between the files.
                Import(lines, lines.size() / 2 + 1);
                EXPECT_EQ(Clients(lines.size()), before) << "the same file in parts";

                const std::vector<DataLine> later = Sell(0, 1);
                Import(later, 12);
                EXPECT_EQ(Clients(lines.size()), before) << "small files after it";
                // Joined finds a line by the number of its policy, so the later ones must follow
                // the earlier in the same order.
                lines.insert(lines.end(), later.begin(), later.end());
                EXPECT_EQ(Joined(lines), QStringList()) << "small files after it";

                // The agent puts birth dates right, and surnames at the other end of names. The next file has new policies, each written as an
                // older one of its holder.
                for (QSqlQuery row = Db().Run("select MemberInternalNo, Name, BirthDate from Member"); row.next();) {
                    QStringList words = row.value(1).toString().split(' ');
                    // If the branch mostly begins with the surname, the first word moves to the
                    // end: Shah Anil R becomes Anil R Shah. Otherwise the last word moves to the
                    // front.
                    usual.startsWith('S', Qt::CaseInsensitive) ? words.append(words.takeFirst()) : words.prepend(words.takeLast());
                    if (dice.Chance(20))
                        Db().Run("update Member set Name = :n, PrintName = :n where MemberInternalNo = :m",
                                 {{"n", words.join(' ')}, {"m", row.value(0)}});
                    if (dice.Chance(20) && !row.value(2).isNull())
                        Db().Run("update Member set BirthDate = :b where MemberInternalNo = :m",
                                 {{"b", row.value(2).toDate().addYears(1)}, {"m", row.value(0)}});
                }
                // Names and birth dates are part of what Clients returns, so it is read again
                // after the corrections. From here on the import may not undo them.
                before = Clients(lines.size());
                const int last = Db().Int("select max(MemberInternalNo) from Member");
                // The count is fixed before the loop, because the list grows while every fifth
                // line is copied.
                const size_t known = lines.size();
                for (size_t policy = 0; policy < known; policy += 5) {
                    lines.push_back(lines[policy]);
                    policies.push_back(policies[policy]);
                    // The copy is already in the list, so its own index is one less than the size.
                    // Its holder was copied to the same place in policies.
                    lines.back().policyNo = QString::number(first + lines.size() - 1);
                }
                // The settings may leave out the older ones, such as those that have matured.
                if (dice.Chance(50))
                    for (size_t policy = 0; policy < known; ++policy) lines[policy].status = 72;
                Import(lines, 1000, {.excludedStatuses = {72}});
                EXPECT_EQ(Clients(known), before) << "after corrections";
                // With ages alone a second record isn't ruled out here; with birth dates no client
                // may have come after the highest number from before.
                if (theirs == BirthDates) {
                    EXPECT_EQ(RowsOf(Db(), "select Name from Member where MemberInternalNo > " + QString::number(last)), QStringList())
                        << "after corrections, somebody became a second client";
                }
                EXPECT_EQ(Joined(lines), QStringList()) << "after corrections";
            }
}

TEST_F(KnownPeople, ComeOnceAndStayWithTheirFamilies) { ImportAll(regions); }
TEST_F(KnownPeople, DoSoWhereNobodyHasThoughtOfTheirNames) { ImportAll(otherRegions); }
