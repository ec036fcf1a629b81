#include "import/Import.h"
#include "import/analysis/Keywords.h"
#include "import/analysis/Likeness.h"
#include "support/Answers.h"
#include "support/DataFile.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

using namespace importing;

namespace {
class Matching : public testing::Test {
protected:
    static WorkBook Read(std::vector<DataLine> lines, bool developmentOfficer = false)
    {
        static int number = 0;
        for (DataLine& line : lines) line.policyNo = QString::number(++number);
        return Analyse(TextOf(lines), Layout::BuiltIn(), {.developmentOfficer = developmentOfficer});
    }
    // "Family/Member" of each policy.
    static QString Tree(const WorkBook& book)
    {
        QStringList places;
        for (const WorkPolicy& policy : book.policies) {
            const WorkMember& member = book.members[policy.holder];
            places << book.families[member.family].Name + '/' + member.Name + (member.stored ? "*" : "");
        }
        return places.join(", ") + book.errors.join(' ');
    }
    const QDate older{1950, 1, 1}, child{2010, 1, 1};
    Answers user;
    TestDatabase db{Engine::BuiltIn};
};
}

TEST(Likeness, Codes)
{
    for (const auto& [text, code] : {std::pair{"ROBERT", "R163"},
                                     {"Tymczak", "T520"},
                                     {"PFISTER", "P123"},
                                     {"ASHCRAFT", "A261"},
                                     {"12, M.G. ROAD, PUNE", "M263"},
                                     {"12", "0000"},
                                     {"", ""}})
        EXPECT_EQ(Soundex(text), code);
    EXPECT_EQ(Similarity("PENNSYLVANIA", "PENCILVANEYA"), 67);
    EXPECT_EQ(Similarity("", ""), 0);
    EXPECT_EQ(CapitaliseWords("1ST o'neil"), "1St O'Neil");
}

TEST(Keywords, SplitTwoNames)
{
    const Keywords keywords({{'S', "MASTER ", "M"}, {'U', "."}, {'U', "-"}, {'L', " FOR "}, {'P', "(PR)"}});
    // Name field and first line; then holder, proposer and what is left of the line.
    const std::tuple<const char*, const char*, QString> cases[] = {{"ZIZEVO KUMAR PR", "MASTER RAJU", "RAJU|ZIZEVO KUMAR|"},
                                                                   {"ANIL (PR) RAJU.-", "SHANTI NIWAS", "RAJU|ANIL|SHANTI NIWAS"},
                                                                   {"RAJU", "ANIL RAO (PR)", "RAJU|ANIL RAO|"},
                                                                   {"RAJU FOR ANIL (PR)", "NIWAS", "RAJU|ANIL|NIWAS"},
                                                                   {"ZIZEVO KUMAR FOR SUNIL", "NIWAS", "ZIZEVO KUMAR||NIWAS"},
                                                                   {"ANIL", " FOR RAJU", "RAJU|ANIL|"},
                                                                   {"RAJU", "12 MG ROAD (PR)", "RAJU||12 MG ROAD (PR)"},
                                                                   {"SUNIL P", "12 MG ROAD", "SUNIL P||12 MG ROAD"}};
    for (const auto& [name, line, expected] : cases) {
        TPolicyRecord record{.holder = name, .address = {line}};
        keywords.SplitHolderAndProposer(record);
        EXPECT_EQ(record.holder + '|' + record.proposer + '|' + record.address.Add1, expected);
    }
    EXPECT_EQ(keywords.TrimUnwantedCharacters("-.A.B. -"), "A.B.");
}

