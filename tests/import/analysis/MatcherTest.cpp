/*
 * Checks how an insurer's list of policies, or the tables of another program, become a tree of
 * families, members and policies, and how that tree is stored. Most tests build DataLine records,
 * have TextOf and Analyse turn them into a WorkBook, and compare its tree or its fields with the
 * expected text; others pass an OtherBook to Analyse. SaveImport then writes the book to the
 * current database, so the order of reading, saving and correcting with SQL matters within a test.
 * The fixture brings a database of its own, and some tests put a further one in its place for each
 * case. The last tests change a book by hand or by dice and compare what was saved with what the
 * book showed.
 */
#include "import/Import.h"
#include "import/analysis/Keywords.h"
#include "import/analysis/Likeness.h"
#include "import/analysis/Salutations.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/DataFile.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"
#include <random>

using namespace importing;

namespace {
// The policies of a book hold indices into its members, and these hold indices into its families;
// a `stored` of 0 means new, and any other value is the key of the row in the database. Analyse
// and SaveImport are given no database, so a test that declares another TestDatabase relies on the
// one made last being used from then on.
class Matching : public testing::Test {
protected:
    // Any policyNo in the given lines is overwritten here. A test in which a later file repeats a
    // policy of an earlier one must therefore call Analyse itself with numbers of its own.
    static WorkBook Read(std::vector<DataLine> lines, const FileOptions& options = {})
    {
        // The counter is static and runs on through all calls, so two calls of Read never share a
        // policy number. Each line is thus a new policy even when the same person was saved
        // before, and it shows up in the tree instead of counting as one already stored.
        static int number = 0;
        for (DataLine& line : lines) line.policyNo = QString::number(++number);
        return Analyse(TextOf(lines), Layout::BuiltIn(), options);
    }
    // "Family/Member" of each policy.
    static QString Tree(const WorkBook& book)
    {
        // A star follows a member who was found in the database. The book's errors are appended to
        // the tree, so a line that couldn't be read makes the comparison fail and shows its
        // reason, and no test that uses Tree has to look at the errors separately.
        QStringList places;
        for (const WorkPolicy& policy : book.policies) {
            const WorkMember& member = book.members[policy.holder];
            places << book.families[member.family].Name + '/' + member.Name + (member.stored ? "*" : "");
        }
        return places.join(", ") + book.errors.join(' ');
    }
    // Anil Rao in a house of his own.
    void Store(int key, const QString& house, const Values& born)
    {
        // One key serves as the number of the address, the family and the member, so a test can
        // compare `stored` with the key that it passed, whichever of the three it looks at. The
        // address goes in first, then the family that refers to it, then the member.
        Put(*db, "Address", {{"AddressInternalNo", key}, {"Add1", house}, {"City", "Nashik"}, {"Zip", "422002"}});
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", house}, {"PrintName", house}, {"AddressInternalNo", key}});
        Values member{{"MemberInternalNo", key}, {"FamilyInternalNo", key}, {"Name", "Anil Rao"}, {"PrintName", "Anil Rao"}, {"Sex", "M"}};
        // Despite its name, `born` may bring any further columns of Member, such as Salutation or
        // Age. Without it the stored man has no birth date, which several tests need: nothing then
        // speaks against him on account of his age.
        member.insert(member.end(), born.begin(), born.end());
        Put(*db, "Member", member);
    }
    // Two birth dates at a distance from the one that a DataLine has by default, 17 May 1980.
    // Whoever gets `older` becomes the eldest of his household and names the family; whoever gets
    // `child` is young enough to need a proposer.
    const QDate older{1950, 1, 1}, child{2010, 1, 1};
    Answers user;
    TestDatabase db{Engine::BuiltIn};
};
}

// The last letters of a pair tell much here: sound codes, a share of common letters and the count
// of replaced letters answer different questions about two spellings, and each has its own empty
// case.
TEST(Likeness, NamesThatSoundAlikeShareACode)
{
    // Letters of one code in a row give one digit, also across a vowel: in Tymczak M gives 5, C
    // gives 2, and Z and K add nothing, so a zero fills up T520. The first letter isn't compared
    // with the next, so PFISTER has the 1 of its F. Digits and signs in front are skipped, which
    // makes M263 of an address; a text without letters gives 0000, and an empty one stays empty.
    for (const auto& [text, code] : {std::pair{"ROBERT", "R163"},
                                     {"Tymczak", "T520"},
                                     {"PFISTER", "P123"},
                                     {"ASHCRAFT", "A261"},
                                     {"12, M.G. ROAD, PUNE", "M263"},
                                     {"12", "0000"},
                                     {"", ""}})
        EXPECT_EQ(Soundex(text), code);
    // Twice the common letters are divided by all letters. LVAN, PEN and the last A make 8 common
    // ones, and 16 of 24 is 67 per cent when rounded.
    EXPECT_EQ(Similarity("PENNSYLVANIA", "PENCILVANEYA"), 67);
    // Two empty texts have no letters to divide by and count as unlike, so people whose names are
    // missing don't become one for that reason.
    EXPECT_EQ(Similarity("", ""), 0);
    // RAO is found once in RAO RAO, not twice: 2 * 3 letters of 3 + 7 make 60. Counting each
    // repetition would give a name that merely repeats a word too high a value.
    EXPECT_EQ(Similarity("RAO", "RAO RAO"), 60) << "a letter counts once";
    // Both texts begin with PUNE and differ in the digit and in the last letter, hence 2.
    EXPECT_EQ(Replaced("PUNE 1 A", "PUNE 2 B"), 2) << "four letters in a row are no chance";
    // A letter behind a digit or an apostrophe begins a word as well, so 1ST becomes 1St and
    // o'neil becomes O'Neil. Letters inside a word are made small.
    EXPECT_EQ(CapitaliseWords("1ST o'neil"), "1St O'Neil");
}

// Uses a short list of keywords given by hand, so the outcome doesn't hang on what a database
// holds.
TEST(Keywords, SplitTwoNames)
{
    // The letter gives the kind of keyword. S is a salutation with the sex that it tells, U a sign
    // to be removed, L stands between proposer and holder, and P marks the proposer. PR without
    // brackets isn't listed, yet the cases expect it to be understood at the end of a name or
    // before FOR.
    const Keywords keywords({{'S', "MASTER ", "M"}, {'U', "."}, {'U', "-"}, {'L', " FOR "}, {'P', "(PR)"}});
    // Name field and first line; then holder, proposer and what is left of the line.
    const std::tuple<const char*, const char*, QString> cases[] = {{"ZIZEVO KUMAR PR.", "MASTER RAJU", "RAJU|ZIZEVO KUMAR|"},
                                                                   {"ANIL (PR) RAJU.-", "SHANTI NIWAS", "RAJU|ANIL|SHANTI NIWAS"},
                                                                   {"RAJU", "RD RAO (PR)", "RAJU|RD RAO|"},
                                                                   {"RAJU", "(PR) ANIL RAO", "RAJU|ANIL RAO|"},
                                                                   {"RAJU", "ANIL RAO PR", "RAJU|ANIL RAO|"},
                                                                   {"RAJU FOR ANIL (PR)", "NIWAS", "RAJU|ANIL|NIWAS"},
                                                                   {"ANIL PATIL PR FOR RIYA PATIL", "NIWAS", "RIYA PATIL|ANIL PATIL|NIWAS"},
                                                                   {"ANIL PATIL (PR) FOR RIYA PATIL", "NIWAS", "RIYA PATIL|ANIL PATIL|NIWAS"},
                                                                   {"ZIZEVO KUMAR FOR SUNIL", "NIWAS", "ZIZEVO KUMAR||NIWAS"},
                                                                   {"RAJU KUMAR PATIL FOR AN", "ANIL PATIL (PR)", "RAJU KUMAR PATIL|ANIL PATIL|"},
                                                                   {"ANIL", " FOR RAJU", "RAJU|ANIL|"},
                                                                   {"RAJU", "12 MG ROAD (PR)", "RAJU||12 MG ROAD (PR)"},
                                                                   {"SUNIL P", "12 MG ROAD", "SUNIL P||12 MG ROAD"},
                                                                   {"SUNIL P", "GANDHI NAGAR", "SUNIL P||GANDHI NAGAR"},
                                                                   {"SUNIL P PATIL PR", "MASTER RAJU", "RAJU|SUNIL P PATIL|"},
                                                                   {"KALI PADA DAS PR", "MASTER RAJU", "RAJU|KALI PADA DAS|"},
                                                                   {"RAJU", "SUNIL P PATIL PR", "RAJU|SUNIL P PATIL|"},
                                                                   {"RAJU", "KALI PADA DAS (PR)", "RAJU|KALI PADA DAS|"},
                                                                   {"ARUN P", "GHOSH PARA NAIHATI", "ARUN P||GHOSH PARA NAIHATI"},
                                                                   {"RAJU", "SUNIL P PATIL (PR)", "RAJU|SUNIL P PATIL|"},
                                                                   {"PATEL KRISH P", "MOTA FALIYU", "PATEL KRISH P||MOTA FALIYU"},
                                                                   {"ADITYA P", "SREE NILAYAM", "ADITYA P||SREE NILAYAM"},
                                                                   {"ARUN P", "ANNA SALAI", "ARUN P||ANNA SALAI"},
                                                                   {"ARUN P", "AT & PO SHIRUR", "ARUN P||AT & PO SHIRUR"},
                                                                   {"SUNIL P", "RAJU", "RAJU|SUNIL|"},
                                                                   {"AKHIL P", "PRAKASH R PR", "AKHIL P|PRAKASH R|"},
                                                                   {"PRAKASH R (PR) AKHIL P", "SREE VILAS", "AKHIL P|PRAKASH R|SREE VILAS"},
                                                                   {"DEV P", "VALIYAVEETTIL (H)", "DEV P||VALIYAVEETTIL (H)"},
                                                                   {"ARJUN K", "MADAYI P O KANNUR", "ARJUN K||MADAYI P O KANNUR"},
                                                                   {"ANIL PATIL PR", "RIYA D/O ANIL", "RIYA D/O ANIL|ANIL PATIL|"},
                                                                   {"RAJU", "NEAR P W D COLONY", "RAJU||NEAR P W D COLONY"}};
    // Either field may name the proposer. With a mark in the name field the child stands in the
    // first line, and with a mark in the first line the name field is the child's. Without PR a
    // last P is taken for the mark only where the line looks like a name: RAJU makes SUNIL P the
    // proposer, while GANDHI NAGAR or 12 MG ROAD leaves the P as an initial.
    for (const auto& [name, line, expected] : cases) {
        // Age 5 makes the holder a child, so a second name is to be expected. The line goes into
        // Add1, the only part of the address that is filled.
        TPolicyRecord record{.holder = name, .address = {line}, .age = 5};
        // Changes the record in place: the proposer moves to his own field, and a first line that
        // was used up as a name is left empty. In the case with 12 MG ROAD (PR) the line is an
        // address, so it stays whole, mark and all.
        keywords.SplitHolderAndProposer(record);
        // Cleaning comes after splitting, as in KUMAR PR. or RAJU.- where marks and signs stand
        // side by side. It also takes the salutation away, so MASTER RAJU ends as RAJU.
        for (QString* one : {&record.holder, &record.proposer}) keywords.CleanName(*one);
        EXPECT_EQ(record.holder + '|' + record.proposer + '|' + record.address.Add1, expected);
    }
    // Signs are taken from both ends only. The dots inside A.B. belong to the initials, and so
    // does the last one, which therefore stays.
    EXPECT_EQ(keywords.TrimUnwantedCharacters("-.A.B. -"), "A.B.");
}

// The four lines go through the whole import with the keywords of the database, from the raw text
// to the members and their addresses.
TEST_F(Matching, CleansNamesAndAddresses)
{
    // Traps are built into the lines: AGRAWAL begins with the letters of AGRA and must stay in the
    // address, SHRIKANT begins with SHRI and must stay one name, and the third holder is only a
    // dash.
    const WorkBook book =
        Read({{.holder = "SMT. SUNITA RAO,", .add1 = "AGRAWAL NIWAS", .add2 = "NAVI MUMBAI (W)", .add3 = "DIST. RAIGAD, MAHARASHTRA"},
              {.holder = "SHRIKANT", .add3 = "SATARA ROAD, PUNE - 411001", .birth = {}},
              {.holder = "-", .add3 = "TAL KARAD, DIST: SATARA"},
              {.holder = "KUMARI ASHA JOSHI", .add1 = "9 SAI KRUPA"}});
    const WorkMember& she = book.members[0];
    const Address& a = she.address;
    // The third line is used up by district and state and the second by the town, so both are left
    // empty. The W in brackets becomes part of the city, as Navi Mumbai West.
    EXPECT_EQ((QStringList{she.PrintName, she.Sex, a.Add1, a.Add2, a.Add3, a.City, a.District, a.State}.join('|')),
              "Smt. Sunita Rao|F|Agrawal Niwas|||Navi Mumbai West|Raigad|Maharashtra");
    // A holder without any letters gets the name Blank Name 1, so the policy still has a member to
    // hang on to.
    EXPECT_EQ(book.members[1].Name + book.members[1].Sex + book.members[2].Name, "ShrikantMBlank Name 1");
    // SATARA is the name of a road here and stays, while PUNE goes to the city and the PIN code
    // behind it disappears from the line.
    EXPECT_EQ(book.members[1].address.Add3 + '|' + book.members[1].address.City, "Satara Road|Pune");
    const Address& inVillage = book.members[2].address;
    // With a taluka and a district but no town, the city has to stay empty. Taking Satara, the
    // district, for the city would put a village into a town.
    EXPECT_EQ(inVillage.Add3 + '|' + inVillage.City + '|' + inVillage.District, "Tal Karad||Satara");
    // This line has no birth date, so the age is the one that stands in the file.
    EXPECT_EQ(book.policies[1].record.age, 35);
    EXPECT_EQ(book.members[3].Salutation + '|' + book.members[3].PrintName, "Kum.|Kum. Asha Joshi") << "there is room for five letters";
}

// The name field begins with the proposer's salutation.
TEST_F(Matching, AChildHasASalutationAndASexOfItsOwn)
{
    // Name field, first line, and then the child's print name with the sex. A sex taken from the
    // proposer would be wrong in the first two cases, where a mother's SMT stands before a boy,
    // and in the next two, where a father's SHRI stands before a girl.
    const std::tuple<const char*, const char*, QString> cases[] = {{"SMT SUNITA PATIL PR", "MASTER ROHAN PATIL", "Mstr. Rohan Patil|M"},
                                                                   {"SMT SUNITA PATIL PR", "ROHAN PATIL", "Rohan Patil|M"},
                                                                   {"SHRI ANIL PATIL PR", "KUM PRIYA PATIL", "Kum Priya Patil|F"},
                                                                   {"SHRI ANIL PATIL PR", "KU PRIYA PATIL", "Ku Priya Patil|F"},
                                                                   {"SHRI ANIL PATIL PR", "MAST OM PATIL", "Mast Om Patil|M"}};
    for (const auto& [name, line, expected] : cases) {
        const WorkBook book = Read({{.holder = name, .add1 = line, .birth = child}});
        EXPECT_EQ(book.members[0].PrintName + '|' + book.members[0].Sex, expected);
        // The family has the salutation of the proposer, who comes first in the name field. Both
        // of those used here begin with S, so making the word small and setting its first letter
        // to S gives Smt or Shri.
        EXPECT_EQ(book.families[0].Salutation, QString(name).section(' ', 0, 0).toLower().replace(0, 1, 'S'));
    }
    // As they came in before.
    Store(1, "9 Sai Krupa", {{"Salutation", "Kum"}});
    // The stored child has Kum in the Salutation column and only the plain name in Name. The file
    // has KUM inside the first line, so it must be split off before the two are compared;
    // otherwise a second Anil Rao would be made.
    const DataLine girl{
        .holder = "SHRI VIJAY RAO PR", .add1 = "KUM ANIL RAO", .add2 = "9 SAI KRUPA", .add3 = "NASHIK", .pin = "422002", .birth = {}, .age = 8};
    // The star tells that the stored row was found, and the family is the one stored under the
    // name of the house.
    EXPECT_EQ(Tree(Read({girl})), "9 Sai Krupa/Anil Rao*");
}

// A last P marks the proposer of the child in the first line, or is an initial.
TEST_F(Matching, AChildWithTheInitialPLivesWhereOthersDo)
{
    // Everyone made by this lambda lives in one town, so only the first line decides whether two
    // people share a place or are called by the same child's name. An age is passed where the
    // birth date is left out.
    const auto at = [](const char* house, const char* name, QDate born, int age = 0) {
        return DataLine{.holder = name, .add1 = house, .add2 = "KANNUR", .pin = "670001", .birth = born, .age = age};
    };
    // A date other than `child`. Two children with different birth dates can't be one RAJU, so
    // with such a pair the first line must be the name of a house.
    const QDate brother{2012, 3, 4};
    // Other policies with the same first line decide. KALATHIL is a house, as Pradeep lives there
    // too or as two children of different age do. RAJU is a child, as he has one birth date in
    // each line; in another town the same word counts for nothing. An age of 0 makes nobody a
    // child, so BIJU P keeps his initial. A written PR settles it, even if somebody else lives at
    // a RAJU.
    const std::pair<std::vector<DataLine>, QString> cases[] = {
        {{at("KALATHIL", "DEV P", child), at("KALATHIL", "PRADEEP K", older)}, "Dev P/Dev P, Pradeep K/Pradeep K"},
        {{at("KALATHIL", "DEV P.", {}, 5), at("KALATHIL", "PRADEEP K", {}, 35)}, "Dev P/Dev P, Pradeep K/Pradeep K"},
        {{at("KALATHIL", "DEV P", child), at("KALATHIL", "ARYA P", brother)}, "Dev P/Dev P, Arya P/Arya P"},
        {{at("RAJU", "SUNIL P", child), at("RAJU", "SUNIL P", child), at("RAJU", "USHA P", child)}, "Sunil/Raju, Sunil/Raju, Sunil/Raju"},
        {{at("RAJU", "SUNIL P", child), {.holder = "ANIL P", .add1 = "RAJU", .add2 = "THANA", .pin = "670001", .birth = brother}},
         "Sunil/Raju, Anil/Raju(1)"},
        {{at("SREE VILAS", "BIJU P", {})}, "Biju P/Biju P"},
        {{at("RAJU", "SUNIL PR", child), at("RAJU", "PRADEEP K", older)}, "Sunil/Raju, Pradeep K/Pradeep K"}};
    // Where P was the mark, the tree has the proposer's name before the slash, without the P, and
    // the child behind it. Where P was an initial, it appears on both sides.
    for (const auto& [lines, tree] : cases) EXPECT_EQ(Tree(Read(lines)), tree);
}

TEST_F(Matching, AChildIsNamedBehindOnTheLifeOf)
{
    // The words stand between proposer and child as FOR does, but here no mark follows either of
    // the names.
    const WorkBook book = Read({{.holder = "SUNIL RAO ON THE LIFE OF OM", .birth = child}});
    // The family is called after the proposer although the child is the only member with a policy.
    // The first line wasn't needed for a name, so it remains the address.
    EXPECT_EQ(Tree(book) + '|' + book.policies[0].record.proposer + '|' + book.members[0].address.Add1, "Sunil Rao/Om|Sunil Rao|12 M G Road");
}

