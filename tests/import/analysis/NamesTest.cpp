/*
 * These tests check how personal names are split into words, searched for a surname and a sex, and
 * compared with one another. Each test first opens a TestDatabase, then builds a Names from a list
 * of bearers, because what a word means depends on the other names around it. Read turns one text
 * into a reading with words, surname and sex, and Compare takes two such readings from the same
 * Names and gives one NameLikeness. The tests share no state, so each chooses the bearers its
 * cases need.
 */
#include "import/analysis/Names.h"
#include "support/TestDatabase.h"

using namespace importing;

// As files and agents write them in all parts of the country. The other names tell which words are surnames.
TEST(Names, MayBeThoseOfOnePerson)
{
    TestDatabase db{Engine::BuiltIn};
    // Stored before names is built below, so that the word is already there whenever the table is
    // read. PANDIT occurs in one case only, where it must count as little as "Shri" does: "PANDIT
    // ANIL RAO" is the Same as "ANIL RAO".
    Put(*db, "CheckImportData", {{"CheckImportDataInternalNo", 900}, {"Type", "S"}, {"CheckFor", "PANDIT"}});    // of this book alone
    // Nine different words begin these names but only five end them, with PATIL, RAO and K three
    // times each. Changing a bearer can change what is expected of pairs further down, even of
    // those that don't contain the changed name.
    const std::vector<Names::Bearer> around{
        {"RAMESH TUKARAM PATIL"}, {"SUNITA RAMESH PATIL"}, {"VIJAY SURESH PATIL"}, {"SURESH ANIL RAO"}, {"USHA VIJAY RAO"}, {"VIJAY RAO"},
        {"RAJESH KUMAR"},         {"MANJU DEVI"},          {"ANITA DEVI"},         {"SURESH K"},        {"RAMESH K"},       {"MEENA K"}};
    const Names names(around);
    using enum NameLikeness;
    // A pair gets one likeness even if it differs in several ways: GITABEN and GEETABEN are spelt
    // differently, but with SHAH moved to the other end the pair is TurnedRound. Which word is
    // missing matters too. "ANIL RAO" merely lacks the middle word of "ANIL VIJAY RAO", while
    // "RAMESH PATIL" lacks the first word of "SUNITA RAMESH PATIL" and is an Other person. MOHD in
    // front may be left out all the same. Equal words are not enough either: VIJAY SURESH and
    // SURESH VIJAY before the same PATIL are two people.
    const std::tuple<const char*, const char*, NameLikeness> cases[] = {{"ANIL RAO", "Shri Anil Rao(2)", Same},
                                                                        {"ANIL RAO", "PANDIT ANIL RAO", Same},
                                                                        {"RAMESHBHAI PATEL", "RAMESH PATEL", Same},
                                                                        {"GEETA MISHRA", "GITA MISRA", Same},
                                                                        {"LAXMI CHOUDHARY", "LAKSHMI CHAUDHARI", Same},
                                                                        {"MOHD.ASLAM", "MD ASLAM", Same},
                                                                        {"MANOJ KUMAR", "MANOJ KR.", Same},
                                                                        {"BHABEN CH DEKA", "BHABEN CHANDRA DEKA", Same},
                                                                        {"SRI NIVASA RAO P", "SRINIVASA RAO P", Same},
                                                                        {"VENKATESWARA RAO P", "VENKATESHWAR RAO P", Same},
                                                                        {"OM PRAKASH GUPTA", "OMPRAKASH GUPTA", Same},
                                                                        {"SK MASTAN VALI", "SHAIK MASTAN VALI", Same},
                                                                        {"ALAGARSAMY R", "ALAGAR SAMY RAVI", HasInitials},
                                                                        {"SURESH KUMAR P K", "P K SURESH KUMAR", TurnedRound},
                                                                        {"SHAH GITABEN MANUBHAI", "GEETABEN MANUBHAI SHAH", TurnedRound},
                                                                        {"RAM NARESH PATIL", "PATIL RAM NARESH", TurnedRound},
                                                                        {"SK RAFIKUL", "RAFIKUL SK", TurnedRound},
                                                                        {"ANIL RAM SINGH", "ANIL R SINGH", HasInitials},
                                                                        {"RAMESH K", "RAMESH KANNAN", HasInitials},
                                                                        {"MANI MOHAN", "M MANI", HasInitials},
                                                                        {"KOTHA MOHAN RAO", "K MOHAN RAO", HasInitials},
                                                                        {"ANIL VIJAY RAO", "ANIL RAO", LacksWords},
                                                                        {"SUNITA DEVI", "SUNITA", LacksWords},
                                                                        {"MANJU KUMARI", "MANJU DEVI", LacksWords},
                                                                        {"SURESH KUMAR RAO", "SURESH RAO", LacksWords},
                                                                        {"MOHD ASLAM KHAN", "ASLAM KHAN", LacksWords},
                                                                        {"R T PATIL", "RAMESH TUKARAM PATIL", OnlyInitials},
                                                                        {"SURESH RAO", "SURESH KANNAN", OnlyGiven},
                                                                        {"ANIL RAO", "ANUL RAO", Slip},
                                                                        {"SURESHA GOWDA", "SURESH GOWDA", Slip},
                                                                        {"RAMESH BABU PATIL", "RAMESH BABURAO PATIL", Slip},
                                                                        {"ANIL RAO", "VIJAY RAO", Other},
                                                                        {"MOHD ASLAM KHAN", "MOHD AKRAM KHAN", Other},
                                                                        {"RAM LAL", "RAM NARESH", Other},
                                                                        {"RAM DAYAL RAO", "RAM PRASAD RAO", Other},
                                                                        {"RAM KUMAR RAO", "RAM RAO", LacksWords},
                                                                        {"SUNITA RAMESH PATIL", "RAMESH PATIL", Other},         // his wife
                                                                        {"VIJAY SURESH PATIL", "SURESH VIJAY PATIL", Other},    // his father
                                                                        {"SUNITA RAMESH PATIL", "RAMESH S PATIL", Other},
                                                                        {"SURESH R PATIL", "RAMESH S PATIL", Other},
                                                                        {"VIJAY SURESH PATIL", "VIJAY ANIL PATIL", Other},
                                                                        {"R SURESH", "RAMESH SURESH", Slip},
                                                                        {"REETABEN MANUBHAI SHAH", "SHAH GITABEN MANUBHAI", Other},
                                                                        {"B MOHAN", "LATHA MOHAN", Other},
                                                                        {"RAMESH K", "KANNAN R", Other}};
    for (const auto& [one, other, likeness] : cases) {
        // The casts make a failed check show plain numbers, and the names are added to tell which
        // pair it was. EXPECT_EQ lets the remaining pairs run after a failure.
        EXPECT_EQ(int(Compare(names.Read(one), names.Read(other))), int(likeness)) << one << ", " << other;
        // The likeness must not depend on which name comes first, so each pair is listed once and
        // compared both ways.
        EXPECT_EQ(int(Compare(names.Read(other), names.Read(one))), int(likeness)) << other << ", " << one;
    }
}

