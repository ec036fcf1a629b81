#include "clients/people/Person.h"
#include "clients/Masters.h"
#include "platform/entity/Declined.h"
#include "platform/entity/Screens.h"
#include "support/Answers.h"
#include "support/TestDatabase.h"

namespace {
// Stands for the member dialog: what the user does in it.
struct Desk : Screens {
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString& entity, const QVariant& key, const QString&, const Begin&) override { return edit(entity, key.toInt()); }
    std::function<bool(const QString& entity, int key)> edit = [](const QString&, int) { return false; };
};
const QString noBirthDate = "Birth date of Anu Patil is not entered in Member record. Do you want to enter it ?";
const QString noClient = "Anu Patil is not a client. Do You want to convert to client ?";
}

class PersonChosen : public DatabaseTest {
protected:
    // True when the screen takes the member. Otherwise it goes back to the former one.
    bool Choose(bool clientsOnly)
    {
        answers.said.clear();
        RecordSet names(*db, Person("", clientsOnly).sql);
        names.Open();
        try {
            Person("", clientsOnly).chosen(names.At(0), desk);
        } catch (const Declined&) {
            return false;
        }
        return true;
    }
    Desk desk;
    Answers answers;
};
BOTH_ENGINES(PersonChosen);

TEST_P(PersonChosen, NeedsABirthDateAndIsMadeAClient)
{
    Put(*db, "Member", {{"MemberInternalNo", 7}, {"Name", "Anu Patil"}, {"BirthDate", {}}});

    // Nothing is asked twice, and whoever declines keeps the member where others than clients are taken.
    answers.yes = false;
    EXPECT_TRUE(Choose(false));
    EXPECT_EQ(answers.said, (QStringList{noBirthDate, noClient}));
    EXPECT_FALSE(Choose(true));

    answers.yes = true;    // but the dialog is cancelled
    EXPECT_FALSE(Choose(false));
    EXPECT_EQ(answers.said, QStringList(noBirthDate));

    desk.edit = [](const QString&, int) { return true; };    // or saved without the date
    EXPECT_FALSE(Choose(false));

    desk.edit = [&](const QString& entity, int key) {
        EXPECT_EQ(entity, "Member");
        db->Run("update Member set BirthDate = :date where MemberInternalNo = :key", {{"date", QDate(1980, 3, 15)}, {"key", key}});
        Put(*db, "Client", {{"MemberInternalNo", key}});
        return true;
    };
    EXPECT_TRUE(Choose(true));
    EXPECT_EQ(answers.said, QStringList(noBirthDate)) << "saving the member made him a client";
    EXPECT_TRUE(Choose(true));
    EXPECT_EQ(answers.said, QStringList());
}

// Whoever is chosen from the names that a dialog offers is opened in it.
TEST_P(PersonChosen, FromTheNamesOfADialogIsOneOfItsKind)
{
    for (const auto& [key, name] : {std::pair(7, "Anu Patil"), {8, "Vijay More"}}) Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}});
    Put(*db, "Client", {{"MemberInternalNo", 7}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 8}});
    for (const auto& [entity, key] : {std::pair(Member(), 7), {ProspectiveClient(), 8}}) {
        RecordSet names(*db, entity.pages[0].fields[0].names);
        names.Open();
        ASSERT_EQ(names.Count(), 1) << qPrintable(entity.name);
        EXPECT_EQ(names.At(0).Int("MemberInternalNo"), key);
    }
}