// As they stand in lists from all parts of the country.
TEST_F(Matching, NamesTellWhoIsAWoman)
{
    // Each case gives the name, the print name and the sex. A salutation is split off only where a
    // name remains: KUMARI P and SELVI M PRIYA stay whole, but still tell a woman. The end of a
    // word, as in SAVITABEN, or a word such as KAUR or BANO, tells the same. DEVI doesn't where a
    // man's name follows it, as in DEVI LAL. The doctor keeps Dr., and MRS. in brackets gives only
    // the sex.
    const std::tuple<const char*, const char*, QString> cases[] = {{"DR. (MRS.) MEENA JOSHI", "", "Meena Joshi|Dr. Meena Joshi|F"},
                                                                   {"DR ANIL JOSHI", "", "Anil Joshi|Dr Anil Joshi|M"},
                                                                   {"TMT K MEENAKSHI", "", "K Meenakshi|Tmt K Meenakshi|F"},
                                                                   {"SAU. ASHA MORE", "", "Asha More|Sau. Asha More|F"},
                                                                   {"PATEL SAVITABEN R", "", "Patel Savitaben R|Patel Savitaben R|F"},
                                                                   {"MANJIT KAUR", "", "Manjit Kaur|Manjit Kaur|F"},
                                                                   {"KUMARI P", "", "Kumari P|Kumari P|F"},
                                                                   {"DEVI LAL", "", "Devi Lal|Devi Lal|M"},
                                                                   {"K DEVI PRASAD", "", "K Devi Prasad|K Devi Prasad|M"},
                                                                   {"SELVI M PRIYA", "", "Selvi M Priya|Selvi M Priya|F"},
                                                                   {"SHABANA BANO", "", "Shabana Bano|Shabana Bano|F"},
                                                                   {"PRIYANKA SHARMA", "D/O SURESH SHARMA", "Priyanka Sharma|Priyanka Sharma|F"}};
    for (const auto& [name, line, expected] : cases) {
        // The book is a temporary that ends with this statement, so the member is copied out of it
        // and not held by reference.
        const WorkMember she = Read({{.holder = name, .add1 = line}}).members[0];
        EXPECT_EQ(she.Name + '|' + she.PrintName + '|' + she.Sex, expected);
    }
    // Goes through all salutations of the database's own list. Whoever adds one to CheckImportData
    // must see to it that ShortSalutation has an answer for it, or this loop names the one that is
    // missing.
    for (const QString& listed : RowsOf(*db, "select CheckFor from CheckImportData where Type = 'S'"))
        EXPECT_NE(ShortSalutation(listed), "") << qPrintable(listed);
}

TEST_F(Matching, ADoctorIsFoundWithHisTitleAndWithout)
{
    // The name is stored without the title, which has a column of its own. BirthDate and
    // Salutation are both appended to the member's columns.
    Store(1, "12 Sai Krupa", {{"BirthDate", older}, {"Salutation", "Dr."}});
    // A title without a space behind its dot, a title with a second one in brackets, another
    // salutation and none at all must lead to the same stored row. MRS. doesn't rule the stored
    // man out, as his name, house and birth date agree.
    for (const char* name : {"DR ANIL RAO", "DR.ANIL RAO", "DR. (MRS.) ANIL RAO", "SRI. ANIL RAO", "SH.ANIL RAO", "ANIL RAO"})
        EXPECT_EQ(Tree(Read({{.holder = name, .add1 = "12 SAI KRUPA", .birth = older}})), "12 Sai Krupa/Anil Rao*") << name;
}

// Also those of the book, whom the agent may have put right. What it has of them stays.
TEST_F(Matching, NamesakesTellWhoIsAWoman)
{
    // The key is declared in the head of the loop and grows with each person. The three have no
    // family, and only their names and their sex are of use here.
    for (int key = 1; const auto& [name, sex] : {std::pair("Lata Rao", "F"), {"Asha More", "M"}, {"Kiran Shah", "F"}})
        Put(*db, "Member", {{"MemberInternalNo", key++}, {"Name", name}, {"PrintName", name}, {"Sex", sex}});
    // First the other holders of the file, then the name in question and the sex expected. His own
    // salutation comes first, then that of namesakes in the file, then the sex in the database:
    // SHRI KIRAN RAO outweighs the stored Kiran, who is a woman. Only a given name counts, so
    // GADDAM, a surname in front, tells nothing of GADDAM SURESH BABU. NARAYAN behind LAXMI and a
    // PARVEEN KUMAR elsewhere tell a man.
    const std::tuple<QStringList, const char*, const char*> cases[] = {{{"SMT GITA RAO", "MR SURESH K"}, "GITA K PATIL", "F"},
                                                                       {{}, "GITA PATIL", "M"},
                                                                       {{}, "LATA PATIL", "F"},
                                                                       {{}, "REKHA PATIL", "F"},
                                                                       {{"SHRI KIRAN RAO"}, "KIRAN PATIL", "M"},
                                                                       {{"SMT GITA RAO"}, "MR GITA PATIL", "M"},
                                                                       {{"SMT USHA RAO", "SHRI RAJU RAO"}, "USHA RAO", "F"},
                                                                       {{"SMT GADDAM", "MR SURESH RAO"}, "GADDAM SURESH BABU", "M"},
                                                                       {{"SMT LAXMI RAO"}, "LAXMI NARAYAN PATIL", "M"},
                                                                       {{}, "PARVEEN KHAN", "F"},
                                                                       {{"PARVEEN KUMAR"}, "PARVEEN SHARMA", "M"}};
    for (const auto& [others, name, sex] : cases) {
        // The name in question is on the first line and becomes members[0]. Its nominee is a
        // source of its own: REKHA PATIL has no namesake among the holders and is known for a
        // woman only from SMT in this column.
        std::vector<DataLine> lines{{.holder = name, .add1 = "9 SAI KRUPA", .nominee = "SMT REKHA PATIL"}};
        // The others have another house and birth date, so they lend only their salutation. As one
        // person with the first they would make it unclear whose sex is read.
        for (const QString& other : others) lines.push_back({.holder = other, .add1 = "45 LAKE VIEW", .birth = older});
        EXPECT_EQ(Read(lines).members[0].Sex, sex) << name;
    }
    // The salutations in this file contradict the sex stored for both. The rows must come out
    // unchanged, and no further member may be added for them.
    SaveImport(Read({{.holder = "SMT ASHA MORE"}, {.holder = "MR KIRAN SHAH", .birth = older}}));
    EXPECT_EQ(RowsOf(*db, "select Name, Sex from Member order by MemberInternalNo"), QStringList({"Lata Rao|F", "Asha More|M", "Kiran Shah|F"}));
}

// Sri may begin a name or be a salutation, and the file may have a name turned round and spelt in another way.
TEST_F(Matching, OfOneHouseAndBirthDateIsOneWhoseNameIsWrittenInTwoWays)
{
    // The number is how many members remain of the two lines. SRI is part of the name if the
    // joined spelling occurs in the other line. A middle name may be missing, so RAM YADAV is RAM
    // PRASAD YADAV, but DAYAL and PRASAD exclude each other. GITABEN and GEETABEN are one,
    // REETABEN is another. MR S KUMAR and MRS KUMAR differ only by a space and are two people.
    const std::tuple<const char*, const char*, size_t> cases[] = {{"SRINIVASA RAO P", "SRI NIVASA RAO P", 1},
                                                                  {"SRI NIVASA RAO P", "SRINIVASA RAO P", 1},
                                                                  {"SRI DEVI M", "SMT SRIDEVI M", 1},
                                                                  {"MR SRI NIVAS K", "MR SRINIVAS K", 1},
                                                                  {"MR S KUMAR", "MRS KUMAR", 2},
                                                                  {"SRI RAM K", "SMT SRILATHA K", 2},
                                                                  {"RAM LAL", "RAM NARESH", 2},
                                                                  {"RAM DAYAL YADAV", "RAM PRASAD YADAV", 2},
                                                                  {"RAM PRASAD YADAV", "RAM YADAV", 1},
                                                                  {"MASTAN VALI", "MASTAN BEE", 2},
                                                                  {"SHAH GITABEN MANUBHAI", "GEETABEN MANUBHAI SHAH", 1},
                                                                  {"SHAH GITABEN MANUBHAI", "REETABEN MANUBHAI SHAH", 2}};
    for (const auto& [one, other, people] : cases) {
        const TestDatabase own{Engine::BuiltIn};
        // House and birth date are the same for both, so the outcome hangs on the names and
        // salutations alone.
        const WorkBook book =
            Read({{.holder = one, .add1 = "12 SAI KRUPA", .birth = older}, {.holder = other, .add1 = "12 SAI KRUPA", .birth = older}});
        EXPECT_EQ(book.members.size(), people) << one << " and " << other;
    }
}

TEST(Keywords, FindTheTownAndLeaveStreetsAlone)
{
    // The variable isn't named again. It stands here for Load on the next line, which is given no
    // argument.
    const TestDatabase db{Engine::BuiltIn};
    const Keywords keywords = Keywords::Load();
    // Three lines as typed, then what is left of them and the city. A town is left alone as part
    // of a street, a building, a colony or a person's name, and a district isn't taken for the
    // city. U.P. or M.P. goes if it names a state behind a place, but M P behind RAVI are his
    // initials. Old names are brought to one form, so BOMBAY-50 gives Mumbai and NEW MUMBAI gives
    // Navi Mumbai.
    const std::tuple<std::array<const char*, 3>, QString> cases[] = {
        {{"12 SATARA ROAD", "BIBWEWADI", "PUNE, 411037"}, "12 SATARA ROAD|BIBWEWADI||Pune"},
        {{"12 SOLAPUR RD", "HADAPSAR PUNE", "NEAR SATARA BUS STAND"}, "12 SOLAPUR RD|HADAPSAR|NEAR SATARA BUS STAND|Pune"},
        {{"4 SURAT STREET", "MUMBAI", "MASJID"}, "4 SURAT STREET||MASJID|Mumbai"},
        {{"7 HYDERABAD COLONY", "", ""}, "7 HYDERABAD COLONY|||"},
        {{"OLD MUMBAI-PUNE ROAD", "KASARWADI", ""}, "OLD MUMBAI-PUNE ROAD|KASARWADI||"},
        {{"OPP HOTEL SATARA", "THANE (W) MAHARASHTRA", ""}, "OPP HOTEL SATARA|||Thane West"},
        {{"5 SAI KRUPA", "S V ROAD", "ANDHERI (W), MUMBAI"}, "5 SAI KRUPA|S V ROAD|ANDHERI (W)|Mumbai"},
        {{"A/P MASUR", "TAL-KARAD,DIST-SATARA", ""}, "A/P MASUR|TAL-KARAD||"},
        {{"VILL LONI", "DISTT. GHAZIABAD U.P.", ""}, "VILL LONI|||"},
        {{"A/P LIMB", "TAL & DIST SATARA", ""}, "A/P LIMB|TAL & DIST SATARA||"},
        {{"12 KATRA", "KARAD DT. SATARA", ""}, "12 KATRA|KARAD||"},
        {{"12 KATRA", "KARAD", "SATARA DIST"}, "12 KATRA|KARAD||"},
        {{"MELUR (TK), MADURAI (DT)", "TAMILNADU, INDIA", ""}, "MELUR (TK)|||"},
        {{"VILL SURAT", "SINNAR VIA NASHIK", ""}, "VILL SURAT|SINNAR VIA NASHIK||"},
        {{"S/O RAVI M.S", "MOH KATRA", "BHOPAL M.P."}, "S/O RAVI M.S|MOH KATRA||Bhopal"},
        {{"S/O RAVI M P", "MADAYI", ""}, "S/O RAVI M P|MADAYI||"},
        {{"RAJESH BHAVAN M P", "KANNUR", ""}, "RAJESH BHAVAN M P|KANNUR||"},
        {{"RAJESH BHAVAN M P, KANNUR", "", ""}, "RAJESH BHAVAN M P, KANNUR|||"},
        {{"5 SAI KRUPA", "REWA M.P.", "CIVIL LINES"}, "5 SAI KRUPA|REWA|CIVIL LINES|"},
        {{"14 M G ROAD INDORE M.P.", "PALASIA", ""}, "14 M G ROAD|PALASIA||Indore"},
        {{"5 SAI KRUPA", "C/O SHINDE M.S.", "MASUR"}, "5 SAI KRUPA|C/O SHINDE M.S|MASUR|"},
        {{"5 KATRA REWA (M.P.)", "CIVIL LINES", ""}, "5 KATRA REWA|CIVIL LINES||"},
        {{"PUNE WEST APARTMENT", "KOTHRUD", ""}, "PUNE WEST APARTMENT|KOTHRUD||"},
        {{"5 SAI KRUPA", "THANE WEST STATION ROAD", ""}, "5 SAI KRUPA|WEST STATION ROAD||Thane"},
        {{"VILL & POST PATNA", "DISTT. ETAH", ""}, "VILL & POST PATNA|DISTT. ETAH||"},
        {{"MOB 9411037123", "NERUL, NEW MUMBAI PIN-411 037", ""}, "MOB 9411037123|NERUL||Navi Mumbai"},
        {{"5 SAI KRUPA", "AIROLI, NAVI MUMBAI 708", ""}, "5 SAI KRUPA|AIROLI||Navi Mumbai"},
        {{"5 SAI KRUPA", "NAGPUR(M.S.)", ""}, "5 SAI KRUPA|||Nagpur"},
        {{"S/O RAM LAL LONI U.P.", "", ""}, "S/O RAM LAL LONI|||"},
        {{"C/O SHINDE M.S.", "MASUR", "A.P.TAL.KARAD"}, "C/O SHINDE M.S|MASUR|A.P.TAL.KARAD|"},
        {{"5 SAI KRUPA", "VASHI,NAVI-MUMBAI", ""}, "5 SAI KRUPA|VASHI||Navi Mumbai"},
        {{"5 SAI KRUPA", "PANAJI GOA", ""}, "5 SAI KRUPA|||Panaji"},
        {{"5 SAI KRUPA", "KOTHRUD, PUNE 38", ""}, "5 SAI KRUPA|KOTHRUD||Pune"},
        {{"5 SAI KRUPA", "DOMBIVLI (E) DIST THANE", ""}, "5 SAI KRUPA|||Dombivli East"},
        {{"5 SAI KRUPA", "LAXMI NAGAR", "DELHI-92"}, "5 SAI KRUPA|LAXMI NAGAR||Delhi"},
        {{"7 SHANTI NIWAS", "PUNE CITY", ""}, "7 SHANTI NIWAS|CITY||Pune"},
        {{"3 SURAT SADAN", "THANE WEST", ""}, "3 SURAT SADAN|WEST||Thane"},
        {{"5 SAI KRUPA", "PUNE CANTT", ""}, "5 SAI KRUPA|CANTT||Pune"},
        {{"5 SAI KRUPA", "KOTHRUD PUNE MH", ""}, "5 SAI KRUPA|KOTHRUD||Pune"},
        {{"5 SAI KRUPA", "LUCKNOW U P", ""}, "5 SAI KRUPA|||Lucknow"},
        {{"S/O SURAT SINGH", "A/P PIMPRI KHURD", ""}, "S/O SURAT SINGH|A/P PIMPRI KHURD||"},
        {{"OPP BANK OF BARODA", "NR BANK OF MAHARASHTRA", "MORBI"}, "OPP BANK OF BARODA|NR BANK OF MAHARASHTRA|MORBI|"},
        {{"OPP NAGPUR SPORTS CLUB", "GADCHIROLI", ""}, "OPP NAGPUR SPORTS CLUB|||"},
        {{"A/P PUNE, TAL KHED", "", ""}, "A/P , TAL KHED|||Pune"},
        {{"14 PALI HILL", "BANDRA WEST", "BOMBAY-50"}, "14 PALI HILL|BANDRA WEST||Mumbai"},
        {{"E-7/45 ARERA COLONY", "BHOPAL (M.P.)", "411 037"}, "E-7/45 ARERA COLONY|||Bhopal"}};
    // HADAPSAR PUNE shows the way: Pune becomes the city and HADAPSAR stays in its line, while
    // SATARA in front of BUS STAND on the next line is no town. A direction in brackets is joined
    // to the city, so THANE (W) gives Thane West; without brackets WEST stays in the line and the
    // city is Thane.
    for (const auto& [lines, expected] : cases) {
        // All cases share one PIN code. Where it is typed again within the lines, also as 411 037,
        // it is removed. The mobile number 9411037123 has the same six digits in its middle and
        // must stay as it is.
        Address a{.Add1 = lines[0], .Add2 = lines[1], .Add3 = lines[2], .Zip = "411037"};
        keywords.ExtractCityDistrictState(a);
        // District and state aren't compared here. That they were recognised shows in the lines,
        // as DISTT. GHAZIABAD U.P. leaves nothing behind.
        EXPECT_EQ((QStringList{a.Add1, a.Add2, a.Add3, a.City}.join('|')), expected);
    }
    // The code in the column may have a space and is still the same as 411037 in the line, which
    // then goes. With dots in the column there is nothing to compare with, and removing the number
    // would lose the only PIN code that the file has.
    for (const auto& [pin, line] : {std::pair{"411 037", "KOTHRUD"}, {"......", "KOTHRUD 411037"}}) {    // Where none is known, a file may have dots.
        Address a{.Add1 = "12 M G ROAD", .Add2 = "KOTHRUD 411037", .Zip = pin};
        keywords.ExtractCityDistrictState(a);
        EXPECT_EQ(a.Add1 + '|' + a.Add2, QString("12 M G ROAD|") + line);
    }
}

