#include "session/Login.h"
#include "core/Setting.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/TestDatabase.h"

class Session : public DatabaseTest {};
BOTH_ENGINES(Session);

TEST_P(Session, ANewDayBeginsWithWhatIsDoneFirst)
{
    Answers user;
    const ClockAt today(QDate(2024, 6, 10));
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Kulkarni"}, {"AgencyCode", "1"}});
    Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}});
    Put(*db, "Member", {{"MemberInternalNo", 1}, {"Name", "Sunita"}, {"FamilyInternalNo", 1}});
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 1}, {"Date", QDate(2023, 6, 1)}, {"No", "1"}, {"Type", "POL"}});
    Put(*db, "PolicyProposal",
        {{"PolicyPropInternalNo", 1},
         {"PolicyNo", "951"},
         {"HolderInternalNo", 1},
         {"AgencyInternalNo", 1},
         {"PlanInternalNo", 14},
         {"Mode", "Y"},
         {"Term", 20},
         {"PremiumPayiTerm", 20},
         {"LastUnPaidPremium", QDate(2024, 6, 1)}});
    const auto status = [&] { return db->Value("select PolicyStatus from PolicyProposal").toString(); };
    BeginSession(*db);
    EXPECT_EQ(status(), "I");

    const ClockAt later(QDate(2024, 8, 10));
    db->Hear();
    EXPECT_EQ(status(), "L");
    EXPECT_EQ(DatabaseSetting("StatusChangeDate"), QString::number(QDate(1899, 12, 30).daysTo(Today())));
    EXPECT_EQ(user.said, QStringList());
}
