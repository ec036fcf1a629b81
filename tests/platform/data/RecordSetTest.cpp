#include "platform/data/RecordSet.h"
#include "support/TestDatabase.h"

class RecordSetSave : public DatabaseTest {};
BOTH_ENGINES(RecordSetSave);

TEST_P(RecordSetSave, WritesAndReadsBack)
{
    RecordSet set(*db, "select * from Caption where CaptionInternalNo = :key", "Caption");
    set.Open({{"key", 0}});
    const int key = db->GetNextId("Caption");
    Row row = set.Add();
    row["CaptionInternalNo"] = key;
    row["ShortCaption"] = "Main  ";
    row["Caption1"] = "First line";
    set.OpensWith({{"key", key}});
    db->ApplyUpdatesInTransaction({&set});
    ASSERT_EQ(set.Count(), 1);
    EXPECT_EQ(set.At(0).Text("ShortCaption"), "Main");
    EXPECT_FALSE(set.IsChanged());
}