// People are put together in two steps that may go wrong separately: first several lines become
// one person, then several persons become one family. Both must put up with different spellings of
// names and houses, and must still keep neighbours and namesakes apart.
TEST_F(Matching, GroupsPeople)
{
    // A family is named after its eldest, so 12 M G ROAD typed in two ways gives Baba/Anil.
    // Another number, a village, an employer or an office isn't a common home by itself; a common
    // surname can help, but SINGH or KR can't. A number such as (1) keeps the names of two
    // namesakes apart. The first case and the fifth are used again below by their index, so new
    // ones belong behind them.
    const std::pair<std::vector<DataLine>, QString> cases[] = {
        {{{.holder = "ANIL"}, {.holder = "BABA", .add1 = "12, M.G. ROAD", .birth = older}}, "Baba/Anil, Baba/Baba"},
        {{{.holder = "ANIL"}, {.holder = "BABA", .add1 = "14 M G ROAD"}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL", .add1 = ""}, {.holder = "BABA", .add1 = ""}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL RAO"}, {.holder = "Anil Rao", .add1 = "OFFICE"}, {.holder = "ANEEL RAO"}},
         "Anil Rao/Anil Rao, Anil Rao/Anil Rao, Anil Rao/Anil Rao"},
        {{{.holder = "ANIL"}, {.holder = "ANIL", .add1 = "OTHER TOWN", .birth = older}}, "Anil/Anil, Anil(1)/Anil(1)"},
        {{{.holder = "ANIL RAO", .birth = {}, .age = 0}, {.holder = "ANIL RAO", .add1 = "OFFICE", .birth = {}, .age = 0}},
         "Anil Rao/Anil Rao, Anil Rao(1)/Anil Rao(1)"},
        {{{.holder = "SUNIL RAO", .birth = {}}, {.holder = "SONAL RAO", .birth = {}}}, "Sunil Rao/Sunil Rao, Sunil Rao/Sonal Rao"},
        {{{.holder = "ANIL PR", .add1 = "RAJU", .birth = child}, {.holder = "ANIL"}}, "Anil/Raju, Anil/Anil"},
        {{{.holder = "ANIL RAO", .add1 = "S/O RAM RAO", .add2 = "H NO 45 KATRA"},
          {.holder = "SMT USHA RAO", .add1 = "W/O ANIL RAO", .add2 = "H.NO.45, KATRA", .birth = {1985, 1, 1}}},
         "Anil Rao/Anil Rao, Anil Rao/Usha Rao"},
        {{{.holder = "ANIL SHAH", .add1 = "12 UMIYA SOC."}, {.holder = "USHA SHAH", .add1 = "12 UMIYA SOCIETY", .birth = older}},
         "Usha Shah/Anil Shah, Usha Shah/Usha Shah"},
        {{{.holder = "ANIL SHAH", .add1 = "12 GANDHI NAGAR"}, {.holder = "USHA SHAH", .add1 = "12 GANDHINAGAR", .birth = older}},
         "Usha Shah/Anil Shah, Usha Shah/Usha Shah"},
        {{{.holder = "ANIL SHAH", .add1 = "12 SAIKRUPA SOC"}, {.holder = "USHA SHAH", .add1 = "12 SAI KRUPA SOCIETY", .birth = older}},
         "Usha Shah/Anil Shah, Usha Shah/Usha Shah"},
        {{{.holder = "ANIL SHAH", .add1 = "12 SHREE RAM NAGAR"}, {.holder = "USHA SHAH", .add1 = "12 SHRIRAM NAGAR", .birth = older}},
         "Usha Shah/Anil Shah, Usha Shah/Usha Shah"},
        {{{.holder = "ANIL SHAH", .add1 = "FLAT NO 5 LAKE TOWERS"}, {.holder = "USHA SHAH", .add1 = "FLAT NO 05 LAKE TOWERS", .birth = older}},
         "Usha Shah/Anil Shah, Usha Shah/Usha Shah"},
        {{{.holder = "ANIL SHAH", .add1 = "12 RAM NAGAR"}, {.holder = "USHA SHAH", .add1 = "12 RAMKRISHNA NAGAR", .birth = older}},
         "Anil Shah/Anil Shah, Usha Shah/Usha Shah"},
        {{{.holder = "ANIL SHAH", .add1 = "SECTOR 5 FLAT 5 GANDHI NAGAR"},
          {.holder = "USHA SHAH", .add1 = "SECTOR 5 FLAT 6 GANDHI NAGAR", .birth = older}},
         "Anil Shah/Anil Shah, Usha Shah/Usha Shah"},
        {{{.holder = "ANIL MORE", .add1 = "14/2 GANESH NAGAR", .add2 = "NR. SBI, DHAYARI"},
          {.holder = "USHA MORE", .add1 = "S NO 14/2, GANESH NGR, DHAYARI", .birth = older}},
         "Usha More/Anil More, Usha More/Usha More"},
        {{{.holder = "ANIL MORE", .add1 = "C/O BHARAT FORGE LTD", .add2 = "PLOT 12"},
          {.holder = "VIJAY KALE", .add1 = "C/O BHARAT FORGE LTD", .add2 = "PLOT 12", .birth = older}},
         "Anil More/Anil More, Vijay Kale/Vijay Kale"},
        {{{.holder = "ANIL SINGH", .add1 = "VPO DHILWAN"}, {.holder = "VIJAY SINGH", .add1 = "VPO DHILWAN", .birth = older}},
         "Anil Singh/Anil Singh, Vijay Singh/Vijay Singh"},
        {{{.holder = "ANIL RAM SINGH", .add1 = "VPO DHILWAN"}, {.holder = "ANIL R SINGH", .add1 = "VPO DHILWAN"}},
         "Anil Ram Singh/Anil Ram Singh, Anil Ram Singh/Anil Ram Singh"},
        {{{.holder = "THOMAS MATHEW", .add1 = "PUTHEN HOUSE"}, {.holder = "ANNAMMA THOMAS", .add1 = "PUTHEN HOUSE", .birth = {1985, 1, 1}}},
         "Thomas Mathew/Thomas Mathew, Thomas Mathew/Annamma Thomas"},
        {{{.holder = "ANIL SHAH PR", .add1 = "MASTER JAY SHAH", .birth = child},
          {.holder = "ANIL SHAH PR", .add1 = "KUM JAYA SHAH", .birth = child},
          {.holder = "ANIL SHAH PR", .add1 = "ANSH SHAH", .birth = child},
          {.holder = "ANIL SHAH PR", .add1 = "ANSHI SHAH", .birth = child}},
         "Anil Shah/Jay Shah, Anil Shah/Jaya Shah, Anil Shah/Ansh Shah, Anil Shah/Anshi Shah"},
        {{{.holder = "ANIL SHAH PR", .add1 = "ANSHIKA SHAH", .birth = child},
          {.holder = "ANIL SHAH PR", .add1 = "ANSH SHAH", .birth = child},
          {.holder = "ANIL SHAH PR", .add1 = "SHREYAS SHAH", .birth = child},
          {.holder = "ANIL SHAH PR", .add1 = "SHREYA SHAH", .birth = child}},
         "Anil Shah/Anshika Shah, Anil Shah/Ansh Shah, Anil Shah/Shreyas Shah, Anil Shah/Shreya Shah"},
        {{{.holder = "K.RAMESH"}, {.holder = "K RAMESH", .add1 = "45 RAJ HEIGHTS"}}, "K.Ramesh/K.Ramesh, K.Ramesh/K.Ramesh"},
        {{{.holder = "MOHAMMED ASLAM"}, {.holder = "MOHD.ASLAM", .birth = {}}, {.holder = "MD ASLAM"}},
         "Mohammed Aslam/Mohammed Aslam, Mohammed Aslam/Mohammed Aslam, Mohammed Aslam/Mohammed Aslam"},
        {{{.holder = "MOHD ASLAM KHAN", .birth = child},
          {.holder = "MOHD AKRAM KHAN", .birth = child},
          {.holder = "MOHD IRFAN", .birth = child},
          {.holder = "MOHD IMRAN", .birth = child},
          {.holder = "ASLAM KHAN", .birth = child}},
         "Mohd Imran/Mohd Aslam Khan, Mohd Imran/Mohd Akram Khan, Mohd Imran/Mohd Irfan, Mohd Imran/Mohd Imran, Mohd Imran/Mohd Aslam Khan"},
        {{{.holder = "MANOJ KR", .add1 = "VILL SARAIYA"}, {.holder = "SUNIL KR", .add1 = "VILL SARAIYA", .birth = older}},
         "Manoj Kr/Manoj Kr, Sunil Kr/Sunil Kr"},
        {{{.holder = "K RAMESH", .add1 = "DOOR NO 12 KAMARAJ STREET"}, {.holder = "R USHA", .add1 = "12, KAMARAJ STREET", .birth = older}},
         "R Usha/K Ramesh, R Usha/R Usha"},
        {{{.holder = "BIJU V", .add1 = "KALATHIL (H), CHALAD"}, {.holder = "LEELA B", .add1 = "KALATHIL (H), CHALAD", .birth = older}},
         "Leela B/Biju V, Leela B/Leela B"},
        {{{.holder = "SURESH PATIL", .birth = {}}, {.holder = "S PATIL", .birth = {}}, {.holder = "SUNITA PATIL", .birth = {}}},
         "Suresh Patil/Suresh Patil, Suresh Patil/Suresh Patil, Suresh Patil/Sunita Patil"},
        {{{.holder = "PALLA VENKATA RAMANA"}, {.holder = "P V RAMANA"}},
         "Palla Venkata Ramana/Palla Venkata Ramana, Palla Venkata Ramana/Palla Venkata Ramana"},
        {{{.holder = "BIJU V", .add1 = "SREE VILAS", .pin = "670012"}, {.holder = "LEELA B", .add1 = "SREE VILAS", .pin = "670012", .birth = older}},
         "Leela B/Biju V, Leela B/Leela B"},
        {{{.holder = "BIJU V", .add1 = "KRISHI BHAVAN", .pin = "670012"},
          {.holder = "LEELA B", .add1 = "KRISHI BHAVAN", .pin = "670012", .birth = older}},
         "Biju V/Biju V, Leela B/Leela B"},
        {{{.holder = "ANIL MORE", .add1 = "SHREE NIVAS", .pin = "400014"},
          {.holder = "LEELA JOSHI", .add1 = "SHREE NIVAS", .pin = "400014", .birth = older}},
         "Anil More/Anil More, Leela Joshi/Leela Joshi"},
        {{{.holder = "ANIL VIJAY MORE", .add1 = "A/P KALE TAL KARAD"},
          {.holder = "SUNIL VIJAY", .add1 = "AT POST KALE TAL KARAD", .birth = older},
          {.holder = "MORE ANIL VIJAY", .add1 = "AT POST KALE TAL KARAD"}},
         "Anil Vijay More/Anil Vijay More, Sunil Vijay/Sunil Vijay, Anil Vijay More/Anil Vijay More"},
        {{{.holder = "MR & MRS ANIL SHAH", .plan = 89, .term = 15}}, "Anil Shah/Anil Shah"}};
    // Nothing is saved within this loop, so each case meets an empty database. The saving below
    // has to stay behind it, or the stored Anil would turn up in the cases.
    for (const auto& [lines, tree] : cases) EXPECT_EQ(Tree(Read(lines)), tree);
    // For a development officer, people of one house aren't made a family. The same two lines give
    // one family without this option.
    EXPECT_EQ(Tree(Read(cases[0].first, {.developmentOfficer = true})), "Anil/Anil, Baba/Baba");

    // Saves the two namesakes of the fifth case, Anil born in 1980 and Anil(1) born in 1950, whom
    // the last check then has to find again.
    SaveImport(Read(cases[4].first));
    // The number is there only to keep the names in the tree apart. It stays in Name, while the
    // print name and the contact person, which clients get to read, are without it.
    EXPECT_EQ(Db().Value("select PrintName || ', ' || ContactPerson from Family where Name = 'Anil(1)'"), "Anil, Anil");
    // The birth date picks the stored man for the first two lines, whatever their order in the
    // file. The third fits neither of them and becomes Anil(2), a new member in the family of the
    // Anil who has the same address.
    EXPECT_EQ(Tree(Read({{.holder = "ANIL", .birth = older}, {.holder = "ANIL"}, {.holder = "ANIL", .birth = child}})),
              "Anil(1)/Anil(1)*, Anil/Anil*, Anil/Anil(2)");
}

TEST_F(Matching, OfOneBirthDateTwoNamesHaveOneAnswerInTownAndVillage)
{
    // Both lines of a case have the default birth date. KUMARI and DEVI take turns behind a
    // woman's name, KUMAR is shortened to KR., BHAI is left out, and an initial stands for a whole
    // name. Even so, MANOJ KUMAR and MANJU KUMARI are two, though their letters are much alike.
    const std::tuple<const char*, const char*, size_t> cases[] = {{"MANJU KUMARI", "MANJU DEVI", 1},
                                                                  {"SURESH KUMAR P K", "P K SURESH KUMAR", 1},
                                                                  {"RAMESHBHAI PATEL", "RAMESH PATEL", 1},
                                                                  {"SURESHA GOWDA", "SURESH GOWDA", 1},
                                                                  {"SUNITA DEVI", "SUNITA", 1},
                                                                  {"ANITA KUMARI", "ANITA KUMAR", 1},
                                                                  {"MANJU KUMARI", "MANJU KUMAR", 1},
                                                                  {"MANOJ KUMAR", "MANOJ KR.", 1},
                                                                  {"RAMESH K", "RAMESH KANNAN", 1},
                                                                  {"MANOJ KUMAR", "MANJU KUMARI", 2},
                                                                  {"ANIL RAO", "VIJAY RAO", 2}};
    // One home has a house number, the other is only a village. As the birth date is the same, the
    // weaker address must not change the answer.
    for (const auto& [one, other, people] : cases)
        for (const char* home : {"12 SAI KRUPA", "AT POST KALE"})
            EXPECT_EQ(Read({{.holder = one, .add1 = home}, {.holder = other, .add1 = home}}).members.size(), people)
                << one << " and " << other << ", " << home;
}

// Schools have given the same birthday to many.
TEST_F(Matching, StrangersOfOneTownWhoShareGivenNameAndBirthDateStayTwo)
{
    // Given name, birth date and town agree, while surname and address differ. This is a case in
    // which three matching facts must not be enough for one person.
    const QDate born{1976, 6, 1};
    const DataLine nitin{.holder = "NITIN DHOLE", .add1 = "H NO 1141", .birth = born},
        other{.holder = "NITIN SAWANT", .add1 = "AT POST RETHARE", .birth = born},
        son{.holder = "NAMDEV NITIN DHOLE", .add1 = "NR BUS STAND", .birth = {1999, 7, 27}};    // tells that NITIN is no surname
    // In NAMDEV NITIN DHOLE the word NITIN stands in the middle as the father's name. Thus NITIN
    // DHOLE and NITIN SAWANT share only a given name, and their last words are surnames that
    // contradict each other.
    EXPECT_EQ(Tree(Read({nitin, other, son})), "Nitin Dhole/Nitin Dhole, Nitin Sawant/Nitin Sawant, Namdev Nitin Dhole/Namdev Nitin Dhole");
    // The second file has only the other Nitin, so nothing in it tells which word is the surname.
    // That has to come from the names stored by this line.
    SaveImport(Read({nitin, son}));
    EXPECT_EQ(Tree(Read({other})), "Nitin Sawant/Nitin Sawant") << "in a later file";
}

// Where a day of birth is unknown, files have 1 January for both, or nothing but ages.
TEST_F(Matching, AManAndAWomanAreTwoHoweverAlikeTheirNamesAre)
{
    // The number is how many people are expected. MANUBHAI and MANUBEN, KUMAR and KUMARI, SINGH
    // and KAUR differ in little but the sex. A missing BEN doesn't separate SAVITA from SAVITABEN,
    // nor does a surname that has moved to the front.
    const std::tuple<const char*, const char*, int> cases[] = {{"MANUBHAI PATEL", "MANUBEN PATEL", 2},
                                                               {"PATEL MANU BHAI R", "PATEL MANIBEN R", 2},
                                                               {"MANOJ KUMAR", "MANJU KUMARI", 2},
                                                               {"RAJ KUMAR SINGH", "RAJ KUMARI SINGH", 2},
                                                               {"GURPREET SINGH GILL", "GURPREET KAUR GILL", 2},
                                                               {"SAVITABEN MANUBHAI PATEL", "SAVITA MANUBHAI PATEL", 1},
                                                               {"SAVITABEN MANUBHAI PATEL", "PATEL SAVITABEN MANUBHAI", 1}};
    // Each pair is tried with a birth date and without, and in one file and in two. The same
    // answer is expected in all four ways, so comparing two lines must agree with comparing a line
    // with a stored member.
    for (const auto& [one, other, people] : cases)
        for (const QDate born : {QDate(1980, 1, 1), QDate()})
            for (const bool inTwoFiles : {false, true}) {
                // Made anew within the innermost loop. What an earlier round has stored would
                // otherwise be found by the same names and change the count.
                const TestDatabase fresh{Engine::BuiltIn};
                // The numbers are fixed because the second file has policy 1 again. The ages are a
                // year apart, so where the birth date is missing, age can't tell the two apart.
                std::vector<DataLine> lines{{.policyNo = "1", .holder = one, .birth = born, .age = 35},
                                            {.policyNo = "2", .holder = other, .birth = born, .age = 34}};
                // The first file has only the first person. The next one then brings both, the
                // first of them with a policy that is stored already.
                if (inTwoFiles) SaveImport(Analyse(TextOf({lines[0]}), Layout::BuiltIn()));
                SaveImport(Analyse(TextOf(lines), Layout::BuiltIn()));
                // Counts the people who hold the policies, not the rows of Member, so it is about
                // whom the policies were given to.
                EXPECT_EQ(Db().Int("select count(distinct HolderInternalNo) from PolicyProposal"), people)
                    << one << ", " << other << ", born " << qPrintable(born.toString()) << ", in two files: " << inTwoFiles;
            }
}

TEST_F(Matching, AnAlikeNameMakesNoFamilyOfAVillageWhereNoBirthDatesAreKnown)
{
    // The third value is the age of the second person; the first is 30. RAJESH and RAKESH stay two
    // even at the same age, and their common KUMAR makes no family. An initial may stand for a
    // name, so ANIL R SINGH is ANIL RAM SINGH at 30, but not at 55.
    const std::tuple<const char*, const char*, int, QString> cases[] = {
        {"RAJESH KUMAR", "RAKESH KUMAR", 55, "Rajesh Kumar/Rajesh Kumar, Rakesh Kumar/Rakesh Kumar"},
        {"RAJESH KUMAR", "RAKESH KUMAR", 30, "Rajesh Kumar/Rajesh Kumar, Rakesh Kumar/Rakesh Kumar"},
        {"ANIL RAM SINGH", "ANIL R SINGH", 55, "Anil Ram Singh/Anil Ram Singh, Anil R Singh/Anil R Singh"},
        {"ANIL RAM SINGH", "ANIL R SINGH", 30, "Anil Ram Singh/Anil Ram Singh, Anil Ram Singh/Anil Ram Singh"},
        {"MANI MOHAN", "M MANI", 30, "Mani Mohan/Mani Mohan, Mani Mohan/Mani Mohan"}};
    for (const auto& [one, other, age, tree] : cases)
        EXPECT_EQ(Tree(Read({{.holder = one, .add1 = "VILL SARAIYA", .birth = {}, .age = 30},
                             {.holder = other, .add1 = "VILL SARAIYA", .birth = {}, .age = age}})),
                  tree);
}

