#pragma once
#include "fixtures/Dice.h"
#include "platform/data/Database.h"
#include "platform/system/Today.h"

namespace corrections {

// While it lives, the records of all people have a wrong birth date, sex and name. Then they are put right, and every open window hears of it.
class WrongRecords {
public:
    WrongRecords(Database& db, sample::Dice& dice) : db(db)
    {
        db.Execute("create temporary table RightRecord as select MemberInternalNo, BirthDate, Sex, PrintName from Member");
        db.Run("update Member set BirthDate = :born, Sex = :sex, PrintName = 'Somebody' where BirthDate is not null",
               {{"born", Today().addYears(-dice.Roll(1, 60)).addDays(-dice.Roll(0, 364))}, {"sex", dice.Chance(50) ? "M" : "F"}});
        Tell();
    }
    ~WrongRecords()
    {
        db.Run("update Member set BirthDate = r.BirthDate, Sex = r.Sex, PrintName = r.PrintName from RightRecord as r "
               "where r.MemberInternalNo = Member.MemberInternalNo");
        db.Execute("drop table RightRecord");
        Tell();
    }

private:
    void Tell()
    {
        QVariantList people;
        for (QSqlQuery member = db.Run("select MemberInternalNo from Member"); member.next();) people << member.value(0);
        db.Tell({"Member.BirthDate", "Member.Sex", "Member.PrintName"}, {{"Member", people}});
    }

    Database& db;
};

}
