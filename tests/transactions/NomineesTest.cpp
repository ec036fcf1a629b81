/*
 * Checks what becomes of a nominee's age, relation and appointee when the nominee's name or his
 * stored birth date changes while the document is open. The same steps run on several kinds of
 * document, whose columns for these facts differ in name, so tables pair an entity with its column
 * names. The tests change the current row and read the other columns back at once, without saving
 * the document.
 */
#include "clients/Masters.h"
#include "clients/others/OtherPolicy.h"
#include "transactions/DocumentBook.h"
#include "transactions/claims/Claims.h"
#include "transactions/proposals/Proposals.h"

class Nominees : public DocumentBook {};
BOTH_ENGINES(Nominees);

// Who is the mother of the life assured isn't known of the next nominee, unless only her name was put right.
TEST_P(Nominees, KeepTheRelationOfTheSamePersonOnly)
{
    // The name typed over "Kamala Bai", and the relation expected after it. Other spellings, a
    // title, an initial or an added middle name keep "Mother"; another first name, or none at all,
    // clears it.
    const std::pair<const char*, const char*> cases[] = {
        {"Sunita Patil", ""},    // a client
        {"Kamini Bai", ""},      {"Vimala Bai", ""},       {"Bai", ""},          {"Smt. Kamala Bai", "Mother"},  {"Kamaala Baai", "Mother"},
        {"Kamla Bai", "Mother"}, {"Kamlaa Bai", "Mother"}, {"K. Bai", "Mother"}, {"Kamala Shetty Bai", "Mother"}};
    for (const auto& [entity, age, relation] : {std::tuple(Policy(), "AgeOfNominee", "RelationWithNominee"),
                                                {OtherPolicy(), "AgeOfNominee", "RelationWithNominee"},
                                                {Proposal(), "NomineeAge", "NomineeRelationWithHolder"}})
        for (const auto& [now, expected] : cases) {
            EntityModule module(*db, entity);
            // Nominee comes before age and relation, because a change of the name can clear what
            // was entered about him.
            const Row p = Begin(module, {{"HolderInternalNo", int(client)}, {"Nominee", "Kamala Bai"}, {age, 68}, {relation, "Mother"}});
            p["Nominee"] = now;
            EXPECT_EQ(p.Text(relation), expected) << qPrintable(entity.name) << ' ' << now;
        }
}

// In a record that had none before, he is no slip that is typed back to nothing.
TEST_P(Nominees, TakeAlongWhatWasSaidOfThem)
{
    // `said` is used by position: age, relation, appointee. The values typed below rely on that
    // order.
    const struct {
        Entity entity;
        Values first;
        QStringList said;
    } cases[]{{Policy(), {{"HolderInternalNo", int(client)}}, {"AgeOfNominee", "RelationWithNominee", "Appointee"}},
              {OtherPolicy(), {{"HolderInternalNo", int(client)}}, {"AgeOfNominee", "RelationWithNominee", "Appointee"}},
              {Proposal(), {{"HolderInternalNo", int(client)}}, {"NomineeAge", "NomineeRelationWithHolder", "Appointee"}},
              {Conversion(), {{policyKey, AddPolicy()}}, {"AgeOfNominee", "RelationWithNominee", "Appointee"}}};
    for (const auto& [entity, first, said] : cases)
        for (const char* nominee : {"Asha Rao", "Sunita Patil"}) {
            SCOPED_TRACE(qPrintable(entity.name + ' ' + nominee));
            const auto module = MakeModule(*db, entity);
            Begin(*module, first);
            const Row p = Fill(*module, {{"Nominee", nominee}, {said[0], 7}, {said[1], "Niece"}, {said[2], "Mohan Rao"}});
            p["Nominee"] = QVariant();
            // Three empty texts are joined by two blanks, which trimmed() takes off.
            EXPECT_EQ(Texts(p, said).trimmed(), "");
            p["Nominee"] = nominee;
            EXPECT_EQ(Texts(p, said), "7 Niece Mohan Rao") << "he wasn't meant to go";
        }
}

// His birth date is saved wrong while the document is open, so that he seems to be grown up, and then put right.
TEST_P(Nominees, KeepWhoStandsForAChild)
{
    AddMember(13, "Ravi Patil", {2017, 5, 20});
    const struct {
        Entity entity;
        QStringList said;
    } cases[]{{Policy(), {"Appointee", "RelationWithNominee", "AgeOfNominee"}},
              {Proposal(), {"Appointee", "AppointeeRelationWithNominee", "ApointeeAge"}}};
    for (const auto& [entity, said] : cases)
        for (const char* appointee : {"Sunita Patil", "Mohan Rao"}) {
            SCOPED_TRACE(qPrintable(entity.name + ' ' + appointee));
            const auto module = MakeModule(*db, entity);
            const Row p = Begin(*module, {{"HolderInternalNo", int(client)}, {"Nominee", "Ravi Patil"}, {said[0], appointee}, {said[1], "Niece"}});
            // Only the proposal has a column for the appointee's age. It is typed for Mohan Rao
            // alone.
            if (QString(appointee) == "Mohan Rao" && said[2] == "ApointeeAge") p[said[2]] = 45;
            const QString before = Texts(p, said);
            // The wrong year must come first. With 1987 Ravi is 39 and the appointee goes; with
            // 2017 he is 9 and the appointee has to come back, with all that stood there before.
            for (const int year : {1987, 2017}) {
                EntityModule member(*db, Member());
                member.FormShowRecord(13);
                member.Set().Current()["BirthDate"] = QDate(year, 5, 20);
                member.Set("Client").Current()["Married"] = false;    // an adult is asked
                member.FormSave();
                EXPECT_EQ(p.Has("Appointee"), year == 2017);
            }
            EXPECT_EQ(Texts(p, said), before);
        }
}