// The number of a ward or lane is that of many houses, and so is a PIN code that isn't the one in its own column.
TEST_F(Matching, NeighboursAreNoFamilyWithoutAHouseNumber)
{
    // The two have different surnames, and each names a relative in the first line, so only the
    // place in the second line can join them. Anita is the elder, so a common family would bear
    // her name.
    const auto treeOf = [this](const QString& place, const QString& typedAgain) {
        return Tree(Read({{.holder = "ANIL MORE", .add1 = "S/O RAM MORE", .add2 = place},
                          {.holder = "ANITA DEVI", .add1 = "W/O VIJAY KALE", .add2 = typedAgain, .birth = older}}));
    };
    // Each place has a number or something like it, but none that tells one house from the next:
    // wards, sectors, lanes, roads, camps, PIN codes, 24 PARGANAS and army units. The place is the
    // same for both, and they must still be two families.
    for (const char* place : {"WARD NO 5", "VILL KALE WARD-5", "W.NO.5", "GALI NO 3 SHIV NAGAR", "SECTOR 5", "SEC-5", "CHAK 12 GB", "NH 24",
                              "CAMP NO 2", "TOLA 2", "STREET NO 4", "2ND CROSS JAYANAGAR", "POST KALE 415 001", "POST KALE415001",
                              "VILL KALE 24 PARGANAS(N)", "VPO 12 GB", "W.N.5", "2 NO GATE", "12 GRENADIERS C/O 56 APO"})
        EXPECT_EQ(treeOf(place, place), "Anil More/Anil More, Anita Devi/Anita Devi") << place;
    // Here a house number stands beside the number of the ward or sector, as 44 does in H NO 44
    // WARD 5. A number behind a street with a name of its own, as in GANDHI LANE 5, counts as a
    // house, whereas STREET NO 4 above does not. The two spellings of each place differ in dots,
    // commas and short forms.
    for (const auto& [place, typedAgain] : {std::pair{"H NO 44 WARD 5", "H.NO.44, WARD-5"},
                                            {"44/5", "44/5"},
                                            {"FLAT 12 SECTOR 8", "FLAT NO 12 SEC 8"},
                                            {"D-12 SECTOR 8", "D-12, SEC-8"},
                                            {"SECTOR 8/44", "SECTOR 8/44"},
                                            {"2ND CROSS 44", "2ND CROSS, 44"},
                                            {"GANDHI LANE 5", "GANDHI LANE 5"},
                                            {"GANDHI WARD, 44 MAIN ROAD", "GANDHI WARD, 44 MAIN ROAD"},
                                            {"GANDHI ROAD, NO 44", "GANDHI ROAD, NO 44"}})
        EXPECT_EQ(treeOf(place, typedAgain), "Anita Devi/Anil More, Anita Devi/Anita Devi") << place;
}

TEST_F(Matching, ATownAndTheNearerNamesakeDecide)
{
    // Two men called Anil, one in another house. The father, and the child whose proposer is ANIL,
    // share the address of the second, so the proposer of RAJU has to be `here` and not the first
    // Anil of the file.
    const DataLine there{.holder = "ANIL", .add1 = "45 RAJ HEIGHTS", .birth = {1975, 1, 1}}, here{.holder = "ANIL", .add1 = "12 SAI KRUPA"},
        hisFather{.holder = "BABA", .add1 = "12 SAI KRUPA", .birth = older},
        hisChild{.holder = "ANIL PR", .add1 = "RAJU", .add2 = "12 SAI KRUPA", .birth = child};
    // The same street in another town, or under another PIN code, is another house. POONA is Pune,
    // THANE (W) lies in THANE and DELHI-92 in NEW DELHI, but NAVI MUMBAI isn't MUMBAI. The last
    // cases change only the order of the lines, and the child must still find the Anil of its own
    // house.
    const std::pair<std::vector<DataLine>, QString> cases[] = {
        {{{.holder = "ANIL"}, {.holder = "BABA", .add3 = "MUMBAI", .pin = "400001"}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL"}, {.holder = "BABA", .add1 = "12, M.G. ROAD", .pin = "415043"}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL"}, {.holder = "BABA", .add3 = "POONA"}}, "Baba/Anil, Baba/Baba"},
        {{{.holder = "ANIL", .add3 = "THANE (W)", .pin = ""}, {.holder = "BABA", .add3 = "THANE", .pin = ""}}, "Baba/Anil, Baba/Baba"},
        {{{.holder = "ANIL", .add3 = "DELHI-92", .pin = ""}, {.holder = "BABA", .add3 = "NEW DELHI", .pin = ""}}, "Baba/Anil, Baba/Baba"},
        {{{.holder = "ANIL", .add3 = "NAVI MUMBAI", .pin = ""}, {.holder = "BABA", .add3 = "MUMBAI", .pin = ""}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL", .pin = ""}, {.holder = "BABA", .add3 = "MUMBAI", .pin = "400001"}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL", .add1 = "FLAT 5 SAI KRUPA"}, {.holder = "BABA", .add1 = "FLAT 5 RAJ HEIGHTS"}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL", .add1 = "FLAT A-5 SAI KRUPA"}, {.holder = "BABA", .add1 = "FLAT B-5 SAI KRUPA"}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL RAO", .add1 = "AT POST KALE"},
          {.holder = "BABA MORE", .add1 = "AT POST KALE"},
          {.holder = "USHA RAO", .add1 = "AT POST KALE", .birth = {1985, 1, 1}}},
         "Anil Rao/Anil Rao, Baba More/Baba More, Anil Rao/Usha Rao"},
        {{{.holder = "ANIL VIJAY RAO"}, {.holder = "ANIL RAO"}}, "Anil Vijay Rao/Anil Vijay Rao, Anil Vijay Rao/Anil Vijay Rao"},
        {{{.holder = "USHA RAO", .add1 = "AT POST KALE", .birth = {1985, 1, 1}},
          {.holder = "RAO ANIL VIJAY", .add1 = "AT POST KALE"},
          {.holder = "ANIL V RAO", .add1 = "AT POST KALE"}},
         "Usha Rao/Usha Rao, Rao Anil Vijay/Rao Anil Vijay, Rao Anil Vijay/Rao Anil Vijay"},
        {{{.holder = "ANIL PR", .add1 = "RAJU", .birth = {1997, 6, 1}}}, "Anil/Raju"},
        {{there, {.holder = "ANIL PR", .add1 = "RAJU", .add2 = "12 SAI KRUPA", .pin = "400001", .birth = child}}, "Anil/Anil, Anil(1)/Raju"},
        {{there, {.holder = "ANIL PR", .add1 = "RAJU", .add2 = "12 SAI KRUPA", .birth = child}}, "Anil/Anil, Anil(1)/Raju"},
        {{there, {.holder = "ANIL PR", .add1 = "RAJU", .add2 = "AT POST KALE", .birth = child}}, "Anil/Anil, Anil(1)/Raju"},
        {{{.holder = "ANIL PR", .add1 = "RAJU", .add2 = "12 SAI KRUPA", .birth = child}, there}, "Anil/Raju, Anil(1)/Anil"},
        {{there, here, hisFather, hisChild}, "Anil/Anil, Baba/Anil(1), Baba/Baba, Baba/Raju"},
        {{there, here, hisChild, hisFather}, "Anil/Anil, Baba/Anil(1), Baba/Raju, Baba/Baba"}};
    for (const auto& [lines, tree] : cases) EXPECT_EQ(Tree(Read(lines)), tree);
    const WorkBook book = Read({there, here, hisFather, hisChild});
    // Policy 3 is the child's and policy 1 that of the nearer Anil. The tree shows only family and
    // holder, so the proposer has to be looked at here.
    EXPECT_EQ(book.policies[3].proposer, book.policies[1].holder);
    // The child is a member of its own, the fourth, behind both men called Anil and the father.
    EXPECT_EQ(book.policies[3].holder, 3);
    // A name with something odd in it would be shown for checking. The (1) was added by the import
    // itself and must not be taken for such a thing.
    EXPECT_FALSE(book.IsDoubtful(book.policies[1])) << "the number behind a namesake's name is ours";
    const WorkBook typedTwice = Read({{.holder = "ANIL"}, {.holder = "BABA", .add1 = "12, M.G. ROAD"}});
    // The holder's address and the family's were typed with different signs. If these counted as a
    // difference, the user would be told of a second address that doesn't exist.
    EXPECT_FALSE(typedTwice.AddressDiffers(typedTwice.members[0]));
}

// The same numbers, houses, streets and names come again in each town, and lines are typed in two ways. The second file has the first one's policies,
// too.
TEST_F(Matching, EachHouseholdIsOneFamilyInOneFileAndInTwo)
{
    // Only town and PIN code together with building and flat make a house unique. All other parts
    // repeat at short intervals, so a rule that trusts one of them too much will join households.
    const std::tuple<const char*, const char*> towns[] = {
        {"PUNE", "411001"}, {"MUMBAI", "400001"}, {"NASHIK", "422001"}, {"SATARA", "415001"}, {"NAGPUR", "440001"}};
    const char *names[] = {"ANIL", "SUNIL", "VIJAY", "RAMESH", "PRAKASH", "DEEPAK", "SANJAY"},
               *surnames[] = {"PATIL", "KULKARNI", "SHAH", "JOSHI", "DESHMUKH", "MORE"},
               *buildings[] = {"SAI KRUPA", "RAJ HEIGHTS", "SHANTI NIWAS", "GREEN PARK", "OM SADAN", "LAXMI VIHAR"},
               *streets[] = {"M G ROAD", "TILAK PATH", "STATION RD"};
    // What the data was built from, kept by policy number, so that the stored result can be
    // compared without asking the import itself.
    struct Expected {
        int household;
        QString proposer;
    };
    std::vector<DataLine> lines[2];
    std::map<QString, Expected> expected;
    int number = 1000;
    // House 107 is that of VIJAY MORE, FLAT NO 2 RAJ HEIGHTS, STATION RD, NASHIK: 107 % 7 is 2,
    // 107 % 6 is 5, 107 / 100 is 1, and 107 / 5 % 20 is 1, to which 1 is added. Five towns, twenty
    // flats and six buildings make 600 different homes, so no two households have the same one.
    for (int house = 0; house < 600; ++house) {
        const auto& [town, pin] = towns[house % 5];
        const QString surname = surnames[house % 6], father = names[house % 7] + (' ' + surname), building = buildings[house / 100],
                      flat = QString::number(1 + house / 5 % 20) + ' ';
        const QString typed = "FLAT NO " + flat + building, alsoTyped = "FLAT NO. " + flat + building + ",";
        // Adds a line to one of the two files and notes which household it belongs to. Odd and
        // even policy numbers take turns in how the flat is typed, so one home seldom appears in a
        // single form.
        const auto add = [&](const QString& holder, const QString& child, QDate birth, int file) {
            DataLine line{.policyNo = QString::number(++number),
                          .holder = holder,
                          .add1 = number % 2 ? typed : alsoTyped,
                          .add2 = streets[house % 3],
                          .add3 = town,
                          .pin = pin,
                          .birth = birth};
            // With a child the holder field has the father and his mark, and the child takes the
            // first line. The home then has to move down, with flat and street together in the
            // second line.
            if (!child.isEmpty()) {
                line.holder = holder + " PR";
                line.add1 = child + ' ' + surname;
                line.add2 = typed + ' ' + streets[house % 3];
            }
            lines[file].push_back(line);
            expected[line.policyNo] = {house, child.isEmpty() ? "" : holder};
        };
        // The birth dates of fathers are 11 days apart from house to house, so namesakes in
        // different houses have different dates, though often within the same year.
        const QDate born = QDate(1965, 1, 1).addDays(11 * house);
        // The father is in the first file, the child in the second, and the wife in either by
        // turns. Thus families have to grow from one file to the next, and the repeated policy of
        // every third father must lead to the man already there.
        add(father, {}, born, 0);
        add("SUNITA " + surname, {}, born.addYears(3), house % 2);
        add(father, "ROHAN", QDate(2012, 1, 1).addDays(house), 1);
        if (house % 3 == 0) add(father, {}, born, 1);
    }
    // Reads everything back from the database and counts four kinds of mistakes, so one failure
    // shows at once whether families were split, joined, given a wrong proposer or put into a
    // wrong town.
    const auto check = [&](const QString& how) {
        std::map<int, QString> familyOf;
        std::set<QString> families;
        int split = 0, joined = 0, strangers = 0, others = 0;
        // The proposer is fetched with a left join, as adults' policies here expect none by name
        // and a policy without one must not fall out of the result.
        for (QSqlQuery row = Db().Run("select PolicyNo, h.FamilyInternalNo, s.FamilyInternalNo, s.Name, a.Zip from PolicyProposal join Member h on "
                                      "h.MemberInternalNo = HolderInternalNo join Family f on f.FamilyInternalNo = h.FamilyInternalNo join Address a "
                                      "on a.AddressInternalNo = f.AddressInternalNo left join Member s on s.MemberInternalNo = ProposerInternalNo");
             row.next();) {
            // With at, a policy that the data never had throws instead of adding an empty
            // expectation.
            const Expected& e = expected.at(row.value(0).toString());
            const QString family = row.value(1).toString();
            // emplace keeps the family first seen for a household. A later policy of the same
            // household in another family makes it a split one.
            const auto [known, isNew] = familyOf.emplace(e.household, family);
            split += known->second != family;
            // The family is entered only when its household is new. If it is in the set already,
            // another household has it, and two homes were joined.
            joined += isNew && !families.insert(family).second;
            // The proposer must be in the holder's family and bear the father's name. startsWith
            // allows for a number behind the name of a namesake; a missing proposer has an empty
            // name and is counted too.
            strangers +=
                !e.proposer.isEmpty() && (row.value(2) != row.value(1) || !row.value(3).toString().startsWith(e.proposer, Qt::CaseInsensitive));
            others += row.value(4).toString() != std::get<1>(towns[e.household % 5]);
        }
        // Without this, households that were lost altogether would show in none of the four
        // counts.
        EXPECT_EQ(familyOf.size(), 600u) << how.toStdString();
        EXPECT_EQ((std::vector{split, joined, strangers, others}), (std::vector{0, 0, 0, 0})) << how.toStdString();
    };
    const auto read = [](const std::vector<DataLine>& some) {
        const WorkBook book = Analyse(TextOf(some), Layout::BuiltIn());
        EXPECT_EQ(book.errors, QStringList());
        SaveImport(book);
    };
    std::vector<DataLine> all = lines[0];
    all.insert(all.end(), lines[1].begin(), lines[1].end());
    read(lines[0]);
    // The second file repeats all policies of the first one. They must be recognised by their
    // numbers, and only the rest may be added.
    read(all);
    check("in two files");
    // From here on this empty database takes the place of the fixture's. The same lines in one go
    // must lead to the same families.
    const TestDatabase other{Engine::BuiltIn};
    read(all);
    check("in one file");
}

// Where houses have no numbers, the surname tells the families of a village.
TEST_F(Matching, SurnamesMayStandFirst)
{
    // Where all names of a file begin with the surname, PATIL and MORE must be found in front, and
    // otherwise at the end. Each order is tried with the same people.
    for (const bool first : {true, false}) {
        std::vector<DataLine> lines;
        // Even numbers are MORE, odd ones PATIL, and the birth dates are a year apart. All live in
        // one village without house numbers, so only the surname can group them.
        for (int i = 0; i < 30; ++i) {
            const QString surname = i % 2 ? "PATIL" : "MORE", own = QString("NAME") + QChar('A' + i);
            lines.push_back(
                {.holder = (first ? surname + ' ' + own + " RAM" : own + " RAM " + surname), .add1 = "AT POST KALE", .birth = QDate(1960 + i, 1, 1)});
            // Behind a surname in front, the last word gets a letter that changes with every
            // second person, giving RAMA to RAMO. Otherwise RAM would end every name and look like
            // a surname itself.
            if (first) lines.back().holder += QChar('A' + i / 2);
        }
        EXPECT_EQ(Read(lines).families.size(), 2u) << first;
        {
            // Few names have the surnames and the order of the others, whether these are left out or stored.
            const TestDatabase own{Engine::BuiltIn};
            // Two people of one house, 40 and 38 years old and without birth dates. Taken the
            // wrong way round, RAMESH and SUNITA RAMESH could pass for a name with and without its
            // middle part.
            const std::vector<DataLine> two{
                {.holder = "PATIL RAMESH", .add1 = "12 SAI KRUPA", .birth = {}, .commencement = {2020, 3, 15}, .age = 40},
                {.holder = "PATIL SUNITA RAMESH", .add1 = "12 SAI KRUPA", .birth = {}, .commencement = {2020, 3, 15}, .age = 38}};
            std::vector<DataLine> all = lines;
            all.insert(all.end(), two.begin(), two.end());
            // The option leaves only the two policies of 2020 in the book. The thirty others still
            // have to be read for the order of the names, as two names are too few to tell it.
            EXPECT_EQ(Read(all, {.commencedAfter = {2019, 1, 1}}).members.size(), 2u);
            SaveImport(Read(lines));
            // Now the others aren't in the file at all, and the order has to be learnt from the
            // members that were saved just before.
            EXPECT_EQ(Read(two).members.size(), 2u);
            // Twins, of whom the insurer's file has brought one.
            SaveImport(Read({{.holder = "PATIL KIRAN RAMESH"}}));
            // Both have the birth date of the stored Kiran, and their names differ in one word
            // only. The dates are written as day, month and year here.
            const WorkBook twins =
                Analyse(OtherBook{{{"FamilyCode", "HeadName", "Add1", "Add3", "PinCode"}, {{"7", "PATIL RAMESH", "12 M G ROAD", "PUNE", "411001"}}},
                                  {{"FamilyCode", "PersCode", "HolderName", "DOB"},
                                   {{"7", "1", "PATIL SUNITA RAMESH", "17/05/1980"}, {"7", "2", "PATIL KIRAN RAMESH", "17/05/1980"}}},
                                  {}});
            // House, birth date, surname and father's name all agree, so the given name alone
            // keeps her from getting her brother's row.
            EXPECT_EQ(twins.members[0].stored, 0) << "she is not her brother";
            EXPECT_NE(twins.members[1].stored, 0) << first;
        }
        // What follows is about names with the surname in front, and its names would mean other
        // people in a file that ends with it.
        if (!first) continue;
        // With the thirty lines from above, Sunita becomes policy 30, the twins 31 and 32, and the
        // father 33. The checks below rely on these places.
        lines.push_back({.holder = "PATIL SUNITA RAMESH", .add1 = "12 SAI KRUPA", .birth = {1967, 1, 1}});
        for (const char* twin : {"PATIL RAHUL RAMESH", "PATIL ROHIT RAMESH"})
            lines.push_back({.holder = "PATIL RAMESH PR", .add1 = twin, .add2 = "12 SAI KRUPA", .birth = child});
        lines.push_back({.holder = "PATIL RAMESH TUKARAM", .add1 = "12 SAI KRUPA"});
        const WorkBook book = Read(lines);
        // PATIL RAMESH fits two people of the house: the father as a name without its last part,
        // and his wife, who has RAMESH for her middle name. Her given name SUNITA rules her out.
        EXPECT_EQ(book.policies[31].proposer, book.policies[33].holder) << "not his wife";
        // The twins share house, birth date, surname and proposer, and only RAHUL and ROHIT tell
        // them apart.
        EXPECT_NE(book.policies[31].holder, book.policies[32].holder);
    }
}

