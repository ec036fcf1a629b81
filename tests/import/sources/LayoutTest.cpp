/*
 * Saves, loads and deletes column layouts, checks which of them the user may change, and cuts
 * fixed-width text with one of them.
 */
#include "import/sources/Layout.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

using namespace importing;

class Layouts : public DatabaseTest {};
BOTH_ENGINES(Layouts);

TEST_P(Layouts, TheUsersOwnAreKeptAndTheDefaultIsSafe)
{
    Answers user;
    Layout own = Layout::BuiltIn();
    EXPECT_EQ(LoadDataFormat("Standard columns").columns, own.columns);
    for (int i = 0; i < 2; ++i) own.InsertSkipField(0);
    own.columns[0].Size = 3;
    SaveDataFormat("Mine", own);
    EXPECT_EQ(LoadDataFormat("mine").columns, own.columns);
    const SourceRows cut = own.Cut({"", "xxx0123A    77"});
    EXPECT_EQ(cut.Text(cut.rows[0], "SkipField2") + cut.Text(cut.rows[0], "policyno") + QString::number(cut.lines[0]), "xxx772");

    user.yes = false;
    // The name is found whatever its case, and a user who says no to replacing it ends the save
    // with Abort.
    EXPECT_THROW(SaveDataFormat("MINE", {}), Abort);
    EXPECT_EQ(RefusalOf([&] { SaveDataFormat("LIC Portal", own); }), "Cannot save with same name. Since it was not created by user");
    EXPECT_EQ(RefusalOf([&] { DeleteDataFormat("LIC Portal"); }), "Cannot delete this dataformat. Since it was not created by user");

    Put(*db, "DataFormat", {{"DataFormatInternalNo", 50}, {"Name", "Branch"}, {"IsSystem", true}});
    Put(*db, "Branch", {{"BranchInternalNo", 1}, {"SSSDataFormatInternalNo", 50}});
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"BranchInternalNo", 1}});
    DeleteDataFormat("Standard columns");
    EXPECT_EQ(GetDataFormatNames(false, false), (QStringList{"LIC Portal", "Mine"}));
    EXPECT_EQ(GetDataFormatNames(true, false), (QStringList{"Branch", "LIC Portal", "Mine"}));
    // Columns are read up to the first gap in their numbers: Column3 is missing, so D is not
    // reached.
    EXPECT_EQ(Layout::FromText("[ColumnName]\nColumn1=A\nColumn2=B\nColumn4=D").columns.size(), 2u);
}