TEST_F(Matching, CleansNamesAndAddresses)
{
    const WorkBook book =
        Read({{.holder = "SMT. SUNITA RAO,", .add1 = "AGRAWAL NIWAS", .add2 = "NAVI MUMBAI (W)", .add3 = "DIST. RAIGAD, MAHARASHTRA"},
              {.holder = "SHRIKANT", .add3 = "SATARA ROAD, PUNE", .birth = {}},
              {.holder = "-"}});
    const WorkMember& she = book.members[0];
    const Address& a = she.address;
    EXPECT_EQ((QStringList{she.PrintName, she.Sex, a.Add1, a.Add2, a.Add3, a.City, a.District, a.State}.join('|')),
              "Smt. Sunita Rao|F|Agrawal Niwas|||Navi Mumbai West|Raigad|Maharashtra");
    EXPECT_EQ(book.members[1].Name + book.members[1].Sex + book.members[2].Name, "ShrikantMBlank Name 1");
    EXPECT_EQ(book.members[1].address.Add3 + '|' + book.members[1].address.City, "Satara Road|Pune");
    EXPECT_EQ(book.policies[1].record.age, 35);
}

TEST_F(Matching, GroupsPeople)
{
    const std::pair<std::vector<DataLine>, QString> cases[] = {
        {{{.holder = "ANIL"}, {.holder = "BABA", .add1 = "12, M.G. ROAD", .birth = older}}, "Baba/Anil, Baba/Baba"},
        {{{.holder = "ANIL"}, {.holder = "BABA", .add1 = "14 M G ROAD"}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL", .add1 = ""}, {.holder = "BABA", .add1 = ""}}, "Anil/Anil, Baba/Baba"},
        {{{.holder = "ANIL RAO"}, {.holder = "Anil Rao", .add1 = "OFFICE"}, {.holder = "ANEEL RAO"}},
         "Anil Rao/Anil Rao, Anil Rao/Anil Rao, Anil Rao/Anil Rao"},
        {{{.holder = "ANIL"}, {.holder = "ANIL", .add1 = "OTHER TOWN", .birth = older}}, "Anil/Anil, Anil(1)/Anil(1)"},
        {{{.holder = "SUNIL RAO", .birth = {}}, {.holder = "SONAL RAO", .birth = {}}}, "Sunil Rao/Sunil Rao, Sunil Rao/Sonal Rao"},
        {{{.holder = "ANIL PR", .add1 = "RAJU", .birth = child}, {.holder = "ANIL"}}, "Anil/Raju, Anil/Anil"}};
    for (const auto& [lines, tree] : cases) EXPECT_EQ(Tree(Read(lines)), tree);
    EXPECT_EQ(Tree(Read(cases[0].first, true)), "Anil/Anil, Baba/Baba");

    SaveImport(Read(cases[4].first));
    EXPECT_EQ(Tree(Read({{.holder = "ANIL", .birth = older}, {.holder = "ANIL"}, {.holder = "ANIL", .birth = child}})),
              "Anil(1)/Anil(1)*, Anil/Anil*, Anil/Anil(2)");
}

TEST_F(Matching, TheUserCorrectsTheTree)
{
    WorkBook book =
        Read({{.holder = "ANIL PR", .add1 = "RAJU", .birth = child}, {.holder = "ANIL"}, {.holder = "BABA", .add1 = "TOWN", .birth = older}});
    EXPECT_TRUE(RefusalOf([&] { book.SetChecked(WorkBook::Member, 1, false); }).startsWith("The Member cannot be Unchecked"));
    EXPECT_TRUE(RefusalOf([&] { book.ChangeHolder(0, 2); }).startsWith("This Policy Cannot be Transfered"));
    EXPECT_TRUE(RefusalOf([&] { book.CreateFamilyForMember(1); }).startsWith("A New Family for this member name cannot be made"));
    book.CreateFamilyForMember(0);
    book.MoveMember(2, 0);
    EXPECT_EQ(Tree(book), "Raju/Raju, Anil/Anil, Anil/Baba");
    SaveImport(book);
    EXPECT_EQ(db->Int("select count(*) from Family"), 2);
    EXPECT_EQ(
        db->Value(
            "select min(Name) from PolicyProposal join Member on MemberInternalNo = ProposerInternalNo where HolderInternalNo <> MemberInternalNo"),
        "Anil");
}