// Where all names are like PATIL ROHAN R, these are two, and so are a couple with one birth date.
TEST_F(Matching, AnInitialBehindHidesNoSurnameInFront)
{
    // All names end with R, which repeats more often than PATIL or MORE in front. The import must
    // not take it for the surname, as then PATIL ROHAN would be only a given name and a middle
    // one.
    std::vector<DataLine> lines;
    for (int i = 0; i < 26; ++i)
        lines.push_back({.holder = QString(i % 2 ? "PATIL" : "MORE") + " NAME" + QChar('A' + i) + " R",
                         .add1 = QString::number(20 + i) + " STATION ROAD",
                         .birth = QDate(1960 + i, 1, 1)});
    for (const char* name : {"PATIL ROHAN R", "PATIL SNEHA R"}) lines.push_back({.holder = name, .add1 = "12 SAI KRUPA", .birth = child});
    for (const char* name : {"PATIL RAMESH T", "PATIL SUNITA R"}) lines.push_back({.holder = name, .add1 = "12 SAI KRUPA", .birth = older});
    // Each of the thirty lines is a person. The two pairs at 12 SAI KRUPA have the same house,
    // surname and birth date, so only the words behind PATIL speak against joining them.
    EXPECT_EQ(Read(lines).members.size(), lines.size());

    // VENKATA is no surname, and who is RAVI M in one line is RAVI in another.
    for (int i = 0; i < 26; ++i) lines[size_t(i)].holder = (i % 3 ? "VENKATA NAME" : "NAME") + QString(QChar('A' + i)) + " R";
    // Drops the four people at 12 SAI KRUPA. The 26 others stay with the new names that they got
    // on the line before.
    lines.resize(26);
    for (const char* name : {"RAVI M", "RAVI"}) lines.push_back({.holder = name, .add1 = "12 SAI KRUPA", .birth = older});
    // The 26 others stay as many, and RAVI M and RAVI of one house and birth date are one more.
    EXPECT_EQ(Read(lines).members.size(), 27u);
}

// Some surnames are common in town, most are not. Of one policy the surname was left out.
TEST_F(Matching, HusbandAndWifeStayTwoAndWhoeverLacksHisSurnameStaysOne)
{
    // Of the surnames only the first eleven are used, each for two houses. PATIL stands at every
    // third house, which makes it the common one.
    const QStringList men = QString("RAMESH SURESH SUNIL ANIL PRAKASH VIJAY ASHOK RAVINDRA MOHAN DILIP SANJAY").split(' '),
                      women = QString("SUNITA ANITA LATA MEENA KAVITA SHOBHA VAISHALI").split(' '),
                      surnames =
                          QString("WAGH AHER BORASE NIKAM THORAT MAHAJAN BIRARI DEORE GODSE KADAM RANE NAIK PINGLE SANAP GITE PAGAR").split(' ');
    // The order of the names and the knowledge of birth dates are independent of each other, so
    // the thirty-three couples are built anew for each of the four ways.
    for (const bool first : {true, false})
        for (const bool knowsBirthDates : {true, false}) {
            std::vector<DataLine> lines;
            for (int i = 0; i < 33; ++i) {
                // Example for i = 1: the surname is WAGH, the man SURESH and his father PRAKASH.
                // This gives SURESH PRAKASH WAGH and ANITA SURESH WAGH, and a further policy for
                // SURESH PRAKASH.
                const QString surname = i % 3 ? surnames[i / 3] : "PATIL", man = men[i % 11], father = men[(i + 3) % 11];
                const auto add = [&](const QString& own) {
                    // Husband and wife get the same house and the same birth date or age, which is
                    // the hardest case: nothing but the names is left to tell that they are two.
                    lines.push_back({.holder = first ? surname + ' ' + own : own + ' ' + surname,
                                     .add1 = QString::number(10 + i) + " STATION ROAD",
                                     .birth = knowsBirthDates ? QDate(1975, 1, 1).addDays(61 * i) : QDate(),
                                     .age = 30 + i % 20});
                };
                add(i % 2 ? man + ' ' + father : man);
                add(women[i % 7] + ' ' + man);
                // The policy without surname is tried only with birth dates and with the surname
                // at the end. It takes every fourth house, whose odd number means that the man was
                // written with his father's name.
                if (first || i % 4 != 1 || !knowsBirthDates) continue;
                add("");
                // The empty name was needed only to get the same house, date and age. The holder
                // is then replaced, as the lambda would have added the surname.
                lines.back().holder = man + ' ' + father;
            }
            const WorkBook book = Read(lines);
            // Two people to each of 33 houses. The shortened names must add nobody, and no wife
            // may disappear into her husband.
            EXPECT_EQ(book.members.size(), 66u) << first << knowsBirthDates;
            EXPECT_EQ(book.families.size(), 33u) << first << knowsBirthDates;
        }
}

// Files begin all names with the surname, or they have SUNITA DEVI and RAJESH KUMAR beside ANIL KUMAR RAO.
TEST_F(Matching, WhomTheAgentHasEnteredStaysOneInWhateverOrderFilesWriteNames)
{
    // The agent has only Anil Rao, without middle name and birth date. The house is the same as in
    // the files below, in Nashik.
    Store(1, "12 M G ROAD", {});
    // Each file has the name of the stored man and patterns for the thirty others. In the second
    // one the last word is a surname in some names and KUMAR or DEVI in others, so the order can't
    // be read from the last words alone.
    const std::pair<const char*, QStringList> files[] = {{"RAO ANIL VIJAY", {"RAO %1 FATHER%2", "PATIL %1 FATHER%2"}},
                                                         {"ANIL KUMAR RAO", {"%1 KUMAR RAO", "%1 DEVI", "%1 KUMAR", "%1 DEVI PATIL"}}};
    for (const auto& [holder, others] : files) {
        std::vector<DataLine> lines;
        // The patterns take turns, and NAME with a letter makes each person another one. They live
        // elsewhere and are there only to show how the file writes names.
        for (int i = 0; i < 30; ++i)
            lines.push_back(
                {.holder = QString(others[i % others.size()]).replace("%1", QString("NAME") + QChar('A' + i)).replace("%2", QChar('A' + i)),
                 .add1 = QString::number(20 + i) + " STATION ROAD",
                 .birth = QDate(1960 + i, 1, 1)});
        for (const QDate born : {QDate(1970, 1, 1), QDate()}) {
            lines.push_back({.holder = holder, .add1 = "12 M G ROAD", .add3 = "NASHIK", .pin = "422002", .birth = born});
            const WorkBook book = Read(lines);
            // The stored key is 1. Any other value would mean that a second Anil Rao had been made
            // beside the one whom the agent knows.
            EXPECT_EQ(book.members[book.policies.back().holder].stored, 1) << holder << born.isValid();
            // Takes the man off again, so the next round has him only once, then without a birth
            // date.
            lines.pop_back();
        }
    }
}

TEST_F(Matching, RajendraSinghIsRajendraSinghSharmaOfHisHouseAndAge)
{
    // With the same house and no birth dates, SINGH may be a middle name or the end of the name.
    // At 40 in both lines it is one man, at 70 in the second there must be two.
    for (const int age : {40, 70}) {
        const WorkBook book =
            Read({{.holder = "RAJENDRA SINGH SHARMA", .add1 = "12 SAI KRUPA", .birth = {}, .commencement = {2020, 3, 15}, .age = 40},
                  {.holder = "RAJENDRA SINGH", .add1 = "12 SAI KRUPA", .birth = {}, .commencement = {2020, 3, 15}, .age = age}});
        EXPECT_EQ(book.members.size(), age == 40 ? 1u : 2u);
    }
}

// In a village only their surname tells whose wife and child these are.
TEST_F(Matching, AFamilyGrowsThoughTheUserHasTurnedItsNamesRound)
{
    // The numbers are fixed, as later files repeat policy 1. Suresh has ANIL behind his name,
    // which is the given name of the stored man and not the surname PATIL.
    const DataLine his{.policyNo = "1", .holder = "ANIL VIJAY PATIL", .add1 = "AT POST KALE"},
        hers{.policyNo = "2", .holder = "SUNITA ANIL PATIL", .add1 = "AT POST KALE", .birth = older},
        theirs{.policyNo = "3", .holder = "ANIL VIJAY PATIL PR", .add1 = "ROHAN PATIL", .add2 = "AT POST KALE", .birth = child},
        strangers{.policyNo = "4", .holder = "SURESH ANIL", .add1 = "AT POST KALE", .birth = older};
    SaveImport(Analyse(TextOf({his}), Layout::BuiltIn()));
    // Policy 1 is stored already and doesn't appear in the tree, which therefore has a single
    // entry, here and below.
    EXPECT_EQ(Tree(Analyse(TextOf({his, strangers}), Layout::BuiltIn())), "Suresh Anil/Suresh Anil") << "his surname is their father's first name";
    // This puts the surname first in both tables while the files go on writing it last. The family
    // must still be known for that of the Patils.
    for (const char* table : {"Member", "Family"}) db->Run(QString("update ") + table + " set Name = 'Patil Anil Vijay'");
    EXPECT_EQ(Tree(Analyse(TextOf({his, hers}), Layout::BuiltIn())), "Patil Anil Vijay/Sunita Anil Patil");
    const WorkBook book = Analyse(TextOf({theirs}), Layout::BuiltIn());
    EXPECT_EQ(Tree(book), "Patil Anil Vijay/Rohan Patil") << "in a file of new policies alone";
    // The tree shows only that the child has come into the right family. That its father was also
    // found as the proposer needs this check.
    EXPECT_NE(book.policies.at(0).proposer, none);

    // A man of the same name without birth date and with the default address, not in the village.
    // He becomes a second client, and the next statement finds him in the table by his missing
    // birth date.
    DataLine aged{.policyNo = "5", .holder = "ANIL VIJAY PATIL", .birth = {}};
    SaveImport(Analyse(TextOf({aged}), Layout::BuiltIn()));
    db->Run("update Member set Name = 'Patil Anil Vijay(1)' where BirthDate is null");
    aged.policyNo = "6";
    // The (1) and the changed order both stand between the name in the file and the one in the
    // table. The star shows that he was found all the same.
    EXPECT_EQ(Tree(Analyse(TextOf({aged}), Layout::BuiltIn())), "Anil Vijay Patil/Patil Anil Vijay(1)*");
}

// The insurer's files go on as before, also where only the new policies are taken from them.
TEST_F(Matching, WhatTheUserPutsRightInTheBookHoldsForTheNextPolicies)
{
    // A completed name, an altogether different name and another birth date. After the second
    // correction nothing in the member's row resembles the file any more.
    const char* corrections[] = {"Name = 'Anil Vijay Rao'", "Name = 'Usha Joshi'", "BirthDate = '1981-05-17'"};
    const std::pair<const char*, FileOptions> takings[] = {
        {"all", {}}, {"those that commenced later", {.commencedAfter = {2019, 1, 1}}}, {"those in force", {.excludedStatuses = {72}}}};
    // Without options the old policy is read again along with the new one. The other two ways
    // leave it out of the book, one by its date and one by its status, but its line still stands
    // in the file.
    for (const auto& [taken, options] : takings)
        for (const bool hasBirthDate : {true, false})
            for (const char* corrected : corrections) {
                // There is no birth date to correct where the file has none. Comparing the
                // pointers is enough, as both come from the same array.
                if (!hasBirthDate && corrected == corrections[2]) continue;
                TestDatabase own{Engine::BuiltIn};
                // Policy 1 is the link between the file and the book: its line has the old name
                // and address, and its row in the database has the corrected client. The next
                // policy has to reach him over that line.
                DataLine line{.policyNo = "1", .holder = "ANIL RAO", .status = 72},
                    next{.policyNo = "2", .holder = "ANIL RAO", .commencement = {2020, 3, 15}, .age = 40};
                if (!hasBirthDate) line.birth = next.birth = QDate();
                SaveImport(Analyse(TextOf({line}), Layout::BuiltIn()));
                own->Run(QString("update Member set ") + corrected);
                // The address is changed as well, so the house can't help to find him either.
                own->Run("update Address set Add1 = '7 Lake View', City = 'Nashik', Zip = '422001'");
                SaveImport(Analyse(TextOf({line, next}), Layout::BuiltIn(), options));
                // The second policy was added, and there is still one member and one family. A
                // second client here would mean that the correction had to be made again after
                // each file.
                EXPECT_EQ(RowsOf(*own, "select (select count(*) from PolicyProposal), (select count(*) from Member), (select count(*) from Family)"),
                          QStringList("2|1|1"))
                    << corrected << hasBirthDate << ", taken are " << taken;
            }
}

// The user has put the address right, and the insurer's file has the old one also for the wife.
TEST_F(Matching, AWifeJoinsTheFamilyWhoseAddressWasCorrected)
{
    // The second policy of his gives another address, that of his work. Whoever has the same place
    // of work isn't of his family.
    const DataLine his{.policyNo = "1", .holder = "ANIL RAO"}, hers{.policyNo = "2", .holder = "USHA RAO", .add1 = "12, M.G. ROAD", .birth = older},
        atWork{.policyNo = "3", .holder = "ANIL RAO", .add1 = "45 STATION ROAD"},
        colleague{.policyNo = "4", .holder = "BABA MORE", .add1 = "45 STATION ROAD", .birth = older};
    SaveImport(Analyse(TextOf({his, atWork}), Layout::BuiltIn()));
    EXPECT_EQ(Tree(Analyse(TextOf({his, atWork, colleague}), Layout::BuiltIn())), "Baba More/Baba More");
    // An address without a number must not make the colleague fit, although his own line has the
    // address of a stored policy.
    db->Run("update Address set Add1 = 'Shivaji Nagar'");
    EXPECT_EQ(Tree(Analyse(TextOf({his, atWork, colleague}), Layout::BuiltIn())), "Baba More/Baba More") << "whatever the number of his house";
    db->Run("update Address set Add1 = '7 Lake View', City = 'Nashik', Zip = '422001'");
    // Her address is that of policy 1 in the file, no longer that of the family in the database.
    // The stored policy of her husband ties the two together.
    EXPECT_EQ(Tree(Analyse(TextOf({his, hers}), Layout::BuiltIn())), "Anil Rao/Usha Rao");
    db->Run("update Address set Add1 = null, City = null, Zip = null");
    EXPECT_EQ(Tree(Analyse(TextOf({his, hers}), Layout::BuiltIn())), "Anil Rao/Usha Rao") << "or has entered none";
}

// The son has a family of his own by now, but the file has him at his father's.
TEST_F(Matching, AMotherStaysWhereHerSonHasMovedOut)
{
    // All three have the same address in the file. Only the database knows that one of them has
    // left it.
    const DataLine his{.policyNo = "1", .holder = "ANIL RAO"}, sons{.policyNo = "2", .holder = "RAJU RAO", .birth = {1998, 1, 1}},
        hers{.policyNo = "3", .holder = "USHA RAO", .birth = older};
    SaveImport(Analyse(TextOf({his, sons}), Layout::BuiltIn()));
    // Writes the father's address in another way. The son then gets a new family with an address
    // and a number of its own, so the family's old house stays with the father.
    db->Run("update Address set Add1 = '12 Mahatma Gandhi Rd'");
    Put(*db, "Address", {{"AddressInternalNo", 900}, {"Add1", "7 Lake View"}, {"City", "Nashik"}, {"Zip", "422002"}});
    Put(*db, "Family", {{"FamilyInternalNo", 900}, {"Name", "Raju Rao"}, {"PrintName", "Raju Rao"}, {"AddressInternalNo", 900}});
    db->Run("update Member set FamilyInternalNo = 900 where Name = 'Raju Rao'");
    // Two stored policies of this house lead to two families. The mother must go to the one that
    // still lives there and not to her son's.
    EXPECT_EQ(Tree(Analyse(TextOf({his, sons, hers}), Layout::BuiltIn())), "Anil Rao/Usha Rao");
}

// The user has moved the son to his father's family. That leaves one without people, which he may delete.
TEST_F(Matching, AWifeFollowsHerHusbandToTheFamilyThatHeHasJoined)
{
    // The son had a house and thus a family of his own when first read. The wife's address is that
    // house, written with a comma.
    const DataLine his{.policyNo = "1", .holder = "ANIL RAO"},
        sons{.policyNo = "2", .holder = "RAJU RAO", .add1 = "7 STATION ROAD", .birth = {1998, 1, 1}},
        hers{.policyNo = "3", .holder = "USHA RAO", .add1 = "7, STATION ROAD", .birth = {1999, 1, 1}},
        strangers{.policyNo = "4", .holder = "BABA MORE", .add1 = "7 STATION ROAD", .birth = older};
    SaveImport(Analyse(TextOf({his, sons}), Layout::BuiltIn()));
    // Every member is put into Anil's family. Raju's family keeps its row and address, so it still
    // fits the wife's line by its house, though nobody lives in it.
    db->Run("update Member set FamilyInternalNo = (select FamilyInternalNo from Member where Name = 'Anil Rao')");
    EXPECT_EQ(Tree(Analyse(TextOf({his, sons, hers}), Layout::BuiltIn())), "Anil Rao/Usha Rao");
    db->Run("delete from Family where Name = 'Raju Rao'");
    // With Raju's family deleted, the wife can be placed only through her husband's policy. The
    // stranger at the same address stays apart, as his surname is another.
    EXPECT_EQ(Tree(Analyse(TextOf({his, sons, hers, strangers}), Layout::BuiltIn())), "Anil Rao/Usha Rao, Baba More/Baba More")
        << "the family may have moved out";
}

// The file goes on with the wrong one, and has his middle name in the next policy.
TEST_F(Matching, ACorrectedBirthDateMakesNoSecondClient)
{
    const DataLine line{.policyNo = "1", .holder = "ANIL RAO"};
    SaveImport(Analyse(TextOf({line}), Layout::BuiltIn()));
    db->Run("update Member set BirthDate = '1981-05-17'");
    DataLine next = line;
    // The new policy has the old birth date and a longer name, while the database has the new date
    // and the shorter name. Neither would be found by a plain comparison.
    next.policyNo = "2";
    next.holder = "ANIL VIJAY RAO";
    SaveImport(Analyse(TextOf({line, next}), Layout::BuiltIn()));
    // There is one row, and it has the date that the user entered. The file's date doesn't come
    // back, though both of its lines have it.
    EXPECT_EQ(RowsOf(*db, "select BirthDate from Member"), QStringList("1981-05-17"));

    // It was his sister's.
    DataLine hers = line;
    // ANILA differs from ANIL by one letter and has the birth date that the file gives for him
    // too. His corrected date is what shows that they are two.
    hers.policyNo = "3";
    hers.holder = "ANILA RAO";
    SaveImport(Analyse(TextOf({line, hers}), Layout::BuiltIn()));
    EXPECT_EQ(RowsOf(*db, "select Name, BirthDate from Member order by Name"), (QStringList{"Anil Rao|1981-05-17", "Anila Rao|1980-05-17"}));
}