// An empty sex means that the name doesn't settle it. One word is seldom enough: PARVEEN is a
// woman before KHAN but undecided alone or before SHARMA, and DEVI in front is undecided before
// LAL, DAYAL or DAS. The ending BEN tells for MANUBEN, not for BHABEN or REUBEN. In "SAVITA
// MANUBHAI PATEL" the man's name in the middle must not make the bearer a man.
TEST(Names, MayTellAManOrAWoman)
{
    // Not named again, but declared before names so that it outlives it: locals are destroyed in
    // reverse order.
    const TestDatabase db{Engine::BuiltIn};
    const Names names({{"SUNITA RAMESH PATIL"}, {"RAMESH PATIL"}, {"PATEL R"}});
    // The first entry spells out std::pair to fix the element type as two const char*; the plain
    // braces after it can't be deduced by themselves.
    for (const auto& [name, sex] : {std::pair{"MANUBHAI PATEL", "M"},
                                    {"MANUBEN PATEL", "F"},
                                    {"BHABEN CH DEKA", ""},
                                    {"PARVEEN KHAN", "F"},
                                    {"PARVEEN IMRAN SHAIKH", "F"},
                                    {"SAVITA MANUBHAI PATEL", ""},
                                    {"RAJ KUMAR", "M"},
                                    {"RAJ KUMARI SINGH", "F"},
                                    {"ANITA KUMAR", ""},
                                    {"GURPREET SINGH GILL", "M"},
                                    {"GURPREET KAUR GILL", "F"},
                                    {"DEVI MURUGAN", "F"},
                                    {"DEVI LAL", ""},
                                    {"DEVI DAYAL SINGH", ""},
                                    {"DEVI DAS", ""},
                                    {"KIRAN DEVI", "F"},
                                    {"PARVEEN SHARMA", ""},
                                    {"PARVEEN", ""},
                                    {"SHABANA PARVEEN", "F"},
                                    {"REUBEN PINTO", ""}})
        EXPECT_EQ(names.Read(name).sex, sex) << name;
}

// Whichever end of the names has more different words. A surname may stand alone now and then.
TEST(Names, BeginOrEndWithTheSurname)
{
    const TestDatabase db{Engine::BuiltIn};
    const QStringList men{"RAMESH", "VIJAY", "ANIL", "SURESH"}, surnames{"PATIL", "SHINDE", "MORE", "KALE", "JADHAV", "PAWAR", "GITE", "WAGH"};
    // With eight surnames, their end of the names has the most different words, against seven
    // given names and four fathers. With two it has the fewest. The surname must be found in both
    // cases, so counting different words at each end is not enough. Both lists contain SHINDE,
    // which the check below needs.
    for (const QStringList& theirs : {surnames, surnames.mid(0, 2)})
        for (const char* way : {"%1 %2 %3", "%2 %3 %1"}) {
            // Starts with one bearer who has the surname alone, PATIL in both lists. The loops add
            // 8 * 4 * 7 = 224 names or 2 * 4 * 7 = 56, all in the same word order, as the list is
            // built anew for each way.
            std::vector<Names::Bearer> all{{theirs.first()}};
            for (const QString& surname : theirs)
                for (const QString& father : men)
                    for (const QString& given : men + QStringList{"SUNITA", "GITA", "ASHA"})
                        all.push_back({QString(way).arg(surname, given, father)});
            const Names names(all);
            // USHA is not among the bearers, so the surname has to be told by its place and by
            // SHINDE being known. The expected value goes through Read as well, so that the check
            // holds whatever spelling Read gives its words.
            EXPECT_EQ(names.Read(QString(way).arg("SHINDE", "USHA", "ANIL")).surname, names.Read("SHINDE").words[0].text) << way << theirs.size();
        }
}
