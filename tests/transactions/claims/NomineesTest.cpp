/*
 * Checks which nominee a policy shows after a conversion and the policy itself have both been
 * written to. Each test stores its records through the entities, changes or deletes one, and
 * compares the nominee columns of PolicyProposal. The rule behind them is that a conversion puts
 * its nominee into the policy, a later entry wins over it, and deleting the conversion brings back
 * the nominee from before.
 */
#include "clients/Masters.h"
#include "transactions/DocumentBook.h"
#include "transactions/claims/Claims.h"

// Conversions that name a nominee, and what the agent enters afterwards: in the policy itself, or in a later conversion.
class EditedNominee : public DocumentBook {
protected:
    // The columns are joined with a space, so an empty one still leaves its space: without an
    // appointee the text ends in a blank, as in "Mohan Rao 25 Son ".
    QString Nominee(int policy)
    {
        return Stored("select Nominee, AgeOfNominee, RelationWithNominee, Appointee from PolicyProposal where PolicyPropInternalNo = " +
                      QString::number(policy))
            .join("");
    }
    void Edit(int policy, const Values& values)
    {
        EntityModule edited(*db, Policy());
        edited.FormShowRecord(policy);
        Fill(edited, values);
        edited.FormSave();
    }
};
BOTH_ENGINES(EditedNominee);

TEST_P(EditedNominee, StaysWhenAnEarlierConversionIsPutRight)
{
    const int policy = AddPolicy();
    const int key = Add(Conversion(), {{policyKey, policy}, {"Nominee", "Asha Rao"}, {"AgeOfNominee", 40}, {"RelationWithNominee", "Wfe"}});
    Edit(policy, {{"Nominee", "Mohan Rao"}, {"AgeOfNominee", 25}, {"RelationWithNominee", "Son"}});
    const QString now = Nominee(policy);
    EXPECT_EQ(now, "Mohan Rao 25 Son ");
    const auto module = MakeModule(*db, Conversion());
    module->FormShowRecord(key);
    // Only the relation is corrected, from "Wfe" to "Wife". The policy names somebody else by now,
    // so this save must not put Asha Rao or her relation back.
    Fill(*module, {{"RelationWithNominee", "Wife"}});
    EXPECT_EQ(Save(*module), "");
    EXPECT_EQ(Nominee(policy), now);
}

TEST_P(EditedNominee, ComesBackWholeWhenTheConversionIsDeleted)
{
    const int policy = AddPolicy();
    Edit(policy, {{"Nominee", "Ramesh Rao"}, {"AgeOfNominee", 50}, {"RelationWithNominee", "Brother"}});
    const QString before = Nominee(policy);
    // What is entered here completes the conversion's nominee, so it has to go when she goes. A
    // daughter or an appointee left beside Ramesh Rao would make the text differ from the one
    // before.
    for (const Values& completed :
         {Values{{"RelationWithNominee", "Daughter"}}, {{"AgeOfNominee", 23}}, {{"AgeOfNominee", 12}, {"Appointee", "Usha Rao"}}}) {
        const int key = Add(Conversion(), {{policyKey, policy}, {"Nominee", "Asha Rao"}, {"AgeOfNominee", 22}});
        Edit(policy, completed);
        EXPECT_EQ(Delete(Conversion(), key), "");
        EXPECT_EQ(Nominee(policy), before) << qPrintable(completed[0].first);
        Edit(policy, {{"Nominee", "Ramesh Rao"}, {"AgeOfNominee", 50}, {"RelationWithNominee", "Brother"}});
    }
}

// Only by his name do the documents lead to his record.
TEST_P(EditedNominee, IsCalledAsHisRecordIs)
{
    const int policy = AddPolicy(), son = 13;
    AddMember(son, "Patil Mohan", {2015, 3, 1});
    Edit(policy, {{"Nominee", "Patil Mohan"}, {"Appointee", "Sunita Patil"}});
    const int key = Add(Conversion(), {{policyKey, policy}, {"Nominee", "Sunita Patil"}});
    // Sunita is the nominee of the moment, while Mohan waits behind the conversion with her as his
    // appointee. The new names have to reach both places.
    for (const auto& [member, name] : {std::pair(son, "Mohan Patil"), {wife, "Sunita Rao"}}) {
        EntityModule record(*db, Member());
        record.FormShowRecord(member);
        Fill(record, {{"Name", name}});
        record.FormSave();
    }
    EXPECT_EQ(Nominee(policy).section(' ', 0, 1), "Sunita Rao");
    EXPECT_EQ(Delete(Conversion(), key), "");
    // Nobody typed the age: a boy born on 1 March 2015 is 11 by the end of 2026. The two spaces
    // enclose the empty relation.
    EXPECT_EQ(Nominee(policy), "Mohan Patil 11  Sunita Rao");
}

TEST_P(EditedNominee, StaysAsTheLaterConversionNamedHim)
{
    const struct {
        Values older, right;
    } cases[]{{{{"RelationWithNominee", "Sn"}}, {{"RelationWithNominee", "Son"}}},
              {{{"AgeOfNominee", 10}, {"Appointee", "Ant"}}, {{"Appointee", "Aunt"}}},
              {{{"SumAssured", 3'00'000}, {"Premium", 14'000}, {"RelationWithNominee", "Sn"}}, {{"RelationWithNominee", "Son"}}}};
    for (const auto& [older, right] : cases) {
        const int policy = AddPolicy();
        Values first{{policyKey, policy}};
        first.insert(first.end(), older.begin(), older.end());
        const int key = Add(Conversion(), first);
        // Its date lies after that of the first conversion, which makes this the latest one. The
        // older one is then refused as a whole when it is saved, even for a corrected spelling.
        Add(Conversion(), {{policyKey, policy},
                           {"Date", QDate(2027, 3, 16)},
                           {"Nominee", "Asha Rao"},
                           {"AgeOfNominee", 12},
                           {"RelationWithNominee", "Niece"},
                           {"Appointee", "Mohan Rao"}});
        const QString before = Nominee(policy);
        const auto module = MakeModule(*db, Conversion());
        module->FormShowRecord(key);
        Fill(*module, right);
        EXPECT_EQ(Save(*module), "conversion has been entered for the policy  after this conversion. Only the latest conversion can be edited");
        EXPECT_EQ(Nominee(policy), before);
    }
}