TEST_F(Matching, ACoupleInOneNameFieldAreTwoPeople)
{
    // The names in one field, then both print names and the sex of the second person. A surname
    // behind the wife counts for the husband too, so ANIL becomes Anil Shah and RAJESH becomes
    // Rajesh Singh. DEVI in KIRAN DEVI isn't a surname, and in LATHA RAVI the last word is the
    // husband's own name, so ROHIT and RAVI stay as they are.
    for (const auto& [names, each] : {std::pair{"SHRI ANIL SHAH & SMT MEENA SHAH", "Shri Anil Shah|Smt Meena Shah|F"},
                                      {"SHRI ANIL AND SMT MEENA SHAH", "Shri Anil Shah|Smt Meena Shah|F"},
                                      {"ANIL AND MEENA ANIL SHAH", "Anil Shah|Meena Anil Shah|F"},
                                      {"M.VELU & SMT M.SELVI", "M.Velu|Smt M.Selvi|F"},
                                      {"ROHIT AND KIRAN DEVI", "Rohit|Kiran Devi|F"},
                                      {"RAJESH & SUNITA SINGH", "Rajesh Singh|Sunita Singh|F"},
                                      {"PETER & MARY D'SOUZA", "Peter D'Souza|Mary D'Souza|F"},
                                      {"RAVI & LATHA RAVI", "Ravi|Latha Ravi|F"},
                                      {"M.K.SAJI & MINI SAJI K", "M.K.Saji|Mini Saji K|F"}}) {
        TestDatabase own{Engine::BuiltIn};
        const DataLine line{.policyNo = "1", .holder = names, .birth = {}, .plan = 89, .term = 15};
        WorkBook book = Analyse(TextOf({line}), Layout::BuiltIn());
        // Both indices in one text, the holder first: 01 means that member 0 holds the policy and
        // member 1 is the joint holder.
        const auto couple = [&] { return QString::number(book.policies[0].holder) + QString::number(book.policies[0].jointHolder); };
        // Choosing the joint holder as the holder makes the two change places. If only the holder
        // were replaced, the policy would have her twice and him not at all. Choosing him again
        // has to restore the first state.
        book.ChangeHolder(0, 1);
        EXPECT_EQ(couple(), "10");
        book.ChangeHolder(0, 0);
        EXPECT_EQ(couple(), "01");
        SaveImport(book);
        // The second join asks for the same family as well, so a couple put into two families
        // gives no row, and the comparison fails.
        EXPECT_EQ(RowsOf(*own, "select h.PrintName, j.PrintName, j.Sex from PolicyProposal join Member h on h.MemberInternalNo = HolderInternalNo "
                               "join Member j on j.MemberInternalNo = JointHolderInternalNo and j.FamilyInternalNo = h.FamilyInternalNo"),
                  QStringList(each));
        const QString hers = own->Value("select Name from Member where Sex = 'F'").toString();
        // Her name comes from the database, as the import has formed it, and is written in
        // capitals as files have it. She must be found though she has been stored only as the
        // second person of a policy.
        const DataLine herOwn{.policyNo = "2", .holder = hers.toUpper(), .birth = {}};
        // Takes what is behind the slash, as the name of the family isn't in question here.
        EXPECT_EQ(Tree(Analyse(TextOf({line, herOwn}), Layout::BuiltIn())).section('/', 1), hers + '*') << "in a later file";
    }
}

// The other lines of the file end with the surname.
TEST_F(Matching, AHusbandSharesTheSurnameThatStandsFirst)
{
    // Behind SMT stand the surname KALE, her own name KAVITA and her husband's name SUNIL. The
    // other lines show KALE at the end, which tells that it is a surname even where it stands in
    // front.
    std::vector<DataLine> lines{{.holder = "SUNIL AND SMT KALE KAVITA SUNIL", .birth = {}, .plan = 89, .term = 15}};
    for (const char* name : {"RAMESH ANIL KALE", "SUNITA RAMESH KALE", "VIJAY SUNIL PATIL", "ALKA VIJAY PATIL", "ANIL VIJAY KALE"})
        lines.push_back({.holder = name});
    // Only the first policy is looked at. The last word of the field, SUNIL, must not be given to
    // the husband as his surname.
    EXPECT_EQ(Tree(Read(lines)).section(',', 0, 0), "Sunil Kale/Sunil Kale");
}

// Nothing else tells that neighbours are one family where names have no surname.
TEST_F(Matching, ThoseOfOnePolicyAreOneFamilyInAnyOrder)
{
    // The initials are no surnames, and MAIN ROAD MELUR has no house number. Only the common
    // policy, or the mother as proposer of the child, can tell that they belong together.
    const DataLine couple{.holder = "K.VELU & SMT V.MALA", .add1 = "MAIN ROAD MELUR", .plan = 89, .term = 15},
        ofChild{.holder = "V.MALA PR", .add1 = "V.RAJU", .add2 = "MAIN ROAD MELUR", .birth = child},
        mother{.holder = "V.MALA", .add1 = "MAIN ROAD MELUR", .birth = {1985, 1, 1}};
    const WorkBook book = Read({couple, mother, {.holder = "ANIL RAO"}});
    EXPECT_EQ(Tree(book), "K.Velu/K.Velu, K.Velu/V.Mala, Anil Rao/Anil Rao");
    // She was in a family of her own before the couple's policy was taken into account. That one
    // must be gone from the book, not just empty.
    EXPECT_EQ(book.families.size(), 2u) << "the family that she has left";
    EXPECT_EQ(Tree(Read({mother, couple})), "K.Velu/V.Mala, K.Velu/K.Velu");
    // The child hangs on its mother, who is the proposer, and she hangs on her husband through the
    // common policy. Both steps are needed to bring the child into his family.
    EXPECT_EQ(Tree(Read({couple, ofChild, mother})), "K.Velu/K.Velu, K.Velu/V.Raju, K.Velu/V.Mala");
    // The son's line has no tie to the others, so he must stay alone although he has the same
    // road.
    const DataLine son{.holder = "V.RAVI", .add1 = "MAIN ROAD MELUR", .birth = {1995, 1, 1}},
        father{.holder = "K.VELU", .add1 = "MAIN ROAD MELUR", .birth = older};
    DataLine ofBoth = couple;
    ofBoth.birth = older;
    EXPECT_EQ(Tree(Read({son, father, mother, ofBoth})), "V.Ravi/V.Ravi, K.Velu/K.Velu, K.Velu/V.Mala, K.Velu/K.Velu") << "the eldest names them";
    // In 2008 he was 13 and lived with his father, who was the proposer. His own later policy has
    // another house, and the old tie must not draw him back.
    const DataLine movedOut{.holder = "V.RAVI", .add1 = "9 SAI KRUPA", .birth = {1995, 1, 1}},
        before{.holder = "K.VELU PR", .add1 = "V.RAVI", .add2 = "MAIN ROAD MELUR", .birth = {1995, 1, 1}, .commencement = {2008, 3, 15}, .age = 13};
    EXPECT_EQ(Tree(Read({movedOut, father, before})), "V.Ravi/V.Ravi, K.Velu/K.Velu, V.Ravi/V.Ravi") << "he has moved out since";
    // Once she is stored with a family of her own name, the husband and child join her there,
    // though without the database the family would bear his name.
    SaveImport(Read({mother}));
    EXPECT_EQ(Tree(Read({couple, ofChild})), "V.Mala/K.Velu, V.Mala/V.Raju") << "a stored family stays as it is";
}

TEST_F(Matching, WhoIsNamedAsNomineeLivesWithTheHolder)
{
    // The nominee is written with a salutation. Name and village have to agree with her own line,
    // as KUMAR and DEVI are no common surname.
    const DataLine his{.holder = "RAJESH KUMAR", .add1 = "VILL SARAIYA", .nominee = "SMT SUNITA DEVI"},
        hers{.holder = "SUNITA DEVI", .add1 = "VILL SARAIYA", .birth = {1985, 1, 1}};
    // Takes the line by value, so each variant starts from an unchanged copy and the lines that it
    // is made from can be used again.
    const auto with = [](DataLine line, const auto& change) {
        change(line);
        return line;
    };
    const DataLine another = with(hers,
                                  [](DataLine&line) {
                                      line.birth = {1960, 1, 1};
                                  }),
                   elsewhere = with(hers, [](DataLine&line) { line.add1 = "VILL RAMPUR"; }),
                   daughters = with(hers, [](DataLine&line) { line.holder = "GEETA KUMARI", line.nominee = "RAJESH KUMAR"; });
    // With two women called SUNITA DEVI in the village it isn't known which one is meant, and both
    // stay alone. In another village the same name isn't taken for the nominee.
    const std::pair<std::vector<DataLine>, QString> cases[] = {
        {{his, hers}, "Rajesh Kumar/Rajesh Kumar, Rajesh Kumar/Sunita Devi"},
        {{hers, his}, "Rajesh Kumar/Sunita Devi, Rajesh Kumar/Rajesh Kumar"},
        {{his, hers, another}, "Rajesh Kumar/Rajesh Kumar, Sunita Devi/Sunita Devi, Sunita Devi(1)/Sunita Devi(1)"},
        {{his, elsewhere}, "Rajesh Kumar/Rajesh Kumar, Sunita Devi/Sunita Devi"}};
    for (const auto& [lines, tree] : cases) EXPECT_EQ(Tree(Read(lines)), tree);
    EXPECT_EQ(Tree(Read(cases[0].first, {.developmentOfficer = true})), "Rajesh Kumar/Rajesh Kumar, Sunita Devi/Sunita Devi");

    SaveImport(Read({his}));
    SaveImport(Read({elsewhere}));
    // Here the younger person names the stored one. Rajesh is in the database only, so a nominee
    // has to be looked for there too.
    EXPECT_EQ(Tree(Read({daughters})), "Rajesh Kumar/Geeta Kumari") << "in a later file";
    // Now both stored families have the same village, and the file below would join them if they
    // were new. Families that the user already has aren't merged by an import.
    db->Run("update Address set Add1 = 'Vill Saraiya'");
    SaveImport(Read({his, hers}));
    EXPECT_EQ(RowsOf(*db, "select count(distinct FamilyInternalNo) from Member"), QStringList("2")) << "stored families stay as they are";
}

TEST_F(Matching, AProposerWhoComesLaterIsTakenUpInTheStoredPolicy)
{
    // The father isn't a client yet, so the first file leaves the policy without a proposer.
    const DataLine of{.policyNo = "1", .holder = "ANIL RAO PR", .add1 = "RAJU RAO", .add2 = "12 M G ROAD", .birth = child};
    // Saves a file and then asks for the proposer of policy 1. As this query joins him, a policy
    // without one gives no row, and the text is empty.
    const auto import = [&](const std::vector<DataLine>& lines) {
        SaveImport(Analyse(TextOf(lines), Layout::BuiltIn()));
        return Db().Value("select Name from Member join PolicyProposal on ProposerInternalNo = MemberInternalNo where PolicyNo = '1'").toString();
    };
    EXPECT_EQ(import({of}), "");
    // Policy 1 is stored and otherwise the same. The father's own policy makes him a member now,
    // and the old row has to be completed with him.
    EXPECT_EQ(import({of, {.policyNo = "2", .holder = "ANIL RAO"}}), "Anil Rao");
    // The same line read once more changes nothing. It is counted as unchanged, so the proposer
    // taken up before isn't offered as a difference again.
    EXPECT_EQ(Analyse(TextOf({of}), Layout::BuiltIn()).unchanged, 1);
}

// The line of his policy still names his father.
TEST_F(Matching, WhoHasGrownUpAndOwnsHisPolicyIsNotHisFather)
{
    // The ages of 5 and 0, without birth dates, keep age from settling who is who: 0 says that it
    // isn't known.
    const DataLine son{.policyNo = "1", .holder = "ANIL RAO PR", .add1 = "RAJU RAO", .add2 = "12 M G ROAD", .birth = {}, .age = 5},
        father{.policyNo = "2", .holder = "ANIL RAO", .birth = {}, .age = 0};
    SaveImport(Analyse(TextOf({son}), Layout::BuiltIn()));
    // The database now says that Raju is his own proposer, while the line still has ANIL RAO in
    // that place. Put together carelessly, the two would make Raju the owner of the name Anil Rao.
    db->Run("update PolicyProposal set ProposerInternalNo = HolderInternalNo");
    // The new policy gets a new member, as no star follows the name.
    EXPECT_EQ(Tree(Analyse(TextOf({son, father}), Layout::BuiltIn())), "Anil Rao/Anil Rao");
}

// They are told apart by their houses, for the program as for the user who chooses one.
TEST_F(Matching, AMotherIsTheProposerByHerNameBeforeSheMarried)
{
    // The child's line names her MEENA RAO, with the surname of her husband. Given name and house
    // are all that ties it to her own policy.
    const DataLine mother{.holder = "MEENA JOSHI", .add1 = "9 SAI KRUPA", .birth = {1985, 5, 17}},
        son{.holder = "MEENA RAO PR", .add1 = "OM RAO", .add2 = "9 SAI KRUPA", .birth = child},
        daughter{.holder = "RIYA MEENA RAO", .add1 = "45 RAJ HEIGHTS", .birth = {1999, 7, 27}};    // tells that MEENA is no surname
    const WorkBook book = Read({mother, son, daughter});
    EXPECT_EQ(Tree(book), "Meena Joshi/Meena Joshi, Meena Joshi/Om Rao, Riya Meena Rao/Riya Meena Rao");
    // The house is compared with what follows the child's name in the line, since the child has
    // taken the place of the first line.
    EXPECT_EQ(book.policies[1].proposer, book.policies[0].holder);
}

TEST_F(Matching, AFatherIsTheProposerByEachOfHisNames)
{
    // The first two lines are one person, written once with initials and once in full. The child's
    // line uses the full form, though the member may bear the other one.
    const WorkBook book = Read({{.holder = "P V RAMANA"},
                                {.holder = "PALLA VENKATA RAMANA"},
                                {.holder = "PALLA VENKATA RAMANA PR", .add1 = "SAI TEJA", .add2 = "12 M G ROAD", .birth = child}});
    EXPECT_EQ(book.policies[1].holder, book.policies[0].holder);
    EXPECT_EQ(book.policies[2].proposer, book.policies[0].holder);
}

TEST_F(Matching, TwoStoredFamiliesMayHaveOneName)
{
    // Only families are stored here, without members, and both have the same name and town.
    for (const auto& [key, house] : {std::pair{1, "12 Sai Krupa"}, {2, "45 Raj Heights"}}) {
        Put(*db, "Address", {{"AddressInternalNo", key}, {"Add1", house}, {"City", "Pune"}, {"Zip", "411001"}});
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", "Anil"}, {"PrintName", "Anil"}, {"AddressInternalNo", key}});
    }
    const WorkBook book = Read({{.holder = "ANIL", .add1 = "45 STATION ROAD"}});
    ASSERT_EQ(book.families.size(), 1u);
    // The holder's house is neither of the two, but its number 45 agrees with that of the second
    // family, which is therefore the better guess.
    EXPECT_EQ(book.families[0].stored, 2);
    // Town and house are added to the name, as the name alone would give the user two equal
    // entries to choose from. The family that wasn't taken remains among the others.
    EXPECT_EQ(book.families[0].Shown(), "Anil   Pune  45 Raj Heights");
    EXPECT_EQ(book.otherFamilies[0].Shown(), "Anil   Pune  12 Sai Krupa");
}

TEST_F(Matching, AChildsNamesakeOfTheFatherIsNotTheProposer)
{
    // The name agrees, but the child lives in another house. A policy without proposer is better
    // than one with a stranger, as the user is shown that something is missing.
    const WorkBook book = Read({{.holder = "ANIL", .add1 = "FLAT 501 LAKE TOWERS", .birth = {1975, 1, 1}},
                                {.holder = "ANIL PR", .add1 = "RAJU", .add2 = "12 SAI KRUPA", .birth = child}});
    EXPECT_EQ(book.policies[1].proposer, none);
    // Both men live in the child's house and are old enough. As nothing speaks for one of them,
    // neither is taken.
    const WorkBook ofTwo = Read({{.holder = "ANIL RAO", .birth = older},
                                 {.holder = "ANIL RAO", .birth = {1979, 8, 9}},
                                 {.holder = "ANIL RAO PR", .add1 = "RAJU RAO", .add2 = "12 M G ROAD", .birth = child}});
    EXPECT_EQ(ofTwo.policies[2].proposer, none) << "one of the two";
    // SMT in the child's line says that the proposer is a woman, and the only KIRAN RAO of the
    // house is a man by his salutation.
    const WorkBook ofMother =
        Read({{.holder = "SHRI KIRAN RAO"}, {.holder = "SMT KIRAN RAO PR", .add1 = "RAJU RAO", .add2 = "12 M G ROAD", .birth = child}});
    EXPECT_EQ(ofMother.policies[1].proposer, none) << "nor is his uncle the mother";
    // SINGH alone would make POONAM SINGH a man. The SMT in the child's line belongs to the same
    // given name and house, so it must win over that guess.
    const WorkBook ofSikh =
        Read({{.holder = "POONAM SINGH"}, {.holder = "SMT POONAM PR", .add1 = "RAJU SINGH", .add2 = "12 M G ROAD", .birth = child}});
    EXPECT_EQ(ofSikh.policies[1].proposer, ofSikh.policies[0].holder) << "a woman whose surname is mostly a man's name";
    // No salutation helps here. DEVI tells a woman and KUMAR a man, which is enough to keep the
    // two SANTOSH apart.
    const WorkBook ofAunt = Read({{.holder = "SANTOSH DEVI"}, {.holder = "SANTOSH KUMAR PR", .add1 = "RAJU", .add2 = "12 M G ROAD", .birth = child}});
    EXPECT_EQ(ofAunt.policies[1].proposer, none) << "by their names";
    // The child's name stands where the house SAI KRUPA stood, so its line has only SADAR BAZAR
    // left. That the house is missing must not count as another house.
    const WorkBook inPlaceOfHouse = Read({{.holder = "ANIL RAO", .add1 = "SAI KRUPA", .add2 = "SADAR BAZAR"},
                                          {.holder = "ANIL RAO PR", .add1 = "RAJU RAO", .add2 = "SADAR BAZAR", .birth = child}});
    EXPECT_EQ(inPlaceOfHouse.policies[1].proposer, inPlaceOfHouse.policies[0].holder);
    // Child and father have the same three words in another order. Without ages the holder could
    // pass for his own father, and the policy must stay without a proposer.
    const DataLine son{.holder = "SAJI MATHEW V PR", .add1 = "MATHEW SAJI V", .add2 = "12 M G ROAD", .birth = {}, .age = 0};
    EXPECT_EQ(Read({son}).policies[0].proposer, none) << "nor he himself, where no ages are known";
    // A plan for two people with a single name in the field is doubtful for the same reason as a
    // child without proposer.
    const WorkBook couple = Read({{.holder = "ANIL RAO", .plan = 89}});
    EXPECT_TRUE(book.IsDoubtful(book.policies[1]) && couple.IsDoubtful(couple.policies[0])) << "the user shall look for the second person";
}

