#include "clients/others/OtherPolicy.h"
#include "transactions/DocumentBook.h"
#include "transactions/proposals/Proposals.h"

class Nominees : public DocumentBook {};
BOTH_ENGINES(Nominees);

// Who is the mother of the life assured isn't known of the next nominee, unless only her name was put right.
TEST_P(Nominees, KeepTheRelationOfTheSamePersonOnly)
{
    const std::pair<const char*, const char*> cases[] = {
        {"Sunita Patil", ""},    // a client
        {"Kamini Bai", ""},      {"Vimala Bai", ""},       {"Bai", ""},          {"Smt. Kamala Bai", "Mother"},  {"Kamaala Baai", "Mother"},
        {"Kamla Bai", "Mother"}, {"Kamlaa Bai", "Mother"}, {"K. Bai", "Mother"}, {"Kamala Shetty Bai", "Mother"}};
    for (const auto& [entity, age, relation] : {std::tuple(Policy(), "AgeOfNominee", "RelationWithNominee"),
                                                {OtherPolicy(), "AgeOfNominee", "RelationWithNominee"},
                                                {Proposal(), "NomineeAge", "NomineeRelationWithHolder"}})
        for (const auto& [now, expected] : cases) {
            EntityModule module(*db, entity);
            const Row p = Begin(module, {{"HolderInternalNo", int(client)}, {"Nominee", "Kamala Bai"}, {age, 68}, {relation, "Mother"}});
            p["Nominee"] = now;
            EXPECT_EQ(p.Text(relation), expected) << qPrintable(entity.name) << ' ' << now;
        }
}
