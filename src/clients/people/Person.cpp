#include "clients/people/Person.h"
#include "core/LookUps.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"

using namespace entity;

Rule PrintedName(const QString& set)
{
    return {{set + ".Name", set + ".Salutation"}, [](Row person) {
                const QVariant printed = person.Has("Name") ? (person.Text("Salutation") + ' ' + person.Text("Name")).trimmed() : QVariant();
                if (person.Woke("Salutation") && person.Has("Name"))
                    person["PrintName"] = printed;
                else
                    FillIn(person, "PrintName", printed);
            }};
}

Pick Person(const QString& question, bool clientsOnly)
{
    return {"Member", question, peopleInUse, [clientsOnly](Row member, Screens& screens) {
                const int key = member.Int("MemberInternalNo");
                const QString name = member.Text("Name");
                if (!member.Has("BirthDate") && ask->Yes("Birth date of " + name + " is not entered in Member record. Do you want to enter it ?") &&
                    !(screens.Edit("Member", key) && GetMemberBirthDate(key).isValid()))
                    throw Abort{};
                if (IsClient(key)) return;
                const bool converts = ask->Yes(name + " is not a client. Do You want to convert to client ?") && screens.Edit("Member", key);
                if (clientsOnly && !converts) throw Abort{};
            }};
}

MemberFound MemberNamed(const QString& name, int life)
{
    if (name.isEmpty()) return {};
    QSqlQuery found = Db().Run("select m.MemberInternalNo, case when m.FamilyInternalNo = l.FamilyInternalNo then 1 else 0 end as IsOfFamily "
                               "from Member as m left join Member as l on l.MemberInternalNo = :life where m.Name = :name "
                               "order by IsOfFamily desc, case when m.MemberInternalNo in (select MemberInternalNo from Client) then 0 else 1 end, "
                               "m.MemberInternalNo limit 2",
                               {{"life", life}, {"name", name}});
    if (!found.next()) return {};
    const MemberFound first{found.value(0).toInt(), found.value(1).toBool()};
    return {first.key, first.isCertain && !(found.next() && found.value(1).toBool())};
}

Press OpenMemberNamed(const char* column)
{
    return {[column](Row p, Screens& screens) {
        const int member = MemberNamed(p.Text(column), p.Int("HolderInternalNo")).key;
        screens.Open("Member", member ? QVariant(member) : QVariant());
    }};
}

bool NeedsAppointee(Row row) { return !row.Value("AgeOfNominee").isNull() && row.Int("AgeOfNominee") < fullAge; }