// Red is for names to check. Without ages nobody knows who is a child.
TEST_F(Matching, WhoNamesNobodyElseIsRedOnlyAsAChild)
{
    // An age of 0 stands for an unknown one, so ANIL RAO isn't suspected. PR or FOR shows that
    // there was a second name, and a known age under that of an adult shows that there should be
    // one.
    const std::tuple<DataLine, bool> cases[] = {{{.holder = "ANIL RAO", .birth = {}, .age = 0}, false},
                                                {{.holder = "ANIL RAO PR", .add1 = "RAJU RAO", .birth = {}, .age = 0}, true},
                                                {{.holder = "ANIL RAO FOR RAJU RAO", .birth = {}, .age = 0}, true},
                                                {{.holder = "RAJU RAO", .birth = child}, true},
                                                {{.holder = "RAJU RAO", .birth = {}, .age = 9}, true}};
    for (const auto& [line, isRed] : cases) {
        // The second line is a client of another house. She is needed as somebody to whom the
        // policy can be moved below.
        WorkBook book = Read({line, {.holder = "USHA MORE", .add1 = "9 LAKE VIEW"}});
        EXPECT_EQ(book.IsDoubtful(book.policies[0]), isRed) << qPrintable(line.holder);
        // Only the policies without a birth date go on to be moved to the other client.
        if (line.birth.isValid()) continue;
        book.ChangeHolder(0, 1);
        // The doubt belongs to the policy and its line in the file. Moving it to another holder
        // must neither clear it nor create it.
        EXPECT_EQ(book.IsDoubtful(book.policies[0]), isRed) << qPrintable(line.holder) << ", moved to another client";
    }
}

// Only that program's own codes tell them apart.
TEST_F(Matching, NamesakesInAnotherProgramStayTwo)
{
    // The tables have neither birth dates nor PIN codes. Two people of family 7 and one of family
    // 8 have the same name, and for them nothing but the codes remains.
    const WorkBook book =
        Analyse(OtherBook{{{"FamilyCode", "HeadName", "Add1"}, {{"7", "ANIL RAO", "12 M G ROAD"}, {"8", "Anil Rao", "5 LAKE VIEW"}}},
                          {{"FamilyCode", "PersCode", "HolderName"}, {{"7", "1", "ANIL RAO"}, {"7", "2", "Anil Rao"}, {"8", "1", "ANIL RAO"}}},
                          {}});
    QStringList names;
    for (const WorkFamily& family : book.families) names << family.Name;
    for (const WorkMember& member : book.members) names << member.Name;
    // The first of each kind keeps the plain name, and the others get the code of their family in
    // brackets. Families are listed before the members.
    EXPECT_EQ(names.join(", "), "Anil Rao, Anil Rao[8], Anil Rao, Anil Rao[7], Anil Rao[8]");
    SaveImport(book);
    // A union drops equal rows, so one row for all members and one for both families means that
    // none of the print names or contact persons has a code in it.
    EXPECT_EQ(RowsOf(*db, "select PrintName from Member union select PrintName || ContactPerson from Family order by 1"),
              (QStringList{"Anil Rao", "Anil RaoAnil Rao"}))
        << "no client reads the code";
}

TEST_F(Matching, AnotherProgramMayHaveTheTitleInTwoPlaces)
{
    // The title stands in the name and once more in its own column. For the second member only the
    // name has it.
    const WorkBook book =
        Analyse(OtherBook{{{"FamilyCode", "HeadName", "Desig", "Add1"}, {{"7", "SMT. LATA RAO", "Smt", "12 M G ROAD"}}},
                          {{"FamilyCode", "PersCode", "HolderName", "Desig"}, {{"7", "1", "SMT. LATA RAO", "Smt"}, {"7", "2", "DR A.K. RAO", ""}}},
                          {}});
    EXPECT_EQ(book.families[0].Salutation + book.families[0].Name, "SmtLata Rao");
    // The title appears once in the print name, and it still tells the sex. The dots between the
    // initials go, which makes AK of A.K.
    EXPECT_EQ(book.members[0].PrintName + book.members[0].Sex + book.members[1].PrintName, "Smt Lata RaoFDr AK Rao");
}

// The agent has entered them by hand, under their plain names.
TEST_F(Matching, AnotherProgramsNamesakesAreFoundAmongThoseStored)
{
    // The second and third have the same name, and only house and birth date tell them apart. In
    // the database both are plain, without a number or a code.
    const std::vector<std::tuple<const char*, const char*, QDate>> people{{"Agnelo D'Souza", "12 Sai Krupa", {1960, 1, 1}},
                                                                          {"Geeta Mishra", "45 Raj Heights", {1970, 1, 1}},
                                                                          {"Geeta Mishra", "7 Om Sadan", {1980, 1, 1}}};
    SourceRows families{{"FamilyCode", "HeadName", "Add1", "PinCode"}, {}}, members{{"FamilyCode", "PersCode", "HolderName", "DOB"}, {}};
    // The same loop writes the database and the tables of the other program, there in capitals, so
    // the third person of the one is meant to be the third of the other.
    for (int key = 0; const auto& [name, house, born] : people) {
        ++key;
        Put(*db, "Address", {{"AddressInternalNo", key}, {"Add1", house}, {"City", "Pune"}, {"Zip", "411001"}});
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", name}, {"PrintName", name}, {"AddressInternalNo", key}});
        Put(*db, "Member", {{"MemberInternalNo", key}, {"FamilyInternalNo", key}, {"Name", name}, {"PrintName", name}, {"BirthDate", born}});
        const QString code = QString::number(key);
        families.rows.push_back({code, QString(name).toUpper(), house, "411001"});
        members.rows.push_back({code, "1", QString(name).toUpper(), born.toString("dd/MM/yyyy")});
    }
    const WorkBook book = Analyse(OtherBook{families, members, {}});
    QStringList stored;
    for (const WorkMember& member : book.members) stored << QString::number(member.stored);
    // Each member has found the row with his own key. With the two Geetas exchanged or joined, the
    // order or a number would differ.
    EXPECT_EQ(stored.join(' '), "1 2 3");
    // A family is either a stored one or isn't to be saved, so no new one comes into being beside
    // those entered by hand.
    EXPECT_TRUE(std::ranges::all_of(book.families, [](const WorkFamily& family) { return family.stored || !family.IsSaved(); }));
}

TEST_F(Matching, AFamilyThatBeganWithAChildGetsTheFathersWholeAddress)
{
    // The child has taken the first line, so the address had to fit into the other two, and the
    // town was cut to MUM. There is no PIN code either. The father's line has all parts.
    const DataLine ofChild{
        .holder = "ANIL RAO PR", .add1 = "RAJU RAO", .add2 = "FLAT NO 344 MORYA CHS", .add3 = "M G ROAD, MUM", .pin = "", .birth = child},
        ofFather{.holder = "ANIL RAO", .add1 = "FLAT NO 344 MORYA CHS", .add2 = "M G ROAD", .add3 = "MUMBAI, MAHARASHTRA", .pin = "400001"};
    // Returns the address as it stands after saving, and checks on the way that there is one
    // family at most and at least. The rows join address and family, so addresses that belong to
    // no family aren't seen.
    const auto read = [](const std::vector<DataLine>& lines) {
        const WorkBook book = Read(lines);
        SaveImport(book);
        EXPECT_EQ(Db().Int("select count(*) from Family"), 1);
        return RowsOf(Db(), "select Add1, Add2, Add3, City, District, State, Zip from Address join Family using (AddressInternalNo)").join(' ');
    };
    const QString whole = "Flat No 344 Morya Chs|M G Road||Mumbai||Maharashtra|400001";
    // In one file the child's line comes first and begins the family, but the address must come
    // from the father's line as a whole, not in pieces from both.
    EXPECT_EQ(read({ofChild, ofFather}), whole);
    const TestDatabase other{Engine::BuiltIn};
    // Alone, the child's line gives what it has: an empty first line, the cut town left in the
    // third, and no city, state or PIN code. The father's policy then completes this stored
    // address.
    EXPECT_EQ(read({ofChild}), "|Flat No 344 Morya Chs|M G Road, Mum||||");
    EXPECT_EQ(read({ofFather}), whole) << "in the next file";
}

// One is stored with an age alone, which rules him out.
TEST_F(Matching, ThePolicyGoesToTheNamesakeWithItsBirthDate)
{
    const DataLine line{.holder = "ANIL RAO", .add1 = "FLAT 129 SHIVNERI", .add3 = "NASHIK", .pin = "422002", .birth = {1995, 3, 6}};
    // The assumed birth date lies 28 years before that of the file, so this namesake is ruled out
    // though his name and town are the same.
    Store(1, "House No 95", {{"Age", 59}, {"AssumedBirthDate", QDate(1967, 12, 26)}});
    EXPECT_EQ(Read({line}).members[0].stored, 0) << "nobody stored is of his age";
    Store(2, "House No 96", {});
    // The second one has neither age nor birth date. He comes before the first because nothing is
    // known against him, though his house is another.
    EXPECT_EQ(Read({line}).members[0].stored, 2) << "nothing says that it isn't he";
    Store(3, "Flat 129 Shivneri", {{"BirthDate", line.birth}});
    // The third has the very birth date and the house, which outweighs the one of whom nothing is
    // known.
    EXPECT_EQ(Read({line}).members[0].stored, 3);
    DataLine his = line;
    his.birth = {1967, 3, 1};
    // For a man born in March 1967 the first one fits, whose assumed date is nine months later. An
    // assumed date may be off by that much.
    EXPECT_EQ(Read({his}).members[0].stored, 1);
    // Each of them is one person in the tree, whatever the file says.
    const WorkBook both = Read({his, {.holder = "ANIL RAO", .add3 = "NASHIK", .pin = "422002", .birth = {1968, 3, 1}}});
    // Both dates lie near the assumed one of the first member, but one man can't have been born
    // twice. Only one of the lines may get him.
    EXPECT_NE(both.members[both.policies[0].holder].stored, both.members[both.policies[1].holder].stored);
}

TEST_F(Matching, ThePolicyGoesToTheNamesakeOfItsHouseAndAge)
{
    // The same man twice, once with his birth date and once with his age of 22. Both forms must
    // lead to the same stored row.
    const DataLine born{.holder = "ANIL RAO", .add1 = "FLAT 129 SHIVNERI", .add3 = "NASHIK", .pin = "422002", .birth = {1993, 3, 6}},
        aged{.holder = "ANIL RAO", .add1 = "FLAT 129 SHIVNERI", .add3 = "NASHIK", .pin = "422002", .birth = {}, .age = 22};
    Store(1, "House No 95", {{"BirthDate", QDate(1945, 3, 6)}});
    // The only namesake was born in 1945. An age in the file has to be held against the time when
    // the policy began, not against today.
    EXPECT_EQ(Read({aged}).members[0].stored, 0) << "he was 70 when this policy began";
    // The second has flat 129 too, but in another building, so the number of the flat alone must
    // not decide.
    Store(2, "Flat 129 Green Park", {});
    Store(3, "Flat 129 Shivneri", {});
    for (const DataLine& line : {born, aged}) EXPECT_EQ(Read({line}).members[0].stored, 3);
    db->Run("update Member set BirthDate = :born where MemberInternalNo = 3", {{"born", born.birth}});
    EXPECT_EQ(Read({aged}).members[0].stored, 3);
    // Now all three have the same name and birth date, and only the house is left to choose by.
    db->Run("update Member set BirthDate = :born", {{"born", born.birth}});
    EXPECT_EQ(Read({born}).members[0].stored, 3) << "the book may have him several times";

    DataLine father = aged, son = aged;
    father.holder = son.holder = "SUNIL PATIL";
    father.age = 60;
    father.add1 = "7 OM SADAN";
    // The two have the same name, and ages of 22 and 60 in different houses. Nothing is stored of
    // them, so this is about two lines of one file.
    const WorkBook book = Read({son, father});
    EXPECT_NE(book.policies[0].holder, book.policies[1].holder);
}

// Files shorten names, or begin with the surname.
TEST_F(Matching, AFamilyKnowsItsMembersByShorterNames)
{
    // Both twins have one birth date, and it takes the given name or at least more than its
    // initial to choose between them.
    const QDate his{1975, 3, 6}, hers{1978, 5, 7}, twins{2012, 8, 9};
    Store(1, "Flat 12 Sai Darshan", {});
    // The key is raised before it is used, so the four get the keys 2 to 5. Key 1 belongs to Anil
    // Rao, who came with the family.
    for (int key = 1; const auto& [name, sex, born] : {std::tuple("Ramesh Tukaram Patil", "M", his),
                                                       {"Sunita Ramesh Patil", "F", hers},
                                                       {"Raju Ramesh Patil", "M", twins},
                                                       {"Rohan Ramesh Patil", "M", twins}})
        Put(*db, "Member",
            {{"MemberInternalNo", ++key}, {"FamilyInternalNo", 1}, {"Name", name}, {"PrintName", name}, {"Sex", sex}, {"BirthDate", born}});
    // Returns the keys of the stored holder and proposer, with 0 for somebody new. The expected
    // pairs also show that an adult is his own proposer, as both numbers are the same there.
    const auto found = [](const char* holder, QDate born, const char* child = "") {
        DataLine line{.holder = holder, .add1 = "FLAT 12 SAI DARSHAN", .add3 = "NASHIK", .pin = "422002", .birth = born, .age = 40};
        // With a child, exchange puts its name into the first line and hands the house on to the
        // second, as the files do it.
        if (*child) line.add2 = std::exchange(line.add1, child);
        const WorkBook book = Read({line});
        const WorkPolicy& policy = book.policies.at(0);
        const int proposer = policy.proposer == none ? none : book.members[policy.proposer].stored;
        return std::pair(book.members[policy.holder].stored, proposer);
    };
    // The birth date agrees exactly, so initials and a changed order are enough to find the father
    // in his house.
    for (const char* name : {"R T PATIL", "R.T. PATIL", "RAMESH PATIL", "PATIL RAMESH TUKARAM", "PATIL R T"})
        EXPECT_EQ(found(name, his), std::pair(2, 2)) << name;
    // Without the date, the age of 40 fits the father born in 1975, and RAMESH is written out.
    // With initials alone, as on the next line, the same age isn't enough.
    EXPECT_EQ(found("RAMESH T PATIL", {}), std::pair(2, 2)) << "of his age";
    EXPECT_EQ(found("R T PATIL", {}), std::pair(0, 0)) << "a brother may have this age";
    EXPECT_EQ(found("RAMESH T PATIL PR", twins, "ROHAN R PATIL"), std::pair(5, 2));
    EXPECT_EQ(found("SUNITA PATIL PR", twins, "PATIL RAJU"), std::pair(4, 3));
    // The father is found as before, but R R PATIL fits Raju and Rohan alike. The child becomes a
    // new member instead of one of the two by chance.
    EXPECT_EQ(found("R T PATIL PR", twins, "R R PATIL"), std::pair(0, 2)) << "either twin";
}

// The file has the new address in the father's stored policy, too, behind the child's.
TEST_F(Matching, AChildBornAfterTheFamilyMovedBelongsToIt)
{
    // The father has two stored policies with the old address. The later file has the new address
    // in one of them or in both forms at once.
    const DataLine father{.policyNo = "1", .holder = "ANIL RAO"}, asBefore{.policyNo = "3", .holder = "ANIL RAO"};
    SaveImport(Analyse(TextOf({father, asBefore}), Layout::BuiltIn()));
    DataLine moved = father;
    moved.add1 = "45 LAKE VIEW";
    moved.add2 = "STATION ROAD";
    moved.add3 = "NASHIK";
    moved.pin = "422002";
    DataLine ofChild = moved;
    ofChild.policyNo = "2";
    ofChild.holder = "ANIL RAO PR";
    ofChild.add1 = "RAJU RAO";
    ofChild.add2 = "45 LAKE VIEW STATION ROAD";
    ofChild.birth = child;
    // The child's line stands before the father's, so his new address isn't known yet when the
    // child's is read. In the second file his other policy still has the old address, which must
    // not count against him.
    for (const auto& lines : {std::vector{ofChild, moved}, {ofChild, moved, asBefore}}) {
        const WorkBook book = Analyse(TextOf(lines), Layout::BuiltIn());
        // The father's policies are stored, so the child's is the only one in the tree.
        EXPECT_EQ(Tree(book), "Anil Rao/Raju Rao");
        // Stops here if no proposer was found, as `none` must not be used as an index on the next
        // line.
        ASSERT_NE(book.policies[0].proposer, none);
        EXPECT_TRUE(book.members[book.policies[0].proposer].stored);
    }
}

// The agent has entered a family by hand, and the other program has another one of that name.
TEST_F(Matching, AnotherProgramsFamilyInAnotherTownIsAnotherFamily)
{
    // The family has no members, so only its name and address can tell whether it is the one
    // meant.
    Put(*db, "Address", {{"AddressInternalNo", 1}, {"Add1", "12 Sai Krupa"}, {"City", "Pune"}, {"Zip", "411001"}});
    Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Anil Rao"}, {"PrintName", "Anil Rao"}, {"AddressInternalNo", 1}});
    // The family above was given its key by hand. New rows take theirs from this table, so it is
    // moved on to keep them clear of that key.
    db->Run("update IdGenerator set Id = 1000 where Id < 1000");
    const auto read = [](const char* pin) {
        return Analyse(OtherBook{{{"FamilyCode", "HeadName", "Add1", "PinCode"}, {{"7", "ANIL RAO", "99 PARK STREET", pin}}},
                                 {{"FamilyCode", "PersCode", "HolderName", "DOB"}, {{"7", "1", "ANIL RAO", "01/02/1970"}}},
                                 {}});
    };
    // In the same town the same name is taken for the same family, although the street is another.
    EXPECT_EQ(read("411001").families[0].stored, 1);
    for (const char* file : {"the first", "a later one"}) {
        SaveImport(read("700019"));
        // The first import adds the family of the other town. The second must find that one again,
        // so the count stays at two.
        EXPECT_EQ(db->Int("select count(*) from Family"), 2) << file;
        // The member's own family has to be the new one. Its street shows that he wasn't put with
        // the one entered by hand.
        EXPECT_EQ(db->Value("select Add1 from Member join Family using (FamilyInternalNo) join Address using (AddressInternalNo)"), "99 Park Street");
    }
}

