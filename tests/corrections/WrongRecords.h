#pragma once
#include "fixtures/Dice.h"
#include "platform/data/Database.h"
#include "platform/system/Today.h"

namespace corrections {

// While it lives, the records of all people, or of each second or third, have a wrong birth date, sex, name and income. Then they are put right, and
// every open window hears of it.
class WrongRecords {
public:
    WrongRecords(Database& db, sample::Dice& dice) : db(db), isOtherDesk(dice.Chance(50))
    {
        db.Execute("create temporary table RightRecord as select MemberInternalNo, BirthDate, Sex, PrintName, AnnualIncome from Member");
        MakeWrong(dice);
    }
    ~WrongRecords()
    {
        PutRight();
        db.Execute("drop table RightRecord");
        Tell();
    }
    // Some are put right, and others are wrong from now on, or in another way.
    void MakeOthersWrong(sample::Dice& dice)
    {
        PutRight();
        MakeWrong(dice);
    }

private:
    void MakeWrong(sample::Dice& dice)
    {
        const QDate born = Today().addYears(-dice.Roll(1, 60)).addDays(-dice.Roll(0, 364));
        db.Run("update Member set BirthDate = :born, Sex = :sex, PrintName = 'Somebody', "
               "AnnualIncome = case when AnnualIncome > 0 then 77000 else AnnualIncome end where BirthDate is not null and MemberInternalNo % :every "
               "= 0",
               {{"born", dice.Chance(10) ? QVariant() : born}, {"sex", dice.Chance(50) ? "M" : "F"}, {"every", dice.Roll(1, 3)}});
        Tell();
    }
    void PutRight()
    {
        db.Run("update Member set BirthDate = r.BirthDate, Sex = r.Sex, PrintName = r.PrintName, AnnualIncome = r.AnnualIncome "
               "from RightRecord as r where r.MemberInternalNo = Member.MemberInternalNo");
    }
    void Tell()
    {
        const QHash<QString, QVariantList> keys{{"Member", db.Column("select MemberInternalNo from Member")}};
        db.Tell({"Member.BirthDate", "Member.Sex", "Member.PrintName", "Member.AnnualIncome"}, isOtherDesk ? decltype(keys)() : keys);
    }

    Database& db;
    const bool isOtherDesk;    // It tells no keys.
};

}