// It has another head there, and a namesake in another town.
TEST_F(Matching, AHouseholdOfAnotherProgramIsTheOneOfTheInsurersFiles)
{
    // Both come from the insurer, but are saved at different times, with the other program's data
    // in between.
    const DataLine hers{.holder = "USHA RAO", .add1 = "FLAT NO 5 SAI KRUPA", .add3 = "NASHIK", .pin = "422002", .birth = {1985, 2, 1}};
    DataLine his = hers;
    his.holder = "ANIL RAO";
    his.birth = {1980, 2, 1};
    SaveImport(Read({hers}));
    // Two people named ANIL VIJAY RAO, in Pune with a birth date and in Nashik without one. The
    // household in Nashik has the flat of the insurer's Usha, though its head is another.
    SaveImport(Analyse(
        OtherBook{{{"FamilyCode", "HeadName", "Add1", "Add2"},
                   {{"7", "VIJAY RAO", "FLAT 5, SAI KRUPA", "PUNE"}, {"8", "VIJAY RAO", "FLAT 5, SAI KRUPA", "NASHIK"}}},
                  {{"FamilyCode", "PersCode", "HolderName", "DOB"}, {{"7", "1", "ANIL VIJAY RAO", "01/02/1970"}, {"8", "1", "ANIL VIJAY RAO", ""}}},
                  {}}));
    SaveImport(Read({his}));
    // Counts for each member how many share his family. The one born in 1970 stays alone in Pune,
    // and Anil of the insurer's file is the one of Nashik, who has his date of 1980 now and lives
    // with Usha.
    EXPECT_EQ(RowsOf(*db, "select BirthDate, count(*) over (partition by FamilyInternalNo) from Member order by BirthDate"),
              (QStringList{"1970-02-01|1", "1980-02-01|2", "1985-02-01|2"}));

    SaveImport(Read({{.holder = "RAMESH PATIL", .add1 = "AT POST KALE"}, {.holder = "VIJAY MORE", .add1 = "WARD NO 5"}}));
    // The four are tried against what is stored: a village, the flat of Usha and Anil twice, and a
    // ward. Only the flat says where somebody lives.
    const SourceRows others{{"FamilyCode", "HeadName", "Add1", "PinCode"},
                            {{"1", "SUNIL PATIL", "AT POST KALE", "411001"},
                             {"2", "KIRAN RAO", "FLAT 5, SAI KRUPA", "422002"},
                             {"3", "AMOL RAO", "FLAT 5, SAI KRUPA", "422002"},
                             {"4", "SUNIL MORE", "WARD NO 5", "411001"}}};
    QStringList stored;
    for (const WorkFamily& family : Analyse(OtherBook{others, {}, {}}).families) stored << (family.stored ? "stored" : "new");
    // Kiran gets the stored household, and Amol of the same flat can't have it as well, as the
    // other program has them as two families.
    EXPECT_EQ(stored.join(' '), "new stored new new") << "in a village, brothers in one house, and in a ward";
}

// Whatever stands first there: a brother in the same house, or a namesake in the same town.
TEST_F(Matching, EachFamilyOfAnotherProgramFindsItsOwnHousehold)
{
    // Three households are stored. The two named Anil Rao differ by their house, and the second of
    // them gets the name Anil Rao(1).
    SaveImport(Read({{.holder = "USHA RAO", .add1 = "FLAT 5 SAI KRUPA"},
                     {.holder = "ANIL RAO", .birth = {1970, 2, 1}},
                     {.holder = "ANIL RAO", .add1 = "FLAT 9 OM SADAN", .birth = {1980, 2, 1}}}));
    // Each family has a telephone number of its own, so the result shows which stored household it
    // was taken for.
    SaveImport(Analyse(OtherBook{{{"FamilyCode", "HeadName", "Add1", "PinCode", "Cellular"},
                                  {{"1", "KIRAN RAO", "FLAT 5, SAI KRUPA", "411001", "9800000001"},
                                   {"2", "USHA RAO", "FLAT 5, SAI KRUPA", "411001", "9800000002"},
                                   {"3", "ANIL RAO", "FLAT 9, OM SADAN", "411001", "9800000003"},
                                   {"4", "ANIL RAO", "12 M G ROAD", "411001", "9800000004"}}},
                                 {},
                                 {}}));
    // Kiran comes first and fits Usha's flat, but she must get it, as her name agrees too. The
    // comma in his address shows that his row is new, while hers is still the stored one. The
    // third and fourth find their houses, though the plain name would fit both.
    EXPECT_EQ(RowsOf(*db, "select Name, Add1, Cellular from Family join Address using (AddressInternalNo) order by Cellular"),
              (QStringList{"Kiran Rao|Flat 5, Sai Krupa|9800000001", "Usha Rao|Flat 5 Sai Krupa|9800000002", "Anil Rao(1)|Flat 9 Om Sadan|9800000003",
                           "Anil Rao|12 M G Road|9800000004"}));
}

// One program has middle names that the other lacks.
TEST_F(Matching, AClientOfAnotherProgramIsFoundWhateverHisMiddleName)
{
    // One stored name has a middle part and the other lacks it, so the shorter form is once in the
    // database and once in the other program.
    SaveImport(Read({{.holder = "ANIL VIJAY RAO"}, {.holder = "USHA RAO", .birth = {1985, 2, 1}}}));
    SaveImport(
        Analyse(OtherBook{{{"FamilyCode", "HeadName", "Add1", "PinCode"}, {{"7", "VIJAY RAO", "12 M G ROAD", "411001"}}},
                          {{"FamilyCode", "PersCode", "HolderName", "DOB"},
                           {{"7", "1", "ANIL RAO", "17/05/1980"}, {"7", "2", "USHA ANIL RAO", "01/02/1985"}, {"7", "3", "ANIL RAO", "17/05/2010"}}},
                          {}}));
    // The stored names stay as they were. The third person has the name of the first but was born
    // thirty years later, so he is added as a new member.
    EXPECT_EQ(RowsOf(*db, "select Name, BirthDate from Member order by BirthDate"),
              (QStringList{"Anil Vijay Rao|1980-05-17", "Usha Rao|1985-02-01", "Anil Rao|2010-05-17"}));
}

TEST_F(Matching, StoredClientsGetWhatOnlyAnotherProgramKnowsOfThem)
{
    SaveImport(Read({{.holder = "ANIL RAO"}}));
    Put(*db, "Member", {{"MemberInternalNo", 77}, {"Name", "Lata Rao"}, {"PrintName", "Lata Rao"}, {"Sex", "F"}, {"BirthDate", QDate(1985, 2, 1)}});
    // Makes her a prospect with the address of Anil's family, though she has no family yet.
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 77}, {"AddressInternalNo", 1}});
    // The same family and people each time, with another telephone number and height, so a later
    // import has something to offer that differs from the book.
    const auto read = [](const char* mobile, const char* height) {
        return Analyse(OtherBook{{{"FamilyCode", "HeadName", "Add1", "PinCode", "Cellular"}, {{"7", "ANIL RAO", "12 M G ROAD", "411001", mobile}}},
                                 {{"FamilyCode", "PersCode", "HolderName", "DOB", "Height", "BloodGroup"},
                                  {{"7", "1", "ANIL RAO", "17/05/1980", height, "O+ve"}, {"7", "2", "LATA RAO", "01/02/1985", height, "A+"}}},
                                 {}});
    };
    SaveImport(read("9822012345", "172.5"));
    const auto known = [] {
        return RowsOf(Db(), "select Add1, Cellular, Height, BloodGroup from Client join Member using (MemberInternalNo) join Family using "
                            "(FamilyInternalNo) join Address using (AddressInternalNo) order by Member.Name");
    };
    EXPECT_EQ(known(), (QStringList{"12 M G Road|9822012345|172.5|O+v", "12 M G Road|9822012345|172.5|A+"})) << "a client, and a prospect until now";
    // The return value is false, as the import found nothing to write: both values are there
    // already and aren't replaced by the new ones.
    EXPECT_FALSE(SaveImport(read("9000000000", "180"))) << "what the book has stays";
    db->Run("update Address set Cellular = null");
    db->Run("update Client set Height = null");
    // The book is analysed while both columns are empty, so it intends to fill them. The values
    // that follow come in before it is saved.
    const WorkBook verified = read("9000000000", "180");
    db->Run("update Address set Add1 = 'Moved', Cellular = '9811111111'");    // by another desk
    db->Run("update Client set Height = 170");
    // Saving has to look at the rows again and must not rely on what was empty during the
    // analysis, or it would write over what somebody has entered since.
    SaveImport(verified);
    EXPECT_EQ(known(), (QStringList{"Moved|9811111111|170|O+v", "Moved|9811111111|170|A+"})) << "also what was entered meanwhile";

    // A namesake in the village, whose age isn't known, may be another.
    SaveImport(Read({{.holder = "RAMESH PATIL", .add1 = "AT POST KALE"}}));
    // Name and village agree, but neither side has a date in common with the other. The height is
    // therefore kept from the stored client.
    SaveImport(Analyse(OtherBook{{{"FamilyCode", "HeadName", "Add1", "PinCode"}, {{"8", "SUNIL PATIL", "AT POST KALE", "411001"}}},
                                 {{"FamilyCode", "PersCode", "HolderName", "Height"}, {{"8", "1", "RAMESH PATIL", "150"}}},
                                 {}}));
    // One row with an empty height: he is there once, and nothing was added to him.
    EXPECT_EQ(RowsOf(*db, "select Height from Client join Member using (MemberInternalNo) where Name = 'Ramesh Patil'"), QStringList(""));
}

TEST_F(Matching, AStoredClientGetsTheBirthDateOfTheFile)
{
    SaveImport(Read({{.holder = "ANIL", .birth = {}}}));
    EXPECT_EQ(Db().Date("select BirthDate from Member where Name = 'Anil'"), QDate());
    // The same man with his date and without it, in one file. The line that lacks the date must
    // not undo what the other one brings.
    SaveImport(Read({{.holder = "ANIL"}, {.holder = "ANIL", .birth = {}}}));
    const DataLine usual;
    EXPECT_EQ(Db().Date("select BirthDate from Member where Name = 'Anil'"), usual.birth);
    // The date is written to both columns, as it is a known one and not guessed from an age.
    EXPECT_EQ(Db().Date("select ActualBirthDate from Member where Name = 'Anil'"), usual.birth);
}

TEST_F(Matching, AMembersOwnAddressIsStoredWithHim)
{
    WorkBook book = Read({{.holder = "ANIL"}, {.holder = "BABA"}});
    // Changes one member's address in the book, as the user may do before saving. The family keeps
    // the address that both have.
    book.members[1].address.Add1 = "77 Other House";
    SaveImport(book);
    // An address of a member's own is stored as his permanent one. Anil has a row with an empty
    // first line, which coalesce turns into an empty text; otherwise the whole term would be null
    // and group_concat would leave him out.
    EXPECT_EQ(Db().Value("select group_concat(Name || ' ' || coalesce(Add1, '')) from Member join Client using (MemberInternalNo) "
                         "join Address on AddressInternalNo = PermanentAddressInternalNo where Name in ('Anil', 'Baba')"),
              "Anil ,Baba 77 Other House");
}

TEST_F(Matching, TheUserCorrectsTheTree)
{
    // Raju is member 0, Anil 1 and Baba 2. The first two are in family 0, Baba in family 1, and
    // the calls below use these numbers.
    WorkBook book =
        Read({{.holder = "ANIL PR", .add1 = "RAJU", .birth = child}, {.holder = "ANIL"}, {.holder = "BABA", .add1 = "TOWN", .birth = older}});
    // The three calls are refused with a message for the user, and RefusalOf hands over its text.
    // The book must be unchanged after them, as the steps below go on from the same state.
    EXPECT_TRUE(RefusalOf([&] { book.SetChecked(WorkBook::Member, 1, false); }).startsWith("The Member cannot be Unchecked"));
    EXPECT_TRUE(RefusalOf([&] { book.ChangeHolder(0, 2); }).startsWith("This Policy Cannot be Transfered"));
    EXPECT_TRUE(RefusalOf([&] { book.CreateFamilyForMember(1); }).startsWith("A New Family for this member name cannot be made"));
    // Anil leaves first and Raju then gets a family of his own. That empties family 0, which loses
    // its tick and would not be saved.
    book.MoveMember(1, 1);
    book.CreateFamilyForMember(0);
    EXPECT_FALSE(book.families[0].Checked) << "nobody is left in it";
    // Moving Anil back brings the emptied family to life again, as it is one of the two that are
    // stored at the end.
    book.MoveMember(1, 0);
    book.ChangeSalutation(0, "Kum.");
    // Raju stands first in the family made for him, so his new salutation goes to that family as
    // well.
    EXPECT_EQ(book.members[0].PrintName + book.families.back().Salutation, "Kum. RajuKum.");
    book.MoveMember(2, 0);
    EXPECT_EQ(Tree(book), "Raju/Raju, Anil/Anil, Anil/Baba");
    SaveImport(book);
    // Baba's former family has nobody left and isn't written, so two of the three remain.
    EXPECT_EQ(db->Int("select count(*) from Family"), 2);
    // Holder and proposer are in different families by now. The proposer must still be Anil; the
    // condition leaves out the people who are their own proposers.
    EXPECT_EQ(
        db->Value(
            "select min(Name) from PolicyProposal join Member on MemberInternalNo = ProposerInternalNo where HolderInternalNo <> MemberInternalNo"),
        "Anil");
}

// Ticks, moves and changed names in any order: what the tree shows then is saved, and nothing else. SEED=7 begins with others, RUNS=500 tries more.
TEST_F(Matching, TheTreeIsSavedAsItStands)
{
    // Both values are 0 where the variables aren't set, so the runs begin with 0 and max brings
    // them to 4.
    const int first = qEnvironmentVariableIntValue("SEED"), runs = std::max(4, qEnvironmentVariableIntValue("RUNS"));
    // The third name is the child's, and the tests below for index 2 depend on that. Three houses
    // for six names make common homes and namesakes frequent.
    const QStringList names{"ANIL RAO", "USHA RAO", "MASTER RAVI RAO", "VIJAY SHAH", "MEENA SHAH", "KIRAN JOSHI"},
        houses{"12 M G ROAD", "7 LAKE VIEW", "NEAR TEMPLE"};
    // Runs on over both files and all seeds, so each line is a new policy, and a policy is found
    // by its number alone in the end.
    int number = 0;
    // Ends at the first failure. The trace then has the seed, which can be given again to repeat
    // that run.
    for (int seed = first; seed < first + runs && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 dice{unsigned(seed)};
        // The remainder is used instead of a distribution of the standard library, as the numbers
        // of mt19937 are laid down and those of the distributions aren't. A seed thus gives the
        // same run with every compiler.
        const auto below = [&](auto count) { return int(dice() % unsigned(count)); };
        TestDatabase own(Engine::BuiltIn);
        const auto file = [&] {
            std::vector<DataLine> lines(size_t(3 + below(6)));
            for (DataLine& line : lines) {
                const int name = below(names.size());
                // The child has its father as proposer in about half of the cases. The members of
                // a braced list are evaluated from left to right, so the dice are thrown in a
                // fixed order here.
                line = {.policyNo = QString::number(++number),
                        .holder = names[name] + (name == 2 && below(2) ? " (PR) ANIL RAO" : ""),
                        .add1 = houses[below(houses.size())],
                        .birth = name == 2  ? child
                                 : name % 2 ? older
                                            : QDate(1980, 5, 17),
                        .agency = below(3) ? "0123A" : "0456B"};
            }
            return Analyse(TextOf(lines), Layout::BuiltIn());
        };
        // In about half of the runs there is something stored already, so the second file meets an
        // empty book as well as known people and families.
        if (below(2)) SaveImport(file());
        WorkBook book = file();
        // An agency that is stored stays selected, while a new one is given up in one of three
        // cases. Its policies are then dropped with it, which the loop below has to allow for.
        for (WorkAgency& agency : book.agencies) agency.Selected = agency.stored || below(3);
        book.DropUnselectedAgencies();
        QStringList done;
        for (int i = below(12); i > 0 && !book.policies.empty(); --i) {
            // All numbers are thrown before anything is decided, so a step that is skipped uses up
            // as many as one that is carried out.
            const int member = below(book.members.size()), policy = below(book.policies.size()), other = below(book.members.size());
            const int family = below(book.families.size()), what = below(7);
            const bool on = below(2);
            // Rows given up with an agency keep their places, so the indices stay valid, but
            // nobody can choose them in the tree any more.
            if (book.members[member].dropped || book.members[other].dropped || book.families[family].dropped || book.policies[policy].dropped)
                continue;
            // Written down before it is done, so a step that fails is in the list that the trace
            // prints.
            done << QString("%1: member %2, other %3, policy %4, family %5, %6").arg(what).arg(member).arg(other).arg(policy).arg(family).arg(on);
            // Many of the random steps aren't allowed. The refusal is swallowed, and what counts
            // is that the book still agrees with itself afterwards.
            RefusalOf([&] {
                if (what == 0) book.SetChecked(WorkBook::Family, family, on);
                if (what == 1) book.SetChecked(WorkBook::Member, member, on);
                if (what == 2) book.SetChecked(WorkBook::Policy, policy, on);
                if (what == 3) book.CreateFamilyForMember(member);
                // Only a family with a tick is offered as a target, and on the line for 6 only a
                // member of the holder's family as proposer. These limits are kept here, outside
                // the book.
                if (what == 4 && book.families[family].Checked) book.MoveMember(member, family);
                if (what == 5) book.ChangeHolder(policy, other);
                if (what == 6 && book.members[other].family == book.members[book.policies[policy].holder].family) book.ChangeProposer(policy, other);
            });
        }
        SCOPED_TRACE(qPrintable(done.join('\n')));
        const auto count = [](const char* table) { return Db().Int(QString("select count(*) from ") + table); };
        const auto isNew = [](const WorkRow& row) { return row.IsSaved() && !row.stored; };
        // What must be in the tables afterwards: the rows of now, and those of the book that are
        // new and to be saved. This is counted before saving, as the tables change with it.
        const auto families = count("Family") + std::ranges::count_if(book.families, isNew),
                   members = count("Member") + std::ranges::count_if(book.members, isNew),
                   policies = count("PolicyProposal") + std::ranges::count_if(book.policies, isNew);
        // The highest key so far. Families above it are those of this import, and only they are
        // looked at for being empty; one that was stored may have lost its people before.
        const QString newest = Db().Value("select max(FamilyInternalNo) from Family").toString();
        SaveImport(book);
        // No family may be written without at least one member, in whatever order people were
        // moved out of it and its tick was set.
        EXPECT_EQ(RowsOf(Db(), "select Name from Family where FamilyInternalNo not in (select FamilyInternalNo from Member) and FamilyInternalNo > " +
                                   (newest.isEmpty() ? "0" : newest)),
                  QStringList());
        EXPECT_EQ(count("Family"), families);
        EXPECT_EQ(count("Member"), members);
        EXPECT_EQ(count("PolicyProposal"), policies);
        for (const WorkPolicy& policy : book.policies) {
            // A policy may have no proposer. This gives an empty name, as coalesce does in the
            // query below.
            const auto named = [&](int member) { return member == none ? QString() : book.members[size_t(member)].Name; };
            const QString shown = named(policy.holder) + '/' + book.families[size_t(book.members[size_t(policy.holder)].family)].Name + '/' +
                                  named(policy.proposer) + '/' + book.agencies[size_t(policy.agency)].AgencyCode;
            // Compares holder, family, proposer and agency in one text. The inner join with Client
            // also asks that the holder has become a client. A policy without a tick must give no
            // row, and its value then reads as an empty text, the same as an empty QString.
            EXPECT_EQ(Db().Value("select m.Name || '/' || f.Name || '/' || coalesce(o.Name, '') || '/' || a.AgencyCode from PolicyProposal p "
                                 "join Member m on m.MemberInternalNo = HolderInternalNo join Client c on c.MemberInternalNo = m.MemberInternalNo "
                                 "join Family f on f.FamilyInternalNo = m.FamilyInternalNo "
                                 "left join Member o on o.MemberInternalNo = ProposerInternalNo "
                                 "join Agency a on a.AgencyInternalNo = p.AgencyInternalNo where PolicyNo = :no",
                                 {{"no", policy.record.policyNo}})
                          .toString(),
                      policy.IsSaved() ? shown : QString())
                << qPrintable(policy.record.policyNo);
        }
    }
}
